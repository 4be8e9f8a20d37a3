#include "widgets/anmerkungen/massstab_befehle.h"

#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"
#include "ui/eingabe_fragen.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/werkzeuge/massstab_vorlagen.h"
#include "widgets/werkzeuge/werkzeuge.h"

namespace ostrel {

AnmerkungsSteuerung& MassstabBefehle::st() const { return *e->teil<AnmerkungsTeil>()->steuerung; }

std::optional<double> MassstabBefehle::derSeite() const {
  if (!e->bearbeitung->seitenzahl()) return {};
  for (const Messbereich& m : e->eintrag(e->seitenIndex())->messbereiche)
    if (!m.bereich) return m.massstab;
  return {};
}

double MassstabBefehle::jetzt() const { return derSeite().value_or(st().massstab); }

void MassstabBefehle::setzen(int seite, double massstab, bool alle) {
  if (seite >= e->bearbeitung->seitenzahl()) return;
  st().massstabSetzen(massstab);
  e->aendern([&] { e->bearbeitung->massstabSetzen(seite, massstab, alle); });
}

Aufgabe<> MassstabBefehle::waehlen() {
  const auto ich = shared_from_this();  // the editor may close meanwhile
  if (!e->bearbeitung->seitenzahl()) co_return;
  const int seite = e->seitenIndex();
  const double massstab = jetzt();
  const bool gespeichert = derSeite().has_value(), mehrere = e->bearbeitung->seitenzahl() > 1;
  const std::vector<Messbereich> bereiche = e->eintrag(seite)->messbereiche;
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
    for (const Messbereich& m : bereiche)
      if (m.bereich)
        k.dazu(Kachel({.titel = (m.name.empty() ? tr("Ansichtsfenster") : m.name) + ": " + massstabText(m.massstab),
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
                                 .vorgabe = massstabText(massstab).substr(2)});
  }
  if (neu && *neu > 0 && e->gezeigt()) setzen(seite, *neu, alle);
}

void MassstabBefehle::kalibrieren() {
  st().massstabSetzen(st().massstab, true);
  st().waehlen(AnmerkungsArt::messung);
  e->meldung(tr("Bekannte Strecke ziehen"));
}

std::vector<Befehl> MassstabBefehle::befehle() {
  return {{.id = "kalibrieren",
           .symbol = "lineal",
           .titel = trSpaeter("Maßstab kalibrieren"),
           .aktion = [this] { kalibrieren(); },
           .kuerzel = "Strg+Umschalt+C",
           .aktiv = [this] { return e->bearbeitung->rechte().kommentieren; },
           .nurLesen = true,
           .auchBeschaeftigt = true}};
}

}  // namespace ostrel
