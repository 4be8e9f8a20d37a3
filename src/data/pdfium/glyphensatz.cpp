/*
 * Sets a line of text with Pango and gives out its glyphs in runs, along with the font subsets,
 * code maps and pictures needed to put them into a PDF. `glyphenSetzen` prefers fonts that PDFium
 * can embed and turns to the others for letters these lack. `schriftDatei` and `glyphenkarte` then
 * serve a run's font, `glyphenMalen` a run that is to be a picture. Glyph numbers must mean the
 * same in all of them, so subsets keep those of the full font. Contexts and font maps belong to a
 * thread.
 */
#include "data/pdfium/glyphensatz.h"

#include <hb-ot.h>
#include <hb-subset.h>
#include <pango/pangocairo.h>
#include <pango/pangofc-fontmap.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <set>

#include "data/pdf_roh/inhalt/to_unicode.h"
#include "grund/akzente.h"
#include "grund/ligaturen.h"
#include "grund/text.h"

namespace ostrel {
namespace {

// A deleter whose function is part of its type, so the pointer carries nothing extra.
template <class T, void (*frei)(T*)>
struct Frei {
  void operator()(T* t) const { frei(t); }
};
using Gesicht = std::unique_ptr<hb_face_t, Frei<hb_face_t, hb_face_destroy>>;

SchriftDatei tabelle(hb_face_t* gesicht, hb_tag_t name) { return SchriftDatei(hb_face_reference_table(gesicht, name)); }

// HarfBuzz answers a missing table with an empty blob, so the length tells whether it is there.
bool hatTabelle(hb_face_t* gesicht, hb_tag_t name) { return hb_blob_get_length(tabelle(gesicht, name).get()) > 0; }

bool darfMit(hb_face_t* gesicht) {  // its licence allows it
  const SchriftDatei os2 = tabelle(gesicht, HB_TAG('O', 'S', '/', '2'));
  unsigned laenge = 0;
  const char* daten = hb_blob_get_data(os2.get(), &laenge);
  // The embedding rights stand in bytes 8 and 9, high byte first; a low half of 2 forbids
  // embedding. A table too short to hold them forbids nothing.
  return laenge < 10 || (daten[9] & 0xF) != 2;
}

// Its outlines are of the kind that PDFium embeds.
bool einbettbar(hb_face_t* gesicht) { return hatTabelle(gesicht, HB_TAG('g', 'l', 'y', 'f')) && darfMit(gesicht); }

// In text from the right a bracket has the shape of its counterpart, which need not be in the text.
std::u32string mitGegenstuecken(std::u32string_view zeichen) {
  std::u32string aus(zeichen);
  for (const char32_t c : zeichen)
    if (const auto anderes = char32_t(u_charMirror(UChar32(c))); anderes != c) aus += anderes;
  return aus;
}

}  // namespace

void BlobFrei::operator()(hb_blob_t* b) const { hb_blob_destroy(b); }

// The view borrows from the blob and is valid as long as that lives. No file gives an empty view.
std::string_view inhalt(const SchriftDatei& datei) {
  unsigned laenge = 0;
  const char* daten = datei ? hb_blob_get_data(datei.get(), &laenge) : nullptr;
  return {daten, laenge};
}

bool istCff(hb_face_t* gesicht) { return hatTabelle(gesicht, HB_TAG('C', 'F', 'F', ' ')) && darfMit(gesicht); }
bool mitzugeben(hb_face_t* gesicht) { return einbettbar(gesicht) || istCff(gesicht); }

// Null when the font may not be embedded, has outlines of the wrong kind, or the subset fails.
SchriftDatei schriftDatei(hb_face_t* gesicht, std::u32string_view zeichen, bool auchCff) {
  if (!(auchCff ? mitzugeben(gesicht) : einbettbar(gesicht))) return nullptr;
  const std::unique_ptr<hb_subset_input_t, Frei<hb_subset_input_t, hb_subset_input_destroy>> auswahl(
      hb_subset_input_create_or_fail());
  if (!auswahl) return nullptr;
  hb_set_t* wahl = hb_subset_input_unicode_set(auswahl.get());
  for (const char32_t c : mitGegenstuecken(zeichen)) hb_set_add(wahl, c);  // joined letters come along
  // No characters given means the whole font.
  if (zeichen.empty()) hb_face_collect_unicodes(gesicht, wahl);
  // Glyph numbers stay as in the full font, because the runs carry those. Glyph 0 keeps its
  // outline and so stays visible as a sign for what is missing.
  hb_subset_input_set_flags(auswahl.get(), HB_SUBSET_FLAGS_RETAIN_GIDS | HB_SUBSET_FLAGS_NOTDEF_OUTLINE);
  const Gesicht klein(hb_subset_or_fail(gesicht, auswahl.get()));
  return SchriftDatei(klein ? hb_face_reference_blob(klein.get()) : nullptr);
}

namespace {

constexpr bool arabisch(char32_t c) { return (c >= 0x600 && c < 0x700) || (c >= 0x750 && c < 0x780); }
constexpr bool hebraeisch(char32_t c) { return c >= 0x590 && c < 0x600; }

// Hebrew letters that are one character together with their points, and what they are made of.
const std::vector<std::pair<char32_t, std::u32string>>& punktierte() {
  // Built at the first call and shared from then on.
  static const auto alle = [] {
    std::vector<std::pair<char32_t, std::u32string>> aus;
    for (char16_t c = 0xFB1D; c < 0xFB4F; ++c) {
      std::u16string teile = zerlegt(c);
      if (teile.size() < 2) continue;
      // A decomposition goes one step: U+FB2C gives U+FB49 and a point, and U+FB49 a letter and
      // another point. Taking the first part apart again leads to the plain letter.
      if (const std::u16string mehr = zerlegt(teile[0]); mehr.size() > 1) teile.replace(0, 1, mehr);
      aus.emplace_back(c, std::u32string(teile.begin(), teile.end()));
    }
    return aus;
  }();
  return alle;
}

// What each glyph says when text is copied or searched. Letters that join have up to four glyphs: they say the plain
// letter. A lam with its alef is one glyph; told as two letters, programs that turn the text round swap them. So is a
// Hebrew letter with its points.
std::map<uint32_t, char32_t> glyphentexte(hb_face_t* gesicht, std::u32string_view zeichen) {
  constexpr std::pair<char32_t, char32_t> LAM_ALEF[] = {
      {0x622, 0xFEF5}, {0x623, 0xFEF7}, {0x625, 0xFEF9}, {0x627, 0xFEFB}};
  const std::unique_ptr<hb_font_t, Frei<hb_font_t, hb_font_destroy>> schrift(hb_font_create(gesicht));
  const std::unique_ptr<hb_buffer_t, Frei<hb_buffer_t, hb_buffer_destroy>> puffer(hb_buffer_create());
  std::map<uint32_t, char32_t> aus;
  // `emplace` keeps the first entry, so the plain form of a character wins over the shaped ones
  // found later.
  for (const char32_t c : mitGegenstuecken(zeichen))
    if (hb_codepoint_t glyphe; hb_font_get_nominal_glyph(schrift.get(), c, &glyphe)) aus.emplace(glyphe, c);
  const auto verbunden = [&](const std::u32string& text, char32_t ziel) {
    constexpr char32_t VERBINDER = 0x200D;
    // Bit 0 puts a joiner before the text, bit 1 one after it: 0 gives the form that stands alone,
    // 1 the last, 2 the first and 3 the middle one.
    for (const int seiten : {0, 1, 2, 3}) {
      const std::u32string davor(seiten & 1, VERBINDER), danach(seiten / 2, VERBINDER), alles = davor + text + danach;
      hb_buffer_reset(puffer.get());
      // The joiners are passed as context around the text, so they change its shape but yield no
      // glyphs.
      hb_buffer_add_utf32(puffer.get(), reinterpret_cast<const uint32_t*>(alles.data()), int(alles.size()),
                          unsigned(davor.size()), int(text.size()));
      hb_buffer_guess_segment_properties(puffer.get());
      hb_shape(schrift.get(), puffer.get(), nullptr, 0);
      unsigned anzahl = 0;
      const hb_glyph_info_t* glyphen = hb_buffer_get_glyph_infos(puffer.get(), &anzahl);
      // Just a single glyph can say the whole. Where the font builds the form from several, each
      // keeps its own text.
      if (anzahl == 1 && glyphen[0].codepoint != 0) aus.emplace(glyphen[0].codepoint, ziel);
    }
  };
  for (const char32_t c : zeichen) {
    if (!arabisch(c)) continue;
    verbunden({c}, c);
    for (const auto& [alef, lamAlef] : LAM_ALEF)
      if (c == alef) verbunden({0x644, c}, lamAlef);
  }
  const auto da = [&](char32_t c) { return zeichen.find(c) != std::u32string_view::npos; };
  // The composed letter is tried when all its parts occur somewhere in the text.
  for (const auto& [ganz, teile] : punktierte())
    if (std::ranges::all_of(teile, da)) verbunden(teile, ganz);
  return aus;
}

// PDFium embeds fonts with TrueType outlines only. Those of coloured pictures have none at all.
// Font maps belong to a thread.
PangoFontMap* trueTypeSchriften() {
  static FcConfig* const auswahl = [] {
    constexpr const char* ohneAndere =
        "<fontconfig><selectfont><rejectfont><pattern><patelt name=\"fontformat\"><string>CFF</string></patelt>"
        "</pattern><pattern><patelt name=\"color\"><bool>true</bool></patelt></pattern></rejectfont></selectfont>"
        "</fontconfig>";
    // The rule has to be in before the fonts are listed, or it would leave none out.
    FcConfig* neu = FcInitLoadConfig();
    FcConfigParseAndLoadFromMemory(neu, reinterpret_cast<const FcChar8*>(ohneAndere), FcTrue);
    FcConfigBuildFonts(neu);
    return neu;
  }();
  static thread_local PangoFontMap* const karte = [] {
    PangoFontMap* neu = pango_cairo_font_map_new();
    pango_fc_font_map_set_config(PANGO_FC_FONT_MAP(neu), auswahl);
    return neu;
  }();
  return karte;
}

PangoContext* kontext(PangoFontMap* schriften) {
  PangoContext* neu = pango_font_map_create_context(schriften);
  cairo_font_options_t* optionen = cairo_font_options_create();
  // Hinting would fit shapes and widths to the pixels of one size, but the result is scaled to
  // others.
  cairo_font_options_set_hint_style(optionen, CAIRO_HINT_STYLE_NONE);
  cairo_font_options_set_hint_metrics(optionen, CAIRO_HINT_METRICS_OFF);
  pango_cairo_context_set_font_options(neu, optionen);
  cairo_font_options_destroy(optionen);
  pango_context_set_round_glyph_positions(neu, false);
  return neu;
}

std::shared_ptr<PangoLayout> satz(PangoContext* kontext, std::string_view text, const TextFormat& format) {
  PangoLayout* neu = pango_layout_new(kontext);
  PangoFontDescription* wunsch = pango_font_description_new();
  pango_font_description_set_family(wunsch, std::string(familie(format.schrift)).c_str());
  pango_font_description_set_weight(wunsch, format.fett ? PANGO_WEIGHT_BOLD : PANGO_WEIGHT_NORMAL);
  pango_font_description_set_style(wunsch, format.kursiv ? PANGO_STYLE_ITALIC : PANGO_STYLE_NORMAL);
  // An absolute size does not depend on a screen resolution. The layout copies the description, so
  // it can be freed.
  pango_font_description_set_absolute_size(wunsch, GLYPHENMASS);
  pango_layout_set_font_description(neu, wunsch);
  pango_font_description_free(wunsch);
  // Line breaks in the text then begin no new line, and the callers can read the first line alone.
  pango_layout_set_single_paragraph_mode(neu, true);
  ohneLigaturen(neu);
  pango_layout_set_text(neu, text.data(), int(text.size()));
  return {neu, g_object_unref};
}

// The words around a letter that no file can take a font along for keep theirs.
std::shared_ptr<PangoAttrList> schriftenFesthalten(PangoLayout* gesetzt, std::string_view text) {
  const std::shared_ptr<PangoAttrList> aus(pango_attr_list_new(), pango_attr_list_unref);
  // Setting attributes replaces those of the layout, so the ban on ligatures has to be in the new
  // list too.
  pango_attr_list_insert(aus.get(), ohneLigaturen());
  for (const GSList* e = pango_layout_get_line_readonly(gesetzt, 0)->runs; e; e = e->next) {
    const auto& stueck = *static_cast<const PangoGlyphItem*>(e->data);
    std::set<int> fehlende;
    for (int i = 0; i < stueck.glyphs->num_glyphs; ++i)
      if (stueck.glyphs->glyphs[i].glyph & PANGO_GLYPH_UNKNOWN_FLAG)
        fehlende.insert(stueck.item->offset + stueck.glyphs->log_clusters[i]);
    const auto verbinder = [&](int ort) {  // between the parts of an emoji
      return text.substr(size_t(ort)).starts_with("\u200D") || text.substr(size_t(ort)).starts_with("\uFE0F");
    };
    PangoFontDescription* art = pango_font_describe(stueck.item->analysis.font);
    int von = stueck.item->offset;
    // Runs one past the end to close the last stretch. If a letter of three bytes is missing at 4
    // in a piece of 10, the font is pinned for 0 to 4 and 7 to 10.
    for (int ort = von, ende = von + stueck.item->length; ort <= ende; ++ort) {
      if (ort < ende && !fehlende.contains(ort) && !verbinder(ort)) continue;
      if (ort > von) {
        PangoAttribute* schrift = pango_attr_family_new(pango_font_description_get_family(art));
        schrift->start_index = guint(von);
        schrift->end_index = guint(ort);
        pango_attr_list_change(aus.get(), schrift);
      }
      if (ort < ende) von = int(g_utf8_next_char(text.data() + ort) - text.data());
    }
    pango_font_description_free(art);
  }
  return aus;
}

// Whether each glyph of a piece says the letter that it stands for, one after another.
bool sagtBuchstaben(const PangoGlyphItem& stueck, std::u32string_view text) {
  // Scripts that do not reorder their signs need no check.
  if (std::ranges::none_of(text, ordnetZeichen)) return true;
  std::vector<hb_codepoint_t> glyphen;
  for (int i = 0; i < stueck.glyphs->num_glyphs; ++i)
    if (const PangoGlyph g = stueck.glyphs->glyphs[i].glyph; g != PANGO_GLYPH_EMPTY) glyphen.push_back(g);
  hb_font_t* schrift = pango_font_get_hb_font(stueck.item->analysis.font);
  // Different counts are unequal as well: a joined or split letter also means that the glyphs do
  // not spell the text.
  return std::ranges::equal(text, glyphen, [&](char32_t c, hb_codepoint_t g) {
    hb_codepoint_t eigene = 0;
    return hb_font_get_nominal_glyph(schrift, c, &eigene) && eigene == g;
  });
}

}  // namespace

// The blocks from Devanagari to Myanmar and similar scripts of South and Southeast Asia. A960 to
// A97F is left out, as it holds Korean letters.
bool ordnetZeichen(char32_t c) {
  return (c >= 0x900 && c < 0x10A0) || (c >= 0x1700 && c < 0x1800) || (c >= 0x1900 && c < 0x1CD0) ||
         (c >= 0xA800 && c < 0xAC00 && !(c >= 0xA960 && c < 0xA980));
}

bool verbindetZeichen(char32_t c) { return arabisch(c) || hebraeisch(c); }

// Codes are glyph numbers in two bytes, 0x123 as 01 23. Characters beyond U+FFFF become two UTF-16
// units, so four bytes.
std::string zeichenkarte(const std::map<uint32_t, char32_t>& texte) {
  const auto bytes = [](uint32_t c) { return std::string{char(c >> 8), char(c)}; };
  std::map<std::string, std::string> codes;
  for (const auto& [glyphe, zeichen] : texte)
    for (const char16_t c : zuUtf16(zeichenUtf8(zeichen))) codes[bytes(glyphe)] += bytes(c);
  return cmapDatei(codes);
}

std::string glyphenkarte(hb_face_t* gesicht, std::u32string_view zeichen) {
  return zeichenkarte(glyphentexte(gesicht, zeichen));
}

Glyphenzeile glyphenSetzen(std::string_view text, const TextFormat& format, bool alleSchriften) {
  // Laid out at a large size, then scaled: hinting plays no part.
  static thread_local PangoContext* const einbettbare = kontext(trueTypeSchriften());
  static thread_local PangoContext* const alle = kontext(pango_cairo_font_map_get_default());
  std::shared_ptr<PangoLayout> gesetzt = satz(einbettbare, text, format);
  // The second attempt counts just if it lacks fewer letters. Otherwise the fonts that can be
  // embedded stay.
  if (const int fehlend = pango_layout_get_unknown_glyphs_count(gesetzt.get()); alleSchriften && fehlend > 0) {
    auto besser = satz(alle, text, format);
    pango_layout_set_attributes(besser.get(), schriftenFesthalten(gesetzt.get(), text).get());
    if (pango_layout_get_unknown_glyphs_count(besser.get()) < fehlend) gesetzt = std::move(besser);
  }

  Glyphenzeile zeile;
  // The pen is the width itself, so after the last glyph it holds that of the whole line.
  int& x = zeile.breite;
  for (const GSList* e = pango_layout_get_line_readonly(gesetzt.get(), 0)->runs; e; e = e->next) {
    const auto& stueck = *static_cast<const PangoGlyphItem*>(e->data);
    PangoFont* font = stueck.item->analysis.font;
    bool schraeg = false;
    if (format.kursiv) {
      PangoFontDescription* art = pango_font_describe(font);
      // Italic was asked for, but the font found stands upright. The run says so, for the slant to
      // be made up.
      schraeg = pango_font_description_get_style(art) == PANGO_STYLE_NORMAL;
      pango_font_description_free(art);
    }
    // A group of characters that became several glyphs is told by the first of them.
    const auto textVon = [&](int i) {
      const int* gruppen = stueck.glyphs->log_clusters;
      const int hier = gruppen[i];
      if (i > 0 && gruppen[i - 1] == hier) return std::u32string();
      int bis = stueck.item->length;
      // In text from the right the groups run downwards, so the end is the next higher start
      // wherever it stands. With groups 4, 2, 0 and length 6 the middle one covers bytes 2 to 4.
      for (int k = 0; k < stueck.glyphs->num_glyphs; ++k)
        if (gruppen[k] > hier) bis = std::min(bis, gruppen[k]);
      return zuUtf32(text.substr(size_t(stueck.item->offset + hier), size_t(bis - hier)));
    };
    const std::u32string ganz = zuUtf32(text.substr(size_t(stueck.item->offset), size_t(stueck.item->length)));
    const bool stumm = !sagtBuchstaben(stueck, ganz);
    const size_t erster = zeile.laeufe.size();
    Glyphenlauf* lauf = nullptr;
    for (int i = 0; i < stueck.glyphs->num_glyphs; ++i) {
      const PangoGlyphInfo& g = stueck.glyphs->glyphs[i];
      // Pango counts downwards; here up is positive.
      const int y = -g.geometry.y_offset;
      if (g.glyph != PANGO_GLYPH_EMPTY) {
        const bool fehlt = (g.glyph & PANGO_GLYPH_UNKNOWN_FLAG) != 0;
        // A run has one height and is either missing or not, so a change of these begins a new
        // one. So does each piece, because its font may differ.
        if (!lauf || lauf->y != y || lauf->fehlt != fehlt)
          lauf = &zeile.laeufe.emplace_back(Glyphenlauf{.schrift = pango_font_get_hb_font(font),
                                                        .schraeg = schraeg,
                                                        .y = y,
                                                        .font = font,
                                                        .fehlt = fehlt,
                                                        .stumm = stumm});
        // The flagged number is no glyph of the font; 0 is the sign for a missing one.
        lauf->glyphen.push_back(fehlt ? 0 : g.glyph);
        lauf->x.push_back(x + g.geometry.x_offset);
        lauf->texte.push_back(textVon(i));
        lauf->ende = x + g.geometry.width;
      }
      x += g.geometry.width;
    }
    if (!stumm || erster == zeile.laeufe.size()) continue;
    // Glyphs that do not spell their letters say nothing singly. The first tells the whole piece
    // and spans its width, so copying gives the text once and in order.
    for (size_t i = erster; i < zeile.laeufe.size(); ++i) std::ranges::fill(zeile.laeufe[i].texte, U"");
    zeile.laeufe[erster].texte[0] = ganz;  // its signs stand on several heights
    zeile.laeufe[erster].ende = x;
  }
  // The runs point to fonts that the layout holds, so it has to live as long as they do.
  zeile.satz = std::move(gesetzt);
  return zeile;
}

Glyphenbild glyphenMalen(const Glyphenlauf& lauf) {
  constexpr double PIXEL = 128, LAENGSTES = 16384;  // for the font size; of a whole run
  // Long runs get fewer pixels: 200 times the font size gives 81.92 for each, and a width of
  // 16384. The run must have at least one glyph.
  const double em = (lauf.ende - lauf.x[0]) / GLYPHENMASS, pixel = std::min(PIXEL, LAENGSTES / std::max(em, 1.0));
  Glyphenbild bild{.breite = int(std::ceil(em * pixel)),
                   .hoehe = int(std::ceil((Glyphenbild::OBEN + Glyphenbild::UNTEN) * pixel))};
  if (bild.breite <= 0) return {};
  const std::unique_ptr<cairo_surface_t, Frei<cairo_surface_t, cairo_surface_destroy>> flaeche(
      cairo_image_surface_create(CAIRO_FORMAT_ARGB32, bild.breite, bild.hoehe));
  const std::unique_ptr<cairo_t, Frei<cairo_t, cairo_destroy>> stift(cairo_create(flaeche.get()));
  const std::unique_ptr<PangoGlyphString, Frei<PangoGlyphString, pango_glyph_string_free>> glyphen(
      pango_glyph_string_new());
  pango_glyph_string_set_size(glyphen.get(), int(lauf.glyphen.size()));
  for (size_t i = 0; i < lauf.glyphen.size(); ++i) {
    // Each width reaches to the next glyph's place, since the offsets are already in `x`.
    const int rechts = i + 1 < lauf.x.size() ? lauf.x[i + 1] : lauf.ende;
    glyphen->glyphs[i] = {.glyph = lauf.glyphen[i], .geometry = {rechts - lauf.x[i], 0, 0}, .attr = {}};
  }
  // The baseline lies below the top by the height kept for ascenders.
  cairo_translate(stift.get(), 0, Glyphenbild::OBEN * pixel);
  // The font was set at GLYPHENMASS Pango units; this makes that size `pixel` pixels high.
  cairo_scale(stift.get(), pixel * PANGO_SCALE / GLYPHENMASS, pixel * PANGO_SCALE / GLYPHENMASS);
  pango_cairo_show_glyph_string(stift.get(), lauf.font, glyphen.get());
  cairo_surface_flush(flaeche.get());
  const uint8_t* daten = cairo_image_surface_get_data(flaeche.get());
  const int zeile = cairo_image_surface_get_stride(flaeche.get());
  bool leer = true;
  for (int y = 0; daten && y < bild.hoehe; ++y)
    for (int x = 0; x < bild.breite; ++x) {
      const uint8_t* p = daten + size_t(y) * size_t(zeile) + size_t(x) * 4;
      // Cairo stores colours multiplied by their opacity, which is undone here: 64 at an opacity
      // of 128 becomes 127.
      for (int k = 0; k < 3; ++k) bild.bgra.push_back(p[3] ? uint8_t(std::min(255, p[k] * 255 / p[3])) : 0);
      bild.bgra.push_back(p[3]);
      leer = leer && p[3] == 0;
    }
  // A run of nothing but blanks gives an empty picture.
  return leer ? Glyphenbild() : bild;
}

}  // namespace ostrel
