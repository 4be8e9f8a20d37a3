// Takes out of pages what their document hides, for copies in which nothing would hide it any more.
#pragma once
#include <set>

#include "grund/bytes.h"

namespace ostrel {

class PdfObjekte;
class PdfRoh;

// What lies on layers that are switched off. Throws where a page cannot be read for certain. `abgeschnittenes`: also
// what is cut off of pictures and texts on the page; on the engine's worker.
Bytes ohneVersteckteEbenen(Bytes pdf, bool abgeschnittenes = false);
// The pages with pictures and texts of which a frame shows a part; `nurTexte`: with such texts.
std::set<int> mitBeschnittenem(const PdfObjekte& roh, bool nurTexte = false);
// These pages end where they are cut: nothing beside them can be shown again.
void blaetterKuerzen(PdfRoh& roh, const std::set<int>& seiten);

}  // namespace ostrel
