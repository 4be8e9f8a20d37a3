// Texts of unknown origin: files, web pages and old documents in the character set that they name or show.
#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace ostrel {

// UTF-8. A byte order mark wins over the named character set; without both, what is no UTF-8 is read as Windows-1252.
std::string textAusBytes(std::string_view bytes, std::string satz = {});
// That of old Windows programs in this language ("tr", "pl_PL.UTF-8"); empty where Western European letters are enough.
std::string alteCodeseite(std::string_view sprache);
// What a program shows that takes a letter of another character set for one of its own: "Ã¼", "þ" for "ş", "³" for "ł".
std::vector<std::string> westeuropaeischGelesen(std::string_view buchstabe);

}  // namespace ostrel
