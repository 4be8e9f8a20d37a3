/*
 * Finds services on the local network by multicast DNS and hands them to a callback. Questions go
 * out on each network that was joined; in rounds of 50 ms the answers are read into a table of
 * instances and host addresses, what is still missing is asked for, and finished services are
 * handed on. When `dienstZiel` is not a group address, the questions go to that one address from a
 * loopback socket instead.
 */
#include "data/netz/dienste.h"

#include <arpa/inet.h>
#include <arpa/nameser.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <optional>
#include <set>

#include "grund/text.h"

namespace ostrel {
namespace {

constexpr size_t HOECHSTENS = 500;  // services and hosts that are remembered: answers come from anybody

// Names are kept as the resolver writes them: "B\195\188ro\032oben._ipp._tcp.local".
std::string ersterTeil(const std::string& name) {
  // A backslash with a digit stands for one byte in three decimal digits, "\195\188" for the two
  // bytes of "ü". Before another character it only protects that one, so "\." does not end the
  // name.
  std::string aus;
  for (size_t i = 0; i < name.size() && name[i] != '.'; ++i) {
    if (name[i] != '\\' || i + 1 >= name.size()) {
      aus += name[i];
    } else if (i + 3 < name.size() && std::isdigit(static_cast<unsigned char>(name[i + 1]))) {
      aus += char(std::stoi(name.substr(i + 1, 3)));
      i += 3;
    } else {
      aus += name[++i];
    }
  }
  return verbunden(woerter(zuUtf8(zuUtf16(aus))), " ");
}

struct Anschluss {
  int griff = -1;
  std::vector<in_addr> netze;  // own addresses, one for each network that is asked

  Anschluss() {
    griff = socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    sockaddr_in hier{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_ANY)}};
    if (!gruppe()) {
      hier.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
      // One empty entry, so that `senden` goes round once; the address in it is not used then.
      netze.push_back({});
    } else {
      // The port is shared with the system's own service.
      const int ja = 1, weit = 255;
      // Has to be set before bind, or a port that is already in use is refused.
      setsockopt(griff, SOL_SOCKET, SO_REUSEADDR, &ja, sizeof ja);
      setsockopt(griff, IPPROTO_IP, IP_MULTICAST_TTL, &weit, sizeof weit);
      hier.sin_port = htons(5353);
    }
    if (bind(griff, reinterpret_cast<sockaddr*>(&hier), sizeof hier) == 0) {
      if (gruppe()) beitreten();
    } else {
      // An empty list tells the caller that there is no usable socket.
      netze.clear();
    }
  }
  Anschluss(const Anschluss&) = delete;
  Anschluss& operator=(const Anschluss&) = delete;
  ~Anschluss() { close(griff); }

  static bool gruppe() { return dienstZiel.adresse.starts_with("224."); }

  void beitreten() {
    ifaddrs* liste = nullptr;
    if (getifaddrs(&liste) != 0) return;
    for (const ifaddrs* i = liste; i; i = i->ifa_next) {
      if (!i->ifa_addr || i->ifa_addr->sa_family != AF_INET || !(i->ifa_flags & IFF_UP)) continue;
      if (i->ifa_flags & IFF_LOOPBACK || !(i->ifa_flags & IFF_MULTICAST)) continue;
      const in_addr eigene = reinterpret_cast<const sockaddr_in*>(i->ifa_addr)->sin_addr;
      const ip_mreq wunsch{.imr_multiaddr = {inet_addr(dienstZiel.adresse.c_str())}, .imr_interface = eigene};
      setsockopt(griff, IPPROTO_IP, IP_ADD_MEMBERSHIP, &wunsch, sizeof wunsch);
      netze.push_back(eigene);
    }
    freeifaddrs(liste);
  }

  void senden(const std::string& paket) const {
    const sockaddr_in ziel{.sin_family = AF_INET,
                           .sin_port = htons(uint16_t(dienstZiel.port)),
                           .sin_addr = {inet_addr(dienstZiel.adresse.c_str())}};
    for (const in_addr& netz : netze) {
      // The system would otherwise send each copy through an interface of its own choice.
      if (gruppe()) setsockopt(griff, IPPROTO_IP, IP_MULTICAST_IF, &netz, sizeof netz);
      sendto(griff, paket.data(), paket.size(), 0, reinterpret_cast<const sockaddr*>(&ziel), sizeof ziel);
    }
  }
};

