/*
 * Finds scanners in the network, collects scanned pages and makes a document of them. A scan runs
 * from scannen through verbinden, the sheet with the settings and seitenScannen; the pages that
 * came are then checked, processed and added by anfuegen. Removed pages are only marked, so that
 * undo can bring them back to their place. After nearly every wait the code asks gezeigt(),
 * because the page may have been closed meanwhile. _status says what is going on and blocks a
 * second scan; hatSeiten is shared with the question asked before leaving.
 */
#include "screens/scan_seite.h"

#include <algorithm>
#include <iterator>

#include "data/bilder/jpeg.h"
#include "data/dokument/pdf_bearbeitung.h"
#include "data/plattform/einstellungen.h"
#include "data/plattform/protokoll.h"
#include "data/satz/satz.h"
#include "data/scan/nachbearbeiten.h"
#include "data/scan/neue_pdf.h"
#include "data/scan/scanner_suche.h"
#include "grund/jpeg_kopf.h"
#include "grund/schleife.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/tastatur.h"
#include "screens/scan_blatt.h"
#include "ui/eingabe_fragen.h"
#include "ui/link_oeffnen.h"
#include "ui/rueckfragen.h"

namespace ostrel {
namespace {

using Seiten = std::vector<ScanBild>;

// Width of the reduced image in pixels, and the height at which it is displayed.
constexpr int VORSCHAU_BREIT = 320, VORSCHAU_HOCH = 160;

struct ScanSeiteEingaben {
  Ausgang<Seiten> aus;
  ScanVerwendung verwenden;
  std::shared_ptr<bool> hatSeiten;  // or is getting some: for the question before the page is left
};

// Makes the small image for the overview. A file that cannot be read or is at most 320 wide is
// used as it is. An image of 2480 × 3508 becomes 320 × 452; the lower limit of 1 keeps a very flat
// one from losing its height altogether.
Bytes vorschau(const Bytes& datei) {
  const auto bild = jpegLesen(datei);
  if (!bild || bild->breite <= VORSCHAU_BREIT) return datei;
  const int hoehe = std::max(1, bild->hoehe * VORSCHAU_BREIT / bild->breite);
  const Bildpunkte klein = gemittelt(*bild, VORSCHAU_BREIT, hoehe);
  return jpegSchreiben(klein.pixel.data(), klein.breite, klein.hoehe, klein.kanaele);
}

class ScanSeite : public ZustandMit<ScanSeiteEingaben> {
  // One scanned page. The id stays with it when pages are moved or removed, unlike its position.
  struct Blatt {
    int id;
    ScanBild bild;
    Bytes klein;
    bool weg = false;  // taken out; it keeps its place, for "Rückgängig"
  };
  // In the order of the document, including the pages that were taken out.
  std::vector<Blatt> _blaetter;
  std::vector<NetzScanner> _scanner;
  EsclKlient _klient;
  // Keeps the search alive; ende() resets it, because its callbacks use this page.
  std::shared_ptr<void> _suche;
  bool _suchend = false;
  // Empty means free: otherwise scannen and fertig return at once and their buttons are inactive.
  std::string _status;  // what it is busy with
  // Only counts up, so an id is not given out twice.
  int _letzteId = 0;
  // One step of removal, which can cover several pages, such as all blank ones of a scan.
  struct Entfernt {
    std::vector<int> ids;
    int meldung;  // that offers to bring them back
  };
  std::vector<Entfernt> _entfernt;  // by step
  // Far in the past, so that the first removal is not taken for a double click.
  double _entferntUm = -1e9;

  void start() override { suchen(); }
  void ende() override {
    _suche.reset();
    _klient.schliessen();
    for (const Entfernt& e : _entfernt) meldungSchliessen(e.meldung);  // nothing would come back any more
  }
  void statusSetzen(std::string text) {
    neuBauen([&] { _status = std::move(text); });
  }

