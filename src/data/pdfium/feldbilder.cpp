/*
 * Writes values into form fields and gives widgets pictures that show them. Filling in by name and
 * adding lacking pictures take the same path: a background step changes values and buttons in the
 * PdfRoh at once and returns one Malauftrag for each text still to be painted. malen then has the
 * engine paint those texts as stamps in a temporary document and, in the background again, copies
 * them into the widgets' appearances. Stamps and orders are matched by position alone, so both
 * sides must skip the same empty ones.
 */
#include "data/pdfium/feldbilder.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <set>

#include "data/modell/formular/feld_satz.h"
#include "data/modell/formular/formular_rechnen.h"
#include "data/pdf_roh/anmerkungen/pdf_nachtrag_annotationen.h"
#include "data/pdf_roh/datei/pdf_aendern.h"
#include "data/pdf_roh/datei/pdf_parser.h"
#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdf_roh/datei/pdf_uebertrag.h"
#include "data/pdf_roh/formular/feld_bilder.h"
#include "data/pdf_roh/formular/feld_umbau.h"
#include "data/pdf_roh/formular/feldbits.h"
#include "data/pdf_roh/formular/pdf_felder.h"
#include "data/pdfium/felder_lesen.h"
#include "data/pdfium/schreiber.h"
#include "data/pdfium/wertbild.h"
#include "engine/dokument.h"
#include "grund/text.h"
#include "grund/zahl.h"

