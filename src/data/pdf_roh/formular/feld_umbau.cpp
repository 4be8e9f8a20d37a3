/*
 * Changes form fields in the raw objects of a PDF and draws new appearances for their widgets. A
 * Widgetbild reads colours, border, font and rotation of one widget, its public methods compose a
 * content stream, fertig() stores that as a form object with its resources, and normal() wraps the
 * result as the value of /AP. The free functions below take an object out of PdfRoh, change it and
 * put it back with setzen(). A widget therefore has to be stored before a Widgetbild is made for
 * it, or the picture shows the old state.
 */
#include "data/pdf_roh/formular/feld_umbau.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <unordered_map>

#include "data/pdf_roh/formular/feld_bilder.h"
#include "data/pdf_roh/formular/feldbits.h"
#include "data/pdf_roh/formular/feldschrift.h"
#include "data/pdf_roh/formular/pdf_skripte.h"
#include "grund/muster.h"
#include "grund/text.h"
#include "grund/zahl.h"

namespace ostrel {

namespace {

std::string pfad(const PdfRechteck& r) {
  return zahlText(r.links, 2) + ' ' + zahlText(r.unten, 2) + ' ' + zahlText(r.breite(), 2) + ' ' +
         zahlText(r.hoehe(), 2) + " re ";
}

// The picture of a widget in the colours, border and letters that its file gives it.
class Widgetbild {
 public:
  Widgetbild(PdfRoh& roh, int widget)
      : _roh(roh),
        _widget(roh.objekt(widget)),
        _merkmale(roh.dict(_widget["/MK"])),
        _rand(roh.dict(_widget["/BS"])),
        _schrift(feldschriftLesen(roh, _widget)) {
    // The corners of /Rect may come in either order, hence the absolute differences. The picture
    // itself starts at 0 0, wherever the widget lies on the page.
    const PdfWert r = roh.array(_widget["/Rect"]);
    const auto zahl = [&](int i) { return roh.zahl(r[i]).value_or(0); };
    _ganz = {0, 0, std::abs(zahl(2) - zahl(0)), std::abs(zahl(3) - zahl(1))};
    _drehung = viertel(roh.aufloesen(_merkmale["/R"]));
    // At an odd quarter turn the picture is drawn with its sides exchanged and /Matrix turns it
    // back into place: a widget of 100 by 20 with /R 90 is drawn as 20 by 100.
    if (_drehung % 2) std::swap(_ganz.rechts, _ganz.oben);
    // /BS takes precedence over the older /Border, whose third entry is the width. Without either
    // the border is 1 wide.
    _randbreite =
        _rand.istNull() ? roh.zahl(roh.array(_widget["/Border"])[2]).value_or(1) : roh.zahl(_rand["/W"]).value_or(1);
    _format = {.schrift = _schrift.schrift, .fett = _schrift.fett};
  }

  // The empty marked section is the place where a viewer puts the text of the field.
  PdfWert kastenBild() { return normal(fertig(kasten() + "/Tx BMC EMC")); }

