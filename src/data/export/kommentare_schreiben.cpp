// Annotations into XFDF elements.
#include <algorithm>
#include <sstream>

#include "data/export/kommentare_xfdf.h"
#include "data/pdf_roh/datei/pdf_datum.h"
#include "engine/pdfium.h"
#include "grund/xml.h"
#include "grund/zahl.h"

namespace ostrel {
namespace {

constexpr Farbe WEISS = 0xFFFFFFFF;  // behind the text of boxes that have no filling

std::string z(double wert) { return zahlText(wert, 2); }

// The shift starts at bit 20 and goes down four bits at a time, so the alpha byte above is left
// out: 0xFFD32F2F becomes #D32F2F. Opacity needs an attribute of its own, which element() writes.
std::string farbe(Farbe f) {
  std::string aus = "#";
  for (int schub = 20; schub >= 0; schub -= 4) aus += "0123456789ABCDEF"[f >> schub & 15];
  return aus;
}

// In the order of a PDF rectangle: left, bottom, right, top. The margins from innenrand() run
// differently: left, top, right, bottom.
std::string rect(const PdfRechteck& r) { return z(r.links) + "," + z(r.unten) + "," + z(r.rechts) + "," + z(r.oben); }

// Semicolons stand between points, a comma between x and y. Measurements ask for four decimals
// through ecken().
std::string punkte(const std::vector<PdfPunkt>& liste, int stellen = 2) {
  std::string aus;
  for (const PdfPunkt& p : liste)
    aus += (aus.empty() ? "" : ";") + zahlText(p.x, stellen) + "," + zahlText(p.y, stellen);
  return aus;
}

// The corners as one reads the text, which may lie on its side: the upper ones, then the lower ones.
std::string vierecke(const std::vector<PdfRechteck>& liste, int drehung = 0) {
  // Eight numbers for each rectangle and no mark between two of them, so a reader has to count
  // them off in eights. A replacement gets no rotation attribute: the order of these corners is
  // what tells how its text is turned.
  std::string aus;
  for (const PdfRechteck& r : liste)
    for (const int unten : {0, 1})
      for (const int rechts : {0, 1}) {
        const PdfPunkt p = rahmenPunkt(r, drehung, rechts, unten);
        aus += (aus.empty() ? "" : ",") + z(p.x) + "," + z(p.y);
      }
  return aus;
}

// Builds a PDF default appearance: font and size, then RG for the frame and rg for the words. The
// frame's colour has to go in here because textfeld() needs the color attribute for what lies
// behind the text. A plain text has no frame and gets no RG.
std::string aussehen(const Anmerkung& a) {
  const auto farbe = [](Farbe f, const char* wofuer) {
    // A channel becomes a fraction of 1 with three decimals: 0x80 is 128 / 255, about 0.502. Alpha
    // is not passed on.
    const auto kanal = [f](int schub) { return zahlText((f >> schub & 255) / 255.0, 3) + " "; };
    return kanal(16) + kanal(8) + kanal(0) + wofuer;
  };
  const std::string rahmen = a.art == AnmerkungsArt::text ? "" : farbe(a.farbe, "RG ");
  return "/Helv " + z(a.schriftgroesse) + " Tf " + rahmen + farbe(a.schriftFarbe(), "rg");
}

// Appends comments to the annots element it is given. eigene() sets _a and _seite, from which the
// const methods below build the elements; fremde() hands its annotation along instead. Both end in
// verlauf(), which adds answers and verdicts as further notes. Where a comment cannot be written,
// false is returned before anything is appended, so a skipped comment leaves no half element
// behind.
class Schreiber {
 public:
  explicit Schreiber(pugi::xml_node annots) : _annots(annots) {}

  bool eigene(const Anmerkung& a, int seite) {
    // Points at the caller's object, which has to live as long as this call; the next call sets it
    // anew.
    _a = &a;
    _seite = seite;
    // schreiben() may append two elements. What stood last before it leads to the first new one,
    // which the answers then refer to: for a replacement that is the caret, not the strike-out. If
    // the list was empty, there is nothing before it and the first child is taken.
    const pugi::xml_node davor = _annots.last_child();
    if (!schreiben(a)) return false;
    verlauf(davor ? davor.next_sibling() : _annots.first_child(), a);
    return true;
  }

