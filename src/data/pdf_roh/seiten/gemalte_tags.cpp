/*
 * Keeps the structure tree of a tagged PDF in step with new page content and new fields. The entry
 * functions at the end do nothing without a tree; otherwise they set up a Taggen for one page,
 * which reads the parent tree into memory. Its methods number the content, create structure
 * elements behind those that the page has, and note both in that copy. Only elternSchreiben brings
 * the copy back into the file, so each path that has changed it must end there, before another
 * Taggen reads the tree.
 */
#include "data/pdf_roh/seiten/gemalte_tags.h"

#include <algorithm>
#include <map>
#include <string>
#include <vector>

#include "data/pdf_roh/datei/pdf_filter.h"
#include "data/pdf_roh/datei/pdf_sammeln.h"
#include "grund/json.h"
#include "grund/text.h"

namespace ostrel {

namespace {

constexpr int64_t VERBORGEN = 2;  // in /F

// Only an annotation that is an object of its own counts, as its tag has to refer to it. Tagging
// gives it a /StructParent, so a second run passes over it.
bool istNeuesFeld(const PdfObjekte& roh, const PdfWert& annotation) {
  return annotation.istVerweis() && roh.wert(annotation, "/Subtype").istName("/Widget") &&
         !roh.dict(annotation).hat("/StructParent") && (roh.wert(annotation, "/F").ganz(0) & VERBORGEN) == 0;
}

bool hatNeuenText(const PdfObjekte& roh, const PdfWert& inhalt) {
  const auto daten = roh.stromDaten(inhalt);
  return daten && daten->text().find(NEUER_TEXT) != std::string_view::npos;
}

bool istNeuerLink(const PdfObjekte& roh, const PdfWert& annotation) {
  return annotation.istVerweis() && roh.wert(annotation, "/Subtype").istName("/Link") &&
         !roh.dict(annotation).hat("/StructParent");
}

// Nothing else is painted there.
bool nurNeueTexte(const PdfObjekte& roh, const std::vector<PdfWert>& inhalt) {
  constexpr std::string_view ENDE = "EMC";
  for (const PdfWert& teil : inhalt) {
    const auto daten = roh.stromDaten(teil);
    if (!daten) return false;
    // The first piece is what precedes the first marker; each later one starts inside a marked
    // text and must hold the EMC that ends it. "q ", marker, "(a) Tj EMC Q" gives "q " and "(a) Tj
    // EMC Q".
    const std::vector<std::string> stuecke = geteilt(std::string(daten->text()), std::string(NEUER_TEXT));
    for (size_t i = 0; i < stuecke.size(); ++i) {
      const size_t ende = stuecke[i].rfind(ENDE);
      if (i > 0 && ende == std::string::npos) return false;
      // Outside the marked texts only q, Q and white space may stand; another operator means that
      // the page has content without tags.
      if (stuecke[i].find_first_not_of("qQ \t\r\n", i > 0 ? ende + ENDE.size() : 0) != std::string::npos) return false;
    }
  }
  return true;
}

struct Bild {
  int annotation = 0, tag = 0;
};

// Works on one page. _eltern maps the keys of the parent tree to their entries: a list of tags,
// indexed by MCID, for a content stream, or a single tag for an annotation. _naechste is the next
// free key and must grow with each entry that is added.
class Taggen {
 public:
  Taggen(PdfRoh& roh, const PdfObjekte& vorher, int seite)
      : _roh(roh), _vorher(vorher), _seite(seite), _wurzel(roh.katalog()["/StructTreeRoot"].verweis()) {
    const PdfWert wurzel = roh.objekt(_wurzel);
    for (const auto& [n, tags] : baumEintraege(roh, wurzel["/ParentTree"], "/Nums"))
      if (const auto nummer = roh.aufloesen(n).ganz()) _eltern.emplace(*nummer, tags);
    // The stored next key may be missing or too low. With 7 as the last key and 5 stored, 8 is
    // taken, so no entry is overwritten.
    _naechste =
        std::max(roh.wert(wurzel, "/ParentTreeNextKey").ganz(0), _eltern.empty() ? 0 : _eltern.rbegin()->first + 1);
  }

