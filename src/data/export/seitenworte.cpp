/*
 * Cuts the text of a page into words with their places, turned upright in the direction of most
 * letters. seitenworte goes through the characters once and closes a word at white space, at a
 * wide gap or a change of height, and at a visible TRENNMARKE. Each word carries its letters and
 * digits from wortkern beside its printed text, which hatKomma and istBetrag read.
 */
#include "data/export/seitenworte.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <cctype>
#include <cmath>

#include "data/export/getipptes.h"
#include "data/export/seiten_texte.h"
#include "grund/lesetext.h"
#include "grund/trennstrich.h"

namespace ostrel {
namespace {

// Decides both what wortkern keeps and which characters make up `ort`. The stretching stroke is
// excluded by hand, as ICU counts it as a letter.
bool zaehlt(char16_t c) {
  constexpr char16_t DEHNSTRICH = 0x640;
  return u_isalnum(c) && !istHochgestellt(c) && c != DEHNSTRICH;
}

}  // namespace

std::u16string wortkern(std::u16string_view text) {
  std::u16string aus;
  std::ranges::copy_if(text, std::back_inserter(aus), zaehlt);
  return aus;
}

bool Seitenwort::hatKomma() const {
  const size_t ort = text.find_last_of(",.");
  return ort != text.npos && ort > 0 && ort + 1 < text.size() &&
         std::isdigit(static_cast<unsigned char>(text[ort - 1])) &&
         std::isdigit(static_cast<unsigned char>(text[ort + 1]));
}

bool Seitenwort::istBetrag() const {
  // In "12,50" the last digit is at 4 and the comma at 2, with digits at 3 and 1; "1,5" is too
  // short.
  const size_t ende = text.find_last_of("0123456789");
  const auto ziffer = [&](size_t i) { return text[i] >= '0' && text[i] <= '9'; };
  return ende != text.npos && ende >= 3 && ziffer(ende - 1) && ziffer(ende - 3) &&
         (text[ende - 2] == ',' || text[ende - 2] == '.') && text.substr(ende + 1, 1) != ".";  // "10.04." is a day
}

int haeufigsteDrehung(const PdfPageRawText& seite) {
  std::array<size_t, 4> zeichen{};
  // Without directions all counts stay 0, and the result is 0.
  for (const uint8_t d : seite.drehung) ++zeichen.at(d & 3);
  return int(std::ranges::max_element(zeichen) - zeichen.begin());
}

std::vector<Seitenwort> seitenworte(const PdfPageRawText& t) {
  constexpr double LUECKE = 0.7;  // line heights
  std::vector<Seitenwort> aus;
  std::u16string text;
  PdfRechteck ort, zeichen, letztes;
  const int viertel = haeufigsteDrehung(t);
  bool quer = false, ohne = false;
  const bool mitLeeren = std::ranges::any_of(t.angaben, [](const Zeichenangabe& a) { return a.luecke < 0; });
  const auto ende = [&] {
    if (!text.empty() && !(ort.leer() && zeichen.leer()))
      aus.push_back({wortkern(text), ohneTrennmarken(text), ort.leer() ? zeichen : ort, zeichen, quer, ohne});
    text.clear();
    ohne = false;
    ort = zeichen = letztes = {};
  };
  for (size_t i = 0; i < t.fullText.size(); ++i) {
    const char16_t c = t.fullText[i];
    if (u_isUWhiteSpace(c)) {
      ende();
      // Only after ende(), which clears it together with the word just closed.
      ohne = mitLeeren && t.angaben[i].luecke > 0;
      continue;
    }
    const int richtung = t.drehung.empty() ? 0 : t.drehung[i];
    const PdfRechteck r = aufrecht(viertel).rahmen(t.charRects[i]);
    if (!t.charRects[i].leer() && !letztes.leer() && richtung == viertel) {
      const double weit = std::max(r.links - letztes.rechts, letztes.links - r.rechts);
      if (weit > LUECKE * std::max(r.hoehe(), letztes.hoehe()) || r.unten > letztes.oben || r.oben < letztes.unten)
        ende();
    }
    text += c == TRENNMARKE ? u'-' : c;
    quer = richtung != viertel;
    if (t.charRects[i].leer()) continue;
    letztes = r;
    zeichen = zeichen.leer() ? r : zeichen.vereint(r);
    if (!zaehlt(c)) {
      // Without a place of its own the mark does not get here, and the word goes on.
      if (c == TRENNMARKE) ende();
      continue;
    }
    ort = ort.leer() ? r : ort.vereint(r);
  }
  ende();
  return aus;
}

}  // namespace ostrel
