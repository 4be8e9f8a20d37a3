// Replaces text that stands on pages: single lines, and paragraphs whose lines are broken anew.
#include <algorithm>
#include <cmath>
#include <deque>
#include <functional>
#include <memory>
#include <set>
#include <unordered_set>

#include <unicode/uchar.h>

#include "data/modell/text/listenverweise.h"
#include "data/pdf_roh/dokument/pdf_ebenen.h"
#include "data/pdf_roh/seiten/gemalte_tags.h"
#include "data/pdfium/rechteck.h"
#include "data/pdfium/rohe_seite.h"
#include "data/seiteninhalt/lauf/inhalt_durchgaenge.h"
#include "data/seiteninhalt/text/absatzsatz.h"
#include "data/seiteninhalt/text/aufbaumasse.h"
#include "data/seiteninhalt/text/glyphen_aendern.h"
#include "data/seiteninhalt/text/reihenweiss.h"
#include "data/seiteninhalt/text/seitenaufbau.h"
#include "data/seiteninhalt/text/textunterschied.h"
#include "data/seiteninhalt/text/verlegen.h"
#include "data/seiteninhalt/text/versteckte_texte.h"
#include "data/seiteninhalt/text/wortgrafik.h"
#include "grund/akzente.h"
#include "grund/betrag.h"
#include "grund/nummern.h"
#include "grund/symbolschrift.h"
#include "grund/text.h"
#include "grund/trennstrich.h"
#include "l10n/sprache.h"

namespace ostrel {

namespace {

using Wartende = std::deque<const TextAenderung*>;  // the changes of a page

using Marken = std::vector<std::string>;  // their beginnings, the outermost first

struct Textbereich {  // what they go around
  InhaltOrt ort{};
  Marken marken{};
};

// Where the marked content ends in which this place is; nothing when more is painted there.
std::optional<size_t> markenende(const std::string& inhalt, size_t von) {
  constexpr size_t WEIT = 500;  // bytes
  PdfParser parser(std::string_view(inhalt).substr(von, WEIT));
  for (PdfBefehl b; parser.befehl(b);) {
    if (b.name == "EMC") return von + b.bis;
    if (b.name == "BDC" || b.name == "BMC" || b.name == "Do" || b.name == "Tj" || b.name == "TJ") return {};
  }
  return {};
}

// One goes around several texts, as long as it ends in the text object and the state in which it began. Programs find
// words that stand in for others by the innermost mark around these: ours goes around that.
void textbereichDazu(std::vector<Textbereich>& alle, const Inhaltsstrom& strom, const Malobjekt& o,
                     const Marken& marken) {
  Textbereich neu{{o.befehl.von, o.befehl.bis}, marken};
  if (!o.textmarken.empty()) {
    const std::optional<size_t> ende = markenende(strom.inhalt, o.befehl.bis);
    neu.ort.von = strom.textmarken[size_t(o.textmarken.back())].von;
    if (!ende || o.textmarken.size() > 1 || o.offen.back().ort.von != neu.ort.von ||
        (!alle.empty() && alle.back().ort.bis > neu.ort.von))
      return;
    neu.ort.bis = *ende;
  }
  const auto schliesstAn = [&](const Textbereich& davor) {
    if (davor.marken != marken || davor.ort.bis > neu.ort.von) return false;
    PdfParser dazwischen(std::string_view(strom.inhalt).substr(davor.ort.bis, neu.ort.von - davor.ort.bis));
    for (PdfBefehl b; dazwischen.befehl(b);)
      if (b.name[0] != 'T' || b.name == "Tj" || b.name == "TJ") return false;
    return true;
  };
  if (!alle.empty() && schliesstAn(alle.back()))
    alle.back().ort.bis = neu.ort.bis;
  else
    alle.push_back(std::move(neu));
}

bool istZahl(std::u32string_view text) {
  return text.find_first_of(U"0123456789") != text.npos && text.find_first_not_of(U"0123456789.,-+") == text.npos;
}

// One page in one run: changes are noted until something has to be read that they have changed.
class Seitentext {
 public:
  Seitentext(InhaltLauf& lauf, Schriftwahl& schriften, int index)
      : _lauf(lauf),
        _schriften(schriften),
        _s(lauf.seite(index)),
        _texte(_s.griff.get(), Objekttexte::Lesart::lesbar, verbundene()) {
    if (!_s.unpassend.empty()) return;
    _alle = _texte.stuecke();
    std::erase_if(_alle, [&](const Textstueck& s) {
      const Malobjekt& o = _s.strom->objekte[size_t(s.index)];
      return o.beschneidet || o.textclip;  // it shapes other objects, or is shaped by them
    });
    ebenenWieBei({});
  }

  bool geaendert() const { return _geaendert; }
  void lesungMerken();
  // Some programs write a whole row of a table as one text. Before one changes, all are cut into their cells; answers
  // whether the page has to be read anew.
  bool zerlegen(const Wartende& wartende, std::set<const TextAenderung*>& zerlegte);
  void allesZerlegen();
  void ebenenWieBei(const TextAenderung& a);
  std::vector<Textumzug::Gruppe> versteckte() const;  // and where the last change moved them
  int ueberdruckte() const;                           // letters that are printed on others

  enum class Ergebnis { fertig, nichtGefunden, nichtLesbar, ohneSchrift, keinPlatz };
  // `umzug` learns what moves, if anybody asks.
  Ergebnis aendern(const TextAenderung& a, Textumzug* umzug);

 private:
  struct Auftrag {
    TextAenderung a;
    std::vector<Absatzzeile> zeilen{};
    std::u32string alt{};            // the running text as it was
    Seitenaufbau::Absatz raum{};     // of the lines as they stand
    std::optional<Wortwege> wege{};  // of all that lies on the words
    std::set<size_t> mitBalken{};    // lines with boxes among their words, which move like these
    bool verdraengt = false;         // a cell grew into the next one: some programs write a whole row as one text
    double eigenerRaum = 0;          // below the text, since it was shortened
    std::optional<double> ende{};    // of a line alone, now
    std::vector<TextAenderung> folgende{};  // the numbers of the entries below, before a new one gets its own
    Textumzug::Nummern nummern{};
  };
  Verbundene verbundene() const {
    return _s.unpassend.empty() ? verbundeneBuchstaben(_lauf.roh(), *_s.strom, _s.griff.get()) : Verbundene();
  }
  std::optional<Textstuecke> finden(const PdfRechteck& rechteck, const std::string& text) const;
  std::string zellen(const Textstueck& s);
  bool schreibtLeerzeichen(const Textstueck& s);
  void kantenLesen();
  bool anKanten(const Textstueck& s, double von, double bis) const;
  struct Lauf {
    size_t erste = 0;  // of its glyphs
    double links = 0, rechts = 0;
    std::u32string text{};
  };
  static constexpr double ZELLENLUECKE = 0.12, ENGE_LUECKE = 0.05;  // font sizes: between two cells, also touching ones
  std::vector<Lauf> laeufeVon(const Textstueck& s, double engste = ZELLENLUECKE);
  static bool mitEinheit(const Lauf& davor, const Lauf& l, double groesse);
  std::set<size_t> ohneLeereGetrennt(const Textstueck& s);
  void reihenLesen();
  bool weissDurch(const Textstueck& s, double links, double rechts, size_t zeugen);
  std::vector<size_t> imRaster(const Textstueck& s, bool gedehnt);
  bool gefuellt(const Textstueck& s, PdfPunkt von, PdfPunkt bis) const;
  bool ueberSpalten(const Textstueck& s, const Malobjekt& o, const std::vector<size_t>& grenzen) const;
  bool spalteBeginnt(const Textstueck& s, double x) const;
  std::optional<TextAenderung> nurZelle(const TextAenderung& a, const Textstuecke& zeile);
  Textstuecke sichtbare() const;
  bool zeichenVerteilen(std::vector<Absatzzeile>& zeilen);
  Seitenaufbau::Absatz mitGeloeschten(Seitenaufbau::Absatz absatz, int richtung);
  void grafikenFolgen(const Auftrag& auftrag);
  void antwortenFolgen(const Auftrag& auftrag, const Zeilensystem& system);
  void schreiblinieFolgen(const Auftrag& beschriftung, double ende);
  // Takes along the texts for which `weg` answers a way.
  void texteVerlegen(const std::function<std::optional<PdfPunkt>(const Textstueck&)>& weg);
  void loeschen(const Auftrag& auftrag, Textumzug* umzug);
  const Seitenaufbau::Zeile& eintragUm(const Seitenaufbau::Zeile& zeile);
  struct Zaehlung {
    const Seitenaufbau::Zeile* davor = nullptr;  // the sign, if it is a text of its own
    std::u32string zeichen{}, oben{}, unten{};   // of the entry, and of those above and below it
    bool sicher = false, mitten = false;         // it is surely a list; the entry below counts on
  };
  std::optional<Zaehlung> zaehlung(const Seitenaufbau::Zeile& eintrag);
  std::vector<TextAenderung> weiterzaehlen(Auftrag& auftrag, const Seitenaufbau::Zeile& eintrag,
                                           const Zaehlung& zaehlung, std::u32string neu);
  bool nummernAendern(const std::vector<TextAenderung>& nummern);
  std::vector<int> neueEintraege(Auftrag& auftrag, const Seitenaufbau::Zeile& eintrag);
  Ergebnis setzen(Auftrag& auftrag, const Zeilenkarte& karte, Textumzug* umzug);
  std::optional<size_t> woertlich(Auftrag& auftrag, const Zeilenkarte& karte);
  Glyphenaenderung::Platz platz(const Auftrag& auftrag, size_t i, bool letzte) const;
  double freiDarunter(const Textstuecke& zeile) const;
  const Seitenaufbau& aufbau(int richtung);
  Seitenaufbau::Absatz raum(const std::vector<Absatzzeile>& zeilen, const std::vector<PdfRechteck>& felder);
  std::vector<PdfRechteck> gedreht(const std::vector<PdfRechteck>& flaechen, const Zeilensystem& system) const;
  bool randvoll(const std::vector<Absatzzeile>& zeilen);
  bool ueberNachbarn(const Absatzsatz& satz, const Auftrag& auftrag) const;
  bool ueberBuchstaben(const Textstuecke& zeile, double ende) const;
  bool darunterVerschieben(const Absatzsatz& satz, const Auftrag& auftrag, Seitenaufbau::Fuss fuss, Textumzug* umzug);
  bool freiDarunter(const Absatzsatz& satz, const Auftrag& auftrag);
  std::vector<Seitenaufbau::Verlegung> verlegungen(int richtung) const;  // from the first to the last change
  std::vector<std::vector<int>> verbuende() const;
  double eigenerRaum(const std::vector<Absatzzeile>& zeilen) const;
  std::optional<double> reihenhoehe(const std::vector<Absatzzeile>& zeilen);
  double raumDarueber(const std::vector<Absatzzeile>& zeilen);
  double neben(const std::vector<Absatzzeile>& zeilen);
  double listenabstand(const Textstueck& eintrag);
  Seitenaufbau::Absatz zeilenVon(const Auftrag& auftrag);
  bool zurueckholen(const Auftrag& auftrag, const PdfRechteck& neu, double kuerzer, Textumzug* umzug);
  using Wegmarken = std::function<std::vector<Platzmarke>(int objekt, bool ende)>;
  void umziehen(const Seitenaufbau::Umzug& wege, int richtung, const Wegmarken& marken, Textumzug* umzug);
  void beruehrt(const std::set<int>& objekte);

