// The viewer in the real window: what it shows, and what the pointer and the keys do.
#include "betrachter/betrachter.h"

#include <cairo.h>
#include <gtest/gtest.h>
#include <gtk/gtk.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <fstream>
#include <random>

#include "betrachter/kern.h"
#include "betrachter/textsuche.h"
#include "engine/test_pdf.h"
#include "engine/zeichner.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/treiber.h"

// Last: X defines short words.
#include <gdk/gdkx.h>

namespace ostrel {
namespace {

// Coordinates are PDF points from the lower left corner. The text goes unescaped between brackets,
// so single brackets and backslashes in it act as PDF syntax.
std::string zeile(int x, int y, const std::string& text, int groesse = 12) {
  return "BT /F1 " + std::to_string(groesse) + " Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + text +
         ") Tj ET\n";
}

std::shared_ptr<PdfDocument> dokument(const std::vector<Testseite>& seiten) {
  return abwarten(PdfDocument::openData(testPdf(seiten)));
}

// Without a size of their own these pages come out at 612 x 792 points. With the margin of 8, one
// page takes 800 points of the document's height, a number that several tests below reckon with.
std::vector<Testseite> gewoehnliche(int anzahl) {
  std::vector<Testseite> aus;
  for (int i = 0; i < anzahl; ++i)
    aus.push_back({zeile(72, 720, "Seite " + std::to_string(i + 1)) + zeile(72, 700, "zweite Zeile")});
  return aus;
}

// A picture of the window, or of a PNG file.
struct Bild {
  std::shared_ptr<cairo_surface_t> flaeche;
  explicit Bild(const std::string& png)
      : flaeche(cairo_image_surface_create_from_png(png.c_str()), cairo_surface_destroy) {}
  int breite() const { return cairo_image_surface_get_width(flaeche.get()); }
  int hoehe() const { return cairo_image_surface_get_height(flaeche.get()); }
  // Cairo keeps a pixel as a 32-bit word in the machine's byte order, so 0xRRGGBB can be compared
  // directly once the top byte is masked off. The stride counts bytes, which is why it is added
  // before the cast. Coordinates are not checked.
  uint32_t bei(int x, int y) const {
    const auto* zeilen = cairo_image_surface_get_data(flaeche.get());
    return reinterpret_cast<const uint32_t*>(zeilen + y * cairo_image_surface_get_stride(flaeche.get()))[x] & 0xFFFFFF;
  }
  // Mean of the green values around a place: letters are set differently by every program, grey areas are not.
  double grau(int x, int y, int um) const {
    // The square reaches `um` pixels to each side and is cut off at the picture's edges; if
    // nothing is left of it, the answer is 0.
    double summe = 0;
    int zahl = 0;
    for (int v = std::max(0, y - um); v < std::min(hoehe(), y + um); ++v)
      for (int u = std::max(0, x - um); u < std::min(breite(), x + um); ++u, ++zahl) summe += (bei(u, v) >> 8) & 255;
    return zahl ? summe / zahl : 0;
  }
};

struct Eingaben {
  BetrachterArt art;
};
// Lets a test reach into the running window: `jetzt` points to the screen while it lives, `art` is
// its own changeable copy of the input, and `da` takes the viewer out of the tree and puts it
// back. Only one such screen can exist at a time.
struct Schirm : ZustandMit<Eingaben> {
  static inline Schirm* jetzt = nullptr;
  BetrachterArt art;
  bool da = true;
  void start() override { art = ein().art, jetzt = this; }
  void ende() override { jetzt = nullptr; }
  Knoten bauen() override { return da ? Betrachter(art).als("betrachter").voll() : Text("leer"); }
};

class BetrachterTest : public testing::Test {
 protected:
  // Keeps a copy of the control that the viewer receives, so that `s` speaks to the viewer on the
  // screen.
  void zeigen(BetrachterArt art, int b = 800, int h = 600) {
    s = art.steuerung;
    t = std::make_unique<Treiber>([art] { return teil<Schirm>({art}); }, b, h);
  }
  // Changes the description inside a rebuild, as an application would, and waits until the window
  // has settled. Tests that look at the moment before that call neuBauen themselves.
  void aendern(const std::function<void(BetrachterArt&)>& f) {
    Schirm::jetzt->neuBauen([&] { f(Schirm::jetzt->art); });
    t->ruhe();
  }
  // Page index from 0, and PDF points from the page's lower left corner. The page must have a
  // place in the current view, since the result is dereferenced unchecked.
  Punkt ort(int seite, double x, double y) { return *s.fensterPunkt({seite, {x, y}}); }
  Bild bild() {
    const std::string png = testing::TempDir() + "betrachter.png";
    // Without this wait the picture could still show coarse or missing pages, and comparisons of
    // colours would depend on timing.
    EXPECT_TRUE(t->warteBis([this] { return s.scharf(); }));
    t->bild(png);
    return Bild(png);
  }
  std::string gewaehlt() { return abwarten(s.auswahlText()); }
  void TearDown() override { t.reset(); }

