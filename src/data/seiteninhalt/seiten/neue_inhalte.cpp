// Content that pages get in addition: texts, tables, headers, watermarks, backgrounds, and the invisible text of scans.
#include <algorithm>
#include <numbers>

#include "data/pdf_roh/seiten/gemalte_tags.h"
#include "data/pdfium/arbeit.h"
#include "data/pdfium/rohe_seite.h"
#include "data/seiteninhalt/lauf/inhalt_durchgaenge.h"
#include "data/seiteninhalt/schriften/schriftwahl.h"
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
    for (ObjektGriff& o : objekte) FPDFPage_InsertObject(blatt, o.release());
  };
  lauf.auflegen(seite, stelle, zeichnen, "", {std::move(marke)});
}
constexpr const char* BEIWERK = "/Artifact BMC";

// The pages that there are, each with what it gets.
template <class T, class F>
void jedeSeite(InhaltLauf& lauf, const std::map<int, std::vector<T>>& neues, F&& f) {
  for (const auto& [index, liste] : neues)
    if (!liste.empty() && index >= 0 && index < lauf.seitenzahl()) f(index, liste);
}

template <class T, class F>
std::u32string alleZeichen(const std::map<int, std::vector<T>>& neues, F&& text) {
  std::u32string aus;
  for (const auto& [index, liste] : neues)
    for (const T& t : liste) aus += zuUtf32(text(t));
  return aus;
}

// ---------------------------------------------------------------- texts and tables

void seitenText(const SeitenText& t, PdfPunkt ursprung, Schriftwahl& schriften, Objekte& objekte) {
  for (const auto& [rechteck, farbe] : t.rechtecke)
    objekte.push_back(flaeche(rechteck.verschoben(ursprung.x, ursprung.y), farbe));
  if (!t.linien.empty()) {
    const PdfPunkt anfang = t.linien[0].first + ursprung;
    ObjektGriff pfad(FPDFPageObj_CreateNewPath(float(anfang.x), float(anfang.y)));
    for (const auto& [von, bis] : t.linien) {
      FPDFPath_MoveTo(pfad.get(), float(von.x + ursprung.x), float(von.y + ursprung.y));
      FPDFPath_LineTo(pfad.get(), float(bis.x + ursprung.x), float(bis.y + ursprung.y));
    }
    const Kanaele k = kanaele(t.linienfarbe);
    FPDFPageObj_SetStrokeColor(pfad.get(), k.rot, k.gruen, k.blau, k.alpha);
    FPDFPageObj_SetStrokeWidth(pfad.get(), float(t.linienbreite));
    FPDFPath_SetDrawMode(pfad.get(), FPDF_FILLMODE_NONE, 1);
    objekte.push_back(std::move(pfad));
  }
  if (getrimmt(t.text).empty()) return;
  const Setzschrift schrift = schriften.standard(SchriftStil(t.schrift));
  const SichtAchsen sicht = sichtAchsen(t.drehung);
  double runter = 0.8 * t.groesse;
  for (const std::string& text : geteilt(t.text, "\n")) {
    Schrift::Zeile zeile = schrift.zeile(text, t.groesse);
    const PdfPunkt p = sichtPunkt(t.position + ursprung, t.drehung, 0, runter);
    transformieren(zeile.objekte,
                   {float(sicht.x.x), float(sicht.x.y), float(-sicht.y.x), float(-sicht.y.y), float(p.x), float(p.y)});
    fuellen(zeile.objekte, t.farbe);
    std::ranges::move(zeile.objekte, std::back_inserter(objekte));
    runter += 1.2 * t.groesse;
  }
}

// ---------------------------------------------------------------- headers, watermarks, backgrounds

struct SichtbareSeite {
  PdfRechteck box{};
  int drehung = 0;
};

