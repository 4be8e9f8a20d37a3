// Text, icons and pictures.
#include <algorithm>
#include <cmath>

#include <unicode/uchar.h>

#include "grund/text.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/element.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/kern/flaeche.h"
#include "oberflaeche/kern/griffkerne.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/schreiben/feldmenue.h"
#include "oberflaeche/steuer/steuer_innen.h"
#include "oberflaeche/symbole.h"
#include "oberflaeche/thema.h"

namespace ostrel {

// Pango shapes the rest of a word again for each line that it breaks it into: parts of its own keep that short. They
// differ by a thousandth of a pixel between letters.
void langeWoerterTeilen(PangoLayout* l) {
  constexpr guint teil = 100;
  // The text as laid out: for markup it is free of tags, and the byte positions of the attributes
  // refer to it.
  const std::string_view text = pango_layout_get_text(l);
  PangoAttrList* angaben = nullptr;
  for (size_t von = 0; von < text.size();) {
    const size_t leer = std::min(text.find_first_of(" \n\t", von), text.size());
    // Words of up to 400 bytes stay whole. In longer ones every second stretch of 100 bytes gets
    // the attribute, and the gaps between become parts as well: 450 bytes give 0 to 100, 200 to
    // 300 and 400 to 450.
    for (size_t i = von; leer - von > 4 * teil && i < leer; i += 2 * teil) {
      if (!angaben) {
        PangoAttrList* da = pango_layout_get_attributes(l);
        // A copy, made at the first long word, keeps the attributes that came from markup; the
        // layout's own list is not ours to change.
        angaben = da ? pango_attr_list_copy(da) : pango_attr_list_new();
      }
      PangoAttribute* a = pango_attr_letter_spacing_new(1);
      a->start_index = guint(i);
      a->end_index = guint(std::min(i + teil, leer));
      pango_attr_list_insert(angaben, a);
    }
    von = leer + 1;
  }
  if (!angaben) return;
  pango_layout_set_attributes(l, angaben);
  // The layout holds a reference of its own by now, so ours is given back.
  pango_attr_list_unref(angaben);
}

namespace {

// Taken from the style in its current state, so text and icons follow the theme and states such as
// disabled.
GdkRGBA textfarbe(GtkWidget* w) {
  GdkRGBA farbe;
  GtkStyleContext* stil = gtk_widget_get_style_context(w);
  gtk_style_context_get_color(stil, gtk_style_context_get_state(stil), &farbe);
  return farbe;
}

// Packs the colour with alpha in the highest byte: opaque red becomes 0xffff0000, and a part of
// 0.5 is rounded to 128.
uint32_t argb(const GdkRGBA& f) {
  const auto byte = [](double k) { return uint32_t(std::lround(255 * std::clamp(k, 0.0, 1.0))); };
  return byte(f.alpha) << 24 | byte(f.red) << 16 | byte(f.green) << 8 | byte(f.blue);
}

Rechteck innen(GtkWidget* w, double b, double h) {
  const Innen rand = innenRand(w);
  return {double(rand.links), double(rand.oben), b - rand.waagrecht(), h - rand.senkrecht()};
}

struct TextInhalt {
  std::string text;
  TextArt art;
  bool operator==(const TextInhalt&) const = default;
};

// Shows text through one Pango layout, which is made when first needed, shared by measuring,
// painting and hit testing, and thrown away when the content changes. The selection is kept as
// byte positions in the visible text, without markup.
class TextElement : public ElementMit<TextElement, TextInhalt> {
 public:
  ~TextElement() override { g_clear_object(&_layout); }

  void anwenden(const TextInhalt* alt) override {
    if (alt && *alt == art()) return;
    g_clear_object(&_layout);
    // The positions belong to the old text. If only the way of showing it changes, the selection
    // stays.
    if (alt && alt->text != art().text) _von = _bis = 0;
    neuOrdnen();
    neuMalen();
  }
  void ende() override { g_clear_object(&_layout); }
  std::string inhaltText() const override { return sichtbarerText(); }
  int ueberstand() const override { return 4; }  // capital umlauts stand out of the lines of some fonts

