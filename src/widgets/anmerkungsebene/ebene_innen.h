// The inner side of AnmerkungsEbene, for its own sources: what lies on the pages, what a drag does, what hovers.
#pragma once
#include <algorithm>
#include <map>
#include <set>
#include <unordered_map>

#include "data/dokument/ablage.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/anmerkungsebene/darueber.h"
#include "widgets/anmerkungsebene/ebene_teil.h"
#include "widgets/anmerkungsebene/vorrat.h"
#include "widgets/malen/anmerkungs_maler.h"

namespace ostrel {

// What a press on an annotation has grabbed.
struct Griff {
  GriffTeil teil = GriffTeil::koerper;
  int nr = 0;
  AnmerkungPtr alt{}, neu{};  // as it was, and as dragged so far
  PdfPunkt ort{};             // where it was grabbed
  bool kopieren = false;
  std::vector<AnmerkungPtr> mit{};  // selected as well: they go along when it is moved or turned
  std::vector<AnmerkungPtr> mitNeu{};
  std::vector<AnmerkungPtr> davor{};  // what was selected, on `davorSeite`, before the press
  int davorSeite = 0;

  bool nimmt(const AnmerkungPtr& a) const { return a == alt || std::ranges::find(mit, a) != mit.end(); }
  std::vector<AnmerkungPtr> alte() const;  // the grabbed one first
  std::vector<AnmerkungPtr> gezogene() const;
  void werden(const std::vector<AnmerkungPtr>& neue);
  bool bewegt() const { return neu != alt || mitNeu != mit; }
};

struct AnmerkungsEbene::Innen {
  explicit Innen(AnmerkungsEbene& e) : e(e), st(*e.steuerung) {}
  AnmerkungsEbene& e;
  AnmerkungsSteuerung& st;

  // --- what lies on the pages, with everything worked out once for each state (anmerkungsebene.cpp)
  struct Liste {
    SeitenEintragPtr eintrag;  // all below holds for this state
    AnzeigeFilter filter;
    int ebenen = 0;
    bool aus = false;
    std::vector<AnmerkungPtr> anmerkungen;
    std::vector<PdfRechteck> umrisse;                   // what each draws
    std::unordered_map<const Anmerkung*, size_t> orte;  // where each is in both
    long stand = 0;                                     // grows with every other list
  };
  std::map<int, Liste> listen;
  long letzterStand = 0;
  const Liste& liste(int seite);

  void los(Aufgabe<> arbeit);  // keeps the layer alive, and tells the user when it fails

  // --- the drag that goes on (greifen.cpp begins it, ziehen.cpp does the rest)
  enum class Zug { keiner, teil, griff, auswahlRahmen, zeichnen };
  Zug zug = Zug::keiner;
  int zugSeite = 0;
  std::shared_ptr<EbenenTeil> zugTeil;
  std::optional<Griff> griff;
  PdfPunkt rahmenVon{}, rahmenBis{};
  std::vector<PdfPunkt> punkte;         // of the drawing
  AnmerkungPtr entwurf;                 // stays while its text is asked for
  std::optional<SeitenZeiger> letzter;  // to do the last move again when a key changes
  void zugWeg();

  void zugBeginnen(const SeitenZeiger& z);
  bool auswahlGreifen(const SeitenZeiger& z);
  std::optional<Griff> griffBei(const SeitenZeiger& z) const;  // a handle of the selected annotation
  bool trifftAuswahl(const SeitenZeiger& z) const;
  AnmerkungPtr beschriftungBei(const SeitenZeiger& z) const;
  void greifen(Griff g, const SeitenZeiger& z);
  void zeichnenBeginnen(const SeitenZeiger& z);

  void griffZiehen(const SeitenZeiger& z);
  void zeichnen(const SeitenZeiger& z);
  void gruppeLoslassen(int seite, const Griff& g);
  Aufgabe<> griffLoslassen(int seite, Griff g, std::optional<SeitenStelle> ort);
  Aufgabe<> umziehen(int seite, Griff g, int ziel, ObereEcke ecke);  // to another page
  void auswahlRahmenLoslassen();
  Aufgabe<> zeichnungFertig(int seite, AnmerkungPtr entwurf, std::vector<PdfPunkt> punkte);
  Aufgabe<AnmerkungPtr> markiert(int seite, AnmerkungPtr entwurf, std::vector<PdfPunkt> punkte);
  Aufgabe<AnmerkungPtr> strichAufText(int seite, AnmerkungPtr entwurf);
  Aufgabe<std::optional<PdfRechteck>> nurFuerBild(int seite, const Anmerkung& strecke);

  // --- taps (tippen.cpp)
  void tippen(const SeitenZeiger& z);
  void auswahlTipp(const SeitenZeiger& z);
  void werkzeugTipp(const SeitenZeiger& z);
  bool inSeinerZeile(int seite, const Anmerkung& a, PdfPunkt p);
  void feldTipp(const SeitenZeiger& z);
  void platzieren(const SeitenZeiger& z, AnmerkungsArt art);
  bool anmerkungAntippen(const SeitenZeiger& z);  // outside of the selection mode
  void anfragenErfuellen();                       // what the controller wants to be tapped
  std::shared_ptr<const void> angetippt;          // for double clicks
  double tippZeit = -1e9;
  bool auswahlMenue();

  // --- hovering
  std::optional<SeitenZeiger> schwebt;  // the mouse, with its previews
  std::optional<Punkt> ruht;            // it has none here until it moves: something was just typed there
  struct Hinweis {                      // whose annotation that is, and what it says: shown beside the pointer
    std::shared_ptr<const void> zu{};
    std::string autor{};
    std::optional<Zeitpunkt> geaendert{};
    std::string text{};
  };
  std::optional<Hinweis> hinweis;
  std::optional<Hinweis> hinweisBei(const SeitenZeiger& z) const;
  Knoten hinweisKnoten(const SeitenAnsicht& s) const;
  Knoten auswahlLeisteKnoten(const SeitenAnsicht& s) const;

  // --- painting (malen.cpp)
  AnmerkungPtr entwurfAuf(int seite) const;  // of the layer or one of its parts
  // What replaces which annotations of a page while they are dragged or erased: painted above all others.
  Radiert ersatz(int seite);
  std::map<int, std::vector<AnmerkungPtr>> fehlende;  // that the resting picture of a page leaves out
  AnmerkungsVorrat vorrat;
  Darueber darueber;
  void vorschauMalen(cairo_t* c, const SeitenAnsicht& s);

  // --- what is read of the pages (fangen.cpp)
  template <class T>
  struct Gelesen {
    PdfPagePtr seite;
    bool da = false;
    T wert{};
  };
  std::map<int, Gelesen<std::optional<SeitenZeichen>>> zeichen;
  std::map<int, Gelesen<std::vector<Strecke>>> linien;
  int linienEbenen = 0;  // the state of the layers for which they were read
  const SeitenZeichen& zeichenOderKeine(int seite);
  const std::vector<Strecke>* linienDa(int seite);

  Abo bilderAbo;
  int tastenNr = 0;
};

inline std::vector<AnmerkungPtr> ersetzte(const Radiert& ersatz) {
  std::vector<AnmerkungPtr> aus;
  for (const auto& r : ersatz) aus.push_back(r.first);
  return aus;
}

bool fangbar(std::optional<AnmerkungsArt> art);  // drawing it snaps

}  // namespace ostrel
