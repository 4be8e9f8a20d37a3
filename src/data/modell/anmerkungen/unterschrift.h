// A handwritten signature as the user keeps it: pen strokes, or a picture of one freed from its background.
#pragma once
#include <optional>

#include "grund/bytes.h"
#include "grund/geometrie.h"
#include "grund/json_vor.h"

namespace ostrel {

struct Unterschrift {
  std::vector<Linienzug> striche{};  // in fractions of the signature's own box, y downwards
  double verhaeltnis = 1;            // width by height
  std::optional<Bytes> png{};        // with a transparent background; a drawn one has none

  // Of strokes as they were drawn, in any unit; nothing for less than two points.
  static std::optional<Unterschrift> ausStrichen(const std::vector<Linienzug>& gezeichnet);

  Json toJson() const;
  static Unterschrift fromJson(const Json& form);  // throws FormatFehler

  bool operator==(const Unterschrift&) const = default;
};

}  // namespace ostrel