  // First collects which pictures belong to which tags, then looks for them in the forms by which
  // they were painted. The maps must be filled before formTaggen runs, since it passes over
  // pictures that are not in _bilder.
  void taggen(const std::unordered_set<int>& gemalt) {
    for (const int a : gemalt) bildMerken(a);
    texteMerken(gemalt);
    if (_bilder.empty()) return;
    const PdfWert objekte = _roh.dict(_roh.dict(_roh.geerbt(_roh.objekt(_seite), "/Resources"))["/XObject"]);
    bool da = false;
    // formTaggen stands before the "or", so it runs for every such form even after one has
    // succeeded.
    for (const auto& [name, form] : objekte.eintraege())
      if (name.starts_with(GEMALTES) && form.istVerweis()) da = formTaggen(form.verweis()) || da;
    if (da) elternSchreiben();
  }

  // The fields go behind the last section of the page. If the page has none, there is no place to
  // go by, and they stay without tags.
  void neueFelder() {
    const int davor = letzterAbschnitt(_seite);
    if (davor != 0 && annotationenTaggen("/Form", davor, istNeuesFeld)) elternSchreiben();
  }

  // Turns each marker into a numbered paragraph and creates its tag. A page without a section gets
  // its first tags here, but only if it holds nothing but new texts and its key has no entry yet;
  // otherwise it is left as it is.
  void neueTexte(const std::vector<PdfWert>& inhalt) {
    int64_t hier = _roh.wert(_roh.objekt(_seite), "/StructParents").ganz(-1);
    int davor = letzterAbschnitt(_seite);
    const bool ersteTags = davor == 0;
    if (ersteTags) {
      if (_eltern.contains(hier) || !nurNeueTexte(_roh, inhalt)) return;
      davor = abschnittDavor();
      hier = _naechste++;
    }
    // The position in this list is the MCID: with three entries there already, the next text gets
    // number 3. Entries may therefore be added at the end only.
    std::vector<PdfWert> tags = _roh.array(_eltern[hier]).liste();
    const size_t vorher = tags.size();
    for (const PdfWert& teil : inhalt) {
      if (!hatNeuenText(_roh, teil)) continue;
      const std::vector<std::string> stuecke =
          geteilt(std::string(_roh.stromDaten(teil)->text()), std::string(NEUER_TEXT));
      std::string neu = stuecke[0];
      for (size_t i = 1; i < stuecke.size(); ++i) {
        const auto nummer = int(tags.size());
        // Each new tag becomes the predecessor of the next, which keeps the texts in the order of
        // the content.
        davor = tagNeu("/P", davor, nummer);
        tags.push_back(PdfWert::verweis(davor));
        neu += "/P <</MCID " + std::to_string(nummer) + ">> BDC" + stuecke[i];
      }
      PdfWert dict = _roh.aufloesen(teil).stromDict();
      // The parameters belong to the old filter; the data is compressed anew with /FlateDecode
      // below.
      dict.entfernen("/DecodeParms");
      dict.setzen("/Filter", PdfWert::name("/FlateDecode"));
      _roh.setzen(teil.verweis(), PdfWert::strom(std::move(dict), Bytes(flateSchreiben(neu))));
    }
    if (tags.size() == vorher) return;
    _eltern[hier] = PdfWert::liste(std::move(tags));
    if (ersteTags) {
      _roh.setzen(_seite, "/StructParents", hier);
      // Links are tagged only along with the first tags of a page, behind its last new text.
      annotationenTaggen("/Link", davor, istNeuerLink);
    }
    elternSchreiben();
  }

 private:
  // Gives each annotation that istNeu accepts a tag of the given kind, in the order of /Annots and
  // starting behind davor. Annotation and tree entry share the key _naechste, so both must be
  // written before it moves on. The caller has to write the tree if the answer is true.
  bool annotationenTaggen(const char* art, int davor, bool (*istNeu)(const PdfObjekte&, const PdfWert&)) {
    bool neu = false;
    for (const PdfWert& a : _roh.array(_roh.objekt(_seite)["/Annots"]).liste()) {
      if (!istNeu(_roh, a)) continue;
      davor =
          tagNeu(art, davor,
                 PdfWert::dict({{"/Type", PdfWert::name("/OBJR")}, {"/Obj", a}, {"/Pg", PdfWert::verweis(_seite)}}));
      _roh.setzen(a.verweis(), "/StructParent", _naechste);
      _eltern[_naechste++] = PdfWert::verweis(davor);
      neu = true;
    }
    return neu;
  }

