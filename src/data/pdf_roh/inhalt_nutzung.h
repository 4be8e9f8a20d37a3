// The objects that contents really use. Resource dictionaries list more, and are often shared by pages: what was taken
// out of one page could stay in the file because another one merely lists it.
#pragma once
#include <set>
#include <string_view>

#include "data/pdf_roh/pdf_objekte.h"

namespace ostrel {

class InhaltNutzung {
 public:
  explicit InhaltNutzung(const PdfObjekte& roh) : _roh(roh) {}

  void seite(const PdfWert& seite);  // its content and the appearances of its annotations

  // Object numbers of pictures, forms, patterns, glyph procedures, and of marked content that carries a text.
  const std::set<int>& objekte() const { return _objekte; }

 private:
  struct Umgebung {
    PdfWert ressourcen{}, seitenressourcen{};
  };
  void inhalt(std::string_view text, const Umgebung& u, int tiefe);
  void strom(const PdfWert& verweis, const Umgebung& u, int tiefe);  // a form, pattern or glyph
  void zustand(const PdfWert& zustand, const Umgebung& u, int tiefe);
  void schrift(const PdfWert& schrift, const Umgebung& u, int tiefe);
  bool neu(const PdfWert& verweis);

  const PdfObjekte& _roh;
  std::set<int> _objekte{};
};

}  // namespace ostrel