  // The sign is a letter of ZapfDingbats.
  PdfWert schalter(const PdfWert& an) {
    constexpr double zeichenbreite = 0.76, zeichenhoehe = 0.7;  // at font size 1
    // Radio buttons often have their flags at the parent field, so /Ff is looked up along the
    // parents.
    const bool rund = (_roh.geerbt(_widget, "/Ff").ganz(0) & feldbits::radio) != 0;
    std::string zeichen = _roh.aufloesen(_merkmale["/CA"]).text().substr(0, 1);
    if (zeichen.empty()) zeichen = rund ? "l" : "4";
    // A radio button with a sign other than "l" gets the rectangular box, as a check box does.
    const std::string grund = rund && zeichen == "l" ? ring() : kasten();
    // A tick in a box of 20 by 20 gets size 16 and starts at (20 - 0.76 * 16) / 2 = 3.92 and (20 -
    // 0.7 * 16) / 2 = 4.4.
    const double kante = std::min(_ganz.rechts, _ganz.oben), groesse = zeichen == "l" ? 0.6 * kante : 0.8 * kante;
    const std::string mitte = zahlText((_ganz.rechts - zeichenbreite * groesse) / 2, 2) + ' ' +
                              zahlText((_ganz.oben - zeichenhoehe * groesse) / 2, 2);
    const std::string haken = " q BT " + pdfFarbe(_schrift.farbe) + " rg /ZaDb " + zahlText(groesse, 2) + " Tf " +
                              mitte + " Td " + winAnsiText(zeichen) + " Tj ET Q";
    PdfWert zustaende = PdfWert::dict();
    // Both states share the same ground, so switching changes nothing but the sign. The key must
    // be the name that /AS has when the button is on.
    zustaende.setzen(an.name(), fertig(grund + haken));
    zustaende.setzen("/Off", fertig(grund));
    return normal(std::move(zustaende));
  }

  // Caption and picture share the button as its /TP says.
  PdfWert druckknopf(const std::string& beschriftung) {
    constexpr int nurText = 0, nurBild = 1, darunter = 2, darueber = 3, rechts = 4, links = 5;
    const PdfWert bild = _merkmale["/I"];
    // Without a picture in /I the caption is shown, whatever /TP says.
    const int art = bild.istNull() ? nurText : int(_roh.aufloesen(_merkmale["/TP"]).ganz(nurText));
    const PdfRechteck innen = _ganz.erweitert(-rand());
    const double groesse = _schrift.groesse > 0 ? _schrift.groesse : std::min(0.55 * _ganz.hoehe(), 12.0);
    // The extra 4 leaves 2 on each side of the caption, the least distance that zeile() keeps on
    // the left.
    const double hoehe = 1.3 * groesse, breite = _format.textBreite(beschriftung) * groesse + 4;
    // Both start with the whole inner area, and a /TP beyond those named above, such as 6, leaves
    // it so: the caption is then painted over the picture. With "darunter", an inner height of 40
    // and font size 10, the caption gets the lower 13 and the picture the 27 above.
    PdfRechteck text = innen, platz = innen;
    if (art == darunter) platz.unten = text.oben = innen.unten + hoehe;
    if (art == darueber) platz.oben = text.unten = innen.oben - hoehe;
    // The limit keeps a long caption inside the border. The picture is then left with no width,
    // and bildIn() leaves it out.
    if (art == rechts) platz.rechts = text.links = std::max(innen.links, innen.rechts - breite);
    if (art == links) platz.links = text.rechts = std::min(innen.rechts, innen.links + breite);
    std::string inhalt = kasten();
    if (art != nurText) inhalt += bildIn(bild, platz);
    if (art != nurBild) inhalt += "/Tx BMC " + zeile(beschriftung, groesse, text, 0.5) + "EMC";
    return normal(fertig(std::move(inhalt)));
  }

 private:
  std::optional<uint32_t> farbe(const char* schluessel) const {
    return farbeLesen(_roh, _roh.array(_merkmale[schluessel]).liste());
  }

  bool erhaben() const { return _roh.aufloesen(_rand["/S"]).istName("/B"); }
  bool vertieft() const { return _roh.aufloesen(_rand["/S"]).istName("/I"); }
  // A raised or sunken border takes twice its width, because kanten() paints a second band inside
  // the stroked one.
  double rand() const { return _randbreite * (erhaben() || vertieft() ? 2 : 1); }

