#include "data/bilder/jpeg.h"

#include <csetjmp>
#include <cstdio>
#include <cstdlib>
#include <stdexcept>
#include <vector>

#include <jpeglib.h>

namespace ostrel {
namespace {

struct Fehlerweg {
  jpeg_error_mgr verwalter;
  std::jmp_buf zurueck;
};

// libjpeg leaves through longjmp: nothing with a destructor may live in this function.
bool komprimieren(const uint8_t* pixel, int breite, int hoehe, int kanaele, int qualitaet, uint8_t* zeile,
                  uint8_t** aus, unsigned long* laenge) {
  jpeg_compress_struct c;
  Fehlerweg fehler;
  c.err = jpeg_std_error(&fehler.verwalter);
  c.client_data = &fehler;
  fehler.verwalter.error_exit = [](j_common_ptr k) {
    std::longjmp(static_cast<Fehlerweg*>(k->client_data)->zurueck, 1);
  };
  if (setjmp(fehler.zurueck)) {
    jpeg_destroy_compress(&c);
    return false;
  }
  jpeg_create_compress(&c);
  jpeg_mem_dest(&c, aus, laenge);
  c.image_width = unsigned(breite);
  c.image_height = unsigned(hoehe);
  c.input_components = kanaele == 1 ? 1 : 3;
  c.in_color_space = kanaele == 1 ? JCS_GRAYSCALE : JCS_RGB;
  jpeg_set_defaults(&c);
  jpeg_set_quality(&c, qualitaet, TRUE);
  jpeg_start_compress(&c, TRUE);
  while (c.next_scanline < c.image_height) {
    const uint8_t* p = pixel + size_t(c.next_scanline) * size_t(breite) * size_t(kanaele);
    JSAMPROW reihe = const_cast<uint8_t*>(p);
    if (kanaele == 4) {
      for (int x = 0; x < breite; ++x)
        for (int k = 0; k < 3; ++k) zeile[x * 3 + k] = p[x * 4 + k];
      reihe = zeile;
    }
    jpeg_write_scanlines(&c, &reihe, 1);
  }
  jpeg_finish_compress(&c);
  jpeg_destroy_compress(&c);
  return true;
}

struct Leseauftrag {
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
  a.fehler.verwalter.output_message = [](j_common_ptr) {};
  if (setjmp(a.fehler.zurueck)) return false;
  jpeg_create_decompress(&a.d);
  jpeg_mem_src(&a.d, jpeg.data(), jpeg.size());
  jpeg_read_header(&a.d, TRUE);
  if (a.d.num_components == 4) a.d.out_color_space = JCS_CMYK;
  jpeg_start_decompress(&a.d);
  const size_t zeile = size_t(a.d.output_width) * size_t(a.d.output_components);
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

}  // namespace

std::optional<Bildpunkte> jpegLesen(const Bytes& jpeg) {
  Leseauftrag a;
  const bool gelungen = dekomprimieren(jpeg, a);
  jpeg_destroy_decompress(&a.d);
  if (!gelungen) return std::nullopt;
  return std::move(a.bild);
}

Bytes jpegSchreiben(const uint8_t* pixel, int breite, int hoehe, int kanaele, int qualitaet) {
  std::vector<uint8_t> zeile(size_t(breite) * 3);
  uint8_t* aus = nullptr;
  unsigned long laenge = 0;
  const bool gelungen = komprimieren(pixel, breite, hoehe, kanaele, qualitaet, zeile.data(), &aus, &laenge);
  const std::shared_ptr<const void> halter(aus, [](const void* p) { std::free(const_cast<void*>(p)); });
  if (!gelungen) throw std::runtime_error("Das Bild ließ sich nicht als JPEG schreiben");
  return Bytes(halter, aus, laenge);
}

}  // namespace ostrel
