/*
 * Paints annotations, lines of text, selection frames and handles on a cairo canvas.
 * anmerkungMalen() switches to page space, where a painter chosen by the kind of annotation draws,
 * and returns to screen space for the marks of a draft. Text ends in zeileMalen(), which takes its
 * layouts from the store in gesetzt(); pictures come from BildSpeicher and may be missing at
 * first. griffe() decides which handles exist and where, and griffeMalen() paints that list in its
 * order. The text context and the store of lines are static and have no lock, so painting belongs
 * on one thread.
 */
#include "widgets/malen/anmerkungs_maler.h"

#include <pango/pangocairo.h>

#include <algorithm>
#include <cmath>
#include <list>
#include <numbers>
#include <unordered_map>

#include "data/modell/anmerkungen/anmerkung_anordnen.h"
#include "data/modell/anmerkungen/anmerkung_satz.h"
#include "data/modell/anmerkungen/notiz_symbole.h"
#include "data/modell/anmerkungen/treffer.h"
#include "data/modell/text/text_aenderung.h"
#include "data/pdfium/erscheinungsbild.h"
#include "grund/ligaturen.h"
#include "grund/text.h"
#include "grund/zahl.h"
#include "oberflaeche/thema.h"

namespace ostrel {
namespace {

constexpr double VOLL = 2 * std::numbers::pi;

struct Sicherung {  // restores the state of the canvas at its end
  explicit Sicherung(cairo_t* c) : c(c) { cairo_save(c); }
  // A copy would restore the canvas a second time for a single save.
  Sicherung(const Sicherung&) = delete;
  ~Sicherung() { cairo_restore(c); }
  cairo_t* c;
};

// Replaces the alpha in the top byte: 0.18 becomes round(45.9) = 46. `alpha` must lie within 0 and
// 1, or the shifted value no longer fits that byte.
Farbe mitAlpha(Farbe farbe, double alpha) { return (farbe & 0xFFFFFF) | Farbe(std::lround(alpha * 255)) << 24; }

// ---------------------------------------------------------------- text

constexpr double SATZ = 64;  // laid out at this size, then scaled: the same at every zoom

struct GesetzteZeile {
  std::shared_ptr<PangoLayout> layout;
  double breite = 0;     // at font size 1, as the saved file has it
  double streckung = 1;  // the screen's font may run wider
};

// Made once and kept for the whole run. Hinting and rounded glyph positions are off, because a
// layout made at one size is scaled to others and widths must grow in proportion.
PangoContext* textKontext() {
  static PangoContext* const kontext = [] {
    PangoContext* neu = pango_font_map_create_context(pango_cairo_font_map_get_default());
    cairo_font_options_t* optionen = cairo_font_options_create();
    cairo_font_options_set_hint_style(optionen, CAIRO_HINT_STYLE_NONE);
    cairo_font_options_set_hint_metrics(optionen, CAIRO_HINT_METRICS_OFF);
    cairo_font_options_set_antialias(optionen, CAIRO_ANTIALIAS_GRAY);
    pango_cairo_context_set_font_options(neu, optionen);
    cairo_font_options_destroy(optionen);
    pango_context_set_round_glyph_positions(neu, false);
    return neu;
  }();
  return kontext;
}

std::shared_ptr<PangoLayout> layoutNeu(const std::string& text, const TextFormat& format) {
  std::shared_ptr<PangoLayout> layout(pango_layout_new(textKontext()), g_object_unref);
  PangoFontDescription* schrift = pango_font_description_from_string(schriftBeschreibung(format, SATZ).c_str());
  pango_layout_set_font_description(layout.get(), schrift);
  pango_font_description_free(schrift);
  pango_layout_set_single_paragraph_mode(layout.get(), true);
  pango_layout_set_text(layout.get(), text.data(), int(text.size()));
  ohneLigaturen(layout.get());
  return layout;
}

// Lines are painted again with every scroll: the last ones stay laid out.
const GesetzteZeile& gesetzt(const std::string& text, const TextFormat& format) {
  constexpr size_t MERKEN = 4000;
  static std::unordered_map<std::string, GesetzteZeile> zeilen;
  // The first character packs font, bold and italic: font 1 in bold gives '0' + 4 + 2 = '6'.
  // Another property of the format that changes the layout would have to join the key, or lines
  // would share a wrong one.
  std::string schluessel = {char('0' + int(format.schrift) * 4 + format.fett * 2 + format.kursiv)};
  schluessel += text;
  const auto da = zeilen.find(schluessel);
  if (da != zeilen.end()) return da->second;
  // This ends the life of references handed out before, so a caller must be done with one line
  // before it asks for the next.
  if (zeilen.size() >= MERKEN) zeilen.clear();
  GesetzteZeile z{layoutNeu(text, format)};
  PangoRectangle ort;
  pango_layout_get_extents(z.layout.get(), nullptr, &ort);
  z.breite = ort.width / (SATZ * PANGO_SCALE);
  if (winAnsiReicht(text) && z.breite > 0) {
    const double datei = format.textBreite(text);
    if (datei > 0) {
      // If the file has 10 where the screen's font runs 12.5, the glyphs are squeezed to 0.8. The
      // limits hold for the stretch alone; `breite` takes the file's width in any case, so
      // positions still follow the file.
      z.streckung = std::clamp(datei / z.breite, 0.5, 2.0);
      z.breite = datei;
    }
  }
  return zeilen.emplace(std::move(schluessel), std::move(z)).first->second;
}

// In page space.
void zeileMalen(cairo_t* c, const SatzZeile& z) {
  if (z.text.empty()) return;
  const GesetzteZeile& satz = gesetzt(z.gemalt(), z.format);
  const double breite = satz.breite * z.groesse;
  const auto lage = z.lage(breite);
  nehmen(c, z.farbe);
  {
    const Sicherung s(c);
    cairo_matrix_t m;
    // The axes of the line become the canvas axes, with the origin at the start of the baseline.
    // Pango's y runs downwards, so `achsen.y` has to point from the baseline to below the text.
    cairo_matrix_init(&m, z.achsen.x.x, z.achsen.x.y, z.achsen.y.x, z.achsen.y.y, lage.anfang.x, lage.anfang.y);
    cairo_transform(c, &m);
    // Stretch and narrowing act along the line alone, the height follows the font size: at size 12
    // it is 12 / 64 = 0.1875.
    cairo_scale(c, satz.streckung * lage.enger * z.groesse / SATZ, z.groesse / SATZ);
    cairo_move_to(c, 0, 0);
    pango_cairo_show_layout_line(c, pango_layout_get_line_readonly(satz.layout.get(), 0));
  }
  // The canvas is back in the caller's space here, because striche() gives its points there and
  // the width must not be scaled with the glyphs. A stroke needs two points.
  cairo_set_line_width(c, z.strichBreite());
  cairo_set_line_cap(c, CAIRO_LINE_CAP_BUTT);
  for (const Linienzug& strich : z.striche(breite)) {
    cairo_move_to(c, strich[0].x, strich[0].y);
    cairo_line_to(c, strich[1].x, strich[1].y);
    cairo_stroke(c);
  }
}

// ---------------------------------------------------------------- shapes, in page space

// Draws what the appearance in the file says.
class Stift {
 public:
  Stift(cairo_t* c, double alpha, double duennste) : _c(c), _alpha(alpha), _duennste(duennste) {
    // Holds for appearances that paint without setting a width themselves.
    cairo_set_line_width(c, duennste);
  }

