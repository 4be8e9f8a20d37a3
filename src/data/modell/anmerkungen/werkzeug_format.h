// A tool preset: a named style for new annotations of a kind. Settings keep presets in their JSON form.
#pragma once
#include "data/modell/anmerkungen/anmerkung.h"

namespace ostrel {

struct WerkzeugFormat {
  std::string name{};
  Farbe farbe = 0xFFD32F2F;
  double breite = 2;
  double deckkraft = 1;
  bool gefuellt = false;
  std::optional<Farbe> fuellfarbe{};
  std::optional<Farbe> textfarbe{};
  int wolkig = 0;
  std::vector<double> strichmuster{};
  std::optional<Linienende> anfang{};
  std::optional<Linienende> ende{};
  double eckenradius = 0, anfangSkala = 0, endeSkala = 0;
  std::string einheit{};  // of measurements, with their decimals
  int stellen = -1;

  // The style of an annotation, as far as its kind has it.
  static WerkzeugFormat aus(const Anmerkung& a, std::string name = {});
  AnmerkungPtr anwenden(const Anmerkung& a) const;

  Json toJson() const;
  static WerkzeugFormat fromJson(const Json& form);  // throws FormatFehler

  bool operator==(const WerkzeugFormat&) const = default;
};

}  // namespace ostrel
