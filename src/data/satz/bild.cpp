// Pictures: the pixels of JPEG files go into the PDF as they are, everything else is decoded by the system's readers.
#include <algorithm>
#include <ranges>
#include <utility>

#include "data/bilder/bild_sicher.h"
#include "data/bilder/farbprofil.h"
#include "data/bilder/jpeg.h"
#include "data/bilder/tiff_seiten.h"
#include "data/satz/setzer.h"
#include "grund/fehler.h"
#include "grund/jpeg_kopf.h"
#include "grund/jpeg_notizen.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel::satz {
namespace {

constexpr int64_t HOECHSTENS_PUNKTE = 200'000'000;

// Those that PDF readers decode.
std::optional<JpegKopf> jpegFuerPdf(const Bytes& datei) {
  // Other formats give nothing too, so the result decides between passing the file through and
  // decoding it.
  const auto kopf = jpegKopf(datei.text());
  return kopf && kopf->verfahren <= 2 && kopf->bits == 8 ? kopf : std::nullopt;
}

using Flaeche = std::shared_ptr<cairo_surface_t>;

Flaeche leereFlaeche(cairo_format_t format, int breite, int hoehe) {
  Flaeche flaeche(cairo_image_surface_create(format, breite, hoehe), cairo_surface_destroy);
  // Cairo returns a surface in an error state instead of null, so the status has to be asked.
  if (cairo_surface_status(flaeche.get()) != CAIRO_STATUS_SUCCESS) throw FormatFehler(tr("Ein Bild ist zu groß"));
  return flaeche;
}

// Attaches data that Cairo writes into the PDF in place of the pixels, or as a name. Cairo keeps
// only the pointer, so halter has to hold the bytes until Cairo calls frei; this relies on copied
// Bytes sharing their memory. If attaching fails, frei is not called and halter is deleted here.
void beilegen(const Flaeche& flaeche, const char* art, const Bytes& daten) {
  auto* halter = new Bytes(daten);
  const auto frei = [](void* p) { delete static_cast<Bytes*>(p); };
  if (cairo_surface_set_mime_data(flaeche.get(), art, daten.data(), daten.size(), frei, halter)) delete halter;
}

Flaeche entpackt(const Bytes& datei) {
  // What could be read of a damaged picture is shown.
  const auto bild = bildSicherDekodieren(datei, {.punkte = HOECHSTENS_PUNKTE, .auchBeschaedigte = true});
  if (!bild) throw FormatFehler(tr("Ein Bild ist nicht lesbar"));
  // A photo is packed as JPEG again, so the surface only gives the size and its pixels stay empty.
  // If that yields nothing, the pixels are copied below.
  if (const auto jpeg = istFotoformat(datei.text()) ? fotoSchreiben(*bild) : std::nullopt) {
    Flaeche foto = leereFlaeche(CAIRO_FORMAT_RGB24, bild->breite, bild->hoehe);
    beilegen(foto, CAIRO_MIME_TYPE_JPEG, *jpeg);
    return foto;
  }
  // A single pixel that is not fully opaque makes the picture need an alpha channel; without one
  // the PDF needs no mask.
  const bool deckend = std::ranges::all_of(std::views::iota(size_t{0}, bild->pixel.size() / 4),
                                           [&](size_t i) { return bild->pixel[4 * i + 3] == 255; });
  Flaeche flaeche = leereFlaeche(deckend ? CAIRO_FORMAT_RGB24 : CAIRO_FORMAT_ARGB32, bild->breite, bild->hoehe);
  // Cairo requires a flush before its pixels are touched directly, and the mark below afterwards.
  cairo_surface_flush(flaeche.get());
  for (int y = 0; y < bild->hoehe; ++y) {
    const uint8_t* von = bild->zeile(y);
    // Rows are found by the stride, which may be longer than four bytes per pixel.
    auto* nach = reinterpret_cast<uint32_t*>(cairo_image_surface_get_data(flaeche.get()) +
                                             size_t(y) * size_t(cairo_image_surface_get_stride(flaeche.get())));
    for (int x = 0; x < bild->breite; ++x, von += 4) {
      const uint32_t a = von[3];
      // Cairo expects colours already multiplied by alpha. 200 at alpha 128 gives (25600 + 127) /
      // 255 = 100, rounded to the nearest.
      const auto k = [&](int i) { return (von[i] * a + 127) / 255; };
      nach[x] = a << 24 | k(0) << 16 | k(1) << 8 | k(2);
    }
  }
  cairo_surface_mark_dirty(flaeche.get());
  return flaeche;
}

// Maps the unit square of the picture as it is stored onto that in which it is shown.
cairo_matrix_t aufgerichtet(int lage) {
  // The numbers are those of the Exif orientation. For 6 a point (x, y) goes to (1 - y, x), so the
  // stored top left corner lands at the top right: a quarter turn clockwise. 1 and unknown values
  // change nothing.
  switch (lage) {
    case 2:
      return {-1, 0, 0, 1, 1, 0};
    case 3:
      return {-1, 0, 0, -1, 1, 1};
    case 4:
      return {1, 0, 0, -1, 0, 1};
    case 5:
      return {0, 1, 1, 0, 0, 0};
    case 6:
      return {0, 1, -1, 0, 1, 0};
    case 7:
      return {0, -1, -1, 0, 1, 1};
    case 8:
      return {0, -1, 1, 0, 0, 1};
    default:
      return {1, 0, 0, 1, 0, 0};
  }
}

}  // namespace

