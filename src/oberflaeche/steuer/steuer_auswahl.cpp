// The drop-down list: a field that opens a layer with its rows. Typing letters goes to the next row that begins so.
#include <algorithm>

#include "grund/text.h"
#include "oberflaeche/kern/zugang.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/steuer/steuer_innen.h"
#include "oberflaeche/tastatur.h"
#include "oberflaeche/thema.h"

namespace ostrel {
namespace {

// The field shows the current choice and opens a layer of rows on a click or a key; the chosen
// wert comes back through a coroutine. AuswahlZustand::oeffnen passes copies of the rows to
// AuswahlListe and waits; a click or Enter there ends in nehmen, which answers through aus. The
// highlighted row _vorn is kept apart from the chosen wert, so moving through the list changes
// nothing outside until a row is taken. Row positions are computed from the fixed row height, in
// scrolling as well as in layout.
constexpr int zeilenhoehe = 32, sichtbareZeilen = 11;

// The list owns its rows and its value, so it stays consistent if the field is built again with
// others while the layer is open. breite is the width of the field.
struct ListenEingaben {
  std::vector<Wahl> werte;
  std::string wert;
  int breite = 0;
  Ausgang<std::string> aus;
};

class AuswahlListe : public ZustandMit<ListenEingaben> {
  RollSteuerung _rollen;
  int _vorn = -1;  // the row that Enter takes
  // Holds lower-case text; the next letter clears it if more than 1000 has passed on the loop's
  // clock since the last one.
  std::string _getippt;
  double _zuletztGetippt = 0;

  // A wert that is not among the rows leaves _vorn at -1: no row is highlighted and the list does
  // not jump.
  void start() override {
    const auto& w = ein().werte;
    const auto i = std::find_if(w.begin(), w.end(), [&](const Wahl& x) { return x.wert == ein().wert; });
    _vorn = i == w.end() ? -1 : int(i - w.begin());
    // The jump waits for the first picture, before which the list has not been laid out. The weak
    // pointer covers a list that is closed before then.
    nachBild([wach = weak_from_this(), this] {
      // Five rows are left above the highlighted one, which puts it in the middle of eleven: index
      // 20 gives (20 - 5) * 32 = 480.
      if (wach.lock() && _vorn >= 0) _rollen.springen((_vorn - sichtbareZeilen / 2) * zeilenhoehe);
    });
  }

  // Scrolls just far enough to show the whole row. With 352 visible from 0, row 11 reaches from
  // 352 to 384, so the list moves to 32; a row already in view moves nothing.
  void nach(int i) {
    neuBauen([&] { _vorn = i; });
    const double oben = i * zeilenhoehe, unten = oben + zeilenhoehe;
    if (oben < _rollen.versatz()) _rollen.springen(oben);
    if (unten > _rollen.versatz() + _rollen.sichtbar()) _rollen.springen(unten - _rollen.sichtbar());
  }

  // Goes past locked rows without counting them and remembers the last usable one, so a page step
  // that meets the end still lands there. From row 0 of four with row 3 locked, a step of ten ends
  // on row 2. The row von itself is not considered, which lets -1 and n stand for the places
  // before and after the list.
  void gehen(int von, int schritt, int anzahl = 1) {
    const int n = int(ein().werte.size());
    int ziel = -1;
    for (int i = von + schritt; i >= 0 && i < n && anzahl > 0; i += schritt) {
      if (ein().werte[i].aktiv) ziel = i, anzahl--;
    }
    if (ziel >= 0) nach(ziel);
  }

  // Clicks and keys meet here. Enter without a highlighted row arrives as -1 and does nothing, and
  // so does a locked row.
  void nehmen(int i) {
    if (i >= 0 && ein().werte[i].aktiv) ein().aus(ein().werte[i].wert);
  }

