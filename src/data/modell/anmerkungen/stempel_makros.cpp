/*
 * Fills the named places of a stamp's text by handing a lookup to benanntGefuellt, which asks it
 * for each name. mitSeite works later from the template kept in the annotation: it finds the old
 * page number in the filled text, then fills the template anew.
 */
#include "data/modell/anmerkungen/stempel_makros.h"

#include <algorithm>

#include "grund/text.h"
#include "l10n/datum.h"
#include "l10n/lesbar.h"

namespace ostrel {

std::string stempelMakrosErsetzen(std::string_view text, std::string_view autor, std::string_view datei,
                                  std::optional<int> seite, Zeitpunkt zeit) {
  return benanntGefuellt(text, [&](std::string_view roh) -> std::optional<std::string> {
    const std::string name = kleinAscii(roh);
    if (name == "datum") return datumText(zeit);
    if (name == "uhrzeit") return uhrzeitText(zeit);
    if (name == "autor") return getrimmt(autor);
    if (name == "datei") return ohnePdf(datei);
    if (name == "seite" && seite) return std::to_string(*seite);
    return {};
  });
}

AnmerkungPtr mitSeite(const Anmerkung& a, int seite) {
  if (a.stempelText.empty()) return nullptr;
  const auto gefuellt = [&](std::string_view nummer) {
    return benanntGefuellt(a.stempelText, [&](std::string_view roh) -> std::optional<std::string> {
      return kleinAscii(roh) == "seite" ? std::optional(std::string(nummer)) : std::nullopt;
    });
  };
  // Its old number is what stands where the place for it begins.
  const size_t ort = std::ranges::mismatch(a.text, a.stempelText).in1 - a.text.begin();
  // With "S. {seite} von 9" and "S. 3 von 9" the texts part at index 3, and the digits there give
  // "3". Only if filling the template with it yields the present text is the number replaced.
  const size_t ende = std::min(a.text.find_first_not_of("0123456789", ort), a.text.size());
  if (gefuellt(a.text.substr(ort, ende - ort)) != a.text) return nullptr;
  return a.kopie([&](AnmerkungsDaten& k) { k.text = gefuellt(std::to_string(seite)); });
}

std::string anmerkungsZeit(Zeitpunkt zeit) { return datumText(zeit) + " " + uhrzeitText(zeit); }

}  // namespace ostrel
