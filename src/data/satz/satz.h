// Lays out new PDF pages: flowing text in every script, headings, tables, pictures, links, headers and footers with
// page numbers. What does not fit on a page goes on on the next one, paragraphs and table rows too. Fonts are embedded.
// A document is a plain value, and `pdf` is pure work for a background task:
//
//   satz::Dokument d{.titel = "Bericht"};
//   d.inhalt.push_back(satz::Absatz{.teile = {{.text = "Bericht"}}, .groesse = 18, .fett = true, .tiefe = 1});
//   d.inhalt.push_back(satz::Absatz{.teile = {{.text = "Fett", .fett = true}, {.text = " und nicht fett."}}});
//   d.fuss = [](int seite, int seiten) -> std::vector<satz::Block> { … };
//   Bytes datei = co_await imHintergrund([d] { return satz::pdf(d); });
//
// All lengths are points (1/72 inch).
#pragma once
#include <cairo.h>

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "grund/bytes.h"
#include "grund/papier.h"

namespace ostrel::satz {

struct Block;
class Stift;

enum class Buendig { links, mitte, rechts, block };

struct Bild {
  Bytes datei;                   // PNG, JPEG and what else the system reads; JPEG goes into the file as it is
  double breite = 0, hoehe = 0;  // fitted into them; 0: as large as its pixels at 96 dpi, at most the line
};

// Text of one look inside a paragraph, or a picture that stands in the line.
struct Lauf {
  std::string text{};
  std::optional<Bild> bild{};
  double groesse = 0;     // 0: as the paragraph
  std::string schrift{};  // family name; empty: as the document
  bool fett = false, kursiv = false, unterstrichen = false, durchgestrichen = false;
  uint32_t farbe = 0xFF000000;  // ARGB
  std::string ziel{};           // a web address, or "#name" for the paragraph with this `anker`
};

struct Absatz {
  std::vector<Lauf> teile{};
  double groesse = 11;
  bool fett = false;  // all of it
  Buendig buendig = Buendig::links;
  double vor = 0, nach = 0;  // space above and below
  double links = 0, rechts = 0, ersteZeile = 0;
  int hoechstens = 0;   // lines, the last of them ends in "…"; 0: all
  int tiefe = 0;        // 1, 2 …: a heading. It stands in the bookmarks and stays with what follows it.
  std::string anker{};  // links lead here
};

struct Abstand {
  double hoehe = 0;  // swallowed where a page ends and the next begins
};

// The paper and its margins.
struct Blatt {
  double breite = A4.breite * PUNKTE_JE_MM, hoehe = A4.hoehe * PUNKTE_JE_MM;
  double links = 56.7, oben = 56.7, rechts = 56.7, unten = 56.7;
};

// The next block begins a new page, from here on of this format when one is given. Only outside of tables.
struct Umbruch {
  std::optional<Blatt> blatt{};
};

// Anything else: `malen` draws into this area, whose top left corner is (0, 0) with y growing downwards.
struct Zeichnung {
  double breite = 0, hoehe = 0;
  std::function<void(Stift&)> malen;
};

struct Spalte {
  double breite = 0;  // 0: its share of what the others leave
  double anteil = 1;
};

using Zelle = std::vector<Block>;

// Also for blocks side by side: without lines and margins.
struct Tabelle {
  std::vector<Spalte> spalten{};
  std::vector<std::vector<Zelle>> zeilen{};  // short ones are filled up with empty cells
  int kopfzeilen = 0;                        // so many rows stand again at the top of every page
  double linie = 0;                          // width of the lines around the cells
  double rand = 0;                           // between the lines and the content
};

struct Block : std::variant<Absatz, Abstand, Umbruch, Zeichnung, Tabelle> {
  using variant::variant;
};

struct Dokument {
  std::string titel{}, thema{};
  std::optional<std::string> stichwoerter{};
  Blatt blatt{};
  std::string schrift = "DejaVu Sans";  // families, separated by commas; others help out for letters they lack
  std::vector<Block> inhalt{};
  // Repeated on every page inside its margins; they take their height from the content.
  std::function<std::vector<Block>(int seite, int seiten)> kopf{}, fuss{};
};

// Throws FormatFehler when a picture cannot be read. Without content: one empty page.
Bytes pdf(const Dokument& dokument);

// How high these blocks become at this width, for layouts that have to know it.
double hoehe(const std::vector<Block>& bloecke, double breite, const std::string& schrift = Dokument().schrift);

// Width and height in pixels as it is shown (cameras note that they were held sideways). Nothing when it is no picture
// that can be read, or has more than 200 million pixels.
std::optional<std::pair<int, int>> bildmasse(const Bytes& datei);
// Its pixels are there, too. Drawing one without them fails.
bool bildLesbar(const Bytes& datei);

// What drawings are made with.
class Stift {
 public:
  cairo_t* const cr;

  void text(const Absatz& absatz, double x, double y, double breite);
  double texthoehe(const Absatz& absatz, double breite);
  void bild(const Bytes& datei, double x, double y, double breite, double hoehe);  // stretched

  Stift(cairo_t* cr, class Setzer& setzer) : cr(cr), _setzer(setzer) {}

 private:
  Setzer& _setzer;
};

}  // namespace ostrel::satz