  // Finds the tag of a field through its /StructParent and stores it under the object number of
  // its appearance, by which formTaggen recognises it among the resources of the form. Fields
  // without a tag or without an appearance of their own object are passed over.
  void bildMerken(int annotation) {
    const PdfWert a = _roh.objekt(annotation);
    if (!a["/Subtype"].istName("/Widget")) return;
    const auto tag = _eltern.find(_roh.wert(a, "/StructParent").ganz(-1));
    const PdfWert bild = bildVon(a);
    if (tag != _eltern.end() && tag->second.istVerweis() && bild.istVerweis())
      _bilder[bild.verweis()] = {annotation, tag->second.verweis()};
  }

  // /N is either the appearance itself or a dictionary of states, from which /AS picks one. The
  // answer stays a reference, because callers need its object number.
  PdfWert bildVon(const PdfWert& annotation) const {
    const PdfWert bild = _vorher.dict(annotation["/AP"])["/N"], staende = _vorher.aufloesen(bild);
    return staende.istDict() ? staende[annotation["/AS"].name()] : bild;
  }

  bool getippt(const PdfWert& annotation) const {
    if (annotation["/Subtype"].istName("/FreeText")) return true;
    if (!annotation.hat("/OstrelDaten")) return false;
    const std::optional<Json> form = jsonLesen(_vorher.wert(annotation, "/OstrelDaten").text());
    const std::string art = form && form->is_object() ? form->value("art", "") : "";
    return art == "text" || art == "textkasten";
  }

  // Texts typed onto the page, as into a paper form: each is a paragraph behind the page's own. Other comments are not
  // part of what the document says.
  void texteMerken(const std::unordered_set<int>& gemalt) {
    std::vector<std::pair<double, int>> texte;  // from top to bottom
    for (const int n : gemalt)
      if (const PdfWert a = _vorher.objekt(n); getippt(a) && bildVon(a).istVerweis())
        texte.emplace_back(-_vorher.array(a["/Rect"])[3].zahl(0), n);
    // The upper edge is stored negated: tops at 700 and 500 become -700 and -500, so the higher
    // text sorts first. Texts at the same height go by object number.
    std::ranges::sort(texte);
    if (texte.empty()) return;
    int davor = letzterAbschnitt(_seite);
    if (davor == 0) davor = abschnittDavor();  // on a sheet that was empty
    for (const auto& [hoehe, n] : texte) {
      // The reference to the annotation holds the place until inhaltEintragen replaces it with the
      // painted content, which it finds by this /Obj.
      davor = tagNeu("/P", davor, PdfWert::dict({{"/Type", PdfWert::name("/OBJR")}, {"/Obj", PdfWert::verweis(n)}}));
      _bilder[bildVon(_vorher.objekt(n)).verweis()] = {n, davor};
    }
  }

  // It is read after `davor`; 0: first of all.
  int tagNeu(const char* art, int davor, PdfWert inhalt) {
    const PdfWert eltern = davor == 0 ? oberstes() : _roh.objekt(davor)["/P"];
    const int neu = _roh.neu(PdfWert::dict({{"/Type", PdfWert::name("/StructElem")},
                                            {"/S", PdfWert::name(art)},
                                            {"/P", eltern},
                                            {"/Pg", PdfWert::verweis(_seite)},
                                            {"/K", std::move(inhalt)}}));
    std::vector<PdfWert> kinder = kinderVon(eltern.verweis());
    const auto ort = std::ranges::find(kinder, davor, [](const PdfWert& k) { return k.verweis(); });
    // The new tag goes right behind davor, to the front if davor is 0, and to the end if the
    // parent does not list davor. The /K written below is a list even where it was a single value.
    kinder.insert(davor == 0 ? kinder.begin() : ort == kinder.end() ? ort : ort + 1, PdfWert::verweis(neu));
    _roh.setzen(eltern.verweis(), "/K", PdfWert::liste(std::move(kinder)));
    return neu;
  }

