#include "engine/von_rechts.h"

#include <unicode/ubidi.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <functional>
#include <memory>
#include <numeric>

namespace ostrel {
namespace {

using Richtungen = std::unique_ptr<UBiDi, decltype(&ubidi_close)>;

// By the rules of Unicode; null when there is no memory.
Richtungen richtungen(std::u16string_view text, bool vonRechts) {
  UErrorCode fehler = U_ZERO_ERROR;
  Richtungen aus(ubidi_open(), ubidi_close);
  if (aus) ubidi_setPara(aus.get(), text.data(), int32_t(text.size()), vonRechts ? 1 : 0, nullptr, &fehler);
  return U_FAILURE(fehler) ? Richtungen(nullptr, ubidi_close) : std::move(aus);
}

bool ziffer(char16_t c) { return c >= u'0' && c <= u'9'; }

// ---------------------------------------------------------------- brackets

constexpr std::u16string_view PAARE[] = {u"()", u"[]", u"{}"};

bool imWort(std::u16string_view text, size_t i) { return i < text.size() && u_isalnum(text[i]); }

// The other one may stand in the next line: "(" has its word behind it, ")" before it.
char16_t einzelne(std::u16string_view text, size_t klammer, std::u16string_view paar) {
  const bool davor = imWort(text, klammer - 1), danach = imWort(text, klammer + 1);
  if (klammer > 0 && klammer + 1 == text.size() && text[klammer - 1] == u' ') return paar[0];
  return davor == danach ? text[klammer] : paar[davor ? 1 : 0];
}

// Of each pair the first one opens, whichever of the two the file calls it.
void klammernPaaren(std::u16string& text, const std::function<bool(size_t)>& einzeln) {
  for (const std::u16string_view paar : PAARE) {
    std::vector<size_t> orte;
    for (size_t i = 0; i < text.size(); ++i)
      if (paar.find(text[i]) != paar.npos && (orte.size() % 2 == 1 || !einzeln(i))) orte.push_back(i);
    // "Levi), David (Cohen), Omar (": the first one closes what the line above has opened.
    const bool vonOben = !orte.empty() && imWort(text, orte[0] - 1) && !imWort(text, orte[0] + 1);
    if (orte.size() % 2 == 1 || vonOben) {
      for (const size_t i : orte) text[i] = einzelne(text, i, paar);
      continue;
    }
    const auto geschachtelt = [&](char16_t oeffnend) {
      int offen = 0;
      return std::ranges::all_of(orte, [&](size_t i) { return (offen += text[i] == oeffnend ? 1 : -1) >= 0; }) &&
             offen == 0;
    };
    if (geschachtelt(paar[0])) continue;
    const bool vertauscht = geschachtelt(paar[1]);
    for (size_t k = 0; k < orte.size(); ++k) {
      char16_t& c = text[orte[k]];
      c = vertauscht ? paar[c == paar[0] ? 1 : 0] : paar[k % 2];
    }
  }
}

// The bracket of "a)" or "12)": it closes none.
bool zaehltAuf(std::u16string_view text, size_t klammer) {
  constexpr size_t LAENGSTE = 2;  // letters or digits
  const auto leer = [&](size_t i) { return i >= text.size() || text[i] == u' '; };
  size_t von = klammer;
  while (von > 0 && (ziffer(text[von - 1]) || buchstabeVonLinks(text[von - 1]) || buchstabeVonRechts(text[von - 1])))
    --von;
  return von < klammer && klammer - von <= LAENGSTE && (von == 0 || leer(von - 1)) && leer(klammer + 1);
}

// ---------------------------------------------------------------- the order

constexpr char16_t RECHTS = u'\u05D0', LINKS = u'a', ARABISCHE_ZAHL = u'\u0660';

// What the rules make of each character. They ask for the letters before a number or a bracket, which in text from the
// right stand behind it: this is answered here.
class Arten {
 public:
  Arten(std::u16string_view sichtbar, bool vonRechts) : _text(sichtbar), _vonRechts(vonRechts), _arten(sichtbar) {
    klammernPaaren(_arten, [](size_t) { return false; });
    for (char16_t& c : _arten) c = buchstabeVonRechts(c) ? RECHTS : buchstabeVonLinks(c) ? LINKS : c;
    vonRechts ? strichAmZeilenende() : klammernHinterWorten();
  }

  std::vector<size_t> folge() {
    std::vector<size_t> aus = vonLinksNachRechts(_arten, _vonRechts);
    constexpr int MEISTE = 4;
    for (int i = 0; i < MEISTE && zahlenBestimmen(aus); ++i) aus = vonLinksNachRechts(_arten, _vonRechts);
    return aus;
  }

 private:
  // The line ends within "Berlin-Mitte": its hyphen stands between "Berlin" and what is read before that.
  void strichAmZeilenende() {
    for (size_t i = 1; i + 1 < _arten.size() && _arten[i] != RECHTS; ++i)
      if (_arten[i] == u'-' && _arten[i - 1] == LINKS && std::u16string_view(u" ()").find(_arten[i + 1]) != _arten.npos)
        _arten[i] = LINKS;
  }

