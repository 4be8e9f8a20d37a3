// Printers on the local network.
#pragma once
#include <functional>
#include <memory>

#include "data/druck/netzdrucker.h"
#include "data/netz/dienste.h"

namespace ostrel {

// `gefunden` hears of each printer once, `fertig` when there will be no more. Letting go of the answer ends the search.
std::shared_ptr<void> druckerImNetzSuchen(std::function<void(NetzDrucker)> gefunden, std::function<void()> fertig);

std::optional<NetzDrucker> druckerAusDienst(const Dienst& dienst);
Aufgabe<std::optional<NetzDrucker>> ippPruefen(HttpKlient http, std::string host, int port = 631);

}  // namespace ostrel
