// Designing a form: new fields are drawn as frames, those that are there are moved and resized.
#pragma once
#include "widgets/anmerkungsebene/ebene_teil.h"

namespace ostrel {

class FeldbauTeil : public EbenenTeil {
 public:
  using EbenenTeil::EbenenTeil;

  bool ziehAnfang(const SeitenZeiger& z) override;
  void ziehen(const SeitenZeiger& z) override;
  void ziehEnde(const SeitenZeiger& z) override;
  void ziehAbbruch() override { _zug.reset(); }
  std::optional<Zeigerform> zeigerform(const SeitenZeiger& z) override;
  void malen(cairo_t* c, const SeitenAnsicht& s) override;

 private:
  struct Ecke {
    FormFeldPtr feld;
    int nr = 0;  // counter-clockwise from the lower left one
  };
  struct Zug {
    int seite = 0;
    PdfPunkt von{};
    std::optional<int> ecke{};
    std::vector<FormFeldPtr> felder{};  // moved or resized; none: a new one is drawn
    std::vector<PdfRechteck> rahmen{};  // where they are now
    std::optional<int> ziel{};          // another page, on which they were dropped
    bool daneben = false;               // a new one is drawn after all, from the corner of the first of them
  };
  std::optional<Ecke> eckeBei(const SeitenZeiger& z) const;
  bool neuesDaneben(const Zug& zug, const SeitenZeiger& z) const;
  void aufBlatt(Zug& zug, const std::optional<SeitenStelle>& ort) const;
  void anwenden(const Zug& zug);

  std::optional<Zug> _zug;
};

}  // namespace ostrel
