/*
 * Turns a loaded PDF into PDF/A-2b. The title, author and dates are settled first, from the caller
 * and the old XMP packet; then the objects are stripped of what the standard forbids, and at last
 * a new info dictionary, XMP packet and output intent are hung in. Info and XMP are written from
 * one map, so they cannot disagree. The ICC profiles are put together byte by byte through
 * IccText, the sRGB one for the output intent and a CMYK one for callers elsewhere.
 */
#include "data/pdf_roh/dokument/pdfa.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <ctime>
#include <set>
#include <utility>
#include <vector>

#include "data/pdf_roh/datei/pdf_aendern.h"
#include "data/pdf_roh/datei/pdf_datum.h"
#include "data/pdf_roh/datei/pdf_filter.h"
#include "data/pdf_roh/dokument/pdf_angaben.h"
#include "data/pdf_roh/dokument/pdf_spuren.h"
#include "data/pdf_roh/dokument/pdfa_farben.h"
#include "grund/text.h"
#include "grund/xml.h"

namespace ostrel {

namespace {

// Takes over the five listed texts if they are not blank. A producer or change date from the
// caller is not used: both are set anew.
std::map<std::string, std::string> eintraegeAus(const std::map<std::string, std::string>& metadaten) {
  std::map<std::string, std::string> aus;
  for (const char* schluessel : {"Title", "Author", "Subject", "Keywords", "Creator"}) {
    const auto e = metadaten.find(schluessel);
    if (e != metadaten.end() && !getrimmt(e->second).empty()) aus.insert(*e);
  }
  // Read once, so that a file without a usable creation date gets the same moment for both dates.
  const std::string jetzt = pdfDatum(std::time(nullptr));
  const auto erstellt = metadaten.find("CreationDate");
  // The same moment in both places: only a date that reads as one can stand in the XMP packet.
  const bool lesbar =
      erstellt != metadaten.end() && erstellt->second.starts_with("D:") && pdfDatumLesen(erstellt->second);
  aus["CreationDate"] = lesbar ? erstellt->second : jetzt;
  aus["ModDate"] = jetzt;
  aus["Producer"] = "Ostrel PDF";
  return aus;
}

// Some programs write title and author into the XMP part alone.
std::map<std::string, std::string> mitXmp(const PdfObjekte& roh, std::map<std::string, std::string> metadaten) {
  // 16 MiB. Without data, or when the packet is no readable XML, the caller's entries go back
  // unchanged.
  constexpr size_t hoechstens = 1 << 24;
  const std::optional<Bytes> daten = roh.stromDaten(roh.aufloesen(roh.katalog()["/Metadata"]), hoechstens);
  if (!daten) return metadaten;
  pugi::xml_document xmp;
  try {
    xmlLesen(*daten, xmp);
  } catch (const std::runtime_error&) {
    return metadaten;
  }
  constexpr std::pair<std::string_view, const char*> felder[] = {
      {"title", "Title"}, {"creator", "Author"}, {"description", "Subject"}};
  for (const auto& [name, schluessel] : felder) {
    // What the caller gives wins over the packet; a blank text counts as missing.
    if (metadaten.contains(schluessel) && !getrimmt(metadaten[schluessel]).empty()) continue;
    const pugi::xml_node feld = xmp.find_node([&](const pugi::xml_node& k) { return xmlName(k) == name; });
    // Takes the first list item: the first of several authors, or the first language of a title.
    // If the field is missing, its node is null and the search in it gives a null node again.
    const pugi::xml_node erster = feld.find_node([](const pugi::xml_node& k) { return xmlName(k) == "li"; });
    if (const std::string text = getrimmt(xmlInhalt(erster)); !text.empty()) metadaten[schluessel] = text;
  }
  return metadaten;
}

// Big-endian numbers of an ICC profile.
struct IccText {
  std::string aus;

