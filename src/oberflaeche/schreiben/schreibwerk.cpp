/*
 * Turns keys, pointer and input methods into changes of a text in a shared kern, and paints it
 * with Pango. What is typed, pasted or deleted goes through ersetzen(von, bis, text), which limits
 * it, writes it to kern, drops the lines with veraltet() and reports once, later, through
 * meldenSpaeter(). Code that needs lines calls setzen() first. Offsets are UTF-8 bytes at the
 * start of a character; kern->von is the end of the selection that stays, kern->bis the one that
 * moves and carries the cursor. Uncommitted text of an input method stays in vorlaeufig, outside
 * kern.
 */
#include "oberflaeche/schreiben/schreibwerk.h"

#include <algorithm>
#include <cmath>

#include "grund/akzente.h"
#include "grund/kamm.h"
#include "grund/text.h"
#include "grund/wort.h"
#include "l10n/sprache.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/kern/abgleich.h"
#include "oberflaeche/kern/flaeche.h"
#include "oberflaeche/kern/tastatur_kern.h"
#include "oberflaeche/kern/zeigerwerk.h"
#include "oberflaeche/kern/zugang.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/schreiben/feldmenue.h"
#include "oberflaeche/thema.h"

namespace ostrel {
namespace {

constexpr size_t PUNKT = 3;  // bytes of the sign that stands for hidden letters

// Steps over one byte and then over the continuation bytes behind it (10xxxxxx). In "aöb" it goes
// from 1 to 3; at the end it stays there.
size_t naechstesZeichen(const std::string& s, size_t i) {
  if (i < s.size()) ++i;
  while (i < s.size() && (static_cast<unsigned char>(s[i]) & 0xC0) == 0x80) ++i;
  return i;
}
// Marks count as letters, so an accent stored apart does not split a word. At the end of the text
// the closing zero is read, which is no letter.
bool buchstabe(const std::string& s, size_t i) {
  const gunichar z = g_utf8_get_char(s.c_str() + i);
  return g_unichar_isalnum(z) || g_unichar_ismark(z);
}

// The end must not lie before the start: g_utf8_strlen takes a negative length as "up to the
// zero".
size_t zeichenzahl(const std::string& s, size_t von, size_t bis) {
  return size_t(g_utf8_strlen(s.c_str() + von, static_cast<gssize>(bis - von)));
}

// Where the letter begins that an accent at the start of `text` joins, when it is typed or pasted alone.
size_t traegerVon(const std::string& davor, const std::string& text) {
  const auto verbindet = [](const char* s) { return *s && g_unichar_ismark(g_utf8_get_char(s)); };
  size_t ab = davor.size();
  if (!verbindet(text.c_str())) return ab;
  // Goes back one character at least, and on while that is a mark itself, down to the letter
  // bearing them all. With "ae" in front and a lone accent typed, 2 becomes 1, and ersetzen()
  // joins the accent to the "e".
  do {
    ab = vorigesZeichen(davor, ab);
  } while (ab > 0 && verbindet(davor.c_str() + ab));
  return ab;
}

}  // namespace

// A newline is no blank here; those who ask treat it apart.
bool leerzeichen(char c) { return c == ' ' || c == '\t'; }

// Goes back until a byte begins a character. In "aö" from 3, byte 2 is a continuation and byte 1
// is not, so the answer is 1; 0 stays 0.
size_t vorigesZeichen(const std::string& s, size_t i) {
  while (i > 0 && (static_cast<unsigned char>(s[--i]) & 0xC0) == 0x80) {
  }
  return i;
}

Schreibwerk::~Schreibwerk() { freigeben(); }

// Takes new rules and answers whether the text has to be taken up anew. Without a controller in
// the rules the field keeps the kern it has, so its text outlasts new rules; only a field that has
// none yet gets an empty one.
bool Schreibwerk::regelnSetzen(SchreibRegeln neu) {
  _r = std::move(neu);
  zweckSetzen();
  const auto text = _r.steuerung ? _r.steuerung.kern() : kern ? kern : TextSteuerung().kern();
  const bool anderer = text != kern || !text->ziel;  // another field may have had the text meanwhile
  if (anderer) {
    // Takes back just its own entry: the text may belong to another field by now, which must keep
    // it.
    if (kern && kern->ziel == this) kern->ziel = nullptr;
    kern = text;
    kern->ziel = this;
  }
  const auto griff = _r.fokus ? _r.fokus->kern() : nullptr;
  // Enters itself again even in the same handle if that has lost its element, for instance because
  // another field has withdrawn from it.
  if (griff != _griff || (_griff && !_griff->element)) {
    if (_griff) _griff->austragen(*this);
    _griff = griff;
    if (_griff) _griff->eintragen(*this);
  }
  return anderer;
}

// Undoes what regelnSetzen() entered elsewhere. The running selection is stopped too, as its
// callback uses this field.
void Schreibwerk::ende() {
  _weiter.anhalten();
  if (kern && kern->ziel == this) kern->ziel = nullptr;
  if (_griff) _griff->austragen(*this);
  freigeben();
}

// May be called twice, from ende() and from the destructor: the second time _im is null. The
// handlers carry this field as their data and are cut before the reference is given up, since
// others may hold one as well. Those on the window end with _im, to which g_signal_connect_object
// ties them.
void Schreibwerk::freigeben() {
  zeilen.clear();
  if (!_im) return;
  g_signal_handlers_disconnect_by_data(_im, this);
  gtk_im_context_set_client_window(_im, nullptr);
  g_clear_object(&_im);
}

void Schreibwerk::veraltet() {
  zeilen.clear();
  neuOrdnen();
  neuMalen();
}

// Not by its own keys: undone, or chosen beside it. Screen readers hear whole words.
void Schreibwerk::textZeigen(const std::string& vorher) {
  veraltet();
  if (!fokus || _r.verdeckt) return;
  const std::string& jetzt = kern->text;
  const auto trennt = [](char c) { return c == ' ' || c == '\n'; };
  const size_t kurz = std::min(vorher.size(), jetzt.size());
  // Counts equal bytes from both sides without letting the two parts overlap, then widens the rest
  // to whole words. From "ein Haus hier" to "ein Hase hier", 6 bytes agree in front and 5 behind;
  // going back to the blank makes it 4, and "Haus" and "Hase" are read out. This also mends a cut
  // inside a character, as neither separator occurs in one.
  size_t von = 0, hinten = 0;  // what is the same before and behind the change
  while (von < kurz && vorher[von] == jetzt[von]) ++von;
  while (hinten < kurz - von && vorher[vorher.size() - hinten - 1] == jetzt[jetzt.size() - hinten - 1]) ++hinten;
  while (von > 0 && !trennt(jetzt[von - 1])) --von;
  while (hinten > 0 && !trennt(jetzt[jetzt.size() - hinten])) --hinten;
  aenderungVorlesen(*this, von, vorher.substr(von, vorher.size() - von - hinten),
                    jetzt.substr(von, jetzt.size() - von - hinten));
}

// Shows a selection without handing it to other programs, which auswahlSetzen() does. The ends may
// come in either order; bis gets the cursor.
void Schreibwerk::auswahlZeigen(size_t von, size_t bis) {
  kern->von = von, kern->bis = bis;
  // The remembered column belongs to a run of steps up and down; zeilenweise() sets it again after
  // its own move.
  _spalte.reset();
  cursorBewegt();
  neuMalen();
  if (fokus) cursorVorlesen(*this);
}

// The text as it is laid out, with the uncommitted part at the cursor. One byte replaces one byte,
// so offsets before the cursor hold for kern->text too.
std::string Schreibwerk::gezeigt() const {
  std::string s = kern->text;
  std::replace(s.begin(), s.end(), '\0', ' ');  // Pango would stop there
  return vorlaeufig.empty() ? s : s.insert(std::min(kern->bis, s.size()), vorlaeufig);
}

// Underlines the part of the uncommitted text that lies in the piece from von on, counted from
// that piece's start. With the cursor at 10, 4 bytes uncommitted and a piece from 8 with 20 bytes,
// it marks 2 to 6. The list takes over the attribute.
void Schreibwerk::vorlaeufigesMarken(PangoAttrList* angaben, size_t von, size_t laenge) const {
  if (vorlaeufig.empty()) return;
  const size_t ab = std::max(kern->bis, von), bis = std::min(kern->bis + vorlaeufig.size(), von + laenge);
  if (ab >= bis) return;
  PangoAttribute* strich = pango_attr_underline_new(PANGO_UNDERLINE_SINGLE);
  strich->start_index = guint(ab - von), strich->end_index = guint(bis - von);
  pango_attr_list_insert(angaben, strich);
}

// ---------------------------------------------------------------- painting

void Schreibwerk::malen(cairo_t* c, double, double) {
  setzen();
  const auto [hoch, tief] = hoehen();
  const auto [von, bis] = std::minmax(kern->von, kern->bis);
  cairo_save(c);
  cairo_translate(c, versatz.x, versatz.y);
  double links = 0, oben = 0, rechts = 0, unten = 0;
  // Asked after the translation, so the clip is in the same coordinates as the lines. Two line
  // heights to spare keep letters that reach beyond their line.
  cairo_clip_extents(c, &links, &oben, &rechts, &unten);
  const double zeile = hoch + tief;
  const auto zuSehen = [&](const Feldzeile& z) { return z.y + 2 * zeile > oben && z.y - 2 * zeile < unten; };
  if (fokus && von != bis) {
    // The rectangles of all lines gather in one path and are filled once; filled one by one, the
    // translucent colour would double where they overlap.
    Thema::nehmen(c, Farbrolle::sekundaer, 0.35);
    for (const Feldzeile& z : zeilen)
      if (zuSehen(z)) auswahlMalen(c, z, von, bis);
    cairo_fill(c);
  }
  const uint32_t farbe = schriftfarbe();
  if (!zeilen.empty() && kern->text.empty() && vorlaeufig.empty()) {
    // Halves the opacity and keeps the colour: 0xFF202020 becomes 0x7F202020.
    nehmen(c, (farbe & 0xFFFFFF) | (farbe >> 25) << 24);
    platzhalterMalen(c);
  }
  for (const Feldzeile& z : zeilen) {
    if (!zuSehen(z)) continue;
    nehmen(c, farbe);
    cairo_save(c);
    cairo_translate(c, z.x, z.y);
    // Squeezes the line from its own start. Every way between x and a byte has to reckon with the
    // same factor, as xVon() and inZeile() do.
    cairo_scale(c, z.enger, 1);
    pango_cairo_show_layout_line(c, zeileVon(z));
    cairo_restore(c);
  }
  if (fokus && !_r.nurLesen) cursorMalen(c);
  cairo_restore(c);
}

// Adds rectangles to the path and leaves the filling to malen(). Where writing directions mix, one
// selection falls into several pieces of a line, each given as a start and an end.
void Schreibwerk::auswahlMalen(cairo_t* c, const Feldzeile& z, size_t von, size_t bis) const {
  if (z.bis < von || z.von > bis) return;
  const auto [hoch, tief] = hoehen();
  int* stuecke = nullptr;
  int n = 0;
  pango_layout_line_get_x_ranges(zeileVon(z), imSatz(z, von), imSatz(z, bis), &stuecke, &n);
  // The ranges count from the layout's edge, and so does the line: it is the only one.
  for (int i = 0; i < n; ++i)
    cairo_rectangle(c, z.x + pango_units_to_double(stuecke[2 * i]) * z.enger, z.y - hoch,
                    pango_units_to_double(stuecke[2 * i + 1] - stuecke[2 * i]) * z.enger, hoch + tief);
  g_free(stuecke);
}

void Schreibwerk::cursorMalen(cairo_t* c) {
  if (zeilen.empty()) return;
  // While text is uncommitted, the cursor stands inside it, so its offset there is added to the
  // place in kern.
  const size_t byte = kern->bis + _vorlaeufigOrt;
  const Feldzeile& z = zeilen[zeileMit(byte)];
  const auto [hoch, tief] = hoehen();
  const double x = std::round(xVon(z, byte));
  nehmen(c, schriftfarbe() | 0xff000000);
  cairo_rectangle(c, x - 0.5, z.y - hoch, 2, hoch + tief);
  cairo_fill(c);
  if (!_im) return;
  // Tells the input method where the cursor is, so that its list of suggestions can open beside
  // it.
  const Rechteck r = cursorImFenster();
  const GdkRectangle ort{int(r.x), int(r.y), int(r.b), int(r.h)};
  gtk_im_context_set_cursor_location(_im, &ort);
}

// Needs at least one line. A turned field can make the width or height negative: a quarter turn
// may bring 1 by 20 to -20 by 1. Hence the smaller corner and the absolute sizes.
Rechteck Schreibwerk::cursorImFenster() const {
  const size_t byte = kern->bis + _vorlaeufigOrt;
  const Feldzeile& z = zeilen[zeileMit(byte)];
  const auto [hoch, tief] = hoehen();
  double links = versatz.x + std::round(xVon(z, byte)), oben = versatz.y + z.y - hoch, breite = 1, hoehe = hoch + tief;
  const cairo_matrix_t m = lage();
  cairo_matrix_transform_point(&m, &links, &oben);
  cairo_matrix_transform_distance(&m, &breite, &hoehe);
  const Punkt p = imFenster(w, {std::min(links, links + breite), std::min(oben, oben + hoehe)});
  return {p.x, p.y, std::fabs(breite), std::fabs(hoehe)};
}

// ---------------------------------------------------------------- places

cairo_matrix_t Schreibwerk::lage() const {
  return gedrehteFlaeche(drehung, gtk_widget_get_allocated_width(w), gtk_widget_get_allocated_height(w));
}

// Lays the line out when it is first needed and keeps that in z.satz. The pointer belongs to the
// layout and lasts no longer than it does.
PangoLayoutLine* Schreibwerk::zeileVon(const Feldzeile& z) const {
  if (!z.satz) z.satz = zeileSetzen(z);
  return pango_layout_get_line_readonly(z.satz.get(), 0);
}

// From a byte of the text to one in the line's layout, held within the line. Hidden text has PUNKT
// bytes for each character: behind "aö", byte 3 is two characters on and becomes 6.
int Schreibwerk::imSatz(const Feldzeile& z, size_t byte) const {
  byte = std::clamp(byte, z.von, z.bis);
  return int(_r.verdeckt ? PUNKT * zeichenzahl(gezeigt(), z.von, byte) : byte - z.von);
}

// The way back from imSatz(); dahinter says how many characters to go on from stelle. The layout
// must exist, so callers use zeileVon() first. For hidden text, 3 with one character behind is 6,
// so two characters: byte 3 in "aö". These are counted from the start of the whole text, which
// suits a line that begins at 0.
size_t Schreibwerk::ausSatz(const Feldzeile& z, int stelle, int dahinter) const {
  const char* text = pango_layout_get_text(z.satz.get());
  const auto i = size_t(g_utf8_offset_to_pointer(text + stelle, dahinter) - text);
  if (!_r.verdeckt) return z.von + std::min(i, z.bis - z.von);
  const char* s = kern->text.c_str();
  return std::min(size_t(g_utf8_offset_to_pointer(s, static_cast<glong>(i / PUNKT)) - s), z.bis);
}

size_t Schreibwerk::zeileMit(size_t byte) const {
  const auto it = std::upper_bound(zeilen.begin(), zeilen.end(), byte,
                                   [](size_t hier, const Feldzeile& z) { return hier < z.von; });
  return it == zeilen.begin() ? 0 : size_t(it - zeilen.begin()) - 1;
}

double Schreibwerk::xVon(const Feldzeile& z, size_t byte) const {
  // Called for the layout it leaves in z.satz, which the next call needs.
  zeileVon(z);
  PangoRectangle ort;  // text from the right ends at its left
  pango_layout_get_cursor_pos(z.satz.get(), imSatz(z, byte), &ort, nullptr);
  return z.x + pango_units_to_double(ort.x) * z.enger;
}

size_t Schreibwerk::inZeile(const Feldzeile& z, double x) const {
  int byte = 0, dahinter = 0;
  pango_layout_line_x_to_index(zeileVon(z), int((x - z.x) / z.enger * PANGO_SCALE), &byte, &dahinter);
  const size_t hier = ausSatz(z, byte, dahinter);
  // Behind the blank at its end, the cursor would stand in the next line.
  const std::string& s = kern->text;
  // If "ab cd" breaks behind the blank, a click far right in the first line gives 3, where "cd"
  // begins; 2 keeps the cursor in the line that was clicked.
  return hier == z.bis && hier > z.von && hier < s.size() && s[hier] != '\n' && leerzeichen(s[hier - 1]) ? hier - 1
                                                                                                         : hier;
}

// Turns the point back into the unrotated field and takes the last line whose top lies above it. A
// point above all lines gets the first, one below them the last.
size_t Schreibwerk::stelleBei(Punkt p) {
  setzen();
  if (zeilen.empty()) return 0;
  cairo_matrix_t m = lage();
  cairo_matrix_invert(&m);
  cairo_matrix_transform_point(&m, &p.x, &p.y);
  const double hoch = hoehen().first;
  size_t beste = 0;
  for (size_t i = 0; i < zeilen.size(); ++i)
    if (p.y - versatz.y > zeilen[i].y - hoch) beste = i;
  // While text is uncommitted, what is shown is longer than kern->text, and the place must not lie
  // beyond that.
  return std::min(inZeile(zeilen[beste], p.x - versatz.x), kern->text.size());
}

// ---------------------------------------------------------------- pointer

const ZeigerArt* Schreibwerk::zeiger() const {
  if (!_zeiger) _zeiger = std::make_unique<ZeigerArt>(const_cast<Schreibwerk*>(this)->gesten());
  return _zeiger.get();
}

ZeigerArt Schreibwerk::gesten() {
  ZeigerArt z;
  // A field that cannot have the focus still claims the press of the first button, but does
  // nothing with it.
  z.auf = [this](const Zeiger& p) {
    if (p.taste != 1) return false;
    if (fokussierbar()) druck(p);
    return true;
  };
  z.bewegt = [this](const Zeiger& p) {
    constexpr double spiel = 3;  // a hand that trembles selects nothing
    if (!fokussierbar()) return;
    // _gedrueckt holds the place of the press until the pointer has moved far enough. Once it is
    // empty, each movement selects, even back near the start.
    if (_gedrueckt && std::hypot(p.ort.x - _gedrueckt->x, p.ort.y - _gedrueckt->y) < spiel) return;
    _gedrueckt.reset();
    auswahlZeigen(kern->von, stelleBei(p.ort));
    weiterWaehlen(p.ort);
  };
  z.verloren = [this] { _weiter.anhalten(); };
  z.ab = [this](const Zeiger&) {
    _weiter.anhalten();
    // An empty _gedrueckt tells of a drag. Its selection has only been shown so far and is handed
    // to other programs here, once, instead of at each movement.
    if (fokus && !_gedrueckt) auswahlSetzen(kern->von, kern->bis);
    _r.beiKlick();
  };
  z.mittelTipp = [this](const Zeiger& p) { auswahlEinfuegen(p.ort); };
  z.zweitTipp = [this](Zeiger p) { menue(p.fenster); };
  return z;
}

// Past an edge, the selection grows and the text rolls as long as the pointer rests there.
void Schreibwerk::weiterWaehlen(Punkt ort) {
  constexpr double takt = 60, weit = 16;
  // Pushes the point 16 further out on the side where it has left the field: at a width of 200,
  // 230 becomes 246 and 200 stays.
  const auto hinaus = [](double x, int bis) { return x < 0 ? -weit : x > bis ? weit : 0; };
  const double dx = hinaus(ort.x, gtk_widget_get_allocated_width(w));
  const double dy = hinaus(ort.y, gtk_widget_get_allocated_height(w));
  _weiter.anhalten();
  if (dx == 0 && dy == 0) return;
  _weiter.laufen([this, ziel = Punkt{ort.x + dx, ort.y + dy}, seit = 0.0](double ms) mutable {
    // Waits until the time is up and the last step has been painted; before that, the same point
    // would still hit the same text.
    if ((seit += ms) < takt || cursorFolgen) return true;  // it rolls when it is painted
    seit = 0;
    const size_t vorher = kern->bis;
    auswahlZeigen(kern->von, stelleBei(ziel));
    // Ends by itself when the selection grows no more, as at the end of the text.
    return kern->bis != vorher;
  });
}

void Schreibwerk::druck(const Zeiger& p) {
  fokusSetzen(*this);
  verfahrenLeeren();
  _gedrueckt = p.ort;
  // Asked only after the input method has been emptied: its uncommitted text would shift every
  // place behind the cursor.
  const size_t hier = stelleBei(p.ort);
  if (p.klicks == 2) {
    const auto [von, bis] = wort(hier);
    return auswahlSetzen(von, bis);
  }
  // With Shift the fixed end stays and the selection reaches to the click.
  if (p.klicks < 2) return auswahlSetzen(p.umschalt() ? kern->von : hier, hier);
  const std::string& s = kern->text;
  // Three clicks take what lies between two newlines: in "ab\ncd\nef" from 4, the newlines at 2
  // and 5 give 3 to 5. At 0 nothing is searched in front, because hier - 1 would wrap round.
  const size_t davor = hier > 0 ? s.rfind('\n', hier - 1) : std::string::npos;
  auswahlSetzen(davor == std::string::npos ? 0 : davor + 1, std::min(s.find('\n', hier), s.size()));
}

void Schreibwerk::cursorNach(Punkt ort) {
  fokusSetzen(*this);
  verfahrenLeeren();
  const size_t hier = stelleBei(ort);
  auswahlSetzen(hier, hier);
}

size_t Schreibwerk::stelleImFenster(Punkt fenster) { return stelleBei(ortIn(*this, fenster)); }

void Schreibwerk::fallenLassen(Punkt fenster, std::string text) {
  // Comes before annahme(), which remembers the selection at the moment it is called. The dropped
  // text is then cleaned like a pasted one.
  cursorNach(ortIn(*this, fenster));
  annahme()(std::move(text));
}

// What is selected here or in another program.
void Schreibwerk::auswahlEinfuegen(Punkt ort) {
  if (_r.nurLesen) return;
  // Leaves an empty selection, so auswahlSetzen() does not replace the one that is about to be
  // read.
  cursorNach(ort);
  using Annahme = std::function<void(std::string)>;
  gtk_clipboard_request_text(
      gtk_clipboard_get(GDK_SELECTION_PRIMARY),
      [](GtkClipboard*, const gchar* text, gpointer daten) {
        // GTK calls back once, with null if there is no text, so the function is freed here in
        // either case.
        const std::unique_ptr<Annahme> f(static_cast<Annahme*>(daten));
        if (text) (*f)(text);
      },
      new Annahme(annahme()));
}

// For what a clipboard sends later: by then the field may be gone, or show another text. Fields that select all of it
// when they get the focus do so meanwhile.
std::function<void(std::string)> Schreibwerk::annahme() {
  const auto [von, bis] = std::minmax(kern->von, kern->bis);
  return [ich = ich(), fuer = kern, fassung = kern->fassung, vorher = kern->text, von = von, bis = bis,
          this](std::string text) {
    const auto p = ich.lock();
    // Nothing of the field may be touched before ich has answered that it still exists.
    if (!p || !*p || !Abgleich::lebt(**p) || kern != fuer || kern->fassung != fassung) return;
    std::erase(text, '\r');
    if (!_r.mehrzeilig) {
      // Cells copied from a table become a list of numbers: "12\t7" turns into "12; 7". It has to
      // happen before the newlines below become blanks.
      if (_r.zahl) text = ersetzt(ersetzt(getrimmt(text), "\t", "; "), "\n", "; ");
      while (text.ends_with('\n')) text.pop_back();
      std::replace(text.begin(), text.end(), '\n', ' ');
    }
    if (text.empty()) return;
    // If the text is as it was, it goes where the selection stood at the request, whatever is
    // selected now; otherwise to the present selection.
    if (kern->text == vorher) return ersetzen(von, bis, std::move(text));
    ersetzen(text);
  };
}

void Schreibwerk::auswahlSetzen(size_t von, size_t bis) {
  auswahlZeigen(von, bis);
  if (von != bis && !_r.verdeckt)  // the middle button inserts it
    Ablagebrett::auswahlSetzen(kern->text.substr(std::min(von, bis), std::max(von, bis) - std::min(von, bis)));
}

// Hidden text counts as one word, so that its blanks do not show. Where no word is found, the
// range is empty.
std::pair<size_t, size_t> Schreibwerk::wort(size_t hier) const {
  if (_r.verdeckt) return {0, kern->text.size()};
  return wortGrenzen(kern->text, hier).value_or(std::pair{hier, hier});
}

// ---------------------------------------------------------------- input methods

GtkIMContext* Schreibwerk::verfahren() {
  // Made at the first need and kept until freigeben().
  if (_im) return _im;
  _im = gtk_im_multicontext_new();
  gtk_im_context_set_client_window(_im, gtk_widget_get_window(w));
  zweckSetzen();
  g_signal_connect(_im, "commit", G_CALLBACK(+[](GtkIMContext*, const char* text, Schreibwerk* e) {
                     // Cleared before the text is written, or it would be shown twice: committed
                     // and uncommitted.
                     e->vorlaeufig.clear();
                     e->_vorlaeufigOrt = 0;
                     e->ersetzen(text);
                   }),
                   this);
  g_signal_connect(_im, "preedit-changed", G_CALLBACK(+[](GtkIMContext* im, Schreibwerk* e) {
                     gchar* text = nullptr;
                     int ort = 0;
                     gtk_im_context_get_preedit_string(im, &text, nullptr, &ort);
                     e->vorlaeufig = text;
                     // The place comes in characters and is kept in bytes: 1 in "öa" becomes 2.
                     e->_vorlaeufigOrt = size_t(g_utf8_offset_to_pointer(text, ort) - text);
                     g_free(text);
                     e->cursorBewegt();
                     e->veraltet();
                   }),
                   this);
  g_signal_connect(_im, "retrieve-surrounding", G_CALLBACK(+[](GtkIMContext*, Schreibwerk* e) -> gboolean {
                     e->umgebungGeben();
                     return TRUE;
                   }),
                   this);
  g_signal_connect(
      _im, "delete-surrounding", G_CALLBACK(+[](GtkIMContext*, gint versatz, gint zahl, Schreibwerk* e) -> gboolean {
        const std::string& s = e->kern->text;
        // Offset and count come in characters from the cursor on and are held within the text. At
        // the end of "größe", -1 and 1 give characters 4 to 5, which are bytes 6 to 7.
        const auto hier = gint(zeichenzahl(s, 0, e->kern->bis));
        const auto alle = gint(zeichenzahl(s, 0, s.size()));
        const gint von = std::clamp(hier + versatz, 0, alle), bis = std::clamp(von + zahl, von, alle);
        const auto byte = [&](gint i) { return size_t(g_utf8_offset_to_pointer(s.c_str(), i) - s.c_str()); };
        e->ersetzen(byte(von), byte(bis), "");
        return TRUE;
      }),
      this);
  // These come with those of the window, too: other programs use the same input method.
  g_signal_connect_object(w, "focus-in-event", G_CALLBACK(+[](GtkIMContext* im) -> gboolean {
                            gtk_im_context_focus_in(im);
                            // FALSE lets the other handlers of the window have the event, too.
                            return FALSE;
                          }),
                          _im, G_CONNECT_SWAPPED);
  g_signal_connect_object(w, "focus-out-event", G_CALLBACK(+[](GtkIMContext* im) -> gboolean {
                            gtk_im_context_focus_out(im);
                            return FALSE;
                          }),
                          _im, G_CONNECT_SWAPPED);
  // A field that has the focus already will not get the window's event for it.
  if (fokus) gtk_im_context_focus_in(_im);
  return _im;
}

void Schreibwerk::zweckSetzen() {  // input methods learn what is typed, but not passwords
  if (_im)
    g_object_set(_im, "input-purpose", _r.verdeckt ? GTK_INPUT_PURPOSE_PASSWORD : GTK_INPUT_PURPOSE_FREE_FORM, nullptr);
}

// Gives the text around the cursor, counted in bytes; of hidden text the input method gets
// nothing.
void Schreibwerk::umgebungGeben() {
  const std::string s = _r.verdeckt ? "" : kern->text;
  gtk_im_context_set_surrounding(_im, s.c_str(), gint(s.size()), gint(std::min(kern->bis, s.size())));
}

void Schreibwerk::verfahrenLeeren() {
  // The reset can call the handlers from verfahren() and so commit or clear the text by itself.
  // What is left is looked at afterwards.
  if (_im) gtk_im_context_reset(_im);
  if (vorlaeufig.empty()) return;
  vorlaeufig.clear();
  _vorlaeufigOrt = 0;
  veraltet();
}

// ---------------------------------------------------------------- writing

void Schreibwerk::ersetzen(const std::string& text) {
  const auto [von, bis] = std::minmax(kern->von, kern->bis);
  ersetzen(von, bis, text);
}

void Schreibwerk::ersetzen(size_t von, size_t bis, std::string text) {
  // Every way of writing ends here, so this one line keeps a read-only field as it is, also when
  // cutting.
  if (_r.nurLesen) return;
  const std::string& alt = kern->text;
  // The start is limited first, since the end is held between it and the size.
  von = std::min(von, alt.size()), bis = std::clamp(bis, von, alt.size());
  // Many a PDF ends its texts with a zero character: what is written behind it would be lost.
  const auto ohneNull = [&](size_t ab, size_t ende) {
    std::string teil = alt.substr(ab, ende - ab);
    std::erase(teil, '\0');
    return teil;
  };
  if (_r.ohneTabs) text = ersetzt(text, "\t", "    ");
  std::string neu = ohneNull(0, von);
  std::string dahinter = ohneNull(bis, alt.size());
  if (!_r.verdeckt) {
    // An accent that comes alone takes its letter with it: behind "e", the start moves from 1 to
    // 0, the "e" leaves the front part and the text becomes "é". So the old letter counts as
    // replaced, and screen readers hear the whole new one.
    const size_t ab = traegerVon(neu, text);
    text = komponiert(neu.substr(ab) + text);
    neu.resize(ab);
    von = std::min(von, ab);
  }
  if (_r.maxZeichen > 0) {
    const auto zahl = [](const std::string& s) { return zeichenzahl(s, 0, s.size()); };
    // If the text does not fit its cells, blanks go first: "12 34" has 5 characters, without the
    // blank 4. Only with nothing behind the cursor may fuerZellen() give the whole text another
    // form.
    if (_r.zellen && zahl(neu) + zahl(text) + zahl(dahinter) > _r.maxZeichen) {
      for (std::string* teil : {&neu, &text, &dahinter}) std::erase_if(*teil, leerzeichen);
      if (std::string dicht = fuerZellen(neu + text, _r.maxZeichen); dahinter.empty() && dicht != neu + text) {
        neu.clear();
        text = std::move(dicht);
      }
    }
    const size_t da = zahl(neu) + zahl(dahinter);
    // The inner minimum keeps the unsigned difference from wrapping: with 12 characters there and
    // 10 allowed, 0 are left.
    kuerzen(text, _r.maxZeichen - std::min(da, _r.maxZeichen));
  }
  // Nothing goes and nothing comes, as with the backspace key at the very start: no change is
  // written or reported.
  if (von == bis && text.empty()) return;
  // Copied before kern is written, because alt refers to the text in it.
  const std::string weg = alt.substr(von, bis - von);
  neu += text;
  const size_t cursor = neu.size();
  kern->vomFeld(neu + dahinter, cursor, cursor);
  if (!_r.verdeckt) aenderungVorlesen(*this, von, weg, text);
  cursorVorlesen(*this);
  _spalte.reset();
  cursorBewegt();
  veraltet();
  meldenSpaeter();
}

// Cuts by characters so that none is split: "größe" with room for 3 becomes "grö", which has 4
// bytes.
void Schreibwerk::kuerzen(std::string& text, size_t platz) const {
  const size_t laenge = zeichenzahl(text, 0, text.size());
  if (laenge <= platz) return;
  text.resize(size_t(g_utf8_offset_to_pointer(text.c_str(), static_cast<glong>(platz)) - text.c_str()));
  meldungZeigen(tr("Hier ist Platz für {0} Zeichen: Der Text wurde gekürzt", {std::to_string(_r.maxZeichen)}),
                {.fehler = true});
}

void Schreibwerk::schritt(bool zurueck) {
  if (schreibbar() && kern->schritt(zurueck)) meldenSpaeter();
}

void Schreibwerk::meldenSpaeter() {
  Tastatur::instanz().seitTippenGeaendert = false;
  // Several changes in a row share one report. If melden() has run meanwhile, as at the loss of
  // the focus, the waiting call finds the mark gone and does nothing.
  if (std::exchange(_gemerkt, true)) return;
  Schleife::instanz().spaeter([ich = ich(), this] {
    if (const auto p = ich.lock(); p && *p) melden();
  });
}

void Schreibwerk::melden() {
  if (std::exchange(_gemerkt, false)) _r.beiAenderung(kern->text);
}

// ---------------------------------------------------------------- keys

void Schreibwerk::fokusGeaendert(bool hat) {
  if (!hat) {  // whoever takes the text now gets all of it
    // Comes first, since the reset may still commit text that the report has to contain.
    verfahrenLeeren();
    melden();
  }
  if (_griff) _griff->hoerer.rufen(hat);
  neuMalen();
}

bool Schreibwerk::taste(const Taste& t) {
  // As long as text is uncommitted, keys belong to the input method; undoing now would change the
  // text under it.
  if (!t.unten || !vorlaeufig.empty()) return false;
  if (_r.tasten && _r.tasten(t)) return true;
  if (t.ist("Strg+Z")) return schritt(true), true;
  if (t.ist("Strg+Y") || t.ist("Strg+Umschalt+Z")) return schritt(false), true;
  if (t.wert != taste::menue && !t.ist("Umschalt+F10")) return false;
  const Punkt p = imFenster(w);
  menue({p.x + 8, p.y + gtk_widget_get_allocated_height(w)});
  return true;
}

bool Schreibwerk::eingabe(_GdkEventKey* e, const Taste& t) {
  // The input method sees releases, too, and goes before the field's own commands. A read-only
  // field skips it, but can still move, select and copy.
  if (schreibbar() && gtk_im_context_filter_keypress(verfahren(), e)) return true;
  return t.unten && befehl(t);
}

// One step as it is seen: in right-to-left text the cursor goes the other way through the characters.
size_t Schreibwerk::daneben(int richtung) const {
  const size_t hier = kern->bis;
  const Feldzeile& z = zeilen[zeileMit(hier)];
  const bool rtl = zeileVon(z)->resolved_dir == PANGO_DIRECTION_RTL;
  int byte = 0, dahinter = 0;
  pango_layout_move_cursor_visually(z.satz.get(), TRUE, imSatz(z, hier), 0, richtung, &byte, &dahinter);
  // Pango answers -1 or G_MAXINT when the step leaves the line. Then the step goes by the order of
  // the text into the neighbouring line; to the right that is forward, or backward in
  // right-to-left text.
  if (byte >= 0 && byte != G_MAXINT) return std::min(ausSatz(z, byte, dahinter), kern->text.size());
  return (richtung > 0) != rtl ? naechstesZeichen(kern->text, hier) : vorigesZeichen(kern->text, hier);
}

// Passes what is no letter first, then the letters. In "ab, cd" forward from 2 it stops at 6,
// backward from 4 at 0. Hidden text is crossed in one go, so that its words do not show.
size_t Schreibwerk::wortweise(size_t i, bool vor) const {
  const std::string& s = kern->text;
  if (_r.verdeckt) return vor ? s.size() : 0;
  if (vor) {
    while (i < s.size() && !buchstabe(s, i)) i = naechstesZeichen(s, i);
    while (i < s.size() && buchstabe(s, i)) i = naechstesZeichen(s, i);
  } else {
    while (i > 0 && !buchstabe(s, vorigesZeichen(s, i))) i = vorigesZeichen(s, i);
    while (i > 0 && buchstabe(s, vorigesZeichen(s, i))) i = vorigesZeichen(s, i);
  }
  return i;
}

void Schreibwerk::zeilenweise(int schritt, bool auswaehlen) {
  const size_t nr = zeileMit(kern->bis);
  // The column from the start of the run counts, not that of the present line: from x 120 through
  // a short line, the cursor comes back to 120 in the next long one.
  const double x = _spalte.value_or(xVon(zeilen[nr], kern->bis));
  if (schritt < 0 && nr == 0) return gehen(0, auswaehlen);
  if (schritt > 0 && nr + 1 == zeilen.size()) return gehen(kern->text.size(), auswaehlen);
  const auto ziel = std::clamp(long(nr) + schritt, 0L, long(zeilen.size()) - 1);
  gehen(inZeile(zeilen[size_t(ziel)], x), auswaehlen);
  // Set last, since moving the cursor forgets it.
  _spalte = x;
}

bool Schreibwerk::befehl(const Taste& t) {
  if (!vorlaeufig.empty()) {  // the input method did not want this key
    // Only a key that writes ends the uncommitted text; others are left to someone else.
    if (!textTaste(t)) return false;
    verfahrenLeeren();
  }
  // A key can come between a change and the next painting, when the lines have been dropped.
  setzen();
  if (zeilen.empty()) return false;
  const std::string& s = kern->text;
  const auto [von, bis] = std::minmax(kern->von, kern->bis);
  const bool mit = t.umschalt();
  switch (t.wert) {
    case taste::links:
    case taste::rechts:
      if (t.alt()) return false;  // the way back and forth through the document
      if (t.strg()) return gehen(wortweise(kern->bis, t.wert == taste::rechts), mit), true;
      // Without Shift, an arrow first gives up the selection and goes to its end on that side.
      if (!mit && von != bis) return gehen(t.wert == taste::links ? von : bis, false), true;
      return gehen(daneben(t.wert == taste::links ? -1 : 1), mit), true;
    case taste::oben:
    case taste::unten:
      // A single line leaves the key to others by answering false.
      return _r.mehrzeilig && (zeilenweise(t.wert == taste::oben ? -1 : 1, mit), true);
    case taste::bildAuf:
    case taste::bildAb: {
      const int seite = sichtbareZeilen();
      return seite > 0 && (zeilenweise(t.wert == taste::bildAuf ? -seite : seite, mit), true);
    }
    case taste::pos1:
      return gehen(t.strg() ? 0 : zeilen[zeileMit(kern->bis)].von, mit), true;
    case taste::ende: {
      const Feldzeile& z = zeilen[zeileMit(kern->bis)];
      size_t ende = t.strg() ? s.size() : z.bis;
      // At a soft break the cursor stops before the blank, as in inZeile(): behind it, it would
      // already stand in the next line.
      if (!t.strg() && ende < s.size() && s[ende] != '\n' && ende > z.von && leerzeichen(s[ende - 1])) --ende;
      return gehen(ende, mit), true;
    }
    case taste::rueck:
    case taste::entf:
      return loeschen(t), true;
    case taste::einfg:
      if (mit) einfuegen();
      if (t.strg()) kopieren();
      return mit || t.strg();
    case taste::enter:
      if (!_r.mehrzeilig || _r.nurLesen || t.strg()) return false;
      return ersetzen("\n"), true;
    default:
      break;
  }
  if (!t.strg() || t.alt()) return false;
  if (t.wert == 'a') return auswahlSetzen(0, s.size()), true;
  if (t.wert == 'c') return kopieren(), true;
  if (t.wert == 'x') return ausschneiden(), true;
  if (t.wert == 'v') return einfuegen(), true;
  return false;
}

void Schreibwerk::loeschen(const Taste& t) {
  const auto [von, bis] = std::minmax(kern->von, kern->bis);
  const bool vor = t.wert == taste::entf;
  if (vor && t.umschalt()) return ausschneiden();
  if (von != bis) return ersetzen(von, bis, "");
  // Nothing is selected here, so both ends are the cursor. The goal lies before or behind it,
  // hence the ordering below.
  const size_t ziel = t.strg() ? wortweise(bis, vor) : loeschziel(bis, vor);
  ersetzen(std::min(ziel, bis), std::max(ziel, bis), "");
}

// A letter goes with its accents, a flag with both its halves. Some scripts are taken back sign by sign.
size_t Schreibwerk::loeschziel(size_t hier, bool vor) const {
  const std::string& s = kern->text;
  const auto weiter = [&](size_t i) { return vor ? naechstesZeichen(s, i) : vorigesZeichen(s, i); };
  size_t ziel = weiter(hier);
  const Feldzeile& z = zeilen[zeileMit(std::min(hier, ziel))];
  // Pango's marks reach only as far as one line, so a step across its end takes a single
  // character.
  if (_r.verdeckt || std::max(hier, ziel) > z.bis) return ziel;
  int n = 0;
  // The marks are counted in characters and there is one more than the line has, so its end may be
  // asked, too. For a flag of two signs of 4 bytes each, going back from 8 first gives 4, where no
  // cursor may stand, and then 0.
  const PangoLogAttr* stellen = pango_layout_get_log_attrs_readonly(zeileVon(z)->layout, &n);
  const auto bei = [&](size_t byte) { return stellen[zeichenzahl(s, z.von, byte)]; };
  if (!vor && bei(hier).backspace_deletes_character) return ziel;
  while (ziel > z.von && ziel < z.bis && !bei(ziel).is_cursor_position) ziel = weiter(ziel);
  return ziel;
}

// ---------------------------------------------------------------- clipboard and menu

void Schreibwerk::kopieren() const {
  const auto [von, bis] = std::minmax(kern->von, kern->bis);
  if (von != bis && !_r.verdeckt) Ablagebrett::textSetzen(kern->text.substr(von, bis - von));
}
void Schreibwerk::ausschneiden() {
  // Hidden text is not copied, and so it is not deleted either.
  if (_r.verdeckt || kern->von == kern->bis) return;
  kopieren();
  ersetzen("");
}
void Schreibwerk::einfuegen() {
  starten([](std::function<void(std::string)> annahme) -> Aufgabe<> {
    // annahme() was called when the key came, so it knows the selection of that moment, however
    // late the text arrives. It is a parameter because captures would not outlast the lambda.
    if (const auto text = co_await Ablagebrett::text(); text && !text->empty()) annahme(*text);
  }(annahme()));
}

void Schreibwerk::menue(Punkt ort) {
  if (!fokussierbar()) return;
  fokusSetzen(*this);
  starten([](std::weak_ptr<Element*> ich, Schreibwerk* selbst, Punkt ort) -> Aufgabe<> {
    const SchreibRegeln& r = selbst->_r;
    // Remembered because the menu takes the focus, and the field may change its selection
    // meanwhile.
    const size_t von = selbst->kern->von, bis = selbst->kern->bis;
    const std::string text = selbst->kern->text;
    const auto wahl = co_await feldmenueZeigen(ort, {.auswahl = von != bis && !r.verdeckt,
                                                     .schreibbar = !r.nurLesen,
                                                     .eigene = r.menue ? r.menue() : std::vector<MenueZeile>{}});
    // The field may be gone when the menu closes, so selbst must not be used before this check.
    const auto p = ich.lock();
    if (!wahl || !p || !*p) co_return;
    fokusSetzen(*selbst);
    if (selbst->kern->text == text) selbst->auswahlSetzen(von, bis);  // who lost the focus may have tidied it up
    selbst->menueWahl(*wahl);
  }(ich(), this, ort));
}

void Schreibwerk::menueWahl(const std::string& id) {
  if (id == "rueckgaengig") return schritt(true);
  if (id == "ausschneiden") return ausschneiden();
  if (id == "kopieren") return kopieren();
  if (id == "einfuegen") return einfuegen();
  if (id == "loeschen") return ersetzen("");
  if (id == "alles_auswaehlen") return auswahlSetzen(0, kern->text.size());
  // Whatever is none of the shared rows comes from the rules' own menu.
  _r.beiMenue(id);
}

Schreibwerk* schreibbaresBei(Punkt fenster) {
  // The first field hit decides: if it cannot be written to, the answer is null, and none behind
  // it is looked for.
  for (Element* e : treffer(fenster))
    if (auto* feld = dynamic_cast<Schreibwerk*>(e)) return feld->schreibbar() && feld->fokussierbar() ? feld : nullptr;
  return nullptr;
}

}  // namespace ostrel
