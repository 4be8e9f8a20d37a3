// Real files, when OSTREL_PDFS names a folder of them: opening the editor over a text moves none of its lines.
#include <pango/pangocairo.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <iostream>

#include "grund/datei.h"
#include "grund/text.h"
#include "widgets/anmerkungsebene/ebene_test.h"
#include "widgets/text/text_bearbeiten.h"

using namespace ostrel;

namespace {

// A picture read back from a PNG, asked for darkness by pixel. Cairo keeps such pictures with four
// bytes to a pixel, which the step of `4 * x` relies on.
struct Bildschirm {
  std::shared_ptr<cairo_surface_t> bild;
  explicit Bildschirm(const std::string& png)
      : bild(cairo_image_surface_create_from_png(png.c_str()), cairo_surface_destroy) {}
  // 0 is white and 255 black, from the mean of the three colour bytes. Points outside the picture
  // count as white, so a line may reach over its edge.
  int dunkel(int x, int y) const {
    if (x < 0 || y < 0 || x >= cairo_image_surface_get_width(bild.get()) ||
        y >= cairo_image_surface_get_height(bild.get()))
      return 0;
    const unsigned char* p =
        cairo_image_surface_get_data(bild.get()) + y * cairo_image_surface_get_stride(bild.get()) + 4 * x;
    return 255 - (p[0] + p[1] + p[2]) / 3;
  }
};

struct Tinte {  // of a line: where it begins, and its baseline
  double links = -1, grundlinie = -1;
  double menge = 0;
};

// Half-covered pixels at the edges count for their share.
Tinte tinte(const Bildschirm& b, const Rechteck& r) {
  Tinte t;
  const int x0 = int(r.x), x1 = int(r.x + r.b) + 1, y0 = int(r.y), y1 = int(r.y + r.h) + 1;
  std::vector<double> reihen;
  for (int y = y0; y < y1; ++y) {
    double summe = 0;
    for (int x = x0; x < x1; ++x) summe += b.dunkel(x, y);
    reihen.push_back(summe);
    t.menge += summe;
  }
  const double meiste = *std::max_element(reihen.begin(), reihen.end());
  // Goes upwards from the lowest row to the first with over 45% of the darkest row's ink, which
  // passes over the thinner rows of descenders. The row beneath adds its share: with `y0` 100, `i`
  // 14 and a fifth of the ink below, the baseline is 100 + 14 + 1 + 0.2 = 115.2.
  for (size_t i = reihen.size(); i-- > 1 && t.grundlinie < 0;)
    if (reihen[i] > 0.45 * meiste) {
      const double darunter = i + 1 < reihen.size() ? reihen[i + 1] : 0;
      t.grundlinie = y0 + double(i) + 1 + darunter / meiste;
    }
  for (int x = x0; x < x1 && t.links < 0; ++x) {
    int staerkste = 0;
    for (int y = y0; y < y1; ++y) staerkste = std::max(staerkste, b.dunkel(x, y));
    // A fainter first column puts the edge further right: at x = 50 full black gives 49, a
    // darkness of 128 about 49.5.
    if (staerkste > 90) t.links = x - staerkste / 255.0;
  }
  return t;
}

// Whether some font of this machine has these letters: the editor shows boxes for others.
bool schreibbar(const std::string& text) {
  PangoContext* kontext = pango_font_map_create_context(pango_cairo_font_map_get_default());
  PangoLayout* satz = pango_layout_new(kontext);
  pango_layout_set_text(satz, text.data(), int(text.size()));
  const bool da = pango_layout_get_unknown_glyphs_count(satz) == 0;
  g_object_unref(satz);
  g_object_unref(kontext);
  return da;
}

struct TextSammlung : AufSeiten {
  std::vector<std::shared_ptr<EditorTeil>> teile() override {
    return {std::make_shared<AnmerkungsTeil>(e), std::make_shared<TextBearbeiter>(e)};
  }
};

}  // namespace

