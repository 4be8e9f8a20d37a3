// Paragraphs: Pango breaks the lines and finds the fonts, each line becomes a piece.
#include <algorithm>
#include <cmath>
#include <cstring>

#include "data/satz/setzer.h"
#include "grund/fehler.h"
#include "grund/text.h"
#include "grund/zahl.h"
#include "l10n/sprache.h"

namespace ostrel::satz {
namespace {

constexpr double nahtlos = 1e6;  // "no limit", still inside Pango's range

// Pango counts 1024 units to the point: 1.5 points are 1536. The limit keeps the product near
// 1.02e9, which fits an int.
int pango(double punkte) { return int(std::lround(std::clamp(punkte, -nahtlos, nahtlos) * PANGO_SCALE)); }
double punkte(int pango) { return double(pango) / PANGO_SCALE; }

// What Pango would show as a box, or stop at, goes; all line ends are one character. Endless words may be broken here
// and there: looking for a place in them costs Pango the square of their length.
std::string sauber(const std::string& text) {
  constexpr int laengstesWort = 2000;  // letters
  int wort = 0;
  // The loop tells letters apart by their first bytes and so needs valid UTF-8; other text goes
  // through UTF-16 and back first.
  const std::string gueltig = istUtf8(text) ? text : zuUtf8(zuUtf16(text));
  std::string aus;
  aus.reserve(gueltig.size());
  for (size_t i = 0; i < gueltig.size(); ++i) {
    const auto c = static_cast<unsigned char>(gueltig[i]);
    // Bytes of the form 10xxxxxx continue a letter and are not counted, so the break falls between
    // letters. The 2001st letter of a word gets a zero-width space before it and counts as the
    // first again; blanks and control characters reset the count.
    if ((c & 0xC0) != 0x80 && (wort = c <= ' ' ? 0 : wort + 1) > laengstesWort) {
      aus += "\u200B";
      wort = 1;
    }
    // "a\r\nb\rc" becomes "a\nb\nc": before a '\n' the '\r' is dropped, alone it is replaced.
    if (c == '\r') {
      if (i + 1 == gueltig.size() || gueltig[i + 1] != '\n') aus += '\n';
    } else if (c >= 0x20 ? c != 0x7F : c == '\n' || c == '\t') {
      aus += char(c);
    }
  }
  return aus;
}

// Holds one reference to the list. The layout takes its own, so this one can go at the end of the
// scope; a copy would release it twice.
struct Attribute {
  PangoAttrList* liste = pango_attr_list_new();
  ~Attribute() { pango_attr_list_unref(liste); }
  Attribute() = default;
  Attribute(const Attribute&) = delete;

