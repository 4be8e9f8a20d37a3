/*
 * Turns a text style into a PDF font name, a text width and JSON, and reads it back from JSON. The
 * tables give the texts by which the enum values are written and found again. toJson leaves out
 * whatever has its default, and fromJson puts the same defaults back, so the two must change
 * together.
 */
#include "data/modell/text/text_format.h"

#include "data/modell/text/schrift_breiten.h"
#include "grund/json.h"

namespace ostrel {

// The parameter only picks the overload. The rows stand in the order of the enum.
const std::array<MitgliedTexte, 3>& texte(TextSchrift) {
  static constexpr std::array<MitgliedTexte, 3> tafel{{
      {"helvetica", "Helvetica", "Helvetica"},
      {"times", "Times", "Times"},
      {"courier", "Courier", "Courier"},
  }};
  return tafel;
}

const std::array<MitgliedTexte, 3>& texte(AbsatzAusrichtung) {
  static constexpr std::array<MitgliedTexte, 3> tafel{{
      {"links", "", "Links"},
      {"mitte", "", "Mitte"},
      {"rechts", "", "Rechts"},
  }};
  return tafel;
}

std::string_view familie(TextSchrift schrift) { return pdfVon(schrift); }
TextSchrift textSchriftAusName(std::string_view familie) {
  return ausPdf<TextSchrift>(familie).value_or(TextSchrift::helvetica);
}

std::string TextFormat::pdfSchrift() const {
  std::string name(familie(schrift));
  // The plain Times font has a suffix of its own, the other two families have none. Slanted Times
  // is "Italic", the others "Oblique": bold and slanted give "Times-BoldItalic" but
  // "Helvetica-BoldOblique".
  if (!fett && !kursiv) return schrift == TextSchrift::times ? "Times-Roman" : name;
  name += '-';
  if (fett) name += "Bold";
  if (kursiv) name += schrift == TextSchrift::times ? "Italic" : "Oblique";
  return name;
}

double TextFormat::textBreite(std::string_view text) const { return standardTextBreite(text, fett, nameVon(schrift)); }

Json TextFormat::toJson() const {
  Json form = Json::object();
  // Written with `familie`, not `nameVon`, because textSchriftAusName looks the font up by that
  // text.
  if (schrift != TextSchrift::helvetica) form["schrift"] = familie(schrift);
  if (fett) form["fett"] = true;
  if (kursiv) form["kursiv"] = true;
  if (unterstrichen) form["unter"] = true;
  if (durchgestrichen) form["durch"] = true;
  if (ausrichtung != AbsatzAusrichtung::links) form["ausrichtung"] = nameVon(ausrichtung);
  if (zeilenabstand != 1) form["zeilen"] = zeilenabstand;
  return form;
}

TextFormat TextFormat::fromJson(const Json& form) {
  TextFormat f;
  f.schrift = textSchriftAusName(textFeld(form, "schrift"));
  f.fett = wahrFeld(form, "fett");
  f.kursiv = wahrFeld(form, "kursiv");
  f.unterstrichen = wahrFeld(form, "unter");
  f.durchgestrichen = wahrFeld(form, "durch");
  const Json* ausrichtung = jsonFeld(form, "ausrichtung");  // a value of any type is only compared
  // A value that is no string leaves the alignment at its default, and an unknown word gives
  // `links`.
  if (ausrichtung && ausrichtung->is_string())
    f.ausrichtung = ausName<AbsatzAusrichtung>(ausrichtung->get<std::string>()).value_or(AbsatzAusrichtung::links);
  f.zeilenabstand = zahlFeld(form, "zeilen", 1);
  return f;
}

}  // namespace ostrel
