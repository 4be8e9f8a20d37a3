#include "data/pdf_roh/anmerkungen/annotationen_liste.h"

#include <algorithm>
#include <unordered_map>

#include "data/pdf_roh/datei/pdf_aendern.h"
#include "data/pdf_roh/datei/pdf_uebertrag.h"

namespace ostrel {

namespace {

void listeAendern(PdfRoh& roh, int seite, const std::function<void(std::vector<PdfWert>&)>& aendern) {
  PdfWert dict = roh.objekt(seite);
  if (roh.array(dict["/Annots"]).istNull()) dict.entfernen("/Annots");
  eintragAendern(roh, dict, "/Annots", [&](PdfWert& liste) { aendern(liste.listeAendern()); });
  if (dict["/Annots"].istListe() && dict["/Annots"].size() == 0) dict.entfernen("/Annots");
  roh.setzen(seite, std::move(dict));
}

}  // namespace

std::set<int> mitAntworten(const PdfRoh& roh, int seite, std::set<int> stellen) {
  const PdfWert liste = roh.array(roh.objekt(seite)["/Annots"]);
  std::unordered_map<int, std::vector<int>> antworten;  // places by the object that is answered
  for (size_t i = 0; i < liste.size(); ++i) {
    const PdfWert a = roh.dict(liste[i]);
    if (const int ziel = a["/IRT"].verweis(); ziel != 0 && !roh.wert(a, "/RT").istName("/Group"))
      antworten[ziel].push_back(int(i));
  }
  std::vector<int> offen(stellen.begin(), stellen.end());
  while (!offen.empty()) {
    const int n = liste[size_t(offen.back())].verweis();
    offen.pop_back();
    for (const int i : antworten[n])
      if (stellen.insert(i).second) offen.push_back(i);
  }
  return stellen;
}

void annotationenEntfernen(PdfRoh& roh, int seite, std::set<int> stellen) {
  if (stellen.empty()) return;
  listeAendern(roh, seite, [&](std::vector<PdfWert>& liste) {
    std::set<int> weg;
    for (const int i : stellen) {
      const PdfWert& a = liste.at(size_t(i));
      weg.insert(a.verweis());
      weg.insert(roh.dict(a)["/Popup"].verweis());
    }
    weg.erase(0);
    std::vector<PdfWert> bleibt;
    for (size_t i = 0; i < liste.size(); ++i)
      if (!stellen.contains(int(i)) && !weg.contains(liste[i].verweis())) bleibt.push_back(liste[i]);
    liste = std::move(bleibt);
    for (const int n : weg) roh.loeschen(n);
  });
}

void annotationenUebernehmen(PdfRoh& roh, const PdfDatei& blaetter, const std::vector<int>& seiten,
                             const std::function<bool(int, const PdfWert&)>& welche) {
  const std::vector<int> dort = blaetter.seitenNummern();
  if (dort.size() < seiten.size()) throw PdfFormatFehler("Seitenzahl passt nicht");
  PdfUebertrag kopien(roh, blaetter);
  std::vector<std::vector<std::pair<PdfWert, int>>> neue(seiten.size());
  for (size_t i = 0; i < seiten.size(); ++i) {
    kopien.zuordnen(dort[i], seiten[i]);
    const PdfWert liste = blaetter.array(blaetter.objekt(dort[i])["/Annots"]);
    for (const PdfWert& a : liste.liste()) {
      if (welche && !welche(int(i), a)) continue;
      neue[i].emplace_back(blaetter.aufloesen(a), roh.neu());
      if (a.istVerweis()) kopien.zuordnen(a.verweis(), neue[i].back().second);
    }
  }
  for (size_t i = 0; i < seiten.size(); ++i) {
    if (neue[i].empty()) continue;
    listeAendern(roh, seiten[i], [&](std::vector<PdfWert>& liste) {
      for (const auto& [annotation, hier] : neue[i]) {
        roh.setzen(hier, kopien.kopie(annotation));
        liste.push_back(PdfWert::verweis(hier));
      }
    });
  }
}

}  // namespace ostrel
