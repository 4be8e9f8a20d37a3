/*
 * Shows the sheet for setting up a scan and answers the choice made on it. The sheet works on its
 * own copy of the choice: each control writes one field, the whole choice is then fitted to the
 * scanner again, and the sheet is rebuilt from it. Lists are reduced to what the scanner and the
 * chosen source allow. Only the scan button hands the copy out.
 */
#include "screens/scan_blatt.h"

#include <algorithm>

#include "grund/zahl.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"

namespace ostrel {
namespace {

struct ScanBlattEingaben {
  ScannerFaehigkeiten scanner;
  ScanWahl wahl;
  // Empty when the state of the feeder is not known; the sheet then says nothing about it.
  std::optional<std::string> einzugStand;
  Ausgang<ScanWahl> aus;
};

class ScanBlatt : public ZustandMit<ScanBlattEingaben> {
  // The choice as it stands on the sheet, begun with the one handed in.
  ScanWahl _w;

  void start() override { _w = ein().wahl; }

  // Makes the callback for one field, named by a member pointer. After the change the whole choice
  // goes through fuer(), because a new source can make other fields unsuitable.
  template <class T>
  Rueckruf<T> setzer(T ScanWahl::*feld) {
    return [this, feld](T wert) {
      neuBauen([&] {
        _w.*feld = wert;
        _w = _w.fuer(ein().scanner);
      });
    };
  }
  // The controls answer with names, so this turns the name back into the enum value. Reading it
  // without a check relies on the names having come from nameVon in werte().
  template <class E>
  Rueckruf<std::string> nachName(E ScanWahl::*feld) {
    return [this, feld](const std::string& name) { setzer(feld)(*ausName<E>(name)); };
  }

  // Turns enum values into entries for a control. With a `schluessel` each entry gets a key of
  // that prefix and its name; without one the key stays empty.
  template <class E>
  static std::vector<Wahl> werte(const std::vector<E>& liste, const std::string& schluessel = "") {
    std::vector<Wahl> aus;
    for (const E e : liste) {
      const std::string name(nameVon(e));
      aus.push_back(
          {.wert = name, .text = tr(bezeichnungVon(e)), .schluessel = schluessel.empty() ? "" : schluessel + name});
    }
    return aus;
  }

  static Knoten abschnitt(const std::string& titel, Knoten inhalt) {
    return Spalte({Text(titel).klasse("klein"), std::move(inhalt).links()}, 4);
  }

  // Drops formats higher than the source can take, with 10 to spare: at a height of 297 a format
  // of 307 stays and one of 308 goes. `maximal` is exempt, so the list cannot become empty.
  std::vector<ScanFormat> formate() const {
    std::vector<ScanFormat> aus = alle<ScanFormat>();
    std::erase_if(aus, [&](ScanFormat f) {
      return f != ScanFormat::maximal && massVon(f).hoehe > ein().scanner.hoehe(_w.quelle) + 10;
    });
    return aus;
  }
  // A scanner that lists no purposes has not ruled any out, so all of them stay.
  std::vector<ScanZweck> zwecke() const {
    const auto& liste = ein().scanner.zwecke;
    std::vector<ScanZweck> aus = alle<ScanZweck>();
    std::erase_if(aus,
                  [&](ScanZweck z) { return !liste.empty() && std::ranges::find(liste, pdfVon(z)) == liste.end(); });
    return aus;
  }

  // Answers an empty node for the glass or an unknown state. A state other than the two known ones
  // is shown just as the scanner sent it.
  Knoten einzugZeile() const {
    const auto& stand = ein().einzugStand;
    if (_w.quelle == ScanQuelle::glas || !stand) return Knoten();
    const bool leer = *stand == "ScannerAdfEmpty";
    const std::string text = leer                           ? tr("Der Einzug ist leer, bitte Papier einlegen")
                             : *stand == "ScannerAdfLoaded" ? tr("Papier liegt im Einzug")
                                                            : *stand;
    return Zeile({Symbol(leer ? "warnung" : "haken"), Text(text)}, 8)
        .klasseWenn(leer, "fehler")
        .als("scan_einzug_zustand");
  }

