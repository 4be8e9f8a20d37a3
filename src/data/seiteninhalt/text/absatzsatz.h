// Sets the text of a line or paragraph anew, out of the glyphs that stand there: each keeps its font, size and colour.
// Only what is new comes from the fonts beside it, or from the closest face where they lack a character.
#pragma once
#include <compare>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "data/pdf_roh/inhalt/aufbaumarken.h"
#include "data/seiteninhalt/text/satzwoerter.h"
#include "data/seiteninhalt/text/seitenaufbau.h"
#include "data/seiteninhalt/text/wortwege.h"

namespace ostrel {

class Absatzsatz {
 public:
  struct Werkzeug {
    InhaltLauf& lauf;
    const Inhaltsseite& seite;
    const Objekttexte& texte;
    Codetafeln& tafeln;
    Schriftwahl& schriften;
    const Seitenaufbau::Absatz& raum;   // as it stands on the page
    double fuss = -1e9;                 // the page has no room below
    Wortwege* wege = nullptr;           // learns where the words go
    bool laufend = false;               // the lines are running text
    int* neuerText = nullptr;           // the next free number of a text: see Lesemarke
    std::optional<double> zeichen{};    // where the sign of its list stands, if that is a text of its own
    std::optional<double> reihe{};      // the baseline of the other cells beside it …
    double darueber = 0;                // … and how much higher it can begin
    double listenabstand = 0;           // from entry to entry of its list; 0: unknown
    double abstand = 0;                 // of the lines of texts like it; 0: unknown
    std::vector<int> listenpunkt{};     // the objects before its entry that are the sign of each one in its list …
    double listenpunktHoeher = 0;       // … and how far above the text they stand
    std::vector<PdfRechteck> bilder{};  // that cover the ends of some of its lines
  };
  // `karte` leads from `alt`, the running text as it was, to the lines.
  Absatzsatz(const Werkzeug& werkzeug, const std::vector<Absatzzeile>& zeilen, const Zeilenkarte& karte,
             const std::u32string& alt, const TextAenderung& aenderung);

  static bool nurWortlaut(const TextAenderung& a, TextAusrichtung alte);  // the look stays as it is

  // The page tells readers another text than it shows: setting it anew would write that.
  bool andererWortlaut() const;
  bool setzen(size_t abZeile);  // lays out the lines from this one on; false when no font can show the text
  std::set<int> eintragen();    // notes the changes; answers the objects that they concern

  const Zeilensystem& system() const { return _system; }
  PdfRechteck bereich() const;           // of the old and new lines, in the line system
  PdfRechteck neuerBereich() const;      // of the new ones alone, once they are written
  double wachstum() const;               // how far down the last line has moved
  bool passt() const { return _passt; }  // on the page
  bool geteilt() const { return _geteilt; }

 private:
  struct Zeile {
    size_t von = 0, bis = 0;  // words
    bool ende = false;        // of a paragraph
  };
  struct Neues {  // what fonts set that the old words do not have, and its place between these
    Objekte objekte{};
    const Textstueck* quelle = nullptr;  // whose colour, layers and marks it has
    int teil = 0;
    int stelle = 0;
    size_t platz = 0;
  };

  void masse();
  double fruehererAbstand() const;
  double ueblicheLuecke();
  double ersteswort(size_t altzeile) const;
  void randMessen();
  std::optional<double> leerzeichen();

  double haengend() const;
  double folgende() const;
  std::optional<double> eintragsanfang(size_t wort) const;
  void eintraegeAusrichten();
  double anfang(const Zeile& zeile, size_t nummer) const;
  double rand() const { return _rand - _a.einzugRechts; }
  double randVorBild(size_t nummer) const;
  double ende(size_t nummer) const;
  double linkerRand() const;
  double grundlinie(size_t nummer) const;
  double breite(size_t von, size_t bis) const;
  size_t zeilenende(size_t von, double frei) const;
  bool abHierAlt(size_t wort) const;
  size_t altesZeilenende(size_t von, double frei) const;
  bool gewollt(int altzeile, double davor) const;
  double kuerzer(size_t von, size_t bis) const;
  bool fuehrtZurZahl() const;
  void punkteAusgleichen(size_t ab, double ganze);
  bool spaltenHalten();
  void umbrechen();
  void zurReihe();
  void draengen();
  bool bleibt(size_t nummer) const;
  int teil(size_t nummer) const;
  std::vector<std::string> marken(int teil, const Malobjekt& quelle) const;
  void hoeheMerken(const std::set<size_t>& bleibende, std::set<int>& beruehrte);

  void stellenFinden();
  int stelle(const Textstueck& quelle) const;
  struct Platz {
    size_t wort = 0;
    const Satzwort* luecke =
        nullptr;       // the word that has the gap to the left of this one before it; none: there is none
    double weite = 0;  // of that gap
  };
  std::vector<Platz> sichtfolge(const Zeile& zeile) const;
  bool hinterArabischen(size_t wort) const;
  void wieVorher(std::vector<Platz>& folge) const;
  std::optional<double> alteLuecke(const Satzwort& links, const Satzwort& rechts) const;
  void schreiben(const Zeile& zeile, size_t nummer);
  void listenpunktDazu(const Zeile& zeile, size_t nummer);
  void glyphenSchreiben(const std::vector<Absatzglyphe>& glyphen, double y);
  void balkenSchreiben(const Absatzglyphe& balken, double y);
  void laufSchreiben(const std::vector<Absatzglyphe>& glyphen, double y);
  void wortSchreiben(const Satzwort& wort, std::string_view text, double x, double y);
  void linien(const Textstueck& quelle, double von, double bis, double y);
  void verschieben(const Absatzzeile& zeile, double hoch);
  void neuDazu(Objekte objekte, const Textstueck& quelle);
  void neuesEinfuegen();
  bool eigeneFarbeFuer(const Absatzglyphe& g) const;
  std::string eigeneFarbe(const Malobjekt& o);

  Werkzeug _w;
  const std::vector<Absatzzeile>& _alte;
  const Zeilenkarte& _karte;
  const std::u32string& _alt;
  const TextAenderung& _a;
  Zeilensystem _system;
  Absatzglyphen _glyphen{};
  bool _linkslaeufig = false;
  bool _liestVonRechts = false;  // the new text does, in which a Hebrew one may have become a German one
  bool _nurWortlaut = true, _grundlinienBleiben = true;
  double _faktor = 1, _abstand = 0, _leer = 0, _links = 0, _rand = 0;
  double _tiefer = 0;                  // than the old lines the new ones begin
  std::optional<double> _gedraengt{};  // the pitch of lines that have no room for their own
  bool _passt = true;
  double _engste = 1e9;  // gap between words of the old lines
  PdfRechteck _box{};    // of the old lines

  size_t _ab = 0;
  std::vector<Satzwort> _woerter{};
  std::vector<Zeile> _zeilen{};
  size_t _danach = 0;                  // the old lines from here on keep their words
  std::optional<Platzmarke> _hoehe{};  // what the text tells when it ends higher or lower now
  std::vector<Neues> _neue{};
  int _ueber = -1;                           // a picture or background that would hide what is painted before it
  size_t _nummer = 0;                        // the line that is being written
  bool _geteilt = false;                     // the writer has made several texts of one
  int _neuerText = 0;                        // the number of the second
  double _neuesLinks = 1e9, _rechts = -1e9;  // how far the new lines reach
};

}  // namespace ostrel
