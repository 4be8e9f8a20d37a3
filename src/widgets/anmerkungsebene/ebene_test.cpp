// The annotation layer in a real window: every kind drawn by pointer, and what the window shows against what another
// program makes of the saved file.
#include <cairo.h>
#include <unistd.h>

#include <cmath>
#include <cstdio>
#include <fstream>

#include "grund/zahl.h"
#include "widgets/anmerkungsebene/ebene_test.h"
#include "widgets/anmerkungsebene/vorrat.h"
#include "widgets/malen/anmerkungs_maler.h"

using namespace ostrel;

namespace {

using Art = AnmerkungsArt;

struct Bildflaeche {
  explicit Bildflaeche(const std::string& png)
      : s(cairo_image_surface_create_from_png(png.c_str()), cairo_surface_destroy) {}
  std::shared_ptr<cairo_surface_t> s;
  int breite() const { return cairo_image_surface_get_width(s.get()); }
  int hoehe() const { return cairo_image_surface_get_height(s.get()); }
  // The mean of the three colour bytes, from 0 for black to 255 for white; the fourth byte is left
  // out. Red 0xD32F2F gives (211 + 47 + 47) / 3 = 101. The place is not checked, so x and y have
  // to lie within the picture.
  int grau(int x, int y) const {
    const auto* p = cairo_image_surface_get_data(s.get()) +
                    static_cast<ptrdiff_t>(y) * cairo_image_surface_get_stride(s.get()) + 4 * x;
    return (p[0] + p[1] + p[2]) / 3;
  }
};

// Adds to the page fixture a way to draw with a tool and a comparison of the window with the saved
// file. Both work on the page that was last shown with zeigen.
struct AnmerkungenAufSeiten : AufSeiten {
  void zeichne(Art art, PdfPunkt a, PdfPunkt b, unsigned mods = 0) {
    st->waehlen(art);
    ziehe(a, b, mods);
  }

  // Answers how much of what is painted looks otherwise in Poppler's picture of the saved file.
  double verschieden(const std::string& name) {
    // The process number keeps test runs that go on side by side from writing over each other's
    // files.
    const std::string ordner = testing::TempDir() + "ebene_" + std::to_string(getpid()) + "_" + name;
    // Handles are painted in selection mode alone, and a tool's preview follows the pointer. With
    // the hand chosen and the pointer in a corner, neither gets into the picture, for the file has
    // nothing like them.
    st->modusSetzen(Modus::hand);
    t->schwebeBei({5, 5});
    scharf();
    const auto s = *e->betrachter.seitenAnsicht(seite);
    // The first picture is thrown away: painting it starts renderings that show up at a later
    // painting, as Darueber::malen does. Once they are done the second one overwrites it.
    t->bild(ordner + "_fenster.png");  // painting asks for pictures
    t->ruhe();
    t->bild(ordner + "_fenster.png");
    std::ofstream(ordner + ".pdf", std::ios::binary) << abwarten(e->bearbeitung->speichern()).text();
    // pdftoppm counts pages from 1. The resolution makes one pixel of its picture as large as one
    // of the window: at a factor of 1.5 it is 108 dpi, and a page 450 points wide becomes 675
    // pixels wide.
    const std::string befehl = "pdftoppm -png -singlefile -f " + std::to_string(seite + 1) + " -cropbox -r " +
                               zahlText(72 * s.faktor) + " " + ordner + ".pdf " + ordner + "_datei";
    // If the program is not there or fails, everything counts as different, so the caller's test
    // fails instead of passing without a comparison.
    if (std::system(befehl.c_str()) != 0) return 1;
    const Bildflaeche a(ordner + "_fenster.png"), b(ordner + "_datei.png");
    long anders = 0, gemalt = 0;
    for (int y = 2; y < b.hoehe() - 2; ++y)
      for (int x = 2; x < b.breite() - 2; ++x) {
        // The window's picture has the page somewhere inside it, the other one begins at the
        // page's corner. The page's rounded position in the window leads from one to the other.
        const int fx = int(std::lround(s.rechteck.x)) + x, fy = int(std::lround(s.rechteck.y)) + y;
        // Counted in the file's picture only: this is the amount against which the differences are
        // measured. Pixels that are nearly as light as paper do not count.
        gemalt += b.grau(x, y) < 200;
        int naechster = 255;  // edges may lie a pixel aside
        for (int i = -1; i <= 1; ++i)
          for (int j = -1; j <= 1; ++j)
            naechster = std::min(naechster, std::abs(a.grau(fx + i, fy + j) - b.grau(x, y)));
        // Compared with the best of nine neighbours, so a shifted edge passes. The wide threshold
        // lets different smoothing of edges through, while a missing shape or a clearly wrong
        // colour is counted.
        anders += naechster > 90;
      }
    // Measured against what is painted, not against the whole page, where white paper would make
    // any fault look small: 300 differing pixels of 10000 painted ones give 0.03. With 2000
    // painted pixels or fewer the answer is 1, so two empty pictures do not pass as equal.
    const double anteil = gemalt > 2000 ? double(anders) / double(gemalt) : 1;
    // The same bound as in the tests that call this, so the files stay just when such a test
    // fails.
    if (anteil < 0.05)  // otherwise they stay to be looked at
      for (const char* ende : {".pdf", "_fenster.png", "_datei.png"}) std::remove((ordner + ende).c_str());
    return anteil;
  }
};

}  // namespace

