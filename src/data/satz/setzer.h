// Inside the typesetting: blocks become pieces that can be stacked, pages take as many of them as fit.
#pragma once
#include <pango/pangocairo.h>

#include <deque>
#include <map>
#include <memory>
#include <set>

#include "data/satz/satz.h"

namespace ostrel::satz {

struct Stueck;
using Fluss = std::deque<Stueck>;

// A line, a table row, a drawing or a gap.
struct Stueck {
  double hoehe = 0;
  std::function<void(Stift&, double x, double y)> malen{};
  // Cuts off what fits into this height; the rest comes second. Nothing when no part of it fits; `muss`: some does.
  std::function<std::optional<std::pair<Stueck, Stueck>>(double hoehe, bool muss)> teilen{};
  bool abstand = false;                 // of no use at the end of a page
  bool haftet = false;                  // never the last on a page
  std::shared_ptr<const Fluss> kopf{};  // table rows to repeat above it when it begins a page
};

// Takes from `rest` what fits into the height. `ganz`: the height of an empty page; what needs less than half of it is
// not cut. `muss`: take something in any case, made smaller when nothing helps.
std::vector<Stueck> abteilen(Fluss& rest, double hoehe, double ganz, bool muss);
double hoeheVon(const Fluss& fluss);

// Pictures: decoded when they are painted.
class Bildvorrat {
 public:
  void malen(cairo_t* cr, const Bytes& datei, double x, double y, double breite, double hoehe);

 private:
  struct Eintrag {
    Bytes datei{};  // keeps its address from being used again
    std::string name{};
    std::shared_ptr<cairo_surface_t> flaeche{};
  };
  std::map<const uint8_t*, Eintrag> _bilder;
};

class Setzer {
 public:
  explicit Setzer(const std::string& schrift);
  ~Setzer();
  Setzer(const Setzer&) = delete;

  // `ganz`: the height of an empty page.
  Fluss setzen(const std::vector<Block>& bloecke, double breite, double ganz);

  struct Ueberschrift {
    std::string text;
    int tiefe, seite;
    double y;
  };
  std::vector<Ueberschrift> ueberschriften;  // painted so far
  std::set<std::string> anker;
  int seite = 0;  // being painted
  Bildvorrat bilder;

 private:
  friend class Stift;
  using Layout = std::shared_ptr<PangoLayout>;
  struct Verweis {
    int von, bis;  // bytes of the layout's text
    std::string ziel;
  };

  Layout layout(const Absatz& absatz, double breite, std::vector<Verweis>* verweise);
  void absatz(const Absatz& absatz, double breite, Fluss& aus);
  void gesetzt(const Absatz& absatz, double breite, Fluss& aus);
  void tabelle(const Tabelle& tabelle, double breite, double ganz, Fluss& aus);
  void verweisMalen(Stift& stift, PangoLayoutLine* zeile, const std::vector<Verweis>& verweise, double x, double y,
                    double hoehe) const;

  PangoContext* _kontext;
  std::string _schrift;
};

}  // namespace ostrel::satz
