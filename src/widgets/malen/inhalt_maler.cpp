/*
 * Runs the operators of a content stream one by one on a cairo context and so paints its paths and
 * signs into a given rectangle. `inhaltMalen` checks the sizes, sets clip and scale and hands each
 * parsed operator to a `Zeichner`, which tries it as graphics state, as path, as painting and last
 * as text; what none of them knows has no effect. Colours and font size lie on a stack of its own
 * beside the states that cairo saves, and both must grow and shrink together.
 */
#include "widgets/malen/inhalt_maler.h"

#include <cairo.h>
#include <fontconfig/fontconfig.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>
#include <vector>

#include "data/pdf_roh/datei/pdf_parser.h"
#include "grund/text.h"

namespace ostrel {
namespace {

struct Farbton {
  double r = 0, g = 0, b = 0;
};

// The number of operands picks the colour space: one is grey, three are RGB, four are CMYK. Any
// other count gives black. So 0 1 1 0 becomes (1, 0, 0), which is red.
Farbton farbton(const std::vector<double>& w) {
  if (w.size() == 1) return {w[0], w[0], w[0]};
  if (w.size() == 3) return {w[0], w[1], w[2]};
  if (w.size() != 4) return {};
  return {(1 - w[0]) * (1 - w[3]), (1 - w[1]) * (1 - w[3]), (1 - w[2]) * (1 - w[3])};
}

// The font that has them under the same codes; others have them where Unicode puts them.
constexpr const char* ZEICHENSCHRIFT = "D050000L";

// Asks fontconfig, since cairo silently takes another font for a family that is missing. The
// static keeps the first answer for the life of the process.
bool hatZeichenschrift() {
  static const bool da = [] {
    const std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)> gesucht(
        FcPatternBuild(nullptr, FC_FAMILY, FcTypeString, ZEICHENSCHRIFT, nullptr), FcPatternDestroy);
    const std::unique_ptr<FcFontSet, decltype(&FcFontSetDestroy)> gefunden(FcFontList(nullptr, gesucht.get(), nullptr),
                                                                           FcFontSetDestroy);
    return gefunden && gefunden->nfont > 0;
  }();
  return da;
}

// Most signs of ZapfDingbats stand in Unicode in the same order.
char32_t dingbat(unsigned char code) {
  // The codes listed here leave the common order, the others keep their distance from the blank:
  // '4' is 0x34 and becomes 0x2700 + 0x14 = 0x2714, the check mark. Codes outside the printable
  // ASCII range become blanks.
  switch (code) {
    case '%':
      return 0x260E;
    case '*':
      return 0x261B;
    case '+':
      return 0x261E;
    case 'H':
      return 0x2605;
    case 'l':
      return 0x25CF;
    case 'n':
      return 0x25A0;
    case 's':
      return 0x25B2;
    case 't':
      return 0x25BC;
    case 'u':
      return 0x25C6;
    case 'w':
      return 0x25D7;
    default:
      return code > ' ' && code < 0x7F ? 0x2700 + code - 0x20 : ' ';
  }
}

class Zeichner {
 public:
  explicit Zeichner(cairo_t* c) : _c(c) {
    // cairo_save does not cover the path, so one left over by earlier painting has to be dropped
    // by hand. The line width is 1 where a stream sets none; cairo itself would start with 2.
    cairo_new_path(c);
    cairo_set_line_width(c, 1);
    cairo_select_font_face(c, hatZeichenschrift() ? ZEICHENSCHRIFT : "sans", CAIRO_FONT_SLANT_NORMAL,
                           CAIRO_FONT_WEIGHT_NORMAL);
  }
  // Takes back each q that had no Q, so that the caller's cairo_restore meets its own cairo_save.
  // The first entry stays, as no cairo_save belongs to it.
  ~Zeichner() {
    while (_staende.size() > 1) zurueck();
    cairo_new_path(_c);
  }
  Zeichner(const Zeichner&) = delete;

  void befehl(const PdfBefehl& b) {
    // Names and arrays are left out, so the numbers move up: in "/ZaDb 10 Tf" the size is `w(0)`.
    _w.clear();
    for (const PdfWert& w : b.werte)
      if (w.istZahl()) _w.push_back(w.zahl(0));
    if (!zustand(b) && !pfad(b.name) && !malen(b.name)) text(b);
  }

 private:
  struct Stand {
    Farbton flaeche, strich;
    double schrift = 0;
  };

