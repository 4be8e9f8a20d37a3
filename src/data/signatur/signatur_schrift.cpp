/*
 * Lays out text with Pango on PDF pages in memory, to measure it or to bring it into another
 * document. andereSchriftBreite uses a throwaway page for the width, while textFormular draws the
 * lines, reads the resulting PDF back and makes a form XObject of its page. Both get their layouts
 * from satz, so measured and drawn text use the same fonts.
 */
#include "data/signatur/signatur_schrift.h"

#include <cairo-pdf.h>
#include <pango/pangocairo.h>

#include <memory>

#include "data/pdf_roh/pdf_filter.h"
#include "data/pdf_roh/pdf_uebertrag.h"

namespace ostrel {
namespace {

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
  // Size in drawing units times Pango's 1024, independent of any resolution.
  pango_font_description_set_absolute_size(schrift, groesse * PANGO_SCALE);
  pango_layout_set_font_description(s.get(), schrift);
  pango_font_description_free(schrift);
  // Keeps the text in one line even if it contains a line break, as only one baseline is planned
  // for it.
  pango_layout_set_single_paragraph_mode(s.get(), TRUE);
  pango_layout_set_text(s.get(), text.data(), int(text.size()));
  return s;
}

// A page of its own; what is drawn on it arrives in `ziel` when it ends.
struct Blatt {
  Blatt(std::string& ziel, double breite, double hoehe)
      : flaeche(cairo_pdf_surface_create_for_stream(
            [](void* aus, const unsigned char* daten, unsigned laenge) {
              // Cairo delivers the PDF in pieces, so each one is appended.
              static_cast<std::string*>(aus)->append(reinterpret_cast<const char*>(daten), laenge);
              return CAIRO_STATUS_SUCCESS;
            },
            &ziel, breite, hoehe)),
        stift(cairo_create(flaeche.get())) {}
  // The context is made from the surface, so the order of these two members matters. The last
  // bytes of the PDF are written when the surface is destroyed, and the string must still exist
  // then.
  std::unique_ptr<cairo_surface_t, Frei> flaeche;
  std::unique_ptr<cairo_t, Frei> stift;
};

}  // namespace

double andereSchriftBreite(std::string_view text, bool fett) {
  std::string nichts;
  const Blatt blatt(nichts, 1, 1);  // widths as in a file, not rounded to the screen's pixels
  PangoRectangle r;
  pango_layout_get_extents(satz(blatt.stift.get(), text, fett, 100).get(), nullptr, &r);
  // Undoes both scales, Pango's units and the size of 100, to give the width at size 1.
  return double(r.width) / PANGO_SCALE / 100;
}

PdfWert textFormular(PdfRoh& roh, const std::vector<SignaturAufbau::Zeile>& zeilen, double breite, double hoehe) {
  std::string pdf;
  {
    const Blatt blatt(pdf, breite, hoehe);
    cairo_set_source_rgb(blatt.stift.get(), 0.07, 0.19, 0.29);
    for (const SignaturAufbau::Zeile& z : zeilen) {
      const Satz s = satz(blatt.stift.get(), z.text, z.fett, z.groesse);
      // Turns the upward y of the layout into Cairo's downward one, then goes up by the distance
      // from the layout's top to its baseline, since Pango draws from the upper left corner.
      cairo_move_to(blatt.stift.get(), z.x, hoehe - z.y - double(pango_layout_get_baseline(s.get())) / PANGO_SCALE);
      pango_cairo_show_layout(blatt.stift.get(), s.get());
    }
  }
  // Read only after the block above has closed, which completes the PDF in the string.
  const PdfDatei quelle{Bytes(std::move(pdf))};
  const std::vector<PdfSeite> seiten = quelle.seiten();
  const std::optional<Bytes> inhalt = seiten.empty() ? std::nullopt : quelle.stromDaten(seiten[0].dict["/Contents"]);
  if (!inhalt) throw std::runtime_error("Der Text der Signatur ließ sich nicht setzen");
  PdfWert dict = PdfWert::aus("<< /Type /XObject /Subtype /Form /Filter /FlateDecode >>");
  dict.setzen("/BBox", PdfWert::liste({0, 0, breite, hoehe}));
  // The fonts that the content refers to stand in the resources of the source page and must come
  // along into `roh`, or the form would name fonts it does not have.
  dict.setzen("/Resources", PdfUebertrag(roh, quelle).kopie(quelle.dict(seiten[0].dict["/Resources"])));
  return PdfWert::strom(std::move(dict), flateSchreiben(inhalt->text()));
}

}  // namespace ostrel
