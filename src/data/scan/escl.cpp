/*
 * Talks eSCL to a network scanner over HTTP: reads what it can do, orders a scan as XML and
 * fetches the pages one by one. For a feeder, scannen first asks whether paper lies in it, then
 * posts the settings, collects pages until the scanner reports the end, and asks the feeder once
 * more why it stopped. Without a page a failure is thrown; once a page is there it goes into the
 * result beside the pages. Answers are searched by element name without prefix, and a state that
 * cannot be read counts as no objection.
 */
#include "data/scan/escl.h"

#include <glib.h>

#include <algorithm>
#include <pugixml.hpp>
#include <sstream>

#include "grund/abbild.h"
#include "grund/text.h"
#include "grund/zahl.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// The second limit counts pauses in a row for one page. With pauseMs at 1000 a scanner may stay
// busy for about 30 seconds before the scan fails.
constexpr int SEITEN_HOECHSTENS = 500, BESCHAEFTIGT_HOECHSTENS = 30;
constexpr int64_t SEITE_HOECHSTENS = 256 << 20;

// All elements of this name below the node, whatever their prefix.
std::vector<pugi::xml_node> alle(pugi::xml_node wurzel, std::string_view name) {
  struct Lauf : pugi::xml_tree_walker {
    std::string_view gesucht;
    std::vector<pugi::xml_node> aus;
    bool for_each(pugi::xml_node& n) override {
      const std::string_view voll = n.name();
      // Without a colon find gives npos, and npos + 1 wraps to 0, so the whole name is compared.
      // "pwg:Version" and "Version" both match "Version".
      if (voll.substr(voll.find(':') + 1) == gesucht) aus.push_back(n);
      return true;
    }
  } lauf;
  lauf.gesucht = name;
  wurzel.traverse(lauf);
  return std::move(lauf.aus);
}

// Takes the first match and folds runs of blanks and line breaks into one blank. A missing element
// gives nullopt, an empty one an empty string; zustandFragen has to check for both.
std::optional<std::string> text(pugi::xml_node wurzel, std::string_view name) {
  const auto treffer = alle(wurzel, name);
  if (treffer.empty()) return std::nullopt;
  return verbunden(woerter(treffer[0].text().get()), " ");
}

// Keeps the order of the document, because angeboten falls back to the first entry.
std::vector<std::string> verschiedene(pugi::xml_node wurzel, std::string_view name) {
  std::vector<std::string> aus;
  for (const pugi::xml_node& n : alle(wurzel, name))
    if (const std::string t = getrimmt(n.text().get()); std::ranges::find(aus, t) == aus.end()) aus.push_back(t);
  return aus;
}

// A missing element is read as "" and ends as nullopt like any other non-number, so that callers
// can put their default in place. The range is checked before the value is narrowed to int.
std::optional<int> zahl(pugi::xml_node wurzel, std::string_view name) {
  const auto wert = ganzLesen(text(wurzel, name).value_or(""));
  return wert && *wert > 0 && *wert < 1000000 ? std::optional(int(*wert)) : std::nullopt;
}

std::vector<int> aufloesungen(pugi::xml_node wurzel) {
  std::vector<int> aus;
  for (const std::string& t : verschiedene(wurzel, "XResolution"))
    if (const auto dpi = ganzLesen(t); dpi && *dpi > 0 && *dpi < 100000) aus.push_back(int(*dpi));
  // ScannerFaehigkeiten promises ascending lists, and scanners may list theirs in any order.
  std::ranges::sort(aus);
  return aus;
}

// The order of the names decides, not that of the document: a later name counts only when no
// element has an earlier one. The node is null when none is found.
pugi::xml_node erster(pugi::xml_node wurzel, std::initializer_list<std::string_view> namen) {
  for (const std::string_view name : namen)
    if (const auto treffer = alle(wurzel, name); !treffer.empty()) return treffer[0];
  return {};
}

bool einzugGewaehlt(const ScanWahl& wahl) { return wahl.quelle != ScanQuelle::glas; }

// What the scanner lists first, when it does not know what was chosen.
std::string angeboten(std::string_view gewollt, const std::vector<std::string>& liste) {
  // An empty list means that the scanner told nothing, so the wish goes out unchanged. With the
  // list {"Grayscale8", "RGB24"} a wish for "RGB24" stays, while any word not in it becomes
  // "Grayscale8".
  const bool da = liste.empty() || std::ranges::find(liste, gewollt) != liste.end();
  return da ? std::string(gewollt) : liste[0];
}

