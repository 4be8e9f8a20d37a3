// The text of a page with a box for each character. Positions count UTF-16 units, so the texts are std::u16string here
// and `charRects[i]` belongs to `fullText[i]`. Boxes are in the unrotated page's coordinates (werte.h).
#pragma once
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "engine/pdfium.h"
#include "engine/werte.h"

namespace ostrel {

class Muster;
struct NativeDocument;

// A paragraph in a cell, where the file itself says what its tables are (dateitabellen.h).
struct Dateizelle {
  int tabelle = 0, reihe = 0, spalte = 0, absatz = 0;
  bool imWort = false;  // its line goes on with the word in which the one before it ends
  bool operator==(const Dateizelle&) const = default;
};

struct Zeichenangabe {  // what is known of a character beside its place
  int zelle = 0;        // of the text's `zellen`, counted from 1; 0: in no table
  // How wide the gap at this blank is, in font sizes; below 0: the file has a blank there, told without what justified
  // lines add to it.
  float luecke = 0;
  bool operator==(const Zeichenangabe&) const = default;
};

// The letters with their own boxes, line by line.
struct PdfPageRawText {
  std::u16string fullText;
  std::vector<PdfRechteck> charRects;
  std::vector<Zeichenangabe> angaben{};  // of each; empty: nothing is known
  std::vector<Dateizelle> zellen{};
  std::vector<uint8_t> drehung{};  // where the line of each runs: quarter turns to the left; empty: not known
  bool erkannt = false;            // on a scan: where a letter stands in its word is only guessed
  bool operator==(const PdfPageRawText&) const = default;
};

// A word, a blank or a line break. Together the fragments cover the text without gaps.
struct PdfPageTextFragment {
  int index = 0, length = 0;
  PdfRechteck bounds;
  PdfTextDirection direction = PdfTextDirection::unknown;
  int end() const { return index + length; }
  bool operator==(const PdfPageTextFragment&) const = default;
};

struct PdfPageTextRange;

// The text in reading order: single blanks, one break per line, boxes as high as their line. For selection and search.
struct PdfPageText : std::enable_shared_from_this<PdfPageText> {
  int pageNumber = 0;
  std::u16string fullText;
  std::vector<PdfRechteck> charRects;
  std::vector<PdfRechteck> tinte{};      // the letters' own boxes
  std::vector<Zeichenangabe> angaben{};  // as those of PdfPageRawText
  std::vector<Dateizelle> zellen{};
  std::vector<PdfPageTextFragment> fragments;
  bool erkannt = false;  // as that of PdfPageRawText

  std::u16string_view text(const PdfPageTextFragment& f) const;
  std::span<const PdfRechteck> rects(const PdfPageTextFragment& f) const;

  // −1 when the position lies in no fragment; the number of fragments at the end of the text.
  int getFragmentIndexForTextIndex(int position) const;
  const PdfPageTextFragment* getFragmentForTextIndex(int position) const;  // null when there is none

  std::vector<PdfPageTextRange> allMatches(std::u16string_view text, bool caseInsensitive) const;
  std::vector<PdfPageTextRange> allMatches(const Muster& pattern) const;
  bool operator==(const PdfPageText& a) const;
};

// The part of a fragment that a range covers, counted from the fragment's start.
struct PdfTextFragmentBoundingRect {
  PdfPageTextFragment fragment;
  int startInFragment = 0, endInFragment = 0;
  PdfRechteck bounds;
};

struct PdfPageTextRange {
  std::shared_ptr<const PdfPageText> pageText;
  int start = 0, end = 0;  // `end` is excluded

  std::u16string_view text() const;
  PdfRechteck bounds() const;
  std::vector<PdfTextFragmentBoundingRect> enumerateFragmentBoundingRects() const;
  bool operator==(const PdfPageTextRange& a) const;
};

// Puts the raw text into reading order.
std::shared_ptr<const PdfPageText> seitentextAufbauen(const PdfPageRawText& roh, int pageNumber);

// Brings what PDFium tells the wrong way round into the order in which it is read: lines that run up or down the
// screen, when the page is shown turned by a quarter …
void inLesefolge(PdfPageRawText& roh, bool gedreht);
// … and text that reads from the right; `orte`: where each character stands along its line.
void vonRechtsOrdnen(PdfPageRawText& roh, const std::vector<double>& orte);

// What people read on a page. For the worker. `ursprung` is the lower left corner of the page's bounding box, which
// becomes the origin; `ohne`: objects that nobody sees. `inZellen` gets those that stand in the text's `zellen`.
PdfPageRawText seitentextLesen(FPDF_PAGE seite, PdfPunkt ursprung, NativeDocument* dokument = nullptr, int index = 0,
                               const std::unordered_set<FPDF_PAGEOBJECT>& ohne = {},
                               std::unordered_set<FPDF_PAGEOBJECT>* inZellen = nullptr);

struct GemalterText {
  PdfPageRawText text;   // in boxes as high as the line
  PdfRechteck rahmen{};  // that of its field, or close around it
};
// What PDFium has painted into a page (gemalte_tags.h), each field and each text by itself; none where they cannot be
// told apart.
std::vector<GemalterText> gemalteTexteLesen(FPDF_PAGE seite, NativeDocument& dokument, int index,
                                            const std::unordered_set<FPDF_PAGEOBJECT>& ohne);

}  // namespace ostrel
