// The bare text field: one line that rolls sideways, or several that break at its edge and roll up and down.
#include <algorithm>
#include <cmath>
#include <tuple>

#include "grund/ligaturen.h"
#include "oberflaeche/kern/flaeche.h"
#include "oberflaeche/schreiben/schreibwerk.h"
#include "oberflaeche/steuer/steuer_innen.h"

namespace ostrel {
namespace {

// Keeps the text as a list of lines, each a byte range of `_gesetzt` with its place, on which
// Schreibwerk draws and edits. veraltet() marks the lines as out of date; setzen() or messen()
// then breaks them again through brechen(), absaetzeSetzen() and absatzSetzen(). zeileSetzen()
// makes the Pango layout of a single line with its marks. Rolling changes `versatz` and leaves the
// lines alone. Turned fields reckon along the line as others do and are turned when painted.
class FeldElement : public ElementMit<FeldElement, FeldArt, Schreibwerk> {
 public:
  void anwenden(const FeldArt* alt) override {
    const FeldArt& a = art();
    const bool anderer = regelnSetzen({.steuerung = a.steuerung,
                                       .fokus = a.fokus,
                                       .nurLesen = a.nurLesen,
                                       .mehrzeilig = a.mehrzeilig,
                                       .verdeckt = a.verdeckt,
                                       .maxZeichen = a.maxZeichen,
                                       .zellen = a.zellen > 0,
                                       .zahl = a.zahl,
                                       .menue = a.menue,
                                       .beiMenue = a.beiMenue,
                                       .beiAenderung = a.beiAenderung,
                                       .tasten = a.tasten});
    drehung = a.drehung;
    const auto aussehen = [](const FeldArt& f) {
      return std::tie(f.drehung, f.schrift, f.zeilenhoehe, f.farbe, f.zellen, f.platzhalter, f.mehrzeilig, f.verdeckt,
                      f.nurLesen, f.ausrichtung, f.zeilenMin, f.zeilenMax);
    };
    // Clearing `zeilen` goes further than veraltet(): without old lines brechen() measures the
    // height again and sets every paragraph, which a new font needs. Marks come from a function,
    // so its result is compared.
    if (anderer || !alt || aussehen(*alt) != aussehen(a) || marken() != _marken) {
      zeilen.clear();
      veraltet();
    }
    if (!alt && a.anfangsFokus) fokusNachBild(*this);
  }

  bool fokussierbar() const override { return true; }
  bool schneidet() const override { return true; }

  void fokusGeaendert(bool hat) override {
    Schreibwerk::fokusGeaendert(hat);
    if (hat && art().allesBeiFokus)
      Schleife::instanz().spaeter([ich = ich(), this] {  // after the press that gave it the focus
        // This runs later, when the element may be gone, so nothing of it is touched before the
        // lock has succeeded.
        if (const auto p = ich.lock(); p && *p) auswahlZeigen(0, kern->text.size());
      });
    art().beiFokus(hat);
  }

  bool taste(const Taste& t) override {
    if (Schreibwerk::taste(t)) return true;
    // Enter finishes a single line, Strg+Enter several. While an input method still has
    // provisional text, neither does.
    const bool fertig = art().mehrzeilig ? t.ist("Strg+Enter") : t.unten && t.wert == taste::enter && !t.mods;
    if (!fertig || !vorlaeufig.empty() || !art().beiEnter) return false;
    melden();
    art().beiEnter(kern->text);
    return true;
  }

  Masse messen(bool breite, int fuer) override {
    // A field turned by a quarter has its lines running along its height, so the question is
    // swapped; with `fuer` gone, the width from the last anordnen() serves.
    if (quer()) breite = !breite, fuer = -1;
    if (breite) return {40, 160};
    brechen(art().mehrzeilig && fuer > 0 ? fuer : _breite);
    const int zeile = int(std::ceil(zeilenhoehe()));
    if (!art().mehrzeilig) return {zeile, zeile};
    // Least and wished height in lines: with `zeilenMin` 2, `zeilenMax` 5 and seven lines of 18
    // pixels this gives 36 and 90. Three lines give 36 and 54; without `zeilenMax`, seven lines
    // ask for 126.
    const int wenigste = std::max(1, art().zeilenMin), alle = std::max(wenigste, int(zeilen.size()));
    const int hoechstens = art().zeilenMax > 0 ? std::max(art().zeilenMax, art().zeilenMin) : alle;
    return {wenigste * zeile, std::min(alle, hoechstens) * zeile};
  }

