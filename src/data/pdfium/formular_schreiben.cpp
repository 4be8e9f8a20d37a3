#include "data/pdfium/formular_schreiben.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "data/pdf_roh/anmerkungen/pdf_nachtrag_annotationen.h"
#include "data/pdf_roh/datei/pdf_parser.h"
#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdf_roh/datei/pdf_uebertrag.h"
#include "data/pdf_roh/formular/feld_umbau.h"
#include "data/pdf_roh/formular/feldbits.h"
#include "data/pdfium/arbeit.h"
#include "data/pdfium/felder_lesen.h"
#include "data/pdfium/feldtexte.h"
#include "engine/dokument.h"
#include "grund/fehler.h"
#include "grund/text.h"
#include "grund/zahl.h"

namespace ostrel {
namespace {

using NeueFelder = std::vector<std::pair<std::string, FormFeldPtr>>;

// ---------------------------------------------------------------- before the file is written

struct Vorhandenes {
  int stelle = 0;
  std::string name;  // its own part of the full name; empty for the buttons of a group
  PdfRechteck rechteck;
  bool vergeben = false;
};

std::vector<Vorhandenes> widgetsLesen(FPDF_PAGE seite, PdfPunkt ursprung) {
  std::vector<Vorhandenes> aus;
  for (int i = 0, n = FPDFPage_GetAnnotCount(seite); i < n; ++i) {
    const AnmerkungsGriff a(FPDFPage_GetAnnot(seite, i));
    if (a && FPDFAnnot_GetSubtype(a.get()) == FPDF_ANNOT_WIDGET)
      aus.push_back({i, textLesen(a.get(), "T"), rechteckLesen(a.get(), ursprung)});
  }
  return aus;
}

// The field's widget, by the place and name that it had in its file. Pages come here without the fields above their
// widgets, so only the last part of the name can be compared.
Vorhandenes* finden(std::vector<Vorhandenes>& widgets, const FormFeld& feld) {
  const std::string& name = feld.quellName.empty() ? feld.name : feld.quellName;
  const PdfRechteck ort = feld.quellRechteck.value_or(feld.rechteck);
  Vorhandenes* namenlos = nullptr;
  for (Vorhandenes& w : widgets) {
    if (w.vergeben || !w.rechteck.ungefaehr(ort, 0.5)) continue;
    if (w.name == name || (!w.name.empty() && name.ends_with('.' + w.name))) return &w;
    if (w.name.empty() && !namenlos) namenlos = &w;
  }
  return namenlos;
}

void seiteVorbereiten(FPDF_PAGE seite, const NeueFelder& neue, const std::vector<FormFeldPtr>& entfernt,
                      const std::vector<FormFeldPtr>& verschoben) {
  const PdfPunkt ursprung = seitenUrsprung(seite);
  const auto hier = [&](const PdfRechteck& r) { return r.verschoben(ursprung.x, ursprung.y); };
  std::vector<Vorhandenes> widgets = widgetsLesen(seite, ursprung);
  std::set<int, std::greater<>> weg;
  for (const FormFeldPtr& feld : entfernt) {
    if (Vorhandenes* w = finden(widgets, *feld)) {
      w->vergeben = true;
      weg.insert(w->stelle);
    }
  }
  for (const FormFeldPtr& feld : verschoben) {
    if (Vorhandenes* w = finden(widgets, *feld)) {
      w->vergeben = true;
      rechteckSetzen(AnmerkungsGriff(FPDFPage_GetAnnot(seite, w->stelle)).get(), hier(feld->rechteck));
    }
  }
  for (const int stelle : weg) FPDFPage_RemoveAnnot(seite, stelle);
  for (const auto& [marke, feld] : neue) {
    const AnmerkungsGriff platzhalter = anlegen(seite, FPDF_ANNOT_SQUARE);
    rechteckSetzen(platzhalter.get(), hier(feld->rechteck));
    textSetzen(platzhalter.get(), "OstrelFeld", marke);
  }
}

// ---------------------------------------------------------------- afterwards

// What a job on the worker has to fill in.
struct Ausfuellung {
  std::map<std::string, std::string> werte;
  std::map<std::string, int> optionen;    // indexes of the choices that are meant, for fields that have them
  std::map<std::string, Feldtext> texte;  // values that PDFium draws badly
  std::set<int> seiten;
  std::set<int> gleiche;           // widgets whose field has the value already: only their picture is new
  std::map<int, PdfWert> raender;  // borders by widget whose width PDFium would cut to a whole number, or to none
  std::map<int, std::pair<PdfWert, PdfWert>> schriften;  // "/DA" by widget: while PDFium draws, and as it stays

