#include "app/offene_dateien.h"

#include <algorithm>

#include "data/dokument/pdf_bearbeitung.h"
#include "data/plattform/datei_aktionen.h"
#include "grund/abbild.h"
#include "grund/ungeduld.h"
#include "l10n/sprache.h"
#include "oberflaeche/navigator.h"

namespace ostrel {

// Only the drive of `pfad` is asked: one that hangs with another tab's file holds up nobody.
Aufgabe<Tab> offenerTab(std::string pfad, int geduldMs) {
  const auto mitPfad = [&](const Tab& t) { return t->bearbeitung->pfad == pfad; };
  const auto suchen = [](const auto& welcher) -> Tab {
    const std::vector<Tab>& tabs = Arbeitsbereich::instanz().dokumente;
    const auto t = std::ranges::find_if(tabs, welcher);
    return t == tabs.end() ? nullptr : *t;
  };
  if (Tab t = suchen(mitPfad)) co_return t;
  const auto stand =
      (co_await hoechstens(geduldMs, amLaufwerk([pfad] { return dateistand(pfad); }))).value_or(std::nullopt);
  if (!stand) co_return nullptr;
  co_return suchen([&](const Tab& t) {
    const PdfBearbeitung& b = *t->bearbeitung;
    return b.pfad && b.dateiDamals() && b.dateiDamals()->selbe(*stand);
  });
}

Aufgabe<Bytes> gespeicherteDatei(Dokument d) {
  if (d->pfad && co_await d->dateilage() == Dateilage::unveraendert) co_return co_await DateiAbbild::lesen(*d->pfad);
  co_return co_await d->speichern();
}

// Forms of others are finished when they are opened, and their file says nothing of that yet: a total that one sees is
// signed, too. What was signed before stays as it is.
static bool zeigtMehr(const PdfBearbeitung& b) {
  const auto felder = b.alleFelder();
  const auto signiert = [](const auto& f) { return f.second->typ == FeldTyp::unterschrift && f.second->nurLesen; };
  return std::ranges::none_of(felder, signiert) &&
         std::ranges::any_of(felder, [](const auto& f) { return f.second->geaendert(); });
}

Aufgabe<Bytes> jetzigeDatei(Dokument d) {
  if (d->ungespeichert() || zeigtMehr(*d)) co_return co_await d->speichern();
  co_return co_await gespeicherteDatei(std::move(d));
}

Aufgabe<> dateiBewegen(Tab tab, std::function<Aufgabe<std::string>()> bewegen) {
  PdfBearbeitung& b = *tab->bearbeitung;
  co_await SpeicherVorgaenge::abwarten(&b);
  const Dateilage lage = co_await b.dateilage();
  Arbeitsbereich::instanz().pfadGeaendert(tab, co_await bewegen());
  if (lage == Dateilage::unveraendert) co_await b.dateiMerken();  // on another disk it has a new number and time
}

Aufgabe<bool> darfErsetztWerden(std::string pfad, Dokument eigenes) {
  const Tab tab = co_await offenerTab(pfad);
  if (!tab || tab->bearbeitung == eigenes) co_return true;
  const std::string name = DateiAktionen::dateiname(pfad);
  meldungZeigen(tab == Arbeitsbereich::instanz().aktiverTab()
                    ? tr("{0} ist gerade geöffnet. Bitte einen anderen Namen wählen.", {name})
                    : tr("{0} ist in einem anderen Tab geöffnet", {name}),
                {.fehler = true});
  co_return false;
}

}  // namespace ostrel
