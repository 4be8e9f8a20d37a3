// The description of a newer version, and who may vouch for its download.
#include "data/plattform/update.h"

#include <gtest/gtest.h>
#include <openssl/ecdsa.h>
#include <openssl/evp.h>

#include "data/plattform/hersteller.h"
#include "grund/text.h"

using namespace ostrel;

namespace {

TEST(Update, ComparesVersions) {
  // The signs hold while VERSION is 0.70.0, so a new release number needs new cases. "neu" and the
  // empty text count as 0.0.0.
  const std::pair<const char*, int> faelle[] = {{"0.70.0", 0},   {"0.70", 0},     {"0.70.1+5", 1}, {"1", 1},
                                                {"0.69.12", -1}, {"0.70.0.9", 0}, {"neu", -1},     {"", -1}};
  for (const auto& [version, vorzeichen] : faelle) {
    const int v = versionVergleichen(version);
    EXPECT_EQ((v > 0) - (v < 0), vorzeichen) << version;
  }
}

TEST(Update, ReadsDescriptions) {
  const auto stand = [](const char* text) { return updateLesen(text).stand; };
  EXPECT_EQ(stand(R"({"version":"0.70.0"})"), UpdateStand::aktuell);
  EXPECT_EQ(stand("[]"), UpdateStand::fehler);
  EXPECT_EQ(stand(R"({"version":1})"), UpdateStand::fehler);
  EXPECT_EQ(stand(R"({"version":"9","linux":{"url":5}})"), UpdateStand::fehler);
  // Not a raw string, so that \xff becomes a single byte, one that UTF-8 never contains.
  EXPECT_EQ(stand("{\"version\":\"9\xff\"}"), UpdateStand::fehler);
  const auto info = updateLesen(R"({"version":"9","linux":"https://a.example/x","hinweis":"Neu"})").info;
  ASSERT_TRUE(info);
  EXPECT_EQ(info->download + info->hinweis, "https://a.example/xNeu");
}

// Signs with a key pair made here, whose public half goes into the shared Hersteller instance and
// stays there after the test.
TEST(Update, KeepsADigestOnlyWithTheMakersSignature) {
  EVP_PKEY* schluessel = EVP_EC_gen("P-256");
  unsigned char* punkt = nullptr;
  const size_t laenge = EVP_PKEY_get1_encoded_public_key(schluessel, &punkt);
  Hersteller::instanz().schluessel = hexText({reinterpret_cast<const char*>(punkt), laenge});
  OPENSSL_free(punkt);

  const UpdateInfo info{
      .version = "9", .download = "https://a.example/x", .groesse = 1234, .sha256 = std::string(64, 'a')};
  const std::string text = updateSignaturText(info);
  EVP_MD_CTX* c = EVP_MD_CTX_new();
  EVP_DigestSignInit(c, nullptr, EVP_sha256(), nullptr, schluessel);
  // A DER signature for P-256 takes at most 72 bytes.
  unsigned char der[80];
  size_t n = sizeof der;
  ASSERT_EQ(EVP_DigestSign(c, der, &n, reinterpret_cast<const unsigned char*>(text.data()), text.size()), 1);
  const unsigned char* ende = der;
  ECDSA_SIG* sig = d2i_ECDSA_SIG(nullptr, &ende, long(n));
  unsigned char rs[64];
  // Padding keeps leading zero bytes. Without it a short r would move s away from byte 32, where
  // updateSignaturPruefen splits the two.
  BN_bn2binpad(ECDSA_SIG_get0_r(sig), rs, 32);
  BN_bn2binpad(ECDSA_SIG_get0_s(sig), rs + 32, 32);
  const std::string signatur = hexText({reinterpret_cast<const char*>(rs), 64});
  ECDSA_SIG_free(sig);
  EVP_MD_CTX_free(c);
  EVP_PKEY_free(schluessel);

  // The digest is sent in capitals while the signed text has small letters, so a match also shows
  // that it is lowered before the check.
  const auto digest = [&](const std::string& s, const char* groesse) {
    return updateLesen(R"({"version":"9","linux":{"url":"https://a.example/x","groesse":)" + std::string(groesse) +
                       R"(,"sha256":")" + std::string(64, 'A') + R"(","signatur":")" + s + "\"}}")
        .info->sha256;
  };
  // The size is cut to 1234 before the signed text is rebuilt, so the signature still fits.
  EXPECT_EQ(digest(signatur, "1234.9"), info.sha256);
  // One byte more changes the signed text: the version is still reported, but its digest is
  // emptied.
  EXPECT_EQ(digest(signatur, "1235"), "");
  // With 127 digits the signature fails on its length alone.
  EXPECT_EQ(digest(signatur.substr(1), "1234"), "");
}

}  // namespace
