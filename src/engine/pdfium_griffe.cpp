#include "engine/pdfium_griffe.h"

#include <iterator>

#include "engine/kennwort.h"
#include "engine/zahlen_kuerzen.h"
#include "grund/abbild.h"
#include "grund/fehler.h"

namespace ostrel {

FormularGriff::FormularGriff(FPDF_DOCUMENT dokument) : _griff(FPDFDOC_InitFormFillEnvironment(dokument, &_angaben)) {}

FormularGriff::~FormularGriff() {
  if (_griff) FPDFDOC_ExitFormFillEnvironment(_griff);
}

DokumentGriff dokumentOeffnen(const Bytes& daten, const std::optional<std::string>& kennwort) {
  const auto versuch = [&](const char* k) {
    return DokumentGriff(FPDF_LoadMemDocument64(daten.data(), daten.size(), k));
  };
  DokumentGriff dokument = versuch(kennwort ? kennwortAnfang(*kennwort).c_str() : nullptr);
  if (!dokument && kennwort && FPDF_GetLastError() == FPDF_ERR_PASSWORD)
    dokument = versuch(kennwortAnfang(kennwortVereinheitlicht(*kennwort)).c_str());  // PDFium takes passwords as they come
  if (dokument) return dokument;

  static constexpr const char* NAMEN[] = {"SUCCESS",  "UNKNOWN", "FILE",    "FORMAT",   "PASSWORD",
                                          "SECURITY", "PAGE",    "XFALOAD", "XFALAYOUT"};
  unsigned long fehler = FPDF_GetLastError();
  if (fehler == FPDF_ERR_SUCCESS) fehler = FPDF_ERR_UNKNOWN;
  const std::string nummer = std::to_string(fehler);
  throw PdfException("Failed to load PDF document " +
                         (fehler < std::size(NAMEN) ? "(FPDF_ERR_" + std::string(NAMEN[fehler]) + ": " + nummer + ")"
                                                    : "(FPDF_GetLastError=" + nummer + ")") +
                         ".",
                     fehler);
}

Bytes dokumentBytes(FPDF_DOCUMENT dokument, unsigned long flags) {
  // PDFium reports not every failed write, so the writer keeps its own account.
  struct Schreiber : FPDF_FILEWRITE {
    AbbildSchreiber datei;
    bool voll = false;
  } schreiber;
  schreiber.write = [](FPDF_FILEWRITE* selbst, const void* daten, unsigned long laenge) -> int {
    auto& s = static_cast<Schreiber&>(*selbst);
    try {
      s.datei.anfuegen({static_cast<const char*>(daten), laenge});
    } catch (const std::exception&) {
      s.voll = true;
    }
    return !s.voll;
  };
  if (!FPDF_SaveAsCopy(dokument, &schreiber, flags) || schreiber.voll || schreiber.datei.size() == 0)
    throw ZustandFehler("PDF ließ sich nicht speichern");
  return schreiber.datei.fertig(zahlenKuerzen);
}

}  // namespace ostrel
