#include "data/pdfium/feldbilder_erneuern.h"

#include <map>

#include "data/pdf_roh/datei/pdf_aendern.h"
#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdf_roh/formular/feld_bilder.h"
#include "data/pdf_roh/formular/feldbits.h"
#include "data/pdf_roh/formular/pdf_felder.h"
#include "data/pdfium/felder_lesen.h"
#include "data/pdfium/formular_schreiben.h"

namespace ostrel {
namespace {

template <class F>
void jedesWidget(const PdfObjekte& roh, F&& tun) {
  for (const PdfSeite& seite : roh.seiten())
    for (const PdfWert& verweis : roh.array(seite.dict["/Annots"]).liste())
      if (const PdfWert a = roh.dict(verweis); roh.wert(a, "/Subtype").istName("/Widget")) tun(a, verweis.verweis());
}

bool hatBild(const PdfObjekte& roh, const PdfWert& widget) { return roh.dict(widget["/AP"]).hat("/N"); }

bool verlangtBilder(const PdfObjekte& roh) {
  return roh.wert(roh.dict(roh.katalog()["/AcroForm"]), "/NeedAppearances").wahr();
}

// PDFium fills fields in by their names. Those that share one and are not one field, as in files that were put
// together, get names of their own meanwhile, and so do those without any.
class Feldnamen {
 public:
  explicit Feldnamen(PdfRoh& roh) : _roh(roh) {}

  std::string eigener(int widget) {
    int feld = widget;
    for (int i = 0; i < 100 && feld != 0 && !_roh.objekt(feld).hat("/T"); ++i)
      feld = _roh.objekt(feld)["/Parent"].verweis();
    if (feld == 0) feld = widget;
    _vorher.try_emplace(feld, _roh.objekt(feld)["/T"]);
    _roh.setzen(feld, "/T", PdfWert::text("Ostrel" + std::to_string(feld)));
    return _roh.feldname(_roh.objekt(widget));
  }
  void zurueck() {
    for (const auto& [feld, name] : _vorher) _roh.setzen(feld, "/T", name);
  }

