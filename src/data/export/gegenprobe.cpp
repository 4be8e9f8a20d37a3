/*
 * Compares what was read from a page, as table cells or as running text, with the words that the
 * page itself has, and reports doubts where the two disagree. `Vergleich` collects cells through
 * `dazu`, together with the places where each could stand, and its `pruefen` then settles one
 * place for the cells of a row, rarest texts first. The checks that follow only read these places,
 * so they must come after. `Werteohnespalte` starts from the printed lines instead and asks a
 * finished `Vergleich` in which cell a cross or number ended up. The functions behind them split a
 * doubtful cell, lay a page out line by line, or compare a printed value with the one stored for
 * it.
 */
#include "data/export/gegenprobe.h"

#include <algorithm>
#include <cctype>
#include <chrono>
#include <cmath>
#include <map>
#include <optional>
#include <ranges>
#include <set>
#include <span>
#include <unordered_map>

#include "data/export/absaetze_lesen.h"
#include "data/export/getipptes.h"
#include "data/export/seitenworte.h"
#include "data/export/wortfolge.h"
#include "engine/tabellenreihen.h"
#include "grund/betrag.h"
#include "grund/muster.h"
#include "grund/text.h"
#include "grund/zahl.h"
#include "l10n/lesbar.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

bool istZiffer(char16_t c) { return c >= u'0' && c <= u'9'; }
// An empty text is no number; without the first test `all_of` would say yes to it.
bool nurZiffern(const std::u16string& kern) { return !kern.empty() && std::ranges::all_of(kern, istZiffer); }

// What was ticked reads "[x]", and the page has its cross elsewhere, or none.
std::u16string kernVon(const std::string& text) {
  return wortkern(zuUtf16(ersetzt(text, std::string(ANGEKREUZTES), "")));
}

struct Lage {  // how a cell may stand on the page
  // Indices into `_worte`, in the order in which the cell's text uses them. `ort` is the area
  // around them together, and `kosten` the sum of what `schritt` asks from one word to the next,
  // so a single word costs 0.
  std::vector<int> worte{};
  PdfRechteck ort{};
  double kosten = 0;  // how unlikely it is
};

struct Zelle {
  // `reihe` counts through all that was added to the `Vergleich`, tables and paragraphs alike, not
  // just within one table.
  size_t reihe = 0, spalte = 0;
  std::string text{};
  std::u16string kern{};
  // Points into `_lagen`. Cells with the same core share one list, and as a std::map keeps its
  // nodes in place, the pointer stays valid while more texts are added.
  const std::vector<Lage>* lagen = nullptr;
  // Set by `reihenLegen`. Without a value the cell was not found in one piece, and the checks of
  // rows and columns have to pass over it.
  std::optional<Lage> lage{};
  size_t letzte = 0;  // row down to which it may reach: nothing else stands in its column
};

class Vergleich {
 public:
  Vergleich(const PdfPageRawText& seite, bool text) : _worte(seitenworte(seite)), _text(text) {
    // Words by their first letter, so that a search starts only at words which could begin the
    // cell or go on with it.
    for (int i = 0; i < int(_worte.size()); ++i)
      if (!_worte[size_t(i)].kern.empty()) _nachAnfang[_worte[size_t(i)].kern[0]].push_back(i);
    _zelleVon.resize(_worte.size(), -1);
  }

  void dazu(const ZellenTabelle& tabelle) {
    // Cells without a core are left out, but their rows still count: a table of three rows that
    // follows five others gets the rows 5 to 7, even if the row 6 is blank.
    const size_t von = _zellen.size();
    for (size_t r = 0; r < tabelle.size(); ++r)
      for (size_t c = 0; c < tabelle[r].size(); ++c)
        if (std::u16string k = kernVon(tabelle[r][c]); !k.empty()) {
          const std::vector<Lage>* lagen = &lagenVon(k).alle;
          _zellen.push_back({_reihen + r, c, tabelle[r][c], std::move(k), lagen});
        }
    _reihen += tabelle.size();
    _tabellen.emplace_back(von, _zellen.size());
    // Needs the cells of this table to be the last ones in `_zellen`, as it walks from the end
    // back to `von`.
    verbundeneFinden(von);
  }

  // In pieces where it goes on elsewhere, as in the next column. Each has a row of its own.
  void dazu(const std::string& absatz) {
    std::vector<std::u16string> worte;
    for (const std::string& w : woerter(absatz)) worte.push_back(kernVon(w));
    // Joined, because the page may part words in other ways than the text does. What `weiteste`
    // says is therefore a number of letters that can end inside a word.
    std::u16string rest;
    for (const std::u16string& w : worte) rest += w;
    size_t offen = 0;  // letters of the word in which `rest` begins
    for (auto wort = worte.begin(); !rest.empty();) {
      for (; offen == 0; ++wort) offen = wort->size();
      const Lagen& lagen = lagenVon(rest);
      // If no word of the page begins like `rest`, only what is left of the current word is taken
      // off. It becomes a cell without places and the search goes on behind it, so one unknown
      // word does not hide the others.
      const size_t weit = lagen.weiteste > 0 ? lagen.weiteste : offen;
      std::u16string k = rest.substr(0, weit);
      const std::vector<Lage>* hier = &lagenVon(k).alle;
      // `letzte` is its own row, so a piece of text never counts as joined with those below.
      _zellen.push_back({_reihen, 0, absatz, std::move(k), hier, {}, _reihen});
      ++_reihen;
      rest.erase(0, weit);
      size_t weg = weit;
      // Moves `offen` on by the letters just used. With the words "AB" and "CDE" and three letters
      // used, `weg` is 3 and `offen` 2: the first word is used up, `weg` becomes 1 and `offen` 3,
      // and 2 letters, "DE", stay open.
      for (; weg > offen; ++wort) weg -= std::exchange(offen, wort->size());
      offen -= weg;
    }
  }

  size_t reihen() const { return _reihen; }

  // Nobody could tell where which of the same numbers belongs, not in a sensible time.
  bool zuVielGleiches() const {
    // Counts the places looked at in `reiheBei`. `reihenLegen` stops once there are more, and then
    // no doubts are reported, as half of the rows would have no place yet.
    constexpr size_t MEISTE = 30'000'000;
    return _vergleiche > MEISTE;
  }

  // The cell of a table that has a word there, once all was compared.
  const Zelle* tabellenzelleBei(const PdfRechteck& ort) const {
    // Words that belong to no cell are passed over. A cell of running text, or of a table with a
    // single row, gives null.
    for (size_t i = 0; i < _worte.size(); ++i)
      if (const Zelle* z = zelleVon(int(i)); z && ort.enthaelt(_worte[i].ort.mitte()))
        return inTabelle(*z) ? z : nullptr;
    return nullptr;
  }

  // To be called once: the places that are taken stay taken, and the doubts are moved out.
  std::vector<Abweichung> pruefen() {
    reihenLegen();
    if (zuVielGleiches()) return {};
    worteZaehlen();
    reihenPruefen();
    for (const auto& [von, bis] : _tabellen) {
      // A view into `_zellen`, as are the pointers that the checks hold, so no cell may be added
      // from here on.
      const Zellen tabelle = Zellen(_zellen).subspan(von, bis - von);
      zahlenDaneben(tabelle);
      spaltenPruefen(tabelle);
      textePruefen(tabelle);
      ueberschriftenPruefen(tabelle);
      zellenPruefen(tabelle);
      unterZweiKoepfen(tabelle);
      zweiKommas(tabelle);
    }
    folgePruefen();
    // Stable, so the doubts about one row keep the order of the checks above.
    std::ranges::stable_sort(_aus, {}, &Abweichung::reihe);
    return std::move(_aus);
  }

 private:
  using Zellen = std::span<const Zelle>;
  struct Lagen {
    std::vector<Lage> alle{};
    size_t weiteste = 0;  // letters that one could follow
  };

  // Cells that are joined with those below them have their text anywhere beside these rows. Numbers hardly ever are.
  void verbundeneFinden(size_t von) {
    // Walks upwards and remembers for each column the row last seen. With texts in the rows 2 and
    // 6 of a column and 9 as the last row that has a cell, the one in 6 may reach down to 9 and
    // the one in 2 to 5. A number keeps its own row, but still ends the reach of the text above
    // it.
    std::map<size_t, size_t> naechste;  // row with a text, by column
    const size_t ende = _zellen.empty() ? 0 : _zellen.back().reihe + 1;
    for (auto z = _zellen.rbegin(); z != _zellen.rend() - long(von); ++z) {
      const auto [unten, neu] = naechste.try_emplace(z->spalte, ende);
      z->letzte = nurZiffern(z->kern) ? z->reihe : unten->second - 1;
      unten->second = z->reihe;
    }
  }
  static bool verbunden(const Zelle& z) { return z.letzte > z.reihe; }

