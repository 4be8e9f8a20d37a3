/*
 * Runs the text field that lies over a page, from opening to handing over what was typed, and
 * turns single key presses into text. Opening raises a running number, and callbacks or tasks that
 * finish later compare it, so they never act on a field opened since. Escape, a lost focus, a page
 * scrolled away and a changed tool all lead to beenden, which waits for a busy document, asks
 * annehmbar and then calls fertig or verworfen. Keys that arrive before the cursor has its place
 * are buffered and replayed. The last functions place and frame the field and its buttons.
 */
#include "widgets/anmerkungsebene/eingabe.h"

#include <cairo.h>

#include <algorithm>

#include "grund/akzente.h"
#include "grund/text.h"
#include "grund/wort.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/thema.h"

namespace ostrel {
namespace {

// The combining accent of a dead key; 0 for all other keys. They are numbered in this order.
char32_t toterAkzent(unsigned taste) {
  constexpr unsigned erste = 0xfe50;
  // The place in the list counts, not the code point: 0xfe57 - 0xfe50 = 7 gives U+0308, although
  // U+0305 is left out.
  constexpr std::u32string_view akzente =
      U"\u0300\u0301\u0302\u0303\u0304\u0306\u0307\u0308\u030A\u030B\u030C\u0327\u0328";
  return taste >= erste && taste - erste < akzente.size() ? akzente[taste - erste] : 0;
}

}  // namespace

// No value means the key is not text; an empty string means a dead key was taken and nothing is to
// be inserted yet. The accent goes behind the next letter, as Unicode wants it, so "e" and U+0301
// compose to "é".
std::optional<std::string> Anschlag::von(const Taste& t) {
  if (!t.unten || t.mods & (mod::strg | mod::alt | mod::super)) return std::nullopt;
  if (const char32_t akzent = toterAkzent(t.wert)) {
    _akzent = zeichenUtf8(akzent);
    return "";
  }
  // Without the unsigned cast, the first byte of "ä" could be negative and pass for a control
  // character. Keys without text leave here before the accent is used up, so Shift may come
  // between accent and letter.
  const unsigned char erstes = t.zeichen.empty() ? 0 : static_cast<unsigned char>(t.zeichen[0]);
  if (erstes <= 31 || erstes == 127) return std::nullopt;
  return komponiert(t.zeichen + std::exchange(_akzent, ""));
}

std::optional<std::string> Anschlag::ausDerFerne(const Taste& t) {
  const bool zusatz = t.wert == taste::altGr || (t.wert >= taste::umschaltLinks && t.wert <= 0xffee);  // Shift, Ctrl …
  if (!t.unten || zusatz) return std::nullopt;
  if (!t.mods && (t.wert == taste::rueck || t.wert == taste::entf)) return "";
  if (!t.mods && t.wert == taste::enter) return "\n";
  const auto getippt = von(t);
  if (wartet()) return getippt;
  // A space is held back until text follows: space, then "a" gives " a". Two spaces in a row still
  // give one, and a key that yields no text drops it.
  const bool leer = std::exchange(_leer, getippt == " ");
  if (!getippt || _leer) return std::nullopt;
  return (leer ? " " : "") + *getippt;
}

EingabeTeil::EingabeTeil(AnmerkungsEbene& ebene) : EbenenTeil(ebene) {
  _hoerer = fokus.hoeren([this](bool hat) { fokusGeaendert(hat); });
}
EingabeTeil::~EingabeTeil() { fokus.abmelden(_hoerer); }

void EingabeTeil::oeffnen(int seite, const std::string& inhalt, bool allesGewaehlt) {
  _seite = seite;
  _blatt = ebene.editor->eintrag(seite);
  // Makes everything still pending from an earlier opening stale.
  ++_nr;
  _hatteFokus = _wartet = _gedrueckt = false;
  _getippt.reset();
  _modus = st.modus;
  _werkzeug = st.werkzeug;
  text.beginnen(inhalt);
  text.auswaehlen(allesGewaehlt ? 0 : inhalt.size(), inhalt.size());
  fokus.nehmen();
  _sicht = ebene.editor->betrachter.hoeren([this] {
    if (offen() && !seiteDa())
      Schleife::instanz().spaeter([ich = weak_from_this(), this, nr = _nr] {
        if (ich.lock() && !vorbei(nr)) verlassenBeenden();
      });
  });
  ebene.neu();
  ebene.editor->neu();  // the button for undo
}

bool EingabeTeil::seiteDa() const {
  const auto sichtbar = ebene.editor->betrachter.sichtbareSeiten();
  return std::ranges::count(sichtbar, _seite, &SeitenAnsicht::index) > 0;
}

// Its page leaves the view and its control the window: whatever is told of first.
void EingabeTeil::verlassenBeenden() {
  _weggerollt = !seiteDa();
  // Only a press with the page still in view counts as a deliberate end.
  _unterbrochen = _weggerollt || !_gedrueckt;
  beenden();
  _unterbrochen = false;
  if (std::exchange(_weggerollt, false)) tastenZurSeite();  // or they would press buttons
}

void EingabeTeil::tastenZurSeite() const {
  const bool weg = !offen() || !seiteDa();
  if (weg && !ebeneOffen() && !Tastatur::instanz().textfeldAktiv()) ebene.editor->betrachter.fokusNehmen();
}

// What was typed waits for the end of a job that holds the document.
void EingabeTeil::beenden(bool verwerfen) {
  if (!offen()) return;
  if (!verwerfen && ebene.editor->gezeigt() && ebene.editor->beschaeftigt()) {
    // Further calls during the wait return here, so a single task does the closing.
    if (std::exchange(_wartet, true)) return;
    return starten(
        [](EingabeTeil* ich) -> Aufgabe<> {
          co_await ich->uebernehmen();
          ich->_wartet = false;
        }(this),
        shared_from_this());
  }
  const std::string inhalt = text.text();
  // Refused text leaves the field open, so callers must ask offen() afterwards. Discarding skips
  // both this check and the wait.
  if (!verwerfen && !annehmbar(inhalt)) return;
  // Marks the field as closed first: giving up the focus below calls fokusGeaendert, which must
  // find nothing open.
  const int seite = std::exchange(_seite, -1);
  _sicht.reset();
  if (fokus.hat()) fokus.abgeben();
  verwerfen ? verworfen() : fertig(seite, inhalt);
  ebene.verlassen();  // a resting mouse would show what it can place next on top of what was typed
  if (!ebene.editor->gezeigt()) return;
  ebene.neu();
  ebene.editor->neu();
}

// The buttons do what the keys do.
bool EingabeTeil::schritt(bool zurueck) {
  return offen() && !Tastatur::instanz().seitTippenGeaendert && textschritt(zurueck);
}

Aufgabe<> EingabeTeil::uebernehmen() {
  const int nr = _nr;
  if (offen()) co_await ebene.editor->frei();
  // During the wait the field may have been closed or opened anew; then this text is no longer
  // ours to take.
  if (vorbei(nr)) co_return;
  // Asked beforehand, since beenden gives the focus up.
  const bool schrieb = fokus.hat();
  _unterbrochen = true;
  beenden();
  _unterbrochen = false;
  if (schrieb) tastenZurSeite();
}

// Passes the text to merken without closing the field.
Aufgabe<> EingabeTeil::festhalten() {
  const int nr = _nr;
  if (offen()) co_await ebene.editor->frei();
  if (!vorbei(nr)) merken(_seite, text.text());
}

// Keeps what was typed, as beenden is not told to discard. The answer is true even if the field
// stays open.
bool EingabeTeil::abbrechen() {
  if (!offen()) return false;
  beenden();
  if (!offen()) ebene.editor->betrachter.fokusNehmen();
  return true;
}

void EingabeTeil::fokusGeaendert(bool hat) {
  if (!offen()) return;
  // A loss reported before the field ever had the focus must not close it.
  if (hat) _hatteFokus = true;
  if (hat || !_hatteFokus) return;
  Schleife::instanz().spaeter([ich = weak_from_this(), this, nr = _nr] {  // menus and dialogs give it back
    if (ich.lock() && !vorbei(nr) && !fokus.hat() && !ebeneOffen()) verlassenBeenden();
  });
}

// The press that takes the focus away comes here first.
void EingabeTeil::druck(const SeitenZeiger& z) {
  _druck = z.punkt;
  // Noted now because the field may be closed by the time tipp asks.
  _schrieb = _gedrueckt = offen();
  _schluckt = _schrieb && tippNurSchliessen();
}

bool EingabeTeil::tipp(const SeitenZeiger& z) {
  beenden();
  if (!std::exchange(_schluckt, false)) return false;
  ebene.doppelTipp(ebene.treffer(z.seite.index, z.punkt));  // it may be the first click of two on the next text
  return true;
}

void EingabeTeil::auswaehlenDann(std::optional<PdfPunkt> punkt, bool wort) {
  if (!offen()) return;
  // An empty string starts the buffering, no value ends it. Keys pressed before the next picture
  // are collected, then inserted at the cursor set there.
  _getippt = "";
  nachBild([ich = weak_from_this(), this, nr = _nr, punkt, wort] {
    if (!ich.lock() || vorbei(nr)) return;
    if (punkt) auswaehlenBei(*punkt, wort);
    einfuegen(std::exchange(_getippt, std::nullopt).value_or(""));
  });
}

void EingabeTeil::einfuegen(const std::string& getippt) {
  // With no mark, npos + 1 wraps to 0 and danach is the whole text. For "ab", mark, "c" everything
  // is selected and replaced by "c"; for "ab", mark, the "ab" goes in first and is then selected.
  const size_t alles = getippt.rfind(ALLES);
  const std::string danach = getippt.substr(alles + 1);
  if (alles != std::string::npos) {
    if (danach.empty()) einfuegen(getippt.substr(0, alles));  // else what follows takes its place, too
    text.auswaehlen(0, text.text().size());
  }
  if (!danach.empty()) text.einfuegen(danach);
}

void EingabeTeil::dazuTippen(const std::string& getippt) {
  if (!offen()) return;
  _getippt ? void(*_getippt += getippt) : einfuegen(getippt);
}

void EingabeTeil::auswaehlenBei(PdfPunkt punkt, bool wort) {
  const auto stelle = stelleBei(punkt);
  if (!stelle) return;
  // Where there is no word, the cursor is merely placed.
  const auto grenzen = wort ? wortGrenzen(text.text(), *stelle) : std::nullopt;
  grenzen ? text.auswaehlen(grenzen->first, grenzen->second) : text.auswaehlen(*stelle, *stelle);
}

std::optional<size_t> EingabeTeil::stelleBei(PdfPunkt punkt) const {
  const auto fenster = ebene.editor->betrachter.fensterPunkt({_seite, punkt});
  return fenster ? text.stelleBei(*fenster) : std::nullopt;
}

void EingabeTeil::steuerungGeaendert() {
  if (offen() && !st.gehaltenJetzt() && !gleichesWerkzeug()) beenden();
}

// The page may move while something is typed there, or go.
void EingabeTeil::geaendert() {
  if (!offen()) return;
  // Looked up by its identifier, as the index shifts: if page 0 is removed, index 2 becomes 1.
  // Without the page there is no place for the text, so it is discarded.
  const auto hier = ebene.editor->seiteMit(_blatt->kennung);
  if (!hier) return beenden(true);
  _seite = *hier;
  const SeitenEintragPtr vorher = std::exchange(_blatt, ebene.editor->eintrag(_seite));
  if (_blatt != vorher) blattGeaendert(*vorher, *_blatt);
}

void EingabeTeil::cursorZeigen(Rechteck r) {
  const BetrachterSteuerung& b = ebene.editor->betrachter;
  const auto s = offen() ? b.seitenAnsicht(_seite) : std::nullopt;
  const auto ecke = s ? b.fensterPunkt({_seite, s->zuPdf(Punkt{0, 0})}) : std::nullopt;
  if (!ecke) return;
  const auto fehlt = [](double von, double bis, double platz) {
    constexpr double rand = 8;
    // In a view of 500, a cursor from 480 to 500 scrolls by 8, one starting at 3 by -5. The
    // minimum keeps the start of an oversized one in view: 20 to 600 scrolls by 12, not 108.
    return von < rand ? von - rand : bis > platz - rand ? std::min(bis - platz + rand, von - rand) : 0;
  };
  // From window to view coordinates, by way of the page's corner, which is known in both.
  const double x = r.x - ecke->x + s->rechteck.x, y = r.y - ecke->y + s->rechteck.y;
  const double dx = fehlt(x, x + r.b, b.breite()), dy = fehlt(y, y + r.h, b.hoehe());
  if (dx != 0 || dy != 0) b.rollen(dx, dy);
}

FeldArt EingabeTeil::feld() {
  FeldArt art;
  art.steuerung = text;
  art.fokus = fokus;
  art.tasten = [this](const Taste& t) {
    // Selecting now would miss the keys still buffered, so a mark keeps the order.
    if (_getippt && t.ist("Strg+A")) return void(*_getippt += ALLES), true;  // the cursor comes only now
    if (tastenDazu(t)) return true;
    return t.wert == taste::escape && abbrechen();
  };
  return art;
}

bool EingabeTeil::platzTaste(const Taste& t) {
  if (t.wert != taste::tab || t.mods) return false;
  text.einfuegen("    ");
  ebene.neu();
  ebene.bewegt();
  return true;
}

bool EingabeTeil::schrittTaste(const Taste& t) {
  const bool zurueck = t.ist("Strg+Z");
  if (!zurueck && !t.ist("Strg+Y") && !t.ist("Strg+Umschalt+Z")) return false;
  // The key counts as handled either way, even if the document has no step to take.
  if (!textschritt(zurueck)) zurueck ? ebene.editor->rueckgaengig() : ebene.editor->wiederholen();
  return true;
}

// One press too many must not take a drawing: only a field that nobody has typed into lets the document take a step.
bool EingabeTeil::textschritt(bool zurueck) {
  // When no step is left, one step the other way and back shows whether the field has any history.
  // If so, the text ends up unchanged and the press is used up here.
  if (!(zurueck ? text.rueckgaengig() : text.wiederholen()))
    return zurueck ? text.wiederholen() && text.rueckgaengig() : text.rueckgaengig() && text.wiederholen();
  ebene.neu();
  ebene.bewegt();
  return true;
}

Punkt EingabeTeil::leistenort(const SeitenAnsicht& s, const Rechteck& text, double breite, double hoehe) const {
  constexpr double abstand = 4;
  // Positions are relative to the page: with the page at -100 the view starts at 100. In a view of
  // 800, a bar of 200 then starts at 700 at most; one wider than the view keeps its left end
  // visible.
  const double links = -s.rechteck.x, oben = -s.rechteck.y;  // of the view
  const double y = text.y - hoehe - abstand;
  return {std::max(links, std::min(text.x, links + ebene.editor->betrachter.breite() - breite)),
          y < oben ? text.y + text.h + abstand : y};
}

Knoten knopfreihe(Kinder knoepfe) {
  // The empty handler takes presses between the buttons, and without focus of its own the row
  // leaves it with the text field.
  return Druck({.inhalt = Zeile(std::move(knoepfe)), .bei = [] {}, .fokussierbar = false, .rolle = Rolle::gruppe});
}

Knoten feldRahmen(Farbe farbe, double breite) {
  return Malen(
             [=](cairo_t* c, double b, double h) {
               // A stroke lies half on each side of its path, so the path is inset by half the
               // width to keep the line inside.
               abgerundet(c, breite / 2, breite / 2, b - breite, h - breite, 4);
               cairo_set_line_width(c, breite);
               nehmen(c, farbe);
               cairo_stroke(c);
             },
             farbe + 1UL)
      .durchlaessig();
}

// The frame is stacked above the field and lets the pointer through to it.
Knoten feldTafel(Knoten feld, Farbe rahmen, int waagrecht, int senkrecht) {
  return Schichten({std::move(feld).rand(waagrecht, senkrecht), feldRahmen(rahmen)}).klasse("papier schatten");
}

}  // namespace ostrel
