/*
 * Builds the bar of page commands: a line telling how many pages are selected, buttons for the
 * frequent commands, and a menu for the rest. The bar keeps no selection of its own but reads it
 * from the editor whenever it draws or runs something, and hands it to the page commands as an
 * argument. A menu choice travels as a string id from the rows to the dispatcher, so both have to
 * know the same ids. The preview level lives in the settings and is changed through a free
 * function that the menu uses too.
 */
#include "widgets/seiten/seiten_leiste.h"

#include <algorithm>

#include "data/plattform/einstellungen.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"
#include "widgets/seiten/seiten_befehle.h"
#include "widgets/seiten/seiten_suche.h"

namespace ostrel {
namespace {

// Levels run from 0 to this one; the menu rows and the clamp in vorschauAendern both rely on it.
constexpr int GROESSTE = 4;  // preview level

class Leiste : public ZustandMit<EditorPtr> {
  EditorKontext& e() const { return *ein(); }
  SeitenWahl wahl() const { return e().gewaehlteSeiten(); }
  std::shared_ptr<SeitenBefehle> befehle() const { return e().teil<SeitenBefehle>(); }

  // Switches between all and none. Inverting an empty selection over n pages gives every page, so
  // with 2 of 5 selected one press selects all 5 and the next clears them.
  void alle() {
    const int n = e().bearbeitung->seitenzahl();
    e().neu([&] { e().seitenWaehlen(alleGewaehlt() ? SeitenWahl() : auswahlUmkehren({}, n)); });
  }
  // Compares only the counts, which holds as long as the selection contains no page beyond the end
  // of the document.
  bool alleGewaehlt() const { return int(wahl().size()) == e().bearbeitung->seitenzahl(); }

  // The rows are built when the menu opens, so what is enabled reflects the selection at that
  // moment. "umkehren" depends on the page count and not on the selection, because with fewer than
  // two selected pages the command reverses the whole document; its text changes at the same
  // limit. A new row also needs a branch in ausfuehren, or choosing it does nothing.
  std::vector<MenueZeile> zeilen() const {
    const int seiten = e().bearbeitung->seitenzahl(), stufe = Einstellungen::instanz().vorschauStufe;
    const size_t n = wahl().size();
    return {
        {.id = "seiten_auswaehlen", .text = tr("Seiten auswählen …"), .symbol = "alles_auswaehlen"},
        {.id = "seiten_auswahl_umkehren", .text = tr("Auswahl umkehren"), .symbol = "auswahl"},
        {.id = "seiten_neues_dokument",
         .text = tr("Als neues Dokument öffnen"),
         .symbol = "dokument_neu",
         .aktiv = n > 0},
        {.id = "seiten_bereich_loeschen", .text = tr("Seiten löschen …"), .symbol = "loeschen"},
        {.id = "seiten_bereich_drehen", .text = tr("Seiten drehen …"), .symbol = "seite_drehen"},
        {.id = "seiten_groesser",
         .text = tr("Vorschau vergrößern"),
         .symbol = "vorschau_groesser",
         .aktiv = stufe < GROESSTE},
        {.id = "seiten_kleiner", .text = tr("Vorschau verkleinern"), .symbol = "vorschau_kleiner", .aktiv = stufe > 0},
        {.trenner = true},
        {.id = "duplizieren", .text = tr("Duplizieren"), .symbol = "duplizieren", .aktiv = n > 0},
        {.id = "umkehren",
         .text = n > 1 ? tr("Reihenfolge der markierten umkehren") : tr("Reihenfolge umkehren"),
         .symbol = "umkehren",
         .aktiv = seiten > 1},
        {.id = "tauschen", .text = tr("Zwei markierte Seiten tauschen"), .symbol = "tauschen", .aktiv = n == 2},
        {.id = "seiten_aufteilen", .text = tr("Seiten aufteilen …"), .symbol = "aufteilen", .aktiv = n > 0},
        {.id = "seiten_beschriftung", .text = tr("Seitenbeschriftung …"), .symbol = "seiten_zahl"},
        {.id = "doppelte", .text = tr("Doppelte Seiten finden"), .symbol = "doppelte_seiten", .aktiv = seiten > 1},
        {.id = "leere_seite", .text = tr("Leere Seite einfügen"), .symbol = "seite_leer"}};
  }