TEST_F(AnmerkungenAufSeiten, DrawnByPointerLooksLikeTheSavedFile) {
  for (const int index : {0, 1, 2}) {
    zeigen(index);
    zeichne(Art::rechteck, {30, 580}, {100, 530});
    zeichne(Art::ellipse, {120, 590}, {200, 600});
    zeichne(Art::wolke, {230, 590}, {330, 530});
    zeichne(Art::linie, {30, 500}, {100, 450});
    zeichne(Art::pfeil, {120, 500}, {200, 450});
    zeichne(Art::freihand, {230, 500}, {300, 450});
    zeichne(Art::marker, {320, 500}, {400, 450});
    zeichne(Art::messung, {30, 420}, {200, 400});
    st->waehlen(Art::hervorheben);
    // Without this the highlighter looks for lines of text below the drag; here it is to mark the
    // plain area.
    st->sonderUmschalten(MarkierModus::bereich);
    ziehe({230, 430}, {330, 400});
    st->stempelBereit("ENTWURF\n12.03.2026", 0xFF1565C0);
    tippe({100, 330});
    st->unterschriftBereit({.striche = {{{0, 0}, {0.5, 1}, {1, 0}}}, .verhaeltnis = 3});
    tippe({300, 330});
    st->anhangBereit("a.txt", Bytes(std::string("x")));
    tippe({40, 250});
    // Eight shapes, the marked area, the stamp, the signature and the attachment. The count comes
    // before the comparison because something that was not added at all would be missing from both
    // pictures.
    EXPECT_EQ(da().size(), 12u) << "page " << index;
    EXPECT_LT(verschieden("gezeichnet" + std::to_string(index)), 0.05);
  }
}

// Along a line as well as around it: the text can be clicked on, or goes.
TEST_F(AnmerkungenAufSeiten, ALinkOrARedactionDrawnAlongALineCoversItsText) {
  // Each entry is a page, the left edge of a text on it and that text's baseline. The page with
  // index 2 is turned, so the lines have to be found there in page coordinates as well.
  for (const auto& [index, links, grundlinie] : {std::tuple{0, 120.0, 560.0}, {2, 60.0, 480.0}}) {
    zeigen(index);
    // The first link lies along the text, the second at a height where there is none. Both drags
    // are only one point high.
    for (const double y : {grundlinie + 5, 300.0}) {
      zeichne(Art::link, {links + 2, y}, {links + 85, y + 1});
      t->schreibe("2");
      t->tippe("text_ok");
      t->ruhe();
    }
    ASSERT_EQ(da().size(), 2u) << index;
    const PdfRechteck r = da()[0]->rahmen();
    // With the baseline at 560 the drag went from 565 to 566, yet the frame has to begin at 561 or
    // lower and reach 568 or higher: it has taken its height from the line of text.
    EXPECT_TRUE(r.unten <= grundlinie + 1 && r.oben >= grundlinie + 8) << index;
    EXPECT_LT(da()[1]->rahmen().hoehe(), 2) << "there is no text";
    // This drag is quite level and has no height of its own. It has to come out as high as the
    // link over the same text.
    zeichne(Art::schwaerzung, {links + 2, grundlinie + 5}, {links + 85, grundlinie + 5});
    ASSERT_EQ(da().size(), 3u);
    EXPECT_NEAR(da()[2]->rahmen().hoehe(), r.hoehe(), 0.1) << "a stroke would leave the ends of letters";
  }
}

