/*
 * Converts shapes to measurements and back, finds the scale that holds at a point of the page, and
 * sums up measured values. messUmwandlungen lists the targets that suit an annotation;
 * messungUmwandeln accepts no others and builds the result through als. messbereichBei picks a
 * scale by place, massstabErgaenzen can add one for the whole page, and umgemessen adapts a
 * measurement that comes to a place with another scale. messAuswertung groups the values by
 * quantity.
 */
#include "data/modell/anmerkungen/mess_auswertung.h"

#include <algorithm>
#include <cctype>
#include <cmath>

#include "data/modell/anmerkungen/anmerkung_anordnen.h"
#include "l10n/sprache.h"

namespace ostrel {

const std::array<MitgliedTexte, 5>& texte(MessZiel) {
  static constexpr std::array<MitgliedTexte, 5> tafel{{
      {"strecke", "", trSpaeter("In Strecke umwandeln")},
      {"linienzug", "", trSpaeter("In Linienzug (Länge) umwandeln")},
      {"flaeche", "", trSpaeter("In Fläche umwandeln")},
      {"umfang", "", trSpaeter("In Umfang umwandeln")},
      {"ohne", "", trSpaeter("Messung entfernen")},
  }};
  return tafel;
}

namespace {

// A freehand line has far more points than a path that is measured needs.
std::vector<PdfPunkt> ausgeduennt(const std::vector<PdfPunkt>& punkte) {
  std::vector<PdfPunkt> aus;
  for (const PdfPunkt p : punkte) {
    // The distance is |dx| + |dy| from the last point kept, not from the one before, so slow
    // strokes are thinned too. Points at x 0, 1, 2 and 3 leave 0 and 2, and the last is put back
    // below.
    if (!aus.empty() && std::fabs(p.x - aus.back().x) + std::fabs(p.y - aus.back().y) < 2) continue;
    aus.push_back(p);
  }
  // The end must stay, however close to its neighbour. back() is valid because the first point is
  // kept whenever there is one.
  if (!punkte.empty() && aus.back() != punkte.back()) aus.push_back(punkte.back());
  return aus;
}

std::vector<PdfPunkt> ecken(const Anmerkung& a) {
  return a.art == AnmerkungsArt::rechteck || a.art == AnmerkungsArt::wolke ? konturPunkte(a) : offenerZug(a.punkte);
}

// What was said about a shape stands beside the value of its measurement, and is the text of the shape again.
AnmerkungPtr als(const Anmerkung& a, AnmerkungsArt art, std::vector<PdfPunkt> punkte, double massstab) {
  const bool wert = istMessung(art);
  // Between two measurements the comment is carried over; otherwise the words come from
  // textAlsForm. They end up in messKommentar or in text, and the other one stays empty.
  const std::string gesagt = wert && istMessung(a.art) ? a.messKommentar : textAlsForm(a);
  return neueAnmerkung({
      .art = art,
      .punkte = std::move(punkte),
      .farbe = a.farbe,
      .breite = a.breite,
      .text = wert ? "" : gesagt,
      .schriftgroesse = a.schriftgroesse,
      .massstab = massstab,
      .gefuellt = art == AnmerkungsArt::vieleck && a.gefuellt,
      .deckkraft = a.deckkraft,
      .autor = a.autor,
      .antworten = a.antworten,
      .status = a.status,
      .statusAutor = a.statusAutor,
      .statusZeit = a.statusZeit,
      .fruehereUrteile = a.fruehereUrteile,
      .ebene = a.ebene,
      .druckbar = a.druckbar,
      .name = a.name,
      .messKommentar = wert ? gesagt : "",
  });
}

AnmerkungsArt ohneMessung(AnmerkungsArt art) {
  if (art == AnmerkungsArt::messung) return AnmerkungsArt::linie;
  return art == AnmerkungsArt::polylinie ? AnmerkungsArt::streckenzug : AnmerkungsArt::vieleck;
}

// The order matters: messwert returns indexes into this table, and messAuswertung lists its
// results in the same order.
constexpr std::array<std::pair<std::string_view, std::string_view>, 5> GROESSEN{{
    {trSpaeter("Länge"), "m"},
    {trSpaeter("Fläche"), "m²"},
    {trSpaeter("Umfang"), "m"},
    {trSpaeter("Winkel"), "°"},
    {trSpaeter("Anzahl"), ""},
}};

// The measured value and the index of its quantity.
std::optional<std::pair<size_t, double>> messwert(const Anmerkung& a) {
  const size_t n = a.punkte.size();
  switch (a.art) {
    case AnmerkungsArt::messung:
      // Millimetres on paper times the scale, divided by 1000 for metres: 50 mm at 1:100 are 5 m.
      if (n > 1) return {{0, a.papierLaengeMm() * a.massstab / 1000}};
      break;
    case AnmerkungsArt::polylinie:
      if (n > 1) return {{0, a.polylinieMeter()}};
      break;
    case AnmerkungsArt::flaeche:
      if (n > 2) return {{1, a.flaecheQm()}};
      break;
    case AnmerkungsArt::umfang:
      if (n > 1) return {{2, a.umfangMeter()}};
      break;
    case AnmerkungsArt::winkel:
      if (n > 2) return {{3, a.winkelGrad()}};
      break;
    case AnmerkungsArt::zaehlen:
      return {{4, double(n)}};
    default:
      break;
  }
  return {};
}

}  // namespace

std::vector<MessZiel> messUmwandlungen(const Anmerkung& a) {
  using enum MessZiel;
  switch (a.art) {
    case AnmerkungsArt::linie:
    case AnmerkungsArt::pfeil:
      return {strecke};
    case AnmerkungsArt::freihand:
      return a.punkte.size() > 1 ? std::vector{linienzug} : std::vector<MessZiel>();
    case AnmerkungsArt::rechteck:
    case AnmerkungsArt::vieleck:
    case AnmerkungsArt::wolke:
      return {flaeche, umfang};
    case AnmerkungsArt::messung:
      return {ohne};
    case AnmerkungsArt::flaeche:
      return {umfang, ohne};
    case AnmerkungsArt::umfang:
      return {flaeche, ohne};
    case AnmerkungsArt::streckenzug:
      return offenerZug(a.punkte).size() > 2 ? std::vector{linienzug, umfang} : std::vector{linienzug};
    case AnmerkungsArt::polylinie:
      return offenerZug(a.punkte).size() > 2 ? std::vector{umfang, ohne} : std::vector{ohne};
    default:
      return {};
  }
}

AnmerkungPtr messungUmwandeln(const Anmerkung& a, MessZiel ziel, double massstab) {
  const std::vector<MessZiel> angeboten = messUmwandlungen(a);
  if (a.punkte.empty() || std::find(angeboten.begin(), angeboten.end(), ziel) == angeboten.end()) return nullptr;
  // A measurement keeps its own scale; the one passed in counts for shapes.
  if (istMessung(a.art)) massstab = a.massstab;
  switch (ziel) {
    case MessZiel::strecke:
      return als(a, AnmerkungsArt::messung, {a.punkte.front(), a.punkte.back()}, massstab);
    case MessZiel::linienzug:
      return als(a, AnmerkungsArt::polylinie, ausgeduennt(a.punkte), massstab);
    case MessZiel::flaeche:
      return als(a, AnmerkungsArt::flaeche, ecken(a), massstab);
    case MessZiel::umfang:
      return als(a, AnmerkungsArt::umfang, ecken(a), massstab);
    case MessZiel::ohne:
      break;
  }
  return als(a, ohneMessung(a.art), a.punkte, massstab);
}

std::optional<Messbereich> messbereichBei(const std::vector<Messbereich>& bereiche, PdfPunkt p) {
  constexpr double gerundet = 0.01;  // what lies at the very edge of the page lies in its area
  const Messbereich* kleinster = nullptr;
  const Messbereich* ganzeSeite = nullptr;
  // Areas may lie inside one another: the smallest around the point wins, the first among equals.
  // An entry for the whole page counts where no area fits.
  for (const Messbereich& b : bereiche) {
    if (!b.bereich) {
      ganzeSeite = &b;  // the last one holds
    } else if (b.bereich->erweitert(gerundet).enthaelt(p) &&
               (!kleinster || b.bereich->flaeche() < kleinster->bereich->flaeche())) {
      kleinster = &b;
    }
  }
  const Messbereich* gefunden = kleinster ? kleinster : ganzeSeite;
  return gefunden ? std::optional(*gefunden) : std::nullopt;
}

bool hatMassstab(AnmerkungsArt art) {
  return istMessung(art) && art != AnmerkungsArt::winkel && art != AnmerkungsArt::zaehlen;
}

// A plan of 1:10 is never calibrated to the pixel. "250,5" was typed.
std::string massstabZahl(double massstab) {
  constexpr double UNGENAU = 0.002, GENAU = 1e-6;
  const double glatt = std::round(massstab);
  // A number with at most one decimal counts as typed, so 250.5 stays. 100.13 has more and lies
  // within 0.2 % of 100, so it is shown as 100, while 3.333 is too far from 3.
  const bool getippt = std::fabs(massstab * 10 - std::round(massstab * 10)) < GENAU;
  if (!getippt && std::fabs(massstab - glatt) < UNGENAU * glatt) return kurzeZahl(glatt, 0);
  return kurzeZahl(massstab, massstab < 10 ? 3 : 1);
}
std::string massstabText(double massstab) { return "1:" + massstabZahl(massstab); }

int sichtbareStellen(double wert) {
  constexpr int hoechstens = 8;
  int stellen = 2;
  // Below 0.1 a decimal is added per leading zero: 0.05 gets 3 and 0.004 gets 4, which leaves two
  // telling digits. For zero the loop does not run, and very small values stop at eight.
  for (double x = std::fabs(wert); x > 0 && x < 0.1 && stellen < hoechstens; x *= 10) ++stellen;
  return stellen;
}

void massstabErgaenzen(std::vector<Messbereich>& bereiche, const std::vector<AnmerkungPtr>& anmerkungen) {
  // An entry without an area already gives the page its scale. Past this line messbereichBei can
  // find nothing but areas, so an empty result in gilt means that the point lies outside them.
  if (std::ranges::any_of(bereiche, [](const Messbereich& m) { return !m.bereich; })) return;
  const auto gilt = [&](const AnmerkungPtr& a) {
    return hatMassstab(a->art) && !a->punkte.empty() && !messbereichBei(bereiche, a->punkte.front());
  };
  // Searched from the back, so the last such measurement in the list sets the scale.
  const auto letzte = std::find_if(anmerkungen.rbegin(), anmerkungen.rend(), gilt);
  if (letzte != anmerkungen.rend()) bereiche.insert(bereiche.begin(), {.massstab = (*letzte)->massstab});
}

AnmerkungPtr umgemessen(const Anmerkung& alt, const AnmerkungPtr& neu, const std::vector<Messbereich>& dort,
                        const std::vector<Messbereich>& hier) {
  if (!istMessung(neu->art) || alt.punkte.empty() || neu->punkte.empty()) return neu;
  const auto vorher = messbereichBei(dort, alt.punkte.front()), jetzt = messbereichBei(hier, neu->punkte.front());
  const auto gleich = [&](const Messbereich& m) {  // files round the scale of a page
    return std::fabs(m.massstab - alt.massstab) <= 1e-6 * alt.massstab;
  };
  // Between two drawings of a sheet no scale holds: what comes from there has none of its own.
  if (!hatMassstab(neu->art) || !jetzt || (vorher && !gleich(*vorher)) || gleich(*jetzt)) return mitNeuemWert(alt, neu);
  // Reached when the new place has another scale and the old place, if it had one, agreed with the
  // measurement. One of 1:100 moved from such an area into one of 1:50 takes 50; one that had 1:75
  // there keeps it.
  return mitNeuemWert(alt, neu->kopie([&](AnmerkungsDaten& k) { k.massstab = jetzt->massstab; }));
}

AnmerkungPtr mitNeuemWert(const Anmerkung& alt, const AnmerkungPtr& neu) {
  const std::string vorher = alt.messTextGemessen(), jetzt = neu->messTextGemessen();
  if (!alt.messwertFrei() || neu->text != alt.text || vorher.empty() || vorher == jetzt) return neu;
  const size_t ort = alt.text.find(vorher), ende = ort + vorher.size();
  // In front of the value a comma or dot may belong to a longer number; behind it they may be
  // plain punctuation, so there just letters and digits count. If nothing was found, ende has
  // wrapped around, but the return below comes before its use.
  const auto teilVon = [](char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == ',' || c == '.'; };
  if (ort == std::string::npos || (ort > 0 && teilVon(alt.text[ort - 1]))) return neu;  // "5,00 m" in "15,00 m"
  if (ende < alt.text.size() && std::isalnum(static_cast<unsigned char>(alt.text[ende]))) return neu;
  return neu->kopie([&](AnmerkungsDaten& k) { k.text.replace(ort, vorher.size(), jetzt); });
}

std::vector<MessSumme> messAuswertung(const std::vector<AnmerkungPtr>& anmerkungen) {
  std::array<MessSumme, GROESSEN.size()> summen;
  for (const AnmerkungPtr& a : anmerkungen) {
    const auto wert = messwert(*a);
    if (!wert) continue;
    MessSumme& s = summen[wert->first];
    // The first value sets both bounds; compared with a starting 0, the minimum of positive values
    // would stay 0.
    s.min = s.anzahl ? std::min(s.min, wert->second) : wert->second;
    s.max = s.anzahl ? std::max(s.max, wert->second) : wert->second;
    s.summe += wert->second;
    // The value that needs the most decimals sets them for its whole group, so small ones stay
    // visible beside large ones.
    s.stellen = std::max({s.stellen, a->messStellenWirksam(), sichtbareStellen(wert->second)});
    ++s.anzahl;
  }
  std::vector<MessSumme> aus;
  for (size_t i = 0; i < summen.size(); ++i) {
    // Leaving out quantities without values also keeps the mean below from dividing by zero.
    if (!summen[i].anzahl) continue;
    summen[i].groesse = GROESSEN[i].first;
    summen[i].einheit = GROESSEN[i].second;
    summen[i].mittel = summen[i].summe / summen[i].anzahl;
    aus.push_back(std::move(summen[i]));
  }
  return aus;
}

double zugLaengeMm(const Anmerkung& a) {
  double summe = 0;
  // Length on paper, without the scale. Fewer than two points give 0, and the way from the last
  // point back to the first is not added.
  for (size_t i = 1; i < a.punkte.size(); ++i) summe += abstand(a.punkte[i - 1], a.punkte[i]);
  return summe * MM_JE_PUNKT;
}

}  // namespace ostrel
