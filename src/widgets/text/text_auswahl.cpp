/*
 * Turns text selected on the pages into marks, corrections and comments, searches for it, and
 * highlights a list of terms throughout the document. zeilen() is the common base: it reads the
 * selection as line rectangles per page, and the marks and the bookmark target are made from
 * these. Marks reach the document through e->aendern, after which the selection is lifted. The
 * methods are coroutines, so the view can close or the document can change at a co_await. Before
 * they write they therefore ask again whether the view is shown and, where it matters, whether the
 * page or the document state is still the same.
 */
#include "widgets/text/text_auswahl.h"

#include <algorithm>

#include "app/datei_dialoge.h"
#include "data/dokument/auswahl_zeilen.h"
#include "data/dokument/begriffe.h"
#include "data/dokument/schwaerz_muster.h"
#include "data/dokument/seiten_zeichen.h"
#include "data/plattform/einstellungen.h"
#include "engine/tabellenraster.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"
#include "widgets/anmerkungen/anmerkung_befehle.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/kern/anzeige_dokument.h"
#include "widgets/kern/seitenhinweise.h"
#include "widgets/text/editor_suche.h"

namespace ostrel {
namespace {

// The text is raw, as typed or loaded; begriffe() splits it into terms only after the dialog has
// closed.
struct Begriffsliste {
  std::string text;
  bool ganzesWort = true;
};
struct Eingaben {
  Ausgang<Begriffsliste> aus;
};
// Ends through its Ausgang, either with the list or cancelled. The text lives in the
// TextSteuerung, so only the check mark needs a rebuild when it changes.
class BegriffeDialog : public ZustandMit<Eingaben> {
  TextSteuerung _text;
  bool _ganzesWort = true;

  Aufgabe<> laden() {
    // The dialog can be closed while the file is still being chosen, hence gezeigt() before the
    // field is touched. Without a chosen file the typed text stays.
    const auto text = co_await gewaehlt(textWaehlen({"txt", "csv"}));
    if (text && gezeigt()) _text.setzen(*text);
  }

