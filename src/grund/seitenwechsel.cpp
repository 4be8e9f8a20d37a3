#include "grund/seitenwechsel.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "grund/trennstrich.h"

namespace ostrel {
namespace {

constexpr size_t DARUNTER = 1500, DARUEBER = 400;  // so much text can stand between a word and its page's edge …
constexpr size_t ZEILEN = 3;                       // … and so many lines where no hyphen says that it goes on
constexpr size_t WORTE = 80;                       // around the place where the page ends

struct Ende {
  size_t ort, danach;  // where the text ends, and behind its hyphen
  bool nah;            // among the last lines
};

std::vector<Ende> enden(std::u16string_view text, size_t textende) {
  std::vector<Ende> aus;
  size_t zeilen = 0;
  const size_t letzte =
      std::min(text.size() - std::min(text.size(), DARUNTER), textende - std::min<size_t>(textende, 1));
  for (size_t i = text.size(); i > letzte; --i) {
    const bool marke = i < text.size() && text[i] == TRENNMARKE, amEnde = i == text.size() || text[i] == u'\n';
    const bool nah = zeilen < ZEILEN || i == textende;
    if (marke)
      aus.push_back({i, i + 1, nah});
    else if (amEnde && istTrennstrich(text[i - 1]))
      aus.push_back({i - 1, i, nah});
    else if (amEnde && nah)
      aus.push_back({i, i, nah});
    zeilen += marke || amEnde;
  }
  return aus;
}

// A hit that begins before `ende` and goes on at `weiter`.
std::optional<std::pair<size_t, size_t>> darueber(const Stellenliste& stellen, size_t ende, size_t weiter) {
  for (const auto& [von, bis] : stellen)
    if (size_t(von) < ende && size_t(bis) > weiter) return std::pair(size_t(von), size_t(bis));
  return {};
}

}  // namespace

std::optional<Seitenwechsel> ueberSeiten(std::u16string_view erste, std::u16string_view zweite,
                                         const std::function<Stellenliste(std::u16string_view)>& finden,
                                         size_t textende) {
  for (const Ende& e : enden(erste, textende)) {
    const size_t von = e.ort - std::min(e.ort, WORTE), ende = e.ort - von, weiter = e.danach - von + 1;
    if (darueber(finden(erste.substr(von, weiter + WORTE)), ende, weiter - 1)) continue;  // on the same page
    const bool offen = e.danach > e.ort;
    if (!offen && darueber(finden(erste.substr(von, ende)), ende, ende - 1)) continue;  // whole already
    size_t zeilen = 0;
    for (size_t anfang = 0; anfang < std::min(zweite.size(), DARUEBER); ++anfang) {
      if (anfang > 0 && zweite[anfang - 1] != u'\n') continue;
      const bool nah = ++zeilen <= ZEILEN && e.nah;
      if (!offen && !nah) break;
      std::u16string text(erste.substr(von, weiter - 1));
      text += u'\n';
      text += zweite.substr(anfang, WORTE);
      const auto t = darueber(finden(text), ende, weiter);
      if (!t) continue;
      // An address in the head of the next page needs no word that was divided somewhere above.
      const std::pair ohneAnfang(0, int(t->second - weiter));
      if (nah || !std::ranges::count(finden(zweite.substr(anfang, WORTE)), ohneAnfang))
        return Seitenwechsel{{von + t->first, e.danach},
                             {anfang, anfang + t->second - weiter},
                             text.substr(t->first, t->second - t->first)};
    }
  }
  return {};
}

}  // namespace ostrel
