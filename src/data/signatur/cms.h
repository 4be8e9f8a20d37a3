// The signature itself: a CMS structure over a document's bytes, its check, and its time stamp (RFC 3161).
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "data/signatur/pfx.h"
#include "grund/bytes.h"
#include "grund/zeit.h"

namespace ostrel {

using SignierteBytes = std::vector<Bytes>;  // the document without the signature's place, in pieces

struct SignaturPruefung {
  bool gueltig = false;  // speaks of the signed bytes alone
  std::string fehler;    // why it is not
  bool pruefbar = true;  // else it uses a method that is not known here, and may be valid
  std::string name, aussteller;
  std::optional<Zeitpunkt> zertifikatBis;
  bool pades = false;
  std::optional<Zeitpunkt> zeitstempel;  // of a time-stamp service
};

Bytes cmsSignieren(const SignierteBytes& daten, const Pfx& id, bool pades);
// Neither fails. The second is for signatures of SHA-1 and RSA without any structure around them.
SignaturPruefung cmsPruefen(const SignierteBytes& daten, const Bytes& cms);
SignaturPruefung pkcs1Pruefen(const SignierteBytes& daten, const Bytes& wert, const Bytes& zertifikat);

struct ZeitstempelAnfrage {
  Bytes der;
  std::string nonce;  // the reply must repeat it
};
ZeitstempelAnfrage zeitstempelAnfrage(const Bytes& cms);
// The signature with the reply's time stamp in it. Throws FormatFehler when the service refused or its stamp is wrong.
Bytes zeitstempelEinsetzen(const Bytes& cms, const Bytes& antwort, const std::string& nonce);

}  // namespace ostrel
