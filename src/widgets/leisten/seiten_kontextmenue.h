// What a secondary click on the pages offers: for the annotation there, for selected text, or for the place itself.
#pragma once
#include "oberflaeche/kontextmenue.h"
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class SeitenKontextmenue : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  void start() override;

 private:
  using Zeilen = std::vector<KontextEintrag>;
  Aufgabe<> zeigen(BetrachterKontext k);
  Zeilen auswahlZeilen(bool kopierbar);
  Zeilen stellenZeilen(SeitenStelle ort);
  Zeilen springen(int seite);
  Zeilen waehlen(int seite);
  Zeilen notizen(SeitenStelle ort);
  // The row of a command, when there is one; under another name where the menu has its own words.
  void befehl(Zeilen& aus, std::string_view id, std::string titel = {}, std::string zeile = {});
  Aufgabe<> neuesDokument();
  Aufgabe<> lesezeichen(bool zurAuswahl);
  Aufgabe<> imInternet();
  void dokumentWechseln(int richtung);
};

}  // namespace ostrel
