// The bare text field: a GTK entry or text view inside our own surface, with undo, context menu and counted changes.
#include <algorithm>
#include <cmath>

#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/feldmenue.h"
#include "oberflaeche/flaeche.h"
#include "oberflaeche/griffkerne.h"
#include "oberflaeche/navigator.h"

namespace ostrel {
namespace {

// Turns a character offset, as GTK counts, into a byte offset, as the core stores it. In "aäb" the
// ä takes two bytes, so character 2 is byte 3. The result is capped at the size of the string.
size_t byteVon(const std::string& s, int zeichen) {
  const char* p = g_utf8_offset_to_pointer(s.c_str(), zeichen);
  return std::min(s.size(), static_cast<size_t>(p - s.c_str()));
}
// The way back: byte 3 of "aäb" gives character 2. A byte past the end counts as the end, so a
// selection left over from a longer text still lands inside.
int zeichenVon(const std::string& s, size_t byte) {
  return static_cast<int>(g_utf8_pointer_to_offset(s.c_str(), s.c_str() + std::min(byte, s.size())));
}

// Binds a GTK widget to a shared core that holds the text and the selection. What the user types
// goes from the "changed" signal through geaendert into the core. What the program sets arrives
// through textZeigen and auswahlZeigen, which raise _setzt so that the widget's signals are not
// taken for typing.
class FeldElement : public ElementMit<FeldElement, FeldArt>, public TextZiel {
 public:
  ~FeldElement() override = default;

  GtkWidget* erzeugen() override {
    GtkWidget* flaeche = flaecheNeu(*this);
    // eintrag() and ansicht() cast by art().mehrzeilig, so that setting must keep matching the
    // widget made here.
    _feld = art().mehrzeilig ? gtk_text_view_new() : gtk_entry_new();
    if (art().mehrzeilig) {
      gtk_text_view_set_accepts_tab(ansicht(), FALSE);
      gtk_text_view_set_wrap_mode(ansicht(), GTK_WRAP_WORD_CHAR);
      g_signal_connect(puffer(), "changed", G_CALLBACK(+[](GtkTextBuffer*, FeldElement* e) { e->geaendert(); }), this);
      g_signal_connect(puffer(), "notify::cursor-position",
                       G_CALLBACK(+[](GtkTextBuffer*, GParamSpec*, FeldElement* e) { e->auswahlLesen(); }), this);
      // Without a scrolled window around it, we are the ones who move it.
      _rollen = gtk_adjustment_new(0, 0, 0, 0, 0, 0);
      // A new adjustment has a floating reference. Sinking it makes it ours, so rad() can use it
      // until ende() releases it.
      g_object_ref_sink(_rollen);
      gtk_scrollable_set_vadjustment(GTK_SCROLLABLE(_feld), _rollen);
    } else {
      gtk_entry_set_has_frame(eintrag(), FALSE);
      gtk_entry_set_width_chars(eintrag(), 3);
      gtk_entry_set_input_hints(eintrag(), GTK_INPUT_HINT_NO_EMOJI);
      gtk_entry_set_invisible_char(eintrag(), 0x2022);
      g_signal_connect(_feld, "changed", G_CALLBACK(+[](GtkEntry*, FeldElement* e) { e->geaendert(); }), this);
      // Cursor and selection bound are two properties of an entry and can move separately, so both
      // are watched.
      for (const char* n : {"notify::cursor-position", "notify::selection-bound"})
        g_signal_connect(_feld, n, G_CALLBACK(+[](GtkEntry*, GParamSpec*, FeldElement* e) { e->auswahlLesen(); }),
                         this);
    }
    // While an input method composes a character, the widget carries a mark that taste() looks up:
    // until the composition is empty again, the field handles no keys itself.
    g_signal_connect(_feld, "preedit-changed", G_CALLBACK(+[](GtkWidget* w, const char* vorlaeufig, FeldElement*) {
                       g_object_set_data(G_OBJECT(w), "ostrel-vorlaeufig", GINT_TO_POINTER(vorlaeufig && *vorlaeufig));
                     }),
                     this);
    gtk_container_add(GTK_CONTAINER(flaeche), _feld);
    gtk_widget_show(_feld);
    _zeiger.zweitTipp = [this](Zeiger z) { menue(z.fenster); };
    _zeiger.rad = [this](const Zeiger& z) { return rad(z); };
    return flaeche;
  }

