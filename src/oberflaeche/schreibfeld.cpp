/*
 * Sets editable text where the lines of a template stood: lines that an edit leaves alone keep
 * their place and width, the others are broken and aligned anew. setzen() does this only while
 * zeilen is empty, so whoever needs lines calls it first, and anwenden() ends with veraltet().
 * Every layout comes from satz(), in the units of our font; _faktor, or a line's own enger, turns
 * these into the measures of the page. Painting and moving the cursor both report its place
 * through beiCursor, and share cursorFolgen so that one move is told once.
 */
#include "oberflaeche/schreibfeld.h"

#include <algorithm>
#include <cmath>

#include "grund/ligaturen.h"
#include "grund/text.h"
#include "oberflaeche/kern/flaeche.h"
#include "oberflaeche/schreiben/schreibwerk.h"

namespace ostrel {
namespace {

constexpr double KLEIN = 0.6;  // size of raised and lowered text

// Two kinds of byte offsets meet here: those of zeilen count in gezeigt(), which includes what an
// input method is composing, those of art().zeilen count in art().vorlage. Behind an edit they
// differ by the difference of the two lengths.
class SchreibElement : public ElementMit<SchreibElement, SchreibfeldArt, Schreibwerk> {
 public:
  void anwenden(const SchreibfeldArt* alt) override {
    const SchreibfeldArt& a = art();
    if (alt && alt->vorlage != a.vorlage) cursorFolgen = true;  // its lines may break elsewhere now
    regelnSetzen({.steuerung = a.steuerung,
                  .fokus = a.fokus,
                  .nurLesen = a.nurLesen,
                  .ohneTabs = true,
                  .menue = a.menue,
                  .beiMenue = a.beiMenue,
                  .beiAenderung = a.beiAenderung,
                  .tasten = a.tasten,
                  .beiKlick = a.beiKlick});
    if (a.griff) a.griff->zeilen = [this] { return gesetzteZeilen(); };
    veraltet();
  }

  void ende() override {
    // The function in the grip holds a bare this, so it has to go before the element does.
    if (art().griff) *art().griff = {};
    Schreibwerk::ende();
  }

  bool fokussierbar() const override { return !art().nurLesen; }
  bool fest(Punkt p) const override { return !art().fussFrei || zeilen.empty() || p.y <= zeilen.back().y; }

  void malen(cairo_t* c, double b, double h) override {
    Schreibwerk::malen(c, b, h);
    // The order matters: without focus or lines the flag stays set for a later painting, and only
    // the exchange uses it up.
    if (!fokus || zeilen.empty() || !std::exchange(cursorFolgen, false) || !art().beiCursor) return;
    // The place is worked out now and the callback copied, so the later call needs nothing of this
    // element.
    Schleife::instanz().spaeter([bei = art().beiCursor, ort = cursorImFenster()] { bei(ort); });
  }

  // Out of view nothing is painted: who types there sees it nevertheless.
  void cursorBewegt() override {
    Schreibwerk::cursorBewegt();
    if (!fokus || !art().beiCursor) return;
    // The element may be gone when this runs, hence the handle that is locked first. If malen()
    // has told the place already, the flag is down and nothing happens.
    nachBild([ich = ich(), this] {
      const auto p = ich.lock();
      if (!p || !*p || !fokus || !std::exchange(cursorFolgen, false)) return;
      setzen();
      if (!zeilen.empty()) art().beiCursor(cursorImFenster());
    });
  }

  Masse messen(bool breite, int) override {
    setzen();
    double b = art().breite, h = 0;
    for (const Feldzeile& z : zeilen) {
      b = std::max(b, z.x + natuerlich(z) + 3);
      h = std::max(h, z.y);
    }
    // The height reaches from the top to the lowest baseline plus unten, but is never less than
    // hoehe.
    const int wert = int(std::ceil(breite ? b : std::max(h + art().unten, art().hoehe)));
    return {wert, wert};
  }

 private:
  Layout zeileSetzen(const Feldzeile& z) const override {
    // Without stretched blanks; lines from setzen() therefore bring their satz along.
    return satz(gezeigt().substr(z.von, z.bis - z.von), z.strich, z.von);
  }
  uint32_t schriftfarbe() const override { return art().farbe; }
  std::pair<double, double> hoehen() const override {
    // With an abstand of 20 a line reaches 16 above its baseline and 5 below; without one, 14 is
    // taken.
    const double g = art().abstand > 0 ? art().abstand : 14;
    return {0.8 * g, 0.25 * g};
  }
  void platzhalterMalen(cairo_t* c) const override {
    if (art().platzhalter.empty()) return;
    cairo_move_to(c, zeilen[0].x, zeilen[0].y);
    // The line belongs to the layout, and the temporary lives just until this statement ends.
    pango_cairo_show_layout_line(c, pango_layout_get_line_readonly(satz(art().platzhalter, false).get(), 0));
  }

