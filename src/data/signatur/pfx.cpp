/*
 * Reads, writes and creates PKCS#12 files that hold a private key and its certificates. Pfx::lesen
 * checks the MAC, lets auspacken collect the contents of the safes in an Inhalt, and then picks
 * the certificate that fits the key. Iteration counts are charged to one Rundenvorrat per file
 * before the password work that they ask for. digitaleIdErstellen makes a self-signed certificate
 * and passes it to Pfx::schreiben, which leaves certificates unencrypted so that
 * Pfx::zertifikatOhneKennwort can read them.
 */
#include "data/signatur/pfx.h"

#include <openssl/pkcs12.h>
#include <openssl/provider.h>
#include <openssl/rand.h>
#include <openssl/rsa.h>
#include <openssl/sha.h>
#include <openssl/x509v3.h>

#include <algorithm>
#include <mutex>

#include "data/signatur/ssl.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

using Pkcs12 = Ssl<PKCS12, PKCS12_free>;
// Frees the bags along with the stack; sk_PKCS12_SAFEBAG_free would free just the stack.
struct TaschenFrei {
  void operator()(STACK_OF(PKCS12_SAFEBAG) * s) const { sk_PKCS12_SAFEBAG_pop_free(s, PKCS12_SAFEBAG_free); }
};
using Taschen = std::unique_ptr<STACK_OF(PKCS12_SAFEBAG), TaschenFrei>;
struct SafesFrei {
  void operator()(STACK_OF(PKCS7) * s) const { sk_PKCS7_pop_free(s, PKCS7_free); }
};
using Safes = std::unique_ptr<STACK_OF(PKCS7), SafesFrei>;

// Old files hide their certificates with RC2, which OpenSSL keeps in a module of its own.
void alteVerfahrenLaden() {
  static std::once_flag einmal;
  std::call_once(einmal, [] {
    OSSL_PROVIDER_load(nullptr, "default");  // asking for one by name switches off the automatic one
    OSSL_PROVIDER_load(nullptr, "legacy");
    // A failed load is no error here: files without the old ciphers can still be read. Clearing
    // the queue keeps its entry from being taken for the cause of a later failure.
    ERR_clear_error();
  });
}

// The file decides how much work its passwords are: all that it asks for counts together.
class Rundenvorrat {
 public:
  // A missing count means 1, the default in PKCS#12. ASN1_INTEGER_get answers -1 for a number too
  // large for it, which is refused as well. Testing before subtracting keeps _uebrig from going
  // below zero: of three steps with 4,000,000 rounds each, the first two leave 2,000,000 and the
  // third throws.
  void nehmen(const ASN1_INTEGER* runden) {
    const long n = runden ? ASN1_INTEGER_get(runden) : 1;
    if (n < 1 || n > _uebrig) throw FormatFehler(tr("Ungültige Iterationszahl in der Datei"));
    _uebrig -= n;
  }

 private:
  long _uebrig = 10'000'000;
};

