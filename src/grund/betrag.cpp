/*
 * Reads amounts from text and judges what signs and parentheses mean in tables. A text is first
 * brought to uniform signs, then `Schale` peels off sign, parentheses, unit and side until
 * `zahlenTeil` gets the bare digits and marks. A text such as "1.234" keeps both readings;
 * `dezimalzeichenAus` finds the usual mark among many amounts, and `Betrag::mit` settles the
 * reading by a given mark. The two table functions go column by column, section by section, and
 * return cells whose sign or parentheses do not mean a debt.
 */
#include "grund/betrag.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>

#include "grund/muster.h"
#include "grund/text.h"
#include "grund/zahl.h"

namespace ostrel {
namespace {

// Longer ones first: "Euro 50" begins with "EUR", too.
constexpr std::string_view EINHEITEN[] = {"€",   "Euro", "EUR", "US$", "USD", "$",  "£",   "GBP", "CHF", "SFr.", "Fr.",
                                          "TRY", "TL",   "₺",   "PLN", "zł",  "Kč", "CZK", "Ft",  "HUF", "RON",  "lei",
                                          "kr.", "kr",   "SEK", "NOK", "DKK", "₴",  "UAH", "¥",   "%"};
// Compared with their case, unlike the units: "5,00 s" has no side and is no amount.
constexpr std::string_view SEITEN[] = {"CR", "DR", "S", "H"};

// One sign for each meaning: "-" for all dashes, "'" for all apostrophes, a blank for all blanks within a line.
std::string vereinheitlicht(std::string_view text) {
  constexpr std::u32string_view striche = U"-−‐‑‒–—﹣－", apostrophe = U"'’ʼ´";
  std::u32string aus;
  for (const char32_t c : zuUtf32(getrimmt(text))) {
    if (u_charType(UChar32(c)) == U_FORMAT_CHAR) continue;  // marks of direction and the like
    aus += striche.find(c) != striche.npos               ? U'-'
           : apostrophe.find(c) != apostrophe.npos       ? U'\''
           : u_charType(UChar32(c)) == U_SPACE_SEPARATOR ? U' '
                                                         : c;
  }
  return zuUtf8(aus);
}

// True for an empty text as well, which `zahlenTeil` needs for numbers without decimals.
bool nurZiffern(std::string_view t) { return t.find_first_not_of("0123456789") == std::string_view::npos; }

// "1.234.567" without its marks; nothing when they do not part groups of three digits.
std::optional<std::string> ohneGruppen(const std::string& text) {
  const size_t erste = text.find_first_not_of("0123456789");
  if (erste == std::string::npos) return text;
  if (std::string_view(" .,'").find(text[erste]) == std::string_view::npos) return {};
  const std::vector<std::string> gruppen = geteilt(text, text.substr(erste, 1));
  // The first group has one to three digits and no leading zero, so "0.123" and "1234.567" are not
  // grouped. A group such as "2,3" in "1.2,3" also has three characters; the check for digits
  // below turns it away.
  const bool gut = !gruppen[0].empty() && gruppen[0].size() <= 3 && gruppen[0][0] != '0' &&
                   std::all_of(gruppen.begin() + 1, gruppen.end(), [](const auto& g) { return g.size() == 3; });
  std::string ziffern = verbunden(gruppen, "");
  return gut && nurZiffern(ziffern) ? std::optional(std::move(ziffern)) : std::nullopt;
}

// Digits and their marks alone.
std::optional<Betrag> zahlenTeil(const std::string& t) {
  if (t.empty() || !(t.back() >= '0' && t.back() <= '9')) return {};
  Betrag aus;
  std::string ganze = t, bruch;
  if (const size_t letzte = t.find_last_of(".,"); letzte != std::string::npos) {
    const char marke = t[letzte], andere = marke == '.' ? ',' : '.';
    // In "1.234.567" the last mark occurs twice, so it parts groups and the other one must be the
    // decimal mark. In "1.234,56" the comma occurs once: the whole part is "1.234", the decimals
    // are "56".
    const bool gruppen = t.find(marke) != letzte;  // a decimal mark stands there once
    aus.dezimal = gruppen ? andere : marke;
    if (!gruppen) {
      ganze = letzte == 0 ? "0" : t.substr(0, letzte);
      bruch = t.substr(letzte + 1);
      // Only a single mark in the whole text leaves a doubt: "1.234" gets 1.234 as `wert` and 1234
      // as `gruppiert`. "12.34" and "0.123" form no groups and stay clear.
      if (nurZiffern(ganze))
        if (const auto alles = ohneGruppen(t)) aus.gruppiert = zahlLesen(*alles);
    }
  }
  const auto ziffern = ohneGruppen(ganze);
  const auto wert =
      ziffern && nurZiffern(bruch) ? zahlLesen(*ziffern + "." + (bruch.empty() ? "0" : bruch)) : std::nullopt;
  if (!wert) return {};
  aus.wert = *wert;
  aus.stellen = int(bruch.size());
  return aus;
}

// What stands around the number, taken off from outside to inside; each kind may stand there once.
class Schale {
 public:
  explicit Schale(std::string text) : _rest(std::move(text)) {}

