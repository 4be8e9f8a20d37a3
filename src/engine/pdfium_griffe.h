// Owners of PDFium's handles, and its text getters as plain strings. For code that runs on the engine's worker.
// Declare them in the order document, page, annotation or text page: they close in the reverse one, as PDFium needs it.
#pragma once
#include <memory>
#include <optional>
#include <string>
#include <type_traits>

#include "engine/pdfium.h"
#include "grund/bytes.h"
#include "grund/text.h"

namespace ostrel {

template <auto* schliessen>
struct Schliesser {
  template <class T>
  void operator()(T* griff) const {
    (*schliessen)(griff);
  }
};
template <class Griff, auto* schliessen>
using Eigner = std::unique_ptr<std::remove_pointer_t<Griff>, Schliesser<schliessen>>;

using DokumentGriff = Eigner<FPDF_DOCUMENT, &FPDF_CloseDocument>;
using SeitenGriff = Eigner<FPDF_PAGE, &FPDF_ClosePage>;
using TextseitenGriff = Eigner<FPDF_TEXTPAGE, &FPDFText_ClosePage>;
using AnmerkungsGriff = Eigner<FPDF_ANNOTATION, &FPDFPage_CloseAnnot>;
using BildGriff = Eigner<FPDF_BITMAP, &FPDFBitmap_Destroy>;
using SchriftGriff = Eigner<FPDF_FONT, &FPDFFont_Close>;  // only for fonts that you loaded
using XObjektGriff = Eigner<FPDF_XOBJECT, &FPDF_CloseXObject>;
using SuchGriff = Eigner<FPDF_SCHHANDLE, &FPDFText_FindClose>;
using WeblinkGriff = Eigner<FPDF_PAGELINK, &FPDFLink_CloseWebLinks>;
using StrukturGriff = Eigner<FPDF_STRUCTTREE, &FPDF_StructTree_Close>;
using SkriptGriff = Eigner<FPDF_JAVASCRIPT_ACTION, &FPDFDoc_CloseJavaScriptAction>;
using AusschnittGriff = Eigner<FPDF_CLIPPATH, &FPDF_DestroyClipPath>;
// Only for objects outside a page: `release()` them right before an insertion, which takes them even when it fails.
using ObjektGriff = Eigner<FPDF_PAGEOBJECT, &FPDFPageObj_Destroy>;

// The form environment of a document. Close its pages and annotations first.
class FormularGriff {
 public:
  explicit FormularGriff(FPDF_DOCUMENT dokument);
  FormularGriff(const FormularGriff&) = delete;
  FormularGriff& operator=(const FormularGriff&) = delete;
  ~FormularGriff();
  FPDF_FORMHANDLE get() const { return _griff; }

 private:
  FPDF_FORMFILLINFO _angaben;  // PDFium keeps its address
  FPDF_FORMHANDLE _griff;
};

// Reads a text through a getter of the form `unsigned long (buf, bytes)`; empty when the value is missing:
//   breitLesen([&](auto* buf, unsigned long bytes) { return FPDFBookmark_GetTitle(eintrag, buf, bytes); })
template <class Leser>
std::u16string breitLesen16(Leser&& lesen) {
  const unsigned long bytes = lesen(static_cast<char16_t*>(nullptr), 0ul);
  std::u16string text(bytes / 2, u'\0');
  if (bytes < 2 || lesen(text.data(), bytes) != bytes) return {};
  std::erase(text, u'\0');  // some writers store wide texts as narrow ones
  return text;
}
template <class Leser>
std::string breitLesen(Leser&& lesen) {
  return zuUtf8(breitLesen16(lesen));
}
// The same for getters of 8-bit texts; the bytes come as they are.
template <class Leser>
std::string schmalLesen(Leser&& lesen) {
  const unsigned long bytes = lesen(static_cast<char*>(nullptr), 0ul);
  std::string text(bytes, '\0');
  if (!bytes || lesen(text.data(), bytes) != bytes) return {};
  return text.substr(0, text.find('\0'));
}

// Opens a document from memory for the length of one job; the bytes must outlive it. Throws PdfException.
DokumentGriff dokumentOeffnen(const Bytes& daten, const std::optional<std::string>& kennwort = std::nullopt);
// The document as PDFium writes it (FPDF_SaveAsCopy with these flags). Throws PdfException.
Bytes dokumentBytes(FPDF_DOCUMENT dokument, unsigned long flags = FPDF_NO_INCREMENTAL);

// PDFium mixes up the words of lines that the page shows upside down. They are read as if it were not turned.
TextseitenGriff textLaden(FPDF_PAGE seite);

}  // namespace ostrel
