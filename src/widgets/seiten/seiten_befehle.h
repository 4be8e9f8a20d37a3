// The commands that change which pages there are and in which order, the clipboard for pages, and their labels. All of
// them get their pages as an argument.
#pragma once
#include <functional>
#include <map>
#include <optional>

#include "widgets/kern/editor_kontext.h"
#include "widgets/seiten/seiten_dialoge.h"

namespace ostrel {

class SeitenBefehle : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;

  void loeschen(SeitenWahl seiten);
  void drehen(SeitenWahl seiten, DrehRichtung richtung);
  void umkehren(SeitenWahl seiten);  // fewer than two: all pages
  void tauschen(SeitenWahl seiten);
  void duplizieren(SeitenWahl seiten);
  Aufgabe<> tauschenMit(int seite);  // asks for the other one
  Aufgabe<> bereich(BereichsAktion aktion, int aktuelle);
  Aufgabe<> aufteilen(SeitenWahl seiten);
  Aufgabe<> leereSeite(std::optional<int> nach);  // none: at the end
  Aufgabe<> ausDatei(std::optional<int> nach);
  Aufgabe<> ersetzen(SeitenWahl seiten);
  Aufgabe<> extrahieren(SeitenWahl seiten);
  // `zuschnitt` of a single page; the new document holds nothing of the rest.
  Aufgabe<> alsNeuesDokument(SeitenWahl seiten, std::optional<PdfRechteck> zuschnitt = {});
  Aufgabe<> inAblage(SeitenWahl seiten, bool ausschneiden);
  Aufgabe<> ausAblage(std::optional<int> nach);
  static bool ablageLeer();
  static int heimatlose();                    // pages that were cut, and are in no document and no file any more
  Aufgabe<> beschriftung(SeitenWahl seiten);  // from the first to the last of them
  Aufgabe<> umbenennen(int seite);
  Aufgabe<> eigenschaften(int seite);
  void anmerkungenWaehlen(int seite, const std::function<bool(const Anmerkung&)>& test);

  void start() override;
  void ende() override;
  std::vector<Befehl> befehle() override;
  bool geste(Geste geste) override;

 private:
  std::map<int, std::vector<FormFeldPtr>> verloreneFelder(const SeitenListe& alte, int ab, int anzahl) const;
  void mitRueckgaengig(std::string text);
};

}  // namespace ostrel