  void anordnen(int b, int h) override {
    _breite = quer() ? h : b, _hoehe = quer() ? b : h;
    setzen();
    rollen(_rollen);
  }

  void malen(cairo_t* c, double b, double h) override {
    setzen();
    // The flag is used up here: the cursor is brought into view once, and the wheel may then roll
    // away from it.
    rollen(std::exchange(cursorFolgen, false) && fokus ? zumCursor() : _rollen);
    const Innen rand = innenRand(w);
    cairo_save(c);
    const cairo_matrix_t lage = gedrehteFlaeche(drehung, b, h);
    cairo_transform(c, &lage);
    if (quer()) std::swap(b, h);
    cairo_rectangle(c, rand.links - 1, rand.oben, b - rand.waagrecht() + 2, h - rand.senkrecht());
    cairo_clip(c);
    Schreibwerk::malen(c, b, h);
    cairo_restore(c);
  }

 private:
  using Marken = std::vector<std::pair<size_t, size_t>>;
  Marken marken() const { return art().marken && kern ? art().marken(kern->text) : Marken(); }

  bool quer() const { return drehung & 1; }
  double zeilenhoehe() const { return _ueber + _unter; }
  std::pair<double, double> hoehen() const override { return {_ueber, _unter}; }
  int sichtbareZeilen() const override {
    return art().mehrzeilig ? std::max(1, int(_hoehe / std::max(1.0, zeilenhoehe()))) : 0;
  }

  uint32_t schriftfarbe() const override {
    if (art().farbe) return art().farbe;
    GdkRGBA f;
    GtkStyleContext* stil = gtk_widget_get_style_context(w);
    gtk_style_context_get_color(stil, gtk_style_context_get_state(stil), &f);
    const auto teil = [](double k, int ort) { return uint32_t(std::lround(255 * k)) << ort; };
    return teil(f.alpha, 24) | teil(f.red, 16) | teil(f.green, 8) | teil(f.blue, 0);
  }

  // ---------------------------------------------------------------- setting the lines

  Layout satz(const std::string& text, bool vonRechts) const {
    PangoContext* kontext = gtk_widget_create_pango_context(w);
    pango_context_set_base_dir(kontext, vonRechts ? PANGO_DIRECTION_RTL : PANGO_DIRECTION_LTR);
    Layout l(pango_layout_new(kontext));
    g_object_unref(kontext);
    // Otherwise Pango would take the direction from the letters and overrule `vonRechts`.
    pango_layout_set_auto_dir(l.get(), FALSE);
    pango_layout_set_wrap(l.get(), PANGO_WRAP_WORD_CHAR);
    pango_layout_set_single_paragraph_mode(l.get(), !art().mehrzeilig);
    if (!art().schrift.empty()) {
      PangoFontDescription* f = pango_font_description_from_string(art().schrift.c_str());
      pango_layout_set_font_description(l.get(), f);
      pango_font_description_free(f);
    }
    pango_layout_set_text(l.get(), text.data(), int(text.size()));
    ohneLigaturen(l.get());
    return l;
  }

