// Filling in form fields that are not typed into on the page: boxes, choices, dates, pictures, signatures and buttons.
// And what holds for a whole form: starting over, and the orders of the Tab key and of calculations.
#pragma once
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class FormularBefehle : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  void start() override;
  void bereit() override;
  std::vector<Befehl> befehle() override;
  void geaendert(const SeitenStand& vorher) override;
  Aufgabe<> eingabeFesthalten() override;
  Aufgabe<bool> vorDemSpeichern() override;
  void ganzAusgefuellt();  // all values were put in together: what is typed from now on may make totals old

 private:
  void summenPruefen();
  void ungezaehltesNennen();
  bool skripteNennen();
  bool einblendenAnbieten(const std::vector<FormFeldPtr>& von);
  void werteMerken();

  std::vector<FormFeldPtr> felder() const;

  bool _skripteGenannt = false;
  std::vector<std::string> _ungezaehltes;                // as it was told last
  int _falscheSummen = 0;                                // the message that names them
  std::set<std::pair<std::string, std::string>> _werte;  // by names, when the form was filled in as a whole or went out
  Aufgabe<> antippen(int seite, FormFeldPtr feld);
  Aufgabe<> ausfuehren(std::string aktion);  // of a button
  Aufgabe<> zuruecksetzen(std::string text);
  std::vector<std::string> aufDenFeldern() const;
  Aufgabe<> unterschreiben(int seite, FormFeldPtr feld);
  Aufgabe<> bildWaehlen(FormFeldPtr feld);
  Aufgabe<> barcode(int seite, FormFeldPtr feld);
  Aufgabe<> rechenfolge();
  Aufgabe<> tabReihenfolge();
  bool aenderbar() const;
  bool ausfuellbar() const;  // the rights may allow no more than filling in
  void setzen(const FormFeldPtr& feld, const std::string& wert);
};

}  // namespace ostrel
