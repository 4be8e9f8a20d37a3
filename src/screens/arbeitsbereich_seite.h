// The page that holds the open documents: a bar with the tabs, and below it all their editors, of which one is shown.
#pragma once
#include <map>
#include <string>
#include <vector>

#include "app/arbeitsbereich.h"
#include "data/plattform/einstellungen.h"
#include "oberflaeche/bausteine.h"

namespace ostrel {

// Saves documents that are to close. False: one of them still has something to lose, and the user wants to keep it.
Aufgabe<bool> speichernUndSchliessen(std::vector<Tab> tabs);

class ArbeitsbereichSeite : public ZustandMit<> {
 public:
  static Aufgabe<> zeigen();  // ends when the page is closed

 private:
  void start() override;
  void ende() override;
  Knoten bauen() override;

  // arbeitsbereich_seite.cpp
  Knoten kopf();
  Knoten tabLeiste();
  Knoten tabKnoten(const Tab& tab);
  Knoten startUeberlagerung();
  std::string titel(const Tab& tab) const;
  std::string unverwechselbar(const Tab& tab) const;  // what tells it from another tab of that title
  bool vorn(const Tab& tab) const;
  void blaettern(int richtung);
  void aktivenZeigen();
  Aufgabe<> alleTabsMenue();
  Aufgabe<> neuMenue();

  // tab_befehle.cpp
  Aufgabe<> tabMenue(Tab tab, Punkt ort);
  Aufgabe<> schliessen(std::vector<Tab> tabs);
  Aufgabe<> alleSchliessen();
  Aufgabe<bool> verwerfenErlaubt(std::vector<Tab> tabs);
  Aufgabe<> duplizieren(Tab tab);
  Aufgabe<> umbenennen(Tab tab);
  Aufgabe<> dateiVerschieben(Tab tab);
  Aufgabe<bool> darfWeitergeben(Tab tab, std::string ohne = "");
  Aufgabe<> inPapierkorb(Tab tab);
  void titelArt(const char* art);

  // tastenbefehle.cpp
  bool tastatur(const Taste& t);
  bool eigeneTaste(const Taste& t);

  Arbeitsbereich& _a = Arbeitsbereich::instanz();
  Einstellungen& _einstellungen = Einstellungen::instanz();
  std::vector<Abo> _abos;
  int _tasten = 0;
  int _seitenUnten = 0;  // pages of the window up to this one
  bool _leertasteHaelt = false;
  bool _zuBreit = false;
  int _zuletztGezeigt = -1;
  RollSteuerung _rollen;
  std::map<int, Anker> _anker;  // by tab id
  Anker _alleKnopf, _neuKnopf;
  std::shared_ptr<void> _speicher;  // tells when memory runs short
};

// An editor's shortcuts: true when one was carried out. The workspace's own come before.
bool editorTaste(const Taste& t, const EditorAktionen& a, bool imTextfeld);

}  // namespace ostrel
