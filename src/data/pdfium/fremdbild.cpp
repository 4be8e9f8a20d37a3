/*
 * Gives PDF annotations that carry no appearance stream one of their own, where the engine would
 * draw them badly or not at all. fremdbilderErgaenzen walks the pages and hands annotations to
 * fremdbildSchreiben, which asks fremdbildFehlt, lets a Fremdbild draw and then enters the result
 * in the document. Drawing collects content operators and a growing frame in memory; the document
 * is written to only once malen has returned true. Visible replies to comments take another path:
 * they are hidden by a flag instead of being drawn.
 */
#include "data/pdfium/fremdbild.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <charconv>
#include <cmath>

#include "data/modell/anmerkungen/anmerkung_satz.h"
#include "data/modell/text/text_aenderung.h"
#include "data/pdf_roh/anmerkungen/pdf_nachtrag_annotationen.h"
#include "data/pdf_roh/datei/pdf_sammeln.h"
#include "data/pdf_roh/formular/feld_bilder.h"
#include "data/pdf_roh/formular/feldschrift.h"
#include "data/pdfium/erscheinungsbild.h"
#include "data/pdfium/rohe_seite.h"
#include "data/pdfium/rohsatz.h"
#include "grund/text.h"
#include "grund/zahl.h"

namespace ostrel {
namespace {

constexpr Farbe SCHWARZ = 0xFF000000;
constexpr int BLEIBT_GLEICH = 8 | 16;  // flags: neither zoomed nor turned

// Takes the numbers in pairs; an odd one at the end is dropped, so 1 2 3 gives the single point
// (1, 2).
std::vector<PdfPunkt> punkteAus(const std::vector<double>& zahlen) {
  std::vector<PdfPunkt> aus;
  for (size_t i = 0; i + 1 < zahlen.size(); i += 2) aus.push_back({zahlen[i], zahlen[i + 1]});
  return aus;
}

// Files may say anything; what lies far off every page would only take time.
bool inGrenzen(const std::vector<PdfPunkt>& punkte) {
  // NaN fails both comparisons and is turned away like a far point. An empty list passes, so
  // callers that need points must test for them.
  constexpr double WEITESTER = 100'000;
  constexpr size_t MEISTE = 200'000;
  return punkte.size() <= MEISTE && std::ranges::all_of(punkte, [](PdfPunkt p) {
           return std::fabs(p.x) <= WEITESTER && std::fabs(p.y) <= WEITESTER;
         });
}

// The engine draws wave by wave, and some have no end.
bool endloseWelle(const PdfObjekte& roh, const PdfWert& a) {
  return roh.wert(a, "/Subtype").istName("/Squiggly") &&
         !(inGrenzen(punkteAus(zahlenAus(roh, a["/QuadPoints"]))) && inGrenzen(punkteAus(zahlenAus(roh, a["/Rect"]))));
}

// "NotForPublicRelease" as it stands on a stamp.
std::string stempeltext(std::string_view name) {
  // A blank goes before each capital but the first letter, which gives "NOT FOR PUBLIC RELEASE".
  // The casts matter: isupper and toupper are undefined for negative char values.
  std::string aus;
  for (const char c : name) {
    if (std::isupper(static_cast<unsigned char>(c)) && !aus.empty()) aus += ' ';
    aus += char(std::toupper(static_cast<unsigned char>(c)));
  }
  return aus;
}

// One object serves one annotation: construct, call malen, and call eintragen only if that
// returned true. After false, _inhalt may already hold part of a drawing, such as the side lines
// of a dimension line, and has to be thrown away with the object.
class Fremdbild {
 public:
  Fremdbild(const PdfObjekte& roh, const PdfWert& a)
      : _roh(roh), _a(a), _rechteck(rechteckLesen(roh, a, {})), _innen(kastenLesen(roh, a, {})) {
    const PdfWert stil = roh.dict(a["/BS"]);
    const std::vector<double> rand = zahlenAus(roh, a["/Border"]);
    _farbe = farbe("/C");
    _flaeche = farbe("/IC");
    // /W of the border style wins over the third number of /Border, and without either the width
    // is 1. So /Border [0 0 3] without /BS gives 3.
    _breite = std::clamp(roh.zahl(stil["/W"]).value_or(rand.size() > 2 ? rand[2] : 1), 0.0, 1000.0);
    _deckkraft = std::clamp(roh.zahl(a["/CA"]).value_or(1), 0.0, 1.0);
    _muster = strichmusterLesen(roh, a);
    _wolkig = wolkenrand(roh, a);
  }

