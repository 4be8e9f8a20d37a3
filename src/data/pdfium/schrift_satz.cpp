#include "data/pdfium/schrift_satz.h"

#include <hb-ot.h>

#include <algorithm>
#include <cctype>
#include <set>

#include "data/pdfium/glyphensatz.h"
#include "grund/text.h"

namespace ostrel {
namespace {

const uint8_t* bytes(const SchriftDatei& datei) { return reinterpret_cast<const uint8_t*>(inhalt(datei).data()); }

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

// Emoji have no outlines in the fonts that colour them.
ObjektGriff alsBild(FPDF_DOCUMENT dokument, const Glyphenlauf& lauf, double groesse) {
  Glyphenbild bild = glyphenMalen(lauf);
  if (bild.bgra.empty()) return nullptr;
  const double f = groesse / GLYPHENMASS;
  ObjektGriff objekt(FPDFPageObj_NewImageObj(dokument));
  const BildGriff pixel(
      FPDFBitmap_CreateEx(bild.breite, bild.hoehe, FPDFBitmap_BGRA, bild.bgra.data(), bild.breite * 4));
  if (!pixel || !FPDFImageObj_SetBitmap(nullptr, 0, objekt.get(), pixel.get())) return nullptr;
  FPDFImageObj_SetMatrix(objekt.get(), (lauf.ende - lauf.x[0]) * f, 0, 0,
                         (Glyphenbild::OBEN + Glyphenbild::UNTEN) * groesse, lauf.x[0] * f,
                         lauf.y * f - Glyphenbild::UNTEN * groesse);
  return objekt;
}

}  // namespace

// Those of these characters that no embedded font shows. In the order of the alphabet: that of the text, and the
// letters of other words, would tell what is redacted later.
static std::set<char32_t> ohneEinbettung(std::u32string_view zeichen) {
  constexpr char32_t VERBINDER = 0x200D, FARBIG = 0xFE0F;  // parts of emoji
  const std::set<char32_t> alle(zeichen.begin(), zeichen.end());
  std::set<char32_t> aus;
  for (const char32_t c : alle)
    if (c == VERBINDER || c == FARBIG || ordnetZeichen(c)) aus.insert(c);
  const Glyphenzeile zeile = glyphenSetzen(zuUtf8(std::u32string(alle.begin(), alle.end())), {}, true);
  const Glyphenlauf* davor = nullptr;
  for (const Glyphenlauf& lauf : zeile.laeufe) {
    // Signs that stand on a letter get a circle below them here, which tells them.
    if (lauf.fehlt && davor && lauf.texte[0].empty())
      aus.insert(davor->texte.back().begin(), davor->texte.back().end());
    davor = &lauf;
    hb_face_t* gesicht = hb_font_get_face(lauf.schrift);
    if (!lauf.fehlt && mitzugeben(gesicht) && !istCff(gesicht)) continue;
    for (const std::u32string& text : lauf.texte) aus.insert(text.begin(), text.end());
  }
  // Blanks, digits and brackets beside such letters are told with them. All, as those of the text would tell it.
  for (char32_t c = ' '; c < 0x7F && !aus.empty(); ++c)
    if (!std::isalpha(int(c))) aus.insert(c);
  return aus;
}

// A font of one letter for each character that is written. It tells them, and is never seen; blanks would have no
// place, and be passed over.
struct Schrift::Satz::Stumme {
  SchriftGriff griff;
  std::map<char32_t, uint32_t> codes;
  double breite = 0.3;  // of each, in font sizes

