// Paragraphs out of the positioned lines of a page.
#include <algorithm>
#include <cmath>

#include "data/export/word_export.h"
#include "grund/muster.h"
#include "grund/text.h"

namespace ostrel {
namespace {

double hoehe(const TextZeile& z) { return z.rechteck.hoehe(); }

// The right edge of a left column of running text; cells of tables are too short for that.
std::optional<double> spaltenEnde(const std::vector<TextZeile>& zeilen) {
  constexpr double luecke = 6, laenge = 20;  // points, characters
  constexpr size_t mindestens = 3;
  std::vector<double> anfaenge, enden;
  for (const TextZeile& z : zeilen) {
    anfaenge.push_back(z.rechteck.links);
    enden.push_back(z.rechteck.rechts);
  }
  std::ranges::sort(anfaenge);
  std::ranges::sort(enden);
  double beste = 0;
  size_t meiste = mindestens - 1;  // lines of the column with fewer of them
  for (const double x : enden) {
    const size_t links = size_t(std::ranges::upper_bound(enden, x + 0.5) - enden.begin());
    const size_t rechts = size_t(anfaenge.end() - std::ranges::lower_bound(anfaenge, x + luecke));
    if (links + rechts < zeilen.size() * 2 / 3) continue;  // too many lines run across
    if (std::min(links, rechts) > meiste) beste = x, meiste = std::min(links, rechts);
  }
  if (meiste < mindestens) return {};
  std::vector<size_t> laengen[2];
  for (const TextZeile& z : zeilen) {
    if (z.rechteck.rechts <= beste + 0.5) laengen[0].push_back(z.text.size());
    if (z.rechteck.links >= beste + luecke) laengen[1].push_back(z.text.size());
  }
  for (std::vector<size_t>& l : laengen) {
    std::ranges::nth_element(l, l.begin() + std::ptrdiff_t(l.size() / 2));
    if (double(l[l.size() / 2]) < laenge) return {};
  }
  return beste + luecke / 2;
}

void ordnen(std::vector<TextZeile>& zeilen, int tiefe) {
  std::ranges::stable_sort(zeilen, [](const TextZeile& a, const TextZeile& b) {
    return std::pair(-a.rechteck.oben, a.rechteck.links) < std::pair(-b.rechteck.oben, b.rechteck.links);
  });
  constexpr int tiefste = 4;
  const std::optional<double> mitte = tiefe < tiefste ? spaltenEnde(zeilen) : std::nullopt;
  if (!mitte) return;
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
    if (z.rechteck.rechts <= *mitte) {
      links.push_back(std::move(z));
    } else if (z.rechteck.links >= *mitte) {
      rechts.push_back(std::move(z));
    } else {
      abschliessen();
      aus.push_back(std::move(z));
    }
  }
  abschliessen();
  zeilen = std::move(aus);
}

// Paragraphs grow long: only their last characters are looked at.
std::string ende(const std::string& text) { return text.substr(text.size() - std::min<size_t>(text.size(), 8)); }

bool getrennt(const std::string& text) {
  static const Muster muster("\\p{L}-$");
  return text.ends_with('-') && !muster.teile(ende(text)).empty();
}
bool kleinBeginnt(const std::string& text) {
  static const Muster muster("^\\p{Ll}");
  return !muster.teile(text.substr(0, 4)).empty();
}

class Absatzbauer {
 public:
  explicit Absatzbauer(double ueblich) : _ueblich(ueblich) {}

  void dazu(const TextZeile& z) {
    const bool ueberschrift = hoehe(z) > 1.25 * _ueblich;
    // The engine marks hyphens at the ends of lines.
    const std::string text = verbunden(woerter(ersetzt(z.text, "\2", "-")), " ");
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
    static const Muster satzende("[.!?:;]$");
    const double h = hoehe(z), vorher = hoehe(*_vorige), anders = std::abs(h - vorher) / std::max(h, vorher);
    if (z.rechteck.unten > _vorige->rechteck.oben) {  // the next column: only a sentence goes on there
      return anders < 0.1 && satzende.teile(ende(_jetzt.text)).empty() && kleinBeginnt(text);
    }
    return (anders < 0.25 || (getrennt(_jetzt.text) && kleinBeginnt(text))) &&
           _vorige->rechteck.unten - z.rechteck.oben < 0.9 * h;
  }

  void anhaengen(const std::string& text) {
    if (getrennt(_jetzt.text) && kleinBeginnt(text)) {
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