  // False: the engine draws it well enough.
  bool malen() {
    // Has to come before the bounds test: a wave with a far-off /Rect would otherwise return false
    // there and go to the engine, which is what must not happen.
    if (endloseWelle(_roh, _a)) return geradeStriche();
    const auto ecken = _rechteck.ecken();
    // Checks the rectangle alone. Points from /L, /Vertices or /CL are checked later, in zug and
    // modell.
    if (!inGrenzen({ecken[0], ecken[1]})) return false;
    const std::string art = _roh.wert(_a, "/Subtype").name();
    if (art == "/Line") return linie();
    if (art == "/PolyLine") return zug(punkteAus(zahlenAus(_roh, _a["/Vertices"])), ende(0), ende(1));
    if (art == "/Polygon") return vieleck();
    if (art == "/Square" || art == "/Circle") return form(art == "/Circle");
    if (art == "/FreeText") return freitext();
    if (art == "/Stamp") return stempel();
    if (art == "/Caret") return einfuegezeichen();
    if (art == "/Text") return symbol(AnmerkungsArt::notiz, 0xFFFFFF00);
    if (art == "/FileAttachment") return symbol(AnmerkungsArt::anhang, SCHWARZ);
    if (art == "/Sound") return symbol(AnmerkungsArt::ton, SCHWARZ);
    return art == "/Redact" && schwaerzung();
  }

  // /Rect and /BBox get the same rectangle and the form has no /Matrix, so the content stands in
  // page coordinates and is neither moved nor scaled. Keys of the annotation that are not set here
  // stay as they were.
  void eintragen(PdfRoh& roh, int nummer) const {
    const PdfWert rechteck = PdfWert::liste({_rahmen.links, _rahmen.unten, _rahmen.rechts, _rahmen.oben});
    // /CA is for strokes and /ca for fills; both take the annotation's one opacity. The name /GS
    // is the one that dazu calls up.
    const PdfWert zustand = PdfWert::dict({{"/CA", _deckkraft}, {"/ca", _deckkraft}});
    PdfWert schriften = PdfWert::dict();
    for (const auto& [name, schrift] : _schriften) schriften.setzen(name, PdfWert::verweis(roh.neu(schrift)));
    for (auto& [name, schrift] : _satz.schriften(roh)) schriften.setzen(name, std::move(schrift));
    PdfWert bild = PdfWert::aus("<< /Type /XObject /Subtype /Form >>");
    bild.setzen("/BBox", rechteck);
    bild.setzen("/Resources", PdfWert::dict({{"/ExtGState", PdfWert::dict({{"/GS", zustand}})}, {"/Font", schriften}}));
    PdfWert a = _a;
    a.setzen("/Rect", rechteck);
    // Distances from the frame to the box in the order left, bottom, right, top. With a pointer
    // that widens the frame to 0 while the box starts at 40, the first is 40. When the frame
    // equals the old /Rect, the old /RD still holds and is left alone.
    if (_kasten && _rahmen != _rechteck)  // where the box is in it
      a.setzen("/RD", PdfWert::liste({_kasten->links - _rahmen.links, _kasten->unten - _rahmen.unten,
                                      _rahmen.rechts - _kasten->rechts, _rahmen.oben - _kasten->oben}));
    a.setzen("/AP", PdfWert::dict({{"/N", PdfWert::verweis(roh.neu(PdfWert::strom(bild, Bytes(_inhalt))))}}));
    // Adds the bits to those already set: 4 becomes 28.
    if (_bleibtGleich) a.setzen("/F", roh.wert(a, "/F").ganz(0) | BLEIBT_GLEICH);
    roh.setzen(nummer, std::move(a));
  }

 private:
  std::optional<Farbe> farbe(const char* schluessel) const {
    return farbeLesen(_roh, _roh.array(_a[schluessel]).liste());
  }
  double zahl(const char* schluessel) const { return _roh.zahl(_a[schluessel]).value_or(0); }

  Linienende ende(int i) const {
    const PdfWert enden = _roh.wert(_a, "/LE");  // of a callout it is a name alone
    const std::string name = (enden.istListe() ? _roh.aufloesen(enden[i]) : enden).name();
    // Cuts the leading slash. The test for empty is needed because substr(1) throws on an empty
    // string.
    return linienendeAusPdf(name.empty() ? name : name.substr(1));
  }

