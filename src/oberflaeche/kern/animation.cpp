#include "oberflaeche/kern/animation.h"

#include <algorithm>
#include <cmath>

#include "grund/schleife.h"

namespace ostrel {

// Shared with the loop: a step may stop, restart or destroy its animation.
struct Animation::Lauf {
  std::function<bool(double)> schritt;
  int nr = 0;
  bool aus = false;

  static void weiter(std::shared_ptr<Lauf> l, double vorher) {
    constexpr int takt = 8;  // twice for each refresh of most screens: none is missed
    l->nr = Schleife::instanz().in(takt, [l, vorher] {
      const double jetzt = Schleife::instanz().jetzt();
      const bool noch = l->schritt(jetzt - vorher) && !l->aus;
      l->aus = !noch;
      if (noch) weiter(l, jetzt);
    });
  }
};

void Animation::starten(int ms, std::function<void(double)> schritt) {
  if (ms <= 0) {
    anhalten();
    return schritt(1);
  }
  laufen([ms, schritt = std::move(schritt), zeit = 0.0](double seit) mutable {
    zeit += seit;
    const double t = std::min(1.0, zeit / ms);
    schritt(t < 1 ? 1 - std::pow(1 - t, 3) : 1);
    return t < 1;
  });
}

void Animation::laufen(std::function<bool(double)> schritt) {
  anhalten();
  _lauf = std::make_shared<Lauf>();
  _lauf->schritt = std::move(schritt);
  Lauf::weiter(_lauf, Schleife::instanz().jetzt());
}

void Animation::anhalten() {
  if (!_lauf) return;
  _lauf->aus = true;
  Schleife::instanz().weg(_lauf->nr);
  _lauf = nullptr;
}

}  // namespace ostrel