  Layout zeileSetzen(const Feldzeile& z) const override {
    const std::string teil = _gesetzt.substr(z.von, z.bis - z.von);
    if (art().verdeckt) return satz(punkte(teil), false);
    Layout l = satz(teil, z.vonRechts);
    PangoAttrList* angaben = pango_attr_list_new();
    // The list set below replaces whatever list the layout has, so the ligature rule must be in
    // this one too. Inserting hands an attribute over to the list, which frees it.
    pango_attr_list_insert(angaben, ohneLigaturen());
    vorlaeufigesMarken(angaben, z.von, teil.size());
    for (const auto& [von, bis] : _marken) {
      if (bis <= z.von || von >= z.bis) continue;
      for (PangoAttribute* a :
           {pango_attr_background_new(0xFFFF, 0xEBEB, 0x3B3B), pango_attr_foreground_new(0x1B1B, 0x1B1B, 0x1B1B)}) {
        // Attributes count from the start of this line: a mark over 15 to 30 on a line from 10 to
        // 20 becomes 5 to 10.
        a->start_index = guint(std::max(von, z.von) - z.von);
        a->end_index = guint(std::min(bis, z.bis) - z.von);
        pango_attr_list_insert(angaben, a);
      }
    }
    // This comes before the attributes are set, since the letters' own widths are measured on the
    // layout, still without spacing.
    if (art().zellen > 0) inZellen(l.get(), teil, angaben);
    pango_layout_set_attributes(l.get(), angaben);
    pango_attr_list_unref(angaben);
    return l;
  }

  // Room around each letter fills its cell.
  double zelle() const { return double(_fuer) / art().zellen; }
  static double breiteBei(PangoLayout* l, size_t byte) {
    PangoRectangle r;
    pango_layout_index_to_pos(l, int(byte), &r);
    return std::fabs(pango_units_to_double(r.width));
  }
  void inZellen(PangoLayout* l, const std::string& text, PangoAttrList* angaben) const {
    for (size_t i = 0; i < text.size();) {
      const auto bis = size_t(g_utf8_next_char(text.c_str() + i) - text.c_str());
      // With `_fuer` 200 and ten cells, a cell has 20 pixels; a letter 8 wide gets 12 more.
      PangoAttribute* a = pango_attr_letter_spacing_new(pango_units_from_double(zelle() - breiteBei(l, i)));
      a->start_index = guint(i), a->end_index = guint(bis);
      pango_attr_list_insert(angaben, a);
      i = bis;
    }
  }

  // Each character becomes a dot of three bytes, so byte offsets in a hidden layout don't match
  // those in the text; absatzSetzen() therefore takes the whole paragraph as the line's range.
  static std::string punkte(const std::string& text) {
    std::string aus;
    for (glong n = g_utf8_strlen(text.c_str(), -1); n > 0; --n) aus += "•";
    return aus;
  }

  void platzhalterMalen(cairo_t* c) const override {
    if (art().platzhalter.empty()) return;
    const Layout l = satz(art().platzhalter, false);
    pango_layout_set_width(l.get(), std::max(1, _breite) * PANGO_SCALE);
    pango_layout_set_ellipsize(l.get(), PANGO_ELLIPSIZE_END);
    PangoLayoutLine* zeile = pango_layout_get_line_readonly(l.get(), 0);
    PangoRectangle r;
    pango_layout_line_get_extents(zeile, nullptr, &r);
    // The baseline comes from `zeilen[0]`, which exists for an empty text too: Pango gives an
    // empty paragraph one line.
    cairo_move_to(c, (_breite - pango_units_to_double(r.width)) * art().ausrichtung, zeilen[0].y);
    pango_cairo_show_layout_line(c, zeile);
  }

  void veraltet() override {
    _alt = true;
    neuOrdnen();
    neuMalen();
  }
  void setzen() override { brechen(_breite); }

  void brechen(int breite) {
    if (!_alt && !zeilen.empty() && breite == _fuer) return;
    const std::string text = gezeigt();
    Marken marken = this->marken();
    std::vector<Feldzeile> alte = std::move(zeilen);
    zeilen.clear();
    // Only what was typed is broken anew, unless more than the letters has changed.
    if (breite != _fuer || !marken.empty() || !_marken.empty() || !vorlaeufig.empty() || _mitVorlaeufigem ||
        !art().mehrzeilig)
      alte.clear();
    // Without old lines the heights start from nothing. "Ég", with its accent and descender, gives
    // even an empty field the height of a full line.
    if (alte.empty()) {
      _ueber = _unter = 0;
      masse(pango_layout_get_line_readonly(satz("Ég", false).get(), 0));
    }
    _marken = std::move(marken);
    _mitVorlaeufigem = !vorlaeufig.empty();
    _fuer = breite;
    _alt = false;
    const std::string vorher = std::exchange(_gesetzt, text);
    absaetzeSetzen(vorher, std::move(alte));
    // Baselines come last, because any paragraph may have raised `_ueber` and kept lines may have
    // moved up or down. With 15 above and 4 below they are 15, 34, 53.
    for (size_t i = 0; i < zeilen.size(); ++i) zeilen[i].y = _ueber + double(i) * zeilenhoehe();
  }

