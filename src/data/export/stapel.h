// One action for many PDF files: each becomes a new file, the originals stay as they are.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "grund/aufgabe.h"
#include "grund/bytes.h"

namespace ostrel {

enum class StapelAktion {
  verkleinern,
  graustufen,
  abflachen,
  bereinigen,
  pdfa,
  normalisierenA4,
  word,
  excel,
  powerpoint,
  wasserzeichen,
  seitenzahlen,
};
const std::vector<StapelAktion>& stapelAktionen();
std::string stapelSchluessel(StapelAktion aktion);                          // "graustufen"
std::string stapelName(StapelAktion aktion);                                // translated
std::string stapelDateiname(StapelAktion aktion, const std::string& name);  // "Bericht.PDF": "Bericht_grau.pdf"

struct StapelDatei {
  std::string name;
  std::function<Aufgabe<Bytes>()> lesen;  // called when its turn has come: few files are in memory at once
};
struct StapelErgebnis {
  std::string name;       // of the input
  std::string fehler{};   // why there is no new file; empty: it has been handed over
  std::string hinweis{};  // what the new file lacks
};
struct StapelAuftrag {
  StapelAktion aktion;
  std::string text{};                                                      // of the watermark
  std::function<void(int nummer, int anzahl, std::string)> fortschritt{};  // before each file, from 1
  std::function<Aufgabe<>(Bytes daten, std::string name)> abgeben;         // takes each new file as soon as it is there
};
Aufgabe<std::vector<StapelErgebnis>> stapelAusfuehren(std::vector<StapelDatei> dateien, StapelAuftrag auftrag);

}  // namespace ostrel
