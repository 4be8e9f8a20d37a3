// The page list of a document and what makes the native document match it. New files are built this way: an empty
// document takes a list of pages of open ones, assembles, and is written.
#include <algorithm>
#include <map>
#include <new>
#include <set>
#include <span>
#include <unordered_map>

#include "engine/dokument.h"
#include "engine/pdfium_griffe.h"
#include "engine/seitenmass.h"
#include "engine/zeichner.h"
#include "grund/speicher.h"

namespace ostrel {
namespace {

// What stands at one place of the list.
struct Platz {
  std::shared_ptr<const PdfDocumentUse> quelle;  // of a page of another document
  int index = 0;
  std::optional<int> drehung;  // quarter turns to set
  double breite = 0, hoehe = 0;
};

void pruefen(int gelungen, const char* was) {
  if (!gelungen) throw ZustandFehler(std::string("PDFium: ") + was);
}

// From `ab` on, pages of one source are imported together, so that they share their fonts and pictures as before. A
// page that comes twice starts anew: its copies must not share their annotations.
size_t reiheAusEinerQuelle(const std::vector<Platz>& plaetze, size_t ab) {
  std::vector<int> indizes;
  for (size_t i = ab; i < plaetze.size() && plaetze[i].quelle == plaetze[ab].quelle; ++i) {
    if (std::find(indizes.begin(), indizes.end(), plaetze[i].index) != indizes.end()) break;
    indizes.push_back(plaetze[i].index);
  }
  return indizes.size();
}

constexpr size_t GROSS = 64 << 20;

size_t anteil(const Platz& p) {  // of its page in the file, about
  return p.quelle->native->data.size() / size_t(std::max(1, FPDF_GetPageCount(p.quelle->document())));
}

// Pages that are imported leave their pictures in their source as well. Large files give them out of a document of its
// own, which goes with the target.
bool eigens(const NativeDocument& quelle) { return !quelle.umgebaut && quelle.vorlage && quelle.data.size() >= GROSS; }

// An imported page is in memory twice, until its source closes. True: there is too little for that, so large sources
// have to close now and then, and what their pages share is written more than once. When memory runs out the system
// ends the program, and with it the changes in all documents.
bool speicherKnapp(std::span<const Platz> plaetze) {
  size_t einmal = 0, nochmal = 0;
  for (const Platz& p : plaetze) {
    if (!p.quelle) continue;
    einmal += anteil(p);
    nochmal += eigens(*p.quelle->native) ? 0 : anteil(p);
  }
  if (2 * einmal <= GROSS) return false;
  const std::optional<size_t> frei = freierSpeicher();
  if (!frei || 2 * einmal <= *frei) return false;
  if (einmal + nochmal + 2 * GROSS > *frei) throw std::bad_alloc();
  return true;
}

class Quellen {
 public:
  Quellen(NativeDocument& ziel, bool knapp) : _ziel(ziel), _knapp(knapp) {}
  ~Quellen() {
    for (auto& [quelle, e] : _eigene)
      if (e.dokument) halten(NativeDocument::make(e.dokument.release(), quelle->data));
  }

  // How many of these pages of one source come at once.
  size_t portion(std::span<const Platz> plaetze) const {
    if (!_knapp || !eigens(*plaetze[0].quelle->native)) return plaetze.size();
    return std::clamp<size_t>(GROSS / (anteil(plaetze[0]) + 1), 1, plaetze.size());
  }

  FPDF_DOCUMENT fuer(std::span<const Platz> plaetze) {
    const std::shared_ptr<NativeDocument>& quelle = plaetze[0].quelle->native;
    if (!eigens(*quelle)) {
      halten(quelle);
      return quelle->document;
    }
    Eigene& e = _eigene[quelle];
    if (!e.dokument) {
      const auto kennwort = quelle->password.empty() ? std::nullopt : std::optional(quelle->password);
      e.dokument = dokumentOeffnen(quelle->data, kennwort);
    }
    for (const Platz& p : plaetze) {
      const std::vector<int> weg = quelle->vorlage->entfernte(p.index);
      if (weg.empty() || !e.ohne.insert(p.index).second) continue;
      const SeitenGriff seite(FPDF_LoadPage(e.dokument.get(), p.index));
      for (const int stelle : weg) FPDFPage_RemoveAnnot(seite.get(), stelle);
    }
    return e.dokument.get();
  }