TEST_F(AnmerkungenAufSeiten, StyledOnesLookLikeTheSavedFile) {
  const auto bild = std::make_shared<BildDaten>();
  std::vector<uint8_t> pixel;
  // Red grows from left to right up to 39 * 6 = 234 and green from row to row up to 19 * 12 = 228.
  // Both fit into a byte, and a picture that is mirrored or turned by mistake looks different.
  for (int i = 0; i < 40 * 20; ++i)
    for (const int k : {i % 40 * 6, i / 40 * 12, 40, 255}) pixel.push_back(uint8_t(k));
  bild->pixel = std::move(pixel);
  bild->breite = 40, bild->hoehe = 20;
  constexpr Farbe rot = 0xFFD32F2F, blau = 0xFF1565C0, gelb = 0xFFFFEB3B;
  for (const int index : {0, 2}) {
    zeigen(index);
    // The quarter turn that goes with the turned page. Without it texts, stamps and pictures there
    // would be tested only in their unturned form.
    const int q = index == 2 ? 1 : 0;
    const std::vector<AnmerkungsDaten> alle{
        {.art = Art::rechteck,
         .punkte = {{20, 590}, {90, 550}},
         .farbe = rot,
         .breite = 3,
         .gefuellt = true,
         .deckkraft = 0.5,
         .fuellfarbe = gelb,
         .eckenradius = 12},
        {.art = Art::rechteck, .punkte = {{110, 590}, {180, 550}}, .farbe = blau, .breite = 2, .strichmuster = {6, 3}},
        {.art = Art::ellipse,
         .punkte = {{200, 590}, {280, 550}},
         .farbe = rot,
         .breite = 2,
         .gefuellt = true,
         .wolkig = 1},
        {.art = Art::linie,
         .punkte = {{300, 590}, {420, 550}},
         .farbe = blau,
         .breite = 2,
         .anfang = Linienende::kreis,
         .ende = Linienende::geschlossenerPfeil},
        {.art = Art::vieleck,
         .punkte = {{20, 530}, {90, 530}, {60, 480}},
         .farbe = rot,
         .breite = 2,
         .gefuellt = true,
         .fuellfarbe = 0xFFBBDEFB},
        {.art = Art::streckenzug,
         .punkte = {{110, 530}, {140, 480}, {180, 530}},
         .farbe = blau,
         .breite = 2,
         .ende = Linienende::offenerPfeil},
        {.art = Art::flaeche,
         .punkte = {{200, 530}, {280, 530}, {280, 470}, {200, 470}},
         .farbe = rot,
         .breite = 1,
         .drehung = q},
        {.art = Art::winkel, .punkte = {{300, 480}, {340, 480}, {380, 530}}, .farbe = blau, .breite = 1, .drehung = q},
        {.art = Art::polylinie, .punkte = {{20, 460}, {60, 430}, {100, 460}}, .farbe = rot, .breite = 1, .drehung = q},
        {.art = Art::zaehlen,
         .punkte = {{130, 450}, {160, 450}, {190, 430}},
         .farbe = blau,
         .breite = 2,
         .text = "Türen",
         .drehung = q},
        {.art = Art::text,
         .punkte = {{230, 450}},
         .farbe = blau,
         .text = "Freier Text\nmit äöü",
         .schriftgroesse = 14,
         .drehung = q,
         .format = {.fett = true, .unterstrichen = true}},
        {.art = Art::textkasten,
         .punkte = {{20, 400}, {150, 350}},
         .farbe = rot,
         .breite = 1,
         .text = "Ein Kasten, der umbricht, wenn er voll ist",
         .gefuellt = true,
         .drehung = q,
         .fuellfarbe = 0xFFFFF9C4},
        {.art = Art::legende,
         .punkte = {{200, 400}, {330, 330}},
         .farbe = blau,
         .breite = 1,
         .text = "Legende",
         .drehung = q},
        {.art = Art::notiz, .punkte = {{380, 450}}, .farbe = gelb, .text = "x", .symbol = NotizSymbol::hilfe},
        {.art = Art::einfuegen, .punkte = {{400, 400}}, .farbe = blau, .breite = 2, .text = "neu"},
        {.art = Art::bild, .punkte = {{20, 300}, {180, 220}}, .deckkraft = 0.8, .drehung = q, .bild = bild},
        {.art = Art::bild,
         .punkte = {{200, 300}, {280, 260}},
         .bild = bild,
         .objektMischmodus = Mischmodus::multiplizieren},
        {.art = Art::unterstreichen,
         .punkte = {{120, 574}, {280, 556}},
         .farbe = rot,
         .gewellt = true,
         .linienFaktor = 2},
        {.art = Art::ersetzen, .punkte = {{300, 300}, {400, 286}}, .farbe = rot, .breite = 2, .text = "anders"},
        {.art = Art::hervorheben,
         .punkte = {{300, 270}, {400, 240}},
         .farbe = gelb,
         .breite = 2,
         .randfarbe = rot,
         .eckenradius = 4,
         .bereich = true},
        {.art = Art::stempel, .punkte = {{20, 200}, {200, 150}}, .farbe = 0xFF2E7D32, .text = "GEPRÜFT", .drehung = q},
    };
    // All of them go in with one call, without the pointer, since many of these styles cannot be
    // had from a plain drag.
    e->aendern([&] {
      std::vector<AnmerkungPtr> neue;
      for (const AnmerkungsDaten& d : alle) neue.push_back(neueAnmerkung(d));
      e->bearbeitung->anmerkungenHinzufuegen({{index, neue}});
    });
    EXPECT_LT(verschieden("gestaltet" + std::to_string(index)), 0.05);
  }
}

TEST_F(AnmerkungenAufSeiten, EachDragIsOneStepBackToTheVeryFirstState) {
  // Kept from before the first drag, to be compared once every step has been taken back.
  const SeitenStand anfang = e->bearbeitung->stand();
  zeichne(Art::rechteck, {100, 300}, {200, 250});
  ASSERT_EQ(da().size(), 1u);
  EXPECT_EQ(da()[0]->autor, "Ada");
  EXPECT_EQ(st->auswahl->anmerkung, da()[0]) << "what was drawn is selected";
  st->modusSetzen(Modus::auswahl);
  st->imWerkzeugAuswaehlen({{da()[0], 0}});
  const auto punkte = [&] { return da().at(0)->rahmen(); };
  // In page coordinates y grows upwards. Moving the lower right corner from (200, 250) to (220,
  // 240) leaves the left and upper edges alone, which gives left 100, bottom 240, right 220, top
  // 300.
  ziehe({200, 250}, {220, 240});  // its corner
  EXPECT_TRUE(punkte().ungefaehr({100, 240, 220, 300}, 1)) << textForm(punkte());
  // Grabbed on the upper edge, away from the corners, so the whole shape moves by (10, 10) and
  // keeps its size.
  ziehe({150, 300}, {160, 310});  // its body
  EXPECT_TRUE(punkte().ungefaehr({110, 250, 230, 310}, 1)) << textForm(punkte());
  EXPECT_EQ(st->auswahl->anmerkung, da()[0]) << "the selection follows";
  ziehe({150, 310}, {150, 280}, mod::strg);  // leaves a copy
  ASSERT_EQ(da().size(), 2u);
  EXPECT_NE(da()[0], da()[1]);
  const auto ende = da();
  int schritte = 0;
  for (; e->bearbeitung->kannRueckgaengig(); ++schritte) e->rueckgaengig();
  // Drawing, resizing, moving and copying make one step each. A drag that stored its moves on the
  // way would give more.
  EXPECT_EQ(schritte, 4);
  EXPECT_EQ(e->bearbeitung->stand(), anfang);
  // The selected annotation no longer exists in the first state, so the selection must not go on
  // pointing to it.
  EXPECT_FALSE(st->auswahl);
  while (e->bearbeitung->kannWiederholen()) e->wiederholen();
  EXPECT_EQ(da(), ende);
}

