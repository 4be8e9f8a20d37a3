#include "engine/pdfium_griffe.h"

#include <iterator>

#include "data/pdf_roh/datei/pdf_roh.h"
#include "engine/kennwort.h"
#include "engine/zahlen_kuerzen.h"
#include "grund/abbild.h"
#include "grund/fehler.h"
#include "grund/zahl.h"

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
    dokument =
        versuch(kennwortAnfang(kennwortVereinheitlicht(*kennwort)).c_str());  // PDFium takes passwords as they come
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

namespace {

bool gepackt(std::string_view daten) {
  if (daten.size() < 2) return false;
  const unsigned a = uint8_t(daten[0]), b = uint8_t(daten[1]);
  return (a & 15) == 8 && (a * 256 + b) % 31 == 0;  // the two bytes with which deflated data begin
}

// PDFium leaves the metadata of pictures, layers and fonts packed, but no longer says so.
Bytes mitLesbarenMetadaten(Bytes pdf) {
  constexpr std::string_view ART = "/Type/Metadata", OBJEKT = " 0 obj", STROM = "stream\r\n";
  const std::string_view text = pdf.text();
  std::optional<PdfRoh> roh;
  for (size_t ort = 0; (ort = text.find(ART, ort)) != std::string_view::npos; ort += ART.size()) {
    const size_t daten = text.find(STROM, ort), kopf = text.rfind(OBJEKT, ort);
    if (daten == std::string_view::npos || kopf == std::string_view::npos) break;
    if (!gepackt(text.substr(daten + STROM.size(), 2))) continue;
    if (!roh) roh.emplace(pdf);
    const size_t zeile = text.rfind('\n', kopf) + 1;
    const int n = int(ganzLesen(text.substr(zeile, kopf - zeile)).value_or(0));
    PdfWert w = roh->objekt(n);
    if (!w.istStrom() || !w["/Type"].istName("/Metadata") || w.hat("/Filter")) continue;
    w.setzen("/Filter", PdfWert::name("/FlateDecode"));
    roh->setzen(n, std::move(w));
  }
  return roh ? roh->nachtragen() : pdf;
}

}  // namespace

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
  return mitLesbarenMetadaten(schreiber.datei.fertig(zahlenKuerzen));
}

namespace {

bool aufDemKopf(FPDF_TEXTPAGE text) {  // most of it, as a page shows it that is turned by a half
  int aufrecht = 0;
  for (int i = 0, n = FPDFText_CountChars(text); i < n; ++i) {
    FS_MATRIX m;
    if (FPDFText_GetMatrix(text, i, &m)) aufrecht += (m.a > 0) - (m.a < 0);
  }
  return aufrecht > 0;
}

}  // namespace

TextseitenGriff textLaden(FPDF_PAGE seite) {
  TextseitenGriff text(seite ? FPDFText_LoadPage(seite) : nullptr);
  if (!text || FPDFPage_GetRotation(seite) != 2 || !aufDemKopf(text.get())) return text;
  FPDFPage_SetRotation(seite, 0);
  text.reset(FPDFText_LoadPage(seite));
  FPDFPage_SetRotation(seite, 2);
  return text;
}

}  // namespace ostrel