  // ---------------------------------------------------------------- drawing

  void dazu(const std::string& inhalt, const PdfRechteck& platz) {
    // q and Q keep colours, width and dashes from leaking into the next piece, so each piece must
    // set its own. platz has to cover all that the piece paints, since _rahmen becomes the /BBox
    // and whatever lies beyond it is clipped.
    _inhalt += "q /GS gs " + inhalt + " Q ";
    _rahmen = _rahmen.vereint(platz);
  }

  bool modell(AnmerkungsDaten d) {
    if (d.punkte.empty() || !inGrenzen(d.punkte)) return false;
    const AnmerkungPtr a = neueAnmerkung(std::move(d));
    dazu(erscheinungsbild(*a), a->umriss());
    return true;
  }

  // The first point moves, the others draw: "m" while aus is still empty, then "l". The path is
  // left unpainted, and the caller adds S, s or b.
  static std::string weg(const std::vector<PdfPunkt>& punkte) {
    std::string aus;
    for (const PdfPunkt& p : punkte) aus += pdfZahlen({p.x, p.y}) + (aus.empty() ? "m " : "l ");
    return aus;
  }

  std::string stift(Farbe linie) const { return pdfFarbe(linie) + " RG " + pdfZahlen({_breite}) + "w "; }

  // Ends are filled only when the file names a colour for it, and never dashed.
  bool zug(std::vector<PdfPunkt> punkte, Linienende anfang, Linienende ende, Farbe linie) {
    if (punkte.size() < 2 || !inGrenzen(punkte)) return false;
    // Built for its dash pattern, the shapes of its line ends and its outline; the operators are
    // written here and not by erscheinungsbild.
    const AnmerkungPtr a = neueAnmerkung({.art = AnmerkungsArt::streckenzug,
                                          .punkte = std::move(punkte),
                                          .breite = _breite,
                                          .strichmuster = _muster,
                                          .anfang = anfang,
                                          .ende = ende});
    std::string muster;
    for (const double laenge : a->musterZumZeichnen()) muster += pdfZahlen({laenge});
    // Round joins and dashes hold for the line itself. Both are reset after S so that the ends
    // come out solid and with sharp corners.
    std::string inhalt = stift(linie) + "[" + muster + "] 0 d 1 j " + weg(a->punkte) + "S [] 0 d 0 j ";
    if (_flaeche) inhalt += pdfFarbe(*_flaeche) + " rg ";
    // Open ends are stroked with S. Closed ones are closed and stroked with s, or also filled with
    // b when /IC gave a colour.
    for (const Figur& f : a->linienendenFormen())
      inhalt += weg(f.punkte) + (!f.geschlossen ? "S " : _flaeche ? "b " : "s ");
    dazu(inhalt, a->umriss());
    return true;
  }
  // For kinds whose /C is the line colour. freitext names its colour itself, as /C is the
  // background there.
  bool zug(std::vector<PdfPunkt> punkte, Linienende anfang, Linienende ende) {
    return zug(std::move(punkte), anfang, ende, _farbe.value_or(SCHWARZ));
  }

  // In one of the standard fonts or, when these lack its letters, in those of the system.
  std::string schriftzug(const SatzZeile& z) {
    if (!winAnsiReicht(z.text)) return _satz.zeile(z.gemalt(), z.format, z.groesse);
    PdfWert schrift = PdfWert::aus("<< /Type /Font /Subtype /Type1 /Encoding /WinAnsiEncoding /BaseFont /" +
                                   z.format.pdfSchrift() + " >>");
    // Equal font dictionaries share one entry, so two lines in the same font both use /F0. For a
    // new font the distance to the end is the next free number; the name must be made before
    // emplace_back, which invalidates da.
    const auto da = std::ranges::find(_schriften, schrift, &PdfWert::Eintrag::second);
    const std::string name = "/F" + std::to_string(da - _schriften.begin());
    if (da == _schriften.end()) _schriften.emplace_back(name, std::move(schrift));
    return name + ' ' + pdfZahlen({z.groesse}) + "Tf " + winAnsiText(z.text) + " Tj";
  }