  // Paragraphs before and behind what has changed keep their lines.
  void absaetzeSetzen(const std::string& vorher, std::vector<Feldzeile> alte) {
    const std::string& text = _gesetzt;
    size_t vorn = 0, hinten = 0;
    if (!alte.empty()) {
      const size_t n = std::min(text.size(), vorher.size());
      while (vorn < n && text[vorn] == vorher[vorn]) ++vorn;
      while (hinten < n - vorn && text[text.size() - 1 - hinten] == vorher[vorher.size() - 1 - hinten]) ++hinten;
    }
    // The start of the paragraph with the first change. From "ab\ncd\nef" to "ab\ncXd\nef", `vorn`
    // and `hinten` are both 4, so `ort` is 3 and the line of "ab" stays.
    size_t ort = vorn > 0 ? text.rfind('\n', vorn - 1) + 1 : 0;
    for (Feldzeile& z : alte)
      if (z.von < ort) zeilen.push_back(std::move(z));
    // The bound is inclusive: a line break typed into "abcd" after "b" leaves `hinten` at 2 of 5
    // bytes, and the new paragraph at 3 must still be set.
    while (ort == 0 || ort <= text.size() - hinten) {
      const size_t ende = art().mehrzeilig ? std::min(text.find('\n', ort), text.size()) : text.size();
      absatzSetzen(ort, ende);
      if (ende == text.size()) return;
      ort = ende + 1;
    }
    // Where the untouched rest began in the old text. In the example with "cXd", `ort` has come to
    // 7, so `dort` is 7 + 8 - 9 = 6, and the old line of "ef" moves from 6 to 7.
    const size_t dort = ort + vorher.size() - text.size();
    for (Feldzeile& z : alte) {
      if (z.von < dort) continue;
      z.von = z.von + text.size() - vorher.size(), z.bis = z.bis + text.size() - vorher.size();
      zeilen.push_back(std::move(z));
    }
  }

  void absatzSetzen(size_t von, size_t bis) {
    const std::string teil = _gesetzt.substr(von, bis - von);
    const bool rtl = !art().verdeckt && liestVonRechts(teil);
    const bool wieImFormular = art().zeilenhoehe > 0;  // which sets all lines from the same side
    // An `ausrichtung` of 0 puts right-to-left paragraphs at the right edge, except where the line
    // height is given.
    const double lage = rtl && art().ausrichtung == 0 && !wieImFormular ? 1 : art().ausrichtung;
    const Layout l = satz(art().verdeckt ? punkte(teil) : teil, rtl);
    if (art().mehrzeilig && _fuer > 0) pango_layout_set_width(l.get(), _fuer * PANGO_SCALE);
    langeWoerterTeilen(l.get());
    for (GSList* i = pango_layout_get_lines_readonly(l.get()); i; i = i->next) {
      const auto* zeile = static_cast<PangoLayoutLine*>(i->data);
      const double breite = masse(const_cast<PangoLayoutLine*>(zeile));
      const size_t ab = von + size_t(zeile->start_index);
      // `x` leaves room for the cursor: in a width of 200, a line of 150 at the right starts at
      // 200 - 2 - 150 = 48. Lines too long for the room start at 0. In cells the first letter is
      // centred: (20 - 8) / 2 = 6.
      zeilen.push_back({.von = art().verdeckt ? von : ab,
                        .bis = art().verdeckt ? bis : ab + size_t(zeile->length),
                        .x = art().zellen > 0 ? (zelle() - breiteBei(l.get(), 0)) / 2
                                              : std::max(0.0, (_fuer - CURSOR - breite) * lage),
                        .vonRechts = rtl});
    }
  }

