// Chooses the font for changed text and sets text in it: the old font while it has all characters, else the same
// family of the system, else whatever the system can show them with. For jobs of the engine's worker.
#pragma once
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "data/modell/text/text_aenderung.h"
#include "data/pdfium/schrift.h"
#include "data/seiteninhalt/schriften/schrift_stil.h"

namespace ostrel {

bool hatZeichen(FPDF_FONT schrift, std::string_view text);  // blanks do not count
// Whether brackets in this text would look as they should: some programs call "(" what opens to the left, because text
// from the right had it first.
bool maltKlammern(FPDF_FONT schrift, std::u32string_view text);

// The characters that no installed font has, each once: files show nothing in their place.
std::string ohneSchrift(std::string_view text);

bool hatLeerzeichen(FPDF_FONT schrift);  // subset fonts can lack it

// Ends the names of fonts that the system lends.
constexpr std::string_view AUS_DEM_SYSTEM = " (System)";

// A font to set text in.
struct Setzschrift {
  std::string name{};                                                          // for messages
  bool alte = false;                                                           // the text's own font
  std::function<Schrift::Zeile(std::string_view text, double groesse)> zeile;  // as Schrift::zeile; blanks count
};

// The fonts of one run over a document. Objects made with them stay valid; drop it before the document closes.
class Schriftwahl {
 public:
  Schriftwahl(FPDF_DOCUMENT dokument, std::u32string zeichen);  // all characters that will be written
  ~Schriftwahl();

  // None when nothing at hand can show the text.
  std::optional<Setzschrift> fuerAenderung(FPDF_FONT alt, const TextAenderung& aenderung);
  std::optional<Setzschrift> ersatz(const SchriftStil& stil, std::string_view text);  // the closest that has all of it
  // What `schrift` stands for ("times", "arial" …, see zielSchriftName), without another font in its place.
  std::optional<Setzschrift> genau(const std::string& schrift, const SchriftStil& stil, std::string_view text);
  Setzschrift standard(const SchriftStil& stil);  // with the system's help where a standard font lacks characters

 private:
  std::optional<Setzschrift> system(const SchriftStil& stil, std::string_view text);
  std::optional<Setzschrift> ausDatei(const std::optional<std::string>& pfad, const SchriftStil& stil,
                                      std::string_view text);

  FPDF_DOCUMENT _dokument;
  std::u32string _zeichen;
  std::unique_ptr<Schrift> _standard;
  std::map<std::string, std::unique_ptr<Schrift>> _dateien{};
};

// Text with raised and lowered parts as one line.
Schrift::Zeile laufSetzen(const Setzschrift& schrift, std::string_view mitMarken, double groesse);
// Draws underline and strike-through over its whole width. `massstab` is how much the line will be enlarged.
void linienDazu(Schrift::Zeile& zeile, bool unterstrichen, bool durchgestrichen, double groesse, double massstab);

}  // namespace ostrel
