// The frame around the selected text: what its handles, its bar and its menu do.
#include <algorithm>
#include <cmath>

#include "data/modell/anmerkungen/treffer.h"
#include "data/modell/text/absatz.h"
#include "data/seiteninhalt/schriften/schrift_stil.h"
#include "engine/seiteneinheit.h"
#include "grund/leserichtung.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/kontextmenue.h"
#include "oberflaeche/navigator.h"
#include "widgets/anmerkungen/masse_dialog.h"
#include "widgets/anmerkungen/sicht.h"
#include "widgets/kern/anzeige_dokument.h"
#include "widgets/text/text_bearbeiten.h"

namespace ostrel {

// Builds the frame only on the page that holds the selected text, and nothing while the field is
// open or the mode is another. The page is found by its kennung each time, so the frame follows it
// when its index changes; a page that is gone gives no index, which never equals s.index. The
// frame's area runs from the page's left edge to the right edge of the viewer: with a viewer 800
// wide and a page at 200 that is 600, and at 900 the floor of 1 keeps it from going negative.
Kinder TextBearbeiter::blockKnoten(const SeitenAnsicht& s) {
  if (!_block || !_ebene || _feld->offen() || _ebene->steuerung->modus != Modus::textBearbeiten) return {};
  const auto seite = e->seiteMit(_block->kennung);
  if (seite != s.index) return {};
  // The task gets shared_from_this() along, because the handlers below return at once while the
  // work they began goes on across waits.
  const auto los = [this](Aufgabe<> a) { starten(std::move(a), shared_from_this()); };
  return {ObjektRahmen({.seite = s,
                        .rahmen = textRahmen(_block->info),
                        .beiAktion = [this, los](RahmenAktion a) { los(blockAktion(a)); },
                        .beiTippen = [this, los, i = s.index](PdfPunkt p) { los(antippen(i, p, Tippart::imBlock)); },
                        .beiMenue = [this, los](Punkt fenster) { los(objektMenue(fenster)); },
                        .leiste = [this] { return blockLeiste(); }})
              .anker(_blockAnker)
              .als("textblock_" + std::to_string(s.index))
              .platz({.links = 0,
                      .oben = 0,
                      .breite = std::max(1.0, e->betrachter.breite() - s.rechteck.x),
                      .hoehe = s.rechteck.h})};
}

// The bar for the frame. Its buttons look at _block when they are pressed, not when they are
// built, since the selection may have ended in between.
Kinder TextBearbeiter::blockLeiste() {
  const auto knopf = [](const char* id, const char* symbol, std::string hinweis, Rueckruf<> bei) {
    return SymbolKnopf({.symbol = symbol, .hinweis = std::move(hinweis), .bei = std::move(bei), .groesse = 18})
        .klasse("klein")
        .als(std::string("textblock_") + id);
  };
  return {knopf("schreiben", "text_bearbeiten", tr("Text bearbeiten"), [this] { return blockSchreiben(); }),
          knopf("masse", "masse", tr("Position und Größe …"), [this] { return blockMasse(); }),
          knopf("drehen", "seite_drehen", tr("Um 90° drehen"), [this] { return blockDrehen(); }),
          knopf("schrift", "schriften", tr("Schriftdetails"),
                [this]() -> Aufgabe<> {
                  if (_block) co_await schriftDetails(_block->info);
                }),
          knopf("loeschen", "loeschen", tr("Text löschen"), [this]() -> Aufgabe<> {
            // Both arguments are taken by value, which is needed here: textLoeschen clears _block
            // before it uses them.
            if (_block) co_await textLoeschen(_block->kennung, _block->info);
          })};
}

// Opens the text for writing as if one had clicked into the middle of its first line, or of the
// frame where no paragraph is known. The middle of a whole paragraph could fall on any of its
// lines or between two.
Aufgabe<> TextBearbeiter::blockSchreiben() {
  const auto seite = _block ? e->seiteMit(_block->kennung) : std::nullopt;
  if (!seite) co_return;
  const TextObjektInfo& info = _block->info;
  co_await antippen(*seite, info.absatz ? info.absatz->front().rechteck.mitte() : info.rahmen.mitte(), Tippart::direkt);
}

// Home and End mean the line that was clicked, with Ctrl its text, not the document: where that begins or ends.
static PdfPunkt zeilenrand(const TextObjektInfo& info, PdfPunkt punkt, const Taste& t) {
  // Without baselines there is no direction to go by, so the cursor stays where the click was.
  if (info.grundlinien.empty()) return punkt;
  const bool anfang = t.wert == taste::pos1;
  auto zeile = anfang ? info.grundlinien.begin() : info.grundlinien.end() - 1;
  // Without Ctrl the line is the one whose baseline runs nearest to the clicked point, measured to
  // the stretch between its ends and not to the endless line through it.
  if (!t.strg())
    zeile = std::ranges::min_element(info.grundlinien, {}, [&](const Grundlinie& g) {
      return abstand(punkt, naechsterAufStrecke(punkt, g.anfang, g.ende));
    });
  // The baselines and the lines of the paragraph are matched by their index. Where the paragraph
  // has no such line, the frame of the whole text has to do.
  const size_t nr = size_t(zeile - info.grundlinien.begin());
  const PdfRechteck r = info.absatz && nr < info.absatz->size() ? (*info.absatz)[nr].rechteck : info.rahmen;
  const PdfPunkt weg = zeile->ende - zeile->anfang;
  const bool waagrecht = std::fabs(weg.x) >= std::fabs(weg.y);
  // The baseline's direction decides which side is the beginning. With weg.x = 200, Home gives
  // true == true and so the left side, End the right one. With weg.x = -200, Home gives true ==
  // false and so the right side. Lines that stand upright do the same with bottom and top.
  const bool davor = anfang == ((waagrecht ? weg.x : weg.y) >= 0);
  return waagrecht ? PdfPunkt{davor ? r.links : r.rechts, r.mitte().y}
                   : PdfPunkt{r.mitte().x, davor ? r.unten : r.oben};
}

// Who has clicked into a text and types, means that text, there, wherever one has scrolled since. What is typed before
// the page has told which one it is waits for it.
bool TextBearbeiter::taste(const Taste& t) {
  // Returns whether the key is used up here. Keys go one of three ways: straight into the open
  // field, into _getippt while a text is still opening, or into _getippt with a new task that
  // opens the text and then hands them over.
  if (!_ebene || ebeneOffen() || Tastatur::instanz().textfeldAktiv()) return false;
  const auto seite = _block ? e->seiteMit(_block->kennung) : std::nullopt;
  // A text counts as still opening until _getippt has been handed over, even if the field is
  // already there. Else a second task would be started for the same text.
  const bool oeffnet = _oeffnet || (_tippLaeuft && e->betrachter.hatFokus()) || (_feld->offen() && !_getippt.empty());
  if (oeffnet && t.unten && t.wert == taste::escape && !_getippt.empty()) return true;  // or the word would be lost
  // The frame has to be shown and in view for the key to mean the selected text directly;
  // otherwise only the stricter way by ausDemBlick is left.
  const bool da =
      !oeffnet && !_feld->offen() && seite && _blockAnker.gezeigt() && e->imBlick(*seite, textRahmen(_block->info));
  if ((da || oeffnet) && t.unten && t.ist("Strg+A")) {  // of this text, as what is typed next
    const std::string alles(1, SeitentextTeil::ALLES);
    // Select-all travels as one character among the typed ones, so it keeps its place in their
    // order: what was typed before it is selected, what comes after replaces it.
    _feld->offen() ? _feld->dazuTippen(alles) : void(_getippt += alles);
    // While a text is opening, the running task delivers _getippt by itself, so only the selected,
    // closed text needs one.
    if (da) starten(blockWeiterschreiben(), shared_from_this());
    return true;
  }
  // Enter with a text selected but out of view is not taken, and falls through to the return of
  // false below.
  const bool fern = !da && !oeffnet && ausDemBlick() && !(_block && t.wert == taste::enter);
  if (!da && !oeffnet && !fern) return false;
  // Home and End count with no modifier or with Ctrl alone; with Shift, for instance, they are
  // left to _anschlag.
  const bool rand = t.unten && !(t.mods & ~mod::strg) && (t.wert == taste::pos1 || t.wert == taste::ende);
  const bool rueck = da && t.unten && !t.mods && t.wert == taste::rueck;  // meant for a letter, as Delete is
  const auto getippt = fern || rueck ? _anschlag.ausDerFerne(t) : _anschlag.von(t);
  // Before the first letter, Home and End only move the point at which the text will open, and the
  // latest one wins. Once letters wait, the key has to go in line behind them, so it takes the way
  // through _getippt.
  if (rand && !fern && !_feld->offen() && _getippt.empty()) {
    _zeilenrand = t;
  } else if (!getippt) {
    return false;
  } else if (_feld->offen()) {
    return _feld->dazuTippen(*getippt), true;
  } else {
    _getippt += *getippt;
  }
  // At most one opening task runs: not while one is on its way, nor while _anschlag still waits
  // for more. Without _block it is ausDemBlick that let the key through, so _unterbrochen is set,
  // which zurueckInText relies on.
  if (!oeffnet && !_anschlag.wartet() && (fern || rueck || _zeilenrand || !_getippt.empty()))
    starten(_block ? blockWeiterschreiben() : zurueckInText(), shared_from_this());
  return true;
}

namespace {
// Also when the page cannot be read: else keys would wait for ever.
struct Waehrend {
  // Keeps a reference, so the flag must outlive the coroutine that holds this. The end writes
  // false, not the value from before: two of them at once on one flag would clear it too early,
  // and so would a copy, which is why copying is forbidden.
  explicit Waehrend(bool& merker) : _merker(merker) { _merker = true; }
  Waehrend(const Waehrend&) = delete;
  Waehrend& operator=(const Waehrend&) = delete;
  ~Waehrend() { _merker = false; }

