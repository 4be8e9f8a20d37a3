// The text objects of a page and the lines that they form. All who look for text agree here on what a line is and what
// it says. For jobs of the engine's worker; places are in page space, as PDFium gives them.
#pragma once
#include <cmath>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "data/seiteninhalt/schriften/schrift_stil.h"
#include "engine/pdfium_griffe.h"
#include "engine/textlesung.h"
#include "grund/leserichtung.h"
#include "grund/matrix.h"

namespace ostrel {

struct Textstueck {
  FPDF_PAGEOBJECT objekt = nullptr;
  int index = 0;  // among the page's objects; texts in a form have the form's
  PdfRechteck grenzen{};
  PdfMatrix matrix{};
  double groesse = 0;  // as it appears on the page

  // The same with the page turned so that its line runs to the right.
  int richtung = 0;  // by how much, in quarters of a degree
  PdfRechteck kasten{};
  PdfMatrix lage{};

  bool leer() const { return grenzen.breite() <= 0 && grenzen.hoehe() <= 0; }  // a blank alone draws nothing
  bool senkrecht() const { return kasten.hoehe() > 2 * groesse && std::fabs(lage.b) < 0.01 * std::fabs(lage.a); }
};
using Textstuecke = std::vector<Textstueck>;  // of a line: from its beginning on

PdfRechteck rahmen(const Textstuecke& zeile);
PdfRechteck kasten(const Textstuecke& zeile);

// What the objects of a page say, read in one walk over its characters.
class Objekttexte {
 public:
  // `lesbar`: as people read it. Accents that are set as signs of their own are told with their letters, and what is
  // painted several times, for bold letters or a shadow, is told once.
  // `ganz`: with the texts in forms, and apart from them those that nobody sees. For those who change nothing.
  enum class Lesart { einzeln, lesbar, ganz };
  explicit Objekttexte(FPDF_PAGE seite, Lesart lesart = Lesart::einzeln, const Verbundene& verbundene = {});

  // Of the page, when it is read as people do; without invisible ones, as text recognition leaves them. A blank far
  // from the words of its object ends a gap in which other texts can stand: boxes reach from word to word.
  const Textstuecke& stuecke() const { return _stuecke; }
  const Textstuecke& ungesehene() const { return _ungesehene; }  // what text recognition has left in a scan
  bool mitFormen() const { return _mitFormen; }

  std::string von(FPDF_PAGEOBJECT objekt) const;
  std::u32string_view zeichenVon(FPDF_PAGEOBJECT objekt) const { return text(objekt).zeichen; }
  bool stumm(const Textstueck& s) const;              // paints a glyph that no character stands for
  bool endetLeer(const Textstueck& s) const;          // with a blank that the file has: PDFium tells others, too
  size_t leerzeichen(const Textstueck& s) const;      // that the file has in it
  std::string zeile(const Textstuecke& zeile) const;  // with a blank where there is a gap
  struct Zeichen {
    char32_t zeichen = 0;
    int stueck = 0;       // in the line
    int ort = 0;          // among the page's characters
    PdfPunkt ursprung{};  // where its glyph begins
  };
  std::vector<Zeichen> zeichen(const Textstuecke& zeile) const;  // in the order of the text, without PDFium's blanks
  struct Abschnitt {
    size_t stueck = 0;
    std::string text{};  // what it says before another one follows
  };
  std::vector<Abschnitt> lesefolge(const Textstuecke& zeile) const;  // the order in which they are read
  bool hatSpalten(const Textstuecke& zeile) const;                   // some of its words stand far apart
  bool haeltZellen() const;  // some texts of the page can be whole rows of a table
  std::vector<std::pair<double, double>> spannen(const Textstueck& s) const;  // of its letters, along an upright line
  std::vector<double> wortluecken(const Textstuecke& zeile) const;            // of an upright line
  // Letters of a second font are often objects of their own that stand in gaps of the first.
  bool inLuecken(const std::vector<const Textstueck*>& zeile, const Textstueck& s) const;
  // Objects that tell nothing themselves belong to the line of another one, at its end: accents of capitals, shadows.
  Textstuecke begleiter(const Textstuecke& alle) const;
  void begleiterDazu(Textstuecke& zeile, const Textstuecke& begleiter) const;
  FPDF_PAGEOBJECT ueberSchatten(FPDF_PAGEOBJECT schatten) const;  // what is painted on it; null for other objects
  // What a browser has drawn as soft shadows, by the page's objects, and the area of the words that cast them.
  const std::map<int, PdfRechteck>& schattenbilder() const { return _schattenbilder; }
  bool mitAkzenten(FPDF_PAGEOBJECT objekt) const { return text(objekt).verbunden; }  // glyphs and characters differ
  // What people read at this place among the page's characters. Nothing: an accent that its letter tells, a blank that
  // PDFium sees only because of it, a shadow.
  std::optional<char32_t> gelesen(int ort) const;
  FPDF_TEXTPAGE seite() const { return _seite.get(); }