  void textzeile(const SatzZeile& z) {
    if (z.text.empty()) return;
    const double breite = z.format.textBreite(z.text) * z.groesse;
    const auto [p, enger] = z.lage(breite);
    const PdfPunkt x = z.achsen.x * enger, hoch = -z.achsen.y, bis = p + x * breite;
    // The text matrix takes the line's direction, the upward direction and the start. The space
    // claimed reaches one font size above the baseline and 0.3 below it: 10 and 3 at size 10.
    dazu("BT " + pdfFarbe(z.farbe) + " rg " + zahlText(x.x, 4) + ' ' + zahlText(x.y, 4) + ' ' + zahlText(hoch.x, 4) +
             ' ' + zahlText(hoch.y, 4) + ' ' + pdfZahlen({p.x, p.y}) + "Tm " + schriftzug(z) + " ET",
         PdfRechteck::ausPunkten({p + hoch * z.groesse, bis + hoch * z.groesse, p - hoch * (0.3 * z.groesse),
                                  bis - hoch * (0.3 * z.groesse)}));
  }

  // ---------------------------------------------------------------- the kinds

  // A dimension line stands beside its points, with a line from each of them, and may bear its text.
  bool linie() {
    const std::vector<PdfPunkt> punkte = punkteAus(zahlenAus(_roh, _a["/L"]));
    if (punkte.size() < 2) return false;
    const double lang = abstand(punkte[0], punkte[1]), abseits = zahl("/LL");
    const Linienende anfang = ende(0), schluss = ende(1);
    // Without length there is no direction to divide out, so the two points are drawn as they are.
    // Written this way the test catches NaN too.
    if (!(lang > 0)) return zug({punkte[0], punkte[1]}, anfang, schluss);
    const PdfPunkt richtung = (punkte[1] - punkte[0]) * (1 / lang), seite = nachLinks(richtung);
    const PdfPunkt a = punkte[0] + seite * abseits, b = punkte[1] + seite * abseits;
    if (abseits != 0) {
      // The sign makes gap and overhang follow the side of /LL. With /LL -20, /LLO 3 and /LLE 5
      // the side line runs from -3 to -25.
      const double sinn = abseits < 0 ? -1 : 1;
      for (const PdfPunkt& p : {punkte[0], punkte[1]})
        zug({p + seite * (sinn * zahl("/LLO")), p + seite * (abseits + sinn * zahl("/LLE"))}, {}, {});
    }
    const std::string text = _roh.wert(_a, "/Cap").wahr() ? getrimmt(textLesen(_roh, _a, "/Contents")) : "";
    // Text of several lines is not set into the line; the line is then drawn without it.
    if (text.empty() || text.find('\n') != text.npos) return zug({a, b}, anfang, schluss);

    constexpr double GROESSE = 9, LUFT = 3;
    std::vector<double> versatz = zahlenAus(_roh, _a["/CO"]);
    // Fills up with zeros or cuts off, so that both offsets can be read whatever the file holds.
    versatz.resize(2);
    const bool versetzt = versatz[0] != 0 || versatz[1] != 0;
    const double platz = TextFormat().textBreite(text) * GROESSE;
    // The text breaks the line only if it fits with 3 units of air on both sides. Text 50 wide
    // needs 56, so on a line of 40 it goes above. Shifted text goes without a gap as well, since
    // it no longer sits at the middle.
    const bool darueber = _roh.wert(_a, "/CP").istName("/Top") || platz + 2 * LUFT > lang || versetzt;
    const PdfPunkt mitte = (a + b) * 0.5;
    SatzZeile z{.text = text, .groesse = GROESSE, .farbe = _farbe.value_or(SCHWARZ), .achsen = {richtung, -seite}};
    // Turns text by half a circle when the line runs to the left. The small tolerance keeps
    // rounding from flipping the text of an upright line.
    if (richtung.x < -1e-6) z.achsen = {-richtung, seite};  // as it is read
    // Goes back half the text width from the middle. The second axis points down: above the line
    // the baseline is raised by the line width plus 2, otherwise it drops by 3.15 so that the
    // letters straddle the line.
    z.anfang = mitte - z.achsen.x * (platz / 2) + z.achsen.y * (darueber ? -_breite - 2 : 0.35 * GROESSE);
    // The offset follows the line's own direction, not the axes of text that may have been turned.
    z.anfang = z.anfang + richtung * versatz[0] + seite * versatz[1];
    textzeile(z);
    if (darueber) return zug({a, b}, anfang, schluss);
    const PdfPunkt luecke = richtung * (platz / 2 + LUFT);
    // Each half bears just its outer end. The halves cannot overlap, because text wider than the
    // line less its air was sent above.
    return zug({a, mitte - luecke}, anfang, {}) && zug({mitte + luecke, b}, {}, schluss);
  }

