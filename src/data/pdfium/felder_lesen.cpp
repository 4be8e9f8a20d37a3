/*
 * Reads one widget of a form, with the levels above it, into a `FormFeld`. `lesen` gathers the
 * chain of parents, takes from it what all kinds share, and hands over to the reader for buttons,
 * choices or texts, which may correct the value once more. Where a file contradicts itself, the
 * pictures on the page help to decide; `gelesenerWert` then keeps what the file said, and
 * `uneinig` marks fields whose entries disagree. Answers about siblings are kept by the number of
 * their parent, those about scripts by their text. A reader therefore does not notice when the
 * file changes after it has asked.
 */
#include "data/pdfium/felder_lesen.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <map>
#include <utility>

#include "data/modell/formular/formular_rechnen.h"
#include "data/modell/formular/formular_skripte.h"
#include "data/modell/text/text_aenderung.h"
#include "data/pdf_roh/datei/pdf_parser.h"
#include "data/pdf_roh/formular/feld_umbau.h"
#include "data/pdf_roh/formular/feldbits.h"
#include "data/pdf_roh/formular/feldschrift.h"
#include "data/pdf_roh/formular/pdf_skripte.h"
#include "data/pdf_roh/inhalt/gemalter_text.h"
#include "data/pdfium/rohe_seite.h"
#include "grund/betrag.h"
#include "grund/text.h"

namespace ostrel {
namespace {

// Ends the climb in files whose "/Parent" entries run in a circle.
constexpr size_t laengsteKette = 64;
constexpr size_t laengsterText = 1 << 20;

using namespace feldbits;

// The first flag that matches decides: 4 gives 0, seen and printed; no flags give 2, seen but not
// printed; 36, which is 32 and 4, gives 3.
int sichtbarkeit(int64_t flags) {
  if (flags & 2) return 1;   // hidden
  if (flags & 32) return 3;  // only printed
  return flags & 4 ? 0 : 2;
}

std::string gezeigterText(const PdfObjekte& roh, const PdfWert& widget, Schriftkunde* kunde = nullptr) {
  const PdfWert bild = roh.dict(widget["/AP"])["/N"];
  InhaltSchriften schriften;
  // Only a single stream can be read as text. Buttons have one picture for each state instead, and
  // give an empty text here.
  if (!roh.aufloesen(bild).istStrom()) return "";
  return gemalterText(roh, *strominhaltLesen(roh, bild, {}, schriften), {}, kunde);
}

// From 0 to 1, by the letters both have, whatever their order; spaces and line breaks do not
// count. "Ana" for "Anna" shares three letters: 0.99 * 2 * 3 / 7, about 0.85.
double anteilAn(const std::string& gezeigt, const std::string& text) {
  const auto zeichen = [](const std::string& t) {
    std::u32string aus = zuUtf32(t);
    std::erase_if(aus, [](char32_t c) { return c == ' ' || c == '\n'; });
    return aus;
  };
  constexpr double IN_ANDERER_FOLGE = 0.99;  // "12.01." for "21.01."
  std::u32string soll = zeichen(text), ist = zeichen(gezeigt), beide;
  // Two empty texts end here as well, so the division below has no zero under it.
  if (soll == ist) return 1;
  std::ranges::sort(soll);
  std::ranges::sort(ist);
  std::ranges::set_intersection(soll, ist, std::back_inserter(beide));
  return IN_ANDERER_FOLGE * 2 * double(beide.size()) / double(soll.size() + ist.size());
}

}  // namespace

struct Feldleser::Feld {
  std::vector<PdfWert> stufen;  // from the widget upwards
  // Runs beside `stufen`: the same index means the same level. A 0 stands for a level that has no
  // number to be found by.
  std::vector<int> nummern;
  std::string name;
  int64_t bits = 0;

