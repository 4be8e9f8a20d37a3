// The legal texts as the build brings them (assets/recht/), without what the maker has not filled in.
#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace ostrel {

struct RechtsDatei {
  std::string_view name, inhalt;
};
extern const std::vector<RechtsDatei> rechtsDateien;  // generated, see cmake/recht.cmake

struct RechtsAbschnitt {
  std::string titel;
  std::vector<std::string> absaetze;
};

std::string_view rechtsDatei(std::string_view name);  // its text, empty when there is none
// `hersteller` has lines such as "firma=…"; "\n" in a value is a line break.
std::vector<RechtsAbschnitt> rechtstextLesen(std::string_view text, std::string_view hersteller);

}  // namespace ostrel