  // Writes the tree as one flat /Nums list. The map yields its keys in ascending order, as a
  // number tree requires. A tree that is an object of its own keeps its number; otherwise a new
  // object takes its place.
  void elternSchreiben() {
    std::vector<PdfWert> nummern;
    for (const auto& [n, tags] : _eltern) nummern.insert(nummern.end(), {PdfWert(n), tags});
    PdfWert wurzel = _roh.objekt(_wurzel), baum = PdfWert::dict({{"/Nums", PdfWert::liste(std::move(nummern))}});
    if (const int alt = wurzel["/ParentTree"].verweis(); alt != 0)
      _roh.setzen(alt, std::move(baum));
    else
      wurzel.setzen("/ParentTree", PdfWert::verweis(_roh.neu(std::move(baum))));
    wurzel.setzen("/ParentTreeNextKey", _naechste);
    _roh.setzen(_wurzel, std::move(wurzel));
  }

  // What holds all others: mostly the one tag "Document".
  PdfWert oberstes() const {
    const std::vector<PdfWert> kinder = kinderVon(_wurzel);
    return kinder.size() == 1 && _roh.dict(kinder[0])["/S"].istName("/Document") ? kinder[0]
                                                                                 : PdfWert::verweis(_wurzel);
  }

  // Walks back from this page to the nearest one that has a section, so that new tags follow it in
  // reading order; 0 if no earlier page has one.
  int abschnittDavor() const {
    const std::vector<int> seiten = _roh.seitenNummern();
    auto hier = std::ranges::find(seiten, _seite);
    while (hier != seiten.begin())
      if (const int davor = letzterAbschnitt(*--hier)) return davor;
    return 0;
  }

  // The last heading, paragraph, table … that has something on this page; 0: it has none.
  int letzterAbschnitt(int seite) const {
    // Ends the climb even if /P entries run in a circle.
    constexpr int TIEFSTE = 100;
    const auto hier = _eltern.find(_roh.wert(_roh.objekt(seite), "/StructParents").ganz(-1));
    if (hier == _eltern.end()) return 0;
    const std::vector<PdfWert> tags = _roh.array(hier->second).liste();
    // The list may hold entries that are no references, so the last one that is a tag is looked
    // for from the end.
    const auto letztes = std::find_if(tags.rbegin(), tags.rend(), [](const PdfWert& t) { return t.istVerweis(); });
    int aus = letztes == tags.rend() ? 0 : letztes->verweis();
    for (int i = 0; i < TIEFSTE && aus != 0; ++i) {
      const PdfWert eltern = _roh.objekt(aus)["/P"], art = _roh.dict(eltern)["/S"];
      // Climbs until the parent only groups others. For a Span in a P in a Sect, the parent of the
      // Span is the P, so the climb goes on; the parent of the P is the Sect, so the P is the
      // answer.
      const bool gliedert = !eltern.istVerweis() || eltern.verweis() == _wurzel || art.istName("/Document") ||
                            art.istName("/Part") || art.istName("/Art") || art.istName("/Sect") || art.istName("/Div");
      if (gliedert) return eltern.istVerweis() ? aus : 0;
      aus = eltern.verweis();
    }
    return 0;
  }

  // /K may be a list, a single value or absent; callers get a list in each case.
  std::vector<PdfWert> kinderVon(int tag) const {
    const PdfWert k = _roh.objekt(tag)["/K"], liste = _roh.array(k);
    return liste.istListe() ? liste.liste() : k.istNull() ? std::vector<PdfWert>() : std::vector{k};
  }

