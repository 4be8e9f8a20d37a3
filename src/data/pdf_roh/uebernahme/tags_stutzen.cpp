#include "data/pdf_roh/uebernahme/tags_stutzen.h"

#include <algorithm>
#include <optional>
#include <string_view>
#include <vector>

#include "data/pdf_roh/datei/pdf_sammeln.h"
#include "data/pdf_roh/datei/pdf_stuecke.h"
#include "grund/text.h"

namespace ostrel {

namespace {

struct Stutzer {
  PdfRoh& roh;
  const std::unordered_set<int>&weg, &weggefallene;
  const LeereMarken& marken;
  std::unordered_set<int> gesehen{};

  // Whether this item of a /K stays. `seite`: where its parent's content is.
  bool bleibt(const PdfWert& kind, int seite, int tiefe) {
    constexpr int tiefste = 500;
    if (kind.istGanz()) return inhaltBleibt(seite, *kind.ganz());
    const int n = kind.verweis();
    if (n != 0 && !gesehen.insert(n).second) return true;
    if (n != 0 && weggefallene.contains(n)) {
      roh.loeschen(n);
      return false;
    }
    PdfStuecke d;
    if (n != 0) roh.stuecke(kind, d);
    if (n != 0 ? d.liste.empty() : !kind.istDict()) return false;
    if (tiefe > tiefste) return true;
    const auto eintrag = [&](std::string_view schluessel) {
      if (n == 0) return kind[schluessel];
      const std::string_view text = d[schluessel];
      return text.empty() ? PdfWert() : PdfWert::aus(text);
    };
    const int blatt = eintrag("/Pg").verweis();
    if (blatt != 0) seite = blatt;
    const PdfWert art = eintrag("/Type");
    if (art.istName("/OBJR") && weggefallene.contains(eintrag("/Obj").verweis())) return false;
    if (art.istName("/MCR"))
      return inhaltBleibt(seite, kind.istVerweis() || kind.hat("/Stm") ? -1 : kind["/MCID"].ganz(-1));
    if (art.istName("/OBJR")) return !weg.contains(seite);
    const std::vector<PdfWert> kinder = kinderVon(eintrag("/K"));
    std::vector<PdfWert> neue;
    for (const PdfWert& k : kinder)
      if (bleibt(k, seite, tiefe + 1)) neue.push_back(k);
    if (neue.empty() && (!kinder.empty() || weg.contains(seite))) {
      if (n != 0) roh.loeschen(n);
      return false;
    }
    if (n != 0) aendern(n, weg.contains(blatt), neue.size() < kinder.size() ? &neue : nullptr);
    return true;
  }

  bool inhaltBleibt(int seite, int64_t marke) const {
    const auto hier = marken.find(seite);
    return !weg.contains(seite) && (hier == marken.end() || !hier->second.contains(marke));
  }

  // What is left of an element that reached over several pages does not name one that is gone.
  void aendern(int n, bool andereSeite, const std::vector<PdfWert>* kinder) {
    if (!kinder && !andereSeite) return;
    PdfWert d = roh.objekt(n);
    if (kinder) d.setzen("/K", PdfWert::liste(*kinder));
    if (andereSeite) d.entfernen("/Pg");
    roh.setzen(n, std::move(d));
  }

