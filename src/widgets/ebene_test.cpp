// The annotation layer in a real window: every kind drawn by pointer, and what the window shows against what another
// program makes of the saved file.
#include "widgets/ebene.h"

#include <cairo.h>
#include <gtest/gtest.h>

#include <cmath>
#include <fstream>

#include "data/plattform/einstellungen.h"
#include "engine/test_pdf.h"
#include "grund/zahl.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/treiber.h"
#include "widgets/anzeige_dokument.h"

using namespace ostrel;

namespace {

using Art = AnmerkungsArt;

// Plain, cropped, and cropped and turned pages with a few lines of text.
Bytes blaetter() {
  const std::string text = "BT /F1 14 Tf 120 560 Td 18 TL (Erste Zeile zum Markieren) Tj T* (Zweite Zeile) Tj ET";
  // The visible part is 510 - 60 = 450 wide and 690 - 80 = 610 high, as large as the first page,
  // but its corner is away from the origin. A forgotten offset or turn thus shows as a shift
  // against the saved file.
  const std::string beschnitt = "/MediaBox [-20 -30 700 900] /CropBox [60 80 510 690]";
  return testPdf({{text, "/MediaBox [0 0 450 610]"}, {text, beschnitt}, {text, beschnitt + " /Rotate 90"}});
}

struct Eingaben {
  EditorPtr editor;
};
class Blattwerk : public ZustandMit<Eingaben> {
  Knoten bauen() override {
    const EditorPtr& e = ein().editor;
    BetrachterArt b{.steuerung = e->betrachter, .seiten = e->anzeige->seiten(), .aussehen = e->anzeige->aussehen()};
    for (const auto& t : e->teile())
      for (const auto& ebene : t->ebenen()) b.ebenen.push_back(ebene);
    return Betrachter(std::move(b)).als("betrachter").voll();
  }
};

struct AnmerkungenAufSeiten : testing::Test {
  EditorPtr e;
  std::optional<Treiber> t;
  std::shared_ptr<AnmerkungsSteuerung> st;
  int seite = 0;

  void SetUp() override {
    // Language and author are fixed, so that the result does not depend on the settings of whoever
    // runs the test.
    Sprache::einstellen("de");
    Einstellungen::instanz().autor = "Ada";
    oeffnen(blaetter());
  }
  // The driver goes first, as its window shows the old editor, and only then does that editor end.
  // The new one must have begun before its controller is fetched and its window is built.
  void oeffnen(const Bytes& pdf) {
    t.reset();
    if (e) e->enden();
    e = std::make_shared<EditorKontext>(abwarten(PdfBearbeitung::oeffnen(pdf, "blaetter.pdf")), nullptr);
    e->beginnen({std::make_shared<AnmerkungsTeil>(e)}, [] { allesNeuBauen(); });
    st = e->teil<AnmerkungsTeil>()->steuerung;
    t.emplace([this] { return teil<Blattwerk>({e}); }, 900, 800);
    t->ruhe();
    zeigen(0);
  }
  void TearDown() override {
    t.reset();
    e->enden();
    e.reset();
  }
  void zeigen(int index) {
    // Set first, because da and ort speak of this page. Waiting until it is sharp matters too:
    // positions and pictures taken earlier would belong to a view that still changes.
    seite = index;
    e->betrachter.gehZuSeite(index, SeitenLage::ganz, 0);
    t->warteBis([&] { return e->betrachter.scharf(); });
    t->ruhe();
  }
  const std::vector<AnmerkungPtr>& da() const { return e->eintrag(seite)->anmerkungen; }
  Punkt ort(PdfPunkt p) const { return *e->betrachter.fensterPunkt({seite, {p.x, p.y}}); }
  void ziehe(PdfPunkt a, PdfPunkt b, unsigned mods = 0) { t->zieheVon(ort(a), ort(b), true, mods); }
  void tippe(PdfPunkt p, unsigned mods = 0) { t->tippeBei(ort(p), 1, mods); }
  void zeichne(Art art, PdfPunkt a, PdfPunkt b, unsigned mods = 0) {
    st->waehlen(art);
    ziehe(a, b, mods);
  }
};

struct Bildflaeche {
  explicit Bildflaeche(const std::string& png)
      : s(cairo_image_surface_create_from_png(png.c_str()), cairo_surface_destroy) {}
  std::shared_ptr<cairo_surface_t> s;
  int breite() const { return cairo_image_surface_get_width(s.get()); }
  int hoehe() const { return cairo_image_surface_get_height(s.get()); }
  // The mean of a pixel's first three bytes, so their order does not matter: 30, 60 and 90 give
  // 60. Rows are stride bytes apart, which can be more than four times the width.
  int grau(int x, int y) const {
    const auto* p = cairo_image_surface_get_data(s.get()) + static_cast<ptrdiff_t>(y) * cairo_image_surface_get_stride(s.get()) + 4 * x;
    return (p[0] + p[1] + p[2]) / 3;
  }
};

}  // namespace

