#include "data/pdfium/stand.h"

#include <algorithm>
#include <cmath>

#include "grund/text.h"
#include "grund/zahl.h"

namespace ostrel {
namespace {

constexpr double toleranz = 0.5;  // other programs round

bool textIstKommentar(AnmerkungsArt art) {
  return !istMessung(art) && art != AnmerkungsArt::anhang && art != AnmerkungsArt::bild;
}

// Older files do not say what was written; these kinds have it from their text as it is.
bool textStehtImKommentar(AnmerkungsArt art) {
  return textIstKommentar(art) && art != AnmerkungsArt::ton && art != AnmerkungsArt::stempel;
}

AnmerkungPtr gestreckt(const Anmerkung& a, const PdfRechteck& alt, const PdfRechteck& neu) {
  const PdfRechteck von = a.rahmen();
  // Line widths and the like around the points stay as they are.
  const PdfRechteck nach{neu.links + von.links - alt.links, neu.unten + von.unten - alt.unten,
                         neu.rechts + von.rechts - alt.rechts, neu.oben + von.oben - alt.oben};
  if (a.punkte.size() < 2 || nach.breite() < 0 || nach.hoehe() < 0)
    return a.verschoben(neu.links - alt.links, neu.oben - alt.oben);
  const double x = von.breite() > 0 ? nach.breite() / von.breite() : 1;
  const double y = von.hoehe() > 0 ? nach.hoehe() / von.hoehe() : 1;
  std::vector<PdfPunkt> punkte = a.punkte;
  for (PdfPunkt& p : punkte) p = {nach.links + (p.x - von.links) * x, nach.unten + (p.y - von.unten) * y};
  return a.mitPunkten(std::move(punkte));
}

AnmerkungPtr amNeuenOrt(const AnmerkungPtr& a, const std::optional<Stand>& geschrieben, const PdfRechteck& neu) {
  const PdfRechteck alt = geschrieben ? geschrieben->rechteck : a->umriss();
  const double breiter = std::fabs(neu.breite() - alt.breite()), hoeher = std::fabs(neu.hoehe() - alt.hoehe());
  if (geschrieben && (breiter > toleranz || hoeher > toleranz)) return gestreckt(*a, alt, neu);
  // How large text is depends on the fonts that the program had which wrote it.
  if (!geschrieben && (a->art == AnmerkungsArt::text || breiter > 3 || hoeher > 3)) return a;
  const PdfPunkt weg = neu.mitte() - alt.mitte();
  const bool bewegt = std::fabs(weg.x) > toleranz + breiter / 2 || std::fabs(weg.y) > toleranz + hoeher / 2;
  return bewegt ? a->verschoben(weg.x, weg.y) : a;
}

AnmerkungPtr inNeuenFarben(const AnmerkungPtr& a, const Stand& jetzt) {
  return a->kopie([&](AnmerkungsDaten& neu) {
    if (jetzt.farbe && !fastGleich(*jetzt.farbe, a->farbe)) neu.farbe = *jetzt.farbe;
    if (fuellbar(a->art) && jetzt.fuellung && !fastGleich(*jetzt.fuellung, neu.fuellfarbe.value_or(neu.farbe)))
      neu.fuellfarbe = jetzt.fuellung;
    if (hatDeckkraft(a->art) && jetzt.deckkraft && std::fabs(*jetzt.deckkraft - a->deckkraft) > 0.01)
      neu.deckkraft = std::clamp(*jetzt.deckkraft, 0.0, 1.0);
  });
}

}  // namespace

bool fastGleich(Farbe a, Farbe b) {
  for (const int schub : {0, 8, 16})
    if (std::abs(int(a >> schub & 255) - int(b >> schub & 255)) > 2) return false;
  return true;
}

std::string standText(const Stand& stand) {
  const PdfRechteck& r = stand.rechteck;
  return zahlText(r.links, 2) + ' ' + zahlText(r.unten, 2) + ' ' + zahlText(r.rechts, 2) + ' ' + zahlText(r.oben, 2) +
         '\n' + stand.text;
}

std::optional<Stand> standLesen(std::string_view text) {
  const size_t ende = text.find('\n');
  if (ende == std::string_view::npos) return {};
  const std::vector<std::string> zahlen = geteilt(text.substr(0, ende), " ");
  if (zahlen.size() != 4) return {};
  double werte[4];
  for (size_t i = 0; i < 4; ++i) {
    const std::optional<double> zahl = zahlLesen(zahlen[i]);
    if (!zahl) return {};
    werte[i] = *zahl;
  }
  return Stand{{werte[0], werte[1], werte[2], werte[3]}, std::string(text.substr(ende + 1))};
}

AnmerkungPtr mitAenderungen(AnmerkungPtr a, const std::optional<Stand>& geschrieben, const Stand& jetzt,
                            const Antwort& alsAntwort) {
  a = inNeuenFarben(a, jetzt);
  if (jetzt.rechteck.breite() > 0 && jetzt.rechteck.hoehe() > 0) a = amNeuenOrt(a, geschrieben, jetzt.rechteck);
  if (a->art == AnmerkungsArt::link) return a;  // its text is the address
  const bool kommentar = textIstKommentar(a->art);
  if (!geschrieben && (!textStehtImKommentar(a->art) || jetzt.text.empty())) return a;
  if (jetzt.text == (geschrieben ? geschrieben->text : a->text)) return a;
  return a->kopie([&](AnmerkungsDaten& neu) {
    if (kommentar) {
      neu.text = jetzt.text;
    } else if (!jetzt.text.empty()) {
      neu.antworten.push_back(alsAntwort);
    }
  });
}

}  // namespace ostrel
