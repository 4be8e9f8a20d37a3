/*
 * Sends HTTP requests through libsoup and collects each answer in memory, up to a bound that the
 * request sets. A request builds a fresh message for every hop, waits for the headers, decides
 * itself whether a redirect is followed, then reads the body in chunks. One Abbruch spans all hops
 * and holds the cancellable through which its timers and a closing client stop the work. Copies of
 * a client share one Kern, where running requests register so that closing reaches them. The
 * shared state has no locks, so it must stay on one thread.
 */
#include "data/netz/http.h"

#include <libsoup/soup.h>
#include <unicode/unistr.h>

#include <algorithm>
#include <set>

#include "data/netz/gio.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {

// The shift turns bytes into whole MB for the message: 4194304 >> 20 gives 4.
NetzAntwortZuGross::NetzAntwortZuGross(int64_t grenze)
    : ZustandFehler(tr("Antwort des Geräts größer als {0} MB, abgebrochen", {std::to_string(grenze >> 20)})),
      grenze(grenze) {}

// Judges the text alone and looks no name up, so a host that is neither a local name nor a literal
// address is not local.
bool istLokaleAdresse(std::string_view host) {
  std::string name = kleinAscii(host);
  if (name == "localhost" || name.ends_with(".local")) return true;
  if (name.starts_with('[')) name.erase(0, 1);
  if (name.ends_with(']')) name.pop_back();
  const Gio<GInetAddress> adresse(g_inet_address_new_from_string(name.c_str()));
  if (!adresse) return false;
  if (g_inet_address_get_is_loopback(adresse.get()) || g_inet_address_get_is_link_local(adresse.get())) return true;
  const guint8* b = g_inet_address_to_bytes(adresse.get());
  // The mask leaves the lowest bit of the first byte open, so fc00::/7 matches: for fd00::5, 0xFD
  // & 0xFE is 0xFC.
  if (g_inet_address_get_family(adresse.get()) == G_SOCKET_FAMILY_IPV6) return (b[0] & 0xFE) == 0xFC;
  return b[0] == 10 || (b[0] == 172 && (b[1] & 0xF0) == 16) || (b[0] == 192 && b[1] == 168);
}

struct HttpKlient::Kern {
  HttpOptionen optionen;
  Gio<SoupSession> sitzung;
  // Not owned: each Abbruch enters its cancellable here and takes it out again before releasing
  // it.
  std::set<GCancellable*> laufende;
  bool geschlossen = false;
};

HttpKlient::HttpKlient(HttpOptionen optionen) : _kern(std::make_shared<Kern>()) {
  _kern->optionen = std::move(optionen);
  _kern->sitzung.reset(soup_session_new_with_options("max-conns", 100, nullptr));  // searches ask many hosts at once
  soup_session_set_timeout(_kern->sitzung.get(), 0);                               // each request has its own
  if (_kern->optionen.geraet) soup_session_set_proxy_resolver(_kern->sitzung.get(), nullptr);
  if (!_kern->optionen.name.empty()) soup_session_set_user_agent(_kern->sitzung.get(), _kern->optionen.name.c_str());
}

void HttpKlient::schliessen() const {
  // Set before cancelling, so that a request begun while the others are ending is already refused.
  _kern->geschlossen = true;
  // Walks over a copy, because a request that ends takes itself out of the set, which would upset
  // the iteration.
  for (GCancellable* abbruch : std::set(_kern->laufende)) g_cancellable_cancel(abbruch);
  soup_session_abort(_kern->sitzung.get());
}

std::string HttpAntwort::feld(const std::string& name) const {
  const auto it = kopf.find(name);
  return it == kopf.end() ? "" : it->second;
}

