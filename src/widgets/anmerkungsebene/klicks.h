// Drawing by clicks: lines and arrows in two, polygons, polylines and measurements corner by corner. While something is
// measured, a panel tells its values.
#pragma once
#include <map>

#include "widgets/anmerkungsebene/ebene_teil.h"

namespace ostrel {

class KlickTeil : public EbenenTeil {
 public:
  using EbenenTeil::EbenenTeil;

  bool tipp(const SeitenZeiger& z) override;
  bool beginnen(const SeitenZeiger& z) override;
  bool ziehAnfang(const SeitenZeiger& z) override;
  void schweben(const SeitenZeiger& z) override;
  void tastenGeaendert() override;
  void malen(cairo_t* c, const SeitenAnsicht& s) override;
  AnmerkungPtr entwurf(int seite) const override;
  bool offen() const override { return _art.has_value(); }
  bool abbrechen() override;
  bool abschliessen() override;
  bool schritt(bool zurueck) override;
  double schwelle() const;  // see SeitenEbene
  Aufgabe<> uebernehmen() override;
  Radiert ersatz(int seite) const override;
  void steuerungGeaendert() override;
  void geaendert() override;

 private:
  bool linie() const { return _art == AnmerkungsArt::linie || _art == AnmerkungsArt::pfeil; }
  bool fuerWerkzeug() const;                               // the tool that began it is still chosen
  PdfPunkt naechster(const SeitenAnsicht& s, PdfPunkt p);  // where a click here would set its point
  AnmerkungPtr aus(std::vector<PdfPunkt> punkte) const;
  void anfangen(const SeitenZeiger& z, AnmerkungsArt art, bool wolke);
  void weiterzaehlen(const SeitenZeiger& z);
  void ansagen();
  std::vector<PdfPunkt> schlusspunkte() const;  // a click on one of them ends the drawing
  bool beendet(const SeitenZeiger& z) const;
  void punkt(const SeitenZeiger& z);
  void zweiterKlick(const SeitenZeiger& z);
  AnmerkungPtr fertig();
  AnmerkungPtr ablegen(int seite, const AnmerkungPtr& alt, const AnmerkungPtr& neu);  // in the document
  void verlassenesBeenden();                                                          // keeps what can stand on its own
  void aufgeben();
  void weg();
  std::vector<std::string> messwerte(const SeitenAnsicht& s) const;  // lines of the panel, the title first

  std::optional<AnmerkungsArt> _art;  // of the drawing that goes on; none: there is none
  bool _wolke = false;                // a polygon with the cloud tool
  int _seite = 0;
  int64_t _kennung = 0;                             // of the page
  PdfPunkt _blatt;                                  // its size
  std::vector<PdfPunkt> _punkte, _zurueckgenommen;  // what undo took back, the last one first
  AnmerkungPtr _abgelegt;                           // as a save or another tab met it; the drawing goes on
  std::map<int64_t, AnmerkungPtr> _gezaehlt;        // on pages that were left before the count was ended
  SeitenStand _stand;                               // of the document at the last click
  std::optional<PdfPunkt> _zeiger, _naechster;      // the pointer, and what it would set
  bool _angesagt = false;                           // its prompt is shown
  Abo _sicht;
};

}  // namespace ostrel
