// One run of changes over the content of pages: the file's objects, and PDFium open on the same bytes. A pass looks at
// pages, notes what is to change, and calls `abschliessen`, after which both show the new state.
//   const Inhaltsseite s = lauf.seite(3);
//   if (!s.unpassend.empty()) return lauf.hinweis(…);
//   lauf.umbau(3).weg.insert(7);
//   lauf.einfuegen(3, 7, [&](FPDF_DOCUMENT d, FPDF_PAGE blatt) { …FPDFPage_InsertObject(blatt, neuerText)… });
//   lauf.abschliessen();
#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "data/modell/seiten/ebenen.h"
#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdf_roh/inhalt/inhalt_umbau.h"
#include "engine/pdfium_griffe.h"

namespace ostrel {

class PdfUebertrag;
class Seitenstruktur;

struct Inhaltsseite {
  int index = 0;
  int nummer = 0;       // the page's object in the file
  PdfWert dict{};       // with inherited entries
  SeitenGriff griff{};  // null when PDFium cannot load the page
  std::shared_ptr<const Inhaltsstrom> strom{};
  PdfPunkt ursprung{};      // the lower left corner of the visible box: the model counts from there
  std::string unpassend{};  // why no object of this page may be changed; empty: all may. New ones can always be added.

  FPDF_PAGEOBJECT objekt(int i) const;
  int anzahl() const { return int(strom->objekte.size()); }
};

// The number that a page has for the user.
inline std::string seitennummer(const std::vector<int>& nummern, int index) {
  return std::to_string(size_t(index) < nummern.size() ? nummern[size_t(index)] : index + 1);
}

class InhaltLauf {
 public:
  // `nummern`: as the user counts the pages, when they are a part of a document.
  InhaltLauf(Bytes pdf, std::vector<std::string>& hinweise, std::vector<int> nummern = {});
  ~InhaltLauf();

  PdfRoh& roh();
  FPDF_DOCUMENT dokument();  // for reading; new objects go through `einfuegen`
  int seitenzahl();
  Ebenen ebenen{};                                                                         // as the document shows them
  const PdfWert& angaben(int index) { return oeffnen(), _seiten.at(size_t(index)).dict; }  // with inherited entries
  std::map<int, std::shared_ptr<const Seitenstruktur>> strukturen{};  // the tags that the pages have in their document
  Inhaltsseite seite(int index);                                      // throws when there is no such page
  Inhaltsseite inhalt(int index);  // the same without PDFium's view of it, for changes that need no object's index
  // One letter can stand for a flood of text: PDFium must not read that of such a page.
  bool zuVielText(const Inhaltsstrom& strom);

  // Puts marks around objects of a page that has not changed yet. What changes next to them takes them along; when
  // nothing does, they are not written.
  std::shared_ptr<const Inhaltsstrom> markieren(int seite, std::vector<InhaltErsatz> marken);
  InhaltUmbau& umbau(int seite) { return _umbauten[seite]; }
  PdfWert& ressourcen(int seite);  // the page's own from now on, for new entries: see ressourceDazu

  // New texts, shapes and pictures: `zeichnen` inserts them into an empty sheet in the coordinates of the page. They
  // are painted before the object `stelle` and join its marks; ZUUNTERST is below everything, ZUOBERST above.
  // `fuellfarbe`, operators of the page's content, stands in for all fill colours of the sheet: PDFium knows RGB alone.
  // `ebenen`: see ebenenUm.
  static constexpr int ZUUNTERST = -1, ZUOBERST = 1 << 30;
  void einfuegen(int seite, int stelle, const std::function<void(FPDF_DOCUMENT, FPDF_PAGE blatt)>& zeichnen,
                 std::string fuellfarbe = "", std::vector<std::string> ebenen = {});
  // The same for objects that belong between other pieces: each part takes the next `objekte` of the sheet.
  struct Blattteil {
    int stelle = 0;
    size_t platz = 0;  // as platzhalten answered
    int objekte = 0;
    std::string fuellfarbe{};
    std::function<std::string(std::string)> huelle{};  // puts the piece into its layers and marks
  };
  size_t platzhalten(int seite, int stelle);  // for a piece that comes later
  void einfuegen(int seite, std::vector<Blattteil> teile,
                 const std::function<void(FPDF_DOCUMENT, FPDF_PAGE blatt)>& zeichnen);
  // The same with objects and fonts that were made in `blaetter`, a small document beside the file. For each sheet
  // PDFium goes through all of its document: on many pages of a large one that would take minutes.
  FPDF_DOCUMENT blaetter();
  void auflegen(int seite, int stelle, const std::function<void(FPDF_PAGE blatt)>& zeichnen,
                std::string fuellfarbe = "", std::vector<std::string> ebenen = {});

  // Patterns do not follow `cm`. The colours of an object that moves by `weg`, as operators for StueckWunsch::eigen:
  // empty when it has none.
  std::string mitgehendeMuster(const Inhaltsseite& seite, const Malobjekt& o, const PdfMatrix& weg);

  void abschliessen();  // carries out what was noted; without changes nothing happens
  Bytes fertig();       // the file after the last pass

  void hinweis(std::string text);  // a translated sentence for the user, once
  std::string seitenname(int index) const { return seitennummer(_nummern, index); }  // for such sentences

 private:
  struct Blatt {
    FPDF_DOCUMENT dokument;
    int seite;
    int index;  // among PDFium's pages
    std::vector<Blattteil> teile;
  };
  void oeffnen();
  std::shared_ptr<const Inhaltsstrom> strom(int index);
  void blattDazu(FPDF_DOCUMENT dokument, int seite, std::vector<Blattteil> teile,
                 const std::function<void(FPDF_DOCUMENT, FPDF_PAGE)>& zeichnen);
  void blattSchliessen();
  void blaetterUebernehmen(FPDF_DOCUMENT dokument);
  void bilderTeilen(const PdfDatei& geschrieben, PdfUebertrag& uebertrag);
  void opentypeKennzeichnen();

  std::unordered_map<int, bool> _ueberlang{};  // character maps by their numbers
  std::vector<std::string>& _hinweise;
  const std::vector<int> _nummern;
  Bytes _pdf;
  std::unique_ptr<PdfRoh> _roh;  // null: what _pdf holds has not been asked for yet
  DokumentGriff _dokument, _blaetterDokument;
  std::vector<PdfSeite> _seiten;
  InhaltSchriften _schriften;
  std::map<int, std::shared_ptr<const Inhaltsstrom>> _stroeme;
  std::map<int, InhaltUmbau> _umbauten;
  std::map<int, PdfWert> _ressourcen;
  std::map<std::string, PdfWert> _muster;  // moved copies, by pattern and way
  std::vector<Blatt> _blaetter;
  SeitenGriff _offenesBlatt;           // the last one, while more objects for its page may come
  std::map<int, int> _uebernommen;     // objects of `blaetter` that the file has already, such as fonts
  std::map<std::string, int> _bilder;  // of `blaetter`, by what they are, and their objects in the file
  bool _blaetterGross = false;
};

}  // namespace ostrel
