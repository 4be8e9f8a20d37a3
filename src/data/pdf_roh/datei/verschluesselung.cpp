/*
 * Opens and creates the password encryption of PDF files and applies it to their strings and
 * streams. PdfSchutz::oeffnen() turns /Encrypt and a password into the file key: by MD5 and RC4 in
 * Alt for revisions 2 to 4, by salted hashes that unwrap a stored key for 5 and 6. neu() draws a
 * random key and wraps it once for each of the two passwords. Both leave it in _schluessel, from
 * which schluesselFuer() gets the key for an object, so data must be decrypted and encrypted under
 * the number and generation of the object it stands in.
 */
#include "data/pdf_roh/datei/verschluesselung.h"

#include <openssl/evp.h>
#include <openssl/rand.h>

#include <algorithm>
#include <numeric>

#include "data/pdf_roh/datei/pdf_roh.h"
#include "grund/text.h"

namespace ostrel {

namespace {

using Verfahren = PdfSchutz::Verfahren;

// Keys, salts and initial vectors are drawn here, so a failing generator throws instead of
// returning the zeros that the string starts with.
std::string zufallsBytes(size_t n) {
  std::string aus(n, '\0');
  if (RAND_bytes(reinterpret_cast<unsigned char*>(aus.data()), int(n)) != 1) {
    throw std::runtime_error("Kein Zufall vom System");
  }
  return aus;
}

// Returns raw bytes, as many as the digest has: 16 for MD5, and 32, 48 or 64 for SHA-256, SHA-384
// and SHA-512.
std::string pruefsumme(const EVP_MD* art, std::string_view daten) {
  unsigned char aus[EVP_MAX_MD_SIZE];
  unsigned laenge = 0;
  if (EVP_Digest(daten.data(), daten.size(), aus, &laenge, art, nullptr) != 1) throw std::runtime_error("EVP_Digest");
  return {reinterpret_cast<char*>(aus), laenge};
}

std::string md5(std::string_view daten) { return pruefsumme(EVP_md5(), daten); }

// OpenSSL offers RC4 only through a provider that systems may lack; files of old still need it.
std::string rc4(std::string_view schluessel, std::string_view daten) {
  uint8_t s[256];
  std::iota(s, s + 256, uint8_t{0});
  // The key is repeated over the 256 steps and must not be empty, as its size is the divisor. The
  // cast keeps key bytes above 127 from counting as negative.
  for (unsigned i = 0, j = 0; i < 256; ++i) {
    j = (j + s[i] + uint8_t(schluessel[i % schluessel.size()])) & 255;
    std::swap(s[i], s[j]);
  }
  std::string aus(daten);
  unsigned i = 0, j = 0;
  for (char& z : aus) {
    i = (i + 1) & 255;
    j = (j + s[i]) & 255;
    std::swap(s[i], s[j]);
    // The key stream is only XORed onto the data, so the same call encrypts and decrypts.
    z = char(z ^ s[(s[i] + s[j]) & 255]);
  }
  return aus;
}

enum class Richtung { hin, zurueck };

// AES without padding; the key's length chooses the kind. `iv` empty: ECB.
std::string aes(Richtung richtung, std::string_view schluessel, std::string_view iv, std::string_view daten) {
  // Fetched once, at the first call, and kept until the program ends.
  static EVP_CIPHER* const cbc128 = EVP_CIPHER_fetch(nullptr, "AES-128-CBC", nullptr);
  static EVP_CIPHER* const cbc256 = EVP_CIPHER_fetch(nullptr, "AES-256-CBC", nullptr);
  static EVP_CIPHER* const ecb256 = EVP_CIPHER_fetch(nullptr, "AES-256-ECB", nullptr);
  // Without an initial vector the key must have 32 bytes, and with one either 16 or 32.
  const EVP_CIPHER* art = iv.empty() ? ecb256 : schluessel.size() == 16 ? cbc128 : cbc256;
  const std::unique_ptr<EVP_CIPHER_CTX, void (*)(EVP_CIPHER_CTX*)> ctx(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
  const auto zeiger = [](std::string_view s) { return reinterpret_cast<const unsigned char*>(s.data()); };
  // Only whole blocks are processed: of 40 bytes the last 8 are dropped. Callers that encrypt must
  // fill up the data themselves.
  std::string aus(daten.size() / 16 * 16, '\0');
  bool gut = ctx && EVP_CipherInit_ex2(ctx.get(), art, zeiger(schluessel), iv.empty() ? nullptr : zeiger(iv),
                                       richtung == Richtung::hin, nullptr) == 1;
  // With padding on, OpenSSL would hold back the last block when decrypting. Without it, the
  // updates deliver everything and no final call is needed.
  if (gut) EVP_CIPHER_CTX_set_padding(ctx.get(), 0);
  // OpenSSL takes lengths as int, so larger data goes in pieces. Their size is a multiple of 16,
  // so no block is split and each piece lands at the same place in `aus`.
  constexpr size_t stueck = 1 << 30;
  for (size_t ort = 0; gut && ort < aus.size(); ort += stueck) {
    int laenge = 0;
    gut = EVP_CipherUpdate(ctx.get(), reinterpret_cast<unsigned char*>(aus.data()) + ort, &laenge, zeiger(daten) + ort,
                           int(std::min(stueck, aus.size() - ort))) == 1;
  }
  if (!gut) throw std::runtime_error("AES");
  return aus;
}

// As in files: a fresh initial vector, then the padded data.
std::string aesDaten(std::string_view schluessel, std::string_view daten) {
  std::string gefuellt(daten);
  // Between 1 and 16 bytes are added, each holding their number: 20 bytes get 12 more of value 12,
  // and 32 bytes get a whole block of 16. With the initial vector, 20 bytes become 48.
  const size_t fuellung = 16 - daten.size() % 16;
  gefuellt.append(fuellung, char(fuellung));
  const std::string iv = zufallsBytes(16);
  return iv + aes(Richtung::hin, schluessel, iv, gefuellt);
}

std::string aesDatenLesen(std::string_view schluessel, std::string_view daten) {
  // The vector and one block make 32 bytes, the least that aesDaten() writes even for empty data.
  // Anything shorter yields an empty string, and past this line `aus` has a last byte.
  if (daten.size() < 32) return {};
  std::string aus = aes(Richtung::zurueck, schluessel, daten.substr(0, 16), daten.substr(16));
  const size_t fuellung = static_cast<unsigned char>(aus.back());
  // A last byte outside 1 to 16 is no padding, and the data is then kept whole.
  if (fuellung >= 1 && fuellung <= 16) aus.resize(aus.size() - fuellung);
  return aus;
}

// For wrapping the file key in /OE and /UE. It must have its 16 bytes, since aes() takes an empty
// vector as the sign for ECB.
const std::string keinIv(16, '\0');

std::string le32(uint32_t wert) {
  std::string aus;
  // Lowest byte first: 258 becomes 02 01 00 00.
  for (int i = 0; i < 4; ++i) aus += char(wert >> 8 * i);
  return aus;
}

// The first 127 bytes count.
std::string kennwortBytes(std::string_view text) { return std::string(text.substr(0, 127)); }

// ---------------------------------------------------------------- revisions 2 to 4

std::string aufgefuellt(std::string_view kennwort) {
  static constexpr unsigned char fuellung[32] = {0x28, 0xBF, 0x4E, 0x5E, 0x4E, 0x75, 0x8A, 0x41, 0x64, 0x00, 0x4E,
                                                 0x56, 0xFF, 0xFA, 0x01, 0x08, 0x2E, 0x2E, 0x00, 0xB6, 0xD0, 0x68,
                                                 0x3E, 0x80, 0x2F, 0x0C, 0xA9, 0xFE, 0x64, 0x53, 0x69, 0x7A};
  std::string aus(kennwort.substr(0, 32));
  aus.append(reinterpret_cast<const char*>(fuellung), 32 - aus.size());
  return aus;
}

// Changes each byte of the key by the same number. The rounds of revisions 3 and 4 use 0 to 19,
// and 0 leaves the key as it is.
std::string mitXor(std::string schluessel, int zahl) {
  for (char& z : schluessel) z = char(z ^ zahl);
  return schluessel;
}

struct Alt {  // what the older methods need of /Encrypt
  int r = 2;
  size_t laenge = 5;
  std::string o, u, kennung;
  uint32_t p = 0;
  bool metadaten = true;

  // Derives the file key from the password and proves it against /U. Returns nothing when they do
  // not match.
  std::optional<std::string> alsNutzer(std::string_view kennwort) const {
    const std::string fuellung = aufgefuellt({});
    std::string k =
        md5(aufgefuellt(kennwort) + o + le32(p) + kennung + (r >= 4 && !metadaten ? "\xFF\xFF\xFF\xFF" : ""));
    // From revision 3 on, the digest is hashed 50 times more, each time only as many bytes of it
    // as the key has.
    for (int i = 0; r >= 3 && i < 50; ++i) k = md5(k.substr(0, laenge));
    k.resize(laenge);
    // Revision 2 compares all 32 bytes of /U, the encrypted padding. Later ones fill only the
    // first 16 with a digest, so the rest must not be compared.
    if (r == 2) return rc4(k, fuellung) == u.substr(0, 32) ? std::optional(k) : std::nullopt;
    std::string probe = md5(fuellung + kennung);
    for (int i = 0; i < 20; ++i) probe = rc4(mitXor(k, i), probe);
    return probe == u.substr(0, 16) ? std::optional(k) : std::nullopt;
  }
  // The owner password does not lead to the file key directly: it decrypts /O, which holds the
  // padded user password, and that goes the usual way through alsNutzer().
  std::optional<std::string> alsEigner(std::string_view kennwort) const {
    std::string k = md5(aufgefuellt(kennwort));
    for (int i = 0; r >= 3 && i < 50; ++i) k = md5(k.substr(0, laenge));
    k.resize(laenge);
    std::string nutzer = o;
    // Undoes the 20 rounds of encryption, so the numbers run from 19 down to 0. Revision 2 has a
    // single round with the plain key.
    for (int i = r == 2 ? 0 : 19; i >= 0; --i) nutzer = rc4(mitXor(k, i), nutzer);
    return alsNutzer(nutzer);
  }
};

// ---------------------------------------------------------------- revisions 5 and 6

std::string pdfHash2B(std::string_view kennwort, std::string_view salz, std::string_view zusatz) {
  const std::string pw(kennwort), mehr(zusatz);
  std::string k = pruefsumme(EVP_sha256(), pw + std::string(salz) + mehr);
  for (int runde = 0;; ++runde) {
    const std::string einmal = pw + k + mehr;
    std::string k1;
    k1.reserve(einmal.size() * 64);
    // 64 repetitions make the length a multiple of 16 whatever the password's is, so aes() drops
    // nothing.
    for (int i = 0; i < 64; ++i) k1 += einmal;
    const std::string e = aes(Richtung::hin, std::string_view(k).substr(0, 16), std::string_view(k).substr(16, 16), k1);
    int summe = 0;
    // The first 16 bytes, read as one big number, choose the next digest by their remainder after
    // division by 3. As 256 leaves 1, the sum of the bytes has the same remainder.
    for (int i = 0; i < 16; ++i) summe += static_cast<unsigned char>(e[size_t(i)]);
    k = pruefsumme(summe % 3 == 0 ? EVP_sha256() : summe % 3 == 1 ? EVP_sha384() : EVP_sha512(), e);
    // At least 64 rounds, then on until the last byte is small enough: after the 64th, `runde` is
    // 63 and the byte may be at most 32. The limit grows by one each round, so the loop ends. The
    // digest may have up to 64 bytes, of which 32 count.
    if (runde >= 63 && static_cast<unsigned char>(e.back()) <= runde - 31) return k.substr(0, 32);
  }
}

std::string hashNeu(int r, std::string_view kennwort, std::string_view salz, std::string_view zusatz) {
  if (r >= 6) return pdfHash2B(kennwort, salz, zusatz);
  return pruefsumme(EVP_sha256(), std::string(kennwort) + std::string(salz) + std::string(zusatz));
}

// Resolves the name of a crypt filter through /CF. An unknown method throws, since going on would
// pass off encrypted data as plain.
Verfahren verfahrenAus(const PdfWert& encrypt, const PdfWert& name) {
  if (!name.istName() || name.istName("/Identity")) return Verfahren::keins;
  const std::string cfm = encrypt["/CF"][name.name()]["/CFM"].name();
  if (cfm == "/V2") return Verfahren::rc4;
  if (cfm == "/AESV2") return Verfahren::aes128;
  if (cfm == "/AESV3") return Verfahren::aes256;
  if (cfm.empty() || cfm == "/None") return Verfahren::keins;
  throw PdfFormatFehler("Unbekannte Verschlüsselung " + cfm);
}

size_t schluesselLaenge(const PdfWert& encrypt, int64_t v) {
  if (v == 1) return 5;
  int64_t bits = encrypt["/Length"].ganz(v >= 4 ? 128 : 40);
  if (v >= 4) {
    // When streams are not encrypted, the filter for attached files tells the length.
    const PdfWert& filter = encrypt[encrypt["/StmF"].istName("/Identity") ? "/EFF" : "/StmF"];
    const int64_t eigene = encrypt["/CF"][filter.name()]["/Length"].ganz(0);
    if (eigene > 0) bits = eigene;
  }
  // No key has fewer than 40 bits, so a smaller number is taken as bytes: 16 becomes 128 bits, and
  // the result is 16 again.
  if (bits < 40) bits *= 8;  // some writers count bytes
  return size_t(std::clamp<int64_t>(bits / 8, 5, 16));
}

}  // namespace

// ---------------------------------------------------------------- permissions

int32_t PdfRechte::pWert() const {
  // Denying everything gives -3392. Each permission adds its bits: printing adds 4 and 2048, which
  // makes -1340.
  uint32_t p = 0xFFFFF0C0 | 512;  // screen readers may always read
  if (drucken) p |= 4 | 2048;
  if (aendern) p |= 8 | 1024;
  if (kopieren) p |= 16;
  if (kommentieren) p |= 32;
  if (darfAusfuellen()) p |= 256;
  return int32_t(p);
}

PdfRechte rechteAus(std::optional<uint32_t> flags) {
  if (!flags) return {};
  const bool kommentieren = (*flags & 32) != 0;
  // Commenting includes filling in forms, so `ausfuellen` is set only when it stands alone. That
  // way pWert() and this function give back the same PdfRechte.
  return {(*flags & 4) != 0, (*flags & 8) != 0, (*flags & 16) != 0, kommentieren, !kommentieren && (*flags & 256) != 0};
}

// ---------------------------------------------------------------- keys

std::shared_ptr<const PdfSchutz> PdfSchutz::oeffnen(const PdfWert& encrypt, std::string kennung,
                                                    std::string_view kennwort) {
  const int64_t v = encrypt["/V"].ganz(0), r = encrypt["/R"].ganz(0);
  if (!encrypt["/Filter"].istName("/Standard") || v < 1 || v > 5 || v == 3 || r < 2 || r > 6) {
    throw PdfFormatFehler("Unbekannte Verschlüsselung");
  }
  auto schutz = std::make_shared<PdfSchutz>();
  schutz->encrypt = encrypt;
  schutz->kennung = std::move(kennung);
  schutz->metadaten = encrypt["/EncryptMetadata"].wahr(true);
  schutz->stroeme = v >= 4 ? verfahrenAus(encrypt, encrypt["/StmF"]) : Verfahren::rc4;
  schutz->ketten = v >= 4 ? verfahrenAus(encrypt, encrypt["/StrF"]) : Verfahren::rc4;
  // Without an /EFF of their own, attached files are treated like other streams.
  schutz->anhaenge = v >= 4 && encrypt.hat("/EFF") ? verfahrenAus(encrypt, encrypt["/EFF"]) : schutz->stroeme;
  const uint32_t p = uint32_t(encrypt["/P"].ganz(0));
  schutz->rechte = rechteAus(p);
  const std::string o = encrypt["/O"].bytes(), u = encrypt["/U"].bytes();

  if (r >= 5) {
    const std::string oe = encrypt["/OE"].bytes(), ue = encrypt["/UE"].bytes();
    // /O and /U consist of a hash of 32 bytes, 8 bytes of salt to check the password and 8 to
    // unwrap the key. The lengths are checked here because the code below cuts at these places.
    if (o.size() < 48 || u.size() < 48 || oe.size() < 32 || ue.size() < 32) throw PdfFormatFehler("Schlüssel fehlen");
    const auto oeffnenMit = [&](const std::string& pw, const std::string& hash, const std::string& verpackt,
                                std::string_view zusatz) {
      // The first salt only proves the password. The second gives another hash, which decrypts the
      // file key, so the stored hash does not reveal it.
      if (hashNeu(int(r), pw, hash.substr(32, 8), zusatz) != hash.substr(0, 32)) return false;
      const std::string k = hashNeu(int(r), pw, hash.substr(40, 8), zusatz);
      schutz->_schluessel = aes(Richtung::zurueck, k, keinIv, verpackt.substr(0, 32));
      return true;
    };
    for (const std::string& pw : {kennwortBytes(kennwort), kennwortBytes(kennwortVereinheitlicht(kennwort))}) {
      // The owner comes first: a password that is valid as both must count as the owner's. Its
      // hash includes /U, the user's does not.
      schutz->alsEigner = oeffnenMit(pw, o, oe, std::string_view(u).substr(0, 48));
      if (schutz->alsEigner || oeffnenMit(pw, u, ue, {})) return schutz;
    }
    // No password fits. If only attached files are encrypted, the result goes out without a key,
    // and lesbar() then denies what needs one.
    return schutz->nurAnhaenge() ? schutz : nullptr;
  }

  Alt alt{int(r), schluesselLaenge(encrypt, v), o.substr(0, 32), u, schutz->kennung, p, schutz->metadaten};
  // These revisions take the password in Latin-1; some writers used UTF-8.
  std::string latin;
  // An é is the one byte E9 here but C3 A9 in UTF-8. Characters beyond Latin-1 become question
  // marks.
  for (const char32_t z : zuUtf32(kennwort)) latin += z < 256 ? char(z) : '?';
  for (const std::string& pw : {latin, std::string(kennwort)}) {
    std::optional<std::string> k = alt.alsEigner(pw);
    schutz->alsEigner = k.has_value();
    if (!k) k = alt.alsNutzer(pw);
    if (!k) continue;
    schutz->_schluessel = *k;
    return schutz;
  }
  return schutz->nurAnhaenge() ? schutz : nullptr;
}

std::shared_ptr<const PdfSchutz> PdfSchutz::neu(std::optional<std::string> eigner, std::string_view oeffnen,
                                                const PdfRechte& rechte) {
  auto schutz = std::make_shared<PdfSchutz>();
  schutz->rechte = rechte;
  schutz->_schluessel = zufallsBytes(32);
  const std::string nutzerPw = kennwortBytes(oeffnen);
  // Without an owner password a random one is used and told to nobody. An empty one would open the
  // file as owner for everybody.
  const std::string eignerPw = eigner && !eigner->empty() ? kennwortBytes(*eigner) : hexText(zufallsBytes(16));

  // Hashes the password with its second salt and encrypts the file key with the result, the
  // reverse of oeffnenMit.
  const auto verpacken = [&](const std::string& pw, const std::string& salz, const std::string& zusatz) {
    return aes(Richtung::hin, pdfHash2B(pw, salz, zusatz), keinIv, schutz->_schluessel);
  };
  const std::string nutzerSalz = zufallsBytes(16), eignerSalz = zufallsBytes(16);
  // /U must be complete before /O, whose hash includes all its 48 bytes: 32 of hash and 16 of
  // salt.
  const std::string u = pdfHash2B(nutzerPw, nutzerSalz.substr(0, 8), {}) + nutzerSalz;
  const std::string o = pdfHash2B(eignerPw, eignerSalz.substr(0, 8), u) + eignerSalz;
  // Exactly one block of 16 bytes: the permissions, four filling bytes, the T for encrypted
  // metadata with its fixed letters, and four random bytes. The T must agree with
  // /EncryptMetadata, and the number with /P.
  const std::string perms = le32(uint32_t(rechte.pWert())) + "\xFF\xFF\xFF\xFF" + "Tadb" + zufallsBytes(4);

  schutz->encrypt = PdfWert::aus(
      "<< /Filter /Standard /V 5 /R 6 /Length 256 "
      "/CF << /StdCF << /AuthEvent /DocOpen /CFM /AESV3 /Length 32 >> >> /StmF /StdCF /StrF /StdCF >>");
  schutz->encrypt.setzen("/O", PdfWert::bytes(o));
  schutz->encrypt.setzen("/U", PdfWert::bytes(u));
  schutz->encrypt.setzen("/OE", PdfWert::bytes(verpacken(eignerPw, eignerSalz.substr(8), u)));
  schutz->encrypt.setzen("/UE", PdfWert::bytes(verpacken(nutzerPw, nutzerSalz.substr(8), {})));
  schutz->encrypt.setzen("/P", rechte.pWert());
  schutz->encrypt.setzen("/Perms", PdfWert::bytes(aes(Richtung::hin, schutz->_schluessel, {}, perms)));
  schutz->encrypt.setzen("/EncryptMetadata", true);
  return schutz;
}

std::string PdfSchutz::neueKennung() { return zufallsBytes(16); }

// ---------------------------------------------------------------- objects

std::string PdfSchutz::schluesselFuer(Verfahren v, int nummer, int generation) const {
  std::string k = _schluessel;
  k.resize(v == Verfahren::aes256 ? 32 : k.size());
  if (v == Verfahren::aes256) return k;
  // Three bytes of the number and two of the generation, lowest first: object 258 adds 02 01 00.
  k += le32(uint32_t(nummer)).substr(0, 3) + le32(uint32_t(generation)).substr(0, 2);
  if (v == Verfahren::aes128) k += "sAlT";
  // The result is five bytes longer than the file key, but at most 16: a key of 5 bytes gives 10.
  k = md5(k).substr(0, std::min<size_t>(_schluessel.size() + 5, 16));
  // A short file key leaves fewer than 16 bytes, which are filled with zeros, as aes() tells
  // AES-128 by that length.
  if (v == Verfahren::aes128) k.resize(16);
  return k;
}

std::string PdfSchutz::entschluesseln(Verfahren v, int nummer, int generation, std::string_view daten) const {
  if (v == Verfahren::keins) return std::string(daten);
  const std::string k = schluesselFuer(v, nummer, generation);
  return v == Verfahren::rc4 ? rc4(k, daten) : aesDatenLesen(k, daten);
}

std::string PdfSchutz::verschluesseln(Verfahren v, int nummer, int generation, std::string_view daten) const {
  if (v == Verfahren::keins) return std::string(daten);
  const std::string k = schluesselFuer(v, nummer, generation);
  return v == Verfahren::rc4 ? rc4(k, daten) : aesDaten(k, daten);
}

Verfahren PdfSchutz::fuerStrom(const PdfWert& dict) const {
  // Cross-reference streams are never encrypted: they are needed to find the objects in the first
  // place.
  if (dict["/Type"].istName("/XRef")) return Verfahren::keins;
  if (!metadaten && dict["/Type"].istName("/Metadata")) return Verfahren::keins;
  const PdfWert &filter = dict["/Filter"], &parameter = dict["/DecodeParms"];
  // A stream whose first filter is /Crypt names its own method in the parameters, and this
  // overrides the file's.
  if (!(filter.istListe() ? filter[0] : filter).istName("/Crypt"))
    return dict["/Type"].istName("/EmbeddedFile") ? anhaenge : stroeme;
  return verfahrenAus(encrypt, (parameter.istListe() ? parameter[0] : parameter)["/Name"]);
}

PdfWert PdfSchutz::entschluesselt(PdfWert wert, int nummer, int generation) const {
  return ketten == Verfahren::keins ? wert : umgesetzt(std::move(wert), nummer, generation, false);
}

PdfWert PdfSchutz::verschluesselt(PdfWert wert, int nummer, int generation) const {
  return ketten == Verfahren::keins ? wert : umgesetzt(std::move(wert), nummer, generation, true);
}

// Goes down through lists and dictionaries and changes only strings. The number and generation
// stay those of the outermost object, as nested values have none of their own.
PdfWert PdfSchutz::umgesetzt(PdfWert wert, int nummer, int generation, bool hin) const {
  if (wert.istZeichenkette()) {
    return PdfWert::bytes(hin ? verschluesseln(ketten, nummer, generation, wert.bytes())
                              : entschluesseln(ketten, nummer, generation, wert.bytes()));
  }
  if (wert.istListe()) {
    for (PdfWert& w : wert.listeAendern()) w = umgesetzt(std::move(w), nummer, generation, hin);
  } else if (wert.istDict()) {
    // A /ByteRange marks a signature. Its /Contents is stored unencrypted, and changing it in
    // either direction would destroy the signature.
    const bool signatur = wert.hat("/ByteRange");
    std::vector<PdfWert::Eintrag> eintraege = wert.eintraege();
    for (auto& [schluessel, w] : eintraege) {
      if (!(signatur && schluessel == "/Contents")) w = umgesetzt(std::move(w), nummer, generation, hin);
    }
    return PdfWert::dict(std::move(eintraege));
  }
  return wert;
}

// ---------------------------------------------------------------- whole files

Bytes verschluesseln(const Bytes& eingabe, const std::optional<std::string>& eigner, std::string_view oeffnen,
                     const PdfRechte& rechte) {
  return PdfRoh(eingabe).schreiben({.schutz = PdfSchutz::neu(eigner, oeffnen, rechte)});
}

}  // namespace ostrel
