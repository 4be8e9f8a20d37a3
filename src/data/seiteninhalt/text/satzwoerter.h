// Divides a changed text into words and finds the glyphs for them: the old ones where the text kept them.
#pragma once
#include <cmath>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "data/seiteninhalt/schriften/codetafel.h"
#include "data/seiteninhalt/schriften/schriftwahl.h"
#include "data/seiteninhalt/text/absatzglyphen.h"
#include "data/seiteninhalt/text/textunterschied.h"

namespace ostrel {

// A word or a part of one; a line may begin with each.
struct Satzwort {
  std::u32string text{};
  std::vector<Absatzglyphe> glyphen{};           // x from the left edge of the word
  std::shared_ptr<const Setzschrift> schrift{};  // sets the text, instead of glyphs
  double grad = 0;                               // … in this size
  const Textstueck* quelle = nullptr;            // whose look it has
  double breite = 0;
  double kaesten = 0;                    // … of which this much are boxes behind its letters
  double luecke = 0;                     // before it, unless it begins a line
  int leerraum = 0;                      // how many blanks that is
  const Absatzglyphe* fest = nullptr;    // … or the protected one
  bool haftet = false;                   // no line begins with it
  int umbrueche = 0;                     // line breaks of the text before it
  bool alt = false;                      // nothing changed in it …
  bool folgt = false;                    // … nor between it and the word before
  bool letztes = false;                  // the old text ended with it
  std::optional<PdfPunkt> altesLinks{};  // where its left edge stood; y counts the old lines
  int altzeile = -1;                     // the old line that begins with it
  bool geteilt = false;                  // goes on in the next one: a line that ends here shows a hyphen
  std::vector<int> alte{};               // the old characters that it shows or replaces
  std::vector<Absatzglyphe> strich{};    // that hyphen, x from the left edge of the word; none for set words
  double strichbreite = 0;
  bool gespiegelt = false;  // signs without letters in text from the right

  std::string gemalt() const;  // what a font has to set, as it stands from left to right when it is `gespiegelt`
};

class Satzwoerter {
 public:
  struct Rahmen {
    const Inhaltsseite& seite;
    Codetafeln& tafeln;
    Schriftwahl& schriften;
    const Absatzglyphen& glyphen;
    const Zeilenkarte& karte;
    const std::u32string& alt;  // the running text as it was
    const TextAenderung& aenderung;
    const Textstueck& erstes;  // whose look has what has no other example
    double faktor = 1;         // of sizes
    double leer = 0;           // the usual gap between words
    double spalte = HUGE_VAL;  // no line holds more: web addresses that are wider go on in the next one
    bool gedehnt = false;      // the old lines were justified: their gaps say nothing
    bool vonRechts = false;    // the text as a whole is read from there
    bool verzeichnis = false;  // an entry of a table of contents: its dots are a word of their own
    double platz = 1e9;        // of a whole line: new words that are longer are divided
  };
  explicit Satzwoerter(const Rahmen& rahmen);

  // The words from this character of the new text on. Nothing when no font can show one of them.
  std::optional<std::vector<Satzwort>> bilden(size_t ab);

 private:
  struct Teil {
    size_t von = 0, bis = 0;
    int leerraum = 0, umbrueche = 0;
    const Absatzglyphe* fest = nullptr;
    bool haftet = false;
    bool geteilt = false;
    int strichzeile = -1;  // with the hyphen of this old line
  };

  int alteZeile(size_t i) const;
  void adressenTeilen();
  bool umbruchVor(size_t i, Teil& davor) const;
  bool eigenesZeichen(size_t i) const;
  bool andereRichtung(size_t i) const;
  std::pair<size_t, size_t> punkteSuchen() const;
  void ohneScheinleere(size_t i, Teil& hier) const;
  std::vector<Teil> teile(size_t ab) const;
  void silben(const Teil& t, std::vector<Teil>& ziel) const;
  bool zuLang(const Satzwort& w, const Teil& t) const;
  void ganzeGlyphen();
  void aussehenTrennen();
  void festeLeereFinden();

  const Absatzglyphe* alteGlyphe(int zeichen) const;
  const Textstueck& vorbild(const Teil& t) const;
  const Absatzglyphe* nachbar(const Teil& t, size_t i) const;
  bool mitAltemAkzent(std::vector<Absatzglyphe>& ziel, char32_t c, const Textstueck& quelle, double y, double& ende);
  bool formenBleiben(const Teil& t) const;
  bool waechst(const Absatzglyphe& g, size_t neu, int alt) const;
  bool glyphenwort(Satzwort& w, const Teil& t);
  Absatzglyphe neueGlyphe(const Textstueck& quelle, const std::string& code, double x, double y) const;
  void neueSchatten(std::vector<Absatzglyphe>& ziel, const Absatzglyphe& neu, char32_t c) const;
  bool neueGlyphen(std::vector<Absatzglyphe>& ziel, std::u32string_view text, const Textstueck& quelle, double y,
                   double& ende);
  bool gesetzt(Satzwort& w);
  void strich(Satzwort& w, const Teil& t);
  bool mitStrichGesetzt(Satzwort& w);
  std::pair<double, double> ausdehnung(size_t von, size_t bis, int zeile) const;
  bool istEinheit(const Teil& t) const;
  std::optional<double> ersetzteLuecke(const Teil& t) const;
  void einordnen(Satzwort& w, const Teil& t);
  double zeilenluecke(int zeile);
  void zeichenBehalten(const std::vector<Teil>& teile, size_t ab, std::vector<Satzwort>& woerter) const;
  double tausendstel(const Textstueck& s) const;
  double sperrung(const Textstueck& s);

  const Rahmen& _r;
  std::u32string _neu;
  std::vector<Textherkunft> _her;
  std::vector<bool> _nachLinks{};               // each new character, where there are both directions
  std::set<size_t> _bruchstellen{};             // in words that no line holds
  bool _vonRechts = false;                      // neighbours in the text need not be neighbours on the page
  std::map<int, const Absatzglyphe*> _feste{};  // protected blanks, by the old character
  std::pair<size_t, size_t> _punkte{};          // of a table of contents, in the new text
  std::map<int, double> _sperrung{};            // between letters, by object
  std::map<int, double> _luecken{};             // between words, by old line
  std::set<int> _traeger{};                     // glyphs that stayed and took their signs along
};

}  // namespace ostrel
