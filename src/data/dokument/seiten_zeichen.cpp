#include "data/dokument/seiten_zeichen.h"

#include "data/pdfium/rechteck.h"

namespace ostrel {

SeitenZeichen seitenZeichen(std::u16string text, const std::vector<PdfRect>& rechtecke) {
  SeitenZeichen aus{std::move(text), {}};
  aus.rechtecke.reserve(rechtecke.size());
  for (const PdfRect& r : rechtecke) aus.rechtecke.push_back(pdfRechteck(r));
  return aus;
}

Aufgabe<std::optional<SeitenZeichen>> seitenZeichenLaden(PdfPagePtr seite) {
  auto text = co_await seite->loadText();
  co_return text ? std::optional(seitenZeichen(std::move(text->fullText), text->charRects)) : std::nullopt;
}

}  // namespace ostrel
