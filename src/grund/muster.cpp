/*
 * Compiles search patterns with PCRE2 and runs them over UTF-16 texts within fixed limits. The
 * constructor first widens the blanks in the pattern, then keeps the compiled code, which is all
 * that a `Muster` holds. Each search makes a `Lauf`, which mends the text once and owns the memory
 * for results; `alle` uses one for all its matches. Places count in UTF-16 units of the caller's
 * text, even where a mended copy was searched.
 */
#include "grund/muster.h"

// Has to stand before the include: it makes the plain names in the header mean the 16-bit
// functions.
#define PCRE2_CODE_UNIT_WIDTH 16
#include <pcre2.h>

#include "grund/text.h"

namespace ostrel {
namespace {

constexpr uint32_t SCHRITTE = 5'000'000;  // some tenths of a second
// PCRE2 counts this limit in KiB, so it is 64 MiB.
constexpr uint32_t SPEICHER_KIB = 64 * 1024;

PCRE2_SPTR zeichen(std::u16string_view text) { return reinterpret_cast<PCRE2_SPTR>(text.data()); }

// PCRE2's \s knows only ASCII blanks. ([\s\S] still matches everything.)
std::u16string mitAllenLeerzeichen(std::u16string_view muster) {
  // Without brackets, so that it also fits into a class that is already open: "[\s,]" gets the
  // list inside, a bare "\s" gets brackets of its own.
  constexpr std::u16string_view LEER = u"\\s\\xa0\\ufeff\\u2028\\u2029\\p{Zs}";
  std::u16string aus;
  bool inKlasse = false;
  for (size_t i = 0; i < muster.size(); ++i) {
    const char16_t c = muster[i];
    if (c == '[') inKlasse = true;
    if (c == ']') inKlasse = false;
    if (c != '\\' || i + 1 == muster.size()) {
      aus += c;
      continue;
    }
    // An escape is taken as a pair, so "\[" and "\]" do not change `inKlasse`.
    const char16_t art = muster[++i];
    if (art == 's') {
      inKlasse ? aus.append(LEER) : aus.append(u"[").append(LEER).append(u"]");
    } else if (art == 'S' && !inKlasse) {
      aus.append(u"[^").append(LEER).append(u"]");
    } else {
      aus += c;
      aus += art;
    }
  }
  return aus;
}

bool istVorne(char16_t c) { return (c & 0xFC00) == 0xD800; }
bool istHinten(char16_t c) { return (c & 0xFC00) == 0xDC00; }

// Lone surrogates would make PCRE2 refuse the whole text; a replacement character keeps every position.
bool heilen(std::u16string_view text, std::u16string& kopie) {
  for (size_t i = 0; i < text.size(); ++i) {
    if ((text[i] & 0xF800) != 0xD800) continue;
    if (istVorne(text[i]) && i + 1 < text.size() && istHinten(text[i + 1])) {
      ++i;
      continue;
    }
    if (kopie.empty()) kopie = text;
    kopie[i] = 0xFFFD;
  }
  return !kopie.empty();
}

}  // namespace

// One search through one text: the text is checked once, however many matches it has.
struct Muster::Lauf {
  Lauf(const Muster& muster, std::u16string_view roh)
      : code(static_cast<const pcre2_code*>(muster._code.get())),
        text(heilen(roh, kopie) ? std::u16string_view(kopie) : roh),
        daten(pcre2_match_data_create_from_pattern(code, nullptr), pcre2_match_data_free),
        grenzen(pcre2_match_context_create(nullptr), pcre2_match_context_free) {
    if (!daten || !grenzen) throw std::bad_alloc();
    pcre2_set_match_limit(grenzen.get(), SCHRITTE);
    pcre2_set_heap_limit(grenzen.get(), SPEICHER_KIB);
  }

  size_t naechstesZeichen(size_t ort) const {
    return ort + (ort + 1 < text.size() && istVorne(text[ort]) && istHinten(text[ort + 1]) ? 2 : 1);
  }

  // Overwrites `daten` at each call, so all places are copied into the answer before it returns.
  std::optional<MusterTreffer> suchen(size_t ab) const {
    if (ab > text.size()) return {};
    // A start between the halves of a pair moves behind it, because the check that would refuse it
    // is switched off in the call.
    if (ab > 0 && ab < text.size() && istHinten(text[ab])) ++ab;
    const int n = pcre2_match(code, zeichen(text), text.size(), ab, PCRE2_NO_UTF_CHECK, daten.get(), grenzen.get());
    if (n == PCRE2_ERROR_NOMATCH) return {};
    // Every other error ends here, including a limit that was reached.
    if (n < 0) throw MusterFehler("Der Suchausdruck ist zu aufwendig");
    const PCRE2_SIZE* orte = pcre2_get_ovector_pointer(daten.get());
    // "\K" in a look-ahead can put the start behind the end.
    MusterTreffer treffer{{std::min(orte[0], orte[1]), orte[1]}, {}};
    // One entry for each group of the pattern, while `n` goes only as far as the last group that
    // took part. "(a)|(b)" on "a" has two entries and an `n` of 2, so the second stays empty.
    treffer.gruppen.resize(pcre2_get_ovector_count(daten.get()) - 1);
    for (size_t i = 1; i < size_t(n); ++i)
      if (orte[2 * i] != PCRE2_UNSET) treffer.gruppen[i - 1] = std::pair{orte[2 * i], orte[2 * i + 1]};
    return treffer;
  }

