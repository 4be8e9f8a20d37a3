/*
 * Lets form fields be drawn, edited, copied, aligned and deleted on the pages of a document, and
 * keeps the calculations that name other fields in step with that. A field is changed by making a
 * copy with `kopie` and swapping it in, so a held pointer goes stale after a change, and the code
 * then finds the field again by name and place. Questions about rows and columns are asked of
 * upright twins of the fields, and the answers are written back by name through
 * `rechnungenSetzen`. `_vorbilder` remembers for each copy its model and the formulas that it was
 * given here, which tells these apart from formulas chosen by hand. What is uncertain is not
 * changed but offered in a message, whose action looks at the document anew when it is clicked.
 */
#include "widgets/formular/feld_entwurf.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <set>

#include "data/dokument/seiten_werkzeuge.h"
#include "data/modell/formular/feld_anordnung.h"
#include "data/modell/formular/formular_rechnen.h"
#include "data/seiteninhalt/felder/felder_erkennen.h"
#include "grund/text.h"
#include "grund/zahl.h"
#include "l10n/datum.h"
#include "l10n/lesbar.h"
#include "l10n/sprache.h"
#include "oberflaeche/navigator.h"
#include "ui/eingabe_fragen.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/anmerkungsebene/platz_aufziehen.h"
#include "widgets/formular/feld_dialog.h"
#include "widgets/kern/anzeige_dokument.h"

