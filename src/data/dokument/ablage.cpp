#include "data/dokument/ablage.h"

#include <algorithm>
#include <set>

#include "data/dokument/pdf_bearbeitung.h"
#include "data/modell/anmerkungen/anmerkung_anordnen.h"
#include "data/modell/anmerkungen/auf_bild.h"
#include "data/modell/anmerkungen/mess_auswertung.h"
#include "data/modell/anmerkungen/stempel_makros.h"
#include "engine/seiteneinheit.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

constexpr double STUFE = 12;  // points between two pastes

struct Inhalt {
  std::vector<AnmerkungPtr> anmerkungen;
  Herkunftsseite herkunft;
  std::weak_ptr<PdfBearbeitung> quelle;
  std::set<std::string> gesehen;  // its layers that were shown when it was copied
  bool geschnitten = false;
  bool umzug = false;  // cut and not yet pasted: it is still the same annotation
} inhalt;

// Who takes back a cut has the annotations where they were: what is pasted then are copies.
void schnittPruefen() {
  const auto quelle = inhalt.quelle.lock();
  const auto weg = std::ranges::find(inhalt.anmerkungen, false, &Anmerkung::gesperrt);  // locked ones had stayed
  if (!inhalt.umzug || !quelle || weg == inhalt.anmerkungen.end()) return;
  for (const SeitenEintragPtr& e : quelle->eintraege())
    if (std::ranges::find(e->anmerkungen, *weg) != e->anmerkungen.end()) inhalt.umzug = false;
}

// Who cuts, pastes, takes that back and pastes elsewhere has the answers nowhere else.
bool beantwortet(const PdfBearbeitung& b, const Antwort& mit) {
  return std::ranges::any_of(b.eintraege(), [&](const SeitenEintragPtr& e) {
    return std::ranges::any_of(e->anmerkungen,
                               [&](const AnmerkungPtr& a) { return std::ranges::count(a->antworten, mit) > 0; });
  });
}

// What is larger than the page together keeps its shape as far as nothing lies beside the page. Marks for redaction
// would cover other words.
AnmerkungPtr inSicht(const AnmerkungPtr& a, const SeitenSicht& sicht) {
  if (a->punkte.empty() || a->art == AnmerkungsArt::schwaerzung) return a;
  const PdfPunkt weg = sicht.wegAufSeite(platzVon({a}));
  return a->verschoben(weg.x, weg.y);
}

std::vector<AnmerkungPtr> inEinheit(std::vector<AnmerkungPtr> was, const Herkunftsseite& von, double einheit) {
  if (von.einheit != einheit)
    for (AnmerkungPtr& a : was) a = a->transformiert(von.einheit / einheit, 0, 0);
  return was;
}

Herkunftsseite inEinheit(Herkunftsseite von, double einheit) {
  const double faktor = von.einheit / einheit;
  if (faktor == 1) return von;
  von.sicht.breite *= faktor;
  von.sicht.hoehe *= faktor;
  for (Messbereich& m : von.messbereiche) m = m.transformiert(faktor, 0, 0);
  von.einheit = einheit;
  return von;
}

// How far these have to go right and down so that none begins where one like it does: nobody would see or read both.
PdfPunkt freierPlatz(const std::vector<AnmerkungPtr>& neue, const std::vector<AnmerkungPtr>& da,
                     const SeitenSicht& sicht) {
  constexpr double genau = 1;
  const auto anfang = [](const AnmerkungPtr& a) { return a->punkte.empty() ? PdfPunkt() : a->punkte.front(); };
  const auto verdeckt = [&](PdfPunkt weg) {
    return std::ranges::any_of(neue, [&](const AnmerkungPtr& a) {
      const PdfPunkt ort = anfang(a) + weg;
      return std::ranges::any_of(
          da, [&](const AnmerkungPtr& b) { return b->art == a->art && abstand(anfang(b), ort) < genau; });
    });
  };
  const PdfRechteck platz = platzVon(neue);
  PdfPunkt weg;
  for (double stufe = STUFE; verdeckt(weg); stufe += STUFE) {
    const PdfPunkt schritt = sicht.versatz(stufe, stufe);
    const PdfPunkt weiter = schritt + sicht.wegAufSeite(platz.verschoben(schritt.x, schritt.y));
    if (abstand(weg, weiter) < genau) break;  // in the corner of the page
    weg = weiter;
  }
  return weg;
}

}  // namespace

