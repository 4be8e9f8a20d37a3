// A small HTTP server on loopback for tests. It lives in the same loop as the requests; each answer is a function's.
#pragma once
#include <libsoup/soup.h>
#include <openssl/evp.h>
#include <openssl/pem.h>
#include <openssl/x509.h>

#include <functional>
#include <stdexcept>
#include <string>
#include <vector>

#include "data/netz/http.h"
#include "grund/text.h"

namespace ostrel {

struct TestAnfrage {
  std::string verfahren, pfad;
  HttpKopf kopf;  // names in lower case
  std::string koerper;
};
struct TestAntwort {
  int status = 200;  // 0: never answers
  std::string koerper;
  HttpKopf kopf;
  // Sends the body in chunks, so the client gets no Content-Length to go by.
  bool ohneLaenge = false;
  std::string grund;
};

class TestServer {
 public:
  using Antworten = std::function<TestAntwort(const TestAnfrage&)>;

  // The handler keeps the bare `this`, which is why the class cannot be copied: a copy would leave
  // it pointing at the old object. Its null path makes it answer for every path. The certificate
  // must be set before listening, as HTTPS needs one.
  explicit TestServer(Antworten antworten, bool tls = false) : _antworten(std::move(antworten)), _tls(tls) {
    _server = soup_server_new("server-header", "Test", nullptr);
    if (tls) {
      GTlsCertificate* zertifikat = selbstSigniert();
      soup_server_set_tls_certificate(_server, zertifikat);
      g_object_unref(zertifikat);
    }
    soup_server_add_handler(
        _server, nullptr,
        [](SoupServer*, SoupServerMessage* n, const char* pfad, GHashTable*, gpointer ich) {
          static_cast<TestServer*>(ich)->antworten(n, pfad);
        },
        this, nullptr);
    const auto wie = tls ? SOUP_SERVER_LISTEN_HTTPS : SoupServerListenOptions(0);
    // Port 0 lets the system pick a free port, so servers can run side by side. With IPv4 alone
    // there is one address to read the port back from, and it is the one that adresse() names.
    if (!soup_server_listen_local(_server, 0, SoupServerListenOptions(wie | SOUP_SERVER_LISTEN_IPV4_ONLY), nullptr))
      throw std::runtime_error("the test server cannot listen");
    GSList* liste = soup_server_get_uris(_server);
    port = g_uri_get_port(static_cast<GUri*>(liste->data));
    g_slist_free_full(liste, reinterpret_cast<GDestroyNotify>(g_uri_unref));
  }
  TestServer(const TestServer&) = delete;
  TestServer& operator=(const TestServer&) = delete;
  ~TestServer() {
    soup_server_disconnect(_server);
    g_object_unref(_server);
  }

  std::string adresse(const std::string& pfad = "/") const {
    return (_tls ? "https://127.0.0.1:" : "http://127.0.0.1:") + std::to_string(port) + pfad;
  }

  int port = 0;
  // Filled before the answer function runs, so that function already finds the current request at
  // the end. Requests that never get an answer are kept too.
  std::vector<TestAnfrage> anfragen;

 private:
  void antworten(SoupServerMessage* n, const char* pfad) {
    TestAnfrage anfrage{.verfahren = soup_server_message_get_method(n), .pfad = pfad};
    // The query stays with the path: /a with the query b=1 is recorded as "/a?b=1".
    if (const char* frage = g_uri_get_query(soup_server_message_get_uri(n))) anfrage.pfad += std::string("?") + frage;
    // A header that comes twice keeps its last value.
    soup_message_headers_foreach(
        soup_server_message_get_request_headers(n),
        [](const char* name, const char* wert, gpointer kopf) {
          (*static_cast<HttpKopf*>(kopf))[kleinAscii(name)] = wert;
        },
        &anfrage.kopf);
    const SoupMessageBody* koerper = soup_server_message_get_request_body(n);
    if (koerper->length) anfrage.koerper.assign(koerper->data, size_t(koerper->length));
    anfragen.push_back(anfrage);
    const TestAntwort a = _antworten(anfrage);
    // Paused and not resumed, the message stays open; the client waits until it gives up or the
    // connection ends.
    if (a.status == 0) return soup_server_message_pause(n);
    // Without a reason of its own, the status gets libsoup's standard phrase.
    soup_server_message_set_status(n, guint(a.status), a.grund.empty() ? nullptr : a.grund.c_str());
    SoupMessageHeaders* kopf = soup_server_message_get_response_headers(n);
    for (const auto& [name, wert] : a.kopf) soup_message_headers_replace(kopf, name.c_str(), wert.c_str());
    if (a.ohneLaenge) soup_message_headers_set_encoding(kopf, SOUP_ENCODING_CHUNKED);
    SoupMessageBody* aus = soup_server_message_get_response_body(n);
    soup_message_body_append(aus, SOUP_MEMORY_COPY, a.koerper.data(), a.koerper.size());
    soup_message_body_complete(aus);
  }

  // The caller owns the returned reference and has to release it.
  static GTlsCertificate* selbstSigniert() {
    EVP_PKEY* schluessel = EVP_EC_gen("P-256");
    X509* x = X509_new();
    ASN1_INTEGER_set(X509_get_serialNumber(x), 1);
    // Valid from an hour ago until a day ahead, so a small difference between clocks does no harm.
    X509_gmtime_adj(X509_getm_notBefore(x), -3600);
    X509_gmtime_adj(X509_getm_notAfter(x), 86400);
    X509_set_pubkey(x, schluessel);
    X509_NAME_add_entry_by_txt(X509_get_subject_name(x), "CN", MBSTRING_ASC,
                               reinterpret_cast<const unsigned char*>("Test"), -1, -1, 0);
    // The subject is its own issuer and the key signs its own certificate. Signing comes last
    // because the signature covers the fields set before.
    X509_set_issuer_name(x, X509_get_subject_name(x));
    X509_sign(x, schluessel, EVP_sha256());
    // Certificate and private key go into one PEM text, as g_tls_certificate_new_from_pem looks
    // for both there and the server cannot do a handshake without the key.
    BIO* bio = BIO_new(BIO_s_mem());
    PEM_write_bio_X509(bio, x);
    PEM_write_bio_PrivateKey(bio, schluessel, nullptr, nullptr, 0, nullptr, nullptr);
    char* pem = nullptr;
    // The text belongs to `bio`, which therefore must live until the certificate has been read.
    const long laenge = BIO_get_mem_data(bio, &pem);
    GTlsCertificate* aus = g_tls_certificate_new_from_pem(pem, laenge, nullptr);
    BIO_free(bio);
    X509_free(x);
    EVP_PKEY_free(schluessel);
    if (!aus) throw std::runtime_error("no certificate for the test server");
    return aus;
  }

  Antworten _antworten;
  bool _tls;
  SoupServer* _server = nullptr;
};

}  // namespace ostrel