  // Copies a comment of another program field by field and leaves out what is not set. Its
  // coordinates are moved by ursprung in here, whereas own comments arrive already moved.
  bool fremde(const FremdeAnmerkung& f, int seite, PdfPunkt ursprung) {
    const char* name = elementVon(f.typ);
    const bool linien = f.typ == FPDF_ANNOT_LINE || f.typ == FPDF_ANNOT_POLYGON || f.typ == FPDF_ANNOT_POLYLINE ||
                        f.typ == FPDF_ANNOT_INK;
    // linienDazu() reads linien[0], so these four types need at least one line. Without it the
    // comment is skipped.
    if (!name || (linien && f.linien.empty())) return false;
    // PDFium numbers highlight, underline, squiggly and strike-out one after another, so a range
    // covers the four.
    const bool markierung = f.typ >= FPDF_ANNOT_HIGHLIGHT && f.typ <= FPDF_ANNOT_STRIKEOUT;
    const PdfRechteck r = f.rechteck.verschoben(ursprung.x, ursprung.y);
    pugi::xml_node e = _annots.append_child(name);
    mit(e, "page", std::to_string(seite));
    mit(e, "rect", rect(r));
    if (f.farbe) mit(e, "color", farbe(*f.farbe));
    if (!f.autor.empty()) mit(e, "title", f.autor);
    if (!f.name.empty()) mit(e, "name", f.name);
    if (!f.betreff.empty()) mit(e, "subject", f.betreff);
    if (f.fuellung) mit(e, "interior-color", farbe(*f.fuellung));
    if (f.breite && !markierung && f.typ != FPDF_ANNOT_TEXT) mit(e, "width", z(*f.breite));
    randstil(e, f.wolkig, f.strichmuster);
    // With replyType group the two are parts of one comment and not question and answer. The
    // strike-out of a replacement points at its caret this way.
    if (!f.gruppe.empty()) mit(mit(e, "inreplyto", f.gruppe), "replyType", "group");
    // The stored date belongs to the old words, so a changed text takes the time of the export.
    daten(e, f.erstellt, f.textGeaendert ? std::optional(jetzt()) : f.geaendert);
    // Hidden goes before locked: a comment that is both is written as hidden alone.
    mit(e, "flags", f.versteckt ? "hidden" : f.gesperrt ? "print,locked" : "print");
    // Both rectangles are unmoved here, which does no harm because only their differences are
    // written. A box that fills the whole rectangle needs no fringe.
    if (!f.kasten.leer() && f.kasten != f.rechteck) mit(e, "fringe", innenrand(f.kasten, f.rechteck));
    if (!f.zeiger.empty()) mit(e, "callout", punkte(verschoben(f.zeiger, ursprung)));
    if (linien) linienDazu(e, f, ursprung);
    if (markierung) {
      std::vector<PdfRechteck> bereiche;
      for (const PdfRechteck& b : f.bereiche) bereiche.push_back(b.verschoben(ursprung.x, ursprung.y));
      // A markup without areas of its own covers its whole rectangle, which is already moved in r.
      mit(e, "coords", vierecke(bereiche.empty() ? std::vector{r} : bereiche));
    }
    mitInhalt(e, f.text);
    formatiert(e, f.formatiert);
    if (!f.aussehen.empty()) kind(e, "defaultappearance", f.aussehen);
    // Packed into AnmerkungsDaten so that own and foreign comments share one verlauf().
    verlauf(e, {.antworten = f.alleAntworten(),
                .status = f.status,
                .statusAutor = f.statusAutor,
                .statusZeit = f.statusZeit,
                .fruehereUrteile = f.fruehereUrteile});
    return true;
  }

 private:
  static Linienzug verschoben(Linienzug linie, PdfPunkt um) {
    for (PdfPunkt& p : linie) p = p + um;
    return linie;
  }
  // From the whole annotation to its box: left, top, right, bottom.
  static std::string innenrand(const PdfRechteck& kasten, const PdfRechteck& alles) {
    // A box of 14,26,106,54 in a rectangle of 10,20,110,60 gives 4, 6, 4 and 6. Top and right are
    // subtracted the other way round, so no margin is negative while the box lies inside.
    return z(kasten.links - alles.links) + "," + z(alles.oben - kasten.oben) + "," + z(alles.rechts - kasten.rechts) +
           "," + z(kasten.unten - alles.unten);
  }