// Puts the same annotations on each page, takes a picture of the window, saves, has pdftoppm paint
// the saved page at the same scale, and compares the two pixel by pixel.
TEST_F(AnmerkungenAufSeiten, DrawnByPointerLooksLikeTheSavedFile) {
  const std::string ordner = testing::TempDir() + "ebene_" + std::to_string(getpid());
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
    st->bereichUmschalten();
    ziehe({230, 430}, {330, 400});
    st->stempelBereit("ENTWURF\n12.03.2026", 0xFF1565C0);
    tippe({100, 330});
    st->unterschriftBereit({.striche = {{{0, 0}, {0.5, 1}, {1, 0}}}, .verhaeltnis = 3});
    tippe({300, 330});
    st->anhangBereit("a.txt", Bytes(std::string("x")));
    tippe({40, 250});
    // Eight drawn shapes, a highlight, a stamp, a signature and an attachment make twelve. One
    // that failed to appear is noticed here, before pictures are compared.
    EXPECT_EQ(da().size(), 12u) << "page " << index;
    // Previews and marks below the pointer exist in the window only. The tool is put down and the
    // pointer moved away, so that they do not count as differences.
    st->modusSetzen(Modus::hand);
    t->schwebeBei({5, 5});
    t->ruhe();
    const auto s = *e->betrachter.seitenAnsicht(index);
    const std::string fenster = ordner + "_fenster" + std::to_string(index) + ".png";
    t->bild(fenster);

    const Bytes pdf = abwarten(e->bearbeitung->speichern());
    std::ofstream(ordner + ".pdf", std::ios::binary) << pdf.text();
    const std::string datei = ordner + "_datei" + std::to_string(index);
    // A point is 1/72 inch, so 72 times the zoom factor gives one pixel for each pixel of the
    // window: a factor of 1.25 asks for 90 dpi. pdftoppm counts pages from 1, and with -singlefile
    // it adds no page number to the name, which is read back below.
    const std::string befehl = "pdftoppm -png -singlefile -f " + std::to_string(index + 1) + " -cropbox -r " +
                               zahlText(72 * s.faktor) + " " + ordner + ".pdf " + datei;
    ASSERT_EQ(std::system(befehl.c_str()), 0);
    const Bildflaeche a(fenster), b(datei + ".png");
    // An image that cairo could not read has width 0 and ends the test here, before its pixels are
    // asked for.
    ASSERT_GT(b.breite(), 100);
    long verschieden = 0, gemalt = 0;
    for (int y = 2; y < b.hoehe() - 2; ++y)
      for (int x = 2; x < b.breite() - 2; ++x) {
        const int fx = static_cast<int>(std::lround(s.rechteck.x)) + x, fy = static_cast<int>(std::lround(s.rechteck.y)) + y;
        gemalt += b.grau(x, y) < 200;
        int naechster = 255;  // edges may lie a pixel aside
        // Takes the best match among nine neighbours. With 40 in the file and 120 as the closest
        // in the window, the difference of 80 still passes; 140 would make it 100 and count.
        for (int i = -1; i <= 1; ++i)
          for (int j = -1; j <= 1; ++j) naechster = std::min(naechster, std::abs(a.grau(fx + i, fy + j) - b.grau(x, y)));
        verschieden += naechster > 90;
      }
    // Two blank pictures would agree perfectly, so enough must have been painted. The limit below
    // is a twentieth of the painted pixels, not of the page, whose white would hide a missing
    // shape: of 30,000 painted, fewer than 1,500 may differ.
    EXPECT_GT(gemalt, 2000);
    EXPECT_LT(verschieden, gemalt / 20) << fenster << " " << datei;
  }
}
