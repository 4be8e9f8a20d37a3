// A document that PDFium has open: its pages, events, and the way to its native handle. Hold it by shared_ptr;
// `dispose` closes it once the jobs that use it have ended, and so does letting go of the last pointer.
#pragma once
#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <variant>
#include <vector>

#include "engine/arbeiter.h"
#include "engine/pdfium.h"
#include "engine/schriften.h"
#include "engine/seite.h"
#include "engine/verweise.h"
#include "grund/aufgabe.h"
#include "grund/bytes.h"

namespace ostrel {

struct Vorlage;

struct PdfPermissions {
  unsigned long permissions = 0;  // PDFium's bits; set = allowed
  int securityHandlerRevision = 0;
  bool operator==(const PdfPermissions&) const = default;
};

struct PdfPageStatusChange {
  PdfPagePtr page;                   // now at that number
  std::optional<int> oldPageNumber;  // where the same page was before; nothing when it is new or replaced there
};
struct PdfDocumentLoadCompleteEvent {};  // every page has been measured
struct PdfDocumentMissingFontsEvent {};
struct PdfDocumentPageStatusChangedEvent {
  std::map<int, PdfPageStatusChange> changes;  // by new page number
};
using PdfDocumentEvent =
    std::variant<PdfDocumentLoadCompleteEvent, PdfDocumentMissingFontsEvent, PdfDocumentPageStatusChangedEvent>;

// What PDFium has open for one document: made and destroyed on the worker (the last holder may let go anywhere).
struct NativeDocument {
  FPDF_DOCUMENT document = nullptr;
  FPDF_FORMHANDLE form = nullptr;
  FPDF_FORMFILLINFO formInfo;                            // PDFium keeps its address
  Bytes data;                                            // PDFium reads from it as long as the document is open
  std::string password;                                  // that opened it; other readers of the data need it too
  std::shared_ptr<Vorlage> vorlage;                      // for drawing processes; none when only PDFium has it
  std::atomic<bool> umgebaut = false;                    // its pages are not those of the data any more
  std::vector<std::shared_ptr<NativeDocument>> sources;  // pages were imported from them: they must close later

  struct Leser;  // see `zumLesen`
  std::unique_ptr<Leser> zweites;

  static std::shared_ptr<NativeDocument> make(FPDF_DOCUMENT document, Bytes data);
  // Takes annotations (places on the page, the last first) off what is drawn.
  void anmerkungenEntfernen(FPDF_PAGE seite, int index, const std::vector<int>& stellen);
  // For reading what stands on one of its pages. Each page that is loaded leaves its pictures in PDFium's document:
  // large files are read from a second one, which is opened anew now and then.
  FPDF_DOCUMENT zumLesen();
  NativeDocument();
  NativeDocument(const NativeDocument&) = delete;
  ~NativeDocument();
};

// Keeps a document open while a job uses its handles. Jobs given to `BackgroundWorker::compute` let go of it in time.
struct PdfDocumentUse {
  std::shared_ptr<NativeDocument> native;
  Signal<int> ended;
  FPDF_DOCUMENT document() const { return native->document; }
  FPDF_FORMHANDLE form() const { return native->form; }

  explicit PdfDocumentUse(std::shared_ptr<NativeDocument> n) : native(std::move(n)) {}
  PdfDocumentUse(const PdfDocumentUse&) = delete;
  ~PdfDocumentUse();
};

// A page's visible box in the file's coordinates, and its clockwise quarter turns.
struct PdfSeitenkasten {
  PdfRechteck box;  // empty: not known
  PdfPageRotation rotation = PdfPageRotation::none;
};

struct Seitenmass;
struct Messung;

class PdfDocument : public std::enable_shared_from_this<PdfDocument> {
 public:
  // Answers a password, or nothing to give up. Asked again after every wrong one.
  using PasswordProvider = std::function<Aufgabe<std::optional<std::string>>()>;

  // Throws PdfPasswordException when the provider gives up, PdfException when PDFium cannot read the document.
  // With `useProgressiveLoading` it is there as soon as its first page is measured: call loadPagesProgressively then.
  static Aufgabe<std::shared_ptr<PdfDocument>> openData(Bytes daten, PasswordProvider passwordProvider = {},
                                                        bool useProgressiveLoading = false);
  // A file that this program has just written out of pages that it had open.
  static Aufgabe<std::shared_ptr<PdfDocument>> openOwn(Bytes daten);
  static Aufgabe<std::shared_ptr<PdfDocument>> createNew();

