/*
 * Sets the scale that turns drawn distances into real ones, for a page, for all pages or for one
 * measurement, and keeps what depends on it in step. setzen() changes the tool's scale and the
 * document together. geaendert() compares the document with its state before a change, offers to
 * adapt measurements that still have the old scale, and takes the tool's scale along through undo
 * and redo. The tool and the questions count per point, the document per unit of the page, so
 * values are multiplied or divided by einheitAuf() where they cross.
 */
#include "widgets/anmerkungen/massstab_befehle.h"

#include <algorithm>

#include "engine/seiteneinheit.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"
#include "ui/eingabe_fragen.h"
#include "widgets/anmerkungen/anmerkung_befehle.h"
#include "widgets/anmerkungen/sicht.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/werkzeuge/massstab_vorlagen.h"
#include "widgets/werkzeuge/werkzeuge.h"

namespace ostrel {

namespace {

// Pages and measurements know how long one unit of the page is; people say how long a point on paper is.
double einheitAuf(const EditorKontext& e, int seite) { return punkteJeEinheit(e.eintrag(seite)->seite); }

// The stored scale counts per unit: 200 on a page whose unit is 2 points is shown as 1:100.
std::string bereichText(const Messbereich& m, double einheit) {
  return (m.name.empty() ? tr("Ansichtsfenster") : m.name) + ": " + massstabText(m.massstab / einheit);
}

}  // namespace

AnmerkungsSteuerung& MassstabBefehle::st() const { return *e->gewiss<AnmerkungsTeil>()->steuerung; }

// An entry without a rectangle holds for the whole page, and the first such entry counts. Areas
// with a rectangle do not make the page's scale known.
std::optional<double> MassstabBefehle::derSeite() const {
  if (!e->bearbeitung->seitenzahl()) return {};
  for (const Messbereich& m : e->eintrag(e->arbeitsSeite())->messbereiche)
    if (!m.bereich) return m.massstab / einheitAuf(*e, e->arbeitsSeite());
  return {};
}

double MassstabBefehle::jetzt() const { return derSeite().value_or(st().massstab); }

// Sets the scale in the tool and in the document and notes both states for undo. The earlier step
// is dropped before anything changes, so that geaendert() cannot match it meanwhile; the new one
// is stored last, because its later state exists only after the change.
void MassstabBefehle::setzen(int seite, double massstab, bool alle) {
  if (seite >= e->bearbeitung->seitenzahl()) return;
  Schritt s{e->bearbeitung->stand(), {}, st().massstab, massstab};
  _schritt.reset();
  st().massstabSetzen(massstab);
  e->aendern([&] { e->bearbeitung->massstabSetzen(seite, massstab * einheitAuf(*e, seite), alle); });
  s.nachher = e->bearbeitung->stand();
  _schritt = std::move(s);
}

// Compares pages at the same index and skips those that were exchanged or whose scales are the
// same. A measurement counts when measuring it by today's areas would give it another scale;
// locked ones are left out. Each comes paired with its replacement, ready for
// anmerkungenErsetzen().
std::map<int, MassstabBefehle::Paare> MassstabBefehle::veraltet(const SeitenStand& vorher) const {
  std::map<int, Paare> aus;
  const SeitenStand jetzt = e->bearbeitung->stand();
  for (size_t i = 0; i < std::min(vorher->size(), jetzt->size()); ++i) {
    const SeitenEintrag &alt = *(*vorher)[i], &neu = *(*jetzt)[i];
    if (alt.kennung != neu.kennung || alt.messbereiche == neu.messbereiche) continue;
    for (const AnmerkungPtr& a : neu.anmerkungen) {
      const AnmerkungPtr gemessen = umgemessen(*a, a, alt.messbereiche, neu.messbereiche);
      if (!a->gesperrt && gemessen->massstab != a->massstab) aus[int(i)].emplace_back(a, gemessen);
    }
  }
  return aus;
}

// The list is made afresh here and not taken from the time of the offer, since measurements may
// have been changed or removed before the user accepts.
void MassstabBefehle::nachmessen(const SeitenStand& vorher) {
  const auto seiten = veraltet(vorher);
  if (seiten.empty() || !e->bearbeitung->rechte().kommentieren) return;
  e->aendern([&] {
    e->bearbeitung->schrittSofort([&] {
      for (const auto& [seite, paare] : seiten) e->bearbeitung->anmerkungenErsetzen(seite, paare);
    });
  });
}

// A value that the user has typed stays when the drawing below it changes: nobody must take it for the measured one.
void MassstabBefehle::festeWerteNennen(const SeitenStand& vorher) const {
  const SeitenStand jetzt = e->bearbeitung->stand();
  if (vorher->size() != jetzt->size() || e->bearbeitung->kannWiederholen()) return;  // undone: it is as it was
  std::vector<std::string> werte;
  for (size_t i = 0; i < jetzt->size(); ++i) {
    const auto &alte = (*vorher)[i]->anmerkungen, &neue = (*jetzt)[i]->anmerkungen;
    // An entry that is the same object has not changed. Annotations are compared by position,
    // which means something only while their number is the same.
    if ((*vorher)[i] == (*jetzt)[i] || alte.size() != neue.size()) continue;
    for (size_t k = 0; k < neue.size(); ++k) {
      const Anmerkung &alt = *alte[k], &neu = *neue[k];
      // The typed text is the same as before but the measured one is not: a typed 5 m stays when
      // the line below it goes from 4.8 m to 6.2 m, and is then named with the new measure.
      if (&alt != &neu && neu.messwertFrei() && alt.text == neu.text &&
          alt.messTextGemessen() != neu.messTextGemessen())
        werte.push_back(tr("{0} (gemessen: {1})", {neu.messText(), neu.messTextGemessen()}));
    }
  }
  if (!werte.empty()) e->meldung(tr("Eingetragene Messwerte ändern sich nicht mit: {0}", {verbunden(werte, ", ")}));
}

// Runs after a change of the document. An offer that no longer has anything to adapt is withdrawn
// before a new one is made, whether the old scale came back or the measurements were adapted.
void MassstabBefehle::geaendert(const SeitenStand& vorher) {
  festeWerteNennen(vorher);
  if (_angebot && veraltet(_angebot->second).empty()) {  // the old scale is back
    meldungSchliessen(_angebot->first);
    _angebot.reset();
  }
  size_t alte = 0;
  for (const auto& [seite, paare] : veraltet(vorher)) alte += paare.size();
  if (alte) {
    meldungZeigen(tr("{0} Messung(en) haben noch den alten Maßstab", {std::to_string(alte)}),
                  {.aktion = tr("Anpassen"),
                   .bei =
                       [k = e->weak_from_this(), vorher] {
                         // The message can outlast the editor, so it holds the editor only weakly
                         // and looks again whether it is still shown.
                         if (const auto da = k.lock(); da && da->gezeigt())
                           da->gewiss<MassstabBefehle>()->nachmessen(vorher);
                       },
                   .ms = 12000,
                   .schliessbar = true,
                   .von = e->bearbeitung.get()});
    // The number of the message just shown is kept with the state it refers to, so that it can be
    // closed later.
    _angebot = {letzteMeldung(), vorher};
  }
  if (!_schritt) return;
  const SeitenStand jetzt = e->bearbeitung->stand();
  // Undo has led back to the state before the scale was set. The tool follows only if it still has
  // the scale from then: after going from 100 to 50, undo gives it 100 again, but a tool since set
  // to 20 keeps 20. The next line does the same for redo.
  if (jetzt == _schritt->vorher && st().massstab == _schritt->neu) st().massstabSetzen(_schritt->alt);
  if (jetzt == _schritt->nachher && st().massstab == _schritt->alt) st().massstabSetzen(_schritt->neu);
}

// Asks how the scale is to be found, then for the scale itself. Page, scale and areas are read
// before the first wait, so the sheet, the second question and the setting all speak of the same
// page even if the user moves on.
Aufgabe<> MassstabBefehle::waehlen() {
  if (!e->bearbeitung->seitenzahl()) co_return;
  const int seite = e->arbeitsSeite();
  const double massstab = jetzt();
  const bool gespeichert = derSeite().has_value(), mehrere = e->bearbeitung->seitenzahl() > 1;
  // A copy, since the page's entry may be replaced while the sheet is open.
  const std::vector<Messbereich> bereiche = e->eintrag(seite)->messbereiche;
  const double einheit = einheitAuf(*e, seite);
  const auto wahl = co_await blattZeigen<std::string>([=](Ausgang<std::string> aus) {
    const auto zeile = [&](const char* id, const char* symbol, std::string titel, std::string unter = {}) {
      return Kachel({.titel = std::move(titel),
                     .unter = std::move(unter),
                     .symbol = symbol,
                     .bei = [aus, id] { aus(id); }})
          .als(std::string("massstab_") + id);
    };
    Kinder k(Kachel({.titel = tr("Maßstab Seite {0}: {1}", {std::to_string(seite + 1), massstabText(massstab)}),
                     .unter = gespeichert ? tr("Für diese Seite gespeichert, steht beim Speichern im PDF")
                                          : tr("Noch nicht für die Seite festgelegt, gilt für neue Messungen")})
                 .als("massstab_jetzt"));
    // Areas with a scale of their own are listed for information only and have no action.
    for (const Messbereich& m : bereiche)
      if (m.bereich)
        k.dazu(Kachel({.titel = bereichText(m, einheit),
                       .unter = tr("Aus dem Plan übernommen, gilt für Messungen in diesem Bereich")}));
    k.dazu(zeile("eingeben", "stift", tr("Maßstab für diese Seite eingeben")));
    if (mehrere) k.dazu(zeile("alle", "seiten_stapel", tr("Maßstab für alle Seiten eingeben")));
    k.dazu(zeile("vorlage", "liste", tr("Aus Vorlage wählen …"), tr("1:1 bis 1:5000, mit Suche")));
    k.dazu(zeile("kalibrieren", "massstab",
                 tr("Mit bekannter Strecke kalibrieren") + " (" + kuerzelText("Strg+Umschalt+C") + ")",
                 tr("Strecke ziehen, deren Länge du kennst, z. B. eine Bemaßung")));
    return Spalte(std::move(k)).rand(8);
  });
  if (!wahl || !e->gezeigt()) co_return;
  if (*wahl == "kalibrieren") co_return kalibrieren();
  std::optional<double> neu;
  const bool alle = *wahl == "alle";
  if (*wahl == "vorlage") {
    neu = co_await massstabVorlageWaehlen(massstab);
  } else {
    neu = co_await zahlErfragen({.titel = alle ? tr("Maßstab für alle Seiten") : tr("Maßstab"),
                                 .hilfe = tr("z. B. 100 für 1:100"),
                                 .davor = "1 : ",
                                 .vorgabe = massstab,
                                 .min = 0.001,
                                 .tausender = true});
  }
  // Both questions end here: cancelled, answered with nothing usable, or the editor has gone in
  // the meantime.
  if (!neu || *neu <= 0 || !e->gezeigt()) co_return;
  std::vector<std::string> eigene;  // or nobody would know why a value is another one there
  // Compared as shown, not as numbers: dividing by the unit can leave a tiny difference that
  // nobody would see in the message.
  for (const Messbereich& m : bereiche)
    if (m.bereich && massstabText(m.massstab / einheit) != massstabText(*neu))
      eigene.push_back(bereichText(m, einheit));
  if (!eigene.empty())  // marked, or the offer would take its place
    e->meldung(tr("Bereiche mit eigenem Maßstab behalten ihn: {0}", {verbunden(eigene, ", ")}), {.fehler = true});
  setzen(seite, *neu, alle);  // an offer to adapt what was measured comes after it
}

void MassstabBefehle::kalibrieren() {
  st().waehlen(AnmerkungsArt::messung);
  // The scale is handed back as it is; the call is there for its second argument.
  st().massstabSetzen(st().massstab, true);
  e->meldung(tr("Bekannte Strecke ziehen"));
}

// ---------------------------------------------------------------- one measurement

void MassstabBefehle::ersetzen(const AnmerkungPtr& alt, int seite,
                               const std::function<void(AnmerkungsDaten&)>& aendern) {
  // Annotations are shared with earlier states, so the change is made on a copy that then takes
  // the place of alt.
  e->gewiss<AnmerkungsBefehle>()->ersetzenDurch(seite, alt, {alt->kopie(aendern)});
}

Aufgabe<> MassstabBefehle::vonMessung() {
  if (!st().auswahl) co_return;
  // A copy, because the selection can change during the question; the answer belongs to the
  // measurement it was asked for.
  const AnmerkungAufSeite a = *st().auswahl;
  const double einheit = einheitAuf(*e, a.seite);
  const auto neu = co_await massstabVorlageWaehlen(a.anmerkung->massstab / einheit);
  if (!neu || !e->gezeigt()) co_return;
  ersetzen(a.anmerkung, a.seite, [&](AnmerkungsDaten& k) { k.massstab = *neu * einheit; });
  // The selection has moved to the replacement by now, if there still is one, so this shows the
  // new value.
  if (st().auswahl) e->meldung(st().auswahl->anmerkung->messText());
}

Aufgabe<> MassstabBefehle::leitlinie() {
  if (!st().auswahl) co_return;
  const AnmerkungAufSeite a = *st().auswahl;
  // leitlinie is kept in units of the page: with a unit of 1 point, 10 mm are stored as about
  // 28.35.
  const double mmHier = MM_JE_PUNKT * einheitAuf(*e, a.seite);
  const auto mm = co_await zahlErfragen({.titel = tr("Leitlinien"),
                                         .hilfe = tr("Abstand der Maßlinie in mm, 0 = keine, negativ = andere Seite"),
                                         .dahinter = "mm",
                                         .vorgabe = a.anmerkung->leitlinie * mmHier,
                                         .min = -1000,
                                         .max = 1000});
  // The test is for an answer, not for its value, since 0 is a valid one and takes the lines away.
  if (mm && e->gezeigt()) ersetzen(a.anmerkung, a.seite, [&](AnmerkungsDaten& k) { k.leitlinie = *mm / mmHier; });
}

// Turns the selected annotations into another quantity as one change of the group. What cannot be
// converted is handed back as the same object and so stays as it is.
void MassstabBefehle::umwandeln(MessZiel ziel) {
  if (!st().auswahl) return;
  const int seite = st().auswahl->seite, drehung = sichtAuf(*e, seite).drehung;
  const auto umgewandelt = [&](const Anmerkung& a) {
    // The scale at the first point counts, so a shape inside an area of its own scale is measured
    // by that one. Without points or a scale there, the tool's scale is used, brought to units of
    // the page.
    const auto dort = a.punkte.empty() ? std::nullopt : e->eintrag(seite)->massstabBei(a.punkte.front());
    const AnmerkungPtr neu = messungUmwandeln(a, ziel, dort.value_or(st().massstab * einheitAuf(*e, seite)));
    if (!neu) return a.shared_from_this();
    // Only a plain shape that becomes a measurement takes the turn of the view; one that already
    // was a measurement keeps its own.
    if (istMessung(a.art) || !istMessung(neu->art)) return neu;
    return neu->kopie([&](AnmerkungsDaten& k) { k.drehung = drehung; });  // its value stands upright
  };
  e->gewiss<AnmerkungsBefehle>()->gruppeAendern(seite, st().ausgewaehlte(), umgewandelt);
  if (const auto neue = st().ausgewaehlte(); neue.size() == 1 && istMessung(neue[0]->art))
    e->meldung(neue[0]->messText());
}

std::vector<Befehl> MassstabBefehle::befehle() {
  // The selection is looked up at each call, because these functions live on in the commands while
  // it changes.
  const auto gewaehlte = [this] { return st().auswahl ? st().auswahl->anmerkung : nullptr; };
  // A locked measurement still shows its commands, but they are inactive.
  const auto frei = [gewaehlte] { return gewaehlte() && !gewaehlte()->gesperrt; };
  const auto misst = [gewaehlte] { return gewaehlte() && istMessung(gewaehlte()->art); };
  return {{.id = "a_massstab",
           .symbol = "massdreieck",
           .titel = trSpaeter("Maßstab einstellen …"),
           .aktion = [this] { return vonMessung(); },
           .aktiv = frei,
           .sichtbar = misst,
           .nurLesen = true},
          {.id = "a_leitlinie",
           .symbol = "ausrichten_oben",
           .titel = trSpaeter("Leitlinien …"),
           .aktion = [this] { return leitlinie(); },
           .aktiv = frei,
           .sichtbar = [gewaehlte] { return gewaehlte() && gewaehlte()->art == AnmerkungsArt::messung; },
           .nurLesen = true},
          {.id = "seite_massstab",
           .symbol = "massdreieck",
           .titel = trSpaeter("Maßstab einstellen …"),
           .aktion = [this] { return waehlen(); },
           .aktiv = [this] { return e->bearbeitung->rechte().kommentieren; },
           .sichtbar = [this] { return st().werkzeug && istMessung(*st().werkzeug); },
           .nurLesen = true},
          {.id = "kalibrieren",
           .symbol = "massstab",
           .titel = trSpaeter("Maßstab kalibrieren"),
           .aktion = [this] { kalibrieren(); },
           .kuerzel = "Strg+Umschalt+C",
           .aktiv = [this] { return e->bearbeitung->rechte().kommentieren; },
           .nurLesen = true,
           .auchBeschaeftigt = true}};
}

}  // namespace ostrel
