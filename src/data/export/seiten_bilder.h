// Pages as pictures.
#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "grund/aufgabe.h"
#include "grund/bytes.h"

namespace ostrel {

class PdfDocument;

enum class BildFormat { png, jpeg };
std::string endungVon(BildFormat format);  // "png", "jpg"

using SeitenFortschritt = std::function<void(int seite, int seiten)>;  // the page that is worked on, from 1

// Draws pages on white with all that belongs to them, on all cores, never larger than `meistePunkte` pixels. `fertig`
// gets each picture as soon as it and all before it are there; an empty one stands for a page that cannot be drawn.
struct SeitenBild {
  int seite = 0;  // index
  int breite = 0, hoehe = 0;
  Bytes daten{};
  int dpi = 0;  // less than wanted for very large pages
};
struct BildAuftrag {
  std::vector<int> seiten;
  double dpi = 150;
  BildFormat format = BildFormat::jpeg;
  int guete = 90;
  double meistePunkte = 60e6;
};
Aufgabe<> seitenZeichnen(std::shared_ptr<PdfDocument> dokument, BildAuftrag auftrag, SeitenFortschritt fortschritt,
                         std::function<Aufgabe<>(SeitenBild)> fertig);
std::string bildName(const std::string& basis, int seite, int seitenzahl, BildFormat format);  // "Plan_S07.png"

}  // namespace ostrel
