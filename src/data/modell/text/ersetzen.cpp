/*
 * Replaces matches of a search term, all of them or one by its number, and respects small signs
 * such as a raised 2 that stand among the words on the page but not in the text. MitZeichen weaves
 * the signs into the text and marks their units; the term is searched in this mixture, and the
 * result is put together without the signs. A replacement that would change a sign is refused.
 * trefferZeile works out from places on the page which number a hit has in its line. Text comes
 * and goes as UTF-8, while places count UTF-16 units.
 */
#include "data/modell/text/ersetzen.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>

#include "data/modell/text/text_einrasten.h"
#include "grund/leserichtung.h"
#include "grund/suchbegriff.h"
#include "grund/text.h"

namespace ostrel {
namespace {

// The places fit text and fremd of MitZeichen, but not the UTF-8 string that the caller holds.
std::vector<TextStelle> stellen(const std::u16string& text, const Suchbegriff& begriff) {
  std::vector<TextStelle> aus;
  for (const auto& [von, bis] : begriff.in(text))
    if (text.substr(size_t(von), size_t(bis - von)).find(u'\n') == text.npos)  // two lines are two texts
      aus.push_back({size_t(von), size_t(bis)});
  return aus;
}

// Neither a tab nor a line break counts, so verdirbtAdresse has to ask for the break itself.
bool istLeere(char16_t c) {
  return c == u' ' || c == 0xA0 || (c >= 0x2000 && c <= 0x200A) || c == 0x202F || c == 0x205F || c == 0x3000;
}

// Protected blanks stay protected: "70,00 €" becomes "75,00 €" in one piece.
std::u16string mitSeinenLeeren(std::u16string_view alt, std::u16string neu) {
  // With equal numbers the n-th blank of one text belongs to the n-th of the other, and the inner
  // loop below, which checks no end, is sure to find it. With unequal numbers the replacement
  // stays as typed.
  if (std::ranges::count_if(alt, istLeere) != std::ranges::count_if(neu, istLeere)) return neu;
  size_t ort = 0;
  for (const char16_t c : alt) {
    if (!istLeere(c)) continue;
    while (!istLeere(neu[ort])) ++ort;
    // A special blank that was typed into the replacement stays.
    if (neu[ort] == u' ') neu[ort] = c;
    ++ort;
  }
  return neu;
}

// "Weber" is to become "Weber-Lang", but mail to weber@pfarre.example has to arrive: a small name in an address does
// not take capitals or blanks.
bool verdirbtAdresse(std::u16string_view text, const TextStelle& t, std::u16string_view neu) {
  const auto klein = [](char16_t c) { return c >= u'a' && c <= u'z'; };
  const auto gross = [](char16_t c) { return c >= u'A' && c <= u'Z'; };
  const auto fremd = [&](char16_t c) { return gross(c) || istLeere(c); };
  // Harm comes only from a replacement that brings a capital or a blank where the match has
  // neither. Capitals are A to Z here.
  if (std::ranges::none_of(neu, fremd) || std::ranges::any_of(text.substr(t.von, t.bis - t.von), fremd)) return false;
  const auto endet = [](char16_t c) { return istLeere(c) || c == u'\n'; };
  size_t von = t.von, bis = t.bis;
  while (von > 0 && !endet(text[von - 1])) --von;
  while (bis < text.size() && !endet(text[bis])) ++bis;
  for (size_t i = von + 2; i + 2 < bis; ++i)  // "d.h." is none
    if (text[i] == u'.' && klein(text[i - 2]) && klein(text[i - 1]) && klein(text[i + 1]) && klein(text[i + 2]))
      return true;
  return false;
}

// The longer word of which the match is a part; empty when it stands for itself.
std::string laengeresWort(std::u16string_view text, const TextStelle& t) {
  // Letters alone join: around "Huber" this finds "Hubert", but nothing longer in "Huber-Maier",
  // where a hyphen follows.
  const auto innen = [&](size_t i) { return i > 0 && i < text.size() && u_isalpha(text[i - 1]) && u_isalpha(text[i]); };
  size_t von = t.von, bis = t.bis;
  while (innen(von)) --von;
  while (innen(bis)) ++bis;
  return von == t.von && bis == t.bis ? "" : zuUtf8(text.substr(von, bis - von));
}

// A text with the signs that stand among its words.
struct MitZeichen {
  std::u16string text{};
  // It has one entry for each unit of text and is indexed with places found there, so both have to
  // grow together, as they do in dazu.
  std::vector<bool> fremd{};  // which units are such signs

