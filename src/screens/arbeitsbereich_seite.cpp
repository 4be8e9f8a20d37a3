#include "screens/arbeitsbereich_seite.h"

#include <gio/gio.h>

#include <algorithm>

#include "data/dokument/pdf_bearbeitung.h"
#include "grund/text.h"
#include "l10n/lesbar.h"
#include "l10n/sprache.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/navigator.h"
#include "screens/datei_ablage.h"
#include "screens/editor.h"
#include "screens/neue_dokumente.h"
#include "screens/oeffnen.h"
#include "screens/scan_seite.h"
#include "screens/startseite.h"

namespace ostrel {
namespace {

std::string mitStern(std::string titel, const Tab& tab) {
  return tab->bearbeitung->ungespeichert() ? std::move(titel) + " *" : titel;
}

// Tells when the desktop runs short of memory.
std::shared_ptr<void> speicherWaechter(std::function<void()> f) {
  auto* wunsch = new std::function<void()>(std::move(f));
  GMemoryMonitor* monitor = g_memory_monitor_dup_default();
  g_signal_connect(monitor, "low-memory-warning", G_CALLBACK(+[](GMemoryMonitor*, int, gpointer wunsch) {
                     geschuetzt(*static_cast<std::function<void()>*>(wunsch));
                   }),
                   wunsch);
  return {monitor, [wunsch](void* m) {
            g_signal_handlers_disconnect_by_data(m, wunsch);
            g_object_unref(m);
            delete wunsch;
          }};
}

}  // namespace

Aufgabe<> ArbeitsbereichSeite::zeigen() {
  co_await seiteZeigen<bool>(
      [](Ausgang<bool> aus) {
        Arbeitsbereich::instanz().seiteSchliessen = [aus] { aus(true); };
        return teil<ArbeitsbereichSeite>();
      },
      {.wegklickbar = false});
}

void ArbeitsbereichSeite::start() {
  _seitenUnten = offeneSeiten();
  _abos = {_a.hoeren([this] {
             if (_a.dokumente.empty()) return _a.seiteSchliessen();
             neuBauen();
           }),
           _einstellungen.hoeren([this] { neuBauen(); })};
  _tasten = Tastatur::instanz().anmelden([this](const Taste& t) { return tastatur(t); });
  Fenster::nachErstemBild([ich = weak_from_this(), this] {
    if (ich.lock() && gezeigt()) _speicher = speicherWaechter([this] { _a.speicherMangel(); });
  });
}

void ArbeitsbereichSeite::ende() {
  Tastatur::instanz().abmelden(_tasten);
  _speicher.reset();
  _abos.clear();
  _a.seiteGeschlossen();
}

bool ArbeitsbereichSeite::vorn(const Tab& tab) const { return !_a.startSichtbar && tab == _a.aktiverTab(); }

std::string ArbeitsbereichSeite::titel(const Tab& tab) const {
  const PdfBearbeitung& b = *tab->bearbeitung;
  if (_einstellungen.tabTitel == "pfad" && b.pfad) return *b.pfad;
  if (_einstellungen.tabTitel == "titel") {
    const auto it = b.metadaten.find("Title");
    if (it != b.metadaten.end() && !getrimmt(it->second).empty()) return getrimmt(it->second);
  }
  return ohnePdf(b.name);
}

std::string ArbeitsbereichSeite::unverwechselbar(const Tab& tab) const {
  const std::string text = titel(tab), name = _a.nennen(tab);
  const bool mehrere = std::ranges::count_if(_a.dokumente, [&](const Tab& t) { return titel(t) == text; }) > 1;
  return mehrere ? name : text;
}

Knoten ArbeitsbereichSeite::tabKnoten(const Tab& tab) {
  const bool gewaehlt = vorn(tab);
  const PdfBearbeitung& b = *tab->bearbeitung;
  const auto text = [&](std::string t, bool kuerzen) {
    return Text(std::move(t), {.kuerzen = kuerzen, .endeZeigen = _einstellungen.tabTitel == "pfad"})
        .klasseWenn(gewaehlt, "fett");
  };
  // The star stays in sight when a long title is cut.
  Knoten name = Zeile({text(titel(tab), true), b.ungespeichert() ? text(" *", false) : Knoten()});
  Knoten inhalt = Zeile({Symbol("pdf", 16).klasseWenn(gewaehlt, "akzent"), std::move(name).als("titel").dehnen(),
                         SymbolKnopf({.symbol = "schliessen",
                                      .hinweis = tr("Tab schließen"),
                                      .bei = [this, tab] { return schliessen({tab}); },
                                      .groesse = 14})
                             .als("tab_schliessen")},
                        6);
  return Begrenzt(Druck({.inhalt = std::move(inhalt),
                         .bei = [this, tab] { _a.waehlen(_a.indexVon(tab)); },
                         .zweitTipp = [this, tab](Zeiger z) { return tabMenue(tab, z.fenster); },
                         .langDruck =
                             [this, tab](Zeiger) {
                               const auto ort = _anker[tab->id].imFenster().value_or(Rechteck());
                               return tabMenue(tab, {ort.x, ort.y + ort.h});
                             },
                         .mittelTipp = [this, tab](Zeiger) { return schliessen({tab}); },
                         .gewaehlt = gewaehlt,
                         .rolle = Rolle::reiter,
                         .text = mitStern(titel(tab), tab)})
                      .klasse("reiter")
                      .hinweis(b.pfad.value_or(b.name))
                      .als("reiter"),
                  int((_einstellungen.tabTitel == "pfad" ? 420 : 240) * std::max(1.0, Fenster::textFaktor())))
      .anker(_anker[tab->id])
      .als("tab_" + std::to_string(tab->id));
}

Knoten ArbeitsbereichSeite::tabLeiste() {
  const auto beiMassen = [this] {
    const bool zuBreit = _rollen.groesste() > 0;
    if (zuBreit == _zuBreit) return;
    neuBauen([&] { _zuBreit = zuBreit; });
    _zuletztGezeigt = -1;  // the arrows take room: the active tab may have slipped out of sight
  };
  const auto pfeil = [this](const char* schluessel, const char* symbol, const std::string& hinweis, int richtung) {
    return SymbolKnopf(
               {.symbol = symbol, .hinweis = hinweis, .bei = [this, richtung] { blaettern(richtung); }, .groesse = 16})
        .als(schluessel);
  };
  return Zeile({Umordnen(jedes(_a.dokumente, [this](const Tab& t) { return tabKnoten(t); }),
                         {.steuerung = _rollen,
                          .bei = [this](int von, int nach) { _a.verschieben(von, nach); },
                          .beiMassen = beiMassen})
                    .als("tab_leiste")
                    .dehnen(),
                _zuBreit ? pfeil("tabs_links", "klappe_links", tr("Tabs nach links blättern"), -1) : Knoten(),
                _zuBreit ? pfeil("tabs_rechts", "klappe_rechts", tr("Tabs nach rechts blättern"), 1) : Knoten(),
                _a.dokumente.size() < 2 ? Knoten()
                                        : SymbolKnopf({.symbol = "klappe_runter",
                                                       .hinweis = tr("Alle Tabs"),
                                                       .bei = [this] { return alleTabsMenue(); },
                                                       .groesse = 16})
                                              .anker(_alleKnopf)
                                              .als("tabs_liste")},
               2)
      .dehnen();
}

Knoten ArbeitsbereichSeite::kopf() {
  return Zeile({SymbolKnopf({.symbol = "haus",
                             .hinweis = tr("Startseite (Tabs bleiben offen)"),
                             .bei = [this] { _a.startZeigen(true); },
                             .gewaehlt = _a.startSichtbar})
                    .als("zur_startseite"),
                tabLeiste(),
                SymbolKnopf({.symbol = "plus", .hinweis = tr("Weiteres PDF"), .bei = [this] { return neuMenue(); }})
                    .anker(_neuKnopf)
                    .als("tab_neu")},
               4)
      .klasse("tief")
      .als("kopf");
}

Knoten ArbeitsbereichSeite::startUeberlagerung() {
  const size_t anzahl = _a.dokumente.size();
  return StartAuswahl(
      Umbruch({Knopf({.text = anzahl == 1 ? tr("Zurück zum offenen PDF")
                                          : tr("Zurück zu den {0} offenen PDFs", {std::to_string(anzahl)}),
                      .symbol = "pdf",
                      .bei = [this] { _a.startZeigen(false); },
                      .stil = KnopfStil::gefuellt})
                   .als("zurueck_zu_tabs"),
               Knopf({.text = tr("Alle schließen"), .symbol = "schliessen", .bei = [this] { return alleSchliessen(); }})
                   .als("alle_schliessen")})
          .mitte());
}

Knoten ArbeitsbereichSeite::bauen() {
  const Tab tab = _a.aktiverTab();
  if (!tab) return Spalte({});
  std::erase_if(_anker, [this](const auto& a) {
    return std::none_of(_a.dokumente.begin(), _a.dokumente.end(), [&](const Tab& t) { return t->id == a.first; });
  });
  if (!_a.startSichtbar) aktivenZeigen();
  // An editor may take its leave after this page did: its callbacks know only the workspace.
  std::vector<Knoten> seiten = jedes(_a.dokumente, [this](const Tab& t) {
    return PdfEditor({.bearbeitung = t->bearbeitung,
                      .ansicht = t->ansicht,
                      .aktiv = vorn(t),
                      .wach = _a.wach(t),
                      .beiAenderung = [&a = _a] { a.geaendert(); },
                      .anmelden =
                          [&a = _a, id = t->id](std::optional<EditorAktionen> aktionen) {
                            if (aktionen) {
                              a.aktionen[id] = std::move(*aktionen);
                            } else {
                              a.aktionen.erase(id);
                            }
                          }})
        .als("editor_" + std::to_string(t->id));
  });
  seiten.push_back(_a.startSichtbar ? startUeberlagerung().als("start") : Spalte({}).als("start"));
  Knoten offen = Wechsler(_a.startSichtbar ? "start" : "editor_" + std::to_string(tab->id), std::move(seiten));
  return DateiAblage(Spalte({kopf(), std::move(offen).hoch()}).klasse("flaeche"), weak_from_this());
}

void ArbeitsbereichSeite::blaettern(int richtung) {
  if (_rollen.da()) _rollen.gleiten(_rollen.versatz() + richtung * 0.6 * _rollen.sichtbar(), 150);
}

void ArbeitsbereichSeite::aktivenZeigen() {
  const int id = _a.aktiverTab()->id;
  if (std::exchange(_zuletztGezeigt, id) == id) return;
  nachBild([anker = _anker[id]] { anker.zeigen(); });
}

Aufgabe<> ArbeitsbereichSeite::alleTabsMenue() {
  std::vector<MenueZeile> zeilen;
  for (const Tab& tab : _a.dokumente)
    zeilen.push_back({.id = std::to_string(tab->id), .text = mitStern(unverwechselbar(tab), tab), .haken = vorn(tab)});
  const auto wahl = co_await menueZeigen(_alleKnopf, std::move(zeilen));
  if (!wahl) co_return;
  for (const Tab& tab : _a.dokumente)
    if (std::to_string(tab->id) == *wahl) co_return _a.waehlen(_a.indexVon(tab));
}

Aufgabe<> ArbeitsbereichSeite::neuMenue() {
  const auto wahl = co_await menueZeigen(
      _neuKnopf, {{.id = "oeffnen", .text = tr("PDF öffnen"), .symbol = "oeffnen", .kuerzel = "Strg+O"},
                  {.id = "scannen", .text = tr("Scannen"), .symbol = "scannen"},
                  {.id = "zusammenfuehren", .text = tr("PDFs zusammenführen"), .symbol = "zusammenfuehren"},
                  {.id = "bilder", .text = tr("PDF aus Bildern"), .symbol = "bilder"},
                  {.id = "leer", .text = tr("Leeres PDF"), .symbol = "seite_leer"}});
  if (wahl == "oeffnen") co_await pdfOeffnen(shared_from_this());
  if (wahl == "scannen") co_await scannen(shared_from_this());
  if (wahl == "zusammenfuehren") co_await pdfsZusammenfuehren(shared_from_this());
  if (wahl == "bilder") co_await bilderOeffnen(shared_from_this());
  if (wahl == "leer") co_await leeresOeffnen(shared_from_this());
}

}  // namespace ostrel
