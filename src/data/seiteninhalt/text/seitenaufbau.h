// How a page is laid out, read once and asked by all who look for texts or change them: the lines, the columns in which
// they stand one below the other, the paragraphs that they form, the room that each has, and what moves when one of
// them grows. Places are those of the page turned so that the lines run to the right: each direction has a layout of
// its own.
#pragma once
#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <tuple>
#include <unordered_set>
#include <vector>

#include "data/modell/text/text_aenderung.h"
#include "data/seiteninhalt/text/textzeilen.h"
#include "engine/seitenstruktur.h"

namespace ostrel {

struct Zeilensystem;

bool istVerzeichniszeile(std::string_view text);  // an entry with dots up to its number
// Whether digits follow digits: above and below shorter numbers it is white, too, and fonts set a "1" apart.
bool eineZahl(std::u32string_view davor, std::u32string_view danach);

class Seitenaufbau {
 public:
  struct Zeile {
    Textstuecke stuecke{};
    std::string text{};
    PdfRechteck box{};
    double grundlinie = 0, groesse = 0;
    double links = 0, rechts = 0;  // how far it can reach: up to other texts, rules, pictures, the margin
    bool luecken = false;          // some of its words stand far apart …
    bool gestreckt = false;        // … to fill the width of its paragraph
    bool strasse = false;          // "Gartenweg 3 b" …
    bool ort = false;              // … and below it "04277 Leipzig"
    int traeger = -1;              // a raised or lowered sign: the line that it belongs to
    int eintrag = -1;              // the sign of a list, a word in the margin: the line that it goes with …
    bool zelle = false;            // … but it says something of its own, as a tick in a table
    int spalte = -1, absatz = -1;
    int verbund = 0;                 // lines with the same are one text: so the file says, or our marks (negative)
    int unter = 0;                   // the `verbund` of the text below which it was typed as a line of its own
    int reihe = 0;                   // the same of the row of a table
    int kasten = -1;                 // the smallest frame around it that holds several lines: among the page's graphics
    int ware = -1, warenreihe = -1;  // the product of a catalogue that it tells of; those side by side with it
    int seitenspalte = -1;           // where the whole page is set in columns
    std::optional<double> rand{};    // where the running text around it is broken …
    bool block = false;              // … and most lines end
  };
  struct Spalte {
    std::vector<int> zeilen{};  // from top to bottom
    bool laufend = false;       // holds running text …
    double rand = -1e9;         // … up to here
    bool zellen = false;        // … or seemed to: its lines are cells
    bool wechselnd = false;     // each line says something else, as on labels; in tables they are alike
    double naechste = 1e9;      // of a table's: where the next one begins …
    double grenze = 1e9;        // … how far its cells reach …
    double ende = -1e9;         // … and how far its longest line reaches
  };
  struct Absatz {  // or a line of its own: an entry, a cell, a greeting
    std::vector<int> zeilen{};
    TextAusrichtung ausrichtung = TextAusrichtung::links;
    double links = 0, rechts = 0;   // between which it is set
    std::optional<double> folge{};  // where its next line would begin, if the one that it has is indented
  };
  // `alle` are the texts of the page; those of another direction only stand in the way. `versteckt`: on hidden layers.
  // Where `struktur` tells what belongs together, that counts; where it does not, the places tell.
  Seitenaufbau(FPDF_PAGE seite, const Textstuecke& alle, const Objekttexte& texte, int richtung,
               const std::unordered_set<FPDF_PAGEOBJECT>& versteckt, const Seitenstruktur& struktur);

