#include "data/dokument/seiten_zeichen.h"

namespace ostrel {

Aufgabe<std::optional<SeitenZeichen>> seitenZeichenLaden(PdfPagePtr seite) {
  auto text = co_await seite->loadText();
  co_return text ? std::optional(SeitenZeichen{std::move(text->fullText), std::move(text->charRects)}) : std::nullopt;
}

}  // namespace ostrel