  // Scanners found earlier stay in the list when the search starts again; dazu() skips those
  // already there.
  void suchen() {
    neuBauen([&] { _suchend = true; });
    _suche = scannerImNetzSuchen([this](const NetzScanner& s) { neuBauen([&] { dazu(s); }); },
                                 [this] { neuBauen([&] { _suchend = false; }); });
  }
  void dazu(const NetzScanner& s) {
    if (std::ranges::find(_scanner, s) == _scanner.end()) _scanner.push_back(s);
  }

  Aufgabe<> adresseEingeben() {
    const auto adresse = co_await geraeteAdresseErfragen(tr("Scanner per IP-Adresse"), "scanner_adresse", false);
    // The question may have outlived the page, in which case there is nothing left to change.
    if (!adresse || !gezeigt()) co_return;
    std::optional<NetzScanner> scanner;
    // A malformed address leaves `scanner` empty, which is reported below.
    try {
      scanner = NetzScanner::ausAdresse(*adresse);
    } catch (const FormatFehler&) {
    }
    if (!scanner) co_return meldungZeigen(tr("Ungültige Adresse") + ": " + *adresse, {.fehler = true});
    neuBauen([&] { dazu(*scanner); });
    co_await scannen(*scanner);
  }

  // ---------------------------------------------------------------- scanning

  struct Geraet {
    NetzScanner scanner;
    ScannerFaehigkeiten faehigkeiten;
    // Empty when the scanner has no feeder.
    std::optional<std::string> einzug;
  };

  // Asks the scanner what it can do. A failure is shown here and answered with nothing, so callers
  // need no message of their own; the status is cleared either way.
  Aufgabe<std::optional<Geraet>> verbinden(NetzScanner scanner) {
    statusSetzen(tr("Verbinde mit {0} …", {scanner.anzeigeName}));
    std::optional<Geraet> aus;
    try {
      Geraet g{.scanner = scanner, .faehigkeiten = co_await _klient.faehigkeiten(scanner)};
      if (g.faehigkeiten.hatEinzug && gezeigt()) g.einzug = co_await _klient.einzugZustand(scanner);
      aus = g;
    } catch (const std::exception&) {
      if (gezeigt())
        meldungZeigen(tr("{0} nicht erreichbar: {1}", {scanner.anzeigeName, fehlerText()}), {.fehler = true});
    }
    statusSetzen("");
    co_return aus;
  }

  // Adds what happened to `meldungen`; the pages that came are answered in any case.
  Aufgabe<ScanErgebnis> durchgang(Geraet g, ScanWahl wahl, std::string status, std::vector<std::string>& meldungen) {
    // An exception is turned into `abbruch`, so callers have one way to see a failure, whether the
    // client threw it or handed it back together with some pages.
    statusSetzen(std::move(status));
    ScanErgebnis e;
    try {
      e = co_await _klient.scannen(g.scanner, g.faehigkeiten, wahl);
    } catch (...) {
      e.abbruch = std::current_exception();
    }
    if (e.abbruch) meldungen.push_back(fehlerText(e.abbruch));
    co_return e;
  }