  void fertig(std::span<const Platz> plaetze) {
    const auto ort = _eigene.find(plaetze[0].quelle->native);
    if (!_knapp || ort == _eigene.end()) return;
    // The parents of fields and notes are not copied: the target goes on looking for them here.
    const auto hatAnmerkungen = [&](const Platz& p) {
      const SeitenGriff seite(FPDF_LoadPage(ort->second.dokument.get(), p.index));
      return seite && FPDFPage_GetAnnotCount(seite.get()) > 0;
    };
    ort->second.bleibt = ort->second.bleibt || std::ranges::any_of(plaetze, hatAnmerkungen);
    if (!ort->second.bleibt) _eigene.erase(ort);
  }

 private:
  struct Eigene {
    DokumentGriff dokument;
    std::set<int> ohne{};  // pages whose annotations were taken off here, too
    bool bleibt = false;
  };

  void halten(const std::shared_ptr<NativeDocument>& quelle) {
    if (std::ranges::find(_ziel.sources, quelle) == _ziel.sources.end()) _ziel.sources.push_back(quelle);
  }

  NativeDocument& _ziel;
  const bool _knapp;
  std::map<std::shared_ptr<NativeDocument>, Eigene> _eigene{};
};

// A page that a damaged file names but does not hold is shown as an empty sheet, and becomes one here. It is searched
// for by halves: the others go on sharing their fonts and pictures.
void importieren(FPDF_DOCUMENT d, FPDF_DOCUMENT quelle, std::span<const Platz> plaetze, int an) {
  std::vector<int> indizes;
  for (const Platz& p : plaetze) indizes.push_back(p.index);
  const int vorher = FPDF_GetPageCount(d);
  if (FPDF_ImportPagesByIndex(d, quelle, indizes.data(), indizes.size(), an)) return;
  for (int halbe = FPDF_GetPageCount(d) - vorher; halbe-- > 0;) FPDFPage_Delete(d, an);
  if (const size_t mitte = plaetze.size() / 2; mitte > 0) {
    importieren(d, quelle, plaetze.first(mitte), an);
    return importieren(d, quelle, plaetze.subspan(mitte), an + int(mitte));
  }
  const SeitenGriff leer(FPDFPage_New(d, an, plaetze[0].breite, plaetze[0].hoehe));
  pruefen(leer != nullptr, "import failed");
}

void anordnen(const PdfDocumentUse& ziel, int bekannt, std::vector<Platz> plaetze) {
  const bool knapp = speicherKnapp(plaetze);
  const FPDF_DOCUMENT d = ziel.document();
  ziel.native->umgebaut = true;
  int anzahl = FPDF_GetPageCount(d);
  for (int i = bekannt; i < anzahl; ++i) plaetze.push_back({.index = i});  // the list does not know them

  std::vector<int> stand;  // which former page stands where now; −1 for others
  for (int i = 0; i < anzahl; ++i) stand.push_back(i);
  std::vector<bool> bleibt(anzahl);
  for (const Platz& p : plaetze)
    if (!p.quelle) bleibt.at(p.index) = true;
  for (int i = anzahl - 1; i >= 0; --i) {
    if (bleibt[i]) continue;
    FPDFPage_Delete(d, i);
    stand.erase(stand.begin() + i);
  }

  Quellen quellen(*ziel.native, knapp);
  for (size_t ort = 0; ort < plaetze.size();) {
    const Platz& p = plaetze[ort];
    const int an = int(ort);
    if (p.quelle) {
      const size_t reihe = quellen.portion(std::span(plaetze).subspan(ort, reiheAusEinerQuelle(plaetze, ort)));
      const std::span hier = std::span(plaetze).subspan(ort, reihe);
      importieren(d, quellen.fuer(hier), hier, an);
      quellen.fertig(hier);
      stand.insert(stand.begin() + an, reihe, -1);
      ort += reihe;
      continue;
    }
    const auto noch = std::find(stand.begin() + an, stand.end(), p.index);
    if (noch == stand.end()) {  // placed before: a copy
      const int von = int(std::find(stand.begin(), stand.end(), p.index) - stand.begin());
      pruefen(FPDF_ImportPagesByIndex(d, d, &von, 1, an), "copying a page failed");
      stand.insert(stand.begin() + an, -1);
    } else if (const int von = int(noch - stand.begin()); von != an) {
      pruefen(FPDF_MovePages(d, &von, 1, an), "moving a page failed");
      std::rotate(stand.begin() + an, noch, noch + 1);
    }
    ++ort;
  }
  pruefen(FPDF_GetPageCount(d) == int(plaetze.size()), "pages were lost");

  for (size_t i = 0; i < plaetze.size(); ++i) {
    if (!plaetze[i].drehung) continue;
    const SeitenGriff seite(FPDF_LoadPage(d, int(i)));
    pruefen(seite != nullptr, "a page cannot be turned");
    FPDFPage_SetRotation(seite.get(), *plaetze[i].drehung);
    pruefen(FPDFPage_GetRotation(seite.get()) == *plaetze[i].drehung, "a page cannot be turned");
  }
}

PdfPagePtr umnummeriert(PdfPagePtr seite, int nummer) {
  if (seite->pageNumber() == nummer) return seite;
  while (const auto alt = std::dynamic_pointer_cast<const PdfPageRenumbered>(seite)) seite = alt->basePage;
  return std::make_shared<PdfPageRenumbered>(seite, nummer);
}

}  // namespace

void PdfDocument::setPages(std::vector<PdfPagePtr> newPages) {
  std::unordered_map<const PdfPage*, int> alteNummern;
  for (size_t i = 0; i < _pages.size(); ++i) alteNummern.emplace(_pages[i].get(), int(i) + 1);

  PdfDocumentPageStatusChangedEvent ereignis;
  for (size_t i = 0; i < newPages.size(); ++i) {
    if (i < _pages.size() && newPages[i] == _pages[i]) continue;
    if (!unwrap<PdfPagePdfium>(newPages[i]))
      throw std::invalid_argument("Unsupported PdfPage instances found at [" + std::to_string(i) + "]");
    const int nummer = int(i) + 1;
    const auto alt = alteNummern.find(newPages[i].get());
    newPages[i] = umnummeriert(newPages[i], nummer);
    ereignis.changes[nummer] = {newPages[i], alt == alteNummern.end() ? std::nullopt : std::optional(alt->second)};
  }
  const bool gleich = ereignis.changes.empty() && newPages.size() == _pages.size();
  _pages = std::move(newPages);
  if (isDisposed() || gleich) return;
  _fertigGemeldet = false;
  senden(std::move(ereignis));
}

Aufgabe<bool> PdfDocument::assemble() {
  const auto ziel = use();
  const std::vector<PdfPagePtr> liste = _pages;
  std::unordered_map<const PdfDocument*, std::shared_ptr<const PdfDocumentUse>> quellen;
  std::vector<Platz> plaetze;
  bool geaendert = int(liste.size()) < _bekannteSeiten;
  for (size_t i = 0; i < liste.size(); ++i) {
    const auto basis = unwrap<PdfPagePdfium>(liste[i]);
    const auto dokument = basis->document();
    if (!dokument) throw ZustandFehler("Document is already disposed.");
    Platz p{.index = basis->pageNumber() - 1, .breite = basis->width(), .hoehe = basis->height()};
    if (dokument.get() != this) {
      auto& quelle = quellen[dokument.get()];
      if (!quelle) quelle = dokument->use();
      p.quelle = quelle;
    }
    if (liste[i]->rotation() != basis->rotation()) p.drehung = int(liste[i]->rotation());
    geaendert = geaendert || p.quelle || p.drehung || p.index != int(i);
    plaetze.push_back(std::move(p));
  }
  if (!geaendert) co_return false;

  co_await BackgroundWorker::compute(
      [ziel, bekannt = _bekannteSeiten, plaetze = std::move(plaetze)] { anordnen(*ziel, bekannt, plaetze); });
  co_await listeErneuern(liste);
  co_return true;
}

// What was measured before is still true: only placeholders, and pages that the list did not know, are measured now.
Aufgabe<> PdfDocument::listeErneuern(std::vector<PdfPagePtr> liste) {
  std::vector<PdfPagePtr> seiten;
  std::vector<int> fehlende;
  _bekannteSeiten = co_await useNativeDocumentHandle(FPDF_GetPageCount);
  for (int i = 0; i < _bekannteSeiten; ++i) {
    const PdfPagePtr alt = i < int(liste.size()) && liste[i]->isLoaded() ? liste[i] : nullptr;
    if (!alt) fehlende.push_back(i);
    PdfPagePdfium::Mass mass;
    if (alt) mass = {alt->width(), alt->height(), alt->rotation(), unwrap<PdfPagePdfium>(alt)->mass.ursprung};
    seiten.push_back(std::make_shared<PdfPagePdfium>(weak_from_this(), i + 1, mass, alt != nullptr));
  }
  for (const Seitenmass& s : co_await messenInPortionen(std::move(fehlende)))
    seiten[s.index] = gemesseneSeite(s, seiten);
  _pages = std::move(seiten);
  allesGemessen();
}

Aufgabe<Bytes> PdfDocument::encodePdf(bool removeSecurity) {
  const auto nutzung = use();
  co_await assemble();
  co_return co_await BackgroundWorker::compute([nutzung, removeSecurity] {
    return dokumentBytes(nutzung->document(), removeSecurity ? FPDF_REMOVE_SECURITY : FPDF_NO_INCREMENTAL);
  });
}

}  // namespace ostrel