  // alt is null on the first call and holds the former settings later, so costly steps run only on
  // a difference. The core comes first, because marks and measures work on its text.
  void anwenden(const FeldArt* alt) override {
    const FeldArt& a = art();
    if (!alt || !(alt->steuerung == a.steuerung) || !_kern->ziel) {  // another field may have had the text meanwhile
      if (_kern && _kern->ziel == this) _kern->ziel = nullptr;
      // A given handle decides. Without one the field keeps the core it has, and with it text and
      // undo steps, through later rebuilds. Only a field that has neither gets a new core.
      _kern = a.steuerung ? a.steuerung.kern() : _kern ? _kern : TextSteuerung().kern();
      _kern->ziel = this;
      textZeigen(_kern->text);
      auswahlZeigen(_kern->von, _kern->bis);
    }
    const auto griff = a.fokus ? a.fokus->kern() : nullptr;
    // The same handle is entered again if it has lost its element in the meantime.
    if (griff != _griff || (_griff && !_griff->element)) {
      if (_griff) _griff->austragen(*this);
      _griff = griff;
      if (_griff) _griff->eintragen(*this);
    }
    // The font goes first, since satzSetzen measures text with it.
    if (!alt || alt->schrift != a.schrift) schriftSetzen();
    if (alt ? alt->satz != a.satz : a.satz.has_value()) satzSetzen();
    if (a.mehrzeilig) {
      gtk_text_view_set_editable(ansicht(), !a.nurLesen);
      gtk_text_view_set_justification(ansicht(), a.ausrichtung < .25   ? GTK_JUSTIFY_LEFT
                                                 : a.ausrichtung > .75 ? GTK_JUSTIFY_RIGHT
                                                                       : GTK_JUSTIFY_CENTER);
      // On the first call textZeigen has marked already. Later the function in marken may give
      // other ranges for the same text, so it is asked again.
      if (alt) markieren();
      if (alt && (alt->zeilenMin != a.zeilenMin || alt->zeilenMax != a.zeilenMax)) neuOrdnen();
    } else {
      gtk_editable_set_editable(GTK_EDITABLE(_feld), !a.nurLesen);
      gtk_entry_set_visibility(eintrag(), !a.verdeckt);
      gtk_entry_set_alignment(eintrag(), static_cast<float>(a.ausrichtung));
      // An entry takes at most 65535 characters, and 0 means no limit. A text view has no such
      // setting, so geaendert enforces the limit there.
      gtk_entry_set_max_length(eintrag(), static_cast<int>(std::min<size_t>(a.maxZeichen, 65535)));
    }
    if (alt && alt->platzhalter != a.platzhalter) neuMalen();
    if (!alt && a.anfangsFokus) {
      nachBild([ich = ich()] {
        if (const auto p = ich.lock(); p && *p) fokusSetzen(**p);
      });
    }
  }

  void ende() override {
    if (_kern && _kern->ziel == this) _kern->ziel = nullptr;
    if (_griff) _griff->austragen(*this);
    // The signal handlers hold a bare pointer to this element and must go before it does. The
    // buffer of a text view is an object of its own and needs its own disconnect.
    g_signal_handlers_disconnect_by_data(_feld, this);
    if (art().mehrzeilig) g_signal_handlers_disconnect_by_data(puffer(), this);
    g_clear_object(&_rollen);
    g_clear_object(&_stil);
  }

  GtkWidget* nativ() const override { return _feld; }
  const ZeigerArt* zeiger() const override { return &_zeiger; }
  bool fokussierbar() const override { return true; }
  bool schneidet() const override { return true; }
  std::string inhaltText() const override { return _kern && !art().verdeckt ? _kern->text : ""; }

