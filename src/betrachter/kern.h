// What a viewer and its handles share: the pages, their arrangement, where the view stands and how it moves, and the
// text selection. Knows nothing of GTK; the control enters itself as `ziel` while it is shown.
#pragma once
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "betrachter/seitenlayout.h"
#include "betrachter/sichtbarer_text.h"
#include "betrachter/steuerung.h"
#include "betrachter/textauswahl.h"

namespace ostrel {

struct BetrachterZiel {
  virtual ~BetrachterZiel() = default;
  virtual void verschoben() = 0;  // the view changed
  virtual void takt() = 0;        // call `schritt` with the next frame
  virtual void neuZeichnen() = 0;
  virtual void bewegtZeichnen() = 0;
  virtual void textGelesen() = 0;
  virtual void kinderNeu() = 0;
  virtual void bilderWeg() = 0;
  virtual void kontextOeffnen(Punkt fenster) = 0;
  virtual Punkt ecke() const = 0;  // of the viewer, in the window
  virtual bool animiert() const = 0;
  virtual bool hatFokus() const = 0;
  virtual void fokusNehmen() = 0;
  virtual bool scharf() const = 0;
  virtual bool radDrehen(const Zeiger& z) = 0;
};

struct Textauswahl {  // from one character to another; the end is excluded
  int vonSeite = 0, von = 0, bisSeite = 0, bis = 0;
  bool leer() const { return vonSeite == bisSeite && von >= bis; }
  bool operator==(const Textauswahl&) const = default;
  std::optional<std::pair<int, int>> auf(int seite) const;  // characters there; the end of the page: INT_MAX
};

struct BetrachterKern : std::enable_shared_from_this<BetrachterKern> {
  BetrachterZiel* ziel = nullptr;
  std::vector<PdfPagePtr> seiten;
  std::function<Buchstabendecke(int)> decke;
  Rueckruf<std::vector<PdfPageTextRange>> beiKopie;
  SeitenAnordnung anordnung;
  double breite = 0, hoehe = 0;
  double pixel = 1;  // device pixels for each of ours
  double rand = 0;   // its upper edge in the window
  Ansicht ansicht;
  Melder ansichtMelder, auswahlMelder;

  bool bereit() const { return ziel && !seiten.empty() && breite > 0 && hoehe > 0; }

  // --- where pages lie
  SeitenAnsicht seitenAnsicht(int index) const { return seitenAnsicht(index, ansicht); }
  SeitenAnsicht seitenAnsicht(int index, const Ansicht& a) const;
  std::vector<int> sichtbareSeiten() const { return seitenIn({0, 0, breite, hoehe}, ansicht); }
  std::vector<int> seitenIn(const Rechteck& betrachter, const Ansicht& a) const;
  std::optional<int> aktuelleSeite() const;
  std::optional<int> seiteBei(Punkt betrachter) const;
  Punkt zuDokument(Punkt betrachter) const { return ansicht.nachInnen(betrachter); }
  Rechteck dokumentRechteck(int index, const PdfRechteck& r) const;

  // --- moving
  double kleinste() const;
  double groesste() const;
  Ansicht begrenzt(Ansicht a) const;
  void setzen(Ansicht a);           // at once; ends what moves
  void gleiten(Ansicht a, int ms);  // 0: at once
  void rollen(double dx, double dy, int ms);
  void schwung(Punkt tempo);                                                            // pixels for each millisecond
  const Ansicht& naechste() const { return _fahrt.ziel() ? *_fahrt.ziel() : ansicht; }  // where it will stand
  void anhalten();
  void schritt();  // a frame of the movement
  bool unterwegs() const { return _fahrt.unterwegs(); }
  bool zoomtGerade() const { return _fahrt.zoomt(); }
  Ansicht gezoomt(double skala, std::optional<Punkt> umDokument) const;
  void zoomAn(Punkt betrachter, double faktor, int ms);  // what lies there stays there
  Ansicht eingepasst(const Rechteck& dokument, double rand) const;
  Ansicht fuerSeite(int index, SeitenLage lage) const;
  double passendeSkala(int index, Passung passung) const;
  bool zeilePasst(int index) const;  // into the view, all pages beside each other
  std::optional<Leseort> leseort() const;
  void gehZu(const Leseort& ort, int ms);
  void einpassen(Passung passung, int ms);
  void gehZuSeite(int index, SeitenLage lage, int ms);
  void wollen(int index);  // it is the current page as long as it is seen and the view stays

  // --- the control's part
  // `tiefer`: its upper edge has come down by so much, while what is seen stays on the screen.
  void groesse(double b, double h, double pixel, double tiefer = 0);
  void seitenSetzen(std::vector<PdfPagePtr> neu, SeitenLayout layout, const std::vector<int>& herkunft);
  void seitenGewandert(const std::function<int(int)>& jetzt, int seitenzahl);  // see BetrachterSteuerung
  void gegangen();                                                             // the control is no longer shown
  int startSeite = 0;

  struct Gehalten {
    Ansicht ansicht;
    Punkt dokument;
  };
  std::optional<Gehalten> gehalten;  // moved by hand

  // --- text
  std::optional<Textauswahl> auswahl;
  void auswahlSetzen(std::optional<Textauswahl> neu);
  // Null until it is read, which this begins; the control paints again then.
  std::shared_ptr<const TextKarte> textDa(int index);
  void textVorlesen(int index);  // somebody will ask for it soon
  Aufgabe<std::shared_ptr<const TextKarte>> text(
      int index, BackgroundWorkerPriority prioritaet = BackgroundWorkerPriority::normal);
  bool textBekannt(int index) const { return _texte.count(index) > 0; }

 private:
  Ansicht ansichtFuer(const Leseort& ort, double weiter = 0) const;  // by so many points of the page
  void wiederherstellen(const Leseort& ort);
  Rechteck zeileUm(int index) const;
  double waagrecht(int index, double skala) const;
  void bewegt(const Ansicht& nach);
  void uebernehmen(Ansicht a);
  void melden();

  std::optional<Leseort> _ort;      // where the user went last: all that only changes sizes comes back to it
  std::optional<Leseort> _gemerkt;  // while no control is shown
  int _gemerkteZahl = 0;            // of pages then
  Ansichtsfahrt _fahrt;
  Passung _passung = Passung::breite;
  bool _paare = false;  // two pages beside each other
  bool _gemeldet = false;
  std::optional<int> _gewollt;  // the page that was asked for, as long as the view stays there
  std::optional<int> _bisher;   // the current one before the view moved
  std::map<int, std::shared_ptr<const TextKarte>> _texte;
  std::map<int, Signal<int>> _lesend;
};

}  // namespace ostrel