TEST_F(AnmerkungenAufSeiten, HandlesAreWhereTheyAreDrawnOnTurnedPages) {
  zeigen(2);
  zeichne(Art::pfeil, {100, 300}, {200, 300});
  st->modusSetzen(Modus::auswahl);
  st->imWerkzeugAuswaehlen({{da()[0], 2}});
  const SeitenAnsicht s = *e->betrachter.seitenAnsicht(2);
  const Punkt ecke = ort({0, 0});  // the page's lower left corner, upper left in the view
  // The page is turned by a quarter: its y runs to the right in the view and its x downwards. That
  // is why the middle's y gives the handle's horizontal place below and the left edge its vertical
  // one. The 3 points are the distance of the frame from the outline.
  const PdfRechteck u = da()[0]->umriss().erweitert(3);
  // In the view the arrow runs down; the handle for turning lies 26 pixels above its frame.
  const Punkt griff{ecke.x + u.mitte().y * s.faktor, ecke.y + u.links * s.faktor - 26};
  const Punkt mitte = ort(da()[0]->rahmen().mitte());
  // The target lies as far to the right of the middle as the handle lay above it. From a handle 80
  // pixels above, the drag ends 80 pixels to the right at the middle's height.
  t->zieheVon(griff, {mitte.x + (mitte.y - griff.y), mitte.y});  // a quarter turn clockwise
  const PdfRechteck r = da()[0]->rahmen();
  // The arrow was 100 points wide and level; after the quarter turn width and height have changed
  // places.
  EXPECT_NEAR(r.breite(), 0, 3);
  EXPECT_NEAR(r.hoehe(), 100, 3);
}

TEST_F(AnmerkungenAufSeiten, SelectsByFrameAndKey) {
  for (const double x : {50.0, 150.0, 250.0}) zeichne(Art::ellipse, {x, 300}, {x + 40, 260});
  st->modusSetzen(Modus::auswahl);
  // The ellipses reach from 50 to 90, 150 to 190 and 250 to 290. A frame from 30 to 220 holds the
  // first two and leaves out the third.
  ziehe({30, 320}, {220, 240});
  ASSERT_TRUE(st->auswahl);
  EXPECT_EQ(st->ausgewaehlte().size(), 2u);
  // Shift adds to the selection. The taps aim at the topmost point of an outline: for the ellipse
  // from 250 to 290 that is x 270 at y 300.
  tippe({270, 300}, mod::umschalt);
  EXPECT_EQ(st->ausgewaehlte().size(), 3u);
  // Tapping a selected one with Ctrl takes it out again; the other two stay selected, in their
  // order.
  tippe({70, 300}, mod::strg);  // the first one again
  EXPECT_EQ(st->ausgewaehlte(), (std::vector{da()[1], da()[2]}));
  tippe({400, 100});
  EXPECT_FALSE(st->auswahl);
  // What is locked can be selected, but not moved.
  e->aendern([&] {
    e->bearbeitung->anmerkungErsetzen(0, da()[0], da()[0]->kopie([](AnmerkungsDaten& k) { k.gesperrt = true; }));
  });
  const AnmerkungPtr gesperrt = da()[0];
  // The drag begins on the locked ellipse and selects it. That the page still holds the very same
  // object shows that no moved copy has replaced it.
  ziehe({70, 300}, {90, 320});
  EXPECT_EQ(st->auswahl->anmerkung, gesperrt);
  EXPECT_EQ(da()[0], gesperrt);
}

TEST_F(AnmerkungenAufSeiten, MarksTextAlongItsLines) {
  st->werkzeugOptionSetzen({});
  st->waehlen(Art::hervorheben);
  st->werkzeugOptionSetzen({.textUebernehmen = true});
  ziehe({122, 300}, {180, 300});  // level, and beside all text: nobody would see it
  ziehe({122, 564}, {180, 546});
  // The page's text is read in the background, so the annotation may appear some time after the
  // button was released.
  t->warteBis([&] { return !da().empty(); });
  // One, not two: the level drag beside the text has left nothing behind.
  ASSERT_EQ(da().size(), 1u);
  EXPECT_EQ(da()[0]->markierungsRechtecke().size(), 2u) << "two lines";
  EXPECT_TRUE(da()[0]->text.starts_with("Erste Zeile zum Markieren Zweite")) << da()[0]->text;
  EXPECT_FALSE(st->auswahl);
  // Unlike the first drag this one is 50 points high, so there is an area to be seen and it is
  // added as one.
  ziehe({122, 300}, {180, 250});  // no text there: other programs are to show this very shape
  t->warteBis([&] { return da().size() == 2; });
  EXPECT_TRUE(da().back()->bereich);
}

