// Lays out a line of any script with the system's fonts and embeds the fonts that it takes.
#pragma once
#include <map>
#include <string_view>

#include "data/pdfium/schrift.h"

using hb_face_t = struct hb_face_t;

namespace ostrel {

struct Glyphenlauf;

// A font for the document, with these characters alone (none: all); null when it cannot be embedded. `auchCff`: an
// OpenType font, too, which PDFium writes under the key of older ones: `InhaltLauf` mends that.
SchriftGriff schriftEinbetten(FPDF_DOCUMENT dokument, hb_face_t* gesicht, std::u32string_view zeichen,
                              bool auchCff = false);

// Marks the invisible words of letters that are drawn: people see them, other than what text recognition leaves.
constexpr const char* GEMALTE_WORTE = "OstrelGemalt";

class Schrift::Satz {
 public:
  Satz(FPDF_DOCUMENT dokument, std::u32string_view zeichen);
  Satz(const Satz&) = delete;
  ~Satz();
  Zeile zeile(std::string_view text, const TextFormat& format, double groesse);

 private:
  FPDF_FONT eingebettet(hb_face_t* gesicht);
  void setzen(const Glyphenlauf& lauf, double groesse, Objekte& ziel);
  ObjektGriff unsichtbar(const Glyphenlauf& lauf,
                         double groesse);  // what a drawn run says when it is searched or copied

  FPDF_DOCUMENT _dokument;
  std::u32string_view _zeichen;
  std::map<hb_face_t*, SchriftGriff> _schriften;  // holds a reference to each face
  struct Stumme;
  std::unique_ptr<Stumme> _stumme;  // the font for `unsichtbar`
};

}  // namespace ostrel
