#include "data/pdfium/schrift_satz.h"

#include <hb-ot.h>
#include <hb-subset.h>
#include <pango/pangocairo.h>
#include <pango/pangofc-fontmap.h>

#include <algorithm>
#include <cmath>

#include "data/pdf_roh/inhalt/to_unicode.h"
#include "grund/text.h"

namespace ostrel {
namespace {

// Laid out at this size, then scaled: hinting plays no part.
constexpr double SATZ = 1000;
constexpr double EINHEIT = SATZ * PANGO_SCALE;

template <class T, void (*frei)(T*)>
struct Frei {
  void operator()(T* t) const { frei(t); }
};
using Blob = std::unique_ptr<hb_blob_t, Frei<hb_blob_t, hb_blob_destroy>>;
using Gesicht = std::unique_ptr<hb_face_t, Frei<hb_face_t, hb_face_destroy>>;
struct GFrei {
  void operator()(void* objekt) const { g_object_unref(objekt); }
};

Blob tabelle(hb_face_t* gesicht, hb_tag_t name) { return Blob(hb_face_reference_table(gesicht, name)); }

// Its licence allows it, and its outlines are of the kind that PDFium embeds.
bool einbettbar(hb_face_t* gesicht) {
  if (hb_blob_get_length(tabelle(gesicht, HB_TAG('g', 'l', 'y', 'f')).get()) == 0) return false;
  const Blob os2 = tabelle(gesicht, HB_TAG('O', 'S', '/', '2'));
  unsigned laenge = 0;
  const char* daten = hb_blob_get_data(os2.get(), &laenge);
  return laenge < 10 || (daten[9] & 0xF) != 2;
}

// The font as a file of its own, also out of a collection. Glyphs keep their numbers.
Blob datei(hb_face_t* gesicht, std::u32string_view zeichen) {
  const std::unique_ptr<hb_subset_input_t, Frei<hb_subset_input_t, hb_subset_input_destroy>> auswahl(
      hb_subset_input_create_or_fail());
  if (!auswahl) return nullptr;
  hb_set_t* wahl = hb_subset_input_unicode_set(auswahl.get());
  for (const char32_t c : zeichen) hb_set_add(wahl, c);  // joined letters come along
  if (zeichen.empty()) hb_face_collect_unicodes(gesicht, wahl);
  hb_subset_input_set_flags(auswahl.get(), HB_SUBSET_FLAGS_RETAIN_GIDS | HB_SUBSET_FLAGS_NOTDEF_OUTLINE);
  const Gesicht klein(hb_subset_or_fail(gesicht, auswahl.get()));
  return Blob(klein ? hb_face_reference_blob(klein.get()) : nullptr);
}

constexpr bool punktiert(char32_t c) { return c >= 0x5B0 && c < 0x5C3; }  // vowel points of Hebrew
constexpr bool arabisch(char32_t c) { return (c >= 0x600 && c < 0x700) || (c >= 0x750 && c < 0x780); }

// What each glyph says when text is copied or searched. Letters that join have up to four glyphs: they say the plain
// letter. A lam with its alef is one glyph; told as two letters, programs that turn the text round swap them.
std::map<uint32_t, char32_t> glyphentexte(hb_face_t* gesicht, std::u32string_view zeichen) {
  constexpr std::pair<char32_t, char32_t> LAM_ALEF[] = {
      {0x622, 0xFEF5}, {0x623, 0xFEF7}, {0x625, 0xFEF9}, {0x627, 0xFEFB}};
  const std::unique_ptr<hb_font_t, Frei<hb_font_t, hb_font_destroy>> schrift(hb_font_create(gesicht));
  const std::unique_ptr<hb_buffer_t, Frei<hb_buffer_t, hb_buffer_destroy>> puffer(hb_buffer_create());
  std::map<uint32_t, char32_t> aus;
  for (const char32_t c : zeichen)
    if (hb_codepoint_t glyphe; hb_font_get_nominal_glyph(schrift.get(), c, &glyphe)) aus.emplace(glyphe, c);
  const auto verbunden = [&](const std::u32string& text, char32_t ziel) {
    constexpr char32_t VERBINDER = 0x200D;
    for (const int seiten : {0, 1, 2, 3}) {
      const std::u32string davor(seiten & 1, VERBINDER), danach(seiten / 2, VERBINDER), alles = davor + text + danach;
      hb_buffer_reset(puffer.get());
      hb_buffer_add_utf32(puffer.get(), reinterpret_cast<const uint32_t*>(alles.data()), int(alles.size()),
                          unsigned(davor.size()), int(text.size()));
      hb_buffer_guess_segment_properties(puffer.get());
      hb_shape(schrift.get(), puffer.get(), nullptr, 0);
      unsigned anzahl = 0;
      const hb_glyph_info_t* glyphen = hb_buffer_get_glyph_infos(puffer.get(), &anzahl);
      if (anzahl == 1 && glyphen[0].codepoint != 0) aus.emplace(glyphen[0].codepoint, ziel);
    }
  };
  // Hebrew letters that have a glyph together with their point.
  for (char32_t ganz = 0xFB1D; ganz < 0xFB4F && std::ranges::any_of(zeichen, punktiert); ++ganz) {
    std::u32string teile{ganz};
    hb_codepoint_t a = 0, b = 0;
    while (hb_unicode_decompose(hb_unicode_funcs_get_default(), teile[0], &a, &b))
      teile.replace(0, 1, b ? std::u32string{a, b} : std::u32string{a});
    const auto da = [&](char32_t c) { return zeichen.find(c) != zeichen.npos; };
    if (teile.size() > 1 && std::ranges::all_of(teile, da)) verbunden(teile, ganz);
  }
  for (const char32_t c : zeichen) {
    if (!arabisch(c)) continue;
    verbunden({c}, c);
    for (const auto& [alef, lamAlef] : LAM_ALEF)
      if (c == alef) verbunden({0x644, c}, lamAlef);
  }
  return aus;
}

std::string zeichenkarte(const std::map<uint32_t, char32_t>& texte) {
  const auto bytes = [](uint32_t c) { return std::string{char(c >> 8), char(c)}; };
  std::map<std::string, std::string> codes;
  for (const auto& [glyphe, zeichen] : texte)
    for (const char16_t c : zuUtf16(zeichenUtf8(zeichen))) codes[bytes(glyphe)] += bytes(c);
  return "/CIDInit /ProcSet findresource begin\n12 dict begin\nbegincmap\n"
         "/CIDSystemInfo << /Registry (Adobe) /Ordering (UCS) /Supplement 0 >> def\n"
         "/CMapName /Adobe-Identity-UCS def\n/CMapType 2 def\n"
         "1 begincodespacerange\n<0000> <FFFF>\nendcodespacerange\n" +
         cmapSchreiben(codes) + "endcmap\nCMapName currentdict /CMap defineresource pop\nend\nend\n";
}

// PDFium embeds fonts with TrueType outlines only.
PangoFontMap* trueTypeSchriften() {
  static PangoFontMap* const karte = [] {
    constexpr const char* ohneAndere =
        "<fontconfig><selectfont><rejectfont><pattern><patelt name=\"fontformat\"><string>CFF</string></patelt>"
        "</pattern></rejectfont></selectfont></fontconfig>";
    FcConfig* auswahl = FcInitLoadConfig();
    FcConfigParseAndLoadFromMemory(auswahl, reinterpret_cast<const FcChar8*>(ohneAndere), FcTrue);
    FcConfigBuildFonts(auswahl);
    PangoFontMap* neu = pango_cairo_font_map_new();
    pango_fc_font_map_set_config(PANGO_FC_FONT_MAP(neu), auswahl);
    FcConfigDestroy(auswahl);
    return neu;
  }();
  return karte;
}

PangoContext* kontext(PangoFontMap* schriften) {
  PangoContext* neu = pango_font_map_create_context(schriften);
  cairo_font_options_t* optionen = cairo_font_options_create();
  cairo_font_options_set_hint_style(optionen, CAIRO_HINT_STYLE_NONE);
  cairo_font_options_set_hint_metrics(optionen, CAIRO_HINT_METRICS_OFF);
  pango_cairo_context_set_font_options(neu, optionen);
  cairo_font_options_destroy(optionen);
  pango_context_set_round_glyph_positions(neu, false);
  return neu;
}

// Draws glyphs into one path object: for the few fonts that cannot be embedded.
struct Umriss {
  ObjektGriff pfad{FPDFPageObj_CreateNewPath(0, 0)};
  double x = 0, y = 0, f = 1;
  bool leer = true;

