// Changes to the fields that a file has.
#include <tuple>

#include "data/modell/formular/formular_rechnen.h"
#include "data/pdf_roh/formular/acroform.h"

namespace ostrel::acroform {

using namespace feldbits;

// What each widget of a field has for itself. The editor has them in the order of the pages, too.
void AcroForm::widgetsAendern(const Feld& f) {
  const auto auftraege = auftrag.umgebauteFelder.find(f.name);
  if (auftraege == auftrag.umgebauteFelder.end()) return;
  // The walk follows the page order of `widgets`, not the order in `f.widgets`, and each widget of
  // the field takes the next entry of the editor. Both must keep the same order, or settings land
  // on the wrong widget. When the entries run out, the remaining widgets stay as they are.
  const std::unordered_set<int> eigene(f.widgets.begin(), f.widgets.end());
  auto neu = auftraege->second.begin();
  for (const int w : widgets) {
    if (!eigene.contains(w) || neu == auftraege->second.end()) continue;
    const FormFeld& feld = **neu++;
    if (!feld.quelle || feld.sichtbarkeit != feld.quelle->sichtbarkeit) {
      // Flags that have nothing to do with visibility survive: 132 with visibility 1 becomes 128
      // and then 134. A widget without /F counts as printable.
      const int64_t alt = roh.aufloesen(roh.objekt(w)["/F"]).ganz(4);
      roh.setzen(w, "/F", (alt & ~alleSichtbarkeitBits) | sichtbarkeitBits[std::clamp(feld.sichtbarkeit, 0, 3)]);
    }
    if (feld.typ == FeldTyp::schaltflaeche) druckknopfAendern(roh, w, feld);
    if (feld.istAuswahl() && feld.quelle && feld.exportwert != feld.quelle->exportwert)
      exportwertAendern(roh, f.nummer, w, feld.exportwert);
  }
}

// Whether `wert` means this button: names of states are UTF-8 or in the encoding of text strings, and the field may
// list other export values for its buttons.
bool AcroForm::passt(const Feld& f, int widget, const std::string& an, const std::string& wert) const {
  if (wert.starts_with('/')) return an == wert;  // the state itself, where several have one value
  const PdfWert feld = roh.objekt(f.nummer);
  const PdfWert optionen = roh.geerbt(feld, "/Opt");
  // /Opt goes by the position among /Kids. A field that is its own widget is not among them and
  // takes the first entry.
  if (optionen.istListe()) {
    const std::vector<PdfWert> kinder = roh.array(feld["/Kids"]).liste();
    const auto stelle = std::ranges::find(kinder, PdfWert::verweis(widget));
    const size_t i = stelle == kinder.end() ? 0 : size_t(stelle - kinder.begin());
    if (roh.aufloesen(optionen[i]).text() == wert) return true;
  }
  return pdfNamenText(an) == wert || pdfBytesText(std::string_view(an).substr(1)) == wert;
}

// Sets /AS of every widget and /V of the field together, so that exactly the chosen ones show
// their state. An empty value or "Off" switches all off. With buttons /A and /B and the value "B",
// the first gets /Off, the second /B, and the field /B.
void AcroForm::schalten(const Feld& f, const std::string& wert) {
  const bool an = !wert.empty() && wert != "Off", knopf = (bits(f.nummer) & radio) != 0;
  // Has to come before the search below, which passes over widgets without a state for "on".
  if (an && !knopf) {
    for (const int w : f.widgets) zustandErgaenzen(w, wert);
  }
  std::vector<int> gewaehlt;
  for (const int w : f.widgets) {
    const PdfWert name = zustandAn(w);
    if (an && !name.istNull() && passt(f, w, name.name(), wert)) gewaehlt.push_back(w);
  }
  // If no widget here means the value, a field of the same name may have it; then this one takes
  // over the value while its own widgets stay off.
  PdfWert zustand = an && gewaehlt.empty() ? zustandDerGleichen(f, wert) : aus;
  // A check box that is to be on, though its value is found nowhere, is switched on with all its
  // widgets. Radio buttons stay off instead, since it would be a guess which one is meant.
  if (an && !knopf && gewaehlt.empty() && zustand == aus) gewaehlt = f.widgets;
  for (const int w : f.widgets) {
    const bool dieser = std::ranges::find(gewaehlt, w) != gewaehlt.end();
    const PdfWert name = dieser ? zustandAn(w) : aus;
    if (dieser) zustand = name;
    roh.setzen(w, "/AS", name);
    if (w != f.nummer && roh.objekt(w).hat("/V")) roh.setzen(w, "/V", {});  // others would go by the old one
  }
  roh.setzen(f.nummer, "/V", zustand);
}

// Some programs make a field of each button or box of a group. Under one name all have one value, whichever is on.
PdfWert AcroForm::zustandDerGleichen(const Feld& f, const std::string& wert) const {
  // Compares the names as the file has them, not as they are called from now on. The first match
  // wins.
  for (const Feld& g : felder) {
    if (g.name != f.name) continue;
    for (const int w : g.widgets)
      if (const PdfWert name = zustandAn(w); !name.istNull() && passt(g, w, name.name(), wert)) return name;
  }
  return aus;
}

// A check box without appearances could not be switched on.
void AcroForm::zustandErgaenzen(int widget, const std::string& wert) {
  const std::optional<Groesse> g = groesse(roh, roh.objekt(widget));
  // Existing states are left alone; only a widget that has a place but no state for "on" gets
  // pictures.
  if (!g || !zustandAn(widget).istNull()) return;
  const FormFeldPtr feld = neuesFeld({.typ = FeldTyp::kontrollkaestchen});
  roh.setzen(widget, "/AP", schalterBilder(*feld, *g, zustandsname(wert)));
}

void AcroForm::bebildern(const Feld& f, const std::string& wert) {
  for (const int w : f.widgets) {
    PdfWert a = roh.objekt(w);
    const std::optional<Groesse> g = groesse(roh, a);
    // The marks are looked up through the parents, as they may stand at the field while the widget
    // has only its place. Widgets with neither mark keep their appearance.
    const bool barcode = !roh.geerbt(a, "/OstrelBarcode").istNull();
    if (!g || (!barcode && roh.geerbt(a, "/OstrelBildfeld").istNull())) continue;
    a.setzen("/AP", normal(bildAussehen(*g, wert)));
    roh.setzen(w, std::move(a));
    const auto marke = auftrag.barcodeMarken.find(f.name);
    if (barcode && marke != auftrag.barcodeMarken.end()) {
      // The mark is renewed where it stands: at the widget if that has one, else at the field.
      roh.setzen(roh.objekt(w).hat("/OstrelBarcode") ? w : f.nummer, "/OstrelBarcode", PdfWert::text(marke->second));
    }
  }
}

void AcroForm::signaturEntfernen(const Feld& f) {
  // The type may stand at the field or only at its widgets, so both are asked. The field needs at
  // least one widget here.
  if (!roh.geerbt(roh.objekt(f.nummer), "/FT").istName("/Sig") &&
      !roh.geerbt(roh.objekt(f.widgets.front()), "/FT").istName("/Sig")) {
    return;
  }
  // One empty picture serves all signature fields. Its own empty resources keep `bild` from
  // putting in the standard fonts.
  if (leer.istNull()) leer = bild({1, 1}, "", PdfWert::dict());
  roh.setzen(f.nummer, "/V", {});
  for (const int w : f.widgets) {
    roh.setzen(w, "/V", {});
    roh.setzen(w, "/AP", normal(leer));
  }
}

// It may stand above the field or in its places, too, and of a choice it belongs to one of the buttons.
void AcroForm::vorgabeEntfernen(const Feld& f) {
  const auto gegangen = [](const FormFeldPtr& neu) {
    return neu->quelle && !neu->quelle->standardwert.empty() && neu->standardwert.empty();
  };
  // `at` throws for a name without an entry, so this is only for fields that are being rebuilt.
  if (std::ranges::none_of(auftrag.umgebauteFelder.at(f.name), gegangen)) return;
  // Shared by all widgets: a common parent is cleared once, and a loop of parents ends.
  std::unordered_set<int> gesehen;
  for (const int w : f.widgets)
    for (int n = w; n != 0 && gesehen.insert(n).second; n = roh.objekt(n)["/Parent"].verweis())
      if (roh.objekt(n).hat("/DV")) roh.setzen(n, "/DV", {});
}

void AcroForm::umbauen(Feld& f, const FormFeld& neu) {
  // Must run before the field is copied below. It writes to the object directly, and storing a
  // copy made earlier would bring the old /DV back.
  vorgabeEntfernen(f);
  // Compares the given members with those the field had when it was read; without a source
  // everything counts as changed. What the user did not touch thus stays as the file has it.
  const auto anders = [&](auto... teile) { return !neu.quelle || ((neu.*teile != (*neu.quelle).*teile) || ...); };
  PdfWert feld = roh.objekt(f.nummer);
  const int64_t alteBits = bits(f.nummer);
  int64_t neueBits = alteBits;
  // Starts from the inherited flags and changes single bits, so flags that the editor does not
  // handle are kept.
  const auto bit = [&](Feldbit b, bool FeldDaten::*teil) {
    if (anders(teil)) neueBits = neu.*teil ? neueBits | b : neueBits & ~b;
  };
  const auto setzenOderEntfernen = [&](const char* schluessel, bool da, PdfWert wert) {
    feld.setzen(schluessel, da ? std::move(wert) : PdfWert());
  };
  bit(pflicht, &FeldDaten::pflicht);
  if (neu.typ == FeldTyp::text) {
    bit(mehrzeilig, &FeldDaten::mehrzeilig);
    bit(kennwort, &FeldDaten::kennwort);
    bit(ohneRechtschreibung, &FeldDaten::ohneRechtschreibung);
    bit(kamm, &FeldDaten::kamm);
    if (anders(&FormFeld::standardwert) && !neu.standardwert.empty())
      feld.setzen("/DV", PdfWert::text(dateiWert(neu, neu.standardwert)));
    if (anders(&FormFeld::maxLaenge)) setzenOderEntfernen("/MaxLen", neu.maxLaenge > 0, neu.maxLaenge);
    if (anders(&FormFeld::ausrichtung)) {
      // 0 is written too: it may have to hide an inherited one.
      feld.setzen("/Q", std::clamp(neu.ausrichtung, 0, 2));
    }
  }
  if ((neu.typ == FeldTyp::menue || neu.typ == FeldTyp::liste) && anders(&FormFeld::optionen, &FormFeld::codes)) {
    optionenAendern(roh, f.nummer, neu.optionen, neu.codes);
    // `optionenAendern` writes to the object itself, so the copy is fetched anew. Nothing is lost
    // by that: for a choice field nothing has been put into the copy so far, and the flags wait in
    // `neueBits`.
    feld = roh.objekt(f.nummer);
    if (feld["/DV"].istZeichenkette() && neu.quelle && neu.standardwert != neu.quelle->standardwert)
      feld.setzen("/DV", PdfWert::text(neu.standardwert));
  }
  if (neueBits != alteBits) feld.setzen("/Ff", neueBits);
  const std::string hinweis = getrimmt(neu.hinweis);
  if (!neu.quelle || hinweis != getrimmt(neu.quelle->hinweis)) {
    setzenOderEntfernen("/TU", !hinweis.empty(), PdfWert::text(hinweis));
  }
  skripteAendern(feld, neu);
  roh.setzen(f.nummer, std::move(feld));
  // Comes after the copy is stored, so that storing it cannot undo the renaming. A blank name
  // leaves the old one.
  if (!getrimmt(neu.name).empty() && neu.name != f.name) umbenennen(f, neu.name);
}

void AcroForm::skripteAendern(PdfWert& feld, const FormFeld& neu) {
  std::vector<std::pair<std::string, std::string>> aenderungen;  // an empty script removes the old one
  const FormFeld* alt = neu.quelle.get();
  if (!alt || alt->berechnung != neu.berechnung) aenderungen.emplace_back("/C", rechnung(neu));
  const FeldSkripte format = formatSkripte(neu);
  // A script that the new format does not have is passed on as empty and thereby removed.
  const auto uebernehmen = [&](const char* schluessel) {
    const auto s = std::ranges::find(format, schluessel, &std::pair<std::string, std::string>::first);
    aenderungen.emplace_back(schluessel, s == format.end() ? std::string() : s->second);
  };
  // Separator and currency count only when the field has a number format. Otherwise a change in
  // them alone would replace scripts that it does not affect.
  const auto zahl = [](const FormFeld& f) {
    return std::tuple(f.nachkomma, f.formatArt, f.nachkomma ? f.trenner : 0, f.nachkomma ? f.waehrung : std::string(),
                      f.kommazahl);
  };
  if (!alt || zahl(*alt) != zahl(neu)) {
    uebernehmen("/F");
    uebernehmen("/K");
  }
  if (!alt || alt->minimum != neu.minimum || alt->maximum != neu.maximum) uebernehmen("/V");
  if (aenderungen.empty()) return;
  // Only the listed keys are touched; other actions of the field remain.
  eintragAendern(roh, feld, "/AA", [&](PdfWert& aktionen) {
    for (const auto& [schluessel, js] : aenderungen) aktionen.setzen(schluessel, js.empty() ? PdfWert() : skript(js));
  });
  if (feld["/AA"].istDict() && feld["/AA"].size() == 0) feld.entfernen("/AA");
}

}  // namespace ostrel::acroform
