// New picture stamps.
#include <algorithm>

#include "app/datei_dialoge.h"
#include "data/bilder/stempel_bild.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/fenster.h"
#include "ui/fragebogen.h"
#include "widgets/einfuegen/stempel_dialog.h"

namespace ostrel {
namespace {

// `ausAblage` only decides the title here; the image has already been read and converted when the
// question is asked.
struct NeuFrage {
  bool ausAblage;
  Bytes png;
};
struct NeuAntwort {
  std::string name, sammlung;
};
class NeuerStempelDialog : public Fragebogen<NeuFrage, NeuAntwort> {
  // The name starts with a default, so Enter alone is enough; the collection starts empty, which
  // means none.
  const TextSteuerung _name{tr("Stempel")}, _sammlung;

  Knoten bauen() override {
    std::vector<ChipArt> chips;
    // These chips fill the field and do not answer, unlike those in `SammlungDialog`, because the
    // name may still have to be typed.
    for (const auto& [name, liste] : Einstellungen::instanz().stempelSammlungen)
      chips.push_back({.text = name,
                       .bei = [this, name] { _sammlung.setzen(name); },
                       .schluessel = "stempel_neu_sammlung_" + name});
    const auto fertig = [this] { antworten({_name.text(), _sammlung.text()}); };
    return DialogRahmen(
        {.titel = frage().ausAblage ? tr("Neuer Stempel aus der Zwischenablage") : tr("Neuer Stempel aus Datei"),
         .inhalt = Spalte({Bild({.daten = frage().png, .hoehe = 120}).klasse("karte").mitte(),
                           Eingabe({.steuerung = _name,
                                    .beschriftung = tr("Name"),
                                    .anfangsFokus = true,
                                    .allesBeiFokus = true,
                                    .beiEnter = [fertig](std::string) { fertig(); }})
                               .als("stempel_name"),
                           feld("stempel_neu_sammlung", tr("Sammlung (leer = keine)"), _sammlung),
                           chips.empty() ? Knoten() : Chips(std::move(chips))},
                          12),
         .knoepfe = {abbrechen(), bestaetigen("stempel_anlegen", tr("Anlegen"), fertig)},
         .breite = 420});
  }
};

}  // namespace

Aufgabe<std::optional<BildStempel>> neuerBildStempel(bool ausAblage) {
  const auto datei = ausAblage ? co_await Ablagebrett::bild() : co_await gewaehlt(bildDateiWaehlen());
  if (!datei) {
    // Only the clipboard needs a message; whoever closes the file choice knows that nothing was
    // chosen.
    if (ausAblage) meldungZeigen(tr("In der Zwischenablage liegt kein Bild"));
    co_return std::nullopt;
  }
  // Converted in the background so that a large image does not hold up the window; the closure has
  // its own copy of the data.
  const auto png = co_await imHintergrund([datei] { return stempelPngAusBild(*datei); });
  if (!png) {
    meldungZeigen(tr("Das Bild lässt sich nicht lesen"));
    co_return std::nullopt;
  }
  const auto antwort = co_await ausfuellen<NeuerStempelDialog>({ausAblage, *png});
  if (!antwort) co_return std::nullopt;
  const std::string name = ohneTrenner(antwort->name), sammlung = getrimmt(antwort->sammlung);
  BildStempel stempel{name.empty() ? tr("Stempel") : name, *png};
  // The store answers with the name under which it keeps the stamp. The key below must be made
  // from that name, not from the typed one.
  stempel.name = co_await BildStempelSpeicher::neu(stempel);
  if (!sammlung.empty()) {
    Einstellungen& e = Einstellungen::instanz();
    const std::string schluessel = bildStempelSchluessel(stempel.name);
    auto ort = std::ranges::find(e.stempelSammlungen, sammlung, &StempelSammlungen::value_type::first);
    // An unknown collection is added at the end, and `insert` gives back the place of the new
    // entry, so both cases go on with a valid `ort`.
    if (ort == e.stempelSammlungen.end()) ort = e.stempelSammlungen.insert(ort, {sammlung, {}});
    // A key enters a collection at most once.
    if (std::ranges::find(ort->second, schluessel) == ort->second.end()) ort->second.push_back(schluessel);
    e.speichern();
  }
  co_return stempel;
}

}  // namespace ostrel
