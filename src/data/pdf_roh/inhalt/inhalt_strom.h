// Reads a content stream the way PDFium does and tells for every page object which operators painted it. Changes are
// made by replacing these bytes (inhalt_umbau.h); all others stay as they are.
#pragma once
#include <array>
#include <memory>
#include <string>
#include <vector>

#include "data/pdf_roh/datei/pdf_parser.h"
#include "data/pdf_roh/inhalt/inhalt_schrift.h"
#include "grund/matrix.h"

namespace ostrel {

struct InhaltOrt {  // bytes of the joined content
  size_t von = 0, bis = 0;
};

enum class Malart { text = 1, pfad, bild, verlauf, formular };  // as PDFium numbers them

struct Glyphe {
  std::string code;
  double x = 0;       // where it starts along the line: see Malobjekt::zeile
  double breite = 0;  // without character and word spacing
  double weiter = 0;  // what a TJ number must say in its place
  double luecke = 0;  // the TJ number that stood before it
};

struct PfadPunkt {
  enum class Art { anfang, linie, kurve };
  double x = 0, y = 0;  // in user space
  Art art = Art::anfang;
  bool zu = false;  // closes its part of the path
};

struct Strichelung {  // of lines, in user space
  std::vector<double> laengen{};
  double beginn = 0;  // how far into them a line starts
};

struct Inhaltsstrom;

// One object of the page. Its index in Inhaltsstrom::objekte is PDFium's.
struct Malobjekt {
  Malart art = Malart::pfad;
  PdfBefehl befehl{};            // the painting operator
  std::vector<InhaltOrt> bau{};  // path: the operators that construct it, W included
  PdfMatrix matrix{};            // text: as PDFium reports it; others: from user space to the page (or form)
  PdfRechteck grenzen{};         // text: of the loose boxes; path: of its points, without the line width
  std::string ressource{};       // picture, shading, form: its name among the resources
  PdfWert objekt{};              // … and the value there, mostly a reference. Null for an inline image.

  // Text
  std::shared_ptr<const InhaltSchrift> schrift{};
  std::vector<Glyphe> glyphen{};
  double schlussluecke = 0;    // the TJ number after the last glyph
  PdfMatrix zeile{};           // from glyph positions (x along the line, baseline at 0) to the page (or form)
  double vorschub = 0;         // "[vorschub] TJ" moves as far as this text did
  bool folgeHaengtAb = false;  // the next text begins where this one ended
  double grad = 0;             // font size

  // Path
  std::vector<PfadPunkt> punkte{};
  bool fuellung = false, strich = false;
  double strichbreite = 1;
  std::shared_ptr<const Strichelung> strichelung{};  // null: drawn through

  std::shared_ptr<const Inhaltsstrom> kinder{};  // of a form

  bool beschneidet = false;             // it is also used as clip: W before the operator, or a text mode from 4 on
  std::optional<PdfRechteck> rahmen{};  // around what the clips in force leave
  bool textclip = false;                // clipped by text, or will be: it cannot stand anywhere else

  // The state at this place, from which a piece of its own is built.
  struct Marke {
    InhaltOrt ort{};
    bool ebene = false;  // an optional content group
  };
  struct Textstand {
    double zeichenabstand = 0, wortabstand = 0, dehnung = 1, zeilenabstand = 0, hebung = 0;
    int modus = 0;
    PdfMatrix anfang{};    // matrix at the start of the line …
    double zeilenweg = 0;  // … and the TJ number from there to here
  } textstand{};
  int glied = -1;                            // newest operator that shaped the state: index into Inhaltsstrom::kette
  int tiefe = 0;                             // of q
  int gliedVorBau = -1, tiefeVorBau = 0;     // path: the same where its construction began
  bool imText = false;                       // between BT and ET
  std::vector<Marke> offen{};                // marked content around it
  std::vector<int> textmarken{};             // those with a text of their own: indices into Inhaltsstrom::textmarken
  int farbeFuellung = -1, farbeStrich = -1;  // the colours in force: indices into Inhaltsstrom::farben
};

// An operator that shaped the graphics state; `davor` leads to the one before it in force.
struct Zustandsglied {
  std::string klasse{};  // "q", "clip" or the operator: of most only the newest counts
  std::vector<InhaltOrt> orte{};
  int davor = -1;
  int seitdem = 0;     // how many such operators stand between it and the last one that always counts
  std::string text{};  // in place of `orte`, where another operator did it in passing
};

struct Farbbefehl {
  PdfBefehl befehl{};
  std::string raum{};   // the colour space in force ("/DeviceRGB", "/CS0")
  int raumBefehl = -1;  // the cs or CS that chose it, if any
};

struct InhaltBefund {
  bool ganz = true;                         // false: not all data could be decoded, or it was too much to follow
  int offeneQ = 0;                          // q without Q at the end
  bool offenerText = false;                 // BT without ET
  std::vector<InhaltOrt> ueberzaehligeQ{};  // Q without q: without effect until something is put around them
};

struct Inhaltsstrom {
  std::string inhalt{};  // decoded; several streams joined with a blank
  std::vector<Malobjekt> objekte{};
  std::vector<Malobjekt> schnitte{};    // clip paths that paint nothing: no objects of PDFium
  std::vector<PdfBefehl> textmarken{};  // BDC operators with /ActualText, /Alt or /E
  std::vector<Farbbefehl> farben{};
  std::vector<InhaltOrt> wiederholt{};  // operators that only set the colour in force again: not among `farben`
  std::vector<Zustandsglied> kette{};
  std::vector<std::string> zustaende{};  // names of the /ExtGState entries in use
  InhaltBefund befund{};
  PdfWert ressourcen{};        // a dictionary: the stream's own, or those it inherits
  PdfWert seitenressourcen{};  // where missing categories are looked up

  std::string_view text(InhaltOrt ort) const { return std::string_view(inhalt).substr(ort.von, ort.bis - ort.von); }
};

// The loose box of a glyph, in the coordinates of its line (see Malobjekt::zeile).
PdfRechteck glyphenkasten(const InhaltSchrift& schrift, double grad, const Glyphe& glyphe);

// `seite` has the inherited entries filled in, as PdfObjekte::seiten gives it. Never fails: see its `befund`.
std::shared_ptr<const Inhaltsstrom> seiteninhaltLesen(const PdfObjekte& roh, const PdfWert& seite,
                                                      InhaltSchriften& schriften);
// A stream that PDFium does not list: a tiling pattern, a glyph of a Type 3 font, an appearance.
std::shared_ptr<const Inhaltsstrom> strominhaltLesen(const PdfObjekte& roh, const PdfWert& strom,
                                                     const PdfWert& ressourcen, InhaltSchriften& schriften);

// An entry of a resource category ("/Font", "/F1"), not resolved; null when there is none.
PdfWert ressource(const PdfObjekte& roh, const Inhaltsstrom& strom, std::string_view art, std::string_view name);

}  // namespace ostrel
