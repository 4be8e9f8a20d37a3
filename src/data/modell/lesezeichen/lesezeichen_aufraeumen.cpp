/*
 * Cleans up a bookmark tree that is stored as a flat list with levels. Finding repeats yields a
 * map from each repeat to its first occurrence; removal takes a similar map, rebuilds parent and
 * child links from the levels and writes a new flat list. Changing titles and ordering pages work
 * on their own and share no state with the rest.
 */
#include "data/modell/lesezeichen/lesezeichen_aufraeumen.h"

#include <set>
#include <tuple>
#include <utility>

#include "data/modell/text/text_einrasten.h"
#include "grund/muster.h"
#include "grund/text.h"

namespace ostrel {
namespace {

std::string literalErsetzt(const std::string& text, const TitelAenderung& a) {
  const std::u16string alt = zuUtf16(text), neu = zuUtf16(a.ersetzen);
  std::u16string aus;
  size_t ab = 0;
  for (const MusterTreffer& t : Muster(Muster::woertlich(a.suchen), {.ohneGrossKlein = !a.grossKlein}).alle(alt)) {
    aus.append(alt, ab, t.von - ab).append(neu);
    ab = t.bis;
  }
  return zuUtf8(aus.append(alt, ab));
}

}  // namespace

std::map<size_t, size_t> lesezeichenDuplikate(const std::vector<LesezeichenZeile>& zeilen) {
  std::map<std::tuple<int, std::optional<int>, std::string>, size_t> erste;
  std::map<size_t, size_t> aus;
  for (size_t i = 0; i < zeilen.size(); ++i) {
    // Level, page and trimmed lower-case title must agree. A third copy therefore points to the
    // first one, not to the second.
    const auto [ort, neu] = erste.try_emplace({zeilen[i].tiefe, zeilen[i].seite, klein(getrimmt(zeilen[i].titel))}, i);
    if (!neu) aus.emplace(i, ort->second);
  }
  return aus;
}

std::vector<Lesezeichen> lesezeichenEntfernen(const std::vector<Lesezeichen>& baum,
                                              const std::map<size_t, std::optional<size_t>>& weg) {
  std::vector<std::vector<size_t>> kinder(baum.size() + 1);  // the last entry is the root
  std::vector<size_t> pfad{baum.size()};
  for (size_t i = 0; i < baum.size(); ++i) {
    while (pfad.size() > 1 && baum[pfad.back()].tiefe >= baum[i].tiefe) pfad.pop_back();
    kinder[pfad.back()].push_back(i);
    pfad.push_back(i);
  }
  for (const auto& [i, bleibt] : weg) {
    if (!bleibt) continue;
    // Both numbers must be positions in baum. Emptying the old list keeps its children from being
    // written twice.
    const std::vector<size_t> mit = std::exchange(kinder[i], {});
    kinder[*bleibt].insert(kinder[*bleibt].end(), mit.begin(), mit.end());
  }
  std::vector<Lesezeichen> aus;
  std::vector<std::pair<size_t, int>> offen{{baum.size(), -1}};
  while (!offen.empty()) {
    const auto [i, tiefe] = offen.back();
    offen.pop_back();
    const bool bleibt = i < baum.size() && !weg.contains(i);
    if (bleibt) {
      aus.push_back(baum[i]);
      aus.back().tiefe = tiefe;
    }
    // The children of a removed item take over its own level: with weg on 0, w1 on 1 and w2 on 2,
    // removing weg puts w1 on 0 and w2 on 1.
    const int darunter = bleibt || i == baum.size() ? tiefe + 1 : tiefe;
    for (size_t k = kinder[i].size(); k-- > 0;) offen.emplace_back(kinder[i][k], darunter);
  }
  return aus;
}

std::string titelAendern(const std::string& titel, const TitelAenderung& a) {
  std::string neu = a.suchen.empty() ? titel : literalErsetzt(titel, a);
  if (a.schreibweise) neu = schreibweiseAendern(neu, *a.schreibweise);
  neu = a.davor + neu + a.danach;
  return getrimmt(neu).empty() ? titel : neu;
}

std::vector<int> seitenNachLesezeichen(const std::vector<int>& starts, int seitenzahl) {
  std::set<int> anfaenge;
  for (const int s : starts)
    if (s >= 0 && s < seitenzahl) anfaenge.insert(s);
  std::vector<int> folge;
  const auto abschnitt = [&](int von, int bis) {
    for (int i = von; i < bis; ++i) folge.push_back(i);
  };
  abschnitt(0, anfaenge.empty() ? seitenzahl : *anfaenge.begin());
  std::set<int> offen = anfaenge;
  for (const int s : starts) {
    // A repeated start or one outside the document is not in the set at this point, so no page is
    // added twice.
    if (!offen.erase(s)) continue;
    const auto naechster = anfaenge.upper_bound(s);
    abschnitt(s, naechster == anfaenge.end() ? seitenzahl : *naechster);
  }
  return folge;
}

}  // namespace ostrel
