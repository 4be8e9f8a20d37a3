// Choosing pages by typed text: ranges such as "1-3; 5", a single page by number or label, odd and even ones.
#pragma once
#include <functional>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "data/modell/seiten/seitenbeschriftung.h"

namespace ostrel {

using SeitenWahl = std::set<int>;  // page indices from 0

enum class SeitenFilter { alle, gerade, ungerade, hochformat, querformat };
using SeitenMass = std::function<std::pair<double, double>(int seite)>;  // width and height as displayed

SeitenWahl auswahlUmkehren(const SeitenWahl& auswahl, int seitenzahl);
std::optional<int> seiteZuEingabe(std::string_view eingabe, const Beschriftungen& beschriftungen);
std::string seitenNummerText(int seite, const std::optional<std::string>& beschriftung);  // "iv (4)"

// Throws FormatFehler with a translated sentence.
SeitenWahl bereichLesen(std::string_view text, int seitenzahl, SeitenFilter filter = SeitenFilter::alle,
                        const SeitenMass& mass = {});
SeitenWahl seitenFiltern(const SeitenWahl& seiten, SeitenFilter filter, const SeitenMass& mass);

}  // namespace ostrel
