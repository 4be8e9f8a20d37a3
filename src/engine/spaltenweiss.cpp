/*
 * Finds tables drawn with horizontal rules alone and works out their column lines. Rules with the
 * same ends are grouped, sorted from the lowest up and split at unusually high gaps; a part with
 * enough rules then gets its texts sorted into rows. Column boundaries come from the places where
 * pieces of the rules meet or, failing that, from vertical strips of white shared by the rows.
 * Unruled texts just above and below are tried as extra rows first, and the first variant that
 * passes the column checks is returned. y grows upwards throughout.
 */
#include "engine/spaltenweiss.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <set>

namespace ostrel {
namespace {

using Texte = std::vector<const Textlauf*>;

bool ueberlappt(const PdfRechteck& a, const PdfRechteck& b) {
  return std::min(a.rechts, b.rechts) - std::max(a.links, b.links) > 1;
}
// The shared height must exceed half of the lower box: with heights 10 and 8, more than 4.
bool inEinerZeile(const PdfRechteck& a, const PdfRechteck& b) {
  return 2 * (std::min(a.oben, b.oben) - std::max(a.unten, b.unten)) > std::min(a.hoehe(), b.hoehe());
}

// Row r lies between `_linien[r]` and `_linien[r + 1]`, so there is one rule more than rows;
// whatever adds a row must add a rule too. Rows hold pointers into the caller's texts, which must
// outlive the table and its copies.
class Reihentabelle {
 public:
  // `linien`: from the lowest to the highest, all as long.
  Reihentabelle(Striche linien, const Striche& stuecke, const std::vector<Textlauf>& texte)
      : _linien(std::move(linien)) {
    _reihen.resize(_linien.size() - 1);
    for (const Textlauf& t : texte) {
      const PdfPunkt mitte = t.kasten.mitte();
      if (mitte.x < _linien[0].von - DICK || mitte.x > _linien[0].bis + DICK) continue;
      // The first rule above the middle of the text: with rules at 100, 120 and 140, a middle at
      // 130 finds index 2 and so row 1. A middle exactly on a rule counts as above it.
      const auto darueber = std::ranges::upper_bound(_linien, mitte.y, {}, &Strich::ort);
      if (darueber == _linien.end())
        _darueber.push_back(&t);
      else if (darueber == _linien.begin())
        _darunter.push_back(&t);
      else
        _reihen[size_t(darueber - _linien.begin()) - 1].push_back(&t);
    }
    grenzenLesen(stuecke);
  }

  // An empty result means that no variant passed. Larger variants come first, so extra rows are
  // given up only if the columns fail with them.
  Reihenlinien linien() {
    const Texte kopf = kopfzeile(), letzte = letzteReihe();
    for (const bool mitLetzter : {true, false})
      for (const bool mitKopf : {true, false}) {
        if ((mitLetzter && letzte.empty()) || (mitKopf && kopf.empty())) continue;
        // Each variant works on a copy, since `dazu` and `spaltenFinden` change rules, rows and
        // boundaries. `_grenzen` of the original therefore still tells below whether the
        // boundaries came from pieces.
        Reihentabelle t = *this;
        if (mitKopf) t.dazu(kopf, true);
        if (mitLetzter) t.dazu(letzte, false);
        if (t.spaltenFinden())
          return {t._linien, t.senkrechte(), _grenzen.empty() ? Spaltenlinien::keine : Spaltenlinien::stueckweise};
      }
    return {};
  }

 private:
  // Where the pieces of most rules meet.
  void grenzenLesen(const Striche& stuecke) {
    constexpr double GLEICH = 1;  // points
    const double von = _linien[0].von + DICK, bis = _linien[0].bis - DICK;
    for (const Strich& s : stuecke) {
      // Pieces are matched to a rule by height; the outer ends of the table are left out, as they
      // part no columns.
      const auto linie =
          std::ranges::find_if(_linien, [&](const Strich& l) { return std::fabs(l.ort - s.ort) < DICK; });
      if (linie == _linien.end() || s.bis < von || s.von > bis) continue;
      for (const double x : {s.von, s.bis})
        if (von < x && x < bis) _enden.emplace_back(x, size_t(linie - _linien.begin()));
    }
    std::ranges::sort(_enden);
    // Takes ends in clusters at most 1 point wide, measured from the first of each, so a chain of
    // close ends can't grow without limit. `a` itself always belongs, so the loop moves on.
    for (auto a = _enden.begin(), b = a; a != _enden.end(); a = b) {
      b = std::find_if(a, _enden.end(), [&](const auto& e) { return e.first - a->first > GLEICH; });
      std::set<size_t> linien;
      for (auto e = a; e != b; ++e) linien.insert(e->second);
      // Counts distinct rules, not ends, as two pieces meeting give two ends on one rule. Of 5
      // rules, 3 must agree.
      if (2 * linien.size() > _linien.size()) _grenzen.push_back((a->first + (b - 1)->first) / 2);
    }
    // Two boundaries make three columns, the least that `spaltenFinden` accepts. With fewer, both
    // lists are emptied so that the search by white takes over; an empty `_enden` later stands for
    // that case.
    if (_grenzen.size() < 2) {
      _grenzen.clear();
      _enden.clear();
    }
  }

