#include "oberflaeche/schreibfeld.h"

#include <algorithm>
#include <cmath>

#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/element.h"
#include "oberflaeche/feldmenue.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/flaeche.h"
#include "oberflaeche/griffkerne.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/thema.h"
#include "oberflaeche/zugang.h"

namespace ostrel {
namespace {

constexpr double KLEIN = 0.6;  // size of raised and lowered text

struct LayoutFrei {
  void operator()(PangoLayout* l) const { g_object_unref(l); }
};
using Layout = std::unique_ptr<PangoLayout, LayoutFrei>;

bool leer(char c) { return c == ' ' || c == '\t'; }

size_t vorigesZeichen(const std::string& s, size_t i) {
  while (i > 0 && (static_cast<unsigned char>(s[--i]) & 0xC0) == 0x80) {
  }
  return i;
}
size_t naechstesZeichen(const std::string& s, size_t i) {
  if (i < s.size()) ++i;
  while (i < s.size() && (static_cast<unsigned char>(s[i]) & 0xC0) == 0x80) ++i;
  return i;
}

class SchreibElement : public ElementMit<SchreibElement, SchreibfeldArt>, public TextZiel {
 public:
  ~SchreibElement() override { freigeben(); }

  void anwenden(const SchreibfeldArt* alt) override {
    const SchreibfeldArt& a = art();
    if (!alt || !(alt->steuerung == a.steuerung) || !_kern->ziel) {
      if (_kern && _kern->ziel == this) _kern->ziel = nullptr;
      _kern = a.steuerung ? a.steuerung.kern() : TextSteuerung().kern();
      _kern->ziel = this;
      textVorlesbar(*this, _kern.get());
    }
    const auto griff = a.fokus ? a.fokus->kern() : nullptr;
    if (griff != _griff || (_griff && !_griff->element)) {
      if (_griff) _griff->austragen(*this);
      _griff = griff;
      if (_griff) _griff->eintragen(*this);
    }
    if (a.griff) {
      a.griff->stelleBei = [this](Punkt p) { return stelleBei(p); };
      a.griff->zeilen = [this] { return gesetzteZeilen(); };
    }
    veraltet();
  }

  void ende() override {
    textVorlesbar(*this, nullptr);
    if (_kern && _kern->ziel == this) _kern->ziel = nullptr;
    if (_griff) _griff->austragen(*this);
    if (art().griff) *art().griff = {};
    freigeben();
  }

  bool textfeld() const override { return true; }
  bool fokussierbar() const override { return !art().nurLesen; }
  bool fest(Punkt) const override { return true; }
  Zeigerform zeigerform() const override { return Zeigerform::text; }
  std::string inhaltText() const override { return _kern ? _kern->text : ""; }

  // ---------------------------------------------------------------- from the handle

  void textZeigen(const std::string&) override { veraltet(); }
  void auswahlZeigen(size_t von, size_t bis) override {
    _kern->von = von, _kern->bis = bis;
    _spalte.reset();
    neuMalen();
  }

  // ---------------------------------------------------------------- layout and painting

  Masse messen(bool breite, int) override {
    setzen();
    double b = art().breite, h = 0;
    for (const Zeile& z : _zeilen) {
      b = std::max(b, z.x + natuerlich(z) + 3);
      h = std::max(h, z.y);
    }
    const int wert = static_cast<int>(std::ceil(breite ? b : h + art().unten));
    return {wert, wert};
  }

  void malen(cairo_t* c, double, double) override {
    setzen();
    const auto [von, bis] = std::minmax(_kern->von, _kern->bis);
    if (fokus && von != bis) {
      Thema::nehmen(c, Farbrolle::sekundaer, 0.35);
      for (const Zeile& z : _zeilen) auswahlMalen(c, z, von, bis);
      cairo_fill(c);
    }
    if (gezeigt().empty() && !art().platzhalter.empty() && !_zeilen.empty()) {
      nehmen(c, (art().farbe & 0xFFFFFF) | 0x80000000);
      cairo_move_to(c, _zeilen[0].x, _zeilen[0].y);
      pango_cairo_show_layout_line(c, pango_layout_get_line_readonly(satz(art().platzhalter, false).get(), 0));
    }
    for (const Zeile& z : _zeilen) {
      nehmen(c, art().farbe);
      cairo_save(c);
      cairo_translate(c, z.x, z.y);
      cairo_scale(c, z.enger, 1);
      pango_cairo_show_layout_line(c, zeileVon(z));
      cairo_restore(c);
    }
    if (fokus && !art().nurLesen) cursorMalen(c);
  }

