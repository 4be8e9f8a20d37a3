#include "widgets/lesezeichen/ebenen_befehle.h"

#include <algorithm>

#include "grund/text.h"
#include "ui/eingabe_fragen.h"
#include "ui/fragebogen.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"

namespace ostrel {
namespace {

struct EbenenFrage {
  std::vector<std::string> namen;  // an empty one: no layer
  std::string jetzt;
};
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
  const auto [alt, seite] = std::pair(steuerung->auswahl->anmerkung, steuerung->auswahl->seite);
  const int64_t kennung = e->eintrag(seite)->kennung;
  EbenenFrage frage{{""}, alt->ebene};
  for (const Ebene& x : e->bearbeitung->ebenen()) frage.namen.push_back(x.name);
  const auto name = co_await ausfuellen<EbeneWaehlen>(std::move(frage));
  if (!name || *name == alt->ebene || !e->gezeigt()) co_return;
  const auto hier = e->seiteMit(kennung);
  if (!hier || std::ranges::find(e->eintrag(*hier)->anmerkungen, alt) == e->eintrag(*hier)->anmerkungen.end())
    co_return;
  const AnmerkungPtr neu = alt->kopie([&](AnmerkungsDaten& d) { d.ebene = *name; });
  e->aendern([&] { e->bearbeitung->anmerkungErsetzen(*hier, alt, neu); });
  steuerung->mehrereAuswaehlen(*hier, {neu});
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
