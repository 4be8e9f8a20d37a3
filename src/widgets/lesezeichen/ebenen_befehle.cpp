/*
 * Two commands for layers: one creates a layer from a typed name, the other moves the selected
 * annotations to a layer picked in a dialog. Both are coroutines that pause for an answer, so they
 * check afterwards that the editor is still shown, and the second also looks up the page and its
 * annotations again. Changes to the document run inside e->aendern. An empty string as layer name
 * means no layer, both in the dialog and in an annotation's field.
 */
#include "widgets/lesezeichen/ebenen_befehle.h"

#include <algorithm>

#include "grund/text.h"
#include "ui/eingabe_fragen.h"
#include "ui/fragebogen.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"

namespace ostrel {
namespace {

struct EbenenFrage {
  std::vector<std::string> namen;    // an empty one: no layer
  std::optional<std::string> jetzt;  // none: they lie on different ones
};
// The answer is the tapped name, and "" is a real answer here. Cancelling is told apart by the
// empty optional that the caller gets.
class EbeneWaehlen : public Fragebogen<EbenenFrage, std::string> {
  Knoten bauen() override {
    const auto zeile = [this](const std::string& name) {
      return Kachel({.titel = name.empty() ? tr("Keine Ebene") : name,
                     .symbol = name == frage().jetzt ? "optionsfeld" : "optionsfeld_leer",
                     .bei = [this, name] { antworten(name); },
                     .dicht = true})
          .als("ebene_wahl_" + name);
    };
    return DialogRahmen({.titel = tr("Ebene zuweisen"),
                         .inhalt = Spalte(jedes(frage().namen, zeile)),
                         .knoepfe = {abbrechen()},
                         .breite = 360});
  }
};

}  // namespace

Aufgabe<> EbenenBefehle::neu() {
  if (!e->darfAendern()) co_return;
  // The suggestion counts on from the layers there are: with two of them it is "Ebene 3". That
  // name may be taken, which ebeneAnlegen reports with false.
  const auto antwort = co_await textErfragen(
      tr("Neue Ebene"), tr("Ebene {0}", {std::to_string(e->bearbeitung->ebenen().size() + 1)}), false);
  const std::string name = getrimmt(antwort.value_or(""));
  if (name.empty() || !e->gezeigt()) co_return;
  bool angelegt = false;
  e->aendern([&] { angelegt = e->bearbeitung->ebeneAnlegen(name); });
  e->meldung(angelegt ? tr("Ebene \"{0}\" angelegt. Anmerkung wählen und \"Ebene zuweisen\" antippen", {name})
                      : tr("Die Ebene \"{0}\" gibt es schon", {name}));
}

Aufgabe<> EbenenBefehle::zuweisen() {
  const auto steuerung = e->gewiss<AnmerkungsTeil>()->steuerung;
  if (!steuerung->auswahl) co_return;
  const std::vector<AnmerkungPtr> gewaehlte = steuerung->ausgewaehlte();
  // The page is remembered by its kennung, because its index can shift while the dialog is open.
  const int64_t kennung = e->eintrag(steuerung->auswahl->seite)->kennung;
  const std::string erste = gewaehlte.front()->ebene;
  const bool einig = std::ranges::all_of(gewaehlte, [&](const AnmerkungPtr& a) { return a->ebene == erste; });
  EbenenFrage frage{{""}, einig ? std::optional(erste) : std::nullopt};
  for (const Ebene& x : e->bearbeitung->ebenen()) frage.namen.push_back(x.titel());
  const auto name = co_await ausfuellen<EbeneWaehlen>(std::move(frage));
  const auto hier = name && e->gezeigt() ? e->seiteMit(kennung) : std::nullopt;
  if (!hier) co_return;
  std::vector<std::pair<AnmerkungPtr, AnmerkungPtr>> paare;
  std::vector<AnmerkungPtr> danach;
  for (const AnmerkungPtr& a : gewaehlte) {
    // An annotation that was deleted or replaced during the dialog is no longer found by its
    // pointer and is left out.
    if (std::ranges::find(e->eintrag(*hier)->anmerkungen, a) == e->eintrag(*hier)->anmerkungen.end()) continue;
    // One that already lies on the chosen layer keeps its pointer and gets no pair, but stays
    // selected. With three selected and one of them already there, danach has three entries and
    // paare two.
    danach.push_back(a->ebene == *name ? a : a->kopie([&](AnmerkungsDaten& d) { d.ebene = *name; }));
    if (danach.back() != a) paare.emplace_back(a, danach.back());
  }
  if (paare.empty()) co_return;
  e->aendern([&] { e->bearbeitung->anmerkungenErsetzen(*hier, paare); });
  // Only after the replacement: the selection has to hold the new copies, as the old pointers are
  // gone from the page.
  steuerung->mehrereAuswaehlen(*hier, std::move(danach));
  if (!name->empty() && paare.size() > 1)
    e->meldung(tr("{0} Anmerkung(en) in Ebene \"{1}\"", {std::to_string(paare.size()), *name}));
}

std::vector<Befehl> EbenenBefehle::befehle() {
  const auto zuweisbar = [this] {
    const auto teil = e->teil<AnmerkungsTeil>();
    return !e->bearbeitung->ebenen().empty() && teil && teil->steuerung->auswahl &&
           e->bearbeitung->rechte().kommentieren;
  };
  return {{.id = "ebene_neu",
           .symbol = "ebene_neu",
           .titel = trSpaeter("Neue Ebene …"),
           .aktion = [this] { return neu(); }},
          {.id = "auswahl_ebene",
           .symbol = "ebenen",
           .titel = trSpaeter("Ebene zuweisen"),
           .aktion = [this] { return zuweisen(); },
           .aktiv = zuweisbar}};
}

}  // namespace ostrel
