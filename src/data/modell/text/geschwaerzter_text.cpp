#include "data/modell/text/geschwaerzter_text.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <set>

#include "grund/text.h"

namespace ostrel {
namespace {

constexpr size_t KURZ = 4;  // letters

// "und" tells nothing, "Ott" does.
bool istName(const std::u16string& wort) {
  return !wort.empty() && !u_islower(wort[0]) && (wort.size() >= KURZ || (wort.size() > 1 && u_isupper(wort[0])));
}

std::u16string ohneSatzzeichen(std::string_view wort) {
  std::u16string aus = zuUtf16(wort);
  const auto zeichen = [](char16_t c) { return u_ispunct(c) != 0; };
  aus.erase(aus.begin(), std::ranges::find_if_not(aus, zeichen));
  while (!aus.empty() && zeichen(aus.back())) aus.pop_back();
  return aus;
}

}  // namespace

GeschwaerzterText::GeschwaerzterText(const std::vector<std::string>& texte, bool auchWorte) {
  std::set<std::u16string> alle;
  for (const std::string& text : texte) {
    const std::vector<std::string> teile = woerter(text);
    const std::u16string ganz = ohneSatzzeichen(verbunden(teile, " "));
    if (ganz.size() >= KURZ || istName(ganz)) alle.insert(ganz);
    if (!auchWorte || teile.size() > 3) continue;
    for (const std::string& teil : teile)
      if (std::u16string wort = ohneSatzzeichen(teil); istName(wort)) alle.insert(std::move(wort));
  }
  std::vector<std::u16string> lange(alle.begin(), alle.end());  // longer ones go first: they hold the others
  std::ranges::stable_sort(lange, std::greater(), &std::u16string::size);
  for (const std::u16string& t : lange) _begriffe.emplace_back(t, Suchart{.ganzesWort = t.size() < KURZ});
}

bool GeschwaerzterText::stehtIn(std::string_view text) const {
  if (leer() || text.empty()) return false;
  const std::u16string t = zuUtf16(text);
  return std::ranges::any_of(_begriffe, [&](const Suchbegriff& b) { return b.stehtIn(t); });
}

std::string GeschwaerzterText::getilgt(std::string_view text) const { return getilgt(text, false); }
std::string GeschwaerzterText::getilgterName(std::string_view name) const { return getilgt(name, true); }

std::string GeschwaerzterText::getilgt(std::string_view text, bool nummern) const {
  std::u16string t = zuUtf16(text);
  for (size_t n = 0; n < _begriffe.size(); ++n) {
    const std::u16string balken = u"▮▮▮" + (nummern ? zuUtf16(std::to_string(n + 1)) : u"");
    const Stellenliste stellen = _begriffe[n].in(t);
    for (size_t i = stellen.size(); i-- > 0;)
      t.replace(size_t(stellen[i].first), size_t(stellen[i].second - stellen[i].first), balken);
  }
  return zuUtf8(t);
}

}  // namespace ostrel