  // Foreign numbers: one that cairo cannot take would end all painting.
  double w(size_t i) const { return i < _w.size() ? std::clamp(_w[i], -1e5, 1e5) : 0; }
  // Works out the product with the current matrix before setting it, since a matrix that cannot be
  // inverted puts the context into an error state that does not go away. If the scaling of areas
  // is not between 1e-6 and 1e6, or is not a number, the old matrix stays and the result is false.
  bool transformiert(const cairo_matrix_t& m) {
    cairo_matrix_t vorher, jetzt;
    cairo_get_matrix(_c, &vorher);
    cairo_matrix_multiply(&jetzt, &m, &vorher);
    const double flaeche = std::fabs(jetzt.xx * jetzt.yy - jetzt.xy * jetzt.yx);
    if (!(flaeche > 1e-6 && flaeche < 1e6)) return false;
    cairo_set_matrix(_c, &jetzt);
    return true;
  }
  Stand& stand() { return _staende.back(); }
  void zurueck() {
    _staende.pop_back();
    cairo_restore(_c);
  }

  bool zustand(const PdfBefehl& b) {
    const std::string& n = b.name;
    if (n == "q") {
      cairo_save(_c);
      _staende.push_back(stand());
    } else if (n == "Q") {
      // A surplus Q is ignored; it would otherwise take back the state that `inhaltMalen` saved.
      if (_staende.size() > 1) zurueck();
    } else if (n == "cm") {
      transformiert({w(0), w(1), w(2), w(3), w(4), w(5)});
    } else if (n == "w") {
      cairo_set_line_width(_c, std::max(0.0, w(0)));
    } else if (n == "J") {
      // The numbers 0 to 2 of the file mean the same as cairo's values for caps, and below for
      // joins; the clamp keeps the cast within the enumeration.
      cairo_set_line_cap(_c, cairo_line_cap_t(std::clamp(int(w(0)), 0, 2)));
    } else if (n == "j") {
      cairo_set_line_join(_c, cairo_line_join_t(std::clamp(int(w(0)), 0, 2)));
    } else if (n == "d") {
      std::vector<double> muster;
      if (!b.werte.empty())
        for (const PdfWert& l : b.werte[0].liste()) muster.push_back(std::clamp(l.zahl(0), 0.0, 1e5));
      // Cairo treats a pattern of nothing but zeros as an error, so the count 0 is passed then,
      // which means a solid line. The phase is `w(0)` because the array before it is not a number.
      const bool sichtbar = std::ranges::any_of(muster, [](double l) { return l > 0; });
      cairo_set_dash(_c, muster.data(), sichtbar ? int(muster.size()) : 0, w(0));
    } else if (n == "g" || n == "rg" || n == "k" || n == "sc" || n == "scn") {
      stand().flaeche = farbton(_w);
    } else if (n == "G" || n == "RG" || n == "K" || n == "SC" || n == "SCN") {
      stand().strich = farbton(_w);
    } else {
      return false;
    }
    return true;
  }

  bool pfad(const std::string& n) {
    double x = w(0), y = w(1);
    if (n == "m") {
      cairo_move_to(_c, x, y);
    } else if (n == "l") {
      cairo_line_to(_c, x, y);
    } else if (n == "c") {
      cairo_curve_to(_c, x, y, w(2), w(3), w(4), w(5));
    } else if (n == "v") {
      // The current point serves as the first control point, so only two points come as operands.
      cairo_get_current_point(_c, &x, &y);
      cairo_curve_to(_c, x, y, w(0), w(1), w(2), w(3));
    } else if (n == "y") {
      cairo_curve_to(_c, x, y, w(2), w(3), w(2), w(3));
    } else if (n == "h") {
      cairo_close_path(_c);
    } else if (n == "re") {
      cairo_rectangle(_c, x, y, w(2), w(3));
    } else if (n == "W" || n == "W*") {
      // Only noted here: the clip takes effect after the next painting operator, which still
      // paints unclipped. `malen` carries it out and clears the flag.
      _schneiden = true;
    } else {
      return false;
    }
    return true;
  }

  bool malen(const std::string& n) {
    constexpr std::string_view flaechig = "f F f* B B* b b*", gestrichen = "S s B B* b b*";
    const auto in = [&](std::string_view liste) {
      // The blanks around both make whole words match, so that "B" is not found within "B*".
      return (" " + std::string(liste) + " ").find(" " + n + " ") != std::string::npos;
    };
    if (n != "n" && !in(flaechig) && !in(gestrichen)) return false;
    if (n[0] == 's' || n[0] == 'b') cairo_close_path(_c);
    cairo_set_fill_rule(_c, n.ends_with('*') ? CAIRO_FILL_RULE_EVEN_ODD : CAIRO_FILL_RULE_WINDING);
    if (in(flaechig)) {
      nehmen(stand().flaeche);
      // The path must outlive filling and stroking, because the same operator may need it for the
      // stroke and then for the clip. Filling comes first, so the line lies on top of the area.
      cairo_fill_preserve(_c);
    }
    if (in(gestrichen)) {
      nehmen(stand().strich);
      cairo_stroke_preserve(_c);
    }
    if (std::exchange(_schneiden, false)) cairo_clip_preserve(_c);
    cairo_new_path(_c);
    return true;
  }