Herkunftsseite herkunftVon(const PdfBearbeitung& b, int seite) {
  const SeitenEintrag& e = *b.eintraege().at(size_t(seite));
  return {sichtVon(*e.seite), e.messbereiche, punkteJeEinheit(e.seite)};
}

std::vector<AnmerkungPtr> gestapelt(const std::vector<AnmerkungPtr>& was, const PdfBearbeitung& b, int seite) {
  std::vector<AnmerkungPtr> aus;
  for (const AnmerkungPtr& a : b.eintraege().at(size_t(seite))->anmerkungen)
    if (std::ranges::find(was, a) != was.end()) aus.push_back(a);
  return aus;
}

std::vector<AnmerkungPtr> aufSeite(const std::vector<AnmerkungPtr>& was, const Herkunftsseite& von,
                                   const PdfBearbeitung& nach, int seite, std::optional<ObereEcke> ecke) {
  const Herkunftsseite dort = herkunftVon(nach, seite);
  if (von.einheit != dort.einheit)
    return aufSeite(inEinheit(was, von, dort.einheit), inEinheit(von, dort.einheit), nach, seite, ecke);
  std::vector<AnmerkungPtr> aus = sammelAnpassen(was, dort.sicht, von.sicht);
  if (ecke && !aus.empty()) {
    const PdfRechteck r = platzVon(aus);
    PdfPunkt weg = ecke->ort - rahmenPunkt(r, ecke->drehung, 0, 0);
    weg = weg + dort.sicht.wegAufSeite(r.verschoben(weg.x, weg.y));
    for (AnmerkungPtr& a : aus) a = a->verschoben(weg.x, weg.y);
  }
  for (size_t i = 0; i < aus.size(); ++i) {
    const AnmerkungPtr a = inSicht(aus[i], dort.sicht);
    const AnmerkungPtr gemessen =
        mitSeinemBild(*was[i], was) ? a : umgemessen(*was[i], a, von.messbereiche, dort.messbereiche);
    aus[i] = mitWertAufSeite(gemessen, dort.sicht);
    if (AnmerkungPtr stempel = mitSeite(*aus[i], seite + 1)) aus[i] = std::move(stempel);
  }
  return aus;
}

std::vector<AnmerkungPtr> angekommen(const std::vector<AnmerkungPtr>& alte, std::vector<AnmerkungPtr> neue,
                                     const Herkunftsseite& hier) {
  if (neue == alte) return neue;
  // Marks on text and locked ones stay where they are, but copies of them were dragged.
  const auto frei = [&](size_t i) { return neue[i] != alte[i] || beweglich(*neue[i]); };
  std::vector<AnmerkungPtr> freie;
  for (size_t i = 0; i < neue.size(); ++i)
    if (frei(i)) freie.push_back(neue[i]);
  const PdfPunkt weg = hier.sicht.wegAufSeite(platzVon(freie));
  for (size_t i = 0; i < neue.size(); ++i)
    if (frei(i) && (neue[i] != alte[i] || weg != PdfPunkt()))  // who was not moved was not changed
      neue[i] = inSicht(neue[i]->verschoben(weg.x, weg.y), hier.sicht);
  const std::vector<Messbereich> bereiche = mitBildern(hier.messbereiche, alte, neue);
  for (size_t i = 0; i < neue.size(); ++i)
    if (neue[i] != alte[i])
      neue[i] = mitWertAufSeite(umgemessen(*alte[i], neue[i], hier.messbereiche, bereiche), hier.sicht);
  return neue;
}

