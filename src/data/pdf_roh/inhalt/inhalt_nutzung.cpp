/*
 * Finds out which resources the content of a page really uses, and shortens the page's lists
 * accordingly. `InhaltNutzung` starts at `seite` and goes from `inhalt` to the streams, states and
 * fonts named there and back into `inhalt`, gathering object numbers and page names.
 * `ressourcenKuerzen` tries a quick text search first and takes this walk only for names not found
 * by it. Before that, lists inherited from the page tree are handed to the pages, so that each can
 * be shortened alone. `gefuellteMarken` is a separate pass over the same joined text.
 */
#include "data/pdf_roh/inhalt/inhalt_nutzung.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "data/pdf_roh/datei/pdf_aendern.h"
#include "data/pdf_roh/datei/pdf_parser.h"

namespace ostrel {

namespace {
constexpr size_t GROESSTER_INHALT = size_t{1} << 28;
constexpr int TIEFE = 40;

// A hit must be followed by a delimiter or the end: /Im1 is not found in "/Im12 Do". A hit inside
// a string counts as well, which merely keeps an entry too many.
bool nennt(std::string_view inhalt, std::string_view name) {
  // The length is given because the text begins with a zero byte, which would otherwise end it at
  // once.
  constexpr std::string_view enden("\0\t\n\f\r ()<>[]{}/%", 16);
  for (size_t i = inhalt.find(name); i != inhalt.npos; i = inhalt.find(name, i + 1))
    if (i + name.size() >= inhalt.size() || enden.find(inhalt[i + name.size()]) != enden.npos) return true;
  return false;
}

// Whether the entry of a resource dictionary holds something to be seen or read.
bool traegtInhalt(const PdfObjekte& roh, std::string_view art, const PdfWert& eintrag) {
  if (art == "/Properties") return traegtText(roh.dict(eintrag));
  return art != "/ExtGState" || !roh.dict(roh.dict(eintrag)["/SMask"]).istNull();
}
}  // namespace

Inhaltstext inhaltstext(const PdfObjekte& roh, const PdfWert& seite) {
  const PdfWert stroeme = roh.aufloesen(seite["/Contents"]);
  Inhaltstext aus;
  for (const PdfWert& teil : stroeme.istStrom() ? std::vector{stroeme} : stroeme.liste()) {
    const PdfInhalt inhalt = roh.dekodiert(teil, GROESSTER_INHALT);
    // Without the space the last word of one stream and the first of the next would run together.
    aus.text.append(inhalt.bytes.text()) += ' ';
    aus.ganz = aus.ganz && inhalt.ganz;
  }
  return aus;
}

bool traegtText(const PdfWert& eigenschaften) {
  return eigenschaften.hat("/ActualText") || eigenschaften.hat("/Alt") || eigenschaften.hat("/E");
}

// Notes the object and tells whether this is the first time. Direct objects have no number to
// remember and are new at each visit.
bool InhaltNutzung::neu(const PdfWert& verweis) {
  return verweis.verweis() == 0 || _objekte.insert(verweis.verweis()).second;
}

// TJ counts only with a string that is not empty, as [-250] TJ merely moves on. Do counts without
// a look at what it paints.
std::optional<std::set<int64_t>> gefuellteMarken(const PdfObjekte& roh, const PdfWert& seite) {
  static const std::set<std::string> malt{"Tj", "'",  "\"", "Do", "BI", "ID", "EI", "sh", "f",
                                          "F",  "f*", "B",  "B*", "b",  "b*", "S",  "s"};
  const Inhaltstext inhalt = inhaltstext(roh, seite);
  // After reading half a page, an absent mark would prove nothing.
  if (!inhalt.ganz) return std::nullopt;
  const PdfWert benannte = roh.dict(roh.dict(seite["/Resources"])["/Properties"]);
  std::set<int64_t> aus;
  std::vector<std::optional<int64_t>> offen;
  PdfParser parser(inhalt.text);
  for (PdfBefehl b; parser.befehl(b);) {
    if (b.name == "BMC" || b.name == "BDC") {
      const PdfWert wert = b.werte.empty() ? PdfWert() : b.werte.back();
      // Marks without an /MCID go on the stack too, so that each EMC closes the right one.
      offen.push_back(roh.wert(wert.istName() ? benannte[wert.name()] : wert, "/MCID").ganz());
    } else if (b.name == "EMC") {
      if (!offen.empty()) offen.pop_back();
    } else if (malt.contains(b.name) || (b.name == "TJ" && !b.werte.empty() &&
                                         std::ranges::any_of(b.werte.back().liste(), [](const PdfWert& teil) {
                                           return !teil.bytes().empty();
                                         }))) {
      // Painting fills every open mark, so the outer ones count along with the innermost.
      for (const auto& marke : offen)
        if (marke) aus.insert(*marke);
    }
  }
  return aus;
}

void InhaltNutzung::seite(const PdfWert& s) {
  const PdfWert ressourcen = _roh.dict(s["/Resources"]);
  const Umgebung u{ressourcen, ressourcen};
  inhalt(inhaltstext(_roh, s).text, u, 0);
  for (const PdfWert& a : _roh.array(s["/Annots"]).liste()) {
    // An entry is either one appearance or a dictionary with one for each state.
    for (const auto& [art, bild] : _roh.dict(_roh.dict(a)["/AP"]).eintraege()) {
      const PdfWert w = _roh.aufloesen(bild);
      if (w.istStrom()) strom(bild, u, 0);
      if (w.istDict())
        for (const auto& [name, zustand] : w.eintraege()) strom(zustand, u, 0);
    }
  }
}

void InhaltNutzung::strom(const PdfWert& verweis, const Umgebung& u, int tiefe) {
  const PdfWert s = _roh.aufloesen(verweis);
  // The limit ends circles of forms without resources of their own, which are read again at each
  // visit.
  if (!s.istStrom() || tiefe > TIEFE) return;
  const bool erstes = neu(verweis);
  if (_roh.wert(s, "/Subtype").istName("/Image")) {
    for (const char* maske : {"/SMask", "/Mask"})
      if (s[maske].istVerweis()) neu(s[maske]);
    return;
  }
  // Without resources of its own, it paints with those around it: other things in other places.
  const PdfWert eigene = _roh.dict(s["/Resources"]);
  if (!erstes && !eigene.istNull()) return;
  // `derSeite` stays true only as long as no stream on the way brings its own resources.
  inhalt(_roh.dekodiert(s, GROESSTER_INHALT).bytes.text(),
         {eigene.istNull() ? u.ressourcen : eigene, u.seitenressourcen, eigene.istNull() && u.derSeite}, tiefe + 1);
}

void InhaltNutzung::zustand(const PdfWert& verweis, const Umgebung& u, int tiefe) {
  const PdfWert maske = _roh.dict(_roh.dict(verweis)["/SMask"]);
  if (!maske.istNull()) strom(maske["/G"], u, tiefe);
}

void InhaltNutzung::schrift(const PdfWert& verweis, const Umgebung& u, int tiefe) {
  const PdfWert dict = _roh.dict(verweis);
  if (!_roh.wert(dict, "/Subtype").istName("/Type3")) return;
  const PdfWert eigene = _roh.dict(dict["/Resources"]);
  for (const auto& [name, glyphe] : _roh.dict(dict["/CharProcs"]).eintraege())
    if (!_objekte.contains(glyphe.verweis()))
      strom(glyphe, {eigene.istNull() ? u.ressourcen : eigene, u.seitenressourcen, eigene.istNull() && u.derSeite},
            tiefe);
}

void InhaltNutzung::inhalt(std::string_view text, const Umgebung& u, int tiefe) {
  // A form whose own resources lack this kind of list falls back to the page's. The name then
  // counts as one of the page, even if it is missing there.
  const auto wert = [&](std::string_view art, const PdfWert& name) -> PdfWert {
    if (const PdfWert liste = _roh.dict(u.ressourcen[art]); !liste.istNull() && !u.derSeite) return liste[name.name()];
    _seitennamen.emplace(art, name.name());
    return _roh.dict(u.seitenressourcen[art])[name.name()];
  };
  // Within one content, a name is followed once for each operator; scn and SCN count as one.
  std::set<std::pair<std::string, std::string>> gesehen;
  PdfParser parser(text);
  for (PdfBefehl b; parser.befehl(b);) {
    const std::string& n = b.name;
    const bool muster = n == "scn" || n == "SCN";
    if (b.werte.empty() || !(muster || n == "Do" || n == "gs" || n == "Tf" || n == "BDC")) continue;
    // Tf has the font's name in front of the size. The others end with the name, as scn does after
    // its colour numbers.
    const PdfWert& name = n == "Tf" ? b.werte.front() : b.werte.back();
    if (!name.istName() || !gesehen.emplace(muster ? "scn" : n, name.name()).second) continue;
    if (n == "Do") strom(wert("/XObject", name), u, tiefe);
    if (muster) strom(wert("/Pattern", name), u, tiefe);
    if (n == "gs") zustand(wert("/ExtGState", name), u, tiefe);
    if (n == "Tf") schrift(wert("/Font", name), u, tiefe);
    if (n != "BDC") continue;
    const PdfWert eigenschaften = wert("/Properties", name), dict = _roh.dict(eigenschaften);
    if (eigenschaften.istVerweis() && traegtText(dict)) neu(eigenschaften);
  }
}

// Branches of the page tree list what all pages below them show: these get lists of their own.
static void erbeVerteilen(PdfRoh& roh) {
  std::set<int> gesehen;
  std::vector<int> mitListe;
  std::vector<PdfWert> offen{roh.katalog()["/Pages"]};
  while (!offen.empty()) {
    const int n = offen.back().verweis();
    offen.pop_back();
    const PdfWert ast = roh.objekt(n), kinder = roh.array(ast["/Kids"]), liste = ast["/Resources"];
    if (kinder.istNull() || ast["/Type"].istName("/Page") || !gesehen.insert(n).second) continue;
    offen.insert(offen.end(), kinder.liste().begin(), kinder.liste().end());
    if (liste.istNull()) continue;
    mitListe.push_back(n);
    // A direct list becomes an object first, so that the pages below share it instead of each
    // getting a copy.
    if (!liste.istVerweis()) roh.setzen(n, "/Resources", PdfWert::verweis(roh.neu(liste)));
  }
  if (mitListe.empty()) return;
  for (const PdfSeite& s : roh.seiten())
    if (s.nummer != 0) roh.setzen(s.nummer, "/Resources", s.dict["/Resources"]);
  // This has to wait until the pages hold their lists, or they would lose what they inherit.
  for (const int n : mitListe) roh.setzen(n, "/Resources", {});
}

bool formularvorgabenKuerzen(PdfRoh& roh) {
  constexpr const char* BILDER[] = {"/XObject", "/Pattern", "/Properties", "/ExtGState"};
  PdfWert formular = roh.katalog()["/AcroForm"];
  const PdfWert vorgaben = roh.dict(roh.dict(formular)["/DR"]);
  if (std::ranges::none_of(BILDER, [&](const char* art) { return vorgaben.hat(art); })) return false;
  dortAendern(roh, formular, [&](PdfWert& f) {
    eintragAendern(roh, f, "/DR", [&](PdfWert& dr) {
      for (const char* art : BILDER) dr.entfernen(art);
    });
  });
  roh.katalogSetzen("/AcroForm", std::move(formular));
  return true;
}

bool ressourcenKuerzen(PdfRoh& roh, bool auchEbenen) {
  erbeVerteilen(roh);
  bool gekuerzt = formularvorgabenKuerzen(roh);
  for (const PdfSeite& s : roh.seiten()) {
    PdfWert ressourcen = roh.dict(s.dict["/Resources"]);
    std::vector<InhaltNutzung::Name> fragliche;
    std::optional<Inhaltstext> inhalt;
    for (const char* art : {"/XObject", "/Pattern", "/Properties", "/ExtGState"}) {
      for (const auto& [name, eintrag] : roh.dict(ressourcen[art]).eintraege()) {
        const bool ebene = auchEbenen && art == std::string_view("/Properties");
        if (!ebene && !traegtInhalt(roh, art, eintrag)) continue;
        if (!inhalt) inhalt = inhaltstext(roh, s.dict);
        if (!nennt(inhalt->text, name)) fragliche.emplace_back(art, name);  // most are found there at once
      }
    }
    // A name gets into `fragliche` only after `inhalt` was read. A page that was not fully decoded
    // keeps its lists, as the rest may use them.
    if (fragliche.empty() || !inhalt->ganz || s.nummer == 0) continue;
    InhaltNutzung nutzung(roh);  // it may be painted by a form, or its name be written in another way
    nutzung.seite(s.dict);
    bool weniger = false;
    for (const auto& [art, name] : fragliche) {
      if (nutzung.seitennamen().contains({art, name})) continue;
      PdfWert liste = roh.dict(ressourcen[art]);
      liste.entfernen(name);
      ressourcen.setzen(art, std::move(liste));
      weniger = true;
    }
    // The shortened lists go into the page itself, so others that refer to the same dictionary
    // keep theirs.
    if (weniger) roh.setzen(s.nummer, "/Resources", std::move(ressourcen));
    gekuerzt = gekuerzt || weniger;
  }
  return gekuerzt;
}

}  // namespace ostrel
