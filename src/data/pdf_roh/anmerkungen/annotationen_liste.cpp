/*
 * Changes which annotations the pages of a PDF list, and in what order. Annotations are known by
 * their object number; 0 stands for an entry that is no reference. Removing, appending and
 * ordering go through one helper that edits a copy of the page and writes it back. Bringing over
 * annotations from another file builds on these: it settles all object numbers first, copies the
 * contents next, then appends the new ones and puts the application's own into order.
 */
#include "data/pdf_roh/anmerkungen/annotationen_liste.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <string_view>
#include <unordered_map>
#include <unordered_set>

#include "data/pdf_roh/datei/pdf_aendern.h"
#include "data/pdf_roh/datei/pdf_uebertrag.h"

namespace ostrel {

namespace {

// The page is written back at the very end from a copy taken at the start, so `aendern` must not
// change the page object itself: that change would be lost. An entry that leads to nothing is
// dropped first, and a list left empty in the page is taken out.
void listeAendern(PdfRoh& roh, int seite, const std::function<void(std::vector<PdfWert>&)>& aendern) {
  PdfWert dict = roh.objekt(seite);
  if (roh.array(dict["/Annots"]).istNull()) dict.entfernen("/Annots");
  eintragAendern(roh, dict, "/Annots", [&](PdfWert& liste) { aendern(liste.listeAendern()); });
  if (dict["/Annots"].istListe() && dict["/Annots"].size() == 0) dict.entfernen("/Annots");
  roh.setzen(seite, std::move(dict));
}

// Fields are one wherever they stand, and the links of a menu are the same on a thousand pages.
bool gehoertZurSeite(const PdfRoh& roh, const PdfWert& a) {
  const PdfWert art = roh.wert(a, "/Subtype");
  // The application's own annotations belong to their page even when they are links.
  return a.hat("/OstrelDaten") || !(art.istName("/Widget") || art.istName("/Link"));
}

}  // namespace

// The first page to list an object keeps it, later pages get copies. If pages 3 and 7 both list
// [10 11], 10 a note and 11 a link, page 7 ends with [50 11], where 50 is the copy of the note.
void annotationenTrennen(PdfRoh& roh) {
  std::unordered_set<int> vergeben;  // pages, their lists and what is on them
  for (const int seite : roh.seitenNummern()) {
    if (!vergeben.insert(seite).second) continue;
    const PdfWert ort = roh.objekt(seite)["/Annots"], liste = roh.array(ort);
    std::unordered_map<int, int> kopien;
    // Asked before this page's own entries are added to `vergeben`, so an annotation listed twice
    // on one page is not taken for a shared one.
    for (const PdfWert& a : liste.liste())
      if (vergeben.contains(a.verweis()) && gehoertZurSeite(roh, roh.dict(a))) kopien.try_emplace(a.verweis());
    // A shared list object is reason enough: even if nothing on it needs copying, the page gets a
    // list of its own.
    const bool geteilt = vergeben.contains(ort.verweis()) || !kopien.empty();
    for (const PdfWert& a : liste.liste())
      if (a.istVerweis()) vergeben.insert(a.verweis());
    if (ort.istVerweis()) vergeben.insert(ort.verweis());
    if (!geteilt) continue;
    // All numbers are given out before the first copy is written, since a copy may point to
    // another that comes later.
    for (auto& [alt, neu] : kopien) neu = roh.neu();
    const auto hier = [&](const PdfWert& w) {
      const auto kopie = kopien.find(w.verweis());
      return kopie == kopien.end() ? w : PdfWert::verweis(kopie->second);
    };
    for (const auto& [alt, neu] : kopien) {
      PdfWert a = roh.objekt(alt);
      // Windows and answers must lead to the copies on this page; links to anything not copied
      // stay as they are.
      for (const char* k : {"/Popup", "/Parent", "/IRT"})
        if (a.hat(k)) a.setzen(k, hier(a[k]));
      if (a.hat("/P")) a.setzen("/P", PdfWert::verweis(seite));
      // This key leads to the original's place in the structure tree, which a copy cannot share.
      a.entfernen("/StructParent");
      roh.setzen(neu, std::move(a));
    }
    std::vector<PdfWert> eigene = liste.liste();
    std::ranges::transform(eigene, eigene.begin(), hier);
    roh.setzen(seite, "/Annots", PdfWert::liste(std::move(eigene)));
  }
}

std::set<int> mitAntworten(const PdfRoh& roh, int seite, std::set<int> stellen) {
  const PdfWert liste = roh.array(roh.objekt(seite)["/Annots"]);
  std::unordered_map<int, std::vector<int>> antworten;  // places by the object that is answered
  for (size_t i = 0; i < liste.size(); ++i) {
    const PdfWert a = roh.dict(liste[i]);
    // Members of a group hang on /IRT as well but are no answers, so they are left out.
    if (const int ziel = a["/IRT"].verweis(); ziel != 0 && !roh.wert(a, "/RT").istName("/Group"))
      antworten[ziel].push_back(int(i));
  }
  std::vector<int> offen(stellen.begin(), stellen.end());
  while (!offen.empty()) {
    const int n = liste[size_t(offen.back())].verweis();
    offen.pop_back();
    // A place is followed up only when it is new, so circles of answers come to an end. With 1
    // answering 0 and 2 answering 1, {0} grows to {0, 1, 2}.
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
      // A place beyond the list throws here, before any object is deleted.
      const PdfWert& a = liste.at(size_t(i));
      weg.insert(a.verweis());
      weg.insert(roh.dict(a)["/Popup"].verweis());
    }
    // Direct entries all have the number 0; left in, it would sweep every direct annotation off
    // the page. Those to be removed are found by their place.
    weg.erase(0);
    std::vector<PdfWert> bleibt;
    for (size_t i = 0; i < liste.size(); ++i)
      if (!stellen.contains(int(i)) && !weg.contains(liste[i].verweis())) bleibt.push_back(liste[i]);
    liste = std::move(bleibt);
    // The objects go for the whole file, so pages that share them have to be separated with
    // annotationenTrennen first.
    for (const int n : weg) roh.loeschen(n);
  });
}

