/*
 * Looks for pages by what they are, such as repeated, blank or with certain content, and marks or
 * deletes them; it also orders pages by the bookmarks. The found indices hold only for the page
 * state they were found in. So the searches note stand() first, run inside e->ausfuehren, and give
 * up if the editor is gone or the state differs afterwards. Where a question to the user follows,
 * GemerkteSeiten carries the pages across that wait.
 */
#include "widgets/seiten/seiten_suche.h"

#include <algorithm>

#include "betrachter/textsuche.h"
#include "data/dokument/seiten_links.h"
#include "data/modell/lesezeichen/lesezeichen_aufraeumen.h"
#include "data/seiteninhalt/seiten/seiten_objekte.h"
#include "grund/nebeneinander.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "ui/rueckfragen.h"
#include "widgets/kern/anzeige_dokument.h"
#include "widgets/seiten/seiten_befehle.h"
#include "widgets/seiten/seiten_wahl.h"

namespace ostrel {
namespace {

constexpr int GLEICHZEITIG = 8;  // pages that are looked at

// Indices count from 0, the text from 1: pages 0 and 4 give "1, 5".
std::string nummern(const SeitenWahl& seiten) {
  std::vector<std::string> aus;
  for (const int i : seiten) aus.push_back(std::to_string(i + 1));
  return verbunden(aus, ", ");
}

// The first page of a group counts as the original and is left out: {0, 3, 5} and {2, 4} give 3,
// 4, 5. No group may be empty, since the range starts behind its first element.
SeitenWahl wiederholungen(const std::vector<std::vector<int>>& gruppen) {
  SeitenWahl aus;
  for (const auto& g : gruppen) aus.insert(g.begin() + 1, g.end());
  return aus;
}

// Nothing that is only waiting to be written lies on it either.
bool nurPapier(const SeitenEintrag& s) {
  // Entries in fremde that are marked as entfernt don't count, and an empty list passes.
  return s.anmerkungen.empty() && s.felder.empty() && s.texte.empty() && s.zusaetze.empty() && s.seitenTexte.empty() &&
         !s.ocr && std::ranges::all_of(s.fremde, [](const auto& f) { return f->entfernt; });
}

Aufgabe<bool> hatText(PdfPagePtr seite) {
  const auto text = co_await seite->loadText(BackgroundWorkerPriority::low);
  // Text that can't be had, or that is empty after trimming, counts as no text.
  co_return text && !getrimmt(zuUtf8(text->fullText)).empty();
}

}  // namespace

// ---------------------------------------------------------------- pages that come twice

// None when it failed, or when the pages changed meanwhile.
Aufgabe<std::optional<std::vector<std::vector<int>>>> SeitenSuche::doppelte() {
  const SeitenStand stand = e->bearbeitung->stand();
  std::vector<std::vector<int>> gruppen;
  const bool gut =
      co_await e->ausfuehren([&]() -> Aufgabe<> { gruppen = co_await e->bearbeitung->doppelteSeitenFinden(); }, true);
  // Ends without a message of its own here, unlike the two cases below.
  if (!gut || !e->gezeigt()) co_return std::nullopt;
  if (e->bearbeitung->stand() != stand) {
    e->meldung(tr("Die Seiten wurden währenddessen geändert"));
    co_return std::nullopt;
  }
  if (gruppen.empty()) {
    e->meldung(tr("Keine doppelten Seiten gefunden"));
    co_return std::nullopt;
  }
  co_return gruppen;
}

Aufgabe<> SeitenSuche::doppelteMarkieren() {
  const auto gruppen = co_await doppelte();
  if (!gruppen) co_return;
  // The mode stays as it is; the page menu, which calls this, switches to the sorter itself.
  e->neu([&] { e->seitenWaehlen(wiederholungen(*gruppen)); });
  e->meldung(tr("{0} doppelte Seite(n) markiert, das Original bleibt unmarkiert. Mit \"Löschen\" entfernen.",
                {std::to_string(e->ansicht.gewaehlteSeiten.size())}));
}

Aufgabe<> SeitenSuche::doppelteSeiten() {
  const auto gruppen = co_await doppelte();
  if (!gruppen) co_return;
  // Must be made before the dialog, while the indices still fit the pages.
  const GemerkteSeiten gemerkt(e, wiederholungen(*gruppen));
  const auto antwort = co_await doppelteSeitenDialog(*gruppen);
  const auto jetzt = antwort ? gemerkt.jetzt() : std::nullopt;
  if (!jetzt) co_return;
  // Closing the dialog without an answer has ended above. "loeschen" deletes the repetitions, and
  // any other answer marks them.
  if (antwort == "loeschen") co_return e->gewiss<SeitenBefehle>()->loeschen(*jetzt);
  e->neu([&] {
    e->ansicht.modus = EditorModus::seiten;
    e->seitenWaehlen(*jetzt);
  });
  e->meldung(tr("{0} doppelte Seite(n) markiert", {std::to_string(jetzt->size())}));
}

// ---------------------------------------------------------------- blank pages

Aufgabe<> SeitenSuche::leereLoeschen() {
  if (!e->darfAendern()) co_return;
  const SeitenStand stand = e->bearbeitung->stand();
  SeitenWahl leere;
  const bool gut = co_await e->ausfuehren(
      [&]() -> Aufgabe<> {
        co_await nebeneinander(static_cast<int>(stand->size()), GLEICHZEITIG, [&](int i) -> Aufgabe<> {
          const SeitenEintragPtr& s = (*stand)[size_t(i)];
          // seiteLeer is given only the page itself, so nurPapier has to rule out first that the
          // entry holds something more.
          if (nurPapier(*s) && co_await seiteLeer(s->seite)) leere.insert(i);
        });
      },
      true);
  if (!gut || !e->gezeigt()) co_return;
  if (e->bearbeitung->stand() != stand) co_return e->meldung(tr("Die Seiten wurden währenddessen geändert"));
  if (leere.empty()) co_return e->meldung(tr("Keine leeren Seiten gefunden"));
  // Deleting all pages would leave a document without any, so this case ends before the question.
  if (leere.size() == stand->size()) co_return e->meldung(tr("Alle Seiten sind leer, mindestens eine muss bleiben"));
  const GemerkteSeiten gemerkt(e, leere);
  // Kept so that the view can return after a yes. After a no, the sorter stays open with the blank
  // pages marked.
  const EditorModus vorher = e->ansicht.modus;
  e->neu([&] {  // people see what they decide about
    e->ansicht.modus = EditorModus::seiten;
    e->seitenWaehlen(leere);
  });
  const bool ja = co_await e->bestaetigen(
      tr("{0} leere Seite(n) gefunden: Seite {1}. Löschen?", {std::to_string(leere.size()), nummern(leere)}),
      tr("Leere Seiten löschen"), tr("Löschen"));
  const auto jetzt = ja ? gemerkt.jetzt() : std::nullopt;
  if (!jetzt) co_return;
  e->neu([&] { e->ansicht.modus = vorher; });
  e->gewiss<SeitenBefehle>()->loeschen(*jetzt);
}

// ---------------------------------------------------------------- the order of the bookmarks

Aufgabe<> SeitenSuche::nachLesezeichenOrdnen() {
  if (!e->darfAendern()) co_return;
  const std::vector<Lesezeichen> baum = co_await e->bearbeitung->lesezeichen();
  if (!e->gezeigt()) co_return;
  // Built after the last wait, so places and page count belong to the same state and no comparison
  // of stand() is needed.
  const SeitenOrte orte(e->bearbeitung->eintraege());
  std::vector<int> starts;
  for (const Lesezeichen& l : baum)
    if (const auto ort = l.tiefe == 0 ? orte.ort(l) : std::nullopt) starts.push_back(*ort);
  const std::vector<int> folge = seitenNachLesezeichen(starts, e->bearbeitung->seitenzahl());
  // An order that is already ascending is the present one, so the document isn't changed for
  // nothing.
  if (std::ranges::is_sorted(folge))
    co_return e->meldung(tr("Die Seiten stehen schon in der Reihenfolge der Lesezeichen"));
  e->aendern([&] { e->bearbeitung->umordnen(folge); });
  e->meldung(tr("Seiten nach den Lesezeichen geordnet, Rückgängig ist möglich"));
}

// ---------------------------------------------------------------- by content

Aufgabe<SeitenWahl> SeitenSuche::mit(std::string inhalt, SeitenStand seiten) {
  SeitenWahl aus;
  // Uses the hits of the search at hand and so needs no page loaded. Hits carry page numbers from
  // 1 and are shifted; the keys of geteilte() are taken as they are.
  if (inhalt == "suche") {
    if (!e->suche) co_return aus;
    for (const PdfPageTextRange& t : e->suche->treffer()) aus.insert(t.pageText->pageNumber - 1);
    for (const auto& [seite, _] : e->suche->geteilte()) aus.insert(seite);
    co_return aus;
  }
  const std::vector<PdfPagePtr> gezeigte = co_await e->anzeige->fertigeSeiten();
  if (gezeigte.size() != seiten->size()) co_return aus;  // changed meanwhile: whoever asked looks
  std::vector<Lesezeichen> baum;
  // Read only for this one kind of content, and once before the loop rather than for each page.
  if (inhalt == "lesezeichen") baum = co_await e->bearbeitung->lesezeichen();
  for (int i = 0; i < int(seiten->size()); ++i) {
    const SeitenEintragPtr& s = (*seiten)[size_t(i)];
    bool ja = inhalt == "alle";
    if (inhalt == "anmerkungen") ja = s->kommentare() > 0;
    if (inhalt == "felder") ja = !s->felder.empty();
    if (inhalt == "text") ja = co_await hatText(gezeigte[size_t(i)]);
    if (inhalt == "bilder")
      ja = std::ranges::any_of(co_await seitenObjekteLesen(gezeigte[size_t(i)]),
                               [](const SeitenObjekt& o) { return o.typ == 3; });
    if (inhalt == "verweise") ja = !(co_await gezeigte[size_t(i)]->loadLinks(false)).empty();
    if (inhalt == "lesezeichen") {
      // Built from the document and number the page has at its source, not from i, so that
      // bookmarks still match after pages were moved.
      const SeitenZiel ziel{s->seite->document(), s->seite->pageNumber()};
      ja = std::ranges::any_of(baum, [&](const Lesezeichen& l) { return l.zeigtAuf(ziel); });
    }
    if (ja) aus.insert(i);
  }
  co_return aus;
}

// inhalt is taken by value because the caller passes a temporary, which would be gone after the
// first wait. An unknown word matches no page.
Aufgabe<> SeitenSuche::nachInhaltMarkieren(std::string inhalt) {
  const SeitenStand stand = e->bearbeitung->stand();
  SeitenWahl seiten;
  const bool gut = co_await e->ausfuehren([&]() -> Aufgabe<> { seiten = co_await mit(inhalt, stand); }, true);
  if (!gut || !e->gezeigt()) co_return;
  // Search hits aren't checked against the page count in mit, so indices beyond this state are cut
  // off here.
  seiten.erase(seiten.lower_bound(int(stand->size())), seiten.end());
  // Has to come before the check for an empty result: mit also returns nothing when the pages
  // changed, and the message below would then be wrong.
  if (e->bearbeitung->stand() != stand) co_return e->meldung(tr("Die Seiten wurden währenddessen geändert"));
  if (seiten.empty()) co_return e->meldung(tr("Keine passenden Seiten"));
  e->neu([&] {
    e->ansicht.modus = EditorModus::seiten;
    e->seitenWaehlen(seiten);
  });
  e->meldung(tr("{0} Seite(n) markiert", {std::to_string(seiten.size())}));
}

// The actions capture this, so the commands must not outlive this object. "doppelte_seiten" asks
// in a dialog, whereas the row "doppelte" of the page menu marks directly.
std::vector<Befehl> SeitenSuche::befehle() {
  return {{.id = "leere_loeschen",
           .symbol = "bereinigen",
           .titel = trSpaeter("Leere Seiten löschen …"),
           .aktion = [this] { return leereLoeschen(); },
           .hinweis = [] { return tr("Auch gescannte Leerseiten"); }},
          {.id = "doppelte_seiten",
           .symbol = "doppelte_seiten",
           .titel = trSpaeter("Doppelte Seiten finden …"),
           .aktion = [this] { return doppelteSeiten(); },
           .hinweis = [] { return tr("Gleicher Text und gleiches Bild"); }},
          {.id = "lesezeichen_seiten_sortieren",
           .symbol = "sortieren",
           .titel = trSpaeter("Seiten nach Lesezeichen sortieren"),
           .aktion = [this] { return nachLesezeichenOrdnen(); }}};
}

}  // namespace ostrel