  // ---------------------------------------------------------------- setting the lines

  Layout satz(const std::string& text, bool strich, size_t von = 0) const {
    return satz(text, strich, von, art().schrift);
  }
  Layout satz(const std::string& text, bool strich, size_t von, const std::string& schrift) const {
    Layout l(gtk_widget_create_pango_layout(w, nullptr));
    PangoContext* kontext = pango_layout_get_context(l.get());
    // Hinted or rounded advances would change with the scale, while the widths here are compared
    // with those of the template and multiplied by factors.
    cairo_font_options_t* o = cairo_font_options_create();
    cairo_font_options_set_hint_style(o, CAIRO_HINT_STYLE_NONE);
    cairo_font_options_set_hint_metrics(o, CAIRO_HINT_METRICS_OFF);
    pango_cairo_context_set_font_options(kontext, o);
    cairo_font_options_destroy(o);
    pango_context_set_round_glyph_positions(kontext, FALSE);
    const bool vonRechts = art().jedeFuerSich ? absatzVonRechts(von) : art().vonRechts;
    pango_context_set_base_dir(kontext, vonRechts ? PANGO_DIRECTION_RTL : PANGO_DIRECTION_LTR);
    // Pango would otherwise choose a direction from this piece alone, against the paragraph's.
    pango_layout_set_auto_dir(l.get(), FALSE);
    // The layout exists already, so it has to be told that its context has changed.
    pango_layout_context_changed(l.get());
    PangoFontDescription* f = pango_font_description_from_string(schrift.c_str());
    pango_layout_set_font_description(l.get(), f);
    const double groesse = pango_font_description_get_size(f);
    pango_font_description_free(f);
    // The hyphen comes last, so the offsets of the text itself stay right.
    const std::string ganz = strich ? text + "-" : text;
    pango_layout_set_text(l.get(), ganz.data(), int(ganz.size()));
    PangoAttrList* angaben = pango_attr_list_new();
    const auto dazu = [&](PangoAttribute* a, size_t ab, size_t bis) {
      a->start_index = guint(ab), a->end_index = guint(bis);
      pango_attr_list_insert(angaben, a);
    };
    dazu(ohneLigaturen(), 0, ganz.size());
    if (art().unterstrichen) dazu(pango_attr_underline_new(PANGO_UNDERLINE_SINGLE), 0, ganz.size());
    if (art().durchgestrichen) dazu(pango_attr_strikethrough_new(TRUE), 0, ganz.size());
    for (const SchreibLauf& r : art().laeufe) {
      // Clips the run to this piece and counts from its start: for bytes 20 to 30, a run from 25
      // to 40 marks 5 to 10.
      const size_t ab = std::max(r.von, von), bis = std::min(r.bis, von + text.size());
      if (ab >= bis) continue;
      const guint16 gruen = r.hoch ? 0xE3E3 : 0xF2F2, rot = r.hoch ? 0xE8E8 : 0xEAEA, blau = r.hoch ? 0xF7F7 : 0xEBEB;
      dazu(pango_attr_scale_new(KLEIN), ab - von, bis - von);
      dazu(pango_attr_rise_new(int(groesse * (r.hoch ? 0.35 : -0.15))), ab - von, bis - von);
      dazu(pango_attr_background_new(rot, gruen, blau), ab - von, bis - von);
    }
    vorlaeufigesMarken(angaben, von, text.size());
    pango_layout_set_attributes(l.get(), angaben);
    pango_attr_list_unref(angaben);
    // Has an effect only once a width is set, as neueZeile() does for its probe.
    pango_layout_set_wrap(l.get(), PANGO_WRAP_WORD_CHAR);
    return l;
  }

  // A line that was broken reads as the one before it.
  bool absatzVonRechts(size_t ort) const {
    const std::string text = gezeigt();
    // Searching from ort - 1 finds a break directly before ort, too: in "ab\ncd", byte 3 finds the
    // one at 2, so the paragraph begins at 3. Without a break after it, substr stops at the end of
    // the text.
    const size_t davor = ort > 0 ? text.rfind('\n', ort - 1) : text.npos, von = davor == text.npos ? 0 : davor + 1;
    const std::string absatz = text.substr(von, text.find('\n', von) - von);
    return pango_find_base_dir(absatz.data(), int(absatz.size())) == PANGO_DIRECTION_RTL;
  }

