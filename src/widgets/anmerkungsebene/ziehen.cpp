// Drags of the annotation layer: previews while the pointer moves, and one change of the document at the end.
#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "data/dokument/ablage.h"
#include "data/dokument/inhalt_markieren.h"
#include "data/dokument/seiten_zeichen.h"
#include "data/modell/anmerkungen/anmerkung_anordnen.h"
#include "data/modell/anmerkungen/anmerkung_formen.h"
#include "data/modell/anmerkungen/auf_bild.h"
#include "data/modell/anmerkungen/mess_auswertung.h"
#include "engine/seiteneinheit.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "ui/eingabe_fragen.h"
#include "widgets/anmerkungsebene/ebene_innen.h"

namespace ostrel {
namespace {

constexpr double KLEINSTES = 2;  // points: what is smaller was no drawing
constexpr double AM_RAND = 8;    // pixels: no frame begins beside the page, so here it reaches over the edge

// A side that reaches beyond the inner rectangle is moved to infinity. With the inner right side
// at 592, a frame drawn to 595 also takes in an annotation that sticks out to 610; one drawn to
// 590 ends at 590.
PdfRechteck ueberDenRand(PdfRechteck r, const PdfRechteck& innen) {
  constexpr double weit = std::numeric_limits<double>::infinity();
  if (r.links < innen.links) r.links = -weit;
  if (r.unten < innen.unten) r.unten = -weit;
  if (r.rechts > innen.rechts) r.rechts = weit;
  if (r.oben > innen.oben) r.oben = weit;
  return r;
}

// The lines replace the points of the stroke, and the rotation is the one in which the text is
// read; the rest of the annotation stays.
AnmerkungPtr aufZeilen(const Anmerkung& a, const std::vector<PdfRechteck>& zeilen, int drehung) {
  return a.kopie([&](AnmerkungsDaten& k) {
    k.punkte = alsPunkte(zeilen);
    k.drehung = drehung;
  });
}

// Degrees from -180 to 180, counted against the clock from the x axis, as y points upwards on a
// PDF page.
double winkel(PdfPunkt p) { return std::atan2(p.y, p.x) * 180 / std::numbers::pi; }

// Along a line of a scan, which has no text to hold on to: the pen is as wide as a line.
AnmerkungPtr alsStift(const Anmerkung& a, PdfRechteck r) {
  constexpr double zeile = 14;
  // What is missing to a line's height is added half on each side. A stroke 100 wide and 4 high
  // lacks 10, so it grows by 5 upwards and 5 downwards; one that is 14 or thicker stays as it is.
  const double fehlt = std::max(0.0, zeile - std::min(r.breite(), r.hoehe())) / 2;
  // Only the short side grows: a level stroke gets higher and an upright one gets wider, while the
  // length stays as drawn.
  const bool liegt = r.breite() >= r.hoehe();
  r = {r.links - (liegt ? 0 : fehlt), r.unten - (liegt ? fehlt : 0), r.rechts + (liegt ? 0 : fehlt),
       r.oben + (liegt ? fehlt : 0)};
  return a.kopie([&](AnmerkungsDaten& k) {
    k.punkte = {{r.links, r.oben}, {r.rechts, r.unten}};
    k.bereich = true;
  });
}

// Beside all text a mark lies as the page is seen, and other programs show this very shape, not one made for letters.
AnmerkungPtr ohneText(const AnmerkungPtr& a, int drehung) {
  if (a->art == AnmerkungsArt::ersetzen) return a;
  return a->kopie([&](AnmerkungsDaten& k) {
    k.bereich = true;
    k.drehung = drehung;
  });
}

// How much of its size a frame may have that grows from this corner: what keeps its proportions goes beyond the
// pointer.
double aufBlatt(const PdfRechteck& blatt, PdfPunkt fest, const PdfRechteck& r) {
  // With the fixed corner off the sheet no factor could bring the frame back onto it, so it is
  // left alone. Below, this also keeps the divisors above zero, since the side in question lies
  // beyond the edge and the corner does not.
  if (!blatt.enthaelt(fest)) return 1;
  double f = 1;
  // With the fixed corner at 100, the sheet ending at 600 and the frame at 1100, this gives 500 /
  // 1000 = 0.5. The smallest factor of the four sides wins, so that one number shrinks the frame
  // without changing its proportions.
  if (r.rechts > blatt.rechts) f = std::min(f, (blatt.rechts - fest.x) / (r.rechts - fest.x));
  if (r.links < blatt.links) f = std::min(f, (fest.x - blatt.links) / (fest.x - r.links));
  if (r.oben > blatt.oben) f = std::min(f, (blatt.oben - fest.y) / (r.oben - fest.y));
  if (r.unten < blatt.unten) f = std::min(f, (fest.y - blatt.unten) / (fest.y - r.unten));
  return f;
}

}  // namespace

// Forgets the drag and its previews, but touches neither the document nor the selection; abbruch()
// puts the selection back itself.
void AnmerkungsEbene::Innen::zugWeg() {
  zug = Zug::keiner;
  zugTeil.reset();
  griff.reset();
  punkte.clear();
  entwurf.reset();
  letzter.reset();
  e._fang.reset();
}

// Passes the move to whatever the press began. The handle and the drawing branches build their
// previews in griff and entwurf, and the document is changed only from ziehEnde().
void AnmerkungsEbene::ziehen(const SeitenZeiger& z) {
  _mods = z.mods;
  _i->letzter = z;
  switch (_i->zug) {
    case Innen::Zug::keiner:
      return;
    case Innen::Zug::teil:
      _i->zugTeil->ziehen(z);
      break;
    case Innen::Zug::griff:
      _i->griffZiehen(z);
      break;
    case Innen::Zug::auswahlRahmen:
      _i->rahmenBis = z.punkt;
      break;
    case Innen::Zug::zeichnen:
      _i->zeichnen(z);
      break;
  }
  bewegt();
}

void AnmerkungsEbene::ziehEnde(const SeitenZeiger& z) {
  _mods = z.mods;
  _i->letzter.reset();
  _fang.reset();
  // The state is emptied before the work begins. The tasks started below may wait for the document
  // or for a dialog, and a new drag can begin meanwhile, so they take the handle, the draft and
  // the points along as their own values.
  const Innen::Zug zug = std::exchange(_i->zug, Innen::Zug::keiner);
  if (zug == Innen::Zug::teil) std::exchange(_i->zugTeil, nullptr)->ziehEnde(z);
  if (zug == Innen::Zug::griff)
    _i->los(_i->griffLoslassen(_i->zugSeite, *std::exchange(_i->griff, std::nullopt),
                               editor->betrachter.stelleBei(z.fenster)));
  if (zug == Innen::Zug::auswahlRahmen) _i->auswahlRahmenLoslassen();
  if (zug == Innen::Zug::zeichnen)
    _i->los(_i->zeichnungFertig(_i->zugSeite, std::exchange(_i->entwurf, nullptr), std::exchange(_i->punkte, {})));
  bewegt();
}

void AnmerkungsEbene::abbruch() {
  // Copied first, since zugWeg() clears the handle and the selection from before the press is kept
  // in it.
  const std::optional<Griff> griff = _i->griff;
  for (const auto& t : std::vector(_teile)) t->ziehAbbruch();
  _i->zugWeg();
  if (!griff) return bewegt();
  // Two fingers that begin to scroll on a stroke did not mean it.
  if (steuerung->ausgewaehlte() != griff->davor) steuerung->mehrereAuswaehlen(griff->davorSeite, griff->davor);
  neu();
}

// ---------------------------------------------------------------- what is there

void AnmerkungsEbene::Innen::griffZiehen(const SeitenZeiger& z) {
  // Each move starts from the annotation as it was at the press and applies the whole way since
  // then, not the last step. So rounding does not add up, and a key pressed or released in the
  // middle takes effect on the whole drag.
  const Anmerkung& a = *griff->alt;
  // These may be led beyond the paper; for the other handles the pointer is held at the nearest
  // point of the page.
  const bool ganz = griff->teil == GriffTeil::koerper || griff->teil == GriffTeil::kasten ||
                    griff->teil == GriffTeil::drehen || griff->teil == GriffTeil::beschriftung;
  const PdfPunkt p = ganz ? z.punkt : seitenKasten(z.seite).naechster(z.punkt), weg = p - griff->ort;
  const auto nr = size_t(griff->nr);
  // A single point snaps, unless it is held straight.
  const auto punkt = [&](PdfPunkt q) { return e.gerade() ? q : e.gefangen(z.seite, q, griff->alt); };
  // A reference into the handle: what the cases below assign is the preview itself.
  AnmerkungPtr& neu = griff->neu;
  std::vector<AnmerkungPtr> alle = griff->alte();
  switch (griff->teil) {
    case GriffTeil::eckpunkt:
      neu = eckpunktGezogen(a, griff->nr, punkt(a.punkte[nr] + weg), e.gerade());
      break;
    case GriffTeil::linienEnde:
      neu = streckenEndeGezogen(a, griff->nr, punkt(a.punkte[nr] + weg), e.gerade());
      break;
    case GriffTeil::drehen: {
      // The annotations turn about the middle they have in common, so a group keeps its
      // arrangement.
      const PdfPunkt mitte = gemeinsameMitte(alle);
      // Start minus now, so turning with the clock is positive: from straight above the middle
      // (90°) to the right of it (0°) gives 90.
      double grad = winkel(griff->ort - mitte) - winkel(p - mitte);
      // With the shift key the angle goes in steps of 15: 52 / 15 is about 3.5, rounds to 3 and
      // gives 45.
      if (e.umschalt()) grad = std::round(grad / 15) * 15;
      griff->werden(zusammenGedreht(alle, grad, herkunftVon(*e.editor->bearbeitung, z.seite.index).sicht.drehung));
      break;
    }
    case GriffTeil::rahmenEcke: {
      // The corner is what is held on the page and snapped, not the pointer, which may have
      // grabbed it a little beside.
      const PdfPunkt ecke = a.rahmenEcken()[nr];
      const PdfPunkt ziel = seitenKasten(z.seite).naechster(ecke + weg);  // it was not grabbed at its very point
      const PdfPunkt d = (e.gerade() || e.alt() ? ziel : e.gefangen(z.seite, ziel, griff->alt)) - ecke;
      neu = eckeGezogen(a, griff->nr, e.alt(), e.gerade(), d.x, d.y);
      // The corners are numbered so that opposite ones add up to 3: 0 faces 3, and 1 faces 2. This
      // one is the corner that the limit to the sheet is measured from.
      const PdfPunkt fest = a.rahmenEcken()[3 - nr];
      if (const double f = aufBlatt(seitenKasten(z.seite), fest, neu->rahmen()); f < 1) {
        const PdfRechteck r = neu->rahmen();
        // The corner of the new frame that faces the fixed one: with sides at 100 and 1100 and the
        // fixed corner at 100, the sum less 100 is 1100. Shrunk by 0.5 it comes to 600, and if the
        // corner began at 300, the way to drag it is 300.
        const PdfPunkt gegenueber{r.links + r.rechts - fest.x, r.unten + r.oben - fest.y};
        const PdfPunkt kleiner = fest + f * (gegenueber - fest) - ecke;
        neu = eckeGezogen(a, griff->nr, e.alt(), e.gerade(), kleiner.x, kleiner.y);
      }
      // The rest of the group grows by the same change as the grabbed one. The results are written
      // over mitNeu, which must therefore be as long as mit already.
      std::ranges::transform(griff->mit, griff->mitNeu.begin(),
                             [&](const AnmerkungPtr& b) { return mitgewachsen(*b, a, *neu); });
      break;
    }
    case GriffTeil::kastenEcke: {
      const PdfPunkt d = seitenKasten(z.seite).naechster(p) - griff->ort;
      neu = kastenEckeGezogen(a, griff->nr, d.x, d.y);
      break;
    }
    case GriffTeil::spitze:
      neu = spitzeVerschoben(a, weg.x, weg.y);
      break;
    case GriffTeil::beschriftung:
      neu = beschriftungVerschoben(a, weg.x, weg.y);
      break;
    case GriffTeil::kasten:
      neu = kastenVerschoben(a, weg.x, weg.y);
      break;
    case GriffTeil::knick:
      neu = knickVerschoben(a, weg.x, weg.y);
      break;
    case GriffTeil::koerper:
      // The copies come fresh from griff->alte(), so the shift is added to the old places and not
      // to the last preview.
      for (AnmerkungPtr& b : alle) b = b->verschoben(weg.x, weg.y);
      griff->werden(alle);
      break;
  }
}

// What is dropped on another page belongs to it, and lies there where it was dropped.
Aufgabe<> AnmerkungsEbene::Innen::umziehen(int seite, Griff g, int ziel, ObereEcke ecke) {
  PdfBearbeitung& b = *e.editor->bearbeitung;
  // Pages are remembered by their lasting mark and not by their index, because pages can be moved
  // or removed while this waits for nachUmbau().
  const int64_t von = e.editor->eintrag(seite)->kennung, nach = e.editor->eintrag(ziel)->kennung;
  co_await e.editor->nachUmbau();
  const auto hier = e.editor->seiteMit(von), dort = e.editor->seiteMit(nach);
  if (!hier || !dort || !e.aenderbar()) co_return;
  // Gathered anew from the page after the wait, which keeps the order of the page's list and
  // leaves out what has gone in the meantime.
  std::vector<AnmerkungPtr> alte;  // as they lie above each other
  for (const AnmerkungPtr& a : e.editor->eintrag(*hier)->anmerkungen)
    if (g.nimmt(a)) alte.push_back(a);
  if (alte.empty()) co_return;
  std::vector<AnmerkungPtr> was = alte;
  // A copy needs annotations of its own, as the old ones stay on their page.
  if (g.kopieren)
    for (AnmerkungPtr& a : was) a = dupliziert(*a, 0);
  const std::vector<AnmerkungPtr> neue = aufSeite(was, herkunftVon(b, *hier), b, *dort, ecke);
  e.editor->aendern([&] {
    // Taking away and adding belong to one step, so that a move is not left half done between two
    // of them.
    b.schrittSofort([&] {
      if (!g.kopieren) b.anmerkungenEntfernen(*hier, alte);
      b.anmerkungenHinzufuegen({{*dort, neue}});
    });
  });
  if (!passtAuf(was, herkunftVon(b, *hier).sicht, herkunftVon(b, *dort).sicht)) e.editor->meldung(amRandText());
  e.editor->geklickt(*dort);  // the work goes on there
  st.mehrereAuswaehlen(*dort, neue);
}

// The whole group is replaced in one change. A changed annotation is a new object, so the
// selection has to be led from the old ones to the new ones with the same pairs.
void AnmerkungsEbene::Innen::gruppeLoslassen(int seite, const Griff& g) {
  if (!e.aenderbar()) return;
  std::vector<std::pair<AnmerkungPtr, AnmerkungPtr>> paare{{g.alt, g.neu}};
  for (size_t i = 0; i < g.mit.size(); ++i) paare.emplace_back(g.mit[i], g.mitNeu[i]);
  e.editor->aendern([&] {
    e.editor->bearbeitung->anmerkungenErsetzen(seite, paare);
    st.nachziehen(paare);
  });
}

Aufgabe<> AnmerkungsEbene::Innen::griffLoslassen(int seite, Griff g, std::optional<SeitenStelle> ort) {
  // A handle that did not move leaves the document alone, and only the preview is drawn away.
  if (!g.bewegt() || seite >= e.editor->bearbeitung->seitenzahl()) co_return e.neu();
  const Herkunftsseite quelle = herkunftVon(*e.editor->bearbeitung, seite);
  if (g.teil == GriffTeil::koerper) {
    const PdfRechteck platz = platzVon(g.gezogene());
    const auto s = e.ansicht(seite), dort = ort && ort->index != seite ? e.ansicht(ort->index) : std::nullopt;
    // Moving to another page needs both pages in view, because the place is carried over by way of
    // the screen.
    if (s && dort) {
      const Rechteck r = zuBildschirm(platz, *s);
      // From the corner of the one page to that of the other: 40 to the right on a page that
      // begins at 100 is 80 on a page that begins at 60.
      const Punkt oben{r.x + s->rechteck.x - dort->rechteck.x, r.y + s->rechteck.y - dort->rechteck.y};
      co_return co_await umziehen(seite, std::move(g), ort->index, {zuPdf(oben, *dort), drehung(*dort)});
    }
    const PdfPunkt weg = quelle.sicht.wegAufSeite(platz);
    // Several copies on their own page take the same way as a move to another page, with the page
    // itself as the target and no rotation.
    if (g.kopieren && !g.mit.empty())
      co_return co_await umziehen(seite, std::move(g), seite,
                                  {rahmenPunkt(platz.verschoben(weg.x, weg.y), 0, 0, 0), 0});
  }
  // Has to be asked before angekommen() below puts other annotations in the place of the dragged
  // ones.
  if (g.teil == GriffTeil::drehen && wirdZuGross(g.alte(), g.gezogene(), quelle.sicht)) e.editor->meldung(amRandText());
  if (g.teil == GriffTeil::koerper || g.teil == GriffTeil::drehen) g.werden(angekommen(g.alte(), g.gezogene(), quelle));
  // Comes after the final place is settled, because the measuring areas and the value are both
  // taken from the annotations as they lie now.
  const std::vector<Messbereich> bereiche = mitBildern(quelle.messbereiche, g.alte(), g.gezogene());
  g.neu = mitWertAufSeite(umgemessen(*g.alt, g.neu, quelle.messbereiche, bereiche), quelle.sicht);
  const int64_t kennung = e.editor->eintrag(seite)->kennung;
  co_await e.editor->nachUmbau();
  const auto hier = e.editor->seiteMit(kennung);  // the job may have moved it
  if (!hier) co_return;
  seite = *hier;
  // The original was changed only in the preview, so a single copy is added and nothing is
  // replaced.
  if (g.kopieren) {
    if (const AnmerkungPtr da = e.hinzufuegen(seite, dupliziert(*g.neu, 0))) st.imWerkzeugAuswaehlen({{da, seite}});
    co_return;
  }
  if (!g.mit.empty()) co_return gruppeLoslassen(seite, g);
  e.aendern(seite, g.alt, g.neu);
  if (st.istAusgewaehlt(g.neu)) st.imWerkzeugAuswaehlen({{g.neu, seite}});
}

void AnmerkungsEbene::Innen::auswahlRahmenLoslassen() {
  PdfRechteck r = PdfRechteck::ausPunkten(rahmenVon, rahmenBis);
  const auto s = e.ansicht(zugSeite);
  // Dropped only when both sides are too small: a frame of 100 by 1 still selects, one of 1 by 1
  // does not.
  if (!s || (r.breite() < KLEINSTES && r.hoehe() < KLEINSTES)) return;
  // The margin is given in pixels and turned into points, so it is equally wide on the screen at
  // every zoom.
  r = ueberDenRand(r, seitenKasten(*s).erweitert(-inPunkten(*s, AM_RAND)));
  std::vector<AnmerkungPtr> neu;
  // The old selection is kept only if it lies on this page, since the new one is set for a single
  // page.
  if ((e.mehrfachTaste() || st.mehrfach) && st.auswahl && st.auswahl->seite == zugSeite) neu = st.ausgewaehlte();
  const Liste& l = liste(zugSeite);
  for (size_t i = 0; i < l.anmerkungen.size(); ++i) {
    const PdfRechteck& u = l.umrisse[i];
    // Both corners of the outline have to lie inside, so what the frame only touches is not
    // selected. What was selected before is not added twice.
    if (r.enthaelt({u.links, u.unten}) && r.enthaelt({u.rechts, u.oben}) &&
        std::find(neu.begin(), neu.end(), l.anmerkungen[i]) == neu.end())
      neu.push_back(l.anmerkungen[i]);
  }
  st.mehrereAuswaehlen(zugSeite, std::move(neu));
}

// ---------------------------------------------------------------- something new

void AnmerkungsEbene::Innen::zeichnen(const SeitenZeiger& z) {
  // Makes the draft anew from the points at each move; nothing is added to the document before
  // zeichnungFertig().
  const AnmerkungsArt art = entwurf->art;
  // The pen writes on beside the paper and comes back; a corner or a measured end there would be nowhere.
  const PdfPunkt p = istFreihand(art) ? z.punkt : seitenKasten(z.seite).naechster(z.punkt);
  const auto als = [&](std::vector<PdfPunkt> q) { entwurf = e.neue(zugSeite, std::move(q), art); };
  if (art == AnmerkungsArt::freihand || art == AnmerkungsArt::marker) {
    punkte.push_back(p);
    // The way is kept: without the key it is a free stroke again. What one sees is what stays.
    return als(e.umschalt() ? std::vector{punkte[0], winkelEingerastet(punkte[0], p)}
                            : strichGlaetten(punkte, st.glaettung));
  }
  // These kinds know only a start and an end, so the point of the last move is thrown away. The
  // start must be in the list already, as resize(1) would make one up in an empty list.
  punkte.resize(1);
  punkte.push_back(p);
  const PdfPunkt anfang = punkte[0];
  // Snapping gives way where a key already forces the angle or the square, since a snapped end
  // would spoil both.
  const PdfPunkt ende = fangbar(art) && !e.gerade() && !e.quadrat() ? e.gefangen(z.seite, p) : p;
  switch (art) {
    case AnmerkungsArt::linie:
    case AnmerkungsArt::pfeil:
    case AnmerkungsArt::messung:
      return als({anfang, e.gerade() ? winkelEingerastet(anfang, p) : ende});
    case AnmerkungsArt::rechteck:
    case AnmerkungsArt::ellipse:
    case AnmerkungsArt::wolke:
      return als(rahmenAufgezogen(anfang, ende, e.quadrat(), e.strg()));
    default:
      als({anfang, ende});
  }
  if (!istMarkierung(art) || (st.markierModus != MarkierModus::text && st.markierModus != MarkierModus::korrektur))
    return;
  // Drawing does not wait for the text of the page: until it is there, the draft stays the plain
  // shape. markiert() loads the text itself at the end.
  const SeitenZeichen* text = e.zeichenDa(zugSeite);
  if (!text) return;
  if (const auto zeilen = markierungVonBis(*text, anfang, p); !zeilen.empty())
    entwurf = aufZeilen(*entwurf, zeilen, leseDrehung(*text, zeilen));
  else if (text->text.empty() && art == AnmerkungsArt::hervorheben)
    entwurf = alsStift(*entwurf, PdfRechteck::ausPunkten(anfang, p));
  else
    entwurf = ohneText(entwurf, e.textDrehung(zugSeite));
}

// What a stroke over the page marks, with its text; null when nothing is to be added.
Aufgabe<AnmerkungPtr> AnmerkungsEbene::Innen::markiert(int seite, AnmerkungPtr a, std::vector<PdfPunkt> weg) {
  // Read before the first wait, so that switching the mode while the page is being read does not
  // change this stroke.
  const MarkierModus modus = st.markierModus;
  const PdfRechteck bereich = PdfRechteck::ausPunkten(weg);
  const auto ansicht = e.ansicht(seite);
  if (!ansicht) co_return nullptr;
  const PdfPagePtr blatt = ansicht->seite;
  std::vector<PdfRechteck> zeilen;
  int drehung = 0;
  if (modus == MarkierModus::text || modus == MarkierModus::korrektur) {
    const auto text = co_await seitenZeichenLaden(blatt);
    // For text only the two ends of the stroke count, while the mode for content below takes the
    // whole area it spans.
    if (text) zeilen = markierungVonBis(*text, weg.front(), weg.back());
    if (text) drehung = leseDrehung(*text, zeilen);
  } else if (modus == MarkierModus::inhalt) {
    zeilen = co_await markierungAmInhalt(blatt, bereich);
  }
  if (zeilen.empty() && a->art == AnmerkungsArt::hervorheben && modus == MarkierModus::text) {
    // A highlight without text that has its middle on a picture is taken as one along a scanned
    // line.
    if (co_await liegtAufBild(blatt, bereich.mitte())) co_return alsStift(*a, bereich);
  }
  // A level stroke beside all text would lie there unseen.
  if (zeilen.empty() && a->art == AnmerkungsArt::hervorheben &&
      std::min(bereich.breite(), bereich.hoehe()) < KLEINSTES) {
    e.editor->meldung(tr("Im markierten Bereich ist kein Text"));
    co_return nullptr;
  }
  a = zeilen.empty() ? ohneText(a->mitPunkten(weg), e.textDrehung(seite)) : aufZeilen(*a, zeilen, drehung);
  // Replacing is left out, because its text is the new wording that zeichnungFertig() asks for
  // afterwards.
  const bool uebernehmen = st.textUebernehmen && modus == MarkierModus::text && a->art != AnmerkungsArt::ersetzen;
  if (uebernehmen && !zeilen.empty()) {
    const std::string text = co_await e.markierterText(seite, zeilen);
    a = a->kopie([&](AnmerkungsDaten& k) { k.text = text; });
  }
  co_return a;
}

// A link or a redaction that was drawn as a stroke along a line of text covers that text: nobody could click on the
// stroke, and it would leave the lower ends of words.
Aufgabe<AnmerkungPtr> AnmerkungsEbene::Innen::strichAufText(int seite, AnmerkungPtr a) {
  const auto ansicht = e.ansicht(seite);
  const auto text = ansicht ? co_await seitenZeichenLaden(ansicht->seite) : std::nullopt;
  if (!text) co_return a;
  const auto zeilen = markierungVonBis(*text, a->punkte.front(), a->punkte.back());
  const PdfRechteck r = a->rahmen();
  const auto dicke = [](const PdfRechteck& x) { return std::min(x.breite(), x.hoehe()); };
  if (zeilen.size() != 1 || !zeilen[0].enthaelt(r.mitte()) || dicke(r) > dicke(zeilen[0]) / 2) co_return a;
  const PdfRechteck& z = zeilen[0];
  co_return a->mitPunkten({{z.links, z.oben}, {z.rechts, z.unten}});
}

// Two X-rays on a sheet have a ruler each: the scale of the page stays with the one that was measured first.
Aufgabe<std::optional<PdfRechteck>> AnmerkungsEbene::Innen::nurFuerBild(int seite, const Anmerkung& strecke) {
  const SeitenEintragPtr hier = e.editor->eintrag(seite);
  const auto bereich = messbereichBei(hier->messbereiche, strecke.punkte.front());
  // Searched from the end of the list, so that of several pictures under the line the last one in
  // it is taken.
  const auto foto = std::find_if(hier->anmerkungen.rbegin(), hier->anmerkungen.rend(),
                                 [&](const AnmerkungPtr& a) { return liegtAufBild(strecke, *a); });
  if (foto != hier->anmerkungen.rend()) {  // it takes its scale along
    const PdfRechteck rahmen = (*foto)->rahmen();
    constexpr double GERUNDET = 0.1;  // points, by files
    // A picture with an area of its own needs no second one: the result is empty, and the caller
    // sets the scale at the start of the line instead.
    const bool seiner = bereich && bereich->bereich && bereich->bereich->ungefaehr(rahmen, GERUNDET);
    co_return seiner ? std::nullopt : std::optional(rahmen);
  }
  // Without a scale there is nothing to protect, and an area with limits of its own does not stand
  // for the whole page.
  if (!bereich || bereich->bereich) co_return std::nullopt;
  const auto erste = std::ranges::find_if(hier->anmerkungen, [&](const AnmerkungPtr& a) {
    // The scales are compared by their ratio, so the tolerance is the same for large and small
    // ones: 100 and 100.00005 count as equal, 100 and 100.001 do not.
    return hatMassstab(a->art) && !a->punkte.empty() && std::fabs(a->massstab / bereich->massstab - 1) < 1e-6;
  });
  if (erste == hier->anmerkungen.end()) co_return std::nullopt;
  const auto bild = co_await bildNebenAnderem(hier->seite, strecke.punkte.front(), strecke.punkte.back());
  // If the first measurement lies in the same picture, the page's scale may simply be replaced,
  // and the result is empty.
  co_return bild && !bild->enthaelt((*erste)->punkte.front()) ? bild : std::nullopt;
}

Aufgabe<> AnmerkungsEbene::Innen::zeichnungFertig(int seite, AnmerkungPtr a, std::vector<PdfPunkt> weg) {
  const PdfRechteck r = a->rahmen(), gezogen = PdfRechteck::ausPunkten(weg);
  // A marking also counts by the width of the way that was drawn, as its own frame may already
  // follow the text. Freehand strokes are kept however small they are.
  const bool klein = !istFreihand(a->art) &&
                     std::max({r.breite(), r.hoehe(), istMarkierung(a->art) ? gezogen.breite() : 0}) < KLEINSTES;
  if (a->punkte.size() < 2 || klein || seite >= e.editor->bearbeitung->seitenzahl()) co_return;
  // A part may take the drawing over by answering true; then no annotation is made of it here.
  for (const auto& t : std::vector(e._teile))
    if (t->aufgezogen(seite, a)) co_return;
  const bool markierung = istMarkierung(a->art);
  if (markierung && st.markierModus == MarkierModus::rechner) {
    if (e.haken.rechnen) e.haken.rechnen(seite, gezogen);
    co_return;
  }
  entwurf = a;  // stays to be seen while the page is read or something is asked for
  const int64_t kennung = e.editor->eintrag(seite)->kennung;
  const auto schluss = [&] {
    // During the waits the next drawing may have begun, and its draft must not be cleared.
    if (entwurf == a) entwurf.reset();
    if (e.editor->gezeigt()) e.bewegt();
  };
  const auto erfragen = [&](std::string titel) { return e.editor->textErfragen(std::move(titel)); };
  AnmerkungPtr fertig = a;
  if (markierung) fertig = co_await markiert(seite, a, std::move(weg));
  if (fertig && a->art == AnmerkungsArt::ersetzen) {
    const auto text = co_await erfragen(tr("Ersetzen durch"));
    // Giving up the question drops the whole annotation, while an empty answer is kept as an empty
    // text.
    fertig = text ? fertig->kopie([&](AnmerkungsDaten& k) { k.text = ohneLeerraumAmEnde(*text); }) : nullptr;
  }
  if (a->art == AnmerkungsArt::schwaerzung || a->art == AnmerkungsArt::link) {
    const AnmerkungPtr strich = a;
    fertig = a = co_await strichAufText(seite, strich);
    // The draft follows to the new object, otherwise schluss() would not know it as its own and
    // would leave it on the page.
    if (entwurf == strich) entwurf = a;  // else the next one is being drawn already
  }
  if (a->art == AnmerkungsArt::link) {
    const auto ziel = co_await linkZielErfragen(e.editor);
    fertig = ziel ? a->kopie([&](AnmerkungsDaten& k) { k.text = *ziel; }) : nullptr;
  }
  if (a->art == AnmerkungsArt::messung && st.kalibrieren) {
    const auto bild = co_await nurFuerBild(seite, *a);
    const double meter = (co_await e.editor->streckeErfragen()).value_or(0), papier = a->papierLaengeMm();
    if (meter <= 0) {  // given up, with the line that was to be the known one
      st.massstabSetzen(st.massstab);
      fertig = nullptr;
    }
    if (meter > 0 && papier > 0 && e.aenderbar()) {
      // Both lengths in millimetres: 1 m entered for a line of 50 mm on paper gives 1000 / 50 =
      // 20.
      const double massstab = meter * 1000 / papier;
      st.massstabSetzen(massstab / punkteJeEinheit(e.editor->eintrag(seite)->seite));
      fertig = a->kopie([&](AnmerkungsDaten& k) { k.massstab = massstab; });
      if (bild) e.editor->meldung(tr("Der Maßstab {0} gilt nur für dieses Bild", {massstabText(st.massstab)}));
      e.editor->aendern([&] {
        // With a picture the scale is stored for its rectangle alone; otherwise it is set at the
        // point where the line starts.
        if (bild) return e.editor->bearbeitung->messbereichHinzufuegen(seite, {massstab, bild, tr("Bild")});
        e.editor->bearbeitung->massstabSetzen(seite, massstab, false, a->punkte[0]);
      });
    }
  }
  if (fertig) co_await e.editor->nachUmbau();
  // The draft goes before the finished annotation is added, and also when nothing is added because
  // a question was given up.
  schluss();
  // The page is looked up by its mark after all the waiting; if it is gone, so is the drawing.
  const auto hier = e.editor->seiteMit(kennung);
  if (!fertig || !hier || !e.editor->gezeigt()) co_return;
  if (const AnmerkungPtr da = e.hinzufuegen(*hier, fertig)) e.nachZeichnen(*hier, da);
}

void AnmerkungsEbene::nachZeichnen(int seite, const AnmerkungPtr& a) {
  AnmerkungsSteuerung& st = *steuerung;
  if (!nachZeichnenAusgewaehlt(a->art)) return;
  // When the tool is laid down after one use, the new annotation is treated as if it had been
  // tapped. A tool that stays selects it within the tool, unless it is exclusive.
  if (!st.werkzeugBleibt()) return st.anmerkungAntippen({a, seite});
  if (!st.werkzeugExklusiv()) st.imWerkzeugAuswaehlen({{a, seite}});
}

}  // namespace ostrel
