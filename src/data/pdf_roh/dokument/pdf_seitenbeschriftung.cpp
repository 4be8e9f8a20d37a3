/*
 * Turns label ranges into a /Nums list, in which each start is followed by its form. The keys of a
 * number tree must ascend, so the ranges have to come in sorted.
 */
#include "data/pdf_roh/dokument/pdf_seitenbeschriftung.h"

namespace ostrel {

PdfWert pageLabelsDict(const std::vector<LabelBereich>& bereiche) {
  PdfWert nummern = PdfWert::liste({});
  for (const LabelBereich& b : bereiche) {
    PdfWert form = PdfWert::dict();
    const bool nummeriert = b.stil != NummernStil::keiner;
    if (nummeriert) form.setzen("/S", PdfWert::name("/" + std::string(pdfVon(b.stil))));
    if (!b.praefix.empty()) form.setzen("/P", PdfWert::text(b.praefix));
    // Readers take 1 when /St is missing.
    if (nummeriert && b.erste != 1) form.setzen("/St", b.erste);
    nummern.anfuegen(b.start);
    nummern.anfuegen(std::move(form));
  }
  return PdfWert::dict({{"/Nums", std::move(nummern)}});
}

}  // namespace ostrel
