/*
 * Writes and reads JPEG files through libjpeg. The public writers choose a colour space and a
 * source of rows and meet in jpegAus, which runs komprimieren; jpegLesen runs dekomprimieren.
 * Errors in libjpeg jump back into these two functions, which then answer false, so the state that
 * must be released lives in a Schreibauftrag or Leseauftrag of the caller.
 */
#include "data/bilder/jpeg.h"

#include <csetjmp>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <stdexcept>
#include <utility>

#include <jpeglib.h>

namespace ostrel {
namespace {

// Reached through client_data, since libjpeg hands its error function nothing but its own struct.
struct Fehlerweg {
  jpeg_error_mgr verwalter;
  std::jmp_buf zurueck;
};

// Everything starts zeroed, so the destructor also works when libjpeg failed before it had created
// or allocated anything.
struct Schreibauftrag {
  jpeg_compress_struct c{};
  Fehlerweg fehler{};
  uint8_t* aus = nullptr;
  unsigned long laenge = 0;

  ~Schreibauftrag() {
    jpeg_destroy_compress(&c);
    std::free(aus);
  }
};

// libjpeg leaves through longjmp: nothing with a destructor may live in this function.
bool komprimieren(Schreibauftrag& a, int breite, int hoehe, J_COLOR_SPACE farben, int kanaele, int qualitaet, int dpi,
                  const std::function<const uint8_t*(int y)>& zeile) {
  jpeg_compress_struct& c = a.c;
  // Set before jpeg_create_compress, which can itself report an error and keeps err and
  // client_data.
  c.err = jpeg_std_error(&a.fehler.verwalter);
  c.client_data = &a.fehler;
  a.fehler.verwalter.error_exit = [](j_common_ptr k) {
    std::longjmp(static_cast<Fehlerweg*>(k->client_data)->zurueck, 1);
  };
  // Answers 0 when the jump is set up, and 1 when error_exit jumps back here.
  if (setjmp(a.fehler.zurueck)) return false;
  jpeg_create_compress(&c);
  jpeg_mem_dest(&c, &a.aus, &a.laenge);
  c.image_width = unsigned(breite);
  c.image_height = unsigned(hoehe);
  c.input_components = kanaele;
  c.in_color_space = farben;
  jpeg_set_defaults(&c);
  jpeg_set_quality(&c, qualitaet, TRUE);
  // After jpeg_set_defaults, which would overwrite the density.
  if (dpi > 0) {
    c.density_unit = 1;  // per inch
    c.X_density = c.Y_density = UINT16(dpi);
  }
  jpeg_start_compress(&c, TRUE);
  while (c.next_scanline < c.image_height) {
    JSAMPROW reihe = const_cast<uint8_t*>(zeile(int(c.next_scanline)));
    jpeg_write_scanlines(&c, &reihe, 1);
  }
  jpeg_finish_compress(&c);
  return true;
}

struct Leseauftrag {
  int teiler = 1;
  jpeg_decompress_struct d{};
  Fehlerweg fehler{};
  Bildpunkte bild{};
};

// Here too: only the caller's objects may own memory.
bool dekomprimieren(const Bytes& jpeg, Leseauftrag& a) {
  constexpr size_t groesstes = size_t{1} << 30;
  a.d.err = jpeg_std_error(&a.fehler.verwalter);
  a.d.client_data = &a.fehler;
  a.fehler.verwalter.error_exit = [](j_common_ptr k) {
    std::longjmp(static_cast<Fehlerweg*>(k->client_data)->zurueck, 1);
  };
  // Warnings about damaged data would otherwise go to stderr.
  a.fehler.verwalter.output_message = [](j_common_ptr) {};
  if (setjmp(a.fehler.zurueck)) return false;
  jpeg_create_decompress(&a.d);
  jpeg_mem_src(&a.d, jpeg.data(), jpeg.size());
  jpeg_read_header(&a.d, TRUE);
  if (a.d.num_components == 4) a.d.out_color_space = JCS_CMYK;
  // Only after the header has been read, as that resets the scale. With a teiler of 8, 1600 pixels
  // become 200.
  a.d.scale_num = 1;
  a.d.scale_denom = unsigned(a.teiler);
  jpeg_start_decompress(&a.d);
  const size_t zeile = size_t(a.d.output_width) * size_t(a.d.output_components);
  // Divided rather than multiplied, so that huge sizes cannot overflow: with rows of 30000 bytes,
  // up to 35791 rows pass. The check stands before the memory is asked for.
  if (zeile == 0 || a.d.output_height > groesstes / zeile) return false;
  a.bild.breite = int(a.d.output_width);
  a.bild.hoehe = int(a.d.output_height);
  a.bild.kanaele = a.d.output_components;
  a.bild.pixel.resize(zeile * a.d.output_height);
  while (a.d.output_scanline < a.d.output_height) {
    JSAMPROW reihe = a.bild.zeile(int(a.d.output_scanline));
    jpeg_read_scanlines(&a.d, &reihe, 1);
  }
  jpeg_finish_decompress(&a.d);
  return true;
}

Bytes jpegAus(int breite, int hoehe, J_COLOR_SPACE farben, int kanaele, int qualitaet, int dpi,
              const std::function<const uint8_t*(int y)>& zeile) {
  Schreibauftrag a;
  if (!komprimieren(a, breite, hoehe, farben, kanaele, qualitaet, dpi, zeile))
    throw std::runtime_error("Das Bild ließ sich nicht als JPEG schreiben");
  // Taken out of a, whose destructor would otherwise free the buffer as well. libjpeg allocated it
  // with malloc, so halter gives it back with free.
  const uint8_t* daten = std::exchange(a.aus, nullptr);
  const std::shared_ptr<const void> halter(daten, [](const void* p) { std::free(const_cast<void*>(p)); });
  return Bytes(halter, daten, a.laenge);
}

}  // namespace

std::optional<Bildpunkte> jpegLesen(const Bytes& jpeg, int teiler) {
  Leseauftrag a{.teiler = teiler};
  const bool gelungen = dekomprimieren(jpeg, a);
  // Needed on both ways out: dekomprimieren returns false without releasing what libjpeg holds.
  jpeg_destroy_decompress(&a.d);
  if (!gelungen) return std::nullopt;
  // Moved explicitly, because a member of a local object would be copied here.
  return std::move(a.bild);
}

Bytes jpegSchreiben(const uint8_t* pixel, int breite, int hoehe, int kanaele, int qualitaet) {
  const J_COLOR_SPACE farben = kanaele == 1 ? JCS_GRAYSCALE : kanaele == 3 ? JCS_RGB : JCS_EXT_RGBX;
  return jpegAus(breite, hoehe, farben, kanaele, qualitaet, 0,
                 [&](int y) { return pixel + size_t(y) * size_t(breite) * size_t(kanaele); });
}

std::optional<Bytes> fotoSchreiben(const Bildpunkte& bild) {
  // Looks at the alpha bytes alone and gives up at the first that is not 255. The picture must
  // have 4 bytes a pixel.
  for (size_t i = 3; i < bild.pixel.size(); i += 4)
    if (bild.pixel[i] != 255) return {};
  return jpegSchreiben(bild.pixel.data(), bild.breite, bild.hoehe, 4, 92);
}

Bytes jpegAusFarben(const Bildpunkte& bild, int qualitaet) {
  if (bild.kanaele != 4) return jpegSchreiben(bild.pixel.data(), bild.breite, bild.hoehe, bild.kanaele, qualitaet);
  // Four channels mean CMYK here, whereas jpegSchreiben would take them for RGB and an ignored
  // byte.
  return jpegAus(bild.breite, bild.hoehe, JCS_CMYK, 4, qualitaet, 0, [&](int y) { return bild.zeile(y); });
}

Bytes jpegAusBgra(int breite, int hoehe, const std::function<const uint8_t*(int y)>& zeile, int qualitaet, int dpi) {
  return jpegAus(breite, hoehe, JCS_EXT_BGRX, 4, qualitaet, dpi, zeile);
}

}  // namespace ostrel