  BetrachterSteuerung s;
  std::unique_ptr<Treiber> t;
};

// Poppler's pdftoppm draws the same file as a reference and must be installed. At 72 dpi one point
// is one pixel, which matches the viewer at scale 1, so sizes can be compared exactly and contents
// place by place.
TEST_F(BetrachterTest, ZeigtGedrehteBeschnitteneUndVerschiedenGrosseSeitenWieAndereProgramme) {
  const std::string inhalt = "0.2 0.6 0.9 rg 100 500 150 90 re f 0.9 0.2 0.1 rg 300 200 60 200 re f " +
                             zeile(110, 420, "Die Seite hat Text", 28) + zeile(250, 300, "und noch mehr", 28);
  const std::vector<Testseite> seiten{
      {inhalt, "/MediaBox [0 0 612 792]"},
      {inhalt, "/MediaBox [0 0 612 792] /Rotate 90"},
      {inhalt, "/MediaBox [0 0 612 792] /CropBox [80 150 480 610]"},
      {inhalt, "/MediaBox [0 0 612 792] /CropBox [80 150 480 610] /Rotate 270"},
      {inhalt, "/MediaBox [-50 -20 400 650] /Rotate 180"},
  };
  const std::string ordner = testing::TempDir();
  // The stream is a temporary, closed at the end of this statement; the file is complete before
  // the other program reads it.
  std::ofstream(ordner + "seiten.pdf", std::ios::binary) << testPdf(seiten).text();
  ASSERT_EQ(std::system(("pdftoppm -r 72 -cropbox -png " + ordner + "seiten.pdf " + ordner + "seite").c_str()), 0);
  zeigen({.dokument = dokument(seiten)}, 900, 900);
  for (size_t i = 0; i < seiten.size(); ++i) {
    // pdftoppm numbers from 1 and pads to equal length, so this name holds for up to nine pages.
    const Bild soll(ordner + "seite-" + std::to_string(i + 1) + ".png");
    s.zoomen(1, {}, 0);
    s.gehZuSeite(int(i), SeitenLage::mitte, 0);
    const Bild ist = bild();
    const Rechteck r = s.seitenAnsicht(int(i))->rechteck;
    ASSERT_EQ(soll.breite(), r.b) << "page " << i + 1;
    ASSERT_EQ(soll.hoehe(), r.h) << "page " << i + 1;
    double groesste = 0;
    // Compares squares of 16 x 16 pixels, whose centres lie 16 apart. The mean of a square may
    // differ by less than 30 of 255: enough for other letter shapes, too little for a rectangle in
    // the wrong place.
    for (int y = 8; y < soll.hoehe() - 8; y += 16)
      for (int x = 8; x < soll.breite() - 8; x += 16)
        groesste = std::max(groesste, std::abs(soll.grau(x, y, 8) - ist.grau(int(r.x) + x, int(r.y) + y, 8)));
    EXPECT_LT(groesste, 30) << "page " << i + 1;
  }
}

TEST_F(BetrachterTest, ZoomenHaeltDenPunktUnterDemZeiger) {
  zeigen({.dokument = dokument(gewoehnliche(9))});
  s.gehZuSeite(4, SeitenLage::mitte, 0);
  const Punkt zeiger{400, 300};  // where the driver turns the wheel
  const auto vorher = *s.stelleBei(zeiger);
  // Steps one way, back and forth again, each checked against the very first place, so that small
  // errors may not add up either.
  for (const double raste : {-53.0, -53.0, -53.0, 53.0, -53.0}) {
    t->rad("betrachter", 0, raste, mod::strg);
    const auto jetzt = *s.stelleBei(zeiger);
    EXPECT_EQ(jetzt.index, vorher.index);
    EXPECT_NEAR(jetzt.punkt.x, vorher.punkt.x, 1);
    EXPECT_NEAR(jetzt.punkt.y, vorher.punkt.y, 1);
  }
  // Two fingers: the place between them goes along.
  const Punkt mitte{350, 250};
  const auto gefasst = *s.stelleBei(mitte);
  const double skala = s.skala();
  const auto finger = [&](int phase, int nr, double x, double y) {
    t->zeiger(phase, {.fenster = {x, y}, .nr = nr, .taste = 1, .geraet = Geraet::finger});
  };
  // The fingers start 100 pixels apart around (350, 250) and end 200 apart around (360, 300). The
  // scale must double, and what lay between them at first must now lie at the new middle.
  finger(0, 1, 300, 250), finger(0, 2, 400, 250);
  finger(1, 1, 260, 300), finger(1, 2, 460, 300);
  const auto danach = *s.stelleBei({360, 300});
  EXPECT_NEAR(s.skala() / skala, 2, 0.01);
  EXPECT_NEAR(danach.punkt.x, gefasst.punkt.x, 2);
  EXPECT_NEAR(danach.punkt.y, gefasst.punkt.y, 2);
  finger(2, 1, 260, 300), finger(2, 2, 460, 300);
}

TEST_F(BetrachterTest, GleitetUndKommtAn) {
  zeigen({.dokument = dokument(gewoehnliche(5))});
  // The setting holds for the whole process; it is switched off again at the end so that later
  // tests see jumps without a glide.
  g_object_set(gtk_settings_get_default(), "gtk-enable-animations", TRUE, nullptr);
  const double vorher = s.ansicht().y;
  s.gehZuSeite(2);
  t->zeitVor(50);
  const double unterwegs = s.ansicht().y;
  // The view's y falls as the reader moves down. After 50 ms it must have left its start, and the
  // check after another 400 ms shows that it was not there yet.
  EXPECT_LT(unterwegs, vorher);
  t->zeitVor(400);
  EXPECT_LT(s.ansicht().y, unterwegs);
  // The page comes to rest with its margin of 8 points above it, which is 8 times the scale in
  // pixels.
  EXPECT_NEAR(s.seitenAnsicht(2)->rechteck.y, 8 * s.skala(), 1);
  // A finger that lets go in motion leaves the pages running for a while.
  double y = 500;
  const auto finger = [&](int phase) {
    t->zeiger(phase, {.fenster = {300, y}, .nr = 1, .taste = 1, .geraet = Geraet::finger});
    Schleife::instanz().zeitVor(10);
  };
  finger(0);
  // Eight moves of 20 pixels, 10 ms apart, give the finger its speed. After letting go, the pages
  // must run on for more than 100 pixels by themselves.
  for (int i = 0; i < 8; ++i) y -= 20, finger(1);
  const double losgelassen = s.ansicht().y;
  finger(2);
  t->zeitVor(1500);
  EXPECT_LT(s.ansicht().y, losgelassen - 100);
  g_object_set(gtk_settings_get_default(), "gtk-enable-animations", FALSE, nullptr);
}

// The window comes to another screen, or the desktop's settings change.
TEST_F(BetrachterTest, ZeichnetNeuWennDerBildschirmFeinerWird) {
  zeigen({.dokument = dokument(gewoehnliche(1))});
  EXPECT_EQ(bild().breite(), 800);
  // Back to 1 at the end, both to see the picture shrink again and to leave the display as later
  // tests expect it. The call works on an X11 display only.
  for (const int faktor : {2, 1}) {
    gdk_x11_display_set_window_scale(gdk_display_get_default(), faktor);
    // The scale reaches the viewer through events, so the test waits for it before it takes a
    // picture.
    EXPECT_TRUE(t->warteBis([&] { return s.kern()->pixel == faktor; }, 5000));
    EXPECT_EQ(bild().breite(), 800 * faktor);
  }
}

TEST_F(BetrachterTest, BlaettertUndMeldetDieSeite) {
  int gemeldet = -1, bereit = 0;
  zeigen({.dokument = dokument(gewoehnliche(12)),
          .beiBereit = [&] { ++bereit; },
          .beiSeite = [&](int i) { gemeldet = i; }});
  // The picture itself is not wanted; taking it makes the window draw, and the reports are checked
  // after that.
  t->bild("/dev/null");
  EXPECT_EQ(bereit, 1);
  EXPECT_EQ(gemeldet, 0);
  t->taste("BildAb");
  t->taste("BildAb");
  EXPECT_GT(s.aktuelleSeite(), 0);
  t->taste("Ende");
  EXPECT_EQ(s.aktuelleSeite(), 11);
  // The end of the document lies exactly at the lower edge of the view, not merely the last page
  // somewhere in it.
  EXPECT_NEAR(s.sichtbar().y + s.sichtbar().h, s.dokumentRechteck().h, 0.01);
  t->bild("/dev/null");
  EXPECT_EQ(gemeldet, 11);
  // Zoomed out, the last pages lie side by side on the screen: each can still be reached.
  s.zoomen(0.2, {}, 0);
  // Page 10 is asked for twice, coming from either side. Several pages share the view, so its
  // position alone cannot tell which one is current; the request has to count.
  for (const int seite : {9, 10, 11, 10}) {
    s.gehZuSeite(seite, SeitenLage::standard, 0);
    EXPECT_EQ(s.aktuelleSeite(), seite);
  }
  // Destinations count pages from 1, so this is index 2. Their zoom of 2 means twice the real
  // size, which is 2 * 4/3 pixels per point.
  s.gehZuZiel({.pageNumber = 3, .command = PdfDestCommand::xyz, .params = {0, 400, 2}});
  EXPECT_NEAR(s.skala(), 2 * 4.0 / 3, 1e-9);
  EXPECT_NEAR(ort(2, 0, 400).y, 0, 1);
}

TEST_F(BetrachterTest, WaehltTextUeberSpaltenUndSeiten) {
  std::string inhalt;
  for (int i = 1; i <= 4; ++i) inhalt += zeile(72, 720 - 16 * i, "links " + std::to_string(i) + " und weiter");
  for (int i = 1; i <= 4; ++i) inhalt += zeile(330, 720 - 16 * i, "rechts " + std::to_string(i) + " und weiter");
  zeigen({.dokument = dokument({{inhalt}, {zeile(72, 720, "naechste Seite")}})}, 700, 900);
  s.zoomen(0.8, {}, 0);
  const double hoehe = 4;  // of the letters' middle above the line
  const auto ziehen = [&](Punkt von, Punkt bis) {
    t->schwebeBei(von);
    t->zieheVon(von, bis);
    return gewaehlt();
  };
  // From the end of the left column to the beginning of the right one, and not through the lines between them.
  EXPECT_EQ(ziehen(ort(0, 71, 720 - 48 + hoehe), ort(0, 364, 720 - 32 + hoehe)),
            "links 3 und weiter\nlinks 4 und weiter\nrechts 1 und weiter\nrechts");
  // Starts and ends in the right column: its neighbour at the same heights must not come along.
  EXPECT_EQ(ziehen(ort(0, 330, 720 - 48 + hoehe), ort(0, 560, 720 - 64 + hoehe)),
            "rechts 3 und weiter\nrechts 4 und weiter");
  EXPECT_EQ(ziehen(ort(0, 330, 720 - 64 + hoehe), ort(1, 120, 720 + hoehe)), "rechts 4 und weiter\nnaechste");

  const Punkt wort = ort(0, 80, 720 - 16 + hoehe);
  // Sends bare press and release events without pauses between them, so that they count as the
  // second and third click after the tap below.
  const auto tippen = [&] { t->zeiger(0, {.fenster = wort, .taste = 1}), t->zeiger(2, {.fenster = wort, .taste = 1}); };
  t->tippeBei(wort);
  // One click selects nothing, the second the word, the third the line.
  EXPECT_EQ(gewaehlt(), "");
  tippen();
  EXPECT_EQ(gewaehlt(), "links");
  tippen();
  EXPECT_EQ(gewaehlt(), "links 1 und weiter");
  t->taste("Strg+C");
  EXPECT_EQ(abwarten(Ablagebrett::text()), "links 1 und weiter");
  t->taste("Strg+A");
  EXPECT_TRUE(s.allesAusgewaehlt());
  // "links 1 und weiter" has 18 characters and "rechts 1 und weiter" 19, each with a line break;
  // the 14 of "naechste Seite" end without one.
  EXPECT_EQ(gewaehlt().size(), 4 * (19 + 20) + 14);
  // A drag beside the text moves the pages.
  s.auswahlAufheben();
  const double vorher = s.ansicht().y;
  // At (200, 500) there is no text, so the same gesture that selects elsewhere moves the view by
  // its 60 pixels.
  t->zieheVon(ort(0, 200, 500), {ort(0, 200, 500).x, ort(0, 200, 500).y - 60});
  EXPECT_FALSE(s.auswahlDa());
  EXPECT_NEAR(s.ansicht().y, vorher - 60, 0.01);
  aendern([](BetrachterArt& a) { a.textWaehlbar = false; });
  t->taste("Strg+A");
  EXPECT_FALSE(s.auswahlDa());
}

// Spreadsheets write cells of several lines behind all rows.
TEST_F(BetrachterTest, WaehltReihenAuchAbEinerUmbrochenenZelle) {
  // Six rows, 30 points apart from y = 700. In the even ones the first cell has two lines, 6
  // points above and below the row, and these are collected in `spaete` to stand last in the
  // page's content. The order of writing thus differs from the order of reading.
  std::string inhalt, spaete;
  for (int i = 0; i < 6; ++i) {
    const int y = 700 - 30 * i;
    const std::string nr = std::to_string(i);
    if (i % 2 == 0)
      spaete += zeile(72, y + 6, "Kabelbinder " + nr) + zeile(72, y - 6, "schwarz");
    else
      inhalt += zeile(72, y, "Rohr " + nr);
    inhalt += zeile(250, y, "081" + nr) + zeile(350, y, nr + ",50");
  }
  zeigen({.dokument = dokument({{inhalt + spaete}})}, 700, 900);
  const auto ziehen = [&](double x1, double y1, double x2, double y2) {
    t->schwebeBei(ort(0, x1, y1));
    t->zieheVon(ort(0, x1, y1), ort(0, x2, y2));
    return gewaehlt();
  };
  // Cells of a row are parted by a tab, rows by a line break, and the wrapped lines of one cell by
  // a space.
  const std::string zwei = "Kabelbinder 2 schwarz\t0812\t2,50", drei = "\nRohr 3\t0813\t3,50";
  EXPECT_EQ(ziehen(73, 650, 380, 614), zwei + drei);
  // The same drag backwards gives the same text in the same order.
  EXPECT_EQ(ziehen(380, 614, 73, 650), zwei + drei);
  // Ends inside row 4, whose first cell starts above the row's own baseline, and takes only its
  // letters up to the pointer.
  EXPECT_EQ(ziehen(73, 614, 130, 590), "Rohr 3\t0813\t3,50\nKabelbinde");
  EXPECT_EQ(ziehen(73, 650, 380, 644), zwei);
  // A drag that stays within one cell takes both its lines and nothing from the cells beside it.
  EXPECT_EQ(ziehen(73, 650, 130, 638), "Kabelbinder 2 schwarz");
}

TEST_F(BetrachterTest, FindetTextUeberZeilenendenUndGrossgeschrieben) {
  const std::string schrift =
      "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding << /Type /Encoding "
      "/BaseEncoding /WinAnsiEncoding /Differences [1 /Idotaccent] >> >>";
  const auto d = abwarten(PdfDocument::openData(
      testPdf({{"BT /F2 12 Tf 72 700 Td (\\001stanbul ankara) Tj ET", "/MediaBox [0 0 612 792]"},
               {zeile(72, 700, "Die lange") + zeile(72, 684, "Reise beginnt im Donau-") +
                zeile(72, 668, "delta heute") + zeile(72, 652, "auf dem Haus-")},
               {zeile(72, 700, "boot")},
               {zeile(72, 700, "Frau Ada") + zeile(300, 700, "0341 555") + zeile(72, 688, "Love-") +
                zeile(300, 688, "und Fax") + zeile(72, 676, "lace") + zeile(300, 676, "nie")}},
              {schrift}, "", "/Resources << /Font << /F1 3 0 R /F2 8 0 R >> >>")));
  const auto suche = std::make_shared<TextSuche>(s);
  zeigen({.steuerung = s, .dokument = d, .suche = suche});
  // Searches and waits until the search is over. The hits carry the text as it stands on the page,
  // which can differ from what was asked for.
  const auto finden = [&](const std::string& text) {
    suche->starten(text);
    t->ruhe();
    EXPECT_FALSE(suche->laeuft());
    std::vector<std::string> aus;
    for (const auto& f : suche->treffer()) aus.push_back(zuUtf8(f.text()));
    return aus;
  };
  using Texte = std::vector<std::string>;
  // Two spaces in the query match the line break on the page, and small letters match capitals.
  EXPECT_EQ(finden("lange  reise"), Texte{"lange\nReise"});
  // A word divided at the end of a line is found as a whole, and also by its first part with the
  // hyphen.
  EXPECT_EQ(finden("Donaudelta").size(), 1u);
  EXPECT_EQ(finden("Donau-").size(), 1u);
  EXPECT_EQ(finden("nirgends"), Texte{});
  EXPECT_TRUE(suche->andereAkzente().empty());
  // The accent makes it a different word, so there is no hit; the page that has it without the
  // accent is listed separately.
  EXPECT_EQ(finden("Dönaudelta"), Texte{});
  EXPECT_EQ(suche->andereAkzente(), std::set<int>{1});
  for (const int seite : {0, 2}) {  // a search begins on the page that is shown
    s.gehZuSeite(seite, SeitenLage::oben, 0);
    // The word begins at the foot of page index 1 and ends on the next. The hit holds the first
    // part, and the rest is kept under the index of the page where it stands.
    EXPECT_EQ(finden("Hausboot"), Texte{"Haus-"});
    // Must end the test when it fails, since the next line dereferences what find returns.
    ASSERT_TRUE(suche->geteilte().contains(2));
    EXPECT_EQ(suche->geteilte().find(2)->second.rest.text(), u"boot");
  }
  EXPECT_EQ(finden("Ada Lovelace"), Texte{"Ada"});  // in three lines of a table's cell
  // The hit itself is "Ada"; "Love-" and "lace" are two further parts under the same page, so the
  // container holds several entries for one key.
  EXPECT_EQ(suche->geteilte().count(3), 2u);
  // INT_MAX as the end stands for the rest of the page. Although the name is written down its
  // column, the selection reads row by row, with tabs between the columns.
  s.auswaehlen(3, 0, 3, INT_MAX);
  EXPECT_EQ(gewaehlt(), "Frau Ada\t0341 555\nLove-\tund Fax\nlace\tnie");
}

TEST_F(BetrachterTest, FolgtVerweisen) {
  const std::string verweise =
      "/Annots [<< /Type /Annot /Subtype /Link /Rect [70 690 200 712] /Border [0 0 0] "
      "/Dest [8 0 R /XYZ 0 500 0] >>] /MediaBox [0 0 612 792]";
  zeigen({.dokument = dokument({{zeile(72, 700, "zum Ende"), verweise}, {""}, {""}})});
  t->tippeBei(ort(0, 80, 700));
  EXPECT_EQ(s.aktuelleSeite(), 2);
  EXPECT_NEAR(ort(2, 0, 500).y, 0, 1);
  std::optional<PdfLink> gemeldet;
  s.gehZuSeite(0, SeitenLage::oben, 0);
  // With a receiver the viewer only reports the link; the view stays on the first page, and moving
  // is left to the receiver.
  aendern([&](BetrachterArt& a) { a.beiVerweis = [&](PdfLink l) { gemeldet = std::move(l); }; });
  t->tippeBei(ort(0, 80, 700));
  ASSERT_TRUE(gemeldet);
  EXPECT_EQ(gemeldet->dest->pageNumber, 3);
  EXPECT_EQ(s.aktuelleSeite(), 0);
}

// ---------------------------------------------------------------- layers

struct Probe : SeitenEbene {
  // Records which calls arrive, in their order. ziehen is left out of the record, because the
  // number of moves in a drag is not fixed; it only keeps the last point.
  std::string verlauf;
  bool nimmt = true;
  PdfPunkt letzter;
  void malen(cairo_t* c, const SeitenAnsicht& a) override {
    a.inPdf(c);
    // Multiplying lets what lies below show through: yellow on white stays yellow, and on mid grey
    // it becomes 0x808000.
    cairo_set_operator(c, CAIRO_OPERATOR_MULTIPLY);
    cairo_set_source_rgb(c, 1, 1, 0);
    cairo_rectangle(c, 100, 600, 200, 50);
    cairo_fill(c);
  }
  Kinder bauen(const SeitenAnsicht& a) override {
    // Only the second page gets a control. Its place is given in PDF points and turned into the
    // page's pixels, which takes in scale and rotation.
    if (a.index != 1) return {};
    const Rechteck r = a.zuBild(PdfRechteck{300, 460, 400, 500});
    return {Knopf({.text = "Feld", .bei = [this] { verlauf += "knopf "; }})
                .als("feld")
                .platz({.links = r.x, .oben = r.y, .breite = r.b, .hoehe = r.h})};
  }
  // Notes the point, then answers whether the layer wants this press. On false, the gesture goes
  // past the layer's drag and tap calls.
  bool druck(const SeitenZeiger& z) override { return letzter = z.punkt, nimmt; }
  void tipp(const SeitenZeiger& z) override { verlauf += "tipp" + std::to_string(z.klicks) + " "; }
  void ziehAnfang(const SeitenZeiger&) override { verlauf += "anfang "; }
  void ziehen(const SeitenZeiger& z) override { letzter = z.punkt; }
  void ziehEnde(const SeitenZeiger&) override { verlauf += "ende "; }
  void abbruch() override { verlauf += "abbruch "; }
  bool antippen(const SeitenZeiger&) override { return verlauf += "antippen ", true; }
  bool kontextmenue(const SeitenZeiger&) override { return verlauf += "menue ", true; }
};

TEST_F(BetrachterTest, EbenenMalenUndNehmenDenZeigerZuerst) {
  const auto ebene = std::make_shared<Probe>();
  // Reads the record and empties it in one step, so that each check sees only what came after the
  // one before.
  const auto verlauf = [&] { return std::exchange(ebene->verlauf, ""); };
  zeigen({.dokument = dokument({{"0.5 g 100 600 100 50 re f"}, {"", "/MediaBox [0 0 612 792] /Rotate 90"}}),
          .ebenen = {ebene}});
  const Bild b = bild();
  const auto farbe = [&](double x, double y) {
    const Punkt p = ort(0, x, y);
    return b.bei(int(p.x), int(p.y));
  };
  EXPECT_EQ(farbe(150, 620), 0x808000u) << "grey below, seen through";
  EXPECT_EQ(farbe(250, 620), 0xFFFF00u);

  t->zieheVon(ort(0, 200, 700), ort(0, 260, 650));
  EXPECT_EQ(verlauf(), "anfang ende ");
  EXPECT_NEAR(ebene->letzter.x, 260, 1);
  EXPECT_NEAR(ebene->letzter.y, 650, 1);
  t->tippeBei(ort(0, 200, 700));
  t->tippeBei(ort(0, 200, 700), 3);
  EXPECT_EQ(verlauf(), "tipp1 menue ");
  // The last argument keeps the button down. Escape ends the drag, and the later release must not
  // add an "ende".
  t->zieheVon(ort(0, 200, 700), ort(0, 260, 650), false);
  t->taste("Escape");
  t->loslassen();
  EXPECT_EQ(verlauf(), "anfang abbruch ");
  // Two fingers zoom, whatever the first had begun.
  const double skala = s.skala();
  // The first finger has begun a drag when the second comes down, which breaks it off. The
  // distance then grows from 60 to 120 pixels, and lifting the fingers reaches the layer no more.
  for (const auto& [phase, nr, x] :
       {std::tuple{0, 1, 300}, {1, 1, 340}, {0, 2, 400}, {1, 2, 460}, {2, 1, 340}, {2, 2, 460}})
    t->zeiger(phase, {.fenster = {double(x), 300}, .nr = nr, .taste = 1, .geraet = Geraet::finger});
  EXPECT_EQ(verlauf(), "anfang abbruch ");
  EXPECT_GT(s.skala(), skala);

  // A pen goes before the fingers of the hand that holds it.
  for (const auto& [phase, nr, x] : {std::tuple{0, 1, 300},
                                     {1, 1, 340},
                                     {0, 2, 400},
                                     {1, 2, 460},
                                     {1, 1, 350},
                                     {0, 3, 300},
                                     {2, 2, 460},
                                     {2, 1, 350}})
    t->zeiger(phase,
              {.fenster = {double(x), 300}, .nr = nr, .taste = 1, .geraet = nr == 2 ? Geraet::stift : Geraet::finger});
  // The finger's drag is broken off when the pen comes down, and the pen begins its own. The
  // finger that moves on and the third one that touches add nothing before the pen's end.
  EXPECT_EQ(verlauf(), "anfang abbruch anfang ende ");

  // Controls lie at their place on the page, also on a turned one, and take their presses themselves.
  s.gehZuSeite(1, SeitenLage::ganz, 0);
  t->ruhe();
  const Rechteck feld = t->ort("feld");
  // The page is turned by 90 degrees clockwise, so the lower left corner of the PDF rectangle is
  // the upper left one on the screen.
  const Punkt ecke = ort(1, 300, 460);
  EXPECT_NEAR(feld.x, ecke.x, 1);
  EXPECT_NEAR(feld.y, ecke.y, 1);
  t->tippe("feld");
  EXPECT_EQ(verlauf(), "knopf ");
  // When the layer declines the press, a tap on the page is still offered to it through antippen.
  ebene->nimmt = false;
  t->tippeBei(ort(1, 200, 200));
  EXPECT_EQ(verlauf(), "antippen ");
}

// ---------------------------------------------------------------- other documents and looks

TEST_F(BetrachterTest, EinAnderesDokumentLaesstAnsichtUndBilderStehen) {
  const auto d = dokument(gewoehnliche(6));
  const auto gleich = std::make_shared<int>();
  std::vector<std::shared_ptr<const void>> aussehen;
  // Each page gets an object of its own as its mark; only the identity counts, not the number in
  // it.
  for (int i = 0; i < 6; ++i) aussehen.push_back(std::make_shared<int>(i));
  zeigen({.dokument = d, .aussehen = aussehen});
  s.zoomen(1.7, {}, 0);
  s.gehZuSeite(3, SeitenLage::mitte, 0);
  bild();
  const Ansicht vorher = s.ansicht();
  // The second page goes: the view stays on the same page, which keeps its picture without being drawn.
  auto seiten = gewoehnliche(6);
  for (auto& seite : seiten) seite.inhalt += " 0 0 612 792 re f";  // would be black
  seiten.erase(seiten.begin() + 1);
  // Pages and marks lose the same entry, so the remaining pages keep the marks they had in the
  // first document.
  aussehen.erase(aussehen.begin() + 1);
  aendern([&](BetrachterArt& a) { a.dokument = dokument(seiten), a.aussehen = aussehen; });
  // One page less lies above: 792 points and the margin of 8, at scale 1.7, make 1360 pixels. The
  // view moves by just that much, and the reader sees no change.
  EXPECT_NEAR(s.ansicht().y, vorher.y + 800 * 1.7, 0.01);
  EXPECT_EQ(s.aktuelleSeite(), 2);
  // White proves that the old picture is still in use, since the new content would fill the page
  // with black.
  EXPECT_EQ(bild().bei(400, 300), 0xFFFFFFu);
  // Gone and back again, as a sleeping tab does: the same place.
  const Ansicht hier = s.ansicht();
  Schirm::jetzt->neuBauen([] { Schirm::jetzt->da = false; });
  t->ruhe();
  EXPECT_FALSE(s.bereit());
  Schirm::jetzt->neuBauen([] { Schirm::jetzt->da = true; });
  t->ruhe();
  // The viewer was gone from the tree in between; the place and scale come from what the control
  // has kept.
  EXPECT_NEAR(s.ansicht().y, hier.y, 0.01);
  EXPECT_EQ(s.skala(), hier.skala);
  aendern([](BetrachterArt& a) { a.dokument = nullptr; });
  EXPECT_FALSE(s.bereit());
}

TEST_F(BetrachterTest, NurDasAlteBildDerselbenSeiteStehtFuerIhrNeues) {
  const auto farbig = [](const std::string& farbe) { return dokument({{farbe + " rg 0 0 612 792 re f"}}); };
  const auto rot = farbig("1 0 0"), gruen = farbig("0 1 0"), blau = farbig("0 0 1");
  zeigen({.seiten = rot->pages(), .blaetter = {1}}, 500, 500);
  // Answers the colour in the middle directly after a change of page. It first waits for the old
  // picture to be sharp, then rebuilds without aendern, whose wait would give the new picture time
  // to arrive.
  const auto gleichNach = [&](const std::shared_ptr<PdfDocument>& d, int64_t blatt) {
    bild();
    Schirm::jetzt->neuBauen([&] { Schirm::jetzt->art.seiten = d->pages(), Schirm::jetzt->art.blaetter = {blatt}; });
    bildJetzt();
    cairo_surface_t* flaeche = cairo_image_surface_create(CAIRO_FORMAT_RGB24, 500, 500);
    cairo_t* c = cairo_create(flaeche);
    gtk_widget_draw(Fenster::widget(), c);  // before any new picture can arrive
    cairo_destroy(c);
    const std::string png = testing::TempDir() + "gleich.png";
    cairo_surface_write_to_png(flaeche, png.c_str());
    cairo_surface_destroy(flaeche);
    return Bild(png).bei(250, 250);
  };
  // Sheet 1 stays sheet 1, so its red picture stands in for the green one. Sheet 2 is another one,
  // and white paper is shown rather than a foreign page.
  EXPECT_EQ(gleichNach(gruen, 1), 0xFF0000u);
  EXPECT_EQ(gleichNach(blau, 2), 0xFFFFFFu);
  EXPECT_EQ(bild().bei(250, 250), 0x0000FFu);
}

TEST_F(BetrachterTest, EinNeuerStandBehaeltDieGroesseAuchAufBreitenSeiten) {
  const auto seiten = [](int drehung) {
    auto aus = gewoehnliche(3);
    // Turned, the last page is 792 points wide instead of 612. Reading it must not make the viewer
    // fit the scale anew to this page when the document is replaced or the viewer returns.
    aus[2].eintraege += " /Rotate " + std::to_string(drehung);
    return dokument(aus);
  };
  zeigen({.dokument = seiten(90)});
  const double passend = s.skala();
  s.gehZuSeite(2, SeitenLage::oben, 0);
  aendern([&](BetrachterArt& a) { a.dokument = seiten(90); });
  EXPECT_EQ(s.skala(), passend);
  Schirm::jetzt->neuBauen([] { Schirm::jetzt->da = false; });
  t->ruhe();
  Schirm::jetzt->neuBauen([] { Schirm::jetzt->da = true; });
  t->ruhe();
  EXPECT_EQ(s.skala(), passend);
}

TEST_F(BetrachterTest, AussehenDerSeiten) {
  const auto d = dokument({{"1 0 0 rg 0 0 612 792 re f 0 0 1 RG 40 w 0 400 m 612 400 l S"}});
  zeigen({.dokument = d}, 500, 500);
  s.gehZuSeite(0, SeitenLage::ganz, 0);
  const auto farbe = [&](double x, double y) {
    const Bild b = bild();
    const Punkt p = ort(0, x, y);
    return b.bei(int(p.x), int(p.y));
  };
  // The line is 40 points thick around y = 400 and covers 380 to 420. At 390 it is blue at first;
  // drawn as thin as can be, it leaves the red ground there.
  EXPECT_EQ(farbe(300, 390), 0x0000FFu);
  aendern([](BetrachterArt& a) { a.duenneLinien = true; });
  EXPECT_EQ(farbe(300, 390), 0xFF0000u);
  aendern([](BetrachterArt& a) { a.dunkel = true; });
  EXPECT_EQ(farbe(300, 700), 0xABABABu);  // 255 − 0.33 × 255
  aendern([](BetrachterArt& a) { a.drehung = 1; });
  // The quarter turn makes the upright page lie on its side, while the same PDF point keeps its
  // colour.
  EXPECT_GT(s.seitenAnsicht(0)->rechteck.b, s.seitenAnsicht(0)->rechteck.h);
  EXPECT_EQ(farbe(300, 700), 0xABABABu);
}

TEST_F(BetrachterTest, ZuSchwereSeitenSagenEsUndGehenOhneGrenze) {
  std::string viele = "1 0 0 rg 0 0 612 792 re f ";
  // Thousands of curves take longer than the limit set below allows. They stay in the lower part
  // of the page, so the point checked at the end shows the plain red ground.
  for (int i = 0; i < 8000; ++i) viele += "0 0 m 100 100 200 0 300 " + std::to_string(i % 100) + " c S ";
  const auto d = abwarten(PdfDocument::openData(testPdf({{"", "/MediaBox [0 0 612 792]"}, {viele}}), {}, true));
  Zeichner::rechnenHoechstens = 5;
  zeigen({.dokument = d}, 500, 500);
  s.gehZuSeite(1, SeitenLage::ganz, 0);
  EXPECT_TRUE(t->warteBis([this] { return t->da("unmalbar"); }));
  // Asking again draws this page without the limit, and the message goes away.
  t->tippe("seite_erneut");
  EXPECT_TRUE(t->warteBis([this] { return !t->da("unmalbar") && s.scharf(); }));
  const Punkt p = ort(1, 500, 700);
  EXPECT_EQ(bild().bei(int(p.x), int(p.y)), 0xFF0000u);
  // The limit is static and would otherwise stay at 5 for the tests that follow.
  Zeichner::rechnenHoechstens = 10'000;
}

TEST_F(BetrachterTest, SeitenDieNachUndNachGemessenWerden) {
  auto seiten = gewoehnliche(40);
  for (int i = 0; i < 20; ++i) seiten[i].eintraege = "/MediaBox [0 0 612 100]";
  zeigen({.dokument = abwarten(PdfDocument::openData(testPdf(seiten), {}, true)), .startSeite = 30});
  EXPECT_EQ(s.aktuelleSeite(), 30);
  // The upper margin, then 20 low pages of 100 + 8 and 20 ordinary ones of 792 + 8.
  EXPECT_EQ(s.dokumentRechteck().h, 8 + 20 * 108 + 20 * 800);
  // The first 20 pages are much lower than the rest. Once their true heights are known, the start
  // page must still be at the top.
  EXPECT_NEAR(s.seitenAnsicht(30)->rechteck.y, 0, 10);
}

TEST_F(BetrachterTest, GanzeSeitenBlaetternEinzeln) {
  zeigen({.dokument = dokument(gewoehnliche(9))}, 900, 700);
  s.gehZuSeite(0, SeitenLage::ganz, 0);
  t->ruhe();
  // Presses a key, lets the view settle and answers the current page, or -1 when there is none.
  const auto nach = [&](const char* taste) {
    t->taste(taste);
    t->ruhe();
    return s.aktuelleSeite().value_or(-1);
  };
  EXPECT_EQ(nach("BildAb"), 1);
  EXPECT_EQ(nach("BildAb"), 2);
  EXPECT_EQ(nach("Leer"), 3);
  EXPECT_EQ(nach("BildAuf"), 2);
  s.zoomen(2, {}, 0);
  t->ruhe();
  // Enlarged, the page no longer fits the window, and the plain keys would scroll within it. With
  // Ctrl they still turn whole pages.
  EXPECT_EQ(nach("Strg+BildAb"), 3);
  EXPECT_EQ(nach("Strg+BildAb"), 4);
}

// A4, A3, a plan, turned and cropped pages.
std::vector<Testseite> gemischte() {
  auto seiten = gewoehnliche(12);
  seiten[3].eintraege = "/MediaBox [0 0 842 1191]";
  seiten[5].eintraege = "/MediaBox [0 0 2400 1700]";
  seiten[7].eintraege = "/MediaBox [0 0 612 792] /Rotate 90";
  seiten[8].eintraege = "/MediaBox [0 0 612 792] /CropBox [80 150 480 610]";
  return seiten;
}

TEST_F(BetrachterTest, DerLeseortBleibt) {
  zeigen({.dokument = dokument(gemischte())}, 900, 700);
  const auto mit = [&](SeitenLayout layout, int drehung) {
    aendern([&](BetrachterArt& a) { a.layout = layout, a.drehung = drehung; });
  };
  // 0 leaves the scale that the viewer chose by itself, so this round must come before the zoom;
  // the other is 125 %.
  for (const double skala : {0.0, 1.25 * 4 / 3})
    for (int seite = 0; seite < 12; ++seite) {
      if (skala > 0) s.zoomen(skala, {}, 0);
      s.gehZuSeite(seite, SeitenLage::standard, 0);
      t->ruhe();
      const Ansicht vorher = s.ansicht();
      // Goes to each arrangement and back, and compares with the place before the first change.
      // Rounding may therefore not add up over the four round trips.
      for (const auto& [layout, drehung] : {std::pair{SeitenLayout::doppelt, 0},
                                            {SeitenLayout::doppeltDeckblatt, 0},
                                            {SeitenLayout::einzeln, 1},
                                            {SeitenLayout::doppelt, 3}}) {
        mit(layout, drehung);
        EXPECT_EQ(s.aktuelleSeite(), seite) << skala << " " << int(layout) << " " << drehung;
        EXPECT_TRUE(std::ranges::any_of(s.sichtbareSeiten(), [&](const auto& a) { return a.index == seite; })) << seite;
        mit(SeitenLayout::einzeln, 0);
        EXPECT_EQ(s.aktuelleSeite(), seite);
        EXPECT_NEAR(s.ansicht().y, vorher.y, 1) << seite << " " << int(layout) << " " << drehung;
        EXPECT_NEAR(s.ansicht().x, vorher.x, 1) << seite << " " << int(layout) << " " << drehung;
        EXPECT_NEAR(s.skala(), vorher.skala, 1e-6) << seite;
      }
    }
  s.gehZuSeite(4, SeitenLage::standard, 0);
  const Leseort ort = *s.leseort();
  const double y = s.ansicht().y;
  // The viewer now begins 30 pixels lower on the screen, so the pages must stand 30 pixels higher
  // within it to stay where the reader saw them.
  s.kern()->rand += 30;  // a bar has come above the pages
  s.gehZu(ort, 0);
  EXPECT_NEAR(s.ansicht().y, y - 30, 1) << "the same place on the screen";
}

// "Seitenbreite" on a wide screen is more than pages get by themselves, and beside another page more than half a row.
TEST_F(BetrachterTest, DieSeitenbreiteSchneidetNichtsAb) {
  zeigen({.dokument = dokument(gewoehnliche(4)), .layout = SeitenLayout::doppelt}, 1500, 700);
  // Both edges count: a scale that is too large would cut off the right one, a wrong position the
  // left.
  const auto ganzZuSehen = [&] {
    const Rechteck r = s.seitenAnsicht(0)->rechteck;
    return r.x >= 0 && r.x + r.b <= s.breite();
  };
  s.einpassen(Passung::breite, 0);
  t->ruhe();
  EXPECT_TRUE(ganzZuSehen());
  aendern([](BetrachterArt& a) { a.layout = SeitenLayout::einzeln; });
  EXPECT_TRUE(ganzZuSehen());
  // The fitting is a lasting state, not a single act: a narrower window must lead to a smaller
  // scale.
  Fenster::groesse(1200, 700);
  EXPECT_TRUE(t->warteBis([&] { return s.breite() == 1200; }));
  EXPECT_TRUE(ganzZuSehen());
}

TEST_F(BetrachterTest, WerEineSeiteWilltSiehtSie) {
  zeigen({.dokument = dokument(gemischte()), .layout = SeitenLayout::doppelt}, 900, 700);
  s.zoomen(1.25 * 4 / 3, {}, 0);
  const auto zuSehen = [&](int seite) {
    // The page has to begin in the left half of the window, and the rectangle is larger than any
    // page here, so that some part of it must be in view.
    return s.seitenAnsicht(seite)->rechteck.x < 450 && s.imBlick(seite, {0, 0, 5000, 5000});
  };
  // 8 and 9 stand in one row, as do 10 and 11, and 0 and 1. The page asked for becomes the current
  // one, even with its neighbour at the same height.
  for (const int seite : {8, 9, 10, 11, 0, 1}) {
    s.gehZuSeite(seite, SeitenLage::standard, 0);
    EXPECT_EQ(s.aktuelleSeite(), seite);
    EXPECT_TRUE(zuSehen(seite)) << seite;
  }
  s.rollen(0, 3000);
  EXPECT_NE(s.aktuelleSeite(), 1) << "it is out of sight";
  // The place that a link means, on turned pages and in the right column.
  aendern([](BetrachterArt& a) { a.layout = SeitenLayout::einzeln; });
  s.gehZuZiel({.pageNumber = 8, .command = PdfDestCommand::fitH, .params = {792}}, 0);
  EXPECT_EQ(s.aktuelleSeite(), 7);
  EXPECT_NEAR(s.seitenAnsicht(7)->rechteck.y, 0, 1);
  s.zoomen(3, {}, 0);
  // A zoom of 0 in a destination keeps the present scale. At 3 the page is 1836 pixels wide in a
  // window of 900, so the view also has to move sideways to bring x = 310 near the left edge.
  s.gehZuZiel({.pageNumber = 2, .command = PdfDestCommand::xyz, .params = {310, 700, 0}}, 0);
  EXPECT_LT(ort(1, 310, 700).x, 300);
  EXPECT_GE(ort(1, 310, 700).x, -1);
}

// Zooming leaves two pages beside each other in the middle, and the one that was asked for stays the current one.
TEST_F(BetrachterTest, ZoomenBehaeltSeitenpaarUndSeite) {
  zeigen({.dokument = dokument(gemischte()), .layout = SeitenLayout::doppelt}, 900, 700);
  s.gehZuSeite(5, SeitenLage::standard, 0);
  for (const int richtung : {-1, -1, 1, 1}) {
    s.zoomSchritt(richtung);
    t->ruhe();
    const Rechteck links = s.seitenAnsicht(4)->rechteck, rechts = s.seitenAnsicht(5)->rechteck;
    // A pair wider than the window cannot have equal space on both sides, so that step is passed
    // over.
    if (rechts.x + rechts.b - links.x > 900) continue;
    EXPECT_NEAR(links.x, 900 - rechts.x - rechts.b, 1);
    EXPECT_EQ(s.aktuelleSeite(), 5);
  }
}

TEST_F(BetrachterTest, KeineHalbeSeiteWirdUebersprungen) {
  zeigen({.dokument = dokument(gewoehnliche(5))}, 900, 700);
  s.gehZuSeite(1, SeitenLage::ganz, 0);
  s.rollen(0, 350);  // the lower half of the second, the upper half of the third page
  // Presses the key and demands that the page lies in the window of 700 pixels from top to bottom,
  // with one pixel for rounding.
  const auto ganz = [&](const char* taste, int seite) {
    t->taste(taste);
    t->ruhe();
    const Rechteck r = s.seitenAnsicht(seite)->rechteck;
    EXPECT_GE(r.y, -1) << taste << " " << seite;
    EXPECT_LE(r.y + r.h, 701) << taste << " " << seite;
  };
  // The first press completes the half page instead of leaping to the one after it; from there the
  // keys go on page by page.
  ganz("BildAb", 2);
  ganz("BildAb", 3);
  ganz("BildAb", 4);
  s.rollen(0, -350);
  // Scrolled back by half a window, the last page is completed again.
  ganz("BildAb", 4);
  s.gehZuSeite(0, SeitenLage::standard, 0);
  s.rollen(0, 100);
  ganz("BildAuf", 0);
}

TEST_F(BetrachterTest, LupeZeigtWasUnterDemZeigerLiegt) {
  zeigen({.dokument = dokument({{"1 0 0 rg 300 600 6 6 re f"}}), .lupe = true});
  const Punkt p = ort(0, 303, 603);
  // The place where the lens will show the square is not red beforehand, so the later red can come
  // only from the lens.
  EXPECT_NE(bild().bei(int(p.x), int(p.y) - 110), 0xFF0000u);
  t->schwebeBei(p);
  const Bild b = bild();
  // The middle of the lens is expected 110 pixels above the pointer, or at y = 90 where the
  // window's edge holds it back.
  const int mitte = int(std::max(0.0, p.y - 200)) + 90;
  EXPECT_EQ(b.bei(int(p.x), mitte), 0xFF0000u);
  // The pointer is on the middle of the square, which reaches 3 points to each side. Red at 6
  // points and white at 9 mean that the lens enlarges more than twice and less than three times.
  EXPECT_EQ(b.bei(int(p.x + 6 * s.skala()), mitte), 0xFF0000u) << "enlarged";
  EXPECT_EQ(b.bei(int(p.x + 9 * s.skala()), mitte), 0xFFFFFFu);
}

TEST_F(BetrachterTest, LaufbalkenZiehen) {
  zeigen({.dokument = dokument(gewoehnliche(20))});
  // The button stays down, since the label with the page number is shown only during the drag.
  t->ziehe("laufbalken", 0, 200, false);
  EXPECT_TRUE(t->da("laufbalken_seite"));
  EXPECT_EQ(t->text("laufbalken_seite"), tr("Seite {0} von {1}", {std::to_string(*s.aktuelleSeite() + 1), "20"}));
  EXPECT_GT(*s.aktuelleSeite(), 4);
  t->loslassen();
  EXPECT_FALSE(t->da("laufbalken_seite"));
  // Goes far beyond the end of the track; the view must stop exactly at the document's end.
  t->ziehe("laufbalken", 0, 2000);
  EXPECT_NEAR(s.sichtbar().y + s.sichtbar().h, s.dokumentRechteck().h, 0.01);
  EXPECT_FALSE(t->da("laufbalken_quer"));
  s.zoomen(4, {}, 0);
  t->ruhe();
  EXPECT_TRUE(t->da("laufbalken_quer"));
}

TEST_F(BetrachterTest, VieleGriffeDurcheinander) {
  // A single page, a long document, and extreme shapes: one page very wide and flat, one very
  // narrow and high.
  const std::vector dokumente{dokument(gewoehnliche(1)), dokument(gewoehnliche(30)),
                              dokument({{"", "/MediaBox [0 0 3000 100]"}, {"", "/MediaBox [0 0 20 9000]"}})};
  const auto ebene = std::make_shared<Probe>();
  zeigen({.dokument = dokumente[0], .ebenen = {ebene}});
  // The fixed seed repeats the same sequence, and the remainder is used because the results of the
  // standard distributions differ between libraries.
  std::mt19937 zufall(7);
  const auto wahl = [&](int n) { return int(zufall() % unsigned(n)); };
  for (int i = 0; i < 200; ++i) {
    switch (wahl(12)) {
      case 0:
        Schirm::jetzt->neuBauen([&] { Schirm::jetzt->art.dokument = dokumente[wahl(3)]; });
        break;
      case 1:
        Schirm::jetzt->neuBauen([&] { Schirm::jetzt->art.layout = SeitenLayout(wahl(3)); });
        break;
      case 2:
        Schirm::jetzt->neuBauen([&] { Schirm::jetzt->art.drehung = wahl(4); });
        break;
      case 3:
        Schirm::jetzt->neuBauen([&] { Schirm::jetzt->da = !Schirm::jetzt->da; });
        break;
      case 4:
        s.zoomSchritt(wahl(2) ? 1 : -1);
        break;
      case 5:
        // The number can lie beyond the pages of the document shown, and the viewer may be missing
        // altogether; such calls belong to the test.
        s.gehZuSeite(wahl(30), SeitenLage(wahl(4)));
        break;
      case 6:
        t->zieheVon({wahl(800) + 0.0, wahl(600) + 0.0}, {wahl(800) + 0.0, wahl(600) + 0.0});
        break;
      case 7:
        s.allesAuswaehlen();
        break;
      case 8:
        s.bilderVerwerfen();
        break;
      case 9:
        Schirm::jetzt->neuBauen([&] { Schirm::jetzt->art.lupe = wahl(2), Schirm::jetzt->art.dunkel = wahl(2); });
        break;
      case 10:
        ebene->nimmt = wahl(2);
        break;
      default:
        t->schwebeBei({wahl(800) + 0.0, wahl(600) + 0.0});
    }
    // Draws only now and then, so that several changes pile up before a picture is made.
    if (wahl(6) == 0) t->bild("/dev/null");
    if (!s.bereit()) continue;
    const Rechteck sicht = s.sichtbar(), ganz = s.dokumentRechteck();
    // The view never leaves the document at the top or bottom, unless it is higher than the whole
    // document. The step number in the message tells where the sequence went wrong.
    EXPECT_TRUE(sicht.y >= -0.01 || sicht.h > ganz.h) << i;
    EXPECT_TRUE(sicht.y + sicht.h <= ganz.h + 0.01 || sicht.h > ganz.h) << i;
  }
}

}  // namespace
}  // namespace ostrel