  double natuerlich(const Feldzeile& z) const {
    PangoRectangle r;
    pango_layout_line_get_extents(zeileVon(z), nullptr, &r);
    return pango_units_to_double(r.width) * z.enger;
  }
  static double glyphe(PangoLayout* l, size_t byte) {  // where it begins
    PangoRectangle r;
    pango_layout_index_to_pos(l, int(byte), &r);
    // Glyphs that read from the right have a negative width and x at their right edge; the smaller
    // value is the left edge either way.
    return pango_units_to_double(std::min(r.x, r.x + r.width));
  }
  static size_t ersteGlyphe(const std::string& text) {
    const size_t i = text.find_first_not_of(" \t");
    return i == std::string::npos ? 0 : i;
  }
  static double letzteGlyphe(PangoLayout* l, const std::string& text) {
    size_t letztes = text.size();
    while (letztes > 0 && leerzeichen(text[letztes - 1])) --letztes;
    return glyphe(l, vorigesZeichen(text, letztes));
  }
  static double linkesteGlyphe(PangoLayout* l, const std::string& text) {
    std::optional<double> aus;
    for (size_t i = text.size(); i > 0;) {
      i = vorigesZeichen(text, i);
      if (!leerzeichen(text[i])) aus = std::min(aus.value_or(HUGE_VAL), glyphe(l, i));
    }
    return aus.value_or(0);
  }
  // From the first to the last glyph, before any stretching.
  static double weite(PangoLayout* l, const std::string& text) {
    // Measured between left edges, so the last letter's own width is not in it, and a single
    // letter gives 0. Callers check for that before they divide. From right to left the difference
    // is negative, hence fabs.
    return std::fabs(letzteGlyphe(l, text) - glyphe(l, ersteGlyphe(text)));
  }

  // How much narrower the page's font is than ours: the smallest of all lines, since blanks are only ever wider.
  double schriftFaktor() {
    std::vector<double> werte;
    // Measured in the font the template had, if one is given, although the lines are set in
    // schrift.
    const std::string& schrift = art().schriftVorher.empty() ? art().schrift : art().schriftVorher;
    for (const SchreibZeile& z : art().zeilen) {
      const std::string text = art().vorlage.substr(z.von, z.bis - z.von);
      // Very short lines say too little, and those without a width nothing.
      if (g_utf8_strlen(text.c_str(), -1) < 4 || z.weite <= 0) continue;
      const double hier = weite(satz(text, false, z.von, schrift).get(), text);
      if (hier <= 0) continue;
      const bool luecken = text.find(' ') != std::string::npos;  // a table's columns make no wide letters
      werte.push_back(luecken ? std::min(z.weite / hier, 1.1) : z.weite / hier);
    }
    if (werte.empty()) return 1;
    std::sort(werte.begin(), werte.end());
    // One odd line must not shrink all: of 0.9, 0.95 and 1.0 the smallest counts, but of 0.5, 0.95
    // and 1.0 it is 0.855, nine tenths of the middle one.
    return std::clamp(std::max(werte.front(), 0.9 * werte[werte.size() / 2]), 0.6, 1.6);
  }

  void leerraumDehnen(PangoLayout* l, const std::string& text, double mehr) {
    size_t ende = text.size();
    while (ende > 0 && leerzeichen(text[ende - 1])) --ende;
    const size_t anfang = std::min(ersteGlyphe(text), ende);
    // Only blanks between the first and the last visible letter share the extra: 6 over 3 blanks
    // gives each 2, and a negative amount narrows them. It is in layout units, before enger.
    const auto n = std::count(text.begin() + long(anfang), text.begin() + long(ende), ' ');
    if (n == 0 || std::fabs(mehr) < 0.05) return;
    // Setting a list replaces the old one, so the copy keeps underlines, runs and marks.
    PangoAttrList* angaben = pango_attr_list_copy(pango_layout_get_attributes(l));
    for (size_t i = anfang; i < ende; ++i) {
      if (text[i] != ' ') continue;
      PangoAttribute* a = pango_attr_letter_spacing_new(int(std::lround(mehr / double(n) * PANGO_SCALE)));
      a->start_index = guint(i), a->end_index = guint(i + 1);
      pango_attr_list_insert(angaben, a);
    }
    pango_layout_set_attributes(l, angaben);
    pango_attr_list_unref(angaben);
  }

