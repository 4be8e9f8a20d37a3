/*
 * Asks for the settings of two commands on bookmarks, changing titles and adding a bookmark at a
 * page interval. The controls in bauen() write into the members, and the confirm button calls
 * fertig(), which gathers these into one answer. The functions at the end run a dialog and pass
 * that answer on as an optional, and the commands stop when it is empty.
 */
#include "widgets/lesezeichen/lesezeichen_dialoge.h"

#include "grund/text.h"
#include "ui/fragebogen.h"

namespace ostrel {
namespace {

class TitelDialog : public Fragebogen<bool, TitelAenderung> {
  TextSteuerung _suchen, _ersetzen, _davor, _danach;
  bool _grossKlein = false;
  // Holds the id of a choice in bauen(), so the two must agree. The preset "gleich" leaves the
  // case of the titles alone.
  std::string _schreibweise = "gleich";

  void fertig() {
    // The values go in by position, with the texts around the title before search and replacement,
    // unlike the order on screen. All four are strings, so a swap would still compile. "gleich"
    // becomes nullopt, while "satz" is passed on as it is.
    antworten({_davor.text(), _danach.text(), _suchen.text(), _ersetzen.text(), _grossKlein,
               _schreibweise == "gleich" ? std::nullopt : std::optional(_schreibweise)});
  }

  Knoten bauen() override {
    return DialogRahmen(
        {.titel = tr("Lesezeichentitel ändern"),
         .inhalt = Spalte(
             {klein(tr("Gilt für alle Lesezeichen. Leere Felder ändern nichts.")),
              feld("titel_suchen", tr("Suchen nach"), _suchen), feld("titel_ersetzen", tr("Ersetzen durch"), _ersetzen),
              haken("titel_gross_klein", tr("Groß-/Kleinschreibung beachten"), _grossKlein),
              feld("titel_davor", tr("Text vor dem Titel"), _davor),
              feld("titel_danach", tr("Text hinter dem Titel"), _danach),
              auswahl("titel_schreibweise", tr("Groß-/Kleinschreibung"),
                      {wahl("gleich", tr("Unverändert")), wahl("gross", tr("GROSSBUCHSTABEN")),
                       wahl("klein", tr("kleinbuchstaben")), wahl("satz", tr("Satzanfang groß")),
                       wahl("woerter", tr("Wörter Groß"))},
                      _schreibweise)},
             12),
         .knoepfe = {abbrechen(), bestaetigen("titel_ok", tr("Ändern"), [this] { fertig(); })},
         .breite = 440});
  }
};

class JedeNteDialog : public Fragebogen<bool, JedeNteOptionen> {
  const ZahlSteuerung _abstand{1};
  const TextSteuerung _vorlage;
  bool _ersetzen = false;

  void start() override { _vorlage.setzen(tr("Seite {seite}")); }

  void fertig() {
    // An invalid number ends here without an answer, so the dereference of wert() below is not
    // reached.
    if (!zahlenGueltig({_abstand})) return;
    const std::string vorlage = getrimmt(_vorlage.text());
    // A template of nothing but blanks is empty after trimming and falls back to "{seite}", so the
    // titles are then the bare page numbers.
    antworten({int(*_abstand.wert()), _ersetzen, vorlage.empty() ? "{seite}" : vorlage});
  }

  Knoten bauen() override {
    return DialogRahmen(
        {.titel = tr("Lesezeichen für jede n-te Seite"),
         .inhalt = Spalte(
             {Zahlfeld({.steuerung = _abstand,
                        .min = 1,
                        .max = 10000,
                        .beschriftung = tr("Jede n-te Seite"),
                        .hilfe = tr("1 = jede Seite, 2 = jede zweite …")})
                  .als("jede_nte_abstand"),
              feld("jede_nte_vorlage", tr("Titel"), _vorlage, "", tr("{seite} wird durch die Seitenzahl ersetzt")),
              haken("jede_nte_ersetzen", tr("Vorhandene Lesezeichen ersetzen"), _ersetzen)},
             12),
         .knoepfe = {abbrechen(), bestaetigen("jede_nte_ok", tr("Anlegen"), [this] { fertig(); })},
         .breite = 420});
  }
};

}  // namespace

Aufgabe<std::optional<TitelAenderung>> titelAendernDialog() { return ausfuellen<TitelDialog>(true); }
Aufgabe<std::optional<JedeNteOptionen>> lesezeichenJedeNteDialog() { return ausfuellen<JedeNteDialog>(true); }

}  // namespace ostrel