  // Adds a row and an outer rule 1 point beyond its texts. `reihe` must not be empty.
  void dazu(const Texte& reihe, bool oben) {
    double ort = reihe[0]->kasten.mitte().y;
    for (const Textlauf* t : reihe) ort = oben ? std::max(ort, t->kasten.oben + 1) : std::min(ort, t->kasten.unten - 1);
    _reihen.insert(oben ? _reihen.end() : _reihen.begin(), reihe);
    _linien.insert(oben ? _linien.end() : _linien.begin(), {ort, _linien[0].von, _linien[0].bis});
    // A rule put in at the bottom moves the others up by one, and `_enden` refers to them by
    // index.
    if (!oben)
      for (auto& [_, linie] : _enden) ++linie;
  }

  static constexpr double NAH = 1.5, ENG = 0.75;  // font sizes: to the rule, and from line to line

  // Headings often have no rule above them: they stand closer to one another than to what comes before.
  Texte kopfzeile() const {
    Texte alle = _darueber, aus;
    std::ranges::sort(alle, {}, [](const Textlauf* t) { return t->kasten.unten; });
    double oben = _linien.back().ort;
    for (const Textlauf* t : alle) {
      // The first text may be 1.5 font sizes from the rule, later ones 0.75 from the highest top
      // so far. At size 10, a text 12 above the rule is taken, but a next one 9 above that ends
      // the search.
      if (t->kasten.unten - oben > (aus.empty() ? NAH : ENG) * t->groesse) break;
      oben = std::max(oben, t->kasten.oben);
      aus.push_back(t);
    }
    // The lowest broad text, such as a title across columns, goes along with what reaches above
    // its bottom. Passing `_reihen.size()` leaves out no row, since these texts are in none yet.
    const auto breiter = std::ranges::find_if(aus, [&](const Textlauf* t) { return istBreit(*t, _reihen.size()); });
    if (breiter != aus.end())
      std::erase_if(aus, [unten = (*breiter)->kasten.unten](const Textlauf* t) { return t->kasten.oben > unten + 1; });
    return aus.size() > 1 ? aus : Texte();
  }

  // Nor has the last row one below it, where each has its rule above.
  Texte letzteReihe() const {
    // Without boundaries from pieces there is less to go by, so one more text is asked for.
    const size_t wenigste = _grenzen.empty() ? 3 : 2;
    Texte alle = _darunter, aus;
    std::ranges::sort(alle, std::greater(), [](const Textlauf* t) { return t->kasten.oben; });
    double unten = _linien.front().ort;
    for (const Textlauf* t : alle) {
      if (unten - t->kasten.oben > (aus.empty() ? NAH : ENG) * t->groesse) break;
      // Unlike in the heading, a broad text here discards the whole row, since running text may
      // follow a table.
      if (istBreit(*t, _reihen.size())) return {};
      unten = std::min(unten, t->kasten.unten);
      aus.push_back(t);
    }
    return aus.size() >= wenigste ? aus : Texte();
  }

  // Whether several cells stand side by side above or below it, row after row.
  bool istBreit(const Textlauf& t, size_t reihe) const {
    // One row is not enough, as a cell there may itself be split into several texts.
    constexpr size_t GENUG = 2;
    size_t gezaehlt = 0;
    for (size_t r = 0; r < _reihen.size(); ++r) {
      const Textlauf* erster = nullptr;
      gezaehlt += r != reihe && std::ranges::any_of(_reihen[r], [&](const Textlauf* a) {
                    if (!ueberlappt(a->kasten, t.kasten)) return false;
                    // Later texts are compared with the first one overlapping `t` in that row.
                    // Compared with itself, it is never in another column, so a single text
                    // doesn't count.
                    if (!erster) erster = a;
                    return inEinerZeile(erster->kasten, a->kasten) && inAndererSpalte(*erster, *a);
                  });
    }
    return gezaehlt >= GENUG;
  }

