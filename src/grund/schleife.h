// The user-interface thread's main loop and its one clock. Other threads hand results over with `spaeter`; every delay,
// long press and animation goes through `in`, so that tests can run on artificial time.
#pragma once
#include <condition_variable>
#include <deque>
#include <exception>
#include <functional>
#include <map>
#include <mutex>
#include <string>

namespace ostrel {

class Schleife {
 public:
  static Schleife& instanz();

  void spaeter(std::function<void()> f);  // runs in the next turn of the loop; from any thread

  int in(int ms, std::function<void()> f);  // runs once after this time; answers an id for `weg`
  void weg(int id);
  double jetzt() const;  // milliseconds

  // Runs the loop until `fertig` answers true; false when `ms` real milliseconds have passed first.
  // For tests and command-line tools: the editor itself never nests loops.
  bool laufenBis(const std::function<bool()>& fertig, int ms = 60000);

  // Only for the start, while GTK keeps the main thread busy: runs f and does what is queued, until that thread takes
  // over.
  void vertreten(const std::function<void()>& f);
  void uebernehmen();

  void kuenstlicheUhrSetzen(bool an);
  bool kuenstlicheUhr() const { return _kuenstlich; }
  void zeitVor(int ms);  // artificial clock only: runs what falls due on the way, in order
  bool ruhig() const;    // nothing queued and no background task running

  // Background tasks in flight; `ruhig` waits for them.
  void arbeitBeginnt();
  void arbeitEndet();

  std::function<bool()> bildAussteht;                                              // set by the user-interface layer
  std::function<void(const std::string& quelle, const std::string&)> unbehandelt;  // failures that nobody caught

 private:
  struct Termin {
    double faellig;
    std::function<void()> f;
  };
  void wecken();
  void leeren();
  void uhrStellen();
  void faelligesTun();

  mutable std::mutex _schloss;
  std::deque<std::function<void()>> _schlange;
  std::condition_variable _klingel;
  bool _geweckt = false, _vertreten = false, _abgeloest = false;
  int _arbeit = 0;
  std::map<int, Termin> _termine;
  int _letzteNr = 0;
  unsigned _uhrQuelle = 0;
  bool _kuenstlich = false;
  double _zeit = 0;
};

// Reports the exception that is being handled to `unbehandelt`.
void ausnahmeMelden(const char* quelle = "Zone");

// Runs f; an exception is reported and goes no further. Around everything that C code calls.
template <class F>
void geschuetzt(F&& f) {
  try {
    f();
  } catch (...) {
    ausnahmeMelden();
  }
}

}  // namespace ostrel
