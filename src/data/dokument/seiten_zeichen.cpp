/*
 * Loads a page's text through the engine and passes text and character boxes through zeilenhoch in
 * the background; no text gives nothing.
 */
#include "data/dokument/seiten_zeichen.h"

namespace ostrel {

Aufgabe<std::optional<SeitenZeichen>> seitenZeichenLaden(PdfPagePtr seite) {
  auto text = co_await seite->loadText();
  if (!text) co_return std::nullopt;
  co_return co_await imHintergrund(
      [z = SeitenZeichen{std::move(text->fullText), std::move(text->charRects)}]() mutable {
        return std::optional(zeilenhoch(std::move(z)));
      });
}

}  // namespace ostrel
