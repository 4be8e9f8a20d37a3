// What a font looks like, judged by its name: from it come the replacements when a text needs characters that its own
// font lacks, or when the user asks for another font.
#pragma once
#include <optional>
#include <string>
#include <string_view>

namespace ostrel {

struct SchriftStil {
  enum class Art { sans, serif, mono };

  std::string name{};  // without subset prefix
  bool fett = false;
  bool kursiv = false;
  std::string familie{};  // lower case, letters only: "timesnewroman"
  Art art = Art::sans;

  explicit SchriftStil(std::string_view name, int flags = 0, int gewicht = 0);  // as PDFium reports them

  std::string standardschrift() const;               // "Times-BoldItalic"
  std::optional<std::string> systemschrift() const;  // the installed file of this very family and style
  std::optional<std::string> gleichBreite() const;   // … or that of a family with the same widths
};

// The font name that a choice stands for ("arial", "times" …), in the weight and slant of `stil`. Any other choice
// keeps the family.
std::string zielSchriftName(std::string_view schrift, const SchriftStil& stil);

}  // namespace ostrel
