/*
 * Shows the dialog that picks a network printer, pages, copies and grey, and yields one print job
 * or nothing. Opening it starts a search that feeds the list through hinzu(); a choice by tap, by
 * address or as the sole find goes through waehlen(), which asks the printer for its properties.
 * Changes of the fields are made inside neuBauen(), and bauen() works out from them what is shown
 * and if printing is possible. drucken() keeps printer and grey in gemerkt(), from which the next
 * dialog starts, and hands the job to the Ausgang.
 */
#include "widgets/ausgabe/netzdruck_dialog.h"

#include <algorithm>
#include <numeric>

#include "data/druck/drucker_suche.h"
#include "data/modell/seiten/druck_seiten.h"
#include "data/plattform/protokoll.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"
#include "ui/bereichsfeld.h"
#include "ui/eingabe_fragen.h"

namespace ostrel {
namespace {

// Until the program ends, and never on disk.
struct Gemerkt {
  std::vector<NetzDrucker> bekannt;  // printed on, the latest last
  bool grau = false;
};
// One instance for the whole program, made at the first call. A dialog copies from it when it
// opens and writes back in drucken(), so a cancelled dialog leaves it as it was.
Gemerkt& gemerkt() {
  static Gemerkt g;
  return g;
}

struct NetzDruckEingaben {
  // aktuelleSeite counts from 0 and is shown with 1 added: 1 appears as page 2.
  int aktuelleSeite = 0, seitenzahl = 0;
  Ausgang<NetzDruckAuftrag> aus;
};

class NetzDruckDialog : public ZustandMit<NetzDruckEingaben> {
  std::vector<NetzDrucker> _drucker = gemerkt().bekannt;
  // The printer used last is chosen at once, with the formats it reported then, so nobody waits
  // for a new answer. The field is built from _drucker and must stay declared after it.
  std::optional<NetzDrucker> _gewaehlt = _drucker.empty() ? std::nullopt : std::optional(_drucker.back());
  // _fragend is true while the chosen printer has not answered yet; the print button is off for
  // that time.
  bool _suchend = false, _fragend = false;
  std::string _druckerFehler, _adressFehler;
  // One of "alle", "aktuelle" and "bereich". auswahl() treats any other value like "alle".
  std::string _umfang = "alle";
  bool _grau = gemerkt().grau;
  const TextSteuerung _bereich;
  const ZahlSteuerung _kopien{1};
  std::shared_ptr<IppKlient> _klient = std::make_shared<IppKlient>();
  // The running search, let go in ende() because its callbacks use this dialog.
  std::shared_ptr<void> _suche;

  void start() override {
    // Each change of the text builds the dialog anew, so that the error and the print button
    // follow the typing.
    _bereich.hoeren([this] { neuBauen(); });
    suchen();
  }
  void ende() override {
    _suche.reset();
    _klient->schliessen();
  }

  // Searching again keeps the printers already listed; hinzu() sorts out those that turn up twice.
  void suchen() {
    neuBauen([&] { _suchend = true; });
    _suche = druckerImNetzSuchen([this](NetzDrucker d) { hinzu(std::move(d)); },
                                 [this] { neuBauen([&] { _suchend = false; }); });
  }

  // A printer that is already listed is replaced just when the listed one has no formats and the
  // new one has some. A poorer find thus does not wipe out what is known.
  void hinzu(NetzDrucker d) {
    const auto alt = std::ranges::find(_drucker, d);
    neuBauen([&] {
      if (alt == _drucker.end())
        _drucker.push_back(d);
      else if (alt->formate.empty() && !d.formate.empty())
        *alt = d;
    });
    // With nothing chosen, the first printer in the list is taken without a tap. Later finds leave
    // the choice alone.
    if (!_gewaehlt && _drucker.size() == 1) starten(waehlen(_drucker[0]));
  }

  // Marks the printer as chosen first and asks it afterwards, so that the list reacts at once. A
  // failure keeps the choice but sets _druckerFehler, which blocks printing until a choice is made
  // again.
  Aufgabe<> waehlen(NetzDrucker d) {
    neuBauen([&] {
      _gewaehlt = d;
      _fragend = true;
      _druckerFehler.clear();
    });
    std::string fehler;
    NetzDrucker antwort = d;
    try {
      antwort = co_await _klient->eigenschaften(d);
    } catch (...) {
      fehler = tr("{0} nicht erreichbar: {1}", {d.name, fehlerText()});
    }
    // After the wait, d may no longer be the choice: if A was tapped and then B, the late answer
    // of A must neither replace B nor clear _fragend, which belongs to B by then.
    if (!gezeigt() || _gewaehlt != d) co_return;  // another one was chosen meanwhile
    neuBauen([&] {
      _fragend = false;
      _druckerFehler = fehler;
      if (!fehler.empty()) return;
      // The answer goes into the choice and into the list, since the list marks the entry that
      // equals the choice.
      _gewaehlt = antwort;
      std::ranges::replace(_drucker, d, antwort);
    });
  }

