// What all text fields share: cursor and selection, keys and pointer, input methods, undo, clipboard, context menu and
// screen readers. A field says how its lines are set and where they stand (feld.cpp, schreibfeld.cpp).
#pragma once
#include <pango/pango.h>

#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "oberflaeche/bausteine.h"
#include "oberflaeche/element.h"
#include "oberflaeche/gedreht.h"
#include "oberflaeche/kern/griffkerne.h"

typedef struct _GtkIMContext GtkIMContext;

namespace ostrel {

struct LayoutFrei {
  void operator()(PangoLayout* l) const { g_object_unref(l); }
};
using Layout = std::unique_ptr<PangoLayout, LayoutFrei>;

bool leerzeichen(char c);
size_t vorigesZeichen(const std::string& s, size_t i);  // where the one before this byte begins

struct Feldzeile {
  size_t von = 0, bis = 0;  // without the break; white space at its end belongs to it
  double x = 0, y = 0, enger = 1;
  bool strich = false;     // ends in a hyphen that the text lacks
  bool vonRechts = false;  // its paragraph reads from the right
  mutable Layout satz{};   // made when it is needed first
};

struct SchreibRegeln {
  TextSteuerung steuerung = nullptr;
  std::optional<FokusGriff> fokus{};
  bool nurLesen = false, mehrzeilig = true, verdeckt = false;
  size_t maxZeichen = 0;
  bool ohneTabs = false;  // each is four blanks: pages know no tab stops
  bool zellen = false;    // each letter has one: blanks that only group what is pasted would take those of others
  bool zahl = false;      // "1" above "250" are two, not 1 250
  std::function<std::vector<MenueZeile>()> menue{};
  Rueckruf<std::string> beiMenue{}, beiAenderung{};
  std::function<bool(const Taste&)> tasten{};
  Rueckruf<> beiKlick{};
};

class Schreibwerk : public Element, public TextZiel {
 public:
  ~Schreibwerk() override;

  const TextKern* inhalt() const { return kern.get(); }
  bool verdeckt() const { return _r.verdeckt; }
  bool schreibbar() const { return !_r.nurLesen; }
  void ersetzen(size_t von, size_t bis, std::string text);    // bytes; as if it were typed
  bool setztZusammen() const { return !vorlaeufig.empty(); }  // an input method does
  void verfahrenLeeren();                                     // what an input method was composing ends here
  void fallenLassen(Punkt fenster, std::string text);         // from another program

  void ende() override;
  bool textfeld() const override { return true; }
  bool fest(Punkt) const override { return true; }
  Zeigerform zeigerform() const override { return Zeigerform::text; }
  std::string inhaltText() const override { return kern && !_r.verdeckt ? kern->text : ""; }
  void malen(cairo_t* c, double b, double h) override;
  const ZeigerArt* zeiger() const override;
  void fokusGeaendert(bool hat) override;
  bool taste(const Taste& t) override;
  bool eingabe(_GdkEventKey* e, const Taste& t) override;

  void textZeigen(const std::string& vorher) override;
  void auswahlZeigen(size_t von, size_t bis) override;
  size_t stelleImFenster(Punkt fenster) override;

 protected:
  bool regelnSetzen(SchreibRegeln neu);  // true: it shows another text now
  void melden();                         // changes that nobody has been told of yet

  virtual void setzen() = 0;  // the lines, where they are out of date
  virtual void veraltet();
  virtual Layout zeileSetzen(const Feldzeile& z) const = 0;
  virtual std::pair<double, double> hoehen() const = 0;  // of a line, above and below its baseline
  virtual uint32_t schriftfarbe() const = 0;             // ARGB
  virtual void platzhalterMalen(cairo_t* c) const = 0;   // there are lines, but no text
  virtual ZeigerArt gesten();
  virtual void cursorBewegt() { cursorFolgen = true; }
  virtual int sichtbareZeilen() const { return 0; }  // for the keys that leaf; 0: they are for others

  // The text as it is shown, with what an input method has not decided yet.
  std::string gezeigt() const;
  void vorlaeufigesMarken(PangoAttrList* angaben, size_t von, size_t laenge) const;  // in a part of that text
  PangoLayoutLine* zeileVon(const Feldzeile& z) const;
  size_t zeileMit(size_t byte) const;
  double xVon(const Feldzeile& z, size_t byte) const;
  size_t stelleBei(Punkt p);
  Rechteck cursorImFenster() const;

  std::vector<Feldzeile> zeilen;
  std::shared_ptr<TextKern> kern;
  std::string vorlaeufig;    // of an input method, at the cursor
  Punkt versatz;             // of the lines in the field
  int drehung = 0;           // of the field's text: quarter turns, clockwise
  bool cursorFolgen = true;  // it has moved: bring it into view

 private:
  cairo_matrix_t lage() const;  // of the text in the surface
  int imSatz(const Feldzeile& z, size_t byte) const;
  size_t ausSatz(const Feldzeile& z, int stelle, int dahinter) const;
  size_t inZeile(const Feldzeile& z, double x) const;
  void auswahlMalen(cairo_t* c, const Feldzeile& z, size_t von, size_t bis) const;
  void cursorMalen(cairo_t* c);
  void druck(const Zeiger& p);
  void weiterWaehlen(Punkt ort);
  void cursorNach(Punkt ort);
  void auswahlEinfuegen(Punkt ort);
  std::function<void(std::string)> annahme();
  void auswahlSetzen(size_t von, size_t bis);
  std::pair<size_t, size_t> wort(size_t hier) const;

  GtkIMContext* verfahren();
  void zweckSetzen();
  void umgebungGeben();
  void freigeben();

  void ersetzen(const std::string& text);
  void kuerzen(std::string& text, size_t platz) const;  // to so many characters
  void schritt(bool zurueck);
  void meldenSpaeter();
  void gehen(size_t nach, bool auswaehlen) { auswahlSetzen(auswaehlen ? kern->von : nach, nach); }
  size_t daneben(int richtung) const;
  size_t wortweise(size_t i, bool vor) const;
  void zeilenweise(int schritt, bool auswaehlen);
  bool befehl(const Taste& t);
  void loeschen(const Taste& t);
  size_t loeschziel(size_t hier, bool vor) const;
  void kopieren() const;
  void ausschneiden();
  void einfuegen();
  void menue(Punkt ort);
  void menueWahl(const std::string& id);

  SchreibRegeln _r;
  std::shared_ptr<FokusKern> _griff;
  std::optional<double> _spalte;  // where going up and down began
  size_t _vorlaeufigOrt = 0;
  GtkIMContext* _im = nullptr;
  mutable std::unique_ptr<ZeigerArt> _zeiger;
  std::optional<Punkt> _gedrueckt;  // and not moved since
  Animation _weiter;                // selects on while the pointer rests beyond an edge
  bool _gemerkt = false;
};

Schreibwerk* schreibbaresBei(Punkt fenster);  // null: no field that can be written in

}  // namespace ostrel