  // The stack lies the other way round now: its last sheet comes first.
  Aufgabe<Seiten> rueckseitenDazu(Geraet g, ScanWahl wahl, Seiten vorne, std::vector<std::string>& meldungen) {
    // Nothing is being scanned while the dialog waits for the stack to be turned.
    statusSetzen("");
    // The dialog holds copies of the count and of the messages so far, so that trouble with the
    // fronts is read before the stack goes in again.
    const auto ja = co_await dialogZeigen<bool>([anzahl = vorne.size(), meldungen](Ausgang<bool> aus) {
      return DialogRahmen(
                 {.titel = tr("Rückseiten scannen"),
                  .inhalt =
                      Text(tr("{0} Vorderseiten gescannt. Den Stapel umdrehen (ohne ihn neu zu ordnen) und wieder "
                              "in den Einzug legen.",
                              {std::to_string(anzahl)}) +
                               (meldungen.empty() ? "" : "\n\n" + verbunden(meldungen, "\n")),
                           {.umbruch = true}),
                  .knoepfe =
                      {Knopf({.text = tr("Ohne Rückseiten"), .bei = [aus] { aus(false); }}).als("ohne_rueckseiten"),
                       Knopf(
                           {.text = tr("Rückseiten scannen"), .bei = [aus] { aus(true); }, .stil = KnopfStil::gefuellt})
                           .als("scan_rueckseiten_start")}})
          .als("scan_rueckseiten");
    });
    // Closing the dialog counts as going without backs; the fronts are kept.
    if (!ja.value_or(false) || !gezeigt()) co_return vorne;
    const ScanErgebnis hinten = co_await durchgang(g, wahl, tr("Scanne Rückseiten …"), meldungen);
    // The pages are mixed all the same, and the user is told to check them. After an abort the
    // reason is already among the messages.
    if (!hinten.abbruch && hinten.seiten.size() != vorne.size())
      meldungen.push_back(tr("{0} Vorderseiten, aber {1} Rückseiten: Bitte prüfen, ob sie zusammengehören.",
                             {std::to_string(vorne.size()), std::to_string(hinten.seiten.size())}));
    if (!hinten.abbruch || hinten.seiten.size() >= vorne.size()) co_return beidseitigMischen(vorne, hinten.seiten);
    // It ended early: the backs that came belong to the last sheets.
    const auto ab = vorne.end() - std::ptrdiff_t(hinten.seiten.size());
    // With 5 fronts and 2 backs the first three fronts stay single, and only the last two are
    // mixed with the backs. If no back came, all fronts stay as they are.
    Seiten aus(vorne.begin(), ab);
    for (const ScanBild& s : beidseitigMischen({ab, vorne.end()}, hinten.seiten)) aus.push_back(s);
    co_return aus;
  }

  Aufgabe<Seiten> seitenScannen(Geraet g, ScanWahl wahl, std::vector<std::string>& meldungen) {
    const std::string status = wahl.quelle == ScanQuelle::glas     ? tr("Scanne …")
                               : wahl.quelle == ScanQuelle::duplex ? tr("Scanne Einzug beidseitig …")
                                                                   : tr("Scanne Einzug …");
    ScanErgebnis e = co_await durchgang(g, wahl, status, meldungen);
    // The scanner refused two-sided scanning, so the fronts are scanned through the plain feeder
    // and the backs in a second pass. `wahl` is a copy here, so the stored settings keep the
    // two-sided source.
    if (e.duplexAbgelehnt && gezeigt()) {
      meldungZeigen(
          tr("Der Scanner nimmt beidseitig über das Netz nicht an. Ostrel scannt erst die Vorderseiten, dann "
             "die Rückseiten."));
      wahl.quelle = ScanQuelle::einzug;
      wahl.manuellBeidseitig = true;
      const ScanErgebnis rest = co_await durchgang(g, wahl, tr("Scanne Einzug …"), meldungen);
      e.seiten.insert(e.seiten.end(), rest.seiten.begin(), rest.seiten.end());
      // From here on the second run counts: the condition below must judge how that one ended.
      e.abbruch = rest.abbruch;
      e.papierUebrig = rest.papierUebrig;
    }
    // After a jam nobody knows which sheet has which back.
    if (wahl.manuellBeidseitig && (!e.abbruch || e.papierUebrig) && !e.seiten.empty() && gezeigt())
      co_return co_await rueckseitenDazu(g, wahl, e.seiten, meldungen);
    co_return e.seiten;
  }

