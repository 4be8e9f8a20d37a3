/*
 * Gives form fields the pictures they lack and then takes the form's wish for drawing away.
 * `ausfuellen` keeps a fixed order: values of texts and choices are gathered by name,
 * `formularAusfuellen` writes them, borrowed names go back, check boxes and buttons are painted
 * here directly, and last the wish goes if the pictures are there. The names that `Feldnamen`
 * lends must last from the gathering until the values are written. Of the two entry points, one
 * needs the form's wish and a form without signatures, the other just a form.
 */
#include "data/pdfium/feldbilder_erneuern.h"

#include <algorithm>
#include <map>

#include "data/pdf_roh/datei/pdf_aendern.h"
#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdf_roh/formular/feld_bilder.h"
#include "data/pdf_roh/formular/feldbits.h"
#include "data/pdf_roh/formular/feldschrift.h"
#include "data/pdf_roh/formular/pdf_felder.h"
#include "data/pdfium/felder_lesen.h"
#include "data/pdfium/formular_schreiben.h"
#include "data/pdfium/rohe_seite.h"

namespace ostrel {
namespace {

// Goes by the "/Annots" of the pages, so a widget that no page lists is not seen. Callers that
// write to the object skip the number 0.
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

  // Climbs to the nearest level with a "/T" and renames that, so all places below it change their
  // name together. If no level has one, the widget itself is named. Object 17 becomes "Ostrel17",
  // which no other object can get here.
  std::string eigener(int widget) {
    int feld = widget;
    for (int i = 0; i < 100 && feld != 0 && !_roh.objekt(feld).hat("/T"); ++i)
      feld = _roh.objekt(feld)["/Parent"].verweis();
    if (feld == 0) feld = widget;
    // Keeps the first name only: on a second call for the same field "/T" is already the borrowed
    // one, and `zurueck` would write that back.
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
  // `werte` grows during the walk. Names are checked against this copy, or a second field of the
  // same name would pass for one the caller has filled in.
  const FeldWerte neue = werte;
  Feldleser felder(roh);
  std::map<std::string, std::string> da;  // the values of all fields
  jedesWidget(roh, [&](const PdfWert& a, int nummer) {
    const PdfWert art = roh.geerbt(a, "/FT");
    if (nummer == 0 || (!art.istName("/Tx") && !art.istName("/Ch"))) return;
    std::string name = roh.feldname(a);
    if (neue.finden(name)) return;
    if (name.empty()) name = namen.eigener(nummer);
    // Fetched again, since `a` may be older than the name just given, and the reader returns
    // nothing for a field without a name.
    FormFeldPtr feld = felder.lesen(roh.objekt(nummer), nummer, {});
    if (!feld) return;
    // Two fields "Name" with "Anna" and "Ben" cannot both be filled in by that name: the first
    // keeps it, the second gets its own. Equal values may share one.
    if (const auto [ort, neu] = da.try_emplace(name, feld->wert); !neu && ort->second != feld->wert)
      name = namen.eigener(nummer);
    const bool eigenes = feld->wert.empty() || roh.geerbt(a, "/V").istListe() ||
                         roh.dict(roh.geerbt(a, "/AA")).hat("/F") || !roh.geerbt(a, "/RV").istNull();
    // Without a picture the value goes in even if it is formatted or empty. With one, it goes in
    // only when all are drawn anew and nothing about it is special.
    if (!hatBild(roh, a) || (alle && !eigenes)) werte.setzen(name, feld->wert);
  });
  return werte;
}

// A check box, radio button or push button as its entries describe it: ground, border and sign.
struct Knopfbild {
  // Held by reference, so the widget must outlive this. The members below are set in the order
  // they stand in: `text` needs `merkmale`.
  const PdfObjekte& roh;
  const PdfWert& widget;
  const PdfRechteck r = rechteckLesen(roh, widget, {});
  const PdfWert merkmale = roh.wert(widget, "/MK");
  const int64_t art = roh.geerbt(widget, "/Ff").ganz(0);
  const std::string text = roh.wert(merkmale, "/CA").text();

  std::string rahmen() const {
    const auto farbe = [&](const char* k) { return farbeLesen(roh, roh.array(merkmale[k]).liste()); };
    const auto grund = farbe("/BG"), linie = farbe("/BC");
    // At most a third of the shorter side: a width of 10 in a box of 12 by 12 becomes 4.
    const double w = std::clamp(roh.wert(roh.wert(widget, "/BS"), "/W").zahl(1), 0.0, std::min(breite(), hoehe()) / 3);
    const bool rund = (art & feldbits::radio) && (text.empty() || text == "l");
    // The line is drawn along the middle of its width, so the path lies half of that inside. In 20
    // by 20 with a width of 2 the rectangle is 1 1 18 18, the circle's radius 9.
    const std::string form = rund ? pdfKreis(breite() / 2, hoehe() / 2, (std::min(breite(), hoehe()) - w) / 2) + ' '
                                  : pdfZahlen({w / 2, w / 2, breite() - w, hoehe() - w}) + "re ";
    std::string aus;
    if (grund) aus += pdfFarbe(*grund) + " rg " + form + "f ";
    if (linie && w > 0) aus += pdfFarbe(*linie) + " RG " + pdfZahlen({w}) + "w " + form + "S ";
    return aus;
  }

