// The controller's part that knows how new annotations look: colours, widths, presets, options of the tools, stamps.
#include <algorithm>

#include "data/modell/anmerkungen/werkzeug_vorgaben.h"
#include "data/plattform/einstellungen.h"
#include "widgets/werkzeuge/anmerkungs_steuerung.h"

namespace ostrel {
namespace {

// Limits for the font size in schriftSetzen: 2 becomes 4, and 200 becomes 144.
constexpr double GROESSE_MIN = 4, GROESSE_MAX = 144;

// The key under which formats and tool options are kept, in memory and in the settings. Changing
// the name of a kind would leave its stored entries unfound.
std::string schluessel(AnmerkungsArt art) { return std::string(nameVon(art)); }

// More than colours and widths: measurements keep their unit, also those for which no presets are offered.
bool merktFormat(AnmerkungsArt art) { return hatFormate(art) || istMessung(art); }

// `drin` is the wanted state, not a toggle, so repeating a call changes nothing.
void einfuegenWenn(std::set<std::string>& menge, const std::string& name, bool drin) {
  if (drin) {
    menge.insert(name);
  } else {
    menge.erase(name);
  }
}

}  // namespace

// These kinds draw in `markerFarbe` and the others in `farbe`. Reading, setting and adopting a
// colour must all go by this test, or a colour lands in the wrong one.
bool istMarkerArt(AnmerkungsArt art) {
  return art == AnmerkungsArt::hervorheben || art == AnmerkungsArt::notiz || art == AnmerkungsArt::marker;
}
bool hatBreite(AnmerkungsArt art) { return !istMarkierung(art) && !perTipp(art); }

// ---------------------------------------------------------------- colours

Farbe AnmerkungsSteuerung::farbeFuer(AnmerkungsArt art) const { return istMarkerArt(art) ? markerFarbe : farbe; }

// Outside boxes the text has the drawing colour itself. In a box `farbe` belongs to the frame, so
// the text colour comes from the stored format, and is opaque black if there is no format or it
// names none.
Farbe AnmerkungsSteuerung::textFarbeFuer(AnmerkungsArt art) const {
  if (!istKasten(art)) return farbe;
  const WerkzeugFormat* f = formatVon(art);
  return f ? f->textfarbe.value_or(0xFF000000) : 0xFF000000;
}

bool AnmerkungsSteuerung::markerPalette() const {
  // A selection outranks the tool: with a note selected, the marker colour applies even while a
  // line tool is active.
  if (auswahl) return istMarkerArt(auswahl->anmerkung->art);
  return modus == Modus::zeichnen && werkzeug && istMarkerArt(*werkzeug);
}

// ---------------------------------------------------------------- options of the tools

bool AnmerkungsSteuerung::werkzeugBleibt() const { return !werkzeug || !einmalWerkzeuge.count(schluessel(*werkzeug)); }
bool AnmerkungsSteuerung::werkzeugExklusiv() const {
  return werkzeug && exklusivWerkzeuge.count(schluessel(*werkzeug));
}

// Unset fields leave their option alone. Symbol, smoothing and diameter apply in any mode, while
// the remaining options need the eraser or a tool to belong to.
void AnmerkungsSteuerung::werkzeugOptionSetzen(const WerkzeugOption& neu) {
  if (neu.symbol) symbol = *neu.symbol;
  if (neu.glaettung) glaettung = *neu.glaettung;
  // Zero and negative diameters are ignored and the old one stays.
  if (neu.durchmesser && *neu.durchmesser > 0) durchmesser = *neu.durchmesser;
  if (modus == Modus::radierer) {
    // The set holds the exceptions, so the flag is stored inverted: `bleibt` = false inserts the
    // name. The eraser is a mode and not a kind of annotation, hence its own literal key.
    if (neu.bleibt) einfuegenWenn(einmalWerkzeuge, "radierer", !*neu.bleibt);
  } else if (werkzeug) {
    const std::string name = schluessel(*werkzeug);
    if (neu.textUebernehmen) textUebernehmen = *neu.textUebernehmen;
    if (neu.mischmodus) mischmodus = *neu.mischmodus;
    if (neu.gewellt) gewellt = *neu.gewellt;
    if (neu.bleibt) einfuegenWenn(einmalWerkzeuge, name, !*neu.bleibt);
    if (neu.exklusiv) einfuegenWenn(exklusivWerkzeuge, name, *neu.exklusiv);
    // Turning exclusivity on drops the selection. Turning it off, or not mentioning it, leaves the
    // selection as it is.
    if (neu.exklusiv.value_or(false)) {
      auswahl.reset();
      weitere.clear();
    }
  } else if (!neu.glaettung && !neu.durchmesser && !neu.symbol) {
    // Without a tool and without one of the general options nothing has changed, so neither saving
    // nor notifying is needed.
    return;
  }
  optionenSichern();
  melden();
}

void AnmerkungsSteuerung::optionenSichern() {
  // The controller also works without settings, and then the options last as long as it does.
  if (!_einstellungen) return;
  Einstellungen& e = *_einstellungen;
  e.werkzeugEinmal = {einmalWerkzeuge.begin(), einmalWerkzeuge.end()};
  e.werkzeugExklusiv = {exklusivWerkzeuge.begin(), exklusivWerkzeuge.end()};
  e.markiertenTextUebernehmen = textUebernehmen;
  e.radiererDurchmesser = durchmesser;
  e.stiftGlaettung = nameVon(glaettung);
  e.speichern();
}

// ---------------------------------------------------------------- the present style

void AnmerkungsSteuerung::stil(const Stil& neu) {
  // markerPalette decides which of the two colours is meant, by the selection first and the tool
  // second.
  if (neu.farbe) (markerPalette() ? markerFarbe : farbe) = *neu.farbe;
  if (neu.breite) breite = *neu.breite;
  if (neu.gefuellt) gefuellt = *neu.gefuellt;
  if (neu.deckkraft) deckkraft = *neu.deckkraft;
  // While drawing, a change also becomes the tool's stored format. This has to follow the
  // assignments above, because aktuellesFormat reads the values they have just set.
  if (modus == Modus::zeichnen && werkzeug && merktFormat(*werkzeug)) {
    WerkzeugFormat f = aktuellesFormat(*werkzeug);
    // Formats are immutable and may be shared with the settings, so a change puts a new object in
    // place of the old one.
    werkzeugFormate[schluessel(*werkzeug)] = std::make_shared<const WerkzeugFormat>(std::move(f));
    formateSichern();
  }
  melden();
}

// Makes the look of an existing annotation the default for new ones: completely in the format of
// its kind, and in the current values as far as the kind has them. A kind without fill or opacity
// leaves those two alone.
void AnmerkungsSteuerung::stilUebernehmen(const Anmerkung& a) {
  if (merktFormat(a.art)) {
    werkzeugFormate[schluessel(a.art)] = std::make_shared<const WerkzeugFormat>(WerkzeugFormat::aus(a));
    formateSichern();
  }
  if (a.art == AnmerkungsArt::notiz) symbol = a.symbol;
  if (a.art == AnmerkungsArt::text || istKasten(a.art)) {
    format = a.format;
    groesse = a.schriftgroesse;
  }
  (istMarkerArt(a.art) ? markerFarbe : farbe) = a.farbe;
  // While `_breiteVorMarker` is set, `breite` is the marker's width and the width of the other
  // tools waits in `_breiteVorMarker`. Otherwise the marker's width waits in `_markerBreite`. With
  // the marker active at 12, adopting a line of width 5 therefore changes the waiting width and
  // leaves the 12.
  if (a.art == AnmerkungsArt::marker && !_breiteVorMarker) {
    _markerBreite = a.breite;
  } else if (hatBreite(a.art)) {
    (_breiteVorMarker && a.art != AnmerkungsArt::marker ? *_breiteVorMarker : breite) = a.breite;
  }
  if (fuellbar(a.art)) gefuellt = a.gefuellt;
  if (hatDeckkraft(a.art)) deckkraft = a.deckkraft;
  melden();
}

void AnmerkungsSteuerung::textVorgabeSetzen(AnmerkungsArt art, TextFormat neu, double neueGroesse,
                                            std::optional<Farbe> textfarbe) {
  if (textfarbe && istKasten(art)) {
    const WerkzeugFormat* da = formatVon(art);
    // Without a stored format one is started from the current values, so that setting the text
    // colour does not reset frame, width or fill.
    WerkzeugFormat f = da ? *da : aktuellesFormat(art);
    f.textfarbe = textfarbe;
    werkzeugFormate[schluessel(art)] = std::make_shared<const WerkzeugFormat>(std::move(f));
    formateSichern();
  } else if (textfarbe) {
    // Outside boxes there is no separate text colour, so the drawing colour takes it.
    farbe = *textfarbe;
  }
  // Clamps the size and notifies, so this method needs no call to `melden` of its own.
  schriftSetzen(neu, neueGroesse);
}

void AnmerkungsSteuerung::schriftSetzen(std::optional<TextFormat> neu, std::optional<double> neueGroesse) {
  if (neueGroesse) groesse = std::clamp(*neueGroesse, GROESSE_MIN, GROESSE_MAX);
  if (neu) format = *neu;
  melden();
}

// ---------------------------------------------------------------- presets

const WerkzeugFormat* AnmerkungsSteuerung::formatVon(AnmerkungsArt art) const {
  const auto it = werkzeugFormate.find(schluessel(art));
  // The bare pointer is owned by the map's entry. Replacing or erasing that entry can end its
  // life, so callers copy the format before they store a new one.
  return it == werkzeugFormate.end() ? nullptr : it->second.get();
}

WerkzeugFormat AnmerkungsSteuerung::aktuellesFormat(AnmerkungsArt art, std::string name) const {
  const WerkzeugFormat* da = formatVon(art);
  // Starting from the stored format keeps what has no current value here, such as the text colour.
  // The name and the four values below are then overwritten.
  WerkzeugFormat f = da ? *da : WerkzeugFormat();
  f.name = std::move(name);
  f.farbe = farbeFuer(art);
  f.breite = breite;
  f.deckkraft = deckkraft;
  f.gefuellt = gefuellt;
  return f;
}

void AnmerkungsSteuerung::formatAnwenden(AnmerkungsArt art, const WerkzeugFormat& f) {
  (istMarkerArt(art) ? markerFarbe : farbe) = f.farbe;
  // Width, fill and opacity are taken only where the kind has them, so a format cannot disturb
  // values meant for other tools.
  if (hatBreite(art)) breite = f.breite;
  if (fuellbar(art)) gefuellt = f.gefuellt;
  if (hatDeckkraft(art)) deckkraft = f.deckkraft;
}

void AnmerkungsSteuerung::formateSichern() {
  if (!_einstellungen) return;
  _einstellungen->werkzeugFormate = werkzeugFormate;
  _einstellungen->speichern();
}

void AnmerkungsSteuerung::formatWaehlen(AnmerkungsArt art, WerkzeugFormat neu) {
  // Has to come before the next line, which moves `neu` away.
  formatAnwenden(art, neu);
  werkzeugFormate[schluessel(art)] = std::make_shared<const WerkzeugFormat>(std::move(neu));
  formateSichern();
  melden();
}

void AnmerkungsSteuerung::formatZuruecksetzen(AnmerkungsArt art) {
  // Only the stored format goes. The current colour, width, fill and opacity stay as they are.
  werkzeugFormate.erase(schluessel(art));
  formateSichern();
  melden();
}

const std::vector<AnmerkungsSteuerung::FormatWert>& AnmerkungsSteuerung::eigeneFormate(AnmerkungsArt art) const {
  // Gives callers a reference to return when the kind has no list. Looking up with `find` avoids
  // creating an empty entry just by asking.
  static const std::vector<FormatWert> keine;
  const auto& alle = _einstellungen ? _einstellungen->eigeneWerkzeugFormate : eigeneWerkzeugFormate;
  const auto it = alle.find(schluessel(art));
  return it == alle.end() ? keine : it->second;
}

// All tabs share one list: each would write its own copy over what another one has added.
std::vector<AnmerkungsSteuerung::FormatWert>& AnmerkungsSteuerung::eigeneAendern(AnmerkungsArt art) {
  // Creates an empty list on first use, which is why reading goes through eigeneFormate instead.
  return (_einstellungen ? _einstellungen->eigeneWerkzeugFormate : eigeneWerkzeugFormate)[schluessel(art)];
}

void AnmerkungsSteuerung::eigenesFormatSpeichern(AnmerkungsArt art, WerkzeugFormat neu) {
  auto& liste = eigeneAendern(art);
  // Names are unique within a kind. The old entry has to go before `neu` is moved from, since its
  // name is compared here.
  std::erase_if(liste, [&](const FormatWert& f) { return f->name == neu.name; });
  liste.push_back(std::make_shared<const WerkzeugFormat>(std::move(neu)));
  formateSichern();
  melden();
}

bool AnmerkungsSteuerung::eigenesFormatUmbenennen(AnmerkungsArt art, const std::string& alt, const std::string& neu) {
  // Without this, the search below would find the entry itself and refuse a rename that changes
  // nothing.
  if (alt == neu) return true;
  auto& liste = eigeneAendern(art);
  if (std::any_of(liste.begin(), liste.end(), [&](const FormatWert& f) { return f->name == neu; })) return false;
  for (FormatWert& f : liste) {
    if (f->name != alt) continue;
    // Entries are const and may be shared, so a renamed copy takes the same position in the list.
    WerkzeugFormat kopie = *f;
    kopie.name = neu;
    f = std::make_shared<const WerkzeugFormat>(std::move(kopie));
  }
  formateSichern();
  melden();
  return true;
}

void AnmerkungsSteuerung::eigenesFormatLoeschen(AnmerkungsArt art, const std::string& name) {
  std::erase_if(eigeneAendern(art), [&](const FormatWert& f) { return f->name == name; });
  formateSichern();
  melden();
}

AnmerkungPtr AnmerkungsSteuerung::mitFormat(const AnmerkungPtr& a) const {
  const WerkzeugFormat* f = formatVon(a->art);
  // Without a stored format the caller gets the same object back, not a copy.
  if (!f) return a;
  // The format adds what the tool bar has no value for, while colour, width and opacity return to
  // those of `a`. Fill does so only outside boxes: a box keeps the one from its format.
  return f->anwenden(*a)->kopie([&](AnmerkungsDaten& k) {  // but as the tool bar shows it
    k.farbe = a->farbe;
    k.breite = a->breite;
    k.deckkraft = a->deckkraft;
    if (!istKasten(a->art)) k.gefuellt = a->gefuellt;
  });
}

// Unlike mitFormat, this takes the whole look from the defaults and does not keep that of `a`:
// from the stored format if there is one, otherwise from the current values.
AnmerkungPtr AnmerkungsSteuerung::mitStandard(const AnmerkungPtr& a) const {
  const WerkzeugFormat* f = formatVon(a->art);
  const AnmerkungPtr gestylt = f ? f->anwenden(*a) : a->kopie([&](AnmerkungsDaten& k) {
    // An image keeps the colour it came with.
    if (a->art != AnmerkungsArt::bild) k.farbe = farbeFuer(a->art);
    // The same distribution of widths as in stilUebernehmen: with the marker active at 12 and 2
    // waiting, a new line gets 2.
    if (a->art == AnmerkungsArt::marker && !_breiteVorMarker) {
      k.breite = _markerBreite;
    } else if (hatBreite(a->art)) {
      k.breite = a->art == AnmerkungsArt::marker ? breite : _breiteVorMarker.value_or(breite);
    }
    if (fuellbar(a->art)) k.gefuellt = gefuellt;
    if (hatDeckkraft(a->art)) k.deckkraft = deckkraft;
  });
  // Applied on both paths, so font, size and note symbol follow the controller even where a stored
  // format exists.
  return gestylt->kopie([&](AnmerkungsDaten& k) {
    if (a->art == AnmerkungsArt::text || istKasten(a->art)) {
      k.format = format;
      k.schriftgroesse = groesse;
    }
    if (a->art == AnmerkungsArt::notiz) k.symbol = symbol;
  });
}

// ---------------------------------------------------------------- stamps

void AnmerkungsSteuerung::stempelGroesseMerken(const std::string& name, double b, double h) {
  // Written as a negation so that NaN is turned away too, along with zero and negative sizes.
  if (!(b > 0) || !(h > 0)) return;
  stempelGroessen[name] = {b, h};
  if (!_einstellungen) return;
  // Just this one entry is written, which leaves sizes under other names in the settings
  // untouched.
  _einstellungen->stempelGroessen[name] = {b, h};
  _einstellungen->speichern();
}

void AnmerkungsSteuerung::stempelGroessenLaden() {
  if (_einstellungen) stempelGroessen = _einstellungen->stempelGroessen;
}

void AnmerkungsSteuerung::stempelNameMerken(const AnmerkungPtr& a, std::string name) {
  // The keys are weak, so a remembered name keeps no annotation alive. Clearing the expired ones
  // on each insertion stops the map from growing with deleted stamps.
  std::erase_if(_stempelNamen, [](const auto& e) { return e.first.expired(); });
  _stempelNamen[a] = std::move(name);
}

std::optional<std::string> AnmerkungsSteuerung::stempelNameVon(const AnmerkungPtr& a) const {
  // The name belongs to this very object. A changed copy is a new one and has no name until it is
  // remembered again.
  const auto it = _stempelNamen.find(a);
  return it == _stempelNamen.end() ? std::nullopt : std::optional(it->second);
}

}  // namespace ostrel
