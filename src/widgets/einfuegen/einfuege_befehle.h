// Commands that insert: stamps, pictures, handwritten signatures, sounds, files, codes and tables. Most of them arm a
// tool, and the next tap on a page says where.
#pragma once
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class AnmerkungsSteuerung;

class EinfuegeBefehle : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  void start() override;
  std::vector<Befehl> befehle() override;

 private:
  AnmerkungsSteuerung& st() const;
  Aufgabe<> stempelPalette();
  Aufgabe<> stempelWerkzeug();  // the latest stamp that there still is
  Aufgabe<bool> stempelBereitlegen(std::string schluessel);
  Aufgabe<bool> bildBereit(Bytes datei, std::optional<std::string> stempel = {});
  Aufgabe<> bild();
  Aufgabe<> bildHier(int seite, PdfPunkt ort);
  Aufgabe<std::optional<Bytes>> codeErfragen();
  Aufgabe<> code();
  Aufgabe<> codeHier(int seite, PdfPunkt ort);
  Aufgabe<> unterschrift();
  Aufgabe<> ton();
  Aufgabe<> anhang();
  Aufgabe<> tabelle();
};

}  // namespace ostrel