  const Seitenwort& wort(int i) const { return _worte[size_t(i)]; }
  void melden(Zweifel art, size_t reihe, std::string worte) { _aus.push_back({art, reihe, std::move(worte)}); }

  // How unlikely it is that one cell goes on from `a` to `b`; nothing when it cannot.
  static std::optional<double> schritt(const Seitenwort& von, const Seitenwort& nach, const PdfRechteck& ganz) {
    constexpr double TIEFSTE = 4;  // line heights
    const PdfRechteck &a = von.ort, &b = nach.ort;
    // Both heights may be 0; the small minimum keeps the divisions below defined.
    const double h = std::max({a.hoehe(), b.hoehe(), 1e-3});
    if (inEinerReihe(a, b)) {
      const double weit = (nach.ganz.links - von.ganz.rechts) / h;        // dots lead to it
      // In one line the cost is the blank between the words: 3 points at a height of 10 make 0.3.
      // Overlaps of less than half a height pass as well. If the word lies further back, it is
      // measured to the left, with 1 on top.
      return weit > -0.5 ? weit : 1 + std::fabs(a.links - b.rechts) / h;  // some scripts run to the left
    }
    const double tiefer = (a.unten - b.oben) / h;
    if (tiefer < -0.5 || tiefer > TIEFSTE) return {};
    const double daneben = std::max({0.0, ganz.links - b.rechts, b.links - ganz.rechts}) / h;
    // A new line costs at least 2, more than a normal blank, and grows with the gap and with the
    // distance to the side of what the cell covers so far. A word 2 points below, at a height of
    // 10 and within that width, costs 2.4.
    return 2 + 2 * std::max(tiefer, 0.0) + daneben;
  }

  bool geht(const std::u16string& zelle, size_t ab, int i) const {
    const std::u16string& k = wort(i).kern;
    // A word longer than what is left of the cell never fits, since `compare` then sees a shorter
    // piece. `ab` must not lie beyond the end of the cell.
    return !k.empty() && zelle.compare(ab, k.size(), k) == 0;
  }

  const Lagen& lagenVon(const std::u16string& zelle) {
    // The entry is made first and filled once, so a text that occurs in a hundred cells is
    // searched a single time.
    const auto [ort, neu] = _lagen.try_emplace(zelle);
    if (neu) ort->second = lagenSuchen(zelle);
    return ort->second;
  }

  // Tries each word that can begin the cell and goes on greedily, one best next word at a time,
  // without turning back. Starts that get stuck give no place, but still tell through `weiteste`
  // how far the text could be followed.
  Lagen lagenSuchen(const std::u16string& zelle) const {
    constexpr size_t MEISTE = 400;
    Lagen aus;
    const auto anfaenge = _nachAnfang.find(zelle[0]);
    if (anfaenge == _nachAnfang.end()) return aus;
    // Holds the start for which a word was last used, and not just a yes or no, so it need not be
    // cleared for the next start.
    std::vector<int> benutzt(_worte.size(), -1);
    for (const int i : anfaenge->second) {
      if (!geht(zelle, 0, i) || aus.alle.size() == MEISTE) continue;
      Lage lage{{i}, wort(i).ort};
      benutzt[size_t(i)] = i;
      size_t ab = wort(i).kern.size();
      while (ab < zelle.size()) {
        const int letztes = lage.worte.back();
        int naechstes = -1;
        double bestes = 1e9, kosten = 0;
        // The word next in the file gets an advantage of 1, as texts mostly are written in their
        // order.
        const auto probieren = [&](int n, double vorteil) {
          if (benutzt[size_t(n)] == i || !geht(zelle, ab, n)) return;
          const auto weg = schritt(wort(letztes), wort(n), lage.ort);
          if (weg && *weg - vorteil < bestes) bestes = *weg - vorteil, kosten = *weg, naechstes = n;
        };
        if (letztes + 1 < int(_worte.size())) probieren(letztes + 1, 1);
        // The others are looked at only if the next word does not fit or its step costs more than
        // 2. A step of 0.3 leaves -0.7 here and ends the search; one of 3 leaves 2, and a word
        // that costs 1.5 would be taken instead.
        if (bestes > 1)
          if (const auto weitere = _nachAnfang.find(zelle[ab]); weitere != _nachAnfang.end())
            for (const int n : weitere->second) probieren(n, 0);
        if (naechstes < 0) break;
        benutzt[size_t(naechstes)] = i;
        lage.worte.push_back(naechstes);
        lage.kosten += kosten;
        lage.ort = lage.ort.vereint(wort(naechstes).ort);
        ab += wort(naechstes).kern.size();
      }
      aus.weiteste = std::max(aus.weiteste, ab);
      if (ab == zelle.size()) aus.alle.push_back(std::move(lage));
    }
    ohneUnwahrscheinliche(aus.alle);
    return aus;
  }

  // "Line 2" does not begin in the line above it.
  static void ohneUnwahrscheinliche(std::vector<Lage>& lagen) {
    constexpr double VIEL = 1;
    // The cheapest place that each word takes part in, gathered before anything is erased. Places
    // that cost 0.3 and 2.4 and share a word leave only the first, as 0.3 + 1 is less than 2.4.
    std::unordered_map<int, double> beste;  // of each word
    for (const Lage& l : lagen)
      for (const int w : l.worte) {
        const auto [ort, neu] = beste.try_emplace(w, l.kosten);
        ort->second = std::min(ort->second, l.kosten);
      }
    std::erase_if(lagen, [&](const Lage& l) {
      return std::ranges::any_of(l.worte, [&](int w) { return beste[w] + VIEL < l.kosten; });
    });
  }

  static double abstand(const PdfRechteck& a, const PdfRechteck& b) {  // from line to line
    // Only the height counts: 0 as soon as both overlap there, however far apart they stand from
    // left to right.
    return std::max(0.0, std::max(a.unten, b.unten) - std::min(a.oben, b.oben));
  }

  bool frei(const Lage& l) const {
    return std::ranges::all_of(l.worte, [&](int i) { return _zelleVon[size_t(i)] < 0; });
  }

  // Where each row stands: what occurs seldom is found first, and equal rows follow one another.
  void reihenLegen() {
    // Cells with no place at all are left out here and turn up again in `worteZaehlen`. A new
    // group starts where the row changes, which needs `_zellen` to be ordered by row.
    std::vector<std::vector<Zelle*>> reihen;
    for (Zelle& z : _zellen) {
      if (z.lagen->empty()) continue;
      if (reihen.empty() || reihen.back().front()->reihe != z.reihe) reihen.emplace_back();
      reihen.back().push_back(&z);
    }
    const auto anker = [](const std::vector<Zelle*>& reihe) {
      // The cell that tells most about its row: one that is not joined, and among those the one
      // with the fewest places. Rows whose anchor has a single place are laid first and then guide
      // the ambiguous ones; among equals the row with more cells leads.
      return *std::ranges::min_element(reihe, {},
                                       [](const Zelle* z) { return std::pair(verbunden(*z), z->lagen->size()); });
    };
    std::ranges::stable_sort(reihen, {},
                             [&](const auto& r) { return std::pair(anker(r)->lagen->size(), -long(r.size())); });
    std::map<size_t, Reihenlage> gelegte;
    for (const std::vector<Zelle*>& reihe : reihen) {
      if (zuVielGleiches()) return;
      // The row itself is not in `gelegte` yet, so this is the nearest one below it that has been
      // laid, and the entry before it the nearest above.
      const auto danach = gelegte.lower_bound(reihe[0]->reihe);
      const Reihenlage* davor = danach == gelegte.begin() ? nullptr : &std::prev(danach)->second;
      const auto anfang = [&](const Lage& l) {
        // With no row above, the height 1e5 lies far over the page, so the topmost place is the
        // cheapest.
        return _text ? abstandImText(davor, l, danach == gelegte.end() ? nullptr : &danach->second)
                     : unterReihe(davor ? davor->hoehe : 1e5, l);
      };
      std::vector<Zelle*> seltenste = reihe;
      std::ranges::stable_sort(seltenste, {}, [](const Zelle* z) { return z->lagen->size(); });
      seltenste.resize(std::min<size_t>(seltenste.size(), 3));  // one of them may be joined with other rows
      Reihenlage beste;
      for (const Zelle* z : seltenste)
        for (const Lage& l : *z->lagen)
          if (frei(l)) beste = std::min(beste, reiheBei(reihe, *z, l, anfang(l), beste.kosten));
      if (beste.lagen.empty()) continue;
      // Asks for `frei` again, because a cell before the starting one may have chosen words of its
      // place: `naechste` knows only the cells before it. The first in the row gets the words, the
      // other stays without a place.
      for (size_t i = 0; i < reihe.size(); ++i)
        if (beste.lagen[i] && frei(*beste.lagen[i])) {
          reihe[i]->lage = *beste.lagen[i];
          for (const int w : reihe[i]->lage->worte) _zelleVon[size_t(w)] = int(reihe[i] - _zellen.data());
        }
      gelegte[reihe[0]->reihe] = std::move(beste);
    }
  }

