/*
 * Builds, checks and time-stamps CMS signatures with OpenSSL. cmsSignieren puts the signed
 * attributes together by hand, signs them and returns the structure as DER. zeitstempelAnfrage
 * hashes the signature value of such a structure into a request with a nonce; zeitstempelEinsetzen
 * then needs the service's reply and that same nonce to hang the token onto the signature.
 * cmsPruefen goes the other way: it parses, finds the certificate, compares digests and verifies,
 * and a FormatFehler on the way ends as text in the SignaturPruefung. The document travels as a
 * list of pieces that hash treats as one run of bytes.
 */
#include "data/signatur/cms.h"

#include <openssl/cms.h>
#include <openssl/rand.h>
#include <openssl/ts.h>

#include <algorithm>

#include "data/signatur/ssl.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

using Cms = Ssl<CMS_ContentInfo, CMS_ContentInfo_free>;
using Stempel = Ssl<TS_TST_INFO, TS_TST_INFO_free>;

// The pieces go into one digest in turn, so {"ab", "c"} gives the same sum as {"abc"}. The result
// is the raw sum and not hex, 32 bytes for SHA-256, so it can be compared directly with the
// content of an OCTET STRING.
std::string hash(const EVP_MD* art, const SignierteBytes& daten) {
  const Ssl<EVP_MD_CTX, EVP_MD_CTX_free> c(EVP_MD_CTX_new());
  sslPruefen(c && EVP_DigestInit_ex(c.get(), art, nullptr) == 1, "Hash");
  for (const Bytes& b : daten) EVP_DigestUpdate(c.get(), b.data(), b.size());
  std::string aus(static_cast<size_t>(EVP_MD_get_size(art)), '\0');
  sslPruefen(EVP_DigestFinal_ex(c.get(), reinterpret_cast<unsigned char*>(aus.data()), nullptr) == 1, "Hash");
  return aus;
}

Cms cmsLesen(std::string_view der) {
  Cms cms(derLesen<CMS_ContentInfo>(d2i_CMS_ContentInfo, der));
  // Other CMS kinds are turned away here, because the callers go on to ask for signer infos, which
  // belong to signed data.
  if (!cms || OBJ_obj2nid(CMS_get0_type(cms.get())) != NID_pkcs7_signed)
    throw FormatFehler(tr("Signatur nicht lesbar"));
  return cms;
}

// Just the first signer counts. The pointer belongs to cms, so the structure must outlive it.
CMS_SignerInfo* unterzeichner(CMS_ContentInfo* cms) {
  CMS_SignerInfo* s = sk_CMS_SignerInfo_value(CMS_get0_SignerInfos(cms), 0);  // null for an empty list
  if (!s) throw FormatFehler(tr("Signatur nicht lesbar"));
  return s;
}

std::string_view signaturWert(CMS_SignerInfo* s) { return sslText(CMS_SignerInfo_get0_signature(s)); }

// laenge counts the bytes of plain data. With -1 OpenSSL takes wert as a finished ASN.1 object of
// the type in form, which is how cmsSignieren passes the OID and the time.
void attribut(CMS_SignerInfo* s, int art, int form, const void* wert, int laenge) {
  sslPruefen(CMS_signed_add1_attr_by_NID(s, art, form, wert, laenge) == 1, "Attribut");
}

// What is signed is the attributes as a SET, in the order of their encodings.
std::string attributmenge(const CMS_SignerInfo* s) {
  std::vector<std::string> attribute;
  for (int i = 0; i < CMS_signed_get_attr_count(s); ++i)
    attribute.push_back(derText(i2d_X509_ATTRIBUTE, CMS_signed_get_attr(s, i)));
  // DER orders a SET OF by unsigned bytes. A plain char may be signed, and then 0x80 would sort
  // before 0x7F and the signature would cover another byte order than a checker rebuilds.
  std::ranges::sort(attribute, [](const std::string& a, const std::string& b) {
    return std::ranges::lexicographical_compare(
        a, b, {}, [](char c) { return static_cast<unsigned char>(c); },
        [](char c) { return static_cast<unsigned char>(c); });
  });
  std::string inhalt;
  for (const std::string& a : attribute) inhalt += a;
  // The size covers header and content: 100 bytes of attributes give 102, but 200 give 203,
  // because a length above 127 takes one more byte.
  std::string aus(static_cast<size_t>(ASN1_object_size(1, int(inhalt.size()), V_ASN1_SET)), '\0');
  auto* p = reinterpret_cast<unsigned char*>(aus.data());
  // Moves p past the header it writes, so the copy below lands right behind it.
  ASN1_put_object(&p, 1, int(inhalt.size()), V_ASN1_SET, V_ASN1_UNIVERSAL);
  std::ranges::copy(inhalt, p);
  return aus;
}

