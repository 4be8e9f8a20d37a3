/*
 * Builds the status bar and keeps it in step with the viewer. The state subscribes to the viewer's
 * controller; each notice goes through folgen, which reads page and zoom again with lesen and
 * rebuilds only if one of them looks different. Presses go the other way: to the controller for
 * paging and zoom, or to the callbacks in StatusleisteArt for layout, grid and magnifier. The bar
 * does not keep those switches itself, it shows the values its owner passes in.
 */
#include "widgets/ansicht/statusleiste.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "l10n/lesbar.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/kontextmenue.h"
#include "oberflaeche/navigator.h"

namespace ostrel {
namespace {

// From BREIT upwards the view switches get a button each, below it they share one menu.
constexpr int HOEHE = 44, BREIT = 520;

// One page layout as the menus offer it. name becomes part of the row id by which gewaehlt finds
// the layout again, so it must be unique and must not equal "raster" or "lupe".
struct LayoutWahl {
  SeitenLayout layout;
  const char *name, *symbol;
  std::string_view text;
};
const std::array layouts{
    LayoutWahl{SeitenLayout::einzeln, "einzeln", "einzelseite", trSpaeter("Einzelne Seiten")},
    LayoutWahl{SeitenLayout::doppelt, "doppelt", "doppelseite", trSpaeter("Zwei Seiten nebeneinander")},
    LayoutWahl{SeitenLayout::doppeltDeckblatt, "doppeltDeckblatt", "doppelseite_deckblatt",
               trSpaeter("Zwei Seiten mit Deckblatt")}};

// The fields hold just what was last read from the viewer, in the form the bar displays it, so
// that folgen can compare them.
class StatusleisteZustand : public ZustandMit<StatusleisteArt> {
  Abo _abo;
  // Counted from 0; empty while the viewer is not ready or names no current page.
  std::optional<int> _seite;
  // Whole percent; 0 means that the viewer is not ready, and leiste then leaves the text blank.
  int _prozent = 0;
  // Where the menu opens. The narrow and the wide form both attach it to their menu button, and
  // only one of the two is built at a time.
  Anker _knopf;

  void start() override {
    _abo = ein().betrachter.hoeren([this] { folgen(); });
    lesen();
    Fenster::nachErstemBild(*this);
  }
  // A different controller needs a new subscription, which takes the place of the old one in _abo.
  // The values are read again in either case, since the old ones may come from the previous
  // controller.
  void eingabenGeaendert(const StatusleisteArt& alt) override {
    if (!(alt.betrachter == ein().betrachter)) _abo = ein().betrachter.hoeren([this] { folgen(); });
    lesen();
  }

  // Called for every step of a movement: only what is shown counts.
  void folgen() {
    // The rounded values are compared, not the raw scale: a zoom from 100.1 to 100.4 percent
    // leaves 100 and costs no rebuild.
    const auto vorher = std::pair(_seite, _prozent);
    lesen();
    if (vorher != std::pair(_seite, _prozent)) neuBauen();
  }
  void lesen() {
    const auto& b = ein().betrachter;
    _seite = b.bereit() ? b.aktuelleSeite() : std::nullopt;
    // echteGroesse is the scale that counts as 100 percent, so a scale 1.25 times as large reads
    // 125.
    _prozent = b.bereit() ? int(std::lround(b.skala() / echteGroesse * 100)) : 0;
  }

  // Without a current page only the count is shown. For index 4 of 10 it reads "Seite 5 von 10";
  // with the label "iii" it becomes "Seite iii (5 von 10)". A label equal to the number adds
  // nothing and gives the short form.
  std::string seitenText() const {
    const std::string anzahl = std::to_string(ein().seitenzahl);
    if (!_seite) return tr("{0} Seiten", {anzahl});
    const std::string nummer = std::to_string(*_seite + 1);
    // The callback is optional, and it may also have no label for this page.
    const auto name = ein().beschriftung ? ein().beschriftung(*_seite) : std::nullopt;
    if (!name || *name == nummer) return tr("Seite {0} von {1}", {nummer, anzahl});
    return tr("Seite {0} ({1} von {2})", {*name, nummer, anzahl});
  }

  // The button is active only if there is a current page and the viewer names a next one in this
  // direction, so it goes dead at both ends of the document.
  Knoten blaettern(const char* schluessel, const char* symbol, std::string hinweis, int richtung) {
    constexpr int ms = 200;
    return SymbolKnopf({.symbol = symbol,
                        .hinweis = std::move(hinweis),
                        .bei = [this, richtung] { ein().betrachter.blaettern(richtung, ms); }})
        .als(schluessel)
        .aktiv(_seite && ein().betrachter.naechsteSeite(richtung));
  }