void annotationenAnfuegen(PdfRoh& roh, int seite, std::vector<PdfWert> neue) {
  if (neue.empty()) return;
  listeAendern(roh, seite, [&](std::vector<PdfWert>& liste) { std::ranges::move(neue, std::back_inserter(liste)); });
}

namespace {

// What other programs added to an annotation stays when it is drawn anew. The rest of it is ours.
PdfWert mitFremdem(PdfRoh& roh, const PdfWert& alt, PdfWert neu) {
  // For these keys the new annotation decides, even by leaving one out: an old /BE does not come
  // back when the new one has none.
  constexpr std::string_view unsere[] = {
      "/Type", "/Subtype", "/Rect",       "/Contents", "/C",  "/IC",          "/CA",     "/T",        "/Subj",
      "/M",    "/F",       "/AP",         "/AS",       "/BS", "/BE",          "/Border", "/L",        "/LE",
      "/BM",   "/InkList", "/A",          "/Dest",     "/FS", "/Sound",       "/OC",     "/Vertices", "/Sy",
      "/Name", "/RD",      "/QuadPoints", "/IT",       "/P",  "/CreationDate"};
  // The flags that hide an annotation outlast the redrawing: old 6 and new 4 give 4 | (6 & 35) =
  // 6.
  constexpr int unsichtbar = 1 | 2 | 32;
  // In a correction /IRT and /RT tie the struck text to its mark and are ours; elsewhere they may
  // be part of someone's thread and stay.
  const bool korrektur = alt.hat("/OstrelErsetzen") || alt.hat("/OstrelTeil");
  const bool textBleibt = alt["/Contents"].text() == neu["/Contents"].text();
  for (const auto& [schluessel, wert] : alt.eintraege()) {
    const bool faden = schluessel == "/IRT" || schluessel == "/RT";
    if (neu.hat(schluessel) || schluessel.starts_with("/Ostrel") || (schluessel == "/RC" && !textBleibt) ||
        (faden && korrektur) || std::ranges::find(unsere, schluessel) != std::end(unsere))
      continue;
    neu.setzen(schluessel, wert);
  }
  neu.setzen("/F", neu["/F"].ganz(0) | (alt["/F"].ganz(0) & unsichtbar));
  // Two layers can have one name.
  const std::string ebene = neu["/OstrelEbene"].text();
  if (!ebene.empty() && roh.dict(alt["/OC"])["/Name"].text() == ebene) {
    neu.entfernen("/OstrelEbene");
    neu.setzen("/OC", alt["/OC"]);
  }
  return neu;
}

// The insertion mark beside a replaced text.
int korrekturzeichen(const PdfRoh& roh, int seite, int ersetzung) {
  const std::string gruppe = roh.objekt(ersetzung)["/OstrelErsetzen"].text();
  const PdfWert liste = roh.array(roh.objekt(seite)["/Annots"]);
  // Without the check for an empty group, any annotation lacking /OstrelTeil would match.
  for (const PdfWert& a : liste.liste())
    if (!gruppe.empty() && roh.dict(a)["/OstrelTeil"].text() == gruppe) return a.verweis();
  return 0;
}

}  // namespace

