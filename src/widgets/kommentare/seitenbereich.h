// The part of a dialog that asks for pages: all, the current one, or a typed range; of these all, odd or even ones.
#pragma once
#include <optional>
#include <string>

#include "data/export/zusammenfassung.h"
#include "oberflaeche/bausteine.h"

namespace ostrel {

class Seitenbereich {
 public:
  Seitenbereich(int aktuelle, int seitenzahl)
      : _aktuelle(aktuelle), _seitenzahl(seitenzahl), text("1-" + std::to_string(seitenzahl)) {}

 private:
  const int _aktuelle, _seitenzahl;
  std::string _fehler;

 public:
  ZfBereich bereich = ZfBereich::alle;
  SeitenFilter teilmenge = SeitenFilter::alle;
  TextSteuerung text;

  // `neu` changes the dialog's state and shows it again.
  Knoten bauen(const std::string& vorsatz, const std::function<void(std::function<void()>)>& neu);
  std::optional<SeitenWahl> pruefen();  // nothing: the reason stands below the field when the dialog is shown again
};

}  // namespace ostrel
