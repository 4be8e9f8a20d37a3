// The properties panel beside the pages: it shows what is selected, or the options of the tool, and changes it.
#pragma once
#include <functional>
#include <vector>

#include "widgets/eigenschaften/eigenschaften_felder.h"
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

// The annotations that controls were filled from: what is typed or chosen belongs to them, whatever is selected
// meanwhile.
struct Quelle {
  int64_t seite = 0;                 // its number for life
  std::vector<AnmerkungPtr> alle{};  // the main one first
  SeitenSicht sicht{};
  double einheit = 1;  // points in one unit of the page
  bool operator==(const Quelle&) const = default;
};

class EigenschaftenTeil : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  Knoten bauen(EditorPlatz platz) override;
  void geaendert(const SeitenStand& vorher) override;
  Aufgabe<> eingabeUebernehmen() override;

  // At once, or as soon as a job that rebuilds the document has ended.
  void aendern(const Quelle& quelle, const FeldAenderung& aenderung);

  std::function<void()> uebernehmen;  // what is being typed in the panel; empty while there is none

 private:
  struct Wartend {
    Quelle quelle;
    FeldAenderung aenderung;
  };
  std::vector<Wartend> _wartend;
  void jetztAendern(const Quelle& quelle, const FeldAenderung& aenderung);
  Aufgabe<> nachholen();
};

}  // namespace ostrel
