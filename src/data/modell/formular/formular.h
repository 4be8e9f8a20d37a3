// Form fields as the editor holds them: immutable values that remember how the file had them, so that saving can tell
// what changed. Beside them the text forms of image fields and barcodes, which travel in field values and private keys.
#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "data/modell/text/text_format.h"
#include "grund/aufzaehlung.h"
#include "grund/bytes.h"
#include "grund/geometrie.h"
#include "grund/json_vor.h"

namespace ostrel {

enum class FeldTyp {
  text,
  kontrollkaestchen,
  optionsfeld,
  menue,
  liste,
  datum,
  unterschrift,
  bild,
  barcode,
  schaltflaeche,
  unbekannt,
};
const std::array<MitgliedTexte, 11>& texte(FeldTyp);

struct FeldGroesse {
  double breite, hoehe;
};
FeldGroesse vorgabeGroesse(FeldTyp typ);  // of a new field, in points

// The value of a field worked out from others: `art` is "SUM", "PRD", "AVG", "MIN" or "MAX".
struct Berechnung {
  std::string art;
  std::vector<std::string> felder;
  bool operator==(const Berechnung&) const = default;
};

// What a check box or radio button shows in one of its states: operators of a content stream, within `kasten`.
struct Schalterbild {
  std::string inhalt;
  PdfRechteck kasten, urkasten{};  // what is shown of it, and the room for which it was drawn
  bool operator==(const Schalterbild&) const = default;
};

class FormFeld;
using FormFeldPtr = std::shared_ptr<const FormFeld>;  // compared by identity

// The fields of a form field. Build one with `neuesFeld({.name = …, .typ = …, .rechteck = …})`.
struct FeldDaten {
  std::string name;  // full name, its parts joined by "."
  FeldTyp typ = FeldTyp::text;
  PdfRechteck rechteck;
  // What the file keeps: of check boxes and radio buttons the `schaltwert` of the one that is on or "Off", of choices
  // the code (lists may have several, one on each line), of images `bildfeldWert`.
  std::string wert;
  std::string exportwert = "Ja";  // of a check box or radio button that is on
  std::string zustand;            // "/1": its state, where another button of the group has the same export value
  std::optional<Schalterbild> bildAn, bildAus;  // as the file draws it; none: as ours
  std::vector<std::string> optionen;            // choices; for a barcode the fields that it encodes (none: all)
  std::vector<std::string> codes;               // what the file keeps for each choice; empty: the choices themselves
  std::string standardwert;                     // taken by a form reset
  int drehung = 0;                              // of what it shows on its page: quarter turns, counterclockwise
  std::string hinweis;                          // tool tip
  std::string beschriftung;                     // caption of a push button; for a barcode its kind
  std::string aktion;  // "zuruecksetzen", "drucken", "url:…"; for a barcode its fixed content

  bool mehrzeilig = false;
  bool pflicht = false;
  bool nurLesen = false;
  bool kennwort = false;
  bool mehrfach = false;  // several entries of a list may be chosen
  bool kamm = false;      // the text is spread over `maxLaenge` equal cells
  bool ohneRechtschreibung = false;
  bool eigeneWorte = false;  // a menu that also takes what is none of its choices
  int maxLaenge = 0;         // in characters; 0: no limit
  int ausrichtung = 0;       // 0 left, 1 centred, 2 right
  int sichtbarkeit = 0;      // 0 visible, 1 hidden, 2 not printed, 3 only printed

  std::string formatArt;         // "", "euro", "prozent", "uhrzeit"; of dates what the file asks for, "mm/dd/yyyy"
  std::string zeitmuster;        // of times; empty: "HH:MM"
  std::optional<int> nachkomma;  // decimals of a number or amount
  int trenner = 3;       // as form scripts count: 0 1,234.50 · 1 1234.50 · 2 1.234,50 · 3 1234,50 · 4 1'234.50
  std::string waehrung;  // with the blank that parts it
  bool waehrungDavor = false;
  bool kommazahl = false;  // without a format, but counted: the file keeps "12.5" where "12,5" is typed
  std::optional<double> minimum;
  std::optional<double> maximum;
  std::optional<Berechnung> berechnung;
  bool fremdeRechnung = false;           // by a script of the form, which is not run
  std::vector<std::string> skriptZiele;  // fields that such scripts fill in when this one changes
  std::vector<std::string> blendetEin;   // hidden ones that may show then; a name stands for all fields below it, too

  std::string schriftart = "helv";  // "times", "cour"
  bool fett = false;
  double schriftgroesse = 0;             // in points; 0: automatic
  std::optional<uint32_t> schriftfarbe;  // all colours are ARGB
  std::optional<uint32_t> fuellfarbe;
  std::optional<uint32_t> rahmenfarbe;
  double rahmenbreite = 0.75;
  std::string rahmenart = "durchgehend";  // "gestrichelt", "ohne"