// Always at the scanner that was asked, whatever host the answer names: many name one that only they know.
NetzAdresse auftragsOrt(const NetzScanner& scanner, const std::string& location) {
  const std::unique_ptr<char, decltype(&g_free)> ganz(
      g_uri_resolve_relative(scanner.basis.text().c_str(), location.c_str(), G_URI_FLAGS_ENCODED, nullptr), g_free);
  NetzAdresse ort = scanner.basis;
  // An empty location has to be refused by itself: it would resolve to the service's own address,
  // and pages would then be asked of that instead of a job.
  if (location.empty() || !ganz) throw ScanFehler(tr("Scanner nennt keinen Auftrag"));
  // With the base path "/eSCL/", both "ScanJobs/7" and "/eSCL/ScanJobs/7" end as
  // "/eSCL/ScanJobs/7". Scheme and host stay those of scanner.basis.
  ort.pfad = NetzAdresse::lesen(ganz.get(), "http").pfad;
  return ort;
}

std::string naechsteSeite(NetzAdresse auftrag) {
  // "NextDocument" must become part of the path, so a query is cut off first:
  // "/eSCL/ScanJobs/7?a=1" gives "/eSCL/ScanJobs/7/NextDocument". Without a '?' substr keeps the
  // whole path.
  auftrag.pfad = auftrag.pfad.substr(0, auftrag.pfad.find('?'));
  if (!auftrag.pfad.ends_with('/')) auftrag.pfad += '/';
  return auftrag.text() + "NextDocument";
}

ScanFehler beschaeftigt() { return ScanFehler(tr("Scanner ist gerade beschäftigt")); }
ScanFehler keinPapier() { return ScanFehler(tr("Kein Papier im Einzug")); }

// Nullopt stands for every failure alike: no connection, another status than 200, broken XML, or
// no state told. A scan must not fail because this question did.
Aufgabe<std::optional<std::string>> zustandFragen(HttpKlient http, NetzScanner scanner, int ms = 8000) {
  try {
    const HttpAntwort a = co_await begrenztHolen(http, scanner.basis.text() + "ScannerStatus", netzGrenze, ms);
    pugi::xml_document d;
    const std::string xml = a.text();
    if (a.status != 200 || !d.load_buffer(xml.data(), xml.size(), pugi::parse_default, pugi::encoding_utf8))
      co_return std::nullopt;
    const auto zustand = text(d, "AdfState");
    co_return zustand && !zustand->empty() ? zustand : std::nullopt;
  } catch (const std::exception&) {
    co_return std::nullopt;
  }
}

Aufgabe<NetzAdresse> beauftragen(HttpKlient http, NetzScanner scanner, std::string einstellungen, bool einzug) {
  const HttpAntwort antwort = co_await begrenztSenden(http, scanner.basis.text() + "ScanJobs", std::move(einstellungen),
                                                      {{"Content-Type", "text/xml; charset=utf-8"}}, 20000);
  // The same status means different things by source: with the feeder a conflict is reported as
  // missing paper, with the glass as a busy scanner.
  if (antwort.status == 409) throw einzug ? keinPapier() : beschaeftigt();
  if (antwort.status == 503) throw beschaeftigt();
  if (antwort.status != 200 && antwort.status != 201)
    throw ScanFehler(tr("Scanauftrag abgelehnt ({0})", {std::to_string(antwort.status)}));
  co_return auftragsOrt(scanner, antwort.feld("location"));
}

