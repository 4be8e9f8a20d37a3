/*
 * Edits what a barcode field encodes and checks that the chosen kind of code can hold it. A field
 * keeps its fixed content in aktion, the kind of code in beschriftung and the names of its source
 * fields in optionen, where an empty list means all fields. barcodeFeldDialog collects the names
 * on offer and opens the dialog; its fertig builds a changed copy, tests that copy, and either
 * answers with it or stays open with the reason. barcodeHindernis makes the test for field values
 * and can also be called on its own.
 */
#include "widgets/formular/barcode_dialog.h"

#include <algorithm>

#include "data/bilder/barcode_bild.h"
#include "grund/text.h"
#include "ui/fragebogen.h"

namespace ostrel {
namespace {

struct BarcodeFrage {
  FormFeldPtr feld;
  std::vector<FormFeldPtr> felder;
  std::vector<std::string> namen;  // of those whose values it can hold, each once
};

class BarcodeDialog : public Fragebogen<BarcodeFrage, FormFeldPtr> {
  TextSteuerung _inhalt;
  std::string _art, _fehler;
  std::vector<std::string> _gewaehlt;
  bool _alle = true;

  void start() override {
    const FormFeld& f = *frage().feld;
    _inhalt.setzen(f.aktion);
    // A field that names no kind yet starts as a QR code.
    _art = f.beschriftung.empty() ? "qr" : f.beschriftung;
    _gewaehlt = f.optionen;
    _alle = _gewaehlt.empty();
  }

  // Decides between the two modes: a content of nothing but blanks counts as none, and the field
  // values are encoded instead.
  bool fest() const { return !getrimmt(_inhalt.text()).empty(); }

  void fertig() {
    const FormFeldPtr neu = frage().feld->kopie([&](FeldDaten& f) {
      f.beschriftung = _art;
      f.aktion = fest() ? _inhalt.text() : "";
      f.optionen.clear();
      // Goes through the names on offer, not through the ticked ones, so the result has the order
      // of the document and drops names that no longer exist: with A, B, C on offer, ticking C and
      // then A gives A, C. With all fields chosen the list stays empty.
      for (const std::string& name : frage().namen)
        if (!_alle && std::ranges::count(_gewaehlt, name)) f.optionen.push_back(name);
    });
    std::string fehler;
    // The changed copy is tested, not the field as it was, because content, kind and sources may
    // all be new.
    if (!fest())
      fehler = barcodeHindernis(frage().felder, *neu);
    else if (!codeMoeglich(neu->aktion, _art))
      fehler = tr("Dieser Inhalt passt nicht in Code 128 (keine Umlaute, nur einfache Zeichen)");
    if (fehler.empty()) return antworten(neu);
    neuBauen([&] { _fehler = std::move(fehler); });
  }

  void waehlen(const std::string& name, bool an) {
    neuBauen([&] {
      // Erasing first keeps a name from being in the list twice, whatever state the tick reports.
      std::erase(_gewaehlt, name);
      if (an) _gewaehlt.push_back(name);
      _fehler.clear();
    });
  }

  Knoten bauen() override {
    Kinder k{Eingabe({.steuerung = _inhalt,
                      .beschriftung = tr("Inhalt (Text, Link oder Nummer)"),
                      .hilfe = tr("Leer lassen, um die Werte der Formularfelder zu codieren"),
                      .fehler = _fehler,
                      .mehrzeilig = true,
                      .zeilenMin = 1,
                      .zeilenMax = 4,
                      .anfangsFokus = true,
                      .beiAenderung = [this](std::string) { neuBauen([&] { _fehler.clear(); }); }})
                 .als("barcode_inhalt"),
             Segmente({.werte = {wahl("qr", "QR"), wahl("dataMatrix", "DataMatrix"), wahl("code128", "Code 128")},
                       .wert = _art,
                       .bei =
                           [this](std::string art) {
                             neuBauen([&] {
                               _art = art;
                               _fehler.clear();
                             });
                           }})
                 .als("barcode_art")};
    if (!fest()) {
      k.dazu(klein(
          tr("Der Code enthält die Werte der gewählten Felder, durch Tabulator getrennt. Code 128 nur ohne Umlaute")));
      k.dazu(haken("barcode_alle", tr("Alle Felder"), _alle));
      if (!_alle)
        for (const std::string& name : frage().namen)
          k.dazu(Haken({.text = name,
                        .an = std::ranges::count(_gewaehlt, name) > 0,
                        .bei = [this, name](bool an) { waehlen(name, an); }})
                     .als("barcode_feld_" + name));
    }
    return DialogRahmen({.titel = tr("Barcodefeld"),
                         .inhalt = Spalte(std::move(k), 10),
                         .knoepfe = {abbrechen(), bestaetigen("barcode_ok", tr("OK"), [this] { fertig(); })},
                         .breite = 440});
  }
};

bool hatWert(const FormFeld& f) {
  using enum FeldTyp;
  return f.typ == text || f.typ == datum || f.typ == menue || f.typ == liste || f.istAuswahl();
}

}  // namespace

std::string barcodeHindernis(const std::vector<FormFeldPtr>& felder, const FormFeld& barcode) {
  const std::string inhalt = barcodeInhalt(felder, barcode);
  // Without its tabs, a content made of separators alone is empty: the fields are just not filled
  // in, and no field is to blame.
  if (getrimmt(ersetzt(inhalt, "\t", "")).empty() || codeMoeglich(inhalt, barcode.beschriftung)) return {};
  for (const FormFeldPtr& f : felder) {
    const bool gemeint = barcode.optionen.empty() || std::ranges::count(barcode.optionen, f->name) > 0;
    // Passes over fields that cannot be to blame: those not chosen, those of a type without a
    // value, passwords, empty ones and options that are not switched on.
    if (!gemeint || !hatWert(*f) || f->kennwort || f->wert.empty() || (f->istAuswahl() && !f->an())) continue;
    // Values are tested one by one in document order, so the first that does not fit by itself is
    // the one named.
    if (!codeMoeglich(f->wert, barcode.beschriftung))
      return tr(
          "Der Wert des Feldes „{0}“ passt nicht in den Barcode „{1}“ (Code 128: keine Umlaute, nur einfache "
          "Zeichen)",
          {f->name, barcode.name});
  }
  // Reached when the whole does not fit although no value fails alone, which leaves the joint
  // length as the reason.
  return tr("Die Werte der Felder sind zusammen zu lang für den Barcode „{0}“", {barcode.name});
}

Aufgabe<std::optional<FormFeldPtr>> barcodeFeldDialog(FormFeldPtr feld, std::vector<FormFeldPtr> felder) {
  std::vector<std::string> namen;
  // Fields may share a name, as the options of one group do; it is offered once, at its first
  // place.
  for (const FormFeldPtr& f : felder)
    if (hatWert(*f) && std::ranges::find(namen, f->name) == namen.end()) namen.push_back(f->name);
  // The names are gathered before felder is moved away.
  return ausfuellen<BarcodeDialog>({std::move(feld), std::move(felder), std::move(namen)});
}

}  // namespace ostrel