struct Eintraege {
  struct Instanz {
    size_t art = 0;
    std::string ziel;  // the host's name; empty until its SRV record came
    int port = 0;
    std::optional<std::map<std::string, std::string>> txt;
    bool gefragt = false, fertig = false;
  };
  std::vector<std::string> arten;
  std::map<std::string, Instanz> instanzen;
  std::map<std::string, std::string> adressen;  // of hosts
  std::set<std::string> gefragteHosts;

  void lesen(const uint8_t* paket, int laenge) {
    ns_msg nachricht;
    // Questions of others arrive on the shared port as well; only replies are read.
    if (ns_initparse(paket, laenge, &nachricht) != 0 || !ns_msg_getflag(nachricht, ns_f_qr)) return;
    for (const ns_sect teil : {ns_s_an, ns_s_ar})
      for (int i = 0; i < ns_msg_count(nachricht, teil); ++i) {
        ns_rr eintrag;
        if (ns_parserr(&nachricht, teil, i, &eintrag) != 0) break;
        eintragen(nachricht, eintrag);
      }
  }

  // What is still unknown of this service, for the next question.
  std::vector<std::pair<std::string, int>> fragen() {
    std::vector<std::pair<std::string, int>> aus;
    for (auto& [name, instanz] : instanzen) {
      // Asked once for each instance, and only if a record is still missing by then. The exchange
      // stands last, so that a complete instance is not marked as asked.
      if ((instanz.ziel.empty() || !instanz.txt) && !std::exchange(instanz.gefragt, true)) {
        aus.emplace_back(name, ns_t_srv);
        aus.emplace_back(name, ns_t_txt);
      }
      if (!instanz.ziel.empty() && !adressen.contains(instanz.ziel) && gefragteHosts.insert(instanz.ziel).second)
        aus.emplace_back(instanz.ziel, ns_t_a);
    }
    return aus;
  }

  void abgeben(bool schluss, const std::function<void(const Dienst&)>& gefunden) {
    // During the search only the first kind goes out, and only with address and TXT record. At the
    // end the others follow in the order of `arten`, with the host's name for a missing address
    // and an empty map for a missing record. Without an SRV record a service is left out.
    for (size_t art = 0; art < (schluss ? arten.size() : 1); ++art)
      for (auto& [name, i] : instanzen) {
        if (i.fertig || i.art != art || i.ziel.empty()) continue;
        const auto adresse = adressen.find(i.ziel);
        if (!schluss && (adresse == adressen.end() || !i.txt)) continue;
        i.fertig = true;
        gefunden({.art = arten[art],
                  .name = ersterTeil(name),
                  .host = adresse == adressen.end() ? i.ziel : adresse->second,
                  .port = i.port,
                  .txt = i.txt.value_or(std::map<std::string, std::string>())});
      }
  }

 private:
  static std::string nameLesen(const ns_msg& nachricht, const uint8_t* ab) {
    char name[NS_MAXDNAME];
    const int laenge = ns_name_uncompress(ns_msg_base(nachricht), ns_msg_end(nachricht), ab, name, sizeof name);
    return laenge < 0 ? "" : kleinAscii(name);
  }

  void eintragen(const ns_msg& nachricht, const ns_rr& e) {
    const uint8_t* daten = ns_rr_rdata(e);
    const size_t laenge = ns_rr_rdlen(e);
    const std::string name = kleinAscii(ns_rr_name(e));
    if (ns_rr_type(e) == ns_t_ptr) {
      // `name` is in lower case here, so `arten` must be given that way. The position found is
      // kept as the instance's kind.
      const auto art = std::ranges::find(arten, name);
      if (art == arten.end() || ns_rr_ttl(e) == 0 || instanzen.size() >= HOECHSTENS) return;  // 0: it says goodbye
      // The name is shown: here, and only here, its letters count as they are.
      char instanz[NS_MAXDNAME];
      if (ns_name_uncompress(ns_msg_base(nachricht), ns_msg_end(nachricht), daten, instanz, sizeof instanz) < 0) return;
      // The keys keep their capitals, so a name that differs only in case has to be searched for.
      for (const auto& [bekannt, i] : instanzen)
        if (kleinAscii(bekannt) == kleinAscii(instanz)) return;
      instanzen[instanz].art = size_t(art - arten.begin());
      return;
    }
    if (ns_rr_type(e) == ns_t_a && laenge == 4 && adressen.size() < HOECHSTENS) {
      char text[INET_ADDRSTRLEN];
      adressen.try_emplace(name, inet_ntop(AF_INET, daten, text, sizeof text));
      return;
    }
    const auto it = std::ranges::find_if(instanzen, [&](const auto& i) { return kleinAscii(i.first) == name; });
    if (it == instanzen.end()) return;
    if (ns_rr_type(e) == ns_t_srv && laenge > 6 && it->second.ziel.empty()) {
      // Priority and weight take four bytes, then comes the port, high byte first: 2 and 119 give
      // 2 * 256 + 119 = 631. The target's name follows.
      it->second.port = daten[4] << 8 | daten[5];
      it->second.ziel = nameLesen(nachricht, daten + 6);
    }
    if (ns_rr_type(e) == ns_t_txt && !it->second.txt) it->second.txt = txtLesen(daten, laenge);
  }