  // ---------------------------------------------------------------- pointer

  const ZeigerArt* zeiger() const override {
    if (!_zeiger) _zeiger = std::make_unique<ZeigerArt>(const_cast<SchreibElement*>(this)->gesten());
    return _zeiger.get();
  }

  // ---------------------------------------------------------------- keys

  void fokusGeaendert(bool hat) override {
    if (_griff) _griff->hoerer.rufen(hat);
    if (_im) hat ? gtk_im_context_focus_in(_im) : gtk_im_context_focus_out(_im);
    if (!hat) verfahrenLeeren();
    neuMalen();
  }

  bool taste(const Taste& t) override {
    if (!t.unten || !_vorlaeufig.empty()) return false;
    if (art().tasten && art().tasten(t)) return true;
    if (t.ist("Strg+Z")) return !art().nurLesen && _kern->schritt(true), true;
    if (t.ist("Strg+Y") || t.ist("Strg+Umschalt+Z")) return !art().nurLesen && _kern->schritt(false), true;
    if (t.wert != taste::menue && !t.ist("Umschalt+F10")) return false;
    const Punkt p = imFenster(w);
    menue({p.x + 8, p.y + gtk_widget_get_allocated_height(w)});
    return true;
  }

  bool eingabe(_GdkEventKey* e, const Taste& t) override {
    if (!art().nurLesen && gtk_im_context_filter_keypress(verfahren(), e)) return true;
    return t.unten && befehl(t);
  }

 private:
  struct Zeile {
    size_t von = 0, bis = 0;  // without the break; white space at its end belongs to it
    double x = 0, y = 0, enger = 1;
    bool strich = false;
    Layout satz{};
  };

  void veraltet() {
    _zeilen.clear();
    neuOrdnen();
    neuMalen();
  }

  void freigeben() {
    _zeilen.clear();
    if (!_im) return;
    g_signal_handlers_disconnect_by_data(_im, this);
    gtk_im_context_set_client_window(_im, nullptr);
    g_clear_object(&_im);
  }

  // ---------------------------------------------------------------- setting the lines

  // The text as it is shown, with what an input method has not decided yet.
  std::string gezeigt() const {
    std::string s = _kern->text;
    return _vorlaeufig.empty() ? s : s.insert(std::min(_kern->bis, s.size()), _vorlaeufig);
  }

  Layout satz(const std::string& text, bool strich, size_t von = 0) { return satz(text, strich, von, art().schrift); }
  Layout satz(const std::string& text, bool strich, size_t von, const std::string& schrift) {
    Layout l(gtk_widget_create_pango_layout(w, nullptr));
    PangoContext* kontext = pango_layout_get_context(l.get());
    cairo_font_options_t* o = cairo_font_options_create();
    cairo_font_options_set_hint_style(o, CAIRO_HINT_STYLE_NONE);
    cairo_font_options_set_hint_metrics(o, CAIRO_HINT_METRICS_OFF);
    pango_cairo_context_set_font_options(kontext, o);
    cairo_font_options_destroy(o);
    pango_context_set_round_glyph_positions(kontext, FALSE);
    pango_context_set_base_dir(kontext, art().vonRechts ? PANGO_DIRECTION_RTL : PANGO_DIRECTION_LTR);
    pango_layout_set_auto_dir(l.get(), FALSE);
    pango_layout_context_changed(l.get());
    PangoFontDescription* f = pango_font_description_from_string(schrift.c_str());
    pango_layout_set_font_description(l.get(), f);
    const double groesse = pango_font_description_get_size(f);
    pango_font_description_free(f);
    const std::string ganz = strich ? text + "-" : text;
    pango_layout_set_text(l.get(), ganz.data(), static_cast<int>(ganz.size()));
    PangoAttrList* angaben = pango_attr_list_new();
    const auto dazu = [&](PangoAttribute* a, size_t ab, size_t bis) {
      a->start_index = static_cast<guint>(ab), a->end_index = static_cast<guint>(bis);
      pango_attr_list_insert(angaben, a);
    };
    // A page has the letters one by one; some fonts make a single sign of "Nr.".
    dazu(pango_attr_font_features_new("liga=0, clig=0, dlig=0"), 0, ganz.size());
    if (art().unterstrichen) dazu(pango_attr_underline_new(PANGO_UNDERLINE_SINGLE), 0, ganz.size());
    if (art().durchgestrichen) dazu(pango_attr_strikethrough_new(TRUE), 0, ganz.size());
    for (const SchreibLauf& r : art().laeufe) {
      const size_t ab = std::max(r.von, von), bis = std::min(r.bis, von + text.size());
      if (ab >= bis) continue;
      const guint16 gruen = r.hoch ? 0xE3E3 : 0xF2F2, rot = r.hoch ? 0xE8E8 : 0xEAEA, blau = r.hoch ? 0xF7F7 : 0xEBEB;
      dazu(pango_attr_scale_new(KLEIN), ab - von, bis - von);
      dazu(pango_attr_rise_new(static_cast<int>(groesse * (r.hoch ? 0.35 : -0.15))), ab - von, bis - von);
      dazu(pango_attr_background_new(rot, gruen, blau), ab - von, bis - von);
    }
    if (!_vorlaeufig.empty()) {
      const size_t ab = std::max(_kern->bis, von), bis = std::min(_kern->bis + _vorlaeufig.size(), von + text.size());
      if (ab < bis) dazu(pango_attr_underline_new(PANGO_UNDERLINE_SINGLE), ab - von, bis - von);
    }
    pango_layout_set_attributes(l.get(), angaben);
    pango_attr_list_unref(angaben);
    pango_layout_set_wrap(l.get(), PANGO_WRAP_WORD_CHAR);
    return l;
  }

