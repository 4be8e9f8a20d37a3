/*
 * Runs through a PDF content stream operator by operator and records what it paints, clips and
 * sets. The two readers at the end decode the stream, set up a starting state and hand both to a
 * Gang, whose loop looks each operator up in a table and calls its handler. Handlers change the
 * current state, append links to a backward chain of state operators, or turn the state into a
 * painted object. A form is run by a nested Gang into a stream record of its own, sharing the
 * budget, the fonts and the list of open forms. Chain links, colours and texts refer to each other
 * by index, so entries may be appended but not removed or reordered.
 */
#include "data/pdf_roh/inhalt/inhalt_strom.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <set>
#include <span>
#include <string_view>
#include <unordered_map>
#include <unordered_set>

#include "data/pdf_roh/inhalt/inhalt_nutzung.h"
#include "grund/zahl.h"

namespace ostrel {

namespace {

// The limit for decoded content, 2^28 bytes. The streams of one page share it: each gets only what
// the earlier ones left.
constexpr size_t GROESSTER_INHALT = size_t{1} << 28;
// Stands for "no limit" in boxes: a form without a usable /BBox, or a stream read on its own.
constexpr double WEIT = 1e9;

// Forms can paint forms that paint forms: one budget for all that a page leads to.
struct Haushalt {
  // Counted down before each operator. Below zero the run stops and the result is marked as not
  // whole.
  int befehle = 30'000'000;
  int objekte = 1'500'000;
};

// Both numbers are indices into the stream's `farben`: the colour operator in force, and the cs or
// CS that chose its space. −1 means none, as after g, rg or k, which bring their space along.
struct Farbstand {
  std::string raum = "/DeviceGray";
  int farbe = -1, raumBefehl = -1;
};

// All that q saves and Q brings back, text position and chain link included, since the whole
// struct is copied.
struct Stand {
  PdfMatrix ctm{};
  PdfRechteck schnitt{};
  // While `geschnitten` is false, `schnitt` only holds the starting box, and objects get no
  // `rahmen` from it.
  bool geschnitten = false, textclip = false;
  // `glied` is the newest link of the state chain that holds here, or −1. Because Q restores it,
  // the chain branches like a tree.
  int kappe = 0, glied = -1;
  double strich = 1;
  std::shared_ptr<const Strichelung> strichelung{};
  Farbstand flaeche{}, linie{};

  std::shared_ptr<const InhaltSchrift> schrift{};
  double grad = 1, zeichenabstand = 0, wortabstand = 0, dehnung = 1, zeilenabstand = 0, hebung = 0;
  int modus = 0;
  // `anzeige` is worked out anew by BT, Tm, Tz and cm. Showing text then replaces its e and f with
  // the start of that text.
  PdfMatrix tm{}, anzeige{};  // text matrix; what PDFium reports of it
  PdfPunkt ort{}, zeile{};    // here, and where the line began
  double ortGanz = 0;         // x as PDFium counts, with widths cut to whole numbers
};

PdfMatrix matrixAus(const PdfObjekte& roh, const PdfWert& wert) {
  const PdfWert m = roh.array(wert);
  if (m.size() != 6) return {};
  const auto z = [&](int i) { return roh.zahl(m[i]).value_or(0); };
  return {z(0), z(1), z(2), z(3), z(4), z(5)};
}

// Empty unless there are exactly four entries, so that each caller can choose its own fallback.
std::optional<PdfRechteck> boxAus(const PdfObjekte& roh, const PdfWert& wert) {
  const PdfWert box = roh.array(wert);
  if (box.size() != 4) return {};
  const auto z = [&](int i) { return roh.zahl(box[i]).value_or(0); };
  return PdfRechteck::ausPunkten(PdfPunkt{z(0), z(1)}, PdfPunkt{z(2), z(3)});
}

// Negative lengths count as 0, and a pattern that is empty or all zeros is a solid line, told by a
// null pointer. So [3 -1] becomes 3 and 0, while [0 0] gives null.
std::shared_ptr<const Strichelung> strichelungAus(const PdfObjekte& roh, const PdfWert& laengen,
                                                  const PdfWert& beginn) {
  Strichelung s{{}, roh.zahl(beginn).value_or(0)};
  for (const PdfWert& w : roh.array(laengen).liste()) s.laengen.push_back(std::max(0.0, roh.zahl(w).value_or(0)));
  const bool durchgezogen = std::ranges::all_of(s.laengen, [](double l) { return l == 0; });
  return durchgezogen ? nullptr : std::make_shared<const Strichelung>(std::move(s));
}

// One run through one stream. The path, the stack and the marks belong to this run alone; what
// comes in by reference outlives it and is shared with nested runs.
class Gang {
 public:
  Gang(const PdfObjekte& roh, InhaltSchriften& schriften, Haushalt& haushalt, std::vector<int>& offeneFormulare,
       Inhaltsstrom& e)
      : _roh(roh), _schriften(schriften), _haushalt(haushalt), _offeneFormulare(offeneFormulare), _e(e) {}

  void lauf(Stand anfang);

 private:
  using Handlung = void (Gang::*)();
  static const std::unordered_map<std::string_view, Handlung>& handlungen();

  // Operands count from the last one; missing ones are 0.
  const PdfWert& operand(size_t vonHinten = 0) const {
    // Static, because a reference to it is handed out. Counting from the end means that surplus
    // operands in front are ignored: "7 1 2 Td" moves by 1 and 2.
    static const PdfWert nichts;
    return vonHinten < _b.werte.size() ? _b.werte[_b.werte.size() - 1 - vonHinten] : nichts;
  }
  double z(size_t vonHinten) const { return operand(vonHinten).zahl(0); }
  // The first number written is the furthest from the end: in "1 0 0 1 50 70 cm", z(1) is 50 and
  // z(0) is 70.
  PdfMatrix sechs() const { return {z(5), z(4), z(3), z(2), z(1), z(0)}; }
  InhaltOrt ort() const { return {_b.von, _b.bis}; }