// Until the scanner has no more pages. Throws when it ends otherwise; `seiten` holds what came before that.
Aufgabe<> seitenHolen(HttpKlient http, NetzAdresse auftrag, bool einzug, int dpi, std::vector<ScanBild>& seiten) {
  int beschaeftigt = 0;
  // `seiten` belongs to the caller, so the pages fetched before an exception survive it. Reaching
  // the limit ends the loop without an exception; scannen recognises that by the size.
  while (seiten.size() < SEITEN_HOECHSTENS) {
    const HttpAntwort a = co_await begrenztAnfragen(
        http, {.adresse = naechsteSeite(auftrag), .grenze = SEITE_HOECHSTENS, .ms = 120000, .jeFortschritt = true});
    if (a.status == 200 && !a.koerper.empty()) {
      seiten.push_back({co_await DateiAbbild::auslagern(a.koerper, 0), dpi});
      // The glass holds one page, so a further question would be pointless.
      if (!einzug) co_return;
      // Patience starts anew with the next page; otherwise the pauses of a long stack would add up
      // to a failure.
      beschaeftigt = 0;
    } else if (a.status == 503 && beschaeftigt < BESCHAEFTIGT_HOECHSTENS) {
      ++beschaeftigt;
      co_await warte(EsclKlient::pauseMs);
    } else if (a.status == 404 || a.status == 410) {
      co_return;
    } else if (a.status == 409 && seiten.empty()) {
      throw keinPapier();
    } else {
      throw ScanFehler(tr("Scan fehlgeschlagen ({0})", {std::to_string(a.status)}));
    }
  }
}

// Scanners end a job in the same way whether the stack is through or a sheet is stuck: only the feeder knows. Nothing
// when all is well.
std::exception_ptr stoerung(const std::string& zustand, size_t seiten) {
  if (zustand == "ScannerAdfEmpty" || zustand == "ScannerAdfProcessing") return nullptr;
  const std::string nr = std::to_string(seiten);
  return std::make_exception_ptr(ScanFehler(
      zustand == "ScannerAdfJam"                 ? tr("Papierstau nach Seite {0}", {nr})
      : zustand == "ScannerAdfMultipickDetected" ? tr("Nach Seite {0} kamen mehrere Blätter zugleich", {nr})
      : zustand == "ScannerAdfHatchOpen"         ? tr("Der Einzug wurde nach Seite {0} geöffnet", {nr})
      : zustand == "ScannerAdfLoaded"            ? tr("Nach Seite {0} liegt noch Papier im Einzug", {nr})
                                      : tr("Der Einzug hat nach Seite {0} angehalten ({1})", {nr, zustand})));
}

// The scanner would wait for somebody to fetch the rest.
Aufgabe<> aufgeben(NetzAdresse auftrag) {
  try {
    co_await begrenztAnfragen(HttpKlient({.geraet = true}),
                              {.verfahren = "DELETE", .adresse = auftrag.text(), .ms = 5000});
  } catch (const std::exception&) {  // it is gone, or knows no such request
  }
}

}  // namespace

NetzScanner NetzScanner::ausAdresse(std::string_view eingabe) {
  NetzAdresse basis = NetzAdresse::lesen(eingabe, "http");
  if (basis.art != "http" && basis.art != "https") throw FormatFehler(tr("Ungültige Adresse"));
  if (basis.pfad.empty() || basis.pfad == "/") basis.pfad = "/eSCL/";
  // The names of the requests are appended directly to this path, and a relative job address would
  // replace its last part if the slash were missing: "/scan" becomes "/scan/".
  if (!basis.pfad.ends_with('/')) basis.pfad += '/';
  return {.anzeigeName = basis.host, .basis = basis};
}

ScannerFaehigkeiten ScannerFaehigkeiten::ausXml(const std::string& xml) {
  pugi::xml_document d;
  if (!d.load_buffer(xml.data(), xml.size(), pugi::parse_default, pugi::encoding_utf8))
    throw ScanFehler(tr("Scanner antwortet nicht wie erwartet ({0})", {"XML"}));
  // Limits are read within the part for one source, so that the feeder's do not mix with those of
  // the glass. Without a part for the glass the whole document is searched.
  const pugi::xml_node glas = erster(d, {"PlatenInputCaps"}), glasOderAlles = glas ? glas : d,
                       einzug = erster(d, {"AdfSimplexInputCaps", "AdfDuplexInputCaps"});
  const ScannerFaehigkeiten vorgabe;
  ScannerFaehigkeiten f{.anzeigeName = text(d, "MakeAndModel").value_or("Scanner"),
                        .hatGlas = !alle(d, "Platen").empty(),
                        .hatEinzug = !alle(d, "Adf").empty(),
                        .hatDuplex = !alle(d, "AdfDuplexInputCaps").empty() ||
                                     std::ranges::count(verschiedene(d, "AdfOption"), "Duplex") > 0,
                        .aufloesungenGlas = aufloesungen(glasOderAlles),
                        .aufloesungenEinzug = einzug ? aufloesungen(einzug) : std::vector<int>(),
                        .farbmodi = verschiedene(d, "ColorMode"),
                        .zwecke = verschiedene(d, "Intent"),
                        .maxBreite = zahl(glasOderAlles, "MaxWidth").value_or(vorgabe.maxBreite),
                        .maxHoehe = zahl(glasOderAlles, "MaxHeight").value_or(vorgabe.maxHoehe),
                        .einzugMaxHoehe = einzug ? zahl(einzug, "MaxHeight").value_or(0) : 0,
                        .esclVersion = text(d, "Version").value_or(vorgabe.esclVersion)};
  // Two steps keep the promise that this list is never empty: first resolutions from anywhere in
  // the answer, then 300. aufloesungenFuer relies on it when the feeder has told none.
  if (f.aufloesungenGlas.empty()) f.aufloesungenGlas = aufloesungen(d);
  if (f.aufloesungenGlas.empty()) f.aufloesungenGlas = {300};
  return f;
}

