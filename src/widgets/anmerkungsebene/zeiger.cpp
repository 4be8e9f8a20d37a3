// Which press belongs to the layer, and what hovering shows. The viewer keeps the middle button, the wheel, two
// fingers, and everything in the hand mode but taps on annotations and fields.
#include <limits>

#include "widgets/anmerkungsebene/ebene_innen.h"
#include "widgets/anmerkungsebene/klicks.h"

namespace ostrel {
namespace {

// The eraser end counts as the pen, so both get the pen's reach and both report stiftAufgesetzt on
// a press.
bool istStift(Geraet g) { return g == Geraet::stift || g == Geraet::radierer; }

}  // namespace

bool AnmerkungsEbene::fingerEingabe() const { return _geraet == Geraet::finger || istStift(_geraet); }

// A pen gets the mouse's reach plus a quarter of what a finger has beyond it: with 4 for the mouse
// and 12 for the finger it is 4 + 8 / 4 = 6.
double AnmerkungsEbene::reicht(double maus, double finger) const {
  if (!fingerEingabe()) return maus;
  return _geraet == Geraet::finger ? finger : maus + (finger - maus) / 4;
}

// The result says whether the press belongs to the layer; false leaves it to the viewer. The
// editor and the parts hear of the press before that is decided, so they also learn of presses in
// the hand mode.
bool AnmerkungsEbene::druck(const SeitenZeiger& z) {
  _mods = z.mods;
  const bool finger = z.geraet == Geraet::finger;
  if (std::exchange(_geraet, z.geraet) != _geraet) bewegt();
  editor->geklickt(z.seite.index);
  // The loop runs over a copy, so a part may change the list of parts while it handles the press.
  for (const auto& t : std::vector(_teile)) t->druck(z);
  if (steuerung->modus == Modus::hand) return false;
  if (istStift(z.geraet)) steuerung->stiftAufgesetzt();
  if (!finger) return true;
  // Else the finger moves the pages: beside a pen, and everywhere but on what it has selected by a tap.
  const bool blaettert = steuerung->modus == Modus::auswahl && steuerung->auswahlDurchAntippen;
  return !steuerung->nurStift() && (!blaettert || _i->trifftAuswahl(z));
}

void AnmerkungsEbene::tipp(const SeitenZeiger& z) {
  _mods = z.mods;
  _i->tippen(z);
  bewegt();
}

// How far the pointer has to go before a press turns into a drag: 0 begins at once, infinity
// leaves the press a tap however far it goes.
double AnmerkungsEbene::schwelle(const SeitenZeiger& z) const {
  const AnmerkungsSteuerung& st = *steuerung;
  constexpr double niemals = std::numeric_limits<double>::infinity(), zittern = 8;
  if (st.modus == Modus::radierer) return 0;
  if (st.modus == Modus::textHinzufuegen) return niemals;
  if (st.modus != Modus::zeichnen || !st.werkzeug) return SeitenEbene::schwelle(z);
  const AnmerkungsArt art = *st.werkzeug;
  if (istFreihand(art)) return 0;
  // Clicks that have already begun decide for themselves, so this has to come before the rules for
  // the kinds of annotation.
  if (const auto klicks = teil<KlickTeil>(); klicks->offen()) return klicks->schwelle();
  // What is set point by point or by a tap is not dragged; the text box is the exception, since it
  // can also be drawn open as a frame.
  if (perPunkte(art) || (perTipp(art) && art != AnmerkungsArt::textkasten)) return niemals;
  // These can be drawn by clicks or by a drag, so a press that trembles by less than 8 still
  // counts as a click.
  const bool beides = zweiKlicks(art) || art == AnmerkungsArt::wolke || istKasten(art);
  return beides ? zittern : SeitenEbene::schwelle(z);
}

bool AnmerkungsEbene::willLangDruck() const {
  return steuerung->modus == Modus::textBearbeiten || steuerung->modus == Modus::feldAnlegen;
}

// The layer's own menu goes first; the viewer's opens when kontextmenue() answers false.
void AnmerkungsEbene::langDruck(const SeitenZeiger& z) {
  if (!kontextmenue(z)) editor->betrachter.kontextmenue(z.fenster);
}

bool AnmerkungsEbene::antippen(const SeitenZeiger& z) {
  _mods = z.mods;
  if (steuerung->modus == Modus::auswahl && steuerung->auswahlDurchAntippen) _i->tippen(z);
  if (steuerung->modus != Modus::hand) return true;  // a finger beside the pen
  const int seite = z.seite.index;
  const FormFeldPtr feld = feldBei(seite, z.punkt);
  // Where an annotation is hit on a signature field, the tap goes on to that annotation and not to
  // the field.
  const bool unterschrieben = feld && feld->typ == FeldTyp::unterschrift && treffer(seite, z.punkt);
  if (feld && antippbar(*feld) && !unterschrieben) {
    feldTippen(seite, feld);
    return true;
  }
  return _i->anmerkungAntippen(z);
}

bool AnmerkungsEbene::rolltMit() const {
  return _i->zug == Innen::Zug::zeichnen && _i->entwurf && istMarkierung(_i->entwurf->art);
}

// True means that the press is dealt with, even when no menu opens; false hands it back to the
// caller.
bool AnmerkungsEbene::kontextmenue(const SeitenZeiger& z) {
  // The hand that rests on the glass beside a pen wants no menu.
  if (z.geraet == Geraet::finger && (steuerung->modus == Modus::zeichnen || steuerung->modus == Modus::radierer))
    return true;
  // Stands below the early return, so a resting hand does not break off the stroke of the pen.
  if (_i->zug != Innen::Zug::keiner) abbruch();
  if (steuerung->modus != Modus::textBearbeiten || !haken.textMenue) return false;  // the editor opens its menu
  _i->los(haken.textMenue(z.fenster));
  return true;
}

// ---------------------------------------------------------------- hovering

void AnmerkungsEbene::schweben(const SeitenZeiger& z) {
  const AnmerkungsSteuerung& st = *steuerung;
  _mods = z.mods;
  const bool maus = z.geraet == Geraet::maus || z.geraet == Geraet::tastfeld;
  // verlassen() notes where the pointer was last. If hovering starts again at that very place, the
  // pointer has not moved, and nothing counts as hovered until it does.
  const bool ruht = _i->ruht == z.ort;  // the page was drawn anew below it
  if (!ruht) _i->ruht.reset();
  const auto vorher = std::exchange(_i->schwebt, maus && !ruht ? std::optional(z) : std::nullopt);
  for (const auto& t : std::vector(_teile)) t->schweben(z);
  if (st.modus == Modus::hand) {
    auto neuer = _i->hinweisBei(z);
    const auto zu = [](const auto& h) { return h ? h->zu : nullptr; };
    // The layer is drawn anew only when the hint belongs to something else, or when a hint is
    // shown and the pointer has moved.
    const bool gleich = zu(neuer) == zu(_i->hinweis) && (!neuer || (vorher && vorher->ort == z.ort));
    _i->hinweis = std::move(neuer);
    if (!gleich) neu();
    return;
  }
  if (st.modus == Modus::zeichnen && st.fangen.an && fangbar(st.werkzeug) && !offen()) gefangen(z.seite, z.punkt);
  bewegt();
}

void AnmerkungsEbene::verlassen() {
  if (const auto davor = std::exchange(_i->schwebt, std::nullopt)) _i->ruht = davor->ort;
  for (const auto& t : std::vector(_teile)) t->verlassen();
  if (std::exchange(_i->hinweis, std::nullopt)) neu();
  // While a drag is on, the snapped point stays, as the drag goes on outside the layer.
  if (_i->zug == Innen::Zug::keiner) _fang.reset();
  bewegt();
}

std::optional<Zeigerform> AnmerkungsEbene::zeigerform(const SeitenZeiger& z) {
  // The parts are asked first and the first answer wins; the mode decides only when none of them
  // has a shape.
  for (const auto& t : _teile)
    if (const auto form = t->zeigerform(z)) return form;
  const PdfPunkt p = z.punkt;
  const int seite = z.seite.index;
  switch (steuerung->modus) {
    case Modus::hand: {
      const FormFeldPtr feld = feldBei(seite, p);
      const bool da = (feld && antippbar(*feld)) || treffer(seite, p) || fremdeBei(seite, p, Fremde::texte);
      return da ? std::optional(Zeigerform::hand) : std::nullopt;
    }
    case Modus::auswahl:
      return treffer(seite, p) ? Zeigerform::verschieben : Zeigerform::normal;
    case Modus::zeichnen:
    case Modus::feldAnlegen:
      return steuerung->textWerkzeug() ? Zeigerform::text : Zeigerform::kreuz;
    case Modus::textBearbeiten:
    case Modus::textHinzufuegen:
      return Zeigerform::text;
    default:
      return Zeigerform::normal;
  }
}

void AnmerkungsEbene::steuerungGeaendert() {
  const AnmerkungsSteuerung& st = *steuerung;
  if (st.modus != Modus::hand) _i->hinweis.reset();
  // A tool chosen by a key in the middle of a drawing ends it; the hand that is only held does not.
  if (_i->zug == Innen::Zug::zeichnen && st.modus != Modus::zeichnen && !st.gehaltenJetzt()) _i->zugWeg();
  _i->anfragenErfuellen();
}

}  // namespace ostrel