  void fokusGeaendert(bool hat) override {
    if (_griff) _griff->hoerer.rufen(hat);
    if (hat && art().allesBeiFokus)
      Schleife::instanz().spaeter([ich = ich(), this] {  // after the press that gave it the focus
        if (const auto p = ich.lock(); p && *p) auswahlZeigen(0, _kern->text.size());
      });
    art().beiFokus(hat);
    neuMalen();
  }

  // True means that the key is used up. The field's own handler is asked before undo, menu and
  // Enter, so it can take over those keys.
  bool taste(const Taste& t) override {
    if (!t.unten || g_object_get_data(G_OBJECT(_feld), "ostrel-vorlaeufig")) return false;
    if (art().tasten && art().tasten(t)) return true;
    // The comma makes the result true even when the field is read-only, so the key counts as
    // handled there, too.
    if (t.ist("Strg+Z")) return !art().nurLesen && _kern->schritt(true), true;
    if (t.ist("Strg+Y") || t.ist("Strg+Umschalt+Z")) return !art().nurLesen && _kern->schritt(false), true;
    if (t.wert == taste::menue) {
      const Punkt p = imFenster(w);
      menue({p.x + 8, p.y + gtk_widget_get_allocated_height(w)});
      return true;
    }
    // Plain Enter is a line break in a field of several lines, so finishing needs Strg+Enter
    // there. Without beiEnter the key is passed on.
    const bool fertig = art().mehrzeilig ? t.ist("Strg+Enter") : t.wert == taste::enter && !t.mods;
    if (!fertig || !art().beiEnter) return false;
    // beiAenderung must hear of the last change before beiEnter. The call already waiting in the
    // loop then finds _gemerkt lowered and reports nothing.
    melden();
    art().beiEnter(_kern->text);
    return true;
  }

  // Gives minimum and natural size: the width if breite is set, otherwise the height for the width
  // fuer.
  Masse messen(bool breite, int fuer) override {
    if (breite) return art().satz ? satzBreite() : Masse{40, 160};
    if (!art().mehrzeilig) {
      int min = 0, nat = 0;
      gtk_widget_get_preferred_height(_feld, &min, &nat);
      return {nat, nat};
    }
    if (art().satz && art().satz->zeilenhoehe > 0) {
      const int zeilen = satzMasse(fuer).first;  // a pixel too few, and the first line would roll out of sight
      // Three lines of 14.5 give ceil(43.5) = 44, plus one pixel for each line and two more: 49.
      const int hoehe = static_cast<int>(std::ceil(zeilen * art().satz->zeilenhoehe)) + zeilen + 2;
      return {hoehe, hoehe};
    }
    const int zeile = textHoehe("Ag", -1), ganz = textHoehe(_kern->text.c_str(), fuer);
    // With a line of 18, zeilenMin 2, zeilenMax 4 and a text of six lines, min is 36, the text
    // needs 108, and nat is cut to 72. A zeilenMax of 0 sets no upper bound; one below zeilenMin
    // counts as zeilenMin.
    const int min = std::max(1, art().zeilenMin) * zeile;
    int nat = std::max(ganz, min);
    if (art().zeilenMax > 0) nat = std::min(nat, std::max(art().zeilenMax, art().zeilenMin) * zeile);
    return {min, nat};
  }

  void anordnen(int b, int h) override {
    GtkAllocation a;
    gtk_widget_get_allocation(w, &a);
    const Innen rand = innenRand(w);
    // b and h are taken as the room inside the margin, so the margin shifts the origin but is not
    // subtracted here.
    GtkAllocation platz{a.x + rand.links, a.y + rand.oben, std::max(1, b), std::max(1, h)};
    gtk_widget_size_allocate(_feld, &platz);
  }

