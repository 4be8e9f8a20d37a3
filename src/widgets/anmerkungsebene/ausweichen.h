// What stands below a text that grows while it is being written is shown where it will stand. Else the open field would
// hide it, and who writes a new address over the name would believe that the old street is gone.
#pragma once
#include <memory>
#include <optional>
#include <vector>

#include "widgets/kern/editor_kontext.h"
#include "widgets/malen/seiten_lage.h"

typedef struct _cairo cairo_t;

namespace ostrel {

class Ausweichen {
 public:
  void beginnen(EditorPtr e, int seite);          // the page is as it was before the text was opened
  void fragen(std::optional<TextAenderung> neu);  // what this text will move; none: nothing
  void enden() { _blatt.reset(); }
  void malen(cairo_t* c, const SeitenAnsicht& s) const;
  // Where the page has what is shown at this point; nothing where something has moved away.
  std::optional<PdfPunkt> woher(PdfPunkt punkt) const;

 private:
  struct Blatt {
    EditorPtr e;
    int index = 0;
    PdfPagePtr seite;
    std::vector<PdfRechteck> belegt;                        // besides the page's content
    std::optional<std::optional<TextAenderung>> gefragt{};  // the latest question that waits
    bool laeuft = false;
    Textumzug umzug{};
    double faktor = 0;  // for which its picture was drawn
    PdfImage bild{};
  };
  static Aufgabe<Textumzug> umzugFuer(const Blatt& b, TextAenderung neu);
  static Aufgabe<> lesen(std::shared_ptr<Blatt> b);
  static Aufgabe<> zeichnen(Blatt& b);

  std::shared_ptr<Blatt> _blatt;
};

}  // namespace ostrel
