// Passes and readings that are still being written.
#include "data/pdfium/flach.h"
#include "data/pdfium/inhalt_durchgaenge.h"
#include "data/pdfium/schriftliste.h"
#include "data/pdfium/seiten_inhalt.h"
#include "data/pdfium/ueberschriften.h"
#include "grund/fehler.h"

namespace ostrel {

namespace {
[[noreturn]] void folgt() { throw ZustandFehler("Der Seiteninhalt lässt sich nicht ändern"); }
}  // namespace

void seitenTexteSetzen(InhaltLauf&, const std::map<int, std::vector<SeitenText>>&) { folgt(); }
void texteAendern(InhaltLauf&, const std::map<int, std::vector<TextAenderung>>&) { folgt(); }
void zusaetzeSetzen(InhaltLauf&, const std::map<int, std::vector<std::pair<SeitenZusatz, std::string>>>&,
                    const std::optional<Bytes>&) {
  folgt();
}
void textebeneSetzen(InhaltLauf&, const std::map<int, std::vector<OcrZeile>>&) { folgt(); }
SchriftErgebnis schriftenErsetzen(InhaltLauf&, const std::map<std::string, std::string>&) { folgt(); }
Aufgabe<std::vector<Ueberschrift>> ueberschriftenErkennen(std::shared_ptr<PdfDocument>) {
  co_return std::vector<Ueberschrift>();
}

Aufgabe<std::vector<SchriftEintrag>> schriftenAuflisten(std::shared_ptr<PdfDocument>) {
  co_return std::vector<SchriftEintrag>();
}

BilderErgebnis graustufen(InhaltLauf&) { folgt(); }
BilderErgebnis einfaerben(InhaltLauf&, const Einfaerbung&) { folgt(); }
OptimierErgebnis bilderOptimieren(InhaltLauf&, const BildOptimierung&) { folgt(); }
int seitenAlsBild(InhaltLauf&, int) { folgt(); }
void schwaerzen(InhaltLauf&, const std::map<int, std::vector<PdfRechteck>>&, const SchwaerzStil&) { folgt(); }

Aufgabe<FlachErgebnis> flachUndPruefen(Bytes, std::optional<std::set<int>>) {
  folgt();
  co_return FlachErgebnis{};
}
std::optional<Bytes> einbettbareSchrift() { return std::nullopt; }

}  // namespace ostrel
