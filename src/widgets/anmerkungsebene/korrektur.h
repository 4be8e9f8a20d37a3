// Proofreading by keyboard with the correction tool: marked text is struck out, replaced by what is typed or pasted,
// and text is inserted between two characters, where the pointer is or has clicked.
#pragma once
#include "widgets/anmerkungsebene/eingabe.h"

namespace ostrel {

class KorrekturTeil : public EingabeTeil {
 public:
  explicit KorrekturTeil(AnmerkungsEbene& ebene);
  ~KorrekturTeil() override;

  bool tipp(const SeitenZeiger& z) override;
  bool ziehAnfang(const SeitenZeiger& z) override;
  void ziehen(const SeitenZeiger& z) override;
  void ziehEnde(const SeitenZeiger& z) override;
  void ziehAbbruch() override { _zug.reset(); }
  void schweben(const SeitenZeiger& z) override;
  std::optional<Zeigerform> zeigerform(const SeitenZeiger& z) override;
  void steuerungGeaendert() override;
  void malen(cairo_t* c, const SeitenAnsicht& s) override;
  AnmerkungPtr entwurf(int seite) const override;
  Kinder bauen(const SeitenAnsicht& s) override;

 private:
  struct Eingabe {
    std::optional<PdfPunkt> stelle{};   // of a caret; none: something is replaced
    double groesse = 12;                // of that caret
    int drehung = 0;                    // of the text around it
    std::vector<PdfRechteck> zeilen{};  // what is replaced
    AnmerkungPtr marke{};               // that a save has taken already
  };
  struct Klick {
    int64_t seite = 0;  // its name in the document
    PdfPunkt punkt{};
  };
  struct Zug {
    int seite = 0;
    PdfPunkt von{}, bis{};
  };
  bool bereit() const;
  bool taste(const Taste& t);
  bool tasteMitAuswahl(const Taste& t, const KorrekturAuswahl& auswahl);
  bool tasteNachKlick(const Taste& t);
  void feldOeffnen(int seite, Eingabe e, const std::string& inhalt = {});
  void fertig(int seite, std::string inhalt) override;
  void merken(int seite, std::string inhalt) override;
  bool tippNurSchliessen() const override { return false; }
  bool tastenDazu(const Taste& t) override;
  AnmerkungPtr einfuegeMarke(const Eingabe& e, std::string inhalt) const;
  AnmerkungPtr ersatzMarke(int seite, const std::vector<PdfRechteck>& zeilen, std::string inhalt);
  Aufgabe<> ausAblage(KorrekturAuswahl auswahl);
  Aufgabe<> markieren(Zug zug);
  void wortMarkieren(int seite, PdfPunkt p);
  Eingabe einfuegeStelle(int seite, PdfPunkt p);
  int leseDrehung(int seite, const std::vector<PdfRechteck>& zeilen);

  Eingabe _e;
  std::optional<Zug> _zug;
  std::optional<Klick> _klick;  // the next letters are inserted there
  Anschlag _anschlag;
  int _tasten = 0;
  const Anker _gezeigt;
};

}  // namespace ostrel
