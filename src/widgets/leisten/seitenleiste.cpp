#include "widgets/leisten/seitenleiste.h"

#include <algorithm>

#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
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

  Knoten bauen() override {
    const EditorPtr& e = ein().editor;
    EditorAnsicht& a = e->ansicht;
    int kommentare = 0;
    for (const SeitenEintragPtr& s : e->bearbeitung->eintraege()) kommentare += s->kommentare();
    std::vector<Wahl> reiter{
        {.wert = "0", .text = tr("Seiten"), .symbol = "seiten", .schluessel = "leiste_seiten"},
        {.wert = "1", .text = tr("Inhalt"), .symbol = "inhaltsverzeichnis", .schluessel = "leiste_inhalt"},
        {.wert = "2",
         .text = tr("Kommentare"),
         .symbol = "kommentar",
         .schluessel = "leiste_kommentare",
         .zaehler = kommentare}};
    if (!e->bearbeitung->ebenen().empty())
      reiter.push_back({.wert = "3", .text = tr("Ebenen"), .symbol = "ebenen", .schluessel = "leiste_ebenen"});
    const int vorn = std::clamp(a.leistenReiter, 0, static_cast<int>(reiter.size()) - 1);

    Knoten inhalt = vorn == 0   ? SeitenReiter(e, _seiten).als("reiter_seiten")
                    : vorn == 1 ? InhaltsReiter(e, _inhalt).als("reiter_inhalt")
                    : vorn == 2 ? KommentarListe(e, _kommentare).als("reiter_kommentare")
                                : EbenenReiter(e, _ebenen).als("reiter_ebenen");
    return Spalte({Zeile({Reiter({.reiter = std::move(reiter),
                                  .wert = std::to_string(vorn),
                                  .bei =
                                      [&e = *e](std::string wert) {
                                        e.neu([&] { e.ansicht.leistenReiter = std::stoi(wert); });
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
