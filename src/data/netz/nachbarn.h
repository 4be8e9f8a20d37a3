// Searches for devices on the local network: those that announce themselves, and those that answer when each address
// of the own networks is asked.
#pragma once
#include <algorithm>
#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "data/netz/dienste.h"
#include "data/netz/http.h"
#include "grund/text.h"

namespace ostrel {

std::vector<std::string> eigeneAdressen();  // private IPv4 addresses of this machine
std::vector<std::string> nachbarAdressen(const std::vector<std::string>& eigene);
Aufgabe<bool> portOffen(std::string host, int port, int ms = 600);

// Runs `fragen` for each address, many at a time, until `solange` is gone.
Aufgabe<> alleFragen(std::vector<std::string> adressen, std::weak_ptr<void> solange,
                     std::function<Aufgabe<>(std::string)> fragen);

// Tests answer with addresses of their own.
inline std::function<std::vector<std::string>()> netzAdressen = eigeneAdressen;

template <class Geraet>
struct GeraeteSuche {
  std::vector<std::string> arten;  // of services, the preferred one first
  std::function<std::optional<Geraet>(const Dienst&)> ausDienst;
  std::function<Aufgabe<std::optional<Geraet>>(HttpKlient, std::string host)> pruefen;  // failures count as "none"
  std::function<std::string(const Geraet&)> host;
  int ms = 4000;
};

// Each device is handed over once. Who announces itself is known best: a host that does is not asked for more.
// Letting go of the answer ends the search and all its traffic.
template <class Geraet>
std::shared_ptr<void> geraeteSuchen(GeraeteSuche<Geraet> suche, std::function<void(Geraet)> gefunden,
                                    std::function<void()> fertig) {
  struct Lauf {
    HttpKlient http{{.geraet = true, .verbindungMs = 5000}};
    std::vector<Geraet> geraete, vermutete;  // handed over; found by asking, while announcements still come
    std::set<std::string> hosts;             // that announced something
    bool angesagt = false;                   // no more announcements
    ~Lauf() { http.schliessen(); }
  };
  const auto lauf = std::make_shared<Lauf>();
  const std::weak_ptr<Lauf> noch = lauf;
  const auto dazu = [noch, gefunden](const Geraet& g) {
    const auto l = noch.lock();
    if (!l || std::ranges::find(l->geraete, g) != l->geraete.end()) return;
    l->geraete.push_back(g);
    gefunden(g);
  };
  const auto vermutet = [noch, dazu, suche](const Geraet& g) {
    const auto l = noch.lock();
    if (!l) return;
    if (!l->angesagt)
      l->vermutete.push_back(g);
    else if (!l->hosts.contains(kleinAscii(suche.host(g))))
      dazu(g);
  };
  const auto offen = std::make_shared<int>(2);
  const auto ende = [noch, offen, fertig] {
    if (--*offen == 0 && !noch.expired()) fertig();
  };

  starten([](auto noch, auto suche, auto dazu, auto vermutet, auto ende) -> Aufgabe<> {
    co_await diensteSuchen(suche.arten, suche.ms, noch, [&](const Dienst& d) {
      const auto geraet = suche.ausDienst(d);
      const auto l = noch.lock();
      if (!geraet || !l) return;
      l->hosts.insert(kleinAscii(suche.host(*geraet)));
      dazu(*geraet);
    });
    if (const auto l = noch.lock()) {
      l->angesagt = true;
      for (const Geraet& g : std::exchange(l->vermutete, {})) vermutet(g);
    }
    ende();
  }(noch, suche, dazu, vermutet, ende));
  starten([](auto noch, auto suche, auto vermutet, auto ende, HttpKlient http) -> Aufgabe<> {
    co_await alleFragen(nachbarAdressen(netzAdressen()), noch, [=](std::string host) -> Aufgabe<> {
      try {
        if (const auto geraet = co_await suche.pruefen(http, host)) vermutet(*geraet);
      } catch (const std::exception&) {  // no such device
      }
    });
    ende();
  }(noch, suche, vermutet, ende, lauf->http));
  return lauf;
}

}  // namespace ostrel