  // Appends a link that points back to the current one and makes it current. `seitdem` counts the
  // links since the last q, cm or clip; once the next would be number 65, the stretch is condensed
  // first, which keeps walks back along the chain short.
  void merken(std::string klasse, std::vector<InhaltOrt> orte, std::string text = "") {
    constexpr int LANG = 64;
    const auto gliederSeitdem = [&] { return _s.glied < 0 ? 0 : _e.kette[size_t(_s.glied)].seitdem + 1; };
    const bool fest = bleibtImmer(klasse);
    if (!fest && gliederSeitdem() > LANG) _s.glied = verdichtet(_s.glied);
    const int seitdem = fest ? 0 : gliederSeitdem();
    _e.kette.push_back({std::move(klasse), std::move(orte), _s.glied, seitdem, std::move(text)});
    _s.glied = int(_e.kette.size()) - 1;
  }
  // These add to what came before instead of replacing it, so an older one cannot be dropped for a
  // newer one of the same class.
  static bool bleibtImmer(const std::string& klasse) { return klasse == "q" || klasse == "cm" || klasse == "clip"; }
  int verdichtet(int letztes);
  void merken() { merken(_b.name, {ort()}); }
  void anlegen(Malobjekt& o, Malart art) const;
  Malobjekt neu(Malart art) const {
    Malobjekt o;
    anlegen(o, art);
    return o;
  }
  // The object that overdraws the budget is still kept; the loop in lauf stops before the next
  // operator.
  void malen(Malobjekt&& o) {
    _e.objekte.push_back(std::move(o));
    if (--_haushalt.objekte < 0) _e.befund.ganz = false;
  }

  // Graphics state
  void sichern();
  void zurueck();
  void abbilden();
  void linienbreite();
  void linienkappe();
  void stricheln();
  void zustand();
  void flaechenfarbe() { farbe(_s.flaeche); }
  void linienfarbe() { farbe(_s.linie); }
  void farbe(Farbstand& f);
  void nochmal();

  // Paths
  void punkt(double x, double y, PfadPunkt::Art art, bool zu = false);
  // At the first operator of a path this notes the link and the stack depth from before it, so
  // that a painted path knows the state in which its construction began. W and h count as
  // construction too.
  void bauen() {
    if (_bau.empty()) {
      _gliedVorBau = _s.glied;
      _tiefeVorBau = int(_stapel.size());
    }
    _bau.push_back(ort());
  }
  void anfang();
  void linie();
  void kurve();
  void kurveVonHier();
  void kurveNachDort();
  void rechteck();
  void schliessen();
  void zumachen();
  void schneiden();
  void pfad(bool fuellen, bool strich);
  void nurFuellen() { pfad(true, false); }
  void fuellenUndStrich() { pfad(true, true); }
  void nurStrich() { pfad(false, true); }
  void nichtMalen() { pfad(false, false); }
  void zuFuellenUndStrich() { zumachen(), pfad(true, true); }
  void zuStrich() { zumachen(), pfad(false, true); }

  // Text
  void anzeigeNeu() { _s.anzeige = PdfMatrix{_s.dehnung, 0, 0, 1, 0, 0}.dann(_s.tm).dann(_s.ctm); }
  void textBeginnt();
  void textEndet();
  void versetzen(double dx, double dy);
  void zeileVersetzen() { versetzen(z(1), z(0)); }
  // TD sets the line spacing to the negated y: "0 -14 TD" makes it 14, and a later T* moves down
  // by 14 again. The chain gets this as a TL of its own.
  void zeileVersetzenMitAbstand() {
    _s.zeilenabstand = -z(0);
    nebenbei("TL", _s.zeilenabstand);
    versetzen(z(1), z(0));
  }
  // For state that an operator sets on the side. The link has no place in the stream and carries
  // the equivalent operator as text instead.
  void nebenbei(const char* befehl, double wert) { merken(befehl, {}, zahlText(wert, 9) + " " + befehl); }
  void neueZeile() { versetzen(0, -_s.zeilenabstand); }
  void textmatrix();
  void zeichenabstand() { _s.zeichenabstand = z(0), merken(); }
  void wortabstand() { _s.wortabstand = z(0), merken(); }
  // The operand is in percent: 100 becomes 1. The reported matrix contains the stretch, hence the
  // update.
  void dehnung() { _s.dehnung = z(0) / 100, anzeigeNeu(), merken(); }
  void zeilenabstand() { _s.zeilenabstand = z(0), merken(); }
  void hebung() { _s.hebung = z(0), merken(); }
  // Clamped before the cast, since turning a double beyond the range of int into one is undefined.
  void textmodus() { _s.modus = int(std::clamp(z(0), 0.0, 8.0)), merken(); }
  void schrift();
  void zeigen() { zeigen({&operand(), 1}); }
  void zeigenMitLuecken() { zeigen(operand().liste()); }
  void naechsteZeileZeigen() { neueZeile(), zeigen({&operand(), 1}); }
  void naechsteZeileMitAbstaendenZeigen();
  void zeigen(std::span<const PdfWert> teile);
  void nurVersetzen(std::span<const PdfWert> teile);
  PdfRechteck setzen(Malobjekt& o, std::span<const PdfWert> teile, double& weg, double& wegGanz, double& beginnGanz);

  // Everything else that paints
  void xobjekt();
  void formular(const PdfWert& verweis, const PdfWert& x, const std::string& name);
  void inlinebild();
  void verlauf();

  // Marked content
  void marke() { _marken.push_back({-1, {ort(), false}}); }
  void markeMitEigenschaften();
  // An EMC without an open mark is ignored.
  void markeEndet() {
    if (!_marken.empty()) _marken.pop_back();
  }

  struct OffeneMarke {
    int text;  // index into textmarken, or −1
    Malobjekt::Marke marke;
  };

