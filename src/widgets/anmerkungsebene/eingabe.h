// What all editors for typing on a page share: one text field at a time, that is taken over when it loses the focus and
// when its page leaves the view. Saving takes what is typed so far and leaves it open. Its text outlives the control,
// so scrolling and zooming lose nothing.
#pragma once
#include <optional>
#include <string>

#include "oberflaeche/bausteine.h"
#include "widgets/anmerkungsebene/ebene_teil.h"

namespace ostrel {

constexpr Farbe FELD_RAHMEN = 0xFF2196F3;

// What keys type that come before a field has the focus. The accent of a dead key waits for its letter.
class Anschlag {
 public:
  std::optional<std::string> von(const Taste& t);  // nothing: no key that types
  // The same for a text that is out of view. Keys that take a letter away are for it, too. The space bar turns pages,
  // but belongs to the word that follows at once.
  std::optional<std::string> ausDerFerne(const Taste& t);
  bool wartet() const { return !_akzent.empty(); }

 private:
  std::string _akzent;
  bool _leer = false;
};

class EingabeTeil : public EbenenTeil {
 public:
  explicit EingabeTeil(AnmerkungsEbene& ebene);
  ~EingabeTeil() override;

  void druck(const SeitenZeiger& z) override;
  bool tipp(const SeitenZeiger& z) override;
  bool offen() const override { return _seite >= 0; }
  bool abbrechen() override;
  bool schritt(bool zurueck) override;
  Aufgabe<> uebernehmen() override;
  Aufgabe<> festhalten() override;
  void steuerungGeaendert() override;
  void geaendert() override;
  bool schriebBeimDruck() const { return _schrieb; }  // the last press found something being typed
  void dazuTippen(const std::string& getippt);        // at the cursor, or where it will be
  static constexpr char ALLES = 1;                    // among typed letters: Strg+A

 protected:
  void oeffnen(int seite, const std::string& inhalt, bool allesGewaehlt = false);
  void beenden(bool verwerfen = false);
  // The cursor at a point of the page, or the word there, as soon as the field is laid out.
  void auswaehlenDann(std::optional<PdfPunkt> punkt, bool wort);
  PdfPunkt gedrueckt() const { return _druck; }  // where the page was pressed last
  void auswaehlenBei(PdfPunkt punkt, bool wort);
  virtual std::optional<size_t> stelleBei(PdfPunkt punkt) const;  // the byte there
  // The field is closed already; `inhalt` as typed.
  virtual void fertig(int seite, std::string inhalt) = 0;
  virtual void verworfen() {}
  // Whether typing may end with this. Else the field stays open, and the part has said why.
  virtual bool annehmbar(const std::string& inhalt) { return (void)inhalt, true; }
  virtual void merken(int seite, std::string inhalt) = 0;  // the same while typing goes on
  virtual void blattGeaendert(const SeitenEintrag& vorher, const SeitenEintrag& jetzt) { (void)vorher, (void)jetzt; }
  virtual bool tippNurSchliessen() const { return true; }  // the tap that ends typing does nothing else
  virtual bool tastenDazu(const Taste& t) { return (void)t, false; }
  bool platzTaste(const Taste& t);  // Tab makes room in the line: elsewhere what is typed next would be lost
  // The keys of undo and redo, which go on in the document when the field has nothing left to take back.
  bool schrittTaste(const Taste& t);
  int seite() const { return _seite; }
  bool weggerollt() const { return _weggerollt; }  // it ends because its page has left the view
  // It ends because one looks something up, there, in the search or in another document: the next letters go on here.
  bool gehtWeiter() const { return _unterbrochen; }
  bool gleichesWerkzeug() const { return st.modus == _modus && st.werkzeug == _werkzeug; }
  void cursorZeigen(Rechteck fenster);  // the pages scroll as little as needed
  // Text, focus, keys and changes of the field; the editor adds how it looks.
  FeldArt feld();
  // Where a bar of this size stands above the text, inside the view; below the text when there is no room.
  Punkt leistenort(const SeitenAnsicht& s, const Rechteck& text, double breite, double hoehe) const;

  const TextSteuerung text;
  const FokusGriff fokus;

 private:
  void fokusGeaendert(bool hat);
  bool textschritt(bool zurueck);
  bool seiteDa() const;  // in view
  void verlassenBeenden();
  void tastenZurSeite() const;  // when nobody else types
  void einfuegen(const std::string& getippt);
  bool vorbei(int nr) const { return !offen() || nr != _nr; }

  int _seite = -1, _nr = 0, _hoerer = 0;
  SeitenEintragPtr _blatt;  // the page as it was last seen
  PdfPunkt _druck;
  std::optional<std::string> _getippt;  // waits for the cursor
  bool _hatteFokus = false, _schrieb = false, _schluckt = false, _wartet = false, _weggerollt = false,
       _unterbrochen = false, _gedrueckt = false;
  Modus _modus = Modus::hand;
  std::optional<AnmerkungsArt> _werkzeug;
  Abo _sicht;
};

// The buttons of a bar beside the text. A press between them leaves the focus in the text, too.
Knoten knopfreihe(Kinder knoepfe);

// A frame in page space's pixels around a field, and a raised panel below one.
Knoten feldRahmen(Farbe farbe, double breite = 1);
Knoten feldTafel(Knoten feld, Farbe rahmen, int waagrecht, int senkrecht);

}  // namespace ostrel
