// Writing in a page's own text, where it stands: the field lies exactly over the lines, in a font that runs like
// theirs. It never changes the document: whoever opens it hears what became of the text.
#pragma once
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "data/modell/text/text_bereich.h"
#include "data/seiteninhalt/text/seitentexte_lesen.h"
#include "widgets/anmerkungsebene/absatz_dialog.h"
#include "widgets/anmerkungsebene/ausweichen.h"
#include "widgets/anmerkungsebene/eingabe.h"

namespace ostrel {

struct SchreibfeldArt;
struct SchreibGriff;

// A text of a page with all that was typed and chosen for it so far.
struct Seitentext {
  int64_t kennung = 0;  // of its page
  TextObjektInfo info{};
  std::string inhalt{};  // may hold text marks
  std::optional<double> groesse{};
  std::optional<Farbe> farbe{};
  std::optional<bool> fett{}, kursiv{};  // none: as the font is
  bool unterstrichen = false, durchgestrichen = false, silbentrennung = false;
  TextAusrichtung ausrichtung = TextAusrichtung::links;
  AbsatzWerte absatz{};
  bool hinterWort = false, vorWort = false;  // see TextAenderung
  Texteingaben eingaben{};                   // … for what stands in `inhalt`

  Seitentext() = default;
  Seitentext(int64_t kennung, TextObjektInfo info);  // as it stands
  TextAenderung alsAenderung() const;
  std::optional<TextAenderung> aenderung() const;  // nothing when it says and looks the same
  TextAusrichtung erkannt() const;                 // of the lines as they stand
};

class SeitentextTeil : public EingabeTeil {
 public:
  explicit SeitentextTeil(AnmerkungsEbene& ebene);

  // With the cursor at this point of the page, or the word there selected.
  void schreiben(int seite, Seitentext text, std::optional<PdfPunkt> punkt = {}, bool wort = false);
  void wortMarkieren(PdfPunkt punkt);
  size_t cursor() const { return text.auswahl().second; }
  void cursorSetzen(size_t byte) { text.auswaehlen(byte, byte); }
  void vorschauWeg();  // the page shows the new text by now

  std::function<void(Seitentext, std::optional<TextAenderung>)> beiEnde;  // a change stays in view until `vorschauWeg`
  std::function<void(Seitentext, std::optional<TextAenderung>)> beiMerken;  // so far: a save wants it
  std::function<void(Seitentext)> beiDialog;                                // "Mehr …": to go on in the dialog
  std::function<void()> beiDruck;                                           // the pages were pressed
  std::function<bool()> beiAbbruch;                                         // Escape while nothing is being written

  using EingabeTeil::gehtWeiter;
  void druck(const SeitenZeiger& z) override {
    if (beiDruck) beiDruck();
    _gemeint = zeigtAuf(z.seite) ? _ausweichen.woher(z.punkt) : z.punkt;
    EingabeTeil::druck(z);
  }
  // Where the page had what was pressed, before typing moved it.
  std::optional<PdfPunkt> gemeint() const { return _gemeint; }
  bool abbrechen() override { return EingabeTeil::abbrechen() || (beiAbbruch && beiAbbruch()); }
  void befehl(const std::string& id);  // of its bar and its context menu
  Kinder bauen(const SeitenAnsicht& s) override;
  void malenUnten(cairo_t* c, const SeitenAnsicht& s) override {
    if (zeigtAuf(s)) _ausweichen.malen(c, s);
  }

 private:
  void fertig(int seite, std::string inhalt) override;
  void merken(int seite, std::string inhalt) override;
  void verworfen() override;
  bool tippNurSchliessen() const override { return false; }
  bool tastenDazu(const Taste& t) override;

  bool fett() const;
  bool kursiv() const;
  Seitentext jetzt() const;  // with what stands in the field
  bool hinterWort() const;
  bool vorWort() const;
  void nachziehen();  // raised and lowered parts follow the text
  Texteingaben eingaben() const;
  void lageUmschaltenFuer(TextLage lage);
  void schreibweiseSetzen(const std::string& art);
  void groesseSchritt(bool groesser);
  void formatEntfernen();
  Aufgabe<> absatzBearbeiten();
  Aufgabe<> schreibweiseMenue();
  std::optional<size_t> stelleBei(PdfPunkt punkt) const override;
  size_t stelleAufSeite(PdfPunkt punkt) const;
  void klickImFeld();
  bool zeigtAuf(const SeitenAnsicht& s) const;  // the text as typed stands over this page
  void platzFragen();                           // for the lines below, once it has grown or shrunk

  double einzelneLage() const;
  double zuwachs(double breite) const;
  SchreibfeldArt satz(const SeitenAnsicht& s, const Rechteck& rahmen);
  std::string schrift(double pixel, bool fett, bool kursiv) const;
  TextFormat format(bool fett, bool kursiv) const;
  Knoten leiste();

  Seitentext _t;
  bool _vorschau = false, _modal = false, _wortGewaehlt = false;
  TextBereiche _bereiche;
  std::string _zuletzt;                                     // the text that `_bereiche` belong to
  std::string _gesehen;                                     // the text of which `_eingaben` told last
  std::map<std::string, Texteingaben> _eingaben{{"", {}}};  // of each text so far
  std::optional<PdfPunkt> _punkt;
  double _beginn = 0;
  bool _aufrecht = true;  // it lies on its text
  const std::shared_ptr<SchreibGriff> _griff;
  const Anker _schreibweiseKnopf;
  Ausweichen _ausweichen;
  std::optional<PdfPunkt> _gemeint;
  double _unten = 0;  // pixels to its last line when the lines below were asked
  bool _fragt = false;
};

}  // namespace ostrel
