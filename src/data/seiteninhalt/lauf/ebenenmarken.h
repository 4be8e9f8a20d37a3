// Which objects of a page lie on layers that its document hides.
#pragma once
#include <map>
#include <string>

#include "data/pdf_roh/dokument/pdf_ebenen.h"
#include "data/pdf_roh/inhalt/inhalt_strom.h"

namespace ostrel {

class Ebenenmarken {
 public:
  Ebenenmarken(const PdfObjekte& roh, const Ebenensicht& sicht) : _roh(roh), _sicht(sicht) {}
  bool versteckt(const Inhaltsstrom& strom, const Malobjekt& o);

 private:
  bool versteckt(const Inhaltsstrom& strom, const Malobjekt::Marke& m);

  const PdfObjekte& _roh;
  const Ebenensicht& _sicht;
  std::map<const Inhaltsstrom*, std::map<std::string, bool, std::less<>>> _bekannt{};  // by operator
};

}  // namespace ostrel
