// Messages of the Internet Printing Protocol. A damaged answer keeps what stood before the damage.
#pragma once
#include <cups/ipp.h>

#include <map>
#include <string>
#include <variant>
#include <vector>

#include "grund/bytes.h"

namespace ostrel {

using IppWert = std::variant<int, bool, std::string>;

struct IppAttribut {
  std::string name;
  ipp_tag_t typ;
  std::vector<IppWert> werte;
};

// The document of a print job follows behind the message.
std::string ippAnfrage(int nummer, ipp_op_t vorgang, const std::vector<IppAttribut>& attribute,
                       const std::vector<IppAttribut>& auftragsAttribute = {});

struct IppAntwort {
  int status = 0;
  std::map<std::string, std::vector<IppWert>> attribute;  // of all groups; the first of a name counts
};
IppAntwort ippAntwortLesen(const Bytes& antwort);  // throws FormatFehler when there is not even a header

}  // namespace ostrel
