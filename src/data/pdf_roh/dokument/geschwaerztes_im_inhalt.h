// What contents tell without showing it where people read: descriptions in their marks, comments, scripts and
// XML that are streams, and text of pictures that no search reads, such as tiling patterns, masks and templates of
// pages. Fonts of companies are called after them.
#pragma once
#include <map>
#include <optional>
#include <set>
#include <string>

#include "data/modell/text/geschwaerzter_text.h"
#include "data/pdf_roh/inhalt/inhalt_strom.h"

namespace ostrel {

class GeschwaerztesImInhalt {
 public:
  GeschwaerztesImInhalt(const PdfObjekte& roh, const GeschwaerzterText& text);
  std::optional<PdfWert> ohne(int nummer, const PdfWert& strom);  // nothing: it tells none of it

 private:
  void finden(const PdfWert& wert, int tiefe = 0);
  void inhaltDazu(const PdfWert& stroeme);
  void ungesehenesDazu(const PdfWert& wert, const PdfWert& ressourcen);
  std::string ohneWorte(const std::string& text) const;
  std::string ohneMarken(const std::string& inhalt) const;
  std::string ohneText(const PdfWert& strom, std::string inhalt, const PdfWert& ressourcen);

  const PdfObjekte& _roh;
  const GeschwaerzterText& _text;
  std::set<int> _inhalte{}, _texte{}, _gezeigt{}, _profile{};
  std::map<int, std::string> _schriftdateien{};  // with the names of their fonts, where these tell it
  std::map<int, PdfWert> _ungesehen{};           // with the resources of the page that they belong to
  InhaltSchriften _schriften{};
};

}  // namespace ostrel
