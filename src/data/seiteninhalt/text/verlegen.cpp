/*
 * Records changes to a page's content in the InhaltUmbau of the run. Moving takes an object out
 * and adds a new piece with a matrix in front; reshaping leaves the object where it is and
 * replaces the operators of its path.
 */
#include "data/seiteninhalt/text/verlegen.h"

#include <algorithm>

namespace ostrel {

std::string mitTextmarke(InhaltLauf& lauf, const Inhaltsseite& seite, const Malobjekt& text, std::string befehl) {
  const Inhaltsstrom& strom = *seite.strom;
  const auto mitMarke = [&](const Malobjekt& anderes) {
    return std::ranges::find(anderes.textmarken, text.textmarken[0]) != anderes.textmarken.end();
  };
  // The size is checked first, because mitMarke reads the first mark.
  if (text.textmarken.size() != 1 || std::ranges::count_if(strom.objekte, mitMarke) != 1) return befehl;
  const PdfBefehl& marke = strom.textmarken[size_t(text.textmarken[0])];
  // From here on the caller must use the result: the old mark is already being replaced.
  lauf.umbau(seite.index).ersatz.push_back(ohneEigenenText(lauf.roh(), strom, marke));
  return strom.inhalt.substr(marke.von, marke.bis - marke.von) + " " + befehl + " EMC";
}

void verlegen(InhaltLauf& lauf, const Inhaltsseite& seite, int index, const PdfMatrix& weg,
              const std::vector<Platzmarke>& marken) {
  const Inhaltsstrom& strom = *seite.strom;
  const Malobjekt& o = strom.objekte[size_t(index)];
  InhaltUmbau& umbau = lauf.umbau(seite.index);
  umbau.weg.insert(index);
  StueckWunsch wunsch{.davor = inhaltMatrix(weg), .eigen = lauf.mitgehendeMuster(seite, o, weg)};
  if (o.art == Malart::text && !o.textmarken.empty())
    wunsch.befehl = mitTextmarke(lauf, seite, o, mitGlyphen(o, o.glyphen, 0));
  std::string neu = stueck(strom, o, wunsch);
  // From the innermost mark outwards, so that they nest as before; those in `marken` then go
  // around them.
  if (!ebenenUm(strom, o).empty())  // in layers a piece stands outside of all other marks
    for (auto m = o.offen.rbegin(); m != o.offen.rend(); ++m)
      if (istAufbaumarke(strom.text(m->ort))) neu = inEbenen({std::string(strom.text(m->ort))}, std::move(neu));
  for (const Platzmarke& m : marken) neu = inEbenen({m.anfang()}, std::move(neu));
  umbau.stuecke[index].push_back(std::move(neu));
}

void umformen(InhaltLauf& lauf, const Inhaltsseite& seite, int index, const std::function<PdfPunkt(PdfPunkt)>& neuerOrt,
              const std::vector<Platzmarke>& marken) {
  const Malobjekt& o = seite.strom->objekte[size_t(index)];
  const std::optional<PdfMatrix> zurueck = o.matrix.umkehrung();
  if (!zurueck || o.bau.empty()) return;
  std::string pfad;
  int kurven = 0;  // points of curves: each has three
  for (const PfadPunkt& p : o.punkte) {
    // The path's numbers stand before the matrix: with a scale of 2, 10 lies at 20 on the page;
    // moved to 26, it is written as 13.
    const PdfPunkt dort = neuerOrt(o.matrix.punkt(p.x, p.y)), hier = zurueck->punkt(dort.x, dort.y);
    pfad += inhaltZahl(hier.x) + " " + inhaltZahl(hier.y) + " ";
    if (p.art == PfadPunkt::Art::kurve)
      pfad += ++kurven % 3 == 0 ? "c " : "";
    else
      pfad += p.art == PfadPunkt::Art::anfang ? "m " : "l ";
    if (p.zu) pfad += "h ";
  }
  InhaltUmbau& umbau = lauf.umbau(seite.index);
  for (const InhaltOrt& ort : o.bau) umbau.ersatz.push_back({ort, ""});
  pfad.append(seite.strom->text({o.befehl.von, o.befehl.bis}));
  // Around path and painting operator together, since PDF allows no marks between the two.
  for (const Platzmarke& m : marken) pfad = inEbenen({m.anfang()}, pfad + " ");
  umbau.ersatz.push_back({{o.befehl.von, o.befehl.bis}, std::move(pfad)});
}

}  // namespace ostrel
