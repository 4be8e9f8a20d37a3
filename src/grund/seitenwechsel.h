// What begins on one page and ends on the next.
#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "grund/lesetext.h"
#include "grund/muster.h"

namespace ostrel {

struct Seitenwechsel {
  TextStelle erste, zweite;  // its parts in the texts of both pages
  std::u16string text;       // both, with the end of a line between them
};
// "Żółkiew-" above a footer, "ski" below the next header; "Ada" in the last lines of a page, "Lovelace" in the first.
// `textende`: where the first page's text ends, when footnotes follow.
std::optional<Seitenwechsel> ueberSeiten(std::u16string_view erste, std::u16string_view zweite,
                                         const std::function<Stellenliste(std::u16string_view)>& finden,
                                         size_t textende = std::u16string_view::npos);

}  // namespace ostrel