  // Wraps the painting of each known picture in a numbered Span and gives the form its own entry
  // in the parent tree. Answers false, with the form unchanged, if it paints none of them.
  bool formTaggen(int form) {
    PdfWert strom = _roh.objekt(form);
    const auto daten = _roh.stromDaten(strom);
    if (!daten) return false;
    std::string inhalt(daten->text());
    std::vector<PdfWert> tags;
    for (const auto& [name, bild] : _roh.dict(_roh.dict(strom["/Resources"])["/XObject"]).eintraege()) {
      const auto b = _bilder.find(bild.verweis());
      const std::string malen = name + " Do";
      if (b == _bilder.end() || inhalt.find(malen) == std::string::npos) continue;
      // Numbers start at 0 in each form and equal the position in tags, because the form gets a
      // /StructParents key of its own.
      const std::string nummer = std::to_string(tags.size());
      inhalt = ersetzt(inhalt, malen, "/Span <</MCID " + nummer + ">> BDC " + malen + " EMC");
      inhaltEintragen(b->second, form, int(tags.size()));
      tags.push_back(PdfWert::verweis(b->second.tag));
    }
    if (tags.empty()) return false;
    PdfWert dict = strom.stromDict();
    // The content is stored unpacked now, so the old filter must not be applied to it again.
    for (const char* k : {"/Filter", "/DecodeParms"}) dict.entfernen(k);
    dict.setzen("/StructParents", _naechste);
    _eltern[_naechste++] = PdfWert::liste(std::move(tags));
    _roh.setzen(form, PdfWert::strom(std::move(dict), Bytes(std::move(inhalt))));
    return true;
  }

  // Replaces the child that pointed to the annotation with one that points to the painted content.
  // /Stm is needed because the number counts within the form, not within the page. Other children
  // stay.
  void inhaltEintragen(const Bild& b, int form, int nummer) {
    std::vector<PdfWert> kinder = kinderVon(b.tag);
    for (PdfWert& kind : kinder)
      if (_roh.dict(kind)["/Obj"].verweis() == b.annotation)
        kind = PdfWert::dict({{"/Type", PdfWert::name("/MCR")},
                              {"/Pg", PdfWert::verweis(_seite)},
                              {"/Stm", PdfWert::verweis(form)},
                              {"/MCID", nummer}});
    _roh.setzen(b.tag, "/K", PdfWert::liste(std::move(kinder)));
  }

  PdfRoh& _roh;
  // Has the annotations and appearances from before the painting; where nothing was painted, it is
  // the file itself.
  const PdfObjekte& _vorher;
  const int _seite, _wurzel;
  std::map<int64_t, PdfWert> _eltern;
  int64_t _naechste = 0;
  std::map<int, Bild> _bilder;  // by what was painted
};

}  // namespace

void neueFelderTaggen(PdfRoh& roh) {
  if (!roh.katalog()["/StructTreeRoot"].istVerweis()) return;
  const bool nurNeues = std::exchange(roh.nurNeues, false);
  for (const int seite : roh.seitenNummern())
    if (std::ranges::any_of(roh.array(roh.objekt(seite)["/Annots"]).liste(),
                            [&](const PdfWert& a) { return istNeuesFeld(roh, a); }))
      Taggen(roh, roh, seite).neueFelder();
  roh.nurNeues = nurNeues;
}

void neueTexteTaggen(PdfRoh& roh, int seite) {
  if (!roh.katalog()["/StructTreeRoot"].istVerweis()) return;
  const PdfWert inhalt = roh.objekt(seite)["/Contents"], liste = roh.array(inhalt);
  // /Contents may be one stream or a list of them; both are handled as a list.
  const std::vector<PdfWert> teile = liste.istListe() ? liste.liste() : std::vector{inhalt};
  if (std::ranges::none_of(teile, [&](const PdfWert& teil) { return hatNeuenText(roh, teil); })) return;
  const bool nurNeues = std::exchange(roh.nurNeues, false);
  Taggen(roh, roh, seite).neueTexte(teile);
  roh.nurNeues = nurNeues;
}

void gemaltesTaggen(PdfRoh& roh, const PdfObjekte& vorher, int seite, const std::unordered_set<int>& gemalt) {
  if (!gemalt.empty() && roh.katalog()["/StructTreeRoot"].istVerweis()) Taggen(roh, vorher, seite).taggen(gemalt);
}

}  // namespace ostrel