// Before anything is decrypted.
void verfahrenPruefen(const X509_ALGOR* verfahren, Rundenvorrat& runden) {
  // Works as a list of what is allowed: a scheme that is not named in the switch throws, and so
  // does one whose parameters cannot be read.
  const ASN1_OBJECT* art = nullptr;
  X509_ALGOR_get0(&art, nullptr, nullptr, verfahren);
  const auto unbekannt = [](const ASN1_OBJECT* o) {
    return FormatFehler(tr("Verschlüsselung {0} unbekannt", {oidText(o)}));
  };
  // Null when the parameters are absent or do not parse in the given form. The caller owns the
  // result, hence the Ssl wrappers below.
  const auto parameter = [](const X509_ALGOR* a, const ASN1_ITEM* form) {
    return a->parameter ? ASN1_TYPE_unpack_sequence(form, a->parameter) : nullptr;
  };
  switch (OBJ_obj2nid(art)) {
    // These four schemes share one parameter form, salt and iteration count, so one branch serves
    // them.
    case NID_pbe_WithSHA1And3_Key_TripleDES_CBC:
    case NID_pbe_WithSHA1And2_Key_TripleDES_CBC:
    case NID_pbe_WithSHA1And128BitRC2_CBC:
    case NID_pbe_WithSHA1And40BitRC2_CBC: {
      const Ssl<PBEPARAM, PBEPARAM_free> p(static_cast<PBEPARAM*>(parameter(verfahren, ASN1_ITEM_rptr(PBEPARAM))));
      if (!p) throw unbekannt(art);
      return runden.nehmen(p->iter);
    }
    case NID_pbes2: {
      // PBES2 nests its parameters: the outer ones name the key derivation, and the iteration
      // count stands in the parameters of that.
      const Ssl<PBE2PARAM, PBE2PARAM_free> p(static_cast<PBE2PARAM*>(parameter(verfahren, ASN1_ITEM_rptr(PBE2PARAM))));
      if (!p) throw unbekannt(art);
      if (OBJ_obj2nid(p->keyfunc->algorithm) != NID_id_pbkdf2) throw FormatFehler(tr("Nur PBKDF2 wird unterstützt"));
      const Ssl<PBKDF2PARAM, PBKDF2PARAM_free> k(
          static_cast<PBKDF2PARAM*>(parameter(p->keyfunc, ASN1_ITEM_rptr(PBKDF2PARAM))));
      if (!k) throw unbekannt(art);
      return runden.nehmen(k->iter);
    }
    default:
      throw unbekannt(art);
  }
}

// Key type and named curve are looked at before EVP_PKCS82PKEY, so that an unsupported key is
// reported by its OID and not as a wrong password.
std::shared_ptr<evp_pkey_st> schluesselAus(const PKCS8_PRIV_KEY_INFO* info) {
  const X509_ALGOR* verfahren = nullptr;
  PKCS8_pkey_get0(nullptr, nullptr, nullptr, &verfahren, info);
  const ASN1_OBJECT* art = nullptr;
  const void* wert = nullptr;
  int wertArt = 0;
  X509_ALGOR_get0(&art, &wertArt, &wert, verfahren);
  const int nid = OBJ_obj2nid(art);
  if (nid != NID_rsaEncryption && nid != NID_X9_62_id_ecPublicKey)
    throw FormatFehler(tr("Schlüsselart {0} wird nicht unterstützt", {oidText(art)}));
  if (nid == NID_X9_62_id_ecPublicKey && wertArt == V_ASN1_OBJECT) {
    const auto* kurve = static_cast<const ASN1_OBJECT*>(wert);
    constexpr int kurven[] = {NID_X9_62_prime256v1, NID_secp384r1,       NID_secp521r1,
                              NID_brainpoolP256r1,  NID_brainpoolP384r1, NID_brainpoolP512r1};
    if (std::ranges::find(kurven, OBJ_obj2nid(kurve)) == std::end(kurven))
      throw FormatFehler(tr("Elliptische Kurve {0} wird nicht unterstützt", {oidText(kurve)}));
  }
  EVP_PKEY* schluessel = EVP_PKCS82PKEY(info);
  if (!schluessel) throw FormatFehler(tr("Kennwort falsch oder Datei beschädigt"));
  // The shared pointer takes over the new key and frees it with the last copy.
  return {schluessel, EVP_PKEY_free};
}

// A safe may name its kind and hold nothing.
Taschen offeneTaschen(PKCS7* safe) {
  // Null is also the answer for other kinds of safe. Pfx::lesen takes null for an error, while
  // zertifikatOhneKennwort passes over such a safe.
  return Taschen(PKCS7_type_is_data(safe) && safe->d.data ? PKCS12_unpack_p7data(safe) : nullptr);
}

// Gathered over all safes of a file, because key and certificates often lie in different ones.
struct Inhalt {
  std::shared_ptr<evp_pkey_st> schluessel;  // the first one
  std::string kennung;                      // its localKeyID
  std::vector<std::pair<std::string, Zertifikat>> zertifikate;
};

// Empty when the bag has no such mark. Pfx::lesen must therefore not take two empty marks for a
// match.
std::string kennungVon(const PKCS12_SAFEBAG* tasche) {
  const ASN1_TYPE* wert = PKCS12_SAFEBAG_get0_attr(tasche, NID_localKeyID);
  return wert && wert->type == V_ASN1_OCTET_STRING ? std::string(sslText(wert->value.octet_string)) : "";
}

