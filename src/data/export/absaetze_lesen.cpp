// Paragraphs of a page in the order in which they are read, out of its layout. Only the rows of tables are put together
// here.
#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <numeric>
#include <set>

#include "data/export/absaetze_lesen.h"
#include "data/export/excel_export.h"
#include "data/export/geschriebene_spalten.h"
#include "data/modell/text/trennstriche.h"
#include "data/seiteninhalt/text/seitenaufbau.h"
#include "data/seiteninhalt/text/textunterschied.h"
#include "engine/tabellenreihen.h"
#include "grund/muster.h"
#include "grund/text.h"
#include "grund/trennstrich.h"

namespace ostrel {
namespace {

using Stuecke = std::vector<std::vector<TextZeile>>;  // of each line of the layout

struct Leseblock {  // a paragraph, or the row of a table
  std::vector<int> zeilen{};
  PdfRechteck box{};
  int spalte = -1;             // none: a table
  int seitenspalte = -1;       // of the page, where that is set in columns
  bool laufend = false;        // of a column of running text …
  bool amRand = false;         // … above or below all of it: the heading of a page, or of a table that follows
  double oben = 0, unten = 0;  // of the running text
  const Seitentabelle* tabelle = nullptr;
  bool liste = false;  // of a column with a list; `oben`: where that begins
  int folge = -1;      // where it begins in the text of the page
  PdfRechteck ganz{};  // of a list beside others: all of it, with its heading
};

bool untereinander(const PdfRechteck& a, const PdfRechteck& b) {
  return std::min(a.rechts, b.rechts) - std::max(a.links, b.links) > 1;
}

// The last entry of a column may stand below all others of the page. It is none of what follows below them: it stands
// as close to the text above it as paragraphs do there, and nothing comes right below it.
bool endetSpalte(const Leseblock& block, const Seitenaufbau& aufbau) {
  constexpr double NAH = 3;  // line heights
  const auto folgt = [&](const Seitenaufbau::Zeile& z) {
    const double abstand = block.box.unten - z.box.oben;
    return z.spalte != block.spalte && untereinander(z.box, block.box) && abstand > -1 && abstand < NAH * z.box.hoehe();
  };
  if (std::ranges::any_of(aufbau.zeilen(), folgt)) return false;
  double weiteste = 0, hier = 0;
  const PdfRechteck* davor = nullptr;
  for (const int i : aufbau.spalten()[size_t(block.spalte)].zeilen) {
    const PdfRechteck& r = aufbau.zeilen()[size_t(i)].box;
    double& abstand = i == block.zeilen[0] ? hier : weiteste;
    if (davor) abstand = std::max(abstand, davor->unten - r.oben);
    davor = &r;
  }
  return hier < weiteste + 1;
}

// "Kröber, Anna 12, 48, 103": the pages of a name must not come to stand beside another one.
std::set<int> registerspalten(const Seitenaufbau& aufbau) {
  constexpr std::ptrdiff_t WENIGSTE = 5;  // lines
  static const Muster seiten("(?:^|[ )])\\d{1,4}[,.]?$"), mehrere("\\d{1,4}, ?\\d{1,4}[,.]?$");
  std::set<int> aus;
  for (size_t s = 0; s < aufbau.spalten().size(); ++s) {
    const std::vector<int>& zeilen = aufbau.spalten()[s].zeilen;
    const auto enden = [&](const Muster& m) {
      return std::ranges::count_if(zeilen,
                                   [&](int i) { return !m.teile(getrimmt(aufbau.zeilen()[size_t(i)].text)).empty(); });
    };
    if (std::ssize(zeilen) >= WENIGSTE && 2 * enden(seiten) >= std::ssize(zeilen) &&
        5 * enden(mehrere) >= std::ssize(zeilen))
      aus.insert(int(s));
  }
  return aus;
}

void lagebestimmen(Leseblock& block, const Seitenaufbau& aufbau, bool imRegister) {
  block.oben = -1e9;
  block.unten = 1e9;
  for (const int i : aufbau.spalten()[size_t(block.spalte)].zeilen)
    if (const Seitenaufbau::Zeile& z = aufbau.zeilen()[size_t(i)];
        imRegister || (z.absatz >= 0 && aufbau.absaetze()[size_t(z.absatz)].zeilen.size() > 1)) {
      block.oben = std::max(block.oben, z.box.oben);
      block.unten = std::min(block.unten, z.box.unten);
    }
  block.amRand = block.box.unten > block.oben || (block.box.oben < block.unten && !endetSpalte(block, aufbau));
}

// Columns that hold a list.
std::set<int> listenspalten(const Seitenaufbau& aufbau) {
  std::map<int, int> eintraege;
  for (const Seitenaufbau::Zeile& z : aufbau.zeilen()) {
    const std::string text = getrimmt(z.text);
    if (istListenzeichen(zuUtf32(text.substr(0, text.find(' ')))))
      ++eintraege[z.eintrag >= 0 ? aufbau.zeilen()[size_t(z.eintrag)].spalte : z.spalte];
  }
  std::erase_if(eintraege, [](const auto& e) { return e.first < 0 || e.second < 2; });
  std::set<int> aus;
  for (const auto& [spalte, _] : eintraege) aus.insert(spalte);
  return aus;
}

// Unless something else stands in its rows, as the years of a curriculum do, a list is read as a whole.
void listenErkennen(std::vector<Leseblock>& bloecke, const Seitenaufbau& aufbau) {
  for (const int spalte : listenspalten(aufbau)) {
    std::vector<Leseblock*> eintraege;
    for (Leseblock& b : bloecke)
      if (b.spalte == spalte && !b.laufend) eintraege.push_back(&b);
    const auto inEinerReihe = [&](const Leseblock& b) {
      return b.spalte != spalte && std::ranges::any_of(eintraege, [&](const Leseblock* e) {
               return std::fabs(e->box.oben - b.box.oben) < 0.3 * std::min(e->box.hoehe(), b.box.hoehe());
             });
    };
    if (eintraege.size() < 2 || std::ranges::any_of(bloecke, inEinerReihe)) continue;
    double oben = -1e9;
    for (const Leseblock* e : eintraege) oben = std::max(oben, e->box.oben);
    for (Leseblock* e : eintraege) e->liste = true, e->oben = oben;
  }
}

// Where what stands to the right of this line begins, line by line.
double obenDaneben(const std::vector<Leseblock>& bloecke, const PdfRechteck& zeile) {
  double oben = zeile.oben;
  for (bool hoeher = true; hoeher;) {
    const auto b = std::ranges::find_if(bloecke, [&](const Leseblock& c) {
      return c.box.links > zeile.rechts && c.box.oben > oben && c.box.unten < oben + zeile.hoehe();
    });
    hoeher = b != bloecke.end();
    if (hoeher) oben = b->box.oben;
  }
  return oben;
}

// The address of a letter is read as a whole, too, though its reference and date stand beside its lines. Where a column
// has several, they are those of a table.
void anschriftErkennen(std::vector<Leseblock>& bloecke, const Seitenaufbau& aufbau) {
  constexpr double NAH = 1.6;  // font sizes from line to line
  for (const Seitenaufbau::Spalte& s : aufbau.spalten()) {
    const auto zeile = [&](size_t k) -> const Seitenaufbau::Zeile& { return aufbau.zeilen()[size_t(s.zeilen[k])]; };
    std::vector<size_t> strassen;
    for (size_t k = 0; k + 1 < s.zeilen.size(); ++k)
      if (zeile(k).strasse && zeile(k + 1).ort) strassen.push_back(k);
    if (strassen.size() != 1) continue;
    const auto nah = [&](size_t k) {  // the sender stands above it in small print
      const Seitenaufbau::Zeile &oben = zeile(k), &unten = zeile(k + 1);
      return oben.grundlinie - unten.grundlinie < NAH * std::max(oben.groesse, unten.groesse);
    };
    size_t von = strassen[0], bis = von + 1;
    while (von > 0 && nah(von - 1)) --von;
    while (bis + 1 < s.zeilen.size() && nah(bis)) ++bis;  // the country
    const std::set<int> nummern(s.zeilen.begin() + long(von), s.zeilen.begin() + long(bis) + 1);
    const double oben = obenDaneben(bloecke, zeile(von).box);
    for (Leseblock& b : bloecke)
      if (b.spalte >= 0 && nummern.contains(b.zeilen[0])) {
        b.liste = true;
        b.laufend = b.amRand = false;
        b.oben = oben;
      }
  }
}

bool beginntKlein(const std::string& text) {
  static const Muster klein("^\\p{Ll}");
  return !klein.teile(text.substr(0, 4)).empty();
}

// What the file writes one below the other.
std::vector<std::vector<Leseblock*>> geschriebeneStapel(std::vector<Leseblock>& bloecke) {
  constexpr double NAH = 2;  // line heights
  std::vector<Leseblock*> folge;
  for (Leseblock& b : bloecke)
    if (b.folge >= 0) folge.push_back(&b);
  std::ranges::stable_sort(folge, {}, &Leseblock::folge);
  std::vector<std::vector<Leseblock*>> aus;
  const auto einzeln = [](const Leseblock* b) { return b->spalte < 0 || b->laufend; };
  for (Leseblock* b : folge) {
    const Leseblock* davor = aus.empty() ? nullptr : aus.back().back();
    const double luecke = davor ? davor->box.unten - b->box.oben : 0, hoehe = b->box.hoehe() / double(b->zeilen.size());
    if (!davor || einzeln(davor) || einzeln(b) || !untereinander(davor->box, b->box) || luecke < -hoehe / 2 ||
        luecke > NAH * hoehe)
      aus.emplace_back();
    aus.back().push_back(b);
  }
  return aus;
}

// Short lists side by side, as on slides, are read one after the other, each with its heading.
void listenTrennen(std::vector<Leseblock>& bloecke, const Seitenaufbau& aufbau) {
  const std::set<int> listen = listenspalten(aufbau);
  if (listen.size() < 2) return;
  for (const std::vector<Leseblock*>& stapel : geschriebeneStapel(bloecke)) {
    if (std::ranges::count_if(stapel, [&](const Leseblock* b) { return listen.contains(b->spalte); }) < 2) continue;
    PdfRechteck ganz = stapel.front()->box;
    for (const Leseblock* b : stapel) ganz = ganz.vereint(b->box);
    for (Leseblock* b : stapel) b->ganz = ganz;
  }
}

// Labels side by side in boxes are centred: the second line of one goes with its first.
void beschriftungenVerbinden(std::vector<Leseblock>& bloecke, const Seitenaufbau& aufbau) {
  constexpr double GLEICH = 1.5, NEBEN = 3;  // points
  const auto erste = [&](const Leseblock& b) -> const Seitenaufbau::Zeile& {
    return aufbau.zeilen()[size_t(b.zeilen.front())];
  };
  const auto nebenAnderen = [&](const PdfRechteck& r) {
    return std::ranges::any_of(bloecke, [&](const Leseblock& b) {
      return b.spalte >= 0 && !untereinander(b.box, r) && std::fabs(b.box.oben - r.oben) < NEBEN;
    });
  };
  for (const std::vector<Leseblock*>& stapel : geschriebeneStapel(bloecke))
    for (size_t i = 1; i < stapel.size(); ++i) {
      Leseblock &oben = *stapel[i - 1], &unten = *stapel[i];
      if (oben.zeilen.size() != 1 || unten.zeilen.size() != 1) continue;
      const bool mittig = std::fabs(oben.box.mitte().x - unten.box.mitte().x) < GLEICH &&
                          std::fabs(oben.box.links - unten.box.links) > GLEICH;
      const bool nah = oben.box.unten - unten.box.oben < unten.box.hoehe() / 2 &&
                       std::fabs(erste(oben).groesse - erste(unten).groesse) < 0.1;
      if (!mittig || !nah || !beginntKlein(getrimmt(erste(unten).text)) || !nebenAnderen(oben.box)) continue;
      oben.box = oben.box.vereint(unten.box);
      oben.zeilen.push_back(std::exchange(unten.zeilen, {}).front());
    }
  std::erase_if(bloecke, [](const Leseblock& b) { return b.zeilen.empty(); });
}

// The end of the row that begins with `von`. Cells of two lines begin half a line above the others of their row and end
// as far below them: they stand between these, and over none of them.
std::vector<int>::iterator reihenende(const Seitenaufbau& aufbau, const Stuecke& stuecke,
                                      std::vector<int>::iterator von, std::vector<int>::iterator ende) {
  constexpr double GLEICH = 0.3, HALB = 0.8;  // font sizes
  constexpr std::ptrdiff_t WENIGSTE = 3;      // cells of one line
  const auto zeile = [&](int z) -> const Seitenaufbau::Zeile& { return aufbau.zeilen()[size_t(z)]; };
  const auto tiefer = [&](int oben, int z) {
    return (zeile(oben).grundlinie - zeile(z).grundlinie) / std::max(zeile(oben).groesse, 1.0);
  };
  const auto mitte = std::find_if(von, ende, [&](int z) { return tiefer(*von, z) > GLEICH; });
  if (mitte != ende && tiefer(*von, *mitte) < HALB) {
    const auto bis = std::find_if(mitte, ende, [&](int z) { return tiefer(*mitte, z) > HALB; });
    const auto einzeilig = [&](int z) { return tiefer(*mitte, z) < GLEICH; };
    const bool darueber = std::any_of(von, mitte, [&](int oben) {
      return std::any_of(mitte, bis,
                         [&](int z) { return einzeilig(z) && untereinander(zeile(oben).box, zeile(z).box); });
    });
    if (!darueber && std::count_if(mitte, bis, einzeilig) >= WENIGSTE) return bis;
  }
  // Signs without a height of their own stand beside nothing, not even themselves.
  // Cells whose lines are one text have come to one height.
  const auto kasten = [&](int z) { return stuecke[size_t(z)].front().rechteck; };
  return std::find_if(von + 1, ende, [&](int z) {
    return !inEinerReihe(zeile(*von).box, zeile(z).box) && !inEinerReihe(kasten(*von), kasten(z));
  });
}

// Whether all that stands side by side in these columns is parted by the gap between two texts.
bool ohneReihen(const Seitenaufbau& aufbau, const std::vector<Satzspiegel>& geschrieben, int a, int b) {
  const auto& zeilen = aufbau.zeilen();
  return !geschrieben.empty() && std::ranges::all_of(aufbau.spalten()[size_t(a)].zeilen, [&](int i) {
    const PdfRechteck& hier = zeilen[size_t(i)].box;
    return std::ranges::all_of(aufbau.spalten()[size_t(b)].zeilen, [&](int k) {
      const PdfRechteck& dort = zeilen[size_t(k)].box;
      return !inEinerReihe(hier, dort) || std::ranges::any_of(geschrieben, [&](const Satzspiegel& s) {
        return trennt(s, hier, dort) || trennt(s, dort, hier);
      });
    });
  });
}

// Columns of a table belong together: what stands side by side in them is a row.
std::vector<Leseblock> lesebloecke(const Seitenaufbau& aufbau, const Stuecke& stuecke, const std::vector<bool>& weg,
                                   const std::vector<Satzspiegel>& geschrieben) {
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
  const auto saetze = [&](int spalte) { return aufbau.spalten()[size_t(spalte)].zellen; };
  const std::set<int> inRegistern = registerspalten(aufbau);
  for (const auto& [a, b] : aufbau.tabellen())
    if (!leer(a) && !leer(b) && !(saetze(a) && saetze(b)) && !ohneReihen(aufbau, geschrieben, a, b) &&
        !(inRegistern.contains(a) && inRegistern.contains(b)))  // clauses beside their translation are read one by one
      gruppe[wurzel(size_t(a))] = wurzel(size_t(b));
  std::map<size_t, std::vector<int>> gruppen;
  for (size_t i = 0; i < gruppe.size(); ++i)
    for (const int z : aufbau.spalten()[i].zeilen)
      if (!weg[size_t(z)]) gruppen[wurzel(i)].push_back(z);
  std::vector<Leseblock> aus;
  std::map<std::pair<int, int>, Leseblock> absaetze;  // parted by rows to which …
  std::map<int, int> reihen;                          // … their column belongs: as many as there are so far
  for (auto& [_, zeilen] : gruppen) {
    std::ranges::sort(zeilen);  // from top to bottom
    for (auto von = zeilen.begin(), bis = von; von != zeilen.end(); von = bis) {
      bis = reihenende(aufbau, stuecke, von, zeilen.end());
      const Seitenaufbau::Zeile& zeile = aufbau.zeilen()[size_t(*von)];
      const bool reihe = bis - von > 1;
      Leseblock& block = reihe ? aus.emplace_back() : absaetze[{zeile.absatz, reihen[zeile.spalte]}];
      if (!reihe) block.spalte = zeile.spalte;
      block.laufend = !reihe && (aufbau.spalten()[size_t(zeile.spalte)].laufend || inRegistern.contains(zeile.spalte));
      for (; von != bis; ++von) {
        const PdfRechteck& hier = aufbau.zeilen()[size_t(*von)].box;
        block.box = block.zeilen.empty() ? hier : block.box.vereint(hier);
        block.zeilen.push_back(*von);
        if (reihe) ++reihen[aufbau.zeilen()[size_t(*von)].spalte];
      }
    }
  }
  for (auto& [_, block] : absaetze) {
    if (block.laufend) lagebestimmen(block, aufbau, inRegistern.contains(block.spalte));
    aus.push_back(std::move(block));
  }
  for (Leseblock& b : aus) {
    const auto spalte = [&](int i) { return aufbau.zeilen()[size_t(i)].seitenspalte; };
    const auto gleich = [&](int i) { return spalte(i) == spalte(b.zeilen[0]); };
    if (std::ranges::all_of(b.zeilen, gleich)) b.seitenspalte = spalte(b.zeilen[0]);
  }
  listenErkennen(aus, aufbau);
  anschriftErkennen(aus, aufbau);
  std::ranges::stable_sort(aus, std::greater(), [](const Leseblock& b) { return b.box.oben; });
  return aus;
}

bool laufenderAbsatz(const Leseblock& b) { return b.laufend && b.zeilen.size() > 2; }

// Headings of the page and tables above and below the columns are none of their texts; a heading right above one is.
void aufLaufendesBegrenzen(Satzspiegel& s, const std::vector<Leseblock>& bloecke) {
  double oben = -1e9, unten = 1e9;
  for (const Leseblock& b : bloecke) {
    if (!laufenderAbsatz(b) || b.box.oben > s.oben + 1 || b.box.unten < s.unten - 1) continue;
    oben = std::max(oben, b.box.oben);
    unten = std::min(unten, b.box.unten);
  }
  for (const Leseblock& b : bloecke)  // a table may end the column
    if (b.spalte < 0 && b.box.unten > s.unten - 1 && b.box.oben < oben) unten = std::min(unten, b.box.unten);
  const double grenze = std::exchange(s.unten, unten);
  s.oben = oben;
  for (const Leseblock& b : bloecke) {  // … and its last row, as that of a note beside its number, in further lines
    const bool einerSeite = b.box.rechts <= s.luecke || b.box.links >= s.luecke;
    if (b.spalte >= 0 && einerSeite && b.box.unten > grenze - 1 &&
        std::fabs(s.unten - b.box.oben) < 0.5 * b.box.hoehe())
      s.unten = std::min(s.unten, b.box.unten);
  }
  constexpr double WEIT = 2.5;  // heights of their letters, from headings side by side down to their columns
  for (const Leseblock& b : bloecke) {
    if (b.spalte < 0 || b.zeilen.size() > 1 || b.box.unten <= oben - 1) continue;
    const bool nebenAnderer = std::ranges::any_of(bloecke, [&](const Leseblock& c) {
      const PdfRechteck &links = b.box.links < c.box.links ? b.box : c.box, &rechts = &links == &b.box ? c.box : b.box;
      return c.spalte >= 0 && std::fabs(b.box.unten - c.box.unten) < 1 && links.rechts <= s.luecke &&
             rechts.links >= s.luecke;
    });
    if (b.box.unten - oben < (nebenAnderer ? WEIT : 1) * b.box.hoehe()) s.oben = std::max(s.oben, b.box.oben);
  }
}

constexpr size_t GEORDNET = 400;  // blocks; maps have thousands of words, and no order

std::vector<Satzspiegel> satzspiegel(const std::vector<Leseblock>& bloecke) {
  constexpr double GLEICH = 6;  // points
  std::vector<Satzspiegel> aus;
  if (bloecke.size() > GEORDNET) return aus;
  for (const Leseblock& a : bloecke)
    for (const Leseblock& b : bloecke) {
      if (!laufenderAbsatz(a) || !laufenderAbsatz(b) || a.box.rechts >= b.box.links) continue;
      const double oben = std::min(a.box.oben, b.box.oben), unten = std::max(a.box.unten, b.box.unten);
      Satzspiegel s{(a.box.rechts + b.box.links) / 2, 1e9, -1e9};
      const auto bekannt = [&](const Satzspiegel& v) {
        return std::fabs(v.luecke - s.luecke) < GLEICH && v.oben >= oben && v.unten <= unten;
      };
      if (oben <= unten || std::ranges::any_of(aus, bekannt)) continue;
      for (const Leseblock& c : bloecke) {
        if (c.box.links >= s.luecke || c.box.rechts <= s.luecke) continue;
        if (c.box.mitte().y > (oben + unten) / 2)
          s.oben = std::min(s.oben, c.box.unten);
        else
          s.unten = std::max(s.unten, c.box.oben);
      }
      if (s.oben + 1 < oben || s.unten - 1 > unten) continue;
      aufLaufendesBegrenzen(s, bloecke);
      aus.push_back(s);
    }
  return aus;
}

// Whether this block stands beside the running text of the other one's column, and not above or below all of it.
bool nebenLaufendem(const Leseblock& block, const Leseblock& laufender) {
  constexpr double ZEILEN = 2;  // the last words of a column, at the top of the next one
  return laufender.laufend && !laufender.amRand && block.box.unten < laufender.oben + ZEILEN * block.box.hoehe() &&
         block.box.oben > laufender.unten;
}

struct Spaltenlagen {
  std::vector<Satzspiegel> geschriebene{}, spiegel{};
};

// What stands above comes first. Columns of running text follow one another, unless something across both parts them.
bool davor(const std::vector<Leseblock>& alle, const Spaltenlagen& spalten, const Leseblock& erster,
           const Leseblock& zweiter) {
  constexpr double NEBEN = 3;  // points: what begins no higher stands beside it
  const PdfRechteck &a = erster.box, &b = zweiter.box;
  for (const Satzspiegel& s : spalten.geschriebene)
    if (const bool zuerst = trennt(s, a, b); zuerst || trennt(s, b, a)) return zuerst;
  for (const Satzspiegel& s : spalten.geschriebene) {  // a third column may begin above the first two
    const auto lage = [&](const PdfRechteck& r) { return r.unten > s.oben - 1 ? 0 : r.oben < s.unten + 1 ? 2 : 1; };
    if (lage(a) != lage(b)) return lage(a) < lage(b);
  }
  for (const Satzspiegel& s : spalten.spiegel)
    if (const bool zuerst = trennt(s, a, b); zuerst || trennt(s, b, a)) return zuerst;
  if (const PdfRechteck& links = erster.ganz, &rechts = zweiter.ganz;
      !links.leer() && !rechts.leer() && !untereinander(links, rechts) && links.oben > rechts.unten &&
      rechts.oben > links.unten)
    return links.links < rechts.links;
  if ((nebenLaufendem(erster, zweiter) || nebenLaufendem(zweiter, erster)) && erster.folge >= 0 && zweiter.folge >= 0 &&
      !untereinander(a, b))
    return erster.folge < zweiter.folge;
  if (erster.seitenspalte >= 0 && zweiter.seitenspalte >= 0 && erster.seitenspalte != zweiter.seitenspalte)
    return erster.seitenspalte < zweiter.seitenspalte;
  if (untereinander(a, b) || erster.spalte == zweiter.spalte) return a.mitte().y > b.mitte().y;
  const bool links = a.links < b.links;
  const Leseblock &linker = links ? erster : zweiter, &rechter = links ? zweiter : erster;
  if (linker.liste && !rechter.liste && rechter.box.oben < linker.oben + NEBEN) return links;
  for (const Leseblock* block : {&erster, &zweiter}) {
    const Leseblock& anderer = block == &erster ? zweiter : erster;
    if (block->amRand && anderer.laufend && (block->box.unten > anderer.oben || block->box.oben < anderer.unten))
      return a.mitte().y > b.mitte().y;
  }
  if (!erster.laufend || !zweiter.laufend) return std::fabs(a.oben - b.oben) < NEBEN ? links : a.oben > b.oben;
  const PdfRechteck &hoeher = a.mitte().y > b.mitte().y ? a : b, &tiefer = &hoeher == &a ? b : a;
  const bool getrennt = std::ranges::any_of(alle, [&](const Leseblock& c) {
    return untereinander(c.box, a) && untereinander(c.box, b) && c.box.unten >= tiefer.oben - 1 &&
           c.box.oben <= hoeher.unten + 1;
  });
  return getrennt ? &hoeher == &a : links;
}

std::vector<Leseblock> inFolge(std::vector<Leseblock> bloecke, const Spaltenlagen& spalten) {
  if (bloecke.size() > GEORDNET) return bloecke;
  const size_t n = bloecke.size();
  std::vector<std::vector<size_t>> danach(n);
  std::vector<int> offen(n);
  for (size_t a = 0; a < n; ++a)
    for (size_t b = a + 1; b < n; ++b) {
      const bool zuerst = davor(bloecke, spalten, bloecke[a], bloecke[b]);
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

// A number at the end of a cell and the one in the next cell would read as one.
std::string verbundeneZellen(std::vector<TextZeile> reihe) {
  std::ranges::stable_sort(reihe, {}, [](const TextZeile& z) { return z.rechteck.links; });
  std::string aus;
  const auto luecke = [&](size_t i) {
    return i > 0 ? reihe[i].rechteck.links - reihe[i - 1].rechteck.rechts : std::numeric_limits<double>::infinity();
  };
  for (size_t i = 0; i < reihe.size(); ++i) {
    // A cross stays with the answer before which it stands.
    const bool angekreuzt = i > 0 && istKreuz(zuUtf16(getrimmt(reihe[i - 1].text))) && luecke(i) < luecke(i - 1);
    if (i > 0) aus += !angekreuzt && luecke(i) > 0.5 * reihe[i].rechteck.hoehe() ? "\t" : " ";
    aus += getrimmt(mitTrennstrichen(reihe[i].text));
  }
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
  static const Muster satzende("[.!?:;]$");
  return satzende.teile(text.substr(text.size() - std::min<size_t>(text.size(), 8))).empty() && beginntKlein(danach);
}

// What counts the entries of a list, "a) …" or "(1) …"; 0: none.
int punktVon(const std::string& zeile) {
  static const Muster punkt("^\\(?(\\d{1,3}|[a-z])\\)\\s");
  const auto t = punkt.teile(zeile.substr(0, 8));
  return t.empty() ? 0 : t[1][0] <= '9' ? std::stoi(t[1]) + 2 : 2000 + t[1][0];
}

std::vector<TextZeile> zellenVon(const Leseblock& block, const Stuecke& stuecke) {
  std::vector<TextZeile> aus;
  for (const int z : block.zeilen) aus.insert(aus.end(), stuecke[size_t(z)].begin(), stuecke[size_t(z)].end());
  return aus;
}

// Each behind the blank on which it stands.
void eintragen(std::vector<TextZeile>& linie, std::vector<TextZeile> werte) {
  std::ranges::stable_sort(werte, std::greater(), [](const TextZeile& w) { return w.rechteck.links; });
  for (TextZeile& z : linie) {
    const std::vector<Schreiblinie> luecken = schreiblinien(z);
    std::erase_if(werte, [&](const TextZeile& wert) {
      const double x = wert.rechteck.mitte().x;
      if (x < z.rechteck.links || z.rechteck.rechts < x) return false;
      const auto weit = [&](const Schreiblinie& l) { return std::max({0.0, l.links - x, x - l.rechts}); };
      const auto hier = std::ranges::min_element(luecken, {}, weit);
      z.text.insert(hier == luecken.end() ? z.text.size() : hier->bis, " " + getrimmt(wert.text));
      return true;
    });
  }
  std::ranges::move(werte, std::back_inserter(linie));
}

// "Name: ________": what was written there belongs to this line.
void ausgefuelltesEintragen(const std::vector<Seitenaufbau::Zeile>& zeilen, Stuecke& stuecke) {
  const auto hatLinie = [](const Seitenaufbau::Zeile& z) { return !schreiblinien({z.box, z.text}).empty(); };
  for (size_t linie = 0; linie < zeilen.size(); ++linie) {
    if (!hatLinie(zeilen[linie]) || stuecke[linie].empty()) continue;
    std::vector<TextZeile> werte;
    for (size_t i = 0; i < zeilen.size(); ++i)
      if (zeilen[linie].box.enthaelt(zeilen[i].box.mitte()) && !hatLinie(zeilen[i]))
        std::ranges::move(std::exchange(stuecke[i], {}), std::back_inserter(werte));
    eintragen(stuecke[linie], std::move(werte));
  }
}

// What stands below the label of its box follows it; answers the others.
GetippteTexte zurBeschriftung(Stuecke& stuecke, const GetippteTexte& getippt) {
  const auto beschriftung = [&](const PdfRechteck& kasten) {
    TextZeile* aus = nullptr;
    for (std::vector<TextZeile>& zeile : stuecke)
      for (TextZeile& z : zeile) {
        const PdfRechteck& r = z.rechteck;
        const bool darin = kasten.enthaelt({r.links, r.mitte().y}) && kasten.enthaelt({r.rechts, r.mitte().y});
        if (darin && (!aus || r.unten < aus->rechteck.unten)) aus = &z;
      }
    return aus;
  };
  GetippteTexte andere;
  for (const GetippteTexte& reihe : inReihen(getippt))
    for (const Getippt& g : reihe)
      if (TextZeile* label = g.kasten.leer() ? nullptr : beschriftung(g.kasten))
        label->text = getrimmt(label->text) + " " + g.einzeilig();
      else
        andere.push_back(g);
  return andere;
}

// What was typed on the page, by the block that it goes with.
class Beigaben {
 public:
  struct Von {
    GetippteTexte daneben{}, darunter{};
  };

  Beigaben(const std::vector<Leseblock>& bloecke, const Stuecke& stuecke, const GetippteTexte& getippt)
      : _bloecke(bloecke), _stuecke(stuecke), _von(bloecke.size()) {
    for (const Getippt& g : getippt)
      if (const auto block = daneben(g.ort()))
        _von[*block].daneben.push_back(g);
      else if (const auto ueber = blockUeber(reihenanfang(g.ort(), getippt)))
        _von[*ueber].darunter.push_back(g);
      else
        _oben.push_back(g);
  }

  const GetippteTexte& oben() const { return _oben; }
  const Von& bei(size_t block) const { return _von[block]; }
  // Of blocks that become one table: what stands below the last one belongs to it when it has cells, too.
  GetippteTexte inTabelle(size_t von, size_t bis) {
    GetippteTexte aus;
    for (size_t i = von; i < bis; ++i) {
      std::ranges::move(std::exchange(_von[i].daneben, {}), std::back_inserter(aus));
      if (i + 1 < bis) std::ranges::move(std::exchange(_von[i].darunter, {}), std::back_inserter(aus));
    }
    GetippteTexte einzelne, darunter = _von[bis - 1].darunter;
    std::ranges::stable_sort(darunter, std::greater(), [](const Getippt& g) { return g.ort().oben; });
    for (const Getippt& g : darunter)
      (nebenAnderen(bis - 1, g) || inNaechsterReihe(g, aus) ? aus : einzelne).push_back(g);
    _von[bis - 1].darunter = std::move(einzelne);
    return aus;
  }

  // What goes with the blocks behind `von` goes with it.
  void vereinen(size_t von, size_t bis) {
    for (size_t i = von + 1; i < bis; ++i)
      for (const auto teil : {&Von::daneben, &Von::darunter})
        std::ranges::move(std::exchange(_von[i].*teil, {}), std::back_inserter(_von[von].*teil));
  }

  // Whether rows of a table were filled in below its headings.
  bool hatReihen(size_t block) const {
    return std::ranges::any_of(_von[block].darunter, [&](const Getippt& g) { return nebenAnderen(block, g); });
  }

 private:
  bool nebenAnderen(size_t block, const Getippt& g) const {
    return std::ranges::count_if(_von[block].darunter,
                                 [&](const Getippt& a) { return inEinerReihe(a.ort(), g.ort()); }) > 1;
  }

  // Alone in its row of fields that are as high as those above.
  static bool inNaechsterReihe(const Getippt& g, const GetippteTexte& darueber) {
    const double hoehe = g.feld.hoehe();
    return !g.feld.leer() && std::ranges::any_of(darueber, [&](const Getippt& a) {
      const double weit = a.feld.unten - g.feld.oben;
      return !a.feld.leer() && std::fabs(a.feld.hoehe() - hoehe) < 1 && weit > -hoehe / 2 && weit < hoehe / 2;
    });
  }

  std::optional<size_t> daneben(const PdfRechteck& ort) const {
    constexpr double RECHTS = 1e4;  // what follows it counts where nothing comes before
    std::optional<size_t> aus;
    double naechster = 1e9;
    for (size_t b = 0; b < _bloecke.size(); ++b)
      for (const TextZeile& z : zellenVon(_bloecke[b], _stuecke)) {
        if (!inEinerReihe(z.rechteck, ort)) continue;
        const bool links = z.rechteck.mitte().x < ort.mitte().x;
        const double weit = untereinander(z.rechteck, ort) ? 0  // on its dots
                            : links                        ? ort.links - z.rechteck.rechts
                                                           : z.rechteck.links - ort.rechts + RECHTS;
        if (weit < naechster) naechster = weit, aus = b;
      }
    return aus;
  }

  // Day, month and year have fields of their own below one label: all of them belong to it.
  PdfRechteck reihenanfang(const PdfRechteck& ort, const GetippteTexte& getippt) const {
    constexpr double NAH = 4, DARUEBER = 2;  // line heights
    const bool eigenes = std::ranges::any_of(_bloecke, [&](const Leseblock& b) {
      return std::ranges::any_of(zellenVon(b, _stuecke), [&](const TextZeile& z) {
        const double weit = z.rechteck.unten - ort.oben;
        return untereinander(z.rechteck, ort) && weit > -ort.hoehe() && weit < DARUEBER * ort.hoehe();
      });
    });
    const auto davor = std::ranges::find_if(getippt, [&](const Getippt& g) {
      return inEinerReihe(g.ort(), ort) && g.ort().rechts < ort.links &&
             (ort.links - g.ort().rechts < NAH * ort.hoehe() || sindSpalten(g.ort(), ort, getippt));
    });
    return eigenes || davor == getippt.end() ? ort : reihenanfang(davor->ort(), getippt);
  }

  // Whether somebody has typed a list of his own there: texts stand side by side again and again.
  static bool sindSpalten(const PdfRechteck& links, const PdfRechteck& rechts, const GetippteTexte& getippt) {
    return std::ranges::count_if(getippt, [&](const Getippt& a) {
             return untereinander(a.ort(), links) && std::ranges::any_of(getippt, [&](const Getippt& b) {
                      return inEinerReihe(a.ort(), b.ort()) && untereinander(b.ort(), rechts);
                    });
           }) > 1;
  }

  std::optional<size_t> blockUeber(const PdfRechteck& ort) const {
    constexpr double ANDERE_SPALTE = 1e4;
    std::optional<size_t> aus;
    double naechster = 1e9;
    for (size_t b = 0; b < _bloecke.size(); ++b) {
      const PdfRechteck& r = _bloecke[b].box;
      if (r.mitte().y < ort.mitte().y) continue;
      const bool darunter =  // … or the next line of what was typed beside it
          untereinander(r, ort) ||
          std::ranges::any_of(_von[b].daneben, [&](const Getippt& g) { return untereinander(g.ort(), ort); });
      const double weit = std::fabs(r.unten - ort.oben) + (darunter ? 0 : ANDERE_SPALTE);
      if (weit < naechster) naechster = weit, aus = b;
    }
    if (!aus) return {};
    const PdfRechteck& ueber = _bloecke[*aus].box;
    for (size_t b = *aus + 1; b < _bloecke.size(); ++b)
      if (const PdfRechteck& r = _bloecke[b].box;
          r.mitte().y >= ort.mitte().y && r.unten < _bloecke[*aus].box.unten && hinterKurzen(ort, ueber, r))
        aus = b;
    return aus;
  }

  const std::vector<Leseblock>& _bloecke;
  const Stuecke& _stuecke;
  std::vector<Von> _von;
  GetippteTexte _oben{};
};

// "Distance: X full half": a cross in the gap of a line stands before its word.
bool ankreuzen(std::vector<TextZeile>& zeile, const TextZeile& kreuz) {
  const double x = kreuz.rechteck.mitte().x;
  const auto z =
      std::ranges::find_if(zeile, [&](const TextZeile& t) { return t.rechteck.links <= x && x <= t.rechteck.rechts; });
  if (z == zeile.end() || !istKreuz(zuUtf16(kreuz.text)) || !schreiblinien(*z).empty()) return false;
  const double ort = double(z->text.size()) * (x - z->rechteck.links) / z->rechteck.breite();  // roughly
  size_t wort = 0;
  for (size_t i = z->text.find(' '); i != std::string::npos; i = z->text.find(' ', i + 1))
    if (std::fabs(double(i) - ort) < std::fabs(double(wort) - ort)) wort = i;
  z->text.insert(wort, wort > 0 ? " " + kreuz.text : kreuz.text + " ");
  return true;
}

// A line with what was typed beside it, or on its blanks.
std::string zeileMit(std::vector<TextZeile> zeile, const GetippteTexte& getippt) {
  std::vector<TextZeile> aufLinien, daneben;
  for (const Getippt& g : getippt) {
    const TextZeile hier{g.ort(), g.einzeilig()};
    if (ankreuzen(zeile, hier)) continue;
    const bool linie = std::ranges::any_of(zeile, [&](const TextZeile& z) {
      const double x = g.ort().mitte().x;
      return z.rechteck.links <= x && x <= z.rechteck.rechts && inEinerReihe(z.rechteck, g.ort()) &&
             !schreiblinien(z).empty();
    });
    (linie ? aufLinien : daneben).push_back(hier);
  }
  eintragen(zeile, std::move(aufLinien));
  std::ranges::move(daneben, std::back_inserter(zeile));
  return verbundeneZellen(std::move(zeile));
}

bool nurKaestchen(const Getippt& g) { return g.text == "☐" || istKreuz(zuUtf16(g.text)); }

// Takes what belongs to this line alone, although others follow it like a sentence: what was typed on its blanks, the
// box before it, and the field behind it when it is a label.
GetippteTexte zurZeile(const std::vector<TextZeile>& zeile, bool label, GetippteTexte& getippt) {
  GetippteTexte aus;
  std::erase_if(getippt, [&](const Getippt& g) {
    const bool da = std::ranges::any_of(zeile, [&](const TextZeile& z) {
      return inEinerReihe(z.rechteck, g.ort()) &&
             (!schreiblinien(z).empty() || (nurKaestchen(g) && g.ort().rechts < z.rechteck.mitte().x) ||
              (label && !g.feld.leer() && g.ort().links > z.rechteck.rechts));
    });
    if (da) aus.push_back(g);
    return da;
  });
  return aus;
}

// Behind the last row of a list whose columns have nothing but headings and what was typed below them, as crosses below
// "yes" and "no" or marks below their subjects; `von` itself when there is none.
size_t endeAusgefuellter(const std::vector<Leseblock>& bloecke, size_t von, const Stuecke& stuecke,
                         const Beigaben& beigaben) {
  constexpr size_t KOEPFE = 3, REIHEN = 2;
  constexpr double LUECKE = 3;  // line heights between two rows at most
  std::vector<TextZeile> koepfe;
  size_t ende = von;
  for (; ende < bloecke.size() && inEinerReihe(bloecke[von].box, bloecke[ende].box); ++ende) {
    const Leseblock& b = bloecke[ende];
    if (b.tabelle || (b.spalte >= 0 && b.zeilen.size() > 1) || !beigaben.bei(ende).daneben.empty()) return von;
    std::ranges::move(zellenVon(b, stuecke), std::back_inserter(koepfe));
  }
  if (koepfe.size() < KOEPFE) return von;
  const auto unterKoepfen = [&](const PdfRechteck& r) {
    return std::ranges::count_if(koepfe, [&](const TextZeile& k) { return untereinander(k.rechteck, r); });
  };
  size_t reihen = 0;
  for (; ende < bloecke.size() && !bloecke[ende].tabelle; ++ende) {
    const std::vector<TextZeile> zellen = zellenVon(bloecke[ende], stuecke);
    if (bloecke[ende - 1].box.unten - bloecke[ende].box.oben > LUECKE * zellen.front().rechteck.hoehe() ||
        std::ranges::any_of(zellen, [&](const TextZeile& z) { return unterKoepfen(z.rechteck) > 1; }))
      break;
    reihen += size_t(std::ranges::count_if(beigaben.bei(ende).daneben,
                                           [&](const Getippt& g) { return unterKoepfen(g.ort()) == 1; }));
  }
  return reihen >= REIHEN ? ende : von;
}

struct Tabellensuche {
  size_t ende;     // the block behind the table; `von` itself when none begins there
  size_t gelesen;  // none begins before that either
};

// "3.1  The members agree that …": the minutes before a table are no rows of it.
bool istLangerPunkt(const std::vector<TextZeile>& zellen) {
  constexpr size_t LANG = 60;
  static const Muster nummer("^(?:\\d{1,2}\\.(?:\\d{1,2}\\.?)*|[a-z]\\)|\\(\\w\\))$");
  return zellen.size() == 2 && zellen[1].text.size() > LANG && !nummer.teile(getrimmt(zellen[0].text)).empty();
}

// Where amounts or crosses stand in columns, these tell what they are: debit or credit, yes or no.
Tabellensuche tabelleAb(const std::vector<Leseblock>& bloecke, size_t von, const Stuecke& stuecke) {
  constexpr double LUECKE = 3;  // line heights between two rows at most
  constexpr double ENG = 0.25;  // … and two lines of a cell
  constexpr size_t ZELLE = 2;   // lines of running text in one
  std::vector<TextZeile> reihe;
  size_t mitWert = 0, bis = von, i = von;
  bool angekreuzt = false;
  const auto istWert = [&](const TextZeile& z) {
    const std::string text = getrimmt(z.text);
    const auto b = menge(text);
    const bool kreuz = istKreuz(zuUtf16(text));
    angekreuzt |= kreuz;
    return kreuz || (b && (b->dezimal != 0 || angekreuzt));  // below crosses: how many there are
  };
  for (; i < bloecke.size() && !bloecke[i].tabelle; ++i) {
    const PdfRechteck& hier = bloecke[i].box;
    std::vector<TextZeile> zellen = zellenVon(bloecke[i], stuecke);
    const double hoehe = zellen.front().rechteck.hoehe();
    if (i > von && std::fabs(bloecke[i - 1].box.unten - hier.oben) > LUECKE * hoehe) break;
    if (bloecke[i].spalte < 0 || (bloecke[i].zeilen.size() == 1 && zellen.size() > 1)) {
      std::ranges::stable_sort(zellen, {}, [](const TextZeile& z) { return z.rechteck.links; });
      if (mitWert == 0 && istLangerPunkt(zellen)) return {von, std::max(i, von + 1)};
      // Of values that their cells have broken, the row may have its name in the line below.
      const bool nebenWert = std::ranges::any_of(reihe, [&](const TextZeile& z) {
        return istWert(z) && std::fabs(z.rechteck.oben - zellen.front().rechteck.oben) < 1;
      });
      if (std::any_of(zellen.begin() + 1, zellen.end(), istWert) || nebenWert) {
        ++mitWert;
        bis = i + 1;
      }
      reihe = std::move(zellen);
      continue;
    }
    const auto zelle = [&](const TextZeile& z) { return untereinander(z.rechteck, hier); };
    if ((bloecke[i].laufend && bloecke[i].zeilen.size() > ZELLE) || std::ranges::count_if(reihe, zelle) != 1) break;
    // It may go on with a cell. The last row has no other below it that would tell.
    if (bis == i && std::ranges::find_if(reihe, zelle)->rechteck.unten - zellen.front().rechteck.oben < ENG * hoehe)
      bis = i + 1;
  }
  return {mitWert > 1 ? bis : von, i};
}

// Whether this line goes on with one cell of the row right above it, which has no other below it.
bool inZelleDarueber(const Leseblock& block, const std::vector<TextZeile>& reihe) {
  constexpr double ENG = 0.7;  // letter heights: no room for a rule and its white
  if (block.tabelle || block.zeilen.size() > 1) return false;
  const auto zelle = [&](const TextZeile& z) { return untereinander(z.rechteck, block.box); };
  const auto darueber = std::ranges::find_if(reihe, zelle);
  return std::ranges::count_if(reihe, zelle) == 1 &&
         std::fabs(darueber->rechteck.unten - block.box.oben) < ENG * block.box.hoehe();
}

// Behind the further lines of the headings in this row: each of their words stands right below one of them.
size_t kopfende(const std::vector<Leseblock>& bloecke, size_t von, const Stuecke& stuecke) {
  constexpr double NAH = 0.8;  // line heights
  const std::vector<TextZeile> koepfe = zellenVon(bloecke[von], stuecke);
  size_t ende = von + 1;
  for (; ende < bloecke.size() && !bloecke[ende].tabelle; ++ende) {
    const std::vector<TextZeile> weitere = zellenVon(bloecke[ende], stuecke);
    const bool passt = std::ranges::all_of(weitere, [&](const TextZeile& z) {
      return std::ranges::count_if(koepfe, [&](const TextZeile& k) { return untereinander(k.rechteck, z.rechteck); }) ==
             1;
    });
    const double luecke = bloecke[ende - 1].box.unten - bloecke[ende].box.oben;
    if (!passt || weitere.empty() || weitere.size() >= koepfe.size() || luecke > NAH * weitere[0].rechteck.hoehe())
      break;
  }
  return ende;
}

// A timetable has no values: where some of its cells are empty, only columns tell whose the others are.
bool hatLeereZellen(const ZellenTabelle& tabelle) {
  constexpr long SPALTEN = 3, REIHEN = 3;
  const auto gefuellt = [](const std::string& zelle) { return !zelle.empty(); };
  const auto mitLuecke = [&](const std::vector<std::string>& reihe) {
    return std::find_if(std::ranges::find(reihe, ""), reihe.end(), gefuellt) != reihe.end();
  };
  return std::ranges::any_of(tabelle, mitLuecke) && std::ranges::count_if(tabelle, [&](const auto& reihe) {
                                                      return std::ranges::count_if(reihe, gefuellt) >= SPALTEN;
                                                    }) >= REIHEN;
}

}  // namespace

std::string ohneStreichungen(const std::string& text) {
  return ersetzt(ersetzt(text, zeichenUtf8(STREICHUNG), ""), zeichenUtf8(STREICHUNG_ENDE), "");
}

WordAbsatz alsAbsatz(ZellenTabelle tabelle) {
  marken(tabelle, false);
  WordAbsatz aus{.text = {}, .tabelle = std::move(tabelle)};
  for (const std::vector<std::string>& reihe : aus.tabelle) {
    std::string text;
    for (const std::string& zelle : reihe) text += (text.empty() || zelle.empty() ? "" : " ") + zelle;
    aus.text += (aus.text.empty() ? "" : "\n\n") + text;
  }
  return aus;
}

// The lines of one text stay what they are where one was ended on purpose, as in a list: the next word had room there.
static std::vector<std::vector<TextZeile>> getippteZeilen(const std::vector<TextZeile>& zeilen) {
  constexpr double SICHER = 1.5;  // words with wide letters
  double breite = 0;
  for (const TextZeile& z : zeilen) breite = std::max(breite, z.rechteck.breite());
  const auto hattePlatz = [&](const TextZeile& davor, const TextZeile& z) {
    const double anteil = double(std::min(z.text.find(' '), z.text.size()) + 1) / double(z.text.size() + 1);
    return davor.rechteck.breite() + SICHER * anteil * z.rechteck.breite() < breite;
  };
  if (std::ranges::adjacent_find(zeilen, hattePlatz) == zeilen.end()) return {zeilen};
  std::vector<std::vector<TextZeile>> aus;
  for (const TextZeile& z : zeilen) {
    const std::u32string text = zuUtf32(z.text);
    const bool satzGehtWeiter = !text.empty() && u_islower(UChar32(text[0]));
    if (aus.empty() || !satzGehtWeiter || hattePlatz(aus.back().back(), z)) aus.emplace_back();
    aus.back().push_back(z);
  }
  return aus;
}

std::vector<WordAbsatz> eigeneAbsaetze(const GetippteTexte& getippt) {
  const std::vector<TextZeile> zeilen = alleZeilen(getippt);
  if (std::ranges::count_if(reihenBilden(zeilen), [](const auto& reihe) { return reihe.size() > 1; }) > 1)
    return {alsAbsatz(tabelleAusZeilen(zeilen))};
  // Each is a paragraph of its own, with what stands beside it.
  GetippteTexte alle = getippt;
  std::ranges::stable_sort(alle, std::greater(), [](const Getippt& g) { return g.ort().oben; });
  std::vector<WordAbsatz> aus;
  for (auto von = alle.begin(), bis = von; von != alle.end(); von = bis) {
    bis = std::find_if(von + 1, alle.end(), [&](const Getippt& g) { return !inEinerReihe(von->ort(), g.ort()); });
    std::vector<TextZeile> hier = alleZeilen(GetippteTexte(von, bis));
    if (bis - von > 1) hier = {{von->ort(), verbundeneZellen(std::move(hier))}};
    for (const std::vector<TextZeile>& stueck : getippteZeilen(hier))
      for (WordAbsatz& a : absaetzeBilden(stueck)) {
        a.ueberschrift = false;
        aus.push_back(std::move(a));
      }
  }
  return aus;
}

GeleseneAbsaetze absaetzeLesen(const Seitenaufbau& aufbau, std::vector<std::vector<TextZeile>> stuecke,
                               const std::vector<Seitentabelle>& tabellen, const GetippteTexte& alleGetippten,
                               const std::vector<int>& folge) {
  const std::vector<Seitenaufbau::Zeile>& zeilen = aufbau.zeilen();
  std::vector<bool> weg(zeilen.size());
  ausgefuelltesEintragen(zeilen, stuecke);
  const GetippteTexte getippt = zurBeschriftung(stuecke, alleGetippten);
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
  std::vector<Satzspiegel> geschrieben = geschriebeneSpalten(aufbau, folge, weg);
  std::vector<Leseblock> ungeordnete = lesebloecke(aufbau, stuecke, weg, geschrieben);
  if (!folge.empty())
    for (Leseblock& b : ungeordnete) b.folge = folge[size_t(b.zeilen.front())];
  beschriftungenVerbinden(ungeordnete, aufbau);
  listenTrennen(ungeordnete, aufbau);
  for (const Seitentabelle& t : tabellen) ungeordnete.push_back({.box = t.ort, .tabelle = &t});
  std::vector<Satzspiegel> spiegel = satzspiegel(ungeordnete);
  const std::vector<Leseblock> bloecke = inFolge(std::move(ungeordnete), {std::move(geschrieben), spiegel});
  std::set<int> punkte;
  for (const std::vector<TextZeile>& zeile : stuecke) punkte.insert(punktVon(verbundeneStuecke(zeile)));
  const auto istPunkt = [&](const std::string& text) {
    const int punkt = punktVon(text);
    return punkt > 0 && (punkte.contains(punkt - 1) || punkte.contains(punkt + 1));
  };
  Beigaben beigaben(bloecke, stuecke, getippt);
  std::vector<std::pair<size_t, std::vector<WordAbsatz>>> dazwischen{{0, eigeneAbsaetze(beigaben.oben())}};
  const auto dahinter = [&](const GetippteTexte& texte) {  // a sentence may go on behind it
    if (!texte.empty()) dazwischen.emplace_back(aus.size(), eigeneAbsaetze(texte));
  };
  const Leseblock* davorige = nullptr;
  Tabellensuche tabelle{};
  size_t reihenBis = 0;  // behind the rows that were looked at last
  for (size_t i = 0; i < bloecke.size(); ++i) {
    const Leseblock& block = bloecke[i];
    if (block.tabelle) {
      aus.push_back(alsAbsatz(block.tabelle->zellen));
      dahinter(beigaben.bei(i).daneben);
      dahinter(beigaben.bei(i).darunter);
      davorige = nullptr;
      continue;
    }
    if (i >= tabelle.gelesen) tabelle = tabelleAb(bloecke, i, stuecke);
    if (tabelle.ende <= i && !getippt.empty()) tabelle.ende = endeAusgefuellter(bloecke, i, stuecke, beigaben);
    if (tabelle.ende > i) {
      std::vector<TextZeile> alle;
      const GetippteTexte darin = beigaben.inTabelle(i, tabelle.ende);
      for (; i < tabelle.ende; ++i) std::ranges::move(zellenVon(bloecke[i], stuecke), std::back_inserter(alle));
      aus.push_back(alsAbsatz(tabelleAusZeilen(alle, darin)));
      davorige = nullptr;
      --i;
      dahinter(beigaben.bei(i).darunter);
      continue;
    }
    if (block.spalte < 0) {
      if (i >= reihenBis) {
        std::vector<TextZeile> alle;
        for (reihenBis = i; reihenBis < bloecke.size() && bloecke[reihenBis].spalte < 0 && !bloecke[reihenBis].tabelle;)
          std::ranges::move(zellenVon(bloecke[reihenBis++], stuecke), std::back_inserter(alle));
        size_t ende = reihenBis;
        if (ende < bloecke.size() && inZelleDarueber(bloecke[ende], zellenVon(bloecke[ende - 1], stuecke)))
          std::ranges::move(zellenVon(bloecke[ende++], stuecke), std::back_inserter(alle));
        if (hatLeereZellen(tabelleAusZeilen(alle))) {
          aus.push_back(alsAbsatz(tabelleAusZeilen(alle, beigaben.inTabelle(i, ende))));
          davorige = nullptr;
          i = ende - 1;
          dahinter(beigaben.bei(i).darunter);
          continue;
        }
      }
      davorige = nullptr;
      if (beigaben.hatReihen(i)) {
        const size_t ende = kopfende(bloecke, i, stuecke);
        beigaben.vereinen(i, ende);
        std::vector<TextZeile> koepfe;
        for (size_t k = i; k < ende; ++k) std::ranges::move(zellenVon(bloecke[k], stuecke), std::back_inserter(koepfe));
        aus.push_back(alsAbsatz(tabelleAusZeilen(koepfe, beigaben.inTabelle(i, i + 1))));
        dahinter(beigaben.bei(i).darunter);
        i = ende - 1;
        continue;
      }
      GetippteTexte daneben = beigaben.bei(i).daneben;
      for (const std::vector<TextZeile>& reihe : reihenBilden(zellenVon(block, stuecke))) {
        GetippteTexte hier;
        std::erase_if(daneben, [&](const Getippt& g) {
          const bool da =
              std::ranges::any_of(reihe, [&](const TextZeile& z) { return inEinerReihe(z.rechteck, g.ort()); });
          if (da) hier.push_back(g);
          return da;
        });
        aus.push_back({zeileMit(reihe, hier)});
      }
      dahinter(beigaben.bei(i).darunter);
      continue;
    }
    const Beigaben::Von& bei = beigaben.bei(i);
    GetippteTexte daneben = bei.daneben;
    bool neu = true, ausgefuellt = false;
    const size_t vorher = aus.size();
    const auto wortlaut = [&](int nummer) {
      return verbunden(woerter(verbundeneStuecke(stuecke[size_t(nummer)])), " ");
    };
    for (size_t k = 0; k < block.zeilen.size(); ++k) {
      const int nummer = block.zeilen[k];
      const Seitenaufbau::Zeile& z = zeilen[size_t(nummer)];
      const std::string text = wortlaut(nummer);
      // Labels of one size look like running text: a name would stand behind the last of them.
      const bool davor = std::exchange(ausgefuellt, false);
      if ((block.zeilen.size() > 1 || block.laufend) && !daneben.empty()) {
        const bool label =
            !beginntKlein(text) && (k + 1 == block.zeilen.size() || !beginntKlein(wortlaut(block.zeilen[k + 1])));
        if (const GetippteTexte hier = zurZeile(stuecke[size_t(nummer)], label, daneben); !hier.empty()) {
          aus.push_back({zeileMit(stuecke[size_t(nummer)], hier)});
          ausgefuellt = !std::ranges::all_of(hier, nurKaestchen);  // the text of a box may go on
          neu = false;
          continue;
        }
      }
      // A sentence may go on in the next column.
      const bool weiter = neu && davorige && davorige->laufend && block.laufend && davorige->spalte != block.spalte &&
                          block.box.oben > davorige->box.unten && gehtWeiter(aus.back().text, text);
      static const Muster adresse(
          "^(?:\\S+@\\S+|www\\.\\S+|https?:\\S+)$");  // small letters, but no sentence that goes on
      const bool eigene =
          !neu && !z.rand &&
          (!adresse.teile(text).empty() || istPunkt(text) || (endetMitBetrag(text) && endetMitBetrag(aus.back().text)));
      if ((neu && !weiter) || eigene || davor) aus.push_back({.text = {}, .ueberschrift = istUeberschrift(z)});
      neu = false;
      zeileAnhaengen(aus.back().text, text);
    }
    davorige = &block;
    const bool label = (!block.laufend && !aus.back().ueberschrift) || std::ranges::all_of(daneben, nurKaestchen);
    if (block.zeilen.size() == 1 && label && !daneben.empty() && aus.size() > vorher)
      aus.back().text = zeileMit(zellenVon(block, stuecke), bei.daneben);
    else
      dahinter(daneben);
    dahinter(bei.darunter);
  }
  for (auto d = dazwischen.rbegin(); d != dazwischen.rend(); ++d)
    aus.insert(aus.begin() + long(d->first), d->second.begin(), d->second.end());
  std::erase_if(aus, [](const WordAbsatz& a) { return getrimmt(a.text).empty(); });
  return {std::move(aus), std::move(spiegel)};
}

}  // namespace ostrel
