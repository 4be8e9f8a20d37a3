// A tool bar in a narrow window: one row that scrolls sideways, or, opened, all its rows.
#pragma once
#include "oberflaeche/knoten.h"

namespace ostrel {
Knoten EinklappbareLeiste(Knoten leiste, bool offen, Rueckruf<> umschalten);
}