// A scan has no lines to hold on to.
TEST_F(AnmerkungenAufSeiten, OnPicturesTheHighlighterIsAsWideAsALine) {
  // The page's only content is an inline picture of one grey pixel, stretched over 400 by 400
  // points. There is no text that could give the highlighter its height.
  oeffnen(testPdf({{"q 400 0 0 400 20 100 cm BI /W 1 /H 1 /CS /G /BPC 8 ID x EI Q", "/MediaBox [0 0 450 610]"}}));
  zeichne(Art::hervorheben, {60, 300}, {200, 300});
  t->warteBis([&] { return !da().empty(); });
  ASSERT_EQ(da().size(), 1u);
  // The drag was level, so the 14 points come from the tool and not from the pointer.
  EXPECT_NEAR(da()[0]->rahmen().hoehe(), 14, 0.01);
}

TEST_F(AnmerkungenAufSeiten, TheSecondaryButtonGivesUpWhatIsBeingDrawn) {
  st->waehlen(Art::rechteck);
  // The last argument leaves the button held down, so the drag is still going on when the other
  // button is pressed.
  t->zieheVon(ort({100, 300}), ort({200, 200}), false);
  Zeiger z;
  z.fenster = ort({200, 200});
  z.taste = 3;
  // The first argument of zeiger is the phase: 0 presses, 1 moves and 2 releases. The release of
  // the first button comes afterwards and must not add the rectangle after all.
  t->zeiger(0, z);
  t->zeiger(2, z);
  t->loslassen();
  t->ruhe();
  EXPECT_TRUE(da().empty());
}

TEST_F(AnmerkungenAufSeiten, TheHighlighterTakesThePagesAlong) {
  e->betrachter.zoomen(3, {}, 0);
  scharf();
  st->waehlen(Art::hervorheben);
  const double vorher = e->betrachter.sichtbar().y;
  t->zieheVon({300, 300}, {300, 840}, false);
  // No move is sent while the time passes. The pointer rests near the lower edge, so the scrolling
  // has to go on by itself.
  t->zeitVor(600);
  EXPECT_GT(e->betrachter.sichtbar().y, vorher + 20);
  t->loslassen();
}

TEST_F(AnmerkungenAufSeiten, KeysShapeADragAtOnce) {
  st->waehlen(Art::linie);
  t->zieheVon(ort({100, 300}), ort({200, 310}), false);
  // Pressed after the last move and before the release. The line's end stood at y 310 and has to
  // jump to 300 through the key alone.
  t->taste("Umschalt", true);
  t->loslassen();
  ASSERT_EQ(da().size(), 1u);
  EXPECT_NEAR(da()[0]->punkte[1].y, 300, 0.01) << "straight, without another move";
  // Let go, so that it does not shape the next drag as well.
  t->taste("Umschalt", false);
  zeichne(Art::rechteck, {100, 200}, {160, 180}, mod::alt);
  // The drag was 60 points wide and 20 high; Alt makes it a square, so the height follows the
  // width.
  EXPECT_NEAR(da()[1]->rahmen().hoehe(), 60, 1);
}

TEST_F(AnmerkungenAufSeiten, SnapsToShapesAndGrid) {
  zeichne(Art::rechteck, {100, 300}, {200, 250});
  st->fangSetzen({.an = true});
  // It begins 3 points to the right of the rectangle's corner and 2 above it, near enough to snap.
  // The start then has to be exactly that corner.
  zeichne(Art::linie, {203, 302}, {300, 400});
  const PdfRechteck r = da()[0]->rahmen();
  EXPECT_EQ(da().at(1)->punkte[0], (PdfPunkt{r.rechts, r.oben}));
  e->ansicht.raster = true;
  zeichne(Art::linie, {30, 101}, {300, 101});
  // The drag began at 30 points, which are 30 * 25.4 / 72 = 10.58 mm. The grid pulls the start to
  // the full 10 mm.
  const double mm = da().at(2)->punkte[0].x * 25.4 / 72;
  EXPECT_NEAR(mm, 10, 0.01);
  st->fangSetzen({});
}

TEST_F(AnmerkungenAufSeiten, FingersMoveThePagesWhileAPenDraws) {
  // One stroke made by the given device: a press, a move to the right, another one upwards and the
  // release. ruhe lets the work it started finish before anything is counted.
  const auto strich = [&](Geraet geraet, double y) {
    Zeiger z;
    z.geraet = geraet;
    z.taste = 1;
    z.fenster = ort({100, y});
    t->zeiger(0, z);
    z.fenster = {z.fenster.x + 60, z.fenster.y};
    t->zeiger(1, z);
    z.fenster.y -= 40;
    t->zeiger(1, z);
    t->zeiger(2, z);
    t->ruhe();
  };
  st->waehlen(Art::freihand);
  strich(Geraet::finger, 300);
  EXPECT_EQ(da().size(), 1u) << "without a pen a finger draws";
  strich(Geraet::stift, 200);
  EXPECT_EQ(da().size(), 2u);
  // The first stroke with a pen is what switches fingers over from drawing to moving the pages.
  EXPECT_TRUE(st->nurStift());
  strich(Geraet::finger, 250);
  EXPECT_EQ(da().size(), 2u);
  t->zeitVor(60000);
  strich(Geraet::finger, 250);
  EXPECT_EQ(da().size(), 2u) << "the hand comes back after each pause";
  // The switch belongs to the controller and not to the document: in a newly opened one a finger
  // still does not draw, even though no pen has touched it.
  oeffnen(blaetter());
  st->waehlen(Art::freihand);
  strich(Geraet::finger, 250);
  EXPECT_EQ(da().size(), 0u) << "it rests on the next document, too";
}

