/*
 * Shows a button that reflects whether snapping is on and opens a menu for changing the snapping
 * options. One table of rows drives both directions: it produces the menu lines, and after a
 * choice it is walked again to find the option whose id came back. The changed options go to the
 * controller as a whole, and its notification makes the button rebuild.
 */
#include "widgets/werkzeuge/fang_menue.h"

#include <string>
#include <vector>

#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"
#include "widgets/werkzeuge/anmerkungs_steuerung.h"

namespace ostrel {
namespace {

// Ties a menu row to the flag it toggles through a pointer to member. A null `wert` makes the row
// a separator, and then `name` is null as well.
struct Zeile {
  bool FangOptionen::*wert;
  const char* name;
  std::string_view text;
};
// The order here is the order in the menu. A new flag needs just a row, provided its `name` is
// unique, since the id is made from it.
constexpr Zeile ZEILEN[] = {
    {&FangOptionen::an, "an", trSpaeter("Einrasten (Strg+Umschalt+Ü)")},
    {nullptr, nullptr, {}},
    {&FangOptionen::gitter, "gitter", trSpaeter("Am Raster")},
    {&FangOptionen::nurGitterSchnitt, "nurGitterSchnitt", trSpaeter("Nur an Schnittpunkten des Rasters")},
    {&FangOptionen::hilfslinien, "hilfslinien", trSpaeter("An Hilfslinien")},
    {&FangOptionen::objekte, "objekte", trSpaeter("An Objekten")},
    {&FangOptionen::nurAnmerkungen, "nurAnmerkungen", trSpaeter("Nur an Anmerkungen (nicht an Linien des Plans)")},
    {nullptr, nullptr, {}},
    {&FangOptionen::endpunkt, "endpunkt", trSpaeter("Endpunkt")},
    {&FangOptionen::kante, "kante", trSpaeter("Kante")},
    {&FangOptionen::mittelpunkt, "mittelpunkt", trSpaeter("Mittelpunkt")},
    {&FangOptionen::zentriert, "zentriert", trSpaeter("Zentriert")},
    {&FangOptionen::schnittpunkt, "schnittpunkt", trSpaeter("Schnittpunkt")},
    {nullptr, nullptr, {}},
};
// Stands apart from the table because the generated threshold rows come between the two.
constexpr Zeile MARKIERUNG = {&FangOptionen::markierung, "markierung",
                              trSpaeter("Markierungen beim Einrasten anzeigen")};

// The colon keeps these ids distinct from those of the flags, which are "fang_" plus a plain name.
std::string id(FangSchwelle s) { return "fang_schwelle:" + std::string(nameVon(s)); }

std::vector<MenueZeile> zeilen(const FangOptionen& o) {
  std::vector<MenueZeile> aus;
  const auto dazu = [&](const Zeile& z) {
    if (!z.wert) return aus.push_back({.trenner = true});
    // With snapping off, the main switch is the one flag row that stays active, so that it can be
    // turned on again.
    aus.push_back({.id = std::string("fang_") + z.name,
                   .text = tr(z.text),
                   .aktiv = o.an || z.wert == &FangOptionen::an,
                   .haken = o.*z.wert});
  };
  for (const Zeile& z : ZEILEN) dazu(z);
  for (const FangSchwelle s : alle<FangSchwelle>())
    aus.push_back({.id = id(s),
                   .text = tr("Schwellwert: {0}", {tr(bezeichnungVon(s))}),
                   .aktiv = o.an,
                   .haken = o.schwelle == s});
  dazu(MARKIERUNG);
  return aus;
}

Aufgabe<> waehlen(std::shared_ptr<AnmerkungsSteuerung> steuerung, Anker knopf) {
  // The controller is a by-value parameter and so lives in the coroutine's frame: it stays alive
  // while the menu is open.
  const auto wahl = co_await menueZeigen(knopf, zeilen(steuerung->fangen));
  if (!wahl) co_return;
  // Read again after the wait, so that a change made while the menu was open is not overwritten
  // with older values.
  FangOptionen o = steuerung->fangen;
  const auto umkehren = [&](const Zeile& z) {
    // `z.wert` has to be tested first, because a separator's null `name` must not be turned into a
    // string.
    if (z.wert && *wahl == std::string("fang_") + z.name) o.*z.wert = !(o.*z.wert);
  };
  for (const Zeile& z : ZEILEN) umkehren(z);
  umkehren(MARKIERUNG);
  for (const FangSchwelle s : alle<FangSchwelle>())
    if (*wahl == id(s)) o.schwelle = s;
  steuerung->fangSetzen(o);
}

struct Eingaben {
  std::shared_ptr<AnmerkungsSteuerung> steuerung;
};
class FangKnopf : public ZustandMit<Eingaben> {
  const Anker _ort;
  Abo _abo;

  void start() override {
    // Snapping can also change elsewhere. Rebuilding on notification keeps the symbol's state and
    // its hint in step with the controller.
    _abo = ein().steuerung->hoeren([this] { neuBauen(); });
  }

  Knoten bauen() override {
    const bool an = ein().steuerung->fangen.an;
    return SymbolKnopf({.symbol = "fangziel",
                        .hinweis = an ? tr("Einrasten an (Punkte, Kanten, Hilfslinien, Raster)") : tr("Einrasten aus"),
                        .bei = [this] { return waehlen(ein().steuerung, _ort); },
                        .gewaehlt = an})
        .anker(_ort)
        .als("fang_menue");
  }
};

}  // namespace

Knoten FangMenue(std::shared_ptr<AnmerkungsSteuerung> steuerung) { return teil<FangKnopf>({std::move(steuerung)}); }

}  // namespace ostrel