  void malenDarueber(cairo_t* c, double b, double h) override {
    if (!_kern->text.empty() || art().platzhalter.empty()) return;
    GtkStyleContext* stil = gtk_widget_get_style_context(w);
    GdkRGBA farbe;
    gtk_style_context_get_color(stil, gtk_style_context_get_state(stil), &farbe);
    if (art().satz) farbe = rgba(art().satz->farbe);
    PangoLayout* l = gtk_widget_create_pango_layout(_feld, art().platzhalter.c_str());
    pango_layout_set_width(l, static_cast<int>(b) * PANGO_SCALE);
    pango_layout_set_ellipsize(l, PANGO_ELLIPSIZE_END);
    pango_layout_set_alignment(l, art().ausrichtung < .25   ? PANGO_ALIGN_LEFT
                                  : art().ausrichtung > .75 ? PANGO_ALIGN_RIGHT
                                                            : PANGO_ALIGN_CENTER);
    int hoehe = 0;
    pango_layout_get_pixel_size(l, nullptr, &hoehe);
    cairo_set_source_rgba(c, farbe.red, farbe.green, farbe.blue, farbe.alpha * 0.5);
    // A single line is centred: with h 30 and a text height of 17 it starts at floor(6.5) = 6.
    // Several lines start at the top, where typing begins.
    cairo_move_to(c, 1, art().mehrzeilig ? 0 : std::floor((h - hoehe) / 2));
    pango_cairo_show_layout(c, l);
    g_object_unref(l);
  }

  // --- from the handle
  void textZeigen(const std::string& text) override {
    // The former value is put back at the end instead of false, so a call nested in another leaves
    // the outer guard up. The core must already hold this text, since marks and line breaks are
    // worked out from _kern->text.
    const bool vorher = std::exchange(_setzt, true);
    if (art().mehrzeilig) {
      gtk_text_buffer_set_text(puffer(), text.c_str(), static_cast<int>(text.size()));
      satzAnwenden();
      // The old tags went with the old text. With the remembered list emptied, markieren applies
      // the ranges again even if they are the same as before.
      _marken.clear();
      markieren();
      neuOrdnen();
    } else if (text != gtk_entry_get_text(eintrag())) {
      gtk_entry_set_text(eintrag(), text.c_str());
    }
    _setzt = vorher;
    neuMalen();
  }
  void auswahlZeigen(size_t von, size_t bis) override {
    const int v = zeichenVon(_kern->text, von), b = zeichenVon(_kern->text, bis);
    const bool vorher = std::exchange(_setzt, true);
    if (art().mehrzeilig) {
      GtkTextIter x, y;
      gtk_text_buffer_get_iter_at_offset(puffer(), &x, v);
      gtk_text_buffer_get_iter_at_offset(puffer(), &y, b);
      // The first iterator takes the cursor, so it stands at bis, as it does in the entry.
      gtk_text_buffer_select_range(puffer(), &y, &x);
    } else {
      gtk_editable_select_region(GTK_EDITABLE(_feld), v, b);
    }
    _setzt = vorher;
    // auswahlLesen stays silent while _setzt is up, so the core is told here.
    _kern->von = von, _kern->bis = bis;
  }

 private:
  GtkEntry* eintrag() const { return GTK_ENTRY(_feld); }
  GtkTextView* ansicht() const { return GTK_TEXT_VIEW(_feld); }
  GtkTextBuffer* puffer() const { return gtk_text_view_get_buffer(ansicht()); }

  std::string lesen() const {
    if (!art().mehrzeilig) return gtk_entry_get_text(eintrag());
    GtkTextIter von, bis;
    gtk_text_buffer_get_bounds(puffer(), &von, &bis);
    gchar* t = gtk_text_buffer_get_text(puffer(), &von, &bis, TRUE);
    std::string s = t;
    g_free(t);
    return s;
  }