  bool seitenHalten = false;                 // renders keep the last pages open: for documents on screen
  std::optional<uint32_t> hintergrundFarbe;  // background of all renders, whatever the caller passes

  const std::optional<PdfPermissions>& permissions() const { return _permissions; }  // nothing without encryption

  bool isDisposed() const { return !_offen; }
  Aufgabe<> dispose();  // begins at once; the answer waits until everything is closed

  // Events go to `f` in turns of their own, first the two latest that were sent before. Ends when the answer is
  // dropped.
  [[nodiscard]] std::shared_ptr<void> events(std::function<void(const PdfDocumentEvent&)> f);

  // Runs f(FPDF_DOCUMENT) on the worker; no other PDFium call runs meanwhile. Throws when the document is disposed.
  template <class F>
  auto useNativeDocumentHandle(F f, BackgroundWorkerPriority prioritaet = BackgroundWorkerPriority::normal) const {
    return BackgroundWorker::compute([nutzung = use(), f = std::move(f)]() mutable { return f(nutzung->document()); },
                                     prioritaet);
  }
  // For jobs that need several documents or the form environment: capture the answer in the job.
  std::shared_ptr<const PdfDocumentUse> use() const;

  const std::vector<PdfPagePtr>& pages() const { return _pages; }
  // Pages may come from other documents, also turned ones; they must stay open until `assemble` has ended.
  void setPages(std::vector<PdfPagePtr> newPages);
  // Makes the native document match the page list; false when it did already.
  Aufgabe<bool> assemble();
  // Assembles and writes a whole PDF file.
  Aufgabe<Bytes> encodePdf(bool removeSecurity = false);

  // Answers false to stop loading.
  using PageLoadProgress = std::function<bool(int loadedPages, int pages)>;
  // Measures the pages that are still placeholders, from this page outwards.
  Aufgabe<> loadPagesProgressively(PageLoadProgress onPageLoadProgress = {}, int startPageNumber = 1);
  // The same file with pictures for what has none: drawing processes take it in place of the opened one.
  Aufgabe<> zeichnenAus(Bytes daten);
  // What another reader of the file says of all its pages. Where PDFium agrees about the size, a placeholder counts as
  // measured: PDFium itself measures a page by parsing its content.
  Aufgabe<> kaestenVorgeben(std::vector<PdfSeitenkasten> kaesten);

 private:
  friend class PdfPagePdfium;
  struct Hoerer {
    std::function<void(const PdfDocumentEvent&)> f;
    static void melden(std::weak_ptr<Hoerer> hoerer, PdfDocumentEvent ereignis);
  };

  explicit PdfDocument(std::shared_ptr<NativeDocument> nativ)
      : _offen(std::make_shared<PdfDocumentUse>(std::move(nativ))) {}
  static std::shared_ptr<PdfDocument> oeffnen(std::shared_ptr<Vorlage> vorlage);  // for the worker
  std::shared_ptr<Vorlage> vorlage() const;               // none when the program's own PDFium must draw
  Aufgabe<bool> pruefen(std::vector<int> indizes) const;  // whether a drawing process survives these pages
  static Aufgabe<std::shared_ptr<PdfDocument>> fertigstellen(std::shared_ptr<PdfDocument> dokument, bool nurErsteSeite);

  Aufgabe<Messung> messen(std::vector<int> indizes);
  Aufgabe<std::vector<Seitenmass>> messenInPortionen(std::vector<int> indizes);
  Aufgabe<> alleSeitenMessen();
  Aufgabe<> listeErneuern(std::vector<PdfPagePtr> liste);
  PdfPagePtr gemesseneSeite(const Seitenmass& mass, const std::vector<PdfPagePtr>& liste) const;
  std::vector<PdfPagePtr> mitPlatzhaltern(std::vector<PdfPagePtr> seiten, int anzahl) const;
  std::vector<int> ungemessene(int startPageNumber) const;
  void allesGemessen();
  void senden(PdfDocumentEvent ereignis);
  void schriftenMelden(const std::vector<PdfFontQuery>& fehlende);

  std::shared_ptr<const PdfDocumentUse> _offen;  // empty once disposal has begun
  Signal<int> _geschlossen;
  std::vector<PdfPagePtr> _pages;
  int _bekannteSeiten = 0;  // pages of the native document that the list was made for
  std::optional<PdfPermissions> _permissions;
  bool _fertigGemeldet = false;
  std::vector<std::weak_ptr<Hoerer>> _hoerer;
  std::vector<PdfDocumentEvent> _letzteEreignisse;
};

}  // namespace ostrel
