// Search in the open document: the bar with its hits, and the row for replacing below it, which is offered as soon as
// the commands "ersetzen_einzeln" and "ersetzen_alle" exist.
#pragma once
#include "betrachter/textsuche.h"
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

struct ErsetzenOptionen : Suchart {
  bool seitentext = true, lesezeichen = true, kommentare = true, felder = true;  // where texts are replaced
  bool operator==(const ErsetzenOptionen&) const = default;
};

class EditorSuche : public EditorTeil {
 public:
  explicit EditorSuche(EditorPtr editor);

  void zeigen();
  void suchenNach(std::string text);  // opens the bar with this term
  void mitErsetzenZeigen();
  void schliessen();
  bool offen() const { return _offen; }
  bool ersetzenOffen() const { return _ersetzenOffen; }
  void ersetzenSchliessen();

  void suchen(bool zumErsten = true);  // what the field says
  void springen(bool zurueck);
  void optionenSetzen(ErsetzenOptionen neu);

  size_t mindestens() const { return _ersetzenOffen ? 1 : 2; }  // characters: "€" can be replaced
  std::optional<Suchbegriff> gesucht() const;                   // what the field says; nothing when that is too short
  std::string ersatztext() const;                               // what takes its place
  bool aktuell() const;  // all hits are found, in the pages as they are shown now

  const TextSteuerung text, ersatz;
  const FokusGriff fokus, ersatzFokus;
  const ErsetzenOptionen& optionen() const { return _optionen; }
  const std::shared_ptr<TextSuche>& treffer() const { return e->suche; }
  std::optional<int> wartenderTreffer;  // after a replacement: the hit to go to once the page is there again
  std::set<int> ungelesene() const;     // pages of which nobody knows what they say
  EditorKontext& editor() const { return *e; }

  void start() override;
  void ende() override;
  void geaendert(const SeitenStand& vorher) override;
  Knoten bauen(EditorPlatz platz) override;
  std::vector<Befehl> befehle() override;
  bool geste(Geste geste) override;

 private:
  void ortMerken();
  Aufgabe<> bilderFinden();

  bool _offen = false, _ersetzenOffen = false, _gemerkt = false;
  ErsetzenOptionen _optionen;
  std::vector<PdfPagePtr> _gesuchteSeiten, _angeseheneSeiten;
  std::set<int> _bilder;  // scans, photos and unreadable fonts among the latter
  Abo _abo, _seitenAbo;
};

}  // namespace ostrel
