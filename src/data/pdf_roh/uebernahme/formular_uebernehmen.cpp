// Form fields that a save brings back from the opened documents.
#include <algorithm>
#include <deque>
#include <unordered_map>

#include "data/pdf_roh/datei/pdf_aendern.h"
#include "data/pdf_roh/datei/pdf_stuecke.h"
#include "data/pdf_roh/datei/pdf_uebertrag.h"
#include "data/pdf_roh/uebernahme/quellen_uebernahme.h"

namespace ostrel {

namespace {

// A dictionary with /Kids but no /FT or /T still counts, as a field that only groups others; the
// test for /Type keeps out nodes such as those of the page tree, which have /Kids too.
bool istFeld(const PdfWert& objekt) {
  return objekt.istDict() && (objekt.hat("/FT") || objekt.hat("/T") || (objekt.hat("/Kids") && !objekt.hat("/Type")));
}

// What tells the widgets of one field apart: the names of their states, and their place.
std::string zustaende(const PdfObjekte& roh, const PdfWert& widget) {
  std::string text;
  for (const auto& [name, bild] : roh.dict(roh.dict(widget["/AP"])["/N"]).eintraege()) text += name;
  return text;
}
std::string ort(const PdfObjekte& roh, const PdfWert& widget) {
  return zustaende(roh, widget) + pdfWertText(roh.array(widget["/Rect"]));
}

// The fields of one opened document.
class Felder {
 public:
  Felder(PdfRoh& roh, const PdfDatei& quelle) : _roh(roh), _quelle(quelle), _kopien(roh, quelle) {}

  // Only notes the widget under its old field number; the list in the field is written by
  // kinderSetzen, which needs to know all widgets first. When the old number names no field, the
  // widget loses its /Parent and stands alone.
  void anschliessen(int widget, int dort) {
    if (!istFeld(_quelle.objekt(dort))) return _roh.setzen(widget, "/Parent", {});
    const int feld = kopie(dort);
    _roh.setzen(widget, "/Parent", PdfWert::verweis(feld));
    _widgets[dort].push_back(widget);
  }

  // Has to run after the last anschliessen, since it writes the /Kids of each copied field whole.
  // Subfields and widgets that came along are put back in their old order; old children that did
  // not make it into the new file drop out.
  void kinderSetzen() {
    for (const int dort : _reihe) {
      const std::vector<PdfWert> alte = _quelle.array(_quelle.objekt(dort)["/Kids"]).liste();
      std::vector<std::pair<size_t, int>> neue = unterfelder(alte);
      widgetsEinordnen(alte, _widgets[dort], neue);
      // Pairs sort by old position first. Positions 2 and 0 out of three old children come out as
      // 0, 2; a widget that was not recognised has position 3, the size of the old list, and goes
      // to the end.
      std::ranges::sort(neue);
      PdfWert feld = _roh.objekt(_kopien.hier(dort));
      std::vector<PdfWert> kinder, werte;
      const PdfWert optionen = _roh.array(feld["/Opt"]);
      for (const auto& [stelle, nummer] : neue) {
        kinder.push_back(PdfWert::verweis(nummer));
        // With old export values A, B, C and only the buttons at 2 and 0 left, the new list reads
        // A, C.
        werte.push_back(optionen[stelle]);
      }
      feld.setzen("/Kids", PdfWert::liste(std::move(kinder)));
      // The export values of buttons stand in the order of the buttons.
      if (_quelle.geerbt(_quelle.objekt(dort), "/FT").istName("/Btn") && optionen.size() == alte.size()) {
        feld.setzen("/Opt", PdfWert::liste(std::move(werte)));
      }
      _roh.setzen(_kopien.hier(dort), std::move(feld));
    }
  }

  // Fonts and defaults that fields without their own rely on. What the new form has already wins.
  void vorgabenMischen(PdfWert& form) {
    // The form is handed from source to source, so where two of them disagree, the earlier one
    // wins.
    const PdfWert alt = _quelle.dict(_quelle.katalog()["/AcroForm"]);
    for (const char* schluessel : {"/DA", "/Q", "/NeedAppearances"}) {
      if (!form.hat(schluessel)) form.setzen(schluessel, _kopien.kopie(_quelle.aufloesen(alt[schluessel])));
    }
    PdfWert ressourcen = _roh.dict(form["/DR"]);
    const PdfWert alteRessourcen = _quelle.dict(alt["/DR"]);
    for (const auto& [art, inhalt] : alteRessourcen.eintraege()) {
      // Merged name by name inside each kind of resource, so that one font the form already has
      // does not keep out the others.
      PdfWert neu = _roh.dict(ressourcen[art]);
      const PdfWert eintraege = _quelle.dict(inhalt);
      for (const auto& [name, wert] : eintraege.eintraege()) {
        if (!neu.hat(name)) neu.setzen(name, _kopien.kopie(wert));
      }
      ressourcen.setzen(art, std::move(neu));
    }
    form.setzen("/DR", std::move(ressourcen));
  }

 private:
  // The copy of a field, with all that are above it.
  int kopie(int dort) {
    std::vector<int> kette;
    // Climbs until there is no field, one that is copied already, or one that is in the chain,
    // which ends a circle of parents. For field 12 under 7 the chain is 12, 7.
    for (int n = dort; istFeld(_quelle.objekt(n)) && _kopien.hier(n) == 0 && std::ranges::find(kette, n) == kette.end();
         n = _quelle.objekt(n)["/Parent"].verweis()) {
      kette.push_back(n);
    }
    // From the top down, so that the parent has its new number before the child asks for it.
    for (; !kette.empty(); kette.pop_back()) {
      const int n = kette.back(), neu = _roh.neu();
      PdfWert feld = _quelle.objekt(n);
      const int eltern = _kopien.hier(feld["/Parent"].verweis());
      // /Parent counts in the old file and is set anew below; /Kids stays away until kinderSetzen.
      feld.entfernen("/Parent");
      feld.entfernen("/Kids");
      _kopien.zuordnen(n, neu);
      _reihe.push_back(n);
      feld = _kopien.kopie(feld);
      if (eltern != 0) feld.setzen("/Parent", PdfWert::verweis(eltern));
      _roh.setzen(neu, std::move(feld));
    }
    return _kopien.hier(dort);
  }

