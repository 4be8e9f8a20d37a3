// What the annotation tools of one document share: mode, tool and style, the selection, what waits to be placed, open
// note windows, snapping. Page layers, tool bar, panels and menus read its members, change them by its functions and
// listen: each change tells the listeners once. Only the page layer sets some itself, of which nobody has to hear:
// where the pointer is, and requests that it has carried out. It never changes the document.
#pragma once
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "data/modell/anmerkungen/anmerkung.h"
#include "data/modell/anmerkungen/anzeige_filter.h"
#include "data/modell/anmerkungen/fang_optionen.h"
#include "data/modell/anmerkungen/striche.h"
#include "data/modell/anmerkungen/werkzeug_format.h"
#include "data/modell/formular/formular.h"
#include "grund/bytes.h"
#include "grund/melder.h"

namespace ostrel {

class Einstellungen;
struct Stiftmodus;

enum class Modus {
  hand,      // the viewer has the pointer; taps reach annotations and fields
  zeichnen,  // with `werkzeug`
  auswahl,
  radierer,
  formular,
  feldAnlegen,     // new form fields of the type `feldTyp`
  textBearbeiten,  // the page's own text
  textHinzufuegen,
};
enum class Bereich { kommentieren, formular };
// What a drag with the highlighter (`hervorheben`) does; `korrektur` goes with the tool `ersetzen`.
enum class MarkierModus { text, bereich, inhalt, rechner, korrektur };

struct AnmerkungAufSeite {  // pages count from 0
  AnmerkungPtr anmerkung;
  int seite = 0;
  bool operator==(const AnmerkungAufSeite&) const = default;
};
struct PunktAufSeite {
  PdfPunkt punkt;
  int seite = 0;
};

// Things that the next tap places.
struct StempelVorlage {
  Farbe farbe = 0xFFD32F2F;
  std::string text;  // with its macros
};
struct GezeichneteUnterschrift {
  std::vector<Linienzug> striche;         // in the unit square
  double verhaeltnis = 3;                 // width to height
  std::shared_ptr<const BildDaten> bild;  // in place of strokes
};
struct WartendeDatei {
  Bytes bytes;
  std::string name;
};

struct KorrekturAuswahl {  // text marked with the correction tool
  int seite = 0;
  std::string text;
  std::vector<PdfRechteck> zeilen;
};

struct OffenesFenster {  // the note window of an annotation
  int seite = 0;
  AnmerkungPtr anmerkung;
  int nr = 0;  // never used again
};

class AnmerkungsSteuerung : public Melder, public std::enable_shared_from_this<AnmerkungsSteuerung> {
 public:
  // Takes its first values from the settings and stores there what lasts; without settings it remembers nothing.
  explicit AnmerkungsSteuerung(Einstellungen* einstellungen = nullptr);
  ~AnmerkungsSteuerung();

  // ------------------------------------------------------------- mode and tool (steuerung.cpp)
  Modus modus = Modus::hand;
  std::optional<AnmerkungsArt> werkzeug;  // only in the mode `zeichnen`
  MarkierModus markierModus = MarkierModus::text;
  std::optional<FeldTyp> feldTyp;
  Bereich bereich = Bereich::kommentieren;
  bool zoomWerkzeug = false;                       // in the mode `hand`
  bool einrasten = false;                          // as if Shift and Alt were held: straight lines, squares, circles
  std::map<std::string, std::string> gruppenWahl;  // the tool bar's own: last choice in each group

  void modusSetzen(Modus neu);
  void modusUmschalten(Modus neu);  // back to `hand` when it is on already; so do the others
  void waehlen(AnmerkungsArt art);
  void umschalten(AnmerkungsArt art);
  void sonderUmschalten(MarkierModus art);
  void korrekturUmschalten();
  void feldWerkzeugUmschalten(FeldTyp typ);
  void rahmenAufziehen();  // of a signature field
  void bereichSetzen(Bereich neu);
  void zoomSetzen(bool an);
  void einrastenUmschalten();
  // The space key: the hand for as long as it is held. True when it is held now.
  bool handHalten();
  void handLoslassen();
  bool gehaltenJetzt() const { return _gehalten.has_value(); }