  std::vector<PdfWert> kinderVon(const PdfWert& k) const {
    const PdfWert liste = roh.array(k);
    if (liste.istListe()) return liste.liste();
    return k.istNull() ? std::vector<PdfWert>() : std::vector{k};
  }
};

// The tree from content to tags forgets those that are gone: some programs complain about entries without any.
void elternbaumStutzen(PdfRoh& roh) {
  const auto leer = [&](const PdfWert& wert) {
    const PdfWert tags = roh.aufloesen(wert);
    return tags.istNull() || (tags.istListe() && std::ranges::all_of(tags.liste(), [&](const PdfWert& t) {
                                return roh.aufloesen(t).istNull();
                              }));
  };
  const PdfWert baum = roh.dict(roh.katalog()["/StructTreeRoot"])["/ParentTree"];
  std::vector<PdfWert> bleibende;
  const auto alle = baumEintraege(roh, baum, "/Nums");
  for (const auto& [nummer, tags] : alle)
    if (!leer(tags)) bleibende.insert(bleibende.end(), {nummer, tags});
  if (bleibende.size() == 2 * alle.size()) return;
  const PdfWert neu = PdfWert::dict({{"/Nums", PdfWert::liste(std::move(bleibende))}});
  const PdfWert wurzel = roh.katalog()["/StructTreeRoot"];
  if (baum.istVerweis())
    roh.setzen(baum.verweis(), neu);
  else if (wurzel.istVerweis())
    roh.setzen(wurzel.verweis(), "/ParentTree", neu);
}

// The same for the names by which tags find each other: they are often made out of words.
void namenbaumStutzen(PdfRoh& roh) {
  const PdfWert wurzel = roh.katalog()["/StructTreeRoot"], namen = roh.dict(wurzel)["/IDTree"];
  if (roh.dict(namen).istNull() || !wurzel.istVerweis()) return;
  const auto alle = baumEintraege(roh, namen, "/Names");
  std::vector<PdfWert> bleibende;
  for (const auto& [name, tag] : alle)
    if (roh.dict(tag).hat("/ID")) bleibende.insert(bleibende.end(), {name, tag});
  if (bleibende.size() < 2 * alle.size())
    roh.setzen(wurzel.verweis(), "/IDTree", PdfWert::dict({{"/Names", PdfWert::liste(std::move(bleibende))}}));
}

}  // namespace

void tagsStutzen(PdfRoh& roh, const std::unordered_set<int>& seiten, const std::unordered_set<int>& weggefallene,
                 const LeereMarken& marken) {
  const PdfWert wurzel = roh.katalog()["/StructTreeRoot"];
  if ((seiten.empty() && weggefallene.empty() && marken.empty()) || roh.dict(wurzel).istNull()) return;
  if (Stutzer{roh, seiten, weggefallene, marken}.bleibt(wurzel, 0, 0)) {
    namenbaumStutzen(roh);
    return elternbaumStutzen(roh);
  }
  roh.katalogSetzen("/StructTreeRoot", {});
  roh.katalogSetzen("/MarkInfo", {});  // it would go on saying that the file has tags
}

namespace {

struct Texttilger {
  PdfRoh& roh;
  const std::unordered_set<int>& seiten;
  std::unordered_set<int> gesehen{};

  // Whether something below it, or it itself, is on these pages.
  bool beruehrt(const PdfWert& kind, int seite, int tiefe) {
    constexpr int tiefste = 500;
    const int n = kind.verweis();
    if (kind.istGanz() || tiefe > tiefste || (n != 0 && !gesehen.insert(n).second)) return seiten.contains(seite);
    const PdfWert d = roh.dict(kind);
    if (const int hier = d["/Pg"].verweis()) seite = hier;
    bool da = seiten.contains(seite);
    const PdfWert liste = roh.array(d["/K"]);
    for (const PdfWert& k : liste.istListe() ? liste.liste() : std::vector{d["/K"]})
      if (!k.istNull()) da = beruehrt(k, seite, tiefe + 1) || da;
    if (da && n != 0 && d["/S"].istName()) roh.setzen(n, ohneText(d));
    return da;
  }