  static std::map<std::string, std::string> txtLesen(const uint8_t* daten, size_t laenge) {
    std::map<std::string, std::string> aus;
    // Each string has its length in front: 5, then "rp=ab". A length that points beyond the record
    // is cut to what is left, and strings without "=" are skipped.
    for (size_t i = 0; i < laenge; i += 1 + daten[i]) {
      const std::string text(reinterpret_cast<const char*>(daten + i + 1), std::min<size_t>(daten[i], laenge - i - 1));
      const size_t gleich = text.find('=');
      if (gleich != std::string::npos)
        aus[kleinAscii(text.substr(0, gleich))] = zuUtf8(zuUtf16(text.substr(gleich + 1)));
    }
    return aus;
  }
};

std::string frage(const std::vector<std::pair<std::string, int>>& fragen) {
  // Twelve zero bytes are the header of a plain question; only the count is filled in below.
  std::string aus(12, '\0');
  int anzahl = 0;
  for (const auto& [name, typ] : fragen) {
    uint8_t roh[NS_MAXCDNAME];
    if (ns_name_pton(name.c_str(), roh, sizeof roh) < 0 || aus.size() > 1000) continue;
    size_t laenge = 0;
    while (roh[laenge]) laenge += 1 + roh[laenge];
    aus.append(reinterpret_cast<const char*>(roh), laenge + 1);
    aus += {char(typ >> 8), char(typ), 0, ns_c_in};
    ++anzahl;
  }
  // One byte is enough: a question takes at least 5 bytes and none is added past 1000, so at most
  // 198 fit.
  aus[5] = char(anzahl);
  return aus;
}

}  // namespace

std::string Dienst::eintrag(const std::string& schluessel, const std::string& sonst) const {
  const auto it = txt.find(schluessel);
  // Keys are stored in lower case and have to be asked for that way. A key with an empty value
  // gives that value, not `sonst`.
  return it == txt.end() ? sonst : it->second;
}

Aufgabe<> diensteSuchen(std::vector<std::string> arten, int ms, std::weak_ptr<void> solange,
                        std::function<void(const Dienst&)> gefunden) {
  const Anschluss anschluss;
  if (anschluss.netze.empty()) co_return;
  std::vector<std::pair<std::string, int>> anfang;
  for (const std::string& art : arten) anfang.emplace_back(art, ns_t_ptr);
  Eintraege eintraege{.arten = arten};
  std::vector<uint8_t> paket(1 << 16);
  constexpr int takt = 50;
  // Time is counted in rounds: 120 ms make three of them.
  for (int zeit = 0; zeit < ms; zeit += takt) {
    if (zeit == 0 || zeit == 1000) anschluss.senden(frage(anfang));  // packets get lost
    co_await warte(takt);
    // The caller may be gone after each wait, and `gefunden` is not to be called then.
    if (solange.expired()) co_return;
    // The socket does not block, so recv fails once nothing is left. The limit lets a round end
    // even when packets keep coming.
    for (int i = 0; i < 100; ++i) {
      const ssize_t laenge = recv(anschluss.griff, paket.data(), paket.size(), 0);
      if (laenge <= 0) break;
      eintraege.lesen(paket.data(), int(laenge));
    }
    if (const auto fragen = eintraege.fragen(); !fragen.empty()) anschluss.senden(frage(fragen));
    eintraege.abgeben(false, gefunden);
  }
  eintraege.abgeben(true, gefunden);
}

}  // namespace ostrel