 private:
  PdfRoh& _roh;
  std::map<int, PdfWert> _vorher;
};

// With the values that the pictures of other fields lack, or may lack when `alle` are to be drawn anew. Formatted ones
// keep theirs: PDFium knows no formats.
FeldWerte mitUebrigen(PdfRoh& roh, FeldWerte werte, bool alle, Feldnamen& namen) {
  const FeldWerte neue = werte;
  Feldleser felder(roh);
  std::map<std::string, std::string> da;  // the values of all fields
  jedesWidget(roh, [&](const PdfWert& a, int nummer) {
    const PdfWert art = roh.geerbt(a, "/FT");
    if (nummer == 0 || (!art.istName("/Tx") && !art.istName("/Ch"))) return;
    std::string name = roh.feldname(a);
    if (neue.finden(name)) return;
    if (name.empty()) name = namen.eigener(nummer);
    FormFeldPtr feld = felder.lesen(roh.objekt(nummer), nummer, {});
    if (!feld) return;
    if (const auto [ort, neu] = da.try_emplace(name, feld->wert); !neu && ort->second != feld->wert)
      name = namen.eigener(nummer);
    const bool eigenes = feld->wert.empty() || roh.geerbt(a, "/V").istListe() ||
                         roh.dict(roh.geerbt(a, "/AA")).hat("/F") || !roh.geerbt(a, "/RV").istNull();
    if (!hatBild(roh, a) || (alle && !eigenes)) werte.setzen(name, feld->wert);
  });
  return werte;
}

// A tick or a chosen button of which the file has no picture that can be drawn gets one.
void hakenMalen(PdfRoh& roh, Feldleser& felder, const PdfWert& verweis) {
  PdfWert widget = roh.dict(verweis);
  const PdfWert bild = roh.wert(roh.dict(widget["/AP"]), "/N");
  const int64_t art = roh.geerbt(widget, "/Ff").ganz(0);
  if ((art & feldbits::druckknopf) || bild.istStrom() || !verweis.istVerweis()) return;
  const PdfWert as = roh.wert(widget, "/AS"), wert = as.istName() ? as : roh.geerbt(widget, "/V");
  // The value of a group names the state of one of its buttons.
  const auto zustandAn = [](const auto& e) { return e.first != "/Off"; };
  const bool gewaehlt = wert.istName() && !wert.istName("/Off") &&
                        (bild.hat(wert.name()) || std::ranges::none_of(bild.eintraege(), zustandAn));
  if (!as.istName()) {  // PDFium would take any of the pictures into the page
    widget.setzen("/AS", gewaehlt ? wert : PdfWert::name("/Off"));
    roh.setzen(verweis.verweis(), widget);
  }
  if (!gewaehlt || roh.dict(bild[wert.name()]).hat("/BBox")) return;
  const FormFeldPtr feld = felder.lesen(widget, verweis.verweis(), {});
  if (!feld) return;
  const FeldBilder bilder{*feld, feld->rechteck.breite(), feld->rechteck.hoehe()};
  PdfWert form = PdfWert::aus(
      "<< /Type /XObject /Subtype /Form /Resources << /Font << /ZaDb << /Type /Font /Subtype /Type1 /BaseFont "
      "/ZapfDingbats >> >> >> >>");
  form.setzen("/BBox", PdfWert::liste({0, 0, bilder.breite, bilder.hoehe}));
  const std::string inhalt = art & feldbits::radio ? bilder.knopf(true) : bilder.kaestchen(true);
  const int an = roh.neu(PdfWert::strom(std::move(form), Bytes(inhalt)));
  widget.setzen("/AP", PdfWert::dict({{"/N", PdfWert::dict({{wert.name(), PdfWert::verweis(an)}})}}));
  widget.setzen("/AS", wert);
  roh.setzen(verweis.verweis(), std::move(widget));
}

void hakenMalen(PdfRoh& roh) {
  Feldleser felder(roh);
  jedesWidget(roh, [&](const PdfWert& a, int nummer) {
    if (roh.geerbt(a, "/FT").istName("/Btn")) hakenMalen(roh, felder, PdfWert::verweis(nummer));
  });
}

// Signatures and push buttons need no picture.
void geltenLassen(PdfRoh& roh) {
  bool alle = true;
  jedesWidget(roh, [&](const PdfWert& a, int) {
    const PdfWert art = roh.geerbt(a, "/FT");
    const bool ohne =
        art.istName("/Sig") || (art.istName("/Btn") && (roh.geerbt(a, "/Ff").ganz(0) & feldbits::druckknopf));
    alle = alle && (ohne || hatBild(roh, a));
  });
  if (!alle) return;
  PdfWert formular = roh.katalog()["/AcroForm"];
  dortAendern(roh, formular, [](PdfWert& f) { f.entfernen("/NeedAppearances"); });
  roh.katalogSetzen("/AcroForm", std::move(formular));
}

Aufgabe<> ausfuellen(std::shared_ptr<PdfRoh> roh, FeldWerte werte) {
  Feldnamen namen(*roh);
  werte = co_await imHintergrund([&] { return mitUebrigen(*roh, werte, verlangtBilder(*roh), namen); });
  co_await formularAusfuellen(roh, std::move(werte));
  co_await imHintergrund([&] {
    namen.zurueck();
    hakenMalen(*roh);
    geltenLassen(*roh);
    return true;
  });
}

}  // namespace

Aufgabe<> formularMitBildernAusfuellen(std::shared_ptr<PdfRoh> roh, FeldWerte werte) {
  // Signed forms stay as they are.
  if (!verlangtBilder(*roh) || !signaturNamen(*roh).empty())
    co_return co_await formularAusfuellen(roh, std::move(werte));
  co_await ausfuellen(roh, std::move(werte));
}

Aufgabe<> feldbilderErgaenzen(std::shared_ptr<PdfRoh> roh) {
  if (!roh->dict(roh->katalog()["/AcroForm"]).istNull()) co_await ausfuellen(roh, {});
}

}  // namespace ostrel
