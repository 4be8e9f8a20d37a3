// Paragraphs out of the positioned lines of a page.
#include <algorithm>
#include <cmath>
#include <span>

#include "data/export/word_export.h"
#include "grund/muster.h"
#include "grund/text.h"
#include "grund/zahl.h"

namespace ostrel {
namespace {

double hoehe(const TextZeile& z) { return z.rechteck.hoehe(); }

bool nebeneinander(const PdfRechteck& a, const PdfRechteck& b) {
  return std::min(a.oben, b.oben) - std::max(a.unten, b.unten) > 0.5 * std::min(a.hoehe(), b.hoehe());
}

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
  std::vector<TextZeile> alle;
  for (std::vector<TextZeile>& reihe : reihenBilden(std::move(zeilen)))
    std::ranges::move(reihe, std::back_inserter(alle));
  zeilen = std::move(alle);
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
std::string ende(const std::string& text, size_t laenge) {
  return text.substr(text.size() - std::min(text.size(), laenge));
}

bool getrennt(const std::string& text) {
  static const Muster muster("\\p{L}-$");
  return text.ends_with('-') && !muster.teile(ende(text, 8)).empty();
}
bool kleinBeginnt(const std::string& text) {
  static const Muster muster("^\\p{Ll}");
  return !muster.teile(text.substr(0, 4)).empty();
}

using Reihe = std::span<const TextZeile>;  // what stands side by side

size_t zellen(Reihe reihe) {
  size_t aus = 1;
  double rechts = reihe.front().rechteck.rechts;
  for (const TextZeile& z : reihe.subspan(1)) {
    aus += z.rechteck.links - rechts > hoehe(z);
    rechts = std::max(rechts, z.rechteck.rechts);
  }
  return aus;
}

// An entry of a table of contents: dots, or a gap, and the page.
bool istEintrag(Reihe reihe) {
  static const Muster punkte("(?:[.·…_]\\s?){4,}\\s*[\\divxlc]*$"), seite("^(?:\\d{1,4}|[ivxlc]+)$");
  const std::string text = getrimmt(reihe.back().text);
  return !punkte.teile(ende(text, 24)).empty() || (zellen(reihe) > 1 && !seite.teile(text).empty());
}

// "3. Text" and "3) Text"; 0 without a number.
int listennummer(const std::string& text) {
  static const Muster nummer("^(\\d{1,3})[.)]\\s");
  const std::vector<std::string> teile = nummer.teile(text.substr(0, 8));
  return teile.empty() ? 0 : int(ganzLesen(teile[1]).value_or(0));
}

bool beginntPunkt(const std::string& text, const std::string& davor) {
  static const Muster zeichen("^[•‣◦▪●○■□](?:\\s|$)");
  const int nummer = listennummer(text);
  return !zeichen.teile(text.substr(0, 4)).empty() || (nummer > 1 && nummer == listennummer(davor) + 1);
}

class Absatzbauer {
 public:
  explicit Absatzbauer(double ueblich) : _ueblich(ueblich) {}

  void dazu(Reihe reihe) {
    // Rows of tables and entries of a table of contents are lines of their own.
    const bool neu = !_vorige.empty() && (istEintrag(_vorige) || (zellen(_vorige) > 1 && zellen(reihe) > 1));
    for (const TextZeile& z : reihe) {
      const bool ueberschrift = hoehe(z) > 1.25 * _ueblich;
      // The engine marks hyphens at the ends of lines.
      const std::string text = verbunden(woerter(ersetzt(z.text, "\2", "-")), " ");
      const bool erste = &z == &reihe.front();
      if (_jetzt.text.empty() || ueberschrift != _jetzt.ueberschrift ||
          (erste && (neu || beginntPunkt(text, _jetzt.text) || !gehtWeiter(z, text)))) {
        abschliessen();
        _jetzt = {text, ueberschrift};
      } else if (erste) {
        anhaengen(text);
      } else {
        _jetzt.text += " " + text;
      }
    }
    _vorige = reihe;
  }
  std::vector<WordAbsatz> fertig() {
    abschliessen();
    return std::move(_aus);
  }

 private:
  bool gehtWeiter(const TextZeile& z, const std::string& text) const {
    static const Muster satzende("[.!?:;]$");
    const TextZeile& vorige = _vorige.back();
    const double h = hoehe(z), vorher = hoehe(vorige), anders = std::abs(h - vorher) / std::max(h, vorher);
    if (z.rechteck.unten > vorige.rechteck.oben) {  // the next column: only a sentence goes on there
      return anders < 0.1 && satzende.teile(ende(_jetzt.text, 8)).empty() && kleinBeginnt(text);
    }
    return (anders < 0.25 || (getrennt(_jetzt.text) && kleinBeginnt(text))) &&
           vorige.rechteck.unten - z.rechteck.oben < 0.9 * h;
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
  Reihe _vorige{};
  WordAbsatz _jetzt{};
  std::vector<WordAbsatz> _aus;
};

}  // namespace

std::vector<std::vector<TextZeile>> reihenBilden(std::vector<TextZeile> zeilen) {
  std::erase_if(zeilen, [](const TextZeile& z) { return getrimmt(z.text).empty(); });
  std::ranges::stable_sort(zeilen, std::greater(), [](const TextZeile& z) { return z.rechteck.oben; });
  std::vector<std::vector<TextZeile>> reihen;
  for (TextZeile& z : zeilen) {
    const auto da = std::ranges::find_if(
        reihen, [&](const std::vector<TextZeile>& r) { return nebeneinander(r.front().rechteck, z.rechteck); });
    if (da == reihen.end()) {
      reihen.push_back({std::move(z)});
    } else {
      da->push_back(std::move(z));
    }
  }
  for (std::vector<TextZeile>& r : reihen)
    std::ranges::stable_sort(r, {}, [](const TextZeile& z) { return z.rechteck.links; });
  return reihen;
}

std::vector<TextZeile> inLesefolge(std::vector<TextZeile> zeilen) {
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
  for (auto z = zeilen.begin(); z != zeilen.end();) {
    const auto danach = std::find_if_not(z + 1, zeilen.end(), [&](const TextZeile& n) {
      return nebeneinander(z->rechteck, n.rechteck) && n.rechteck.links >= z->rechteck.links;
    });
    bauer.dazu({z, danach});
    z = danach;
  }
  return bauer.fertig();
}

}  // namespace ostrel