  std::string kasten() const {
    const auto grund = farbe("/BG"), strich = farbe("/BC");
    std::string aus;
    if (grund) aus += pdfFarbe(*grund) + " rg " + pfad(_ganz) + "f ";
    if (erhaben()) aus += kanten("1 g ", "0.5 g ");
    if (vertieft()) aus += kanten("0.5 g ", "0.75 g ");
    // The lines of a comb below belong to the same stroke, so without a border colour or width
    // they are left out too.
    if (!strich || _randbreite <= 0) return aus;
    const PdfRechteck r = _ganz.erweitert(-_randbreite / 2);
    const PdfWert art = _roh.aufloesen(_rand["/S"]);
    // The q here and the Q at the end keep the dash pattern and the line width from what is drawn
    // afterwards.
    aus += "q " + pdfFarbe(*strich) + " RG " + zahlText(_randbreite, 2) + " w ";
    if (art.istName("/D")) aus += "[3] 0 d ";
    aus += art.istName("/U") ? "0 " + zahlText(_randbreite / 2, 2) + " m " + zahlText(_ganz.rechts, 2) + ' ' +
                                   zahlText(_randbreite / 2, 2) + " l "
                             : pfad(r);
    // Who fills in a comb with a pen needs its cells.
    const int zellen =
        (_roh.geerbt(_widget, "/Ff").ganz(0) & feldbits::kamm) && _roh.geerbt(_widget, "/FT").istName("/Tx")
            ? int(std::clamp(_roh.geerbt(_widget, "/MaxLen").zahl(0), 0.0, 1000.0))
            : 0;
    // Lines between the cells alone, as the outer edges belong to the border: 4 cells in a width
    // of 100 give lines at 25, 50 and 75. The limit of 1000 above bounds this loop when /MaxLen is
    // absurdly large.
    for (int i = 1; i < zellen; ++i) {
      const std::string x = zahlText(_ganz.rechts * i / zellen, 2);
      aus += x + " 0 m " + x + ' ' + zahlText(_ganz.oben, 2) + " l ";
    }
    return aus + "S Q ";
  }

  std::string ring() const {
    const auto grund = farbe("/BG"), strich = farbe("/BC");
    const PdfPunkt m = _ganz.mitte();
    // As the box starts at 0 0, the coordinates of its centre are half its sides. In 20 by 30 with
    // a border of 2 the radius is 10 - 1 = 9, and the stroke just touches the edge.
    const std::string kreis = pdfKreis(m.x, m.y, std::min(m.x, m.y) - _randbreite / 2);
    return (grund ? pdfFarbe(*grund) + " rg " + kreis + " f " : "") +
           (strich && _randbreite > 0 ? pdfFarbe(*strich) + " RG " + zahlText(_randbreite, 2) + " w " + kreis + " S "
                                      : "");
  }

  // The upper left and the lower right edge of a button that stands out, or in.
  std::string kanten(const char* hell, const char* dunkel) const {
    // The band lies between a, the inner side of the stroked border, and i, one border width
    // further in. Each colour fills an L of six corners, and the two meet in the lower left and
    // upper right corner.
    const PdfRechteck a = _ganz.erweitert(-_randbreite), i = _ganz.erweitert(-2 * _randbreite);
    const auto zug = [](std::initializer_list<PdfPunkt> punkte) {
      std::string aus;
      for (const PdfPunkt& p : punkte) aus += zahlText(p.x, 2) + ' ' + zahlText(p.y, 2) + (aus.empty() ? " m " : " l ");
      return aus + "f ";
    };
    return hell +
           zug({{a.links, a.unten},
                {a.links, a.oben},
                {a.rechts, a.oben},
                {i.rechts, i.oben},
                {i.links, i.oben},
                {i.links, i.unten}}) +
           dunkel +
           zug({{a.rechts, a.oben},
                {a.rechts, a.unten},
                {a.links, a.unten},
                {i.links, i.unten},
                {i.rechts, i.unten},
                {i.rechts, i.oben}});
  }

  std::string zeile(const std::string& text, double groesse, const PdfRechteck& ort, double anteil) const {
    // textBreite() is for font size 1. The share anteil of the free space goes to the left of the
    // text, so 0.5 centres it; a text wider than its place starts at the left and runs out on the
    // right.
    const double frei = ort.breite() - _format.textBreite(text) * groesse;
    // Capitals are taken as 0.7 of the font size high, so the baseline lies half of that below the
    // middle.
    const double x = ort.links + std::max(2.0, frei * anteil), y = ort.mitte().y - 0.35 * groesse;
    return "BT " + pdfFarbe(_schrift.farbe) + " rg /Schrift " + zahlText(groesse, 2) + " Tf " + zahlText(x, 2) + ' ' +
           zahlText(y, 2) + " Td " + winAnsiText(text) + " Tj ET ";
  }

