/*
 * Lets the user type text straight onto a PDF page, as a text annotation, a text box, a callout or
 * a part of the page's own content. What is being written is held in _s: neu() fills it and opens
 * the field, the format commands change it or the tool's settings, and verworfen() empties it.
 * mitText() turns _s and the typed string into an annotation, and drawing and saving both go
 * through it, so the field breaks its lines as the saved text does. insDokument() writes the
 * result into the document, either at the end through fertig() or in between through merken().
 * Texts left by scrolling away are remembered in _verlassen and _imBlatt, so that taste() can take
 * them up again.
 */
#include "widgets/anmerkungsebene/schreiben.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "data/modell/anmerkungen/anmerkung_anordnen.h"
#include "data/modell/anmerkungen/anmerkung_formen.h"
#include "data/modell/formular/feld_anordnung.h"
#include "data/modell/text/absatz.h"
#include "data/modell/text/schrift_breiten.h"
#include "grund/leserichtung.h"
#include "grund/text.h"
#include "grund/zahl.h"
#include "l10n/sprache.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/schreibfeld.h"
#include "widgets/kern/anzeige_dokument.h"
#include "widgets/malen/anmerkungs_maler.h"

namespace ostrel {
namespace {

constexpr double INNEN = 0.4;  // room inside a box, in font sizes
constexpr int RAHMEN = 3;      // pixels around a field without a box
constexpr int LEISTE_HOEHE = 30, KNOPF = 28;
// Ascending, as naechsterAbstand() steps from each value to the next one.
constexpr double ZEILENABSTAENDE[] = {1, 1.15, 1.5, 2};

// The id is what an() and befehl() compare with, so a new button needs a branch in both, unless it
// is the name of a font or an alignment. The title is translated when it is shown.
struct FormatKnopf {
  const char* id;
  const char* symbol;
  std::string_view titel;
};
constexpr FormatKnopf STILE[] = {{"fett", "fett", trSpaeter("Fett")}, {"kursiv", "kursiv", trSpaeter("Kursiv")}};
// What text in the page's own content cannot have.
constexpr FormatKnopf ABSATZ[] = {{"unterstrichen", "unterstrichen", trSpaeter("Unterstrichen")},
                                  {"durchgestrichen", "durchstreichen", trSpaeter("Durchgestrichen")},
                                  {"links", "linksbuendig", trSpaeter("Linksbündig")},
                                  {"mitte", "zentriert", trSpaeter("Zentriert")},
                                  {"rechts", "rechtsbuendig", trSpaeter("Rechtsbündig")}};

// An id that is none of the four switches is taken for the name of an alignment; an unknown one is
// simply not on.
bool an(const TextFormat& f, std::string_view id) {
  if (id == "fett") return f.fett;
  if (id == "kursiv") return f.kursiv;
  if (id == "unterstrichen") return f.unterstrichen;
  if (id == "durchgestrichen") return f.durchgestrichen;
  return nameVon(f.ausrichtung) == id;
}

// Steps through the list and from its end back to 1: 1.15 gives 1.5, and 2 gives 1. A value not in
// the list, such as 1.25 taken from the lines of a form, also goes to 1.
double naechsterAbstand(double jetzt) {
  const auto it = std::find(std::begin(ZEILENABSTAENDE), std::end(ZEILENABSTAENDE), jetzt);
  return it == std::end(ZEILENABSTAENDE) || it + 1 == std::end(ZEILENABSTAENDE) ? 1 : *(it + 1);
}

bool istText(AnmerkungsArt art) { return art == AnmerkungsArt::text || istKasten(art); }

PdfRechteck flaeche(const Anmerkung& a) { return a.art == AnmerkungsArt::text ? a.textRechteck() : a.kastenRechteck(); }

// The box that hangs from the corner where reading begins, at least this large.
std::array<PdfPunkt, 2> kasten(const PdfRechteck& r, int drehung, double breite, double hoehe) {
  // With an odd number of quarter turns the sides change places as seen: a rectangle 10 wide and
  // 50 high reads as 50 wide, and that is what is compared with breite.
  const PdfPunkt anfang = rahmenPunkt(r, drehung, 0, 0);
  const bool quer = drehung & 1;
  return {anfang, sichtPunkt(anfang, drehung, std::max(quer ? r.hoehe() : r.breite(), breite),
                             std::max(quer ? r.breite() : r.hoehe(), hoehe))};
}

// The lines as the page and the saved file set them; pixels from the upper left corner of the text.
std::vector<SchreibZeile> gesetzteZeilen(const std::string& text, const std::vector<std::string>& zeilen,
                                         const TextFormat& f, double pixel, double grundlinie, double platz) {
  // Each line gets its byte range in text, so that places in the field and in the string match
  // although wrapping has dropped blanks. "ab cd\nef" set as "ab", "cd", "ef" gives 0 to 2, 3 to 5
  // and 6 to 8.
  std::vector<SchreibZeile> aus;
  size_t ort = 0;
  for (const std::string& zeile : zeilen) {
    if (!aus.empty()) {  // past the break, or the blank that the line's end has taken the place of
      while (ort < text.size() && text[ort] == ' ') ++ort;
      // One break at most is skipped, so an empty line keeps its own: in "a\n\nb" the second line
      // starts and ends at 2, the third starts at 3.
      if (ort < text.size() && text[ort] == '\n') ++ort;
    }
    const std::string sichtbar = getrimmt(zeile);
    // A line that is not found in text counts as lying at its end, so nothing below reads past the
    // string.
    const size_t hier = std::min(text.find(zeile, ort), text.size());
    const std::u32string zeichen = zuUtf32(sichtbar);
    const auto breite = [&](const std::string& t) { return gemalteBreite(t, f) * pixel; };
    const auto bisher = double(aus.size());
    // Alignment shares out the room the line leaves free; the blanks it begins with are added on
    // top, so links is where the first visible letter stands.
    aus.push_back(
        {.von = ort,
         .bis = hier + zeile.size(),
         .links = (platz - breite(zeile)) * faktor(f.ausrichtung) + breite(zeile.substr(0, zeile.find(sichtbar))),
         .grundlinie = grundlinie + 1.2 * f.zeilenabstand * pixel * bisher});
    // Direction belongs to the paragraph, not to the wrapped line: it is read from the last break
    // before this line up to the next one. The test for 0 keeps hier - 1 from wrapping round.
    const size_t davor = hier > 0 ? text.rfind('\n', hier - 1) : text.npos, absatz = davor == text.npos ? 0 : davor + 1;
    const bool vonRechts = ersteRichtung(zuUtf32(text.substr(absatz, text.find('\n', absatz) - absatz))) > 0;
    // The width up to where the last letter begins, "ab" for "abc". It is cut in UTF-32, so that a
    // letter of several bytes is not split. Single letters, text outside WinAnsi and paragraphs
    // read from the right go without it.
    if (zeichen.size() > 1 && winAnsiReicht(sichtbar) && !vonRechts)
      aus.back().weite = breite(zuUtf8(std::u32string_view(zeichen).substr(0, zeichen.size() - 1)));
    // bis can lie behind the end when the line was not found.
    ort = std::min(aus.back().bis, text.size());
  }
  return aus;
}

}  // namespace

// Breaks text where the page ends, half a font size before platz: with 200 free and size 12, lines
// may be 194 wide. Breaks that were typed stay, and a line that fits is taken over unchanged, with
// its blanks.
std::vector<std::string> amRandUmbrochen(const std::string& inhalt, const TextFormat& f, double g, double platz) {
  const double frei = platz - 0.5 * g;
  const auto breite = [&](std::string_view t) { return gemalteBreite(std::string(t), f) * g; };
  std::vector<std::string> aus;
  for (std::string& zeile : geteilt(inhalt, "\n")) {
    if (breite(zeile) <= frei) {
      aus.push_back(std::move(zeile));
    } else {
      std::ranges::move(textUmbrechen(zeile, breite, frei), std::back_inserter(aus));
    }
  }
  return aus;
}

// The keyboard handler calls taste() even while no field is open; that is how typing can open one.
SchreibTeil::SchreibTeil(AnmerkungsEbene& e)
    : EingabeTeil(e), _tasten(Tastatur::instanz().anmelden([this](const Taste& t) { return taste(t); })) {}
// The handler holds this, so it has to be gone before the object is.
SchreibTeil::~SchreibTeil() { Tastatur::instanz().abmelden(_tasten); }

// ---------------------------------------------------------------- opening

void SchreibTeil::neu(int seite, Schreiben s) {
  // Ends the text being written first, which saves it and empties _s. If that has to wait, the new
  // one is dropped rather than put over text that is not saved yet.
  beenden();
  if (offen()) return;  // it waits for a job
  _s = std::move(s);
  // bisRand() measures from _s.punkt and falls back on _s.platz, so _s has to be filled before.
  _s.platz = bisRand(seite);
  aufZeile(seite);
  oeffnen(seite, _s.vorher ? _s.vorher->text : "");
}

// Text without a box, which is set onto the lines of a form and can move from cell to cell.
bool SchreibTeil::schreibtZeilen() const {
  return st.modus == Modus::textHinzufuegen || st.zeichnet(AnmerkungsArt::text);
}

double SchreibTeil::oberlaenge() const { return (_s.seitentext ? 0.8 : 0.9) * groesse(); }

// The upper left corner that puts the first baseline on the line found at the tap. Without a line,
// the tap is taken for the middle of the letters: at size 10 with hoch 9 the corner lies 3.6 - 9,
// so 5.4 above the tap.
PdfPunkt SchreibTeil::ecke(int seite, PdfPunkt tipp, const std::optional<Schreibzeile>& hier, double groesse,
                           double hoch) const {
  constexpr double BIS_ZUR_MITTE = 0.36;  // from the middle of the letters to their baseline, in font sizes
  const Schreibzeile zeile = hier.value_or(Schreibzeile{.unter = BIS_ZUR_MITTE * groesse});
  const int q = ebene.textDrehung(seite);
  const SichtAchsen achsen = sichtAchsen(q);
  // How far the tap is from the upper edge as read. The corner moves up by no more than that, so
  // that the text does not begin above the page.
  const double rand = skalar(tipp - rahmenPunkt(blatt(seite), q, 0, 0), achsen.y);
  return tipp - achsen.x * zeile.davor + achsen.y * std::max(zeile.unter - hoch, -rand);
}

// Nothing is being written for this tap yet, so the size is the tool's and not groesse(). Boxes
// and callouts begin at the tap itself.
PdfPunkt SchreibTeil::neueEcke(int seite, PdfPunkt tipp) const {
  if (!schreibtZeilen()) return tipp;
  return ecke(seite, tipp, ebene.schreibzeileBei(seite, tipp, st.groesse), st.groesse, 0.9 * st.groesse);
}

// Moves a new text onto the line under its tap. It is called at opening, at each build and before
// saving, as the ascent may have changed in between. _s.zeile holds the ascent it was last set
// for, so a repeated call does nothing.
void SchreibTeil::aufZeile(int seite) {
  const double hoch = oberlaenge();
  // Texts that were there before, and page text already in the document, keep their place.
  if (!_s.tipp || _s.vorher || _s.seitentextDa || _s.zeile == hoch) return;
  const auto hier = ebene.schreibzeileBei(seite, *_s.tipp, groesse());
  // With no line found, the text is placed once. After that punkt differs from the tap and stays,
  // until a line turns up.
  if (!hier && _s.punkt != *_s.tipp) return;
  _s.punkt = ecke(seite, *_s.tipp, hier, groesse(), hoch);
  if (!hier) return;
  constexpr double ZEILE = 1.2;  // from one line to the next, in font sizes
  _s.zeile = hoch;
  _s.zeilenabstand.reset();
  // Takes over the distance of the form's lines, so that the second line meets the next one: 18
  // apart at size 12 gives 18 / 14.4 = 1.25. A spacing the user has chosen goes first, and page
  // text has none.
  if (hier->naechste > 0 && !_s.seitentext && st.format.zeilenabstand == 1)
    _s.zeilenabstand = hier->naechste / (ZEILE * groesse());
}

// Who fills in a paper form clicks from line to line: what is typed after the click that ends a text stands there.
bool SchreibTeil::tippNurSchliessen() const {
  // With these three tools the tap that ends a text also begins the next one.
  return st.modus != Modus::textHinzufuegen && !st.zeichnet(AnmerkungsArt::text) &&
         !st.zeichnet(AnmerkungsArt::textkasten);
}

// Who fills in a table types cell by cell. With blanks instead, all values would be the text of the first one.
bool SchreibTeil::zurNaechstenZelle(bool zurueck) {
  // False leaves the Tab key to others: for boxes and other tools, and where no further cell is
  // found.
  if (!schreibtZeilen() || _s.ecke) return false;
  const int seite = this->seite(), q = ebene.textDrehung(seite);
  const double g = groesse();
  // Cells are compared with a point inside the first letter, as the corner itself can lie above
  // the cell.
  const auto mitte = [&](PdfPunkt ecke, double g) { return sichtPunkt(ecke, q, g / 3, g / 2); };  // of its first letter
  const std::vector<SeitenText>& texte = ebene.editor->eintrag(seite)->seitenTexte;
  // The tap is the better start, since aufZeile() has moved punkt up from it.
  PdfPunkt hier = _s.tipp.value_or(mitte(_s.punkt, g));
  std::optional<Zellenplatz> platz;
  do {  // texts that have become part of the page are not opened again
    platz = ebene.zelleNach(seite, hier, g, zurueck);
    if (!platz || platz->anfang == hier) return false;  // large letters reach into the next dotted line
    hier = platz->anfang;
  } while (std::ranges::any_of(
      texte, [&](const SeitenText& x) { return platz->zelle.enthaelt(mitte(x.position, x.groesse)); }));
  // Has to be built before beenden(), which empties _s. still keeps placeholder, frame and bar
  // away until something is typed, so that tabbing through a table stays calm.
  const Schreiben neu{.art = _s.art, .punkt = hier, .tipp = hier, .seitentext = _s.seitentext, .still = true};
  beenden();
  if (offen()) return true;  // it waits for a job
  // A text already in the cell is continued instead of getting a second one on top; locked ones
  // are left alone.
  for (const AnmerkungPtr& a : ebene.anmerkungen(seite))
    if (a->art == AnmerkungsArt::text && !a->gesperrt && platz->zelle.enthaelt(mitte(a->punkte[0], a->schriftgroesse)))
      return weiterschreiben(seite, a, std::nullopt, false), true;
  this->neu(seite, neu);
  return true;
}

// Tab goes to the next cell if there is one; otherwise it is treated like any other key. Keys that
// place the text also end still, so that frame and bar appear.
bool SchreibTeil::tastenDazu(const Taste& t) {
  if (t.wert == taste::tab && !t.strg() && !t.alt() && zurNaechstenZelle(t.umschalt())) return true;
  if (!platzTaste(t)) return !_s.vorher && schrittTaste(t);
  _s.still = false;
  return true;
}

bool SchreibTeil::beginnen(const SeitenZeiger& z) {
  const PdfPunkt p = z.punkt;
  const int seite = z.seite.index;
  // Asked before neu(), which ends the text being written.
  const bool still = schriebBeimDruck();
  if (st.modus == Modus::textHinzufuegen) {
    // The tap counts as used even when nothing can be written now, because the document is busy or
    // may not be changed.
    if (!ebene.editor->beschaeftigt() && ebene.editor->bearbeitung->rechte().aendern)
      neu(seite, {.punkt = p, .tipp = p, .seitentext = true, .still = still});
    return true;
  }
  if (st.zeichnet(AnmerkungsArt::text)) {
    neu(seite, {.art = AnmerkungsArt::text, .punkt = p, .tipp = p, .still = still});
    return true;
  }
  if (st.zeichnet(AnmerkungsArt::textkasten)) {
    neu(seite, {.art = AnmerkungsArt::textkasten, .punkt = p, .still = still});
    return true;
  }
  if (!st.zeichnet(AnmerkungsArt::legende)) return false;
  // A mere tap gives the tip alone, so the anchor is assumed 36 to the right and 30 above it, as
  // the page is seen.
  constexpr double rechts = 36, hinauf = 30;
  legendeBeginnen(seite, p, sichtPunkt(p, drehung(z.seite), rechts, -hinauf));
  return true;
}

// Takes over the shape that was dragged: for a callout, point 1 is the tip and point 0 the end
// where the box goes. For kinds without text it returns false.
bool SchreibTeil::aufgezogen(int seite, const AnmerkungPtr& a) {
  if (a->art == AnmerkungsArt::legende && a->punkte.size() > 1) {
    legendeBeginnen(seite, a->punkte[1], a->punkte[0]);
    return true;
  }
  if (a->art != AnmerkungsArt::textkasten) return false;
  if (st.auswahl) st.imWerkzeugAuswaehlen({});
  // A tiny drag still gives a box one can write in: at size 12 at least 33.6 by 24.
  const auto [anfang, ecke] = kasten(a->rahmen(), ebene.textDrehung(seite), 2.8 * st.groesse, 2 * st.groesse);
  neu(seite, {.art = AnmerkungsArt::textkasten, .punkt = anfang, .ecke = ecke});
  return true;
}

// The box lies beside the anchor, away from the tip, and inside the page; all of it as the page is seen.
void SchreibTeil::legendeBeginnen(int seite, PdfPunkt spitze, PdfPunkt anker) {
  // Without a view of the page there is nothing to convert the points with.
  const auto s = ebene.ansicht(seite);
  if (!s) return;
  constexpr double rand = 2, kleinste = 150;
  // Ten font sizes wide, but at least 150: size 12 gives 150, size 20 gives 200.
  const double g = st.groesse, breite = std::max(10 * g, kleinste), hoehe = 2 * g;
  const double blattBreite = s->seite->width(), blattHoehe = s->seite->height();
  // Screen pixels divided by the zoom: page units, but turned as the page is seen, so that left
  // and above mean what the reader means.
  const auto inSicht = [&](PdfPunkt p) {
    const Punkt q = zuBildschirm(p, *s);
    return Punkt{q.x / s->faktor, q.y / s->faktor};
  };
  const auto zurueck = [&](double x, double y) { return zuPdf(Punkt{x * s->faktor, y * s->faktor}, *s); };
  const Punkt t = inSicht(spitze), a = inSicht(anker);
  // If the tip is right of the anchor, the box goes to the anchor's left. On a page 595 wide, a
  // box of 150 wanted at 500 is pushed back to 443. The inner max keeps the upper bound from
  // falling below the lower one, which std::clamp requires.
  const double links = std::clamp(t.x > a.x ? a.x - breite : a.x, rand, std::max(blattBreite - breite - rand, rand));
  const double oben = std::clamp(a.y - hoehe / 2, std::min(rand, std::max(0.0, blattHoehe - hoehe)),
                                 std::max(blattHoehe - hoehe - rand, 0.0));
  neu(seite, {.art = AnmerkungsArt::legende,
              .punkt = zurueck(links, oben),
              .ecke = zurueck(links + breite, oben + hoehe),
              .spitze = spitze});
}

// The cursor goes where was pressed, and the word there is selected. A false tells the caller that
// this annotation has no text to edit.
bool SchreibTeil::bearbeiten(int seite, const AnmerkungPtr& a) {
  if (!istText(a->art) || a->punkte.empty()) return false;
  weiterschreiben(seite, a, gedrueckt(), true);
  return true;
}

void SchreibTeil::druck(const SeitenZeiger& z) {
  // A press anywhere ends the memory of texts left by scrolling: what is typed next must not jump
  // back to them.
  _verlassen.reset();
  _imBlatt.reset();
  EingabeTeil::druck(z);
  schweben(z);
}

void SchreibTeil::schweben(const SeitenZeiger& z) {
  if (schreibtZeilen()) ebene.zeilenDa(z.seite.index);  // read before the tap
}

// True when typing would go into the selected text: exactly one is selected, it is not locked, a
// text tool is on and no field is open.
bool SchreibTeil::angetippt() const {
  return !offen() && st.auswahl && st.weitere.empty() && st.modus == Modus::zeichnen && st.werkzeug &&
         istText(*st.werkzeug) && istText(st.auswahl->anmerkung->art) && !st.auswahl->anmerkung->gesperrt;
}

bool SchreibTeil::unterbrochen() const {
  // The page number is tested before it is used, as pages may have been removed since.
  if (offen() || !_verlassen || !gleichesWerkzeug() || _verlassen->seite >= ebene.editor->bearbeitung->seitenzahl())
    return false;
  const auto& da = ebene.anmerkungen(_verlassen->seite);
  // Looks for this very annotation; if it was deleted or replaced in the meantime, it is not taken
  // up again.
  return std::find(da.begin(), da.end(), _verlassen->anmerkung) != da.end();
}

// Takes up page text that was left by scrolling. It is no annotation and cannot be selected, so
// its state is kept whole in _imBlatt.
bool SchreibTeil::imBlattWeiter(const Taste& t) {
  const EditorPtr& e = ebene.editor;
  // The page is looked up by its identifier, because its number may have changed.
  const auto seite = _imBlatt && !offen() && gleichesWerkzeug() ? e->seiteMit(_imBlatt->blatt) : std::nullopt;
  if (!seite || e->beschaeftigt() || !e->betrachter.hatFokus()) return false;
  const SeitenText& da = *_imBlatt->s.seitentextDa;
  if (std::ranges::none_of(e->eintrag(*seite)->seitenTexte,
                           [&](const SeitenText& x) { return x.text == da.text && x.position == da.position; }))
    return false;  // undone, or a fixed part of the page by now
  const auto getippt = _anschlag.ausDerFerne(t);
  if (!getippt) return false;
  // The key is used, but there is no letter yet; _imBlatt stays for the next one.
  if (_anschlag.wartet()) return true;
  const ImBlatt hier = *std::exchange(_imBlatt, std::nullopt);
  const PdfPunkt p = hier.s.punkt;
  e->betrachter.gehZuRechteck(*seite, {p.x, p.y, p.x, p.y}, SeitenLage::mitte, 0);
  // The field opens empty here, as page text has no _s.vorher, so the old text is put in together
  // with the new letter. _s.seitentextDa comes along and makes the next save replace the old text
  // instead of adding another.
  neu(*seite, hier.s);
  dazuTippen(hier.text + *getippt);
  return true;
}

// Who has clicked into a text and types, means that text, there; who has scrolled away from one, its end.
bool SchreibTeil::taste(const Taste& t) {
  // The handler hears keys meant for others too, so open layers and text fields with the focus go
  // first.
  if (ebeneOffen() || Tastatur::instanz().textfeldAktiv() || !ebene.aenderbar()) return false;
  if (imBlattWeiter(t)) return true;
  const bool zurueck = unterbrochen();
  // _gezeigt is the invisible point bauen() puts on the first visible page.
  const bool gezeigt = _gezeigt.gezeigt() || ebene.editor->betrachter.hatFokus();
  if (!offen() && ((!zurueck && !angetippt()) || !gezeigt)) return false;
  const bool ganz = t.ist("Strg+A");
  // These keys open the selected text without typing into it: Home puts the cursor at the start,
  // End leaves it where opening puts it, Ctrl+A selects everything.
  if (!offen() && !zurueck && t.unten && (ganz || (!t.mods && (t.wert == taste::pos1 || t.wert == taste::ende)))) {
    const auto [a, seite] = *st.auswahl;
    weiterschreiben(seite, a, std::nullopt, false);
    if (t.wert != taste::ende) text.auswaehlen(0, ganz ? text.text().size() : 0);
    return true;
  }
  const auto getippt = zurueck ? _anschlag.ausDerFerne(t) : _anschlag.von(t);
  if (!getippt) return false;
  if (!offen() && _anschlag.wartet()) return true;  // an accent, for its letter: the field would not know of it
  if (zurueck) {
    const auto [a, seite] = *std::exchange(_verlassen, std::nullopt);
    ebene.editor->betrachter.gehZuRechteck(seite, a->umriss(), SeitenLage::mitte, 0);
    weiterschreiben(seite, a, std::nullopt, false);
    // Saving has cut the blanks off the end. They are put back before a letter, so that "Hallo "
    // followed by "W" does not become "HalloW"; a typed blank or break does without them.
    if (getippt->find_first_not_of(" \n") == 0) dazuTippen(_leerraum);
  } else if (!offen()) {
    const auto [a, seite] = *st.auswahl;
    weiterschreiben(seite, a, gedrueckt(), false);
  }
  dazuTippen(*getippt);
  return true;
}

// Opens an annotation for writing. vorher stays the one in the document and is replaced on saving,
// while kopie is what the field shows and the format commands change.
void SchreibTeil::weiterschreiben(int seite, const AnmerkungPtr& a, std::optional<PdfPunkt> punkt, bool wort) {
  const AnmerkungPtr fest = alsFesteLegende(*a);
  // Quarter turns between the text and the reading direction; & 3 brings negative differences into
  // 0 to 3, so -1 becomes 3.
  const int q = ebene.textDrehung(seite), schief = (a->drehung - q) & 3;
  // A turned view changes nothing, and texts of turned groups are read from the right.
  const bool nurAnsicht = q != int(ebene.editor->eintrag(seite)->seite->rotation());
  // A text lying on its side is written in a turned copy. The original goes into s.liegend, and
  // ergebnis() later gives it the new text without turning it.
  const bool liegt = schief == 1 || (schief != 0 && nurAnsicht);
  const AnmerkungPtr kopie =
      liegt ? aufBlatt(seite, schriftGedreht(*fest, schief == 2 ? 2 : 1, q)) : aufrecht(seite, fest);
  if (liegt && punkt) {
    // The pressed point has to turn with the copy: its distance from the middle is turned left 4 -
    // schief times, so three times for schief 1, and set off from the copy's middle.
    PdfPunkt weg = *punkt - flaeche(*fest).mitte();
    for (int i = schief; i < 4; ++i) weg = nachLinks(weg);
    punkt = flaeche(*kopie).mitte() + weg;
  }
  const auto& p = kopie->punkte;
  st.imWerkzeugAuswaehlen({});
  Schreiben s{.art = kopie->art, .punkt = p[0], .vorher = a, .kopie = kopie};
  // The corner opposite punkte[0], in the order mitText() writes: index 3 for a callout, 1 for a
  // box. Boxes without a fixed size get no ecke and are treated like free text.
  if (kopie->legendeFest()) s.ecke = p[3];
  if (kopie->textkastenFest()) s.ecke = p[1];
  if (kopie->art == AnmerkungsArt::legende && p.size() > 1) s.spitze = p[1];
  if (liegt) s.liegend = a;
  neu(seite, std::move(s));
  // If neu() was put off, _s still belongs to the other text, whose cursor must not move.
  if (_s.vorher == a) auswaehlenDann(punkt, wort);
}

// The annotation turned so that it can be read, where it stands.
AnmerkungPtr SchreibTeil::aufrecht(int seite, const AnmerkungPtr& a) const {
  // The beginning of a text is another corner after turning. Unless the box is fixed, punkte[0]
  // moves there, so that the text covers the same place.
  const int q = ebene.textDrehung(seite);
  if (a->drehung == q) return a;
  return a->kopie([&](AnmerkungsDaten& k) {
    k.drehung = q;
    if (!a->kastenFest()) k.punkte[0] = rahmenPunkt(flaeche(*a), q, 0, 0);
  });
}

// ---------------------------------------------------------------- its result

AnmerkungPtr SchreibTeil::mitText(int seite, const Schreiben& s, const std::string& inhalt) const {
  // Unchanged text gives back the same object; insDokument() tells by that whether there is
  // anything to save.
  if (s.kopie && s.kopie->text == inhalt) return s.kopie;
  if (s.kopie) return aufBlatt(seite, s.kopie->kopie([&](AnmerkungsDaten& k) { k.text = inhalt; }));
  // A new text takes its looks from the tool's current settings, so changes made there while
  // typing show at once.
  AnmerkungsDaten d{.art = s.art,
                    .punkte = {s.punkt},
                    .farbe = st.farbeFuer(s.art),
                    .breite = st.breite,
                    .text = inhalt,
                    .schriftgroesse = st.groesse};
  if (s.spitze && s.ecke) {
    // Start of the box, tip, bend, opposite corner; the bend begins at the start of the box.
    // weiterschreiben() relies on this order.
    d.punkte = {s.punkt, *s.spitze, s.punkt, *s.ecke};
  } else if (s.ecke) {
    d.punkte.push_back(*s.ecke);
  }
  d.format = st.format;
  if (hatDeckkraft(s.art)) d.deckkraft = st.deckkraft;
  d.drehung = ebene.textDrehung(seite);
  if (istKasten(s.art)) d.textfarbe = 0xFF000000;
  AnmerkungPtr neu = st.mitFormat(neueAnmerkung(std::move(d)));
  // The distance of the form's lines matters from the second line on; a single line keeps the
  // spacing of the tool.
  if (s.zeilenabstand && inhalt.find('\n') != std::string::npos)
    neu = neu->kopie([&](AnmerkungsDaten& k) { k.format.zeilenabstand = *s.zeilenabstand; });
  return aufBlatt(seite, mitStandardKnick(*neu));
}

// What will stand in the document. For a text lying on its side just text, format and size go over
// to the original, so that its place and turn are not those of the copy.
AnmerkungPtr SchreibTeil::ergebnis(int seite, const std::string& inhalt) const {
  const AnmerkungPtr a = mitText(seite, _s, inhalt);
  if (!_s.liegend) return a;
  const AnmerkungPtr neu = _s.liegend->kopie([&](AnmerkungsDaten& k) {
    k.text = a->text;
    k.format = a->format;
    k.schriftgroesse = a->schriftgroesse;
  });
  return neu == _s.liegend ? neu : aufBlatt(seite, neu);
}

// The page in its own coordinates. width() and height() are those of the turned page, so they
// change places for odd quarter turns: 842 by 595 as seen becomes 595 by 842.
PdfRechteck SchreibTeil::blatt(int seite) const {
  const PdfPage& s = *ebene.editor->eintrag(seite)->seite;
  const bool quer = int(s.rotation()) % 2;
  return {0, 0, quer ? s.height() : s.width(), quer ? s.width() : s.height()};
}

// From the far corner of the page to the far corner of the text. Along a reading axis a positive
// part says how far the text sticks out there.
PdfPunkt SchreibTeil::hinaus(int seite, const Anmerkung& a) const {
  const PdfRechteck r = flaeche(a);
  return rahmenPunkt(r, a.drehung, 1, 1) - rahmenPunkt(blatt(seite), a.drehung, 1, 1);
}

// Pushes a text that sticks out back onto the page. Callouts stay where they are.
AnmerkungPtr SchreibTeil::aufBlatt(int seite, const AnmerkungPtr& a) const {
  if (a->art == AnmerkungsArt::legende || seite >= ebene.editor->bearbeitung->seitenzahl()) return a;
  const PdfRechteck blatt = this->blatt(seite);
  const PdfRechteck r = flaeche(*a);
  const SichtAchsen achsen = sichtAchsen(a->drehung);
  const PdfPunkt hinaus = this->hinaus(seite, *a);
  const PdfPunkt frei = rahmenPunkt(r, a->drehung, 0, 0) - rahmenPunkt(blatt, a->drehung, 0, 0);
  // Goes back by what sticks out, but by no more than the room before the text: 50 too long with
  // 30 in front moves by 30.
  const auto weit = [&](PdfPunkt achse) {  // its beginning stays on the page, however long it is
    return std::max(0.0, std::min(skalar(hinaus, achse), skalar(frei, achse)));
  };
  const PdfPunkt zurueck = achsen.x * -weit(achsen.x) + achsen.y * -weit(achsen.y);
  // The same object comes back when nothing moves, which keeps the comparisons with _s.vorher
  // working.
  return zurueck == PdfPunkt() ? a : a->verschoben(zurueck.x, zurueck.y);
}

// Room from the start of the text to the right edge of the page as seen, in page units: an edge at
// pixel 900 and a start at 300 give 400 at a zoom of 1.5.
double SchreibTeil::bisRand(int seite) const {
  const auto s = ebene.ansicht(seite);  // none when the page has left the view
  return s ? (s->rechteck.b - zuBildschirm(_s.punkt, *s).x) / s->faktor : _s.platz;
}

// Has to match the width freieZeilen() breaks at, including the half font size held back in
// amRandUmbrochen(); otherwise the field would wrap elsewhere than the saved text.
double SchreibTeil::freierPlatz(int seite) const {
  return bisRand(seite) - groesse() * ((istKasten(_s.art) ? 2 * INNEN : 0) + 0.5);
}

std::vector<std::string> SchreibTeil::freieZeilen(int seite, const std::string& inhalt) const {
  return amRandUmbrochen(inhalt, format(), groesse(), bisRand(seite) - (istKasten(_s.art) ? 2 * INNEN * groesse() : 0));
}

// Ends the writing. What is needed later is taken out of _s first, because verworfen() empties it.
void SchreibTeil::fertig(int seite, std::string inhalt) {
  // True for a text that stood in the document before the writing began, not for one merken() has
  // put there.
  const bool war = _s.vorher && !_s.gespeichert;
  _leerraum = inhalt.substr(ohneLeerraumAmEnde(inhalt).size());
  const AnmerkungPtr neu = insDokument(seite, inhalt);
  if (_s.seitentextDa && gehtWeiter()) _imBlatt = {ebene.editor->eintrag(seite)->kennung, _s, std::move(inhalt)};
  // If nothing was changed, the earlier annotation is the one to come back to.
  if (const AnmerkungPtr& a = neu ? neu : _s.vorher; a && gehtWeiter()) _verlassen = {a, seite};
  verworfen();
  // weiterschreiben() has cleared the selection; a text that was there before gets it back in its
  // new form.
  if (neu && war) st.imWerkzeugAuswaehlen({{neu, seite}});
}

// Saves while writing goes on. _s then points to the saved annotation, so that the next save
// replaces it instead of adding a second one.
void SchreibTeil::merken(int seite, std::string inhalt) {
  const bool war = _s.vorher && !_s.gespeichert;
  if (const AnmerkungPtr neu = insDokument(seite, std::move(inhalt))) {
    // For a text lying on its side the field goes on with the upright copy, while the document
    // holds the turned one.
    _s.kopie = _s.liegend ? mitText(seite, _s, neu->text) : neu;
    _s.vorher = neu;
    if (_s.liegend) _s.liegend = neu;
    // Marks an annotation that exists just because of this writing: insDokument() removes it again
    // when its text is emptied.
    _s.gespeichert = !war;
  }
}

void SchreibTeil::verworfen() {
  // Page text halts the display while it is written, see seitentextSetzen(); this lets it go on.
  if (std::exchange(_s, {}).seitentext) ebene.editor->anzeige->anhalten(false);
}

// Returns the annotation that now stands in the document, or null when nothing was changed or the
// text went into the page's own content.
AnmerkungPtr SchreibTeil::insDokument(int seite, std::string inhalt) {
  aufZeile(seite);
  // Free text has no width of its own, so the breaks at the page edge become real ones in the
  // saved string. Text that was opened and not changed is left as it was.
  if (!_s.ecke && !_s.liegend && (!_s.vorher || inhalt != _s.vorher->text))
    inhalt = verbunden(freieZeilen(seite, inhalt), "\n");
  inhalt = ohneLeerraumAmEnde(inhalt);
  const bool leer = getrimmt(inhalt).empty();
  // Decided once, before the text first enters the page; after that it stays page text.
  if (_s.seitentext && !_s.seitentextDa && !leer) {
    // Fields and photos that were placed here lie above the page: what is typed onto them has to lie above them.
    const PdfRechteck umriss = mitText(seite, _s, inhalt)->umriss();
    _s.seitentext = !verdeckt(ebene.editor->eintrag(seite)->felder, umriss) &&
                    std::ranges::none_of(ebene.anmerkungen(seite), [&](const AnmerkungPtr& a) {
                      return a->art == AnmerkungsArt::bild && a->rahmen().enthaelt(umriss.mitte());
                    });
    // An annotation has a larger ascent than page text, so the corner has to be found again to
    // keep the baseline on the line.
    aufZeile(seite);
  }
  if (!leer) laengeNennen(seite, *ergebnis(seite, inhalt));
  if (_s.seitentext) {
    // Empty text takes earlier page text away again. The position comes from mitText(), so that it
    // includes the push back onto the page.
    seitentextSetzen(seite, leer ? std::nullopt
                                 : std::optional(SeitenText{.position = mitText(seite, _s, inhalt)->punkte[0],
                                                            .text = inhalt,
                                                            .groesse = st.groesse,
                                                            .farbe = st.farbe,
                                                            .schrift = st.format.pdfSchrift(),
                                                            .drehung = ebene.textDrehung(seite)}));
    return nullptr;
  }
  if (leer) {
    // An older annotation whose text was emptied stays as it was; one made during this writing
    // goes.
    if (_s.gespeichert) ebene.entfernen(seite, _s.vorher);
    return nullptr;
  }
  const AnmerkungPtr a = ergebnis(seite, inhalt);
  if (a == _s.vorher) return nullptr;
  const auto& da = ebene.anmerkungen(seite);
  if (_s.vorher && std::find(da.begin(), da.end(), _s.vorher) != da.end()) {
    ebene.aendern(seite, _s.vorher, a);
    return a;
  }
  // The annotation was deleted meanwhile and nothing new was typed, so it stays deleted.
  if (_s.vorher && inhalt == _s.vorher->text) return nullptr;
  return ebene.hinzufuegen(seite, a);  // also when it was deleted meanwhile: what was typed was not
}

// What no paper will show must not be believed to be there.
void SchreibTeil::laengeNennen(int seite, const Anmerkung& a) const {
  if (a.art == AnmerkungsArt::legende || seite >= ebene.editor->bearbeitung->seitenzahl()) return;
  // Measured downwards as read. Less than half a font size past the edge is not reported: at size
  // 12, anything under 6.
  if (skalar(hinaus(seite, a), sichtAchsen(a.drehung).y) < a.schriftgroesse / 2) return;
  ebene.editor->meldung(tr("Der Text ist länger als die Seite: Sein Ende wird nicht gedruckt"), {.fehler = true});
}

void SchreibTeil::seitentextSetzen(int seite, std::optional<SeitenText> neu) {
  const EditorPtr e = ebene.editor;
  // When there is neither an old nor a new text, the two are equal and it ends here, so neu is set
  // wherever it is read below.
  if (neu == _s.seitentextDa || !e->gezeigt() || seite >= e->bearbeitung->seitenzahl()) return;
  if (!_s.seitentextDa) e->anzeige->anhalten(true);  // the page shows it when it is no longer being written
  e->aendern([&] {
    _s.seitentextDa ? e->bearbeitung->seitenTextErsetzen(seite, *_s.seitentextDa, neu)
                    : e->bearbeitung->seitenTextHinzufuegen(seite, *neu);
  });
  _s.seitentextDa = std::move(neu);
}

// A job that wrote the page anew has read its annotations again.
void SchreibTeil::blattGeaendert(const SeitenEintrag& vorher, const SeitenEintrag& jetzt) {
  // _s.vorher has to follow to the annotation that was read anew. Otherwise insDokument() would
  // not find it on the page and would add changed text a second time.
  if (!_s.vorher) return;
  const auto neu = nachfolger({_s.vorher}, vorher.anmerkungen, jetzt.anmerkungen);
  if (!neu.empty()) _s.vorher = neu[0];
}

// ---------------------------------------------------------------- format

TextFormat SchreibTeil::format() const {
  // Page text carries just font, bold and italic; the rest falls back to its defaults, so that the
  // field shows nothing the page cannot hold.
  TextFormat f = _s.kopie ? _s.kopie->format : st.format;
  if (!_s.seitentext) return f;
  return {.schrift = f.schrift, .fett = f.fett, .kursiv = f.kursiv};
}
double SchreibTeil::groesse() const { return _s.kopie ? _s.kopie->schriftgroesse : st.groesse; }

void SchreibTeil::formatSetzen(const std::function<void(TextFormat&)>& aendern) {
  // Starts from the full format and not from format(), which would lose underlining and alignment
  // while page text is written.
  TextFormat f = _s.kopie ? _s.kopie->format : st.format;
  aendern(f);
  // A continued text changes on its own; for a new one the tool's settings change, and so later
  // texts begin with them too.
  if (_s.kopie) {
    _s.kopie = _s.kopie->kopie([&](AnmerkungsDaten& k) { k.format = f; });
  } else {
    st.schriftSetzen(f);
  }
}

void SchreibTeil::groesseSetzen(double neu) {
  constexpr double kleinste = 4, groesste = 200;
  if (!_s.kopie) return st.schriftSetzen({}, neu);
  _s.kopie = _s.kopie->kopie([&](AnmerkungsDaten& k) { k.schriftgroesse = std::clamp(neu, kleinste, groesste); });
}

// Bar and menu both end here with the same ids. An id that matches none of the branches changes
// nothing.
void SchreibTeil::befehl(const std::string& id) {
  if (!offen()) return;
  if (id == "kleiner") groesseSetzen(groesse() - 1);
  if (id == "groesser") groesseSetzen(groesse() + 1);
  // The distance taken from the form would otherwise still override the chosen spacing in
  // mitText().
  if (id == "zeilenabstand") _s.zeilenabstand.reset();
  formatSetzen([&](TextFormat& f) {
    if (id == "fett") f.fett = !f.fett;
    if (id == "kursiv") f.kursiv = !f.kursiv;
    if (id == "unterstrichen") f.unterstrichen = !f.unterstrichen;
    if (id == "durchgestrichen") f.durchgestrichen = !f.durchgestrichen;
    if (id == "zeilenabstand") f.zeilenabstand = naechsterAbstand(f.zeilenabstand);
    // The buttons for fonts and alignments use the names of the enum values as ids.
    if (const auto schrift = ausName<TextSchrift>(id)) f.schrift = *schrift;
    if (const auto lage = ausName<AbsatzAusrichtung>(id)) f.ausrichtung = *lage;
  });
  ebene.neu();
  ebene.bewegt();
}

// ---------------------------------------------------------------- on the page

Radiert SchreibTeil::ersatz(int seite) const {
  // Nothing is drawn in place of the stored annotation while the field shows its text; otherwise
  // both would be seen at once.
  if (!offen() || seite != this->seite() || !_s.vorher) return {};
  return {{_s.vorher, {}}};
}

// One font size around the text still counts as near; a point on another page is far.
bool SchreibTeil::weitVon(int seite, PdfPunkt punkt) const {
  if (!offen()) return false;
  return seite != this->seite() || !gesetzt(seite)->umriss().erweitert(groesse()).enthaelt(punkt);
}

AnmerkungPtr SchreibTeil::gesetzt(int seite) const {
  // Free text gets its page edge breaks just as in saving, while a box wraps within its own width.
  return mitText(seite, _s, _s.ecke ? text.text() : verbunden(freieZeilen(seite, text.text()), "\n"));
}

// The box grows with its text; the letters are the field's.
AnmerkungPtr SchreibTeil::entwurf(int seite) const {
  if (!offen() || seite != this->seite() || !_s.ecke) return nullptr;
  const AnmerkungPtr a = mitText(seite, _s, text.text());
  // Breaks without letters, one fewer than there are lines: three lines give two breaks, so the
  // box has the right height and no letter is painted twice.
  return a->kopie([&](AnmerkungsDaten& k) { k.text = std::string(a->kastenZeilen().size() - 1, '\n'); });
}

Knoten SchreibTeil::leiste() {
  const TextFormat f = format();
  Kinder k;
  const auto knopf = [&](const char* symbol, std::string hinweis, std::string id, bool gewaehlt,
                         const char* schluessel = nullptr) {
    k.dazu(SymbolKnopf({.symbol = symbol,
                        .hinweis = std::move(hinweis),
                        .bei = [this, id] { befehl(id); },
                        .gewaehlt = gewaehlt,
                        .groesse = 18})
               .klasse("klein")
               .groesse(KNOPF, KNOPF)
               .als(schluessel ? schluessel : "schreib_" + id));
  };
  const auto knoepfe = [&](const auto& reihe) {
    for (const FormatKnopf& b : reihe) knopf(b.symbol, tr(b.titel), b.id, an(f, b.id));
  };
  knopf("text_kleiner", tr("Kleiner"), "kleiner", false);
  k.dazu(Text(std::to_string(std::lround(groesse())) + " pt").klasse("klein").als("schreib_groesse"));
  knopf("text_groesser", tr("Größer"), "groesser", false);
  for (const TextSchrift s : alle<TextSchrift>()) {
    const std::string name(familie(s));
    // Takes no focus, so that choosing a font does not interrupt the typing.
    k.dazu(Druck({.inhalt = Text(name.substr(0, 1)).klasse("fett").mitte(),
                  .bei = [this, id = std::string(nameVon(s))] { befehl(id); },
                  .gewaehlt = f.schrift == s,
                  .fokussierbar = false,
                  .text = name})
               .klasse("symbolknopf klein")
               .groesse(KNOPF, KNOPF)
               .hinweis(name)
               .als("schreib_" + std::string(nameVon(s))));
  }
  knoepfe(STILE);
  // The bar offers for page text just what the page's own content can hold.
  if (!_s.seitentext) {
    knoepfe(ABSATZ);
    knopf("zeilenabstand", tr("Zeilenabstand"), "zeilenabstand", false);
    k.dazu(Text(zeilenabstandText(f.zeilenabstand)).klasse("klein").rand(0, 0, 6, 0).als("schreib_abstand"));
  }
  return knopfreihe(std::move(k)).klasse("erhoben rahmen schatten").als("schreibleiste");
}

// With no field open, this may place an invisible point on the first visible page, by which
// taste() knows that the page is shown. With one open, it builds the field, its frame and the bar.
Kinder SchreibTeil::bauen(const SeitenAnsicht& s) {
  // Keys are for the document that is shown.
  if ((angetippt() || unterbrochen()) && s.index == ebene.editor->betrachter.sichtbareSeiten().front().index)
    return {Abstand(1, 1).durchlaessig().anker(_gezeigt).platz({.links = 0, .oben = 0})};
  if (!offen() || s.index != seite()) return {};
  // Lines of the page may have been read, or the size changed, since the last build, so the corner
  // is settled before anything is measured.
  aufZeile(s.index);
  TextFormat f = format();
  const double g = groesse(), pixel = g * s.faktor, innen = istKasten(_s.art) ? INNEN * g : 0;
  const std::string inhaltJetzt = text.text();
  const bool fest = _s.ecke.has_value();
  const AnmerkungPtr jetzt = gesetzt(s.index);
  const int q = _s.seitentext ? drehung(s) : jetzt->drehung;
  const Punkt ort = zuBildschirm(sichtPunkt(fest ? jetzt->kastenObenLinks() : jetzt->punkte[0], q, innen, innen), s);

  const std::vector<std::string> zeilen = fest ? jetzt->kastenZeilen() : freieZeilen(s.index, inhaltJetzt);
  // From the finished annotation, because the spacing of the form's lines may have replaced that
  // of the format.
  if (!_s.seitentext) f.zeilenabstand = jetzt->format.zeilenabstand;
  const double zeilenhoehe = 1.2 * f.zeilenabstand * pixel, hoehe = double(zeilen.size()) * zeilenhoehe;
  double platz = 0;
  if (fest) {
    const PdfRechteck r = jetzt->kastenRechteck();
    // Inside width of the box in pixels: 150 wide at size 12 and zoom 2 leaves 300 - 19.2 = 280.8.
    // At least 20 stay, however narrow it is.
    platz = std::max(20.0, (q & 1 ? r.hoehe() : r.breite()) * s.faktor - 2 * innen * s.faktor);
  } else {
    for (const std::string& z : zeilen) platz = std::max(platz, gemalteBreite(z, f) * pixel);
  }

  const FeldArt eingabe = this->feld();
  SchreibfeldArt feld;
  feld.steuerung = text;
  feld.fokus = eingabe.fokus;
  feld.tasten = eingabe.tasten;
  if (!_s.still) feld.platzhalter = tr("Text");
  feld.schrift = genaueSchrift(f, std::max(1.0, pixel));
  const Farbe farbe = _s.kopie ? _s.kopie->schriftFarbe() : _s.seitentext ? st.farbe : st.textFarbeFuer(_s.art);
  // The alpha byte is set to full, so the letters are opaque while typing.
  feld.farbe = farbe | 0xFF000000;
  feld.unterstrichen = f.unterstrichen;
  feld.durchgestrichen = f.durchgestrichen;
  feld.vorlage = inhaltJetzt;
  feld.zeilen = gesetzteZeilen(inhaltJetzt, zeilen, f, pixel, oberlaenge() * s.faktor, platz);
  feld.gleichmaessig = feld.jedeFuerSich = true;
  // More lines than typed breaks means that the page edge has wrapped some. Just then does free
  // text get a right limit; otherwise the field may grow with its line.
  const bool umbrochen = !fest && zeilen.size() > geteilt(inhaltJetzt, "\n").size();
  feld.rechts = fest ? platz : umbrochen ? freierPlatz(s.index) * s.faktor : 0;
  feld.abstand = zeilenhoehe;
  feld.ausrichtung = faktor(f.ausrichtung);
  // Room below the first baseline in its line, at least 0.3 font sizes: at 20 pixels and spacing
  // 1.5 it is 36 - 18 = 18 for an annotation. Needs at least one line, for empty text too.
  feld.unten = std::max(0.3 * pixel, zeilenhoehe - feld.zeilen.front().grundlinie);
  feld.fussFrei = !fest;  // who fills in tight rows clicks there for the next one
  // An empty field has to be wide enough for its placeholder.
  feld.breite = std::max(platz, inhaltJetzt.empty() ? gemalteBreite(feld.platzhalter, f) * pixel : 0) + 3;
  // The first change ends still, so frame and bar come with the next build.
  feld.beiAenderung = [this](std::string) {
    _s.still = false;
    ebene.neu();
    ebene.bewegt();
  };
  feld.beiCursor = [this](Rechteck r) { cursorZeigen(r); };
  // Reads the format again when the menu opens, so that the ticks show the state of that moment.
  feld.menue = [this] {
    const TextFormat f = format();
    std::vector<MenueZeile> zeilen{{.trenner = true}};
    const auto dazu = [&](const auto& reihe) {
      for (const FormatKnopf& b : reihe) zeilen.push_back({.id = b.id, .text = tr(b.titel), .haken = an(f, b.id)});
    };
    dazu(STILE);
    if (!_s.seitentext) {
      dazu(ABSATZ);
      zeilen.push_back(
          {.id = "zeilenabstand", .text = tr("Zeilenabstand") + ": " + zeilenabstandText(f.zeilenabstand)});
    }
    zeilen.push_back({.id = "kleiner", .text = tr("Kleiner")});
    zeilen.push_back({.id = "groesser", .text = tr("Größer")});
    return zeilen;
  };
  feld.beiMenue = [this](std::string id) { befehl(id); };

  Knoten inhalt = Schreibfeld(std::move(feld)).vorlesen(tr("Text")).als("text_auf_seite");
  if (fest) {
    inhalt = std::move(inhalt).platz({.links = ort.x, .oben = ort.y});
  } else {
    // The frame lies outside the text: the field moves up and left by RAHMEN, so that the letters
    // stand where the page will have them.
    inhalt = Schichten({std::move(inhalt).rand(RAHMEN), _s.still ? Knoten() : feldRahmen(FELD_RAHMEN)})
                 .als("schreibfeld")
                 .platz({.links = ort.x - RAHMEN, .oben = ort.y - RAHMEN});
  }

  if (_s.still) return {std::move(inhalt)};
  // Who fills in a table taps its next cell, a little higher or in the row above: what is typed then must not go on
  // here.
  const double frei = RAHMEN + (fest ? 0 : zeilenhoehe);
  // The width asked for follows the number of buttons in leiste(), fewer for page text; a button
  // added there has to be counted here too.
  const Punkt bei =
      leistenort(s, {ort.x, ort.y - frei, platz, hoehe + 2 * frei}, (_s.seitentext ? 9 : 17) * KNOPF, LEISTE_HOEHE);
  return {std::move(inhalt), leiste().platz({.links = bei.x, .oben = bei.y})};
}

}  // namespace ostrel
