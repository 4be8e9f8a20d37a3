// Writing on a page: the text of new and existing text annotations, text boxes and callouts, and text that becomes part
// of the page itself. What is typed stands where it will stay, in its final font.
#pragma once
#include "widgets/anmerkungsebene/eingabe.h"

namespace ostrel {

// Without a box, lines end where the user ends them; but what would leave the page goes on below. `platz`: from the
// beginning of the lines to the page's edge, in points.
std::vector<std::string> amRandUmbrochen(const std::string& inhalt, const TextFormat& f, double groesse, double platz);

class SchreibTeil : public EingabeTeil {
 public:
  explicit SchreibTeil(AnmerkungsEbene& ebene);
  ~SchreibTeil() override;

  void druck(const SeitenZeiger& z) override;
  void schweben(const SeitenZeiger& z) override;
  bool beginnen(const SeitenZeiger& z) override;
  bool bearbeiten(int seite, const AnmerkungPtr& a) override;
  bool aufgezogen(int seite, const AnmerkungPtr& entwurf) override;
  Radiert ersatz(int seite) const override;
  AnmerkungPtr entwurf(int seite) const override;
  Kinder bauen(const SeitenAnsicht& s) override;
  bool weitVon(int seite, PdfPunkt punkt) const;      // the open text lies elsewhere
  PdfPunkt neueEcke(int seite, PdfPunkt tipp) const;  // where the text would begin that a tap there opens

 private:
  struct Schreiben {
    AnmerkungsArt art = AnmerkungsArt::text;
    PdfPunkt punkt{};                // upper left corner as it is read
    std::optional<PdfPunkt> tipp{};  // where a new text without a box was tapped: its line there gives the corner
    double zeile = 0;                // that is so for a first line of this height
    std::optional<double> zeilenabstand{};  // from one blank of a form to the next one
    std::optional<PdfPunkt> ecke{};         // the opposite one of a box with a fixed size
    std::optional<PdfPunkt> spitze{};
    bool seitentext = false;
    bool still = false;              // only the cursor shows until something is typed
    double platz = 1e9;              // from the corner to the end of the page, in points, as it was at first
    AnmerkungPtr vorher{}, kopie{};  // of an existing annotation: as it was, and with its new format
    AnmerkungPtr liegend{};          // not upright as the page is shown: typed upright, it lies so again
    // What a save has taken of this typing already, to be replaced by the rest.
    bool gespeichert = false;                  // `vorher` is that
    std::optional<SeitenText> seitentextDa{};  // of text that becomes part of the page
  };
  void neu(int seite, Schreiben s);
  bool schreibtZeilen() const;  // a tap begins a text without a box
  void aufZeile(int seite);     // what was not in the document yet comes to the line that was tapped
  double oberlaenge() const;    // from the corner to the first baseline
  // Where a text of this size begins that is typed there; `hoch`: from there to its first baseline.
  PdfPunkt ecke(int seite, PdfPunkt tipp, const std::optional<Schreibzeile>& hier, double groesse, double hoch) const;
  void weiterschreiben(int seite, const AnmerkungPtr& a, std::optional<PdfPunkt> punkt, bool wort);
  bool angetippt() const;     // with the tool in hand that writes such texts
  bool unterbrochen() const;  // who was typing only looks something up elsewhere
  bool taste(const Taste& t);
  bool imBlattWeiter(const Taste& t);
  bool zurNaechstenZelle(bool zurueck);
  void legendeBeginnen(int seite, PdfPunkt spitze, PdfPunkt anker);
  void fertig(int seite, std::string inhalt) override;
  void merken(int seite, std::string inhalt) override;
  AnmerkungPtr insDokument(int seite, std::string inhalt);  // null: no annotation has changed
  void seitentextSetzen(int seite, std::optional<SeitenText> neu);
  bool tippNurSchliessen() const override;
  bool tastenDazu(const Taste& t) override;
  void verworfen() override;
  void blattGeaendert(const SeitenEintrag& vorher, const SeitenEintrag& jetzt) override;
  // What it gives now; moved up and to the left where it would leave the page.
  AnmerkungPtr mitText(int seite, const Schreiben& s, const std::string& inhalt) const;
  AnmerkungPtr ergebnis(int seite, const std::string& inhalt) const;  // as it will lie
  AnmerkungPtr aufBlatt(int seite, const AnmerkungPtr& a) const;
  PdfRechteck blatt(int seite) const;
  PdfPunkt hinaus(int seite, const Anmerkung& a) const;  // from the page's lower right corner to its own
  void laengeNennen(int seite, const Anmerkung& a) const;
  AnmerkungPtr gesetzt(int seite) const;  // with its lines as they stand now
  AnmerkungPtr aufrecht(int seite, const AnmerkungPtr& a) const;

  double bisRand(int seite) const;
  double freierPlatz(int seite) const;  // for lines without a box, in points
  std::vector<std::string> freieZeilen(int seite, const std::string& inhalt) const;

  TextFormat format() const;
  double groesse() const;
  void formatSetzen(const std::function<void(TextFormat&)>& aendern);
  void groesseSetzen(double neu);
  void befehl(const std::string& id);
  Knoten leiste();

  Schreiben _s;
  std::optional<AnmerkungAufSeite> _verlassen;  // what was being typed when its page left the view
  struct ImBlatt {
    int64_t blatt = 0;
    Schreiben s{};
    std::string text{};
  };
  std::optional<ImBlatt> _imBlatt;  // the same, of text that is part of the page
  std::string _leerraum;            // behind its last word: documents drop it, the next word needs it
  Anschlag _anschlag;
  const int _tasten;
  const Anker _gezeigt;
};

}  // namespace ostrel
