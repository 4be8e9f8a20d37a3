/*
 * Translates between annotations and the text fields of the properties panel. `feldText` gives the
 * text to show; `feldAenderung` reads a typed text back and returns a function that makes the
 * changed copy, or nothing. Both look the field up by name in the tables `TEXTE`, `ZAHLEN` and
 * `LAGE`, with contents, colours and turning handled by name. `feldFehler` judges numbers in the
 * shown unit, and `feldAenderung` asks it before it converts them, so a message and a refusal
 * follow the same limits.
 */
#include "widgets/eigenschaften/eigenschaften_felder.h"

#include <algorithm>
#include <cmath>

#include "data/modell/anmerkungen/anmerkung_anordnen.h"
#include "data/modell/anmerkungen/anmerkung_formen.h"
#include "data/modell/anmerkungen/link_ziel.h"
#include "data/modell/anmerkungen/mess_auswertung.h"
#include "grund/text.h"
#include "grund/zahl.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// A colour has its opacity in the top eight bits and red, green and blue below.
constexpr Farbe RGB = 0xFFFFFF, DECKEND = 0xFF000000;

// Line ends take the fill colour as well, so kinds with ends count even if they have no area.
bool fuellfarbig(AnmerkungsArt art) { return fuellbar(art) || endenWaehlbar(art); }
bool mitEcken(AnmerkungsArt art) { return art == AnmerkungsArt::hervorheben || art == AnmerkungsArt::rechteck; }

using Kind = bool (*)(AnmerkungsArt);
// For a kind that `fuer` turns down, the change still returns a copy, with this value untouched.
// That lets one change run over a mixed selection.
template <class T>
FeldAenderung setze(T AnmerkungsDaten::*wert, T neu, Kind fuer = nullptr, bool auchGesperrte = false) {
  return {[=](const Anmerkung& a) {
            return a.kopie([&](AnmerkungsDaten& k) {
              if (!fuer || fuer(a.art)) k.*wert = neu;
            });
          },
          auchGesperrte};
}

// Without `fuer` the field suits every kind.
struct Textfeld {
  std::string_view name;
  std::string AnmerkungsDaten::*wert;
  Kind fuer;
  bool auchGesperrte;
};
constexpr Textfeld TEXTE[] = {{"autor", &AnmerkungsDaten::autor, nullptr, true},
                              {"betreff", &AnmerkungsDaten::betreff, nullptr, true},
                              {"einheit", &AnmerkungsDaten::messEinheit, istMessung, false},
                              {"bezeichnung", &AnmerkungsDaten::messBezeichnung, istMessung, false}};

// `min` and `max` are limits of the typed number, not of the stored one: 200 for the corner radius
// means millimetres, although points are stored.
struct Zahlenfeld {
  std::string_view name;
  double AnmerkungsDaten::*wert;
  double min, max;
  int stellen = 1;  // 0: whole as a rule, so that "1.000" is a thousand
  Kind fuer = nullptr;
  double faktor = 1;  // of the shown number
};
constexpr double KLEINSTE = 1e-9;  // for "more than 0"
constexpr Zahlenfeld ZAHLEN[] = {{"breite", &AnmerkungsDaten::breite, KLEINSTE, 100},
                                 {"schrift", &AnmerkungsDaten::schriftgroesse, 4, 144},
                                 {"massstab", &AnmerkungsDaten::massstab, KLEINSTE, 1e12, 0},
                                 {"linienfaktor", &AnmerkungsDaten::linienFaktor, 0.1, 10, 2, hatLinienFaktor},
                                 {"eckenradius", &AnmerkungsDaten::eckenradius, 0, 200, 2, mitEcken, MM_JE_PUNKT}};

// Scales and millimetres are meant on paper, whatever a unit of the page is.
double anzeigeFaktor(const Zahlenfeld& z, double einheit) {
  // With an `einheit` of 2, a stored scale of 100 is shown as 50. `feldText` multiplies by this
  // factor and `feldAenderung` divides by it, so both have to use the same one.
  if (z.wert == &AnmerkungsDaten::massstab) return z.faktor / einheit;
  return z.wert == &AnmerkungsDaten::eckenradius ? z.faktor * einheit : z.faktor;
}

constexpr double WEITESTE_MM = 5080;  // the largest page

struct Lagefeld {
  std::string_view name;
  // These are places as the page is seen, turned or not; `SeitenSicht` translates them to the
  // page.
  double SichtRahmen::*wert;
};
constexpr Lagefeld LAGE[] = {
    {"x", &SichtRahmen::x}, {"y", &SichtRahmen::y}, {"b", &SichtRahmen::breite}, {"h", &SichtRahmen::hoehe}};

