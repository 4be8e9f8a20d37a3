#include "engine/schutz.h"

#include <unordered_map>
#include <utility>

#include "engine/zeichner.h"

namespace ostrel {
namespace {

std::unordered_map<FPDF_DOCUMENT, std::shared_ptr<Vorlage>> vorlagen;
decltype(FPDF_LoadPage) seiteLaden = nullptr;

FPDF_PAGE nurHarmlose(FPDF_DOCUMENT dokument, int index) {
  const auto v = vorlagen.find(dokument);
  return v == vorlagen.end() || Zeichner::jetztPruefen(v->second, index) ? seiteLaden(dokument, index) : nullptr;
}

}  // namespace

void schutzEinrichten() { seiteLaden = std::exchange(FPDF_LoadPage, nurHarmlose); }

void schuetzen(FPDF_DOCUMENT dokument, std::shared_ptr<Vorlage> vorlage) {
  if (vorlage)
    vorlagen[dokument] = std::move(vorlage);
  else
    vorlagen.erase(dokument);
}

}  // namespace ostrel
