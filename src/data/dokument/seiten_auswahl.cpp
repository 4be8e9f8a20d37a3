/*
 * Turns typed page choices into sets of page indices, and an index back into text. A typed range
 * goes through bereichLesen, which takes a word for all, even or odd pages or else a list of
 * ranges, and then narrows the result with seitenFiltern. Typed and displayed page numbers count
 * from 1, the sets from 0.
 */
#include "data/dokument/seiten_auswahl.h"

#include <algorithm>

#include "data/modell/seiten/druck_seiten.h"
#include "grund/text.h"
#include "grund/zahl.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

bool ist(std::string_view text, std::string_view wort) {
  const std::string t = klein(text);
  return t == wort || t == klein(tr(wort));
}

}  // namespace

SeitenWahl auswahlUmkehren(const SeitenWahl& auswahl, int seitenzahl) {
  SeitenWahl aus;
  for (int i = 0; i < seitenzahl; ++i)
    if (!auswahl.contains(i)) aus.insert(aus.end(), i);
  return aus;
}

// Tries the exact label, then the label in any case, then the plain number. A label therefore wins
// over a position: if the page at index 6 is labelled "3", typing "3" gives 6 and not 2.
// `beschriftungen` needs one entry per page, because its size is the upper limit for numbers.
std::optional<int> seiteZuEingabe(std::string_view eingabe, const Beschriftungen& beschriftungen) {
  const std::string text = getrimmt(eingabe);
  if (text.empty()) return std::nullopt;
  if (const auto genau = std::ranges::find(beschriftungen, std::optional(text)); genau != beschriftungen.end())
    return int(genau - beschriftungen.begin());  // "III" may be a volume, "iii" a page of its preface
  for (size_t i = 0; i < beschriftungen.size(); ++i)
    if (beschriftungen[i] && klein(*beschriftungen[i]) == klein(text)) return int(i);
  const auto n = ganzLesen(text);
  return n && *n >= 1 && *n <= int(beschriftungen.size()) ? std::optional(int(*n) - 1) : std::nullopt;
}

std::string seitenNummerText(int seite, const std::optional<std::string>& beschriftung) {
  const std::string zahl = std::to_string(seite + 1);
  return !beschriftung || beschriftung->empty() || *beschriftung == zahl ? zahl : *beschriftung + " (" + zahl + ")";
}

// A typed word and `filter` both apply, so "gerade" with the filter ungerade gives nothing. The
// two page format filters call `mass`, so they need a real function there, which the default is
// not.
SeitenWahl bereichLesen(std::string_view text, int seitenzahl, SeitenFilter filter, const SeitenMass& mass) {
  const std::string angabe = getrimmt(text);
  const SeitenWahl alle = auswahlUmkehren({}, seitenzahl);
  if (ist(angabe, trSpaeter("alle"))) return seitenFiltern(alle, filter, mass);
  if (ist(angabe, trSpaeter("gerade")))
    return seitenFiltern(seitenFiltern(alle, SeitenFilter::gerade, mass), filter, mass);
  if (ist(angabe, trSpaeter("ungerade")))
    return seitenFiltern(seitenFiltern(alle, SeitenFilter::ungerade, mass), filter, mass);
  const std::vector<int> seiten = druckSeitenLesen(angabe, seitenzahl);
  return seitenFiltern({seiten.begin(), seiten.end()}, filter, mass);
}

SeitenWahl seitenFiltern(const SeitenWahl& seiten, SeitenFilter filter, const SeitenMass& mass) {
  const auto passt = [&](int i) {
    if (filter == SeitenFilter::alle) return true;
    // Index 1 is page 2, so the odd indices are the even pages.
    if (filter == SeitenFilter::gerade) return i % 2 == 1;
    if (filter == SeitenFilter::ungerade) return i % 2 == 0;
    const auto [breite, hoehe] = mass(i);
    // A square page passes as both formats.
    return filter == SeitenFilter::hochformat ? breite <= hoehe : breite >= hoehe;
  };
  SeitenWahl aus;
  for (const int i : seiten)
    if (passt(i)) aus.insert(aus.end(), i);
  return aus;
}

}  // namespace ostrel