  static PangoLayoutLine* zeileVon(const Zeile& z) { return pango_layout_get_line_readonly(z.satz.get(), 0); }
  static double natuerlich(const Zeile& z) {
    PangoRectangle r;
    pango_layout_line_get_extents(zeileVon(z), nullptr, &r);
    return pango_units_to_double(r.width) * z.enger;
  }
  static double glyphe(PangoLayout* l, size_t byte) {  // where it begins
    PangoRectangle r;
    pango_layout_index_to_pos(l, static_cast<int>(byte), &r);
    return pango_units_to_double(std::min(r.x, r.x + r.width));
  }
  static size_t ersteGlyphe(const std::string& text) {
    const size_t i = text.find_first_not_of(" \t");
    return i == std::string::npos ? 0 : i;
  }
  // From the first to the last glyph, before any stretching.
  static double weite(PangoLayout* l, const std::string& text) {
    size_t letztes = text.size();
    while (letztes > 0 && leer(text[letztes - 1])) --letztes;
    return std::fabs(glyphe(l, vorigesZeichen(text, letztes)) - glyphe(l, ersteGlyphe(text)));
  }

  // How much narrower the page's font is than ours: the smallest of all lines, since blanks are only ever wider.
  double schriftFaktor() {
    std::vector<double> werte;
    const std::string& schrift = art().schriftVorher.empty() ? art().schrift : art().schriftVorher;
    for (const SchreibZeile& z : art().zeilen) {
      const std::string text = art().vorlage.substr(z.von, z.bis - z.von);
      if (g_utf8_strlen(text.c_str(), -1) < 4 || z.weite <= 0) continue;
      const double hier = weite(satz(text, false, z.von, schrift).get(), text);
      if (hier <= 0) continue;
      const bool luecken = text.find(' ') != std::string::npos;  // a table's columns make no wide letters
      werte.push_back(luecken ? std::min(z.weite / hier, 1.1) : z.weite / hier);
    }
    if (werte.empty()) return 1;
    std::sort(werte.begin(), werte.end());
    return std::clamp(std::max(werte.front(), 0.9 * werte[werte.size() / 2]), 0.6, 1.6);
  }

  void leerraumDehnen(PangoLayout* l, const std::string& text, double mehr) {
    size_t ende = text.size();
    while (ende > 0 && leer(text[ende - 1])) --ende;
    const size_t anfang = std::min(ersteGlyphe(text), ende);
    const auto n = std::count(text.begin() + static_cast<long>(anfang), text.begin() + static_cast<long>(ende), ' ');
    if (n == 0 || std::fabs(mehr) < 0.05) return;
    PangoAttrList* angaben = pango_attr_list_copy(pango_layout_get_attributes(l));
    for (size_t i = anfang; i < ende; ++i) {
      if (text[i] != ' ') continue;
      PangoAttribute* a = pango_attr_letter_spacing_new(static_cast<int>(std::lround(mehr / double(n) * PANGO_SCALE)));
      a->start_index = static_cast<guint>(i), a->end_index = static_cast<guint>(i + 1);
      pango_attr_list_insert(angaben, a);
    }
    pango_layout_set_attributes(l, angaben);
    pango_attr_list_unref(angaben);
  }