  static void linienDazu(pugi::xml_node e, const FremdeAnmerkung& f, PdfPunkt ursprung) {
    // A copy, because the points are moved and a polygon loses its last one below, while f must
    // stay as it is.
    std::vector<Linienzug> linien = f.linien;
    for (Linienzug& l : linien) l = verschoben(std::move(l), ursprung);
    const auto ende = [&](const char* name, Linienende l) {
      if (l != Linienende::keine) mit(e, name, std::string(pdfVon(l)));
    };
    ende("head", f.anfang);
    ende("tail", f.ende);
    if (f.typ == FPDF_ANNOT_LINE) {
      mit(mit(e, "start", punkte({linien[0].front()})), "end", punkte({linien[0].back()}));
    } else if (f.typ == FPDF_ANNOT_INK) {
      pugi::xml_node liste = e.append_child("inklist");
      // Ink keeps all its strokes, one gesture each. The other types use the first line alone.
      for (const Linienzug& l : linien) kind(liste, "gesture", punkte(l));
    } else {
      // Four points with the last equal to the first become three. A single point stays, or
      // vertices would be empty.
      if (f.typ == FPDF_ANNOT_POLYGON && linien[0].size() > 1) linien[0].pop_back();  // back at its beginning
      kind(e, "vertices", punkte(linien[0]));
    }
  }

  // Plain and measured forms share a method, which tells them apart itself. Kinds without a case,
  // such as bild or anhang, end in default and are counted as skipped.
  bool schreiben(const Anmerkung& a) const {
    switch (a.art) {
      case AnmerkungsArt::freihand:
      case AnmerkungsArt::marker:
      case AnmerkungsArt::unterschrift:
        return tinte();
      case AnmerkungsArt::linie:
      case AnmerkungsArt::pfeil:
      case AnmerkungsArt::messung:
        return linie();
      case AnmerkungsArt::rechteck:
      case AnmerkungsArt::wolke:
        return rechteck("square");
      case AnmerkungsArt::ellipse:
        return rechteck("circle");
      case AnmerkungsArt::hervorheben:
        return markierung("highlight");
      case AnmerkungsArt::unterstreichen:
        return markierung(a.gewellt ? "squiggly" : "underline");
      case AnmerkungsArt::durchstreichen:
        return markierung("strikeout");
      case AnmerkungsArt::text:
      case AnmerkungsArt::textkasten:
      case AnmerkungsArt::legende:
        return textfeld();
      case AnmerkungsArt::notiz:
        return mitInhalt(mit(element("text"), "icon", "Comment"), a.text);
      case AnmerkungsArt::flaeche:
      case AnmerkungsArt::umfang:
      case AnmerkungsArt::vieleck:
        return vieleck();
      case AnmerkungsArt::polylinie:
      case AnmerkungsArt::streckenzug:
        return linienzug();
      case AnmerkungsArt::stempel:
        // element() has put the outline into rect; the outer mit() replaces it with the frame.
        return mitInhalt(mit(mit(element("stamp"), "icon", "Draft"), "rect", rect(a.rahmen())), a.text);
      case AnmerkungsArt::einfuegen:
        return mitInhalt(mit(element("caret"), "symbol", "None"), a.text);
      case AnmerkungsArt::ersetzen:
        return ersetzung();
      default:
        return false;
    }
  }

  // A null pointer makes fremde() skip the type before it appends an element.
  static const char* elementVon(int typ) {
    switch (typ) {
      case FPDF_ANNOT_TEXT:
        return "text";
      case FPDF_ANNOT_FREETEXT:
        return "freetext";
      case FPDF_ANNOT_SQUARE:
        return "square";
      case FPDF_ANNOT_CIRCLE:
        return "circle";
      case FPDF_ANNOT_HIGHLIGHT:
        return "highlight";
      case FPDF_ANNOT_UNDERLINE:
        return "underline";
      case FPDF_ANNOT_SQUIGGLY:
        return "squiggly";
      case FPDF_ANNOT_STRIKEOUT:
        return "strikeout";
      case FPDF_ANNOT_CARET:
        return "caret";  // holds the new text of a replacement
      case FPDF_ANNOT_LINE:
        return "line";
      case FPDF_ANNOT_POLYGON:
        return "polygon";
      case FPDF_ANNOT_POLYLINE:
        return "polyline";
      case FPDF_ANNOT_INK:
        return "ink";
      case FPDF_ANNOT_STAMP:
        return "stamp";
      default:
        return nullptr;
    }
  }