  // Needs at least one row because of the modulo below; taste checks that before it calls.
  bool tippen(const std::string& zeichen) {
    const double jetzt = Schleife::instanz().jetzt();
    if (jetzt - _zuletztGetippt > 1000) _getippt.clear();
    _zuletztGetippt = jetzt;
    _getippt += klein(zeichen);
    const int n = int(ein().werte.size());
    // The same letter again goes to the next row with it; a longer beginning may stay.
    const bool weiter = _getippt.size() == zeichen.size();
    // The search wraps round and reaches k = n, so a fresh letter can come back to the row it
    // started from. With four rows and _vorn = 2 the order is 3, 0, 1, 2. A longer beginning
    // starts at 2 itself, so the highlight stays while the row still fits.
    for (int k = weiter ? 1 : 0; k <= n; k++) {
      const int i = (std::max(_vorn, 0) + k) % n;
      if (ein().werte[i].aktiv && klein(ein().werte[i].text).starts_with(_getippt)) return nach(i), true;
    }
    if (!weiter) _getippt = klein(zeichen);
    return true;
  }

  // The result tells whether the key was used. Releases and combinations with Ctrl or Alt are left
  // to others.
  bool taste(const Taste& t) {
    if (!t.unten || t.strg() || t.alt()) return false;
    const int n = int(ein().werte.size());
    switch (t.wert) {
      case taste::unten:
        return gehen(_vorn, 1), true;
      case taste::oben:
        // With no row highlighted, going up starts behind the last row and so finds the last
        // usable one.
        return gehen(_vorn < 0 ? n : _vorn, -1), true;
      case taste::bildAb:
        return gehen(_vorn, 1, sichtbareZeilen - 1), true;
      case taste::bildAuf:
        return gehen(_vorn < 0 ? n : _vorn, -1, sichtbareZeilen - 1), true;
      case taste::pos1:
        return gehen(-1, 1), true;
      case taste::ende:
        return gehen(n, -1), true;
      case taste::enter:
      case taste::tab:
        return nehmen(_vorn), true;
      case taste::leer:
        // While letters are collected a space belongs to them, as in "noto s"; with none it takes
        // the row like Enter.
        if (_getippt.empty()) return nehmen(_vorn), true;
        [[fallthrough]];
      default:
        // The cast matters where char is signed: the first byte of "Ö" in UTF-8 is 0xC3, which
        // would be negative and so be refused as a control character.
        return n > 0 && !t.zeichen.empty() && static_cast<unsigned char>(t.zeichen[0]) >= ' ' && tippen(t.zeichen);
    }
  }

  // The tick marks the chosen value, the class "vorn" the row the keys are on. Rows cannot take
  // the focus, so the keys keep going to the list.
  Knoten zeile(int i) {
    const Wahl& w = ein().werte[i];
    const bool gewaehlt = w.wert == ein().wert;
    return Druck({.inhalt = Zeile(
                      {w.farbe ? Farbklecks(*w.farbe) : nullptr, w.symbol.empty() ? nullptr : Symbol(w.symbol, 18),
                       Text(w.text).dehnen(), Symbol(gewaehlt ? "haken" : "", 16)},
                      8),
                  .bei = [this, i] { nehmen(i); },
                  .gewaehlt = gewaehlt,
                  .fokussierbar = false,
                  .rolle = Rolle::listenzeile,
                  .text = w.text})
        .klasse("menuezeile")
        .klasseWenn(i == _vorn, "vorn")
        .aktiv(w.aktiv)
        .hinweis(w.hinweis)
        .als(schluesselVon(w))
        .groesse(-1, zeilenhoehe);
  }

