#include "data/seiteninhalt/text/absatzsatz.h"

#include <algorithm>
#include <array>
#include <cmath>

#include <unicode/uchar.h>

#include "data/modell/text/absatz.h"
#include "data/pdf_roh/formular/feld_bilder.h"
#include "data/seiteninhalt/text/aufbaumasse.h"
#include "data/seiteninhalt/text/verlegen.h"
#include "engine/von_rechts.h"
#include "grund/text.h"

namespace ostrel {

namespace {

constexpr double SPIEL = 0.5;  // points that a line may be too long

bool vonLinks(std::optional<TextAusrichtung> a) {
  return !a || a == TextAusrichtung::links || a == TextAusrichtung::block;
}

FS_MATRIX fs(const PdfMatrix& m) { return {float(m.a), float(m.b), float(m.c), float(m.d), float(m.e), float(m.f)}; }

}  // namespace

Absatzsatz::Absatzsatz(const Werkzeug& werkzeug, const std::vector<Absatzzeile>& zeilen, const Zeilenkarte& karte,
                       const std::u32string& alt, const TextAenderung& aenderung)
    : _w(werkzeug),
      _alte(zeilen),
      _karte(karte),
      _alt(alt),
      _a(aenderung),
      _system(zeilen[0].stuecke[0].matrix),
      _linkslaeufig(linkslaeufig(alt)),
      _liestVonRechts(linkslaeufigDanach(alt, zuUtf32(aenderung.neu))),
      _nurWortlaut(nurWortlaut(aenderung, werkzeug.raum.ausrichtung)) {
  if (auto gelesen = Absatzglyphen::lesen(zeilen, _system, karte, alt.size(), _w.seite, _w.texte, _w.tafeln))
    _glyphen = std::move(*gelesen);
  masse();
}

bool Absatzsatz::andererWortlaut() const {
  constexpr int LIGATUR = 3;  // letters of the longest one
  const auto markiert = [&](const Textstueck& s) {
    return !_w.seite.strom->objekte[size_t(s.index)].textmarken.empty();
  };
  if (_glyphen.vonZeichen.empty())
    return std::ranges::any_of(_alte, [&](const Absatzzeile& z) { return std::ranges::any_of(z.stuecke, markiert); });
  return std::ranges::any_of(_glyphen.glyphen,
                             [&](const Absatzglyphe& g) { return g.zeichen > LIGATUR && markiert(*g.quelle); });
}

bool Absatzsatz::nurWortlaut(const TextAenderung& a, TextAusrichtung alte) {
  if (a.groesse || a.farbe || a.schriftGeaendert() || a.zeilenabstand || a.unterstrichen || a.durchgestrichen ||
      a.mitEinzug() || a.mitHochTief() || a.silbentrennung)
    return false;
  return a.ausrichtung.value_or(TextAusrichtung::links) == alte;
}

void Absatzsatz::masse() {
  const Textstueck& erstes = _alte[0].stuecke[0];
  if (_glyphen.zeilen.empty())  // only the lines are known
    for (const Absatzzeile& z : _alte) {
      const PdfRechteck r = _system.rahmen(z.stuecke);
      _glyphen.zeilen.push_back({r.links, r.rechts, z.stuecke[0].matrix.dann(_system.hin).f});
    }
  const std::vector<Absatzglyphen::Zeile>& z = _glyphen.zeilen;
  _box = _system.rahmen(_alte[0].stuecke);
  for (const Absatzzeile& alte : _alte) _box = _box.vereint(_system.rahmen(alte.stuecke));
  _links = std::min(_box.links, _w.raum.links);
  // Lines that are justified end where the longest one did.
  const bool buendig = _a.ausrichtung == TextAusrichtung::block && _alte.size() > 1;
  _rand = buendig ? _box.rechts : std::max(_box.rechts, _w.raum.rechts);
  for (const Absatzglyphen::Zeile& alte : z) {  // with the white beside the letters
    _links = std::min(_links, alte.links);
    _rand = std::max(_rand, alte.rechts);
  }
  // Something stands beside the last line, over which the others reach, or a long word reaches out of a justified
  // column.
  if ((!buendig || _w.raum.ausrichtung == TextAusrichtung::block) && _w.raum.rechts < _box.rechts - 1)
    _rand = _w.raum.rechts;
  if (_a.groesse && erstes.groesse > 0) _faktor = *_a.groesse / erstes.groesse;
  _abstand = z.size() > 1 ? z[0].grundlinie - z[1].grundlinie : 0;
  if (z.size() == 1) _abstand = _w.listenabstand > 0 ? _w.listenabstand : fruehererAbstand();
  if (!(_abstand > 0)) _abstand = _w.abstand;
  if (!(_abstand > 0)) _abstand = 1.2 * erstes.groesse;
  const bool eigener = _a.zeilenabstand.value_or(0) > 0 && erstes.groesse > 0;
  _abstand = (eigener ? erstes.groesse * *_a.zeilenabstand : _abstand) * _faktor;
  _grundlinienBleiben = !eigener && _faktor == 1 && !_a.mitEinzug();
  _leer = ueblicheLuecke() * _faktor;
  constexpr double ENGSTE = 0.75;  // of the usual gap: narrower ones are no example
  _engste = std::max(_engste, ENGSTE * _leer);
  randMessen();
}

// That of the lines that the text had before it was shortened to one; 0: unknown.
double Absatzsatz::fruehererAbstand() const {
  constexpr double UEBLICH = 1.1, ENGSTER = 0.95;  // font sizes
  const double groesse = _alte[0].stuecke[0].groesse, zeilen = std::round(_w.darueber / (UEBLICH * groesse));
  return zeilen > 0 && _w.darueber > ENGSTER * groesse * zeilen ? _w.darueber / zeilen : 0;
}

double Absatzsatz::ersteswort(size_t altzeile) const {
  double von = 1e9, bis = -1e9;
  for (size_t i = _karte.anfang(altzeile); i < _alt.size() && !trenntWoerter(_alt[i]); ++i)
    if (const int g = _glyphen.vonZeichen[i]; g >= 0) {
      von = std::min(von, _glyphen.glyphen[size_t(g)].x);
      bis = std::max(bis, _glyphen.glyphen[size_t(g)].x + _glyphen.glyphen[size_t(g)].breite);
    }
  return std::max(0.0, bis - von);
}

// A line ends where the next word had no room.
void Absatzsatz::randMessen() {
  if (_linkslaeufig || !vonLinks(_w.raum.ausrichtung) || _glyphen.vonZeichen.empty()) return;
  for (size_t k = 1; k < _alte.size(); ++k) {
    const double ende = _glyphen.zeilen[k - 1].rechts + _leer + ersteswort(k) - 2 * SPIEL;
    if (!_karte.getrennt(k - 1) && ende > _box.rechts) _rand = std::min(_rand, ende);
  }
}

// As wide as the font has it, when it has one.
std::optional<double> Absatzsatz::leerzeichen() {
  const Textstueck& s = _alte[0].stuecke[0];
  const Malobjekt& o = _w.seite.strom->objekte[size_t(s.index)];
  const auto codes = o.schrift->breitenSicher ? _w.tafeln.codes(s, U" ") : std::nullopt;
  if (!codes || codes->front().empty()) return {};
  const double breite = o.schrift->breite(o.schrift->code(codes->front(), 0)) / 1000 * o.grad;
  const double aus = std::hypot(o.zeile.a, o.zeile.b) * (breite + o.textstand.zeichenabstand);
  return aus > 0.15 * s.groesse && aus < 0.7 * s.groesse ? std::optional(aus) : std::nullopt;
}

double Absatzsatz::ueblicheLuecke() {
  std::vector<double> luecken, letzte;
  const Absatzglyphe* davor = nullptr;
  int leerraum = 0;
  for (size_t i = 0; i < _glyphen.vonZeichen.size(); ++i) {
    const int g = _glyphen.vonZeichen[i];
    if (g < 0) {
      ++leerraum;
      continue;
    }
    const Absatzglyphe& hier = _glyphen.glyphen[size_t(g)];
    const bool hinterPunkten = i > 2 && _alt[i - 2] == U'.' && _alt[i - 3] == U'.';  // that lead to a price
    if (davor && leerraum == 1 && davor->zeile == hier.zeile && davor->anhang.empty() && _alt[i] != U'.' &&
        !hinterPunkten) {
      luecken.push_back(hier.x > davor->x ? hier.x - davor->x - davor->breite : davor->x - hier.x - hier.breite);
      if (hier.zeile + 1 == int(_alte.size())) letzte.push_back(luecken.back());
    }
    davor = &hier;
    leerraum = 0;
  }
  const double groesse = _alte[0].stuecke[0].groesse;
  for (std::vector<double>* liste : {&luecken, &letzte})
    std::erase_if(*liste, [&](double l) { return l < 0.1 * groesse || l > groesse; });
  if (luecken.empty()) return 0.278 * groesse;
  _engste = *std::ranges::min_element(luecken);
  if (_w.raum.ausrichtung == TextAusrichtung::block && _alte.size() > 1) {  // only short last lines are not stretched
    const bool kurz = _glyphen.zeilen.back().rechts < _box.rechts - 0.5 * groesse;
    if (!kurz || letzte.empty())
      return leerzeichen().value_or(std::clamp(0.25 * groesse, _engste, std::max(_engste, 0.3 * groesse)));
    luecken = std::move(letzte);
  }
  const auto mitte = luecken.begin() + long((luecken.size() - 1) / 2);
  std::ranges::nth_element(luecken, mitte);
  return *mitte;
}

// ---------------------------------------------------------------- lines

bool Absatzsatz::setzen(size_t abZeile) {
  _ab = abZeile;
  _danach = _alte.size();
  const bool verzeichnis = fuehrtZurZahl();
  constexpr double ZELLE = 12;  // font sizes: in what is narrower, a long word rather reaches over its edge
  const double spalte = rand() - _links, groesse = _alte[0].stuecke[0].groesse * _faktor;
  const bool teilbar = !verzeichnis && !_linkslaeufig && spalte > ZELLE * groesse;
  const Satzwoerter::Rahmen rahmen{.seite = _w.seite,
                                   .tafeln = _w.tafeln,
                                   .schriften = _w.schriften,
                                   .glyphen = _glyphen,
                                   .karte = _karte,
                                   .alt = _alt,
                                   .aenderung = _a,
                                   .erstes = _alte[0].stuecke[0],
                                   .faktor = _faktor,
                                   .leer = _leer,
                                   .spalte = teilbar ? spalte + SPIEL : HUGE_VAL,
                                   .gedehnt = _alte.size() > 1 && (_w.raum.ausrichtung == TextAusrichtung::block ||
                                                                   _a.ausrichtung == TextAusrichtung::block),
                                   .vonRechts = _liestVonRechts,
                                   .verzeichnis = verzeichnis,
                                   .platz = rand() - _links + SPIEL};
  auto woerter = Satzwoerter(rahmen).bilden(_ab == 0 ? 0 : _karte.anfang(_ab));
  if (!woerter) return false;
  _woerter = std::move(*woerter);
  if (verzeichnis) punkteAusgleichen(0, _alte.size() == 1 ? _glyphen.zeilen[0].rechts - _glyphen.zeilen[0].links : 0);
  const bool halten = !verzeichnis && _alte.size() == 1 && !_linkslaeufig && !_a.mitEinzug() &&
                      vonLinks(_w.raum.ausrichtung) && vonLinks(_a.ausrichtung);
  const bool gehalten = !halten || spaltenHalten();
  umbrechen();
  if (verzeichnis && _danach == _alte.size() && (_zeilen.size() > 1 || _alte.size() > 1)) {
    Zeile& letzte = _zeilen.back();
    punkteAusgleichen(letzte.von, _glyphen.zeilen.back().rechts - anfang(letzte, _zeilen.size() - 1));
    letzte.bis = _woerter.size();
  }
  zurReihe();
  if (_tiefer != 0 && abZeile > 0) {  // the lines before move, too
    _zeilen.clear();
    return setzen(0);
  }
  _passt = gehalten || _zeilen.size() > 1;
  draengen();
  return true;
}

// Spreadsheets have the cells of a row end, or stand, at one height. With fewer lines a text would stay above its row,
// where it seems to belong to the one before.
void Absatzsatz::zurReihe() {
  constexpr double DANEBEN = 0.4;  // font sizes
  _tiefer = 0;
  const double bisher = _glyphen.zeilen.back().grundlinie, spiel = DANEBEN * _alte[0].stuecke[0].groesse;
  if (!_w.reihe || bisher > *_w.reihe + spiel) return;
  const double hoeher = bisher - wachstum() + _w.darueber - *_w.reihe;
  _tiefer = (hoeher > spiel ? hoeher : 0) - _w.darueber;
  if (std::fabs(_tiefer) < SPIEL) _tiefer = 0;
}

// An entry of a table of contents, of a price list. One of several lines has its number at the end.
bool Absatzsatz::fuehrtZurZahl() const {
  constexpr size_t ZAHL = 16;  // characters: "ab 1.250,00 EUR"
  const std::string neu = _a.neuText();
  if (!istVerzeichniszeile(zuUtf8(_alt)) || !istVerzeichniszeile(neu)) return false;
  const std::string danach = neu.substr(std::min(neu.size(), neu.rfind("...")));
  return _alte.size() == 1 || (danach.find_first_of("0123456789") != danach.npos && utf16Laenge(danach) < ZAHL);
}

// The dots before the number give way, so that all words from this one on take so much room. Where there is none for
// them, few are left.
void Absatzsatz::punkteAusgleichen(size_t ab, double ganze) {
  constexpr size_t WENIGSTE = 4;  // three are an ellipsis: the next change would not know the entry
  const auto nurPunkte = [](const Satzwort& w) {
    return !w.schrift && !w.glyphen.empty() && w.text.find_first_not_of(U'.') == w.text.npos;
  };
  size_t bis = _woerter.size();
  while (bis > ab && !nurPunkte(_woerter[bis - 1])) --bis;
  size_t von = bis;
  while (von > ab && nurPunkte(_woerter[von - 1])) --von;
  if (von == bis || (von == 0 && _alte.size() == 1 && _zeilen.empty())) return;
  std::vector<double> orte;
  double x = 0;
  for (size_t i = von; i < bis; ++i) {
    if (i > von) x += _woerter[i].luecke;
    for (const Absatzglyphe& g : _woerter[i].glyphen) orte.push_back(x + g.x);
    x += _woerter[i].breite;
  }
  const double bisher = orte.size() < 2 ? 0 : (orte.back() - orte[0]) / double(orte.size() - 1);
  size_t ende = bis;  // a new entry can stand below
  while (ende < _woerter.size() && _woerter[ende].umbrueche == 0) ++ende;
  double frei = ganze - breite(ab, von) - breite(bis, ende);
  if (bis < ende) frei -= _woerter[bis].luecke;
  Satzwort& punkte = _woerter[von];
  const Absatzglyphe einer = punkte.glyphen[0];
  double schritt = std::max(bisher, einer.breite);
  if (!(bisher > 0)) return;
  frei = std::max(frei, double(WENIGSTE - 1) * schritt + einer.breite);
  const size_t anzahl = std::max(WENIGSTE, size_t((frei - einer.breite) / schritt) + 1);
  schritt = std::min(schritt, (frei - einer.breite) / double(anzahl - 1));
  punkte.text.assign(anzahl, U'.');
  punkte.glyphen.assign(anzahl, einer);
  for (size_t i = 0; i < anzahl; ++i) punkte.glyphen[i].x = double(i) * schritt;
  punkte.breite = double(anzahl - 1) * schritt + einer.breite;
  punkte.luecke = frei - punkte.breite;
  _woerter.erase(_woerter.begin() + long(von) + 1, _woerter.begin() + long(bis));
}

// Some programs write a whole row of a table as one text: its cells stay in their columns as long as there is room.
// Answers whether all do.
bool Absatzsatz::spaltenHalten() {
  bool alle = true;
  const double em = _alte[0].stuecke[0].groesse, engste = mass::VOR_SPALTE * em;
  const auto antwort = [&](size_t i) {  // "☐ yes  ☐ no" has no columns: the next answer makes way
    return i + 1 < _woerter.size() && _woerter[i + 1].luecke < mass::WORTLUECKE * em &&
           istAnkreuzzeichen(_woerter[i].text) && !istAnkreuzzeichen(_woerter[i + 1].text);
  };
  double x = _glyphen.zeilen[0].links;
  for (size_t i = 0; i < _woerter.size(); ++i) {
    Satzwort& w = _woerter[i];
    const bool spalte = w.folgt || (w.alt && w.leerraum > 1);  // also behind a new word
    if (i > 0 && spalte && w.altesLinks && w.luecke > mass::WORTLUECKE * em) {
      const double frei = w.altesLinks->x - x;
      w.luecke = std::max(frei, engste);
      alle = alle && (frei > engste - SPIEL || antwort(i));
    }
    x += (i > 0 ? w.luecke : 0) + w.breite;
  }
  return alle;
}

// At the end of the page the lines stand closer, as far as they can be read, and so they do where all below them has
// no room to make way.
void Absatzsatz::draengen() {
  const double groesse = _alte[0].stuecke[0].groesse * _faktor, tief = 0.25 * groesse, engster = 1.02 * groesse;
  const size_t weitere = _zeilen.size() + _alte.size() - _danach - 1;
  if (wachstum() <= 0.5 || weitere == 0) return;
  const auto abstandBis = [&](double ende) { return (grundlinie(0) - ende) / double(weitere); };
  double abstand = HUGE_VAL;
  if (grundlinie(weitere) - tief < _w.fuss) abstand = abstandBis(_w.fuss + tief);
  _passt = _passt && abstand >= engster;
  if (_a.platz != Textplatz::ueblich) abstand = std::min(abstand, abstandBis(_glyphen.zeilen.back().grundlinie));
  if (abstand < HUGE_VAL) _gedraengt = std::max(abstand, engster);
}

// Where an entry of a list goes on that had one line: below its words, not below its sign. Dates ("14. Juli") and signs
// that were typed with a blank have no such indent.
double Absatzsatz::haengend() const {
  const double links = _glyphen.zeilen[0].links;
  const size_t ende = _alt.find(' '), wort = _alt.find_first_not_of(' ', ende);
  if (_glyphen.vonZeichen.empty() || ende == 0 || wort == _alt.npos ||
      !istListenzeichen(std::u32string_view(_alt).substr(0, ende)))
    return links;
  const int z = _glyphen.vonZeichen[ende - 1], w = _glyphen.vonZeichen[wort];
  if (z < 0 || w < 0) return links;
  const Absatzglyphe &zeichen = _glyphen.glyphen[size_t(z)], &erste = _glyphen.glyphen[size_t(w)];
  const double luecke = erste.x - zeichen.x - zeichen.breite;
  return luecke > mass::ZEICHENLUECKE * _alte[0].stuecke[0].groesse ? erste.x : links;
}

// Where all lines of a paragraph but the first one begin.
double Absatzsatz::folgende() const {
  return _glyphen.zeilen.size() > 1 ? _glyphen.zeilen[1].links : _w.raum.folge.value_or(haengend());
}

// Who adds an entry to a list types its sign, too: that stands below those of the others. Nothing: this word begins
// none.
std::optional<double> Absatzsatz::eintragsanfang(size_t wort) const {
  const Satzwort& w = _woerter[wort];
  if (w.umbrueche == 0 || w.altzeile >= 0 || _linkslaeufig || !istListenzeichen(w.text)) return {};
  if (_w.zeichen) return _w.zeichen;
  const double links = _glyphen.zeilen[0].links;
  const bool wieErstes = istListenzeichen(std::u32string_view(_alt).substr(0, _alt.find(U' ')));
  return wieErstes || folgende() > links + SPIEL ? std::optional(links) : std::nullopt;
}

// … and its words below theirs.
void Absatzsatz::eintraegeAusrichten() {
  for (size_t i = 0; i + 1 < _woerter.size(); ++i)
    if (const auto links = eintragsanfang(i); links && _woerter[i + 1].umbrueche == 0)
      _woerter[i + 1].luecke = std::max(_woerter[i + 1].luecke, folgende() - *links - _woerter[i].breite);
}

double Absatzsatz::anfang(const Zeile& zeile, size_t nummer) const {
  const std::vector<Absatzglyphen::Zeile>& z = _glyphen.zeilen;
  if (!vonLinks(_w.raum.ausrichtung) && vonLinks(_a.ausrichtung) && !_a.mitEinzug())
    return _box.links;  // where the old lines began says nothing
  const bool neuerAbsatz = zeile.von == 0 ? _ab == 0 : _woerter[zeile.von].umbrueche > 0;
  if (_a.mitEinzug()) return (neuerAbsatz ? z[0].links + _a.einzugErsteZeile : folgende()) + _a.einzugLinks;
  if (nummer == 0) return z[_ab].links;
  if (const auto links = eintragsanfang(zeile.von)) return *links;
  const int alte = _woerter[zeile.von].altzeile;
  if (neuerAbsatz && alte >= 0) return z[size_t(alte)].links;
  // In a book each paragraph has its first line indented.
  const bool eingerueckt = z[0].links > folgende() + mass::OHNE_EINZUG * _alte[0].stuecke[0].groesse;
  return neuerAbsatz && eingerueckt && !_linkslaeufig && _alte.size() > 1 ? z[0].links : folgende();
}

// Words behind a photo are lost: new lines end before it.
double Absatzsatz::randVorBild(size_t nummer) const {
  const double em = _alte[0].stuecke[0].groesse, y = grundlinie(nummer) + mass::MITTE * em;
  double aus = rand();
  for (const PdfRechteck& b : _w.bilder)
    if (b.unten < y + mass::MITTE * em && b.oben > y - mass::MITTE * em)
      aus = std::min(aus, b.links - mass::VOR_BILD * em);
  return aus;
}

// The right edge of a line; the first one is indented there when it reads from the right.
double Absatzsatz::ende(size_t nummer) const {
  return _alte.size() == 1 || _linkslaeufig ? (nummer == 0 ? _glyphen.zeilen[_ab].rechts : _box.rechts) : rand();
}

// Where lines that read from the right end, at most. Justified ones end where the longest did.
double Absatzsatz::linkerRand() const {
  return _a.ausrichtung == TextAusrichtung::block && _alte.size() > 1 ? _box.links : _links;
}

double Absatzsatz::grundlinie(size_t nummer) const {
  const std::vector<Absatzglyphen::Zeile>& z = _glyphen.zeilen;
  if (_gedraengt) return z[_ab].grundlinie - _tiefer - _a.abstandDavor - double(nummer) * *_gedraengt;
  if (!_grundlinienBleiben) return z[0].grundlinie - _tiefer - _a.abstandDavor - double(nummer) * _abstand;
  const size_t k = _ab + nummer;
  return (k < z.size() ? z[k].grundlinie : z.back().grundlinie - double(k + 1 - z.size()) * _abstand) - _tiefer;
}

double Absatzsatz::breite(size_t von, size_t bis) const {
  double x = 0;
  for (size_t i = von; i < bis; ++i) x += (i > von ? _woerter[i].luecke : 0) + _woerter[i].breite;
  return x;
}

size_t Absatzsatz::zeilenende(size_t von, double frei) const {
  const bool block = _a.ausrichtung == TextAusrichtung::block;
  double x = _woerter[von].breite, enger = 0;
  size_t bis = von + 1;
  for (; bis < _woerter.size() && _woerter[bis].umbrueche == 0; ++bis) {
    const Satzwort& w = _woerter[bis];
    x += w.luecke + w.breite;
    if (block && w.leerraum > 0) enger += 0.12 * _leer;  // justified lines can draw their words closer
    if (x > frei + SPIEL + enger) break;
  }
  const bool mitten = bis < _woerter.size() && _woerter[bis].umbrueche == 0;
  size_t anfang = bis;
  while (mitten && anfang > von && _woerter[anfang].haftet) --anfang;
  if (anfang > von) {
    bis = anfang;
  } else if (mitten) {  // an amount alone rather comes closer to the cell beside it than to lose its unit
    constexpr double NAEHER = mass::VOR_TEXT - mass::VOR_SPALTE;
    size_t ganz = bis;
    while (ganz < _woerter.size() && _woerter[ganz].haftet && _woerter[ganz].umbrueche == 0) ++ganz;
    if (_alte.size() == 1 && breite(von, ganz) <= frei + NAEHER * _alte[0].stuecke[0].groesse * _faktor) bis = ganz;
  }
  while (mitten && bis > von + 1 && _woerter[bis - 1].geteilt &&
         breite(von, bis) + _woerter[bis - 1].strichbreite > frei + SPIEL + enger)
    --bis;
  return bis;
}

// Whether this word begins an old line, and all from here on is as it was.
bool Absatzsatz::abHierAlt(size_t wort) const {
  if (!_nurWortlaut || _geteilt || _woerter[wort].altzeile < 0 || !_woerter[wort].alt || !_woerter.back().letztes)
    return false;
  return std::all_of(_woerter.begin() + long(wort) + 1, _woerter.end(),
                     [](const Satzwort& w) { return w.alt && w.folgt; });
}

// A line that begins as an old one ends where that did, if its words need not stand closer than they did anywhere.
size_t Absatzsatz::altesZeilenende(size_t von, double frei) const {
  const int alte = _woerter[von].altzeile;
  if (!_nurWortlaut || alte < 0) return von;
  bool gleich = _woerter[von].alt;
  double enger = 0;
  size_t i = von + 1;
  for (; i < _woerter.size() && _woerter[i].umbrueche == 0; ++i) {
    const Satzwort& w = _woerter[i];
    if (w.altzeile == alte + 1) {
      const double strich = _woerter[i - 1].geteilt ? _woerter[i - 1].strichbreite : 0;
      return gleich || breite(von, i) + strich <= frei + SPIEL + enger ? i : von;
    }
    gleich = gleich && w.alt && w.folgt;
    if (w.leerraum > 0 && _a.ausrichtung == TextAusrichtung::block) enger += std::max(0.0, _leer - _engste);
  }
  const bool letzte = size_t(alte) + 1 == _alte.size();
  return letzte && kuerzer(von, i) > -0.4 * _alte[0].stuecke[0].groesse ? i : von;
}

// How much less room these words need than the old line that begins with them.
double Absatzsatz::kuerzer(size_t von, size_t bis) const {
  double weniger = 0;
  for (const Absatzglyphe& g : _glyphen.glyphen)
    if (g.zeile == _woerter[von].altzeile && g.zeichen > 0) weniger += g.breite * _faktor;
  for (size_t i = von; i < bis; ++i) weniger -= _woerter[i].breite;
  return weniger;
}

// Whether the writer ended the line before this old one, and not its width: the lines of an address can look like those
// of a paragraph. `davor`: how much narrower that line is now.
bool Absatzsatz::gewollt(int altzeile, double davor) const {
  constexpr double KNAPP = 0.3;  // font sizes
  constexpr size_t KURZWORT = 6;
  const size_t anfang = _karte.anfang(size_t(altzeile));
  if (!_nurWortlaut || _linkslaeufig || _a.ausrichtung == TextAusrichtung::block || _glyphen.vonZeichen.empty() ||
      _karte.getrennt(size_t(altzeile) - 1))
    return false;
  const std::u32string_view alt(_alt);
  std::u32string_view oben = alt.substr(0, anfang);
  while (!oben.empty() && trenntWoerter(oben.back())) oben.remove_suffix(1);
  const std::u32string_view letztes = oben.substr(oben.find_last_of(U' ') + 1);
  const bool offen = letztes.empty() || letztes.ends_with(U',') || letztes.ends_with(U'-') ||
                     (letztes.size() < KURZWORT && std::ranges::all_of(letztes, u_islower));
  if (offen || u_islower(UChar32(alt[anfang]))) return false;
  const Absatzglyphen::Zeile& zeile = _glyphen.zeilen[size_t(altzeile) - 1];
  const double groesse = _alte[0].stuecke[0].groesse;
  if (zeile.rechts - zeile.links + _leer + ersteswort(size_t(altzeile)) + KNAPP * groesse < _box.breite())
    return true;                                // it had room
  constexpr std::ptrdiff_t SATZ = 5, LANG = 8;  // blanks: no address has such lines
  const std::u32string_view davorige = oben.substr(_karte.anfang(size_t(altzeile) - 1));
  const bool satzende = std::u32string_view(U".!?").find(letztes.back()) != std::u32string_view::npos ||
                        std::ranges::any_of(std::array{U". ", U"! ", U"? "},
                                            [&](const char32_t* z) { return davorige.find(z) != davorige.npos; });
  if (std::ranges::count(davorige, U' ') >= (satzende ? SATZ : LANG)) return false;
  // Cells are no running text: in doubt each line is one.
  const auto umgebrochen = [&](const Textstueck& s) {
    return std::ranges::any_of(platzmarken(*_w.seite.strom, _w.seite.strom->objekte[size_t(s.index)]),
                               [](const Platzmarke& m) { return m.nummer == 0; });
  };
  return !_w.laufend && davor >= 0 && std::ranges::none_of(_alte[size_t(altzeile)].stuecke, umgebrochen);
}

void Absatzsatz::umbrechen() {
  _geteilt = std::any_of(_woerter.begin() + 1, _woerter.end(), [](const Satzwort& w) { return w.umbrueche > 0; });
  if (_geteilt) eintraegeAusrichten();
  for (size_t w = 0; w < _woerter.size();) {
    if (w > 0 && abHierAlt(w)) {
      _danach = size_t(_woerter[w].altzeile);
      return;
    }
    for (int i = 1; i < _woerter[w].umbrueche; ++i) _zeilen.push_back({w, w, true});  // empty ones
    Zeile z{w, w};
    const size_t nummer = _zeilen.size();
    // A line of its own that reads from the right takes the room on its other side when it needs it.
    const double frei = _linkslaeufig
                            ? (_alte.size() == 1 ? std::max(rand(), ende(nummer)) : ende(nummer)) - linkerRand()
                            : randVorBild(nummer) - (vonLinks(_a.ausrichtung) ? anfang(z, nummer) : _links);
    const bool hinterBild = !_linkslaeufig && randVorBild(nummer) < rand() && _woerter[w].altzeile != int(_ab + nummer);
    const size_t altes = hinterBild ? w : altesZeilenende(w, frei);
    const bool gleich =
        altes > w && kuerzer(w, altes) < 0.5 * _alte[0].stuecke[0].groesse;  // no other word may come up
    z.bis = gleich ? altes : std::max(zeilenende(w, frei), altes);
    for (size_t i = w + 1; i < z.bis; ++i) {
      const int alte = _woerter[i].altzeile;
      if (alte <= 0) continue;
      const Absatzglyphen::Zeile& davor = _glyphen.zeilen[size_t(alte) - 1];
      if (gewollt(alte, davor.rechts - davor.links - breite(w, i))) z.bis = i;
    }
    z.ende = z.bis == _woerter.size() || _woerter[z.bis].umbrueche > 0;
    _zeilen.push_back(z);
    w = z.bis;
  }
}

// What stands behind a line that the writer has ended is another text, and opens by itself.
int Absatzsatz::teil(size_t nummer) const {
  return _geteilt ? int(std::count_if(_zeilen.begin(), _zeilen.begin() + long(nummer),
                                      [](const Zeile& z) { return z.ende; }))
                  : 0;
}

// What these words tell the next reader (aufbaumarken.h), the innermost mark first.
std::vector<std::string> Absatzsatz::marken(int teil, const Malobjekt& quelle) const {
  std::vector<std::string> aus;
  if (_hoehe) aus.push_back(_hoehe->anfang());
  const std::optional<Lesemarke> alt = lesemarke(*_w.seite.strom, quelle);
  if (!alt && teil == 0) return aus;
  Lesemarke neu = alt.value_or(Lesemarke());
  if (teil > 0) {
    neu.unter = teil > 1 ? _neuerText + teil - 2 : neu.absatz;
    neu.absatz = _neuerText + teil - 1;
  }
  neu.ausrichtung = int(_a.ausrichtung.value_or(_w.raum.ausrichtung));
  neu.breite = _rand - _links;
  if (neu != alt) aus.push_back(neu.anfang());
  return aus;
}

// Whether the line holds the same words in the same place as the old one.
bool Absatzsatz::bleibt(size_t nummer) const {
  const Zeile& z = _zeilen[nummer];
  const int alte = int(_ab + nummer);
  if (!_nurWortlaut || _tiefer != 0 || teil(nummer) > 0 || (_gedraengt && nummer > 0) || z.von == z.bis ||
      _woerter[z.von].altzeile != alte || !_woerter[z.von].alt)
    return false;
  for (size_t i = z.von + 1; i < z.bis; ++i)
    if (!_woerter[i].alt || !_woerter[i].folgt || _woerter[i].altzeile >= 0) return false;
  if (z.bis == _woerter.size()) return _woerter[z.bis - 1].letztes;
  return _woerter[z.bis].altzeile == alte + 1 && _woerter[z.bis].folgt;
}

PdfRechteck Absatzsatz::bereich() const {
  PdfRechteck r = _box;
  r.rechts = std::max(r.rechts, _rechts);
  r.links = std::min(r.links, _neuesLinks);
  return r;
}

PdfRechteck Absatzsatz::neuerBereich() const {
  PdfRechteck r{_neuesLinks, _box.unten - wachstum(), _rechts, _box.oben};
  for (size_t k = 0; k < _alte.size(); ++k) {
    if (k >= _ab && k < _danach && !(k - _ab < _zeilen.size() && bleibt(k - _ab))) continue;
    r.links = std::min(r.links, _glyphen.zeilen[k].links);
    r.rechts = std::max(r.rechts, _glyphen.zeilen[k].rechts);
  }
  return r;
}

double Absatzsatz::wachstum() const {
  const size_t uebrige = _alte.size() - _danach;
  size_t letzte = _zeilen.size() + uebrige;
  while (uebrige == 0 && letzte > 1 && _zeilen[letzte - 1].von == _zeilen[letzte - 1].bis) --letzte;
  return _glyphen.zeilen.back().grundlinie - grundlinie(letzte - 1);
}

// ---------------------------------------------------------------- writing

// Text processors paint the background of a word or a line right before it, often behind the words of the line above.
void Absatzsatz::stellenFinden() {
  constexpr double DUENN = 1.5;  // points: a rule hides nothing
  const std::vector<Malobjekt>& objekte = _w.seite.strom->objekte;
  int erste = int(objekte.size()), letzte = -1;
  for (size_t k = _ab; k < _danach; ++k)
    for (const Textstueck& s : _alte[k].stuecke) {
      erste = std::min(erste, s.index);
      letzte = std::max(letzte, s.index);
    }
  PdfRechteck bereich = _box;
  bereich.unten = std::min(bereich.unten, bereich.unten - wachstum());
  for (int i = letzte; i > erste; --i) {
    const Malobjekt& o = objekte[size_t(i)];
    if (o.art == Malart::text || (o.art == Malart::pfad && !o.fuellung)) continue;
    const PdfRechteck r = _system.hin.rahmen(o.grenzen);
    if (std::min(r.breite(), r.hoehe()) < DUENN || !r.schneidet(bereich)) continue;
    _ueber = i;
    return;
  }
}

// Each word goes where those stood that it came from: programs read the text in the file's order, and screen readers
// by the marks around it. Not inside a mark that says something else in place of what it holds.
int Absatzsatz::stelle(const Textstueck& quelle) const {
  const std::vector<Malobjekt>& objekte = _w.seite.strom->objekte;
  const auto marken = [&](int i) {  // but texts that stand in for what they hold, as joined letters have them
    std::vector<std::string_view> aus;
    for (const Malobjekt::Marke& m : objekte[size_t(i)].offen)
      if (const std::string_view text = _w.seite.strom->text(m.ort);
          !istAufbaumarke(text) && std::ranges::none_of(objekte[size_t(i)].textmarken, [&](int t) {
            return _w.seite.strom->textmarken[size_t(t)].von == m.ort.von;
          }))
        aus.push_back(text);
    return aus;
  };
  const std::vector<std::string_view> seine = marken(quelle.index);
  const size_t bis = std::max(_danach, _ab + 1);  // where all old lines stay, the new ones stand before the first
  const size_t hier = std::min(_ab + _nummer, bis - 1);
  std::vector<size_t> zeilen;  // from this one up, then down
  for (size_t k = hier + 1; k-- > _ab;) zeilen.push_back(k);
  for (size_t k = hier + 1; k < bis; ++k) zeilen.push_back(k);
  int letzte = -1;
  for (const size_t k : zeilen) {
    int aus = -1;
    for (const Textstueck& s : _alte[k].stuecke) {
      letzte = std::max(letzte, s.index);
      if (s.index > _ueber && objekte[size_t(s.index)].textmarken.empty() && marken(s.index) == seine)
        aus = std::max(aus, s.index);
    }
    if (aus >= 0) return aus;
  }
  while (letzte < int(objekte.size()) && !objekte[size_t(letzte)].textmarken.empty()) ++letzte;
  return letzte < int(objekte.size()) ? letzte : InhaltLauf::ZUOBERST;
}

// Whether the last letter before this word is an Arabic one, be it in the line above: "08:00-20:00" is two numbers
// then.
bool Absatzsatz::hinterArabischen(size_t wort) const {
  const auto letzter = [](std::u32string_view text) {
    const auto c = std::find_if(text.rbegin(), text.rend(),
                                [](char32_t z) { return buchstabeVonLinks(z) || buchstabeVonRechts(z); });
    return c == text.rend() ? 0 : u_charDirection(UChar32(*c)) == U_RIGHT_TO_LEFT_ARABIC ? 1 : -1;
  };
  for (size_t i = wort; i > 0; --i) {
    if (_woerter[i].umbrueche > 0) return false;
    if (const int art = letzter(_woerter[i - 1].text)) return art > 0;
  }
  return _woerter[0].umbrueche == 0 && letzter(std::u32string_view(_alt).substr(0, _karte.anfang(_ab))) > 0;
}

// The words of a line from left to right, also where some of them read the other way.
std::vector<Absatzsatz::Platz> Absatzsatz::sichtfolge(const Zeile& zeile) const {
  constexpr size_t KEINS = size_t(-1);
  std::u16string text;
  std::vector<size_t> woerter;  // that each character belongs to
  if (_liestVonRechts && hinterArabischen(zeile.von)) text = u"\u0627 ", woerter = {KEINS, KEINS};
  for (size_t i = zeile.von; i < zeile.bis; ++i) {
    if (i > zeile.von && _woerter[i].leerraum > 0) text += u' ', woerter.push_back(i);
    for (const char32_t c : _woerter[i].text) text += c < 0x10000 ? char16_t(c) : u'a', woerter.push_back(i);
  }
  if (text.size() > 1 && text.back() == u'-' && buchstabeVonLinks(text[text.size() - 2]))
    text.back() = u'a';  // "Berlin-Mitte" goes on in the next line
  std::vector<Platz> aus;
  if (!_liestVonRechts && std::ranges::none_of(text, buchstabeVonRechts)) {
    for (size_t i = zeile.von; i < zeile.bis; ++i) aus.push_back({i, &_woerter[i], _woerter[i].luecke});
    return aus;
  }
  std::set<size_t> da;
  const Satzwort* luecke = nullptr;
  for (const size_t ort : vonLinksNachRechts(text, _liestVonRechts)) {
    if (woerter[ort] == KEINS) continue;
    const Satzwort& wort = _woerter[woerter[ort]];
    if (text[ort] == u' ')
      luecke = &wort;
    else if (da.insert(woerter[ort]).second)
      aus.push_back({woerter[ort], std::exchange(luecke, nullptr)});
  }
  wieVorher(aus);
  for (size_t i = 1; i < aus.size(); ++i) {
    if (aus[i].luecke) aus[i].weite = aus[i].luecke->luecke;
    if (const auto alte = alteLuecke(_woerter[aus[i - 1].wort], _woerter[aus[i].wort])) aus[i].weite = *alte;
  }
  return aus;
}

// Words that nothing has changed stay in the order in which they stood, by whatever rules that came about.
void Absatzsatz::wieVorher(std::vector<Platz>& folge) const {
  std::map<double, std::vector<size_t>> alte;  // by their line
  for (size_t i = 0; i < folge.size(); ++i)
    if (const Satzwort& w = _woerter[folge[i].wort]; w.alt && w.altesLinks) alte[w.altesLinks->y].push_back(i);
  for (const auto& [_, plaetze] : alte) {
    std::vector<size_t> woerter;
    for (const size_t i : plaetze) woerter.push_back(folge[i].wort);
    std::ranges::stable_sort(woerter, {}, [&](size_t i) { return _woerter[i].altesLinks->x; });
    for (size_t i = 0; i < woerter.size(); ++i) folge[plaetze[i]].wort = woerter[i];
  }
}

// How far apart they stood, if they were neighbours. Justified lines say nothing.
std::optional<double> Absatzsatz::alteLuecke(const Satzwort& links, const Satzwort& rechts) const {
  const bool gedehnt = _w.raum.ausrichtung == TextAusrichtung::block && _alte.size() > 1;
  if (gedehnt || links.schrift || !links.alt || !rechts.alt || !links.altesLinks || !rechts.altesLinks ||
      links.altesLinks->y != rechts.altesLinks->y)
    return {};
  const double von = links.altesLinks->x + links.breite / _faktor, bis = rechts.altesLinks->x;
  const bool dazwischen = std::ranges::any_of(_glyphen.glyphen, [&](const Absatzglyphe& g) {
    const double mitte = g.x + g.breite / 2;
    return g.zeichen > 0 && g.zeile == int(links.altesLinks->y) && mitte > von && mitte < bis;
  });
  return dazwischen ? std::nullopt : std::optional((bis - von) * _faktor);
}

namespace {
// The glyphs of a word with letters that run to the left as pages have them: from left to right. Marks go with the
// letter that they stand on.
std::vector<Absatzglyphe> sichtbareFolge(std::vector<Absatzglyphe> glyphen) {
  std::vector<double> letter;
  for (const Absatzglyphe& g : glyphen)
    if (g.breite > 0) letter.push_back(g.x);
  // Points begin near their letter, a little before or behind it, and are written first.
  const auto ort = [&](const Absatzglyphe& g) {
    const auto traeger = std::ranges::min_element(letter, {}, [&](double x) { return std::fabs(x - g.x); });
    return std::pair(g.breite > 0 || traeger == letter.end() ? g.x : *traeger, g.breite > 0);
  };
  std::ranges::stable_sort(glyphen, {}, ort);
  return glyphen;
}
}  // namespace

void Absatzsatz::schreiben(const Zeile& zeile, size_t nummer) {
  if (zeile.von == zeile.bis) return;
  _nummer = nummer;
  const double y = grundlinie(nummer);
  std::vector<Platz> folge = sichtfolge(zeile);
  const Satzwort& letztes = _woerter[zeile.bis - 1];
  const bool strich = letztes.geteilt && !zeile.ende;
  int dehnbare = 0;
  const auto istLeer = [&](size_t i) { return folge[i].luecke && folge[i].luecke->leerraum > 0; };
  for (size_t i = 1; i < folge.size(); ++i) dehnbare += istLeer(i);
  const auto laenge = [&] {
    double aus = strich ? letztes.strichbreite : 0;
    for (size_t i = 0; i < folge.size(); ++i) aus += _woerter[folge[i].wort].breite + (i > 0 ? folge[i].weite : 0);
    return aus;
  };
  double ganze = laenge();
  if (_linkslaeufig && _alte.size() > 1 && ganze > ende(nummer) - linkerRand()) {  // wide old gaps give way
    for (Platz& p : folge)
      if (p.luecke) p.weite = std::min(p.weite, p.luecke->luecke);
    ganze = laenge();
  }
  const double links = anfang(zeile, nummer);
  const TextAusrichtung ausrichtung = _a.ausrichtung.value_or(TextAusrichtung::links);
  double x = links, dehnung = 0;
  if (ausrichtung == TextAusrichtung::zentriert) x = (_links + _a.einzugLinks + rand() - ganze) / 2;
  if (ausrichtung == TextAusrichtung::rechts || (_linkslaeufig && ausrichtung != TextAusrichtung::zentriert))
    x = _linkslaeufig ? std::max(_links, ende(nummer) - ganze) : ende(nummer) - ganze;
  else if (_liestVonRechts && _alte.size() > 1 && ausrichtung != TextAusrichtung::zentriert)  // a translation
    x = std::max(links, rand() - ganze);
  if (ausrichtung == TextAusrichtung::block && !zeile.ende && dehnbare > 0) {
    constexpr double ENGER = 0.25;  // of the usual gap
    x = _linkslaeufig ? linkerRand() : links;
    double rechts = _linkslaeufig ? ende(nummer) : randVorBild(nummer);
    // An old line that reaches behind a photo goes on doing so: its words would be pushed onto each other.
    if (!_linkslaeufig && ganze > rechts - x + 2 * SPIEL + ENGER * _leer * dehnbare) rechts = rand();
    dehnung = (rechts - x - ganze) / dehnbare;
    if (_linkslaeufig) dehnung = std::max(dehnung, -ENGER * _leer);
  }

  const double von = x;
  // Programs that read the marked text alone see no line ends.
  const bool leerAmEnde = !zeile.ende && !strich && !_linkslaeufig && _woerter[zeile.bis].leerraum > 0;
  std::vector<Absatzglyphe> glyphen;
  for (size_t i = 0; i < folge.size(); ++i) {
    const Satzwort& w = _woerter[folge[i].wort];
    if (i > 0) {
      const Absatzglyphe* fest = folge[i].luecke ? folge[i].luecke->fest : nullptr;
      if (fest) {
        glyphen.push_back(*fest);
        glyphen.back().x = x;
      }
      x += folge[i].weite + (istLeer(i) ? dehnung : 0);
      if (istLeer(i) && !fest && !glyphen.empty()) glyphen.push_back({.x = x, .zeichen = -1});  // for a blank
    }
    const bool mitStrich = strich && &w == &letztes;
    // Letter by letter where each is known: a rule below a word ends before its comma.
    const bool einzeln =
        !w.schrift && w.glyphen.size() == w.alte.size() && w.text.size() == w.alte.size() && !linkslaeufig(w.text);
    for (size_t k = 0; _w.wege && k < w.alte.size(); ++k) {
      const double anfang = einzeln ? w.glyphen[k].x : 0, breite = einzeln ? w.glyphen[k].breite : w.breite - w.kaesten;
      _w.wege->zeichen(size_t(w.alte[k]), x + anfang, x + anfang + breite, y, _faktor, !einzeln);
    }
    if (w.schrift) {  // an object that reached over it would hide it from whoever looks for the line
      glyphenSchreiben(std::exchange(glyphen, {}), y);
      const bool leer = (i + 1 < folge.size() ? istLeer(i + 1) : leerAmEnde) && !linkslaeufig(w.text);
      wortSchreiben(w, w.gemalt() + (mitStrich ? "-" : leer ? " " : ""), x, y);
    }
    const bool nachLinks = linkslaeufig(w.text) || (!w.glyphen.empty() && w.glyphen.front().x > w.glyphen.back().x);
    std::vector<Absatzglyphe> wort = nachLinks ? sichtbareFolge(w.glyphen) : w.glyphen;
    if (mitStrich) wort.insert(wort.end(), w.strich.begin(), w.strich.end());
    for (Absatzglyphe& g : wort) {
      g.x += x;
      glyphen.push_back(std::move(g));
    }
    x += w.breite + (mitStrich ? w.strichbreite : 0);
  }
  if (leerAmEnde && !glyphen.empty()) glyphen.push_back({.x = x, .zeichen = -1});
  glyphenSchreiben(glyphen, y);
  linien(*_woerter[zeile.von].quelle, von, x, y);
  _rechts = std::max(_rechts, x);
  _neuesLinks = std::min(_neuesLinks, von);
}

// A line typed below an entry of a list is the next one. Who types a sign of its own means that one, and who leaves a
// line free has ended the list.
void Absatzsatz::listenpunktDazu(const Zeile& zeile, size_t nummer) {
  if (_w.listenpunkt.empty() || zeile.von == zeile.bis) return;
  const Satzwort& erstes = _woerter[zeile.von];
  if (erstes.umbrueche != 1 || istListenzeichen(erstes.text) ||
      std::any_of(_woerter.begin(), _woerter.begin() + long(zeile.von),
                  [](const Satzwort& w) { return w.umbrueche > 1; }))
    return;
  _nummer = nummer;
  const PdfPunkt weg =
      _system.zurueck.punkt(0, grundlinie(nummer) - _glyphen.zeilen[0].grundlinie - _w.listenpunktHoeher);
  const Inhaltsstrom& strom = *_w.seite.strom;
  const int ort = stelle(*erstes.quelle);
  const Malobjekt* dort = ort == InhaltLauf::ZUOBERST ? nullptr : &strom.objekte[size_t(ort)];
  for (const int i : _w.listenpunkt) {
    const Malobjekt& o = strom.objekte[size_t(i)];
    std::string neu = stueck(strom, o, {.davor = inhaltMatrix(PdfMatrix::verschiebung(weg.x, weg.y))});
    if (std::optional<Lesemarke> m = lesemarke(strom, o)) {  // a text of its own, as the other one
      m->absatz = _neuerText + int(_zeilen.size() + nummer);
      neu = inEbenen({m->anfang()}, std::move(neu));
    }
    _w.lauf.umbau(_w.seite.index).stuecke[ort].push_back(inMarkenVon(strom, o, dort, std::move(neu)));
  }
}

// Shadows first, each as a whole: the letters lie on top, and readers find the text in one piece.
void Absatzsatz::glyphenSchreiben(const std::vector<Absatzglyphe>& glyphen, double y) {
  std::map<const Textstueck*, std::set<int>> ebenen;  // of each text those below it, in the order of painting
  for (const Absatzglyphe& g : glyphen)
    if (g.ueber) ebenen[g.ueber].insert(g.quelle->index);
  if (ebenen.empty()) return laufSchreiben(glyphen, y);
  size_t tiefste = 0;
  for (const auto& [oben, unten] : ebenen) tiefste = std::max(tiefste, unten.size());
  const auto ebene = [&](const Absatzglyphe& g) {
    if (!g.ueber) return size_t(0);
    const std::set<int>& unten = ebenen[g.ueber];
    return size_t(std::distance(unten.find(g.quelle->index), unten.end()));
  };
  for (size_t e = tiefste + 1; e-- > 0;) {
    std::vector<Absatzglyphe> lauf;
    std::ranges::copy_if(glyphen, std::back_inserter(lauf),
                         [&](const Absatzglyphe& g) { return !g.quelle || ebene(g) == e; });
    laufSchreiben(lauf, y);
  }
}

// Whether a new colour is meant for it, too: bold letters are painted twice in one colour, shadows keep theirs.
bool Absatzsatz::eigeneFarbeFuer(const Absatzglyphe& g) const {
  if (!g.ueber) return true;
  std::array<unsigned, 4> a{}, b{};
  FPDFPageObj_GetFillColor(g.quelle->objekt, &a[0], &a[1], &a[2], &a[3]);
  FPDFPageObj_GetFillColor(g.ueber->objekt, &b[0], &b[1], &b[2], &b[3]);
  return a == b;
}

void Absatzsatz::balkenSchreiben(const Absatzglyphe& balken, double y) {
  const Inhaltsstrom& strom = *_w.seite.strom;
  const Malobjekt& o = strom.objekte[size_t(balken.balken)];
  const double x = _system.hin.rahmen(o.grenzen).links, alte = _glyphen.zeilen[size_t(balken.zeile)].grundlinie;
  const PdfMatrix weg = _system.hin.dann(PdfMatrix::verschiebung(balken.x - x, y - alte)).dann(_system.zurueck);
  _w.lauf.umbau(_w.seite.index)
      .stuecke[stelle(*balken.quelle)]
      .push_back(stueck(strom, o, {.davor = inhaltMatrix(weg)}));
}

// Neighbours that come from one object, or look the same, become one object again.
void Absatzsatz::laufSchreiben(const std::vector<Absatzglyphe>& glyphen, double y) {
  const Inhaltsstrom& strom = *_w.seite.strom;
  for (size_t i = 0; i < glyphen.size();) {
    const Absatzglyphe& erste = glyphen[i];
    if (!erste.quelle || erste.balken >= 0) {
      if (erste.quelle) balkenSchreiben(erste, y);
      ++i;
      continue;
    }
    const Malobjekt& o = _w.seite.strom->objekte[size_t(erste.quelle->index)];
    const double ts = std::hypot(o.zeile.a, o.zeile.b) * o.grad / 1000 * _faktor;
    const auto leer = _w.tafeln.codes(*erste.quelle, U" ");
    std::vector<Glyphe> lauf;
    double x = erste.x;
    bool leerraum = false;
    const auto leerSchreiben = [&] {
      if (!std::exchange(leerraum, false) || !leer || leer->front().empty()) return;
      const InhaltSchrift::Code wert = o.schrift->code(leer->front(), 0);
      const double tw = wert.wert == ' ' && wert.bytes == 1 ? o.textstand.wortabstand : 0;
      const double weiter = -o.schrift->breite(wert) - (o.textstand.zeichenabstand + tw) * 1000 / o.grad;
      lauf.push_back({.code = leer->front(), .weiter = weiter});
      x -= weiter * ts;
    };
    for (; i < glyphen.size(); ++i) {
      const Absatzglyphe& g = glyphen[i];
      if (!g.quelle) {
        leerraum = true;
        continue;
      }
      if (g.quelle != erste.quelle || g.balken >= 0 || std::fabs(g.y - erste.y) > 0.01) break;
      leerSchreiben();
      const double luecke = std::round((x - g.x) / ts * 1000) / 1000;
      lauf.push_back({.code = g.code, .weiter = g.weiter, .luecke = std::fabs(luecke) < 0.01 ? 0 : luecke});
      x -= (lauf.back().luecke + g.weiter) * ts;
    }
    const bool ganz = !o.textmarken.empty() && std::ranges::equal(lauf, o.glyphen, {}, &Glyphe::code, &Glyphe::code);
    if (!ganz) leerSchreiben();  // narrow gaps alone do not tell readers where a word ends
    std::string befehl = mitGlyphen(o, lauf, 0);
    if (ganz) befehl = mitTextmarke(_w.lauf, _w.seite, o, std::move(befehl));
    const PdfPunkt alt = o.zeile.punkt(0, 0), neu = _system.zurueck.punkt(erste.x, y + erste.y);
    const PdfMatrix weg{_faktor, 0, 0, _faktor, neu.x - _faktor * alt.x, neu.y - _faktor * alt.y};
    std::string gesetzt =
        stueck(strom, o,
               {.davor = inhaltMatrix(weg),
                .eigen = _w.lauf.mitgehendeMuster(_w.seite, o, weg) + (eigeneFarbeFuer(erste) ? eigeneFarbe(o) : ""),
                .befehl = std::move(befehl),
                .ohneSchnitt = true});
    const int ort = stelle(*erste.quelle);
    const Malobjekt* dort = ort == InhaltLauf::ZUOBERST ? nullptr : &strom.objekte[size_t(ort)];
    _w.lauf.umbau(_w.seite.index)
        .stuecke[ort]
        .push_back(inMarkenVon(strom, o, dort, inEbenen(marken(teil(_nummer), o), std::move(gesetzt))));
  }
}

std::string Absatzsatz::eigeneFarbe(const Malobjekt& o) {
  if (!_a.farbe) return "";
  const std::string farbe = pdfFarbe(*_a.farbe);
  const bool umriss = o.textstand.modus == 1 || o.textstand.modus == 2;
  std::string aus = farbe + " rg" + (umriss ? " " + farbe + " RG" : "");
  const double deckkraft = (*_a.farbe >> 24) / 255.0;
  if (deckkraft == 1) return aus;
  PdfWert zustand = PdfWert::dict();
  zustand.setzen("/ca", deckkraft);
  return aus + " " +
         ressourceDazu(_w.lauf.roh(), _w.lauf.ressourcen(_w.seite.index), "/ExtGState", std::move(zustand)) + " gs";
}

void Absatzsatz::neuDazu(Objekte objekte, const Textstueck& quelle) {
  unsigned r = 0, g = 0, b = 0, deckkraft = 255;
  FPDFPageObj_GetFillColor(quelle.objekt, &r, &g, &b, &deckkraft);
  fuellen(objekte, _a.farbe.value_or(deckkraft << 24 | r << 16 | g << 8 | b));
  const int ort = stelle(quelle);
  _neue.push_back({std::move(objekte), &quelle, teil(_nummer), ort, _w.lauf.platzhalten(_w.seite.index, ort)});
}

void Absatzsatz::neuesEinfuegen() {
  if (_neue.empty()) return;
  const std::shared_ptr<const Inhaltsstrom> strom = _w.seite.strom;
  std::vector<InhaltLauf::Blattteil> teile;
  for (const Neues& n : _neue) {
    const Malobjekt& o = strom->objekte[size_t(n.quelle->index)];
    const auto huelle = [strom, &o, ort = n.stelle, marken = marken(n.teil, o)](std::string neu) {
      const Malobjekt* dort = ort == InhaltLauf::ZUOBERST ? nullptr : &strom->objekte[size_t(ort)];
      return inMarkenVon(*strom, o, dort, inEbenen(marken, inEbenen(ebenenUm(*strom, o), std::move(neu))));
    };
    const std::string farbe = _a.farbe ? "" : farbbefehle(*strom, o.farbeFuellung);  // as it stands in the content
    teile.push_back({n.stelle, n.platz, int(n.objekte.size()), farbe, huelle});
  }
  _w.lauf.einfuegen(_w.seite.index, std::move(teile), [&](FPDF_DOCUMENT, FPDF_PAGE blatt) {
    for (Neues& n : _neue)
      for (ObjektGriff& o : n.objekte) FPDFPage_InsertObject(blatt, o.release());
  });
}

void Absatzsatz::wortSchreiben(const Satzwort& wort, std::string_view text, double x, double y) {
  Schrift::Zeile satz = laufSetzen(*wort.schrift, text, wort.grad);
  PdfMatrix ort = wort.quelle->matrix;
  const PdfPunkt anfang = _system.zurueck.punkt(x, y);
  ort.e = anfang.x;
  ort.f = anfang.y;
  transformieren(satz.objekte, fs(ort));
  neuDazu(std::move(satz.objekte), *wort.quelle);
}

void Absatzsatz::linien(const Textstueck& quelle, double von, double bis, double y) {
  if (!_a.unterstrichen && !_a.durchgestrichen) return;
  Schrift::Zeile linien{{}, bis - von};
  linienDazu(linien, _a.unterstrichen, _a.durchgestrichen, quelle.groesse * _faktor, 1);
  const PdfPunkt anfang = _system.zurueck.punkt(von, y);
  PdfMatrix ort = _system.zurueck;
  ort.e = anfang.x;
  ort.f = anfang.y;
  transformieren(linien.objekte, fs(ort));
  neuDazu(std::move(linien.objekte), quelle);
}

void Absatzsatz::verschieben(const Absatzzeile& zeile, double hoch) {
  const PdfPunkt weg = _system.zurueck.punkt(0, hoch);
  for (const Textstuecke* stuecke : {&zeile.stuecke, &zeile.zeichen})
    for (const Textstueck& s : *stuecke)
      verlegen(_w.lauf, _w.seite, s.index, PdfMatrix::verschiebung(weg.x, weg.y),
               _hoehe ? std::vector{*_hoehe} : std::vector<Platzmarke>());
}

// Lines that stay as they are tell it, too: the others may go one day.
void Absatzsatz::hoeheMerken(const std::set<size_t>& bleibende, std::set<int>& beruehrte) {
  InhaltUmbau& umbau = _w.lauf.umbau(_w.seite.index);
  for (size_t k = 0; k < _danach && _hoehe; ++k) {
    if (k >= _ab && !bleibende.contains(k)) continue;
    for (const Textstueck& s : _alte[k].stuecke) {
      const Malobjekt& o = _w.seite.strom->objekte[size_t(s.index)];
      if (!o.textmarken.empty()) continue;  // the innermost mark has to tell what such letters say
      const InhaltOrt ort{o.befehl.von, o.befehl.bis};
      umbau.ersatz.push_back({ort, inEbenen({_hoehe->anfang()}, std::string(_w.seite.strom->text(ort)) + " ")});
      beruehrte.insert(s.index);
    }
  }
}

std::set<int> Absatzsatz::eintragen() {
  std::set<int> beruehrte;
  if (_alte.size() > 1 || _zeilen.size() > 1)
    _hoehe = Platzmarke{.weg = wachstum(), .naht = _tiefer, .richtung = _alte[0].stuecke[0].richtung};
  InhaltUmbau& umbau = _w.lauf.umbau(_w.seite.index);
  const auto merken = [&](const Absatzzeile& zeile) {
    for (const Textstuecke* stuecke : {&zeile.stuecke, &zeile.zeichen})
      for (const Textstueck& s : *stuecke) beruehrte.insert(s.index);
  };
  for (size_t k = _danach; k < _alte.size(); ++k) {
    const double hoch = grundlinie(_zeilen.size() + k - _danach) - _glyphen.zeilen[k].grundlinie;
    if (_w.wege) _w.wege->zeile(k, hoch);
    if (std::fabs(hoch) < 0.01) continue;
    merken(_alte[k]);
    verschieben(_alte[k], hoch);
  }
  std::set<size_t> bleibende;
  for (size_t i = 0; i < _zeilen.size(); ++i)
    if (bleibt(i)) bleibende.insert(_ab + i);
  for (size_t k = 0; _w.wege && k < _danach; ++k)
    if (k < _ab || bleibende.contains(k)) _w.wege->zeile(k, 0);
  for (size_t k = _ab; k < _danach; ++k) {
    merken(_alte[k]);
    if (bleibende.contains(k)) continue;
    for (const Textstueck& s : _alte[k].stuecke) umbau.weg.insert(s.index);
    if (_glyphen.vonZeichen.empty()) continue;  // signs have not been set anew
    for (const Textstueck& s : _alte[k].zeichen) umbau.weg.insert(s.index);
  }
  for (const Absatzglyphe& g : _glyphen.glyphen) {
    const size_t k = size_t(g.zeile);
    if (g.balken < 0 || k < _ab || bleibende.contains(k)) continue;
    beruehrte.insert(g.balken);
    const double hoch = k < _danach ? 0 : grundlinie(_zeilen.size() + k - _danach) - _glyphen.zeilen[k].grundlinie;
    const PdfPunkt weg = _system.zurueck.punkt(0, hoch);
    if (k < _danach)
      umbau.weg.insert(g.balken);
    else if (std::fabs(hoch) > 0.01)
      verlegen(_w.lauf, _w.seite, g.balken, PdfMatrix::verschiebung(weg.x, weg.y));
  }
  hoeheMerken(bleibende, beruehrte);
  stellenFinden();
  if (_geteilt && _w.neuerText) {
    _neuerText = *_w.neuerText;
    *_w.neuerText += 2 * int(_zeilen.size());  // with signs of a list
  }
  for (size_t i = 0; i < _zeilen.size(); ++i) {
    if (bleibende.contains(_ab + i)) continue;
    listenpunktDazu(_zeilen[i], i);
    schreiben(_zeilen[i], i);
  }
  neuesEinfuegen();
  return beruehrte;
}

}  // namespace ostrel
