// Digital IDs: a private key and its certificate in a PKCS#12 file, protected by a password.
#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "data/signatur/kennwort.h"
#include "grund/aufgabe.h"
#include "grund/bytes.h"
#include "grund/zeit.h"

struct evp_pkey_st;  // OpenSSL's types
struct x509_st;

namespace ostrel {

struct Zertifikat {
  std::shared_ptr<x509_st> x509;

  std::string name() const;  // the common name, else the organisation, else empty
  std::string ausstellerName() const;
  std::optional<Zeitpunkt> gueltigAb() const;
  std::optional<Zeitpunkt> gueltigBis() const;
};

struct Pfx {
  std::shared_ptr<evp_pkey_st> schluessel;
  Zertifikat zertifikat;  // the one that belongs to the key
  std::vector<Zertifikat> kette;

  // Throws FormatFehler with a text for the user. Slow by intent of the format: not for the user-interface thread.
  static Pfx lesen(const Bytes& datei, const Kennwort& kennwort);
  Bytes schreiben(const Kennwort& kennwort) const;
  // For lists: what can be seen without the password. Most files hide their certificates.
  static std::optional<Zertifikat> zertifikatOhneKennwort(const Bytes& datei);
};

// A self-signed ID with a new RSA key, as a file.
Aufgabe<Bytes> digitaleIdErstellen(std::string name, std::string organisation, std::string email, Kennwort kennwort);
Bytes digitaleIdErstellen(const std::string& name, const std::string& organisation, const std::string& email,
                          const Kennwort& kennwort, Zeitpunkt jetzt);

}  // namespace ostrel
