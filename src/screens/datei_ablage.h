// Lets a page take PDF files that are dragged in from a file manager.
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "oberflaeche/knoten.h"

namespace ostrel {

// `bei` gets those that can be opened, in their order; the others are told to the user.
Knoten DateiAblage(Knoten inhalt, Rueckruf<std::vector<std::string>> bei);
Knoten DateiAblage(Knoten inhalt, std::weak_ptr<Zustand> seite);  // opens them all

}  // namespace ostrel