  const pcre2_code* code;
  // Must stay before `text`: members are set up in this order, and the initializer of `text` fills
  // the copy and may then point into it.
  std::u16string kopie;
  std::u16string_view text;
  std::unique_ptr<pcre2_match_data, decltype(&pcre2_match_data_free)> daten;
  std::unique_ptr<pcre2_match_context, decltype(&pcre2_match_context_free)> grenzen;
};

Muster::Muster(std::string_view muster, MusterOptionen optionen) {
  const std::u16string text = mitAllenLeerzeichen(zuUtf16(muster));
  uint32_t schalter = PCRE2_UTF | PCRE2_NEVER_BACKSLASH_C | PCRE2_ALT_BSUX | PCRE2_ALLOW_EMPTY_CLASS |
                      PCRE2_MATCH_UNSET_BACKREF | PCRE2_DOLLAR_ENDONLY;
  if (optionen.ohneGrossKlein) schalter |= PCRE2_CASELESS;
  if (optionen.mehrzeilig) schalter |= PCRE2_MULTILINE;
  if (optionen.punktAlles) schalter |= PCRE2_DOTALL;

  const std::unique_ptr<pcre2_compile_context, decltype(&pcre2_compile_context_free)> rahmen(
      pcre2_compile_context_create(nullptr), pcre2_compile_context_free);
  if (!rahmen) throw std::bad_alloc();
  // "\r", "\n" and both together each count as one line break, for "^", "$" and ".".
  pcre2_set_newline(rahmen.get(), PCRE2_NEWLINE_ANYCRLF);
  pcre2_set_compile_extra_options(rahmen.get(), PCRE2_EXTRA_ALT_BSUX);

  int fehler = 0;
  PCRE2_SIZE stelle = 0;
  pcre2_code* code = pcre2_compile(zeichen(text), text.size(), schalter, &fehler, &stelle, rahmen.get());
  if (!code) throw MusterFehler("Ungültiger Ausdruck");
  // Copies of a `Muster` share the code, and the last one frees it.
  _code = std::shared_ptr<const void>(
      code, [](const void* p) { pcre2_code_free(static_cast<pcre2_code*>(const_cast<void*>(p))); });
}

// "a.b" becomes "a\.b". A "-" is not escaped, so the result belongs outside a class.
std::string Muster::woertlich(std::string_view text) {
  std::string aus;
  for (const char c : text) {
    if (std::string_view("\\^$.|?*+()[]{}").find(c) != std::string_view::npos) aus += '\\';
    aus += c;
  }
  return aus;
}

std::optional<MusterTreffer> Muster::suchen(std::u16string_view text, size_t ab) const {
  return Lauf(*this, text).suchen(ab);
}

std::vector<MusterTreffer> Muster::alle(std::u16string_view text, size_t hoechstens) const {
  const Lauf lauf(*this, text);
  std::vector<MusterTreffer> aus;
  for (size_t ab = 0; aus.size() < hoechstens;) {
    std::optional<MusterTreffer> treffer = lauf.suchen(ab);
    if (!treffer) break;
    ab = std::max(ab, treffer->bis);
    // An empty match would be found again at the same place forever. "a*" in "baa" matches empty
    // at 0, then 1 to 3, then empty at 3; the next start, 4, is behind the end and stops the loop.
    if (treffer->von == treffer->bis) ab = lauf.naechstesZeichen(ab);
    aus.push_back(std::move(*treffer));
  }
  return aus;
}

std::vector<std::string> Muster::teile(std::string_view utf8) const {
  const std::u16string text = zuUtf16(utf8);
  const std::optional<MusterTreffer> treffer = suchen(text);
  if (!treffer) return {};
  const auto stueck = [&](size_t von, size_t bis) { return zuUtf8(std::u16string_view(text).substr(von, bis - von)); };
  std::vector<std::string> aus{stueck(treffer->von, treffer->bis)};
  // A group that took no part still gets its entry, so group 2 is at index 2 in any case.
  for (const auto& g : treffer->gruppen) aus.push_back(g ? stueck(g->first, g->second) : std::string());
  return aus;
}

}  // namespace ostrel
