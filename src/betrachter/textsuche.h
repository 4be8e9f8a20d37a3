// Finds text in the pages of a viewer, also across line ends, and shows the hits there. Hold it by shared_ptr and give
// it to the viewer's node (`BetrachterArt::suche`). When another document is shown, call `starten` again.
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "betrachter/steuerung.h"
#include "engine/seitentext.h"
#include "grund/melder.h"
#include "grund/muster.h"

namespace ostrel {

class TextSuche : public std::enable_shared_from_this<TextSuche> {
 public:
  explicit TextSuche(BetrachterSteuerung steuerung) : _steuerung(std::move(steuerung)) {}

  void starten(std::string text, bool grossKleinEgal = true, bool zumErsten = true);
  void starten(std::shared_ptr<const Muster> muster, bool zumErsten = true);
  void zuruecksetzen();  // no hits

  bool laeuft() const { return _laeuft; }
  const std::vector<PdfPageTextRange>& treffer() const { return _treffer; }  // in the order of the pages
  std::optional<int> aktuell() const { return _aktuell; }
  void gehZu(int treffer);
  std::pair<int, int> auf(int seite) const;  // the hits on this page (from 0): first and one after the last
  [[nodiscard]] Abo hoeren(std::function<void()> f) { return _melder.hoeren(std::move(f)); }

 private:
  using Stellen = std::vector<std::pair<int, int>>;
  using Finder = std::function<Stellen(const std::u16string& seitentext)>;
  void leeren();
  void geaendert();
  void beginnen(Finder finder, bool zumErsten);
  Aufgabe<> suchen(Finder finder, bool zumErsten, int lauf);

  BetrachterSteuerung _steuerung;
  std::vector<PdfPageTextRange> _treffer;
  std::optional<int> _aktuell;
  bool _laeuft = false;
  int _lauf = 0;
  Melder _melder;
};

}  // namespace ostrel
