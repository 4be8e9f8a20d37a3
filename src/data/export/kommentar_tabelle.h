// The comments and measured values of a document as lists: tables for spreadsheets (CSV) and for paper (PDF).
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "data/dokument/seiten_eintrag.h"

namespace ostrel {

std::string artName(AnmerkungsArt art);                                     // translated
std::string anmerkungsInhalt(const Anmerkung& a, const PdfPagePtr& seite);  // what it says, in one line for a list

struct KommentarZeile {
  int seite = 1;
  std::string art{}, autor{}, inhalt{};
  std::string status{};  // German label; empty: none
  std::vector<Antwort> antworten{};
};
std::vector<KommentarZeile> kommentarListe(const SeitenListe& seiten);
std::string kommentareAlsCsv(const std::vector<KommentarZeile>& zeilen);
Bytes kommentareAlsPdf(const std::vector<KommentarZeile>& zeilen, const std::string& name);

struct Messwert {
  std::string art{}, autor{}, bezeichnung{}, einheit{};
  std::optional<double> massstab{};
  int seite = 1;
  double wert = 0;
  int stellen = 2;  // more where the measurement itself shows more
};
std::vector<Messwert> messwerteListe(const SeitenListe& seiten);
std::string messwerteAlsCsv(const std::vector<Messwert>& werte);

}  // namespace ostrel
