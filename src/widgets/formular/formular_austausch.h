// The values of a form leave the document and come back: XFDF files, by mail, and a filled copy for each row of a
// table.
#pragma once
#include <string>
#include <vector>

#include "data/modell/formular/feld_werte.h"
#include "data/modell/formular/formular.h"
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class FormularAustausch : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  std::vector<Befehl> befehle() override;

 private:
  Aufgabe<bool> felderDa();  // also with what is just being typed; tells the user when there are none
  std::vector<FormFeldPtr> felder() const;
  FeldWerte werte() const;  // without passwords
  std::string xfdf() const;
  std::string verstecktes() const;  // what hidden fields hold of it, to be told
  SeitenListe ausgefuellt(const std::vector<FeldWerte>& zeilen) const;
  std::vector<std::string> bleibendes(const std::vector<FeldWerte>& zeilen) const;
  Aufgabe<bool> tabelleBestaetigt(const std::vector<FeldWerte>& zeilen);
  Aufgabe<> exportieren();
  Aufgabe<> perMail();
  Aufgabe<> importieren();
  Aufgabe<> ausCsv();
  Aufgabe<> befuellen(std::vector<FeldWerte> zeilen, std::string ordner);
};

}  // namespace ostrel
