/*
 * Finds scanners on the network in two ways, by the services that devices announce and by asking a
 * host directly, and brings both to one form, a NetzScanner with its base address. The search
 * hands both ways to `geraeteSuchen` and lets each host through once. The lookup of driver pages
 * stands apart and needs no network.
 */
#include "data/scan/scanner_suche.h"

#include <array>

#include "data/netz/nachbarn.h"
#include "grund/text.h"

namespace ostrel {
namespace {

// The first maker whose word begins somewhere in the name counts.
constexpr std::array<std::pair<std::string_view, const char*>, 15> treiberSeiten{{
    {"brother", "https://www.brother.de/support"},
    {"kyocera", "https://www.kyoceradocumentsolutions.de"},
    {"hp", "https://support.hp.com/de-de/drivers"},
    {"hewlett", "https://support.hp.com/de-de/drivers"},
    {"canon", "https://www.canon.de/support"},
    {"epson", "https://www.epson.de/support"},
    {"ricoh", "https://www.ricoh.de"},
    {"xerox", "https://www.support.xerox.com/de-de"},
    {"lexmark", "https://support.lexmark.com/de_de"},
    {"samsung", "https://support.hp.com/de-de/drivers"},
    {"konica", "https://www.konicaminolta.de"},
    {"oki", "https://www.oki.com/de"},
    {"fujitsu", "https://www.fujitsu.com/de"},
    {"panasonic", "https://www.panasonic.com/de"},
    {"dell", "https://www.dell.com/support/home/de-de"},
}};

}  // namespace

// The word must start the name or follow something other than a letter: in "graphp 7" the "hp"
// follows a "p", so the search goes on behind it. The check for a to z relies on the name being in
// lower case. The order of the table decides, not the place in the name.
std::string herstellerTreiberSeite(std::string_view modell) {
  const std::string name = klein(modell);
  for (const auto& [wort, seite] : treiberSeiten)
    for (size_t ort = name.find(wort); ort != std::string::npos; ort = name.find(wort, ort + 1))
      if (ort == 0 || name[ort - 1] < 'a' || name[ort - 1] > 'z') return seite;
  return "";
}

std::optional<NetzScanner> scannerAusDienst(const Dienst& d) {
  // Devices write this path with and without slashes. It has to end with one, because names such
  // as "ScannerCapabilities" are appended directly.
  std::string pfad = d.eintrag("rs", "eSCL");
  if (!pfad.starts_with('/')) pfad = "/" + pfad;
  if (!pfad.ends_with('/')) pfad += '/';
  return NetzScanner{
      .anzeigeName = d.eintrag("ty", d.name),
      .basis = {.art = d.art.starts_with("_uscans") ? "https" : "http", .host = d.host, .port = d.port, .pfad = pfad}};
}

// Strings are taken by value, since a coroutine can outlive the arguments of its caller. Without
// encryption comes first, and the first port that answers as a scanner ends the search.
Aufgabe<std::optional<NetzScanner>> esclPruefen(HttpKlient http, std::string host, int httpPort, int httpsPort) {
  for (const auto& [art, port] : {std::pair("http", httpPort), std::pair("https", httpsPort)}) {
    if (!co_await portOffen(host, port)) continue;
    const bool ueblich = port == 80 || port == 443;
    const NetzAdresse basis{.art = art, .host = host, .port = ueblich ? -1 : port, .pfad = "/eSCL/"};
    try {
      const HttpAntwort a = co_await begrenztHolen(http, basis.text() + "ScannerCapabilities", netzGrenze, 3000);
      const std::string xml = a.text();
      // `ausXml` accepts any well-formed XML, so the word has to be looked for before it, or
      // another device's page would pass as a scanner.
      if (a.status != 200 || xml.find("ScannerCapabilities") == std::string::npos) continue;
      co_return NetzScanner{.anzeigeName = ScannerFaehigkeiten::ausXml(xml).anzeigeName, .basis = basis};
    } catch (const std::exception&) {  // something else answers there
    }
  }
  co_return std::nullopt;
}

std::shared_ptr<void> scannerImNetzSuchen(std::function<void(NetzScanner)> gefunden, std::function<void()> fertig) {
  // A device is one scanner, also when it is there with and without encryption.
  const auto hosts = std::make_shared<std::set<std::string>>();
  const auto einmal = [hosts, gefunden = std::move(gefunden)](NetzScanner s) {
    // Host names do not differ by case.
    if (hosts->insert(kleinAscii(s.basis.host)).second) gefunden(std::move(s));
  };
  return geraeteSuchen<NetzScanner>(
      {.arten = {"_uscan._tcp.local", "_uscans._tcp.local"},
       .ausDienst = scannerAusDienst,
       .pruefen = [](HttpKlient http, std::string host) { return esclPruefen(http, host); },
       .host = [](const NetzScanner& s) { return s.basis.host; },
       .ms = 5000},
      einmal, std::move(fertig));
}

}  // namespace ostrel
