#include "grund/speicher.h"

#include <algorithm>
#include <filesystem>
#include <fstream>

namespace ostrel {
namespace {

// The sum of these entries, as files of the system list them; nothing when there is none.
std::optional<size_t> summe(const std::string& pfad, std::initializer_list<std::string_view> namen) {
  std::ifstream datei(pfad);
  std::string name;
  std::optional<size_t> aus;
  for (size_t wert = 0; datei >> name >> wert; datei.ignore(80, '\n'))
    if (std::ranges::find(namen, name) != namen.end()) aus = aus.value_or(0) + wert;
  return aus;
}

std::optional<size_t> zahl(const std::filesystem::path& pfad) {  // "max" is none
  size_t aus = 0;
  return std::ifstream(pfad) >> aus ? std::optional(aus) : std::nullopt;
}

size_t rest(std::optional<size_t> grenze, size_t benutzt) {
  return !grenze ? SIZE_MAX : *grenze - std::min(*grenze, benutzt);
}

}  // namespace

std::optional<size_t> freierSpeicher(const std::string& wurzel) {
  const auto kb = summe(wurzel + "/proc/meminfo", {"MemAvailable:"});
  if (!kb) return {};
  const size_t auslagern = summe(wurzel + "/proc/meminfo", {"SwapFree:"}).value_or(0) << 10;
  size_t frei = (*kb << 10) + auslagern;
  std::ifstream gruppen(wurzel + "/proc/self/cgroup");
  for (std::string zeile; std::getline(gruppen, zeile);) {
    if (!zeile.starts_with("0::/")) continue;
    const std::filesystem::path oben = wurzel + "/sys/fs/cgroup";
    for (std::filesystem::path g = oben / zeile.substr(4); g.native().size() >= oben.native().size();
         g = g.parent_path()) {
      const auto grenze = zahl(g / "memory.max");
      if (!grenze) continue;
      const size_t dateien = summe(g / "memory.stat", {"active_file", "inactive_file"}).value_or(0);  // these give way
      const size_t benutzt = zahl(g / "memory.current").value_or(0);
      const size_t dort = rest(zahl(g / "memory.swap.max"), zahl(g / "memory.swap.current").value_or(0));
      frei = std::min(frei, rest(grenze, benutzt - std::min(benutzt, dateien)) + std::min(auslagern, dort));
    }
  }
  return frei;
}

}  // namespace ostrel
