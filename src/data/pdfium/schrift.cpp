/*
 * Turns lines of text into PDFium page objects and picks the font for each. A line is first
 * reduced to printable characters; then it goes to the font file given by the caller, to a
 * standard font, or to `Satz`, which lays it out and embeds what it needs. Fonts are opened on
 * first use and kept for the next lines, except the given one, which the constructor embeds at
 * once. The character set is completed there too, before any font sees it.
 */
#include "data/pdfium/schrift.h"

#include <hb.h>

#include <algorithm>

#include "data/modell/text/text_aenderung.h"
#include "data/pdfium/arbeit.h"
#include "data/pdfium/schrift_satz.h"
#include "grund/akzente.h"
#include "grund/text.h"

namespace ostrel {
namespace {

// Moves a point right by 0.21 of its height: at 10 above the baseline it shifts by 2.1.
constexpr FS_MATRIX SCHRAEG{1, 0, 0.21F, 1, 0, 0};

// Composed, as texts of other programs may not be. Characters without a look of their own would become boxes.
std::string druckbar(std::string_view text) {
  // A tab becomes two blanks, a line break or no-break space one; other control characters and
  // soft hyphens vanish. The result can be empty though the text was not.
  std::u32string aus;
  for (const char32_t c : zuUtf32(komponiert(text))) {
    if (c == '\t') {
      aus += U"  ";
    } else if (c == 0xA0 || c == '\n') {
      aus += ' ';
    } else if (c >= ' ' && !(c >= 0x7F && c < 0xA0) && c != 0xAD) {
      aus += c;
    }
  }
  return zuUtf8(aus);
}

// Letters that join, stack or run from right to left have to be laid out.
bool brauchtSatz(char32_t c) {
  // The last test adds everything above 0xFFFF, which PDFium cannot look up by character.
  return (c >= 0x300 && c < 0x370) || (c >= 0x590 && c < 0x10A0) || (c >= 0x1780 && c < 0x1800) ||
         (c >= 0xFB1D && c < 0xFE00) || (c >= 0xFE70 && c < 0xFEFF) || nurAlsGlyphe(c);
}

}  // namespace

void transformieren(const Objekte& objekte, const FS_MATRIX& matrix) {
  for (const ObjektGriff& o : objekte) FPDFPageObj_TransformF(o.get(), &matrix);
}

void fuellen(const Objekte& objekte, uint32_t argb) {
  const Kanaele k = kanaele(argb);
  for (const ObjektGriff& o : objekte) FPDFPageObj_SetFillColor(o.get(), k.rot, k.gruen, k.blau, k.alpha);
}

// The same font file twice: for HarfBuzz, which tells what it can show, and as the font embedded
// in the document.
struct Schrift::Mitgegeben {
  std::unique_ptr<hb_font_t, decltype(&hb_font_destroy)> glyphen{nullptr, hb_font_destroy};
  SchriftGriff griff;

  Mitgegeben(FPDF_DOCUMENT dokument, const Bytes& datei, std::u32string_view zeichen) {
    // HarfBuzz copies the bytes, so `datei` need not outlive this. Font, face and blob each hold a
    // reference to the next, which is why blob and face can be released here.
    hb_blob_t* blob =
        hb_blob_create(datei.text().data(), unsigned(datei.size()), HB_MEMORY_MODE_DUPLICATE, nullptr, nullptr);
    hb_face_t* gesicht = hb_face_create(blob, 0);
    hb_blob_destroy(blob);
    glyphen.reset(hb_font_create(gesicht));
    griff = schriftEinbetten(dokument, gesicht, zeichen, true);
    hb_face_destroy(gesicht);
  }

  bool reicht(std::string_view text) const {
    return std::ranges::all_of(zuUtf32(text), [this](char32_t c) {
      hb_codepoint_t glyphe;
      return !brauchtSatz(c) && hb_font_get_nominal_glyph(glyphen.get(), c, &glyphe);
    });
  }
};

Schrift::Schrift(FPDF_DOCUMENT dokument, const std::optional<Bytes>& eingebettet, std::u32string zeichen)
    : dokument(dokument), _zeichen(std::move(zeichen)) {
  // `druckbar` composes before writing, so the composed forms must be in the subset too: e with a
  // separate acute adds é. An empty set stays empty, as it stands for the whole font.
  if (!_zeichen.empty()) _zeichen += zuUtf32(komponiert(zuUtf8(_zeichen))) + U" 0123456789";
  if (!eingebettet) return;
  auto mitgegeben = std::make_unique<Mitgegeben>(dokument, *eingebettet, _zeichen);
  // A font that could not be embedded is dropped, and the standard fonts serve as if none had been
  // given.
  if (mitgegeben->griff) _mitgegeben = std::move(mitgegeben);
}

Schrift::~Schrift() = default;

bool Schrift::reicht(std::string_view text) const { return _mitgegeben && _mitgegeben->reicht(text); }

FPDF_FONT Schrift::standard(const std::string& name) {
  SchriftGriff& griff = _standard[name];
  if (!griff) griff.reset(FPDFText_LoadStandardFont(dokument, name.c_str()));
  return griff.get();
}

Schrift::Zeile Schrift::zeile(std::string_view roh, const TextFormat& format, double groesse) {
  const std::string text = druckbar(roh);
  Zeile zeile;
  if (text.empty()) return zeile;
  // The embedded font is a plain one without serifs: others are embedded beside it.
  const bool schlicht = format.schrift == TextSchrift::helvetica && !format.fett;
  const bool mitgegeben = schlicht && reicht(text);
  // Once a font is given, what it cannot serve, such as bold text, is laid out and embedded and
  // never falls back to a standard font.
  if (!mitgegeben && (_mitgegeben || !winAnsiReicht(text))) {
    // `Satz` keeps only a view of `_zeichen`, which therefore must not change after the
    // constructor.
    if (!_satz) _satz = std::make_unique<Satz>(dokument, _zeichen);
    return _satz->zeile(text, format, groesse);
  }
  const FPDF_FONT schrift = mitgegeben ? _mitgegeben->griff.get() : standard(format.pdfSchrift());
  ObjektGriff objekt(FPDFPageObj_CreateTextObj(dokument, schrift, float(groesse)));
  FPDFText_SetText(objekt.get(), zuUtf16(text).c_str());
  // The given font has no italics here, so it is slanted, and before the bounds are taken: the
  // width includes the slant.
  if (mitgegeben && format.kursiv) FPDFPageObj_TransformF(objekt.get(), &SCHRAEG);
  float links = 0, unten = 0, rechts = 0, oben = 0;
  // Measured from the line's start at 0, not from the left edge of the first letter.
  if (FPDFPageObj_GetBounds(objekt.get(), &links, &unten, &rechts, &oben)) zeile.breite = std::max(0.0F, rechts);
  zeile.objekte.push_back(std::move(objekt));
  return zeile;
}

}  // namespace ostrel
