/*
 * Two dialogs that each hand back an awaited optional. The first copies the names when it starts,
 * lets dragged tiles reorder that copy and answers with it on OK, so the caller's list stays as it
 * was. The second keeps no state: it builds four rows, and a tap on one answers at once with that
 * row's value.
 */
#include "widgets/formular/reihenfolge_dialoge.h"

#include <algorithm>

#include "ui/fragebogen.h"

namespace ostrel {
namespace {

class RechenfolgeDialog : public Fragebogen<std::vector<std::string>, std::vector<std::string>> {
  std::vector<std::string> _namen;

  void start() override { _namen = frage(); }

  void verschieben(int von, int nach) {
    neuBauen([&] {
      std::string name = std::move(_namen[size_t(von)]);
      // Index nach counts in the list without the moved name: A B C with von 0 and nach 2 shrinks
      // to B C, then becomes B C A.
      _namen.erase(_namen.begin() + von);
      _namen.insert(_namen.begin() + nach, std::move(name));
    });
  }

  Knoten bauen() override {
    constexpr int breite = 400, zeile = 56, hoechstens = 420;
    // Three names give 3 * 56 + 8 = 176; from eight names on (456) the cap of 420 holds.
    const int hoehe = std::min(hoechstens, zeile * int(_namen.size()) + 8);
    const auto kachel = [](const std::string& name, int i) {
      return Kachel({.titel = name,
                     .davor = {Text(std::to_string(i + 1), {.ausrichtung = 0.5}).klasse("zaehler")},
                     .dahinter = {Symbol("griff").klasse("griff").zeigerform(Zeigerform::greifen)}})
          .als("rechen_" + name);
    };
    return DialogRahmen(
        {.titel = tr("Berechnungsreihenfolge"),
         .inhalt = Umordnen(jedes(_namen, kachel),
                            {.senkrecht = true, .bei = [this](int von, int nach) { verschieben(von, nach); }})
                       .als("rechenfolge")
                       .groesse(breite, hoehe),
         .knoepfe = {abbrechen(), bestaetigen("rechenfolge_ok", tr("OK"), [this] { antworten(_namen); })},
         .breite = breite + 40,
         .symbol = "rechner",
         .rollen = false});
  }
};

}  // namespace

Aufgabe<std::optional<std::vector<std::string>>> rechenfolgeDialog(std::vector<std::string> namen) {
  return ausfuellen<RechenfolgeDialog>(std::move(namen));
}

Aufgabe<std::optional<std::string>> tabReihenfolgeDialog(std::string jetzt) {
  return dialogZeigen<std::string>([=](Ausgang<std::string> aus) {
    // Captures by reference because it runs only while the rows are built; the tap handler lives
    // longer and copies aus and wert.
    const auto zeile = [&](const std::string& wert, std::string titel, std::string unter) {
      return Kachel({.titel = std::move(titel),
                     .unter = std::move(unter),
                     .symbol = wert == jetzt ? "optionsfeld" : "optionsfeld_leer",
                     .bei = [aus, wert] { aus(wert); }})
          .als("tabs_" + (wert.empty() ? "keine" : wert));
    };
    // The last row stands for the empty value, so an empty jetzt marks it. A value that is none of
    // the four marks no row.
    return DialogRahmen(
        {.titel = tr("Tab-Reihenfolge der Felder"),
         .inhalt = Spalte({zeile("R", tr("Zeilenweise"), tr("von links nach rechts, dann nächste Zeile")),
                           zeile("C", tr("Spaltenweise"), tr("von oben nach unten, dann nächste Spalte")),
                           zeile("S", tr("Nach Dokumentstruktur"), tr("wie im getaggten PDF")),
                           zeile("", tr("Nicht festlegen"), tr("das Programm entscheidet"))}),
         .breite = 400});
  });
}

}  // namespace ostrel