  // Each round takes one thing off, the front before the back, and trims. What is left must be
  // digits and marks alone, otherwise the text is no amount.
  std::optional<Betrag> lesen() {
    while (vorn() || hinten()) _rest = getrimmt(_rest);
    auto aus = zahlenTeil(_rest);
    if (!aus) return {};
    if (_ohneCent != 0 && (aus->dezimal == 0 || aus->gruppiert)) {
      // There are no cents: a mark within "1.250.-" parts thousands.
      const char marke = !aus->gruppiert ? _ohneCent : aus->dezimal == '.' ? ',' : '.';
      *aus = aus->mit(marke);
      // In "1.250.-" the rest is "1.250" with both readings; the mark becomes the comma and the
      // value 1250. "850,-" has just one reading and only learns its mark.
      aus->dezimal = marke;
    }
    const bool kaufmaennisch = _seite == "S" || _seite == "H";
    // S and H count only behind an amount with clear decimals: "12,50 S" is one, "12 S" and "1.234
    // S" are not.
    if (kaufmaennisch && (aus->stellen == 0 || aus->gruppiert)) return {};
    if (_minus || (!_seite.empty() && _seite != "H")) {
      // Subtracting from 0 instead of negating keeps "(0,00)" from becoming a negative zero.
      aus->wert = 0 - aus->wert;
      if (aus->gruppiert) aus->gruppiert = 0 - *aus->gruppiert;
    }
    aus->einheit = std::move(_einheit);
    aus->seite = std::move(_seite);
    return aus;
  }

 private:
  std::string _rest, _einheit, _seite;
  bool _vorzeichen = false, _minus = false, _klammern = false;
  char _ohneCent = 0;  // the decimal mark of "850,-"

  bool vorn() {
    if (_rest.empty()) return false;
    if (!_vorzeichen && (_rest[0] == '-' || _rest[0] == '+')) return zeichen(_rest[0], 0);
    // Parentheses set the minus, and a sign within them cannot undo it: "(-50)" is -50. With a
    // sign in front, as in "-(50)", they are not taken off.
    if (!_klammern && !_vorzeichen && _rest[0] == '(' && _rest.back() == ')') {
      _klammern = _minus = true;
      _rest = _rest.substr(1, _rest.size() - 2);
      return true;
    }
    return einheit([&](std::string_view e) {
      return gleich(std::string_view(_rest).substr(0, e.size()), e) ? 0 : std::string::npos;
    });
  }

  bool hinten() {
    if (_rest.size() < 2) return false;
    // "850,-" and "850,--" have no cents.
    if (const size_t ort = _rest.find_last_not_of('-');
        _rest.back() == '-' && ort != std::string::npos && ort > 0 && (_rest[ort] == ',' || _rest[ort] == '.')) {
      // This must come before the test for a trailing sign, which would take the dash as a minus
      // and leave "850,", no number.
      _ohneCent = _rest[ort];
      _rest.resize(ort);
      return true;
    }
    if (!_vorzeichen && !_klammern && (_rest.back() == '-' || _rest.back() == '+'))
      return zeichen(_rest.back(), _rest.size() - 1);
    if (_seite.empty() && !_vorzeichen && !_klammern)
      for (const std::string_view s : SEITEN)
        if (_rest.ends_with(s)) {
          _seite = s;
          _rest.resize(_rest.size() - s.size());
          return true;
        }
    return einheit([&](std::string_view e) {
      const size_t ort = _rest.size() - std::min(e.size(), _rest.size());
      return gleich(std::string_view(_rest).substr(ort), e) ? ort : std::string::npos;
    });
  }

  bool zeichen(char c, size_t ort) {
    _vorzeichen = true;
    _minus = _minus || c == '-';
    _rest.erase(ort, 1);
    return true;
  }

  template <class F>
  bool einheit(F&& ort) {
    // Only one unit is taken, so "€ 50 EUR" is no amount.
    if (!_einheit.empty()) return false;
    for (const std::string_view e : EINHEITEN)
      if (const size_t bei = ort(e); bei != std::string::npos) {
        _einheit = _rest.substr(bei, e.size());
        _rest.erase(bei, e.size());
        return true;
      }
    return false;
  }