  Knoten bauen() override {
    const auto aus = ein().aus;
    return DialogRahmen(
        {.titel = tr("Begriffe aus Liste hervorheben"),
         .inhalt = Spalte(
             {Eingabe({.steuerung = _text,
                       .platzhalter = tr("Ein Begriff je Zeile"),
                       .mehrzeilig = true,
                       .zeilenMin = 5,
                       .zeilenMax = 10,
                       .anfangsFokus = true})
                  .als("begriffe_text"),
              Knopf({.text = tr("Aus Textdatei laden …"), .symbol = "oeffnen", .bei = [this] { return laden(); }})
                  .als("begriffe_laden")
                  .links(),
              Haken({.text = tr("Nur ganze Wörter"),
                     .an = _ganzesWort,
                     .bei = [this](bool an) { neuBauen([&] { _ganzesWort = an; }); }})
                  .als("begriffe_wort")},
             10),
         .knoepfe = {Knopf({.text = tr("Abbrechen"), .bei = [aus] { aus.abbrechen(); }}).als("abbrechen"),
                     Knopf({.text = tr("Hervorheben"),
                            .bei =
                                [this, aus] {
                                  // An empty list is handed on, too; begriffe() ends quietly when
                                  // no term comes out of it.
                                  aus({_text.text(), _ganzesWort});
                                },
                            .stil = KnopfStil::gefuellt})
                         .als("begriffe_ok")},
         .symbol = "liste"});
  }
};

}  // namespace

std::vector<Befehl> TextAuswahlBefehle::befehle() {
  // Evaluated whenever the state of a command is asked for, so it follows the selection. The marks
  // need only the right to comment, even the replacement, because the page text itself stays as it
  // is.
  const auto da = [this] { return e->betrachter.auswahlDa() && e->bearbeitung->rechte().kommentieren; };
  // This helper captures by reference and is used only within this function. The action it builds
  // outlives the call and therefore holds its own copies of this, art and da.
  const auto marke = [&](const char* id, const char* symbol, std::string_view titel, AnmerkungsArt art) {
    return Befehl{
        .id = id, .symbol = symbol, .titel = titel, .aktion = [this, art] { return markieren(art); }, .aktiv = da};
  };
  return {marke("auswahl_hervorheben", "hervorheben", trSpaeter("Text hervorheben"), AnmerkungsArt::hervorheben),
          marke("auswahl_unterstreichen", "unterstreichen", trSpaeter("Text unterstreichen"),
                AnmerkungsArt::unterstreichen),
          marke("auswahl_durchstreichen", "durchstreichen", trSpaeter("Text durchstreichen"),
                AnmerkungsArt::durchstreichen),
          {.id = "auswahl_ersetzen",
           .symbol = "text_ersetzen",
           .titel = trSpaeter("Text ersetzen …"),
           .aktion = [this] { return ersetzen(); },
           .aktiv = da},
          {.id = "auswahl_einfuegen",
           .symbol = "einfuegemarke",
           .titel = trSpaeter("Text einfügen"),
           .aktion = [this] { return einfuegen(); },
           .aktiv = da},
          {.id = "auswahl_kommentar",
           .symbol = "kommentar_plus",
           .titel = trSpaeter("Kommentar hinzufügen …"),
           .aktion = [this] { return kommentieren(); },
           .aktiv = da},
          {.id = "auswahl_suchen",
           .symbol = "suchen",
           .titel = trSpaeter("Im Dokument suchen"),
           .aktion = [this] { return suchen(); },
           .aktiv = [this] { return e->betrachter.auswahlDa() && e->bearbeitung->rechte().kopieren; }},
          {.id = "a_text",
           .symbol = "text_bearbeiten",
           .titel = trSpaeter("Text ändern"),
           .aktion = [this] { return e->gewiss<AnmerkungsBefehle>()->auswahlText(); },
           .aktiv =
               [this] {
                 // This command concerns the selected annotation, not selected page text, so it
                 // has a condition of its own: something is selected, it is not locked, and
                 // commenting is allowed.
                 const auto& auswahl = e->gewiss<AnmerkungsTeil>()->steuerung->auswahl;
                 return auswahl && !auswahl->anmerkung->gesperrt && e->bearbeitung->rechte().kommentieren;
               }},
          {.id = "begriffe",
           .symbol = "liste",
           .titel = trSpaeter("Begriffe aus Liste hervorheben …"),
           .aktion = [this] { return begriffe(); },
           .hinweis = [] { return tr("z. B. Prüfpunkte, Gewerke, Normen"); },
           .aktiv = [this] { return e->bearbeitung->rechte().kommentieren; }}};
}

// ---------------------------------------------------------------- the selection

Aufgabe<TextAuswahlBefehle::Zeilen> TextAuswahlBefehle::zeilen() {
  Zeilen aus;
  for (const PdfPageTextRange& t : co_await e->betrachter.auswahl()) {
    // Page numbers in the viewer start at 1, the indexes of the document at 0: page 1 becomes 0.
    const int seite = t.pageText->pageNumber - 1;
    // A range on a page beyond the end of the document is dropped, so the index in each entry was
    // valid when it was read.
    if (seite >= e->bearbeitung->seitenzahl()) continue;
    const SeitenZeichen zeichen{t.pageText->fullText, t.pageText->charRects};
    auto hier = auswahlZeilen(zeichen, t.start, t.end);
    // Cells that mitgewaehlt names for this range bring lines of their own from von to bis. They
    // join the same list, so the range still gives a single entry and later a single mark.
    for (const SpaeteZelle& z : mitgewaehlt(*t.pageText, spaeteZellen(*t.pageText), size_t(t.start), size_t(t.end)))
      std::ranges::copy(auswahlZeilen(zeichen, int64_t(z.von), int64_t(z.bis)), std::back_inserter(hier));
    // An entry always has at least one line. ziel() and einfuegen() rely on this when they call
    // front() and back() without asking.
    if (!hier.empty()) aus.push_back({seite, hier, leseDrehung(zeichen, hier)});
  }
  co_return aus;
}

Aufgabe<std::optional<TextAuswahlBefehle::Ziel>> TextAuswahlBefehle::ziel() {
  constexpr double luft = 6;
  const Zeilen alle = co_await zeilen();
  if (alle.empty()) co_return std::nullopt;
  // The target is the highest upper edge on the first selected page, plus some air. Upwards is the
  // larger value: edges at 700 and 686 give 706.
  double oben = alle.front().zeilen.front().oben;
  for (const PdfRechteck& r : alle.front().zeilen) oben = std::max(oben, r.oben);
  co_return Ziel{alle.front().seite, oben + luft};
}

Aufgabe<> TextAuswahlBefehle::markieren(AnmerkungsArt art, std::string text) {
  const Zeilen alle = co_await zeilen();
  // Reading the selection waits. If the view has gone or is being rebuilt by then, the page
  // indexes may no longer fit, so nothing is marked and nothing is said.
  if (!e->gezeigt() || e->imUmbau()) co_return;
  if (alle.empty()) co_return e->meldung(tr("Im markierten Bereich ist kein Text"));
  const AnmerkungsSteuerung& st = *e->gewiss<AnmerkungsTeil>()->steuerung;
  // Gathered by page first, so that one call inside one aendern adds everything.
  std::map<int, std::vector<AnmerkungPtr>> neue;
  // The exchange gives the text to the first mark and leaves an empty one for the rest: a comment
  // on a selection over two pages is not written twice.
  for (const auto& [seite, zeilen, drehung] : alle)  // what is said about all of it stands on the first page
    neue[seite].push_back(neueAnmerkung({.art = art,
                                         .punkte = alsPunkte(zeilen),
                                         .farbe = st.farbeFuer(art),
                                         .breite = st.breite,
                                         .text = std::exchange(text, ""),
                                         .deckkraft = hatDeckkraft(art) ? st.deckkraft : 1,
                                         .drehung = drehung,
                                         .autor = Einstellungen::instanz().autor}));
  e->aendern([&] { e->bearbeitung->anmerkungenHinzufuegen(neue); });
  e->betrachter.auswahlAufheben();
}

Aufgabe<> TextAuswahlBefehle::ersetzen() {
  // No answer ends the command, but an empty one is not dropped here, unlike in kommentieren().
  // Blanks are cut only at the end, so leading ones are kept.
  const auto text = co_await e->textErfragen(tr("Ersetzen durch"));
  if (text && e->gezeigt()) co_await markieren(AnmerkungsArt::ersetzen, ohneLeerraumAmEnde(*text));
}

Aufgabe<> TextAuswahlBefehle::kommentieren() {
  const auto text = co_await e->textErfragen(tr("Kommentar"));
  // A comment is a highlight with text. A blank one is dropped, since nothing but a plain
  // highlight would be left of it.
  if (text && !getrimmt(*text).empty() && e->gezeigt()) co_await markieren(AnmerkungsArt::hervorheben, getrimmt(*text));
}

Aufgabe<> TextAuswahlBefehle::einfuegen() {
  // Read before the question, so that the place is the one selected when the command was called.
  // The last line of the last entry counts, because the new text belongs behind the selection.
  const Zeilen alle = co_await zeilen();
  if (!e->gezeigt()) co_return;
  if (alle.empty()) co_return e->meldung(tr("Im markierten Bereich ist kein Text"));
  // Pages can be moved or deleted while the question is open. The kennung finds the page again
  // afterwards, where an index could hit another one.
  const int64_t kennung = e->eintrag(alle.back().seite)->kennung;
  const auto text = co_await e->textErfragen(tr("Einzufügender Text"));
  // An insertion mark without text would be of no use: korrekturAnnehmen() turns it away.
  if (!text || getrimmt(*text).empty() || !e->gezeigt() || e->imUmbau()) co_return;
  const auto seite = e->seiteMit(kennung);
  if (!seite) co_return;
  const AnmerkungsSteuerung& st = *e->gewiss<AnmerkungsTeil>()->steuerung;
  const int drehung = alle.back().drehung;
  // The mark hangs on a single point of the last line's frame, picked with the rotation of the
  // text so that it also fits turned lines.
  const AnmerkungPtr marke = neueAnmerkung({.art = AnmerkungsArt::einfuegen,
                                            .punkte = {rahmenPunkt(alle.back().zeilen.back(), drehung, 1, 1)},
                                            .farbe = st.farbeFuer(AnmerkungsArt::einfuegen),
                                            .breite = 2,
                                            .text = ohneLeerraumAmEnde(*text),
                                            .schriftgroesse = st.groesse,
                                            .drehung = drehung,
                                            .autor = Einstellungen::instanz().autor});
  e->aendern([&] { e->bearbeitung->anmerkungHinzufuegen(*seite, marke); });
  e->betrachter.auswahlAufheben();
}

Aufgabe<> TextAuswahlBefehle::suchen() {
  // Splitting into words and joining them with one blank each removes line breaks and double
  // blanks, so a term selected across two lines is searched as one phrase.
  const std::string begriff = verbunden(woerter(co_await e->betrachter.auswahlText()), " ");
  if (!begriff.empty() && e->gezeigt()) e->gewiss<EditorSuche>()->suchenNach(begriff);
}

// ---------------------------------------------------------------- terms of a list

Aufgabe<> TextAuswahlBefehle::begriffe() {
  const auto liste =
      co_await dialogZeigen<Begriffsliste>([](Ausgang<Begriffsliste> aus) { return teil<BegriffeDialog>({aus}); });
  if (!liste || !e->gezeigt()) co_return;
  const auto woerter = begriffeAus(liste->text);
  if (woerter.empty()) co_return;
  std::map<int, std::vector<AnmerkungPtr>> neue;
  std::string zweifel;
  // The marks are worked out for the pages of this state and stored by page index. They are added
  // below only if the state is still the same; otherwise they could land on other pages.
  const SeitenStand stand = e->bearbeitung->stand();
  // The block writes into neue and zweifel of this coroutine, which stay alive because it is
  // awaited here.
  const bool gut = co_await e->ausfuehren([&]() -> Aufgabe<> {
    const std::vector<PdfPagePtr> seiten = co_await e->anzeige->fertigeSeiten();
    neue = co_await begriffeHervorheben(seiten, woerter, Einstellungen::instanz().autor,
                                        e->gewiss<AnmerkungsTeil>()->steuerung->markerFarbe, liste->ganzesWort);
    // Pages with recognised text and pages that could not be searched are both reported in
    // zweifel. It is appended to either message, since the number of hits may not be the whole
    // truth.
    const std::set<int> erkannt = co_await erkannteSeiten(seiten), ohneText = co_await nichtDurchsucht(seiten);
    zweifel = gelesene(erkannt) + uebergangen(ohneText);
  });
  if (!gut || !e->gezeigt() || e->bearbeitung->stand() != stand) co_return;
  size_t stellen = 0, seiten = 0;
  for (const auto& [seite, marken] : neue) {
    stellen += marken.size();
    // Adds 1 only for a page that has marks: lists of 2, 0 and 3 marks give 5 places on 2 pages.
    seiten += !marken.empty();
  }
  // Ends before aendern, so a search without hits leaves the document untouched.
  if (stellen == 0) co_return e->meldung(tr("Keine Treffer gefunden") + zweifel);
  e->aendern([&] { e->bearbeitung->anmerkungenHinzufuegen(neue); });
  e->meldung(tr("{0} Stelle(n) auf {1} hervorgehoben",
                {std::to_string(stellen), tr("{0} Seite(n)", {std::to_string(seiten)})}) +
             zweifel);
}

}  // namespace ostrel
