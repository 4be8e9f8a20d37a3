// The objects that contents really use. Resource dictionaries list more, and are often shared by pages: what was taken
// out of one page could stay in the file because another one merely lists it.
#pragma once
#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <utility>

#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

struct Inhaltstext {  // the streams of a page, joined
  std::string text{};
  bool ganz = true;  // all of it could be decoded
};
Inhaltstext inhaltstext(const PdfObjekte& roh, const PdfWert& seite);

bool traegtText(const PdfWert& eigenschaften);  // marked content with a text of its own

class InhaltNutzung {
 public:
  explicit InhaltNutzung(const PdfObjekte& roh) : _roh(roh) {}

  void seite(const PdfWert& seite);  // its content and the appearances of its annotations

  // Object numbers of pictures, forms, patterns, glyph procedures, and of marked content that carries a text.
  const std::set<int>& objekte() const { return _objekte; }
  // Kind and name of what was found in the page's own dictionary: certain for one page alone.
  using Name = std::pair<std::string, std::string>;
  const std::set<Name>& seitennamen() const { return _seitennamen; }

 private:
  struct Umgebung {
    PdfWert ressourcen{}, seitenressourcen{};
    bool derSeite = true;  // `ressourcen` are those of the page
  };
  void inhalt(std::string_view text, const Umgebung& u, int tiefe);
  void strom(const PdfWert& verweis, const Umgebung& u, int tiefe);  // a form, pattern or glyph
  void zustand(const PdfWert& zustand, const Umgebung& u, int tiefe);
  void schrift(const PdfWert& schrift, const Umgebung& u, int tiefe);
  bool neu(const PdfWert& verweis);

  const PdfObjekte& _roh;
  std::set<int> _objekte{};
  std::set<Name> _seitennamen{};
};

// The numbers by which tags find their content (/MCID), where something is painted. Nothing when the page cannot be
// read.
std::optional<std::set<int64_t>> gefuellteMarken(const PdfObjekte& roh, const PdfWert& seite);

// Takes off the pages' lists what they do not paint. Answers whether there was anything: only a new file is without it.
// `auchEbenen`: their names, too; on plans that list many this takes its time.
bool ressourcenKuerzen(PdfRoh& roh, bool auchEbenen = false);
// Fields need the fonts alone that their form lists for them. Signing programs list pictures of signatures there, too,
// which would outlive these. Answers whether there were any.
bool formularvorgabenKuerzen(PdfRoh& roh);

}  // namespace ostrel
