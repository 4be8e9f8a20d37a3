/*
 * Makes and changes immutable form fields, turns texts into their stored values and back, and
 * packs images and barcodes into text. Fields read from a file keep a snapshot of themselves,
 * against which later sizes and properties are compared. Changes work on a copy of the data and
 * end in ersetztDurch, which hands back the same object when nothing differs, so comparing
 * pointers tells whether something changed. Text comes in through passend; it goes out through
 * auswahlText for people and fuerAndere for other programs. Writer and reader of a packed text
 * share the prefixes at the top.
 */
#include "data/modell/formular/formular.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <unordered_map>

#include "grund/betrag.h"
#include "grund/json.h"
#include "grund/kamm.h"
#include "grund/text.h"
#include "grund/zahl.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

constexpr std::string_view JPEG = "jpeg:";
constexpr std::string_view INHALT = "#inhalt:";

// Digits only, and no more pixels than an image can have.
std::optional<int> pixelZahl(std::string_view text) {
  // Signs and blanks fail here, before the number is read, so the result is never negative; the
  // limit below is checked before the cast to int.
  if (text.empty() || text.find_first_not_of("0123456789") != std::string_view::npos) return {};
  const std::optional<long long> zahl = ganzLesen(text);
  if (!zahl || *zahl > 1'000'000) return {};
  return int(*zahl);
}

// A minus as word processors set it: the totals of other programs would not count the number.
std::string mitMinus(const std::string& text) {
  // A dash takes several bytes, hence strich.size(). "−5" becomes "-5", but a dash before
  // something that is no amount stays.
  for (const std::string_view strich : {"−", "–", "‒", "‐", "‑"})
    if (text.starts_with(strich) && betragLesen(text)) return "-" + text.substr(strich.size());
  return text;
}

bool traegtWert(const FormFeld& feld) {
  switch (feld.typ) {
    case FeldTyp::text:
    case FeldTyp::datum:
    case FeldTyp::kontrollkaestchen:
    case FeldTyp::optionsfeld:
    case FeldTyp::menue:
    case FeldTyp::liste:
      return !feld.kennwort;
    default:
      return false;
  }
}

}  // namespace

// The rows stand in the order of the enumerators; a new type needs a row at its place and a new
// array size, in the header as well.
const std::array<MitgliedTexte, 11>& texte(FeldTyp) {
  static constexpr std::array<MitgliedTexte, 11> tafel{{
      {"text", "", trSpaeter("Textfeld##Formular")},
      {"kontrollkaestchen", "", trSpaeter("Kontrollkästchen")},
      {"optionsfeld", "", trSpaeter("Optionsfeld")},
      {"menue", "", trSpaeter("Menü (Auswahlliste)")},
      {"liste", "", trSpaeter("Liste")},
      {"datum", "", trSpaeter("Datum")},
      {"unterschrift", "", trSpaeter("Unterschriftsfeld")},
      {"bild", "", trSpaeter("Bildfeld")},
      {"barcode", "", trSpaeter("Barcodefeld")},
      {"schaltflaeche", "", trSpaeter("Schaltfläche")},
      {"unbekannt", "", trSpaeter("Feld")},
  }};
  return tafel;
}

FeldGroesse vorgabeGroesse(FeldTyp typ) {
  switch (typ) {
    case FeldTyp::kontrollkaestchen:
    case FeldTyp::optionsfeld:
      return {14, 14};
    case FeldTyp::datum:
      return {90, 18};
    case FeldTyp::unterschrift:
      return {180, 40};
    case FeldTyp::bild:
      return {120, 90};
    case FeldTyp::barcode:
      return {90, 90};
    case FeldTyp::schaltflaeche:
      return {110, 24};
    default:
      return {160, 18};
  }
}

FormFeldPtr neuesFeld(FeldDaten daten) { return std::make_shared<const FormFeld>(std::move(daten)); }