// A palm on the glass while the pen writes, and the buttons of the pen: the stroke goes on.
TEST_F(AnmerkungenAufSeiten, AStrokeBelongsToThePenThatMakesIt) {
  st->waehlen(Art::freihand);
  const auto punkt = [&](int phase, Geraet geraet, PdfPunkt p, int taste = 1) {
    Zeiger z;
    z.geraet = geraet;
    // A move carries no button; one is named only when it goes down or up.
    z.taste = phase == 1 ? 0 : taste;
    z.fenster = ort(p);
    t->zeiger(phase, z);
  };
  punkt(0, Geraet::stift, {100, 300});
  punkt(1, Geraet::stift, {101, 301});
  // From here on others interfere while the pen is down: a finger with a whole stroke, a mouse
  // that moves, the pen's own second button and the mouse's. None of them may end the stroke, bend
  // it or give it up.
  punkt(0, Geraet::finger, {300, 100});
  punkt(1, Geraet::finger, {310, 100});
  punkt(1, Geraet::maus, {20, 20});
  punkt(2, Geraet::finger, {310, 100});
  punkt(0, Geraet::stift, {105, 300}, 3);
  punkt(2, Geraet::stift, {105, 300}, 3);
  punkt(0, Geraet::maus, {200, 200}, 3);
  punkt(2, Geraet::maus, {200, 200}, 3);
  punkt(1, Geraet::stift, {110, 300});
  punkt(2, Geraet::stift, {110, 300});
  t->ruhe();
  ASSERT_EQ(da().size(), 1u);
  // The frame holds just the pen's points. Had the finger's x of 300 or the mouse's 20 got into
  // the stroke, it would be far wider.
  EXPECT_TRUE(da()[0]->rahmen().ungefaehr({100, 300, 110, 301}, 1.5)) << textForm(da()[0]->rahmen());
}

TEST_F(AnmerkungenAufSeiten, TheHandFindsAnnotationsAndTellsWhoseTheyAre) {
  zeichne(Art::rechteck, {100, 300}, {200, 250});
  e->aendern([&] {
    e->bearbeitung->anmerkungErsetzen(0, da()[0], da()[0]->kopie([](AnmerkungsDaten& k) { k.text = "Bitte prüfen"; }));
  });
  st->modusSetzen(Modus::hand);
  t->schwebeBei(ort({100, 280}));
  EXPECT_TRUE(t->da("anmerkung_hinweis"));
  EXPECT_TRUE(t->da("=Bitte prüfen"));
  t->schwebeBei(ort({400, 100}));
  EXPECT_FALSE(t->da("anmerkung_hinweis"));
  // A tap with the hand on an annotation changes to selection mode and selects it; the next tap on
  // an empty place leads back to the hand.
  tippe({100, 280});
  EXPECT_EQ(st->modus, Modus::auswahl);
  EXPECT_EQ(st->auswahl->anmerkung, da()[0]);
  tippe({400, 100});
  EXPECT_EQ(st->modus, Modus::hand);
  // Hidden ones are not there for the pointer either.
  st->anzeigeSetzen(AnzeigeFilter{}.mitArt(Art::rechteck, false));
  // The same place as before, but with rectangles filtered out the tap finds nothing and selects
  // nothing.
  tippe({100, 280});
  EXPECT_FALSE(st->auswahl);
}

TEST_F(AnmerkungenAufSeiten, StampsKeepTheSizeThatWasGivenToThem) {
  st->stempelBereit("OK", 0xFF1565C0, "ok");
  tippe({200, 300});
  ASSERT_EQ(da().size(), 1u);
  const PdfRechteck r = da()[0]->rahmen();
  // Pulls the lower right corner outwards. The new width is to hold for the next stamp that is
  // made ready with the same arguments.
  ziehe({r.rechts, r.unten}, {r.rechts + 60, r.unten - 30});
  const double breite = da()[0]->rahmen().breite();
  EXPECT_GT(breite, r.breite() + 30);
  st->stempelBereit("OK", 0xFF1565C0, "ok");
  tippe({200, 150});
  EXPECT_NEAR(da()[1]->rahmen().breite(), breite, 0.1);
}

// A new value stands on what the old one stood on.
TEST_F(AnmerkungenAufSeiten, ChangedFieldsKeepTheColourOfThePage) {
  // The page is filled with grey 0.2, which is 0.2 * 255 = 51 in the picture. The field's old
  // appearance is a white bar from x 42 to 142 and y 308 to 322 that stands for its letters.
  oeffnen(testPdf({{"0.2 0.2 0.2 rg 0 0 400 400 re f", "/MediaBox [0 0 400 400] /Annots [6 0 R]"}},
                  {"<< /Type /Annot /Subtype /Widget /FT /Tx /T (Name) /V (Katharina) /Rect [40 300 360 330] /F 4 "
                   "/DA (/Helv 20 Tf 1 g) /AP << /N 7 0 R >> >>",
                   strom("/Tx BMC 1 g 2 8 100 14 re f EMC", "/Type /XObject /Subtype /Form /BBox [0 0 320 30]")},
                  "/AcroForm << /Fields [6 0 R] /DR << /Font << /Helv 3 0 R >> >> >>"));
  // The highlighting of fields would tint the ground that is measured here.
  st->felderHervorheben = false;
  e->aendern([&] { e->bearbeitung->feldWerteSetzen({{"Name", "I"}}); });
  t->ruhe();
  const std::string png = testing::TempDir() + "grund_" + std::to_string(getpid()) + ".png";
  t->bild(png);
  const Bildflaeche b(png);
  std::remove(png.c_str());
  const auto grau = [&](double x, double y) { return b.grau(int(ort({x, y}).x), int(ort({x, y}).y)); };
  // This point lies inside the old white bar and to the right of the short new value. It shows the
  // page's grey only if the old appearance is gone and no ground of another colour was put in its
  // place.
  EXPECT_NEAR(grau(100, 315), 51, 2) << "the old letters";
  EXPECT_NEAR(grau(300, 315), 51, 2);
}

