// Text for fields in which each letter has a cell of its own.
#pragma once
#include <string>

namespace ostrel {

// People group what they write: "DE89 3704 …", "1.2.1980". What does not fit into so many cells goes without the blanks
// or, as a day, without its points ("01021980"), also where it would just fit with them. It may still be too long.
std::string fuerZellen(std::string text, size_t zellen);

}  // namespace ostrel
