/*
 * Shows a form for the position and size of an object, taking and giving points but showing
 * millimetres. A table of member pointers ties each field to its value, so that filling, limiting
 * and reading back run over the same index. A field that still holds its first number writes
 * nothing back, which keeps the points from drifting through the conversion.
 */
#include "widgets/anmerkungen/masse_dialog.h"

#include <algorithm>
#include <array>
#include <string>

#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"

namespace ostrel {
namespace {

constexpr double GROESSTE_MM = 5080;  // of a page

struct Feldart {
  const char* schluessel;
  std::string_view titel;
  double ObjektMasse::*wert;
};
constexpr std::array<Feldart, 4> FELDER = {{{"x", trSpaeter("X (von links)"), &ObjektMasse::x},
                                            {"y", trSpaeter("Y (von oben)"), &ObjektMasse::y},
                                            {"breite", trSpaeter("Breite"), &ObjektMasse::breite},
                                            {"hoehe", trSpaeter("Höhe"), &ObjektMasse::hoehe}}};
// Places in FELDER and likewise in _mm; they must move along when the table is reordered.
constexpr size_t BREITE = 2, HOEHE = 3;

struct Eingaben {
  ObjektMasse jetzt;
  Ausgang<ObjektMasse> aus;
};
class MasseZustand : public ZustandMit<Eingaben> {
  std::array<ZahlSteuerung, 4> _mm;
  bool _verhaeltnis = true;

  // Filling and comparing both use this same division, so an untouched value compares exactly
  // equal.
  double anfang(size_t i) const { return ein().jetzt.*FELDER[i].wert / PUNKTE_JE_MM; }

  void start() override {
    for (size_t i = 0; i < FELDER.size(); ++i) _mm[i].setzen(anfang(i));
  }

  // The height follows from the first measures, not from the fields, so rounding does not add up
  // while typing. For 40 by 20, a width of 60 gives 60 * 20 / 40 = 30. The first width brings back
  // exactly the first height, and a width of zero is never divided by.
  void breiteGeaendert(double mm) {
    const ObjektMasse& m = ein().jetzt;
    if (_verhaeltnis && m.breite > 0) _mm[HOEHE].setzen(mm == anfang(BREITE) ? anfang(HOEHE) : mm * m.hoehe / m.breite);
  }

  void fertig() {
    if (!zahlenGueltig({_mm.begin(), _mm.end()})) return;
    ObjektMasse neu = ein().jetzt;
    for (size_t i = 0; i < FELDER.size(); ++i)
      if (const double mm = *_mm[i].wert(); mm != anfang(i)) neu.*FELDER[i].wert = mm * PUNKTE_JE_MM;
    if (neu == ein().jetzt) return ein().aus.abbrechen();
    ein().aus(neu);
  }

  // The limits stretch to the value the object came with: at -6000 mm the lower one is -6000
  // instead of -5080.
  Knoten feld(size_t i) {
    const bool groesse = i == BREITE || i == HOEHE;
    return Zahlfeld({.steuerung = _mm[i],
                     .beiAenderung =
                         [this, i](std::optional<double> mm) {
                           if (mm && i == BREITE) breiteGeaendert(*mm);
                         },
                     // What lies further away already can be brought back.
                     .min = groesse ? 0.1 : std::min(-GROESSTE_MM, anfang(i)),
                     .max = std::max(GROESSTE_MM, anfang(i)),
                     .nachkomma = 1,
                     .beschriftung = tr(FELDER[i].titel),
                     .einheit = "mm",
                     .klein = true,
                     .anfangsFokus = i == 0,
                     .nullen = true})
        .als(std::string("masse_") + FELDER[i].schluessel);
  }

  // Setting the tick leaves the numbers alone; it counts from the next change of the width on.
  Knoten bauen() override {
    Kinder k;
    for (size_t i = 0; i < FELDER.size(); ++i) k.dazu(feld(i));
    k.dazu(Haken({.text = tr("Seitenverhältnis beibehalten"),
                  .an = _verhaeltnis,
                  .bei = [this](bool an) { neuBauen([&] { _verhaeltnis = an; }); }})
               .als("masse_verhaeltnis"));
    return DialogRahmen(
        {.titel = tr("Position und Größe"),
         .inhalt = Spalte(std::move(k), 8),
         .knoepfe =
             {Knopf({.text = tr("Abbrechen"), .bei = [this] { ein().aus.abbrechen(); }}).als("abbrechen"),
              Knopf({.text = tr("OK"), .bei = [this] { fertig(); }, .stil = KnopfStil::gefuellt}).als("masse_ok")},
         .breite = 300});
  }
};

}  // namespace

Aufgabe<std::optional<ObjektMasse>> masseDialog(ObjektMasse jetzt) {
  return dialogZeigen<ObjektMasse>([jetzt](Ausgang<ObjektMasse> aus) { return teil<MasseZustand>({jetzt, aus}); });
}

}  // namespace ostrel
