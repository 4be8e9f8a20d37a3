// The kinds of failure that users are told apart: what the system refused, what a file holds wrongly, and what cannot
// be done now. Their texts are shown as they stand; `fehlerText` (data/plattform/protokoll.h) words everything else.
#pragma once
#include <stdexcept>
#include <string>
#include <utility>

namespace ostrel {

// The system refused a file operation; `nummer` is its errno, 0 when there is none.
struct DateiFehler : std::runtime_error {
  DateiFehler(const std::string& meldung, std::string pfad, int nummer = 0);
  std::string meldung, pfad;
  int nummer;
};

// Malformed input.
struct FormatFehler : std::runtime_error {
  using std::runtime_error::runtime_error;
};

// An operation that the present state does not allow.
struct ZustandFehler : std::runtime_error {
  using std::runtime_error::runtime_error;
};

}  // namespace ostrel