  Aufgabe<> scannen(NetzScanner scanner) {
    // A tap while something is still running has no effect.
    if (!_status.empty()) co_return;
    const auto geraet = co_await verbinden(scanner);
    if (!geraet || !gezeigt()) co_return;
    Einstellungen& einstellungen = Einstellungen::instanz();
    // Last time's choice is fitted to this scanner first, which may be able to do less than the
    // previous one.
    const auto wahl = co_await scanWahlErfragen(
        geraet->faehigkeiten, ScanWahl::ausJson(einstellungen.scanVorgaben).fuer(geraet->faehigkeiten), geraet->einzug);
    if (!wahl || !gezeigt()) co_return;
    // Stored before the scan, so that the choice is kept even if scanning fails.
    einstellungen.scanVorgaben = wahl->alsJson();
    einstellungen.speichern();

    *ein().hatSeiten = true;
    std::vector<std::string> meldungen;
    Seiten seiten = co_await seitenScannen(*geraet, *wahl, meldungen);
    if (!gezeigt()) co_return;
    // Has to come before the lists below: they are as long as what is left and share their index
    // with `seiten`.
    seiten = co_await lesbare(std::move(seiten), meldungen);
    std::vector<bool> leer(seiten.size()), halb;
    // Looks at the data as it arrived, before processing replaces it. A file whose header cannot
    // be read does not count as cut off.
    for (const ScanBild& s : seiten) {
      const auto kopf = jpegKopf(s.daten.text());
      halb.push_back(kopf && !kopf->ganz);
    }
    if (!seiten.empty() && (wahl->leereEntfernen || wahl->geradeRichten)) {
      statusSetzen(tr("Seiten aufbereiten …"));
      try {
        // Pages and marks are replaced only after this has succeeded. On an error no page counts
        // as blank.
        auto n = co_await scansNachbearbeiten(seiten, wahl->geradeRichten, wahl->leereEntfernen);
        seiten = std::move(n.seiten);
        leer = std::move(n.leer);
      } catch (const std::exception&) {  // the pages stay as they came
        meldungen.push_back(fehlerText());
      }
    }
    // `leer` is handed over as a copy, since it is still needed for the numbers below.
    const std::vector<int> weg = co_await anfuegen(std::move(seiten), leer);
    // The new pages are already among those shown, so the ones that are not blank are subtracted.
    // With 3 pages before and 4 new ones, the second of them blank, 6 are shown and 6 - 3 = 3 is
    // the start; the loop then counts 4, 5 and 6.
    int nummer = int(gezeigte().size() - size_t(std::ranges::count(leer, false)));  // as the pages are numbered here
    for (size_t i = 0; i < leer.size(); ++i) {
      nummer += !leer[i];
      // A blank page is not shown and has no number, so it is not reported.
      if (halb[i] && !leer[i])
        meldungen.push_back(tr("Seite {0} kam nur zum Teil an. Bitte noch einmal scannen.", {std::to_string(nummer)}));
    }
    statusSetzen("");
    if (!weg.empty()) meldungen.push_back(tr("{0} leere Seite(n) entfernt", {std::to_string(weg.size())}));
    if (meldungen.empty() || !gezeigt()) co_return;
    // Who scans stands at the scanner: it waits to be read.
    const MeldungArt bleibt{.ms = 0, .schliessbar = true};
    // Without removed pages there is nothing to undo and a plain message will do; otherwise the
    // same message also offers to bring them back.
    if (weg.empty()) co_return meldungZeigen(verbunden(meldungen, "\n"), bleibt);
    entferntMelden(weg, verbunden(meldungen, "\n"), bleibt);
  }

  // One page that cannot be read would keep all of them from becoming a document.
  static Aufgabe<Seiten> lesbare(Seiten seiten, std::vector<std::string>& meldungen) {
    Seiten aus;
    for (size_t i = 0; i < seiten.size(); ++i) {
      // Counts within this scan as it arrived, not as the pages are numbered on screen.
      const std::string nummer = std::to_string(i + 1);
      // The check runs in the background on its own copy of the data, so the page stays usable.
      if (!co_await imHintergrund([daten = seiten[i].daten] { return satz::bildLesbar(daten); })) {
        meldungen.push_back(tr("Seite {0} ließ sich nicht lesen und fehlt. Bitte noch einmal scannen.", {nummer}));
        continue;
      }
      aus.push_back(seiten[i]);
    }
    co_return aus;
  }

