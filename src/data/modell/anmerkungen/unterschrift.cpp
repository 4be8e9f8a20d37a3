/*
 * Turns drawn strokes into fractions of the box around them, and a signature into JSON and back.
 * The ratio of the box is kept beside the points, since the fractions alone no longer tell the
 * shape.
 */
#include "data/modell/anmerkungen/unterschrift.h"

#include <algorithm>

#include "grund/fehler.h"
#include "grund/json.h"
#include "grund/text.h"
#include "grund/zahl.h"

namespace ostrel {

std::optional<Unterschrift> Unterschrift::ausStrichen(const std::vector<Linienzug>& gezeichnet) {
  Linienzug alle;
  for (const Linienzug& strich : gezeichnet) alle.insert(alle.end(), strich.begin(), strich.end());
  if (alle.size() < 2) return std::nullopt;
  const PdfRechteck eng = PdfRechteck::ausPunkten(alle);
  // The added 1 gives a flat or upright stroke a box with some height and width, which the
  // divisions below need: a level line of length 100 gets a margin of 0.03 * 100 + 1 = 4.
  const PdfRechteck r = eng.erweitert(0.03 * std::max(eng.breite(), eng.hoehe()) + 1);
  Unterschrift u{.verhaeltnis = r.breite() / r.hoehe()};
  for (const Linienzug& strich : gezeichnet) {
    if (strich.empty()) continue;
    Linienzug& neu = u.striche.emplace_back();
    for (const PdfPunkt p : strich) neu.push_back({(p.x - r.links) / r.breite(), (p.y - r.unten) / r.hoehe()});
  }
  return u;
}

Json Unterschrift::toJson() const {
  Json form{{"verhaeltnis", verhaeltnis}};
  if (png) form["png"] = base64(png->text());
  Json& liste = form["striche"] = Json::array();
  for (const Linienzug& strich : striche) {
    Json punkte = Json::array();
    // Rounded to four places, so a signature read back may not equal the drawn one exactly.
    for (const PdfPunkt p : strich) punkte.push_back(Json::array({gerundet(p.x, 4), gerundet(p.y, 4)}));
    liste.push_back(std::move(punkte));
  }
  return form;
}

Unterschrift Unterschrift::fromJson(const Json& form) {
  const auto muss = [](bool gut) {
    if (!gut) throw FormatFehler("Die gespeicherte Unterschrift ist nicht lesbar");
  };
  const Json *liste = jsonFeld(form, "striche"), *verhaeltnis = jsonFeld(form, "verhaeltnis");
  muss(liste && liste->is_array() && verhaeltnis && verhaeltnis->is_number());
  Unterschrift u{.verhaeltnis = verhaeltnis->get<double>()};
  for (const Json& strich : *liste) {
    muss(strich.is_array());
    Linienzug& punkte = u.striche.emplace_back();
    for (const Json& p : strich) {
      // Further values in a point are ignored.
      muss(p.is_array() && p.size() >= 2 && p[0].is_number() && p[1].is_number());
      punkte.push_back({p[0].get<double>(), p[1].get<double>()});
    }
  }
  // A picture that is missing or no string means none, but one with broken base64 throws.
  if (const Json* bild = jsonFeld(form, "png"); bild && bild->is_string()) {
    std::optional<std::string> daten = base64Lesen(bild->get_ref<const std::string&>());
    muss(daten.has_value());
    u.png = Bytes(std::move(*daten));
  }
  return u;
}

}  // namespace ostrel