  // Writes the lowest `bytes` bytes, the highest of them first: zahl(0x0233, 2) gives 02 33.
  void zahl(uint32_t wert, int bytes = 4) {
    for (int i = bytes - 1; i >= 0; --i) aus += char(wert >> 8 * i);
  }
  // Signed fixed point with 16 bits after the point: 1.0 becomes 00 01 00 00, and 0.9642 becomes
  // 63190, or 00 00 F6 D6. The step through int32_t gives negative values their two's complement.
  void fest(double wert) { zahl(uint32_t(int32_t(std::lround(wert * 65536)))); }
  void xyz(const std::array<double, 3>& werte) {
    for (const double w : werte) fest(w);
  }
  // Fills up with zeros. A length below the present one would cut data off, so callers pass one
  // that is at least as large.
  void bisAuf(size_t laenge) { aus.resize(laenge); }
};

// Four letters, four reserved zero bytes and three numbers: 20 bytes.
std::string iccXyz(const std::array<double, 3>& werte) {
  IccText t{"XYZ "};
  t.zahl(0);
  t.xyz(werte);
  return t.aus;
}

std::string iccBeschreibung(std::string_view text) {
  IccText t{"desc"};
  t.zahl(0);
  // The length counts the closing zero byte too.
  t.zahl(uint32_t(text.size() + 1));
  t.aus += text;
  // The 78 zeros are the language code and length of the Unicode text (4 + 4), then the script
  // code, length and fixed field of the Macintosh one (2 + 1 + 67).
  t.bisAuf(t.aus.size() + 1 + 78);  // its end, and no Unicode or Macintosh text
  return t.aus;
}

// The three primaries below add up to it but for rounding, as in Y with 0.2225 + 0.7169 + 0.0606 =
// 1. That is why white comes out without a tint in labAus.
constexpr std::array<double, 3> weiss = {0.9642, 1.0, 0.8249};  // D50
// What the primary colours of sRGB are under it.
constexpr std::array<double, 3> rot = {0.4361, 0.2225, 0.0139}, gruen = {0.3851, 0.7169, 0.0971},
                                blau = {0.1431, 0.0606, 0.7141};

// `art`: device class, colour space and the space that it is translated to, four letters each.
std::string iccProfil(std::string_view art, std::string_view name,
                      const std::vector<std::pair<const char*, std::string>>& eigene) {
  std::vector<std::pair<const char*, std::string>> marken{{"desc", iccBeschreibung(name)},
                                                          {"cprt", std::string("text\0\0\0\0Public Domain\0", 22)},
                                                          {"wtpt", iccXyz(weiss)}};
  marken.insert(marken.end(), eigene.begin(), eigene.end());
  constexpr size_t kopf = 128;
  const size_t anzahl = marken.size();
  IccText tabelle, daten;
  tabelle.zahl(uint32_t(anzahl));
  for (const auto& [marke, inhalt] : marken) {
    tabelle.aus += marke;
    // Offsets count from the start of the profile: header, number of tags, 12 bytes for each table
    // entry, then the data so far. With four tags the first one starts at 128 + 4 + 48 = 180.
    tabelle.zahl(uint32_t(kopf + 4 + 12 * anzahl + daten.aus.size()));
    tabelle.zahl(uint32_t(inhalt.size()));
    daten.aus += inhalt;
    // Tag data must start at multiples of four, so 22 bytes are filled up to 24. The table above
    // keeps the true size, without the filling.
    daten.bisAuf((daten.aus.size() + 3) / 4 * 4);
  }
  IccText profil;
  profil.zahl(uint32_t(kopf + tabelle.aus.size() + daten.aus.size()));
  profil.zahl(0);
  profil.zahl(0x02100000);  // version 2.1
  // `art` must be exactly 12 bytes long: the fields after it have fixed places, with "acsp" at
  // byte 36.
  profil.aus += art;
  // A fixed day as six numbers of two bytes, so the same input gives the same profile on each run.
  for (const uint32_t teil : {2026, 1, 1, 0, 0, 0}) profil.zahl(teil, 2);
  profil.aus += "acsp";
  // Leaves flags, maker and model at zero up to byte 68, where the white point of the header
  // stands.
  profil.bisAuf(68);
  profil.xyz(weiss);
  profil.bisAuf(kopf);
  return profil.aus + tabelle.aus + daten.aus;
}

// L, a and b in a byte each.
std::array<uint8_t, 3> labAus(std::span<const uint8_t> rgb) {
  std::array<double, 3> linear{}, f{};
  for (size_t i = 0; i < 3; ++i) {
    const double w = rgb[i] / 255.0;
    // Undoes the curve of sRGB, since only linear light may be added up in the next loop.
    linear[i] = w <= 0.04045 ? w / 12.92 : std::pow((w + 0.055) / 1.055, 2.4);
  }
  for (size_t i = 0; i < 3; ++i) {
    // X, Y and Z in turn, each as a share of the white point.
    const double t = (linear[0] * rot[i] + linear[1] * gruen[i] + linear[2] * blau[i]) / weiss[i];
    // The cube root of Lab, with its straight piece near black, where the root would be too steep.
    f[i] = t > 0.008856 ? std::cbrt(t) : 7.787 * t + 16.0 / 116;
  }
  const auto byte = [](double w) { return uint8_t(std::clamp(std::lround(w), 0L, 255L)); };
  // L runs from 0 to 100 and is stretched to 0 to 255; a and b are moved by 128, so that grey is
  // 128. White has each f at about 1 and gives 255, 128, 128; black has 16/116 and gives 0, 128,
  // 128.
  return {byte((116 * f[1] - 16) * 2.55), byte(500 * (f[0] - f[1]) + 128), byte(200 * (f[1] - f[2]) + 128)};
}

}  // namespace

// Builds a lookup table from CMYK to Lab. `rgb` must hold three bytes for each mix of nine steps
// in four colours, 9 * 9 * 9 * 9 * 3 = 19683 bytes, with black changing fastest, because a reader
// finds the samples by their position alone.
std::string cmykProfil(std::span<const uint8_t> rgb) {
  IccText tafel{"mft1"};
  tafel.zahl(0);
  // Channels in, channels out, steps for each channel, and a filling byte.
  for (const uint32_t anzahl : {4, 3, CMYK_STUFEN, 0}) tafel.zahl(anzahl, 1);
  // The matrix has to be there in this format, but does nothing as the unit matrix.
  for (const double w : {1, 0, 0, 0, 1, 0, 0, 0, 1}) tafel.fest(w);
  // Curves that give each byte back as it is, 256 entries a channel. The format wants them before
  // and after the table.
  const auto unveraendert = [&](int anzahl) {
    for (int k = 0; k < anzahl; ++k)
      for (uint32_t w = 0; w < 256; ++w) tafel.zahl(w, 1);
  };
  unveraendert(4);
  for (size_t i = 0; i + 2 < rgb.size(); i += 3)
    for (const uint8_t w : labAus(rgb.subspan(i, 3))) tafel.zahl(w, 1);
  unveraendert(3);
  return iccProfil("scnrCMYKLab ", "CMYK (Ostrel)", {{"A2B0", tafel.aus}});
}

// Turns a PDF date into the ISO form of XMP. Parts that are missing take their smallest value, so
// "D:2001" becomes 2001-01-01T00:00:00Z. A text without "D:" or without a year comes back as it
// was.
std::string xmpDatum(std::string_view text) {
  size_t pos = text.find("D:");
  if (pos == std::string_view::npos) return std::string(text);
  pos += 2;
  // Takes all `anzahl` digits or none: `pos` moves only when each of them is there, otherwise
  // `sonst` stands in and the next part is looked for at the same place.
  const auto ziffern = [&](size_t anzahl, const char* sonst) -> std::string {
    for (size_t i = 0; i < anzahl; ++i) {
      if (pos + i >= text.size() || text[pos + i] < '0' || text[pos + i] > '9') return sonst;
    }
    pos += anzahl;
    return std::string(text.substr(pos - anzahl, anzahl));
  };
  std::string aus = ziffern(4, "");
  if (aus.empty()) return std::string(text);
  aus += '-' + ziffern(2, "01");
  aus += '-' + ziffern(2, "01");
  aus += 'T' + ziffern(2, "00");
  aus += ':' + ziffern(2, "00");
  aus += ':' + ziffern(2, "00");
  // A date that names no zone is written as UTC.
  const char zone = pos < text.size() ? text[pos] : 'Z';
  if (zone != '+' && zone != '-') return aus + 'Z';
  ++pos;
  aus += zone + ziffern(2, "00");
  // PDF writes +01'00' where XMP wants +01:00. The apostrophe at the end is simply not read.
  if (pos < text.size() && text[pos] == '\'') ++pos;
  return aus + ':' + ziffern(2, "00");
}

namespace {

// Only actions that lead somewhere may stay.
bool erlaubt(const PdfObjekte& roh, const PdfWert& aktion, int tiefe = 0) {
  // Also ends a chain of /Next that leads back to itself.
  constexpr int tiefste = 50;
  const PdfWert danach = roh.wert(aktion, "/Next"), art = roh.wert(aktion, "/S");
  // The whole chain has to be allowed, as the caller removes /A with all that follows it. A list
  // of following actions is refused without a look inside.
  if (tiefe > tiefste || danach.istListe() || (!danach.istNull() && !erlaubt(roh, danach, tiefe + 1))) return false;
  return art.istName("/GoTo") || art.istName("/GoToR") || art.istName("/URI") || art.istName("/Named");
}

// PDF/A forbids LZW, so such streams are unpacked and packed again with Flate. Others, and those
// whose data cannot be had, come back as they are.
PdfWert neuGepackt(const PdfObjekte& roh, const PdfWert& strom) {
  constexpr size_t groesste = size_t{1} << 28;
  const PdfWert filter = roh.aufloesen(strom["/Filter"]);
  const auto lzw = [&](const PdfWert& f) { return roh.aufloesen(f).istName("/LZWDecode"); };
  // /Filter is a single name or a list of them; both are looked at.
  if (!lzw(filter) && std::ranges::none_of(filter.liste(), lzw)) return strom;
  const std::optional<Bytes> daten = roh.stromDaten(strom, groesste);
  if (!daten) return strom;
  PdfWert dict = strom.stromDict();
  // The old parameters belonged to the old filters and would make a reader unpack the new data
  // wrongly.
  dict.entfernen("/DecodeParms");
  dict.setzen("/Filter", PdfWert::name("/FlateDecode"));
  return PdfWert::strom(std::move(dict), Bytes(flateSchreiben(daten->text())));
}

// How colours of print overprint means nothing to those that take their place.
void zustandSaeubern(PdfWert& zustand) {
  // Transfer functions and the halftone phase belong to one output device, and PDF/A does not
  // allow them to be set.
  for (const char* k : {"/TR", "/TR2", "/HTP", "/OPM"}) zustand.entfernen(k);
}

// Many name no type, or stand in the resources themselves.
void zustaendeSaeubern(PdfRoh& roh, PdfWert& ressourcen) {
  if (!ressourcen.hat("/ExtGState")) return;
  eintragAendern(roh, ressourcen, "/ExtGState", [&](PdfWert& alle) {
    // A copy, as `alle` is written to inside the loop.
    for (const auto& [name, zustand] : std::vector(alle.eintraege())) {
      PdfWert neu = zustand;
      dortAendern(roh, neu, [](PdfWert& z) { zustandSaeubern(z); });
      alle.setzen(name, std::move(neu));
    }
  });
}

// Goes through every object once and recognises it by its keys, since annotations and bookmarks
// often carry no /Type. It also removes /Metadata from the catalog, so the old packet must have
// been read before.
void verbotenesEntfernen(PdfRoh& roh) {
  for (const int n : roh.nummern()) {
    PdfWert w = roh.objekt(n);
    w.entfernen("/Metadata");  // of pictures and the like: their entries would have to be described
    // Lists of a font's letters must name them all, and are often wrong: better none.
    if (w.hat("/FontName"))
      for (const char* k : {"/CharSet", "/CIDSet"}) w.entfernen(k);
    // /Identity is what a missing entry means anyway, but PDF/A wants it written out.
    if (w["/Subtype"].istName("/CIDFontType2") && !w.hat("/CIDToGIDMap"))
      w.setzen("/CIDToGIDMap", PdfWert::name("/Identity"));
    if (w.hat("/Rect") || w["/Type"].istName("/Page")) w.entfernen("/AA");
    // An annotation has a /Rect; a bookmark has a title and a parent.
    const bool lesezeichen = w.hat("/Title") && w.hat("/Parent");
    if ((w.hat("/Rect") || lesezeichen) && w.hat("/A") && !erlaubt(roh, w["/A"])) w.entfernen("/A");
    if (w["/Type"].istName("/ExtGState")) zustandSaeubern(w);
    // The object may itself be a resource dictionary; below come resources that stand directly in
    // a page or drawing.
    if (w.hat("/ExtGState")) zustaendeSaeubern(roh, w);
    if (PdfWert ressourcen = w["/Resources"]; ressourcen.istDict()) {
      zustaendeSaeubern(roh, ressourcen);
      w.setzen("/Resources", std::move(ressourcen));
    }
    if (w.istStrom()) {
      for (const char* k : {"/Alternates", "/OPI", "/Interpolate"}) w.entfernen(k);
      w = neuGepackt(roh, w);
    }
    roh.setzen(n, std::move(w));
  }
}

// For drawings that rely on the resources of the page that shows them.
void ressourcenBeilegen(PdfRoh& roh) {
  // The first page that shows a drawing decides: after that the drawing has /Resources, and later
  // pages pass it by. Drawings inside other drawings are not visited.
  for (const PdfSeite& s : roh.seiten()) {
    const PdfWert ressourcen = s.dict["/Resources"], bilder = roh.dict(roh.dict(ressourcen)["/XObject"]);
    for (const auto& [name, bild] : bilder.eintraege())
      if (bild.istVerweis() && roh.wert(bild, "/Subtype").istName("/Form") && !roh.dict(bild).hat("/Resources"))
        roh.setzen(bild.verweis(), "/Resources", ressourcen);
  }
}

// An ICC profile of 512 bytes.
std::string srgbProfil() {
  IccText kurve{"curv"};
  kurve.zahl(0);
  // With a count of one, the value is a gamma with 8 bits after the point: 0x0233 is 2 + 51/256,
  // about 2.2.
  kurve.zahl(1);
  kurve.zahl(0x0233, 2);  // gamma 2.2
  return iccProfil("mntrRGB XYZ ", "sRGB IEC61966-2.1 (Ostrel)",
                   {{"rXYZ", iccXyz(rot)},
                    {"gXYZ", iccXyz(gruen)},
                    {"bXYZ", iccXyz(blau)},
                    {"rTRC", kurve.aus},
                    {"gTRC", kurve.aus},
                    {"bTRC", kurve.aus}});
}

// PDF/A wants entries that it does not know described in the file.
constexpr std::string_view PDFUA =
    "<rdf:Description rdf:about=\"\"\n"
    " xmlns:pdfuaid=\"http://www.aiim.org/pdfua/ns/id/\"\n"
    " xmlns:pdfaExtension=\"http://www.aiim.org/pdfa/ns/extension/\"\n"
    " xmlns:pdfaSchema=\"http://www.aiim.org/pdfa/ns/schema#\"\n"
    " xmlns:pdfaProperty=\"http://www.aiim.org/pdfa/ns/property#\">\n"
    "<pdfuaid:part>1</pdfuaid:part>\n"
    "<pdfaExtension:schemas><rdf:Bag><rdf:li rdf:parseType=\"Resource\">\n"
    "<pdfaSchema:schema>PDF/UA identification schema</pdfaSchema:schema>\n"
    "<pdfaSchema:namespaceURI>http://www.aiim.org/pdfua/ns/id/</pdfaSchema:namespaceURI>\n"
    "<pdfaSchema:prefix>pdfuaid</pdfaSchema:prefix>\n"
    "<pdfaSchema:property><rdf:Seq><rdf:li rdf:parseType=\"Resource\">\n"
    "<pdfaProperty:name>part</pdfaProperty:name>\n"
    "<pdfaProperty:valueType>Integer</pdfaProperty:valueType>\n"
    "<pdfaProperty:category>internal</pdfaProperty:category>\n"
    "<pdfaProperty:description>Part of ISO 14289 to which the document conforms</pdfaProperty:description>\n"
    "</rdf:li></rdf:Seq></pdfaSchema:property>\n"
    "</rdf:li></rdf:Bag></pdfaExtension:schemas>\n"
    "</rdf:Description>\n";

// The XMP packet.
std::string xmpErzeugen(const std::map<std::string, std::string>& eintraege, bool pdfUa) {
  const auto wert = [&](const char* schluessel, const char* sonst = "") {
    const auto e = eintraege.find(schluessel);
    return e == eintraege.end() ? std::string(sonst) : e->second;
  };
  std::string xmp =
      "<?xpacket begin=\"\xEF\xBB\xBF\" id=\"W5M0MpCehiHzreSzNTczkc9d\"?>\n"
      "<x:xmpmeta xmlns:x=\"adobe:ns:meta/\">\n"
      "<rdf:RDF xmlns:rdf=\"http://www.w3.org/1999/02/22-rdf-syntax-ns#\">\n"
      "<rdf:Description rdf:about=\"\"\n"
      " xmlns:pdfaid=\"http://www.aiim.org/pdfa/ns/id/\"\n"
      " xmlns:dc=\"http://purl.org/dc/elements/1.1/\"\n"
      " xmlns:xmp=\"http://ns.adobe.com/xap/1.0/\"\n"
      " xmlns:pdf=\"http://ns.adobe.com/pdf/1.3/\">\n"
      "<pdfaid:part>2</pdfaid:part>\n"
      "<pdfaid:conformance>B</pdfaid:conformance>\n";
  struct Feld {
    const char *schluessel, *davor, *danach;
  };
  // The containers are those XMP prescribes: Alt for texts in several languages, Seq for an
  // ordered list of authors.
  constexpr Feld felder[] = {
      {"Title", "<dc:title><rdf:Alt><rdf:li xml:lang=\"x-default\">", "</rdf:li></rdf:Alt></dc:title>\n"},
      {"Author", "<dc:creator><rdf:Seq><rdf:li>", "</rdf:li></rdf:Seq></dc:creator>\n"},
      {"Subject", "<dc:description><rdf:Alt><rdf:li xml:lang=\"x-default\">", "</rdf:li></rdf:Alt></dc:description>\n"},
      {"Keywords", "<pdf:Keywords>", "</pdf:Keywords>\n"},
      {"Creator", "<xmp:CreatorTool>", "</xmp:CreatorTool>\n"},
  };
  for (const Feld& f : felder) {
    // Texts are masked, as a title with & or < would break the packet. A missing entry writes no
    // element at all, not an empty one.
    if (eintraege.contains(f.schluessel)) xmp += f.davor + xmlMaskiert(wert(f.schluessel)) + f.danach;
  }
  xmp += "<pdf:Producer>" + xmlMaskiert(wert("Producer", "Ostrel PDF")) + "</pdf:Producer>\n";
  xmp += "<xmp:CreateDate>" + xmpDatum(wert("CreationDate")) + "</xmp:CreateDate>\n";
  xmp += "<xmp:ModifyDate>" + xmpDatum(wert("ModDate")) + "</xmp:ModifyDate>\n";
  xmp += "</rdf:Description>\n";
  // The old packet is replaced as a whole, so its PDF/UA mark would be lost if it were not written
  // again.
  if (pdfUa) xmp += PDFUA;
  return xmp + "</rdf:RDF>\n</x:xmpmeta>\n<?xpacket end=\"w\"?>";
}

}  // namespace

namespace {

// Lists of layers that leave some out are not allowed.
void alleEbenenNennen(const PdfWert& ebenen, const PdfObjekte& roh, PdfWert& vorgabe) {
  PdfWert folge = roh.aufloesen(vorgabe["/Order"]);
  // Without a list of its own the order leaves no layer out.
  if (!folge.istListe()) return;
  std::set<int> genannt;
  std::vector<PdfWert> offen{folge};
  while (!offen.empty()) {
    // Taken out before the loop, since push_back below may move the contents of `offen`.
    const PdfWert liste = std::exchange(offen.back(), {});
    offen.pop_back();
    for (const PdfWert& w : liste.liste()) {
      // A reference met a second time is passed over, which also ends lists that contain each
      // other.
      if (w.istVerweis() && !genannt.insert(w.verweis()).second) continue;
      if (PdfWert innen = roh.aufloesen(w); innen.istListe()) offen.push_back(std::move(innen));
    }
  }
  // Layers 5, 6 and 7 with the order [5 [6]] give [5 [6] 7]: the missing ones go to the end of the
  // outer list.
  for (const PdfWert& w : ebenen.liste())
    if (w.istVerweis() && !genannt.contains(w.verweis())) folge.anfuegen(w);
  vorgabe.setzen("/Order", std::move(folge));
}

}  // namespace

void pdfAKennzeichnen(PdfRoh& roh, const std::map<std::string, std::string>& metadaten) {
  // Must come before verbotenesEntfernen, which takes the old packet out of the catalog.
  const std::map<std::string, std::string> eintraege = eintraegeAus(mitXmp(roh, metadaten));
  const bool pdfUa = pdfUaTeil(roh) == "1";
  verbotenesEntfernen(roh);
  // After the cleaning, so that drawings receive resources that are already stripped.
  ressourcenBeilegen(roh);
  druckfarbenBeschreiben(roh);
  zuordnungenTilgen(roh);  // this part of the standard knows no files of other kinds
  PdfWert info = PdfWert::dict();
  for (const auto& [schluessel, text] : eintraege) info.setzen('/' + schluessel, PdfWert::text(text));
  roh.infoSetzen(PdfWert::verweis(roh.neu(std::move(info))));

  const int xmp =
      roh.neu(PdfWert::strom(PdfWert::aus("<< /Type /Metadata /Subtype /XML >>"), xmpErzeugen(eintraege, pdfUa)));
  // /N is the number of colour channels and must fit the profile, here three for RGB.
  const int profil = roh.neu(PdfWert::strom(PdfWert::aus("<< /N 3 >>"), srgbProfil()));
  // A /Version in the catalog could outrank the header that alsPdfA writes.
  for (const char* verboten : {"/AcroForm", "/OpenAction", "/AA", "/NeedsRendering", "/Requirements", "/Version"})
    roh.katalogSetzen(verboten, {});
  PdfWert namen = roh.dict(roh.katalog()["/Names"]);
  for (const char* verboten : {"/JavaScript", "/AlternatePresentations"}) namen.entfernen(verboten);
  // A dictionary that has become empty is dropped as well.
  roh.katalogSetzen("/Names", namen.size() > 0 ? namen : PdfWert());
  if (PdfWert ebenen = roh.dict(roh.katalog()["/OCProperties"]); !ebenen.istNull()) {
    PdfWert vorgabe = roh.dict(ebenen["/D"]);
    vorgabe.entfernen("/AS");
    // PDF/A-2 requires a name for the configuration of layers.
    if (!vorgabe.hat("/Name")) vorgabe.setzen("/Name", PdfWert::text("Ebenen"));
    alleEbenenNennen(roh.aufloesen(ebenen["/OCGs"]), roh, vorgabe);
    ebenen.setzen("/D", std::move(vorgabe));
    // With the other configurations gone, the default one is the only one that has to obey the
    // rules.
    ebenen.entfernen("/Configs");
    roh.katalogSetzen("/OCProperties", std::move(ebenen));
  }
  roh.katalogSetzen("/Metadata", PdfWert::verweis(xmp));
  // The identifier keeps its 1 in the later parts of PDF/A too.
  PdfWert farben = PdfWert::aus(
      "<< /Type /OutputIntent /S /GTS_PDFA1 /OutputConditionIdentifier (sRGB IEC61966-2.1)"
      " /RegistryName (http://www.color.org) /Info (sRGB IEC61966-2.1) >>");
  farben.setzen("/DestOutputProfile", PdfWert::verweis(profil));
  roh.katalogSetzen("/OutputIntents", PdfWert::liste({std::move(farben)}));
}

// Only PDF 1.7 can be PDF/A-2, whatever the old file called itself.
Bytes alsPdfA(PdfRoh& roh, const std::map<std::string, std::string>& metadaten) {
  constexpr std::string_view kopf = "%PDF-1.7";
  pdfAKennzeichnen(roh, metadaten);
  // Old and new header have the same eight bytes of length, so the offsets in the cross-reference
  // table stay right. The object streams asked for here need at least PDF 1.5.
  return Bytes(std::string(roh.schreiben({.objektstroeme = true}).text()).replace(0, kopf.size(), kopf));
}

}  // namespace ostrel
