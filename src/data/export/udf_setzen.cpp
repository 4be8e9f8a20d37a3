// UDF blocks typeset as pages.
#include <algorithm>
#include <cmath>
#include <numeric>

#include "data/export/udf.h"
#include "grund/text.h"

namespace ostrel {
namespace {

using namespace satz;

// Documents name fonts that they do not bring along: the nearest of the two common families serves.
std::string familie(const std::string& name) {
  // "serif" alone is not enough, since "sans-serif" contains it too; a name with "times" counts as
  // serif in any case.
  const std::string k = klein(name);
  const bool serifen = k.find("times") != std::string::npos ||
                       (k.find("serif") != std::string::npos && k.find("sans") == std::string::npos);
  return serifen ? "Liberation Serif, Times New Roman, DejaVu Serif, Noto Serif"
                 : "Liberation Sans, Arial, DejaVu Sans, Noto Sans";
}

// Tabs have no counterpart here and fall away, so paragraphs that have some must go through
// `tabZeilen`, which divides them first.
std::vector<Lauf> laeufe(const std::vector<UdfTeil>& teile) {
  std::vector<Lauf> aus;
  for (const UdfTeil& teil : teile) {
    if (const auto* l = std::get_if<UdfLauf>(&teil)) {
      aus.push_back({.text = l->text,
                     .groesse = l->groesse,
                     .schrift = familie(l->familie),
                     .fett = l->fett,
                     .kursiv = l->kursiv,
                     .unterstrichen = l->unterstrichen,
                     .farbe = l->farbe});
    }
    const auto* b = std::get_if<UdfBild>(&teil);
    // Pictures that cannot be read are left out, and a size the file does not give is passed on as
    // 0.
    if (b && bildLesbar(b->daten)) aus.push_back({.bild = Bild{b->daten, b->breite.value_or(0), b->hoehe.value_or(0)}});
  }
  return aus;
}

Buendig buendig(int ausrichtung) {
  constexpr Buendig arten[] = {Buendig::links, Buendig::mitte, Buendig::rechts, Buendig::block};
  // The number comes from the file unchecked; outside 0 to 3 the text stands at the left.
  return ausrichtung >= 0 && ausrichtung < 4 ? arten[ausrichtung] : Buendig::links;
}

double zeilenhoehe(const UdfAbsatz& a) {
  double groesse = 0;
  for (const UdfTeil& t : a.teile) {
    if (const auto* l = std::get_if<UdfLauf>(&t)) groesse = std::max(groesse, l->groesse);
  }
  return (groesse > 0 ? groesse : 12) * 1.15;
}

void ohneLeerraumVorn(std::vector<UdfTeil>& teile) {
  auto* lauf = teile.empty() ? nullptr : std::get_if<UdfLauf>(&teile.front());
  // The bar keeps blanks at the end from being trimmed and counted as well. For "  ab " the
  // trimmed "ab |" has 4 characters, and 5 - 4 + 1 = 2 are erased; a run of blanks alone is
  // emptied.
  if (lauf) lauf->text.erase(0, lauf->text.size() - getrimmt(lauf->text + "|").size() + 1);
}

// Pieces between tabs stand side by side, each in a box that ends at the next tab stop. What no longer fits beside them
// goes on below.
void tabZeilen(const UdfAbsatz& a, double breite, std::vector<Block>& aus) {
  // One piece more than there are tabs, so a tab at the very beginning leaves an empty first piece
  // that keeps its room.
  std::vector<std::vector<UdfTeil>> stuecke(1);
  for (const UdfTeil& t : a.teile) {
    if (std::holds_alternative<UdfTabulator>(t)) {
      stuecke.emplace_back();
    } else {
      stuecke.back().push_back(t);
    }
  }
  while (stuecke.size() > 1 && UdfAbsatz{.teile = stuecke.back()}.leer()) stuecke.pop_back();
  // At least 1 point, so that each line below takes in a piece and the outer loop moves on.
  const double platz = std::max(breite - a.einzugLinks - a.einzugRechts, 1.0);
  size_t i = 0;
  while (i < stuecke.size()) {
    // The first column is the left indent, with an empty cell in it; the pieces go into the cells
    // after it.
    Tabelle zeile{.spalten = {{std::max(a.einzugLinks, 0.01)}}, .zeilen = {{{}}}};
    const size_t erstes = i;
    for (double x = 0; i < stuecke.size() && x < platz - 0.5; ++i) {
      // The half point keeps a stop at which the last box has just ended from being found again.
      const auto stop = std::ranges::upper_bound(a.tabs, x + 0.5);
      // Past the last stop they follow every 36 points: from x = 200 the next is (5 + 1) * 36 =
      // 216.
      double ende = stop == a.tabs.end() ? (std::floor(x / 36) + 1) * 36 : *stop;
      // The last piece gets all the room that is left. A box that would reach too far is cut
      // there, which ends the line: with 100 points and no stops, boxes end at 36, 72 and 100, and
      // a fourth piece starts a new line.
      if (i + 1 == stuecke.size() || ende > platz) ende = platz;
      if (i > 0) ohneLeerraumVorn(stuecke[i]);
      zeile.spalten.push_back({ende - x});
      // Only the first piece of the paragraph follows its alignment; those after a tab begin at
      // their stop.
      zeile.zeilen[0].push_back(
          {Absatz{.teile = laeufe(stuecke[i]), .buendig = i == 0 ? buendig(a.ausrichtung) : Buendig::links}});
      x = ende;
    }
    if (i == erstes) break;
    zeile.spalten.push_back({std::max(a.einzugRechts, 0.01)});
    aus.emplace_back(std::move(zeile));
  }
}

// Declared ahead because blocks and tables call each other, for tables within cells.
std::vector<Block> gesetzt(const std::vector<UdfBlock>& bloecke, double breite);

Tabelle gesetzt(const UdfTabelle& t, double breite) {
  size_t anzahl = 0;
  for (const auto& zeile : t.zeilen) anzahl = std::max(anzahl, zeile.size());
  Tabelle aus{.linie = t.rahmen ? 0.5 : 0, .rand = t.rahmen ? 2.0 : 0};
  // With equal widths each column has the share 1, so the sum is the number of columns.
  const double summe = t.breiten.empty() ? double(anzahl) : std::accumulate(t.breiten.begin(), t.breiten.end(), 0.0);
  for (size_t i = 0; i < anzahl; ++i) aus.spalten.push_back({0, t.breiten.empty() ? 1 : t.breiten[i]});
  for (const auto& zeile : t.zeilen) {
    auto& zellen = aus.zeilen.emplace_back();
    for (const auto& zelle : zeile) {
      // `zellen.size()` is still the index of the cell about to be added. Widths that add up to 0
      // are not divided by.
      const double anteil = summe > 0 ? aus.spalten[zellen.size()].anteil / summe : 0;
      // The cell's own width, less the padding on both sides, is what tabs in it are measured by.
      // At 400 points, with a border and the shares 1 and 3, the cells get 96 and 296.
      zellen.push_back(gesetzt(zelle, breite * anteil - 2 * aus.rand));
    }
  }
  return aus;
}

std::vector<Block> gesetzt(const std::vector<UdfBlock>& bloecke, double breite) {
  std::vector<Block> aus;
  for (const UdfBlock& block : bloecke) {
    if (const auto* tabelle = std::get_if<std::shared_ptr<const UdfTabelle>>(&block)) {
      aus.emplace_back(gesetzt(**tabelle, breite));
      continue;
    }
    if (std::holds_alternative<UdfUmbruch>(block)) {
      aus.emplace_back(Umbruch());
      continue;
    }
    const auto& a = std::get<UdfAbsatz>(block);
    if (a.leer()) {
      // A blank paragraph keeps the height of its line, as documents use them for spacing.
      aus.emplace_back(Abstand{a.abstandOben + zeilenhoehe(a) + a.abstandUnten});
    } else if (std::ranges::any_of(a.teile, [](const UdfTeil& t) { return std::holds_alternative<UdfTabulator>(t); })) {
      // The lines of `tabZeilen` are tables, so the paragraph's spacing goes around them as blocks
      // of its own.
      aus.emplace_back(Abstand{a.abstandOben});
      tabZeilen(a, breite, aus);
      aus.emplace_back(Abstand{a.abstandUnten});
    } else {
      aus.emplace_back(Absatz{.teile = laeufe(a.teile),
                              .groesse = 12,
                              .buendig = buendig(a.ausrichtung),
                              .vor = a.abstandOben,
                              .nach = a.abstandUnten,
                              .links = a.einzugLinks,
                              .rechts = a.einzugRechts,
                              .ersteZeile = a.ersteZeile});
    }
  }
  return aus;
}

// Tables and page breaks count as visible, whatever they hold.
bool sichtbar(const UdfBlock& block) {
  const auto* a = std::get_if<UdfAbsatz>(&block);
  return !a || !a->leer();
}

}  // namespace

Bytes udfZuPdf(const Bytes& datei, std::string titel) {
  const UdfDokument udf = udfLesen(datei);
  const double breite = udf.blatt.breite - udf.blatt.links - udf.blatt.rechts;
  Dokument d{.titel = std::move(titel),
             .thema = udf.pruefcode.empty() ? "UYAP UDF" : "UYAP UDF, doğrulama kodu " + udf.pruefcode,
             .stichwoerter = udf.pruefcode,
             .blatt = udf.blatt,
             .schrift = familie("Times New Roman"),
             .inhalt = gesetzt(udf.rumpf, breite)};
  const auto rand = [&](const std::vector<UdfBlock>& bloecke) {
    // The blocks are set once and owned by the function returned, which hands out a copy for each
    // call and does not depend on `udf` any more.
    return [teile = gesetzt(bloecke, breite)](int, int) { return teile; };
  };
  if (std::ranges::any_of(udf.kopf, sichtbar)) d.kopf = rand(udf.kopf);
  if (!udf.fuss.empty()) d.fuss = rand(udf.fuss);
  return pdf(d);
}

}  // namespace ostrel