  MitZeichen(std::string_view worte, const std::vector<Textzeichen>& zeichen) {
    size_t bis = 0;
    for (const Textzeichen& z : zeichen) {
      // The place counts bytes of worte. One beyond the end moves to the end, and one before its
      // predecessor moves up to it, so that substr gets no start past the text and no negative
      // length.
      const size_t ort = std::clamp(z.ort, bis, worte.size());
      dazu(worte.substr(bis, ort - bis), false);
      dazu(z.text, true);
      bis = ort;
    }
    dazu(worte.substr(bis), false);
  }

  // What stands there when this match is replaced, without the signs; nothing when it would concern one.
  std::optional<std::u16string> ersetzt(const TextStelle& t, std::u16string_view ersatz) const {
    const auto von = fremd.begin() + long(t.von), bis = fremd.begin() + long(t.bis);
    if (std::find(von, bis, false) == bis) return {};  // the signs are texts themselves
    const std::u16string_view alt = std::u16string_view(text).substr(t.von, t.bis - t.von);
    std::u16string neu = mitSeinenLeeren(alt, std::u16string(ersatz));
    const size_t kurz = std::min(alt.size(), neu.size());
    // A typed "m²" has to agree with the "m2" that dazu builds.
    const auto gleich = [](char16_t a, char16_t b) { return ohneHochstellung(a) == ohneHochstellung(b); };
    // The lengths that match and replacement share at the front and at the back. The limit kurz -
    // vorn keeps the two stretches from overlapping.
    size_t vorn = 0, hinten = 0;
    while (vorn < kurz && gleich(alt[vorn], neu[vorn])) ++vorn;
    while (hinten < kurz - vorn && gleich(alt[alt.size() - 1 - hinten], neu[neu.size() - 1 - hinten])) ++hinten;
    // A sign may stay if it lies in a shared stretch, and its twin then leaves the replacement.
    // "120 m2" to "1.350 m2" shares 1 unit in front and 4 behind; the sign at 5 has its twin at 5
    // + 8 - 6 = 7, which leaves "1.350 m". Going backwards keeps the smaller indexes valid.
    for (size_t i = alt.size(), laenge = neu.size(); i-- > 0;) {
      if (!fremd[t.von + i]) continue;
      if (i >= vorn && i < alt.size() - hinten) return {};
      neu.erase(i < vorn ? i : i + laenge - alt.size(), 1);
    }
    return neu;
  }

  void anhaengen(std::u16string& ziel, size_t von, size_t bis) const {
    for (; von < bis; ++von)
      if (!fremd[von]) ziel += text[von];
  }

