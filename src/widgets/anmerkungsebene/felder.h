// Form fields on the pages: what they show, and filling text fields where they stand.
#pragma once
#include "widgets/anmerkungsebene/eingabe.h"

namespace ostrel {

class FelderTeil : public EingabeTeil {
 public:
  explicit FelderTeil(AnmerkungsEbene& ebene);
  ~FelderTeil() override;

  void druck(const SeitenZeiger& z) override;
  bool tipp(const SeitenZeiger& z) override;
  bool feldTippen(int seite, const FormFeldPtr& feld) override;
  void malenUnten(cairo_t* c, const SeitenAnsicht& s) override;
  Kinder bauen(const SeitenAnsicht& s) override;
  void steuerungGeaendert() override;

 private:
  void fertig(int seite, std::string inhalt) override;
  void merken(int seite, std::string inhalt) override;
  void blattGeaendert(const SeitenEintrag& vorher, const SeitenEintrag& jetzt) override;
  bool tastenDazu(const Taste& t) override;
  bool tagTaste(const Taste& t);
  bool eintragTaste(const Taste& t);
  bool tasteDanach(const Taste& t);
  void tab(int hier, const FormFeldPtr& feld, bool rueckwaerts);
  void ausfuellen(int seite, const FormFeldPtr& feld, bool allesGewaehlt);
  void aufAndererSeite(int seite, bool rueckwaerts);
  std::vector<FormFeldPtr> textfelder(int seite) const;          // that can be filled in, in the order of the Tab key
  Knoten angebot(const SeitenAnsicht& s, const Rechteck& feld);  // what can be chosen instead of typing it
  bool wertSetzen(const FormFeldPtr& feld, const std::string& wert);
  bool passt();  // else it says why not

  FormFeldPtr _feld;
  std::optional<std::pair<int64_t, FormFeldPtr>> _eben;  // page and field that Enter has just ended
  bool _getippt = false;                                 // into the open field
  bool _amEnde = false;                                  // Tab has just left the last field
  int _tasten = 0;
};

}  // namespace ostrel