  bool zeichnet(AnmerkungsArt art) const { return modus == Modus::zeichnen && werkzeug == art; }
  bool sonderAktiv(MarkierModus art) const { return zeichnet(AnmerkungsArt::hervorheben) && markierModus == art; }
  bool korrigiert() const { return zeichnet(AnmerkungsArt::ersetzen) && markierModus == MarkierModus::korrektur; }
  bool textWerkzeug() const;  // new text is written where one taps

  // ------------------------------------------------------------- pens
  bool nurStift() const;  // fingers move the pages, only pens and the mouse draw
  void stiftAufgesetzt();
  void nurStiftSetzen(bool an);  // the user's choice, which pens leave alone from then on

  // ------------------------------------------------------------- selection
  std::optional<AnmerkungAufSeite> auswahl;
  std::vector<AnmerkungPtr> weitere;  // selected as well, on the same page
  bool mehrfach = false;              // taps add and remove without a key
  bool auswahlDurchAntippen = false;  // a tap on nothing leads back to `hand`
  std::vector<FormFeldPtr> feldAuswahl;
  std::optional<KorrekturAuswahl> korrekturAuswahl;
  std::optional<PunktAufSeite> korrekturZeiger;  // where the pointer was last, set without telling

  // All selected annotations, the main one first.
  std::vector<AnmerkungPtr> ausgewaehlte() const;
  bool istAusgewaehlt(const AnmerkungPtr& a) const;
  void imWerkzeugAuswaehlen(std::optional<AnmerkungAufSeite> neu);  // mode and tool stay
  void anmerkungAntippen(AnmerkungAufSeite neu);                    // and on to the mode `auswahl`
  void mehrereAuswaehlen(int seite, std::vector<AnmerkungPtr> liste);
  void weitereUmschalten(const AnmerkungPtr& a);
  bool mehrfachKlick(const AnmerkungAufSeite& treffer, bool mehrfachTaste);  // true: done, not an ordinary tap
  void mehrfachUmschalten();
  void feldAuswahlUmschalten(const FormFeldPtr& feld);
  void feldAuswahlLeeren();
  void feldAuswahlErsetzen(const std::map<FormFeldPtr, FormFeldPtr>& ersatz);
  void korrekturAuswahlSetzen(std::optional<KorrekturAuswahl> neu);
  // Selection and windows follow annotations that were replaced in the document (old, new); nobody is told.
  void nachziehen(const std::vector<std::pair<AnmerkungPtr, AnmerkungPtr>>& paare);
  void nachziehen(const AnmerkungPtr& alt, const AnmerkungPtr& neu) { nachziehen({{alt, neu}}); }

  // ------------------------------------------------------------- what the next tap places
  std::shared_ptr<const BildDaten> bild;
  std::optional<GezeichneteUnterschrift> unterschrift;
  std::optional<StempelVorlage> stempelVorlage;
  TextSchrift stempelSchrift = TextSchrift::helvetica;
  std::optional<std::string> stempel;  // name of the stamp, text or picture, whose size is remembered
  std::optional<WartendeDatei> anhang;

  void bildBereit(std::shared_ptr<const BildDaten> neu, std::optional<std::string> stempelName = {});
  void stempelBereit(std::string text, Farbe farbe, std::optional<std::string> name = {},
                     TextSchrift schrift = TextSchrift::helvetica);
  void unterschriftBereit(GezeichneteUnterschrift neu);
  void anhangBereit(std::string name, Bytes bytes);
  std::optional<WartendeDatei> anhangNehmen();  // it is placed once

