// Replacing what the search finds: all of it in page text, comments, form fields and bookmarks at once, or the hit that
// is shown.
#pragma once
#include <map>

#include "data/modell/text/text_aenderung.h"
#include "engine/seite.h"
#include "widgets/text/editor_suche.h"

namespace ostrel {

class Muster;

class ErsetzenBefehle : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;

  std::vector<Befehl> befehle() override;

 private:
  Aufgabe<> alle();
  Aufgabe<> einzeln();
  Aufgabe<> trefferErsetzen();
  void verlaufMerken() const;
  Aufgabe<bool> uebrigeEingebettet(std::map<int, std::vector<TextAenderung>> ersetzte) const;

  Sperre _sperre;  // Enter may come again before the last replacement is in its page
};

// What replacing does to the visible text of a page. Words that go on in the next line are found in their paragraph.
struct SeitenErsetzung {
  std::vector<TextAenderung> aenderungen{};
  int stellen = 0;
  int geteilte = 0;  // that cross a line end and stayed as they were
};
Aufgabe<SeitenErsetzung> seitentextErsetzen(PdfPagePtr seite, std::shared_ptr<const Muster> muster, std::string ersatz);

}  // namespace ostrel
