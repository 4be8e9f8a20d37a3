// The page pictures of a viewer: draws what is visible first, in parts when a page is large, shows older pictures
// scaled until the right ones are there, and stays within its memory. All lengths are device pixels.
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "engine/seite.h"
#include "oberflaeche/griffe.h"

typedef struct _cairo cairo_t;
typedef struct _cairo_surface cairo_surface_t;

namespace ostrel {

struct Pixelrechteck {
  int x = 0, y = 0, b = 0, h = 0;
  bool schneidet(const Pixelrechteck& r) const { return x < r.x + r.b && r.x < x + b && y < r.y + r.h && r.y < y + h; }
  bool operator==(const Pixelrechteck&) const = default;
};

struct Bildwunsch {
  int index = 0;
  int breite = 0, hoehe = 0;  // of the whole page as shown
  Pixelrechteck teil;         // what of it is wanted
};

struct Bildart {  // what the look of all pictures depends on
  bool dunkel = false, duenneLinien = false, papier = true;
  PdfAnnotationRenderingMode anmerkungen = PdfAnnotationRenderingMode::annotationAndForms;
  bool operator==(const Bildart&) const = default;
};

// Night mode: light grey on black. The colours are multiplied by alpha.
void verdunkeln(const PdfImage& bild);
// The C library keeps large blocks that were freed; the system gets them back when it is asked to.
void speicherZurueckgeben();
// Whether an older picture may stand in, stretched by these factors: not when the page was turned or cut meanwhile.
bool gleichGeformt(double fx, double fy);

class Bildlager : public std::enable_shared_from_this<Bildlager> {
 public:
  std::function<void()> neu;  // a picture has arrived
  size_t speicher = 536'870'912;

  // `herkunft[i]`: the old place of page i when it looks as before; −1: it probably is the one that was here, changed.
  static constexpr int ANDERE_SEITE = -2;
  void seitenSetzen(std::vector<PdfPagePtr> seiten, const std::vector<int>& herkunft);
  void artSetzen(Bildart art);
  void verwerfen();  // all pictures

  // What the view shows now, the most important first, and what it may show next.
  void wuenschen(std::vector<Bildwunsch> sichtbar, std::vector<Bildwunsch> voraus);
  // Paints what there is of a page; `c` has the page's corner as its origin and takes device pixels.
  void malen(cairo_t* c, const Bildwunsch& w);

  bool scharf(const Bildwunsch& w) { return fehlende(w).empty(); }  // nothing is missing there
  bool unmalbar(int seite) const;  // PDFium cannot draw it, or not within reasonable limits
  void ohneGrenze(int seite);      // tries again, however long it takes
  bool leer(int seite) const { return _seiten[seite].saetze.empty(); }
  bool fertig() const { return _laufend.empty() && _offen.empty(); }
  size_t bytes() const { return _bytes; }
  // How a page of this size is cut: its parts that touch `worin`.
  static std::vector<Pixelrechteck> teilen(int breite, int hoehe, const Pixelrechteck& worin);

 private:
  struct Teil {
    Pixelrechteck ort;
    std::shared_ptr<cairo_surface_t> bild;  // null: this part cannot be drawn
    size_t bytes = 0;
    long benutzt = 0;
  };
  struct Satz {  // pictures in one size
    int breite = 0, hoehe = 0;
    bool veraltet = false;  // of the page as it was before
    std::vector<Teil> teile;
  };
  struct Seite {
    PdfPagePtr seite;
    std::vector<Satz> saetze;  // the latest size last
    bool ohneGrenze = false;
  };
  struct Auftrag {
    PdfPagePtr seite;
    int index = 0, breite = 0, hoehe = 0;
    Pixelrechteck ort;
    bool voraus = false;
    bool ohneGrenze = false;
    PdfPageRenderCancellationToken abbruch{};
    bool gleich(const Auftrag& a) const {
      return seite == a.seite && breite == a.breite && hoehe == a.hoehe && ort == a.ort;
    }
  };
  Satz* aktueller(const Bildwunsch& w);
  std::vector<Pixelrechteck> fehlende(const Bildwunsch& w);
  void weiter();
  Aufgabe<> zeichnen(Auftrag a);
  void ablegen(const Auftrag& a, std::optional<PdfImage> bild, bool deckend);
  void aufraeumen();
  void leeren(Seite& s);

  std::vector<Seite> _seiten;
  Bildart _art;
  int _artNr = 0;
  std::vector<Auftrag> _offen, _laufend;
  size_t _bytes = 0;
  long _bild = 0;  // counts frames
};

}  // namespace ostrel