// A character set that the header names comes first, then UTF-8 if the bytes are valid as such,
// then ISO-8859-1.
std::string HttpAntwort::text() const {
  std::string satz;
  for (const auto& teil : geteilt(feld("content-type"), ";")) {
    const std::string t = getrimmt(teil);
    // Only the comparison is in lower case; the value is cut from the text as sent, without
    // quotes: charset="ISO-8859-1" gives ISO-8859-1.
    if (kleinAscii(t).starts_with("charset=")) satz = ersetzt(t.substr(8), "\"", "");
  }
  if (kleinAscii(satz) == "utf-8") return zuUtf8(zuUtf16(koerper.text()));
  // Many devices send UTF-8 without saying so.
  if (satz.empty() && istUtf8(koerper.text())) return std::string(koerper.text());
  const auto lesen = [&](const char* name) {
    return icu::UnicodeString(reinterpret_cast<const char*>(koerper.data()), int32_t(koerper.size()), name);
  };
  icu::UnicodeString text = lesen(satz.empty() ? "iso-8859-1" : satz.c_str());
  if (text.isEmpty() && !koerper.empty()) text = lesen("iso-8859-1");  // a character set that nobody knows
  std::string aus;
  text.toUTF8String(aus);
  return aus;
}

namespace {

// One request's way out: the time limit, or the client that is closed, cancels what GIO is doing.
struct Abbruch {
  HttpKlient::Kern& kern;
  Gio<GCancellable> griff{g_cancellable_new()};
  // Tells a time limit from a closed client, since both cancel the same `griff`.
  std::shared_ptr<bool> abgelaufen = std::make_shared<bool>(false);
  const int ms;
  const bool jeFortschritt;
  // Declared after `griff`, `abgelaufen` and `ms`, because `stellen` in the initialiser already
  // uses them.
  int wecker, verbindung = 0;

  Abbruch(HttpKlient::Kern& kern, const HttpAnfrage& anfrage)
      : kern(kern), ms(anfrage.ms), jeFortschritt(anfrage.jeFortschritt), wecker(stellen(ms)) {
    kern.laufende.insert(griff.get());
    if (kern.optionen.verbindungMs > 0) verbindung = stellen(kern.optionen.verbindungMs);
  }
  Abbruch(const Abbruch&) = delete;
  Abbruch& operator=(const Abbruch&) = delete;
  // The timers hold `this`, so they must be gone before the object is.
  ~Abbruch() {
    kern.laufende.erase(griff.get());
    Schleife::instanz().weg(wecker);
    verbunden();
  }
  void verbunden() const { Schleife::instanz().weg(verbindung); }
  void fortschritt() {
    // Once the limit has struck, the request is already cancelled and a new timer would serve
    // nothing.
    if (!jeFortschritt || *abgelaufen) return;
    Schleife::instanz().weg(wecker);
    wecker = stellen(ms);
  }

