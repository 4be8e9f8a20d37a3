#include "grund/speicher.h"

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <mutex>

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

// What a group may still take, with what it may swap out. `auslagern`: so much the system has for that.
size_t freiIn(const std::filesystem::path& gruppe, size_t auslagern) {
  const size_t benutzt = zahl(gruppe / "memory.current").value_or(0);
  const size_t dateien = summe(gruppe / "memory.stat", {"active_file", "inactive_file"}).value_or(0);  // these give way
  const size_t dort = rest(zahl(gruppe / "memory.swap.max"), zahl(gruppe / "memory.swap.current").value_or(0));
  const auto grenze = zahl(gruppe / "memory.max");
  return grenze ? rest(grenze, benutzt - std::min(benutzt, dateien)) + std::min(auslagern, dort) : SIZE_MAX;
}

// The same for groups of the first version: their second limit counts what was swapped out, too.
size_t freiInAlter(const std::filesystem::path& gruppe, size_t auslagern) {
  const size_t dateien = summe(gruppe / "memory.stat", {"total_active_file", "total_inactive_file"}).value_or(0);
  const auto frei = [&](const std::string& art) {
    const size_t benutzt = zahl(gruppe / ("memory." + art + "usage_in_bytes")).value_or(0);
    return rest(zahl(gruppe / ("memory." + art + "limit_in_bytes")), benutzt - std::min(benutzt, dateien));
  };
  const size_t hier = frei("");
  return std::min(hier + std::min(auslagern, SIZE_MAX - hier), frei("memsw."));
}

}  // namespace

std::optional<size_t> freierSpeicher(const std::string& wurzel) {
  const auto kb = summe(wurzel + "/proc/meminfo", {"MemAvailable:"});
  if (!kb) return {};
  const size_t auslagern = summe(wurzel + "/proc/meminfo", {"SwapFree:"}).value_or(0) << 10;
  size_t frei = (*kb << 10) + auslagern;
  std::ifstream gruppen(wurzel + "/proc/self/cgroup");
  for (std::string zeile; std::getline(gruppen, zeile);) {  // "0::/path", "4:memory:/path"
    const size_t pfad = zeile.find(":/");
    const bool neu = zeile.starts_with("0::"), alt = zeile.substr(0, pfad).ends_with(":memory");
    if (pfad == zeile.npos || (!neu && !alt)) continue;
    const std::filesystem::path oben = wurzel + "/sys/fs/cgroup" + (alt ? "/memory" : "");
    for (auto g = oben / zeile.substr(pfad + 2); g.native().size() >= oben.native().size(); g = g.parent_path())
      frei = std::min(frei, alt ? freiInAlter(g, auslagern) : freiIn(g, auslagern));
  }
  return frei;
}

bool speicherKnapp() {
  using Uhr = std::chrono::steady_clock;
  constexpr size_t WENIG = 250 << 20;
  constexpr std::chrono::milliseconds GILT(100);
  static std::mutex schloss;
  static std::optional<Uhr::time_point> wann;
  static bool knapp = false;
  const std::lock_guard wache(schloss);
  if (const auto jetzt = Uhr::now(); !wann || jetzt - *wann > GILT) {
    wann = jetzt;
    knapp = freierSpeicher().value_or(SIZE_MAX) < WENIG;
  }
  return knapp;
}

}  // namespace ostrel
