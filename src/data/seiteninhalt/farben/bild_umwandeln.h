// Gives the pictures of a file other colours, many at a time.
#pragma once
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <set>

#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/seiteninhalt/farben/bild_proben.h"
#include "data/seiteninhalt/lauf/inhalt_auftraege.h"
#include "grund/nebenher.h"

namespace ostrel {

using Farbabbildung = std::function<uint32_t(int rot, int gruen, int blau)>;  // 8 bits each, to RGB
inline uint32_t abgebildet(const Farbabbildung& farbe, uint32_t rgb) {
  return farbe(int(rgb >> 16), int(rgb >> 8 & 255), int(rgb & 255));
}

// "/DeviceRGB", also for colour profiles of that kind; "/Indexed", "/Separation" …
std::string farbraumName(const PdfObjekte& roh, const PdfWert& bild);

class Bildumwandler {
 public:
  // The file must not change until `fertig`. `grau`: pictures without colours stay as they are.
  Bildumwandler(const PdfDatei& datei, Farbabbildung farbe, bool grau)
      : _datei(datei), _farbe(std::move(farbe)), _grau(grau) {}

  void dazu(int nummer);               // a picture of the file; each is converted once
  PdfWert umgewandelt(PdfWert strom);  // one that has no number yet, at once; as it was when it cannot be decoded
  BilderErgebnis fertig(PdfRoh& roh);  // waits for all and writes them into the file

 private:
  struct Ergebnis {
    std::optional<PdfWert> strom{};  // none: could not be decoded
    bool gleich = false;             // had no colours to change
  };
  Ergebnis palette(const PdfWert& bild);
  std::optional<std::function<Ergebnis()>> arbeit(const PdfWert& bild);

  const PdfDatei& _datei;
  const Farbabbildung _farbe;
  const bool _grau;
  Bildgeduld _geduld{};
  std::set<int> _gesehen{};
  std::mutex _schloss{};
  std::map<int, Ergebnis> _ergebnisse{};
  Nebenher _nebenher{};  // the last one: it waits for the work on all others
};

}  // namespace ostrel
