// The document for other programs: Word, Excel, PowerPoint, text, pictures, parts, and mail. The open document stays as
// it is.
#pragma once
#include <string>
#include <vector>

#include "data/export/word_export.h"
#include "widgets/ausgabe/speicher_befehle.h"

namespace ostrel {

class ExportBefehle : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  void start() override;
  std::vector<Befehl> befehle() override;

  Aufgabe<> alsText();
  Aufgabe<> alsBilder();
  Aufgabe<> teilen();
  Aufgabe<> abflachen();
  Aufgabe<bool> darfSenden();                         // false: it was given up
  Aufgabe<std::vector<std::string>> sendehinweise();  // on what the sent file tells though no page shows it
  bool fuer(const PdfBearbeitung& b) const { return e->bearbeitung.get() == &b; }
  Aufgabe<> perMail();
  Aufgabe<> allePerMail();

 private:
  enum class Art { word, excel, powerpoint };
  Aufgabe<> alsOffice(Art art);
  SpeicherBefehle& speicher() const { return *_speicher; }
  void gespeichert(const std::string& text, const std::vector<int>& ohneBild, const std::string& hinweis = "");

  std::shared_ptr<SpeicherBefehle> _speicher;  // exports go on when their tab has been closed
};

}  // namespace ostrel