// The first key wins. Later key bags are skipped before their scheme is checked, so they neither
// use up rounds nor cause errors. Bags of other kinds are ignored.
void auspacken(const STACK_OF(PKCS12_SAFEBAG) * taschen, const std::string& kennwort, Rundenvorrat& runden,
               Inhalt& aus) {
  const int laenge = int(kennwort.size());
  for (int i = 0; i < sk_PKCS12_SAFEBAG_num(taschen); ++i) {
    PKCS12_SAFEBAG* tasche = sk_PKCS12_SAFEBAG_value(taschen, i);
    switch (PKCS12_SAFEBAG_get_nid(tasche)) {
      case NID_keyBag:
        if (aus.schluessel) break;
        aus.schluessel = schluesselAus(PKCS12_SAFEBAG_get0_p8inf(tasche));
        aus.kennung = kennungVon(tasche);
        break;
      case NID_pkcs8ShroudedKeyBag: {
        if (aus.schluessel) break;
        const X509_ALGOR* verfahren = nullptr;
        X509_SIG_get0(PKCS12_SAFEBAG_get0_pkcs8(tasche), &verfahren, nullptr);
        // Must stand before the decryption, which runs as many rounds as the file asks for.
        verfahrenPruefen(verfahren, runden);
        const Ssl<PKCS8_PRIV_KEY_INFO, PKCS8_PRIV_KEY_INFO_free> info(
            PKCS12_decrypt_skey(tasche, kennwort.c_str(), laenge));
        if (!info) throw FormatFehler(tr("Kennwort falsch oder Datei beschädigt"));
        aus.schluessel = schluesselAus(info.get());
        aus.kennung = kennungVon(tasche);
        break;
      }
      case NID_certBag:
        if (PKCS12_SAFEBAG_get_bag_nid(tasche) != NID_x509Certificate) break;
        // The call gives a reference of its own, so the certificate outlives the bag and the safe.
        if (X509* x = PKCS12_SAFEBAG_get1_cert(tasche))
          aus.zertifikate.emplace_back(kennungVon(tasche), Zertifikat{{x, X509_free}});
        break;
      default:
        break;
    }
  }
}

bool macStimmt(PKCS12* p12, const std::string& kennwort, Rundenvorrat& vorrat) {
  const ASN1_INTEGER* runden = nullptr;
  const X509_ALGOR* verfahren = nullptr;
  PKCS12_get0_mac(nullptr, &verfahren, nullptr, &runden, p12);
  // Charged before the MAC is computed, as that is where the rounds are spent.
  vorrat.nehmen(runden);
  // hashFuer is called just for its throw: an unknown hash is then reported as such and not as a
  // wrong password.
  const ASN1_OBJECT* hash = nullptr;
  X509_ALGOR_get0(&hash, nullptr, nullptr, verfahren);
  (void)hashFuer(hash);
  // An empty password stands in some files as two zero bytes, in others as nothing at all.
  return PKCS12_verify_mac(p12, kennwort.c_str(), int(kennwort.size())) == 1 ||
         (kennwort.empty() && PKCS12_verify_mac(p12, nullptr, 0) == 1);
}

// The common name, else the organization, else an empty text. An entry that cannot be turned into
// UTF-8 is passed over like a missing one.
std::string namensteil(const X509_NAME* name) {
  for (const int art : {NID_commonName, NID_organizationName}) {
    const int stelle = X509_NAME_get_index_by_NID(name, art, -1);
    if (stelle < 0) continue;
    unsigned char* text = nullptr;
    const int laenge = ASN1_STRING_to_UTF8(&text, X509_NAME_ENTRY_get_data(X509_NAME_get_entry(name, stelle)));
    if (laenge < 0) continue;
    std::string aus(reinterpret_cast<char*>(text), size_t(laenge));
    // ASN1_STRING_to_UTF8 allocates the text, so it is copied and then given back. With a negative
    // length there is nothing to free.
    OPENSSL_free(text);
    return aus;
  }
  return {};
}

