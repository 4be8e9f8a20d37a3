/*
 * Shows the chosen PDFs as a list that can be reordered, shortened and extended, and answers with
 * the files in their final order. zusammenfuehrenZeigen opens the page; its inputs carry the files
 * and the exit `aus`, through which fertig delivers the list and the back button cancels. Files
 * from the picker and from drag and drop both end in anhaengen. Changes to the list after the
 * start run inside neuBauen, so the rows and their indexes are built again to match.
 */
#include "screens/zusammenfuehren_seite.h"

#include <cmath>

#include "data/plattform/protokoll.h"
#include "l10n/lesbar.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"
#include "screens/datei_ablage.h"
#include "screens/oeffnen.h"

namespace ostrel {
namespace {

using Dateien = std::vector<DateiInhalt>;

struct ZusammenfuehrenEingaben {
  Dateien dateien;
  Ausgang<Dateien> aus;
};

class ZusammenfuehrenSeite : public ZustandMit<ZusammenfuehrenEingaben> {
  // The id belongs to the file and not to its position: it names the row even after a move, and
  // tells two rows apart when the same file was added twice.
  struct Zeile_ {
    int id;
    DateiInhalt datei;
  };
  std::vector<Zeile_> _zeilen;
  // Counts up only; the id of a removed row is not used again.
  int _letzteId = 0;

  void start() override { anhaengen(ein().dateien); }
  void anhaengen(const Dateien& dateien) {
    for (const DateiInhalt& datei : dateien) _zeilen.push_back({++_letzteId, datei});
  }

  Aufgabe<> hinzufuegen() {
    const Dateien neue = co_await pdfsWaehlen();
    // The page may have been left while the picker was open, so the answer is dropped then.
    if (gezeigt()) neuBauen([&] { anhaengen(neue); });
  }

  Aufgabe<> abgelegt(std::vector<std::string> pfade) {
    const Dateien neue = co_await pdfsVonPfaden(std::move(pfade));
    if (gezeigt()) neuBauen([&] { anhaengen(neue); });
  }

  // `nach` is the position after the row was taken out: with A, B, C, moving 0 to 2 leaves B, C
  // and then gives B, C, A. The row is copied first because erase destroys it.
  void verschieben(int von, int nach) {
    neuBauen([&] {
      const Zeile_ zeile = _zeilen[size_t(von)];
      _zeilen.erase(_zeilen.begin() + von);
      _zeilen.insert(_zeilen.begin() + nach, zeile);
    });
  }

  void fertig() {
    Dateien dateien;
    for (const Zeile_& z : _zeilen) dateien.push_back(z.datei);
    ein().aus(std::move(dateien));
  }

  Knoten zeile(const Zeile_& z, int i) {
    // Up to 9 files the column is 9 + 7 = 16 wide, from 10 files on 9 + 14 = 23.
    const int nummer = 9 + 7 * int(std::to_string(_zeilen.size()).size());  // as wide for all: the names stay in line
    return Kachel(
               {.titel = z.datei.name,
                .unter = groesseText(int64_t(z.datei.daten.size()), ""),
                .davor = {Text(std::to_string(i + 1), {.ausrichtung = 0.5}).klasse("zaehler").groesse(nummer, -1)},
                .dahinter = {SymbolKnopf({.symbol = "schliessen",
                                          .hinweis = tr("Aus der Liste nehmen"),
                                          .bei = [this, i] { neuBauen([&] { _zeilen.erase(_zeilen.begin() + i); }); }})
                                 .als("entfernen_" + std::to_string(i)),
                             Symbol("griff").klasse("griff").zeigerform(Zeigerform::greifen)}})
        .als("datei_" + std::to_string(z.id));
  }

  // Merging needs two files, so the button is disabled below that. Rows can still be removed down
  // to an empty list.
  Knoten bauen() override {
    Knoten seite = Spalte(
        {Zeile(
             {SymbolKnopf({.symbol = "pfeil_links", .hinweis = tr("Zurück"), .bei = [this] { ein().aus.abbrechen(); }})
                  .als("zurueck"),
              Text(tr("PDFs zusammenführen")).klasse("titel").dehnen(),
              SymbolKnopf(
                  {.symbol = "plus", .hinweis = tr("Weitere PDFs hinzufügen"), .bei = [this] { return hinzufuegen(); }})
                  .als("weitere_pdfs")},
             8)
             .klasse("tief"),
         Begrenzt(Spalte({Text(tr("Reihenfolge am Griff rechts ziehen. Oben steht der Anfang des neuen PDFs."),
                               {.umbruch = true})
                              .klasse("blass"),
                          Umordnen(jedes(_zeilen, [this](const Zeile_& z, int i) { return zeile(z, i); }),
                                   {.senkrecht = true,
                                    .bei = [this](int von, int nach) { verschieben(von, nach); },
                                    .nurGriff = true})
                              .als("reihenfolge")
                              .hoch(),
                          Knopf({.text = tr("{0} PDFs zusammenführen", {std::to_string(_zeilen.size())}),
                                 .symbol = "zusammenfuehren",
                                 .bei = [this] { fertig(); },
                                 .stil = KnopfStil::gefuellt})
                              .als("jetzt_zusammenfuehren")
                              .aktiv(_zeilen.size() >= 2)},
                         12)
                      .rand(16),
                  800)
             .hoch()});
    return DateiAblage(std::move(seite).klasse("flaeche"),
                       [this](std::vector<std::string> pfade) { return abgelegt(std::move(pfade)); });
  }
};

}  // namespace

// The builder keeps its own copy of the files, as it runs apart from this call's parameter.
Aufgabe<std::optional<Dateien>> zusammenfuehrenZeigen(Dateien dateien) {
  return seiteZeigen<Dateien>([dateien = std::move(dateien)](Ausgang<Dateien> aus) {
    return teil<ZusammenfuehrenSeite>({dateien, aus});
  });
}

}  // namespace ostrel