  // "(…)" explains the words before it: "Frau רחל לוי (חיפה)".
  void klammernHinterWorten() {
    const auto istLetter = [](char16_t c) { return c == RECHTS || c == LINKS; };
    for (size_t i = 0; i < _arten.size(); ++i) {
      const size_t zu = _arten[i] == u'(' ? _arten.find(u')', i) : _arten.npos;
      if (zu == _arten.npos) continue;
      const std::u16string_view innen = std::u16string_view(_arten).substr(i, zu - i);
      const auto danach = std::find_if(_arten.begin() + long(zu), _arten.end(), istLetter);
      if (innen.find(RECHTS) != innen.npos && innen.find(LINKS) == innen.npos && danach != _arten.end() &&
          *danach == RECHTS)
        _arten[i] = _arten[zu] = RECHTS;
    }
  }

  // Behind Arabic letters "06-12" are two numbers, behind Hebrew ones it is one. Answers whether that changes the
  // order.
  bool zahlenBestimmen(const std::vector<size_t>& folge) {
    bool arabisch = false, anders = false;
    for (const size_t i : folge) {
      if (_arten[i] == RECHTS || _arten[i] == LINKS) arabisch = u_charDirection(_text[i]) == U_RIGHT_TO_LEFT_ARABIC;
      if (!ziffer(_text[i])) continue;
      const char16_t art = arabisch ? ARABISCHE_ZAHL : _text[i];
      anders = anders || _arten[i] != art;
      _arten[i] = art;
    }
    return anders;
  }

  const std::u16string_view _text;
  const bool _vonRechts;
  std::u16string _arten;
};

}  // namespace

bool gemaltVonRechts(std::u16string_view sichtbar) {
  const auto strebt = [](char16_t c) { return buchstabeVonRechts(c) || buchstabeVonLinks(c); };
  const auto zeichen = [](char16_t c) {
    return std::u16string_view(u".,:;!?،؛؟").find(c) != std::u16string_view::npos;
  };
  const auto erster = std::ranges::find_if(sichtbar, strebt);
  const auto letzter = std::find_if(sichtbar.rbegin(), sichtbar.rend(), strebt);
  if (erster == sichtbar.end() || buchstabeVonRechts(*erster) == buchstabeVonRechts(*letzter))
    return linkslaeufig(sichtbar);
  bool links = zeichen(sichtbar.back()), rechts = zeichen(sichtbar.front());
  // Where the scripts meet: "Name: (3) רבקה" or "Name (3) :רבקה".
  for (auto davor = erster, hier = erster + 1; hier != sichtbar.end(); ++hier) {
    if (!strebt(*hier)) continue;
    if (buchstabeVonRechts(*davor) != buchstabeVonRechts(*hier) && hier - davor > 2) {
      links = links || (zeichen(davor[1]) && davor[2] == u' ');
      rechts = rechts || (zeichen(hier[-1]) && hier[-2] == u' ');
    }
    davor = hier;
  }
  return links == rechts ? linkslaeufig(sichtbar) : rechts;
}

GeleseneZeile zeileLesen(std::u16string_view sichtbar) { return zeileLesen(sichtbar, linkslaeufig(sichtbar)); }

GeleseneZeile zeileLesen(std::u16string_view sichtbar, bool vonRechts) {
  GeleseneZeile aus{.folge = Arten(sichtbar, vonRechts).folge()};
  for (const size_t i : aus.folge) aus.text += sichtbar[i];
  const std::u16string gelesen = aus.text;
  klammernPaaren(aus.text, [&](size_t i) { return zaehltAuf(gelesen, i); });
  for (size_t i = 0; i < gelesen.size(); ++i)
    if (gelesen[i] == u'(' && aus.text[i] == u'(' && zaehltAuf(gelesen, i)) aus.text[i] = u')';
  return aus;
}

std::vector<size_t> vonLinksNachRechts(std::u16string_view gelesen, bool vonRechts) {
  std::vector<size_t> aus(gelesen.size());
  std::iota(aus.begin(), aus.end(), 0);
  const Richtungen bidi = richtungen(gelesen, vonRechts);
  UErrorCode fehler = U_ZERO_ERROR;
  std::vector<int32_t> folge(gelesen.size());
  if (bidi) ubidi_getVisualMap(bidi.get(), folge.data(), &fehler);
  if (!bidi || U_FAILURE(fehler)) return aus;
  std::ranges::copy(folge, aus.begin());
  return aus;
}

std::vector<bool> nachLinks(std::u16string_view gelesen, bool vonRechts) {
  std::vector<bool> aus(gelesen.size());
  if (const Richtungen bidi = richtungen(gelesen, vonRechts))
    for (size_t i = 0; i < gelesen.size(); ++i) aus[i] = ubidi_getLevelAt(bidi.get(), int32_t(i)) % 2 == 1;
  return aus;
}

}  // namespace ostrel