  // Answers the ids of those that are blank: they do not show.
  Aufgabe<std::vector<int>> anfuegen(Seiten seiten, std::vector<bool> leer) {
    // Blank pages are added as well, marked as taken out, so that undo finds them in their place.
    // At the end hatSeiten is set to what is really there: it was true since before the scan, and
    // if nothing came, leaving needs no question. Pages taken out still count.
    std::vector<int> weg;
    for (size_t i = 0; i < seiten.size(); ++i) {
      const Bytes klein = co_await imHintergrund([daten = seiten[i].daten] { return vorschau(daten); });
      neuBauen([&] { _blaetter.push_back({++_letzteId, seiten[i], klein, leer[i]}); });
      if (leer[i]) weg.push_back(_letzteId);
    }
    *ein().hatSeiten = !_blaetter.empty();
    co_return weg;
  }

  // ---------------------------------------------------------------- what it shows

  std::vector<Blatt> gezeigte() const {
    // Positions on screen refer to this list and not to _blaetter, which also holds the pages
    // taken out.
    std::vector<Blatt> aus;
    std::ranges::copy_if(_blaetter, std::back_inserter(aus), [](const Blatt& b) { return !b.weg; });
    return aus;
  }
  // Callers use the result without a check. That holds as long as removed pages are only marked
  // and stay in _blaetter.
  std::vector<Blatt>::iterator blattMit(int id) { return std::ranges::find(_blaetter, id, &Blatt::id); }

  void entfernen(int id) {
    constexpr double DOPPELT = 500;  // ms: the next page has moved under the pointer
    const double jetzt = Schleife::instanz().jetzt();
    // Measured from the last removal that was carried out: after one at 1000, a click at 1400 is
    // ignored and one at 1500 counts.
    if (jetzt - _entferntUm < DOPPELT) return;
    _entferntUm = jetzt;
    neuBauen([&] { blattMit(id)->weg = true; });
    entferntMelden({id}, tr("Seite entfernt"), {.ms = 8000});
  }

  // Shows the message with its undo action and records the step for Strg+Z. The number of the
  // message is read directly after showing it, before another one can become the last.
  void entferntMelden(std::vector<int> ids, std::string text, MeldungArt art) {
    art.aktion = tr("Rückgängig");
    art.bei = [this, ids] { zurueckholen(ids); };
    meldungZeigen(std::move(text), art);
    _entfernt.push_back({std::move(ids), letzteMeldung()});
  }

  // Used by the message and by Strg+Z. The step is found by its ids and forgotten, so the keyboard
  // does not undo it a second time.
  void zurueckholen(const std::vector<int>& ids) {
    neuBauen([&] {
      for (const int id : ids) blattMit(id)->weg = false;
    });
    std::erase_if(_entfernt, [&](const Entfernt& e) { return e.ids == ids; });
  }

  // Both positions count the shown pages only. From A B C D, moving 0 to 2 takes A out and puts it
  // behind C, giving B C A D; moving 2 to 0 puts C in front of A, giving C A B D.
  void umordnen(int von, int nach) {
    const std::vector<Blatt> alle = gezeigte();
    const int ziel = alle[size_t(nach)].id;
    neuBauen([&] {
      // A copy, and the target is looked up again by its id, because erasing invalidates
      // iterators.
      const Blatt b = *blattMit(alle[size_t(von)].id);
      _blaetter.erase(blattMit(b.id));
      _blaetter.insert(blattMit(ziel) + (von < nach), b);
    });
  }

