/*
 * Makes printers out of what the network search finds. An announced service is described from its
 * own entries without asking the device, while a bare host is asked over IPP.
 * druckerImNetzSuchen() hands both ways to geraeteSuchen(), which does the searching.
 */
#include "data/druck/drucker_suche.h"

#include "data/netz/nachbarn.h"
#include "grund/text.h"

namespace ostrel {

std::optional<NetzDrucker> druckerAusDienst(const Dienst& d) {
  // The default stands in only for a missing entry; an empty one becomes "/".
  std::string pfad = d.eintrag("rp", "ipp/print");
  if (!pfad.starts_with('/')) pfad = "/" + pfad;
  NetzDrucker drucker{
      .name = d.eintrag("ty", d.name),
      .uri = {.art = d.art.starts_with("_ipps") ? "ipps" : "ipp", .host = d.host, .port = d.port, .pfad = pfad}};
  if (d.txt.contains("ty")) drucker.modell = d.eintrag("ty");
  for (const std::string& format : geteilt(d.eintrag("pdl"), ","))
    if (const std::string f = kleinAscii(getrimmt(format)); !f.empty()) drucker.formate.push_back(f);
  const std::string farbe = kleinAscii(d.eintrag("color"));
  // With other values farbig stays unset, so "unknown" is not mistaken for "no colour".
  if (farbe == "t" || farbe == "f") drucker.farbig = farbe == "t";
  return drucker;
}

Aufgabe<std::optional<NetzDrucker>> ippPruefen(HttpKlient http, std::string host, int port) {
  // Spares hosts with a closed port the requests to three paths.
  if (!co_await portOffen(host, port)) co_return std::nullopt;
  IppKlient klient(http);
  for (const char* pfad : {"/ipp/print", "/ipp", "/"}) {
    const NetzDrucker drucker{.name = host, .uri = {.art = "ipp", .host = host, .port = port, .pfad = pfad}};
    try {
      // The first path that answers ends the search, so the order of the list is the order of
      // preference.
      co_return co_await klient.eigenschaften(drucker, 3000);
    } catch (const std::exception&) {  // perhaps at the next path
    }
  }
  co_return std::nullopt;
}

std::shared_ptr<void> druckerImNetzSuchen(std::function<void(NetzDrucker)> gefunden, std::function<void()> fertig) {
  return geraeteSuchen<NetzDrucker>(
      {.arten = {"_ipp._tcp.local", "_ipps._tcp.local"},
       .ausDienst = druckerAusDienst,
       .pruefen = [](HttpKlient http, std::string host) { return ippPruefen(http, host); },
       .host = [](const NetzDrucker& d) { return d.uri.host; }},
      std::move(gefunden), std::move(fertig));
}

}  // namespace ostrel
