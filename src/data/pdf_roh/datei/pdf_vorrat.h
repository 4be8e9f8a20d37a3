// The memory that one file may take for inflated data, counted as long as somebody holds them.
#pragma once
#include <algorithm>
#include <atomic>
#include <memory>
#include <string>

#include "grund/bytes.h"

namespace ostrel {

struct PdfVorrat {
  static constexpr size_t gesamt = size_t{1} << 30;
  std::atomic<size_t> belegt = 0;

  size_t frei() const { return gesamt - std::min(gesamt, belegt.load()); }
};

inline Bytes ausVorrat(const std::shared_ptr<PdfVorrat>& vorrat, std::string daten) {
  struct Posten {
    Posten(std::shared_ptr<PdfVorrat> v, std::string d) : vorrat(std::move(v)), daten(std::move(d)) {
      vorrat->belegt += daten.size();
    }
    ~Posten() { vorrat->belegt -= daten.size(); }
    std::shared_ptr<PdfVorrat> vorrat;
    std::string daten;
  };
  const auto posten = std::make_shared<const Posten>(vorrat, std::move(daten));
  return Bytes(posten, posten->daten.data(), posten->daten.size());
}

}  // namespace ostrel