  // The pages exist nowhere else: they stay until they have been used.
  Aufgabe<> fertig() {
    if (!_status.empty()) co_return;
    Seiten seiten;
    for (const Blatt& b : gezeigte()) seiten.push_back(b.bild);
    // Copied before the wait, because the inputs of the page may no longer be there afterwards.
    const auto aus = ein().aus;
    // Without `verwenden` the pages are simply answered. With it, they are answered only once it
    // has succeeded; on an error the page stays open with all of them.
    if (const auto verwenden = ein().verwenden) {
      statusSetzen(tr("Erstelle PDF …"));
      try {
        co_await verwenden(seiten);
      } catch (const std::exception&) {
        // Logged even if the page has been closed and no message can be shown.
        FehlerProtokoll::schreiben(std::current_exception(), "Scannen");
        if (gezeigt()) meldungZeigen(tr("PDF konnte nicht erstellt werden: {0}", {fehlerText()}), {.fehler = true});
        statusSetzen("");
        co_return;
      }
    }
    aus(std::move(seiten));
  }

  Knoten scannerZeile(const NetzScanner& s, int i) {
    const std::string ort = std::to_string(i), treiber = herstellerTreiberSeite(s.anzeigeName);
    Kinder dahinter;
    // The button appears only if there is an address for this scanner's name.
    if (!treiber.empty())
      dahinter.dazu(SymbolKnopf({.symbol = "herunterladen",
                                 .hinweis = tr("Treiber beim Hersteller"),
                                 .bei = [treiber] { return adresseZeigen(treiber); }})
                        .als("scanner_treiber_" + ort));
    return Kachel({.titel = s.anzeigeName,
                   .unter = tr("Im Netzwerk (AirScan/eSCL), {0}", {s.basis.host}),
                   .symbol = "netz",
                   .bei = [this, s] { return scannen(s); },
                   .dahinter = std::move(dahinter)})
        .als("scanner_" + ort);
  }

  // The number follows the position, while the name and the remove button go by the id, which
  // stays right after reordering.
  Knoten blatt(const Blatt& b, int i) {
    return Schichten({Bild({.daten = b.klein, .hoehe = VORSCHAU_HOCH}).als("bild"),
                      Text(std::to_string(i + 1)).klasse("zaehler").platz({.links = 4, .oben = 4}).als("nummer"),
                      SymbolKnopf({.symbol = "schliessen",
                                   .hinweis = tr("Seite entfernen"),
                                   .bei = [this, id = b.id] { entfernen(id); },
                                   .groesse = 16})
                          .platz({.oben = 2, .rechts = 2})
                          .als("seite_entfernen")})
        .als("blatt_" + std::to_string(b.id));
  }

  Knoten kopf() {
    return Zeile({SymbolKnopf({.symbol = "pfeil_links", .hinweis = tr("Zurück"), .bei = [] { zurueck(); }})
                      .als("zurueck"),
                  Text(tr("Scannen")).klasse("titel").dehnen()},
                 8)
        .klasse("tief");
  }

