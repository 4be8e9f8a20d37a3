/*
 * Finds the places where a page's text, in the order in which its file writes it, reaches the foot
 * of one column and jumps up beside it to the next, and returns each such gap with the height over
 * which it parts the lines. geschriebeneSpalten gathers the lines on both sides of a jump, drops
 * pairs that look like rows of a table, and then judges chains of neighbouring columns as a whole.
 * trennt tells whether a gap lies between two boxes. Heights grow upwards, so oben is greater than
 * unten.
 */
#include "data/export/geschriebene_spalten.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>

#include "data/export/getipptes.h"
#include "data/seiteninhalt/text/seitenaufbau.h"
#include "engine/tabellenreihen.h"
#include "grund/text.h"

namespace ostrel {
namespace {

using Zeile = Seitenaufbau::Zeile;
using Stapel = std::vector<const Zeile*>;

PdfRechteck umriss(const Stapel& stapel) {
  PdfRechteck aus = stapel.front()->box;
  for (const Zeile* z : stapel) aus = aus.vereint(z->box);
  return aus;
}

// A sentence that goes on in this line.
bool fortsetzung(const Zeile& davor, const Zeile& z) {
  constexpr double NAH = 1;  // line heights
  // Four bytes hold any first letter in UTF-8. Those behind it may be cut, but only the first one
  // is looked at.
  const std::u32string anfang = zuUtf32(getrimmt(z.text).substr(0, 4));
  const std::string oben = getrimmt(davor.text);
  const double luecke = davor.box.unten - z.box.oben;
  return !anfang.empty() && u_islower(UChar32(anfang[0])) && !oben.empty() &&
         std::string_view(".!?:;").find(oben.back()) == std::string_view::npos && luecke > -0.5 * z.box.hoehe() &&
         luecke < NAH * z.box.hoehe();
}

// In a row of a table, no cell begins where the sentence of another one goes on, and lines stand on one height.
bool eigenerText(const Stapel& text, const Stapel& daneben) {
  constexpr size_t VERSETZTE = 3;
  constexpr double HOEHER = 0.2;  // line heights
  size_t versetzte = 0, fortsetzungen = 0;
  // One line that goes on level with a line that begins afresh is proof enough. Without it, three
  // lines must touch lines beside them with no baseline there within a fifth of a line height, and
  // at least one sentence must go on.
  for (size_t i = 1; i < text.size(); ++i) {
    const bool weiter = fortsetzung(*text[i - 1], *text[i]);
    fortsetzungen += weiter;
    bool gleich = false, beruehrt = false;
    for (size_t k = 0; k < daneben.size(); ++k) {
      if (weiter && inEinerReihe(text[i]->box, daneben[k]->box) &&
          (k == 0 || !fortsetzung(*daneben[k - 1], *daneben[k])))
        return true;
      const PdfRechteck &a = text[i]->box, &b = daneben[k]->box;
      beruehrt = beruehrt || (a.oben > b.unten && b.oben > a.unten);
      gleich = gleich || std::fabs(text[i]->grundlinie - daneben[k]->grundlinie) < HOEHER * a.hoehe();
    }
    versetzte += beruehrt && !gleich;
  }
  return fortsetzungen > 0 && versetzte >= VERSETZTE;
}

// True when more than a third of the lines read as values: 2 of 5 are enough (6 > 5), 1 of 3 is
// not (3 > 3 fails).
bool hatWerte(const Stapel& stapel) {
  const auto wert = [](const Zeile* z) { return menge(getrimmt(z->text)).has_value(); };
  return 3 * std::ranges::count_if(stapel, wert) > std::ssize(stapel);
}

}  // namespace

bool trennt(const Satzspiegel& s, const PdfRechteck& links, const PdfRechteck& rechts) {
  const auto darin = [&](const PdfRechteck& r) { return r.oben <= s.oben + 1 && r.unten >= s.unten - 1; };
  return links.rechts <= s.luecke && rechts.links >= s.luecke && darin(links) && darin(rechts);
}

std::vector<Satzspiegel> geschriebeneSpalten(const Seitenaufbau& aufbau, const std::vector<int>& folge,
                                             const std::vector<bool>& weg) {
  constexpr size_t WENIGSTE = 3, MEISTE = 2000;  // lines
  const std::vector<Zeile>& zeilen = aufbau.zeilen();
  std::vector<size_t> reihe;
  for (size_t i = 0; i < folge.size(); ++i)
    if (folge[i] >= 0 && !weg[i]) reihe.push_back(i);
  if (reihe.size() > MEISTE) return {};
  std::ranges::stable_sort(reihe, {}, [&](size_t i) { return folge[i]; });
  const auto zeile = [&](size_t k) -> const Zeile& { return zeilen[reihe[k]]; };
  const auto tiefer = [](const Zeile& a, const Zeile& b) { return b.box.oben < a.box.oben + 0.5 * a.box.hoehe(); };
  struct Fund {
    Satzspiegel spiegel;
    size_t von, anfang;  // of the first column, and of the second one
    bool eigen;
  };
  std::vector<Fund> funde;
  for (size_t k = 1; k < reihe.size(); ++k) {
    const PdfRechteck &ende = zeile(k - 1).box, &anfang = zeile(k).box;
    const bool nachRechts = ende.rechts < anfang.links;
    if (anfang.unten < ende.oben || !(nachRechts || anfang.rechts < ende.links)) continue;
    const auto neben = [&](const PdfRechteck& erste, const PdfRechteck& zweite) {
      return nachRechts ? erste.rechts < zweite.links : zweite.rechts < erste.links;
    };
    Stapel erste{&zeile(k - 1)}, zweite{&zeile(k)};
    for (size_t i = k - 1; i-- > 0 && tiefer(zeile(i), *erste.back()) && neben(zeile(i).box, anfang);)
      erste.push_back(&zeile(i));
    std::ranges::reverse(erste);
    const PdfRechteck a = umriss(erste);
    // Each line must clear the outline of the whole first column, so the two outlines cannot
    // overlap sideways and the middle of the gap lies between them.
    for (size_t i = k + 1; i < reihe.size() && tiefer(*zweite.back(), zeile(i)) && neben(a, zeile(i).box); ++i)
      zweite.push_back(&zeile(i));
    const PdfRechteck b = umriss(zweite);
    const double oben = std::min(a.oben, b.oben), unten = std::max(a.unten, b.unten);
    const auto daneben = [&](const Stapel& s) {
      return size_t(std::ranges::count_if(
          s, [&](const Zeile* z) { return z->box.mitte().y < oben && z->box.mitte().y > unten; }));
    };
    if (daneben(erste) < WENIGSTE || daneben(zweite) < WENIGSTE || hatWerte(erste) || hatWerte(zweite)) continue;
    Satzspiegel s{nachRechts ? (a.rechts + b.links) / 2 : (b.rechts + a.links) / 2, std::max(a.oben, b.oben),
                  std::min(a.unten, b.unten)};
    bool frei = true;  // nothing reaches over the gap
    // All lines of the page count here, also those that weg leaves out. One that crosses the gap
    // above or below the shared height only shortens the range; one within it rules the gap out.
    for (const Zeile& z : zeilen) {
      if (z.box.links >= s.luecke || z.box.rechts <= s.luecke) continue;
      if (z.box.mitte().y > oben)
        s.oben = std::min(s.oben, z.box.unten);
      else if (z.box.mitte().y < unten)
        s.unten = std::max(s.unten, z.box.oben);
      else
        frei = false;
    }
    if (frei) funde.push_back({s, k - erste.size(), k, eigenerText(erste, zweite) || eigenerText(zweite, erste)});
  }
  // Several columns side by side are all the same, and so are those below them with the same gap.
  std::vector<Satzspiegel> aus;
  const auto wieDavor = [&](const Fund& f) {
    constexpr double GLEICH = 6;  // points
    return std::ranges::any_of(aus,
                               [&](const Satzspiegel& s) { return std::fabs(s.luecke - f.spiegel.luecke) < GLEICH; });
  };
  // The sure chains go first, because the second round takes a doubtful one only when every gap in
  // it is within 6 points of a gap already taken.
  for (const bool sichere : {true, false})
    for (auto von = funde.begin(), bis = von; von != funde.end(); von = bis) {
      bis = std::adjacent_find(von, funde.end(), [](const Fund& a, const Fund& b) { return a.anfang != b.von; });
      if (bis != funde.end()) ++bis;
      const bool alleEigen = std::all_of(von, bis, [](const Fund& f) { return f.eigen; });
      if (sichere ? alleEigen : !alleEigen && std::all_of(von, bis, wieDavor))
        std::transform(von, bis, std::back_inserter(aus), [](const Fund& f) { return f.spiegel; });
    }
  return aus;
}

}  // namespace ostrel