  float px(float v) const { return float((x + v) * f); }
  float py(float v) const { return float((y + v) * f); }
  static Umriss& von(void* daten) { return *static_cast<Umriss*>(daten); }

  static hb_draw_funcs_t* griffe() {
    static hb_draw_funcs_t* const funktionen = [] {
      hb_draw_funcs_t* d = hb_draw_funcs_create();
      hb_draw_funcs_set_move_to_func(
          d,
          [](hb_draw_funcs_t*, void* u, hb_draw_state_t*, float x, float y, void*) {
            FPDFPath_MoveTo(von(u).pfad.get(), von(u).px(x), von(u).py(y));
            von(u).leer = false;
          },
          nullptr, nullptr);
      hb_draw_funcs_set_line_to_func(
          d,
          [](hb_draw_funcs_t*, void* u, hb_draw_state_t*, float x, float y, void*) {
            FPDFPath_LineTo(von(u).pfad.get(), von(u).px(x), von(u).py(y));
          },
          nullptr, nullptr);
      // Quadratic curves arrive as cubic ones.
      hb_draw_funcs_set_cubic_to_func(
          d,
          [](hb_draw_funcs_t*, void* u, hb_draw_state_t*, float ax, float ay, float bx, float by, float x, float y,
             void*) {
            const Umriss& s = von(u);
            FPDFPath_BezierTo(s.pfad.get(), s.px(ax), s.py(ay), s.px(bx), s.py(by), s.px(x), s.py(y));
          },
          nullptr, nullptr);
      hb_draw_funcs_set_close_path_func(
          d, [](hb_draw_funcs_t*, void* u, hb_draw_state_t*, void*) { FPDFPath_Close(von(u).pfad.get()); }, nullptr,
          nullptr);
      hb_draw_funcs_make_immutable(d);
      return d;
    }();
    return funktionen;
  }
};

}  // namespace

// Glyphs of one font on one height, with their places; in Pango's units.
struct Schrift::Satz::Lauf {
  hb_font_t* schrift = nullptr;
  bool schraeg = false;  // the font has no italics of its own
  int y = 0;
  std::vector<uint32_t> glyphen{};
  std::vector<int> x{};
};

SchriftGriff schriftEinbetten(FPDF_DOCUMENT dokument, hb_face_t* gesicht, std::u32string_view zeichen) {
  const Blob blob = einbettbar(gesicht) ? datei(gesicht, zeichen) : nullptr;
  unsigned laenge = 0;
  const char* daten = blob ? hb_blob_get_data(blob.get(), &laenge) : nullptr;
  if (laenge == 0) return nullptr;
  const auto* schriftdatei = reinterpret_cast<const uint8_t*>(daten);
  // PDFium's own map would tell joined letters by the codes of their shapes, which no search finds.
  if (std::ranges::any_of(zeichen, arabisch) || std::ranges::any_of(zeichen, punktiert)) {
    std::vector<uint8_t> glyphen;  // each code is the glyph's number
    for (unsigned i = 0, n = std::min(hb_face_get_glyph_count(gesicht), 0xFFFFU); i < n; ++i) {
      glyphen.push_back(uint8_t(i >> 8));
      glyphen.push_back(uint8_t(i));
    }
    const std::string karte = zeichenkarte(glyphentexte(gesicht, zeichen));
    SchriftGriff griff(FPDFText_LoadCidType2Font(dokument, schriftdatei, laenge, karte.c_str(), glyphen.data(),
                                                 uint32_t(glyphen.size())));
    if (griff) return griff;
  }
  return SchriftGriff(FPDFText_LoadFont(dokument, schriftdatei, laenge, FPDF_FONT_TRUETYPE, 1));
}

Schrift::Satz::Satz(FPDF_DOCUMENT dokument, std::u32string_view zeichen)
    : _dokument(dokument),
      _zeichen(zeichen),
      _einbettbare(kontext(trueTypeSchriften())),
      _alle(kontext(pango_cairo_font_map_get_default())) {}

Schrift::Satz::~Satz() {
  g_object_unref(_einbettbare);
  g_object_unref(_alle);
  for (const auto& [gesicht, griff] : _schriften) hb_face_destroy(gesicht);
}

FPDF_FONT Schrift::Satz::eingebettet(hb_face_t* gesicht) {
  const auto da = _schriften.find(gesicht);
  if (da != _schriften.end()) return da->second.get();
  SchriftGriff griff = schriftEinbetten(_dokument, gesicht, _zeichen);
  return _schriften.emplace(hb_face_reference(gesicht), std::move(griff)).first->second.get();
}

void Schrift::Satz::setzen(const Lauf& lauf, double groesse, Objekte& ziel) {
  const double f = groesse / EINHEIT;
  ObjektGriff objekt;
  if (const FPDF_FONT schrift = eingebettet(hb_font_get_face(lauf.schrift))) {
    objekt.reset(FPDFPageObj_CreateTextObj(_dokument, schrift, float(groesse)));
    FPDFText_SetCharcodes(objekt.get(), lauf.glyphen.data(), lauf.glyphen.size());
    std::vector<float> abstaende;
    for (size_t i = 1; i < lauf.x.size(); ++i) abstaende.push_back(float((lauf.x[i] - lauf.x[0]) * f));
    if (!abstaende.empty()) FPDFText_SetPositions(objekt.get(), abstaende.data(), abstaende.size());
    const FS_MATRIX ort{1, 0, lauf.schraeg ? 0.21F : 0, 1, float(lauf.x[0] * f), float(lauf.y * f)};
    FPDFPageObj_TransformF(objekt.get(), &ort);
  } else {
    Umriss umriss;
    umriss.f = f;
    umriss.y = lauf.y;
    for (size_t i = 0; i < lauf.glyphen.size(); ++i) {
      umriss.x = lauf.x[i];
      hb_font_get_glyph_shape(lauf.schrift, lauf.glyphen[i], Umriss::griffe(), &umriss);
    }
    if (umriss.leer) return;
    FPDFPath_SetDrawMode(umriss.pfad.get(), FPDF_FILLMODE_WINDING, 0);
    objekt = std::move(umriss.pfad);
  }
  ziel.push_back(std::move(objekt));
}

PangoLayout* Schrift::Satz::satz(PangoContext* kontext, std::string_view text, const TextFormat& format) const {
  PangoLayout* neu = pango_layout_new(kontext);
  PangoFontDescription* wunsch = pango_font_description_new();
  pango_font_description_set_family(wunsch, std::string(familie(format.schrift)).c_str());
  pango_font_description_set_weight(wunsch, format.fett ? PANGO_WEIGHT_BOLD : PANGO_WEIGHT_NORMAL);
  pango_font_description_set_style(wunsch, format.kursiv ? PANGO_STYLE_ITALIC : PANGO_STYLE_NORMAL);
  pango_font_description_set_absolute_size(wunsch, EINHEIT);
  pango_layout_set_font_description(neu, wunsch);
  pango_font_description_free(wunsch);
  pango_layout_set_single_paragraph_mode(neu, true);
  pango_layout_set_text(neu, text.data(), int(text.size()));
  return neu;
}

Schrift::Zeile Schrift::Satz::zeile(std::string_view text, const TextFormat& format, double groesse) {
  using Satzgriff = std::unique_ptr<PangoLayout, GFrei>;
  Satzgriff satz(this->satz(_einbettbare, text, format));
  if (const int fehlend = pango_layout_get_unknown_glyphs_count(satz.get()); fehlend > 0) {
    Satzgriff besser(this->satz(_alle, text, format));
    if (pango_layout_get_unknown_glyphs_count(besser.get()) < fehlend) satz = std::move(besser);
  }

  Zeile zeile;
  int x = 0;
  for (const GSList* e = pango_layout_get_line_readonly(satz.get(), 0)->runs; e; e = e->next) {
    const auto& stueck = *static_cast<const PangoGlyphItem*>(e->data);
    PangoFont* font = stueck.item->analysis.font;
    Lauf lauf{.schrift = pango_font_get_hb_font(font)};
    if (format.kursiv) {
      PangoFontDescription* art = pango_font_describe(font);
      lauf.schraeg = pango_font_description_get_style(art) == PANGO_STYLE_NORMAL;
      pango_font_description_free(art);
    }
    const auto abschliessen = [&] {
      if (!lauf.glyphen.empty()) setzen(lauf, groesse, zeile.objekte);
      lauf.glyphen.clear();
      lauf.x.clear();
    };
    for (int i = 0; i < stueck.glyphs->num_glyphs; ++i) {
      const PangoGlyphInfo& g = stueck.glyphs->glyphs[i];
      const int y = -g.geometry.y_offset;
      if (g.glyph != PANGO_GLYPH_EMPTY) {
        if (y != lauf.y) abschliessen();
        lauf.y = y;
        lauf.glyphen.push_back(g.glyph & PANGO_GLYPH_UNKNOWN_FLAG ? 0 : g.glyph);
        lauf.x.push_back(x + g.geometry.x_offset);
      }
      x += g.geometry.width;
    }
    abschliessen();
  }
  zeile.breite = x * groesse / EINHEIT;
  return zeile;
}

}  // namespace ostrel
