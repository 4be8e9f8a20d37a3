/*
 * Carries out a prepared save on the raw objects of a PDF in stages: first the pages with their
 * annotations, then what the document says beside its pages, last the bytes. The first stage
 * settles the object numbers of the pages once, and its helpers use them to translate page indexes
 * of the opened file. That file stays readable beside the changed objects, so passes can compare
 * before and after to find what was deleted. Order matters throughout: several passes run only if
 * something has changed by then, and the last stage either appends to the file or writes it whole.
 */
#include "data/dokument/fortschreibung.h"

#include <algorithm>
#include <iterator>
#include <set>
#include <unordered_set>

#include "data/pdf_roh/anmerkungen/annotationen_liste.h"
#include "data/pdf_roh/datei/pdf_aendern.h"
#include "data/pdf_roh/datei/seitenbaum.h"
#include "data/pdf_roh/dokument/geschwaerztes_tilgen.h"
#include "data/pdf_roh/dokument/pdf_angaben.h"
#include "data/pdf_roh/dokument/pdf_ebenen.h"
#include "data/pdf_roh/dokument/pdf_lesehilfe.h"
#include "data/pdf_roh/dokument/pdf_messbereiche.h"
#include "data/pdf_roh/dokument/pdf_nachtrag_dokument.h"
#include "data/pdf_roh/dokument/pdf_seitenbeschriftung.h"
#include "data/pdf_roh/dokument/pdf_spuren.h"
#include "data/pdf_roh/dokument/pdf_zielnamen.h"
#include "data/pdf_roh/formular/pdf_felder.h"
#include "data/pdf_roh/formular/pdf_skripte.h"
#include "data/pdf_roh/inhalt/aufbaumarken.h"
#include "data/pdf_roh/inhalt/buchstabenfolge.h"
#include "data/pdf_roh/inhalt/inhalt_nutzung.h"
#include "data/pdf_roh/inhalt/inhalt_schrift.h"
#include "data/pdf_roh/inhalt/inhalt_strom.h"
#include "data/pdf_roh/inhalt/to_unicode.h"
#include "data/pdf_roh/seiten/gemalte_tags.h"
#include "data/pdf_roh/seiten/seiten_einfuegen.h"
#include "data/pdf_roh/uebernahme/tag_ordnung.h"
#include "data/pdf_roh/uebernahme/tags_stutzen.h"
#include "data/pdfium/rohe_seite.h"
#include "data/seiteninhalt/lauf/seiten_inhalt.h"
#include "l10n/sprache.h"

