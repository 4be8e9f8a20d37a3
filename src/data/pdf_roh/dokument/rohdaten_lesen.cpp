/*
 * Gathers in the background what is read from the file itself when a document is opened. The file
 * is parsed once, and all readers share that one `PdfDatei`. If opening it fails, the result stays
 * empty and no reader runs. The number of pages is filled in only when the page objects are
 * distinct and the tree above them holds up; otherwise it stays 0 while the rest is still read.
 */
#include "data/pdf_roh/dokument/rohdaten_lesen.h"

#include <algorithm>
#include <unordered_set>

#include "data/pdf_roh/datei/seitenbaum.h"
#include "data/pdf_roh/dokument/pdf_ebenen.h"
#include "data/pdf_roh/dokument/pdf_messbereiche.h"
#include "data/pdf_roh/formular/pdf_skripte.h"
#include "grund/text.h"

namespace ostrel {
namespace {

Lesehilfe lesehilfeAus(const PdfObjekte& roh) {
  const PdfWert katalog = roh.katalog();
  return {getrimmt(roh.wert(katalog, "/Lang").text()),
          roh.wert(roh.wert(katalog, "/ViewerPreferences"), "/DisplayDocTitle").wahr()};
}

// For PDFium a list of pages ends at the first thing in it that is none.
bool astLesbar(const PdfObjekte& roh, const PdfWert& ast) {
  return std::ranges::all_of(roh.array(ast["/Kids"]).liste(), &PdfWert::istVerweis);
}

bool baumLesbar(const PdfObjekte& roh, const std::vector<PdfSeite>& seiten) {
  // Starting with 0 ends the climb where a node has no parent; nodes seen before end it too, so
  // shared branches are checked once and a loop of parents cannot run forever.
  std::unordered_set<int> gesehen{0};
  for (const PdfSeite& s : seiten)
    for (int n = s.dict["/Parent"].verweis(); gesehen.insert(n).second; n = roh.objekt(n)["/Parent"].verweis())
      if (!astLesbar(roh, roh.objekt(n))) return false;
  return true;
}

Rohdaten rohdatenLesen(Bytes bytes, std::string_view kennwort) {
  Rohdaten daten;
  try {
    daten.datei = std::make_shared<const PdfDatei>(std::move(bytes), kennwort);
  } catch (const std::exception&) {
    return daten;  // an unknown kind of encryption, or another password than the engine's
  }
  const PdfDatei& datei = *daten.datei;
  const std::vector<PdfSeite> seiten = datei.seiten();
  std::vector<int> nummern{datei.katalog()["/Pages"].verweis()};  // a tree without branches is taken for a page itself
  for (const PdfSeite& s : seiten) nummern.push_back(s.nummer);
  if (datei.wurzel().verweis() != 0 && seitenEindeutig(nummern) && baumLesbar(datei, seiten))
    daten.seiten = int(seiten.size());
  daten.ebenen = ebenenAus(*daten.datei);
  daten.lesehilfe = lesehilfeAus(*daten.datei);
  daten.massstaebe = messbereicheAus(*daten.datei);
  daten.skripte = formularSkripteAus(*daten.datei);
  if (std::ranges::any_of(seiten, [](const PdfSeite& s) { return s.dict.hat("/Trans"); })) {
    // Without /Trans on any page this stays absent. If all pages agree, their transition is kept;
    // as soon as one differs, a default one stands for the document.
    daten.uebergang = seitenuebergangLesen(datei, seiten[0]);
    for (const PdfSeite& s : seiten)
      if (seitenuebergangLesen(datei, s) != *daten.uebergang) daten.uebergang = Seitenuebergang{};
  }
  return daten;
}

}  // namespace

Aufgabe<Rohdaten> rohdatenLesenAsync(Bytes bytes, std::string kennwort) {
  // The task owns the bytes and the password, as it may still run when the caller's are gone.
  co_return co_await imHintergrund(
      [bytes = std::move(bytes), kennwort = std::move(kennwort)] { return rohdatenLesen(bytes, kennwort); });
}

}  // namespace ostrel
