#include "data/seiteninhalt/text/seitenspalten.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "data/seiteninhalt/text/absatzglyphen.h"
#include "data/seiteninhalt/text/aufbaumasse.h"

namespace ostrel {

namespace {

using namespace mass;

struct Spanne {
  double von = 0, bis = 0;
};

struct Reihe {  // what stands on one baseline in a column
  double y = 0;
  double links = 0, rechts = 0;
  bool mitten = false;   // goes on with the sentence above
  bool worte = true;     // no dates or numbers alone
  int von = 0, bis = 0;  // in the order of the file
  double groesse = 0;
  bool anfang = false;  // stands below white, or below a short last line
};
using Reihen = std::vector<Reihe>;

// What tells that two columns run on beside each other, and what tells that they are those of a table.
struct Zeugen {
  int dafuer = 0, dagegen = 0;
  double zufall = 0;     // as many would begin side by side by chance
  bool laufend = false;  // there is text that runs on in both
};

struct Abschnitt {  // of the page: white, or what lies across all columns, parts it from the next one
  size_t von = 0, bis = 0;
  std::vector<Zeugen> zeugen{};  // by the gap between two columns
  bool sicher = false;           // the file tells its columns …
  bool zurueck = false;          // … the right one first
};

constexpr int WENIGSTE_ZEUGEN = 3;
constexpr double GLEICHBREIT = 0.85;

double breite(const std::vector<Spanne>& spalten) {  // of the widest
  double aus = 0;
  for (const Spanne& s : spalten) aus = std::max(aus, s.bis - s.von);
  return aus;
}

// The white between them goes from top to bottom, but for a few lines.
std::vector<Spanne> spaltenFinden(const std::vector<Satzzeile>& zeilen, double em, int wenige) {
  std::vector<std::pair<double, int>> kanten;
  for (const Satzzeile& z : zeilen) kanten.insert(kanten.end(), {{z.box.links, 1}, {z.box.rechts, -1}});
  std::ranges::sort(kanten);
  std::vector<Spanne> aus;
  int hier = 0;
  for (const auto& [x, schritt] : kanten) {
    hier += schritt;
    if (schritt > 0 && hier == wenige + 1 && (aus.empty() || x - aus.back().bis > WORTLUECKE * em))
      aus.push_back({x, x});
    else if (schritt < 0 && hier == wenige)
      aus.back().bis = x;
  }
  const double breiteste = breite(aus);
  for (size_t i = 0; i + 1 < aus.size();)  // a list of prices has columns of its own
    if (aus[i].bis - aus[i].von < GLEICHBREIT * breiteste && aus[i + 1].bis - aus[i].von < breiteste + em) {
      aus[i].bis = aus[i + 1].bis;
      aus.erase(aus.begin() + long(i) + 1);
    } else {
      ++i;
    }
  return aus;
}

// Whether all columns are as wide, or begin as far from each other.
bool gleichmaessig(const std::vector<Spanne>& spalten) {
  const double breiteste = breite(spalten);
  const bool gleich =
      std::ranges::all_of(spalten, [&](const Spanne& s) { return s.bis - s.von > GLEICHBREIT * breiteste; });
  bool gleichWeit = spalten.size() > 2;  // where the texts of one are short
  for (size_t i = 2; i < spalten.size(); ++i)
    gleichWeit = gleichWeit && std::fabs(spalten[i].von - 2 * spalten[i - 1].von + spalten[i - 2].von) < 2 * BUENDIG;
  return gleich || gleichWeit;
}

// The last column often ends early: where the most lines begin, a list in it is indented.
void letzteSpalte(std::vector<Spanne>& spalten, const std::vector<Satzzeile>& zeilen) {
  if (spalten.size() < 3) return;
  const Spanne &erste = spalten[spalten.size() - 3], &davor = spalten[spalten.size() - 2];
  const double anfang = 2 * davor.von - erste.von;
  if (anfang < davor.bis || anfang > spalten.back().von) return;
  for (const Satzzeile& z : zeilen)
    if (std::fabs(z.box.links - anfang) < BUENDIG) spalten.back().von = std::min(spalten.back().von, z.box.links);
}

Reihen reihen(std::span<const Satzzeile> zeilen, const Spanne& spalte, double naechste, double em) {
  Reihen aus;
  for (const Satzzeile& z : zeilen) {
    if (z.box.links < spalte.von || z.box.links >= naechste) continue;
    const Reihe r{z.grundlinie, z.box.links, z.box.rechts, z.mitten, z.worte, z.ort, z.ort, z.groesse};
    if (aus.empty() || aus.back().y - r.y > NAECHSTE * em) {
      aus.push_back(r);
      continue;
    }
    const double rechts = std::max(aus.back().rechts, r.rechts);  // justified lines can be several texts
    const bool worte = aus.back().worte || r.worte;
    const auto [von, bis] = std::minmax({aus.back().von, aus.back().bis, r.von});
    if (r.links < aus.back().links) aus.back() = r;
    aus.back().von = von;
    aus.back().bis = bis;
    aus.back().rechts = rechts;
    aus.back().worte = worte;
  }
  for (size_t i = 1; i < aus.size(); ++i)  // below a full line, too, the text goes on
    aus[i].mitten = aus[i].mitten || (aus[i].worte && aus[i - 1].rechts > spalte.bis - TINTE * em);
  return aus;
}

// Whether each column has headings of its own, and the file has all of one before the other: in a leaflet whose entries
// are short, many stand side by side by chance. Tables are written row by row, or have one kind of thing in a column.
bool eigeneTexte(const Reihen& a, const Reihen& b) {
  constexpr int MEHRERE = 2;  // headings
  const auto gegliedert = [](const Reihen& r) {
    int koepfe = 0;
    for (size_t i = 1; i < r.size(); ++i) koepfe += r[i - 1].groesse > (1 + GLEICH) * r[i].groesse;
    return koepfe >= MEHRERE;
  };
  const auto davor = [](const Reihen& eine, const Reihen& andere) {
    return std::ranges::max(eine, {}, &Reihe::bis).bis < std::ranges::min(andere, {}, &Reihe::von).von;
  };
  return gegliedert(a) && gegliedert(b) && (davor(a, b) || davor(b, a));
}

// What begins in one column stands beside the middle of a text in the other. The rows of a table begin together.
Zeugen vergleichen(const Reihen& a, const Reihen& b, double abstand, double em) {
  Zeugen aus;
  if (eigeneTexte(a, b)) return {.dafuer = WENIGSTE_ZEUGEN, .laufend = true};
  aus.laufend = std::ranges::count_if(a, &Reihe::mitten) >= WENIGSTE_ZEUGEN &&
                std::ranges::count_if(b, &Reihe::mitten) >= WENIGSTE_ZEUGEN;
  if (!aus.laufend) return aus;
  for (const auto& [eine, andere] : {std::pair(&a, &b), std::pair(&b, &a)}) {
    const auto anfaenge = double(std::ranges::count_if(*andere, &Reihe::anfang));
    const double anteil = anfaenge / (anfaenge + double(std::ranges::count_if(*andere, &Reihe::mitten)));
    const int davor = aus.dafuer + aus.dagegen;
    for (const Reihe& r : *eine) {
      if (!r.anfang) continue;
      const auto daneben = std::ranges::min_element(*andere, {}, [&](const Reihe& n) { return std::fabs(n.y - r.y); });
      const double weg = std::fabs(daneben->y - r.y);
      if (weg > abstand) continue;
      if (daneben->anfang || daneben == andere->begin())
        aus.dagegen += weg < MITTE * em;
      else
        aus.dafuer += daneben->mitten || weg > MITTE * em;
    }
    aus.zufall += anteil * (aus.dafuer + aus.dagegen - davor);
  }
  return aus;
}

// Articles of a few lines often begin side by side, but no more often than by chance. Where one gap parts two columns,
// others that hardly tell anything do, too.
bool zufaellig(const std::vector<Zeugen>& zeugen, bool gleiche) {
  constexpr int GENUG = 8;
  constexpr double ANTEIL = 0.4;  // of those that would not do so by chance
  bool aus = false;
  for (const Zeugen& z : zeugen) {
    const int alle = z.dafuer + z.dagegen;
    const bool genug = z.laufend && alle >= GENUG;
    if (genug ? z.dagegen - z.zufall >= ANTEIL * (alle - z.zufall) : !gleiche) return false;
    aus = aus || genug;
  }
  return aus;
}

std::vector<Zeugen> zeugen(std::span<const Satzzeile> zeilen, const std::vector<Spanne>& spalten, double em) {
  std::vector<Reihen> alle;
  std::vector<double> abstaende;
  for (size_t i = 0; i < spalten.size(); ++i) {
    alle.push_back(reihen(zeilen, spalten[i], i + 1 < spalten.size() ? spalten[i + 1].von : 1e9, em));
    for (size_t k = 1; k < alle[i].size(); ++k) abstaende.push_back(alle[i][k - 1].y - alle[i][k].y);
  }
  const double abstand = mittlereLuecke(std::move(abstaende)).value_or(0);
  constexpr double KURZ = 0.15;  // of the column's width
  for (size_t i = 0; i < alle.size(); ++i) {
    const double voll = spalten[i].bis - KURZ * (spalten[i].bis - spalten[i].von);
    Reihen& r = alle[i];
    for (size_t k = 1; k < r.size(); ++k)
      r[k].anfang = r[k - 1].y - r[k].y > ABSATZ * abstand || (!r[k].mitten && r[k - 1].rechts < voll);
  }
  std::vector<Zeugen> aus;
  for (size_t i = 1; i < alle.size(); ++i) aus.push_back(vergleichen(alle[i - 1], alle[i], abstand, em));
  return aus;
}

size_t spalteVon(const Satzzeile& z, const std::vector<Spanne>& spalten) {
  const auto danach = std::ranges::upper_bound(spalten, z.box.links, {}, &Spanne::von);
  return size_t(std::max(danach - spalten.begin(), 1L)) - 1;
}

// Whether the file has one column after another. Those of a table it has row by row.
enum class Folge { keine, vorwaerts, zurueck };
Folge dateifolge(std::span<const Satzzeile> zeilen, const std::vector<Spanne>& spalten) {
  constexpr size_t WENIGSTE = 5, SELTEN = 4;  // lines of each column; one in so many is out of place, as frames are
  std::vector<std::vector<int>> stellen(spalten.size());
  for (const Satzzeile& z : zeilen) stellen[spalteVon(z, spalten)].push_back(z.ort);
  bool vorwaerts = true, zurueck = true;
  for (std::vector<int>& s : stellen) std::ranges::sort(s);
  for (size_t i = 0; i < stellen.size(); ++i) {
    if (stellen[i].size() < WENIGSTE) return Folge::keine;
    if (i == 0) continue;
    size_t davor = 0;
    for (const int s : stellen[i]) davor += size_t(stellen[i - 1].end() - std::ranges::upper_bound(stellen[i - 1], s));
    const size_t paare = stellen[i].size() * stellen[i - 1].size();
    vorwaerts = vorwaerts && SELTEN * davor <= paare;
    zurueck = zurueck && SELTEN * (paare - davor) <= paare;
  }
  return vorwaerts ? Folge::vorwaerts : zurueck ? Folge::zurueck : Folge::keine;
}

// Whether the file goes on below the white in one column before it comes to the next one above it.
bool uebergreifend(std::span<const Satzzeile> oben, std::span<const Satzzeile> unten,
                   const std::vector<Spanne>& spalten) {
  constexpr size_t SELTEN = 10;  // one pair of lines in so many is out of place
  size_t paare = 0, dagegen = 0;
  for (const Satzzeile& z : unten)
    for (const Satzzeile& o : oben) {
      if (spalteVon(z, spalten) >= spalteVon(o, spalten)) continue;
      ++paare;
      dagegen += z.ort > o.ort;
    }
  return paare > 0 && SELTEN * dagegen <= paare;
}

// Whether the lines of the columns stand on baselines of their own: those of a table agree. `jede`: of each column.
// Dates beside the lines of a curriculum all have their neighbour, and few of these have one.
bool versetzt(std::span<const Satzzeile> zeilen, const std::vector<Spanne>& spalten, bool jede) {
  constexpr double GENAU = 0.5;  // points
  struct Zahl {
    int alle = 0, daneben = 0;
  };
  std::vector<Zahl> zahlen(jede ? spalten.size() : 1);
  for (const Satzzeile& z : zeilen) {
    Zahl& zahl = zahlen[jede ? spalteVon(z, spalten) : 0];
    ++zahl.alle;
    zahl.daneben += std::ranges::any_of(zeilen, [&](const Satzzeile& a) {
      return std::fabs(a.grundlinie - z.grundlinie) < GENAU && spalteVon(a, spalten) != spalteVon(z, spalten);
    });
  }
  return std::ranges::all_of(zahlen, [](const Zahl& z) { return 3 * z.daneben < z.alle; });
}

}  // namespace

std::vector<int> seitenspalten(const std::vector<Satzzeile>& zeilen, const std::vector<PdfRechteck>& linien) {
  constexpr size_t WENIGSTE = 16, GENUG = 24, MEISTE = 1000;  // lines, also where only their words tell columns
  std::vector<int> aus(zeilen.size(), -1);
  if (zeilen.size() < WENIGSTE || zeilen.size() > MEISTE) return aus;
  std::vector<double> groessen;
  for (const Satzzeile& z : zeilen) groessen.push_back(z.groesse);
  const double em = *mittlereLuecke(std::move(groessen)), spiel = KANTE * em;
  constexpr int AUSNAHMEN = 20;  // one line in so many; a short page has a title, a date and a note
  const auto finden = [&](int wenige) {
    return spaltenFinden(zeilen, em, std::max(wenige, int(zeilen.size()) / AUSNAHMEN));
  };
  std::vector<Spanne> spalten = finden(2);
  if (spalten.size() < 2 || !gleichmaessig(spalten))
    if (std::vector<Spanne> andere = finden(3); andere.size() > 1 && (spalten.size() < 2 || gleichmaessig(andere)))
      spalten = std::move(andere);
  letzteSpalte(spalten, zeilen);
  // A narrow one beside the text, as in a curriculum, is none of a table when the file has one after the other.
  const bool gleiche = gleichmaessig(spalten);
  if (spalten.size() < 2 || (!gleiche && spalten.size() > 2)) return aus;
  for (Spanne& s : spalten) s.von -= spiel;
  constexpr double WEISS = 5;  // font sizes: what is higher parts all columns
  const auto quer = [&](const PdfRechteck& r) {
    return std::any_of(spalten.begin() + 1, spalten.end(),
                       [&](const Spanne& s) { return r.links < s.von && r.rechts > s.von + 2 * spiel; });
  };
  const auto geteilt = [&](const Satzzeile& a, const Satzzeile& b) {
    return quer(a.box) || quer(b.box) || std::ranges::any_of(linien, [&](const PdfRechteck& l) {
             return l.unten < a.grundlinie && l.unten > b.grundlinie && quer(l);
           });
  };
  const auto getrennt = [&](const Satzzeile& a, const Satzzeile& b) {
    return geteilt(a, b) || a.grundlinie - b.grundlinie > (gleiche ? FERNSTE : WEISS) * em;
  };
  std::vector<Abschnitt> abschnitte;
  std::vector<Zeugen> alle(spalten.size() - 1);
  for (size_t von = 0, bis = 0; von < zeilen.size(); von = bis) {
    const auto ende = [&](size_t i) {
      for (++i; i < zeilen.size() && !getrennt(zeilen[i - 1], zeilen[i]);) ++i;
      return i;
    };
    const auto teil = [&](size_t a, size_t b) { return std::span(zeilen).subspan(a, b - a); };
    bis = ende(von);
    while (bis < zeilen.size() && !geteilt(zeilen[bis - 1], zeilen[bis])) {  // by white alone, as beside pictures
      const size_t danach = ende(bis);
      if (!uebergreifend(teil(von, bis), teil(bis, danach), spalten)) break;
      bis = danach;
    }
    const std::span hier = teil(von, bis);
    abschnitte.push_back({von, bis, zeugen(hier, spalten, em)});
    // A leaflet has prices and addresses beside little running text, and two short articles have few witnesses.
    const auto dafuer = [](const Zeugen& z) { return z.laufend && z.dafuer > z.dagegen; };
    const Folge folge = dateifolge(hier, spalten);  // text boxes beside the text are often written behind it
    abschnitte.back().zurueck = !gleiche && folge == Folge::zurueck;
    abschnitte.back().sicher =
        (folge == Folge::vorwaerts || abschnitte.back().zurueck) &&
        (versetzt(hier, spalten, !gleiche) || std::ranges::all_of(abschnitte.back().zeugen, dafuer) ||
         zufaellig(abschnitte.back().zeugen, gleiche));
    for (size_t i = 0; i < alle.size(); ++i) {
      alle[i].dafuer += abschnitte.back().zeugen[i].dafuer;
      alle[i].dagegen += abschnitte.back().zeugen[i].dagegen;
    }
  }
  // Some blocks begin side by side by chance: where one gap parts two columns, the others do, too.
  const bool laufend = gleiche && zeilen.size() >= GENUG && std::ranges::any_of(alle, [](const Zeugen& z) {
                         return z.dafuer >= WENIGSTE_ZEUGEN && z.dafuer > z.dagegen;
                       });
  // White below pictures that stand side by side parts nothing.
  const auto gehtWeiter = [&](const Abschnitt& a, const Abschnitt& b) {
    const Satzzeile &oben = zeilen[a.bis - 1], &unten = zeilen[b.von];
    return a.bis - a.von >= 2 * spalten.size() && !geteilt(oben, unten) &&
           oben.grundlinie - unten.grundlinie < WEISS * em;
  };
  int nummer = 0;
  for (size_t k = 0; k < abschnitte.size(); ++k) {
    const Abschnitt& a = abschnitte[k];
    const auto passt = [](const Zeugen& z) { return z.laufend && 2 * z.dafuer >= z.dagegen; };
    if (!a.sicher && !(laufend && std::ranges::any_of(a.zeugen, passt))) continue;
    size_t von = a.von;
    if (k > 0 && aus[von - 1] < 0 && gehtWeiter(abschnitte[k - 1], a)) {
      von = abschnitte[k - 1].von;
      while (von > 0 && von < a.von && zeilen[von - 1].grundlinie - zeilen[von].grundlinie < 1) ++von;  // of a heading
    }
    for (size_t i = von; i < a.bis; ++i) {
      const size_t spalte = spalteVon(zeilen[i], spalten);
      aus[i] = nummer + int(a.zurueck ? spalten.size() - 1 - spalte : spalte);
    }
    nummer += int(spalten.size());
  }
  return aus;
}

}  // namespace ostrel
