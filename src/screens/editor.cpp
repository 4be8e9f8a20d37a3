// The screen of one open document: title bar, tool bar, pages with their panels, status bar.
#include "screens/editor.h"

#include "data/plattform/einstellungen.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/kontextmenue.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/tastatur.h"
#include "screens/editor_flaeche.h"
#include "screens/editor_teile.h"
#include "ui/einklappbare_leiste.h"
#include "widgets/anmerkungsebene/felder.h"
#include "widgets/ansicht/statusleiste.h"
#include "widgets/ausgabe/speicher_befehle.h"
#include "widgets/text/editor_suche.h"

namespace ostrel {
namespace {

constexpr int TITEL_HOEHE = 48;
constexpr int BILDER_WEG_MS = 20'000;  // hidden this long, a tab gives back the memory of its page pictures

// Set by an editor that starts active or becomes active, and not cleared when one is hidden or
// closed. It is weak, so it keeps no closed document alive, and vordererEditor() checks gezeigt()
// before it hands the context out.
std::weak_ptr<EditorKontext> vorn;

// Each instance owns one EditorKontext and arranges what the context's parts offer through
// platz(). Commands from the buttons and calls from the workspace both end at that context, and
// its callback leads back to neuBauen(), so a change of the view is seen at the next build.
class PdfEditorZustand : public ZustandMit<EditorEingaben> {
  EditorPtr _e;
  Abo _einstellungen;
  int _bilderWeg = 0;

  // ---------------------------------------------------------------- life

  void start() override {
    // The context has to exist before its parts, since each of them gets it in its constructor.
    // beginnen() then receives the finished list together with the callback that rebuilds this
    // screen.
    _e = std::make_shared<EditorKontext>(ein().bearbeitung, ein().beiAenderung);
    _e->beginnen(editorTeile(_e), [this] { neuBauen(); });
    // Documents that were put together begin with their pages in view.
    if (!ein().ansicht && _e->platz(EditorPlatz::seitenraster)) _e->ansicht.modus = EditorModus::seiten;
    _einstellungen = Einstellungen::instanz().hoeren([this] { neuBauen(); });
    // aktionen() looks up SpeicherBefehle among the parts, so it can run only after beginnen() has
    // received them.
    ein().anmelden(aktionen());
    if (ein().aktiv) vorn = _e;
    Fenster::nachErstemBild(*this);
  }

  void ende() override {
    // The timer's callback uses a bare this, so it has to be cancelled before this state goes
    // away. The actions are withdrawn before the context ends, so that the workspace does not
    // start new calls on it.
    Schleife::instanz().weg(_bilderWeg);
    _einstellungen.reset();
    ein().anmelden(std::nullopt);
    _e->enden();
  }

  void eingabenGeaendert(const EditorEingaben& alt) override {
    if (alt.aktiv == ein().aktiv) return;
    // Both directions drop the old timer first. A tab that is left and shown again after 10
    // seconds therefore keeps its page pictures, and leaving it once more starts the full 20
    // seconds anew.
    Schleife::instanz().weg(std::exchange(_bilderWeg, 0));
    if (ein().aktiv) {
      vorn = _e;
      // The callback owns the context and asks again whether it is in front, because the tab may
      // have been switched or closed before it runs. An open layer or an active text field keeps
      // the keys.
      nachBild([e = _e] {  // what had the keys is hidden with the other document
        const bool frei = e->gezeigt() && e == vordererEditor() && !ebeneOffen();
        if (frei && !Tastatur::instanz().textfeldAktiv()) e->betrachter.fokusNehmen();
      });
      return;
    }
    _bilderWeg = Schleife::instanz().in(BILDER_WEG_MS, [this] {
      _e->betrachter.bilderVerwerfen();
      _e->zweiter.bilderVerwerfen();
    });
  }

  // ---------------------------------------------------------------- what the workspace calls

