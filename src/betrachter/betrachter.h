// The viewer control: shows the pages of a document, scrolls and zooms them, selects text and follows links.
//
//   BetrachterSteuerung _steuerung;                                   // member of the screen's state
//   Betrachter({.steuerung = _steuerung, .dokument = _dokument}).als("betrachter").voll()
//
// Another document in the same control replaces the pages without a flicker: old pictures stay until the new ones are
// drawn, and the view stays where it is. So keep the control and do not cover it meanwhile.
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "betrachter/seitenebene.h"
#include "betrachter/seitenlayout.h"
#include "betrachter/sichtbarer_text.h"
#include "betrachter/steuerung.h"
#include "engine/dokument.h"

namespace ostrel {

class TextSuche;

struct BetrachterKontext {
  Punkt fenster;                       // where the menu belongs
  std::optional<SeitenStelle> stelle;  // the page there
  bool auswahl = false;                // text is selected
};

struct BetrachterArt {
  BetrachterSteuerung steuerung;
  std::shared_ptr<PdfDocument> dokument;  // its pages() are shown and followed; none: an empty ground
  std::vector<PdfPagePtr> seiten{};       // in place of a document: pages of any documents, all of them measured
  // What each page looks like: a page whose object here is that of a page shown before keeps its pictures, also from
  // another document. Without it, pages are the same when the engine's page object is.
  std::vector<std::shared_ptr<const void>> aussehen;
  // Which page each is, whatever it looks like: only its own old picture stands in for a new one.
  std::vector<int64_t> blaetter{};
  std::vector<std::shared_ptr<SeitenEbene>> ebenen;  // from the bottom to the top
  std::shared_ptr<TextSuche> suche;                  // its hits are painted

  int startSeite = 0;  // for the first document with a new handle
  SeitenLayout layout = SeitenLayout::einzeln;
  int drehung = 0;            // quarter turns of the view, clockwise
  bool duenneLinien = false;  // all lines as thin as can be
  bool dunkel = false;        // page pictures in light grey on black
  bool papier = true;         // false: pages without their white ground
  PdfAnnotationRenderingMode anmerkungen = PdfAnnotationRenderingMode::annotationAndForms;
  bool textWaehlbar = true;
  bool lupe = false;        // a lens follows the pointer
  bool balken = true;       // scroll bars
  bool tastenImmer = true;  // keys reach it while another control has the focus; false for a second viewer beside it
  double radTempo = 1;
  size_t speicher = 536'870'912;                                  // most bytes of page pictures
  std::function<std::optional<std::string>(int)> beschriftung{};  // of a page, where it has one
  std::function<Buchstabendecke(int)> decke{};                    // of a page: what it hides is not copied

  Rueckruf<> beiBereit;          // a document is shown for the first time, or another one
  Rueckruf<int> beiSeite;        // the current page changed
  Rueckruf<> beiSprung;          // a key leads to the beginning or the end of the document
  Rueckruf<PdfLink> beiVerweis;  // a link was tapped; without it, the viewer goes to places in the document itself
  bool verweise = true;
  Rueckruf<std::vector<PdfPageTextRange>> beiKopie;  // this text went to the clipboard
  Rueckruf<BetrachterKontext> beiKontextmenue;  // without it: copy, select all
};
Knoten Betrachter(BetrachterArt art);

inline constexpr double echteGroesse = 4.0 / 3;  // the scale at which paper has its real size on the screen: 100 %

// How fine a page of this size may be drawn when `skala` pixels for each point are wanted.
double vorschauSkala(double breite, double hoehe, double skala);

}  // namespace ostrel
