// What the tab menu does with documents and their files, and the question before something unsaved is closed.
#include <algorithm>
#include <iterator>

#include "app/offene_dateien.h"
#include "data/dokument/pdf_bearbeitung.h"
#include "data/plattform/datei_aktionen.h"
#include "grund/datei.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/kontextmenue.h"
#include "oberflaeche/navigator.h"
#include "screens/arbeitsbereich_seite.h"
#include "screens/oeffnen.h"
#include "ui/rueckfragen.h"

namespace ostrel {
namespace {

// Asks for a file name without its ending, which the field shows as fixed text behind the input.
// The caller gets an empty optional when no name was given.
Aufgabe<std::optional<std::string>> nameErfragen(std::string vorschlag) {
  struct Eingaben {
    std::string vorschlag;
    Ausgang<std::string> aus;
  };
  class Dialog : public ZustandMit<Eingaben> {
    TextSteuerung _name{std::string()};
    std::string _fehler;

    void start() override { _name.setzen(ein().vorschlag); }
    // Enter and the button both end here. A valid name is handed out through aus; otherwise the
    // dialog stays open and is rebuilt with the matching message, which replaces an earlier one.
    void fertig() {
      switch (DateiAktionen::namePruefen(_name.text())) {
        case NamensFehler::keiner:
          return ein().aus(_name.text());
        case NamensFehler::leer:
          return neuBauen([&] { _fehler = tr("Bitte einen Namen eingeben"); });
        case NamensFehler::zeichen:
          return neuBauen([&] { _fehler = tr("Der Name enthält unerlaubte Zeichen wie / : * ? < > |"); });
      }
    }
    Knoten bauen() override {
      return DialogRahmen(
          {.titel = tr("Datei umbenennen"),
           .inhalt = Eingabe({.steuerung = _name,
                              .beschriftung = tr("Neuer Name"),
                              .fehler = _fehler,
                              .anfangsFokus = true,
                              .allesBeiFokus = true,
                              .dahinter = {Text(".pdf").klasse("blass")},
                              .beiEnter = [this](std::string) { fertig(); }})
                         .als("tab_neuer_name"),
           .knoepfe = {Knopf({.text = tr("Abbrechen"), .bei = [this] { ein().aus.abbrechen(); }}).als("abbrechen"),
                       Knopf({.text = tr("Umbenennen"), .bei = [this] { fertig(); }, .stil = KnopfStil::gefuellt})
                           .als("tab_umbenennen_ok")}});
    }
  };
  // This function is no coroutine: it returns the dialog's task, and its own parameter is gone
  // afterwards. The lambda therefore holds a copy of vorschlag.
  return dialogZeigen<std::string>([=](Ausgang<std::string> aus) { return teil<Dialog>({vorschlag, aus}); });
}

// The message of a failed file operation, in the words of the system or our own.
std::string grundVon(const DateiFehler& f) {
  // The comparison relies on the exact German text carried by the exception. If that wording
  // changes where it is thrown, the message still appears, but untranslated.
  return f.meldung == "Ziel existiert bereits" ? tr("Ziel existiert bereits") : f.meldung;
}

}  // namespace

Aufgabe<> ArbeitsbereichSeite::tabMenue(Tab tab, Punkt ort) {
  // A copy, because tabs can be opened or closed while the menu waits. index belongs to this copy,
  // and closing the other tabs or those to the right works on the tabs as they were when the menu
  // opened.
  const std::vector<Tab> alle = _a.dokumente;
  const int index = _a.indexVon(tab);
  if (index < 0) co_return;
  const auto pfad = tab->bearbeitung->pfad;
  // Entries that need a file are inactive without a path. The branches below rely on this when
  // they dereference the path without checking it again.
  const bool da = pfad.has_value();
  // Used only to decide whether the properties entry is active. After the menu the actions are
  // fetched anew, as this pointer may no longer be valid then.
  const EditorAktionen* aktionen = _a.aktionenVon(tab);
  const auto trenner = MenueZeile{.trenner = true};
  const auto titelWahl = [this](const char* id, const std::string& text, const char* art) {
    return MenueZeile{.id = id, .text = text, .haken = _einstellungen.tabTitel == art};
  };
  const auto wahl = co_await kontextmenueWaehlen(
      ort,
      {{.id = "tab_umbenennen", .text = tr("Umbenennen …"), .symbol = "umbenennen", .aktiv = da},
       {.id = "tab_verschieben", .text = tr("Datei verschieben …"), .symbol = "verschieben", .aktiv = da},
       trenner,
       {.id = "tab_schliessen", .text = tr("Diesen Tab schließen"), .symbol = "schliessen", .kuerzel = "Strg+W"},
       {.id = "tab_duplizieren", .text = tr("Tab duplizieren"), .symbol = "duplizieren"},
       {.id = "tab_standardtitel",
        .text = tr("Standardtitel"),
        .symbol = "text",
        .unter = {titelWahl("tab_titel_datei", tr("Dateiname"), "datei"),
                  titelWahl("tab_titel_dokument", tr("Dokumenttitel"), "titel"),
                  titelWahl("tab_titel_pfad", tr("Dateiname mit Pfad"), "pfad")}},
       trenner,
       {.id = "tab_name_kopieren", .text = tr("Dateiname kopieren"), .symbol = "text_kopieren"},
       {.id = "tab_datei_kopieren", .text = tr("Datei kopieren"), .symbol = "kopieren", .aktiv = da},
       {.id = "tab_ordner", .text = tr("Gespeicherten Ordner öffnen …"), .symbol = "ordner", .aktiv = da},
       trenner,
       {.id = "tab_papierkorb", .text = tr("In den Papierkorb werfen"), .symbol = "loeschen", .aktiv = da},
       trenner,
       {.id = "tab_eigenschaften",
        .text = tr("Dokumenteigenschaften …"),
        .symbol = "dokument_info",
        .aktiv = aktionen && aktionen->befehlErlaubt && aktionen->befehlErlaubt("eigenschaften")},
       trenner,
       {.id = "tab_weitere",
        .text = tr("Weitere Tab-Befehle"),
        .symbol = "mehr_waagrecht",
        .unter = {
            {.id = "tab_andere", .text = tr("Andere Tabs schließen"), .symbol = "schliessen", .aktiv = alle.size() > 1},
            {.id = "tab_rechts",
             .text = tr("Tabs rechts davon schließen"),
             .symbol = "schliessen",
             .aktiv = index + 1 < int(alle.size())},
            {.id = "tab_wieder",
             .text = tr("Geschlossenen Tab wieder öffnen"),
             .symbol = "rueckgaengig",
             .kuerzel = "Strg+Umschalt+T",
             .aktiv = !_a.geschlossenePfade.empty()},
            {.id = "tab_pfad", .text = tr("Dateipfad kopieren"), .symbol = "text_kopieren", .aktiv = da}}}});
  // Ends here when nothing was chosen or the page went away while the menu was open.
  if (!wahl || !gezeigt()) co_return;

  if (wahl == "tab_umbenennen") co_await umbenennen(tab);
  if (wahl == "tab_verschieben") co_await dateiVerschieben(tab);
  if (wahl == "tab_schliessen") co_await schliessen({tab});
  if (wahl == "tab_duplizieren") co_await duplizieren(tab);
  if (wahl == "tab_papierkorb") co_await inPapierkorb(tab);
  if (wahl == "tab_titel_datei") titelArt("datei");
  if (wahl == "tab_titel_dokument") titelArt("titel");
  if (wahl == "tab_titel_pfad") titelArt("pfad");
  if (wahl == "tab_name_kopieren") {
    Ablagebrett::textSetzen(tab->bearbeitung->name);
    meldungZeigen(tr("Dateiname kopiert"));
  }
  if (wahl == "tab_pfad") {
    Ablagebrett::textSetzen(*pfad);
    meldungZeigen(tr("Dateipfad kopiert"));
  }
  // The text passed along labels the choice of going on without saving, which here copies the file
  // as last saved. The path is read from the document again, since a save may have happened after
  // pfad was taken.
  if (wahl == "tab_datei_kopieren" && co_await darfWeitergeben(tab, tr("Gespeicherten Stand kopieren"))) {
    Ablagebrett::dateiSetzen(*tab->bearbeitung->pfad);
    meldungZeigen(tr("Datei in die Zwischenablage kopiert"));
  }
  if (wahl == "tab_ordner" && !co_await DateiAktionen::imOrdnerZeigen(*pfad))
    meldungZeigen(tr("Ordner ließ sich nicht öffnen"), {.fehler = true});
  // Copying the path or showing the folder is not held up by unsaved changes; the user is only
  // told that the file lacks them.
  if ((wahl == "tab_pfad" || wahl == "tab_ordner") && tab->bearbeitung->ungespeichert())
    meldungZeigen(tr("{0} wurde geändert und noch nicht gespeichert.", {_a.nennen(tab)}), {.fehler = true});
  if (wahl == "tab_eigenschaften") {
    // The tab comes to the front before its command runs. Its index is looked up again because the
    // order may have changed since the menu opened.
    _a.waehlen(_a.indexVon(tab));
    if (const EditorAktionen* a = _a.aktionenVon(tab); a && a->befehlen) a->befehlen("eigenschaften");
  }
  if (wahl == "tab_andere") {
    std::vector<Tab> andere;
    std::copy_if(alle.begin(), alle.end(), std::back_inserter(andere), [&](const Tab& t) { return t != tab; });
    co_await schliessen(andere);
    if (_a.dokumente.size() == 1) _a.waehlen(0);  // else somebody wants to see what was asked about
  }
  // With 4 tabs and index 1 this closes the tabs at 2 and 3. For the last tab the range is empty,
  // and schliessen() returns at once.
  if (wahl == "tab_rechts") co_await schliessen({alle.begin() + index + 1, alle.end()});
  if (wahl == "tab_wieder") co_await geschlossenesOeffnen(shared_from_this());
}

void ArbeitsbereichSeite::titelArt(const char* art) {
  // The same three words are compared in titelWahl to place the check mark, so a new kind of title
  // must be spelled alike in both places.
  _einstellungen.tabTitel = art;
  _einstellungen.speichern();
}

// Returns true when the tabs may close. If saving did not settle everything, what is still unsaved
// decides: pending redactions alone lead to a question, anything else keeps the tabs open.
Aufgabe<bool> speichernUndSchliessen(std::vector<Tab> tabs) {
  Arbeitsbereich& a = Arbeitsbereich::instanz();
  if (co_await a.alleSpeichern(tabs)) co_return true;
  const std::vector<Tab> offen = Arbeitsbereich::ungespeicherte(tabs);
  std::vector<std::string> namen;
  for (const Tab& tab : offen) {
    // One document with other unsaved changes is enough to refuse for all, before any question is
    // asked.
    if (!tab->bearbeitung->nurSchwaerzungenOffen()) co_return false;
    namen.push_back(a.nennen(tab));
  }
  if (offen.empty()) co_return false;  // a save left something out, or was given up
  // Only the first affected document comes to the front, while the question names all of them.
  a.nachVorn(*offen[0]->bearbeitung);
  co_return co_await bestaetigen(
      tr("In {0} sind noch Bereiche zum Schwärzen vorgemerkt. Sie stehen in keiner Datei und "
         "gehen beim Schließen verloren.",
         {verbunden(namen, ", ")}),
      tr("Vorgemerkte Schwärzungen verwerfen?"), tr("Trotzdem schließen"), {}, KnopfStil::gefahr);
}

// True when these documents may close now: nothing is unsaved any more, or its loss is wanted.
Aufgabe<bool> ArbeitsbereichSeite::verwerfenErlaubt(std::vector<Tab> tabs) {
  // Pending input is taken over and running saves are awaited before asking what is unsaved. The
  // other way round, a half-typed entry could be missed, or a document still being written would
  // be asked about needlessly.
  co_await _a.eingabenUebernehmen(tabs);
  co_await _a.speichernAbwarten(tabs);
  co_await _a.verloreneMerken(tabs);
  // Without a page there is nobody to ask, so the answer is yes. alleSchliessen() therefore checks
  // gezeigt() once more before it closes the page.
  if (!gezeigt()) co_return true;
  if (co_await _a.hinweiseLesen(tabs)) co_return false;
  const auto offen = Arbeitsbereich::ungespeicherte(tabs);
  if (offen.empty() || !gezeigt()) co_return true;
  // A single document is shown and named in the question. With 3 unsaved ones the text gives the
  // number and the names follow below, without switching tabs.
  if (offen.size() == 1) _a.nachVorn(*offen[0]->bearbeitung);
  const auto wahl = co_await ungespeichertFragen(
      {.titel = tr("Änderungen speichern?"),
       .text = offen.size() == 1
                   ? tr("{0} wurde geändert und noch nicht gespeichert.", {_a.nennen(offen[0])})
                   : tr("{0} Dokumente wurden geändert und noch nicht gespeichert.", {std::to_string(offen.size())}),
       .darunter = offen.size() == 1 ? "" : _a.nennen(offen)});
  // Only the unsaved documents are passed on, and the result then depends on the save. Of the
  // remaining choices, discarding allows closing and anything else forbids it.
  if (wahl == UngespeichertWahl::speichern) co_return co_await speichernUndSchliessen(offen);
  co_return wahl == UngespeichertWahl::verwerfen;
}

Aufgabe<> ArbeitsbereichSeite::schliessen(std::vector<Tab> tabs) {
  // There is one decision for the whole list: a refusal leaves every tab open, including those
  // without changes.
  if (tabs.empty() || !co_await verwerfenErlaubt(tabs)) co_return;
  for (const Tab& tab : tabs) _a.entfernen(tab);
}

Aufgabe<> ArbeitsbereichSeite::alleSchliessen() {
  // Copied because dokumente can change during the waits inside verwerfenErlaubt().
  const auto tabs = _a.dokumente;
  if (!co_await verwerfenErlaubt(tabs) || !gezeigt()) co_return;
  _a.seiteSchliessen();
}

Aufgabe<> ArbeitsbereichSeite::duplizieren(Tab tab) {
  const Aufrufer wer = shared_from_this();
  // Input still in a field has to be part of the document before its bytes are taken for the copy.
  co_await _a.eingabenUebernehmen({tab});
  co_await ladenUndZeigen(wer, [=](Ladeanzeige anzeige) -> Aufgabe<GeladenesDokument> {
    PdfBearbeitung& b = *tab->bearbeitung;
    const auto schwaerzungen = vorgemerkteSchwaerzungen(b.eintraege());  // are in no file
    // True only if the document has no changes, has a path, and its file is still as it was. The
    // order matters: the state of the file is queried only once a path is known to exist. Any
    // failing condition makes the copy count as unsaved below.
    const bool gespeichert = !b.ungespeichert() && b.pfad && co_await b.dateilage() == Dateilage::unveraendert;
    const Bytes daten = co_await jetzigeDatei(tab->bearbeitung);
    GeladenesDokument neu{daten,
                          co_await PdfBearbeitung::oeffnen(daten, b.name, {}, passwortFrage(wer, b.name, anzeige))};
    // The bytes don't contain the pending redactions, so they are carried over to the copy
    // separately.
    if (!schwaerzungen.empty()) neu.bearbeitung->anmerkungenHinzufuegen(schwaerzungen);
    // An empty Speicherstand is noted in place of the current one, so that the copy doesn't pass
    // for a document that matches its file.
    if (!gespeichert) neu.bearbeitung->alsGespeichertMerken(PdfBearbeitung::Speicherstand{});  // it is in no file
    co_return neu;
  });
}

Aufgabe<> ArbeitsbereichSeite::umbenennen(Tab tab) {
  // Needs a document with a path, which the menu ensures. A save still running is awaited first,
  // so that the file isn't renamed while it is being written.
  co_await _a.speichernAbwarten({tab});
  if (!gezeigt()) co_return;
  const auto name = co_await nameErfragen(DateiAktionen::basisname(DateiAktionen::dateiname(*tab->bearbeitung->pfad)));
  if (!name || !gezeigt()) co_return;
  try {
    // The renaming is passed as a function and reads the path only when it runs. The copies in the
    // lambda keep tab and name available until then, and a DateiFehler from it ends in the handler
    // below.
    co_await dateiBewegen(tab, [=] { return DateiAktionen::umbenennen(*tab->bearbeitung->pfad, *name); });
  } catch (const DateiFehler& f) {
    meldungZeigen(tr("Umbenennen nicht möglich: {0}", {grundVon(f)}), {.fehler = true});
  }
}

Aufgabe<> ArbeitsbereichSeite::dateiVerschieben(Tab tab) {
  // Unsaved changes are settled before the folder is chosen, so a refusal there ends the move
  // without a further dialog.
  if (!co_await darfWeitergeben(tab)) co_return;
  const auto ordner = co_await ordnerWaehlen({.titel = tr("Ziel für {0} wählen", {tab->bearbeitung->name}),
                                              .ordner = DateiAktionen::ordnerVon(*tab->bearbeitung->pfad)});
  if (!ordner || !gezeigt()) co_return;
  try {
    co_await dateiBewegen(tab, [=] { return DateiAktionen::verschieben(*tab->bearbeitung->pfad, *ordner); });
    meldungZeigen(tr("Verschoben nach {0}", {*ordner}));
  } catch (const DateiFehler& f) {
    meldungZeigen(tr("Verschieben nicht möglich: {0}", {grundVon(f)}), {.fehler = true});
  }
}

// What goes into a mail or a shared folder is the file: until it is saved, it still has what was redacted.
Aufgabe<bool> ArbeitsbereichSeite::darfWeitergeben(Tab tab, std::string ohne) {
  // The reference stays usable across the waits because the coroutine holds its own copy of tab.
  // It also means that ungespeichert() below reports the state after saving, not the one at the
  // start.
  const PdfBearbeitung& b = *tab->bearbeitung;
  co_await _a.eingabenUebernehmen({tab});
  co_await _a.speichernAbwarten({tab});
  if (!gezeigt()) co_return false;
  if (!b.ungespeichert()) co_return true;
  _a.nachVorn(b);
  const auto wahl =
      co_await ungespeichertFragen({.titel = tr("Änderungen speichern?"),
                                    .text = tr("{0} wurde geändert und noch nicht gespeichert.", {_a.nennen(tab)}),
                                    .verwerfenText = std::move(ohne)});
  if (wahl == UngespeichertWahl::speichern) co_await _a.alleSpeichern({tab});
  // Pending redactions alone don't count as given up, since saving leaves them out of the file. If
  // the save succeeded or only those remain, this is false and the result is true; if other
  // changes are still unsaved, it is true and the file is not passed on. Choosing to go on without
  // saving skips this test, but the page must still be shown in either case.
  const bool aufgegeben = b.ungespeichert() && !b.nurSchwaerzungenOffen();
  co_return gezeigt() &&
      (wahl == UngespeichertWahl::verwerfen || (wahl == UngespeichertWahl::speichern && !aufgegeben));
}

Aufgabe<> ArbeitsbereichSeite::inPapierkorb(Tab tab) {
  co_await _a.eingabenUebernehmen({tab});
  PdfBearbeitung& b = *tab->bearbeitung;
  _a.nachVorn(b);
  // The question is put together from the state after pending input was taken over. The loss of
  // unsaved changes and a change by another program can both be mentioned in it.
  std::string frage = b.ungespeichert()
                          ? tr("{0} wird in den Papierkorb verschoben und der Tab geschlossen. Die "
                               "ungespeicherten Änderungen gehen verloren.",
                               {b.name})
                          : tr("{0} wird in den Papierkorb verschoben und der Tab geschlossen.", {b.name});
  if (co_await b.dateilage() == Dateilage::veraendert)
    frage += "\n" + tr("{0} wurde inzwischen von einem anderen Programm geändert.", {b.name});
  if (!co_await bestaetigen(frage, tr("In den Papierkorb werfen?"), tr("In den Papierkorb"))) co_return;
  // A save that is still running could otherwise write the file anew after it went to the trash.
  co_await _a.speichernAbwarten({tab});
  if (!gezeigt()) co_return;
  // Copied after the wait, when the path is final, and kept for the clean-up that follows the
  // removal of the tab.
  const std::string pfad = *b.pfad;
  // On failure the tab, its changes and the list of closed paths stay as they are.
  if (!co_await DateiAktionen::inPapierkorb(pfad)) {
    meldungZeigen(tr("Datei ließ sich nicht in den Papierkorb werfen"), {.fehler = true});
    co_return;
  }
  // The loss was agreed to above, so the document counts as saved before its tab is removed.
  b.alsGespeichertMerken();
  _a.entfernen(tab);
  // Comes after entfernen(), so that a path noted while closing is removed too. Otherwise
  // reopening a closed tab could point to a file that now lies in the trash.
  std::erase(_a.geschlossenePfade, pfad);
  meldungZeigen(tr("{0} liegt im Papierkorb", {b.name}));
}

}  // namespace ostrel