FormFeldPtr gelesenesFeld(FeldDaten daten) {
  daten.neu = false;
  daten.umgebaut = false;
  // A gelesenerWert that is already set stays; where it differs from wert, geaendert() is true
  // from the start.
  if (daten.gelesenerWert.empty()) daten.gelesenerWert = daten.wert;
  daten.quellName = daten.name;
  daten.quellRechteck = daten.rechteck;
  // Cleared before the snapshot is taken, so that the snapshot has no source of its own and no
  // chain builds up.
  daten.quelle = nullptr;
  daten.quelle = neuesFeld(daten);
  return neuesFeld(std::move(daten));
}

FormFeldPtr FormFeld::ersetztDurch(FeldDaten neu) const {
  // The lock fails for an object that no shared_ptr owns; then a new one is made even without a
  // difference.
  if (neu == *this)
    if (FormFeldPtr selbst = weak_from_this().lock()) return selbst;
  return neuesFeld(std::move(neu));
}

FormFeldPtr FormFeld::verschoben(double dx, double dy) const {
  return kopie([&](FeldDaten& f) { f.rechteck = f.rechteck.verschoben(dx, dy); });
}

bool FormFeld::andersGross() const {
  if (typ == FeldTyp::bild || typ == FeldTyp::unterschrift) return false;  // the page stretches what only it has
  // Measured against the place where the pages show the field now, which mitText may have changed
  // since reading; a mere shift does not count.
  const PdfRechteck da = gezeigtBei();
  return !neu && (std::fabs(da.breite() - rechteck.breite()) > 0.01 || std::fabs(da.hoehe() - rechteck.hoehe()) > 0.01);
}

bool FormFeld::neuZuSetzen() const {
  // Half a point of leeway: from 100 to 100.4 wide the text stays, at 100.6 it is laid out again.
  if (quellRechteck && (std::fabs(rechteck.breite() - quellRechteck->breite()) > 0.5 ||
                        std::fabs(rechteck.hoehe() - quellRechteck->hoehe()) > 0.5))
    return true;
  const auto satz = [](const FormFeld& f) {
    return std::tuple(f.kennwort, f.ausrichtung, f.mehrzeilig, f.kamm, f.maxLaenge, f.formatArt, f.nachkomma, f.trenner,
                      f.waehrung, f.kommazahl);
  };
  return quelle && umgebaut && !wert.empty() && satz(*this) != satz(*quelle);
}

bool FormFeld::pflichtLeer() const {
  if (typ == FeldTyp::unterschrift && nurLesen) return false;  // it holds a signature, no text
  // A button that is not on holds "Off", which counts as empty just as blanks do.
  return pflicht && (wert == "Off" || getrimmt(wert).empty());
}

bool FormFeld::gewaehlt(size_t option) const {
  if (!mehrfach) return code(option) == wert;
  // Whole lines are compared, so the code "1" is not found in "10".
  const std::vector<std::string> alle = geteilt(wert, "\n");
  return std::ranges::find(alle, code(option)) != alle.end();
}

std::string FormFeld::nachWahl(size_t option) const {
  if (!mehrfach) return code(option);
  std::vector<std::string> werte;
  // Keeps what is chosen except `option`, and adds that one if it was not chosen. Of A, B, C with
  // A and C chosen, option 2 leaves A, option 1 gives A, B, C. The order is that of the choices,
  // and lines that are no choice drop out.
  for (size_t i = 0; i < optionen.size(); ++i)
    if (gewaehlt(i) != (i == option)) werte.push_back(code(i));
  return verbunden(werte, "\n");
}

TextFormat FormFeld::textFormat() const {
  return {.schrift = schriftart == "times"  ? TextSchrift::times
                     : schriftart == "cour" ? TextSchrift::courier
                                            : TextSchrift::helvetica,
          .fett = fett};
}

std::string FormFeld::auswahlText(const std::string& wert) const {
  if (codes.size() != optionen.size()) return wert;
  std::vector<std::string> texte;
  for (const std::string& einer : mehrfach ? geteilt(wert, "\n") : std::vector{wert}) {
    const auto da = std::ranges::find(codes, einer);
    texte.push_back(da == codes.end() ? einer : optionen[size_t(da - codes.begin())]);
  }
  return verbunden(texte, "\n");
}

