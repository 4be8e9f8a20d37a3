// Opens a new message in the user's mail program, with files attached. People send it there.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "grund/aufgabe.h"
#include "grund/bytes.h"

namespace ostrel {

enum class MailErgebnis { geoeffnet, abgebrochen };

struct MailAnhang {
  Bytes daten;
  std::string name;  // a proposal: it is made safe
};
// Throws ZustandFehler when there is no mail program, DateiFehler when the copies cannot be written.
Aufgabe<MailErgebnis> dateienPerMailSenden(std::vector<MailAnhang> dateien, std::string betreff);
Aufgabe<MailErgebnis> pdfsPerMailSenden(std::vector<MailAnhang> pdfs, std::string betreff);  // names end in ".pdf"

std::vector<std::string> anhangNamen(const std::vector<std::string>& namen);  // safe, and none of them twice

// The copies stay for the mail program, which may read them late. Those older than a day go when this is called.
Aufgabe<> alteMailKopienEntfernen();

// Replaced by tests: what opens the message.
inline std::function<Aufgabe<MailErgebnis>(std::vector<std::string> pfade, std::string betreff)> mailProgramm;

}  // namespace ostrel
