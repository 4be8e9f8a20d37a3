/*
 * Works out which comments the window hides, for whoever is about to put the document out. A
 * Sichtwahl, built from the display filter and the switch for all comments, is the measure, and
 * the number it hides decides whether anything is said. sichtErfragen then asks and hands back the
 * view to use, while ausgeblendetesGehtMit just returns a sentence. With a count of zero there is
 * neither a question nor a sentence.
 */
#include "widgets/anmerkungsebene/sicht.h"

#include <algorithm>

#include "l10n/sprache.h"
#include "ui/rueckfragen.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"

namespace ostrel {
namespace {

// Typed texts and signatures vanish with the comments.
int ausgeblendete(const EditorKontext& e, const Sichtwahl& wahl, const std::optional<SeitenWahl>& seiten = {}) {
  int anzahl = 0;
  for (int i = 0; i < e.bearbeitung->seitenzahl(); ++i) {
    if (seiten && !seiten->contains(i)) continue;
    const SeitenEintragPtr& s = e.eintrag(i);
    anzahl += int(std::ranges::count_if(s->anmerkungen, [&](const AnmerkungPtr& a) {
      // Redactions stay out of the count, and so does whatever lies on a layer that is invisible
      // anyway.
      return a->art != AnmerkungsArt::schwaerzung && e.bearbeitung->ebeneSichtbar(a->ebene) &&
             (wahl.ohneKommentare || !wahl.zeigt(*a));
    }));
    // The filter is not asked about annotations of other programs, so they count just when the
    // comments are off as a whole.
    if (wahl.ohneKommentare)
      anzahl += int(std::ranges::count_if(s->fremde, [](const auto& f) { return !f->entfernt; }));
  }
  return anzahl;
}

std::string ausgeblendetText(int anzahl) {
  return tr("{0} Anmerkung(en) sind im Fenster ausgeblendet, auch getippte Texte und Unterschriften.",
            {std::to_string(anzahl)});
}

}  // namespace

Sichtwahl sichtwahl(const EditorKontext& e) {
  const auto teil = e.teil<AnmerkungsTeil>();
  const AnzeigeFilter filter = teil ? teil->steuerung->anzeige : AnzeigeFilter();
  // The lambda holds its own copy of the filter, so a Sichtwahl that outlives a wait still
  // describes the window as it was.
  return {.zeigt = [filter](const Anmerkung& a) { return filter.zeigt(a); }, .ohneKommentare = e.ansicht.kommentareAus};
}

Aufgabe<std::optional<Sichtwahl>> sichtErfragen(EditorPtr e) {
  Sichtwahl wahl = sichtwahl(*e);
  const int anzahl = ausgeblendete(*e, wahl);
  if (!anzahl) co_return Sichtwahl();
  const std::string antwort =
      co_await e->entscheiden({.titel = tr("Kommentare sind ausgeblendet"),
                               .text = ausgeblendetText(anzahl),
                               .antworten = {{"sicht_ohne", tr("Ohne sie ausgeben")},
                                             {"sicht_mit", tr("Alles ausgeben"), KnopfStil::gefuellt}}});
  // Nothing returned means giving up; a default Sichtwahl means that everything goes out. Callers
  // must keep the two apart.
  if (antwort.empty() || !e->gezeigt()) co_return std::nullopt;
  co_return antwort == "sicht_mit" ? Sichtwahl() : std::move(wahl);
}

std::string ausgeblendetesGehtMit(const EditorKontext& e, const std::optional<SeitenWahl>& seiten) {
  const int anzahl = ausgeblendete(e, sichtwahl(e), seiten);
  return anzahl ? ausgeblendetText(anzahl) + " " + tr("Wer die Datei bekommt, sieht, was ausgeblendet ist.") : "";
}

}  // namespace ostrel
