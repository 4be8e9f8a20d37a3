#include "widgets/anmerkungen/masse_dialog.h"

#include <algorithm>
#include <array>
#include <string>

#include "grund/zahl.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"
#include "ui/eingabe_fragen.h"

namespace ostrel {
namespace {

constexpr double PUNKT_JE_MM = 72 / 25.4;

std::string mmText(double punkte) {
  std::string text = festText(punkte / PUNKT_JE_MM, 1);
  std::replace(text.begin(), text.end(), '.', ',');
  return text;
}

struct Feldart {
  const char* schluessel;
  std::string_view titel;
  double ObjektMasse::*wert;
};
constexpr std::array<Feldart, 4> FELDER = {{{"x", trSpaeter("X (von links)"), &ObjektMasse::x},
                                            {"y", trSpaeter("Y (von oben)"), &ObjektMasse::y},
                                            {"breite", trSpaeter("Breite"), &ObjektMasse::breite},
                                            {"hoehe", trSpaeter("Höhe"), &ObjektMasse::hoehe}}};
constexpr size_t BREITE = 2, HOEHE = 3;

struct Eingaben {
  ObjektMasse jetzt;
  Ausgang<ObjektMasse> aus;
};
class MasseZustand : public ZustandMit<Eingaben> {
  std::array<TextSteuerung, 4> _texte;
  bool _verhaeltnis = true, _fehler = false;

  std::string anfang(size_t i) const { return mmText(ein().jetzt.*FELDER[i].wert); }

  void start() override {
    for (size_t i = 0; i < FELDER.size(); ++i) _texte[i].setzen(anfang(i));
  }

  void breiteGeaendert() {
    const ObjektMasse& m = ein().jetzt;
    const auto mm = zahlAusEingabe(_texte[BREITE].text());
    if (!_verhaeltnis || !(m.breite > 0) || !mm) return;
    _texte[HOEHE].setzen(_texte[BREITE].text() == anfang(BREITE) ? anfang(HOEHE)
                                                                 : mmText(*mm * PUNKT_JE_MM * m.hoehe / m.breite));
  }

  // A text that was not touched stands for the exact value, not for the rounded one that it shows.
  void fertig() {
    ObjektMasse neu = ein().jetzt;
    bool gut = true;
    for (size_t i = 0; i < FELDER.size(); ++i) {
      if (_texte[i].text() == anfang(i)) continue;
      const auto mm = zahlAusEingabe(_texte[i].text());
      gut = gut && mm;
      if (mm) neu.*FELDER[i].wert = *mm * PUNKT_JE_MM;
    }
    if (gut && neu == ein().jetzt) return ein().aus.abbrechen();
    if (gut && neu.breite > 0 && neu.hoehe > 0) return ein().aus(neu);
    neuBauen([&] { _fehler = true; });
  }

  Knoten bauen() override {
    Kinder k;
    for (size_t i = 0; i < FELDER.size(); ++i)
      k.dazu(Eingabe({.steuerung = _texte[i],
                      .beschriftung = tr(FELDER[i].titel),
                      .anfangsFokus = i == 0,
                      .allesBeiFokus = true,
                      .dahinter = {Text("mm").klasse("blass")},
                      .beiAenderung =
                          [this, i](std::string) {
                            if (i == BREITE) breiteGeaendert();
                          },
                      .beiEnter = [this](std::string) { fertig(); },
                      .klein = true})
                 .als(std::string("masse_") + FELDER[i].schluessel));
    k.dazu(Haken({.text = tr("Seitenverhältnis beibehalten"),
                  .an = _verhaeltnis,
                  .bei = [this](bool an) { neuBauen([&] { _verhaeltnis = an; }); }})
               .als("masse_verhaeltnis"));
    if (_fehler) k.dazu(Text(tr("Bitte gültige Zahlen eingeben")).klasse("fehler").als("masse_fehler"));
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
