// The open note windows over the pages, each joined to its annotation by a band. Their texts outlive the controls, so
// that scrolling away loses nothing.
#pragma once
#include <functional>
#include <map>
#include <optional>

#include "oberflaeche/griffe.h"
#include "widgets/anmerkungsebene/ebene_teil.h"
#include "widgets/anmerkungsebene/eingabe.h"

namespace ostrel {

class FensterTeil : public EbenenTeil {
 public:
  explicit FensterTeil(AnmerkungsEbene& ebene);
  ~FensterTeil() override;

  // The menu of a window's annotation, below this place in the window. Without it there is no button.
  std::function<Aufgabe<>(int seite, AnmerkungPtr a, Punkt ort)> menue;

  void druck(const SeitenZeiger& z) override;
  void malen(cairo_t* c, const SeitenAnsicht& s) override;
  Kinder bauen(const SeitenAnsicht& s) override;
  bool bearbeiten(int seite, const AnmerkungPtr& a) override;
  Aufgabe<> uebernehmen() override;
  Aufgabe<> festhalten() override;
  void steuerungGeaendert() override;
  void geaendert() override;

 private:
  struct Fenster {  // by its number
    TextSteuerung text, antwort;
    FokusGriff fokus, antwortFokus;
    std::string gezeigt;  // the stored text that the field was filled with
    bool antwortOffen = false;
    Punkt versatz;  // dragged so far
  };
  Fenster& fenster(const OffenesFenster& f);
  std::optional<Punkt> ort(const SeitenAnsicht& s, const OffenesFenster& f);  // none: its annotation is not shown
  void fokusHoeren(const FokusGriff& fokus, int nr, bool antwort);
  bool gebaut(int nr) const;  // its controls are there
  bool weitertippen(const Taste& t);
  void abgleichen();
  void textUebernehmen(int nr);
  void antwortUebernehmen(int nr);
  bool antwortet(int nr) const;  // an answer has been typed, but not sent
  void aendern(int nr, const std::function<void(AnmerkungsDaten&)>& f);
  Aufgabe<> senden(int nr);  // this and closing wait for the end of a job that holds the document
  Aufgabe<> schliessen(int nr);
  void ablegen(int nr);
  void sichtGeaendert();

  // Only windows of which something can be seen or used are built: thousands may be open.
  struct Gebaut {
    Rechteck feld{};   // the part of the layer that was looked at
    Rechteck blick{};  // what was in view of it: windows keep their places until they are built again
    std::vector<OffenesFenster> fenster{};
  };
  std::vector<OffenesFenster> sehenswerte(const SeitenAnsicht& s, const Rechteck& feld);
  Rechteck blickfeld(const SeitenAnsicht& s, double rand) const;  // of the viewer, in layer space

  std::map<int, Gebaut> _gebaut;    // by page
  std::map<int, Fenster> _fenster;  // those that were shown
  std::optional<int> _fokus;        // the window that was given the keyboard
  struct Zuletzt {                  // where one typed last: who only looks something up goes on there
    int nr = 0;
    bool antwort = false;
    Modus modus{};
  };
  std::optional<Zuletzt> _zuletzt;
  Anschlag _anschlag;
  int _tasten = 0;
  Abo _sicht;
};

}  // namespace ostrel