 private:
  void dazu(std::string_view teil, bool zeichen) {
    const auto ziffer = [](char16_t c) { return ohneHochstellung(c) >= u'0' && ohneHochstellung(c) <= u'9'; };
    // ziffer takes raised digits for digits, too, so all of "12" behind "2009" is raised. Behind a
    // letter the digit stays plain: "m2".
    for (const char16_t c : zuUtf16(teil))  // "2009¹" is not 20091
      text += zeichen && ziffer(c) && !text.empty() && ziffer(text.back()) ? hochgestellt(ohneHochstellung(c)) : c;
    fremd.resize(text.size(), zeichen);
  }
};

// The middle decides, with a margin of 1, so a hit may be somewhat higher than its line.
bool liegtAuf(const PdfRechteck& zeile, const PdfRechteck& r) { return zeile.erweitert(1).enthaelt(r.mitte()); }

}  // namespace

Ersetzung allesErsetzen(std::string_view text, const std::vector<Textzeichen>& zeichen, const Suchbegriff& begriff,
                        std::string_view ersatz) {
  const MitZeichen alt(text, zeichen);
  const std::u16string neu = zuUtf16(ersatz);
  std::u16string aus;
  size_t bis = 0;
  int ersetzte = 0;
  std::vector<std::string> inWoertern;
  for (const TextStelle& t : stellen(alt.text, begriff)) {
    const auto hier = verdirbtAdresse(alt.text, t, neu) ? std::nullopt : alt.ersetzt(t, neu);
    // bis stays where it was, so a refused match is copied along with the next stretch and is not
    // counted.
    if (!hier) continue;
    alt.anhaengen(aus, bis, t.von);
    aus += *hier;
    bis = t.bis;
    ++ersetzte;
    if (std::string wort = laengeresWort(alt.text, t); !wort.empty()) inWoertern.push_back(std::move(wort));
  }
  if (ersetzte == 0) return {std::string(text), 0};
  alt.anhaengen(aus, bis, alt.text.size());
  return {zuUtf8(aus), ersetzte, std::move(inWoertern)};
}

std::optional<std::string> einenErsetzen(std::string_view text, const std::vector<Textzeichen>& zeichen,
                                         const Suchbegriff& begriff, std::string_view ersatz, int nummer) {
  const MitZeichen alt(text, zeichen);
  const auto alle = stellen(alt.text, begriff);
  // The number counts refused matches as well. Addresses are not asked about here, unlike in
  // allesErsetzen.
  if (nummer < 0 || size_t(nummer) >= alle.size()) return std::nullopt;
  const TextStelle& t = alle[size_t(nummer)];
  const auto neu = alt.ersetzt(t, zuUtf16(ersatz));
  if (!neu) return std::nullopt;
  std::u16string aus;
  alt.anhaengen(aus, 0, t.von);
  aus += *neu;
  alt.anhaengen(aus, t.bis, alt.text.size());
  return zuUtf8(aus);
}

Ersetzung allesErsetzen(std::string_view text, const Suchbegriff& begriff, std::string_view ersatz) {
  return allesErsetzen(text, {}, begriff, ersatz);
}

std::optional<std::string> einenErsetzen(std::string_view text, const Suchbegriff& begriff, std::string_view ersatz,
                                         int nummer) {
  return einenErsetzen(text, {}, begriff, ersatz, nummer);
}

// This may be more than allesErsetzen replaces, since refused matches count here.
int trefferZahl(std::string_view text, const std::vector<Textzeichen>& zeichen, const Suchbegriff& begriff) {
  return int(stellen(MitZeichen(text, zeichen).text, begriff).size());
}

std::optional<TrefferInZeile> trefferZeile(const std::vector<TextZeile>& zeilen, const PdfRechteck& treffer,
                                           const std::vector<PdfRechteck>& alleTreffer, const Suchbegriff& begriff,
                                           int drehung) {
  constexpr double gleich = 0.5;
  const Lesart lesart(drehung);
  // Places are compared along the reading direction, so that turned text has its order, too.
  const double hier = lesart.hin(treffer).links;
  for (const TextZeile& z : zeilen) {
    if (!liegtAuf(z.rechteck, treffer)) continue;
    const size_t anzahl = stellen(zuUtf16(z.text), begriff).size();
    // Lines may lie close together; one without the term cannot be the line of the hit, and the
    // next is tried.
    if (anzahl == 0) continue;
    std::vector<double> links;
    for (const PdfRechteck& r : alleTreffer)
      if (liegtAuf(z.rechteck, r)) links.push_back(lesart.hin(r).links);
    // The viewer finds them in the order of the text; where all of it runs to the right, their places are surer.
    if (std::ranges::none_of(zuUtf32(z.text), buchstabeVonRechts)) std::sort(links.begin(), links.end());
    const auto ort = std::find_if(links.begin(), links.end(), [&](double x) { return std::fabs(x - hier) < gleich; });
    // If the page shows another number of hits on this line than its text has matches, the order
    // proves nothing, and no number is given.
    if (links.size() != anzahl || ort == links.end()) return std::nullopt;
    return TrefferInZeile{int(ort - links.begin()), z};
  }
  return std::nullopt;
}

std::vector<std::string> begriffeMit(std::vector<std::string> verlauf, std::string_view begriff) {
  constexpr size_t hoechstens = 10;
  const std::string neu = getrimmt(begriff);
  if (neu.empty()) return verlauf;
  // The term moves to the front instead of standing there twice. The comparison is exact: "A" and
  // "a" are two entries.
  std::erase(verlauf, neu);
  verlauf.insert(verlauf.begin(), neu);
  if (verlauf.size() > hoechstens) verlauf.resize(hoechstens);
  return verlauf;
}

}  // namespace ostrel
