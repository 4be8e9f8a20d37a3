/*
 * Builds the controls for a choice of pages and turns what they hold into concrete pages. The
 * handlers made in bauen write bereich and teilmenge through neu, so the dialog is redrawn with
 * the change, while the typed text stays in its own controller. pruefen reads all three and either
 * returns pages or leaves a reason in _fehler for the next bauen to show.
 */
#include "widgets/kommentare/seitenbereich.h"

#include <algorithm>
#include <array>

#include "grund/fehler.h"
#include "l10n/sprache.h"
#include "ui/bereichsfeld.h"

namespace ostrel {

Knoten Seitenbereich::bauen(const std::string& vorsatz, const std::function<void(std::function<void()>)>& neu) {
  // Copies neu, because the handlers run long after bauen has returned. An earlier error is
  // dropped, since it belonged to the previous choice.
  const auto waehlen = [this, neu](ZfBereich b) {
    neu([=, this] {
      bereich = b;
      _fehler.clear();
    });
  };
  const auto wahl = [&](const char* name, const std::string& titel) {
    return Wahl{.wert = name, .text = titel, .schluessel = vorsatz + "_bereich_" + name};
  };
  // The order must match the values of ZfBereich, as names and values are converted by position:
  // "bereich" is found at index 2 and becomes ZfBereich(2).
  constexpr std::array namen{"alle", "aktuelle", "bereich"};
  return Spalte(
      {Text(tr("Seitenbereich")).klasse("ueberschrift"),
       Optionen({.werte = {wahl("alle", tr("Alle Seiten")), wahl("aktuelle", tr("Aktuelle Seite")),
                           wahl("bereich", tr("Seiten"))},
                 .wert = namen.at(size_t(bereich)),
                 .bei = [=](std::string wert) { waehlen(ZfBereich(std::ranges::find(namen, wert) - namen.begin())); }}),
       Bereichsfeld({.steuerung = text, .platzhalter = tr("z. B. 1-3, 5"), .fehler = _fehler, .klein = true},
                    [=, this] {
                      // Typing a range selects the matching option by itself. Further typing skips
                      // neu, as the choice already stands.
                      if (bereich != ZfBereich::bereich) waehlen(ZfBereich::bereich);
                    })
           .als(vorsatz + "_bereich_text")
           .rand(28, 0, 0, 0),
       Auswahl({.werte = {{.wert = "alle", .text = tr("Alle Seiten im Bereich")},
                          {.wert = "ungerade", .text = tr("Nur ungerade Seiten")},
                          {.wert = "gerade", .text = tr("Nur gerade Seiten")}},
                .wert = teilmenge == SeitenFilter::gerade     ? "gerade"
                        : teilmenge == SeitenFilter::ungerade ? "ungerade"
                                                              : "alle",
                .beschriftung = tr("Teilmenge"),
                .bei =
                    [=, this](std::string wert) {
                      neu([=, this] {
                        teilmenge = wert == "gerade"     ? SeitenFilter::gerade
                                    : wert == "ungerade" ? SeitenFilter::ungerade
                                                         : SeitenFilter::alle;
                      });
                    }})
           .als(vorsatz + "_teilmenge")},
      8);
}

std::optional<SeitenWahl> Seitenbereich::pruefen() {
  const ZusammenfassungsOptionen o{.bereich = bereich, .bereichText = text.text(), .teilmenge = teilmenge};
  try {
    // A text that can't be read throws FormatFehler; a readable one may still leave no page, such
    // as 2-2 with only odd pages.
    SeitenWahl seiten = o.seitenAus(_seitenzahl, _aktuelle);
    if (!seiten.empty()) return seiten;
    _fehler = tr("Keine Seite in diesem Bereich");
  } catch (const FormatFehler& f) {
    _fehler = *f.what() ? f.what() : tr("Ungültiger Seitenbereich");
  }
  return {};
}

}  // namespace ostrel
