/*
 * Saves the document to its own path or to a chosen one. Both commands first let the editor's
 * parts settle their input, then hand schreiben() to the editor to be run. The saved mark is set
 * last, and only if nothing changed meanwhile.
 */
#include "widgets/speicher_befehle.h"

#include "app/datei_dialoge.h"
#include "data/plattform/datei_aktionen.h"
#include "data/plattform/einstellungen.h"
#include "grund/datei.h"
#include "l10n/sprache.h"

namespace ostrel {

std::vector<Befehl> SpeicherBefehle::befehle() {
  return {{.id = "speichern",
           .symbol = "speichern",
           .titel = trSpaeter("Speichern"),
           .aktion = [this] { return speichern(); },
           .kuerzel = "Strg+S"},
          {.id = "speichern_unter",
           .symbol = "speichern_unter",
           .titel = trSpaeter("Speichern unter"),
           .aktion = [this] { return speichernUnter(); },
           .kuerzel = "Strg+Umschalt+S"}};
}

Aufgabe<bool> SpeicherBefehle::darfSpeichern() {
  const auto teile = e->teile();
  // A pass of its own: each part takes over its open input before the first one is asked whether
  // saving may go on.
  for (const auto& t : teile) co_await t->eingabeUebernehmen();
  for (const auto& t : teile)
    if (!co_await t->vorDemSpeichern() || !e->gezeigt()) co_return false;
  co_return true;
}

std::function<void()> SpeicherBefehle::merker() const {
  PdfBearbeitung& b = *e->bearbeitung;
  // Copies the state now and compares it when called. The document is held by reference, so the
  // function must not outlive it.
  return [&b, stand = b.stand(), metadaten = b.metadaten, staende = b.staende()] {
    if (b.stand() == stand && b.metadaten == metadaten && b.staende() == staende) b.alsGespeichertMerken();
  };
}

Aufgabe<> SpeicherBefehle::schreiben(std::string ziel) {
  // Must come before the first wait, or edits made during the writing would count as saved.
  const auto alsGespeichert = merker();
  const Bytes pdf = co_await e->bearbeitung->speichern();
  co_await dateiUeberschreiben(ziel, pdf);
  // Only after the writing, so a failed attempt that throws leaves path and name as they were.
  if (e->bearbeitung->pfad != ziel) {
    e->bearbeitung->pfad = ziel;
    e->bearbeitung->name = DateiAktionen::dateiname(ziel);
    Einstellungen::instanz().geoeffnet(ziel);
  }
  alsGespeichert();
  e->meldung(e->bearbeitung->schutz() ? tr("Gespeichert mit Kennwortschutz: {0}", {e->bearbeitung->name})
                                      : tr("Gespeichert: {0}", {e->bearbeitung->name}));
}

Aufgabe<> SpeicherBefehle::speichern() {
  const auto pfad = e->bearbeitung->pfad;
  if (!pfad || pfad->empty()) co_return co_await speichernUnter();
  // Asked after the wait, since other work may have begun during the questions.
  if (!co_await darfSpeichern() || e->beschaeftigt()) co_return;
  co_await e->ausfuehren([this, ziel = *pfad] { return SpeicherVorgaenge::beobachten(schreiben(ziel)); });
}

// The place first, so that nobody waits for a file that is not wanted after all.
Aufgabe<> SpeicherBefehle::speichernUnter() {
  if (e->beschaeftigt() || !co_await darfSpeichern()) co_return;
  const auto alt = e->bearbeitung->pfad;
  const auto ziel = co_await pdfZielWaehlen(e->bearbeitung->name, alt ? DateiAktionen::ordnerVon(*alt) : std::string());
  // The file dialog was another wait, hence the second look.
  if (!ziel || e->beschaeftigt()) co_return;
  co_await e->ausfuehren([this, ziel = *ziel] { return SpeicherVorgaenge::beobachten(schreiben(ziel)); });
}

}  // namespace ostrel
