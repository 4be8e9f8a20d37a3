// The handle to a viewer: where it stands, what lies where, and how to move it. Copies share it; it may outlive the
// viewer, and then does nothing. A viewer that appears again with the same handle stands where the last one stood.
//
// Document space is the laid-out pages at zoom 1: one unit is one point and, at zoom 1, one pixel; y downwards.
// "Fenster" points are pixels in the window, as `Zeiger::fenster` has them. Pages are counted from 0.
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "betrachter/seitenebene.h"
#include "engine/verweise.h"
#include "grund/aufgabe.h"
#include "grund/melder.h"
#include "oberflaeche/kern/ansicht.h"

namespace ostrel {

struct BetrachterKern;

struct SeitenStelle {
  int index = 0;
  PdfPunkt punkt;
};

enum class SeitenLage {
  standard,  // the page's top at the top of the view
  oben,
  mitte,
  ganz,  // zooms so that it fits the view
  ende,  // the page's bottom at the bottom of the view
};

enum class Passung { keine, breite, seite };  // what chose the zoom, and chooses it again in another window

// Where somebody reads: a part of a page, never pixels of the whole document. So it holds for every layout, turn and
// window, and when pages come or go before it.
struct Leseort {
  int seite = 0;        // the current one
  PdfRechteck teil{};   // what is seen of it, in page space
  double darueber = 0;  // points from the view's upper edge down to it
  double rand = 0;      // where that edge was in the window: bars above it come and go
  double skala = 1;
  Passung passung = Passung::breite;
  double passend = 1;  // the zoom that would have fitted this page so
};

class BetrachterSteuerung {
 public:
  BetrachterSteuerung();
  BetrachterSteuerung(std::nullptr_t) {}  // NOLINT
  explicit operator bool() const { return _kern != nullptr; }

  bool bereit() const;  // a viewer shows a document with this handle, and has its size

  // --- the document as shown
  int seitenzahl() const;
  PdfPagePtr seite(int index) const;                            // null outside the document
  std::optional<int> aktuelleSeite() const;                     // the one that fills most of the view
  std::vector<SeitenAnsicht> sichtbareSeiten() const;           // from the first to the last
  std::optional<SeitenAnsicht> seitenAnsicht(int index) const;  // also of pages out of sight
  const std::vector<Rechteck>& seitenRechtecke() const;         // document space
  Rechteck dokumentRechteck() const;                            // from (0, 0)

  // --- where it stands
  std::optional<Leseort> leseort() const;
  void gehZu(const Leseort& ort, int ms = 200) const;
  bool imBlick(int index, const PdfRechteck& teil) const;  // something of it is seen
  Ansicht ansicht() const;
  double skala() const { return ansicht().skala; }
  Rechteck sichtbar() const;  // the visible part, in document space
  double breite() const;      // of the view, pixels
  double hoehe() const;
  static constexpr double kleinsteSkala = 0.05, groessteSkala = 64;

  // --- places
  std::optional<SeitenStelle> stelleBei(Punkt fenster) const;  // none beside the pages
  std::optional<Punkt> dokumentPunkt(Punkt fenster) const;     // none outside the viewer and the document
  std::optional<Punkt> fensterPunkt(SeitenStelle stelle) const;
  Rechteck dokumentRechteck(int index, const PdfRechteck& r) const;  // a page's rectangle in document space

  // The document changed while no viewer showed it: the next one stands on the same page. `jetzt` answers where a page
  // is now, or the one in its place.
  void seitenGewandert(const std::function<int(int)>& jetzt, int seitenzahl) const;

  // --- moving, within the document's bounds. `ms` 0: at once.
  void setzen(Ansicht ansicht, int ms = 0) const;
  void gehZuSeite(int index, SeitenLage lage = SeitenLage::standard, int ms = 200) const;
  void blaettern(int richtung, int ms = 0) const;        // to the next (+1) or last page (−1), or row of pages
  std::optional<int> naechsteSeite(int richtung) const;  // where that leads; none at the end
  void einpassen(Passung passung, int ms = 200) const;   // the current page
  void gehZuRechteck(int index, const PdfRechteck& r, SeitenLage lage = SeitenLage::mitte, int ms = 200) const;
  void gehZuZiel(const PdfDest& ziel, int ms = 200) const;
  void rollen(double dx, double dy, int ms = 0) const;  // pixels; positive shows what lies further right and down
  Ansicht ansichtFuer(const Rechteck& dokument, double rand = 0) const;  // fits this part; `rand` in pixels
  void zoomen(double skala, std::optional<Punkt> umDokument = {}, int ms = 200) const;  // the point stays where it is
  double zoomStufe(int richtung) const;  // the next stop up (+1) or down (−1)
  void zoomSchritt(int richtung, std::optional<Punkt> umDokument = {}) const;

  // Moves and zooms by hand: `anfassen` at a place, then `fuehren` with where that place is now and the factor since.
  void anfassen(Punkt fenster) const;
  void fuehren(Punkt fenster, double faktor = 1) const;
  void loslassen() const;
  bool rad(const Zeiger& z) const;  // as if the wheel had been turned over the viewer

  // --- text selection
  bool auswahlDa() const;
  Aufgabe<std::vector<PdfPageTextRange>> auswahl() const;  // a range for each page, in their order
  Aufgabe<std::string> auswahlText() const;
  void auswaehlen(int vonSeite, int vonZeichen, int bisSeite, int bisZeichen) const;  // the end is excluded
  void allesAuswaehlen() const;
  bool allesAusgewaehlt() const;
  void auswahlAufheben() const;
  Aufgabe<> kopieren() const;  // to the clipboard

  void kontextmenue(Punkt fenster) const;  // opens the viewer's context menu there

  bool hatFokus() const;  // of the keyboard
  void fokusNehmen() const;

  // --- painting and events
  bool scharf() const;           // all that is visible is drawn in its final form
  void neuMalen() const;         // layers have something new to show
  void bewegtMalen() const;      // only in what follows the pointer (SeitenEbene::malenBewegt): quick on full pages
  void ebenenNeu() const;        // their controls, too
  void bilderVerwerfen() const;  // gives the memory of all page pictures back; visible pages are drawn anew
  [[nodiscard]] Abo hoeren(std::function<void()> f) const;  // position, zoom, size, layout or document changed

  const std::shared_ptr<BetrachterKern>& kern() const { return _kern; }
  bool operator==(const BetrachterSteuerung&) const = default;

 private:
  std::shared_ptr<BetrachterKern> _kern;
};

}  // namespace ostrel
