// XFDF elements into annotations. Whatever a file lacks or holds wrongly takes its default.
#include <algorithm>
#include <cmath>
#include <functional>
#include <set>
#include <sstream>
#include <utility>

#include "data/export/kommentare_xfdf.h"
#include "data/modell/anmerkungen/urteile.h"
#include "data/pdf_roh/datei/pdf_datum.h"
#include "data/pdfium/stand.h"
#include "grund/text.h"
#include "grund/xml.h"
#include "grund/zahl.h"

namespace ostrel {
namespace {

std::string attribut(const pugi::xml_node& e, const char* name) { return e.attribute(name).value(); }

// Numbers are taken in pairs, and an odd one at the end is dropped: "1,2,3" gives the single point
// (1, 2). Words that are no numbers are gone by then, so what follows them moves up.
std::vector<PdfPunkt> punktListe(std::string_view text) {
  const std::vector<double> zahlen = xfdfZahlen(text);
  std::vector<PdfPunkt> aus;
  for (size_t i = 0; i + 1 < zahlen.size(); i += 2) aus.push_back({zahlen[i], zahlen[i + 1]});
  return aus;
}

// Two points are needed, so fewer than four numbers give no rectangle. Numbers after the fourth
// are ignored.
std::optional<PdfRechteck> rechteckLesen(std::string_view text) {
  const std::vector<PdfPunkt> ecken = punktListe(text);
  if (ecken.size() < 2) return {};
  return PdfRechteck::ausPunkten(ecken[0], ecken[1]);
}

// Takes "#rrggbb" in either case and nothing else. The starting 0xFF is pushed up by six digits of
// four bits and ends in the top byte, so "#d32f2f" becomes 0xFFD32F2F.
std::optional<Farbe> farbeLesen(std::string_view text) {
  if (text.size() != 7 || text[0] != '#') return {};
  Farbe aus = 0xFF;
  for (const char c : kleinAscii(text.substr(1))) {
    const size_t ziffer = std::string_view("0123456789abcdef").find(c);
    if (ziffer == std::string_view::npos) return {};
    aus = aus << 4 | Farbe(ziffer);
  }
  return aus;
}

// The text of a comment, also of one that has only its formatted form.
std::string inhaltVon(const pugi::xml_node& e) {
  const std::string schlicht = xmlSauber(xmlInhalt(xmlKind(e, "contents")));
  // Plain text of nothing but white space counts as missing. Otherwise it is returned untrimmed.
  return getrimmt(schlicht).empty() ? xmlReinerText(xmlKind(e, "contents-richtext")) : schlicht;
}

// The body element is written back as markup without added indentation or line breaks, which would
// become part of the text. Empty when there is no formatted form.
std::string formatierterInhalt(const pugi::xml_node& e) {
  const pugi::xml_node text = xmlKind(xmlKind(e, "contents-richtext"), "body");
  if (!text) return "";
  std::ostringstream aus;
  text.print(aus, "", pugi::format_raw, pugi::encoding_utf8);
  return std::move(aus).str();
}

std::optional<Zeitpunkt> datum(const pugi::xml_node& e, const char* name) {
  const auto sekunden = pdfDatumLesen(attribut(e, name));
  return sekunden ? zeitpunktAus(*sekunden) : std::nullopt;
}

// Font size and colour out of "/Helv 12 Tf 1 0 0 rg"; with RG, the frame has a colour of its own.
struct Aussehen {
  double groesse = 12;
  std::optional<Farbe> farbe{}, rahmen{};
};
// Works like a small stack machine: numbers pile up until a word comes that is none, which uses
// the last of them and clears the rest. In "/Helv 12 Tf 1 0 0 rg", Tf finds 12, and rg finds 1 0 0
// and gives 0xFFFF0000. If an operator occurs twice, the later one wins.
Aussehen aussehenLesen(const std::string& text) {
  Aussehen aus;
  std::vector<double> zahlen;
  for (const std::string& wort : woerter(text)) {
    const size_t n = zahlen.size();
    if (const auto zahl = zahlLesen(wort)) {
      zahlen.push_back(*zahl);
      continue;
    }
    // A size outside 4 to 200 leaves the one before in place, so "0 Tf", which in PDF means
    // automatic, keeps the 12.
    if (wort == "Tf" && n > 0 && zahlen.back() >= 4 && zahlen.back() <= 200) aus.groesse = zahlen.back();
    const auto kanal = [&](size_t i) { return Farbe(std::lround(std::clamp(zahlen[i], 0.0, 1.0) * 255)); };
    if ((wort == "rg" || wort == "RG") && n >= 3)
      (wort == "rg" ? aus.farbe : aus.rahmen) = 0xFF000000 | kanal(n - 3) << 16 | kanal(n - 2) << 8 | kanal(n - 1);
    // One grey level is spread over three channels: "0.5 g" gives 128, which is 0x80, and so
    // 0xFF808080.
    if (wort == "g" && n >= 1) aus.farbe = 0xFF000000 | kanal(n - 1) * 0x010101;
    zahlen.clear();
  }
  return aus;
}

// "SBNotApproved" and "NotApproved" are what programs call "not approved".
std::string stempelWorte(std::string_view name) {
  // The prefix goes only when a capital and then something other than a capital follow it.
  // "SBNotApproved" loses its "SB", while "SHOW" stays whole because its fourth letter is a
  // capital.
  const auto gross = [](char c) { return c >= 'A' && c <= 'Z'; };
  if (name.size() > 3 && (name.starts_with("SB") || name.starts_with("SH")) && gross(name[2]) && !gross(name[3]))
    name.remove_prefix(2);
  std::string aus;
  for (const char c : name) {
    // A space goes in where a capital follows something that is neither a capital nor a space:
    // "NotApproved" becomes "Not Approved", but a run of capitals stays together.
    if (!aus.empty() && gross(c) && !gross(aus.back()) && aus.back() != ' ') aus += ' ';
    aus += c;
  }
  return aus;
}

// A measurement out of its scale and its text, which begins with the value. That is measured again, in the same unit; a
// value that was typed stays as it is.
void messwertLesen(AnmerkungsDaten& a) {
  // The first line is the value, the rest the remark on it. The text must be empty before anything
  // is measured below, and it stays empty when the measured value agrees with the file.
  const size_t zeile = a.text.find('\n');
  const std::string wert = getrimmt(a.text.substr(0, zeile));
  a.messKommentar = zeile == std::string::npos ? "" : a.text.substr(zeile + 1);
  a.text.clear();
  const auto gleich = [](std::string x, std::string y) {  // other languages part numbers otherwise
    for (std::string* s : {&x, &y}) std::ranges::replace(*s, ',', '.');
    return x == y;
  };
  // Measures a trial copy and compares the result with what the file says. Scale and points must
  // therefore be set before this function is called.
  const auto gemessen = [&](const AnmerkungsDaten& d) { return gleich(Anmerkung(d).messTextGemessen(), wert); };
  if (wert.empty() || gemessen(a)) return;
  AnmerkungsDaten genau = a;  // "Breite: 420,0 cm"
  // With "Breite: 420,0 cm" the label ends at 6 and the number starts at 8. The unit is looked for
  // from there and found at 13, the comma before it at 11, which makes 13 - 11 - 1 = 1 decimal
  // place. Without a label the number starts at 0.
  const size_t name = wert.rfind(": "), zahl = name == std::string::npos ? 0 : name + 2;
  const size_t einheit = wert.find_first_not_of("0123456789.,", zahl), komma = wert.find_last_of(".,", einheit);
  if (einheit != std::string::npos) {
    if (zahl) genau.messBezeichnung = wert.substr(0, name);
    genau.messEinheit = getrimmt(wert.substr(einheit));
    // A separator that stands before the number belongs to the label, so it does not count as a
    // decimal one.
    genau.messStellen = komma == std::string::npos || komma < zahl ? 0 : int(einheit - komma - 1);
    // The label, unit and places that were read are kept only if measuring with them gives the
    // same value again. Otherwise the trial copy is dropped and the words of the file become the
    // text.
    if (gemessen(genau)) {
      a = std::move(genau);
      return;
    }
  }
  a.text = wert;
}

// One element of the file; `ersatz` is the new text of a replacement.
class Leser {
 public:
  Leser(const pugi::xml_node& e, std::optional<std::string> ersatz)
      : _e(e), _ersatz(std::move(ersatz)), _rechteck(rechteckLesen(attribut(e, "rect"))), _inhalt(inhaltVon(e)) {
    const double grad = zahlLesen(getrimmt(attribut(e, "rotation"))).value_or(0);
    // Rounds to quarter turns and wraps them into 0 to 3: 90 gives 1, -90 gives -1 & 3 = 3, and
    // 360 gives 0. Larger angles leave the text upright; the limit also keeps lround within its
    // range.
    if (std::fabs(grad) <= 360) _drehung = int(std::lround(grad / 90)) & 3;
  }