  // Character offsets, start before end. Without a selection both are the cursor's position.
  std::pair<int, int> auswahlZeichen() const {
    int von = 0, bis = 0;
    if (art().mehrzeilig) {
      GtkTextIter x, y;
      gtk_text_buffer_get_selection_bounds(puffer(), &x, &y);
      return {gtk_text_iter_get_offset(&x), gtk_text_iter_get_offset(&y)};
    }
    if (!gtk_editable_get_selection_bounds(GTK_EDITABLE(_feld), &von, &bis))
      von = bis = gtk_editable_get_position(GTK_EDITABLE(_feld));
    return {von, bis};
  }

  // In the middle of typing the core may still hold the former text. geaendert therefore reads the
  // selection once more against the new one.
  void auswahlLesen() {
    if (_setzt) return;
    const auto [von, bis] = auswahlZeichen();
    _kern->von = byteVon(_kern->text, von);
    _kern->bis = byteVon(_kern->text, bis);
  }

  void geaendert() {
    if (_setzt) return;
    std::string neu = lesen();
    // Refuses the change as a whole: with a limit of 10 and 9 characters in the core, pasting 3
    // makes 12, and all three go. The old text returns in a later turn, because GTK is still
    // inside its "changed" signal.
    if (art().mehrzeilig && art().maxZeichen && g_utf8_strlen(neu.c_str(), -1) > glong(art().maxZeichen)) {
      Schleife::instanz().spaeter([ich = ich(), this] {
        if (const auto p = ich.lock(); p && *p) textZeigen(_kern->text);
      });
      return;
    }
    const auto [von, bis] = auswahlZeichen();
    // Worked out from neu, since the core still has the old text, and before neu is moved away.
    const size_t v = byteVon(neu, von), b = byteVon(neu, bis);
    _kern->vomFeld(std::move(neu), v, b);
    if (art().mehrzeilig) {
      satzAnwenden();
      markieren();
      neuOrdnen();
    }
    neuMalen();
    // Once for each turn: typing over a selection arrives as two changes, the first one empty.
    if (std::exchange(_gemerkt, true)) return;
    Schleife::instanz().spaeter([ich = ich(), this] {
      if (const auto p = ich.lock(); p && *p) melden();
    });
  }

  void melden() {
    // The flag falls before the call, so a change made by beiAenderung itself can be noted and
    // reported anew.
    if (std::exchange(_gemerkt, false)) art().beiAenderung(_kern->text);
  }

  // An empty name gives a null font, which takes the override back.
  void schriftSetzen() {
    PangoFontDescription* f =
        art().schrift.empty() ? nullptr : pango_font_description_from_string(art().schrift.c_str());
    G_GNUC_BEGIN_IGNORE_DEPRECATIONS
    gtk_widget_override_font(_feld, f);
    G_GNUC_END_IGNORE_DEPRECATIONS
    if (f) pango_font_description_free(f);
    neuOrdnen();
  }

  void markieren() {
    auto neu = art().marken ? art().marken(_kern->text) : std::vector<std::pair<size_t, size_t>>{};
    if (neu == _marken) return;
    _marken = std::move(neu);
    GtkTextTagTable* tafel = gtk_text_buffer_get_tag_table(puffer());
    GtkTextTag* marke = gtk_text_tag_table_lookup(tafel, "marke");
    if (!marke)
      marke = gtk_text_buffer_create_tag(puffer(), "marke", "background", "#FFEB3B", "foreground", "#1B1B1B", nullptr);
    GtkTextIter von, bis;
    gtk_text_buffer_get_bounds(puffer(), &von, &bis);
    // The tag is taken off the whole text first, so ranges that dropped out of the list lose their
    // colour.
    gtk_text_buffer_remove_tag(puffer(), marke, &von, &bis);
    for (const auto& [v, b] : _marken) {
      gtk_text_buffer_get_iter_at_offset(puffer(), &von, zeichenVon(_kern->text, v));
      gtk_text_buffer_get_iter_at_offset(puffer(), &bis, zeichenVon(_kern->text, b));
      gtk_text_buffer_apply_tag(puffer(), marke, &von, &bis);
    }
  }

  // ---------------------------------------------------------------- text as on a page

