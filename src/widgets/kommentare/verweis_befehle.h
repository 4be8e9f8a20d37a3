// What a tap on the pages leads to: the document's links and our own, attached files, comments of other programs.
#pragma once
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class VerweisBefehle : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  void start() override;
  std::vector<Befehl> befehle() override;

  Aufgabe<> auswahlVerlinken();                                 // the text that is selected in the viewer
  Aufgabe<> inLinkUmwandeln(int seite, AnmerkungPtr rechteck);  // asks where it leads
  Aufgabe<> webadressen();
  Aufgabe<> anhaenge();

 private:
  Aufgabe<> ablegen(Bytes daten, std::string name, std::string meldung);  // as a file, where the user wants it
  Aufgabe<> folgen(int seite, AnmerkungPtr a);
  Aufgabe<> folgen(PdfLink link);
  Aufgabe<> dateiOderAdresse(std::string ziel);
  Aufgabe<> anhang(AnmerkungPtr a);
  Aufgabe<> fremde(int seite, FremdeAnmerkungPtr f);
};

}  // namespace ostrel
