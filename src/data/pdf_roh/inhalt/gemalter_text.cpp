#include "data/pdf_roh/inhalt/gemalter_text.h"

#include <map>

#include "data/pdf_roh/inhalt/to_unicode.h"

namespace ostrel {
namespace {

struct Leser {
  const PdfObjekte& roh;
  std::string_view dazwischen;
  std::map<const InhaltSchrift*, std::map<std::string, std::string>> texte{};

  void lesen(const Inhaltsstrom& strom, std::string& aus) {
    for (const Malobjekt& o : strom.objekte) {
      if (o.kinder) lesen(*o.kinder, aus);
      if (!o.schrift) continue;
      const auto& hier = textDerCodes(*o.schrift);
      for (const Glyphe& g : o.glyphen) {
        const auto text = hier.find(g.code);
        aus += pdfBytesText(text == hier.end() ? g.code : "\xFE\xFF" + text->second);
      }
      aus += dazwischen;
    }
  }

  const std::map<std::string, std::string>& textDerCodes(const InhaltSchrift& schrift) {
    const auto [ort, neu] = texte.try_emplace(&schrift);
    if (const auto karte = neu ? roh.stromDaten(schrift.dict["/ToUnicode"]) : std::nullopt;
        karte && !cmapUeberlang(karte->text()))
      ort->second = cmapLesen(karte->text());
    return ort->second;
  }
};

}  // namespace

std::string gemalterText(const PdfObjekte& roh, const Inhaltsstrom& strom, std::string_view dazwischen) {
  std::string aus;
  Leser{roh, dazwischen}.lesen(strom, aus);
  return aus;
}

}  // namespace ostrel
