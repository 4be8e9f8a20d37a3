// The commands on all bookmarks at once: series, exports and imports, new titles, checks, and contents pages.
#pragma once
#include <string>
#include <vector>

#include "data/modell/lesezeichen/lesezeichen_zeilen.h"
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class LesezeichenListen : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  std::vector<Befehl> befehle() override;

 private:
  std::vector<LesezeichenZeile> zeilen(const std::vector<Lesezeichen>& baum) const;
  void setzen(std::vector<Lesezeichen> baum);
  Aufgabe<> jedeNte();
  Aufgabe<> alsText();
  Aufgabe<> alsHtml();
  Aufgabe<> ausText();
  Aufgabe<> titel();
  Aufgabe<> duplikate();
  Aufgabe<> pruefen();
  Aufgabe<> verzeichnis();
};

}  // namespace ostrel
