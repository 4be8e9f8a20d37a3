// Writing where text stands: a field that sets its lines exactly where they lie on a page. Lines that the user has not
// touched keep their place and their width; the others are broken anew between them. Right-to-left text, input methods
// and undo work as in every field.
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "oberflaeche/bausteine.h"

namespace ostrel {

// A line as it stands: bytes of the text, and pixels in the field. `weite` leads from the start of its first glyph to
// the start of its last.
struct SchreibZeile {
  size_t von = 0, bis = 0;
  double links = 0, grundlinie = 0, weite = 0;
  bool strich = false;  // ends in a hyphen that the text lacks
  bool operator==(const SchreibZeile&) const = default;
};

struct SchreibLauf {  // a raised or lowered part, bytes
  size_t von = 0, bis = 0;
  bool hoch = true;
  bool operator==(const SchreibLauf&) const = default;
};

// What others may ask of the field while it is shown.
struct SchreibGriff {
  std::function<std::vector<SchreibZeile>()> zeilen;  // as they are set now
};

struct SchreibfeldArt {
  TextSteuerung steuerung = nullptr;
  std::optional<FokusGriff> fokus;
  std::shared_ptr<SchreibGriff> griff;
  std::string schrift = "Sans 12px";  // Pango description with an absolute size
  std::string schriftVorher;          // that of `zeilen`, when another one was chosen since
  uint32_t farbe = 0xff000000;        // ARGB
  bool unterstrichen = false, durchgestrichen = false;

  std::string vorlage;               // the text that these lines show
  std::vector<SchreibZeile> zeilen;  // at least one: the first says where the text begins
  bool zeilenBleiben = true;         // false: the look has changed, all are set anew
  bool gleichmaessig = false;        // lines are as wide as they are by their letters, not by their blanks
  double links = 0, rechts = 0;      // room of broken lines; without `rechts` lines end where the user ends them
  double abstand = 0;                // from line to line
  double ausrichtung = 0;            // 0 left, 0.5 centre, 1 right
  bool block = false;                // justified
  bool vonRechts = false;            // the text as a whole reads from the right …
  bool beginntRechts = false;        // … and its lines begin at the right edge
  bool jedeFuerSich = false;         // each paragraph reads the way its own letters do
  double unten = 0;                  // room below the last baseline
  bool fussFrei = false;             // presses there go to what lies below the field
  double breite = 0, hoehe = 0;      // at least
  std::string platzhalter;           // shown while there is no text
  std::vector<SchreibLauf> laeufe;

  bool nurLesen = false;
  std::function<std::vector<MenueZeile>()> menue;  // further rows of its context menu
  Rueckruf<std::string> beiMenue;
  Rueckruf<std::string> beiAenderung;
  std::function<bool(const Taste&)> tasten;  // before the field sees them
  Rueckruf<> beiKlick;                       // released inside
  Rueckruf<Rechteck> beiCursor;              // it has moved here, pixels in the window
};
Knoten Schreibfeld(SchreibfeldArt art);

}  // namespace ostrel