// ---------------------------------------------------------------- time stamps

// The content of a token whose own signature holds. Whether its service is to be trusted is not asked.
Stempel stempelAus(std::string_view token) {
  // CMS_verify gets no certificates from outside and finds the signer's in the token itself. That
  // is why zeitstempelAnfrage asks the service to send it along.
  const Cms cms(derLesen<CMS_ContentInfo>(d2i_CMS_ContentInfo, token));
  if (!cms || OBJ_obj2nid(CMS_get0_type(cms.get())) != NID_pkcs7_signed ||
      OBJ_obj2nid(CMS_get0_eContentType(cms.get())) != NID_id_smime_ct_TSTInfo ||
      CMS_verify(cms.get(), nullptr, nullptr, nullptr, nullptr, CMS_NO_SIGNER_CERT_VERIFY | CMS_BINARY) != 1)
    return nullptr;
  // Read after CMS_verify has accepted the token, so a stamp that reaches the callers is covered
  // by the token's signature.
  ASN1_OCTET_STRING** inhalt = CMS_get0_content(cms.get());
  return inhalt && *inhalt ? Stempel(derLesen<TS_TST_INFO>(d2i_TS_TST_INFO, sslText(*inhalt))) : nullptr;
}

// The stamp names its own hash method, so the data is hashed with that one before the sums are
// compared.
bool gestempelt(TS_TST_INFO* stempel, const SignierteBytes& daten) {
  TS_MSG_IMPRINT* abdruck = TS_TST_INFO_get_msg_imprint(stempel);
  const ASN1_OBJECT* art = nullptr;
  X509_ALGOR_get0(&art, nullptr, nullptr, TS_MSG_IMPRINT_get_algo(abdruck));
  return hash(hashFuer(art), daten) == sslText(TS_MSG_IMPRINT_get_msg(abdruck));
}

// A stamp on a signature covers the signature value, not the document. A token of the wrong kind,
// a failed check, a foreign imprint and an unknown hash all end as nullopt, so a bad stamp does
// not make the signature itself fail.
std::optional<Zeitpunkt> zeitAusToken(std::string_view token, std::string_view signatur) {
  try {
    const Stempel stempel = stempelAus(token);
    if (stempel && gestempelt(stempel.get(), {Bytes(std::string(signatur))}))
      return zeitAus(TS_TST_INFO_get_time(stempel.get()));
  } catch (const FormatFehler&) {  // an unknown hash
  }
  return std::nullopt;
}

std::optional<Zeitpunkt> signaturzeit(CMS_SignerInfo* s) {
  std::optional<Zeitpunkt> zeit;
  // The search resumes behind index i, so -1 starts at the first attribute and a negative answer
  // ends the loop.
  for (int i = -1; (i = CMS_unsigned_get_attr_by_NID(s, NID_id_smime_aa_timeStampToken, i)) >= 0;) {
    const ASN1_TYPE* token = X509_ATTRIBUTE_get0_type(CMS_unsigned_get_attr(s, i), 0);
    // For a SEQUENCE OpenSSL keeps the whole encoding with tag and length, so the bytes can be
    // parsed again as a token.
    if (token && token->type == V_ASN1_SEQUENCE) zeit = zeitAusToken(sslText(token->value.sequence), signaturWert(s));
  }
  return zeit;
}

// ---------------------------------------------------------------- checking

