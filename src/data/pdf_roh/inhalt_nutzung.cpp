/*
 * Walks through the contents of pages and collects the numbers of the objects they paint with.
 * inhalt reads the commands and looks up their names, strom, zustand and schrift follow what is
 * found, and strom leads back to inhalt for nested contents. The shared set `_objekte` is the
 * result and also keeps the walk from repeating itself.
 */
#include "data/pdf_roh/inhalt_nutzung.h"

#include "data/pdf_roh/pdf_parser.h"

namespace ostrel {

namespace {
constexpr size_t GROESSTER_INHALT = size_t{1} << 28;
constexpr int TIEFE = 40;
}  // namespace

bool InhaltNutzung::neu(const PdfWert& verweis) {
  // Objects without a number cannot be remembered, so they count as new each time.
  return verweis.verweis() == 0 || _objekte.insert(verweis.verweis()).second;
}

void InhaltNutzung::seite(const PdfWert& s) {
  const PdfWert ressourcen = _roh.dict(s["/Resources"]);
  const PdfWert stroeme = _roh.aufloesen(s["/Contents"]);
  std::string text;
  // Contents may be split between any two tokens; the space keeps the last of one piece from
  // joining the first of the next.
  for (const PdfWert& teil : stroeme.istStrom() ? std::vector{stroeme} : stroeme.liste())
    text.append(_roh.dekodiert(teil, GROESSTER_INHALT).bytes.text()) += ' ';
  const Umgebung u{ressourcen, ressourcen};
  inhalt(text, u, 0);
  for (const PdfWert& a : _roh.array(s["/Annots"]).liste()) {
    for (const auto& [art, bild] : _roh.dict(_roh.dict(a)["/AP"]).eintraege()) {
      const PdfWert w = _roh.aufloesen(bild);
      if (w.istStrom()) strom(bild, u, 0);
      // An appearance is either a stream or a dictionary of states, such as on and off; all states
      // are followed.
      if (w.istDict())
        for (const auto& [name, zustand] : w.eintraege()) strom(zustand, u, 0);
    }
  }
}

void InhaltNutzung::strom(const PdfWert& verweis, const Umgebung& u, int tiefe) {
  const PdfWert s = _roh.aufloesen(verweis);
  if (!s.istStrom() || tiefe > TIEFE) return;
  // Remembered before anything is read, so pictures count as well, and a form that paints itself
  // is already known.
  const bool erstes = neu(verweis);
  if (_roh.wert(s, "/Subtype").istName("/Image")) {
    for (const char* maske : {"/SMask", "/Mask"})
      if (s[maske].istVerweis()) neu(s[maske]);
    return;
  }
  // Without resources of its own, it paints with those around it: other things in other places.
  const PdfWert eigene = _roh.dict(s["/Resources"]);
  // With its own resources a second reading would find the same. Without them it is read again,
  // and TIEFE ends a circle.
  if (!erstes && !eigene.istNull()) return;
  inhalt(_roh.dekodiert(s, GROESSTER_INHALT).bytes.text(),
         {eigene.istNull() ? u.ressourcen : eigene, u.seitenressourcen}, tiefe + 1);
}

void InhaltNutzung::zustand(const PdfWert& verweis, const Umgebung& u, int tiefe) {
  const PdfWert maske = _roh.dict(_roh.dict(verweis)["/SMask"]);
  if (!maske.istNull()) strom(maske["/G"], u, tiefe);
}

void InhaltNutzung::schrift(const PdfWert& verweis, const Umgebung& u, int tiefe) {
  const PdfWert dict = _roh.dict(verweis);
  // Only the glyphs of Type 3 fonts are contents themselves.
  if (!_roh.wert(dict, "/Subtype").istName("/Type3")) return;
  const PdfWert eigene = _roh.dict(dict["/Resources"]);
  for (const auto& [name, glyphe] : _roh.dict(dict["/CharProcs"]).eintraege())
    if (!_objekte.contains(glyphe.verweis()))
      strom(glyphe, {eigene.istNull() ? u.ressourcen : eigene, u.seitenressourcen}, tiefe);
}

void InhaltNutzung::inhalt(std::string_view text, const Umgebung& u, int tiefe) {
  const auto wert = [&](std::string_view art, const PdfWert& name) -> PdfWert {
    // The first resources that have this kind of list decide, even if the name is missing in it.
    for (const PdfWert* r : {&u.ressourcen, &u.seitenressourcen})
      if (const PdfWert liste = _roh.dict((*r)[art]); !liste.istNull()) return liste[name.name()];
    return {};
  };
  // The same name means the same object within one content. "scn" and "SCN" count as one, since
  // both look in "/Pattern".
  std::set<std::pair<std::string, std::string>> gesehen;
  PdfParser parser(text);
  for (PdfBefehl b; parser.befehl(b);) {
    const std::string& n = b.name;
    const bool muster = n == "scn" || n == "SCN";
    if (b.werte.empty() || !(muster || n == "Do" || n == "gs" || n == "Tf" || n == "BDC")) continue;
    // "Tf" has the font first and the size behind it; the others have their name last.
    const PdfWert& name = n == "Tf" ? b.werte.front() : b.werte.back();
    if (!name.istName() || !gesehen.emplace(muster ? "scn" : n, name.name()).second) continue;
    if (n == "Do") strom(wert("/XObject", name), u, tiefe);
    if (muster) strom(wert("/Pattern", name), u, tiefe);
    if (n == "gs") zustand(wert("/ExtGState", name), u, tiefe);
    if (n == "Tf") schrift(wert("/Font", name), u, tiefe);
    if (n != "BDC") continue;
    const PdfWert eigenschaften = wert("/Properties", name), dict = _roh.dict(eigenschaften);
    // Marked content is remembered only for its text, and only as an object of its own.
    if (eigenschaften.istVerweis() && (dict.hat("/ActualText") || dict.hat("/Alt") || dict.hat("/E")))
      neu(eigenschaften);
  }
}

}  // namespace ostrel
