// Announcements from a responder on loopback, and the merging of what searches find.
#include "data/netz/nachbarn.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <thread>

using namespace ostrel;

namespace {

// Writes a name as DNS packets carry it: each label after its length, then a zero byte.
// {"drucker", "local"} becomes 7 drucker 5 local 0.
std::string dnsName(const std::vector<std::string>& teile) {
  std::string aus;
  for (const std::string& t : teile) aus += char(t.size()) + t;
  return aus + '\0';
}
// One resource record: name, type, class 1, four bytes of lifetime, two of length, then the data.
// Lifetime and length fill only their lowest byte, so both must stay below 256.
std::string eintrag(const std::string& name, int typ, const std::string& daten, int ttl = 120) {
  return name + std::string{0, char(typ), 0, 1, 0, 0, 0, char(ttl), 0, char(daten.size())} + daten;
}
// TXT data is a row of strings, each after its length byte.
std::string txt(const std::vector<std::string>& zeilen) {
  std::string aus;
  for (const std::string& z : zeilen) aus += char(z.size()) + z;
  return aus;
}

// Answers each question with the records of that name and type.
struct Ansager {
  std::vector<std::string> eintraege;
  int griff = socket(AF_INET, SOCK_DGRAM, 0);
  std::thread faden;

  explicit Ansager(std::vector<std::string> e) : eintraege(std::move(e)) {
    // Port 0 lets the system choose a free one; `getsockname` then reads it so that `dienstZiel`
    // can point there.
    sockaddr_in hier{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    bind(griff, reinterpret_cast<sockaddr*>(&hier), sizeof hier);
    socklen_t laenge = sizeof hier;
    getsockname(griff, reinterpret_cast<sockaddr*>(&hier), &laenge);
    dienstZiel = {"127.0.0.1", ntohs(hier.sin_port)};
    // Started last, when the socket is bound and the records are in place.
    faden = std::thread([this] { antworten(); });
  }
  ~Ansager() {
    // Wakes the thread from `recvfrom`, which then returns no data and ends the loop. Only after
    // the join may the descriptor be closed.
    shutdown(griff, SHUT_RDWR);
    faden.join();
    close(griff);
    dienstZiel = {};
  }

  void antworten() const {
    char paket[2000];
    sockaddr_in wer{};
    for (;;) {
      socklen_t groesse = sizeof wer;
      const ssize_t n = recvfrom(griff, paket, sizeof paket, 0, reinterpret_cast<sockaddr*>(&wer), &groesse);
      if (n <= 0) return;
      std::string_view frage(paket, size_t(n));
      // An empty header of 12 bytes; 0x84 marks an authoritative response, and byte 7 is the low
      // byte of the answer count raised below.
      std::string aus("\0\0\x84\0\0\0\0\0\0\0\0\0", 12);
      for (size_t ab = 12; ab < frage.size();) {
        // Behind the zero that ends the name lie two bytes of type. For _ipp._tcp.local at 12 the
        // zero is at 28, so `ende` is 31, and skipping the class leads to 33. Records begin with
        // the same name and type, so a prefix comparison finds the answers.
        const size_t ende = frage.find('\0', ab) + 3;  // the name and its type
        for (const std::string& e : eintraege)
          if (e.starts_with(frage.substr(ab, ende - ab))) {
            aus += e;
            ++aus[7];
          }
        ab = ende + 2;
      }
      sendto(griff, aus.data(), aus.size(), 0, reinterpret_cast<sockaddr*>(&wer), groesse);
    }
  }
};

const std::vector<std::string> IPP{"_ipp", "_tcp", "local"}, IPPS{"_ipps", "_tcp", "local"};

// Two services that are complete and one, "Weg", that is withdrawn. The secure one is listed
// first, so that the order expected by the tests cannot come from the order of the records.
std::vector<std::string> ansagen() {
  const std::string buero = dnsName({"Büro 1.OG", "_ipp", "_tcp", "local"}),
                    sicher = dnsName({"Büro 1.OG", "_ipps", "_tcp", "local"}),
                    weg = dnsName({"Weg", "_ipp", "_tcp", "local"}), host = dnsName({"drucker", "local"}),
                    ohne = dnsName({"ohne", "local"});
  const auto srv = [](int port, const std::string& ziel) {
    // SRV data: priority and weight, both zero, then the port in two bytes, high one first, and
    // the target. 631 becomes 2 and 119.
    return std::string{0, 0, 0, 0, char(port >> 8), char(port)} + ziel;
  };
  return {eintrag(dnsName(IPPS), 12, sicher),
          eintrag(dnsName(IPP), 12, buero),
          eintrag(dnsName(IPP), 12, weg, 0),
          eintrag(buero, 33, srv(631, host)),
          eintrag(buero, 16, txt({"rp=ipp/print", "TY=Büro = oben", "ohne"})),
          eintrag(sicher, 33, srv(443, ohne)),
          eintrag(host, 1, {char(192), char(168), 1, 20})};
}

TEST(Dienste, AnsagenWerdenGanzGelesen) {
  const Ansager ansager(ansagen());
  std::vector<Dienst> dienste;
  // Stands for the listener: the search goes on only while someone holds it.
  const auto noch = std::make_shared<int>();
  abwarten(diensteSuchen({"_ipp._tcp.local", "_ipps._tcp.local"}, 400, noch,
                         [&](const Dienst& d) { dienste.push_back(d); }));
  ASSERT_EQ(dienste.size(), 2u);
  EXPECT_EQ(dienste[0].art, "_ipp._tcp.local");
  EXPECT_EQ(dienste[0].name, "Büro 1.OG");
  EXPECT_EQ(dienste[0].host, "192.168.1.20");
  EXPECT_EQ(dienste[0].port, 631);
  EXPECT_EQ(dienste[0].txt, (std::map<std::string, std::string>{{"rp", "ipp/print"}, {"ty", "Büro = oben"}}));
  EXPECT_EQ(dienste[1].host, "ohne.local");  // no address came
  EXPECT_EQ(dienste[1].port, 443);
}

TEST(Nachbarn, JedeAdresseEinmal) {
  const auto zwei = nachbarAdressen({"192.168.1.7", "192.168.1.8"});
  // 254 hosts less the two own addresses, both in one network, which is not listed twice.
  EXPECT_EQ(zwei.size(), 252u);
  EXPECT_EQ(zwei.front(), "192.168.1.1");
  const auto netze = nachbarAdressen({"10.0.0.5", "192.168.1.7"});
  // Two networks with 253 neighbours each.
  EXPECT_EQ(netze.size(), 506u);
  EXPECT_EQ(netze.front(), "10.0.0.1");
}

// Hosts stand for devices here. 10.0.0.20 announces itself as "A"; asking also finds it, and 10.0.0.30.
TEST(Nachbarn, WerSichAnsagtWirdNichtErraten) {
  std::vector<std::string> eintraege = ansagen();
  eintraege.back().replace(eintraege.back().size() - 4, 4, std::string{10, 0, 0, 20});
  const Ansager ansager(eintraege);
  // One own address gives one network of 253 neighbours, without touching the real ones.
  netzAdressen = [] { return std::vector<std::string>{"10.0.0.5"}; };
  std::vector<std::string> gefunden;
  int gefragt = 0;
  bool fertig = false;
  const GeraeteSuche<std::string> suche{
      .arten = {"_ipp._tcp.local"},
      .ausDienst = [](const Dienst& d) { return std::optional(d.host + " angesagt"); },
      .pruefen = [&gefragt](HttpKlient, std::string host) -> Aufgabe<std::optional<std::string>> {
        ++gefragt;
        // A real wait, so that the questions overlap as they would on a network.
        co_await warte(1);
        // A failed question must count as no device and not stop the rest.
        if (host == "10.0.0.7") throw NetzFehler("weg");
        co_return host == "10.0.0.20" || host == "10.0.0.30" ? std::optional(host + " erraten") : std::nullopt;
      },
      .host = [](const std::string& g) { return g.substr(0, g.find(' ')); },
      .ms = 400};
  auto lauf = geraeteSuchen<std::string>(
      suche, [&](std::string g) { gefunden.push_back(g); }, [&] { fertig = true; });
  ASSERT_TRUE(Schleife::instanz().laufenBis([&] { return fertig; }, 5000));
  EXPECT_EQ(gefunden, (std::vector<std::string>{"10.0.0.20 angesagt", "10.0.0.30 erraten"}));
  EXPECT_EQ(gefragt, 253);

  gefragt = 0;
  gefunden.clear();
  fertig = false;
  lauf = geraeteSuchen<std::string>(
      suche, [&](std::string g) { gefunden.push_back(g); }, [&] { fertig = true; });
  // The workers see that the search is gone before they take another address, so at most the first
  // one of each of the 96 is asked.
  lauf.reset();  // nobody listens: nothing more is asked
  // The condition never holds, so the loop runs for the full 500 ms and late callbacks would show.
  Schleife::instanz().laufenBis([] { return false; }, 500);
  EXPECT_LE(gefragt, 96);
  EXPECT_TRUE(gefunden.empty());
  EXPECT_FALSE(fertig);
  // A global that other tests would otherwise inherit.
  netzAdressen = eigeneAdressen;
}

TEST(Nachbarn, OffenerPort) {
  const int griff = socket(AF_INET, SOCK_STREAM, 0);
  sockaddr_in hier{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}};
  bind(griff, reinterpret_cast<sockaddr*>(&hier), sizeof hier);
  // Listening is enough: the system completes the connection without an `accept`.
  listen(griff, 1);
  socklen_t laenge = sizeof hier;
  getsockname(griff, reinterpret_cast<sockaddr*>(&hier), &laenge);
  EXPECT_TRUE(abwarten(portOffen("127.0.0.1", ntohs(hier.sin_port))));
  close(griff);
  // Nobody listens on the port any more, so the connection is refused and the answer is false
  // rather than an error.
  EXPECT_FALSE(abwarten(portOffen("127.0.0.1", ntohs(hier.sin_port))));
}

}  // namespace