  Aufgabe<> adresseEingeben() {
    const auto adresse = co_await geraeteAdresseErfragen(tr("Drucker per IP-Adresse"), "netzdruck_adresse", true);
    if (!adresse || !gezeigt()) co_return;
    // Stays empty for text that is no address. Then just the error is shown, and the printer
    // chosen before remains usable.
    std::optional<NetzDrucker> neu;
    try {
      neu = NetzDrucker::ausAdresse(*adresse);
    } catch (const FormatFehler&) {
    }
    neuBauen([&] {
      _adressFehler = neu ? "" : tr("Ungültige Adresse") + ": " + *adresse;
      if (neu && std::ranges::find(_drucker, *neu) == _drucker.end()) _drucker.push_back(*neu);
    });
    if (neu) co_await waehlen(*neu);
  }

  // The pages, or why there are none.
  std::pair<std::vector<int>, std::string> auswahl() const {
    if (_umfang == "aktuelle") return {{ein().aktuelleSeite}, ""};
    if (_umfang == "bereich") {
      try {
        // Page numbers are typed from 1 and returned from 0, in the order typed: "3, 1-2" gives 2,
        // 0, 1.
        return {druckSeitenLesen(_bereich.text(), ein().seitenzahl), ""};
      } catch (const FormatFehler& e) {
        return {{}, e.what()};
      }
    }
    // All pages, counted from 0: five pages give 0 to 4.
    std::vector<int> alle(static_cast<size_t>(ein().seitenzahl));
    std::iota(alle.begin(), alle.end(), 0);
    return {alle, ""};
  }

  // Relies on the button being active with a printable choice and at least one page; _gewaehlt is
  // used here without a check. A number of copies out of range keeps the dialog open.
  void drucken() {
    if (!zahlenGueltig({_kopien})) return;
    auto& [bekannt, grau] = gemerkt();
    // Removed and appended again, the printer stands in the list once and at the end, where the
    // next dialog takes its preselection from.
    std::erase(bekannt, *_gewaehlt);
    bekannt.push_back(*_gewaehlt);
    grau = _grau;
    ein().aus({*_gewaehlt, auswahl().first, int(*_kopien.wert()), _grau});
  }

  std::string formatText(const NetzDrucker& d) const {
    // The port is added when two or more listed printers share a host, as it is then what tells
    // them apart.
    const bool mehrere = std::ranges::count(_drucker, d.uri.host, [](const NetzDrucker& n) { return n.uri.host; }) > 1;
    const std::string ort = d.uri.host + (mehrere ? ":" + std::to_string(d.uri.port) : "");
    // Without formats the printer has not told what it takes, so nothing is claimed about it.
    if (d.formate.empty()) return ort;
    if (d.nimmt("application/pdf")) return tr("{0} · druckt PDF direkt", {ort});
    if (d.nimmt("image/jpeg")) return tr("{0} · druckt seitenweise als Bild", {ort});
    return tr("{0} · kein passendes Format", {ort});
  }

  Knoten kopfzeile() {
    if (_suchend) return Zeile({Text(tr("Suche im Netzwerk …")).dehnen(), Kreisel(16)}, 8);
    return Zeile({Text(tr("{0} Drucker gefunden", {std::to_string(_drucker.size())})).dehnen(),
                  SymbolKnopf({.symbol = "aktualisieren", .hinweis = tr("Erneut suchen"), .bei = [this] { suchen(); }})
                      .als("netzdruck_suchen")});
  }

  Knoten druckerListe() {
    if (_drucker.empty() && !_suchend)
      return Text(
                 tr("Kein Drucker gefunden. Drucker und Gerät müssen im selben Netzwerk sein; sonst die IP-Adresse des "
                    "Druckers eingeben."),
                 {.umbruch = true})
          .klasse("blass");
    return Spalte(jedes(_drucker, [this](const NetzDrucker& d, int i) {
      const bool an = _gewaehlt == d;
      // The callback holds a copy of the printer, because the list may be changed and built anew
      // while waehlen() waits.
      return Kachel({.titel = d.name,
                     .unter = formatText(d),
                     .symbol = an ? "optionsfeld" : "optionsfeld_leer",
                     .bei = [this, d] { return waehlen(d); },
                     .dahinter = an && _fragend ? Kinder{Kreisel(16)} : Kinder(),
                     .gewaehlt = an,
                     .dicht = true})
          .als("netzdrucker_" + std::to_string(i));
    }));
  }

