// The white between columns, however close these stand: it goes on through the rows above and below. Words of running
// text stand on the gaps around them.
#pragma once
#include <optional>
#include <utility>
#include <vector>

namespace ostrel {

class Reihenweiss {
 public:
  void dazu(double grundlinie, double groesse, double von, double bis);  // what one sees of a text

  // Whether nearly all rows near this line have such white somewhere between these places, at least as wide as this;
  // nothing: there are no rows that tell it.
  std::optional<bool> durchgehend(double grundlinie, double groesse, double von, double bis, double breite = 0) const;
  // … and the lines right above and below have it, too: that of a table goes on in no paragraph below it.
  bool zwischenSpalten(double grundlinie, double groesse, double von, double bis, double breite = 0) const;

 private:
  // Rows further apart than this, in font sizes, end it.
  std::optional<bool> durchgehend(double grundlinie, double groesse, double von, double bis, double breite,
                                  double hoechste) const;
  struct Reihe {
    double y = 0;
    std::vector<std::pair<double, double>> texte{};  // from left to right …
    std::vector<double> enden{};                     // … and how far each and those before it reach
  };
  struct Text {
    double y, groesse, von, bis;
  };
  void ordnen() const;

  std::vector<Text> _texte{};
  mutable std::vector<Reihe> _reihen{};  // from top to bottom
};

}  // namespace ostrel
