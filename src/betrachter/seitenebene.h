// Page layers: what others put over the pages of a viewer. A layer paints in the viewer's own Cairo pass, lays controls
// over pages, and is asked first who owns a press. One object serves all pages.
//
// Layer space is the page as shown: pixels from its upper left corner, y downwards. Page space is PDF's
// (engine/werte.h). Pages are counted from 0.
#pragma once
#include <memory>
#include <optional>

#include "engine/seite.h"
#include "oberflaeche/zeiger.h"

typedef struct _cairo cairo_t;

namespace ostrel {

// A page as it lies on the screen at this moment.
struct SeitenAnsicht {
  int index = 0;
  PdfPagePtr seite;                    // as shown: turned when the view is turned
  Rechteck rechteck;                   // in the viewer, pixels
  double faktor = 1;                   // pixels for each point
  Punkt zuBild(PdfPunkt punkt) const;  // page space → layer space
  PdfPunkt zuPdf(Punkt ort) const;
  Rechteck zuBild(const PdfRechteck& r) const;
  PdfRechteck zuPdf(const Rechteck& r) const;
  void inPdf(cairo_t* c) const;  // from now on `c` takes page space; line widths are points
};

// A pointer on a page. `ort` (of Zeiger) is in layer space; it may lie outside the page while a drag lasts.
struct SeitenZeiger : Zeiger {
  SeitenAnsicht seite;
  PdfPunkt punkt;  // the same place in page space
};

class SeitenEbene {
 public:
  virtual ~SeitenEbene() = default;

  // --- painting: `c` is in layer space and not clipped to the page. What lies below is there, so that operators such
  // as CAIRO_OPERATOR_MULTIPLY blend with it. Called for each visible page and frame.
  virtual void malenDarunter(cairo_t* c, const SeitenAnsicht& s) { (void)c, (void)s; }  // seen through clear pages
  virtual void malen(cairo_t* c, const SeitenAnsicht& s) { (void)c, (void)s; }
  // What follows the pointer, over all layers. After BetrachterSteuerung::bewegtMalen only this is painted anew.
  virtual void malenBewegt(cairo_t* c, const SeitenAnsicht& s) { (void)c, (void)s; }

  // --- controls over this page. Each is placed by its `.platz({…})` in layer space (no size: its natural one) and may
  // reach beyond the page. Built anew when the zoom changes, the viewer's node is new, or after
  // BetrachterSteuerung::ebenenNeu; scrolling only moves them.
  virtual Kinder bauen(const SeitenAnsicht& s) { return (void)s, Kinder{}; }

  // --- a press on a page, asked from the topmost layer down. True: it belongs to this layer, which alone hears of it
  // by the functions of this group. The middle button, the wheel and two fingers move the view, but for the wheel
  // while a pen draws.
  virtual bool druck(const SeitenZeiger& z) { return (void)z, false; }
  virtual void tipp(const SeitenZeiger& z) { (void)z; }  // released near its place; `klicks` 2: a double click
  // Asked after `druck`: the way in pixels after which the press is a drag. 0: every move counts, as with a pen;
  // infinite: it stays a click, at the place of the press.
  virtual double schwelle(const SeitenZeiger& z) const { return (void)z, 4; }
  virtual bool willLangDruck() const { return false; }        // asked after `druck`: does holding still mean something?
  virtual void langDruck(const SeitenZeiger& z) { (void)z; }  // then neither `tipp` nor a drag follows
  virtual void ziehAnfang(const SeitenZeiger& z) { (void)z; }  // `z` is the press
  virtual void ziehen(const SeitenZeiger& z) { (void)z; }
  virtual void ziehEnde(const SeitenZeiger& z) { (void)z; }
  virtual bool rolltMit() const { return false; }  // this drag takes the pages along beyond the edge of the view
  virtual void abbruch() {}  // Escape, a second finger, or the release never came: forget what began

  // --- presses that no layer owns: the viewer selects text and moves the pages. True: used, and nobody else acts on
  // it.
  virtual bool antippen(const SeitenZeiger& z) { return (void)z, false; }  // before links
  virtual bool kontextmenue(const SeitenZeiger& z) {
    return (void)z, false;
  }  // secondary click, long press of a finger

  // --- hovering, also when the page moved below a resting pointer
  virtual void schweben(const SeitenZeiger& z) { (void)z; }
  virtual void verlassen() {}  // the pointer is over no page any more
  // The pointer's shape here; nothing leaves it to the layers below and the viewer.
  virtual std::optional<Zeigerform> zeigerform(const SeitenZeiger& z) { return (void)z, std::nullopt; }
};

}  // namespace ostrel
