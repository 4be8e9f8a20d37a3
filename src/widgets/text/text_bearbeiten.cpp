/*
 * Lets the text of a page be changed in place. A tap finds the text object under it; a first
 * simple tap frames it as a block, a further or double one opens the field over it. What comes out
 * of the field, the dialog or an accepted correction goes through uebernehmen() into the document,
 * while merken() can store unfinished typing that geschrieben() later keeps, withdraws or amends.
 * Pages are remembered by kennung and looked up again after waiting, because indexes shift.
 * start() must run before any tap, as it fetches layer and field and sets their hooks; ende()
 * empties the field's hooks and lets both go.
 */
#include "widgets/text/text_bearbeiten.h"

#include <algorithm>
#include <cmath>

#include "data/dokument/seiten_zeichen.h"
#include "data/modell/anmerkungen/korrektur_annehmen.h"
#include "data/modell/text/absatz.h"
#include "data/modell/text/silbentrennung.h"
#include "data/seiteninhalt/seiten/seiten_objekte.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/fenster.h"
#include "ui/rueckfragen.h"
#include "widgets/kern/anzeige_dokument.h"
#include "widgets/text/text_dialog.h"

namespace ostrel {
namespace {

// Only the value handed to Fenster::doppelklickMs; what that returns is the limit that counts.
constexpr int DOPPELT_MS = 500;
// Lengths in page coordinates. GLEICH is the slack for hitting a line and for taking two frames as
// the same.
constexpr double DOPPELT_WEITE = 6, GLEICH = 1.5;

// Each axis is compared by itself, so the area is a square: 5 to the right and 5 up is still the
// same place, 6 in one direction is not.
bool gleicheStelle(PdfPunkt a, PdfPunkt b) {
  return std::fabs(a.x - b.x) < DOPPELT_WEITE && std::fabs(a.y - b.y) < DOPPELT_WEITE;
}

// The line at a place, and how many with the same words stand before it.
struct Zeilenort {
  TextZeile zeile{};
  long davor = 0;
};
// Equal lines are told apart by their order: for the third line reading "Summe", davor is 2. This
// holds only while the lines are listed in the same order before and after a change.
std::optional<Zeilenort> zeileBei(const std::vector<TextZeile>& zeilen, PdfPunkt punkt) {
  const auto hier =
      std::ranges::find_if(zeilen, [&](const TextZeile& z) { return z.rechteck.erweitert(GLEICH).enthaelt(punkt); });
  if (hier == zeilen.end()) return {};
  return Zeilenort{*hier, std::ranges::count(zeilen.begin(), hier, hier->text, &TextZeile::text)};
}

// How far that line has moved.
PdfPunkt wegVon(const Zeilenort& ort, const std::vector<TextZeile>& zeilen) {
  // Counts down only at lines with the same words: with davor 2, two matches are passed and the
  // third gives the distance between the middles. If there is no such line the way is zero, and
  // the tap stays where it was.
  long davor = ort.davor;
  for (const TextZeile& z : zeilen)
    if (z.text == ort.zeile.text && davor-- == 0) return z.rechteck.mitte() - ort.zeile.rechteck.mitte();
  return {};
}

// A bookmark that says what its heading said follows it. Its number can be a text of its own.
Aufgabe<> lesezeichenFolgen(PdfBearbeitung& b, int64_t kennung, const TextAenderung& a) {
  // Measured in bytes, as std::string counts them. A longer text is not treated as a heading.
  constexpr size_t UEBERSCHRIFT = 300;
  const auto titel = [](const std::string& text) { return verbunden(woerter(text), " "); };
  const std::string alt = titel(a.alt), neu = titel(a.neuText());
  // A deleted heading must not leave its bookmark without a title, and where only the format
  // changed there is nothing to pass on.
  if (alt.empty() || neu.empty() || alt == neu || std::max(alt.size(), neu.size()) > UEBERSCHRIFT) co_return;
  // Returns where the heading begins within a title, if nothing but a number stands before it.
  // With the heading "Einleitung", "1.2 Einleitung" gives 4, but "Kapitel Einleitung" gives
  // nothing, as its letters are no number.
  const auto davor = [&](const std::string& ganz) -> std::optional<size_t> {
    if (!ganz.ends_with(alt)) return {};
    const size_t vorn = ganz.size() - alt.size();
    const bool nummer = vorn == 0 || (ganz[vorn - 1] == ' ' && ganz.find_first_not_of("0123456789.() ") >= vorn);
    return nummer ? std::optional(vorn) : std::nullopt;
  };
  std::vector<Lesezeichen> liste = co_await b.lesezeichen();
  const SeitenListe& seiten = b.eintraege();
  // Looked up after the bookmarks have been read, since that waits and the page may have gone in
  // the meantime.
  const auto seite = std::ranges::find(seiten, kennung, [](const SeitenEintragPtr& e) { return e->kennung; });
  if (seite == seiten.end()) co_return;
  // The target is compared by source document and page number there, not by the page's present
  // place in the list.
  const SeitenZiel hier{(*seite)->seite->document(), (*seite)->seite->pageNumber()};
  Lesezeichen* eins = nullptr;
  for (Lesezeichen& l : liste) {
    if (!l.zeigtAuf(hier) || !davor(titel(l.titel))) continue;
    if (eins) co_return;  // which of them is meant is not certain
    eins = &l;
  }
  if (!eins) co_return;
  const std::string ganz = titel(eins->titel);
  // The number in front is kept: "1.2 Einleitung" becomes "1.2 Überblick" when the heading now
  // reads "Überblick".
  eins->titel = ganz.substr(0, *davor(ganz)) + neu;
  b.lesezeichenSetzen(std::move(liste));
}

// Over the annotation layer: the frame of the selected text.
class BlockEbene : public SeitenEbene {
 public:
  // Held weakly, because the TextBearbeiter owns this layer through _rahmen. A shared pointer back
  // would close a ring, and neither would be freed.
  explicit BlockEbene(TextBearbeiter& t) : _t(t.weak_from_this()) {}
  Kinder bauen(const SeitenAnsicht& s) override {
    const auto t = std::static_pointer_cast<TextBearbeiter>(_t.lock());
    return t ? t->blockKnoten(s) : Kinder();
  }

