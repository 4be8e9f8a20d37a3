/*
 * Downloads a JSON description of the newest program version, compares it with the running one and
 * returns a result with a state and perhaps details. updatePruefen fetches the text and hands it
 * to updateLesen, which reads the fields and rebuilds, through updateSignaturText, the exact
 * string that the signature has to cover. The digest stays only if updateSignaturPruefen accepts
 * that string under the key kept in Hersteller; otherwise the update is still reported, with an
 * empty digest. A default UpdateErgebnis means fehler, so a bare {} is how a failure is returned.
 */
#include "data/plattform/update.h"

#include <openssl/bn.h>
#include <openssl/ecdsa.h>
#include <openssl/evp.h>
#include <openssl/param_build.h>

#include <array>
#include <charconv>
#include <cmath>
#include <memory>

#include "data/netz/http.h"
#include "data/plattform/hersteller.h"
#include "grund/fehler.h"
#include "grund/json.h"
#include "grund/text.h"
#include "grund/version.h"

namespace ostrel {
namespace {

constexpr int64_t GRENZE = 256 << 10;
constexpr int ZEIT_MS = 8000;

// Turns a C release function into a deleter type, so that the OpenSSL objects below are released
// on each early return.
template <auto frei>
struct Los {
  template <class T>
  void operator()(T* t) const {
    frei(t);
  }
};

std::optional<std::string> ausHex(std::string_view hex) {
  if (hex.size() % 2) return {};
  std::string aus;
  for (size_t i = 0; i < hex.size(); i += 2) {
    unsigned wert = 0;
    const char* ende = hex.data() + i + 2;
    // from_chars stops at the first character it can't read: "4g" would pass as 4 if the end were
    // not compared too.
    if (const auto r = std::from_chars(hex.data() + i, ende, wert, 16); r.ec != std::errc() || r.ptr != ende) return {};
    aus += char(wert);
  }
  return aus;
}

std::unique_ptr<EVP_PKEY, Los<EVP_PKEY_free>> schluessel() {
  const auto punkt = ausHex(Hersteller::instanz().schluessel);
  // An uncompressed P-256 point has 65 bytes: one for the format and 32 for each coordinate.
  if (!punkt || punkt->size() != 65) return nullptr;
  const std::unique_ptr<OSSL_PARAM_BLD, Los<OSSL_PARAM_BLD_free>> bau(OSSL_PARAM_BLD_new());
  OSSL_PARAM_BLD_push_utf8_string(bau.get(), "group", "prime256v1", 0);
  // The builder only refers to these bytes until OSSL_PARAM_BLD_to_param copies them, so punkt
  // must live until then.
  OSSL_PARAM_BLD_push_octet_string(bau.get(), "pub", punkt->data(), punkt->size());
  const std::unique_ptr<OSSL_PARAM, Los<OSSL_PARAM_free>> angaben(OSSL_PARAM_BLD_to_param(bau.get()));
  const std::unique_ptr<EVP_PKEY_CTX, Los<EVP_PKEY_CTX_free>> kontext(
      EVP_PKEY_CTX_new_from_name(nullptr, "EC", nullptr));
  EVP_PKEY* aus = nullptr;
  if (EVP_PKEY_fromdata_init(kontext.get()) <= 0 ||
      EVP_PKEY_fromdata(kontext.get(), &aus, EVP_PKEY_PUBLIC_KEY, angaben.get()) <= 0)
    return nullptr;
  return std::unique_ptr<EVP_PKEY, Los<EVP_PKEY_free>>(aus);
}

// Takes up to three numbers, without what follows a '+': "0.70.1+5" gives 0, 70, 1. Missing parts,
// unreadable ones and numbers too large for an int stay 0; a fourth part is ignored.
std::array<int, 3> teileVon(std::string_view version) {
  std::array<int, 3> aus{};
  const auto teile = geteilt(version.substr(0, version.find('+')), ".");
  for (size_t i = 0; i < aus.size() && i < teile.size(); ++i) {
    int zahl = 0;
    const char* ende = teile[i].data() + teile[i].size();
    if (std::from_chars(teile[i].data(), ende, zahl).ptr == ende) aus[i] = zahl;
  }
  return aus;
}

bool updateSignaturPruefen(const std::string& text, std::string_view signatur) {
  // The signature comes as 128 hex digits, r and then s with 32 bytes each. OpenSSL verifies the
  // DER form, hence the conversion below.
  const auto rs = signatur.size() == 128 ? ausHex(signatur) : std::nullopt;
  const auto key = schluessel();
  if (!rs || !key) return false;
  const std::unique_ptr<ECDSA_SIG, Los<ECDSA_SIG_free>> sig(ECDSA_SIG_new());
  const auto* roh = reinterpret_cast<const unsigned char*>(rs->data());
  // On success sig owns both numbers and frees them with itself.
  if (!ECDSA_SIG_set0(sig.get(), BN_bin2bn(roh, 32, nullptr), BN_bin2bn(roh + 32, 32, nullptr))) return false;
  unsigned char* der = nullptr;
  // With a null pointer given, i2d_ECDSA_SIG allocates the buffer. It is needed until the check is
  // done, so the result waits in gut while der is freed.
  const int laenge = i2d_ECDSA_SIG(sig.get(), &der);
  if (laenge <= 0) return false;
  const std::unique_ptr<EVP_MD_CTX, Los<EVP_MD_CTX_free>> pruefer(EVP_MD_CTX_new());
  const bool gut = EVP_DigestVerifyInit(pruefer.get(), nullptr, EVP_sha256(), nullptr, key.get()) == 1 &&
                   EVP_DigestVerify(pruefer.get(), der, size_t(laenge),
                                    reinterpret_cast<const unsigned char*>(text.data()), text.size()) == 1;
  OPENSSL_free(der);
  return gut;
}

}  // namespace

bool updateMoeglich() { return !Hersteller::instanz().updateAdresse.empty(); }

Aufgabe<UpdateErgebnis> updatePruefen() {
  if (!updateMoeglich()) co_return UpdateErgebnis{};
  try {
    const auto antwort = co_await begrenztHolen(HttpKlient(), Hersteller::instanz().updateAdresse, GRENZE, ZEIT_MS);
    if (antwort.status == 200) co_return updateLesen(antwort.koerper.text());
  } catch (const std::exception&) {
    // No connection is nothing to report: the controls say that the check was not possible.
  }
  co_return UpdateErgebnis{};
}

UpdateErgebnis updateLesen(std::string_view beschreibung) {
  const auto j = istUtf8(beschreibung) ? jsonLesen(beschreibung) : std::nullopt;
  if (!j || !j->is_object() || !jsonFeld(*j, "version")) return {};
  try {
    UpdateInfo info{.version = textFeld(*j, "version"), .hinweis = textFeld(*j, "hinweis")};
    // An unreadable version counts as 0.0.0 and so ends here too.
    if (versionVergleichen(info.version) <= 0) return {UpdateStand::aktuell};
    // "linux" goes before "download". Either may be a plain address, which leaves size and digest
    // unset, or an object.
    const Json* eintrag = jsonFeld(*j, "linux");
    if (!eintrag) eintrag = jsonFeld(*j, "download");
    if (eintrag && eintrag->is_string()) info.download = eintrag->get<std::string>();
    if (eintrag && eintrag->is_object()) {
      const double groesse = zahlFeld(*eintrag, "groesse");
      // Written as a negation so that NaN is refused as well. The limit keeps the conversion to
      // int64_t defined; fractions are cut off, 1234.9 becomes 1234.
      if (!(std::abs(groesse) < 1e15)) return {};
      info.download = textFeld(*eintrag, "url");
      info.groesse = int64_t(groesse);
      info.sha256 = kleinAscii(textFeld(*eintrag, "sha256"));
      const std::string signatur = textFeld(*eintrag, "signatur");
      // The signed text is built from info, so address, size and lower-case digest have to be in
      // place before this line.
      if (!info.sha256.empty() && !updateSignaturPruefen(updateSignaturText(info), signatur)) info.sha256.clear();
    }
    return {UpdateStand::neu, std::move(info)};
  } catch (const FormatFehler&) {
    return {};
  }
}

// Only the sign counts: the result is the difference of the first parts that differ. Against
// 0.70.0, "0.69.12" gives 69 - 70 = -1.
int versionVergleichen(std::string_view version) {
  const auto neu = teileVon(version), eigene = teileVon(VERSION);
  for (size_t i = 0; i < neu.size(); ++i)
    if (neu[i] != eigene[i]) return neu[i] - eigene[i];
  return 0;
}

// Has to match byte for byte what was signed, so order, separators and the fixed words can't
// change without making existing signatures fail. "linux" stands here even if the entry came from
// "download"; hinweis is not covered.
std::string updateSignaturText(const UpdateInfo& info) {
  return "ostrel-update-1|" + info.version + "|linux|" + info.download + "|" + info.sha256 + "|" +
         std::to_string(info.groesse);
}

}  // namespace ostrel