  // Whether the file writes the blank before it as a text of its own: "1 234,50" is one number.
  bool nachLeerzeichen(FPDF_PAGEOBJECT objekt) const { return _nachLeerzeichen.contains(objekt); }
  // From where one's advance ends to where the other begins, however much white there is between their letters.
  std::optional<double> abstand(const Textstueck& davor, const Textstueck& s) const;
  bool schliesstAn(const Textstueck& davor, const Textstueck& s) const;  // there is none
  bool istLuecke(const Textstueck& davor, const Textstueck& s) const;    // one reads a blank between them

 private:
  bool haeltZellen(const Textstueck& s) const;  // its words stand so far apart that two texts would be two lines
  struct Text {
    std::u32string zeichen{};
    std::vector<int> orte{};  // among the page's characters; -1 for blanks that stand for gaps
    bool vonRechts = false;   // holds Hebrew, Arabic …
    bool verbunden = false;   // accents joined their letters
    PdfPunkt versatz{};       // from the shadow of which PDFium tells the characters
  };
  const Text& text(FPDF_PAGEOBJECT objekt) const;
  void gesperrtVerbinden(const Textstueck& s);
  std::optional<PdfRechteck> raum(const Textstueck& s) const;
  double fussnote(const Textstueck& davor, const Textstueck& s) const;
  std::optional<char32_t> einzeln(int ort) const;
  bool vorTrennstrich(int luecke) const;
  bool verzahnt(const Textstuecke& zeile) const;
  bool ungeordnet(const Textstuecke& zeile) const;
  std::vector<Zeichen> nachOrten(const Textstuecke& zeile) const;
  std::vector<Zeichen> nachOrten(std::vector<Zeichen> alle, const PdfMatrix& hin, double groesse) const;
  std::optional<PdfPunkt> ursprung(const Text& text, size_t i) const;  // nothing for blanks that PDFium has put in
  std::vector<size_t> akzenteVerbinden();
  void akzenteMerken(const std::vector<size_t>& traeger);
  void anfuehrungenHeben();
  void dehnstricheLesen();
  std::optional<double> endeMitErsatztext(int ort, const PdfMatrix& hin, double groesse) const;
  void ordnen(FPDF_PAGEOBJECT objekt, Text& text) const;
  void schattenDazu(const Textstueck& unten, const Textstueck& oben);
  void schattenMerken();
  void leerzeichenMerken();
  void ohneFerneLeere();
  TextseitenGriff _seite;
  std::u32string _gelesen{};  // of each character; empty when no accent joined its letter
  std::unordered_map<FPDF_PAGEOBJECT, Text> _texte{};
  std::unordered_map<FPDF_PAGEOBJECT, FPDF_PAGEOBJECT> _traeger{};   // of those that tell nothing themselves
  std::unordered_map<FPDF_PAGEOBJECT, FPDF_PAGEOBJECT> _schatten{};  // the same of shadows alone
  std::unordered_map<FPDF_PAGEOBJECT, FPDF_PAGEOBJECT> _gesenkte{};  // low quotation marks, and what they open
  std::unordered_set<FPDF_PAGEOBJECT> _nochmals{};                   // shadows that PDFium tells, too
  std::unordered_set<FPDF_PAGEOBJECT> _nachLeerzeichen{};
  std::map<int, PdfRechteck> _schattenbilder{};
  Textstuecke _stuecke{}, _ungesehene{};
  bool _mitFormen = false;
};

// The objects in this rectangle, when they say what is expected; white space does not count.
std::optional<Textstuecke> zeileFinden(const Textstuecke& alle, const Objekttexte& texte, const PdfRechteck& rechteck,
                                       std::string_view erwartet);
// Of each direction from top to bottom. `texte`: to tell which objects interlock.
std::vector<Textstuecke> alleZeilen(const Textstuecke& alle, const Objekttexte* texte = nullptr);

std::string schriftName(FPDF_FONT schrift);  // with its subset prefix
SchriftStil schriftStil(FPDF_FONT schrift);

}  // namespace ostrel
