/*
 * Keeps the two places where a PDF describes itself in step: the info dictionary and the XMP
 * packet of the catalog. angabenAendern() works out what differs, writes it into the dictionary
 * and passes the same changes to the packet. The table `felder` ties the keys of the one to the
 * elements of the other, for writing as for reading. The other functions only read: titles and the
 * like, leftover entries, and whether the packet declares an accessible document, an archive or an
 * invoice.
 */
#include "data/pdf_roh/dokument/pdf_angaben.h"

#include <algorithm>
#include <ctime>
#include <pugixml.hpp>
#include <sstream>

#include "data/pdf_roh/datei/pdf_datum.h"
#include "data/pdf_roh/dokument/pdf_anhaenge.h"
#include "data/pdf_roh/dokument/pdfa.h"
#include "data/pdf_roh/uebernahme/tag_ordnung.h"
#include "grund/muster.h"
#include "grund/text.h"

namespace ostrel {

namespace {

using Angaben = std::map<std::string, std::string>;

// 16 MiB, the limit given each time the packet is decoded. When writing, a packet that cannot be
// had is taken out of the catalog.
constexpr size_t LAENGSTES_XMP = 16 << 20;

// A missing key and a value of blanks both count as empty; any other value comes back untrimmed.
std::string wertVon(const Angaben& angaben, const std::string& schluessel) {
  const auto da = angaben.find(schluessel);
  return da == angaben.end() || getrimmt(da->second).empty() ? std::string() : da->second;
}

// A key that is gone comes back with an empty value, which later means removal: {Title: A, Author:
// B} against {Title: A, Subject: C} gives {Author: "", Subject: C}.
Angaben unterschiede(const Angaben& alt, const Angaben& neu) {
  Angaben aus;
  for (const Angaben* seite : {&alt, &neu})
    for (const auto& [schluessel, wert] : *seite)
      if (wertVon(alt, schluessel) != wertVon(neu, schluessel)) aus[schluessel] = wertVon(neu, schluessel);
  return aus;
}

struct XmpFeld {
  const char *schluessel, *name, *raum, *liste;  // `liste`: the container around the value; empty: none
};
constexpr const char* dc = "http://purl.org/dc/elements/1.1/";
constexpr const char* pdf = "http://ns.adobe.com/pdf/1.3/";
constexpr const char* xmp = "http://ns.adobe.com/xap/1.0/";
// The order counts: xmpAngaben() stops at "Creator", so only the four entries before it are read
// from the packet, while all eight are written.
constexpr XmpFeld felder[] = {
    {"Title", "dc:title", dc, "rdf:Alt"},         {"Author", "dc:creator", dc, "rdf:Seq"},
    {"Subject", "dc:description", dc, "rdf:Alt"}, {"Keywords", "pdf:Keywords", pdf, ""},
    {"Creator", "xmp:CreatorTool", xmp, ""},      {"Producer", "pdf:Producer", pdf, ""},
    {"CreationDate", "xmp:CreateDate", xmp, ""},  {"ModDate", "xmp:ModifyDate", xmp, ""},
};

// Takes the property out of the packet, where it may be an element or an attribute. Answers whether it was there.
bool herausnehmen(pugi::xml_node rdf, const char* name) {
  bool da = false;
  for (pugi::xml_node beschreibung : rdf.children("rdf:Description")) {
    while (beschreibung.remove_child(name)) da = true;
    // The removal stands on the left of || so that it runs even when an element was found before.
    da = beschreibung.remove_attribute(name) || da;
  }
  return da;
}

// Expects that herausnehmen() took the old property out; otherwise the packet would have it twice.
void eintragen(pugi::xml_node rdf, const XmpFeld& feld, const std::string& wert) {
  pugi::xml_node beschreibung = rdf.child("rdf:Description");
  if (!beschreibung) {
    beschreibung = rdf.append_child("rdf:Description");
    beschreibung.append_attribute("rdf:about") = "";
  }
  // "dc:title" gives "xmlns:dc". Declared on the element itself, the prefix holds whatever the
  // packet declares elsewhere.
  const std::string name = feld.name, raum = "xmlns:" + name.substr(0, name.find(':'));
  pugi::xml_node knoten = beschreibung.append_child(feld.name);
  knoten.append_attribute(raum.c_str()) = feld.raum;
  if (*feld.liste) {
    knoten = knoten.append_child(feld.liste).append_child("rdf:li");
    if (std::string_view(feld.liste) == "rdf:Alt") knoten.append_attribute("xml:lang") = "x-default";
  }
  knoten.text().set(wert.c_str());
}

// "fx:", what the names begin with that call the document an invoice for programs; nothing when it is none.
std::string rechnungsVorsatz(std::string_view paket) {
  // The colon belongs to the group, so that the prefix and "Version" join to "fx:Version".
  static const Muster muster("([\\w.-]+:)DocumentFileName");
  const std::vector<std::string> teile = muster.teile(paket);
  return teile.empty() ? "" : teile[1];
}

std::optional<std::string> xmpGeaendert(std::string_view paket, const Angaben& geaendert, bool getaggt, bool dateien) {
  pugi::xml_document xml;
  // These options keep comments, processing instructions and white space, so the packet's frame
  // survives. Broken XML answers nothing, as does a packet without rdf:RDF.
  if (!xml.load_buffer(paket.data(), paket.size(), pugi::parse_full | pugi::parse_ws_pcdata)) return {};
  const pugi::xml_node rdf = xml.find_node([](pugi::xml_node n) { return std::string_view(n.name()) == "rdf:RDF"; });
  if (!rdf) return {};
  for (const XmpFeld& feld : felder) {
    const auto neu = geaendert.find(feld.schluessel);
    if (neu == geaendert.end()) continue;
    // The old property goes first, whatever follows: an empty value ends there. A date is written
    // only where one stood before, so a packet without xmp:ModifyDate gets none.
    const bool datum = neu->first.ends_with("Date"), da = herausnehmen(rdf, feld.name);
    if (neu->second.empty() || (datum && !da)) continue;
    eintragen(rdf, feld, datum ? xmpDatum(neu->second) : neu->second);
  }
  // It is not what these declare it to be any more, or nobody knows.
  for (const char* name : {"pdfaid:part", "pdfaid:conformance", "pdfaid:amd", "pdfaid:rev"}) herausnehmen(rdf, name);
  if (!getaggt)
    for (const char* name : {"pdfuaid:part", "pdfuaid:rev"}) herausnehmen(rdf, name);
  if (const std::string vorsatz = rechnungsVorsatz(paket); !dateien && !vorsatz.empty())  // its data stayed behind
    for (const char* name : {"DocumentType", "DocumentFileName", "Version", "ConformanceLevel"})
      herausnehmen(rdf, (vorsatz + name).c_str());
  std::ostringstream aus;
  xml.save(aus, "", pugi::format_raw | pugi::format_no_declaration, pugi::encoding_utf8);
  return aus.str();
}

void xmpAendern(PdfRoh& roh, const Angaben& geaendert) {
  const PdfWert verweis = roh.katalog()["/Metadata"];
  const PdfWert strom = roh.aufloesen(verweis);
  if (!strom.istStrom()) return;
  const std::optional<Bytes> alt = roh.stromDaten(verweis, LAENGSTES_XMP);
  const bool dateien = roh.katalog().hat("/AF") || !eingebetteteDateien(roh).empty();
  std::optional<std::string> neu;
  // Whether the document is tagged must be asked while the old packet is still in place, because
  // pdfUaTeil() reads it there.
  if (alt) neu = xmpGeaendert(alt->text(), geaendert, !pdfUaTeil(roh).empty(), dateien);
  if (!neu) return roh.katalogSetzen("/Metadata", {});  // better none than one that says something else
  PdfWert dict = strom.stromDict();
  for (const char* k : {"/Filter", "/DecodeParms"}) dict.entfernen(k);  // other programs look for its text
  roh.setzen(verweis.verweis(), PdfWert::strom(std::move(dict), Bytes(std::move(*neu))));
}

}  // namespace

void angabenAendern(PdfRoh& roh, const Angaben& alt, const Angaben& neu) {
  Angaben geaendert = unterschiede(alt, neu);
  // Set after the comparison, these two win over what the caller gave and are written even when
  // nothing else changed.
  geaendert["Producer"] = "Ostrel PDF";
  geaendert["ModDate"] = pdfDatum(std::time(nullptr));
  const PdfWert verweis = roh.trailer()["/Info"];
  // When every entry was taken away, the dictionary starts empty, so entries unknown to the caller
  // go too, and the packet leaves the catalog.
  const bool nichtsMehr = neu.empty() && !alt.empty();
  PdfWert info = nichtsMehr ? PdfWert() : roh.dict(verweis);
  if (!info.istDict()) info = PdfWert::dict();
  for (const auto& [schluessel, wert] : geaendert) {
    // The key goes behind the slash as it is, so one with blanks, digits or signs, such as "My
    // Key", is passed over.
    const bool buchstaben = !schluessel.empty() && std::ranges::all_of(schluessel, [](unsigned char c) {
      return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
    });
    if (buchstaben) info.setzen('/' + schluessel, wert.empty() ? PdfWert() : PdfWert::text(wert));
  }
  // An existing info object is replaced under its own number. One that stands directly in the
  // trailer, or is missing, becomes a new object.
  if (verweis.istVerweis() && !roh.dict(verweis).istNull())
    roh.setzen(verweis.verweis(), std::move(info));
  else
    roh.infoSetzen(PdfWert::verweis(roh.neu(std::move(info))));
  nichtsMehr ? roh.katalogSetzen("/Metadata", {}) : xmpAendern(roh, geaendert);
}

std::map<std::string, std::string> xmpAngaben(const PdfObjekte& roh) {
  Angaben aus;
  const auto paket = roh.stromDaten(roh.katalog()["/Metadata"], LAENGSTES_XMP);
  pugi::xml_document xml;
  if (!paket || !xml.load_buffer(paket->data(), paket->size())) return aus;
  const pugi::xml_node rdf = xml.find_node([](pugi::xml_node n) { return std::string_view(n.name()) == "rdf:RDF"; });
  for (const pugi::xml_node beschreibung : rdf.children("rdf:Description"))
    for (const XmpFeld& feld : felder) {
      if (std::string_view(feld.schluessel) == "Creator") break;  // what people wrote stands before it
      const pugi::xml_node knoten = beschreibung.child(feld.name);
      // The value may be in a container, directly in the element or in an attribute of the
      // description; the attribute is asked last.
      std::string wert = *feld.liste ? knoten.child(feld.liste).child_value("rdf:li") : knoten.child_value();
      if (wert.empty()) wert = beschreibung.attribute(feld.name).value();
      // try_emplace keeps the first value that is not blank when several descriptions name the
      // same property.
      if (!getrimmt(wert).empty()) aus.try_emplace(feld.schluessel, std::move(wert));
    }
  return aus;
}

PdfWert weitereAngaben(const PdfObjekte& roh) {
  const PdfWert& info = roh.trailer()["/Info"];
  PdfWert aus = roh.dict(info);
  aus.entfernen("/Trapped");
  if (!info.istVerweis()) return aus;  // PDFium does not read it there
  // What remains are entries outside the eight known ones, which programs added under keys of
  // their own.
  for (const XmpFeld& f : felder) aus.entfernen(std::string("/") + f.schluessel);
  return aus;
}

std::string pdfUaTeil(const PdfObjekte& roh) {
  // Fits both spellings, <pdfuaid:part>1 and pdfuaid:part="1", and gives "1" for each.
  static const Muster muster("pdfuaid:part\\s*(?:>|=\\s*[\"'])\\s*(\\d)");
  const auto xmp = roh.stromDaten(roh.katalog()["/Metadata"], LAENGSTES_XMP);
  const auto teil = xmp ? muster.teile(xmp->text()) : std::vector<std::string>();
  // The declaration alone is not enough: there must be a structure tree and no page without tags.
  return !teil.empty() && roh.katalog().hat("/StructTreeRoot") && seitenOhneTags(roh).empty() ? teil[1] : "";
}

// Asks only whether the packet names the property, not whether the file keeps to it.
bool istArchiv(const PdfObjekte& roh) {
  const auto xmp = roh.stromDaten(roh.katalog()["/Metadata"], LAENGSTES_XMP);
  return xmp && xmp->text().find("pdfaid:part") != std::string_view::npos;
}

bool istERechnung(const PdfObjekte& roh) {
  const auto xmp = roh.stromDaten(roh.katalog()["/Metadata"], LAENGSTES_XMP);
  return xmp && !rechnungsVorsatz(xmp->text()).empty();
}

}  // namespace ostrel