  // Chooses the kind by the element's name. An empty list means that the element can't be used,
  // which Sammler::dazu counts as skipped. Kinds with points of their own come first, since they
  // can do without "rect".
  std::vector<AnmerkungPtr> lesen() const {
    const std::string name(xmlName(_e));
    if (name == "line") return linie();
    if (name == "ink") return tinte();
    if (name == "highlight") return markierung(AnmerkungsArt::hervorheben);
    if (name == "underline" || name == "squiggly") return markierung(AnmerkungsArt::unterstreichen, name == "squiggly");
    if (name == "strikeout") return markierung(_ersatz ? AnmerkungsArt::ersetzen : AnmerkungsArt::durchstreichen);
    if (name == "polygon") return ecken(AnmerkungsArt::vieleck, 3);
    if (name == "polyline") return ecken(AnmerkungsArt::streckenzug, 2);
    // Everything below relies on this check, because kasten() takes the rectangle without asking
    // whether there is one.
    if (!_rechteck) return {};
    const auto [obenLinks, untenRechts] = kasten().ecken();
    const std::vector<PdfPunkt> rahmen{obenLinks, untenRechts};
    if (name == "square") {
      // A square becomes a cloud only with the small bows and no fill. With stronger bows or a
      // fill it stays a rectangle, and neu() notes the bows where that kind can have them.
      const bool schlicht = wolkig() == 1 && !farbeLesen(attribut(_e, "interior-color"));
      return {neu(schlicht ? AnmerkungsArt::wolke : AnmerkungsArt::rechteck, rahmen)};
    }
    if (name == "circle") return {neu(AnmerkungsArt::ellipse, rahmen)};
    if (name == "caret" || (name == "text" && attribut(_e, "icon") == "Insert")) {
      return {einfuegung(*_rechteck)};
    }
    if (name == "text") return {neu(AnmerkungsArt::notiz, {obenLinks})};
    if (name == "freetext") return {textfeld(kasten())};
    if (name == "stamp") return {stempel(rahmen)};
    return {};
  }

