/*
 * Refuses to alter page content: both tasks that would rewrite it, and any request for new page
 * sizes, end in a ZustandFehler with a translated message. The queries for a font and for headings
 * answer with nothing found.
 */
#include "data/pdfium/seiten_inhalt.h"

#include "data/pdfium/flach.h"
#include "data/pdfium/ueberschriften.h"
#include "grund/fehler.h"
#include "l10n/sprache.h"

namespace ostrel {

bool InhaltAuftrag::leer() const {
  return objekte.empty() && seitenTexte.empty() && texte.empty() && zusaetze.empty() && ocr.empty() && !ueberlagerung &&
         !graustufen && !einfaerben && schriften.empty() && !optimieren && !alsBildDpi && schwaerzung.empty();
}

Aufgabe<InhaltErgebnis> seitenInhaltSchreiben(Bytes, InhaltAuftrag) {
  // The co_return below is never reached, but it makes this a coroutine, so the error arises in
  // its body.
  throw ZustandFehler(tr("Der Seiteninhalt lässt sich nicht ändern"));
  co_return InhaltErgebnis{};
}

void seitenMasseSchreiben(PdfRoh&, const std::map<int, PdfRechteck>& zuschnitt,
                          const std::map<int, SeitenGroesse>& groesse) {
  // With both maps empty this does nothing, so callers without size changes get through.
  if (!zuschnitt.empty() || !groesse.empty()) throw ZustandFehler(tr("Die Seitengröße lässt sich nicht ändern"));
}

Aufgabe<FlachErgebnis> flachUndPruefen(Bytes, std::optional<std::set<int>>) {
  throw ZustandFehler(tr("Der Seiteninhalt lässt sich nicht ändern"));
  co_return FlachErgebnis{};
}

std::optional<Bytes> einbettbareSchrift() { return std::nullopt; }

Aufgabe<std::vector<Ueberschrift>> ueberschriftenErkennen(std::shared_ptr<PdfDocument>) {
  co_return std::vector<Ueberschrift>();
}

}  // namespace ostrel
