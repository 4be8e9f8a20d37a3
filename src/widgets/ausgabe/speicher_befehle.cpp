#include "widgets/ausgabe/speicher_befehle.h"

#include <algorithm>

#include "app/arbeitsbereich.h"
#include "app/datei_dialoge.h"
#include "data/plattform/datei_aktionen.h"
#include "data/plattform/einstellungen.h"
#include "grund/datei.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"
#include "ui/rueckfragen.h"
#include "widgets/kern/ausgabe.h"

namespace ostrel {
namespace {

constexpr size_t MEISTE_NAMEN = 8;

}  // namespace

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
  co_await eingabenUebernehmen(e);
  const auto teile = e->teile();
  for (const auto& t : teile)
    if (!co_await t->vorDemSpeichern() || !e->gezeigt()) co_return false;
  co_return e->gezeigt();
}

Aufgabe<bool> SpeicherBefehle::darfErsetzen() {
  if (!e->bearbeitung->dateiVeraendert()) co_return true;
  co_return co_await bestaetigen(tr("{0} wurde inzwischen von einem anderen Programm geändert. Beim Speichern gehen "
                                    "diese Änderungen verloren.",
                                    {e->bearbeitung->name}),
                                 tr("Datei ersetzen?"), tr("Trotzdem speichern"));
}

std::function<void()> SpeicherBefehle::merker() const {
  PdfBearbeitung& b = *e->bearbeitung;
  return [&b, stand = b.speicherstand()] { b.alsGespeichertMerken(stand); };
}

Aufgabe<> SpeicherBefehle::schreiben(std::string ziel) {
  const auto alsGespeichert = merker();
  const auto hinweise = std::make_shared<std::vector<std::string>>();
  const bool anderswo = e->bearbeitung->pfad != ziel;
  // The new name is there first: headers and footers may show it.
  const std::string alterName = e->bearbeitung->name;
  if (anderswo) e->bearbeitung->name = DateiAktionen::dateiname(ziel);
  try {
    const Bytes pdf =
        co_await e->bearbeitung->speichern([hinweise](std::string h) { hinweise->push_back(std::move(h)); });
    co_await dateiUeberschreiben(ziel, pdf);
  } catch (...) {
    e->bearbeitung->name = alterName;
    throw;
  }
  if (anderswo) {
    e->bearbeitung->pfad = ziel;
    Einstellungen::instanz().geoeffnet(ziel);
  }
  e->bearbeitung->dateiMerken();
  alsGespeichert();
  e->meldung(!anderswo && e->bearbeitung->schutz() ? tr("Gespeichert mit Kennwortschutz: {0}", {e->bearbeitung->name})
                                                   : tr("Gespeichert: {0}", {e->bearbeitung->name}));
  if (!hinweise->empty() && e->gezeigt()) starten(hinweiseZeigen(*hinweise, tr("Hinweise zum Speichern")));
}

Aufgabe<> SpeicherBefehle::speichern() {
  const auto pfad = e->bearbeitung->pfad;
  if (!pfad || pfad->empty()) co_return co_await speichernUnter();
  if (schreibgeschuetzt(*pfad)) {
    const std::string wahl = co_await entscheiden(
        {.titel = tr("Datei ist schreibgeschützt"),
         .text = tr("{0} wird nicht ersetzt. Das Dokument lässt sich unter einem anderen Namen speichern.",
                    {e->bearbeitung->name}),
         .antworten = {{"anderer_name", tr("Speichern unter"), KnopfStil::gefuellt}}});
    if (!wahl.empty()) co_await speichernUnter();
    co_return;
  }
  if (!co_await darfSpeichern() || !co_await darfErsetzen() || e->beschaeftigt()) co_return;
  co_await e->ausfuehren([this, ziel = *pfad] { return SpeicherVorgaenge::beobachten(schreiben(ziel)); }, true);
}

// The place first, so that nobody waits for a file that is not wanted after all.
Aufgabe<> SpeicherBefehle::speichernUnter() {
  if (e->beschaeftigt() || !co_await darfSpeichern()) co_return;
  const auto alt = e->bearbeitung->pfad;
  const auto ziel = co_await pdfZielWaehlen(e->bearbeitung->name, alt ? DateiAktionen::ordnerVon(*alt) : std::string());
  if (!ziel || e->beschaeftigt()) co_return;
  for (const Tab& t : Arbeitsbereich::instanz().dokumente)  // two tabs would write over each other
    if (t->bearbeitung != e->bearbeitung && t->bearbeitung->pfad && selbeDatei(*t->bearbeitung->pfad, *ziel))
      co_return e->meldung(tr("{0} ist in einem anderen Tab geöffnet", {DateiAktionen::dateiname(*ziel)}),
                           {.fehler = true});
  co_await e->ausfuehren([this, ziel = *ziel] { return SpeicherVorgaenge::beobachten(schreiben(ziel)); }, true);
}

// ---------------------------------------------------------------- questions

Aufgabe<bool> SpeicherBefehle::vorDemSpeichern() {
  co_return co_await pflichtfelderPruefen() && co_await schwaerzungenKlaeren(e, Ausgabeart::speichern) &&
      co_await signaturenKlaeren(e, Ausgabeart::speichern) && co_await verlustePruefen();
}

Aufgabe<bool> SpeicherBefehle::pflichtfelderPruefen() {
  std::vector<std::string> namen;
  for (const auto& [seite, feld] : e->bearbeitung->alleFelder())
    if (feld->pflichtLeer() && std::find(namen.begin(), namen.end(), feld->name) == namen.end())
      namen.push_back(feld->name);
  if (namen.empty()) co_return true;
  const bool mehr = namen.size() > MEISTE_NAMEN;
  if (mehr) namen.resize(MEISTE_NAMEN);
  const std::string liste = verbunden(namen, ", ") + (mehr ? " …" : "");
  const std::string wahl =
      co_await entscheiden({.titel = tr("Pflichtfelder leer"),
                            .text = tr("Diese Pflichtfelder sind noch nicht ausgefüllt: {0}", {liste}),
                            .antworten = {{"pflicht_trotzdem", tr("Trotzdem speichern"), KnopfStil::gefuellt}},
                            .abbrechen = tr("Zurück zum Formular")});
  co_return !wahl.empty();
}

// Said once: the saved file is without it already.
Aufgabe<bool> SpeicherBefehle::verlustePruefen() {
  std::vector<std::string> namen = e->bearbeitung->unspeicherbares();
  if (namen.empty() || namen == _bekannteVerluste) co_return true;
  std::vector<std::string> worte;
  for (const std::string& name : namen) worte.push_back(tr(name));
  const std::string wahl =
      co_await entscheiden({.titel = tr("Nicht alles bleibt erhalten"),
                            .text = tr("{0} lässt sich nur neu schreiben. Dabei geht verloren: {1}",
                                       {e->bearbeitung->name, verbunden(worte, ", ")}),
                            .antworten = {{"verlust_trotzdem", tr("Trotzdem speichern"), KnopfStil::gefuellt}}});
  if (!wahl.empty()) _bekannteVerluste = std::move(namen);
  co_return !wahl.empty();
}

}  // namespace ostrel
