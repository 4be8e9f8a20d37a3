/*
 * Translates between the viewports of a page and measuring areas, whose rectangles count from the
 * lower left corner of the visible box. Both directions rest on bereichAus: writing first reads
 * the viewports that are there, keeps those it cannot read or that already say what is wanted, and
 * builds only the remaining areas anew. massFuerGroesse adjusts a single measure when its drawing
 * was resized.
 */
#include "data/pdf_roh/dokument/pdf_messbereiche.h"

#include <algorithm>
#include <cmath>

#include "data/modell/anmerkungen/anmerkung.h"
#include "grund/zahl.h"

namespace ostrel {
namespace {

constexpr size_t HOECHSTENS = 10'000;  // viewports of one page

std::optional<PdfRechteck> rechteckAus(const PdfObjekte& roh, const PdfWert& wert) {
  const PdfWert liste = roh.array(wert);
  if (liste.size() != 4) return {};
  const auto zahl = [&](int i) { return roh.zahl(liste[i]).value_or(0); };
  return PdfRechteck::ausPunkten({zahl(0), zahl(1)}, {zahl(2), zahl(3)});
}

std::optional<PdfRechteck> seitenBox(const PdfObjekte& roh, const PdfWert& seite) {
  const auto schnitt = rechteckAus(roh, seite["/CropBox"]);
  return schnitt ? schnitt : rechteckAus(roh, seite["/MediaBox"]);
}

// Only rectilinear measures whose first number format has a unit that we know.
std::optional<double> massstabAus(const PdfObjekte& roh, const PdfWert& mass) {
  const PdfWert art = roh.wert(mass, "/Subtype");
  // A measure without a subtype counts as rectilinear; only another name, such as /GEO, rules it
  // out.
  if (art.istName() && !art.istName("/RL")) return {};
  const PdfWert format = roh.dict(roh.array(roh.wert(mass, "/X"))[0]);
  const PdfWert einheit = roh.wert(format, "/U");
  const auto faktor = roh.zahl(format["/C"]);
  const auto meter = einheit.istZeichenkette() ? meterJeEinheit(einheit.text()) : std::nullopt;
  if (!faktor || !(*faktor > 0) || !meter) return {};
  // /C is units per point, so this is millimetres in reality per millimetre on paper: 0.0352777778
  // m per point are 35.28 mm over 0.3528 mm, a scale of 100.
  const double massstab = *faktor * *meter * 1000 / MM_JE_PUNKT;
  return std::isfinite(massstab) && massstab > 0 ? std::optional(massstab) : std::nullopt;
}

std::optional<Messbereich> bereichAus(const PdfObjekte& roh, const PdfWert& fenster,
                                      const std::optional<PdfRechteck>& box) {
  const PdfWert dict = roh.dict(fenster);
  const auto massstab = massstabAus(roh, roh.dict(dict["/Measure"]));
  if (!massstab) return {};
  Messbereich bereich{.massstab = *massstab, .bereich = rechteckAus(roh, dict["/BBox"])};
  // For messbereicheSchreiben this is the same as not understood, so such a viewport stays in the
  // file.
  if (box && bereich.bereich && !bereich.bereich->schneidet(*box)) return {};  // cropped off
  // A hair less than the page is the page.
  const auto gedeckt = [&](const PdfRechteck& r) {
    // Reads `box` unchecked, so it may only be called once there is one.
    return (std::min(r.rechts, box->rechts) - std::max(r.links, box->links)) *
           (std::min(r.oben, box->oben) - std::max(r.unten, box->unten));
  };
  // On a page of 200 by 200 points, a viewport of 200 by 197 covers 98.5 percent and loses its
  // rectangle, which stands for the whole page.
  const bool ganzeSeite = box && bereich.bereich && gedeckt(*bereich.bereich) >= 0.98 * box->flaeche();
  if (ganzeSeite)
    bereich.bereich.reset();
  else if (bereich.bereich && box)
    bereich.bereich = bereich.bereich->verschoben(-box->links, -box->unten);
  const PdfWert name = roh.wert(dict, "/Name");
  if (name.istZeichenkette()) bereich.name = name.text();
  return bereich;
}

PdfWert zahlWert(double wert, int stellen) {
  const double r = gerundet(wert, stellen);
  // Whole numbers are written without a fraction; below 1e15 the cast is in range and exact.
  return r == std::trunc(r) && std::fabs(r) < 1e15 ? PdfWert(int64_t(r)) : PdfWert(r);
}

PdfWert zahlenFormat(std::string_view einheit, PdfWert faktor) {
  return PdfWert::dict({{"/Type", PdfWert::name("/NumberFormat")},
                        {"/U", PdfWert::text(einheit)},
                        {"/C", std::move(faktor)},
                        {"/D", 100}});
}

// `einheit`: points in one unit of the page.
PdfWert fensterVon(const Messbereich& bereich, const PdfRechteck& box, double einheit) {
  // Takes back the shift that bereichAus made; an area without a rectangle gets the whole box.
  const PdfRechteck r = bereich.bereich ? bereich.bereich->verschoben(box.links, box.unten) : box;
  PdfWert fenster = PdfWert::dict({{"/Type", PdfWert::name("/Viewport")},
                                   {"/BBox", PdfWert::liste({zahlWert(r.links, 3), zahlWert(r.unten, 3),
                                                             zahlWert(r.rechts, 3), zahlWert(r.oben, 3)})}});
  if (!bereich.name.empty()) fenster.setzen("/Name", PdfWert::text(bereich.name));
  // The inverse of massstabAus, with metres as the unit: scale 100 gives 0.0352777778.
  const PdfWert faktor = zahlWert(MM_JE_PUNKT * bereich.massstab / 1000, 10);
  // /X already turns points into metres, so /D and /A go on with the factor 1. Only the text in /R
  // takes account of `einheit`: a scale of 200 with 2 points per unit reads 1:100.
  fenster.setzen("/Measure", PdfWert::dict({{"/Type", PdfWert::name("/Measure")},
                                            {"/Subtype", PdfWert::name("/RL")},
                                            {"/R", PdfWert::text("1:" + zahlText(bereich.massstab / einheit, 3))},
                                            {"/X", PdfWert::liste({zahlenFormat("m", faktor)})},
                                            {"/D", PdfWert::liste({zahlenFormat("m", 1)})},
                                            {"/A", PdfWert::liste({zahlenFormat("sq m", 1)})}}));
  return fenster;
}

bool gleich(const Messbereich& a, const Messbereich& b) {
  // The tolerances take up what rounding lost when the file was written; without them, areas just
  // read could count as changed.
  const bool flaeche = a.bereich && b.bereich ? a.bereich->ungefaehr(*b.bereich, 0.01) : !a.bereich && !b.bereich;
  return flaeche && a.name == b.name && std::fabs(a.massstab - b.massstab) <= 1e-6 * a.massstab;
}

}  // namespace

Messbereiche messbereicheAus(const PdfObjekte& roh) {
  Messbereiche aus;
  const std::vector<PdfSeite> seiten = roh.seiten();
  for (size_t i = 0; i < seiten.size(); ++i) {
    const PdfWert fenster = roh.array(seiten[i].dict["/VP"]);
    const auto box = seitenBox(roh, seiten[i].dict);
    std::vector<Messbereich> bereiche;
    for (size_t k = 0; k < std::min(fenster.size(), HOECHSTENS); ++k)
      if (auto bereich = bereichAus(roh, fenster[k], box)) bereiche.push_back(std::move(*bereich));
    if (!bereiche.empty()) aus[int(i)] = std::move(bereiche);
  }
  return aus;
}

void messbereicheSchreiben(PdfRoh& roh, const Messbereiche& bereiche) {
  if (bereiche.empty()) return;
  const std::vector<PdfSeite> seiten = roh.seiten();
  for (const auto& [index, liste] : bereiche) {
    if (index < 0 || size_t(index) >= seiten.size() || !seiten[index].nummer) continue;
    const PdfSeite& seite = seiten[index];
    const auto box = seitenBox(roh, seite.dict);
    // The lower bound keeps the later division away from zero.
    const double einheit = std::max(1e-3, roh.zahl(seite.dict["/UserUnit"]).value_or(1));
    const PdfRechteck rahmen = box.value_or(PdfRechteck{0, 0, 612, 792});

    // Of all that hold a point the last one counts: what is for the whole page comes first, or it would hide details
    // and the coordinates of maps. What did not change stays as it is.
    std::vector<PdfWert> neu;
    // The areas still without a viewport. Each match is taken out, so a second viewport that says
    // the same finds none and is dropped, like those no longer wanted.
    std::vector<Messbereich> offen = liste;
    const PdfWert alt = roh.array(seite.dict["/VP"]);
    for (const PdfWert& fenster : alt.liste()) {
      const auto gelesen = bereichAus(roh, fenster, box);
      const auto da =
          gelesen ? std::ranges::find_if(offen, [&](const auto& m) { return gleich(*gelesen, m); }) : offen.end();
      if (!gelesen || da != offen.end()) neu.push_back(fenster);
      if (da != offen.end()) offen.erase(da);
    }
    for (const Messbereich& m : offen) neu.insert(m.bereich ? neu.end() : neu.begin(), fensterVon(m, rahmen, einheit));

    if (neu == alt.liste()) continue;
    // Fetched anew, because the dictionary in `seite` also answers with inherited entries, which
    // would otherwise be written into the page itself.
    PdfWert dict = roh.objekt(seite.nummer);
    dict.entfernen("/VP");
    if (!neu.empty()) dict.setzen("/VP", PdfWert::liste(std::move(neu)));
    roh.setzen(seite.nummer, std::move(dict));
  }
}

// On a drawing twice as large a point stands for half the length, so /C is halved and 1:100
// becomes 1:50. `faktor` must not be zero.
PdfWert massFuerGroesse(const PdfObjekte& roh, PdfWert mass, double faktor) {
  for (const char* achse : {"/X", "/Y"}) {
    std::vector<PdfWert> formate = roh.array(mass[achse]).liste();
    PdfWert erstes = formate.empty() ? PdfWert() : roh.dict(formate[0]);
    const auto jeEinheit = roh.zahl(erstes["/C"]);
    if (!jeEinheit) continue;
    // Only the first format counts from points; later ones divide the unit before them and stay
    // right.
    erstes.setzen("/C", zahlWert(*jeEinheit / faktor, 10));
    formate[0] = std::move(erstes);
    mass.setzen(achse, PdfWert::liste(std::move(formate)));
  }
  if (const auto massstab = massstabAus(roh, mass); massstab && faktor != 1)
    mass.setzen("/R", PdfWert::text("1:" + zahlText(*massstab, 3)));
  return mass;
}

}  // namespace ostrel