  // Some programs make the names of single tags out of their words: these go, too.
  PdfWert ohneText(const PdfWert& tag) const {
    PdfWert aus = PdfWert::dict();
    for (const char* k : {"/Type", "/S", "/P", "/Pg", "/K", "/Lang", "/C", "/R", "/Ref", "/NS"})
      if (tag.hat(k)) aus.setzen(k, tag[k]);
    std::vector<PdfWert> attribute;
    const PdfWert alle = roh.aufloesen(tag["/A"]);
    for (const PdfWert& a : alle.istListe() ? alle.liste() : std::vector{alle}) {
      const PdfWert w = roh.aufloesen(a);
      const std::string art = roh.wert(w, "/O").name();
      if (art != "/Layout" && art != "/List" && art != "/Table") {
        if (w.istGanz() && !attribute.empty()) attribute.push_back(w);  // the revision of the one before
        continue;
      }
      PdfWert neu = PdfWert::dict();
      for (const auto& [schluessel, wert] : w.eintraege())
        if (schluessel != "/Headers" && !roh.aufloesen(wert).istZeichenkette()) neu.setzen(schluessel, wert);
      attribute.push_back(std::move(neu));
    }
    if (!attribute.empty()) aus.setzen("/A", PdfWert::liste(std::move(attribute)));
    return aus;
  }
};

}  // namespace

void tagTexteTilgen(PdfRoh& roh, const std::unordered_set<int>& seiten) {
  const PdfWert wurzel = roh.katalog()["/StructTreeRoot"];
  if (seiten.empty() || roh.dict(wurzel).istNull() || !Texttilger{roh, seiten}.beruehrt(wurzel, 0, 0)) return;
  namenbaumStutzen(roh);
}

namespace {

// As words alone: where lines break does not matter, nor where words may be broken.
std::string schlicht(std::string_view text) { return verbunden(woerter(ersetzt(text, "\u00AD", "")), " "); }

// Where the content of a tag is; 0 when neither it nor what is above or right below it says so.
int seiteVon(const PdfObjekte& roh, const PdfWert& element) {
  constexpr int hoechste = 50;
  if (const int hier = element["/Pg"].verweis()) return hier;
  const PdfWert k = roh.aufloesen(element["/K"]);
  for (const PdfWert& kind : k.istListe() ? k.liste() : std::vector{k})
    if (const int dort = roh.dict(kind)["/Pg"].verweis()) return dort;
  PdfWert oben = roh.dict(element["/P"]);
  for (int i = 0; i < hoechste && !oben.istNull(); ++i, oben = roh.dict(oben["/P"]))
    if (const int dort = oben["/Pg"].verweis()) return dort;
  return 0;
}

// Nothing when it does not repeat any of the old texts; empty when it has to go.
std::optional<std::string> nachgezogen(const std::string& text, const Textwechsel& wechsel) {
  constexpr size_t kuerzestes = 3;  // "fi" and the like spell out a ligature
  std::string aus = schlicht(text);
  bool anders = false;
  for (const auto& [alt, neu, ueberall] : wechsel) {
    if (const std::string ersetzt = ueberall ? (*ueberall)(aus) : aus; ersetzt != aus) {
      aus = ersetzt;
      anders = true;
      continue;
    }
    const std::string vorher = schlicht(alt), nachher = schlicht(neu);
    if (vorher.empty() || aus.empty() || vorher == nachher) continue;
    if (aus.find(vorher) != std::string::npos) {
      aus = ersetzt(aus, vorher, nachher);
      anders = true;
    } else if (aus.size() >= kuerzestes && (" " + vorher + " ").find(" " + aus + " ") != std::string::npos &&
               nachher.find(aus) == std::string::npos) {
      return "";
    }
  }
  return anders ? std::optional(aus) : std::nullopt;
}

void linktexteAendern(PdfRoh& roh, int seite, const Textwechsel& wechsel) {
  const PdfWert annotationen = roh.array(roh.objekt(seite)["/Annots"]);
  for (const PdfWert& a : annotationen.liste()) {
    const PdfWert link = roh.dict(a), text = roh.wert(link, "/Contents");
    if (a.verweis() == 0 || !roh.wert(link, "/Subtype").istName("/Link") || !text.istZeichenkette()) continue;
    if (const auto neu = nachgezogen(text.text(), wechsel))
      roh.setzen(a.verweis(), "/Contents", neu->empty() ? PdfWert() : PdfWert::text(*neu));
  }
}

}  // namespace

void tagTexteAendern(PdfRoh& roh, const std::unordered_map<int, Textwechsel>& seiten) {
  for (const auto& [seite, wechsel] : seiten) linktexteAendern(roh, seite, wechsel);
  if (seiten.empty() || roh.dict(roh.katalog()["/StructTreeRoot"]).istNull()) return;
  for (const char* schluessel : {"/ActualText", "/Alt"}) {
    for (const int n : roh.mitSchluessel(schluessel)) {
      const PdfWert element = roh.objekt(n);
      const PdfWert text = roh.wert(element, schluessel);
      if (!element.hat("/S") || !text.istZeichenkette()) continue;
      const auto hier = seiten.find(seiteVon(roh, element));
      if (hier == seiten.end()) continue;
      if (const auto neu = nachgezogen(text.text(), hier->second))
        roh.setzen(n, schluessel, neu->empty() ? PdfWert() : PdfWert::text(*neu));
    }
  }
}

}  // namespace ostrel
