// For benchmarks: how much of the processor's time an action and the frame after it take.
#pragma once
#include <gtk/gtk.h>
#include <time.h>

#include "oberflaeche/fenster.h"

namespace ostrel {

inline double rechenzeit() {  // of this thread: what a busy machine takes away does not count
  timespec t;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &t);
  return double(t.tv_sec) * 1e3 + double(t.tv_nsec) / 1e6;
}

// What the frames of the window cost.
class Bilduhr {
 public:
  Bilduhr() : _uhr(gtk_widget_get_frame_clock(Fenster::widget())) {
    const auto vor = +[](GdkFrameClock*, Bilduhr* m) { m->_anfang = rechenzeit(); };
    const auto nach = +[](GdkFrameClock*, Bilduhr* m) { m->_dauer = rechenzeit() - m->_anfang, ++m->_zahl; };
    _griffe[0] = g_signal_connect(_uhr, "before-paint", G_CALLBACK(vor), this);
    _griffe[1] = g_signal_connect_after(_uhr, "after-paint", G_CALLBACK(nach), this);
  }
  Bilduhr(const Bilduhr&) = delete;
  ~Bilduhr() {
    for (const gulong g : _griffe) g_signal_handler_disconnect(_uhr, g);
  }
  double naechstes() const {
    const int vorher = _zahl;
    Schleife::instanz().laufenBis([&] { return _zahl > vorher; }, 1000);
    return _dauer;
  }

 private:
  GdkFrameClock* _uhr;
  gulong _griffe[2];
  double _anfang = 0, _dauer = 0;
  int _zahl = 0;
};

}  // namespace ostrel