  // Takes PDF operators with their operands, told apart by the first letter; the caller must pass
  // as many numbers as the operator needs. Colours are merely stored on "rg" and "RG": PDF keeps
  // one for filling and one for lines, while cairo has a single source, so it is set right before
  // painting.
  void operator()(std::string_view befehl, std::span<const double> w) {
    switch (befehl[0]) {
      case 'm':
        return cairo_move_to(_c, w[0], w[1]);
      case 'l':
        return cairo_line_to(_c, w[0], w[1]);
      case 'c':
        return cairo_curve_to(_c, w[0], w[1], w[2], w[3], w[4], w[5]);
      case 'h':
        return cairo_close_path(_c);
      case 'w':
        // A line of width 0 or one thinner than a screen pixel would otherwise fade or vanish when
        // zoomed out.
        return cairo_set_line_width(_c, std::max(w[0], _duennste));
      case 'J':
        // The cast works because PDF and cairo number the caps alike: 0 butt, 1 round, 2 square.
        // The same goes for the joins below: miter, round, bevel.
        return cairo_set_line_cap(_c, static_cast<cairo_line_cap_t>(w[0]));
      case 'j':
        return cairo_set_line_join(_c, static_cast<cairo_line_join_t>(w[0]));
      case 'd':
        // An empty list switches back to a solid line.
        return cairo_set_dash(_c, w.data(), int(w.size()), 0);
      case 'r':
        if (befehl == "re") return cairo_rectangle(_c, w[0], w[1], w[2], w[3]);
        return void(_flaeche = {w[0], w[1], w[2]});
      case 'R':
        return void(_linie = {w[0], w[1], w[2]});
      case 'S':
        return nehmen(_linie), cairo_stroke(_c);
      case 'f':
        return nehmen(_flaeche), cairo_fill(_c);
      case 'B':
        // The fill keeps the path for the line, which comes second so that its inner half is not
        // covered.
        return nehmen(_flaeche), cairo_fill_preserve(_c), nehmen(_linie), cairo_stroke(_c);
      default:
        return;  // "gs": opacity and blend mode are set already
    }
  }

