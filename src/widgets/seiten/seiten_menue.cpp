/*
 * Builds the context menu of one page and carries out the chosen row. seitenMenue makes the rows
 * with zeilen, waits for a choice, looks up where the page stands by then, and hands its index and
 * the id to ausfuehren. The id strings are the only link between the two halves, so a row whose id
 * ausfuehren doesn't know does nothing. Whether a row is enabled is settled when the menu opens,
 * not when it is chosen.
 */
#include "widgets/seiten/seiten_menue.h"

#include <algorithm>

#include "betrachter/textsuche.h"
#include "data/plattform/einstellungen.h"
#include "l10n/sprache.h"
#include "oberflaeche/kontextmenue.h"
#include "oberflaeche/navigator.h"
#include "widgets/kern/ausgabe.h"
#include "widgets/seiten/seiten_befehle.h"
#include "widgets/seiten/seiten_bild.h"
#include "widgets/seiten/seiten_leiste.h"
#include "widgets/seiten/seiten_suche.h"
#include "widgets/seiten/seiten_umbau.h"
#include "widgets/seiten/seiten_wahl.h"

namespace ostrel {
namespace {

// A row added with fremd needs its id here too, since ausfuehren passes only these ids on to
// e->befehlen. Without the entry the row would show, but choosing it would have no effect.
constexpr const char* FREMDE[] = {"uebergaenge", "drucken", "eigenschaften"};  // commands of other parts

MenueZeile punkt(const char* id, const char* symbol, std::string_view text, bool aktiv = true,
                 const char* kuerzel = "") {
  return {.id = id, .text = tr(text), .symbol = symbol, .kuerzel = kuerzel, .aktiv = aktiv};
}
MenueZeile gruppe(const char* id, const char* symbol, std::string_view text, std::vector<MenueZeile> zeilen) {
  // The prefix keeps a group apart from a command of the same name: the group "einfuegen" gets the
  // id "g_einfuegen", while the row "einfuegen" pastes. "auswaehlen" is used twice in the same
  // way.
  return {.id = std::string("g_") + id, .text = tr(text), .symbol = symbol, .unter = std::move(zeilen)};
}
MenueZeile strich() { return {.trenner = true}; }

// Commands that other parts bring along are only shown when they are there.
void fremd(std::vector<MenueZeile>& zeilen, const EditorKontext& e, const char* id, const char* symbol,
           std::string_view text, const char* kuerzel = "") {
  // An unknown command adds no row at all; a known one that isn't allowed at the moment adds a
  // disabled row.
  if (const Befehl* b = e.befehl(id)) zeilen.push_back(punkt(id, symbol, text, e.erlaubt(*b), kuerzel));
}

std::vector<MenueZeile> zeilen(const EditorKontext& e) {
  const bool frei = e.bearbeitung->rechte().aendern && !e.beschaeftigt();
  // mehrere also guards cutting and deleting, so that a document with a single page can't lose it
  // through this menu.
  const bool mehrere = e.bearbeitung->seitenzahl() > 1, ablage = !SeitenBefehle::ablageLeer();
  // e.suche can be null, so it is tested before its hits are read. paar only changes the wording
  // of the row "tauschen"; its id stays the same.
  const bool paar = e.gewaehlteSeiten().size() == 2, treffer = e.suche && !e.suche->treffer().empty();
  const int stufe = Einstellungen::instanz().vorschauStufe;
  std::vector<MenueZeile> z{
      punkt("ausschneiden", "ausschneiden", trSpaeter("Ausschneiden"), frei && mehrere),
      punkt("kopieren", "kopieren", trSpaeter("Kopieren")),
      punkt("einfuegen", "einfuegen", trSpaeter("Einfügen (dahinter)"), frei && ablage),
      punkt("loeschen", "loeschen", trSpaeter("Seite löschen"), frei && mehrere, "Strg+Umschalt+D"),
      strich(),
      gruppe("auswaehlen", "alles_auswaehlen", trSpaeter("Auswählen"),
             {punkt("auswahl_alle", "seiten", trSpaeter("Alle Seiten")), strich(),
              punkt("auswahl_anmerkungen", "kommentar", trSpaeter("Seiten mit Anmerkungen")),
              punkt("auswahl_verweise", "link", trSpaeter("Seiten mit Verweisen")),
              punkt("auswahl_felder", "formular", trSpaeter("Seiten mit Formularfeldern")),
              punkt("auswahl_text", "text", trSpaeter("Seiten mit Text")),
              punkt("auswahl_bilder", "bild", trSpaeter("Seiten mit Bildern")),
              punkt("auswahl_suche", "suchen", trSpaeter("Seiten mit Suchergebnissen"), treffer),
              punkt("auswahl_lesezeichen", "lesezeichen", trSpaeter("Seiten mit Lesezeichen")), strich(),
              punkt("auswaehlen", "alles_auswaehlen", trSpaeter("Seiten auswählen …"))}),
      gruppe("einfuegen", "seiten_einfuegen", trSpaeter("Seiten einfügen"),
             {punkt("leer", "seite_leer", trSpaeter("Leere Seite dahinter einfügen"), frei),
              punkt("datei", "pdf", trSpaeter("Seiten aus Datei einfügen …"), frei),
              punkt("ablage_bild", "bild", trSpaeter("Bild aus der Zwischenablage"), false),
              punkt("einfuegen_kopiert", "einfuegen", trSpaeter("Kopierte Seiten"), frei && ablage)}),
      punkt("extrahieren", "extrahieren", trSpaeter("Seite extrahieren …"), true, "Strg+Umschalt+E"),
      punkt("ersetzen", "seiten_ersetzen", trSpaeter("Seite ersetzen …"), frei),
      punkt("zuschneiden", "zuschneiden", trSpaeter("Seite zuschneiden …"), frei),
      gruppe("drehen", "seite_drehen", trSpaeter("Seite drehen"),
             {punkt("links", "drehen_links", trSpaeter("Links drehen"), frei),
              punkt("rechts", "drehen_rechts", trSpaeter("Rechts drehen"), frei),
              punkt("halb", "drehen_180", trSpaeter("Um 180° drehen"), frei),
              punkt("bereich_drehen", "seiten", trSpaeter("Seiten drehen …"), frei)}),
  };
  // Collected in a list of its own because fremd may or may not add a row in the middle. The rows
  // appear in the order in which they are pushed, so the calls below can't be swapped freely.
  std::vector<MenueZeile> weitere{
      punkt("duplizieren", "duplizieren", trSpaeter("Duplizieren"), frei),
      punkt("groesse", "seitengroesse", trSpaeter("Seitengröße ändern …"), frei),
      punkt("aufteilen", "aufteilen", trSpaeter("Seiten aufteilen …"), frei),
      punkt("tauschen", "tauschen",
            paar ? trSpaeter("Markierte Seiten austauschen") : trSpaeter("Seite austauschen mit …"), frei && mehrere),
      punkt("normalisieren", "normalisieren", trSpaeter("Seiten normalisieren …"), frei),
      punkt("doppelte", "doppelte_seiten", trSpaeter("Doppelte Seiten finden"), mehrere),
      punkt("umkehren", "umkehren", trSpaeter("Reihenfolge umkehren"), frei && mehrere),
      punkt("bild", "bild", trSpaeter("In Bild umwandeln …"), frei)};
  fremd(weitere, e, "uebergaenge", "uebergaenge", trSpaeter("Seitenübergänge …"));
  weitere.push_back(punkt("beschriftung", "seiten_zahl", trSpaeter("Seiten nummerieren …"), frei));
  weitere.push_back(punkt("umbenennen", "umbenennen", trSpaeter("Umbenennen"), frei, "F2"));
  weitere.push_back(strich());
  weitere.push_back(punkt("bereich_loeschen", "loeschen", trSpaeter("Seiten löschen …"), frei && mehrere));
  z.push_back(gruppe("weitere", "mehr_waagrecht", trSpaeter("Weitere Seitenoperationen"), std::move(weitere)));
  z.push_back(strich());
  z.push_back(punkt("neues_dokument", "dokument_neu", trSpaeter("Neues Dokument aus Seite")));
  z.push_back(punkt("neuer_stempel", "stempel", trSpaeter("Neuer Stempel aus Seite …")));
  z.push_back(strich());
  // The levels run from 0 to 4 and match the five widths of BREITEN in seiten_raster.cpp. Another
  // width there needs another limit here.
  z.push_back(punkt("groesser", "vorschau_groesser", trSpaeter("Vorschau vergrößern"), stufe < 4));
  z.push_back(punkt("kleiner", "vorschau_kleiner", trSpaeter("Vorschau verkleinern"), stufe > 0));
  z.push_back(strich());
  fremd(z, e, "drucken", "drucken", trSpaeter("Drucken …"), "Strg+P");
  z.push_back(punkt("seite_eigenschaften", "dokument_info", trSpaeter("Seiteneigenschaften …")));
  fremd(z, e, "eigenschaften", "info", trSpaeter("Dokumenteigenschaften …"));
  return z;
}

// Not a coroutine itself: it returns the task of the chosen command for the caller to await. Ids
// whose work is done at once fall through to the lambda at the end.
Aufgabe<> ausfuehren(EditorPtr e, int seite, std::string id) {
  const auto b = e->teil<SeitenBefehle>();
  const auto umbau = e->teil<SeitenUmbau>();
  const auto suche = e->teil<SeitenSuche>();
  // Holds the clicked page alone, so that cutting or extracting leaves the marked pages out of
  // account.
  const SeitenWahl eine{seite};
  if (id == "ausschneiden") return b->inAblage(eine, true);
  if (id == "kopieren") return b->inAblage(eine, false);
  if (id == "einfuegen" || id == "einfuegen_kopiert") return b->ausAblage(seite);
  if (id == "leer") return b->leereSeite(seite);
  if (id == "datei") return b->ausDatei(seite);
  if (id == "extrahieren") return b->extrahieren(eine);
  if (id == "ersetzen") return b->ersetzen(eine);
  if (id == "zuschneiden") return umbau->zuschneiden(eine);
  if (id == "groesse") return umbau->groesseAendern(eine);
  if (id == "bild") return umbau->alsBild(eine);
  if (id == "normalisieren") return umbau->normalisieren();
  if (id == "aufteilen") return b->aufteilen(eine);
  if (id == "tauschen") return b->tauschenMit(seite);
  if (id == "beschriftung") return b->beschriftung({});
  if (id == "umbenennen") return b->umbenennen(seite);
  if (id == "bereich_loeschen") return b->bereich(BereichsAktion::loeschen, seite);
  if (id == "bereich_drehen") return b->bereich(BereichsAktion::drehen, seite);
  if (id == "auswaehlen") return b->bereich(BereichsAktion::auswaehlen, seite);
  if (id == "neues_dokument") return b->alsNeuesDokument(eine);
  if (id == "neuer_stempel") return stempelAusSeite(e, seite);
  if (id == "seite_eigenschaften") return b->eigenschaften(seite);
  // The prefix has 8 characters, so "auswahl_felder" is passed on as "felder", the word that
  // SeitenSuche::mit compares. "auswaehlen" lacks the prefix and has its own branch above.
  if (id.starts_with("auswahl_")) return suche->nachInhaltMarkieren(id.substr(8));
  // The lambda captures nothing and takes all it needs as parameters by value. Those are copied
  // into the coroutine's frame, whereas captures would die with the lambda object when this return
  // ends, while the task may still be waiting.
  return [](EditorPtr e, int seite, std::string id) -> Aufgabe<> {
    const auto b = e->teil<SeitenBefehle>();
    if (id == "loeschen") b->loeschen({seite});
    if (id == "duplizieren") b->duplizieren({seite});
    if (id == "links") b->drehen({seite}, DrehRichtung::links);
    if (id == "rechts") b->drehen({seite}, DrehRichtung::rechts);
    if (id == "halb") b->drehen({seite}, DrehRichtung::halb);
    // Works on the marked pages, unlike the commands around it, which take the clicked page.
    if (id == "umkehren") b->umkehren(e->gewaehlteSeiten());
    if (id == "groesser") vorschauAendern(*e, 1);
    if (id == "kleiner") vorschauAendern(*e, -1);
    for (const char* fremder : FREMDE)
      if (id == fremder) e->befehlen(id);
    if (id != "doppelte") co_return;
    co_await e->gewiss<SeitenSuche>()->doppelteMarkieren();
    // doppelteMarkieren leaves the mode alone, so the switch to the page sorter happens here, and
    // only if the editor is still shown and pages are marked.
    if (e->gezeigt() && !e->ansicht.gewaehlteSeiten.empty()) e->neu([&] { e->ansicht.modus = EditorModus::seiten; });
  }(e, seite, id);
}

}  // namespace

Aufgabe<> seitenMenue(EditorPtr e, int seite, Punkt fenster) {
  if (seite < 0 || seite >= e->bearbeitung->seitenzahl()) co_return;
  e->zuSeite(seite);
  // Remembers the page before the first wait, because the index may no longer fit once the menu
  // closes.
  const GemerkteSeiten eine(e, {seite});
  const auto id = co_await kontextmenueWaehlen(fenster, zeilen(*e));
  if (id) co_await eingabenUebernehmen(e);  // menus leave the focus in a text field, perhaps on this page
  // Asked only after the inputs are taken over, since that is one more wait during which pages can
  // move. Without a choice, or when the page can't be given any more, nothing runs.
  const auto jetzt = id ? eine.jetzt() : std::nullopt;
  if (jetzt) co_await ausfuehren(e, *jetzt->begin(), *id);
}

}  // namespace ostrel
