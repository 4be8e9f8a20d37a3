// Search and replace in texts: all matches or a single one, in lines of a page and elsewhere. The replacement goes in
// as it was typed; nothing in it has a meaning.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "data/modell/text/text_aenderung.h"

namespace ostrel {

class Suchbegriff;

struct Ersetzung {
  std::string text;
  int stellen = 0;                        // 0: the text is as it was
  std::vector<std::string> inWoertern{};  // the longer words that changed, as they were: "Hubert" for "Huber"
};
Ersetzung allesErsetzen(std::string_view text, const Suchbegriff& begriff, std::string_view ersatz);
std::optional<std::string> einenErsetzen(std::string_view text, const Suchbegriff& begriff, std::string_view ersatz,
                                         int nummer);  // from 0; nothing without such a match
// The same where a match may hold signs that are no part of the text, as "120 m²" does. They stay: the replacement has
// to have them, too.
Ersetzung allesErsetzen(std::string_view text, const std::vector<Textzeichen>& zeichen, const Suchbegriff& begriff,
                        std::string_view ersatz);
std::optional<std::string> einenErsetzen(std::string_view text, const std::vector<Textzeichen>& zeichen,
                                         const Suchbegriff& begriff, std::string_view ersatz, int nummer);
int trefferZahl(std::string_view text, const std::vector<Textzeichen>& zeichen, const Suchbegriff& begriff);

// The line in which a hit of the viewer lies, and which of its matches it is. Nothing when that is not certain: another
// word must never be replaced in its place. `drehung`: how the text there lies on the page (leseDrehung).
struct TrefferInZeile {
  int nummer = 0;
  TextZeile zeile;
};
std::optional<TrefferInZeile> trefferZeile(const std::vector<TextZeile>& zeilen, const PdfRechteck& treffer,
                                           const std::vector<PdfRechteck>& alleTreffer, const Suchbegriff& begriff,
                                           int drehung = 0);

std::vector<std::string> begriffeMit(std::vector<std::string> verlauf, std::string_view begriff);  // the latest first

}  // namespace ostrel
