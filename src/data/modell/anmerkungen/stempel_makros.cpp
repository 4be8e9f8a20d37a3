#include "data/modell/anmerkungen/stempel_makros.h"

#include "grund/text.h"
#include "l10n/datum.h"
#include "l10n/lesbar.h"

namespace ostrel {

std::string stempelMakrosErsetzen(std::string_view text, std::string_view autor, std::string_view datei, int seite,
                                  Zeitpunkt zeit) {
  return benanntGefuellt(text, [&](std::string_view roh) -> std::optional<std::string> {
    const std::string name = kleinAscii(roh);
    if (name == "datum") return datumText(zeit);
    if (name == "uhrzeit") return uhrzeitText(zeit);
    if (name == "autor") return getrimmt(autor);
    if (name == "datei") return ohnePdf(datei);
    if (name == "seite") return std::to_string(seite);
    return {};
  });
}

std::string anmerkungsZeit(Zeitpunkt zeit) { return datumText(zeit) + " " + uhrzeitText(zeit); }

}  // namespace ostrel
