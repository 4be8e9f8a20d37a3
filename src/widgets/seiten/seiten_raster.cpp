/*
 * Shows the pages as a scrolling grid of tiles and turns dragging into a new page order.
 * SeitenRaster works out the columns from the width and builds rows of SeitenKachel; each tile can
 * be marked, dragged and dropped on, and the grid itself takes drops behind the last tile. Both
 * kinds of drop end in ablegen, which finds the page again by its kennung and reorders. Marks and
 * the dragged page are also kept by kennung, not by index, so they outlast a change of order.
 */
#include "widgets/seiten/seiten_raster.h"

#include <algorithm>
#include <any>
#include <cmath>
#include <iterator>
#include <numeric>

#include "data/dokument/seiten_auswahl.h"
#include "data/plattform/einstellungen.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/zeiger.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/anmerkungsebene/darueber.h"
#include "widgets/kern/anzeige_dokument.h"
#include "widgets/malen/seiten_vorschau.h"
#include "widgets/seiten/seiten_leiste.h"

namespace ostrel {
namespace {

// A tile carries HALB on its left and right, so two neighbours are ABSTAND apart and the border
// between them lies in the middle of the gap.
constexpr int ABSTAND = 12, HALB = ABSTAND / 2, NUMMER = 20, LUECKE = 4, RAHMEN = 3;
constexpr int BREITEN[] = {100, 135, 170, 230, 320};  // of tiles at most, by preview level
constexpr double VERHAELTNIS = 0.66;
constexpr int GEZOGEN_BREITE = 110;

// What a drag carries. The editor pointer is only compared, to refuse pages of another editor. The
// kennung finds the page at the drop, while von, the index at pick-up, serves the checks during
// hovering.
struct GezogeneSeite {
  const EditorKontext* editor;
  int64_t kennung;
  int von;
};

// The order when the page at `von` goes to `nach` and takes the marked ones along, if it is one of them.
std::vector<int> neueFolge(int seiten, int von, int nach, const SeitenWahl& markierte) {
  // folge[k] is the old index of the page that comes to place k, and nach counts after the page
  // has been taken out. With 5 pages, von 1 and nach 3, the order becomes 0, 2, 3, 1, 4. If 0 and
  // 1 are marked, it becomes 2, 3, 0, 1, 4. von must be a valid index.
  std::vector<int> folge(size_t(seiten), 0);
  std::iota(folge.begin(), folge.end(), 0);
  folge.erase(folge.begin() + von);
  folge.insert(folge.begin() + std::clamp(nach, 0, int(folge.size())), von);
  // A page that isn't marked moves alone, even while others are marked.
  if (!markierte.contains(von)) return folge;
  const auto bleibt = [&](int i) { return !markierte.contains(i); };
  const auto ort = std::ranges::find(folge, von);
  std::vector<int> aus;
  std::copy_if(folge.begin(), ort, std::back_inserter(aus), bleibt);
  // The marked pages land as one block in page order, whichever of them was dragged. The dragged
  // page is among them, and bleibt drops it from both copies, so no page appears twice.
  aus.insert(aus.end(), markierte.begin(), markierte.end());
  std::copy_if(ort, folge.end(), std::back_inserter(aus), bleibt);
  return aus;
}

// Moves the dragged page; `nach` gets its place now.
void ablegen(EditorKontext& e, const std::any& daten, const std::function<int(int von)>& nach) {
  // This cast throws on a foreign type, so the checks during hovering must have accepted the data
  // before. A page that is gone by now is not moved.
  const auto von = e.seiteMit(std::any_cast<GezogeneSeite>(daten).kennung);
  if (!von || e.imUmbau()) return;
  e.aendern([&] {
    // The order has to be computed before the marks are cleared, as it depends on them. nach gets
    // the present index, which may differ from the one at pick-up.
    e.bearbeitung->umordnen(neueFolge(e.bearbeitung->seitenzahl(), *von, nach(*von), e.gewaehlteSeiten()));
    e.ansicht.gewaehlteSeiten.clear();
  });
}

struct KachelEingaben {
  EditorPtr editor;
  int seite = 0, breite = 0;
  bool gezogen = false;
  bool dahinter = false;                           // a dragged page would come behind this one
  std::function<void(int64_t kennung)> beiZiehen;  // 0: it ended
};

// One tile: the picture and number of a page, a click that marks or unmarks it, and both ends of a
// drag. Its index may point past the last page for a while, so bauen and fallen check it first.
class SeitenKachel : public ZustandMit<KachelEingaben> {
  int _einfuegen = 0;  // a dragged page hovers, and would come before (-1) or behind (1) this one