  EditorAktionen aktionen() {
    // The closures share ownership of the context, so a call that is under way can finish even if
    // this state has ended. For that case the saving and the reading of notices ask gezeigt().
    const EditorPtr e = _e;
    EditorAktionen a;
    a.befehlen = [e](std::string_view id) { return e->befehlen(id); };
    // An id that no command has counts as not allowed.
    a.befehlErlaubt = [e](std::string_view id) {
      const Befehl* b = e->befehl(id);
      return b && e->erlaubt(*b);
    };
    a.geste = [e](Geste geste) { return e->geste(geste); };
    a.schieben = [e](double dx, double dy) {
      // The loop runs over a copy of the list, so it stays valid if the parts change during a
      // call. The first part that returns true has used the movement, and the rest are not asked.
      for (const auto& t : std::vector(e->teile()))
        if (t->schieben(dx, dy)) return true;
      return false;
    };
    const auto speicher = e->teil<SpeicherBefehle>();
    a.speichern = [e, speicher]() -> Aufgabe<bool> {
      co_await e->frei();  // an export may still be running
      // The document may have been closed during the wait above. Then the result is false and
      // nothing is saved.
      co_return e->gezeigt() && co_await speicher->speichern();
    };
    a.hinweiseLesen = [e, speicher]() -> Aufgabe<bool> {
      // A rejected field entry comes before all other notices: the editor is brought to the front
      // and the answer is true without asking speicher.
      if (e->gezeigt() && e->teil<AnmerkungsTeil>()->ebene->teil<FelderTeil>()->abgelehntes()) {
        e->nachVorn();
        co_return true;
      }
      co_return co_await speicher->hinweiseLesen();
    };
    a.eingabeUebernehmen = [e]() -> Aufgabe<> {
      // The parts are awaited one after the other. The copied list shares ownership of them, so
      // each stays alive while its turn is suspended.
      for (const auto& t : std::vector(e->teile())) co_await t->eingabeUebernehmen();
    };
    return a;
  }

  // ---------------------------------------------------------------- title bar

  Kinder titelKnoepfe() {
    if (!Fenster::erschienen()) return {};  // the first page is there sooner
    EditorKontext& e = *_e;
    const PdfBearbeitung& b = *e.bearbeitung;
    const bool lesen = e.ansicht.modus == EditorModus::lesen, frei = !e.beschaeftigt();
    const auto knopf = [](const char* schluessel, const char* symbol, std::string hinweis, Rueckruf<> bei,
                          bool aktiv = true, bool gewaehlt = false) {
      return SymbolKnopf({.symbol = symbol, .hinweis = std::move(hinweis), .bei = std::move(bei), .gewaehlt = gewaehlt})
          .als(schluessel)
          .aktiv(aktiv);
    };
    // The parts decide which buttons there are: without a page grid the mode button is left out,
    // and the side bar button needs both the reading mode and a side bar.
    const bool raster = bool(e.platz(EditorPlatz::seitenraster));
    const bool leiste = bool(e.platz(EditorPlatz::seitenleiste));
    const auto suche = e.teil<EditorSuche>();
    const bool schreibt = e.gewiss<AnmerkungsTeil>()->ebene->offen();  // undo takes back a word or a point there
    return {
        lesen && leiste ? knopf(
                              "seitenleiste", "seitenleiste", tr("Seitenleiste"), [&e] { e.seitenleisteUmschalten(); },
                              true, e.ansicht.seitenleiste() && !e.ansicht.lesemodus)
                        : Knoten(),
        knopf(
            "rueckgaengig", "rueckgaengig", mitKuerzel(tr("Rückgängig"), "Z"), [&e] { e.befehlen("rueckgaengig"); },
            frei && (e.kannRueckgaengig() || schreibt)),
        knopf(
            "wiederholen", "wiederholen", mitKuerzel(tr("Wiederholen"), "Y"), [&e] { e.befehlen("wiederholen"); },
            frei && (e.kannWiederholen() || schreibt)),
        raster
            ? knopf(
                  "modus_wechseln", lesen ? "seiten" : "dokument_text",
                  lesen ? tr("Seiten bearbeiten") : tr("Leseansicht"),
                  [&e, lesen] { e.neu([&] { e.ansicht.modus = lesen ? EditorModus::seiten : EditorModus::lesen; }); },
                  frei)
            : Knoten(),
        lesen ? knopf(
                    "suche", "suchen", mitKuerzel(tr("Suchen"), "F"),
                    [suche] { suche->offen() ? suche->schliessen() : suche->zeigen(); }, true, suche->offen())
              : Knoten(),
        knopf(
            "speichern", "speichern", b.pfad ? mitKuerzel(tr("Speichern"), "S") : tr("Speichern unter"),
            [&e] { e.befehlen("speichern"); }, e.erlaubt(*e.befehl("speichern"))),
        e.platz(EditorPlatz::hauptmenue)};
  }

