// The context menu of an annotation, or of all that are selected with it, and the menu of what comments are shown.
#pragma once
#include <functional>
#include <optional>
#include <vector>

#include "data/modell/anmerkungen/anmerkung_anordnen.h"
#include "data/modell/anmerkungen/anzeige_filter.h"
#include "oberflaeche/kontextmenue.h"
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class AnmerkungsBefehle;
class AnmerkungsSteuerung;

class AnmerkungsMenue : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  void start() override;
  std::vector<Befehl> befehle() override;

  // `hier`: the place on the annotation's page where the menu opens. `fenster`: it belongs to its comment window.
  // Choosing a row selects the annotation or its group first, so that commands on the selection mean it.
  std::vector<KontextEintrag> eintraege(int seite, AnmerkungPtr a, std::optional<PdfPunkt> hier = {},
                                        bool fenster = false);
  std::string titel(int seite, const AnmerkungPtr& a) const;
  std::vector<KontextEintrag> anzeige();  // shows and hides comments by kind, author, mark and state

 private:
  struct Ziel;
  AnmerkungsSteuerung& st() const;
  AnmerkungsBefehle& ab() const;
  void kommentarZeilen(const Ziel& z, std::vector<KontextEintrag>& aus);
  void ablageZeilen(const Ziel& z, std::vector<KontextEintrag>& aus);
  void angabenZeilen(const Ziel& z, std::vector<KontextEintrag>& aus);
  void formZeilen(const Ziel& z, std::vector<KontextEintrag>& aus);
  void messZeilen(const Ziel& z, std::vector<KontextEintrag>& aus);
  KontextEintrag anordnen(const Ziel& z);
  KontextEintrag umwandeln(const Ziel& z);
  KontextEintrag format(const Ziel& z);
  KontextEintrag auswahl(const Ziel& z);
  std::optional<KontextEintrag> befehlsZeile(const Ziel& z, const std::string& id, bool allein = false);

  Aufgabe<> abflachen(int seite, std::vector<AnmerkungPtr> gruppe);
  Aufgabe<> inNeueEbene(int seite, std::vector<AnmerkungPtr> gruppe);
  void zeigen(const std::function<AnzeigeFilter(const AnzeigeFilter&)>& aendern);
};

}  // namespace ostrel
