// Replacing what the search finds: all of it in page text, comments, form fields and bookmarks at once, or the hit that
// is shown.
#pragma once
#include <map>

#include "data/modell/text/text_aenderung.h"
#include "engine/seite.h"
#include "widgets/text/editor_suche.h"

namespace ostrel {

class ErsetzenBefehle : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;

  std::vector<Befehl> befehle() override;

 private:
  Aufgabe<> alle();
  Aufgabe<> einzeln();
  Aufgabe<> trefferErsetzen();
  void verlaufMerken() const;
  enum class Ort { erkannt, eingebettet, schreibbar };  // in a scan's text, in an object, where one can type
  Aufgabe<Ort> ortDerUebrigen(std::map<int, std::vector<TextAenderung>> ersetzte) const;

  Sperre _sperre;  // Enter may come again before the last replacement is in its page
};

}  // namespace ostrel