  Knoten titelLeiste() {
    const EditorKontext& e = *_e;
    const PdfBearbeitung& b = *e.bearbeitung;
    // A document named plan.pdf with unsaved changes is shown as "plan.pdf *".
    Kinder zeile{Text(b.name + (b.ungespeichert() ? " *" : "")).klasse("untertitel").als("dokumentname").dehnen()};
    zeile.dazu(titelKnoepfe());
    // The progress strip lies over the lower edge of the row instead of below it, so the pages do
    // not move when work begins or ends.
    return Schichten({Zeile(std::move(zeile), 4).rand(14, 0, 8, 0),
                      e.fortschritt() ? Fortschritt(std::nullopt)
                                            .als("fortschritt")
                                            .durchlaessig()
                                            .platz({.links = 0, .rechts = 0, .unten = 0, .hoehe = 4})
                                      : Knoten()})
        .groesse(-1, TITEL_HOEHE)
        .klasse("flaeche")
        .klasse("linie_unten")
        .als("titelleiste");
  }

  // ---------------------------------------------------------------- body

  Knoten werkzeugleiste() {
    EditorKontext& e = *_e;
    Knoten leiste = e.platz(EditorPlatz::werkzeugleiste);
    // Only a narrow view gets the collapsible form. Whether it is open is kept in the context's
    // ansicht, so it outlasts the rebuild that the switch causes.
    if (!leiste || !e.ansicht.schmal) return leiste;
    return EinklappbareLeiste(std::move(leiste), e.ansicht.leisteOffen,
                              [&e] { e.neu([&] { e.ansicht.leisteOffen = !e.ansicht.leisteOffen; }); });
  }

  Knoten leseansicht() {
    EditorKontext& e = *_e;
    // The lesemodus takes away the tool bar and the status bar, while the bars for reading aloud
    // and for searching stay available.
    const bool leisten = !e.ansicht.lesemodus;
    return Spalte({e.platz(EditorPlatz::vorleseleiste), leisten ? werkzeugleiste() : Knoten(),
                   e.platz(EditorPlatz::suchleiste), EditorFlaeche(_e).als("seitenflaeche").hoch(),
                   leisten ? status() : Knoten()})
        .als("leseansicht");
  }

  Knoten status() {
    EditorKontext& e = *_e;
    return Statusleiste({.betrachter = e.betrachter,
                         .seitenzahl = e.bearbeitung->seitenzahl(),
                         .beschriftung =
                             [b = e.bearbeitung](int seite) {
                               // The page count is asked at the time of the call, so an index past
                               // the end, as after pages were deleted, gives no label instead of
                               // reaching beyond the document.
                               return seite < b->seitenzahl() ? b->beschriftungVon(seite) : std::nullopt;
                             },
                         .seiteWaehlen = [&e] { return e.seiteWaehlen(); },
                         .layout = e.ansicht.layout,
                         .layoutWaehlen = [&e](SeitenLayout l) { e.neu([&] { e.ansicht.layout = l; }); },
                         .raster = e.ansicht.raster,
                         .lupe = e.ansicht.lupe,
                         .rasterUmschalten = [&e] { e.neu([&] { e.ansicht.raster = !e.ansicht.raster; }); },
                         .lupeUmschalten = [&e] { e.neu([&] { e.ansicht.lupe = !e.ansicht.lupe; }); }})
        .als("status");
  }

  Knoten bauen() override {
    // A tab that is not awake shows an empty column. Its context and its actions exist all the
    // same, because start() has made them.
    if (!ein().wach) return Spalte({}).voll();
    const bool lesen = _e->ansicht.modus == EditorModus::lesen;
    return Spalte({titelLeiste(),
                   lesen ? leseansicht().hoch() : _e->platz(EditorPlatz::seitenraster).als("seitenraster").hoch(),
                   lesen ? Knoten() : _e->platz(EditorPlatz::seitenrasterLeiste)})
        .voll();
  }
};

}  // namespace

EditorPtr vordererEditor() {
  // Locking first keeps the context alive while gezeigt() is asked and hands the caller a share of
  // it.
  const auto e = vorn.lock();
  return e && e->gezeigt() ? e : nullptr;
}

Knoten PdfEditor(EditorEingaben eingaben) { return teil<PdfEditorZustand>(std::move(eingaben)); }

}  // namespace ostrel
