// Requests against a server on loopback: bounds, time limits, redirects, certificates.
#include "data/netz/http.h"

#include <gtest/gtest.h>

#include <thread>

#include "data/netz/test_server.h"
#include "l10n/sprache.h"

using namespace ostrel;

namespace {

// The body is four bytes in ISO-8859-1 and fits the bound of 5, though "Büro" takes five in UTF-8.
// The quoted character set must be unwrapped for the conversion to work.
TEST(Netz, AntwortKommtGanzAn) {
  TestServer server([](const TestAnfrage& a) {
    if (a.pfad == "/fehlt") return TestAntwort{.status = 404, .grund = "Weg"};
    return TestAntwort{.koerper = "B\xFCro", .kopf = {{"Content-Type", "text/plain; charset=\"ISO-8859-1\""}}};
  });
  const HttpKlient klient;
  const HttpAntwort da = abwarten(begrenztHolen(klient, server.adresse("/da?x=1"), 5, 5000));
  EXPECT_EQ(da.status, 200);
  EXPECT_EQ(da.text(), "Büro");
  // The query has to reach the server together with the path.
  EXPECT_EQ(server.anfragen[0].pfad, "/da?x=1");
  const HttpAntwort fehlt = abwarten(begrenztHolen(klient, server.adresse("/fehlt"), 5, 5000));
  EXPECT_EQ(fehlt.status, 404);
  EXPECT_EQ(fehlt.grund, "Weg");
  EXPECT_TRUE(fehlt.koerper.empty());
}

TEST(Netz, SendetBytesWieSieSind) {
  TestServer server([](const TestAnfrage&) { return TestAntwort{.status = 201, .kopf = {{"Location", "/job/1"}}}; });
  // The length is given because the text begins with a zero byte, at which a plain literal would
  // end.
  const std::string koerper("\0\1\xFFPDF", 6);
  const HttpAntwort antwort =
      abwarten(begrenztSenden(HttpKlient(), server.adresse(), koerper, {{"Content-Type", "application/ipp"}}, 5000));
  // A Location header alone makes no redirect: 201 is not among the statuses that are followed,
  // and the request is a POST.
  EXPECT_EQ(antwort.status, 201);
  EXPECT_EQ(antwort.feld("location"), "/job/1");
  ASSERT_EQ(server.anfragen.size(), 1u);
  EXPECT_EQ(server.anfragen[0].verfahren, "POST");
  EXPECT_EQ(server.anfragen[0].koerper, koerper);
  EXPECT_EQ(server.anfragen[0].kopf.at("content-type"), "application/ipp");
}

TEST(Netz, ZuGrosseAntwortenBrechenAb) {
  // With a declared length the refusal comes from the header, without one from counting what
  // arrives; both must draw the line at the same byte.
  for (const bool ohneLaenge : {false, true}) {
    TestServer server([&](const TestAnfrage& a) {
      return TestAntwort{.koerper = std::string(a.pfad == "/genau" ? 1 << 20 : (1 << 20) + 1, 'x'),
                         .ohneLaenge = ohneLaenge};
    });
    const HttpKlient klient;
    // 1048576 bytes are exactly the bound and pass; "/mehr" sends one more and fails.
    EXPECT_EQ(abwarten(begrenztHolen(klient, server.adresse("/genau"), 1 << 20, 5000)).koerper.size(), 1u << 20);
    try {
      abwarten(begrenztHolen(klient, server.adresse("/mehr"), 1 << 20, 5000));
      FAIL();
    } catch (const NetzAntwortZuGross& e) {
      EXPECT_EQ(e.grenze, 1 << 20);
      EXPECT_EQ(e.what(), tr("Antwort des Geräts größer als {0} MB, abgebrochen", {"1"}));
    }
    // The same client must still work after an exchange that was broken off.
    EXPECT_EQ(abwarten(begrenztHolen(klient, server.adresse("/genau"), 1 << 20, 5000)).status, 200);
  }
}

TEST(Netz, WerNichtAntwortetHaeltNiemandenAuf) {
  Sprache::einstellen("de");
  TestServer server([](const TestAnfrage&) { return TestAntwort{.status = 0}; });
  // The request's own 200 ms must strike, long before the 5000 ms that the test itself waits.
  EXPECT_THROW(abwarten(begrenztHolen(HttpKlient(), server.adresse(), 100, 200), 5000), NetzZeitAbgelaufen);

  const HttpKlient klient;
  // Closes after 100 ms, far below the limit of 20000 ms, so the error has to be NetzFehler.
  // Neither error type derives from the other, so each check tells them apart.
  Schleife::instanz().in(100, [klient] { klient.schliessen(); });
  EXPECT_THROW(abwarten(begrenztHolen(klient, server.adresse(), 100, 20000), 5000), NetzFehler);

  EXPECT_THROW(abwarten(begrenztHolen(HttpKlient(), "http://127.0.0.1:1/", 100, 5000)), NetzFehler);
  // Not a URI, so no message can be built and nothing is sent.
  EXPECT_THROW(abwarten(begrenztHolen(HttpKlient(), "kein Ort", 100, 5000)), FormatFehler);
}

// A slow device is no dead one: 300 ms of silence are allowed, and all of it takes longer.
TEST(Netz, LangesDarfDauernSolangeEsVorangeht) {
  const auto warten = [](int ms) { std::this_thread::sleep_for(std::chrono::milliseconds(ms)); };
  GSocketListener* horcher = g_socket_listener_new();
  const int port = g_socket_listener_add_any_inet_port(horcher, nullptr, nullptr);
  std::thread geraet([&] {
    // Serves two connections in turn: the first device is slow but finishes, the second falls
    // silent after two of the five bytes it promised.
    for (const bool stirbt : {false, true}) {
      GSocketConnection* leitung = g_socket_listener_accept(horcher, nullptr, nullptr, nullptr);
      GInputStream* ein = g_io_stream_get_input_stream(G_IO_STREAM(leitung));
      GOutputStream* aus = g_io_stream_get_output_stream(G_IO_STREAM(leitung));
      std::vector<char> puffer(1 << 20);
      g_input_stream_read(ein, puffer.data(), puffer.size(), nullptr, nullptr);
      const auto schreiben = [&](std::string_view text) {
        g_output_stream_write_all(aus, text.data(), text.size(), nullptr, nullptr, nullptr);
      };
      schreiben("HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\n");
      // Five bytes 150 ms apart take about 750 ms, more than twice the limit, but no single gap
      // reaches 300 ms.
      for (int i = 0; i < (stirbt ? 2 : 5); ++i) {
        warten(150);
        schreiben("x");
      }
      // Keeps the connection open beyond the 300 ms. Closing it earlier would end the read by
      // itself, and the limit would not be what is tested.
      if (stirbt) warten(900);
      g_object_unref(leitung);
    }
  });
  const HttpAnfrage anfrage{
      .adresse = "http://127.0.0.1:" + std::to_string(port) + "/", .ms = 300, .jeFortschritt = true};
  // Each request has its own client and so its own connection, as the thread accepts one for each
  // round.
  EXPECT_EQ(abwarten(begrenztAnfragen(HttpKlient(), anfrage)).text(), "xxxxx");
  EXPECT_THROW(abwarten(begrenztAnfragen(HttpKlient(), anfrage)), NetzZeitAbgelaufen);
  // The thread still uses `horcher`, so it has to end before the listener is released.
  geraet.join();
  g_object_unref(horcher);
}

TEST(Netz, UmleitungenBleibenBeimHost) {
  // Captures by reference because the answer for /fort needs the port, which is known only once
  // the server exists.
  TestServer server([&](const TestAnfrage& a) {
    if (a.pfad == "/alt") return TestAntwort{.status = 302, .kopf = {{"Location", "neu"}}};
    if (a.pfad == "/fort")
      return TestAntwort{.status = 301,
                         .kopf = {{"Location", "http://localhost:" + std::to_string(server.port) + "/neu"}}};
    if (a.pfad == "/datei") return TestAntwort{.status = 302, .kopf = {{"Location", "file:///etc/passwd"}}};
    if (a.pfad == "/kreis") return TestAntwort{.status = 302, .kopf = {{"Location", "/kreis"}}};
    return TestAntwort{.koerper = "neu"};
  });
  const auto status = [&](const HttpKlient& klient, const std::string& pfad) {
    return abwarten(begrenztHolen(klient, server.adresse(pfad), 100, 5000)).status;
  };
  const HttpKlient eng, weit({.weiterWohin = true});
  EXPECT_EQ(status(eng, "/alt"), 200);
  // localhost is the same server under another name. Names are compared, not machines, so the
  // strict client returns the 301 itself.
  EXPECT_EQ(status(eng, "/fort"), 301);
  EXPECT_EQ(status(weit, "/fort"), 200);
  // Even a client that may go to other hosts follows only http and https.
  EXPECT_EQ(status(weit, "/datei"), 302);
  // The circle ends after five followed redirects, and the next 302 is handed over as it is.
  EXPECT_EQ(status(eng, "/kreis"), 302);
}

TEST(Netz, EigeneZertifikateNurVonGeraeten) {
  TestServer server([](const TestAnfrage&) { return TestAntwort{.koerper = "da"}; }, true);
  // The loopback address counts as local, so a device client accepts the certificate that the
  // plain client below refuses.
  EXPECT_EQ(abwarten(begrenztHolen(HttpKlient({.geraet = true}), server.adresse(), 100, 5000)).text(), "da");
  EXPECT_EQ(server.anfragen.back().kopf.at("connection"), "close") << "devices may have only one";
  EXPECT_THROW(abwarten(begrenztHolen(HttpKlient(), server.adresse(), 100, 5000)), NetzFehler);
}

TEST(Netz, LokaleAdressen) {
  for (const char* ja : {"LOCALHOST", "scanner.local", "[fe80::1]", "fd00::5", "172.20.1.1", "10.1.2.3", "127.0.0.1"})
    EXPECT_TRUE(istLokaleAdresse(ja)) << ja;
  // "local" lacks the dot that ".local" asks for, and the empty text is no address.
  for (const char* nein : {"172.32.0.1", "8.8.8.8", "drucker.example", "2001:db8::1", "local", ""})
    EXPECT_FALSE(istLokaleAdresse(nein)) << nein;
}

}  // namespace
