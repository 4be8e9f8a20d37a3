// Addresses out of documents: only web and mail addresses open, and only after a question.
#pragma once
#include <string>
#include <string_view>

#include "grund/aufgabe.h"

namespace ostrel {

bool webAdresseErlaubt(std::string_view uri);            // http, https
bool adresseErlaubt(std::string_view uri);               // these and mailto
std::string mailOhneAnhang(const std::string& adresse);  // a mail address never names files to attach

// Asks, opens, and tells the user when it is never opened or could not be. Without `titel`: "Link öffnen?".
Aufgabe<> linkOeffnen(std::string uri, std::string titel = {});
// The program's own addresses: opens without a question, and tells the user when that fails.
Aufgabe<> adresseZeigen(std::string uri);

}  // namespace ostrel
