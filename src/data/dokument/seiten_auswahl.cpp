#include "data/dokument/seiten_auswahl.h"

#include <charconv>

#include "grund/fehler.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// All of the text as a decimal number without a sign.
std::optional<int> nummer(std::string_view text) {
  int n = 0;
  const auto [ende, fehler] = std::from_chars(text.data(), text.data() + text.size(), n);
  if (text.empty() || fehler != std::errc() || ende != text.data() + text.size() || n < 0) return std::nullopt;
  return n;
}

bool ist(std::string_view text, std::string_view wort) {
  const std::string t = klein(text);
  return t == wort || t == klein(tr(wort));
}

void teilLesen(const std::string& teil, int seitenzahl, SeitenWahl& seiten) {
  const size_t strich = teil.find('-');
  const auto von = nummer(getrimmt(teil.substr(0, strich)));
  const auto bis = strich == std::string::npos ? von : nummer(getrimmt(teil.substr(strich + 1)));
  if (!von || !bis) throw FormatFehler(tr("Ungültige Angabe: {0}", {teil}));
  if (*von < 1 || *bis > seitenzahl || *bis < *von)
    throw FormatFehler(tr("Seiten gibt es nur von 1 bis {0}", {std::to_string(seitenzahl)}));
  for (int n = *von; n <= *bis; ++n) seiten.insert(n - 1);
}

}  // namespace

SeitenWahl auswahlUmkehren(const SeitenWahl& auswahl, int seitenzahl) {
  SeitenWahl aus;
  for (int i = 0; i < seitenzahl; ++i)
    if (!auswahl.contains(i)) aus.insert(aus.end(), i);
  return aus;
}

std::optional<int> seiteZuEingabe(std::string_view eingabe, const Beschriftungen& beschriftungen) {
  const std::string text = getrimmt(eingabe);
  if (text.empty()) return std::nullopt;
  for (size_t i = 0; i < beschriftungen.size(); ++i)
    if (beschriftungen[i] && klein(*beschriftungen[i]) == klein(text)) return int(i);
  const auto n = nummer(text);
  return n && *n >= 1 && *n <= int(beschriftungen.size()) ? std::optional(*n - 1) : std::nullopt;
}

std::string seitenNummerText(int seite, const std::optional<std::string>& beschriftung) {
  const std::string zahl = std::to_string(seite + 1);
  return !beschriftung || beschriftung->empty() || *beschriftung == zahl ? zahl : *beschriftung + " (" + zahl + ")";
}

SeitenWahl bereichLesen(std::string_view text, int seitenzahl, SeitenFilter filter, const SeitenMass& mass) {
  const std::string angabe = getrimmt(text);
  const SeitenWahl alle = auswahlUmkehren({}, seitenzahl);
  if (ist(angabe, trSpaeter("alle"))) return seitenFiltern(alle, filter, mass);
  if (ist(angabe, trSpaeter("gerade")))
    return seitenFiltern(seitenFiltern(alle, SeitenFilter::gerade, mass), filter, mass);
  if (ist(angabe, trSpaeter("ungerade")))
    return seitenFiltern(seitenFiltern(alle, SeitenFilter::ungerade, mass), filter, mass);
  SeitenWahl seiten;
  for (const std::string& stueck : geteilt(ersetzt(angabe, ";", ","), ","))
    if (const std::string teil = getrimmt(stueck); !teil.empty()) teilLesen(teil, seitenzahl, seiten);
  if (seiten.empty()) throw FormatFehler(tr("Keine Seiten angegeben"));
  return seitenFiltern(seiten, filter, mass);
}

SeitenWahl seitenFiltern(const SeitenWahl& seiten, SeitenFilter filter, const SeitenMass& mass) {
  const auto passt = [&](int i) {
    if (filter == SeitenFilter::alle) return true;
    if (filter == SeitenFilter::gerade) return i % 2 == 1;
    if (filter == SeitenFilter::ungerade) return i % 2 == 0;
    const auto [breite, hoehe] = mass(i);
    return filter == SeitenFilter::hochformat ? breite <= hoehe : breite >= hoehe;
  };
  SeitenWahl aus;
  for (const int i : seiten)
    if (passt(i)) aus.insert(aus.end(), i);
  return aus;
}

}  // namespace ostrel