  Masse messen(bool breite, int fuer) override {
    PangoLayout* l = layout();
    // The height depends on the width on offer, so it is laid out for that width.
    if (!breite) return hoehe(l, fuer);
    pango_layout_set_width(l, -1);
    pango_layout_set_height(l, -1);
    const int nat = laenge(l).b;
    if (art().art.umbruch) {
      pango_layout_set_width(l, 0);  // every word on a line of its own
      return {std::min(nat, laenge(l).b), nat};
    }
    // Text that may be shortened can shrink to 24 pixels; other text on one line insists on its
    // full width.
    return {art().art.kuerzen ? std::min(nat, 24) : nat, nat};
  }

  void malen(cairo_t* c, double b, double h) override {
    const Rechteck r = innen(w, b, h);
    PangoLayout* l = layout();
    // messen() leaves the layout at whatever width it tried last, so the real one is set again
    // before painting.
    breiteSetzen(l, int(r.b));
    const Groesse g = laenge(l);
    const bool frei = pango_layout_get_width(l) < 0;  // otherwise Pango aligns the lines itself
    // With 100 pixels of room, a text of 60 and an ausrichtung of 0.5, it moves in by 20. The
    // place is kept because stelle() and auswahlMalen() need the same origin.
    _x = r.x + (frei && g.b < r.b ? (r.b - g.b) * art().art.ausrichtung : 0);
    // Text higher than its room starts at the top instead of above it.
    _y = r.y + std::max(0.0, std::floor((r.h - g.h) / 2));
    // Goes first, so that the letters lie on top of the tint.
    auswahlMalen(c, l);
    const GdkRGBA farbe = textfarbe(w);
    gdk_cairo_set_source_rgba(c, &farbe);
    cairo_move_to(c, std::floor(_x), _y);
    pango_cairo_show_layout(c, l);
  }

  // --- selecting with the mouse
  const ZeigerArt* zeiger() const override {
    if (!art().art.auswaehlbar) return nullptr;
    if (!_zeiger) _zeiger = std::make_unique<ZeigerArt>(const_cast<TextElement*>(this)->gesten());
    return _zeiger.get();
  }
  bool fest(Punkt ort) const override { return art().art.auswaehlbar || Element::fest(ort); }
  bool fokussierbar() const override { return art().art.auswaehlbar; }
  void fokusGeaendert(bool hat) override {
    // The selection goes with the focus, so that two texts do not seem selected at once.
    if (!hat) auswaehlen(0, 0);
  }
  bool taste(const Taste& t) override {
    if (t.ist("Strg+C")) return kopieren();
    if (!t.ist("Strg+A")) return false;
    auswaehlen(0, sichtbarerText().size());
    return true;
  }

 private:
  struct Groesse {
    int b, h;
  };

  PangoLayout* layout() {
    if (_layout) return _layout;
    _layout = gtk_widget_create_pango_layout(w, nullptr);
    if (art().art.markup) {
      pango_layout_set_markup(_layout, art().text.c_str(), -1);
    } else {
      pango_layout_set_text(_layout, art().text.data(), int(art().text.size()));
    }
    pango_layout_set_wrap(_layout, PANGO_WRAP_WORD_CHAR);
    // Has to follow the setting of the text, because it reads that text and adds to the attributes
    // which markup has brought.
    langeWoerterTeilen(_layout);
    double a = art().art.ausrichtung;
    // Pango turns the sides round for Arabic and Hebrew: right for paragraphs, but a name stays beside its icon.
    if (!art().art.umbruch && liestVonRechts(pango_layout_get_text(_layout))) a = 1 - a;
    pango_layout_set_alignment(_layout, a < 0.25   ? PANGO_ALIGN_LEFT
                                        : a > 0.75 ? PANGO_ALIGN_RIGHT
                                                   : PANGO_ALIGN_CENTER);
    return _layout;
  }

  static Groesse laenge(PangoLayout* l) {
    Groesse g;
    pango_layout_get_pixel_size(l, &g.b, &g.h);
    return g;
  }