  std::vector<std::pair<size_t, int>> unterfelder(const std::vector<PdfWert>& alte) const {
    std::vector<std::pair<size_t, int>> felder;
    for (size_t i = 0; i < alte.size(); ++i) {
      if (const int n = _kopien.hier(alte[i].verweis())) felder.emplace_back(i, n);
    }
    return felder;
  }

  void widgetsEinordnen(const std::vector<PdfWert>& alte, const std::vector<int>& widgets,
                        std::vector<std::pair<size_t, int>>& neue) const {
    if (widgets.empty()) return;
    std::unordered_map<std::string, std::deque<size_t>> nachOrt, nachZustand;
    for (size_t i = 0; i < alte.size(); ++i) {
      const PdfWert kind = _quelle.aufloesen(alte[i]);
      nachOrt[ort(_quelle, kind)].push_back(i);
      nachZustand[zustaende(_quelle, kind)].push_back(i);
    }
    for (const int w : widgets) {
      const PdfWert widget = _roh.objekt(w);
      size_t stelle = alte.size();
      auto treffer = nachOrt.find(ort(_roh, widget));
      const bool amOrt = treffer != nachOrt.end();
      if (!amOrt) treffer = nachZustand.find(zustaende(_roh, widget));  // it was moved
      if (amOrt || treffer != nachZustand.end()) {
        // The last position stays in the queue: three equal widgets, from a page that is in the
        // new file several times, find positions 1 and 4 as 1, 4, 4.
        stelle = treffer->second.front();
        if (treffer->second.size() > 1) treffer->second.pop_front();
      }
      neue.emplace_back(stelle, w);
    }
  }

  PdfRoh& _roh;
  const PdfDatei& _quelle;
  PdfUebertrag _kopien;
  std::vector<int> _reihe;                             // fields copied, by their old numbers
  std::unordered_map<int, std::vector<int>> _widgets;  // new widgets by the old number of their field
};

// Holds the old parent's number as a plain integer between elternMerken and formulareUebernehmen,
// as a reference would be taken for one into the new file.
constexpr const char* ELTERN = "/OstrelEltern";

// Whether it names a field that does not know it: then the number counts in the file that it came from.
bool verwaist(const PdfObjekte& roh, const PdfWert& verweis, const PdfWert& widget) {
  if (!widget["/Parent"].istVerweis()) return false;
  const PdfWert geschwister = roh.array(roh.dict(widget["/Parent"])["/Kids"]);
  return std::ranges::find(geschwister.liste(), verweis) == geschwister.liste().end();
}

}  // namespace

void elternMerken(PdfRoh& roh) {
  for (const int n : roh.mitSchluessel("/Parent")) {
    PdfWert widget = roh.objekt(n);
    if (!widget["/Subtype"].istName("/Widget") || !verwaist(roh, PdfWert::verweis(n), widget)) continue;
    widget.setzen(ELTERN, widget["/Parent"].verweis());
    widget.entfernen("/Parent");
    roh.setzen(n, std::move(widget));
  }
}

void formulareUebernehmen(PdfRoh& roh, const SeitenHerkuenfte& seiten, const PdfQuellen& quellen) {
  const std::vector<int> nummern = roh.seitenNummern();
  if (nummern.size() != seiten.size()) throw PdfFormatFehler("Seitenzahl passt nicht");
  std::map<int, Felder> felder;
  PdfStuecke annotation;
  for (size_t i = 0; i < seiten.size(); ++i) {
    const auto quelle = seiten[i] ? quellen.find(seiten[i]->quelle) : quellen.end();
    const std::vector<PdfWert> annotationen = roh.array(roh.objekt(nummern[i])["/Annots"]).liste();
    for (const PdfWert& verweis : annotationen) {
      if (!verweis.istVerweis()) continue;
      roh.stuecke(verweis, annotation);
      if (!roh.istName(annotation, "/Subtype", "/Widget")) continue;
      const PdfWert widget = roh.aufloesen(verweis);
      // Made even when no widget is orphaned: fields that are one with their widget still need the
      // form defaults of their source.
      if (quelle != quellen.end()) felder.try_emplace(quelle->first, roh, *quelle->second);
      const int gemerkt = int(widget[ELTERN].ganz(0));
      if (gemerkt == 0 && !verwaist(roh, verweis, widget)) continue;
      const int eltern = gemerkt ? gemerkt : widget["/Parent"].verweis();
      // The mark goes in both cases below, so that it does not reach the saved file.
      roh.setzen(verweis.verweis(), ELTERN, {});
      if (quelle == quellen.end()) {
        roh.setzen(verweis.verweis(), "/Parent", {});
      } else {
        felder.at(quelle->first).anschliessen(verweis.verweis(), eltern);
      }
    }
  }
  if (felder.empty()) return;
  PdfWert form = roh.dict(roh.katalog()["/AcroForm"]);
  for (auto& [nummer, f] : felder) {
    f.kinderSetzen();
    f.vorgabenMischen(form);
  }
  roh.katalogSetzen("/AcroForm", std::move(form));
}

}  // namespace ostrel
