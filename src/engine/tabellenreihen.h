// Which lines of a table are one row. Text processors write cell by cell, with all lines of the one before the next;
// cells are centred; and what is too wide for its cell goes on below: "-|59,50".
#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace ostrel {

// "-1.234,50", "(12.50)", "12", but no "No12" and no "2.OG".
bool istZahl(std::u16string_view wort);
bool istMinus(std::u16string_view text);
bool istKreuz(std::u16string_view wort);  // "x", "✓", "☒", also in fonts that have signs in place of letters
// "-|59,50", "59,50|-", "1.250,0|0-", "1.2|50,00" and "12.03.202|6" are one value that its cell was too narrow for.
bool istGeteilterWert(std::u16string_view oben, std::u16string_view unten);

// The next line of a cell: "Frankfurt|am Main" are words, "Ge|bühr" is one.
void zelleFortsetzen(std::u16string& zelle, std::u16string_view zeile);

struct Zeilenzelle {  // what a line has of a cell
  size_t spalte = 0;
  double links = 0, rechts = 0;
  bool zahl = false;  // with its currency or unit
  std::u16string_view text{};
};

struct Tabellenzeile {
  double hoehe = 0;    // of its baseline
  double groesse = 0;  // of the font
  std::vector<Zeilenzelle> zellen{};
};

class Tabellenreihen {
 public:
  explicit Tabellenreihen(std::vector<Tabellenzeile> zeilen);

  size_t anfang(size_t zeile) const;   // of the row to which this line surely belongs
  size_t ende(size_t von) const;       // behind the last line of the row that begins there
  bool hatGeteilte(size_t von) const;  // whether that row has values that their cells have broken
  // Whether this cell is the rest of a value above it in its row.
  bool setztWertFort(size_t reihe, size_t zeile, const Zeilenzelle& zelle) const;

 private:
  struct Geteilter {  // two parts of a value
    size_t oben = 0, unten = 0, spalte = 0;
    size_t erste = oben, letzte = unten;  // the lines of the whole
  };
  void ganzeFinden();
  void geteilteFinden();
  bool gehoertZusammen(size_t oben, const Zeilenzelle& a, size_t unten, const Zeilenzelle& b) const;
  bool beschriftet(size_t zeile, size_t spalte) const;
  bool mitLuecken(size_t spalte) const;
  bool istEinheitDerSpalte(std::u16string_view text, size_t spalte) const;
  const Geteilter* geteilter(size_t zeile, size_t spalte) const;
  bool zweiReihen(size_t oben, size_t unten) const;
  bool spannt(const Tabellenzeile& zeile) const;
  bool neben(const Geteilter& wert, size_t reihe) const;
  size_t endeMittig(size_t von) const;
  bool imWeg(size_t a, size_t b) const;
  size_t endeMitUmbruch(size_t von) const;
  bool gehtTextWeiter(size_t zeile) const;
  bool gehtWeiter(size_t reihe, size_t zeile) const;
  bool fremderWert(size_t reihe, size_t zeile) const;
  bool strichHeisstNichts(size_t reihe, const Zeilenzelle& strich, const Zeilenzelle& betrag) const;
  const Zeilenzelle* in(size_t zeile, size_t spalte) const;
  const Zeilenzelle* darueber(size_t reihe, size_t zeile, size_t spalte, double hoechstens) const;
  double tiefer(size_t von, size_t zeile) const;  // in font sizes

  std::vector<Tabellenzeile> _zeilen;
  std::vector<std::pair<size_t, size_t>> _ganze;  // the row of each line, where the values beside its cells tell it
  std::vector<Geteilter> _geteilte{};
};

}  // namespace ostrel
