// Parts that the simple controls share.
#pragma once
#include <initializer_list>
#include <string_view>

#include "oberflaeche/bausteine.h"
#include "oberflaeche/element.h"

typedef struct _PangoLayout PangoLayout;

namespace ostrel {

// The `stand` of a `Malen` that depends on these numbers and on the theme.
size_t malStand(std::initializer_list<long> werte);

// One stop for the Tab key around several parts, with keys of its own: segments, tabs, radio buttons.
struct TastenfeldArt {
  std::function<bool(const Taste&)> taste;
};
Knoten Tastenfeld(Knoten inhalt, std::function<bool(const Taste&)> taste);

// The key of a choice's row, segment or tab.
std::string schluesselVon(const Wahl& w);

// A field with its label above, and help or (in its place) error text below.
Knoten Beschriftet(Knoten feld, const std::string& beschriftung, const std::string& hilfe, const std::string& fehler);

void langeWoerterTeilen(PangoLayout* l);  // else a word without end takes the square of its length

// Whether a text is Arabic or Hebrew: its first letter decides.
bool liestVonRechts(std::string_view text);

}  // namespace ostrel
