/*
 * Connects the speech player _vorlesen with the editor: what is read, in which language, and the
 * bar that controls it. The command picks the selection or the current page, and both ways end in
 * lesen, which starts the player. Reading by page hands over a function instead of text, so that
 * later pages are prepared only when asked for. The player reports back through beiSeite, which
 * turns the page, and through the subscription, which has the editor rebuilt.
 */
#include "widgets/ansicht/vorlese_leiste.h"

#include <cmath>

#include "data/export/word_export.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "widgets/kern/anzeige_dokument.h"

namespace ostrel {

// Both callbacks hold a bare this and stay in place until ende removes them.
void VorleseTeil::start() {
  _vorlesen->beiSeite = [this](int seite) {
    // The view follows the voice only in reading mode, so the page isn't pulled away during other
    // work. If the page is already current there is no jump, which would lose the place within it.
    if (e->gezeigt() && e->ansicht.modus == EditorModus::lesen && e->seitenIndex() != seite)
      e->betrachter.gehZuSeite(seite);
  };
  _abo = _vorlesen->hoeren([this] { e->neu(); });
}

// The callbacks go first, so that stopping can no longer reach this object through them. The stop
// itself is started and not waited for, as ende cannot wait.
void VorleseTeil::ende() {
  _abo.reset();
  _vorlesen->beiSeite = nullptr;
  starten(_vorlesen->stoppen());
}

// A language set in the document goes before that of the program, as the text may be in another
// language than the menus.
std::string VorleseTeil::sprache() const {
  const std::string& s = e->bearbeitung->lesehilfe().sprache;
  return s.empty() ? Sprache::aktiv() : s;
}

// stuecke is what is read first, mehr supplies what follows. An exception while starting or
// waiting ends here as a message to the user, so callers need no handling of their own.
Aufgabe<> VorleseTeil::lesen(std::vector<LeseStueck> stuecke, std::function<Aufgabe<std::vector<LeseStueck>>()> mehr) {
  try {
    co_await _vorlesen->beginnen(std::move(stuecke), sprache(), std::move(mehr));
  } catch (const std::exception&) {
    e->meldung(tr("Auf diesem Gerät gibt es keine Sprachausgabe"));
  }
}

// Starts with no pieces at all, so even the first page comes through the function. The language is
// settled once at the start and stays the same for the later pages.
Aufgabe<> VorleseTeil::seiteVorlesen() {
  // Shared, so the position survives from one call to the next, even if the function is copied.
  const auto seite = std::make_shared<int>(e->seitenIndex());
  return lesen({}, [seite, editor = e, sprache = sprache()]() -> Aufgabe<std::vector<LeseStueck>> {
    while (editor->gezeigt()) {
      const auto& seiten = editor->anzeige->seiten();
      // Counts on before the page is read, so the next call begins behind it. Started at index 8
      // of 10 pages, the calls take 8 and 9, and the one after that leaves the loop at 10.
      const int i = (*seite)++;
      if (i >= int(seiten.size())) break;
      auto stuecke = leseStuecke(i, co_await absatzweise(seiten[size_t(i)], sprache), sprache);
      // A page without readable text is skipped at once; an empty list would look the same as the
      // end of the document.
      if (!stuecke.empty()) co_return stuecke;
    }
    co_return std::vector<LeseStueck>{};
  });
}

// Reads the selection only, with no function for more text. The check comes after both waits,
// since the editor may have gone during them; a selection of nothing but spaces is not read.
Aufgabe<> VorleseTeil::auswahlVorlesen() {
  const auto auswahl = co_await e->betrachter.auswahl();
  const std::string text = co_await e->betrachter.auswahlText();
  if (!e->gezeigt() || getrimmt(text).empty()) co_return;
  // pageNumber counts from 1, the pieces from 0. A selection across several pages is passed on as
  // one text under the page where it begins.
  co_await lesen(
      leseStuecke(auswahl.empty() ? e->seitenIndex() : auswahl.front().pageText->pageNumber - 1, text, sprache()));
}

std::vector<Befehl> VorleseTeil::befehle() {
  return {{.id = "vorlesen",
           .symbol = "vorlesen",
           .titel = trSpaeter("Vorlesen"),
           .aktion = [this] { return e->betrachter.auswahlDa() ? auswahlVorlesen() : seiteVorlesen(); },
           .nurLesen = true,
           .auchBeschaeftigt = true}};
}

// Gives a bar only for its own place and only while the player is running; it therefore appears
// and goes with the rebuilds that the subscription in start sets off.
Knoten VorleseTeil::bauen(EditorPlatz platz) {
  if (platz != EditorPlatz::vorleseleiste || !_vorlesen->laeuft()) return nullptr;
  // The callbacks below hold this copy and not the VorleseTeil itself.
  const auto v = _vorlesen;
  const auto knopf = [](const char* schluessel, const char* symbol, std::string hinweis, Rueckruf<> bei) {
    return SymbolKnopf({.symbol = symbol, .hinweis = std::move(hinweis), .bei = std::move(bei)}).als(schluessel);
  };
  // Turns a share into whole percent for the slider's text: 0.75 becomes 75. The pattern is kept
  // as a view, so it has to be a literal or other text that outlives the slider.
  const auto prozent = [](std::string_view muster) {
    return [muster](double wert) { return tr(muster, {std::to_string(std::lround(wert * 100))}); };
  };
  // One button serves both states: its symbol and hint name what a press will do, not what is
  // going on now.
  const bool pause = v->pausiert();
  return Umbruch({Symbol("vorlesen"), v->seite() ? Text(tr("Seite {0}", {std::to_string(*v->seite() + 1)})) : Knoten(),
                  knopf("vorlesen_zurueck", "klappe_links", tr("Zurück"), [v] { return v->springen(-1); }),
                  knopf("vorlesen_pause", pause ? "abspielen" : "pause", pause ? tr("Weiterlesen") : tr("Anhalten"),
                        [v] { return v->pauseUmschalten(); }),
                  knopf("vorlesen_vor", "klappe_rechts", tr("Vorwärts"), [v] { return v->springen(1); }),
                  knopf("vorlesen_ende", "stopp", tr("Vorlesen beenden"), [v] { return v->stoppen(); }),
                  Zeile({Symbol("tempo"), Schieber({.wert = v->tempo(),
                                                    .min = 0.5,
                                                    .max = 2,
                                                    .schritt = 0.25,
                                                    .beiEnde = [v](double t) { return v->einstellen(t, {}); },
                                                    .text = prozent(trSpaeter("Tempo {0} %"))})
                                              .als("vorlesen_tempo")
                                              .groesse(220, -1)}),
                  Zeile({Symbol("lautsprecher"), Schieber({.wert = v->lautstaerke(),
                                                           .min = 0,
                                                           .max = 1,
                                                           .schritt = 0.1,
                                                           .beiEnde = [v](double l) { return v->einstellen({}, l); },
                                                           .text = prozent(trSpaeter("Lautstärke {0} %"))})
                                                     .als("vorlesen_lautstaerke")
                                                     .groesse(220, -1)})})
      .rand(12, 4)
      .klasse("linie_unten")
      .als("vorlese_leiste");
}

}  // namespace ostrel
