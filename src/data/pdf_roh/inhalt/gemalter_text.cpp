/*
 * Turns the glyphs of a content stream, nested ones included, into plain text. A code is looked up
 * in its font's /ToUnicode map; one without an entry is taken as it stands, and `raten` notes how
 * far that can be trusted. One `Leser` serves a whole call and gathers both these notes and the
 * maps already read.
 */
#include "data/pdf_roh/inhalt/gemalter_text.h"

#include <map>

#include "data/pdf_roh/inhalt/to_unicode.h"

namespace ostrel {
namespace {

struct Leser {
  const PdfObjekte& roh;
  std::string_view dazwischen;
  Schriftkunde kunde{};
  std::map<const InhaltSchrift*, std::map<std::string, std::string>> texte{};

  void lesen(const Inhaltsstrom& strom, std::string& aus) {
    for (const Malobjekt& o : strom.objekte) {
      if (o.kinder) lesen(*o.kinder, aus);
      if (!o.schrift) continue;
      const auto& hier = textDerCodes(*o.schrift);
      for (const Glyphe& g : o.glyphen) {
        const auto text = hier.find(g.code);
        ++kunde.anzahl;
        if (text == hier.end()) raten(*o.schrift, g.code);
        // The two bytes in front mark the mapped text as UTF-16, high byte first.
        aus += pdfBytesText(text == hier.end() ? g.code : "\xFE\xFF" + text->second);
      }
      aus += dazwischen;
    }
  }

  // The flags are only ever cleared, so one doubtful code decides for the whole text. A byte E4
  // under /WinAnsiEncoding keeps `alles` but is not added to `sicher`; 80 clears `alles`.
  void raten(const InhaltSchrift& schrift, const std::string& code) {
    constexpr unsigned char LATIN = 0xA1;  // from here on the usual codes agree
    const bool ascii = code.size() == 1 && (code[0] & 0x80) == 0;
    if (hatEigeneZeichen(roh, schrift.dict))
      kunde.ascii = kunde.alles = false;
    else if (ascii)
      kunde.sicher += code;
    const bool latin = code.size() == 1 && static_cast<unsigned char>(code[0]) >= LATIN &&
                       roh.wert(schrift.dict, "/Encoding").istName("/WinAnsiEncoding");
    if (!ascii && !latin) kunde.alles = false;
  }

  const std::map<std::string, std::string>& textDerCodes(const InhaltSchrift& schrift) {
    // An entry is made even when the map is absent or too long, so each font is tried once.
    const auto [ort, neu] = texte.try_emplace(&schrift);
    if (const auto karte = neu ? roh.stromDaten(schrift.dict["/ToUnicode"]) : std::nullopt;
        karte && !cmapUeberlang(karte->text()))
      ort->second = cmapLesen(karte->text());
    return ort->second;
  }
};

}  // namespace

std::string gemalterText(const PdfObjekte& roh, const Inhaltsstrom& strom, std::string_view dazwischen,
                         Schriftkunde* kunde) {
  std::string aus;
  Leser leser{roh, dazwischen};
  leser.lesen(strom, aus);
  if (kunde) *kunde = leser.kunde;
  return aus;
}

bool hatEigeneZeichen(const PdfObjekte& roh, const PdfWert& schrift) {
  if (roh.wert(schrift, "/Encoding").istName("/WinAnsiEncoding")) return false;
  const PdfWert art = roh.wert(schrift, "/Subtype"), angaben = roh.dict(schrift["/FontDescriptor"]);
  // Composite and Type 3 fonts count as having codes of their own, embedded or not.
  if (!art.istName("/Type1") && !art.istName("/TrueType")) return true;
  return angaben.hat("/FontFile") || angaben.hat("/FontFile2") || angaben.hat("/FontFile3");
}

}  // namespace ostrel
