#include "data/dokument/ablage.h"

#include "data/dokument/pdf_bearbeitung.h"
#include "data/modell/anmerkungen/anmerkung_anordnen.h"

namespace ostrel {
namespace {

constexpr double STUFE = 12;  // points between two pastes

struct Inhalt {
  std::vector<AnmerkungPtr> anmerkungen;
  BlattGroesse blatt;
  std::weak_ptr<PdfBearbeitung> quelle;
  int seite = -1;
  int stufe = 0;  // of the next paste on the same page
} inhalt;

BlattGroesse blattVon(const PdfBearbeitung& b, int seite) {
  const Seitenmasse m = ungedrehteGroesse(*b.eintraege().at(size_t(seite))->seite);
  return {m.breite, m.hoehe};
}

}  // namespace

bool AnmerkungsAblage::leer() { return inhalt.anmerkungen.empty(); }

void AnmerkungsAblage::setzen(const std::vector<AnmerkungPtr>& anmerkungen, const Dokument& quelle, int seite,
                              bool ausgeschnitten) {
  const BlattGroesse blatt = blattVon(*quelle, seite);
  inhalt = {sammelAnpassen(anmerkungen, blatt, blatt), blatt, quelle, seite, ausgeschnitten ? 0 : 1};
}

std::vector<AnmerkungPtr> AnmerkungsAblage::holen(const Dokument& ziel, int seite) {
  std::vector<AnmerkungPtr> aus = sammelAnpassen(inhalt.anmerkungen, blattVon(*ziel, seite), inhalt.blatt);
  if (inhalt.quelle.lock() != ziel || inhalt.seite != seite) return aus;
  const SichtAchsen sicht = sichtAchsen(int(ziel->eintraege()[size_t(seite)]->seite->rotation()));
  const PdfPunkt weg = (sicht.x + sicht.y) * (STUFE * inhalt.stufe++);
  for (AnmerkungPtr& a : aus) a = a->verschoben(weg.x, weg.y);
  return aus;
}

}  // namespace ostrel
