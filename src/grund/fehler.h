// The kinds of failure that users are told apart: what the system refused, what a file holds wrongly, and what cannot
// be done now. Their texts are shown as they stand; `fehlerText` (data/plattform/protokoll.h) words everything else.
#pragma once
#include <optional>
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

// A save could neither end nor go back: the file at `pfad` is gone, and lies under two other names.
struct DateiVerwaist : DateiFehler {
  DateiVerwaist(const DateiFehler& f, std::string ziel, std::string alt, std::string neu)
      : DateiFehler(f.meldung, std::move(ziel), f.nummer), alt(std::move(alt)), neu(std::move(neu)) {}
  std::string alt, neu;
};

// Malformed input.
struct FormatFehler : std::runtime_error {
  using std::runtime_error::runtime_error;
};

// An operation that the present state does not allow.
struct ZustandFehler : std::runtime_error {
  using std::runtime_error::runtime_error;
};

// Nobody waits for this work any more: it ends without a word. No std::exception, so that nobody tells the user of it.
struct Abgebrochen {};

// PDFium cannot read or write a document; `errorCode` is its own, when it names one.
struct PdfException : std::runtime_error {
  explicit PdfException(const std::string& message, std::optional<unsigned long> errorCode = std::nullopt)
      : std::runtime_error(message), errorCode(errorCode) {}
  std::optional<unsigned long> errorCode;
};
// The document needs a password and none was given.
struct PdfPasswordException : PdfException {
  using PdfException::PdfException;
};

}  // namespace ostrel
