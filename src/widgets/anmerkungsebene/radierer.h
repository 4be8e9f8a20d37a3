// The eraser: a drag cuts strokes where it passes, a tap removes any other annotation as a whole.
#pragma once
#include "widgets/anmerkungsebene/ebene_teil.h"

namespace ostrel {

class RadierTeil : public EbenenTeil {
 public:
  using EbenenTeil::EbenenTeil;

  bool tipp(const SeitenZeiger& z) override;
  bool ziehAnfang(const SeitenZeiger& z) override;
  void ziehen(const SeitenZeiger& z) override;
  void ziehEnde(const SeitenZeiger& z) override;
  void ziehAbbruch() override { _strich.reset(); }
  void schweben(const SeitenZeiger& z) override;
  void verlassen() override;
  std::optional<Zeigerform> zeigerform(const SeitenZeiger& z) override;
  void malen(cairo_t* c, const SeitenAnsicht& s) override;
  Radiert ersatz(int seite) const override;

 private:
  struct Strich {
    int seite = 0;
    PdfPunkt ort{};  // so far
    Radiert ergebnis{};
  };
  struct Kreis {
    int seite = 0;
    Punkt ort;
  };
  void bis(PdfPunkt p);
  void melden(int seite, const Radiert& ergebnis);

  std::optional<Strich> _strich;
  std::optional<Kreis> _kreis;
};

}  // namespace ostrel