  InhaltLauf& _lauf;
  Schriftwahl& _schriften;
  Inhaltsseite _s;
  std::shared_ptr<const Inhaltsstrom> _ungemerkt{};  // the content as it came: what was learnt from it refers to it
  Objekttexte _texte;
  Codetafeln _tafeln{_lauf, _s, _texte};
  std::optional<Ebenen> _ebenen{};
  std::unordered_set<FPDF_PAGEOBJECT> _versteckt{};  // on layers that the document hides
  std::vector<Textumzug::Gruppe> _gefolgt{};         // of these, by the last change
  Textstuecke _alle{};                               // that no change has touched yet
  std::map<int, Seitenaufbau> _aufbau{};             // by direction; as the page was read
  std::set<int> _begleitende{};                      // graphics that went with the words of the last change
  std::vector<PdfRechteck> _neueZeilen{};            // where single lines stand that have changed since it was read
  std::map<std::pair<const InhaltSchrift*, long>, bool> _schreibtLeerzeichen{};  // by font and size
  struct Wortkante {                                                             // where no blank stands
    int richtung = 0;
    double x = 0, y = 0;
    std::u32string davor{};  // the words that end there, or before the gap
    auto operator<=>(const Wortkante&) const = default;
  };
  std::vector<Wortkante> _anfaenge{}, _enden{};
  struct Reihe {  // what stands on one baseline
    int richtung = 0;
    double y = 0, groesse = 0;
    std::vector<std::pair<double, double>> laeufe{};
  };
  std::vector<Reihe> _reihen{};  // of each direction from top to bottom
  std::map<int, Reihenweiss> _weiss{};
  bool _geaendert = false;
  std::set<int> _geloescht{};  // objects of the texts that went since then
  int _neuerText = 1;          // the next free number of a text
};

// What moved when a text was changed moves that way for good, whatever is shown or hidden afterwards.
void Seitentext::ebenenWieBei(const TextAenderung& a) {
  Ebenen ebenen = _lauf.ebenen;
  if (a.ausgeblendet)
    for (Ebene& e : ebenen) e.sichtbar = std::ranges::find(*a.ausgeblendet, e.name) == a.ausgeblendet->end();
  if (ebenen == _ebenen || !_s.unpassend.empty()) return;
  _versteckt = versteckteObjekte(_s.griff.get(), _lauf.roh(), Ebenensicht(_lauf.roh(), ebenen), *_s.strom);
  _ebenen = std::move(ebenen);
  _aufbau.clear();
}

std::vector<Textumzug::Gruppe> Seitentext::versteckte() const {
  std::vector<Textumzug::Gruppe> aus = _gefolgt;
  for (const Textstueck& s : _alle)
    if (_versteckt.contains(s.objekt)) aus.push_back({s.grenzen.verschoben(-_s.ursprung.x, -_s.ursprung.y)});
  return aus;
}

void Seitentext::texteVerlegen(const std::function<std::optional<PdfPunkt>(const Textstueck&)>& weg) {
  std::set<int> verlegte;
  for (const Textstueck& s : _alle) {
    const std::optional<PdfPunkt> hin = weg(s);
    if (!hin || std::hypot(hin->x, hin->y) < 0.01) continue;
    const PdfMatrix m = PdfMatrix::verschiebung(hin->x, hin->y);
    verlegen(_lauf, _s, s.index, m);
    if (_versteckt.contains(s.objekt)) _gefolgt.push_back({s.grenzen.verschoben(-_s.ursprung.x, -_s.ursprung.y), m});
    verlegte.insert(s.index);
  }
  if (!verlegte.empty()) beruehrt(verlegte);
}

// A hidden answer stands in its gap, also when the gap has moved on, and a name on the line where it was filled in.
// Programs that flatten forms leave it as an object of its own.
void Seitentext::antwortenFolgen(const Auftrag& auftrag, const Zeilensystem& system) {
  const std::vector<Wortwege::Zeichen> zeichen = auftrag.wege->zeichen();
  const bool linien = std::ranges::any_of(zeichen, &Wortwege::Zeichen::linie);
  if (_versteckt.empty() && !linien) return;
  const auto wegBei = [&](double x, double y, bool versteckt) -> std::optional<PdfPunkt> {
    const auto weit = [&](const Wortwege::Zeichen& z) { return std::max({z.alt.links - x, x - z.alt.rechts, 0.0}); };
    const Wortwege::Zeichen* naechstes = nullptr;
    for (const Wortwege::Zeichen& z : zeichen)
      if (!z.neu.empty() && std::fabs(y - z.grundlinie) < 0.4 * z.groesse && weit(z) < z.groesse)
        if (!naechstes || weit(z) < weit(*naechstes)) naechstes = &z;
    if (!naechstes || !(versteckt || naechstes->linie)) return {};
    const PdfRechteck &alt = naechstes->alt, &neu = naechstes->neu.front();
    return system.zurueck.punkt(neu.links - alt.links, neu.unten - alt.unten);
  };
  std::set<int> eigene;
  for (const Absatzzeile& z : auftrag.zeilen)
    for (const Textstueck& s : z.stuecke) eigene.insert(s.index);
  texteVerlegen([&](const Textstueck& s) -> std::optional<PdfPunkt> {
    if (eigene.contains(s.index)) return {};
    const bool versteckt = _versteckt.contains(s.objekt);
    const PdfRechteck hier = system.rahmen(s);
    const auto weg = wegBei(versteckt ? hier.links : hier.mitte().x, s.matrix.dann(system.hin).f, versteckt);
    if (weg && !versteckt) _begleitende.insert(s.index);
    return weg;
  });
  const double em = auftrag.zeilen[0].stuecke[0].groesse;
  for (size_t i = 0; linien && i < _s.strom->objekte.size(); ++i) {
    const Malobjekt& o = _s.strom->objekte[i];
    const PdfRechteck hier = system.hin.rahmen(o.grenzen);
    if (o.art != Malart::formular || o.beschneidet || hier.hoehe() > mass::FERNSTE * em) continue;
    const auto weg = wegBei(hier.mitte().x, hier.mitte().y - mass::MITTE * em, false);
    if (!weg) continue;
    _begleitende.insert(int(i));
    verlegen(_lauf, _s, int(i), PdfMatrix::verschiebung(weg->x, weg->y));
  }
}

// The drawn line behind a label, where people write, begins where the label ends now. What has letters on it is an
// underline or an answer, and what goes on to the left is the edge of a cell.
void Seitentext::schreiblinieFolgen(const Auftrag& beschriftung, double ende) {
  constexpr double NAH = 0.6, KUERZESTE = 3, TIEF = 0.4;  // font sizes
  constexpr double DICK = 1.5, ANSCHLUSS = 1;             // points
  const Textstueck& s = beschriftung.zeilen[0].stuecke[0];
  const double em = s.groesse;
  double alt = -1e9;
  for (const Wortwege::Zeichen& z : beschriftung.wege->zeichen()) alt = std::max(alt, z.alt.rechts);
  if (s.richtung != 0 || s.senkrecht() || std::fabs(ende - alt) < 0.01) return;
  const std::vector<Malobjekt>& objekte = _s.strom->objekte;
  const auto linie = [&](const Malobjekt& o) {
    return o.art == Malart::pfad && !o.beschneidet && !o.textclip && o.grenzen.hoehe() < DICK;
  };
  const auto beschrieben = [&](const PdfRechteck& r, const Textstuecke& eigene) {
    return std::ranges::any_of(_alle, [&](const Textstueck& t) {
      return !t.leer() && t.richtung == 0 && std::fabs(t.lage.f - s.lage.f) < mass::NAECHSTE * em &&
             t.kasten.rechts > r.links + em && t.kasten.links < r.rechts &&
             std::ranges::find(eigene, t.index, &Textstueck::index) == eigene.end();
    });
  };
  for (size_t i = 0; i < objekte.size(); ++i) {
    const PdfRechteck& r = objekte[i].grenzen;
    const double luecke = r.links - alt, tiefer = s.lage.f - r.mitte().y;
    if (!linie(objekte[i]) || r.breite() < KUERZESTE * em || luecke < -mass::KANTE * em || tiefer > TIEF * em ||
        tiefer < -mass::SPIEL * em)
      continue;
    const double links = luecke < NAH * em ? ende + luecke : std::max(r.links, ende + mass::KANTE * em);
    const auto andere = [&](const Malobjekt& o) {
      return &o != &objekte[i] && linie(o) && std::fabs(o.grenzen.mitte().y - r.mitte().y) < ANSCHLUSS &&
             o.grenzen.links < r.links - ANSCHLUSS && o.grenzen.rechts > r.links - ANSCHLUSS;
    };
    if (std::fabs(links - r.links) < 0.01 || r.rechts - links < KUERZESTE * em ||
        std::ranges::any_of(objekte, andere) || beschrieben(r, {}))
      continue;
    const double kuerzer = (r.rechts - links) / r.breite();
    verlegen(_lauf, _s, int(i), PdfMatrix{kuerzer, 0, 0, 1, r.rechts * (1 - kuerzer), 0});
    _begleitende.insert(int(i));
  }
  // A typed one is squeezed, letter by letter or as a whole.
  Textstuecke danach;
  for (const Textstueck& t : _alle)
    if (!t.leer() && t.richtung == 0 && std::fabs(t.lage.f - s.lage.f) < mass::REIHE * em &&
        t.kasten.links > alt - mass::KANTE * em)
      danach.push_back(t);
  std::ranges::sort(danach, {}, [](const Textstueck& t) { return t.kasten.links; });
  size_t menge = 0;
  for (; menge < danach.size(); ++menge)
    if (getrimmt(_texte.zeile({danach[menge]})).find_first_not_of('_') != std::string::npos ||
        (menge > 0 && danach[menge].kasten.links > danach[menge - 1].kasten.rechts + mass::TINTE * em))
      break;
  danach.resize(menge);
  if (danach.empty()) return;
  const PdfRechteck r = kasten(danach);
  if (beschrieben(r, danach)) return;
  const double luecke = r.links - alt,
               links = luecke < NAH * em ? ende + luecke : std::max(r.links, ende + mass::KANTE * em);
  if (std::fabs(links - r.links) < 0.01 || r.rechts - links < KUERZESTE * em) return;
  const double kuerzer = (r.rechts - links) / r.breite();
  std::set<int> verlegte;
  for (const Textstueck& t : danach)
    if (verlegte.insert(t.index).second)
      verlegen(_lauf, _s, t.index, PdfMatrix{kuerzer, 0, 0, 1, r.rechts * (1 - kuerzer), 0});
  beruehrt(verlegte);
}

Textstuecke Seitentext::sichtbare() const {
  Textstuecke aus = _alle;
  std::erase_if(aus, [&](const Textstueck& s) { return _versteckt.contains(s.objekt); });
  return aus;
}

// Shadows and bold letters that are painted twice lie on their like, watermarks are larger than what they lie on, and
// lines are there to write on. An italic "f" reaches over the letters beside it, and those of a ligature are one.
// Accents and vowel points stand on their letters, often as a text of their own.
int Seitentext::ueberdruckte() const {
  constexpr double RAND = 0.1;    // of a letter's width, where the next one may reach in
  constexpr double HOCH = 0.7;    // font sizes: of a capital
  constexpr double ANTEIL = 0.2;  // of the smaller one's width and height that the other covers
  constexpr double NAH = 1.5;     // points from a letter to its shadow
  constexpr double GROESSER = 1.6, SCHRAEG = 0.1;
  constexpr size_t MEISTE = 30'000;  // letters: a plan
  constexpr int LIGATUR = 2;         // letters behind its first one
  struct Letter {
    PdfRechteck kern{};
    unsigned zeichen = 0;
    FPDF_PAGEOBJECT objekt = nullptr;
    int ort = 0;
  };
  std::vector<Letter> alle;
  const FPDF_TEXTPAGE text = _texte.seite();
  for (int i = 0, n = FPDFText_CountChars(text); i < n && alle.size() < MEISTE; ++i) {
    const FPDF_PAGEOBJECT o = FPDFText_GetTextObject(text, i);
    FS_RECTF r{};
    FS_MATRIX m{};
    double x = 0, y = 0;
    const unsigned zeichen = FPDFText_GetUnicode(text, i);
    const bool akzent =
        u_charType(UChar32(zeichen)) == U_NON_SPACING_MARK || (zeichen < 0x10000 && istAkzent(char16_t(zeichen)));
    if (!o || istLeerraum(zeichen) || zeichen == '_' || akzent || _versteckt.contains(o) ||
        FPDFText_IsGenerated(text, i) == 1 || FPDFTextObj_GetTextRenderMode(o) == FPDF_TEXTRENDERMODE_INVISIBLE ||
        !FPDFText_GetLooseCharBox(text, i, &r) || !FPDFText_GetMatrix(text, i, &m) ||
        !FPDFText_GetCharOrigin(text, i, &x, &y) ||
        std::fabs(m.b) > SCHRAEG * std::fabs(m.a))  // their upright boxes reach into each other
      continue;
    const double breite = r.right - r.left, hoehe = HOCH * FPDFText_GetFontSize(text, i) * std::fabs(m.d);
    if (breite > 0 && hoehe > 0)
      alle.push_back({{r.left + RAND * breite, y, r.right - RAND * breite, y + hoehe}, zeichen, o, i});
  }
  std::ranges::sort(alle, {}, [](const Letter& l) { return l.kern.links; });
  int aus = 0;
  for (auto a = alle.begin(); a != alle.end(); ++a)
    aus += std::any_of(
        a + 1,
        std::ranges::lower_bound(a + 1, alle.end(), a->kern.rechts, {}, [](const Letter& l) { return l.kern.links; }),
        [&](const Letter& b) {
          const double kleinere = std::min(a->kern.flaeche(), b.kern.flaeche()),
                       groessere = std::max(a->kern.flaeche(), b.kern.flaeche());
          const bool schatten = a->zeichen == b.zeichen && abstand(a->kern.mitte(), b.kern.mitte()) < NAH;
          const bool nachbarn = a->objekt == b.objekt && std::abs(a->ort - b.ort) <= LIGATUR;
          const PdfRechteck beide = gemeinsam(a->kern, b.kern);
          return !schatten && !nachbarn && groessere < GROESSER * GROESSER * GROESSER * kleinere &&
                 beide.breite() > ANTEIL * std::min(a->kern.breite(), b.kern.breite()) &&
                 beide.hoehe() > ANTEIL * std::min(a->kern.hoehe(), b.kern.hoehe());
        });
  return aus;
}

// Its layer may have been hidden since the text was changed.
std::optional<Textstuecke> Seitentext::finden(const PdfRechteck& rechteck, const std::string& text) const {
  const PdfRechteck ort = rechteck.verschoben(_s.ursprung.x, _s.ursprung.y);
  if (!_versteckt.empty())
    if (auto zeile = zeileFinden(sichtbare(), _texte, ort, text)) return zeile;
  return zeileFinden(_alle, _texte, ort, text);
}

bool Seitentext::zerlegen(const Wartende& wartende, std::set<const TextAenderung*>& zerlegte) {
  const size_t vorher = zerlegte.size();
  zerlegte.insert(wartende.begin(), wartende.end());
  if (zerlegte.size() == vorher) return false;
  ebenenWieBei(*wartende.front());
  // Not only where one changes: the others show where columns begin and what belongs together.
  if (!_texte.haeltZellen() || std::ranges::none_of(_alle, [&](const Textstueck& s) { return !zellen(s).empty(); }))
    return false;
  allesZerlegen();
  return true;
}

void Seitentext::allesZerlegen() {
  std::set<int> zerlegte;
  for (const Textstueck& s : _alle) {
    std::string teile = zellen(s);
    if (teile.empty()) continue;
    const PdfBefehl& befehl = _s.strom->objekte[size_t(s.index)].befehl;
    _lauf.umbau(_s.index).ersatz.push_back({{befehl.von, befehl.bis}, std::move(teile)});
    zerlegte.insert(s.index);
  }
  beruehrt(zerlegte);
}

// Whether signs of another font fill this gap of a text: the tick boxes of a form are part of its lines. With wide
// white beside them they are a cell between others.
bool Seitentext::gefuellt(const Textstueck& s, PdfPunkt von, PdfPunkt bis) const {
  const PdfMatrix hin = Zeilensystem::von(s).hin;
  const double anfang = hin.punkt(von).x, ende = hin.punkt(bis).x, weit = mass::WORTLUECKE * s.groesse;
  std::vector<std::pair<double, double>> darin;
  for (const Textstueck& t : _alle) {
    if (t.index == s.index || t.richtung != s.richtung || std::fabs(t.lage.f - s.lage.f) > mass::REIHE * s.groesse)
      continue;
    const auto hier = [&](const Objekttexte::Zeichen& c) {
      const double x = hin.punkt(c.ursprung).x;
      return !istLeerraum(c.zeichen) && x > anfang - mass::SPIEL * s.groesse && x < ende;
    };
    if (std::ranges::any_of(_texte.zeichen({t}), hier)) darin.emplace_back(t.kasten.links, t.kasten.rechts);
  }
  if (darin.empty()) return false;
  std::ranges::sort(darin);
  double bisher = anfang;
  for (const auto& [links, rechts] : darin) {
    if (links - bisher > weit) return false;
    bisher = std::max(bisher, rechts);
  }
  return ende - bisher < weit;
}

// Whether other texts have words, too, where those behind the gaps of this one begin.
bool Seitentext::ueberSpalten(const Textstueck& s, const Malobjekt& o, const std::vector<size_t>& grenzen) const {
  const PdfMatrix hin = Zeilensystem::von(s).hin;
  return std::ranges::all_of(grenzen, [&](size_t i) {
    const double x = hin.punkt(o.zeile.punkt(o.glyphen[i].x, 0)).x;
    return std::ranges::any_of(_alle, [&](const Textstueck& t) {
      if (t.index == s.index || t.richtung != s.richtung || t.kasten.links > x + s.groesse || t.kasten.rechts < x)
        return false;
      double ende = -1e9;
      for (const Objekttexte::Zeichen& c : _texte.zeichen({t})) {
        const double hier = hin.punkt(c.ursprung).x;
        if (!istLeerraum(c.zeichen) && std::fabs(hier - x) < mass::KANTE * s.groesse && hier - ende > 2 * s.groesse)
          return true;
        if (!istLeerraum(c.zeichen)) ende = hier;
      }
      return false;
    });
  });
}

// Whether words of the rows above and below begin exactly there, behind wide white: so do the cells of a column.
bool Seitentext::spalteBeginnt(const Textstueck& s, double x) const {
  constexpr double GENAU = 0.05, UMKREIS = 10, WEISS = 2;  // font sizes
  constexpr size_t ZEUGEN = 3;
  const double em = s.groesse;
  const PdfMatrix hin = Zeilensystem::von(s).hin;
  std::set<long> hoehen;
  bool nah = false;
  for (const Textstueck& t : _alle) {
    const double weg = std::fabs(t.lage.f - s.lage.f);
    if (t.richtung != s.richtung || t.leer() || weg < mass::NAECHSTE * em || weg > UMKREIS * em ||
        t.kasten.links > x + em || t.kasten.rechts < x)
      continue;
    double davor = -1e9;
    for (const Objekttexte::Zeichen& c : _texte.zeichen({t})) {
      if (istLeerraum(c.zeichen)) continue;
      const double hier = hin.punkt(c.ursprung).x;
      if (std::fabs(hier - x) < GENAU * em && hier - davor > WEISS * em) {
        hoehen.insert(std::lround(t.lage.f));
        nah = nah || weg < mass::FERNSTE * em;
      }
      davor = hier;
    }
  }
  return nah && hoehen.size() >= ZEUGEN;
}

// Where words begin and end that no blank parts.
void Seitentext::kantenLesen() {
  for (const Textstueck& s : _alle) {
    const Malobjekt& o = _s.strom->objekte[size_t(s.index)];
    const std::map<std::string, std::u32string>& texte = _tafeln.tafel(s).texte;
    const PdfMatrix hin = Zeilensystem::von(s).hin;
    const double weit = mass::KANTE * s.groesse / std::max(std::hypot(o.zeile.a, o.zeile.b), 1e-6);
    std::u32string worte;
    const auto kante = [&](double x) {
      return Wortkante{s.richtung, hin.punkt(o.zeile.punkt(x, 0)).x, s.lage.f, worte};
    };
    std::optional<double> ende;
    bool leer = false;
    for (const Glyphe& g : o.glyphen) {
      const auto text = texte.find(g.code);
      if (text != texte.end() && !text->second.empty() && istLeerraum(text->second[0])) {
        leer = true;
        continue;
      }
      if (ende && !leer && g.x - *ende > weit) {
        _anfaenge.push_back(kante(g.x));
        _enden.push_back(kante(*ende));
        worte.clear();
      }
      if (text != texte.end()) worte += text->second;
      leer = false;
      ende = g.x + g.breite;
    }
    if (ende) _enden.push_back(kante(*ende));
  }
  std::ranges::sort(_anfaenge);
  std::ranges::sort(_enden);
}

// Whether other rows have words that end or begin where this gap does, as the cells of a column. Lines that begin with
// the same word do so, too.
bool Seitentext::anKanten(const Textstueck& s, double von, double bis) const {
  constexpr double GENAU = 0.04, UMKREIS = 15;  // font sizes
  constexpr size_t ZEUGEN = 3;
  const double em = s.groesse;
  const auto zeugen = [&](const std::vector<Wortkante>& kanten, double x) {
    std::set<long> hoehen;
    std::set<std::u32string_view> worte;
    for (auto k = std::ranges::lower_bound(kanten, Wortkante{s.richtung, x - GENAU * em, -1e9});
         k != kanten.end() && k->richtung == s.richtung && k->x < x + GENAU * em; ++k)
      if (const double weg = std::fabs(k->y - s.lage.f); weg > mass::NAECHSTE * em && weg < UMKREIS * em) {
        hoehen.insert(std::lround(k->y));
        worte.insert(k->davor);
      }
    return hoehen.size() >= ZEUGEN && worte.size() > 1;
  };
  return zeugen(_enden, von) || zeugen(_anfaenge, bis);
}

// "12,50 €"
bool Seitentext::mitEinheit(const Lauf& davor, const Lauf& l, double groesse) {
  if (l.links - davor.rechts >= mass::WORTLUECKE * groesse || !istZahl(davor.text) || istZahl(l.text)) return false;
  const auto betrag = betragLesen(zuUtf8(davor.text + U" " + l.text));
  return betrag && !(betrag->einheit.empty() && betrag->seite.empty());
}

// Where cells of a row begin between which the file has no blank, though it writes those of its texts, and all rows
// have white.
std::set<size_t> Seitentext::ohneLeereGetrennt(const Textstueck& s) {
  constexpr size_t SELTEN = 4;  // one gap for so many letters
  std::set<size_t> aus;
  if (!schreibtLeerzeichen(s)) return aus;
  const auto trennen = [&](const std::vector<Lauf>& laeufe, bool enge) {
    for (size_t i = 1; i < laeufe.size(); ++i) {
      const Lauf &davor = laeufe[i - 1], &l = laeufe[i];
      if (mitEinheit(davor, l, s.groesse) ||
          (enge && (l.links - davor.rechts > ZELLENLUECKE * s.groesse || eineZahl(davor.text, l.text))))
        continue;
      const double mitte = (davor.rechts + l.links) / 2;
      if (_weiss[s.richtung].zwischenSpalten(s.lage.f, s.groesse, enge ? mitte : davor.rechts, enge ? mitte : l.links,
                                             enge ? mass::KANTE * s.groesse : 0))
        aus.insert(l.erste);
    }
  };
  const std::vector<Lauf> weite = laeufeVon(s), enge = laeufeVon(s, ENGE_LUECKE);
  trennen(weite, false);
  // Spaced letters have such gaps, too. Where cells touch, only the wide white of the other rows tells it.
  if (SELTEN * (enge.size() - weite.size()) < _s.strom->objekte[size_t(s.index)].glyphen.size()) trennen(enge, true);
  return aus;
}

// The first glyphs of the cells in a row of a table. Where they begin, all rows tell, not the gaps of one: between its
// columns it is white above and below, too. A spaced heading has no such neighbours, and words of running text stand on
// the gaps around them. Nothing: it is no such row.
std::vector<size_t> Seitentext::imRaster(const Textstueck& s, bool gedehnt) {
  constexpr size_t VIELE = 4;  // gaps: of a table that needs no other witness
  constexpr size_t KURZ = 3;   // letters: of the cells of a roster
  const std::vector<Lauf> laeufe = laeufeVon(s);
  const auto punkt = [](const Lauf& l) { return l.text == U"."; };  // they lead to a number
  if (2 * std::ranges::count_if(laeufe, punkt) > std::ssize(laeufe)) return {};
  if (laeufe.size() < 3 || (laeufe.size() <= VIELE && !schreibtLeerzeichen(s))) return {};
  size_t letter = 0;
  for (const Lauf& l : laeufe) letter += l.text.size();
  const bool kurze = letter <= KURZ * laeufe.size(), mitLeeren = kurze || schreibtLeerzeichen(s);
  if (gedehnt && !kurze) return {};
  const size_t zeugen = !mitLeeren ? 4 : laeufe.size() > VIELE ? 2 : 3;
  std::vector<size_t> aus;
  size_t luecken = 0;
  for (size_t i = 1; i < laeufe.size(); ++i) {
    const Lauf &davor = laeufe[i - 1], &l = laeufe[i];
    const double weit = (l.links - davor.rechts) / s.groesse;
    if (mitEinheit(davor, l, s.groesse)) continue;
    ++luecken;
    if ((weit > mass::LEERE || mitLeeren) && weissDurch(s, davor.rechts, l.links, zeugen)) aus.push_back(l.erste);
  }
  return 5 * aus.size() >= 4 * luecken ? aus : std::vector<size_t>();
}

// Whether this gap goes on in so many rows above and below.
bool Seitentext::weissDurch(const Textstueck& s, double links, double rechts, size_t zeugen) {
  constexpr double SCHMALSTE = 0.05, ANDERE = 0.25, HOECHSTE = 5;  // font sizes
  reihenLesen();
  const double em = s.groesse;
  const auto tiefer = [](const Reihe& r) { return std::pair(r.richtung, -r.y); };
  const auto hier = std::ranges::lower_bound(_reihen, std::pair(s.richtung, -s.lage.f - mass::REIHE * em), {}, tiefer);
  size_t gefunden = 0;
  for (const int schritt : {-1, 1}) {
    double y = s.lage.f;
    for (auto r = hier; gefunden < zeugen && (schritt > 0 ? r != _reihen.end() : r != _reihen.begin());) {
      if (schritt < 0) --r;
      const Reihe& andere = *r;
      if (schritt > 0) ++r;
      if (andere.richtung != s.richtung || std::fabs(andere.y - y) > HOECHSTE * em) break;
      if (std::fabs(andere.y - s.lage.f) < mass::NAECHSTE * em) continue;
      if (std::fabs(andere.groesse - em) > ANDERE * em) break;  // a heading
      y = andere.y;
      double l = links, r0 = rechts;
      bool davor = false, danach = false;
      for (const auto& [von, bis] : andere.laeufe) {
        const bool vorn = von + bis < links + rechts;
        (vorn ? davor : danach) = true;
        if (vorn)
          l = std::max(l, bis);
        else
          r0 = std::min(r0, von);
      }
      if (r0 - l < SCHMALSTE * em) break;
      if (!davor || !danach) continue;  // a short row tells nothing
      links = l;
      rechts = r0;
      ++gefunden;
    }
  }
  return gefunden >= zeugen;
}

// What no blank parts, from gap to gap.
std::vector<Seitentext::Lauf> Seitentext::laeufeVon(const Textstueck& s, double engste) {
  const Malobjekt& o = _s.strom->objekte[size_t(s.index)];
  const std::map<std::string, std::u32string>& texte = _tafeln.tafel(s).texte;
  const PdfMatrix hin = Zeilensystem::von(s).hin;
  std::vector<Lauf> aus;
  bool leer = false;
  double sprung = 0;
  for (size_t i = 0; i < o.glyphen.size(); ++i) {
    const Glyphe& g = o.glyphen[i];
    sprung -= g.luecke * o.grad / 1000 * std::hypot(o.zeile.a, o.zeile.b) / s.groesse;
    const auto text = texte.find(g.code);
    if (text != texte.end() && !text->second.empty() && istLeerraum(text->second[0])) {
      leer = true;
      continue;
    }
    const double links = hin.punkt(o.zeile.punkt(g.x, 0)).x, rechts = hin.punkt(o.zeile.punkt(g.x + g.breite, 0)).x;
    const bool luecke = !aus.empty() && std::min(sprung, (links - aus.back().rechts) / s.groesse) > engste;
    if (aus.empty() || (luecke && !leer))
      aus.push_back({i, links, rechts});
    else
      aus.back().rechts = rechts;
    if (leer && !aus.back().text.empty()) aus.back().text += U' ';
    if (text != texte.end()) aus.back().text += text->second;
    leer = false;
    sprung = 0;
  }
  return aus;
}

void Seitentext::reihenLesen() {
  if (!_reihen.empty()) return;
  std::vector<const Textstueck*> alle;
  for (const Textstueck& s : _alle)
    if (!s.leer()) alle.push_back(&s);
  std::ranges::sort(alle, {}, [](const Textstueck* s) { return std::pair(s->richtung, -s->lage.f); });
  for (const Textstueck* s : alle) {
    if (_reihen.empty() || _reihen.back().richtung != s->richtung ||
        _reihen.back().y - s->lage.f > mass::REIHE * s->groesse)
      _reihen.push_back({s->richtung, s->lage.f, s->groesse});
    const PdfRechteck rahmen = Zeilensystem::von(*s).hin.rahmen(rahmenVon(s->objekt));  // of its cell
    for (const Lauf& l : laeufeVon(*s)) {
      _reihen.back().laeufe.emplace_back(l.links, l.rechts);
      _weiss[s->richtung].dazu(s->lage.f, s->groesse, std::max(l.links, rahmen.links),
                               std::min(l.rechts, rahmen.rechts));
    }
  }
}

// Whether there is a blank between all words of the page, or of what is written like this: then no gap without one is
// that between two words. Printing once more leaves the blanks of one font and takes those of another.
bool Seitentext::schreibtLeerzeichen(const Textstueck& s) {
  constexpr int SELTEN = 10, GENUG = 6;  // one in so many; blanks that tell it for a font
  const auto art = [&](const Textstueck& t) {
    return std::pair(_s.strom->objekte[size_t(t.index)].schrift.get(), std::lround(10 * t.groesse));
  };
  if (_schreibtLeerzeichen.empty()) {
    kantenLesen();
    reihenLesen();
    std::map<std::pair<const InhaltSchrift*, long>, std::pair<int, int>> zahlen;  // blanks and gaps
    for (const Textstueck& t : _alle) {
      const Malobjekt& o = _s.strom->objekte[size_t(t.index)];
      const std::map<std::string, std::u32string>& texte = _tafeln.tafel(t).texte;
      const PdfMatrix hin = Zeilensystem::von(t).hin;
      auto& [leere, luecken] = zahlen[art(t)];
      double ende = 0;
      bool leer = false;  // justified lines have blanks and gaps
      const auto zwischenWorten = [&](double links, double rechts) {
        const double von = hin.punkt(o.zeile.punkt(links, 0)).x, bis = hin.punkt(o.zeile.punkt(rechts, 0)).x;
        return _weiss[t.richtung].durchgehend(t.lage.f, t.groesse, von, bis) == false && !anKanten(t, von, bis);
      };
      for (const Glyphe& g : o.glyphen) {
        const auto text = texte.find(g.code);
        const double sprung = -g.luecke * o.grad / 1000 * std::hypot(o.zeile.a, o.zeile.b) / t.groesse;
        if (text != texte.end() && !text->second.empty() && istLeerraum(text->second[0]))
          ++leere, leer = true;
        else
          luecken += !std::exchange(leer, false) && sprung > mass::KANTE && zwischenWorten(ende, g.x);
        ende = g.x + g.breite;
      }
    }
    const bool vonRechts = std::ranges::any_of(_alle, [&](const Textstueck& t) {
      return std::ranges::any_of(_texte.zeichenVon(t.objekt), buchstabeVonRechts);
    });
    int alleLeeren = 0, alleLuecken = 0;
    for (const auto& [_, z] : zahlen) alleLeeren += z.first, alleLuecken += z.second;
    const bool seite = alleLeeren > 0 && SELTEN * alleLuecken <= alleLeeren;
    for (const auto& [wie, z] : zahlen)
      _schreibtLeerzeichen[wie] = !vonRechts && (seite || (z.first >= GENUG && SELTEN * z.second <= z.first));
  }
  const auto ort = _schreibtLeerzeichen.find(art(s));
  return ort != _schreibtLeerzeichen.end() && ort->second;
}

// The operators that paint each cell of a row by itself; empty when the text is none. Justified lines of few words have
// wide gaps, too: those are blanks, or all alike.
std::string Seitentext::zellen(const Textstueck& s) {
  constexpr double GEDEHNT = 0.03;  // font sizes: on both sides of a blank as much
  const Malobjekt& o = _s.strom->objekte[size_t(s.index)];
  if (!o.schrift || o.schrift->senkrecht || (o.befehl.name != "Tj" && o.befehl.name != "TJ")) return "";
  const std::map<std::string, std::u32string>& texte = _tafeln.tafel(s).texte;
  const double lang = std::hypot(o.zeile.a, o.zeile.b);
  const auto istZiffer = [](char32_t c) { return c >= '0' && c <= '9'; };
  const PdfMatrix hin = Zeilensystem::von(s).hin;
  const auto linie = [&](double von, double bis) {
    return aufbau(s.richtung).linieZwischen(hin.punkt(o.zeile.punkt(von, 0)).x, hin.punkt(o.zeile.punkt(bis, 0)).x, s);
  };
  std::vector<size_t> grenzen;  // the first glyph of each further cell
  std::vector<size_t> sichere;  // … behind a drawn line, or below and above others
  const std::set<size_t> getrennte = ohneLeereGetrennt(s);
  std::vector<std::pair<double, char32_t>> luecken;  // between words, in font sizes, and what stands before them
  std::optional<double> ende;                        // of the last letter
  double sprung = 0;                                 // what no blank fills since then
  double vorLeere = 0;                               // … of that, before a single blank
  char32_t davor = 0;
  int worte = 0, zahlen = 0, leere = 0;
  for (size_t i = 0; i < o.glyphen.size(); ++i) {
    const Glyphe& g = o.glyphen[i];
    sprung -= g.luecke * o.grad / 1000 * lang / s.groesse;
    const auto text = texte.find(g.code);
    const char32_t c = text == texte.end() || text->second.empty() ? 0 : text->second[0];
    if (c != 0 && istLeerraum(c)) {
      if (leere++ == 0) vorLeere = sprung;
      continue;
    }
    // Justified lines have a blank in the middle of each gap; behind a cell it stands at its last word.
    const bool gedehnteLeere = leere == 1 && vorLeere > GEDEHNT && std::fabs(sprung - 2 * vorLeere) < GEDEHNT;
    const double luecke = ende ? (g.x - *ende) * lang / s.groesse : 0;
    if (luecke > mass::KANTE) luecken.emplace_back(luecke, davor);
    if (!ende || luecke > mass::KANTE) ++(istZiffer(c) ? zahlen : worte);
    // Numbers stand closer. Letters do not reach to the ends of their room.
    const double engste = istZiffer(davor) && istZiffer(c) ? mass::SPALTENLUECKE : mass::WORTLUECKE - mass::SPIEL;
    const bool ohneLeere = std::exchange(leere, 0) == 0;
    const bool eng = ohneLeere && luecke > mass::LEERE &&
                     (schreibtLeerzeichen(s) || (luecke <= engste && sprung > mass::LEERE &&
                                                 spalteBeginnt(s, hin.punkt(o.zeile.punkt(g.x, 0)).x)));
    // However close cells stand, a line parts them. Text that runs over one has only its blanks there.
    const auto spalte = [&] {
      return ohneLeere && luecke <= mass::LEERE && schreibtLeerzeichen(s) &&
             anKanten(s, hin.punkt(o.zeile.punkt(*ende, 0)).x, hin.punkt(o.zeile.punkt(g.x, 0)).x);
    };
    const double weg = std::min(luecke, sprung);
    if ((weg > mass::SPIEL && linie(*ende, g.x)) || (weg > mass::KANTE && spalte()) || getrennte.contains(i))
      sichere.push_back(i);
    if ((!sichere.empty() && sichere.back() == i) ||
        (!gedehnteLeere && (luecke > engste || eng) && sprung > (eng ? mass::LEERE : mass::ZEICHENLUECKE) &&
         !gefuellt(s, o.zeile.punkt(*ende, 0), o.zeile.punkt(g.x, 0))))
      grenzen.push_back(i);
    davor = c;
    ende = g.x + g.breite;
    sprung = 0;
  }
  const bool gedehnt = worte > zahlen && luecken.size() > 1 && std::ranges::all_of(luecken, [&](const auto& l) {
                         return istGestreckt(l.first, l.second, std::ranges::min(luecken).first);
                       });
  // Font sizes: spaced letters stand closer, digits of a table that has "0" and "3" do not.
  constexpr double GESPERRT = 2;
  const bool weitWeg = worte == 0 && std::ranges::all_of(luecken, [](const auto& l) { return l.first > GESPERRT; });
  if (const std::vector<size_t> raster = imRaster(s, gedehnt); !raster.empty()) {
    const auto dazu = [&](std::vector<size_t>& alle) {
      std::vector<size_t> beide;
      std::ranges::set_union(alle, raster, std::back_inserter(beide));
      alle = std::move(beide);
    };
    dazu(sichere);
    dazu(grenzen);
  } else if (2 * grenzen.size() > o.glyphen.size() && !weitWeg) {
    return "";  // spaced letters
  }
  if (gedehnt && !ueberSpalten(s, o, grenzen)) grenzen = sichere;
  if (grenzen.empty()) return "";
  if (grenzen.size() == 1 && sichere.empty()) {  // one gap alone does not tell it
    const Seitenaufbau::Zeile* zeile = aufbau(s.richtung).zeileVon(s.index);
    if (zeile && zeile->gestreckt) return "";
  }
  std::string aus;
  size_t von = 0;
  for (size_t i = 0; i <= grenzen.size(); ++i) {
    const size_t bis = i < grenzen.size() ? grenzen[i] : o.glyphen.size();
    const std::string zelle = mitGlyphen(o, {o.glyphen.begin() + long(von), o.glyphen.begin() + long(bis)},
                                         i < grenzen.size() ? 0 : o.schlussluecke);
    const bool sicher = std::ranges::binary_search(sichere, von);
    aus += sicher ? std::string(ZELLMARKE) + " BMC " + zelle + " EMC " : zelle + " ";
    von = bis;
  }
  return aus;
}

// What changes, and what moves for it, would be read otherwise afterwards: cells as a paragraph, a paragraph as lines.
// So it is noted before the first change. Later ones find marks within marks: they are written anew, one for each thing
// that there is to tell.
void Seitentext::lesungMerken() {
  constexpr size_t WENIGE = 4;     // marks around an object that may stay as they are
  constexpr int LETZTE_WEGE = 20;  // changes that can still be taken back
  if (!_s.unpassend.empty()) return;
  const std::vector<Malobjekt>& objekte = _s.strom->objekte;
  std::map<int, Lesemarke> lesung;  // by object
  std::map<int, std::vector<Platzmarke>> wege;
  std::set<int> nummern;  // of changes
  int letzte = 0;         // number of a text
  bool viele = false;
  for (size_t i = 0; i < objekte.size(); ++i) {
    if (const auto m = lesemarke(*_s.strom, objekte[i])) {
      lesung[int(i)] = *m;
      letzte = std::max(letzte, m->absatz);
    }
    for (const Platzmarke& m : wege[int(i)] = platzmarken(*_s.strom, objekte[i])) nummern.insert(m.nummer);
    viele = viele || std::ranges::count_if(objekte[i].offen, [&](const Malobjekt::Marke& m) {
                       return istAufbaumarke(_s.strom->text(m.ort));
                     }) > std::ptrdiff_t(WENIGE);
  }
  std::set<int> offene, richtungen;
  for (const Textstueck& s : sichtbare()) {
    if (lesung.contains(s.index)) continue;
    offene.insert(s.index);
    if (!s.leer()) richtungen.insert(s.richtung);
  }
  for (const int richtung : richtungen) {
    const Seitenaufbau& seite = aufbau(richtung);
    std::map<int, int> neue;  // numbers of texts
    for (const Seitenaufbau::Zeile& z : seite.zeilen()) {
      Lesemarke m{.reihe = z.reihe};
      if (z.traeger < 0 && z.absatz >= 0) {
        const Seitenaufbau::Absatz& a = seite.absaetze()[size_t(z.absatz)];
        m.absatz = neue.try_emplace(z.absatz, letzte + int(neue.size()) + 1).first->second;
        m.ausrichtung = int(a.ausrichtung);
        m.breite = a.rechts - a.links;
      }
      for (const Textstueck& s : z.stuecke)
        if (offene.contains(s.index)) lesung[s.index] = m;
    }
    letzte += int(neue.size());
  }
  _neuerText = letzte + 1;
  if (richtungen.empty() && !viele) return;

  std::vector<Textbereich> bereiche;
  std::shared_ptr<const Inhaltsstrom> strom = _s.strom;
  if (std::vector<InhaltErsatz> alte = ohneAufbaumarken(strom->inhalt); !alte.empty())
    strom = _lauf.markieren(_s.index, std::move(alte));
  for (size_t i = 0; i < strom->objekte.size(); ++i) {
    const Malobjekt& o = strom->objekte[i];
    Marken marken;
    if (const auto m = lesung.find(int(i)); m != lesung.end()) marken.push_back(m->second.anfang());
    for (const Platzmarke& m : wege[int(i)])
      if (m.nummer == 0 ||
          (std::fabs(m.weg) > 0.01 && std::distance(nummern.find(m.nummer), nummern.end()) <= LETZTE_WEGE))
        marken.push_back(m.anfang());
    if (marken.empty()) continue;
    if (o.art == Malart::text)
      textbereichDazu(bereiche, *strom, o, marken);
    else
      bereiche.push_back({{o.bau.empty() ? o.befehl.von : o.bau[0].von, o.befehl.bis}, marken});
  }
  std::vector<InhaltErsatz> ersatz;
  for (const Textbereich& b : bereiche) {
    std::string anfang, ende;
    for (const std::string& m : b.marken) (anfang += m) += ' ', ende += "EMC ";
    ersatz.push_back({{b.ort.von, b.ort.von}, std::move(anfang)});
    ersatz.push_back({{b.ort.bis, b.ort.bis}, std::move(ende)});
  }
  _ungemerkt = std::exchange(_s.strom, _lauf.markieren(_s.index, std::move(ersatz)));
}

// The same change of the only cell that it concerns, if the line has several.
std::optional<TextAenderung> Seitentext::nurZelle(const TextAenderung& a, const Textstuecke& zeile) {
  if (istVerzeichniszeile(a.alt)) return {};  // the dots behind it have to give way
  const Seitenaufbau& seite = aufbau(zeile[0].richtung);
  const std::u32string alt = zuUtf32(a.alt);
  Textunterschied u(alt, zuUtf32(a.neu), a.eingaben);
  if (u.von == u.bis && u.von > 0 && u.neu.ends_with(U' ') && alt[u.von - 1] == U' ') {  // goes on with the cell before
    u.neu = U' ' + u.neu.substr(0, u.neu.size() - 1);
    u.bis = --u.von;
  }
  size_t von = 0;
  for (size_t i = 0; i < zeile.size();) {
    const Seitenaufbau::Zeile* hier = seite.zeileVon(zeile[i].index);
    Textstuecke zelle;
    for (; i < zeile.size() && seite.zeileVon(zeile[i].index) == hier; ++i) zelle.push_back(zeile[i]);
    if (!hier || zelle.size() == zeile.size()) return {};
    const std::u32string text = zuUtf32(getrimmt(mitTrennstrichen(_texte.zeile(zelle))));
    if (text == zuUtf32(getrimmt(a.alt))) return {};  // beside it there are only blanks
    von = alt.find(text, von);
    if (von == alt.npos) return {};
    const size_t bis = von + text.size();
    if (u.von >= von && u.bis <= bis) {
      TextAenderung aus = a;
      aus.rechteck = rahmen(zelle).verschoben(-_s.ursprung.x, -_s.ursprung.y);
      aus.alt = zuUtf8(text);
      aus.neu = zuUtf8(std::u32string(text).replace(u.von - von, u.bis - u.von, u.neu));
      aus.eingaben = imAusschnitt(a.eingaben, von);
      return aus;
    }
    von = bis;
  }
  return {};
}

Seitentext::Ergebnis Seitentext::aendern(const TextAenderung& a, Textumzug* umzug) {
  _gefolgt.clear();
  std::vector<TextZeile> alte = a.zeilen.value_or(std::vector<TextZeile>{});
  if (alte.empty()) alte.push_back({a.rechteck, a.alt});
  Auftrag auftrag{.a = a, .alt = zuUtf32(a.alt)};
  for (const TextZeile& z : alte) {
    auto gefunden = finden(z.rechteck, z.text);
    if (!gefunden) return Ergebnis::nichtGefunden;
    _texte.begleiterDazu(*gefunden, _texte.begleiter(_alle));
    auftrag.zeilen.push_back({std::move(*gefunden)});
  }
  if (!a.zeilen && !a.mitFormat() && !a.groesse)
    if (const auto zelle = nurZelle(a, auftrag.zeilen[0].stuecke)) return aendern(*zelle, umzug);
  if (!zeichenVerteilen(auftrag.zeilen)) return Ergebnis::nichtGefunden;

  std::u32string& alt = auftrag.alt;
  if (!Zeilenkarte(alte, alt).passt()) {
    std::vector<std::string> texte;
    for (const TextZeile& z : alte) texte.push_back(z.text);
    alt = zuUtf32(verbunden(texte, " "));
  }
  const Zeilenkarte karte(alte, alt);
  const Zeilensystem system(auftrag.zeilen[0].stuecke[0].matrix);
  auto glyphen = Absatzglyphen::lesen(auftrag.zeilen, system, karte, alt.size(), _s, _texte, _tafeln);
  for (const Absatzglyphe& g : glyphen ? glyphen->glyphen : std::vector<Absatzglyphe>())
    if (g.balken >= 0) auftrag.mitBalken.insert(size_t(g.zeile));
  auftrag.wege.emplace(auftrag.zeilen, system, alt, glyphen ? std::move(*glyphen) : Absatzglyphen());
  Ergebnis aus = Ergebnis::fertig;
  if (getrimmt(a.neu).empty()) {
    const int richtung = auftrag.zeilen[0].stuecke[0].richtung;
    const Seitenaufbau::Absatz eigene = zeilenVon(auftrag);
    const auto rueckenNach = [&](const Seitenaufbau::Absatz& absatz) {
      return !aufbau(richtung).listeSchliessen(absatz, {}).gruppen.empty();
    };
    // What was deleted before can stand anywhere: the entry alone tells it, too.
    if (_geaendert &&
        (!verlegungen(richtung).empty() || rueckenNach(eigene) || rueckenNach(mitGeloeschten(eigene, richtung))))
      return Ergebnis::nichtGefunden;  // what moves has to be read first
    if (const Seitenaufbau::Zeile* eintrag = aufbau(richtung).zeileVon(auftrag.zeilen[0].stuecke[0].index))
      if (const auto liste = zaehlung(*eintrag); liste && liste->mitten)
        if (nummernAendern(weiterzaehlen(auftrag, *eintrag, *liste, liste->zeichen))) {
          if (umzug) umzug->nummern = auftrag.nummern;
          return Ergebnis::nichtGefunden;
        }
    loeschen(auftrag, umzug);
    grafikenFolgen(auftrag);
  } else {
    aus = setzen(auftrag, karte, umzug);
  }
  if (umzug && !auftrag.nummern.alte.empty()) umzug->nummern = auftrag.nummern;
  if (umzug && (aus == Ergebnis::fertig || aus == Ergebnis::keinPlatz)) {
    const std::u32string neu = zuUtf32(a.neuText());
    umzug->woerter = auftrag.wege->fertig(_s.ursprung, unterschiede(auftrag.alt, neu, a.eingaben));
    umzug->adressen = geaenderteAdressen(auftrag.alt, neu);
  }
  return aus;
}

// The page still has the lines that were deleted since it was read.
Seitenaufbau::Absatz Seitentext::mitGeloeschten(Seitenaufbau::Absatz absatz, int richtung) {
  const std::vector<Seitenaufbau::Zeile>& zeilen = aufbau(richtung).zeilen();
  for (size_t i = 0; i < zeilen.size() && !absatz.zeilen.empty(); ++i)
    if (std::ranges::all_of(zeilen[i].stuecke, [&](const Textstueck& s) { return _geloescht.contains(s.index); }))
      absatz.zeilen.push_back(int(i));
  return absatz;
}

void Seitentext::grafikenFolgen(const Auftrag& auftrag) {
  const Zeilensystem system(auftrag.zeilen[0].stuecke[0].matrix);
  _begleitende = Wortgrafik(_s, auftrag.zeilen, system, _texte).folgen(_lauf, *auftrag.wege);
  antwortenFolgen(auftrag, system);
}

void Seitentext::loeschen(const Auftrag& auftrag, Textumzug* umzug) {
  const std::vector<Absatzzeile>& zeilen = auftrag.zeilen;
  std::set<int> weg;
  for (const Absatzzeile& z : zeilen)
    for (const Textstuecke* stuecke : {&z.stuecke, &z.zeichen})
      for (const Textstueck& s : *stuecke) weg.insert(s.index);
  // The sign before an entry of a list goes with it.
  const Seitenaufbau& seite = aufbau(zeilen[0].stuecke[0].richtung);
  for (const Absatzzeile& z : zeilen) {
    const Seitenaufbau::Zeile* hier = seite.zeileVon(z.stuecke[0].index);
    if (!hier) continue;
    if (const Seitenaufbau::Zeile* zeichen = seite.listenzeichen(*hier))
      for (const Textstueck& s : zeichen->stuecke) weg.insert(s.index);
    if (const int punkt = seite.listenpunkt(*hier); punkt >= 0) weg.insert(punkt);
  }
  _lauf.umbau(_s.index).weg.insert(weg.begin(), weg.end());
  _geloescht.insert(weg.begin(), weg.end());
  const bool zurueck = zurueckholen(auftrag, {}, HUGE_VAL, umzug);
  if (const Textstueck& s = zeilen[0].stuecke[0]; !zurueck)  // the next entry comes up
    umziehen(
        seite.listeSchliessen(zeilenVon(auftrag), gedreht(auftrag.a.felder, Zeilensystem::von(s))), s.richtung,
        [](int, bool) { return std::vector<Platzmarke>(); }, umzug);
  beruehrt(weg);
}

std::u32string listenzeichenVon(const std::string& text) {
  const std::u32string zeichen = zuUtf32(getrimmt(text));
  return zeichen.substr(0, zeichen.find(U' '));
}

std::u32string naechstesZeichen(std::u32string s) {  // "3." -> "4.", "b)" -> "c)"
  const auto istZiffer = [](char32_t c) { return c >= '0' && c <= '9'; };
  const size_t von = s.size() > 1 && s[0] == '(' ? 1 : 0, bis = s.size() - 1;
  if (s.size() == 1) return s;
  if (!istZiffer(s[von])) {
    if ((s[von] | 32) >= 'a' && (s[von] | 32) < 'z') ++s[von];  // nothing follows "z)"
    return s;
  }
  return s.substr(0, von) + zuUtf32(std::to_string(std::stoi(zuUtf8(s.substr(von, bis - von))) + 1)) + s.substr(bis);
}

bool istErstesZeichen(const std::u32string& zeichen) {
  static const std::set<std::u32string> ERSTE{U"1.", U"1)", U"(1)", U"a)", U"(a)"};
  return ERSTE.contains(zeichen);
}

// The words with which the page speaks of one of these entries, as in "see No. 4": they keep their numbers.
std::string verweisAuf(const std::vector<Seitenaufbau::Zeile>& zeilen, const std::set<std::string>& zeichen) {
  std::string text;
  int absatz = -1;
  for (const Seitenaufbau::Zeile& z : zeilen)
    text += (std::exchange(absatz, z.absatz) != z.absatz || z.absatz < 0 ? "\n\n" : "\n") + z.text;
  return listentextLesen(text).nennt(zeichen);
}

// The line with the sign of the list, when this one goes on with its entry: below a full line they can open as two.
const Seitenaufbau::Zeile& Seitentext::eintragUm(const Seitenaufbau::Zeile& zeile) {
  constexpr double ENG = 1.6;  // font sizes
  const Seitenaufbau& seite = aufbau(zeile.stuecke[0].richtung);
  const std::vector<Seitenaufbau::Zeile>& zeilen = seite.zeilen();
  const auto mitZeichen = [&](const Seitenaufbau::Zeile& z) {
    return seite.listenpunkt(z) >= 0 || seite.listenzeichen(z) || istListenzeichen(listenzeichenVon(z.text));
  };
  const Seitenaufbau::Zeile* hier = &zeile;
  while (!mitZeichen(*hier)) {
    const Seitenaufbau::Zeile* oben = nullptr;
    for (const Seitenaufbau::Zeile& z : zeilen)
      if (z.grundlinie > hier->grundlinie + mass::NAECHSTE * hier->groesse && z.traeger < 0 &&
          std::fabs(z.box.links - hier->box.links) < mass::BUENDIG)
        oben = &z;
    if (!oben || oben->grundlinie - hier->grundlinie > ENG * hier->groesse || oben->groesse != hier->groesse)
      return zeile;
    const double wort = hier->box.breite() * double(listenzeichenVon(hier->text).size() + 1) /
                        double(std::max<size_t>(1, utf16Laenge(hier->text)));
    if (oben->absatz != hier->absatz && oben->box.rechts + wort < oben->rechts) return zeile;
    hier = oben;
  }
  return *hier;
}

// "5. Liability" above its clause: what is typed below it is text. Entries that are bold have others like them above.
bool istUeberschrift(const Seitenaufbau& seite, const Seitenaufbau::Zeile& zeile) {
  const auto fett = [](const Seitenaufbau::Zeile& z) {
    return schriftStil(FPDFTextObj_GetFont(z.stuecke[0].objekt)).fett;
  };
  const auto hebtSichAb = [&](const Seitenaufbau::Zeile* andere) {
    return !andere || zeile.groesse > (1 + mass::GLEICH) * andere->groesse || (fett(zeile) && !fett(*andere));
  };
  const Seitenaufbau::Zeile *oben = nullptr, *unten = nullptr;
  for (const Seitenaufbau::Zeile& z : seite.zeilen()) {
    if (z.traeger >= 0 || z.eintrag >= 0 || z.box.links > zeile.box.rechts || z.box.rechts < zeile.box.links) continue;
    if (z.grundlinie > zeile.grundlinie + mass::NAECHSTE * zeile.groesse) oben = &z;
    if (!unten && z.grundlinie < zeile.grundlinie - mass::NAECHSTE * zeile.groesse) unten = &z;
  }
  return unten && hebtSichAb(unten) && hebtSichAb(oben);
}

// How the entries of a list count around this one, if they do; nothing when it is none.
std::optional<Seitentext::Zaehlung> Seitentext::zaehlung(const Seitenaufbau::Zeile& eintrag) {
  const Seitenaufbau& seite = aufbau(eintrag.stuecke[0].richtung);
  Zaehlung aus{.davor = seite.listenzeichen(eintrag)};
  aus.zeichen = listenzeichenVon(aus.davor ? aus.davor->text : eintrag.text);
  // "A. Meier" above "B. Schulz"
  if (!istListenzeichen(aus.zeichen) ||
      (aus.zeichen.size() == 2 && aus.zeichen[0] >= 'A' && aus.zeichen[0] <= 'Z' && aus.zeichen[1] == '.'))
    return {};
  // In a table "3." can be the number of a row, and "14. Juli" or "2. Stock" follow others that count the same thing.
  const auto zweites = [](const std::string& text) {
    static const std::set<std::string, std::less<>> ARTIKEL{"Der", "Die", "Das", "Ein", "Eine", "The", "A", "An"};
    const std::vector<std::string> alle = woerter(text);
    return alle.size() > 1 && !ARTIKEL.contains(alle[1]) ? alle[1] : "";
  };
  const auto nebenan = [&](const Seitenaufbau::Zeile& z) {
    return &z != &eintrag && &z != aus.davor && z.traeger < 0 && z.seitenspalte == eintrag.seitenspalte &&
           std::fabs(z.grundlinie - eintrag.grundlinie) < mass::REIHE * eintrag.groesse;
  };
  if (std::ranges::any_of(seite.zeilen(), nebenan) || istUeberschrift(seite, eintrag)) return {};

  const double links = (aus.davor ? aus.davor : &eintrag)->box.links;
  const bool zaehlt = !aus.davor && aus.zeichen.size() > 1;  // bullets do not
  const std::string gezaehltes = zaehlt ? zweites(eintrag.text) : "";
  const auto zaehltGleiches = [&](const std::string& text) {  // also "1. Vorsitzende" and "2. Vorsitzender"
    constexpr size_t STAMM = 6, ENDUNG = 3;
    const std::string anderes = zweites(text);
    const auto gleich = size_t(std::ranges::mismatch(gezaehltes, anderes).in1 - gezaehltes.begin());
    const bool gebeugt = gleich >= STAMM && gleich + ENDUNG >= std::max(gezaehltes.size(), anderes.size());
    return !gezaehltes.empty() && (anderes == gezaehltes || gebeugt);
  };
  bool gleiches = false;  // the entry below counts the same thing
  for (const Seitenaufbau::Zeile& z : seite.zeilen()) {
    const std::u32string zeichen = listenzeichenVon(z.text);
    if (std::fabs(z.box.links - links) > eintrag.groesse || !istListenzeichen(zeichen)) continue;
    if (z.grundlinie > eintrag.grundlinie + mass::NAECHSTE * eintrag.groesse)
      aus.oben = zaehltGleiches(z.text) ? U"" : zeichen;
    if (!aus.unten.empty() || z.grundlinie > eintrag.grundlinie - mass::NAECHSTE * eintrag.groesse) continue;
    aus.unten = zeichen;
    gleiches = zaehltGleiches(z.text);
  }
  const std::string wort = gezaehltes.substr(0, gezaehltes.find_last_not_of(".,:") + 1);  // "1. Mai: Ausflug"
  const auto istMonat = [&](std::string_view namen) {
    return ("|" + std::string(namen) + "|").find("|" + wort + "|") != std::string::npos;
  };
  constexpr int MEISTE = 20;  // new ones: those below have made room for their numbers by now
  std::u32string spaeteres = aus.zeichen;
  for (int i = 0; i < MEISTE && spaeteres != aus.unten; ++i) spaeteres = naechstesZeichen(spaeteres);
  aus.sicher = aus.davor || (!aus.oben.empty() && naechstesZeichen(aus.oben) == aus.zeichen) ||
               (istErstesZeichen(aus.zeichen) && aus.unten != aus.zeichen && aus.unten == spaeteres && !gleiches);
  aus.mitten = aus.sicher && aus.unten == naechstesZeichen(aus.zeichen) && aus.unten != aus.zeichen &&
               (gezaehltes.empty() || std::ranges::none_of(MONATSNAMEN, istMonat));
  return aus;
}

// Who adds or deletes entries in the middle of a numbered list means the others to count on: the next one becomes
// `neu`. Answers the changes of their numbers, the last one first; none where the list can go on elsewhere, has
// something else in it, or where the text speaks of one of these numbers.
std::vector<TextAenderung> Seitentext::weiterzaehlen(Auftrag& auftrag, const Seitenaufbau::Zeile& eintrag,
                                                     const Zaehlung& zaehlung, std::u32string neu) {
  constexpr double ZEILEN = 3;  // font sizes: the next entry would have had room
  if (auftrag.a.nummernBleiben) return {};
  const Seitenaufbau& seite = aufbau(eintrag.stuecke[0].richtung);
  const std::vector<Seitenaufbau::Zeile>& zeilen = seite.zeilen();
  const Seitenaufbau::Zeile *unterste = seite.zeileVon(auftrag.zeilen.back().stuecke[0].index), *letzte = &eintrag;
  const double em = eintrag.groesse, links = (zaehlung.davor ? zaehlung.davor : &eintrag)->box.links;
  const double darin = eintrag.box.links + (zaehlung.davor ? -1 : 1) * mass::BUENDIG;  // entries below an entry
  const double fuss = seite.fuss();
  std::u32string zeichen = zaehlung.unten;
  std::set<std::string> alte{zuUtf8(zaehlung.zeichen)};
  std::vector<TextAenderung> aus;
  bool zuEnde = false;
  for (const Seitenaufbau::Zeile& z : zeilen) {
    if (!unterste || z.grundlinie > unterste->grundlinie - mass::NAECHSTE * em || z.traeger >= 0 ||
        z.seitenspalte != eintrag.seitenspalte || (z.absatz >= 0 && z.absatz == letzte->absatz))
      continue;
    const std::string alt = getrimmt(_texte.zeile(z.stuecke));
    const bool allein = alt == zuUtf8(zeichen);
    if (std::fabs(z.box.links - links) < em && listenzeichenVon(alt) == zeichen && allein == (z.eintrag >= 0)) {
      letzte = allein ? &zeilen[size_t(z.eintrag)] : &z;
      const PdfRechteck ort = rahmen(z.stuecke).verschoben(-_s.ursprung.x, -_s.ursprung.y);
      const bool frei = allein ? letzte->box.links - z.box.rechts > em
                               : z.absatz >= 0 && seite.absaetze()[size_t(z.absatz)].zeilen.size() == 1;
      if (!finden(ort, alt) || (neu.size() != zeichen.size() && !frei)) return {};
      aus.insert(aus.begin(),
                 TextAenderung{.rechteck = ort, .alt = alt, .neu = zuUtf8(neu) + alt.substr(zuUtf8(zeichen).size())});
      alte.insert(zuUtf8(zeichen));
      zeichen = naechstesZeichen(zeichen);
      neu = naechstesZeichen(neu);
      continue;
    }
    if ((z.box.links > darin && !aus.empty()) ||
        (z.eintrag >= 0 && zeilen[size_t(z.eintrag)].box.links > eintrag.box.links + mass::BUENDIG))
      continue;
    zuEnde = z.grundlinie > fuss;
    break;
  }
  zuEnde = zuEnde || (eintrag.seitenspalte < 0 && letzte->grundlinie - fuss > ZEILEN * em);
  if (!zuEnde || aus.empty()) return {};
  auftrag.nummern = {.alte = alte, .danach = zuUtf8(zeichen), .verweis = verweisAuf(zeilen, alte)};
  return auftrag.nummern.verweis.empty() ? aus : std::vector<TextAenderung>();
}

// Answers whether the page has to be read anew: numbers have changed, or will when it tells what has changed before.
bool Seitentext::nummernAendern(const std::vector<TextAenderung>& nummern) {
  if (_geaendert) return !nummern.empty();
  for (const TextAenderung& n : nummern)
    if (const Ergebnis e = aendern(n, nullptr); e != Ergebnis::fertig && e != Ergebnis::keinPlatz) break;
  return _geaendert;
}

// Whoever types a line below an entry of a list adds one. Answers the objects that are the sign of each; a number is
// written into the new text, unless the next one stands below already.
std::vector<int> Seitentext::neueEintraege(Auftrag& auftrag, const Seitenaufbau::Zeile& eintrag) {
  if (auftrag.alt.find(U'\n') != auftrag.alt.npos || auftrag.a.neu.find('\n') == std::string::npos) return {};
  const Seitenaufbau& seite = aufbau(auftrag.zeilen[0].stuecke[0].richtung);
  if (const int punkt = seite.listenpunkt(eintrag); punkt >= 0) return {punkt};
  const Seitenaufbau::Zeile* davor = seite.listenzeichen(eintrag);
  const auto anfang = listenzeichenVon;
  const std::u32string zeichen = anfang(davor ? davor->text : eintrag.text);
  if (!istListenzeichen(zeichen)) return {};
  std::vector<int> objekte;
  for (const Textstueck& s : davor ? davor->stuecke : Textstuecke()) objekte.push_back(s.index);
  constexpr std::u16string_view HAKEN = u"☑☒✓✔✕✖✗✘";  // nobody has ticked the new entry
  if (zeichen.size() == 1 && HAKEN.find(ausSymbolschrift(char16_t(zeichen[0]))) != HAKEN.npos) return {};
  if (davor && zeichen.size() == 1) return objekte;
  // The font of the words lacks the bullets of symbol fonts: the whole change would fail.
  if (zeichen.size() == 1 && (u_charType(UChar32(zeichen[0])) == U_PRIVATE_USE_CHAR || u_iscntrl(UChar32(zeichen[0]))))
    return {};

  const std::optional<Zaehlung> liste = zaehlung(eintrag);
  if (!liste) return {};
  std::u32string neues = naechstesZeichen(zeichen);
  // An answer below a question and a remark ("Decided: …") are no entries.
  const auto vorsatz = [](const std::string& text) {
    const std::vector<std::string> alle = woerter(text);
    return !alle.empty() && alle[0].ends_with(':');
  };
  const std::u32string ohneLeere = zuUtf32(getrimmt(zuUtf8(auftrag.alt)));  // many files end each line with a blank
  const char32_t schluss = ohneLeere.empty() ? U' ' : ohneLeere.back();
  const bool frage = std::u32string_view(U"?:…").find(schluss) != std::u32string_view::npos ||
                     auftrag.alt.find(U"__") != auftrag.alt.npos;
  if (liste->mitten && !frage) {
    const auto klein = [](const std::string& text) {
      const std::u32string t = zuUtf32(getrimmt(text));
      return !t.empty() && u_islower(UChar32(t[0]));
    };
    std::u32string danach = neues;
    std::string_view text = auftrag.a.neu;
    for (size_t ende = text.find('\n'); ende != text.npos; ende = text.find('\n')) {
      text.remove_prefix(ende + 1);
      const std::string zeile(text.substr(0, text.find('\n')));
      const size_t wort = davor ? 0 : std::min(eintrag.text.size(), eintrag.text.find(' '));
      if (getrimmt(zeile).empty() || istListenzeichen(anfang(zeile)) ||
          (danach == neues && (vorsatz(zeile) || (klein(zeile) && !klein(eintrag.text.substr(wort))))))
        break;
      danach = naechstesZeichen(danach);
    }
    if (danach != neues) auftrag.folgende = weiterzaehlen(auftrag, eintrag, *liste, danach);
  }
  // At the top of a page "10. Close the lid." goes on with the list of the page before; "14. Juli" does not.
  const auto darueber = [&](const Seitenaufbau::Zeile& z) {
    const double weg = z.grundlinie - eintrag.grundlinie;
    return weg > mass::NAECHSTE * eintrag.groesse && weg < mass::FERNSTE * eintrag.groesse;
  };
  const bool fortgesetzt = liste->oben.empty() && !istErstesZeichen(zeichen) &&
                           std::u32string_view(U".!?").find(schluss) != std::u32string_view::npos &&
                           std::ranges::none_of(seite.zeilen(), darueber);
  if (neues != zeichen ? liste->unten == neues || !(liste->sicher || fortgesetzt)
                       : liste->oben != zeichen && liste->unten != zeichen)
    return {};
  std::string aus;
  std::string_view rest = auftrag.a.neu;
  for (size_t ende = rest.find('\n'); ende != rest.npos; ende = rest.find('\n')) {
    aus += rest.substr(0, ende + 1);
    rest.remove_prefix(ende + 1);
    const std::string zeile(rest.substr(0, rest.find('\n')));
    if (getrimmt(zeile).empty() || istListenzeichen(anfang(zeile))) break;
    aus += zuUtf8(neues) + " ";
    neues = naechstesZeichen(neues);
  }
  auftrag.a.neu = aus.append(rest);
  return {};
}

// A row of a listing in typewriter letters: several runs of blanks part its columns.
bool getippteSpalten(const std::string& text) {
  constexpr std::string_view SPALTE = "   ";
  const std::string zeile = getrimmt(text);
  const size_t erste = zeile.find(SPALTE);
  const size_t danach = erste == std::string::npos ? erste : zeile.find_first_not_of(' ', erste);
  return danach != std::string::npos && zeile.find(SPALTE, danach) != std::string::npos;
}

Seitentext::Ergebnis Seitentext::setzen(Auftrag& auftrag, const Zeilenkarte& karte, Textumzug* umzug) {
  TextAenderung& a = auftrag.a;
  const Zeilensystem system = Zeilensystem::von(auftrag.zeilen[0].stuecke[0]);
  std::vector<PdfRechteck> daneben = gedreht(a.felder, system);
  std::ranges::move(gedreht(_neueZeilen, system), std::back_inserter(daneben));  // a cell may have grown
  auftrag.raum = raum(auftrag.zeilen, daneben);
  if (auftrag.zeilen.size() == 1 && !a.ausrichtung) a.ausrichtung = auftrag.raum.ausrichtung;
  // Its values keep their columns, wherever others of these lines end.
  if (auftrag.zeilen.size() == 1 && a.ausrichtung == auftrag.raum.ausrichtung && getippteSpalten(a.alt))
    a.ausrichtung = auftrag.raum.ausrichtung = TextAusrichtung::links;
  const std::optional<size_t> ab = Absatzsatz::nurWortlaut(a, auftrag.raum.ausrichtung) ? woertlich(auftrag, karte) : 0;
  if (!ab) {
    grafikenFolgen(auftrag);
    if (auftrag.ende) schreiblinieFolgen(auftrag, *auftrag.ende);
    return auftrag.verdraengt ? Ergebnis::keinPlatz : Ergebnis::fertig;
  }
  const Seitenaufbau& seite = aufbau(auftrag.zeilen[0].stuecke[0].richtung);
  const Seitenaufbau::Zeile* letzte = seite.zeileVon(auftrag.zeilen.back().stuecke[0].index);
  const bool laufend = letzte && (letzte->rand || randvoll(auftrag.zeilen));
  const Seitenaufbau::Zeile* erste = seite.zeileVon(auftrag.zeilen[0].stuecke[0].index);
  const Seitenaufbau::Zeile* eintrag = erste && a.neu.find('\n') != a.neu.npos ? &eintragUm(*erste) : erste;
  std::optional<double> zeichen;
  if (const Seitenaufbau::Zeile* davor = eintrag ? seite.listenzeichen(*eintrag) : nullptr) zeichen = davor->box.links;
  std::optional<double> reihe = reihenhoehe(auftrag.zeilen);
  if (reihe) *reihe += std::max(0.0, -eigenerRaum(auftrag.zeilen));  // the others went down when it grew
  const double darueber = reihe ? raumDarueber(auftrag.zeilen) : 0;
  const bool neuerEintrag = auftrag.zeilen.size() == 1 && a.neu.find('\n') != a.neu.npos;
  const double abstand = neuerEintrag ? listenabstand(auftrag.zeilen[0].stuecke[0]) : 0;
  const std::vector<int> listenpunkt = eintrag ? neueEintraege(auftrag, *eintrag) : std::vector<int>();
  Seitenaufbau::Fuss fuss = Seitenaufbau::Fuss::bleibt;
  const auto setzen = [&] {
    const double ende = seite.fuss(letzte, fuss);
    return std::make_unique<Absatzsatz>(
        Absatzsatz::Werkzeug{_lauf, _s, _texte, _tafeln, _schriften, auftrag.raum, ende, &*auftrag.wege, laufend,
                             &_neuerText, zeichen, reihe, darueber, abstand, erste ? seite.zeilenabstand(*erste) : 0,
                             listenpunkt, eintrag ? eintrag->grundlinie - erste->grundlinie : 0,
                             seite.bilderDarauf(auftrag.raum)},
        auftrag.zeilen, karte, auftrag.alt, a);
  };
  std::unique_ptr<Absatzsatz> gesetzt = setzen();
  if (gesetzt->andererWortlaut()) return Ergebnis::nichtLesbar;
  if (!gesetzt->setzen(*ab)) return Ergebnis::ohneSchrift;
  if (nummernAendern(auftrag.folgende)) return Ergebnis::nichtGefunden;  // the new entry gets its own then
  if (!gesetzt->passt()) {
    fuss = Seitenaufbau::Fuss::nurSeitenzahl;
    if (std::unique_ptr<Absatzsatz> tiefer = setzen(); tiefer->setzen(*ab) && tiefer->passt())
      gesetzt = std::move(tiefer);
    else
      fuss = Seitenaufbau::Fuss::bleibt;
  }
  Absatzsatz& satz = *gesetzt;
  const int richtung = auftrag.zeilen[0].stuecke[0].richtung;
  if (_geaendert && (satz.wachstum() > 0.5 || (satz.wachstum() < -0.5 && !verlegungen(richtung).empty())))
    return Ergebnis::nichtGefunden;  // what moves has to be read first
  auftrag.eigenerRaum = std::clamp(eigenerRaum(auftrag.zeilen), 0.0, std::max(0.0, satz.wachstum()));
  beruehrt(satz.eintragen());
  if (auftrag.zeilen.size() == 1)
    _neueZeilen.push_back(satz.system().zurueck.rahmen(satz.bereich()).verschoben(-_s.ursprung.x, -_s.ursprung.y));
  grafikenFolgen(auftrag);
  if (auftrag.zeilen.size() == 1 && std::fabs(satz.wachstum()) < 0.5)
    schreiblinieFolgen(auftrag, satz.neuerBereich().rechts);
  const bool frei = darunterVerschieben(satz, auftrag, fuss, umzug) && satz.passt();
  return frei && !ueberNachbarn(satz, auftrag) ? Ergebnis::fertig : Ergebnis::keinPlatz;
}

// Raised and lowered signs are texts of their own beside the words of a line. They move along with them. Answers false
// when one of them has just changed: where it stands now has to be read first.
bool Seitentext::zeichenVerteilen(std::vector<Absatzzeile>& zeilen) {
  std::set<int> eigene;
  for (const Absatzzeile& z : zeilen)
    for (const Textstueck& s : z.stuecke) eigene.insert(s.index);
  const Seitenaufbau& seite = aufbau(zeilen[0].stuecke[0].richtung);
  for (Absatzzeile& z : zeilen) {
    const Seitenaufbau::Zeile* hier = seite.zeileVon(z.stuecke[0].index);
    for (const Seitenaufbau::Zeile& zeichen : seite.zeilen())
      if (hier && zeichen.traeger == hier - seite.zeilen().data())
        std::ranges::copy_if(zeichen.stuecke, std::back_inserter(z.zeichen),
                             [&](const Textstueck& s) { return !eigene.contains(s.index); });
    for (const Textstueck& s : z.zeichen)
      if (std::ranges::find(_alle, s.index, &Textstueck::index) == _alle.end()) return false;
  }
  return true;
}

// Changes the wording where it stands, if only one line is concerned and has room. Answers the first line that is to be
// set anew.
std::optional<size_t> Seitentext::woertlich(Auftrag& auftrag, const Zeilenkarte& karte) {
  const std::u32string &alt = auftrag.alt, neu = zuUtf32(auftrag.a.neu);
  const std::vector<Absatzzeile>& zeilen = auftrag.zeilen;
  const Textunterschied u(alt, neu, auftrag.a.eingaben);
  const size_t i = karte.zeileBei(u.von), anfang = karte.anfang(i), ende = karte.anfang(i + 1);
  const auto leerraum = [&](size_t von, size_t bis) {
    return std::any_of(alt.begin() + long(von), alt.begin() + long(bis), trenntWoerter);
  };
  // The first word can find room in the line above, and a word that was divided there is set anew as a whole.
  const bool erstesWort = i > 0 && !leerraum(anfang, u.von);
  const size_t ab = erstesWort ? i - 1 : i;
  const auto umgebrochen = [&](const Absatzzeile& z) {  // by an earlier change
    return std::ranges::any_of(platzmarken(*_s.strom, _s.strom->objekte[size_t(z.stuecke[0].index)]),
                               [](const Platzmarke& m) { return m.nummer == 0; });
  };
  if (u.bis > ende || auftrag.mitBalken.contains(i) || u.neu.find(U'\n') != u.neu.npos ||
      (erstesWort && (karte.getrennt(i - 1) || (neu.size() < alt.size() && umgebrochen(zeilen[i])))) ||
      (karte.getrennt(i) && !leerraum(u.bis, ende)))
    return ab;
  std::u32string alteZeile = alt.substr(anfang, ende - anfang);
  if (alteZeile.find(U'\n') < u.bis - anfang) return ab;
  if (karte.getrennt(i)) alteZeile += '-';
  std::u32string neueZeile = alteZeile;
  neueZeile.replace(u.von - anfang, u.bis - u.von, u.neu);
  const bool letzte = i + 1 == zeilen.size() || alt[ende - 1] == '\n';
  Glyphenaenderung aenderung(_lauf, _s, _tafeln);
  const auto orte = aenderung.aendern(zeilen[i], alteZeile, neueZeile, platz(auftrag, i, letzte), auftrag.a.hinterWort,
                                      imAusschnitt(auftrag.a.eingaben, anfang));
  if (!orte) return ab;
  auftrag.verdraengt = aenderung.verdraengt() || ueberBuchstaben(zeilen[i].stuecke, aenderung.ende());
  if (const Textstueck& s = zeilen[i].stuecke[0]; zeilen.size() == 1 && s.richtung == 0 && !s.senkrecht()) {
    const PdfRechteck k = kasten(zeilen[i].stuecke);
    auftrag.ende = aenderung.ende();
    _neueZeilen.push_back(
        PdfRechteck{aenderung.anfang(), k.unten, aenderung.ende(), k.oben}.verschoben(-_s.ursprung.x, -_s.ursprung.y));
  }
  std::set<int> objekte;
  for (const Textstuecke* stuecke : {&zeilen[i].stuecke, &zeilen[i].zeichen})
    for (const Textstueck& s : *stuecke) objekte.insert(s.index);
  beruehrt(objekte);
  for (size_t k = 0; k < zeilen.size(); ++k)
    if (k != i) auftrag.wege->zeile(k, 0);
  const double grundlinie = zeilen[i].stuecke[0].matrix.dann(Zeilensystem(zeilen[0].stuecke[0].matrix).hin).f;
  size_t n = 0;
  for (size_t k = anfang; k < ende && n < orte->size(); ++k)
    if (!istLeerraum(alt[k]))
      if (const auto& ort = (*orte)[n++]) auftrag.wege->zeichen(k, ort->von, ort->bis, grundlinie);
  return {};
}

// How much the line may grow and shrink before words would have to change lines.
Glyphenaenderung::Platz Seitentext::platz(const Auftrag& auftrag, size_t i, bool letzte) const {
  const std::vector<Absatzzeile>& zeilen = auftrag.zeilen;
  const Seitenaufbau::Absatz& raum = auftrag.raum;
  Glyphenaenderung::Platz aus{.ausrichtung = auftrag.a.ausrichtung.value_or(TextAusrichtung::links)};
  const Zeilensystem system(zeilen[i].stuecke[0].matrix);
  const PdfRechteck zeile = system.rahmen(zeilen[i].stuecke);
  const bool vonLinks = aus.ausrichtung == TextAusrichtung::links || aus.ausrichtung == TextAusrichtung::block;
  const PdfRechteck ganz = zeilen[i].zeichen.empty() ? zeile : zeile.vereint(system.rahmen(zeilen[i].zeichen));
  const double frei = vonLinks ? std::max(raum.rechts, ganz.rechts) - ganz.rechts
                               : std::max(raum.rechts - raum.links, ganz.breite()) - ganz.breite();
  if (letzte && aus.ausrichtung == TextAusrichtung::block) aus.ausrichtung = TextAusrichtung::links;
  if (zeilen.size() == 1) {
    aus.verzeichnis = istVerzeichniszeile(auftrag.a.alt);
    aus.getippteSpalten = getippteSpalten(auftrag.a.alt);
    aus.wachsen = zeilen[0].stuecke[0].senkrecht() ? freiDarunter(zeilen[0].stuecke) : frei + 0.5;
    return aus;
  }
  if (aus.ausrichtung != TextAusrichtung::block) aus.wachsen = frei + 0.5;
  if (letzte) return aus;
  const std::string naechste = getrimmt((*auftrag.a.zeilen)[i + 1].text);
  const double wort = double(utf16Laenge(naechste.substr(0, naechste.find(' ')))) + 1;
  aus.schrumpfen =
      wort * system.rahmen(zeilen[i + 1].stuecke).breite() / double(std::max<size_t>(1, utf16Laenge(naechste))) - frei;
  return aus;
}

// Of a line that runs down: to the next text or the end of the page.
double Seitentext::freiDarunter(const Textstuecke& zeile) const {
  const PdfRechteck hier = rahmen(zeile);
  FS_RECTF seite{};
  FPDF_GetPageBoundingBox(_s.griff.get(), &seite);
  double unten = seite.bottom;
  for (const Textstueck& s : _alle)
    if (const PdfRechteck& r = s.grenzen; r.mitte().y < hier.unten && r.links < hier.rechts && r.rechts > hier.links)
      unten = std::max(unten, r.oben);
  return std::max(0.0, hier.unten - unten - mass::VOR_TEXT * zeile[0].groesse);
}

// What stands there now can only be read when the page has been written.
void Seitentext::beruehrt(const std::set<int>& objekte) {
  std::erase_if(_alle, [&](const Textstueck& s) { return objekte.contains(s.index); });
  _geaendert = true;
}

const Seitenaufbau& Seitentext::aufbau(int richtung) {
  if (const auto ort = _aufbau.find(richtung); ort != _aufbau.end()) return ort->second;
  const auto lesen = [&](const Textstuecke& alle) -> const Seitenaufbau& {
    const auto ort = _lauf.strukturen.find(_s.index);
    return _aufbau
        .try_emplace(richtung, _s.griff.get(), alle, _texte, richtung, _versteckt,
                     ort == _lauf.strukturen.end() || !ort->second ? Seitenstruktur() : *ort->second)
        .first->second;
  };
  return _versteckt.empty() ? lesen(_alle) : lesen(sichtbare());
}

std::vector<PdfRechteck> Seitentext::gedreht(const std::vector<PdfRechteck>& flaechen,
                                             const Zeilensystem& system) const {
  std::vector<PdfRechteck> aus;
  for (const PdfRechteck& f : flaechen) aus.push_back(system.hin.rahmen(f.verschoben(_s.ursprung.x, _s.ursprung.y)));
  return aus;
}

// The room of these lines: that of their paragraph, up to the fields beside them. Cells that grew towards each other in
// an earlier change can look like one line: what is not part of the text stays free, too.
Seitenaufbau::Absatz Seitentext::raum(const std::vector<Absatzzeile>& zeilen, const std::vector<PdfRechteck>& felder) {
  const Textstueck& erstes = zeilen[0].stuecke[0];
  PdfRechteck text = kasten(zeilen[0].stuecke);
  for (const Absatzzeile& z : zeilen) text = text.vereint(kasten(z.stuecke));
  const Seitenaufbau::Absatz* absatz = aufbau(erstes.richtung).absatzVon(erstes.index);
  Seitenaufbau::Absatz aus = absatz ? *absatz : Seitenaufbau::Absatz{.links = text.links, .rechts = 1e9};
  const double em = erstes.groesse;
  std::vector<PdfRechteck> daneben = felder;
  for (const Absatzzeile& z : zeilen)
    if (const Seitenaufbau::Zeile* hier = aufbau(erstes.richtung).zeileVon(z.stuecke[0].index))
      for (const Textstueck& s : hier->stuecke)
        if (!s.leer() && std::ranges::find(z.stuecke, s.index, &Textstueck::index) == z.stuecke.end())
          daneben.push_back(s.kasten);
  // All lines of the cells beside it: its own further ones come to stand there.
  const Seitenaufbau& seite = aufbau(erstes.richtung);
  for (const Seitenaufbau::Absatz& a : seite.absaetze()) {
    PdfRechteck zelle = seite.zeilen()[size_t(a.zeilen[0])].box;
    for (const int i : a.zeilen) zelle = zelle.vereint(seite.zeilen()[size_t(i)].box);
    if (a.zeilen.size() > 1 && (zelle.rechts < text.links || zelle.links > text.rechts)) daneben.push_back(zelle);
  }
  for (const PdfRechteck& f : daneben) {
    if (f.unten > text.oben - 0.2 * em || f.oben < text.unten + 0.2 * em) continue;
    if (f.links > text.rechts - 0.2 * em) aus.rechts = std::min(aus.rechts, std::max(text.rechts, f.links - 0.4 * em));
    if (f.rechts < text.links + 0.2 * em) aus.links = std::max(aus.links, std::min(text.links, f.rechts + 0.4 * em));
  }
  return aus;
}

// Whether each line but the last one is long and left no room for the next word: running text, however few they are.
bool Seitentext::randvoll(const std::vector<Absatzzeile>& zeilen) {
  constexpr size_t LANG = 35;  // characters
  const Seitenaufbau& seite = aufbau(zeilen[0].stuecke[0].richtung);
  for (size_t i = 0; i + 1 < zeilen.size(); ++i) {
    const Seitenaufbau::Zeile *z = seite.zeileVon(zeilen[i].stuecke[0].index),
                              *danach = seite.zeileVon(zeilen[i + 1].stuecke[0].index);
    if (!z || !danach || z->spalte < 0 || utf16Laenge(z->text) < LANG) return false;
    const std::string naechste = getrimmt(danach->text);
    const double wort = danach->box.breite() * double(utf16Laenge(naechste.substr(0, naechste.find(' ')))) /
                        double(std::max<size_t>(1, utf16Laenge(naechste)));
    const Seitenaufbau::Spalte& spalte = seite.spalten()[size_t(z->spalte)];
    const bool imLauftext = spalte.laufend && z->box.rechts < spalte.rand + mass::BUENDIG;
    if (std::min(z->rechts, imLauftext ? spalte.rand : 1e9) - z->box.rechts > wort) return false;
  }
  return true;
}

// Whether a line, such as a word that is wider than its cell, reaches over a text or a field beside it that was free
// before. What makes room has moved already.
bool Seitentext::ueberNachbarn(const Absatzsatz& satz, const Auftrag& auftrag) const {
  const PdfRechteck neu = satz.bereich();
  PdfRechteck alt = kasten(auftrag.zeilen[0].stuecke);
  std::set<int> eigene;  // lines that kept their words
  for (const Absatzzeile& z : auftrag.zeilen) {
    alt = alt.vereint(kasten(z.stuecke));
    for (const Textstueck& s : z.stuecke) eigene.insert(s.index);
  }
  const int richtung = auftrag.zeilen[0].stuecke[0].richtung;
  const Seitenaufbau& seite = _aufbau.at(richtung);
  for (const Seitenaufbau::Zeile& z : seite.zeilen())  // the sign of the entry: one more may stand below it now
    if (z.eintrag >= 0 && eigene.contains(seite.zeilen()[size_t(z.eintrag)].stuecke[0].index))
      for (const Textstueck& s : z.stuecke) eigene.insert(s.index);
  const auto darueber = [&](const PdfRechteck& k, double spiel) {
    if (k.mitte().y < alt.unten - std::max(0.0, satz.wachstum()) || k.mitte().y > alt.oben) return false;
    return (k.links > alt.rechts - spiel && k.links < neu.rechts - spiel) ||
           (k.rechts < alt.links + spiel && k.rechts > neu.links + spiel);
  };
  const Textstueck& erstes = auftrag.zeilen[0].stuecke[0];
  return std::ranges::any_of(_alle,
                             [&](const Textstueck& s) {
                               return s.richtung == richtung && !s.leer() && !eigene.contains(s.index) &&
                                      !_versteckt.contains(s.objekt) && darueber(s.kasten, 0.2 * s.groesse);
                             }) ||
         std::ranges::any_of(gedreht(auftrag.a.felder, Zeilensystem::von(erstes)),
                             [&](const PdfRechteck& f) {  // those below have moved along, but are told where they were
                               return f.mitte().y >= alt.unten && darueber(f, 0.2 * erstes.groesse);
                             });
}

// Whether the line reaches over letters of a text below it now, as the answer in a gap does over the end of its
// sentence.
bool Seitentext::ueberBuchstaben(const Textstuecke& zeile, double ende) const {
  const PdfRechteck alt = kasten(zeile);
  const double em = zeile[0].groesse, spiel = mass::KANTE * em;
  if (zeile[0].richtung != 0 || ende < alt.rechts + spiel) return false;
  return std::ranges::any_of(_alle, [&](const Textstueck& s) {
    if (s.richtung != 0 || s.leer() || _versteckt.contains(s.objekt) || s.kasten.links > alt.rechts ||
        s.kasten.rechts < alt.rechts || std::fabs(s.lage.f - zeile[0].lage.f) > mass::NAECHSTE * em ||
        std::ranges::find(zeile, s.index, &Textstueck::index) != zeile.end())
      return false;
    return std::ranges::any_of(_texte.zeichen({s}), [&](const Objekttexte::Zeichen& c) {
      return c.zeichen != '_' && !istLeerraum(c.zeichen) && c.ursprung.x > alt.rechts - spiel &&
             c.ursprung.x < ende - spiel;
    });
  });
}

// ---------------------------------------------------------------- what stands below

// An earlier change can have made one paragraph of what were two: the lines of this text alone change.
Seitenaufbau::Absatz Seitentext::zeilenVon(const Auftrag& auftrag) {
  const Seitenaufbau& seite = aufbau(auftrag.zeilen[0].stuecke[0].richtung);
  Seitenaufbau::Absatz aus;
  for (const Absatzzeile& z : auftrag.zeilen)
    if (const Seitenaufbau::Zeile* hier = seite.zeileVon(z.stuecke[0].index))
      aus.zeilen.push_back(int(hier - seite.zeilen().data()));
  return aus;
}

std::vector<Seitenaufbau::Verlegung> Seitentext::verlegungen(int richtung) const {
  std::map<int, Seitenaufbau::Verlegung> alle;
  const std::vector<Malobjekt>& objekte = _s.strom->objekte;
  for (size_t i = 0; i < objekte.size(); ++i)
    for (const Platzmarke& m : platzmarken(*_s.strom, objekte[i])) {
      if (m.nummer == 0 || m.richtung != richtung) continue;
      Seitenaufbau::Verlegung& v = alle[m.nummer];
      v.nummer = m.nummer;
      v.naht = m.naht;
      (m.ende ? v.enden : v.wege)[int(i)] += m.weg;
    }
  std::vector<Seitenaufbau::Verlegung> aus;
  for (auto& [_, v] : alle) {
    for (std::map<int, double>* wege : {&v.wege, &v.enden})
      std::erase_if(*wege, [](const auto& w) { return w.second < 0.01; });
    if (!v.wege.empty() || !v.enden.empty()) aus.push_back(std::move(v));
  }
  return aus;
}

// Objects that moved together before, as the cells of a row do: a changed table no longer tells its rows.
std::vector<std::vector<int>> Seitentext::verbuende() const {
  std::map<std::pair<int, int>, std::vector<int>> alle;
  for (size_t i = 0; i < _s.strom->objekte.size(); ++i)
    for (const Platzmarke& m : platzmarken(*_s.strom, _s.strom->objekte[i]))
      if (m.gruppe > 0) alle[{m.nummer, m.gruppe}].push_back(int(i));
  std::vector<std::vector<int>> aus;
  for (auto& [_, objekte] : alle) aus.push_back(std::move(objekte));
  return aus;
}

double Seitentext::eigenerRaum(const std::vector<Absatzzeile>& zeilen) const {
  double tiefer = -1e9;
  for (const Absatzzeile& z : zeilen)
    for (const Textstueck& s : z.stuecke) {
      double hier = 0;
      for (const Platzmarke& m : platzmarken(*_s.strom, _s.strom->objekte[size_t(s.index)]))
        if (m.nummer == 0 && m.richtung == s.richtung) hier += m.weg;
      tiefer = std::max(tiefer, hier);
    }
  return -tiefer;
}

// Where the cells beside this one have their baseline: those of one line say it.
std::optional<double> Seitentext::reihenhoehe(const std::vector<Absatzzeile>& zeilen) {
  const Seitenaufbau& seite = aufbau(zeilen[0].stuecke[0].richtung);
  const Seitenaufbau::Zeile *hier = seite.zeileVon(zeilen[0].stuecke[0].index),
                            *letzte = seite.zeileVon(zeilen.back().stuecke[0].index);
  if (!hier || !letzte) return {};
  const double gleich = mass::REIHE * hier->groesse;
  const auto inReihe = [&](const Seitenaufbau::Zeile& z) {
    if (hier->reihe > 0) return z.reihe == hier->reihe;
    return z.grundlinie < hier->grundlinie + gleich && z.grundlinie > letzte->grundlinie - gleich;
  };
  struct Zelle {
    size_t zeilen = 0;
    double unten = 1e9;
  };
  std::map<int, Zelle> zellen;  // by column
  for (const Seitenaufbau::Zeile& z : seite.zeilen())
    if (inReihe(z) && z.traeger < 0 && z.absatz >= 0 && z.absatz != hier->absatz) {
      Zelle& zelle = zellen[z.spalte];
      zelle.zeilen += seite.absaetze()[size_t(z.absatz)].zeilen.size();
      zelle.unten = std::min(zelle.unten, z.grundlinie);
    }
  std::vector<double> hoehen;
  for (const auto& [_, zelle] : zellen)
    if (zelle.zeilen == 1) hoehen.push_back(zelle.unten);
  const auto endetHier = [&](const auto& z) { return std::fabs(z.second.unten - letzte->grundlinie) < gleich; };
  if (hier->reihe > 0 && hoehen.empty() && !zellen.empty() && std::ranges::all_of(zellen, endetHier))
    return letzte->grundlinie;
  if (hoehen.size() < (hier->reihe > 0 ? 1 : 2)) return {};
  const auto neben = [&](double y) {
    return std::ranges::count_if(hoehen, [&](double h) { return std::fabs(h - y) < gleich; });
  };
  const double aus = *std::ranges::max_element(hoehen, {}, neben);
  const bool amEnde = std::fabs(aus - letzte->grundlinie) < gleich;
  if (hier->reihe == 0 && !amEnde) return {};  // anything can stand beside its middle by chance
  return 3 * neben(aus) > 2 * std::ssize(hoehen) ? std::optional(aus) : std::nullopt;  // some cells open in pieces
}

// How much higher the text can begin, if that room is free: where it did before it was shortened, and beside the first
// line of a cell that ends where it does.
double Seitentext::raumDarueber(const std::vector<Absatzzeile>& zeilen) {
  const Textstueck& erstes = zeilen[0].stuecke[0];
  const Seitenaufbau& seite = aufbau(erstes.richtung);
  double gesenkt = 0;
  for (const Platzmarke& m : platzmarken(*_s.strom, _s.strom->objekte[size_t(erstes.index)]))
    if (m.nummer == 0 && m.richtung == erstes.richtung) gesenkt += m.naht;
  const PdfRechteck k = kasten(zeilen[0].stuecke);
  const double spiel = mass::SPIEL * erstes.groesse;
  for (const double aus : {neben(zeilen), gesenkt})
    if (aus > spiel && seite.frei({k.links, k.oben + spiel, k.rechts, k.oben + aus - spiel})) return aus;
  return 0;
}

// From line to line of the list in which an entry stands: what is typed below it is the next one. 0: there is none.
double Seitentext::listenabstand(const Textstueck& eintrag) {
  constexpr double GLEICH = 1;  // points
  const Seitenaufbau& seite = aufbau(eintrag.richtung);
  const std::vector<Seitenaufbau::Zeile>& zeilen = seite.zeilen();
  const Seitenaufbau::Zeile* hier = seite.zeileVon(eintrag.index);
  if (!hier || hier->spalte < 0) return 0;
  const double em = hier->groesse;
  const auto moeglich = [&](double weg) { return weg > mass::ENGSTE * em && weg < mass::FERNSTE * em; };
  const auto daneben = [&](int verbund) {
    const auto z = std::ranges::find(zeilen, verbund, &Seitenaufbau::Zeile::verbund);
    return z != zeilen.end() && std::fabs(z->grundlinie - hier->grundlinie) < mass::REIHE * em;
  };
  for (const Seitenaufbau::Zeile& z : zeilen)  // another cell of the new row
    if (const double weg = hier->grundlinie - z.grundlinie; z.unter != 0 && moeglich(weg) && daneben(z.unter))
      return weg;
  const auto links = [&](const Seitenaufbau::Zeile& z) -> std::optional<double> {  // of an entry: where its sign begins
    if (const Seitenaufbau::Zeile* zeichen = seite.listenzeichen(z)) return zeichen->box.links;
    const std::u32string text = zuUtf32(getrimmt(z.text));
    if (istListenzeichen(text.substr(0, text.find(U' ')))) return z.box.links;
    return seite.listenpunkt(z) >= 0 ? std::optional(z.box.links - em) : std::nullopt;
  };
  if (const std::optional<double> eigenes = links(*hier)) {
    const Seitenaufbau::Zeile* davor = nullptr;
    double aus = 0;
    for (const Seitenaufbau::Zeile& z : zeilen) {  // the one above tells it, else the one below
      const std::optional<double> anderes = z.traeger < 0 && z.eintrag < 0 ? links(z) : std::nullopt;
      if (!anderes || std::fabs(*anderes - *eigenes) > em) continue;
      const double weg = davor ? davor->grundlinie - z.grundlinie : 0;
      if ((&z == hier || (aus == 0 && davor && davor->absatz == hier->absatz)) && moeglich(weg)) aus = weg;
      davor = z.absatz < 0 ? &z : &zeilen[size_t(seite.absaetze()[size_t(z.absatz)].zeilen.back())];
    }
    if (aus > 0) return aus;
  }
  const std::vector<int>& spalte = seite.spalten()[size_t(hier->spalte)].zeilen;
  const auto i = size_t(std::ranges::find(spalte, int(hier - zeilen.data())) - spalte.begin());
  if (i == 0 || i == spalte.size()) return 0;
  const auto weg = [&](size_t k) {
    return zeilen[size_t(spalte[k])].grundlinie - zeilen[size_t(spalte[k + 1])].grundlinie;
  };
  const double aus = weg(i - 1), spiel = mass::SPIEL * em;
  const bool gleichmaessig =
      (i + 1 < spalte.size() && std::fabs(weg(i) - aus) < GLEICH) || (i > 1 && std::fabs(weg(i - 2) - aus) < GLEICH);
  const PdfRechteck &r = hier->box, &oben = zeilen[size_t(spalte[i - 1])].box;
  const bool linie =
      oben.unten - r.oben > 2 * spiel && !seite.frei({r.links, r.oben + spiel, r.rechts, oben.unten - spiel});
  return gleichmaessig && moeglich(aus) && !linie ? aus : 0;
}

// How much higher the highest cell of its row begins, if it ends where the text does.
double Seitentext::neben(const std::vector<Absatzzeile>& zeilen) {
  const Seitenaufbau& seite = aufbau(zeilen[0].stuecke[0].richtung);
  const Seitenaufbau::Zeile *hier = seite.zeileVon(zeilen[0].stuecke[0].index),
                            *letzte = seite.zeileVon(zeilen.back().stuecke[0].index);
  if (!hier || !letzte || hier->reihe == 0) return 0;
  double aus = 0;
  for (const Seitenaufbau::Zeile& unten : seite.zeilen()) {
    if (unten.reihe != hier->reihe || unten.spalte == hier->spalte ||
        std::fabs(unten.grundlinie - letzte->grundlinie) > mass::REIHE * hier->groesse)
      continue;
    for (const Seitenaufbau::Zeile& z : seite.zeilen())
      if (z.reihe == hier->reihe && z.spalte == unten.spalte) aus = std::max(aus, z.grundlinie - hier->grundlinie);
  }
  return aus;
}

// Answers whether the page has room for all of it.
bool Seitentext::darunterVerschieben(const Absatzsatz& satz, const Auftrag& auftrag, Seitenaufbau::Fuss fuss,
                                     Textumzug* umzug) {
  if (satz.wachstum() < -0.5) zurueckholen(auftrag, satz.neuerBereich(), -satz.wachstum(), umzug);
  if (satz.wachstum() <= 0.5) return true;
  const Textstueck& s = auftrag.zeilen.back().stuecke[0];
  const Seitenaufbau& seite = aufbau(s.richtung);
  if (!seite.absatzVon(s.index)) return true;
  if (auftrag.a.platz == Textplatz::nurHier) return freiDarunter(satz, auftrag);
  const Seitenaufbau::Umzug wege = seite.platzSchaffen(zeilenVon(auftrag), satz.bereich(), satz.wachstum(),
                                                       gedreht(auftrag.a.felder, Zeilensystem::von(s)), fuss,
                                                       auftrag.eigenerRaum, verbuende(), satz.geteilt());
  Seitenaufbau::Verlegung v;
  std::map<int, int> gruppen;  // by object
  for (const Seitenaufbau::Umzug::Gruppe& g : wege.gruppen)
    if (g.weg > 0 && !g.amText)
      for (const int i : g.objekte) {
        v.wege[i] = g.weg;
        gruppen[i] = int(&g - wege.gruppen.data()) + 1;
      }
  for (const auto& [i, dehnung] : wege.dehnung) v.enden[i] = dehnung.weg;
  const std::optional<double> naht = seite.naht(v);
  int nummer = 1;
  for (const Malobjekt& o : _s.strom->objekte)
    for (const Platzmarke& m : platzmarken(*_s.strom, o)) nummer = std::max(nummer, m.nummer + 1);
  const auto marken = [&](int objekt, bool ende) -> std::vector<Platzmarke> {
    if (!naht || (!ende && !v.wege.contains(objekt))) return {};
    const double weg = ende ? v.enden[objekt] : v.wege[objekt];
    return {{.nummer = nummer,
             .weg = weg,
             .naht = *naht,
             .gruppe = ende ? 0 : gruppen[objekt],
             .ende = ende,
             .richtung = s.richtung}};
  };
  umziehen(wege, s.richtung, marken, umzug);
  // Values that were painted into the page by one form cannot go along: they would stand beside the wrong names.
  const PdfMatrix hin = Zeilensystem::von(s).hin;
  const auto amWeg = [&](const PdfRechteck& wert) {
    return std::ranges::any_of(wege.gruppen, [&](const Seitenaufbau::Umzug::Gruppe& g) {
      return g.weg > 0 && !g.amText && wert.unten < g.bereich.oben && wert.oben > g.bereich.unten - g.weg;
    });
  };
  const auto zusammen = [&](const Malobjekt& o) {
    return o.art == Malart::formular && o.ressource.starts_with(GEMALTES) && o.kinder && o.kinder->objekte.size() > 1 &&
           std::ranges::any_of(o.kinder->objekte,
                               [&](const Malobjekt& k) { return amWeg(hin.rahmen(o.matrix.rahmen(k.grenzen))); });
  };
  return !wege.voll && (v.wege.empty() || std::ranges::none_of(_s.strom->objekte, zusammen));
}

// Whether the lines that it has more stand on nothing else.
bool Seitentext::freiDarunter(const Absatzsatz& satz, const Auftrag& auftrag) {
  const Textstueck& s = auftrag.zeilen.back().stuecke[0];
  PdfRechteck neu = satz.bereich();
  constexpr double UNTERLAENGE = 0.2;  // font sizes: the old words may have had none
  neu.oben = std::min(kasten(auftrag.zeilen.back().stuecke).unten, s.lage.f - UNTERLAENGE * s.groesse) -
             mass::SPIEL * s.groesse;
  neu.unten = neu.oben - satz.wachstum();
  return aufbau(s.richtung).frei(neu) && std::ranges::none_of(gedreht(auftrag.a.felder, Zeilensystem::von(s)),
                                                              [&](const PdfRechteck& f) { return f.schneidet(neu); });
}

// What earlier changes have moved for the text comes back. Answers whether there was anything.
bool Seitentext::zurueckholen(const Auftrag& auftrag, const PdfRechteck& neu, double kuerzer, Textumzug* umzug) {
  const int richtung = auftrag.zeilen[0].stuecke[0].richtung;
  const std::vector<Seitenaufbau::Verlegung> vorher = verlegungen(richtung);
  const Seitenaufbau::Absatz absatz = zeilenVon(auftrag);
  if (absatz.zeilen.empty()) return false;
  std::vector<Seitenaufbau::Verlegung> danach = vorher;
  Seitenaufbau::Umzug wege = aufbau(richtung).platzZurueckgeben(
      absatz, neu, kuerzer, danach, gedreht(auftrag.a.felder, Zeilensystem::von(auftrag.zeilen[0].stuecke[0])));
  // A text that has changed since the page was read would appear again as it was.
  for (Seitenaufbau::Umzug::Gruppe& g : wege.gruppen)
    std::erase_if(g.objekte, [&](int i) {
      return _s.strom->objekte[size_t(i)].art == Malart::text &&
             std::ranges::find(_alle, i, &Textstueck::index) == _alle.end();
    });
  const auto marken = [&](int objekt, bool ende) {
    std::vector<Platzmarke> aus;
    for (size_t i = 0; i < vorher.size(); ++i) {
      const auto &alte = ende ? vorher[i].enden : vorher[i].wege, &neue = ende ? danach[i].enden : danach[i].wege;
      const auto ort = alte.find(objekt);
      if (ort == alte.end() || ort->second == neue.at(objekt)) continue;
      aus.push_back({.nummer = vorher[i].nummer,
                     .weg = neue.at(objekt) - ort->second,
                     .naht = vorher[i].naht,
                     .ende = ende,
                     .richtung = richtung});
    }
    return aus;
  };
  umziehen(wege, richtung, marken, umzug);
  return !wege.gruppen.empty();
}

void Seitentext::umziehen(const Seitenaufbau::Umzug& wege, int richtung, const Wegmarken& marken, Textumzug* umzug) {
  Textstueck muster;
  muster.richtung = richtung;
  const Zeilensystem system = Zeilensystem::von(muster);
  const auto fest = [&](int index) {
    const Malobjekt& o = _s.strom->objekte[size_t(index)];
    return o.beschneidet || o.textclip || _begleitende.contains(index);
  };
  for (const auto& [index, d] : wege.dehnung)
    if (!fest(index)) {
      const auto tiefer = [&, d = d](PdfPunkt p) {
        const PdfPunkt hier = system.hin.punkt(p.x, p.y);
        return hier.y > d.ab ? p : system.zurueck.punkt(hier.x, hier.y - d.weg);
      };
      umformen(_lauf, _s, index, tiefer, marken(index, true));
    }
  std::set<int> verschobene;
  for (const Seitenaufbau::Umzug::Gruppe& g : wege.gruppen) {
    const PdfPunkt hin = system.zurueck.punkt(0, -g.weg);
    const PdfMatrix weg = PdfMatrix::verschiebung(hin.x, hin.y);
    for (const int index : g.objekte) {
      if (fest(index)) continue;
      if (g.weg != 0) verlegen(_lauf, _s, index, weg, marken(index, false));
      verschobene.insert(index);
    }
    if (g.weg == 0) continue;
    texteVerlegen([&](const Textstueck& t) {
      const bool drin = _versteckt.contains(t.objekt) && g.bereich.enthaelt(system.rahmen(t).mitte());
      return drin ? std::optional(hin) : std::nullopt;
    });
    if (!umzug) continue;
    const auto dort = [&](const PdfRechteck& r) {
      return Textumzug::Gruppe{system.zurueck.rahmen(r).verschoben(-_s.ursprung.x, -_s.ursprung.y), weg};
    };
    umzug->gruppen.push_back(dort(g.bereich));
    if (g.daneben.breite() > 0) umzug->daneben.push_back(dort(g.daneben));
  }
  beruehrt(verschobene);
  if (!umzug) return;
  const auto bleibt = [&](const PdfRechteck& r) {
    umzug->bleibt.push_back(r.verschoben(-_s.ursprung.x, -_s.ursprung.y));
  };
  for (const PdfRechteck& r : wege.bleibt) bleibt(system.zurueck.rahmen(r));
  for (const Textstueck& t : sichtbare())
    if (t.richtung != richtung) bleibt(t.grenzen);
}

// ---------------------------------------------------------------- all pages

std::u32string alleZeichen(const std::map<int, Wartende>& wartende) {
  std::u32string aus = U"-";  // words that are wider than their cell are divided
  for (const auto& [seite, liste] : wartende)
    for (const TextAenderung* a : liste) {
      aus += zuUtf32(a->neuText());
      for (char32_t c = '('; c <= 'z' && a->neu.find('\n') != std::string::npos; ++c) aus += c;  // "4." or "b)"
    }
  std::ranges::sort(aus);
  aus.erase(std::unique(aus.begin(), aus.end()), aus.end());
  return aus;
}

std::string gekuerzt(const std::string& text) {
  constexpr size_t LAENGSTE = 60;
  const std::string zeile = verbunden(woerter(text), " ");
  return utf16Laenge(zeile) <= LAENGSTE ? zeile : utf16Teil(zeile, 0, LAENGSTE) + "…";
}

void melden(InhaltLauf& lauf, int seite, const TextAenderung& a, Seitentext::Ergebnis ergebnis) {
  const std::vector<std::string> werte{lauf.seitenname(seite), gekuerzt(a.neu.empty() ? a.alt : a.neuText())};
  lauf.hinweis(ergebnis == Seitentext::Ergebnis::keinPlatz
                   ? tr("Seite {0}: Der geänderte Text hat auf der Seite keinen Platz mehr", werte)
               : ergebnis == Seitentext::Ergebnis::ohneSchrift
                   ? tr("Seite {0}: Für „{1}“ fehlt eine Schrift, der alte Text blieb stehen", werte)
                   : tr("Seite {0}: Die Änderung zu „{1}“ ließ sich nicht schreiben", werte));
}

// Carries out what it can without reading the page anew.
void seiteAendern(InhaltLauf& lauf, Schriftwahl& schriften, int index, Wartende& wartende,
                  std::set<const TextAenderung*>& zerlegte, std::vector<Textumzug>* umzuege,
                  std::optional<int>& ueberdruckte, Textumzug::Nummern& nummern) {
  Seitentext seite(lauf, schriften, index);
  if (umzuege && !ueberdruckte) ueberdruckte = seite.ueberdruckte();
  if (seite.zerlegen(wartende, zerlegte)) return;
  seite.lesungMerken();
  for (; !wartende.empty(); wartende.pop_front()) {
    Textumzug umzug;
    seite.ebenenWieBei(*wartende.front());
    const Seitentext::Ergebnis ergebnis = seite.aendern(*wartende.front(), umzuege ? &umzug : nullptr);
    if (!umzug.nummern.alte.empty()) nummern = umzug.nummern;
    // Perhaps it changes what a change before it has written.
    if (ergebnis == Seitentext::Ergebnis::nichtGefunden && seite.geaendert()) return;
    umzug.nummern = std::exchange(nummern, {});
    if (ergebnis != Seitentext::Ergebnis::fertig) melden(lauf, index, *wartende.front(), ergebnis);
    if (!umzuege) continue;
    if (!umzug.leer()) umzug.versteckt = seite.versteckte();
    umzug.ohnePlatz = ergebnis == Seitentext::Ergebnis::keinPlatz;
    umzug.verworfen = ergebnis != Seitentext::Ergebnis::fertig && !umzug.ohnePlatz;
    umzuege->push_back(std::move(umzug));
  }
}

}  // namespace

void reihenZerlegen(InhaltLauf& lauf, int seite) {
  if (lauf.zuVielText(*lauf.inhalt(seite).strom) || !lauf.seite(seite).griff) return;
  Schriftwahl schriften(lauf.dokument(), U"");
  Seitentext(lauf, schriften, seite).allesZerlegen();
}

void texteAendern(InhaltLauf& lauf, const std::map<int, std::vector<TextAenderung>>& aenderungen,
                  std::map<int, std::vector<Textumzug>>* umzuege) {
  std::map<int, Wartende> wartende;
  for (const auto& [seite, liste] : aenderungen)
    if (seite >= 0 && seite < lauf.seitenzahl())
      for (const TextAenderung& a : liste) wartende[seite].push_back(&a);
  std::set<const TextAenderung*> zerlegte;
  std::map<int, std::optional<int>> ueberdruckte;  // before the changes
  std::map<int, Textumzug::Nummern> nummern;       // of the lists to which the next change of each page belongs
  while (!wartende.empty()) {
    {
      Schriftwahl schriften(lauf.dokument(), alleZeichen(wartende));
      for (auto& [seite, liste] : wartende)
        seiteAendern(lauf, schriften, seite, liste, zerlegte, umzuege ? &(*umzuege)[seite] : nullptr,
                     ueberdruckte[seite], nummern[seite]);
    }
    std::erase_if(wartende, [](const auto& w) { return w.second.empty(); });
    if (!wartende.empty()) lauf.abschliessen();
  }
  if (!umzuege) return;
  // However the page was read: who is asked before a change is written looks at what it leaves.
  lauf.abschliessen();
  Schriftwahl schriften(lauf.dokument(), U"");
  for (auto& [seite, hier] : *umzuege) {
    if (std::ranges::all_of(hier, &Textumzug::verworfen) || std::ranges::any_of(hier, &Textumzug::ohnePlatz) ||
        Seitentext(lauf, schriften, seite).ueberdruckte() <= ueberdruckte[seite].value_or(0) + 1)
      continue;
    for (Textumzug& u : hier) u.ohnePlatz = !u.verworfen;  // whichever it was
    melden(lauf, seite, aenderungen.at(seite).back(), Seitentext::Ergebnis::keinPlatz);
  }
}

}  // namespace ostrel