bool passtAuf(const std::vector<AnmerkungPtr>& was, const SeitenSicht& von, const SeitenSicht& nach) {
  constexpr double spiel = 1;
  const SichtRahmen r = von.rahmen(platzVon(was)), blatt = nach.ganz();
  return was.size() < 2 || (r.breite <= blatt.breite + spiel && r.hoehe <= blatt.hoehe + spiel);
}

bool wirdZuGross(const std::vector<AnmerkungPtr>& alte, const std::vector<AnmerkungPtr>& neue,
                 const SeitenSicht& sicht) {
  return passtAuf(alte, sicht, sicht) && !passtAuf(neue, sicht, sicht);
}

std::string amRandText() {
  return tr("Zusammen sind sie größer als die Seite: Was daneben läge, steht jetzt an ihrem Rand");
}

bool AnmerkungsAblage::passt(const Dokument& ziel, int seite) {
  const Herkunftsseite dort = herkunftVon(*ziel, seite);
  return passtAuf(inEinheit(inhalt.anmerkungen, inhalt.herkunft, dort.einheit),
                  inEinheit(inhalt.herkunft, dort.einheit).sicht, dort.sicht);
}

bool AnmerkungsAblage::leer() { return inhalt.anmerkungen.empty(); }

void AnmerkungsAblage::setzen(const std::vector<AnmerkungPtr>& anmerkungen, const Dokument& quelle, int seite,
                              bool ausgeschnitten) {
  std::set<std::string> gesehen;
  for (const AnmerkungPtr& a : anmerkungen)
    if (quelle->ebeneSichtbar(a->ebene)) gesehen.insert(a->ebene);
  inhalt = {anmerkungen, herkunftVon(*quelle, seite), quelle, std::move(gesehen), ausgeschnitten, ausgeschnitten};
}

std::vector<AnmerkungPtr> AnmerkungsAblage::holen(const Dokument& ziel, int seite, std::optional<ObereEcke> ecke) {
  schnittPruefen();
  std::vector<AnmerkungPtr> aus = aufSeite(inhalt.anmerkungen, inhalt.herkunft, *ziel, seite, ecke);
  const bool hier = inhalt.quelle.lock() == ziel;
  // What was said goes along into another version of the document, but not to a copy beside the original.
  const bool umzug = std::exchange(inhalt.umzug, false);
  const auto alsKopie = [&](const AnmerkungPtr& a) {
    if (!hier) return a->kopie([](AnmerkungsDaten& k) { k.name.clear(); });
    const bool nurHier = inhalt.geschnitten && !a->antworten.empty() && !beantwortet(*ziel, a->antworten[0]);
    return nurHier ? a : ohneAntworten(a);
  };
  if (!umzug) std::ranges::transform(aus, aus.begin(), alsKopie);
  for (AnmerkungPtr& a : aus)  // a layer of this name may be hidden here: nobody would see what was pasted
    if (inhalt.gesehen.contains(a->ebene) && !ziel->ebeneSichtbar(a->ebene))
      a = a->kopie([](AnmerkungsDaten& k) { k.ebene.clear(); });
  if (ecke || umzug) return aus;  // what was cut lies where it was, also beside locked things that had stayed
  const auto [sicht, bereiche, _] = herkunftVon(*ziel, seite);
  std::vector<AnmerkungPtr> da = ziel->eintraege().at(size_t(seite))->anmerkungen;
  std::erase_if(da, [&](const AnmerkungPtr& a) { return !ziel->ebeneSichtbar(a->ebene); });
  const PdfPunkt weg = freierPlatz(aus, da, sicht);
  if (weg == PdfPunkt()) return aus;
  const std::vector<AnmerkungPtr> vorher = aus;
  for (AnmerkungPtr& a : aus) {
    const AnmerkungPtr neu = a->verschoben(weg.x, weg.y);
    a = mitSeinemBild(*a, vorher) ? neu : umgemessen(*a, neu, bereiche, bereiche);
  }
  return aus;
}

}  // namespace ostrel
