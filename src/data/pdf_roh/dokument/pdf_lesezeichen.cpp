/*
 * Turns a flat list of bookmarks with depths into the linked dictionaries of a PDF outline. The
 * list is cleaned and its depths smoothed first, because the tree is built from depths alone. Then
 * every entry gets its object number before the first dictionary is written, as parents, children
 * and siblings refer to each other by number. The tree, the numbers and the sibling links share
 * one index, the place in the list, with the outline itself last.
 */
#include "data/pdf_roh/dokument/pdf_lesezeichen.h"

#include <algorithm>
#include <set>

#include "data/modell/lesezeichen/lesezeichen.h"
#include "data/pdf_roh/dokument/pdf_lesezeichen_stile.h"
#include "grund/geometrie.h"
#include "grund/text.h"
#include "grund/zahl.h"

namespace ostrel {

namespace {

struct Knoten {
  int eltern = -1;  // index of its parent; -1: the outline itself
  std::vector<int> kinder;
  int sichtbar = 0;  // entries below it that show when it is open
};

// The last of the knots is the outline itself.
std::vector<Knoten> baumAus(const std::vector<LesezeichenEintrag>& liste) {
  const int wurzel = int(liste.size());
  std::vector<Knoten> baum(liste.size() + 1);
  // The chain of ancestors of the next entry. The outline at its bottom is never popped, as it has
  // no entry in the list to compare with. With depths 0, 1, 1, 0 the third entry pops the second
  // and lands below the first; the fourth pops both and lands at the top.
  std::vector<int> weg{wurzel};
  for (int i = 0; i < wurzel; ++i) {
    while (weg.size() > 1 && liste[weg.back()].tiefe >= liste[i].tiefe) weg.pop_back();
    baum[i].eltern = weg.back();
    baum[weg.back()].kinder.push_back(i);
    weg.push_back(i);
  }
  // Children stand behind their parents.
  for (int i = wurzel - 1; i >= 0; --i) baum[baum[i].eltern].sichtbar += 1 + (liste[i].offen ? baum[i].sichtbar : 0);
  return baum;
}

PdfPunkt untereEcke(const PdfRoh& roh, const PdfWert& seite) {
  for (const char* schluessel : {"/CropBox", "/MediaBox"}) {
    const PdfWert kasten = roh.array(seite[schluessel]);
    if (kasten.size() != 4) continue;
    const auto kante = [&](size_t i) {
      // The corners of a box may come in either order, so the smaller value of each pair counts.
      return std::min(roh.zahl(kasten[i]).value_or(0), roh.zahl(kasten[i + 2]).value_or(0));
    };
    return {kante(0), kante(1)};
  }
  return {};
}

PdfWert zielAuf(const PdfRoh& roh, const PdfSeite& seite, const LesezeichenEintrag& e) {
  if (!e.oben) return PdfWert::liste({PdfWert::verweis(seite.nummer), PdfWert::name("/Fit")});
  // Positions count from the corner of the visible box, destinations from the origin of the page:
  // with a lower edge at 100, 50 becomes 150. An empty value in /XYZ leaves that setting of the
  // viewer as it is.
  const PdfPunkt ecke = untereEcke(roh, seite.dict);
  const PdfWert links = e.links ? PdfWert(gerundet(*e.links + ecke.x, 2)) : PdfWert();
  return PdfWert::liste(
      {PdfWert::verweis(seite.nummer), PdfWert::name("/XYZ"), links, gerundet(*e.oben + ecke.y, 2), {}});
}

PdfWert farbeAus(uint32_t rgb) {
  std::vector<PdfWert> anteile;
  for (const int stelle : {16, 8, 0}) anteile.push_back(gerundet((rgb >> stelle & 255) / 255.0, 4));
  return PdfWert::liste(std::move(anteile));
}

void kinderSetzen(PdfWert& dict, const Knoten& knoten, const std::vector<int>& nummern, bool offen) {
  if (knoten.kinder.empty()) {
    // An entry that had children before must not go on pointing at them.
    for (const char* k : {"/First", "/Last", "/Count"}) dict.entfernen(k);
    return;
  }
  dict.setzen("/First", PdfWert::verweis(nummern[knoten.kinder.front()]));
  dict.setzen("/Last", PdfWert::verweis(nummern[knoten.kinder.back()]));
  // A negative count marks a closed entry: with two leaves below it says -2, while its parent
  // counted only 1 for it.
  dict.setzen("/Count", offen ? knoten.sichtbar : -knoten.sichtbar);
}

// Title and style, where the dictionary says something else.
void beschriften(const PdfRoh& roh, PdfWert& d, const LesezeichenEintrag& e) {
  const LesezeichenStil alt = lesezeichenStil(roh, d);
  if (alt.titel != e.titel) d.setzen("/Title", PdfWert::text(e.titel));
  constexpr uint32_t rgb = 0xFFFFFF;
  // The remainder cuts off the top byte, which lesezeichenStil fills and the list may lack. No
  // colour and black come out equal, so neither replaces the other.
  if (alt.farbe.value_or(0) % (rgb + 1) != e.farbe.value_or(0) % (rgb + 1))
    d.setzen("/C", e.farbe ? farbeAus(*e.farbe) : PdfWert());
  if (alt.fett != e.fett || alt.kursiv != e.kursiv) d.setzen("/F", (e.kursiv ? 1 : 0) + (e.fett ? 2 : 0));
}

void gliederungEntfernen(PdfRoh& roh) {
  if (roh.katalog()["/Outlines"].istNull()) return;
  roh.katalogSetzen("/Outlines", {});
  if (roh.katalog()["/PageMode"].istName("/UseOutlines")) roh.katalogSetzen("/PageMode", {});
}

}  // namespace

void lesezeichenSchreiben(PdfRoh& roh, std::vector<LesezeichenEintrag> eintraege) {
  const std::vector<PdfSeite> seiten = roh.seiten();
  for (LesezeichenEintrag& e : eintraege) e.titel = getrimmt(e.titel);
  std::erase_if(eintraege, [&](const LesezeichenEintrag& e) {
    // Trimming came first, so titles of blanks go too. A page without an object number cannot be
    // the target of a reference.
    return e.titel.empty() || e.seite >= int(seiten.size()) || (e.seite >= 0 && !seiten[e.seite].nummer);
  });
  if (eintraege.empty()) return gliederungEntfernen(roh);
  // Has to follow the removal, which can leave gaps between depths.
  eintraege = tiefenGlaetten(
      std::move(eintraege), [](const LesezeichenEintrag& e) { return e.tiefe; },
      [](LesezeichenEintrag e, int tiefe) {
        e.tiefe = tiefe;
        return e;
      });

  const std::vector<Knoten> baum = baumAus(eintraege);
  const PdfWert gliederung = roh.katalog()["/Outlines"];
  const bool hatte = !roh.dict(gliederung).istNull();
  const int alteWurzel = hatte ? gliederung.verweis() : 0;
  std::vector<int> nummern;
  // If two entries name the same object, the first keeps it and the second is built as a new one;
  // otherwise one would overwrite the other.
  std::set<int> vergeben;
  for (const LesezeichenEintrag& e : eintraege)
    nummern.push_back(e.objekt != 0 && vergeben.insert(e.objekt).second ? e.objekt : roh.neu());
  nummern.push_back(alteWurzel != 0 ? alteWurzel : roh.neu());
  std::vector<PdfWert> geschwister(baum.size(), PdfWert::dict());
  for (const Knoten& knoten : baum) {
    for (size_t k = 1; k < knoten.kinder.size(); ++k) {
      const int vorher = knoten.kinder[k - 1], nachher = knoten.kinder[k];
      geschwister[vorher].setzen("/Next", PdfWert::verweis(nummern[nachher]));
      geschwister[nachher].setzen("/Prev", PdfWert::verweis(nummern[vorher]));
    }
  }
  for (size_t i = 0; i < eintraege.size(); ++i) {
    const LesezeichenEintrag& e = eintraege[i];
    const bool alt = nummern[i] == e.objekt;
    PdfWert d = alt ? roh.objekt(e.objekt) : PdfWert::dict();
    beschriften(roh, d, e);
    if (!alt || !e.zielBleibt) {
      // An action and a destination exclude each other, so the old ones go together before one is
      // set.
      for (const char* k : {"/Dest", "/A", "/SE"}) d.entfernen(k);
      if (e.seite >= 0)
        d.setzen("/Dest", zielAuf(roh, seiten[e.seite], e));
      else if (!e.aktion.empty())
        d.setzen("/A", PdfWert::aus(e.aktion));
    }
    d.setzen("/Parent", PdfWert::verweis(nummern[baum[i].eltern]));
    // Also run for the first and last child, whose old links would otherwise lead to former
    // neighbours.
    for (const char* k : {"/Prev", "/Next"}) d.setzen(k, geschwister[i][k]);
    kinderSetzen(d, baum[i], nummern, e.offen);
    roh.setzen(nummern[i], std::move(d));
  }
  PdfWert wurzel = alteWurzel != 0 ? roh.objekt(alteWurzel) : PdfWert::dict({{"/Type", PdfWert::name("/Outlines")}});
  kinderSetzen(wurzel, baum.back(), nummern, true);
  roh.setzen(nummern.back(), std::move(wurzel));
  roh.katalogSetzen("/Outlines", PdfWert::verweis(nummern.back()));
  if (!hatte) roh.katalogSetzen("/PageMode", PdfWert::name("/UseOutlines"));  // else the file says how it opens
}

}  // namespace ostrel
