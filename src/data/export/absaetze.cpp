// Paragraphs out of the positioned lines of a page.
#include <algorithm>
#include <cmath>

#include "data/export/word_export.h"
#include "grund/muster.h"
#include "grund/text.h"

namespace ostrel {
namespace {

double hoehe(const TextZeile& z) { return z.rechteck.hoehe(); }

template <class F>
double median(const std::vector<const TextZeile*>& zeilen, F wert) {
  std::vector<double> werte;
  for (const TextZeile* z : zeilen) werte.push_back(wert(*z));
  std::ranges::nth_element(werte, werte.begin() + std::ptrdiff_t(werte.size() / 2));
  return werte[werte.size() / 2];
}

struct Spalten {
  std::vector<const TextZeile*> links, rechts;
  double mitte = 0;
};

// Two columns of running text with a gap between them; cells of tables are too short for that.
std::optional<Spalten> spaltenFinden(const std::vector<TextZeile>& zeilen) {
  constexpr size_t mindestens = 3;
  constexpr double luecke = 6, laenge = 20;  // points, characters
  Spalten beste;
  for (const TextZeile& rand : zeilen) {
    const double x = rand.rechteck.rechts;
    Spalten s{.mitte = x + luecke / 2};
    for (const TextZeile& z : zeilen) {
      if (z.rechteck.rechts <= x + 0.5) s.links.push_back(&z);
      if (z.rechteck.links >= x + luecke) s.rechts.push_back(&z);
    }
    if (s.links.size() + s.rechts.size() < zeilen.size() * 2 / 3) continue;  // too many lines run across
    if (std::min(s.links.size(), s.rechts.size()) > std::min(beste.links.size(), beste.rechts.size())) beste = s;
  }
  if (std::min(beste.links.size(), beste.rechts.size()) < mindestens) return {};
  const auto zeichen = [](const TextZeile& z) { return double(z.text.size()); };
  if (median(beste.links, zeichen) < laenge || median(beste.rechts, zeichen) < laenge) return {};
  return beste;
}

void ordnen(std::vector<TextZeile>& zeilen, int tiefe) {
  std::ranges::stable_sort(zeilen, [](const TextZeile& a, const TextZeile& b) {
    return std::pair(-a.rechteck.oben, a.rechteck.links) < std::pair(-b.rechteck.oben, b.rechteck.links);
  });
  constexpr int tiefste = 4;
  const std::optional<Spalten> spalten = tiefe < tiefste ? spaltenFinden(zeilen) : std::nullopt;
  if (!spalten) return;
  // Lines across both columns end what stands side by side above them.
  std::vector<TextZeile> aus, links, rechts;
  const auto abschliessen = [&] {
    for (std::vector<TextZeile>* spalte : {&links, &rechts}) {
      ordnen(*spalte, tiefe + 1);
      std::ranges::move(*spalte, std::back_inserter(aus));
      spalte->clear();
    }
  };
  for (TextZeile& z : zeilen) {
    if (z.rechteck.rechts <= spalten->mitte) {
      links.push_back(std::move(z));
    } else if (z.rechteck.links >= spalten->mitte) {
      rechts.push_back(std::move(z));
    } else {
      abschliessen();
      aus.push_back(std::move(z));
    }
  }
  abschliessen();
  zeilen = std::move(aus);
}

class Absatzbauer {
 public:
  explicit Absatzbauer(double ueblich) : _ueblich(ueblich) {}

  void dazu(const TextZeile& z) {
    const bool ueberschrift = hoehe(z) > 1.25 * _ueblich;
    const std::string text = getrimmt(z.text);
    if (_vorige && ueberschrift == _jetzt.ueberschrift && gehtWeiter(z, text)) {
      anhaengen(text);
    } else {
      abschliessen();
      _jetzt = {text, ueberschrift};
    }
    _vorige = &z;
  }
  std::vector<WordAbsatz> fertig() {
    abschliessen();
    return std::move(_aus);
  }

 private:
  bool gehtWeiter(const TextZeile& z, const std::string& text) const {
    const double h = hoehe(z), vorher = hoehe(*_vorige);
    if (std::abs(h - vorher) >= std::max(h, vorher) / 4) return false;
    if (z.rechteck.unten > _vorige->rechteck.oben) {  // the next column: only a sentence goes on there
      static const Muster ende("[.!?:;]$"), klein("^\\p{Ll}");
      return ende.teile(_jetzt.text).empty() && !klein.teile(text).empty();
    }
    return _vorige->rechteck.unten - z.rechteck.oben < 0.9 * h;
  }

  void anhaengen(const std::string& text) {
    static const Muster getrennt("\\p{L}-$"), klein("^\\p{Ll}");
    if (!getrennt.teile(_jetzt.text).empty() && !klein.teile(text).empty()) {
      _jetzt.text.pop_back();
      _jetzt.text += text;
    } else {
      _jetzt.text += " " + text;
    }
  }

  void abschliessen() {
    _jetzt.text = getrimmt(_jetzt.text);
    if (!_jetzt.text.empty()) _aus.push_back(std::move(_jetzt));
    _jetzt = {};
  }

  const double _ueblich;
  const TextZeile* _vorige = nullptr;
  WordAbsatz _jetzt{};
  std::vector<WordAbsatz> _aus;
};

}  // namespace

std::vector<TextZeile> inLesefolge(std::vector<TextZeile> zeilen) {
  std::erase_if(zeilen, [](const TextZeile& z) { return getrimmt(z.text).empty(); });
  ordnen(zeilen, 0);
  return zeilen;
}

std::vector<WordAbsatz> absaetzeBilden(const std::vector<TextZeile>& alle) {
  const std::vector<TextZeile> zeilen = inLesefolge(alle);
  if (zeilen.empty()) return {};
  std::vector<double> hoehen;
  for (const TextZeile& z : zeilen) hoehen.push_back(hoehe(z));
  std::ranges::sort(hoehen);
  Absatzbauer bauer(hoehen[hoehen.size() / 2]);
  for (const TextZeile& z : zeilen) bauer.dazu(z);
  return bauer.fertig();
}

}  // namespace ostrel
