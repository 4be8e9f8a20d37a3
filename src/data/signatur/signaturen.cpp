/*
 * Finds the signatures of a PDF and tells what became of the file since each was made.
 * signaturenFinden takes the signed values out of the form fields, notes their byte ranges,
 * signature bytes and certificate, and compares the signed state with the present one.
 * signaturPruefen then does the cryptographic check. It needs the very bytes in which the
 * signature was found, because a GefundeneSignatur holds offsets into them and no copy of the
 * signed ranges.
 */
#include "data/signatur/signaturen.h"

#include <openssl/asn1.h>

#include <algorithm>
#include <map>
#include <set>

#include "data/pdf_roh/formular/pdf_felder.h"
#include "data/pdf_roh/formular/signierter_stand.h"
#include "data/signatur/ssl.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// Two fields can show one signature.
std::vector<PdfWert> unterschriebene(const PdfObjekte& roh) {
  std::vector<PdfWert> aus;
  std::set<int> werte;
  for (const UnterschriebenesFeld& f : unterschriebeneFelder(roh)) {
    const PdfWert wert = f.feld["/V"];
    // Only references can be recognised as the same value. One written directly into its field is
    // taken each time.
    if (!wert.istVerweis() || werte.insert(wert.verweis()).second) aus.push_back(roh.dict(wert));
  }
  return aus;
}

// Writers fill the place of the signature up with zeros.
Bytes ohneFuellung(const std::string& inhalt) {
  const auto* p = reinterpret_cast<const unsigned char*>(inhalt.data());
  const auto* anfang = p;
  long laenge = 0;
  int art = 0, klasse = 0;
  // Moves `p` behind the header, so `p - anfang` is the header's length and `laenge` that of the
  // content: after 30 82 03 E8 these are 4 and 1000, and 1004 bytes are kept. A length that runs
  // past the data sets the error bit 0x80.
  const int form = ASN1_get_object(&p, &laenge, &art, &klasse, long(inhalt.size()));
  ERR_clear_error();
  if ((form & 0x80) != 0 || (form & 1) != 0) return inhalt;  // no DER, or without a stated length
  return inhalt.substr(0, size_t(p - anfang + laenge));
}

// Whether the gap between the signed ranges is the signature's own hexadecimal string and nothing else.
bool nurContents(std::string_view datei, const std::array<int64_t, 4>& r, const std::string& inhalt) {
  const auto groesse = int64_t(datei.size());
  const auto [anfang, ende, weiter, rest] = r;
  // The numbers come from the file, so `rest` is compared with a difference: `weiter + rest` could
  // overflow. The gap has at least two bytes, room for both angle brackets. With 1000 bytes, 0 400
  // 600 400 passes and leaves 400 to 599 as the gap.
  if (anfang != 0 || ende <= 0 || ende > groesse || weiter <= ende + 1 || weiter > groesse || rest <= 0 ||
      rest > groesse - weiter)
    return false;
  const std::string_view luecke = datei.substr(size_t(ende), size_t(weiter - ende));
  if (!luecke.starts_with('<') || !luecke.ends_with('>') || luecke.starts_with("<<") ||
      luecke.substr(1, luecke.size() - 2).find_first_not_of("0123456789abcdefABCDEF \t\r\n\f") !=
          std::string_view::npos)
    return false;
  std::string_view davor = datei.substr(0, size_t(ende));
  const size_t letztes = davor.find_last_not_of(" \t\r\n\f");
  davor = davor.substr(0, letztes == std::string_view::npos ? 0 : letztes + 1);
  // The gap must also decode to this signature's own value, padding included; otherwise it could
  // belong to another signature in the file.
  return davor.ends_with("/Contents") && PdfWert::aus(luecke).bytes() == inhalt;
}

// What the fields of the form hold, by their names: texts, and the names that stand for ticks and choices.
std::map<std::string, std::string> feldwerte(const PdfDatei& datei) {
  std::map<std::string, std::string> aus;
  for (const PdfSeite& seite : datei.seiten())
    for (const PdfWert& a : datei.array(seite.dict["/Annots"]).liste()) {
      const PdfWert feld = datei.dict(a);
      if (!feld["/Subtype"].istName("/Widget")) continue;
      // A widget may leave its value to a parent field. Widgets with the same field name share one
      // entry, and the last one read stays.
      const PdfWert wert = datei.geerbt(feld, "/V");
      std::string text;
      for (const PdfWert& w : wert.istListe() ? wert.liste() : std::vector{wert}) {
        const PdfWert einer = datei.aufloesen(w);
        text += einer.istName() ? einer.name() : einer.text();
      }
      // A box that is off counts as empty, so writing out /Off where the value was empty before is
      // no change.
      aus[datei.feldname(feld)] = text == "/Off" ? "" : text;
    }
  return aus;
}

