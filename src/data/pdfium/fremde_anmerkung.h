// An annotation of another program. It stays in the file as it is; only what the user changes here is written back.
#pragma once
#include <algorithm>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "data/modell/anmerkungen/anmerkung.h"
#include "data/modell/text/textumzug.h"

namespace ostrel {

struct FremdeDaten {
  std::string name{};                      // /NM
  std::string betreff{};                   // /Subj
  std::vector<Antwort> antworten{};        // of other programs, in page order
  std::vector<Antwort> eigeneAntworten{};  // written here
  KommentarStatus status = KommentarStatus::keiner;
  bool textGeaendert = false;
  bool statusGeaendert = false;  // also for a state that this program had written: the reader takes its note away
  std::string statusAutor{};     // who set it and when
  std::optional<Zeitpunkt> statusZeit{};
  std::vector<Urteil> fruehereUrteile{};  // as in `AnmerkungsDaten`
  bool entfernt = false;                  // the next save removes it
  int typ = 0;                            // PDFium's subtype number
  int stelle = -1;                        // its place in the /Annots of the page that it was read from
  PdfRechteck rechteck{};
  std::string text{};        // /Contents
  std::string formatiert{};  // the same as XHTML, when it has more than that
  std::string autor{};       // /T
  std::optional<Farbe> farbe{};
  std::vector<PdfRechteck> bereiche{};  // the marked lines of text
  std::vector<Linienzug> linien{};      // of lines, polygons and strokes
  Linienzug zeiger{};                   // of a text box: from what it points at
  PdfRechteck kasten{};                 // the box or shape itself, when `rechteck` holds more
  std::optional<Farbe> fuellung{};      // of shapes that have an inside
  int wolkig = 0;                       // both as in `AnmerkungsDaten`
  std::vector<double> strichmuster{};
  std::string aussehen{};  // /DA: font and colour of a text box
  std::string gruppe{};    // /NM of the annotation with which it makes one: a replacement's caret
  std::optional<Zeitpunkt> erstellt{}, geaendert{};
  std::optional<double> breite{};  // of its lines
  Linienende anfang = Linienende::keine, ende = Linienende::keine;
  std::vector<int> antwortStellen{};  // of `eigeneAntworten`, as they were read
  bool gesperrt = false;              // locked, only to be read, or hidden
  bool versteckt = false;
};

class FremdeAnmerkung;
using FremdeAnmerkungPtr = std::shared_ptr<const FremdeAnmerkung>;  // compared by identity

// What the user changes; members without a value stay.
struct FremdeAenderung {
  std::optional<std::string> text{};
  std::optional<KommentarStatus> status{};
  std::string statusAutor{};
  std::optional<Zeitpunkt> statusZeit{};  // none: now
  std::optional<std::vector<Antwort>> eigeneAntworten{};
  std::optional<bool> entfernt{};
};

// Where an annotation in the file lies: its frame, and the lines of text that it marks.
struct Annotationslage {
  PdfRechteck rahmen{};
  std::vector<PdfRechteck> zeilen{};

  bool operator==(const Annotationslage&) const = default;
};
// After the text below it has moved; `typ` is PDFium's subtype number. Nothing: the words that it belonged to are gone.
std::optional<Annotationslage> umgezogen(const Annotationslage& lage, int typ, const Textumzug& umzug);

class FremdeAnmerkung : public FremdeDaten {
 public:
  explicit FremdeAnmerkung(FremdeDaten daten) : FremdeDaten(std::move(daten)) {}

  FremdeAnmerkungPtr kopie(FremdeAenderung aenderung) const;
  FremdeAnmerkungPtr umgezogen(const Textumzug& umzug) const;  // null: it stays. Without its words, it is removed
  std::vector<Antwort> alleAntworten() const;
  double abstandZu(PdfPunkt p) const;  // from what it paints
  bool zuSchreiben() const {
    return entfernt || textGeaendert || statusGeaendert || !eigeneAntworten.empty() ||
           std::ranges::any_of(fruehereUrteile, &Urteil::hier);
  }
  std::string typName() const;  // German; pass it through `tr`
};

}  // namespace ostrel