void annotationenUebernehmen(PdfRoh& roh, const PdfDatei& blaetter, const std::vector<int>& seiten,
                             std::vector<Eigenfolge> eigene) {
  const std::vector<int> dort = blaetter.seitenNummern();
  if (dort.size() < seiten.size() || eigene.size() < seiten.size()) throw PdfFormatFehler("Seitenzahl passt nicht");
  struct Neue {
    PdfWert wert;
    int nummer;
    bool alt;
    int gruppe;  // a replacement and its mark name the same; 0: it is none
  };
  // Every annotation of every page gets its number and is made known here before anything is
  // copied, so that references among them arrive whatever their order.
  PdfUebertrag kopien(roh, blaetter);
  std::vector<std::vector<Neue>> neue(seiten.size());
  for (size_t i = 0; i < seiten.size(); ++i) {
    kopien.zuordnen(dort[i], seiten[i]);
    Eigenfolge& folge = eigene[i];
    size_t j = 0;
    int letzte = 0, altesZeichen = 0;
    const PdfWert liste = blaetter.array(blaetter.objekt(dort[i])["/Annots"]);
    for (const PdfWert& verweis : liste.liste()) {
      const PdfWert a = blaetter.aufloesen(verweis);
      // A mark comes after its replacement on the sheet and takes the object that was found along
      // with it.
      const bool zeichen = a.hat("/OstrelTeil");
      int alt = zeichen ? altesZeichen : 0;
      int* platz = nullptr;
      if (a.hat("/OstrelDaten")) {
        while (j < folge.objekte.size() && !folge.gezeichnet[j]) ++j;
        if (j < folge.objekte.size()) platz = &folge.objekte[j++];
        alt = platz ? *platz : 0;
        altesZeichen = alt ? korrekturzeichen(roh, seiten[i], alt) : 0;
      }
      const int nummer = alt ? alt : roh.neu();
      if (platz) *platz = letzte = nummer;
      neue[i].push_back({a, nummer, alt != 0, zeichen || a.hat("/OstrelErsetzen") ? letzte : 0});
      if (verweis.istVerweis()) kopien.zuordnen(verweis.verweis(), nummer);
    }
  }
  for (size_t i = 0; i < seiten.size(); ++i) {
    std::vector<PdfWert> dazu;
    for (const Neue& n : neue[i]) {
      PdfWert a = kopien.kopie(n.wert);
      // No other one in the file has the name.
      if (n.gruppe)
        a.setzen(a.hat("/OstrelTeil") ? "/OstrelTeil" : "/OstrelErsetzen",
                 PdfWert::text("k" + std::to_string(n.gruppe)));
      if (!n.alt) dazu.push_back(PdfWert::verweis(n.nummer));
      roh.setzen(n.nummer, n.alt ? mitFremdem(roh, roh.objekt(n.nummer), std::move(a)) : std::move(a));
    }
    // Appending has to come first: annotationenOrdnen does nothing while one of the objects is
    // missing from the page.
    annotationenAnfuegen(roh, seiten[i], std::move(dazu));
    annotationenOrdnen(roh, seiten[i], eigene[i].objekte);
  }
}

// Only the places held by these objects are refilled; the others stay put. A list [5 9 6 7] with
// the order {7, 5, 6} becomes [7 9 5 6].
void annotationenOrdnen(PdfRoh& roh, int seite, const std::vector<int>& objekte) {
  const std::unordered_set<int> alle(objekte.begin(), objekte.end());
  const PdfWert vorher = roh.array(roh.objekt(seite)["/Annots"]);
  std::vector<int> da;
  for (const PdfWert& a : vorher.liste())
    if (alle.contains(a.verweis())) da.push_back(a.verweis());
  // Equal counts also keep `naechstes` from running past the end below.
  if (da == objekte || da.size() != objekte.size()) return;
  listeAendern(roh, seite, [&](std::vector<PdfWert>& liste) {
    auto naechstes = objekte.begin();
    for (PdfWert& a : liste)
      if (alle.contains(a.verweis())) a = PdfWert::verweis(*naechstes++);
  });
}

}  // namespace ostrel