  Knoten listen() {
    std::vector<Wahl> dpis;
    for (const int d : ein().scanner.aufloesungenFuer(_w.quelle))
      dpis.push_back({.wert = std::to_string(d), .text = std::to_string(d) + " dpi"});
    const auto fs = formate();
    const auto zs = zwecke();
    // A list has to show one of its own entries. When the chosen format is not among them, it
    // shows `maximal`, without changing the choice itself.
    const ScanFormat format = std::ranges::find(fs, _w.format) == fs.end() ? ScanFormat::maximal : _w.format;
    // The entries are numbers written by std::to_string, so reading the answer back finds a
    // number.
    Kinder aus{Auswahl({.werte = dpis,
                        .wert = std::to_string(_w.dpi),
                        .beschriftung = tr("Auflösung"),
                        .bei = [this](const std::string& d) { setzer (&ScanWahl::dpi)(int(*ganzLesen(d))); }})
                   .als("scan_dpi"),
               Auswahl({.werte = werte(fs),
                        .wert = std::string(nameVon(format)),
                        .beschriftung = tr("Papierformat"),
                        .bei = nachName(&ScanWahl::format)})
                   .als("scan_format")};
    // With fewer than two purposes there is nothing to choose. Inside, the first one stands in for
    // a chosen purpose that is not offered.
    if (zs.size() >= 2) {
      const ScanZweck zweck = std::ranges::find(zs, _w.zweck) == zs.end() ? zs[0] : _w.zweck;
      aus.dazu(Auswahl({.werte = werte(zs),
                        .wert = std::string(nameVon(zweck)),
                        .beschriftung = tr("Vorlage##Scan"),
                        .bei = nachName(&ScanWahl::zweck)})
                   .als("scan_zweck"));
    }
    return Umbruch(std::move(aus), 12).als("listen");
  }

  // A switch for one bool field; `dazu` is a line of explanation and may be empty.
  Knoten schalter(const char* schluessel, const std::string& text, bool ScanWahl::*feld, const std::string& dazu = "") {
    return Schalter({.text = text, .an = _w.*feld, .bei = setzer(feld), .erklaerung = dazu}).als(schluessel);
  }

  Knoten bauen() override {
    Kinder k{Text(ein().scanner.anzeigeName).klasse("titel").als("titel")};
    // A scanner with a single source gets no row for choosing it.
    if (const auto quellen = ein().scanner.quellen(); quellen.size() >= 2)
      k.dazu(abschnitt(tr("Quelle"), Segmente({.werte = werte(quellen, "scan_quelle_"),
                                               .wert = std::string(nameVon(_w.quelle)),
                                               .bei = nachName(&ScanWahl::quelle)}))
                 .als("quelle"));
    k.dazu(einzugZeile());
    k.dazu(abschnitt(tr("Farbe"), Segmente({.werte = werte(alle<ScanFarbe>()),
                                            .wert = std::string(nameVon(_w.farbe)),
                                            .bei = nachName(&ScanWahl::farbe)}))
               .als("farbe"));
    k.dazu(listen());
    // Turning the stack by hand only makes sense for the one-sided feeder.
    if (_w.quelle == ScanQuelle::einzug)
      k.dazu(schalter("scan_manuell", tr("Manuell beidseitig"), &ScanWahl::manuellBeidseitig,
                      tr("Erst Vorderseiten, dann den umgedrehten Stapel")));
    k.dazu(schalter("scan_leer", tr("Leere Seiten entfernen"), &ScanWahl::leereEntfernen));
    k.dazu(schalter("scan_gerade", tr("Seiten gerade richten"), &ScanWahl::geradeRichten));
    k.dazu(
        Knopf(
            {.text = tr("Scannen"), .symbol = "scannen", .bei = [this] { ein().aus(_w); }, .stil = KnopfStil::gefuellt})
            .als("scan_starten"));
    return Rollen(Begrenzt(Spalte(std::move(k), 12).rand(20), 640), {.maxHoehe = 640});
  }
};

}  // namespace

Aufgabe<std::optional<ScanWahl>> scanWahlErfragen(ScannerFaehigkeiten scanner, ScanWahl wahl,
                                                  std::optional<std::string> einzugStand) {
  // Captures copies, because the parameters end with this call while the sheet stays open.
  return blattZeigen<ScanWahl>([=](Ausgang<ScanWahl> aus) {
    return teil<ScanBlatt>({.scanner = scanner, .wahl = wahl, .einzugStand = einzugStand, .aus = aus});
  });
}

}  // namespace ostrel