 private:
  // Missing or unreadable numbers count as 1 before they are limited. A width of 0 comes out as
  // 0.5, so whoever needs to know about the 0 must read the attribute itself, as textfeld() does.
  double zahl(const char* name, double von, double bis) const {
    return std::clamp(zahlLesen(getrimmt(attribut(_e, name))).value_or(1), von, bis);
  }
  std::vector<double> innenrand() const {  // left, top, right, bottom
    std::vector<double> rand = xfdfZahlen(attribut(_e, "fringe"));
    return rand.size() == 4 ? rand : std::vector<double>();
  }
  // The rectangle without its fringe. A "rect" of 0,0,200,100 with a fringe of 10,20,30,40 leaves
  // left 10, bottom 40, right 170 and top 80. If nothing would be left, the fringe is ignored.
  PdfRechteck kasten() const {
    const std::vector<double> rand = innenrand();
    if (rand.empty()) return *_rechteck;
    const PdfRechteck innen{_rechteck->links + rand[0], _rechteck->unten + rand[3], _rechteck->rechts - rand[2],
                            _rechteck->oben - rand[1]};
    return innen.leer() ? *_rechteck : innen;
  }

  // 0 is no cloud, 1 small bows, 2 large ones. A missing intensity counts as 1, and everything
  // above 1 as large.
  int wolkig() const {
    if (attribut(_e, "style") != "cloudy") return 0;
    return zahlLesen(getrimmt(attribut(_e, "intensity"))).value_or(1) > 1 ? 2 : 1;
  }

  std::vector<double> strichmuster() const {
    std::vector<double> striche = xfdfZahlen(attribut(_e, "dashes"));  // clouds may have them, too
    if (striche.empty() && attribut(_e, "style") == "dash") striche = {3};
    // A single number stands for dash and gap alike: "5" becomes 5, 5. A dashed style without
    // numbers ends up as 3, 3.
    if (striche.size() == 1) striche.push_back(striche[0]);
    return striche;
  }

  // All annotations of this class are made here, from the attributes the kinds have in common.
  // `mehr` runs last, after the defaults and before the annotation is built, so it may overrule
  // anything set here. The points are still those of the file; Sammler::dazu moves them by the
  // page's origin.
  AnmerkungPtr neu(AnmerkungsArt art, std::vector<PdfPunkt> punkte,
                   const std::function<void(AnmerkungsDaten&)>& mehr = {}) const {
    const std::optional<Farbe> flaeche = farbeLesen(attribut(_e, "interior-color"));
    AnmerkungsDaten a{.art = art,
                      .punkte = std::move(punkte),
                      .farbe = farbeLesen(attribut(_e, "color")).value_or(0xFFD32F2F),
                      .breite = zahl("width", 0.5, 50),
                      .text = _ersatz.value_or(_inhalt),
                      .gefuellt = fuellbar(art) && flaeche,
                      .deckkraft = hatDeckkraft(art) ? zahl("opacity", 0.05, 1) : 1,
                      .drehung = _drehung,
                      .autor = xmlSauber(attribut(_e, "title")),
                      .strichmuster = musterfaehig(art) ? strichmuster() : std::vector<double>(),
                      .wolkig = wolkenfaehig(art) ? wolkig() : 0,
                      .name = xmlSauber(attribut(_e, "name"))};
    const std::string betreff = xmlSauber(attribut(_e, "subject"));
    // A subject is kept only when it differs from the kind's default. A missing one counts as
    // empty.
    if (betreff != betreffVorgabe(art)) a.betreff = betreff;
    // The fill gets a colour of its own only if it can be told from the line's colour.
    if (a.gefuellt && !fastGleich(*flaeche, a.farbe)) a.fuellfarbe = flaeche;
    a.geaendert = datum(_e, "date");
    a.erstellt = datum(_e, "creationdate");
    if (!a.erstellt) a.erstellt = a.geaendert;
    if (mehr) mehr(a);
    return neueAnmerkung(std::move(a));
  }

