// A part of the annotation layer in a file of its own: an in-place editor, the eraser, drawing by clicks, note windows.
// Derive from EbenenTeil, override what it needs and add it to the list in ebene_teile.cpp. The parts are asked in that
// order; the first that answers true has done it. The layer itself selects, drags and draws (anmerkungsebene.h).
#pragma once
#include <memory>
#include <optional>
#include <vector>

#include "data/modell/anmerkungen/striche.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"

namespace ostrel {

class EbenenTeil : public std::enable_shared_from_this<EbenenTeil> {
 public:
  explicit EbenenTeil(AnmerkungsEbene& ebene) : ebene(ebene), st(*ebene.steuerung) {}
  virtual ~EbenenTeil() = default;

  virtual void druck(const SeitenZeiger& z) { (void)z; }  // any press on a page, before it is known what it becomes
  // --- taps in every mode but the hand. `tipp` comes first of all: an open editor ends, a drawing goes on.
  virtual bool tipp(const SeitenZeiger& z) { return (void)z, false; }
  virtual bool beginnen(const SeitenZeiger& z) { return (void)z, false; }  // the tool starts something new here
  // --- in every mode
  // A double click on an annotation that is not locked: edit its text or value where it stands.
  virtual bool bearbeiten(int seite, const AnmerkungPtr& a) { return (void)seite, (void)a, false; }
  // Form fields that the user taps to fill them in.
  virtual bool feldTippen(int seite, const FormFeldPtr& feld) { return (void)seite, (void)feld, false; }

  // --- drags in every mode but the hand: asked before the layer grabs or draws something
  virtual bool ziehAnfang(const SeitenZeiger& z) { return (void)z, false; }
  virtual void ziehen(const SeitenZeiger& z) { (void)z; }
  virtual void ziehEnde(const SeitenZeiger& z) { (void)z; }
  virtual void ziehAbbruch() {}  // also when it was another's drag
  // A drag has drawn this annotation with the tool. True: the part goes on with it, it is not added.
  virtual bool aufgezogen(int seite, const AnmerkungPtr& entwurf) { return (void)seite, (void)entwurf, false; }

  // --- hovering, in every mode
  virtual void schweben(const SeitenZeiger& z) { (void)z; }
  virtual void verlassen() {}
  virtual void tastenGeaendert() {}  // Shift, Ctrl or Alt went down or up: see AnmerkungsEbene::mods
  virtual std::optional<Zeigerform> zeigerform(const SeitenZeiger& z) { return (void)z, std::nullopt; }

  // --- painting, in layer space
  virtual void malenUnten(cairo_t* c, const SeitenAnsicht& s) { (void)c, (void)s; }  // below all annotations
  virtual void malen(cairo_t* c, const SeitenAnsicht& s) { (void)c, (void)s; }       // over everything, at each move
  // What stands in place of stored annotations for the moment: changed pieces, or nothing while one is being rewritten.
  virtual Radiert ersatz(int seite) const { return (void)seite, Radiert{}; }
  virtual AnmerkungPtr entwurf(int seite) const { return (void)seite, nullptr; }  // painted over them, as a draft
  virtual Kinder bauen(const SeitenAnsicht& s) { return (void)s, Kinder{}; }      // controls over the page

  // --- the end of things
  // An editor is open or a drawing made by clicks goes on.
  virtual bool offen() const { return false; }
  virtual bool abbrechen() { return false; }  // Escape. True: there was something to give up
  // Typed text and finished drawings become part of the document: before saving, closing and leaving the tool.
  virtual Aufgabe<> uebernehmen() { co_return; }
  virtual Aufgabe<> festhalten() { return uebernehmen(); }  // the same for a save: who is typing goes on
  virtual void steuerungGeaendert() {}                      // mode, tool, selection … (not while a drag lasts)
  virtual void geaendert() {}                               // the document

 protected:
  AnmerkungsEbene& ebene;
  AnmerkungsSteuerung& st;
};

std::vector<std::shared_ptr<EbenenTeil>> ebenenTeile(AnmerkungsEbene& ebene);

}  // namespace ostrel
