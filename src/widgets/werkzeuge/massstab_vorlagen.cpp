/*
 * Offers drawing scales in a dialog with a search field. The typed text is first matched against
 * the presets, and only when none fits is it read as a scale of one's own. The tiles and the Enter
 * key use the same two functions, so Enter takes what stands at the top of the list. A chosen
 * denominator leaves through the `Ausgang`, which hands it to the waiting caller.
 */
#include "widgets/werkzeuge/massstab_vorlagen.h"

#include <cmath>
#include <string>

#include "grund/text.h"
#include "grund/zahl.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"

namespace ostrel {
namespace {

// The order is that of the tiles, and it decides what Enter picks: the first match, so the
// smallest fitting denominator.
constexpr MassstabVorlage VORLAGEN[] = {
    {1, trSpaeter("Naturgröße")},
    {2, trSpaeter("Detail")},
    {5, trSpaeter("Detail")},
    {10, trSpaeter("Detail")},
    {20, trSpaeter("Detail")},
    {25, trSpaeter("Detail")},
    {50, trSpaeter("Werkplan")},
    {75, trSpaeter("Werkplan")},
    {100, trSpaeter("Entwurf, Schaltschrank")},
    {200, trSpaeter("Grundriss")},
    {250, trSpaeter("Grundriss")},
    {500, trSpaeter("Lageplan")},
    {1000, trSpaeter("Lageplan")},
    {2000, trSpaeter("Übersichtsplan")},
    {2500, trSpaeter("Übersichtsplan")},
    {5000, trSpaeter("Übersichtsplan")},
};

// Metres that one millimetre on paper stands for, which is the denominator divided by 1000. 50
// gives 0.05 with three decimals asked for, 2500 gives 2.5 with one, and 2000 gives 2 with none.
std::string meterText(int nenner) {
  const int stellen = nenner < 1000 ? 3 : nenner % 1000 ? 1 : 0;
  return zahlText(stellen, nenner / 1000.0);
}

struct Eingaben {
  double aktuell;
  Ausgang<double> aus;
};
class VorlagenZustand : public ZustandMit<Eingaben> {
  const TextSteuerung _suche;

  void enter() {
    // An empty field matches every preset, so Enter then picks 1 : 1. If neither the presets nor
    // the number fit, nothing happens and the dialog stays open.
    if (const auto liste = massstabVorlagenFiltern(_suche.text()); !liste.empty()) return ein().aus(liste[0].nenner);
    if (const auto eigener = eigenerMassstab(_suche.text())) ein().aus(*eigener);
  }

  Knoten bauen() override {
    Kinder k;
    const auto liste = massstabVorlagenFiltern(_suche.text());
    for (const MassstabVorlage& v : liste) {
      const std::string n = std::to_string(v.nenner);
      k.dazu(Kachel({.titel = "1 : " + n,
                     .unter = tr(v.titel) + " · 1 mm = " + meterText(v.nenner) + " m",
                     .bei = [this, v] { ein().aus(v.nenner); },
                     .gewaehlt = v.nenner == ein().aktuell,
                     .dicht = true})
                 .als("massstab_vorlage_" + n));
    }
    // Appears only without a matching preset, so the two never compete. Whole denominators are
    // shown without decimals, others with two.
    if (const auto eigener = eigenerMassstab(_suche.text()); eigener && liste.empty())
      k.dazu(Kachel({.titel = "1 : " + zahlText(*eigener == std::floor(*eigener) ? 0 : 2, *eigener),
                     .unter = tr("Eigener Maßstab"),
                     .bei = [this, n = *eigener] { ein().aus(n); },
                     .dicht = true})
                 .als("massstab_eigener"));
    return DialogRahmen(
        {.titel = tr("Maßstab einstellen"),
         .inhalt = Spalte({Eingabe({.steuerung = _suche,
                                    .platzhalter = tr("Suchen, z. B. 500 oder Lageplan"),
                                    .anfangsFokus = true,
                                    .symbol = "suchen",
                                    .beiAenderung = [this](std::string) { neuBauen(); },
                                    .beiEnter = [this](std::string) { enter(); },
                                    .klein = true})
                               .als("massstab_suche"),
                           Rollen(Spalte(std::move(k))).hoch()},
                          8)
                       .groesse(320, 380),
         .knoepfe = {Knopf({.text = tr("Abbrechen"), .bei = [this] { ein().aus.abbrechen(); }}).als("abbrechen")},
         .breite = 368,
         .rollen = false});
  }
};

}  // namespace

std::vector<MassstabVorlage> massstabVorlagenFiltern(std::string_view suche) {
  // Spaces are dropped, so "1 : 50" and "1:50" search for the same thing.
  const std::string q = ersetzt(klein(getrimmt(suche)), " ", "");
  std::vector<MassstabVorlage> aus;
  for (const MassstabVorlage& v : VORLAGEN) {
    const std::string n = std::to_string(v.nenner);
    // After "1:" the number must match exactly, without it the beginning is enough: "1:5" finds 5,
    // while "5" finds 5, 50, 500 and 5000.
    const bool zahl = q.starts_with("1:") ? q.substr(2) == n : n.starts_with(q);
    // Titles are compared in the translated form the user sees, and anywhere within them.
    if (zahl || klein(tr(v.titel)).find(q) != std::string::npos) aus.push_back(v);
  }
  return aus;
}

std::optional<double> eigenerMassstab(std::string_view suche) {
  std::string text = getrimmt(suche);
  // The part before the colon is cut off only if it is 1: "1:333,5" becomes "333,5", whereas "2:5"
  // goes on to the number parser whole.
  if (const size_t punkt = text.find(':'); punkt != std::string::npos && getrimmt(text.substr(0, punkt)) == "1")
    text = text.substr(punkt + 1);
  const auto zahl = getippteZahl(text, true);
  // Zero and negative numbers are no denominators and count as no input.
  return zahl && *zahl > 0 ? zahl : std::nullopt;
}

Aufgabe<std::optional<double>> massstabVorlageWaehlen(double aktuell) {
  // `aktuell` is captured by value because this function returns its task at once and its
  // parameter ends with it.
  return dialogZeigen<double>([aktuell](Ausgang<double> aus) { return teil<VorlagenZustand>({aktuell, aus}); });
}

}  // namespace ostrel
