/*
 * Switches mode and tool, and keeps selection, widths and waiting things consistent around each
 * switch before the listeners are told. Modes are entered through `modusSetzen` or the quieter
 * `werkzeugWeg`, drawing tools through `waehlen`, which also applies the tool's preset. The
 * selection is `auswahl` with `weitere` behind it, and `weitere` counts for nothing without the
 * former. Holding the hand puts the state aside in `_gehalten`; `modusSetzen` and `waehlen` drop
 * it, so that letting go cannot undo a newer choice. What is to be placed is stored first, and
 * then its tool is chosen.
 */
#include "widgets/werkzeuge/anmerkungs_steuerung.h"

#include <algorithm>
#include <unordered_map>

#include "data/plattform/einstellungen.h"
#include "grund/schleife.h"

namespace ostrel {
namespace {

// Removes the value, or appends it when there was nothing to remove, so toggling never enters it
// twice.
template <class T>
void umschaltenIn(std::vector<T>& liste, const T& wert) {
  if (std::erase(liste, wert) == 0) liste.push_back(wert);
}

// Odd values of `drehung` swap the sides: a frame 100 wide and 40 high gives 40 and 100 at 1, but
// 100 and 40 at 2.
PdfPunkt gelesen(const Anmerkung& a) {  // its width and height as one reads it
  const PdfRechteck r = a.rahmen();
  return a.drehung & 1 ? PdfPunkt{r.hoehe(), r.breite()} : PdfPunkt{r.breite(), r.hoehe()};
}

}  // namespace

// With settings, the pen mode is the settings' own object, shared by every control made from them;
// without, each control has its own. The settings are not owned and must outlive this object,
// which writes to them later.
AnmerkungsSteuerung::AnmerkungsSteuerung(Einstellungen* einstellungen)
    : _einstellungen(einstellungen),
      _stiftmodus(einstellungen ? einstellungen->stiftmodus : std::make_shared<Stiftmodus>()) {
  if (!_einstellungen) return;
  const Einstellungen& e = *_einstellungen;
  farbe = e.farbe;
  markerFarbe = e.markerFarbe;
  breite = e.breite;
  groesse = e.schriftgroesse;
  einmalWerkzeuge = {e.werkzeugEinmal.begin(), e.werkzeugEinmal.end()};
  exklusivWerkzeuge = {e.werkzeugExklusiv.begin(), e.werkzeugExklusiv.end()};
  textUebernehmen = e.markiertenTextUebernehmen;
  werkzeugFormate = e.werkzeugFormate;
  fangen = e.fangen;
  durchmesser = e.radiererDurchmesser;
  glaettung = glaettungAusName(e.stiftGlaettung);
  stempelGroessen = e.stempelGroessen;
}

AnmerkungsSteuerung::~AnmerkungsSteuerung() = default;

// ---------------------------------------------------------------- mode and tool

bool AnmerkungsSteuerung::textWerkzeug() const {
  return modus == Modus::textHinzufuegen || zeichnet(AnmerkungsArt::text) || zeichnet(AnmerkungsArt::textkasten);
}

// The marker has a width of its own, which every other tool leaves behind.
void AnmerkungsSteuerung::markerVerlassen(std::optional<AnmerkungsArt> neu) {
  // `_breiteVorMarker` has a value just while `breite` is the marker's. Choosing the marker again
  // therefore changes nothing.
  if (!_breiteVorMarker || neu == AnmerkungsArt::marker) return;
  // With 2 put aside and the marker set to 15, `_markerBreite` becomes 15 and `breite` 2 again.
  _markerBreite = breite;
  breite = *std::exchange(_breiteVorMarker, std::nullopt);
}

// Tells nobody and leaves selection and `_gehalten` alone: the callers see to these and call
// `melden` when all is set.
void AnmerkungsSteuerung::werkzeugWeg(Modus neu) {
  markerVerlassen();
  modus = neu;
  werkzeug.reset();
  feldTyp.reset();
  kalibrieren = false;
}

void AnmerkungsSteuerung::modusSetzen(Modus neu) {
  werkzeugWeg(neu);
  _gehalten.reset();
  zoomWerkzeug = false;
  korrekturAuswahl.reset();
  auswahlDurchAntippen = false;
  // Chosen fields survive only in the mode that edits them, chosen annotations only in `auswahl`.
  if (neu != Modus::feldAnlegen) feldAuswahl.clear();
  if (neu != Modus::auswahl) {
    auswahl.reset();
    weitere.clear();
    mehrfach = false;
  }
  melden();
}

void AnmerkungsSteuerung::modusUmschalten(Modus neu) { modusSetzen(modus == neu ? Modus::hand : neu); }

void AnmerkungsSteuerung::waehlen(AnmerkungsArt art) {
  markerVerlassen(art);
  _gehalten.reset();
  zoomWerkzeug = false;
  // The width is put aside only on entering. Done again with the marker on, it would save the
  // marker's width as that of the other tools.
  if (art == AnmerkungsArt::marker && !_breiteVorMarker) {
    _breiteVorMarker = breite;
    breite = _markerBreite;
  }
  modus = Modus::zeichnen;
  werkzeug = art;
  kalibrieren = false;
  feldTyp.reset();
  // Back to plain text each time, so callers that want another mode set it after this function.
  markierModus = MarkierModus::text;
  korrekturAuswahl.reset();
  auswahl.reset();
  weitere.clear();
  // After the exchange of widths, which would otherwise overwrite what the preset sets.
  if (const WerkzeugFormat* f = formatVon(art)) formatAnwenden(art, *f);
  melden();
}

void AnmerkungsSteuerung::umschalten(AnmerkungsArt art) {
  // With a special mode of the highlighter on, this does not switch off but goes on to plain
  // highlighting.
  if (zeichnet(art) && markierModus == MarkierModus::text) return modusSetzen(Modus::hand);
  waehlen(art);
}

void AnmerkungsSteuerung::sonderUmschalten(MarkierModus art) {
  if (sonderAktiv(art)) return modusSetzen(Modus::hand);
  waehlen(AnmerkungsArt::hervorheben);
  markierModus = art;
  melden();
}

void AnmerkungsSteuerung::korrekturUmschalten() {
  if (korrigiert()) return modusSetzen(Modus::hand);
  waehlen(AnmerkungsArt::ersetzen);
  markierModus = MarkierModus::korrektur;
  melden();
}

void AnmerkungsSteuerung::feldWerkzeugUmschalten(FeldTyp typ) {
  // A second press leads back to `formular`, not to the hand.
  if (modus == Modus::feldAnlegen && feldTyp == typ) return modusSetzen(Modus::formular);
  werkzeugWeg(Modus::feldAnlegen);
  _gehalten.reset();
  feldTyp = typ;
  auswahl.reset();
  weitere.clear();
  melden();
}

// No toggle: calling it again leaves the tool on, unlike `feldWerkzeugUmschalten`.
void AnmerkungsSteuerung::rahmenAufziehen() {
  werkzeugWeg(Modus::feldAnlegen);
  _gehalten.reset();
  feldTyp = FeldTyp::unterschrift;
  auswahl.reset();
  weitere.clear();
  melden();
}

void AnmerkungsSteuerung::bereichSetzen(Bereich neu) {
  bereich = neu;
  modusSetzen(neu == Bereich::formular ? Modus::formular : Modus::hand);
}

void AnmerkungsSteuerung::zoomSetzen(bool an) {
  if (modus != Modus::hand) modusSetzen(Modus::hand);
  _gehalten.reset();
  // Set after `modusSetzen`, which clears it. When the hand is on already, that call is left out
  // and the selection stays.
  zoomWerkzeug = an;
  melden();
}

void AnmerkungsSteuerung::einrastenUmschalten() {
  einrasten = !einrasten;
  melden();
}

bool AnmerkungsSteuerung::handHalten() {
  // A repeated key press must not put the held hand itself aside in place of the earlier state.
  if (_gehalten) return true;
  if (modus == Modus::hand && !zoomWerkzeug) return false;
  // The values stand in the order of the members of `Gehalten`.
  _gehalten = Gehalten{auswahl,      weitere, feldAuswahl, auswahlDurchAntippen, zoomWerkzeug, feldTyp,
                       markierModus, modus,   werkzeug};
  // Set one by one: `modusSetzen` would drop `_gehalten`, and `werkzeugWeg` would give up the
  // marker's width, which `handLoslassen` does not bring back.
  modus = Modus::hand;
  zoomWerkzeug = false;
  werkzeug.reset();
  feldTyp.reset();
  auswahl.reset();
  weitere.clear();
  melden();
  return true;
}

void AnmerkungsSteuerung::handLoslassen() {
  // Taken out before the check, so that an outdated state is gone as well.
  const auto g = std::exchange(_gehalten, std::nullopt);
  if (!g || modus != Modus::hand || zoomWerkzeug) return;  // something else was chosen meanwhile
  auswahl = g->auswahl;
  weitere = g->weitere;
  feldAuswahl = g->feldAuswahl;
  auswahlDurchAntippen = g->auswahlDurchAntippen;
  zoomWerkzeug = g->zoomWerkzeug;
  feldTyp = g->feldTyp;
  markierModus = g->markierModus;
  modus = g->modus;
  werkzeug = g->werkzeug;
  melden();
}

// ---------------------------------------------------------------- pens

bool AnmerkungsSteuerung::nurStift() const { return _stiftmodus->an; }

void AnmerkungsSteuerung::stiftAufgesetzt() {
  // A pen switches the mode on only as long as the user has not decided.
  if (_stiftmodus->an || _stiftmodus->gewaehlt) return;
  _stiftmodus->an = true;  // for good: the hand rests on the glass again after each pause
  melden();
}

void AnmerkungsSteuerung::nurStiftSetzen(bool an) {
  // Noted even if the value stays the same: choosing "off" while it is off still keeps later pens
  // from switching it on.
  _stiftmodus->gewaehlt = true;
  if (std::exchange(_stiftmodus->an, an) != an) melden();
}

// ---------------------------------------------------------------- selection

std::vector<AnmerkungPtr> AnmerkungsSteuerung::ausgewaehlte() const {
  if (!auswahl) return {};
  std::vector<AnmerkungPtr> aus{auswahl->anmerkung};
  aus.insert(aus.end(), weitere.begin(), weitere.end());
  return aus;
}

bool AnmerkungsSteuerung::istAusgewaehlt(const AnmerkungPtr& a) const {
  return auswahl && (auswahl->anmerkung == a || std::find(weitere.begin(), weitere.end(), a) != weitere.end());
}

void AnmerkungsSteuerung::imWerkzeugAuswaehlen(std::optional<AnmerkungAufSeite> neu) {
  auswahl = std::move(neu);
  weitere.clear();
  melden();
}

void AnmerkungsSteuerung::anmerkungAntippen(AnmerkungAufSeite neu) {
  werkzeugWeg(Modus::auswahl);
  _gehalten.reset();
  auswahl = std::move(neu);
  weitere.clear();
  auswahlDurchAntippen = true;
  melden();
}

void AnmerkungsSteuerung::mehrereAuswaehlen(int seite, std::vector<AnmerkungPtr> liste) {
  auswahl.reset();
  if (!liste.empty()) {
    // Of A, B, C the first becomes the main one and B, C stay. The moved-from entry must be
    // erased, or it would head `weitere`.
    auswahl = {std::move(liste.front()), seite};
    liste.erase(liste.begin());
  }
  weitere = std::move(liste);
  melden();
}

void AnmerkungsSteuerung::weitereUmschalten(const AnmerkungPtr& a) {
  umschaltenIn(weitere, a);
  melden();
}

bool AnmerkungsSteuerung::mehrfachKlick(const AnmerkungAufSeite& treffer, bool mehrfachTaste) {
  // `weitere` knows no page of its own, so only annotations on the main one's page can join.
  if ((!mehrfachTaste && !mehrfach) || !auswahl || auswahl->seite != treffer.seite) return false;
  werkzeugWeg(Modus::auswahl);
  if (auswahl->anmerkung != treffer.anmerkung) {
    weitereUmschalten(treffer.anmerkung);
    return true;
  }
  // A click on the main one takes it out, and the next moves up: A with B, C becomes B with C. A
  // alone stays selected.
  if (!weitere.empty()) {
    auswahl->anmerkung = weitere.front();
    weitere.erase(weitere.begin());
  }
  melden();
  return true;
}

void AnmerkungsSteuerung::mehrfachUmschalten() {
  mehrfach = !mehrfach;
  melden();
}

void AnmerkungsSteuerung::feldAuswahlUmschalten(const FormFeldPtr& feld) {
  umschaltenIn(feldAuswahl, feld);
  melden();
}

void AnmerkungsSteuerung::feldAuswahlLeeren() {
  if (feldAuswahl.empty()) return;
  feldAuswahl.clear();
  melden();
}

// Replaces in place, so the order stays; fields without an entry are kept.
void AnmerkungsSteuerung::feldAuswahlErsetzen(const std::map<FormFeldPtr, FormFeldPtr>& ersatz) {
  for (FormFeldPtr& f : feldAuswahl)
    if (const auto it = ersatz.find(f); it != ersatz.end()) f = it->second;
  melden();
}

void AnmerkungsSteuerung::korrekturAuswahlSetzen(std::optional<KorrekturAuswahl> neu) {
  if (!neu && !korrekturAuswahl) return;
  korrekturAuswahl = std::move(neu);
  melden();
}

// Each pointer is looked up once, so chains are not followed: with the pairs A to B and B to C, A
// ends at B.
void AnmerkungsSteuerung::nachziehen(const std::vector<std::pair<AnmerkungPtr, AnmerkungPtr>>& paare) {
  const std::unordered_map<AnmerkungPtr, AnmerkungPtr> neue(paare.begin(), paare.end());
  const auto folgen = [&](AnmerkungPtr& a) {
    if (const auto neu = neue.find(a); neu != neue.end()) a = neu->second;
  };
  // Generic because this object and `Gehalten` both have `auswahl` and `weitere`.
  const auto auswahlFolgen = [&](auto& halter) {
    if (halter.auswahl) folgen(halter.auswahl->anmerkung);
    for (AnmerkungPtr& a : halter.weitere) folgen(a);
  };
  auswahlFolgen(*this);
  // The state put aside must follow too, or letting go of the hand would select annotations
  // already replaced.
  if (_gehalten) auswahlFolgen(*_gehalten);
  for (OffenesFenster& f : fenster) folgen(f.anmerkung);
  for (const auto& [alt, neu] : paare) {
    const auto name = stempelNameVon(alt);
    if (!name) continue;
    // Names hang on the annotation object, so the new one needs its own entry.
    stempelNameMerken(neu, *name);
    const PdfPunkt vorher = gelesen(*alt), jetzt = gelesen(*neu);  // the next one is as large, however that was said
    // A size that changed along with the text is not remembered. Turning alone is no new size
    // either: 100 by 40 at `drehung` 0 and a frame of 40 by 100 at 1 both read as 100 by 40.
    if (alt->text == neu->text && abstand(vorher, jetzt) > 0.01) stempelGroesseMerken(*name, jetzt.x, jetzt.y);
  }
}

// ---------------------------------------------------------------- what the next tap places

void AnmerkungsSteuerung::bildBereit(std::shared_ptr<const BildDaten> neu, std::optional<std::string> stempelName) {
  bild = std::move(neu);
  // Overwritten even without a name, so that a plain picture does not go by the last stamp's.
  stempel = std::move(stempelName);
  waehlen(AnmerkungsArt::bild);
}

void AnmerkungsSteuerung::stempelBereit(std::string text, Farbe neu, std::optional<std::string> name,
                                        TextSchrift schrift) {
  stempelVorlage = {neu, std::move(text)};
  stempelSchrift = schrift;
  stempel = std::move(name);
  waehlen(AnmerkungsArt::stempel);
}

void AnmerkungsSteuerung::unterschriftBereit(GezeichneteUnterschrift neu) {
  unterschrift = std::move(neu);
  waehlen(AnmerkungsArt::unterschrift);
}

void AnmerkungsSteuerung::anhangBereit(std::string name, Bytes bytes) {
  anhang = {std::move(bytes), std::move(name)};
  waehlen(AnmerkungsArt::anhang);
}

// Taken and cleared in one step, without telling; a second call gets nothing.
std::optional<WartendeDatei> AnmerkungsSteuerung::anhangNehmen() { return std::exchange(anhang, std::nullopt); }

void AnmerkungsSteuerung::tippAnfordern(int seite, PdfPunkt punkt) {
  tippAnfrage = {punkt, seite};
  melden();
}

// ---------------------------------------------------------------- view and measuring

void AnmerkungsSteuerung::anzeigeSetzen(AnzeigeFilter neu) {
  anzeige = std::move(neu);
  std::erase_if(weitere, [&](const AnmerkungPtr& a) { return !anzeige.zeigt(*a); });
  // If the main one is hidden the whole selection goes, even what is still shown; none moves up as
  // in `mehrfachKlick`.
  if (auswahl && !anzeige.zeigt(*auswahl->anmerkung)) {
    auswahl.reset();
    weitere.clear();
  }
  melden();
}

void AnmerkungsSteuerung::hervorhebenUmschalten() {
  felderHervorheben = !felderHervorheben;
  melden();
}

void AnmerkungsSteuerung::tabReihenfolgeUmschalten() {
  tabReihenfolge = !tabReihenfolge;
  melden();
}

void AnmerkungsSteuerung::objektRahmenSetzen(std::optional<int> seite, std::vector<PdfRechteck> rahmen) {
  objektRahmenSeite = seite;
  objektRahmen = std::move(rahmen);
  melden();
}

void AnmerkungsSteuerung::massstabSetzen(double neu, bool kalibrierenAn) {
  massstab = neu;
  // A call with the scale alone ends a running calibration, as `kalibrierenAn` is false by
  // default.
  kalibrieren = kalibrierenAn;
  melden();
}

void AnmerkungsSteuerung::fangSetzen(FangOptionen neu) {
  fangen = neu;
  // Stored at once; without settings the choice lasts only as long as this object.
  if (_einstellungen) {
    _einstellungen->fangen = neu;
    _einstellungen->speichern();
  }
  melden();
}

}  // namespace ostrel