 private:
  std::weak_ptr<EditorTeil> _t;
};

}  // namespace

// A paragraph gives the frame around all its lines, anything else its own frame. If absatz is set
// it must hold at least one line, as front() is taken unchecked.
PdfRechteck textRahmen(const TextObjektInfo& info) {
  if (!info.absatz) return info.rahmen;
  PdfRechteck r = info.absatz->front().rechteck;
  for (const TextZeile& z : *info.absatz) r = r.vereint(z.rechteck);
  return r;
}

// Where its first letter stands, whatever became of the others.
PdfPunkt beginnVon(const TextObjektInfo& info) {
  if (info.grundlinien.empty()) return textRahmen(info).mitte();
  const PdfRechteck zeile = info.absatz ? info.absatz->front().rechteck : info.rahmen;
  const auto& [anfang, ende] = info.grundlinien.front();
  // The end that alignment holds in place when the words change: the right one for right-aligned
  // text, the middle for centred text, else the start. nachtragen() finds a text again by it
  // although its length is different.
  const PdfPunkt p = info.ausrichtung == TextAusrichtung::rechts      ? ende
                     : info.ausrichtung == TextAusrichtung::zentriert ? zeile.mitte()
                                                                      : anfang;
  // Across the writing direction the middle of the line is taken; along it the point is kept
  // inside the first line. A baseline starting at x 98 in a line from 100 to 300 gives 100.
  const bool waagrecht = std::fabs(ende.x - anfang.x) >= std::fabs(ende.y - anfang.y);
  return {waagrecht ? std::clamp(p.x, zeile.links, zeile.rechts) : zeile.mitte().x,
          waagrecht ? zeile.mitte().y : std::clamp(p.y, zeile.unten, zeile.oben)};
}

// Gives true if the text stays as it is, false once the change has been handed back to
// rueckgaengig. An empty choice means the latter.
Aufgabe<bool> ohnePlatzLassen(EditorPtr e, std::vector<std::string> hinweise, std::function<void()> rueckgaengig,
                              std::string getan) {
  const std::string wahl =
      co_await entscheiden({.titel = tr("Kein Platz auf der Seite"),
                            .text = verbunden(hinweise, "\n") + "\n\n" +
                                    tr("Texte können sich überdecken oder über den Rand der Seite hinausreichen."),
                            .antworten = {{"text_so_lassen", tr("So lassen")}},
                            .abbrechen = tr("Rückgängig")});
  if (!wahl.empty()) co_return true;
  // Compared again after undoing, so that the message appears only if something was really taken
  // back.
  const auto davor = e->bearbeitung->speicherstand();
  rueckgaengig();
  // A second Escape answers the question, too, perhaps unseen.
  if (e->gezeigt() && e->bearbeitung->speicherstand() != davor) e->meldung(tr("Zurückgenommen: {0}", {getan}));
  co_return false;
}

Aufgabe<bool> imEingebettetenObjekt(PdfPagePtr seite, PdfPunkt p) {
  constexpr double rand = 2;
  // Serves to choose the message for a tap without editable text. The objects are read only if a
  // character lies near the point, so a tap beside all text ends early.
  const auto zeichen = co_await seitenZeichenLaden(seite);
  const auto hier = [p](const PdfRechteck& r) { return r.erweitert(rand).enthaelt(p); };
  if (!zeichen || std::ranges::none_of(zeichen->rechtecke, hier)) co_return false;
  const std::vector<SeitenObjekt> objekte = co_await seitenObjekteLesen(seite);
  co_return std::ranges::any_of(objekte, [&](const SeitenObjekt& o) { return o.typ == 5 && hier(o.rahmen); });
}

// ---------------------------------------------------------------- life

void TextBearbeiter::start() {
  // The layer comes first, because the field is a part of it.
  _ebene = e->gewiss<AnmerkungsTeil>()->ebene;
  _feld = _ebene->teil<SeitentextTeil>();
  _tasten = Tastatur::instanz().anmelden([this](const Taste& t) { return taste(t); });
  _ebene->haken.text = [this](int seite, PdfPunkt p) { return antippen(seite, p); };
  _ebene->haken.textMenue = [this](Punkt fenster) { return objektMenue(fenster); };
  _feld->beiEnde = [this](Seitentext t, std::optional<TextAenderung> a) { geschrieben(std::move(t), std::move(a)); };
  _feld->beiMerken = [this](Seitentext t, std::optional<TextAenderung> a) { merken(std::move(t), std::move(a)); };
  _feld->beiAbbruch = [this] {
    // Noted before the block is cleared: the caller learns whether the cancelling had something to
    // do here.
    const bool da = _block.has_value();
    blockSetzen(std::nullopt);
    return da;
  };
  _feld->beiDruck = [this] { _unterbrochen.reset(); };
  _feld->beiDialog = [this](Seitentext t) { starten(dialog(std::move(t), true), shared_from_this()); };
}

void TextBearbeiter::ende() {
  Tastatur::instanz().abmelden(_tasten);
  // The hooks hold a bare this, and letting go of the pointer need not destroy the field. They are
  // emptied first so that it cannot call into an object that is gone.
  _feld->beiEnde = nullptr;
  _feld->beiMerken = nullptr;
  _feld->beiDialog = nullptr;
  _feld->beiAbbruch = nullptr;
  _feld->beiDruck = nullptr;
  _feld.reset();
  _ebene.reset();
}

std::vector<std::shared_ptr<SeitenEbene>> TextBearbeiter::ebenen() {
  // Built on first request and not in the constructor: BlockEbene calls weak_from_this(), which
  // gives an empty pointer until a shared_ptr owns this object.
  if (!_rahmen) _rahmen = std::make_shared<BlockEbene>(*this);
  return {_rahmen};
}

std::vector<Befehl> TextBearbeiter::befehle() {
  // Gives the selected mark only if it is an unlocked insertion or replacement and the document
  // may be changed. It is asked for the state of the command and again when it runs, as the
  // selection can change in between.
  const auto marke = [this] {
    const auto& auswahl = e->gewiss<AnmerkungsTeil>()->steuerung->auswahl;
    const bool da = auswahl && (auswahl->anmerkung->art == AnmerkungsArt::einfuegen ||
                                auswahl->anmerkung->art == AnmerkungsArt::ersetzen);
    return da && !auswahl->anmerkung->gesperrt && e->bearbeitung->rechte().aendern ? auswahl : std::nullopt;
  };
  return {{.id = "a_korrektur_annehmen",
           .symbol = "haken",
           .titel = trSpaeter("Korrektur annehmen"),
           .aktion = [this, marke]() -> Aufgabe<> {
             if (const auto a = marke()) co_await korrekturAnnehmen(a->seite, a->anmerkung);
           },
           .aktiv = [marke] { return marke().has_value(); }},
          {.id = "a_korrektur_ablehnen",
           .symbol = "schliessen",
           .titel = trSpaeter("Korrektur ablehnen"),
           .aktion =
               [this, marke] {
                 // Rejecting needs no page text and does not wait, so it can run while other work
                 // is under way.
                 if (const auto a = marke()) korrekturAblehnen(a->seite, a->anmerkung);
               },
           .aktiv = [marke] { return marke().has_value(); },
           .auchBeschaeftigt = true}};
}

void TextBearbeiter::geaendert(const SeitenStand&) {
  if (_zuletzt) {  // what was typed stands over its page until that shows it, but not once it is undone
    const auto hier = e->seiteMit(_zuletzt->first);
    if (!hier || e->eintrag(*hier)->texte != _zuletzt->second) _feld->vorschauWeg();
  }
  if (!_block) return;
  const auto seite = e->seiteMit(_block->kennung);
  // Only what the block was read from counts. A new annotation or a move of the page leaves the
  // block standing, while another source page or changed texts would make its stored frame and
  // words outdated.
  const auto gleich = [&](const SeitenEintrag& a, const SeitenEintrag& b) {
    return a.seite == b.seite && a.texte == b.texte && a.seitenTexte == b.seitenTexte;
  };
  if (!seite || !gleich(*e->eintrag(*seite), *_block->eintrag)) blockSetzen(std::nullopt);
}

Aufgabe<> TextBearbeiter::eingabeUebernehmen() {
  if (_feld) co_await _feld->uebernehmen();
  co_await e->angekommen();
}

// Unlike eingabeUebernehmen(), this does not ask the field to hand over its text.
Aufgabe<> TextBearbeiter::eingabeFesthalten() { co_await e->angekommen(); }

Aufgabe<bool> TextBearbeiter::abgeschlossen() {
  // The field's end only starts uebernehmen() without waiting for it, so the loop below waits for
  // that as well. It is a loop because another change can begin before this one has woken up. The
  // signal is copied, as uebernehmen() clears _uebernahme before setting it.
  co_await eingabeUebernehmen();
  while (_uebernahme) co_await Signal<int>(*_uebernahme);
  co_return co_await e->leseansicht();
}

PdfPagePtr TextBearbeiter::gezeigte(int seite) const {
  // The pages on display are a list apart from those of the document, so an index valid there is
  // checked against this one.
  const auto& seiten = e->anzeige->seiten();
  return seite >= 0 && size_t(seite) < seiten.size() ? seiten[size_t(seite)] : nullptr;
}

bool TextBearbeiter::frei() {
  // More than a question: if other work is running, the user is told to wait.
  if (!e->beschaeftigt()) return true;
  e->meldung(tr("Bitte warten, bis die laufende Bearbeitung fertig ist"));
  return false;
}

Aufgabe<PdfPagePtr> TextBearbeiter::bereiteSeite(int64_t kennung) {
  // The typed text has to be settled before the page is looked up, because that can change the
  // page. Null means that the caller should stop: the view is not ready, other work is running, or
  // the page has gone.
  if (!co_await abgeschlossen() || !frei()) co_return nullptr;
  const auto hier = e->seiteMit(kennung);
  co_return hier ? gezeigte(*hier) : nullptr;
}

void TextBearbeiter::blockSetzen(std::optional<Block> neu) {
  // Clearing what is already clear costs no rebuild of the layers, so callers need not ask first.
  if (!_block && !neu) return;
  _block = std::move(neu);
  if (e->gezeigt()) e->betrachter.ebenenNeu();
}

// ---------------------------------------------------------------- taps

Aufgabe<> TextBearbeiter::antippen(int seite, PdfPunkt punkt, Tippart art) {
  if (!e->darfAendern()) co_return;
  const double jetzt = Schleife::instanz().jetzt();
  const bool direkt = art == Tippart::direkt;
  // A direct call leaves an empty Tipp behind, so it is not taken for the first half of a double
  // tap.
  const Tipp davor = std::exchange(_letzter, direkt ? Tipp() : Tipp{seite, punkt, jetzt});
  const bool doppelt = !direkt && davor.seite == seite && jetzt - davor.zeit < Fenster::doppelklickMs(DOPPELT_MS) &&
                       gleicheStelle(punkt, davor.punkt);
  if (doppelt) {
    _letzter = {};
    // weg is how far the words under the first tap moved when the typed text was taken over; the
    // second tap follows them.
    punkt = punkt + davor.weg;
    if (_feld->offen()) co_return _feld->wortMarkieren(punkt);
    // The first tap is still being handled, so the second is only noted. tippAblauf() picks the
    // note up and opens the field at once, or the word is marked after it.
    if (_tippLaeuft) {
      _doppeltippWartet = true;
      co_return;
    }
  }
  _tippLaeuft = true;
  // Held back so that the flags below are reset in either case; otherwise _tippLaeuft would stay
  // set and later double taps would only be noted.
  std::exception_ptr fehler;
  try {
    co_await tippAblauf(seite, punkt, art, doppelt);
  } catch (...) {
    fehler = std::current_exception();
  }
  _tippLaeuft = false;
  // The second tap came too late for tippAblauf() to notice. As punkt was passed by reference, it
  // already holds the corrected place.
  if (std::exchange(_doppeltippWartet, false) && _feld) _feld->wortMarkieren(punkt);
  if (fehler) {  // what was typed meanwhile is not for the next text
    _getippt.clear();
    _zeilenrand.reset();
    std::rethrow_exception(fehler);
  }
  if (_oeffnet || (_getippt.empty() && !_zeilenrand)) co_return;
  // What was typed while the tap was handled goes to the framed block if there is one, otherwise
  // to the field.
  if (_block) co_return co_await blockWeiterschreiben();
  _zeilenrand.reset();
  if (_feld) _feld->dazuTippen(std::exchange(_getippt, ""));
}

Aufgabe<> TextBearbeiter::tippAblauf(int seite, PdfPunkt& punkt, Tippart art, bool doppelt) {
  if (seite >= e->bearbeitung->seitenzahl()) co_return;
  const int64_t kennung = e->eintrag(seite)->kennung;
  // The words that were there when the button went down are meant, wherever the typed ones have moved them since.
  const bool schrieb = _feld->schriebBeimDruck() && _beimSchreiben.first == kennung;
  // Only typing on this very page can have moved the words. The line is looked up among those kept
  // when the field was opened, and this has to happen before bereiteSeite(), which takes the typed
  // text over.
  const std::optional<PdfPunkt> davor = schrieb ? _feld->gemeint() : std::nullopt;
  const std::optional<Zeilenort> gemeint = davor ? zeileBei(_beimSchreiben.second, *davor) : std::nullopt;
  const PdfPagePtr wie = co_await bereiteSeite(kennung);
  _unterbrochen.reset();
  if (!wie) co_return;
  const SeitenEintragPtr eintrag = e->eintrag(*e->seiteMit(kennung));
  std::vector<TextZeile> zeilen = co_await textZeilenLesen(wie);
  if (gemeint) {
    // If the line's middle went from y 500 to 488, a press at 502 is read as 490. The way is noted
    // in _letzter, if that is still this tap, for the second half of a double one.
    const PdfPunkt jetzt = *davor + wegVon(*gemeint, zeilen);
    if (gleicheStelle(_letzter.punkt, punkt)) _letzter.weg = jetzt - punkt;
    punkt = jetzt;
  }
  auto info = co_await textObjektBei(wie, punkt, true);
  if (_oeffnet && _block && _block->kennung == kennung)  // the chosen text is meant, also where it lies on another one
    for (TextObjektInfo& t : co_await textObjekteLesen(wie))
      if (_block && textRahmen(_block->info).ungefaehr(textRahmen(t), GLEICH)) info = std::move(t);
  const auto jetzt = e->seiteMit(kennung);
  if (!e->gezeigt() || !jetzt) co_return;

  // Taking the note away here keeps antippen() from marking the word again; the field is told by
  // sofort instead.
  const bool sofort = doppelt || std::exchange(_doppeltippWartet, false);
  // A tap beside all text only lifts the frame. The messages below are for taps with no block to
  // lift.
  if (!info && _block) co_return blockSetzen(std::nullopt);
  if (!info) {
    if (_feld->schriebBeimDruck()) co_return;  // the tap was to end that
    const bool eingebettet = co_await imEingebettetenObjekt(wie, punkt);
    co_return e->meldung(
        eingebettet ? tr("Dieser Text gehört zu einem eingebetteten Objekt und lässt sich nicht einzeln ändern")
                    : tr("Hier ist kein bearbeitbarer Text. Bei Scans gibt es nur ein Bild; mit \"Text\" eine neue "
                         "Textanmerkung setzen."));
  }
  // The object has been read anew, so it is recognised by page and frame, with some slack.
  const bool derselbe =
      _block && _block->kennung == kennung && textRahmen(_block->info).ungefaehr(textRahmen(*info), GLEICH);
  // A first simple tap only frames the text. A second one on the same text, a double tap or
  // another kind of tap goes on to the field.
  if (art == Tippart::einfach && !sofort && !derselbe) {
    _blockPunkt = punkt;
    co_return blockSetzen(Block{kennung, std::move(*info), eintrag});
  }
  const bool direkt = art == Tippart::direkt;
  blockSetzen(std::nullopt);
  // The lines as they stand before typing; the next tap on this page is related to them.
  _beimSchreiben = {kennung, std::move(zeilen)};
  // The display is held while the field is open, so the old lines stay under it. geschrieben() and
  // dialog() release it again.
  e->anzeige->anhalten(true);
  _feld->schreiben(*jetzt, Seitentext(kennung, std::move(*info)), direkt ? std::nullopt : std::optional(punkt), sofort);
}

// ---------------------------------------------------------------- what becomes of the text

void TextBearbeiter::gemerktesZurueck(int64_t kennung, const Gemerkt& gemerkt) {
  // If nothing has happened since that save, a plain undo removes it. Otherwise undo would hit a
  // later step, so only the text of this page is taken back, from its states before and after.
  if (gemerkt.danach == e->bearbeitung->stand()) return void(e->bearbeitung->rueckgaengig());
  if (const auto seite = e->seiteMit(kennung))
    e->bearbeitung->textZuruecknehmen(*seite, *gemerkt.seiteDavor, *gemerkt.seiteDanach);
}

// The field stays open above the old lines, and the pages go on showing them.
void TextBearbeiter::merken(Seitentext t, std::optional<TextAenderung> a) {
  // Nothing to do if exactly this change is stored already, or if none is stored and none is
  // wanted.
  if (_gemerkt ? a == _gemerkt->aenderung : !a) return;
  starten(
      [](TextBearbeiter* ich, int64_t kennung, std::optional<TextAenderung> neu) -> Aufgabe<> {
        co_await ich->e->aendernGleich([&]() -> Aufgabe<> {
          PdfBearbeitung& b = *ich->e->bearbeitung;
          // The previous save is withdrawn first, so saves do not pile up: after "Ha" and then
          // "Hallo" there is one change, from the original text to "Hallo".
          if (const auto alt = std::exchange(ich->_gemerkt, std::nullopt)) ich->gemerktesZurueck(kennung, *alt);
          const auto seite = ich->e->seiteMit(kennung);
          // Without neu the text is back to what it was, and withdrawing the earlier save was all
          // there was to do.
          if (!neu || !seite || !b.rechte().aendern) co_return;
          const SeitenEintragPtr davor = ich->e->eintrag(*seite);
          co_await b.textAendern(*seite, *neu);
          if (const auto hier = ich->e->seiteMit(kennung))
            ich->_gemerkt = Gemerkt{*neu, b.stand(), davor, ich->e->eintrag(*hier)};
        });
      }(this, t.kennung, std::move(a)),
      shared_from_this());
}

// The page has changed otherwise since a save took the beginning of the text: what stands there now is changed.
Aufgabe<> TextBearbeiter::nachtragen(Seitentext t, bool schonDa) {
  const PdfPagePtr wie = co_await bereiteSeite(t.kennung);
  // If the document already has the change, only the wait for the pages and the end of the preview
  // remain. Otherwise the text is searched at its beginning, because its words may differ by now.
  auto info = wie && !schonDa ? co_await textObjektBei(wie, beginnVon(t.info)) : std::nullopt;
  if (info && e->gezeigt()) {
    // The text found now becomes the old one and the typed content the new one. Where aenderung()
    // gives none, nothing is written.
    Seitentext neu(t.kennung, std::move(*info));
    neu.inhalt = t.inhalt;
    if (const auto a = neu.aenderung()) co_await uebernehmen(t.kennung, *a);
  }
  if (_feld) _feld->vorschauWeg();
}

void TextBearbeiter::geschrieben(Seitentext t, std::optional<TextAenderung> a) {
  const auto gemerkt = std::exchange(_gemerkt, std::nullopt);
  // A stored change equal to the final one is kept. A different one is withdrawn and written
  // afresh if it is still the last step or had deleted the text; if other steps followed,
  // nachtragen() changes what stands there now. With nothing stored, the change goes straight to
  // uebernehmen().
  const bool schonDa = gemerkt && a == gemerkt->aenderung;
  const bool letzte = gemerkt && gemerkt->danach == e->bearbeitung->stand();
  _unterbrochen.reset();
  // danach stays null while the change has still to be written; uebernehmen() fills in the state
  // then.
  if (_feld->gehtWeiter() && !getrimmt(t.inhalt).empty())
    _unterbrochen = {.text = t,
                     .cursor = _feld->cursor(),
                     .danach = !a || (schonDa && letzte) ? e->bearbeitung->stand() : nullptr,
                     .geaendert = a.has_value()};
  // What that save deleted does not stand there any more.
  const bool zurueck = gemerkt && !schonDa && (letzte || getrimmt(gemerkt->aenderung.neuText()).empty());
  if (zurueck) e->aendern([&] { gemerktesZurueck(t.kennung, *gemerkt); });
  e->anzeige->anhalten(false);
  if (gemerkt && !zurueck) return starten(nachtragen(std::move(t), schonDa), shared_from_this());
  if (!a) return;
  starten(
      [](TextBearbeiter* ich, int64_t kennung, TextAenderung neu) -> Aufgabe<> {
        co_await ich->uebernehmen(kennung, std::move(neu));
        if (ich->_feld) ich->_feld->vorschauWeg();
      }(this, t.kennung, std::move(*a)),
      shared_from_this());
}

Aufgabe<> TextBearbeiter::dialog(Seitentext t, bool ausFeld) {
  // The field has given way to the dialog, so the display runs again. If the dialog is cancelled,
  // it is held once more before the field reopens.
  if (ausFeld) e->anzeige->anhalten(false);
  // The dialog works on plain text. The marked ranges are set aside and, after editing, shifted to
  // fit the new words and put back.
  const auto [klar, bereiche] = markenLesen(t.inhalt);
  TextAenderung bisher = t.alsAenderung();
  bisher.neu = klar;
  if (!ausFeld) bisher.silbentrennung = true, bisher.alt.clear();
  auto a = co_await textBearbeitenDialog(t.info, bisher);
  const auto seite = e->seiteMit(t.kennung);
  if (!e->gezeigt() || !seite) co_return;
  if (!a) {  // back to where it was being written
    if (!ausFeld) co_return;
    e->anzeige->anhalten(true);
    co_return _feld->schreiben(*seite, std::move(t));
  }
  a->neu = mitMarken(a->neu, bereicheNachziehen(klar, a->neu, bereiche));
  // Any format setting counts as a change even if the words are the same. Alignment counts only
  // for a paragraph and only if it differs from the recognised one; an unset one stands for left,
  // so on centred text it is a change.
  const bool format = a->groesse || a->farbe || a->schrift || a->fett || a->kursiv || a->unterstrichen ||
                      a->durchgestrichen || a->zeilenabstand || a->mitEinzug() ||
                      (a->zeilen && a->ausrichtung.value_or(TextAusrichtung::links) != t.erkannt());
  // Blanks at the end do not count: "Summe " against "Summe" writes nothing.
  if (!format && ohneLeerraumAmEnde(a->neu) == ohneLeerraumAmEnde(a->alt)) co_return;
  co_await uebernehmen(t.kennung, std::move(*a));
}

Aufgabe<std::string> TextBearbeiter::schriftName(PdfPagePtr seite, TextAenderung a) {
  constexpr int geduld = 3000;
  if (a.zeilen && !a.zeilen->empty()) {  // its first line tells
    a.rechteck = a.zeilen->front().rechteck;
    a.alt = a.zeilen->front().text;
  }
  // Search and timer set the same signal, and the wait ends with whichever comes first, after 3000
  // ms at the latest. Each holds its own copy, so a late search still has something valid to set.
  Signal<std::string> name;
  starten([](PdfPagePtr s, TextAenderung a, Signal<std::string> name) -> Aufgabe<> {
    try {
      name.setzen(co_await schriftFuerAenderung(s, std::move(a)));
    } catch (const std::exception&) {  // it only serves the message
      name.setzen("");
    }
  }(std::move(seite), std::move(a), name));
  const int uhr = Schleife::instanz().in(geduld, [name] { name.setzen(""); });
  const std::string aus = co_await name;
  Schleife::instanz().weg(uhr);
  co_return aus;
}

// Whether the pages show the old text still: no font had the new one, or its place was not certain.
Aufgabe<bool> TextBearbeiter::stehtNoch(int64_t kennung, TextAenderung a) {
  // Compared word by word, so other line breaks or blanks make no difference.
  const auto gleich = [](const std::string& x, const std::string& y) { return woerter(x) == woerter(y); };
  const auto seite = e->gezeigt() ? e->seiteMit(kennung) : std::nullopt;
  const PdfPagePtr wie = seite ? gezeigte(*seite) : nullptr;
  // With the same words before and after, the page cannot show which of the two it has, so this is
  // not reported as a failure.
  if (!wie || gleich(a.alt, a.neuText())) co_return false;
  const PdfRechteck ort = a.zeilen && !a.zeilen->empty() ? a.zeilen->front().rechteck : a.rechteck;
  try {
    const auto info = co_await textObjektBei(wie, ort.mitte());
    co_return info.has_value() && gleich(info->bearbeitungsText(), a.alt);
  } catch (const std::exception&) {  // the pages are gone already
    co_return false;
  }
}

// Whoever saves waits until the document has the change, whoever wants the next text until the pages show it.
Aufgabe<bool> TextBearbeiter::uebernehmen(int64_t kennung, TextAenderung a, std::string meldung,
                                          AnmerkungPtr korrektur) {
  // True means that the document took the change, even if the user then undoes it for lack of
  // room. False means that it was refused or not allowed, or that view or page had gone.
  const auto seite = e->seiteMit(kennung);
  if (!e->gezeigt() || !seite || !e->bearbeitung->rechte().aendern) co_return false;
  if (a.silbentrennung && !deutscherText(e->bearbeitung->lesehilfe().sprache, a.neuText())) a.silbentrennung = false;
  // Fetched before the change, because schriftName() needs the page on which the old words still
  // stand.
  const PdfPagePtr vorher = gezeigte(*seite);
  const Signal<int> fertig;
  _uebernahme = fertig;
  struct Ende {  // whoever waits goes on, also when this fails
    TextBearbeiter& t;
    Signal<int> fertig;
    // A newer call can start while this one still waits for the pages, and _uebernahme then
    // belongs to that one. If call 4 ends after call 5 began, it leaves both fields alone and only
    // wakes its own waiters.
    int nr;
    ~Ende() {
      if (nr == t._uebernahmeNr) t._uebernahme.reset(), t._zuletzt.reset();
      fertig.setzen(0);
    }
  } const ende{*this, fertig, ++_uebernahmeNr};
  PdfBearbeitung::Textfolgen folgen;
  // Refers to the member of folgen, so it shows the hints once folgen is assigned below.
  const std::vector<std::string>& hinweise = folgen.hinweise;
  co_await e->aendernGleich([&]() -> Aufgabe<> {
    folgen = co_await (korrektur ? e->bearbeitung->korrekturUebernehmen(*seite, korrektur, a)
                                 : e->bearbeitung->textAendern(*seite, a));
    // The bookmark follows only if the text was not refused.
    if (folgen.abgelehnt.empty()) co_await lesezeichenFolgen(*e->bearbeitung, kennung, a);
    // geaendert() compares the page with these texts and takes the preview away as soon as they
    // differ, as after an undo.
    if (const auto hier = e->seiteMit(kennung)) _zuletzt.emplace(kennung, e->eintrag(*hier)->texte);
    if (_unterbrochen && !_unterbrochen->danach) _unterbrochen->danach = e->bearbeitung->stand();
  });
  const auto dort = e->gezeigt() ? e->seiteMit(kennung) : std::nullopt;
  if (!dort) co_return false;
  if (!folgen.abgelehnt.empty()) {
    e->meldung(verbunden(hinweise, "\n"), {.fehler = true});
    co_return false;
  }
  if (korrektur) _ebene->steuerung->imWerkzeugAuswaehlen({});
  // Both are fetched before the next wait, while this change is still the last step: danach shows
  // later whether it has been undone, zurueck takes back this one.
  const std::vector<TextAenderung> danach = e->eintrag(*dort)->texte;
  const auto zurueck = e->rueckgaengigFuerLetzten();

  if (meldung.empty() && getrimmt(a.neuText()).empty()) {
    meldung = tr("Text gelöscht");
  } else if (meldung.empty()) {
    const std::string schrift = vorher ? co_await schriftName(vorher, a) : "";
    meldung = schrift.empty() ? tr("Text geändert") : tr("Text geändert, Schrift: {0}", {schrift});
  }
  constexpr int pause = 30, geduld = 3000;
  co_await e->anzeige->abwarten();
  // Looks every 30 ms whether the view is sharp, at most 100 times, so a view that never gets
  // there cannot hold back the message.
  for (int ms = 0; e->gezeigt() && e->betrachter.bereit() && !e->betrachter.scharf() && ms < geduld; ms += pause)
    co_await warte(pause);
  const auto hier = e->gezeigt() ? e->seiteMit(kennung) : std::nullopt;
  const bool gilt = hier && e->eintrag(*hier)->texte == danach;  // else it has been undone meanwhile
  // The old lines can stay a text of their own above the new ones, as in an address.
  const bool angehaengt = a.neu.starts_with(getrimmt(a.alt));
  if (gilt && !angehaengt && co_await stehtNoch(kennung, a)) {
    const std::string nummer = std::to_string(e->seiteMit(kennung).value_or(0) + 1);
    e->meldung(tr("Seite {0}: Die Änderung zu „{1}“ ließ sich nicht schreiben", {nummer, a.neuText()}),
               {.fehler = true});
  } else if (gilt && e->gezeigt() && folgen.ohnePlatz) {
    if (_feld) _feld->vorschauWeg();  // the page itself shows what the question is about
    co_await ohnePlatzLassen(e, hinweise, zurueck, meldung);
  } else if (gilt && e->gezeigt()) {
    // Undo is offered with the message if there are hints or if other entries were renumbered, as
    // both go beyond what was typed. A plain change only gets the message.
    if (folgen.neuNummeriert) meldung += ". " + tr("Die Einträge danach sind neu nummeriert");
    hinweise.empty()
        ? e->meldung(std::move(meldung), {.rueckgaengig = folgen.neuNummeriert ? zurueck : std::function<void()>()})
        : e->meldung(verbunden(hinweise, "\n") +
                         (folgen.neuNummeriert ? "\n" + tr("Die Einträge danach sind neu nummeriert") : ""),
                     {.fehler = true, .rueckgaengig = zurueck});
  }
  co_return true;
}

// ---------------------------------------------------------------- corrections

namespace {

// They go with the mark: somebody may still have to read them.
std::string mitAntworten(std::string text, const Anmerkung& marke) {
  if (marke.antworten.empty()) return text;
  return text + ". " + tr("Die Antworten dazu entfallen ({0}).", {std::to_string(marke.antworten.size())});
}

}  // namespace

Aufgabe<> TextBearbeiter::korrekturAnnehmen(int seite, AnmerkungPtr marke) {
  const bool einfuegung = marke->art == AnmerkungsArt::einfuegen;
  if (!e->bearbeitung->rechte().aendern || (!einfuegung && marke->art != AnmerkungsArt::ersetzen)) co_return;
  // Only an insertion needs text. An empty replacement passes.
  if (einfuegung && getrimmt(marke->text).empty()) co_return e->meldung(tr("Das Korrekturzeichen enthält keinen Text"));
  if (seite >= e->bearbeitung->seitenzahl()) co_return;
  const int64_t kennung = e->eintrag(seite)->kennung;
  const PdfPagePtr wie = co_await bereiteSeite(kennung);
  if (!wie) co_return;
  auto info = co_await textObjektBei(wie, korrekturStelle(*marke));
  // A mark at x 100, y 500 is tried again at 104, 502, which reaches into the first word to its
  // right.
  constexpr PdfPunkt DAHINTER{4, 2};
  if (!info && einfuegung)  // it stands before the first word of a line
    info = co_await textObjektBei(wie, marke->punkte.front() + DAHINTER);
  const auto zeichen = info ? co_await seitenZeichenLaden(wie) : std::nullopt;
  if (!e->gezeigt()) co_return;
  std::optional<Korrekturtext> texte;
  if (info && zeichen)
    texte =
        korrekturAnwenden(*marke, *zeichen, info->absatz.value_or(std::vector<TextZeile>{{info->rahmen, info->text}}));
  if (!texte)
    co_return e->meldung(
        tr("Die Korrektur ließ sich nicht automatisch übernehmen. Bitte den Text mit „Text "
           "bearbeiten“ ändern."));
  TextAenderung a{.zeilen = info->absatz,
                  .rechteck = info->rahmen,
                  .alt = texte->alt,
                  .neu = texte->neu,
                  .eingaben = texte->eingaben};
  // Left is not entered, since an unset alignment counts as left.
  if (const TextAusrichtung lage = Seitentext(kennung, *info).erkannt(); lage != TextAusrichtung::links)
    a.ausrichtung = lage;
  const auto jetzt = e->seiteMit(kennung);
  // The mark can have been removed during the waits above. In that case the correction is dropped
  // without a message.
  const auto nochDa = [&](const SeitenEintrag& s) {
    return std::ranges::find(s.anmerkungen, marke) != s.anmerkungen.end();
  };
  if (jetzt && nochDa(*e->eintrag(*jetzt)))
    co_await uebernehmen(kennung, std::move(a), mitAntworten(tr("Korrektur übernommen"), *marke), marke);
}

void TextBearbeiter::korrekturAblehnen(int seite, const AnmerkungPtr& marke) {
  if (!e->bearbeitung->rechte().aendern || seite >= e->bearbeitung->seitenzahl()) return;
  e->aendern([&] { e->bearbeitung->anmerkungEntfernen(seite, marke); });
  // The removed mark must not stay selected. marke is read once more for the message below, so the
  // caller has to hold a pointer of its own.
  _ebene->steuerung->imWerkzeugAuswaehlen({});
  e->meldung(mitAntworten(tr("Korrektur abgelehnt"), *marke));
}

}  // namespace ostrel
