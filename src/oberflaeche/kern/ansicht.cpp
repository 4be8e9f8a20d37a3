/*
 * Computes where zoomed content stands: after a zoom, during a glide to a new view, and while it
 * drifts on with momentum. Zugtempo measures the speed of a drag, which can then be handed to
 * Ansichtsfahrt::schwung. A glide is worked out from its start and the clock, while momentum
 * changes the view it is given by the time since the last step.
 */
#include "oberflaeche/kern/ansicht.h"

#include <algorithm>
#include <cmath>

#include "grund/schleife.h"

namespace ostrel {

Ansicht gezoomt(const Ansicht& a, double skala, Punkt um) {
  const Punkt ort = a.nachAussen(um);
  // The offset is solved so that the point keeps its outer place: from scale 1 without offset to
  // scale 2 around x = 100, x becomes 100 - 200 = -100.
  return {skala, ort.x - um.x * skala, ort.y - um.y * skala};
}

double begrenzterOrt(double ort, double inhalt, double platz) {
  return inhalt <= platz ? (platz - inhalt) / 2 : std::clamp(ort, platz - inhalt, 0.0);
}

double radZoom(double dy) { return std::exp(-dy / 53 * 0.18); }

// ---------------------------------------------------------------- Ansichtsfahrt

void Ansichtsfahrt::gleiten(const Ansicht& von, const Ansicht& nach, int ms) {
  _von = von, _ziel = nach, _ms = ms;
  _anfang = Schleife::instanz().jetzt();
  _tempo = {};
}

void Ansichtsfahrt::schwung(Punkt tempo) {
  _ziel.reset();
  _tempo = tempo;
  _anfang = Schleife::instanz().jetzt();
}

void Ansichtsfahrt::anhalten() {
  _ziel.reset();
  _tempo = {};
}

Ansicht Ansichtsfahrt::gleitend() {
  const Ansicht nach = *_ziel;
  const double t = std::min(1.0, (Schleife::instanz().jetzt() - _anfang) / _ms), weich = 1 - std::pow(1 - t, 3);
  if (t >= 1) {
    anhalten();
    return nach;
  }
  // Moving in step with the zoom keeps the point in place that is zoomed around.
  const double skala = _von.skala * std::pow(nach.skala / _von.skala, weich), mehr = nach.skala - _von.skala;
  // From scale 1 to 4 at half the eased time the scale is 2, so the offset has gone (2 - 1) / 3 of
  // its way, not half. Without a change of scale this would divide by zero.
  const double anteil = std::abs(mehr) > 1e-9 ? (skala - _von.skala) / mehr : weich;
  return {skala, _von.x + (nach.x - _von.x) * anteil, _von.y + (nach.y - _von.y) * anteil};
}

Ansicht Ansichtsfahrt::schwebend(Ansicht a) {
  const double jetzt = Schleife::instanz().jetzt();
  _dt = std::min(50.0, jetzt - _anfang);
  _anfang = jetzt;
  a.x += _tempo.x * _dt, a.y += _tempo.y * _dt;
  const double bremse = std::exp(-_dt / 325);
  _tempo = {_tempo.x * bremse, _tempo.y * bremse};
  if (std::hypot(_tempo.x, _tempo.y) < 0.02) anhalten();
  return a;
}

// ---------------------------------------------------------------- Zugtempo

void Zugtempo::anfang(Punkt ort) {
  _ort = ort, _tempo = {};
  _zeit = Schleife::instanz().jetzt();
}

void Zugtempo::weiter(Punkt ort) {
  const double jetzt = Schleife::instanz().jetzt(), dt = jetzt - _zeit;
  // The old place and time stay, so the next call measures the whole stretch.
  if (dt < 4) return;
  _tempo.x = 0.6 * (ort.x - _ort.x) / dt + 0.4 * _tempo.x;
  _tempo.y = 0.6 * (ort.y - _ort.y) / dt + 0.4 * _tempo.y;
  _ort = ort;
  _zeit = jetzt;
}

std::optional<Punkt> Zugtempo::ende() const {
  if (Schleife::instanz().jetzt() - _zeit >= 60 || std::hypot(_tempo.x, _tempo.y) <= 0.1) return {};
  return _tempo;
}

}  // namespace ostrel