 private:
  using Rgb = std::array<double, 3>;
  void nehmen(const Rgb& f) { cairo_set_source_rgba(_c, f[0], f[1], f[2], _alpha); }

  cairo_t* _c;
  double _alpha, _duennste;
  Rgb _linie{}, _flaeche{};
};

// Adds to the current path: without a current point the first cairo_line_to acts as a move,
// otherwise it would connect to what came before.
void zug(cairo_t* c, const Linienzug& punkte) {
  for (const PdfPunkt& p : punkte) cairo_line_to(c, p.x, p.y);
  // A single point is repeated, since a segment of length zero with round caps shows as a dot.
  if (punkte.size() == 1) cairo_line_to(c, punkte[0].x, punkte[0].y);
}

void striche(cairo_t* c, const std::vector<Linienzug>& linien) {
  for (const Linienzug& l : linien) {
    // Separates the lines, which would otherwise be connected end to start. One stroke for them
    // together keeps crossings of translucent lines from getting darker.
    cairo_new_sub_path(c);
    zug(c, l);
  }
  cairo_stroke(c);
}

void strichmuster(cairo_t* c, const Anmerkung& a) {
  // Patterns with fewer than two numbers leave the line solid.
  if (const auto muster = a.musterZumZeichnen(); a.musterfaehig() && muster.size() > 1)
    cairo_set_dash(c, muster.data(), int(muster.size()), 0);
}

void endenMalen(cairo_t* c, const std::vector<Figur>& formen, Farbe linie, Farbe flaeche) {
  cairo_set_line_join(c, CAIRO_LINE_JOIN_MITER);
  for (const Figur& f : formen) {
    cairo_new_path(c);
    zug(c, f.punkte);
    // Open figures get their line alone; closed ones are filled first. The line width is the one
    // the caller has set.
    if (f.geschlossen) {
      cairo_close_path(c);
      nehmen(c, flaeche);
      cairo_fill_preserve(c);
    }
    nehmen(c, linie);
    cairo_stroke(c);
  }
}

void kreis(cairo_t* c, PdfPunkt p, double r) {
  cairo_new_path(c);
  cairo_arc(c, p.x, p.y, r, 0, VOLL);
}

void messungMalen(cairo_t* c, const Anmerkung& a, double duennste) {
  // While a distance is being drawn it may have just one point, which is not enough for a line.
  if (a.art == AnmerkungsArt::messung && a.punkte.size() < 2) return;
  const double breite = std::max(a.breite, duennste);
  const MessBeschriftung lage = a.messLage();
  // Two points enclose nothing, so the tint starts with the third.
  if (a.art == AnmerkungsArt::flaeche && a.punkte.size() > 2) {
    zug(c, a.punkte);
    cairo_close_path(c);
    nehmen(c, mitAlpha(a.farbe, 0.18));
    cairo_fill(c);
  }
  nehmen(c, a.farbe);
  cairo_set_line_width(c, breite);
  cairo_set_line_cap(c, CAIRO_LINE_CAP_ROUND);
  cairo_set_line_join(c, CAIRO_LINE_JOIN_ROUND);
  std::vector<Linienzug> linien = a.art == AnmerkungsArt::messung ? a.messStreckeTeile(lage) : a.messLinien();
  if (a.art == AnmerkungsArt::messung)
    for (Linienzug& l : a.messEnden()) linien.push_back(std::move(l));
  if (Linienzug bogen = a.winkelBogen(); !bogen.empty()) linien.push_back(std::move(bogen));
  // The leader belongs to the label and is left out when there is no text to lead to.
  if (lage.bezugslinie.size() > 1 && !a.messText().empty()) linien.push_back(lage.bezugslinie);
  striche(c, linien);
  // The filling takes its colour from flaechenFarbe() but its opacity from the line, so that ends
  // fade together with the rest.
  endenMalen(c, a.linienendenFormen(), a.farbe, (a.flaechenFarbe() & 0xFFFFFF) | (a.farbe & 0xFF000000));
  if (a.art == AnmerkungsArt::zaehlen) {
    const double r = a.markenRadius();
    for (const PdfPunkt& p : a.punkte) {
      kreis(c, p, r);
      nehmen(c, a.farbe);
      cairo_fill_preserve(c);
      nehmen(c, 0xFFFFFFFF);
      // The white ring grows with the marker: radius 6 gives 1, and below radius 3 it stays at
      // 0.5.
      cairo_set_line_width(c, std::max(0.5, r / 6));
      cairo_stroke(c);
    }
  }
  // Just the ground for the label is painted here; inhaltMalen() sets the text on it afterwards.
  if (a.messText().empty()) return;
  const auto ecken = lage.ecken();
  zug(c, {ecken.begin(), ecken.end()});
  cairo_close_path(c);
  nehmen(c, 0xCCFFFFFF);  // readable over the drawing
  cairo_fill(c);
}

void kastenMalen(cairo_t* c, const Anmerkung& a, double duennste) {
  const Farbe farbe = gedeckt(a, a.farbe);
  cairo_set_line_width(c, std::max(a.breite, duennste));
  cairo_set_line_cap(c, CAIRO_LINE_CAP_BUTT);
  cairo_set_line_join(c, CAIRO_LINE_JOIN_ROUND);
  nehmen(c, farbe);
  // The arrow comes before strichmuster(), so it stays solid when the border is dashed, and before
  // the box, whose filling covers what lies beneath it.
  striche(c, a.legendenPfeil());
  for (const Figur& f : a.legendenSpitze()) {
    if (!f.geschlossen || f.punkte.size() < 3) continue;
    zug(c, f.punkte);
    cairo_close_path(c);
    cairo_fill_preserve(c);
    cairo_stroke(c);
  }
  strichmuster(c, a);
  if (const std::vector<Bogen> boegen = a.randBoegen(); !boegen.empty()) {
    // Point 0 of the first arc starts the outline; from then on an arc adds its two control points
    // and its end.
    cairo_move_to(c, boegen[0][0].x, boegen[0][0].y);
    for (const Bogen& b : boegen) cairo_curve_to(c, b[1].x, b[1].y, b[2].x, b[2].y, b[3].x, b[3].y);
    cairo_close_path(c);
  } else {
    cairo_set_line_join(c, CAIRO_LINE_JOIN_MITER);
    const PdfRechteck r = a.kastenRechteck();
    cairo_rectangle(c, r.links, r.unten, r.breite(), r.hoehe());
  }
  // A box without a filling is painted white, not left clear. Both cases take the opacity of the
  // border.
  nehmen(c, ((a.gefuellt ? a.flaechenFarbe() : 0xFFFFFF) & 0xFFFFFF) | (farbe & 0xFF000000));
  cairo_fill_preserve(c);
  nehmen(c, farbe);
  cairo_stroke(c);
}

void stempelRahmenMalen(cairo_t* c, const Anmerkung& a) {
  const PdfRechteck r = a.rahmen();
  // `drehung` counts quarter turns: with an odd number the stamp lies on its side and its height
  // is the width of the frame. Height 50 gives a border of 3 and corners of 7.5.
  const double h = a.drehung & 1 ? r.breite() : r.hoehe(), dicke = std::max(1.0, 0.06 * h);
  // Half the border is taken off on each side, so that its outer edge meets the frame instead of
  // crossing it.
  const PdfRechteck innen = r.erweitert(-dicke / 2);
  abgerundet(c, innen.links, innen.unten, innen.breite(), innen.hoehe(), 0.15 * h);
  nehmen(c, gedeckt(a, a.farbe));
  cairo_set_line_width(c, dicke);
  cairo_stroke(c);
}

void bildMalen(cairo_t* c, const Anmerkung& a) {
  if (!a.bild || a.bild->breite <= 0 || a.bild->hoehe <= 0 || a.punkte.empty()) return;
  // `q` is the corner of the content, `u` and `v` are its edges from there, so turned pictures
  // need no special case.
  const PdfPunkt q = a.inhaltPunkt(0, 0), u = a.inhaltPunkt(1, 0) - q, v = a.inhaltPunkt(0, 1) - q;
  double bx = laenge(u), by = 0, hx = laenge(v), hy = 0;
  // Gives the lengths in device pixels, zoom included, from which BildSpeicher chooses its
  // reduction.
  cairo_user_to_device_distance(c, &bx, &by);
  cairo_user_to_device_distance(c, &hx, &hy);
  const auto bild = BildSpeicher::instanz().bild(a.bild, std::hypot(bx, by), std::hypot(hx, hy));
  cairo_matrix_t m;
  // From here on the picture is the unit square. The matrix and the clip are not undone here, so
  // the caller has to save the canvas around this call.
  cairo_matrix_init(&m, u.x, u.y, v.x, v.y, q.x, q.y);
  cairo_transform(c, &m);
  // Nothing is decoded yet: a pale grey area holds the place until a later painting finds the
  // picture.
  if (!bild) {
    cairo_rectangle(c, 0, 0, 1, 1);
    nehmen(c, 0x22000000);
    cairo_fill(c);
    return;
  }
  const int b = cairo_image_surface_get_width(bild.get()), h = cairo_image_surface_get_height(bild.get());
  // The clip is needed because padding repeats the edge pixels without end, and painting would
  // spread them over the page.
  cairo_rectangle(c, 0, 0, 1, 1);
  cairo_clip(c);
  // Uses the size of the decoded surface, which may be smaller than the original picture.
  cairo_scale(c, 1.0 / b, 1.0 / h);
  cairo_set_source_surface(c, bild.get(), 0, 0);
  cairo_pattern_set_extend(cairo_get_source(c), CAIRO_EXTEND_PAD);  // its edges stay sharp
  cairo_pattern_set_filter(cairo_get_source(c), CAIRO_FILTER_GOOD);
  cairo_paint_with_alpha(c, std::clamp(a.deckkraft, 0.0, 1.0));
}

void rechteckMalen(cairo_t* c, const PdfRechteck& r, Farbe flaeche, Farbe linie, double breite) {
  cairo_rectangle(c, r.links, r.unten, r.breite(), r.hoehe());
  nehmen(c, flaeche);
  cairo_fill_preserve(c);
  nehmen(c, linie);
  cairo_set_line_width(c, breite);
  cairo_stroke(c);
}

cairo_operator_t mischung(Mischmodus m) {
  switch (m) {
    case Mischmodus::multiplizieren:
      return CAIRO_OPERATOR_MULTIPLY;
    case Mischmodus::bildschirm:
      return CAIRO_OPERATOR_SCREEN;
    case Mischmodus::ueberlagerung:
      return CAIRO_OPERATOR_OVERLAY;
    case Mischmodus::abdunkeln:
      return CAIRO_OPERATOR_DARKEN;
    case Mischmodus::aufhellen:
      return CAIRO_OPERATOR_LIGHTEN;
    case Mischmodus::farbeAusbleichen:
      return CAIRO_OPERATOR_COLOR_DODGE;
    case Mischmodus::farbeEinbrennen:
      return CAIRO_OPERATOR_COLOR_BURN;
    case Mischmodus::hartesLicht:
      return CAIRO_OPERATOR_HARD_LIGHT;
    case Mischmodus::weichesLicht:
      return CAIRO_OPERATOR_SOFT_LIGHT;
    case Mischmodus::differenz:
      return CAIRO_OPERATOR_DIFFERENCE;
    case Mischmodus::exklusion:
      return CAIRO_OPERATOR_EXCLUSION;
    case Mischmodus::farbton:
      return CAIRO_OPERATOR_HSL_HUE;
    case Mischmodus::saettigung:
      return CAIRO_OPERATOR_HSL_SATURATION;
    case Mischmodus::farbe:
      return CAIRO_OPERATOR_HSL_COLOR;
    case Mischmodus::leuchtkraft:
      return CAIRO_OPERATOR_HSL_LUMINOSITY;
    default:
      return CAIRO_OPERATOR_OVER;
  }
}

void objektMalen(cairo_t* c, const Anmerkung& a) {
  if (a.art == AnmerkungsArt::bild) return bildMalen(c, a);
  stempelRahmenMalen(c, a);
  for (const SatzZeile& z : gesetzterText(a)) zeileMalen(c, z);
}

void figurenMalen(cairo_t* c, const Anmerkung& a, double duennste) {
  // Set before the appearance is replayed, since Stift ignores "gs".
  if (hatMischmodus(a.art) && a.mischmodus == Mischmodus::multiplizieren)
    cairo_set_operator(c, CAIRO_OPERATOR_MULTIPLY);
  Stift stift(c, alphaVon(a) / 255.0, duennste);
  erscheinungsbild(a, [&](std::string_view befehl, std::span<const double> werte) { stift(befehl, werte); });
}

// Kinds that leave the switch with break get their lines of text at the end; those that return
// have painted everything already.
void inhaltMalen(cairo_t* c, const Anmerkung& a, double duennste, bool entwurf) {
  switch (a.art) {
    case AnmerkungsArt::text:
      break;
    case AnmerkungsArt::textkasten:
    case AnmerkungsArt::legende:
      kastenMalen(c, a, duennste);
      break;
    case AnmerkungsArt::bild:
    case AnmerkungsArt::stempel:
      if (a.objektMischmodus == Mischmodus::normal) return objektMalen(c, a);
      // The object is first painted by itself, so that frame and text of a stamp blend with the
      // page as one and not with each other.
      cairo_push_group(c);
      cairo_save(c);
      objektMalen(c, a);
      cairo_restore(c);
      cairo_pop_group_to_source(c);
      cairo_set_operator(c, mischung(a.objektMischmodus));
      return cairo_paint(c);
    case AnmerkungsArt::link:
      return rechteckMalen(c, a.rahmen(), 0x221565C0, 0xFF1565C0, duennste);
    case AnmerkungsArt::schwaerzung:
      return rechteckMalen(c, a.rahmen(), 0x99000000, 0xFFD32F2F, 2 * duennste);
    default:
      if (istMessung(a.art)) {
        messungMalen(c, a, duennste);
        break;
      }
      figurenMalen(c, a, duennste);
      if (a.art == AnmerkungsArt::ersetzen && !entwurf)
        if (const AnmerkungPtr zeichen = a.ersatzZeichen()) figurenMalen(c, *zeichen, duennste);
      return;
  }
  for (const SatzZeile& z : gesetzterText(a)) zeileMalen(c, z);
}

// Marked text is tinted while it is being marked, corners set by clicks are seen.
void entwurfszeichenMalen(cairo_t* c, const SeitenAnsicht& s, const Anmerkung& a) {
  nehmen(c, mitAlpha(a.farbe, 0.12));
  // A highlight is excluded, as its own painting already tints the text.
  if (istMarkierung(a.art) && a.art != AnmerkungsArt::hervorheben) {
    for (const PdfRechteck& r : a.markierungsRechtecke()) {
      const Rechteck q = zuBildschirm(r, s);
      cairo_rectangle(c, q.x, q.y, q.b, q.h);
    }
    cairo_fill(c);
  }
  if (!perPunkte(a.art) || a.art == AnmerkungsArt::zaehlen) return;
  // Half the line's width on screen is added so that the marks stand out from it: width 4 at
  // factor 1.5 gives 3, thus radius 8 for the first corner and 6.5 for the others.
  const double dicke = std::max(1.0, a.breite * s.faktor) / 2;
  nehmen(c, gedeckt(a, a.farbe));
  for (size_t i = 0; i < a.punkte.size(); ++i) {
    const Punkt p = zuBildschirm(a.punkte[i], s);
    cairo_new_path(c);
    cairo_arc(c, p.x, p.y, (i == 0 ? 5 : 3.5) + dicke, 0, VOLL);
    // The first corner is a ring and the later ones are discs, which shows where the shape began.
    if (i > 0) {
      cairo_fill(c);
    } else {
      cairo_set_line_width(c, 2);
      cairo_stroke(c);
    }
  }
}

// ---------------------------------------------------------------- handles, in layer space

void scheibe(cairo_t* c, Punkt p, double r, Farbe farbe, double loch = 0) {
  cairo_new_path(c);
  cairo_arc(c, p.x, p.y, r, 0, VOLL);
  nehmen(c, farbe);
  cairo_fill(c);
  // The hole is a second, white disc; without its own `loch` the call ends there.
  if (loch > 0) scheibe(c, p, loch, 0xFFFFFFFF);
}

void quadrat(cairo_t* c, Punkt p, double seite, Farbe flaeche, double linie) {
  rahmenMalen(c, {p.x - seite / 2, p.y - seite / 2, seite, seite}, AUSWAHL_FARBE, linie, flaeche);
}

constexpr Farbe GELB = 0xFFFFC107, GRUEN = 0xFF43A047;
constexpr double RAHMEN_ABSTAND = 3;  // points around the outline
constexpr double DREHGRIFF_HOEHE = 26;

void spitzenGriff(cairo_t* c, Punkt p) {
  cairo_new_path(c);
  cairo_move_to(c, p.x, p.y - 8);
  cairo_line_to(c, p.x + 8, p.y);
  cairo_line_to(c, p.x, p.y + 8);
  cairo_line_to(c, p.x - 8, p.y);
  cairo_close_path(c);
  nehmen(c, GELB);
  cairo_fill_preserve(c);
  nehmen(c, AUSWAHL_FARBE);
  cairo_set_line_width(c, 1.5);
  cairo_stroke(c);
}

}  // namespace

const char* ersatzSchriften(TextSchrift schrift) {
  switch (schrift) {
    case TextSchrift::times:
      return "Times New Roman, Times, Liberation Serif, Serif";
    case TextSchrift::courier:
      return "Courier New, Courier, Liberation Mono, Monospace";
    default:
      return "Helvetica, Arial, Liberation Sans, Sans";
  }
}

// ---------------------------------------------------------------- annotations

void anmerkungMalen(cairo_t* c, const SeitenAnsicht& s, const Anmerkung& a, bool entwurf) {
  if (a.punkte.empty()) return;
  if (a.art == AnmerkungsArt::notiz)  // its icon stays upright on turned pages, as readers show it
    return notizSymbolMalen(c, zuBildschirm(a.umriss(), s), a.symbol, a.farbe);
  {
    const Sicherung vorher(c);
    s.inPdf(c);
    // A path is not part of the saved state: what the caller left would join the first shape, and
    // the second call keeps leftovers from leaking out.
    cairo_new_path(c);
    // One screen pixel in points is the thinnest line, so fine strokes stay visible at small zoom.
    inhaltMalen(c, a, inPunkten(s, 1), entwurf);
    cairo_new_path(c);
  }
  // Comes after the canvas is restored, because these marks are placed in screen coordinates.
  if (entwurf) entwurfszeichenMalen(c, s, a);
}

void anmerkungenMalen(cairo_t* c, const SeitenAnsicht& s, const std::vector<AnmerkungPtr>& liste) {
  for (const AnmerkungPtr& a : liste) anmerkungMalen(c, s, *a);
}

void notizSymbolMalen(cairo_t* c, const Rechteck& r, NotizSymbol symbol, Farbe farbe) {
  const Sicherung vorher(c);
  cairo_set_line_width(c, std::max(1.0, 0.06 * r.b));
  cairo_set_line_cap(c, CAIRO_LINE_CAP_ROUND);
  cairo_set_line_join(c, CAIRO_LINE_JOIN_ROUND);
  for (const Figur& f : symbolFormen(symbol)) {
    cairo_new_path(c);
    // The figures are given in fractions of the icon's box, from 0 to 1, and stretched to `r`.
    for (const PdfPunkt& p : f.punkte) cairo_line_to(c, r.x + p.x * r.b, r.y + p.y * r.h);
    if (f.geschlossen) {
      cairo_close_path(c);
      // The filling is made opaque, whatever alpha the colour carries.
      nehmen(c, farbe | 0xFF000000);
      cairo_fill_preserve(c);
    }
    nehmen(c, symbolRand(farbe));
    cairo_stroke(c);
  }
}

double gemalteBreite(const std::string& text, const TextFormat& format) {
  // The width is for font size 1; callers multiply it by theirs. It is the file's width where that
  // is known, not the one of the screen's font.
  return text.empty() ? 0 : gesetzt(text, format).breite;
}

std::string genaueSchrift(const TextFormat& format, double pixel) {
  std::string aus = ersatzSchriften(format.schrift);
  if (format.fett) aus += " Bold";
  if (format.kursiv) aus += " Italic";
  // Pango reads the size as pixels because of "px"; without it the number would mean points.
  return aus + " " + zahlText(pixel, 3) + "px";
}

std::string schriftBeschreibung(const TextFormat& format, double pixel) {
  // Whole pixels and at least 1: 12.6 becomes 13 and 0.3 becomes 1.
  return genaueSchrift(format, std::max(1.0, std::round(pixel)));
}

void satzMalen(cairo_t* c, const std::vector<SatzZeile>& zeilen) {
  for (const SatzZeile& z : zeilen) zeileMalen(c, z);
}

void textMalen(cairo_t* c, Punkt ort, const std::string& text, const TextFormat& format, double pixel, Farbe farbe) {
  const Sicherung vorher(c);
  cairo_new_path(c);
  SatzZeile z{.text = text,
              .format = format,
              .groesse = pixel,
              .farbe = farbe,
              .anfang = {ort.x, ort.y + 0.9 * pixel},
              .achsen = {{1, 0}, {0, 1}}};
  zeileMalen(c, z);
}

// ---------------------------------------------------------------- selection

void rahmenMalen(cairo_t* c, const Rechteck& r, Farbe linie, double breite, Farbe flaeche) {
  cairo_new_path(c);
  cairo_rectangle(c, r.x, r.y, r.b, r.h);
  // An alpha of 0 means no filling. Width and join stay set on the canvas afterwards.
  if (flaeche >> 24) {
    nehmen(c, flaeche);
    cairo_fill_preserve(c);
  }
  nehmen(c, linie);
  cairo_set_line_width(c, breite);
  cairo_set_line_join(c, CAIRO_LINE_JOIN_MITER);
  cairo_stroke(c);
}

void gummibandMalen(cairo_t* c, const Rechteck& r) {
  // Without it the dashes would stay on for whatever is painted next.
  const Sicherung vorher(c);
  constexpr double muster[] = {5, 3};
  cairo_set_dash(c, muster, 2, 0);
  rahmenMalen(c, r, AUSWAHL_FARBE, 1.2, 0x141AA3D6);
}

void auswahlRahmenMalen(cairo_t* c, const SeitenAnsicht& s, const Anmerkung& a) {
  rahmenMalen(c, zuBildschirm(a.umriss().erweitert(RAHMEN_ABSTAND), s), AUSWAHL_FARBE);
}

Drehgriff drehgriff(const std::vector<AnmerkungPtr>& auswahl, const SeitenAnsicht& s) {
  const auto drehbar = [](const AnmerkungPtr& a) { return !a->gesperrt && lageAenderbar(*a); };
  // One unlocked annotation that can be moved or turned is enough for the handle to appear.
  if (std::ranges::none_of(auswahl, drehbar)) return Drehgriff::keiner;
  // Measured from the top of the layer and not of the page: with the frame at 20 there is no room
  // for 26 above, so the handle goes below.
  const double oben = s.rechteck.y + zuBildschirm(umrissVon(auswahl).erweitert(RAHMEN_ABSTAND), s).y;
  return oben < DREHGRIFF_HOEHE ? Drehgriff::unten : Drehgriff::oben;
}

std::vector<GriffOrt> griffe(const std::vector<AnmerkungPtr>& auswahl, const SeitenAnsicht& s) {
  std::vector<GriffOrt> aus;
  if (const Drehgriff wo = drehgriff(auswahl, s); wo != Drehgriff::keiner) {
    const Rechteck r = zuBildschirm(umrissVon(auswahl).erweitert(RAHMEN_ABSTAND), s);
    const bool unten = wo == Drehgriff::unten;
    const double y = unten ? r.y + r.h + DREHGRIFF_HOEHE : r.y - DREHGRIFF_HOEHE;
    // `nr` tells griffeMalen() the side: 1 is below, 0 above.
    aus.push_back({GriffTeil::drehen, int(unten), {r.x + r.b / 2, y}, 7});
  }
  // The remaining handles belong to the first annotation selected; if that one is locked, none
  // follow.
  if (auswahl.empty() || auswahl[0]->gesperrt) return aus;
  const Anmerkung& a = *auswahl[0];
  const auto dazu = [&](GriffTeil teil, const auto& punkte, double radius) {
    // The number is the point's index within its own list, so it starts anew for each kind of
    // handle.
    int nr = 0;
    for (const PdfPunkt& p : punkte) aus.push_back({teil, nr++, zuBildschirm(p, s), radius});
  };
  if (hatEckgriffe(a.art)) dazu(GriffTeil::rahmenEcke, a.rahmenEcken(), 8);
  if (auswahl.size() > 1) return aus;
  if (a.hatEckpunkte()) {
    dazu(GriffTeil::eckpunkt, a.punkte, 4.5);
    // Taking away the last one leaves the numbers of the others in step with `punkte`.
    if (endenVerbunden(a)) aus.pop_back();  // the first point moves both
  }
  if ((a.art == AnmerkungsArt::legende && a.punkte.size() > 1) || a.art == AnmerkungsArt::textkasten) {
    dazu(GriffTeil::kastenEcke, a.kastenEcken(), 5);
    const auto pfeil = a.legendenPfeil();
    // An arrow of three points has a bend in the middle; a straight one has nothing to take hold
    // of.
    if (!pfeil.empty() && pfeil[0].size() == 3) dazu(GriffTeil::knick, Linienzug{pfeil[0][1]}, 6);
  }
  if (a.hatPfeilspitze()) dazu(GriffTeil::spitze, Linienzug{a.punkte[1]}, 8);
  if (a.hatStreckenEnden()) dazu(GriffTeil::linienEnde, a.punkte, 7);
  return aus;
}

void griffeMalen(cairo_t* c, const SeitenAnsicht& s, const std::vector<AnmerkungPtr>& auswahl) {
  const Sicherung vorher(c);
  for (const GriffOrt& g : griffe(auswahl, s)) {
    switch (g.teil) {
      case GriffTeil::drehen:
        cairo_new_path(c);
        // The stem starts at the frame and runs to the handle, upwards or downwards depending on
        // its side. The disc follows and covers its end.
        cairo_move_to(c, g.ort.x, g.ort.y + (g.nr ? -DREHGRIFF_HOEHE : DREHGRIFF_HOEHE));
        cairo_line_to(c, g.ort.x, g.ort.y);
        nehmen(c, AUSWAHL_FARBE);
        cairo_set_line_width(c, 1.5);
        cairo_stroke(c);
        scheibe(c, g.ort, g.radius, GRUEN, g.radius / 2);
        break;
      case GriffTeil::eckpunkt:
        quadrat(c, g.ort, 2 * g.radius, 0xFFFFFFFF, 1.5);
        break;
      case GriffTeil::kastenEcke:
        quadrat(c, g.ort, 2 * g.radius, GELB, 1.2);
        break;
      case GriffTeil::spitze:
        spitzenGriff(c, g.ort);
        break;
      default:
        // The remaining kinds are rings: radius 8 leaves a white middle of about 5.
        scheibe(c, g.ort, g.radius, AUSWAHL_FARBE, g.radius * 0.62);
    }
  }
}

}  // namespace ostrel
