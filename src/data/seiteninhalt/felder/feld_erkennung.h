// Finds the places to fill in on a drawn form, from its lines, boxes and characters alone. All lengths are points, from
// the lower left corner of the page's visible box.
#pragma once
#include <string>
#include <vector>

#include "data/modell/formular/formular.h"

namespace ostrel {

using Rechtecke = std::vector<PdfRechteck>;

struct Feldspuren {
  double breite = 0, hoehe = 0;  // of the page
  Rechtecke felder{};            // that it has already
  Rechtecke kaestchen{}, waagrechte{}, senkrechte{};
  struct Zeichen {
    char32_t code = 0;
    PdfRechteck rechteck{};
    bool wortanfang = false;  // a blank stands before it
  };
  std::vector<Zeichen> zeichen{};
  Rechtecke bilder{};                 // pictures of any kind
  std::vector<PdfPunkt> zeichnung{};  // points of what is neither a box nor a line along the page
  struct Grund {
    PdfRechteck rechteck{};
    bool dunkel = false;
  };
  std::vector<Grund> gruende{};  // painted areas, the topmost last

  // Sorts one part of a drawn path into boxes and lines.
  void pfadEinordnen(const Linienzug& punkte);
  void schraege(PdfPunkt von, PdfPunkt nach);
  bool voll() const {  // a drawing, no form
    return kaestchen.size() + waagrechte.size() + senkrechte.size() + gruende.size() > 20'000 ||
           zeichnung.size() > 200'000;
  }
};

struct Feldvorschlag {
  FeldTyp typ = FeldTyp::text;  // or kontrollkaestchen
  PdfRechteck rechteck{};
  std::string name{};
  int zellen = 0;  // printed ones for single letters, equally wide
};
std::vector<Feldvorschlag> felderVorschlagen(const Feldspuren& spuren);

Rechtecke linienVerbinden(Rechtecke linien, bool waagrecht);  // pieces of one line become one
// The enclosed cells of a drawing of lines.
Rechtecke zellenFinden(const Rechtecke& waagrechte, const Rechtecke& senkrechte, double breite, double hoehe);

}  // namespace ostrel
