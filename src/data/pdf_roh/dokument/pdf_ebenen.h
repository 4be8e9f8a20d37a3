// Layers in the file: its optional content groups and which annotations belong to them.
#pragma once
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "data/modell/seiten/ebenen.h"
#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdf_roh/uebernahme/quellen_uebernahme.h"

namespace ostrel {

Ebenen ebenenAus(const PdfObjekte& roh);  // never fails

struct Ebenengruppe {
  int nummer = 0;  // of the object; 0: it stands in the list itself
  std::string name{};
  bool sichtbar = true;  // when the file opens
};
std::vector<Ebenengruppe> ebenengruppen(
    const PdfObjekte& roh);  // as the catalogue lists them; several may share a name

std::string ebeneVon(const PdfObjekte& roh, const PdfWert& oc);  // the name of an annotation's layer; empty: on none

// Pages of `hier` that were copied from `dort` bring groups along, and names do not tell all of them apart. Answers
// what they are there, by their numbers here. `seiten`: page objects here and there.
std::map<int, int> gruppenWiederfinden(const PdfObjekte& hier, const PdfObjekte& dort,
                                       const std::vector<std::pair<int, int>>& seiten);

// Which content is seen on the screen when the file is opened. `oc`: the group, or rule over several groups, that a
// mark or an object belongs to.
class Ebenensicht {
 public:
  explicit Ebenensicht(const PdfObjekte& roh);
  Ebenensicht(const PdfRoh& roh, const Ebenen& ebenen);  // as a document shows them whose pages these are
  bool sichtbar(const PdfWert& oc) const;
  bool sichtbar(int gruppe) const { return !_versteckt.contains(gruppe); }
  bool alles() const { return _versteckt.empty(); }

 private:
  bool regel(const PdfWert& ausdruck, int tiefe) const;

  const PdfObjekte& _roh;
  std::set<int> _versteckt{};
};

// Makes the groups that are missing and puts each annotation with the private key /OstrelEbene into its own.
void ebenenZuordnen(PdfRoh& roh, const std::vector<std::string>& namen);
// Writes which of the file's groups are hidden. No layers at all leave the file as it is. Groups that came with pages
// are as their own file shows them, unless `ebenen` says something else of their name than that file.
void ebenenSchreiben(PdfRoh& roh, const Ebenen& ebenen, const SeitenHerkuenfte& seiten = {},
                     const PdfQuellen& quellen = {});

// For a file that has layers of its own: new ones join them, and those change of which `neu` says something else than
// `alt`. Groups that share a name stay several.
void ebenenAendern(PdfRoh& roh, const Ebenen& alt, const Ebenen& neu);
void ebenenDazu(PdfRoh& roh,
                const std::vector<Ebenengruppe>& neue);  // groups that came with pages, by objects of `roh`

void ebenenUmbenennen(PdfRoh& roh, const Ebenen& ebenen);  // those that have a new name

// Takes layers off the list on which nothing of the pages lies: their names belong to pages that are gone.
void ungenutzteEbenenEntfernen(PdfRoh& roh);

}  // namespace ostrel