// The certificate that the signature names, put to its signer.
std::optional<Zertifikat> zertifikatFinden(CMS_ContentInfo* cms, CMS_SignerInfo* s) {
  // Null when the structure carries no certificates: sk_X509_num then answers -1, the loop does
  // not run and the result stays empty.
  STACK_OF(X509)* alle = CMS_get1_certs(cms);
  std::optional<Zertifikat> aus;
  for (int i = 0; i < sk_X509_num(alle) && !aus; ++i) {
    X509* x = sk_X509_value(alle, i);
    if (CMS_SignerInfo_cert_cmp(s, x) != 0) continue;
    // This reference is for the Zertifikat, because sk_X509_pop_free below gives up the one held
    // by the list.
    X509_up_ref(x);
    aus = Zertifikat{{x, X509_free}};
    // CMS_SignerInfo_verify in pruefen takes the public key from the certificate that is set here.
    CMS_SignerInfo_set1_signer_cert(s, x);
  }
  sk_X509_pop_free(alle, X509_free);
  return aus;
}

std::string unbekannterSchluessel(const Zertifikat& z) {
  ASN1_OBJECT* art = nullptr;
  // Asks the encoded key for its algorithm, which still works when OpenSSL cannot make a usable
  // key of it.
  X509_PUBKEY_get0_param(&art, nullptr, nullptr, nullptr, X509_get_X509_PUBKEY(z.x509.get()));
  return tr("Verschlüsselung {0} unbekannt", {oidText(art)});
}

// Most signatures lie beside what they sign. Older ones sign the document's SHA-1 sum, document time stamps a stamp of
// it: then `inhalt` becomes that.
bool passtZumDokument(CMS_ContentInfo* cms, const SignierteBytes& daten, SignierteBytes& inhalt, SignaturPruefung& p) {
  ASN1_OCTET_STRING** eigener = CMS_get0_content(cms);
  if (!eigener || !*eigener) {
    // Nothing is compared yet in this case: the digest or signature check in pruefen decides
    // whether the bytes match.
    inhalt = daten;
    return true;
  }
  inhalt = {Bytes(std::string(sslText(*eigener)))};
  if (OBJ_obj2nid(CMS_get0_eContentType(cms)) != NID_id_smime_ct_TSTInfo)
    return inhalt[0].text() == hash(EVP_sha1(), daten);
  const Stempel stempel(derLesen<TS_TST_INFO>(d2i_TS_TST_INFO, inhalt[0].text()));
  if (!stempel) throw FormatFehler(tr("Signatur nicht lesbar"));
  if (!gestempelt(stempel.get(), daten)) return false;
  // The stamp is the signed content here, so its time replaces whatever signaturzeit found among
  // the unsigned attributes.
  p.zeitstempel = zeitAus(TS_TST_INFO_get_time(stempel.get()));
  return true;
}

// Signatures without attributes sign the content itself.
bool ohneAttributeGueltig(CMS_ContentInfo* cms, const SignierteBytes& inhalt) {
  const Ssl<BIO, BIO_free_all> strom(BIO_new(BIO_s_mem()));
  ASN1_OCTET_STRING** eigener = CMS_get0_content(cms);
  const bool daneben = !eigener || !*eigener;
  for (const Bytes& b : inhalt) {
    size_t n = 0;
    if (daneben && b.size() > 0) sslPruefen(BIO_write_ex(strom.get(), b.data(), b.size(), &n) == 1, "Speicher");
  }
  // Embedded content is read by CMS_verify itself, so a stream is passed just for a detached
  // signature.
  return CMS_verify(cms, nullptr, nullptr, daneben ? strom.get() : nullptr, nullptr,
                    CMS_NO_SIGNER_CERT_VERIFY | CMS_BINARY) == 1;
}

