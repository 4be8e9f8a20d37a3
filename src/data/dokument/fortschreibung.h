// The order for a save, and the part of it that runs in the background. Mostly it continues the opened file; what the
// document says beside its pages goes the same way into a new one.
#pragma once
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "data/dokument/speichern_teile.h"
#include "data/modell/formular/formular_skripte.h"
#include "data/modell/seiten/ebenen.h"
#include "data/modell/seiten/lesehilfe.h"
#include "data/modell/seiten/messbereich.h"
#include "data/modell/seiten/seitenbeschriftung.h"
#include "data/pdf_roh/dokument/pdf_anhaenge.h"
#include "data/pdf_roh/dokument/pdf_lesezeichen.h"
#include "data/pdf_roh/dokument/pdf_seitenuebergang.h"
#include "data/pdf_roh/uebernahme/tags_stutzen.h"
#include "data/pdfium/bestand_aendern.h"
#include "data/pdfium/eigene_stellen.h"
#include "data/seiteninhalt/lauf/inhalt_auftraege.h"

namespace ostrel {

// A page that comes in: one of another file, a copy, or one that was written anew.
struct NeueSeite {
  std::optional<int> ersetzt{};  // the page of the opened file whose place it takes
  bool ohneTags = false;         // those of the old page do not fit it any more
  bool geschwaerzt = false;      // they stay, but would repeat redacted text
  bool fremd = false;            // it shows something else: the old page's tags go, its own come along
};

// All that a save writes, taken before it starts: it runs while the user goes on. Pages of the opened file go by their
// index there.
struct Fortschreibung {
  std::shared_ptr<const PdfDatei> datei;
  std::vector<int> folge;            // of the pages; below 0: -1 is the first one of `neue`, -2 the second …
  std::map<int, int> drehung;        // in degrees
  std::map<int, Bestand> bestand;    // what changes in what stands on them
  std::map<int, Textwechsel> texte;  // what tags must not go on repeating
  std::vector<int> neuerInhalt;      // those that are painted anew: see Seiteninhalt
  std::vector<NeueSeite> neue;       // as they stand in `neueDatei`
  // Pages that were divided or got another size: what became of them, and at which places in `folge` that is.
  std::map<int, std::vector<std::pair<Seitenteil, size_t>>> teile;
  std::vector<std::optional<size_t>> linkSeiten;  // behind these: for which places in `folge` its other pages stand

  std::vector<int> blaetter;  // pages for which something is drawn on a sheet; what is drawn goes by sheet
  Zeichnung zeichnung;
  std::map<int, EigeneStellen> verwaistes;  // what the opened file has of comments that are gone

  std::optional<FormularSkripte> skripte;
  std::optional<std::vector<LesezeichenEintrag>> lesezeichen;
  Messbereiche messbereiche;
  std::optional<std::string> tabReihenfolge;
  std::optional<Seitenuebergang> uebergang;
  std::optional<std::vector<LabelBereich>> beschriftungen;
  std::map<std::string, std::string> alteMetadaten, metadaten;
  Lesehilfe lesehilfe;
  bool felderBeschriften = false;
  bool ohneAngaben = false, ohneAktionsSkripte = false, ohneZuordnungen = false, ohneLeereEbenen = false;
  std::vector<std::string> getilgt{};  // redacted texts that nothing else may tell
  Ebenen alteEbenen, ebenen;
  std::set<int> entfernteAnhaenge;
  std::vector<NeueDatei> neueAnhaenge;

  bool auszug = false;      // the pages become a file of their own
  bool abgeloest = false;   // it is not what was signed
  bool ganz = false;        // something has to vanish: only a new file is without it
  bool kuerzen = false;     // from the pages: what they showed must not stay because others list it
  bool fuerAndere = false;  // nobody need know which texts were changed
  bool sortieren = false;   // the letters of its fonts, whose order tells what stood on pages that are gone or redacted
  std::shared_ptr<const PdfSchutz> schutz;
};

// Whether a save changes more than a signed document still allows: see zertifizierung.
bool uebertritt(const Fortschreibung& f, int erlaubt);

// Empty pages like those of the file, to be drawn on.
struct Blatt {
  PdfRechteck box;
  int drehung = 0;  // quarter turns
};
std::vector<Blatt> blaetterVon(const Fortschreibung& f);

// Pages of the opened file, and a file that has them in this order with what they show now.
struct Seiteninhalt {
  std::vector<int> seiten;
  Bytes pdf;
};
// What PDFium has written for the save; empty when there was nothing to write.
struct Zuarbeit {
  Bytes blaetter, neueDatei;
  std::vector<Seiteninhalt> inhalt;
};
// Pages, annotations and the structure of the form; then fields can be filled in.
void seitenFortschreiben(PdfRoh& roh, const Fortschreibung& f, const Zuarbeit& z, std::vector<std::string>& hinweise);
void dokumentFortschreiben(PdfRoh& roh, const Fortschreibung& f, std::vector<std::string>& hinweise);
Bytes dateiSchreiben(PdfRoh& roh, const Fortschreibung& f);

}  // namespace ostrel