  // A line as it was: where it was, as wide as it was.
  Feldzeile alte(const std::string& text, const SchreibZeile& alt, size_t von, size_t bis, double y) {
    const std::string teil = text.substr(von, bis - von);
    Feldzeile z{.von = von, .bis = bis, .x = alt.links, .y = y, .enger = _faktor, .strich = alt.strich};
    z.satz = satz(teil, alt.strich, von);
    const double hier = weite(z.satz.get(), teil);
    if (alt.weite > 0 && hier > 0) {
      // Blanks take what is left, unless the letters would run into each other.
      const auto luecken = double(std::count(teil.begin(), teil.end(), ' '));
      // An old width of 190 at a factor of 0.95 needs 200 in the layout. If the letters take 194,
      // three blanks get 2 each, and painting at 0.95 gives 190 again.
      const double mehr = alt.weite / _faktor - hier, engste = -0.1 * art().abstand;
      if (luecken > 0 && !art().gleichmaessig && mehr / luecken > engste) {
        leerraumDehnen(z.satz.get(), teil, mehr);
      } else {
        // Here the whole line is scaled, letters too, and its own ratio takes the place of
        // _faktor.
        z.enger = std::clamp(alt.weite / hier, 0.2, 4.0);
      }
    }
    // Where two directions meet, others may stand further left than the first and the last one, whose places a page's
    // text tells.
    if (!teil.empty())
      z.x -=
          z.enger * (alt.weite > 0 ? std::min(glyphe(z.satz.get(), ersteGlyphe(teil)), letzteGlyphe(z.satz.get(), teil))
                                   : linkesteGlyphe(z.satz.get(), teil));
    // x is now where the layout begins, not its first glyph: with links 50, a glyph at 8 and enger
    // 0.5 it is 46, and the glyph lands on 50.
    return z;
  }

