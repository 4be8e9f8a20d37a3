/*
 * Finds web and mail addresses in text by a pattern, rejoins web addresses that were broken across
 * lines, and gives each a target with a scheme. For pages, the place of an address in the text is
 * turned into one rectangle for each line, and each rectangle becomes a link annotation unless the
 * address meets an existing link.
 */
#include "data/dokument/webadressen.h"

#include <algorithm>

#include "data/dokument/seiten_zeichen.h"
#include "grund/muster.h"
#include "grund/text.h"
#include "grund/trennstrich.h"

namespace ostrel {
namespace {

bool eines(char16_t c, std::u16string_view menge) { return menge.find(c) != menge.npos; }
// TRENNMARKE is exempt because it stands for a hyphen inside an address, which webadressenFinden()
// puts back.
bool leer(char16_t c) { return c <= ' ' && c != TRENNMARKE; }

// Where an address goes on in the next line: it broke at one of its signs, and what follows can only be part of one.
size_t mitFolgezeilen(std::u16string_view text, size_t ende) {
  // A point or hyphen may end a line, but does not by itself show that the next word belongs to an
  // address, so the second set lacks both.
  constexpr std::u16string_view bruch = u"/-_=&?%#.", nurInAdressen = u"/=&?%#_";
  // Each round joins one more line, so an address can run over several.
  while (ende > 0 && eines(text[ende - 1], bruch) && ende < text.size() && eines(text[ende], u"\r\n")) {
    size_t von = ende;
    while (von < text.size() && eines(text[von], u"\r\n")) ++von;
    size_t bis = von;
    while (bis < text.size() && !leer(text[bis]) && !eines(text[bis], u"<>\"()[]{}")) ++bis;
    const std::u16string_view wort = text.substr(von, bis - von);
    // A point counts only with something before it and at least two characters behind it:
    // "ziel.html" passes, "Ende." does not.
    const size_t punkt = wort.find(u'.');
    const bool teil = std::ranges::any_of(wort, [&](char16_t c) { return eines(c, nurInAdressen); }) ||
                      (punkt != wort.npos && punkt > 0 && punkt + 2 < wort.size());
    // A word with "://" or "@" is an address of its own and must stay findable for the next
    // search.
    if (!teil || wort.find(u"://") != wort.npos || wort.find(u'@') != wort.npos) return ende;
    ende = bis;
  }
  return ende;
}

}  // namespace

std::vector<Webadresse> webadressenFinden(std::u16string_view text) {
  // The lookbehind keeps a match from starting inside a word, so "xwww.beispiel.de" gives nothing.
  static const Muster muster(
      R"re((?<![\w@/.-])(?:(?:https?://|www\.)[^\s<>"()\[\]{}]+|[\w.+-]+@[\w-]+(?:\.[\w-]+)*\.[A-Za-z]{2,}))re",
      {.ohneGrossKlein = true});
  std::vector<Webadresse> aus;
  size_t ab = 0;
  while (const auto treffer = muster.suchen(text, ab)) {
    const bool mail = text.substr(treffer->von, treffer->bis - treffer->von).find(u'@') != text.npos;
    size_t bis = mail ? treffer->bis : mitFolgezeilen(text, treffer->bis);
    // Set before the closing punctuation is cut, so the search resumes behind the joined lines.
    // The maximum makes it advance by at least one character.
    ab = std::max(bis, treffer->von + 1);
    while (bis > treffer->von && eines(text[bis - 1], u".,;:!?'\"")) --bis;
    if (bis - treffer->von < 5) continue;
    std::u16string wort(text.substr(treffer->von, bis - treffer->von));
    // Only the copy loses its line breaks. The positions von and bis still refer to the original
    // text, which the rectangles need.
    std::erase_if(wort, leer);
    std::ranges::replace(wort, TRENNMARKE, u'-');
    const std::string adresse = zuUtf8(wort);
    const bool post = adresse.find('@') != std::string::npos && adresse.find('/') == std::string::npos;
    const bool ohneSchema = kleinAscii(adresse.substr(0, 4)) == "www.";
    aus.push_back({{treffer->von, bis}, (post ? "mailto:" : ohneSchema ? "https://" : "") + adresse});
  }
  return aus;
}

Aufgabe<std::map<int, std::vector<AnmerkungPtr>>> webadressenVerlinken(
    std::vector<PdfPagePtr> seiten, std::map<int, std::vector<PdfRechteck>> vorhandene) {
  std::map<int, std::vector<AnmerkungPtr>> aus;
  for (int i = 0; i < int(seiten.size()); ++i) {
    const std::optional<SeitenZeichen> zeichen = co_await seitenZeichenLaden(seiten[size_t(i)]);
    if (!zeichen || zeichen->text.empty()) continue;
    std::vector<PdfRechteck>& belegt = vorhandene[i];
    for (const PdfLink& link : co_await seiten[size_t(i)]->loadLinks(false)) {
      for (const PdfRechteck& r : link.rects) {
        belegt.push_back(r);
      }
    }
    for (const Webadresse& a : webadressenFinden(zeichen->text)) {
      const std::vector<PdfRechteck> zeilen = bereichRechtecke(*zeichen, a.von, a.bis);
      // One covered line is enough to leave out the whole address.
      const bool schon = std::ranges::any_of(zeilen, [&](const PdfRechteck& z) {
        return std::ranges::any_of(belegt, [&](const PdfRechteck& b) { return z.schneidet(b); });
      });
      if (schon) continue;
      for (const PdfRechteck& z : zeilen) {
        const auto [obenLinks, untenRechts] = z.erweitert(0.5).ecken();
        // The entry for a page is created only here, so the map stays empty when there is nothing
        // new.
        aus[i].push_back(neueAnmerkung({.art = AnmerkungsArt::link,
                                        .punkte = {obenLinks, untenRechts},
                                        .farbe = 0xFFD32F2F,
                                        .breite = 2,
                                        .text = a.ziel}));
      }
    }
  }
  co_return aus;
}

}  // namespace ostrel