  EditorKontext& e() const { return *ein().editor; }
  int i() const { return ein().seite; }

  // Returns an empty value when pages may not be moved now. Otherwise beiZiehen tells the grid the
  // kennung, and the grid shows this tile translucent.
  std::any aufnehmen() {
    if (e().imUmbau() || !e().bearbeitung->rechte().aendern) return {};
    const int64_t kennung = e().eintrag(i())->kennung;
    ein().beiZiehen(kennung);
    return GezogeneSeite{&e(), kennung, i()};
  }

  // A page from `von` takes the tile's place. In the gaps beside the tile it comes exactly there.
  bool davor(int von, Punkt p) const { return p.x < HALB || (p.x <= HALB + ein().breite && von > i()); }
  // The result is the place after the dragged page has been taken out. For tile 4, a page from 1
  // gets 3 in the left gap and 4 on the tile; a page from 6 gets 4 on the tile and 5 in the right
  // gap. A page over its own tile gets its own index, which darf refuses.
  int ziel(int von, Punkt p) const {
    if (davor(von, p)) return von < i() ? i() - 1 : i();
    return von > i() ? i() + 1 : i();
  }

  bool darf(const std::any& daten, Punkt p) {
    const auto* g = std::any_cast<GezogeneSeite>(&daten);
    if (!g || g->editor != &e() || ziel(g->von, p) == g->von) return false;
    const int wo = davor(g->von, p) ? -1 : 1;
    // Rebuilds only when the side changes, so that moving on within the same side costs nothing.
    if (_einfuegen != wo) neuBauen([&] { _einfuegen = wo; });
    return true;
  }

  void fallen(const std::any& daten, Punkt p) {
    // ziel is worked out anew from the present index, not taken from the last hover.
    if (i() < e().bearbeitung->seitenzahl()) ablegen(e(), daten, [&](int von) { return ziel(von, p); });
  }

  // As large as it fits into this box.
  Knoten vorschau(int breite, int hoehe) const {
    const PdfPagePtr& seite = e().anzeige->seiten()[size_t(i())];
    // Keeps a page without height from causing a division by zero.
    const double h = std::max(1.0, seite->height());
    // The smaller limit wins. In a box of 129 by 175, a page of 595 by 842 becomes 123 wide, while
    // the same page lying on its side is held at 129. In a very narrow tile the box can even turn
    // negative, hence the minimum of 8 below.
    const int b = int(std::min(double(breite), std::floor(hoehe * seite->width() / h)));
    const SeitenEintragPtr& eintrag = e().eintrag(i());
    return SeitenVorschau({.seite = seite,
                           .anmerkungen = e().teil<AnmerkungsTeil>()->ebene->anmerkungen(i()),
                           .eintrag = eintrag,
                           .davor = vorschauDavor(ein().editor, i()),
                           .breite = std::max(8, b),
                           .dunkel = Einstellungen::instanz().nachtmodus});
  }

