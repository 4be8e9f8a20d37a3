/*
 * Builds the start page and the panel of actions inside it. On opening, the page first deals with
 * the command line after a picture has been drawn: it either feeds files to a collector for
 * merging or opens the one named document. Until that is done the panel may be replaced by an
 * empty placeholder. The panel is also available on its own through StartAuswahl and rebuilds
 * itself when settings, workspace or error log report a change. User actions run as coroutines
 * that receive the state as their caller, so after a wait the code checks whether the page is
 * still shown before touching it.
 */
#include "screens/startseite.h"

#include "app/app_dienste.h"
#include "data/plattform/datei_aktionen.h"
#include "data/plattform/einstellungen.h"
#include "data/plattform/protokoll.h"
#include "grund/datei.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/navigator.h"
#include "screens/datei_ablage.h"
#include "screens/neue_dokumente.h"
#include "screens/oeffnen.h"
#include "screens/rechtliches_seite.h"
#include "screens/scan_seite.h"
#include "screens/zusammenfuehren_sammler.h"
#include "ui/logo.h"
#include "ui/update_hinweis.h"
#include "widgets/ansicht/einstellungen_dialog.h"
#include "widgets/schutz/stapel_dialog.h"

namespace ostrel {
namespace {

struct AuswahlEingaben {
  Knoten zusatz;
};

class StartAuswahlZustand : public ZustandMit<AuswahlEingaben> {
  AppDienste _dienste = AppDienste::von();
  std::vector<Abo> _abos;

  void start() override {
    // These are the three sources bauen() reads: settings for session and recent files, the
    // workspace for open documents, and the error log for its button. Dropping one would leave
    // that part of the panel stale until something else rebuilds it.
    _abos = {_dienste.einstellungen.hoeren([this] { neuBauen(); }),
             _dienste.arbeitsbereich.hoeren([this] { neuBauen(); }), FehlerProtokoll::hoeren([this] { neuBauen(); })};
  }

  Knoten aktion(const char* schluessel, const char* symbol, const std::string& text, KnopfStil stil,
                Aufgabe<> (*tun)(Aufrufer)) {
    // The button calls tun with this state as the caller. Because tun is a plain function pointer,
    // only free functions and lambdas without captures fit; anything needed from the state has to
    // come through the Aufrufer.
    return Knopf({.text = text, .symbol = symbol, .bei = [this, tun] { return tun(shared_from_this()); }, .stil = stil})
        .als(schluessel);
  }

  Aufgabe<> protokollSpeichern() {
    try {
      const auto pfad =
          co_await dateiSpeichern({.titel = tr("Fehlerprotokoll speichern"), .name = "Ostrel-Fehlerprotokoll.txt"});
      // No path means no file was chosen, which ends quietly without a message. A DateiFehler
      // thrown while choosing or writing ends in the handler below; other exceptions pass on to
      // whoever runs the task.
      if (!pfad) co_return;
      co_await dateiUeberschreiben(*pfad, Bytes(FehlerProtokoll::inhalt()));
      meldungZeigen(tr("Fehlerprotokoll gespeichert. Bitte per Mail an den Support senden."));
    } catch (const DateiFehler&) {
      meldungZeigen(fehlerText());
    }
  }

  // The path is taken by value because the coroutine waits before using it again, and the list
  // entry it came from can be removed meanwhile. A path that can't be opened is reported and then
  // dropped from the recent files.
  Aufgabe<> zuletztOeffnen(std::string pfad) {
    if (co_await vielleichtOeffenbar(pfad)) co_return co_await dateiOeffnen(shared_from_this(), pfad);
    meldungZeigen(tr("{0} gibt es nicht mehr", {pfad}));
    _dienste.einstellungen.vergessen(pfad);
  }

  Knoten sitzung() {
    const size_t anzahl = _dienste.einstellungen.sitzung.size();
    // The offer appears only while no document is open. With 3 stored paths and an empty workspace
    // the button reads "(3 PDFs)"; as soon as one document is open, nullptr takes its place.
    if (anzahl == 0 || !_dienste.arbeitsbereich.dokumente.empty()) return nullptr;
    return Knopf({.text = tr("Letzte Sitzung wiederherstellen ({0} PDFs)", {std::to_string(anzahl)}),
                  .symbol = "wiederherstellen",
                  .bei = [this] { return alleOeffnen(shared_from_this(), _dienste.einstellungen.sitzung); },
                  .stil = KnopfStil::getoent})
        .als("sitzung_wiederherstellen")
        .mitte();
  }

  Knoten zuletzt() {
    const auto& pfade = _dienste.einstellungen.zuletzt;
    if (pfade.empty()) return nullptr;
    // Each closure copies pfad instead of keeping the reference, since the list can change between
    // building the row and the click. The index goes into the key, so a key names a position in
    // the list and not a particular file.
    const auto zeile = [this](const std::string& pfad, int i) {
      return Kachel({.titel = DateiAktionen::dateiname(pfad),
                     .unter = pfad,
                     .symbol = "pdf",
                     .bei = [this, pfad] { return zuletztOeffnen(pfad); },
                     .dahinter = {SymbolKnopf({.symbol = "schliessen",
                                               .hinweis = tr("Aus der Liste entfernen"),
                                               .bei = [this, pfad] { _dienste.einstellungen.vergessen(pfad); },
                                               .groesse = 18})
                                      .als("vergessen")},
                     .dicht = true})
          .als("zuletzt_" + std::to_string(i));
    };
    return Spalte({Text(tr("Zuletzt geöffnet")).klasse("untertitel"), jedes(pfade, zeile)}, 2).als("zuletzt");
  }

