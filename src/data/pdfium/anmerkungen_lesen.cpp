#include "data/pdfium/anmerkungen_lesen.h"

#include <algorithm>
#include <chrono>
#include <unordered_set>

#include "data/pdf_roh/datei/pdf_datei.h"
#include "data/pdfium/feldbilder.h"
#include "data/pdfium/fremdbild.h"
#include "data/pdfium/gezeigtes.h"
#include "data/pdfium/rohe_seite.h"
#include "data/pdfium/seite_lesen.h"
#include "engine/dokument.h"
#include "engine/malen.h"
#include "engine/pdfium_griffe.h"
#include "engine/zeichner.h"

namespace ostrel {
namespace {

using Lesung = std::vector<Seitenlesung>;  // pages that have something

// Damaged pictures of this kind can keep PDFium busy for ever. None of ours is stored so: such a one stays on its page.
bool nenntJbig2(const PdfObjekte& roh, const PdfWert& wert, int& schritte) {
  if (--schritte < 0) return true;
  const PdfWert w = roh.aufloesen(wert);
  const auto auchDort = [&](const PdfWert& teil) { return nenntJbig2(roh, teil, schritte); };
  return w.istName("/JBIG2Decode") || std::ranges::any_of(w.liste(), auchDort) ||
         std::ranges::any_of(w.eintraege(), [&](const auto& e) { return auchDort(e.second); });
}

void ohneUnsichereBilder(const PdfObjekte& roh, const PdfWert& blatt, Seitenlesung& seite) {
  const PdfWert alle = roh.array(blatt["/Annots"]);
  std::erase_if(seite.eigene, [&](const Seitenlesung::Eigene& e) {
    int schritte = 1000;
    return e.anmerkung->art == AnmerkungsArt::bild &&
           nenntJbig2(roh, roh.dict(alle[size_t(e.stellen.front())])["/AP"], schritte);
  });
}

// What leads to an annotation of another page is not lost.
void andereSeitenFragen(const PdfDatei& datei, const std::vector<PdfSeite>& seiten, Lesung& lesung) {
  if (std::ranges::all_of(lesung, [](const Seitenlesung& s) { return s.lose.empty(); })) return;
  std::unordered_set<int> da;
  for (const PdfSeite& seite : seiten) {
    const PdfWert liste = datei.array(seite.dict["/Annots"]);
    for (const PdfWert& a : liste.liste()) da.insert(a.verweis());
  }
  for (Seitenlesung& s : lesung) std::erase_if(s.lose, [&](const LoserVerweis& l) { return da.contains(l.ziel); });
}

Lesung lesen(const std::shared_ptr<const PdfDatei>& datei) {
  Lesung aus;
  if (!datei) return aus;
  Feldleser felder(*datei);
  const std::vector<PdfSeite> seiten = datei->seiten();
  for (size_t i = 0; i < seiten.size(); ++i) {
    Seitenlesung seite = seiteLesen(*datei, seiten[i].dict, felder);
    seite.index = int(i);
    ohneUnsichereBilder(*datei, seiten[i].dict, seite);
    if (seite.anzahl > 0) aus.push_back(std::move(seite));
  }
  andereSeitenFragen(*datei, seiten, aus);
  return aus;
}

// Empty when it cannot be done: then the engine draws what it can.
Aufgabe<Bytes> ergaenzt(std::shared_ptr<const PdfDatei> datei) {
  try {
    auto roh = co_await imHintergrund([&] { return std::make_shared<PdfRoh>(datei); });
    co_await feldbilderErgaenzen(roh, {.auchSignierte = true});
    Bytes pdf = co_await imHintergrund([&] {
      fremdbilderErgaenzen(*roh);
      verborgeneVerstecken(*roh, Ebenensicht(*roh));
      return roh->geaendert() ? roh->nachtragen() : Bytes();
    });
    inArbeiter([roh = std::move(roh)]() mutable { roh.reset(); });  // freed while the document opens
    co_return pdf;
  } catch (const std::runtime_error&) {
    co_return Bytes();
  }
}

// ---------------------------------------------------------------- on the engine's worker

FPDF_PAGEOBJECT bildobjekt(FPDF_ANNOTATION annotation) {
  for (int i = 0, n = FPDFAnnot_GetObjectCount(annotation); i < n; ++i) {
    const FPDF_PAGEOBJECT objekt = FPDFAnnot_GetObject(annotation, i);
    if (FPDFPageObj_GetType(objekt) == FPDF_PAGEOBJ_IMAGE) return objekt;
  }
  return nullptr;
}

Bytes jpegVon(FPDF_PAGEOBJECT bild) {
  if (FPDFImageObj_GetImageFilterCount(bild) != 1) return {};
  const std::string filter = schmalLesen(
      [&](char* puffer, unsigned long bytes) { return FPDFImageObj_GetImageFilter(bild, 0, puffer, bytes); });
  if (filter != "DCTDecode") return {};
  std::vector<uint8_t> jpeg(FPDFImageObj_GetImageDataRaw(bild, nullptr, 0));
  if (!jpeg.empty()) FPDFImageObj_GetImageDataRaw(bild, jpeg.data(), jpeg.size());
  return Bytes(std::move(jpeg));
}

// The picture as large as it is stored, with its transparency but without the opacity of the annotation.
std::shared_ptr<const BildDaten> bildLesen(FPDF_DOCUMENT dokument, FPDF_PAGE seite, FPDF_ANNOTATION annotation) {
  constexpr unsigned laengste = 30'000;
  constexpr uint64_t meistePixel = 200'000'000;
  const FPDF_PAGEOBJECT bild = bildobjekt(annotation);
  unsigned breite = 0, hoehe = 0;
  if (!bild || !FPDFImageObj_GetImagePixelSize(bild, &breite, &hoehe) || breite == 0 || hoehe == 0 ||
      breite > laengste || hoehe > laengste || uint64_t{breite} * hoehe > meistePixel)
    return nullptr;
  FPDFPageObj_SetFillColor(bild, 0, 0, 0, 255);
  FPDFPageObj_SetBlendMode(bild, "Normal");
  FPDFImageObj_SetMatrix(bild, breite, 0, 0, hoehe, 0, 0);
  const BildGriff pixel(FPDFImageObj_GetRenderedBitmap(dokument, seite, bild));
  if (!pixel || FPDFBitmap_GetFormat(pixel.get()) != FPDFBitmap_BGRA ||
      FPDFBitmap_GetWidth(pixel.get()) != int(breite) || FPDFBitmap_GetHeight(pixel.get()) != int(hoehe))
    return nullptr;
  const auto* bgra = static_cast<const uint8_t*>(FPDFBitmap_GetBuffer(pixel.get()));
  const size_t zeile = size_t(FPDFBitmap_GetStride(pixel.get()));
  std::vector<uint8_t> rgba(size_t{breite} * hoehe * 4);
  uint8_t* ziel = rgba.data();
  for (unsigned y = 0; y < hoehe; ++y) {
    const uint8_t* p = bgra + y * zeile;
    for (unsigned x = 0; x < breite; ++x, p += 4, ziel += 4) {
      ziel[0] = p[2];
      ziel[1] = p[1];
      ziel[2] = p[0];
      ziel[3] = p[3];
    }
  }
  return std::make_shared<const BildDaten>(BildDaten{Bytes(std::move(rgba)), int(breite), int(hoehe), jpegVon(bild)});
}

// A picture that PDFium cannot read stays on its page.
void bilderHolen(FPDF_DOCUMENT dokument, FPDF_PAGE blatt, Seitenlesung& seite) {
  std::erase_if(seite.eigene, [&](Seitenlesung::Eigene& e) {
    if (e.anmerkung->art != AnmerkungsArt::bild) return false;
    const AnmerkungsGriff annotation(FPDFPage_GetAnnot(blatt, e.stellen.front()));
    auto bild = annotation ? bildLesen(dokument, blatt, annotation.get()) : nullptr;
    if (!bild) return true;
    e.anmerkung = e.anmerkung->kopie([&](AnmerkungsDaten& a) { a.bild = std::move(bild); });
    return false;
  });
}

void eigeneEntfernen(const PdfDocumentUse& nutzung, Seitenlesung& seite) {
  if (seite.eigene.empty() && seite.notizen.empty()) return;
  const SeitenGriff blatt(FPDF_LoadPage(nutzung.document(), seite.index));
  if (!blatt || FPDFPage_GetAnnotCount(blatt.get()) != seite.anzahl) {
    // PDFium sees another page there than we do, in a damaged file: all stays as it is.
    seite = {};
    return;
  }
  bilderHolen(nutzung.document(), blatt.get(), seite);
  std::vector<int> stellen = seite.notizen;
  for (const Seitenlesung::Eigene& e : seite.eigene) stellen.insert(stellen.end(), e.stellen.begin(), e.stellen.end());
  std::ranges::sort(stellen, std::greater());
  nutzung.native->anmerkungenEntfernen(blatt.get(), seite.index, stellen);
}

// Some pages at a time, so that other documents are drawn in between. Answers the first page left.
size_t portionEntfernen(const PdfDocumentUse& nutzung, Lesung& lesung, size_t ab) {
  using Uhr = std::chrono::steady_clock;
  const auto ende = Uhr::now() + std::chrono::milliseconds(20);
  gehalteneSeitenFreigeben(nutzung.document());
  while (ab < lesung.size() && Uhr::now() < ende) eigeneEntfernen(nutzung, lesung[ab++]);
  return ab;
}

// ---------------------------------------------------------------- the result

GeleseneAnmerkungen nachSeiten(Lesung& lesung) {
  GeleseneAnmerkungen aus;
  for (Seitenlesung& seite : lesung) {
    if (!seite.eigene.empty() || !seite.waisen.empty() || !seite.lose.empty()) {
      EigeneStellen& stellen = aus.stellen[seite.index];
      for (Seitenlesung::Eigene& e : seite.eigene) {
        stellen.eigene.push_back(std::move(e.stellen));
        stellen.antworten.push_back(std::move(e.antworten));
      }
      stellen.waisen = std::move(seite.waisen);
      stellen.lose = std::move(seite.lose);
    }
    if (!seite.eigene.empty()) {
      std::vector<AnmerkungPtr>& liste = aus.anmerkungen[seite.index];
      for (Seitenlesung::Eigene& e : seite.eigene) liste.push_back(std::move(e.anmerkung));
    }
    if (!seite.fremde.empty()) aus.fremde[seite.index] = std::move(seite.fremde);
    if (!seite.felder.empty()) aus.felder[seite.index] = std::move(seite.felder);
    if (seite.fremdeAnhaenge) aus.anhangSeiten.insert(seite.index);
  }
  return aus;
}

}  // namespace

Aufgabe<GeleseneAnmerkungen> anmerkungenEinlesen(std::shared_ptr<PdfDocument> dokument,
                                                 std::shared_ptr<const PdfDatei> datei) {
  const auto lesung = std::make_shared<Lesung>();
  const auto unfertig = co_await imHintergrund([nutzung = dokument->use(), datei, lesung] {
    const auto d = dateiVon(*nutzung, datei);
    *lesung = lesen(d);
    const bool noetig =
        std::ranges::any_of(*lesung, &Seitenlesung::bilderFehlen) || (!lesung->empty() && !Ebenensicht(*d).alles());
    return noetig ? d : nullptr;
  });
  if (unfertig)
    if (Bytes mitBildern = co_await ergaenzt(unfertig); !mitBildern.empty())
      co_await dokument->zeichnenAus(std::move(mitBildern));
  if (const auto vorlage = dokument->use()->native->vorlage) {
    std::vector<int> seiten;  // that PDFium will load
    for (const Seitenlesung& s : *lesung)
      if (!s.eigene.empty() || !s.notizen.empty()) seiten.push_back(s.index);
    co_await Zeichner::pruefen(vorlage, std::move(seiten));
  }
  for (size_t ab = 0; ab < lesung->size();) {
    ab = co_await BackgroundWorker::compute(
        [nutzung = dokument->use(), lesung, ab] { return portionEntfernen(*nutzung, *lesung, ab); });
  }
  co_return nachSeiten(*lesung);
}

}  // namespace ostrel
