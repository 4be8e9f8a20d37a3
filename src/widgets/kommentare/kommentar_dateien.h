// Comments and measured values leave the document and come back: XFDF and FDF, CSV, a printed list, a summary.
#pragma once
#include <string>
#include <vector>

#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class KommentarDateien : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  std::vector<Befehl> befehle() override;

  enum class Format { xfdf, fdf, csv };
  // Only these comments of one page; their page keeps its number.
  Aufgabe<> auswahlExportieren(int seite, std::vector<AnmerkungPtr> anmerkungen, Format format);
  Aufgabe<> einlesen();
  Aufgabe<> zusammenfassen();
  Aufgabe<> messwerte();

 private:
  bool sichtbar(const Anmerkung& anmerkung) const;  // in the window
  Aufgabe<> alleAusgeben(std::string name, Format format);
  Aufgabe<> ausgeben(SeitenListe seiten, std::string name, Format format);
  Aufgabe<> alsPdf();
  Aufgabe<> lesen(Bytes datei);
  Aufgabe<std::vector<PdfPunkt>> ursprunge() const;
  std::vector<AnmerkungPtr> mitZeiten(std::vector<AnmerkungPtr> anmerkungen) const;
  // To be told with a list of comments or measurements.
  std::string davonVersteckt(const SeitenListe& seiten, bool nurMessungen = false) const;
};

}  // namespace ostrel