  Knoten bauen() override {
    // While a command is at work, the pages and their pictures may differ for a moment.
    if (i() >= std::min(int(e().anzeige->seiten().size()), e().bearbeitung->seitenzahl())) return Abstand();
    const std::string nummer = seitenNummerText(i(), e().eintrag(i())->beschriftung);
    const int64_t kennung = e().eintrag(i())->kennung;
    const bool markiert = e().ansicht.gewaehlteSeiten.contains(kennung);
    const int breite = ein().breite, hoehe = int(std::lround(breite / VERHAELTNIS));
    const int bildHoehe = hoehe - NUMMER - LUECKE;
    Knoten inhalt = Spalte({Schichten({Abstand(breite, bildHoehe),
                                       vorschau(breite - 2 * RAHMEN, bildHoehe - 2 * RAHMEN).mitte().als("bild")})
                                .klasse("seitenbild")
                                .klasseWenn(markiert, "markiert")
                                .groesse(breite, bildHoehe),
                            Text(nummer, {.ausrichtung = 0.5}).groesse(breite, NUMMER).als("nummer")},
                           LUECKE)
                        .klasseWenn(ein().gezogen, "durchscheinend");
    Knoten druck = Druck({.inhalt = std::move(inhalt),
                          .bei =
                              [this, markiert, kennung] {
                                // Toggles from the state this tile was built with, so a click does
                                // the opposite of what is seen.
                                e().neu([&] {
                                  auto& wahl = e().ansicht.gewaehlteSeiten;
                                  markiert ? void(wahl.erase(kennung)) : void(wahl.insert(kennung));
                                });
                              },
                          .gewaehlt = markiert,
                          .text = nummer})
                       .vorlesen(tr("Seite {0}", {std::to_string(i() + 1)}))
                       .als("seite_" + std::to_string(i()));
    Knoten quelle =
        Ziehquelle(std::move(druck),
                   {.daten = [this] { return aufnehmen(); },
                    .bild = [this] { return vorschau(GEZOGEN_BREITE, GEZOGEN_BREITE * 2).klasse("gezogene_seite"); },
                    .ende = [zieh = ein().beiZiehen] { zieh(0); },
                    .langDruck = true});
    // The grid sets dahinter for the last tile when the page hovers over the empty place behind
    // it; that counts before the tile's own state.
    const int einfuegen = ein().dahinter ? 1 : _einfuegen;
    const Platz strich = einfuegen < 0 ? Platz{.links = -1, .oben = 0, .unten = ABSTAND, .breite = 3}
                                       : Platz{.oben = 0, .rechts = -1, .unten = ABSTAND, .breite = 3};
    return Schichten({Ablage(std::move(quelle).klasseWenn(einfuegen != 0, "ablageziel").rand(HALB, 0, HALB, ABSTAND),
                             {.darf = [this](const std::any& d, Punkt p) { return darf(d, p); },
                              .weg = [this] { neuBauen([&] { _einfuegen = 0; }); },
                              .fallen = [this](std::any d, Punkt p) { fallen(d, p); }}),
                      einfuegen
                          ? Schichten({}).klasse("einfuegestrich").durchlaessig().platz(strich).als("einfuegestrich")
                          : Knoten()})
        .groesse(breite + ABSTAND, hoehe + ABSTAND);
  }
};

// The grid and its scrolling. It holds what the tiles can't know by themselves: which page is
// being dragged (_gezogen, 0 for none) and whether it hovers behind the last tile.
class SeitenRaster : public ZustandMit<EditorPtr> {
  RollSteuerung _rollen;
  int64_t _gezogen = 0;
  bool _ansEnde = false;        // a dragged page hovers behind the last one
  int _anfang = 0;              // the page that was being read; shown once the columns are known
  std::set<int64_t> _gewaehlt;  // the marked pages, as they were shown last

  EditorKontext& e() const { return *ein(); }
  void start() override { _anfang = e().seitenIndex(); }

  // Keys act on marked pages: those that a command has marked come into view.
  void gewaehlteZeigen(int spalten, double hoehe) {
    if (_gewaehlt == e().ansicht.gewaehlteSeiten) return;
    // Takes over the new marks and keeps the old ones for comparison, so each change is handled
    // once. Unmarking finds nothing new and never scrolls.
    const std::set<int64_t> vorher = std::exchange(_gewaehlt, e().ansicht.gewaehlteSeiten);
    std::optional<int> erste;
    for (const int i : e().gewaehlteSeiten()) {
      if (vorher.contains(e().eintrag(i)->kennung)) continue;
      // The integer division comes first and gives the row: page 7 in 3 columns is in row 2, and
      // with a height of 239 its top is at 478 less the scroll offset.
      const double oben = i / spalten * hoehe - _rollen.versatz();
      // One newly marked page in view is enough to stay put, so clicking a visible tile doesn't
      // make the list jump.
      if (oben + hoehe > 0 && oben < _rollen.sichtbar()) return;
      if (!erste) erste = i / spalten;
    }
    if (erste) _rollen.zeileZeigen(*erste);
  }

