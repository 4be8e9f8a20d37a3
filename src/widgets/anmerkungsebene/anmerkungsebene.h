// The annotation layer over the pages of an editor. It paints the annotations (the page pictures carry none of ours)
// and turns presses into new and changed ones; every result is one undo step. One object serves all pages.
//   anmerkungsebene.cpp: what lies on a page, changes, controls · zeiger.cpp: which press means what · greifen.cpp,
//   ziehen.cpp: drags · tippen.cpp: taps · neu.cpp: new annotations · malen.cpp: the picture
// In-place editors, the eraser and drawing by clicks are parts of it: ebene_teil.h.
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "betrachter/seitenebene.h"
#include "data/modell/anmerkungen/einrasten.h"
#include "data/modell/anmerkungen/striche.h"
#include "data/modell/text/schreibzeile.h"
#include "data/modell/text/text_einrasten.h"
#include "oberflaeche/tastatur.h"
#include "widgets/kern/editor_kontext.h"
#include "widgets/malen/seiten_lage.h"
#include "widgets/werkzeuge/anmerkungs_steuerung.h"

namespace ostrel {

class EbenenTeil;

bool ausfuellbar(const FormFeld& feld);
// In the hand mode. Who presses a button that does nothing here is told: it may be "Senden".
bool antippbar(const FormFeld& feld);

// What others do for the layer. Without one, nothing happens.
struct EbenenHaken {
  std::function<Knoten()> auswahlLeiste;                           // over the selected annotation, 44 pixels high
  std::function<Aufgabe<>(int seite, AnmerkungPtr)> verweis;       // follow a link, play a sound, open a file
  std::function<Aufgabe<>(int seite, FremdeAnmerkungPtr)> fremde;  // show an annotation of another program
  std::function<Aufgabe<>(int seite, FormFeldPtr)> feld;           // a field that is not filled by typing
  std::function<Aufgabe<>(int seite, FeldTyp, PdfRechteck)> feldAnlegen;
  // Put down there, in the same undo step. `vorher`: as they were, if they lay on this page.
  std::function<void(int seite, const std::vector<FormFeldPtr>&, const std::vector<FormFeldPtr>& vorher)> felderVerlegt;
  std::function<Aufgabe<>(int seite, PdfPunkt)> text;   // edit the page's own text there
  std::function<Aufgabe<>(Punkt fenster)> textMenue;    // its context menu, in the mode for that
  std::function<void(int seite, PdfRechteck)> rechnen;  // add up the numbers there
};

// Annotations of other programs: all, those that say something just where they lie, and marks on text.
enum class Fremde { alle, texte, markierungen };

class AnmerkungsEbene : public SeitenEbene, public std::enable_shared_from_this<AnmerkungsEbene> {
 public:
  AnmerkungsEbene(EditorPtr editor, std::shared_ptr<AnmerkungsSteuerung> steuerung);
  ~AnmerkungsEbene() override;

  const EditorPtr editor;
  const std::shared_ptr<AnmerkungsSteuerung> steuerung;
  EbenenHaken haken;

  // ------------------------------------------------------------- what lies on a page
  const std::vector<AnmerkungPtr>& anmerkungen(int seite) const;  // the shown ones, the topmost last
  bool gezeigt(int seite, const AnmerkungPtr& a) const;
  std::vector<FremdeAnmerkungPtr> fremde(int seite) const;
  std::vector<FormFeldPtr> felder(int seite) const;  // hidden ones only while the form is designed
  // What a pointer there means (see unterZeiger). With a tool that makes something new, only what it hits exactly.
  double reichweite(int seite) const;
  AnmerkungPtr treffer(int seite, PdfPunkt p) const;
  FremdeAnmerkungPtr fremdeBei(int seite, PdfPunkt p, Fremde nur = Fremde::alle) const;
  FormFeldPtr feldBei(int seite, PdfPunkt p) const;
  std::optional<SeitenAnsicht> ansicht(int seite) const { return editor->betrachter.seitenAnsicht(seite); }

  // ------------------------------------------------------------- changes, one undo step each
  // Nothing happens while the document cannot be changed: ask `aenderbar` before a longer operation.
  bool aenderbar() const;
  bool darfAusfuellen() const;                               // fields: files can allow that alone
  AnmerkungPtr hinzufuegen(int seite, AnmerkungPtr a);       // as it is stored, with its author; null when refused
  void sichtbarMachen(int seite, const AnmerkungPtr& neue);  // who draws while comments are hidden wants to see them
  void aendern(int seite, const AnmerkungPtr& alt, const AnmerkungPtr& neu);  // selection and windows follow
  // With a text as typed (see textAusEingabe). The user is told when it cannot be taken.
  void textAendern(int seite, const AnmerkungPtr& a, const std::string& eingabe);
  void kommentarAendern(int seite, const AnmerkungPtr& a, const std::string& eingabe);  // see kommentarZumTippen
  void entfernen(int seite, const AnmerkungPtr& a);
  void radieren(int seite, const Radiert& stuecke);

