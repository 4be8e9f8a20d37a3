// Web and e-mail addresses in the text of pages, and links over them.
#pragma once
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "data/modell/anmerkungen/anmerkung.h"
#include "engine/seite.h"
#include "grund/aufgabe.h"
#include "grund/muster.h"

namespace ostrel {

struct Webadresse : TextStelle {
  std::string ziel;
};
std::vector<Webadresse> webadressenFinden(std::u16string_view text);

// New links by page index, one for each line of an address. Addresses that a link covers already are left out: those in
// the file, and `vorhandene`, the outlines of the application's own.
Aufgabe<std::map<int, std::vector<AnmerkungPtr>>> webadressenVerlinken(
    std::vector<PdfPagePtr> seiten, std::map<int, std::vector<PdfRechteck>> vorhandene);

}  // namespace ostrel
