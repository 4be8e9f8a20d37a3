// The text style of an annotation: one of the three standard font families, weight, decoration, alignment, spacing.
#pragma once
#include <string>
#include <string_view>

#include "grund/aufzaehlung.h"
#include "grund/json_vor.h"

namespace ostrel {

enum class TextSchrift { helvetica, times, courier };
enum class AbsatzAusrichtung { links, mitte, rechts };

const std::array<MitgliedTexte, 3>& texte(TextSchrift);
const std::array<MitgliedTexte, 3>& texte(AbsatzAusrichtung);

std::string_view familie(TextSchrift schrift);                      // "Helvetica", "Times", "Courier"
TextSchrift textSchriftAusName(std::string_view familie);           // helvetica for any other text
inline double faktor(AbsatzAusrichtung a) { return int(a) * 0.5; }  // share of the free width before a line

struct TextFormat {
  TextSchrift schrift = TextSchrift::helvetica;
  bool fett = false;
  bool kursiv = false;
  bool unterstrichen = false;
  bool durchgestrichen = false;
  AbsatzAusrichtung ausrichtung = AbsatzAusrichtung::links;
  double zeilenabstand = 1;  // factor of the normal line height

  bool istStandard() const { return *this == TextFormat(); }
  std::string pdfSchrift() const;                  // "Times-BoldItalic"
  double textBreite(std::string_view text) const;  // at font size 1

  Json toJson() const;
  static TextFormat fromJson(const Json& form);  // throws FormatFehler

  bool operator==(const TextFormat&) const = default;
};

}  // namespace ostrel