// Fills p step by step and throws at the first obstacle. Name, issuer and expiry come first, so
// they are still there for a signature that fails later.
void pruefen(CMS_ContentInfo* cms, const SignierteBytes& daten, SignaturPruefung& p) {
  CMS_SignerInfo* s = unterzeichner(cms);
  const std::optional<Zertifikat> zertifikat = zertifikatFinden(cms, s);
  if (!zertifikat) throw FormatFehler(tr("Kein Zertifikat"));
  p.name = zertifikat->name();
  p.aussteller = zertifikat->ausstellerName();
  p.zertifikatBis = zertifikat->gueltigBis();
  p.zeitstempel = signaturzeit(s);

  X509_ALGOR* verfahren = nullptr;
  CMS_SignerInfo_get0_algs(s, nullptr, nullptr, &verfahren, nullptr);
  const ASN1_OBJECT* art = nullptr;
  X509_ALGOR_get0(&art, nullptr, nullptr, verfahren);
  // False from here until hash and key are both known. An unknown method throws within this span
  // and leaves it false, which tells "cannot be checked" from "is wrong".
  p.pruefbar = false;
  const EVP_MD* md = hashFuer(art);
  if (!X509_get0_pubkey(zertifikat->x509.get())) throw FormatFehler(unbekannterSchluessel(*zertifikat));
  p.pruefbar = true;

  const bool mitAttributen = CMS_signed_get_attr_count(s) > 0;
  p.pades = CMS_signed_get_attr_by_NID(s, NID_id_smime_aa_signingCertificateV2, -1) >= 0;
  SignierteBytes inhalt;
  bool unveraendert = passtZumDokument(cms, daten, inhalt, p);
  if (unveraendert && mitAttributen) {
    // With -3 OpenSSL answers null unless the attribute occurs exactly once and has exactly one
    // value. Null then counts as a changed document.
    const auto* summe = static_cast<const ASN1_OCTET_STRING*>(
        CMS_signed_get0_data_by_OBJ(s, OBJ_nid2obj(NID_pkcs9_messageDigest), -3, V_ASN1_OCTET_STRING));
    unveraendert = summe && sslText(summe) == hash(md, inhalt);
  }
  if (!unveraendert) throw FormatFehler(tr("Dokument nach dem Signieren verändert"));
  // With attributes the signature covers them and not the content. The digest compared above is
  // what ties them to the document, so neither check can stand alone.
  p.gueltig = mitAttributen ? CMS_SignerInfo_verify(s) == 1 : ohneAttributeGueltig(cms, inhalt);
  if (!p.gueltig) p.fehler = tr("Signatur passt nicht zum Zertifikat");
}

}  // namespace

Bytes cmsSignieren(const SignierteBytes& daten, const Pfx& id, bool pades) {
  const SslFehlerLeeren leeren;
  // CMS_PARTIAL keeps the structure open for the signer and attributes added below, CMS_DETACHED
  // leaves the content out, and CMS_BINARY keeps line ends from being converted.
  const Cms cms(CMS_sign(nullptr, nullptr, nullptr, nullptr, CMS_PARTIAL | CMS_DETACHED | CMS_BINARY));
  sslPruefen(cms != nullptr, "CMS");
  // CMS_CADES adds the signingCertificateV2 attribute, by which pruefen later recognises pades.
  // The call also stores the signer's own certificate, so the loop below has to add just the
  // others.
  CMS_SignerInfo* s = CMS_add1_signer(cms.get(), id.zertifikat.x509.get(), id.schluessel.get(), EVP_sha256(),
                                      CMS_NOSMIMECAP | (pades ? CMS_CADES : 0U));
  sslPruefen(s != nullptr, "CMS");
  for (const Zertifikat& z : id.kette) {
    // An ID may hold a certificate twice.
    if (X509_cmp(z.x509.get(), id.zertifikat.x509.get()) != 0) CMS_add1_cert(cms.get(), z.x509.get());
  }

  // CMS_final would put the signing time into every signature: PAdES forbids it, the document's dictionary has it.
  attribut(s, NID_pkcs9_contentType, V_ASN1_OBJECT, OBJ_nid2obj(NID_pkcs7_data), -1);
  const std::string summe = hash(EVP_sha256(), daten);
  attribut(s, NID_pkcs9_messageDigest, V_ASN1_OCTET_STRING, summe.data(), int(summe.size()));
  if (!pades) {
    const Ssl<ASN1_TIME, ASN1_TIME_free> zeit(X509_gmtime_adj(nullptr, 0));
    sslPruefen(zeit != nullptr, "Zeit");
    attribut(s, NID_pkcs9_signingTime, zeit->type, zeit.get(), -1);
  }

  // All signed attributes must be in place by now: one added later would not be covered by the
  // signature.
  const std::string menge = attributmenge(s);
  const auto* bytes = reinterpret_cast<const unsigned char*>(menge.data());
  const Ssl<EVP_MD_CTX, EVP_MD_CTX_free> c(EVP_MD_CTX_new());
  size_t laenge = 0;
  // Without a buffer EVP_DigestSign answers just the upper limit for the length; the second call
  // signs.
  sslPruefen(c && EVP_DigestSignInit(c.get(), nullptr, EVP_sha256(), nullptr, id.schluessel.get()) == 1 &&
                 EVP_DigestSign(c.get(), nullptr, &laenge, bytes, menge.size()) == 1,
             "Signatur");
  std::vector<unsigned char> wert(laenge);
  sslPruefen(EVP_DigestSign(c.get(), wert.data(), &laenge, bytes, menge.size()) == 1, "Signatur");
  // laenge now holds the real size. An ECDSA signature can be shorter than the limit, and
  // wert.size() would then append stray bytes.
  ASN1_STRING_set(CMS_SignerInfo_get0_signature(s), wert.data(), int(laenge));
  return derText(i2d_CMS_ContentInfo, cms.get());
}