  void breiteSetzen(PangoLayout* l, int breite) const {
    const TextArt& a = art().art;
    // Text that wraps is cut only if its lines are limited; text on one line is cut when kuerzen
    // asks for it.
    const bool kuerzen = a.umbruch ? a.maxZeilen > 0 : a.kuerzen;
    pango_layout_set_ellipsize(l, !kuerzen       ? PANGO_ELLIPSIZE_NONE
                                  : a.endeZeigen ? PANGO_ELLIPSIZE_START
                                                 : PANGO_ELLIPSIZE_END);
    // Pango reads a negative height as a number of lines.
    pango_layout_set_height(l, a.umbruch && a.maxZeilen > 0 ? -a.maxZeilen : -1);
    // A width of -1 means none at all, which malen() takes as the sign to align by itself. The
    // lower bound of 0 keeps a negative room from being read that way.
    pango_layout_set_width(l, a.umbruch || kuerzen ? std::max(0, breite) * PANGO_SCALE : -1);
  }

  Masse hoehe(PangoLayout* l, int fuer) const {
    if (fuer >= 0) {
      breiteSetzen(l, fuer);
    } else {
      pango_layout_set_width(l, -1);
    }
    const int h = laenge(l).h;
    return {h, h};
  }

  // Positions of the selection count in this text. Before a layout exists the markup is parsed
  // here, and if it is faulty the raw text stands in.
  std::string sichtbarerText() const {
    if (!art().art.markup) return art().text;
    if (_layout) return pango_layout_get_text(_layout);
    char* ohne = nullptr;
    if (!pango_parse_markup(art().text.c_str(), -1, 0, nullptr, &ohne, nullptr, nullptr)) return art().text;
    const std::string text = ohne;
    g_free(ohne);
    return text;
  }

  ZeigerArt gesten() {
    ZeigerArt z;
    z.auf = [this](const Zeiger& p) {
      if (p.taste != 1) return false;
      // With the focus here, Strg+C reaches this element, and losing it later clears the
      // selection.
      fokusSetzen(*this);
      gtk_window_set_focus_visible(GTK_WINDOW(gtkFenster()), FALSE);  // the selection shows it
      const size_t hier = stelle(p.ort);
      p.klicks > 1 ? wortAuswaehlen(hier) : auswaehlen(hier, hier);
      return true;
    };
    // _von stays where the button went down and only _bis follows the pointer, so _bis may be the
    // smaller one.
    z.bewegt = [this](const Zeiger& p) { auswaehlen(_von, stelle(p.ort)); };
    z.ab = [](const Zeiger&) {};
    // The menu gets a weak handle instead of this, as it may stay open longer than the element
    // lives.
    z.zweitTipp = [this](Zeiger p) { starten(menue(ich(), p.fenster)); };
    return z;
  }

  static Aufgabe<> menue(std::weak_ptr<Element*> ich, Punkt ort) {
    const auto selbst = [&ich] {
      const auto e = ich.lock();
      return e ? static_cast<TextElement*>(*e) : nullptr;
    };
    const bool etwas = selbst()->_von != selbst()->_bis;
    const auto wahl = co_await feldmenueZeigen(ort, {.auswahl = etwas, .schreibbar = false});
    // Asked again after the wait: the element can have gone while the menu was open.
    TextElement* t = selbst();
    if (!wahl || !t) co_return;
    if (*wahl == "kopieren") t->kopieren();
    if (*wahl == "alles_auswaehlen") t->auswaehlen(0, t->sichtbarerText().size());
  }

  size_t stelle(Punkt p) {
    int byte = 0, dahinter = 0;
    PangoLayout* l = layout();
    pango_layout_xy_to_index(l, int((p.x - _x) * PANGO_SCALE), int((p.y - _y) * PANGO_SCALE), &byte, &dahinter);
    const char* text = pango_layout_get_text(l);
    // Pango names the start of a letter and how many characters to go on if its far half was hit.
    // For a leading "ä" that is 0 and 1, which becomes byte 2, so a position never falls inside a
    // letter.
    return size_t(g_utf8_offset_to_pointer(text + byte, dahinter) - text);
  }

  void auswaehlen(size_t von, size_t bis) {
    if (von == _von && bis == _bis) return;
    _von = von, _bis = bis;
    neuMalen();
  }

  void wortAuswaehlen(size_t hier) {
    const std::string text = sichtbarerText();
    // Only ASCII white space parts words, so punctuation is selected with them. Bytes of longer
    // UTF-8 letters never match, which keeps such letters whole.
    const auto trennt = [&](size_t i) { return g_ascii_isspace(text[i]) != 0; };
    size_t von = std::min(hier, text.size()), bis = von;
    while (von > 0 && !trennt(von - 1)) von--;
    while (bis < text.size() && !trennt(bis)) bis++;
    // In "Haus am See" a hit at 6 grows to 5 and 7, which is "am".
    auswaehlen(von, bis);
  }

