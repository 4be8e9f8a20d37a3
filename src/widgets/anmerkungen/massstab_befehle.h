// The scale of measurements: chosen for a page or all pages, or found with a line of known length. And what one
// measurement can be given: its own scale, extension lines, another quantity.
#pragma once
#include <map>

#include "data/modell/anmerkungen/mess_auswertung.h"
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class AnmerkungsSteuerung;

class MassstabBefehle : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  double jetzt() const;  // 1 : this, on the current page
  Aufgabe<> waehlen();
  void kalibrieren();
  Aufgabe<> vonMessung();         // of the selected one alone
  Aufgabe<> leitlinie();          // its extension lines
  void umwandeln(MessZiel ziel);  // all selected ones that can be
  std::vector<Befehl> befehle() override;
  void geaendert(const SeitenStand& vorher) override;

 private:
  struct Schritt {  // the last scale that was set: undo knows the page's, the tool's goes along
    SeitenStand vorher, nachher;
    double alt = 0, neu = 0;
  };
  std::optional<Schritt> _schritt;
  std::optional<std::pair<int, SeitenStand>> _angebot;  // the message that offers to measure anew, since this state
  AnmerkungsSteuerung& st() const;
  std::optional<double> derSeite() const;  // none: not set for the page
  void setzen(int seite, double massstab, bool alle);
  // Measurements that have the scale their place had then, by page, each with what takes today's.
  using Paare = std::vector<std::pair<AnmerkungPtr, AnmerkungPtr>>;
  std::map<int, Paare> veraltet(const SeitenStand& vorher) const;
  void nachmessen(const SeitenStand& vorher);
  void festeWerteNennen(const SeitenStand& vorher) const;
  void ersetzen(const AnmerkungPtr& alt, int seite, const std::function<void(AnmerkungsDaten&)>& aendern);
};

}  // namespace ostrel