  Stumme(FPDF_DOCUMENT dokument, std::u32string_view zeichen) {
    std::map<uint32_t, char32_t> texte;
    for (const char32_t c : ohneEinbettung(zeichen))
      if (const auto code = uint32_t(codes.size() + 1); code <= 0xFFFF && codes.emplace(c, code).second)
        texte.emplace(code, c);
    // PDFium takes two fonts of one name for the same: this one is seldom written with.
    const TextFormat selten{.schrift = TextSchrift::courier, .fett = true, .kursiv = true};
    const Glyphenzeile zeile = glyphenSetzen("n", selten, false);
    hb_font_t* schrift = zeile.laeufe.empty() ? nullptr : zeile.laeufe[0].schrift;
    hb_codepoint_t immer = 0;
    if (texte.empty() || !schrift || !hb_font_get_nominal_glyph(schrift, 'n', &immer)) return;
    const SchriftDatei datei = schriftDatei(hb_font_get_face(schrift), U"n");
    if (!datei) return;
    int einheiten = 0, hoehe = 0;
    hb_font_get_scale(schrift, &einheiten, &hoehe);
    if (einheiten > 0) breite = double(hb_font_get_glyph_h_advance(schrift, immer)) / einheiten;
    std::vector<uint8_t> glyphen;  // of each code
    for (size_t i = 0; i <= codes.size(); ++i) glyphen.insert(glyphen.end(), {uint8_t(immer >> 8), uint8_t(immer)});
    griff.reset(FPDFText_LoadCidType2Font(dokument, bytes(datei), uint32_t(inhalt(datei).size()),
                                          zeichenkarte(texte).c_str(), glyphen.data(), uint32_t(glyphen.size())));
  }
};

SchriftGriff schriftEinbetten(FPDF_DOCUMENT dokument, hb_face_t* gesicht, std::u32string_view zeichen, bool auchCff) {
  const SchriftDatei datei = schriftDatei(gesicht, zeichen, auchCff);
  const auto laenge = uint32_t(inhalt(datei).size());
  if (laenge == 0) return nullptr;
  if (istCff(gesicht)) return SchriftGriff(FPDFText_LoadFont(dokument, bytes(datei), laenge, FPDF_FONT_TYPE1, 1));
  // PDFium's own map would tell joined letters by the codes of their shapes, which no search finds.
  if (std::ranges::any_of(zeichen, verbindetZeichen)) {
    std::vector<uint8_t> glyphen;  // each code is the glyph's number
    for (unsigned i = 0, n = std::min(hb_face_get_glyph_count(gesicht), 0xFFFFU); i < n; ++i) {
      glyphen.push_back(uint8_t(i >> 8));
      glyphen.push_back(uint8_t(i));
    }
    const std::string karte = glyphenkarte(gesicht, zeichen);
    SchriftGriff griff(FPDFText_LoadCidType2Font(dokument, bytes(datei), laenge, karte.c_str(), glyphen.data(),
                                                 uint32_t(glyphen.size())));
    if (griff) return griff;
  }
  return SchriftGriff(FPDFText_LoadFont(dokument, bytes(datei), laenge, FPDF_FONT_TRUETYPE, 1));
}

Schrift::Satz::Satz(FPDF_DOCUMENT dokument, std::u32string_view zeichen) : _dokument(dokument), _zeichen(zeichen) {}

Schrift::Satz::~Satz() {
  for (const auto& [gesicht, griff] : _schriften) hb_face_destroy(gesicht);
}

FPDF_FONT Schrift::Satz::eingebettet(hb_face_t* gesicht) {
  const auto da = _schriften.find(gesicht);
  if (da != _schriften.end()) return da->second.get();
  SchriftGriff griff = schriftEinbetten(_dokument, gesicht, _zeichen);
  return _schriften.emplace(hb_face_reference(gesicht), std::move(griff)).first->second.get();
}

void Schrift::Satz::setzen(const Glyphenlauf& lauf, double groesse, Objekte& ziel) {
  const double f = groesse / GLYPHENMASS;
  ObjektGriff objekt, worte;
  if (const FPDF_FONT schrift = lauf.fehlt || lauf.stumm ? nullptr : eingebettet(hb_font_get_face(lauf.schrift))) {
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
    FPDFPath_SetDrawMode(umriss.pfad.get(), FPDF_FILLMODE_WINDING, 0);
    objekt = umriss.leer ? alsBild(_dokument, lauf, groesse) : std::move(umriss.pfad);
    if (!objekt) return;
    worte = unsichtbar(lauf, groesse);
  }
  ziel.push_back(std::move(objekt));
  if (worte) ziel.push_back(std::move(worte));  // below a picture nobody would read them
}

ObjektGriff Schrift::Satz::unsichtbar(const Glyphenlauf& lauf, double groesse) {
  if (!_stumme) _stumme = std::make_unique<Stumme>(_dokument, _zeichen);
  std::vector<uint32_t> codes;
  std::vector<int> x;
  for (size_t i = 0; i < lauf.texte.size(); ++i) {
    const std::u32string& gruppe = lauf.texte[i];  // side by side, where one glyph says several
    const int rechts = i + 1 < lauf.x.size() ? lauf.x[i + 1] : lauf.ende;
    for (size_t k = 0; k < gruppe.size(); ++k)
      if (const auto code = _stumme->codes.find(gruppe[k]); code != _stumme->codes.end()) {
        codes.push_back(code->second);
        x.push_back(lauf.x[i] + int(double(rechts - lauf.x[i]) * double(k) / double(gruppe.size())));
      }
  }
  const double f = groesse / GLYPHENMASS, lang = (lauf.ende - lauf.x[0]) * f;
  if (!_stumme->griff || codes.empty() || lang <= 0) return nullptr;
  for (size_t k = 0; (lauf.fehlt || lauf.stumm) && k < x.size(); ++k)  // several signs share a box, or have wide ones
    x[k] = lauf.x[0] + int(double(lauf.ende - lauf.x[0]) * double(k) / double(x.size()));
  // As wide as what is seen: gaps between the letters would be read as blanks.
  const double dehnung = lang / (double(codes.size()) * _stumme->breite * groesse);
  ObjektGriff objekt(FPDFPageObj_CreateTextObj(_dokument, _stumme->griff.get(), float(groesse)));
  FPDFText_SetCharcodes(objekt.get(), codes.data(), codes.size());
  std::vector<float> abstaende;
  for (size_t i = 1; i < x.size(); ++i) abstaende.push_back(float((x[i] - x[0]) * f / dehnung));
  if (!abstaende.empty()) FPDFText_SetPositions(objekt.get(), abstaende.data(), abstaende.size());
  FPDFTextObj_SetTextRenderMode(objekt.get(), FPDF_TEXTRENDERMODE_INVISIBLE);
  FPDFPageObj_AddMark(objekt.get(), GEMALTE_WORTE);
  const FS_MATRIX ort{float(dehnung), 0, 0, 1, float(x[0] * f), float(lauf.y * f)};
  FPDFPageObj_TransformF(objekt.get(), &ort);
  return objekt;
}

Schrift::Zeile Schrift::Satz::zeile(std::string_view text, const TextFormat& format, double groesse) {
  const Glyphenzeile gesetzt = glyphenSetzen(text, format, true);
  Zeile zeile;
  for (const Glyphenlauf& lauf : gesetzt.laeufe) setzen(lauf, groesse, zeile.objekte);
  zeile.breite = gesetzt.breite * groesse / GLYPHENMASS;
  return zeile;
}

}  // namespace ostrel
