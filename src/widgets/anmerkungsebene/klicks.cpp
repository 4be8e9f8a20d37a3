/*
 * Turns successive clicks on a page into an annotation and shows a draft of it meanwhile.
 * beginnen() sets the first point, tipp() passes later clicks to zweiterKlick() or punkt(), and
 * fertig() hands the points to the document through ablegen(). An empty _art means that nothing is
 * being drawn. _abgelegt is the copy that uebernehmen() has already put into the document, and
 * later changes replace it. _stand remembers the document's state at the last click, so that
 * schritt() can tell whether points or document edits are to be undone first.
 */
#include "widgets/anmerkungsebene/klicks.h"

#include <cairo.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "data/modell/anmerkungen/anmerkung_anordnen.h"
#include "data/modell/anmerkungen/mess_auswertung.h"
#include "engine/seiteneinheit.h"
#include "l10n/sprache.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/thema.h"
#include "widgets/malen/anmerkungs_maler.h"

namespace ostrel {
namespace {

constexpr double PUNKT = 4, FINGER = 14;  // pixels: a click on a painted point ends the drawing; fingers reach further

bool umlaufend(AnmerkungsArt art) {
  return art == AnmerkungsArt::flaeche || art == AnmerkungsArt::umfang || art == AnmerkungsArt::vieleck;
}

// Whether the drawing makes sense without another click.
bool stehtAllein(AnmerkungsArt art, size_t punkte) {
  // One mark is already a count, while a line needs two points. An angle is not listed here, so
  // one with fewer than three points is dropped when the drawing is left.
  if (art == AnmerkungsArt::zaehlen) return punkte > 0;
  return (art == AnmerkungsArt::polylinie || art == AnmerkungsArt::streckenzug) && punkte > 1;
}

// The same, and areas that could have further corners.
bool bleibt(AnmerkungsArt art, size_t punkte) { return stehtAllein(art, punkte) || (umlaufend(art) && punkte > 2); }

std::string ansage(AnmerkungsArt art) {
  if (art == AnmerkungsArt::winkel) return tr("Jetzt den Scheitel, dann das Ende des zweiten Schenkels antippen");
  if (art == AnmerkungsArt::zaehlen)
    return tr("Jede Stelle antippen, die gezählt werden soll. Zum Abschließen die letzte Marke erneut antippen");
  if (umlaufend(art)) return tr("Weitere Ecken antippen. Zum Abschließen den ersten Punkt erneut antippen");
  return tr("Weitere Punkte antippen. Zum Abschließen den letzten Punkt erneut antippen");
}

// Size of the page as it is viewed. geaendert() compares it with the size at the first click.
PdfPunkt blattVon(const SeitenEintrag& e) {
  const SeitenSicht sicht = sichtVon(*e.seite);
  return {sicht.breite, sicht.hoehe};
}

double textBreite(const std::string& text, bool fett, double schrift) {
  TextFormat f;
  f.fett = fett;
  return f.textBreite(text) * schrift;
}

}  // namespace

// ---------------------------------------------------------------- the drawing

AnmerkungPtr KlickTeil::aus(std::vector<PdfPunkt> punkte) const {
  // A cloud is kept as a polygon in _art. The copy below makes it cloudy: wolkig 0 becomes 1,
  // while a 2 already set stays 2.
  const AnmerkungPtr a = ebene.neue(_seite, std::move(punkte), _art);
  if (!_wolke) return a;
  return a->kopie([](AnmerkungsDaten& k) {
    k.wolkig = std::max(k.wolkig, 1);
    k.gefuellt = false;
  });
}

// Preview for one page. The pointer position joins as a provisional last point, so two clicked
// corners show as three. A counted mark appears after its click, otherwise the number would be one
// too high.
AnmerkungPtr KlickTeil::entwurf(int seite) const {
  if (!_art || seite != _seite) return nullptr;
  std::vector<PdfPunkt> punkte = _punkte;
  if (_naechster && _art != AnmerkungsArt::zaehlen) punkte.push_back(*_naechster);
  return aus(std::move(punkte));
}

// The tool is still the cloud while _art says polygon, so the question has to be translated back.
bool KlickTeil::fuerWerkzeug() const { return _art && st.zeichnet(_wolke ? AnmerkungsArt::wolke : *_art); }

// Needs at least one point in _punkte, because the straight mode locks the angle as seen from the
// last one. Counted marks have no line between them and take the bare position there.
PdfPunkt KlickTeil::naechster(const SeitenAnsicht& s, PdfPunkt p) {
  if (!ebene.gerade()) return ebene.gefangen(s, p);
  return _art == AnmerkungsArt::zaehlen ? p : winkelEingerastet(_punkte.back(), p);
}

// Forgets the drawing but leaves the document as it is. _seite, _kennung and _gezaehlt survive,
// since counting may go on with them.
void KlickTeil::weg() {
  _art.reset();
  _wolke = false;
  _punkte.clear();
  _zurueckgenommen.clear();
  _abgelegt.reset();
  _zeiger.reset();
  _naechster.reset();
  _sicht.reset();
  ebene.fangLoesen();
  if (std::exchange(_angesagt, false)) ebene.editor->meldungSchliessen();
}

void KlickTeil::aufgeben() {
  // Copied first because weg() clears _abgelegt. The removal follows at the end, when geaendert()
  // would find no drawing left to react to.
  const AnmerkungPtr da = _abgelegt;
  const int seite = _seite;
  weg();
  if (da) ebene.entfernen(seite, da);
}

// Returns the annotation that stands in the document afterwards: the new one, the untouched old
// one, or the old one with new points.
AnmerkungPtr KlickTeil::ablegen(int seite, const AnmerkungPtr& alt, const AnmerkungPtr& neu) {
  if (!alt) return ebene.hinzufuegen(seite, neu);
  // Equal points cause no edit. The caller recognises this by getting the same pointer back.
  if (alt->punkte == neu->punkte) return alt;
  AnmerkungPtr weiter = alt->kopie([&](AnmerkungsDaten& k) {
    k.punkte = neu->punkte;
    // The label's offset was made for the old points, so it does not carry over to the new shape.
    k.beschriftungVersatz.reset();
  });
  weiter = mitWertAufSeite(weiter, sichtVon(*ebene.editor->eintrag(seite)->seite));
  ebene.aendern(seite, alt, weiter);
  return weiter;
}

AnmerkungPtr KlickTeil::fertig() {
  const AnmerkungPtr a = aus(_punkte), alt = _abgelegt;
  const int seite = _seite;
  // Asked while _art is still set, since weg() empties it.
  const bool warLinie = linie();
  if (!ebene.aenderbar()) return nullptr;  // it stays until the document is free
  weg();
  const AnmerkungPtr da = ablegen(seite, alt, a);
  if (da && warLinie) ebene.nachZeichnen(seite, da);
  return da;
}

// ---------------------------------------------------------------- clicks

bool KlickTeil::beginnen(const SeitenZeiger& z) {
  if (st.modus != Modus::zeichnen || !st.werkzeug) return false;
  const AnmerkungsArt art = *st.werkzeug;
  const bool wolke = art == AnmerkungsArt::wolke;
  if (art != AnmerkungsArt::linie && art != AnmerkungsArt::pfeil && !wolke && !perPunkte(art)) return false;
  anfangen(z, wolke ? AnmerkungsArt::vieleck : art, wolke);
  return true;
}

void KlickTeil::anfangen(const SeitenZeiger& z, AnmerkungsArt art, bool wolke) {
  // A count moves to another page: the finished one is stored under the old page's _kennung, which
  // is overwritten below. This must precede verlassenesBeenden(), which would finish the count
  // without remembering it.
  if (_art == AnmerkungsArt::zaehlen && art == _art) _gezaehlt[_kennung] = fertig();
  verlassenesBeenden();
  _art = art;
  _wolke = wolke;
  _seite = z.seite.index;
  _kennung = ebene.editor->eintrag(_seite)->kennung;
  _blatt = blattVon(*ebene.editor->eintrag(_seite));
  // Counted marks stay exactly where they were clicked, other first points may snap.
  _punkte = {art == AnmerkungsArt::zaehlen ? z.punkt : ebene.gefangen(z.seite, z.punkt)};
  _stand = ebene.editor->bearbeitung->stand();
  // Who looks at another page finds the drawing in the document meanwhile, and goes on with it here.
  _sicht = ebene.editor->betrachter.hoeren([this] {
    const auto sichtbar = ebene.editor->betrachter.sichtbareSeiten();
    const bool da = std::ranges::find(sichtbar, _seite, &SeitenAnsicht::index) != sichtbar.end();
    // Nothing is handed over while the page is visible, while there are too few points, or when
    // the document already has these points.
    if (da || !_art || !bleibt(*_art, _punkte.size()) || (_abgelegt && _abgelegt->punkte == _punkte)) return;
    // Runs later from the loop, when this object may be gone: the weak pointer is tested before
    // members are touched. The shared pointer given to starten() goes along with the task, which
    // may have to wait for the document.
    Schleife::instanz().spaeter([ich = weak_from_this(), this] {
      if (ich.lock() && _art) starten(uebernehmen(), shared_from_this());
    });
  });
  if (!linie()) ansagen();
  if (art == AnmerkungsArt::zaehlen) weiterzaehlen(z);
}

// Who has counted on other pages meanwhile goes on here, unless the marks look different now.
void KlickTeil::weiterzaehlen(const SeitenZeiger& z) {
  // Takes the remembered count out of the map. For a page without one this yields null, and the
  // search below must come before alt is dereferenced.
  const AnmerkungPtr alt = std::exchange(_gezaehlt[_kennung], nullptr), neu = aus(_punkte);
  const auto& da = ebene.editor->eintrag(_seite)->anmerkungen;
  if (std::ranges::find(da, alt) == da.end() || alt->farbe != neu->farbe || alt->breite != neu->breite) return;
  _abgelegt = alt;
  // The old marks replace the single point set by anfangen(), and the click is then played again:
  // five marks become six, or the count ends if the click hits the last one.
  _punkte = alt->punkte;
  punkt(z);
}

void KlickTeil::ansagen() {
  ebene.editor->meldung(ansage(*_art));
  _angesagt = true;
}

bool KlickTeil::tipp(const SeitenZeiger& z) {
  if (!fuerWerkzeug()) return false;
  if (z.seite.index != _seite) {
    if (_punkte.size() < 2 || _art == AnmerkungsArt::zaehlen) return false;  // the tool begins anew there
    if (!linie()) ansagen();  // a slip beside the page must not cost what was drawn
    return true;
  }
  // Two-point drawings finish with this click, the others collect points.
  linie() ? zweiterKlick(z) : punkt(z);
  return true;
}

void KlickTeil::zweiterKlick(const SeitenZeiger& z) {
  constexpr double kleinste = 2;
  const PdfPunkt ende = naechster(z.seite, z.punkt), weg = ende - _punkte[0];
  // Ignored only if both distances are small, so a double click makes no tiny line: (1.5, 1.9) is
  // dropped, (0, 2) counts.
  if (std::fabs(weg.x) < kleinste && std::fabs(weg.y) < kleinste) return;
  _punkte.push_back(ende);
  fertig();
  // _art is still set if fertig() could not change the document. The end point goes again, so the
  // next click can set it anew.
  if (_art) _punkte.pop_back();
}

std::vector<PdfPunkt> KlickTeil::schlusspunkte() const {
  if (!_art || linie()) return {};
  // From three corners on, a closed shape ends at its first or last point. With two, the first one
  // is no end yet.
  if (umlaufend(*_art) && _punkte.size() > 2) return {_punkte.front(), _punkte.back()};
  return {_punkte.back()};
}

// Whether this click means a point that is there already, in place of a new one.
bool KlickTeil::beendet(const SeitenZeiger& z) const {
  // The reach is converted from pixels to page units, so it feels the same at different zoom
  // levels. Marks use their own radius instead.
  const double punkt = inPunkten(z.seite, ebene.reicht(PUNKT, FINGER));
  const double reichweite = _art == AnmerkungsArt::zaehlen ? ebene.neue(_seite, _punkte, _art)->markenRadius() : punkt;
  return std::ranges::any_of(schlusspunkte(), [&](PdfPunkt q) { return abstand(z.punkt, q) <= reichweite; });
}

void KlickTeil::punkt(const SeitenZeiger& z) {
  // The click is used up even if there are too few points to finish: a second click on a polygon's
  // second corner adds no duplicate.
  if (beendet(z)) return abschliessen(), void();
  _stand = ebene.editor->bearbeitung->stand();
  _punkte.push_back(naechster(z.seite, z.punkt));
  // A new point makes the points taken back before it unreachable, as with an ordinary redo.
  _zurueckgenommen.clear();
  _naechster.reset();
  if (_art == AnmerkungsArt::winkel && _punkte.size() == 3) fertig();
}

// Returns whether a drawing was under way, not whether it was finished.
bool KlickTeil::abschliessen() {
  if (!_art) return false;
  if (bleibt(*_art, _punkte.size())) fertig();
  _gezaehlt.clear();  // what is counted next is something else, on all pages
  return true;
}

bool KlickTeil::schritt(bool zurueck) {
  EditorKontext& e = *ebene.editor;
  // What was done to the document since the last click comes first.
  if (!_art || e.ansicht.modus != EditorModus::lesen || e.bearbeitung->stand() != _stand) return false;
  const std::vector<PdfPunkt>& davon = zurueck ? _punkte : _zurueckgenommen;
  if (davon.empty()) return false;
  // If the point concerned is out of sight, this step merely scrolls to it, and the next one
  // changes it.
  if (const PdfRechteck ort = PdfRechteck::ausPunkten({davon.back()}); !e.imBlick(_seite, ort)) {
    e.betrachter.gehZuRechteck(_seite, ort);
    return true;
  }
  if (!zurueck) {
    _punkte.push_back(_zurueckgenommen.back());
    _zurueckgenommen.pop_back();
  } else if (_punkte.size() > 1) {
    _zurueckgenommen.push_back(_punkte.back());
    _punkte.pop_back();
  } else {
    // Without its first point there is no drawing, so a copy already in the document goes too.
    aufgeben();
  }
  // The last point has changed, and in straight mode the preview's angle depends on it.
  if (_art && _zeiger)
    if (const auto s = ebene.ansicht(_seite)) _naechster = naechster(*s, *_zeiger);
  ebene.bewegt();
  return true;
}

// ---------------------------------------------------------------- what happens meanwhile

// A click that shakes is a click; lines and clouds can also be drawn by a drag, as long as nothing is lost by it.
double KlickTeil::schwelle() const {
  constexpr double zittern = 8, begonnen = 12;
  if (!fuerWerkzeug()) return zittern;
  // Infinity means that no movement turns into a drag. A cloud with one point may still be
  // dragged, one with two may not.
  return linie() || (_wolke && _punkte.size() < 2) ? begonnen : std::numeric_limits<double>::infinity();
}

bool KlickTeil::ziehAnfang(const SeitenZeiger&) {
  // The drag takes the place of the drawing begun by click. Returning false leaves the drag itself
  // unclaimed.
  if (_art && (linie() || _wolke)) aufgeben();
  return false;
}

void KlickTeil::schweben(const SeitenZeiger& z) {
  if (!_art || z.seite.index != _seite || !fuerWerkzeug()) return;
  // Keeps the raw position, so that tastenGeaendert() can work out the point again when the
  // pointer rests.
  _zeiger = z.punkt;
  _naechster = naechster(z.seite, *_zeiger);
}

void KlickTeil::tastenGeaendert() {
  if (!_art || !_zeiger) return;
  if (const auto s = ebene.ansicht(_seite)) _naechster = naechster(*s, *_zeiger);
  ebene.bewegt();
}

// Escape leaves the tool of a measurement, which keeps what can stand as it is: counted marks are much work.
bool KlickTeil::abbrechen() {
  if (!_art) return false;
  const bool misst = istMessung(*_art);
  // Nothing is finished here; steuerungGeaendert() does that once the tool has changed. An area
  // with four corners does not pass this test and is given up below.
  if (misst && stehtAllein(*_art, _punkte.size())) return false;
  aufgeben();
  ebene.bewegt();
  return !misst;
}

void KlickTeil::verlassenesBeenden() {
  if (_art && bleibt(*_art, _punkte.size())) return void(fertig());
  if (_art) aufgeben();
}

Aufgabe<> KlickTeil::uebernehmen() {
  if (_art) co_await ebene.editor->frei();
  // The document has what is there by now, so that a save holds it and nothing is closed without a question. Who only
  // saves or looks something up goes on with the next corner.
  if (!_art || !ebene.aenderbar()) co_return;
  // Empty during the exchange: geaendert() would otherwise miss the old annotation in the page's
  // list and drop the drawing.
  const AnmerkungPtr alt = std::exchange(_abgelegt, nullptr);
  if (!bleibt(*_art, _punkte.size())) {
    if (!alt) co_return;
    ebene.entfernen(_seite, alt);  // some of its corners were taken back since
    // This edit is the drawing's own. Without the new state, schritt() would take it for a later
    // change and refuse to take back points.
    _stand = ebene.editor->bearbeitung->stand();
    co_return;
  }
  const AnmerkungPtr da = ablegen(_seite, alt, aus(_punkte));
  // The drawing may have ended during the edit, and then _abgelegt must stay empty.
  if (!_art) co_return;
  _abgelegt = da;
  if (da != alt) _stand = ebene.editor->bearbeitung->stand();
}

Radiert KlickTeil::ersatz(int seite) const {
  // Pairs the stored copy with nothing in its place, as entwurf() already shows its points on this
  // page.
  return _abgelegt && seite == _seite ? Radiert{{_abgelegt, {}}} : Radiert{};
}

void KlickTeil::steuerungGeaendert() {
  // A tool that is merely held for a moment costs neither the remembered counts nor the drawing.
  if (!st.zeichnet(AnmerkungsArt::zaehlen) && !st.gehaltenJetzt()) _gezaehlt.clear();
  if (_art && !fuerWerkzeug() && !st.gehaltenJetzt()) verlassenesBeenden();
}

void KlickTeil::geaendert() {
  if (!_art) return;
  // The index may shift when pages are added, moved or removed, so the page is found again by its
  // _kennung.
  const auto hier = ebene.editor->seiteMit(_kennung);
  if (!hier) return weg();
  _seite = *hier;
  const SeitenEintrag& e = *ebene.editor->eintrag(_seite);
  // If the stored copy has vanished from the page, for instance by an undo, the drawing goes with
  // it.
  const bool da = !_abgelegt || std::ranges::find(e.anmerkungen, _abgelegt) != e.anmerkungen.end();
  if (!da || blattVon(e) != _blatt) weg();  // on a cropped page the corners would be elsewhere
}

// ---------------------------------------------------------------- measuring

std::vector<std::string> KlickTeil::messwerte(const SeitenAnsicht& s) const {
  const AnmerkungPtr a = ebene.entwurf(s.index);
  if (!a || !istMessung(a->art) || !st.zeichnet(a->art) || a->art == AnmerkungsArt::zaehlen || a->punkte.size() < 2)
    return {};
  // From points to metres: at a scale of 100, 72 points are 25.4 mm on paper and 2.54 m in
  // reality.
  const double f = MM_JE_PUNKT * a->massstab / 1000;
  // The latest segment, which usually ends at the pointer. The check above guarantees two points.
  const PdfPunkt weg = (a->punkte.back() - a->punkte[a->punkte.size() - 2]) * f;
  const SichtAchsen sicht = sichtAchsen(ebene.textDrehung(s.index));
  // A y of -0 would also make atan2 report -180° instead of 180° for a line straight to the left.
  const PdfPunkt d{skalar(weg, sicht.x) + 0.0, 0.0 - skalar(weg, sicht.y)};  // as the page is shown; never -0
  const auto zahl = [&](double x) { return zahlText(std::max(sichtbareStellen(x), a->messStellenWirksam()), x); };
  const auto meter = [&](double x) { return zahl(x) + " m"; };
  const auto zeile = [](std::string name, std::string wert) { return std::move(name) + ": " + std::move(wert); };
  const bool flaeche = a->art == AnmerkungsArt::flaeche;

  std::vector<std::string> aus;
  aus.push_back(flaeche                              ? tr("Fläche")
                : a->art == AnmerkungsArt::umfang    ? tr("Umfang")
                : a->art == AnmerkungsArt::polylinie ? tr("Linienzug")
                : a->art == AnmerkungsArt::winkel    ? tr("Winkel")
                                                     : tr("Abstand"));
  aus.push_back(zeile(tr("Entfernung"), meter(laenge(d))));
  if (flaeche || a->art == AnmerkungsArt::umfang) aus.push_back(zeile(tr("Umfang"), meter(a->umfangMeter())));
  // The draft includes the pointer, so an area appears from two clicked corners on.
  if (flaeche && a->punkte.size() > 2) aus.push_back(zeile(tr("Fläche"), zahl(a->flaecheQm()) + " m²"));
  if (a->art == AnmerkungsArt::polylinie) aus.push_back(zeile(tr("Gesamtlänge"), meter(a->polylinieMeter())));
  aus.push_back(zeile(tr("Winkel"), zahlText(1, std::atan2(d.y, d.x) * 180 / std::numbers::pi) + "°"));
  aus.push_back(zeile("ΔX", meter(d.x)));
  aus.push_back(zeile("ΔY", meter(d.y)));
  // The stored scale includes the page's unit, which is taken out for display: 200 at 2 points per
  // unit reads 1 : 100.
  const double massstab = a->massstab / punkteJeEinheit(s.seite);
  aus.push_back(zeile(tr("Maßstab"), "1 : " + massstabZahl(massstab)));
  return aus;
}

// In the corner of what is seen of the page; a hand on the screen would cover the lower one.
void KlickTeil::malen(cairo_t* c, const SeitenAnsicht& s) {
  const auto zeilen = messwerte(s);
  if (zeilen.empty()) return;
  constexpr double schrift = 12, hoehe = 17, rand = 8, innenX = 10, innenY = 6;
  double breite = 0;
  TextFormat format, titel;
  titel.fett = true;
  // The title is recognised by its address, hence the loop by reference. It is bold and has to be
  // measured that way.
  for (const std::string& z : zeilen) breite = std::max(breite, textBreite(z, &z == &zeilen[0], schrift));
  const BetrachterSteuerung& b = ebene.editor->betrachter;
  // Page coordinates: for a page 1000 wide at x = -200 in a view of 600, the visible edge is at
  // 800 and the box ends at 792.
  const double rechts = std::min(s.rechteck.b, b.breite() - s.rechteck.x) - rand;
  // Finger input puts the box at the upper visible edge: with the page scrolled to y = -300 it
  // starts at 308. Otherwise it is placed upwards from the lower edge by its own height, 114 for
  // six lines.
  const Rechteck r{rechts - breite - 2 * innenX,
                   ebene.fingerEingabe() ? std::max(0.0, -s.rechteck.y) + rand
                                         : std::min(s.rechteck.h, b.hoehe() - s.rechteck.y) - rand - 2 * innenY -
                                               hoehe * double(zeilen.size()),
                   breite + 2 * innenX, 2 * innenY + hoehe * double(zeilen.size())};
  // The shadow lies 1.5 lower and is painted first, so the box covers all but its edge.
  abgerundet(c, r.x, r.y + 1.5, r.b, r.h, 6);
  nehmen(c, 0x30000000);
  cairo_fill(c);
  abgerundet(c, r.x, r.y, r.b, r.h, 6);
  Thema::nehmen(c, Farbrolle::flaecheErhoben);
  // Keeps the path, which the outline below strokes.
  cairo_fill_preserve(c);
  Thema::nehmen(c, Farbrolle::umrissBlass);
  cairo_set_line_width(c, 1);
  cairo_stroke(c);
  for (size_t i = 0; i < zeilen.size(); ++i)
    textMalen(c, {r.x + innenX, r.y + innenY + hoehe * double(i)}, zeilen[i], i == 0 ? titel : format, schrift,
              Thema::farbe(Farbrolle::aufFlaeche));
}

}  // namespace ostrel
