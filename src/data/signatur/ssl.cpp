/*
 * Translates OpenSSL's identifiers and times for the signature code; an unknown digest throws, an
 * unreadable time gives nullopt.
 */
#include "data/signatur/ssl.h"

#include "l10n/sprache.h"

namespace ostrel {

std::string oidText(const ASN1_OBJECT* objekt) {
  char text[128] = "";
  // The 1 asks for dotted numbers even where OpenSSL knows a name.
  OBJ_obj2txt(text, sizeof text, objekt, 1);
  return text;
}

const EVP_MD* hashFuer(const ASN1_OBJECT* objekt) {
  switch (OBJ_obj2nid(objekt)) {
    case NID_sha1:
    case NID_hmacWithSHA1:
      return EVP_sha1();
    case NID_sha256:
    case NID_hmacWithSHA256:
      return EVP_sha256();
    case NID_sha384:
    case NID_hmacWithSHA384:
      return EVP_sha384();
    case NID_sha512:
    case NID_hmacWithSHA512:
      return EVP_sha512();
    default:
      throw FormatFehler(tr("Prüfsummenverfahren {0} unbekannt", {oidText(objekt)}));
  }
}

std::optional<Zeitpunkt> zeitAus(const ASN1_TIME* zeit) {
  tm t{};
  if (!zeit || ASN1_TIME_to_tm(zeit, &t) != 1) return std::nullopt;
  // The fields are in UTC; mktime would take them for local time.
  return zeitpunktAus(timegm(&t));
}

}  // namespace ostrel
