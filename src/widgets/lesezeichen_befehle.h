// The commands on bookmarks: new ones, order and levels, colours, targets, clipboard, folding. The tree is changed as a
// whole and written with the next save; undo does not concern it.
#pragma once
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "widgets/editor_kontext.h"

namespace ostrel {

class LesezeichenBefehle : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;

  const std::set<int>& eingeklappt() const { return _eingeklappt; }  // bookmarks whose children are hidden

  struct Neu {
    std::optional<int> seite{};  // none: the current one
    std::optional<double> oben{};
    std::optional<std::string> titel{};
  };
  Aufgabe<> neu(Neu wo = {});
  Aufgabe<> ueberschriftenUebernehmen();
  Aufgabe<> aktion(std::string id, InhaltsEintrag eintrag);  // a row of the bookmark's menu
  Aufgabe<> setzen(std::vector<Lesezeichen> baum);

  void start() override;
  std::vector<Befehl> befehle() override;  // "lesezeichen_…": the rows of the menu for all bookmarks

 private:
  void klappStandLaden(const std::vector<Lesezeichen>& baum);
  void klappStandMerken(size_t anzahl);
  std::optional<int> seiteVon(const Lesezeichen& l) const;

  std::set<int> _eingeklappt;
};

}  // namespace ostrel