  static GdkRGBA rgba(uint32_t argb) {
    // 0x80FF0000 gives red 1, green and blue 0, and alpha 128/255, about 0.5.
    const auto teil = [&](int ort) { return (argb >> ort & 0xFF) / 255.0; };
    return {teil(16), teil(8), teil(0), teil(24)};
  }

  void satzSetzen() {
    GtkStyleContext* stil = gtk_widget_get_style_context(_feld);
    if (!_stil) {
      _stil = gtk_css_provider_new();
      gtk_style_context_add_provider(stil, GTK_STYLE_PROVIDER(_stil), GTK_STYLE_PROVIDER_PRIORITY_APPLICATION + 1);
    }
    std::string css;
    if (art().satz) {
      const GdkRGBA f = rgba(art().satz->farbe);
      gchar* farbe = gdk_rgba_to_string(&f);
      css = "* { color: " + std::string(farbe) + "; caret-color: " + farbe + "; }";
      g_free(farbe);
    }
    // Without a satz the style is empty, which takes the former colour back.
    gtk_css_provider_load_from_data(_stil, css.c_str(), -1, nullptr);
    if (!art().mehrzeilig) return;
    const FeldSatz satz = art().satz.value_or(FeldSatz{});
    if (!_marke) _marke = gtk_text_buffer_create_tag(puffer(), nullptr, nullptr);
    // The scale must be known before the line is measured, since smaller letters leave more height
    // to fill.
    std::tie(_laufweite, _enger) = laufweite();
    const double zeile = _enger * textHoehe("Ag", -1);
    // With zeilenhoehe 20 and a line of 16.4, 3.6 are missing and 4 pixels are added, between
    // wrapped lines as well as after a paragraph. A line that is already higher gets none.
    const int luft = std::max(0, static_cast<int>(std::lround(satz.zeilenhoehe - zeile)));
    gtk_text_view_set_pixels_inside_wrap(ansicht(), luft);
    gtk_text_view_set_pixels_below_lines(ansicht(), luft);
    g_object_set(_marke, "letter-spacing", static_cast<int>(std::lround(_laufweite * PANGO_SCALE)), "scale", _enger,
                 "underline", satz.unterstrichen ? PANGO_UNDERLINE_SINGLE : PANGO_UNDERLINE_NONE, "strikethrough",
                 satz.durchgestrichen ? TRUE : FALSE, nullptr);
    satzAnwenden();
    neuOrdnen();
  }

  // Room after each letter, or smaller letters: GTK does not set them closer.
  std::pair<double, double> laufweite() {
    constexpr double hoechstens = 0.1, kleinste = 0.8;  // of the font size
    if (!art().satz || art().satz->textbreite <= 0) return {0, 1};
    std::string text = getrimmt(_kern->text);
    // Line breaks become blanks, so the whole text is measured as one line against textbreite.
    std::replace(text.begin(), text.end(), '\n', ' ');
    const auto zeichen = static_cast<double>(g_utf8_strlen(text.c_str(), -1));
    if (zeichen < 4) return {0, 1};
    PangoLayout* l = gtk_widget_create_pango_layout(_feld, text.c_str());
    PangoRectangle ort;
    pango_layout_get_extents(l, nullptr, &ort);
    const PangoFontDescription* schrift = pango_context_get_font_description(pango_layout_get_context(l));
    const double groesse = static_cast<double>(pango_font_description_get_size(schrift)) / PANGO_SCALE;
    const double breite = static_cast<double>(ort.width) / PANGO_SCALE, soll = art().satz->textbreite;
    g_object_unref(l);
    // A text 100 wide that should be 70 would need 0.7 and gets 0.8. If it should be 110 and has
    // 20 characters of size 12, each gets 10 / 20 = 0.5 more, below the cap of 1.2.
    if (soll < breite) return {0, std::max(soll / breite, kleinste)};
    return {std::min((soll - breite) / zeichen, hoechstens * groesse), 1};
  }

