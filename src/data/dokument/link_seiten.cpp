/*
 * Translates between the page label people type and the one-based sheet number, and returns the
 * text unchanged wherever no page answers to it.
 */
#include "data/dokument/link_seiten.h"

#include "data/dokument/seiten_auswahl.h"
#include "grund/zahl.h"

namespace ostrel {

std::string mitBlattnummer(const PdfBearbeitung& b, const std::string& eingabe) {
  if (b.seitenzahl() == 0 || !b.beschriftungVon(0)) return eingabe;
  Beschriftungen namen;
  for (int i = 0; i < b.seitenzahl(); ++i) namen.push_back(b.beschriftungVon(i));
  const auto seite = seiteZuEingabe(eingabe, namen);
  return seite ? std::to_string(*seite + 1) : eingabe;
}

std::string mitSeitenname(const SeitenListe& seiten, const std::string& blattnummer) {
  const auto n = ganzLesen(blattnummer);
  // With 3 pages, "3" reads entry 2, while "0", "4" and "abc" come back as they were.
  if (!n || *n < 1 || *n > int64_t(seiten.size())) return blattnummer;
  return seiten[size_t(*n) - 1]->beschriftung.value_or(blattnummer);
}

}  // namespace ostrel