template <class T, size_t N>
const T* mitNamen(const T (&liste)[N], std::string_view name) {
  for (const T& x : liste)
    if (x.name == name) return &x;
  return nullptr;
}

std::optional<double> zahlIn(std::string_view feld, const std::string& text) {
  const Zahlenfeld* z = mitNamen(ZAHLEN, feld);
  // Places and the angle are not in `ZAHLEN`; they share the limits in millimetres, with a sign
  // allowed.
  return z ? getippteZahl(text, z->stellen == 0, z->min, z->max) : getippteZahl(text, false, -WEITESTE_MM, WEITESTE_MM);
}

std::optional<FeldAenderung> inhalt(const std::string& eingabe, const Anmerkung& a) {
  const auto text = textAusEingabe(a, eingabe);
  if (!text || *text == a.text) return {};
  FeldAenderung f = setze(&AnmerkungsDaten::text, *text, nullptr, true);
  // The contents belong to one annotation, so the others of a selection must not receive them.
  f.nurErste = true;
  return f;
}

// Only what was typed changes: the other three values stay exactly as they are, as long as it lies on its page.
std::optional<FeldAenderung> lage(const Lagefeld& feld, double laenge, const Anmerkung& a, const SeitenSicht& sicht) {
  const bool groesse = feld.wert == &SichtRahmen::breite || feld.wert == &SichtRahmen::hoehe;
  // A typed 0 becomes a width or height of one point, so that the annotation does not vanish.
  const double neu = groesse ? std::max(1.0, laenge) : laenge;
  SichtRahmen r = sicht.rahmen(lageVon(a));
  const double weg = neu - r.*feld.wert, faktor = neu / std::max(r.*feld.wert, 1e-6);
  if (std::fabs(weg) < 0.01) return {};
  r.*feld.wert = neu;
  // For kinds that keep their proportions the other side grows along: 80 by 40 with a new width of
  // 120 has the factor 1.5 and becomes 60 high.
  if (groesse && behaeltVerhaeltnis(a.art)) (feld.wert == &SichtRahmen::breite ? r.hoehe : r.breite) *= faktor;
  const PdfPunkt um = feld.wert == &SichtRahmen::x ? sicht.versatz(weg, 0) : sicht.versatz(0, weg);
  // For a size the new rectangle `r` is fixed here already; for a place only the distance is, and
  // it is applied to the annotation that is handed in.
  return FeldAenderung{[=](const Anmerkung& a) {
                         const AnmerkungPtr neu =
                             groesse ? inRechteck(a, sicht.rechteck(r)) : kastenVerschoben(a, um.x, um.y);
                         // Brings the result back onto the page: on one 600 wide, a box of 80 sent
                         // to x = 500 mm ends with its right edge at 600.
                         const PdfPunkt weg = sicht.wegAufSeite(lageVon(*neu));
                         return kastenVerschoben(*neu, weg.x, weg.y);
                       },
                       false, true};
}

std::optional<Farbe> hexLesen(std::string_view text) {
  std::string t = getrimmt(text);
  if (t.starts_with('#')) t.erase(0, 1);
  // Eight digits are refused too, as opacity is not typed here.
  if (t.size() != 6) return {};
  Farbe farbe = 0;
  for (const char c : kleinAscii(t)) {
    const int ziffer = c >= '0' && c <= '9' ? c - '0' : c >= 'a' && c <= 'f' ? c - 'a' + 10 : -1;
    if (ziffer < 0) return {};
    farbe = farbe << 4 | Farbe(ziffer);
  }
  // Comes out opaque. `mitLinienfarbe` puts the annotation's own opacity in its place, whereas the
  // fill colour is stored like this.
  return farbe | DECKEND;
}

}  // namespace

std::string hexVon(Farbe farbe) {
  constexpr char ziffern[] = "0123456789ABCDEF";
  std::string aus = "#";
  // Starts at the digit for bits 20 to 23, which leaves the opacity out: 0x80D32F2F begins with D.
  for (int i = 20; i >= 0; i -= 4) aus += ziffern[farbe >> i & 15];
  return aus;
}

AnmerkungsAenderung mitLinienfarbe(Farbe farbe) {
  return [=](const Anmerkung& a) {
    // 0x80D32F2F with the new colour 0xFF1E88E5 becomes 0x801E88E5.
    return a.kopie([&](AnmerkungsDaten& k) { k.farbe = (a.farbe & DECKEND) | (farbe & RGB); });
  };
}

