/*
 * Reads what a document holds beside its page content: attachments, bookmarks, metadata, page
 * labels, page origins and features worth naming to the user. Attachments and bookmarks come from
 * the raw file and are parsed in the background; the rest is asked of PDFium through
 * useNativeDocumentHandle. The asynchronous loaders wrap anhaengeAus and lesezeichenAus, which
 * work on any PdfObjekte. When dateiVon yields no raw file, these loaders answer an empty list
 * instead of an error.
 */
#include "data/pdfium/dokument_lesen.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "data/pdf_roh/datei/pdf_datei.h"
#include "data/pdf_roh/datei/pdf_ziele.h"
#include "data/pdf_roh/dokument/pdf_anhaenge.h"
#include "data/pdf_roh/dokument/pdf_lesezeichen_stile.h"
#include "data/pdf_roh/uebernahme/seitenteile.h"
#include "data/pdfium/rohe_seite.h"
#include "data/pdfium/seite_lesen.h"
#include "engine/dokument.h"
#include "engine/pdfium_griffe.h"
#include "engine/seite_pdfium.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// ---------------------------------------------------------------- attached files

AnhangPtr anhangAus(const PdfObjekte& roh, const PdfWert& angabe, const std::string& schluessel,
                    std::optional<int> seite, int stelle = -1) {
  // Without embedded data there is no attachment, and the callers skip the null pointer.
  std::optional<Bytes> daten = eingebetteteDatei(roh, angabe);
  if (!daten) return nullptr;
  const PdfWert dict = roh.dict(angabe);
  // The Unicode name is preferred, then the older one, then the key in the file's list, and at
  // last a fixed word.
  std::string name = textLesen(roh, dict, "/UF");
  if (name.empty()) name = textLesen(roh, dict, "/F");
  if (name.empty()) name = schluessel;
  return std::make_shared<const Anhang>(Anhang{name.empty() ? "Anhang" : std::move(name), std::move(*daten),
                                               textLesen(roh, dict, "/Desc"), seite, stelle});
}

void dokumentAnhaenge(const PdfObjekte& roh, std::vector<AnhangPtr>& aus) {
  int stelle = 0;
  // The counter also advances for entries without data, so the place matches the file's list: if
  // the second of three is unreadable, the others get 0 and 2.
  for (const auto& [name, angabe] : eingebetteteDateien(roh))
    if (AnhangPtr anhang = anhangAus(roh, angabe, roh.aufloesen(name).text(), {}, stelle++))
      aus.push_back(std::move(anhang));
}

void seitenAnhaenge(const PdfObjekte& roh, const std::set<int>& seiten, std::vector<AnhangPtr>& aus) {
  // Saves walking through the page tree when no page is asked for.
  if (seiten.empty()) return;
  const std::vector<PdfSeite> alle = roh.seiten();
  for (const int seite : seiten) {
    if (seite < 0 || seite >= int(alle.size())) continue;
    const PdfWert annotationen = roh.array(alle[seite].dict["/Annots"]);
    for (const PdfWert& verweis : annotationen.liste()) {
      const PdfWert a = roh.dict(verweis);
      // Annotations with readable private data are the application's own and are not listed as
      // attachments here.
      if (!roh.wert(a, "/Subtype").istName("/FileAttachment") || eigeneDatenLesen(roh.wert(a, "/OstrelDaten").text()))
        continue;
      if (AnhangPtr anhang = anhangAus(roh, a["/FS"], {}, seite)) aus.push_back(std::move(anhang));
    }
  }
}

// ---------------------------------------------------------------- bookmarks

class Gliederungsleser {
 public:
  explicit Gliederungsleser(const PdfObjekte& roh) : _roh(roh), _ziele(roh), _seiten(roh.seiten()) {
    // A page object that occurs twice keeps its first index.
    for (size_t i = 0; i < _seiten.size(); ++i) _index.try_emplace(_seiten[i].nummer, int(i));
  }

  std::vector<Lesezeichen> lesen() {
    std::vector<Lesezeichen> aus;
    gliederungDurchlaufen(_roh, [&](const PdfWert& eintrag, int tiefe, int nummer) {
      LesezeichenStil stil = lesezeichenStil(_roh, eintrag);
      // Entries without a title are left out, while those below them keep their depth.
      if (stil.titel.empty()) return;
      Lesezeichen z{.titel = std::move(stil.titel), .tiefe = tiefe, .farbe = stil.farbe, .fett = stil.fett};
      z.kursiv = stil.kursiv;
      z.offen = stil.offen;
      z.objekt = nummer;
      zielLesen(eintrag, z);
      aus.push_back(std::move(z));
    });
    return aus;
  }

