// Asks the maker's site whether there is a newer version. A download's digest counts only when the maker has signed it
// together with its version, address and size.
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "grund/aufgabe.h"

namespace ostrel {

struct UpdateInfo {
  std::string version, download, hinweis;
  int64_t groesse = 0;
  std::string sha256;  // empty when its signature is missing or wrong
};
enum class UpdateStand { aktuell, neu, fehler };
struct UpdateErgebnis {
  UpdateStand stand = UpdateStand::fehler;
  std::optional<UpdateInfo> info{};  // of a newer version
};

bool updateMoeglich();                    // the build names an address to ask
Aufgabe<UpdateErgebnis> updatePruefen();  // never fails
UpdateErgebnis updateLesen(std::string_view beschreibung);

int versionVergleichen(std::string_view version);  // positive: newer than this program
std::string updateSignaturText(const UpdateInfo& info);

}  // namespace ostrel
