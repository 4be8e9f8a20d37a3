// Printers on the network, and what is asked of them: what they can do, and to print one document.
#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "data/netz/adresse.h"
#include "data/netz/http.h"

namespace ostrel {

// Shown to the user as it stands.
struct DruckFehler : ZustandFehler {
  using ZustandFehler::ZustandFehler;
};

struct DruckerBeschaeftigt : DruckFehler {
  using DruckFehler::DruckFehler;
};

struct NetzDrucker {
  std::string name;
  NetzAdresse uri;  // "ipp" or "ipps"
  std::optional<std::string> modell{};
  std::vector<std::string> formate{};  // document types in lower case; none: not known
  std::optional<bool> farbig{};

  static NetzDrucker ausAdresse(std::string_view eingabe);  // throws FormatFehler
  NetzAdresse http() const;
  bool nimmt(std::string_view format) const;
  bool druckbar() const { return formate.empty() || nimmt("application/pdf") || nimmt("image/jpeg"); }
  // The same printer: a print server has several at one host, and each may answer at ipp and at ipps.
  bool operator==(const NetzDrucker& anderer) const;
};

class IppKlient {
 public:
  explicit IppKlient(HttpKlient http = HttpKlient({.geraet = true, .verbindungMs = 5000})) : _http(std::move(http)) {}
  void schliessen() const { _http.schliessen(); }  // also ends what is under way

  // Returns when the printer has accepted the job. Throws DruckFehler, and what requests throw.
  Aufgabe<> drucken(NetzDrucker drucker, Bytes dokument, std::string format, bool grau, int kopien, std::string name);
  // The printer with what it says of itself.
  Aufgabe<NetzDrucker> eigenschaften(NetzDrucker drucker, int ms = 8000);

  static inline int pauseMs = 2000;  // until a busy printer is asked again

 private:
  HttpKlient _http;
  int _nummer = 0;
};

}  // namespace ostrel
