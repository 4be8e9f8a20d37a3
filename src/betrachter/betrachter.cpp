/*
 * Turns key presses into movements of the page view and builds the viewer's node around its
 * canvas. A key first passes the focus test in the node's handler, then betrachterTaste, which
 * hands combinations with Ctrl to mitStrg and scrolls or turns pages for the rest. The result says
 * whether the key was used. The state lives behind the control object, of which the handler keeps
 * a copy. Separately, vorschauSkala limits how large a preview may become.
 */
#include "betrachter/betrachter.h"

#include <cairo.h>

#include <algorithm>
#include <cmath>

#include "betrachter/bildlager.h"
#include "betrachter/kern.h"
#include "betrachter/leinwand.h"
#include "l10n/sprache.h"
#include "oberflaeche/kern/flaeche.h"
#include "oberflaeche/tastatur.h"
#include "oberflaeche/thema.h"

namespace ostrel {
namespace {

constexpr double PFEIL = 60;                                        // pixels for one press of an arrow key
constexpr double LAENGSTE_KANTE = 8192, MEISTE_PIXEL = 16'000'000;  // of a preview

// Answers false for what it does not use, such as Strg+C without a selection. `sprung` runs before
// the view moves, so its receiver still finds the old place.
bool mitStrg(const BetrachterSteuerung& s, const Taste& t, bool textWaehlbar, const Rueckruf<>& sprung) {
  if (t.ist("Strg+A") && textWaehlbar) {
    s.allesAuswaehlen();
  } else if (t.ist("Strg+C") && s.auswahlDa()) {
    starten(s.kopieren());
  } else if (t.ist("Strg+Pos1")) {
    sprung();
    s.gehZuSeite(0);
  } else if (t.wert == taste::bildAuf || t.wert == taste::bildAb) {
    s.blaettern(t.wert == taste::bildAb ? 1 : -1);
  } else if (t.ist("Strg+Ende")) {
    sprung();
    s.gehZuSeite(s.seitenzahl() - 1, SeitenLage::ende);
  } else {
    return false;
  }
  return true;
}

// The view holds one page, and no more of others than its shape leaves over.
bool ganzeSeite(const BetrachterSteuerung& s) {
  // One pixel of tolerance absorbs rounding. In a window of 900 x 700, a page of 595 x 842 at
  // scale 0.8 is 674 high and counts; at 0.4 it is 337 high and 238 wide, below both thresholds,
  // and does not.
  const auto jetzt = s.aktuelleSeite();
  if (!jetzt) return false;
  const Rechteck& r = s.seitenRechtecke()[size_t(*jetzt)];
  const double b = r.b * s.skala(), h = r.h * s.skala();
  return b <= s.breite() + 1 && h <= s.hoehe() + 1 && (h > 0.5 * s.hoehe() || b > 0.85 * s.breite());
}

// At the corner of the page that is read: the menu is for it, not for what happens to lie in its middle.
void menueOeffnen(const BetrachterSteuerung& s) {
  constexpr double rand = 12;
  const auto jetzt = s.aktuelleSeite();
  const auto seite = jetzt ? s.seitenAnsicht(*jetzt) : std::nullopt;
  if (!seite) return;
  // A negative corner means that this much of the page is scrolled out. With the page's top at
  // -300, the point lies 312 pixels down the page, thus 12 below the window's edge.
  const Punkt innen{std::max(0.0, -seite->rechteck.x) + rand, std::max(0.0, -seite->rechteck.y) + rand};
  if (const auto ort = s.fensterPunkt({*jetzt, seite->zuPdf(innen)})) s.kontextmenue(*ort);
}

bool betrachterTaste(const BetrachterSteuerung& s, const Taste& t, bool textWaehlbar, const Rueckruf<>& sprung) {
  if (!t.unten || t.alt() || !s.bereit() || Tastatur::instanz().textfeldAktiv()) return false;
  if (t.strg()) return mitStrg(s, t, textWaehlbar, sprung);
  // The menu key needs the focus even where the other keys work without it.
  if (s.hatFokus() && (t.wert == taste::menue || t.ist("Umschalt+F10"))) return menueOeffnen(s), true;
  const double blatt = s.hoehe() * 0.9;
  const auto rollen = [&](double dx, double dy) {
    s.rollen(dx, dy, t.wiederholt ? 80 : 130);
    return true;
  };
  // Page by page, where whole pages are read. What is still out of view of the current one comes first.
  const auto blaettern = [&](int richtung) {
    const bool ganz = ganzeSeite(s);
    const auto jetzt = s.aktuelleSeite();
    if (!jetzt || (!ganz && s.leseort()->passung != Passung::seite)) return rollen(0, richtung * blatt);
    const Rechteck &r = s.seitenRechtecke()[size_t(*jetzt)], da = s.sichtbar();
    // Pixels of the current page that are still hidden in the direction of reading. Up to one
    // pixel counts as nothing, otherwise rounding could cost an extra key press before the page
    // turns.
    const double fehlt = (richtung > 0 ? r.y + r.h - da.y - da.h : da.y - r.y) * s.skala();
    if (fehlt <= 1) {
      s.blaettern(richtung);
    } else if (ganz) {
      s.gehZuSeite(*jetzt, SeitenLage::standard, 0);
    } else {
      rollen(0, richtung * std::min(blatt, fehlt));
    }
    return true;
  };
  switch (t.wert) {
    case taste::oben:
      return rollen(0, -PFEIL);
    case taste::unten:
      return rollen(0, PFEIL);
    case taste::links:
      return rollen(-PFEIL, 0);
    case taste::rechts:
      return rollen(PFEIL, 0);
    case taste::bildAuf:
      return blaettern(-1);
    case taste::bildAb:
      return blaettern(1);
    case taste::leer:
      return blaettern(t.umschalt() ? -1 : 1);
    case taste::pos1:
      sprung();
      return s.gehZuSeite(0, SeitenLage::standard, 130), true;
    case taste::ende:
      sprung();
      return s.gehZuSeite(s.seitenzahl() - 1, SeitenLage::ende, 130), true;
    default:
      return false;
  }
}

}  // namespace

Knoten Betrachter(BetrachterArt art) {
  // The handler takes its copies here, before `art` is moved into the canvas below.
  const auto tasten = [s = art.steuerung, waehlbar = art.textWaehlbar, immer = art.tastenImmer,
                       sprung = art.beiSprung](const Taste& t) {
    return (immer || s.hatFokus()) && betrachterTaste(s, t, waehlbar, sprung);
  };
  return knoten<Leinwand>(std::move(art)).tasten(tasten).rolle(Rolle::dokument).vorlesen(tr("Seiten"));
}

double vorschauSkala(double breite, double hoehe, double skala) {
  // Written as a negation so that NaN is caught as well as zero and negative sizes.
  if (!(breite > 0) || !(hoehe > 0)) return skala;
  // Pixels grow with the square of the scale, hence the root; the edge grows with the scale
  // itself. The smallest of the three values keeps both limits.
  return std::min({skala, std::sqrt(MEISTE_PIXEL / (breite * hoehe)), LAENGSTE_KANTE / std::max(breite, hoehe)});
}

}  // namespace ostrel
