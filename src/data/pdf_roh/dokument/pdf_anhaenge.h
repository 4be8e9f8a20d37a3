// The files that travel inside a document.
#pragma once
#include <map>
#include <memory>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdf_roh/uebernahme/quellen_uebernahme.h"

namespace ostrel {

// Their keys and entries, in order.
using EingebetteteDateien = std::vector<std::pair<PdfWert, PdfWert>>;
EingebetteteDateien eingebetteteDateien(const PdfObjekte& roh);
int inhaltVon(const PdfObjekte& roh, const PdfWert& angabe);  // the object with the data that such an entry leads to

// The files of the list that belong to some of the pages, by their places: the pages, by theirs. Elsewhere they mean
// nothing.
std::map<int, std::set<int>> seitenDerDateien(const PdfObjekte& roh);

// Pages put together from others keep the files that belong to them alone. Those of their document's list are added by
// themselves.
void seitenDateienBehalten(PdfRoh& roh, const SeitenHerkuenfte& seiten, const PdfQuellen& quellen);

// Of all files in there: those of the list, and what belongs to a page, a comment or the structure alone.
std::set<std::string> enthalteneDateinamen(const PdfObjekte& roh);

std::set<int> verschlosseneDateien(const PdfObjekte& roh);  // their places: only a password that nobody gave opens them

struct NeueDatei {
  std::string name, beschreibung;
  Bytes daten;
  // Where it comes from another document: that keeps more about it than its name, such as what it is for the pages.
  std::shared_ptr<const PdfDatei> quelle{};
  int stelle = -1;
  std::set<int> seiten{};  // those that it came with, by their places: see `seitenDerDateien`
};
// Takes those at these places away and adds the new ones; a name that is taken gets a number.
void eingebetteteDateienAendern(PdfRoh& roh, const std::set<int>& entfernt, const std::vector<NeueDatei>& neue);

}  // namespace ostrel