SignaturPruefung cmsPruefen(const SignierteBytes& daten, const Bytes& cms) {
  const SslFehlerLeeren leeren;
  SignaturPruefung p;
  try {
    // The structure from cmsLesen is a temporary that lives until the end of this statement, long
    // enough for the raw pointer.
    pruefen(cmsLesen(cms.text()).get(), daten, p);
  } catch (const FormatFehler& f) {
    p.fehler = f.what();
  } catch (const std::exception&) {
    p.fehler = tr("Signatur nicht lesbar");
  }
  return p;
}

SignaturPruefung pkcs1Pruefen(const SignierteBytes& daten, const Bytes& wert, const Bytes& zertifikat) {
  const SslFehlerLeeren leeren;
  const Zertifikat z{{derLesen<X509>(d2i_X509, zertifikat.text()), X509_free}};
  const Ssl<ASN1_OCTET_STRING, ASN1_OCTET_STRING_free> signatur(
      derLesen<ASN1_OCTET_STRING>(d2i_ASN1_OCTET_STRING, wert.text()));
  if (!z.x509 || !signatur) return {.fehler = tr("Signatur nicht lesbar")};
  SignaturPruefung p{.name = z.name(), .aussteller = z.ausstellerName()};
  const Ssl<EVP_MD_CTX, EVP_MD_CTX_free> c(EVP_MD_CTX_new());
  // From here on gueltig chains the steps: once it is false no further EVP call runs, so a context
  // that could not be created is not used either.
  p.gueltig = c && EVP_DigestVerifyInit(c.get(), nullptr, EVP_sha1(), nullptr, X509_get0_pubkey(z.x509.get())) == 1;
  for (const Bytes& b : daten) p.gueltig = p.gueltig && EVP_DigestVerifyUpdate(c.get(), b.data(), b.size()) == 1;
  p.gueltig = p.gueltig && EVP_DigestVerifyFinal(c.get(), ASN1_STRING_get0_data(signatur.get()),
                                                 size_t(ASN1_STRING_length(signatur.get()))) == 1;
  if (!p.gueltig) p.fehler = tr("Dokument nach dem Signieren verändert");
  return p;
}

ZeitstempelAnfrage zeitstempelAnfrage(const Bytes& cms) {
  const SslFehlerLeeren leeren;
  const Cms c = cmsLesen(cms.text());
  // The service gets a sum of the signature value, so the stamp shows that the signature existed
  // at that time.
  const std::string summe = hash(EVP_sha256(), {Bytes(std::string(signaturWert(unterzeichner(c.get()))))});

  const Ssl<X509_ALGOR, X509_ALGOR_free> art(X509_ALGOR_new());
  const Ssl<TS_MSG_IMPRINT, TS_MSG_IMPRINT_free> abdruck(TS_MSG_IMPRINT_new());
  const Ssl<TS_REQ, TS_REQ_free> anfrage(TS_REQ_new());
  // The random number ties the reply to this one request.
  unsigned char zufall[16];
  sslPruefen(art && abdruck && anfrage && RAND_bytes(zufall, sizeof zufall) == 1, "Zeitstempel");
  const Ssl<BIGNUM, BN_free> zahl(BN_bin2bn(zufall, sizeof zufall, nullptr));
  const Ssl<ASN1_INTEGER, ASN1_INTEGER_free> nonce(BN_to_ASN1_INTEGER(zahl.get(), nullptr));
  X509_ALGOR_set0(art.get(), OBJ_nid2obj(NID_sha256), V_ASN1_NULL, nullptr);
  std::string abdruckBytes = summe;
  sslPruefen(nonce && TS_MSG_IMPRINT_set_algo(abdruck.get(), art.get()) == 1 &&
                 TS_MSG_IMPRINT_set_msg(abdruck.get(), reinterpret_cast<unsigned char*>(abdruckBytes.data()),
                                        int(abdruckBytes.size())) == 1 &&
                 TS_REQ_set_version(anfrage.get(), 1) == 1 &&
                 TS_REQ_set_msg_imprint(anfrage.get(), abdruck.get()) == 1 &&
                 TS_REQ_set_nonce(anfrage.get(), nonce.get()) == 1 && TS_REQ_set_cert_req(anfrage.get(), 1) == 1,
             "Zeitstempel");
  // The nonce is handed out as DER, the form in which zeitstempelEinsetzen compares it with the
  // one in the stamp.
  return {derText(i2d_TS_REQ, anfrage.get()), derText(i2d_ASN1_INTEGER, nonce.get())};
}