  // Before boundaries are known, a gap wider than between words has to do: at size 10, more than
  // 4.5 points.
  bool inAndererSpalte(const Textlauf& a, const Textlauf& b) const {
    if (!_grenzen.empty()) return spalteBei(a.kasten.mitte().x) != spalteBei(b.kasten.mitte().x);
    return std::max(a.kasten.links - b.kasten.rechts, b.kasten.links - a.kasten.rechts) > WORT * a.groesse;
  }

  // Fills `_grenzen` from the white if pieces gave none, then checks them against the rows. A
  // single row with two separate texts in one cell fails the whole variant.
  bool spaltenFinden() {
    constexpr size_t SPALTEN = 3, REIHEN = 3;
    if (_grenzen.empty()) weisseGrenzen();
    if (_grenzen.size() + 1 < SPALTEN) return false;
    size_t volle = 0, gefuellte = 0;
    for (const Texte& reihe : _reihen) {
      std::set<size_t> hier;
      for (const Textlauf* t : reihe) hier.insert(spalteBei(t->kasten.mitte().x));
      volle += hier.size() >= SPALTEN;
      gefuellte += !reihe.empty();
      if (!jedeZelleEinText(reihe)) return false;
    }
    // White alone needs three rows with three columns filled, and at least half of the rows that
    // have text; boundaries from pieces need one such row.
    return _enden.empty() ? volle >= REIHEN && 2 * volle >= gefuellte : volle > 0;
  }

  // Merges the horizontal extents of the texts and sets a boundary in the middle of each gap left.
  // Extents 10–40, 35–60 and 80–95 become 10–60 and 80–95, with a boundary at 70. Broad texts are
  // left out, as they would bridge the gaps.
  void weisseGrenzen() {
    constexpr double WEISS = 0.7;  // points
    std::vector<std::pair<double, double>> texte, spalten;
    for (size_t r = 0; r < _reihen.size(); ++r)
      for (const Textlauf* t : _reihen[r])
        if (!istBreit(*t, r)) texte.emplace_back(t->kasten.links, t->kasten.rechts);
    std::ranges::sort(texte);
    for (const auto& t : texte)
      if (spalten.empty() || t.first > spalten.back().second + WEISS)
        spalten.push_back(t);
      else
        spalten.back().second = std::max(spalten.back().second, t.second);
    for (size_t s = 1; s < spalten.size(); ++s)
      if (const double x = (spalten[s - 1].second + spalten[s].first) / 2; !istWortluecke(x)) _grenzen.push_back(x);
  }

  // Counts the boundaries at or left of x, which needs them ascending; both ways of finding them
  // keep that order. With 70 and 120, x = 65 gives 0 and x = 70 gives 1.
  size_t spalteBei(double x) const { return size_t(std::ranges::upper_bound(_grenzen, x) - _grenzen.begin()); }

  static constexpr double WORT = 0.45;  // font sizes, at most, between two words

  // How much white is behind a text, in font sizes, up to what follows it in its line.
  static double weissBis(const Texte& reihe, const Textlauf& links, const Textlauf*& rechts) {
    // If nothing follows, this large value is returned and `rechts` stays as it was, so callers
    // set it to null first.
    double aus = 1e9;
    for (const Textlauf* t : reihe)
      if (const double weit = (t->kasten.links - links.kasten.rechts) / links.groesse;
          t != &links && t->kasten.mitte().x > links.kasten.mitte().x && weit < aus &&
          inEinerZeile(links.kasten, t->kasten)) {
        aus = weit;
        rechts = t;
      }
    return aus;
  }

  // In a few rows, a blank between words may stand at the same place in each.
  bool istWortluecke(double x) const {
    constexpr size_t SICHER = 5;  // rows
    size_t beide = 0;
    double engste = 1e9;
    for (const Texte& reihe : _reihen)
      for (const Textlauf* links : reihe) {
        const Textlauf* rechts = nullptr;
        const double weit = weissBis(reihe, *links, rechts);
        // Looks just at neighbours with x in the gap between them.
        if (!rechts || links->kasten.rechts > x || rechts->kasten.links < x) continue;
        ++beide;
        engste = std::min(engste, weit);
      }
    // One gap as narrow as a word space is enough to doubt the boundary, unless five or more pairs
    // stand around it. Without pairs `engste` stays large and the boundary is kept.
    return engste < WORT && beide < SICHER;
  }

