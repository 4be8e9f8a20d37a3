/*
 * Checks whether the document may be printed, asks for printer and pages, then sends the pages
 * over the network and reports the result in the editor. The job runs inside the editor's
 * ausfuehren, after the dialog: senden prepares the bytes, opens them as a document and returns
 * the closing message, while an exception from it becomes an error message on the spot.
 */
#include "widgets/ausgabe/druck_befehle.h"

#include <algorithm>

#include "data/pdfium/fremdbild.h"
#include "data/plattform/protokoll.h"
#include "data/seiteninhalt/seiten/flach.h"
#include "l10n/sprache.h"
#include "widgets/ausgabe/netzdruck_dialog.h"
#include "widgets/kern/ausgabe.h"

namespace ostrel {
namespace {

// Answers what to tell. The document's pages and what is drawn on them go out without its password.
Aufgabe<std::string> senden(EditorPtr e, std::shared_ptr<IppKlient> klient, NetzDruckAuftrag auftrag) {
  const std::string name = auftrag.drucker.name;
  std::string hinweise;
  const Bytes pdf =
      co_await mitFeldbildern(co_await mitFremdbildern(co_await e->bearbeitung->unverschluesselt()), [&](int i) {
        // Damaged pages are named just when they are part of the job; i counts from 0, so 4 is
        // told as page 5. The leading space lets the sentences follow the full stop added at the
        // end.
        if (std::ranges::find(auftrag.seiten, i) != auftrag.seiten.end())
          hinweise += ' ' + tr("Seite {0} ist beschädigt und lässt sich nicht bearbeiten.", {std::to_string(i + 1)});
      });
  const auto dokument = co_await PdfDocument::openData(pdf);
  e->meldung(tr("Sende an „{0}“ …", {name}));
  const auto fortschritt = [e](int seite, int gesamt) {
    if (gesamt > 1) e->meldung(tr("Drucke Seite {0} von {1} …", {std::to_string(seite), std::to_string(gesamt)}));
  };
  const int seiten = co_await netzDrucken(klient, auftrag, dokument, fortschritt, pdf, e->bearbeitung->name);
  co_return tr("{0} Seite(n) an „{1}“ gegeben", {std::to_string(seiten), name}) +
      (hinweise.empty() ? "" : "." + hinweise);
}

}  // namespace

std::vector<Befehl> DruckBefehle::befehle() {
  return {{.id = "drucken",
           .symbol = "drucken",
           .titel = trSpaeter("Drucken …"),
           .aktion = [this] { return drucken(); },
           .kuerzel = "Strg+P",
           .tippenBleibt = true},
          {.id = "netzdrucken",
           .symbol = "netzdrucker",
           .titel = trSpaeter("Drucker im Netzwerk …"),
           .aktion = [this] { return drucken(); },
           .tippenBleibt = true}};
}

Aufgabe<> DruckBefehle::drucken() {
  if (e->beschaeftigt()) co_return;
  if (!e->bearbeitung->rechte().drucken)
    co_return e->meldung(tr("Die Berechtigungen dieses PDFs erlauben kein Drucken"), {.fehler = true});
  if (!co_await darfAusgeben(e, Ausgabeart::drucken)) co_return;
  const auto auftrag = co_await netzDruckDialog(e->seitenIndex(), e->bearbeitung->seitenzahl());
  // The dialog was awaited, so the document may have gone out of view or become busy; both are
  // asked again.
  if (!auftrag || !e->gezeigt() || e->beschaeftigt()) co_return;
  const auto klient = std::make_shared<IppKlient>();
  co_await e->ausfuehren(
      [e = e, klient, auftrag = *auftrag]() -> Aufgabe<> {
        try {
          e->meldung(co_await senden(e, klient, auftrag));
        } catch (...) {
          e->meldung(tr("Drucken nicht möglich: {0}", {fehlerText()}), {.fehler = true});
        }
      },
      true);
  // Made outside the task, so it can be closed here once sending has succeeded or failed.
  klient->schliessen();
}

}  // namespace ostrel
