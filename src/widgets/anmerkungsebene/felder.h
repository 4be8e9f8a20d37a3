// Form fields on the pages: what they show, and filling text fields where they stand.
#pragma once
#include <map>

#include "data/modell/formular/formular_rechnen.h"
#include "widgets/anmerkungsebene/eingabe.h"

namespace ostrel {

bool tippbar(const FormFeld& f);  // takes words of one's own

class FelderTeil : public EingabeTeil {
 public:
  explicit FelderTeil(AnmerkungsEbene& ebene);
  ~FelderTeil() override;

  void druck(const SeitenZeiger& z) override;
  bool tipp(const SeitenZeiger& z) override;
  bool abbrechen() override;
  bool feldTippen(int seite, const FormFeldPtr& feld) override;
  void malenUnten(cairo_t* c, const SeitenAnsicht& s) override;
  Kinder bauen(const SeitenAnsicht& s) override;
  void steuerungGeaendert() override;
  Aufgabe<> festhalten() override;
  bool abgelehntes();  // an entry that its field refuses waits to be corrected; it is open then, and in view
  void abgelehnteVergessen();
  void weiter();  // into the field behind the one that was ticked or chosen last

 private:
  void fertig(int seite, std::string inhalt) override;
  void merken(int seite, std::string inhalt) override;
  void blattGeaendert(const SeitenEintrag& vorher, const SeitenEintrag& jetzt) override;
  bool tastenDazu(const Taste& t) override;
  bool tagTaste(const Taste& t);
  bool eintragTaste(const Taste& t);
  bool tasteDanach(const Taste& t);
  bool weitertippen(const Taste& t);
  bool insNaechste(const Taste& t);
  void tab(int hier, const FormFeldPtr& feld, bool rueckwaerts);
  void ausfuellen(int seite, const FormFeldPtr& feld, bool allesGewaehlt);
  struct Abgelehntes {  // stands in its field to be corrected, while one types on in others
    int64_t blatt = 0;
    FormFeldPtr feld;  // as it was then
    std::string text{};
    FeldPruefung pruefung{};
  };
  std::vector<Abgelehntes>::const_iterator abgelehntesIn(int64_t blatt, const FormFeld& feld) const;
  std::optional<std::pair<int, FormFeldPtr>> feldVon(const Abgelehntes& a) const;  // with its page
  void melden(const FormFeld& feld, const FeldPruefung& p);
  void meldungErledigt(const FormFeld& feld);
  void fortgehen();  // ends typing, for another place
  void halten(int seite, const FormFeldPtr& feld);
  void haltLoesen();
  void zurSeite();  // the next Tab leaves it
  Knoten halt(const SeitenAnsicht& s);
  void aufAndererSeite(int seite, bool rueckwaerts);
  void hinrollen(int seite, const FormFeld& feld) const;
  std::vector<FormFeldPtr> tabFelder(int seite) const;  // that can be filled in, in the order of the Tab key
  std::vector<FormFeldPtr> tabHalte(int seite) const;   // those of them where it stops
  bool gruppenTaste(int seite, const FormFeldPtr& feld, const Taste& t);
  Knoten angebot(const SeitenAnsicht& s, const Rechteck& feld);  // what can be chosen instead of typing it
  bool annehmbar(const std::string& inhalt) override;
  void laengeNennen(int seite, const FormFeldPtr& feld, const std::string& wert) const;
  void rechnungNennen(int seite, const FormFeldPtr& feld, const std::string& wert) const;
  void rundungNennen(const FormFeldPtr& feld, const std::string& wert) const;
  FeldPruefung pruefen(const std::string& inhalt) const;  // for the open field
  void wertSetzen(const FormFeldPtr& feld, const FeldPruefung& p);
  std::optional<size_t> eintrag() const;  // of a menu or list: the one that the field shows

  FormFeldPtr _feld;
  std::optional<size_t> _wahl;                                // the entry that was chosen: others may read alike
  std::optional<std::string> _abgelehnt;                      // what the open field has refused last
  std::vector<Abgelehntes> _abgelehnte{};                     // what others have refused
  std::map<std::string, int> _meldungen{};                    // that told so, by the names of the fields
  bool _gehtFort = false;                                     // one leaves the open field for another place
  std::optional<std::pair<int64_t, FormFeldPtr>> _eben;       // page and field that Enter has just ended
  std::optional<std::pair<int64_t, FormFeldPtr>> _verlassen;  // was being filled in when its page left the view
  Anschlag _anschlag;
  // Where the Tab key has stopped: a field that is pressed, not typed into. Its page is the first.
  std::optional<std::pair<int64_t, FormFeldPtr>> _halt;
  Abo _haltSicht;
  double _vergebens = -1e9;  // when a letter was typed there last
  bool _getippt = false;     // into the open field
  bool _setztFort = false;   // the next letter goes on in a text that came with the file
  bool _amEnde = false;      // Tab has just left the last field
  int _tasten = 0;
};

}  // namespace ostrel
