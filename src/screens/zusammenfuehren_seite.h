// The page on which files are put in order, removed and added before they become one PDF.
#pragma once
#include <optional>
#include <vector>

#include "app/datei_dialoge.h"

namespace ostrel {

// The files in their final order; nothing when the user left the page.
Aufgabe<std::optional<std::vector<DateiInhalt>>> zusammenfuehrenZeigen(std::vector<DateiInhalt> dateien);

}  // namespace ostrel