std::string FormFeld::passend(const std::string& text) const {
  if (typ == FeldTyp::menue || typ == FeldTyp::liste) {
    std::vector<std::string> werte;
    for (const std::string& einer : mehrfach ? geteilt(text, "\n") : std::vector{text}) {
      // A code wins over a text: with the codes 1, 2 for the texts "2", "1", the entry "1" stays
      // 1. What is neither passes unchanged.
      const bool code = codes.size() != optionen.size() || std::ranges::count(codes, einer) > 0;
      const auto da = std::ranges::find(optionen, einer);
      werte.push_back(code || da == optionen.end() ? einer : codes[size_t(da - optionen.begin())]);
    }
    return verbunden(werte, "\n");
  }
  if (istAuswahl() && !zustand.empty() && text != "Off" && !text.starts_with('/')) return "/" + text;
  const bool eineZeile = (typ == FeldTyp::text && !mehrzeilig) || typ == FeldTyp::datum;
  if (!eineZeile) return text;
  std::string aus = text;
  // "\r\n" is replaced first, or it would leave two blanks. The ends are trimmed only where there
  // was a break.
  if (aus.find_first_of("\r\n\t") != std::string::npos) {
    for (const char* umbruch : {"\r\n", "\r", "\n", "\t"}) aus = ersetzt(aus, umbruch, " ");
    aus = getrimmt(aus);
  }
  // The form made for cells is taken only if it fits them; otherwise the text stays whole, with
  // its excess.
  if (const auto platz = size_t(zellen()); platz > 0)
    if (std::string dicht = fuerZellen(aus, platz); zuUtf32(dicht).size() <= platz) aus = std::move(dicht);
  // A dash in a password has to stay the character that was typed.
  return kennwort ? aus : mitMinus(aus);
}

std::string FormFeld::fuerAndere(const std::string& wert) const {
  if (!istAuswahl()) return wert;
  // With the state "/1" and the export value "Ja", "/1" gives "Ja", and "/2", the state of another
  // button, gives "Off". Without a state the value is itself an export value and passes.
  return wert == schaltwert() ? exportwert : zustand.empty() ? wert : "Off";
}

Json FormFeld::toJson() const {
  return {
      {"name", name},
      {"typ", nameVon(typ)},
      {"rechteck", {rechteck.links, rechteck.unten, rechteck.rechts, rechteck.oben}},
      {"wert", wert},
      {"exportwert", exportwert},
      {"optionen", optionen},
      {"mehrzeilig", mehrzeilig},
      {"pflicht", pflicht},
      {"berechnung", berechnung ? Json{{"art", berechnung->art}, {"felder", berechnung->felder}} : Json()},
      {"schriftgroesse", schriftgroesse},
      {"beschriftung", beschriftung},
      {"aktion", aktion},
  };
}

std::string optionscode(const std::string& option) {
  const auto betrag = betragLesen(option);
  if (!betrag) return option;
  const Betrag zahl = betrag->mit(Sprache::dezimalzeichen()[0]);
  // Dividing by 100 moves the point two places, hence two more decimals: "19 %" becomes 0.19.
  if (zahl.einheit == "%") return zahlText(zahl.wert / 100, zahl.stellen + 2);
  const bool nurFuerLeute = !zahl.einheit.empty() || option.find(',') != option.npos;
  return nurFuerLeute ? festText(zahl.wert, zahl.stellen) : option;
}

std::string optionspreis(const std::string& option) {
  constexpr std::string_view ZIFFERN = "0123456789";
  const std::string code = optionscode(option);
  const size_t ziffer = option.find_first_of(ZIFFERN);
  if (code != option || betragLesen(option) || ziffer == option.npos) return code;
  // In "Express 9,90 €" the first digit is at 8, the blank before it at 7, and the number ends at
  // 12. Cutting at the blank, not at the digit, keeps a currency sign that stands in front.
  const size_t blank = option.rfind(' ', ziffer), ende = option.find_first_not_of("0123456789.,'", ziffer);
  if (ende != option.npos && option.find_first_of(ZIFFERN, ende) != option.npos) return option;
  const std::string preis = option.substr(blank == option.npos ? 0 : blank + 1);
  const auto betrag = betragLesen(preis);
  // Without a unit the number may be anything: "Zimmer 12" stays whole, and so does "Rabatt 5 %".
  return betrag && !betrag->einheit.empty() && betrag->einheit != "%" ? optionscode(preis) : option;
}