  // Sets an attribute; one that is there keeps its place.
  static pugi::xml_node mit(pugi::xml_node e, const char* name, const std::string& wert) {
    // The element is returned so that calls can be nested; the innermost runs first. xmlSauber()
    // takes out what XML cannot hold, such as the control character 0x01.
    pugi::xml_attribute a = e.attribute(name);
    (a ? a : e.append_attribute(name)).set_value(xmlSauber(wert).c_str());
    return e;
  }
  static void kind(pugi::xml_node e, const char* name, const std::string& text) {
    e.append_child(name).append_child(pugi::node_pcdata).set_value(xmlSauber(text).c_str());
  }
  static bool mitInhalt(pugi::xml_node e, const std::string& text) {
    // The cleaned text is tested: one made up of forbidden characters alone would leave an empty
    // element.
    if (!xmlSauber(text).empty()) kind(e, "contents", text);
    // True in every case, so that the methods for the single kinds can end with this call.
    return true;
  }

  static void formatiert(pugi::xml_node e, const std::string& xhtml) {
    pugi::xml_document text;
    // Parsed and copied in as nodes, since a plain string would be escaped. Without
    // parse_ws_pcdata the space between a bold and an italic word would be lost. What does not
    // parse is left out, and the plain contents remain.
    if (!xhtml.empty() && text.load_string(xmlSauber(xhtml).c_str(), pugi::parse_default | pugi::parse_ws_pcdata))
      e.append_child("contents-richtext").append_copy(text.document_element());
  }

  static void randstil(pugi::xml_node e, int wolkig, const std::vector<double>& muster) {
    if (wolkig > 0) mit(mit(e, "style", "cloudy"), "intensity", std::to_string(wolkig));
    if (muster.empty()) return;
    // Cloud and dashes share one style attribute, and the cloud wins. The lengths are written
    // beside it in both cases.
    if (wolkig == 0) mit(e, "style", "dash");
    std::string striche;
    for (const double laenge : muster) striche += (striche.empty() ? "" : ",") + z(laenge);
    mit(e, "dashes", striche);
  }

  static void daten(pugi::xml_node e, std::optional<Zeitpunkt> erstellt, std::optional<Zeitpunkt> geaendert) {
    const auto datum = [&](const char* name, std::optional<Zeitpunkt> zeit) {
      if (zeit) mit(e, name, pdfDatum(std::chrono::system_clock::to_time_t(*zeit)));
    };
    datum("creationdate", erstellt);
    // A comment that was not changed takes its creation time here. With neither time, both
    // attributes are missing.
    datum("date", geaendert ? geaendert : erstellt);
  }

