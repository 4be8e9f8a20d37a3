// Paragraphs of a page in the order in which they are read, out of its layout. Only the rows of tables are put together
// here.
#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>
#include <set>

#include "data/export/absaetze_lesen.h"
#include "data/seiteninhalt/text/seitenaufbau.h"
#include "data/seiteninhalt/text/textunterschied.h"
#include "grund/muster.h"
#include "grund/text.h"
#include "grund/trennstrich.h"

namespace ostrel {
namespace {

struct Leseblock {  // a paragraph, or the row of a table
  std::vector<int> zeilen{};
  PdfRechteck box{};
  int spalte = -1;             // none: a table
  bool laufend = false;        // of a column of running text …
  bool amRand = false;         // … above or below all of it: the heading of a page, or of a table that follows
  double oben = 0, unten = 0;  // of the running text
};

bool untereinander(const PdfRechteck& a, const PdfRechteck& b) {
  return std::min(a.rechts, b.rechts) - std::max(a.links, b.links) > 1;
}

bool nebeneinander(const PdfRechteck& a, const PdfRechteck& b) {
  return std::min(a.oben, b.oben) - std::max(a.unten, b.unten) > 0.5 * std::min(a.hoehe(), b.hoehe());
}

void lagebestimmen(Leseblock& block, const Seitenaufbau& aufbau) {
  block.oben = -1e9;
  block.unten = 1e9;
  for (const int i : aufbau.spalten()[size_t(block.spalte)].zeilen)
    if (const Seitenaufbau::Zeile& z = aufbau.zeilen()[size_t(i)];
        z.absatz >= 0 && aufbau.absaetze()[size_t(z.absatz)].zeilen.size() > 1) {
      block.oben = std::max(block.oben, z.box.oben);
      block.unten = std::min(block.unten, z.box.unten);
    }
  block.amRand = block.box.unten > block.oben || block.box.oben < block.unten;
}

// Columns of a table belong together: what stands side by side in them is a row.
std::vector<Leseblock> lesebloecke(const Seitenaufbau& aufbau, const std::vector<bool>& weg) {
  std::vector<size_t> gruppe(aufbau.spalten().size());
  std::iota(gruppe.begin(), gruppe.end(), 0);
  const auto wurzel = [&](size_t i) {
    while (gruppe[i] != i) i = gruppe[i] = gruppe[gruppe[i]];
    return i;
  };
  const auto leer = [&](int spalte) {
    return spalte < 0 ||
           std::ranges::all_of(aufbau.spalten()[size_t(spalte)].zeilen, [&](int i) { return weg[size_t(i)]; });
  };
  for (const auto& [a, b] : aufbau.tabellen())
    if (!leer(a) && !leer(b)) gruppe[wurzel(size_t(a))] = wurzel(size_t(b));
  std::map<size_t, std::vector<int>> gruppen;
  for (size_t i = 0; i < gruppe.size(); ++i)
    for (const int z : aufbau.spalten()[i].zeilen)
      if (!weg[size_t(z)]) gruppen[wurzel(i)].push_back(z);
  std::vector<Leseblock> aus;
  std::map<int, Leseblock> absaetze;
  for (auto& [_, zeilen] : gruppen) {
    std::ranges::sort(zeilen);  // from top to bottom
    for (auto von = zeilen.begin(), bis = von; von != zeilen.end(); von = bis) {
      const PdfRechteck& r = aufbau.zeilen()[size_t(*von)].box;
      bis = std::find_if(von, zeilen.end(), [&](int z) { return !nebeneinander(r, aufbau.zeilen()[size_t(z)].box); });
      const Seitenaufbau::Zeile& zeile = aufbau.zeilen()[size_t(*von)];
      const bool reihe = bis - von > 1;
      Leseblock& block = reihe ? aus.emplace_back() : absaetze[zeile.absatz];
      if (!reihe) block.spalte = zeile.spalte;
      block.laufend = !reihe && aufbau.spalten()[size_t(zeile.spalte)].laufend;
      for (; von != bis; ++von) {
        const PdfRechteck& hier = aufbau.zeilen()[size_t(*von)].box;
        block.box = block.zeilen.empty() ? hier : block.box.vereint(hier);
        block.zeilen.push_back(*von);
      }
    }
  }
  for (auto& [_, block] : absaetze) {
    if (block.laufend) lagebestimmen(block, aufbau);
    aus.push_back(std::move(block));
  }
  std::ranges::stable_sort(aus, std::greater(), [](const Leseblock& b) { return b.box.oben; });
  return aus;
}

// What stands above comes first. Columns of running text follow one another, unless something across both parts them.
bool davor(const std::vector<Leseblock>& alle, const Leseblock& erster, const Leseblock& zweiter) {
  const PdfRechteck &a = erster.box, &b = zweiter.box;
  if (untereinander(a, b) || erster.spalte == zweiter.spalte) return a.mitte().y > b.mitte().y;
  const bool links = a.links < b.links;
  for (const Leseblock* block : {&erster, &zweiter}) {
    const Leseblock& anderer = block == &erster ? zweiter : erster;
    if (block->amRand && anderer.laufend && (block->box.unten > anderer.oben || block->box.oben < anderer.unten))
      return a.mitte().y > b.mitte().y;
  }
  if (!erster.laufend || !zweiter.laufend) return std::fabs(a.oben - b.oben) < 3 ? links : a.oben > b.oben;
  const PdfRechteck &hoeher = a.mitte().y > b.mitte().y ? a : b, &tiefer = &hoeher == &a ? b : a;
  const bool getrennt = std::ranges::any_of(alle, [&](const Leseblock& c) {
    return untereinander(c.box, a) && untereinander(c.box, b) && c.box.unten >= tiefer.oben - 1 &&
           c.box.oben <= hoeher.unten + 1;
  });
  return getrennt ? &hoeher == &a : links;
}

std::vector<Leseblock> inFolge(std::vector<Leseblock> bloecke) {
  constexpr size_t meiste = 400;  // maps have thousands of words, and no order
  if (bloecke.size() > meiste) return bloecke;
  const size_t n = bloecke.size();
  std::vector<std::vector<size_t>> danach(n);
  std::vector<int> offen(n);
  for (size_t a = 0; a < n; ++a)
    for (size_t b = a + 1; b < n; ++b) {
      const bool zuerst = davor(bloecke, bloecke[a], bloecke[b]);
      danach[zuerst ? a : b].push_back(zuerst ? b : a);
      ++offen[zuerst ? b : a];
    }
  std::vector<Leseblock> aus;
  std::vector<bool> fertig(n);
  while (aus.size() < n) {
    size_t naechster = n;
    for (size_t i = 0; i < n; ++i)
      if (!fertig[i] && (naechster == n || offen[i] < offen[naechster])) naechster = i;
    fertig[naechster] = true;
    for (const size_t i : danach[naechster]) --offen[i];
    aus.push_back(std::move(bloecke[naechster]));
  }
  return aus;
}

std::string verbundeneStuecke(std::vector<TextZeile> stuecke) {
  std::ranges::stable_sort(stuecke, {}, [](const TextZeile& z) { return z.rechteck.links; });
  std::string aus;
  for (const TextZeile& z : stuecke) aus += (aus.empty() ? "" : " ") + getrimmt(mitTrennstrichen(z.text));
  return aus;
}

// Totals below one another, each with its label.
bool endetMitBetrag(const std::string& text) {
  static const Muster betrag("\\d[.,]\\d\\d(?:\\s?(?:€|EUR|\\$|£|CHF))?$");
  return !betrag.teile(text.substr(text.size() - std::min<size_t>(text.size(), 12))).empty();
}

double ueblicheGroesse(const Seitenaufbau& aufbau) {
  std::vector<double> groessen;
  for (const Seitenaufbau::Zeile& z : aufbau.zeilen()) groessen.insert(groessen.end(), z.text.size(), z.groesse);
  if (groessen.empty()) return 0;
  const auto mitte = groessen.begin() + std::ptrdiff_t(groessen.size() / 2);
  std::ranges::nth_element(groessen, mitte);
  return *mitte;
}

bool gehtWeiter(const std::string& text, const std::string& danach) {
  static const Muster satzende("[.!?:;]$"), klein("^\\p{Ll}");
  return satzende.teile(text.substr(text.size() - std::min<size_t>(text.size(), 8))).empty() &&
         !klein.teile(danach.substr(0, 4)).empty();
}

// "Vor- und Nachteile": the hyphen stands for a word left out.
bool beginntMitBindewort(const std::string& text) {
  static const std::set<std::string> worte{"und", "oder", "sowie", "bzw.", "bis", "and", "or",
                                           "et",  "ou",   "y",     "o",    "e",   "ve"};
  return worte.contains(text.substr(0, text.find(' ')));
}

}  // namespace

void zeileAnhaengen(std::string& text, const std::string& zeile) {
  static const Muster strich("[\\p{L}\\d]-$"), weich("\u00ad$"), klein("^\\p{Ll}");
  const std::string ende = text.substr(text.size() - std::min<size_t>(text.size(), 8));
  if (text.empty() || zeile.empty()) {
    text += zeile;
  } else if (!weich.teile(ende).empty()) {
    text = text.substr(0, text.size() - 2) + zeile;
  } else if (strich.teile(ende).empty() || beginntMitBindewort(zeile)) {
    text += " " + zeile;
  } else {
    if (!klein.teile(zeile.substr(0, 4)).empty()) text += char(TRENNMARKE);
    text += zeile;
  }
}

std::vector<WordAbsatz> absaetzeLesen(const Seitenaufbau& aufbau, std::vector<std::vector<TextZeile>> stuecke) {
  const std::vector<Seitenaufbau::Zeile>& zeilen = aufbau.zeilen();
  std::vector<bool> weg(zeilen.size());
  for (size_t i = 0; i < zeilen.size(); ++i) {
    // The sign of a list stands before its entry, a raised one among the words of its line.
    const int ziel = zeilen[i].traeger >= 0                                                          ? zeilen[i].traeger
                     : zeilen[i].eintrag >= 0 && istListenzeichen(zuUtf32(getrimmt(zeilen[i].text))) ? zeilen[i].eintrag
                                                                                                     : -1;
    weg[i] = ziel >= 0 || stuecke[i].empty();
    if (ziel >= 0) std::ranges::move(std::exchange(stuecke[i], {}), std::back_inserter(stuecke[size_t(ziel)]));
  }
  const double ueblich = ueblicheGroesse(aufbau);
  const auto istUeberschrift = [&](const Seitenaufbau::Zeile& z) {
    return z.groesse > 1.25 * ueblich ||
           (z.groesse > 1.05 * ueblich && schriftStil(FPDFTextObj_GetFont(z.stuecke.front().objekt)).fett);
  };
  std::vector<WordAbsatz> aus;
  const std::vector<Leseblock> bloecke = inFolge(lesebloecke(aufbau, weg));
  const Leseblock* davorige = nullptr;
  for (const Leseblock& block : bloecke) {
    if (block.spalte < 0) {
      std::vector<TextZeile> alle;
      for (const int z : block.zeilen) alle.insert(alle.end(), stuecke[size_t(z)].begin(), stuecke[size_t(z)].end());
      for (const std::vector<TextZeile>& reihe : reihenBilden(alle)) aus.push_back({verbundeneStuecke(reihe)});
      davorige = nullptr;
      continue;
    }
    bool neu = true;
    for (const int nummer : block.zeilen) {
      const Seitenaufbau::Zeile& z = zeilen[size_t(nummer)];
      const std::string text = verbunden(woerter(verbundeneStuecke(stuecke[size_t(nummer)])), " ");
      // A sentence may go on in the next column.
      const bool weiter = neu && davorige && davorige->laufend && block.laufend && davorige->spalte != block.spalte &&
                          block.box.oben > davorige->box.unten && gehtWeiter(aus.back().text, text);
      static const Muster adresse(
          "^(?:\\S+@\\S+|www\\.\\S+|https?:\\S+)$");  // small letters, but no sentence that goes on
      const bool eigene = !neu && !z.rand &&
                          (!adresse.teile(text).empty() || (endetMitBetrag(text) && endetMitBetrag(aus.back().text)));
      if ((neu && !weiter) || eigene) aus.push_back({.text = {}, .ueberschrift = istUeberschrift(z)});
      neu = false;
      zeileAnhaengen(aus.back().text, text);
    }
    davorige = &block;
  }
  std::erase_if(aus, [](const WordAbsatz& a) { return getrimmt(a.text).empty(); });
  return aus;
}

void stricheAufloesen(std::vector<std::string*> texte, bool deutsch) {
  static const Muster stelle("([\\p{L}\\d]+)-\\x02([\\p{L}\\d]+)");
  std::set<std::string> worte;
  for (const std::string* text : texte)
    for (const std::string& wort : woerter(klein(*text))) {
      const std::u32string zeichen = zuUtf32(wort);
      const auto buchstabe = [](char32_t c) { return c >= 0xC0 || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9'); };
      const auto von = std::ranges::find_if(zeichen, buchstabe);
      const auto bis = std::find_if(zeichen.rbegin(), std::make_reverse_iterator(von), buchstabe).base();
      worte.insert(zuUtf8(std::u32string(von, bis)));
    }
  int getrennte = 0, alle = 0;
  const auto jeStelle = [&](std::string& text, auto&& tun) {
    const std::u16string einheiten = zuUtf16(text);
    std::u16string neu;
    size_t ab = 0;
    for (const MusterTreffer& t : stelle.alle(einheiten)) {
      const auto teil = [&](size_t i) {
        return klein(zuUtf8(
            std::u16string_view(einheiten).substr(t.gruppen[i]->first, t.gruppen[i]->second - t.gruppen[i]->first)));
      };
      const size_t strich = t.gruppen[0]->second;
      neu += einheiten.substr(ab, strich - ab);
      if (!tun(teil(0), teil(1))) neu += u'-';
      ab = strich + 2;
    }
    neu += einheiten.substr(ab);
    std::erase(neu, char16_t(TRENNMARKE));
    return zuUtf8(neu);
  };
  for (std::string* text : texte)
    if (text->find(char(TRENNMARKE)) != std::string::npos)
      jeStelle(*text, [&](const std::string& a, const std::string& b) {
        ++alle;
        getrennte += worte.contains(a + b);
        return false;
      });
  for (std::string* text : texte)
    if (text->find(char(TRENNMARKE)) != std::string::npos)
      *text = jeStelle(*text, [&](const std::string& a, const std::string& b) {
        if (deutsch) return true;
        if (worte.contains(a + "-" + b)) return false;
        return worte.contains(a + b) || 2 * getrennte > alle;
      });
}

}  // namespace ostrel
