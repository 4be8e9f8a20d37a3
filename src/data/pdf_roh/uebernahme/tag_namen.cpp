/*
 * Renames roles, attribute classes and tag IDs of one document where they collide with those of
 * others, so that the names stay distinct when their tags come together. tagsTrennen first gathers
 * what the others use, then separates the two maps through karteTrennen and the IDs by itself, and
 * at last changes the tags that use a renamed entry. Without collisions only the language is
 * entered in the top tags.
 */
#include "data/pdf_roh/uebernahme/tag_namen.h"

#include <algorithm>
#include <map>
#include <set>
#include <string>

#include "data/pdf_roh/datei/pdf_aendern.h"

namespace ostrel {

namespace {

using Namen = std::map<std::string, std::string>;  // old and new ones

PdfWert tagWurzel(const PdfObjekte& roh) { return roh.dict(roh.katalog()["/StructTreeRoot"]); }

std::set<std::string> kennungen(const PdfObjekte& roh) {
  std::set<std::string> aus;
  // Other objects have an /ID too; only those with a name in /S and a string as /ID count.
  for (const int n : roh.mitSchluessel("/ID"))
    if (const PdfWert tag = roh.objekt(n); tag["/S"].istName() && tag["/ID"].istZeichenkette())
      aus.insert(tag["/ID"].bytes());
  return aus;
}

std::string freierName(const std::string& name, const std::set<std::string>& vergeben) {
  // Starts at 2: when cell and cell_2 are taken, cell_3 is the answer.
  for (int n = 2;; ++n)
    if (std::string versuch = name + "_" + std::to_string(n); !vergeben.contains(versuch)) return versuch;
}

// The entries of a map that stand for something else in one of the others. They get their new names there.
Namen karteTrennen(PdfRoh& roh, PdfWert& wurzel, const char* karte, const std::vector<PdfWert>& andere) {
  const auto text = [](const PdfObjekte& o, const PdfWert& w) { return pdfWertText(o.aufloesen(w)); };
  const PdfWert alle = roh.dict(wurzel[karte]);
  std::set<std::string> vergeben;
  for (const PdfWert& k : andere)
    for (const auto& [name, wert] : k.eintraege()) vergeben.insert(name);
  for (const auto& [name, wert] : alle.eintraege()) vergeben.insert(name);
  Namen aus;
  PdfWert neu = PdfWert::dict();
  for (const auto& [name, wert] : alle.eintraege()) {
    // The same name with the same meaning may stay. If /Absatz stands for /P here and for /H1
    // elsewhere, it becomes /Absatz_2 here. The new name counts as taken at once, so two entries
    // cannot get the same.
    const bool anders = std::ranges::any_of(
        andere, [&](const PdfWert& k) { return k.hat(name) && pdfWertText(k[name]) != text(roh, wert); });
    if (anders) vergeben.insert(aus[name] = freierName(name, vergeben));
    neu.setzen(anders ? aus[name] : name, wert);
  }
  if (!aus.empty()) wurzel.setzen(karte, std::move(neu));
  return aus;
}

// A name, a text, or a list with such ones in it. Answers whether one changed.
bool umbenennen(PdfWert& wert, const Namen& namen) {
  if (wert.istListe()) {
    bool da = false;
    // The call stands before the old value of da, so that the parts after the first hit are
    // renamed too.
    for (PdfWert& teil : wert.listeAendern()) da = umbenennen(teil, namen) || da;
    return da;
  }
  const auto neu = namen.find(wert.istName() ? wert.name() : wert.istZeichenkette() ? wert.bytes() : std::string());
  if (neu == namen.end()) return false;
  wert = wert.istName() ? PdfWert::name(neu->second) : PdfWert::bytes(neu->second);
  return true;
}

// Table cells name their heads in an attribute.
bool koepfeUmbenennen(const PdfObjekte& roh, PdfWert& attribute, const Namen& namen) {
  // Resolved into the tag's own copy, so attributes that several tags share are not changed for
  // the others.
  attribute = roh.aufloesen(attribute);
  if (attribute.istListe()) {
    bool da = false;
    for (PdfWert& teil : attribute.listeAendern()) da = koepfeUmbenennen(roh, teil, namen) || da;
    return da;
  }
  PdfWert koepfe = roh.aufloesen(attribute["/Headers"]);
  if (!umbenennen(koepfe, namen)) return false;
  attribute.setzen("/Headers", std::move(koepfe));
  return true;
}

// The language of the catalog holds for the whole document. Set on the top tags that have none of
// their own, it passes on to the tags below.
void spracheEintragen(PdfRoh& roh, const PdfWert& wurzel) {
  const PdfWert sprache = roh.wert(roh.katalog(), "/Lang");
  if (sprache.text().empty()) return;
  const PdfWert kinder = roh.array(wurzel["/K"]);
  for (const PdfWert& k : kinder.istListe() ? kinder.liste() : std::vector{wurzel["/K"]})
    if (k.istVerweis() && roh.dict(k).hat("/S") && !roh.dict(k).hat("/Lang")) roh.setzen(k.verweis(), "/Lang", sprache);
}

}  // namespace

void tagsTrennen(PdfRoh& roh, const std::vector<std::shared_ptr<const PdfDatei>>& andere) {
  PdfWert wurzel = roh.katalog()["/StructTreeRoot"];
  if (roh.dict(wurzel).istNull()) return;
  spracheEintragen(roh, roh.dict(wurzel));

  std::vector<PdfWert> rollen, klassen;
  std::set<std::string> vergeben;  // IDs
  for (const auto& datei : andere) {
    const PdfWert dort = datei ? tagWurzel(*datei) : PdfWert();
    if (dort.istNull()) continue;
    rollen.push_back(datei->dict(dort["/RoleMap"]));
    klassen.push_back(datei->dict(dort["/ClassMap"]));
    vergeben.merge(kennungen(*datei));
  }
  // The list has one entry for each other document with tags, even without a role map; none means
  // that nothing can collide.
  if (rollen.empty()) return;
  Namen arten, stile, einzelne;
  dortAendern(roh, wurzel, [&](PdfWert& w) {
    arten = karteTrennen(roh, w, "/RoleMap", rollen);
    stile = karteTrennen(roh, w, "/ClassMap", klassen);
  });
  // The foreign IDs are kept apart, because vergeben takes in the document's own ones next and
  // would make each of them look like a collision.
  const std::set<std::string> eigene = kennungen(roh), fremde = vergeben;
  vergeben.insert(eigene.begin(), eigene.end());
  for (const std::string& k : eigene)
    if (fremde.contains(k)) vergeben.insert(einzelne[k] = freierName(k, vergeben));
  if (arten.empty() && stile.empty() && einzelne.empty()) return;

  for (const int n : roh.mitSchluessel("/S")) {
    PdfWert tag = roh.objekt(n);
    // Actions have an /S as well; /P, the parent, is what a tag needs to have.
    if (!tag["/S"].istName() || !tag.hat("/P")) continue;
    bool anders = false;
    const auto eintrag = [&](const char* schluessel, const auto& aendern) {
      PdfWert wert = tag[schluessel];
      if (wert.istNull() || !aendern(wert)) return;
      tag.setzen(schluessel, std::move(wert));
      anders = true;
    };
    eintrag("/S", [&](PdfWert& w) { return umbenennen(w, arten); });
    eintrag("/C", [&](PdfWert& w) { return umbenennen(w = roh.aufloesen(w), stile); });
    eintrag("/ID", [&](PdfWert& w) { return umbenennen(w, einzelne); });
    // Cells name their heads by /ID, so they follow the same new names.
    eintrag("/A", [&](PdfWert& w) { return koepfeUmbenennen(roh, w, einzelne); });
    if (anders) roh.setzen(n, std::move(tag));
  }
}

}  // namespace ostrel
