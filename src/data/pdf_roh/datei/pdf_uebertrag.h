// Copies values from one PDF into another, together with the objects that they refer to.
#pragma once
#include <unordered_map>
#include <vector>

#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

class PdfUebertrag {
 public:
  PdfUebertrag(PdfRoh& ziel, const PdfObjekte& quelle) : _ziel(ziel), _quelle(quelle) {}

  // The object `dort` of the source is the object `hier` of the new file; 0: references to it are dropped.
  void zuordnen(int dort, int hier) { _nummern[dort] = hier; }
  int hier(int dort) const;  // 0 when it was not copied

  // The copy. Pages, tags, annotations and fields are not copied but dropped, unless they have a number here:
  // references to them become null in arrays and go missing in dictionaries.
  PdfWert kopie(const PdfWert& wert);

 private:
  PdfWert uebersetzt(const PdfWert& wert);
  int nummerFuer(int dort);
  int bild(int dort, const PdfWert& objekt);

  PdfRoh& _ziel;
  const PdfObjekte& _quelle;
  std::unordered_map<int, int> _nummern;
  std::vector<int> _offen;                       // numbered, but not yet copied
  std::unordered_multimap<size_t, int> _bilder;  // what was copied, by a hash of its data
};

}  // namespace ostrel
