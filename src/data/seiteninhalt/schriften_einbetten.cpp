/*
 * Gives simple Latin fonts that a PDF only names the data of a matching system font.
 * schriftenEinbetten goes through the font objects, skips those that are embedded or whose codes
 * are not surely Latin, and looks up a system font by name, weight and slant. Leihschrift measures
 * that font with HarfBuzz and builds the descriptor and the compressed font stream. The font
 * object is then rewritten in place, with widths and encoding that fit the new data.
 */
#include "data/seiteninhalt/schriften_einbetten.h"

#include <hb.h>

#include <map>
#include <memory>

#include "data/pdf_roh/feld_bilder.h"
#include "data/pdf_roh/pdf_filter.h"
#include "engine/systemschrift.h"
#include "grund/text.h"

namespace ostrel {

namespace {

// These bounds serve both /Widths and /FirstChar with /LastChar, which have to agree: 224 entries.
constexpr int erste = 32, letzte = 255;

// Only encodings in which every code stands for a letter that we know.
bool lateinisch(const PdfObjekte& roh, const PdfWert& schrift) {
  constexpr int symbole = 4;
  const PdfWert kodierung = roh.wert(schrift, "/Encoding"), name = roh.wert(schrift, "/BaseFont");
  if (name.istName("/Symbol") || name.istName("/ZapfDingbats")) return false;
  // A symbolic font without an encoding uses the one built into its own data, which is not there
  // to look at.
  if (kodierung.istNull() && (roh.wert(roh.dict(schrift["/FontDescriptor"]), "/Flags").ganz(0) & symbole)) return false;
  return kodierung.istName("/WinAnsiEncoding") || kodierung.istNull() ||
         (kodierung.istDict() && !kodierung.hat("/Differences"));
}

bool eingebettet(const PdfObjekte& roh, const PdfWert& schrift) {
  const PdfWert angaben = roh.dict(schrift["/FontDescriptor"]);
  return angaben.hat("/FontFile") || angaben.hat("/FontFile2") || angaben.hat("/FontFile3");
}

// The data of one font of the system, and how wide its letters are.
class Leihschrift {
 public:
  explicit Leihschrift(const Systemschrift& s) : _datei(s.datei) {
    // HarfBuzz does not copy the bytes, so the data of the Systemschrift must outlive this object.
    // Blob and face may be released right away, because the font holds the face and the face holds
    // the blob.
    hb_blob_t* blob = hb_blob_create(reinterpret_cast<const char*>(_datei.data()), unsigned(_datei.size()),
                                     HB_MEMORY_MODE_READONLY, nullptr, nullptr);
    hb_face_t* gesicht = hb_face_create(blob, 0);
    hb_blob_destroy(blob);
    _schrift.reset(hb_font_create(gesicht));
    _einheiten = hb_face_get_upem(gesicht);
    hb_face_destroy(gesicht);
  }

  // OpenType files with CFF outlines begin with this tag. It decides the stream's key and the
  // font's subtype, which must match.
  bool umrisseAlsCff() const { return _datei.size() > 4 && std::equal(_datei.begin(), _datei.begin() + 4, "OTTO"); }

  PdfWert breiten() const {
    std::vector<PdfWert> aus;
    for (int code = erste; code <= letzte; ++code) {
      hb_codepoint_t glyphe = 0;
      const bool da = hb_font_get_nominal_glyph(_schrift.get(), winAnsiUnicode(uint8_t(code)), &glyphe);
      // A code without a glyph gets the width of glyph 0, which is drawn in its place. HarfBuzz
      // measures in font units unless a scale is set.
      aus.push_back(tausendstel(hb_font_get_glyph_h_advance(_schrift.get(), da ? glyphe : 0)));
    }
    return PdfWert::liste(std::move(aus));
  }

