// Two forms in one document must not share names: fields of one name show one value.
#pragma once
#include <map>
#include <set>
#include <string>
#include <vector>

#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

// The topmost fields: those that the form lists, and those that only hang on a page.
std::vector<int> oberfelder(const PdfObjekte& roh);

// Gives every topmost field whose name is taken a free one, also in the scripts that calculate with it. `vergeben`:
// full names.
void feldnamenFreimachen(PdfRoh& roh, const std::set<std::string>& vergeben);

// Other programs put filled-in forms into one file whose fields have the same names, or count those of another one.
// Where what people wrote there tells that these are different forms, each gets names and totals of its own.
void formulareTrennen(PdfRoh& roh);

// The scripts of the form go on with these fields under their new names. `namen`: those of all fields or of all that
// stand above them, as they were and as they are now.
void skripteUmbenennen(PdfRoh& roh, const std::map<std::string, std::string>& namen);

}  // namespace ostrel