  // Of a measurement that tells it as "1:50".
  std::optional<double> massstab() const {
    const std::string mass = attribut(xmlKind(_e, "measure"), "rateValue");
    const auto zahl = mass.starts_with("1:") ? zahlLesen(mass.substr(2)) : std::nullopt;
    // Besides the scale, the intent must call this a dimension. "1:50" gives 50; "1:0" and "2:1"
    // give nothing, and the element is then read as an ordinary shape.
    return attribut(_e, "intent").ends_with("Dimension") && zahl && *zahl > 0 && *zahl < 1e9 ? zahl : std::nullopt;
  }

  std::vector<AnmerkungPtr> linie() const {
    const std::vector<PdfPunkt> start = punktListe(attribut(_e, "start")), ende = punktListe(attribut(_e, "end"));
    if (start.empty() || ende.empty()) return {};
    const auto pfeil = [&](const char* name) { return attribut(_e, name).find("Arrow") != std::string::npos; };
    // The scale is asked for before the arrows, since a dimension line may have arrowheads as well
    // and would otherwise turn into an arrow.
    if (const auto m = massstab())
      return {neu(AnmerkungsArt::messung, {start[0], ende[0]}, [&](AnmerkungsDaten& a) {
        a.leitlinie = std::clamp(zahlLesen(getrimmt(attribut(_e, "leaderLength"))).value_or(0), -5000.0, 5000.0);
        a.massstab = *m;
        messwertLesen(a);
      })};
    // The tip of an arrow is its second point. XFDF's head belongs to the start of the line, so an
    // arrow there swaps the two ends.
    if (pfeil("head")) return {neu(AnmerkungsArt::pfeil, {ende[0], start[0]})};
    return {neu(pfeil("tail") ? AnmerkungsArt::pfeil : AnmerkungsArt::linie, {start[0], ende[0]})};
  }

  // Makes one annotation of each gesture that has points, so one element may give several. The
  // walker finds gestures at any depth below the element.
  std::vector<AnmerkungPtr> tinte() const {
    struct : pugi::xml_tree_walker {
      std::vector<pugi::xml_node> striche;
      bool for_each(pugi::xml_node& n) override {
        if (xmlName(n) == "gesture") striche.push_back(n);
        return true;
      }
    } sucher;
    pugi::xml_node wurzel = _e;
    wurzel.traverse(sucher);
    std::vector<AnmerkungPtr> aus;
    for (const pugi::xml_node& strich : sucher.striche) {
      std::vector<PdfPunkt> punkte = punktListe(xmlInhalt(strich));
      if (punkte.empty()) continue;
      aus.push_back(neu(AnmerkungsArt::freihand, std::move(punkte), [&](AnmerkungsDaten& a) {
        // This runs inside neu(), before the new stroke is added, so the list is still empty for
        // the first one, which keeps the name. Strokes without points are passed over beforehand
        // and don't count.
        if (!aus.empty()) a.name.clear();  // the first stroke stands for all
      }));
    }
    return aus;
  }

  std::vector<AnmerkungPtr> markierung(AnmerkungsArt art, bool gewellt = false) const {
    const std::vector<PdfPunkt> ecken = punktListe(attribut(_e, "coords"));
    std::vector<PdfPunkt> punkte;
    const auto dazu = [&](const PdfRechteck& r) { punkte.insert(punkte.end(), {r.ecken()[0], r.ecken()[1]}); };
    // Four points, that is eight numbers, make one piece of the marked text, and each piece adds
    // two corners to `punkte`. An incomplete group at the end is dropped.
    for (size_t i = 0; i + 3 < ecken.size(); i += 4) {
      dazu(PdfRechteck::ausPunkten({ecken[i], ecken[i + 1], ecken[i + 2], ecken[i + 3]}));
    }
    if (punkte.empty() && _rechteck) dazu(*_rechteck);
    if (punkte.empty()) return {};
    const PdfPunkt zeile = ecken.size() > 1 ? ecken[1] - ecken[0] : PdfPunkt();  // along the text
    // The first two points show which way the text runs, and that replaces the "rotation"
    // attribute. A step of (0, 10) runs upwards and gives 1, (0, -10) gives 3, (-10, 0) gives 2
    // and (10, 0) gives 0.
    const bool quer = std::fabs(zeile.y) > std::fabs(zeile.x);
    return {neu(art, std::move(punkte), [&](AnmerkungsDaten& a) {
      a.gewellt = gewellt;
      a.drehung = quer ? (zeile.y > 0 ? 1 : 3) : zeile.x < 0 ? 2 : 0;
    })};
  }

