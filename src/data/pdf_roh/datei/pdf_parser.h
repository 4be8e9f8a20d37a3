// The one tokeniser for PDF syntax: objects of files, content streams and character maps are all read with it, so that
// nothing inside a string, comment or stream can be taken for structure.
#pragma once
#include <algorithm>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "data/pdf_roh/datei/pdf_stuecke.h"
#include "data/pdf_roh/datei/pdf_wert.h"

namespace ostrel {

// An operator of a content stream with its operands. An inline image is one operator "BI" whose only operand is its
// dictionary, keys as written; `datenVon` and `datenBis` enclose its data.
struct PdfBefehl {
  std::string name;
  std::vector<PdfWert> werte;
  size_t von = 0, bis = 0;  // from the first operand to the end of the operator
  size_t datenVon = 0, datenBis = 0;
};

class PdfParser {
 public:
  explicit PdfParser(std::string_view text, size_t ab = 0) : text(text), pos(std::min(ab, text.size())) {}

  // One value of a file: "12 0 R" is a reference. Throws PdfFormatFehler.
  PdfWert wert();

  // The entries of a dictionary whose text can be copied as it is. False when it cannot: it is no dictionary, damaged,
  // or written in a way that only a parser understands, such as with comments or a key that stands twice.
  bool stuecke(std::vector<PdfStueck>& aus);

  // The next operator of a content stream; false at its end. Damaged places are skipped, nothing throws.
  // `anteile` answers the number of components of a colour space that the page's resources name (0: unknown).
  bool befehl(PdfBefehl& aus, const std::function<int(std::string_view)>& anteile = {});

  // A word of a character map or content stream counts as a value too; false at the end or where nothing can be read.
  bool naechster(PdfWert& aus);

  void leer();                           // skips white space and comments
  bool wort(std::string_view erwartet);  // skips white space and this word, if it is there

  std::string_view text;
  size_t pos = 0;
  int tiefe = 0;
  bool mitVerweisen = true;

 private:
  std::string_view wortLesen();
  PdfWert einWert();
  PdfWert dictLesen();
  PdfWert listeLesen();
  PdfWert zahlOderVerweis(std::string_view wort);
  std::string ketteLesen();
  std::string hexLesen();
  bool ueberspringen(bool& verweise);
  bool nameUeberspringen();
  bool ketteUeberspringen();
  bool zahlUeberspringen(bool& verweise);
  void bildLesen(PdfBefehl& aus, const std::function<int(std::string_view)>& anteile);
};

std::string pdfHexBytes(std::string_view ziffern);  // an odd last digit counts as followed by 0, others are skipped

constexpr bool pdfIstLeer(unsigned char c) { return c == 0 || c == 9 || c == 10 || c == 12 || c == 13 || c == 32; }
constexpr bool pdfIstGrenze(unsigned char c) {
  return c == '(' || c == ')' || c == '<' || c == '>' || c == '[' || c == ']' || c == '{' || c == '}' || c == '/' ||
         c == '%';
}

}  // namespace ostrel