  std::string bildIn(const PdfWert& bild, const PdfRechteck& platz) {
    const PdfWert kasten = _roh.array(_roh.dict(bild)["/BBox"]);
    const auto zahl = [&](int i) { return _roh.zahl(kasten[i]).value_or(0); };
    const double b = zahl(2) - zahl(0), h = zahl(3) - zahl(1);
    // A form can be named under /XObject by reference alone. A box or place without area has no
    // scale. In these cases _bild stays null and fertig() adds no /XObject.
    if (!bild.istVerweis() || b <= 0 || h <= 0 || platz.breite() <= 0 || platz.hoehe() <= 0) return {};
    // fertig() takes the picture from here, so this method has to run before it.
    _bild = bild;
    // One scale for both directions keeps the proportions, and the shift brings centre onto
    // centre. A box 0 0 200 100 in a place 0 0 50 50 gets the scale 0.25 and the shift 0 and 12.5.
    const double f = std::min(platz.breite() / b, platz.hoehe() / h);
    const PdfPunkt m = platz.mitte();
    return "q " + zahlText(f, 4) + " 0 0 " + zahlText(f, 4) + ' ' + zahlText(m.x - f * (zahl(0) + b / 2), 2) + ' ' +
           zahlText(m.y - f * (zahl(1) + h / 2), 2) + " cm /Bild Do Q ";
  }

  PdfWert fertig(std::string inhalt) {
    PdfWert schrift = PdfWert::aus("<< /Type /Font /Subtype /Type1 /Encoding /WinAnsiEncoding >>");
    schrift.setzen("/BaseFont", PdfWert::name('/' + _format.pdfSchrift()));
    PdfWert schriften = PdfWert::dict();
    // Fonts are found by their names in the finished content, space included. Whoever writes a Tf
    // here must keep this spelling, or the font is missing from the resources.
    if (inhalt.find("/Schrift ") != std::string::npos)
      schriften.setzen("/Schrift", PdfWert::verweis(_roh.neu(std::move(schrift))));
    if (inhalt.find("/ZaDb ") != std::string::npos)
      schriften.setzen("/ZaDb", PdfWert::aus("<< /Type /Font /Subtype /Type1 /BaseFont /ZapfDingbats >>"));
    PdfWert ressourcen = PdfWert::dict({{"/Font", std::move(schriften)}});
    if (!_bild.istNull()) ressourcen.setzen("/XObject", PdfWert::dict({{"/Bild", _bild}}));
    PdfWert form = PdfWert::aus("<< /Type /XObject /Subtype /Form >>");
    const double b = _ganz.rechts, h = _ganz.oben;
    form.setzen("/BBox", PdfWert::liste({0, 0, gerundet(b, 2), gerundet(h, 2)}));
    form.setzen("/Matrix", drehmatrix(_drehung, b, h));
    form.setzen("/Resources", std::move(ressourcen));
    return PdfWert::verweis(_roh.neu(PdfWert::strom(std::move(form), Bytes(inhalt))));
  }

  static PdfWert normal(PdfWert bild) { return PdfWert::dict({{"/N", std::move(bild)}}); }

