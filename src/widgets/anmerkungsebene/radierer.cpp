/*
 * Erases along the pointer's way and draws the circle that shows the eraser's size. During a drag
 * the cuts only gather in `_strich`, which `ersatz` offers for the page concerned; the document
 * changes once, in `melden`, when the drag ends. An aborted drag therefore leaves it untouched.
 */
#include "widgets/anmerkungsebene/radierer.h"

#include <cairo.h>

#include <algorithm>
#include <numbers>

#include "oberflaeche/thema.h"

namespace ostrel {

// Erases from the last place to this one, so that quick movements leave no gaps.
void RadierTeil::bis(PdfPunkt p) {
  const PdfPunkt von = std::exchange(_strich->ort, p);
  for (const AnmerkungPtr& a : ebene.anmerkungen(_strich->seite)) {
    if (!radierbar(*a)) continue;
    const auto it =
        std::find_if(_strich->ergebnis.begin(), _strich->ergebnis.end(), [&](const auto& r) { return r.first == a; });
    // What an earlier part of the drag has already cut is cut further, not the original again. If
    // a stroke became A and B, and B now becomes C and D, its entry holds A, C and D.
    const std::vector<AnmerkungPtr> stuecke = it == _strich->ergebnis.end() ? std::vector{a} : it->second;
    const Radiert geschnitten = entlangRadieren(stuecke, von, p, st.durchmesser);
    if (geschnitten.empty()) continue;
    std::vector<AnmerkungPtr> rest;
    for (const AnmerkungPtr& s : stuecke) {
      const auto g = std::find_if(geschnitten.begin(), geschnitten.end(), [&](const auto& r) { return r.first == s; });
      if (g == geschnitten.end()) {
        rest.push_back(s);
      } else {
        rest.insert(rest.end(), g->second.begin(), g->second.end());
      }
    }
    if (it == _strich->ergebnis.end()) {
      // The key stays the original annotation, since that is what the document still holds.
      _strich->ergebnis.emplace_back(a, std::move(rest));
    } else {
      it->second = std::move(rest);
    }
  }
}

void RadierTeil::melden(int seite, const Radiert& ergebnis) {
  if (ergebnis.empty()) return;
  const bool gewaehlt =
      std::any_of(ergebnis.begin(), ergebnis.end(), [&](const auto& r) { return st.istAusgewaehlt(r.first); });
  // Deselect before the strokes are replaced, or the selection would keep pointing to the old
  // ones.
  if (gewaehlt) st.imWerkzeugAuswaehlen({});
  ebene.radieren(seite, ergebnis);
  if (!st.radiererBleibt()) st.modusSetzen(Modus::auswahl);
}

// ---------------------------------------------------------------- taps and drags

bool RadierTeil::tipp(const SeitenZeiger& z) {
  if (st.modus != Modus::radierer) return false;
  // The eraser keeps the tap for itself even when nothing may be changed.
  if (!ebene.aenderbar()) return true;
  const int seite = z.seite.index;
  const PdfPunkt p = z.punkt;
  // A tap is a way of no length. Only if it cuts no stroke is another annotation looked for, to be
  // removed whole.
  if (const Radiert r = entlangRadieren(ebene.anmerkungen(seite), p, p, st.durchmesser); !r.empty()) {
    melden(seite, r);
    return true;
  }
  const AnmerkungPtr t = ebene.treffer(seite, p);
  // Freehand strokes are only ever cut, so one that the eraser itself missed stays, as do locked
  // annotations.
  if (!t || t->gesperrt || istFreihand(t->art)) return true;
  if (st.istAusgewaehlt(t)) st.imWerkzeugAuswaehlen({});
  ebene.entfernen(seite, t);
  if (!st.radiererBleibt()) st.modusSetzen(Modus::auswahl);
  return true;
}

bool RadierTeil::ziehAnfang(const SeitenZeiger& z) {
  if (st.modus != Modus::radierer) return false;
  if (!ebene.aenderbar()) return true;
  _strich = Strich{.seite = z.seite.index, .ort = z.punkt};
  // Cuts at the starting point too, before the pointer has moved on.
  bis(_strich->ort);
  _kreis = {z.seite.index, z.ort};
  return true;
}

void RadierTeil::ziehen(const SeitenZeiger& z) {
  _kreis = {z.seite.index, z.ort};
  if (_strich) bis(z.punkt);
}

void RadierTeil::ziehEnde(const SeitenZeiger&) {
  // With finger input the circle goes when the drag ends.
  if (ebene.fingerEingabe()) _kreis.reset();
  if (const auto strich = std::exchange(_strich, std::nullopt)) melden(strich->seite, strich->ergebnis);
}

Radiert RadierTeil::ersatz(int seite) const {
  return _strich && _strich->seite == seite ? _strich->ergebnis : Radiert();
}

// ---------------------------------------------------------------- the circle that shows its size

void RadierTeil::schweben(const SeitenZeiger& z) {
  const bool maus = z.geraet == Geraet::maus || z.geraet == Geraet::tastfeld;
  _kreis = maus && st.modus == Modus::radierer ? std::optional(Kreis{z.seite.index, z.ort}) : std::nullopt;
}

void RadierTeil::verlassen() {
  // During a drag the circle stays even if the pointer leaves.
  if (!_strich) _kreis.reset();
}

std::optional<Zeigerform> RadierTeil::zeigerform(const SeitenZeiger&) {
  return st.modus == Modus::radierer ? std::optional(Zeigerform::kreuz) : std::nullopt;
}

void RadierTeil::malen(cairo_t* c, const SeitenAnsicht& s) {
  if (!_kreis || _kreis->seite != s.index || st.modus != Modus::radierer) return;
  constexpr double kleinster = 4;
  // The diameter grows with the zoom but never shows smaller than 4 pixels.
  const double r = std::max(st.durchmesser * s.faktor, kleinster) / 2;
  cairo_arc(c, _kreis->ort.x, _kreis->ort.y, r, 0, 2 * std::numbers::pi);
  nehmen(c, 0x18000000);
  cairo_fill_preserve(c);
  nehmen(c, 0xAA000000);
  cairo_set_line_width(c, 1);
  cairo_stroke(c);
}

}  // namespace ostrel