  // How wide a line is. Letters of other fonts, and accents of capitals, may need more room above and below.
  double masse(PangoLayoutLine* zeile) {
    // Besides returning the width, this raises `_ueber` and `_unter`, so lines must pass here
    // before their baselines are placed. A given height of 20 is split into 17 and 3 whatever the
    // font.
    PangoRectangle farbe, r;
    pango_layout_line_get_extents(zeile, &farbe, &r);
    if (const double hoehe = art().zeilenhoehe; hoehe > 0) {
      _ueber = GRUNDLINIE * hoehe, _unter = hoehe - _ueber;
    } else {
      _ueber = std::max<double>(_ueber, PANGO_PIXELS_CEIL(std::max(PANGO_ASCENT(r), PANGO_ASCENT(farbe))));
      _unter = std::max<double>(_unter, PANGO_PIXELS_CEIL(PANGO_DESCENT(r)));
    }
    return pango_units_to_double(r.width);
  }

  // ---------------------------------------------------------------- rolling

  ZeigerArt gesten() override {
    ZeigerArt z = Schreibwerk::gesten();
    z.rad = [this](const Zeiger& p) {
      if (!art().mehrzeilig || p.strg()) return false;
      const double vorher = _rollen.y;
      rollen({0, vorher + p.dy});
      neuMalen();
      return _rollen.y != vorher;
    };
    return z;
  }

  // Puts `neu` within bounds and derives `versatz` from it. Ten lines of 18 pixels in a height of
  // 100 roll by at most 80. A single line is measured from `zeilen[0]`, so setzen() must have run
  // before.
  void rollen(Punkt neu) {
    const Innen rand = innenRand(w);
    const double hoehe = zeilenhoehe();
    double mitte = 0;
    if (art().mehrzeilig) {
      _rollen = {0, std::clamp(neu.y, 0.0, std::max(0.0, double(zeilen.size()) * hoehe - _hoehe))};
    } else {
      PangoRectangle r;
      pango_layout_line_get_extents(zeileVon(zeilen[0]), nullptr, &r);
      const double ende = zeilen[0].x + pango_units_to_double(r.width) + CURSOR;
      _rollen = {std::clamp(neu.x, 0.0, std::max(0.0, ende - _breite)), 0};
      mitte = (_hoehe - hoehe) / 2;
      if (art().zeilenhoehe <= 0) mitte = std::floor(mitte);
    }
    versatz = {rand.links - _rollen.x, rand.oben + mitte - _rollen.y};
  }

  Punkt zumCursor() {
    const auto naeher = [](double jetzt, double von, double bis, double platz) {
      // Moves no further than needed: with 100 pixels of room, rolled to 0, a line from 108 to 126
      // gives 26. What is in view already leaves the place as it is.
      return von < jetzt ? von : bis > jetzt + platz ? bis - platz : jetzt;
    };
    const size_t byte = kern->bis + vorlaeufig.size();
    const Feldzeile& z = zeilen[zeileMit(byte)];
    if (art().mehrzeilig) return {0, naeher(_rollen.y, z.y - _ueber, z.y + _unter, _hoehe)};
    const double x = xVon(z, byte);
    return {naeher(_rollen.x, x, x + CURSOR, _breite), 0};
  }

  static constexpr int CURSOR = 2;            // pixels that it needs beside the last letter
  static constexpr double GRUNDLINIE = 0.85;  // below the top of a line whose height is given

  std::string _gesetzt;  // what the lines show
  Marken _marken;
  Punkt _rollen;
  int _breite = 0, _hoehe = 0, _fuer = -1;  // `_fuer`: the width that the lines are broken for
  double _ueber = 0, _unter = 0;            // the baseline
  // `_mitVorlaeufigem` makes the first breaking after provisional text has gone start afresh as
  // well.
  bool _alt = true, _mitVorlaeufigem = false;
};

}  // namespace

Knoten Feld(FeldArt art) { return knoten<FeldElement>(std::move(art)).rolle(Rolle::feld); }

}  // namespace ostrel