  // Requests that the page layer carries out as soon as it can.
  std::optional<PunktAufSeite> tippAnfrage;  // as if one had tapped there with the tool
  struct FeldAnfrage {
    int seite = 0;
    bool rueckwaerts = false;
  };
  std::optional<FeldAnfrage> feldOeffnenAnfrage;  // to fill the first text field of a page, or its last
  void tippAnfordern(int seite, PdfPunkt punkt);

  // ------------------------------------------------------------- view and measuring
  AnzeigeFilter anzeige;
  bool felderHervorheben = true;
  bool tabReihenfolge = false;  // numbers on the form fields
  std::optional<int> objektRahmenSeite;
  std::vector<PdfRechteck> objektRahmen;  // selected objects of the page's content
  double massstab = 100;                  // 1 : massstab, of new measurements
  bool kalibrieren = false;               // the next distance sets the scale
  FangOptionen fangen;

  void anzeigeSetzen(AnzeigeFilter neu);
  void hervorhebenUmschalten();
  void tabReihenfolgeUmschalten();
  void objektRahmenSetzen(std::optional<int> seite, std::vector<PdfRechteck> rahmen);
  void massstabSetzen(double neu, bool kalibrierenAn = false);
  void fangSetzen(FangOptionen neu);

  // ------------------------------------------------------------- style of new annotations (stile.cpp)
  Farbe farbe = 0xFFD32F2F, markerFarbe = 0xFFFFEB3B;
  double breite = 2;  // while the marker is the tool, the marker's
  double groesse = 12;
  TextFormat format;
  bool gefuellt = false;
  double deckkraft = 1;
  NotizSymbol symbol = NotizSymbol::kommentar;
  Mischmodus mischmodus = Mischmodus::multiplizieren;
  bool gewellt = false;
  bool textUebernehmen = false;  // marked text becomes the comment
  double durchmesser = 10;       // of the eraser, points
  Glaettung glaettung = Glaettung::normal;
  // Tools by the name of their kind ("linie"), and "radierer".
  std::set<std::string> einmalWerkzeuge;    // left after one use
  std::set<std::string> exklusivWerkzeuge;  // never touch what is there already
  using FormatWert = std::shared_ptr<const WerkzeugFormat>;
  std::map<std::string, FormatWert> werkzeugFormate;                     // the present preset of each tool
  std::map<std::string, std::vector<FormatWert>> eigeneWerkzeugFormate;  // the user's, without settings to hold them
  std::map<std::string, std::array<double, 2>> stempelGroessen;          // width and height, by the stamp's name

  Farbe farbeFuer(AnmerkungsArt art) const;
  Farbe textFarbeFuer(AnmerkungsArt art) const;
  bool markerPalette() const;  // the colour controls mean `markerFarbe`
  Farbe aktiveFarbe() const { return markerPalette() ? markerFarbe : farbe; }
  bool werkzeugBleibt() const;
  bool werkzeugExklusiv() const;
  bool radiererBleibt() const { return !einmalWerkzeuge.count("radierer"); }

  struct Stil {  // members without a value stay
    std::optional<double> breite{}, deckkraft{};
    std::optional<Farbe> farbe{};
    std::optional<bool> gefuellt{};
  };
  void stil(const Stil& neu);
  void stilUebernehmen(const Anmerkung& a);  // new annotations of its kind look like it
  void textVorgabeSetzen(AnmerkungsArt art, TextFormat neu, double neueGroesse, std::optional<Farbe> textfarbe = {});
  void schriftSetzen(std::optional<TextFormat> neu, std::optional<double> neueGroesse = {});
  struct WerkzeugOption {
    std::optional<bool> bleibt{}, exklusiv{}, textUebernehmen{}, gewellt{};
    std::optional<Mischmodus> mischmodus{};
    std::optional<Glaettung> glaettung{};
    std::optional<double> durchmesser{};
    std::optional<NotizSymbol> symbol{};
  };
  void werkzeugOptionSetzen(const WerkzeugOption& neu);

