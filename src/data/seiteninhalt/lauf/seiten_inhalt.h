// Changes of what is drawn on pages. They work on a file that PDFium has just written, on the operators concerned
// alone, so that everything beside them stays as it is.
#pragma once
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "data/modell/seiten/ebenen.h"
#include "data/modell/seiten/seiten_text.h"
#include "data/modell/seiten/seiten_zusatz.h"
#include "data/modell/text/ocr_zeile.h"
#include "data/modell/text/text_aenderung.h"
#include "data/modell/text/textumzug.h"
#include "data/pdf_roh/uebernahme/seitenteile.h"
#include "data/seiteninhalt/lauf/inhalt_auftraege.h"
#include "grund/aufgabe.h"

namespace ostrel {

class PdfPage;
class PdfRoh;
class Seitenstruktur;

// Carried out in the order of the fields; maps are keyed by page index in the file.
struct InhaltAuftrag {
  std::map<int, std::vector<ObjektAenderung>> objekte{};
  std::map<int, std::vector<SeitenText>> seitenTexte{};
  std::map<int, std::vector<TextAenderung>> texte{};
  std::map<int, std::shared_ptr<const Seitenstruktur>> strukturen{};            // for these: see strukturenLesen
  std::map<int, std::vector<std::pair<SeitenZusatz, std::string>>> zusaetze{};  // each with its text for this page
  std::map<int, std::vector<PdfRechteck>> belegt{};  // where fields and comments say something, that headers would hide
  std::map<int, std::vector<OcrZeile>> ocr{};
  std::optional<Ueberlagerung> ueberlagerung{};
  bool graustufen = false;
  std::optional<Einfaerbung> einfaerben{};
  std::map<std::string, std::string> schriften{};
  std::optional<BildOptimierung> optimieren{};
  std::optional<int> alsBildDpi{};
  std::function<void(int nummer, int anzahl)> fortschritt{};  // of drawing these pictures
  Seitenbilder bilder{};  // for pages that become pictures; what was redacted is not to be seen there any more
  std::map<int, std::vector<PdfRechteck>> schwaerzung{};
  SchwaerzStil schwaerzStil{};
  bool ohneVerborgenes = false;    // see ohneVersteckteEbenen
  std::optional<Bytes> schrift{};  // embedded for added texts
  Ebenen ebenen{};                 // as the document shows them
  std::vector<int> nummern{};      // as the user counts the pages, when they are a part of a document

  bool leer() const;
};

struct InhaltErgebnis {
  Bytes pdf{};
  BilderErgebnis farben{};  // of turning grey or recolouring
  SchriftErgebnis schriften{};
  OptimierErgebnis optimiert{};
  int alsBild = 0;
  std::vector<std::string> hinweise{};  // translated sentences for the user
};

// Fails as a whole rather than leave out a redaction.
Aufgabe<InhaltErgebnis> seitenInhaltSchreiben(Bytes pdf, InhaltAuftrag auftrag);

Aufgabe<Bytes> seiteAllein(std::shared_ptr<const PdfPage> seite);  // a file with nothing but this page
// The tags of pages whose texts change: a copy of the page alone lacks them. By their places among `seiten`.
Aufgabe<> strukturenLesen(InhaltAuftrag& auftrag, std::vector<std::shared_ptr<const PdfPage>> seiten);

// What each of the new changes will move on the page when it is written; `bisher` waits there already, as for a file
// of this page alone. Sentences for the user go to `hinweis`. While somebody
// types, the usual way to make room will do (`eilig`).
Aufgabe<std::vector<Textumzug>> textumzuege(std::shared_ptr<const PdfPage> seite, InhaltAuftrag bisher,
                                            std::vector<TextAenderung> neue,
                                            std::function<void(std::string)> hinweis = {}, bool eilig = false);

// Reads a finished file and throws when something but this text can still be read in the redacted areas.
Aufgabe<> schwaerzungPruefen(Bytes pdf, std::map<int, std::vector<PdfRechteck>> flaechen, SchwaerzStil stil,
                             std::vector<int> nummern = {});

// Crop boxes, and new page sizes with content, annotations and fields brought along.
void seitenMasseSchreiben(PdfRoh& roh, const std::map<int, PdfRechteck>& zuschnitt,
                          const std::map<int, SeitenGroesse>& groesse);
// `box`: the visible one before.
Verlegung verlegungFuer(const PdfRechteck& box, const SeitenGroesse& groesse);
// Where an area of a page is now. `seite`: the page's object.
struct Zielteil {
  int seite = 0;
  Verlegung verlegung{};
  PdfRechteck flaeche{};
};
// Links and bookmarks that lead to these pages, by their objects, lead to the same places. Several parts: the page was
// divided.
void zieleVerlegen(PdfRoh& roh, std::map<int, std::vector<Zielteil>> seiten);

}  // namespace ostrel
