// Fields to type in: the frame around a bare `Feld`, and numbers.
#include <algorithm>
#include <cmath>

#include "grund/text.h"
#include "grund/zahl.h"
#include "l10n/sprache.h"
#include "oberflaeche/steuer/steuer_innen.h"

namespace ostrel {

// Builds the fields for text, passwords and numbers: a bare `Feld` in a frame, with label, help
// and error text around it. A number lives in a core held by a shared_ptr, so a caller with a
// control of its own can read, set and check it apart from the field on screen. The number field
// binds itself to the core first, handing over its limits and a way to build it again, and shows a
// value after that. With a caller's control, errors wait for a check; without one, the value is
// reported when typing is finished.
struct ZahlKern {
  TextSteuerung text;
  FokusGriff fokus;
  std::function<void()> neu = [] {};  // the field is built again
  bool geprueft = false;              // what is wrong is written below

  // Keeps the exact number and the text written for it side by side. `_geschrieben` must be just
  // what goes into `text`, because unberuehrt() compares the two. A check made earlier does not
  // count for the new value, so its error is hidden again.
  void setzen(std::optional<double> wert) {
    _wert = wert;
    _geschrieben = !wert ? "" : _nullen ? zahlText(_nachkomma, *wert) : kurzeZahl(*wert, _nachkomma);
    text.setzen(_geschrieben);
    geprueft = false;
  }
  void grenzen(const ZahlfeldArt& a) {
    _min = a.min;
    _max = a.max;
    _leerErlaubt = a.leerErlaubt;
    _tausender = a.tausender;
    _einheit = a.einheit;
    // Compared before the two fields below are overwritten. A touched text stays as it was typed;
    // an untouched one is written again from the exact number, so 2.125 shown with one decimal
    // gets its lost digits back when three are allowed.
    const bool neu = unberuehrt() && (a.nachkomma != _nachkomma || a.nullen != _nullen);
    _nachkomma = a.nachkomma;
    _nullen = a.nullen;
    if (neu) setzen(_wert);
  }
  std::optional<double> gelesen() const {
    std::string zahl = getrimmt(text.text());
    // The unit may be typed along with the number. It is cut off only at the very end of the
    // trimmed text, and a space before it stays for getippteZahl().
    if (!_einheit.empty() && zahl.ends_with(_einheit)) zahl.resize(zahl.size() - _einheit.size());  // "2,50 m"
    // Without decimals the limits are not handed on; fehler() is what tests the range then.
    return _nachkomma == 0 ? getippteZahl(zahl, true) : getippteZahl(zahl, _tausender, _min, _max);
  }

  // A text that was not touched stands for the exact number, not for the rounded one that it shows.
  std::optional<double> wert() const { return unberuehrt() ? _wert : gelesen(); }

  std::string fehler() const {
    // The order of these tests matters: an allowed empty text has to leave first, or it would be
    // reported as no number, and the comparisons further down read `*w`, which needs the test for
    // a number before them.
    if (_leerErlaubt && getrimmt(text.text()).empty()) return "";
    const auto w = wert();
    if (!w) return tr("Bitte eine Zahl eingeben");
    if (_nachkomma == 0 && *w != std::floor(*w)) return tr("Bitte eine ganze Zahl eingeben");
    if (*w < _min) return tr("Der Wert muss mindestens {0} sein", {kurzeZahl(_min, STELLEN)});
    if (*w > _max) return tr("Der Wert darf höchstens {0} sein", {kurzeZahl(_max, STELLEN)});
    return "";
  }
  // An error stays hidden until pruefen() has run, so that nobody is corrected in the middle of a
  // number.
  std::string gezeigterFehler() const { return geprueft ? fehler() : ""; }
  void pruefen() {
    geprueft = true;
    neu();
  }

 private:
  static constexpr int STELLEN = 3;
  bool unberuehrt() const { return text.text() == _geschrieben; }

