// The tools of the tool bar in their groups, as the controller has them now.
#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace ostrel {

class AnmerkungsSteuerung;

struct Werkzeug {
  std::string id;  // also the key of its row in the menu
  std::string symbol, text;
  bool aktiv = false;
  std::function<void()> wahl;  // pressed while it is active: back to the hand
  bool merken = true;          // the group then stands for it
};

struct WerkzeugGruppe {
  std::string id, titel;
  std::vector<Werkzeug> werkzeuge;
  const Werkzeug* aktives() const;
  const Werkzeug* mit(const std::string& id) const;
};

// `befehl` runs a command of the editor: tools that need something first (a stamp, a picture) begin with one.
std::vector<WerkzeugGruppe> werkzeugGruppen(const std::shared_ptr<AnmerkungsSteuerung>& steuerung,
                                            const std::function<void(std::string_view id)>& befehl);
// The tool that a group's own button stands for: the active one, the last one chosen, or its first.
const Werkzeug& vorderes(const WerkzeugGruppe& gruppe, const AnmerkungsSteuerung& steuerung);
void werkzeugWaehlen(const WerkzeugGruppe& gruppe, const Werkzeug& werkzeug, AnmerkungsSteuerung& steuerung);

}  // namespace ostrel
