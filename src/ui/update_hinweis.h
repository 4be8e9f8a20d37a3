// What users see of the update check: a section for the settings, and a card for the start page that comes when there
// is a newer version. Downloads open in the web browser; the program never installs anything by itself.
#pragma once
#include "oberflaeche/bausteine.h"

namespace ostrel {

Knoten UpdateBereich();
Knoten UpdateHinweis();  // asks once in each run

}  // namespace ostrel
