/*
 * Opens PDF documents from bytes, measures their pages and closes them again. The bytes first go
 * where drawing processes can map them, then into a Vorlage, which those processes and the
 * program's own document both work from. Opening and closing run on BackgroundWorker. Jobs keep a
 * document open by holding a PdfDocumentUse; dispose gives up the document's own one, and closing
 * is queued once the last is gone. Events reach listeners through the Schleife, after senden has
 * returned.
 */
#include "engine/dokument.h"

#include <malloc.h>

#include <algorithm>

#include "engine/malen.h"
#include "engine/pdfium_griffe.h"
#include "engine/schutz.h"
#include "engine/seite_pdfium.h"
#include "engine/seitenmass.h"
#include "engine/zeichner.h"
#include "grund/abbild.h"

namespace ostrel {

namespace {

constexpr size_t viel = 64 << 20;     // bytes of a file whose pages are worth clearing away
constexpr size_t wenig = 8 << 20;     // bytes whose pictures may stay with each open document: there may be many
// Not owning: the destructor clears it. No lock guards it, so calls that touch it must not
// overlap.
NativeDocument* gelesenes = nullptr;  // the only one that has a second document for reading

// Where drawing processes can map them. Few are copied before another thread would wake up.
Aufgabe<Bytes> teilen(Bytes daten) {
  constexpr size_t kopierbar = 256 << 10;
  // Up to 262144 bytes are shared right here, as are those that already have a handle; only the
  // rest is worth a trip to the background.
  if (daten.size() <= kopierbar || DateiAbbild::griff(daten) >= 0) co_return DateiAbbild::geteilt(std::move(daten));
  co_return co_await imHintergrund([daten] { return DateiAbbild::geteilt(daten); });
}

// Work of drawing processes that begins now, while the program's own PDFium opens the document.
Signal<bool> nebenbei(Aufgabe<bool> arbeit) {
  const Signal<bool> fertig;
  // Task and signal are parameters, not captures: the coroutine's frame keeps parameters, while
  // captures would die with the lambda.
  starten([](Aufgabe<bool> arbeit, Signal<bool> fertig) -> Aufgabe<> {
    bool gut = false;
    try {
      gut = co_await arbeit;
    } catch (const std::exception&) {  // no memory for it, say
    }
    // Set after a failure, too, or whoever awaits the signal would wait forever.
    fertig.setzen(gut);
  }(std::move(arbeit), fertig));
  return fertig;
}

}  // namespace

struct NativeDocument::Leser {
  Leser(const Bytes& daten, const std::string& kennwort)
      : dokument(dokumentOeffnen(daten, kennwort.empty() ? std::nullopt : std::optional(kennwort))) {}
  // Runs before the member closes its document, so the handle is still valid here.
  ~Leser() { schuetzen(dokument.get(), nullptr); }
  DokumentGriff dokument;
  size_t gelesen = 0;  // bytes of the file, about
};

// Defined here because Leser is complete only in this file.
NativeDocument::NativeDocument() = default;

// Small or rebuilt documents are read directly, others through a second document that is replaced
// once it has read more than `viel`. With 100 MiB on 50 pages each call adds 2 MiB: the 33rd
// reaches 66 MiB, and the 34th opens anew. A handle from an earlier call is dead after that, also
// when another document took over.
FPDF_DOCUMENT NativeDocument::zumLesen() {
  if (umgebaut || data.size() < wenig) return document;
  if (!zweites || zweites->gelesen > viel) {
    // Dropped before the new one is opened, so that two never take up memory together; it may be
    // this document's own.
    if (gelesenes) gelesenes->zweites.reset();
    gelesenes = this;
    try {
      zweites = std::make_unique<Leser>(data, password);
    } catch (const PdfException&) {
      return document;
    }
    schuetzen(zweites->dokument.get(), vorlage);
  }
  // A page count of 0 would divide by zero.
  zweites->gelesen += data.size() / size_t(std::max(1, FPDF_GetPageCount(document)));
  return zweites->dokument.get();
}

// Takes over `document`. The last owner may let go on any thread, so the deleter only queues the
// deletion for the worker.
std::shared_ptr<NativeDocument> NativeDocument::make(FPDF_DOCUMENT document, Bytes data) {
  std::shared_ptr<NativeDocument> nativ(new NativeDocument, [](NativeDocument* n) {
    BackgroundWorker::einreihen(BackgroundWorkerPriority::high, [n] {
      // Read before the delete, as n is gone afterwards.
      const bool gross = n->data.size() >= viel;
      delete n;
      if (gross) malloc_trim(0);  // pictures lie in small pieces between others: the system would not get them back
    });
  });
  nativ->document = document;
  nativ->data = std::move(data);
  // PDFium keeps the pointer to formInfo, which therefore lives in the same object as the form.
  nativ->form = FPDFDOC_InitFormFillEnvironment(document, &nativ->formInfo);
  return nativ;
}

NativeDocument::~NativeDocument() {
  if (gelesenes == this) gelesenes = nullptr;
  // Pages go first, then the form environment, then the document both depend on.
  gehalteneSeitenFreigeben(document);
  if (form) FPDFDOC_ExitFormFillEnvironment(form);
  FPDF_CloseDocument(document);
  schuetzen(document, nullptr);
}

void NativeDocument::anmerkungenEntfernen(FPDF_PAGE seite, int index, const std::vector<int>& stellen) {
  // Each removal moves later annotations down by one, so order counts: to remove 2 and 5,
  // `stellen` must be 5, 2 or else 2, 4.
  for (const int stelle : stellen) FPDFPage_RemoveAnnot(seite, stelle);
  if (!vorlage) return;
  const std::lock_guard wache(vorlage->schloss);
  vorlage->ohne[index] = stellen;
}

PdfDocumentUse::~PdfDocumentUse() {
  native.reset();  // its closing is queued before anybody hears of the end
  // The job has its own copy of the signal, since this object no longer exists when it runs.
  Schleife::instanz().spaeter([ende = ended] { ende.setzen(0); });
}

std::shared_ptr<PdfDocument> PdfDocument::oeffnen(std::shared_ptr<Vorlage> vorlage) {
  const FPDF_DOCUMENT d = dokumentOeffnen(vorlage->daten, vorlage->kennwort).release();
  auto nativ = NativeDocument::make(d, vorlage->daten);
  nativ->password = vorlage->kennwort.value_or("");
  nativ->vorlage = vorlage;
  schuetzen(d, vorlage);
  const std::shared_ptr<PdfDocument> neu(new PdfDocument(std::move(nativ)));
  neu->_bekannteSeiten = FPDF_GetPageCount(d);
  const int revision = FPDF_GetSecurityHandlerRevision(d);
  // A revision of -1 means that the file has no security handler; _permissions then stays as it
  // was.
  if (revision != -1) neu->_permissions = {FPDF_GetDocPermissions(d), revision};
  return neu;
}

// The first round tries without a password. Each wrong one leads to another question and a fresh
// Vorlage, until the document opens or the provider gives none.
Aufgabe<std::shared_ptr<PdfDocument>> PdfDocument::openData(Bytes daten, PasswordProvider passwordProvider,
                                                            bool useProgressiveLoading) {
  daten = co_await teilen(std::move(daten));
  std::shared_ptr<PdfDocument> dokument;
  std::optional<std::string> kennwort;
  while (!dokument) {
    const auto vorlage = std::make_shared<Vorlage>(daten, kennwort);
    // A drawing process tries the file first; if that fails, the program's own PDFium never gets
    // to open it.
    bool gut = co_await Zeichner::oeffnen(vorlage);
    if (gut) {
      const Signal<bool> geprueft = nebenbei(Zeichner::pruefen(vorlage, {0}));
      try {
        dokument = co_await BackgroundWorker::compute([vorlage] { return oeffnen(vorlage); });
      } catch (const PdfException& e) {
        if (e.errorCode != FPDF_ERR_PASSWORD) throw;
      }
      gut = co_await geprueft;
    }
    if (!gut) throw PdfException("The document harms PDFium (FPDF_ERR_FORMAT: 3).", FPDF_ERR_FORMAT);
    if (dokument) break;
    kennwort = passwordProvider ? co_await passwordProvider() : std::nullopt;
    if (!kennwort) throw PdfPasswordException("No password supplied by PasswordProvider.");
  }
  co_return co_await fertigstellen(dokument, useProgressiveLoading);
}

// Skips the trial opening and knows no password; page 0 is measured meanwhile, and the outcome of
// that is ignored.
Aufgabe<std::shared_ptr<PdfDocument>> PdfDocument::openOwn(Bytes daten) {
  const auto vorlage = std::make_shared<Vorlage>(co_await teilen(std::move(daten)), std::nullopt, true);
  const Signal<bool> gemessen = nebenbei(Zeichner::messen(vorlage, {0}));
  const auto dokument = co_await BackgroundWorker::compute([vorlage] { return oeffnen(vorlage); });
  co_await gemessen;
  co_return co_await fertigstellen(dokument, false);
}

Aufgabe<std::shared_ptr<PdfDocument>> PdfDocument::createNew() {
  const auto dokument = co_await BackgroundWorker::compute([] {
    const FPDF_DOCUMENT d = FPDF_CreateNewDocument();
    if (!d) throw PdfException("Failed to load PDF document.");
    return std::shared_ptr<PdfDocument>(new PdfDocument(NativeDocument::make(d, {})));
  });
  co_return co_await fertigstellen(dokument, false);
}

Aufgabe<std::shared_ptr<PdfDocument>> PdfDocument::fertigstellen(std::shared_ptr<PdfDocument> dokument,
                                                                 bool nurErsteSeite) {
  if (nurErsteSeite) {
    const Messung erste = co_await dokument->messen({0});
    std::vector<PdfPagePtr> seiten;
    for (const Seitenmass& m : erste.seiten) seiten.push_back(dokument->gemesseneSeite(m, seiten));
    dokument->_pages = dokument->mitPlatzhaltern(std::move(seiten), erste.gesamt);
  } else {
    co_await dokument->alleSeitenMessen();
    dokument->allesGemessen();
  }
  co_return dokument;
}

Aufgabe<> PdfDocument::zeichnenAus(Bytes daten) {
  daten = co_await teilen(std::move(daten));
  // `nutzung` keeps the document open until this job has run.
  co_await BackgroundWorker::compute([nutzung = use(), daten] {
    const std::shared_ptr<Vorlage> alt = nutzung->native->vorlage;
    if (!alt) return;
    const auto neu = std::make_shared<Vorlage>(daten, alt->kennwort, alt->eigene);
    {
      // Only the old Vorlage needs its lock: nobody else knows the new one yet.
      const std::lock_guard wache(alt->schloss);
      neu->ohne = alt->ohne;
      neu->harmlos = alt->harmlos;
      neu->masse = alt->masse;
      neu->aufwendig = alt->aufwendig;
    }
    nutzung->native->vorlage = neu;
    schuetzen(nutzung->document(), neu);
  });
}

std::shared_ptr<const PdfDocumentUse> PdfDocument::use() const {
  if (!_offen) throw ZustandFehler("Document is already disposed.");
  return _offen;
}

// Null after a rebuild, and for documents from createNew, which never get one.
std::shared_ptr<Vorlage> PdfDocument::vorlage() const {
  const auto& nativ = *use()->native;
  return nativ.umgebaut ? nullptr : nativ.vorlage;
}

Aufgabe<bool> PdfDocument::pruefen(std::vector<int> indizes) const {
  const auto v = vorlage();
  co_return !v || co_await Zeichner::pruefen(v, std::move(indizes));
}

// Closing begins with the call itself, even if the returned task is never awaited. A second call
// waits for the same signal.
Aufgabe<> PdfDocument::dispose() {
  if (_offen) {
    _geschlossen = _offen->ended;
    _hoerer.clear();
    _letzteEreignisse.clear();
    _offen.reset();
  }
  return [](Signal<int> geschlossen) -> Aufgabe<> {
    co_await geschlossen;                                                       // the last job has ended
    co_await BackgroundWorker::compute([] {}, BackgroundWorkerPriority::high);  // and the closing behind it, too
  }(_geschlossen);
}

// The caller must keep what is returned, as the list holds it only weakly. Newcomers still get up
// to two past events.
std::shared_ptr<void> PdfDocument::events(std::function<void(const PdfDocumentEvent&)> f) {
  auto hoerer = std::make_shared<Hoerer>(Hoerer{std::move(f)});
  for (const PdfDocumentEvent& e : _letzteEreignisse) Hoerer::melden(hoerer, e);
  if (_offen) _hoerer.push_back(hoerer);
  return hoerer;
}

void PdfDocument::Hoerer::melden(std::weak_ptr<Hoerer> hoerer, PdfDocumentEvent ereignis) {
  Schleife::instanz().spaeter([hoerer = std::move(hoerer), ereignis = std::move(ereignis)] {
    // Looked up only now, so a listener dropped in the meantime hears nothing.
    if (const auto h = hoerer.lock()) h->f(ereignis);
  });
}

void PdfDocument::senden(PdfDocumentEvent ereignis) {
  if (!_offen) return;
  std::erase_if(_hoerer, [](const auto& h) { return h.expired(); });
  for (const auto& h : _hoerer) Hoerer::melden(h, ereignis);
  _letzteEreignisse.push_back(std::move(ereignis));
  if (_letzteEreignisse.size() > 2) _letzteEreignisse.erase(_letzteEreignisse.begin());
}

void PdfDocument::schriftenMelden(const std::vector<PdfFontQuery>& fehlende) {
  if (fehlende.empty()) return;
  senden(PdfDocumentMissingFontsEvent{});
  // Called at once for each font, whereas the event above arrives later and names none.
  if (fehlendeSchrift) std::ranges::for_each(fehlende, fehlendeSchrift);
}

}  // namespace ostrel
