#include "data/dokument/seiten_zeichen.h"

namespace ostrel {

Aufgabe<std::optional<SeitenZeichen>> seitenZeichenLaden(PdfPagePtr seite) {
  auto text = co_await seite->loadText();
  if (!text) co_return std::nullopt;
  SeitenZeichen aus{std::move(text->fullText), {}};
  aus.rechtecke.reserve(text->charRects.size());
  for (const PdfRechteck& r : text->charRects) aus.rechtecke.push_back(r);
  co_return aus;
}

}  // namespace ostrel