  Knoten bauen() override {
    // An empty Knoten stands for the missing button, just as sitzung() and zuletzt() return
    // nullptr, so the lists of children below can contain empty entries.
    const Knoten protokoll = !FehlerProtokoll::vorhanden() ? Knoten()
                                                           : Knopf({.text = tr("Fehlerprotokoll speichern"),
                                                                    .symbol = "fehlerbericht",
                                                                    .bei = [this] { return protokollSpeichern(); }})
                                                                 .als("fehlerprotokoll");
    const Knoten kleine = Umbruch({Knopf({.text = tr("Einstellungen"),
                                          .symbol = "einstellungen",
                                          .bei = [] { return einstellungenZeigen(); }})
                                       .als("einstellungen"),
                                   protokoll,
                                   Knopf({.text = tr("Impressum · Datenschutz"),
                                          .symbol = "info",
                                          .bei = [] { return RechtlichesSeite::zeigen(); }})
                                       .als("rechtliches")})
                              .mitte();
    return Rollen(
               Begrenzt(
                   Spalte({Logo(),
                           Umbruch({aktion("pdf_oeffnen", "oeffnen", tr("PDF öffnen"), KnopfStil::gefuellt, pdfOeffnen),
                                    aktion("scannen", "scannen", tr("Scannen"), KnopfStil::getoent, scannen),
                                    aktion("pdfs_zusammenfuehren", "zusammenfuehren", tr("PDFs zusammenführen"),
                                           KnopfStil::umrandet, pdfsZusammenfuehren),
                                    aktion("pdf_aus_bildern", "bilder", tr("PDF aus Bildern"), KnopfStil::umrandet,
                                           bilderOeffnen),
                                    aktion("pdf_aus_text", "dokument_text", tr("PDF aus Text"), KnopfStil::umrandet,
                                           textAlsPdfOeffnen),
                                    aktion("leeres_pdf", "seite_leer", tr("Leeres PDF"), KnopfStil::umrandet,
                                           leeresOeffnen),
                                    aktion("stapel", "stapel", tr("Stapelverarbeitung"), KnopfStil::umrandet,
                                           [](Aufrufer) { return stapelStarten(); })})
                               .mitte(),
                           kleine, ein().zusatz, sitzung(), zuletzt(), UpdateHinweis()},
                          20)
                       .rand(24, 32),
                   720))
        .voll()
        .klasse("flaeche");
  }
};

struct StartEingaben {
  std::vector<std::string> argumente;
};

class StartseiteZustand : public ZustandMit<StartEingaben> {
  // The collector hands over its files through this callback. Merging starts only while the page
  // is shown; otherwise the files are dropped here.
  ZusammenfuehrenSammler _sammler{[this](std::vector<DateiInhalt> dateien) {
    if (gezeigt()) starten(dateienZusammenfuehren(shared_from_this(), std::move(dateien)));
  }};

  bool _verdeckt = vorausBereit();  // by a document, before anybody sees this page: built when that closes

  void start() override {
    // Opening waits until after a picture, so reading files doesn't delay it. The captured shared
    // pointer keeps the state alive until the callback has run; this alone would not.
    nachBild([selbst = shared_from_this(), this] { starten(beginnen()); });
  }

  Aufgabe<> beginnen() {
    co_await argumenteOeffnen();
    // The flag is cleared only after the arguments are dealt with, so the panel is first built
    // when the document no longer covers it. If the page has gone by then, nothing is rebuilt.
    if (gezeigt()) neuBauen([&] { _verdeckt = false; });
  }

  Aufgabe<> argumenteOeffnen() {
    // Arguments for merging take precedence and end the method here. The files go to the collector
    // in the order they were read, and gelesen() follows once the last one is in.
    if (const auto pfade = zusammenfuehrenArgumente(ein().argumente)) {
      for (DateiInhalt& datei : co_await pdfsVonPfaden(*pfade)) _sammler.hinzufuegen(std::move(datei));
      _sammler.gelesen();
      co_return;
    }
    const auto pfad = genanntesDokument(ein().argumente);
    std::vector<std::string> davor;  // the next one opens in place of these
    // With the arguments "-x", "a.pdf", "b.pdf" and "b.pdf" as the named document, davor ends up
    // with "a.pdf": the dash skips the first and the break stops at the third. Without a named
    // document the comparison is never true, so every argument without a dash is listed.
    for (const std::string& a : ein().argumente) {
      if (a == pfad) break;
      if (!a.starts_with('-')) davor.push_back(DateiAktionen::dateiname(a));
    }
    unlesbareMelden(davor);
    if (pfad) co_await dateiOeffnen(shared_from_this(), *pfad);
  }

  Knoten bauen() override {
    // The drop area gets a weak pointer, so it doesn't keep this state alive. The key handler
    // starts its coroutine and returns at once, with true for the two shortcuts handled here and
    // false for other keys.
    return DateiAblage(_verdeckt ? Abstand() : StartAuswahl(), weak_from_this()).tasten([this](const Taste& t) {
      if (t.ist("Strg+O"))
        starten(pdfOeffnen(shared_from_this()));
      else if (t.ist("Strg+Umschalt+T"))
        starten(geschlossenesOeffnen(shared_from_this()));
      else
        return false;
      return true;
    });
  }
};

}  // namespace

Knoten Startseite(std::vector<std::string> argumente) { return teil<StartseiteZustand>({std::move(argumente)}); }
Knoten StartAuswahl(Knoten zusatz) { return teil<StartAuswahlZustand>({std::move(zusatz)}); }

}  // namespace ostrel
