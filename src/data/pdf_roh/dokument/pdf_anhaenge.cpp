/*
 * Lists, adds and removes the files embedded in a PDF. A file is known in two ways: callers name
 * it by its place in the name tree's order, counted from 0, while the code ties entries together
 * by the object number of their data, which `inhaltVon` finds. That number links the tree to the
 * /AF lists of pages and catalog, where separate entries may lead to the same data. A change first
 * collects what stays, then clears associations of removed data, then adds new files, and finally
 * writes the tree anew as one flat, sorted node.
 */
#include "data/pdf_roh/dokument/pdf_anhaenge.h"

#include <algorithm>
#include <ctime>
#include <map>

#include "data/pdf_roh/datei/pdf_aendern.h"
#include "data/pdf_roh/datei/pdf_datum.h"
#include "data/pdf_roh/datei/pdf_filter.h"
#include "data/pdf_roh/datei/pdf_sammeln.h"
#include "data/pdf_roh/datei/pdf_uebertrag.h"
#include "data/pdf_roh/datei/verschluesselung.h"
#include "grund/text.h"

namespace ostrel {

EingebetteteDateien eingebetteteDateien(const PdfObjekte& roh) {
  return baumEintraege(roh, roh.dict(roh.katalog()["/Names"])["/EmbeddedFiles"], "/Names");
}

// Works as the identity of a file, since different entries for one file share this number. It is 0
// where the entry has no reference to data, so callers that gather numbers have to reckon with 0.
int inhaltVon(const PdfObjekte& roh, const PdfWert& angabe) {
  return roh.dict(roh.dict(angabe)["/EF"])["/F"].verweis();
}

namespace {

// The dictionary with /EF may sit inside another object, such as a page's or a comment's, so
// nested lists and dictionaries are searched too, down to 30 levels.
void dateinamenSammeln(const PdfObjekte& roh, const PdfWert& wert, std::set<std::string>& namen, int tiefe = 0) {
  constexpr int tiefste = 30;
  if (tiefe > tiefste) return;
  for (const PdfWert& teil : wert.liste()) dateinamenSammeln(roh, teil, namen, tiefe + 1);
  if (!wert.istDict() && !wert.istStrom()) return;
  if (wert.hat("/EF")) {
    // /UF is the Unicode form of the name and goes first, /F is the older one. A file with neither
    // still shows up, as "Anhang".
    std::string name = roh.wert(wert, "/UF").text();
    if (name.empty()) name = roh.wert(wert, "/F").text();
    namen.insert(name.empty() ? "Anhang" : std::move(name));
  }
  for (const auto& [schluessel, teil] : wert.eintraege()) dateinamenSammeln(roh, teil, namen, tiefe + 1);
}

// Makes two new objects, the compressed data and the entry that leads to them, and returns a
// reference to the entry, so that the name tree and /AF lists can share it.
PdfWert dateiangabe(PdfRoh& roh, const NeueDatei& datei, const std::string& name) {
  PdfWert strom =
      PdfWert::dict({{"/Type", PdfWert::name("/EmbeddedFile")}, {"/Filter", PdfWert::name("/FlateDecode")}});
  // /Size is the length before compression, hence taken from the data as given and not from the
  // stream.
  strom.setzen("/Params", PdfWert::dict({{"/Size", int64_t(datei.daten.size())},
                                         {"/ModDate", PdfWert::text(pdfDatum(std::time(nullptr)))}}));
  const PdfWert inhalt =
      PdfWert::verweis(roh.neu(PdfWert::strom(std::move(strom), Bytes(flateSchreiben(datei.daten.text())))));
  PdfWert angabe = PdfWert::dict({{"/Type", PdfWert::name("/Filespec")},
                                  {"/F", PdfWert::text(name)},
                                  {"/UF", PdfWert::text(name)},
                                  {"/EF", PdfWert::dict({{"/F", inhalt}, {"/UF", inhalt}})}});
  if (!datei.beschreibung.empty()) angabe.setzen("/Desc", PdfWert::text(datei.beschreibung));
  return PdfWert::verweis(roh.neu(std::move(angabe)));
}

// With its own entries, but for the name. What belongs to the document as a whole there belongs to this one.
PdfWert uebernommen(PdfRoh& roh, const NeueDatei& datei, const std::string& name) {
  // Without a source, or with a place outside its list (-1 is the default), the entry is built
  // afresh from name and data.
  const EingebetteteDateien alle = datei.quelle ? eingebetteteDateien(*datei.quelle) : EingebetteteDateien();
  if (datei.stelle < 0 || size_t(datei.stelle) >= alle.size()) return dateiangabe(roh, datei, name);
  const PdfWert& dort = alle[size_t(datei.stelle)].second;
  PdfWert angabe = PdfUebertrag(roh, *datei.quelle).kopie(datei.quelle->dict(dort));
  // The copied entry may lead to no data here; then the bytes in `datei.daten` serve instead.
  if (roh.objekt(inhaltVon(roh, angabe)).istNull()) return dateiangabe(roh, datei, name);
  // The name may have got a number to keep it apart from others, so the copy must not keep its old
  // one.
  for (const char* k : {"/F", "/UF"}) angabe.setzen(k, PdfWert::text(name));
  const PdfWert hier = PdfWert::verweis(roh.neu(std::move(angabe)));
  // The source's catalog may name the file through a different entry object than its tree does, so
  // both are compared by their data.
  const PdfWert zugeordnete = datei.quelle->array(datei.quelle->katalog()["/AF"]);
  if (std::ranges::any_of(zugeordnete.liste(), [&](const PdfWert& a) {
        return inhaltVon(*datei.quelle, a) == inhaltVon(*datei.quelle, dort);
      })) {
    PdfWert liste = roh.array(roh.katalog()["/AF"]);
    liste.anfuegen(hier);
    roh.katalogSetzen("/AF", std::move(liste));
  }
  return hier;
}

// Invoices name their attached data in the document as well, formulas theirs in the structure: what was removed would
// stay in the file for them.
void zuordnungenEntfernen(PdfRoh& roh, const std::set<int>& inhalte) {
  // Objects are found in the underlying file, but their lists are read through `roh`, so that
  // earlier changes to them count.
  for (const int n : roh.datei().mitSchluessel("/AF")) {
    const PdfWert liste = roh.array(roh.objekt(n)["/AF"]);
    std::vector<PdfWert> rest = liste.liste();
    std::erase_if(rest, [&](const PdfWert& angabe) { return inhalte.contains(inhaltVon(roh, angabe)); });
    // Lists that lost nothing are not written again. An emptied one becomes null, which in PDF
    // equals a missing key.
    if (rest.size() < liste.size()) roh.setzen(n, "/AF", rest.empty() ? PdfWert() : PdfWert::liste(std::move(rest)));
  }
}

// "Plan.pdf" becomes "Plan (2).pdf" when the name is taken; case does not count.
std::string freierDateiname(const std::string& name, std::set<std::string>& vergeben) {
  // A leading dot starts no ending: ".profil" becomes ".profil (2)". Of several dots the last one
  // counts: "a.tar.gz" becomes "a.tar (2).gz".
  const size_t punkt = name.rfind('.');
  const size_t ende = punkt == std::string::npos || punkt == 0 ? name.size() : punkt;
  std::string versuch = name;
  // `insert` tests and reserves in one step, so the name returned here is already taken for the
  // next call.
  for (int n = 2; !vergeben.insert(klein(versuch)).second; ++n)
    versuch = name.substr(0, ende) + " (" + std::to_string(n) + ")" + name.substr(ende);
  return versuch;
}

}  // namespace

std::set<std::string> enthalteneDateinamen(const PdfObjekte& roh) {
  std::set<std::string> aus;
  for (const int n : roh.mitSchluessel("/EF")) dateinamenSammeln(roh, roh.objekt(n), aus);
  return aus;
}

std::map<int, std::set<int>> seitenDerDateien(const PdfObjekte& roh) {
  std::map<int, std::set<int>> aus;
  // The size of this map serves as the next place. That holds because the first repeated number
  // ends the function with an empty result.
  std::map<int, int> stellen;  // by their contents
  for (const auto& [name, angabe] : eingebetteteDateien(roh)) {
    const int stelle = int(stellen.size());
    if (!stellen.try_emplace(inhaltVon(roh, angabe), stelle).second) return aus;  // nobody could tell them apart
  }
  if (stellen.empty()) return aus;
  const std::vector<int> seiten = roh.seitenNummern();
  for (size_t i = 0; i < seiten.size(); ++i)
    for (const PdfWert& angabe : roh.array(roh.objekt(seiten[i])["/AF"]).liste())
      if (const auto da = stellen.find(inhaltVon(roh, angabe)); da != stellen.end()) aus[da->second].insert(int(i));
  // What the catalog names as well belongs to the whole document, so its pages are dropped again.
  for (const PdfWert& angabe : roh.array(roh.katalog()["/AF"]).liste())
    if (const auto da = stellen.find(inhaltVon(roh, angabe)); da != stellen.end()) aus.erase(da->second);
  return aus;
}

void seitenDateienBehalten(PdfRoh& roh, const SeitenHerkuenfte& seiten, const PdfQuellen& quellen) {
  struct Quelle {
    std::vector<int> seiten;
    std::set<int> gelistete;  // their contents
  };
  std::map<int, Quelle> gelesene;
  // Reads a source once, however many pages come from it.
  const auto quelleVon = [&](int nummer) -> const Quelle& {
    const auto [ort, neu] = gelesene.try_emplace(nummer);
    if (!neu) return ort->second;
    const PdfDatei& datei = *quellen.at(nummer);
    ort->second.seiten = datei.seitenNummern();
    for (const auto& [name, angabe] : eingebetteteDateien(datei))
      ort->second.gelistete.insert(inhaltVon(datei, angabe));
    return ort->second;
  };
  const std::vector<int> nummern = roh.seitenNummern();
  for (size_t i = 0; i < nummern.size(); ++i) {
    const PdfWert hier = roh.array(roh.objekt(nummern[i])["/AF"]);
    if (hier.size() == 0) continue;
    std::vector<PdfWert> bleiben;
    // A page without a known origin has nothing to compare with and loses its /AF.
    if (i < seiten.size() && seiten[i]) {
      const PdfDatei& datei = *quellen.at(seiten[i]->quelle);
      const Quelle& quelle = quelleVon(seiten[i]->quelle);
      // `seite` counts from 1, the page numbers from 0.
      const PdfWert dort = datei.array(datei.objekt(quelle.seiten.at(size_t(seiten[i]->seite - 1)))["/AF"]);
      // Copies have other object numbers than their originals, so the lists are matched by
      // position. If the source page has [A B] and its tree lists A, the second entry here stays.
      // Lists of different length cannot be matched, and nothing is kept.
      for (size_t k = 0; hier.size() == dort.size() && k < hier.size(); ++k)
        if (!quelle.gelistete.contains(inhaltVon(datei, dort[k]))) bleiben.push_back(hier[k]);
    }
    roh.setzen(nummern[i], "/AF", bleiben.empty() ? PdfWert() : PdfWert::liste(std::move(bleiben)));
  }
}

std::set<int> verschlosseneDateien(const PdfObjekte& roh) {
  std::set<int> aus;
  int stelle = 0;
  for (const auto& [name, angabe] : eingebetteteDateien(roh)) {
    const PdfWert inhalt = roh.objekt(inhaltVon(roh, angabe));
    const PdfStrom* s = inhalt.stromAnsicht();
    if (s && s->schutz && !s->schutz->lesbar(s->dict)) aus.insert(stelle);
    // Counts readable files too, so that the places agree with those of `eingebetteteDateien`.
    ++stelle;
  }
  return aus;
}

void eingebetteteDateienAendern(PdfRoh& roh, const std::set<int>& entfernt, const std::vector<NeueDatei>& neue) {
  std::multimap<std::string, PdfWert> nachName;  // viewers search them by their bytes; some files repeat a name
  std::set<std::string> vergeben;
  std::set<int> weg, bleiben;  // their contents
  int stelle = 0;
  for (const auto& [name, angabe] : eingebetteteDateien(roh)) {
    const bool bleibt = !entfernt.contains(stelle++);
    // An entry that leads to no data gives 0 and goes into neither set.
    if (const int inhalt = inhaltVon(roh, angabe)) (bleibt ? bleiben : weg).insert(inhalt);
    if (!bleibt) continue;
    nachName.emplace(roh.aufloesen(name).bytes(), angabe);
    vergeben.insert(klein(roh.aufloesen(name).text()));
  }
  // Two entries can share their data. While one of them stays, the associations with it must stay
  // too.
  for (const int inhalt : bleiben) weg.erase(inhalt);
  if (!weg.empty()) zuordnungenEntfernen(roh, weg);
  const std::vector<int> seiten = neue.empty() ? std::vector<int>() : roh.seitenNummern();
  for (const NeueDatei& datei : neue) {
    // Only names of kept files are taken at the start: a new "plan.pdf" keeps its name when the
    // old "Plan.pdf" goes in the same call.
    const std::string name = freierDateiname(datei.name.empty() ? "Anhang" : datei.name, vergeben);
    const PdfWert angabe = uebernommen(roh, datei, name);
    nachName.emplace(pdfTextBytes(name), angabe);
    // `at` throws for a place beyond the last page.
    for (const int i : datei.seiten) {
      PdfWert hier = roh.array(roh.objekt(seiten.at(size_t(i)))["/AF"]);
      hier.anfuegen(angabe);
      roh.setzen(seiten[size_t(i)], "/AF", std::move(hier));
    }
  }
  // The multimap yields its keys in byte order, which a name tree needs for searching. Keys and
  // entries alternate in the list.
  std::vector<PdfWert> liste;
  for (const auto& [name, angabe] : nachName) {
    liste.push_back(PdfWert::bytes(name));
    liste.push_back(angabe);
  }
  // The other trees under /Names, such as named destinations, have to survive, so just the one key
  // is replaced.
  PdfWert verzeichnis = roh.katalog()["/Names"];
  dortAendern(roh, verzeichnis, [&](PdfWert& v) {
    v.setzen("/EmbeddedFiles", liste.empty() ? PdfWert() : PdfWert::dict({{"/Names", PdfWert::liste(liste)}}));
  });
  roh.katalogSetzen("/Names", std::move(verzeichnis));
  if (liste.empty()) roh.katalogSetzen("/Collection", {});  // viewers would show an empty one in place of the pages
}

}  // namespace ostrel
