/*
 * Collects files for merging, waits until reading has been quiet for a while, then sorts them by
 * name and passes them on in one go. Files come in through hinzufuegen; gelesen must follow, as it
 * alone sets the timer that leads to abliefern. The comparison splits names into runs of digits
 * and other characters and compares them pair by pair.
 */
#include "screens/zusammenfuehren_sammler.h"

#include <algorithm>

#include "grund/schleife.h"
#include "grund/text.h"

namespace ostrel {
namespace {

constexpr int RUHE_MS = 1500;

bool ziffer(char c) { return c >= '0' && c <= '9'; }

// "seite10b" becomes "seite", "10", "b". No run is ever empty, which lets the caller look at its
// first character.
std::vector<std::string> laeufe(const std::string& text) {
  std::vector<std::string> aus;
  for (size_t i = 0; i < text.size(); ++i) {
    if (i == 0 || ziffer(text[i]) != ziffer(text[i - 1])) aus.emplace_back();
    aus.back() += text[i];
  }
  return aus;
}

int vorzeichen(auto ordnung) { return ordnung < 0 ? -1 : ordnung > 0 ? 1 : 0; }

// Digits of any length, without ever becoming a number.
int zahlenVergleichen(const std::string& a, const std::string& b) {
  // Drops leading zeros but keeps the last digit: "007" gives "7", "000" gives "0".
  const auto wert = [](const std::string& z) { return z.substr(std::min(z.find_first_not_of('0'), z.size() - 1)); };
  const std::string x = wert(a), y = wert(b);
  if (x.size() != y.size()) return x.size() < y.size() ? -1 : 1;
  if (x != y) return x < y ? -1 : 1;
  // Equal values: fewer zeros come first, "7" before "07".
  return vorzeichen(a.size() <=> b.size());
}

}  // namespace

int natuerlichVergleichen(const std::string& a, const std::string& b) {
  const auto x = laeufe(klein(a)), y = laeufe(klein(b));
  for (size_t i = 0; i < std::min(x.size(), y.size()); ++i) {
    const int ordnung = ziffer(x[i][0]) && ziffer(y[i][0]) ? zahlenVergleichen(x[i], y[i])
                                                           : vorzeichen(zuUtf16(x[i]) <=> zuUtf16(y[i]));
    if (ordnung) return ordnung;
  }
  return vorzeichen(x.size() <=> y.size());
}

std::optional<std::vector<std::string>> zusammenfuehrenArgumente(const std::vector<std::string>& argumente) {
  const auto it = std::find(argumente.begin(), argumente.end(), "--zusammenfuehren");
  if (it == argumente.end()) return {};
  return std::vector(it + 1, argumente.end());
}

ZusammenfuehrenSammler::~ZusammenfuehrenSammler() {
  // The timer's callback holds `this`.
  if (_wecker) Schleife::instanz().weg(*_wecker);
}

void ZusammenfuehrenSammler::hinzufuegen(DateiInhalt datei) {
  // Files without a path are always added.
  const bool da =
      datei.pfad && std::any_of(_dateien.begin(), _dateien.end(), [&](const auto& d) { return d.pfad == datei.pfad; });
  if (!da) _dateien.push_back(std::move(datei));
}

void ZusammenfuehrenSammler::gelesen() {
  // A further call starts the wait anew.
  if (_wecker) Schleife::instanz().weg(*_wecker);
  _wecker = Schleife::instanz().in(RUHE_MS, [this] { abliefern(); });
}

void ZusammenfuehrenSammler::abliefern() {
  _wecker.reset();
  if (_dateien.empty()) return;
  // Emptied before the callback runs, so nothing is delivered twice.
  auto dateien = std::exchange(_dateien, {});
  std::sort(dateien.begin(), dateien.end(),
            [](const auto& a, const auto& b) { return natuerlichVergleichen(a.name, b.name) < 0; });
  _fertig(std::move(dateien));
}

}  // namespace ostrel
