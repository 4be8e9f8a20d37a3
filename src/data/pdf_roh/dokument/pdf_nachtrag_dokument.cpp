/*
 * Adds page backgrounds, tab order, page labels and a fresh information dictionary to a document
 * through PdfRoh. Larger values become new objects first, and the page, catalog or trailer then
 * refers to them by number. Page dictionaries are changed key by key, so their other entries stay.
 */
#include "data/pdf_roh/dokument/pdf_nachtrag_dokument.h"

#include <algorithm>
#include <cctype>
#include <ctime>

#include "data/pdf_roh/datei/pdf_aendern.h"
#include "data/pdf_roh/datei/pdf_datum.h"
#include "grund/text.h"
#include "grund/zahl.h"

namespace ostrel {

namespace {

PdfWert papier(uint32_t farbe) {
  // The q and Q pair keeps the fill colour away from the page's own content. 0xFFF0C0 becomes
  // "1.000 0.941 0.753 rg".
  std::string inhalt = "q ";
  for (const int stelle : {16, 8, 0}) inhalt += festText((farbe >> stelle & 255) / 255.0, 3) + ' ';
  return PdfWert::strom(PdfWert::dict(), Bytes(inhalt + "rg -50000 -50000 100000 100000 re f Q\n"));
}

}  // namespace

void papierUnterlegen(PdfRoh& roh, const std::map<int, uint32_t>& farben) {
  if (farben.empty()) return;
  const std::vector<int> seiten = roh.seitenNummern();
  std::map<uint32_t, int> papiere;  // one stream for each colour
  for (const auto& [index, farbe] : farben) {
    if (index < 0 || index >= int(seiten.size())) continue;
    // A new colour starts with number 0, which no usable object has, so its stream is made once
    // and then shared.
    int& nummer = papiere[farbe & 0xFFFFFF];
    if (nummer == 0) nummer = roh.neu(papier(farbe));
    const int seite = seiten[size_t(index)];
    const PdfWert alt = roh.objekt(seite)["/Contents"];
    // A list that is an object of its own may belong to several pages: the page gets its own.
    std::vector<PdfWert> inhalt = roh.array(alt).liste();
    // A /Contents that names one stream gives no list, so the reference itself becomes the entry
    // to keep.
    if (inhalt.empty() && alt.istVerweis() && roh.aufloesen(alt).istStrom()) inhalt = {alt};
    inhalt.insert(inhalt.begin(), PdfWert::verweis(nummer));
    roh.setzen(seite, "/Contents", PdfWert::liste(std::move(inhalt)));
  }
}

void tabReihenfolgeSchreiben(PdfRoh& roh, std::string_view tabs) {
  for (const int seite : roh.seitenNummern()) roh.setzen(seite, "/Tabs", PdfWert::name('/' + std::string(tabs)));
}

void seitenbeschriftungenSchreiben(PdfRoh& roh, const PdfWert& beschriftungen) {
  roh.katalogSetzen("/PageLabels", PdfWert::verweis(roh.neu(beschriftungen)));
}

void metadatenSchreiben(PdfRoh& roh, const std::map<std::string, std::string>& metadaten) {
  PdfWert info = PdfWert::dict();
  for (const auto& [schluessel, text] : metadaten) {
    const bool buchstaben = std::ranges::all_of(schluessel, [](unsigned char c) { return c < 128 && std::isalpha(c); });
    if (buchstaben && !schluessel.empty() && !getrimmt(text).empty()) {
      info.setzen('/' + schluessel, PdfWert::text(text));
    }
  }
  // Set after the loop, so that a /Producer among the given entries is overwritten.
  info.setzen("/Producer", PdfWert::text("Ostrel PDF"));
  info.setzen("/ModDate", PdfWert::text(pdfDatum(std::time(nullptr))));
  roh.infoSetzen(PdfWert::verweis(roh.neu(std::move(info))));
}

}  // namespace ostrel