  // The exact number last set. It counts only while the text still equals `_geschrieben`; after
  // that the text is read instead.
  std::optional<double> _wert;
  std::string _geschrieben;
  // Infinite limits mean none: no finite number lies beyond them, so fehler() never has to write
  // them out.
  double _min = -HUGE_VAL, _max = HUGE_VAL;
  int _nachkomma = STELLEN;
  bool _leerErlaubt = false, _tausender = false, _nullen = false;
  std::string _einheit;
};

ZahlSteuerung::ZahlSteuerung(std::optional<double> wert) : _kern(std::make_shared<ZahlKern>()) { setzen(wert); }
// Empty stands for two things, a text with an error and an allowed empty field. Who must tell them
// apart has to check with zahlenGueltig().
std::optional<double> ZahlSteuerung::wert() const { return _kern->fehler().empty() ? _kern->wert() : std::nullopt; }
// Const, because it changes the shared core and not the control: copies that share the core see
// the new number too. `neu` does nothing until a field has bound itself, so the constructor may
// come through here.
void ZahlSteuerung::setzen(std::optional<double> wert) const {
  _kern->setzen(wert);
  _kern->neu();
}
const FokusGriff& ZahlSteuerung::fokus() const { return _kern->fokus; }

bool zahlenGueltig(const std::vector<ZahlSteuerung>& felder) {
  const ZahlKern* falsch = nullptr;
  // The loop does not stop at the first wrong field, so all errors show at once; the focus goes to
  // the first wrong one in the order of `felder`. An empty list is valid.
  for (const ZahlSteuerung& f : felder) {
    f.kern()->pruefen();
    if (!falsch && !f.kern()->fehler().empty()) falsch = f.kern().get();
  }
  if (falsch) falsch->fokus.nehmen();
  return !falsch;
}

namespace {

// The frame of a field to type in.
struct RahmenArt {
  bool klein = false, mehrzeilig = false, fokus = false, falsch = false;
  Rueckruf<> beiTipp;  // beside the text
};

Knoten Feldrahmen(Knoten inhalt, RahmenArt a) {
  // The callback is copied into the handler, because `a` is gone when the press comes.
  return Zeigerflaeche(std::move(inhalt), {.tipp = [bei = a.beiTipp](Zeiger) { bei(); }})
      .klasse("feldrahmen")
      .klasseWenn(a.klein, "klein")
      .klasseWenn(a.mehrzeilig, "mehrzeilig")
      .klasseWenn(a.fokus, "im_feld")
      .klasseWenn(a.falsch, "falsch")
      .als("rahmen");
}

class EingabeZustand : public ZustandMit<EingabeArt> {
  TextSteuerung _eigen;
  FokusGriff _eigenerFokus;
  Anker _feld;  // the field stays, with its focus, when an error text appears below it
  bool _fokus = false, _sichtbar = false;

  Knoten bauen() override {
    const EingabeArt& a = ein();
    // A control from the caller wins. The field's own one is a member and not a local, so the
    // typed text outlives each new build.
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
                              // The inputs are asked for again here instead of using `a` from the
                              // build, so the callback that is called is the current one.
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
    // The frame turns wrong by the error text alone; there is no separate flag to keep in step
    // with it.
    Knoten rahmen = Feldrahmen(std::move(zeile), {.klein = a.klein,
                                                  .mehrzeilig = a.mehrzeilig,
                                                  .fokus = _fokus,
                                                  .falsch = !a.fehler.empty(),
                                                  .beiTipp = [fokus] { fokus.nehmen(); }});
    return Beschriftet(std::move(rahmen), a.beschriftung, a.hilfe, a.fehler);
  }

  // Symbol and hint name what the next press does, not the present state: while the password is
  // visible, the button offers to hide it.
  Knoten auge() {
    const std::string hinweis = _sichtbar ? tr("Kennwort verbergen") : tr("Kennwort anzeigen");
    return Druck({.inhalt = Symbol(_sichtbar ? "auge_aus" : "auge", 18).mitte(),
                  .bei = [this] { neuBauen([&] { _sichtbar = !_sichtbar; }); },
                  .fokussierbar = false})  // Tab leads on to where the password is repeated
        .klasse("symbolknopf")
        .klasse("klein")
        .vorlesen(hinweis)
        .hinweis(hinweis)
        .als("kennwort_zeigen");
  }
};

// The text holds what is being typed; the value is told when it is finished, and the parent's answer is shown again.
class ZahlfeldZustand : public ZustandMit<ZahlfeldArt> {
  ZahlSteuerung _eigene;
  Anker _feld;  // as above
  bool _fokus = false;