namespace ostrel {
namespace {

// One text picture still to be painted. widget is the object number whose /AP gets replaced, and
// bild is laid out for breite by hoehe, after the swap for turned widgets.
struct Malauftrag {
  int widget = 0;
  double breite = 0, hoehe = 0;  // upright
  Feldbild bild{};
};

// seiten holds page indexes from 0, not object numbers; without it the whole document is walked.
// tun gets the resolved dictionary and the object number. A widget written straight into /Annots
// has no number to write to, which is why the callers that change something run
// annotationenIndirekt first.
template <class F>
void jedesWidget(const PdfRoh& roh, const std::optional<std::set<int>>& seiten, F&& tun) {
  int i = -1;
  for (const int seite : roh.seitenNummern())
    if (++i; !seiten || seiten->contains(i))
      for (const PdfWert& verweis : roh.array(roh.objekt(seite)["/Annots"]).liste())
        if (const PdfWert a = roh.dict(verweis); roh.wert(a, "/Subtype").istName("/Widget")) tun(a, verweis.verweis());
}

// The field itself: the widget, or the nearest one above it that has a name.
int feldNummer(const PdfRoh& roh, int widget) {
  int n = widget;
  // The limit of 100 steps ends the climb when /Parent entries form a loop. When the chain ends
  // without a name, the widget counts as its own field.
  for (int schritte = 0; schritte < 100 && !roh.objekt(n).hat("/T"); ++schritte) {
    const int oben = roh.objekt(n)["/Parent"].verweis();
    if (oben == 0) return widget;
    n = oben;
  }
  return n;
}

// ---------------------------------------------------------------- values

// Programs that draw lists anew mark what /I names.
void auswahlSetzen(PdfWert& feld, const FormFeld& f, const std::string& wert) {
  std::vector<PdfWert> werte, stellen;
  const std::vector<std::string> alle = f.mehrfach ? geteilt(wert, "\n") : std::vector{wert};
  for (const std::string& einer : alle) {
    // A lone empty text means that nothing is chosen. An empty entry among several is kept as a
    // value.
    if (einer.empty() && alle.size() == 1) continue;
    werte.push_back(PdfWert::text(einer));
    for (size_t i = 0; i < f.optionen.size(); ++i)
      if (f.code(i) == einer) {
        // The first option with this code wins, so a code that occurs twice marks one place only.
        stellen.push_back(int(i));
        break;
      }
  }
  // PDF wants /I in ascending order, while the value may name the options in another: "c\na" with
  // options a, b, c gives 2, 0 and is stored as 0, 2.
  std::ranges::sort(stellen, {}, [](const PdfWert& i) { return i.ganz(0); });
  // One choice is stored as a plain text and several as an array; none leaves an empty text, so
  // that no older value inherited from above shows through.
  feld.setzen("/V", werte.size() > 1 ? PdfWert::liste(werte) : werte.empty() ? PdfWert::text("") : werte[0]);
  if (f.typ == FeldTyp::liste || feld.hat("/I"))
    feld.setzen("/I", stellen.empty() ? PdfWert() : PdfWert::liste(std::move(stellen)));
}

// What a field has already stays as the file says it, but for choices: some have the text in place of the code. Its
// places have no value of their own beside the field's.
void wertSetzen(PdfRoh& roh, int widget, const FormFeld& f, const std::string& wert) {
  // Value and widget may be different objects: the value belongs to the named field n, and what
  // the objects between widget and n hold is cleared afterwards.
  const int n = feldNummer(roh, widget);
  const bool auswahl = f.typ == FeldTyp::menue || f.typ == FeldTyp::liste;
  const std::string fuerDatei = dateiWert(f, wert);
  PdfWert feld = roh.objekt(n);
  const bool neueMarke = fuerDatei != wert && roh.wert(feld, "/V").text() != fuerDatei;  // of a new format
  if (f.wert != wert || f.geaendert() || auswahl || neueMarke) {
    if (auswahl)
      auswahlSetzen(feld, f, wert);
    else
      feld.setzen("/V", PdfWert::text(fuerDatei));
    feld.entfernen("/RV");  // the old value, formatted
    roh.setzen(n, std::move(feld));
  }
  // An inherited entry is looked up from the widget upwards, so an old /V left below the field
  // would hide the new one. When the widget is the field itself, the loop does not run.
  for (int w = widget, schritte = 0; w != n && w != 0 && schritte < 100; ++schritte) {
    PdfWert stelle = roh.objekt(w);
    const int oben = stelle["/Parent"].verweis();
    if (stelle.hat("/V") || stelle.hat("/RV")) {
      for (const char* k : {"/V", "/RV", "/I"}) stelle.entfernen(k);
      roh.setzen(w, std::move(stelle));
    }
    w = oben;
  }
}

// ---------------------------------------------------------------- pictures

// The text of an appearance stands between "/Tx BMC" and "EMC". Nothing when there is no such part.
std::optional<std::pair<size_t, size_t>> textteil(std::string_view inhalt) {
  // tiefe counts marked parts opened inside the text part, so that their EMC does not end it: in
  // "/Tx BMC /Span BMC EMC EMC" the first EMC takes it from 1 to 0, and the second one matches.
  // The range includes both enclosing operators, hence a replacement has to bring its own.
  PdfParser parser(inhalt);
  std::optional<size_t> anfang;
  int tiefe = 0;
  for (PdfBefehl b; parser.befehl(b);) {
    if (b.name == "BMC" || b.name == "BDC") {
      if (anfang)
        ++tiefe;
      else if (!b.werte.empty() && b.werte[0].istName("/Tx"))
        anfang = b.von;
    } else if (b.name == "EMC" && anfang && tiefe-- == 0) {
      return std::pair{*anfang, b.bis};
    }
  }
  return {};
}

bool maltLinien(std::string_view inhalt) {  // or areas
  PdfParser parser(inhalt);
  // The spaces on both sides make it a comparison of whole names: "f" is not found inside "f*",
  // and "BT" does not count as "B".
  for (PdfBefehl b; parser.befehl(b);)
    if (std::string_view(" f F f* B B* b b* S s ").find(" " + b.name + " ") != std::string_view::npos) return true;
  return false;
}

PdfRechteck kasten(const PdfObjekte& roh, const PdfWert& liste) {
  const PdfWert r = roh.array(liste);
  // Entries that are no numbers count as 0, so a missing rectangle comes out without area; callers
  // test the size before they draw.
  const auto zahl = [&](int i) { return roh.zahl(r[i]).value_or(0); };
  return PdfRechteck::ausPunkten(PdfPunkt{zahl(0), zahl(1)}, PdfPunkt{zahl(2), zahl(3)});
}

std::optional<Malauftrag> auftragFuer(const PdfRoh& roh, int widget, const FormFeld& feld) {
  const PdfWert a = roh.objekt(widget);
  const PdfRechteck r = kasten(roh, a["/Rect"]);
  Malauftrag aus{.widget = widget, .breite = r.breite(), .hoehe = r.hoehe()};
  // After an odd number of quarter turns the text runs along the other side: a widget 20 wide and
  // 100 high with /R 90 is laid out as 100 by 20.
  if (viertel(roh.wert(roh.dict(a["/MK"]), "/R")) % 2) std::swap(aus.breite, aus.hoehe);
  // Written as a negation so that a NaN is refused as well as zero.
  if (!(aus.breite > 0) || !(aus.hoehe > 0)) return {};
  aus.bild = feldbild(feld, aus.breite, aus.hoehe);
  return aus;
}

// The old text was an object of its own: where it is still named, it can still be read.
PdfWert genutzte(const PdfWert& objekte, std::string_view inhalt) {
  std::set<std::string> namen;
  PdfParser parser(inhalt);
  // The content passed in has the new text in it already. So what only the replaced part drew
  // falls away, and what the frame draws stays.
  for (PdfBefehl b; parser.befehl(b);)
    if (b.name == "Do" && !b.werte.empty()) namen.insert(b.werte[0].name());
  PdfWert aus = PdfWert::dict();
  for (const auto& [name, objekt] : objekte.eintraege())
    if (namen.contains(name)) aus.setzen(name, objekt);
  return aus;
}

// The frame that the file draws around the value stays, unless it has another size now. Lists may have their marks
// there. Some programs draw the frame within the text: it goes with the old one.
PdfWert mitText(PdfRoh& roh, const Malauftrag& auftrag, const PdfWert& text) {
  // Swaps the text part of the widget's present picture for the new one, or starts from a fresh
  // frame when that picture cannot be used. A null text clears the old value and leaves the frame.
  PdfWert bild = roh.dict(roh.objekt(auftrag.widget)["/AP"])["/N"];
  const auto gleich = [&](const PdfRechteck& r) {
    // Half a unit of difference is taken as rounding, not as a new size.
    return std::fabs(r.breite() - auftrag.breite) < 0.5 && std::fabs(r.hoehe() - auftrag.hoehe) < 0.5;
  };
  std::optional<Bytes> alt = roh.stromDaten(bild.verweis());
  std::optional<std::pair<size_t, size_t>> teil = alt ? textteil(alt->text()) : std::nullopt;
  const bool liste = !auftrag.bild.gewaehlt.empty() || roh.geerbt(roh.objekt(auftrag.widget), "/FT").istName("/Ch");
  const bool nurText = teil && !maltLinien(alt->text().substr(teil->first, teil->second - teil->first));
  if (!nurText || liste || !gleich(kasten(roh, roh.objekt(bild.verweis()).stromDict()["/BBox"]))) {
    // From here on alt and teil are used without a check, so feldkasten has to deliver a readable
    // stream with a text part in it.
    bild = feldkasten(roh, auftrag.widget)["/N"];
    alt = roh.stromDaten(bild.verweis());
    teil = textteil(alt->text());
  }
  PdfWert dict = roh.objekt(bild.verweis()).stromDict(), ressourcen = roh.dict(dict["/Resources"]);
  const PdfRechteck r = kasten(roh, dict["/BBox"]);
  PdfWert objekte = roh.dict(ressourcen["/XObject"]);  // others may share them
  std::string neu = "/Tx BMC ";
  if (!text.istNull()) {
    objekte.setzen("/OstrelText", text);
    // The stamp was painted with its lower left corner at 0, 0. A /BBox may begin elsewhere, so
    // the text is moved to that corner.
    neu += "q 1 0 0 1 " + zahlText(r.links, 3) + ' ' + zahlText(r.unten, 3) + " cm /OstrelText Do Q ";
  }
  std::string inhalt(alt->text());
  // The BMC and EMC pair is written even around nothing, so that the next value finds its place.
  inhalt.replace(teil->first, teil->second - teil->first, neu + "EMC");
  if (objekte.istDict()) ressourcen.setzen("/XObject", genutzte(objekte, inhalt));
  dict.setzen("/Resources", std::move(ressourcen));
  // The content is plain now; with the old filter entries a reader would try to decode it once
  // more.
  for (const char* schluessel : {"/Filter", "/DecodeParms", "/Length"}) dict.entfernen(schluessel);
  // The stream becomes a new object, since other widgets may use the old one. The result has /N
  // alone: pictures for a pressed or hovered state would still show the old value.
  return PdfWert::dict({{"/N", PdfWert::verweis(roh.neu(PdfWert::strom(std::move(dict), Bytes(std::move(inhalt)))))}});
}

// On the engine's worker: each text in a stamp of its own, in the order of the list. Empty ones have none.
Bytes texteMalen(const std::vector<Malauftrag>& auftraege) {
  // The characters of all orders are gathered first, because a single font serves the whole
  // temporary document.
  std::string zeichen;
  for (const Malauftrag& a : auftraege)
    for (const SatzZeile& z : a.bild.zeilen) zeichen += z.text;
  const DokumentGriff dokument(FPDF_CreateNewDocument());
  {
    // The inner block lets go of font and page before the document is turned into bytes.
    const SeitenGriff seite(FPDFPage_New(dokument.get(), 0, 100, 100));
    Schrift schrift(dokument.get(), {}, zuUtf32(zeichen));
    for (const Malauftrag& a : auftraege) {
      if (a.bild.zeilen.empty()) continue;
      constexpr Farbe GEWAEHLT = 0xFF99BFD9;
      Objekte objekte;
      // The marks of chosen lines go in first, so that the text lies on top of them.
      for (const PdfRechteck& r : a.bild.gewaehlt) objekte.push_back(bemalt(rahmenPfad(r, 0), {.flaeche = GEWAEHLT}));
      anfuegen(objekte, textObjekte(schrift, a.bild.zeilen));
      const AnmerkungsGriff stempel = anlegen(seite.get(), FPDF_ANNOT_STAMP);
      objekteAnhaengen(dokument.get(), stempel.get(), std::move(objekte), PdfRechteck{0, 0, a.breite, a.hoehe});
    }
  }
  return dokumentBytes(dokument.get());
}

Aufgabe<> malen(std::shared_ptr<PdfRoh> roh, std::vector<Malauftrag> auftraege) {
  if (auftraege.empty()) co_return;
  // With nothing but empty texts the engine is not needed. The orders still run through mitText
  // below, which takes the old values out of the pictures.
  const bool leer = std::ranges::all_of(auftraege, [](const Malauftrag& a) { return a.bild.zeilen.empty(); });
  const Bytes gemalt = leer ? Bytes() : co_await BackgroundWorker::compute([&] { return texteMalen(auftraege); });
  co_await imHintergrund([roh, gemalt, auftraege] {
    std::optional<PdfDatei> texte;
    std::vector<PdfWert> stempel;
    if (!gemalt.empty()) {
      texte.emplace(gemalt);
      stempel = texte->array(texte->seiten().at(0).dict["/Annots"]).liste();
    }
    // Moves on only for orders with lines, just as texteMalen made stamps only for those. If the
    // two conditions differed, texts would land in the wrong fields.
    auto naechster = stempel.begin();
    std::optional<PdfUebertrag> kopien;
    if (texte) kopien.emplace(*roh, *texte);
    for (const Malauftrag& a : auftraege) {
      PdfWert text;
      // kopien and texte exist whenever this is reached: one order with lines is enough for gemalt
      // to be filled.
      if (!a.bild.zeilen.empty()) text = kopien->kopie(texte->dict(texte->dict(*naechster++)["/AP"])["/N"]);
      roh->setzen(a.widget, "/AP", mitText(*roh, a, text));
    }
    return true;
  });
}

PdfRechteck aufrecht(const PdfRoh& roh, const PdfWert& widget) {  // its size, at the origin
  const PdfRechteck ort = kasten(roh, widget["/Rect"]);
  const bool quer = viertel(roh.wert(roh.dict(widget["/MK"]), "/R")) % 2 != 0;
  return {0, 0, quer ? ort.hoehe() : ort.breite(), quer ? ort.breite() : ort.hoehe()};
}

// The room for which a picture was drawn, whatever shape its field has got since.
PdfRechteck bildkasten(const PdfRoh& roh, const PdfWert& bild) {
  return kasten(roh, bild[bild.hat("/OstrelBBox") ? "/OstrelBBox" : "/BBox"]);
}

// A picture that was drawn for another size keeps its proportions. Others may share it.
void einpassen(PdfRoh& roh, int widget) {
  const PdfWert a = roh.objekt(widget);
  const PdfRechteck ort = aufrecht(roh, a);
  if (!(ort.flaeche() > 0)) return;
  // Gives back a new stream with an adjusted /BBox, or the picture unchanged when it cannot be
  // read or has no area.
  const auto eingepasst = [&](const PdfWert& bild) {
    const PdfWert strom = roh.aufloesen(bild);
    const std::optional<Bytes> inhalt = strom.istStrom() ? roh.stromDaten(strom) : std::nullopt;
    const PdfRechteck alt = inhalt ? bildkasten(roh, strom.stromDict()) : PdfRechteck{};
    if (!(alt.flaeche() > 0)) return bild;
    const auto liste = [](const PdfRechteck& r) { return PdfWert::liste({r.links, r.unten, r.rechts, r.oben}); };
    PdfWert dict = strom.stromDict();
    dict.setzen("/OstrelBBox", liste(alt));  // so that it does not shrink each time
    // Viewers stretch the /BBox onto /Rect. A box with the proportions of the place makes that
    // scaling equal in both directions.
    dict.setzen("/BBox", liste(imVerhaeltnis(alt, ort.breite() / ort.hoehe())));
    for (const char* schluessel : {"/Filter", "/DecodeParms", "/Length"}) dict.entfernen(schluessel);
    return PdfWert::verweis(roh.neu(PdfWert::strom(std::move(dict), *inhalt)));
  };
  PdfWert bilder = roh.dict(a["/AP"]), normal = roh.aufloesen(bilder["/N"]);
  // A button has one picture for each state under /N, and each of them is fitted; other fields
  // have a single stream.
  if (normal.istDict()) {
    PdfWert zustaende = PdfWert::dict();
    for (const auto& [name, bild] : normal.eintraege()) zustaende.setzen(name, eingepasst(bild));
    normal = std::move(zustaende);
  } else {
    // Passes the entry as it stands in the file, not the resolved stream, so that an unchanged
    // picture stays a reference.
    normal = eingepasst(bilder["/N"]);
  }
  bilder.setzen("/N", std::move(normal));
  roh.setzen(widget, "/AP", std::move(bilder));
}

// The state in which a button is on: that of now, or the field's value where it is one of its states; else its picture
// tells.
PdfWert zustandFuer(const PdfRoh& roh, const PdfWert& widget) {
  const PdfWert bilder = roh.dict(roh.dict(widget["/AP"])["/N"]), an = zustandAn(roh, widget);
  // The widget's own /AS goes before the inherited value. A name without a picture is passed over
  // as soon as there is an on state: /AS /1 with a picture for /Yes gives /Yes.
  for (const PdfWert& wert : {roh.wert(widget, "/AS"), roh.geerbt(widget, "/V")})
    if (wert.istName() && !wert.istName("/Off") && (an.istNull() || bilder.hat(wert.name()))) return wert;
  return an.istNull() ? PdfWert::name("/Ja") : an;
}

// Some programs call a box on by a name that none of its pictures has, and leave it to others to draw it. When another
// button of the field has it, that one is on.
void zustandBenennen(PdfRoh& roh, int widget, const PdfWert& an) {
  const PdfWert a = roh.objekt(widget), bisher = roh.wert(a, "/AS");
  if (!bisher.istName() || bisher.istName("/Off") || bisher == an) return;
  const int feld = feldNummer(roh, widget);
  // In a group the name belongs to the button that has a picture for it. This one is then switched
  // off and the field's value stays.
  if (std::ranges::any_of(roh.array(roh.objekt(feld)["/Kids"]).liste(),
                          [&](const PdfWert& knopf) { return zustandAn(roh, roh.dict(knopf)) == bisher; }))
    return roh.setzen(widget, "/AS", PdfWert::name("/Off"));
  roh.setzen(widget, "/AS", an);
  // Value and default follow the new name, but only where they held the old one; otherwise the
  // field would name a state that no button has.
  for (const char* wert : {"/V", "/DV"})
    if (roh.geerbt(a, wert) == bisher) roh.setzen(feld, wert, an);
}

// Some programs write "Überweisung" as texts are written where the button says it in UTF-8: for others none is on then.
bool andersGeschrieben(const PdfObjekte& roh, const PdfWert& a) {
  const PdfWert an = zustandAn(roh, a);
  const auto ist = [&](const PdfWert& name) {
    // Only a different spelling counts: the raw names must differ while their decoded texts agree.
    return name.istName() && name != an && pdfNamenText(name.name()) == pdfNamenText(an.name());
  };
  return !an.istNull() && (ist(roh.wert(a, "/AS")) || ist(roh.geerbt(a, "/V")));
}

// Who asks others to draw a form may have written the value alone: then none of the field's buttons is on.
void nachWertSchalten(PdfRoh& roh, int widget) {
  const PdfWert a = roh.objekt(widget), an = zustandAn(roh, a), wert = roh.geerbt(a, "/V");
  if (an.istNull() || !wert.istName() || pdfNamenText(an.name()) != pdfNamenText(wert.name())) return;
  const int feld = feldNummer(roh, widget);
  // Another button that is on keeps its state, even if the value says otherwise. Buttons on under
  // this same name do not stand in the way.
  const auto andererAn = [&](const PdfWert& knopf) {
    const PdfWert zustand = roh.wert(roh.dict(knopf), "/AS");
    return zustand.istName() && !zustand.istName("/Off") && pdfNamenText(zustand.name()) != pdfNamenText(an.name());
  };
  if (std::ranges::any_of(roh.array(roh.objekt(feld)["/Kids"]).liste(), andererAn)) return;
  // Both entries get the button's own spelling, because viewers compare the names byte by byte.
  roh.setzen(widget, "/AS", an);
  roh.setzen(feld, "/V", an);
}

void knopfMalen(PdfRoh& roh, int widget) {
  const PdfWert a = roh.objekt(widget);
  const int64_t art = roh.geerbt(a, "/Ff").ganz(0);
  // Image fields and barcodes have a picture that cannot be made from the value, so it is only
  // fitted to the place.
  if (!roh.geerbt(a, "/OstrelBildfeld").istNull() || !roh.geerbt(a, "/OstrelBarcode").istNull())
    return einpassen(roh, widget);
  if (art & feldbits::druckknopf) return roh.setzen(widget, "/AP", druckknopfBild(roh, widget));
  // The state has to be read before the next line replaces /AP, since it is looked up among the
  // old pictures.
  const PdfWert an = zustandFuer(roh, a), wert = roh.geerbt(a, "/V");
  roh.setzen(widget, "/AP", schalterBild(roh, widget, an));
  zustandBenennen(roh, widget, an);
  // Without an /AS a viewer does not know which picture to show; the field's value decides between
  // on and off.
  if (!roh.wert(a, "/AS").istName()) roh.setzen(widget, "/AS", wert == an ? an : PdfWert::name("/Off"));
}

// Enlarged in both directions alike, its own picture still fits.
bool bildPasst(const PdfRoh& roh, int widget) {
  const PdfWert a = roh.objekt(widget), an = zustandAn(roh, a);
  const PdfWert bild = roh.aufloesen(roh.dict(roh.dict(a["/AP"])["/N"])[an.name()]);
  const PdfRechteck ort = aufrecht(roh, a);
  return bild.istStrom() && gleicheForm(kasten(roh, bild.stromDict()["/BBox"]), ort.breite(), ort.hoehe());
}

// ---------------------------------------------------------------- forms that ask for pictures

bool hatBild(const PdfObjekte& roh, const PdfWert& widget) {
  // For a button the picture of the on state counts. One that has only a picture for /Off is
  // treated as having none.
  const PdfWert bild = roh.wert(roh.dict(widget["/AP"]), "/N");
  if (bild.istStrom()) return true;
  const PdfWert an = zustandAn(roh, widget);
  return bild.istDict() && !an.istNull() && roh.aufloesen(bild[an.name()]).istStrom();
}

// Some programs set the font aside within a text, for single letters: "q /F2 10 Tf (ş) Tj Q". There PDFium goes back to
// where the text began, and all letters lie on each other. The same without that; nothing when there is no such part.
std::optional<std::string> ohneRuecksprung(std::string_view inhalt) {
  PdfParser parser(inhalt);
  std::string aus;
  std::string_view schrift;
  std::vector<std::string_view> beiseite;
  size_t bis = 0;
  bool imText = false;
  // Within BT and ET each q is dropped and the font of that moment remembered; the matching Q is
  // replaced by that Tf operator. "/F1 9 Tf q /F2 10 Tf (x) Tj Q (y) Tj" thus sets /F1 9 Tf again
  // before y. Pairs outside a text stay as they are.
  for (PdfBefehl b; parser.befehl(b);) {
    if (b.name == "BT" || b.name == "ET") imText = b.name == "BT";
    if (b.name == "Tf") schrift = inhalt.substr(b.von, b.bis - b.von);
    const bool zurueck = b.name == "Q" && !beiseite.empty();
    if (!imText || (b.name != "q" && !zurueck)) continue;
    aus += inhalt.substr(bis, b.von - bis);
    bis = b.bis;
    if (zurueck) {
      schrift = beiseite.back();
      beiseite.pop_back();
      aus += schrift;
    } else {
      beiseite.push_back(schrift);
    }
  }
  // A dropped operator moves bis past its end, so 0 means that nothing was changed.
  if (bis == 0) return {};
  return aus += inhalt.substr(bis);
}

std::optional<std::string> ohneRuecksprung(const PdfObjekte& roh, const PdfWert& widget) {
  const PdfWert bild = roh.wert(roh.dict(widget["/AP"]), "/N");
  const auto inhalt = bild.istStrom() ? roh.stromDaten(bild) : std::nullopt;
  return inhalt ? ohneRuecksprung(inhalt->text()) : std::nullopt;
}

void ruecksprungEntfernen(PdfRoh& roh, int widget) {
  PdfWert bilder = roh.dict(roh.objekt(widget)["/AP"]);
  const std::optional<std::string> inhalt = ohneRuecksprung(roh, roh.objekt(widget));
  if (!inhalt) return;
  PdfWert dict = roh.wert(bilder, "/N").stromDict();
  for (const char* schluessel : {"/Filter", "/DecodeParms", "/Length"}) dict.entfernen(schluessel);
  // A new object again, as the old stream may be shared; the other entries of /AP are kept.
  bilder.setzen("/N", PdfWert::verweis(roh.neu(PdfWert::strom(std::move(dict), Bytes(*inhalt)))));
  roh.setzen(widget, "/AP", std::move(bilder));
}

// Formats that only a script of the form knows cannot be drawn here.
bool eigenesFormat(const PdfRoh& roh, const PdfWert& a, const FormFeld& feld) {
  // Applies to a value with a format action that the reader recognised neither as a format nor as
  // a decimal number. An empty value needs no format.
  return !feld.wert.empty() && roh.dict(roh.geerbt(a, "/AA")).hat("/F") && !feld.hatFormat() && !feld.kommazahl;
}

// A frame that stands in the button's picture alone could not be drawn anew.
bool rahmenNurImBild(const PdfRoh& roh, const PdfWert& a, const FormFeld& feld) {
  const PdfWert merkmale = roh.dict(a["/MK"]);
  // /MK has neither border nor background colour, yet the picture draws lines or areas: a redrawn
  // button would lose them.
  return feld.bildAn && !merkmale.hat("/BC") && !merkmale.hat("/BG") && maltLinien(feld.bildAn->inhalt);
}

// Changes what needs no engine, such as buttons and list places, and returns the texts to paint. A
// signed document is left untouched unless wahl allows it.
std::vector<Malauftrag> fehlende(PdfRoh& roh, const Feldbildwahl& wahl) {
  std::vector<Malauftrag> aus;
  const PdfWert formular = roh.dict(roh.katalog()["/AcroForm"]);
  if (formular.istNull() || (!wahl.auchSignierte && !signaturNamen(roh).empty())) return aus;
  const bool alle = roh.wert(formular, "/NeedAppearances").wahr();
  annotationenIndirekt(roh);
  Feldleser felder(roh, false);
  Wertbild bilder(roh);
  // Buttons to redraw, lists and texts are only noted during the walk and changed after it.
  std::vector<int> knoepfe, texte;
  std::vector<std::pair<int, FormFeldPtr>> listen;
  jedesWidget(roh, wahl.seiten, [&](const PdfWert& a, int nummer) {
    const PdfWert art = roh.geerbt(a, "/FT");
    const auto lesen = [&] { return felder.lesen(a, nummer, {}); };
    if (art.istName("/Btn") && (alle || andersGeschrieben(roh, a))) nachWertSchalten(roh, nummer);
    // A button needs just a picture; for other fields it must show the present value too.
    const bool da = hatBild(roh, a) && (art.istName("/Btn") || bilder.stimmt(a, lesen));
    if (!art.istName("/Btn")) texte.push_back(nummer);
    // Signatures are never drawn here. A good picture is left alone, unless the form asks for new
    // ones throughout.
    if (art.istName("/Sig") || (da && !alle)) return;
    const FormFeldPtr feld = lesen();
    if (art.istName("/Btn")) {
      if (da && feld && rahmenNurImBild(roh, a, *feld)) return zustandBenennen(roh, nummer, zustandAn(roh, a));
      return knoepfe.push_back(nummer);
    }
    // An existing picture is better than a new one that would lose a script's format or the rich
    // text.
    if (!feld || (da && (eigenesFormat(roh, a, *feld) || !roh.geerbt(a, "/RV").istNull()))) return;
    if (feld->typ == FeldTyp::liste && (!feld->wert.empty() || !roh.geerbt(a, "/I").istNull()))
      listen.emplace_back(nummer, feld);
    if (auto auftrag = auftragFuer(roh, nummer, *feld)) aus.push_back(std::move(*auftrag));
  });
  for (const auto& [n, feld] : listen) {
    // Read anew for each entry, because two widgets of one field write to the same object.
    PdfWert f = roh.objekt(feldNummer(roh, n));
    auswahlSetzen(f, *feld, feld->wert);
    roh.setzen(feldNummer(roh, n), std::move(f));
  }
  for (const int n : knoepfe) knopfMalen(roh, n);
  // Runs before malen, which may go on using these streams for their frames.
  for (const int n : texte) ruecksprungEntfernen(roh, n);
  // The request covers the whole form, so it may go only when no page was left out.
  if (alle && !wahl.seiten) {
    PdfWert form = roh.katalog()["/AcroForm"];
    dortAendern(roh, form, [](PdfWert& f) { f.entfernen("/NeedAppearances"); });
    roh.katalogSetzen("/AcroForm", std::move(form));
  }
  return aus;
}

// ---------------------------------------------------------------- filling in

// Sets the values, and answers what there is to paint.
std::vector<Malauftrag> eingetragen(PdfRoh& roh, const FeldWerte& werte) {
  std::set<int> seiten;
  int i = -1;
  for (const PdfSeite& seite : roh.seiten()) {
    ++i;
    for (const PdfWert& a : roh.array(seite.dict["/Annots"]).liste())
      if (roh.wert(a, "/Subtype").istName("/Widget") && werte.finden(roh.feldname(roh.dict(a)))) seiten.insert(i);
  }
  const std::vector<int> nummern = roh.seitenNummern();
  // Only pages on which one of the named fields stands are changed.
  for (const int seite : seiten) annotationenIndirekt(roh, nummern.at(size_t(seite)));
  std::vector<int> widgets;
  jedesWidget(roh, seiten, [&](const PdfWert& a, int nummer) {
    if (werte.finden(roh.feldname(a))) widgets.push_back(nummer);
  });
  const auto istKnopf = [&](int n) { return roh.geerbt(roh.objekt(n), "/FT").istName("/Btn"); };
  // A new reader each time, so that the second loop sees the values that the first has written.
  const auto lesen = [&](int n) { return Feldleser(roh, false).lesen(roh.objekt(n), n, {}); };
  // Values are set for the whole list before anything is drawn, as several widgets may show one
  // field. Buttons get no value here.
  for (const int n : widgets)
    if (const FormFeldPtr feld = lesen(n); feld && !istKnopf(n))
      wertSetzen(roh, n, *feld, feld->passend(*werte.finden(feld->name)));
  std::vector<Malauftrag> aus;
  for (const int n : widgets) {
    const FormFeldPtr feld = lesen(n);
    if (!feld) continue;
    // A box or radio button with a picture keeps it and is fitted only if its shape has changed.
    if (feld->istAuswahl() && hatBild(roh, roh.objekt(n))) {
      if (!bildPasst(roh, n)) einpassen(roh, n);
    } else if (istKnopf(n) && feld->typ != FeldTyp::schaltflaeche) {
      knopfMalen(roh, n);
    } else if (auto auftrag = auftragFuer(roh, n, *feld)) {
      aus.push_back(std::move(*auftrag));
    }
  }
  return aus;
}

}  // namespace

Aufgabe<> formularAusfuellen(std::shared_ptr<PdfRoh> roh, FeldWerte werte) {
  if (werte.empty()) co_return;
  co_await malen(roh, co_await imHintergrund([roh, werte] { return eingetragen(*roh, werte); }));
}

// Asks without changing anything what fehlende would find. The request of the form itself is
// enough for a yes.
bool feldbilderFehlen(const PdfRoh& roh) {
  const PdfWert formular = roh.dict(roh.katalog()["/AcroForm"]);
  bool fehlt = roh.wert(formular, "/NeedAppearances").wahr();
  if (fehlt || formular.istNull()) return fehlt;
  Feldleser felder(roh, false);
  Wertbild bilder(roh);
  jedesWidget(roh, {}, [&](const PdfWert& a, int nummer) {
    const auto lesen = [&] { return felder.lesen(a, nummer, {}); };
    // jedesWidget cannot be stopped, so after the first find the remaining widgets are just passed
    // over.
    if (fehlt) return;
    if (!roh.geerbt(a, "/FT").istName("/Btn"))
      fehlt = !bilder.stimmt(a, lesen) || ohneRuecksprung(roh, a);
    else if (hatBild(roh, a))
      fehlt = andersGeschrieben(roh, a);
    else if (const FormFeldPtr f = lesen())
      fehlt = f->an();
  });
  return fehlt;
}

bool wertOhneBild(const PdfObjekte& roh, const PdfWert& widget, const FormFeld& feld) {
  if (feld.istAuswahl()) return feld.an() && !hatBild(roh, widget);
  const bool ohne = !feld.wert.empty() && !hatBild(roh, widget);
  // The field must be owned by a shared_ptr, or shared_from_this throws. The cheaper test stands
  // first and saves the comparison of picture and value.
  return ohne || !Wertbild(roh).stimmt(widget, [&] { return feld.shared_from_this(); }) || ohneRuecksprung(roh, widget);
}

Aufgabe<> feldbilderErgaenzen(std::shared_ptr<PdfRoh> roh, Feldbildwahl wahl) {
  // An empty list ends the work in malen, but buttons and list places may have been changed by
  // then.
  std::vector<Malauftrag> auftraege = co_await imHintergrund([roh, wahl] { return fehlende(*roh, wahl); });
  co_await malen(roh, std::move(auftraege));
}

}  // namespace ostrel
