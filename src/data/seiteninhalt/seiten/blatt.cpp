/*
 * Lays out several pages on each sheet with PDFium, on the engine's worker, after hidden layers
 * were taken out.
 */
#include "data/seiteninhalt/seiten/blatt.h"

#include "data/pdfium/arbeit.h"
#include "data/seiteninhalt/seiten/verborgenes.h"
#include "engine/arbeiter.h"
#include "grund/fehler.h"

namespace ostrel {

Aufgabe<Bytes> mehrereSeitenProBlatt(Bytes pdf, int spalten, int zeilen, double breite, double hoehe) {
  co_return co_await BackgroundWorker::compute([=] {
    const Bytes sichtbares = ohneVersteckteEbenen(pdf);  // PDFium reads from it until the end
    const DokumentGriff quelle = dokumentOeffnen(sichtbares);
    // An empty handle means that PDFium could not build the sheets; quelle has to stay open until
    // they are made.
    const DokumentGriff blaetter(
        FPDF_ImportNPagesToOne(quelle.get(), float(breite), float(hoehe), size_t(spalten), size_t(zeilen)));
    if (!blaetter) throw ZustandFehler("Blätter ließen sich nicht anlegen");
    return dokumentBytes(blaetter.get());
  });
}

}  // namespace ostrel
