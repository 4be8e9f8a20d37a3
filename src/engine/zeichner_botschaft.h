// What the program and its drawing processes say to each other: one packet for each message, over descriptor 3 of the
// process. Both ends are the same program, so the values travel as they lie in memory.
#pragma once
#include <atomic>
#include <cstdint>

#include "engine/malen.h"
#include "engine/seitenmass.h"

namespace ostrel {

inline constexpr const char* ZEICHNER_SCHALTER = "--zeichner";

struct Zeichenbotschaft {
  enum Art : int { oeffnen, schliessen, leinwand, bereit, pruefen, messen, malen } art;
  uint64_t dokument = 0;
  uint64_t laenge = 0;    // oeffnen, leinwand: of the memory whose descriptor comes along
  Malauftrag auftrag{};   // malen; pruefen and messen need its page and whether to keep it open
  int anhang = 0;         // so many bytes follow. oeffnen: the password; malen: places of annotations to leave out
  bool kennwort = false;  // oeffnen: there is one, maybe an empty one
};

// The first three are not answered; `bereit` only asks whether they are done.
struct Zeichenantwort {
  bool gelungen = false;
  Seitenmass mass{};  // pruefen, messen
  int schriften = 0;  // so many Schriftbotschaft follow: fonts that are missing
};
struct Schriftbotschaft {
  int weight, italic, charset, pitchFamily;
  char face[112];
};
inline constexpr int SCHRIFTEN_HOECHSTENS = 64;

// The canvas: one for all pictures of a process, for fresh shared memory costs more than drawing a page of text.
struct Leinwandkopf {
  std::atomic<int> abbrechen;  // set by the program while a picture is drawn
};
inline constexpr uint64_t LEINWAND_KOPF = 64;  // the pixels begin there

}  // namespace ostrel
