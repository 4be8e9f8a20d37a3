/*
 * Defines what each kind of annotation can do and how an annotation is changed although it is
 * immutable. The predicates over the kinds steer other code, such as which parts of a style are
 * passed on. Every change works on a copy of the fields and ends in ersetztDurch, which hands back
 * the existing object when nothing differs and otherwise builds a new one. Since annotations are
 * compared by object, an unchanged pointer means an unchanged annotation.
 */
#include "data/modell/anmerkungen/anmerkung.h"

#include "l10n/sprache.h"

namespace ostrel {

using enum AnmerkungsArt;

// The rows stand in the order of the enum, and each key repeats the member's name. There is no PDF
// word, so that column is empty. trSpaeter leaves the label untranslated in the constant;
// betreffVorgabe translates it when asked.
const std::array<MitgliedTexte, 31>& texte(AnmerkungsArt) {
  static constexpr std::array<MitgliedTexte, 31> tafel{{
      {"freihand", "", trSpaeter("Freihand")},
      {"marker", "", trSpaeter("Marker")},
      {"linie", "", trSpaeter("Linie")},
      {"pfeil", "", trSpaeter("Pfeil")},
      {"rechteck", "", trSpaeter("Rechteck")},
      {"ellipse", "", trSpaeter("Ellipse")},
      {"hervorheben", "", trSpaeter("Hervorheben")},
      {"unterstreichen", "", trSpaeter("Unterstreichen")},
      {"durchstreichen", "", trSpaeter("Durchstreichen")},
      {"text", "", trSpaeter("Schreibmaschine")},
      {"notiz", "", trSpaeter("Kommentar")},
      {"messung", "", trSpaeter("Abstandslinie")},
      {"unterschrift", "", trSpaeter("Unterschrift")},
      {"bild", "", trSpaeter("Bild")},
      {"flaeche", "", trSpaeter("Fläche")},
      {"umfang", "", trSpaeter("Umfang")},
      {"winkel", "", trSpaeter("Winkel")},
      {"polylinie", "", trSpaeter("Linienzug")},
      {"zaehlen", "", trSpaeter("Zählen")},
      {"stempel", "", trSpaeter("Stempel")},
      {"wolke", "", trSpaeter("Wolke")},
      {"textkasten", "", trSpaeter("Textfeld")},
      {"legende", "", trSpaeter("Legende")},
      {"vieleck", "", trSpaeter("Polygon")},
      {"streckenzug", "", trSpaeter("Polylinie")},
      {"einfuegen", "", trSpaeter("Text einfügen")},
      {"ersetzen", "", trSpaeter("Text ersetzen")},
      {"anhang", "", trSpaeter("Dateianhang")},
      {"ton", "", trSpaeter("Ton")},
      {"link", "", trSpaeter("Link")},
      {"schwaerzung", "", trSpaeter("Schwärzung")},
  }};
  return tafel;
}

std::string betreffVorgabe(AnmerkungsArt art) { return tr(bezeichnungVon(art)); }

namespace {
template <class... Arten>
bool einsVon(AnmerkungsArt art, Arten... arten) {
  // True as soon as one of the listed kinds matches.
  return ((art == arten) || ...);
}
}  // namespace

// polylinie is the measuring kind, while streckenzug is the plainly drawn polyline, although the
// latter carries the label "Polylinie".
bool istMessung(AnmerkungsArt a) { return einsVon(a, messung, flaeche, umfang, winkel, polylinie, zaehlen); }
bool fuellbar(AnmerkungsArt a) { return einsVon(a, rechteck, ellipse, vieleck, textkasten, legende); }
bool hatMischmodus(AnmerkungsArt a) { return einsVon(a, hervorheben, marker); }
bool hatDeckkraft(AnmerkungsArt a) {
  return einsVon(a, freihand, hervorheben, marker, linie, pfeil, rechteck, ellipse, unterschrift, text, bild, stempel,
                 wolke, vieleck, streckenzug, textkasten, legende);
}
bool istFreihand(AnmerkungsArt a) { return einsVon(a, freihand, marker); }
bool istMarkierung(AnmerkungsArt a) { return einsVon(a, hervorheben, unterstreichen, durchstreichen, ersetzen); }
bool hatEckgriffe(AnmerkungsArt a) { return einsVon(a, rechteck, ellipse, wolke, unterschrift, bild, stempel, link); }
bool eckpunkteZiehbar(AnmerkungsArt a) { return einsVon(a, vieleck, streckenzug, flaeche, umfang, polylinie, winkel); }
// Unlike eckpunkteZiehbar this leaves out winkel: the points of an angle can be dragged, but their
// number is fixed.
bool kontrollpunkteAenderbar(AnmerkungsArt a) { return einsVon(a, flaeche, umfang, polylinie, vieleck, streckenzug); }
bool perTipp(AnmerkungsArt a) {
  return einsVon(a, einfuegen, text, notiz, unterschrift, bild, stempel, textkasten, anhang);
}
bool hatText(AnmerkungsArt a) { return einsVon(a, einfuegen, ersetzen, text, notiz, stempel, textkasten, legende); }
bool schriftAufrecht(AnmerkungsArt a) { return istMessung(a) || einsVon(a, text, textkasten, legende); }
// The kinds of eckpunkteZiehbar plus zaehlen.
bool perPunkte(AnmerkungsArt a) {
  return einsVon(a, vieleck, streckenzug, flaeche, umfang, winkel, polylinie, zaehlen);
}
bool nachZeichnenAusgewaehlt(AnmerkungsArt a) {
  return einsVon(a, rechteck, ellipse, wolke, linie, pfeil, messung, link);
}
bool zweiKlicks(AnmerkungsArt a) { return einsVon(a, linie, pfeil); }
bool hatLinienFaktor(AnmerkungsArt a) { return einsVon(a, unterstreichen, durchstreichen, ersetzen); }
bool hatObjektMischmodus(AnmerkungsArt a) { return einsVon(a, bild, stempel); }
// Tied to fuellbar, so a kind made fillable also gains cloud borders and, through musterfaehig,
// dash patterns. The kind wolke is not included.
bool wolkenfaehig(AnmerkungsArt a) { return fuellbar(a); }
bool musterfaehig(AnmerkungsArt a) { return wolkenfaehig(a) || einsVon(a, freihand, linie, pfeil, streckenzug, wolke); }
bool endenWaehlbar(AnmerkungsArt a) { return einsVon(a, linie, pfeil, messung, streckenzug); }
bool endeWaehlbar(AnmerkungsArt a) { return endenWaehlbar(a) || a == legende; }

// The object must be owned by a shared_ptr from the start, because shared_from_this and
// weak_from_this rely on it.
AnmerkungPtr neueAnmerkung(AnmerkungsDaten daten) { return std::make_shared<const Anmerkung>(std::move(daten)); }

AnmerkungPtr Anmerkung::ersetztDurch(AnmerkungsDaten neu) const {
  if (neu == *this)
    if (AnmerkungPtr selbst = weak_from_this().lock()) return selbst;
  return neueAnmerkung(std::move(neu));
}

AnmerkungPtr Anmerkung::mitPunkten(std::vector<PdfPunkt> neu) const {
  return kopie([&](AnmerkungsDaten& k) { k.punkte = std::move(neu); });
}

AnmerkungPtr Anmerkung::verschoben(double dx, double dy) const {
  return kopie([&](AnmerkungsDaten& k) {
    for (PdfPunkt& p : k.punkte) p = p + PdfPunkt{dx, dy};
  });
}

// Points are scaled about the origin and then moved: with f = 2 and dx = 5, x = 10 becomes 25.
// Signature strokes need no change, as they are fractions of the frame.
AnmerkungPtr Anmerkung::transformiert(double f, double dx, double dy) const {
  return kopie([&](AnmerkungsDaten& k) {
    for (PdfPunkt& p : k.punkte) p = p * f + PdfPunkt{dx, dy};
    if (k.popupLage) k.popupLage = *k.popupLage * f + PdfPunkt{dx, dy};
    if (k.beschriftungVersatz) k.beschriftungVersatz = *k.beschriftungVersatz * f;  // an offset is not moved
    k.breite *= f;
    k.schriftgroesse *= f;
    k.leitlinie *= f;
    k.eckenradius *= f;
    for (double& laenge : k.strichmuster) laenge *= f;
    // Keeps measured values constant: 10 mm at 1:100 is 1 m, and after doubling 20 mm at 1:50 is
    // still 1 m. The check also avoids dividing by zero.
    if (f > 0) k.massstab /= f;
  });
}

AnmerkungPtr Anmerkung::ohnePunktBei(PdfPunkt p) const {
  // Closed shapes need three points to remain after removal counts, open ones two; at this number
  // nothing may be removed.
  const size_t mindestens = einsVon(art, flaeche, umfang, vieleck) ? 3 : 2;
  if (!kontrollpunkteAenderbar() || punkte.size() <= mindestens) return nullptr;
  // The search radius, which shrinks to the best distance found so far. A point at exactly 8 still
  // counts.
  double bester = 8;
  size_t treffer = punkte.size();
  for (size_t i = 0; i < punkte.size(); ++i) {
    const double d = abstand(punkte[i], p);
    // Comparisons with NaN are false, so it needs its own check. Of two equally near points the
    // later one wins, such as the closing point of a polyline that ends where it starts.
    if (d > bester || std::isnan(d)) continue;
    bester = d;
    treffer = i;
  }
  if (treffer == punkte.size()) return nullptr;
  std::vector<PdfPunkt> rest = punkte;
  rest.erase(rest.begin() + static_cast<std::ptrdiff_t>(treffer));
  return mitPunkten(std::move(rest));
}

// The default subject is worked out on each call and not stored, so it follows the kind and the
// translation.
std::string Anmerkung::betreffWirksam() const { return betreff.empty() ? betreffVorgabe(art) : betreff; }

}  // namespace ostrel