  // What polygons, rectangles and ellipses have in common. Without /C the edge is black, and
  // without /IC the shape stays unfilled.
  AnmerkungsDaten flaeche(AnmerkungsArt art, std::vector<PdfPunkt> punkte) const {
    return {.art = art,
            .punkte = std::move(punkte),
            .farbe = _farbe.value_or(SCHWARZ),
            .breite = _breite,
            .gefuellt = _flaeche.has_value(),
            .fuellfarbe = _flaeche,
            .strichmuster = _muster,
            .wolkig = _wolkig};
  }

  bool vieleck() {
    std::vector<PdfPunkt> punkte = punkteAus(zahlenAus(_roh, _a["/Vertices"]));
    return punkte.size() > 1 && modell(flaeche(AnmerkungsArt::vieleck, std::move(punkte)));
  }

  // The engine knows neither clouds nor frames that are larger than their shape.
  bool form(bool rund) {
    // Half the width inwards, so that the outer edge of the stroke lies on the box: with width 4,
    // 0 to 100 becomes 2 to 98.
    const PdfRechteck r = _innen.erweitert(-_breite / 2);
    if ((_wolkig == 0 && _innen == _rechteck) || r.leer()) return false;
    const auto ecken = r.ecken();
    return modell(flaeche(rund ? AnmerkungsArt::ellipse : AnmerkungsArt::rechteck, {ecken[0], ecken[1]}));
  }

  // Some programs say all of it in /DS: "font: bold 20pt Arial;text-align:center;color:#ff0000".
  void nachStil(const std::string& stil, AnmerkungsDaten& d) const {
    if (const size_t punkt = stil.find("pt"); punkt != stil.npos && punkt > 0) {
      // Walks back from "pt" over digits and dots: in "bold 20pt" it stops at the blank and reads
      // 20. punkt > 0 keeps punkt - 1 from wrapping round.
      const size_t davor = stil.find_last_not_of("0123456789.", punkt - 1);
      const size_t von = davor == stil.npos ? 0 : davor + 1;
      if (const auto groesse = zahlLesen(stil.substr(von, punkt - von)); groesse && *groesse > 0)
        d.schriftgroesse = std::min(*groesse, 2000.0);
    }
    const size_t farbe = stil.find("color:");
    // A missing "color:" is passed on as npos, so one test below covers both searches. Six
    // characters must follow the #; "#ff0000" then gives 0xFFFF0000.
    const size_t raute = farbe == stil.npos ? farbe : stil.find('#', farbe);
    if (raute != stil.npos && stil.size() >= raute + 7)
      if (Farbe rgb = 0; std::from_chars(&stil[raute + 1], &stil[raute + 1] + 6, rgb, 16).ec == std::errc())
        d.textfarbe = SCHWARZ | rgb;
    // Replaces the bold that freitext took from the field font.
    d.format.fett = stil.find("bold") != stil.npos;
    d.format.kursiv = stil.find("italic") != stil.npos;
  }

