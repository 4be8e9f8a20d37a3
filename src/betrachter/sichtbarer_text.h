// What people copy is what they see. The viewer knows the letters of its pages, but not which of them lie on layers
// that are switched off or beside the visible part; whoever does, sets this. Without it all is copied.
#pragma once
#include <functional>
#include <memory>
#include <string_view>
#include <vector>

#include "engine/seite.h"
#include "grund/aufgabe.h"

namespace ostrel {

using SichtbarerText = std::function<Aufgabe<std::shared_ptr<const PdfPageText>>(PdfPagePtr)>;
SichtbarerText& sichtbarerText();

// Whether something that lies on the page hides a letter there.
using Buchstabendecke = std::function<bool(const PdfRechteck& buchstabe)>;

// Which letters of a text `gesehen` lacks, another reading of the same page; with them the ends of lines that have no
// others.
std::vector<bool> verborgen(const PdfPageText& alles, const PdfPageText& gesehen);
// Lines of which no letter is left go with their blanks and ends.
void ganzeZeilen(std::u16string_view text, std::vector<bool>& ohne);

}  // namespace ostrel