  const WerkzeugFormat* formatVon(AnmerkungsArt art) const;  // the tool's present preset, if it has one
  WerkzeugFormat aktuellesFormat(AnmerkungsArt art, std::string name = {}) const;
  void formatWaehlen(AnmerkungsArt art, WerkzeugFormat neu);
  void formatZuruecksetzen(AnmerkungsArt art);
  const std::vector<FormatWert>& eigeneFormate(AnmerkungsArt art) const;
  void eigenesFormatSpeichern(AnmerkungsArt art, WerkzeugFormat neu);  // replaces one of that name
  bool eigenesFormatUmbenennen(AnmerkungsArt art, const std::string& alt, const std::string& neu);  // false: name taken
  void eigenesFormatLoeschen(AnmerkungsArt art, const std::string& name);
  AnmerkungPtr mitFormat(const AnmerkungPtr& a) const;    // a new one, with what else the preset says
  AnmerkungPtr mitStandard(const AnmerkungPtr& a) const;  // an old one, in the style that new ones have

  // Sizes of placed stamps.
  void stempelGroesseMerken(const std::string& name, double b, double h);
  void stempelGroessenLaden();  // as the settings have them now
  void stempelNameMerken(const AnmerkungPtr& a, std::string name);
  std::optional<std::string> stempelNameVon(const AnmerkungPtr& a) const;

  // ------------------------------------------------------------- note windows (fenster_liste.cpp)
  std::vector<OffenesFenster> fenster;  // in the order of opening
  std::optional<int> fensterFokus;      // the window that takes the keyboard when it appears
  void fensterOeffnen(const AnmerkungAufSeite& a, bool auswaehlen = true, bool fokus = false);
  void mehrereFensterOeffnen(const std::vector<AnmerkungAufSeite>& liste);  // those that are not open; selects nothing
  void fensterSchliessen(const AnmerkungPtr& a);
  void fensterSchliessenNr(int nr);
  void alleFensterSchliessen();
  AnmerkungPtr fensterAnmerkung(int nr) const;
  bool fensterOffenFuer(const AnmerkungPtr& a) const;
  static bool hatFenster(const Anmerkung& a);  // links and areas to redact have none
  // After a change of the document, with the annotations of every page before and after it; nobody is told.
  using SeitenAnmerkungen = std::vector<const std::vector<AnmerkungPtr>*>;  // the same list: that page is as it was
  void fensterAbgleichen(const SeitenAnmerkungen& vorher, const SeitenAnmerkungen& nachher);

 private:
  struct Gehalten {
    std::optional<AnmerkungAufSeite> auswahl;
    std::vector<AnmerkungPtr> weitere;
    std::vector<FormFeldPtr> feldAuswahl;
    bool auswahlDurchAntippen, zoomWerkzeug;
    std::optional<FeldTyp> feldTyp;
    MarkierModus markierModus;
    Modus modus;
    std::optional<AnmerkungsArt> werkzeug;
  };
  void markerVerlassen(std::optional<AnmerkungsArt> neu = {});
  void werkzeugWeg(Modus neu);  // the mode, without tool and field type
  void formatAnwenden(AnmerkungsArt art, const WerkzeugFormat& f);
  void formateSichern();
  std::vector<FormatWert>& eigeneAendern(AnmerkungsArt art);
  void optionenSichern();

  Einstellungen* _einstellungen;
  std::optional<Gehalten> _gehalten;
  std::shared_ptr<Stiftmodus> _stiftmodus;
  double _markerBreite = 12;
  std::optional<double> _breiteVorMarker;
  int _naechsteFensterNr = 0;
  std::map<std::weak_ptr<const Anmerkung>, std::string, std::owner_less<>> _stempelNamen;
};

// Kinds that share a rule of the style.
bool istMarkerArt(AnmerkungsArt art);  // coloured by `markerFarbe`
bool hatBreite(AnmerkungsArt art);
inline bool istKasten(AnmerkungsArt art) { return art == AnmerkungsArt::textkasten || art == AnmerkungsArt::legende; }

}  // namespace ostrel