  const PdfWert& widget() const { return stufen.front(); }
  bool hat(Feldbit bit) const { return (bits & bit) != 0; }
};

Feldleser::Feldleser(const PdfObjekte& roh, bool mitSkripten) : _roh(roh), _mitSkripten(mitSkripten) {}

// The order matters: the value is read before the kind is known, and the readers for each kind
// then work on `daten.wert`. Gives nothing for fields without a name or of an unknown kind.
FormFeldPtr Feldleser::lesen(const PdfWert& widget, int nummer, PdfPunkt ursprung) {
  const Feld feld = feldVon(widget, nummer);
  if (feld.name.empty()) return nullptr;
  FeldDaten daten{.name = feld.name, .rechteck = rechteckLesen(_roh, widget, ursprung)};
  daten.pflicht = feld.hat(Feldbit::pflicht);
  daten.nurLesen = feld.hat(Feldbit::nurLesen);
  daten.sichtbarkeit = sichtbarkeit(_roh.wert(widget, "/F").ganz(0));
  daten.hinweis = text(feld, "/TU");
  schriftLesen(feld, daten);
  daten.wert = wert(feld);
  if (auto neuer = neuererWert(feld, daten.wert)) {  // it is to stand in the field, and in all its places
    // An old value that was empty is kept as a space, so that `gelesenerWert` is not empty where
    // the two differ.
    daten.gelesenerWert = daten.wert.empty() ? " " : daten.wert;
    daten.wert = std::move(*neuer);
  }
  // Values of single places go: others would draw them when the field has a new one.
  daten.uneinig = !feld.widget().hat("/T") && feld.widget().hat("/V");

  const PdfWert art = eintrag(feld, "/FT");
  if (art.istName("/Btn")) {
    if (feld.hat(druckknopf)) {
      knopfLesen(feld, daten);
    } else {
      schalterLesen(feld, daten);
    }
  } else if (art.istName("/Ch")) {
    auswahlLesen(feld, daten);
  } else if (art.istName("/Tx")) {
    textfeldLesen(feld, daten);
  } else if (art.istName("/Sig")) {
    daten.typ = FeldTyp::unterschrift;
    daten.nurLesen = daten.nurLesen || _roh.dict(eintrag(feld, "/V")).hat("/Contents");  // signed already
    daten.uneinig = false;  // many signers write it into both: nothing is drawn over a signature
  } else {
    return nullptr;
  }
  // Comes after the kind is settled, as push buttons do not report which fields their scripts
  // fill, only which ones they show.
  if (_mitSkripten) {
    Wirkung w = wirkung(feld);
    if (daten.typ != FeldTyp::schaltflaeche) daten.skriptZiele = std::move(w.fuellt);
    daten.blendetEin = std::move(w.zeigt);
  }
  return gelesenesFeld(std::move(daten));
}

Feldleser::Feld Feldleser::feldVon(const PdfWert& widget, int nummer) const {
  Feld feld{.name = _roh.feldname(widget)};
  PdfWert stufe = widget;
  while (!stufe.istNull() && feld.stufen.size() < laengsteKette) {
    feld.stufen.push_back(stufe);
    feld.nummern.push_back(nummer);
    // Both lines read the "/Parent" of the level just stored, so the number has to be taken before
    // `stufe` moves on.
    nummer = stufe["/Parent"].verweis();
    stufe = _roh.dict(stufe["/Parent"]);
  }
  // Needs the finished chain, since the flags may stand at a parent.
  feld.bits = eintrag(feld, "/Ff").ganz(0);
  return feld;
}

// The nearest level wins. A null entry passes the question on to the parent, but an empty text is
// an answer and ends the search.
PdfWert Feldleser::eintrag(const Feld& feld, std::string_view schluessel) const {
  for (const PdfWert& stufe : feld.stufen) {
    PdfWert wert = _roh.wert(stufe, schluessel);
    if (!wert.istNull()) return wert;
  }
  return {};
}

void Feldleser::schriftLesen(const Feld& feld, FeldDaten& daten) const {
  const Feldschrift schrift = feldschriftLesen(_roh, feld.widget());
  daten.schriftart = schrift.schrift == TextSchrift::times     ? "times"
                     : schrift.schrift == TextSchrift::courier ? "cour"
                                                               : "helv";
  daten.fett = schrift.fett;
  daten.schriftgroesse = schrift.groesse;
  // Opaque black is not stored, so `schriftfarbe` is set only for a colour of its own.
  if (schrift.farbe != 0xFF000000) daten.schriftfarbe = schrift.farbe;
  const PdfWert merkmale = _roh.wert(feld.widget(), "/MK"), rand = _roh.wert(feld.widget(), "/BS");
  daten.drehung = viertel(_roh.wert(merkmale, "/R"));
  daten.fuellfarbe = farbeLesen(_roh, _roh.wert(merkmale, "/BG").liste());
  daten.rahmenfarbe = farbeLesen(_roh, _roh.wert(merkmale, "/BC").liste());
  daten.rahmenbreite = _roh.wert(rand, "/W").zahl(1);
  // Judged by the width in the file, before that is replaced below: a border needs both a colour
  // and a width above 0.
  const bool ohne = !daten.rahmenfarbe || daten.rahmenbreite <= 0;
  daten.rahmenart = ohne ? "ohne" : _roh.wert(rand, "/S").istName("/D") ? "gestrichelt" : "durchgehend";
  if (ohne) daten.rahmenbreite = 0.75;
  // The form's own "/Q" counts only if no level of the field has one. What is out of range moves
  // to the nearest end: 5 becomes 2, -1 becomes 0.
  PdfWert ausrichtung = eintrag(feld, "/Q");
  if (ausrichtung.istNull()) ausrichtung = _roh.wert(_roh.dict(_roh.katalog()["/AcroForm"]), "/Q");
  daten.ausrichtung = int(std::clamp(std::round(ausrichtung.zahl(0)), 0.0, 2.0));
}

std::string Feldleser::text(const Feld& feld, std::string_view schluessel) const {
  return textVon(eintrag(feld, schluessel));
}

std::string Feldleser::textVon(const PdfWert& wert) const {
  // Long texts may stand in a stream instead of a string. One that `stromDaten` does not deliver
  // within the limit reads as empty.
  if (!wert.istStrom()) return mitZeilenenden(wert.text());
  const std::optional<Bytes> bytes = _roh.stromDaten(wert, laengsterText);
  return bytes ? mitZeilenenden(pdfBytesText(bytes->text())) : std::string();
}

// The nearest level that has a script for the event wins. "/V" and "/F" are events in "/AA" here,
// not the field's value or flags.
std::string Feldleser::skript(const Feld& feld, std::string_view ereignis) const {
  for (const PdfWert& stufe : feld.stufen)
    if (auto text = skriptText(_roh, _roh.wert(_roh.dict(stufe["/AA"]), ereignis))) return std::move(*text);
  return {};
}

Feldleser::Wirkung Feldleser::wirkung(const Feld& feld) {
  constexpr size_t laengstes = 100'000;
  constexpr std::array EREIGNISSE{"/K", "/V", "/C", "/Bl", "/D", "/U"};
  std::string alle;
  // The line break keeps a comment at the end of one script from swallowing the start of the next.
  for (const char* ereignis : EREIGNISSE) alle += skript(feld, ereignis) + "\n";
  alle += skriptText(_roh, eintrag(feld, "/A")).value_or("");
  Wirkung aus;
  // Longer scripts are not searched; the actions further down, which show fields without a script,
  // still are.
  if (!getrimmt(alle).empty() && alle.size() <= laengstes) {
    // Read once for each reader, and only when the first field with a script turns up.
    if (!_funktionen) _funktionen = skriptfunktionen(formularSkripteAus(_roh).js);
    // The key is the text without the added functions, so it must be stored before `alle` is
    // moved. Fields with the same scripts are searched only once.
    const auto [da, erstmals] = _wirkungen.try_emplace(alle);
    if (erstmals) {
      alle = mitFunktionen(std::move(alle), *_funktionen);
      da->second = {geschriebeneFelder(alle), eingeblendeteFelder(alle)};
    }
    aus = da->second;
  }
  // Unlike `skript`, this asks all levels, not just the nearest one with an entry.
  for (const PdfWert& stufe : feld.stufen) {
    einblendungen(_roh.dict(stufe["/A"]), aus.zeigt);
    for (const char* ereignis : EREIGNISSE) einblendungen(_roh.dict(_roh.dict(stufe["/AA"])[ereignis]), aus.zeigt);
  }
  // Done on the copy: the stored result also serves other fields with the same script, and for
  // those this name is a true target.
  std::erase(aus.fuellt, feld.name);
  return aus;
}

// Fields can be shown without a script, too.
void Feldleser::einblendungen(const PdfWert& aktion, std::vector<std::string>& namen) const {
  // An action without "/H" hides its fields. Only an explicit false shows them.
  if (!aktion["/S"].istName("/Hide") || _roh.wert(aktion, "/H").istNull() || _roh.wert(aktion, "/H").wahr()) return;
  const PdfWert ziele = _roh.wert(aktion, "/T");
  // "/T" may be one target or a list, and each is a name or the field itself. A single one is
  // wrapped so that both go the same way.
  for (const PdfWert& z : ziele.istListe() ? ziele.liste() : std::vector{aktion["/T"]}) {
    const PdfWert ziel = _roh.aufloesen(z);
    std::string name = ziel.istZeichenkette() ? ziel.text() : _roh.feldname(ziel);
    if (!name.empty()) namen.push_back(std::move(name));
  }
}

// The field has the value. Places that some programs give one of their own count only where it has none: then they are
// what the page shows.
std::string Feldleser::wert(const Feld& feld) const {
  PdfWert wert;
  bool benannt = false;
  // Levels below the first "/T" are mere places, and their values are passed over. From the named
  // level upwards the nearest value counts.
  for (const PdfWert& stufe : feld.stufen) {
    benannt = benannt || stufe.hat("/T");
    if (benannt && wert.istNull()) wert = _roh.wert(stufe, "/V");
  }
  // An empty text counts as no value here, so that what a single place says can step in.
  if (wert.istNull() || (wert.istZeichenkette() && wert.text().empty())) wert = eintrag(feld, "/V");
  return gewaehlte(wert, feld.hat(mehrfach));
}

// How much of what a place shows is this value: pictures of other programs may lack some letters, and some show the
// code of a choice.
double Feldleser::gezeigterAnteil(const Feld& feld, const std::string& gezeigt, const std::string& wert) const {
  if (!eintrag(feld, "/FT").istName("/Ch")) return anteilAn(gezeigt, wert);
  FeldDaten auswahl;
  auswahlLesen(feld, auswahl);
  // The better of code and text: for a choice with the code "DE" and the text "Germany", a page
  // showing "Germany" fits the code badly and the text fully.
  return std::max(anteilAn(gezeigt, wert), anteilAn(gezeigt, FormFeld(std::move(auswahl)).auswahlText(wert)));
}

// What this place says otherwise than its field, and shows.
std::optional<std::string> Feldleser::hiesigerWert(const Feld& feld, const PdfWert& widget) const {
  // `widget` may be a sibling of the one in `feld`, but must have the same parent: `stufen[1]` is
  // read without asking, and `neuererWert` sees to it that there is one.
  if (widget.hat("/T") || !widget.hat("/V")) return {};
  const std::string oben = gewaehlte(_roh.wert(feld.stufen[1], "/V"), feld.hat(mehrfach));
  std::string hier = gewaehlte(_roh.wert(widget, "/V"), feld.hat(mehrfach));
  // Where no level above has a "/V", there is nothing to weigh against, and the place's own value
  // counts unless it is empty.
  const bool nurHier =
      std::none_of(feld.stufen.begin() + 1, feld.stufen.end(), [](const PdfWert& s) { return s.hat("/V"); });
  if (nurHier) return hier.empty() ? std::nullopt : std::optional(std::move(hier));
  if (hier == oben) return {};
  if (!_roh.wert(_roh.dict(widget["/AP"]), "/N").istStrom()) return hier;  // who wrote it took the old picture away
  Schriftkunde kunde;
  const std::string gezeigt = gezeigterText(_roh, widget, &kunde);
  const double anteil = gezeigterAnteil(feld, gezeigt, hier), alter = gezeigterAnteil(feld, gezeigt, oben);
  // Who writes Cyrillic names here draws them in a font that does not always tell its letters, or has none of them.
  // Lists show all entries.
  const bool liste = eintrag(feld, "/FT").istName("/Ch") && !feld.hat(aufklappend);
  const bool ohneBuchstaben = !winAnsiReicht(hier) && (alter == 0 || oben.empty());
  // A tie leaves the field's value. With "21.01." on the page and here but "12.01." in the field
  // it is 1 against 0.99, so this place is newer.
  const bool neuer = liste || !kunde.ascii || ohneBuchstaben || anteil > alter;
  return neuer ? std::optional(std::move(hier)) : std::nullopt;
}

// Some programs write what people type into the one place where they typed it, and leave the field's own value. The
// page tells which of both is newer.
std::optional<std::string> Feldleser::neuererWert(const Feld& feld, const std::string& wert) {
  const PdfWert art = eintrag(feld, "/FT");
  if (feld.widget().hat("/T") || feld.stufen.size() < 2 || (!art.istName("/Tx") && !art.istName("/Ch"))) return {};
  // This place is asked first; its siblings only count when it has nothing of its own to say.
  std::optional<std::string> neuer = hiesigerWert(feld, feld.widget());
  if (!neuer && feld.nummern[1] != 0) {
    constexpr size_t MEISTE = 1000;  // places that are asked
    // The siblings are asked once for each parent. Later calls find the entry there, get an empty
    // `orte`, skip the loop and use the stored answer.
    const auto [da, erstmals] = _neuere.try_emplace(feld.nummern[1]);
    const PdfWert orte = erstmals ? _roh.array(feld.stufen[1]["/Kids"]) : PdfWert();
    for (size_t i = 0; i < std::min(orte.size(), MEISTE); ++i) {
      const auto dort = hiesigerWert(feld, _roh.dict(orte[i]));
      // Places that say nothing do not disturb: "A", nothing and "A" give "A". "A" and "B" give
      // nothing, and the field's value stays.
      const bool einig = !dort || !da->second || *dort == *da->second;
      if (dort) da->second = dort;
      if (einig) continue;
      da->second.reset();  // each place says something else
      break;
    }
    neuer = da->second;
  }
  // Nothing is newer only if the field itself has this value, too. One that `wert` took from a
  // single place is still returned, so that it gets into the field.
  const bool steht = neuer == wert && neuer == gewaehlte(_roh.wert(feld.stufen[1], "/V"), feld.hat(mehrfach));
  return steht ? std::nullopt : neuer;
}

// Several choices become one text with a line for each. If the field allows only one, the first of
// the list counts.
std::string Feldleser::gewaehlte(const PdfWert& wert, bool mehrere) const {
  if (!wert.istListe()) return textVon(wert);
  std::vector<std::string> werte;
  for (const PdfWert& einer : wert.liste()) werte.push_back(_roh.aufloesen(einer).text());
  if (!mehrere) werte.resize(std::min<size_t>(werte.size(), 1));
  return verbunden(werte, "\n");
}

// ---------------------------------------------------------------- buttons

void Feldleser::knopfLesen(const Feld& feld, FeldDaten& daten) const {
  // Image fields and barcodes are push buttons in the file as well; entries of our own tell them
  // apart, and without those it is a plain button.
  daten.typ = FeldTyp::schaltflaeche;
  if (text(feld, "/OstrelBildfeld") == "1") {
    daten.typ = FeldTyp::bild;
    // An image field counts as filled when its picture draws on at least one "/XObject".
    const PdfWert bild = _roh.wert(_roh.wert(feld.widget(), "/AP"), "/N");
    const PdfWert inhalt = bild.istStrom() ? _roh.wert(bild.stromDict(), "/Resources") : PdfWert();
    if (!_roh.dict(_roh.wert(inhalt, "/XObject")).eintraege().empty())
      daten.wert = "jpeg";  // so that it can be emptied
  } else if (const std::string marke = text(feld, "/OstrelBarcode"); !marke.empty()) {
    BarcodeMarke barcode = barcodeMarkeLesen(marke);
    daten.typ = FeldTyp::barcode;
    // Lifts the flag that was read from the file for all kinds before.
    daten.nurLesen = false;
    daten.beschriftung = std::move(barcode.art);
    daten.aktion = std::move(barcode.inhalt);
    daten.optionen = std::move(barcode.felder);
  } else {
    daten.aktion = text(feld, "/OstrelAktion");
    if (daten.aktion.empty()) daten.aktion = knopfartLesen(_roh, feld.widget());
    daten.beschriftung = _roh.wert(_roh.wert(feld.widget(), "/MK"), "/CA").text();
    if (daten.beschriftung.empty()) daten.beschriftung = text(feld, "/OstrelBeschriftung");
  }
}

void Feldleser::schalterLesen(const Feld& feld, FeldDaten& daten) {
  const Auswahl& gruppe = auswahl(feld);
  daten.typ = feld.hat(radio) ? FeldTyp::optionsfeld : FeldTyp::kontrollkaestchen;
  // Must be known before `schaltwert`, which falls back on it when the group is not told apart by
  // states.
  daten.exportwert = exportwert(feld, gruppe);
  const std::string an = zustandAn(feld.widget());
  if (gruppe.nachZustand) daten.zustand = an;
  const std::string& schaltwert = daten.zustand.empty() ? daten.exportwert : daten.zustand;
  // Buttons that share a field share its value, whichever of them is on.
  daten.wert = istAn(feld) ? schaltwert : gruppe.wert.empty() ? "Off" : gruppe.wert;
  // The value read goes into `gelesenerWert`, while the field counts as off in all its places.
  if (gruppe.widerrufen) daten.gelesenerWert = std::exchange(daten.wert, "Off");
  daten.uneinig = daten.uneinig || gruppe.widerrufen || sagtAnderes(feld, gruppe);
  // Some programs name a state that has no picture: the box is empty on the page, and on as far as others read it. Then
  // the file is to say what the page shows.
  const PdfWert zustand = _roh.wert(feld.widget(), "/AS");
  if (daten.wert == "Off" && !an.empty() && zustand.istName() && !zustand.istName("/Off") && !zustand.istName(an))
    daten.gelesenerWert = pdfNamenText(zustand.name());
  else if (daten.wert == "Off" && !gruppe.fremderZustand.empty())  // pages may have come without the chosen button
    daten.gelesenerWert = gruppe.fremderZustand;
  // The default names a state in the file, but is kept in the same terms as `wert`, so that the
  // two can be compared.
  if (!an.empty() && eintrag(feld, "/DV").istName(an)) daten.standardwert = schaltwert;
  daten.bildAn = schalterbild(feld.widget(), an);
  daten.bildAus = schalterbild(feld.widget(), "/Off");
}

// The field's value is not what its buttons show: programs that read values alone would go by that.
bool Feldleser::sagtAnderes(const Feld& feld, const Auswahl& auswahl) const {
  const std::string an = zustandAn(feld.widget());
  const bool einzeln = auswahl.stellen.empty();
  const std::string gezeigt = !einzeln ? auswahl.zustand : istAn(feld) ? an : "";
  // Buttons of a group have their value at the parent, a single one has it in the widget.
  const PdfWert wert = _roh.wert(feld.stufen[einzeln ? 0 : 1], "/V");
  // "/Off" counts as nothing said. A box that shows "/Yes" while its value is "/Off" therefore
  // differs: "/Yes" against an empty name.
  const std::string gesagt = wert.istName("/Off") ? "" : wert.name();
  if (einzeln && gezeigt.empty() && gesagt != an) return false;  // each button a field of its own: another one is on
  return !an.empty() && gesagt != gezeigt;
}

// Nothing for one that needs letters, pictures or patterns of the file.
std::optional<Schalterbild> Feldleser::schalterbild(const PdfWert& widget, const std::string& zustand) const {
  constexpr size_t laengstes = 4000;
  const PdfWert bilder = _roh.wert(_roh.wert(widget, "/AP"), "/N"), bild = _roh.wert(bilder, zustand);
  // A missing picture for "on" gives nothing, but a missing one for "/Off" is normal and means an
  // empty box.
  if (!bilder.istDict() || (zustand != "/Off" && !bild.istStrom())) return {};
  if (!bild.istStrom()) return Schalterbild{};  // it shows nothing then
  const std::optional<Bytes> inhalt = _roh.stromDaten(bild, laengstes);
  if (!inhalt) return {};
  const PdfWert dict = bild.stromDict(), schriften = _roh.wert(_roh.wert(dict, "/Resources"), "/Font");
  // The blanks around each command make whole names match, so that a "T" is not found within "Tj".
  constexpr std::string_view MALT = " f F f* B B* b b* S s Tj TJ ";
  bool malt = false;
  PdfParser befehle(inhalt->text());
  for (PdfBefehl b; befehle.befehl(b);) {
    malt = malt || MALT.find(" " + b.name + " ") != std::string_view::npos;
    if (b.name == "Do" || b.name == "sh" || b.name == "BI") return {};
    if (b.name != "Tf" || b.werte.empty()) continue;
    const PdfWert schrift = _roh.wert(schriften, b.werte[0].name());
    // Other fonts would need the file to be drawn with. ZapfDingbats passes, as does "/ZaDb" where
    // the resources do not list it.
    if (!schrift.istNull() && !_roh.wert(schrift, "/BaseFont").istName("/ZapfDingbats")) return {};
    if (schrift.istNull() && b.werte[0].name() != "/ZaDb") return {};
  }
  // Commands that only set colours or paths leave nothing on the page, so this is an empty picture
  // and not an unknown one.
  if (!malt) return Schalterbild{};
  // `rechteckLesen` looks for a "/Rect", so the box is handed over under that name.
  const auto kasten = [&](const char* schluessel) {
    return rechteckLesen(_roh, PdfWert::dict({{"/Rect", _roh.wert(dict, schluessel)}}), {});
  };
  return Schalterbild{std::string(inhalt->text()), kasten("/BBox"),
                      kasten(dict.hat("/OstrelBBox") ? "/OstrelBBox" : "/BBox")};
}

// The name of the state in which a button is on, as the file has it; empty without an appearance for it.
std::string Feldleser::zustandAn(const PdfWert& widget) const {
  const PdfWert bilder = _roh.wert(_roh.wert(widget, "/AP"), "/N");
  const PdfWert zustand = _roh.wert(widget, widget.hat("/AS") ? "/AS" : "/V");
  const std::string jetzt = zustand.istName("/Off") ? std::string() : zustand.name();
  // The current state is believed if it has a picture. Otherwise the first one but "/Off" is
  // taken: with pictures for "/Off" and "/1", both "/Off" and "/2" lead to "/1".
  if (!bilder.istDict() || bilder.hat(jetzt)) return jetzt;  // there may be several: PDFium adds one of its own
  for (const auto& [name, bild] : bilder.eintraege())
    if (name != "/Off") return name;
  return jetzt;
}

// Without a state of its own the field's value tells.
bool Feldleser::istAn(const Feld& feld) const {
  // `zustandAn` also names the state of a button that is off, so its present state must still be
  // compared with that.
  const std::string an = zustandAn(feld.widget());
  const PdfWert zustand = _roh.wert(feld.widget(), "/AS");
  return !an.empty() && (zustand.istNull() ? eintrag(feld, "/V") : zustand).istName(an);
}

// Some fields list the export values of their buttons, because the names of states cannot hold every text.
std::string Feldleser::exportwert(const Feld& feld, const Auswahl& auswahl) const {
  const PdfWert werte = eintrag(feld, "/Opt");
  if (werte.istListe()) {
    // The place among the "/Kids" picks the entry: the third button takes the third text.
    // `stellen` must be filled by then; a button that is not in it takes the first.
    const auto stelle = auswahl.stellen.find(feld.nummern.front());
    const std::string wert = _roh.aufloesen(werte[stelle == auswahl.stellen.end() ? 0 : stelle->second]).text();
    if (!wert.empty()) return wert;
  }
  const std::string zustand = zustandAn(feld.widget());
  // A name of one character is no more than its slash, so there is nothing to use.
  return zustand.size() > 1 ? pdfNamenText(zustand) : "Ja";
}

const Feldleser::Auswahl& Feldleser::auswahl(const Feld& feld) {
  // Stands for all fields without siblings to compare. Its empty `stellen` is how `sagtAnderes`
  // knows them.
  static const Auswahl einzeln;
  const bool eigenesFeld = feld.nummern.size() < 2 || feld.widget().hat("/T") || feld.nummern[1] == 0;
  if (eigenesFeld) return einzeln;
  const auto [stelle, neu] = _auswahlen.try_emplace(feld.nummern[1]);
  Auswahl& auswahl = stelle->second;
  if (!neu) return auswahl;
  const PdfWert kinder = _roh.array(feld.stufen[1]["/Kids"]);
  // Filled before the loop below, because `exportwert` looks positions up in it. A child listed
  // twice keeps its first position.
  for (size_t i = 0; i < kinder.size(); ++i) auswahl.stellen.try_emplace(kinder[i].verweis(), i);
  std::map<std::string, std::string> zustaende;  // by value
  std::string& zustand = auswahl.zustand;
  for (const PdfWert& kind : kinder.liste()) {
    // A copy of the chain with only the lowest level exchanged, so that inherited entries are
    // found for each sibling as for the first.
    Feld knopf = feld;
    knopf.stufen.front() = _roh.dict(kind);
    knopf.nummern.front() = kind.verweis();
    const std::string wert = exportwert(knopf, auswahl), an = zustandAn(knopf.widget());
    const auto [da, erster] = zustaende.try_emplace(wert, an);
    // Two buttons that both stand for "A" but have the states "/0" and "/1" cannot be told apart
    // by value. Then states take its place, unless the field wants such buttons switched together.
    auswahl.nachZustand = auswahl.nachZustand || (!erster && da->second != an && !feld.hat(imGleichschritt));
    // The first button that is on gives the group its value, but the loop goes on, since
    // `nachZustand` needs all of them.
    if (!auswahl.wert.empty() || !istAn(knopf)) continue;
    auswahl.wert = wert;
    zustand = an;
  }
  if (auswahl.nachZustand) auswahl.wert = zustand;
  const PdfWert gewaehlt = _roh.wert(feld.stufen[1], "/V");
  const auto gleicherAus = [&](const PdfWert& kind) {
    const PdfWert knopf = _roh.dict(kind);
    return zustandAn(knopf) == zustand && _roh.wert(knopf, "/AS").istName("/Off");
  };
  const auto selbstAn = [&](const PdfWert& kind) { return _roh.wert(_roh.dict(kind), "/V").istName(zustand); };
  // A box in two places, one "/Yes" and one "/Off", with "/Off" as the field's value, counts as
  // off. A place that has "/Yes" as its own value speaks against that, and so does a radio button.
  auswahl.widerrufen = !feld.hat(radio) && !zustand.empty() && gewaehlt.istName("/Off") &&
                       std::ranges::any_of(kinder.liste(), gleicherAus) &&
                       std::ranges::none_of(kinder.liste(), selbstAn);  // it was ticked there alone
  // `zustand` stays, so that `sagtAnderes` can still compare what the buttons show.
  if (auswahl.widerrufen) auswahl.wert.clear();
  // A button whose state is not known might be the chosen one, so it counts as found here, too.
  const bool hier =
      std::ranges::any_of(zustaende, [&](const auto& z) { return z.second.empty() || gewaehlt.istName(z.second); });
  if (auswahl.wert.empty() && gewaehlt.istName() && !gewaehlt.istName("/Off") && !hier)
    auswahl.fremderZustand = pdfNamenText(gewaehlt.name());
  return auswahl;
}

// ---------------------------------------------------------------- choices and texts

void Feldleser::auswahlLesen(const Feld& feld, FeldDaten& daten) const {
  daten.typ = feld.hat(aufklappend) ? FeldTyp::menue : FeldTyp::liste;
  daten.eigeneWorte = feld.hat(aufklappend) && feld.hat(eigeneWorte);
  // Menus take one choice, even if the file sets the flag for several.
  daten.mehrfach = daten.typ == FeldTyp::liste && feld.hat(mehrfach);
  bool mitCodes = false;
  for (const PdfWert& eintrag : eintrag(feld, "/Opt").liste()) {
    const PdfWert option = _roh.aufloesen(eintrag);
    const bool paar = option.istListe();
    daten.optionen.push_back(paar ? _roh.aufloesen(option[1]).text() : option.text());
    // A plain option is its own code, taken from the text just added; in a pair the code comes
    // first and the text second.
    daten.codes.push_back(paar ? _roh.aufloesen(option[0]).text() : daten.optionen.back());
    mitCodes = mitCodes || daten.codes.back() != daten.optionen.back();
  }
  // Codes that all equal their texts say nothing more and go.
  if (!mitCodes) daten.codes.clear();
  const PdfWert vorgabe = eintrag(feld, "/DV");
  daten.standardwert = gewaehlte(vorgabe, daten.mehrfach);
  // Made only now, with options and codes complete, to match the values against them.
  const FormFeld lesbar(daten);
  daten.wert = lesbar.passend(daten.wert);  // some files have the text here
  daten.standardwert = lesbar.passend(daten.standardwert);
}

void Feldleser::textfeldLesen(const Feld& feld, FeldDaten& daten) const {
  const std::string format = skript(feld, "/F"), pruefung = skript(feld, "/V");
  // A date is known by its format script or by our own mark, which also works without a script.
  const bool datum = format.find("AFDate") != std::string::npos || text(feld, "/OstrelTyp") == "Datum";
  daten.typ = datum ? FeldTyp::datum : FeldTyp::text;
  daten.mehrzeilig = feld.hat(mehrzeilig);
  const std::string rechnung = skript(feld, "/C");
  daten.berechnung = berechnungLesen(rechnung);
  // Marks a script that is there but could not be read as one of our calculations; blank ones do
  // not count.
  daten.fremdeRechnung = !daten.berechnung && !getrimmt(rechnung).empty();
  daten.standardwert = text(feld, "/DV");
  // Dates end here: length, number format and limits are read for plain texts only.
  if (datum) {
    daten.formatArt = datumMusterLesen(format);
    return;
  }
  daten.kennwort = feld.hat(kennwort);
  daten.ohneRechtschreibung = feld.hat(ohneRechtschreibung);
  daten.kamm = feld.hat(kamm);
  daten.maxLaenge = int(std::clamp(std::round(eintrag(feld, "/MaxLen").zahl(0)), 0.0, 1e6));
  formatLesen(format, daten);
  const WertBereich bereich = bereichLesen(pruefung);
  daten.minimum = bereich.minimum;
  daten.maximum = bereich.maximum;
  // Copied after the format and limits are in `daten`, and before the value is moved out of it
  // below.
  const FormFeld zahlenfeld(daten);
  const auto betrag = betragLesen(daten.wert);
  // The picture is read only for an amount with two readings, such as "12.500", which may be 12.5
  // or 12500. What the page shows then helps to decide.
  const std::string gezeigt = betrag && betrag->gruppiert ? gezeigterText(_roh, feld.widget()) : "";
  daten.wert = wertAusDatei(zahlenfeld, std::move(daten.wert), gezeigt);
  // Other programs would go on adding up 12,5 where the page says 12.500. What was signed stays as it is.
  const bool tausende = betrag && betrag->gruppiert && betragLesen(daten.wert)->wert == *betrag->gruppiert;
  // Marked only if the reading with thousands is the one that was taken, and the form has no
  // "/SigFlags".
  daten.uneinig = daten.uneinig || (tausende && !_roh.dict(_roh.katalog()["/AcroForm"]).hat("/SigFlags"));
  // No picture shows the default, so it is read without that help.
  daten.standardwert = wertAusDatei(zahlenfeld, std::move(daten.standardwert));
}

}  // namespace ostrel