  std::vector<AnmerkungPtr> ecken(AnmerkungsArt art, size_t mindestens) const {
    std::vector<PdfPunkt> punkte = punktListe(xmlInhalt(xmlKind(_e, "vertices")));
    if (punkte.size() < mindestens) return {};
    const auto m = massstab();
    // With a scale, the shape becomes the matching measurement. A polygon measures its area if
    // "measure" has an element for it, otherwise its perimeter.
    if (m && art == AnmerkungsArt::streckenzug) art = AnmerkungsArt::polylinie;
    if (m && art == AnmerkungsArt::vieleck)
      art = xmlKind(xmlKind(_e, "measure"), "area") ? AnmerkungsArt::flaeche : AnmerkungsArt::umfang;
    return {neu(art, std::move(punkte), [&](AnmerkungsDaten& a) {
      if (m) {
        a.massstab = *m;
        messwertLesen(a);
      }
      // `art` may have been changed above, so measured lines return here too, and only plain ones
      // take line endings. An ending the file doesn't name keeps its default.
      if (art != AnmerkungsArt::streckenzug) return;
      if (_e.attribute("head")) a.anfang = linienendeAusPdf(attribut(_e, "head"));
      if (_e.attribute("tail")) a.ende = linienendeAusPdf(attribut(_e, "tail"));
    })};
  }

  bool passtUngebrochen(const PdfRechteck& kasten, double groesse) const {
    // On a quarter turn the lines run along the height of the box. One unit of excess is let pass.
    const double platz = _drehung & 1 ? kasten.hoehe() : kasten.breite();
    return std::ranges::all_of(geteilt(_inhalt, "\n"), [&](const std::string& zeile) {
      return TextFormat().textBreite(zeile) * groesse <= platz + 1;
    });
  }

  // The box keeps its size: other programs break the text into it.
  AnmerkungPtr textfeld(const PdfRechteck& kasten) const {
    const std::vector<PdfPunkt> linie = punktListe(attribut(_e, "callout"));
    // Corners as the turned text sees them, not those of the page.
    const PdfPunkt obenLinks = rahmenPunkt(kasten, _drehung, 0, 0), untenRechts = rahmenPunkt(kasten, _drehung, 1, 1);
    std::vector<PdfPunkt> punkte{obenLinks};
    if (linie.empty()) {
      punkte.push_back(untenRechts);
    } else {
      // The order is box corner, tip, knee, opposite corner. The opposite corner must come fourth,
      // so a pointer without a knee gets the standard one first. With the callout
      // "10,10,50,50,100,50", the tip is (10, 10) and the knee (50, 50); the third point is not
      // used.
      punkte.push_back(linie[0]);
      if (linie.size() >= 3) punkte.push_back(linie[1]);
      if (!innenrand().empty()) {  // without it, the rectangle encloses the pointer too
        if (linie.size() < 3) punkte.push_back(Anmerkung::standardKnick(kasten, linie[0]));
        punkte.push_back(untenRechts);
      }
    }
    const Aussehen aussehen = aussehenLesen(xmlInhalt(xmlKind(_e, "defaultappearance")));
    // The colour is what lies behind the text. Earlier versions wrote that of the frame.
    std::optional<Farbe> grund = farbeLesen(attribut(_e, "color"));
    const Farbe schrift = aussehen.farbe.value_or(0xFF000000);
    // Without a frame colour in the appearance, the frame takes that of the text. The condition
    // below then recognises a "color" that meant the frame; exchange() moves it there and leaves
    // no background, so that the box isn't filled with it.
    Farbe rahmen = aussehen.rahmen.value_or(schrift);
    if (grund && !aussehen.rahmen && (fastGleich(*grund, schrift) || attribut(_e, "name").starts_with("ostrel-")))
      rahmen = *std::exchange(grund, std::nullopt);
    // Free text without a box needs all of this: no pointer, no background, a width written as 0,
    // and lines that fit unbroken. If a line were too long, dropping the box would lose the place
    // where it breaks.
    if (linie.empty() && !grund && zahlLesen(attribut(_e, "width")) == 0.0 &&
        passtUngebrochen(kasten, aussehen.groesse))
      return neu(AnmerkungsArt::text, {obenLinks}, [&](AnmerkungsDaten& a) {
        a.schriftgroesse = aussehen.groesse;
        a.farbe = schrift;
      });
    return neu(linie.empty() ? AnmerkungsArt::textkasten : AnmerkungsArt::legende, std::move(punkte),
               [&](AnmerkungsDaten& a) {
                 a.schriftgroesse = aussehen.groesse;
                 a.farbe = rahmen;
                 if (!fastGleich(schrift, rahmen)) a.textfarbe = schrift;
                 if (grund && aussehen.rahmen && fastGleich(*grund, 0xFFFFFFFF)) return;  // as all boxes are
                 // Overrules the fill that neu() took from "interior-color": for text boxes,
                 // "color" decides. Without a background the box is unfilled.
                 a.gefuellt = grund.has_value();
                 a.fuellfarbe = grund;
               });
  }

