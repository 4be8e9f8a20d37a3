#include "data/export/wortfolge.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <ranges>
#include <unordered_map>

#include "data/export/getipptes.h"
#include "grund/leserichtung.h"

namespace ostrel {
namespace {

class Folge {
 public:
  Folge(const std::vector<Seitenwort>& worte, const std::vector<Wortstelle>& stellen, const std::u16string& text)
      : _worte(worte), _stellen(stellen), _text(text), _rechts(worte.size(), -1), _links(worte.size(), -1) {
    for (int i = 0; i < int(worte.size()); ++i)
      if (!wort(i).quer) _streifen[streifen(wort(i).ort.mitte().y)].push_back(i);
    for (const auto& [_, alle] : _streifen)
      for (const int i : alle) nachbarFinden(i);
  }

  std::vector<std::pair<int, int>> verstellte() {
    zeilenBilden();
    for (const Seitenwort& w : _worte) ++_oft[w.kern];
    for (const Zeile& z : _zeilen) {
      for (size_t i = 1; i < z.worte.size(); ++i)
        if (eng(z.worte[i - 1], z.worte[i]) && !folgt(z.worte[i - 1], z.worte[i]))
          _aus.emplace_back(z.worte[i - 1], z.worte[i]);
      darunterPruefen(z);
      fortsetzungPruefen(z);
      betragPruefen(z);
    }
    return std::move(_aus);
  }

 private:
  struct Zeile {  // words with blanks between them
    std::vector<int> worte{};
    PdfRechteck ort{};
    size_t buchstaben = 0;
    char ende = 0;        // its last sign
    bool punkte = false;  // that lead from a label to its number
  };

  const Seitenwort& wort(int i) const { return _worte[size_t(i)]; }
  const Wortstelle& stelle(int i) const { return _stellen[size_t(i)]; }
  static long streifen(double y) { return std::lround(std::clamp(y, -1e6, 1e6) / 10); }

  // Of a capital letter, also where the word has none: "an" is lower than "Am".
  static double schrifthoehe(const Seitenwort& w) {
    constexpr std::u16string_view NIEDRIG = u"acemnorsuvwxz";
    constexpr double ANTEIL = 0.72;
    const bool niedrig = std::ranges::all_of(w.kern, [&](char16_t c) { return NIEDRIG.find(c) != NIEDRIG.npos; });
    return niedrig ? w.ort.hoehe() / ANTEIL : w.ort.hoehe();
  }

  double luecke(int a, int b) const {  // in letter heights
    return (wort(b).ganz.links - wort(a).ganz.rechts) / std::max(schrifthoehe(wort(a)), schrifthoehe(wort(b)));
  }
  bool eng(int a, int b) const { return luecke(a, b) < 0.6; }  // with a usual blank between

  void nachbarFinden(int i) {
    constexpr double UEBERLAPPT = -0.2, GESTRECKT = 0.9;  // blanks of lines that are set flush
    double naechster = GESTRECKT;
    const long s = streifen(wort(i).ort.mitte().y);
    for (const long k : {s - 1, s, s + 1})
      if (const auto da = _streifen.find(k); da != _streifen.end())
        for (const int b : da->second) {
          const double weit = luecke(i, b);
          if (b == i || weit < UEBERLAPPT || weit >= naechster || !inEinerReihe(wort(i).ort, wort(b).ort)) continue;
          naechster = weit;
          _rechts[size_t(i)] = b;
        }
    if (const int b = _rechts[size_t(i)]; b >= 0) _links[size_t(b)] = i;
  }

  // In whatever direction; cells of one row may touch.
  bool folgt(int a, int b) const {
    const Wortstelle &hier = stelle(a), &dort = stelle(b);
    if (vonRechts(wort(a)) || vonRechts(wort(b))) return true;  // in such lines, any word may come next
    return hier.nummer < 0 || dort.nummer < 0 || std::abs(hier.nummer - dort.nummer) <= 2 ||
           (hier.tabelle && dort.tabelle) || ebensoOft(wort(a).kern, wort(b).kern);
  }

  // Of what is said several times nobody knows which is which: it must follow one another as often.
  bool ebensoOft(const std::u16string& a, const std::u16string& b) const {
    size_t seite = 0, text = 0;
    for (const Zeile& z : _zeilen)
      for (size_t i = 1; i < z.worte.size(); ++i) seite += wort(z.worte[i - 1]).kern == a && wort(z.worte[i]).kern == b;
    for (size_t ort = _text.find(a + b); ort != _text.npos; ort = _text.find(a + b, ort + 1)) ++text;
    return text > 0 && text >= seite;
  }

  static bool vonRechts(const Seitenwort& w) { return std::ranges::any_of(w.kern, buchstabeVonRechts); }

  void zeilenBilden() {
    for (int i = 0; i < int(_worte.size()); ++i) {
      if (_links[size_t(i)] >= 0 || wort(i).quer) continue;
      Zeile z{{}, wort(i).ort};
      size_t alle = 0;
      for (int w = i; w >= 0 && alle++ < _worte.size(); w = _rechts[size_t(w)]) {
        if (!wort(w).kern.empty()) z.worte.push_back(w);
        z.buchstaben += wort(w).kern.size();
        z.ort = z.ort.vereint(wort(w).ort);
        z.ende = wort(w).text.back();
        z.punkte = z.punkte || wort(w).text.find("....") != std::string::npos;
      }
      if (!z.worte.empty()) _zeilen.push_back(std::move(z));
    }
    std::ranges::stable_sort(_zeilen, std::greater(), [](const Zeile& z) { return z.ort.oben; });
  }

