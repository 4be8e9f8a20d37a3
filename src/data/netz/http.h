// HTTP requests with a time limit and a bound for the answer: devices on the local network, web pages, time stamps,
// updates. No status code is judged here: a 404 is an answer like any other.
#pragma once
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "grund/aufgabe.h"
#include "grund/bytes.h"
#include "grund/fehler.h"

namespace ostrel {

inline constexpr int64_t netzGrenze = 4 << 20;  // bytes of an ordinary answer

// Texts of these are shown to users as they stand.
struct NetzFehler : ZustandFehler {  // no connection: unknown name, refused, untrusted certificate, cut off
  using ZustandFehler::ZustandFehler;
};
struct NetzZeitAbgelaufen : ZustandFehler {
  using ZustandFehler::ZustandFehler;
};
struct NetzAntwortZuGross : ZustandFehler {
  explicit NetzAntwortZuGross(int64_t grenze);
  int64_t grenze;
};

// "localhost", names ending in ".local", and the addresses of private networks.
bool istLokaleAdresse(std::string_view host);

struct HttpOptionen {
  // For printers and scanners: no proxy, and a certificate that does not verify is accepted from local addresses.
  bool geraet = false;
  int verbindungMs = 0;      // limit for the connection alone; 0: only that of the request
  bool weiterWohin = false;  // redirects may lead to other hosts (web pages); otherwise the redirect is the answer
  std::string name;          // the User-Agent header; none when empty
};

// Copies share their connections. `schliessen` ends all that is under way: those requests, and new ones, fail with
// NetzFehler.
class HttpKlient {
 public:
  explicit HttpKlient(HttpOptionen optionen = {});
  void schliessen() const;

  struct Kern;
  const std::shared_ptr<Kern>& kern() const { return _kern; }

 private:
  std::shared_ptr<Kern> _kern;
};

using HttpKopf = std::map<std::string, std::string>;

struct HttpAntwort {
  int status = 0;
  std::string grund;
  HttpKopf kopf;  // names in lower case
  Bytes koerper;
  std::string adresse;  // where it came from, after redirects

  std::string feld(const std::string& name) const;  // a header by its lower-case name; empty when absent
  std::string text() const;                         // in UTF-8, by the character set that the answer names
};

struct HttpAnfrage {
  std::string verfahren = "GET";
  std::string adresse;  // a bad one is a FormatFehler
  HttpKopf kopf;
  Bytes koerper;
  int64_t grenze = netzGrenze;
  int ms = 10000;              // for the whole exchange
  bool jeFortschritt = false;  // `ms` begins anew whenever something moves: for what may be long, such as documents
};

Aufgabe<HttpAntwort> begrenztAnfragen(HttpKlient klient, HttpAnfrage anfrage);

inline Aufgabe<HttpAntwort> begrenztHolen(HttpKlient klient, std::string adresse, int64_t grenze, int ms) {
  return begrenztAnfragen(std::move(klient), {.adresse = std::move(adresse), .grenze = grenze, .ms = ms});
}
// For a text, name its character set in `kopf`: {"Content-Type", "text/xml; charset=utf-8"}.
inline Aufgabe<HttpAntwort> begrenztSenden(HttpKlient klient, std::string adresse, Bytes koerper, HttpKopf kopf,
                                           int ms) {
  return begrenztAnfragen(std::move(klient), {.verfahren = "POST",
                                              .adresse = std::move(adresse),
                                              .kopf = std::move(kopf),
                                              .koerper = std::move(koerper),
                                              .ms = ms});
}

}  // namespace ostrel