  Knoten bauen() override {
    const int n = int(ein().werte.size());
    const int hoehe = std::min(n, sichtbareZeilen) * zeilenhoehe;
    Knoten liste;
    // Short lists build all their rows at once. Longer ones hand Liste a builder and a fixed
    // height, so positions are known without building every row.
    if (n <= 60) {
      Kinder zeilen;
      for (int i = 0; i < n; i++) zeilen.dazu(zeile(i));
      liste = Rollen(Spalte(std::move(zeilen)), {.steuerung = _rollen, .maxHoehe = hoehe});
    } else {
      liste = Liste({.anzahl = n,
                     .bauer = [this](int i) { return zeile(i); },
                     .schluessel = [this](int i) { return schluesselVon(ein().werte[i]); },
                     .schaetzung = zeilenhoehe,
                     .hoehe = [](int) { return zeilenhoehe; },
                     .steuerung = _rollen})
                  .groesse(std::max(ein().breite - 12, 220), hoehe);
    }
    // The empty Abstand keeps the layer about as wide as the field, even when the rows are narrow.
    return Spalte({std::move(liste), Abstand(ein().breite - 12, 0)}).rolle(Rolle::liste).tasten([this](const Taste& t) {
      return taste(t);
    });
  }
};

class AuswahlZustand : public ZustandMit<AuswahlArt> {
  Anker _ort;
  bool _offen = false;

  Aufgabe<> oeffnen() {
    const auto ort = _ort.imFenster();
    // Stops without a place in the window, with a list already open or with nothing to show.
    if (!ort || _offen || ein().werte.empty()) co_return;
    neuBauen([&] { _offen = true; });
    const auto neu = co_await ebeneZeigen<std::string>(
        {.art = EbenenArt::menue, .schluessel = "auswahl_liste", .neben = *ort},
        [werte = ein().werte, wert = ein().wert, breite = int(ort->b)](Ausgang<std::string> aus) {
          return teil<AuswahlListe>({werte, wert, breite, aus});
        });
    // The field may have disappeared while the list was open, so this comes before any further use
    // of its state.
    if (!gezeigt()) co_return;
    neuBauen([&] { _offen = false; });
    // ein() is read again after the wait, so the comparison is with the present value. Closing
    // without a choice or taking the same row calls nothing.
    if (neu && *neu != ein().wert) ein().bei(*neu);
  }

  bool taste(const Taste& t) {
    if (t.strg() || (t.wert != taste::unten && t.wert != taste::enter && t.wert != taste::leer)) return false;
    starten(oeffnen());
    return true;
  }

  Knoten bauen() override {
    const AuswahlArt& a = ein();
    const auto i = std::find_if(a.werte.begin(), a.werte.end(), [&](const Wahl& w) { return w.wert == a.wert; });
    // An unknown wert shows the placeholder, which is made pale below.
    const Wahl jetzt = i == a.werte.end() ? Wahl{.text = a.platzhalter} : *i;
    Knoten text = Text(jetzt.text).dehnen();
    if (i == a.werte.end()) text = std::move(text).klasse("blass");
    Knoten knopf = Druck({.inhalt = Zeile({jetzt.farbe ? Farbklecks(*jetzt.farbe) : nullptr,
                                           jetzt.symbol.empty() ? nullptr : Symbol(jetzt.symbol, 18), std::move(text),
                                           Symbol("auf_ab", 16).klasse("blass")},
                                          8),
                          .bei = [this] { return oeffnen(); },
                          .fokussierbar = false,
                          .rolle = Rolle::keine,  // what has the focus speaks for it
                          .text = jetzt.text})
                       .klasse("feldrahmen")
                       .klasseWenn(a.klein, "klein")
                       .klasseWenn(_offen, "im_feld")
                       .klasseWenn(!a.fehler.empty(), "falsch");
    // Focus, keys and the spoken text sit on this outer part, for example "Schrift: Noto Serif".
    // It also sets _ort, from which oeffnen learns where to put the list.
    return Beschriftet(Tastenfeld(std::move(knopf), [this](const Taste& t) { return taste(t); })
                           .rolle(Rolle::knopf)
                           .vorlesen(a.beschriftung.empty() ? jetzt.text : a.beschriftung + ": " + jetzt.text)
                           .klasseWenn(a.beschriftung.empty(), NUR_WERT)
                           .als("feld")
                           .anker(_ort),
                       a.beschriftung, a.hilfe, a.fehler);
  }
};

}  // namespace

Knoten Auswahl(AuswahlArt art) { return teil<AuswahlZustand>(std::move(art)); }

}  // namespace ostrel
