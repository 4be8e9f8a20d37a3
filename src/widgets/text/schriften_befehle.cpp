/*
 * Lists the fonts of a document and replaces the chosen ones after asking in a dialog. ersetzen
 * reads the fonts, passes them to SchriftenDialog, and gets back a map from old font name to
 * replacement id. That map goes unchanged to schriftenErsetzen, whose counts make up the closing
 * message. The dialog keeps the choices as its state and rebuilds itself on each change, so the
 * lists and the confirming button follow the map.
 */
#include "widgets/text/schriften_befehle.h"

#include <algorithm>
#include <array>

#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"

namespace ostrel {
namespace {

// The ids are handed to schriftenErsetzen as they stand, and "eigene" is also written out in the
// dialog's button for embedding. An empty id isn't available here, since it means "unchanged" in
// the dialog. The titles are merely marked for translation and get translated when a row is built.
constexpr std::array<std::pair<const char*, std::string_view>, 8> ERSATZ{
    {{"eigene", trSpaeter("Gleiche Schrift vom System (einbetten)")},
     {"arial", trSpaeter("Arial (eingebettet)")},
     {"timesnewroman", trSpaeter("Times New Roman (eingebettet)")},
     {"couriernew", trSpaeter("Courier New (eingebettet)")},
     {"calibri", trSpaeter("Calibri (eingebettet)")},
     {"helvetica", trSpaeter("Helvetica (Standardschrift, nicht eingebettet)")},
     {"times", trSpaeter("Times (Standardschrift, nicht eingebettet)")},
     {"courier", trSpaeter("Courier (Standardschrift, nicht eingebettet)")}}};

using Schriftwunsch = std::map<std::string, std::string>;  // by the name of the old font

// "1-3, 7, 9 …"
std::string seitenText(const std::vector<int>& seiten) {
  // Limits the number of pieces, not of pages: a run such as 1-300 counts as one. For 1, 3, 5, 7,
  // 9, 11, 13 the seventh piece is replaced by the dots.
  constexpr int hoechstens = 6;
  std::string aus;
  int stuecke = 0;
  for (size_t i = 0; i < seiten.size();) {
    if (stuecke++ == hoechstens) return aus + " …";
    // Runs are found by comparing neighbours, so the pages should come in ascending order. From 1,
    // 2, 3, 7 the first pass stops at 3 and writes "1-3"; the next starts at 7 and writes it
    // without a dash.
    size_t bis = i;
    while (bis + 1 < seiten.size() && seiten[bis + 1] == seiten[bis] + 1) ++bis;
    if (!aus.empty()) aus += ", ";
    aus += std::to_string(seiten[i]);
    if (bis > i) aus += "-" + std::to_string(seiten[bis]);
    i = bis + 1;
  }
  return aus;
}

// What the dialog is given: the fonts to show, and the exit through which it returns the map or
// cancels.
struct Eingaben {
  std::vector<SchriftEintrag> schriften;
  Ausgang<Schriftwunsch> aus;
};
class SchriftenDialog : public ZustandMit<Eingaben> {
  // Holds real replacements only. A font left unchanged has no entry, so an empty map means there
  // is nothing to do.
  Schriftwunsch _wahl;

  // Changes the map inside neuBauen, so that the selection shown and the state of the confirming
  // button are built from the new content. Going back to "unchanged" removes the entry instead of
  // storing an empty id.
  void waehlen(const std::string& name, const std::string& ersatz) {
    neuBauen([&] {
      if (ersatz.empty()) {
        _wahl.erase(name);
      } else {
        _wahl[name] = ersatz;
      }
    });
  }

  Knoten zeile(const SchriftEintrag& s) {
    // The empty value stands for "unchanged"; it is the one waehlen treats as a removal and the
    // one shown for a font without an entry.
    std::vector<Wahl> werte{{.wert = "", .text = tr("unverändert")}};
    for (const auto& [id, titel] : ERSATZ) werte.push_back({.wert = id, .text = tr(titel)});
    const auto jetzt = _wahl.find(s.name);
    return Kachel({.titel = s.name,
                   .unter = (s.eingebettet ? tr("eingebettet") : tr("nicht eingebettet")) + " · " +
                            tr("{0} Textobjekte", {std::to_string(s.anzahl)}) + " · " +
                            tr("Seiten {0}", {seitenText(s.seiten)}),
                   .dahinter = {Auswahl({.werte = std::move(werte),
                                         .wert = jetzt == _wahl.end() ? "" : jetzt->second,
                                         .bei = [this, name = s.name](std::string wert) { waehlen(name, wert); },
                                         .klein = true})
                                    .groesse(220, -1)
                                    .als("schrift_" + s.name)}})
        .als("schriftzeile_" + s.name);
  }