  // ------------------------------------------------------------- drawing
  // A new annotation in the style of the tool (or of `art`).
  AnmerkungPtr neue(int seite, std::vector<PdfPunkt> punkte, std::optional<AnmerkungsArt> art = {});
  // What a tap places: the waiting stamp, picture or signature; null without one.
  AnmerkungPtr platziert(AnmerkungsArt art, int seite, PdfPunkt mitte) const;
  AnmerkungPtr mitNeuemText(int seite, const Anmerkung& a, std::string text) const;
  int textDrehung(int seite) const;          // for text that is upright in the view
  int wertDrehung(int seite, PdfPunkt weg);  // for the value along a measured line
  // The point, or what it snaps to. `ohne` attracts nothing.
  PdfPunkt gefangen(const SeitenAnsicht& s, PdfPunkt p, const AnmerkungPtr& ohne = nullptr);
  AnmerkungPtr entwurf(int seite) const;              // what is being drawn there
  AnmerkungPtr gezogen(const AnmerkungPtr& a) const;  // as it is dragged just now, or itself
  void fangLoesen() { _fang.reset(); }
  // After something was drawn: it becomes selected, if its kind does.
  void nachZeichnen(int seite, const AnmerkungPtr& a);
  // The text below these marks, as one line; reads the page when necessary.
  Aufgabe<std::string> markierterText(int seite, std::vector<PdfRechteck> zeilen);
  const SeitenZeichen* zeichenDa(int seite);  // null until they are read, which this begins
  // Nothing until the page has been read, which `zeilenDa` begins.
  std::optional<Schreibzeile> schreibzeileBei(int seite, PdfPunkt p, double groesse);
  std::optional<Zellenplatz> zelleNach(int seite, PdfPunkt p, double groesse, bool zurueck);
  bool zeilenDa(int seite);

  // ------------------------------------------------------------- keys that are held
  unsigned mods() const { return _mods; }
  bool umschalt() const { return _mods & mod::umschalt; }
  bool strg() const { return _mods & mod::strg; }
  bool alt() const { return _mods & mod::alt; }
  bool gerade() const { return umschalt() || steuerung->einrasten; }  // steps of 15 degrees
  bool quadrat() const { return alt() || steuerung->einrasten; }
  bool mehrfachTaste() const { return _mods & (mod::strg | mod::umschalt | mod::super); }
  bool exklusivJetzt() const;                       // the tool leaves alone what is there
  bool fingerEingabe() const;                       // the last press was a finger or a pen: larger handles
  double reicht(double maus, double finger) const;  // pixels; a pen is nearly as exact as a mouse

  // ------------------------------------------------------------- repainting
  void bewegt();  // what follows the pointer: drafts, previews, dragged annotations
  void neu();     // everything, with the controls over the pages

  // True for the second tap within half a second on the same annotation.
  bool doppelTipp(const std::shared_ptr<const void>& a);
  bool bearbeiten(int seite, const AnmerkungPtr& a);  // in place, by the part that can
  void feldTippen(int seite, const FormFeldPtr& feld);
  const std::vector<std::shared_ptr<EbenenTeil>>& teile() const { return _teile; }
  template <class T>
  std::shared_ptr<T> teil() const {
    for (const auto& t : _teile)
      if (auto p = std::dynamic_pointer_cast<T>(t)) return p;
    return nullptr;
  }
  bool schritt(bool zurueck);  // undo and redo in what is being drawn; false: nothing is
  bool offen() const;          // a part has an editor open or a drawing going on
  bool abbrechen();            // Escape; false: nothing to give up
  bool abschliessen();         // Enter; false: nothing to finish
  Aufgabe<> uebernehmen();     // see EbenenTeil
  Aufgabe<> festhalten();
  void geaendert();  // the document changed
  void steuerungGeaendert();
  void beginnen();  // makes the parts
  void enden();

  // ------------------------------------------------------------- SeitenEbene
  void malen(cairo_t* c, const SeitenAnsicht& s) override;
  void malenBewegt(cairo_t* c, const SeitenAnsicht& s) override;
  Kinder bauen(const SeitenAnsicht& s) override;
  bool druck(const SeitenZeiger& z) override;
  void tipp(const SeitenZeiger& z) override;
  double schwelle(const SeitenZeiger& z) const override;
  bool willLangDruck() const override;
  void langDruck(const SeitenZeiger& z) override;
  void ziehAnfang(const SeitenZeiger& z) override;
  void ziehen(const SeitenZeiger& z) override;
  void ziehEnde(const SeitenZeiger& z) override;
  void abbruch() override;
  bool antippen(const SeitenZeiger& z) override;
  bool rolltMit() const override;
  bool kontextmenue(const SeitenZeiger& z) override;
  void schweben(const SeitenZeiger& z) override;
  void verlassen() override;
  std::optional<Zeigerform> zeigerform(const SeitenZeiger& z) override;

 private:
  struct Innen;  // drags, caches and what hovers: ebene_innen.h
  friend struct Innen;
  std::unique_ptr<Innen> _i;
  std::vector<std::shared_ptr<EbenenTeil>> _teile;
  std::optional<Fang> _fang;
  int _fangSeite = 0;
  unsigned _mods = 0;
  Geraet _geraet = Geraet::maus;  // of the last press
};

// Asks for the target of a link. Nothing when there is none; the user is told of addresses that are never opened.
Aufgabe<std::optional<std::string>> linkZielErfragen(EditorPtr e, std::string vorgabe = {});

// The layer and its controller as a part of the editor: `editor->teil<AnmerkungsTeil>()`.
class AnmerkungsTeil : public EditorTeil {
 public:
  explicit AnmerkungsTeil(EditorPtr editor);
  const std::shared_ptr<AnmerkungsSteuerung> steuerung;
  const std::shared_ptr<AnmerkungsEbene> ebene;

  void start() override;
  void ende() override;
  std::vector<std::shared_ptr<SeitenEbene>> ebenen() override;
  void geaendert(const SeitenStand& vorher) override;
  std::vector<Befehl> befehle() override;
  bool geste(Geste geste) override;
  void kommentareGezeigt(bool ja) override;
  Aufgabe<> eingabeUebernehmen() override;
  Aufgabe<> eingabeFesthalten() override;

 private:
  void versteckteAbwaehlen();
  Abo _abo;
  std::shared_ptr<SeitenEbene> _raster;
};

}  // namespace ostrel
