// The tab with the thumbnails: one below the other, or small ones in several columns.
#include <algorithm>

#include "data/dokument/seiten_auswahl.h"
#include "data/plattform/einstellungen.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/anmerkungsebene/darueber.h"
#include "widgets/kern/anzeige_dokument.h"
#include "widgets/malen/seiten_vorschau.h"
#include "widgets/seiten/leiste_seiten.h"
#include "widgets/seiten/seiten_menue.h"

namespace ostrel {
namespace {

// These measures enter both the width of the picture and the row height in bauenFuer(), so a
// change to the layout of kachel() has to be matched there.
constexpr int RAND = 10, INNEN = 6, RAHMEN = 2;
constexpr int FUSS = 32, FUSS_KLEIN = 20;  // below the picture
// Indexed by vorschauStufe: 0 gives 70 and 1 gives 100. From level 2 on there is a single column.
constexpr int KLEIN[] = {70, 100};         // width of a column at the lower preview levels

struct Eingaben {
  EditorPtr editor;
  RollSteuerung rollen;
};
// Keeps the list of thumbnails in step with the editor. A page message rebuilds the tiles, so the
// current one is highlighted, and then scrolls to it through folgen().
class SeitenZustand : public ZustandMit<Eingaben> {
  Abo _seite;
  int _gezeigt = -1;  // the current page that was last scrolled to
  // Set by bauenFuer() and used by folgen() to turn a page index into a row. It starts at 1 so
  // that the division works before the first build.
  int _spalten = 1;

  EditorKontext& e() const { return *ein().editor; }

  void start() override {
    _seite = e().seitenMelder.hoeren([this] {
      neuBauen();
      folgen();
    });
    // Without this call the list would stay at the top when the editor already stands on a later
    // page.
    folgen();
  }

  // The list goes along with the pages, unless the page's thumbnail is there already.
  void folgen() {
    // Put off until after the frame, when the rebuild has settled the number of columns. The state
    // may be gone by then, so the weak pointer is tested before any member is touched.
    nachBild([ich = std::weak_ptr(shared_from_this()), this] {
      // Stores the current page and compares it with the previous one in a single step. gezeigt()
      // comes first, so a page is not noted as scrolled to while the list is hidden.
      if (!ich.lock() || !gezeigt() || std::exchange(_gezeigt, e().seitenIndex()) == e().seitenIndex()) return;
      // In three columns page index 7 lies in row 7 / 3 = 2.
      ein().rollen.zeileZeigen(_gezeigt / _spalten);
    });
  }

  const std::vector<PdfPagePtr>& seiten() const { return e().anzeige->seiten(); }

  Knoten zaehler(int anzahl) const {
    return Zeile({Symbol("kommentar_voll", 12), Text(std::to_string(anzahl))}, 3)
        .klasse("zaehler")
        .platz({.oben = 4, .rechts = 4})
        .durchlaessig()
        .als("seite_kommentare");
  }

  // Turns just this one page. The button is off while the editor is in imUmbau() or the document
  // does not grant the right to change it.
  Knoten drehknopf(int i, bool rechts) {
    return SymbolKnopf({.symbol = rechts ? "drehen_rechts" : "drehen_links",
                        .hinweis = rechts ? tr("Rechts drehen") : tr("Links drehen"),
                        .bei =
                            [this, i, rechts] {
                              e().aendern([&] {
                                e().bearbeitung->drehen({i}, rechts ? DrehRichtung::rechts : DrehRichtung::links);
                              });
                            },
                        .groesse = 18})
        .als((rechts ? "leiste_rechts_drehen_" : "leiste_links_drehen_") + std::to_string(i))
        .aktiv(!e().imUmbau() && e().bearbeitung->rechte().aendern);
  }

