// Entries of a dictionary may stand in an object of their own. These helpers change them wherever they are.
#pragma once
#include <string_view>
#include <utility>

#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

// `aendern` gets the value, or that of the object which it refers to.
template <class F>
void dortAendern(PdfRoh& roh, PdfWert& wert, F&& aendern) {
  const int n = wert.verweis();
  if (n == 0) return aendern(wert);
  PdfWert ziel = roh.objekt(n);
  aendern(ziel);
  roh.setzen(n, std::move(ziel));
}

template <class F>
void eintragAendern(PdfRoh& roh, PdfWert& dict, std::string_view schluessel, F&& aendern) {
  PdfWert wert = dict[schluessel];
  dortAendern(roh, wert, std::forward<F>(aendern));
  dict.setzen(schluessel, std::move(wert));
}

}  // namespace ostrel
