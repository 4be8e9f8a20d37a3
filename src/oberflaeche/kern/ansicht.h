// Where zoomed content stands in its view, and how it moves there.
#pragma once
#include <optional>

#include "oberflaeche/griffe.h"

namespace ostrel {

// A point of the content lies at `punkt × skala + (x, y)` in the view.
struct Ansicht {
  double skala = 1, x = 0, y = 0;
  Punkt nachAussen(Punkt p) const { return {p.x * skala + x, p.y * skala + y}; }
  Punkt nachInnen(Punkt p) const { return {(p.x - x) / skala, (p.y - y) / skala}; }
  bool operator==(const Ansicht&) const = default;
};

// Another zoom around a point of the content, which stays where it is.
Ansicht gezoomt(const Ansicht& a, double skala, Punkt um);
// Along one side: content that fits lies in the middle, longer content leaves no gap.
double begrenzterOrt(double ort, double inhalt, double platz);
double radZoom(double dy);  // the factor for so many pixels of the wheel

// A movement on its way: towards a new view, or on with the momentum of a finger.
class Ansichtsfahrt {
 public:
  void gleiten(const Ansicht& von, const Ansicht& nach, int ms);
  void schwung(Punkt tempo);  // pixels for each millisecond
  void anhalten();
  bool unterwegs() const { return _ziel || _tempo != Punkt{}; }
  const std::optional<Ansicht>& ziel() const { return _ziel; }
  bool zoomt() const { return _ziel && _von.skala != _ziel->skala; }
  // The view for the frame that begins. Momentum ends where `grenzen` hold it.
  template <class F>
  Ansicht schritt(const Ansicht& jetzt, F grenzen) {
    if (_ziel) return gleitend();
    const Ansicht neu = grenzen(schwebend(jetzt));
    if (neu == jetzt && _dt > 0) anhalten();
    return neu;
  }

 private:
  Ansicht gleitend();
  Ansicht schwebend(Ansicht a);
  Ansicht _von;
  std::optional<Ansicht> _ziel;
  double _anfang = 0, _ms = 0, _dt = 0;
  Punkt _tempo;
};

// How fast something is dragged, smoothed, for the momentum at its end.
class Zugtempo {
 public:
  void anfang(Punkt ort);
  void weiter(Punkt ort);
  std::optional<Punkt> ende() const;  // pixels for each millisecond; empty when it rested before it was let go

 private:
  Punkt _ort, _tempo;
  double _zeit = 0;
};

}  // namespace ostrel