  // What stands below a line comes behind it.
  void darunterPruefen(const Zeile& z) {
    constexpr double UEBERLAPPT = 1;                           // points
    const int hier = z.worte.size() > 1 ? einmaliges(z) : -1;  // words that run askew stand alone
    for (auto u = _zeilen.begin() + (&z - _zeilen.data()) + 1; u != _zeilen.end() && hier >= 0; ++u) {
      const int dort = einmaliges(*u);
      if (dort < 0 || inEinerReihe(u->ort, z.ort) || z.ort.unten < u->ort.oben - 1 ||
          u->ort.links > z.ort.rechts - UEBERLAPPT || z.ort.links > u->ort.rechts - UEBERLAPPT ||
          (stelle(hier).tabelle && stelle(dort).tabelle))
        continue;
      if (stelle(hier).nummer > stelle(dort).nummer) return _aus.emplace_back(hier, dort), void();
    }
  }

  // A word that the page has only there; -1: none.
  int einmaliges(const Zeile& z) const {
    const auto w =
        std::ranges::find_if(z.worte, [&](int i) { return stelle(i).nummer >= 0 && _oft.at(wort(i).kern) == 1; });
    return w == z.worte.end() ? -1 : *w;
  }

  // Also below the word behind its number.
  bool beginntUnter(const Zeile& zeile, const Zeile& oben) const {
    constexpr double BUENDIG = 1;  // points
    return std::any_of(oben.worte.begin(), oben.worte.begin() + 2,
                       [&](int w) { return std::fabs(wort(w).ort.links - zeile.ort.links) < BUENDIG; });
  }

  // The next line of a text, in its column: a sentence that goes on, or fills its lines.
  void fortsetzungPruefen(const Zeile& z) {
    constexpr double NAH = 0.8, GESTRECKT = 2, BUENDIG = 1;  // line heights; points
    constexpr size_t WENIGSTE = 3, SATZ = 30;                // words
    constexpr int KURZ = 7;
    if (z.punkte || z.worte.size() < WENIGSTE || std::string_view(".!?:;").find(z.ende) != std::string_view::npos)
      return;
    const auto u = std::find_if(_zeilen.begin() + (&z - _zeilen.data()) + 1, _zeilen.end(), [&](const Zeile& a) {
      return beginntUnter(a, z) && !inEinerReihe(a.ort, z.ort) && z.ort.unten - a.ort.oben < NAH * z.ort.hoehe();
    });
    if (u == _zeilen.end()) return;
    const bool imSatz = std::ranges::any_of(_zeilen, [&](const Zeile& a) {  // behind a blank that was stretched
      const double weit = a.ort.links - z.ort.rechts;
      return weit > 0 && inEinerReihe(a.ort, z.ort) &&
             (weit < GESTRECKT * z.ort.hoehe() || folgt(z.worte.back(), a.worte.front()));
    });
    if (imSatz) return;
    const Seitenwort& anfang = wort(u->worte.front());
    const auto gleichWeit = [&](const Zeile& a) {
      return &a != &z && a.buchstaben >= SATZ && std::fabs(a.ort.rechts - z.ort.rechts) < BUENDIG;
    };
    const bool satz = z.buchstaben >= SATZ && wort(u->worte.front()).text.find('@') == std::string::npos;
    const bool weiter =
        z.ende == '-' || (satz && (u_islower(anfang.kern[0]) || std::ranges::any_of(_zeilen, gleichWeit)));
    const int von = stelle(z.worte.back()).nummer, bis = stelle(u->worte.front()).nummer;
    const auto vonLinks = [&](int i) {  // out of a side bar
      return stelle(i).nummer > von && stelle(i).nummer < bis && wort(i).ort.rechts < z.ort.links;
    };
    const auto seitenleiste = [&] { return std::ranges::any_of(std::views::iota(0, int(_worte.size())), vonLinks); };
    if (bis > von && bis - von < KURZ && !seitenleiste()) return;  // the value beside a label of two lines
    if (weiter && !folgt(z.worte.back(), u->worte.front())) _aus.emplace_back(z.worte.back(), u->worte.front());
  }

  // An amount that stands alone belongs to what stands to its left.
  void betragPruefen(const Zeile& z) {
    constexpr size_t MIT_EINHEIT = 2;
    const int betrag = z.worte.front();
    if (z.worte.size() > MIT_EINHEIT || !wort(betrag).istBetrag()) return;
    const Zeile *links = nullptr, *rechts = nullptr;
    for (const Zeile& a : _zeilen) {
      if (&a == &z || !inEinerReihe(a.ort, z.ort)) continue;
      if (a.ort.rechts < z.ort.links && (!links || a.ort.rechts > links->ort.rechts)) links = &a;
      if (a.ort.links > z.ort.rechts && (!rechts || a.ort.links < rechts->ort.links)) rechts = &a;
    }
    if (links && !folgt(links->worte.back(), betrag) && !(rechts && folgt(z.worte.back(), rechts->worte.front())))
      _aus.emplace_back(links->worte.back(), betrag);
  }

  const std::vector<Seitenwort>& _worte;
  const std::vector<Wortstelle>& _stellen;
  const std::u16string& _text;
  std::unordered_map<std::u16string, size_t> _oft{};  // each word on the page
  std::map<long, std::vector<int>> _streifen{};
  std::vector<int> _rechts, _links;  // neighbours with a blank between; -1: none
  std::vector<Zeile> _zeilen{};
  std::vector<std::pair<int, int>> _aus{};
};

}  // namespace

std::vector<std::pair<int, int>> verstellteWorte(const std::vector<Seitenwort>& worte,
                                                 const std::vector<Wortstelle>& stellen, const std::u16string& text) {
  return Folge(worte, stellen, text).verstellte();
}

}  // namespace ostrel