  bool kopieren() {
    // Returning false leaves the key unused when nothing is selected.
    if (_von == _bis) return false;
    Ablagebrett::textSetzen(sichtbarerText().substr(std::min(_von, _bis), std::max(_von, _bis) - std::min(_von, _bis)));
    return true;
  }

  void auswahlMalen(cairo_t* c, PangoLayout* l) const {
    if (_von == _bis) return;
    const int von = int(std::min(_von, _bis)), bis = int(std::max(_von, _bis));
    Thema::nehmen(c, Farbrolle::sekundaer, 0.35);
    PangoLayoutIter* zeilen = pango_layout_get_iter(l);
    do {
      PangoLayoutLine* zeile = pango_layout_iter_get_line_readonly(zeilen);
      // Skips lines outside the selection; in this kind of loop, continue still runs the
      // condition, which moves on to the next line.
      if (zeile->start_index + zeile->length < von || zeile->start_index > bis) continue;
      PangoRectangle r;
      pango_layout_iter_get_line_extents(zeilen, nullptr, &r);
      int* stuecke = nullptr;
      int n = 0;
      // Gives pairs of left and right edges, more than one where writing directions mix. The end
      // is held to the line, since Pango would otherwise stretch the last piece to the edge of the
      // layout.
      pango_layout_line_get_x_ranges(zeile, von, std::min(bis, zeile->start_index + zeile->length), &stuecke, &n);
      for (int i = 0; i < n; i++) {
        cairo_rectangle(c, _x + pango_units_to_double(stuecke[2 * i]), _y + pango_units_to_double(r.y),
                        pango_units_to_double(stuecke[2 * i + 1] - stuecke[2 * i]), pango_units_to_double(r.height));
      }
      g_free(stuecke);
    } while (pango_layout_iter_next_line(zeilen));
    pango_layout_iter_free(zeilen);
    // One fill for all pieces, so the half transparent colour is not laid on twice where they
    // touch.
    cairo_fill(c);
  }

  PangoLayout* _layout = nullptr;
  mutable std::unique_ptr<ZeigerArt> _zeiger;
  double _x = 0, _y = 0;
  size_t _von = 0, _bis = 0;  // selected bytes; `_bis` is where the pointer is
};

struct SymbolInhalt {
  std::string name;
  int groesse;
  bool operator==(const SymbolInhalt&) const = default;
};

class SymbolElement : public ElementMit<SymbolElement, SymbolInhalt> {
 public:
  void anwenden(const SymbolInhalt* alt) override {
    if (alt && *alt == art()) return;
    // Another name needs new paint but no new layout, because the size alone decides the room.
    if (!alt || alt->groesse != art().groesse) neuOrdnen();
    neuMalen();
  }
  Masse messen(bool, int) override { return {art().groesse, art().groesse}; }
  void malen(cairo_t* c, double b, double h) override {
    // Without a name the room is kept and stays blank.
    if (art().name.empty()) return;
    const Rechteck r = innen(w, b, h);
    const double g = art().groesse;
    symbolMalen(c, art().name, r.x + std::floor((r.b - g) / 2), r.y + std::floor((r.h - g) / 2), g, argb(textfarbe(w)));
  }
};

class BildElement : public ElementMit<BildElement, BildArt> {
 public:
  ~BildElement() override { g_clear_object(&_bild); }

  void anwenden(const BildArt* alt) override {
    const BildArt& a = art();
    // Decoding is costly, so it happens again only for other bytes; a new size or fit reuses the
    // picture.
    if (!alt || !(alt->daten == a.daten)) {
      g_clear_object(&_bild);
      _bild = gelesen(a.daten);
    } else if (alt->breite == a.breite && alt->hoehe == a.hoehe && alt->einpassen == a.einpassen) {
      return;
    }
    neuOrdnen();
    neuMalen();
  }

