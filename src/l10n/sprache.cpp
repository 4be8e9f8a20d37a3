/*
 * Holds the active language and looks up texts and number formats by it. tr takes the language's
 * index, finds the German key in the sorted table, picks a plural form, cuts off the "##" part and
 * fills in the values. The index is one atomic shared by all threads, settled from the environment
 * on first use or by einstellen. Typed numbers go the other way: betragLesen finds the possible
 * readings, and the language chooses between them.
 */
#include "l10n/sprache.h"

#include <algorithm>
#include <atomic>
#include <charconv>
#include <cstdlib>

#include "grund/betrag.h"
#include "grund/text.h"
#include "grund/zahl.h"
#include "l10n/fremde_worte.h"
#include "l10n/tafel.h"

namespace ostrel {
namespace {

// An index into Sprache::namen(). German is 0 and has no column in the table, so a language's
// column and plural rule are at its index minus one.
constexpr int ENGLISCH = 1;
using Namen = std::vector<std::pair<std::string, std::string>>;

int indexVon(std::string_view kuerzel) {
  const Namen& namen = Sprache::namen();
  const auto it = std::find_if(namen.begin(), namen.end(), [&](const auto& n) { return n.first == kuerzel; });
  return it == namen.end() ? -1 : int(it - namen.begin());
}

int systemSprache() {
  for (const char* name : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
    const char* wert = std::getenv(name);
    // The first variable that is not empty decides, even if its language is unknown: LC_ALL=nl_NL
    // gives English, whatever LANG says.
    if (!wert || !*wert) continue;
    const std::string_view text = wert;
    // "fr_FR.UTF-8" is cut to "fr"; a value without any of these marks is taken whole.
    const int index = indexVon(text.substr(0, text.find_first_of("_.@-")));
    return index < 0 ? ENGLISCH : index;
  }
  return ENGLISCH;
}

std::atomic<int> aktive{-1};  // -1: not yet decided

int aktiverIndex() {
  int index = aktive.load(std::memory_order_relaxed);
  if (index >= 0) return index;
  index = systemSprache();
  aktive = index;
  return index;
}

// The plural form for the number in the first value; the last one when there is none.
std::string_view form(std::string_view formen, int sprache, const std::vector<std::string>& werte) {
  if (formen.find('\0') == formen.npos) return formen;
  unsigned long zahl = 0;
  const std::string_view wert = werte.empty() ? std::string_view() : werte[0];
  const auto [ende, fehler] = std::from_chars(wert.data(), wert.data() + wert.size(), zahl);
  const bool gezaehlt = fehler == std::errc() && ende == wert.data() + wert.size();
  // Counts the forms to skip. Without a whole number, as for "1.5" or no value, it starts at the
  // length of the text, more than there are separators, and the loop ends at the last form.
  for (size_t uebrig = gezaehlt ? mehrzahlRegeln[sprache - 1](zahl) : formen.size(); uebrig > 0; --uebrig) {
    const size_t trenner = formen.find('\0');
    if (trenner == formen.npos) break;
    formen.remove_prefix(trenner + 1);
  }
  return formen.substr(0, formen.find('\0'));
}

std::string_view uebersetzt(std::string_view deutsch, int sprache, const std::vector<std::string>& werte) {
  const auto* ende = textTafel + textAnzahl;
  // The binary search depends on the table being sorted by the bytes of the German text. A missing
  // translation falls back to English with English plural rules, then to the key itself.
  const auto* zeile = std::lower_bound(textTafel, ende, deutsch,
                                       [](const TafelZeile& z, std::string_view text) { return z.deutsch < text; });
  if (zeile == ende || zeile->deutsch != deutsch) return deutsch;
  if (const auto text = zeile->uebersetzt[sprache - 1]; !text.empty()) return form(text, sprache, werte);
  const auto englisch = zeile->uebersetzt[ENGLISCH - 1];
  return englisch.empty() ? deutsch : form(englisch, ENGLISCH, werte);
}

}  // namespace

bool sagtIrgendwo(std::string_view deutsch, std::string_view text) {
  const auto ohneSinn = [](std::string_view t) { return t.substr(0, t.find("##")); };
  if (ohneSinn(deutsch) == text) return true;
  // German was compared above. No values are passed, so of a text with plural forms it is the last
  // one that is compared.
  for (int sprache = 1; sprache < int(Sprache::namen().size()); ++sprache)
    if (ohneSinn(uebersetzt(deutsch, sprache, {})) == text) return true;
  return false;
}

std::string tr(std::string_view deutsch, const std::vector<std::string>& werte) {
  const int sprache = aktiverIndex();
  std::string_view text = sprache == 0 ? deutsch : uebersetzt(deutsch, sprache, werte);
  // Cut after the lookup, as the part behind "##" belongs to the key, and before filling, so that
  // a value containing "##" stays whole.
  text = text.substr(0, text.find("##"));
  return werte.empty() ? std::string(text) : gefuellt(text, werte);
}

std::string zahlText(int nachkommastellen, double zahl) {
  return ersetzt(festText(zahl, nachkommastellen), ".", Sprache::dezimalzeichen());
}

std::string kurzeZahl(double zahl, int nachkommastellen) {
  return ersetzt(zahlText(zahl, nachkommastellen), ".", Sprache::dezimalzeichen());
}

std::optional<double> getippteZahl(std::string_view text, bool ganz) {
  std::string t = getrimmt(text);
  if (t.size() > 1 && (t.ends_with('.') || t.ends_with(','))) t.pop_back();  // while it is being typed
  const auto betrag = betragLesen(t);
  if (!betrag) return {};
  // For whole numbers a grouped reading wins if there is one: "1,250" is 1250 in any language.
  // Otherwise the active decimal mark decides, and in German it is 1.25.
  return ganz && betrag->gruppiert ? *betrag->gruppiert : betrag->mit(Sprache::dezimalzeichen()[0]).wert;
}

std::optional<double> getippteZahl(std::string_view text, bool ganz, double von, double bis) {
  const auto passt = [&](double w) { return w >= von && w <= bis; };
  const auto wert = getippteZahl(text, ganz);
  if (!wert || passt(*wert)) return wert;
  const auto betrag = betragLesen(getrimmt(text));
  // If the other reading does not fit either, the first one is returned although it is out of
  // range, so a caller still has to check the limits.
  return betrag && passt(betrag->wert) ? betrag->wert : wert;
}

const Namen& Sprache::namen() {
  // The order is fixed: it has to match the table's columns and ENGLISCH.
  static const Namen namen = {{"de", "Deutsch"},  {"en", "English"},   {"es", "Español"}, {"fr", "Français"},
                              {"it", "Italiano"}, {"pt", "Português"}, {"tr", "Türkçe"}};
  return namen;
}

void Sprache::einstellen(std::string kuerzel) {
  const int index = indexVon(kuerzel);
  // An unknown code counts like an empty one, and the environment is read again.
  aktive = index < 0 ? systemSprache() : index;
}

std::string Sprache::aktiv() { return namen()[size_t(aktiverIndex())].first; }
std::string Sprache::dezimalzeichen() { return aktiverIndex() == ENGLISCH ? "." : ","; }
bool Sprache::rechtstexteEnglisch() { return aktiverIndex() != 0; }

}  // namespace ostrel