SichtbareSeite sichtbar(InhaltLauf& lauf, int index) {
  const PdfWert& seite = lauf.angaben(index);
  const PdfRechteck box = sichtbareBox(lauf.roh(), seite);
  const int drehung = int(lauf.roh().zahl(seite["/Rotate"]).value_or(0)) / 90 % 4;
  return {box.leer() ? PdfRechteck{0, 0, 612, 792} : box, (drehung + 4) % 4};
}

ObjektGriff hintergrund(FPDF_DOCUMENT dokument, const SeitenZusatz& z, const SichtbareSeite& seite) {
  ObjektGriff o;
  if (z.bild) {
    o.reset(FPDFPageObj_NewImageObj(dokument));
    if (!jpegLaden(o.get(), *z.bild)) return nullptr;
    const std::array<double, 6> m = hintergrundMatrix(z.bildBreite, z.bildHoehe, seite.drehung, seite.box);
    FPDFImageObj_SetMatrix(o.get(), m[0], m[1], m[2], m[3], m[4], m[5]);
  } else {
    o = flaeche(seite.box, z.farbe);
  }
  FPDFPageObj_SetBlendMode(o.get(), "Multiply");
  return o;
}

// Pages of presentations and web pages begin with a white area, below which no background would be seen.
int ueberWeissem(InhaltLauf& lauf, int index, const PdfRechteck& seite) {
  constexpr double ANTEIL = 0.9;
  const std::shared_ptr<const Inhaltsstrom> strom = lauf.inhalt(index).strom;
  const auto weiss = [&](int farbe) {
    if (farbe < 0) return false;
    const PdfBefehl& b = strom->farben[size_t(farbe)].befehl;
    const std::string& raum = strom->farben[size_t(farbe)].raum;
    const double hell = b.name == "k" || raum == "/DeviceCMYK" ? 0 : 1;
    return !b.werte.empty() && std::ranges::all_of(b.werte, [&](const PdfWert& w) { return w.zahl(-1) == hell; });
  };
  int i = 0;
  for (; i < int(strom->objekte.size()); ++i) {
    const Malobjekt& o = strom->objekte[size_t(i)];
    if (o.art != Malart::pfad || !o.fuellung || !weiss(o.farbeFuellung)) break;
    if (std::min(o.grenzen.breite() / seite.breite(), o.grenzen.hoehe() / seite.hoehe()) < ANTEIL) break;
  }
  return i == 0 ? InhaltLauf::ZUUNTERST : i;
}

// The words of a header, whatever numbers it tells.
std::string ohneZahlen(std::string_view text) {
  std::string aus;
  bool weiter = false;  // in a number
  for (const char c : text) {
    const bool ziffer = c >= '0' && c <= '9';
    if (c != ' ' && !(ziffer && weiter)) aus += ziffer ? '0' : c;
    weiter = ziffer;
  }
  return aus;
}

// A header that the page gets, and where it would stand had the page been turned.
struct Zusatzzeile {
  std::string text{};
  ZusatzLage lage = ZusatzLage::untenMitte;
  double groesse = 0, breite = 0;
  std::array<PdfMatrix, 4> orte{};  // first the place where it stands
};

// One that an earlier save has written. Where letters come from several fonts, it consists of as many objects.
struct FruehererZusatz {
  std::string text{};
  Textstuecke stuecke{};
  bool beiwerk = false;  // marked as we mark them

  bool liegtAn(const Zusatzzeile& neu, const PdfMatrix& ort) const {
    constexpr double UNGENAU = 0.5, SCHRIFTHOEHE = 0.7;
    const Textstueck& s = stuecke.front();
    const PdfPunkt weg{s.matrix.e - ort.e, s.matrix.f - ort.f};
    const double gleich = (s.matrix.a * ort.a + s.matrix.b * ort.b) / std::hypot(s.matrix.a, s.matrix.b);
    const bool links = neu.lage == ZusatzLage::obenLinks || neu.lage == ZusatzLage::untenLinks;
    const bool rechts = neu.lage == ZusatzLage::obenRechts || neu.lage == ZusatzLage::untenRechts;
    const double laenger = (kasten(stuecke).breite() - neu.breite) * (links ? 0 : rechts ? 1 : 0.5);
    return gleich > 0.999 &&
           std::fabs(weg.y * ort.a - weg.x * ort.b) < UNGENAU + SCHRIFTHOEHE * std::fabs(s.groesse - neu.groesse) &&
           std::fabs(weg.x * ort.a + weg.y * ort.b + laenger) < UNGENAU + neu.groesse / 4;
  }

