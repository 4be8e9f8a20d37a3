// What people copy is what they see. The viewer knows the letters of its pages, but not which of them lie on layers
// that are switched off or beside the visible part; whoever does, sets this. Without it all is copied.
#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "engine/seite.h"
#include "grund/aufgabe.h"

namespace ostrel {

using SichtbarerText = std::function<Aufgabe<std::shared_ptr<const PdfPageText>>(PdfPagePtr)>;
SichtbarerText& sichtbarerText();

// Which letters of a text `gesehen` lacks, another reading of the same page; with them the ends of lines that have no
// others.
std::vector<bool> verborgen(const PdfPageText& alles, const PdfPageText& gesehen);

}  // namespace ostrel
