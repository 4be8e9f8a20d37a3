// One annotation as an immutable value, and everything that is drawn for it: screen and saved file both draw from here.
// Annotations are passed as AnmerkungPtr and are the same only when they are the same object.
#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "data/modell/anmerkungen/anmerkung_stile.h"
#include "data/modell/text/text_format.h"
#include "grund/bytes.h"
#include "grund/geometrie.h"
#include "grund/papier.h"
#include "grund/zeit.h"

namespace ostrel {

enum class AnmerkungsArt {
  freihand,
  marker,
  linie,
  pfeil,
  rechteck,
  ellipse,
  hervorheben,
  unterstreichen,
  durchstreichen,
  text,
  notiz,
  messung,
  unterschrift,
  bild,
  flaeche,
  umfang,
  winkel,
  polylinie,
  zaehlen,
  stempel,
  wolke,
  textkasten,
  legende,
  vieleck,
  streckenzug,
  einfuegen,
  ersetzen,
  anhang,
  ton,
  link,
  schwaerzung,
};

const std::array<MitgliedTexte, 31>& texte(AnmerkungsArt);  // the label is the default subject
std::string betreffVorgabe(AnmerkungsArt art);              // translated

bool istMessung(AnmerkungsArt art);
bool fuellbar(AnmerkungsArt art);
bool hatMischmodus(AnmerkungsArt art);
bool hatDeckkraft(AnmerkungsArt art);
bool istFreihand(AnmerkungsArt art);
bool istMarkierung(AnmerkungsArt art);  // laid over marked text
bool hatEckgriffe(AnmerkungsArt art);   // resized by the four corners of its frame
bool eckpunkteZiehbar(AnmerkungsArt art);
bool kontrollpunkteAenderbar(AnmerkungsArt art);  // vertices can be added and removed
bool perTipp(AnmerkungsArt art);                  // placed by one tap
bool hatText(AnmerkungsArt art);
bool schriftAufrecht(AnmerkungsArt art);  // text stays upright on rotated pages
bool perPunkte(AnmerkungsArt art);        // drawn point by point
bool nachZeichnenAusgewaehlt(AnmerkungsArt art);
bool zweiKlicks(AnmerkungsArt art);
bool hatLinienFaktor(AnmerkungsArt art);
bool hatObjektMischmodus(AnmerkungsArt art);
bool wolkenfaehig(AnmerkungsArt art);   // may have a cloud border
bool musterfaehig(AnmerkungsArt art);   // may have a dash pattern
bool endenWaehlbar(AnmerkungsArt art);  // start and end styles
bool endeWaehlbar(AnmerkungsArt art);   // at least an end style

using Farbe = uint32_t;  // ARGB, alpha in the highest byte

// A decoded picture: RGBA, 8 bits a channel, rows from the top; with the JPEG file that it came from, if any.
struct BildDaten {
  Bytes pixel;
  int breite = 0;
  int hoehe = 0;
  Bytes jpeg;  // empty: none
};

// A review state or mark that another program gave to a reply. It is only kept, so in the file's own words.
struct Vermerk {
  std::string autor, text;
  Zeitpunkt zeit;
  std::string zustand, modell;

  bool operator==(const Vermerk&) const = default;
};

struct Antwort {
  std::string autor;
  std::string text;
  Zeitpunkt zeit;
  std::vector<Vermerk> vermerke{};
  std::string formatiert{};  // the same text as XHTML, where another program formatted it

  Json toJson() const;
  static Antwort fromJson(const Json& form);

  bool operator==(const Antwort&) const = default;
};

struct Urteil {
  KommentarStatus status = KommentarStatus::keiner;
  std::string autor{};
  std::optional<Zeitpunkt> zeit{};
  bool hier = false;  // its note in the file is one of ours