  PdfRoh& _roh;
  // The constructor reads _merkmale, _rand and _schrift out of _widget, and members are
  // initialised in the order of their declaration, so _widget has to stay first.
  const PdfWert _widget, _merkmale, _rand;
  const Feldschrift _schrift;
  PdfRechteck _ganz;  // as its picture lies, before it is turned
  int _drehung = 0;   // quarter turns, counterclockwise
  double _randbreite = 1;
  TextFormat _format;
  PdfWert _bild{};
};

// An entry of /Opt is either a text or a pair of code and shown text.
std::string angezeigt(const PdfObjekte& roh, const PdfWert& eintrag) {
  const PdfWert e = roh.aufloesen(eintrag);
  return (e.istListe() ? roh.aufloesen(e[1]) : e).text();
}

// Keeps the old entries, and with them their codes, wherever a shown text is still there, even at
// another position. What is left over is matched by position or made new.
std::vector<PdfWert> neueOptionen(const PdfObjekte& roh, const std::vector<PdfWert>& alte,
                                  const std::vector<std::string>& texte) {
  // Old positions for each shown text, in order, so that of two equal texts each takes an entry of
  // its own.
  std::unordered_map<std::string, std::deque<size_t>> orte;
  for (size_t i = 0; i < alte.size(); ++i) orte[angezeigt(roh, alte[i])].push_back(i);
  std::vector<PdfWert> neue(texte.size());
  std::vector<bool> bleibt(alte.size());
  for (size_t i = 0; i < texte.size(); ++i) {
    const auto da = orte.find(texte[i]);
    if (da == orte.end() || da->second.empty()) continue;
    neue[i] = alte[da->second.front()];
    bleibt[da->second.front()] = true;
    da->second.pop_front();
  }
  // This needs the first pass to be complete: an old entry that moved elsewhere must not lend its
  // code to the text now at its place. From A, B to X, A the X gets a new code, because A took the
  // first entry along.
  for (size_t i = 0; i < texte.size(); ++i) {
    if (!neue[i].istNull()) continue;
    // One that only reads differently now still means the same, but for shares.
    const PdfWert alt = alte.size() == texte.size() && !bleibt[i] ? roh.aufloesen(alte[i]) : PdfWert();
    // A code that optionscode() would derive from the old text is derived anew from the new one; a
    // different one is kept. If "DE" is such a code, "Deutschland" renamed to "Germany" stays
    // "DE".
    const bool eigener = alt.istListe() && roh.aufloesen(alt[0]).text() != optionscode(angezeigt(roh, alt));
    const PdfWert code = eigener ? alt[0] : PdfWert::text(optionscode(texte[i]));
    neue[i] = PdfWert::text(texte[i]);
    if (eigener || code != neue[i]) neue[i] = PdfWert::liste({code, neue[i]});
  }
  return neue;
}

}  // namespace

// fmod comes first so that the conversion to int stays in range, and adding 4 lifts negative
// turns: -90 gives -1 + 4 = 3, 450 gives 1. Angles between the quarters are cut towards zero.
int viertel(const PdfWert& grad) { return (int(std::fmod(grad.zahl(0), 360) / 90) + 4) % 4; }

// Width and height are those of the picture before it is turned. The last two numbers push it back
// to where 0 0 is its lower left corner: at one quarter the point x, y goes to hoehe - y, x.
PdfWert drehmatrix(int viertel, double breite, double hoehe) {
  switch (viertel) {
    case 1:
      return PdfWert::liste({0, 1, -1, 0, hoehe, 0});
    case 2:
      return PdfWert::liste({-1, 0, 0, -1, breite, hoehe});
    case 3:
      return PdfWert::liste({0, -1, 1, 0, 0, breite});
    default:
      return {};
  }
}

void optionenAendern(PdfRoh& roh, int feld, const std::vector<std::string>& optionen,
                     const std::vector<std::string>& codes) {
  PdfWert f = roh.objekt(feld);
  std::vector<PdfWert> neue = neueOptionen(roh, roh.geerbt(f, "/Opt").liste(), optionen);
  // Codes count when there is one for each option; with any other number of them the loop does not
  // run and the entries stay as they are.
  for (size_t i = 0; codes.size() == neue.size() && i < neue.size(); ++i) {
    const PdfWert alt = roh.aufloesen(neue[i]);
    if ((alt.istListe() ? roh.aufloesen(alt[0]) : alt).text() != codes[i])
      neue[i] = PdfWert::liste({PdfWert::text(codes[i]), alt.istListe() ? alt[1] : alt});
  }
  f.setzen("/Opt", PdfWert::liste(neue));
  // Both hold positions in the list, which may now point to other entries.
  for (const char* stelle : {"/I", "/TI"}) f.entfernen(stelle);  // of the old entries
  roh.setzen(feld, std::move(f));
}

// This and the next two return the value for /AP and leave it to the caller to set it, but the
// form objects it refers to are already added to roh.
PdfWert feldkasten(PdfRoh& roh, int widget) { return Widgetbild(roh, widget).kastenBild(); }
PdfWert schalterBild(PdfRoh& roh, int widget, const PdfWert& an) { return Widgetbild(roh, widget).schalter(an); }
PdfWert druckknopfBild(PdfRoh& roh, int widget) {
  return Widgetbild(roh, widget).druckknopf(roh.aufloesen(roh.dict(roh.objekt(widget)["/MK"])["/CA"]).text());
}

// ---------------------------------------------------------------- buttons

PdfWert zustandsname(const std::string& exportwert) {
  // A name needs something after its slash, so an empty value gets "Ja".
  return PdfWert::name('/' + (exportwert.empty() ? "Ja" : exportwert));
}

// The name of the "on" state is the first key under /N other than /Off; without one the result is
// null.
PdfWert zustandAn(const PdfObjekte& roh, const PdfWert& widget) {
  const PdfWert bilder = roh.dict(roh.dict(widget["/AP"])["/N"]);
  if (!bilder.istDict()) return {};
  for (const auto& [name, inhalt] : bilder.eintraege()) {
    if (name != "/Off") return PdfWert::name(name);
  }
  return {};
}

void zustandUmbenennen(PdfRoh& roh, int widget, const PdfWert& alt, const PdfWert& neu) {
  PdfWert w = roh.objekt(widget), bilder = roh.dict(w["/AP"]);
  // /AS picks the picture from all three dictionaries by the same name, so the state is renamed in
  // each that has it.
  for (const char* art : {"/N", "/D", "/R"}) {
    const PdfWert zustaende = roh.dict(bilder[art]);
    if (!zustaende.istDict() || !zustaende.hat(alt.name())) continue;
    PdfWert umbenannt = PdfWert::dict();
    for (const auto& [name, bild] : zustaende.eintraege())
      umbenannt.setzen(name == alt.name() ? neu.name() : name, bild);
    bilder.setzen(art, std::move(umbenannt));
  }
  w.setzen("/AP", std::move(bilder));
  // A button that shows another state, such as /Off, keeps it.
  if (roh.aufloesen(w["/AS"]) == alt) w.setzen("/AS", neu);
  roh.setzen(widget, std::move(w));
}

void exportwertAendern(PdfRoh& roh, int feld, int widget, const std::string& wert) {
  const PdfWert f = roh.objekt(feld);
  std::vector<PdfWert> werte = roh.geerbt(f, "/Opt").liste();
  if (!werte.empty()) {  // in the order of the buttons, because names of states cannot hold every text
    const std::vector<PdfWert> knoepfe = roh.array(f["/Kids"]).liste();
    const auto ort = size_t(std::ranges::find(knoepfe, PdfWert::verweis(widget)) - knoepfe.begin());
    // A field without /Kids is its own widget and has position 0. If there are buttons but this
    // one is not among them, nothing is changed.
    if (ort == knoepfe.size() && ort > 0) return;
    if (ort >= werte.size()) werte.resize(ort + 1, PdfWert::text(""));  // for these the names of states hold
    werte[ort] = PdfWert::text(wert);
    return roh.setzen(feld, "/Opt", PdfWert::liste(std::move(werte)));
  }
  const PdfWert w = roh.objekt(widget), alt = zustandAn(roh, w), neu = zustandsname(wert);
  if (alt.istNull() || alt == neu) return;
  // If /V has this name while this button is not on, it may stand for another button with the same
  // state name, so /V then stays.
  const bool an = roh.aufloesen(w["/AS"]) == alt;
  zustandUmbenennen(roh, widget, alt, neu);
  if (an && roh.aufloesen(roh.objekt(feld)["/V"]) == alt) roh.setzen(feld, "/V", neu);
  if (roh.aufloesen(roh.objekt(feld)["/DV"]) == alt) roh.setzen(feld, "/DV", neu);
}

PdfWert knopfAktion(const std::string& art) {
  if (art == "zuruecksetzen") return PdfWert::aus("<< /S /ResetForm >>");
  if (art == "drucken") return PdfWert::aus("<< /S /Named /N /Print >>");
  if (art.starts_with("url:"))
    return PdfWert::dict({{"/S", PdfWert::name("/URI")}, {"/URI", PdfWert::bytes(art.substr(4))}});
  return {};
}

std::string knopfartLesen(const PdfObjekte& roh, const PdfWert& widget) {
  // The patterns span the whole script, so one with further statements does not count:
  // "this.print(true);" is printing, but not when another call follows.
  static const Muster drucken("^(?:this\\.)?print\\([^;]*\\);?$"), leeren("^(?:this\\.)?resetForm\\(\\);?$");
  PdfWert aktion = roh.dict(widget["/A"]);
  if (aktion.istNull()) aktion = roh.dict(roh.dict(widget["/AA"])["/U"]);
  const PdfWert art = roh.wert(aktion, "/S");
  const std::string skript = getrimmt(skriptText(roh, aktion).value_or(""));
  if ((art.istName("/Named") && roh.wert(aktion, "/N").istName("/Print")) || !drucken.teile(skript).empty())
    return "drucken";
  // A reset limited to certain fields is not reported as this kind, since knopfAktion() would
  // write it back as a reset of the whole form.
  if ((art.istName("/ResetForm") && !aktion.hat("/Fields")) || !leeren.teile(skript).empty()) return "zuruecksetzen";
  return art.istName("/URI") ? "url:" + roh.wert(aktion, "/URI").text() : "";
}

void druckknopfAendern(PdfRoh& roh, int widget, const FormFeld& neu) {
  const FormFeld* alt = neu.quelle.get();
  PdfWert w = roh.objekt(widget);
  // Without an earlier version both action and caption are written. Otherwise an action that was
  // not changed stays as the file has it, including kinds that knopfAktion() cannot express.
  if (!alt || alt->aktion != neu.aktion) {
    PdfWert aktion = knopfAktion(neu.aktion);
    // Actions chained behind the old one are carried over to the new one.
    const PdfWert danach = roh.dict(w["/A"])["/Next"];
    if (!aktion.istNull() && !danach.istNull()) aktion.setzen("/Next", danach);
    w.setzen("/A", std::move(aktion));
    w.setzen("/OstrelAktion", PdfWert::text(neu.aktion));
    roh.setzen(widget, w);
  }
  if (alt && alt->beschriftung == neu.beschriftung) return;
  // beschriftung() does not use the size, so zeros will do; it turns an empty caption into "OK".
  const std::string beschriftung = FeldBilder{neu, 0, 0}.beschriftung();
  PdfWert merkmale = roh.dict(w["/MK"]);  // its own ones: others may share them
  merkmale.setzen("/CA", PdfWert::text(beschriftung));
  w.setzen("/MK", std::move(merkmale));
  if (w.hat("/OstrelBeschriftung")) w.setzen("/OstrelBeschriftung", PdfWert::text(beschriftung));
  // Stored first, because the Widgetbild in the next line reads the widget from roh again. The new
  // /AP has /N alone, so pictures for the pressed button with the old caption go as well.
  roh.setzen(widget, std::move(w));
  roh.setzen(widget, "/AP", Widgetbild(roh, widget).druckknopf(beschriftung));
}

}  // namespace ostrel
