#include "data/seiteninhalt/seiten/flach.h"

#include <algorithm>
#include <unordered_set>

#include "data/pdf_roh/anmerkungen/annotationen_liste.h"
#include "data/pdf_roh/datei/pdf_aendern.h"
#include "data/pdf_roh/datei/pdf_nachtrag.h"
#include "data/pdf_roh/formular/feld_bilder.h"
#include "data/pdf_roh/formular/pdf_felder.h"
#include "data/pdfium/arbeit.h"
#include "data/pdfium/felder_lesen.h"
#include "data/seiteninhalt/schriften/schriften_einbetten.h"
#include "engine/arbeiter.h"
#include "engine/dokument.h"
#include "engine/linienbilder.h"
#include "grund/fehler.h"
#include "grund/nebeneinander.h"
#include "l10n/sprache.h"

namespace ostrel {

namespace {

// Hands over those of the pages (all, if none are named) that would harm PDFium when it loads them.
Aufgabe<> seitenPruefen(Bytes pdf, std::optional<std::set<int>> nur, std::function<void(int)> schaedlich) {
  constexpr int gleichzeitig = 8;  // several processes look at them
  const std::shared_ptr<PdfDocument> dokument = co_await PdfDocument::openData(std::move(pdf));
  const std::vector<PdfPagePtr> seiten = dokument->pages();
  co_await nebeneinander(int(seiten.size()), gleichzeitig, [&](int i) -> Aufgabe<> {
    if (nur && !nur->contains(i)) co_return;
    if (!co_await seiten[size_t(i)]->harmlos()) schaedlich(i);
  });
  co_await dokument->dispose();
}

// Where a compressed content is empty, PDFium would take its compressed bytes for operators.
void leereInhalteEntfernen(PdfRoh& roh) {
  for (const PdfSeite& s : roh.seiten()) {
    const PdfWert inhalt = s.dict["/Contents"];
    if (s.nummer == 0 || !roh.aufloesen(inhalt).istStrom()) continue;
    const auto daten = roh.stromDaten(roh.aufloesen(inhalt), 1);
    if (daten && daten->empty()) roh.setzen(s.nummer, "/Contents", {});
  }
}

// A tick or a chosen button of which the file has no picture that can be drawn gets one. Answers whether it was
// missing.
bool hakenMalen(PdfRoh& roh, Feldleser& felder, const PdfWert& verweis) {
  constexpr int druckknopf = 1 << 16, auswahlknopf = 1 << 15;
  PdfWert widget = roh.dict(verweis);
  const PdfWert bild = roh.wert(roh.dict(widget["/AP"]), "/N");
  const int64_t art = roh.geerbt(widget, "/Ff").ganz(0);
  if ((art & druckknopf) || bild.istStrom() || !verweis.istVerweis()) return false;
  const PdfWert as = roh.wert(widget, "/AS"), wert = as.istName() ? as : roh.geerbt(widget, "/V");
  // The value of a group names the state of one of its buttons.
  const auto zustandAn = [](const auto& e) { return e.first != "/Off"; };
  const bool gewaehlt = wert.istName() && !wert.istName("/Off") &&
                        (bild.hat(wert.name()) || std::ranges::none_of(bild.eintraege(), zustandAn));
  if (!as.istName()) {  // PDFium would take any of the pictures into the page
    widget.setzen("/AS", gewaehlt ? wert : PdfWert::name("/Off"));
    roh.setzen(verweis.verweis(), widget);
  }
  if (!gewaehlt || roh.dict(bild[wert.name()]).hat("/BBox")) return false;
  const FormFeldPtr feld = felder.lesen(widget, verweis.verweis(), {});
  if (!feld) return false;
  const FeldBilder bilder{*feld, feld->rechteck.breite(), feld->rechteck.hoehe()};
  PdfWert form = PdfWert::aus(
      "<< /Type /XObject /Subtype /Form /Resources << /Font << /ZaDb << /Type /Font /Subtype /Type1 /BaseFont "
      "/ZapfDingbats >> >> >> >>");
  form.setzen("/BBox", PdfWert::liste({0, 0, bilder.breite, bilder.hoehe}));
  const std::string inhalt = art & auswahlknopf ? bilder.knopf(true) : bilder.kaestchen(true);
  const int an = roh.neu(PdfWert::strom(std::move(form), Bytes(inhalt)));
  widget.setzen("/AP", PdfWert::dict({{"/N", PdfWert::dict({{wert.name(), PdfWert::verweis(an)}})}}));
  widget.setzen("/AS", wert);
  roh.setzen(verweis.verweis(), std::move(widget));
  return true;
}

// PDFium draws missing pictures only for forms that ask for it.
void feldbilderVerlangen(PdfRoh& roh, const PdfWert& wert) {
  PdfWert form = roh.katalog()["/AcroForm"];
  if (roh.dict(form).istNull()) return;
  dortAendern(roh, form, [&](PdfWert& f) { f.setzen("/NeedAppearances", wert); });
  roh.katalogSetzen("/AcroForm", std::move(form));
}

// Programs that fill in a form without drawing it say so: what its fields show is what they held before. PDFium draws
// fields that have no picture, but knows no formats: such fields keep theirs, and those on the pages `belassen`.
// Answers the pages that have any to draw.
std::set<int> feldbilderFehlen(PdfRoh& roh, const std::set<int>& belassen = {}) {
  const PdfWert formular = roh.dict(roh.katalog()["/AcroForm"]);
  if (formular.istNull()) return {};
  const bool veraltet = roh.wert(formular, "/NeedAppearances").wahr();
  std::set<int> aus;
  Feldleser felder(roh);
  const std::vector<int> seiten = roh.seitenNummern();
  for (int i = 0; i < int(seiten.size()); ++i)
    for (const PdfWert& verweis : roh.array(roh.objekt(seiten[size_t(i)])["/Annots"]).liste()) {
      PdfWert feld = roh.dict(verweis);
      const PdfWert art = roh.geerbt(feld, "/FT");
      if (feld["/Subtype"].istName("/Widget") && art.istName("/Btn") && hakenMalen(roh, felder, verweis)) aus.insert(i);
      if (belassen.contains(i) || !feld["/Subtype"].istName("/Widget") || !(art.istName("/Tx") || art.istName("/Ch")))
        continue;
      if (feld.hat("/AP")) {
        const bool schrift = formular.hat("/DA") || !roh.geerbt(feld, "/DA").istNull();
        if (!veraltet || !schrift || !verweis.istVerweis() || roh.dict(roh.geerbt(feld, "/AA")).hat("/F")) continue;
        feld.entfernen("/AP");
        roh.setzen(verweis.verweis(), std::move(feld));
      }
      aus.insert(i);
    }
  if (!veraltet && !aus.empty()) feldbilderVerlangen(roh, PdfWert(true));
  return aus;
}

// The page lies beside the picture: its content, which can take minutes, is not drawn.
void feldbilderMalen(FPDF_PAGE seite) {
  constexpr int daneben = 100;
  const BildGriff bild(FPDFBitmap_Create(1, 1, 0));
  if (bild) FPDF_RenderPageBitmap(bild.get(), seite, daneben, daneben, 1, 1, 0, FPDF_ANNOT);
}

// PDFium would begin a list of their own for pages that inherit their fonts and pictures.
void ressourcenNennen(PdfRoh& roh) {
  for (const PdfSeite& s : roh.seiten())
    if (s.nummer != 0 && !roh.objekt(s.nummer).hat("/Resources"))
      roh.setzen(s.nummer, "/Resources", roh.dict(s.dict["/Resources"]));
}

// Pictures of fields may rely on the fonts of the form, which does not outlast them.
void formularschriftenNennen(PdfRoh& roh) {
  const PdfWert formular = roh.dict(roh.katalog()["/AcroForm"]);
  if (formular.istNull()) return;
  PdfWert schriften = roh.dict(roh.dict(formular["/DR"])["/Font"]);
  if (!schriften.hat("/ZaDb"))
    schriften.setzen("/ZaDb", PdfWert::aus("<< /Type /Font /Subtype /Type1 /BaseFont /ZapfDingbats >>"));
  const auto nennen = [&](const PdfWert& bild) {
    const std::optional<Bytes> inhalt = bild.istVerweis() ? roh.stromDaten(bild) : std::nullopt;
    if (!inhalt) return;
    PdfWert ressourcen = roh.dict(roh.dict(bild)["/Resources"]), da = roh.dict(ressourcen["/Font"]);
    const size_t vorher = da.size();
    for (const auto& [name, schrift] : schriften.eintraege())
      if (!da.hat(name) && inhalt->text().find(pdfNameText(name) + " ") != std::string_view::npos)
        da.setzen(name, schrift);
    if (da.size() == vorher) return;
    ressourcen.setzen("/Font", std::move(da));
    roh.setzen(bild.verweis(), "/Resources", std::move(ressourcen));
  };
  for (const int seite : roh.seitenNummern())
    for (const PdfWert& a : roh.array(roh.objekt(seite)["/Annots"]).liste()) {
      if (!roh.wert(a, "/Subtype").istName("/Widget")) continue;
      const PdfWert bild = roh.dict(roh.dict(a)["/AP"])["/N"];
      const PdfWert zustaende = roh.aufloesen(bild);
      if (zustaende.istStrom()) nennen(bild);
      if (!zustaende.istDict()) continue;
      for (const auto& [zustand, einzelnes] : zustaende.eintraege()) nennen(einzelnes);
    }
}

Bytes vorbereitet(const Bytes& pdf) {
  PdfRoh roh(pdf);
  signaturenAbloesen(roh);
  formularschriftenNennen(roh);
  ressourcenNennen(roh);
  leereInhalteEntfernen(roh);
  feldbilderFehlen(roh);
  return roh.geaendert() ? roh.nachtragen() : pdf;
}

// PDFium makes the appearances that are missing when it draws, and takes only what has one into the page.
void abflachen(FPDF_DOCUMENT dokument, int index) {
  {
    const SeitenGriff seite = seiteLaden(dokument, index);
    linienbilderErgaenzen(seite.get());
    feldbilderMalen(seite.get());
    if (FPDFPage_Flatten(seite.get(), FLAT_PRINT) == FLATTEN_FAIL)
      throw ZustandFehler(tr("Seite {0} ließ sich nicht abflachen", {std::to_string(index + 1)}));
  }
  const SeitenGriff seite = seiteLaden(dokument, index);
  for (int i = 0; i < FPDFPage_GetAnnotCount(seite.get()); ++i) {
    const AnmerkungsGriff a(FPDFPage_GetAnnot(seite.get(), i));
    if (a && FPDFAnnot_GetSubtype(a.get()) != FPDF_ANNOT_POPUP) FPDFAnnot_SetFlags(a.get(), FPDF_ANNOT_FLAG_PRINT);
  }
}

void schriftPruefen(FPDF_PAGEOBJECT objekt, std::set<std::string>& nichtEingebettet, int tiefe = 0) {
  constexpr int TIEFE = 40;
  const int typ = FPDFPageObj_GetType(objekt);
  if (typ == FPDF_PAGEOBJ_FORM && tiefe < TIEFE)
    for (int i = 0, n = FPDFFormObj_CountObjects(objekt); i < n; ++i)
      schriftPruefen(FPDFFormObj_GetObject(objekt, static_cast<unsigned long>(i)), nichtEingebettet, tiefe + 1);
  if (typ != FPDF_PAGEOBJ_TEXT || FPDFTextObj_GetTextRenderMode(objekt) == FPDF_TEXTRENDERMODE_INVISIBLE) return;
  const FPDF_FONT schrift = FPDFTextObj_GetFont(objekt);
  if (!schrift || FPDFFont_GetIsEmbedded(schrift) != 0) return;
  const std::string name = schmalLesen([&](char* puffer, unsigned long bytes) {
    return static_cast<unsigned long>(FPDFFont_GetBaseFontName(schrift, puffer, bytes));
  });
  nichtEingebettet.insert(name.empty() ? "(ohne Namen)" : name);
}

std::set<std::string> nichtEingebettete(FPDF_DOCUMENT dokument) {
  std::set<std::string> aus;
  for (int i = 0, anzahl = FPDF_GetPageCount(dokument); i < anzahl; ++i) {
    const SeitenGriff seite(FPDF_LoadPage(dokument, i));
    for (int j = 0, n = seite ? FPDFPage_CountObjects(seite.get()) : 0; j < n; ++j)
      schriftPruefen(FPDFPage_GetObject(seite.get(), j), aus);
  }
  return aus;
}

// Fields that are drawn into their pages would go on as a form that nobody sees. Answers whether there were any.
bool verwaisteFelderTilgen(PdfRoh& roh) {
  std::unordered_set<int> da, weg;
  for (const int seite : roh.seitenNummern())
    for (const PdfWert& a : roh.array(roh.objekt(seite)["/Annots"]).liste()) da.insert(a.verweis());
  for (const int n : roh.mitSchluessel("/Subtype"))
    if (!da.contains(n) && roh.objekt(n)["/Subtype"].istName("/Widget")) weg.insert(n);
  if (weg.empty()) return false;
  felderOhneWidgets(roh, weg);
  for (const int n : weg) roh.loeschen(n);
  if (roh.array(roh.dict(roh.katalog()["/AcroForm"])["/Fields"]).size() == 0) roh.katalogSetzen("/AcroForm", {});
  return true;
}

// PDFium cuts the sheet down to its visible part, on which printers rely for bleed and marks.
void seitenmasseZurueck(PdfRoh& roh, const PdfDatei& alt) {
  const std::vector<PdfSeite> vorher = alt.seiten();
  const std::vector<int> seiten = roh.seitenNummern();
  for (size_t i = 0; i < seiten.size() && i < vorher.size(); ++i)
    for (const char* box : {"/MediaBox", "/CropBox", "/BleedBox", "/TrimBox", "/ArtBox"})
      roh.setzen(seiten[i], box, alt.array(vorher[i].dict[box]));
}

// Flattening takes links off the pages as well: they have nothing to draw.
Bytes mitLinks(Bytes flach, const Bytes& vorher, const std::optional<std::set<int>>& seiten) {
  PdfRoh roh(std::move(flach));
  const PdfDatei alt(vorher);
  annotationenUebernehmen(roh, alt, roh.seitenNummern(), [&](int seite, const PdfWert& a) {
    return (!seiten || seiten->contains(seite)) && alt.wert(a, "/Subtype").istName("/Link");
  });
  seitenmasseZurueck(roh, alt);
  const bool getilgt = verwaisteFelderTilgen(roh);
  feldbilderVerlangen(roh, alt.wert(alt.dict(alt.katalog()["/AcroForm"]), "/NeedAppearances"));
  roh.nurNeues = true;
  constexpr int druckbar = 4;  // as every annotation that stays
  for (const int n : roh.mitSchluessel("/Subtype"))
    if (const PdfWert a = roh.objekt(n); a["/Subtype"].istName("/Link"))
      roh.setzen(n, "/F", a["/F"].ganz(0) | druckbar);
  return getilgt ? roh.schreiben() : roh.nachtragen();
}

}  // namespace

Aufgabe<Bytes> mitFeldbildern(Bytes pdf, std::function<void(int)> schaedlich) {
  struct Vorlage {
    PdfWert verlangt{};  // what the form says of its pictures
    std::set<int> seiten{};
    Bytes daten{};
  };
  const auto vorlage = [pdf](std::set<int> belassen) {
    PdfRoh roh(pdf);
    Vorlage aus{.verlangt = roh.wert(roh.dict(roh.katalog()["/AcroForm"]), "/NeedAppearances")};
    aus.seiten = feldbilderFehlen(roh, belassen);
    if (!aus.seiten.empty()) aus.daten = roh.nachtragen();
    return aus;
  };
  Vorlage v = co_await imHintergrund([vorlage] { return vorlage({}); });
  if (v.seiten.empty()) co_return pdf;
  std::set<int> belassen;
  co_await seitenPruefen(pdf, v.seiten, [&](int i) { belassen.insert(i); });
  for (const int i : belassen) schaedlich(i);
  if (!belassen.empty()) v = co_await imHintergrund([vorlage, belassen] { return vorlage(belassen); });
  if (v.seiten.empty()) co_return pdf;
  co_return co_await BackgroundWorker::compute([v, belassen] {  // PDFium reads from v.daten until the end
    const DokumentGriff dokument = dokumentOeffnen(v.daten);
    for (const int i : v.seiten)
      if (!belassen.contains(i)) feldbilderMalen(seiteLaden(dokument.get(), i).get());
    PdfRoh fertig(dokumentBytes(dokument.get()));
    feldbilderVerlangen(fertig, v.verlangt);
    return fertig.nachtragen();
  });
}

Aufgabe<FlachErgebnis> schriftenMitgeben(Bytes pdf) {
  co_return co_await BackgroundWorker::compute([pdf] {
    PdfRoh roh(pdf);
    schriftenEinbetten(roh);
    FlachErgebnis aus{.daten = roh.nachtragen()};
    aus.nichtEingebettet = nichtEingebettete(dokumentOeffnen(aus.daten).get());
    return aus;
  });
}

Aufgabe<FlachErgebnis> flachUndPruefen(Bytes pdf, std::optional<std::set<int>> seiten) {
  co_await seitenPruefen(pdf, std::nullopt, [](int i) {
    throw FormatFehler(tr("Seite {0} ist beschädigt und lässt sich nicht bearbeiten.", {std::to_string(i + 1)}));
  });
  co_return co_await BackgroundWorker::compute([pdf, seiten] {
    const Bytes gelesen = vorbereitet(pdf);  // PDFium reads from it as long as the document is open
    const DokumentGriff dokument = dokumentOeffnen(gelesen);
    const int anzahl = FPDF_GetPageCount(dokument.get());
    for (int i = 0; i < anzahl; ++i)
      if (!seiten || seiten->contains(i)) abflachen(dokument.get(), i);
    FlachErgebnis aus{.nichtEingebettet = nichtEingebettete(dokument.get())};
    aus.daten = mitLinks(dokumentBytes(dokument.get()), pdf, seiten);
    return aus;
  });
}

}  // namespace ostrel