  const std::vector<Zeile>& zeilen() const { return _zeilen; }
  const std::vector<Spalte>& spalten() const { return _spalten; }
  const std::vector<Absatz>& absaetze() const { return _absaetze; }
  const std::set<std::pair<int, int>>& tabellen() const { return _tabellen; }  // columns that are read row by row
  // Texts reach no lower, but for the last one, at the foot of the page. What stands there without a page's number can
  // also be the end of the text: it gives way before that has no room.
  enum class Fuss { bleibt, nurSeitenzahl };
  double fuss(const Zeile* text = nullptr, Fuss was = Fuss::bleibt) const;
  bool durchgestrichen(const Textstueck& text) const;
  bool frei(const PdfRechteck& flaeche) const;                        // no letter and no edge is there
  std::vector<PdfRechteck> bilderDarauf(const Absatz& absatz) const;  // that cover the ends of its lines
  // Whether a drawn line parts two cells there, in the line of this text.
  bool linieZwischen(double links, double rechts, const Textstueck& text) const;
  const Zeile* zeileVon(int objekt) const;
  const Absatz* absatzVon(int objekt) const;       // the object's index; null: none of these texts
  double zeilenabstand(const Zeile& zeile) const;  // of the nearest text like it in its column; 0: none has two lines

  struct Umzug {
    struct Gruppe {  // what touches moves together: a whole row, a frame with all in it
      std::vector<int> objekte{};
      PdfRechteck bereich{};
      PdfRechteck daneben{};  // of texts: the area with the free places beside it
      double weg = 0;         // down
      bool amText = false;    // it goes with the end of the text, not to make room
    };
    struct Dehnung {  // what is lower goes down
      double ab = 0, weg = 0;
    };
    std::vector<Gruppe> gruppen{};
    std::vector<PdfRechteck> bleibt{};  // what stands in their areas and has room there
    std::map<int, Dehnung> dehnung{};   // by object: frames and grids around what moved
    bool voll = false;                  // the page has no room for all of it
  };
  // What happens when this paragraph ends `wachstum` lower; `neu` is where it stands then. A gap that is wide enough
  // ends it; at the end of the page all draw closer. Form fields move along with the texts beside them. Where the page
  // has no room for that, the lines at its foot give way, and what stands beside the text by chance stays. `eigener`:
  // room below the text that it had before it was shortened. `verbuende`: objects that stay together. `eintrag`: it got
  // a line of its own, not a longer text.
  Umzug platzSchaffen(const Absatz& absatz, const PdfRechteck& neu, double wachstum,
                      const std::vector<PdfRechteck>& felder, Fuss fuss, double eigener,
                      const std::vector<std::vector<int>>& verbuende, bool eintrag) const;

  struct Verlegung {  // what one change moved down, as the page remembers it (aufbaumarken.h)
    int nummer = 0;
    double naht = 0;                // how close it stood below what stayed
    std::map<int, double> wege{};   // by object
    std::map<int, double> enden{};  // the same of those that were stretched
  };
  std::optional<double> naht(const Verlegung& verlegung) const;
  const Zeile* listenzeichen(const Zeile& eintrag) const;  // the text that is its sign; null: none
  int listenpunkt(const Zeile& eintrag) const;             // the object that is drawn as its sign; -1: none
  // What happens when this paragraph ends so much higher: what moved for it comes back, as far as there is room, and
  // nothing else does. The ways of `verlegungen` get shorter by that.
  Umzug platzZurueckgeben(const Absatz& absatz, const PdfRechteck& neu, double kuerzer,
                          std::vector<Verlegung>& verlegungen, const std::vector<PdfRechteck>& felder) const;
  // What comes up when this entry of a list is deleted: those below it, if nothing stands beside them.
  Umzug listeSchliessen(const Absatz& eintrag, const std::vector<PdfRechteck>& felder) const;

