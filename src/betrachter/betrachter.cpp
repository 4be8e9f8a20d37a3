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

bool mitStrg(const BetrachterSteuerung& s, const Taste& t, bool textWaehlbar) {
  if (t.ist("Strg+A") && textWaehlbar) {
    s.allesAuswaehlen();
  } else if (t.ist("Strg+C") && s.auswahlDa()) {
    starten(s.kopieren());
  } else if (t.ist("Strg+Pos1")) {
    s.gehZuSeite(0);
  } else if (t.wert == taste::bildAuf || t.wert == taste::bildAb) {
    s.blaettern(t.wert == taste::bildAb ? 1 : -1);
  } else if (t.ist("Strg+Ende")) {
    s.gehZuSeite(s.seitenzahl() - 1);
  } else {
    return false;
  }
  return true;
}

// The view holds one page, and no more of others than its shape leaves over.
bool ganzeSeite(const BetrachterSteuerung& s) {
  const auto jetzt = s.aktuelleSeite();
  if (!jetzt) return false;
  const Rechteck& r = s.seitenRechtecke()[size_t(*jetzt)];
  const double b = r.b * s.skala(), h = r.h * s.skala();
  return b <= s.breite() + 1 && h <= s.hoehe() + 1 && (h > 0.5 * s.hoehe() || b > 0.85 * s.breite());
}

bool betrachterTaste(const BetrachterSteuerung& s, const Taste& t, bool textWaehlbar) {
  if (!t.unten || t.alt() || !s.bereit() || Tastatur::instanz().textfeldAktiv()) return false;
  if (t.strg()) return mitStrg(s, t, textWaehlbar);
  const double blatt = s.hoehe() * 0.9;
  const auto rollen = [&](double dx, double dy) {
    s.rollen(dx, dy, t.wiederholt ? 80 : 130);
    return true;
  };
  const auto blaettern = [&](int richtung) {
    if (!ganzeSeite(s)) return rollen(0, richtung * blatt);
    s.blaettern(richtung);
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
      return rollen(0, -s.dokumentRechteck().h * s.skala());
    case taste::ende:
      return rollen(0, s.dokumentRechteck().h * s.skala());
    default:
      return false;
  }
}

}  // namespace

Knoten Betrachter(BetrachterArt art) {
  const auto tasten = [s = art.steuerung, waehlbar = art.textWaehlbar, immer = art.tastenImmer](const Taste& t) {
    return (immer || s.hatFokus()) && betrachterTaste(s, t, waehlbar);
  };
  return knoten<Leinwand>(std::move(art)).tasten(tasten).rolle(Rolle::dokument).vorlesen(tr("Seiten"));
}

double vorschauSkala(double breite, double hoehe, double skala) {
  if (!(breite > 0) || !(hoehe > 0)) return skala;
  return std::min({skala, std::sqrt(MEISTE_PIXEL / (breite * hoehe)), LAENGSTE_KANTE / std::max(breite, hoehe)});
}

}  // namespace ostrel
