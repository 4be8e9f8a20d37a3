// What only the maker of a build can know: addresses of the own site, the key that signs updates, the legal texts'
// folder. All of it is empty unless the build sets it (see CMakeLists.txt); what is empty is neither asked nor shown.
#pragma once
#include <string>

namespace ostrel {

struct Hersteller {
  std::string updateAdresse;   // where the description of the newest version lies
  std::string downloadAnfang;  // own downloads begin with this
  std::string schluessel;      // public, P-256, uncompressed, 130 hexadecimal digits
  std::string rechtsnotiz;     // one line of copyright

  static Hersteller& instanz();  // tests put in their own
};

}  // namespace ostrel