  bool freitext() {
    const std::string text = kommentartext(_roh, _a);
    constexpr size_t LAENGSTER = 100'000;
    if (_rechteck.leer() || text.size() > LAENGSTER) return false;
    const Feldschrift schrift = feldschriftLesen(_roh, _a);
    const PdfRechteck r = _innen;
    // Makes eintragen write /RD, since a pointer may widen the frame beyond the text box.
    _kasten = r;
    const auto ecken = r.ecken();
    AnmerkungsDaten d{.art = AnmerkungsArt::textkasten,
                      .punkte = {ecken[0], ecken[1]},
                      .text = text,
                      .schriftgroesse = schrift.groesse > 0 ? schrift.groesse : 12,
                      .textfarbe = schrift.farbe};
    d.format.schrift = schrift.schrift;
    d.format.fett = schrift.fett;
    // /DS is asked only when the appearance string sets no font with Tf; otherwise size, colour
    // and weight come from feldschriftLesen.
    if (feldaussehen(_roh, _a).find("Tf") == std::string::npos) nachStil(textLesen(_roh, _a, "/DS"), d);
    // Other numbers are pulled to the nearest valid one before the cast: 7 becomes 2.
    d.format.ausrichtung = AbsatzAusrichtung(std::clamp<int64_t>(_roh.wert(_a, "/Q").ganz(0), 0, 2));
    const Farbe linie = schrift.farbe;
    // The result is ignored on purpose: without /CL there are no points, zug returns false and the
    // box is drawn all the same. Coming first, the pointer lies beneath the box.
    zug(punkteAus(zahlenAus(_roh, _a["/CL"])), ende(0), {}, linie);
    const bool rand = _breite > 0;
    const PdfRechteck kasten = r.erweitert(-_breite / 2);
    // B fills and strokes, S strokes, f fills. With neither background nor border nothing is
    // painted here.
    if (_farbe || rand)
      dazu((_farbe ? pdfFarbe(*_farbe) + " rg " : "") + (rand ? stift(linie) : "") +
               pdfZahlen({kasten.links, kasten.unten, kasten.breite(), kasten.hoehe()}) + "re " +
               (_farbe && rand ? "B"
                : rand         ? "S"
                               : "f"),
           r);
    for (const SatzZeile& z : gesetzterText(*neueAnmerkung(std::move(d)))) textzeile(z);
    // Even an empty box without a border keeps its place, and /RD is measured from a frame that
    // holds the box.
    _rahmen = _rahmen.vereint(r);
    return true;
  }

  bool stempel() {
    const std::string name = _roh.wert(_a, "/Name").name();
    if (_rechteck.leer()) return false;
    const auto ecken = _rechteck.ecken();
    const std::string text = stempeltext(name.empty() ? "Draft" : name.substr(1));
    // Not painted itself; it supplies the colour of the frame and the text to be set.
    const AnmerkungPtr a = neueAnmerkung({.art = AnmerkungsArt::stempel,
                                          .punkte = {ecken[0], ecken[1]},
                                          .farbe = _farbe.value_or(0xFFC00000),
                                          .text = text});
    // At a height of 50 the frame is 3 thick, is drawn 1.5 inside the rectangle and has corners of
    // radius 7.5. Low stamps keep a thickness of at least 1.
    const double dicke = std::max(1.0, 0.06 * _rechteck.hoehe());
    const auto innere = _rechteck.erweitert(-dicke / 2).ecken();
    modell({.art = AnmerkungsArt::rechteck,
            .punkte = {innere[0], innere[1]},
            .farbe = a->farbe,
            .breite = dicke,
            .eckenradius = 0.15 * _rechteck.hoehe()});
    for (const SatzZeile& z : gesetzterText(*a)) textzeile(z);
    return true;
  }

  bool einfuegezeichen() {
    const PdfRechteck r = _innen;
    // An open peak: lower left, top middle, lower right.
    return zug({{r.links, r.unten}, {r.mitte().x, r.oben}, {r.rechts, r.unten}}, {}, {});
  }

  bool symbol(AnmerkungsArt art, Farbe sonst) {
    const std::string name = _roh.wert(_a, "/Name").name(), wort = name.empty() ? name : name.substr(1);
    _bleibtGleich = art == AnmerkungsArt::notiz;
    // Hangs from the upper left corner of /Rect. The rest of that rectangle does not count, as
    // eintragen replaces it with the outline of the symbol.
    return modell({.art = art,
                   .punkte = {{_rechteck.links, _rechteck.oben}},
                   .farbe = _farbe.value_or(sonst),
                   .symbol = notizSymbolAusPdf(wort),
                   .anhangSymbol = anhangSymbolAusPdf(wort)});
  }

  bool geradeStriche() {
    // One straight line for each marked line of text, raised by its width above the lower edge, or
    // a single one along /Rect when no lines are marked.
    std::vector<PdfRechteck> zeilen = markierteZeilen(_roh, _a, {});
    if (zeilen.empty()) zeilen.push_back(_rechteck);
    for (const PdfRechteck& r : zeilen)
      dazu(stift(_farbe.value_or(SCHWARZ)) + weg({{r.links, r.unten + _breite}, {r.rechts, r.unten + _breite}}) + "S",
           r);
    return true;
  }

  // Areas that another program has marked to be redacted.
  bool schwaerzung() {
    std::vector<PdfRechteck> flaechen = markierteZeilen(_roh, _a, {});
    if (flaechen.empty()) flaechen.push_back(_rechteck);
    // Only outlines the areas, in red unless /OC says otherwise; the content beneath stays. Half
    // of the stroke lies outside the edge, hence the wider frame.
    for (const PdfRechteck& r : flaechen)
      dazu(stift(farbe("/OC").value_or(0xFFFF0000)) + pdfZahlen({r.links, r.unten, r.breite(), r.hoehe()}) + "re S",
           r.erweitert(_breite / 2));
    return true;
  }