  Knoten bauen() override {
    // Copied, because the button handlers run after this method has returned.
    const auto aus = ein().aus;
    const auto& alle = ein().schriften;
    // The button for embedding everything appears only if at least one font isn't embedded yet.
    const bool fremde = std::ranges::any_of(alle, [](const SchriftEintrag& s) { return !s.eingebettet; });
    return DialogRahmen(
        {.titel = tr("Schriften ersetzen und einbetten"),
         .inhalt =
             Spalte({Text(tr("Text wird an gleicher Stelle mit der neuen Schrift gesetzt. Abstände innerhalb einer "
                             "Zeile können sich ändern. Rückgängig machbar."),
                          {.umbruch = true})
                         .klasse("klein"),
                     fremde ? Knopf({.text = tr("Alle nicht eingebetteten einbetten"),
                                     .bei =
                                         [this] {
                                           // Overwrites choices already made for fonts that aren't
                                           // embedded; choices for embedded ones stay. Nothing is
                                           // replaced in the document until the dialog is
                                           // confirmed.
                                           for (const SchriftEintrag& s : ein().schriften)
                                             if (!s.eingebettet) waehlen(s.name, "eigene");
                                         },
                                     .stil = KnopfStil::umrandet})
                                  .als("schriften_einbetten")
                                  .links()
                            : Knoten(),
                     Spalte(jedes(alle, [this](const SchriftEintrag& s) { return zeile(s); }))},
                    10),
         .knoepfe = {Knopf({.text = tr("Abbrechen"), .bei = [aus] { aus.abbrechen(); }}).als("abbrechen"),
                     Knopf({.text = tr("Ersetzen"), .bei = [this, aus] { aus(_wahl); }, .stil = KnopfStil::gefuellt})
                         .als("schriften_ok")
                         .aktiv(!_wahl.empty())},
         .breite = 620,
         .symbol = "schriften"});
  }
};

}  // namespace

// Titles are marked with trSpaeter, while the hints call tr inside a function and so are
// translated when they are asked for.
std::vector<Befehl> SchriftenBefehle::befehle() {
  return {{.id = "schriften",
           .symbol = "schriften",
           .titel = trSpaeter("Schriften ersetzen und einbetten …"),
           .aktion = [this] { return ersetzen(); },
           .hinweis = [] { return tr("Schriften des Dokuments anzeigen und tauschen"); }},
          {.id = "ocr",
           .symbol = "texterkennung",
           .titel = trSpaeter("Text erkennen (OCR)"),
           .aktion = [this] { e->meldung(tr("Texterkennung gibt es auf diesem Gerät nicht")); },
           .hinweis = [] { return tr("Für Seiten ohne Text, z. B. Scans"); },
           .aktiv = [] { return false; }}};  // no recogniser on this system
}

// Reads, asks, then changes. After each wait it stops if the step failed or the editor is no
// longer shown.
Aufgabe<> SchriftenBefehle::ersetzen() {
  if (!e->darfAendern()) co_return;
  // Declared outside because the task below fills it by reference; the coroutine waits for that
  // task, so the variable outlives it.
  std::vector<SchriftEintrag> schriften;
  const bool gelesen =
      co_await e->ausfuehren([&]() -> Aufgabe<> { schriften = co_await e->bearbeitung->schriftenLesen(); }, true);
  if (!gelesen || !e->gezeigt()) co_return;
  if (schriften.empty()) co_return e->meldung(tr("Das PDF enthält keinen Text mit Schriften"));
  // The dialog gets its own copy of the list.
  const auto wahl = co_await dialogZeigen<Schriftwunsch>([schriften](Ausgang<Schriftwunsch> aus) {
    return teil<SchriftenDialog>({schriften, aus});
  });
  // Cancelling gives no map at all. An empty map is turned away too, so no change is started
  // without a replacement.
  if (!wahl || wahl->empty() || !e->gezeigt()) co_return;
  SchriftErgebnis ergebnis;
  // Runs through aendernMit rather than ausfuehren, as this step alters the document while the
  // first one just reads it.
  const bool gut =
      co_await e->aendernMit([&]() -> Aufgabe<> { ergebnis = co_await e->bearbeitung->schriftenErsetzen(*wahl); });
  if (!gut || !e->gezeigt()) co_return;
  const std::string neu = std::to_string(ergebnis.ersetzt);
  // A missing font takes precedence as the reason given, even if characters were missing as well.
  // With 12 replaced, 3 skipped and ohneSchrift not set, the message names 12 and 3 and blames
  // missing characters; with none skipped it gives the 12 alone.
  e->meldung(ergebnis.ohneSchrift
                 ? tr("{0} Textobjekte neu gesetzt, {1} übersprungen (Schrift fehlt auf diesem Computer)",
                      {neu, std::to_string(ergebnis.uebersprungen)})
             : ergebnis.uebersprungen > 0
                 ? tr("{0} Textobjekte neu gesetzt, {1} übersprungen (Zeichen fehlen in der neuen Schrift)",
                      {neu, std::to_string(ergebnis.uebersprungen)})
                 : tr("{0} Textobjekte neu gesetzt", {neu}));
}

}  // namespace ostrel