  // A mark that has the shape of ours comes back to its place.
  AnmerkungPtr einfuegung(const PdfRechteck& r) const {
    const std::vector<PdfPunkt> ort{{r.mitte().x, r.unten + 1}};
    const double breite = _drehung & 1 ? r.hoehe() : r.breite();
    // Tries the mark with the size that would give this width, as a mark is 0.9 times its size
    // plus 2 wide: a width of 11 gives 10. If its outline, moved to the lower left corner, covers
    // the rectangle to within 0.05, the mark is ours. Otherwise it goes to the middle of the
    // bottom edge in the default size.
    const AnmerkungPtr unsere =
        neu(AnmerkungsArt::einfuegen, ort, [&](AnmerkungsDaten& a) { a.schriftgroesse = (breite - 2) / 0.9; });
    const PdfRechteck umriss = unsere->umriss();
    const PdfPunkt weg{r.links - umriss.links, r.unten - umriss.unten};
    if (!umriss.verschoben(weg.x, weg.y).ungefaehr(r, 0.05)) return neu(AnmerkungsArt::einfuegen, ort);
    return unsere->verschoben(weg.x, weg.y);
  }

  AnmerkungPtr stempel(const std::vector<PdfPunkt>& rahmen) const {
    return neu(AnmerkungsArt::stempel, rahmen, [&](AnmerkungsDaten& a) {
      // A stamp without a text of its own gets the words of its icon's name, or "Stempel" if it
      // has no icon.
      if (a.text.empty()) a.text = gross(_e.attribute("icon") ? stempelWorte(attribut(_e, "icon")) : "Stempel");
    });
  }

  // Only a handle; the document it points into must outlive this object.
  const pugi::xml_node _e;
  // Takes precedence over `_inhalt` in neu(), and its mere presence turns a strike-out into a
  // replacement.
  const std::optional<std::string> _ersatz;
  const std::optional<PdfRechteck> _rechteck;
  const std::string _inhalt;
  int _drehung = 0;  // quarter turns of the text
};

// Gathers the comments of all lists into one result. Call lesen() for each list and then fertig()
// once, which gives the result away. Comments are put on their pages first; answers are collected
// beside them in copies of their data, and fertig() puts these in place of the originals. A page
// and an index identify a comment throughout, so nothing may be removed from a page before that.
class Sammler {
 public:
  Sammler(int seitenzahl, const std::vector<PdfPunkt>& ursprunge) : _seitenzahl(seitenzahl), _ursprunge(ursprunge) {}

  void lesen(const pugi::xml_node& annots) {
    for (const pugi::xml_node e : annots.children())
      if (e.attribute("name")) {
        // The first of a name on a page wins, in earlier lists too.
        _namen.try_emplace(selbst(e), e);
        _irgendwo.try_emplace(attribut(e, "name"), selbst(e));
      }
    // Results for the list before may be out of date, as this one can bring names that were not
    // found then.
    _kommentare.clear();
    _beurteilte.clear();
    // This must come before the comments: they ask imFaden(), which remembers its findings, and an
    // answer to a missing comment would be taken for a comment itself.
    fehlendeErsetzen(annots);
    kommentareLesen(annots);
    // Two rounds, replies first, because a judgement looks up the place of the reply it is about.
    for (const bool urteile : {false, true})  // these may be about replies
      for (const pugi::xml_node e : annots.children())
        if (imFaden(e) && istUrteil(e) == urteile) antwortLesen(e);
  }

  XfdfEingabe fertig() {
    for (auto& [ort, a] : _beantwortete) {
      AnmerkungPtr& hier = _aus.seiten[ort.first][ort.second];
      hier = neueAnmerkung(std::move(a));
      // A comment that only stood in for a missing one moves to the conversations and leaves a
      // null behind. The nulls go after the loop, since removing one at once would shift the
      // places still to come.
      if (_fehlende.contains(ort)) _aus.gespraeche[ort.first].push_back(std::exchange(hier, nullptr));
    }
    for (auto& [seite, alle] : _aus.seiten) std::erase(alle, nullptr);
    return std::move(_aus);
  }

 private:
  using Ort = std::pair<int, size_t>;  // page, and place among its annotations

  // ---------------------------------------------------------------- threads

  static bool istAntwort(const pugi::xml_node& e) {
    // A "group" reply type ties parts of one comment together, such as the two halves of a
    // replacement, and is no answer.
    return xmlName(e) == "text" && e.attribute("inreplyto") && attribut(e, "replyType") != "group";
  }
  // Pages that were copied have comments with the same names.
  static std::string aufSeite(const pugi::xml_node& e, const std::string& name) {
    return attribut(e, "page") + "\n" + name;
  }
  static std::string selbst(const pugi::xml_node& e) { return aufSeite(e, attribut(e, "name")); }
  // Prefers the comment on the same page, then the first of that name anywhere. If there is none,
  // the key for the same page comes back, which `_namen` doesn't hold.
  std::string gemeint(const pugi::xml_node& e) const {
    const std::string name = attribut(e, "inreplyto"), hier = aufSeite(e, name);
    const auto dort = _namen.contains(hier) ? _irgendwo.end() : _irgendwo.find(name);
    return dort == _irgendwo.end() ? hier : dort->second;
  }
  static bool istUrteil(const pugi::xml_node& e) { return istAntwort(e) && e.attribute("state"); }