 private:
  bool& _merker;
};
}  // namespace

// Opens the selected text at _blockPunkt and then delivers what was typed. From here to the end
// _oeffnet is set, so taste collects further keys instead of starting this again.
Aufgabe<> TextBearbeiter::blockWeiterschreiben() {
  const auto seite = _block ? e->seiteMit(_block->kennung) : std::nullopt;
  if (!seite) co_return;
  const Waehrend oeffnet(_oeffnet);
  _letzter = {};  // the cursor, not the word
  if (const PdfRechteck rahmen = textRahmen(_block->info); !e->imBlick(*seite, rahmen))
    e->betrachter.gehZuRechteck(*seite, rahmen, SeitenLage::mitte, 0);
  // Taken out before the wait, so that a Home or End pressed during it can be told apart and
  // dropped afterwards.
  if (const auto t = std::exchange(_zeilenrand, std::nullopt)) _blockPunkt = zeilenrand(_block->info, _blockPunkt, *t);
  co_await antippen(*seite, _blockPunkt, Tippart::imBlock);
  _zeilenrand.reset();  // the key was held while it opened
  // The field is asked for again, as it may be gone after the wait. The exchange empties _getippt
  // in the same step, which is also what tells taste that the opening is over.
  if (_feld) _feld->dazuTippen(std::exchange(_getippt, ""));
}

// Tells whether keys may still mean a text one has left or scrolled away from. It does not look at
// the view itself: taste asks only after it has found the text not in reach. A selected text goes
// before an interrupted one, and its page must still exist.
bool TextBearbeiter::ausDemBlick() const {
  return (_block || _unterbrochen) && !_feld->offen() && _ebene->steuerung->modus == Modus::textBearbeiten &&
         e->betrachter.hatFokus() && e->seiteMit(_block ? _block->kennung : _unterbrochen->text.kennung);
}

// What was written meanwhile is taken back for it: so it stays one text, with its cursor, and one step to undo.
Aufgabe<> TextBearbeiter::zurueckInText() {
  // Needs _unterbrochen to be set on entry. It stays in place during the first wait and is taken
  // out only afterwards, so it may have been cleared by then; hence the checks of u.
  const Waehrend oeffnet(_oeffnet);
  const int64_t kennung = _unterbrochen->text.kennung;
  const PdfPagePtr wie = co_await bereiteSeite(kennung);
  auto u = std::exchange(_unterbrochen, std::nullopt);
  // The same stand as on leaving means that nothing was changed since. Only then do the kept text
  // and cursor still fit, and only then is the latest step the one to take back.
  const bool wieVerlassen = u && u->danach == e->bearbeitung->stand();
  if (u && wie && !wieVerlassen) {  // what stands there now
    auto info = co_await textObjektBei(wie, beginnVon(u->text.info));
    // The text was changed meanwhile, so the old cursor may point past its end or into other
    // words. It goes to the end of the text as read now.
    if (info) u->text = Seitentext(kennung, std::move(*info)), u->cursor = u->text.inhalt.size();
    if (!info) u.reset();
  }
  // Looked up after the waits, because pages may have been moved or removed during them.
  const auto seite = e->gezeigt() ? e->seiteMit(kennung) : std::nullopt;
  if (!_feld) co_return;
  if (u && wie && seite && !_feld->offen()) {
    // Must come before the field opens: the kept text already contains the change, and without
    // undoing it first the page would keep that as a step of its own.
    if (wieVerlassen && u->geaendert) e->aendern([this] { e->bearbeitung->rueckgaengig(); });
    e->betrachter.gehZuRechteck(*seite, textRahmen(u->text.info), SeitenLage::mitte, 0);
    e->anzeige->anhalten(true);
    _feld->schreiben(*seite, std::move(u->text));
    _feld->cursorSetzen(u->cursor);
  }
  _zeilenrand.reset();
  // Also done when the text could not be opened again, so that _getippt does not stay full and
  // hold later keys back.
  _feld->dazuTippen(std::exchange(_getippt, ""));
}

// ---------------------------------------------------------------- moving, stretching, turning

namespace {

// A side of the page, as one reads the text: on landscape pages it often lies on its side.
char gelesen(char seite, const TextObjektInfo& text) {
  // The sides in steps of a quarter turn: right, top, left, bottom. Text running upwards has
  // viertel 1, so the page's top side, at index 1, becomes (1 + 4 - 1) % 4 = 0, the right end of
  // the line. The 4 keeps the unsigned difference from going below zero. The side passed in must
  // be one of these four letters.
  constexpr std::string_view SEITEN = "rolu";
  if (text.grundlinien.empty()) return seite;
  PdfPunkt weg = text.grundlinien.front().ende - text.grundlinien.front().anfang;
  // A right-to-left line whose baseline goes from right to left is not upside down. Turned round,
  // it counts as no quarter turn instead of two.
  if (linkslaeufig(zuUtf32(text.text))) weg = -weg;
  const size_t viertel = std::fabs(weg.x) >= std::fabs(weg.y) ? (weg.x < 0 ? 2 : 0) : weg.y > 0 ? 1 : 3;
  return SEITEN[(SEITEN.find(seite) + 4 - viertel) % 4];
}

}  // namespace

// Chooses between two kinds of change. Pulling a paragraph at the left or right end of its lines
// wraps it anew; all else, such as moving, turning or pulling at the other sides, maps the objects
// by a matrix.
Aufgabe<> TextBearbeiter::blockAktion(RahmenAktion aktion) {
  if (!_block || !e->bearbeitung->rechte().aendern || !frei()) co_return;
  const auto* zug = std::get_if<RahmenSeite>(&aktion);
  const char seite = zug ? gelesen(zug->seite, _block->info) : ' ';
  // Past this line seite is 'l' or 'r', which it can be only with a side pulled, so zug is not
  // null below.
  if (!_block->info.absatz || (seite != 'l' && seite != 'r')) {
    if (const auto m = rahmenMatrix(aktion, textRahmen(_block->info))) co_await blockAbbilden(*m);
    co_return;
  }
  // A paragraph is set anew in its new width.
  const Block b = *_block;
  const std::string text = b.info.bearbeitungsText();
  // A betrag of 30 at 'r' becomes an einzugRechts of -30, one of -20 becomes 20; the other side
  // stays 0. Old and new text are the same, so only the wrapping changes.
  TextAenderung a{.einzugLinks = seite == 'l' ? -zug->betrag : 0,
                  .einzugRechts = seite == 'r' ? -zug->betrag : 0,
                  .zeilen = b.info.absatz,
                  .rechteck = b.info.rahmen,
                  .alt = text,
                  .neu = text};
  // Left is passed on by leaving the alignment unset, as the text dialog does too.
  if (const TextAusrichtung lage = Seitentext(b.kennung, b.info).erkannt(); lage != TextAusrichtung::links)
    a.ausrichtung = lage;
  blockSetzen(std::nullopt);
  co_await uebernehmen(b.kennung, std::move(a), tr("Umbruchbreite geändert"));
}

// Applies the matrix to the objects that make up the text, then selects the text again in its new
// place. It works on a copy of the block, since _block is cleared on the way and may be set anew
// during the waits.
Aufgabe<> TextBearbeiter::blockAbbilden(std::array<double, 6> m) {
  constexpr double rand = 1.5;
  const Block b = *_block;
  const PdfRechteck alt = textRahmen(b.info), suche = alt.erweitert(rand);
  const auto seite = e->seiteMit(b.kennung);
  if (!seite) co_return;
  std::vector<int> objekte;
  // Strike-outs, underlines and what a marker pen left reach a little beyond the letters, colours over the blank
  // behind.
  constexpr double HOCH = 0.25, LEERE = 0.6;  // font sizes
  // At 12 pt the strokes may reach 3 points beyond the text above and below, and with the 4.2
  // added next 7.2 at the sides. For small sizes the floor of 1.5 holds: at 4 pt a quarter would
  // be only 1.
  PdfRechteck striche = alt.erweitert(std::max(rand, HOCH * b.info.groesse));
  striche.links -= (LEERE - HOCH) * b.info.groesse;
  striche.rechts += (LEERE - HOCH) * b.info.groesse;
  const auto liegtDarin = [&](const SeitenObjekt& o) {
    // Type 1 belongs to the text if its middle lies in the slightly widened frame. Type 2 has to
    // lie in the wider one entirely, which is so when joining the two adds nothing; a larger shape
    // that merely crosses the text stays where it is.
    return o.typ == 1 ? suche.enthaelt(o.rahmen.mitte()) : o.typ == 2 && striche.vereint(o.rahmen) == striche;
  };
  const auto dazu = [&](const SeitenObjekt& o) {  // where it lies on other text now, only its own goes on
    const bool ja = b.objekte.empty() ? liegtDarin(o) : std::ranges::find(b.objekte, o.index) != b.objekte.end();
    if (ja) objekte.push_back(o.index);
    return ja;
  };
  int anzahl = 0;
  const bool gut = co_await e->aendernMit([&]() -> Aufgabe<> {
    // Writing anew and mapping share one schritt, as the first is only a preparation for the
    // second.
    co_await e->bearbeitung->schritt([&]() -> Aufgabe<> {
      if (b.info.ausReihe && b.objekte.empty()) {  // written anew as it is, it is an object of its own
        const std::string& text = b.info.bearbeitungsText();
        co_await e->bearbeitung->textAendern(
            *seite, {.zeilen = b.info.absatz, .rechteck = b.info.rahmen, .alt = text, .neu = text});
      }
      anzahl = co_await e->bearbeitung->objekteTransformieren(*seite, dazu, m);
    });
  });
  if (!e->gezeigt()) co_return;
  // The old frame no longer fits the page, whether or not the change went through.
  blockSetzen(std::nullopt);
  if (!gut) co_return;
  if (anzahl == 0) co_return e->meldung(tr("Der Text ließ sich nicht als Objekt fassen"));
  if (!co_await e->leseansicht()) co_return;
  const auto hier = e->seiteMit(b.kennung);
  // If another text was selected or opened during the waits, that one stands and is not replaced.
  if (!hier || !e->gezeigt() || _block || _feld->offen()) co_return;
  const PdfMatrix weg{m[0], m[1], m[2], m[3], m[4], m[5]};
  // The remembered click moves with the text: with the matrix 1, 0, 0, 1, 10, 0 a click at x = 50
  // becomes 60.
  _blockPunkt = weg.punkt(_blockPunkt.x, _blockPunkt.y);  // who types now goes on there
  blockSetzen(Block{b.kennung, b.info.abgebildet(weg), e->eintrag(*hier), std::move(objekte)});
}

// Goes through blockAktion and so through its checks. A turn is not a pulled side, so it always
// ends in the matrix there.
Aufgabe<> TextBearbeiter::blockDrehen() {
  if (_block) co_await blockAktion(RahmenGedreht{90, textRahmen(_block->info).mitte()});
}

// As one sees the page, and on paper.
Aufgabe<> TextBearbeiter::blockMasse() {
  const auto seite = _block ? e->seiteMit(_block->kennung) : std::nullopt;
  if (!seite) co_return;
  const PdfRechteck r = textRahmen(_block->info);
  const SeitenSicht sicht = sichtAuf(*e, *seite);
  // The view's numbers are multiplied by this for the dialog and divided by it on the way back.
  // With 2 points per unit an x of 100 is shown as 200, and an entry of 210 comes back as 105.
  const double einheit = punkteJeEinheit(e->eintrag(*seite)->seite);
  const SichtRahmen da = sicht.rahmen(r);
  const auto neu = co_await masseDialog(
      {.x = einheit * da.x, .y = einheit * da.y, .breite = einheit * da.breite, .hoehe = einheit * da.hoehe});
  // All is checked again, since the selection, the rights or other work may have changed while the
  // dialog was open.
  if (!neu || !e->gezeigt() || !_block || !e->bearbeitung->rechte().aendern || !frei()) co_return;
  const PdfRechteck dort =
      sicht.rechteck({neu->x / einheit, neu->y / einheit, neu->breite / einheit, neu->hoehe / einheit});
  // A frame without width or height cannot be stretched to a size; the factor 1 avoids the
  // division by zero and leaves a plain move.
  const double sx = r.breite() > 0 ? dort.breite() / r.breite() : 1;
  const double sy = r.hoehe() > 0 ? dort.hoehe() / r.hoehe() : 1;
  // The shift makes up for what scaling does to the corner. From left 100, width 50 to left 120,
  // width 100: sx is 2, the shift 120 - 200 = -80, so 100 goes to 120 and 150 to 220.
  co_await blockAbbilden({sx, 0, 0, sy, dort.links - sx * r.links, dort.unten - sy * r.unten});
}

// Deletes by a change that names the old text and gives no new one. The info has to be a copy, as
// callers pass that of _block, which is cleared here first.
Aufgabe<> TextBearbeiter::textLoeschen(int64_t kennung, TextObjektInfo info) {
  if (!e->bearbeitung->rechte().aendern || !frei()) co_return;
  blockSetzen(std::nullopt);
  co_await uebernehmen(kennung, {.zeilen = info.absatz, .rechteck = info.rahmen, .alt = info.bearbeitungsText()});
}

// With the text out of view the first press only brings it back, so nothing changes unseen; the
// next one then opens it. True means that the gesture is used up.
bool TextBearbeiter::geste(Geste geste) {
  if (geste != Geste::loeschen || !_block || e->ansicht.modus != EditorModus::lesen || _feld->offen()) return false;
  const auto seite = e->seiteMit(_block->kennung);
  if (!seite || _ebene->steuerung->modus != Modus::textBearbeiten) return false;
  if (const PdfRechteck rahmen = textRahmen(_block->info); !e->imBlick(*seite, rahmen)) {
    e->betrachter.gehZuRechteck(*seite, rahmen, SeitenLage::mitte);
  } else {
    starten(blockWeiterschreiben(), shared_from_this());  // a letter is to go, not the text: that has a button
  }
  return true;
}

Aufgabe<> TextBearbeiter::schriftDetails(TextObjektInfo info) {
  const SchriftStil stil(info.schrift);
  const auto datei = stil.systemschrift();
  // Three cases in this order: embedded font, font file of the system, standard font. Of the file
  // only the name is shown: "/a/b/x.ttf" gives "x.ttf", and without a slash rfind + 1 wraps to 0,
  // which keeps the whole name.
  const std::string ersatz = info.eingebettet
                                 ? tr("keiner, die eingebettete Schrift wird genutzt, solange sie alle Zeichen hat")
                             : datei ? datei->substr(datei->rfind('/') + 1) + " (" + tr("System") + ")"
                                     : stil.standardschrift();
  const std::pair<std::string, std::string> zeilen[] = {{tr("Schrift"), info.schrift},
                                                        {tr("Eingebettet"), info.eingebettet ? tr("Ja") : tr("Nein")},
                                                        {tr("Größe"), zahlText(1, info.groesse) + " pt"},
                                                        {tr("Ersatz beim Bearbeiten"), ersatz}};
  std::vector<std::pair<std::string, std::string>> liste(std::begin(zeilen), std::end(zeilen));
  co_await dialogZeigen<bool>([liste](Ausgang<bool> aus) {
    Kinder k;
    for (const auto& [name, wert] : liste)
      k.dazu(
          Zeile({Text(name + ":", {.kuerzen = false}).klasse("fett").oben(), Text(wert, {.umbruch = true}).dehnen()}, 6)
              .als("schriftdetail_" + name));
    return DialogRahmen(
        {.titel = tr("Schriftdetails"),
         .inhalt = Spalte(std::move(k), 6),
         .knoepfe = {Knopf({.text = tr("Schließen"), .bei = [aus] { aus.abbrechen(); }}).als("schliessen")}});
  });
}

// ---------------------------------------------------------------- its menu

Aufgabe<> TextBearbeiter::objektMenue(Punkt fenster) {
  constexpr size_t laengster = 120;
  const auto stelle = e->betrachter.stelleBei(fenster);
  // Where no page or no text lies under the pointer, the viewer's own menu opens instead.
  if (!stelle || stelle->index >= e->bearbeitung->seitenzahl()) co_return e->betrachter.kontextmenue(fenster);
  const PdfPunkt punkt = stelle->punkt;
  // The kennung is kept across the waits and turned into an index again after each, since an index
  // may mean another page by then.
  const int64_t kennung = e->eintrag(stelle->index)->kennung;
  // Writing in progress must be finished before the page is read; otherwise the menu would offer a
  // text that is about to change.
  if (!co_await abgeschlossen()) co_return;
  const auto da = e->seiteMit(kennung);
  const PdfPagePtr wie = da ? gezeigte(*da) : nullptr;
  if (!wie) co_return;
  const auto info = co_await textObjektBei(wie, punkt);
  if (!e->gezeigt()) co_return;
  if (!info) co_return e->betrachter.kontextmenue(fenster);

  const PdfRechte& rechte = e->bearbeitung->rechte();
  const bool frei = !e->beschaeftigt(), aendern = rechte.aendern && frei;
  std::vector<MenueZeile> zeilen;
  const auto dazu = [&](const char* id, const char* symbol, std::string text, bool aktiv) {
    zeilen.push_back(
        {.id = std::string("textobjekt_") + id, .text = std::move(text), .symbol = symbol, .aktiv = aktiv});
  };
  dazu("bearbeiten", "text_bearbeiten", tr("Text bearbeiten"), aendern);
  dazu("kopieren", "text_kopieren", tr("Text kopieren"), rechte.kopieren);
  dazu("loeschen", "loeschen", tr("Text löschen"), aendern);
  zeilen.push_back({.trenner = true});
  dazu("lesezeichen", "lesezeichen_plus", tr("Lesezeichen hinzufügen …"), rechte.kommentieren);
  // The entries for stamp and new document exist only if the editor has a function for them.
  if (e->stempelAus) dazu("stempel", "stempel", tr("Neuer Stempel aus Auswahl …"), true);
  if (e->neuesDokumentAus) dazu("dokument", "dokument_neu", tr("Neues Dokument aus Auswahl"), frei);
  zeilen.push_back({.trenner = true});
  dazu("eigenschaften", "einstellungen", tr("Eigenschaften …"), aendern);
  const auto wahl = co_await kontextmenueWaehlen(fenster, std::move(zeilen));
  const auto seite = e->seiteMit(kennung);
  if (!wahl || !e->gezeigt() || !seite) co_return;

  const std::string& text = info->bearbeitungsText();
  if (*wahl == "textobjekt_bearbeiten") co_return co_await antippen(*seite, punkt, Tippart::direkt);
  if (*wahl == "textobjekt_loeschen") co_return co_await textLoeschen(kennung, *info);
  if (*wahl == "textobjekt_eigenschaften") co_return co_await dialog(Seitentext(kennung, *info), false);
  if (*wahl == "textobjekt_kopieren") {
    Ablagebrett::textSetzen(text);
    co_return e->meldung(tr("Text kopiert"));
  }
  if (*wahl == "textobjekt_stempel") {
    // The function is copied before it is awaited, so it lives until it is done even if the
    // editor's own one is replaced meanwhile.
    if (const auto neu = e->stempelAus) co_await neu(*seite, textRahmen(*info).erweitert(2));
    co_return;
  }
  if (*wahl == "textobjekt_dokument") {
    constexpr double rand = 6;
    if (const auto neu = e->neuesDokumentAus) co_await neu(*seite, textRahmen(*info).erweitert(rand));
    co_return;
  }
  // Reached by the bookmark entry alone, as the others have returned above. A new menu entry needs
  // its own branch before this line, or it would add a bookmark.
  std::string titel = verbunden(woerter(text), " ");
  // The limit counts UTF-16 units and includes the ellipsis: a text of 200 becomes 119 and "…",
  // 120 in all.
  if (utf16Laenge(titel) > laengster) titel = utf16Teil(titel, 0, laengster - 1) + "…";
  if (const auto neu = e->lesezeichenVorschlagen) co_await neu(*seite, textRahmen(*info).oben, titel);
}

}  // namespace ostrel