  // A line as it was: where it was, as wide as it was.
  Zeile alte(const std::string& text, const SchreibZeile& alt, size_t von, size_t bis, double y) {
    const std::string teil = text.substr(von, bis - von);
    Zeile z{.von = von, .bis = bis, .x = alt.links, .y = y, .enger = _faktor, .strich = alt.strich};
    z.satz = satz(teil, alt.strich, von);
    const double hier = weite(z.satz.get(), teil);
    if (alt.weite > 0 && hier > 0) {
      // Blanks take what is left, unless the letters would run into each other.
      const auto luecken = static_cast<double>(std::count(teil.begin(), teil.end(), ' '));
      const double mehr = alt.weite / _faktor - hier, engste = -0.1 * art().abstand;
      if (luecken > 0 && !art().gleichmaessig && mehr / luecken > engste) {
        leerraumDehnen(z.satz.get(), teil, mehr);
      } else {
        z.enger = std::clamp(alt.weite / hier, 0.2, 4.0);
      }
    }
    if (const size_t erste = ersteGlyphe(teil))
      z.x -= (glyphe(z.satz.get(), erste) - glyphe(z.satz.get(), 0)) * z.enger;
    return z;
  }

  void setzen() {
    if (!_zeilen.empty() || art().zeilen.empty()) return;
    const SchreibfeldArt& a = art();
    const std::string text = gezeigt();
    _faktor = schriftFaktor();
    const bool gleich = a.zeilenBleiben;
    size_t vorn = 0, hinten = 0;
    if (gleich) {
      const size_t n = std::min(text.size(), a.vorlage.size());
      while (vorn < n && text[vorn] == a.vorlage[vorn]) ++vorn;
      while (hinten < n - vorn && text[text.size() - 1 - hinten] == a.vorlage[a.vorlage.size() - 1 - hinten]) ++hinten;
    }
    const auto grundlinie = [&](size_t nr) {
      if (nr < a.zeilen.size() && gleich) return a.zeilen[nr].grundlinie;
      const size_t letzte = gleich ? a.zeilen.size() - 1 : 0;
      return a.zeilen[letzte].grundlinie + static_cast<double>(nr - letzte) * a.abstand;
    };

    size_t pos = 0;
    const bool unveraendert = gleich && text == a.vorlage;
    for (size_t i = 0; gleich && i < a.zeilen.size(); ++i) {
      const SchreibZeile& z = a.zeilen[i];
      if (!unveraendert && (z.bis >= vorn || i + 1 == a.zeilen.size() || a.zeilen[i + 1].von > vorn)) break;
      _zeilen.push_back(alte(text, z, pos, zeilenEnde(a, i), z.grundlinie));
      pos = i + 1 < a.zeilen.size() ? a.zeilen[i + 1].von : text.size();
    }
    if (unveraendert) return;

    while (true) {
      // Where the old lines begin again, they come back as they were.
      if (gleich && !_zeilen.empty() && pos >= text.size() - hinten) {
        const size_t alt = pos + a.vorlage.size() - text.size();
        const auto ort =
            std::find_if(a.zeilen.begin(), a.zeilen.end(), [&](const SchreibZeile& z) { return z.von == alt; });
        if (ort != a.zeilen.end()) {
          for (auto i = static_cast<size_t>(ort - a.zeilen.begin()); i < a.zeilen.size(); ++i)
            _zeilen.push_back(alte(text, a.zeilen[i], a.zeilen[i].von + text.size() - a.vorlage.size(),
                                   zeilenEnde(a, i) + text.size() - a.vorlage.size(), grundlinie(_zeilen.size())));
          return;
        }
      }
      const size_t umbruch = std::min(text.find('\n', pos), text.size());
      pos = neueZeile(text, pos, umbruch, grundlinie(_zeilen.size()));
      if (pos == umbruch) {
        if (umbruch == text.size()) return;
        ++pos;
      }
    }
  }

  // With the white space before the next line, without a break.
  static size_t zeilenEnde(const SchreibfeldArt& a, size_t i) {
    if (i + 1 >= a.zeilen.size()) return a.vorlage.size();
    const size_t ende = a.zeilen[i + 1].von;
    return ende > a.zeilen[i].von && a.vorlage[ende - 1] == '\n' ? ende - 1 : ende;
  }