void namensteilDazu(X509_NAME* name, int art, int form, const std::string& text) {
  const std::string t = getrimmt(text);
  // A field left blank gets no entry in the name at all.
  if (t.empty()) return;
  // Given as it is to stand there: OpenSSL would refuse names of more than 64 characters.
  sslPruefen(X509_NAME_add_entry_by_NID(name, art, form, reinterpret_cast<const unsigned char*>(t.data()),
                                        int(t.size()), -1, 0) == 1,
             "Name");
}

void erweiterung(X509* zertifikat, int art, const char* wert) {
  // X509_add_ext stores a copy, so the extension made here is still freed at the end of the
  // function.
  const Ssl<X509_EXTENSION, X509_EXTENSION_free> e(X509V3_EXT_conf_nid(nullptr, nullptr, art, wert));
  sslPruefen(e && X509_add_ext(zertifikat, e.get(), -1) == 1, "Erweiterung");
}

// Five years later on the same day and hour.
std::time_t ablauf(std::time_t ab) {
  // Calculated in UTC. timegm carries over days that do not exist: 29 February 2024, 13:45:10
  // becomes 1 March 2029, 13:00:00.
  tm t{};
  gmtime_r(&ab, &t);
  t.tm_year += 5;
  t.tm_min = t.tm_sec = 0;
  return timegm(&t);
}

}  // namespace

std::string Zertifikat::name() const { return namensteil(X509_get_subject_name(x509.get())); }
std::string Zertifikat::ausstellerName() const { return namensteil(X509_get_issuer_name(x509.get())); }
std::optional<Zeitpunkt> Zertifikat::gueltigAb() const { return zeitAus(X509_get0_notBefore(x509.get())); }
std::optional<Zeitpunkt> Zertifikat::gueltigBis() const { return zeitAus(X509_get0_notAfter(x509.get())); }

Pfx Pfx::lesen(const Bytes& datei, const Kennwort& kennwort) {
  const SslFehlerLeeren leeren;
  alteVerfahrenLaden();
  const Pkcs12 p12(derLesen<PKCS12>(d2i_PKCS12, datei.text()));
  if (!p12) throw FormatFehler(tr("Keine lesbare Zertifikatsdatei"));
  // Null when the outer content is not plain data, as in files that are protected by a signature
  // and not by a password.
  const Safes safes(PKCS12_unpack_authsafes(p12.get()));
  if (!safes) throw FormatFehler(tr("PFX mit Public-Key-Schutz wird nicht unterstützt"));
  const std::string& wort = kennwort.text();
  // One budget for the whole file: MAC, encrypted safes and key bag all draw on it.
  Rundenvorrat runden;
  // With a MAC a wrong password shows up here. A file without one goes on, and the decryption
  // below has to notice it.
  if (PKCS12_mac_present(p12.get()) && !macStimmt(p12.get(), wort, runden)) throw FormatFehler(tr("Kennwort falsch"));

  Inhalt inhalt;
  for (int i = 0; i < sk_PKCS7_num(safes.get()); ++i) {
    PKCS7* safe = sk_PKCS7_value(safes.get(), i);
    Taschen taschen;
    if (PKCS7_type_is_data(safe)) {
      taschen = offeneTaschen(safe);
    } else if (PKCS7_type_is_encrypted(safe) && safe->d.encrypted && safe->d.encrypted->enc_data) {
      verfahrenPruefen(safe->d.encrypted->enc_data->algorithm, runden);
      taschen.reset(PKCS12_unpack_p7encdata(safe, wort.c_str(), int(wort.size())));
    } else {
      continue;
    }
    // Null covers a failed decryption as well as a plain safe without content.
    if (!taschen) throw FormatFehler(tr("Kennwort falsch oder Datei beschädigt"));
    auspacken(taschen.get(), wort, runden, inhalt);
  }
  if (!inhalt.schluessel) throw FormatFehler(tr("Kein privater Schlüssel in der PFX-Datei"));

  // The file may mark the certificate, but what counts is that the key fits.
  auto eigenes = inhalt.zertifikate.end();
  // The first fitting certificate is taken, and a fitting one with the key's mark replaces it. If
  // A does not fit, B fits and C fits with the mark, the choice goes from B to C.
  for (auto z = inhalt.zertifikate.begin(); z != inhalt.zertifikate.end(); ++z) {
    if (X509_check_private_key(z->second.x509.get(), inhalt.schluessel.get()) != 1) continue;
    const bool markiert = !inhalt.kennung.empty() && z->first == inhalt.kennung;
    if (eigenes == inhalt.zertifikate.end() || markiert) eigenes = z;
  }
  if (eigenes == inhalt.zertifikate.end()) throw FormatFehler(tr("Kein Zertifikat zum Schlüssel in der PFX-Datei"));
  Pfx aus{inhalt.schluessel, eigenes->second, {}};
  // All others go into the chain in file order, whether or not they have to do with the key.
  for (auto z = inhalt.zertifikate.begin(); z != inhalt.zertifikate.end(); ++z) {
    if (z != eigenes) aus.kette.push_back(z->second);
  }
  return aus;
}