  std::string zeichen() const {
    constexpr double breit = 0.79, mitte = 0.35;  // of the signs in ZapfDingbats
    const std::string sonst = art & feldbits::radio ? "l" : "4";
    // Size 0 means a fitting one. In 20 by 20 that is 16, and the sign starts at 3.68 and 4.4: (20
    // - 0.79 * 16) / 2 and 10 - 0.35 * 16.
    const double voll = std::min(breite(), hoehe()), wunsch = feldschriftLesen(roh, widget).groesse;
    const double groesse = wunsch > 0 ? std::min(wunsch, voll) : 0.8 * voll;
    return "q BT " + pdfFarbe(feldschriftLesen(roh, widget).farbe) + " rg /ZaDb " + pdfZahlen({groesse}) + "Tf " +
           pdfZahlen({(breite() - breit * groesse) / 2, hoehe() / 2 - mitte * groesse}) + "Td " +
           winAnsiText((text.empty() ? sonst : text).substr(0, 1)) + " Tj ET Q";
  }

  PdfWert form(std::string inhalt) const {
    PdfWert aus = PdfWert::aus(
        "<< /Type /XObject /Subtype /Form /Resources << /Font << /ZaDb << /Type /Font /Subtype /Type1 /BaseFont "
        "/ZapfDingbats >> >> >> >>");
    aus.setzen("/BBox", PdfWert::liste({0, 0, breite(), hoehe()}));
    return PdfWert::strom(std::move(aus), Bytes(std::move(inhalt)));
  }

  double breite() const { return r.breite(); }
  double hoehe() const { return r.hoehe(); }
};

// What the form does not want drawn anew gets a picture only where a tick would be missing.
void schalterMalen(PdfRoh& roh, int nummer, bool neu) {
  PdfWert widget = roh.objekt(nummer);
  const PdfWert bilder = roh.wert(roh.dict(widget["/AP"]), "/N");
  const Knopfbild bild{roh, widget};
  // A single stream is a picture without states and stays. An empty rectangle has no room for one.
  if (bilder.istStrom() || bild.r.leer()) return;
  if (bild.art & feldbits::druckknopf) {
    // Ground and border only; with neither of them the button stays as it is.
    const std::string rahmen = neu ? bild.rahmen() : "";
    if (rahmen.empty()) return;
    return roh.setzen(nummer, "/AP", PdfWert::dict({{"/N", PdfWert::verweis(roh.neu(bild.form(rahmen)))}}));
  }
  const PdfWert as = roh.wert(widget, "/AS"), wert = as.istName() ? as : roh.geerbt(widget, "/V");
  std::string an;  // the name of the state in which it is on
  // The state that the value names wins over the first one: with "/1" and "/2" and the value "/2",
  // `an` ends as "/2".
  for (const auto& [name, eines] : bilder.eintraege())
    if (name != "/Off" && (an.empty() || wert.istName(name))) an = name;
  if (an.empty()) an = wert.istName() && !wert.istName("/Off") ? wert.name() : "/Yes";
  const bool gewaehlt = wert.istName(an);
  const bool beschrieben = bild.merkmale.size() > 0;
  // Something without a "/BBox" does not count as a picture. Those that are there are replaced
  // only if "/MK" says how the button looks.
  const auto fehlt = [&](const std::string& name) {
    return (neu && beschrieben) || !roh.dict(bilder[name]).hat("/BBox");
  };
  PdfWert danach = bilder.istDict() ? bilder : PdfWert::dict();
  const auto malen = [&](const std::string& name, std::string inhalt) {
    danach.setzen(name, PdfWert::verweis(roh.neu(bild.form(std::move(inhalt)))));
  };
  if ((neu || gewaehlt) && fehlt(an)) malen(an, bild.rahmen() + bild.zeichen());
  if (neu && fehlt("/Off")) malen("/Off", bild.rahmen());
  // The new "/AP" has "/N" alone, so old pictures for the pressed button do not stay beside a new
  // sign.
  if (danach != bilder) widget.setzen("/AP", PdfWert::dict({{"/N", std::move(danach)}}));
  if (!as.istName()) widget.setzen("/AS", PdfWert::name(gewaehlt ? an : "/Off"));  // else any of them might be shown
  roh.setzen(nummer, std::move(widget));
}

void schalterMalen(PdfRoh& roh, bool neu) {
  // Gathered first, so that painting starts only when the walk over the pages is done.
  std::vector<int> schalter;
  jedesWidget(roh, [&](const PdfWert& a, int nummer) {
    if (nummer != 0 && roh.geerbt(a, "/FT").istName("/Btn")) schalter.push_back(nummer);
  });
  for (const int n : schalter) schalterMalen(roh, n, neu);
}

// Signatures and push buttons need no picture.
void geltenLassen(PdfRoh& roh) {
  // One field without a picture is enough to keep the wish. A form without any widgets loses it.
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
  // Asked before anything is written, so that gathering and painting go by the same answer.
  const bool verlangt = verlangtBilder(*roh);
  werte = co_await imHintergrund([&] { return mitUebrigen(*roh, werte, verlangt, namen); });
  co_await formularAusfuellen(roh, std::move(werte));
  co_await imHintergrund([&] {
    namen.zurueck();
    // Has to come before `geltenLassen`, which counts the pictures painted here.
    schalterMalen(*roh, verlangt);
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

// Starts with no values at all: `mitUebrigen` adds those whose pictures are missing or to be drawn
// anew.
Aufgabe<> feldbilderErgaenzen(std::shared_ptr<PdfRoh> roh) {
  if (!roh->dict(roh->katalog()["/AcroForm"]).istNull()) co_await ausfuellen(roh, {});
}

}  // namespace ostrel
