// Form fields on the pages: what they show, and filling text fields where they stand.
#pragma once
#include "widgets/anmerkungsebene/eingabe.h"

namespace ostrel {

class FelderTeil : public EingabeTeil {
 public:
  using EingabeTeil::EingabeTeil;

  bool tipp(const SeitenZeiger& z) override;
  bool feldTippen(int seite, const FormFeldPtr& feld) override;
  void malenUnten(cairo_t* c, const SeitenAnsicht& s) override;
  Kinder bauen(const SeitenAnsicht& s) override;
  void steuerungGeaendert() override;

 private:
  void fertig(int seite, std::string inhalt) override;
  bool tastenDazu(const Taste& t) override;
  void tab(bool rueckwaerts);
  void ausfuellen(int seite, const FormFeldPtr& feld, bool allesGewaehlt);
  void aufAndererSeite(int seite, bool rueckwaerts);
  std::vector<FormFeldPtr> textfelder(int seite) const;  // that can be filled in, in the order of the Tab key
  bool wertSetzen(const FormFeldPtr& feld, const std::string& wert);

  FormFeldPtr _feld;
};

}  // namespace ostrel
