// Bookmarks as lines of a list: written as text and as a web page, and read as people type them.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace ostrel {

struct LesezeichenZeile {
  int tiefe = 0;               // 0 is the top level
  std::optional<int> seite{};  // from 1; none: it leads to no page
  std::string titel{};
  bool operator==(const LesezeichenZeile&) const = default;
};

std::string lesezeichenAlsText(const std::vector<LesezeichenZeile>& zeilen);
// `pfad` is what the links lead to, beside the page.
std::string lesezeichenAlsHtml(const std::vector<LesezeichenZeile>& zeilen, std::string_view pfad,
                               std::string_view titel);
std::vector<LesezeichenZeile> lesezeichenAusText(std::string_view text, int seitenzahl);

}  // namespace ostrel
