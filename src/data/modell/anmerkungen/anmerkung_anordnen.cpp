#include "data/modell/anmerkungen/anmerkung_anordnen.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <unordered_map>

#include "grund/drehung.h"

namespace ostrel {
namespace {

constexpr double GENAU = 1e-6;  // degrees

std::vector<PdfPunkt> gedreht(std::vector<PdfPunkt> punkte, PdfPunkt mitte, double cosinus, double sinus) {
  for (PdfPunkt& p : punkte) {
    const PdfPunkt d = p - mitte;
    p = mitte + PdfPunkt{d.x * cosinus + d.y * sinus, d.y * cosinus - d.x * sinus};
  }
  return punkte;
}

// The same annotation on a page that was turned; `danach` is the page then.
AnmerkungPtr mitgedreht(const Anmerkung& a, const SeitenSicht& danach, int viertel) {
  const auto punkt = [&](PdfPunkt p) { return zurueckgedreht(p, danach.breite, danach.hoehe, viertel); };
  return a.kopie([&](AnmerkungsDaten& k) {
    for (PdfPunkt& p : k.punkte) p = punkt(p);
    if (k.popupLage) k.popupLage = punkt(*k.popupLage);
    if (k.beschriftungVersatz) k.beschriftungVersatz = zurueckgedreht(*k.beschriftungVersatz, 0, 0, viertel);
    k.drehung = (k.drehung + viertel) & 3;
  });
}

using Orte = std::unordered_map<const Anmerkung*, size_t>;
Orte orte(const std::vector<AnmerkungPtr>& liste) {
  Orte aus;
  for (size_t i = 0; i < liste.size(); ++i) aus.try_emplace(liste[i].get(), i);
  return aus;
}

}  // namespace

bool lageAenderbar(const Anmerkung& a) {
  switch (a.art) {
    case AnmerkungsArt::freihand:
    case AnmerkungsArt::marker:
    case AnmerkungsArt::linie:
    case AnmerkungsArt::pfeil:
    case AnmerkungsArt::rechteck:
    case AnmerkungsArt::ellipse:
    case AnmerkungsArt::wolke:
    case AnmerkungsArt::vieleck:
    case AnmerkungsArt::streckenzug:
      return true;
    default:
      return istMessung(a.art) && a.art != AnmerkungsArt::zaehlen;
  }
}

AnmerkungPtr dupliziert(const Anmerkung& a, double versatz) {
  return neueAnmerkung([&] {
    AnmerkungsDaten k = *a.verschoben(versatz, -versatz);
    k.antworten.clear();
    k.name.clear();
    k.status = KommentarStatus::keiner;
    k.gesperrt = k.markiert = false;
    return k;
  }());
}

AnmerkungPtr gedreht(const Anmerkung& a, int viertel) {
  const int v = ((viertel % 4) + 4) % 4;
  if (v == 0 || !lageAenderbar(a)) return a.shared_from_this();
  constexpr double cosinus[] = {1, 0, -1, 0}, sinus[] = {0, 1, 0, -1};
  return a.mitPunkten(gedreht(a.punkte, a.rahmen().mitte(), cosinus[v], sinus[v]));
}

AnmerkungPtr gedrehtUmGrad(const Anmerkung& a, double grad) {
  if (!lageAenderbar(a) || a.punkte.empty() || !std::isfinite(grad)) return a.shared_from_this();
  const double viertel = std::remainder(grad, 360) / 90;
  if (std::fabs(viertel - std::round(viertel)) * 90 < GENAU) return gedreht(a, int(std::lround(viertel)));
  const double winkel = viertel * std::numbers::pi / 2, cosinus = std::cos(winkel), sinus = std::sin(winkel);
  const PdfPunkt mitte = a.rahmen().mitte();
  return a.kopie([&](AnmerkungsDaten& k) {
    if (std::vector<PdfPunkt> ecken = konturPunkte(a); !ecken.empty()) {  // a turned rectangle is one no more
      if (a.art == AnmerkungsArt::wolke) k.wolkig = std::max(1, k.wolkig);
      k.art = AnmerkungsArt::vieleck;
      k.eckenradius = 0;
      k.punkte = std::move(ecken);
    }
    k.punkte = gedreht(k.punkte, mitte, cosinus, sinus);
  });
}

AnmerkungPtr gespiegelt(const Anmerkung& a, bool waagrecht) {
  if (!lageAenderbar(a)) return a.shared_from_this();
  const PdfPunkt mitte = a.rahmen().mitte();
  std::vector<PdfPunkt> punkte = a.punkte;
  for (PdfPunkt& p : punkte) p = waagrecht ? PdfPunkt{2 * mitte.x - p.x, p.y} : PdfPunkt{p.x, 2 * mitte.y - p.y};
  return a.mitPunkten(std::move(punkte));
}

AnmerkungPtr inRechteck(const Anmerkung& a, const PdfRechteck& neu) {
  const PdfRechteck alt = a.rahmen();
  if (a.punkte.size() < 2 || alt.breite() <= 0 || alt.hoehe() <= 0)
    return a.verschoben(neu.links - alt.links, neu.oben - alt.oben);
  std::vector<PdfPunkt> punkte = a.punkte;
  for (PdfPunkt& p : punkte)
    p = {neu.links + (p.x - alt.links) * neu.breite() / alt.breite(),
         neu.unten + (p.y - alt.unten) * neu.hoehe() / alt.hoehe()};
  return a.mitPunkten(std::move(punkte));
}

std::vector<AnmerkungPtr> umstapeln(std::vector<AnmerkungPtr> liste, const std::vector<AnmerkungPtr>& gewaehlt,
                                    Stapel wohin) {
  const auto dabei = [&](const AnmerkungPtr& a) {
    return std::find(gewaehlt.begin(), gewaehlt.end(), a) != gewaehlt.end();
  };
  const auto eineStufe = [&](auto von, auto bis) {  // towards `von`; those that touch move as one
    for (auto vorher = von; von != bis && ++von != bis; vorher = von)
      if (dabei(*von) && !dabei(*vorher)) std::iter_swap(von, vorher);
  };
  const auto zuerst = [&](bool gewaehlte) {
    std::vector<AnmerkungPtr> aus;
    for (const bool diese : {gewaehlte, !gewaehlte})
      for (const AnmerkungPtr& a : liste)
        if (dabei(a) == diese) aus.push_back(a);
    return aus;
  };
  switch (wohin) {
    case Stapel::vordergrund:
      return zuerst(false);
    case Stapel::hintergrund:
      return zuerst(true);
    case Stapel::nachVorn:
      eineStufe(liste.rbegin(), liste.rend());
      break;
    case Stapel::nachHinten:
      eineStufe(liste.begin(), liste.end());
      break;
  }
  return liste;
}

std::vector<AnmerkungPtr> nachfolger(const std::vector<AnmerkungPtr>& alle, const std::vector<AnmerkungPtr>& vorher,
                                     const std::vector<AnmerkungPtr>& nachher) {
  const Orte frueher = orte(vorher), jetzt = orte(nachher);
  std::vector<AnmerkungPtr> aus;
  for (const AnmerkungPtr& a : alle) {
    const auto ort = frueher.find(a.get());
    if (jetzt.contains(a.get())) {
      aus.push_back(a);
    } else if (ort != frueher.end() && vorher.size() == nachher.size()) {
      const AnmerkungPtr& neu = nachher[ort->second];
      if (neu->art == a->art && !frueher.contains(neu.get())) aus.push_back(neu);
    }
  }
  return aus;
}

std::vector<AnmerkungPtr> sammelAnpassen(const std::vector<AnmerkungPtr>& vorlage, const SeitenSicht& ziel,
                                         const SeitenSicht& quelle) {
  if (const int viertel = (ziel.drehung - quelle.drehung) & 3) {
    SeitenSicht gedreht{ziel.drehung, quelle.breite, quelle.hoehe};
    if (viertel & 1) std::swap(gedreht.breite, gedreht.hoehe);
    std::vector<AnmerkungPtr> liste;
    for (const AnmerkungPtr& a : vorlage) liste.push_back(mitgedreht(*a, gedreht, viertel));
    return sammelAnpassen(liste, ziel, gedreht);
  }
  constexpr double gleich = 0.5;
  const double breiter = ziel.breite - quelle.breite, hoeher = ziel.hoehe - quelle.hoehe;
  double dx = 0, dy = 0;
  if (std::abs(breiter) >= gleich || std::abs(hoeher) >= gleich) {
    std::vector<PdfPunkt> punkte;
    for (const AnmerkungPtr& a : vorlage) punkte.insert(punkte.end(), a->punkte.begin(), a->punkte.end());
    const PdfPunkt mitte = PdfRechteck::ausPunkten(punkte).mitte();
    if (mitte.x > quelle.breite / 2) dx = breiter;
    if (mitte.y > quelle.hoehe / 2) dy = hoeher;
  }
  std::vector<AnmerkungPtr> aus;
  for (const AnmerkungPtr& a : vorlage) aus.push_back(neueAnmerkung(*a->verschoben(dx, dy)));
  return aus;
}

AnmerkungPtr ohneAntworten(const AnmerkungPtr& a) {
  return a->kopie([](AnmerkungsDaten& k) {
    k.antworten.clear();
    k.name.clear();
  });
}

}  // namespace ostrel
