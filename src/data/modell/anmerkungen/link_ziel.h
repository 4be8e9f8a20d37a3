// What a user types as the target of a link: a web address, an e-mail address or a page number. And the text of any
// annotation as it is typed, which is a target for links and a file's name for attachments.
#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "data/modell/anmerkungen/anmerkung.h"

namespace ostrel {

// "seite:12", "mailto:…", "https://…". Nothing for an empty text, and for schemes that are never opened.
std::optional<std::string> linkZielAus(std::string_view eingabe);

std::string ohneUmbrueche(std::string_view text);  // an address that was printed over two lines

// What the comment windows show. The text of a measurement would replace its value: a comment stands beside it.
std::string kommentarZumTippen(const Anmerkung& a);
bool kommentarNebenWert(const Anmerkung& a);
std::string textZumTippen(const Anmerkung& a);  // "12" for a link to page 12
// Nothing where the typed text will not do: no target that can be opened, no name.
std::optional<std::string> textAusEingabe(const Anmerkung& a, std::string_view eingabe);

}  // namespace ostrel