// Gives the size as shown, not as stored: from orientation 5 on the sides are swapped, so 4000 by
// 3000 becomes 3000 by 4000. Nothing comes back for too many pixels, and the product is taken in
// 64 bits so that it can't overflow.
std::optional<std::pair<int, int>> bildmasse(const Bytes& datei) {
  if (const auto jpeg = jpegFuerPdf(datei)) {
    if (int64_t{jpeg->breite} * jpeg->hoehe > HOECHSTENS_PUNKTE) return {};
    return jpeg->lage > 4 ? std::pair(jpeg->hoehe, jpeg->breite) : std::pair(jpeg->breite, jpeg->hoehe);
  }
  auto masse = bildSicherMasse(datei, {.punkte = HOECHSTENS_PUNKTE});
  if (masse && (tiffLiegtQuer(datei.text()) || lageNebenBild(datei.text()) > 4)) std::swap(masse->first, masse->second);
  return masse;
}

bool bildLesbar(const Bytes& datei) {
  // The size is asked first, so that a picture over the limit is not decoded at all.
  if (!bildmasse(datei)) return false;
  return jpegKopf(datei.text())
             ? jpegLesen(datei).has_value()
             : bildSicherDekodieren(datei, {.punkte = HOECHSTENS_PUNKTE, .auchBeschaedigte = true}).has_value();
}

void Bildvorrat::malen(cairo_t* cr, const Bytes& datei, double x, double y, double breite, double hoehe) {
  if (breite <= 0 || hoehe <= 0) return;
  // Pictures are told apart by the address of their bytes. halter keeps those bytes, so the
  // address can't pass to another picture while the entry exists.
  auto& [halter, name, flaeche] = _bilder[datei.data()];
  // The entry is already counted, so the first name is "bild1". It outlives the surface: decoded
  // anew, a picture carries the same name and is still stored once.
  if (name.empty()) name = "bild" + std::to_string(_bilder.size());
  const auto jpeg = jpegFuerPdf(datei);
  // Readers disagree on the sense of four colours, and on what to show of a picture that was cut off.
  const bool roh = jpeg && jpeg->ganz && (jpeg->kanaele == 1 || (jpeg->kanaele == 3 && !Farbprofil::von(datei.text())));
  if (!flaeche) {
    if (roh) {
      flaeche = leereFlaeche(CAIRO_FORMAT_RGB24, jpeg->breite, jpeg->hoehe);  // its pixels are never touched
      beilegen(flaeche, CAIRO_MIME_TYPE_JPEG, jpegOhneNotizen(datei));
    } else {
      flaeche = entpackt(datei);
    }
    halter = datei;
    beilegen(flaeche, CAIRO_MIME_TYPE_UNIQUE_ID, Bytes(name));  // stands in the file once
  }
  // The last change applies first: the pixels shrink to a unit square, are turned upright,
  // stretched to the wanted size and moved to x, y. Turning has to happen in the unit square, as
  // aufgerichtet works with corners at 0 and 1.
  cairo_save(cr);
  cairo_translate(cr, x, y);
  cairo_scale(cr, breite, hoehe);
  // Only a JPEG passed through is turned here, because its pixels go into the file as they are
  // stored.
  if (roh) {
    const cairo_matrix_t lage = aufgerichtet(jpeg->lage);
    cairo_transform(cr, &lage);
  }
  const int b = cairo_image_surface_get_width(flaeche.get()), h = cairo_image_surface_get_height(flaeche.get());
  cairo_scale(cr, 1.0 / b, 1.0 / h);
  cairo_set_source_surface(cr, flaeche.get(), 0, 0);
  cairo_paint(cr);
  cairo_restore(cr);
  // 1200 by 1000 pixels are dropped, 1000 by 1000 are just kept.
  if (double(b) * h > 1e6) flaeche.reset();  // large ones are decoded again rather than kept
}

void Stift::bild(const Bytes& datei, double x, double y, double breite, double hoehe) {
  _setzer.bilder.malen(cr, datei, x, y, breite, hoehe);
}

}  // namespace ostrel::satz