// Strips of a full page show what painting one annotation after the other shows.
TEST_F(AnmerkungenAufSeiten, CombFieldsShowEachLetterInItsCell) {
  // The field is a comb: 320 points wide for at most 8 letters, so each cell is 40 points wide and
  // the first begins at x 40.
  oeffnen(
      testPdf({{"", "/MediaBox [0 0 400 400] /Annots [6 0 R]"}},
              {"<< /Type /Annot /Subtype /Widget /FT /Tx /Ff 16777216 /MaxLen 8 /T (Nr) /Rect [40 300 360 330] /F 4 "
               "/DA (/Helv 20 Tf 0 g) /MK << /BC [0] >> >>"},
              "/AcroForm << /Fields [6 0 R] /DA (/Helv 20 Tf 0 g) /DR << /Font << /Helv 3 0 R >> >> >>"));
  e->aendern([&] { e->bearbeitung->feldWerteSetzen({{"Nr", "888"}}); });
  t->ruhe();
  const std::string png = testing::TempDir() + "kamm_" + std::to_string(getpid()) + ".png";
  // The darkest grey in a strip between two x values, from y 308 to 322. This stays clear of the
  // field's upper and lower border, which would be dark everywhere.
  const auto dunkelstes = [&](const Bildflaeche& b, double links, double rechts) {
    const Punkt von = ort({links, 322}), bis = ort({rechts, 308});
    int aus = 255;
    for (int y = int(von.y); y <= int(bis.y); ++y)
      for (int x = int(von.x); x <= int(bis.x); ++x) aus = std::min(aus, b.grau(x, y));
    return aus;
  };
  const auto pruefen = [&](int buchstaben) {
    t->bild(png);
    const Bildflaeche b(png);
    std::remove(png.c_str());
    for (int i = 0; i < 8; ++i) {
      const double zelle = 40 + 40 * i;
      // Cell i has something dark in it exactly if it is one of the first cells, as many as there
      // are letters.
      EXPECT_EQ(dunkelstes(b, zelle + 5, zelle + 35) < 128, i < buchstaben) << i;
      // The outer 5 to 12 points on both sides of a cell have to stay light. A letter that is not
      // in the middle of its cell would reach into them: in the first cell they are 45 to 52 and
      // 68 to 75.
      EXPECT_EQ(dunkelstes(b, zelle + 5, zelle + 12) < 128 || dunkelstes(b, zelle + 28, zelle + 35) < 128, false) << i;
      EXPECT_LT(dunkelstes(b, zelle - 2, zelle + 2), 200) << "the line before cell " << i;
    }
  };
  pruefen(3);
  tippe({60, 315});  // and while they are typed
  t->schreibe("88");
  t->taste("Pos1");
  bild("kamm");
  // Three stored letters and two typed ones. The editor is still open, so it has to use the same
  // cells as the finished field.
  pruefen(5);
}