  void text(const PdfBefehl& b) {
    const std::string& n = b.name;
    if (n == "BT") {
      cairo_matrix_init_identity(&_zeile);
    } else if (n == "Tf") {
      stand().schrift = w(0);
    } else if (n == "Td" || n == "TD") {
      // Moves within the line matrix, so its scale counts: after a `Tm` that doubles, "3 0 Td"
      // goes 6 units to the right.
      cairo_matrix_translate(&_zeile, w(0), w(1));
    } else if (n == "Tm") {
      _zeile = {w(0), w(1), w(2), w(3), w(4), w(5)};
    } else if (n == "Tj" || n == "TJ") {
      std::string zeichen;
      for (const PdfWert& wert : b.werte) {
        // `Tj` brings a string, `TJ` a list with strings in it; reading the operand and its parts
        // serves both.
        zeichen += wert.bytes();
        for (const PdfWert& teil : wert.liste()) zeichen += teil.bytes();
      }
      schreiben(zeichen);
    }
  }

  void schreiben(const std::string& codes) {
    std::string zeichen;
    for (const char c : codes) {
      const auto code = static_cast<unsigned char>(c);
      zeichen += zeichenUtf8(hatZeichenschrift() ? char32_t(code) : dingbat(code));
    }
    const double s = stand().schrift;
    // Refuses sizes near zero, which would give a font matrix that cannot be inverted, and huge
    // ones. Negative sizes pass, as only the magnitude counts.
    if (std::fabs(s) < 0.1 || std::fabs(s) > 1000) return;
    cairo_save(_c);
    if (transformiert(_zeile)) {
      // The y axis points upwards here while cairo expects glyphs with y downwards; without the
      // minus the signs would stand on their heads.
      const cairo_matrix_t groesse{s, 0, 0, -s, 0, 0};
      cairo_set_font_matrix(_c, &groesse);
      nehmen(stand().flaeche);
      cairo_move_to(_c, 0, 0);
      cairo_show_text(_c, zeichen.c_str());
    }
    cairo_new_path(_c);
    cairo_restore(_c);
  }

  void nehmen(const Farbton& f) { cairo_set_source_rgb(_c, f.r, f.g, f.b); }

  cairo_t* const _c;
  // One entry from the start, for what is set outside any q; `stand()` relies on the stack not
  // being empty.
  std::vector<Stand> _staende{1};
  std::vector<double> _w;  // the operands that are numbers
  cairo_matrix_t _zeile{1, 0, 0, 1, 0, 0};
  bool _schneiden = false;
};

}  // namespace

void inhaltMalen(cairo_t* c, const Rechteck& ort, const Schalterbild& bild) {
  const PdfRechteck& k = bild.kasten;
  // Written so that NaN fails too. The sizes are divisors and factors below, so zero or huge ones
  // must not get that far.
  const auto brauchbar = [](double laenge) { return laenge > 0.01 && laenge < 1e5; };
  if (bild.inhalt.empty() || !brauchbar(k.breite()) || !brauchbar(k.hoehe()) || std::hypot(k.links, k.unten) > 1e6 ||
      !brauchbar(ort.b) || !brauchbar(ort.h))
    return;
  cairo_save(c);
  cairo_rectangle(c, ort.x, ort.y, ort.b, ort.h);
  cairo_clip(c);
  // Puts the box's lower left corner at the rectangle's lower left and turns y upwards. With a box
  // of 10 by 10 and a rectangle of 40 by 40 at the origin, (0, 0) lands on (0, 40) and (10, 10) on
  // (40, 0).
  cairo_translate(c, ort.x, ort.y + ort.h);
  cairo_scale(c, ort.b / k.breite(), -ort.h / k.hoehe());
  cairo_translate(c, -k.links, -k.unten);
  {
    // The block ends the `Zeichner` before the cairo_restore below, so its open states are taken
    // back first.
    Zeichner zeichner(c);
    PdfParser inhalt(bild.inhalt);
    for (PdfBefehl b; inhalt.befehl(b);) zeichner.befehl(b);
  }
  cairo_restore(c);
}

}  // namespace ostrel