  std::u32string zeichen() const {
    std::string alle;
    for (const auto& [name, text] : texte) alle += text.wert + verbunden(text.feld->optionen, "");
    return zuUtf32(alle);
  }
};

// The last choice that shows this text, or else the one that stands for it.
std::optional<int> optionFuer(const PdfObjekte& roh, const PdfWert& optionen, const std::string& wert) {
  std::optional<int> gemeint;
  for (size_t i = optionen.size(); i-- > 0;) {
    const PdfWert option = roh.aufloesen(optionen[i]);
    const bool paar = option.istListe();
    if ((paar ? roh.aufloesen(option[1]) : option).text() == wert) return int(i);
    if (paar && !gemeint && roh.aufloesen(option[0]).text() == wert) gemeint = int(i);
  }
  return gemeint;
}

// Where a line's size is automatic, PDFium fills the height of the field. It is told the size that the screen shows.
std::optional<std::string> mitFesterGroesse(const PdfObjekte& roh, const PdfWert& widget, const FormFeld& f,
                                            const std::string& wert, bool quer) {
  using enum FeldTyp;
  const bool zeile = (f.typ == text || f.typ == datum || f.typ == menue) && !f.mehrzeilig;
  const Feldschrift schrift = feldschriftLesen(roh, widget);
  if (!zeile || wert.empty() || schrift.groesse > 0) return {};
  const double breite = f.rechteck.breite(), hoehe = f.rechteck.hoehe();
  const bool kamm = f.kamm && f.maxLaenge > 0;
  double groesse = automatischeGroesse(quer ? breite : hoehe);
  if (kamm) groesse = std::min(groesse, (quer ? hoehe : breite) / f.maxLaenge);
  const TextFormat format{.schrift = schrift.schrift, .fett = schrift.fett};
  if (!kamm && groesse * format.textBreite(wert) > (quer ? hoehe : breite) - 4) return {};
  const std::string aussehen = feldaussehen(roh, widget);
  PdfParser parser(aussehen);
  for (PdfBefehl b; parser.befehl(b);)
    if (b.name == "Tf" && b.werte.size() >= 2)
      return aussehen.substr(0, b.von) + pdfWertText(b.werte[b.werte.size() - 2]) + ' ' + zahlText(groesse, 2) + " Tf" +
             aussehen.substr(b.bis);
  return {};
}

Ausfuellung vorbereiten(const PdfObjekte& roh, const FeldWerte& werte) {
  Ausfuellung aus;
  Feldleser felder(roh);
  const std::vector<PdfSeite> seiten = roh.seiten();
  for (size_t i = 0; i < seiten.size(); ++i) {
    const PdfWert annotationen = roh.array(seiten[i].dict["/Annots"]);
    for (const PdfWert& verweis : annotationen.liste()) {
      const PdfWert a = roh.dict(verweis);
      if (!roh.wert(a, "/Subtype").istName("/Widget")) continue;
      const std::string name = roh.feldname(a);
      const std::string* neu = werte.finden(name);
      if (!neu) continue;
      const PdfWert optionen = roh.geerbt(a, "/Opt");
      std::string wert = *neu;
      if (const auto option = optionFuer(roh, optionen, wert)) {
        aus.optionen[name] = *option;
        const PdfWert gemeint = roh.aufloesen(optionen[size_t(*option)]);
        wert = (gemeint.istListe() ? roh.aufloesen(gemeint[1]) : gemeint).text();  // what it shows
      }
      aus.seiten.insert(int(i));
      aus.werte[name] = wert;
      const PdfWert rand = roh.wert(a, "/BS");
      const double breite = roh.wert(rand, "/W").zahl(1);
      if (verweis.istVerweis() && breite > 0 && breite != std::floor(breite)) aus.raender[verweis.verweis()] = rand;
      const FormFeldPtr feld = felder.lesen(a, verweis.verweis(), {});
      if (feld && feld->wert == *neu) aus.gleiche.insert(verweis.verweis());
      const bool quer = viertel(roh.wert(roh.wert(a, "/MK"), "/R")) % 2 != 0;
      if (feld && brauchtFeldtext(*feld, wert)) {
        aus.texte[name] = {feld, feldschriftLesen(roh, a), wert, quer};
      } else if (feld && verweis.istVerweis()) {
        if (const auto aussehen = mitFesterGroesse(roh, a, *feld, wert, quer))
          aus.schriften[verweis.verweis()] = {PdfWert::bytes(*aussehen), a["/DA"]};
      }
    }
  }
  return aus;
}

// The field itself: the widget, or the nearest one above it that has a name.
int feldNummer(const PdfRoh& roh, int widget) {
  int n = widget;
  for (int schritte = 0; schritte < 100 && !roh.objekt(n).hat("/T"); ++schritte) {
    const int oben = roh.objekt(n)["/Parent"].verweis();
    if (oben == 0) return widget;
    n = oben;
  }
  return n;
}

// PDFium draws menus with an arrow, which would be printed. What it takes for text it draws as such.
void menueAlsText(PdfRoh& roh, int widget) {
  const PdfWert a = roh.objekt(widget);
  const bool menue = roh.geerbt(a, "/FT").istName("/Ch") && roh.geerbt(a, "/Ff").ganz(0) & feldbits::aufklappend;
  if (!menue) return;
  for (const int n : {feldNummer(roh, widget), widget}) {
    PdfWert feld = roh.objekt(n);
    feld.setzen("/FT", PdfWert::name("/Tx"));
    feld.setzen("/Ff", 0);
    feld.entfernen("/Opt");
    roh.setzen(n, std::move(feld));
  }
}

// Borders, fonts and menus as PDFium draws them well.
void fuerPdfium(PdfRoh& roh, const Ausfuellung& auftrag) {
  for (const auto& [widget, alt] : auftrag.raender) {
    PdfWert rand = alt;
    rand.setzen("/W", std::max(1.0, std::round(roh.wert(alt, "/W").zahl(1))));
    roh.setzen(widget, "/BS", std::move(rand));
  }
  for (const auto& [widget, aussehen] : auftrag.schriften) roh.setzen(widget, "/DA", aussehen.first);
  const std::vector<int> seiten = roh.seitenNummern();
  for (const int seite : auftrag.seiten)
    for (const PdfWert& a : roh.array(roh.objekt(seiten.at(size_t(seite)))["/Annots"]).liste())
      if (roh.wert(roh.objekt(a.verweis()), "/Subtype").istName("/Widget")) menueAlsText(roh, a.verweis());
}

// One page whose fields are being filled in.
struct Ausfueller {
  FPDF_FORMHANDLE formular;
  FPDF_PAGE seite;
  Schrift& schrift;
  const Ausfuellung& auftrag;

