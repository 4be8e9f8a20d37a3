// What people copy is what they see. The viewer knows the letters of its pages, but not which of them lie on layers
// that are switched off or beside the visible part; whoever does, sets this. Without it all is copied.
#pragma once
#include <functional>
#include <memory>

#include "engine/seite.h"
#include "grund/aufgabe.h"

namespace ostrel {

using SichtbarerText = std::function<Aufgabe<std::shared_ptr<const PdfPageText>>(PdfPagePtr)>;
SichtbarerText& sichtbarerText();

// The part of a text that `gesehen`, a reading of the same page, has in the same place.
std::u16string nurGesehenes(const PdfPageTextRange& bereich, const PdfPageText& gesehen);

}  // namespace ostrel
