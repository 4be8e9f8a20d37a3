#include "data/modell/text/ersetzen.h"

#include <algorithm>
#include <cmath>

#include "data/modell/text/text_einrasten.h"
#include "grund/leserichtung.h"
#include "grund/muster.h"
#include "grund/text.h"

namespace ostrel {
namespace {

std::vector<MusterTreffer> stellen(const std::u16string& text, const Muster& muster) {
  auto alle = muster.alle(text);
  std::erase_if(alle, [](const MusterTreffer& t) { return t.von == t.bis; });
  return alle;
}

bool istLeere(char16_t c) {
  return c == u' ' || c == 0xA0 || (c >= 0x2000 && c <= 0x200A) || c == 0x202F || c == 0x205F || c == 0x3000;
}

// Protected blanks stay protected: "70,00 €" becomes "75,00 €" in one piece.
std::u16string mitSeinenLeeren(std::u16string_view alt, std::u16string neu) {
  if (std::ranges::count_if(alt, istLeere) != std::ranges::count_if(neu, istLeere)) return neu;
  size_t ort = 0;
  for (const char16_t c : alt) {
    if (!istLeere(c)) continue;
    while (!istLeere(neu[ort])) ++ort;
    if (neu[ort] == u' ') neu[ort] = c;
    ++ort;
  }
  return neu;
}

bool liegtAuf(const PdfRechteck& zeile, const PdfRechteck& r) { return zeile.erweitert(1).enthaelt(r.mitte()); }

}  // namespace

Ersetzung allesErsetzen(std::string_view text, const Muster& muster, std::string_view ersatz) {
  const std::u16string alt = zuUtf16(text), neu = zuUtf16(ersatz);
  const auto alle = stellen(alt, muster);
  if (alle.empty()) return {std::string(text), 0};
  std::u16string aus;
  size_t bis = 0;
  for (const MusterTreffer& t : alle) {
    aus.append(alt, bis, t.von - bis);
    aus += mitSeinenLeeren(std::u16string_view(alt).substr(t.von, t.bis - t.von), neu);
    bis = t.bis;
  }
  return {zuUtf8(aus.append(alt, bis)), int(alle.size())};
}

std::optional<std::string> einenErsetzen(std::string_view text, const Muster& muster, std::string_view ersatz,
                                         int nummer) {
  std::u16string alt = zuUtf16(text);
  const auto alle = stellen(alt, muster);
  if (nummer < 0 || size_t(nummer) >= alle.size()) return std::nullopt;
  const MusterTreffer& t = alle[size_t(nummer)];
  const std::u16string neu = mitSeinenLeeren(std::u16string_view(alt).substr(t.von, t.bis - t.von), zuUtf16(ersatz));
  return zuUtf8(alt.replace(t.von, t.bis - t.von, neu));
}

std::optional<TrefferInZeile> trefferZeile(const std::vector<TextZeile>& zeilen, const PdfRechteck& treffer,
                                           const std::vector<PdfRechteck>& alleTreffer, const Muster& muster,
                                           int drehung) {
  constexpr double gleich = 0.5;
  const Lesart lesart(drehung);
  const double hier = lesart.hin(treffer).links;
  for (const TextZeile& z : zeilen) {
    if (!liegtAuf(z.rechteck, treffer)) continue;
    const size_t anzahl = stellen(zuUtf16(z.text), muster).size();
    if (anzahl == 0) continue;
    std::vector<double> links;
    for (const PdfRechteck& r : alleTreffer)
      if (liegtAuf(z.rechteck, r)) links.push_back(lesart.hin(r).links);
    // The viewer finds them in the order of the text; where it runs to the right, their places are surer.
    if (!linkslaeufig(zuUtf32(z.text))) std::sort(links.begin(), links.end());
    const auto ort = std::find_if(links.begin(), links.end(), [&](double x) { return std::fabs(x - hier) < gleich; });
    if (links.size() != anzahl || ort == links.end()) return std::nullopt;
    return TrefferInZeile{int(ort - links.begin()), z};
  }
  return std::nullopt;
}

std::vector<std::string> begriffeMit(std::vector<std::string> verlauf, std::string_view begriff) {
  constexpr size_t hoechstens = 10;
  const std::string neu = getrimmt(begriff);
  if (neu.empty()) return verlauf;
  std::erase(verlauf, neu);
  verlauf.insert(verlauf.begin(), neu);
  if (verlauf.size() > hoechstens) verlauf.resize(hoechstens);
  return verlauf;
}

}  // namespace ostrel
