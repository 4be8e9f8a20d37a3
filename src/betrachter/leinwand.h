// The living viewer control. leinwand.cpp: document, layout and controls over pages; leinwand_malen.cpp: painting;
// leinwand_zeiger.cpp: pointers and links.
#pragma once
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "betrachter/betrachter.h"
#include "betrachter/bildlager.h"
#include "betrachter/kern.h"
#include "oberflaeche/element.h"

namespace ostrel {

class Leinwand : public ElementMit<Leinwand, BetrachterArt>, public BetrachterZiel {
 public:
  Leinwand();

  // --- element
  void anwenden(const BetrachterArt* alt) override;
  void ende() override;
  Masse messen(bool, int) override { return {}; }
  void anordnen(int b, int h) override;
  bool schneidet() const override { return true; }
  bool eigeneKinder() const override { return true; }
  void nachbauen() override;
  void malen(cairo_t* c, double b, double h) override;
  uint32_t grund() const;  // around the pages
  const ZeigerArt* zeiger() const override { return &_zeiger; }
  Zeigerform zeigerform() const override { return _form; }
  bool fokussierbar() const override { return true; }
  std::string vorleseText() const override;

  // --- what handles ask for
  void verschoben() override;
  void takt() override;
  void neuZeichnen() override { neuMalen(); }
  void bewegtZeichnen() override;
  void neuMalen();  // everything
  void textGelesen() override;
  void kinderNeu() override;
  void bilderWeg() override;
  void kontextOeffnen(Punkt fenster) override;
  Punkt ecke() const override;
  bool animiert() const override;
  bool hatFokus() const override { return fokus; }
  void fokusNehmen() override;
  bool scharf() const override;
  bool radDrehen(const Zeiger& z) override;

  void lupeMalen(cairo_t* c, Punkt mitte);  // what lies there, enlarged around it
  static constexpr double lupeFaktor = 2.5, lupeRadius = 90;

 private:
  // --- the document
  void seitenNeu();
  void dokumentWechseln();
  void melden();  // readiness and page, when they changed
  std::vector<PdfPagePtr> gedreht(const std::vector<PdfPagePtr>& seiten) const;

  // --- painting
  struct Blick {  // a part of the viewer, and where the document lies in it
    Rechteck teil;
    Ansicht ansicht;
  };
  Blick blick() const { return {{0, 0, _kern->breite, _kern->hoehe}, _kern->ansicht}; }
  Blick lupenBlick(Punkt mitte) const;
  Bildwunsch wunsch(const SeitenAnsicht& s, const Rechteck& teil) const;
  void bilderHolen();
  Knoten unmalbar(int index);
  void unmalbareZeigen();
  void szene(cairo_t* c, const Blick& b);
  void seiteMalen(cairo_t* c, const SeitenAnsicht& s, const Blick& b);
  void bewegtes(cairo_t* c, const Blick& b);
  void trefferMalen(cairo_t* c, const SeitenAnsicht& s);
  void auswahlMalen(cairo_t* c, const SeitenAnsicht& s);

  // --- pointers
  struct Druck {         // what the press that is going on does
    bool hier = false;   // on the pages, not on a control over them
    bool hielt = false;  // it stopped pages that were rolling
    std::shared_ptr<SeitenEbene> ebene;
    int index = 0;
    enum { nichts, schieben, waehlen } art = nichts;
    int koernung = 1;  // 1: characters, 2: words, 3: lines
    Textauswahl anker;
    std::optional<SeitenZeiger> klick;  // the press, when a layer owns it
    bool zieht = false;                 // what is dragged follows the pointer while the pages roll below it
  };
  SeitenZeiger aufSeite(const Zeiger& z, int index) const;
  std::optional<SeitenZeiger> seiteUnter(const Zeiger& z) const;
  bool auf(const Zeiger& z);
  void tipp(const Zeiger& z);
  void ziehAnfang(const Zeiger& z);
  void ziehen(const Zeiger& z);
  void ziehEnde(const Zeiger& z);
  void ziehAbbruch();
  void zoomen(Punkt mitte, double faktor, Punkt weg);
  void schweben(const Zeiger& z, bool lesen = true);
  void neuSchweben();  // the pages moved below a resting pointer
  void verlassen();
  bool ebenenFragen(bool (SeitenEbene::*f)(const SeitenZeiger&), const std::optional<SeitenZeiger>& z);
  std::optional<Textauswahl> textBei(Punkt ort, int koernung);  // nothing while the text is not read
  bool inAuswahl(Punkt ort);
  bool textUnter(const SeitenZeiger& z);
  void ganzeReihen(Textauswahl& a, Textauswahl& b);
  void auswahlZiehen(Punkt ort);
  void mitziehen();
  bool stiftZieht() const { return _druck.zieht && _druck.ebene && _zeiger.schwelle <= 0; }  // each place counts
  void auswahlAnbieten();
  void kantenRollen();
  const PdfLink* verweisBei(const SeitenZeiger& z);
  void verweiseLesen(int index);
  void verweisFolgen(const PdfLink& link);
  void zweitTipp(const Zeiger& z);
  void formWaehlen(const std::optional<SeitenZeiger>& s);

  std::shared_ptr<BetrachterKern> _kern;
  std::shared_ptr<Bildlager> _lager = std::make_shared<Bildlager>();
  std::shared_ptr<void> _ereignisse;  // of the document
  Abo _abo;
  std::vector<PdfPagePtr> _grundseiten;  // as the document has them
  std::vector<std::shared_ptr<const void>> _aussehen;
  std::vector<int64_t> _blaetter;
  std::optional<int> _gemeldeteSeite, _angesagteSeite;
  mutable bool _hoertZu = false;  // a screen reader has asked for the text
  void seiteAnsagen();
  bool _bereitGemeldet = false, _ordnet = false, _taktet = false;
  std::vector<int> _unmalbare;      // visible pages that say so
  std::vector<int> _gebauteSeiten;  // controls were made for these, at this zoom
  double _gebauteSkala = 0;
  double _zoomZeit = -1e9, _letztesY = 0;  // when it last zoomed; where it stood in the last frame
  int _ruheNr = 0;

  // The picture without what follows the pointer, kept while nothing else changes.
  std::shared_ptr<cairo_surface_t> _ruhend;
  bool _nurBewegt = false;
  std::shared_ptr<void> _erstesBild;  // the window waits with it for our pages

  ZeigerArt _zeiger;
  Zeigerform _form = Zeigerform::normal;
  Druck _druck;
  std::optional<Zeiger> _schwebt;  // where the pointer rests
  bool _ueberSeite = false, _schwebenGeplant = false;
  Zeiger _zug;
  Zugtempo _tempo;
  int _kantenNr = 0;
  std::map<int, std::vector<PdfLink>> _verweise;
  std::optional<std::pair<int, PdfRechteck>> _verweisHell;  // the link below the pointer
};

}  // namespace ostrel
