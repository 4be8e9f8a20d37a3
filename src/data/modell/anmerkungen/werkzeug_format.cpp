/*
 * Carries a style from an annotation into a preset, from there onto other annotations, and through
 * JSON. The kind of the annotation decides on both ways what applies. An empty text colour, line
 * end or unit and a negative `stellen` mean "not set", and the annotation then keeps its own.
 */
#include "data/modell/anmerkungen/werkzeug_format.h"

#include <algorithm>
#include <climits>

#include "grund/json.h"

namespace ostrel {

// What the kind does not offer is left at its default, so clouds, patterns and ends that have no
// effect do not make two presets unequal.
WerkzeugFormat WerkzeugFormat::aus(const Anmerkung& a, std::string name) {
  return {.name = std::move(name),
          .farbe = a.farbe,
          .breite = a.breite,
          .deckkraft = a.deckkraft,
          .gefuellt = a.gefuellt,
          .fuellfarbe = a.fuellfarbe,
          .textfarbe = a.textfarbe,
          .wolkig = a.wolkenfaehig() ? a.wolkig : 0,
          .strichmuster = a.musterfaehig() ? a.strichmuster : std::vector<double>(),
          .anfang = a.endenWaehlbar() ? a.anfang : std::nullopt,
          .ende = a.endeWaehlbar() ? a.ende : std::nullopt,
          .eckenradius = a.eckenradius,
          .anfangSkala = a.anfangSkala,
          .endeSkala = a.endeSkala,
          .einheit = a.messEinheit,
          .stellen = a.messStellen};
}

// Changes a copy and leaves `a` alone. The tests ask `a`, so they do not depend on what was
// already set in `k`.
AnmerkungPtr WerkzeugFormat::anwenden(const Anmerkung& a) const {
  return a.kopie([&](AnmerkungsDaten& k) {
    if (a.art != AnmerkungsArt::bild) k.farbe = farbe;
    if (!istMarkierung(a.art) && !perTipp(a.art)) k.breite = breite;
    if (hatDeckkraft(a.art)) k.deckkraft = deckkraft;
    if (fuellbar(a.art)) {
      k.gefuellt = gefuellt;
      // Unlike the text colour, an empty fill colour is taken over, too, and removes the one that
      // was there.
      k.fuellfarbe = fuellfarbe;
    }
    if (textfarbe && (a.art == AnmerkungsArt::textkasten || a.art == AnmerkungsArt::legende)) k.textfarbe = textfarbe;
    if (a.wolkenfaehig()) k.wolkig = wolkig;
    if (a.musterfaehig()) k.strichmuster = strichmuster;
    if (a.endenWaehlbar() && anfang) k.anfang = anfang;
    if (a.endeWaehlbar() && ende) k.ende = ende;
    if (a.endeWaehlbar()) k.anfangSkala = anfangSkala, k.endeSkala = endeSkala;
    // Needed beside the case above, since a kind with line ends need not be fillable.
    if (a.endenWaehlbar()) k.fuellfarbe = fuellfarbe;  // of closed line ends
    if (a.art == AnmerkungsArt::rechteck || a.art == AnmerkungsArt::hervorheben) k.eckenradius = eckenradius;
    if (istMessung(a.art) && !einheit.empty()) k.messEinheit = einheit;
    if (istMessung(a.art) && stellen >= 0) k.messStellen = stellen;
  });
}

// Writes optional parts only when they differ from their defaults; fromJson puts the same defaults
// back where a key is missing. A new field must be added in both.
Json WerkzeugFormat::toJson() const {
  Json f{{"name", name}, {"farbe", farbe}, {"breite", breite}, {"deckkraft", deckkraft}, {"gefuellt", gefuellt}};
  if (fuellfarbe) f["fuellfarbe"] = *fuellfarbe;
  if (textfarbe) f["textfarbe"] = *textfarbe;
  if (wolkig > 0) f["wolkig"] = wolkig;
  if (!strichmuster.empty()) f["strichmuster"] = strichmuster;
  if (anfang) f["anfang"] = pdfVon(*anfang);
  if (ende) f["ende"] = pdfVon(*ende);
  if (eckenradius > 0) f["radius"] = eckenradius;
  if (anfangSkala > 0) f["skalaA"] = anfangSkala;
  if (endeSkala > 0) f["skalaE"] = endeSkala;
  if (!einheit.empty()) f["einheit"] = einheit;
  if (stellen >= 0) f["stellen"] = stellen;
  return f;
}

WerkzeugFormat WerkzeugFormat::fromJson(const Json& f) {
  WerkzeugFormat w;
  w.name = textFeld(f, "name");
  // The default of the fresh preset serves as fallback, here and in the next two lines.
  w.farbe = Farbe(ganzFeld(f, "farbe", w.farbe));
  w.breite = std::clamp(zahlFeld(f, "breite", w.breite), 0.0, 200.0);
  w.deckkraft = std::clamp(zahlFeld(f, "deckkraft", w.deckkraft), 0.0, 1.0);
  w.gefuellt = wahrFeld(f, "gefuellt");
  // Asks for the key first, so that "no colour" stays apart from a colour of 0.
  if (jsonFeld(f, "fuellfarbe")) w.fuellfarbe = Farbe(ganzFeld(f, "fuellfarbe"));
  if (jsonFeld(f, "textfarbe")) w.textfarbe = Farbe(ganzFeld(f, "textfarbe"));
  // Limited before it is narrowed: 2^40 becomes INT_MAX, where a plain cast would leave 0.
  w.wolkig = int(std::clamp<long long>(ganzFeld(f, "wolkig"), INT_MIN, INT_MAX));
  for (const Json& laenge : listenFeld(f, "strichmuster")) w.strichmuster.push_back(alsZahl(laenge, "strichmuster"));
  if (jsonFeld(f, "anfang")) w.anfang = linienendeAusPdf(textFeld(f, "anfang"));
  if (jsonFeld(f, "ende")) w.ende = linienendeAusPdf(textFeld(f, "ende"));
  w.eckenradius = std::clamp(zahlFeld(f, "radius"), 0.0, 1000.0);
  w.anfangSkala = std::clamp(zahlFeld(f, "skalaA"), 0.0, 100.0);
  w.endeSkala = std::clamp(zahlFeld(f, "skalaE"), 0.0, 100.0);
  w.einheit = textFeld(f, "einheit");
  // A missing value gives -1, "not set"; 9 becomes 4.
  w.stellen = int(std::clamp<long long>(ganzFeld(f, "stellen", -1), -1, 4));
  return w;
}

}  // namespace ostrel
