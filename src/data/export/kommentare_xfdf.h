// Comments as XFDF (ISO 19444-1), to exchange them with other programs. Positions in such files count from the page's
// own zero point, ours from the lower left corner of what is visible: `ursprunge` has that corner for each page.
#pragma once
#include <map>
#include <pugixml.hpp>
#include <string>
#include <vector>

#include "data/modell/anmerkungen/anmerkung.h"
#include "data/pdfium/fremde_anmerkung.h"

namespace ostrel {

struct SeitenKommentare {
  std::vector<AnmerkungPtr> eigene{};
  std::vector<FremdeAnmerkungPtr> fremde{};
};

struct XfdfAusgabe {
  int geschrieben = 0, uebersprungen = 0;  // kinds for which XFDF has no element, such as pictures
  std::string text;
};
XfdfAusgabe kommentareAlsXfdf(const std::vector<SeitenKommentare>& seiten, const std::string& name,
                              const std::vector<PdfPunkt>& ursprunge);

struct XfdfEingabe {
  std::map<int, std::vector<AnmerkungPtr>> seiten{};  // by page index
  // What was said to comments that the file lacks, below notes with their names.
  std::map<int, std::vector<AnmerkungPtr>> gespraeche{};
  int eingelesen = 0, uebersprungen = 0;  // elements of the file
};
// Throws FormatFehler when the file is no XML.
XfdfEingabe kommentareAusXfdf(const Bytes& datei, int seitenzahl, const std::vector<PdfPunkt>& ursprunge);

pugi::xml_node xfdfBeginnen(pugi::xml_document& leer);  // answers the root element
std::vector<double> xfdfZahlen(std::string_view text);  // what is no number is left out

}  // namespace ostrel