  void ausfuellen(FPDF_ANNOTATION a, const std::string& stelle) const {
    if (FPDFAnnot_GetSubtype(a) != FPDF_ANNOT_WIDGET) return;
    const std::string name = text(a, FPDFAnnot_GetFormFieldName);
    const auto wert = auftrag.werte.find(name);
    if (wert == auftrag.werte.end()) return;
    const auto text = auftrag.texte.find(name);
    if (text == auftrag.texte.end()) return eintragen(a, name, wert->second);
    eintragen(a, name, "x");  // ours takes its place: for rare letters PDFium would look for fonts, which takes long
    feldtextSchreiben(seite, a, schrift, text->second, stelle);
  }

 private:
  void eintragen(FPDF_ANNOTATION a, const std::string& name, const std::string& wert) const {
    switch (FPDFAnnot_GetFormFieldType(formular, a)) {
      case FPDF_FORMFIELD_LISTBOX:
        return waehlen(a, name);
      case FPDF_FORMFIELD_TEXTFIELD:
        return schreiben(a, wert);
      default:
        return;
    }
  }

  using Leser = unsigned long (*)(FPDF_FORMHANDLE, FPDF_ANNOTATION, char16_t*, unsigned long);
  std::string text(FPDF_ANNOTATION a, Leser lesen) const {
    return breitLesen([&](char16_t* puffer, unsigned long bytes) { return lesen(formular, a, puffer, bytes); });
  }