void seitherPruefen(const PdfDatei& datei, GefundeneSignatur& g) {
  // Without a proven gap the offsets mean nothing, and with nothing appended there is nothing to
  // compare. `nurSigniert` and `neueWerte` then keep their defaults.
  if (!g.luckeIstContents || g.bisZumEnde || datei.schutz()) return;
  const PdfDatei damals(datei.bytes().teil(datei.anfang(), size_t(g.byteRange[2] + g.byteRange[3])));
  if (damals.beschaedigt()) return;
  const auto jetzt = feldwerte(datei);
  for (const auto& [name, wert] : feldwerte(damals)) {
    // Only names found in both states are compared, so a field added later is not reported here.
    const auto neu = jetzt.find(name);
    if (neu != jetzt.end() && neu->second != wert) g.neueWerte.push_back(name);
  }
  // Reads `inhaltAnders`, which must therefore be set before this call.
  g.nurSigniert = !g.inhaltAnders && nurSigniert(damals, datei);
}

}  // namespace

// Needs `luckeIstContents`: only then are the ranges known to lie inside the file, and a -1 would
// become a huge size_t.
SignierteBytes GefundeneSignatur::signierteBytes(const Bytes& datei) const {
  return {datei.teil(size_t(byteRange[0]), size_t(byteRange[1])),
          datei.teil(size_t(byteRange[2]), size_t(byteRange[3]))};
}

std::vector<GefundeneSignatur> signaturenFinden(const PdfDatei& datei) {
  std::vector<GefundeneSignatur> aus;
  for (const PdfWert& s : unterschriebene(datei)) {
    GefundeneSignatur g;
    const PdfWert bereich = datei.array(s["/ByteRange"]);
    for (size_t i = 0; i < 4; ++i) g.byteRange[i] = datei.aufloesen(bereich[i]).ganz(-1);
    // Kept with its padding for nurContents, which compares it with the whole gap.
    const std::string inhalt = datei.wert(s, "/Contents").bytes();
    g.inhalt = ohneFuellung(inhalt);
    const PdfWert zertifikat = datei.wert(s, "/Cert");
    g.zertifikat = Bytes(datei.aufloesen(zertifikat.istListe() ? zertifikat[0] : zertifikat).bytes());
    g.name = datei.wert(s, "/Name").text();
    g.zeit = datei.wert(s, "/M").text();
    g.grund = datei.wert(s, "/Reason").text();
    g.luckeIstContents = bereich.size() == 4 && nurContents(datei.bytes().text(), g.byteRange, inhalt);
    g.bisZumEnde = g.luckeIstContents && g.byteRange[2] + g.byteRange[3] == int64_t(datei.bytes().size());
    g.inhaltAnders = g.luckeIstContents && !g.bisZumEnde && signaturGebrochen(datei, s);
    seitherPruefen(datei, g);
    aus.push_back(std::move(g));
  }
  // The first range ends where the signature's value begins, so this sorts by place in the file.
  std::ranges::stable_sort(aus, {}, [](const GefundeneSignatur& g) { return g.byteRange[1]; });
  return aus;
}

std::vector<GefundeneSignatur> signaturenFinden(const Bytes& datei) {
  try {
    return signaturenFinden(PdfDatei(datei));
  } catch (const std::runtime_error&) {
    // Looks to the caller like a file without signatures.
    return {};
  }
}

SignaturPruefung signaturPruefen(const GefundeneSignatur& s, const Bytes& datei) {
  if (!s.luckeIstContents) return {.fehler = tr("Aufbau der Signatur manipuliert (ByteRange)"), .name = s.name};
  const SignierteBytes daten = s.signierteBytes(datei);
  return s.zertifikat.empty() ? cmsPruefen(daten, s.inhalt) : pkcs1Pruefen(daten, s.inhalt, s.zertifikat);
}

}  // namespace ostrel
