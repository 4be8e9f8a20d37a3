/*
 * Prints chosen pages on a network printer in one of two ways. A printer that takes PDF, or names
 * no formats, gets one PDF without hidden layers; otherwise each page is rendered and sent as a
 * separate JPEG job, one after the other. Progress is reported before the sending, and an error
 * after the first page also says how many pages have already gone out.
 */
#include "data/druck/netzdruck.h"

#include <algorithm>
#include <cmath>

#include "data/bilder/jpeg.h"
#include "data/dokument/pdf_bearbeitung.h"
#include "data/plattform/protokoll.h"
#include "data/seiteninhalt/seiten/verborgenes.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

constexpr int DRUCK_DPI = 300;
constexpr double PIXEL_HOECHSTENS = 60e6;
constexpr int VERSUCHE_HOECHSTENS = 150;  // for one page: five minutes
constexpr int FUER_PAPIER = 0x800;        // FPDF_PRINTING: leaves out what is meant for the screen alone

// Through the editing core: PDFium alone would drop the layers, and show what is hidden.
Aufgabe<Bytes> teilPdf(Bytes pdf, std::vector<int> seiten) {
  const auto dokument = co_await PdfBearbeitung::oeffnen(std::move(pdf), "");
  co_return co_await dokument->auszug(std::move(seiten));
}

// Pixels are blue, green, red and a fourth byte that stays as it is. The weights add up to 256, so
// white remains 255 after the shift. The const covers the image but not its pixels, which change
// in place.
void entfaerben(const PdfImage& bild) {
  for (uint8_t *p = bild.pixels.get(), *ende = p + bild.size(); p != ende; p += 4)
    p[0] = p[1] = p[2] = uint8_t((29 * p[0] + 150 * p[1] + 77 * p[2]) >> 8);
}

Aufgabe<Bytes> seiteAlsJpeg(PdfPagePtr seite, bool grau) {
  const double voll = seite->width() * seite->height() * DRUCK_DPI * DRUCK_DPI / 72 / 72;
  // The number of pixels grows with the square of the resolution, hence the root: a page of 240
  // million pixels at 300 dpi is rendered at 150.
  const double dpi = DRUCK_DPI * std::min(1.0, std::sqrt(PIXEL_HOECHSTENS / voll));
  const auto bild = co_await seite->render({.fullWidth = std::max(1.0, std::round(seite->width() * dpi / 72)),
                                            .fullHeight = std::max(1.0, std::round(seite->height() * dpi / 72)),
                                            .flags = FUER_PAPIER,
                                            .ohneGrenze = true});
  if (!bild) throw DruckFehler(tr("Seite ließ sich nicht aufbereiten"));
  // The resolution actually used goes into the JPEG, so that a reduced page still has its true
  // size in inches.
  co_return co_await imHintergrund([bild = *bild, grau, dpi] {
    if (grau) entfaerben(bild);
    const auto zeile = [&](int y) { return bild.pixels.get() + size_t(y) * bild.stride(); };
    return jpegAusBgra(bild.width, bild.height, zeile, 90, int(std::lround(dpi)));
  });
}

// Many printers take one page at a time: they are busy with the last one when the next comes.
Aufgabe<> seiteSenden(std::shared_ptr<IppKlient> klient, NetzDruckAuftrag auftrag, Bytes jpeg, std::string name,
                      bool warten) {
  for (int versuch = 1;; ++versuch) {
    try {
      co_return co_await klient->drucken(auftrag.drucker, jpeg, "image/jpeg", auftrag.grau, auftrag.kopien, name);
    } catch (const DruckerBeschaeftigt&) {
      // The first page is not waited for, and the last attempt gives up; the caller then gets the
      // exception. Other errors are not caught here and end the loop at once.
      if (!warten || versuch == VERSUCHE_HOECHSTENS) throw;
    }
    // Stands behind the handler because co_await is not allowed inside a catch block.
    co_await warte(IppKlient::pauseMs);
  }
}

}  // namespace

// dokument and pdf must be the same document: the pages are counted and rendered from one, while
// the PDF way sends the bytes of the other.
Aufgabe<int> netzDrucken(std::shared_ptr<IppKlient> klient, NetzDruckAuftrag auftrag,
                         std::shared_ptr<PdfDocument> dokument, std::function<void(int, int)> fortschritt, Bytes pdf,
                         std::string name) {
  // Refers to the coroutine's own copy of auftrag, so it stays valid across the co_awaits.
  const NetzDrucker& drucker = auftrag.drucker;
  const int anzahl = int(auftrag.seiten.size());
  if (!drucker.druckbar())
    throw DruckFehler(tr("Der Drucker nimmt weder PDF noch JPEG an. Bitte im System einrichten."));
  if (drucker.formate.empty() || drucker.nimmt("application/pdf")) {
    // The file can go out as it is only when the pages are complete and in order; {1, 0} of two
    // pages fails at i = 0.
    bool alle = auftrag.seiten.size() == dokument->pages().size();
    for (int i = 0; alle && i < anzahl; ++i) alle = auftrag.seiten[size_t(i)] == i;
    if (!alle) pdf = co_await teilPdf(pdf, auftrag.seiten);
    pdf = co_await imHintergrund([pdf] { return ohneVersteckteEbenen(pdf); });  // some printers know no layers
    fortschritt(1, 1);
    co_await klient->drucken(drucker, pdf, "application/pdf", auftrag.grau, auftrag.kopien, name);
    co_return anzahl;
  }
  // Declared outside the try because the message at the end needs it: when page k fails, k - 1
  // pages have gone out.
  int k = 1;
  std::string fehler;
  try {
    for (; k <= anzahl; ++k) {
      fortschritt(k, anzahl);
      const Bytes jpeg =
          co_await seiteAlsJpeg(dokument->pages().at(size_t(auftrag.seiten[size_t(k - 1)])), auftrag.grau);
      const std::string nummer = " (" + std::to_string(k) + "/" + std::to_string(anzahl) + ")";
      // Only from the second page on is a busy printer expected, as it may still be working on the
      // page before.
      co_await seiteSenden(klient, auftrag, jpeg, anzahl == 1 ? name : name + nummer, k > 1);
    }
    co_return anzahl;
  } catch (const std::exception&) {
    // Nothing has been printed yet, so the original exception goes on with its type.
    if (k == 1) throw;
    fehler = fehlerText();
  }
  throw DruckFehler(
      tr("{0} ({1} von {2} Seiten sind schon beim Drucker)", {fehler, std::to_string(k - 1), std::to_string(anzahl)}));
}

}  // namespace ostrel