namespace ostrel {
namespace {

// Compares pointers, not names: a field that was replaced since the list was made is not found,
// nor is the upright twin that `aufrecht` makes on a turned page.
bool enthalten(const std::vector<FormFeldPtr>& liste, const FormFeldPtr& feld) {
  return std::ranges::find(liste, feld) != liste.end();
}

// Formulas refer to fields by name, so the places of a field that shows more than once are counted
// alike. Without a formula nothing is counted.
bool zaehlt(const FormFeld& summe, const FormFeldPtr& f) {
  return summe.berechnung && std::ranges::count(summe.berechnung->felder, f->name) > 0;
}

// What a total counts has its format: a post code above the amounts has none.
bool wieGezaehlte(const FormFeld& summe, const FormFeld& feld, const std::vector<FormFeldPtr>& felder) {
  // One counted field with the same format is enough. A total that counts none of `felder` gives
  // false, whatever the format.
  return std::ranges::any_of(felder, [&](const FormFeldPtr& f) {
    return zaehlt(summe, f) && f->nachkomma == feld.nachkomma && f->formatArt == feld.formatArt &&
           f->kommazahl == feld.kommazahl;
  });
}

// An empty list stands for "no formula" as well as for a formula without fields, and callers use
// it for both. It is a copy, so it stays as it was when the field is replaced.
std::vector<std::string> quellenVon(const FormFeld& f) {
  return f.berechnung ? f.berechnung->felder : std::vector<std::string>();
}

// An amount that was copied alone: without fields in its own line it has nothing to work out.
bool wiederholt(const FormFeld& kopie, const FormFeld& vorbild, const std::vector<FormFeldPtr>& seite,
                const std::vector<FormFeldPtr>& anderswo) {
  // Both must hold: the sources are still exactly those of the model, and they lie in another line
  // than the copy. A copy that names the same fields on purpose from its own line keeps its
  // formula.
  return quellenVon(kopie) == quellenVon(vorbild) && zaehltAndereZeile(kopie, vorbild, seite, anderswo);
}

// A field of the file that was renamed is still grouped by the name it had there: with `quellName`
// "A" and `name` "B" it belongs to "A". The result refers into the field, which must outlive it.
const std::string& gruppenname(const FormFeld& f) { return f.quellName.empty() ? f.name : f.quellName; }

// The names of the totals that count more fields than before.
std::string laengere(const std::map<FormFeldPtr, FormFeldPtr>& summen) {
  // Both sides of a pair must have a formula. A total that shows in several places is named once.
  // One that swapped a source for another, three before and three after, is not named; an empty
  // result is how callers learn that nothing has grown.
  std::vector<std::string> aus;
  for (const auto& [alt, neu] : summen)
    if (neu->berechnung->felder.size() > alt->berechnung->felder.size() && std::ranges::count(aus, neu->name) == 0)
      aus.push_back(neu->name);
  return verbunden(aus, ", ");
}

// `id` is both the mode that `rahmenAusrichten` gets and the end of the menu id. `text` is only
// marked for translation here; `tr` is applied when the menu is built, in the language of that
// moment.
struct Ausrichtung {
  const char *id, *symbol;
  std::string_view text;
};
// The order is that of the submenu. `ausrichtungen` goes by the start of the id: what begins with
// "verteilen" needs three fields, so a new entry of that sort has to begin alike.
constexpr Ausrichtung AUSRICHTUNGEN[] = {
    {"links", "ausrichten_links", trSpaeter("Links ausrichten")},
    {"rechts", "ausrichten_rechts", trSpaeter("Rechts ausrichten")},
    {"oben", "ausrichten_oben", trSpaeter("Oben ausrichten")},
    {"unten", "ausrichten_unten", trSpaeter("Unten ausrichten")},
    {"mitte_h", "ausrichten_mitte", trSpaeter("Horizontal zentrieren")},
    {"mitte_v", "ausrichten_mitte_senkrecht", trSpaeter("Vertikal zentrieren")},
    {"breite", "gleiche_breite", trSpaeter("Gleiche Breite")},
    {"hoehe", "gleiche_hoehe", trSpaeter("Gleiche Höhe")},
    {"groesse", "gleiche_groesse", trSpaeter("Gleiche Größe")},
    {"verteilen_v", "verteilen_senkrecht", trSpaeter("Vertikal verteilen")},
    {"verteilen_h", "verteilen_waagrecht", trSpaeter("Horizontal verteilen")},
};

// A dot parts a name in files: of "Std" and "Std. Meister" other programs find only one, and their totals lack the
// other.
const std::string* alsTeil(const std::string& a, const std::string& b) {
  // Gives the shorter of the two names when it is a parent of the other, else null: "Std" and
  // "Std.Meister" give "Std", "Std" and "Stdlohn" give null. Equal names give null too, so callers
  // check for these themselves. The result points to one of the arguments and must not outlive it.
  return b.starts_with(a + ".") ? &a : a.starts_with(b + ".") ? &b : nullptr;
}

}  // namespace

// Hooks into the layer on which fields are drawn and dragged. The lambdas hold a bare `this`, so
// they may be called only as long as this object lives.
void FeldEntwurf::start() {
  e->gewiss<AnmerkungsTeil>()->ebene->haken.feldAnlegen = [this](int seite, FeldTyp typ, PdfRechteck r) {
    return anlegen(seite, typ, r);
  };
  // `vorher` holds the moved fields as they were, in the same order as `felder`. When it is empty,
  // `kopienVerlegt` takes the fields for ones that came from another page.
  e->gewiss<AnmerkungsTeil>()->ebene->haken.felderVerlegt =
      [this](int seite, const Felder& felder, const Felder& vorher) { kopienVerlegt(seite, felder, vorher); };
}

AnmerkungsSteuerung& FeldEntwurf::st() const { return *e->gewiss<AnmerkungsTeil>()->steuerung; }

// The gate before a change. What waits in between, for a dialog or for the printed lines of a
// page, has to ask again afterwards, as `duplizieren` does, because the document may have become
// busy or been closed.
bool FeldEntwurf::darf() const { return e->gezeigt() && !e->beschaeftigt() && e->darfBeigabenAendern(); }

// A field with several places is in the list once for each of them, under the same name.
FeldEntwurf::Felder FeldEntwurf::alleFelder() const {
  Felder aus;
  for (const auto& [seite, feld] : e->bearbeitung->alleFelder()) aus.push_back(feld);
  return aus;
}

// With repetitions, unlike `namen()`: a name that occurs more than once here is a field that shows
// in several places. `spaltenErgaenzen` and `alteTabelleVerlassen` rely on that count.
std::vector<std::string> FeldEntwurf::namenListe() const {
  std::vector<std::string> aus;
  for (const auto& [seite, feld] : e->bearbeitung->alleFelder()) aus.push_back(feld->name);
  return aus;
}

// The list needs a variable of its own, because both iterators must come from the same one.
Feldnamen FeldEntwurf::namen() const {
  const std::vector<std::string> liste = namenListe();
  return Feldnamen(liste.begin(), liste.end());
}

// Looks for this very pointer, so it also answers whether a field is still in the document
// unchanged. Pages count from 0.
std::optional<int> FeldEntwurf::seiteVon(const FormFeldPtr& feld) const {
  for (const auto& [seite, f] : e->bearbeitung->alleFelder())
    if (f == feld) return seite;
  return {};
}

// A step that changes a field can work it out anew, too.
FormFeldPtr FeldEntwurf::jetzt(const FormFeldPtr& feld) const {
  // The pointer itself comes first. Only if it was replaced is the field sought by name and place;
  // the name alone could give another place of the same field.
  if (seiteVon(feld)) return feld;
  for (const auto& [seite, f] : e->bearbeitung->alleFelder())
    if (f->name == feld->name && f->rechteck == feld->rechteck) return f;
  // Not found: it comes back as it was given, and the caller holds a field that is not in the
  // document.
  return feld;
}

// What changes together with `feld`. A new field is on its own, even if others bear its name.
// Fields of the file belong together by the name they had there, so a rename does not part them.
FeldEntwurf::Felder FeldEntwurf::gruppe(const FormFeldPtr& feld) const {
  if (feld->neu) return {feld};
  Felder aus;
  for (const auto& [seite, f] : e->bearbeitung->alleFelder())
    if (f == feld || (!f->neu && gruppenname(*f) == gruppenname(*feld))) aus.push_back(f);
  return aus;
}

// The given fields stay in front in their order, the rest of their groups follows, each once.
// `loeschen` compares the two lengths to see whether more goes than was selected.
FeldEntwurf::Felder FeldEntwurf::mitGruppen(const Felder& felder) const {
  Felder aus = felder;
  for (const FormFeldPtr& feld : felder)
    for (const FormFeldPtr& f : gruppe(feld))
      if (!enthalten(aus, f)) aus.push_back(f);
  return aus;
}

// Fields that are gone, by undo for instance, are no longer selected. Those of deleted pages may come back, too.
void FeldEntwurf::geaendert(const SeitenStand& vorher) {
  // Without an earlier state there is nothing to compare, and only the selection is put right.
  if (vorher) felderVermissen(*vorher);
  // Only when there are more pages than before. Pages that were merely moved or removed bring no
  // new lines.
  if (vorher && int(vorher->size()) < e->bearbeitung->seitenzahl()) neueBlaetterMitzaehlen(*vorher);
  // Goes by pointer, so a replaced field would drop out as well. That is why `ersetzen` puts the
  // new fields into the selection itself.
  std::erase_if(st().feldAuswahl, [&](const FormFeldPtr& f) { return !seiteVon(f); });
}

// Totals on other pages may have counted what went, with a page or under a redaction.
void FeldEntwurf::felderVermissen(const SeitenListe& vorher) {
  // Compares by name: a field that has lost one of its places but still has another is not
  // missing.
  const Feldnamen da = namen();
  const auto fehlt = [&](const std::string& name) { return !da.contains(name); };
  // By name, so that a total with several places is looked at once. It is kept as it was before,
  // with its old value and old formula.
  std::map<std::string, FormFeldPtr> summen;
  bool mitSeite = false;
  for (const SeitenEintragPtr& seite : vorher)
    for (const FormFeldPtr& f : seite->felder) {
      if (f->berechnung) summen[f->name] = f;
      if (!fehlt(f->name)) continue;
      // Only noted here. The fields may come back by undo or paste, so `vorDemSpeichern` first
      // takes out those that are there again.
      _verschwundene.insert(f->name);
      // Pages are recognised by `blatt`, not by their number: a page that only moved does not
      // count as deleted. One missing field from a page that is gone is enough.
      mitSeite = mitSeite || std::ranges::count(e->bearbeitung->eintraege(), seite->blatt, &SeitenEintrag::blatt) == 0;
    }
  if (summen.empty()) return;
  // `andere` are totals that still calculate but have another value, `beendete` those that have
  // lost their formula.
  std::vector<std::string> andere, beendete;
  for (const auto& [seite, f] : e->bearbeitung->alleFelder()) {
    const auto alt = summen.find(f->name);
    if (alt == summen.end()) continue;
    // A total that still calculates is named only if a page went and its value changed. One that
    // no longer does is named only if an old source is missing; if somebody took the formula away
    // by hand, nothing is said.
    if (f->berechnung ? mitSeite && f->wert != alt->second->wert
                      : std::ranges::any_of(alt->second->berechnung->felder, fehlt))
      (f->berechnung ? andere : beendete).push_back(f->name);
    // Takes the total off the list, so that its other places do not name it again.
    summen.erase(alt);
  }
  if (!andere.empty())
    e->meldung(tr("Ohne die gelöschten Felder neu berechnet: {0}", {verbunden(andere, ", ")}), {.fehler = true});
  if (!beendete.empty())
    e->meldung(tr("Rechnet nicht mehr, ein Feld fehlt: {0}", {verbunden(beendete, ", ")}), {.fehler = true});
}

// ---------------------------------------------------------------- new fields

FormFeldPtr FeldEntwurf::entwurf(int seite, FeldTyp typ, PdfRechteck rechteck) const {
  // Only a proposal, which is not in the document yet: `anlegen` shows it in the dialog and adds
  // what comes back.
  const Feldnamen vergeben = namen();
  FeldDaten f{.typ = typ, .rechteck = rechteck, .exportwert = tr("Ja")};
  if (typ == FeldTyp::optionsfeld) {  // buttons drawn one after the other are one choice
    const Felder& hier = e->eintrag(seite)->felder;
    // Searches from the end, so the button drawn last on this page decides. Only new ones are
    // joined; a choice from the file is not extended by mere drawing.
    const auto letztes =
        std::find_if(hier.rbegin(), hier.rend(), [&](const FormFeldPtr& x) { return x->neu && x->typ == typ; });
    f.name = letztes != hier.rend() ? (*letztes)->name : freierFeldname(feldGrundname(typ), vergeben);
    // Values are gathered on all pages, since the buttons of a choice need not stand on one page.
    // The new button gets a value that none of them has.
    Feldnamen werte;
    for (const auto& [i, x] : e->bearbeitung->alleFelder())
      if (x->name == f.name) werte.insert(x->exportwert);
    f.exportwert = freierFeldname(tr("Option"), werte);
  } else {
    f.name = freierFeldname(feldGrundname(typ), vergeben);
  }
  // Check boxes and option buttons start switched off; the other kinds keep the default of
  // `FeldDaten`.
  if (typ == FeldTyp::optionsfeld || typ == FeldTyp::kontrollkaestchen) f.wert = "Off";
  if (typ == FeldTyp::menue || typ == FeldTyp::liste) f.optionen = {tr("Option 1"), tr("Option 2")};
  // The format is stored only if the pattern of the present language differs from `DATUM_MUSTER`.
  // Left empty, it stands for that one.
  if (typ == FeldTyp::datum && datumMuster() != DATUM_MUSTER) f.formatArt = datumMuster();
  return neuesFeld(std::move(f));
}

Aufgabe<> FeldEntwurf::anlegen(int seite, FeldTyp typ, PdfRechteck r) {
  // The hook may come late: by then the page can be gone.
  if (!darf() || seite >= e->bearbeitung->seitenzahl()) co_return;
  // Remembered before the dialog opens. If the document has another state afterwards, page number
  // and proposal may no longer fit, and the drawing is dropped.
  const SeitenStand stand = e->bearbeitung->stand();
  const Seitenmasse blatt = ungedrehteGroesse(*e->eintrag(seite)->seite);
  const FeldGroesse getippt = vorgabeGroesse(typ);
  // A tap gives a field of the default size. Only the longer sides are compared, so it is
  // recognised on a turned page too: 150 by 20 and 20 by 150 both have 150. Half a unit allows for
  // rounding.
  const bool tipp = std::fabs(std::max(r.breite(), r.hoehe()) - std::max(getippt.breite, getippt.hoehe)) < 0.5;
  // A tapped field is shifted at its full size: with `links` at -5 it moves 5 to the right, with
  // `rechts` 8 beyond the edge 8 to the left. A drawn one is cut off at the edge instead.
  if (tipp)  // near the edge it gives a field that lies on the page
    r = r.verschoben(std::max(0.0, -r.links) + std::min(0.0, blatt.breite - r.rechts),
                     std::max(0.0, -r.unten) + std::min(0.0, blatt.hoehe - r.oben));
  else  // what was drawn stays where it was drawn
    r = {std::max(0.0, r.links), std::max(0.0, r.unten), std::min(blatt.breite, r.rechts),
         std::min(blatt.hoehe, r.oben)};
  FormFeldPtr feld = entwurf(seite, typ, r);
  // The dialog comes back until the name can be used, each time with the last answers, so that
  // nothing has to be typed again.
  for (;;) {
    const auto antwort = co_await feldEigenschaften(feld, alleFelder(), true);
    // Ends without a field when the dialog was cancelled, when deleting was chosen, or when the
    // document was closed or changed meanwhile.
    if (!antwort || !antwort->feld || !e->gezeigt() || e->bearbeitung->stand() != stand) co_return;
    feld = antwort->feld;
    // One name is one value: only fields of the same kind can share it.
    const auto alle = e->bearbeitung->alleFelder();
    // Sharing a name with a field of the same kind is allowed: that is one more place of it or one
    // more button of the choice.
    const bool anders = std::ranges::any_of(
        alle, [&](const auto& f) { return f.second->name == feld->name && f.second->typ != feld->typ; });
    std::string belegt = anders ? feld->name : "";
    for (const auto& [i, x] : alle)
      if (const std::string* teil = alsTeil(feld->name, x->name)) belegt = *teil;
    // Neither taken by another kind nor parent or child of an existing name.
    if (belegt.empty()) break;
    e->meldung(tr("Der Name „{0}“ ist schon vergeben", {belegt}), {.fehler = true});
  }
  // Only now is the name settled, and with it the choice in which the value has to be free.
  feld = mitFreiemWert(feld);
  // The page without the new field. `saldenFortfuehren` needs it to see what has changed, so it
  // must be read before the step.
  const Felder vorher = aufrechte(seite);
  e->aendern([&] {
    e->bearbeitung->schrittSofort([&] {
      // Has to come first: the calls below read the fields from the document and would not find
      // the new one. `saldenFortfuehren` comes last, because it compares the finished page with
      // `vorher`.
      e->bearbeitung->feldHinzufuegen(seite, feld);
      gruppeUnterscheiden(feld->name);
      summandenFormatieren(*feld);
      zeilenErgaenzen(seite, aufrecht(seite, {feld}));
      saldenFortfuehren(seite, vorher);
    });
  });
}

// "Option1" was free in the choice that was proposed, not in the one that the button was given to: whoever reads the
// answers would take one for the other.
FormFeldPtr FeldEntwurf::mitFreiemWert(const FormFeldPtr& knopf) const {
  const std::string vorgabe = tr("Option");
  // A value of one's own is left alone. "Option7" is the proposal with a number and may be
  // changed; "Optional" begins alike, but "al" is no number, so it counts as typed.
  const bool eigener = !knopf->exportwert.starts_with(vorgabe) || !ganzLesen(knopf->exportwert.substr(vorgabe.size()));
  // A button with a state of its own is told apart by that, so its value may occur twice.
  if (knopf->typ != FeldTyp::optionsfeld || !knopf->zustand.empty() || eigener) return knopf;
  Feldnamen werte;
  for (const auto& [seite, x] : e->bearbeitung->alleFelder())
    if (x->name == knopf->name) werte.insert(x->exportwert);
  // No clash: the same pointer comes back.
  if (!werte.contains(knopf->exportwert)) return knopf;
  return knopf->kopie([&](FeldDaten& f) {
    // Has to be asked before the value changes. A button that is on is on through this value, so
    // `wert` must follow, or it would go off.
    const bool an = f.wert == f.exportwert;
    f.exportwert = freierFeldname(vorgabe, werte);
    if (an) f.wert = f.exportwert;
  });
}

// Called for any field that was added or changed, not just for totals. `alsSummand` gives back the
// same pointer when a field needs no other format, and such fields are not replaced.
void FeldEntwurf::summandenFormatieren(const FormFeld& summe) {
  // Buttons are handled the other way round: here it is not the total that has changed but one of
  // its sources.
  if (summe.istAuswahl()) return knoepfeZaehlbarMachen(summe.name);
  std::vector<std::string> namen;
  for (const auto& [seite, f] : e->bearbeitung->alleFelder()) {
    const FormFeldPtr neu = alsSummand(f, summe);
    if (neu == f) continue;
    e->bearbeitung->feldErsetzen(seite, f, neu);
    // Named is only what has got a number format by this, and each name once, however many places
    // the field has.
    if ((neu->nachkomma || !neu->formatArt.empty()) && !std::ranges::count(namen, f->name)) namen.push_back(f->name);
  }
  if (!namen.empty())
    e->meldung(tr("Gleiches Zahlenformat wie „{0}“: {1}", {summe.name, aufgezaehlt(std::move(namen))}));
}

// A button in a counted choice has to be worked like those that are counted already. The first
// total found that names the choice decides; without one nothing happens.
void FeldEntwurf::knoepfeZaehlbarMachen(const std::string& name) {
  // The list also keeps the total alive to which `summe` points, while fields are being replaced
  // below.
  const Felder alle = alleFelder();
  const auto zaehlt = [&](const FormFeldPtr& f) {
    return f->berechnung && std::ranges::count(f->berechnung->felder, name) > 0;
  };
  const auto summe = std::ranges::find_if(alle, zaehlt);
  if (summe == alle.end()) return;
  for (const auto& [seite, f] : e->bearbeitung->alleFelder())
    if (const FormFeldPtr neu = f->name == name ? alsSummand(f, **summe) : f; neu != f)
      e->bearbeitung->feldErsetzen(seite, f, neu);
}

// Answers of a test may be worth the same and are still different ones: then each new button has a state of its own.
void FeldEntwurf::gruppeUnterscheiden(const std::string& name) {
  // Goes over the buttons of a choice in the order of the document; that order gives the states
  // their numbers.
  std::vector<std::pair<int, FormFeldPtr>> knoepfe;
  std::set<std::string> werte;
  for (const auto& [seite, f] : e->bearbeitung->alleFelder()) {
    if (f->name != name || f->typ != FeldTyp::optionsfeld) continue;
    knoepfe.emplace_back(seite, f);
    werte.insert(f->schaltwert());
  }
  // One button from the file is enough to go the careful way, which leaves the states of the file
  // untouched.
  if (std::ranges::any_of(knoepfe, [](const auto& k) { return !k.second->neu; })) return neueUnterscheiden(knoepfe);
  const auto mitZustand = std::ranges::count_if(knoepfe, [](const auto& k) { return !k.second->zustand.empty(); });
  // Nothing to do if the values differ and the states are either all there or all missing. With
  // the values 1, 1 and 2 there are two values for three buttons, so states are needed. States on
  // some buttons only happen when one joins later.
  if (werte.size() == knoepfe.size() && (mitZustand == 0 || mitZustand == long(knoepfe.size()))) return;
  // The position of the button that is on, read before anything is replaced. If none is on, it
  // equals the number of buttons, and the choice stays "Off".
  const auto gewaehlt = std::ranges::find_if(knoepfe, [](const auto& k) { return k.second->an(); }) - knoepfe.begin();
  const std::string wert = gewaehlt < long(knoepfe.size()) ? "/" + std::to_string(gewaehlt) : "Off";
  // Every button gets its own state but the same value. With three buttons, the second one on, the
  // states are /0, /1 and /2 and `wert` is /1 for each of them.
  for (size_t i = 0; i < knoepfe.size(); ++i)
    e->bearbeitung->feldErsetzen(knoepfe[i].first, knoepfe[i].second, knoepfe[i].second->kopie([&](FeldDaten& f) {
      f.zustand = "/" + std::to_string(i);
      f.wert = wert;
    }));
}

// The buttons of the file keep their states, and new ones get free ones.
void FeldEntwurf::neueUnterscheiden(const std::vector<std::pair<int, FormFeldPtr>>& knoepfe) {
  // The states in use. A button without one of its own occupies the state that follows from its
  // value.
  std::set<std::string> zustaende;
  bool noetig = false;
  // The `insert` has to stay in front of the `||`: it fills the set as well, and behind a
  // condition that is already true it would be skipped, and a state in use would look free. States
  // are needed if two are alike or if some button has one of its own.
  for (const auto& [seite, f] : knoepfe)
    noetig = !zustaende.insert(f->zustand.empty() ? "/" + f->exportwert : f->zustand).second || !f->zustand.empty() ||
             noetig;
  if (!noetig) return;
  // Starts with the number of buttons from the file: two of them with /0 and /1 make /2 the first
  // to be tried. The loop below counts on past states that are taken and occupies the one it
  // finds.
  auto n = std::ranges::count_if(knoepfe, [](const auto& k) { return !k.second->neu; });
  for (const auto& [seite, f] : knoepfe) {
    // Buttons of the file and new ones that have a state already keep what they have.
    if (!f->neu || !f->zustand.empty()) continue;
    while (!zustaende.insert("/" + std::to_string(n)).second) ++n;
    e->bearbeitung->feldErsetzen(seite, f, f->kopie([&](FeldDaten& d) {
      d.zustand = "/" + std::to_string(n);
      // Asked of the old button, whose value and state still match. The value moves along, so the
      // button stays on.
      if (f->an()) d.wert = d.zustand;
    }));
  }
}

// ---------------------------------------------------------------- properties

Aufgabe<> FeldEntwurf::bearbeiten(FormFeldPtr feld) {
  // Opens the properties and passes on what comes back: to `loeschen`, or after a check of the
  // name to `uebernehmen`.
  if (!darf()) co_return;
  const auto antwort = co_await feldEigenschaften(feld, alleFelder(), false);
  // The dialog may have been open for long. Only if this very field is still in the document do
  // the answers refer to what is there.
  if (!antwort || !e->gezeigt() || !seiteVon(feld)) co_return;
  // Has to come before the next check: when deleting was chosen, the answer contains no field.
  if (antwort->loeschen) co_return loeschen({feld});
  if (!antwort->feld || antwort->feld == feld) co_return;
  // Unlike in `anlegen`, the dialog does not open again: a name that cannot be used discards the
  // other answers as well.
  const std::string fehler = umbenennenFehler(*feld, antwort->feld->name);
  if (!fehler.empty()) co_return e->meldung(fehler, {.fehler = true});
  // A new button that changes its choice may bring a value that is taken there. The pointer from
  // `mitFreiemWert` lives until the call below has ended, so the reference passed on stays valid.
  const bool andereGruppe = feld->neu && antwort->feld->name != feld->name;
  uebernehmen(feld, andereGruppe ? *mitFreiemWert(antwort->feld) : *antwort->feld);
}

// Gives the text of the message, or an empty one if the name can be used.
std::string FeldEntwurf::umbenennenFehler(const FormFeld& feld, const std::string& name) const {
  if (name == feld.name) return {};
  // Of a field from the file only the last part may change: "Kunde.Name" can become "Kunde.Ort",
  // but not "Firma.Name", and "Kunde." is refused because its last part is empty.
  if (!feld.neu) {
    std::vector<std::string> alt = geteilt(feld.name, "."), neu = geteilt(name, ".");
    // Has to be read before `pop_back` takes the last part away.
    const bool leer = getrimmt(neu.back()).empty();
    alt.pop_back();
    neu.pop_back();
    if (leer || alt != neu) return tr("Bei Feldern aus dem PDF lässt sich nur der letzte Namensteil ändern");
  }
  for (const auto& [seite, f] : e->bearbeitung->alleFelder()) {
    // Other places of the field itself are left out here. Otherwise "Std" could not be renamed to
    // "Std.Meister", because the old name is a parent of the new one.
    if (const std::string* teil = f->name == feld.name ? nullptr : alsTeil(name, f->name))
      return tr("Der Name „{0}“ ist schon vergeben", {*teil});
    // Passes over fields with other names and, for a field of the file, those of its own group,
    // which are renamed with it.
    if (f->name != name || (!feld.neu && !f->neu && gruppenname(*f) == gruppenname(feld))) continue;
    // Only a new field may join a name that exists, and only one of its own kind.
    if (!feld.neu || f->typ != feld.typ) return tr("Der Name „{0}“ ist schon vergeben", {name});
  }
  return {};
}

// Gathers in `ersatz` what becomes of each affected field and swaps it in at the end in one go.
// The order matters: first the field and its group, then other places of the name, then formulas
// and barcodes that mention it. Each stage builds on what the earlier ones put into the map.
void FeldEntwurf::uebernehmen(const FormFeldPtr& feld, const FormFeld& a) {
  std::map<FormFeldPtr, FormFeldPtr> ersatz;
  // Most holds for the field as a whole, wherever it shows. What a button says and does is its own.
  const auto angepasst = [&](const FormFeldPtr& x) {
    return x->kopie([&](FeldDaten& f) {
      f.name = a.name;
      f.pflicht = a.pflicht;
      f.hinweis = a.hinweis;
      // Taken over only if it was changed in the dialog. The places of a field may differ in this,
      // and they keep their own setting when something else was edited. The same goes for the
      // alignment below.
      if (a.sichtbarkeit != feld->sichtbarkeit) f.sichtbarkeit = a.sichtbarkeit;
      f.optionen = a.optionen;
      f.mehrzeilig = a.mehrzeilig;
      f.maxLaenge = a.maxLaenge;
      if (a.ausrichtung != feld->ausrichtung) f.ausrichtung = a.ausrichtung;
      const bool gleiches = !x->istAuswahl() || x->exportwert == feld->exportwert;  // one button of a choice has it
      if (gleiches && a.standardwert != feld->standardwert) f.standardwert = a.standardwert;
      f.kennwort = a.kennwort;
      f.ohneRechtschreibung = a.ohneRechtschreibung;
      f.kamm = a.kamm;
      f.nachkomma = a.nachkomma;
      f.minimum = a.minimum;
      f.maximum = a.maximum;
      f.formatArt = a.formatArt;
      f.trenner = a.trenner;
      f.waehrung = a.waehrung;
      f.kommazahl = a.kommazahl;
      f.codes = a.codes;
      // Of these kinds the dialog's value holds for every place. Of buttons and boxes the value
      // follows only under the conditions below.
      if (f.typ == FeldTyp::menue || f.typ == FeldTyp::liste || f.typ == FeldTyp::text) f.wert = a.wert;
      // Marks a field of the file as rebuilt. No new field gets here, since `angepasst` is used
      // for fields of the file only.
      f.umgebaut = true;
      // If the edited button was on, those with the same value were on through it too and go along
      // with the new one.
      if (feld->an() && f.wert == feld->wert) f.wert = a.wert;
      if (f.exportwert == feld->exportwert)
        f.exportwert = a.exportwert;  // boxes that mean the same go on and off together
      // From here on it concerns only the place that was clicked.
      if (x != feld) return;
      f.beschriftung = a.beschriftung;
      f.aktion = a.aktion;
    });
  };
  // The fields as they are before anything is swapped; the three loops below go over this same
  // list.
  const auto alle = e->bearbeitung->alleFelder();
  if (feld->neu)
    ersatz[feld] = neuesFeld(a);
  else
    for (const FormFeldPtr& x : gruppe(feld)) ersatz[x] = angepasst(x);
  for (const auto& [seite, x] : alle) {  // one name is one field, also in its new places
    // Buttons and boxes of one name have their own values and captions and must not be made alike.
    if (ersatz.contains(x) || x->name != a.name || x->istAuswahl()) continue;
    // `ortVon` takes the content from its first argument and the place from the second. If the
    // name stayed, the edit goes to the other places; if the field has just joined an existing
    // name, it takes on what that field is like.
    if (a.name == feld->name)
      ersatz[x] = ortVon(*ersatz[feld], *x);
    else
      ersatz[feld] = ortVon(*x, *ersatz[feld]);
  }
  // Calculations go on with the field under its new name, unless others still have the old one. Two fields that were
  // given one name by mistake are counted as both again.
  const bool umbenannt = a.name != feld->name && std::ranges::none_of(alle, [&](const auto& f) {
                           // Somebody outside the replaced fields still has the old name: then it
                           // is not a rename for the formulas, and they go on naming that field.
                           return !ersatz.contains(f.second) && f.second->name == feld->name;
                         });
  for (const auto& [seite, x] : alle) {
    // How often the formula names the old name. After a true rename once is enough. If others keep
    // the name, only a formula that names it twice is changed: of A, A, B, with one A now called
    // C, it becomes C, A, B.
    const auto genannt = x->berechnung ? std::ranges::count(x->berechnung->felder, feld->name) : 0;
    if (a.name == feld->name || genannt < (umbenannt ? 1 : 2)) continue;
    // Goes on from the replacement, if there is one. Starting from `x` would lose what the earlier
    // stages did to it. The barcodes below need the same.
    const auto da = ersatz.find(x);
    ersatz[x] = (da == ersatz.end() ? x : da->second)->kopie([&](FeldDaten& f) {
      std::vector<std::string>& quellen = f.berechnung->felder;
      if (umbenannt)
        std::ranges::replace(quellen, feld->name, a.name);
      else
        *std::ranges::find(quellen, feld->name) = a.name;
      f.umgebaut = !f.neu;
    });
  }
  // In a barcode `optionen` holds names of fields, which have to follow a rename like the sources
  // of a formula.
  for (const auto& [seite, x] : alle) {
    if (!umbenannt || x->typ != FeldTyp::barcode || std::ranges::count(x->optionen, feld->name) == 0) continue;
    const auto da = ersatz.find(x);
    ersatz[x] = (da == ersatz.end() ? x : da->second)->kopie([&](FeldDaten& f) {
      std::ranges::replace(f.optionen, feld->name, a.name);
    });
  }
  // Before the swap, because it reads the formulas as they still are, with the old names.
  if (umbenannt) vorbilderUmbenennen(feld->name, a.name);
  // Notes what was decided by hand in the dialog of a total: a copy that was taken out of it goes
  // into `ohne` and is not added again, and one that was put in is taken off that list.
  for (auto& [kopie, von] : _vorbilder) {
    const bool vorher = std::ranges::count(quellenVon(*feld), kopie) > 0;
    if (std::ranges::count(quellenVon(a), kopie) > 0)
      von.ohne.erase(a.name);
    else if (vorher)
      von.ohne.insert(a.name);
    // Taking the empty list out of `quellen` makes `wartet` false for this field, so that no
    // formula is put back into it later.
    if (kopie == a.name && feld->berechnung && !a.berechnung) von.quellen.erase(quellenVon(a));  // it is to be typed
  }
  // Formats are matched in the same step, but only after the swap, when the total with its new
  // sources is in the document.
  ersetzen(ersatz, [&] { summandenFormatieren(a); });
  if (feld->neu && feld->typ == FeldTyp::optionsfeld && a.name != feld->name)
    knopfHatGruppeVerlassen(feld->name, a.name);
}

// One button alone in a group of its own: that begins another question, or the whole choice was to have this name.
void FeldEntwurf::knopfHatGruppeVerlassen(const std::string& alt, const std::string& neu) {
  int alte = 0, neue = 0;
  // Of three buttons one was renamed: `alte` is 2, `neue` is 1, and the offer is made. If the new
  // name existed before, `neue` is at least 2, and joining it was clearly meant.
  for (const auto& [seite, f] : e->bearbeitung->alleFelder()) alte += f->name == alt, neue += f->name == neu;
  if (alte == 0 || neue != 1) return;
  // Runs later or not at all. The weak pointer tells whether this object still exists; only then
  // is `this` used. The fields are looked up by name at that time, since today's pointers may be
  // stale.
  const auto alle = [this, ich = weak_from_this(), alt, neu] {
    if (!ich.lock() || !darf()) return;
    std::map<FormFeldPtr, FormFeldPtr> ersatz;
    // Only new buttons: those of the file may not change their whole name, as `umbenennenFehler`
    // has it.
    for (const auto& [seite, f] : e->bearbeitung->alleFelder())
      if (f->neu && f->name == alt) ersatz[f] = f->kopie([&](FeldDaten& d) { d.name = neu; });
    ersetzen(ersatz);
  };
  meldungZeigen(tr("Nur dieser Knopf gehört jetzt zu „{0}“", {neu}),
                {.aktion = tr("Ganze Auswahl umbenennen"), .bei = alle, .ms = 8000, .von = e->bearbeitung.get()});
}

// In one step, on all pages.
void FeldEntwurf::ersetzen(const std::map<FormFeldPtr, FormFeldPtr>& ersatz, const std::function<void()>& danach) {
  e->aendern([&] {
    e->bearbeitung->schrittSofort([&] {
      // Goes over the document and looks up the map, not the other way round: what has disappeared
      // meanwhile is passed over, and the page is known.
      for (const auto& [seite, x] : e->bearbeitung->alleFelder())
        if (const auto neu = ersatz.find(x); neu != ersatz.end()) e->bearbeitung->feldErsetzen(seite, x, neu->second);
      // Collected first, so that a choice with several replaced buttons is checked once, and only
      // when all its buttons are swapped.
      std::set<std::string> gruppen;
      for (const auto& [alt, neu] : ersatz)
        if (neu->typ == FeldTyp::optionsfeld) gruppen.insert(neu->name);
      for (const std::string& name : gruppen) gruppeUnterscheiden(name);
      // Within the same step and after the swap: what is done here sees the new fields.
      if (danach) danach();
    });
    // Calculation, states and `danach` may have replaced the new fields once more. Without `jetzt`
    // the selection would hold fields that are no longer in the document.
    std::map<FormFeldPtr, FormFeldPtr> jetzige = ersatz;
    for (auto& [alt, neu] : jetzige) neu = jetzt(neu);
    st().feldAuswahlErsetzen(jetzige);
  });
}

void FeldEntwurf::pflichtUmschalten(const FormFeldPtr& feld) {
  if (!darf()) return;
  std::map<FormFeldPtr, FormFeldPtr> ersatz;
  // The whole group gets the opposite of the clicked place, not each place the opposite of its
  // own, so they agree afterwards.
  for (const FormFeldPtr& x : gruppe(feld))
    ersatz[x] = x->kopie([&](FeldDaten& f) {
      f.pflicht = !feld->pflicht;
      // Only fields of the file have to be marked as rebuilt.
      f.umgebaut = !f.neu;
    });
  ersetzen(ersatz);
}

// ---------------------------------------------------------------- clipboard

bool FeldEntwurf::kannEinfuegen() const { return st().modus == Modus::feldAnlegen && !FeldAblage::instanz().leer(); }

// True means that the key has been dealt with, false that others may have it.
bool FeldEntwurf::geste(Geste geste) {
  // Outside of designing fields the same keys belong to other parts of the program.
  if (st().modus != Modus::feldAnlegen || e->ansicht.modus != EditorModus::lesen) return false;
  if (geste == Geste::einfuegen) {
    if (FeldAblage::instanz().leer()) return false;
    // Without a point, so the fields go where the clipboard puts them by itself.
    einfuegen(e->arbeitsSeite());
    return true;
  }
  // A copy, not a reference: `loeschen` empties the selection and uses the list it was given after
  // that.
  const Felder felder = st().feldAuswahl;
  if (felder.empty()) return false;
  if (geste == Geste::kopieren) return kopieren(felder), true;
  // The key counts as used even though it only scrolled. Pressed again, with the fields in view,
  // it does its work.
  if ((geste == Geste::ausschneiden || geste == Geste::loeschen) && !imBlick(felder)) return true;
  if (geste == Geste::ausschneiden) return ausschneiden(felder), true;
  if (geste == Geste::loeschen) return loeschen(felder), true;
  return false;
}

// Keys change only what is seen: what is out of view is shown first.
bool FeldEntwurf::imBlick(const Felder& felder) {
  // The first selected field in the order of the pages. It is shown only if none of the selected
  // ones is in view; one visible field is enough to go on.
  std::optional<std::pair<int, PdfRechteck>> erstes;
  for (int i = 0; i < e->bearbeitung->seitenzahl(); ++i)
    for (const FormFeldPtr& f : e->eintrag(i)->felder) {
      if (std::ranges::find(felder, f) == felder.end()) continue;
      if (e->imBlick(i, f->rechteck)) return true;
      if (!erstes) erstes.emplace(i, f->rechteck);
    }
  if (erstes) e->betrachter.gehZuRechteck(erstes->first, erstes->second, SeitenLage::mitte);
  // If no field was found at all there is nothing to show, and the answer is true.
  return !erstes;
}

void FeldEntwurf::kopieren(const Felder& felder) {
  // The flag tells copying from cutting. `darf` is not asked, since the document stays as it is.
  FeldAblage::instanz().setzen(felder, false, e->bearbeitung);
  e->meldung(tr("{0} Feld(er) kopiert", {std::to_string(felder.size())}));
}

void FeldEntwurf::ausschneiden(const Felder& felder) {
  if (!darf()) return;
  // A field that shows in several places comes back where it was cut; the buttons of a choice belong together.
  Felder alle = felder;
  // `loeschen` takes whole groups. Of these the clipboard gets the remaining buttons of a choice,
  // but not the other places of a text field, which would otherwise all land on one page.
  for (const FormFeldPtr& f : mitGruppen(felder))
    if (f->typ == FeldTyp::optionsfeld && !enthalten(alle, f)) alle.push_back(f);
  // Has to happen before the deletion, as long as the fields and their pages can be found.
  FeldAblage::instanz().setzen(alle, true, e->bearbeitung);
  // Holds only the last cut. The page is kept by its `kennung`, not by its number, so
  // `kopienHinzufuegen` still recognises it when pages have been moved.
  _schnittseiten.clear();
  for (const FormFeldPtr& f : alle)
    if (const auto seite = seiteVon(f)) _schnittseiten[f->name] = e->eintrag(*seite)->kennung;
  e->meldung(tr("{0} Feld(er) ausgeschnitten", {std::to_string(alle.size())}));
  // With true, formulas go on naming the cut fields, so that they work again after pasting. What
  // does not come back is struck out in `vorDemSpeichern`.
  loeschen(felder, true);
}

void FeldEntwurf::loeschen(const Felder& felder, bool kommenWieder) {
  if (!darf()) return;
  // A field of the file goes with all its places, even those that were not selected.
  const Felder alle = mitGruppen(felder);
  std::set<int> wo;
  Feldnamen weg;
  // Starts with the names of all deleted fields; the loop takes out those that still have a place
  // elsewhere. Only what is left in `weg` is really gone, and only that may be struck from
  // formulas.
  for (const FormFeldPtr& f : alle) weg.insert(f->name);
  for (const auto& [seite, f] : e->bearbeitung->alleFelder())
    if (enthalten(alle, f))
      wo.insert(seite + 1);
    else
      weg.erase(f->name);
  std::string seiten;
  // Pages are shown counting from 1 and in order, as `wo` is a sorted set.
  for (const int n : wo) seiten += (seiten.empty() ? "" : ", ") + tr("Seite {0}", {std::to_string(n)});
  e->aendern([&] {
    e->bearbeitung->schrittSofort([&] {
      // While the fields are still there: the chain of balances can only be closed over a gap if
      // it is known what stood in it.
      for (const int n : wo) saldenFortfuehren(n - 1, aufrechte(n - 1), weg);
      // Replaces the formulas before the fields go, but gives the values to be emptied back, so
      // that they can be set after the removal.
      const FeldWerte danach = kommenWieder ? FeldWerte() : quellenStreichen(weg);
      e->bearbeitung->felderEntfernen(alle);
      e->bearbeitung->feldWerteSetzen(danach);
    });
  });
  st().feldAuswahlLeeren();
  // Said only if more was deleted than had been selected, with the pages, because some of it may
  // be out of sight.
  if (alle.size() > felder.size()) e->meldung(tr("{0} Feld(er) gelöscht ({1})", {std::to_string(alle.size()), seiten}));
}

// Sums may name what stands above the fields that they count: that is missing when none of them is left.
std::function<bool(const std::string&)> FeldEntwurf::fehlendeQuelle(const Feldnamen& weg) const {
  // The names that remain. The deleted ones are taken out here, because this is also called while
  // they are still in the document.
  Feldnamen da = namen();
  for (const std::string& name : weg) da.erase(name);
  // Both sets are captured by value, so the function can be used after this call and after the
  // deletion.
  return [weg, da](const std::string& quelle) {
    const auto darunter = [&](const std::string& name) { return name.starts_with(quelle + "."); };
    // A source "Zeile" can stand for "Zeile.1" and "Zeile.2". If only "Zeile.1" goes, it still
    // counts something; it is missing when both are gone. If none below it was deleted, it is not
    // reported as missing.
    return weg.contains(quelle) || (std::ranges::any_of(weg, darunter) && std::ranges::none_of(da, darunter));
  };
}

// Tomorrow nobody knows any more what these copies were to work out. Once is enough: it may be meant.
void FeldEntwurf::unfertigeZeilenNennen() {
  // `ohne` are copies without a formula, `fremde` those that count something of another line.
  // `luecken` gathers totals with the fields that they pass over; these are offered, not only
  // named.
  std::vector<std::string> ohne, fremde;
  Summen luecken;
  for (int i = 0; i < e->bearbeitung->seitenzahl(); ++i) {
    const Felder hier = aufrechte(i);
    const auto [vorbilder, kopien] = mitVorbildern(i, hier);
    const Felder anderswo = kopien.empty() ? Felder() : felderAnderswo(i);  // of all pages for each one takes long
    for (size_t k = 0; k < kopien.size(); ++k) {
      // Waiting copies have no formula and are told apart from those that have the wrong one.
      const bool leer = wartet(*vorbilder[k], *kopien[k]);
      // `insert` stands last, so a name is marked as told only if there was something to tell.
      if ((leer || zaehltAndereZeile(*kopien[k], *vorbilder[k], hier, anderswo)) &&
          _genannte.insert(kopien[k]->name).second)
        (leer ? ohne : fremde).push_back(kopien[k]->name);
    }
    // Who only fills in a form has not made its totals.
    if (std::ranges::none_of(e->eintrag(i)->felder, [](const FormFeldPtr& f) { return f->neu || f->bewegt(); }))
      continue;
    for (const FormFeldPtr& summe : hier) {
      // This looks at all totals of the page, not just at copies.
      const Unpassende felder = unpassende(*summe, hier);
      if (!felder.fremde.empty() && _genannte.insert(summe->name).second) fremde.push_back(summe->name);
      for (const FormFeldPtr& f : felder.fehlende) {
        const auto von = _vorbilder.find(f->name);
        // Left out is what was taken out of this total by hand, and what was told before. The key
        // joins total and field with a line break; `angeboteZurueckziehen` finds it again by its
        // end.
        if ((von != _vorbilder.end() && von->second.ohne.contains(summe->name)) ||
            !_genannte.insert(summe->name + "\n" + f->name).second)
          continue;
        // The entry starts with the total itself and grows by one source with each missing field,
        // so there is one offer for all of them.
        FormFeldPtr& neu = luecken.try_emplace(summe, summe).first->second;
        neu = neu->kopie([&](FeldDaten& d) { d.berechnung->felder.push_back(f->name); });
      }
    }
  }
  mitzaehlenAnbieten(luecken);
  if (!ohne.empty())
    e->meldung(tr("Rechnet nicht, in der Zeile fehlen Felder dafür: {0}", {aufgezaehlt(std::move(ohne))}),
               {.fehler = true});
  if (!fremde.empty())
    e->meldung(tr("Rechnet mit einem Feld einer anderen Zeile oder Spalte: {0}", {aufgezaehlt(std::move(fremde))}),
               {.fehler = true});
}

// What was cut or deleted with its page and did not come back is missing now.
Aufgabe<bool> FeldEntwurf::vorDemSpeichern() {
  // What is there again, by undo or by pasting, is no longer missing.
  for (const std::string& name : namenListe()) _verschwundene.erase(name);
  unfertigeZeilenNennen();
  // Works on a copy; the noted names stay, so that a later undo of this step is seen again at the
  // next saving.
  const Feldnamen weg = _verschwundene;  // who undoes this alone is told again
  const auto fehlt = fehlendeQuelle(weg);
  const auto rechnetDamit = [&](const auto& f) {
    return f.second->berechnung && std::ranges::any_of(f.second->berechnung->felder, fehlt);
  };
  // Without a formula that names something missing no step is made, and the document does not
  // change by being saved.
  if (weg.empty() || std::ranges::none_of(e->bearbeitung->alleFelder(), rechnetDamit)) co_return true;
  e->aendern([&] { e->bearbeitung->schrittSofort([&] { e->bearbeitung->feldWerteSetzen(quellenStreichen(weg)); }); });
  // Both ways give true: the messages never hold up the saving.
  co_return true;
}

// Some programs add up nothing when one of the fields is missing. A product without a factor would be another one: it
// ends.
FeldWerte FeldEntwurf::quellenStreichen(const Feldnamen& weg) {
  // Changes the formulas at once and gives back the totals that have ended, with empty values for
  // the caller to set.
  const auto fehlt = fehlendeQuelle(weg);
  FeldWerte leere;
  for (const auto& [seite, f] : e->bearbeitung->alleFelder()) {
    // A total that is itself going needs no new formula, and one without a missing source keeps
    // its pointer.
    if (!f->berechnung || fehlt(f->name) || std::ranges::none_of(f->berechnung->felder, fehlt)) continue;
    const FormFeldPtr neu = f->kopie([&](FeldDaten& d) {
      std::erase_if(d.berechnung->felder, fehlt);
      // From A, B, C a sum without B goes on with A and C, but with "PRD" the formula is dropped
      // even if factors remain.
      if (d.berechnung->felder.empty() || d.berechnung->art == "PRD") d.berechnung.reset();
      d.umgebaut = !d.neu;
    });
    e->bearbeitung->feldErsetzen(seite, f, neu);
    // Its last result would otherwise stand there like a typed number that nobody keeps up to
    // date.
    if (!neu->berechnung) leere.setzen(f->name, "");
  }
  return leere;
}

void FeldEntwurf::einfuegen(int seite, std::optional<PdfPunkt> bei) {
  if (!darf() || seite >= e->bearbeitung->seitenzahl()) return;
  const bool fremd = !FeldAblage::instanz().kommtAus(e->bearbeitung);
  // The present names go along so that copies can get free ones, the rotation so that they stand
  // upright for whoever looks at the page.
  Felder neue = FeldAblage::instanz().holen(namen(), bei, fremd, int(e->eintrag(seite)->seite->rotation()));
  if (neue.empty()) return;
  // In another document their model is another field, if there is one of that name.
  if (fremd)
    for (FormFeldPtr& f : neue)
      f = f->kopie([](FeldDaten& d) {
        // In another document this name could belong to a field that has nothing to do with it.
        d.vorlage.clear();
        // An image is kept only if its value can be read as one; anything else would refer to
        // something of the other document.
        if (d.typ == FeldTyp::bild && !bildfeldLesen(d.wert)) d.wert.clear();
        d.bildAn = d.bildAus = std::nullopt;
      });
  // One rectangle around all fields and one shift for all of them: this way they keep their
  // distances, even if only one sticks out beyond the edge.
  PdfRechteck platz = neue.front()->rechteck;
  for (const FormFeldPtr& f : neue) platz = platz.vereint(f->rechteck);
  const PdfPunkt weg = sichtVon(*e->eintrag(seite)->seite).wegAufSeite(platz);
  for (FormFeldPtr& f : neue) f = f->verschoben(weg.x, weg.y);
  e->meldung(tr("{0} Feld(er) eingefügt", {std::to_string(neue.size())}));
  const Felder &vorbilder = FeldAblage::instanz().felder(), &hier = e->eintrag(seite)->felder;
  // Without a point and with a model still on this page the copies lie beside their models for the
  // time being. They then join no rows yet; `kopienVerlegt` sees to that once they are dragged to
  // their place.
  const bool danebenGelegt = !bei && !fremd && std::ranges::any_of(vorbilder, [&](const FormFeldPtr& v) {
    return std::ranges::count(hier, v->name, &FormFeld::name) > 0;
  });
  kopienHinzufuegen(seite, vorbilder, neue, !danebenGelegt);
  if (fremd) hiesigeQuellenNennen(neue);
  st().feldAuswahlLeeren();
  // Adding them may have replaced the fields, by a format or a formula for instance, so the
  // present ones are selected.
  for (const FormFeldPtr& f : neue) st().feldAuswahlUmschalten(jetzt(f));
}

// Names, values and totals are those they had, so what other pages say about them still holds.
void FeldEntwurf::behalten(const std::map<int, Felder>& felder) {
  // Puts the given fields onto their pages again as new ones. They go past `kopienHinzufuegen`,
  // because formulas must not be adapted to new names or places here.
  if (!darf()) return;
  std::map<int, Felder> neue;
  for (const auto& [seite, alte] : felder) {
    for (const FormFeldPtr& f : alte) {
      // Each field for itself, and only as far as it sticks out beyond the page.
      const PdfPunkt weg = sichtVon(*e->eintrag(seite)->seite).wegAufSeite(f->rechteck);
      // The name stays as it is, and the value is set expressly, so it does not depend on what
      // `feldKopie` does with it.
      neue[seite].push_back(feldKopie(*f, f->name, weg)->kopie([&](FeldDaten& d) { d.wert = f->wert; }));
    }
  }
  e->aendern([&] { e->bearbeitung->felderHinzufuegen(neue); });
  // Formulas and actions of other programs are known to the old page alone.
  std::vector<std::string> ohne;
  for (const auto& [seite, alte] : felder)
    for (const FormFeldPtr& f : alte) {
      // A push button of the file for which no action was read: whatever it did there is lost to
      // the new field.
      const bool knopf = f->typ == FeldTyp::schaltflaeche && !f->quellName.empty() && f->aktion.empty();
      // A foreign calculation, targets of a script or fields that it shows cannot be carried over
      // either.
      const bool skript = f->fremdeRechnung || !f->skriptZiele.empty() || !f->blendetEin.empty();
      if ((knopf || skript) && !std::ranges::count(ohne, f->name)) ohne.push_back(f->name);
    }
  if (!ohne.empty()) e->meldung(tr("Jetzt ohne Skript des Formulars: {0}", {aufgezaehlt(ohne)}), {.fehler = true});
}

// A total that came without its fields counts those of their names here: they may be something else.
void FeldEntwurf::hiesigeQuellenNennen(const Felder& neue) {
  std::vector<std::string> hiesige;
  // Known is what was pasted along or is listed already. Since `hiesige` grows while it is being
  // asked, a source that several totals name appears once.
  const auto bekannt = [&](const std::string& name) {
    return std::ranges::count(hiesige, name) > 0 || std::ranges::count(neue, name, &FormFeld::name) > 0;
  };
  for (const FormFeldPtr& f : neue)
    if (f->berechnung) std::ranges::copy_if(f->berechnung->felder, std::back_inserter(hiesige), std::not_fn(bekannt));
  if (!hiesige.empty())
    e->meldung(tr("Rechnet hier mit Feldern, die schon da waren: {0}", {verbunden(hiesige, ", ")}), {.fehler = true});
}

// ---------------------------------------------------------------- copies and places

// Rows and columns are those that one sees: in this section the fields of turned pages stand upright.
FeldEntwurf::Felder FeldEntwurf::aufrecht(int seite, Felder felder) const {
  // On a turned page this makes twins with another rectangle whose pointers are not in the
  // document. They may be compared with each other, but not given to `seiteVon` or `feldErsetzen`;
  // results go back by name. On an upright page the fields are the originals.
  if (const int drehung = int(e->eintrag(seite)->seite->rotation()); drehung != 0)
    for (FormFeldPtr& f : felder) f = f->kopie([&](FeldDaten& d) { d.rechteck = gesehen(d.rechteck, drehung); });
  return felder;
}

FeldEntwurf::Felder FeldEntwurf::aufrechte(int seite) const { return aufrecht(seite, e->eintrag(seite)->felder); }

// Each page is turned by its own rotation, so positions can be compared across pages.
FeldEntwurf::Felder FeldEntwurf::felderAnderswo(int seite) const {
  Felder aus;
  for (int i = 0; i < e->bearbeitung->seitenzahl(); ++i)
    if (i != seite) std::ranges::copy(aufrechte(i), std::back_inserter(aus));
  return aus;
}

// Totals go on being right: those that are copied, and those that are there.
void FeldEntwurf::kopienHinzufuegen(int seite, const Felder& kopierte, Felder& neue, bool amPlatz) {
  // Both lists show the document before the copies. The lists `kopierte`, `neue`, `vorbilder` and
  // `kopien` belong together by index from here on: `kopien[i]` is the upright twin of `neue[i]`.
  const Felder hier = aufrechte(seite), anderswo = felderAnderswo(seite);
  const auto codes = codesMitNeuenFeldern(kopierte, neue, e->eintrag(seite)->felder);
  Felder vorbilder, kopien = aufrecht(seite, neue);
  // The first page of each name. A model that was cut is no longer in the document; `try_emplace`
  // below takes the target page for it, so its rotation is used.
  std::map<std::string, int> blaetter;
  for (const auto& [i, f] : e->bearbeitung->alleFelder()) blaetter.try_emplace(f->name, i);
  for (const FormFeldPtr& f : kopierte)
    vorbilder.push_back(aufrecht(blaetter.try_emplace(f->name, seite).first->second, {f})[0]);
  // Only the totals of this page are extended without asking. `weitere` includes other pages and
  // serves just for the offer.
  Summen summen = mitNeuenQuellen(vorbilder, kopien, hier);
  Summen weitere = mitNeuenQuellen(vorbilder, kopien, hier, &anderswo);
  Felder alle = hier;
  std::ranges::copy(anderswo, std::back_inserter(alle));
  // First the sources that were left behind, then those of the new place: `mitEigenenQuellen`
  // needs the whole list of copies, since a line that was copied together refers to itself.
  kopien = ohneZurueckgelassene(vorbilder, std::move(kopien), alle);
  kopien = mitEigenenQuellen(vorbilder, std::move(kopien), hier, namen(), anderswo);
  for (size_t i = 0; i < kopien.size(); ++i) {
    Vorbild von{.name = vorbilder[i]->name};
    // Read before the formula may be dropped below. Whoever had one and loses it gets the empty
    // list into `quellen` and waits for the fields of its line.
    const bool rechnet = kopien[i]->berechnung.has_value();
    // A copy of one that still waits for the fields of its line waits as that does; so does that itself, cut and put
    // back.
    if (const auto da = _vorbilder.find(von.name);
        da != _vorbilder.end() && !rechnet && da->second.quellen.contains(std::vector<std::string>())) {
      // Points to the model of the model, because the waiting one has no formula that could be
      // taken over later.
      von.name = da->second.name;
      von.quellen.insert(std::vector<std::string>());
    }
    // The copy would show the same result as the model once more. Without a formula it waits until
    // `zeilenErgaenzen` finds fields beside it.
    if (wiederholt(*kopien[i], *vorbilder[i], hier, anderswo))
      kopien[i] = kopien[i]->kopie([](FeldDaten& f) { f.berechnung.reset(); });
    kopien[i] = ohneFremdeZellen(kopien[i], *vorbilder[i], hier, anderswo);
    const std::vector<std::string> quellen = quellenVon(*kopien[i]);
    // Only what was set here is remembered. If the sources are others later on, somebody has
    // chosen them, and `eigeneQuellen` leaves them alone.
    if (rechnet) von.quellen.insert(quellen);
    // Sources that were pasted along belong to the copied table and are kept when it is moved.
    for (const std::string& quelle : quellen)
      if (std::ranges::count(kopien, quelle, &FormFeld::name) > 0) von.eigene.insert(quelle);
    _vorbilder[kopien[i]->name] = std::move(von);
    // A field of that name may have been reported before; this one is another and may be reported
    // again.
    _genannte.erase(kopien[i]->name);
    // Formula and options were worked out on the upright twins. Only these go over, so the
    // rectangle of the real field stays as it is on the turned page.
    neue[i] = neue[i]->kopie([&](FeldDaten& f) {
      f.berechnung = kopien[i]->berechnung;
      f.optionen = kopien[i]->optionen;
    });
  }
  Felder danach = hier;
  danach.insert(danach.end(), kopien.begin(), kopien.end());
  // `hier` is the page before: what a total passed over there already does not count as new.
  nachruecken(summen, danach, kopien, hier);
  aufgenommen(summen);
  e->aendern([&] {
    e->bearbeitung->schrittSofort([&] {
      // First the fields, then the formulas that name them.
      e->bearbeitung->felderHinzufuegen({{seite, neue}});
      rechnungenSetzen(summen);
      for (const auto& [alt, neu] : codes) e->bearbeitung->feldErsetzen(seite, alt, neu);
      for (const FormFeldPtr& f : kopien) summandenFormatieren(*f);  // they may multiply the fields of another row
      // Leaves only this step. The copies are in the document, but rows and columns are not looked
      // at as long as they lie beside their models.
      if (!amPlatz) return;
      zeilenErgaenzen(seite, kopien);
      saldenFortfuehren(seite, hier, {}, kopien);
      Felder umgezogene, verlegte;  // what was cut keeps its name
      for (size_t i = 0; i < kopien.size(); ++i) {
        const auto von = _schnittseiten.find(kopien[i]->name);
        // Only what was cut and came back under its old name has moved. Another name means that it
        // is a copy, and the old table keeps its line.
        if (kopierte[i]->name != kopien[i]->name || von == _schnittseiten.end()) continue;
        (von->second == e->eintrag(seite)->kennung ? verlegte : umgezogene).push_back(vorbilder[i]);
      }
      // Remembered beyond this step, because the fields may be dragged to their real place only
      // afterwards.
      for (const FormFeldPtr& f : umgezogene) _geholte.insert(f->name);
      alteTabelleVerlassen(seite, umgezogene, hier, true);
      alteTabelleVerlassen(seite, verlegte, hier, false);
      tabellenwechselAnbieten(seite, umgezogene, true);
      tabellenwechselAnbieten(seite, verlegte, false);
    });
  });
  // If a total has taken in the copies, the others are asked about only as far as they do not
  // belong to another table.
  if (const std::string namen = laengere(summen); !namen.empty()) {
    // Others may lie farther away from what was copied.
    mitzaehlenAnbieten(
        ohneAndereTabellen(seite, mitNeuenQuellen(vorbilder, kopien, aufrechte(seite), &anderswo), summen));
    return e->meldung(tr("Zählt jetzt auch die neuen Felder: {0}", {namen}));
  }
  // No total has grown: then those are offered that would count the copies if these did not lie
  // apart.
  uebergangene(weitere, seite, kopien);
  mitzaehlenAnbieten(weitere);
}

// A copied line that the total of one table has taken in is none of the table that its model stands in.
FeldEntwurf::Summen FeldEntwurf::ohneAndereTabellen(int seite, Summen weitere, const Summen& summen) const {
  const Felder hier = aufrechte(seite);
  const auto zaehlt = [](const FormFeld& summe, const std::string& name) {
    return summe.berechnung && std::ranges::count(summe.berechnung->felder, name) > 0;
  };
  // Whether the new field may be offered to `summe` too, although another total counts it by now.
  const auto gehoertDazu = [&](const FormFeld& summe, const std::string& name) {
    const auto zeile = std::ranges::find(hier, name, &FormFeld::name);
    const bool da = std::ranges::count(hier, summe.name, &FormFeld::name) > 0;
    return std::ranges::none_of(summen, [&](const auto& s) {
      const auto& [alt, neu] = s;
      // Only another total of the same kind that counts the field by now can speak against it.
      if (neu->name == summe.name || neu->berechnung->art != summe.berechnung->art || !zaehlt(*neu, name)) return false;
      // Totals of a row and of a column both count it, and so does one of all lines.
      const PdfPunkt a = summe.rechteck.mitte(), b = neu->rechteck.mitte();
      // Centres less than 6 apart count as one column. With the other total at x 400 and the field
      // at 402 it stands below the column, so `summe` at 500 crosses it as the total of a row and
      // may count the field, too.
      const bool spalte = zeile != hier.end() && std::fabs(b.x - (*zeile)->rechteck.mitte().x) < 6;
      const bool daneben = da && std::fabs(spalte ? a.x - b.x : a.y - b.y) >= 6;
      // In the same direction there is one more way: `summe` already counts something that the
      // other total counted before. Then it goes over both tables, and nothing speaks against the
      // field.
      return !daneben && std::ranges::none_of(alt->berechnung->felder,
                                              [&](const std::string& andere) { return zaehlt(summe, andere); });
    });
  };
  for (auto& [alt, neu] : weitere)
    neu = neu->kopie([&](FeldDaten& d) {
      // Only added sources are tested. What the total counted before stays in any case.
      std::erase_if(d.berechnung->felder,
                    [&](const std::string& name) { return !zaehlt(*alt, name) && !gehoertDazu(*alt, name); });
    });
  return weitere;
}

void FeldEntwurf::mitzaehlenAnbieten(Summen weitere) {
  const Felder alle = alleFelder();
  // Nothing is offered that the total in the document counts already. If it is not found by name,
  // the entry stays.
  std::erase_if(weitere, [&](const auto& w) {  // the step that brought the fields may have added them already
    const auto da = std::ranges::find(alle, w.second->name, &FormFeld::name);
    if (da == alle.end()) return false;
    const std::vector<std::string> gezaehlte = quellenVon(**da);
    return std::ranges::all_of(quellenVon(*w.second),
                               [&](const std::string& quelle) { return std::ranges::count(gezaehlte, quelle) > 0; });
  });
  // The total may stand on any page, so each page removes what lies in other lines there.
  for (int i = 0; i < e->bearbeitung->seitenzahl() && !weitere.empty(); ++i) {
    const Felder hier = aufrechte(i);
    for (auto& [alt, neu] : weitere) neu = ohneAndereLinien(neu, *alt, hier);
  }
  const std::string namen = laengere(weitere);
  if (namen.empty()) return;
  // Holds the totals by value until the click, which can come much later. `quellenErgaenzen` then
  // takes only those fields that still exist.
  const auto mitzaehlen = [this, ich = weak_from_this(), weitere] {
    if (ich.lock() && darf()) quellenErgaenzen(weitere);
  };
  meldungZeigen(tr("Zählt die neuen Felder nicht: {0}", {namen}),
                {.aktion = tr("Mitzählen"), .bei = mitzaehlen, .fehler = true, .von = e->bearbeitung.get()});
  // Just the fields that would be added. If one of them is moved, `angeboteZurueckziehen` knows
  // that this message is out of date.
  Feldnamen neue;
  for (const auto& [summe, neu] : weitere)
    for (const std::string& quelle : neu->berechnung->felder)
      if (std::ranges::count(summe->berechnung->felder, quelle) == 0) neue.insert(quelle);
  // Must follow right after the message was shown, or `letzteMeldung` could mean another one.
  _angebote[letzteMeldung()] = std::move(neue);
}

// What was offered for the place where a field was pasted would be wrong where it is put down.
bool FeldEntwurf::angeboteZurueckziehen(const Felder& verlegte) {
  // Tells whether a message was taken back; only then does `kopienVerlegt` look for a new offer,
  // even if no total has grown.
  return std::erase_if(_angebote, [&](const auto& angebot) {
           const bool alt =
               std::ranges::any_of(verlegte, [&](const FormFeldPtr& f) { return angebot.second.contains(f->name); });
           if (!alt) return false;
           meldungSchliessen(angebot.first);
           // The mark "already told" goes as well, in the form that `unfertigeZeilenNennen` gave
           // it: total, line break, field.
           for (const std::string& name : angebot.second)  // what is still missing then is told when the form is saved
             std::erase_if(_genannte, [&](const std::string& g) { return g.ends_with("\n" + name); });
           return true;
         }) > 0;
}

// A copied sheet has lines that the total on another one does not know. Its fields are called "Gesamt_2".
void FeldEntwurf::neueBlaetterMitzaehlen(const SeitenListe& vorher) {
  std::map<std::string, FormFeldPtr> alte;
  for (const SeitenEintragPtr& seite : vorher)
    for (const FormFeldPtr& f : seite->felder) alte.try_emplace(f->name, f);
  Felder vorbilder, kopien, andere;
  for (const auto& [seite, f] : e->bearbeitung->alleFelder()) {
    // "Gesamt_2" is cut to "Gesamt". Without an underscore `rfind` finds nothing and the whole
    // name is left, which is harmless, because the next line asks first whether the name existed
    // before.
    const auto da = alte.find(f->name.substr(0, f->name.rfind('_')));
    if (alte.contains(f->name)) {
      andere.push_back(aufrecht(seite, {f})[0]);
    } else if (da != alte.end()) {
      // Pairs by index: the field of the old page and its copy on the new one.
      vorbilder.push_back(da->second);
      kopien.push_back(f);
    }
  }
  // The empty list stands for the target page, so only totals among the older fields come into
  // question. They are offered, not changed.
  mitzaehlenAnbieten(mitNeuenQuellen(vorbilder, kopien, {}, &andere));
}

// Those of the fields that are copies, as they are now, behind the fields that they were copied from.
std::pair<FeldEntwurf::Felder, FeldEntwurf::Felder> FeldEntwurf::mitVorbildern(int seite, const Felder& felder) const {
  // Spares gathering the fields of all pages when no copy is among them, which is the usual case
  // while fields are just being moved.
  if (std::ranges::none_of(felder, [&](const FormFeldPtr& f) { return _vorbilder.contains(f->name); })) return {};
  const Felder hier = aufrechte(seite);
  // The own page stands in front, so the search finds a model there before one elsewhere.
  Felder alle = hier;  // most come from their own page
  std::ranges::copy(felderAnderswo(seite), std::back_inserter(alle));
  std::pair<Felder, Felder> aus;
  for (const FormFeldPtr& f : felder) {
    const auto von = _vorbilder.find(f->name);
    if (von == _vorbilder.end()) continue;
    auto da = std::ranges::find(alle, von->second.name, &FormFeld::name);
    // Model A is deleted, its copies A_2 and A_3 are left: if A_2 still has a formula, it serves
    // A_3 as a model. A copy that calculates itself needs none.
    if (da == alle.end() && !f->berechnung)  // it is gone, and another copy tells as well what is to be worked out
      da = std::ranges::find_if(alle, [&](const FormFeldPtr& x) {
        const auto auch = _vorbilder.find(x->name);
        return x->berechnung && auch != _vorbilder.end() && auch->second.name == von->second.name;
      });
    // The given field may have been replaced. Sought is the present one, by name and by place,
    // since the name may occur several times.
    const auto kopie = std::ranges::find_if(
        hier, [&](const FormFeldPtr& x) { return x->name == f->name && x->rechteck == f->rechteck; });
    // Left out in both lists, so that the indexes go on matching.
    if (da == alle.end() || kopie == hier.end()) continue;
    aus.first.push_back(*da);
    aus.second.push_back(*kopie);
  }
  return aus;
}

// Somebody who typed a value wants no formula. The empty list must be in `quellen`, too: it is
// missing if the formula was taken away by hand. `kopie` has to be a known copy, since `at` throws
// otherwise.
bool FeldEntwurf::wartet(const FormFeld& vorbild, const FormFeld& kopie) const {
  return vorbild.berechnung && !kopie.berechnung && kopie.wert == kopie.leer() &&
         _vorbilder.at(kopie.name).quellen.contains(quellenVon(kopie));
}

void FeldEntwurf::saldenFortfuehren(int seite, const Felder& vorher, const Feldnamen& weg, const Felder& neue) {
  // `vorher` is the page before the change, this is the one after it. If `weg` is given, the
  // fields are still in the document and are only thought away here.
  Felder danach = aufrechte(seite);
  std::erase_if(danach, [&](const FormFeldPtr& f) { return weg.contains(f->name); });
  // The copies whose chain may be set anew: just pasted ones and those that had no formula before.
  // A balance that calculated already is not among them.
  std::set<std::string> kopien;
  for (const FormFeldPtr& f : danach) {
    const auto alt = std::ranges::find(vorher, f->name, &FormFeld::name);
    const bool ergaenzt = alt != vorher.end() && !(*alt)->berechnung;
    if (_vorbilder.contains(f->name) && (ergaenzt || std::ranges::count(neue, f->name, &FormFeld::name) > 0))
      kopien.insert(f->name);
  }
  const Summen salden = saldenVerketten(vorher, danach, kopien);
  // Only if the former sources came from here are the new ones noted as well. A list chosen by
  // hand stays recognisable as such.
  for (const auto& [alt, neu] : salden)
    if (const auto von = _vorbilder.find(alt->name);
        von != _vorbilder.end() && von->second.quellen.contains(quellenVon(*alt)))
      von->second.quellen.insert(quellenVon(*neu));
  if (!salden.empty()) e->bearbeitung->schrittSofort([&] { rechnungenSetzen(salden); });
}

// An amount that was copied alone finds the fields of its line when they come later.
void FeldEntwurf::zeilenErgaenzen(int seite, const Felder& neue) {
  // Works in stages: waiting copies get the formula of their model, then begin with a single cell,
  // then empty amounts learn from the other lines of a total, and at last the columns are
  // completed. Each stage reads the page again, because the one before may have replaced fields.
  Felder hier = aufrechte(seite);
  const Felder anderswo = felderAnderswo(seite);
  const auto [vorbilder, kopien] = mitVorbildern(seite, hier);
  // Each pair gets a call of its own. Together they would be taken for one copied table, whose
  // lines refer to each other.
  for (size_t i = 0; i < kopien.size(); ++i)  // one by one: they were not copied together
    if (wartet(*vorbilder[i], *kopien[i]) || zaehltAndereZeile(*kopien[i], *vorbilder[i], hier, anderswo))
      eigeneQuellen(seite, {{vorbilder[i]}, {kopien[i]}}, true);
  hier = aufrechte(seite);
  Summen begonnene;
  const auto [gebliebene, jetzige] = mitVorbildern(seite, hier);
  for (size_t i = 0; i < jetzige.size(); ++i) {
    // Only what the first stage could not complete. `mitErsterZelle` gives back the same pointer
    // if no cell fits.
    if (!wartet(*gebliebene[i], *jetzige[i])) continue;
    const FormFeldPtr summe = mitErsterZelle(jetzige[i], *gebliebene[i], neue, hier, anderswo);
    if (summe == jetzige[i]) continue;
    begonnene[jetzige[i]] = summe;
    // Noted as set here, so that the formula may still grow or change with the next field.
    _vorbilder.at(summe->name).quellen.insert(quellenVon(*summe));
  }
  if (!begonnene.empty()) e->bearbeitung->schrittSofort([&] { rechnungenSetzen(begonnene); });
  hier = aufrechte(seite);
  // Last week's are known by the total that counts them with the amounts of the other lines.
  Summen fertige;
  const Feldnamen da = namen();
  const auto istNeu = [&](const FormFeldPtr& f) { return std::ranges::count(neue, f->name, &FormFeld::name) > 0; };
  // Tries out on `f` the formula of `wie`, with the sources of the line in which `f` stands, and
  // keeps it only if it fits.
  const auto fertig = [&](const FormFeldPtr& f, const FormFeldPtr& wie) {
    const FormFeldPtr mit = f->kopie([&](FeldDaten& d) { d.berechnung = wie->berechnung; });
    const FormFeldPtr neues =
        ohneFremdeZellen(mitEigenenQuellen({wie}, {mit}, hier, da, anderswo)[0], *wie, hier, anderswo);
    const std::vector<std::string> quellen = quellenVon(*neues);
    // Only what the new fields have made possible. Without this, any change on the page could fill
    // empty amounts that have long been left empty on purpose.
    const bool jetzt = istNeu(f) || std::ranges::any_of(neue, [&](const FormFeldPtr& n) {
                         return std::ranges::count(quellen, n->name) > 0;
                       });
    // The formula taken as it is must point to another line and the adapted one must not. If the
    // adapted one still does, a field is missing in this line, and nothing is set.
    if (jetzt && zaehltAndereZeile(*mit, *wie, hier, anderswo) && !zaehltAndereZeile(*neues, *wie, hier, anderswo))
      fertige[f] = neues;
    return fertige.contains(f);
  };
  // An empty text field without any calculation. A known copy is taken only if it was just put
  // down; otherwise it has been through the stages above.
  const auto kannRechnen = [&](const FormFeldPtr& f) {
    return !f->berechnung && f->typ == FeldTyp::text && !f->fremdeRechnung && f->wert == f->leer() &&
           (istNeu(f) || !_vorbilder.contains(f->name));
  };
  Felder offene;
  std::ranges::copy_if(hier, std::back_inserter(offene),
                       [&](const FormFeldPtr& f) { return kannRechnen(f) && !istNeu(f); });
  for (const auto& [f, wie] : saldenDaneben(offene, hier)) fertig(f, wie);  // balances, which no total counts
  for (const FormFeldPtr& summe : hier) {
    if (!summe->berechnung || summe->berechnung->art == "PRD") continue;
    // Example: a total counts Betrag1, which multiplies Std1 and Satz1, and the empty Betrag2.
    // When Std2 and Satz2 are put down, Betrag2 gets their product after the model of Betrag1.
    Felder leere, betraege;
    for (const FormFeldPtr& f : hier) {
      if (std::ranges::count(summe->berechnung->felder, f->name) == 0) continue;
      if (f->berechnung)
        betraege.push_back(f);
      else if (kannRechnen(f))
        leere.push_back(f);
    }
    // `any_of` serves as a loop that stops at the first amount whose formula fits; its result is
    // not needed.
    for (const FormFeldPtr& f : leere)
      std::ranges::any_of(betraege, [&](const FormFeldPtr& wie) { return fertig(f, wie); });
  }
  if (!fertige.empty()) e->bearbeitung->schrittSofort([&] { rechnungenSetzen(fertige); });
  spaltenErgaenzen(seite, neue);
}

// A total whose column lacked cells takes them up when they come.
void FeldEntwurf::spaltenErgaenzen(int seite, const Felder& neue) {
  const std::vector<std::string> alle = namenListe();
  const auto wechsel = [&](const FormFeldPtr& f) {  // one more place of a field takes nothing from the first one
    // The list of names holds repetitions, so more than 1 means a further place of a field that is
    // still counted where it was.
    return std::ranges::count(alle, f->name) > 1 ? Summen() : nachUmzug(*f, aufrechte(seite));
  };
  for (const FormFeldPtr& f : neue)
    if (const Summen andere = wechsel(f); !andere.empty()) {
      // Set for each field at once, so that `wechsel` sees the changed totals for the next one.
      e->bearbeitung->schrittSofort([&] { rechnungenSetzen(andere); });
      if (const std::string namen = laengere(andere); !namen.empty())
        e->meldung(tr("Zählt jetzt auch die neuen Felder: {0}", {namen}));
    }
  const Felder hier = aufrechte(seite);
  Summen ergaenzte;
  for (const FormFeldPtr& summe : hier) {
    FormFeldPtr jetzt = summe;
    const bool neu = std::ranges::count(neue, summe->name, &FormFeld::name) > 0;
    // One that was copied alone may have come to a longer column.
    const auto kopie = _vorbilder.find(summe->name);
    // A total that was just put down, came without any of its sources, and no longer has the same
    // ones as its model. It has found its own column, which may be longer than that of the model.
    const bool allein = neu && kopie != _vorbilder.end() && kopie->second.eigene.empty() && summe->berechnung &&
                        summe->berechnung->art != "PRD" && std::ranges::none_of(hier, [&](const FormFeldPtr& f) {
                          return f->name == kopie->second.name && quellenVon(*f) == quellenVon(*summe);
                        });
    if (allein) jetzt = mitGanzerSpalte(jetzt, hier);
    // A total of this sort looks at the whole page, any other one only at what is new, so that
    // lines left out earlier stay out.
    for (const FormFeldPtr& f : allein ? hier : neue) {
      const auto von = _vorbilder.find(f->name);
      if ((von != _vorbilder.end() && von->second.ohne.contains(summe->name)) || !zaehltWieNachbarn(*jetzt, *f, hier))
        continue;
      // The total grows during the loop, so the next field is compared with the longer one: three
      // new lines in a row can follow each other in.
      jetzt = jetzt->kopie([&](FeldDaten& d) { d.berechnung->felder.push_back(f->name); });
    }
    if (jetzt == summe) continue;
    ergaenzte[summe] = jetzt;
    if (const auto von = _vorbilder.find(summe->name);
        von != _vorbilder.end() && von->second.quellen.contains(quellenVon(*summe)))
      von->second.quellen.insert(quellenVon(*jetzt));
  }
  if (ergaenzte.empty()) return;
  // Before the formulas are set, since it compares the old list with the new one.
  aufgenommen(ergaenzte);
  e->bearbeitung->schrittSofort([&] { rechnungenSetzen(ergaenzte); });
  e->meldung(tr("Zählt jetzt auch die neuen Felder: {0}", {laengere(ergaenzte)}));
}

// Two tables below each other may also be one with two totals: whoever moves a line from one to the other is asked.
void FeldEntwurf::tabellenwechselAnbieten(int seite, const Felder& vorher, bool vonAnderswo) {
  if (vorher.empty()) return;
  // The same question is asked twice, now and at the click, each time with the page as it is then.
  const auto summen = [this, vorher, vonAnderswo](int hier) {
    return nachTabellenwechsel(vorher, aufrechte(hier), vonAnderswo ? felderAnderswo(hier) : Felder());
  };
  const Summen andere = summen(seite);
  if (andere.empty()) return;
  // Keeps the `kennung` of the page, since its number may have changed by the time of the click.
  const auto wechseln = [this, ich = weak_from_this(), blatt = e->eintrag(seite)->kennung, summen, andere] {
    const auto hier = ich.lock() && darf() ? e->seiteMit(blatt) : std::nullopt;
    if (!hier) return;
    const Summen jetzige = summen(*hier);
    const auto genannt = [&](const auto& s) {
      return std::ranges::any_of(andere, [&](const auto& a) { return a.first->name == s.first->name; });
    };
    // By now it may be undone, or the line went on to a table that this message does not name.
    if (jetzige.empty() || !std::ranges::all_of(jetzige, genannt)) return;
    e->aendern([&] { e->bearbeitung->schrittSofort([&] { rechnungenSetzen(jetzige); }); });
  };
  meldungZeigen(tr("Zählt die neuen Felder nicht: {0}", {laengere(andere)}),
                {.aktion = tr("Mitzählen"), .bei = wechseln, .fehler = true, .von = e->bearbeitung.get()});
}

// A line that went to another table, where a total has taken it in, is counted no more by the one that it left: a grand
// total of both would have it twice. `vorher`: the fields of the page before.
void FeldEntwurf::alteTabelleVerlassen(int seite, const Felder& felder, const Felder& vorher, bool vonAnderswo) {
  if (felder.empty()) return;
  const std::vector<std::string> alle = namenListe();
  // Products are left out: taking a factor away would give another result, not a smaller sum.
  const auto zaehlt = [](const FormFeld& summe, const std::string& name) {
    return summe.berechnung && summe.berechnung->art != "PRD" && std::ranges::count(summe.berechnung->felder, name) > 0;
  };
  // For lines from another page the total they left is sought there, otherwise on this page.
  const Felder hier = aufrechte(seite), dort = vonAnderswo ? felderAnderswo(seite) : hier;
  Summen verlassene;
  for (const FormFeldPtr& f : felder) {
    if (std::ranges::count(alle, f->name) != 1) continue;  // it is still there, too
    // A total of this page that counts the field now but did not in `vorher`. Without one nothing
    // is taken away, so that the amount does not drop out of every total.
    const auto neue = std::ranges::find_if(hier, [&](const FormFeldPtr& summe) {
      const auto alt = std::ranges::find(vorher, summe->name, &FormFeld::name);
      return zaehlt(*summe, f->name) && alt != vorher.end() && !zaehlt(**alt, f->name);
    });
    if (neue == hier.end()) continue;
    const PdfPunkt da = (*std::ranges::find(hier, f->name, &FormFeld::name))->rechteck.mitte();
    const PdfPunkt neu = (*neue)->rechteck.mitte();
    for (const FormFeldPtr& summe : dort) {
      // On one page, totals of a row and of a column both count it.
      const PdfPunkt alt = summe->rechteck.mitte();
      // Field, new total and old total must stand in one line, with less than 6 between their
      // centres: at x 302, 300 and 299 it is one column, and the line has gone from one table to
      // the other.
      const bool spalte = std::fabs(neu.x - da.x) < 6 && std::fabs(neu.x - alt.x) < 6;
      const bool reihe = std::fabs(neu.y - da.y) < 6 && std::fabs(neu.y - alt.y) < 6;
      if (summe->name == (*neue)->name || (!vonAnderswo && !spalte && !reihe)) continue;
      // A source that did not move along and that the new total counts as well. If the old total
      // has such a one, it spans both tables and must keep the line.
      const auto beide = [&](const std::string& name) {
        return std::ranges::count(felder, name, &FormFeld::name) == 0 && zaehlt(**neue, name);
      };
      if (!zaehlt(*summe, f->name) || summe->berechnung->art != (*neue)->berechnung->art ||
          std::ranges::any_of(summe->berechnung->felder, beide))  // it adds up the lines of all pages
        continue;
      // Several fields that moved may leave the same total, so each is taken out of the result of
      // the one before.
      FormFeldPtr& ohne = verlassene.try_emplace(summe, summe).first->second;
      ohne = ohne->kopie([&](FeldDaten& d) { std::erase(d.berechnung->felder, f->name); });
    }
  }
  if (verlassene.empty()) return;
  e->bearbeitung->schrittSofort([&] { rechnungenSetzen(verlassene); });
  // `rechnungenSetzen` has removed the formula of a total without sources, so this has to be said.
  std::vector<std::string> leere;
  for (const auto& [alt, neu] : verlassene)
    if (quellenVon(*neu).empty()) leere.push_back(neu->name);
  if (!leere.empty())
    e->meldung(tr("Rechnet nicht mehr, ein Feld fehlt: {0}", {aufgezaehlt(std::move(leere))}), {.fehler = true});
}

// Pasted fields come near their models first: what they belong to shows where they are put down.
void FeldEntwurf::kopienVerlegt(int seite, const Felder& verlegte, const Felder& alte) {
  // Runs after the fields have been moved. First their own formulas are put right, then the lines
  // and balances around them, then the totals that may take them in or lose them.
  const Felder felder = aufrecht(seite, verlegte), zuvor = aufrecht(seite, alte);
  // First of all, before new offers are made for the new place.
  const bool angeboten = angeboteZurueckziehen(felder);
  Felder vorher = aufrechte(seite);
  // Rebuilds the page as it was: the moved fields are put back to their former state in this list
  // only. With empty `alte` nothing is put back.
  for (size_t i = 0; i < zuvor.size(); ++i)
    for (FormFeldPtr& f : vorher)
      if (f->name == felder[i]->name && f->rechteck == felder[i]->rechteck) f = zuvor[i];
  eigeneQuellen(seite, mitVorbildern(seite, felder));
  zeilenErgaenzen(seite, felder);
  saldenFortfuehren(seite, vorher, {}, felder);
  // Only for a single field. A block that was dragged is left to the checks for a change of table
  // below.
  if (felder.size() == 1) summenVerlassen(seite, *felder[0]);
  // Asked again, because the calls above may have replaced the copies.
  const auto [vorbilder, kopien] = mitVorbildern(seite, felder);
  const Felder hier = aufrechte(seite), anderswo = felderAnderswo(seite);
  Summen summen = mitNeuenQuellen(vorbilder, kopien, hier);
  // For fields from another page there is no earlier state in this column, so nothing counts as
  // left out on purpose.
  nachruecken(summen, hier, felder, alte.empty() ? Felder() : vorher);
  if (!summen.empty()) {
    aufgenommen(summen);
    e->bearbeitung->schrittSofort([&] {
      rechnungenSetzen(summen);
      zeilenErgaenzen(seite, felder);  // the total tells what an amount without a formula is
    });
  }
  // From now on these count as fetched from another page, also for later moves on this one.
  if (alte.empty())
    for (const FormFeldPtr& f : felder) _geholte.insert(f->name);
  Felder geholte;  // at first they may have come beside their place
  std::ranges::copy_if(felder, std::back_inserter(geholte),
                       [&](const FormFeldPtr& f) { return _geholte.contains(f->name); });
  // Twice, with different questions: fetched fields are compared with the totals of other pages,
  // moved ones with those of this page.
  alteTabelleVerlassen(seite, geholte, vorher, true);
  tabellenwechselAnbieten(seite, geholte, true);
  alteTabelleVerlassen(seite, zuvor, vorher, false);
  tabellenwechselAnbieten(seite, zuvor, false);
  const std::string namen = laengere(summen);
  // No total has grown. Asked anew is only if an earlier offer was taken back; otherwise each
  // further move would bring the same message.
  if (namen.empty()) {
    Summen weitere = angeboten ? mitNeuenQuellen(vorbilder, kopien, hier, &anderswo) : Summen();
    uebergangene(weitere, seite, felder);
    return mitzaehlenAnbieten(weitere);
  }
  meldungenSchliessen(tr("Mitzählen"));  // it names these totals, too
  mitzaehlenAnbieten(
      ohneAndereTabellen(seite, mitNeuenQuellen(vorbilder, kopien, aufrechte(seite), &anderswo), summen));
  e->meldung(tr("Zählt jetzt auch die neuen Felder: {0}", {namen}));
}

std::vector<FormFeldPtr> FeldEntwurf::ungezaehlte(const FormFeld& summe, const Felder& felder) const {
  // Follows a copy back to its first model: A_3 from A_2 from A gives A. `dabei` ends the search
  // when a name comes up again, for a field that was cut and pasted keeps its name and is its own
  // model.
  Felder aus = ungezaehlteZeilen(summe, felder, [&](std::string name) {
    std::set<std::string> dabei;
    for (auto von = _vorbilder.find(name); von != _vorbilder.end() && dabei.insert(name).second;
         von = _vorbilder.find(name))
      name = von->second.name;
    return name;
  });
  std::erase_if(aus, [&](const FormFeldPtr& f) {
    const auto von = _vorbilder.find(f->name);
    // A field that is no copy has to have the format of the counted ones. For a copy it is enough
    // that it was not taken out of this total.
    return von == _vorbilder.end() ? !wieGezaehlte(summe, *f, felder) : von->second.ohne.contains(summe.name);
  });
  return aus;
}

// Whoever puts the last line down first wants it counted, too. So does who copies a line that was left out. But what
// was not counted where it stood in the column before (`vorher`) is no new amount for being aligned.
void FeldEntwurf::nachruecken(Summen& summen, const Felder& hier, const Felder& neue, const Felder& vorher) const {
  for (const FormFeldPtr& summe : hier) {
    if (!summe->berechnung || summe->berechnung->art == "PRD") continue;
    // Goes on from what the caller has added already, so that both kinds of growth end up in one
    // result.
    const auto da = summen.find(summe);
    FormFeldPtr jetzt = da == summen.end() ? summe : da->second;
    Felder wartende = ungezaehlte(*jetzt, hier);
    std::erase_if(wartende, [&](const FormFeldPtr& f) { return !wieGezaehlte(*jetzt, *f, hier); });
    const auto alte = std::ranges::find(vorher, summe->name, &FormFeld::name);
    if (!wartende.empty() && alte != vorher.end() && (*alte)->berechnung) {
      // Which fields the total could have taken in as the page was before. Those of them that it
      // did not count were passed over then already, and only known copies are still let through.
      const FormFeldPtr mit = mitNachrueckenden(*alte, ungezaehlte(**alte, vorher), vorher);
      std::erase_if(wartende, [&](const FormFeldPtr& f) {
        return zaehlt(*mit, f) && !zaehlt(**alte, f) && !_vorbilder.contains(f->name);
      });
    }
    // A total that has not grown so far must take in one of the moved fields first. Otherwise any
    // change would draw in old lines that have nothing to do with it.
    if (jetzt->berechnung->felder.size() <= summe->berechnung->felder.size()) {
      Felder verlegte;
      std::ranges::copy_if(wartende, std::back_inserter(verlegte), [&](const FormFeldPtr& f) {
        return std::ranges::count(neue, f->name, &FormFeld::name) > 0;
      });
      const FormFeldPtr mit = mitNachrueckenden(jetzt, std::move(verlegte), hier);
      // The same pointer means that none of them joins up.
      if (mit == jetzt) continue;
      jetzt = mit;
    }
    // Now the others that were waiting may follow, for instance a line that was put down before
    // the one above it.
    summen[summe] = mitNachrueckenden(jetzt, wartende, hier);
  }
}

// The totals of all pages that would count the new lines if these did not lie apart. The lines beside them were offered
// a moment ago, and who says yes now means all of them. So are those that a counted line has come to.
void FeldEntwurf::uebergangene(Summen& weitere, int seite, const Felder& neue) const {
  Felder hier, alle;
  for (int i = 0; i < e->bearbeitung->seitenzahl(); ++i) {
    // Read once for each page and put into both lists. On a turned page a second call would give
    // other pointers, and `enthalten` below would find nothing.
    const Felder dort = aufrechte(i);
    if (i == seite) hier = dort;
    std::ranges::copy(dort, std::back_inserter(alle));
  }
  Feldnamen dabei;
  for (const FormFeldPtr& summe : alle) {
    // A total with several places is treated once, under its name.
    if (!summe->berechnung || summe->berechnung->art == "PRD" || !dabei.insert(summe->name).second) continue;
    Felder zeilen = ungezaehlte(*summe, alle);
    std::erase_if(zeilen, [&](const FormFeldPtr& f) { return !enthalten(hier, f); });
    // By name, since the key in `weitere` can be another twin of the same total. The entry found
    // keeps its key.
    const auto da = std::ranges::find(weitere, summe->name, [](const auto& w) { return w.first->name; });
    FormFeldPtr neu = da == weitere.end() ? summe : da->second;
    // Starting from each new field that waits or is already counted, the connected lines are
    // added, each name once.
    for (const FormFeldPtr& f : neue)
      if (std::ranges::count(zeilen, f->name, &FormFeld::name) > 0 ||
          std::ranges::count(summe->berechnung->felder, f->name) > 0)
        neu = neu->kopie([&](FeldDaten& d) {
          for (const FormFeldPtr& z : zusammenhaengende(*f, zeilen))
            if (std::ranges::count(d.berechnung->felder, z->name) == 0) d.berechnung->felder.push_back(z->name);
        });
    if (neu != summe) weitere[da == weitere.end() ? summe : da->first] = neu;
  }
}

void FeldEntwurf::aufgenommen(const Summen& summen) {
  for (const auto& [alt, neu] : summen) {
    // Only growth counts; a list that was shortened or swapped has taken in nothing.
    if (neu->berechnung->felder.size() <= alt->berechnung->felder.size()) continue;
    // Notes in the copy which totals have taken it in by themselves. `summenVerlassen` may remove
    // it only from these.
    for (const std::string& quelle : neu->berechnung->felder)
      if (const auto kopie = _vorbilder.find(quelle);
          kopie != _vorbilder.end() && std::ranges::count(alt->berechnung->felder, quelle) == 0)
        kopie->second.summen.insert(neu->name);
  }
}

// Pasted fields often get their names before they are dragged to their place.
void FeldEntwurf::vorbilderUmbenennen(const std::string& alt, const std::string& neu) {
  // The entry under the old name remains beside the new one. Everything below adds the new name as
  // well; only the model of a copy is replaced.
  if (const auto da = _vorbilder.find(alt); da != _vorbilder.end()) _vorbilder[neu] = Vorbild(da->second);
  if (_geholte.contains(alt)) _geholte.insert(neu);
  for (auto& [kopie, von] : _vorbilder) {
    if (von.name == alt) von.name = neu;
    if (von.summen.contains(alt)) von.summen.insert(neu);
    if (von.ohne.contains(alt)) von.ohne.insert(neu);
    if (von.eigene.contains(alt)) von.eigene.insert(neu);
  }
  // Undone, the old names hold again. With all lists instead of the present one, each new name would double them.
  for (const auto& [seite, f] : e->bearbeitung->alleFelder()) {
    // The fields still have their old names and formulas here, as this runs before the swap. If
    // {Std_2, Satz_2} is known and Std_2 becomes Zeit, {Zeit, Satz_2} is known from then on, too.
    const auto von = _vorbilder.find(f->name);
    std::vector<std::string> quellen = quellenVon(*f);
    if (von == _vorbilder.end() || !von->second.quellen.contains(quellen)) continue;
    std::ranges::replace(quellen, alt, neu);
    von->second.quellen.insert(std::move(quellen));
  }
}

// A copy below the last line was counted at once. Dragged away from its column, it is a field for something else.
void FeldEntwurf::summenVerlassen(int seite, const FormFeld& kopie) {
  const auto von = _vorbilder.find(kopie.name);
  if (von == _vorbilder.end()) return;
  const Felder hier = aufrechte(seite);
  const PdfRechteck& k = kopie.rechteck;
  // `ohne` leads from the total to the shortened one, `mit` from there back to the full one. This
  // way the same pair can be offered as an extension.
  Summen ohne, mit;
  for (const FormFeldPtr& summe : hier) {
    const std::vector<std::string> quellen = quellenVon(*summe);
    // Only totals that took in the copy by themselves and still count it. What was chosen in the
    // dialog stays.
    if (!von->second.summen.contains(summe->name) || std::ranges::count(quellen, kopie.name) == 0) continue;
    // `darunter` and `daneben` hold only if the copy lines up with every other counted field, so a
    // single one out of line ends them.
    bool andere = false, darunter = true, daneben = true;
    for (const FormFeldPtr& f : hier) {
      if (f->name == kopie.name || std::ranges::count(quellen, f->name) == 0) continue;
      const PdfRechteck& r = f->rechteck;
      andere = true;
      // With fields from 100 to 160 a copy from 120 to 180 overlaps, because 160 is more than 120.
      // Dragged to 300 it does not, as 160 is less than 300.
      darunter = darunter && std::min(r.rechts, k.rechts) > std::max(r.links, k.links);
      daneben = daneben && std::min(r.oben, k.oben) > std::max(r.unten, k.unten);
    }
    // The copy stays if it is the only source or still in line with the others in one direction.
    if (!andere || darunter || daneben) continue;
    const FormFeldPtr neu = summe->kopie([&](FeldDaten& f) { std::erase(f.berechnung->felder, kopie.name); });
    ohne[summe] = neu;
    mit[neu] = summe;
  }
  if (ohne.empty()) return;
  e->bearbeitung->schrittSofort([&] { rechnungenSetzen(ohne); });
  mitzaehlenAnbieten(mit);
}

// A copied product that is put down in another row multiplies what stands there, unless somebody has chosen its fields.
void FeldEntwurf::eigeneQuellen(int seite, const std::pair<Felder, Felder>& paare, bool nurFehlende) {
  const auto& [vorbilder, kopien] = paare;
  Felder neue;
  // Starts from the formula of the model, not from the present one, which may already be adapted
  // to an earlier place. That way a field can be moved several times.
  for (size_t i = 0; i < kopien.size(); ++i)
    neue.push_back(kopien[i]->kopie([&](FeldDaten& f) { f.berechnung = vorbilder[i]->berechnung; }));
  const Felder hier = aufrechte(seite), anderswo = felderAnderswo(seite);
  neue = mitEigenenQuellen(vorbilder, std::move(neue), hier, namen(), anderswo);
  Summen andere;
  for (size_t i = 0; i < kopien.size(); ++i) {
    Vorbild& von = _vorbilder.at(kopien[i]->name);
    const std::vector<std::string> alte = quellenVon(*vorbilder[i]), jetzige = quellenVon(*kopien[i]);
    std::vector<std::string> hiesige = quellenVon(*neue[i]);
    // If the present list is not among those that were set here, somebody has chosen it. And if
    // not every source of the model has a counterpart, half a formula would come out.
    if (!von.quellen.contains(jetzige) || hiesige.size() != alte.size()) continue;
    if (!von.eigene.empty() && jetzige.size() != alte.size()) continue;
    const bool allein = wiederholt(*neue[i], *vorbilder[i], hier, anderswo);
    // The search has found nothing of its own here and came back with the sources of the model.
    const bool nichtsDa = hiesige == alte && !zaehltDasselbe(*neue[i], *vorbilder[i], hier);
    // Nothing better was found, so an existing formula stays. The exception is a copy that still
    // repeats its model: it goes on and loses its formula.
    if ((allein || nichtsDa) && !jetzige.empty() && (!allein || jetzige != alte)) continue;
    if (allein) hiesige.clear();
    // The total of a copied table keeps its own lines, and never goes back to those of the first one.
    for (size_t k = 0; k < hiesige.size() && jetzige.size() == alte.size(); ++k)
      if ((!von.eigene.empty() && hiesige[k] == alte[k]) || von.eigene.contains(jetzige[k]) ||
          (nurFehlende && jetzige[k] != alte[k]))
        hiesige[k] = jetzige[k];
    // May remove cells of other lines, so the list is read once more below and can be shorter than
    // the one put in.
    if (!hiesige.empty())
      neue[i] = ohneFremdeZellen(neue[i]->kopie([&](FeldDaten& f) { f.berechnung->felder = hiesige; }), *vorbilder[i],
                                 hier, anderswo);
    if (!hiesige.empty()) hiesige = quellenVon(*neue[i]);
    if (hiesige == jetzige) continue;
    von.quellen.insert(hiesige);
    // An empty list becomes no formula at all, and since it was noted in `quellen` just before,
    // the field waits for its line.
    andere[kopien[i]] = neue[i]->kopie([&](FeldDaten& f) {
      f.berechnung->felder = hiesige;
      if (hiesige.empty()) f.berechnung.reset();
    });
  }
  if (!andere.empty()) e->bearbeitung->schrittSofort([&] { rechnungenSetzen(andere); });
}

// Wherever the totals show.
void FeldEntwurf::rechnungenSetzen(const Summen& summen) {
  // Finds the fields by name, so the upright twins can be given here. Only the formula is taken
  // over from them, not the rectangle. A total whose formula has been removed in the meantime does
  // not get it back.
  for (const auto& [seite, f] : e->bearbeitung->alleFelder())
    for (const auto& [alt, neu] : summen)
      if (f->name == alt->name && (f->berechnung || !alt->berechnung))
        e->bearbeitung->feldErsetzen(seite, f, f->kopie([&](FeldDaten& d) {
          d.berechnung = neu->berechnung;
          // Without sources the formula goes, and so does the value, which would otherwise look
          // like a typed one and keep `wartet` from being true.
          if (quellenVon(*neu).empty()) {  // until there is something to count again
            d.berechnung.reset();
            d.wert = f->leer();
          }
          d.umgebaut = !d.neu;
        }));
  for (const auto& [alt, neu] : summen) {
    // After all formulas are set, because formatting replaces fields as well.
    summandenFormatieren(*neu);
    if (const auto von = _vorbilder.find(neu->name); von != _vorbilder.end() && quellenVon(*neu).empty())
      von->second.quellen.insert(std::vector<std::string>());
  }
}

// As far as there are these fields by now.
void FeldEntwurf::quellenErgaenzen(const Summen& summen) {
  const Feldnamen da = namen();
  std::map<FormFeldPtr, FormFeldPtr> ersatz;
  for (const auto& [seite, f] : e->bearbeitung->alleFelder())
    for (const auto& [alt, neu] : summen) {
      // Only totals that still calculate; one whose formula was removed since the offer stays
      // without.
      if (f->name != neu->name || !f->berechnung) continue;
      ersatz[f] = f->kopie([&](FeldDaten& d) {
        // Adds to the present list instead of putting the offered one in its place, so changes
        // made between message and click are kept.
        for (const std::string& quelle : neu->berechnung->felder)
          if (da.contains(quelle) && std::ranges::count(d.berechnung->felder, quelle) == 0)
            d.berechnung->felder.push_back(quelle);
        d.umgebaut = !d.neu;
      });
    }
  ersetzen(ersatz, [&] {
    for (const auto& [alt, neu] : ersatz) summandenFormatieren(*neu);
  });
}

// The places to fill in that the page itself shows.
Aufgabe<FeldEntwurf::Felder> FeldEntwurf::gedruckte(int seite) const {
  const std::vector<PdfPagePtr> seiten = co_await e->anzeige->fertigeSeiten();
  // The page may be gone after waiting, or `harmlos` may say no; then there are simply no printed
  // places. Callers have to check their field again, since all this takes time.
  if (seite >= int(seiten.size()) || !co_await seiten[size_t(seite)]->harmlos()) co_return Felder();
  co_return co_await formularErkennen(seiten[size_t(seite)], true);
}

std::vector<PdfPunkt> FeldEntwurf::darunter(int seite, const FormFeld& feld, int anzahl, const Felder& gedruckte,
                                            bool darueber) const {
  // Two quarter turns more make "below" into "above": rotation 1 becomes 3, and 3 becomes 1.
  const int drehung = (int(e->eintrag(seite)->seite->rotation()) + (darueber ? 2 : 0)) % 4;
  std::vector<PdfPunkt> aus;
  // `zeilenDarunter` gives distances; they become shifts along the direction that is vertical for
  // whoever looks at the page.
  for (const double weg : zeilenDarunter(feld.rechteck, e->eintrag(seite)->felder, size_t(anzahl), drehung, gedruckte))
    aus.push_back(sichtAchsen(drehung).y * weg);
  return aus;
}

bool FeldEntwurf::aufDerSeite(int seite, const PdfRechteck& r) const {
  const Seitenmasse blatt = ungedrehteGroesse(*e->eintrag(seite)->seite);
  // On the page means that no shift would be needed to bring the rectangle there completely.
  return wegAufSeite(r, {0, 0, blatt.breite, blatt.hoehe}) == PdfPunkt{};
}

// Below the field, or above it at the lower edge of the page.
Aufgabe<> FeldEntwurf::duplizieren(int seite, FormFeldPtr feld) {
  if (!darf()) co_return;
  const Felder zeilen = co_await gedruckte(seite);
  // During the wait the field may have been changed, moved to another page or deleted.
  if (seiteVon(feld) != seite || !darf()) co_return;
  const auto passt = [&](PdfPunkt weg) { return aufDerSeite(seite, feld->rechteck.verschoben(weg.x, weg.y)); };
  PdfPunkt weg = darunter(seite, *feld, 1, zeilen)[0];
  // Above is tried only if there is no room below; if that does not fit either, nothing is made.
  if (!passt(weg)) weg = darunter(seite, *feld, 1, zeilen, true)[0];
  if (!passt(weg)) co_return e->meldung(tr("Unter dem Feld ist kein Platz mehr auf der Seite"));
  Felder neu{feldKopie(*feld, freierFeldname(feld->name, namen()), weg)};
  kopienHinzufuegen(seite, {feld}, neu);
}

Aufgabe<> FeldEntwurf::mehrereKopien(int seite, FormFeldPtr feld) {
  const auto anzahl = co_await zahlErfragen(
      {.titel = tr("Anzahl Kopien darunter"), .vorgabe = 5, .min = 1, .max = 200, .nachkomma = 0});
  // Checked after each of the two waits, the one for the number and the one for the printed lines.
  if (!anzahl || seiteVon(feld) != seite || !darf()) co_return;
  const Felder zeilen = co_await gedruckte(seite);
  if (seiteVon(feld) != seite || !darf()) co_return;
  Felder neue;
  Feldnamen vergeben = namen();
  for (const PdfPunkt weg : darunter(seite, *feld, int(*anzahl), zeilen)) {
    // Ends at the edge of the page, so fewer copies than asked for can come out. The message names
    // the real number.
    if (!aufDerSeite(seite, feld->rechteck.verschoben(weg.x, weg.y))) break;
    neue.push_back(feldKopie(*feld, freierFeldname(feld->name, vergeben), weg));
    // Without this the next copy would get the same free name, for none of them is in the document
    // yet.
    vergeben.insert(neue.back()->name);
  }
  if (neue.empty()) co_return e->meldung(tr("Unter dem Feld ist kein Platz mehr auf der Seite"));
  e->meldung(tr("{0} Felder angelegt", {std::to_string(neue.size())}));
  // The model is repeated once for each copy, because `kopienHinzufuegen` pairs the two lists by
  // index.
  kopienHinzufuegen(seite, Felder(neue.size(), feld), neue);
}

// The fields have to lie on one page and `bezug` has to be among them: its position tells
// `rahmenAusrichten` which rectangle the others go by.
void FeldEntwurf::ausrichten(const Felder& felder, const FormFeldPtr& bezug, std::string_view modus) {
  if (!darf()) return;
  std::vector<PdfRechteck> rahmen;
  for (const FormFeldPtr& f : felder) rahmen.push_back(f->rechteck);
  const auto ort = size_t(std::ranges::find(felder, bezug) - felder.begin());
  rahmen =
      rahmenAusrichten(std::move(rahmen), ort, modus, int(e->eintrag(seiteVon(bezug).value_or(0))->seite->rotation()));
  std::map<FormFeldPtr, FormFeldPtr> ersatz;
  for (size_t i = 0; i < felder.size(); ++i)
    ersatz[felder[i]] = felder[i]->kopie([&](FeldDaten& f) { f.rechteck = rahmen[i]; });
  ersetzen(ersatz, [&] {
    Felder verlegte, vorher;
    // Both lists are filled in the same pass, so they match by index as `kopienVerlegt` expects.
    // To it aligning is the same as dragging.
    for (const auto& [alt, neu] : ersatz) {
      vorher.push_back(alt);
      verlegte.push_back(neu);
    }
    kopienVerlegt(seiteVon(verlegte[0]).value_or(0), verlegte, vorher);
  });
}

// ---------------------------------------------------------------- context menu

std::vector<KontextEintrag> FeldEntwurf::ausrichtungen(const Felder& felder, const FormFeldPtr& bezug) {
  std::vector<KontextEintrag> aus;
  // The action keeps only a view of the id. That holds because the table is a constant that lasts
  // as long as the program.
  for (const Ausrichtung& a : AUSRICHTUNGEN)
    aus.push_back({.id = std::string("ausrichten_") + a.id,
                   .symbol = a.symbol,
                   .text = tr(a.text),
                   .aktion = [=, this, id = std::string_view(a.id)] { ausrichten(felder, bezug, id); },
                   .aktiv = felder.size() >= 3 || !std::string_view(a.id).starts_with("verteilen")});
  return aus;
}

std::optional<std::vector<KontextEintrag>> FeldEntwurf::menue(const std::optional<SeitenStelle>& ort) {
  // Outside of designing, or beyond the last page, there is no menu of this kind.
  if (!ort || st().modus != Modus::feldAnlegen || ort->index >= e->bearbeitung->seitenzahl()) return {};
  const int seite = ort->index;
  const PdfPunkt punkt{ort->punkt.x, ort->punkt.y};
  const Felder& hier = e->eintrag(seite)->felder;
  // From the end, so that of overlapping fields the one drawn last, which lies on top, is found.
  const auto oben =
      std::find_if(hier.rbegin(), hier.rend(), [&](const FormFeldPtr& f) { return f->rechteck.enthaelt(punkt); });
  if (oben == hier.rend()) return {};
  const FormFeldPtr feld = *oben;
  // The clicked field and the selected ones of this page, in the order of the page. Selected
  // fields on other pages are not touched by this menu.
  Felder alle;  // with the selected ones
  for (const FormFeldPtr& f : hier)
    if (f == feld || enthalten(st().feldAuswahl, f)) alle.push_back(f);
  // Hides the method of the same name and only decides what looks enabled; the actions that change
  // the design ask `darf()` again. `einzeln` keeps single buttons of a choice from being
  // duplicated as if they were fields of their own.
  const bool darf = e->bearbeitung->rechte().aendern && !e->beschaeftigt(), einzeln = !feld->istAuswahl();
  const bool gewaehlt = enthalten(st().feldAuswahl, feld);
  // The actions capture by value, because the menu stays open after this function has returned.
  // Empty entries part the groups.
  return std::vector<KontextEintrag>{
      {.id = "eigenschaften",
       .symbol = "regler",
       .text = tr("Eigenschaften …"),
       .aktion = [=, this] { return bearbeiten(feld); },
       .aktiv = darf},
      {.id = "pflicht",
       .symbol = feld->pflicht ? "kontrollkaestchen" : "kontrollkaestchen_leer",
       .text = tr("Pflichtfeld"),
       .aktion = [=, this] { pflichtUmschalten(feld); },
       .aktiv = darf},
      {.id = "zuruecksetzen",
       .symbol = "zuruecksetzen",
       .text = tr("Feld zurücksetzen"),
       .aktion =
           [=, this] {
             // Resetting changes a value and not the design, so it asks whether the layer can be
             // filled in. The value is set by name and holds for all places of the field.
             if (e->gewiss<AnmerkungsTeil>()->ebene->aenderbar())
               e->aendern([&] { e->bearbeitung->feldWerteSetzen({{feld->name, feld->leer()}}); });
           },
       .aktiv = !feld->nurLesen},
      {},
      {.id = "duplizieren",
       .symbol = "duplizieren",
       .text = tr("Duplizieren"),
       .aktion = [=, this] { return duplizieren(seite, feld); },
       .aktiv = darf && einzeln},
      {.id = "kopien",
       .symbol = "stapel",
       .text = tr("Mehrere Kopien erzeugen …"),
       .aktion = [=, this] { return mehrereKopien(seite, feld); },
       .aktiv = darf && einzeln},
      {},
      {.id = "auswahl",
       .symbol = gewaehlt ? "auswahl_aufheben" : "auswahl",
       .text = gewaehlt ? tr("Aus der Auswahl nehmen") : tr("Zur Auswahl hinzufügen"),
       .aktion = [=, this] { st().feldAuswahlUmschalten(feld); }},
      {.id = "ausrichten",
       .symbol = "ausrichten_links",
       .text = tr("Ausrichten …"),
       .aktiv = darf && alle.size() >= 2,
       .unter = ausrichtungen(alle, feld)},
      {},
      {.id = "ausschneiden",
       .symbol = "ausschneiden",
       .text = tr("Ausschneiden"),
       .kuerzel = strg("X"),
       .aktion = [=, this] { ausschneiden(alle); },
       .aktiv = darf},
      {.id = "kopieren",
       .symbol = "kopieren",
       .text = tr("Kopieren"),
       .kuerzel = strg("C"),
       .aktion = [=, this] { kopieren(alle); }},
      {.id = "einfuegen",
       .symbol = "einfuegen",
       .text = tr("Einfügen"),
       .kuerzel = strg("V"),
       .aktion = [=, this] { einfuegen(seite, punkt); },
       .aktiv = darf && !FeldAblage::instanz().leer()},
      {.id = "tabfolge",
       .symbol = st().tabReihenfolge ? "kontrollkaestchen" : "kontrollkaestchen_leer",
       .text = tr("Tab-Reihenfolge anzeigen"),
       .aktion = [this] { st().tabReihenfolgeUmschalten(); }},
      {},
      {.id = "loeschen",
       .symbol = "loeschen",
       .text = alle.size() < 2 ? tr("Löschen") : tr("{0} Felder löschen", {std::to_string(alle.size())}),
       .aktion = [=, this] { loeschen(alle); },
       .aktiv = darf}};
}

}  // namespace ostrel