TEST_F(AnmerkungenAufSeiten, FullPagesLookTheSame) {
  std::vector<AnmerkungPtr> alle;
  std::vector<PdfRechteck> umrisse;
  constexpr Art arten[] = {Art::rechteck, Art::hervorheben, Art::ellipse, Art::marker, Art::text};
  for (int i = 0; i < 400; ++i) {
    // The factors spread the annotations over the page so that many overlap. Then the order of
    // painting matters, and a strip that mixes it up shows.
    const double x = 5 + i * 37 % 400, y = 5 + i * 53 % 580;
    alle.push_back(neueAnmerkung({.art = arten[i % 5],
                                  .punkte = {{x, y}, {x + 40, y + 25}},
                                  .farbe = 0xFF000000 | Farbe(i * 7919 % 0xFFFFFF),
                                  .breite = 3,
                                  .text = i % 5 == 4 ? "Text" : "",
                                  .gefuellt = i % 3 == 0,
                                  .deckkraft = i % 2 ? 1 : 0.6}));
    umrisse.push_back(alle.back()->umriss());
  }
  for (const int index : {0, 2}) {
    zeigen(index);
    const SeitenAnsicht s = *e->betrachter.seitenAnsicht(index);
    const auto malen = [&](auto f) {
      const auto breite = int(s.rechteck.b), hoehe = int(s.rechteck.h);
      std::shared_ptr<cairo_surface_t> bild(cairo_image_surface_create(CAIRO_FORMAT_RGB24, breite, hoehe),
                                            cairo_surface_destroy);
      cairo_t* c = cairo_create(bild.get());
      // A coloured ground instead of white, so that mistakes with transparency and blending become
      // visible.
      cairo_set_source_rgb(c, 0.8, 0.9, 1);
      cairo_paint(c);
      f(c);
      cairo_destroy(c);
      return bild;
    };
    AnmerkungsVorrat vorrat;
    std::vector<AnmerkungPtr> ohne;
    // Paints the same annotations twice, one after the other and through the store, and looks for
    // the greatest difference in any colour byte. `stand` tells the store whether the list is
    // still the one it knows.
    const auto vergleichen = [&](long stand) {
      std::vector<AnmerkungPtr> gezeigte = alle;
      std::erase_if(gezeigte, [&](const auto& x) { return std::find(ohne.begin(), ohne.end(), x) != ohne.end(); });
      const auto einzeln = malen([&](cairo_t* c) { anmerkungenMalen(c, s, gezeigte); });
      const auto streifen = malen([&](cairo_t* c) { vorrat.malen(c, s, {alle, umrisse, ohne, stand}); });
      int groesste = 0;
      const auto *a = cairo_image_surface_get_data(einzeln.get()), *b = cairo_image_surface_get_data(streifen.get());
      const int bytes = cairo_image_surface_get_stride(einzeln.get()) * cairo_image_surface_get_height(einzeln.get());
      // The fourth byte of each pixel is unused in this format and may hold anything.
      for (int i = 0; i < bytes; ++i)
        if (i % 4 != 3) groesste = std::max(groesste, std::abs(a[i] - b[i]));
      EXPECT_LE(groesste, 6) << "rounding alone";
    };
    vergleichen(1);
    // The list is the same and so is its number; only one annotation is left out. The store has to
    // manage that without a new number.
    ohne = {alle[200]};  // being dragged
    vergleichen(1);
    ohne.clear();
    // The blending changes nothing about the outline, so umrisse[200] may stay. The moved
    // annotation below needs a new one, and the changed list gets the number 2.
    alle[200] = alle[200]->kopie([](AnmerkungsDaten& d) { d.objektMischmodus = Mischmodus::multiplizieren; });
    alle[7] = alle[7]->verschoben(90, 60);
    umrisse[7] = alle[7]->umriss();
    vergleichen(2);
  }
}

TEST_F(AnmerkungenAufSeiten, EverythingCanBeChangedAgainAfterOpening) {
  zeigen(2);
  zeichne(Art::rechteck, {100, 300}, {200, 250});
  zeichne(Art::pfeil, {100, 200}, {200, 150});
  st->stempelBereit("OK", 0xFF1565C0);
  tippe({300, 300});
  oeffnen(abwarten(e->bearbeitung->speichern()));
  zeigen(2);
  ASSERT_EQ(da().size(), 3u);
  // Reading the annotations back from the file must not count as a change to it.
  EXPECT_FALSE(e->bearbeitung->ungespeichert());
  st->modusSetzen(Modus::auswahl);
  const auto vorher = da();
  // One point on each: the rectangle's upper edge, the middle of the arrow and the middle of the
  // stamp. All three are moved by the same distance.
  for (const PdfPunkt p : {PdfPunkt{150, 300}, {150, 175}, {300, 300}}) ziehe(p, p + PdfPunkt{20, 10});
  for (size_t i = 0; i < 3; ++i) {
    const PdfRechteck a = vorher[i]->rahmen(), b = da()[i]->rahmen();
    EXPECT_NEAR(b.links - a.links, 20, 1) << i;
    EXPECT_NEAR(b.oben - a.oben, 10, 1) << i;
  }
}

// While pages are being written anew, what is drawn waits; while a file is saved, it does not.
TEST_F(AnmerkungenAufSeiten, NothingDrawnIsLostWhileTheEditorWorks) {
  Signal<int> weiter;
  st->waehlen(Art::freihand);
  t->zieheVon(ort({100, 300}), ort({200, 310}), false);
  // Both values are parameters of the coroutine, not captures: it keeps copies of parameters,
  // while the captures of this temporary lambda would be gone after the first wait. The work holds
  // the editor until `weiter` is set.
  starten([](EditorPtr e, Signal<int> s) -> Aufgabe<> { co_await e->ausfuehren([s]() -> Aufgabe<> { co_await s; }); }(
                                             e, weiter));
  t->loslassen();
  EXPECT_TRUE(da().empty());
  // A page is put in front while the finished stroke still waits. It has to land on the page it
  // was drawn on and not on whatever has index 0 by then.
  abwarten(e->bearbeitung->einfuegen(testPdf({{""}}), "davor.pdf", 0));  // what the work does
  weiter.setzen(0);
  t->zeitVor(100);
  EXPECT_EQ(e->eintrag(1)->anmerkungen.size(), 1u);  // its page is the second one now
  e->aendern([&] { e->bearbeitung->loeschen({0}); });
  abwarten(e->anzeige->abwarten());
  zeigen(0);

  Signal<int> gespeichert;
  // The flag marks this work as one that drawing need not wait for, unlike the work above.
  starten([](EditorPtr e, Signal<int> s) -> Aufgabe<> {
    co_await e->ausfuehren([s]() -> Aufgabe<> { co_await s; }, true);
  }(e, gespeichert));
  ziehe({100, 200}, {200, 210});
  // Counted before the signal is set, so the second stroke was added while the work was still
  // going on.
  EXPECT_EQ(da().size(), 2u);
  // Lets the work come to its end, so that no waiting task is left when the test is over.
  gespeichert.setzen(0);
  t->ruhe();
}