  // The one place that decides between the caller's core and the field's own. The own core never
  // gets its number through ZahlKern::setzen(), so in that mode the text is read with gelesen()
  // and not with wert().
  ZahlKern& kern() const { return *(ein().steuerung ? ein().steuerung : _eigene).kern(); }
  // True when the caller handed in a control. The value then lives in that control, and `wert` and
  // `bei` of the inputs are not the way it is shown and reported.
  bool imDialog() const { return bool(ein().steuerung); }

  void start() override {
    // Binding comes first: zeigen() reads the present text, and that needs the decimals, unit and
    // limits that grenzen() sets.
    anbinden();
    if (!imDialog()) zeigen(ein().wert);
  }
  void eingabenGeaendert(const ZahlfeldArt& alt) override {
    // Bound again on each change, since the new inputs may bring another control or other limits.
    anbinden();
    // While the field has the focus, a parent that is built again with the same value must not
    // overwrite what is being typed; a value that really changed is shown all the same.
    if (!imDialog() && (!_fokus || alt.wert != ein().wert)) zeigen(ein().wert);
  }

  void anbinden() {
    const ZahlfeldArt& a = ein();
    ZahlKern& k = kern();
    // The core may outlive this state, so it holds a weak pointer and tests it before `this` is
    // used. A strong one would also make a ring with the field's own core, and neither would be
    // freed.
    k.neu = [ich = std::weak_ptr(shared_from_this()), this] {
      if (const auto da = ich.lock()) neuBauen();
    };
    k.grenzen(a);
  }

  std::string geschrieben(std::optional<double> wert) const { return wert ? zahlText(ein().nachkomma, *wert) : ""; }

  void zeigen(std::optional<double> wert) {
    const std::string neu = geschrieben(wert), &jetzt = kern().text.text();
    // With the focus, a text that already means the value is left as typed: "2,5" is not turned
    // into "2,50" under the cursor. Emptiness is compared as well, because a text that is no
    // number reads as empty and would otherwise pass for an empty value.
    if (gelesen() != wert || jetzt.empty() != neu.empty() || !_fokus) kern().text.setzen(neu);
  }

  std::optional<double> gelesen() const { return kern().gelesen(); }

  void melden(std::optional<double> wert) {
    // Rounded first and limited after, so rounding cannot lead past a limit: with two decimals and
    // a maximum of 9.995, 9.996 becomes 10.00 and then 9.995. std::clamp needs `min` not above
    // `max`.
    if (wert) wert = std::clamp(gerundet(*wert, ein().nachkomma), ein().min, ein().max);
    if (imDialog()) {
      ein().steuerung.setzen(wert);
      return ein().beiAenderung(wert);
    }
    kern().text.setzen(geschrieben(wert));
    if (wert != ein().wert) ein().bei(wert);
  }

  void getippt() {
    if (!imDialog()) return;
    kern().geprueft = false;  // it is not finished
    neuBauen();
    // Told at every change of the text, and empty as long as the text has an error.
    ein().beiAenderung(ein().steuerung.wert());
  }

  // A field that moves in the window is without the focus for a moment.
  void verlassen() {
    if (!imDialog()) return fertig();
    // Asked again later whether the focus is really gone; checking at once would show an error
    // just because the field moved. The state may have ended by then, hence the weak pointer.
    Schleife::instanz().spaeter([ich = std::weak_ptr(shared_from_this()), this] {
      if (const auto da = ich.lock(); da && !kern().fokus.hat()) fertig();
    });
  }

  void fertig() {
    // With a caller's control a wrong text stays where it is and gets its error; it is not
    // replaced by an older value as below.
    if (imDialog()) return kern().pruefen();
    const auto wert = gelesen();
    // What is no number is forgotten: the last good value stands again.
    melden(wert || (ein().leerErlaubt && getrimmt(kern().text.text()).empty()) ? wert : ein().wert);
  }

  void schritt(double anzahl) {
    // Counts from the typed number, else from the last value, else from 0 or a higher minimum: an
    // empty field with minimum 5 and step 0.5 goes to 5.5 on the first step up. melden() then
    // keeps the result within the limits.
    const double schritt = ein().schritt, jetzt = gelesen().value_or(ein().wert.value_or(std::max(0.0, ein().min)));
    melden(jetzt + anzahl * schritt);
    // The text was just written anew; selected as a whole, it is replaced by the next digit typed.
    if (_fokus) kern().text.allesAuswaehlen();
  }

