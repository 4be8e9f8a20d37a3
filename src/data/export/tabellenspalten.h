// Where the columns of a page's tables meet, found by what stands above one another.
#pragma once
#include <utility>
#include <vector>

namespace ostrel {

// Two words of a line, and the gap between them.
struct Fuge {
  int zeile = 0;
  double ende = 0, anfang = 0, groesse = 0;  // of the first word, of the second one, of the letters
  bool leerzeichen = false;                  // is all that stands between them
  bool getrennt = false;                     // the file writes them one by one
  size_t wort = 0;                           // a sum of the first one's letters; 0 when it is only a mark of a list

  double weite() const { return anfang - ende; }
};

struct Textlage {
  long grundlinie = 0;
  double von = 0, bis = 0;
  auto operator<=>(const Textlage&) const = default;
};

class Tabellenspalten {
 public:
  Tabellenspalten() = default;
  Tabellenspalten(std::vector<Textlage> texte, const std::vector<Fuge>& fugen);

  bool leer() const { return _anfaenge.empty() && _enden.empty() && _enge.empty(); }
  bool vielleichtZwischen(double von, double bis) const;
  // The widest text of a column comes close to the next one.
  bool trennen(const Fuge& fuge) const;

 private:
  void nebeneinander(std::vector<Textlage> texte, const std::vector<Fuge>& fugen);
  void enge(std::vector<Fuge> fugen);
  void ueberschriften(const std::vector<Fuge>& fugen);

  std::vector<double> _anfaenge, _enden;
  std::vector<std::pair<double, double>> _enge;  // a column's end and the beginning of the next one, close together
};

}  // namespace ostrel
