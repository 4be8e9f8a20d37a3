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
  Aufgabe<bool> ausgeblendetesKlaeren();  // before a file is sent: false when it was given up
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