  bool taste(const Taste& t) {
    // Releases and combinations with Ctrl or Alt are not taken, so they stay free for others.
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
    // `richtung` is 1 or -1 and serves twice, as the number of steps and as the choice of the
    // spoken name.
    return Druck({.inhalt = Symbol(symbol, 12).mitte(),
                  .bei = [this, richtung] { schritt(richtung); },
                  .fokussierbar = false,
                  .wiederholt = true})
        .klasse("zahlpfeil")
        .vorlesen(richtung > 0 ? tr("Größer") : tr("Kleiner"))
        .als(schluessel)
        .hoch();
  }

  Knoten bauen() override {
    const ZahlfeldArt& a = ein();
    const FokusGriff fokus = kern().fokus;
    // In a dialog without a `beiEnter` the field gets an empty callback and does nothing of its
    // own on Enter. Otherwise fertig() runs before `beiEnter`, so the check has been made when the
    // caller is told.
    const bool enterWeiter = imDialog() && !a.beiEnter;
    const auto enter = enterWeiter ? Rueckruf<std::string>() : [this](std::string) {
      fertig();
      if (imDialog()) ein().beiEnter();
    };
    // An error from the caller goes before the field's own, which exists only with a caller's
    // control.
    const std::string fehler = a.fehler.empty() && imDialog() ? kern().gezeigterFehler() : a.fehler;
    Knoten feld = Feld({.steuerung = kern().text,
                        .fokus = fokus,
                        .platzhalter = a.platzhalter,
                        .anfangsFokus = a.anfangsFokus,
                        .allesBeiFokus = true,
                        .beiAenderung = [this](std::string) { getippt(); },
                        .beiEnter = enter,
                        .beiFokus =
                            [this](bool hat) {
                              neuBauen([&] { _fokus = hat; });
                              if (!hat) verlassen();
                            },
                        .tasten = [this](const Taste& t) { return taste(t); }})
                      .als("feld")
                      .umzug(_feld)
                      .vorlesen(a.beschriftung)
                      .dehnen();
    Knoten pfeile =
        a.knoepfe ? Spalte({pfeil("klappe_hoch", "mehr", 1), pfeil("klappe_runter", "weniger", -1)}).hoch() : nullptr;
    Knoten zeile =
        Zeile({a.davor.empty() ? nullptr : Text(a.davor, {.kuerzen = false}).klasse("blass"), std::move(feld),
               a.einheit.empty() ? nullptr : Text(a.einheit, {.kuerzen = false}).klasse("blass"), std::move(pfeile)},
              5);
    Knoten rahmen = Feldrahmen(
        std::move(zeile),
        {.klein = a.klein, .fokus = _fokus, .falsch = !fehler.empty(), .beiTipp = [fokus] { fokus.nehmen(); }});
    const auto rad = [this](const Zeiger& z) {
      if (!_fokus || z.mods || z.fein) return false;  // else scrolling the page would change it
      // Only the sign of `dy` counts, so one event is one step however far the wheel turned.
      schritt(z.dy < 0 ? 1 : -1);
      return true;
    };
    return Beschriftet(Zeigerflaeche(std::move(rahmen), {.rad = rad}), a.beschriftung, a.hilfe, fehler);
  }
};

}  // namespace

Knoten Beschriftet(Knoten feld, const std::string& beschriftung, const std::string& hilfe, const std::string& fehler) {
  // With nothing to write, the field comes back without a column around it. Its place in the tree
  // thus changes when a first text appears, which is why both states carry it over with
  // `umzug(_feld)`.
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
  // `verdeckt` also brings the button that shows the password; whether it is visible is kept in
  // the state of the field, not by the caller.
  return Eingabe({.steuerung = std::move(a.eingabe),
                  .beschriftung = std::move(a.beschriftung),
                  .hilfe = std::move(a.hinweis),
                  .fehler = std::move(a.fehler),
                  .verdeckt = true,
                  .anfangsFokus = a.autofokus,
                  .allesBeiFokus = true,  // dots do not show what would stand before the new one
                  .beiEnter = std::move(a.beiAbschicken)});
}
Knoten Zahlfeld(ZahlfeldArt art) { return teil<ZahlfeldZustand>(std::move(art)); }

}  // namespace ostrel