  // How the field came to be.
  bool neu = true;        // not in the file yet
  bool umgebaut = false;  // its properties were changed, so saving rebuilds its dictionary
  std::string gelesenerWert;
  bool uneinig = false;   // the file says several things: whichever holds has to be written
  std::string quellName;  // its name in the file; empty for new fields and copies
  std::string vorlage;    // of a copy: the field in the file whose settings it takes over, also those unknown here
  std::optional<PdfRechteck> quellRechteck;
  std::optional<PdfRechteck> mitText;  // where changed texts took it from there: so the pages show it
  FormFeldPtr quelle;                  // exactly as read; itself without a `quelle`

  bool operator==(const FeldDaten&) const = default;  // `quelle` counts by identity
};

FormFeldPtr neuesFeld(FeldDaten daten);
FormFeldPtr gelesenesFeld(FeldDaten daten);  // as a file holds it: remembers value, name and place as its origin

class FormFeld : public FeldDaten, public std::enable_shared_from_this<FormFeld> {
 public:
  explicit FormFeld(FeldDaten daten) : FeldDaten(std::move(daten)) {}

  // The field with some values changed: `feld->kopie([&](auto& f) { f.wert = "7"; })`.
  // The same object when nothing has changed.
  template <class F>
  FormFeldPtr kopie(F&& aendern) const {
    FeldDaten neu = *this;
    aendern(neu);
    return ersetztDurch(std::move(neu));
  }
  FormFeldPtr ersetztDurch(FeldDaten neu) const;
  FormFeldPtr verschoben(double dx, double dy) const;

  bool istAuswahl() const { return typ == FeldTyp::kontrollkaestchen || typ == FeldTyp::optionsfeld; }
  const std::string& schaltwert() const { return zustand.empty() ? exportwert : zustand; }
  bool an() const { return istAuswahl() && wert == schaltwert(); }
  bool gewaehlt(size_t option) const;
  std::string nachWahl(size_t option) const;  // the value then; where several may be chosen, one comes in or goes
  int zellen() const { return typ == FeldTyp::text && kamm && !mehrzeilig && !kennwort ? maxLaenge : 0; }
  TextFormat textFormat() const;
  bool zuSehen() const { return sichtbarkeit != 1 && sichtbarkeit != 3; }  // on the screen
  bool geaendert() const { return neu || uneinig || wert != gelesenerWert; }
  PdfRechteck gezeigtBei() const { return mitText.value_or(quellRechteck.value_or(rechteck)); }
  bool bewegt() const { return quellRechteck && !rechteck.ungefaehr(*quellRechteck, 0.01); }
  // Since its page was read: it stands elsewhere, or has another size.
  bool verlegt() const { return !neu && !rechteck.ungefaehr(gezeigtBei(), 0.01); }
  bool andersGross() const;
  bool neuZuSetzen() const;  // its text has to be laid out anew
  bool pflichtLeer() const;  // required, but nothing is filled in
  bool hatFormat() const { return nachkomma || !formatArt.empty() || minimum || maximum; }
  const std::string& code(size_t option) const {
    return codes.size() == optionen.size() ? codes[option] : optionen[option];
  }
  std::string auswahlText(const std::string& wert) const;  // what people read of a choice
  // The value that this text is for the field: choices may go by code or text, and what has one line has no breaks.
  std::string passend(const std::string& text) const;
  std::string fuerAndere(const std::string& wert) const;  // in exported data, sums and codes
  std::string leer() const {
    return istAuswahl() && standardwert.empty() ? "Off" : standardwert;
  }  // the value of an empty field

  Json toJson() const;
};

// What a file keeps for a new choice: other programs multiply by 0.19 where "19 %" is chosen, and add up "4.90" alone.
std::string optionscode(const std::string& option);
// Where a total counts the choice, "Express 9,90 €" stands for its price. With two numbers nobody can tell.
std::string optionspreis(const std::string& option);

struct BildfeldInhalt {
  int breite = 0, hoehe = 0;  // in pixels
  Bytes jpeg;
};
std::string bildfeldWert(const Bytes& jpeg, int breite, int hoehe);
std::optional<BildfeldInhalt> bildfeldLesen(std::string_view wert);

struct BarcodeMarke {
  std::string art = "qr";
  std::vector<std::string> felder;
  std::string inhalt;
  bool operator==(const BarcodeMarke&) const = default;
};
std::string barcodeMarke(const FormFeld& feld);
BarcodeMarke barcodeMarkeLesen(std::string_view text);
// What the barcode encodes: its fixed content, or the values of the other fields joined by tabs. Passwords stay out.
std::string barcodeInhalt(const std::vector<FormFeldPtr>& felder, const FormFeld& feld);

}  // namespace ostrel