  // vorsatz goes in front of each id. Whoever evaluates the choice has to pass the same one to
  // gewaehlt, or no layout will match.
  std::vector<MenueZeile> layoutZeilen(const std::string& vorsatz) const {
    std::vector<MenueZeile> zeilen;
    for (const LayoutWahl& l : layouts)
      zeilen.push_back(
          {.id = vorsatz + l.name, .text = tr(l.text), .symbol = l.symbol, .haken = l.layout == ein().layout});
    return zeilen;
  }
  // Serves both menus. No choice changes nothing, and neither does one that arrives after the bar
  // has gone, as the menu was waited for in between.
  void gewaehlt(const std::optional<std::string>& wahl, const std::string& vorsatz) {
    if (!wahl || !gezeigt()) return;
    for (const LayoutWahl& l : layouts)
      if (*wahl == vorsatz + l.name) ein().layoutWaehlen(l.layout);
    if (*wahl == "raster") ein().rasterUmschalten();
    if (*wahl == "lupe") ein().lupeUmschalten();
  }
  Aufgabe<> layoutMenue() { gewaehlt(co_await menueZeigen(_knopf, layoutZeilen("seitenlayout_")), "seitenlayout_"); }
  Aufgabe<> ansichtMenue() {
    std::vector<MenueZeile> zeilen{
        {.id = "raster", .text = tr("Raster und Lineale"), .symbol = "raster", .haken = ein().raster},
        {.id = "lupe", .text = tr("Lupe"), .symbol = "lupe", .haken = ein().lupe},
        {.trenner = true}};
    // The layouts join the two switches in one menu here, with no prefix before their names.
    for (MenueZeile& z : layoutZeilen({})) zeilen.push_back(std::move(z));
    gewaehlt(co_await menueZeigen(_knopf, std::move(zeilen)), {});
  }

  Kinder ansichtKnoepfe(bool breit) {
    if (!breit)
      return {SymbolKnopf({.symbol = "regler", .hinweis = tr("Ansicht"), .bei = [this] { return ansichtMenue(); }})
                  .anker(_knopf)
                  .als("ansicht_menue")};
    // The result is used below without a check, so each layout that can be set needs an entry in
    // layouts.
    const auto jetzt =
        std::find_if(layouts.begin(), layouts.end(), [&](const auto& l) { return l.layout == ein().layout; });
    return {
        SymbolKnopf({.symbol = "raster",
                     .hinweis = mitKuerzel(tr("Raster und Lineale"), "R"),
                     .bei = [this] { ein().rasterUmschalten(); },
                     .gewaehlt = ein().raster})
            .als("raster_knopf"),
        SymbolKnopf({.symbol = "lupe",
                     .hinweis = tr("Lupe"),
                     .bei = [this] { ein().lupeUmschalten(); },
                     .gewaehlt = ein().lupe})
            .als("lupe_knopf"),
        SymbolKnopf({.symbol = jetzt->symbol, .hinweis = tr("Seitenlayout"), .bei = [this] { return layoutMenue(); }})
            .anker(_knopf)
            .als("seitenlayout")};
  }

  Knoten zoomKnopf(const char* schluessel, const char* symbol, std::string hinweis, int richtung) {
    return SymbolKnopf({.symbol = symbol,
                        .hinweis = std::move(hinweis),
                        .bei = [this, richtung] { ein().betrachter.zoomSchritt(richtung); }})
        .als(schluessel);
  }

  // Page controls stand on the left, view and zoom on the right, pushed apart by the Fueller. The
  // percent text has a fixed width that grows with the text size, so the buttons beside it don't
  // move when 95 becomes 100.
  Knoten leiste(bool breit) {
    return Zeile({blaettern("vorherige_seite", "klappe_links", tr("Vorherige Seite"), -1),
                  Knopf({.text = seitenText(), .bei = [this] { ein().seiteWaehlen(); }})
                      .als("seitenanzeige")
                      .klasse("klein")
                      .aktiv(bool(ein().seiteWaehlen)),
                  blaettern("naechste_seite", "klappe_rechts", tr("Nächste Seite"), 1), Fueller(),
                  ansichtKnoepfe(breit), breit ? Trenner(true).groesse(1, 20).rand(6, 0) : Knoten(),
                  zoomKnopf("verkleinern", "zoom_minus", tr("Verkleinern"), -1),
                  Text(_prozent ? prozentText(_prozent / 100.0) : "", {.ausrichtung = 0.5, .kuerzen = false})
                      .klasse("klein")
                      .groesse(int(48 * Fenster::textFaktor()), -1)
                      .als("zoom_anzeige"),
                  zoomKnopf("vergroessern", "zoom_plus", tr("Vergrößern"), 1),
                  SymbolKnopf({.symbol = "zoom_seite",
                               .hinweis = tr("Ganze Seite"),
                               .bei =
                                   [this] {
                                     // Fitting a whole page needs to know which one; without a
                                     // current page the press does nothing.
                                     if (_seite) ein().betrachter.gehZuSeite(*_seite, SeitenLage::ganz);
                                   }})
                      .als("ganze_seite")},
                 2);
  }

  // Height and key are the same for the placeholder and the real bar, so the pages above don't
  // shift when the controls appear. MitPlatz passes in the width at hand, from which the wide or
  // narrow form is chosen.
  Knoten bauen() override {
    // The first page is there sooner.
    Knoten inhalt = Fenster::erschienen()
                        ? MitPlatz([this](int breite, int) { return leiste(breite >= BREIT).rand(6, 0); })
                        : Abstand();
    return std::move(inhalt).groesse(-1, HOEHE).klasse("tief").klasse("linie_oben").als("statusleiste");
  }
};

}  // namespace

Knoten Statusleiste(StatusleisteArt art) { return teil<StatusleisteZustand>(std::move(art)); }

}  // namespace ostrel
