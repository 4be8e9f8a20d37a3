/*
 * Builds the side panel: a row of tabs with a close button, and below it the body of the tab in
 * front. Which tab that is and whether the panel is open live in the editor's view, so the
 * handlers change them through the editor's neu. The state here keeps the scroll positions and the
 * stand of the comment list, and hands them to the bodies, which are made anew at every build.
 */
#include "widgets/leisten/seitenleiste.h"

#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/fenster.h"
#include "widgets/kommentare/kommentar_liste.h"
#include "widgets/leisten/leiste_ebenen.h"
#include "widgets/lesezeichen/leiste_inhalt.h"
#include "widgets/seiten/leiste_seiten.h"

namespace ostrel {
namespace {

struct Eingaben {
  EditorPtr editor;
};
class LeistenZustand : public ZustandMit<Eingaben> {
  // A tab that is opened again stands where it stood.
  const RollSteuerung _seiten, _inhalt, _ebenen;
  const std::shared_ptr<KommentarListenStand> _kommentare = neuerListenStand();

  // Goes with the early return in bauen, which gives only a blank until the window has appeared.
  void start() override { Fenster::nachErstemBild(*this); }

  Knoten bauen() override {
    if (!Fenster::erschienen()) return Abstand();  // the first page is there sooner
    const EditorPtr& e = ein().editor;
    EditorAnsicht& a = e->ansicht;
    int kommentare = 0;
    for (const SeitenEintragPtr& s : e->bearbeitung->eintraege()) kommentare += s->kommentare();
    // A tab's value is its enum number as text; the handler below reads it back with stoi, which
    // throws on anything but a number.
    const auto wert = [](LeistenReiter r) { return std::to_string(int(r)); };
    std::vector<Wahl> reiter{
        {.wert = wert(LeistenReiter::seiten), .text = tr("Seiten"), .symbol = "seiten", .schluessel = "leiste_seiten"},
        {.wert = wert(LeistenReiter::inhalt),
         .text = tr("Inhalt##Leiste"),
         .symbol = "inhaltsverzeichnis",
         .schluessel = "leiste_inhalt"},
        {.wert = wert(LeistenReiter::kommentare),
         .text = tr("Kommentare"),
         .symbol = "kommentar",
         .schluessel = "leiste_kommentare",
         .zaehler = kommentare}};
    const bool mitEbenen = !e->bearbeitung->ebenen().empty();
    if (mitEbenen)
      reiter.push_back({.wert = wert(LeistenReiter::ebenen),
                        .text = tr("Ebenen"),
                        .symbol = "ebenen",
                        .schluessel = "leiste_ebenen"});
    // The layers tab may be remembered while the document has no layers. Comments then stand in
    // front, but the remembered choice is left as it is.
    const LeistenReiter vorn =
        a.leistenReiter == LeistenReiter::ebenen && !mitEbenen ? LeistenReiter::kommentare : a.leistenReiter;

    Knoten inhalt = vorn == LeistenReiter::seiten       ? SeitenReiter(e, _seiten).als("reiter_seiten")
                    : vorn == LeistenReiter::inhalt     ? InhaltsReiter(e, _inhalt).als("reiter_inhalt")
                    : vorn == LeistenReiter::kommentare ? KommentarListe(e, _kommentare).als("reiter_kommentare")
                                                        : EbenenReiter(e, _ebenen).als("reiter_ebenen");
    return Spalte({Zeile({Reiter({.reiter = std::move(reiter),
                                  .wert = wert(vorn),
                                  .bei =
                                      [&e = *e](std::string wert) {
                                        // Holds the editor by reference, not by EditorPtr, so this
                                        // handler does not keep it alive.
                                        e.neu([&] {
                                          e.ansicht.leistenReiter = static_cast<LeistenReiter>(std::stoi(wert));
                                        });
                                      },
                                  .symbolOben = true})
                              .als("leiste_reiter")
                              .dehnen(),
                          SymbolKnopf({.symbol = "schliessen",
                                       .hinweis = tr("Seitenleiste schließen"),
                                       .bei = [&e = *e] { e.neu([&] { e.ansicht.seitenleisteGewaehlt = false; }); },
                                       .groesse = 16})
                              .als("leiste_schliessen")
                              .rand(2, 0)}),
                   std::move(inhalt).hoch()})
        .als("seitenleiste_inhalt");
  }
};

}  // namespace

Knoten SeitenleistenTeil::bauen(EditorPlatz platz) {
  return platz == EditorPlatz::seitenleiste ? teil<LeistenZustand>({e}) : Knoten();
}

}  // namespace ostrel
