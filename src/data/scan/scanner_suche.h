// Scanners on the local network.
#pragma once
#include <functional>
#include <memory>

#include "data/netz/dienste.h"
#include "data/scan/escl.h"

namespace ostrel {

// `gefunden` hears of each scanner once, `fertig` when there will be no more. Letting go of the answer ends the search.
std::shared_ptr<void> scannerImNetzSuchen(std::function<void(NetzScanner)> gefunden, std::function<void()> fertig);

std::optional<NetzScanner> scannerAusDienst(const Dienst& dienst);
Aufgabe<std::optional<NetzScanner>> esclPruefen(HttpKlient http, std::string host, int httpPort = 80,
                                                int httpsPort = 443);

// The maker's page with drivers, by the name of a model; empty when the maker is not known.
std::string herstellerTreiberSeite(std::string_view modell);

}  // namespace ostrel