  PdfWert angaben(PdfRoh& roh, const PdfWert& name, bool fett, bool kursiv) const {
    hb_font_extents_t masse{};
    hb_font_get_h_extents(_schrift.get(), &masse);
    const int64_t oben = tausendstel(masse.ascender), unten = tausendstel(masse.descender);
    PdfWert daten = PdfWert::dict({{"/Filter", PdfWert::name("/FlateDecode")}});
    if (umrisseAlsCff())
      daten.setzen("/Subtype", PdfWert::name("/OpenType"));
    else
      daten.setzen("/Length1", int64_t(_datei.size()));
    const std::string_view text(reinterpret_cast<const char*>(_datei.data()), _datei.size());
    const int datei = roh.neu(PdfWert::strom(std::move(daten), Bytes(flateSchreiben(text))));
    constexpr int ohneSymbole = 32, schraeg = 64;
    return PdfWert::dict({{"/Type", PdfWert::name("/FontDescriptor")},
                          {"/FontName", name},
                          {"/Flags", ohneSymbole | (kursiv ? schraeg : 0)},
                          {"/FontBBox", PdfWert::liste({-200, unten, 1200, oben})},
                          {"/ItalicAngle", kursiv ? -12 : 0},
                          {"/Ascent", oben},
                          {"/Descent", unten},
                          {"/CapHeight", 716},
                          {"/StemV", fett ? 140 : 80},
                          {umrisseAlsCff() ? "/FontFile3" : "/FontFile2", PdfWert::verweis(datei)}});
  }

 private:
  // PDF counts glyph widths in thousandths of the font size: 1139 of 2048 units become 556, cut
  // off and not rounded.
  int64_t tausendstel(int64_t wert) const { return _einheiten ? wert * 1000 / int64_t(_einheiten) : wert; }

  const std::span<const uint8_t> _datei;
  std::unique_ptr<hb_font_t, decltype(&hb_font_destroy)> _schrift{nullptr, hb_font_destroy};
  unsigned _einheiten = 1000;
};

}  // namespace

void schriftenEinbetten(PdfRoh& roh) {
  // Font objects with the same name share one descriptor, so the font data is written once.
  std::map<std::string, int> angaben;  // by font name
  for (const int n : roh.mitSchluessel("/BaseFont")) {
    PdfWert schrift = roh.objekt(n);
    const PdfWert name = roh.wert(schrift, "/BaseFont"), art = roh.wert(schrift, "/Subtype");
    // Composite fonts have another subtype and are left alone, as their codes are not single
    // bytes.
    if (!name.istName() || !(art.istName("/Type1") || art.istName("/TrueType")) || eingebettet(roh, schrift) ||
        !lateinisch(roh, schrift))
      continue;
    // The name comes with its slash, which is cut off here. The qualified call is needed because
    // the new variable hides the function.
    const std::string gesucht = name.name().substr(1), klein = ostrel::klein(gesucht);
    const bool fett = klein.find("bold") != std::string::npos;
    const bool kursiv = klein.find("italic") != std::string::npos || klein.find("oblique") != std::string::npos;
    // "Helvetica-BoldOblique" asks for the face "Helvetica" with weight 700 and italic.
    const Systemschrift* gefunden = systemschriftFuer(
        {.face = gesucht.substr(0, gesucht.find_first_of("-,")), .weight = fett ? 700 : 400, .italic = kursiv});
    // Leihschrift reads face 0 and embeds the whole file, which does not suit a collection of
    // several fonts.
    if (!gefunden || gefunden->sammlung) continue;
    const Leihschrift leihe(*gefunden);
    const auto [ort, neu] = angaben.try_emplace(gesucht, 0);
    if (neu) ort->second = roh.neu(leihe.angaben(roh, name, fett, kursiv));
    schrift.setzen("/Subtype", PdfWert::name(leihe.umrisseAlsCff() ? "/Type1" : "/TrueType"));
    schrift.setzen("/FirstChar", erste);
    schrift.setzen("/LastChar", letzte);
    schrift.setzen("/Widths", leihe.breiten());
    schrift.setzen("/Encoding", PdfWert::name("/WinAnsiEncoding"));
    schrift.setzen("/FontDescriptor", PdfWert::verweis(ort->second));
    // Keeps the object number, so pages that refer to the font need no change.
    roh.setzen(n, std::move(schrift));
  }
}

}  // namespace ostrel
