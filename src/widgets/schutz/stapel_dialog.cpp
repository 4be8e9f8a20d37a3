/*
 * Runs a batch job as a chain of questions: the PDFs, the action, a text if the action is the
 * watermark, and the target. An empty answer to one of them ends the run, so nothing has been
 * processed by then. The work then runs with a progress dialog, each result is handed to a
 * callback that writes it, and a report closes the run. The chosen target is shared: the callback
 * writes to it and the report names it, and both tell one file from several by whether its file
 * path is set.
 */
#include "widgets/schutz/stapel_dialog.h"

#include <algorithm>
#include <filesystem>

#include "app/datei_dialoge.h"
#include "app/laufende_arbeit.h"
#include "data/export/stapel.h"
#include "data/plattform/datei_aktionen.h"
#include "data/plattform/protokoll.h"
#include "grund/datei.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/navigator.h"
#include "ui/eingabe_fragen.h"
#include "ui/rueckfragen.h"

namespace ostrel {
namespace {

Aufgabe<std::optional<StapelAktion>> aktionWaehlen(size_t dateien) {
  return dialogZeigen<StapelAktion>([=](Ausgang<StapelAktion> aus) {
    const auto zeile = [aus](StapelAktion a) {
      return Kachel({.titel = stapelName(a), .bei = [aus, a] { aus(a); }, .dicht = true})
          .als("stapel_" + stapelSchluessel(a));
    };
    return DialogRahmen(
        {.titel = tr("Stapelverarbeitung: {0} PDF(s)", {std::to_string(dateien)}),
         .inhalt = Spalte(jedes(stapelAktionen(), zeile)),
         .knoepfe = {Knopf({.text = tr("Abbrechen"), .bei = [aus] { aus.abbrechen(); }}).als("abbrechen")},
         .symbol = "stapel"});
  });
}

// Enter and OK both hand over the text as it stands, blank or not; stapelStarten trims it and
// treats blank like a cancel.
Aufgabe<std::optional<std::string>> wasserzeichenErfragen() {
  const TextSteuerung text(tr("ENTWURF"));
  co_return co_await dialogZeigen<std::string>([=](Ausgang<std::string> aus) {
    return DialogRahmen(
        {.titel = tr("Wasserzeichen"),
         .inhalt = Eingabe({.steuerung = text,
                            .beschriftung = tr("Text"),
                            .anfangsFokus = true,
                            .allesBeiFokus = true,
                            .beiEnter = [aus](std::string t) { aus(t); }})
                       .als("stapel_wasserzeichen"),
         .knoepfe = {
             Knopf({.text = tr("Abbrechen"), .bei = [aus] { aus.abbrechen(); }}).als("abbrechen"),
             Knopf({.text = tr("OK"), .bei = [=] { aus(text.text()); }, .stil = KnopfStil::gefuellt}).als("ok")}});
  });
}

// Where the new files go. It is asked for before the work: then each is written as soon as it is there.
struct Ziel {
  // One of the two is filled: `ordner` for several inputs, `datei` for a single one. Later code
  // decides by `datei.empty()`, so a target must not carry both.
  std::string ordner, datei;  // `datei`: of a single one, in full
};
// `pfade` must not be empty, as its first entry sets the starting folder; stapelStarten returns
// before this call if nothing was picked.
Aufgabe<std::optional<Ziel>> zielWaehlen(std::vector<std::string> pfade, StapelAktion aktion) {
  const std::string hier = DateiAktionen::ordnerVon(pfade[0]);
  if (pfade.size() > 1) {
    const auto ordner = co_await ordnerWaehlen(
        {.titel = tr("Ordner für {0} Dateien wählen", {std::to_string(pfade.size())}), .ordner = hier});
    co_return ordner ? std::optional(Ziel{.ordner = *ordner}) : std::nullopt;
  }
  const std::string name = stapelDateiname(aktion, DateiAktionen::dateiname(pfade[0]));
  for (;;) {
    // The qualified name reaches the function declared directly in ostrel. Unqualified, the name
    // would find this function in the unnamed namespace instead.
    const auto datei = co_await ostrel::zielWaehlen({.titel = tr("Speichern"),
                                                     .ordner = hier,
                                                     .name = name,
                                                     .endung = std::filesystem::path(name).extension().string()});
    if (!datei) co_return std::nullopt;
    // An existing file is accepted as long as it is not the source itself. In that case the notice
    // appears and the loop asks again with the same suggested name; cancelling is the other way
    // out.
    if (!dateiDa(*datei) || !selbeDatei(*datei, pfade[0])) co_return Ziel{.datei = *datei};
    co_await hinweisen(tr("Stapelverarbeitung"),
                       tr("Die Originaldatei bleibt erhalten. Bitte einen anderen Namen wählen."));
  }
}

// A result counts as done when it has no error; a hint does not lower the count. With 5 results, 2
// of them with errors and 1 with a hint, the report says 3 of 5. If none is done, the line about
// the saved files is left out.
Aufgabe<> berichten(std::vector<StapelErgebnis> ergebnisse, Ziel ziel) {
  std::vector<std::string> fehler, hinweise;
  for (const StapelErgebnis& r : ergebnisse) {
    if (!r.fehler.empty()) fehler.push_back("• " + r.name + ": " + r.fehler);
    if (!r.hinweis.empty()) hinweise.push_back("• " + r.name + ": " + r.hinweis);
  }
  const size_t fertig = ergebnisse.size() - fehler.size();
  std::vector<std::string> zeilen{tr(
      "{0} von {1} verarbeitet.", {std::to_string(fertig), tr("{0} Datei(en)", {std::to_string(ergebnisse.size())})})};
  if (fertig)
    zeilen.push_back(
        tr("Gespeichert: {0}", {ziel.datei.empty() ? tr("{0} Dateien in {1}", {std::to_string(fertig), ziel.ordner})
                                                   : DateiAktionen::dateiname(ziel.datei)}));
  if (!fehler.empty()) zeilen.push_back(tr("Nicht verarbeitet (z. B. mit Kennwort geschützt):"));
  zeilen.insert(zeilen.end(), fehler.begin(), fehler.end());
  if (!hinweise.empty()) zeilen.push_back(tr("Hinweise zum Speichern"));
  zeilen.insert(zeilen.end(), hinweise.begin(), hinweise.end());
  co_await hinweisen(tr("Stapelverarbeitung fertig"), verbunden(zeilen, "\n"));
}

// Nothing is read here: each entry carries a function that loads its file when called. The path is
// captured in the closure, not in the coroutine's frame, so the entry has to live until its
// reading has ended.
std::vector<StapelDatei> eingaben(const std::vector<std::string>& pfade) {
  std::vector<StapelDatei> aus;
  for (const std::string& pfad : pfade)
    aus.push_back({DateiAktionen::dateiname(pfad),
                   [pfad]() -> Aufgabe<Bytes> { co_return (co_await dateiInhaltLesen(pfad)).daten; }});
  return aus;
}

}  // namespace

Aufgabe<> stapelStarten() {
  const std::vector<std::string> pfade =
      co_await dateienOeffnen({.titel = tr("PDFs wählen"), .filter = {{tr("{0}-Dateien", {"PDF"}), {"pdf"}}}});
  if (pfade.empty()) co_return;
  const auto aktion = co_await aktionWaehlen(pfade.size());
  if (!aktion) co_return;
  std::string text;
  if (*aktion == StapelAktion::wasserzeichen) {
    text = getrimmt((co_await wasserzeichenErfragen()).value_or(""));
    if (text.empty()) co_return;
  }
  const auto ziel = co_await zielWaehlen(pfade, *aktion);
  if (!ziel) co_return;
  // Declared outside the block because the report needs it, while the block's end removes the work
  // marker and the progress dialog before the report opens.
  std::vector<StapelErgebnis> ergebnisse;
  {
    const LaufendeArbeit arbeit(tr("Stapelverarbeitung"));
    const FortschrittsDialog dialog({.titel = tr("Stapelverarbeitung"), .text = tr("Starte …")});
    // `nummer` counts from 1 and names the file now in work, so the bar shows the share already
    // finished: file 3 of 4 gives 2 / 4 = 0.5.
    const auto fortschritt = [&](int nummer, int anzahl, std::string name) {
      dialog.setzen(double(nummer - 1) / anzahl,
                    tr("{0} von {1}: {2}", {std::to_string(nummer), std::to_string(anzahl), name}));
    };
    // A single result goes to the chosen path, several go into the folder under the name passed
    // in. The background job captures folder, name and bytes by value, so it does not depend on
    // this coroutine's parameters.
    const auto abgeben = [&](Bytes daten, std::string name) -> Aufgabe<> {
      if (!ziel->datei.empty()) co_return co_await dateiUeberschreiben(ziel->datei, daten);
      co_await SpeicherVorgaenge::beobachten(
          imHintergrund([ordner = ziel->ordner, name, daten] { neueDatei(ordner, name, daten, 0666); }));
    };
    ergebnisse = co_await stapelAusfuehren(
        eingaben(pfade), {.aktion = *aktion, .text = text, .fortschritt = fortschritt, .abgeben = abgeben});
    dialog.schliessen();
  }
  co_await berichten(std::move(ergebnisse), *ziel);
}

}  // namespace ostrel