Bytes Pfx::schreiben(const Kennwort& kennwort) const {
  const SslFehlerLeeren leeren;
  const char* wort = kennwort.text().c_str();
  const std::string der = derText(i2d_X509, zertifikat.x509.get());
  unsigned char kennung[SHA_DIGEST_LENGTH];
  // The SHA-1 sum of the certificate serves as localKeyID. Both bags get the same one, and by it
  // lesen recognises the pair.
  SHA1(reinterpret_cast<const unsigned char*>(der.data()), der.size(), kennung);

  const Taschen taschen(sk_PKCS12_SAFEBAG_new_null());
  const auto dazu = [&](PKCS12_SAFEBAG* tasche) {
    // Pushed first: from then on the stack owns the bag and frees it even if the next step fails.
    sslPruefen(tasche && sk_PKCS12_SAFEBAG_push(taschen.get(), tasche) > 0, "PKCS#12");
    sslPruefen(PKCS12_add_localkeyid(tasche, kennung, sizeof kennung) == 1, "PKCS#12");
  };
  // The certificate goes in first, so it is the first one that zertifikatOhneKennwort meets.
  dazu(PKCS12_SAFEBAG_create_cert(zertifikat.x509.get()));
  const Ssl<PKCS8_PRIV_KEY_INFO, PKCS8_PRIV_KEY_INFO_free> info(EVP_PKEY2PKCS8(schluessel.get()));
  sslPruefen(info != nullptr, "PKCS#8");
  unsigned char salz[16];
  sslPruefen(RAND_bytes(salz, sizeof salz) == 1, "Zufall");
  // Just the key is encrypted. The length -1 makes OpenSSL measure the password up to its zero
  // byte.
  dazu(PKCS12_SAFEBAG_create_pkcs8_encrypt(NID_aes_256_cbc, wort, -1, salz, sizeof salz, 10'000, info.get()));

  // The certificate stays readable without the password: lists show its name.
  STACK_OF(PKCS7)* roh = nullptr;
  // The -1 asks for a safe without encryption. PKCS12_add_safe creates the stack in roh, as it
  // starts out null.
  const bool gut = PKCS12_add_safe(&roh, taschen.get(), -1, 0, nullptr) == 1;
  // Takes over roh before gut is tested, so the stack is freed on failure too.
  const Safes safes(roh);
  sslPruefen(gut, "PKCS#12");
  const Pkcs12 p12(PKCS12_add_safes(safes.get(), 0));
  // Null as salt makes OpenSSL draw 16 random bytes. Reading the file back costs 2,048 rounds for
  // the MAC and 10,000 for the key, 12,048 of the 10,000,000 that Rundenvorrat allows.
  sslPruefen(p12 && PKCS12_set_mac(p12.get(), wort, -1, nullptr, 16, 2048, EVP_sha256()) == 1, "PKCS#12");
  return derText(i2d_PKCS12, p12.get());
}

// Answers the first X.509 certificate in an unencrypted safe, without checking the MAC or whether
// it fits the key. Unreadable files and those that encrypt their certificates give nullopt.
std::optional<Zertifikat> Pfx::zertifikatOhneKennwort(const Bytes& datei) {
  const SslFehlerLeeren leeren;
  const Pkcs12 p12(derLesen<PKCS12>(d2i_PKCS12, datei.text()));
  const Safes safes(p12 ? PKCS12_unpack_authsafes(p12.get()) : nullptr);
  for (int i = 0; safes && i < sk_PKCS7_num(safes.get()); ++i) {
    PKCS7* safe = sk_PKCS7_value(safes.get(), i);
    const Taschen taschen = offeneTaschen(safe);
    for (int k = 0; taschen && k < sk_PKCS12_SAFEBAG_num(taschen.get()); ++k) {
      const PKCS12_SAFEBAG* tasche = sk_PKCS12_SAFEBAG_value(taschen.get(), k);
      if (PKCS12_SAFEBAG_get_nid(tasche) != NID_certBag) continue;
      if (X509* x = PKCS12_SAFEBAG_get1_cert(tasche)) return Zertifikat{{x, X509_free}};
    }
  }
  return std::nullopt;
}

Bytes digitaleIdErstellen(const std::string& name, const std::string& organisation, const std::string& email,
                          const Kennwort& kennwort, Zeitpunkt jetzt) {
  const SslFehlerLeeren leeren;
  // The address is stored as an IA5String, which holds ASCII alone. The cast matters where char is
  // signed: bytes from 0x80 up would be negative and pass the test.
  if (std::ranges::any_of(email, [](char c) { return static_cast<unsigned char>(c) > 126; }))
    throw FormatFehler(tr("Ungültige E-Mail-Adresse"));
  Pfx id{{EVP_RSA_gen(2048), EVP_PKEY_free}, {{X509_new(), X509_free}}, {}};
  X509* x = id.zertifikat.x509.get();
  sslPruefen(id.schluessel && x, "RSA");

  unsigned char zufall[15];
  sslPruefen(RAND_bytes(zufall, sizeof zufall) == 1, "Zufall");
  const Ssl<BIGNUM, BN_free> nummer(BN_bin2bn(zufall, sizeof zufall, nullptr));
  // Adding 1 rules out zero: 15 random bytes give a serial number from 1 to 2^120, positive and
  // well within the 20 bytes that X.509 certificates may use.
  sslPruefen(nummer && BN_add_word(nummer.get(), 1) == 1 &&
                 BN_to_ASN1_INTEGER(nummer.get(), X509_get_serialNumber(x)) != nullptr,
             "Seriennummer");
  X509_set_version(x, X509_VERSION_3);
  X509_NAME* inhaber = X509_get_subject_name(x);
  namensteilDazu(inhaber, NID_commonName, V_ASN1_UTF8STRING, name);
  namensteilDazu(inhaber, NID_organizationName, V_ASN1_UTF8STRING, organisation);
  namensteilDazu(inhaber, NID_pkcs9_emailAddress, V_ASN1_IA5STRING, email);
  // Issuer and subject are the same, as the certificate is self-signed. The name is copied here,
  // so its parts must be complete before this call.
  X509_set_issuer_name(x, inhaber);
  const std::time_t ab = std::chrono::system_clock::to_time_t(jetzt);
  sslPruefen(ASN1_TIME_set(X509_getm_notBefore(x), ab) && ASN1_TIME_set(X509_getm_notAfter(x), ablauf(ab)), "Zeit");
  X509_set_pubkey(x, id.schluessel.get());
  erweiterung(x, NID_key_usage, "critical,digitalSignature,nonRepudiation");
  erweiterung(x, NID_basic_constraints, "CA:FALSE");
  // Signing comes last because it covers everything set above; a later change would make the
  // signature invalid. X509_sign answers the signature's size, hence the test for more than 0.
  sslPruefen(X509_sign(x, id.schluessel.get(), EVP_sha256()) > 0, "Zertifikat");
  return id.schreiben(kennwort);
}

Aufgabe<Bytes> digitaleIdErstellen(std::string name, std::string organisation, std::string email, Kennwort kennwort) {
  // The time is taken when the lambda is built, so validity starts at the request and not when the
  // background work gets its turn. The lambda holds copies of the arguments.
  co_return co_await imHintergrund(
      [=, jetzt = jetzt()] { return digitaleIdErstellen(name, organisation, email, kennwort, jetzt); });
}

}  // namespace ostrel
