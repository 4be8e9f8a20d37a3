#include "widgets/anmerkungsebene/absatz_dialog.h"

#include <array>
#include <cmath>

#include "grund/text.h"
#include "grund/zahl.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"
#include "ui/eingabe_fragen.h"

namespace ostrel {
namespace {

constexpr double PUNKTE_JE_MM = 72 / 25.4;

struct Mass {
  const char* id;
  std::string_view titel;
  double AbsatzWerte::*wert;
};
constexpr std::array<Mass, 4> MASSE{
    {{"links", trSpaeter("Linker Rand"), &AbsatzWerte::links},
     {"rechts", trSpaeter("Rechter Rand"), &AbsatzWerte::rechts},
     {"erste", trSpaeter("Einzug erste Zeile (negativ = hängend)"), &AbsatzWerte::erste},
     {"davor", trSpaeter("Abstand davor"), &AbsatzWerte::davor}}};

std::optional<double> zahl(const std::string& text) { return zahlAusEingabe(ersetzt(text, " ", "")); }

struct Eingaben {
  AbsatzWerte jetzt;
  Ausgang<AbsatzWerte> aus;
};
class AbsatzDialog : public ZustandMit<Eingaben> {
  std::array<TextSteuerung, 4> _felder;
  TextSteuerung _zeilen;
  bool _falsch = false;

  void start() override {
    for (size_t i = 0; i < MASSE.size(); ++i) {
      const double wert = ein().jetzt.*MASSE[i].wert;
      _felder[i].setzen(wert == 0 ? "0" : zahlText(1, wert / PUNKTE_JE_MM));
    }
    if (ein().jetzt.zeilenabstand) _zeilen.setzen(zahlText(2, *ein().jetzt.zeilenabstand));
  }

  std::optional<AbsatzWerte> lesen() const {
    constexpr double groesster = 200, engster = 0.5, weitester = 5;
    AbsatzWerte aus;
    for (size_t i = 0; i < MASSE.size(); ++i) {
      if (getrimmt(_felder[i].text()).empty()) continue;
      const auto mm = zahl(_felder[i].text());
      if (!mm || std::fabs(*mm) > groesster) return std::nullopt;
      aus.*MASSE[i].wert = *mm * PUNKTE_JE_MM;
    }
    if (getrimmt(_zeilen.text()).empty()) return aus;
    aus.zeilenabstand = zahl(_zeilen.text());
    if (!aus.zeilenabstand || *aus.zeilenabstand < engster || *aus.zeilenabstand > weitester) return std::nullopt;
    return aus;
  }

  void ok() {
    if (const auto werte = lesen()) return ein().aus(*werte);
    neuBauen([this] { _falsch = true; });
  }

  Knoten feld(const char* id, const TextSteuerung& text, std::string titel, const char* einheit) {
    return Eingabe({.steuerung = text,
                    .beschriftung = std::move(titel),
                    .anfangsFokus = &text == &_felder[0],
                    .dahinter = {Text(einheit, {.kuerzen = false}).klasse("blass")},
                    .beiEnter = [this](std::string) { ok(); },
                    .klein = true})
        .als(std::string("absatz_") + id);
  }

  Knoten bauen() override {
    Kinder felder;
    for (size_t i = 0; i < MASSE.size(); ++i) felder.dazu(feld(MASSE[i].id, _felder[i], tr(MASSE[i].titel), "mm"));
    felder.dazu(feld("zeilen", _zeilen, tr("Zeilenabstand (leer = wie im Original)"), "×"));
    felder.dazu(Text(_falsch ? tr("Bitte gültige Zahlen eingeben") : tr("Werte zusätzlich zum Original"))
                    .klasse("klein")
                    .klasse(_falsch ? "fehler" : "blass")
                    .als("absatz_hinweis"));
    const auto aus = ein().aus;
    return DialogRahmen(
        {.titel = tr("Absatz"),
         .inhalt = Spalte(std::move(felder), 10),
         .knoepfe = {Knopf({.text = tr("Abbrechen"), .bei = [aus] { aus.abbrechen(); }}).als("abbrechen"),
                     Knopf({.text = tr("OK"), .bei = [this] { ok(); }, .stil = KnopfStil::gefuellt}).als("absatz_ok")},
         .breite = 368,
         .knoepfeLinks = {
             Knopf({.text = tr("Zurücksetzen"), .bei = [aus] { aus(AbsatzWerte()); }}).als("absatz_zuruecksetzen")}});
  }
};

}  // namespace

Aufgabe<std::optional<AbsatzWerte>> absatzDialog(AbsatzWerte jetzt) {
  co_return co_await dialogZeigen<AbsatzWerte>([jetzt](Ausgang<AbsatzWerte> aus) {
    return teil<AbsatzDialog>({jetzt, aus});
  });
}

}  // namespace ostrel
