/*
 * Runs one tooltip at a time: blasePruefen picks the first element under the pointer that has a
 * text and starts a timer, zeigen opens the bubble, and verlassen undoes either stage. The target
 * is a plain pointer, so blaseVergessen must be called before that element dies.
 */
#include "oberflaeche/kern/hinweisblase.h"

#include "oberflaeche/kern/flaeche.h"
#include "oberflaeche/kern/navigator_kern.h"

namespace ostrel {
namespace {

constexpr int warteMs = 600, gleichMs = 80, merkMs = 700;

Element* ziel = nullptr;
bool gezeigt = false;
int nr = 0;
double verschwunden = -1e9;

void zeigen() {
  // The timer has fired, so verlassen must not cancel its number later.
  nr = 0;
  if (!ziel || !gtk_widget_get_mapped(ziel->w)) return;
  gezeigt = true;
  const Punkt p = imFenster(ziel->w);
  blaseZeigen(ziel->angaben().hinweis, {p.x, p.y, double(gtk_widget_get_allocated_width(ziel->w)),
                                        double(gtk_widget_get_allocated_height(ziel->w))});
}

void verlassen() {
  ziel = nullptr;
  Schleife::instanz().weg(std::exchange(nr, 0));
  if (!std::exchange(gezeigt, false)) return;
  verschwunden = Schleife::instanz().jetzt();
  blaseSchliessen();
}

}  // namespace

void blasePruefen(const std::vector<Element*>& unterZeiger) {
  Element* neu = nullptr;
  for (Element* e : unterZeiger) {
    if (e->angaben().hinweis.empty()) continue;
    neu = e;
    break;
  }
  if (neu == ziel) return;
  verlassen();
  if (!neu) return;
  ziel = neu;
  // Someone who just read one gets the next at once.
  const bool gleich = Schleife::instanz().jetzt() - verschwunden < merkMs;
  // A bubble closed 300 ms ago cuts the wait from 600 to 80 ms.
  nr = Schleife::instanz().in(gleich ? gleichMs : warteMs, zeigen);
}

void blaseWeg() {
  Element* e = ziel;
  verlassen();
  ziel = e;  // stays quiet until the pointer was elsewhere
}

void blaseVergessen(Element& e) {
  if (ziel == &e) verlassen();
}

}  // namespace ostrel