  size_t neueZeile(const std::string& text, size_t von, size_t absatzende, double y) {
    const SchreibfeldArt& a = art();
    const bool anfang = von == 0 || text[von - 1] == '\n';
    const double links = a.rechts <= 0 || (anfang && von == 0 && a.ausrichtung == 0) ? a.zeilen[0].links : a.links;
    const double platz = a.rechts > 0 ? std::max(a.rechts - links, 8.0) : 0;
    Zeile z{.von = von, .bis = absatzende, .x = links, .y = y, .enger = _faktor};
    if (platz > 0 && absatzende > von) {
      const Layout probe = satz(text.substr(von, absatzende - von), false, von);
      pango_layout_set_width(probe.get(), static_cast<int>(platz / _faktor * PANGO_SCALE) + 1);
      z.bis = von + static_cast<size_t>(std::max(1, pango_layout_get_line_readonly(probe.get(), 0)->length));
    }
    const std::string teil = text.substr(z.von, z.bis - z.von);
    z.satz = satz(teil, false, von);
    if (platz > 0) {
      const std::string sichtbar = ohneLeerraumAmEnde(teil);
      const double breite = sichtbar.empty() ? 0 : breiteVon(sichtbar, von) * _faktor;
      if (a.block && z.bis < absatzende) {
        leerraumDehnen(z.satz.get(), teil, (platz - breite) / _faktor);
      } else {
        z.x += std::max(0.0, platz - breite) * ausrichtungVon();
      }
    }
    const size_t bis = z.bis;
    _zeilen.push_back(std::move(z));
    return bis;
  }

  double breiteVon(const std::string& text, size_t von) {
    PangoRectangle r;
    const Layout l = satz(text, false, von);
    pango_layout_get_extents(l.get(), nullptr, &r);
    return pango_units_to_double(r.width);
  }

  // Text that runs from right to left begins there.
  double ausrichtungVon() const { return art().vonRechts && art().ausrichtung == 0 ? 1 : art().ausrichtung; }

  std::vector<SchreibZeile> gesetzteZeilen() {
    setzen();
    const std::string text = gezeigt();
    std::vector<SchreibZeile> aus;
    for (const Zeile& z : _zeilen) {
      const std::string teil = text.substr(z.von, z.bis - z.von);
      aus.push_back({z.von, z.bis, z.x, z.y, teil.empty() ? 0 : weite(z.satz.get(), teil) * z.enger, z.strich});
    }
    return aus;
  }

  // ---------------------------------------------------------------- places

  size_t zeileMit(size_t byte) const {
    size_t i = 0;
    while (i + 1 < _zeilen.size() && _zeilen[i + 1].von <= byte) ++i;
    return i;
  }
  double xVon(const Zeile& z, size_t byte) const {
    int x = 0;
    pango_layout_line_index_to_x(zeileVon(z), static_cast<int>(std::min(byte, z.bis) - z.von), FALSE, &x);
    return z.x + pango_units_to_double(x) * z.enger;
  }
  size_t inZeile(const Zeile& z, double x) const {
    int byte = 0, dahinter = 0;
    pango_layout_line_x_to_index(zeileVon(z), static_cast<int>((x - z.x) / z.enger * PANGO_SCALE), &byte, &dahinter);
    const char* text = pango_layout_get_text(z.satz.get());
    const auto stelle = static_cast<size_t>(g_utf8_offset_to_pointer(text + byte, dahinter) - text);
    size_t bis = z.von + std::min(stelle, z.bis - z.von);
    // Behind the blank at its end, the cursor would stand in the next line.
    const std::string& s = _kern->text;
    if (bis == z.bis && bis > z.von && bis < s.size() && s[bis] != '\n' && leer(s[bis - 1])) --bis;
    return bis;
  }
  size_t stelleBei(Punkt p) {
    setzen();
    if (_zeilen.empty()) return 0;
    size_t beste = 0;
    for (size_t i = 0; i < _zeilen.size(); ++i)
      if (p.y > _zeilen[i].y - art().abstand * 0.8) beste = i;
    return std::min(inZeile(_zeilen[beste], p.x), _kern->text.size());
  }

  std::pair<double, double> hoehen() const {  // of a line, above and below its baseline
    const double g = art().abstand > 0 ? art().abstand : 14;
    return {0.8 * g, 0.25 * g};
  }

  void auswahlMalen(cairo_t* c, const Zeile& z, size_t von, size_t bis) const {
    if (z.bis < von || z.von > bis) return;
    const auto [hoch, tief] = hoehen();
    int* stuecke = nullptr;
    int n = 0;
    pango_layout_line_get_x_ranges(zeileVon(z), static_cast<int>(std::max(von, z.von) - z.von),
                                   static_cast<int>(std::min(bis, z.bis) - z.von), &stuecke, &n);
    // The ranges count from the layout's edge, and so does the line: it is the only one.
    for (int i = 0; i < n; ++i)
      cairo_rectangle(c, z.x + pango_units_to_double(stuecke[2 * i]) * z.enger, z.y - hoch,
                      pango_units_to_double(stuecke[2 * i + 1] - stuecke[2 * i]) * z.enger, hoch + tief);
    g_free(stuecke);
  }