 private:
  int stellen(int ms) const {
    return Schleife::instanz().in(ms, [this] {
      *abgelaufen = true;
      g_cancellable_cancel(griff.get());
    });
  }
};

std::string hostVon(SoupMessage* nachricht) {
  const char* host = g_uri_get_host(soup_message_get_uri(nachricht));
  return host ? host : "";
}

[[noreturn]] void scheitern(const Abbruch& abbruch, SoupMessage* nachricht, const GioFehler& fehler) {
  const std::string host = hostVon(nachricht);
  // Asked first: after a timeout GIO reports a mere cancellation, which would otherwise look like
  // a lost connection.
  if (*abbruch.abgelaufen) throw NetzZeitAbgelaufen(tr("{0} antwortet nicht", {host}));
  throw NetzFehler(tr("Keine Verbindung zu {0} ({1})", {host, fehler.text()}));
}

// The signal handlers keep a bare pointer to `abbruch`, which therefore has to outlive the
// exchange.
Gio<SoupMessage> nachrichtBauen(const HttpAnfrage& anfrage, const HttpOptionen& optionen, Abbruch& abbruch) {
  Gio<SoupMessage> nachricht(soup_message_new(anfrage.verfahren.c_str(), anfrage.adresse.c_str()));
  if (!nachricht) throw FormatFehler(tr("Ungültige Adresse") + ": " + anfrage.adresse);
  // libsoup must not follow redirects on its own, since `umleitung` applies the rules on hosts and
  // schemes.
  soup_message_set_flags(nachricht.get(), SOUP_MESSAGE_NO_REDIRECT);
  for (const auto& [name, wert] : anfrage.kopf)
    soup_message_headers_replace(soup_message_get_request_headers(nachricht.get()), name.c_str(), wert.c_str());
  if (!anfrage.koerper.empty()) {
    const std::unique_ptr<GBytes, decltype(&g_bytes_unref)> koerper(gioBytes(anfrage.koerper), g_bytes_unref);
    // The null content type leaves the Content-Type from `anfrage.kopf` in place.
    soup_message_set_request_body_from_bytes(nachricht.get(), nullptr, koerper.get());
  }
  // "starting" comes just before the request is written, when the connection stands, so the
  // connection's own limit ends here.
  g_signal_connect(nachricht.get(), "starting", G_CALLBACK(+[](SoupMessage*, const Abbruch* a) { a->verbunden(); }),
                   &abbruch);
  // Sending counts as progress too, so a long upload does not run into the limit while it moves.
  g_signal_connect(nachricht.get(), "wrote-body-data",
                   G_CALLBACK(+[](SoupMessage*, guint, Abbruch* a) { a->fortschritt(); }), &abbruch);
  if (optionen.geraet) {
    // Small ones talk to one connection at a time: an idle one would keep the next page waiting.
    soup_message_headers_replace(soup_message_get_request_headers(nachricht.get()), "Connection", "close");
    // Emitted only for a certificate that failed verification; returning true accepts it
    // nonetheless. The host is that of the current hop, as each hop has its own message.
    const auto pruefen = +[](SoupMessage* n, GTlsCertificate*, GTlsCertificateFlags, gpointer) -> gboolean {
      return istLokaleAdresse(hostVon(n));
    };
    g_signal_connect(nachricht.get(), "accept-certificate", G_CALLBACK(pruefen), nullptr);
  }
  return nachricht;
}

// Where a redirect leads, when it may be followed.
std::string umleitung(SoupMessage* nachricht, const HttpOptionen& optionen) {
  const guint status = soup_message_get_status(nachricht);
  if (status != 301 && status != 302 && status != 303 && status != 307 && status != 308) return "";
  // Anything but a GET is not repeated elsewhere; the caller gets the redirect as the answer.
  if (std::string_view(soup_message_get_method(nachricht)) != "GET") return "";
  const char* ort = soup_message_headers_get_one(soup_message_get_response_headers(nachricht), "Location");
  // Location may be relative: "neu" in an answer from /alt becomes /neu on the same host.
  GUri* ziel = ort ? g_uri_parse_relative(soup_message_get_uri(nachricht), ort, GUriFlags(SOUP_HTTP_URI_FLAGS), nullptr)
                   : nullptr;
  if (!ziel) return "";
  const std::unique_ptr<GUri, decltype(&g_uri_unref)> halter(ziel, g_uri_unref);
  const std::string art = g_uri_get_scheme(ziel), host = g_uri_get_host(ziel) ? g_uri_get_host(ziel) : "";
  if ((art != "http" && art != "https") || host.empty()) return "";
  // Only the hosts are compared, so a device may send the client to another port or from http to
  // https.
  if (!optionen.weiterWohin && kleinAscii(host) != kleinAscii(hostVon(nachricht))) return "";
  const std::unique_ptr<char, decltype(&g_free)> text(g_uri_to_string(ziel), g_free);
  return text.get();
}

HttpAntwort kopfLesen(SoupMessage* nachricht) {
  HttpAntwort antwort;
  antwort.status = int(soup_message_get_status(nachricht));
  if (const char* grund = soup_message_get_reason_phrase(nachricht)) antwort.grund = grund;
  const std::unique_ptr<char, decltype(&g_free)> adresse(g_uri_to_string(soup_message_get_uri(nachricht)), g_free);
  antwort.adresse = adresse.get();
  const auto dazu = [](const char* name, const char* wert, gpointer kopf) {
    std::string& feld = (*static_cast<HttpKopf*>(kopf))[kleinAscii(name)];
    // A header that comes several times becomes one value: "a" and "b" give "a, b".
    feld += (feld.empty() ? "" : ", ") + std::string(wert);
  };
  soup_message_headers_foreach(soup_message_get_response_headers(nachricht), dazu, &antwort.kopf);
  return antwort;
}

}  // namespace