  const PdfObjekte& _roh;
  InhaltSchriften& _schriften;
  Haushalt& _haushalt;
  std::vector<int>& _offeneFormulare;
  Inhaltsstrom& _e;
  PdfBefehl _b{};
  size_t _davor = 0;  // where the operator before it ended
  Stand _s{};
  std::vector<Stand> _stapel{};
  // Points as written, in user space; pfad maps them with the matrix that holds when the path is
  // painted.
  std::vector<PfadPunkt> _punkte{};
  std::vector<InhaltOrt> _bau{};
  int _gliedVorBau = -1, _tiefeVorBau = 0;
  PdfPunkt _hier{}, _start{};  // of the path
  std::vector<OffeneMarke> _marken{};
  // `_schneidet` waits for the operator that ends the path. `_clipText` is set by text that clips
  // and moves into the state at ET.
  bool _schneidet = false, _imText = false, _clipText = false;
  int _letzterText = -1;  // the text that the next one would continue
};

// Made when it is needed: the program that draws pages has no use for it.
const std::unordered_map<std::string_view, Gang::Handlung>& Gang::handlungen() {
  // Operators that are not listed are skipped by lauf. Those bound to `merken` change nothing in
  // Stand and only leave a link.
  static const std::unordered_map<std::string_view, Handlung> alle{
      {"q", &Gang::sichern},
      {"Q", &Gang::zurueck},
      {"cm", &Gang::abbilden},
      {"w", &Gang::linienbreite},
      {"J", &Gang::linienkappe},
      {"j", &Gang::merken},
      {"M", &Gang::merken},
      {"d", &Gang::stricheln},
      {"ri", &Gang::merken},
      {"i", &Gang::merken},
      {"gs", &Gang::zustand},
      {"g", &Gang::flaechenfarbe},
      {"rg", &Gang::flaechenfarbe},
      {"k", &Gang::flaechenfarbe},
      {"cs", &Gang::flaechenfarbe},
      {"sc", &Gang::flaechenfarbe},
      {"scn", &Gang::flaechenfarbe},
      {"G", &Gang::linienfarbe},
      {"RG", &Gang::linienfarbe},
      {"K", &Gang::linienfarbe},
      {"CS", &Gang::linienfarbe},
      {"SC", &Gang::linienfarbe},
      {"SCN", &Gang::linienfarbe},
      {"m", &Gang::anfang},
      {"l", &Gang::linie},
      {"c", &Gang::kurve},
      {"v", &Gang::kurveVonHier},
      {"y", &Gang::kurveNachDort},
      {"re", &Gang::rechteck},
      {"h", &Gang::schliessen},
      {"W", &Gang::schneiden},
      {"W*", &Gang::schneiden},
      {"f", &Gang::nurFuellen},
      {"F", &Gang::nurFuellen},
      {"f*", &Gang::nurFuellen},
      {"B", &Gang::fuellenUndStrich},
      {"B*", &Gang::fuellenUndStrich},
      {"b", &Gang::zuFuellenUndStrich},
      {"b*", &Gang::zuFuellenUndStrich},
      {"S", &Gang::nurStrich},
      {"s", &Gang::zuStrich},
      {"n", &Gang::nichtMalen},
      {"BT", &Gang::textBeginnt},
      {"ET", &Gang::textEndet},
      {"Td", &Gang::zeileVersetzen},
      {"TD", &Gang::zeileVersetzenMitAbstand},
      {"T*", &Gang::neueZeile},
      {"Tm", &Gang::textmatrix},
      {"Tc", &Gang::zeichenabstand},
      {"Tw", &Gang::wortabstand},
      {"Tz", &Gang::dehnung},
      {"TL", &Gang::zeilenabstand},
      {"Ts", &Gang::hebung},
      {"Tr", &Gang::textmodus},
      {"Tf", &Gang::schrift},
      {"Tj", &Gang::zeigen},
      {"TJ", &Gang::zeigenMitLuecken},
      {"'", &Gang::naechsteZeileZeigen},
      {"\"", &Gang::naechsteZeileMitAbstaendenZeigen},
      {"Do", &Gang::xobjekt},
      {"BI", &Gang::inlinebild},
      {"sh", &Gang::verlauf},
      {"BMC", &Gang::marke},
      {"BDC", &Gang::markeMitEigenschaften},
      {"EMC", &Gang::markeEndet},
  };
  return alle;
}

// The same state told by few operators: where a page chooses its font anew for each of thousands of words, nobody has
// to go back to its beginning for every one of them.
int Gang::verdichtet(int letztes) {
  // The views point into strings of `kette`. That holds only because the chain does not grow until
  // the walk back is over; growing may move the strings.
  std::set<std::string_view> gesehen;
  std::vector<int> geltende;
  int davor = letztes;
  // Going backwards, the first link met of a class is its newest. From q, Tf A, Tc, Tf B this
  // collects Tf B and Tc, and stops at q.
  for (; davor >= 0 && !bleibtImmer(_e.kette[size_t(davor)].klasse); davor = _e.kette[size_t(davor)].davor)
    if (gesehen.insert(_e.kette[size_t(davor)].klasse).second) geltende.push_back(davor);
  for (; !geltende.empty(); geltende.pop_back()) {
    // A copy, because the push_back below may move the whole chain. The old links stay, since
    // objects already made refer to them by index.
    Zustandsglied g = _e.kette[size_t(geltende.back())];
    // Appends oldest first: in the example the copy of Tc points to q, the copy of Tf B to that of
    // Tc. The size before the push is the index the copy will get.
    g.davor = std::exchange(davor, int(_e.kette.size()));
    // Starts the count afresh; otherwise merken would condense again at the very next link.
    g.seitdem = 0;
    _e.kette.push_back(std::move(g));
  }
  return davor;
}

void Gang::lauf(Stand anfang) {
  _s = std::move(anfang);
  // One object for every 16 bytes, 10,000 at most: 1,600 bytes of content reserve 100.
  _e.objekte.reserve(std::min<size_t>(_e.inhalt.size() / 16, 10'000));  // they are large: moving them costs
  PdfParser parser(_e.inhalt);
  // Answers the parser how many components a colour space from the resources has: /N for ICC
  // profiles, the number of names for DeviceN, 0 if the name leads nowhere, and 1 for the kinds
  // not listed.
  const auto anteile = [this](std::string_view raum) {
    const PdfWert wert = _roh.aufloesen(ressource(_roh, _e, "/ColorSpace", raum));
    const std::string& art = wert.istListe() ? _roh.aufloesen(wert[0]).name() : wert.name();
    if (art == "/ICCBased") return int(_roh.wert(wert[1], "/N").ganz(0));
    if (art == "/DeviceN") return int(_roh.array(wert[1]).size());
    if (art == "/Lab" || art == "/CalRGB" || art == "/DeviceRGB") return 3;
    if (art == "/DeviceCMYK") return 4;
    return art.empty() ? 0 : 1;
  };
  while (parser.befehl(_b, anteile)) {
    // Nested forms draw on the same budget, so one that uses it up also stops the streams around
    // it.
    if (--_haushalt.befehle < 0 || _haushalt.objekte < 0) {
      _e.befund.ganz = false;
      break;
    }
    if (const auto h = handlungen().find(_b.name); h != handlungen().end()) (this->*h->second)();
    // Set for skipped operators as well, so nochmal joins two places only if nothing at all stood
    // between them.
    _davor = _b.bis;
  }
  // Also filled in after an early stop, where it tells what was open at that point.
  _e.befund.offeneQ = int(_stapel.size());
  _e.befund.offenerText = _imText;
}

// Copies the state as it is now, so it must run before the operator's own effect: a text that
// clips or a path with W does not count itself among its clips.
void Gang::anlegen(Malobjekt& o, Malart art) const {
  o.art = art;
  o.befehl = _b;
  o.matrix = _s.ctm;
  o.strichbreite = _s.strich;
  o.strichelung = _s.strichelung;
  // Clipped by text from a finished text object, or by earlier text of the one still open.
  o.textclip = _s.textclip || _clipText;
  if (_s.geschnitten) o.rahmen = _s.schnitt;
  o.textstand = {_s.zeichenabstand,
                 _s.wortabstand,
                 _s.dehnung,
                 _s.zeilenabstand,
                 _s.hebung,
                 _s.modus,
                 PdfMatrix::verschiebung(_s.zeile.x, _s.zeile.y).dann(_s.tm),
                 0};
  const bool senkrecht = _s.schrift && _s.schrift->senkrecht;
  // The way from the line's start to here in the unit and sign of TJ numbers: 20 to the right at
  // size 10 and stretch 1 is −2000. Size or stretch 0 would divide by zero.
  if (_s.grad != 0 && _s.dehnung != 0)
    o.textstand.zeilenweg =
        -(senkrecht ? _s.ort.y - _s.zeile.y : (_s.ort.x - _s.zeile.x) / _s.dehnung) * 1000 / _s.grad;
  o.glied = _s.glied;
  o.tiefe = int(_stapel.size());
  o.imText = _imText;
  for (const OffeneMarke& m : _marken) {
    o.offen.push_back(m.marke);
    if (m.text >= 0) o.textmarken.push_back(m.text);
  }
  o.farbeFuellung = _s.flaeche.farbe;
  o.farbeStrich = _s.linie.farbe;
}

// ---------------------------------------------------------------- graphics state

void Gang::sichern() {
  // Saved before the link is made, so the q belongs to the inner state only. After Q the chain
  // continues from before the q, as if the block had not been there.
  _stapel.push_back(_s);
  merken();
}

// Leaves no link, since the restored state brings its own. A surplus Q is noted with its place and
// changes nothing.
void Gang::zurueck() {
  if (_stapel.empty()) {
    _e.befund.ueberzaehligeQ.push_back(ort());
    return;
  }
  _s = std::move(_stapel.back());
  _stapel.pop_back();
}

void Gang::abbilden() {
  // The new matrix applies first, then the old one: with a shift by 10 in force, scaling by 2
  // takes x = 3 to 6 and then to 16.
  _s.ctm = sechs().dann(_s.ctm);
  anzeigeNeu();
  merken();
}

void Gang::linienbreite() {
  _s.strich = z(0);
  merken();
}

void Gang::linienkappe() {
  _s.kappe = int(std::clamp(z(0), 0.0, 2.0));
  merken();
}

void Gang::stricheln() {
  _s.strichelung = strichelungAus(_roh, operand(1), operand());
  merken();
}

void Gang::zustand() {
  const std::string name = operand().name();
  // The name is part of the class, so condensing keeps the newest use of each dictionary instead
  // of only the last gs.
  merken("gs " + name, {ort()});
  if (std::ranges::find(_e.zustaende, name) == _e.zustaende.end()) _e.zustaende.push_back(name);
  const PdfWert g = _roh.dict(ressource(_roh, _e, "/ExtGState", name));
  if (g.istNull()) return;
  // An entry that is missing or not a number leaves the state as it was.
  if (const auto breite = _roh.zahl(g["/LW"])) _s.strich = *breite;
  if (const auto kappe = _roh.zahl(g["/LC"])) _s.kappe = int(std::clamp(*kappe, 0.0, 2.0));
  if (const PdfWert d = _roh.array(g["/D"]); d.size() == 2) _s.strichelung = strichelungAus(_roh, d[0], d[1]);
  const PdfWert schrift = _roh.array(g["/Font"]);
  if (schrift.size() != 2 || _roh.dict(schrift[0]).istNull()) return;
  _s.schrift = _schriften.lesen(_roh, schrift[0]);
  _s.grad = _roh.zahl(schrift[1]).value_or(0);
}

// A colour operator with the same text as the one in force gets neither a link nor an entry, only
// a note as a repetition. A cs in between becomes the one in force itself, so the same sc after a
// change of space is not taken for a repetition.
void Gang::farbe(Farbstand& f) {
  if (f.farbe >= 0 && _b.name != "cs" && _b.name != "CS") {
    const PdfBefehl& gilt = _e.farben[size_t(f.farbe)].befehl;
    if (_e.text({gilt.von, gilt.bis}) == _e.text(ort())) return nochmal();
  }
  merken();
  // The index of the entry pushed at the end, so nothing may be added to `farben` in between.
  f.farbe = int(_e.farben.size());
  const std::string& n = _b.name;
  // cs and CS choose a space by name; g, rg, k and their capitals bring one along. What remains,
  // the sc and SC families, keeps the space that is set.
  if (n == "cs" || n == "CS") {
    f.raum = operand().name();
    f.raumBefehl = f.farbe;
  } else if (n[0] != 's' && n[0] != 'S') {
    f.raum = n == "g" || n == "G" ? "/DeviceGray" : n == "k" || n == "K" ? "/DeviceCMYK" : "/DeviceRGB";
    f.raumBefehl = -1;
  }
  _e.farben.push_back({_b, f.raum, f.raumBefehl});
}

// Some programs say the same colour again and again, a hundred times for each character.
void Gang::nochmal() {
  // Neighbouring repetitions become one range: if the last ends at 108, where the operator before
  // this one ended, and this one ends at 117, the range grows to 117.
  std::vector<InhaltOrt>& orte = _e.wiederholt;
  if (!orte.empty() && orte.back().bis == _davor)
    orte.back().bis = _b.bis;
  else
    orte.push_back(ort());
}

// ---------------------------------------------------------------- paths

void Gang::punkt(double x, double y, PfadPunkt::Art art, bool zu) {
  // Moves the current point even if no path has begun; the point itself is then dropped further
  // down.
  _hier = {x, y};
  if (art == PfadPunkt::Art::anfang) {
    _start = _hier;
    // Of several m in a row the last one counts. One that h has closed stays, because it can paint
    // a dot.
    if (!_punkte.empty() && _punkte.back().art == art && !_punkte.back().zu) {  // nothing was drawn from there
      _punkte.back() = {x, y, art, zu};
      return;
    }
  } else if (_punkte.empty()) {
    return;
  }
  _punkte.push_back({x, y, art, zu});
}

void Gang::anfang() {
  // With a wrong number of operands no point is added, but the place still belongs to the path.
  if (_b.werte.size() == 2) punkt(z(1), z(0), PfadPunkt::Art::anfang);
  bauen();
}

void Gang::linie() {
  if (_b.werte.size() == 2) punkt(z(1), z(0), PfadPunkt::Art::linie);
  bauen();
}

void Gang::kurve() {
  // Two control points and the end, in the order written; z(5) and z(4) are the first pair.
  for (const size_t i : {4U, 2U, 0U}) punkt(z(i + 1), z(i), PfadPunkt::Art::kurve);
  bauen();
}

void Gang::kurveVonHier() {
  // The current point serves as the first control point.
  punkt(_hier.x, _hier.y, PfadPunkt::Art::kurve);
  for (const size_t i : {2U, 0U}) punkt(z(i + 1), z(i), PfadPunkt::Art::kurve);
  bauen();
}

void Gang::kurveNachDort() {
  // The last pair goes in twice, as second control point and as end: "1 2 3 4 y" gives (1,2),
  // (3,4), (3,4).
  for (const size_t i : {2U, 0U, 0U}) punkt(z(i + 1), z(i), PfadPunkt::Art::kurve);
  bauen();
}

void Gang::rechteck() {
  // Width and height may be negative: "10 20 -5 8 re" runs from x 10 to 5 and from y 20 to 28.
  const double x = z(3), y = z(2), rechts = x + z(1), oben = y + z(0);
  punkt(x, y, PfadPunkt::Art::anfang);
  punkt(rechts, y, PfadPunkt::Art::linie);
  punkt(rechts, oben, PfadPunkt::Art::linie);
  punkt(x, oben, PfadPunkt::Art::linie);
  punkt(x, y, PfadPunkt::Art::linie, true);
  bauen();
}

// Draws the line back to the start only if the path is not there already; otherwise it marks the
// last point as closed, which avoids a line of no length.
void Gang::zumachen() {
  if (_punkte.empty()) return;
  if (_hier != _start)
    punkt(_start.x, _start.y, PfadPunkt::Art::linie, true);
  else
    _punkte.back().zu = true;
}

void Gang::schliessen() {
  zumachen();
  bauen();
}

void Gang::schneiden() {
  // Takes effect only at the operator that ends the path, so that operator still paints under the
  // old clip.
  _schneidet = true;
  bauen();
}

// Takes the path, its places and the clip flag away first, so that no early return leaves anything
// for the next path.
void Gang::pfad(bool fuellen, bool strich) {
  std::vector<PfadPunkt> punkte = std::exchange(_punkte, {});
  std::vector<InhaltOrt> bau = std::exchange(_bau, {});
  const bool schneidet = std::exchange(_schneidet, false);
  if (punkte.empty()) return;
  // A single point as a clip leaves an empty box. For painting it counts only if it is closed and
  // the caps are round.
  if (punkte.size() == 1) {
    if (schneidet) {
      _s.schnitt = {};
      _s.geschnitten = true;
      merken("clip", std::move(bau));
      return;
    }
    if (!punkte[0].zu || _s.kappe != 1) return;
    punkte[0].zu = false;  // closed on itself, with round caps: a dot
    punkte.push_back({punkte[0].x, punkte[0].y, PfadPunkt::Art::linie, true});
  }
  // An m at the very end draws nothing and would only stretch the bounds.
  if (punkte.back().art == PfadPunkt::Art::anfang && !punkte.back().zu) punkte.pop_back();
  if (!fuellen && !strich && !schneidet) return;

  Malobjekt o = neu(Malart::pfad);
  // After the object was made, so its `glied` does not contain its own clip. The places are
  // copied, as the object needs them too.
  if (schneidet) merken("clip", bau);
  o.grenzen = PdfRechteck::ausPunkten(std::vector<PdfPunkt>{});
  // The box takes in control points and leaves out the line width, so a curve may fill less of it
  // and a stroke reach beyond it.
  for (const PfadPunkt& p : punkte) o.grenzen = o.grenzen.vereint(_s.ctm.punkt(p.x, p.y));
  o.bau = std::move(bau);
  o.gliedVorBau = _gliedVorBau;
  o.tiefeVorBau = _tiefeVorBau;
  o.punkte = std::move(punkte);
  o.fuellung = fuellen;
  o.strich = strich;
  o.beschneidet = schneidet;
  if (schneidet) {
    // The clip is tracked as a box only: the bounds of the clipping paths intersected, not their
    // shapes.
    _s.schnitt = _s.geschnitten ? gemeinsam(_s.schnitt, o.grenzen) : o.grenzen;
    _s.geschnitten = true;
  }
  if (fuellen || strich)
    malen(std::move(o));
  else
    _e.schnitte.push_back(std::move(o));
}

// ---------------------------------------------------------------- text

void Gang::textBeginnt() {
  // Resets matrix and position; font, size and spacings carry over from one text object to the
  // next.
  _imText = true;
  _s.tm = {};
  anzeigeNeu();
  _s.ort = _s.zeile = {};
  _s.ortGanz = 0;
  _letzterText = -1;
}

void Gang::textEndet() {
  _imText = false;
  _letzterText = -1;
  // From here on the text clip is part of the state, so a Q can take it back.
  _s.textclip = _s.textclip || _clipText;
  _clipText = false;
}

// Counts from the start of the line, not from where the last text ended. `ortGanz` returns to the
// exact x, and the next text no longer depends on the one before.
void Gang::versetzen(double dx, double dy) {
  _s.zeile = _s.zeile + PdfPunkt{dx, dy};
  _s.ort = _s.zeile;
  _s.ortGanz = _s.zeile.x;
  _letzterText = -1;
}

void Gang::textmatrix() {
  // Replaces the text matrix; unlike cm it does not multiply.
  _s.tm = sechs();
  anzeigeNeu();
  _s.ort = _s.zeile = {};
  _s.ortGanz = 0;
  _letzterText = -1;
}

void Gang::schrift() {
  merken();
  // The size holds even if the font is not found.
  _s.grad = z(0);
  const PdfWert verweis = ressource(_roh, _e, "/Font", operand(1).name());
  if (!_roh.dict(verweis).istNull()) {
    _s.schrift = _schriften.lesen(_roh, verweis);
    return;
  }
  // Used when the name leads to no font: zeigen drops text while none is set.
  static const PdfWert ersatz =
      PdfWert::aus("<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>");
  _s.schrift = _schriften.lesen(_roh, ersatz);
}

void Gang::naechsteZeileMitAbstaendenZeigen() {
  // "3 0.5 (ab)" before the quote sets word spacing 3 and character spacing 0.5. Both stay in
  // force, hence the two links.
  _s.wortabstand = z(2);
  _s.zeichenabstand = z(1);
  nebenbei("Tw", _s.wortabstand);
  nebenbei("Tc", _s.zeichenabstand);
  neueZeile();
  zeigen({&operand(), 1});
}

// Numbers alone paint nothing. PDFium moves sideways for them, also in vertical writing; with an empty string among
// them it moves the right way.
void Gang::nurVersetzen(std::span<const PdfWert> teile) {
  const bool senkrecht = _s.schrift && _s.schrift->senkrecht &&
                         std::ranges::any_of(teile, [](const PdfWert& w) { return w.istZeichenkette(); });
  for (const PdfWert& w : teile) {
    // Positive numbers go backwards: 250 at size 12 is −3.
    const double weg = -w.zahl(0) * _s.grad / 1000;
    if (senkrecht) {
      _s.ort.y += weg;
    } else {
      _s.ort.x += weg * _s.dehnung;
      _s.ortGanz += weg * _s.dehnung;
    }
  }
}

// Fills in the glyphs; answers the loose box around them, in the line's own coordinates.
PdfRechteck Gang::setzen(Malobjekt& o, std::span<const PdfWert> teile, double& weg, double& wegGanz,
                         double& beginnGanz) {
  // Needs a font; zeigen has checked for one.
  const InhaltSchrift& f = *_s.schrift;
  const double tausendstel = _s.grad / 1000;
  PdfRechteck lose = PdfRechteck::ausPunkten(std::vector<PdfPunkt>{});
  double luecke = 0, schlussGanz = 0;
  size_t bytes = 0;
  for (const PdfWert& w : teile) bytes += w.bytes().size();
  o.glyphen.reserve(f.cid ? bytes / 2 : bytes);
  for (const PdfWert& w : teile) {
    // A number moves both counts and waits in `luecke` for the next glyph, which takes it along.
    // If none follows, it ends up in `schlussluecke`.
    if (const std::optional<double> zahl = w.zahl()) {
      weg -= *zahl * tausendstel;
      wegGanz -= *zahl * tausendstel;
      schlussGanz -= *zahl * tausendstel;
      luecke += *zahl;
      o.vorschub += *zahl;
      continue;
    }
    const std::string& text = w.bytes();
    // Where the first glyph begins, in PDFium's count: after −500 at size 10 that is 5.
    if (!text.empty() && o.glyphen.empty()) beginnGanz = wegGanz;
    // So only the numbers after the last string that is not empty remain in it.
    if (!text.empty()) schlussGanz = 0;
    // Moves on by the length of each code, so it ends only if `code` never answers a length of 0.
    for (size_t i = 0; i < text.size();) {
      const InhaltSchrift::Code c = f.code(text, i);
      const double breite = f.breite(c);
      // Word spacing belongs to the one-byte code 32 alone; a two-byte code of the same value gets
      // none.
      const double abstand = _s.zeichenabstand + (c.wert == ' ' && c.bytes == 1 ? _s.wortabstand : 0);
      Glyphe g{text.substr(i, size_t(c.bytes)), weg, breite * tausendstel, 0, std::exchange(luecke, 0)};
      // The advance in TJ units, where forward is negative: width 500 and character spacing 1 at
      // size 10 give −600.
      g.weiter = -breite - (_s.grad != 0 ? abstand * 1000 / _s.grad : 0);
      o.vorschub += g.weiter;
      lose = lose.vereint(glyphenkasten(f, _s.grad, g));
      weg += g.breite + abstand;
      // PDFium's count cuts widths, but rounds those of Type 3 fonts: 556.6 at size 10 adds 5.56,
      // or 5.57 for Type 3.
      wegGanz += (f.typ3 ? std::round(breite) : std::trunc(breite)) * tausendstel + abstand;
      o.glyphen.push_back(std::move(g));
      i += size_t(c.bytes);
    }
  }
  o.schlussluecke = luecke;
  // PDFium forgets the last number when one of the strings is empty, as groff writes them.
  if (std::ranges::any_of(teile, [](const PdfWert& w) { return w.istZeichenkette() && w.bytes().empty(); }))
    wegGanz -= schlussGanz;
  return lose;
}

void Gang::zeigen(std::span<const PdfWert> teile) {
  // Without a single byte to show no object is made; only the position moves.
  if (std::ranges::none_of(teile, [](const PdfWert& w) { return !w.bytes().empty(); })) return nurVersetzen(teile);
  if (!_s.schrift) return;
  Malobjekt& o = _e.objekte.emplace_back();  // pages hold thousands, and they are large: none is moved
  anlegen(o, Malart::text);
  // No operator has set the position since the previous text, so this one begins where that one
  // ends, and changing its width would move this one.
  if (_letzterText >= 0) _e.objekte[size_t(_letzterText)].folgeHaengtAb = true;
  o.schrift = _s.schrift;
  o.grad = _s.grad;
  // Modes from 4 up add the glyphs to the clip. This comes after anlegen, so the text does not
  // count as clipped by itself.
  o.beschneidet = _s.modus >= 4;
  _clipText = _clipText || o.beschneidet;

  double weg = 0, wegGanz = 0, beginnGanz = 0;
  const PdfRechteck lose = setzen(o, teile, weg, wegGanz, beginnGanz);
  const PdfMatrix zurSeite = _s.tm.dann(_s.ctm);
  // Leads from the line's own coordinates, in which the glyphs are placed, to the page, with
  // stretch and rise.
  o.zeile = PdfMatrix{_s.dehnung, 0, 0, 1, _s.ort.x, _s.ort.y + _s.hebung}.dann(zurSeite);
  o.grenzen = o.zeile.rahmen(lose);
  const bool senkrecht = _s.schrift->senkrecht;
  // Starts from `ortGanz` to arrive at the place PDFium reports, which drifts from the exact one
  // as cut widths add up.
  const PdfPunkt anfang = zurSeite.punkt(_s.ortGanz + (senkrecht ? 0 : beginnGanz * _s.dehnung),
                                         _s.ort.y + _s.hebung + (senkrecht ? beginnGanz : 0));
  o.matrix = _s.anzeige;
  o.matrix.e = anfang.x;
  o.matrix.f = anfang.y;
  if (senkrecht) {
    _s.ort.y += weg;
  } else {
    _s.ort.x += weg * _s.dehnung;
    _s.ortGanz += wegGanz * _s.dehnung;
  }
  _letzterText = int(_e.objekte.size()) - 1;
  // Charged here because the object was built in place and does not pass through malen.
  if (--_haushalt.objekte < 0) _e.befund.ganz = false;
}

// ---------------------------------------------------------------- pictures, shadings, forms

void Gang::xobjekt() {
  const std::string name = operand().name();
  const PdfWert verweis = ressource(_roh, _e, "/XObject", name);
  const PdfWert x = _roh.aufloesen(verweis);
  if (!x.istStrom()) return;
  const PdfWert art = _roh.wert(x, "/Subtype");
  if (art.istName("/Form")) return formular(verweis, x, name);
  if (!art.istName("/Image")) return;
  Malobjekt o = neu(Malart::bild);
  o.ressource = name;
  o.objekt = verweis;
  // A picture fills the unit square, which the current matrix maps to its place.
  o.grenzen = _s.ctm.rahmen({0, 0, 1, 1});
  malen(std::move(o));
}

void Gang::formular(const PdfWert& verweis, const PdfWert& x, const std::string& name) {
  constexpr size_t TIEFE = 38;  // as deep as PDFium follows
  const int nummer = verweis.verweis();
  if (_offeneFormulare.size() > TIEFE) return;
  // A form that paints itself, directly or through others, would never end. Number 0 says nothing
  // about identity and is not compared.
  if (nummer != 0 && std::ranges::find(_offeneFormulare, nummer) != _offeneFormulare.end()) return;
  Malobjekt o = neu(Malart::formular);
  o.ressource = name;
  o.objekt = verweis;

  const auto kind = std::make_shared<Inhaltsstrom>();
  // A form without resources of its own uses those of the stream that paints it.
  const PdfWert eigene = _roh.dict(x["/Resources"]);
  kind->ressourcen = eigene.istNull() ? _e.ressourcen : eigene;
  kind->seitenressourcen = _e.seitenressourcen;
  const PdfInhalt inhalt = _roh.dekodiert(x, GROESSTER_INHALT);
  kind->inhalt = inhalt.bytes.text();
  // Content left behind an image filter is not operators, so the stream does not count as whole.
  kind->befund.ganz = inhalt.ganz && inhalt.bildfilter.empty();

  // The form starts with the state of this place, except for what PDFium forgets here.
  Stand s = _s;
  // Only the form's own matrix: everything inside is measured in the coordinates of the place
  // where the form is painted, whose matrix is kept in the form object.
  s.ctm = matrixAus(_roh, x["/Matrix"]);
  const PdfRechteck box = boxAus(_roh, x["/BBox"]).value_or(PdfRechteck{-WEIT, -WEIT, WEIT, WEIT});
  s.schnitt = s.ctm.rahmen(box);
  s.geschnitten = true;
  s.textclip = false;
  // Link and colours are indices into the outer stream's lists and would point to wrong entries in
  // the new one.
  s.glied = -1;
  s.flaeche = s.linie = {};
  s.dehnung = 1;
  s.zeilenabstand = s.hebung = 0;
  s.tm = s.anzeige = {};
  s.ort = s.zeile = {};
  s.ortGanz = 0;
  // `schnitt` already includes the form's matrix, so only the outer one is missing.
  o.grenzen = _s.ctm.rahmen(s.schnitt);
  // Stays on the list exactly as long as the nested run lasts; painting the form again afterwards
  // is allowed.
  _offeneFormulare.push_back(nummer);
  Gang(_roh, _schriften, _haushalt, _offeneFormulare, *kind).lauf(std::move(s));
  _offeneFormulare.pop_back();
  o.kinder = kind;
  malen(std::move(o));
}

void Gang::inlinebild() {
  Malobjekt o = neu(Malart::bild);
  o.grenzen = _s.ctm.rahmen({0, 0, 1, 1});
  malen(std::move(o));
}

void Gang::verlauf() {
  const std::string name = operand().name();
  const PdfWert wert = ressource(_roh, _e, "/Shading", name);
  if (_roh.dict(wert).istNull()) return;
  Malobjekt o = neu(Malart::verlauf);
  o.ressource = name;
  o.objekt = wert;
  // A shading fills the whole clip, so its bounds are the clip box, or the starting box if nothing
  // has been clipped.
  o.grenzen = _s.schnitt;
  malen(std::move(o));
}

void Gang::markeMitEigenschaften() {
  // The properties are either a name to look up or a dictionary written in place.
  const PdfWert& w = operand();
  const bool text = traegtText(w.istName() ? _roh.dict(ressource(_roh, _e, "/Properties", w.name())) : w);
  // The size before the push below is the index this mark will have in `textmarken`.
  _marken.push_back({text ? int(_e.textmarken.size()) : -1, {ort(), operand(1).istName("/OC")}});
  if (text) _e.textmarken.push_back(_b);
}

}  // namespace

PdfRechteck glyphenkasten(const InhaltSchrift& f, double grad, const Glyphe& g) {
  // In vertical writing `x` runs along the y axis, and the box reaches half an em to either side.
  if (f.senkrecht) return PdfRechteck::ausPunkten(PdfPunkt{-grad / 2, g.x}, PdfPunkt{grad / 2, g.x + g.breite});
  // With the default 1000 and −300, size 10 gives a box from −3 to 10.
  return PdfRechteck::ausPunkten(PdfPunkt{g.x, f.ab * grad / 1000}, PdfPunkt{g.x + g.breite, f.auf * grad / 1000});
}

PdfWert ressource(const PdfObjekte& roh, const Inhaltsstrom& strom, std::string_view art, std::string_view name) {
  // The first resources that have this category decide, even if the name is missing there; the
  // page's are asked only if the whole category is absent.
  for (const PdfWert* r : {&strom.ressourcen, &strom.seitenressourcen}) {
    const PdfWert liste = roh.dict((*r)[art]);
    if (!liste.istNull()) return liste[name];
  }
  return {};
}

std::shared_ptr<const Inhaltsstrom> seiteninhaltLesen(const PdfObjekte& roh, const PdfWert& seite,
                                                      InhaltSchriften& schriften) {
  const auto e = std::make_shared<Inhaltsstrom>();
  e->ressourcen = e->seitenressourcen = roh.dict(seite["/Resources"]);
  const auto dazu = [&](const PdfWert& strom) {
    // The added spaces can take the content past the limit; without the min the unsigned
    // difference would wrap round to a huge allowance.
    const PdfInhalt teil = roh.dekodiert(strom, GROESSTER_INHALT - std::min(GROESSTER_INHALT, e->inhalt.size()));
    e->befund.ganz = e->befund.ganz && teil.ganz && teil.bildfilter.empty();
    e->inhalt += teil.bytes.text();
  };
  const PdfWert inhalt = roh.aufloesen(seite["/Contents"]);
  if (inhalt.istStrom()) dazu(inhalt);
  for (const PdfWert& verweis : inhalt.liste()) {
    const PdfWert strom = roh.aufloesen(verweis);
    if (!strom.istStrom()) continue;
    dazu(strom);
    // Keeps the last token of one stream from running into the first of the next.
    e->inhalt += ' ';
  }
  Stand s;
  // `geschnitten` stays false, so the page box limits shadings but is not handed to objects as a
  // clip.
  s.schnitt = boxAus(roh, seite["/MediaBox"]).value_or(PdfRechteck{0, 0, 612, 792});
  Haushalt haushalt;
  std::vector<int> offen;
  Gang(roh, schriften, haushalt, offen, *e).lauf(std::move(s));
  return e;
}

std::shared_ptr<const Inhaltsstrom> strominhaltLesen(const PdfObjekte& roh, const PdfWert& verweis,
                                                     const PdfWert& ressourcen, InhaltSchriften& schriften) {
  const auto e = std::make_shared<Inhaltsstrom>();
  const PdfWert strom = roh.aufloesen(verweis);
  const PdfWert eigene = roh.dict(strom["/Resources"]);
  e->seitenressourcen = roh.dict(ressourcen);
  // The given resources step in where the stream has none, and remain the second place to look
  // otherwise.
  e->ressourcen = eigene.istNull() ? e->seitenressourcen : eigene;
  const PdfInhalt inhalt = roh.dekodiert(strom, GROESSTER_INHALT);
  e->inhalt = inhalt.bytes.text();
  e->befund.ganz = inhalt.ganz && inhalt.bildfilter.empty();
  Stand s;
  s.schnitt = {-WEIT, -WEIT, WEIT, WEIT};
  Haushalt haushalt;
  // The stream counts as open from the start, so a form inside it cannot paint it again.
  std::vector<int> offen{verweis.verweis()};
  Gang(roh, schriften, haushalt, offen, *e).lauf(std::move(s));
  return e;
}

}  // namespace ostrel
