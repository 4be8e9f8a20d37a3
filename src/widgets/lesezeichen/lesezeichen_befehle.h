// The commands on bookmarks: new ones, order and levels, colours, targets, clipboard, folding. The tree is changed as a
// whole and written with the next save.
#pragma once
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "widgets/kern/editor_kontext.h"

namespace ostrel {

struct LesezeichenOrt {
  std::optional<int> seite{};  // none: the current one
  std::optional<double> oben{};
  std::optional<std::string> titel{};
};

class LesezeichenBefehle : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;

  const std::set<int>& eingeklappt() const { return _eingeklappt; }  // bookmarks whose children are hidden

  Aufgabe<> neu(LesezeichenOrt ort = {});  // asks for its title
  Aufgabe<> ausTextmarken(int seite, std::vector<AnmerkungPtr> anmerkungen);
  Aufgabe<> ueberschriftenUebernehmen();
  // One row of a bookmark's menu: "springen", "neu", "ausschneiden", "kopieren", "einfuegen", "umbenennen", "stil",
  // "hierher", "aus_auswahl", "einruecken", "ausruecken", "hoch", "runter", "loeschen", "ohne_unterpunkte",
  // "nur_unterpunkte", "alle_aus", "alle_ein", "ungueltig"; or "umschalten" for its fold.
  Aufgabe<> ausfuehren(std::string id, InhaltsEintrag eintrag);
  void setzen(std::vector<Lesezeichen> baum);
  Aufgabe<> aendern(std::function<Aufgabe<>()> aenderung);  // the document makes them itself

  void start() override;
  void geaendert(const SeitenStand& vorher) override;
  std::vector<Befehl> befehle() override;  // on all bookmarks

 private:
  void klappStandHolen();
  void klappStandLaden(const std::vector<Lesezeichen>& baum);
  void klappStandMerken(size_t anzahl);
  void falten(const std::string& id, int a, const std::vector<Lesezeichen>& baum);
  void naechstesUngueltiges(size_t a, const std::vector<Lesezeichen>& baum);
  bool ordnen(const std::string& id, size_t a, std::vector<Lesezeichen>& baum);
  Aufgabe<std::optional<Lesezeichen>> bearbeitet(std::string id, Lesezeichen l);
  Aufgabe<> neuHinter(size_t a);
  Aufgabe<> sortieren(bool nachTitel);
  Aufgabe<> ausMarkierungen();

  std::set<int> _eingeklappt;
  int _stand = 0;  // of the bookmarks that they belong to
};

}  // namespace ostrel