  bool weichtFuer(const Zusatzzeile& neu) const {
    if (ohneZahlen(text) == ohneZahlen(neu.text))
      return std::ranges::any_of(neu.orte, [&](const PdfMatrix& ort) { return liegtAn(neu, ort); });
    return beiwerk && neu.lage != ZusatzLage::mitte && liegtAn(neu, neu.orte[0]);
  }
};

std::vector<FruehererZusatz> fruehereZusaetze(const Inhaltsseite& seite) {
  const Objekttexte texte(seite.griff.get(), Objekttexte::Lesart::lesbar);
  std::map<size_t, FruehererZusatz> marken;
  std::vector<FruehererZusatz> aus;
  for (const Textstueck& s : texte.stuecke()) {
    const auto& offen = seite.strom->objekte[size_t(s.index)].offen;
    const auto marke = std::ranges::find(offen, BEIWERK, [&](const auto& m) { return seite.strom->text(m.ort); });
    FruehererZusatz& z = marke == offen.end() ? aus.emplace_back() : marken[marke->ort.von];
    z.text += texte.von(s.objekt);
    z.stuecke.push_back(s);
    z.beiwerk = marke != offen.end();
  }
  for (auto& [ort, z] : marken) aus.push_back(std::move(z));
  return aus;
}

// Nobody could read two headers at one place. As long as they wait for the next save, the new one replaces the old one,
// too; and numbers on pages that were turned or moved since would contradict the new ones.
void fruehereAbloesen(InhaltLauf& lauf, int index, const std::vector<Zusatzzeile>& neue) {
  const PdfRoh& roh = lauf.roh();
  const PdfWert schriften = roh.dict(roh.dict(lauf.angaben(index)["/Resources"])["/Font"]);
  const auto mitgebracht = [](const auto& e) { return e.first.starts_with("/Neu"); };  // as new texts do
  if (neue.empty() || schriften.istNull() || std::ranges::none_of(schriften.eintraege(), mitgebracht)) return;
  const Inhaltsseite seite = lauf.seite(index);
  if (!seite.unpassend.empty() || lauf.zuVielText(*seite.strom)) return;
  for (const FruehererZusatz& alt : fruehereZusaetze(seite))
    if (std::ranges::any_of(neue, [&](const Zusatzzeile& z) { return alt.weichtFuer(z); }))
      for (const Textstueck& s : alt.stuecke) lauf.umbau(index).weg.insert(s.index);
}

void zusatztext(Schrift& schrift, SeitenZusatz z, const std::string& text, const SichtbareSeite& seite,
                Objekte& objekte, std::vector<Zusatzzeile>& zeilen) {
  if (getrimmt(text).empty()) return;
  const TextFormat format{.fett = z.lage == ZusatzLage::mitte};
  Schrift::Zeile zeile = schrift.zeile(text, format, z.groesse);
  const double passend = passendeGroesse(z, seite.drehung, seite.box.breite(), seite.box.hoehe(), zeile.breite);
  if (passend < z.groesse) zeile = schrift.zeile(text, format, z.groesse = passend);
  std::array<PdfMatrix, 4> orte;
  for (int i = 0; i < 4; ++i) {
    const ZusatzPlatz platz = zusatzPlatz(z, seite.drehung + i, seite.box.breite(), seite.box.hoehe(), zeile.breite);
    const double w = platz.winkel * std::numbers::pi / 180, c = std::cos(w), s = std::sin(w);
    orte[size_t(i)] = {c, s, -s, c, platz.x + seite.box.links, platz.y + seite.box.unten};
  }
  const PdfMatrix& m = orte[0];
  transformieren(zeile.objekte, {float(m.a), float(m.b), float(m.c), float(m.d), float(m.e), float(m.f)});
  zeilen.push_back({text, z.lage, z.groesse, zeile.breite, orte});
  fuellen(zeile.objekte, z.farbe);
  std::ranges::move(zeile.objekte, std::back_inserter(objekte));
}