  void satzAnwenden() {  // text typed at the edges does not get it by itself
    if (!_marke) return;
    GtkTextIter von, bis;
    gtk_text_buffer_get_bounds(puffer(), &von, &bis);
    gtk_text_buffer_apply_tag(puffer(), _marke, &von, &bis);
    // Edits move the blanks, so the break tag is taken off everywhere and set anew.
    if (_bruch) gtk_text_buffer_remove_tag(puffer(), _bruch, &von, &bis);
    for (const size_t ort : umbrueche()) {
      // Made after _marke, this tag ranks higher, so its letter spacing wins on the blank.
      if (!_bruch)
        _bruch = gtk_text_buffer_create_tag(puffer(), nullptr, "letter-spacing", ZEILENFUELLER * PANGO_SCALE, nullptr);
      gtk_text_buffer_get_iter_at_offset(puffer(), &von, zeichenVon(_kern->text, ort));
      bis = von;
      gtk_text_iter_forward_char(&bis);
      gtk_text_buffer_apply_tag(puffer(), _bruch, &von, &bis);
    }
  }

  // A blank as wide as the line leaves no room for the next word.
  static constexpr int ZEILENFUELLER = 5000;
  // Keeps only byte offsets that still hit a blank. In "Haus am See" byte 4 is one; delete the H
  // and byte 4 is the a, so that break is dropped.
  std::vector<size_t> umbrueche() const {
    std::vector<size_t> aus = art().satz ? art().satz->umbrueche : std::vector<size_t>();
    std::erase_if(aus, [&](size_t ort) { return ort >= _kern->text.size() || _kern->text[ort] != ' '; });
    return aus;
  }

  // Lines and width of the text as the view sets it.
  std::pair<int, int> satzMasse(int breite) {
    // Repeats the buffer's tags as attributes. If the two differed, the measured height would not
    // fit the lines shown.
    PangoLayout* l = gtk_widget_create_pango_layout(_feld, _kern->text.c_str());
    PangoAttrList* angaben = pango_attr_list_new();
    pango_attr_list_insert(angaben,
                           pango_attr_letter_spacing_new(static_cast<int>(std::lround(_laufweite * PANGO_SCALE))));
    pango_attr_list_insert(angaben, pango_attr_scale_new(_enger));
    // Without a width the breaks stay out, because one of them would add 5000 pixels to the line.
    for (const size_t ort : breite > 0 ? umbrueche() : std::vector<size_t>()) {
      PangoAttribute* bruch = pango_attr_letter_spacing_new(ZEILENFUELLER * PANGO_SCALE);
      // Pango counts in bytes, so ort goes in unconverted, unlike at the buffer.
      bruch->start_index = static_cast<guint>(ort);
      bruch->end_index = bruch->start_index + 1;
      pango_attr_list_change(angaben, bruch);
    }
    pango_layout_set_attributes(l, angaben);
    pango_attr_list_unref(angaben);
    pango_layout_set_wrap(l, PANGO_WRAP_WORD_CHAR);
    if (breite > 0) pango_layout_set_width(l, breite * PANGO_SCALE);
    int b = 0;
    pango_layout_get_pixel_size(l, &b, nullptr);
    const int zeilen = pango_layout_get_line_count(l);
    g_object_unref(l);
    return {std::max(1, zeilen), b};
  }

  // A text 56 wide gives a natural width of 60 and a minimum of 20; one 10 wide gives 14 for both.
  // An empty text takes the width of the placeholder.
  Masse satzBreite() {
    constexpr int cursor = 4;
    int platzhalter = 0;
    if (_kern->text.empty()) {
      PangoLayout* l = gtk_widget_create_pango_layout(_feld, art().platzhalter.c_str());
      pango_layout_get_pixel_size(l, &platzhalter, nullptr);
      g_object_unref(l);
    }
    const int b = std::max(satzMasse(-1).second, platzhalter) + cursor;
    return {std::min(b, 20), b};
  }

