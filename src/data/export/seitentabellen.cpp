/*
 * Brings the tables that a file names together with what was typed into them. tabellenDerDatei
 * drives it: boxes to tick go among the words of a copy of the page, the tables are read from that
 * copy, nested ones are split, and each then reaches out for typed rows and columns before the
 * typed texts go into its cells. `getippt` is shared by these steps: what one table takes is gone
 * for the next, so their order counts. Places are compared after `aufrecht(viertel)` has turned
 * them upright, with y growing upwards.
 */
#include "data/export/seitentabellen.h"

#include <algorithm>
#include <map>

#include "data/export/seiten_texte.h"
#include "engine/dateitabellen.h"
#include "grund/text.h"

namespace ostrel {
namespace {

constexpr double REIHE = 250;  // points, at most, from the words of a table to what was filled in beside them

// With the rows below its last printed one that were only filled in.
PdfRechteck mitGetipptenReihen(PdfRechteck tabelle, const GetippteTexte& getippt, const PdfPageRawText& seite,
                               int viertel) {
  constexpr double TIEFER = 3;  // line heights, from row to row
  // Kept apart because the loop lowers `tabelle.unten`: each text is tested against the printed
  // last row, one point above its lower edge.
  const double letzte = tabelle.unten;
  for (const Getippt& g : getippt)  // in the boxes of this row, below their labels
    if (g.reihe.enthaelt({tabelle.mitte().x, letzte + 1})) tabelle.unten = std::min(tabelle.unten, g.ort().unten);
  const auto dort = [&](const PdfRechteck& r) {
    return r.links < tabelle.rechts + REIHE && r.rechts > tabelle.links - REIHE;
  };
  double frei = -1e9;  // down to what is printed below it
  for (const PdfRechteck& r : seite.charRects)
    if (const PdfRechteck hier = aufrecht(viertel).rahmen(r); !r.leer() && dort(hier) && hier.oben < tabelle.unten)
      frei = std::max(frei, hier.oben);
  GetippteTexte darunter = getippt;
  std::erase_if(darunter, [&](const Getippt& g) {
    return g.ort().mitte().y > tabelle.unten || g.ort().unten < frei || !dort(g.ort());
  });
  // From top to bottom, so that texts of one row follow one another and the loop can take them as
  // a group.
  std::ranges::stable_sort(darunter, std::greater(), [](const Getippt& g) { return g.ort().mitte().y; });
  double unten = tabelle.unten;
  for (auto von = darunter.begin(), bis = von; von != darunter.end(); von = bis) {
    bis = std::find_if(von, darunter.end(), [&](const Getippt& g) { return !inEinerReihe(von->ort(), g.ort()); });
    // One cell alone is one when its field begins right below the words above.
    const bool feld = !von->feld.leer() && von->feld.oben > unten - von->ort().hoehe();
    if (!feld && unten - von->ort().oben > TIEFER * von->ort().hoehe()) break;
    unten = von->ort().unten;
    // A single text without a field right below moves only `unten`, not the table: it counts once
    // a later row with two texts, or with such a field, follows.
    if (bis - von > 1 || feld) tabelle.unten = unten;
  }
  return tabelle;
}

// Of a table to fill in often only the labels are printed: its answers stand in the same rows, however far from them,
// with nothing else in between.
PdfRechteck mitGetipptenSpalten(const PdfRechteck& tabelle, const GetippteTexte& getippt, const PdfPageRawText& seite,
                                int viertel) {
  PdfRechteck aus = tabelle;
  for (const Getippt& g : getippt) {
    const PdfRechteck& ort = g.ort();
    if (ort.mitte().y < tabelle.unten || ort.mitte().y > tabelle.oben) continue;
    // The gap between both: for a table from 50 to 200 and a text from 300 to 340 it runs from 200
    // to 300. Where they overlap sideways, its left side lies beyond its right one.
    const PdfRechteck dazwischen{std::min(tabelle.rechts, ort.rechts), ort.unten, std::max(tabelle.links, ort.links),
                                 ort.oben};
    const bool frei = std::ranges::none_of(seite.charRects, [&](const PdfRechteck& r) {
      return !r.leer() && dazwischen.enthaelt(aufrecht(viertel).rahmen(r).mitte());
    });
    if (!frei) continue;
    // Gaps are measured from `tabelle`, not from the growing `aus`, so the order of the texts does
    // not change the result.
    aus.links = std::min(aus.links, ort.links);
    aus.rechts = std::max(aus.rechts, ort.rechts);
  }
  return aus;
}

// A box that belongs to a cell: before which character it stands there.
struct Kaestchen {
  size_t ort = 0;
  int zelle = 0;
  Getippt feld{};
};

Kaestchen kaestchenIn(const PdfPageRawText& seite, int viertel, const Getippt& feld) {
  constexpr double NAH = 2;  // heights, from a box to a word of its cell
  Kaestchen aus{.feld = feld};
  double naechster = NAH * feld.ort().hoehe();
  for (size_t i = 0; i < seite.angaben.size(); ++i) {
    if (seite.angaben[i].zelle == 0 || seite.charRects[i].leer() || seite.fullText[i] == u' ') continue;
    const PdfRechteck r = aufrecht(viertel).rahmen(seite.charRects[i]);
    const bool davor = feld.ort().mitte().x < r.mitte().x;
    const double weit = davor ? r.links - feld.ort().rechts : feld.ort().links - r.rechts;
    if (weit >= naechster || !inEinerReihe(r, feld.ort())) continue;
    naechster = weit;
    // A box left of character 7 goes in at 7, one right of it at 8.
    aus.ort = davor ? i : i + 1;
    aus.zelle = seite.angaben[i].zelle;
  }
  return aus;
}

// Where a cell has several boxes, they stand among its words: beside them, nobody could tell which answer is ticked.
PdfPageRawText mitKaestchen(PdfPageRawText seite, int viertel, GetippteTexte& getippt) {
  std::vector<Kaestchen> alle;
  for (const Getippt& g : getippt)
    if (g.text == "☒" || g.text == "☐") alle.push_back(kaestchenIn(seite, viertel, g));
  std::map<int, int> inZelle;
  for (const Kaestchen& k : alle) ++inZelle[k.zelle];
  std::erase_if(alle, [&](const Kaestchen& k) { return k.zelle == 0 || inZelle[k.zelle] < 2; });
  // From the back, so that inserting does not shift the places still to come. At the same place
  // the rightmost goes in first and the next ones land before it, which leaves them in order from
  // left to right.
  std::ranges::sort(alle, std::greater(), [](const Kaestchen& k) { return std::pair(k.ort, k.feld.ort().links); });
  const PdfMatrix zurueck = aufrecht(viertel).umkehrung().value_or(PdfMatrix());
  for (const Kaestchen& k : alle) {
    const std::u16string text = u" " + zuUtf16(k.feld.text) + u" ";
    const auto ort = long(k.ort);
    seite.fullText.insert(k.ort, text);
    // One place for each of the three characters blank, box, blank: text, places, `angaben` and,
    // if filled, `drehung` share one index and must stay equally long.
    seite.charRects.insert(seite.charRects.begin() + ort, {{}, zurueck.rahmen(k.feld.ort()), {}});
    seite.angaben.insert(seite.angaben.begin() + ort, text.size(), {.zelle = k.zelle});
    if (!seite.drehung.empty()) seite.drehung.insert(seite.drehung.begin() + ort, text.size(), uint8_t(viertel));
    // It is part of the text now and would otherwise enter the table twice.
    std::erase_if(getippt, [&](const Getippt& g) { return g.text == k.feld.text && g.ort() == k.feld.ort(); });
  }
  return seite;
}

// Whether it stands beside a table, but closer to a text that is none of its: a cross before an answer.
bool beiAnderemText(const Getippt& g, const PdfRechteck& tabelle, const PdfPageRawText& seite, int viertel) {
  const PdfRechteck& ort = g.ort();
  const auto weg = [&](const PdfRechteck& r) { return std::max(r.links - ort.rechts, ort.links - r.rechts); };
  // A text that overlaps the table sideways is never given to others. One 30 points left of it is,
  // if a word outside the cells stands 5 points away in the same row.
  for (size_t i = 0; weg(tabelle) > 0 && i < seite.angaben.size(); ++i) {
    if (seite.angaben[i].zelle > 0 || seite.charRects[i].leer() || seite.fullText[i] == u' ') continue;
    const PdfRechteck r = aufrecht(viertel).rahmen(seite.charRects[i]);
    if (weg(r) < weg(tabelle) && inEinerReihe(r, ort)) return true;
  }
  return false;
}

// A contract may be written in cells, and have a table between two of them: the rows below that follow it.
std::vector<Dateitabelle> nacheinander(std::vector<Dateitabelle> tabellen, int viertel) {
  const auto aufrechte = [&](const PdfRechteck& r) { return aufrecht(viertel).rahmen(r); };
  for (size_t t = 0; t < tabellen.size(); ++t)
    for (size_t innen = 0; innen < tabellen.size(); ++innen) {
      const PdfRechteck ort = aufrechte(tabellen[innen].ort), ganz = aufrechte(tabellen[t].ort);
      if (innen == t || ort.oben > ganz.oben || ort.unten < ganz.unten || !ganz.schneidet(ort)) continue;
      const auto umriss = [&](size_t r) {
        PdfRechteck aus;
        for (const PdfRechteck& zelle : tabellen[t].orte[r])
          if (!zelle.leer()) aus = aus.leer() ? zelle : aus.vereint(zelle);
        return aus;
      };
      // Counts the rows from the top whose middle lies above the inner table: with middles at 700,
      // 650 and 400 and an inner upper edge of 600 it is 2.
      size_t darueber = 0;
      while (darueber < tabellen[t].orte.size() && aufrechte(umriss(darueber)).mitte().y > ort.oben) ++darueber;
      if (darueber == 0 || darueber == tabellen[t].orte.size()) continue;
      Dateitabelle rest = tabellen[t];
      const auto teilen = [&](auto& oben, auto& unten) {
        oben.erase(oben.begin() + long(darueber), oben.end());
        unten.erase(unten.begin(), unten.begin() + long(darueber));
      };
      teilen(tabellen[t].reihen, rest.reihen);
      teilen(tabellen[t].orte, rest.orte);
      for (Dateitabelle* teil : {&tabellen[t], &rest}) {
        teil->ort = {};
        for (const auto& reihe : teil->orte)
          for (const PdfRechteck& zelle : reihe)
            if (!zelle.leer()) teil->ort = teil->ort.leer() ? zelle : teil->ort.vereint(zelle);
      }
      // This may move the elements, so no reference into `tabellen` from before may be used after
      // it.
      tabellen.push_back(std::move(rest));
    }
  return tabellen;
}

// The words of the line right above a table that are in none of its cells: office programs repeat headings so on the
// next page.
std::vector<PdfRechteck> wiederholterKopf(const PdfPageRawText& seite, int viertel, const PdfRechteck& tabelle) {
  constexpr double NAH = 18, ZEILE = 5, LUECKE = 0.5;  // points; letter heights
  std::vector<PdfRechteck> zeile, aus;
  for (size_t i = 0; i < seite.angaben.size(); ++i) {
    if (seite.angaben[i].zelle != 0 || seite.charRects[i].leer() || seite.fullText[i] == u' ') continue;
    const PdfRechteck r = aufrecht(viertel).rahmen(seite.charRects[i]);
    if (r.mitte().y > tabelle.oben && r.unten < tabelle.oben + NAH) zeile.push_back(r);
  }
  double unten = 1e9;
  for (const PdfRechteck& r : zeile) unten = std::min(unten, r.mitte().y);
  std::erase_if(zeile, [&](const PdfRechteck& r) { return r.mitte().y > unten + ZEILE; });
  std::ranges::sort(zeile, {}, &PdfRechteck::links);
  // Letters join into headings: at a height of 10 a gap of 4 continues one, and a gap of 6 begins
  // the next.
  for (const PdfRechteck& r : zeile)
    if (aus.empty() || r.links - aus.back().rechts > LUECKE * std::max(r.hoehe(), aus.back().hoehe()))
      aus.push_back(r);
    else
      aus.back() = aus.back().vereint(r);
  return aus;
}

// Fills the row that spaltenNachKopf puts in front, so that tabellenDerDatei can tell it from the
// file's own rows and ohneKopf can remove it.
constexpr const char* KOPF = "\uFDD3";  // no character of any text

// Columns in which only typed texts stand are told by their headings. These stand in the first row until `ohneKopf`.
void spaltenNachKopf(ZellenTabelle& zellen, std::vector<std::vector<PdfRechteck>>& orte,
                     const std::vector<PdfRechteck>& kopf) {
  std::vector<PdfRechteck> spalten;
  for (const std::vector<PdfRechteck>& reihe : orte) {
    spalten.resize(std::max(spalten.size(), reihe.size()));
    for (size_t c = 0; c < reihe.size(); ++c)
      if (!reihe[c].leer()) spalten[c] = spalten[c].leer() ? reihe[c] : spalten[c].vereint(reihe[c]);
  }
  if (kopf.size() <= spalten.size()) return;
  std::vector<size_t> neue(spalten.size(), kopf.size());  // the heading of each column
  for (size_t c = 0; c < spalten.size(); ++c)
    for (size_t k = 0; k < kopf.size(); ++k)
      if (kopf[k].links < spalten[c].rechts && spalten[c].links < kopf[k].rechts) neue[c] = k;
  // Each column needs a heading of its own, in the same order: {0, 2} passes, {0, 0} and {2, 1}
  // leave the table as it is.
  if (std::ranges::count(neue, kopf.size()) > 0 || std::ranges::adjacent_find(neue, std::greater_equal()) != neue.end())
    return;
  // With three headings and {0, 2}, the second cell moves to the third column, and the second
  // column is left empty for typed texts.
  const auto verteilen = [&](auto& reihen) {
    for (auto& reihe : reihen) {
      std::remove_reference_t<decltype(reihe)> breite(kopf.size());
      for (size_t c = 0; c < reihe.size(); ++c) breite[neue[c]] = std::move(reihe[c]);
      reihe = std::move(breite);
    }
  };
  verteilen(zellen);
  verteilen(orte);
  zellen.insert(zellen.begin(), std::vector<std::string>(kopf.size(), KOPF));
  orte.insert(orte.begin(), kopf);
}

// The marks go from all cells. The first row goes, too, unless something typed has got into it.
ZellenTabelle ohneKopf(ZellenTabelle zellen) {
  for (std::vector<std::string>& reihe : zellen)
    for (std::string& zelle : reihe) zelle = getrimmt(ersetzt(zelle, KOPF, ""));
  if (!zellen.empty() && std::ranges::all_of(zellen.front(), &std::string::empty)) zellen.erase(zellen.begin());
  return zellen;
}

// Later rows overwrite earlier ones, so each column keeps the place of its last cell that is not
// empty.
std::vector<PdfRechteck> untersteTexte(const std::vector<std::vector<PdfRechteck>>& orte) {
  std::vector<PdfRechteck> aus;
  for (const std::vector<PdfRechteck>& reihe : orte) {
    aus.resize(std::max(aus.size(), reihe.size()));
    for (size_t i = 0; i < reihe.size(); ++i)
      if (!reihe[i].leer()) aus[i] = reihe[i];
  }
  return aus;
}

}  // namespace

GetippteTexte herausnehmen(GetippteTexte& getippt, const PdfRechteck& tabelle) {
  constexpr double DANEBEN = 40;  // points
  GetippteTexte aus;
  const auto nehmen = [&](double weit, long wenigste) {
    // A copy, as `aus` grows while texts are checked: the count sees only what earlier passes
    // took, whatever the order of the texts.
    const GetippteTexte bisher = aus;
    std::erase_if(getippt, [&](const Getippt& g) {
      const PdfRechteck& ort = g.ort();
      const bool inZelle = !g.reihe.leer() && g.feld.schneidet(tabelle);
      const bool darin =
          inZelle ||
          (tabelle.unten < ort.mitte().y && ort.mitte().y < tabelle.oben && ort.rechts > tabelle.links - weit &&
           ort.links < tabelle.rechts + weit &&
           std::ranges::count_if(bisher, [&](const Getippt& a) { return inEinerReihe(a.ort(), ort); }) >= wenigste);
      if (darin) aus.push_back(g);
      return darin;
    });
  };
  // First what is close, whatever else stands in its row; then, up to 250 points away, only texts
  // with at least two taken ones in their row. The second pass needs the result of the first.
  nehmen(DANEBEN, 0);
  nehmen(REIHE, 2);
  return aus;
}

std::vector<Seitentabelle> tabellenDerDatei(const PdfPageRawText& seite, int viertel, GetippteTexte& getippt) {
  std::vector<Seitentabelle> aus;
  if (seite.zellen.empty()) return aus;
  const PdfPageRawText alles = mitKaestchen(seite, viertel, getippt);
  for (const Dateitabelle& t :
       nacheinander(dateitabellen(*seitentextAufbauen(alles, 1), [](size_t) { return true; }), viertel)) {
    // Texts nearer to other words are set aside, so that no step for this table can take them;
    // they come back at the end of the round.
    const auto eigene = std::stable_partition(getippt.begin(), getippt.end(), [&](const Getippt& g) {
      return !beiAnderemText(g, aufrecht(viertel).rahmen(t.ort), alles, viertel);
    });
    const GetippteTexte fremde(eigene, getippt.end());
    getippt.erase(eigene, getippt.end());
    Seitentabelle& tabelle =
        aus.emplace_back(Seitentabelle{mitGetipptenReihen(aufrecht(viertel).rahmen(t.ort), getippt, alles, viertel)});
    ZellenTabelle& zellen = tabelle.zellen;
    for (const std::vector<std::u16string>& reihe : t.reihen) {
      zellen.emplace_back();
      for (const std::u16string& zelle : reihe) zellen.back().push_back(getrimmt(ohneSymbolschrift(zuUtf8(zelle))));
    }
    std::vector<std::vector<PdfRechteck>> orte = t.orte;
    for (std::vector<PdfRechteck>& reihe : orte)
      for (PdfRechteck& ort : reihe) ort = aufrecht(viertel).rahmen(ort);
    // Serves only to pick the typed texts: the table itself keeps its own width.
    const PdfRechteck ausgefuellt = mitGetipptenSpalten(tabelle.ort, getippt, alles, viertel);
    const GetippteTexte darin = herausnehmen(getippt, ausgefuellt);
    // Headings above are only needed to find columns for typed texts; without these the table
    // notes its lowest texts instead.
    const bool kopf = !darin.empty();
    if (kopf) spaltenNachKopf(zellen, orte, wiederholterKopf(alles, viertel, aufrecht(viertel).rahmen(t.ort)));
    if (!kopf) tabelle.unterste = untersteTexte(orte);
    zellen = mitGetipptem(std::move(zellen), std::move(orte), darin);
    // spaltenNachKopf may have left the table alone, and then an empty first row is the file's own
    // and must stay.
    if (kopf && !zellen.empty() &&
        std::ranges::any_of(zellen.front(), [](const std::string& z) { return z.starts_with(KOPF); }))
      zellen = ohneKopf(std::move(zellen));
    getippt.insert(getippt.end(), fremde.begin(), fremde.end());
  }
  return aus;
}

}  // namespace ostrel