  void cursorMalen(cairo_t* c) {
    if (_zeilen.empty()) return;
    const size_t byte = _kern->bis + _vorlaeufigOrt;
    const Zeile& z = _zeilen[zeileMit(byte)];
    const auto [hoch, tief] = hoehen();
    const double x = std::round(xVon(z, byte));
    nehmen(c, art().farbe | 0xff000000);
    cairo_rectangle(c, x - 0.5, z.y - hoch, 2, hoch + tief);
    cairo_fill(c);
    if (!_im) return;
    const Punkt p = imFenster(w);
    const GdkRectangle ort{static_cast<int>(p.x + x), static_cast<int>(p.y + z.y - hoch), 1,
                           static_cast<int>(hoch + tief)};
    gtk_im_context_set_cursor_location(_im, &ort);
  }

  ZeigerArt gesten() {
    ZeigerArt z;
    z.auf = [this](const Zeiger& p) {
      if (p.taste != 1) return false;
      if (art().nurLesen) return true;
      fokusSetzen(*this);
      verfahrenLeeren();
      const size_t hier = stelleBei(p.ort);
      if (p.klicks == 2) {
        const auto [von, bis] = wort(hier);
        auswahlSetzen(von, bis);
      } else if (p.klicks > 2) {
        const std::string& s = _kern->text;
        const size_t davor = hier > 0 ? s.rfind('\n', hier - 1) : std::string::npos;
        auswahlSetzen(davor == std::string::npos ? 0 : davor + 1, std::min(s.find('\n', hier), s.size()));
      } else {
        auswahlSetzen(p.umschalt() ? _kern->von : hier, hier);
      }
      return true;
    };
    z.bewegt = [this](const Zeiger& p) {
      if (!art().nurLesen) auswahlSetzen(_kern->von, stelleBei(p.ort));
    };
    z.ab = [this](const Zeiger&) {
      const auto [von, bis] = std::minmax(_kern->von, _kern->bis);
      if (von != bis) Ablagebrett::auswahlSetzen(_kern->text.substr(von, bis - von));
      art().beiKlick();
    };
    z.mittelTipp = [this](const Zeiger& p) { auswahlEinfuegen(p.ort); };
    z.zweitTipp = [this](Zeiger p) { menue(p.fenster); };
    return z;
  }

  // What is selected here or in another program.
  void auswahlEinfuegen(Punkt ort) {
    if (art().nurLesen) return;
    fokusSetzen(*this);
    verfahrenLeeren();
    const size_t hier = stelleBei(ort);
    auswahlSetzen(hier, hier);
    gtk_clipboard_request_text(
        gtk_clipboard_get(GDK_SELECTION_PRIMARY),
        [](GtkClipboard*, const gchar* text, gpointer daten) {
          const std::unique_ptr<std::weak_ptr<Element*>> ich(static_cast<std::weak_ptr<Element*>*>(daten));
          if (const auto p = ich->lock(); p && *p && text)
            static_cast<SchreibElement*>(*p)->ersetzen(ostrel::ersetzt(text, "\r", ""));
        },
        new std::weak_ptr<Element*>(ich()));
  }

  void auswahlSetzen(size_t von, size_t bis) {
    _kern->von = von, _kern->bis = bis;
    _spalte.reset();
    cursorVorlesen(*this);
    neuMalen();
  }

  std::pair<size_t, size_t> wort(size_t hier) const {
    const std::string& s = _kern->text;
    const auto trennt = [&](size_t i) { return g_unichar_isalnum(g_utf8_get_char(s.c_str() + i)) == 0; };
    size_t von = hier, bis = hier;
    while (von > 0 && !trennt(vorigesZeichen(s, von))) von = vorigesZeichen(s, von);
    while (bis < s.size() && !trennt(bis)) bis = naechstesZeichen(s, bis);
    return {von, bis};
  }

  // ---------------------------------------------------------------- writing