  // What was answered to a comment, and how it was judged: hidden notes that name it.
  void verlauf(pugi::xml_node ziel, const AnmerkungsDaten& v) {
    // An answer refers to ziel, a remark to the answer it belongs to. Therefore the note just made
    // is passed on as the next target.
    for (const Antwort& a : v.antworten) {
      const pugi::xml_node antwort = notiz(ziel, a.autor, a.zeit);
      mitInhalt(antwort, a.text);
      formatiert(antwort, a.formatiert);
      for (const Vermerk& m : a.vermerke)
        mitInhalt(mit(mit(notiz(antwort, m.autor, m.zeit), "state", m.zustand), "statemodel", m.modell), m.text);
    }
    const auto urteil = [&](const std::string& autor, std::optional<Zeitpunkt> zeit, std::string_view zustand,
                            const char* modell) {
      mit(mit(notiz(ziel, autor, zeit.value_or(jetzt())), "state", std::string(zustand)), "statemodel", modell);
    };
    // Earlier verdicts come before the current one. If the time is unknown they get the zero time
    // of the clock, since the present would make them look newer than the verdict that followed.
    for (const Urteil& u : v.fruehereUrteile) urteil(u.autor, u.zeit.value_or(Zeitpunkt()), pdfVon(u.status), "Review");
    // After earlier verdicts even keiner is written, or the last of them would stand as the
    // current one.
    if (v.status != KommentarStatus::keiner || !v.fruehereUrteile.empty())
      urteil(v.statusAutor.empty() ? v.autor : v.statusAutor, v.statusZeit, pdfVon(v.status), "Review");
    // The check mark has a state model of its own and so does not replace a verdict.
    if (v.markiert) urteil(v.autor, {}, "Marked", "Marked");
  }
  pugi::xml_node notiz(pugi::xml_node ziel, const std::string& autor, Zeitpunkt zeit) {
    // inreplyto needs a name to point at. A target without one gets it with its first note, from
    // _name and the next number; further notes find it there.
    if (!ziel.attribute("name")) mit(ziel, "name", _name + std::to_string(++_namen));
    pugi::xml_node e = _annots.append_child("text");
    // The colour can be missing, as textfeld() takes it off plain text.
    for (const char* wie : {"page", "rect", "color"})
      if (ziel.attribute(wie)) mit(e, wie, ziel.attribute(wie).value());
    // The note has the same rect as its target; hidden keeps it from being drawn on top.
    mit(mit(e, "inreplyto", ziel.attribute("name").value()), "flags", "hidden,nozoom,norotate");
    if (!autor.empty()) mit(e, "title", autor);
    daten(e, zeit, zeit);
    return e;
  }

  // The common start of own comments, taken from _a and _seite. Callers may set rect, color or
  // name again, and mit() then replaces the value, so no attribute stands there twice.
  pugi::xml_node element(const char* name) const {
    pugi::xml_node e = _annots.append_child(name);
    mit(e, "page", std::to_string(_seite));
    mit(e, "rect", rect(_a->umriss()));
    mit(e, "color", farbe(_a->farbe));
    if (!_a->autor.empty()) mit(e, "title", _a->autor);
    if (!_a->name.empty()) mit(e, "name", _a->name);
    mit(e, "subject", _a->betreffWirksam());
    if (hatDeckkraft(_a->art) && _a->deckkraft < 1) mit(e, "opacity", z(_a->deckkraft));
    const bool textbild = hatText(_a->art) && _a->art != AnmerkungsArt::notiz && _a->art != AnmerkungsArt::ersetzen;
    // The last two bits count: 3 and 7 both give 270 degrees, while 4 is a full turn and writes
    // nothing.
    if (const int viertel = _a->drehung & 3; viertel && textbild) mit(e, "rotation", std::to_string(90 * viertel));
    // A wolke is written with intensity 1 whatever its wolkig says; other kinds use their own
    // value if they can be cloudy at all.
    randstil(e,
             _a->art == AnmerkungsArt::wolke ? 1
             : _a->wolkenfaehig()            ? _a->wolkig
                                             : 0,
             _a->musterfaehig() ? _a->musterZumZeichnen() : std::vector<double>());
    daten(e, _a->erstellt, _a->geaendert);
    if (_a->druckbar) mit(e, "flags", "print");  // without it, other programs leave the comment out on paper
    return e;
  }
  pugi::xml_node mitBreite(const char* name) const { return mit(element(name), "width", z(_a->breite)); }
  void fuellung(pugi::xml_node e) const {
    if (fuellbar(_a->art) && _a->gefuellt) mit(e, "interior-color", farbe(_a->flaechenFarbe()));
  }
  void enden(pugi::xml_node e) const {
    const auto ende = [&](const char* name, Linienende l) {
      if (l != Linienende::keine) mit(e, name, std::string(pdfVon(l)));
    };
    ende("head", _a->linienAnfang());
    ende("tail", _a->linienEnde());
  }

  bool tinte() const {
    std::vector<Linienzug> striche =
        _a->art == AnmerkungsArt::unterschrift ? _a->pdfStriche() : std::vector<Linienzug>{_a->punkte};
    // An empty stroke would become an empty gesture. If none is left, the comment is skipped
    // before mitBreite() appends its element.
    std::erase_if(striche, [](const Linienzug& s) { return s.empty(); });
    if (striche.empty()) return false;
    pugi::xml_node e = mitBreite("ink");
    pugi::xml_node liste = e.append_child("inklist");
    for (const Linienzug& s : striche) kind(liste, "gesture", punkte(s));
    return mitInhalt(e, _a->text);
  }

