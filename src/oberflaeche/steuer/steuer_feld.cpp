// Fields to type in: the frame around a bare `Feld`, and numbers.
#include <algorithm>
#include <cmath>

#include "grund/text.h"
#include "grund/zahl.h"
#include "l10n/sprache.h"
#include "oberflaeche/steuer/steuer_innen.h"

namespace ostrel {
namespace {

class EingabeZustand : public ZustandMit<EingabeArt> {
  TextSteuerung _eigen;
  FokusGriff _eigenerFokus;
  Anker _feld;  // the field stays, with its focus, when an error text appears below it
  bool _fokus = false, _sichtbar = false;

  Knoten bauen() override {
    const EingabeArt& a = ein();
    const TextSteuerung text = a.steuerung ? a.steuerung : _eigen;
    const FokusGriff fokus = a.fokus.value_or(_eigenerFokus);
    Knoten feld = Feld({.steuerung = text,
                        .fokus = fokus,
                        .platzhalter = a.platzhalter,
                        .mehrzeilig = a.mehrzeilig,
                        .verdeckt = a.verdeckt && !_sichtbar,
                        .nurLesen = a.nurLesen,
                        .zeilenMin = a.zeilenMin,
                        .zeilenMax = a.zeilenMax,
                        .anfangsFokus = a.anfangsFokus,
                        .allesBeiFokus = a.allesBeiFokus,
                        .maxZeichen = a.maxZeichen,
                        .ausrichtung = a.ausrichtung,
                        .marken = a.marken,
                        .beiAenderung = a.beiAenderung,
                        .beiEnter = a.beiEnter,
                        .beiFokus =
                            [this](bool hat) {
                              neuBauen([&] { _fokus = hat; });
                              ein().beiFokus(hat);
                            },
                        .tasten = a.tasten})
                      .als("feld")
                      .umzug(_feld)
                      .vorlesen(a.beschriftung.empty() ? a.platzhalter : a.beschriftung)
                      .dehnen();
    Knoten zeile = Zeile({a.symbol.empty() ? nullptr : Symbol(a.symbol, 18).klasse("blass"), a.davor, std::move(feld),
                          a.verdeckt ? auge() : nullptr, a.dahinter},
                         7);
    Knoten rahmen = Feldrahmen(std::move(zeile), {.klein = a.klein,
                                                  .mehrzeilig = a.mehrzeilig,
                                                  .fokus = _fokus,
                                                  .falsch = !a.fehler.empty(),
                                                  .beiTipp = [fokus] { fokus.nehmen(); }});
    return Beschriftet(std::move(rahmen), a.beschriftung, a.hilfe, a.fehler);
  }

  Knoten auge() {
    return SymbolKnopf({.symbol = _sichtbar ? "auge_aus" : "auge",
                        .hinweis = _sichtbar ? tr("Kennwort verbergen") : tr("Kennwort anzeigen"),
                        .bei = [this] { neuBauen([&] { _sichtbar = !_sichtbar; }); },
                        .groesse = 18})
        .als("kennwort_zeigen");
  }
};

// People type "1.234,5", "1,5" and "1.5", whatever the language. A mark is a grouping when another one follows, or when
// it is not the language's decimal mark and three digits follow a number that does not begin with 0.
std::optional<double> getippteZahl(std::string text) {
  text = getrimmt(text);
  std::erase(text, ' ');
  const size_t letzte = text.find_last_of(",.");
  if (letzte == std::string::npos) return zahlLesen(text);
  const bool allein = text.find_first_of(",.") == letzte;
  const bool gruppe = allein && text.substr(letzte, 1) != Sprache::dezimalzeichen() && text.size() - letzte == 4 &&
                      letzte > 0 && text[0] != '0' && text[0] != '-';
  const std::string nachkomma = text.substr(letzte + 1);
  text.resize(letzte);
  std::erase_if(text, [](char c) { return c == ',' || c == '.'; });
  return zahlLesen(text + (gruppe ? "" : ".") + nachkomma);
}

// The text holds what is being typed; the value is told when it is finished, and the parent's answer is shown again.
class ZahlfeldZustand : public ZustandMit<ZahlfeldArt> {
  TextSteuerung _text;
  FokusGriff _fokusGriff;
  bool _fokus = false;

  void start() override { zeigen(ein().wert); }
  void eingabenGeaendert(const ZahlfeldArt& alt) override {
    if (!_fokus || alt.wert != ein().wert) zeigen(ein().wert);
  }

  void zeigen(std::optional<double> wert) {
    const std::string neu = wert ? zahlText(ein().nachkomma, *wert) : "";
    if (gelesen() != wert || _text.text().empty() != neu.empty() || !_fokus) _text.setzen(neu);
  }

  std::optional<double> gelesen() const { return getippteZahl(_text.text()); }

  void melden(std::optional<double> wert) {
    if (wert) wert = std::clamp(gerundet(*wert, ein().nachkomma), ein().min, ein().max);
    _text.setzen(wert ? zahlText(ein().nachkomma, *wert) : "");
    if (wert != ein().wert) ein().bei(wert);
  }

