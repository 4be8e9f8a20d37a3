// Typing a value into the label of a measurement, in place of the measured one.
#pragma once
#include "widgets/anmerkungsebene/eingabe.h"

namespace ostrel {

class MesswertTeil : public EingabeTeil {
 public:
  using EingabeTeil::EingabeTeil;

  bool bearbeiten(int seite, const AnmerkungPtr& a) override;
  Kinder bauen(const SeitenAnsicht& s) override;

 private:
  void fertig(int seite, std::string inhalt) override;
  void merken(int seite, std::string inhalt) override;
  void blattGeaendert(const SeitenEintrag& vorher, const SeitenEintrag& jetzt) override;
  bool tippNurSchliessen() const override { return false; }

  AnmerkungPtr _a;
};

}  // namespace ostrel