  // Corners that are rounded more would give other values at the scale of a plan.
  std::string ecken(const std::vector<PdfPunkt>& liste) const { return punkte(liste, istMessung(_a->art) ? 4 : 2); }

  // With its scale, the value is measured again where the comments are read.
  void mass(pugi::xml_node e, const char* absicht) const {
    // Returns at once for other kinds, so vieleck() and linienzug() can call it without asking.
    if (!istMessung(_a->art)) return;
    mit(e, "intent", absicht);
    // Six decimals bring a scale such as 97.36421 back unchanged.
    pugi::xml_node m = mit(e.append_child("measure"), "rateValue", "1:" + zahlText(_a->massstab, 6));
    m.append_child(_a->art == AnmerkungsArt::flaeche ? "area" : "distance");
  }

  bool linie() const {
    // Two points are needed, though any between the first and the last are not written.
    if (_a->punkte.size() < 2) return false;
    pugi::xml_node e = mitBreite("line");
    mit(e, "start", ecken({_a->punkte.front()}));
    mit(e, "end", ecken({_a->punkte.back()}));
    if (_a->art != AnmerkungsArt::messung) {
      enden(e);
      return mitInhalt(e, _a->text);
    }
    // A measured line gets these fixed ends in place of its own, and its contents come from
    // messInhalt() in place of the text.
    mit(mit(e, "head", "Butt"), "tail", "Butt");
    if (_a->leitlinie != 0) mit(e, "leaderLength", z(_a->leitlinie));
    mass(e, "LineDimension");
    return mitInhalt(e, _a->messInhalt());
  }

  bool rechteck(const char* name) const {
    pugi::xml_node e = mitBreite(name);
    fuellung(e);
    mit(e, "rect", rect(_a->rahmen()));
    return mitInhalt(e, _a->text);
  }

  bool markierung(const char* name) const {
    const std::vector<PdfRechteck> bereiche = _a->markierungsRechtecke();
    // The test for areas comes first, so element() is not reached, and nothing appended, when
    // there are none.
    return !bereiche.empty() && mitInhalt(mit(element(name), "coords", vierecke(bereiche, _a->drehung)), _a->text);
  }

  bool textfeld() const {
    pugi::xml_node e = element("freetext");
    // To other programs this is what lies behind the text: red words would stand on red.
    if (_a->art == AnmerkungsArt::text)
      e.remove_attribute("color");
    else
      mit(e, "color", farbe(_a->gefuellt ? _a->flaechenFarbe() : WEISS));
    mit(e, "width", _a->art == AnmerkungsArt::text ? "0" : z(_a->breite));
    const PdfRechteck kasten = _a->kastenRechteck(), alles = _a->umriss();
    if (_a->art == AnmerkungsArt::legende && _a->punkte.size() >= 2) {
      const std::vector<Linienzug> pfeil = _a->legendenPfeil();
      // The callout begins at the place pointed to, punkte[1], so the arrow's points are taken in
      // reverse. Without an arrow, a straight line to the upper left corner of the box has to do.
      Linienzug linie{_a->punkte[1], {kasten.links, kasten.oben}};
      if (!pfeil.empty()) linie.assign(pfeil[0].rbegin(), pfeil[0].rend());
      mit(e, "callout", punkte(linie));
    }
    // rect holds the outline, and the fringe is what leads from there back to the box.
    if (_a->art != AnmerkungsArt::text) mit(e, "fringe", innenrand(kasten, alles));
    mitInhalt(e, _a->text);
    kind(e, "defaultappearance", aussehen(*_a));
    return true;
  }

  bool vieleck() const {
    if (_a->punkte.size() < 3) return false;
    pugi::xml_node e = mitBreite("polygon");
    fuellung(e);
    kind(e, "vertices", ecken(_a->punkte));
    mass(e, "PolygonDimension");
    return mitInhalt(e, istMessung(_a->art) ? _a->messInhalt() : _a->text);
  }

  bool linienzug() const {
    if (_a->punkte.size() < 2) return false;
    const bool messung = istMessung(_a->art);
    pugi::xml_node e = mitBreite("polyline");
    if (!messung) enden(e);
    kind(e, "vertices", ecken(_a->punkte));
    mass(e, "PolyLineDimension");
    return mitInhalt(e, messung ? _a->messInhalt() : _a->text);
  }

