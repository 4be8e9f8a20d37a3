/*
 * Goes through each loadable page of a document, groups its text objects by font name and returns
 * one entry per name with embedding, number of objects and pages. schriftenAuflisten hands the
 * work to the document, which supplies the native handle.
 */
#include "data/seiteninhalt/schriften/schriftliste.h"

#include <algorithm>
#include <map>
#include <set>

#include "data/seiteninhalt/text/textzeilen.h"
#include "engine/dokument.h"

namespace ostrel {

// Cuts six letters and a plus: "ABCDEF+Arial" becomes "Arial". A bare "ABCDEF+" stays whole, so no
// name is emptied here.
std::string schriftSchluessel(const std::string& name) {
  return name.size() > 7 && name[6] == '+' ? name.substr(7) : name;
}

namespace {

struct Vorkommen {
  bool eingebettet = false;
  int anzahl = 0;
  std::set<int> seiten{};
};

std::vector<SchriftEintrag> schriften(FPDF_DOCUMENT dokument) {
  std::map<std::string, Vorkommen> gefunden;
  for (int i = 0, seiten = FPDF_GetPageCount(dokument); i < seiten; ++i) {
    const SeitenGriff seite(FPDF_LoadPage(dokument, i));
    if (!seite) continue;
    // Names are read once per page and font. Null marks a font without a name; the other pointers
    // stay valid because inserting into a std::map moves no entries.
    std::map<FPDF_FONT, Vorkommen*> bekannt;
    for (int k = 0, n = FPDFPage_CountObjects(seite.get()); k < n; ++k) {
      const FPDF_PAGEOBJECT o = FPDFPage_GetObject(seite.get(), k);
      const FPDF_FONT schrift = FPDFPageObj_GetType(o) == FPDF_PAGEOBJ_TEXT ? FPDFTextObj_GetFont(o) : nullptr;
      if (!schrift) continue;
      const auto [ort, neu] = bekannt.try_emplace(schrift);
      if (neu) {
        const std::string name = schriftSchluessel(schriftName(schrift));
        if (!name.empty()) ort->second = &gefunden[name];
      }
      if (!ort->second) continue;
      ort->second->eingebettet = FPDFFont_GetIsEmbedded(schrift) == 1;
      ++ort->second->anzahl;
      ort->second->seiten.insert(i + 1);
    }
  }
  std::vector<SchriftEintrag> aus;
  for (const auto& [name, v] : gefunden)
    aus.push_back({name, v.eingebettet, v.anzahl, {v.seiten.begin(), v.seiten.end()}});
  // Sorts without regard to case; the name itself decides ties.
  std::ranges::sort(aus, {}, [](const SchriftEintrag& e) { return std::pair(klein(e.name), e.name); });
  return aus;
}

}  // namespace

Aufgabe<std::vector<SchriftEintrag>> schriftenAuflisten(std::shared_ptr<PdfDocument> dokument) {
  co_return co_await dokument->useNativeDocumentHandle(schriften);
}

}  // namespace ostrel