std::string bildfeldWert(const Bytes& jpeg, int breite, int hoehe) {
  return std::string(JPEG) + std::to_string(breite) + "x" + std::to_string(hoehe) + ":" + base64(jpeg.text());
}

std::optional<BildfeldInhalt> bildfeldLesen(std::string_view wert) {
  if (!wert.starts_with(JPEG)) return {};
  wert.remove_prefix(JPEG.size());
  const size_t mal = wert.find('x'), ende = wert.find(':');
  // A missing x is npos and thus greater than ende, so the second comparison catches it, too.
  if (ende == std::string_view::npos || mal > ende) return {};
  const std::optional<int> breite = pixelZahl(wert.substr(0, mal));
  const std::optional<int> hoehe = pixelZahl(wert.substr(mal + 1, ende - mal - 1));
  if (!breite || !hoehe || ende + 1 == wert.size()) return {};
  std::optional<std::string> jpeg = base64Lesen(wert.substr(ende + 1));
  if (!jpeg) return {};
  return BildfeldInhalt{*breite, *hoehe, Bytes(std::move(*jpeg))};
}

std::string barcodeMarke(const FormFeld& feld) {
  // The kind comes first, then one field name on each line. The content follows in base64, so that
  // its own line breaks cannot pass for further lines.
  std::vector<std::string> zeilen{feld.beschriftung.empty() ? "qr" : feld.beschriftung};
  zeilen.insert(zeilen.end(), feld.optionen.begin(), feld.optionen.end());
  if (!getrimmt(feld.aktion).empty()) zeilen.push_back(std::string(INHALT) + base64(feld.aktion));
  return verbunden(zeilen, "\n");
}

BarcodeMarke barcodeMarkeLesen(std::string_view text) {
  const std::vector<std::string> zeilen = geteilt(text, "\n");
  BarcodeMarke marke;
  // zeilen[0] needs geteilt to yield at least one piece, even for an empty text. A blank first
  // line leaves the kind at "qr".
  if (std::string art = getrimmt(zeilen[0]); !art.empty()) marke.art = std::move(art);
  for (size_t i = 1; i < zeilen.size(); ++i) {
    if (zeilen[i].starts_with(INHALT)) {
      const std::optional<std::string> inhalt = base64Lesen(getrimmt(zeilen[i].substr(INHALT.size())));
      // Content that cannot be decoded or is not UTF-8 counts as none.
      marke.inhalt = inhalt && istUtf8(*inhalt) ? *inhalt : "";
    } else if (!getrimmt(zeilen[i]).empty()) {
      marke.felder.push_back(zeilen[i]);
    }
  }
  return marke;
}

std::string barcodeInhalt(const std::vector<FormFeldPtr>& felder, const FormFeld& feld) {
  if (!getrimmt(feld.aktion).empty()) return feld.aktion;
  const auto gewaehlt = [&](const std::string& name) {
    return feld.optionen.empty() || std::find(feld.optionen.begin(), feld.optionen.end(), name) != feld.optionen.end();
  };
  std::vector<std::string> werte;
  std::unordered_map<std::string, size_t> orte;  // by field name
  for (const FormFeldPtr& f : felder) {
    if (!traegtWert(*f) || !gewaehlt(f->name)) continue;
    // A button that is off gives an empty text but still takes a place, so the values behind it do
    // not move up.
    const std::string wert = !f->istAuswahl() || f->an() ? f->fuerAndere(f->wert) : "";
    // Fields of one name share the place of the first. With button A off and B on, the empty text
    // goes in first and B replaces it; of other types the first field counts.
    const auto [ort, neu] = orte.try_emplace(f->name, werte.size());
    if (neu)
      werte.push_back(wert);
    else if (f->typ == FeldTyp::optionsfeld && !wert.empty())
      werte[ort->second] = wert;  // the button that is on
  }
  return verbunden(werte, "\t");
}

}  // namespace ostrel