 private:
  void zielLesen(const PdfWert& eintrag, Lesezeichen& z) {
    // Ends in one of three ways: a page with a position, the text of another action, or neither.
    const PdfWert ziel = _ziele.ausgeschrieben(pdfZielVon(_roh, eintrag));
    if (const std::optional<int> seite = seitenIndex(ziel[0])) {
      // Pages count from 1 here, while the index counts from 0.
      z.ziel.seite = *seite + 1;
      const PdfPunkt ursprung = seitenUrsprung(_roh, _seiten[*seite].dict);
      std::vector<PdfWert> angaben;
      for (size_t i = 1; i < ziel.size(); ++i) angaben.push_back(_roh.aufloesen(ziel[i]));
      const Zielort ort = zielort(angaben);
      // A top of 800 becomes 750 when the visible box starts at 50. A side that the target leaves
      // open stays unset.
      if (ort.oben) z.oben = *ort.oben - ursprung.y;
      if (ort.links) z.links = *ort.links - ursprung.x;
      return;
    }
    const PdfWert aktion = _roh.dict(eintrag["/A"]);
    const PdfWert art = _roh.wert(aktion, "/S");
    if (!art.istName() || art.istName("/GoTo")) return;  // its page is gone
    // Shared by the whole recursion, so the limit holds for the action in total and not for each
    // branch.
    int werte = 0;
    const PdfWert ganz = ausgeschrieben(aktion, 0, werte);
    if (!ganz.istNull()) z.aktion = pdfWertText(ganz);
  }

  // The value with all that it refers to, so that it can go to another file; without what cannot: pages and data.
  PdfWert ausgeschrieben(const PdfWert& verweis, int tiefe, int& werte) const {
    // The depth ends references that lead in a circle, the count ends structures that branch
    // widely. What lies beyond either limit becomes null.
    constexpr int tiefste = 20, hoechstens = 2000;
    constexpr size_t laengsterText = 1 << 20;
    const PdfWert wert = _roh.aufloesen(verweis);
    if (tiefe > tiefste || ++werte > hoechstens) return {};
    if (wert.istStrom()) {  // scripts may stand in one
      // Typed streams, such as pictures and forms, are dropped; others become a string of at most
      // 1 MiB, since a stream cannot stand inside another value.
      const auto daten =
          wert.hat("/Type") || wert.hat("/Subtype") ? std::nullopt : _roh.stromDaten(wert, laengsterText);
      return daten ? PdfWert::bytes(std::string(daten->text())) : PdfWert();
    }
    if (wert.istListe()) {
      std::vector<PdfWert> aus;
      // Null stays in a list, because leaving it out would shift the entries after it; in a
      // dictionary such entries are dropped.
      for (const PdfWert& w : wert.liste()) aus.push_back(ausgeschrieben(w, tiefe + 1, werte));
      return PdfWert::liste(std::move(aus));
    }
    if (!wert.istDict()) return wert;
    const PdfWert typ = _roh.wert(wert, "/Type");
    // A /Parent leads up into a tree, from where much of the document would be copied along.
    if (typ.istName("/Page") || typ.istName("/Pages") || typ.istName("/Annot") || wert.hat("/Parent")) return {};
    PdfWert aus = PdfWert::dict();
    for (const auto& [name, w] : wert.eintraege())
      if (PdfWert neu = ausgeschrieben(w, tiefe + 1, werte); !neu.istNull()) aus.setzen(name, std::move(neu));
    return aus;
  }

  // Some files count the pages instead of naming them.
  std::optional<int> seitenIndex(const PdfWert& seite) const {
    // Such a number counts from 0 and is used as the index directly; one out of range falls
    // through and finds nothing.
    if (const auto nummer = seite.ganz(); nummer && *nummer >= 0 && std::cmp_less(*nummer, _seiten.size()))
      return int(*nummer);
    const auto stelle = _index.find(seite.verweis());
    // 0 means that it is no reference, and must not match a page that has no number of its own.
    return seite.verweis() == 0 || stelle == _index.end() ? std::nullopt : std::optional(stelle->second);
  }

  const PdfObjekte& _roh;
  PdfZiele _ziele;
  std::vector<PdfSeite> _seiten;
  std::unordered_map<int, int> _index;  // of pages, by object number
};

// ---------------------------------------------------------------- page origins

PdfPunkt ursprungImArbeiter(FPDF_DOCUMENT dokument, int index) {
  const SeitenGriff seite(FPDF_LoadPage(dokument, index));
  FS_RECTF box;
  // A page that does not load or has no box counts from (0, 0).
  if (!seite || !FPDF_GetPageBoundingBox(seite.get(), &box)) return {};
  return {box.left, box.bottom};
}

}  // namespace

std::vector<AnhangPtr> anhaengeAus(const PdfObjekte& roh, const std::set<int>& seiten) {
  std::vector<AnhangPtr> aus;
  dokumentAnhaenge(roh, aus);
  seitenAnhaenge(roh, seiten, aus);
  return aus;
}

std::vector<Lesezeichen> lesezeichenAus(const PdfObjekte& roh) { return Gliederungsleser(roh).lesen(); }

