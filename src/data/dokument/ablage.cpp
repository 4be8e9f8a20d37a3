#include "data/dokument/ablage.h"

#include "data/dokument/pdf_bearbeitung.h"
#include "data/modell/anmerkungen/anmerkung_anordnen.h"
#include "data/modell/anmerkungen/mess_auswertung.h"
#include "data/modell/anmerkungen/stempel_makros.h"

namespace ostrel {
namespace {

constexpr double STUFE = 12;  // points between two pastes

struct Inhalt {
  std::vector<AnmerkungPtr> anmerkungen;
  Herkunftsseite herkunft;
  std::weak_ptr<PdfBearbeitung> quelle;
  int64_t kennung = 0, blatt = 0;  // of the page, as long as none took its place
  int stufe = 0;                   // of the next paste there
  bool umzug = false;              // cut and not yet pasted: it is still the same annotation
} inhalt;

}  // namespace

Herkunftsseite herkunftVon(const PdfBearbeitung& b, int seite) {
  const SeitenEintrag& e = *b.eintraege().at(size_t(seite));
  return {sichtVon(*e.seite), e.messbereiche};
}

std::vector<AnmerkungPtr> aufSeite(const std::vector<AnmerkungPtr>& was, const Herkunftsseite& von,
                                   const PdfBearbeitung& nach, int seite, std::optional<PdfPunkt> ecke) {
  const Herkunftsseite dort = herkunftVon(nach, seite);
  std::vector<AnmerkungPtr> aus = sammelAnpassen(was, dort.sicht, von.sicht);
  if (ecke && !aus.empty()) {
    const PdfRechteck r = platzVon(aus);
    PdfPunkt weg = *ecke - rahmenPunkt(r, dort.sicht.drehung, 0, 0);
    weg = weg + dort.sicht.wegAufSeite(r.verschoben(weg.x, weg.y));
    for (AnmerkungPtr& a : aus) a = a->verschoben(weg.x, weg.y);
  }
  for (size_t i = 0; i < aus.size(); ++i) {
    aus[i] = umgemessen(*was[i], aus[i], von.messbereiche, dort.messbereiche);
    if (AnmerkungPtr stempel = mitSeite(*aus[i], seite + 1)) aus[i] = std::move(stempel);
  }
  return aus;
}

bool AnmerkungsAblage::leer() { return inhalt.anmerkungen.empty(); }

void AnmerkungsAblage::setzen(const std::vector<AnmerkungPtr>& anmerkungen, const Dokument& quelle, int seite,
                              bool ausgeschnitten) {
  const SeitenEintrag& e = *quelle->eintraege().at(size_t(seite));
  inhalt = {anmerkungen, herkunftVon(*quelle, seite), quelle, e.kennung, e.blatt, ausgeschnitten ? 0 : 1, ausgeschnitten};
}

std::vector<AnmerkungPtr> AnmerkungsAblage::holen(const Dokument& ziel, int seite, std::optional<PdfPunkt> ecke) {
  std::vector<AnmerkungPtr> aus = aufSeite(inhalt.anmerkungen, inhalt.herkunft, *ziel, seite, ecke);
  const bool hier = inhalt.quelle.lock() == ziel;
  // What was said goes along into another version of the document, but not to a copy beside the original.
  if (!std::exchange(inhalt.umzug, false))
    for (AnmerkungPtr& a : aus)
      a = hier ? ohneAntworten(a) : a->kopie([](AnmerkungsDaten& k) { k.name.clear(); });
  const SeitenEintrag& e = *ziel->eintraege().at(size_t(seite));
  if (ecke || !hier || inhalt.kennung != e.kennung || inhalt.blatt != e.blatt) return aus;
  const SeitenSicht sicht = herkunftVon(*ziel, seite).sicht;
  const double stufe = STUFE * inhalt.stufe++;
  const PdfPunkt schritt = sicht.versatz(stufe, stufe);
  const PdfPunkt weg = schritt + sicht.wegAufSeite(platzVon(aus).verschoben(schritt.x, schritt.y));
  for (AnmerkungPtr& a : aus) a = a->verschoben(weg.x, weg.y);
  return aus;
}

}  // namespace ostrel