  void schreiben(FPDF_ANNOTATION a, const std::string& wert) const {
    // PDFium draws a field anew only when its value changes: this one may have another size, or a twin on another page.
    if (!wert.empty() && text(a, FPDFAnnot_GetFormFieldValue) == wert) schreiben(a, "");
    if (!FORM_SetFocusedAnnot(formular, a)) return;
    FORM_SelectAllText(formular, seite);
    FORM_ReplaceSelection(formular, seite, zuUtf16(wert).c_str());
    FORM_ForceToKillFocus(formular);  // stores the value
  }

  void waehlen(FPDF_ANNOTATION a, const std::string& name) const {
    const auto option = auftrag.optionen.find(name);
    if (option == auftrag.optionen.end() || !FORM_SetFocusedAnnot(formular, a)) return;
    FORM_SetIndexSelected(formular, seite, option->second, true);
    FORM_ForceToKillFocus(formular);
  }
};

void seiteAusfuellen(Schrift& schrift, FPDF_FORMHANDLE formular, int index, const Ausfuellung& auftrag) {
  const SeitenGriff seite(FPDF_LoadPage(schrift.dokument, index));
  if (!seite) return;
  FORM_OnAfterLoadPage(seite.get(), formular);
  const Ausfueller ausfueller{formular, seite.get(), schrift, auftrag};
  for (int i = 0, n = FPDFPage_GetAnnotCount(seite.get()); i < n; ++i) {
    const AnmerkungsGriff a(FPDFPage_GetAnnot(seite.get(), i));
    if (a) ausfueller.ausfuellen(a.get(), std::to_string(index) + 'x' + std::to_string(i));
  }
  FORM_ForceToKillFocus(formular);
  FORM_OnBeforeClosePage(seite.get(), formular);
}

// The pages whose fields have to be filled in, as a file without their contents: PDFium need not read these.
Bytes nurFelder(const PdfRoh& roh, const Ausfuellung& auftrag) {
  PdfRoh ohne = roh;
  fuerPdfium(ohne, auftrag);
  const std::vector<int> nummern = roh.seitenNummern();
  for (const int i : auftrag.seiten) {
    PdfWert seite = ohne.objekt(nummern.at(size_t(i)));
    seite.entfernen("/Contents");
    seite.setzen("/Resources", PdfWert::dict());
    ohne.setzen(nummern[size_t(i)], std::move(seite));
  }
  return roh.datei().schutz() ? ohne.schreiben() : ohne.nachtragen();
}

void wertSetzen(PdfRoh& roh, int widget, const std::string& wert, std::optional<int> option, bool gleich) {
  const int n = feldNummer(roh, widget);
  PdfWert feld = roh.objekt(n);
  // Programs that draw lists anew mark what is named here.
  const bool liste =
      roh.geerbt(feld, "/FT").istName("/Ch") && !(roh.geerbt(feld, "/Ff").ganz(0) & feldbits::aufklappend);
  if (gleich ? liste && !feld.hat("/I") : liste || feld.hat("/I"))
    feld.setzen("/I", option ? PdfWert::liste({*option}) : PdfWert());
  if (!gleich) {
    const PdfWert gewaehlt = option ? roh.aufloesen(roh.geerbt(feld, "/Opt")[size_t(*option)]) : PdfWert::text(wert);
    feld.setzen("/V", gewaehlt.istListe() ? roh.aufloesen(gewaehlt[0]) : gewaehlt);
    feld.entfernen("/RV");  // the old value, formatted
  }
  roh.setzen(n, std::move(feld));
}

// `gefuellt` has the pages of the order alone.
void uebernehmen(PdfRoh& roh, const PdfRoh& gefuellt, const Ausfuellung& auftrag) {
  const std::vector<int> dort = gefuellt.seitenNummern(), hier = roh.seitenNummern();
  PdfUebertrag kopien(roh, gefuellt);
  size_t k = 0;
  for (const int seite : auftrag.seiten) {
    const std::vector<PdfWert> alte = roh.array(roh.objekt(hier.at(size_t(seite)))["/Annots"]).liste();
    const std::vector<PdfWert> neue = gefuellt.array(gefuellt.objekt(dort.at(k++))["/Annots"]).liste();
    for (size_t j = 0; j < alte.size() && j < neue.size(); ++j) {
      const int widget = alte[j].verweis();
      const PdfWert a = roh.objekt(widget);
      if (!roh.wert(a, "/Subtype").istName("/Widget")) continue;
      const std::string name = roh.feldname(a);
      const auto wert = auftrag.werte.find(name);
      if (wert == auftrag.werte.end()) continue;
      roh.setzen(widget, "/AP", kopien.kopie(gefuellt.dict(gefuellt.dict(neue[j])["/AP"])));
      if (roh.geerbt(a, "/FT").istName("/Btn")) continue;  // what it got is its caption
      feldtextRuecken(roh, widget);
      const auto option = auftrag.optionen.find(name);
      wertSetzen(roh, widget, wert->second,
                 option == auftrag.optionen.end() ? std::nullopt : std::optional(option->second),
                 auftrag.gleiche.contains(widget));
    }
  }
}

}  // namespace

Aufgabe<> formularVorbereiten(std::shared_ptr<PdfDocument> dokument, std::map<int, NeueFelder> neue,
                              SeitenFelder entfernt, SeitenFelder verschoben) {
  std::set<int> seiten;
  for (const auto& [seite, felder] : neue) seiten.insert(seite);
  for (const SeitenFelder* felder : {&entfernt, &verschoben})
    for (const auto& [seite, liste] : *felder) seiten.insert(seite);
  if (seiten.empty()) co_return;
  co_await dokument->useNativeDocumentHandle([=](FPDF_DOCUMENT d) {
    const auto von = [](const auto& felder, int seite) {
      const auto da = felder.find(seite);
      return da == felder.end() ? typename std::decay_t<decltype(felder)>::mapped_type() : da->second;
    };
    for (const int index : seiten) {
      const SeitenGriff seite(FPDF_LoadPage(d, index));
      if (seite) seiteVorbereiten(seite.get(), von(neue, index), von(entfernt, index), von(verschoben, index));
    }
  });
}

Aufgabe<> formularAusfuellen(std::shared_ptr<PdfRoh> roh, FeldWerte werte) {
  if (werte.empty()) co_return;
  const Ausfuellung auftrag = co_await imHintergrund([roh, werte] { return vorbereiten(*roh, werte); });
  if (auftrag.seiten.empty()) co_return;
  const Bytes felder = co_await imHintergrund([roh, auftrag] {
    const std::vector<int> seiten = roh->seitenNummern();
    for (const int i : auftrag.seiten) annotationenIndirekt(*roh, seiten.at(size_t(i)));
    return nurFelder(*roh, auftrag);
  });
  const Bytes gefuellt = co_await BackgroundWorker::compute([felder, auftrag] {
    const DokumentGriff dokument = dokumentOeffnen(felder);
    const DokumentGriff neu(FPDF_CreateNewDocument());
    {
      const FormularGriff formular(dokument.get());
      Schrift schrift(dokument.get(), {}, auftrag.zeichen());
      for (const int seite : auftrag.seiten) seiteAusfuellen(schrift, formular.get(), seite, auftrag);
    }
    const std::vector<int> seiten(auftrag.seiten.begin(), auftrag.seiten.end());
    if (!FPDF_ImportPagesByIndex(neu.get(), dokument.get(), seiten.data(), seiten.size(), 0))
      throw ZustandFehler("PDFium: import failed");
    return dokumentBytes(neu.get());
  });
  co_await imHintergrund([roh, gefuellt, auftrag] {
    PdfRoh seiten(gefuellt);
    if (!auftrag.texte.empty()) feldtexteEinsetzen(seiten);
    uebernehmen(*roh, seiten, auftrag);
    return true;
  });
}

}  // namespace ostrel