  void fertig() {
    const auto wert = gelesen();
    // What is no number is forgotten: the last good value stands again.
    melden(wert || (ein().leerErlaubt && getrimmt(_text.text()).empty()) ? wert : ein().wert);
  }

  void schritt(double anzahl) {
    const double schritt = ein().schritt, jetzt = gelesen().value_or(ein().wert.value_or(std::max(0.0, ein().min)));
    melden(jetzt + anzahl * schritt);
    if (_fokus) _text.allesAuswaehlen();
  }

  bool taste(const Taste& t) {
    if (!t.unten || t.strg() || t.alt()) return false;
    switch (t.wert) {
      case taste::oben:
        return schritt(1), true;
      case taste::unten:
        return schritt(-1), true;
      case taste::bildAuf:
        return schritt(10), true;
      case taste::bildAb:
        return schritt(-10), true;
      default:
        return false;
    }
  }

  Knoten pfeil(const char* symbol, const char* schluessel, int richtung) {
    return Druck({.inhalt = Symbol(symbol, 12).mitte(),
                  .bei = [this, richtung] { schritt(richtung); },
                  .fokussierbar = false,
                  .wiederholt = true})
        .klasse("zahlpfeil")
        .als(schluessel)
        .hoch();
  }

  Knoten bauen() override {
    const ZahlfeldArt& a = ein();
    Knoten feld = Feld({.steuerung = _text,
                        .fokus = _fokusGriff,
                        .allesBeiFokus = true,
                        .beiEnter = [this](std::string) { fertig(); },
                        .beiFokus =
                            [this](bool hat) {
                              neuBauen([&] { _fokus = hat; });
                              if (!hat) fertig();
                            },
                        .tasten = [this](const Taste& t) { return taste(t); }})
                      .als("feld")
                      .vorlesen(a.beschriftung)
                      .dehnen();
    Knoten pfeile =
        a.knoepfe ? Spalte({pfeil("klappe_hoch", "mehr", 1), pfeil("klappe_runter", "weniger", -1)}).hoch() : nullptr;
    Knoten zeile =
        Zeile({std::move(feld), a.einheit.empty() ? nullptr : Text(a.einheit, {.kuerzen = false}).klasse("blass"),
               std::move(pfeile)},
              5);
    Knoten rahmen = Feldrahmen(
        std::move(zeile),
        {.klein = a.klein, .fokus = _fokus, .falsch = !a.fehler.empty(), .beiTipp = [this] { _fokusGriff.nehmen(); }});
    return Zeigerflaeche(Beschriftet(std::move(rahmen), a.beschriftung, a.hilfe, a.fehler),
                         {.rad = [this](const Zeiger& z) {
                           if (!_fokus || z.mods || z.fein) return false;  // else scrolling the page would change it
                           schritt(z.dy < 0 ? 1 : -1);
                           return true;
                         }});
  }
};

}  // namespace

Knoten Feldrahmen(Knoten inhalt, RahmenArt a) {
  return Zeigerflaeche(std::move(inhalt), {.tipp = [bei = a.beiTipp](Zeiger) { bei(); }})
      .klasse("feldrahmen")
      .klasseWenn(a.klein, "klein")
      .klasseWenn(a.mehrzeilig, "mehrzeilig")
      .klasseWenn(a.fokus, "im_feld")
      .klasseWenn(a.falsch, "falsch")
      .als("rahmen");
}

Knoten Beschriftet(Knoten feld, const std::string& beschriftung, const std::string& hilfe, const std::string& fehler) {
  if (beschriftung.empty() && hilfe.empty() && fehler.empty()) return feld;
  const std::string& unten = fehler.empty() ? hilfe : fehler;
  return Spalte({beschriftung.empty() ? nullptr : Text(beschriftung).klasse("beschriftung").als("beschriftung"),
                 std::move(feld),
                 unten.empty() ? nullptr
                               : Text(unten, {.umbruch = true, .maxZeilen = 3})
                                     .klasse("klein")
                                     .klasse(fehler.empty() ? "blass" : "fehler")
                                     .als("hilfe")},
                4)
      .oben();  // fields side by side stand in line, whatever is written below them
}

Knoten Eingabe(EingabeArt art) { return teil<EingabeZustand>(std::move(art)); }
Knoten KennwortFeld(KennwortFeldArt a) {
  return Eingabe({.steuerung = std::move(a.eingabe),
                  .beschriftung = std::move(a.beschriftung),
                  .hilfe = std::move(a.hinweis),
                  .fehler = std::move(a.fehler),
                  .verdeckt = true,
                  .anfangsFokus = a.autofokus,
                  .beiEnter = std::move(a.beiAbschicken)});
}
Knoten Zahlfeld(ZahlfeldArt art) { return teil<ZahlfeldZustand>(std::move(art)); }

}  // namespace ostrel