  void setzen() override {
    // Without a template line there is nothing to set by: baselines and left edges start from the
    // first one.
    if (!zeilen.empty() || art().zeilen.empty()) return;
    const SchreibfeldArt& a = art();
    const std::string text = gezeigt();
    _faktor = schriftFaktor();
    const bool gleich = a.zeilenBleiben;
    size_t vorn = 0, hinten = 0;
    if (gleich) {
      // Limits both counts so that they never overlap: from "aa" to "aaa", vorn takes 2 and hinten
      // gets 0, not 2.
      const size_t n = std::min(text.size(), a.vorlage.size());
      while (vorn < n && text[vorn] == a.vorlage[vorn]) ++vorn;
      while (hinten < n - vorn && text[text.size() - 1 - hinten] == a.vorlage[a.vorlage.size() - 1 - hinten]) ++hinten;
    }
    const auto grundlinie = [&](size_t nr) {
      if (nr < a.zeilen.size() && gleich) return a.zeilen[nr].grundlinie;
      // Lines beyond the old ones follow at abstand: after three lines, the last at 100, with 12
      // between them, number 4 counted from 0 stands at 124. If lines do not stay, all are counted
      // from the first.
      const size_t letzte = gleich ? a.zeilen.size() - 1 : 0;
      return a.zeilen[letzte].grundlinie + double(nr - letzte) * a.abstand;
    };

    size_t pos = 0;
    const bool unveraendert = gleich && text == a.vorlage;
    for (size_t i = 0; gleich && i < a.zeilen.size(); ++i) {
      const SchreibZeile& z = a.zeilen[i];
      // A line stays only if it ends before the edit and the next begins no later than it. The
      // last is never kept after an edit, because zeilenEnde() gives it the template's length.
      // Kept lines are not broken again, even if a word would now fit.
      if (!unveraendert && (z.bis >= vorn || i + 1 == a.zeilen.size() || a.zeilen[i + 1].von > vorn)) break;
      zeilen.push_back(alte(text, z, pos, zeilenEnde(a, i), z.grundlinie));
      pos = i + 1 < a.zeilen.size() ? a.zeilen[i + 1].von : text.size();
    }
    if (unveraendert) return;

    while (true) {
      // Where the old lines begin again, they come back as they were.
      if (gleich && !zeilen.empty() && pos >= text.size() - hinten) {
        // The same place in the template: with 100 bytes there and 103 here, 63 becomes 60. If an
        // old line begins at 60, it and all after it return, 3 bytes further on.
        const size_t alt = pos + a.vorlage.size() - text.size();
        const auto ort =
            std::find_if(a.zeilen.begin(), a.zeilen.end(), [&](const SchreibZeile& z) { return z.von == alt; });
        if (ort != a.zeilen.end()) {
          // Baselines go by the number of lines set so far, so one line more moves the rest down.
          for (auto i = size_t(ort - a.zeilen.begin()); i < a.zeilen.size(); ++i)
            zeilen.push_back(alte(text, a.zeilen[i], a.zeilen[i].von + text.size() - a.vorlage.size(),
                                  zeilenEnde(a, i) + text.size() - a.vorlage.size(), grundlinie(zeilen.size())));
          return;
        }
      }
      const size_t umbruch = std::min(text.find('\n', pos), text.size());
      pos = neueZeile(text, pos, umbruch, grundlinie(zeilen.size()));
      // At the end of a paragraph the break is stepped over. Text that ends in one, or is empty,
      // still gets an empty line, where the cursor can stand.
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
    // If the next line begins at 12 and byte 11 is a break, this one ends at 11; after a blank it
    // ends at 12.
    return ende > a.zeilen[i].von && a.vorlage[ende - 1] == '\n' ? ende - 1 : ende;
  }

  size_t neueZeile(const std::string& text, size_t von, size_t absatzende, double y) {
    const SchreibfeldArt& a = art();
    const bool anfang = von == 0 || text[von - 1] == '\n';
    // The first line keeps its own indent when aligned left; without a right edge all lines take
    // it.
    const double links = a.rechts <= 0 || (anfang && von == 0 && a.ausrichtung == 0) ? a.zeilen[0].links : a.links;
    const double platz = a.rechts > 0 ? std::max(a.rechts - links, 8.0) : 0;
    Feldzeile z{.von = von, .bis = absatzende, .x = links, .y = y, .enger = _faktor};
    if (platz > 0 && absatzende > von) {
      const Layout probe = satz(text.substr(von, absatzende - von), false, von);
      // The width is in layout units, so 190 at a factor of 0.95 allows 200. The added unit makes
      // up for rounding down, which could break a line that just fits.
      pango_layout_set_width(probe.get(), int(platz / _faktor * PANGO_SCALE) + 1);
      // At least one byte, or the loop in setzen() would never get on.
      z.bis = von + size_t(std::max(1, pango_layout_get_line_readonly(probe.get(), 0)->length));
    }
    const std::string teil = text.substr(z.von, z.bis - z.von);
    z.satz = satz(teil, false, von);
    if (platz > 0) {
      const std::string sichtbar = ohneLeerraumAmEnde(teil);
      const double breite = sichtbar.empty() ? 0 : breiteVon(sichtbar, von) * _faktor;
      // The last line of a paragraph is not stretched; it is aligned like text without block.
      if (a.block && z.bis < absatzende) {
        leerraumDehnen(z.satz.get(), teil, (platz - breite) / _faktor);
      } else {
        // With 200 of room, a width of 180 and an alignment of 0.5, the line moves by 10. One that
        // is too wide stays at the left edge.
        z.x += std::max(0.0, platz - breite) * ausrichtungVon();
      }
    }
    const size_t bis = z.bis;
    zeilen.push_back(std::move(z));
    return bis;
  }

  double breiteVon(const std::string& text, size_t von) {
    PangoRectangle r;
    const Layout l = satz(text, false, von);
    pango_layout_get_extents(l.get(), nullptr, &r);
    return pango_units_to_double(r.width);
  }

  // Only the default 0 turns to the right; a centred 0.5 stays.
  double ausrichtungVon() const { return art().beginntRechts && art().ausrichtung == 0 ? 1 : art().ausrichtung; }

  std::vector<SchreibZeile> gesetzteZeilen() {
    setzen();
    const std::string text = gezeigt();
    std::vector<SchreibZeile> aus;
    for (const Feldzeile& z : zeilen) {
      const std::string teil = text.substr(z.von, z.bis - z.von);
      // Each line has its satz here, as alte() and neueZeile() both make it. The width is measured
      // as weite() does for the template, and an empty line has no glyph to measure.
      aus.push_back({z.von, z.bis, z.x, z.y, teil.empty() ? 0 : weite(z.satz.get(), teil) * z.enger, z.strich});
    }
    return aus;
  }

  double _faktor = 1;
};

}  // namespace

Knoten Schreibfeld(SchreibfeldArt art) { return knoten<SchreibElement>(std::move(art)).rolle(Rolle::feld); }

}  // namespace ostrel
