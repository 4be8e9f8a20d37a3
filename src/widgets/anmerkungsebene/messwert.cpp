/*
 * Puts a text field over the label of a measurement and stores what is typed as the text of the
 * annotation. Annotations are replaced by changed copies, so `_a` has to follow each change:
 * `merken` sets it to the new copy, and `blattGeaendert` looks up the successor when the page
 * changes otherwise. `fertig` stores once more, lets go of `_a` and selects the result.
 */
#include "widgets/anmerkungsebene/messwert.h"

#include <algorithm>

#include "data/modell/anmerkungen/anmerkung_anordnen.h"
#include "grund/text.h"
#include "widgets/malen/anmerkungs_maler.h"

namespace ostrel {

bool MesswertTeil::bearbeiten(int seite, const AnmerkungPtr& a) {
  if (!istMessung(a->art) || a->art == AnmerkungsArt::zaehlen || a->gesperrt) return false;
  beenden();
  // An earlier input that could not be ended keeps its field and its `_a`; the call still counts
  // as handled.
  if (offen()) return true;
  st.imWerkzeugAuswaehlen({});
  _a = a;
  // Who writes into a room clicks on its middle, where the value stands: that must stay.
  const bool daneben = st.modus == Modus::zeichnen && st.werkzeug && hatText(*st.werkzeug);
  oeffnen(seite, a->messText() + (daneben ? " " : ""), !daneben);
  return true;
}

void MesswertTeil::merken(int seite, std::string inhalt) {
  // This also takes off the blank that `bearbeiten` may have added.
  inhalt = getrimmt(inhalt);
  // The measured value typed as it is counts as no text of its own.
  if (inhalt == _a->messTextGemessen()) inhalt.clear();
  const AnmerkungPtr neu = _a->kopie([&](AnmerkungsDaten& k) { k.text = inhalt; });
  ebene.aendern(seite, _a, neu);
  _a = neu;
}

void MesswertTeil::fertig(int seite, std::string inhalt) {
  merken(seite, std::move(inhalt));
  const AnmerkungPtr neu = std::exchange(_a, nullptr);
  const auto& da = ebene.anmerkungen(seite);
  // If the change was not taken, the copy is not on the page and nothing is selected.
  if (std::find(da.begin(), da.end(), neu) != da.end()) st.imWerkzeugAuswaehlen({{neu, seite}});
}

void MesswertTeil::blattGeaendert(const SeitenEintrag& vorher, const SeitenEintrag& jetzt) {
  const auto neu = nachfolger({_a}, vorher.anmerkungen, jetzt.anmerkungen);
  if (!neu.empty()) _a = neu[0];
}

Kinder MesswertTeil::bauen(const SeitenAnsicht& s) {
  if (!offen() || s.index != seite()) return {};
  constexpr double kleinsteSchrift = 12, kleinsteBreite = 140;
  const Punkt mitte = zuBildschirm(_a->messLage().mitte, s);
  const double schrift = std::max(kleinsteSchrift, std::max(9.0, 4 * _a->breite) * s.faktor);
  // Ten characters at size 18 need 10 * 18 * 0.7 + 24 = 150 pixels; five would need 87 and get
  // 140.
  const double breite = std::max(kleinsteBreite, double(utf16Laenge(_a->messText())) * schrift * 0.7 + 24);
  FeldArt feld = this->feld();
  feld.platzhalter = _a->messTextGemessen();
  feld.schrift = schriftBeschreibung({}, schrift);
  feld.ausrichtung = 0.5;
  feld.farbe = _a->farbe | 0xFF000000;
  feld.beiEnter = [this](std::string) { beenden(); };
  return {feldTafel(Feld(std::move(feld)).vorlesen(tr("Messwert")).als("messwert_auf_seite"), FELD_RAHMEN, 6, 4)
              .als("messwert")
              .platz({.links = mitte.x - breite / 2, .oben = mitte.y - (1.6 * schrift + 8) / 2, .breite = breite})};
}

}  // namespace ostrel