// The document comes by value, as in the other loaders: a coroutine may outlive the caller's
// variables.
Aufgabe<std::map<std::string, std::string>> metadatenLesen(std::shared_ptr<PdfDocument> dokument) {
  co_return co_await dokument->useNativeDocumentHandle([](FPDF_DOCUMENT d) {
    std::map<std::string, std::string> aus;
    for (const char* schluessel :
         {"Title", "Author", "Subject", "Keywords", "Creator", "Producer", "CreationDate", "ModDate"}) {
      std::string text =
          breitLesen([&](void* puffer, unsigned long bytes) { return FPDF_GetMetaText(d, schluessel, puffer, bytes); });
      // Blank entries are left out, but the text is stored with its spaces.
      if (!getrimmt(text).empty()) aus[schluessel] = std::move(text);
    }
    return aus;
  });
}

Aufgabe<std::vector<AnhangPtr>> anhaengeLesen(std::shared_ptr<PdfDocument> dokument, std::set<int> seiten,
                                              std::shared_ptr<const PdfDatei> datei) {
  // `nutzung` is held by the job itself, so the document stays in use until the background work is
  // done.
  co_return co_await imHintergrund([nutzung = dokument->use(), seiten = std::move(seiten), datei] {
    const auto roh = dateiVon(*nutzung, datei);
    return roh ? anhaengeAus(*roh, seiten) : std::vector<AnhangPtr>();
  });
}

Aufgabe<Beschriftungen> seitenBeschriftungenLesen(std::shared_ptr<PdfDocument> dokument) {
  co_return co_await dokument->useNativeDocumentHandle([](FPDF_DOCUMENT d) {
    // One slot for each page, empty where it has no label. A negative count would become a huge
    // size without the max.
    Beschriftungen aus(static_cast<size_t>(std::max(0, FPDF_GetPageCount(d))));
    for (size_t i = 0; i < aus.size(); ++i) {
      std::string text =
          breitLesen([&](void* puffer, unsigned long bytes) { return FPDF_GetPageLabel(d, int(i), puffer, bytes); });
      if (!text.empty()) aus[i] = std::move(text);
    }
    return aus;
  });
}

Aufgabe<std::vector<Lesezeichen>> lesezeichenLaden(std::shared_ptr<PdfDocument> dokument,
                                                   std::shared_ptr<const PdfDatei> datei) {
  std::vector<Lesezeichen> liste = co_await imHintergrund([nutzung = dokument->use(), datei] {
    const auto roh = dateiVon(*nutzung, datei);
    return roh ? lesezeichenAus(*roh) : std::vector<Lesezeichen>();
  });
  for (Lesezeichen& z : liste) {
    // Only now, because the raw reader knows no PdfDocument. Bookmarks without a page get none.
    if (z.ziel.seite > 0) z.ziel.dokument = dokument;
  }
  co_return liste;
}

Aufgabe<std::vector<std::string>> nurInDerDatei(std::shared_ptr<PdfDocument> dokument, bool lesbar) {
  co_return co_await dokument->useNativeDocumentHandle([lesbar](FPDF_DOCUMENT d) {
    std::vector<std::string> aus;
    const auto dazu = [&](bool da, std::string_view was) {
      if (da) aus.emplace_back(was);
    };
    dazu(FPDF_GetSignatureCount(d) > 0, trSpaeter("Signaturen"));
    // PDFium has two XFA kinds, 2 and 3; plain forms are 1.
    constexpr int mitXfa = 2;
    dazu(FPDF_GetFormType(d) >= mitXfa, trSpaeter("XFA-Formular"));
    // For a readable file, the features below are not reported.
    if (lesbar) return aus;
    // PDFium answers -1 for a document without protection.
    dazu(FPDF_GetSecurityHandlerRevision(d) >= 0, trSpaeter("Kennwortschutz"));
    dazu(FPDFDoc_GetAttachmentCount(d) > 0, trSpaeter("Anhänge"));
    dazu(FPDFBookmark_GetFirstChild(d, nullptr), trSpaeter("Lesezeichen"));
    dazu(FPDFCatalog_IsTagged(d), trSpaeter("Tags"));
    return aus;
  });
}

Aufgabe<std::vector<PdfPunkt>> seitenUrsprunge(std::vector<PdfPagePtr> seiten) {
  std::vector<PdfPunkt> aus;
  for (const PdfPagePtr& seite : seiten) {
    const auto gemessen = unwrap<PdfPagePdfium>(seite);
    // A loaded page has been measured already, which saves the trip to the worker.
    if (gemessen && gemessen->isLoaded()) {
      aus.push_back({gemessen->mass.ursprung.x, gemessen->mass.ursprung.y});
      continue;
    }
    const std::shared_ptr<PdfDocument> dokument = seite->document();
    if (!dokument) throw ZustandFehler("Document is already disposed.");
    // Page numbers count from 1, PDFium's index from 0.
    const int index = (gemessen ? gemessen->pageNumber() : seite->pageNumber()) - 1;
    // Awaited one at a time, so the origins come in the order of the pages.
    aus.push_back(
        co_await dokument->useNativeDocumentHandle([index](FPDF_DOCUMENT d) { return ursprungImArbeiter(d, index); }));
  }
  co_return aus;
}

}  // namespace ostrel
