/*
 * Builds up to two patterns for a name: one for text whose special letters were garbled, one for
 * Polish case endings. The constructor picks the patterns, muster() walks through the words and
 * their separators, wort() handles one word and buchstabe() one letter. A name that is unfit
 * leaves both patterns empty, and stehenIn() then answers false.
 */
#include "grund/namensformen.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <set>

#include "grund/akzente.h"
#include "grund/text.h"
#include "grund/zeichensatz.h"

namespace ostrel {
namespace {

// The letter, or what has become of it.
std::string buchstabe(char16_t c) {
  if (c == 'i') return "[iıİý]";  // "ÞAHÝN"
  if (c < 0x80) return Muster::woertlich(std::string(1, char(c)));
  // A set, since the forms often coincide: for "ü" the lower case form is the letter itself.
  std::set<std::string> formen{"\\?", "\\x{FFFD}"};
  for (const char16_t form : {char16_t(u_tolower(c)), char16_t(u_toupper(c)), ohneAkzente({&c, 1})[0]}) {
    const std::string text = zuUtf8(std::u16string(1, form));
    formen.insert(Muster::woertlich(text));
    for (const std::string& falsch : westeuropaeischGelesen(text)) formen.insert(Muster::woertlich(falsch));
  }
  return "(?:" + verbunden({formen.begin(), formen.end()}, "|") + ")";
}

// In Polish names are declined.
struct Endung {
  std::u16string_view name;
  size_t weg;  // letters of it
  const char* formen;
};
constexpr Endung ENDUNGEN[] = {{u"ski", 2, "(?:k(?:i|a|iego|iemu|im|iej|ą|ich|imi)|cy)"},
                               {u"ska", 2, "(?:k(?:i|a|iego|iemu|im|iej|ą|ich|imi)|cy)"},
                               {u"cki", 2, "(?:k(?:i|a|iego|iemu|im|iej|ą|ich|imi)|cy)"},
                               {u"cka", 2, "(?:k(?:i|a|iego|iemu|im|iej|ą|ich|imi)|cy)"},
                               {u"ek", 2, "(?:ek|k(?:a|owi|iem|u|owie|ów|om))"},
                               {u"ec", 2, "(?:ec|c(?:a|owi|em|u))"},
                               {u"a", 1, "(?:a|y|i|ę|ą|o|ie)"},
                               {u"", 0, "(?:a|owi|em|iem|u|ie|ów|om)?"}};

std::string wort(std::u16string_view name, bool gebeugt) {
  const std::u16string klein = zuUtf16(ostrel::klein(zuUtf8(ohneAkzente(name))));
  // The last entry has an empty name and fits every word, so the search cannot fail. It has to
  // stay last, and "ska" before "a", or "Kowalska" would get the endings of "a".
  const Endung& e = *std::ranges::find_if(ENDUNGEN, [&](const Endung& e) { return klein.ends_with(e.name); });
  std::string aus;
  // "Kowalska" loses two letters and goes on as "Kowals" plus "k(?:i|a|iego…)". The endings
  // include the basic form.
  for (const char16_t c : name.substr(0, name.size() - (gebeugt ? e.weg : 0))) aus += buchstabe(c);
  return gebeugt ? aus + e.formen : aus;
}

Muster muster(std::u16string_view name, bool gebeugt) {
  std::string aus = "(?<!\\p{L})";
  for (size_t von = 0; von < name.size();) {
    const size_t bis = std::min(name.find_first_of(u" -", von), name.size());
    if (bis > von) aus += wort(name.substr(von, bis - von), gebeugt);
    // A name may be broken across lines at a blank or after its hyphen.
    if (bis < name.size()) aus += name[bis] == u'-' ? "-\\n?" : "[ \\t\\n]{1,2}";
    von = bis + 1;
  }
  return Muster(aus + (gebeugt ? "(?!\\p{L})" : ""), {.ohneGrossKlein = true});
}

}  // namespace

Namensformen::Namensformen(std::u16string_view name) {
  constexpr auto GENUG = 3, MEISTE = 60;  // letters that every form has; characters
  const auto schlicht = std::ranges::count_if(name, [](char16_t c) { return c < 0x80 && u_isalpha(c); });
  const bool nurBuchstaben =
      std::ranges::all_of(name, [](char16_t c) { return u_isalpha(c) || c == u' ' || c == u'-'; });
  // "Żółć" has no plain letter at all: its garbled pattern could be nothing but question marks.
  if (!nurBuchstaben || schlicht < GENUG || name.size() > MEISTE) return;
  _gebeugt = muster(name, true);
  if (std::ranges::any_of(name, [](char16_t c) { return c >= 0x80; })) _entstellt = muster(name, false);
}

bool Namensformen::stehenIn(std::u16string_view text) const {
  // Endings count only in Polish text, or "Roman" would be found in "Romana" elsewhere. "ó" is no
  // sign of Polish, as other languages have it too.
  const bool polnisch = text.find_first_of(u"ąęłńśźżŁŚŹŻ") != text.npos;
  return (_entstellt && _entstellt->suchen(text)) || (_gebeugt && polnisch && _gebeugt->suchen(text));
}

}  // namespace ostrel