  // Ignores case for ASCII letters only; the bytes of letters such as "č" must match exactly.
  static bool gleich(std::string_view a, std::string_view b) {
    const auto klein = [](char c) { return c >= 'A' && c <= 'Z' ? char(c + 'a' - 'A') : c; };
    return std::ranges::equal(a, b, {}, klein, klein);
  }
};

}  // namespace

// With ',' "1.234" becomes 1234 without decimals; with '.' it stays 1.234. Either way the second
// reading is dropped, and an amount that had none keeps its value.
Betrag Betrag::mit(char zeichen) const {
  Betrag aus = *this;
  if (aus.gruppiert && dezimal != zeichen) {
    aus.wert = *gruppiert;
    aus.stellen = 0;
    aus.dezimal = zeichen;
  }
  aus.gruppiert.reset();
  return aus;
}

std::optional<Betrag> betragLesen(std::string_view text) {
  std::string t = vereinheitlicht(text);
  if (t.find_first_of("0123456789") == t.npos) return {};  // each word of a page is asked
  return Schale(std::move(t)).lesen();
}

// A row without any digit ends a section. Within one, each column gathers its cells with a sign
// and those in doubt, and they are reported only if some number there does not look like money.
std::set<std::pair<size_t, size_t>> bewerteteZahlen(const std::vector<std::vector<std::string>>& tabelle) {
  constexpr const char* ZIFFERN = "0123456789";
  const auto hatZiffern = [](const std::string& text) { return text.find_first_of(ZIFFERN) != std::string::npos; };
  const auto beginntBereich = [](const std::vector<std::string>& reihe, size_t c) {  // "0,50 -" beside "0,90"
    if (c + 1 >= reihe.size() || !getrimmt(reihe[c]).ends_with(" -")) return false;
    const auto von = betragLesen(getrimmt(ersetzt(reihe[c], "-", ""))), bis = betragLesen(reihe[c + 1]);
    return von && bis && von->einheit.empty() && von->wert < bis->wert;
  };
  // What is normal stands beside the value: "3,4-   3,6 - 5,0", "(14,2)   <14".
  const auto nenntBereich = [](const std::vector<std::string>& reihe) {
    static const Muster BEREICH("(?<![\\d.,\\-])\\d+[.,]\\d+ ?[\\-–—] ?\\d+(?:[.,]\\d+)?$|^[<>≤≥] ?\\d");
    return std::ranges::any_of(reihe, [](const std::string& t) { return !BEREICH.teile(t).empty(); });
  };
  std::set<std::pair<size_t, size_t>> aus;
  size_t spalten = 0;
  for (const auto& reihe : tabelle) spalten = std::max(spalten, reihe.size());
  for (size_t c = 0; c < spalten; ++c) {
    std::vector<std::pair<size_t, size_t>> mitZeichen, unklare;  // since the last heading; the latter: "3,4-", "(14,2)"
    bool geld = true;
    // Goes one step past the last row, so that the last section is closed as well.
    for (size_t r = 0; r <= tabelle.size(); ++r) {
      if (r == tabelle.size() || std::ranges::none_of(tabelle[r], hatZiffern)) {
        std::erase_if(unklare, [&](const auto& zelle) { return !nenntBereich(tabelle[zelle.first]); });
        if (!geld) aus.insert(mitZeichen.begin(), mitZeichen.end());
        if (!geld) aus.insert(unklare.begin(), unklare.end());
        mitZeichen.clear();
        unklare.clear();
        geld = true;
        continue;
      }
      const std::string text = c < tabelle[r].size() ? getrimmt(tabelle[r][c]) : "";
      const auto b = betragLesen(text);
      if (!b || !b->einheit.empty()) continue;
      const size_t ende = text.find_last_of(ZIFFERN) + 1;
      // The dash belongs to a range here, whatever the rest of the column looks like, so the cell
      // is reported at once and does not count as evidence.
      if (beginntBereich(tabelle[r], c)) {
        aus.emplace(r, c);
        continue;
      }
      const bool zeichen = !b->seite.empty() || (ende < text.size() && text[ende] == ' ');
      if (zeichen)
        mitZeichen.emplace_back(r, c);
      else if (const std::string z = vereinheitlicht(text.substr(ende)); z == "-" || z == "+" || text[0] == '(')
        unklare.emplace_back(r, c);
      // One number is enough: "11,9" with one decimal, "0,125" with three, or a whole number with
      // a sign set apart, as "140 +". Two decimals prove nothing, nor does "1.234", which may be
      // grouped.
      if (!b->gruppiert && (b->stellen == 1 || b->stellen > 2 || (zeichen && b->dezimal == 0))) geld = false;
    }
  }
  return aus;
}

// Leaves a minus in place: "-(50,00)" becomes "-50,00", which `betragLesen` can read, while it
// refuses the form with parentheses.
std::string ohneKlammern(std::string_view text) { return ersetzt(ersetzt(text, "(", ""), ")", ""); }

// In each column a text that is no amount counts as a heading and starts a new section; empty
// cells and lone dashes do not. The cells in parentheses below it are reported or dropped
// together.
std::set<std::pair<size_t, size_t>> eingeklammerteZahlen(const std::vector<std::vector<std::string>>& tabelle) {
  constexpr size_t WENIGSTE = 2;  // of a column that has nothing else
  static const Muster KLAMMERN("^-? ?\\(.+\\)$"),
      VORJAHR("^\\(|vorjahr|(?<!\\p{L})vj\\.?(?!\\p{L})|prior|previous|last year", {.ohneGrossKlein = true});
  std::set<std::pair<size_t, size_t>> aus;
  size_t spalten = 0;
  for (const auto& reihe : tabelle) spalten = std::max(spalten, reihe.size());
  for (size_t c = 0; c < spalten; ++c) {
    std::vector<std::pair<size_t, size_t>> hier;  // below the last heading
    bool vorjahr = false, minus = false, andere = false, komma = true;
    const auto fertig = [&] {
      // A minus before one pair of parentheses shows that they are not the sign themselves, even
      // beside plain amounts. Otherwise no plain amount may stand there, and either the heading
      // speaks of last year or at least two cells have no point as decimal mark.
      if (minus || (!andere && (vorjahr || (komma && hier.size() >= WENIGSTE)))) aus.insert(hier.begin(), hier.end());
      hier.clear();
      minus = andere = false;
      komma = true;
    };
    for (size_t r = 0; r < tabelle.size(); ++r) {
      const std::string text = c < tabelle[r].size() ? vereinheitlicht(tabelle[r][c]) : "";
      if (text.empty() || text == "-") continue;  // nothing stands there
      const bool geklammert = !KLAMMERN.teile(text).empty();
      const auto betrag = betragLesen(geklammert ? ohneKlammern(text) : text);
      if (!betrag) {
        // Must run before `vorjahr` changes, because the cells gathered so far belong to the
        // heading above them.
        fertig();
        vorjahr = !VORJAHR.teile(text).empty();
      } else if (geklammert) {
        hier.emplace_back(r, c);
        minus = minus || text[0] == '-';
        komma = komma && betrag->dezimal != '.';
      } else {
        andere = true;
      }
    }
    fertig();
  }
  return aus;
}

std::optional<Betrag> gemischteZahlLesen(std::string_view text) {
  std::u32string t = zuUtf32(vereinheitlicht(text));
  const double bruch = t.empty() ? 0 : u_getNumericValue(UChar32(t.back()));
  // Digits have whole values and characters without a number a negative one, so only a fraction
  // sign gets through.
  if (bruch <= 0 || bruch >= 1) return {};
  t.pop_back();
  const bool minus = !t.empty() && t[0] == U'-';
  const std::string ganze = getrimmt(zuUtf8(t.substr(minus ? 1 : 0)));
  const auto wert = ganze.empty() ? 0 : nurZiffern(ganze) ? zahlLesen(ganze) : std::nullopt;
  if (!wert) return {};
  constexpr int MEISTE = 3;
  int stellen = 1;
  // Counts the decimals the fraction needs: "½" 1, "¼" 2, "⅛" 3. "⅓" never comes out even and
  // stops at 3.
  for (double rest = 10 * bruch; stellen < MEISTE && rest != std::floor(rest); rest *= 10) ++stellen;
  return Betrag{.wert = (minus ? -1 : 1) * (*wert + bruch), .stellen = stellen};
}

// Amounts with two readings have no vote, nor do those without a mark. "1.234.567" counts for the
// comma. A tie, as with an empty list, gives `sonst`.
char dezimalzeichenAus(const std::vector<Betrag>& betraege, char sonst) {
  const auto zahl = [&](char c) {
    return std::ranges::count_if(betraege, [&](const Betrag& b) { return !b.gruppiert && b.dezimal == c; });
  };
  const auto punkte = zahl('.'), kommas = zahl(',');
  return punkte == kommas ? sonst : punkte > kommas ? '.' : ',';
}

}  // namespace ostrel
