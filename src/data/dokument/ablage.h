// Annotations on their way to another page, of this or another document; copied and cut ones lie in one store for all
// open documents, apart from the system's clipboard.
#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "data/modell/anmerkungen/anmerkung.h"
#include "data/modell/seiten/messbereich.h"
#include "data/modell/seiten/seiten_sicht.h"

namespace ostrel {

class PdfBearbeitung;

struct Herkunftsseite {  // what the page was that they leave
  SeitenSicht sicht{};
  std::vector<Messbereich> messbereiche{};
  double einheit = 1;  // points
};
Herkunftsseite herkunftVon(const PdfBearbeitung& b, int seite);

// As they lie above each other on their page, whichever was selected first: copies have to look like the originals.
std::vector<AnmerkungPtr> gestapelt(const std::vector<AnmerkungPtr>& was, const PdfBearbeitung& b, int seite);

// Where the upper left corner of something comes to lie, as one sees it.
struct ObereEcke {
  PdfPunkt ort;
  int drehung = 0;  // of the page in its view, quarter turns
};

// The same place on another page: as `sammelAnpassen`, or with its corner there. On paper they stay as large as they
// are. Measurements take the scale that holds there, stamps tell its number.
std::vector<AnmerkungPtr> aufSeite(const std::vector<AnmerkungPtr>& was, const Herkunftsseite& von,
                                   const PdfBearbeitung& nach, int seite, std::optional<ObereEcke> ecke = {});

// Moved or turned on their own page, `alte` by `neue`: together they stay on it, and measurements take the scale that
// holds where they lie now.
std::vector<AnmerkungPtr> angekommen(const std::vector<AnmerkungPtr>& alte, std::vector<AnmerkungPtr> neue,
                                     const Herkunftsseite& hier);

// Larger than that page, they change their places among each other there: what would lie beside it stands at its edge.
// Who puts them there has to say so.
bool passtAuf(const std::vector<AnmerkungPtr>& was, const SeitenSicht& von, const SeitenSicht& nach);
std::string amRandText();
// They fitted on their page, and do so no more: then that is said.
bool wirdZuGross(const std::vector<AnmerkungPtr>& alte, const std::vector<AnmerkungPtr>& neue,
                 const SeitenSicht& sicht);

struct AnmerkungsAblage {
  using Dokument = std::shared_ptr<PdfBearbeitung>;

  static bool leer();
  static void setzen(const std::vector<AnmerkungPtr>& anmerkungen, const Dokument& quelle, int seite,
                     bool ausgeschnitten);
  static bool passt(const Dokument& ziel, int seite);
  // New copies for this page, at the same place, or further right and down where one like them lies there already. The
  // first one after a cut has its answers still.
  static std::vector<AnmerkungPtr> holen(const Dokument& ziel, int seite, std::optional<ObereEcke> ecke = {});
};

}  // namespace ostrel