// ---------------------------------------------------------------- invisible text

// Fits the line into its box, so that selecting it marks what the picture shows there.
void unsichtbar(const OcrZeile& z, PdfPunkt ursprung, const Setzschrift& schrift, Objekte& objekte) {
  constexpr double UNTERLAENGE = 0.21;  // of the font size, which fills the box
  Schrift::Zeile zeile = schrift.zeile(z.text, 1);
  if (!(zeile.breite > 0) || !(z.rechteck.breite() > 0) || !(z.rechteck.hoehe() > 0)) return;
  const double hoehe = z.rechteck.hoehe();
  transformieren(zeile.objekte,
                 {float(z.rechteck.breite() / zeile.breite), 0, 0, float(hoehe), float(z.rechteck.links + ursprung.x),
                  float(z.rechteck.unten + ursprung.y + UNTERLAENGE * hoehe)});
  for (ObjektGriff& o : zeile.objekte)
    if (FPDFPageObj_GetType(o.get()) == FPDF_PAGEOBJ_TEXT &&
        FPDFTextObj_SetTextRenderMode(o.get(), FPDF_TEXTRENDERMODE_INVISIBLE))
      objekte.push_back(std::move(o));
}

}  // namespace

void seitenTexteSetzen(InhaltLauf& lauf, const std::map<int, std::vector<SeitenText>>& texte) {
  Schriftwahl schriften(lauf.blaetter(), alleZeichen(texte, [](const SeitenText& t) { return t.text; }));
  jedeSeite(lauf, texte, [&](int index, const std::vector<SeitenText>& liste) {
    const PdfRechteck box = sichtbar(lauf, index).box;
    for (const SeitenText& t : liste) {
      Objekte objekte;
      seitenText(t, {box.links, box.unten}, schriften, objekte);
      const bool leer = getrimmt(t.text).empty();
      einsetzen(lauf, index, InhaltLauf::ZUOBERST, std::move(objekte), leer ? BEIWERK : std::string(NEUER_TEXT));
    }
  });
}

void zusaetzeSetzen(InhaltLauf& lauf, const std::map<int, std::vector<std::pair<SeitenZusatz, std::string>>>& zusaetze,
                    const std::optional<Bytes>& schriftdatei) {
  using Zusatz = std::pair<SeitenZusatz, std::string>;
  Schrift schrift(lauf.blaetter(), schriftdatei, alleZeichen(zusaetze, [](const Zusatz& z) { return z.second; }));
  jedeSeite(lauf, zusaetze, [&](int index, const std::vector<Zusatz>& liste) {
    const SichtbareSeite seite = sichtbar(lauf, index);
    Objekte unten, oben;
    std::vector<Zusatzzeile> zeilen;
    for (const auto& [zusatz, text] : liste) {
      if (zusatz.lage != ZusatzLage::hintergrund)
        zusatztext(schrift, zusatz, text, seite, oben, zeilen);
      else if (ObjektGriff o = hintergrund(lauf.blaetter(), zusatz, seite))
        unten.insert(unten.begin(), std::move(o));  // each lies beneath the one before
    }
    if (!unten.empty()) einsetzen(lauf, index, ueberWeissem(lauf, index, seite.box), std::move(unten), BEIWERK);
    fruehereAbloesen(lauf, index, zeilen);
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
    einsetzen(lauf, index, InhaltLauf::ZUOBERST, std::move(objekte), std::string(NEUER_TEXT));
  });
}

}  // namespace ostrel