  Knoten bauenFuer(int breite) {
    const int anzahl = int(e().anzeige->seiten().size());
    // The clamp keeps a stored level outside 0 to 4 from reading past BREITEN.
    const int hoechstens = BREITEN[std::clamp(Einstellungen::instanz().vorschauStufe, 0, 4)];
    const int platz = std::max(ABSTAND, breite - 2 * ABSTAND);
    // Rounds the number of columns up, so that tiles get narrower than hoechstens, never wider.
    // With a width of 824 and level 2, platz is 800, n is 993 / 182 = 5, a tile is (800 - 48) / 5
    // = 150 wide and a row 227 + 12 = 239 high.
    const int n = std::max(1, (platz + ABSTAND + hoechstens + ABSTAND - 1) / (hoechstens + ABSTAND));
    const int kachel = (platz - (n - 1) * ABSTAND) / n;
    const double hoehe = std::lround(kachel / VERHAELTNIS) + ABSTAND;
    // The exchange makes this happen only once; page 0 needs no scrolling.
    if (const int seite = std::exchange(_anfang, 0)) _rollen.zeileZeigen(seite / n);
    gewaehlteZeigen(n, hoehe);
    const auto gezogen = [this](int i) {
      // The displayed pages can briefly outnumber those of the document, so the index is checked
      // before its entry is read.
      return _gezogen && i < e().bearbeitung->seitenzahl() && e().eintrag(i)->kennung == _gezogen;
    };
    const auto bauer = [this, n, kachel, anzahl, gezogen](int zeile) {
      Kinder k;
      for (int i = zeile * n; i < std::min(anzahl, (zeile + 1) * n); ++i)
        k.dazu(teil<SeitenKachel>({.editor = ein(),
                                   .seite = i,
                                   .breite = kachel,
                                   .gezogen = gezogen(i),
                                   .dahinter = _ansEnde && i == anzahl - 1,
                                   .beiZiehen = [this](int64_t kennung) { neuBauen([&] { _gezogen = kennung; }); }})
                   .als("kachel_" + std::to_string(i))
                   .oben());
      return Zeile(std::move(k)).rand(HALB, 0, 0, 0);
    };
    // The empty place behind the last tile.
    const auto dahinter = [this, n, kachel, hoehe, letzte = anzahl - 1](const std::any& daten, Punkt p) {
      const auto* g = std::any_cast<GezogeneSeite>(&daten);
      // p is relative to the visible area, so the scroll offset is added and the top margin taken
      // off to get the row.
      const int zeile = int(std::floor((p.y + _rollen.versatz() - ABSTAND) / hoehe));
      // True below the last row, or right of the last tile within it. With 8 pages in 3 columns of
      // 150, the last row is 2 and the place starts at x = 6 + 2 * 162 = 330. The last page itself
      // is refused, as it is there already.
      const bool ja =
          g && g->editor == &e() && g->von != letzte &&
          (zeile > letzte / n || (zeile == letzte / n && p.x > HALB + (letzte % n + 1) * (kachel + ABSTAND)));
      if (ja != _ansEnde) neuBauen([&] { _ansEnde = ja; });
      return ja;
    };
    Knoten liste = Liste({.anzahl = (anzahl + n - 1) / n,
                          .bauer = bauer,
                          .hoehe = [hoehe](int) { return hoehe; },
                          // The dragged tile hears of the drag's end, however far the list has scrolled.
                          .behalten =
                              [n, anzahl, gezogen](int zeile) {
                                for (int i = zeile * n; i < std::min(anzahl, (zeile + 1) * n); ++i)
                                  if (gezogen(i)) return true;
                                return false;
                              },
                          .steuerung = _rollen,
                          .oben = ABSTAND})
                       .als("seitenkacheln");
    return Ablage(std::move(liste), {.darf = dahinter,
                                     .weg = [this] { neuBauen([&] { _ansEnde = false; }); },
                                     .fallen =
                                         [this](std::any daten, Punkt) {
                                           // Once the page is taken out, seitenzahl() - 1 is the
                                           // place behind all others.
                                           ablegen(e(), daten, [&](int) { return e().bearbeitung->seitenzahl() - 1; });
                                         }});
  }

  Knoten bauen() override {
    return MitPlatz([this](int breite, int) { return bauenFuer(breite); })
        .klasse("arbeitsflaeche")
        .voll()
        .tasten([this](const Taste& t) { return t.unten && !t.mods && blaettern(t.wert); });
  }

  // Returns whether the key was used. A page step is 0.9 of the visible height, so a tenth of the
  // old view stays in sight.
  bool blaettern(unsigned wert) const {
    const double seite = 0.9 * _rollen.sichtbar();
    switch (wert) {
      case taste::bildAuf:
        return _rollen.springen(_rollen.versatz() - seite), true;
      case taste::bildAb:
        return _rollen.springen(_rollen.versatz() + seite), true;
      case taste::pos1:
        return _rollen.springen(0), true;
      case taste::ende:
        return _rollen.springen(_rollen.groesste()), true;
      default:
        return false;
    }
  }
};

}  // namespace

Knoten SeitenRasterTeil::bauen(EditorPlatz platz) {
  if (platz == EditorPlatz::seitenraster) return teil<SeitenRaster>(e);
  if (platz == EditorPlatz::seitenrasterLeiste) return SeitenLeiste(e);
  return {};
}

}  // namespace ostrel
