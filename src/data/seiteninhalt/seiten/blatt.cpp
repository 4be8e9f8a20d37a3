#include "data/seiteninhalt/seiten/blatt.h"

#include "data/pdfium/arbeit.h"
#include "engine/arbeiter.h"
#include "grund/fehler.h"

namespace ostrel {

Aufgabe<Bytes> mehrereSeitenProBlatt(Bytes pdf, int spalten, int zeilen, double breite, double hoehe) {
  co_return co_await BackgroundWorker::compute([=] {
    const DokumentGriff quelle = dokumentOeffnen(pdf);
    const DokumentGriff blaetter(
        FPDF_ImportNPagesToOne(quelle.get(), float(breite), float(hoehe), size_t(spalten), size_t(zeilen)));
    if (!blaetter) throw ZustandFehler("Blätter ließen sich nicht anlegen");
    return dokumentBytes(blaetter.get());
  });
}

}  // namespace ostrel