namespace ostrel {

std::vector<Blatt> blaetterVon(const Fortschreibung& f) {
  std::vector<Blatt> aus;
  const std::vector<PdfSeite> seiten = f.datei->seiten();
  for (const int k : f.blaetter) {
    const PdfWert& seite = seiten.at(size_t(k)).dict;
    const auto gedreht = f.drehung.find(k);
    // A rotation that this save sets wins over the one in the file, since the sheets are drawn on
    // before the page objects get it.
    const int grad = gedreht != f.drehung.end() ? gedreht->second : int(f.datei->zahl(seite["/Rotate"]).value_or(0));
    // Brings degrees to quarter turns from 0 to 3, also below zero and beyond a full turn: -90
    // gives -1, then 3; 450 gives 5, then 1.
    aus.push_back({sichtbareBox(*f.datei, seite), (grad / 90 % 4 + 4) % 4});
  }
  return aus;
}

namespace {

// Serial letters note for whom each page is: in a tree that knows those of all others.
void empfaengerVergessen(PdfRoh& roh) {
  if (!roh.katalog().hat("/DPartRoot")) return;
  roh.katalogSetzen("/DPartRoot", {});
  for (const int n : roh.seitenNummern()) roh.setzen(n, "/DPart", {});
}

// Pages that are gone go with their fields and tags, which would keep their text in the file.
void seitenTilgen(PdfRoh& roh, const std::vector<int>& seiten) {
  // The page tree must already be without these pages. The second loop takes the pages it finds
  // there for the remaining ones, and would otherwise spare each annotation of the pages that go.
  if (seiten.empty()) return;
  std::unordered_set<int> annotationen;
  for (const int n : seiten) {
    const PdfWert liste = roh.array(roh.objekt(n)["/Annots"]);
    for (const PdfWert& a : liste.liste())
      if (a.istVerweis()) annotationen.insert(a.verweis());
  }
  const std::unordered_set<int> weg(seiten.begin(), seiten.end());
  for (const int n : roh.seitenNummern()) {
    const PdfWert liste = roh.array(roh.objekt(n)["/Annots"]);
    for (const PdfWert& a : liste.liste())
      if (a.istVerweis()) {
        annotationen.erase(a.verweis());  // copies of a page may list the same ones
        // Remaining pages may have links to a page that goes. Only a link whose target was really
        // loosened is written back, so the others stay unchanged.
        PdfWert link = roh.objekt(a.verweis());
        if (zielLoesen(roh, link, [&](const PdfWert& seite) { return weg.contains(seite.verweis()); }))
          roh.setzen(a.verweis(), std::move(link));
      }
  }
  felderOhneWidgets(roh, annotationen);
  tagsStutzen(roh, weg);
  empfaengerVergessen(roh);
  zielnamenTilgen(roh, weg);
  zertifizierungPruefen(roh);
  // The objects go last: the passes above get their numbers and may still have to look at them.
  for (const int n : annotationen) roh.loeschen(n);
  for (const int n : seiten) roh.loeschen(n);
}

// What tags say of content that was deleted from its page must not stay, such as the description of a picture.
LeereMarken leereMarken(const PdfRoh& roh, const Fortschreibung& f, const PdfDatei& neueDatei,
                        const std::vector<int>& nummern) {
  LeereMarken aus;
  if (!roh.katalog().hat("/StructTreeRoot")) return aus;
  // Two different indexes: old pages are found by the index that the new one replaces, new ones by
  // their place in the order of the save, which is that of the new file.
  const std::vector<PdfSeite> alte = f.datei->seiten(), neue = neueDatei.seiten();
  for (size_t i = 0; i < f.neue.size(); ++i) {
    const NeueSeite& s = f.neue[i];
    // A page that replaces none has no earlier state to compare with, and where the old tags go
    // altogether there is no use in looking for single empty marks.
    if (!s.ersetzt || s.fremd || s.ohneTags) continue;
    const auto vorher = gefuellteMarken(*f.datei, alte.at(size_t(*s.ersetzt)).dict);
    const auto jetzt = gefuellteMarken(neueDatei, neue.at(i).dict);
    // Without a result for both states nothing can be said, so the tags of this page stay as they
    // are.
    if (!vorher || !jetzt) continue;
    std::set<int64_t> weg;
    // Marks that had content before and have none now: {0, 1, 2} before and {0, 2} now leave {1}.
    // They are noted under the object number of the old page.
    std::ranges::set_difference(*vorher, *jetzt, std::inserter(weg, weg.end()));
    if (!weg.empty()) aus[nummern.at(size_t(*s.ersetzt))] = std::move(weg);
  }
  return aus;
}

// A picture or shape that a page paints.
struct Gemaltes {
  PdfRechteck ort{};
  std::optional<int64_t> pixel{};  // of pictures: they keep them wherever they are moved
};
std::vector<Gemaltes> gemaltes(const PdfObjekte& roh, const PdfWert& seite) {
  std::vector<Gemaltes> aus;
  InhaltSchriften schriften;
  const auto strom = seiteninhaltLesen(roh, seite, schriften);
  for (const Malobjekt& o : strom->objekte) {
    if (o.art == Malart::text) continue;
    const auto mass = [&](const char* k) { return roh.wert(o.objekt, k).ganz(0); };
    const bool bild = o.art == Malart::bild || o.art == Malart::formular;
    // The product serves to recognise a picture again after a move: 640 by 480 gives 307200
    // wherever it stands. A form without these entries gets 0, which still counts as a picture,
    // while shapes get no value at all.
    aus.push_back({o.grenzen, bild ? std::optional(mass("/Width") * mass("/Height")) : std::nullopt});
  }
  return aus;
}

// Whether what fills the frame was deleted, not only moved or changed in its place.
bool geloescht(const PdfRechteck& rahmen, const std::vector<Gemaltes>& vorher, const std::vector<Gemaltes>& jetzt) {
  // Pictures are judged first, each by itself. Only if none of them filled the frame do the shapes
  // inside decide, for which there is nothing but their number and place.
  bool bilder = false;
  for (const Gemaltes& v : vorher) {
    const PdfRechteck drin = gemeinsam(rahmen, v.ort);
    // A picture belongs to the frame if it covers at least half of it: of a frame of 100 by 100
    // points, an overlap of 4900 square points is too little, one of 5000 is enough.
    if (!v.pixel || drin.leer() || drin.flaeche() < rahmen.flaeche() / 2) continue;
    bilder = true;
    const auto ebenda = [&](const Gemaltes& g) {
      // Each must contain the centre of the other. A picture shrunk from 0–100 to 10–90 is still
      // in its place, but a small one at 0–20 is not, as the centre at 50 lies outside it.
      return g.pixel && g.ort.enthaelt(v.ort.mitte()) && v.ort.enthaelt(g.ort.mitte());
    };
    // An empty place alone could mean a move, so there must also be fewer pictures of this size on
    // the page. If two were painted and one was moved, there are still two; if one was deleted,
    // only one is left.
    if (std::ranges::none_of(jetzt, ebenda) &&
        std::ranges::count(jetzt, v.pixel, &Gemaltes::pixel) < std::ranges::count(vorher, v.pixel, &Gemaltes::pixel))
      return true;
  }
  const auto darin = [&](const Gemaltes& g) {
    return std::ranges::all_of(g.ort.ecken(), [&](PdfPunkt p) { return rahmen.enthaelt(p); });
  };
  // Shapes cannot be told apart, so all of this must hold: the page paints fewer objects than
  // before, one of them lay wholly in the frame, and none does now. A shape that was only moved
  // leaves the number as it was.
  return !bilder && jetzt.size() < vorher.size() && std::ranges::any_of(vorher, darin) &&
         std::ranges::none_of(jetzt, darin);
}

// Office programs describe pictures in tags without content, which only know the frame. Answers those of deleted ones.
std::unordered_set<int> leereRahmen(const PdfRoh& roh, const Fortschreibung& f, const PdfDatei& neueDatei,
                                    const std::vector<int>& nummern) {
  constexpr double spiel = 1;                                                // points
  std::unordered_map<int, std::vector<std::pair<int, PdfRechteck>>> rahmen;  // by page, with their tags
  // The tags are searched in the opened file but read from the changed one, under the same object
  // numbers. Without a tag tree the list is empty and no page has to be read.
  for (const int n : roh.katalog().hat("/StructTreeRoot") ? f.datei->mitSchluessel("/Alt") : std::vector<int>()) {
    const PdfWert tag = roh.objekt(n), attribute = roh.aufloesen(tag["/A"]);
    // A tag with children has content of its own, by which its emptiness is found; only those
    // without any need the comparison by frame.
    if (!tag.hat("/S") || tag.hat("/K")) continue;
    // The attributes may be one dictionary or a list of them. Only a box that yields exactly two
    // corners counts, so a missing or broken one is passed over.
    for (const PdfWert& a : attribute.istListe() ? attribute.liste() : std::vector{attribute})
      if (const Linienzug ecken = punkteLesen(roh, roh.dict(a)["/BBox"], {}); ecken.size() == 2)
        rahmen[tag["/Pg"].verweis()].emplace_back(n, PdfRechteck::ausPunkten(ecken).erweitert(spiel));
  }
  std::unordered_set<int> aus;
  if (rahmen.empty()) return aus;
  const std::vector<PdfSeite> alte = f.datei->seiten(), neue = neueDatei.seiten();
  for (size_t i = 0; i < f.neue.size(); ++i) {
    const std::optional<int> k = f.neue[i].ersetzt;
    const auto hier = k ? rahmen.find(nummern.at(size_t(*k))) : rahmen.end();
    // Reading all that two pages paint is costly, so it is done only for replaced pages that have
    // such a frame.
    if (hier == rahmen.end()) continue;
    const auto vorher = gemaltes(*f.datei, alte.at(size_t(*k)).dict), jetzt = gemaltes(neueDatei, neue.at(i).dict);
    for (const auto& [n, r] : hier->second)
      if (geloescht(r, vorher, jetzt)) aus.insert(n);
  }
  return aus;
}

// The objects that the pages of the new file are: some of those that the opened one has, and new ones.
struct Seitenobjekte {
  // New pages get their object numbers here, so a second instance would give them other ones. One
  // save therefore makes a single instance and hands it to all steps.
  Seitenobjekte(PdfRoh& roh, const Fortschreibung& f) : alte(f.datei->seitenNummern()) {
    for (const NeueSeite& s : f.neue) neue.push_back(s.ersetzt ? alte.at(size_t(*s.ersetzt)) : roh.neu());
    // Negative entries count from -1: -1 leads to neue[0], -2 to neue[1]. With old objects 5 and 8
    // and one new page 20, the order {0, -1, 1} becomes {5, 20, 8}. It needs both other lists to
    // be complete.
    for (const int k : f.folge) folge.push_back(k >= 0 ? alte.at(size_t(k)) : neue.at(size_t(-k - 1)));
  }
  std::vector<int> alte, neue, folge;
};

void seitenZusammenstellen(PdfRoh& roh, const Fortschreibung& f, const Bytes& neueDatei, const Seitenobjekte& objekte) {
  // The targets go by position: first one for each page of the new file in its order, then those
  // for the other pages that its links may lead to. Number 0 stands for a page that has no place
  // in the result.
  std::vector<Seitenziel> ziele;
  std::unordered_set<int> alteTags, geschwaerzte;  // pages whose tags go, or lose their texts
  for (size_t i = 0; i < f.neue.size(); ++i) {
    const NeueSeite& s = f.neue[i];
    const int n = objekte.neue[i];
    ziele.push_back({.nummer = n, .ersetzt = s.ersetzt.has_value(), .ohneTags = s.ohneTags, .fremd = s.fremd});
    // Only a page that takes the place of an old one has old tags that could go.
    if ((s.ohneTags || s.fremd) && s.ersetzt) alteTags.insert(n);
    if (s.geschwaerzt && s.ersetzt) geschwaerzte.insert(n);
  }
  for (const auto& ort : f.linkSeiten) ziele.push_back({.nummer = ort ? objekte.folge.at(*ort) : 0, .gibtEs = true});
  // Without new pages the bytes may be empty, so this must come before they are read as a file.
  if (f.neue.empty()) return;
  const PdfDatei datei(neueDatei);
  // Both comparisons are made before the tags are cut, as they need the tag tree as it was. The
  // new pages are put in only afterwards, so that their own tags are not touched by this.
  tagsStutzen(roh, alteTags, leereRahmen(roh, f, datei, objekte.alte), leereMarken(roh, f, datei, objekte.alte));
  tagTexteTilgen(roh, geschwaerzte);
  seitenEinfuegen(roh, datei, ziele);
}

// Answers the own annotations of the pages for which there are sheets.
std::vector<Eigenfolge> bestaendeAendern(PdfRoh& roh, const Fortschreibung& f, const std::vector<int>& nummern) {
  // One entry for each sheet, in the order of the sheets. A sheet on whose page nothing existing
  // changes keeps an empty one, so that the positions still match.
  std::vector<Eigenfolge> aus(f.blaetter.size());
  std::unordered_set<int> getaggte;  // fields and comments, of which some go
  for (const auto& [k, bestand] : f.bestand) {
    const int seite = nummern.at(size_t(k));
    // Noted before the change, since afterwards the list of the page no longer names what was
    // removed.
    for (const PdfWert& a : roh.array(roh.objekt(seite)["/Annots"]).liste())
      if (roh.dict(a).hat("/StructParent")) getaggte.insert(a.verweis());
    Eigenfolge folge{bestandAendern(roh, seite, bestand), {}};
    for (const EigenerPlatz& e : bestand.eigene) folge.gezeichnet.push_back(e.gezeichnet);
    // With a sheet, the order can be settled only when the drawn annotations are there too, so it
    // is passed on. Without one nothing more comes, and the annotations are ordered right away.
    if (bestand.blatt >= 0)
      aus.at(size_t(bestand.blatt)) = std::move(folge);
    else
      annotationenOrdnen(roh, seite, folge.objekte);
  }
  // Whatever still has an object was kept; what remains in the set is gone, and its tags go with
  // it.
  std::erase_if(getaggte, [&](int n) { return !roh.objekt(n).istNull(); });
  tagsStutzen(roh, {}, getaggte);
  return aus;
}

// Notes below comments that are gone, and what still leads to those: they would keep their text in the file.
void verwaistesTilgen(PdfRoh& roh, const Fortschreibung& f) {
  const std::vector<int> nummern = f.datei->seitenNummern();
  for (const auto& [k, stellen] : f.verwaistes) {
    const int seite = nummern.at(size_t(k));
    const PdfWert vorher = f.datei->array(f.datei->objekt(seite)["/Annots"]);
    // Places count in the annotation list of the opened file, not in the present one, and are
    // turned into object numbers here. A negative place means none and gives 0.
    const auto objekt = [&](int stelle) { return stelle < 0 ? 0 : vorher[size_t(stelle)].verweis(); };
    for (const LoserVerweis& l : stellen.lose) {
      const int n = objekt(l.stelle), statt = objekt(l.statt);
      // The entry is changed only if it still leads to the lost object: an earlier step may have
      // set it anew. Without a substitute it is emptied.
      if (n != 0 && roh.objekt(n)[l.schluessel].verweis() == l.ziel)
        roh.setzen(n, l.schluessel, statt ? PdfWert::verweis(statt) : PdfWert());
    }
    // Earlier passes may have shortened or reordered the list, so the orphans are looked up again
    // by object number: what stood at place 2 is at place 1 once the first entry is gone.
    const PdfWert liste = roh.array(roh.objekt(seite)["/Annots"]);
    std::set<int> weg;
    for (size_t i = 0; i < liste.size(); ++i)
      for (const int stelle : stellen.waisen)
        if (const int n = objekt(stelle); n != 0 && liste[i].verweis() == n) weg.insert(int(i));
    annotationenEntfernen(roh, seite, std::move(weg));
  }
}

// Links and bookmarks that lead to a page find it, and their place on it, also when it moves or gets another size.
void zieleNachziehen(PdfRoh& roh, const Fortschreibung& f, const Seitenobjekte& objekte) {
  // Nothing moves if the order is exactly 0, 1, 2 and so on for all old pages. A replaced page
  // breaks this too: in {0, -1, 2} the second entry is not 1.
  bool gleicheFolge = f.folge.size() == objekte.alte.size();
  for (size_t i = 0; gleicheFolge && i < objekte.alte.size(); ++i) gleicheFolge = f.folge[i] == int(i);
  if (gleicheFolge) return;
  const bool nurNeues = std::exchange(roh.nurNeues, false);
  seitenzahlenAufloesen(roh);
  std::map<int, std::vector<Zielteil>> ziele;
  for (const auto& [k, teile] : f.teile)
    for (const auto& [teil, ort] : teile)
      ziele[objekte.alte.at(size_t(k))].push_back({objekte.folge.at(ort), teil.verlegung, teil.flaeche});
  zieleVerlegen(roh, std::move(ziele));
  roh.nurNeues = nurNeues;
}

void seitenAendern(PdfRoh& roh, const Fortschreibung& f, const Zuarbeit& z, const Seitenobjekte& objekte) {
  const std::vector<int>& nummern = objekte.alte;
  // Rotations and repainted content go to the old page objects, so they come before pages are put
  // in or taken out.
  for (const auto& [k, grad] : f.drehung) roh.setzen(nummern.at(size_t(k)), "/Rotate", grad);
  for (const Seiteninhalt& inhalt : z.inhalt) {
    std::vector<int> seiten;
    for (const int k : inhalt.seiten) seiten.push_back(nummern.at(size_t(k)));
    seiteninhaltErsetzen(roh, PdfDatei(inhalt.pdf), seiten);
  }
  const bool nurNeues = std::exchange(roh.nurNeues, false);
  tagTexteAendern(roh, nachSeiten(f.texte, nummern));
  roh.nurNeues = nurNeues;
  seitenZusammenstellen(roh, f, z.neueDatei, objekte);
  if (!f.neue.empty() || !z.inhalt.empty()) toUnicodeReparieren(roh);
  // The new order must be set before pages are deleted, because the deletion takes the pages in
  // the tree for those that stay.
  seitenfolgeSetzen(roh, objekte.folge);
  const std::unordered_set<int> da(objekte.folge.begin(), objekte.folge.end());
  std::vector<int> weg;
  // Gone are the old objects that the new order does not name: of 5, 8 and 11 with the order 5, 11
  // it is 8. A replaced page keeps its object number and so does not count as gone.
  std::ranges::copy_if(nummern, std::back_inserter(weg), [&](int n) { return !da.contains(n); });
  seitenTilgen(roh, weg);
  const std::unordered_set<int> alte(nummern.begin(), nummern.end());
  // Only pages whose object is new to the file are tagged here; old and replaced ones keep the
  // numbers that they had.
  for (const int seite : objekte.folge)
    if (!alte.contains(seite)) neueTexteTaggen(roh, seite);
  tagsOrdnen(roh, nummern);
}

// Programs that know XFA would show the old values that stand there.
void xfaEntfernen(PdfRoh& roh) {
  PdfWert form = roh.katalog()["/AcroForm"];
  if (!roh.dict(form).hat("/XFA")) return;
  dortAendern(roh, form, [](PdfWert& f) { f.entfernen("/XFA"); });
  roh.katalogSetzen("/AcroForm", std::move(form));
}

// Articles run over pages, and have titles: those of which no part is here belong to other pages.
void artikelStutzen(PdfRoh& roh) {
  const std::vector<PdfWert> alle = roh.array(roh.katalog()["/Threads"]).liste();
  if (alle.empty()) return;
  std::unordered_set<int> hier;
  // Collects the parts of articles on the pages that are left, so the page order must be final by
  // now.
  for (const int seite : roh.seitenNummern())
    for (const PdfWert& teil : roh.array(roh.objekt(seite)["/B"]).liste()) hier.insert(teil.verweis());
  std::vector<PdfWert> bleibt;
  std::ranges::copy_if(alle, std::back_inserter(bleibt), [&](const PdfWert& artikel) {
    std::unordered_set<int> gesehen;
    int teil = roh.dict(artikel)["/F"].verweis();
    while (teil != 0 && !hier.contains(teil) && gesehen.insert(teil).second) teil = roh.objekt(teil)["/N"].verweis();
    return hier.contains(teil);
  });
  roh.katalogSetzen("/Threads", bleibt.empty() ? PdfWert() : PdfWert::liste(std::move(bleibt)));
}

// Programs for clients' files note names and numbers of the whole there.
void fremdeAngabenTilgen(PdfRoh& roh, bool ohneTitel) {
  const PdfWert verweis = roh.trailer()["/Info"], alle = roh.dict(verweis);
  PdfWert bekannte = PdfWert::dict();
  for (const char* k :
       {"/Title", "/Author", "/Subject", "/Keywords", "/Creator", "/Producer", "/CreationDate", "/ModDate", "/Trapped"})
    if (alle.hat(k)) bekannte.setzen(k, alle[k]);
  // Written only if an unknown entry was dropped, so that an information dictionary with nothing
  // but the known ones stays untouched.
  if (verweis.istVerweis() && bekannte.size() < alle.size()) roh.setzen(verweis.verweis(), std::move(bekannte));
  // The metadata stay only if the file names a part of PDF/UA and its title is not being removed;
  // otherwise they could go on telling the old title.
  if (ohneTitel || pdfUaTeil(roh).empty()) roh.katalogSetzen("/Metadata", {});  // PDF/UA asks for a title
}

// Pages that wait in the file to be added by scripts, where they came from, and what other programs note about all.
void fremdesTilgen(PdfRoh& roh, const Fortschreibung& f) {
  artikelStutzen(roh);
  const bool nurNeues = std::exchange(roh.nurNeues, false);
  ungezeigtesTilgen(roh);
  roh.nurNeues = nurNeues;
  // The title counts as removed only if there was one before: a file that never had one is judged
  // by PDF/UA alone.
  fremdeAngabenTilgen(roh, f.alteMetadaten.contains("Title") && !f.metadaten.contains("Title"));
  if (roh.dict(roh.katalog()["/OpenAction"])["/S"].istName("/JavaScript")) roh.katalogSetzen("/OpenAction", {});
  for (const char* angabe : {"/PieceInfo", "/SpiderInfo"}) roh.katalogSetzen(angabe, {});
  PdfWert namen = roh.katalog()["/Names"];
  // Leaves before the catalog is written, so that a file without names does not get an entry for
  // them.
  if (roh.dict(namen).istNull()) return;
  dortAendern(roh, namen, [](PdfWert& n) {
    for (const char* art : {"/Templates", "/Pages", "/IDS", "/URLS", "/AlternatePresentations"}) n.entfernen(art);
  });
  roh.katalogSetzen("/Names", std::move(namen));
}

}  // namespace

void seitenFortschreiben(PdfRoh& roh, const Fortschreibung& f, const Zuarbeit& z, std::vector<std::string>& hinweise) {
  roh.nurNeues = true;
  const Seitenobjekte objekte(roh, f);
  const std::vector<int>& nummern = objekte.alte;
  // Comes before all changes to the pages, while the destinations still lead to the old page
  // objects under which the parts are stored.
  zieleNachziehen(roh, f, objekte);
  // Must run before the sheets are taken over: its result says which existing annotations of each
  // page the drawn ones have to be ordered with.
  std::vector<Eigenfolge> eigene = bestaendeAendern(roh, f, nummern);
  seitenAendern(roh, f, z, objekte);
  if (!f.blaetter.empty()) {
    std::vector<int> seiten;
    for (const int k : f.blaetter) seiten.push_back(nummern.at(size_t(k)));
    auto blaetter = std::make_shared<const PdfDatei>(z.blaetter);
    // Pages, sheets and existing annotations correspond by position: entry i of each belongs to
    // sheet i.
    annotationenUebernehmen(roh, *blaetter, seiten, std::move(eigene));
    inArbeiter([blaetter = std::move(blaetter)]() mutable { blaetter.reset(); });  // freed while the passes go on
  }
  if (f.abgeloest) {
    signaturbilderBewahren(roh);
    signaturenAbloesen(roh);
  }
  if (f.auszug) fremdesTilgen(roh, f);
  Durchgaenge d{roh, hinweise};
  markenErsetzen(d, f.zeichnung, true);
  formularSchreiben(roh, f.zeichnung);
}

void dokumentFortschreiben(PdfRoh& roh, const Fortschreibung& f, std::vector<std::string>& hinweise) {
  Durchgaenge d{roh, hinweise};
  constexpr int kommentareErlaubt = 3;
  if (f.ganz || uebertritt(f, kommentareErlaubt)) nutzungsrechteTilgen(roh);
  if (f.zeichnung.formular || !f.zeichnung.werte.empty()) xfaEntfernen(roh);
  if (f.skripte)
    d.lauf(trSpaeter("Formularskripte"), [&] {
      FormularSkripte neu = *f.skripte;
      // What nobody changed stays as it is by now: it may name renamed fields.
      const auto alte = formularSkripteAus(*f.datei).js, jetzige = formularSkripteAus(roh).js;
      // A script is replaced only if the order still has the text of the opened file. If that text
      // names field A and the renaming has made it B by now, B is kept; a script that the user
      // edited is written as it is.
      for (auto& [name, js] : neu.js) {
        const auto alt = alte.find(name), da = jetzige.find(name);
        if (alt != alte.end() && da != jetzige.end() && alt->second == js) js = da->second;
      }
      formularSkripteSchreiben(roh, neu);
    });
  if (!f.zeichnung.neueFelder.empty()) d.lauf(trSpaeter("Lesehilfe"), [&] { neueFelderTaggen(roh); });
  std::set<int> anhaengeWeg = f.entfernteAnhaenge;
  // An extract takes no attachments along, so all their indexes are marked, with three of them 0,
  // 1 and 2. Nothing is removed before the pass below, so the indexes stay valid.
  for (size_t i = 0; f.auszug && i < eingebetteteDateien(roh).size(); ++i) anhaengeWeg.insert(int(i));
  // This compares pointers, not contents: the protection counts as unchanged only if the order
  // holds the same object as the opened file.
  if (f.schutz != f.datei->schutz())  // nobody could open them any more
    if (std::set<int> verschlossene = verschlosseneDateien(roh); !verschlossene.empty()) {
      // An extract loses its attachments anyway, so only other saves tell the user about it.
      if (!f.auszug) hinweise.push_back(tr("Beim Speichern nicht übernommen: {0}", {tr("Anhänge")}));
      anhaengeWeg.merge(verschlossene);
    }
  if (!anhaengeWeg.empty() || !f.neueAnhaenge.empty())
    d.lauf(trSpaeter("Anhänge"), [&] { eingebetteteDateienAendern(roh, anhaengeWeg, f.neueAnhaenge); });
  if (f.lesezeichen) d.lauf(trSpaeter("Lesezeichen"), [&] { lesezeichenSchreiben(roh, *f.lesezeichen); });
  d.lauf(trSpaeter("Messbereiche"), [&] { messbereicheSchreiben(roh, f.messbereiche); });
  if (f.tabReihenfolge) d.lauf(trSpaeter("Tab-Reihenfolge"), [&] { tabReihenfolgeSchreiben(roh, *f.tabReihenfolge); });
  if (f.uebergang) d.lauf(trSpaeter("Seitenübergang"), [&] { seitenuebergangSchreiben(roh, *f.uebergang); });
  if (f.beschriftungen)
    d.lauf(trSpaeter("Seitenbeschriftungen"), [&] {
      // An empty list means that the labels are to go, whereas an order without a list leaves
      // those of the file alone.
      f.beschriftungen->empty() ? roh.katalogSetzen("/PageLabels", {})
                                : seitenbeschriftungenSchreiben(roh, pageLabelsDict(*f.beschriftungen));
    });
  d.lauf(trSpaeter("Ebenen"), [&] {
    ebenenAendern(roh, f.alteEbenen, f.ebenen);
    ebenenUmbenennen(roh, f.ebenen);
  });
  roh.nurNeues = false;
  // Whether anything has changed is asked at this point, after the passes above, so their changes
  // count too. A file in which nothing has changed keeps its orphans.
  if (roh.geaendert()) d.lauf(trSpaeter("Kommentare"), [&] { verwaistesTilgen(roh, f); });
  d.lauf(trSpaeter("Lesehilfe"), [&] { lesehilfeSchreiben(roh, f.lesehilfe, f.felderBeschriften); });
  if (roh.geaendert() || f.metadaten != f.alteMetadaten)
    d.lauf(trSpaeter("Dokumenteigenschaften"), [&] { angabenAendern(roh, f.alteMetadaten, f.metadaten); });
  // Runs after bookmarks, labels and properties are written, so that redacted text in those is
  // covered as well.
  if (!f.getilgt.empty()) d.lauf(trSpaeter("Links"), [&] { geschwaerztesTilgen(roh, GeschwaerzterText(f.getilgt)); });
  spurenTilgen(d, f.ohneAngaben, f.metadaten.empty(), f.ohneAktionsSkripte, f.ohneZuordnungen);
}

Bytes dateiSchreiben(PdfRoh& roh, const Fortschreibung& f) {
  // Appending keeps the old bytes in the file, so it is allowed only if nothing has to vanish, the
  // protection is the same and nothing would stay readable that should not. The reductions below
  // then do not happen.
  if (!f.ganz && f.schutz == f.datei->schutz() && !roh.bliebeLesbar()) return roh.nachtragen(true);
  if (f.kuerzen || f.ohneLeereEbenen) ressourcenKuerzen(roh, f.ohneLeereEbenen);
  if (f.sortieren || !f.texte.empty()) buchstabenSortieren(roh, f.sortieren);
  if (f.auszug || f.ohneLeereEbenen) ungenutzteEbenenEntfernen(roh);
  if (f.fuerAndere) aufbaumarkenTilgen(roh);
  return roh.schreiben({.schutz = f.schutz, .objektstroeme = f.datei->mitStromTabelle()});
}

}  // namespace ostrel
