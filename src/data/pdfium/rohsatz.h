// Text of any script in the syntax of PDF, for passes that do without the engine. Its fonts go along in the file.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "data/modell/text/text_format.h"
#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdfium/glyphensatz.h"

namespace ostrel {

class Rohsatz {
 public:
  Rohsatz() = default;
  Rohsatz(const Rohsatz&) = delete;
  ~Rohsatz();

  // Operators that show the line from the present place on, between BT and ET.
  std::string zeile(std::string_view text, const TextFormat& format, double groesse);
  std::vector<PdfWert::Eintrag> schriften(PdfRoh& roh) const;  // that these name, for the resources

 private:
  struct Schrift {
    hb_face_t* gesicht = nullptr;
    std::u32string zeichen{};
    std::vector<uint32_t> glyphen{};
  };
  struct Bild {  // of letters whose font no file can take along, such as emoji
    std::u32string text{};
    Glyphenbild pixel{};
    double breite = 0;  // thousandths of the font size
  };
  static PdfWert bildschrift(PdfRoh& roh, const Bild& bild);
  size_t schrift(hb_face_t* gesicht);
  size_t bild(const Glyphenlauf& lauf);
  std::vector<Schrift> _schriften;
  std::vector<Bild> _bilder;
};

}  // namespace ostrel
