/*
 * Draws a finished signature layout with Cairo and Pango, either on the caller's context or on a
 * PDF page held in memory. signaturMalen paints the picture or the strokes first and the lines
 * over them. textFormular draws the lines alone on such a page and carries its content and
 * resources over into another document. Measuring and drawing share satz, so a width found by
 * andereSchriftBreite fits the text drawn later. The layout counts y upwards and Cairo downwards,
 * which is why the drawing functions take the height of the box.
 */
#include "data/signatur/signatur_malen.h"

#include <cairo-pdf.h>
#include <pango/pangocairo.h>

#include <memory>

#include "data/pdf_roh/datei/pdf_filter.h"
#include "data/pdf_roh/datei/pdf_uebertrag.h"
#include "grund/ligaturen.h"

namespace ostrel {
namespace {

// One deleter for three kinds of pointer; the overload is picked by the pointer's type.
struct Frei {
  void operator()(PangoLayout* l) const { g_object_unref(l); }
  void operator()(cairo_t* c) const { cairo_destroy(c); }
  void operator()(cairo_surface_t* s) const { cairo_surface_destroy(s); }
};
using Satz = std::unique_ptr<PangoLayout, Frei>;

Satz satz(cairo_t* c, std::string_view text, bool fett, double groesse) {
  Satz s(pango_cairo_create_layout(c));
  PangoFontDescription* schrift = pango_font_description_from_string("Helvetica, Arial, Sans");
  pango_font_description_set_weight(schrift, fett ? PANGO_WEIGHT_BOLD : PANGO_WEIGHT_NORMAL);
  // An absolute size is in the units of the drawing, not in points scaled by the screen's
  // resolution. Pango counts in 1024ths, so size 10 is passed as 10240.
  pango_font_description_set_absolute_size(schrift, groesse * PANGO_SCALE);
  pango_layout_set_font_description(s.get(), schrift);
  // The layout keeps a copy of the description, so this one can go at once.
  pango_font_description_free(schrift);
  // As wide on every screen as in the file.
  cairo_font_options_t* optionen = cairo_font_options_create();
  cairo_font_options_set_hint_metrics(optionen, CAIRO_HINT_METRICS_OFF);
  pango_cairo_context_set_font_options(pango_layout_get_context(s.get()), optionen);
  pango_context_set_round_glyph_positions(pango_layout_get_context(s.get()), FALSE);
  cairo_font_options_destroy(optionen);
  // A line break inside the text does not begin a new line, so each entry keeps to its single
  // baseline.
  pango_layout_set_single_paragraph_mode(s.get(), TRUE);
  pango_layout_set_text(s.get(), text.data(), int(text.size()));
  ohneLigaturen(s.get());
  return s;
}

void zeilenMalen(cairo_t* c, const std::vector<SignaturAufbau::Zeile>& zeilen, double hoehe) {
  cairo_set_source_rgb(c, 0.07, 0.19, 0.29);
  for (const SignaturAufbau::Zeile& z : zeilen) {
    const Satz s = satz(c, z.text, z.fett, z.groesse);
    // Pango places a layout by its upper left corner, but the entry gives the baseline. With a
    // height of 100, a baseline at 46.5 and 9 units from the layout's top to its baseline, the top
    // goes to 44.5.
    cairo_move_to(c, z.x, hoehe - z.y - double(pango_layout_get_baseline(s.get())) / PANGO_SCALE);
    pango_cairo_show_layout(c, s.get());
  }
}

void stricheMalen(cairo_t* c, const PdfRechteck& r, const std::vector<Linienzug>& striche, double hoehe) {
  cairo_set_source_rgb(c, 0.07, 0.19, 0.29);
  cairo_set_line_width(c, r.hoehe() / 40);
  cairo_set_line_cap(c, CAIRO_LINE_CAP_ROUND);
  cairo_set_line_join(c, CAIRO_LINE_JOIN_ROUND);
  for (const Linienzug& strich : striche) {
    cairo_new_path(c);
    // The points are fractions of the rectangle, with y counted down from its upper edge. The
    // first cairo_line_to on an empty path only sets the starting point.
    for (const PdfPunkt p : strich) cairo_line_to(c, r.links + p.x * r.breite(), hoehe - r.oben + p.y * r.hoehe());
    // A single point has no length to stroke; closing the path makes Cairo draw its round caps
    // there.
    if (strich.size() == 1) cairo_close_path(c);  // a dot
    cairo_stroke(c);
  }
}

void bildMalen(cairo_t* c, const PdfRechteck& r, const Bildpunkte& bild, double hoehe) {
  const std::unique_ptr<cairo_surface_t, Frei> flaeche(
      cairo_image_surface_create(CAIRO_FORMAT_ARGB32, bild.breite, bild.hoehe));
  uint8_t* ziel = cairo_image_surface_get_data(flaeche.get());
  // Cairo gives no data for a surface it could not create, and the picture is then left out.
  if (!ziel) return;
  const int zeile = cairo_image_surface_get_stride(flaeche.get());
  for (int y = 0; y < bild.hoehe; ++y) {
    const uint8_t* von = bild.zeile(y);
    auto* nach = reinterpret_cast<uint32_t*>(ziel + ptrdiff_t(y) * zeile);
    for (int x = 0; x < bild.breite; ++x, von += 4) {
      // Cairo wants colours already multiplied by their opacity, in one 32-bit word with alpha on
      // top, while the source has separate RGBA bytes. Adding 127 rounds to the nearest value: 200
      // at opacity 128 gives 25727 / 255 = 100.
      const auto anteil = [&](int i) { return uint32_t(von[i] * von[3] + 127) / 255; };
      nach[x] = uint32_t(von[3]) << 24 | anteil(0) << 16 | anteil(1) << 8 | anteil(2);
    }
  }
  // The pixels were written past Cairo, which must be told before it uses the surface.
  cairo_surface_mark_dirty(flaeche.get());
  // Without saving and restoring, the shift and the scale would also apply to the lines drawn
  // afterwards.
  cairo_save(c);
  cairo_translate(c, r.links, hoehe - r.oben);
  cairo_scale(c, r.breite() / bild.breite, r.hoehe() / bild.hoehe);
  cairo_set_source_surface(c, flaeche.get(), 0, 0);
  cairo_paint(c);
  cairo_restore(c);
}

// A page of its own; what is drawn on it arrives in `ziel` when it ends.
struct Blatt {
  Blatt(std::string& ziel, double breite, double hoehe)
      : flaeche(cairo_pdf_surface_create_for_stream(
            [](void* aus, const unsigned char* daten, unsigned laenge) {
              static_cast<std::string*>(aus)->append(reinterpret_cast<const char*>(daten), laenge);
              return CAIRO_STATUS_SUCCESS;
            },
            &ziel, breite, hoehe)),
        stift(cairo_create(flaeche.get())) {}
  // The surface is declared first because the context is made from it; in destruction the context
  // goes first. The PDF is finished only when the surface goes, so the target string must outlive
  // this object.
  std::unique_ptr<cairo_surface_t, Frei> flaeche;
  std::unique_ptr<cairo_t, Frei> stift;
};

}  // namespace

void signaturMalen(cairo_t* c, const SignaturAufbau& aufbau, const SignaturStil& stil,
                   const std::optional<Bildpunkte>& bild, double hoehe) {
  if (aufbau.grafik && bild) {
    bildMalen(c, *aufbau.grafik, *bild, hoehe);
  } else if (aufbau.grafik && stil.unterschrift) {
    stricheMalen(c, *aufbau.grafik, stil.unterschrift->striche, hoehe);
  }
  zeilenMalen(c, aufbau.zeilen, hoehe);
}

double andereSchriftBreite(std::string_view text, bool fett) {
  std::string nichts;
  const Blatt blatt(nichts, 1, 1);  // widths as in a file, not rounded to the screen's pixels
  PangoRectangle r;
  // Measured at size 100 and divided again, which loses less to Pango's whole units than size 1
  // would. The logical rectangle is used, so spaces at the ends count too.
  pango_layout_get_extents(satz(blatt.stift.get(), text, fett, 100).get(), nullptr, &r);
  return double(r.width) / PANGO_SCALE / 100;
}

PdfWert textFormular(PdfRoh& roh, const std::vector<SignaturAufbau::Zeile>& zeilen, double breite, double hoehe) {
  std::string pdf;
  {
    // The inner block ends the page before `pdf` is read: until then the document in the string is
    // incomplete.
    const Blatt blatt(pdf, breite, hoehe);
    zeilenMalen(blatt.stift.get(), zeilen, hoehe);
  }
  const PdfDatei quelle{Bytes(std::move(pdf))};
  const std::vector<PdfSeite> seiten = quelle.seiten();
  const std::optional<Bytes> inhalt = seiten.empty() ? std::nullopt : quelle.stromDaten(seiten[0].dict["/Contents"]);
  if (!inhalt) throw std::runtime_error("Der Text der Signatur ließ sich nicht setzen");
  PdfWert dict = PdfWert::aus("<< /Type /XObject /Subtype /Form /Filter /FlateDecode >>");
  dict.setzen("/BBox", PdfWert::liste({0, 0, breite, hoehe}));
  // The content names its fonts through the page's resources, so these are copied into the target
  // document along with it. The form's box has the size of the page, so the coordinates stay
  // valid.
  dict.setzen("/Resources", PdfUebertrag(roh, quelle).kopie(quelle.dict(seiten[0].dict["/Resources"])));
  return PdfWert::strom(std::move(dict), flateSchreiben(inhalt->text()));
}

}  // namespace ostrel