  // `breite` is the picture's.
  Knoten kachel(int i, int breite, bool klein) {
    // The same index reads the entry here and the page from seiten() below, so both lists must
    // have the same order.
    const SeitenEintragPtr& eintrag = e().eintrag(i);
    // The current page goes by index, the marking by kennung, so a mark stays with its page when
    // pages are moved.
    const bool aktuell = e().seitenIndex() == i, markiert = e().ansicht.gewaehlteSeiten.contains(eintrag->kennung);
    const int kommentare = eintrag->kommentare();
    const std::string nr = std::to_string(i), nummer = seitenNummerText(i, eintrag->beschriftung);
    // Spoken text for the tile; index 2 with two comments gives "Seite 3, aktuelle Seite, 2
    // Kommentare" when it is current.
    std::string ansage = tr("Seite {0}", {std::to_string(i + 1)});
    if (aktuell) ansage += ", " + tr("aktuelle Seite");
    if (kommentare > 0) ansage += ", " + tr("{0} Kommentare", {std::to_string(kommentare)});

    Knoten bild = Schichten({SeitenVorschau({.seite = seiten()[size_t(i)],
                                             .anmerkungen = e().teil<AnmerkungsTeil>()->ebene->anmerkungen(i),
                                             .eintrag = eintrag,
                                             .davor = vorschauDavor(ein().editor, i),
                                             .breite = breite,
                                             .dunkel = Einstellungen::instanz().nachtmodus})
                                 .als("bild"),
                             kommentare > 0 ? zaehler(kommentare) : Knoten()})
                      .klasse("vorschau")
                      .klasseWenn(markiert, "markiert")
                      .klasseWenn(aktuell, "aktuell")
                      .mitte()
                      .als(markiert ? "leiste_markiert_" + nr : "rahmen");
    Knoten text = Text(nummer, {.ausrichtung = 0.5}).klasse("klein").klasseWenn(aktuell, "fett").als("nummer");
    // Moves text in either branch, so it is used up afterwards. Small tiles leave out the turning
    // buttons.
    Knoten fuss = klein ? std::move(text).groesse(-1, FUSS_KLEIN)
                        : Zeile({drehknopf(i, false), std::move(text).dehnen(), drehknopf(i, true)}).groesse(-1, FUSS);
    DruckArt druck{.inhalt = Spalte({std::move(bild), std::move(fuss)}).rand(INNEN, INNEN, INNEN, 0),
                   .bei = [this, i] { e().zuSeite(i); },
                   .gewaehlt = aktuell,
                   .text = ansage};
    // A second-button press and a long press share one callback, so the page menu can be reached
    // either way.
    druck.zweitTipp = druck.langDruck =
        Rueckruf<Zeiger>([this, i](Zeiger z) { return seitenMenue(ein().editor, i, z.fenster); });
    return Druck(std::move(druck))
        .klasse("vorschaukachel")
        .klasseWenn(markiert, "markiert")
        .vorlesen(ansage)
        .als("leiste_seite_" + nr);
  }

  // Works out the columns from the width. At level 0 a width of 260 leaves 240, giving 240 / 70 =
  // 3 columns of 80 with pictures 64 wide. Bounds keep at least one column and treat a negative
  // level as 0.
  Knoten bauenFuer(int breite) {
    const int stufe = Einstellungen::instanz().vorschauStufe, anzahl = int(seiten().size());
    const bool klein = stufe < int(std::size(KLEIN));
    _spalten = klein ? std::max(1, (breite - 2 * RAND) / KLEIN[std::max(0, stufe)]) : 1;
    const int n = _spalten, spalte = std::max(40, (breite - 2 * RAND) / n), bild = spalte - 2 * (INNEN + RAHMEN);
    // Goes by the real number of columns, not the level: if only one small column fits, its tile
    // still gets the tall foot with the turning buttons.
    const bool kleineKacheln = n > 1;
    // Height of a row before it is built, set by its tallest picture. It must add up what kachel()
    // and bauer lay out: a picture of 140 in one column gives 140 + 4 + 6 + 32 + 4 = 186.
    const auto hoehe = [this, n, bild, anzahl, kleineKacheln](int zeile) {
      int h = 0;
      for (int i = zeile * n; i < std::min(anzahl, (zeile + 1) * n); ++i)
        h = std::max(h, vorschauHoehe(*seiten()[size_t(i)], bild));
      return double(h + 2 * RAHMEN + INNEN + (kleineKacheln ? FUSS_KLEIN : FUSS) + 4);
    };
    // Captures its numbers by value, since the list calls it after bauenFuer() has returned. The
    // fixed column width keeps a last row with fewer pages from stretching.
    const auto bauer = [this, n, bild, spalte, anzahl, kleineKacheln](int zeile) {
      Kinder k;
      for (int i = zeile * n; i < std::min(anzahl, (zeile + 1) * n); ++i)
        k.dazu(kachel(i, bild, kleineKacheln).groesse(spalte, -1).oben());
      return Zeile(std::move(k)).rand(RAND, 0, 0, 4);
    };
    // Rounds up, so 10 pages in 3 columns make 4 rows, the last with one page.
    return Liste({.anzahl = (anzahl + n - 1) / n,
                  .bauer = bauer,
                  .hoehe = hoehe,
                  .steuerung = ein().rollen,
                  .oben = RAND,
                  .unten = RAND})
        .als("seitenliste");
  }

  Knoten bauen() override {
    // The width is known only during layout, so the columns are worked out inside this callback.
    return MitPlatz([this](int breite, int) { return bauenFuer(breite); });
  }
};

}  // namespace

Knoten SeitenReiter(EditorPtr editor, RollSteuerung rollen) {
  return teil<SeitenZustand>({std::move(editor), std::move(rollen)});
}

}  // namespace ostrel