  // A colleague may send nothing but answers.
  void fehlendeErsetzen(const pugi::xml_node& annots) {
    for (const pugi::xml_node e : annots.children()) {
      const std::string name = attribut(e, "inreplyto");
      if (!istAntwort(e) || name.empty() || _namen.contains(gemeint(e))) continue;
      // Builds a note with the missing name at the place of the answer. Once it is entered below,
      // further answers to that name find it and add no second one.
      pugi::xml_node kommentar = _ersatz.append_child("text");
      kommentar.append_attribute("name") = name.c_str();
      kommentar.append_attribute("page") = e.attribute("page").as_string("0");
      kommentar.append_attribute("rect") = e.attribute("rect").as_string("0,0,20,20");
      _namen[selbst(kommentar)] = kommentar;
      _irgendwo[name] = selbst(kommentar);
      dazu(kommentar, Leser(kommentar, {}).lesen());
      // Without a place, dazu() has skipped the note, and then its answers are skipped as well.
      if (const auto ort = _orte.find(selbst(kommentar)); ort != _orte.end()) _fehlende.insert(ort->second);
    }
  }

  // From an answer to what it answers, and on as long as that is one, too. Null when the file lacks it. `schon`: what
  // was found before, by the name of what is answered. Threads may be long.
  using Gefundene = std::map<std::string, pugi::xml_node>;
  pugi::xml_node beantwortet(pugi::xml_node e, bool (*antwort)(const pugi::xml_node&), Gefundene& schon) const {
    std::vector<pugi::xml_node*> weg;
    while (e && antwort(e)) {
      // A new entry starts as null and is filled after the loop, for the whole way at once. If A2
      // answers A1 and A1 answers C, both entries get C. If A and B answer each other, the third
      // step meets the unfinished entry and the result is null. The pointers in `weg` stay valid
      // because a map doesn't move its entries.
      const auto [ziel, neu] = schon.try_emplace(gemeint(e));
      e = ziel->second;
      if (!neu) break;  // or still null: they answer each other
      weg.push_back(&ziel->second);
      if (const auto da = _namen.find(ziel->first); da != _namen.end()) e = da->second;
    }
    for (pugi::xml_node* ziel : weg) *ziel = e;
    return e;
  }
  pugi::xml_node kommentarZu(const pugi::xml_node& e) { return beantwortet(e, istAntwort, _kommentare); }
  // False for answers that lead nowhere, such as those in a circle; kommentareLesen() reads them
  // as comments of their own.
  bool imFaden(const pugi::xml_node& e) { return istAntwort(e) && kommentarZu(e); }

  void antwortLesen(const pugi::xml_node& e) {
    const auto ort = _orte.find(selbst(kommentarZu(e)));
    if (ort == _orte.end()) return;  // the comment was skipped
    const auto& [seite, stelle] = ort->second;
    // The data is copied from the annotation at the first answer. Later ones find the entry and
    // add to it.
    AnmerkungsDaten& a = _beantwortete.try_emplace(ort->second, *_aus.seiten[seite][stelle]).first->second;
    const std::string autor = xmlSauber(attribut(e, "title")), zustand = attribut(e, "state");
    const auto geaendert = datum(e, "date"), zeit = geaendert ? geaendert : datum(e, "creationdate");
    if (!istUrteil(e)) {
      // Must come before push_back, while the size is still the index of the new answer.
      _antworten[selbst(e)] = a.antworten.size();
      a.antworten.push_back(
          {.autor = autor, .text = inhaltVon(e), .zeit = zeit.value_or(jetzt()), .formatiert = formatierterInhalt(e)});
      return;
    }
    // Judgements may follow one another; this goes back to the first thing that isn't one. If that
    // is a reply, the judgement becomes a note on the reply, otherwise it concerns the comment.
    const pugi::xml_node beurteilt = beantwortet(e, istUrteil, _beurteilte);
    const std::string modell = attribut(e, "statemodel");
    if (istAntwort(beurteilt)) {
      const size_t i = _antworten[selbst(beurteilt)];
      if (i < a.antworten.size())
        a.antworten[i].vermerke.push_back({autor, inhaltVon(e), zeit.value_or(jetzt()), zustand, modell});
    } else if (modell == "Marked") {
      a.markiert = zustand == "Marked";
    } else if (const Urteil u{kommentarStatusAusPdf(zustand), autor, zeit};
               !a.statusZeit || !zeit || *zeit >= *a.statusZeit) {
      a.fruehereUrteile = urteile(a);
      a.status = u.status, a.statusAutor = u.autor, a.statusZeit = u.zeit;
    } else {
      a.fruehereUrteile.insert(std::ranges::upper_bound(a.fruehereUrteile, zeit, {}, &Urteil::zeit), u);
    }
  }

  // ---------------------------------------------------------------- comments

