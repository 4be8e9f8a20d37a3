// Lays out a line of any script with the system's fonts and embeds the fonts that it takes.
#pragma once
#include <map>
#include <string_view>

#include "data/pdfium/schrift.h"

using PangoContext = struct _PangoContext;
using PangoFont = struct _PangoFont;
using hb_face_t = struct hb_face_t;

namespace ostrel {

class Schrift::Satz {
 public:
  explicit Satz(FPDF_DOCUMENT dokument);
  Satz(const Satz&) = delete;
  ~Satz();
  Zeile zeile(std::string_view text, const TextFormat& format, double groesse);

 private:
  struct Lauf;
  FPDF_FONT eingebettet(hb_face_t* gesicht);  // null when the font cannot be embedded
  void setzen(const Lauf& lauf, double groesse, Objekte& ziel);

  FPDF_DOCUMENT _dokument;
  PangoContext* _kontext;
  std::map<hb_face_t*, SchriftGriff> _schriften;  // holds a reference to each face
};

}  // namespace ostrel