std::vector<ScanQuelle> ScannerFaehigkeiten::quellen() const {
  std::vector<ScanQuelle> aus;
  // A scanner that names neither source is taken to have a glass, which keeps the list from being
  // empty.
  if (hatGlas || !hatEinzug) aus.push_back(ScanQuelle::glas);
  if (hatEinzug) aus.push_back(ScanQuelle::einzug);
  if (hatEinzug && hatDuplex) aus.push_back(ScanQuelle::duplex);
  return aus;
}

const std::vector<int>& ScannerFaehigkeiten::aufloesungenFuer(ScanQuelle quelle) const {
  return quelle == ScanQuelle::glas || aufloesungenEinzug.empty() ? aufloesungenGlas : aufloesungenEinzug;
}

// Wishes are fitted to the scanner here: words it did not list are replaced by its first, and the
// area is cut to its limits. The resolution goes out as chosen, so the caller has to take it from
// aufloesungenFuer.
std::string scanEinstellungen(const ScannerFaehigkeiten& scanner, const ScanWahl& wahl) {
  const ScanMass mass = massVon(wahl.format);
  const int hoehe = scanner.hoehe(wahl.quelle);
  const bool maximal = wahl.format == ScanFormat::maximal;
  pugi::xml_document d;
  const auto dazu = [](pugi::xml_node in, const char* name, const std::string& wert) {
    in.append_child(name).text().set(wert.c_str());
  };
  pugi::xml_node w = d.append_child("scan:ScanSettings");
  w.append_attribute("xmlns:scan") = "http://schemas.hp.com/imaging/escl/2011/05/03";
  w.append_attribute("xmlns:pwg") = "http://www.pwg.org/schemas/2010/12/sm";
  dazu(w, "pwg:Version", scanner.esclVersion);
  dazu(w, "scan:Intent", angeboten(pdfVon(wahl.zweck), scanner.zwecke));
  pugi::xml_node flaeche = w.append_child("pwg:ScanRegions").append_child("pwg:ScanRegion");
  dazu(flaeche, "pwg:ContentRegionUnits", "escl:ThreeHundredthsOfInches");
  dazu(flaeche, "pwg:XOffset", "0");
  dazu(flaeche, "pwg:YOffset", "0");
  // In 1/300 inch, as the unit above says. With maxBreite 2550 (8.5 inches) a format 3000 wide is
  // sent as 2550, one 2480 wide stays 2480.
  dazu(flaeche, "pwg:Width", std::to_string(maximal ? scanner.maxBreite : std::min(mass.breite, scanner.maxBreite)));
  dazu(flaeche, "pwg:Height", std::to_string(maximal ? hoehe : std::min(mass.hoehe, hoehe)));
  dazu(w, "pwg:DocumentFormat", "image/jpeg");
  dazu(w, "scan:DocumentFormatExt", "image/jpeg");
  dazu(w, "pwg:InputSource", std::string(pdfVon(wahl.quelle)));
  dazu(w, "scan:ColorMode", angeboten(pdfVon(wahl.farbe), scanner.farbmodi));
  dazu(w, "scan:XResolution", std::to_string(wahl.dpi));
  dazu(w, "scan:YResolution", std::to_string(wahl.dpi));
  if (einzugGewaehlt(wahl)) dazu(w, "scan:Duplex", wahl.quelle == ScanQuelle::duplex ? "true" : "false");
  std::ostringstream aus;
  aus << "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n";
  // The declaration is already written by hand with its encoding; without the flag pugixml would
  // add a second one, which is not well-formed.
  d.save(aus, "", pugi::format_raw | pugi::format_no_declaration);
  return aus.str();
}