  bool operator==(const Urteil&) const = default;
};

// The fields. Build a new annotation with `neueAnmerkung({.art = …, .punkte = …, .farbe = …, .breite = …})`; the empty
// braces let callers leave out the other fields without a warning.
struct AnmerkungsDaten {
  AnmerkungsArt art = AnmerkungsArt::freihand;
  std::vector<PdfPunkt> punkte{};
  Farbe farbe = 0xFF000000;
  double breite = 0;  // line width
  std::string text{};
  double schriftgroesse = 12;
  double massstab = 100;  // 1 : massstab
  bool gefuellt = false;
  double deckkraft = 1;
  std::vector<std::vector<PdfPunkt>> striche{};  // signature strokes, in fractions of the frame (see pdfStriche)
  int drehung = 0;                               // quarter turns; only the lowest two bits count
  std::shared_ptr<const BildDaten> bild{};
  std::optional<Bytes> datei{};  // attached file, or the sound as a WAV file
  std::string autor{};
  std::vector<Antwort> antworten{};
  KommentarStatus status = KommentarStatus::keiner;
  std::string statusAutor{};  // who set it and when
  std::optional<Zeitpunkt> statusZeit{};
  std::vector<Urteil> fruehereUrteile{};  // see urteile.h; files keep them as notes
  std::string ebene{};
  bool gesperrt = false;
  bool druckbar = true;
  bool markiert = false;
  std::optional<Farbe> fuellfarbe{};
  std::optional<Farbe> textfarbe{};
  std::vector<double> strichmuster{};  // dash, gap …; see musterZumZeichnen
  int wolkig = 0;                      // 0 none, 1 cloud border, 2 strong
  double leitlinie = 0;                // offset of a dimension line; positive to the left of its direction
  std::optional<PdfPunkt> beschriftungVersatz{};
  std::optional<Linienende> anfang{};
  std::optional<Linienende> ende{};
  NotizSymbol symbol = NotizSymbol::kommentar;
  TextFormat format{};
  std::optional<Zeitpunkt> erstellt{};
  std::optional<Zeitpunkt> geaendert{};
  Mischmodus mischmodus = Mischmodus::multiplizieren;
  Mischmodus objektMischmodus = Mischmodus::normal;
  bool gewellt = false;
  double linienFaktor = 1;
  std::optional<Farbe> randfarbe{};
  double eckenradius = 0;
  bool bereich = false;    // a highlight over a free area
  double anfangSkala = 0;  // 0: standard size
  double endeSkala = 0;
  std::string betreff{};
  std::optional<PdfPunkt> popupLage{};
  AnhangSymbol anhangSymbol = AnhangSymbol::bueroklammer;
  int messStellen = -1;  // -1: automatic
  std::string messEinheit{};
  std::string messBezeichnung{};
  std::string name{};           // /NM, the same in all files through which it goes; empty until it stands in one
  std::string messKommentar{};  // what was said about a measurement, beside its value
  std::string stempelText{};    // of a stamp that tells its page: with {seite} in place of the number

  bool operator==(const AnmerkungsDaten&) const = default;  // the picture counts by identity
};

// A polygon that is closed, filled and stroked, or an open line that is only stroked.
struct Figur {
  bool geschlossen = false;
  std::vector<PdfPunkt> punkte;
};

using Bogen = std::array<PdfPunkt, 4>;  // one cubic Bézier piece

// Where a measurement's label stands.
struct MessBeschriftung {
  PdfPunkt mitte;
  PdfPunkt achseX;  // along its text
  PdfPunkt achseY;  // down its text
  double breite = 0;
  double hoehe = 0;
  std::vector<PdfPunkt> bezugslinie;  // leader from the measured object; empty: none
  bool geteilt = false;               // the distance line is interrupted around the label
  std::optional<PdfPunkt> lueckeAnfang;
  std::optional<PdfPunkt> lueckeEnde;

  std::array<PdfPunkt, 4> ecken() const;  // top left, top right, bottom right, bottom left as it reads
  PdfRechteck rechteck() const;
  bool enthaelt(PdfPunkt p, double toleranz) const;
};

class Anmerkung;
using AnmerkungPtr = std::shared_ptr<const Anmerkung>;

AnmerkungPtr neueAnmerkung(AnmerkungsDaten daten);

class Anmerkung : public AnmerkungsDaten, public std::enable_shared_from_this<Anmerkung> {
 public:
  explicit Anmerkung(AnmerkungsDaten daten) : AnmerkungsDaten(std::move(daten)) {}

  // The annotation with some fields changed: `a->kopie([&](auto& k) { k.farbe = rot; })`.
  // The same object when nothing has changed.
  template <class F>
  AnmerkungPtr kopie(F&& aendern) const {
    AnmerkungsDaten neu = *this;
    aendern(neu);
    return ersetztDurch(std::move(neu));
  }
  AnmerkungPtr ersetztDurch(AnmerkungsDaten neu) const;
  AnmerkungPtr mitPunkten(std::vector<PdfPunkt> neu) const;
  AnmerkungPtr verschoben(double dx, double dy) const;
  AnmerkungPtr transformiert(double f, double dx, double dy) const;  // scaled, then moved; real measures stay the same
  AnmerkungPtr ohnePunktBei(PdfPunkt p) const;                       // null when there is no vertex to remove

  // The versioned form that saved files carry. Picture and file are kept beside it.
  Json toJson() const;
  static AnmerkungPtr fromJson(const Json& form);  // throws FormatFehler

  std::string betreffWirksam() const;
  Farbe flaechenFarbe() const { return fuellfarbe.value_or(farbe); }
  Farbe schriftFarbe() const { return textfarbe.value_or(farbe); }
  PdfRechteck umriss() const;  // everything that is drawn; also the PDF's /Rect
  PdfRechteck rahmen() const { return PdfRechteck::ausPunkten(punkte); }
  std::array<PdfPunkt, 4> rahmenEcken() const;  // top left, top right, bottom left, bottom right: 3 - i is opposite
  PdfPunkt inhaltPunkt(double a, double b) const { return rahmenPunkt(rahmen(), drehung, a, b); }
  std::vector<double> musterZumZeichnen() const;  // empty when the stored lengths cannot be drawn

