// A list of records in a file that several windows share. Each change is made to the file as it is then.
#pragma once
#include <functional>
#include <string>

#include "grund/json_vor.h"

namespace ostrel {

// Both block: for background tasks. `name` is the file's name in the folder for data.
Json jsonListeLesen(const std::string& name);  // an array; empty without a file, and when it is damaged
// `aendern` answers false when there is nothing to write. A damaged file is kept under another name.
void jsonListeAendern(const std::string& name, const std::function<bool(Json& liste)>& aendern);
// Names and handwriting are nobody else's business: a new file is private.
void jsonPrivatSchreiben(const std::string& name, const Json& form);

}  // namespace ostrel
