#include "engine/von_rechts.h"

#include <unicode/ubidi.h>

#include <memory>

namespace ostrel {

bool beginntRechts(std::u16string_view sichtbar) {
  int rechts = 0, links = 0, erste = 0, letzte = 0;
  char16_t davor = u' ';
  for (const char16_t c : sichtbar) {
    const int art = buchstabeVonRechts(c) ? 1 : buchstabeVonLinks(c) ? -1 : 0;
    if (art != 0) {
      if (erste == 0) erste = art;
      letzte = art;
      if (davor == u' ') ++(art > 0 ? rechts : links);
    }
    davor = c;
  }
  return erste == letzte ? erste > 0 : rechts > links;
}

namespace {

// Of each pair the left bracket is painted as one that opens, whichever of the two the file calls it.
std::u16string wieGemalt(std::u16string_view sichtbar) {
  std::u16string aus(sichtbar);
  std::vector<size_t> klammern;
  int offen = 0;
  bool passt = true;
  for (size_t i = 0; i < aus.size(); ++i) {
    if (aus[i] != u'(' && aus[i] != u')') continue;
    klammern.push_back(i);
    offen += aus[i] == u'(' ? 1 : -1;
    passt = passt && offen >= 0;
  }
  if ((passt && offen == 0) || klammern.size() % 2 == 1) return aus;
  for (size_t k = 0; k < klammern.size(); ++k) aus[klammern[k]] = k % 2 == 0 ? u'(' : u')';
  return aus;
}

}  // namespace

// Ordering what is seen gives what is read, as the other way round.
std::vector<size_t> gelesenAus(std::u16string_view zeile, bool vonRechts) {
  const std::u16string sichtbar = wieGemalt(zeile);
  std::vector<size_t> aus(sichtbar.size());
  std::iota(aus.begin(), aus.end(), 0);
  UErrorCode fehler = U_ZERO_ERROR;
  const std::unique_ptr<UBiDi, decltype(&ubidi_close)> bidi(ubidi_open(), ubidi_close);
  ubidi_setPara(bidi.get(), sichtbar.data(), int32_t(sichtbar.size()), vonRechts ? 1 : 0, nullptr, &fehler);
  std::vector<int32_t> folge(sichtbar.size());
  ubidi_getVisualMap(bidi.get(), folge.data(), &fehler);
  if (U_FAILURE(fehler)) return aus;
  aus.clear();
  for (const int32_t i : folge)
    if (i >= 0 && size_t(i) < sichtbar.size()) aus.push_back(size_t(i));
  return aus;
}

std::vector<bool> nachLinks(std::u16string_view text, bool vonRechts) {
  std::vector<bool> aus(text.size());
  UErrorCode fehler = U_ZERO_ERROR;
  const std::unique_ptr<UBiDi, decltype(&ubidi_close)> bidi(ubidi_open(), ubidi_close);
  ubidi_setPara(bidi.get(), text.data(), int32_t(text.size()), vonRechts ? 1 : 0, nullptr, &fehler);
  if (U_FAILURE(fehler)) return aus;
  for (size_t i = 0; i < text.size(); ++i) aus[i] = ubidi_getLevelAt(bidi.get(), int32_t(i)) % 2 == 1;
  return aus;
}

namespace {

// The bracket of "a)" or "12)": it closes none.
bool zaehltAuf(std::u16string_view text, size_t klammer) {
  constexpr size_t LAENGSTE = 2;  // letters or digits
  const auto leer = [&](size_t i) { return i >= text.size() || text[i] == u' '; };
  const auto zeichen = [](char16_t c) {
    return (c >= u'0' && c <= u'9') || buchstabeVonLinks(c) || buchstabeVonRechts(c);
  };
  size_t von = klammer;
  while (von > 0 && zeichen(text[von - 1])) --von;
  return von < klammer && klammer - von <= LAENGSTE && (von == 0 || leer(von - 1)) && leer(klammer + 1);
}

}  // namespace

std::vector<size_t> verkehrteKlammern(std::u16string_view gelesen) {
  std::vector<size_t> alle, aus;
  for (size_t i = 0; i < gelesen.size(); ++i) {
    if (gelesen[i] != u'(' && gelesen[i] != u')') continue;
    if (alle.size() % 2 == 1 || !zaehltAuf(gelesen, i)) {
      alle.push_back(i);
    } else if (gelesen[i] == u'(') {
      aus.push_back(i);
    }
  }
  if (alle.size() % 2 == 1) return aus;
  for (size_t k = 0; k < alle.size(); ++k)
    if (gelesen[alle[k]] != (k % 2 == 0 ? u'(' : u')')) aus.push_back(alle[k]);
  return aus;
}

}  // namespace ostrel
