// Records from the microphone, and plays recordings. All of it stays in memory: no file of a recording is left behind.
#pragma once
#include <memory>
#include <optional>
#include <string>

#include "data/modell/anmerkungen/ton.h"
#include "grund/aufgabe.h"
#include "grund/fehler.h"

namespace ostrel {

struct TonFehlt : ZustandFehler {  // this system lacks what it takes
  using ZustandFehler::ZustandFehler;
};
struct TonVerboten : ZustandFehler {  // the microphone is there, but not for us
  using ZustandFehler::ZustandFehler;
};

class TonGeraet {
 public:
  ~TonGeraet();

  Aufgabe<> aufnehmen();
  // The recording as a WAV file: 16 bits, 16,000 samples a second, one channel. Nothing when there is none.
  Aufgabe<std::optional<Bytes>> beenden();
  Aufgabe<> abspielen(Bytes wav);
  void anhalten();  // also gives up a recording

  // To be asked again and again while it works.
  double pegel();  // of the microphone, decibels: 0 is as loud as can be, −160 silence
  Dauer ort();     // of what plays
  bool spielt();   // false at its end

 private:
  struct Werk;
  void lesen();
  std::shared_ptr<Werk> _werk;
  double _pegel = STILLE;
  bool _spielt = false;
  static constexpr double STILLE = -160;
};

// Where sound comes from and goes to; replaced by tests.
inline std::string tonQuelle = "autoaudiosrc", tonSenke = "autoaudiosink";

}  // namespace ostrel
