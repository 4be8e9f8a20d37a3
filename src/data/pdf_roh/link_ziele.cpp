// Links of the opened documents lead to the pages that show their targets now.
#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "data/pdf_roh/pdf_ziele.h"
#include "data/pdf_roh/seiten_karte.h"

namespace ostrel {

namespace {

// One key that begins with "/Ostrel" is enough.
bool vonOstrel(const PdfWert& annotation) {
  return std::ranges::any_of(annotation.eintraege(), [](const auto& e) { return e.first.starts_with("/Ostrel"); });
}

// What a source says about one link: where it lies, which page it leads to, and the target array
// without its page, such as "/XYZ" with its numbers.
struct Link {
  Ort ort;
  int seite;                  // of the source, from 1
  std::vector<PdfWert> rest;  // how it shows there
};

// One opened document with its pages and named targets. It refers to the file, which must outlive
// it.
class Quelle {
 public:
  explicit Quelle(const PdfDatei& datei) : _datei(datei), _seiten(datei.seitenNummern()), _ziele(datei) {
    // Pages count from 1. If a page object is listed twice, its first place counts.
    for (size_t i = 0; i < _seiten.size(); ++i) _nummern.try_emplace(_seiten[i], static_cast<int>(i) + 1);
  }

  std::vector<Link> links(int seite) {
    std::vector<Link> links;
    if (seite < 1 || seite > static_cast<int>(_seiten.size())) return links;
    const PdfWert annotationen = _datei.array(_datei.objekt(_seiten[static_cast<size_t>(seite - 1)])["/Annots"]);
    for (const PdfWert& a : annotationen.liste()) {
      const PdfWert link = _datei.dict(a);
      // The editor's own links know their pages themselves.
      if (!_datei.aufloesen(link["/Subtype"]).istName("/Link") || vonOstrel(link)) continue;
      const std::optional<Ort> ort = ortVon(_datei, link);
      const PdfWert ziel = _ziele.ausgeschrieben(pdfZielVon(_datei, link));
      const int zielSeite = seitennummer(ziel[0]);
      if (!ort || zielSeite == 0) continue;
      Link l{*ort, zielSeite, {}};
      // Written out, because a reference would mean another object in the new file.
      for (size_t i = 1; i < ziel.size(); ++i) l.rest.push_back(_datei.aufloesen(ziel[i]));
      links.push_back(std::move(l));
    }
    return links;
  }

 private:
  // Some files count the pages instead of naming them. 0: no page.
  int seitennummer(const PdfWert& wert) const {
    // An index counts from 0, so 0 is page 1; one outside the document gives 0.
    if (const std::optional<int64_t> index = wert.ganz())
      return *index >= 0 && *index < static_cast<int64_t>(_seiten.size()) ? static_cast<int>(*index) + 1 : 0;
    const auto nummer = _nummern.find(wert.verweis());
    return nummer == _nummern.end() ? 0 : nummer->second;
  }

  const PdfDatei& _datei;
  const std::vector<int> _seiten;
  std::unordered_map<int, int> _nummern;  // by page object
  PdfZiele _ziele;
};

// The new file's pages by what they show: versions of one page have the same number, whichever source they are in.
class Seitenorte {
 public:
  // `objekte` and `seiten` run side by side, one entry for each page. When several pages show the
  // same thing, links lead to the first.
  Seitenorte(const std::vector<int>& objekte, const SeitenHerkuenfte& seiten, const SeitenKennungen& kennungen)
      : _kennungen(kennungen) {
    for (size_t i = 0; i < seiten.size(); ++i)
      if (seiten[i]) _orte.try_emplace(kennung(seiten[i]->quelle, seiten[i]->seite), objekte[i]);
  }

  // Without a known number one is made from source and page, negative to set it apart: source 2,
  // page 5 gives -2000005.
  int64_t kennung(int quelle, int seite) const {
    const auto k = _kennungen.find(quelle);
    return k == _kennungen.end() || seite > static_cast<int>(k->second.size())
               ? -(int64_t{quelle} * 1'000'000 + seite)
               : k->second[static_cast<size_t>(seite - 1)];
  }
  int objekt(int64_t kennung) const {
    const auto ort = _orte.find(kennung);
    return ort == _orte.end() ? 0 : ort->second;
  }
  void merken(int64_t kennung, int objekt) { _orte[kennung] = objekt; }