  // Two texts side by side in one are those of two columns that nothing parts.
  bool jedeZelleEinText(const Texte& reihe) const {
    return std::ranges::none_of(reihe, [&](const Textlauf* links) {
      const Textlauf* rechts = nullptr;
      return weissBis(reihe, *links, rechts) > WORT && rechts &&
             spalteBei(links->kasten.mitte().x) == spalteBei(rechts->kasten.mitte().x);
    });
  }

  // Whether pieces meet there on the rules of a row, as far as it has any.
  bool getrennt(size_t reihe, double x) const {
    bool stueckweise = false;
    for (const size_t linie : {reihe, reihe + 1}) {
      bool hat = false, hier = false;
      for (const auto& [ende, l] : _enden) {
        hat |= l == linie;
        hier |= l == linie && std::fabs(ende - x) < 2;
      }
      if (hat && !hier) return false;
      stueckweise |= hat;
    }
    return stueckweise;
  }

  Striche senkrechte() const {
    const double unten = _linien.front().ort, oben = _linien.back().ort;
    PdfRechteck ganz{_linien[0].von, unten, _linien[0].bis, oben};
    for (const Texte& reihe : _reihen)
      for (const Textlauf* t : reihe) ganz = ganz.vereint(t->kasten);
    // The outer lines are there even without boundaries, so a table that was found never has an
    // empty list.
    Striche aus{{ganz.links - 1, unten, oben}, {ganz.rechts + 1, unten, oben}};
    for (const double x : _grenzen)
      for (size_t r = 0; r < _reihen.size(); ++r) {
        // A text reaching more than 1 point past both sides of the boundary spans the columns, so
        // the line is left out in that row unless the pieces part it there.
        const bool quer = std::ranges::any_of(
            _reihen[r], [&](const Textlauf* t) { return t->kasten.links < x - 1 && t->kasten.rechts > x + 1; });
        if (!quer || getrennt(r, x)) aus.push_back({x, _linien[r].ort, _linien[r + 1].ort});
      }
    return aus;
  }

  Striche _linien;
  std::vector<Texte> _reihen{};  // between two rules each
  Texte _darueber{}, _darunter{};
  std::vector<std::pair<double, size_t>> _enden{};  // of pieces, and on which rule
  std::vector<double> _grenzen{};                   // between the columns
};

// Tables below one another have the same width: what stands between them is higher than their rows.
std::vector<Striche> geteilt(const Striche& linien) {
  constexpr double HOEHER = 3;  // times as high as most
  std::vector<double> hoehen;
  for (size_t i = 1; i < linien.size(); ++i) hoehen.push_back(linien[i].ort - linien[i - 1].ort);
  std::vector<double> sortiert = hoehen;
  std::ranges::sort(sortiert);
  std::vector<Striche> aus{{linien[0]}};
  for (size_t i = 1; i < linien.size(); ++i) {
    if (hoehen[i - 1] > HOEHER * sortiert[sortiert.size() / 2]) aus.emplace_back();
    aus.back().push_back(linien[i]);
  }
  return aus;
}

}  // namespace

std::vector<Reihenlinien> mitSpaltenweiss(const Striche& waagerecht, const Striche& stuecke,
                                          const std::vector<Textlauf>& texte) {
  constexpr size_t WENIGSTE = 4, MEISTE = 400, MEISTE_TEXTE = 2'500, TABELLEN = 20;  // rules
  std::vector<Striche> gruppen;
  std::vector<Reihenlinien> aus;
  // Bounds the work, since texts are compared with one another within rows, for each boundary and
  // variant.
  if (texte.size() > MEISTE_TEXTE || waagerecht.size() > MEISTE) return aus;
  for (const Strich& s : waagerecht) {
    // Compared with the first rule of a group, so that small differences don't add up from rule to
    // rule.
    const auto gleich = std::ranges::find_if(gruppen, [&](const Striche& g) {
      return std::fabs(g[0].von - s.von) < DICK && std::fabs(g[0].bis - s.bis) < DICK;
    });
    if (gleich == gruppen.end())
      gruppen.push_back({s});
    else
      gleich->push_back(s);
  }
  size_t gelesene = 0;
  for (Striche& g : gruppen) {
    std::ranges::sort(g, {}, &Strich::ort);
    // Groups with too few rules are skipped before the count, so they don't use up the limit of
    // 20.
    if (g.size() < WENIGSTE || ++gelesene > TABELLEN) continue;
    for (Striche& teil : geteilt(g))
      if (teil.size() >= WENIGSTE)
        if (Reihenlinien l = Reihentabelle(std::move(teil), stuecke, texte).linien(); !l.senkrecht.empty())
          aus.push_back(std::move(l));
  }
  return aus;
}

}  // namespace ostrel