  // Both are references and must outlive this object.
  const PdfObjekte& _roh;
  const PdfWert& _a;
  const PdfRechteck _rechteck, _innen;
  // Empty means that the file named no colour; each kind then picks its own fallback.
  std::optional<Farbe> _farbe, _flaeche;
  double _breite = 1, _deckkraft = 1;
  std::vector<double> _muster;
  int _wolkig = 0;
  bool _bleibtGleich = false;

  std::string _inhalt;
  PdfRechteck _rahmen = PdfRechteck::ausPunkten({});
  std::optional<PdfRechteck> _kasten;  // of a text that may have a pointer beside it
  std::vector<PdfWert::Eintrag> _schriften;
  Rohsatz _satz;
};

// Hidden and NoView, together 34. The tests against it want both bits clear.
constexpr int VERSTECKT = 2, UNSICHTBAR = VERSTECKT | 32;

// What was answered to a comment is read in its window. The engine would paint a note for it over the text.
bool antwortZuSehen(const PdfObjekte& roh, const PdfWert& a) {
  // Members of a group are not answers, and /IRT must lead to an existing dictionary. Once the
  // hidden flag is set this is false, so a second run changes nothing.
  return a.hat("/IRT") && roh.wert(a, "/Subtype").istName("/Text") && !roh.wert(a, "/RT").istName("/Group") &&
         !roh.dict(a["/IRT"]).istNull() && (roh.wert(a, "/F").ganz(0) & UNSICHTBAR) == 0;
}

}  // namespace

bool fremdbildFehlt(const PdfObjekte& roh, const PdfWert& a) {
  if (antwortZuSehen(roh, a) || (!a.hat("/AP") && endloseWelle(roh, a))) return true;
  // Must agree with the kinds that malen knows: one that is missing here never gets there.
  // /Squiggly is left out because it is dealt with above.
  constexpr std::array<std::string_view, 12> arten{"/Line",   "/PolyLine",       "/Polygon", "/Square",
                                                   "/Circle", "/FreeText",       "/Stamp",   "/Caret",
                                                   "/Text",   "/FileAttachment", "/Sound",   "/Redact"};
  if (a.hat("/AP") || std::ranges::find(arten, roh.wert(a, "/Subtype").name()) == arten.end()) return false;
  // Answers of the other kinds, a /Square for instance, get no picture either, nor do hidden
  // annotations.
  const bool antwort = a.hat("/IRT") && !roh.wert(a, "/RT").istName("/Group");
  return !antwort && (roh.wert(a, "/F").ganz(0) & UNSICHTBAR) == 0;
}

void fremdbildSchreiben(PdfRoh& roh, int annotation) {
  // Fremdbild refers to this value until eintragen is done, so it has to live in this scope.
  const PdfWert a = roh.objekt(annotation);
  // Comes before drawing, since fremdbildFehlt is true for answers as well and they would
  // otherwise be painted.
  if (antwortZuSehen(roh, a)) return roh.setzen(annotation, "/F", roh.wert(a, "/F").ganz(0) | VERSTECKT);
  if (!fremdbildFehlt(roh, a)) return;
  Fremdbild bild(roh, a);
  if (bild.malen()) bild.eintragen(roh, annotation);
}

void fremdbilderErgaenzen(PdfRoh& roh) {
  for (const int seite : roh.seitenNummern()) {
    // Read anew on each call, because annotationenIndirekt changes the entries between the two
    // uses.
    const auto annotationen = [&] { return roh.array(roh.objekt(seite)["/Annots"]).liste(); };
    // Pages on which nothing is missing are skipped before anything is written, so they stay
    // untouched.
    if (std::ranges::none_of(annotationen(), [&](const PdfWert& a) { return fremdbildFehlt(roh, roh.dict(a)); }))
      continue;
    // Annotations may stand directly in the array. fremdbildSchreiben needs an object number, so
    // they must become references before the loop asks for verweis().
    annotationenIndirekt(roh, seite);
    for (const PdfWert& a : annotationen()) fremdbildSchreiben(roh, a.verweis());
  }
}

}  // namespace ostrel