  // Text boxes (textkasten, legende) and plain text.
  bool textkastenFest() const { return art == AnmerkungsArt::textkasten && punkte.size() > 1; }
  bool legendeFest() const { return art == AnmerkungsArt::legende && punkte.size() > 3; }
  bool kastenFest() const { return textkastenFest() || legendeFest(); }
  std::vector<std::string> kastenZeilen() const;
  PdfRechteck kastenRechteck() const;
  PdfPunkt kastenObenLinks() const { return rahmenPunkt(kastenRechteck(), drehung, 0, 0); }
  std::array<PdfPunkt, 4> kastenEcken() const;  // clockwise from the top left
  PdfRechteck textRechteck() const;
  PdfPunkt leserichtung() const { return sichtAchsen(drehung).x; }
  std::pair<std::string, std::string> stempelZeilen() const;  // before and after the first line break

  // Callouts.
  std::vector<Linienzug> legendenPfeil() const;  // leader, then its head; empty when the tip is inside the box
  std::vector<Figur> legendenSpitze() const;
  std::vector<Figur> legendenSpitze(const Linienzug& leitlinie) const;
  PdfPunkt legendenKnick() const;
  static PdfPunkt standardKnick(const PdfRechteck& kasten, PdfPunkt spitze);
  bool hatPfeilspitze() const { return !legendenLinie().empty(); }

  // Line ends.
  bool endenWaehlbar() const { return ostrel::endenWaehlbar(art); }
  bool endeWaehlbar() const { return ostrel::endeWaehlbar(art); }
  Linienende linienAnfang() const;
  Linienende linienEnde() const;
  double endGroesse(bool amAnfang) const;
  std::vector<Figur> linienendenFormen() const;
  bool hatStreckenEnden() const;  // its two end points can be dragged
  bool hatEckpunkte() const;      // its vertices can be dragged

  // Areas and cloud borders.
  bool wolkenfaehig() const { return ostrel::wolkenfaehig(art); }
  bool musterfaehig() const { return ostrel::musterfaehig(art); }
  bool kontrollpunkteAenderbar() const { return ostrel::kontrollpunkteAenderbar(art); }
  std::vector<PdfPunkt> flaechenKontur() const;  // empty: none
  std::vector<Bogen> randBoegen() const;         // empty: no cloud border
  std::vector<Bogen> wolkenBoegen() const;       // of the kind `wolke`

  // Marked text, corrections, signatures.
  std::vector<PdfRechteck> markierungsRechtecke() const;
  double markierLinienDicke(const PdfRechteck& r) const;
  Linienzug wellenLinie(const PdfRechteck& r) const;
  bool hatBereichsRand() const { return art == AnmerkungsArt::hervorheben && randfarbe && breite > 0; }
  std::array<PdfPunkt, 3> einfuegeZeichen() const;
  AnmerkungPtr ersatzZeichen() const;  // the insertion mark beside a replacement; null without marked text
  std::vector<Linienzug> pdfStriche() const;

  // Measured values. Lengths in metres, areas in square metres.
  double papierLaengeMm() const;
  double messLaengeMeter() const;
  double polylinieMeter() const;
  double umfangMeter() const;
  double flaecheQm() const;
  double winkelGrad() const;
  int messStellenWirksam() const;
  bool messwertFrei() const;  // the user typed the value
  std::string messText() const;
  std::string messInhalt() const;  // with the comment on it
  std::string messTextGemessen() const;
  double messSchriftgroesse() const;
  double messTextBreite() const;
  Farbe messTextFarbe() const { return textfarbe.value_or(0xFF000000); }

  // What a measurement draws.
  Linienzug messStrecke() const;  // the dimension line of a distance, else the points
  MessBeschriftung messLage() const;
  std::vector<Linienzug> messEnden() const;
  std::vector<Linienzug> messLinien() const;
  std::vector<Linienzug> messStreckeTeile(const MessBeschriftung& lage) const;
  Linienzug winkelBogen() const;
  double markenRadius() const { return std::max(6.0, 3 * breite); }  // of counted things

 private:
  PdfPunkt ersterPunkt() const { return punkte.empty() ? PdfPunkt() : punkte.front(); }
  PdfPunkt kastenGegenecke() const { return legendeFest() ? punkte[3] : punkte[1]; }
  Linienzug legendenLinie() const;
  double breitestesWort() const;
  double textBreite(int mindestens) const;
  double textHoehe(size_t zeilen) const;
  PdfPunkt beschriftungsMitteVorgabe(double w, double h) const;
  PdfPunkt beschriftungsAnker(PdfPunkt mitte) const;
  MessBeschriftung streckenLage(SichtAchsen sicht, double w, double h) const;
};

// One line end at `spitze`, on a line that comes from `nachbar`. Nothing for `keine` and for lines without a length.
std::vector<Figur> linienendeForm(Linienende stil, PdfPunkt spitze, PdfPunkt nachbar, double groesse);
// Cloud arcs along a closed polygon, bulging outwards.
std::vector<Bogen> wolkenBoegenUm(const std::vector<PdfPunkt>& vieleck, double bogenLaenge);

}  // namespace ostrel