  Masse messen(bool breite, int fuer) override {
    const int wunsch = breite ? art().breite : art().hoehe;
    if (wunsch >= 0) return {wunsch, wunsch};
    if (!_bild) return {};
    const double b = gdk_pixbuf_get_width(_bild), h = gdk_pixbuf_get_height(_bild);
    // The other side comes from the layout if it is known, else from the wish in art().
    const int andere = fuer >= 0 ? fuer : breite ? art().hoehe : art().breite;
    const double voll = breite ? b : h;
    // Keeps the proportions and never asks for more than full size: 400 by 200 at a height of 50
    // wants min(400, 50 * 2) = 100 in width.
    const int nat = int(std::lround(andere < 0 ? voll : std::min(voll, andere * (breite ? b / h : h / b))));
    return {std::min(nat, 16), nat};
  }

  void malen(cairo_t* c, double b, double h) override {
    if (!_bild) return;
    const Rechteck r = innen(w, b, h);
    const double bb = gdk_pixbuf_get_width(_bild), bh = gdk_pixbuf_get_height(_bild);
    double fx = r.b / bb, fy = r.h / bh;
    // One factor for both sides keeps the shape: 400 by 200 in a square of 100 is scaled by 0.25
    // to 100 by 50, with 25 left free above and below. Otherwise each side is stretched to fill.
    if (art().einpassen) fx = fy = std::min(fx, fy);
    cairo_translate(c, r.x + (r.b - bb * fx) / 2, r.y + (r.h - bh * fy) / 2);
    cairo_scale(c, fx, fy);
    gdk_cairo_set_source_pixbuf(c, _bild, 0, 0);
    // Belongs to the source pattern, so it has to come after the source is set.
    cairo_pattern_set_filter(cairo_get_source(c), CAIRO_FILTER_GOOD);
    cairo_paint(c);
  }

 private:
  // Large pictures are scaled down while they are read: this is for showing only.
  static GdkPixbuf* gelesen(const Bytes& daten) {
    if (daten.empty()) return nullptr;
    GdkPixbufLoader* leser = gdk_pixbuf_loader_new();
    g_signal_connect(leser, "size-prepared", G_CALLBACK(+[](GdkPixbufLoader* l, int b, int h, gpointer) {
                       constexpr int groesste = 2048;
                       const int lang = std::max(b, h);
                       if (lang <= groesste) return;
                       // 4096 by 1024 is read as 2048 by 512. The product is formed as a double so
                       // that it cannot overflow an int, and a very thin picture keeps at least
                       // one pixel.
                       gdk_pixbuf_loader_set_size(l, std::max(1, int(1.0 * b * groesste / lang)),
                                                  std::max(1, int(1.0 * h * groesste / lang)));
                     }),
                     nullptr);
    const bool gut = gdk_pixbuf_loader_write(leser, daten.data(), daten.size(), nullptr);
    // Closed even if writing failed, as a loader must be closed before its last reference goes.
    const bool zu = gdk_pixbuf_loader_close(leser, nullptr);
    GdkPixbuf* bild = gut && zu ? gdk_pixbuf_loader_get_pixbuf(leser) : nullptr;
    // The picture belongs to the loader, so it needs a reference of its own before the loader is
    // released. The caller then owns it.
    if (bild) g_object_ref(bild);
    g_object_unref(leser);
    return bild;
  }

  GdkPixbuf* _bild = nullptr;
};

}  // namespace

Knoten Text(std::string text, TextArt art) {
  const bool auswaehlbar = art.auswaehlbar;
  std::erase(text, '\0');  // many a PDF ends its texts with one, and Pango would stop there
  Knoten k = knoten<TextElement>({std::move(text), art}).rolle(Rolle::text);
  return auswaehlbar ? std::move(k).zeigerform(Zeigerform::text) : k;
}

bool liestVonRechts(std::string_view text) {
  // The first letter with a clear direction decides. Digits, spaces and punctuation are passed
  // over, and a text made of nothing else counts as left to right.
  for (const char32_t c : zuUtf32(text)) {
    const UCharDirection d = u_charDirection(UChar32(c));
    if (d == U_LEFT_TO_RIGHT) return false;
    if (d == U_RIGHT_TO_LEFT || d == U_RIGHT_TO_LEFT_ARABIC) return true;
  }
  return false;
}

Knoten Symbol(std::string name, int groesse) { return knoten<SymbolElement>({std::move(name), groesse}); }

Knoten Bild(BildArt art) { return knoten<BildElement>(std::move(art)).rolle(Rolle::bild); }

}  // namespace ostrel
