/*
 * Compares an old and a new text and works out which characters stayed, which are new and what the
 * single changes are. The comparison starts from Textunterschied, which cuts off the equal
 * beginning and end; herkunft applies it between matching words and gives one entry per new
 * character, and unterschiede joins those entries into separate changes. The constructor that
 * takes Texteingaben and geaenderteAdressen build on unterschiede in turn. Ranges are half-open
 * and count char32_t characters. The small tests for signs and scripts, and neueGrenze, look at
 * the characters alone.
 */
#include "data/seiteninhalt/text/textunterschied.h"

#include <algorithm>
#include <cstdint>

#include "grund/symbolschrift.h"
#include "grund/text.h"

namespace ostrel {

namespace {

struct Wort {
  size_t von = 0, bis = 0;
};

// The subtraction is unsigned, so whatever lies below 'a' wraps to a huge number and one
// comparison is enough. Above 0xBF everything counts as a letter, signs such as dashes too.
bool istBuchstabe(char32_t c) { return (c | 32) - 'a' < 26 || c > 0xBF; }

// An East Asian character is a word by itself: it ends the word before it and leaves none open for
// what follows.
std::vector<Wort> woerter(std::u32string_view text, size_t von, size_t bis) {
  std::vector<Wort> aus;
  bool offen = false;
  for (size_t i = von; i < bis; ++i) {
    const bool einzeln = istOstasiatisch(text[i]);
    if (trenntWoerter(text[i])) {
      offen = false;
    } else if (!offen || einzeln) {
      aus.push_back({i, i + 1});
      offen = !einzeln;
    } else {
      aus.back().bis = i + 1;
    }
  }
  return aus;
}

// The longest common sequence of words, as pairs of indices.
std::vector<std::pair<size_t, size_t>> gemeinsame(std::u32string_view alt, const std::vector<Wort>& a,
                                                  std::u32string_view neu, const std::vector<Wort>& b) {
  // The limit bounds the table and also its numbers: the shorter side has at most 2000 words,
  // which fits into uint16_t. Beyond it no word counts as common, and the caller compares the
  // whole stretch as one piece.
  constexpr size_t ZU_VIEL = 4'000'000;
  const size_t n = a.size(), m = b.size();
  if (n == 0 || m == 0 || n * m > ZU_VIEL) return {};
  const auto gleich = [&](size_t i, size_t j) {
    return alt.substr(a[i].von, a[i].bis - a[i].von) == neu.substr(b[j].von, b[j].bis - b[j].von);
  };
  // The extra row and column stay zero and stand for an exhausted text, so i + 1 and j + 1 are
  // valid indices.
  std::vector<uint16_t> laenge((n + 1) * (m + 1));  // of the sequence in what follows
  const auto feld = [&](size_t i, size_t j) -> uint16_t& { return laenge[i * (m + 1) + j]; };
  // Filled from the end, so that the walk below can go forwards and yield its pairs in ascending
  // order, as herkunft needs them.
  for (size_t i = n; i-- > 0;)
    for (size_t j = m; j-- > 0;)
      feld(i, j) = gleich(i, j) ? uint16_t(feld(i + 1, j + 1) + 1) : std::max(feld(i + 1, j), feld(i, j + 1));
  std::vector<std::pair<size_t, size_t>> aus;
  for (size_t i = 0, j = 0; i < n && j < m;) {
    if (gleich(i, j))
      aus.emplace_back(i++, j++);
    else if (feld(i + 1, j) >= feld(i, j + 1))
      ++i;
    else
      ++j;
  }
  return aus;
}

}  // namespace

bool istListenzeichen(std::u32string_view wort) {
  constexpr std::u32string_view PUNKTE = U"•‣◦▪▫●○■□◆★►▶→➔➜➢➤✓✔✕✖✗✘☐☑☒·∙⋅–—-*";
  constexpr char32_t SYMBOLE = 0xF020, ENDE = 0xF100;  // the codes of symbol fonts
  constexpr char32_t TEX = 0x88;                       // the bullet of fonts whose letters have no names
  if (wort.size() == 1)
    return PUNKTE.find(wort[0]) != PUNKTE.npos || (wort[0] >= SYMBOLE && wort[0] < ENDE) || wort[0] == TEX;
  if (wort.size() < 2 || (wort.back() != '.' && wort.back() != ')')) return false;
  wort.remove_suffix(1);
  // One character is left at least, as the word had two or more before its last was cut off.
  if (wort[0] == '(') wort.remove_prefix(1);
  const auto ziffer = [](char32_t c) { return c >= '0' && c <= '9'; };
  // Up to two digits or a single letter: "12." and "(a)" pass, "123." and "ab)" do not.
  return (wort.size() < 3 && std::ranges::all_of(wort, ziffer)) || (wort.size() == 1 && (wort[0] | 32) - 'a' < 26);
}

bool istAnkreuzzeichen(std::u32string_view wort) {
  constexpr std::u16string_view HAKEN = u"□☐☑☒✓✔✕✖✗✘";
  // The range is tested before the cast, which would otherwise cut 0x125A1 down to 0x25A1, an
  // empty box.
  return wort.size() == 1 && wort[0] < 0x10000 && HAKEN.find(ausSymbolschrift(char16_t(wort[0]))) != HAKEN.npos;
}

bool istOstasiatisch(char32_t c) {
  // The gap from 0x3130 to 0x318F holds Korean letters, and Korean syllables from 0xAC00 lie
  // outside these ranges: Korean puts blanks between its words.
  return (c >= 0x2E80 && c < 0xA4D0 && !(c >= 0x3130 && c < 0x3190)) || (c >= 0xF900 && c < 0xFB00) ||
         (c >= 0xFE30 && c < 0xFE50) || (c >= 0xFF00 && c < 0xFFF0) || (c >= 0x20000 && c < 0x40000);
}

Textunterschied::Textunterschied(std::u32string_view alt, std::u32string_view neuerText) {
  const size_t kurz = std::min(alt.size(), neuerText.size());
  while (von < kurz && alt[von] == neuerText[von]) ++von;
  // Bounded by what the common beginning left over, so that no character counts twice: "aa" to
  // "aaa" gives an insertion at 2, not an overlap.
  size_t gleich = 0;  // at the end
  while (gleich < kurz - von && alt[alt.size() - 1 - gleich] == neuerText[neuerText.size() - 1 - gleich]) ++gleich;
  bis = alt.size() - gleich;
  neu = neuerText.substr(von, neuerText.size() - gleich - von);

  // Whole words came or went: "70 or " before "740", not "0 or 7" in the middle of that.
  const bool dazu = von == bis;
  const std::u32string_view text = dazu ? neuerText : alt;
  const size_t weite = dazu ? neu.size() : bis - von;
  // Only a pure insertion or deletion can be shifted without changing the result, and only one
  // with a blank in it can hold whole words. Equal texts leave here too, with an empty range.
  if ((!dazu && !neu.empty()) || std::ranges::none_of(text.substr(von, weite), trenntWoerter)) return;
  const auto endetBei = [&](size_t i) { return i == text.size() || trenntWoerter(text[i]); };
  if (endetBei(von) && endetBei(von + weite)) return;  // " or 70 euros" behind "740 euros"
  // The run may move left by one as long as the character it takes in equals the one it gives up.
  // From "740" to "70 or 740" the run is "0 or 7" at 1; the 7 before it equals its last character,
  // so it becomes "70 or " at 0.
  size_t anfang = von;
  while (anfang > 0 && !trenntWoerter(text[anfang - 1]) && text[anfang - 1] == text[anfang - 1 + weite]) --anfang;
  // The start of the word was not reached, so the shortest change stays as it is.
  if (anfang > 0 && !trenntWoerter(text[anfang - 1])) return;
  von = anfang;
  bis = dazu ? von : von + weite;
  if (dazu) neu = neuerText.substr(von, weite);
}

Textunterschied::Textunterschied(const std::u32string& alt, const std::u32string& neuerText,
                                 const Texteingaben& eingaben)
    : Textunterschied(alt, neuerText) {
  if (eingaben.empty()) return;
  const std::vector<Textunterschied> alle = unterschiede(alt, neuerText, eingaben);
  if (alle.empty()) return;
  von = alle.front().von;
  bis = alle.back().bis;
  // Behind the last change both texts are equally long, so the end in the new text is counted from
  // the back. The words between the first and the last change become part of `neu`.
  neu = neuerText.substr(von, neuerText.size() - (alt.size() - bis) - von);
}

namespace {

// The words that nobody touched, and where they are in the new text. None when the texts tell otherwise.
std::vector<std::pair<Wort, size_t>> unberuehrte(const std::u32string& alt, const std::u32string& neu,
                                                 const Texteingaben& eingaben) {
  std::vector<std::pair<Wort, size_t>> aus;
  // A place between two characters where a word can end. It drops a word that was typed onto:
  // "euro" with an "s" behind it is found in its place, but is no longer the same word.
  const auto endet = [&](size_t i) {
    return i == 0 || i >= neu.size() || trenntWoerter(neu[i - 1]) || trenntWoerter(neu[i]) || istOstasiatisch(neu[i]) ||
           istOstasiatisch(neu[i - 1]);
  };
  // How much longer the new text is than the old one up to the current word. `e` only moves
  // forwards, so the inputs must come in the order of their places in the old text.
  long laenger = 0;
  auto e = eingaben.begin();
  for (const Wort& w : woerter(alt, 0, alt.size())) {
    for (; e != eingaben.end() && e->bis <= w.von; ++e) laenger += long(e->neu) - long(e->bis - e->von);
    if (e != eingaben.end() && e->von < w.bis) continue;
    const size_t dort = size_t(long(w.von) + laenger), lang = w.bis - w.von;
    // One word that is not where the inputs put it refutes them all; herkunft then compares the
    // texts without them.
    if (dort + lang > neu.size() || neu.compare(dort, lang, alt, w.von, lang) != 0) return {};
    if (endet(dort) && endet(dort + lang)) aus.emplace_back(w, dort);
  }
  for (; e != eingaben.end(); ++e) laenger += long(e->neu) - long(e->bis - e->von);
  return long(alt.size()) + laenger == long(neu.size()) ? aus : std::vector<std::pair<Wort, size_t>>();
}

}  // namespace

std::vector<Textherkunft> herkunft(const std::u32string& alt, const std::u32string& neu, const Texteingaben& eingaben) {
  if (const auto fest = eingaben.empty() ? std::vector<std::pair<Wort, size_t>>() : unberuehrte(alt, neu, eingaben);
      !fest.empty()) {
    std::vector<Textherkunft> aus;
    size_t von = 0;
    // Fills the stretch up to the next fixed word. The size of `aus` is the place reached in the
    // new text, so each entry must be added in order. The inner call gets no inputs, which ends
    // the recursion, and its indices are moved from the piece to the whole text.
    const auto bis = [&](size_t ende, size_t dort) {
      for (Textherkunft h : herkunft(alt.substr(von, ende - von), neu.substr(aus.size(), dort - aus.size()))) {
        if (h.alt >= 0) h.alt += int(von);
        if (h.vorbild >= 0) h.vorbild += int(von);
        aus.push_back(h);
      }
    };
    for (const auto& [wort, dort] : fest) {
      bis(wort.von, dort);
      for (von = wort.von; von < wort.bis; ++von) aus.push_back({int(von)});
    }
    bis(alt.size(), neu.size());
    return aus;
  }
  std::vector<Textherkunft> aus(neu.size());
  // The old [a, b) became the new [c, d).
  const auto stelle = [&](size_t a, size_t b, size_t c, size_t d) {
    const Textunterschied u(std::u32string_view(alt).substr(a, b - a), std::u32string_view(neu).substr(c, d - c));
    for (size_t i = 0; i < d - c; ++i) {
      if (i < u.von)
        aus[c + i].alt = int(a + i);
      else if (i >= u.von + u.neu.size())
        aus[c + i].alt = int(b - (d - c - i));
      else if (u.von < u.bis)
        aus[c + i].vorbild = int(a + u.von + std::min(i - u.von, u.bis - u.von - 1));
    }
  };
  const Textunterschied u(alt, neu);
  // Both ends move together below, over characters that are equal in both texts, so the tail
  // behind them still matches.
  size_t bis = u.bis, ende = u.von + u.neu.size();
  // The last word is compared whole: an address that ends its sentence now is the same as before.
  const auto imWort = [](const std::u32string& text, size_t i) {
    return i > 0 && i < text.size() && !trenntWoerter(text[i - 1]) && !trenntWoerter(text[i]);
  };
  while (u.von < u.bis && !u.neu.empty() && (imWort(alt, bis) || imWort(neu, ende))) ++bis, ++ende;
  const std::vector<Wort> a = woerter(alt, u.von, bis), b = woerter(neu, u.von, ende);
  size_t i = u.von, j = u.von;
  for (const auto& [k, l] : gemeinsame(alt, a, neu, b)) {
    stelle(i, a[k].von, j, b[l].von);
    stelle(a[k].von, a[k].bis, b[l].von, b[l].bis);
    i = a[k].bis;
    j = b[l].bis;
  }
  stelle(i, bis, j, ende);
  for (size_t k = 0; k < u.von; ++k) aus[k].alt = int(k);
  // The unsigned difference may wrap on the way, but the sum comes out right, as the equal tail
  // has its counterpart in the old text.
  for (size_t k = ende; k < neu.size(); ++k) aus[k].alt = int(k + alt.size() - neu.size());
  return aus;
}

// `grenze` must not lie beyond the end of `alt`. A sign behind it is tried first, then the one
// before it.
std::optional<size_t> neueGrenze(std::u32string_view alt, size_t grenze, std::u32string_view neu) {
  constexpr std::u32string_view KLAMMERN = U"([{";  // the last one: a dish can have others in its name
  const auto zeichen = [](char32_t c) { return c > ' ' && c < 0xC0 && !istBuchstabe(c) && !(c >= '0' && c <= '9'); };
  size_t danach = grenze, davor = grenze;
  while (danach < alt.size() && trenntWoerter(alt[danach])) ++danach;
  while (davor > 0 && trenntWoerter(alt[davor - 1])) --davor;
  if (danach == alt.size() || davor == 0) return {};
  // With the limit at 5 in "Soup (A)", the new "Soup (hot) (A)" gives 11, the last bracket. A sign
  // that is missing there gives the end of the new text: nothing has the second look.
  if (const char32_t c = alt[danach]; zeichen(c))
    return std::min(neu.size(), KLAMMERN.find(c) == KLAMMERN.npos ? neu.find(c) : neu.rfind(c));
  if (!zeichen(alt[davor - 1])) return {};
  const size_t ort = neu.find(alt[davor - 1]);
  return ort == neu.npos ? std::nullopt : std::optional(ort + 1);
}

std::vector<std::pair<std::string, std::string>> geaenderteAdressen(const std::u32string& alt,
                                                                    const std::u32string& neu) {
  const std::vector<Textunterschied> alle = unterschiede(alt, neu);
  // Where a place of the old text is in the new one; changes at its edge belong to the address.
  const auto dort = [&](size_t ort, bool ende) {
    // A change that ends exactly at the place counts for the end of a word but not for its
    // beginning, so text put in at either edge falls inside the range.
    long aus = long(ort);
    for (const Textunterschied& u : alle)
      if (u.bis < ort || (u.bis == ort && ende)) aus += long(u.neu.size()) - long(u.bis - u.von);
    return size_t(std::max(0L, aus));
  };
  const auto wortBei = [](const std::u32string& text, size_t von, size_t bis) {
    while (von > 0 && !trenntWoerter(text[von - 1])) --von;
    while (bis < text.size() && !trenntWoerter(text[bis])) ++bis;
    constexpr std::u32string_view RAND = U".,;:!?()<>\"'„“”»«";
    while (von < bis && RAND.find(text[von]) != RAND.npos) ++von;
    while (von < bis && RAND.find(text[bis - 1]) != RAND.npos) --bis;
    return text.substr(von, bis - von);
  };
  const auto istAdresse = [](const std::u32string& wort) {
    // Two characters at least on both sides of the last dot and a letter behind it: "ab.de"
    // passes, "12.50" and "e.g" do not.
    const size_t punkt = wort.rfind(U'.');
    return punkt != wort.npos && punkt > 1 && punkt + 2 < wort.size() && std::ranges::none_of(wort, trenntWoerter) &&
           istBuchstabe(wort[punkt + 1]);
  };
  std::vector<std::pair<std::string, std::string>> aus;
  for (const Wort& w : woerter(alt, 0, alt.size())) {
    const std::u32string vorher = wortBei(alt, w.von, w.bis);
    if (!istAdresse(vorher)) continue;
    // A web address must not pass for the successor of an e-mail address, nor the other way round.
    const auto gleicheArt = [&](const std::u32string& wort) {
      return istAdresse(wort) && (wort.find(U'@') == wort.npos) == (vorher.find(U'@') == vorher.npos);
    };
    const size_t von = dort(w.von, false), bis = std::min(neu.size(), dort(w.bis, true));
    std::u32string nachher = von < bis ? wortBei(neu, von, bis) : std::u32string();
    if (von < bis)
      for (const size_t rand : {bis - 1, von})  // its link lies on them when the words around it are others, too
        if (!gleicheArt(nachher)) nachher = wortBei(neu, rand, rand + 1);
    // An old address that still stands elsewhere in the new text is not reported as gone.
    if (gleicheArt(nachher)) {
      if (nachher != vorher) aus.emplace_back(zuUtf8(vorher), zuUtf8(nachher));
    } else if (neu.find(vorher) == neu.npos) {
      aus.emplace_back(zuUtf8(vorher), "");
    }
  }
  return aus;
}

std::vector<Textunterschied> unterschiede(const std::u32string& alt, const std::u32string& neu,
                                          const Texteingaben& eingaben) {
  const std::vector<Textherkunft> her = herkunft(alt, neu, eingaben);
  std::vector<Textunterschied> aus;
  for (size_t a = 0, i = 0; a < alt.size() || i < neu.size();) {
    // Kept characters come in ascending order. One that lies further on than `a` means that old
    // text was left out: "a b c" to "a c" gives [2, 4) with an empty `neu`.
    if (i < neu.size() && her[i].alt == int(a)) {
      ++a;
      ++i;
      continue;
    }
    Textunterschied u;
    u.von = a;
    const size_t von = i;
    while (i < neu.size() && her[i].alt < 0) ++i;
    u.bis = a = i < neu.size() ? size_t(her[i].alt) : alt.size();
    u.neu = neu.substr(von, i - von);
    aus.push_back(std::move(u));
  }
  return aus;
}

}  // namespace ostrel
