/*
 * Shows comment windows on the pages, keeps what is typed into them and writes it back to the
 * annotations. `_fenster` holds the fields of each window by its number, and a text that differs
 * from `gezeigt` is typed but not stored yet. `bauen` picks the windows worth showing and records
 * them with the view in `_gebaut`, which places, connecting bands and the check on scrolling rely
 * on. Text is taken over when the focus or the page leaves; an answer waits until it is sent, its
 * window closes or everything is taken over. A stored change comes back through `abgleichen`,
 * which refreshes the fields that nobody typed into.
 */
#include "widgets/anmerkungsebene/notizfenster.h"

#include <cairo.h>

#include <algorithm>
#include <cmath>

#include "data/modell/anmerkungen/link_ziel.h"
#include "data/plattform/einstellungen.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/thema.h"
#include "widgets/anmerkungsebene/kommentar_fenster.h"

namespace ostrel {
namespace {

constexpr double BREITE = KOMMENTAR_FENSTER_BREITE, ABSTAND = 12, RAND = 4, BAND = 28;
constexpr double KLEINSTE = 120, GROESSTE = 480;  // heights that they may have

Rechteck rahmen(const Anmerkung& a, const SeitenAnsicht& s) { return zuBildschirm(a.umriss(), s); }

// Where a window stands that was never moved: notes have theirs beside them, others in a column at the page's edge, or
// at that of the view where a large page reaches beyond it: who opens one sees what he writes.
Punkt vorgabe(const Anmerkung& a, const SeitenAnsicht& s, const Rechteck& blick) {
  // A place that was stored by dragging goes before all the rules below.
  if (a.popupLage) return zuBildschirm(*a.popupLage, s);
  const Rechteck r = rahmen(a, s);
  const double ende = blick.x + blick.b, unten = blick.y + blick.h;
  const bool gesehen = r.x < ende && r.x + r.b > blick.x && r.y < unten && r.y + r.h > blick.y;
  const double rand = gesehen ? std::min(s.rechteck.b, ende) : s.rechteck.b;
  // For a width of 240 on a page 600 wide the column starts at 356. A highlight ending at 300 gets
  // its window there; one ending at 400 reaches into the column, has no room on its right either,
  // and gets the window on its left, at 0 at the least.
  const double rechts = r.x + r.b + ABSTAND, spalte = rand - BREITE - RAND;
  double x = rechts + BREITE <= rand ? rechts : std::max(0.0, r.x - ABSTAND - BREITE);
  if (a.art != AnmerkungsArt::notiz && rechts <= spalte) x = std::max(0.0, spalte);
  return gesehen ? Punkt{std::max(x, blick.x), std::max({0.0, r.y, blick.y})} : Punkt{x, std::max(0.0, r.y)};
}

}  // namespace

FensterTeil::FensterTeil(AnmerkungsEbene& ebene)
    : EbenenTeil(ebene), _tasten(Tastatur::instanz().anmelden([this](const Taste& t) { return weitertippen(t); })) {
  _sicht = ebene.editor->betrachter.hoeren([this] { sichtGeaendert(); });
}
// The handler holds a bare `this`, so it must not outlive the part.
FensterTeil::~FensterTeil() { Tastatur::instanz().abmelden(_tasten); }

// A press on the page ends the typing from afar that `weitertippen` offers.
void FensterTeil::druck(const SeitenZeiger&) { _zuletzt.reset(); }

void FensterTeil::sichtGeaendert() {
  if (st.fenster.empty()) return;
  const auto seiten = ebene.editor->betrachter.sichtbareSeiten();
  // What was typed on a page that leaves the view is taken over.
  for (const auto& [nr, w] : _fenster) {
    if (w.text.text() == w.gezeigt) continue;
    const auto f = std::find_if(st.fenster.begin(), st.fenster.end(), [nr = nr](const auto& x) { return x.nr == nr; });
    if (f == st.fenster.end() ||
        std::any_of(seiten.begin(), seiten.end(), [&](const SeitenAnsicht& s) { return s.index == f->seite; }))
      continue;
    // Put off until the loop is through: taking over calls `abgleichen`, which may erase from the
    // map that is being walked here.
    Schleife::instanz().spaeter([ich = weak_from_this(), this, nr = nr] {
      if (ich.lock()) textUebernehmen(nr);
    });
  }
  // Others have come into view.
  for (const SeitenAnsicht& s : seiten) {
    const auto da = _gebaut.find(s.index);
    if (da == _gebaut.end()) continue;
    const Rechteck jetzt = blickfeld(s, 0), &feld = da->second.feld;
    // Windows are built for the view and one view height around it, so scrolling within that
    // margin needs no rebuild.
    if (feld.enthaelt({jetzt.x, jetzt.y}) && feld.enthaelt({jetzt.x + jetzt.b, jetzt.y + jetzt.h})) continue;
    // One rebuild serves all pages, so the rest need no check.
    return ebene.neu();
  }
}

// ---------------------------------------------------------------- their texts

FensterTeil::Fenster& FensterTeil::fenster(const OffenesFenster& f) {
  const auto [it, neu] = _fenster.try_emplace(f.nr);
  // The focus listeners are attached once, when the fields of a window are first needed, and stay
  // with them over later builds.
  if (neu) {
    it->second.gezeigt = kommentarZumTippen(*f.anmerkung);
    it->second.text.setzen(it->second.gezeigt);
    fokusHoeren(it->second.fokus, f.nr, false);
    fokusHoeren(it->second.antwortFokus, f.nr, true);
  }
  return it->second;
}

void FensterTeil::fokusHoeren(const FokusGriff& fokus, int nr, bool antwort) {
  fokus.hoeren([ich = weak_from_this(), this, nr, antwort](bool hat) {
    if (!ich.lock()) return;
    // Remembers which field had the cursor and in which mode, for `weitertippen`.
    if (hat) return void(_zuletzt = {nr, antwort, st.modus});
    Schleife::instanz().spaeter([ich, this, nr, antwort] {  // menus give it back
      if (!ich.lock() || ebeneOffen()) return;
      // A half-written answer stays in its field; only the comment itself is stored on leaving.
      if (!antwort) textUebernehmen(nr);
      // The field went with its window. Given the focus, the pages let the next key reach
      // `weitertippen`, which asks for it.
      if (!gebaut(nr) && !Tastatur::instanz().textfeldAktiv()) ebene.editor->betrachter.fokusNehmen();
    });
  });
}

// `_gebaut` may still hold pages that have left the view, so only visible ones are asked.
bool FensterTeil::gebaut(int nr) const {
  return std::ranges::any_of(ebene.editor->betrachter.sichtbareSeiten(), [&](const SeitenAnsicht& s) {
    const auto da = _gebaut.find(s.index);
    return da != _gebaut.end() && std::ranges::count(da->second.fenster, nr, &OffenesFenster::nr) > 0;
  });
}

// Typing goes on in the field that had the cursor last, though its window has scrolled away: the
// view returns to the annotation, the letters are put into the field and it gets the focus. A
// change of mode, an open menu or another active text field prevents this.
bool FensterTeil::weitertippen(const Taste& t) {
  const BetrachterSteuerung& b = ebene.editor->betrachter;
  if (!_zuletzt || _zuletzt->modus != st.modus || ebeneOffen() || Tastatur::instanz().textfeldAktiv() || !b.hatFokus())
    return false;
  const auto f = std::ranges::find(st.fenster, _zuletzt->nr, &OffenesFenster::nr);
  if (f == st.fenster.end() || !ebene.aenderbar() || (_zuletzt->antwort && t.wert == taste::enter)) return false;
  const auto getippt = _anschlag.ausDerFerne(t);
  if (!getippt) return false;
  // The key is used up although there is nothing to insert yet.
  if (_anschlag.wartet()) return true;
  if (!gebaut(f->nr)) b.gehZuRechteck(f->seite, f->anmerkung->umriss(), SeitenLage::mitte, 0);
  Fenster& w = fenster(*f);
  w.antwortOffen |= _zuletzt->antwort;
  (_zuletzt->antwort ? w.antwort : w.text).einfuegen(*getippt);
  (_zuletzt->antwort ? w.antwortFokus : w.fokus).nehmen();
  ebene.neu();
  return true;
}

// A field that nobody typed into shows what is stored now; what was typed stays.
void FensterTeil::abgleichen() {
  // Must come first: the loop below relies on an annotation for each number.
  std::erase_if(_fenster, [&](const auto& f) { return !st.fensterAnmerkung(f.first); });
  for (auto& [nr, w] : _fenster) {
    const AnmerkungPtr a = st.fensterAnmerkung(nr);
    const std::string text = kommentarZumTippen(*a);
    if (w.gezeigt == text || ohneLeerraumAmEnde(w.gezeigt) == text) continue;  // the next word needs that blank
    if (w.text.text() == w.gezeigt) w.text.setzen(text);
    // Also set when typed text stays. If "a" was shown, "ab" typed and "x" is stored from
    // elsewhere, the field keeps "ab", which still differs from "x" and so is taken over later.
    w.gezeigt = text;
  }
}

void FensterTeil::geaendert() { abgleichen(); }

void FensterTeil::steuerungGeaendert() {
  abgleichen();
  // Only a new request moves the cursor; other changes of the controls leave it where it is.
  if (st.fensterFokus == _fokus) return;
  _fokus = st.fensterFokus;
  if (!_fokus) return;
  const auto f = std::find_if(st.fenster.begin(), st.fenster.end(), [&](const auto& x) { return x.nr == *_fokus; });
  if (f == st.fenster.end()) return;
  nachBild([ich = weak_from_this(), fokus = fenster(*f).fokus] {  // the press that asked for it gives it to the pages
    if (ich.lock()) fokus.nehmen();
  });
}

// What has no text of its own on the page is written about in its note.
bool FensterTeil::bearbeiten(int seite, const AnmerkungPtr& a) {
  // Returning false leaves attachments and sounds to others.
  if (!st.hatFenster(*a) || a->art == AnmerkungsArt::anhang || a->art == AnmerkungsArt::ton) return false;
  _fokus.reset();  // it may be open already, and the cursor elsewhere
  st.fensterOeffnen({a, seite}, true, true);
  return true;
}

void FensterTeil::aendern(int nr, const std::function<void(AnmerkungsDaten&)>& f) {
  const auto it =
      std::find_if(st.fenster.begin(), st.fenster.end(), [&](const OffenesFenster& x) { return x.nr == nr; });
  // Passes its own pointer to the old annotation, since the change may replace the one in the
  // list.
  if (it != st.fenster.end()) ebene.aendern(it->seite, AnmerkungPtr(it->anmerkung), it->anmerkung->kopie(f));
}

void FensterTeil::textUebernehmen(int nr) {
  const auto it = _fenster.find(nr);
  // Where nothing may be changed, the typed text just stays in its field.
  if (it == _fenster.end() || it->second.text.text() == it->second.gezeigt || !ebene.aenderbar()) return;
  const auto f = std::ranges::find(st.fenster, nr, &OffenesFenster::nr);
  if (f == st.fenster.end()) return;
  it->second.gezeigt = it->second.text.text();  // or the change would look like another's
  ebene.kommentarAendern(f->seite, AnmerkungPtr(f->anmerkung), std::string(it->second.gezeigt));
  abgleichen();  // what could not be taken is as it was
}

Aufgabe<> FensterTeil::uebernehmen() {
  if (!_fenster.empty()) co_await ebene.editor->frei();
  // The numbers are copied after the wait and before the first change, because taking over a text
  // can erase windows from the map.
  std::vector<int> nummern;
  for (const auto& f : _fenster) nummern.push_back(f.first);
  for (const int nr : nummern) {
    textUebernehmen(nr);
    if (antwortet(nr) && ebene.aenderbar()) antwortUebernehmen(nr);
  }
}

// Whoever was writing an answer goes on with the next one.
Aufgabe<> FensterTeil::festhalten() {
  // Collected beforehand, as `uebernehmen` empties the answer fields and folds them up.
  std::vector<int> nummern;
  for (const auto& f : _fenster)
    if (antwortet(f.first)) nummern.push_back(f.first);
  co_await uebernehmen();
  for (const int nr : nummern)
    if (const auto w = _fenster.find(nr); w != _fenster.end()) w->second.antwortOffen = true;
}

// Blanks alone are no answer.
bool FensterTeil::antwortet(int nr) const {
  const auto w = _fenster.find(nr);
  return w != _fenster.end() && !getrimmt(w->second.antwort.text()).empty();
}

Aufgabe<> FensterTeil::schliessen(int nr) {
  const auto w = _fenster.find(nr);
  const bool getippt = w != _fenster.end() && w->second.text.text() != w->second.gezeigt;
  // During a rebuild of the document the typed text is taken over by way of `uebernehmen`, which
  // waits until the editor is free.
  if (getippt && ebene.editor->imUmbau()) co_await uebernehmen();
  if (antwortet(nr)) co_await senden(nr);
  if (antwortet(nr)) co_return;  // it could not be taken
  // Before the window is closed: without its entry in `st.fenster` the text could no longer be
  // matched to an annotation.
  textUebernehmen(nr);
  st.fensterSchliessenNr(nr);
}

Aufgabe<> FensterTeil::senden(int nr) {
  // This takes over the answer as well; the calls below then find nothing left to store.
  if (ebene.editor->imUmbau()) co_await uebernehmen();
  if (!ebene.aenderbar()) {  // the answer stays in its field
    ebene.editor->darfKommentieren();
    co_return;
  }
  textUebernehmen(nr);
  antwortUebernehmen(nr);
}

void FensterTeil::antwortUebernehmen(int nr) {
  const auto it = _fenster.find(nr);
  if (it == _fenster.end()) return;
  const std::string text = getrimmt(it->second.antwort.text());
  // The field is emptied before the change, since that may run `abgleichen` and `it` may be gone
  // afterwards. An empty answer only folds its field up.
  it->second.antwort.setzen("");
  it->second.antwortOffen = false;
  if (!text.empty())
    aendern(nr, [&](AnmerkungsDaten& k) { k.antworten.push_back({Einstellungen::instanz().autor, text, jetzt()}); });
  ebene.neu();
}

// ---------------------------------------------------------------- their places

std::optional<Punkt> FensterTeil::ort(const SeitenAnsicht& s, const OffenesFenster& f) {
  if (f.seite != s.index || !st.hatFenster(*f.anmerkung) || !ebene.gezeigt(s.index, f.anmerkung)) return std::nullopt;
  // Uses the view of the last build, not the present one, so that window, band and drop all reckon
  // from the same place.
  const Punkt p = vorgabe(*f.anmerkung, s, _gebaut[s.index].blick);
  const auto w = _fenster.find(f.nr);
  // How far the window has been dragged so far; zero when no drag is under way.
  const Punkt v = w == _fenster.end() ? Punkt{} : w->second.versatz;
  return Punkt{p.x + v.x, p.y + v.y};
}

Rechteck FensterTeil::blickfeld(const SeitenAnsicht& s, double rand) const {
  const BetrachterSteuerung& b = ebene.editor->betrachter;
  // The view in pixels of the page: with the page's top at -500 and a view 800 high it reaches
  // from 500 to 1300, and with a margin of 800 from -300 to 2100.
  return {-s.rechteck.x - rand, -s.rechteck.y - rand, b.breite() + 2 * rand, b.hoehe() + 2 * rand};
}

// From the topmost down: those that others cover but for a narrow edge would only darken it with their shadows.
std::vector<OffenesFenster> FensterTeil::sehenswerte(const SeitenAnsicht& s, const Rechteck& feld) {
  constexpr double zelle = 20, frei = 0.25;  // the least part that has to be free
  const int breite = int(feld.b / zelle) + 1, hoehe = int(feld.h / zelle) + 1;
  // A grid over the field marks what is covered already, in cells of 20 pixels.
  std::vector<bool> belegt(static_cast<size_t>(breite) * size_t(hoehe));
  std::vector<OffenesFenster> aus;
  for (size_t i = st.fenster.size(); i-- > 0;) {
    const OffenesFenster& f = st.fenster[i];
    const auto wo = f.seite == s.index ? ort(s, f) : std::nullopt;
    // The real height is not known here, so the greatest one decides whether a window may reach
    // into the field, and the smallest one what it surely covers.
    if (!wo || wo->x + BREITE < feld.x || wo->x > feld.x + feld.b || wo->y + GROESSTE < feld.y ||
        wo->y > feld.y + feld.h)
      continue;
    const auto bis = [](double wert, int grenze) { return std::clamp(int(wert / zelle), 0, grenze); };
    const int x1 = bis(wo->x - feld.x, breite), x2 = bis(wo->x + BREITE - feld.x, breite);
    const int y1 = bis(wo->y - feld.y, hoehe), y2 = bis(wo->y + KLEINSTE - feld.y, hoehe);
    int zellen = 0;
    for (int y = y1; y < y2; ++y)
      for (int x = x1; x < x2; ++x) zellen += !belegt[size_t(y * breite + x)];
    const auto w = _fenster.find(f.nr);
    // The window being written in stays, however much of it is covered.
    const bool benutzt = f.nr == st.fensterFokus || (w != _fenster.end() && w->second.fokus.hat());
    // A window 240 wide counts 240 * 120 / 400 = 72 cells and needs 18 of them free.
    if (!benutzt && zellen < frei * (BREITE * KLEINSTE) / (zelle * zelle)) continue;
    // Only windows that are shown cover others; one that was left out hides nothing.
    for (int y = y1; y < y2; ++y)
      for (int x = x1; x < x2; ++x) belegt[size_t(y * breite + x)] = true;
    aus.push_back(f);
  }
  // Gathered from the top, but needed in the order of `st.fenster`, with the topmost last.
  std::reverse(aus.begin(), aus.end());
  return aus;
}

void FensterTeil::ablegen(int nr) {
  const auto f =
      std::find_if(st.fenster.begin(), st.fenster.end(), [&](const OffenesFenster& x) { return x.nr == nr; });
  const auto w = _fenster.find(nr);
  if (f == st.fenster.end() || w == _fenster.end()) return;
  // The offset must go when the place is stored, or it would be added to the new place a second
  // time.
  const Punkt weg = std::exchange(w->second.versatz, {});
  // Less than a pixel is no move: the window then keeps following its default place.
  if (const auto s = ebene.ansicht(f->seite); s && std::hypot(weg.x, weg.y) >= 1) {
    const Punkt p = vorgabe(*f->anmerkung, *s, _gebaut[s->index].blick);
    const PdfPunkt lage = zuPdf(Punkt{p.x + weg.x, p.y + weg.y}, *s);
    aendern(nr, [&](AnmerkungsDaten& k) { k.popupLage = lage; });
  }
  ebene.neu();
}

void FensterTeil::malen(cairo_t* c, const SeitenAnsicht& s) {
  const auto da = _gebaut.find(s.index);
  if (da == _gebaut.end()) return;
  for (const OffenesFenster& f : da->second.fenster) {
    const auto fenster = ort(s, f);
    if (!fenster) continue;
    const Rechteck r = rahmen(*ebene.gezogen(f.anmerkung), s);
    const bool rechts = fenster->x >= r.x + r.b, links = r.x >= fenster->x + BREITE;
    // A window that overlaps its annotation sideways gets no band.
    if (!rechts && !links) continue;
    const double xa = rechts ? r.x + r.b : r.x, xw = rechts ? fenster->x : fenster->x + BREITE;
    const uint32_t farbe = f.anmerkung->farbe & 0xFFFFFF;
    cairo_new_path(c);
    cairo_move_to(c, xa, r.y);
    cairo_line_to(c, xw, fenster->y);
    cairo_line_to(c, xw, fenster->y + BAND);
    // Flat marks still get a band 2 pixels high at their end.
    cairo_line_to(c, xa, r.y + std::max(r.h, 2.0));
    cairo_close_path(c);
    // The annotation's own opacity is masked out above: the fill has 0x38 of 0xFF, about 22
    // percent, the outline 0x73, about 45.
    nehmen(c, farbe | 0x38000000);
    cairo_fill_preserve(c);
    nehmen(c, farbe | 0x73000000);
    cairo_set_line_width(c, 0.8);
    cairo_stroke(c);
  }
}

Kinder FensterTeil::bauen(const SeitenAnsicht& s) {
  Kinder k;
  if (std::none_of(st.fenster.begin(), st.fenster.end(), [&](const auto& f) { return f.seite == s.index; })) {
    // Without this entry `sichtGeaendert` no longer asks for rebuilds on account of this page.
    _gebaut.erase(s.index);
    return k;
  }
  const Rechteck feld = blickfeld(s, ebene.editor->betrachter.hoehe());
  Gebaut& gebaut = _gebaut[s.index];
  gebaut.feld = feld;
  // Set before `sehenswerte`, which places the windows by it through `ort`.
  gebaut.blick = blickfeld(s, 0);
  gebaut.fenster = sehenswerte(s, feld);
  for (const OffenesFenster& f : gebaut.fenster) {
    // Has a value for each of these, since `sehenswerte` leaves out windows without a place.
    const auto wo = ort(s, f);
    const int nr = f.nr;
    const Fenster& w = fenster(f);
    KommentarFensterArt art{.anmerkung = f.anmerkung,
                            .text = w.text,
                            .antwort = w.antwort,
                            .textFokus = w.fokus,
                            .antwortFokus = w.antwortFokus,
                            .antwortOffen = w.antwortOffen};
    art.beiAntwortOffen = [this, nr] {
      // The callbacks look the window up by its number, because it may be gone when they run.
      if (const auto it = _fenster.find(nr); it != _fenster.end()) it->second.antwortOffen = !it->second.antwortOffen;
      ebene.neu();
    };
    art.beiSenden = [this, nr] { starten(senden(nr), ebene.shared_from_this()); };
    art.beiMarkiert = [this, nr](bool an) { aendern(nr, [an](AnmerkungsDaten& d) { d.markiert = an; }); };
    art.beiGesperrt = [this, nr](bool an) { aendern(nr, [an](AnmerkungsDaten& d) { d.gesperrt = an; }); };
    art.beiEscape = [this] {
      // Otherwise the next key pressed on the page would go straight back into the field.
      _zuletzt.reset();
      ebene.editor->betrachter.fokusNehmen();
    };
    art.beiSchliessen = [this, nr] { starten(schliessen(nr), ebene.shared_from_this()); };
    if (menue)
      art.beiMenue = [this, nr](Punkt p) {
        // First the typed text, then the lookup: the menu gets the annotation as it is after that
        // change.
        textUebernehmen(nr);
        const auto it =
            std::find_if(st.fenster.begin(), st.fenster.end(), [&](const OffenesFenster& x) { return x.nr == nr; });
        if (it != st.fenster.end()) starten(menue(it->seite, it->anmerkung, p), shared_from_this());
      };
    art.beiZiehen = [this, nr](double dx, double dy) {
      // Set, not added: the distances count from the start of the drag.
      if (const auto it = _fenster.find(nr); it != _fenster.end()) it->second.versatz = {dx, dy};
      ebene.neu();
    };
    art.beiZiehenEnde = [this, nr] { ablegen(nr); };
    k.dazu(Schichten({Schichten({KommentarFenster(std::move(art))}).als("kf_" + std::to_string(nr))})
               .als("kommentarfenster_lage_" + std::to_string(nr))
               .platz({.links = wo->x, .oben = wo->y}));
  }
  return k;
}

}  // namespace ostrel
