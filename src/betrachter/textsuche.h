// Finds text in the pages of a viewer, also across line ends, and shows the hits there. Hold it by shared_ptr and give
// it to the viewer's node (`BetrachterArt::suche`). When another document is shown, call `starten` again.
#pragma once
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "betrachter/steuerung.h"
#include "engine/seitentext.h"
#include "grund/melder.h"
#include "grund/schreibweisen.h"

namespace ostrel {

class TextSuche : public std::enable_shared_from_this<TextSuche> {
 public:
  explicit TextSuche(BetrachterSteuerung steuerung) : _steuerung(std::move(steuerung)) {}

  void starten(std::string text, Suchart art = {}, bool zumErsten = true);
  void zuruecksetzen();  // no hits

  const std::string& begriff() const { return _begriff; }  // as it was typed
  bool laeuft() const { return _laeuft; }
  Aufgabe<> abwarten();                                                      // until all pages have been searched
  const std::vector<PdfPageTextRange>& treffer() const { return _treffer; }  // in the order of the pages
  // Hits may begin on one page and end on the next, or in the next line of a cell: `anfang` is one of `treffer`.
  struct Geteilter {
    PdfPageTextRange anfang, rest;
    std::u16string text;
  };
  const std::multimap<int, Geteilter>& geteilte() const { return _geteilte; }  // by the page of `rest`
  // What lies on the pages and is no text of theirs, such as typed words and filled-in fields; asked for each page.
  std::function<std::vector<std::shared_ptr<const PdfPageText>>(int seite)> darauf;
  static std::shared_ptr<const PdfPageText> liegend(int seite, const std::string& text, const PdfRechteck& ort);
  bool liegtDarauf(const PdfPageTextRange& treffer) const { return _liegende.contains(treffer.pageText); }
  const std::set<int>& ungelesene() const { return _ungelesene; }  // pages whose text could not be read
  const std::set<int>& textarme() const { return _textarme; }  // pages with hardly any: they may be pictures of it
  // Where the term only stands in another spelling than it was typed in.
  const std::set<int>& andereAkzente() const { return _andereAkzente; }
  std::optional<int> aktuell() const { return _aktuell; }
  void gehZu(int treffer);
  std::pair<int, int> auf(int seite) const;  // the hits on this page (from 0): first and one after the last
  [[nodiscard]] Abo hoeren(std::function<void()> f) { return _melder.hoeren(std::move(f)); }

 private:
  void leeren();
  void geaendert();
  using Seitentext = std::shared_ptr<const PdfPageText>;
  Aufgabe<> suchen(Suchbegriff begriff, AndereSchreibweisen andere, bool zumErsten, int lauf);
  std::vector<PdfPageTextRange> aufliegende(int seite, const Suchbegriff& begriff);
  void dazu(std::vector<PdfPageTextRange> neue, bool& zumErsten);  // of one page, in its order

  BetrachterSteuerung _steuerung;
  std::string _begriff{};
  std::vector<PdfPageTextRange> _treffer;
  std::multimap<int, Geteilter> _geteilte;
  std::set<int> _ungelesene, _textarme, _andereAkzente;
  std::set<Seitentext> _liegende;  // in which there are hits
  std::optional<int> _aktuell;
  bool _laeuft = false;
  int _lauf = 0;
  double _gemeldet = 0;
  Melder _melder;
};

}  // namespace ostrel
