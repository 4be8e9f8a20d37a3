/*
 * Draws one page, or a region of it, to pixels and turns such a picture into a stamp. The page is
 * taken from a view of the edited document that is opened as a document of its own, and drawn from
 * there. For a stamp the pixels are encoded twice, see-through and opaque, before a dialog asks
 * for the name and which of the two to keep.
 */
#include "widgets/seiten/seiten_bild.h"

#include <algorithm>

#include "data/bilder/stempel_bild.h"
#include "data/dokument/schnappschuss.h"
#include "data/plattform/bild_stempel.h"
#include "grund/text.h"
#include "ui/fragebogen.h"
#include "widgets/anmerkungsebene/sicht.h"

namespace ostrel {
namespace {

struct StempelFrage {
  Bytes durchsichtig, deckend;  // PNG
  bool ausBereich = false;
};
// Both pictures are ready before the dialog opens, so the tick box only switches what bild()
// returns. Preview and answer both go through bild(), so the picture kept is the one last shown.
class StempelDialog : public Fragebogen<StempelFrage, BildStempel> {
  TextSteuerung _name;
  bool _durchsichtig = true;

  void start() override { _name.setzen(tr("Stempel")); }
  const Bytes& bild() const { return _durchsichtig ? frage().durchsichtig : frage().deckend; }

  Knoten bauen() override {
    return DialogRahmen(
        {.titel = frage().ausBereich ? tr("Neuer Stempel aus Auswahl …") : tr("Neuer Stempel aus Seite"),
         .inhalt = Spalte({Schichten({Abstand(10, 160), Bild({.daten = bild(), .breite = 360, .hoehe = 150}).mitte()})
                               .klasse("rahmen")
                               .als("stempel_vorschau"),
                           feld("stempel_name", tr("Name"), _name),
                           haken("stempel_durchsichtig", tr("Weißes Papier durchsichtig"), _durchsichtig)},
                          12),
         .knoepfe = {abbrechen(), bestaetigen("stempel_ok", tr("Anlegen"),
                                              [this] {
                                                // A name of nothing but blanks is trimmed to empty
                                                // and replaced by the default.
                                                const std::string name = getrimmt(_name.text());
                                                antworten({name.empty() ? tr("Stempel") : name, bild()});
                                              })},
         .breite = 440});
  }
};

}  // namespace

Aufgabe<std::optional<Bildpunkte>> seitenBild(EditorPtr e, int seite, SeitenBildArt art) {
  Sichtwahl sicht = sichtwahl(*e);
  sicht.seiten = {seite};
  const auto dokument = co_await PdfDocument::openData(co_await e->bearbeitung->gezeigt(std::move(sicht)));
  // The view was narrowed to this one page, so it sits at index 0 whatever `seite` is.
  const PdfPagePtr blatt = dokument->pages().at(0);
  const Seitenmasse m = ungedrehteGroesse(*blatt);
  PdfRechteck r{0, 0, m.breite, m.hoehe};
  // Cuts the region to the page: on a page 595 points wide, 500 to 700 becomes 500 to 595. A
  // region wholly outside ends with a width or height of zero or less, and gives nothing.
  if (art.bereich)
    r = {std::max(r.links, art.bereich->links), std::max(r.unten, art.bereich->unten),
         std::min(r.rechts, art.bereich->rechts), std::min(r.oben, art.bereich->oben)};
  if (r.breite() <= 0 || r.hoehe() <= 0) co_return std::nullopt;
  // Lowers the dpi until the longer side fits and never raises it. For 842 points and a limit of
  // 1800 pixels, 72 * 1800 / 842 is about 154, so 200 dpi becomes 154.
  if (art.laengste > 0) art.dpi = std::min(art.dpi, 72 * art.laengste / std::max({r.breite(), r.hoehe(), 1.0}));
  co_return co_await bereichRendern(blatt, r, {.dpi = art.dpi});
}

Aufgabe<> stempelAusSeite(EditorPtr e, int seite, std::optional<PdfRechteck> bereich) {
  if (e->beschaeftigt() || !co_await darfExportieren(e, true, false)) co_return;
  std::optional<Bildpunkte> bild;
  std::optional<Bytes> durchsichtig, deckend;
  const bool gut = co_await e->ausfuehren(
      [&]() -> Aufgabe<> {
        bild = co_await seitenBild(e, seite, {.bereich = bereich, .dpi = bereich ? 300.0 : 200.0, .laengste = 1800});
        if (!bild) co_return;
        std::tie(durchsichtig, deckend) = co_await imHintergrund(
            [bild = *bild] { return std::pair(stempelAusPixeln(bild), stempelAusPixeln(bild, false)); });
      },
      true);
  // The early co_return above leaves only the lambda, so a missing picture has to be caught here
  // as well.
  if (!gut || !bild || !e->gezeigt()) co_return;
  if (!durchsichtig) co_return e->meldung(tr("Die Seite ist leer"));
  auto stempel = co_await ausfuellen<StempelDialog>({*durchsichtig, *deckend, bereich.has_value()});
  if (!stempel) co_return;
  std::string name;
  const bool behalten = co_await e->ausfuehren(
      [&]() -> Aufgabe<> { name = co_await BildStempelSpeicher::neu(std::move(*stempel)); }, true);
  if (behalten) e->meldung(tr("Stempel „{0}“ angelegt, zu finden unter Stempel", {name}));
}

}  // namespace ostrel