 private:
  struct Grafik {
    int index = 0;
    PdfRechteck box{};
    bool imWeg = false;  // texts end beside it
    bool bild = false;
    bool formular = false;  // as flattened fields and typed texts are
    bool gerade = false;    // drawn of upright and level lines alone, but for round corners …
    bool gitter = false;    // … of more than a frame needs
    bool dunkel = false;    // filled with a dark colour, as the covers of redacted words are
    double rundung = 0;     // how high its corners are
    double strich = 0;      // how far its line reaches below its lowest corner
    int eintrag = -1;       // the dot before an entry of a list: its line
    double schrift = 0;     // the size of a text that runs in another direction …
    PdfRechteck ganz{};     // … and what it is a piece of: all its lines, and the headings in its row
  };
  struct Kante {  // a rule, or the side of a frame
    double ort, von, bis;
  };
  class Leser;
  class Verschieber;
  class Rueckkehr;
  // Whether two columns are those of a table: nearly every line of one stands beside a line of the other.
  bool reihenweise(int a, int b) const { return _tabellen.contains(std::minmax(a, b)); }
  int gemeinsameZeilen(int a, int b) const;  // rows that two columns form
  // What kind of thing a line says: what stands below each other in a table is alike.
  enum class Wortart { text, betrag, zeichen };
  using Sorte = std::tuple<double, FPDF_FONT, Wortart, bool, bool, bool>;
  static Sorte sorte(const Zeile& z);
  // In two columns of the page, or side by side in frames or below pictures with white between them, as products in a
  // catalogue: cells of a table touch each other.
  bool ohneReihe(const Zeile& a, const Zeile& b) const;
  bool endetMitReihe(const Absatz& absatz) const;
  std::vector<int> zellenDaneben(const Absatz& absatz) const;
  void reiheDazu(Umzug& umzug, const Absatz& absatz, double weg) const;
  int zeilenDaneben(const Spalte& a, const Spalte& b, int zweiteA = 0, int zweiteB = 0) const;
  bool inGleichenReihen(const Spalte& a, const Spalte& b) const;
  bool unabhaengig(int a, int b) const;
  void preisDazu(Umzug& umzug, const Absatz& absatz, double weg) const;
  void queresDazu(const Textstuecke& alle, int richtung, const Zeilensystem& system);
  struct Fusszeilen {    // what stays at the foot of the page
    double oben = 0;     // the page's lower edge: none
    double abstand = 0;  // that texts keep
  };
  Fusszeilen fusszeilen() const;
  Fusszeilen fusszeilen(Fuss was) const;
  std::optional<Fusszeilen> seitenzahl(size_t zeile, double abstand) const;

  PdfRechteck _seite{};
  std::vector<Zeile> _zeilen{};  // from top to bottom
  std::vector<Spalte> _spalten{};
  std::vector<Absatz> _absaetze{};
  std::vector<Grafik> _grafiken{};
  bool _nebenbei = false;  // most texts of the page run in another direction
  std::vector<Kante> _senkrechte{}, _waagrechte{};
  std::vector<Kante> _striche{};              // drawn upright lines, from left to right
  std::map<int, std::vector<int>> _reihen{};  // the lines of the rows that the file tells
  std::set<std::pair<int, int>> _tabellen{};
  std::set<std::pair<int, int>> _nebenText{};        // columns of which one is text that runs on beside the other
  std::map<std::pair<int, int>, int> _gemeinsame{};  // by columns: on how many baselines both have a line
  std::set<std::pair<int, int>> _gleiche{};          // lines side by side that begin with the same number
  std::set<std::pair<int, int>> _versetzte{};        // columns with lines that stand half beside each other
  std::vector<int> _zeileVon{};                      // by object; -1: none of these texts
};

// Of each direction in which the page has texts, upright ones first.
std::vector<Seitenaufbau> seitenaufbau(FPDF_PAGE seite, const Objekttexte& texte,
                                       const std::unordered_set<FPDF_PAGEOBJECT>& versteckt);
// The same of a copy, which lacks the tags of its page.
std::vector<Seitenaufbau> seitenaufbau(FPDF_PAGE seite, const Objekttexte& texte,
                                       const std::unordered_set<FPDF_PAGEOBJECT>& versteckt,
                                       const Seitenstruktur& struktur);
// The same of some of its texts.
std::vector<Seitenaufbau> seitenaufbau(FPDF_PAGE seite, Textstuecke alle, const Objekttexte& texte,
                                       const std::unordered_set<FPDF_PAGEOBJECT>& versteckt);

}  // namespace ostrel