std::string feldText(std::string_view feld, const Anmerkung& a, const SeitenSicht& sicht, double einheit) {
  if (const Textfeld* t = mitNamen(TEXTE, feld)) return a.*t->wert;
  if (const Zahlenfeld* z = mitNamen(ZAHLEN, feld)) {
    const double wert = a.*z->wert * anzeigeFaktor(*z, einheit);
    // Rounding is for show: a width of 2.04 reads "2", while the annotation keeps 2.04.
    return z->wert == &AnmerkungsDaten::massstab ? massstabZahl(wert) : kurzeZahl(wert, std::max(1, z->stellen));
  }
  if (const Lagefeld* l = mitNamen(LAGE, feld))
    return kurzeZahl(sicht.rahmen(lageVon(a)).*l->wert * MM_JE_PUNKT * einheit);
  if (feld == "text") return textZumTippen(a);
  if (feld == "farbe") return hexVon(a.farbe);
  if (feld == "fuellfarbe") return hexVon(a.flaechenFarbe());
  // "drehen" ends here as well: its field starts empty, because a turn is typed as an amount to
  // add.
  return {};
}

std::string feldFehler(std::string_view feld, const std::string& text) {
  const Zahlenfeld* z = mitNamen(ZAHLEN, feld);
  const Lagefeld* l = mitNamen(LAGE, feld);
  // An empty number field is no mistake, though `feldAenderung` makes nothing of it.
  if ((!z && !l && feld != "drehen") || getrimmt(text).empty()) return {};
  const auto zahl = zahlIn(feld, text);
  const bool groesse = l && (l->wert == &SichtRahmen::breite || l->wert == &SichtRahmen::hoehe);
  const double min = z ? z->min : groesse ? 0 : -WEITESTE_MM, max = z ? z->max : WEITESTE_MM;
  if (!zahl) return tr("Bitte eine Zahl eingeben");
  // The tiny lower limit stands for "more than 0" and would be odd to read, so the message says
  // 0.01.
  if (*zahl < min) return tr("Der Wert muss mindestens {0} sein", {kurzeZahl(min == KLEINSTE ? 0.01 : min, 2)});
  return *zahl > max ? tr("Der Wert darf höchstens {0} sein", {kurzeZahl(max, 2)}) : "";
}

std::optional<FeldAenderung> feldAenderung(std::string_view feld, const std::string& text, const Anmerkung& a,
                                           const SeitenSicht& sicht, double einheit) {
  if (feld == "text") return inhalt(text, a);
  if (const Textfeld* t = mitNamen(TEXTE, feld)) {
    const std::string neu = getrimmt(text);
    // Spaces around the text do not count: " Ada " over "Ada" changes nothing.
    return neu == a.*t->wert ? std::nullopt : std::optional(setze(t->wert, neu, t->fuer, t->auchGesperrte));
  }
  if (feld == "farbe" || feld == "fuellfarbe") {
    const auto farbe = hexLesen(text);
    const Farbe jetzt = feld == "farbe" ? a.farbe : a.flaechenFarbe();
    // Compared without opacity, since the typed text says nothing about it.
    if (!farbe || (*farbe & RGB) == (jetzt & RGB)) return {};
    if (feld == "farbe") return FeldAenderung{mitLinienfarbe(*farbe)};
    return setze(&AnmerkungsDaten::fuellfarbe, std::optional(*farbe), fuellfarbig);
  }
  const auto zahl = zahlIn(feld, text);
  if (!zahl || !feldFehler(feld, text).empty()) return {};
  if (feld == "drehen") {
    // Whole turns such as 0, 360 or -720 leave everything in place.
    if (std::remainder(*zahl, 360) == 0) return {};
    return FeldAenderung{.drehung = *zahl};
  }
  // From the shown unit to points: 10 mm with an `einheit` of 1 are about 28.35.
  if (const Lagefeld* l = mitNamen(LAGE, feld)) return lage(*l, *zahl / (MM_JE_PUNKT * einheit), a, sicht);
  const Zahlenfeld* z = mitNamen(ZAHLEN, feld);
  if (!z) return {};
  const double neu = *zahl / anzeigeFaktor(*z, einheit);
  // Numbers shown through a factor come back with rounding in them, so a thousandth is let pass
  // there; the others are compared exactly.
  if (std::fabs(neu - a.*z->wert) <= (z->faktor == 1 ? 0 : 1e-3)) return {};
  return setze(z->wert, neu, z->fuer);
}

}  // namespace ostrel