// Both parameters are taken by value, so they live in the coroutine across its waits; `klient`
// thereby keeps the Kern alive that `kern` refers to.
Aufgabe<HttpAntwort> begrenztAnfragen(HttpKlient klient, HttpAnfrage anfrage) {
  HttpKlient::Kern& kern = *klient.kern();
  if (kern.geschlossen) throw NetzFehler(tr("Abgebrochen"));
  // Stands outside the loop, so that redirects share one time limit instead of each getting a new
  // one.
  Abbruch abbruch(kern, anfrage);
  for (int schritt = 0;; ++schritt) {
    const Gio<SoupMessage> nachricht = nachrichtBauen(anfrage, kern.optionen, abbruch);
    const GioErgebnis gesendet = co_await gioWarten([&](GAsyncReadyCallback ruf, gpointer daten) {
      soup_session_send_async(kern.sitzung.get(), nachricht.get(), G_PRIORITY_DEFAULT, abbruch.griff.get(), ruf, daten);
    });
    GioFehler fehler;
    const Gio<GInputStream> strom(soup_session_send_finish(kern.sitzung.get(), gesendet.get(), &fehler.e));
    if (!strom) scheitern(abbruch, nachricht.get(), fehler);
    // Steps 0 to 4 may follow, which makes at most six requests; a sixth redirect is returned as
    // the answer.
    if (const std::string ziel = umleitung(nachricht.get(), kern.optionen); !ziel.empty() && schritt < 5) {
      anfrage.adresse = ziel;
      continue;
    }

    HttpAntwort antwort = kopfLesen(nachricht.get());
    SoupMessageHeaders* kopf = soup_message_get_response_headers(nachricht.get());
    // A declared length over the bound fails before any of the body is read. Without a declared
    // length, only the count in the loop below can tell.
    if (soup_message_headers_get_encoding(kopf) == SOUP_ENCODING_CONTENT_LENGTH &&
        soup_message_headers_get_content_length(kopf) > anfrage.grenze)
      throw NetzAntwortZuGross(anfrage.grenze);
    std::string koerper;
    for (;;) {
      const GioErgebnis gelesen = co_await gioWarten([&](GAsyncReadyCallback ruf, gpointer daten) {
        g_input_stream_read_bytes_async(strom.get(), 1 << 16, G_PRIORITY_DEFAULT, abbruch.griff.get(), ruf, daten);
      });
      GBytes* stueck = g_input_stream_read_bytes_finish(strom.get(), gelesen.get(), &fehler.e);
      if (!stueck) scheitern(abbruch, nachricht.get(), fehler);
      const std::unique_ptr<GBytes, decltype(&g_bytes_unref)> halter(stueck, g_bytes_unref);
      gsize laenge = 0;
      const void* daten = g_bytes_get_data(stueck, &laenge);
      // An empty chunk without an error is the end of the stream.
      if (laenge == 0) break;
      abbruch.fortschritt();
      koerper.append(static_cast<const char*>(daten), laenge);
      // Checked after each chunk of at most 65536 bytes, so the text never exceeds the bound by
      // more than one chunk. Exactly `grenze` bytes are allowed.
      if (int64_t(koerper.size()) > anfrage.grenze) throw NetzAntwortZuGross(anfrage.grenze);
    }
    antwort.koerper = Bytes(std::move(koerper));
    co_return antwort;
  }
}

}  // namespace ostrel
