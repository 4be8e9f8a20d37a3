/*
 * Speaks IPP to network printers by HTTP POST: makes a printer out of a typed address, asks it
 * what it can do, and sends it a document as a job. Both requests begin with the same attributes,
 * take their number from one counter of the client, and pass through one helper that checks the
 * HTTP status before it reads the IPP answer. The IPP status is left to the two callers, which
 * take whatever lies above 0xFF for a failure. A printer is kept under its ipp or ipps address,
 * which becomes http or https just for the sending.
 */
#include "data/druck/netzdrucker.h"

#include <algorithm>
#include <cstdio>

#include "data/druck/ipp_nachricht.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// Some take in a document only as fast as they print it, and answer when they are done.
constexpr int STILLE_MS = 300000;

// IPP wants the charset first and the language second, so callers append their own attributes
// behind these.
std::vector<IppAttribut> kopf(const NetzDrucker& drucker) {
  return {{"attributes-charset", IPP_TAG_CHARSET, {"utf-8"}},
          {"attributes-natural-language", IPP_TAG_LANGUAGE, {"en"}},
          {"printer-uri", IPP_TAG_URI, {drucker.uri.text()}}};
}

// One line, as long as printers accept a name.
std::string auftragsName(const std::string& name) {
  // Cut as code points, so that no UTF-8 sequence is split. 200 times "ü" are 400 bytes and shrink
  // to 127 characters, 254 bytes.
  std::u32string text = zuUtf32(name);
  for (char32_t& z : text)
    if (z < 0x20) z = ' ';
  // Bounds the loop below, which encodes the whole text again for each character it drops.
  if (text.size() > 200) text.resize(200);
  while (zuUtf8(text).size() > 255) text.pop_back();
  return zuUtf8(text);
}

std::string ippNummer(int status) {
  // Room for "0x", four digits and the closing zero; the mask keeps it at four digits. 1034 gives
  // "0x040a".
  char text[8];
  std::snprintf(text, sizeof text, "0x%04x", unsigned(status) & 0xFFFF);
  return text;
}

Aufgabe<IppAntwort> fragen(HttpKlient http, NetzAdresse adresse, std::string nachricht, int ms,
                           bool jeFortschritt = false) {
  const HttpAntwort antwort = co_await begrenztAnfragen(http, {.verfahren = "POST",
                                                               .adresse = adresse.text(),
                                                               .kopf = {{"Content-Type", "application/ipp"}},
                                                               .koerper = std::move(nachricht),
                                                               .ms = ms,
                                                               .jeFortschritt = jeFortschritt});
  // Checked before reading, as the body of an HTTP error need not be an IPP message.
  if (antwort.status != 200)
    throw DruckFehler(tr("Drucker antwortet nicht wie erwartet ({0})", {std::to_string(antwort.status)}));
  co_return ippAntwortLesen(antwort.koerper);
}

// Looks at the first value alone. A missing attribute, one that is no text, and one without words
// all give nullopt, so callers need a single test.
std::optional<std::string> textVon(const IppAntwort& antwort, const std::string& name) {
  const auto it = antwort.attribute.find(name);
  if (it == antwort.attribute.end() || it->second.empty()) return std::nullopt;
  const std::string* text = std::get_if<std::string>(&it->second[0]);
  const std::string zeile = text ? verbunden(woerter(*text), " ") : "";
  return zeile.empty() ? std::nullopt : std::optional(zeile);
}

}  // namespace

NetzDrucker NetzDrucker::ausAdresse(std::string_view eingabe) {
  NetzAdresse uri = NetzAdresse::lesen(eingabe, "ipp");
  if (uri.art == "http") uri.art = "ipp";
  if (uri.art == "https") uri.art = "ipps";
  if (uri.art != "ipp" && uri.art != "ipps") throw FormatFehler(tr("Ungültige Adresse"));
  // Also for an address entered with http: it gets the port of IPP, not 80.
  if (uri.port < 0) uri.port = 631;
  if (uri.pfad.empty() || uri.pfad == "/") uri.pfad = "/ipp/print";
  return {.name = uri.host, .uri = uri};
}

NetzAdresse NetzDrucker::http() const {
  NetzAdresse aus = uri;
  // The port must be explicit here, or HTTP would fall back on 80 or 443.
  aus.art = uri.art == "ipps" ? "https" : "http";
  if (aus.port < 0) aus.port = 631;
  return aus;
}

bool NetzDrucker::nimmt(std::string_view format) const { return std::ranges::find(formate, format) != formate.end(); }

