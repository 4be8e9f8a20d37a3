/*
 * Shows the result of the update check in two places. `Bereich` checks when its button is pressed
 * and keeps the outcome in its state; `Hinweis` checks by itself when it first starts and speaks
 * up only if there is a newer version. Both await `updatePruefen`, then test `gezeigt()` before
 * they touch their state, and share `hinweis` and `aktion` for the content.
 */
#include "ui/update_hinweis.h"

#include "data/modell/anmerkungen/stempel_makros.h"
#include "data/plattform/einstellungen.h"
#include "data/plattform/update.h"
#include "grund/version.h"
#include "l10n/sprache.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/navigator.h"
#include "ui/link_oeffnen.h"

namespace ostrel {
namespace {

Knoten aktion(const UpdateInfo& info) {
  if (!info.download.starts_with("https://")) return nullptr;
  return Knopf({.text = tr("Herunterladen"),
                .symbol = "herunterladen",
                .bei = [adresse = info.download] { return adresseZeigen(adresse); }})
      .als("update_download")
      .links();
}

Knoten hinweis(const UpdateInfo& info) {
  return info.hinweis.empty() ? Knoten() : Text(info.hinweis, {.umbruch = true}).als("update_hinweis");
}

// The time is stored at once, so the settings section shows it in a later run too.
void pruefungMerken() {
  Einstellungen& e = Einstellungen::instanz();
  e.updateGeprueft = jetzt();
  e.speichern();
}

struct Ohne {};
class Bereich : public ZustandMit<Ohne> {
  // True from the press of the button until the result is in; it disables the button, so a second
  // check cannot be started from it meanwhile.
  bool _laeuft = false;
  // Empty until the first check has ended. An earlier result stays visible while a new check runs.
  std::optional<UpdateErgebnis> _ergebnis;

  Aufgabe<> pruefen() {
    neuBauen([this] { _laeuft = true; });
    auto ergebnis = co_await updatePruefen();
    // A failed check leaves the stored time as it was. This comes before the test below, so a
    // successful check is recorded even if the section has been closed.
    if (ergebnis.stand != UpdateStand::fehler) pruefungMerken();
    // The user may have left while the check ran; then there is nothing to rebuild.
    if (!gezeigt()) co_return;
    neuBauen([&] {
      _ergebnis = std::move(ergebnis);
      _laeuft = false;
    });
  }

  Knoten ergebnis() const {
    if (!_ergebnis) return nullptr;
    // The order decides: up to date first, then a version to offer, and whatever is left is
    // reported as a check that was not possible.
    const std::string text =
        _ergebnis->stand == UpdateStand::aktuell ? tr("Ostrel ist auf dem neuesten Stand.")
        : _ergebnis->info
            ? tr("Neue Version {0}", {_ergebnis->info->version})
            : tr("Prüfung nicht möglich. Bitte die Internetverbindung prüfen und später erneut versuchen.");
    Kinder k(Text(text, {.umbruch = true}).klasseWenn(_ergebnis->info.has_value(), "fett").als("update_ergebnis"));
    if (_ergebnis->info) k.dazu({hinweis(*_ergebnis->info), aktion(*_ergebnis->info)});
    return Spalte(std::move(k), 6);
  }

  Knoten bauen() override {
    const auto& geprueft = Einstellungen::instanz().updateGeprueft;
    Kinder k(Text(tr("Updates")).klasse("untertitel"),
             Text(tr("Installiert: Version {0}", {std::string(VERSION)})).als("update_version"));
    // Where updates are not possible, the section consists of the title and the installed version.
    if (updateMoeglich()) {
      // Empty before the first recorded check, and then the line is left out.
      if (geprueft) k.dazu(Text(tr("Zuletzt geprüft: {0}", {anmerkungsZeit(*geprueft)})).klasse("klein blass"));
      k.dazu(Zeile({Knopf({.text = tr("Nach Updates suchen"),
                           .symbol = "update",
                           .bei = [this] { return pruefen(); },
                           .stil = KnopfStil::umrandet})
                        .als("update_pruefen")
                        .aktiv(!_laeuft),
                    _laeuft ? Kreisel() : Knoten()},
                   8));
      k.dazu(ergebnis());
    }
    return Spalte(std::move(k), 6).als("update_bereich");
  }
};

class Hinweis : public ZustandMit<Ohne> {
  std::optional<UpdateInfo> _info;

  void start() override {
    // Static, so it is shared by all instances: returning to the start page does not ask again.
    static bool gefragt = false;
    // The left side is tested first, so `gefragt` is set only where updates are possible.
    // `std::exchange` returns the old value: false the first time, true from then on.
    if (!updateMoeglich() || std::exchange(gefragt, true)) return;
    starten(suchen());
  }

  Aufgabe<> suchen() {
    const auto ergebnis = co_await updatePruefen();
    pruefungMerken();
    if (!gezeigt() || !ergebnis.info) co_return;
    // The card is set before the dialog is awaited, so it is already there behind the dialog and
    // stays after "Später".
    neuBauen([&] { _info = ergebnis.info; });
    // The builder owns a copy of the information.
    co_await dialogZeigen<bool>([info = *ergebnis.info](Ausgang<bool> aus) {
      return DialogRahmen(
          {.titel = tr("Neue Version {0}", {info.version}),
           .inhalt = Spalte(
               {Text(tr("Installiert ist {0}. Ungespeicherte Änderungen vorher speichern.", {std::string(VERSION)}),
                     {.umbruch = true}),
                hinweis(info), aktion(info)},
               10),
           .knoepfe = {Knopf({.text = tr("Später"), .bei = [aus] { aus.abbrechen(); }}).als("update_spaeter")},
           .symbol = "update"});
    });
  }

  Knoten bauen() override {
    // With nothing to tell, a spacer takes the place of the card.
    if (!_info) return Abstand();
    return Karte(Spalte({hinweis(*_info), aktion(*_info)}, 8), tr("Neue Version {0}", {_info->version})).als("update");
  }
};

}  // namespace

Knoten UpdateBereich() { return teil<Bereich>(); }
Knoten UpdateHinweis() { return teil<Hinweis>(); }

}  // namespace ostrel
