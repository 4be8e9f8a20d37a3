// What stands on a page, letter by letter. The content stream knows every glyph, its place and its width; PDFium tells
// how large it is drawn, and what it says where the font tells nothing.
#pragma once
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <unordered_set>
#include <utility>
#include <vector>

#include "engine/pdfium.h"
#include "engine/seitentext.h"

namespace ostrel {

struct Inhaltsstrom;
struct NativeDocument;
class PdfObjekte;
class PdfWert;

struct Buchstabe {
  std::u16string text{};            // mostly one character; a ligature has several
  PdfPunkt ursprung{}, richtung{};  // on the baseline, and where that runs to
  double weite = 0, groesse = 0;    // without what programs put between letters; of the font, as it appears
  PdfRechteck tinte{};              // where it is drawn, as PDFium tells it
  FPDF_PAGEOBJECT objekt = nullptr;
  std::optional<PdfRechteck> rahmen{};  // of its cell, or of the page: it is clipped there
  int zelle = 0;                        // as that of Zeichenangabe
  bool imBlatt = false;                 // that is one of a spreadsheet: its lines follow one another
  int gemalt = 0;                       // which field or typed text was painted into the page there; 0: none
  bool leer() const { return text == u" "; }
  PdfRechteck platz() const;                     // from the baseline to the top of capitals
  std::optional<PdfTextDirection> lauf() const;  // nothing: it runs askew, or upside down
};

// Joined letters that a font without a character map only names ("f_f"): PDFium tells their codes, as control
// characters.
std::map<char32_t, std::u32string> verbundeneBuchstaben(const PdfObjekte& roh, const PdfWert& schrift);
// … and those that its map spells with turned bytes, by their codes.
std::map<std::string, std::u16string> vertauschteLigaturen(const PdfObjekte& roh, const PdfWert& schrift);
using Verbundene = std::map<std::pair<FPDF_PAGEOBJECT, char32_t>, std::u32string>;  // the same by the objects of a page
Verbundene verbundeneBuchstaben(const PdfObjekte& roh, const Inhaltsstrom& strom, FPDF_PAGE seite);

// The file behind a document, as far as reading needs it. For the worker.
class Buchstabenleser {
 public:
  // None when the document's pages are not those of its file.
  static std::shared_ptr<Buchstabenleser> von(NativeDocument& dokument);
  explicit Buchstabenleser(const NativeDocument& dokument);
  ~Buchstabenleser();

  // A font makes so much text of few codes that PDFium must not read it.
  bool zuVielText(int index);
  static bool zuVielText(NativeDocument& dokument, int index);
  static Verbundene verbundene(NativeDocument& dokument, FPDF_PAGE seite, int index);
  // In the order of the file. Nothing when PDFium must read alone: it sees other objects, or the text runs downwards.
  std::optional<std::vector<Buchstabe>> lesen(FPDF_PAGE seite, FPDF_TEXTPAGE text, int index);
  // The page's content, as it was read for its letters.
  std::shared_ptr<const Inhaltsstrom> inhalt(int index);

 private:
  struct Kern;
  std::unique_ptr<Kern> _kern;
};

// Lines out of letters, in reading order, as PDFium would tell them. `erkannt`: by text recognition, which takes the
// columns of tables for texts of their own, and parts of words, too.
PdfPageRawText zeilenAusBuchstaben(std::vector<Buchstabe> buchstaben, bool erkannt = false);

}  // namespace ostrel