  // Commands that return a task hand it straight to the caller, which waits for it. The others run
  // at once and fall through the remaining comparisons to the finished task at the end.
  Aufgabe<> ausfuehren(std::string id) {
    const auto b = befehle();
    // Page the range dialogs start from: the first selected one, or page 0 when nothing is
    // selected.
    const int erste = wahl().empty() ? 0 : *wahl().begin();
    if (id == "seiten_auswaehlen") return b->bereich(BereichsAktion::auswaehlen, erste);
    if (id == "seiten_bereich_loeschen") return b->bereich(BereichsAktion::loeschen, erste);
    if (id == "seiten_bereich_drehen") return b->bereich(BereichsAktion::drehen, erste);
    if (id == "seiten_neues_dokument") return b->alsNeuesDokument(wahl());
    if (id == "seiten_aufteilen") return b->aufteilen(wahl());
    if (id == "seiten_beschriftung") return b->beschriftung(wahl());
    // Goes in after the last selected page, or at the end of the document without a selection:
    // with pages 2 and 5 selected it follows 5.
    if (id == "leere_seite") return b->leereSeite(wahl().empty() ? std::nullopt : std::optional(*wahl().rbegin()));
    if (id == "doppelte") return e().teil<SeitenSuche>()->doppelteMarkieren();
    if (id == "duplizieren") b->duplizieren(wahl());
    if (id == "umkehren") b->umkehren(wahl());
    if (id == "tauschen") b->tauschen(wahl());
    if (id == "seiten_groesser") vorschauAendern(e(), 1);
    if (id == "seiten_kleiner") vorschauAendern(e(), -1);
    if (id == "seiten_auswahl_umkehren")
      e().neu([&] { e().seitenWaehlen(auswahlUmkehren(wahl(), e().bearbeitung->seitenzahl())); });
    // A function with plain return statements cannot be a coroutine itself, so the finished task
    // comes from a small lambda that is one. Unknown ids end here too.
    return []() -> Aufgabe<> { co_return; }();
  }

  // Nothing happens if the menu is closed without a choice, or if the bar is no longer shown once
  // the wait is over. The selection is read again afterwards, in ausfuehren.
  Aufgabe<> menue(Anker anker) {
    const auto id = co_await menueZeigen(anker, zeilen());
    if (id && gezeigt()) co_await ausfuehren(*id);
  }

  // For commands that need selected pages: the button is disabled while there are none, so the
  // handlers do not check for an empty selection themselves.
  Knoten knopf(const char* schluessel, const char* symbol, std::string hinweis, Rueckruf<> bei) {
    return SymbolKnopf({.symbol = symbol, .hinweis = std::move(hinweis), .bei = std::move(bei)})
        .als(schluessel)
        .aktiv(!wahl().empty() && !e().beschaeftigt());
  }

  Knoten bauen() override {
    // The button and its handler share this anchor, so that the menu opens at the button.
    const Anker mehr;
    Knoten zeile = Zeile({Text(wahl().empty() ? tr("Antippen markiert, lange drücken verschiebt")
                                              : tr("{0} markiert", {std::to_string(wahl().size())}),
                               {.umbruch = true, .maxZeilen = 2})
                              .als("seiten_anzahl")
                              .dehnen(),
                          SymbolKnopf({.symbol = alleGewaehlt() ? "auswahl_aufheben" : "alles_auswaehlen",
                                       .hinweis = alleGewaehlt() ? tr("Auswahl aufheben") : tr("Alle markieren"),
                                       .bei = [this] { alle(); }})
                              .als("alle_markieren"),
                          knopf("links_drehen", "drehen_links", tr("Links drehen"),
                                [this] { befehle()->drehen(wahl(), DrehRichtung::links); }),
                          knopf("rechts_drehen", "drehen_rechts", tr("Rechts drehen"),
                                [this] { befehle()->drehen(wahl(), DrehRichtung::rechts); }),
                          knopf("extrahieren", "extrahieren", tr("Als neues PDF extrahieren"),
                                [this] { return befehle()->extrahieren(wahl()); }),
                          knopf("loeschen", "loeschen", tr("Löschen"), [this] { befehle()->loeschen(wahl()); }),
                          SymbolKnopf({.symbol = "mehr_senkrecht",
                                       .hinweis = tr("Weitere Seitenbefehle"),
                                       .bei = [this, mehr] { return menue(mehr); }})
                              .anker(mehr)
                              .als("seiten_mehr")
                              .aktiv(!e().beschaeftigt())},
                         4);
    return Spalte({std::move(zeile).rand(14, 4, 8, 4)}).klasse("flaeche linie_oben");
  }
};

}  // namespace

Knoten SeitenLeiste(EditorPtr editor) { return teil<Leiste>(std::move(editor)).als("seitenraster_leiste"); }

// A step past either end stays there: level 4 plus 1 is still 4. The level is stored before the
// editor is told to rebuild, so the rebuild already reads the new one.
void vorschauAendern(EditorKontext& e, int richtung) {
  Einstellungen& s = Einstellungen::instanz();
  s.vorschauStufe = std::clamp(s.vorschauStufe + richtung, 0, GROESSTE);
  s.speichern();
  e.neu();
}

}  // namespace ostrel
