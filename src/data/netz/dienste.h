// Devices that announce themselves on the local network (multicast DNS).
#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "grund/aufgabe.h"

namespace ostrel {

struct Dienst {
  std::string art;   // "_ipp._tcp.local"
  std::string name;  // "Büro"
  std::string host;  // its address; its name when no address came
  int port = 0;
  std::map<std::string, std::string> txt{};  // keys in lower case

  std::string eintrag(const std::string& schluessel, const std::string& sonst = "") const;
};

// Asks for these kinds of service and hands over each one as soon as it is known whole; those of the kinds after the
// first only at the end, since many devices are at both and the first is preferred. Ends early, without another
// packet, when nobody holds `solange` any more.
Aufgabe<> diensteSuchen(std::vector<std::string> arten, int ms, std::weak_ptr<void> solange,
                        std::function<void(const Dienst&)> gefunden);

// Tests ask a responder on loopback instead of the whole network.
struct DienstZiel {
  std::string adresse = "224.0.0.251";
  int port = 5353;
};
inline DienstZiel dienstZiel;

}  // namespace ostrel
