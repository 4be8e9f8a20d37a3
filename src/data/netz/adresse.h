// Addresses of devices, taken apart.
#pragma once
#include <string>

namespace ostrel {

struct NetzAdresse {
  std::string art;   // "http", "ipps" …; lower case
  std::string host;  // without the brackets of IPv6
  int port = -1;     // -1: none given
  std::string pfad;  // with its query, as the address has it

  // What people type: `art` is put in front when the text names none. Throws FormatFehler.
  static NetzAdresse lesen(std::string_view text, std::string_view art);
  std::string text() const;
  bool operator==(const NetzAdresse&) const = default;
};

}  // namespace ostrel
