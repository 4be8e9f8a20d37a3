// All passes of a save, on a file that is its own source.
#include "data/pdf_roh/anmerkungen/pdf_nachtrag_annotationen.h"
#include "data/pdf_roh/dokument/pdf_lesezeichen.h"
#include "data/pdf_roh/dokument/pdf_nachtrag_dokument.h"
#include "data/pdf_roh/formular/pdf_nachtrag_acroform.h"

// Runs the passes in sequence on one target, so that each works on what the previous ones left
// behind. Source and target are parsed from the same bytes.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* daten, size_t laenge) {
  using namespace ostrel;
  // Only std::runtime_error counts as a proper refusal of broken input; any other exception ends
  // the run as a finding.
  try {
    const Bytes bytes(std::string(reinterpret_cast<const char*>(daten), laenge));
    const auto quelle = std::make_shared<const PdfDatei>(bytes);
    PdfRoh roh(bytes);
    // Clears the entry in the target only; `quelle` still has its own.
    roh.katalogSetzen("/StructTreeRoot", {});
    SeitenHerkuenfte seiten;
    // Source pages count from 1: the first page becomes {0, 1}.
    for (size_t i = 0; i < roh.seitenNummern().size(); ++i) seiten.push_back(SeitenHerkunft{0, int(i) + 1});
    annotationenIndirekt(roh);
    namenSchreiben(roh);
    korrekturenSchreiben(roh);
    AcroFormAuftrag auftrag;
    auftrag.ohneSignaturen = true;
    auftrag.schalterWerte = {{"a", "Ja"}};
    auftrag.neueFelder = {{"a", neuesFeld({.name = "a.b", .typ = FeldTyp::optionsfeld})}};
    auftrag.umgebauteFelder = {{"a", {neuesFeld({.name = "c.d", .pflicht = true})}}};
    auftrag.seiten = seiten;
    auftrag.quellen = {{0, quelle}};
    acroFormSchreiben(roh, auftrag);
    signaturResteTilgen(roh);
    ausQuellenUebernehmen(roh, seiten, auftrag.quellen);
    lesezeichenSchreiben(roh, {{.titel = "a", .oben = 1}});
    linkZieleSchreiben(roh);
    antwortenVerknuepfen(roh);
    linienSchreiben(roh);
    stilSchreiben(roh);
    mischmodusSchreiben(roh);
    tabReihenfolgeSchreiben(roh, "S");
    papierUnterlegen(roh, {{0, 1}});
    const PdfDatei neu(roh.nachtragen());
    // A damaged source may lose or gain pages; with an intact one the saved file must have as many
    // as before.
    if (!quelle->beschaedigt() && neu.seitenNummern().size() != seiten.size()) __builtin_trap();
  } catch (const std::runtime_error&) {
  }
  return 0;
}