  Knoten bauen() override {
    const bool frei = _status.empty();
    const std::vector<Blatt> blaetter = gezeigte();
    Kinder k;
    if (!frei) k.dazu(Spalte({Fortschritt(std::nullopt), Text(_status)}, 8).als("status"));
    k.dazu(
        Zeile({Text(tr("Scanner im Netzwerk")).klasse("untertitel").dehnen(),
               _suchend ? Kreisel(16)
                        : SymbolKnopf(
                              {.symbol = "aktualisieren", .hinweis = tr("Erneut suchen"), .bei = [this] { suchen(); }})
                              .als("scanner_suchen")},
              8)
            .als("ueberschrift"));
    // Not shown during the search, when an empty list means nothing yet.
    if (_scanner.empty() && !_suchend)
      k.dazu(Text(tr("Kein Scanner gefunden. Gerät und Tablet müssen im selben WLAN sein; sonst die IP-Adresse des "
                     "Druckers eingeben."),
                  {.umbruch = true})
                 .klasse("blass")
                 .als("keiner"));
    k.dazu(Spalte(jedes(_scanner, [this](const NetzScanner& s, int i) { return scannerZeile(s, i); }))
               .als("scanner")
               .aktiv(frei));
    k.dazu(Knopf({.text = tr("Scanner per IP-Adresse"), .symbol = "netz", .bei = [this] { return adresseEingeben(); }})
               .als("scanner_ip")
               .links()
               .aktiv(frei));
    k.dazu(Text(blaetter.empty() ? tr("Noch keine Seiten")
                                 : tr("{0} Seite(n) gescannt", {std::to_string(blaetter.size())}))
               .klasse("untertitel")
               .als("anzahl"));
    if (!blaetter.empty())
      k.dazu(Umordnen(jedes(blaetter, [this](const Blatt& b, int i) { return blatt(b, i); }),
                      {.abstand = 8, .bei = [this](int von, int nach) { umordnen(von, nach); }})
                 .als("blaetter"));
    return Spalte({kopf(),
                   Begrenzt(Spalte({Rollen(Spalte(std::move(k), 12)).hoch(), Knopf({.text = tr("PDF erstellen"),
                                                                                    .symbol = "pdf",
                                                                                    .bei = [this] { return fertig(); },
                                                                                    .stil = KnopfStil::gefuellt})
                                                                                 .als("scan_fertig")
                                                                                 .aktiv(frei && !blaetter.empty())},
                                   12)
                                .rand(16),
                            800)
                       .hoch()})
        .klasse("flaeche")
        .tasten([this](const Taste& t) {
          // With nothing to undo the key is not consumed.
          if (!t.ist("Strg+Z") || _entfernt.empty()) return false;
          // A copy, because zurueckholen erases this very entry from _entfernt.
          const Entfernt letzte = _entfernt.back();
          // Its offer is carried out here, so the message goes as well.
          meldungSchliessen(letzte.meldung);
          zurueckholen(letzte.ids);
          return true;
        });
  }
};

}  // namespace

Aufgabe<std::optional<Seiten>> scanSeiteZeigen(ScanVerwendung verwenden) {
  // Shared by the page, which sets it, and the question below, which reads it; neither holds the
  // other.
  const auto hatSeiten = std::make_shared<bool>(false);
  return seiteZeigen<Seiten>(
      [=](Ausgang<Seiten> aus) {
        return teil<ScanSeite>({.aus = aus, .verwenden = verwenden, .hatSeiten = hatSeiten});
      },
      {.darfGehen = [hatSeiten]() -> Aufgabe<bool> {
        // Without pages leaving needs no question.
        co_return !*hatSeiten ||
            co_await bestaetigen(tr("Die gescannten Seiten gehen dabei verloren."), tr("Scannen beenden?"),
                                 tr("Seiten verwerfen"), {}, KnopfStil::gefahr);
      }});
}

Aufgabe<> scannen(Aufrufer wer) {
  // The page answers only the images, so the callback leaves the finished document in this shared
  // place.
  const auto neu = std::make_shared<std::shared_ptr<PdfBearbeitung>>();
  // The document is made while the page is still open, so an error there does not lose the pages.
  const auto seiten = co_await scanSeiteZeigen([neu](Seiten seiten) -> Aufgabe<> {
    *neu = co_await PdfBearbeitung::oeffnen(co_await bilderZuPdf(std::move(seiten)), scanName());
  });
  // Stops when the page was closed without a result or when the caller is no longer shown.
  if (!seiten || !*neu || !wer->gezeigt()) co_return;
  (*neu)->alsGespeichertMerken({.eintraege = std::make_shared<const SeitenListe>()});  // it exists nowhere else
  // The document is already in memory, so the loading step only hands it over.
  co_await ladenUndZeigen(wer, [neu](Ladeanzeige) -> Aufgabe<GeladenesDokument> {
    co_return GeladenesDokument{{}, *neu};
  });
}

}  // namespace ostrel