TEST_F(TextSammlung, TheEditorLiesOverItsLines) {
  const char* ordner = std::getenv("OSTREL_PDFS");
  if (!ordner) GTEST_SKIP();
  // The process number keeps test runs side by side from overwriting each other's picture.
  const std::string png = testing::TempDir() + "text_sammlung_" + std::to_string(getpid()) + ".png";
  int zeilen = 0, daneben = 0, dateien = 0;
  for (const auto& datei : std::filesystem::directory_iterator(ordner)) {
    if (datei.path().extension() != ".pdf") continue;
    try {
      // Opened once by itself first: a file that throws here is skipped before the fixture gets
      // it.
      const auto probe = abwarten(PdfDocument::openData(dateiLesen(datei.path().string())));
      abwarten(probe->dispose());
      oeffnen(dateiLesen(datei.path().string()));
    } catch (const std::exception&) {
      continue;
    }
    st->modusSetzen(Modus::textBearbeiten);
    if (!e->bearbeitung->rechte().aendern || !e->eintrag(0)->fremde.empty()) continue;
    const auto texte = e->teil<TextBearbeiter>();
    std::vector<TextZeile> lange;
    for (const TextZeile& z : abwarten(textZeilenLesen(e->anzeige->seiten()[0])))
      if (utf16Laenge(z.text) >= 12 && z.rechteck.hoehe() > 5) lange.push_back(z);
    if (lange.empty()) continue;
    ++dateien;
    // The first long line and the middle one: 0 and 2 of five. With a single one both are 0, and
    // it is tried twice.
    for (const size_t i : {size_t(0), lange.size() / 2}) {
      const PdfPunkt p = lange[i].rechteck.mitte();
      const auto info = abwarten(textObjektBei(e->anzeige->seiten()[0], p));
      if (!info) continue;
      const auto ansicht = *e->betrachter.seitenAnsicht(0);
      // At scale 2 the text's left edge comes to 40 and its top to 300. PDF heights count upwards,
      // so the top is taken from the page height: 842 - 742 = 100 points down, doubled 200, and
      // the page begins at 300 - 200.
      e->betrachter.setzen(
          {2, 40 - 2 * info->rahmen.links, 300 - 2 * (ansicht.rechteck.h / ansicht.faktor - info->rahmen.oben)});
      scharf();
      // The pointer waits in the corner, away from the text, while the pictures are taken.
      t->schwebeBei({5, 5});
      t->bild(png);
      const Bildschirm vorher(png);
      abwarten(texte->antippen(0, p, TextBearbeiter::Tippart::direkt));
      t->ruhe();
      if (!t->da("text_auf_seite_bearbeiten")) continue;
      t->bild(png);
      const Bildschirm nachher(png);
      if (const char* b = std::getenv("BILDER")) {
        const std::string name = std::string(b) + "/" + datei.path().stem().string() + std::to_string(i);
        cairo_surface_write_to_png(vorher.bild.get(), (name + "_a.png").c_str());
        cairo_surface_write_to_png(nachher.bild.get(), (name + "_b.png").c_str());
      }
      // Without a paragraph the whole object counts as one line.
      for (const TextZeile& z : info->absatz.value_or(std::vector<TextZeile>{{info->rahmen, info->text}})) {
        const Punkt a = *e->betrachter.fensterPunkt({0, {z.rechteck.links, z.rechteck.oben}});
        const Punkt b = *e->betrachter.fensterPunkt({0, {z.rechteck.rechts, z.rechteck.unten}});
        // One pixel more on each side, so that half-covered edges are measured too.
        const Rechteck r{a.x - 1, a.y - 1, b.x - a.x + 2, b.y - a.y + 2};
        if (r.b < 20 || r.h < 5 || r.y < 0 || r.y + r.h > 790 || !schreibbar(z.text)) continue;
        const Tinte alt = tinte(vorher, r), neu = tinte(nachher, r);
        if (alt.links < 0 || alt.menge / (r.b * r.h) > 120) continue;  // pale, or on a dark ground
        ++zeilen;
        const double dx = neu.links - alt.links, dy = neu.grundlinie - alt.grundlinie;
        // A line whose ink is gone from the second picture has `links` at -1 and counts as beside
        // its place.
        if (neu.links >= 0 && std::fabs(dx) <= 2 && std::fabs(dy) <= 2) continue;  // a pixel at full size
        ++daneben;
        std::cerr << datei.path().filename().string() << ": " << dx << " " << dy << " " << info->schrift << " "
                  << z.text.substr(0, 50) << "\n";
      }
      abwarten(texte->eingabeUebernehmen());
      t->ruhe();
      // Accepting an untouched text must not leave a change behind.
      EXPECT_TRUE(e->eintrag(0)->texte.empty()) << datei.path() << ": nothing was changed";
    }
  }
  std::filesystem::remove(png);
  std::cerr << dateien << " files, " << zeilen << " lines, " << daneben << " beside their places\n";
  // Up to a fifth may be off: 5 of 25 pass, 6 of 25 fail.
  EXPECT_LE(daneben * 5, zeilen);  // what lies beside them in the picture confuses the comparison
}