Bytes zeitstempelEinsetzen(const Bytes& cms, const Bytes& antwort, const std::string& nonce) {
  const SslFehlerLeeren leeren;
  // Read piece by piece: the token goes into the signature byte for byte as the service sent it.
  struct StueckeFrei {
    void operator()(ASN1_SEQUENCE_ANY* s) const { sk_ASN1_TYPE_pop_free(s, ASN1_TYPE_free); }
  };
  const std::unique_ptr<ASN1_SEQUENCE_ANY, StueckeFrei> stuecke(
      derLesen<ASN1_SEQUENCE_ANY>(d2i_ASN1_SEQUENCE_ANY, antwort.text()));
  // The reply is a SEQUENCE of the status and, if granted, the token. A piece that is missing or
  // of another type gives an empty view. The views point into stuecke, which must live until the
  // token has been copied into the signature.
  const auto stueck = [&](int i) -> std::string_view {
    const ASN1_TYPE* t =
        stuecke && i < sk_ASN1_TYPE_num(stuecke.get()) ? sk_ASN1_TYPE_value(stuecke.get(), i) : nullptr;
    return t && t->type == V_ASN1_SEQUENCE ? sslText(t->value.sequence) : std::string_view();
  };
  const Ssl<TS_STATUS_INFO, TS_STATUS_INFO_free> status(derLesen<TS_STATUS_INFO>(d2i_TS_STATUS_INFO, stueck(0)));
  if (!status) throw FormatFehler(tr("Antwort des Zeitstempeldienstes nicht lesbar"));
  const long code = ASN1_INTEGER_get(TS_STATUS_INFO_get0_status(status.get()));
  const std::string_view token = stueck(1);
  // RFC 3161 grants a stamp with status 0 or 1. ASN1_INTEGER_get answers -1 for a number it cannot
  // represent, which counts as a refusal here.
  if (code < 0 || code > 1 || token.empty())
    throw FormatFehler(tr("Zeitstempeldienst lehnt ab (Status {0})", {std::to_string(code)}));

  const Cms c = cmsLesen(cms.text());
  CMS_SignerInfo* s = unterzeichner(c.get());
  const Stempel stempel = stempelAus(token);
  const ASN1_INTEGER* wiederholt = stempel ? TS_TST_INFO_get_nonce(stempel.get()) : nullptr;
  // The nonce shows that the reply belongs to the request, the imprint that the stamp belongs to
  // this signature. Both are settled before the structure is changed.
  if (!wiederholt || derText(i2d_ASN1_INTEGER, wiederholt) != nonce ||
      !gestempelt(stempel.get(), {Bytes(std::string(signaturWert(s)))}))
    throw FormatFehler(tr("Der Zeitstempel gehört nicht zu dieser Signatur"));
  // An unsigned attribute lies outside what the signature covers, so the signature stays valid.
  // The returned DER is longer than the one passed in.
  sslPruefen(CMS_unsigned_add1_attr_by_NID(s, NID_id_smime_aa_timeStampToken, V_ASN1_SEQUENCE, token.data(),
                                           int(token.size())) == 1,
             "Zeitstempel");
  return derText(i2d_CMS_ContentInfo, c.get());
}

}  // namespace ostrel