Aufgabe<ScannerFaehigkeiten> EsclKlient::faehigkeiten(NetzScanner scanner) {
  const HttpAntwort a = co_await begrenztHolen(_http, scanner.basis.text() + "ScannerCapabilities", netzGrenze, 10000);
  if (a.status != 200) throw ScanFehler(tr("Scanner antwortet nicht wie erwartet ({0})", {std::to_string(a.status)}));
  co_return ScannerFaehigkeiten::ausXml(a.text());
}

Aufgabe<std::optional<std::string>> EsclKlient::einzugZustand(NetzScanner scanner) {
  return zustandFragen(_http, std::move(scanner));
}

Aufgabe<ScanErgebnis> EsclKlient::scannen(NetzScanner scanner, ScannerFaehigkeiten faehigkeiten, ScanWahl wahl) {
  // From here on the coroutine works with its own copy and no longer needs this object; pauseMs is
  // static.
  const HttpKlient http = _http;
  const bool einzug = einzugGewaehlt(wahl);
  // An unknown state is nullopt, which equals no string, so the scan is tried all the same.
  if (einzug && co_await zustandFragen(http, scanner) == "ScannerAdfEmpty") throw keinPapier();
  const NetzAdresse auftrag = co_await beauftragen(http, scanner, scanEinstellungen(faehigkeiten, wahl), einzug);
  ScanErgebnis e;
  try {
    co_await seitenHolen(http, auftrag, einzug, wahl.dpi, e.seiten);
  } catch (...) {
    // Kept instead of handled here, since C++ allows no co_await inside a catch block and aufgeben
    // has to be awaited.
    e.abbruch = std::current_exception();
  }
  // At the page limit the job may still have sheets to give, although nothing failed.
  if (e.abbruch || e.seiten.size() >= SEITEN_HOECHSTENS) co_await aufgeben(auftrag);
  if (e.seiten.empty()) {
    if (e.abbruch) std::rethrow_exception(e.abbruch);
    throw ScanFehler(tr("Scanner lieferte keine Seite"));
  }
  if (!einzug) co_return e;
  constexpr int GEDULD_MS = 30000;  // it may be busy with the jam
  // No answer is taken for an empty feeder, so that a finished scan is not reported as broken for
  // want of one.
  std::string zustand = (co_await zustandFragen(http, scanner, GEDULD_MS)).value_or("ScannerAdfEmpty");
  const bool nurEinBlatt = wahl.quelle == ScanQuelle::duplex && e.seiten.size() == 1;
  if (zustand == "ScannerAdfLoaded" && !e.abbruch && !nurEinBlatt) {  // the last sheet may still be on its way out
    co_await warte(pauseMs);
    zustand = (co_await zustandFragen(http, scanner, GEDULD_MS)).value_or("ScannerAdfEmpty");
  }
  // Here the limit ended the scan while the feeder was still running. stoerung finds nothing wrong
  // with "Processing", so the state is turned into the one for paper left over.
  if (e.seiten.size() >= SEITEN_HOECHSTENS && zustand == "ScannerAdfProcessing") zustand = "ScannerAdfLoaded";
  e.duplexAbgelehnt =
      !e.abbruch && wahl.quelle == ScanQuelle::duplex && e.seiten.size() == 1 && zustand == "ScannerAdfLoaded";
  // After an error a jam or an open hatch is the better explanation and replaces it. "Loaded"
  // would merely hide the error, so the first exception stays.
  const bool sagtMehr = !e.abbruch || zustand != "ScannerAdfLoaded";  // than that the scan failed
  if (const auto warum = stoerung(zustand, e.seiten.size()); warum && sagtMehr && !e.duplexAbgelehnt) {
    e.abbruch = warum;
    // True only if the scan itself had no error, because sagtMehr lets "Loaded" through in no
    // other case.
    e.papierUebrig = zustand == "ScannerAdfLoaded";
  }
  co_return e;
}

}  // namespace ostrel
