// Contents call their pictures, fonts and layers by names ("/Im0"). Some programs take what people called them, and
// that may have been redacted: such a name becomes a plain one, everywhere the same.
#pragma once
#include <map>
#include <optional>
#include <set>
#include <string>

#include "data/modell/text/geschwaerzter_text.h"
#include "data/pdf_roh/datei/pdf_objekte.h"

namespace ostrel {

class Ressourcennamen {
 public:
  Ressourcennamen(const PdfObjekte& roh, const GeschwaerzterText& text);
  std::optional<PdfWert> ohne(int nummer, const PdfWert& objekt) const;  // nothing: it has none of them

 private:
  enum class Rolle { sonst, ressourcen, namen };

  void finden(const PdfWert& wert, std::set<std::string>& namen, int tiefe = 0);
  void inhaltDazu(const PdfWert& stroeme);
  PdfWert umbenannt(const PdfWert& wert, Rolle rolle, int tiefe = 0) const;
  std::string umbenannt(const std::string& inhalt) const;

  const PdfObjekte& _roh;
  std::map<std::string, std::string> _neue{};
  std::map<int, Rolle> _rollen{};  // of objects that are nothing else
  std::set<int> _inhalte{};
};

}  // namespace ostrel