 private:
  const SeitenKennungen& _kennungen;
  std::unordered_map<int64_t, int> _orte;
};

// An empty page at the end.
int platzhalterAnfuegen(PdfRoh& roh) {
  // The page hangs directly under the root of the page tree, whose list and count must grow
  // together. Being last, it shifts no other page.
  const int baum = roh.katalog()["/Pages"].verweis();
  PdfWert seiten = roh.objekt(baum);
  std::vector<PdfWert> kinder = roh.array(seiten["/Kids"]).liste();
  const int neu =
      roh.neu(PdfWert::aus("<< /Type /Page /Parent " + std::to_string(baum) + " 0 R /MediaBox [0 0 10 10] >>"));
  kinder.push_back(PdfWert::verweis(neu));
  seiten.setzen("/Kids", PdfWert::liste(std::move(kinder)));
  seiten.setzen("/Count", roh.wert(seiten, "/Count").ganz().value_or(0) + 1);
  roh.setzen(baum, std::move(seiten));
  return neu;
}

}  // namespace

// Compares the links of each source page with those at the same place on the new page and sets the
// target where the new one leads nowhere. Without `platzhalter`, links to pages that are not in
// the new file stay as they are; with it, such pages are added empty and their numbers reported
// there.
void linkZieleUebernehmen(PdfRoh& roh, const SeitenHerkuenfte& seiten, const PdfQuellen& quellen,
                          const SeitenKennungen& kennungen, std::vector<int64_t>* platzhalter) {
  const std::vector<int> nummern = roh.seitenNummern();
  // Entry i of `seiten` must describe page i, or links would be matched with the wrong page.
  if (nummern.size() != seiten.size()) throw PdfFormatFehler("Seitenzahl passt nicht");
  const std::unordered_set<int> gueltig(nummern.begin(), nummern.end());
  Seitenorte orte(nummern, seiten, kennungen);
  std::map<int, Quelle> gelesen;

  // Says whether a link already works and must be left alone: it has an action other than a jump,
  // or its target is a page of this file.
  const auto fuehrtHin = [&](const PdfWert& link) {
    const PdfWert aktion = roh.dict(link["/A"]);
    if (!link.hat("/Dest") && !aktion.istNull() && !aktion["/S"].istName("/GoTo")) return true;  // somewhere else
    PdfWert ziel = pdfZielVon(roh, link);
    if (ziel.istDict()) ziel = roh.wert(ziel, "/D");
    return gueltig.contains(ziel[0].verweis());
  };
  const auto objektFuer = [&](int64_t kennung) {
    int objekt = orte.objekt(kennung);
    if (objekt == 0 && platzhalter) {
      objekt = platzhalterAnfuegen(roh);
      // Remembered, so further links to the same missing page share one placeholder.
      orte.merken(kennung, objekt);
      platzhalter->push_back(kennung);
    }
    return objekt;
  };

  for (size_t i = 0; i < seiten.size(); ++i) {
    const auto datei = seiten[i] ? quellen.find(seiten[i]->quelle) : quellen.end();
    if (datei == quellen.end()) continue;
    const std::vector<Link> links =
        gelesen.try_emplace(datei->first, *datei->second).first->second.links(seiten[i]->seite);
    if (links.empty()) continue;

    std::vector<std::pair<int, Ort>> neue;
    const PdfWert annotationen = roh.array(roh.objekt(nummern[i])["/Annots"]);
    for (const PdfWert& a : annotationen.liste()) {
      const PdfWert link = roh.dict(a);
      const std::optional<Ort> ort = ortVon(roh, link);
      // Only annotations with an object number can be rewritten below.
      if (a.istVerweis() && ort && link["/Subtype"].istName("/Link")) neue.emplace_back(a.verweis(), *ort);
    }
    for (const Link& link : links) {
      const auto da = std::ranges::find_if(neue, [&](const auto& n) { return gleicherOrt(n.second, link.ort); });
      if (da == neue.end()) continue;
      const int nummer = da->first;
      // Each annotation is matched once, so two links at the same place find two partners. It is
      // used up even if it is then left unchanged.
      neue.erase(da);
      PdfWert neu = roh.objekt(nummer);
      if (vonOstrel(neu) || fuehrtHin(neu)) continue;
      const int zielSeite = objektFuer(orte.kennung(datei->first, link.seite));
      if (zielSeite == 0) continue;
      std::vector<PdfWert> ziel = link.rest;
      // The new page goes in front of what the source said about the view.
      ziel.insert(ziel.begin(), PdfWert::verweis(zielSeite));
      PdfWert aktion = roh.dict(neu["/A"]);
      // A jump keeps its action and gets only a new target. Otherwise the target goes into
      // "/Dest", and "/A" must go, as a link may not have both.
      if (aktion["/S"].istName("/GoTo")) {
        aktion.setzen("/D", PdfWert::liste(std::move(ziel)));
        neu.setzen("/A", std::move(aktion));
      } else {
        neu.entfernen("/A");
        neu.setzen("/Dest", PdfWert::liste(std::move(ziel)));
      }
      roh.setzen(nummer, std::move(neu));
    }
  }
}

}  // namespace ostrel