  Knoten seitenwahl(const std::string& fehler) {
    // Both groups of options below show and set the same _umfang, so choosing in one clears the
    // other. They are two so that the field for the range can stand beside its option; going into
    // that field chooses the option as well.
    const auto waehle = [this](std::string w) { neuBauen([&] { _umfang = w; }); };
    const auto bereich = [this] { neuBauen([&] { _umfang = "bereich"; }); };
    return Spalte(
        {Text(tr("Seiten")).klasse("titel"),
         Optionen({.werte = {{.wert = "alle", .text = tr("Alle Seiten ({0})", {std::to_string(ein().seitenzahl)})},
                             {.wert = "aktuelle",
                              .text = tr("Aktuelle Seite ({0})", {std::to_string(ein().aktuelleSeite + 1)})}},
                   .wert = _umfang,
                   .bei = waehle})
             .als("netzdruck_umfang"),
         Zeile({Optionen({.werte = {{.wert = "bereich", .text = tr("Seiten")}}, .wert = _umfang, .bei = waehle})
                    .als("netzdruck_umfang_bereich")
                    .oben(),
                Bereichsfeld({.steuerung = _bereich, .hilfe = tr("z. B. 1-3, 5"), .fehler = fehler}, bereich)
                    .als("netzdruck_bereich")
                    .dehnen()},
               8)},
        4);
  }

  Knoten bauen() override {
    // Worked out anew at each build: the error goes to the range field, and an empty list of pages
    // turns the print button off.
    const auto [seiten, fehler] = auswahl();
    const auto rot = [](const std::string& text) { return Text(text, {.umbruch = true}).klasse("fehler"); };
    Kinder inhalt{
        kopfzeile().als("kopf"), druckerListe().als("drucker"),
        Knopf({.text = tr("Drucker per IP-Adresse"), .symbol = "netz", .bei = [this] { return adresseEingeben(); }})
            .als("netzdruck_ip")
            .links()};
    if (!_adressFehler.empty()) inhalt.dazu(rot(_adressFehler).als("adressfehler"));
    if (!_druckerFehler.empty()) inhalt.dazu(rot(_druckerFehler).als("druckerfehler"));
    const bool druckbar = _gewaehlt && _gewaehlt->druckbar();
    if (_gewaehlt && !druckbar)
      inhalt.dazu(rot(tr("Der Drucker nimmt weder PDF noch JPEG an. Bitte im System einrichten.")).als("formatfehler"));
    inhalt.dazu(Trenner().als("trenner"));
    inhalt.dazu(seitenwahl(fehler).als("seiten"));
    inhalt.dazu(
        Zeile({Zahlfeld({.steuerung = _kopien, .min = 1, .max = 999, .beschriftung = tr("Exemplare")})
                   .als("netzdruck_kopien")
                   .groesse(120, -1),
               Haken({.text = tr("Graustufen"), .an = _grau, .bei = [this](bool an) { neuBauen([&] { _grau = an; }); }})
                   .als("netzdruck_grau")},
              16)
            .als("druckart"));
    // Printing needs a printer that takes PDF or JPEG, no open query, no error from the printer
    // and at least one page. Search still running is no obstacle.
    return DialogRahmen(
        {.titel = tr("Drucker im Netzwerk"),
         .inhalt = Spalte(std::move(inhalt), 10),
         .knoepfe = {Knopf({.text = tr("Abbrechen"), .bei = [this] { ein().aus.abbrechen(); }}).als("abbrechen"),
                     Knopf({.text = tr("Drucken"),
                            .symbol = "drucken",
                            .bei = [this] { drucken(); },
                            .stil = KnopfStil::gefuellt})
                         .als("netzdruck_starten")
                         .aktiv(druckbar && !_fragend && _druckerFehler.empty() && !seiten.empty())},
         .breite = 520});
  }
};

}  // namespace

// Empty when the dialog was cancelled. The numbers are captured by value, as the dialog is built
// after this function's arguments are gone.
Aufgabe<std::optional<NetzDruckAuftrag>> netzDruckDialog(int aktuelleSeite, int seitenzahl) {
  return dialogZeigen<NetzDruckAuftrag>([=](Ausgang<NetzDruckAuftrag> aus) {
    return teil<NetzDruckDialog>({.aktuelleSeite = aktuelleSeite, .seitenzahl = seitenzahl, .aus = aus});
  });
}

}  // namespace ostrel