  // Positions are bytes of the whole paragraph text, bis excluded. The list takes over the
  // attribute, so it is not freed here.
  void dazu(PangoAttribute* a, size_t von, size_t bis) const {
    a->start_index = guint(von);
    a->end_index = guint(bis);
    pango_attr_list_insert(liste, a);
  }
};

void gestalten(const Attribute& liste, const Lauf& lauf, size_t von, size_t bis) {
  // Widens 8 bits to 16 so that full stays full: 255 * 257 = 65535. The colour has alpha in the
  // top byte, then red, green and blue.
  const auto kanal = [&](int schub) { return guint16((lauf.farbe >> schub & 255) * 257); };
  if (lauf.groesse > 0) liste.dazu(pango_attr_size_new_absolute(pango(lauf.groesse)), von, bis);
  if (!lauf.schrift.empty()) liste.dazu(pango_attr_family_new(lauf.schrift.c_str()), von, bis);
  if (lauf.fett) liste.dazu(pango_attr_weight_new(PANGO_WEIGHT_BOLD), von, bis);
  if (lauf.kursiv) liste.dazu(pango_attr_style_new(PANGO_STYLE_ITALIC), von, bis);
  if (lauf.unterstrichen) liste.dazu(pango_attr_underline_new(PANGO_UNDERLINE_SINGLE), von, bis);
  if (lauf.durchgestrichen) liste.dazu(pango_attr_strikethrough_new(TRUE), von, bis);
  // Opaque black needs no attribute, since gesetzt sets black before it draws a line.
  if (lauf.farbe == 0xFF000000) return;
  liste.dazu(pango_attr_foreground_new(kanal(16), kanal(8), kanal(0)), von, bis);
  if (const guint16 alpha = kanal(24); alpha < 65535) {  // 0 would mean "unset"
    liste.dazu(pango_attr_foreground_alpha_new(std::max<guint16>(alpha, 1)), von, bis);
  }
}

// A picture in the line stands on the baseline. Its file travels with the attribute to where it is painted.
void bildEinfuegen(const Attribute& liste, const Bild& bild, double breite, size_t von, size_t bis) {
  const auto masse = bildmasse(bild.datei);
  if (!masse) throw FormatFehler(tr("Ein Bild ist nicht lesbar"));
  // A pixel counts as 0.75 points, so 400 by 200 pixels are 300 by 150 points.
  const double b = masse->first * 0.75, h = masse->second * 0.75;
  // Without a wanted size the picture keeps its own. Otherwise the smaller ratio wins and the
  // proportions stay: 300 by 150 points, wanted 150 wide and 100 high, gives the factor 0.5 and so
  // 150 by 75.
  double faktor = bild.breite > 0 || bild.hoehe > 0 ? nahtlos : 1;
  if (bild.breite > 0) faktor = std::min(faktor, bild.breite / b);
  if (bild.hoehe > 0) faktor = std::min(faktor, bild.hoehe / h);
  // Comes last, because the line's width limits wanted sizes too.
  if (b * faktor > breite) faktor = breite / b;
  // Heights grow downwards in Pango, so a negative top puts the box above the baseline. Used as
  // the logical box as well, it makes the line high enough.
  const PangoRectangle feld{0, -pango(h * faktor), pango(b * faktor), pango(h * faktor)};
  // Pango copies attributes as it splits and passes on lists, so each copy needs its own Bytes to
  // delete.
  liste.dazu(pango_attr_shape_new_with_data(
                 &feld, &feld, new Bytes(bild.datei),
                 [](gconstpointer p) -> gpointer { return new Bytes(*static_cast<const Bytes*>(p)); },
                 [](gpointer p) { delete static_cast<Bytes*>(p); }),
             von, bis);
}

// Cairo reads the address between quotes and writes it into the file as it stands.
std::string adresse(const std::string& ziel) {
  std::string aus;
  for (const char c : ziel) {
    const auto b = static_cast<unsigned char>(c);
    // A space becomes %20 and "ü" %C3%BC. '%' itself passes, so an address that is already encoded
    // is not encoded twice.
    if (b > 0x20 && b < 0x7F && !std::strchr("()\\'\"<>", c)) {
      aus += c;
    } else {
      aus += '%';
      for (const int ziffer : {b >> 4, b & 15}) aus += "0123456789ABCDEF"[ziffer];
    }
  }
  return aus;
}

}  // namespace

Setzer::Setzer(const std::string& schrift) : _schrift(schrift) {
  _kontext = pango_font_map_create_context(pango_cairo_font_map_get_default());
  // At 72 dots per inch one Cairo unit is a point, the unit of all sizes here.
  pango_cairo_context_set_resolution(_kontext, 72);
  // Rounded positions and hinting fit letters to a screen's pixels; on paper and when zoomed they
  // would only make the spacing uneven.
  pango_context_set_round_glyph_positions(_kontext, FALSE);
  cairo_font_options_t* optionen = cairo_font_options_create();
  cairo_font_options_set_hint_style(optionen, CAIRO_HINT_STYLE_NONE);
  cairo_font_options_set_hint_metrics(optionen, CAIRO_HINT_METRICS_OFF);
  pango_cairo_context_set_font_options(_kontext, optionen);
  cairo_font_options_destroy(optionen);
  // Pango calls this for each picture of a line, with the current point on the baseline. It is
  // given the bare `this`, so the Setzer must stay at its address and outlive the painting.
  pango_cairo_context_set_shape_renderer(
      _kontext,
      [](cairo_t* cr, PangoAttrShape* form, gboolean, gpointer selbst) {
        double x, y;
        cairo_get_current_point(cr, &x, &y);
        const PangoRectangle& feld = form->ink_rect;
        static_cast<Setzer*>(selbst)->bilder.malen(cr, *static_cast<const Bytes*>(form->data), x + punkte(feld.x),
                                                   y + punkte(feld.y), punkte(feld.width), punkte(feld.height));
      },
      this, nullptr);
}

Setzer::~Setzer() { g_object_unref(_kontext); }

// Joins all parts of a paragraph into one text and attaches their looks as attributes over byte
// ranges. Links are collected in the same byte positions when verweise is given, for verweisMalen
// to find them again.
Setzer::Layout Setzer::layout(const Absatz& absatz, double breite, std::vector<Verweis>* verweise) {
  const Layout layout(pango_layout_new(_kontext), g_object_unref);
  PangoFontDescription* schrift = pango_font_description_new();
  pango_font_description_set_family(schrift, _schrift.c_str());
  pango_font_description_set_absolute_size(schrift, pango(std::max(absatz.groesse, 0.1)));
  if (absatz.fett) pango_font_description_set_weight(schrift, PANGO_WEIGHT_BOLD);
  pango_layout_set_font_description(layout.get(), schrift);
  pango_font_description_free(schrift);

  // At least one point is left, since Pango takes a negative width as "do not break". This comes
  // before the loop because pictures are fitted to the width within the margins.
  breite = std::max(breite - absatz.links - absatz.rechts, 1.0);
  const Attribute liste;
  std::string text;
  for (const Lauf& lauf : absatz.teile) {
    const size_t von = text.size();
    if (lauf.bild) {
      // U+FFFC stands in the text for the picture; the shape attribute over its three bytes
      // replaces the glyph.
      text += "\uFFFC";
      bildEinfuegen(liste, *lauf.bild, breite, von, text.size());
    } else {
      // A limit counts the lines of one paragraph: breaks inside it are line breaks then.
      text += absatz.hoechstens > 0 ? ersetzt(sauber(lauf.text), "\n", "\u2028") : sauber(lauf.text);
      // The range is measured in the joined text, because sauber can make a part shorter or
      // longer.
      gestalten(liste, lauf, von, text.size());
    }
    if (verweise && !lauf.ziel.empty()) verweise->push_back({int(von), int(text.size()), lauf.ziel});
  }
  // Other programs would not find words whose letters are joined to one sign.
  liste.dazu(pango_attr_font_features_new("liga=0, clig=0, dlig=0"), 0, text.size());
  pango_layout_set_text(layout.get(), text.c_str(), int(text.size()));
  pango_layout_set_attributes(layout.get(), liste.liste);
  pango_layout_set_width(layout.get(), pango(breite));
  pango_layout_set_wrap(layout.get(), PANGO_WRAP_WORD_CHAR);
  pango_layout_set_indent(layout.get(), pango(absatz.ersteZeile));
  pango_layout_set_justify(layout.get(), absatz.buendig == Buendig::block);
  if (absatz.buendig == Buendig::mitte) pango_layout_set_alignment(layout.get(), PANGO_ALIGN_CENTER);
  if (absatz.buendig == Buendig::rechts) pango_layout_set_alignment(layout.get(), PANGO_ALIGN_RIGHT);
  if (absatz.hoechstens > 0) {
    // A negative height is a number of lines to Pango, a positive one would be a measure. What
    // goes beyond ends in an ellipsis.
    pango_layout_set_height(layout.get(), -absatz.hoechstens);
    pango_layout_set_ellipsize(layout.get(), PANGO_ELLIPSIZE_END);
  }
  return layout;
}

// Lays link areas over a line. A link that runs over several lines gets an area on each of them,
// as this is called once per line and cuts the link to the line's bytes. Inner targets count only
// if their anchor is known, and gesetzt records anchors while setting: paragraphs have to be set
// before a link to them is painted.
void Setzer::verweisMalen(Stift& stift, PangoLayoutLine* zeile, const std::vector<Verweis>& verweise, double x,
                          double y, double hoehe) const {
  const int anfang = zeile->start_index, ende = anfang + zeile->length;
  for (const Verweis& v : verweise) {
    if (v.bis <= anfang || v.von >= ende) continue;
    const bool innen = v.ziel.starts_with('#');
    if (innen && !anker.contains(v.ziel.substr(1))) continue;  // Cairo would refuse the whole file
    // The name is written in hex so that no quote in it can end the attribute. gesetzt has to
    // write the destination's name the same way.
    const std::string ziel = innen ? "dest='" + hexText(v.ziel.substr(1)) + "'" : "uri='" + adresse(v.ziel) + "'";
    int* strecken = nullptr;
    int anzahl = 0;
    // The positions come in pairs of left and right; mixed writing directions can split one link
    // into several pairs.
    pango_layout_line_get_x_ranges(zeile, std::max(v.von, anfang), std::min(v.bis, ende), &strecken, &anzahl);
    for (int i = 0; i < anzahl; ++i) {
      const double links = x + punkte(strecken[2 * i]), rechts = x + punkte(strecken[2 * i + 1]);
      const std::string feld = " rect=[" + zahlText(links, 2) + " " + zahlText(y, 2) + " " +
                               zahlText(rechts - links, 2) + " " + zahlText(hoehe, 2) + "]";
      cairo_tag_begin(stift.cr, CAIRO_TAG_LINK, (ziel + feld).c_str());
      cairo_tag_end(stift.cr, CAIRO_TAG_LINK);
    }
    g_free(strecken);
  }
}

// Pango measures a line before it breaks it, and its numbers end at two million points: longer ones come in pieces.
static std::vector<Absatz> gestueckelt(const Absatz& a) {
  constexpr double laengste = 1e6;  // points
  // Reckons each byte as wide as the font size: at 12 points a piece holds 83333 bytes.
  const size_t hoechstens = size_t(laengste / std::max(a.groesse, 1.0));
  std::vector<Absatz> aus{a};
  aus.back().teile.clear();
  size_t laenge = 0;
  for (const Lauf& lauf : a.teile) {
    // The loop runs at least once, so a part without text, such as a picture, is kept.
    std::string_view rest = lauf.text;
    do {
      Lauf teil = lauf;
      // Takes all that fits, otherwise cuts at the last space within the room left.
      const size_t ende = rest.size() <= hoechstens - laenge ? rest.size() : rest.rfind(' ', hoechstens - laenge);
      const bool geht = ende != rest.npos;
      // The space stays with the earlier piece: "ab cd" with room for 3 gives "ab " and "cd".
      // Without a space the cut falls at the room left, moved back to the start of a letter.
      size_t schnitt = geht ? ende + (ende < rest.size()) : hoechstens - laenge;
      while (!geht && schnitt > 0 && (rest[schnitt] & 0xC0) == 0x80) --schnitt;
      teil.text = rest.substr(0, schnitt);
      rest.remove_prefix(schnitt);
      laenge += schnitt;
      aus.back().teile.push_back(std::move(teil));
      if (rest.empty()) break;
      // The pieces should read as one paragraph: only the first keeps the space before, the
      // indent, the heading level and the anchor, only the last the space after. A repeated
      // heading or anchor would enter the outline or the destinations twice.
      aus.back().nach = 0;
      aus.push_back(a);
      Absatz& neu = aus.back();
      neu.teile.clear();
      neu.vor = neu.ersteZeile = neu.tiefe = 0;
      neu.anker.clear();
      laenge = 0;
    } while (true);
  }
  return aus;
}

void Setzer::absatz(const Absatz& a, double breite, Fluss& aus) {
  // A limit on lines counts for the whole paragraph, so such a paragraph is not cut up: each piece
  // would get the full number of lines.
  if (a.hoechstens == 0) {
    size_t laenge = 0;
    for (const Lauf& lauf : a.teile) laenge += lauf.text.size();
    if (double(laenge) * std::max(a.groesse, 1.0) > 1e6) {
      for (const Absatz& teil : gestueckelt(a)) gesetzt(teil, breite, aus);
      return;
    }
  }
  gesetzt(a, breite, aus);
}

// Appends a paragraph to the flow as one piece per line, with gaps before and after. Nothing is
// drawn yet: each piece carries a function that paints its line once its place is known.
void Setzer::gesetzt(const Absatz& a, double breite, Fluss& aus) {
  auto verweise = std::make_shared<std::vector<Verweis>>();
  const Layout satz = layout(a, breite, verweise.get());
  if (a.vor > 0) aus.push_back({.hoehe = a.vor, .abstand = true});
  const size_t erste = aus.size();

  PangoLayoutIter* lauf = pango_layout_get_iter(satz.get());
  // Pango gives even an empty text one line, so aus[erste] exists below.
  do {
    PangoLayoutLine* zeile = pango_layout_iter_get_line_readonly(lauf);
    PangoRectangle feld;
    pango_layout_iter_get_line_extents(lauf, nullptr, &feld);
    const double links = a.links + punkte(feld.x), hoehe = punkte(feld.height);
    // Pango measures the baseline from the top of the layout; the painter needs it from the top of
    // the line.
    const double grundlinie = punkte(pango_layout_iter_get_baseline(lauf) - feld.y);
    // zeile belongs to the layout, so each painter keeps a share of satz, and of the links, until
    // it has run.
    aus.push_back({.hoehe = hoehe, .malen = [=, this, satz = satz, rand = a.links](Stift& stift, double x, double y) {
                     cairo_set_source_rgb(stift.cr, 0, 0, 0);  // parts of another colour have it in their attributes
                     cairo_move_to(stift.cr, x + links, y + grundlinie);
                     pango_cairo_show_layout_line(stift.cr, zeile);
                     // Link positions are measured from the layout's left edge, not from the
                     // line's, so the margin alone is added and not links.
                     verweisMalen(stift, zeile, *verweise, x + rand, y, hoehe);
                   }});
  } while (pango_layout_iter_next_line(lauf));
  pango_layout_iter_free(lauf);

  // No single line is left alone on either side of a page's end.
  const size_t zeilen = aus.size() - erste;
  // A piece that sticks stays with the one after it: of five lines the first holds the second and
  // the fourth holds the fifth.
  if (zeilen > 1) aus[erste].haftet = aus[aus.size() - 2].haftet = true;
  if (a.tiefe > 0) {
    // A heading sticks as a whole, and so does the gap after it, which ties it to the paragraph
    // that follows.
    for (size_t i = erste; i < aus.size(); ++i) aus[i].haftet = true;
  }
  if (a.tiefe > 0 || !a.anker.empty()) {
    if (!a.anker.empty()) anker.insert(a.anker);
    // Wraps the painter of the first line. Page and height are known only when it runs, so the
    // heading is recorded then and not while setting.
    aus[erste].malen = [=, this, malen = aus[erste].malen, text = std::string(pango_layout_get_text(satz.get()))](
                           Stift& stift, double x, double y) {
      if (a.tiefe > 0) ueberschriften.push_back({text, a.tiefe, seite, y});
      if (!a.anker.empty()) {
        cairo_tag_begin(stift.cr, CAIRO_TAG_DEST,
                        ("name='" + hexText(a.anker) + "' x=" + zahlText(x, 2) + " y=" + zahlText(y, 2)).c_str());
        cairo_tag_end(stift.cr, CAIRO_TAG_DEST);
      }
      malen(stift, x, y);
    };
  }
  if (a.nach > 0) aus.push_back({.hoehe = a.nach, .abstand = true, .haftet = a.tiefe > 0});
}

// Paints at once, line below line, without regard to a page's end. Gaps have no painter and only
// move y on.
void Stift::text(const Absatz& absatz, double x, double y, double breite) {
  Fluss zeilen;
  _setzer.absatz(absatz, breite, zeilen);
  for (const Stueck& z : zeilen) {
    if (z.malen) z.malen(*this, x, y);
    y += z.hoehe;
  }
}

// Builds the same flow as text, so with equal width the measure fits what text will use.
double Stift::texthoehe(const Absatz& absatz, double breite) {
  Fluss zeilen;
  _setzer.absatz(absatz, breite, zeilen);
  return hoeheVon(zeilen);
}

}  // namespace ostrel::satz
