// What can be asked of a page's content: the values that the passes over page content take and answer.
// Positions and sizes are points from the lower left corner of the page's visible box, before its rotation.
#pragma once
#include <array>
#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "data/modell/anmerkungen/anmerkung_stile.h"
#include "grund/bytes.h"
#include "grund/geometrie.h"

namespace ostrel {

struct SeitenObjekt {
  int index = 0;  // among the page's objects, bottom first
  PdfRechteck rahmen{};
  int typ = 0;  // 1 text, 2 path, 3 picture, 4 shading, 5 form
};

struct ObjektStil {
  std::optional<uint32_t> linie{}, flaeche{};  // ARGB
  std::optional<double> breite{};
  std::optional<Mischmodus> mischen{};
  std::optional<int> stapel{};  // 0 to the back, 1 one back, 2 one forward, 3 to the front
};
struct ObjektAenderung {
  int index = 0;
  bool loeschen = false;
  std::optional<std::array<double, 6>> matrix{};  // in place of the next three
  double faktor = 1;                              // scales about `anker`
  PdfPunkt anker{};
  double dx = 0, dy = 0;
  std::optional<ObjektStil> stil{};
};

// The page's new size and where its content goes: scaled, then moved.
struct SeitenGroesse {
  double breite = 0, hoehe = 0, faktor = 1, dx = 0, dy = 0;
};

struct SchwaerzStil {
  uint32_t farbe = 0xFF000000;
  std::map<int, std::vector<PdfRechteck>> felder{};  // by page index: fields that stay, though an area grazes them
  std::map<int, int> drehung{};  // by page index: quarter turns with which people see it; the text stands upright then
  std::string text{};
  // The areas are what the other parts of a split page show, and begin SCHNITTRAND beyond the cut: what has ink on
  // both sides stays on both.
  bool teilung = false;
  double einzug = 0;  // points at the edges that the cover leaves out: a picture lies over it and would show them
};
constexpr double SCHNITTRAND = 1;

// A picture that becomes a page's content.
struct Seitenbild {
  int breite = 0, hoehe = 0;  // pixels
  Bytes jpeg{};
  std::optional<PdfRechteck> ort{};  // none: it fills the visible box
  bool zweifarbig = false;           // a bit for each pixel in place of a JPEG file
};
using Seitenbilder = std::map<int, Seitenbild>;  // by page index

struct Ueberlagerung {
  Bytes pdf{};
  std::map<int, int> seiten{};  // page index to the other PDF's page index
  bool einpassen = false;
  bool vorne = true;
  bool aufrecht = true;  // as one sees the page; false: as the page lies in the file
};

// Maps every colour by its grey value onto the line from text to background colour.
struct Einfaerbung {
  uint32_t text = 0;
  uint32_t hintergrund = 0xFFFFFF;
  bool bilder = false;

  uint32_t farbeFuer(int rot, int gruen, int blau) const;  // RGB
};
int grauwert(int rot, int gruen, int blau);

struct BilderErgebnis {
  int bilder = 0, uebersprungen = 0;
};

struct BildOptimierung {
  int dpi = 150;
  bool farbe = true;
  int qualitaet = 80;
};
struct OptimierErgebnis {
  int bilder = 0;
  int64_t gespart = 0;  // bytes
};

struct SchriftEintrag {
  std::string name{};
  bool eingebettet = false;
  int anzahl = 0;
  std::vector<int> seiten{};  // from 1
};
struct SchriftErgebnis {
  int ersetzt = 0, uebersprungen = 0;
  bool ohneSchrift = false;  // some, because this computer lacks their font
};

enum class FlachUmgang { abflachen, belassen, entfernen };
struct FlachOptionen {
  std::optional<std::set<int>> seiten{};  // none: all
  FlachUmgang nichtDruckbare = FlachUmgang::entfernen;
  FlachUmgang formularfelder = FlachUmgang::abflachen;
  bool mitSchutz = true;  // with the document's passwords
  bool zumLesen = false;  // only this program gets it: pages may tell how they were read before they were changed
  // A page that cannot be flattened stays as it is, and this learns of it; without it, the whole fails.
  std::function<void(int)> nichtFlach{};
  std::function<void(std::string)> hinweis{};  // sentences for the user: which comments are missing or still loose
};

}  // namespace ostrel