  int textHoehe(const char* text, int breite) {
    PangoLayout* l = gtk_widget_create_pango_layout(_feld, text);
    pango_layout_set_wrap(l, PANGO_WRAP_WORD_CHAR);
    if (breite > 0) pango_layout_set_width(l, breite * PANGO_SCALE);
    int h = 0;
    pango_layout_get_pixel_size(l, nullptr, &h);
    g_object_unref(l);
    return h;
  }

  // False when nothing moved, as at either end of the text. The adjustment itself keeps the value
  // within its range.
  bool rad(const Zeiger& z) {
    if (!_rollen || z.strg()) return false;
    const double vorher = gtk_adjustment_get_value(_rollen);
    gtk_adjustment_set_value(_rollen, vorher + z.dy);
    return gtk_adjustment_get_value(_rollen) != vorher;
  }

  void menue(Punkt ort) {
    fokusSetzen(*this);
    // The lambda captures nothing and takes parameters, because these live in the coroutine's
    // frame, while captures would perish with the lambda at the end of this statement.
    starten([](std::weak_ptr<Element*> ich, FeldElement* selbst, Punkt ort) -> Aufgabe<> {
      const auto [von, bis] = selbst->_kern->von < selbst->_kern->bis
                                  ? std::pair{selbst->_kern->von, selbst->_kern->bis}
                                  : std::pair{selbst->_kern->bis, selbst->_kern->von};
      const auto wahl = co_await feldmenueZeigen(
          ort, {.auswahl = von != bis && !selbst->art().verdeckt,
                .schreibbar = !selbst->art().nurLesen,
                .eigene = selbst->art().menue ? selbst->art().menue() : std::vector<MenueZeile>{}});
      const auto p = ich.lock();
      // The field may have gone while the menu was open, so selbst must not be touched before this
      // test.
      if (!wahl || !p || !*p) co_return;
      fokusSetzen(*selbst);
      selbst->auswahlZeigen(von, bis);
      if (*wahl == "rueckgaengig") {
        selbst->_kern->schritt(true);
      } else if (*wahl == "alles_auswaehlen") {
        selbst->auswahlZeigen(0, selbst->_kern->text.size());
      } else if (*wahl == "loeschen") {
        TextSteuerung(selbst->art().steuerung).einfuegen("");
      } else if (*wahl == "ausschneiden" || *wahl == "kopieren" || *wahl == "einfuegen") {
        // GTK's own clipboard handling does the work. Cutting and pasting change the widget and so
        // come back through geaendert.
        g_signal_emit_by_name(selbst->_feld, *wahl == "ausschneiden" ? "cut-clipboard"
                                             : *wahl == "kopieren"   ? "copy-clipboard"
                                                                     : "paste-clipboard");
      } else {
        selbst->art().beiMenue(*wahl);
      }
    }(ich(), this, ort));
  }

  GtkWidget* _feld = nullptr;
  GtkAdjustment* _rollen = nullptr;
  GtkCssProvider* _stil = nullptr;
  GtkTextTag *_marke = nullptr, *_bruch = nullptr;  // the buffer's
  std::vector<std::pair<size_t, size_t>> _marken;
  // Extra pixels after each letter, and the scale of the letters. satzMasse must use the same
  // values as the tag _marke.
  double _laufweite = 0, _enger = 1;
  std::shared_ptr<TextKern> _kern;
  std::shared_ptr<FokusKern> _griff;
  ZeigerArt _zeiger;
  // _setzt: the program is writing into the widget. _gemerkt: a change has not been reported yet.
  bool _setzt = false, _gemerkt = false;
};

// A field of one line and one of several are different GTK widgets: one takes the other's place.
class MehrzeiligerPlan : public PlanFuer<FeldElement> {};

}  // namespace

Knoten Feld(FeldArt art) {
  const auto plan = art.mehrzeilig ? std::make_shared<MehrzeiligerPlan>() : std::make_shared<PlanFuer<FeldElement>>();
  plan->art = std::move(art);
  return Knoten(plan).rolle(Rolle::feld);
}

}  // namespace ostrel
