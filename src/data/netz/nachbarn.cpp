/*
 * Finds the addresses next to this machine and puts questions to many of them at once. The
 * machine's private IPv4 addresses give the networks, these are spread out into neighbours, and a
 * fixed number of coroutines works through the list. A port check that gives up after a time limit
 * serves as a cheap first question.
 */
#include "data/netz/nachbarn.h"

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>

#include "data/netz/gio.h"

namespace ostrel {

std::vector<std::string> eigeneAdressen() {
  std::vector<std::string> aus;
  ifaddrs* liste = nullptr;
  if (getifaddrs(&liste) != 0) return aus;
  for (const ifaddrs* i = liste; i; i = i->ifa_next) {
    // An interface may come without an address, so the pointer is tested before the family.
    if (!i->ifa_addr || i->ifa_addr->sa_family != AF_INET || !(i->ifa_flags & IFF_UP)) continue;
    char text[INET_ADDRSTRLEN];
    inet_ntop(AF_INET, &reinterpret_cast<const sockaddr_in*>(i->ifa_addr)->sin_addr, text, sizeof text);
    const std::string adresse = text;
    // Loopback and link-local pass `istLokaleAdresse`, so they are excluded by prefix first.
    if (!adresse.starts_with("127.") && !adresse.starts_with("169.254.") && istLokaleAdresse(adresse))
      aus.push_back(adresse);
  }
  freeifaddrs(liste);
  return aus;
}

// Takes each network as the 254 hosts that share the first three numbers, whatever its real mask.
// `schon` starts with the own addresses, which leaves them out, and drops repeats when two lie in
// one network.
std::vector<std::string> nachbarAdressen(const std::vector<std::string>& eigene) {
  std::vector<std::string> aus;
  std::set<std::string> schon(eigene.begin(), eigene.end());
  for (const std::string& e : eigene)
    for (int i = 1; i <= 254; ++i) {
      const std::string adresse = e.substr(0, e.rfind('.') + 1) + std::to_string(i);
      if (schon.insert(adresse).second) aus.push_back(adresse);
    }
  return aus;
}

Aufgabe<bool> portOffen(std::string host, int port, int ms) {
  const Gio<GSocketClient> klient(g_socket_client_new());
  g_socket_client_set_enable_proxy(klient.get(), FALSE);
  const Gio<GCancellable> abbruch(g_cancellable_new());
  const int wecker = Schleife::instanz().in(ms, [&] { g_cancellable_cancel(abbruch.get()); });
  const GioErgebnis ergebnis = co_await gioWarten([&](GAsyncReadyCallback ruf, gpointer daten) {
    g_socket_client_connect_to_host_async(klient.get(), host.c_str(), guint16(port), abbruch.get(), ruf, daten);
  });
  // The timer refers to `abbruch` in this frame and must not outlive it.
  Schleife::instanz().weg(wecker);
  const Gio<GSocketConnection> da(g_socket_client_connect_to_host_finish(klient.get(), ergebnis.get(), nullptr));
  co_return da != nullptr;
}

// `fragen` must not throw: a worker that ended that way would skip the countdown that `fertig`
// waits for.
Aufgabe<> alleFragen(std::vector<std::string> adressen, std::weak_ptr<void> solange,
                     std::function<Aufgabe<>(std::string)> fragen) {
  constexpr size_t gleichzeitig = 96;
  // Reversed, so that taking from the back yields the original order.
  const auto rest = std::make_shared<std::vector<std::string>>(adressen.rbegin(), adressen.rend());
  const auto laufen = std::make_shared<size_t>(std::min(gleichzeitig, adressen.size()));
  const Signal<int> fertig;
  if (*laufen == 0) co_return;
  for (size_t i = *laufen; i-- > 0;)
    starten([](auto rest, auto laufen, auto solange, auto fragen, Signal<int> fertig) -> Aufgabe<> {
      while (!rest->empty() && !solange.expired()) {
        const std::string adresse = std::move(rest->back());
        rest->pop_back();
        co_await fragen(adresse);
      }
      if (--*laufen == 0) fertig.setzen(0);
    }(rest, laufen, solange, fragen, fertig));
  co_await fertig;
}

}  // namespace ostrel