  struct Reihenlage {
    double kosten = 1e18, hoehe = 0;
    std::vector<const Lage*> lagen{};
    bool operator<(const Reihenlage& a) const { return kosten < a.kosten; }
  };

  static double unterReihe(double oben, const Lage& l) {
    const double y = l.ort.mitte().y;
    // 0.001 for each point of distance, and 100 if it stands above the row before. Below a row at
    // 700, a place at 688 costs 0.012 and one at 712 costs 100.012. That is still less than the
    // 300 for a cell torn far from its row, so the order gives way before the row does.
    return std::fabs(oben - y) * 1e-3 + (y <= oben ? 0 : 100);
  }

  // What is said several times follows the same text as there.
  static double abstandImText(const Reihenlage* davor, const Lage& l, const Reihenlage* danach) {
    // Counted in words of the file, and 0 for the one that follows directly: after word 41, word
    // 42 costs nothing and word 142 costs 0.1. The limit of 10,000 words keeps the cost at 10 at
    // most.
    const auto weit = [](int a, int b) { return std::min(std::abs(b - a - 1), 10'000) * 1e-3; };
    const auto wort = [](const Reihenlage& r, bool letztes) {
      const Lage* lage = letztes ? r.lagen.back() : r.lagen.front();
      // A neighbour whose cell at this end found no place counts as the first word of the page.
      return !lage ? 0 : letztes ? lage->worte.back() : lage->worte.front();
    };
    return (davor ? weit(wort(*davor, true), l.worte.front()) : 0) +
           (danach ? weit(l.worte.back(), wort(*danach, false)) : 0);
  }

  // All cells of a row where one of them stands at `l`. Each that stands elsewhere counts the
  // same, however far away it is.
  Reihenlage reiheBei(const std::vector<Zelle*>& reihe, const Zelle& erste, const Lage& l, double kosten,
                      double hoechstens) {
    constexpr double FERN = 3;  // points
    Reihenlage aus{kosten, l.ort.mitte().y};
    for (const Zelle* z : reihe) {
      if (z == &erste) {
        aus.lagen.push_back(&l);
        continue;
      }
      _vergleiche += z->lagen->size();
      const auto [lage, weit] = naechste(*z, l, aus.lagen);
      aus.lagen.push_back(lage);
      // The distance ends at 3 points, so a cell costs at most 300, and one that may be joined
      // with others at most 3: it hardly decides where the row stands.
      aus.kosten += (verbunden(*z) ? 1 : 100) * std::min(weit, FERN);
      if (aus.kosten >= hoechstens) return {};
    }
    return aus;
  }

  // The free one that stands beside `l`, or else the nearest, with its distance.
  std::pair<const Lage*, double> naechste(const Zelle& z, const Lage& l,
                                          const std::vector<const Lage*>& vergeben) const {
    const Lage* aus = nullptr;
    double wenigste = 1e9;
    for (const Lage& a : *z.lagen) {
      // Cells that overlap in height all have the distance 0; the difference of their middles then
      // picks the nearest without outweighing a real gap.
      const double weit = abstand(a.ort, l.ort) + 1e-3 * std::fabs(a.ort.mitte().y - l.ort.mitte().y);
      if (weit >= wenigste || !frei(a)) continue;
      // Two cells of one row must not share a word, though `_zelleVon` does not know the row yet
      // that is being tried.
      const bool schon = std::ranges::any_of(vergeben, [&](const Lage* v) {
        return v && std::ranges::any_of(a.worte, [&](int w) { return std::ranges::count(v->worte, w) > 0; });
      });
      if (schon) continue;
      wenigste = weit;
      aus = &a;
    }
    // The caller cuts 1000 down to its limit, so a cell that is nowhere costs as much as one far
    // away.
    return {aus, aus ? wenigste : 1000};
  }

  const Zelle* zelleVon(int i) const {
    const int z = _zelleVon[size_t(i)];
    return z < 0 ? nullptr : &_zellen[size_t(z)];
  }

  // Each word once. What was found in no other way may stand there in other pieces.
  void worteZaehlen() {
    // What is left of each cell without a place. Words found in it are cut out below, and what
    // then remains is on no word of the page.
    std::vector<std::pair<std::u16string, const Zelle*>> offen;
    for (const Zelle& z : _zellen)
      if (!z.lage) offen.emplace_back(z.kern, &z);
    std::vector<int> fehlende;
    for (int i = 0; i < int(_worte.size()); ++i)
      if (_zelleVon[size_t(i)] < 0 && !wort(i).kern.empty()) fehlende.push_back(i);
    // Longest first: if "1" were cut out of "2014" before, "204" would be left and the word "2014"
    // no longer found in it.
    std::ranges::stable_sort(fehlende, std::greater(), [&](int i) { return wort(i).kern.size(); });
    std::u16string worte, zellen;  // letters that stand there in other pieces: "81|6 160,76" may touch
    for (const int i : fehlende) worte += wort(i).kern;
    for (const auto& [k, _] : offen) zellen += k;
    std::ranges::sort(worte);
    std::ranges::sort(zellen);
    // Sorted, the two are equal when they have the same letters the same number of times, in
    // whatever order. Then nothing is reported.
    if (worte == zellen) return;
    for (const int i : fehlende) {
      const std::u16string& k = wort(i).kern;
      const auto da = std::ranges::find_if(offen, [&](const auto& o) { return o.first.find(k) != o.first.npos; });
      if (da != offen.end()) {
        da->first.erase(da->first.find(k), k.size());
        continue;
      }
      if (k == u"x" || k == u"X") continue;  // it has ticked a box
      melden(Zweifel::fehlt, reiheBei(i), wort(i).text);
    }
    for (const auto& [rest, z] : offen)
      if (!rest.empty()) melden(Zweifel::zuViel, z->reihe, zuUtf8(rest) + " in " + z->text);
  }

  // A missing word has no row of its own, so it goes to that of the placed cell whose middle is
  // nearest in height, or to row 0 if no cell has a place.
  size_t reiheBei(int i) const {
    const Zelle* aus = nullptr;
    double naechste = 1e9;
    for (const Zelle& z : _zellen)
      if (const double weit = z.lage ? std::fabs(z.lage->ort.mitte().y - wort(i).ort.mitte().y) : 1e9; weit < naechste)
        naechste = weit, aus = &z;
    return aus ? aus->reihe : 0;
  }

  // What stands beside it belongs to another row, into which it fits.
  const Seitenwort* zeuge(const Zelle& z) const {
    // The cell must have a place. Words that are turned are no witnesses, and neither are those of
    // its own row.
    for (int i = 0; i < int(_worte.size()); ++i) {
      const Zelle* andere = zelleVon(i);
      if (!andere || andere->reihe == z.reihe || wort(i).quer) continue;
      const bool daneben =
          std::ranges::any_of(z.lage->worte, [&](int w) { return inEinerReihe(wort(w).ort, wort(i).ort); });
      if (daneben && passtZu(z, andere->reihe)) return &wort(i);
    }
    return nullptr;
  }

  static constexpr double LUFT = 0.15;  // line heights between cells that stand side by side

  bool nebeneinander(const Zelle& a, const Zelle& b) const {
    const double h = std::min(wort(a.lage->worte[0]).ort.hoehe(), wort(b.lage->worte[0]).ort.hoehe());
    // Measured by the lower of the two first words: at a height of 10, up to 1.5 points between
    // the two areas still count as side by side.
    return abstand(a.lage->ort, b.lage->ort) <= LUFT * h;
  }

  bool passtZu(const Zelle& z, size_t reihe) const {
    // A vote of the upright, unjoined cells of that row: 1 for each that stands beside `z`, -1 for
    // each that does not. A tie fits, and so does a row in which nobody votes.
    long passende = 0;
    for (const Zelle& a : std::ranges::equal_range(_zellen, reihe, {}, &Zelle::reihe))
      if (a.lage && !quer(a) && !verbunden(a)) passende += nebeneinander(a, z) ? 1 : -1;
    return passende >= 0;
  }

  bool quer(const Zelle& z) const {
    return std::ranges::any_of(z.lage->worte, [&](int i) { return wort(i).quer; });
  }

  // Whether a cell that may be joined stands beside one of the rows below its own.
  bool reichtBis(const Zelle& z) const {
    if (!verbunden(z)) return false;
    // The lowest edge of the rows that the cell may span. If its top is above that, it stands
    // beside one of them and not below them all.
    double unten = 1e9;
    for (const Zelle& a : _zellen)
      if (a.lage && a.reihe >= z.reihe && a.reihe <= z.letzte && &a != &z) unten = std::min(unten, a.lage->ort.unten);
    return z.lage->ort.oben > unten;
  }

  // All cells of a row stand side by side.
  void reihenPruefen() {
    for (size_t von = 0, bis = 0; von < _zellen.size(); von = bis) {
      while (bis < _zellen.size() && _zellen[bis].reihe == _zellen[von].reihe) ++bis;
      for (size_t a = von; a < bis; ++a)
        for (size_t b = a + 1; b < bis; ++b) {
          const Zelle &links = _zellen[a], &rechts = _zellen[b];
          if (!links.lage || !rechts.lage || quer(links) || quer(rechts) || nebeneinander(links, rechts)) continue;
          // The lower of the two is the one that may be joined with the rows below.
          if (reichtBis(links.lage->ort.unten > rechts.lage->ort.unten ? rechts : links)) continue;
          const Seitenwort* z = zeuge(rechts);
          if (!z) z = zeuge(links);
          // Standing apart is no doubt by itself, as cells can be set at different heights. It
          // takes a word of another row beside one of them.
          if (!z) continue;
          melden(Zweifel::reihe, links.reihe, links.text + " | " + rechts.text + " beside " + z->text);
          // Ends both loops, so a row is reported once.
          a = b = bis;
        }
    }
  }

  // The row above names it, as in the boxes of a form.
  bool unterBeschriftung(const Zelle& z) const {
    constexpr double NAH = 2;  // line heights
    return z.reihe > 0 &&
           std::ranges::any_of(std::ranges::equal_range(_zellen, z.reihe - 1, {}, &Zelle::reihe), [&](const Zelle& a) {
             return a.lage && !nurZiffern(a.kern) && a.spalte == z.spalte &&
                    abstand(a.lage->ort, z.lage->ort) < NAH * z.lage->ort.hoehe();
           });
  }

  // A number alone in its row, though something stands beside it.
  void zahlenDaneben(Zellen tabelle) {
    std::map<size_t, bool> nurZahlen;
    // Starts with true and falls to false with the first cell that is no number. Cells without a
    // place count here too.
    for (const Zelle& z : tabelle) nurZahlen.try_emplace(z.reihe, true).first->second &= nurZiffern(z.kern);
    for (const Zelle& z : tabelle) {
      if (!z.lage || !nurZahlen[z.reihe] || quer(z) || unterBeschriftung(z)) continue;
      if (const Seitenwort* w = zeuge(z)) melden(Zweifel::reihe, z.reihe, z.text + " alone, beside " + w->text);
    }
  }

  bool hat(size_t reihe, size_t spalte) const {
    return std::ranges::any_of(std::ranges::equal_range(_zellen, reihe, {}, &Zelle::reihe),
                               [&](const Zelle& z) { return z.spalte == spalte; });
  }

  // Whether this number may belong into another column of its row: others stand there, and nothing reaches over it.
  bool fehltIn(Zellen tabelle, const Zelle& z, size_t spalte) const {
    const auto zahlen = std::ranges::count_if(
        tabelle, [&](const Zelle& a) { return a.spalte == spalte && a.lage && nurZiffern(a.kern); });
    const auto darueber = [&](const Zelle& a) {
      return a.lage && &a != &z && a.lage->ort.links < z.lage->ort.rechts && z.lage->ort.links < a.lage->ort.rechts;
    };
    return zahlen > 1 && !hat(z.reihe, spalte) &&
           std::ranges::none_of(std::ranges::equal_range(tabelle, z.reihe, {}, &Zelle::reihe), darueber);
  }

  // Numbers with one right edge are in one column.
  void spaltenPruefen(Zellen tabelle) {
    constexpr double BUENDIG = 0.7, TIEFSTE = 3.5;  // points, line heights
    std::vector<const Zelle*> zahlen;
    for (const Zelle& z : tabelle)
      if (z.lage && nurZiffern(z.kern) && !quer(z)) zahlen.push_back(&z);
    // From top to bottom, so the inner loop can stop at the first number that is too far down.
    std::ranges::sort(zahlen, std::greater(), [](const Zelle* z) { return z->lage->ort.oben; });
    for (size_t i = 0; i < zahlen.size(); ++i) {
      const PdfRechteck& oben = zahlen[i]->lage->ort;
      const Zelle* darunter = nullptr;
      for (size_t k = i + 1; k < zahlen.size() && !darunter; ++k) {
        const PdfRechteck& unten = zahlen[k]->lage->ort;
        if (oben.mitte().y - unten.mitte().y > TIEFSTE * oben.hoehe()) break;
        if (unten.oben < oben.unten && std::fabs(unten.rechts - oben.rechts) < BUENDIG) darunter = zahlen[k];
      }
      if (!darunter || darunter->spalte == zahlen[i]->spalte || darunter->reihe == zahlen[i]->reihe) continue;
      // Two columns alone prove nothing: one of the numbers must also be able to move, with its
      // cell in the other's column empty. An "85" that ends at 300.4 in column 3, just below a
      // "120" that ends at 300.0 in column 2, is reported if either could.
      if (fehltIn(tabelle, *zahlen[i], darunter->spalte) || fehltIn(tabelle, *darunter, zahlen[i]->spalte))
        melden(Zweifel::spalte, darunter->reihe, zahlen[i]->text + " above " + darunter->text);
    }
  }

  // A number that ends its column's cell above and the one below is no part of a text.
  void textePruefen(Zellen tabelle) {
    constexpr double BUENDIG = 0.7, TIEFSTE = 3.5;  // points, line heights
    for (const Zelle& z : tabelle) {
      if (!z.lage || nurZiffern(z.kern) || !istZiffer(z.kern.back()) || quer(z)) continue;
      // Only the last word matters: in "Total 450" the 450 may be flush with the numbers above and
      // below it in the next column.
      const PdfRechteck& hier = wort(z.lage->worte.back()).ort;
      const Zelle *oben = nullptr, *unten = nullptr;
      for (const Zelle& a : tabelle) {
        if (!a.lage || !nurZiffern(a.kern) || std::fabs(a.lage->ort.rechts - hier.rechts) > BUENDIG) continue;
        const double hoeher = a.lage->ort.mitte().y - hier.mitte().y;
        // Less than half a height away is the same line and neither above nor below.
        if (std::fabs(hoeher) < hier.hoehe() / 2 || std::fabs(hoeher) > TIEFSTE * hier.hoehe()) continue;
        (hoeher > 0 ? oben : unten) = &a;
      }
      if (oben && unten && oben->spalte == unten->spalte && oben->spalte != z.spalte)
        melden(Zweifel::spalte, z.reihe, z.text + " below " + oben->text);
    }
  }

  // Rows of one table, one after another.
  std::vector<std::vector<const Zelle*>> tabellenreihen(Zellen tabelle, size_t& von) const {
    constexpr double WEITESTE = 4;  // line heights
    std::vector<std::vector<const Zelle*>> aus;
    while (von < tabelle.size()) {
      std::vector<const Zelle*> reihe;
      size_t bis = von;
      for (; bis < tabelle.size() && tabelle[bis].reihe == tabelle[von].reihe; ++bis)
        if (tabelle[bis].lage && !quer(tabelle[bis])) reihe.push_back(&tabelle[bis]);
      const bool weiter =
          reihe.size() > 1 && (aus.empty() || abstand(aus.back()[0]->lage->ort, reihe[0]->lage->ort) <
                                                  WEITESTE * wort(reihe[0]->lage->worte[0]).ort.hoehe());
      // Leaves before `von` moves, so the row that ends this table is looked at again as a
      // possible start of the next.
      if (!weiter && !aus.empty()) break;
      von = bis;
      if (weiter) aus.push_back(std::move(reihe));
    }
    return aus;
  }

  // What stands right above the numbers of one column only is not in another one, nor is a number below them.
  void ueberschriftenPruefen(Zellen tabelle) {
    for (size_t von = 0; von < tabelle.size();) {
      const auto reihen = tabellenreihen(tabelle, von);
      for (size_t r = 0; r < reihen.size(); ++r)
        for (const Zelle* z : reihen[r])
          if (const auto spalte = fremdeSpalte(reihen, r, *z); spalte && !hat(z->reihe, *spalte))
            melden(Zweifel::ueberschrift, z->reihe, z->text);
      // Both checks below take the first row as headings, and there is none.
      if (reihen.empty()) continue;
      verschobeneKoepfe(reihen);
      verbundeneKoepfe(reihen);
    }
  }

  // Headings that all moved to the right leave none of their columns empty but the first one. Then one of them stands
  // above the cells of another, which has none below it.
  void verschobeneKoepfe(const std::vector<std::vector<const Zelle*>>& reihen) {
    constexpr size_t GENUG = 3;  // rows
    const std::vector<const Zelle*>& koepfe = reihen.front();
    if (hat(koepfe[0]->reihe, 0) || std::ranges::any_of(koepfe, [](const Zelle* z) { return nurZiffern(z->kern); }))
      return;
    // Below means that both overlap from left to right, whatever their columns are. The comparison
    // of the two is the whole check.
    std::map<const Zelle*, std::map<size_t, size_t>> darunter;  // how many cells, by column
    for (const Zelle* k : koepfe)
      for (size_t r = 1; r < reihen.size(); ++r)
        for (const Zelle* z : reihen[r])
          if (z->lage->ort.links < k->lage->ort.rechts && k->lage->ort.links < z->lage->ort.rechts)
            ++darunter[k][z->spalte];
    for (const Zelle* k : koepfe) {
      const auto& hier = darunter[k];
      if (hier.size() != 1 || hier.begin()->first == k->spalte || hier.begin()->second < GENUG) continue;
      const auto dort = std::ranges::find(koepfe, hier.begin()->first, &Zelle::spalte);
      // With a heading A in column 1 above cells of column 0, and B in column 2 above at least
      // three cells of column 1, B is reported: A holds column 1 but has none of its cells below.
      if (dort != koepfe.end() && !darunter[*dort].contains((*dort)->spalte))
        melden(Zweifel::ueberschrift, k->reihe, k->text);
    }
  }

  // Headings that no blank parts, each above a column of its own, are several.
  void verbundeneKoepfe(const std::vector<std::vector<const Zelle*>>& reihen) {
    for (const Zelle* k : reihen.front()) {
      if (nurZiffern(k->kern)) continue;
      const auto darunter = [&](const Seitenwort& w) -> std::optional<size_t> {
        std::set<size_t> aus;
        for (size_t r = 1; r < reihen.size(); ++r)
          for (const Zelle* z : reihen[r])
            if (z->lage->ort.links < w.ort.rechts && w.ort.links < z->lage->ort.rechts) aus.insert(z->spalte);
        // A word above several columns, or above none, says nothing about where it belongs.
        return aus.size() == 1 ? std::optional(*aus.begin()) : std::nullopt;
      };
      for (size_t i = 1; i < k->lage->worte.size(); ++i) {
        const Seitenwort &a = wort(k->lage->worte[i - 1]), &b = wort(k->lage->worte[i]);
        // Only pairs that stand in one line without a blank in the file count. Words of a heading
        // that breaks into two lines are left alone.
        if (!b.ohneLeerzeichen || !inEinerReihe(a.ort, b.ort)) continue;
        const auto links = darunter(a), rechts = darunter(b);
        if (!links || !rechts || links == rechts) continue;
        melden(Zweifel::zelle, k->reihe, k->text);
        break;
      }
    }
  }

  // The only column whose texts stand above or below this one, when it is in another.
  static std::optional<size_t> fremdeSpalte(const std::vector<std::vector<const Zelle*>>& reihen, size_t r,
                                            const Zelle& z) {
    constexpr size_t NAH = 12, GENUG = 2;  // rows
    const bool zahl = nurZiffern(z.kern);
    std::optional<size_t> aus;
    size_t zahlen = 0, darueber = 0;
    // Up to 12 rows above and 11 below; the subtraction of the smaller one keeps the unsigned
    // index from running below 0.
    for (size_t a = r - std::min(r, NAH); a < std::min(reihen.size(), r + NAH); ++a)
      for (const Zelle* andere : reihen[a]) {
        const PdfRechteck &hier = z.lage->ort, &dort = andere->lage->ort;
        if (a == r || dort.links >= hier.rechts || hier.links >= dort.rechts) continue;
        // One cell in its own column, or cells in two different ones, and there is no other column
        // that it must belong to.
        if (andere->spalte == z.spalte || andere->spalte != aus.value_or(andere->spalte)) return {};
        aus = andere->spalte;
        zahlen += nurZiffern(andere->kern);
        darueber += a < r;
        if (!zahl && (a < r || zahlen == 0)) return {};  // headings stand right above their numbers
      }
    // Two numbers are needed. If `z` is a number itself, at least one cell must stand above it,
    // because otherwise it would be the top of that column.
    return zahlen >= GENUG && (!zahl || darueber > 0) ? aus : std::nullopt;
  }

  // Columns may touch, so that "326" and "329" read as one number: in other rows two stand in its place.
  bool reichtUeberZwei(Zellen tabelle, const Zelle& z) const {
    constexpr double BUENDIG = 0.7, TIEFSTE = 12;  // points, line heights
    const PdfRechteck& hier = z.lage->ort;
    size_t reihen = 0;
    // The cell just before, if it is an upright number with a place. Anything else resets it, so
    // only neighbours count as a pair.
    const Zelle* davor = nullptr;
    for (const Zelle& a : tabelle) {
      if (!a.lage || !nurZiffern(a.kern) || quer(a)) {
        davor = nullptr;
        continue;
      }
      const PdfRechteck& dort = a.lage->ort;
      // One for each row where a pair fills the place of `z`. For a "326329" from 200 to 236 in
      // column 2, a row with 326 from 200 to 217 and 329 from 219 to 236 in the columns 2 and 3
      // counts if `z` has nothing in column 3. Two such rows suffice.
      reihen += davor && davor->reihe == a.reihe && a.reihe != z.reihe &&
                std::fabs(dort.mitte().y - hier.mitte().y) < TIEFSTE * hier.hoehe() &&
                std::fabs(dort.rechts - hier.rechts) < BUENDIG && davor->lage->ort.links > hier.links - BUENDIG &&
                davor->lage->ort.rechts < dort.links && (a.spalte == z.spalte || davor->spalte == z.spalte) &&
                !hat(z.reihe, a.spalte == z.spalte ? davor->spalte : a.spalte);
      davor = &a;
    }
    return reihen > 1;
  }

  // Where all rows touch, only their headings may tell: two stand above each of these numbers, and one has none.
  void unterZweiKoepfen(Zellen tabelle) {
    constexpr size_t GENUG = 3;     // rows
    constexpr double TIEFSTE = 12;  // line heights
    // Numbers by the two neighbouring headings above them. As `tabelle` goes row by row, the last
    // number of each list is also the lowest, which `leer` relies on.
    std::map<std::pair<const Zelle*, const Zelle*>, std::vector<const Zelle*>> darunter;
    for (const Zelle& z : tabelle) {
      if (!z.lage || !nurZiffern(z.kern) || quer(z)) continue;
      const PdfRechteck& hier = z.lage->ort;
      const Zelle* davor = nullptr;
      for (const Zelle& k : tabelle) {
        if (k.reihe >= z.reihe) break;
        if (!k.lage || nurZiffern(k.kern) || quer(k)) continue;
        const PdfRechteck& kopf = k.lage->ort;
        const double breite = std::min(hier.rechts, kopf.rechts) - std::max(hier.links, kopf.links);
        // At least half of the heading must lie above the number. Where they do not overlap,
        // `breite` is negative and the heading drops out as well.
        if (2 * breite < kopf.breite() || kopf.unten - hier.oben > TIEFSTE * hier.hoehe()) continue;
        if (davor && davor->reihe == k.reihe && (z.spalte == k.spalte || z.spalte == davor->spalte))
          darunter[{davor, &k}].push_back(&z);
        davor = &k;
      }
    }
    for (const auto& [koepfe, zahlen] : darunter) {
      const auto leer = [&](const Zelle* kopf) {
        return std::ranges::none_of(tabelle, [&](const Zelle& a) {
          return a.spalte == kopf->spalte && a.reihe > kopf->reihe && a.reihe <= zahlen.back()->reihe &&
                 nurZiffern(a.kern);  // a remark may have been typed there
        });
      };
      if (zahlen.size() >= GENUG && (leer(koepfe.first) || leer(koepfe.second)))
        for (const Zelle* z : zahlen) melden(Zweifel::zelle, z->reihe, z->text);
    }
  }

  // "32,632,9" is two values. Lists of numbers have not two commas each, row by row.
  void zweiKommas(Zellen tabelle) {
    constexpr size_t GENUG = 3;  // rows
    // Three shapes of two values run together: commas alone, as in "32,632,9"; points for decimals
    // with commas for thousands; and the reverse, as in "1.234,5678,90", which is 1.234,56 and
    // 78,90.
    static const Muster zwei(
        "^-?\\d+(?:,\\d{1,4},\\d+|(?:,\\d{3})*\\.\\d{2,5}(?:,\\d{3})*\\.\\d+|(?:\\.\\d{3})+,\\d{2,5}(?:\\.\\d{3})*,\\d+"
        ")$");
    std::map<size_t, std::vector<const Zelle*>> spalten;
    std::map<size_t, size_t> andere;
    for (const Zelle& z : tabelle) {
      if (!z.lage || !nurZiffern(z.kern)) continue;
      if (z.text.find(',') != std::string::npos && !zwei.teile(z.text).empty() && !betragLesen(z.text))
        spalten[z.spalte].push_back(&z);
      else
        ++andere[z.spalte];
    }
    for (const auto& [spalte, zellen] : spalten)
      if (zellen.size() >= GENUG && zellen.size() > andere[spalte])
        for (const Zelle* z : zellen) melden(Zweifel::zelle, z->reihe, z->text);
  }

  // Words that no blank parts, or numbers, each flush with those of another column that is empty here.
  std::map<size_t, std::string> mehrereZellen(Zellen tabelle, const Zelle& z) const {
    constexpr double BUENDIG = 0.7, TIEFSTE = 12;  // points, line heights
    constexpr long GENUG = 3;                      // rows
    struct Teil {
      PdfRechteck ort{};
      std::string text{};
    };
    // In a cell of numbers each word is a part. In a text, words with a blank between them stay
    // together and a new part starts where the file has none. Parts on different lines are not
    // split.
    std::vector<Teil> teile;
    const bool zahlen = nurZiffern(z.kern);
    for (const int i : z.lage->worte) {
      const Seitenwort& w = wort(i);
      if (!teile.empty() && !inEinerReihe(teile[0].ort, w.ort)) return {};
      if (teile.empty() || zahlen || w.ohneLeerzeichen)
        teile.push_back({w.ort, w.text});
      else
        teile.back() = {teile.back().ort.vereint(w.ort), teile.back().text + " " + w.text};
    }
    std::map<size_t, std::string> aus;
    if (teile.size() < 2) return aus;
    for (const Teil& t : teile) {
      // Counts, for each column, the cells of other rows that are flush with this part to the left
      // or right, are numbers or texts as it is, and lie within 12 heights.
      std::map<size_t, long> reihen;  // by column
      const bool zahl = nurZiffern(wortkern(zuUtf16(t.text)));
      for (const Zelle& a : tabelle) {
        if (!a.lage || a.reihe == z.reihe || quer(a) || nurZiffern(a.kern) != zahl) continue;
        const PdfRechteck& dort = a.lage->ort;
        reihen[a.spalte] +=
            std::fabs(dort.mitte().y - t.ort.mitte().y) < TIEFSTE * t.ort.hoehe() &&
            (std::fabs(dort.rechts - t.ort.rechts) < BUENDIG || std::fabs(dort.links - t.ort.links) < BUENDIG);
      }
      const auto meiste = std::ranges::max_element(reihen, {}, [](const auto& r) { return r.second; });
      // All parts or nothing: each needs three such cells, the columns must rise from part to
      // part, and except for its own the column must be empty in this row. "12 340" in column 1
      // thus becomes 12 in column 1 and 340 in column 2.
      if (meiste == reihen.end() || meiste->second < GENUG || (!aus.empty() && meiste->first <= aus.rbegin()->first) ||
          (meiste->first != z.spalte && hat(z.reihe, meiste->first)))
        return {};
      aus[meiste->first] = t.text;
    }
    return aus;
  }

  // Two amounts that stand apart are no value, unless one was struck out for the other.
  void zellenPruefen(Zellen tabelle) {
    constexpr double LUECKE = 1.2;  // line heights
    for (const Zelle& z : tabelle) {
      if (!z.lage || ohneStreichungen(z.text) != z.text) continue;
      if (auto teile = quer(z) ? std::map<size_t, std::string>() : mehrereZellen(tabelle, z); !teile.empty()) {
        melden(Zweifel::zelle, z.reihe, z.text);
        // Goes to the doubt reported just above; `zellenVerteilen` uses it to split the cell.
        _aus.back().verteilt = std::move(teile);
        continue;
      }
      if (!nurZiffern(z.kern)) continue;
      if (!quer(z) && reichtUeberZwei(tabelle, z)) melden(Zweifel::zelle, z.reihe, z.text);
      for (size_t i = 1; i < z.lage->worte.size(); ++i) {
        const Seitenwort &a = wort(z.lage->worte[i - 1]), &b = wort(z.lage->worte[i]);
        const bool weit = !inEinerReihe(a.ort, b.ort) || b.ort.links - a.ort.rechts > LUECKE * b.ort.hoehe();
        if ((weit && a.istBetrag() && b.istBetrag()) || (b.ohneLeerzeichen && a.hatKomma() && b.hatKomma()))
          melden(Zweifel::zelle, z.reihe, z.text);
      }
    }
  }

  bool inTabelle(const Zelle& z) const {  // of several rows
    // The index comes from the address, so `z` must be an element of `_zellen` and no copy. The
    // range is tested first, since a table without cells has no last one to ask.
    return std::ranges::any_of(_tabellen, [&, i = size_t(&z - _zellen.data())](const auto& t) {
      return t.first <= i && i < t.second && _zellen[t.first].reihe < _zellen[t.second - 1].reihe;
    });
  }

  // A text has no right order but that of its lines.
  void folgePruefen() {
    if (!_text) return;
    std::vector<Wortstelle> stellen(_worte.size());
    int nummer = 0;
    for (const Zelle& z : _zellen) {
      const bool tabelle = inTabelle(z);
      // A number is skipped for each cell, so words of one cell follow by 1 and those of two cells
      // never do: two cells of two words each get 2, 3 and 5, 6.
      ++nummer;
      if (z.lage)
        for (const int w : z.lage->worte) stellen[size_t(w)] = {++nummer, tabelle, z.reihe};
    }
    std::u16string text;
    for (const Zelle& z : _zellen) text += z.kern;
    for (const auto& [a, b] : verstellteWorte(_worte, stellen, text))
      melden(Zweifel::folge, stellen[size_t(a)].reihe, wort(a).text + " " + wort(b).text);
  }

  size_t _vergleiche = 0;
  // Words are known by their index here, in `_lagen` and in `_zelleVon`, so the list stays as it
  // was read.
  const std::vector<Seitenwort> _worte;
  const bool _text;  // and no sheet
  std::unordered_map<char16_t, std::vector<int>> _nachAnfang{};
  // Ordered by row, as both `dazu` only append; `equal_range` and the loops over one row depend on
  // it.
  std::vector<Zelle> _zellen{};
  std::vector<std::pair<size_t, size_t>> _tabellen{};  // from which cell to which
  size_t _reihen = 0;
  std::map<std::u16string, Lagen> _lagen{};  // of all cells that say this
  std::vector<int> _zelleVon{};              // by word; -1: not found
  std::vector<Abweichung> _aus{};
};

struct Stueck {  // words without white between them
  PdfRechteck ort{};
  std::string text{};
};

// Lines from top to bottom, and in each the pieces from left to right. No line is empty, so
// callers may take its first piece unasked.
std::vector<std::vector<Stueck>> gedruckteZeilen(const PdfPageRawText& seite) {
  constexpr double LUECKE = 1, ENG = 0.4;  // line heights; where the file has no blank
  std::vector<Seitenwort> worte = seitenworte(seite);
  std::ranges::stable_sort(worte, std::greater(), [](const Seitenwort& w) { return w.ort.mitte().y; });
  std::vector<std::vector<Stueck>> aus;
  for (size_t von = 0, bis = 0; von < worte.size(); von = bis) {
    size_t hoechstes = von;  // signs are lower than words
    for (bis = von; bis < worte.size() && inEinerReihe(worte[hoechstes].ort, worte[bis].ort); ++bis)
      if (worte[bis].ort.hoehe() > worte[hoechstes].ort.hoehe()) hoechstes = bis;
    // Gets on by at least one word, even where a word does not count as being in a line with
    // itself.
    bis = std::max(bis, von + 1);
    const double hoehe = worte[hoechstes].ort.hoehe();
    std::stable_sort(worte.begin() + long(von), worte.begin() + long(bis),
                     [](const Seitenwort& a, const Seitenwort& b) { return a.ort.links < b.ort.links; });
    std::vector<Stueck>& zeile = aus.emplace_back();
    for (size_t i = von; i < bis; ++i) {
      const PdfRechteck& ort = worte[i].ort;
      const double weit = zeile.empty() ? 0 : ort.links - zeile.back().ort.rechts;
      // At a height of 10, a gap of 8 points joins two words if the file has a blank there and
      // parts them if it has none.
      if (zeile.empty() || weit > (worte[i].ohneLeerzeichen ? ENG : LUECKE) * hoehe) {
        zeile.push_back({ort, worte[i].text});
        continue;
      }
      zeile.back().ort = zeile.back().ort.vereint(ort);
      zeile.back().text += " " + worte[i].text;
    }
  }
  return aus;
}

struct Spalte {
  double links = 0, rechts = 0;
  // Lines that have a piece in this column, to tell whether two pieces ever stand side by side.
  std::set<size_t> zeilen{};
};

// Narrow texts first: wide ones, as titles are, reach over several columns. Two that never stand side by side are one.
std::vector<Spalte> spaltenVon(std::span<const std::vector<Stueck>> zeilen) {
  std::vector<Spalte> stuecke, aus;
  for (size_t r = 0; r < zeilen.size(); ++r)
    for (const Stueck& s : zeilen[r]) stuecke.push_back({s.ort.links, s.ort.rechts, {r}});
  std::ranges::stable_sort(stuecke, {}, [](const Spalte& s) { return s.rechts - s.links; });
  for (Spalte& neu : stuecke) {
    const auto beruehrt = [&](const Spalte& s) { return s.links < neu.rechts && neu.links < s.rechts; };
    Spalte ganz = neu;
    bool eine = true;
    for (const Spalte& s : aus) {
      if (!beruehrt(s)) continue;
      // Tested against `ganz`, which grows, so two columns that share a line also keep a piece
      // from joining them. A title from 10 to 70 above pieces at 10 to 30 and 50 to 70 of one line
      // touches both and is left out.
      eine = eine && std::ranges::none_of(s.zeilen, [&](size_t r) { return ganz.zeilen.contains(r); });
      ganz.links = std::min(ganz.links, s.links);
      ganz.rechts = std::max(ganz.rechts, s.rechts);
      ganz.zeilen.insert(s.zeilen.begin(), s.zeilen.end());
    }
    if (!eine) continue;
    // What the piece touched is now part of `ganz`. The columns in `aus` thus never overlap, and
    // sorting by the left edge puts them in their order on the page.
    std::erase_if(aus, beruehrt);
    aus.push_back(std::move(ganz));
  }
  std::ranges::sort(aus, {}, &Spalte::links);
  return aus;
}

enum class Wertart { keine, kreuz, zahl };

// A cross or tick right before a text is the sign of a list, or has ticked that.
Wertart wertart(const Stueck& s, const Stueck* danach) {
  constexpr double NAH = 2;  // line heights
  const std::u16string kern = wortkern(zuUtf16(s.text));
  const bool zahl = nurZiffern(kern) && s.text.find(' ') == std::string::npos;
  if (!istKreuz(zuUtf16(s.text))) return zahl ? Wertart::zahl : Wertart::keine;
  // A cross before a number or another cross still is a value; only a text close behind it makes
  // it a sign.
  const bool davor = danach && danach->ort.links - s.ort.rechts < NAH * danach->ort.hoehe() &&
                     wertart(*danach, nullptr) == Wertart::keine;
  return davor ? Wertart::keine : Wertart::kreuz;
}

// Where some cells of a row are empty, nothing but its column says what a cross or an amount means: not in a line of
// text, nor a cross in a table without the headings.
class Werteohnespalte {
 public:
  // Cuts the page into groups wherever the gap to the line above is more than 2.5 heights.
  // `vergleich` must have run its `pruefen` before, or no word has a cell yet, and it must outlive
  // this object.
  Werteohnespalte(const std::vector<std::vector<Stueck>>& zeilen, const Vergleich& vergleich) : _vergleich(vergleich) {
    constexpr double NAH = 2.5;  // line heights
    for (const std::vector<Stueck>& z : zeilen) {
      const PdfRechteck& hier = z.front().ort;
      if (!_zeilen.empty() && _unten - hier.oben > NAH * hier.hoehe()) pruefen();
      _unten = hier.unten;
      // Lines of one piece are no table rows, but they move `_unten` and so keep a group together.
      if (z.size() > 1) _zeilen.push_back(z);
    }
    // The last group has no line after it that would close it.
    pruefen();
  }

  const std::vector<std::string>& worte() const { return _aus; }

 private:
  void pruefen() {
    constexpr size_t GENUG = 3;
    const std::vector<std::vector<Stueck>> zeilen = std::exchange(_zeilen, {});
    if (zeilen.size() < GENUG) return;
    const std::vector<Spalte> spalten = spaltenVon(zeilen);
    std::vector<std::map<size_t, std::pair<const Stueck*, Wertart>>> reihen;  // by column
    std::vector<std::set<Wertart>> arten(spalten.size());
    for (const std::vector<Stueck>& zeile : zeilen) {
      reihen.emplace_back();
      for (size_t i = 0; i < zeile.size(); ++i) {
        size_t c = 0;
        while (c + 1 < spalten.size() && spalten[c].rechts < zeile[i].ort.links) ++c;
        const Wertart art = wertart(zeile[i], i + 1 < zeile.size() ? &zeile[i + 1] : nullptr);
        // Two pieces in one column mean that the lines do not form a table, and the whole group is
        // given up.
        if (!reihen.back().emplace(c, std::pair(&zeile[i], art)).second) return;  // no table
        // The first line may be the headings, so it does not say what kind of values a column has.
        if (reihen.size() > 1) arten[c].insert(art);
      }
    }
    for (const auto& reihe : reihen)
      for (const auto& [c, wert] : reihe) {
        const auto& [s, art] = wert;
        // Where a column mixes kinds, or the piece is plain text, its place carries no meaning
        // that could be lost.
        if (art == Wertart::keine || arten[c].size() > 1) continue;
        // Another column that is empty in this row and takes the same kind of values. With "yes"
        // and "no" as columns and one cross in each row, the cross could be either. For a cross, a
        // column with nothing below its heading counts too.
        const auto koennteSein = [&, c = c, art = art](size_t andere) {
          return andere != c && !reihe.contains(andere) &&
                 (arten[andere] == arten[c] || (art == Wertart::kreuz && arten[andere].empty()));
        };
        if (std::ranges::none_of(std::views::iota(size_t(0), spalten.size()), koennteSein)) continue;
        const auto kopf = reihen.front().find(c);
        const Zelle* hier = _vergleich.tabellenzelleBei(s->ort);
        const Zelle* darueber = art == Wertart::kreuz && kopf != reihen.front().end()
                                    ? _vergleich.tabellenzelleBei(kopf->second.first->ort)
                                    : hier;
        // All is well only if the value is in a cell of a table and, for a cross with a heading,
        // the heading is in the same column there.
        if (!hier || !darueber || darueber->spalte != hier->spalte) _aus.push_back(s->text);
      }
  }

  const Vergleich& _vergleich;
  std::vector<std::vector<Stueck>> _zeilen{};
  double _unten = 0;
  std::vector<std::string> _aus{};
};

constexpr size_t MEISTE = 30'000;  // letters that people read on a page

}  // namespace

std::vector<Abweichung> gegenprobe(const PdfPageRawText& seite, const ZellenTabelle& tabelle) {
  if (seite.fullText.size() > MEISTE) return {};
  Vergleich vergleich(seite, false);
  vergleich.dazu(tabelle);
  return vergleich.pruefen();
}

std::vector<Abweichung> gegenprobe(const PdfPageRawText& seite, const std::vector<Folgeteil>& text) {
  if (seite.fullText.size() > MEISTE) return {};
  Vergleich vergleich(seite, true);
  // Number of rows after each part, to turn a row of the `Vergleich` back into a part of the text.
  std::vector<size_t> enden;  // rows
  for (const Folgeteil& t : text) {
    if (const auto* tabelle = std::get_if<ZellenTabelle>(&t))
      vergleich.dazu(*tabelle);
    else
      for (const std::string& teil : geteilt(std::get<std::string>(t), "\t")) vergleich.dazu(teil);
    enden.push_back(vergleich.reihen());
  }
  // Before `Werteohnespalte`, which asks for the places that this settles.
  std::vector<Abweichung> aus = vergleich.pruefen();
  if (vergleich.zuVielGleiches()) return {};
  const Werteohnespalte ohneSpalte(gedruckteZeilen(seite), vergleich);
  for (const std::string& w : ohneSpalte.worte()) aus.push_back({Zweifel::spalte, 0, w});
  for (Abweichung& a : aus) {
    // With ends at 1 and 5, row 3 belongs to part 1 and is its row 2. Parts without rows share
    // their end with the one before and are never hit.
    const size_t teil = size_t(std::ranges::upper_bound(enden, a.reihe) - enden.begin());
    a.tabellenreihe = a.reihe - (teil == 0 ? 0 : enden[teil - 1]);
    a.reihe = teil;
  }
  return aus;
}

// Changes the table only if the whole split fits; each `return false` comes before the first
// change.
bool zellenVerteilen(ZellenTabelle& tabelle, size_t reihe, const Abweichung& hier) {
  if (hier.verteilt.empty()) return false;
  std::string teile;
  for (const auto& [_, text] : hier.verteilt) teile += text;
  // A minus or "€" that stands apart is in none of the parts.
  if (verbunden(woerter(teile), "") != verbunden(woerter(hier.worte), "")) return false;
  std::vector<std::string>& zellen = tabelle[reihe];
  const auto zelle = std::ranges::find(zellen, hier.worte);
  if (zelle == zellen.end()) return false;
  for (const auto& [spalte, _] : hier.verteilt)  // a dash has no letters to be missed
    if (spalte < zellen.size() && !zellen[spalte].empty() && &zellen[spalte] != &*zelle) return false;
  // Before `resize`, which may move the cells and leave `zelle` pointing nowhere.
  zelle->clear();
  zellen.resize(std::max(zellen.size(), hier.verteilt.rbegin()->first + 1));
  // "Rent", "12 340" with 12 for column 1 and 340 for column 2 becomes "Rent", "12", "340".
  for (const auto& [spalte, text] : hier.verteilt) zellen[spalte] = text;
  return true;
}

ZellenTabelle zeileFuerZeile(const PdfPageRawText& seite) {
  const std::vector<std::vector<Stueck>> zeilen = gedruckteZeilen(seite);
  ZellenTabelle aus;
  for (size_t von = 0, bis = 0; von < zeilen.size(); von = bis) {
    while (bis < zeilen.size() && zeilen[bis].size() > 1) ++bis;
    // A line of one piece becomes a row with one cell. Only neighbouring lines with several pieces
    // share columns, so a paragraph does not disturb those of a table.
    if (bis == von) {
      aus.push_back({zeilen[bis++].front().text});
      continue;
    }
    const std::span tabelle = std::span(zeilen).subspan(von, bis - von);
    const std::vector<Spalte> spalten = spaltenVon(tabelle);
    for (const std::vector<Stueck>& zeile : tabelle) {
      std::vector<std::string>& reihe = aus.emplace_back();
      for (const Stueck& s : zeile) {
        size_t spalte = 0;
        while (spalte + 1 < spalten.size() && spalten[spalte].rechts < s.ort.links) ++spalte;
        // Fills up with empty cells to reach the column. If that one is taken already, nothing is
        // added and the text goes into the next cell.
        reihe.resize(std::max(reihe.size(), spalte));  // two of a row never share a cell
        reihe.push_back(s.text);
      }
    }
  }
  return aus;
}

bool hatGanzeZellen(const ZellenTabelle& tabelle, const ZellenTabelle& diese) {
  std::vector<std::u16string> alle, reihen;
  for (const std::vector<std::string>& reihe : tabelle) {
    for (const std::string& zelle : reihe) alle.push_back(wortkern(zuUtf16(zelle)));
    // The row as one text: something that stands alone in its row in `diese` may be spread over
    // several cells here.
    reihen.push_back(wortkern(zuUtf16(verbunden(reihe, ""))));
  }
  return std::ranges::all_of(diese, [&](const std::vector<std::string>& reihe) {
    const bool allein = std::ranges::count_if(reihe, [](const std::string& z) { return !z.empty(); }) == 1;
    return std::ranges::all_of(reihe, [&](const std::string& zelle) {
      const std::u16string k = wortkern(zuUtf16(zelle));
      return k.empty() || (allein && std::ranges::count(reihen, k) > 0) ||
             std::ranges::any_of(alle,
                                 [&](const std::u16string& a) { return nurZiffern(k) ? a == k : a.find(k) != a.npos; });
    });
  });
}

bool fehltEtwas(const PdfPageRawText& seite, const std::string& text) {
  std::vector<Folgeteil> zeilen;
  for (const std::string& z : geteilt(text, "\n")) zeilen.emplace_back(z);
  return std::ranges::any_of(gegenprobe(seite, zeilen), [](const Abweichung& a) {
    // Other doubts, such as a changed order or an amount without its column, do not count as
    // something missing.
    return a.art == Zweifel::fehlt || (a.art == Zweifel::spalte && istKreuz(zuUtf16(a.worte)));
  });
}

std::string vergleichenHinweis(const std::set<int>& seiten) {
  return seiten.empty() ? "" : tr("Bitte mit der Seite vergleichen: {0}", {tr("Seite {0}", {seitenNummern(seiten)})});
}

// A day as a spreadsheet shows it.
static std::string gezeigterTag(const Zellwert& wert) {
  using namespace std::chrono;
  constexpr std::string_view MONATE = "JanFebMarAprMayJunJulAugSepOctNovDec";
  // Day 0 is 30 December 1899, so 45292 is 1 January 2024.
  const year_month_day tag(sys_days(year(1899) / 12 / 30) + days(ganzLesen(wert.zahl).value_or(0)));
  const std::string format = ersetzt(ersetzt(wert.format, "[$-409]", ""), "\\", "");
  std::string aus;
  // Goes through the format in runs of one letter: "dd.mm.yyyy" gives "01.01.2024" for that day.
  // Letters other than d, m and y are copied as they are.
  for (size_t von = 0, bis = 0; von < format.size(); von = bis) {
    bis = std::min(format.find_first_not_of(format[von], von), format.size());
    const size_t stellen = bis - von;
    const unsigned zahl = format[von] == 'd'   ? unsigned(tag.day())
                          : format[von] == 'm' ? unsigned(tag.month())
                                               : unsigned(int(tag.year())) % (stellen == 2 ? 100 : 10'000);
    if (std::string_view("dmy").find(format[von]) == std::string_view::npos)
      aus += format.substr(von, stellen);
    else if (format[von] == 'm' && stellen == 3)
      aus += MONATE.substr(3 * (zahl - 1), 3);
    else
      aus += std::string(stellen - std::min(stellen, std::to_string(zahl).size()), '0') + std::to_string(zahl);
  }
  return aus;
}

bool gleicherWert(const std::string& gedruckt, const Zellwert& wert) {
  constexpr size_t GRUPPE = 3;
  if (wert.format.find('y') != std::string::npos) return gezeigterTag(wert) == verbunden(woerter(gedruckt), " ");
  if (wert.format.find('?') != std::string::npos) {  // spreadsheets show the nearest one with a single digit below it
    const double zahl = zahlLesen(wert.zahl).value_or(0);
    // 0.375 passes, as 8 times it is 3. 0.3125 does not, as no factor from 2 to 9 comes within
    // 0.01 of a whole number.
    const auto ganz = [&](int nenner) { return std::fabs(nenner * zahl - std::round(nenner * zahl)) < 0.01; };
    return std::ranges::any_of(std::views::iota(2, 10), ganz);
  }
  const auto ziffern = [](std::string_view text) {
    std::string aus;
    for (const char c : text)
      if (istZiffer(char16_t(c))) aus += c;
    return aus;
  };
  // Digits are compared without their marks: "1.234,50" gives 123450 with two places behind the
  // last mark, and the value 1234.5 times 100 is the same.
  const std::string alle = ziffern(gedruckt);
  size_t stellen = 0;  // behind the last mark
  for (size_t i = gedruckt.size(); i-- > 0;)
    if ((gedruckt[i] == '.' || gedruckt[i] == ',') && i + 1 < gedruckt.size() && istZiffer(char16_t(gedruckt[i + 1]))) {
      const bool kuerzel = i > 0 && std::isalpha(static_cast<unsigned char>(gedruckt[i - 1]));  // "Fr.50"
      if (!kuerzel) stellen = ziffern(std::string_view(gedruckt).substr(i)).size();
      break;
    }
  // A share is stored as 0.125 and printed as "12,5 %".
  const double zahl = zahlLesen(wert.zahl).value_or(0) * (wert.format.find('%') == std::string::npos ? 1 : 100);
  const auto ist = [&](size_t hinterKomma) {
    const double ganz = std::fabs(zahl) * std::pow(10, double(hinterKomma));
    // The sign is left to the end. The small tolerance only takes up what binary fractions cannot
    // hold exactly.
    return std::fabs(ganz - zahlLesen(alle).value_or(0)) <= 1e-9 * std::max(1.0, ganz);
  };
  // Three digits behind the mark may be decimals or a group of thousands, so "1.234" equals both
  // 1.234 and 1234.
  if (!ist(stellen) && !(stellen == GRUPPE && ist(0))) return false;
  // "12,–" and "12,--" have no cents, "12,50 S" its side.
  static const Muster minus("(?<![.,]|[.,][-–—])[-−‐‑‒–—﹣－]"), anders("\\(|\\p{Lu}$");
  // Zero has no sign to compare, and a bracket or a capital at the end may mean either one, so
  // there the digits alone decide. Otherwise a minus must be printed exactly when the value is
  // negative.
  return zahl == 0 || !anders.teile(gedruckt).empty() || (zahl < 0) == !minus.teile(gedruckt).empty();
}

}  // namespace ostrel
