#include "data/dokument/ablage.h"

#include "data/dokument/pdf_bearbeitung.h"
#include "data/modell/anmerkungen/anmerkung_anordnen.h"

namespace ostrel {
namespace {

constexpr double STUFE = 12;  // points between two pastes

struct Inhalt {
  std::vector<AnmerkungPtr> anmerkungen;
  SeitenSicht sicht;
  std::weak_ptr<PdfBearbeitung> quelle;
  int64_t kennung = 0, blatt = 0;  // of the page, as long as none took its place
  int stufe = 0;                   // of the next paste there
  bool umzug = false;              // cut and not yet pasted: it is still the same annotation
} inhalt;

SeitenSicht sichtVon(const PdfBearbeitung& b, int seite) { return sichtVon(*b.eintraege().at(size_t(seite))->seite); }

}  // namespace

bool AnmerkungsAblage::leer() { return inhalt.anmerkungen.empty(); }

void AnmerkungsAblage::setzen(const std::vector<AnmerkungPtr>& anmerkungen, const Dokument& quelle, int seite,
                              bool ausgeschnitten) {
  const SeitenSicht sicht = sichtVon(*quelle, seite);
  const SeitenEintrag& e = *quelle->eintraege().at(size_t(seite));
  inhalt = {sammelAnpassen(anmerkungen, sicht, sicht), sicht, quelle, e.kennung, e.blatt, ausgeschnitten ? 0 : 1,
            ausgeschnitten};
}

std::vector<AnmerkungPtr> AnmerkungsAblage::holen(const Dokument& ziel, int seite) {
  const SeitenSicht sicht = sichtVon(*ziel, seite);
  std::vector<AnmerkungPtr> aus = sammelAnpassen(inhalt.anmerkungen, sicht, inhalt.sicht);
  const bool hier = inhalt.quelle.lock() == ziel;
  // What was said goes along into another version of the document, but not to a copy beside the original.
  if (!std::exchange(inhalt.umzug, false))
    for (AnmerkungPtr& a : aus)
      a = hier ? ohneAntworten(a) : a->kopie([](AnmerkungsDaten& k) { k.name.clear(); });
  const SeitenEintrag& e = *ziel->eintraege().at(size_t(seite));
  if (!hier || inhalt.kennung != e.kennung || inhalt.blatt != e.blatt) return aus;
  const double stufe = STUFE * inhalt.stufe++;
  const PdfPunkt weg = sicht.versatz(stufe, stufe);
  for (AnmerkungPtr& a : aus) a = a->verschoben(weg.x, weg.y);
  return aus;
}

}  // namespace ostrel
