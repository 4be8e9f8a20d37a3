/*
 * Writes lines of text as operators for a PDF content stream and builds the fonts that these name.
 * `zeile` has the text shaped into runs, notes the face or picture of each in `_schriften` or
 * `_bilder`, and uses the index there in the font's name, /U0 or /B0. `schriften` turns both lists
 * into font objects under the same names, so it has to come after the last line, and entries must
 * not change their places in between. Runs with missing glyphs, or with a face that `mitzugeben`
 * declines, become pictures, each the only letter of a Type 3 font.
 */
#include "data/pdfium/rohsatz.h"

#include <hb-ot.h>

#include <algorithm>
#include <cmath>

#include "data/pdf_roh/datei/pdf_filter.h"
#include "data/pdf_roh/formular/feld_bilder.h"
#include "data/pdf_roh/inhalt/to_unicode.h"
#include "grund/akzente.h"
#include "grund/text.h"
#include "grund/zahl.h"

namespace ostrel {
namespace {

using Masse = std::unique_ptr<hb_font_t, decltype(&hb_font_destroy)>;  // in units of the font's own square

// From the font's units to thousandths of its size: 1024 of 2048 units give 500. The lower bound
// of 1 avoids a division by zero.
double tausendstel(hb_face_t* gesicht, int wert) {
  return double(wert) * 1000 / std::max(1U, hb_face_get_upem(gesicht));
}

double breite(hb_face_t* gesicht, const Masse& masse, uint32_t glyphe) {
  return tausendstel(gesicht, hb_font_get_glyph_h_advance(masse.get(), glyphe));
}

std::string name(hb_face_t* gesicht, size_t nr) {
  char roh[80];
  unsigned laenge = sizeof roh;
  // Goes in with the size of the buffer and comes back with the length written, so longer names
  // are cut off.
  hb_ot_name_get_utf8(gesicht, HB_OT_NAME_ID_POSTSCRIPT_NAME, HB_LANGUAGE_INVALID, &laenge, roh);
  std::string aus(roh, laenge);
  std::erase_if(aus, [](char c) { return !std::isalnum(static_cast<unsigned char>(c)) && c != '-'; });
  // PDF marks a subset by six capitals and a plus sign; the sixth one is counted from A and starts
  // again after 26 fonts. With only letters, digits and hyphens left, the name needs no escaping.
  return "/OSTRL" + std::string(1, char('A' + nr % 26)) + "+" + (aus.empty() ? "Schrift" : aus);
}

PdfWert gepackt(std::string_view daten, std::vector<PdfWert::Eintrag> angaben = {}) {
  angaben.emplace_back("/Filter", PdfWert::name("/FlateDecode"));
  return PdfWert::strom(PdfWert::dict(std::move(angaben)), Bytes(flateSchreiben(daten)));
}

}  // namespace

Rohsatz::~Rohsatz() {
  // Gives back the references that `schrift` took.
  for (const Schrift& s : _schriften) hb_face_destroy(s.gesicht);
}

size_t Rohsatz::schrift(hb_face_t* gesicht) {
  const auto da = std::ranges::find(_schriften, gesicht, &Schrift::gesicht);
  if (da == _schriften.end()) _schriften.push_back({.gesicht = hb_face_reference(gesicht)});
  // Searched again, since adding an entry may have moved the list and made `da` invalid.
  return size_t(std::ranges::find(_schriften, gesicht, &Schrift::gesicht) - _schriften.begin());
}

size_t Rohsatz::bild(const Glyphenlauf& lauf) {
  std::u32string text;
  for (const std::u32string& t : lauf.texte) text += t;
  // Signs above and below the letters are told with these: without a text, each run is a picture of its own.
  const auto da = text.empty() ? _bilder.end() : std::ranges::find(_bilder, text, &Bild::text);
  // Taken before the picture is added: when nothing was found, this is the old size and thus the
  // index of the new entry.
  const auto nr = size_t(da - _bilder.begin());
  if (da == _bilder.end())
    _bilder.push_back({text, glyphenMalen(lauf), (lauf.ende - lauf.x[0]) * (1000 / GLYPHENMASS)});
  return nr;
}

std::string Rohsatz::zeile(std::string_view text, const TextFormat& format, double groesse) {
  const Glyphenzeile gesetzt = glyphenSetzen(komponiert(text), format, true);
  std::string aus;
  double stift = 0;  // thousandths of the font size
  for (const Glyphenlauf& lauf : gesetzt.laeufe) {
    hb_face_t* gesicht = hb_font_get_face(lauf.schrift);
    // The rise (Ts) shifts a run up or down without moving the line itself; it is in text units,
    // hence multiplied by the font size.
    const std::string lage =
        ' ' + zahlText(groesse, 4) + " Tf " + zahlText(lauf.y * groesse / GLYPHENMASS, 4) + " Ts [";
    if (lauf.fehlt || !mitzugeben(gesicht)) {
      const size_t nr = bild(lauf);
      const double ort = lauf.x[0] * (1000 / GLYPHENMASS);
      aus += "/B" + std::to_string(nr) + lage + zahlText(stift - ort, 1) + "<01>] TJ ";
      // Code 1 is the only letter of a picture's font, and the pen moves on by the picture's
      // width.
      stift = ort + _bilder[nr].breite;
      continue;
    }
    const size_t nr = schrift(gesicht);
    const Masse masse(hb_font_create(gesicht), hb_font_destroy);
    aus += "/U" + std::to_string(nr) + lage;
    for (size_t i = 0; i < lauf.glyphen.size(); ++i) {
      const uint32_t g = lauf.glyphen[i];
      const double ort = lauf.x[i] * (1000 / GLYPHENMASS);
      // Numbers in TJ move the pen back, in thousandths: with the pen at 500 and the glyph due at
      // 520, -20 moves it forward by 20.
      if (std::fabs(stift - ort) > 0.5) aus += zahlText(stift - ort, 1);
      // Two bytes per glyph, the high one first, as Identity-H reads them: glyph 291 becomes
      // <0123>.
      aus += "<" + hexText(std::string{char(g >> 8), char(g)}) + ">";
      // When a small deviation was not corrected, the pen keeps its real position. So deviations
      // add up until they pass 0.5 and are then corrected, instead of growing unseen along the
      // line.
      stift = (std::fabs(stift - ort) > 0.5 ? ort : stift) + breite(gesicht, masse, g);
      _schriften[nr].glyphen.push_back(g);
    }
    for (const std::u32string& t : lauf.texte) _schriften[nr].zeichen += t;
    aus += "] TJ ";
  }
  // The rise outlives the TJ and would shift whatever text follows.
  return aus + "0 Ts";
}

// A font of one letter, which is the picture.
PdfWert Rohsatz::bildschrift(PdfRoh& roh, const Bild& bild) {
  std::string farben, deckung, text;
  for (size_t i = 0; i + 3 < bild.pixel.bgra.size(); i += 4) {
    // The pixels are in the order blue, green, red, alpha; PDF wants red first and the alpha
    // apart, as a soft mask.
    for (const size_t k : {2, 1, 0}) farben += char(bild.pixel.bgra[i + k]);
    deckung += char(bild.pixel.bgra[i + 3]);
  }
  const auto pixel = [&](const char* farbraum, std::string_view daten, std::vector<PdfWert::Eintrag> mehr) {
    mehr.emplace_back("/Subtype", PdfWert::name("/Image"));
    mehr.emplace_back("/Width", bild.pixel.breite);
    mehr.emplace_back("/Height", bild.pixel.hoehe);
    mehr.emplace_back("/ColorSpace", PdfWert::name(farbraum));
    mehr.emplace_back("/BitsPerComponent", 8);
    return PdfWert::verweis(roh.neu(gepackt(daten, std::move(mehr))));
  };
  // A Type 3 letter has to begin with its width. d0 allows colours in it, which d1 does not.
  std::string malen = zahlText(bild.breite, 2) + " 0 d0";
  PdfWert schrift = PdfWert::aus(
      "<< /Type /Font /Subtype /Type3 /FontMatrix [0.001 0 0 0.001 0 0] /FirstChar 1 /LastChar 1 "
      "/Encoding << /Type /Encoding /Differences [1 /b] >> >>");
  const double unten = -1000 * Glyphenbild::UNTEN, oben = 1000 * Glyphenbild::OBEN;
  // Without pixels the letter draws nothing, but keeps its width and its text.
  if (!farben.empty()) {
    // An image fills the unit square; the matrix stretches it to the picture's width and to the
    // height from `unten` to `oben`.
    malen += " " + pdfZahlen({bild.breite, 0, 0, oben - unten, 0, unten}) + "cm /Bild Do";
    const PdfWert durchsicht = pixel("/DeviceGray", deckung, {});
    schrift.setzen(
        "/Resources",
        PdfWert::dict(
            {{"/XObject", PdfWert::dict({{"/Bild", pixel("/DeviceRGB", farben, {{"/SMask", durchsicht}})}})}}));
  }
  // /ToUnicode takes UTF-16 with the high byte first, so signs beyond the first 65536 become two
  // units.
  for (const char16_t c : zuUtf16(zuUtf8(bild.text))) text += {char(c >> 8), char(c)};
  schrift.setzen("/FontBBox", PdfWert::liste({0, unten, bild.breite, oben}));
  schrift.setzen("/Widths", PdfWert::liste({bild.breite}));
  schrift.setzen("/CharProcs", PdfWert::dict({{"/b", PdfWert::verweis(roh.neu(gepackt(malen)))}}));
  schrift.setzen("/ToUnicode", PdfWert::verweis(roh.neu(gepackt(cmapDatei({{"\x01", text}})))));
  return schrift;
}

// Each call writes new objects into `roh`. Inner objects come first, because the outer ones need
// their numbers.
std::vector<PdfWert::Eintrag> Rohsatz::schriften(PdfRoh& roh) const {
  std::vector<PdfWert::Eintrag> aus;
  for (size_t nr = 0; nr < _bilder.size(); ++nr)
    aus.emplace_back("/B" + std::to_string(nr), PdfWert::verweis(roh.neu(bildschrift(roh, _bilder[nr]))));
  for (size_t nr = 0; nr < _schriften.size(); ++nr) {
    const Schrift& s = _schriften[nr];
    const SchriftDatei datei = schriftDatei(s.gesicht, s.zeichen, true);
    const bool cff = istCff(s.gesicht);
    const PdfWert wie = PdfWert::name(name(s.gesicht, nr));
    const Masse masse(hb_font_create(s.gesicht), hb_font_destroy);
    hb_font_extents_t hoehen{};
    hb_font_get_h_extents(masse.get(), &hoehen);
    const double oben = tausendstel(s.gesicht, hoehen.ascender), unten = tausendstel(s.gesicht, hoehen.descender);
    std::vector<uint32_t> glyphen = s.glyphen;
    // `zeile` notes a glyph each time it occurs, and `unique` removes only neighbours, hence the
    // sorting.
    std::ranges::sort(glyphen);
    glyphen.erase(std::unique(glyphen.begin(), glyphen.end()), glyphen.end());
    std::vector<PdfWert> breiten;
    for (const uint32_t g : glyphen) {
      // /W lists a first glyph and then its widths: glyph 36 with a width of 500 becomes 36 [500].
      breiten.emplace_back(int64_t(g));
      breiten.push_back(PdfWert::liste({std::round(breite(s.gesicht, masse, g))}));
    }
    PdfWert angaben = PdfWert::aus("<< /Type /FontDescriptor /Flags 4 /ItalicAngle 0 /CapHeight 716 /StemV 80 >>");
    angaben.setzen("/FontName", wie);
    angaben.setzen("/FontBBox", PdfWert::liste({-1000, unten, 2000, oben}));
    angaben.setzen("/Ascent", oben);
    angaben.setzen("/Descent", unten);
    // Without a file the font is described but not embedded. /Length1 is the size before packing.
    if (datei)
      angaben.setzen(cff ? "/FontFile3" : "/FontFile2",
                     PdfWert::verweis(roh.neu(
                         gepackt(inhalt(datei), {cff ? PdfWert::Eintrag{"/Subtype", PdfWert::name("/OpenType")}
                                                     : PdfWert::Eintrag{"/Length1", int64_t(inhalt(datei).size())}}))));
    // The codes in the text are the face's own glyph numbers, mapped to themselves, so the
    // embedded file must keep that numbering.
    PdfWert glieder = PdfWert::aus(
        "<< /Type /Font /Subtype /CIDFontType2 /CIDToGIDMap /Identity "
        "/CIDSystemInfo << /Registry (Adobe) /Ordering (Identity) /Supplement 0 >> >>");
    // CFF outlines need the other kind of CID font, and /CIDToGIDMap belongs to the TrueType kind
    // only.
    if (cff) {
      glieder.setzen("/Subtype", PdfWert::name("/CIDFontType0"));
      glieder.entfernen("/CIDToGIDMap");
    }
    glieder.setzen("/BaseFont", wie);
    glieder.setzen("/FontDescriptor", PdfWert::verweis(roh.neu(std::move(angaben))));
    glieder.setzen("/W", PdfWert::liste(std::move(breiten)));
    PdfWert schrift = PdfWert::aus("<< /Type /Font /Subtype /Type0 /Encoding /Identity-H >>");
    schrift.setzen("/BaseFont", wie);
    schrift.setzen("/DescendantFonts", PdfWert::liste({PdfWert::verweis(roh.neu(std::move(glieder)))}));
    // Leads from the glyph numbers back to characters; without it the text could not be searched
    // or copied reliably.
    schrift.setzen("/ToUnicode", PdfWert::verweis(roh.neu(gepackt(glyphenkarte(s.gesicht, s.zeichen)))));
    aus.emplace_back("/U" + std::to_string(nr), PdfWert::verweis(roh.neu(std::move(schrift))));
  }
  return aus;
}

}  // namespace ostrel