  GtkIMContext* verfahren() {
    if (_im) return _im;
    _im = gtk_im_multicontext_new();
    gtk_im_context_set_client_window(_im, gtk_widget_get_window(w));
    g_signal_connect(_im, "commit", G_CALLBACK(+[](GtkIMContext*, const char* text, SchreibElement* e) {
                       e->_vorlaeufig.clear();
                       e->_vorlaeufigOrt = 0;
                       e->ersetzen(text);
                     }),
                     this);
    g_signal_connect(_im, "preedit-changed", G_CALLBACK(+[](GtkIMContext* im, SchreibElement* e) {
                       gchar* text = nullptr;
                       int ort = 0;
                       gtk_im_context_get_preedit_string(im, &text, nullptr, &ort);
                       e->_vorlaeufig = text;
                       e->_vorlaeufigOrt = static_cast<size_t>(g_utf8_offset_to_pointer(text, ort) - text);
                       g_free(text);
                       e->veraltet();
                     }),
                     this);
    if (fokus) gtk_im_context_focus_in(_im);
    return _im;
  }

  void verfahrenLeeren() {
    if (_im) gtk_im_context_reset(_im);
    if (_vorlaeufig.empty()) return;
    _vorlaeufig.clear();
    _vorlaeufigOrt = 0;
    veraltet();
  }

  void ersetzen(const std::string& text) {
    if (art().nurLesen) return;
    const auto [von, bis] = std::minmax(_kern->von, _kern->bis);
    ersetzen(von, bis, text);
  }
  void ersetzen(size_t von, size_t bis, const std::string& text) {
    std::string neu = _kern->text;
    const std::string weg = neu.substr(von, bis - von);
    neu.replace(von, bis - von, text);
    _kern->vomFeld(std::move(neu), von + text.size(), von + text.size());
    aenderungVorlesen(*this, von, weg, text);
    cursorVorlesen(*this);
    _spalte.reset();
    veraltet();
    if (std::exchange(_gemerkt, true)) return;
    Schleife::instanz().spaeter([ich = ich(), this] {
      if (const auto p = ich.lock(); p && *p && std::exchange(_gemerkt, false)) art().beiAenderung(_kern->text);
    });
  }

  void gehen(size_t nach, bool auswaehlen) { auswahlSetzen(auswaehlen ? _kern->von : nach, nach); }

  // One step as it is seen: in right-to-left text the cursor goes the other way through the characters.
  size_t daneben(int richtung) {
    const size_t hier = _kern->bis, nr = zeileMit(hier);
    const Zeile& z = _zeilen[nr];
    int byte = 0, dahinter = 0;
    pango_layout_move_cursor_visually(z.satz.get(), TRUE, static_cast<int>(std::min(hier, z.bis) - z.von), 0, richtung,
                                      &byte, &dahinter);
    const bool rtl = zeileVon(z)->resolved_dir == PANGO_DIRECTION_RTL;
    const bool vor = (richtung > 0) != rtl;
    if (byte < 0 || byte == G_MAXINT)
      return vor ? naechstesZeichen(_kern->text, hier) : vorigesZeichen(_kern->text, hier);
    const char* text = pango_layout_get_text(z.satz.get());
    const auto neu = static_cast<size_t>(g_utf8_offset_to_pointer(text + byte, dahinter) - text) + z.von;
    return std::min(neu, _kern->text.size());
  }

  size_t wortweise(size_t i, bool vor) const {
    const std::string& s = _kern->text;
    const auto buchstabe = [&](size_t k) { return g_unichar_isalnum(g_utf8_get_char(s.c_str() + k)) != 0; };
    if (vor) {
      while (i < s.size() && !buchstabe(i)) i = naechstesZeichen(s, i);
      while (i < s.size() && buchstabe(i)) i = naechstesZeichen(s, i);
    } else {
      while (i > 0 && !buchstabe(vorigesZeichen(s, i))) i = vorigesZeichen(s, i);
      while (i > 0 && buchstabe(vorigesZeichen(s, i))) i = vorigesZeichen(s, i);
    }
    return i;
  }

  void zeilenweise(int richtung, bool auswaehlen) {
    const size_t nr = zeileMit(_kern->bis);
    const double x = _spalte.value_or(xVon(_zeilen[nr], _kern->bis));
    if (richtung < 0 && nr == 0) return gehen(0, auswaehlen);
    if (richtung > 0 && nr + 1 == _zeilen.size()) return gehen(_kern->text.size(), auswaehlen);
    gehen(inZeile(_zeilen[nr + static_cast<size_t>(richtung)], x), auswaehlen);
    _spalte = x;
  }

