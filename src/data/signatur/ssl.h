// OpenSSL's objects with an owner, and what all files here need of it.
#pragma once
#include <openssl/asn1.h>
#include <openssl/bio.h>
#include <openssl/err.h>
#include <openssl/evp.h>
#include <openssl/objects.h>

#include <memory>
#include <optional>
#include <string>

#include "grund/bytes.h"
#include "grund/fehler.h"
#include "grund/zeit.h"

namespace ostrel {

template <auto frei>
struct SslFrei {
  template <class T>
  void operator()(T* zeiger) const {
    frei(zeiger);
  }
};
template <class T, auto frei>
using Ssl = std::unique_ptr<T, SslFrei<frei>>;

// Failures of OpenSSL are told by the callers: nothing may stay in its queue for the next one.
struct SslFehlerLeeren {
  ~SslFehlerLeeren() { ERR_clear_error(); }
};

inline void sslPruefen(bool gut, const char* was) {
  if (!gut) throw std::runtime_error(std::string("OpenSSL: ") + was);
}

// Reads one DER value (BER as well); what follows it is ignored. Null when it cannot be read.
template <class T, class F>
T* derLesen(F d2i, std::string_view der) {
  const auto* p = reinterpret_cast<const unsigned char*>(der.data());
  return d2i(nullptr, &p, long(der.size()));
}
template <class T, class F>
std::string derText(F i2d, const T* wert) {
  std::string aus;
  const int laenge = i2d(wert, nullptr);
  sslPruefen(laenge > 0, "DER");
  aus.resize(size_t(laenge));
  auto* p = reinterpret_cast<unsigned char*>(aus.data());
  i2d(wert, &p);
  return aus;
}

inline std::string_view sslText(const ASN1_STRING* text) {
  return {reinterpret_cast<const char*>(ASN1_STRING_get0_data(text)), size_t(ASN1_STRING_length(text))};
}
std::string oidText(const ASN1_OBJECT* objekt);  // "1.2.840.113549.1.1.1"

// The digest of a digest or HMAC identifier: SHA-1 and SHA-2. Throws FormatFehler for all others.
const EVP_MD* hashFuer(const ASN1_OBJECT* objekt);

std::optional<Zeitpunkt> zeitAus(const ASN1_TIME* zeit);

}  // namespace ostrel
