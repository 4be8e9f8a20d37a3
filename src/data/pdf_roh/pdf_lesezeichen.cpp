/*
 * Writes a flat list of bookmarks as the outline tree of a PDF. Entries without a title or with an
 * unusable page are dropped, the levels are smoothed, and `baumAus` derives parents and children
 * from them. Every knot then gets an object number before any dictionary is written, because the
 * dictionaries refer to each other in all directions. The sibling links follow last, as they are
 * added to entries already stored.
 */
#include "data/pdf_roh/pdf_lesezeichen.h"

#include <algorithm>

#include "data/modell/lesezeichen.h"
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
  // `weg` is the path from the outline to the latest entry. For levels 0, 1, 1, 0 the third entry
  // pops the second and lands under the first; the fourth pops both and lands under the outline.
  const int wurzel = static_cast<int>(liste.size());
  std::vector<Knoten> baum(liste.size() + 1);
  std::vector<int> weg{wurzel};
  for (int i = 0; i < wurzel; ++i) {
    while (weg.size() > 1 && liste[weg.back()].ebene >= liste[i].ebene) weg.pop_back();
    baum[i].eltern = weg.back();
    baum[weg.back()].kinder.push_back(i);
    weg.push_back(i);
  }
  // Children stand behind their parents.
  for (int i = wurzel - 1; i >= 0; --i) baum[baum[i].eltern].sichtbar += 1 + (liste[i].offen ? baum[i].sichtbar : 0);
  return baum;
}

double unterkante(const PdfRoh& roh, const PdfWert& seite) {
  for (const char* schluessel : {"/CropBox", "/MediaBox"}) {
    const PdfWert kasten = roh.array(seite[schluessel]);
    if (kasten.size() != 4) continue;
    // The two corners may stand in either order, so the smaller y is the lower edge.
    return std::min(roh.zahl(kasten[1]).value_or(0), roh.zahl(kasten[3]).value_or(0));
  }
  return 0;
}

PdfWert zielAuf(const PdfRoh& roh, const PdfSeite& seite, const std::optional<double>& oben) {
  if (!oben) return PdfWert::liste({PdfWert::verweis(seite.nummer), PdfWert::name("/Fit")});
  // `oben` counts from the lower edge of the page box: 700 on a box that starts at 50 becomes 750.
  const double hoehe = gerundet(*oben + unterkante(roh, seite.dict), 2);
  return PdfWert::liste({PdfWert::verweis(seite.nummer), PdfWert::name("/XYZ"), {}, hoehe, {}});
}

PdfWert farbeAus(uint32_t rgb) {
  std::vector<PdfWert> anteile;
  // 0xFF8000 gives 1, 0.502 and 0.
  for (const int stelle : {16, 8, 0}) anteile.push_back(gerundet((rgb >> stelle & 255) / 255.0, 4));
  return PdfWert::liste(std::move(anteile));
}

void kinderSetzen(PdfWert& dict, const Knoten& knoten, const std::vector<int>& nummern, bool offen) {
  if (knoten.kinder.empty()) return;
  dict.setzen("/First", PdfWert::verweis(nummern[knoten.kinder.front()]));
  dict.setzen("/Last", PdfWert::verweis(nummern[knoten.kinder.back()]));
  // A negative count marks a closed entry: two children that would show give -2.
  dict.setzen("/Count", offen ? knoten.sichtbar : -knoten.sichtbar);
}

}  // namespace

void lesezeichenSchreiben(PdfRoh& roh, std::vector<LesezeichenEintrag> eintraege) {
  if (eintraege.empty()) return;
  const std::vector<PdfSeite> seiten = roh.seiten();
  // Trimming comes first, so that a title of mere spaces counts as empty below.
  for (LesezeichenEintrag& e : eintraege) e.titel = getrimmt(e.titel);
  std::erase_if(eintraege, [&](const LesezeichenEintrag& e) {
    return e.titel.empty() || e.seite >= static_cast<int>(seiten.size()) || (e.seite >= 0 && !seiten[e.seite].nummer);
  });
  if (eintraege.empty()) return;
  // Only after the removal, since a dropped parent can leave a gap in the levels.
  eintraege = ebenenGlaetten(
      std::move(eintraege), [](const LesezeichenEintrag& e) { return e.ebene; },
      [](LesezeichenEintrag e, int ebene) {
        e.ebene = ebene;
        return e;
      });

  const std::vector<Knoten> baum = baumAus(eintraege);
  std::vector<int> nummern(baum.size());
  for (int& n : nummern) n = roh.neu();
  for (size_t i = 0; i < eintraege.size(); ++i) {
    const LesezeichenEintrag& e = eintraege[i];
    PdfWert d = PdfWert::dict({{"/Title", PdfWert::text(e.titel)}});
    d.setzen("/Parent", PdfWert::verweis(nummern[baum[i].eltern]));
    kinderSetzen(d, baum[i], nummern, e.offen);
    if (e.farbe) d.setzen("/C", farbeAus(*e.farbe));
    // Bit 1 is italic and bit 2 bold, so both together give 3.
    if (e.fett || e.kursiv) d.setzen("/F", (e.kursiv ? 1 : 0) + (e.fett ? 2 : 0));
    if (e.seite >= 0) {
      d.setzen("/Dest", zielAuf(roh, seiten[e.seite], e.oben));
    } else if (!e.aktion.empty()) {
      d.setzen("/A", PdfWert::aus(e.aktion));
    }
    roh.setzen(nummern[i], std::move(d));
  }
  // Includes the outline itself, whose children are the top entries.
  for (const Knoten& knoten : baum) {
    for (size_t k = 1; k < knoten.kinder.size(); ++k) {
      const int vorher = nummern[knoten.kinder[k - 1]], nachher = nummern[knoten.kinder[k]];
      roh.setzen(vorher, "/Next", PdfWert::verweis(nachher));
      roh.setzen(nachher, "/Prev", PdfWert::verweis(vorher));
    }
  }
  PdfWert wurzel = PdfWert::dict({{"/Type", PdfWert::name("/Outlines")}});
  kinderSetzen(wurzel, baum.back(), nummern, true);
  roh.setzen(nummern.back(), std::move(wurzel));
  roh.katalogSetzen("/Outlines", PdfWert::verweis(nummern.back()));
  roh.katalogSetzen("/PageMode", PdfWert::name("/UseOutlines"));
}

}  // namespace ostrel