  bool befehl(const Taste& t) {
    setzen();
    if (_zeilen.empty()) return false;
    const std::string& s = _kern->text;
    const auto [von, bis] = std::minmax(_kern->von, _kern->bis);
    const bool mit = t.umschalt(), schreibbar = !art().nurLesen;
    switch (t.wert) {
      case taste::links:
      case taste::rechts:
        if (t.strg()) return gehen(wortweise(_kern->bis, t.wert == taste::rechts), mit), true;
        if (!mit && von != bis) return gehen(t.wert == taste::links ? von : bis, false), true;
        return gehen(daneben(t.wert == taste::links ? -1 : 1), mit), true;
      case taste::oben:
      case taste::unten:
        return zeilenweise(t.wert == taste::oben ? -1 : 1, mit), true;
      case taste::pos1:
        return gehen(t.strg() ? 0 : _zeilen[zeileMit(_kern->bis)].von, mit), true;
      case taste::ende: {
        const Zeile& z = _zeilen[zeileMit(_kern->bis)];
        size_t ende = t.strg() ? s.size() : z.bis;
        if (!t.strg() && ende < s.size() && s[ende] != '\n' && ende > z.von && leer(s[ende - 1])) --ende;
        return gehen(ende, mit), true;
      }
      case taste::rueck:
      case taste::entf: {
        if (!schreibbar) return true;
        if (von != bis) return ersetzen(von, bis, ""), true;
        const bool vor = t.wert == taste::entf;
        const size_t ziel = t.strg() ? wortweise(bis, vor) : vor ? naechstesZeichen(s, bis) : vorigesZeichen(s, bis);
        if (ziel != bis) ersetzen(std::min(ziel, bis), std::max(ziel, bis), "");
        return true;
      }
      case taste::enter:
        if (schreibbar && !t.strg()) ersetzen("\n");
        return schreibbar && !t.strg();
      default:
        break;
    }
    if (!t.strg() || t.alt()) return false;
    if (t.wert == 'a') return auswahlSetzen(0, s.size()), true;
    if (t.wert == 'c') return kopieren(), true;
    if (t.wert == 'x') return ausschneiden(), true;
    if (t.wert == 'v') return einfuegen(), true;
    return false;
  }

  void kopieren() const {
    const auto [von, bis] = std::minmax(_kern->von, _kern->bis);
    if (von != bis) Ablagebrett::textSetzen(_kern->text.substr(von, bis - von));
  }
  void ausschneiden() {
    kopieren();
    if (_kern->von != _kern->bis) ersetzen("");
  }
  void einfuegen() {
    starten([](std::weak_ptr<Element*> ich, SchreibElement* selbst) -> Aufgabe<> {
      const auto text = co_await Ablagebrett::text();
      const auto p = ich.lock();
      if (p && *p && text && !text->empty()) selbst->ersetzen(ostrel::ersetzt(*text, "\r", ""));
    }(ich(), this));
  }

  void menue(Punkt ort) {
    if (art().nurLesen) return;
    fokusSetzen(*this);
    starten([](std::weak_ptr<Element*> ich, SchreibElement* selbst, Punkt ort) -> Aufgabe<> {
      const size_t von = selbst->_kern->von, bis = selbst->_kern->bis;
      const auto wahl = co_await feldmenueZeigen(
          ort,
          {.auswahl = von != bis, .eigene = selbst->art().menue ? selbst->art().menue() : std::vector<MenueZeile>{}});
      const auto p = ich.lock();
      if (!wahl || !p || !*p) co_return;
      fokusSetzen(*selbst);
      selbst->auswahlSetzen(von, bis);
      if (*wahl == "rueckgaengig") {
        selbst->_kern->schritt(true);
      } else if (*wahl == "ausschneiden") {
        selbst->ausschneiden();
      } else if (*wahl == "kopieren") {
        selbst->kopieren();
      } else if (*wahl == "einfuegen") {
        selbst->einfuegen();
      } else if (*wahl == "loeschen") {
        selbst->ersetzen("");
      } else if (*wahl == "alles_auswaehlen") {
        selbst->auswahlSetzen(0, selbst->_kern->text.size());
      } else {
        selbst->art().beiMenue(*wahl);
      }
    }(ich(), this, ort));
  }

  std::vector<Zeile> _zeilen;  // none: to be set
  double _faktor = 1;
  std::optional<double> _spalte;  // where going up and down began
  std::string _vorlaeufig;        // of an input method, at the cursor
  size_t _vorlaeufigOrt = 0;
  GtkIMContext* _im = nullptr;
  std::shared_ptr<TextKern> _kern;
  std::shared_ptr<FokusKern> _griff;
  mutable std::unique_ptr<ZeigerArt> _zeiger;
  bool _gemerkt = false;
};

}  // namespace

Knoten Schreibfeld(SchreibfeldArt art) { return knoten<SchreibElement>(std::move(art)).rolle(Rolle::feld); }

}  // namespace ostrel