  // A replacement is an insertion mark with the new text and a strike-out that names it.
  void kommentareLesen(const pugi::xml_node& annots) {
    std::map<std::string, pugi::xml_node> striche;  // by the name of their insertion mark
    for (const pugi::xml_node e : annots.children()) {
      if (xmlName(e) != "strikeout" || attribut(e, "replyType") != "group") continue;
      const auto marke = _namen.find(gemeint(e));
      // If several strike-outs name the same mark, the last one forms the replacement. The others
      // are read as ordinary strike-outs below.
      if (marke != _namen.end() && xmlName(marke->second) == "caret") striche[marke->first] = e;
    }
    for (const pugi::xml_node e : annots.children()) {
      // Text between elements is no comment and must not be counted as skipped.
      if (e.type() != pugi::node_element || imFaden(e)) continue;
      const auto von = striche.find(xmlName(e) == "caret" ? selbst(e) : gemeint(e));
      if (von == striche.end()) {
        dazu(e, Leser(e, {}).lesen());
      } else if (xmlName(e) == "caret") {
        ersetzung(e, von->second);
      } else if (von->second != e) {
        dazu(e, Leser(e, {}).lesen());
      }
    }
  }

  void ersetzung(const pugi::xml_node& marke, const pugi::xml_node& strich) {
    const std::string text = inhaltVon(marke);
    // Place and look come from the strike-out, the text from the mark. Without a text it remains a
    // plain strike-out.
    auto neue = Leser(strich, text.empty() ? std::nullopt : std::optional(text)).lesen();
    const std::string autor = xmlSauber(attribut(marke, "title"));
    for (AnmerkungPtr& a : neue) {
      if (a->autor.empty()) a = a->kopie([&](AnmerkungsDaten& d) { d.autor = autor; });
    }
    // Entered under the mark, so page, flags and name are the mark's, and answers to the mark find
    // the replacement.
    dazu(marke, std::move(neue));
  }

  void dazu(const pugi::xml_node& e, std::vector<AnmerkungPtr> neue) {
    const long long index = ganzLesen(getrimmt(attribut(e, "page"))).value_or(-1);
    const std::string merkmale = attribut(e, "flags");
    const bool versteckt = merkmale.find("hidden") != merkmale.npos || merkmale.find("noview") != merkmale.npos;
    if (index < 0 || index >= _seitenzahl || neue.empty() || versteckt) {  // nobody was to see it
      ++_aus.uebersprungen;
      return;
    }
    ++_aus.eingelesen;
    const PdfPunkt u = size_t(index) < _ursprunge.size() ? _ursprunge[size_t(index)] : PdfPunkt();
    std::vector<AnmerkungPtr>& hier = _aus.seiten[int(index)];
    // Taken before adding, so the place is that of the first new annotation: answers to a drawing
    // of several strokes go to its first stroke.
    if (e.attribute("name")) _orte.try_emplace(selbst(e), int(index), hier.size());
    // From the file's coordinates to those of the page: with an origin of (10, 20), the point
    // (110, 220) becomes (100, 200).
    for (const AnmerkungPtr& a : neue) hier.push_back(a->verschoben(-u.x, -u.y));
  }

  const int _seitenzahl;
  // A reference, so the caller's list must outlive this object.
  const std::vector<PdfPunkt>& _ursprunge;
  XfdfEingabe _aus;
  std::map<std::string, pugi::xml_node> _namen;  // by page and name
  std::map<std::string, std::string> _irgendwo;  // the first of this name, for answers that tell another page
  // Owns the nodes that `_namen` points to for these comments, so it has to live as long as that
  // map.
  pugi::xml_document _ersatz;                    // for the comments that are answered, but not in the file
  std::set<Ort> _fehlende;
  // One map for each kind of chain, because the same name can lead to different ends: one goes on
  // to the comment, the other stops at a reply.
  Gefundene _kommentare, _beurteilte;
  std::map<std::string, Ort> _orte;              // of the comments, by page and name
  std::map<std::string, size_t> _antworten;      // likewise: its place among those to its comment
  std::map<Ort, AnmerkungsDaten> _beantwortete;  // become annotations when they have all their answers
};

}  // namespace

// Commas and semicolons both separate, so "1,5" is two numbers and not one and a half. Decimals
// need a point.
std::vector<double> xfdfZahlen(std::string_view text) {
  std::vector<double> aus;
  for (const std::string& wort : woerter(ersetzt(ersetzt(text, ",", " "), ";", " "))) {
    if (const auto zahl = zahlLesen(wort)) aus.push_back(*zahl);
  }
  return aus;
}

XfdfEingabe kommentareAusXfdf(const Bytes& datei, int seitenzahl, const std::vector<PdfPunkt>& ursprunge) {
  pugi::xml_document dokument;
  xmlLesen(datei, dokument, true);
  struct : pugi::xml_tree_walker {
    std::vector<pugi::xml_node> listen;
    bool for_each(pugi::xml_node& n) override {
      if (xmlName(n) == "annots") listen.push_back(n);
      return true;
    }
  } sucher;
  dokument.traverse(sucher);
  // One collector for all lists, so that answers can find comments of an earlier list. It holds
  // handles into `dokument`, which therefore has to stay until fertig() is done.
  Sammler sammler(seitenzahl, ursprunge);
  for (const pugi::xml_node& annots : sucher.listen) sammler.lesen(annots);
  return sammler.fertig();
}

}  // namespace ostrel