bool NetzDrucker::operator==(const NetzDrucker& anderer) const {
  // Many printers answer at ipp on 631 and at ipps on 443.
  const auto port = [](const NetzAdresse& a) {
    // ipps on 443 counts as 631 and so equals ipp on 631; plain ipp on 443 stays different.
    return a.port < 0 || (a.art == "ipps" && a.port == 443) ? 631 : a.port;
  };
  return kleinAscii(uri.host) == kleinAscii(anderer.uri.host) && port(uri) == port(anderer.uri) &&
         uri.pfad == anderer.uri.pfad;
}

Aufgabe<> IppKlient::drucken(NetzDrucker drucker, Bytes dokument, std::string format, bool grau, int kopien,
                             std::string name) {
  std::vector<IppAttribut> attribute = kopf(drucker), auftrag;
  attribute.push_back({"requesting-user-name", IPP_TAG_NAME, {"Ostrel"}});
  attribute.push_back({"job-name", IPP_TAG_NAME, {auftragsName(name)}});
  attribute.push_back({"document-format", IPP_TAG_MIMETYPE, {format}});
  // Sent just when they differ from one copy in colour, in a group of their own beside the
  // attributes of the operation.
  if (kopien > 1) auftrag.push_back({"copies", IPP_TAG_INTEGER, {kopien}});
  if (grau) auftrag.push_back({"print-color-mode", IPP_TAG_KEYWORD, {"monochrome"}});
  std::string nachricht = ippAnfrage(++_nummer, IPP_OP_PRINT_JOB, attribute, auftrag);
  // The document's bytes follow the encoded attributes directly, in the same body.
  nachricht += dokument.text();
  const IppAntwort antwort = co_await fragen(_http, drucker.http(), std::move(nachricht), STILLE_MS, true);
  switch (antwort.status) {
    case IPP_STATUS_ERROR_DOCUMENT_FORMAT_NOT_SUPPORTED:
      throw DruckFehler(tr("Der Drucker kann dieses Format nicht drucken"));
    case IPP_STATUS_ERROR_NOT_ACCEPTING_JOBS:
    case IPP_STATUS_ERROR_BUSY:
      // A type of its own, so that callers can wait and ask again. It derives from DruckFehler and
      // must be caught before it.
      throw DruckerBeschaeftigt(tr("Drucker ist gerade beschäftigt"));
    default:
      if (antwort.status > 0xFF)
        throw DruckFehler(tr("Drucker lehnt den Auftrag ab (IPP {0})", {ippNummer(antwort.status)}));
  }
}

// Changes and returns its own copy. Name, model and colour keep their old values where the printer
// says nothing of them.
Aufgabe<NetzDrucker> IppKlient::eigenschaften(NetzDrucker drucker, int ms) {
  std::vector<IppAttribut> attribute = kopf(drucker);
  attribute.push_back(
      {"requested-attributes",
       IPP_TAG_KEYWORD,
       {"printer-name", "printer-info", "printer-make-and-model", "document-format-supported", "color-supported"}});
  std::string nachricht = ippAnfrage(++_nummer, IPP_OP_GET_PRINTER_ATTRIBUTES, attribute);
  const IppAntwort antwort = co_await fragen(_http, drucker.http(), std::move(nachricht), ms);
  if (antwort.status > 0xFF)
    throw DruckFehler(tr("Drucker lehnt die Anfrage ab (IPP {0})", {ippNummer(antwort.status)}));

  const auto modell = textVon(antwort, "printer-make-and-model");
  if (modell) drucker.modell = modell;
  // The first that has text wins: the description, then the model, then the printer's own name.
  for (const auto& name : {textVon(antwort, "printer-info"), modell, textVon(antwort, "printer-name")}) {
    if (!name) continue;
    drucker.name = *name;
    break;
  }
  // Unlike the rest, old formats are dropped: without an answer the list stays empty, which means
  // not known.
  drucker.formate.clear();
  if (const auto it = antwort.attribute.find("document-format-supported"); it != antwort.attribute.end())
    for (const IppWert& wert : it->second)
      if (const std::string* format = std::get_if<std::string>(&wert)) drucker.formate.push_back(kleinAscii(*format));
  if (const auto it = antwort.attribute.find("color-supported"); it != antwort.attribute.end() && !it->second.empty())
    if (const bool* ja = std::get_if<bool>(&it->second[0])) drucker.farbig = *ja;
  co_return drucker;
}

}  // namespace ostrel