  // An insertion mark with the new text and the strike-out, held together by a name.
  bool ersetzung() const {
    const AnmerkungPtr zeichen = _a->ersatzZeichen();
    if (!zeichen) return false;
    const PdfPunkt ort = zeichen->punkte.front();
    // Without a name, page and place make one, so replacements at different places are kept apart.
    const std::string gruppe = _a->name.empty()
                                   ? "ostrel-ersetzen-" + std::to_string(_seite) + "-" + z(ort.x) + "-" + z(ort.y)
                                   : _a->name + "-neu";
    // Overwrites the name from element(): the strike-out keeps that of the comment, and the two
    // must differ for one to refer to the other.
    pugi::xml_node caret = mit(element("caret"), "name", gruppe);
    mit(mit(mit(caret, "rect", rect(zeichen->umriss())), "symbol", "None"), "intent", "Replace");
    mitInhalt(caret, _a->text);
    pugi::xml_node strich = mit(mit(element("strikeout"), "inreplyto", gruppe), "replyType", "group");
    mit(mit(strich, "intent", "StrikeOutTextEdit"), "coords", vierecke(_a->markierungsRechtecke(), _a->drehung));
    return true;
  }

  // mutable because append_child() is not const, while the const methods above append through it.
  mutable pugi::xml_node _annots;  // a handle
  const Anmerkung* _a = nullptr;
  int _seite = 0, _namen = 0;
  // Unlike those of other exports: programs take a comment for the newer one of another with its name.
  const std::string _name = "ostrel-" + std::to_string(jetzt().time_since_epoch().count()) + "-";
};

}  // namespace

// Expects an empty document, as the XML declaration has to be its first node. The root is returned
// for the caller to fill.
pugi::xml_node xfdfBeginnen(pugi::xml_document& leer) {
  pugi::xml_node kopf = leer.append_child(pugi::node_declaration);
  kopf.append_attribute("version") = "1.0";
  kopf.append_attribute("encoding") = "UTF-8";
  pugi::xml_node xfdf = leer.append_child("xfdf");
  xfdf.append_attribute("xmlns") = "http://ns.adobe.com/xfdf/";
  xfdf.append_attribute("xml:space") = "preserve";
  return xfdf;
}

// Writes the pages in order, numbered from 0, own comments before foreign ones. The counts are per
// comment: a replacement with its two elements is one, and notes for answers are not counted.
XfdfAusgabe kommentareAlsXfdf(const std::vector<SeitenKommentare>& seiten, const std::string& name,
                              const std::vector<PdfPunkt>& ursprunge) {
  pugi::xml_document dokument;
  pugi::xml_node xfdf = xfdfBeginnen(dokument);
  xfdf.append_child("f").append_attribute("href") = xmlSauber(name).c_str();
  Schreiber schreiber(xfdf.append_child("annots"));

  XfdfAusgabe aus;
  const auto zaehlen = [&](bool geschrieben) { ++(geschrieben ? aus.geschrieben : aus.uebersprungen); };
  for (int i = 0; i < int(seiten.size()); ++i) {
    // Where ursprunge is shorter than the list of pages, a default point is used.
    const PdfPunkt ursprung = size_t(i) < ursprunge.size() ? ursprunge[size_t(i)] : PdfPunkt();
    // verschoben() makes a moved copy that lives until the end of the statement, which is as long
    // as the writer needs it. Redactions are passed over and appear in neither count.
    for (const AnmerkungPtr& a : seiten[size_t(i)].eigene) {
      if (a->art != AnmerkungsArt::schwaerzung) zaehlen(schreiber.eigene(*a->verschoben(ursprung.x, ursprung.y), i));
    }
    // Removed comments are not counted as skipped either.
    for (const FremdeAnmerkungPtr& f : seiten[size_t(i)].fremde) {
      if (!f->entfernt) zaehlen(schreiber.fremde(*f, i, ursprung));
    }
  }
  std::ostringstream text;
  dokument.save(text, "", pugi::format_raw, pugi::encoding_utf8);  // white space counts in formatted text
  aus.text = std::move(text).str();
  return aus;
}

}  // namespace ostrel
