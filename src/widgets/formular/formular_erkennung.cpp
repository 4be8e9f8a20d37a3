/*
 * Looks for places to fill in on the shown pages and adds them to the document as form fields, on
 * a command or by itself when a document opens. Both ways go through suchen, which merely collects
 * proposals by page index; the document changes when felderHinzufuegen runs inside e->aendern. The
 * search suspends, so what was true before it is checked again afterwards. The way that starts by
 * itself also marks its additions as saved and offers to take them back.
 */
#include "widgets/formular/formular_erkennung.h"

#include <algorithm>

#include "data/modell/formular/feld_ablage.h"
#include "data/plattform/einstellungen.h"
#include "data/plattform/protokoll.h"
#include "data/seiteninhalt/felder/felder_erkennen.h"
#include "l10n/sprache.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/kern/anzeige_dokument.h"

namespace ostrel {
namespace {

size_t anzahlIn(const std::map<int, std::vector<FormFeldPtr>>& vorschlaege) {
  size_t n = 0;
  for (const auto& [seite, felder] : vorschlaege) n += felder.size();
  return n;
}

}  // namespace

std::vector<Befehl> FormularErkennung::befehle() {
  return {{.id = "formular_erkennen",
           .symbol = "formular_erkennen",
           .titel = trSpaeter("Formular erkennen"),
           .aktion = [this] { return erkennen(); },
           .hinweis = [] { return tr("Kästchen, Linien und leere Felder ausfüllbar"); }}};
}

Aufgabe<FormularErkennung::Vorschlaege> FormularErkennung::suchen(std::optional<int> hoechstens) {
  Feldnamen vergeben;
  // Names are gathered from the whole document, also from pages beyond hoechstens, because a field
  // there could otherwise share its name with a proposal.
  for (const auto& [seite, feld] : e->bearbeitung->alleFelder()) vergeben.insert(feld->name);
  const std::vector<PdfPagePtr> gezeigte = co_await e->anzeige->fertigeSeiten();
  const SeitenStand stand = e->bearbeitung->stand();
  // The smallest count wins: 50 pages with a limit of 30 give 30, and without a limit INT_MAX
  // leaves the choice to the other two.
  const int seiten = std::min({int(stand->size()), int(gezeigte.size()), hoechstens.value_or(INT_MAX)});
  Vorschlaege aus;
  for (int i = 0; i < seiten && e->gezeigt(); ++i) {
    const SeitenEintrag& blatt = *(*stand)[size_t(i)];
    if (!co_await gezeigte[size_t(i)]->harmlos()) continue;
    for (const FormFeldPtr& f : co_await formularErkennen(gezeigte[size_t(i)])) {
      // Fields that are not in the file yet are there all the same.
      if (std::ranges::any_of(blatt.felder, [&](const FormFeldPtr& da) {
            // Asked both ways, since either may be the larger one. In a field from 40 to 200 a
            // found box from 40 to 54 has its middle inside, though the field's middle, 120, is
            // outside the box.
            return da->rechteck.enthaelt(f->rechteck.mitte()) || f->rechteck.enthaelt(da->rechteck.mitte());
          }))
        continue;
      const std::string name = vergeben.contains(f->name) ? freierFeldname(f->name + " ", vergeben) : f->name;
      // Taken at once, so that two proposals of one search cannot get the same name either.
      vergeben.insert(name);
      aus[i].push_back(f->kopie([&](FeldDaten& d) { d.name = name; }));
    }
  }
  co_return aus;
}

Aufgabe<> FormularErkennung::erkennen() {
  if (!e->darfBeigabenAendern()) co_return;
  co_await e->ausfuehren([this]() -> Aufgabe<> {
    const Vorschlaege neue = co_await suchen();
    if (!e->gezeigt()) co_return;
    if (neue.empty())
      co_return e->meldung(
          tr("Keine Felder erkannt. Bei Scans erst Text erkennen (OCR), sonst Felder mit den Werkzeugen anlegen."));
    e->aendern([&] { e->bearbeitung->felderHinzufuegen(neue); });
    e->gewiss<AnmerkungsTeil>()->steuerung->modusSetzen(Modus::formular);
    e->meldung(
        tr("{0} Felder erkannt. Antippen zum Ausfüllen; mit einem Feldwerkzeug antippen zum Umbenennen oder "
           "Löschen.",
           {std::to_string(anzahlIn(neue))}));
  });
}

// ---------------------------------------------------------------- when a document opens

void FormularErkennung::bereit() {
  if (Einstellungen::instanz().formularErkennenBeimOeffnen) starten(vonSelbst(), shared_from_this());
}

Aufgabe<> FormularErkennung::vonSelbst() {
  constexpr int SEITEN = 30, KAESTCHEN = 2, BENANNTE = 3;
  PdfBearbeitung& b = *e->bearbeitung;
  const bool geschuetzt = b.verschluesselt() || b.schutz() || !b.rechte().aendern;
  if (geschuetzt || b.hatFormular() || b.seitenzahl() == 0 || b.ungespeichert()) co_return;
  const SeitenStand stand = b.stand();
  Vorschlaege neue;
  try {
    if (!b.quellen().empty() && co_await hatSignaturfeld(b.quellen().front())) co_return;
    neue = co_await suchen(SEITEN);
  } catch (const std::exception&) {  // nobody asked for it
    FehlerProtokoll::schreiben(std::current_exception(), "Formular");
    co_return;
  }
  // The search took time. If the document was left, is being worked on or has another state by
  // now, the proposals are dropped.
  if (!e->gezeigt() || e->beschaeftigt() || b.stand() != stand || b.ungespeichert()) co_return;
  int kaestchen = 0, benannte = 0;
  for (const auto& [seite, felder] : neue)
    for (const FormFeldPtr& f : felder) {
      kaestchen += f->typ == FeldTyp::kontrollkaestchen;
      benannte += f->typ == FeldTyp::text && !f->name.starts_with(tr("Textfeld##Formular"));
    }
  // Either count is enough. One box and two named text fields are dropped, two boxes alone are
  // kept.
  if (kaestchen < KAESTCHEN && benannte < BENANNTE) co_return;

  const auto steuerung = e->gewiss<AnmerkungsTeil>()->steuerung;
  e->aendern([&] {
    b.felderHinzufuegen(neue);
    b.alsGespeichertMerken();  // proposals alone are no change of the user's
  });
  steuerung->bereichSetzen(Bereich::formular);
  steuerung->modusSetzen(Modus::formular);
  e->meldung(tr("Formular erkannt: {0} Felder sind jetzt ausfüllbar.", {std::to_string(anzahlIn(neue))}),
             {.rueckgaengig = [ich = e, steuerung, erkannt = b.stand()] {
               PdfBearbeitung& b = *ich->bearbeitung;
               // Undoing takes back the latest step, so it may run only while the state is still
               // the one right after the fields were added.
               if (!ich->gezeigt() || ich->beschaeftigt() || b.stand() != erkannt) return;
               // Read before undoing. If the document counted as saved, it must count so
               // afterwards too.
               const bool gespeichert = !b.ungespeichert();
               ich->aendern([&] {
                 b.rueckgaengig();
                 if (gespeichert) b.alsGespeichertMerken();
               });
               steuerung->bereichSetzen(Bereich::kommentieren);
             }});
}

}  // namespace ostrel
