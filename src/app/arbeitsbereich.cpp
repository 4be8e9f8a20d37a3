/*
 * Keeps the list of open tabs in step with the order of their use, the stored session and the
 * listeners. Adding, choosing and removing a tab go through `benutzt`, which puts the active tab
 * last in `zuletztBenutzt`; `wach` then counts back from that end. Editors are reached through the
 * callbacks in `aktionen`, keyed by tab id, and a tab without an entry is skipped when its editor
 * should save or take over input. Changes end with `melden`, so listeners see list, index and
 * session already in agreement.
 */
#include "app/arbeitsbereich.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>

#include "data/dokument/pdf_bearbeitung.h"
#include "data/plattform/datei_aktionen.h"
#include "data/plattform/einstellungen.h"
#include "data/plattform/protokoll.h"
#include "grund/datei.h"
#include "grund/text.h"
#include "grund/ungeduld.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/navigator.h"

namespace ostrel {
namespace {

constexpr size_t GESCHLOSSENE = 20;

// Decimal with a sign, or hexadecimal after "0x"; 3 for anything else.
int wachGrenzeLesen() {
  const char* wert = std::getenv("OSTREL_WACH");
  const std::string text = getrimmt(wert ? wert : "");
  // The base is chosen here so that "010" stays decimal 10 and does not become octal. "-0x1" works
  // too, since strtol takes the sign before the prefix.
  const bool hex = text.find("0x") != std::string::npos || text.find("0X") != std::string::npos;
  char* ende = nullptr;
  const long zahl = std::strtol(text.c_str(), &ende, hex ? 16 : 10);
  // A rest that strtol did not read rejects the whole value: "12a" gives 3, while "-5" is read and
  // clamped to -1. With 0 or -1 `wach` is false for every tab.
  return text.empty() || *ende ? 3 : int(std::clamp(zahl, -1L, 1000000L));
}

}  // namespace

std::function<Aufgabe<>()> Arbeitsbereich::seite;

Arbeitsbereich& Arbeitsbereich::instanz() {
  // It is never deleted, so references to it stay valid while other static objects are destroyed
  // at exit.
  static auto* arbeitsbereich = new Arbeitsbereich;
  return *arbeitsbereich;
}

int Arbeitsbereich::wachGrenze() {
  // The environment is read on the first call; later changes to it have no effect.
  static const int grenze = wachGrenzeLesen();
  return grenze;
}

Aufgabe<> Arbeitsbereich::zeigen(GeladenesDokument geladen) {
  if (!seite) throw ZustandFehler("Arbeitsbereich.seite ist nicht gesetzt (main)");
  Arbeitsbereich& a = instanz();
  // The tab is added before the page opens, so the page finds it when it starts. If the page is
  // open already, the call ends right after this.
  a.hinzufuegen(std::move(geladen));
  if (a.seiteOffen) co_return;
  // Set before the wait, because a second call in between would otherwise open a second page.
  a.seiteOffen = true;  // the page itself starts only with the next frame
  co_await seite();
}

void Arbeitsbereich::hinzufuegen(GeladenesDokument geladen) {
  // This must come before `aktiv` changes, since it looks up the editor of the tab that is still
  // active.
  eingabeAbschliessen();
  dokumente.push_back(std::make_shared<const OffenesDokument>(
      OffenesDokument{_naechsteId++, std::move(geladen.bearbeitung), std::move(geladen.ansicht)}));
  aktiv = int(dokumente.size()) - 1;
  startSichtbar = false;
  benutzt();
  sitzungSpeichern();
  melden();
  speicherProtokoll("Tab geöffnet (" + std::to_string(dokumente.size()) + " offen)");
}

void Arbeitsbereich::waehlen(int index) {
  if (dokumente.empty()) return;
  eingabeAbschliessen();
  // An index out of range picks the nearest end: with three tabs 99 becomes 2 and -1 becomes 0.
  aktiv = std::clamp(index, 0, int(dokumente.size()) - 1);
  startSichtbar = false;
  benutzt();
  melden();
  speicherProtokoll("Tab gewechselt");
}

void Arbeitsbereich::verschieben(int von, int nach) {
  const int anzahl = int(dokumente.size());
  if (von < 0 || von >= anzahl) return;
  nach = std::clamp(nach, 0, anzahl - 1);
  if (von == nach) return;
  // The shown tab is remembered by pointer because its index may shift in the move. For [a, b, c]
  // with c active, moving 2 to 0 gives [c, a, b], and `indexVon` then finds c at 0.
  const Tab gezeigt = aktiverTab();
  const Tab bewegt = dokumente[size_t(von)];
  dokumente.erase(dokumente.begin() + von);
  dokumente.insert(dokumente.begin() + nach, bewegt);
  aktiv = indexVon(gezeigt);
  sitzungSpeichern();
  melden();
}

void Arbeitsbereich::entfernen(Tab tab) {
  const int i = indexVon(tab);
  if (i < 0) return;
  if (const auto& pfad = tab->bearbeitung->pfad) {
    // Erasing first keeps a path in the list once; closing it again only moves it to the end.
    std::erase(geschlossenePfade, *pfad);
    geschlossenePfade.push_back(*pfad);
    if (geschlossenePfade.size() > GESCHLOSSENE) geschlossenePfade.erase(geschlossenePfade.begin());
  }
  dokumente.erase(dokumente.begin() + i);
  // A tab to the right of the removed one shifts left by one. If the active tab itself goes, its
  // left neighbour follows, or for index 0 the tab that moves into its place.
  if (aktiv >= i && aktiv > 0) --aktiv;
  benutzt();
  sitzungSpeichern();
  melden();
  speicherProtokoll("Tab geschlossen (" + std::to_string(dokumente.size()) + " offen)");
}

void Arbeitsbereich::pfadGeaendert(Tab tab, std::string pfad) {
  // The old path has to be read before it is replaced below, and the name taken before `pfad` is
  // moved from.
  if (const auto& bisher = tab->bearbeitung->pfad) Einstellungen::instanz().umgezogen(*bisher, pfad);
  tab->bearbeitung->name = DateiAktionen::dateiname(pfad);
  tab->bearbeitung->pfad = std::move(pfad);
  sitzungSpeichern();
  melden();
}

bool Arbeitsbereich::istVorn(const PdfBearbeitung& b) const {
  const Tab tab = aktiverTab();
  return !tab || (!startSichtbar && tab->bearbeitung.get() == &b);  // without tabs there is only this one
}

void Arbeitsbereich::nachVorn(const PdfBearbeitung& b) {
  Fenster::nachVorn();
  // Choosing the tab again would needlessly close its input and notify the listeners. A document
  // that is in no tab only raises the window.
  if (istVorn(b)) return;
  for (const Tab& tab : dokumente)
    if (tab->bearbeitung.get() == &b) return waehlen(indexVon(tab));
}

void Arbeitsbereich::startZeigen(bool ja) {
  if (ja) eingabeAbschliessen();
  startSichtbar = ja;
  meldungenZeigen();
  melden();
}

void Arbeitsbereich::geaendert() {
  // An editor that closes with the whole page may still report a change: the session keeps its tabs.
  if (!dokumente.empty()) sitzungSpeichern();
  melden();
}

void Arbeitsbereich::speicherMangel() {
  const Tab tab = aktiverTab();
  if (!tab) return;
  // Dropping the other ids makes `wach` false for their tabs until they are chosen again.
  zuletztBenutzt = {tab->id};
  speicherProtokoll("Speichermangel gemeldet, Hintergrund-Tabs schlafen");
  melden();
}

void Arbeitsbereich::seiteGeschlossen() {
  seiteOffen = false;
  // The session is deliberately not stored here, as the empty list would overwrite the tabs to be
  // restored.
  dokumente.clear();
  zuletztBenutzt.clear();
  aktiv = 0;
  startSichtbar = false;
  melden();
}

Tab Arbeitsbereich::aktiverTab() const {
  if (dokumente.empty()) return nullptr;
  // The negative case is caught before the cast, which would turn -1 into a huge number and so
  // pick the last tab.
  return dokumente[std::clamp<size_t>(size_t(std::max(aktiv, 0)), 0, dokumente.size() - 1)];
}

int Arbeitsbereich::indexVon(const Tab& tab) const {
  const auto it = std::find(dokumente.begin(), dokumente.end(), tab);
  return it == dokumente.end() ? -1 : int(it - dokumente.begin());
}

bool Arbeitsbereich::wach(const Tab& tab) const {
  const auto it = std::find(zuletztBenutzt.begin(), zuletztBenutzt.end(), tab->id);
  // The last entry has distance 1. With ids [0, 1, 2, 3] and a limit of 3, id 1 is at distance 3
  // and awake, id 0 at 4 and asleep.
  return it != zuletztBenutzt.end() && zuletztBenutzt.end() - it <= wachGrenze();
}

const EditorAktionen* Arbeitsbereich::aktionenVon(const Tab& tab) const {
  // The result points into the map and is valid only while the entry exists, so callers copy a
  // callback before they wait for it.
  const auto it = tab ? aktionen.find(tab->id) : aktionen.end();
  return it == aktionen.end() ? nullptr : &it->second;
}

const EditorAktionen* Arbeitsbereich::aktiveAktionen() const {
  return startSichtbar ? nullptr : aktionenVon(aktiverTab());
}

std::vector<std::string> Arbeitsbereich::sitzungsPfade() const {
  std::vector<std::string> pfade;
  for (const Tab& tab : dokumente)
    if (tab->bearbeitung->pfad) pfade.push_back(*tab->bearbeitung->pfad);
  return pfade;
}

bool Arbeitsbereich::ungespeichert() const { return !ungespeicherte(dokumente).empty(); }

std::vector<Tab> Arbeitsbereich::ungespeicherte(const std::vector<Tab>& tabs) {
  std::vector<Tab> liste;
  for (const Tab& tab : tabs)
    if (tab->bearbeitung->ungespeichert()) liste.push_back(tab);
  return liste;
}

std::string Arbeitsbereich::nennen(const Tab& tab) const {
  const PdfBearbeitung& b = *tab->bearbeitung;
  std::vector<Tab> gleiche;
  std::ranges::copy_if(dokumente, std::back_inserter(gleiche),
                       [&](const Tab& t) { return t->bearbeitung->name == b.name; });
  if (gleiche.size() < 2) return b.name;
  if (b.pfad) return b.name + " (" + DateiAktionen::ordnerVon(*b.pfad) + ")";
  // Documents without a path are numbered by their place among the tabs of the same name, starting
  // at 1.
  return b.name + " (" + std::to_string(std::ranges::find(gleiche, tab) - gleiche.begin() + 1) + ")";
}

std::string Arbeitsbereich::nennen(const std::vector<Tab>& tabs) const {
  std::vector<std::string> zeilen;
  for (const Tab& tab : tabs) zeilen.push_back("• " + nennen(tab));
  return verbunden(zeilen, "\n");
}

// The tabs come by value, so the coroutine keeps the documents alive over its waits even if they
// are closed meanwhile.
Aufgabe<bool> Arbeitsbereich::alleSpeichern(std::vector<Tab> tabs) {
  for (const Tab& tab : tabs)
    if (const EditorAktionen* a = aktionenVon(tab); a && a->speichern) {
      const auto speichern = a->speichern;  // the editor may go while it saves
      if (!co_await speichern()) co_return false;
    }
  // Saves that are still running must end first, or their result would be missing from the hints
  // and from the final check.
  co_await speichernAbwarten(tabs);
  if (co_await hinweiseLesen(tabs)) co_return false;
  co_return ungespeicherte(tabs).empty();
}

Aufgabe<bool> Arbeitsbereich::hinweiseLesen(std::vector<Tab> tabs) {
  bool etwas = false;
  for (const Tab& tab : tabs)
    if (const EditorAktionen* a = aktionenVon(tab); a && a->hinweiseLesen) {
      const auto lesen = a->hinweiseLesen;
      // `|=` does not short-circuit: each editor gets to show its hints, even after an earlier one
      // had some.
      etwas |= co_await lesen();
    }
  co_return etwas;
}

Aufgabe<> Arbeitsbereich::speichernAbwarten(std::vector<Tab> tabs) {
  for (const Tab& tab : tabs) co_await SpeicherVorgaenge::abwarten(tab->bearbeitung.get());
}

Aufgabe<> Arbeitsbereich::eingabenUebernehmen(std::vector<Tab> tabs) {
  for (const Tab& tab : tabs)
    if (const EditorAktionen* a = aktionenVon(tab); a && a->eingabeUebernehmen) {
      const auto uebernehmen = a->eingabeUebernehmen;
      co_await uebernehmen();
    }
}

Aufgabe<> Arbeitsbereich::verloreneMerken(std::vector<Tab> tabs) {
  constexpr int geduldMs = 1000;
  for (const Tab& tab : tabs) {
    PdfBearbeitung& b = *tab->bearbeitung;
    // Skips documents that have no file to lose or count as unsaved already.
    if (!b.pfad || !b.dateiDamals() || b.ungespeichert()) continue;
    const auto lage = co_await hoechstens(geduldMs, b.dateilage());
    // Ends the whole round, not just this tab, so that a hanging drive costs one second and not
    // one for each document.
    if (!lage) co_return;  // a drive that hangs has not lost anything yet
    if (lage == Dateilage::weg) b.alsGespeichertMerken(PdfBearbeitung::Speicherstand{});
  }
}

// The tab that is shown now will be hidden, and perhaps put to sleep.
void Arbeitsbereich::eingabeAbschliessen() {
  if (const Tab tab = aktiverTab()) starten(eingabenUebernehmen({tab}));
}

void Arbeitsbereich::meldungenZeigen() {
  const Tab tab = aktiverTab();
  meldungenVon(tab && !startSichtbar ? tab->bearbeitung.get() : nullptr);
}

void Arbeitsbereich::benutzt() {
  meldungenZeigen();
  const Tab tab = aktiverTab();
  if (tab) {
    // Moves the id to the end instead of entering it twice, which would use up places in the
    // limit.
    std::erase(zuletztBenutzt, tab->id);
    zuletztBenutzt.push_back(tab->id);
  }
  // Ids of closed tabs go as well, because they would push open ones beyond the limit of `wach`.
  std::erase_if(zuletztBenutzt, [this](int id) {
    return std::none_of(dokumente.begin(), dokumente.end(), [id](const Tab& t) { return t->id == id; });
  });
}

void Arbeitsbereich::sitzungSpeichern() { Einstellungen::instanz().sitzungMerken(sitzungsPfade()); }

}  // namespace ostrel
