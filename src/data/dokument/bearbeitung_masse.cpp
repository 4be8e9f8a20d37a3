// Splits, crops and resizes pages, and records what every save adds to them: headers, backgrounds, measuring scales.
#include <algorithm>
#include <cmath>

#include "data/dokument/bearbeitung_innen.h"
#include "data/modell/anmerkungen/mess_auswertung.h"
#include "data/seiteninhalt/lauf/seiten_inhalt.h"
#include "data/seiteninhalt/seiten/fruehere_zusaetze.h"
#include "engine/seiteneinheit.h"

namespace ostrel {

namespace {

// In points: the page has no unit of its own any more.
std::optional<SeitenGroesse> groesseFuer(const PdfPagePtr& seite, double breite, double hoehe, double ax = 0.5,
                                         double ay = 0.5, bool skalieren = true) {
  // Works on the page as it is without its rotation, while the wanted size and the alignment are
  // meant as seen. On a quarter turn width and height therefore change places.
  const Seitenmasse m = ungedrehteGroesse(*seite);
  const int r = int(seite->rotation());
  if (r % 2) std::swap(breite, hoehe);
  // No value for an empty page or a target below 10 in either direction. Callers then leave the
  // page out of what is written.
  if (!(m.breite > 0 && m.hoehe > 0 && breite >= 10 && hoehe >= 10)) return std::nullopt;
  // Scaling fits the whole page in and keeps its proportions. Without scaling the factor only
  // turns the page's own units into points, so that its content keeps its size on paper.
  const double f = skalieren ? std::min(breite / m.breite, hoehe / m.hoehe) : punkteJeEinheit(seite);
  // The space left over is shared out by the alignment, turned into the content's directions. 400
  // x 800 points centred on 800 x 800: the factor is min(2, 1) = 1, 400 are left over in width,
  // and the content moves by 200. The shift is negative where an unscaled page is larger than the
  // target.
  const PdfPunkt lage = sichtbarZuInhalt(ax, ay, {1, 1}, r);
  return SeitenGroesse{breite, hoehe, f, (breite - m.breite * f) * lage.x, (hoehe - m.hoehe * f) * lage.y};
}

// Paper stays where content was cut away: some programs show what lies outside of a page's visible part.
const SchwaerzStil PAPIER{.farbe = 0xFFFFFFFF};

// Leaves what lies in the box. What is drawn across a cut stays on both sides, as the page's own lines do.
void nurIn(const PdfRechteck& box, SeitenDaten& d) {
  // Touching the box is enough here, so a comment across a cut is kept in each part that it
  // reaches. Fields go by their centre instead.
  std::erase_if(d.anmerkungen, [&](const AnmerkungPtr& k) { return !box.schneidet(k->umriss()); });
  std::erase_if(d.felder, [&](const FormFeldPtr& f) {
    const bool weg = !box.enthaelt(f->rechteck.mitte());
    // A field that is not new has to be noted as removed as well, not only dropped from the list.
    if (weg && !f->neu) d.entfernteFelder.push_back(f);
    return weg;
  });
}

// Only pages that got an entry are written anew. The keys must be taken before the options are
// moved away.
template <class T>
std::vector<int> schluessel(const std::map<int, T>& map) {
  std::vector<int> aus;
  for (const auto& [seite, wert] : map) aus.push_back(seite);
  return aus;
}

}  // namespace

// Cuts at given fractions take precedence over the grid of columns and rows.
Aufgabe<> PdfBearbeitung::seitenAufteilen(SeitenWahl seiten, Aufteilung a) {
  const bool schnitte = !a.xAnteile.empty() || !a.yAnteile.empty();
  // A grid of one cell divides nothing. The empty list still gives the caller a task to wait for.
  if (!schnitte && a.spalten * a.zeilen <= 1) return _i->neuBauen({}, {});
  SeitenListe alte;
  SchreibOptionen o{.schwaerzStil = SchwaerzStil{.farbe = PAPIER.farbe, .teilung = true}};
  std::vector<std::vector<PdfRechteck>> boxen;  // by page
  // Counts parts across all pages, since `neuBauen` wants its maps keyed by what is written. With
  // two pages of two parts each, the second page has 2 and 3. `boxen` is indexed by page instead.
  int teile = 0;
  for (const int i : seiten) {
    // Skipped before anything is appended, so that `alte` and `boxen` stay equally long and in the
    // same order.
    if (i < 0 || i >= seitenzahl()) continue;
    const SeitenEintragPtr& e = alte.emplace_back(eintraege()[size_t(i)]);
    const Seitenmasse m = ungedrehteGroesse(*e->seite);
    const int r = int(e->seite->rotation());
    boxen.push_back(schnitte ? schnittBoxen(m, r, a.xAnteile, a.yAnteile) : teilBoxen(m, r, a.spalten, a.zeilen));
    for (const PdfRechteck& box : boxen.back()) {
      o.zuschnitt[teile] = box;
      // A box that covers the whole page has nothing outside and gets no entry.
      if (auto aussen = aussenFlaechen(m, box); a.inhaltEntfernen && !aussen.empty())
        o.schwaerzung[teile] = std::move(aussen);
      ++teile;
    }
  }
  // Holds its own copy of the boxes: this function has returned by the time the task goes on.
  const auto geteilt = [boxen](const SeitenEintragPtr& e, int i) {
    SeitenListe liste;
    for (const PdfRechteck& box : boxen[size_t(i)])
      liste.push_back(e->mit([&](SeitenDaten& d) {
        nurIn(box, d);
        // The part is made before it is appended, so the list is empty for the first one alone.
        // That one keeps the page's number and label; the others need a new number, and no label,
        // or both would occur twice.
        if (liste.empty()) return;
        d.kennung = neueKennung();
        d.beschriftung.reset();
      }));
    return liste;
  };
  return _i->neuBauen(std::move(alte), std::move(o), {.teile = geteilt});
}

Aufgabe<int> PdfBearbeitung::zuschneiden(SeitenWahl seiten, std::map<int, PdfRechteck> boxen,
                                         std::optional<Raender> rand, bool restEntfernen) {
  // A page's own box goes before the common margin; a page with neither is left as it is.
  SchreibOptionen o;
  for (const int i : seiten) {
    const PdfPagePtr& seite = eintraege().at(size_t(i))->seite;
    const auto eigene = boxen.find(i);
    if (eigene == boxen.end() && !rand) continue;
    // The margin comes in points, the box is in the page's units. Where a unit is 2 points, a
    // margin of 20 becomes 10. Boxes that are given are used unchanged.
    const double k = 1 / punkteJeEinheit(seite);
    const PdfRechteck box =
        eigene != boxen.end()
            ? eigene->second
            : sichtbarerRandZuBox(*seite, {k * rand->links, k * rand->oben, k * rand->rechts, k * rand->unten});
    // Pages whose box would be narrower or lower than 10 are passed over and missing from the
    // returned number.
    if (box.breite() >= 10 && box.hoehe() >= 10) o.zuschnitt[i] = box;
  }
  std::vector<int> welche = schluessel(o.zuschnitt);
  const int anzahl = int(welche.size());
  Innen::Umbau u;
  // Otherwise only the visible part changes, and comments and fields outside of it stay in the
  // page's data.
  if (restEntfernen) {
    o.schwaerzStil = PAPIER;
    std::vector<PdfRechteck> reste;
    // Two ways of counting meet here: the options go by page index in the document, `reste` by
    // position in `welche`, which is what the lambda below is called with.
    for (const int i : welche) {
      reste.push_back(o.zuschnitt[i]);
      auto aussen = aussenFlaechen(ungedrehteGroesse(*eintraege()[size_t(i)]->seite), reste.back());
      if (!aussen.empty()) o.schwaerzung[i] = std::move(aussen);
    }
    u.teile = [reste](const SeitenEintragPtr& e, int i) {
      return SeitenListe{e->mit([&](SeitenDaten& d) { nurIn(reste[size_t(i)], d); })};
    };
  }
  co_await _i->neuSchreiben(std::move(welche), std::move(o), std::move(u));
  co_return anzahl;
}

Aufgabe<int> PdfBearbeitung::groesseAendern(SeitenWahl seiten, double ausrichtungX, double ausrichtungY, bool skalieren,
                                            double breite, double hoehe) {
  // Pages for which `groesseFuer` gives no size get no entry, so they are neither written nor
  // counted.
  SchreibOptionen o;
  for (const int i : seiten)
    if (const auto g =
            groesseFuer(eintraege().at(size_t(i))->seite, breite, hoehe, ausrichtungX, ausrichtungY, skalieren))
      o.groesse[i] = *g;
  std::vector<int> welche = schluessel(o.groesse);
  const int anzahl = int(welche.size());
  co_await _i->neuSchreiben(std::move(welche), std::move(o));
  co_return anzahl;
}

Aufgabe<int> PdfBearbeitung::seitenNormalisieren(double breite, double hoehe, bool lageBeibehalten) {
  SchreibOptionen o;
  // Both refer to the parameters rather than to copies, so these must not be changed below.
  const auto [kurz, lang] = std::minmax(breite, hoehe);
  for (int i = 0; i < seitenzahl(); ++i) {
    const PdfPagePtr& seite = eintraege()[size_t(i)]->seite;
    const double einheit = punkteJeEinheit(seite), breit = einheit * seite->width(), hoch = einheit * seite->height();
    const bool quer = breit > hoch;
    // With a target of 595 x 842, a landscape page becomes 842 x 595 when orientation is kept, and
    // 595 x 842 otherwise. A square page counts as portrait.
    const double b = lageBeibehalten ? (quer ? lang : kurz) : breite,
                 h = lageBeibehalten ? (quer ? kurz : lang) : hoehe;
    // Less than a point off in both directions is the same size: such pages are not written anew.
    if (std::fabs(breit - b) < 1 && std::fabs(hoch - h) < 1) continue;
    if (const auto g = groesseFuer(seite, b, h)) o.groesse[i] = *g;
  }
  std::vector<int> welche = schluessel(o.groesse);
  const int anzahl = int(welche.size());
  co_await _i->neuSchreiben(std::move(welche), std::move(o));
  co_return anzahl;
}

namespace {

// The same for headers that only tell other numbers, also those that were read from a page.
std::string worte(const SeitenZusatz& z, const std::string& datei) { return ohneZahlen(z.fuerSeite(datei, 1, 1)); }

// Where left and right pages have different headers, each with those of the other side: pages that have changed sides
// since an earlier save would keep both.
std::vector<std::pair<SeitenWahl, SeitenZusatz>> kopfzeilenGegenueber(const SeitenListe& liste, const SeitenZusatz& neu,
                                                                      const std::string& datei) {
  struct Kopfzeile {
    SeitenZusatz zusatz{};
    SeitenWahl seiten{};
    bool nurAuf(int rest) const {  // 0: right pages, 1: left ones
      return std::ranges::all_of(seiten, [&](int i) { return i % 2 == rest; });
    }
  };
  // Additions with the same number are one header, however many pages it is on. Those in the
  // middle and invisible ones do not take part.
  std::map<int64_t, Kopfzeile> alle;
  for (size_t i = 0; i < liste.size(); ++i)
    for (const SeitenZusatz& z : liste[i]->zusaetze)
      if (z.lage < ZusatzLage::mitte && !z.unsichtbar())
        alle.try_emplace(z.kennung, Kopfzeile{z}).first->second.seiten.insert(int(i));
  // `neu` must be in the list already, or no pages are known for it and there is nothing to
  // compare.
  const auto hier = alle.find(neu.kennung);
  if (hier == alle.end()) return {};
  const Kopfzeile& a = hier->second;
  const int rest = *a.seiten.begin() % 2;
  if (!a.nurAuf(rest)) return {};
  std::vector<std::pair<SeitenWahl, SeitenZusatz>> aus;
  for (const auto& [kennung, b] : alle) {
    const int x = int(neu.lage), y = int(b.zusatz.lage);  // three at the top, three at the bottom
    // At the same place the words must differ, or it is one header for both sides. Otherwise the
    // places must mirror each other in one row: 0 and 2 do, as do 3 and 5, but 0 and 5 lie in
    // different rows.
    const bool gegenueber = x == y ? worte(b.zusatz, datei) != worte(neu, datei) : x / 3 == y / 3 && x % 3 + y % 3 == 2;
    // The other header must keep to the other side, and two single pages are not yet a pattern: it
    // takes three.
    if (!gegenueber || !b.nurAuf(1 - rest) || a.seiten.size() + b.seiten.size() < 3) continue;
    // Each pair names pages and the header that does not belong on them.
    aus.emplace_back(a.seiten, b.zusatz);
    aus.emplace_back(b.seiten, neu);
  }
  return aus;
}

}  // namespace

void PdfBearbeitung::zusatzSetzen(SeitenZusatz zusatz, const std::optional<SeitenWahl>& seiten) {
  SeitenListe liste = eintraege();
  zusatz.kennung = neueKennung();
  // Before the new one is added, as it has the same place and would be taken off, too.
  _i->zusaetzeAbloesen(liste, seiten, [&](const SeitenZusatz& z) { return z.lage == zusatz.lage; });
  for (int i = 0; i < seitenzahl(); ++i)
    if (!seiten || seiten->contains(i))
      liste[size_t(i)] = liste[size_t(i)]->mit([&](SeitenDaten& d) { d.zusaetze.push_back(zusatz); });
  // Needs the list with the new addition in it. `seiten` is that of the pair from here on, not the
  // parameter.
  for (const auto& [seiten, gegenueber] : kopfzeilenGegenueber(liste, zusatz, name)) {
    const auto dieselbe = [&](const SeitenZusatz& z) {
      return z.lage == gegenueber.lage && worte(z, name) == worte(gegenueber, name);
    };
    _i->zusaetzeAbloesen(liste, seiten, dieselbe);
    for (const int i : seiten) {
      // Also finds one that `zusaetzeAbloesen` has just left there as invisible; a second is not
      // needed.
      if (std::ranges::any_of(liste[size_t(i)]->zusaetze, dieselbe)) continue;
      liste[size_t(i)] = liste[size_t(i)]->mit([&](SeitenDaten& d) {
        d.zusaetze.push_back(gegenueber);
        // Colour 0 makes it invisible: it shows nothing, but stands for what an earlier save may
        // have written on this page.
        d.zusaetze.back().farbe = 0;
      });
    }
  }
  _i->setzen(std::move(liste));
}

// Where an earlier save may have written some, those that go stay as invisible ones: what they had replaced must not
// come back. False: there were none.
bool PdfBearbeitung::Innen::zusaetzeAbloesen(SeitenListe& liste, const std::optional<SeitenWahl>& seiten,
                                             const std::function<bool(const SeitenZusatz&)>& welche) const {
  // The pages of a source are read at most once per call, and only when one of them is really
  // affected.
  std::map<const Quelle*, std::vector<PdfSeite>> dateien;
  const auto hatFruehere = [&](const Quelle& q, size_t seite) {
    // When the raw file is missing or does not know the page, earlier additions are assumed.
    if (!q.datei) return true;
    const auto [datei, neu] = dateien.try_emplace(&q);
    if (neu) datei->second = q.datei->seiten();
    return seite >= datei->second.size() || !neueSchriften(*q.datei, datei->second[seite].dict).empty();
  };
  const auto weg = [&](const SeitenZusatz& z) { return !z.unsichtbar() && welche(z); };
  bool anders = false;
  for (size_t i = 0; i < liste.size(); ++i) {
    SeitenEintragPtr& e = liste[i];
    if (seiten && !seiten->contains(int(i))) continue;
    const Quelle& q = quellDaten.at(e->seite->document());
    const int seite = e->seite->pageNumber() - 1;
    std::vector<SeitenZusatz> geschriebene;
    // Matching additions that were already written into the page, unless it lists them in just
    // this form.
    if (const auto da = q.geschriebeneZusaetze.find(seite); da != q.geschriebeneZusaetze.end())
      std::ranges::copy_if(da->second, std::back_inserter(geschriebene),
                           [&](const auto& z) { return welche(z) && !std::ranges::count(e->zusaetze, z); });
    // An untouched page keeps its very entry.
    if (geschriebene.empty() && std::ranges::none_of(e->zusaetze, weg)) continue;
    anders = true;
    const bool bleiben = hatFruehere(q, size_t(seite));
    e = e->mit([&](SeitenDaten& d) {
      // With nothing written earlier they go altogether. Otherwise only backgrounds go, and the
      // loop below makes the rest invisible.
      std::erase_if(d.zusaetze,
                    [&](const auto& z) { return weg(z) && (!bleiben || z.lage == ZusatzLage::hintergrund); });
      for (SeitenZusatz& z : d.zusaetze)
        if (weg(z)) z.farbe = 0;
      d.zusaetze.insert(d.zusaetze.end(), geschriebene.begin(), geschriebene.end());
    });
  }
  return anders;
}

void PdfBearbeitung::hintergrundSetzen(uint32_t farbe, const std::optional<SeitenWahl>& seiten) {
  // Colours and pictures share one place, so setting either replaces the other.
  zusatzSetzen({.lage = ZusatzLage::hintergrund, .farbe = farbe}, seiten);
}

void PdfBearbeitung::hintergrundBildSetzen(Bytes jpeg, int breite, int hoehe, const std::optional<SeitenWahl>& seiten) {
  zusatzSetzen({.bild = std::move(jpeg), .bildBreite = breite, .bildHoehe = hoehe, .lage = ZusatzLage::hintergrund},
               seiten);
}

bool PdfBearbeitung::hintergrundEntfernen(const std::optional<SeitenWahl>& seiten) {
  return _i->zusaetzeEntfernen([](const SeitenZusatz& z) { return z.lage == ZusatzLage::hintergrund; }, seiten);
}

void PdfBearbeitung::zusaetzeEntfernen(bool wasserzeichen) {
  _i->zusaetzeEntfernen([&](const SeitenZusatz& z) {
    // True takes those in the middle alone, false all others; backgrounds stay in both cases.
    return z.lage != ZusatzLage::hintergrund && (z.lage == ZusatzLage::mitte) == wasserzeichen;
  });
}

bool PdfBearbeitung::Innen::zusaetzeEntfernen(const std::function<bool(const SeitenZusatz&)>& welche,
                                              const std::optional<SeitenWahl>& seiten) {
  SeitenListe liste = *eintraege;
  const bool entfernt = zusaetzeAbloesen(liste, seiten, welche);
  // Without a removal there is no undo step.
  if (entfernt) setzen(std::move(liste));
  return entfernt;
}

void PdfBearbeitung::massstabSetzen(int seite, double massstab, bool alle, std::optional<PdfPunkt> bei) {
  SeitenListe liste = eintraege();
  // The scale holds for units of this page, so it is converted by way of points. 4 on a page with
  // units of 2 points is 2 per point, and 2 again on a page with units of 1.
  const double aufPapier = massstab / punkteJeEinheit(liste.at(size_t(seite))->seite);
  const auto ganzeSeite = [&](SeitenDaten& d) {
    // Replaces the scale of the whole page; areas with scales of their own keep them.
    std::erase_if(d.messbereiche, [](const Messbereich& m) { return !m.bereich; });
    d.messbereiche.insert(d.messbereiche.begin(), {.massstab = aufPapier * punkteJeEinheit(d.seite)});
  };
  for (int i = 0; i < seitenzahl(); ++i) {
    if (i != seite && !alle) continue;
    liste[size_t(i)] = liste[size_t(i)]->mit([&](SeitenDaten& d) {
      // The place counts on its own page only. With `alle`, the other pages get the scale as a
      // whole even when an area is meant here.
      const auto hier = i == seite && bei ? messbereichBei(d.messbereiche, *bei) : std::nullopt;
      if (!hier || !hier->bereich) return ganzeSeite(d);
      // `hier` is a copy, so the area is looked up again to change the one in the list.
      std::ranges::find(d.messbereiche, *hier)->massstab = massstab;
    });
  }
  _i->setzen(std::move(liste));
}

void PdfBearbeitung::messbereichHinzufuegen(int seite, Messbereich bereich) {
  // The area is moved out of the parameter, so the lambda can be run only once.
  _i->seiteAendern(seite, [&](SeitenDaten& d) { d.messbereiche.push_back(std::move(bereich)); });
}

}  // namespace ostrel
