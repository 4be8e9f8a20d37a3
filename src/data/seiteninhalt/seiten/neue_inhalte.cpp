// Content that pages get in addition: texts, tables, headers, watermarks, backgrounds, and the invisible text of scans.
#include <algorithm>

#include "data/pdf_roh/seiten/gemalte_tags.h"
#include "data/pdfium/arbeit.h"
#include "data/pdfium/rohe_seite.h"
#include "data/seiteninhalt/lauf/inhalt_durchgaenge.h"
#include "data/seiteninhalt/schriften/schriftwahl.h"
#include "data/seiteninhalt/seiten/fruehere_zusaetze.h"
#include "data/seiteninhalt/text/textzeilen.h"
#include "grund/text.h"

namespace ostrel {

namespace {

ObjektGriff flaeche(const PdfRechteck& r, uint32_t argb) {
  ObjektGriff o(FPDFPageObj_CreateNewRect(float(r.links), float(r.unten), float(r.breite()), float(r.hoehe())));
  const Kanaele k = kanaele(argb);
  FPDFPageObj_SetFillColor(o.get(), k.rot, k.gruen, k.blau, k.alpha);
  FPDFPath_SetDrawMode(o.get(), FPDF_FILLMODE_WINDING, 0);
  return o;
}

// `marke`: what it is for those who have the page read to them.
void einsetzen(InhaltLauf& lauf, int seite, int stelle, Objekte objekte, std::string marke) {
  if (objekte.empty()) return;
  const auto zeichnen = [&](FPDF_PAGE blatt) {
    // The page takes over each object, so the handles are empty afterwards and this can draw just
    // once.
    for (ObjektGriff& o : objekte) FPDFPage_InsertObject(blatt, o.release());
  };
  lauf.auflegen(seite, stelle, zeichnen, "", {std::move(marke)});
}

// The pages that there are, each with what it gets.
template <class T, class F>
void jedeSeite(InhaltLauf& lauf, const std::map<int, std::vector<T>>& neues, F&& f) {
  for (const auto& [index, liste] : neues)
    if (!liste.empty() && index >= 0 && index < lauf.seitenzahl()) f(index, liste);
}

// Gathers the characters of all pages first, so that the fonts are chosen once, for everything
// that will be set with them.
template <class T, class F>
std::u32string alleZeichen(const std::map<int, std::vector<T>>& neues, F&& text) {
  std::u32string aus;
  for (const auto& [index, liste] : neues)
    for (const T& t : liste) aus += zuUtf32(text(t));
  return aus;
}

// ---------------------------------------------------------------- texts and tables

void seitenText(const SeitenText& t, PdfPunkt ursprung, Schriftwahl& schriften, Objekte& objekte) {
  // The order in `objekte` is the order of painting: areas lie beneath the lines, and both beneath
  // the text.
  for (const auto& [rechteck, farbe] : t.rechtecke)
    objekte.push_back(flaeche(rechteck.verschoben(ursprung.x, ursprung.y), farbe));
  if (!t.linien.empty()) {
    const PdfPunkt anfang = t.linien[0].first + ursprung;
    ObjektGriff pfad(FPDFPageObj_CreateNewPath(float(anfang.x), float(anfang.y)));
    for (const auto& [von, bis] : t.linien) {
      // Each line starts with a move of its own, so lines that do not touch stay unconnected
      // within the one path.
      FPDFPath_MoveTo(pfad.get(), float(von.x + ursprung.x), float(von.y + ursprung.y));
      FPDFPath_LineTo(pfad.get(), float(bis.x + ursprung.x), float(bis.y + ursprung.y));
    }
    const Kanaele k = kanaele(t.linienfarbe);
    FPDFPageObj_SetStrokeColor(pfad.get(), k.rot, k.gruen, k.blau, k.alpha);
    FPDFPageObj_SetStrokeWidth(pfad.get(), float(t.linienbreite));
    FPDFPath_SetDrawMode(pfad.get(), FPDF_FILLMODE_NONE, 1);
    objekte.push_back(std::move(pfad));
  }
  // Areas and lines alone are a valid result; seitenTexteSetzen then marks them differently.
  if (getrimmt(t.text).empty()) return;
  const Setzschrift schrift = schriften.standard(SchriftStil(t.schrift));
  const SichtAchsen sicht = sichtAchsen(t.drehung);
  // Distance of the baseline from the upper edge: at 10 points the baselines lie 8, 20 and 32
  // below the position.
  double runter = 0.8 * t.groesse;
  for (const std::string& text : geteilt(t.text, "\n")) {
    Schrift::Zeile zeile = schrift.zeile(text, t.groesse);
    const PdfPunkt p = sichtPunkt(t.position + ursprung, t.drehung, 0, runter);
    // The second axis is negated because `runter` counts downwards, while letters rise from their
    // baseline.
    transformieren(zeile.objekte,
                   {float(sicht.x.x), float(sicht.x.y), float(-sicht.y.x), float(-sicht.y.y), float(p.x), float(p.y)});
    fuellen(zeile.objekte, t.farbe);
    std::ranges::move(zeile.objekte, std::back_inserter(objekte));
    runter += 1.2 * t.groesse;
  }
}

// ---------------------------------------------------------------- headers, watermarks, backgrounds

ObjektGriff hintergrund(FPDF_DOCUMENT dokument, const SeitenZusatz& z, const SichtbareSeite& seite) {
  ObjektGriff o;
  if (z.bild) {
    o.reset(FPDFPageObj_NewImageObj(dokument));
    // The caller skips a background that is null, and the handle frees the unused image object.
    if (!jpegLaden(o.get(), *z.bild)) return nullptr;
    const std::array<double, 6> m = hintergrundMatrix(z.bildBreite, z.bildHoehe, seite.drehung, seite.box);
    FPDFImageObj_SetMatrix(o.get(), m[0], m[1], m[2], m[3], m[4], m[5]);
  } else {
    o = flaeche(seite.box, z.farbe);
  }
  // Multiplying keeps dark content below visible, and on white the background shows in its own
  // colour; so it may lie above the white areas that ueberWeissem passes over.
  FPDFPageObj_SetBlendMode(o.get(), "Multiply");
  return o;
}

// Pages of presentations and web pages begin with a white area, below which no background would be seen.
int ueberWeissem(InhaltLauf& lauf, int index, const PdfRechteck& seite) {
  constexpr double ANTEIL = 0.9;
  const std::shared_ptr<const Inhaltsstrom> strom = lauf.inhalt(index).strom;
  const auto weiss = [&](int farbe) {
    // No colour was recorded for the object: it does not count as white.
    if (farbe < 0) return false;
    const PdfBefehl& b = strom->farben[size_t(farbe)].befehl;
    const std::string& raum = strom->farben[size_t(farbe)].raum;
    // White is no ink in CMYK, so "0 0 0 0 k" is white, as is "1 1 1 rg". An operand that is no
    // number reads as -1 and matches neither.
    const double hell = b.name == "k" || raum == "/DeviceCMYK" ? 0 : 1;
    return !b.werte.empty() && std::ranges::all_of(b.werte, [&](const PdfWert& w) { return w.zahl(-1) == hell; });
  };
  int i = 0;
  for (; i < int(strom->objekte.size()); ++i) {
    const Malobjekt& o = strom->objekte[size_t(i)];
    if (o.art != Malart::pfad || !o.fuellung || !weiss(o.farbeFuellung)) break;
    // Both sides have to reach nine tenths: on a page of 612 by 792 at least 550.8 by 712.8.
    if (std::min(o.grenzen.breite() / seite.breite(), o.grenzen.hoehe() / seite.hoehe()) < ANTEIL) break;
  }
  // The number of white areas passed over: two of them followed by a text give 2. The first object
  // of another kind ends the count, so later white areas do not matter.
  return i == 0 ? InhaltLauf::ZUUNTERST : i;
}

Objekte zusatztext(Schrift& schrift, SeitenZusatz z, const std::string& text, const SichtbareSeite& seite,
                   std::vector<Zusatzzeile>& zeilen) {
  const TextFormat format{.fett = z.lage == ZusatzLage::mitte};
  Schrift::Zeile zeile = schrift.zeile(text, format, z.groesse);
  // The width is known once the line is set, so a text that is too large is set a second time. `z`
  // is a copy, and its reduced size also goes into the Zusatzzeile, from which the distance
  // between lines follows.
  const double passend = passendeGroesse(z, seite.drehung, seite.box.breite(), seite.box.hoehe(), zeile.breite);
  if (passend < z.groesse) zeile = schrift.zeile(text, format, z.groesse = passend);
  fuellen(zeile.objekte, z.farbe);
  // One entry for each call, in step with the objects returned; zusaetzeSetzen pairs the two by
  // index. The objects still lie at the origin, as their line is not chosen yet.
  zeilen.push_back(zusatzzeile(z, text, seite, zeile.breite));
  return std::move(zeile.objekte);
}

// ---------------------------------------------------------------- invisible text

// Fits the line into its box, so that selecting it marks what the picture shows there.
void unsichtbar(const OcrZeile& z, PdfPunkt ursprung, const Setzschrift& schrift, Objekte& objekte) {
  constexpr double UNTERLAENGE = 0.21;  // of the font size, which fills the box
  // Set at size 1, so the matrix alone gives the size. A box 200 wide and 20 high with a line
  // width of 10 stretches by 20 both ways and puts the baseline 4.2 above the lower edge.
  Schrift::Zeile zeile = schrift.zeile(z.text, 1);
  // Written as negations so that a width that is not a number is turned away too; an empty line
  // would lead to a division by zero.
  if (!(zeile.breite > 0) || !(z.rechteck.breite() > 0) || !(z.rechteck.hoehe() > 0)) return;
  const double hoehe = z.rechteck.hoehe();
  transformieren(zeile.objekte,
                 {float(z.rechteck.breite() / zeile.breite), 0, 0, float(hoehe), float(z.rechteck.links + ursprung.x),
                  float(z.rechteck.unten + ursprung.y + UNTERLAENGE * hoehe)});
  // What cannot be made invisible is left out and freed with the line, since it would show on top
  // of the scan.
  for (ObjektGriff& o : zeile.objekte)
    if (FPDFPageObj_GetType(o.get()) == FPDF_PAGEOBJ_TEXT &&
        FPDFTextObj_SetTextRenderMode(o.get(), FPDF_TEXTRENDERMODE_INVISIBLE))
      objekte.push_back(std::move(o));
}

}  // namespace

void seitenTexteSetzen(InhaltLauf& lauf, const std::map<int, std::vector<SeitenText>>& texte) {
  Schriftwahl schriften(lauf.blaetter(), alleZeichen(texte, [](const SeitenText& t) { return t.text; }));
  jedeSeite(lauf, texte, [&](int index, const std::vector<SeitenText>& liste) {
    // Positions count from the lower left corner of the visible box, which need not be at 0, 0.
    const PdfRechteck box = sichtbar(lauf, index).box;
    for (const SeitenText& t : liste) {
      Objekte objekte;
      seitenText(t, {box.links, box.unten}, schriften, objekte);
      const bool leer = getrimmt(t.text).empty();
      // Inserted one by one because the mark depends on the text: areas and lines alone are
      // decoration, while anything with words is to be read.
      einsetzen(lauf, index, InhaltLauf::ZUOBERST, std::move(objekte), leer ? BEIWERK : std::string(NEUER_TEXT));
    }
  });
}

void zusaetzeSetzen(InhaltLauf& lauf, const std::map<int, std::vector<std::pair<SeitenZusatz, std::string>>>& zusaetze,
                    const std::map<int, std::vector<PdfRechteck>>& belegt, const std::optional<Bytes>& schriftdatei) {
  using Zusatz = std::pair<SeitenZusatz, std::string>;
  Schrift schrift(lauf.blaetter(), schriftdatei, alleZeichen(zusaetze, [](const Zusatz& z) { return z.second; }));
  BesetzteStellen stellen(lauf, belegt);
  jedeSeite(lauf, zusaetze, [&](int index, const std::vector<Zusatz>& liste) {
    const SichtbareSeite seite = sichtbar(lauf, index);
    Objekte unten, oben;
    std::vector<Zusatzzeile> zeilen, unsichtbare;  // these only replace earlier ones
    std::vector<Objekte> texte;
    for (const auto& [zusatz, text] : liste) {
      if (zusatz.lage != ZusatzLage::hintergrund) {
        if (getrimmt(text).empty()) continue;
        // Even an invisible one is set, because its width is needed to find the earlier text it
        // takes away; the objects returned are dropped.
        if (zusatz.unsichtbar())
          zusatztext(schrift, zusatz, text, seite, unsichtbare);
        else
          texte.push_back(zusatztext(schrift, zusatz, text, seite, zeilen));
      } else if (ObjektGriff o = hintergrund(lauf.blaetter(), zusatz, seite)) {
        unten.insert(unten.begin(), std::move(o));  // each lies beneath the one before
      }
    }
    if (!unten.empty()) einsetzen(lauf, index, ueberWeissem(lauf, index, seite.box), std::move(unten), BEIWERK);
    std::ranges::move(unsichtbare, std::back_inserter(zeilen));  // last: they take no line
    // Has to come before ort() is asked below, as it settles the line of each header. It keeps the
    // order of `zeilen`, so the first entries still belong to `texte`, and the invisible ones
    // behind them have no objects.
    einreihen(lauf, index, zeilen, stellen);
    for (size_t i = 0; i < texte.size(); ++i) {
      const PdfMatrix m = zeilen[i].ort();
      transformieren(texte[i], {float(m.a), float(m.b), float(m.c), float(m.d), float(m.e), float(m.f)});
      std::ranges::move(texte[i], std::back_inserter(oben));
    }
    // All headers of the page go in together under one mark; a later run tells them apart by their
    // positions, in schliesstAn.
    einsetzen(lauf, index, InhaltLauf::ZUOBERST, std::move(oben), BEIWERK);
  });
}

void textebeneSetzen(InhaltLauf& lauf, const std::map<int, std::vector<OcrZeile>>& zeilen) {
  Schriftwahl schriften(lauf.blaetter(), alleZeichen(zeilen, [](const OcrZeile& z) { return z.text; }));
  jedeSeite(lauf, zeilen, [&](int index, const std::vector<OcrZeile>& liste) {
    const PdfRechteck box = sichtbar(lauf, index).box;
    Objekte objekte;
    for (const OcrZeile& z : liste)
      unsichtbar(z, {box.links, box.unten}, schriften.standard(SchriftStil("Helvetica")), objekte);
    // Not marked as BEIWERK: the recognised text is the content of the page, and a later run takes
    // it for the page's own words.
    einsetzen(lauf, index, InhaltLauf::ZUOBERST, std::move(objekte), std::string(NEUER_TEXT));
  });
}

}  // namespace ostrel
