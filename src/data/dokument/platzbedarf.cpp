/*
 * Splits the bytes of a PDF among eight uses by scanning its raw text, not its cross-reference
 * table. platzbedarf finds each "12 0 obj", takes everything up to the next "endobj" as one
 * object, and lets verwendung choose the use from the part before the stream. Bytes that no object
 * claims go to sonstiges, so the eight sums add up to the file size.
 */
#include "data/dokument/platzbedarf.h"

#include <array>
#include <initializer_list>
#include <optional>
#include <string_view>

#include "l10n/sprache.h"

namespace ostrel {

namespace {

bool ziffer(char c) { return c >= '0' && c <= '9'; }
bool leerraum(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }
bool wortzeichen(char c) { return ziffer(c) || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_'; }

size_t nachLeerraum(std::string_view text, size_t i) {
  while (i < text.size() && leerraum(text[i])) ++i;
  return i;
}

// Where "12 0 obj" begins whose "obj" stands at `ort`.
std::optional<size_t> objektAnfang(std::string_view text, size_t ort) {
  if (ort + 3 < text.size() && wortzeichen(text[ort + 3])) return std::nullopt;
  // Walks backwards, once per number: in "12 0 obj" `ort` goes from 5 to 3, then to 0. Each number
  // needs whitespace after it, which also rules out the "obj" in "endobj".
  for (int zahl = 0; zahl < 2; ++zahl) {
    const size_t leer = ort;
    while (ort > 0 && leerraum(text[ort - 1])) --ort;
    const size_t ziffern = ort;
    while (ort > 0 && ziffer(text[ort - 1])) --ort;
    if (ziffern == leer || ort == ziffern) return std::nullopt;
  }
  return ort;
}

// Whether one of these names is the value of the key.
bool hatWert(std::string_view kopf, std::string_view schluessel, std::initializer_list<std::string_view> namen) {
  // A miss does not end the search, as the key may be part of another name: in "/Subtype /Type1
  // /Type /Font" only the second "/Type" is the key.
  for (size_t i = kopf.find(schluessel); i != kopf.npos; i = kopf.find(schluessel, i + 1)) {
    const std::string_view wert = kopf.substr(nachLeerraum(kopf, i + schluessel.size()));
    // The name has to end here, or /Page would also match /Pages.
    for (const std::string_view n : namen)
      if (wert.starts_with(n) && (wert.size() == n.size() || !wortzeichen(wert[n.size()]))) return true;
  }
  return false;
}

bool hat(std::string_view kopf, std::string_view teil) { return kopf.find(teil) != kopf.npos; }

bool istLesezeichen(std::string_view kopf) {
  const size_t titel = kopf.find("/Title");
  if (titel == kopf.npos) return false;
  const size_t wert = nachLeerraum(kopf, titel + 6);
  return hat(kopf, "/Parent") || (wert < kopf.size() && kopf[wert] == '(');
}

// Same order as `namen` in platzbedarf; the last entry is only the count.
enum Verwendung { bilder, schriften, inhalt, kommentare, anhaenge, struktur, metadaten, sonstiges, verwendungen };

// The first test that fits decides, so their order matters.
Verwendung verwendung(std::string_view kopf, bool strom) {
  if (hatWert(kopf, "/Subtype", {"/Image"})) return bilder;
  if (hat(kopf, "/FontFile") || hat(kopf, "/FontDescriptor") || hat(kopf, "/Length1") || hat(kopf, "/Length2") ||
      hatWert(kopf, "/Type", {"/Font"}))
    return schriften;
  if (hatWert(kopf, "/Type", {"/Annot", "/Annots"}) || hatWert(kopf, "/FT", {"/Tx", "/Btn", "/Ch", "/Sig"}) ||
      hat(kopf, "/AcroForm") || hatWert(kopf, "/Subtype", {"/Widget"}))
    return kommentare;
  if (hatWert(kopf, "/Type", {"/Filespec"}) || hat(kopf, "/EmbeddedFile")) return anhaenge;
  if (hatWert(kopf, "/Type", {"/Metadata"}) || hatWert(kopf, "/Subtype", {"/XML"})) return metadaten;
  if (hatWert(kopf, "/Type", {"/Outlines", "/StructTreeRoot", "/StructElem"}) || istLesezeichen(kopf)) return struktur;
  // Page content streams carry no /Type, so a stream not claimed above counts as content.
  return strom || hatWert(kopf, "/Type", {"/Page", "/XObject"}) ? inhalt : sonstiges;
}

}  // namespace

Platzbedarf platzbedarf(const Bytes& pdf) {
  const std::string_view text = pdf.text();
  std::array<size_t, verwendungen> groessen{};
  size_t gezaehlt = 0;
  for (size_t i = text.find("obj"); i != text.npos; i = text.find("obj", i + 3)) {
    const auto anfang = objektAnfang(text, i);
    if (!anfang) continue;
    const size_t ende = text.find("endobj", i);
    if (ende == text.npos) break;
    const std::string_view objekt = text.substr(i + 3, ende - i - 3);
    const size_t strom = objekt.find("stream");
    // From the object number through "endobj": "1 0 obj<<>>endobj" counts 17 bytes.
    const size_t groesse = ende + 6 - *anfang;
    groessen[verwendung(objekt.substr(0, strom), strom != objekt.npos)] += groesse;
    gezaehlt += groesse;
    // With the loop's own step of 3 the search resumes right behind "endobj", so objects never
    // overlap and the subtraction below cannot wrap.
    i = ende + 3;
  }
  groessen[sonstiges] += text.size() - gezaehlt;  // header, tables, gaps
  constexpr std::array namen{trSpaeter("Bilder"),       trSpaeter("Schriften"),
                             trSpaeter("Seiteninhalt"), trSpaeter("Kommentare und Formular"),
                             trSpaeter("Dateianhänge"), trSpaeter("Lesezeichen und Struktur"),
                             trSpaeter("Metadaten"),    trSpaeter("Sonstiges")};
  Platzbedarf aus;
  for (size_t i = 0; i < namen.size(); ++i) aus.emplace_back(namen[i], int64_t(groessen[i]));
  return aus;
}

Aufgabe<Platzbedarf> platzbedarfImHintergrund(Bytes pdf) {
  // The lambda owns the bytes, which the string_views in platzbedarf point into.
  return imHintergrund([pdf = std::move(pdf)] { return platzbedarf(pdf); });
}

}  // namespace ostrel
