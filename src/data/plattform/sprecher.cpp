// Speech through speech-dispatcher. Its calls wait for the service, so they run in the background; its events come on a
// thread of its own and are handed to the main loop.
#include <libspeechd.h>

#include <cmath>
#include <cstdlib>
#include <map>
#include <mutex>

#include "data/plattform/vorlesen.h"
#include "grund/fehler.h"
#include "grund/schleife.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// By message: whoever waits for its end, or that it has ended before anybody asked. Only the main thread touches it.
std::map<size_t, Signal<int>> enden;

void beiEnde(size_t nachricht, size_t, SPDNotificationType) {
  Schleife::instanz().spaeter([nachricht] { enden[nachricht].setzen(0); });
}

class SystemSprecher : public Sprecher {
  struct Leitung {
    SPDConnection* c = nullptr;
    std::mutex schloss;
    ~Leitung() {
      if (c) spd_close(c);
    }
  };
  std::shared_ptr<Leitung> _leitung = std::make_shared<Leitung>();
  size_t _nachricht = 0;

  template <class F>
  Aufgabe<int> rufen(F f) {
    co_return co_await imHintergrund([leitung = _leitung, f] {
      const std::lock_guard wache(leitung->schloss);
      if (!leitung->c) {
        char* fehler = nullptr;
        leitung->c = spd_open2("ostrel", "vorlesen", nullptr, SPD_MODE_THREADED, nullptr, 1, &fehler);
        free(fehler);
      }
      if (!leitung->c) throw ZustandFehler("no speech service");
      leitung->c->callback_end = leitung->c->callback_cancel = beiEnde;
      return f(leitung->c);
    });
  }

 public:
  Aufgabe<> einstellen(std::string sprache, double lautstaerke, double tempo) override {
    co_await rufen([=](SPDConnection* c) {
      spd_set_notification_on(c, SPD_END);
      spd_set_notification_on(c, SPD_CANCEL);
      spd_set_voice_rate(c, int(std::lround(tempo < 1 ? (tempo - 1) * 200 : (tempo - 1) * 100)));
      spd_set_volume(c, int(std::lround(lautstaerke * 200 - 100)));
      return spd_set_language(c, sprache.c_str());
    });
  }
  Aufgabe<> sprechen(std::string text) override {
    const int nr = co_await rufen([=](SPDConnection* c) { return spd_say(c, SPD_TEXT, text.c_str()); });
    if (nr < 0) throw ZustandFehler("the speech service does not speak");
    _nachricht = size_t(nr);
    const Signal<int> ende = enden[_nachricht];
    co_await ende;
    enden.erase(size_t(nr));
  }
  Aufgabe<> stoppen() override {
    if (_leitung->c) co_await rufen([](SPDConnection* c) { return spd_cancel(c); });
  }
};

}  // namespace

std::shared_ptr<Sprecher> systemSprecher() { return std::make_shared<SystemSprecher>(); }

}  // namespace ostrel
