// Areas taken out of a JPEG file: the blocks that do not lie there keep their very numbers, so that the rest of a scan
// is exactly as it was, and the file as small.
#include <algorithm>
#include <array>
#include <csetjmp>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <utility>

#include <jpeglib.h>

#include "data/bilder/jpeg.h"

namespace ostrel {
namespace {

constexpr int KASTEN = DCTSIZE;  // pixels

bool in(const Bildbereich& b, int x, int y) { return x >= b.links && x < b.rechts && y >= b.oben && y < b.unten; }

bool schneidet(const Bildbereich& a, const Bildbereich& b) {
  return a.links < b.rechts && b.links < a.rechts && a.oben < b.unten && b.oben < a.unten;
}

// Black beside paper in one block would leave specks around the area: there it takes the colour that stands beside it.
void fuellen(Bildpunkte& bild, const std::vector<Bildbereich>& flaechen) {
  constexpr int FELD = 2 * KASTEN;  // of one block of colours
  const auto k = size_t(bild.kanaele);
  for (int oben = 0; oben < bild.hoehe; oben += FELD)
    for (int links = 0; links < bild.breite; links += FELD) {
      const Bildbereich feld{links, oben, std::min(links + FELD, bild.breite), std::min(oben + FELD, bild.hoehe)};
      if (std::ranges::none_of(flaechen, [&](const Bildbereich& f) { return schneidet(f, feld); })) continue;
      std::array<size_t, 3> summe{};
      size_t draussen = 0;
      std::vector<uint8_t*> drin;
      for (int y = feld.oben; y < feld.unten; ++y)
        for (int x = feld.links; x < feld.rechts; ++x) {
          uint8_t* punkt = bild.zeile(y) + size_t(x) * k;
          if (std::ranges::any_of(flaechen, [&](const Bildbereich& f) { return in(f, x, y); })) {
            drin.push_back(punkt);
            continue;
          }
          ++draussen;
          for (size_t i = 0; i < k; ++i) summe[i] += punkt[i];
        }
      for (uint8_t* punkt : drin)
        for (size_t i = 0; i < k; ++i) punkt[i] = draussen ? uint8_t(summe[i] / draussen) : 0;
    }
}

struct Ausgabe {
  jpeg_compress_struct c{};
  uint8_t* daten = nullptr;
  unsigned long laenge = 0;
  ~Ausgabe() {
    jpeg_destroy_compress(&c);
    std::free(daten);
  }
};

struct Eingabe {
  jpeg_decompress_struct d{};
  ~Eingabe() { jpeg_destroy_decompress(&d); }
};

struct Auftrag {
  jpeg_error_mgr verwalter{};
  std::jmp_buf zurueck{};
  Eingabe alt{}, neu{};
  Ausgabe zwischen{}, fertig{};

  template <class T>
  void anmelden(T& k) {
    k.err = &verwalter;
    k.client_data = this;
  }
};

// libjpeg leaves through longjmp: nothing with a destructor may live in these functions.
void kodieren(Auftrag& a, const Bildpunkte& bild) {
  jpeg_compress_struct& c = a.zwischen.c;
  jpeg_create_compress(&c);
  jpeg_mem_dest(&c, &a.zwischen.daten, &a.zwischen.laenge);
  jpeg_copy_critical_parameters(&a.alt.d, &c);
  c.in_color_space = bild.kanaele == 1 ? JCS_GRAYSCALE : JCS_RGB;
  jpeg_start_compress(&c, TRUE);
  while (c.next_scanline < c.image_height) {
    JSAMPROW reihe = const_cast<uint8_t*>(bild.zeile(int(c.next_scanline)));
    jpeg_write_scanlines(&c, &reihe, 1);
  }
  jpeg_finish_compress(&c);
}

void uebernehmen(Auftrag& a, int nummer, jvirt_barray_ptr nach, jvirt_barray_ptr von,
                 const std::vector<Bildbereich>& flaechen) {
  jpeg_decompress_struct &d = a.alt.d, &q = a.neu.d;
  const jpeg_component_info& teil = d.comp_info[nummer];
  const int weit = KASTEN * d.max_h_samp_factor / teil.h_samp_factor,
            hoch = KASTEN * d.max_v_samp_factor / teil.v_samp_factor;
  for (JDIMENSION y = 0; y < teil.height_in_blocks; ++y) {
    JBLOCKROW ziel = d.mem->access_virt_barray(reinterpret_cast<j_common_ptr>(&d), nach, y, 1, TRUE)[0];
    JBLOCKROW quelle = q.mem->access_virt_barray(reinterpret_cast<j_common_ptr>(&q), von, y, 1, FALSE)[0];
    for (JDIMENSION x = 0; x < teil.width_in_blocks; ++x) {
      const Bildbereich hier{int(x) * weit, int(y) * hoch, int(x + 1) * weit, int(y + 1) * hoch};
      for (const Bildbereich& f : flaechen)
        if (schneidet(f, hier)) std::copy_n(quelle[x], DCTSIZE2, ziel[x]);
    }
  }
}

bool aendern(Auftrag& a, const Bytes& jpeg, const Bildpunkte& bild, const std::vector<Bildbereich>& flaechen) {
  jpeg_std_error(&a.verwalter);
  a.verwalter.error_exit = [](j_common_ptr k) { std::longjmp(static_cast<Auftrag*>(k->client_data)->zurueck, 1); };
  a.verwalter.output_message = [](j_common_ptr) {};
  a.anmelden(a.alt.d);
  a.anmelden(a.neu.d);
  a.anmelden(a.zwischen.c);
  a.anmelden(a.fertig.c);
  if (setjmp(a.zurueck)) return false;
  jpeg_decompress_struct& d = a.alt.d;
  jpeg_create_decompress(&d);
  jpeg_mem_src(&d, jpeg.data(), jpeg.size());
  jpeg_read_header(&d, TRUE);
  if (d.jpeg_color_space != (bild.kanaele == 1 ? JCS_GRAYSCALE : JCS_YCbCr) || int(d.image_width) != bild.breite ||
      int(d.image_height) != bild.hoehe)
    return false;
  jvirt_barray_ptr* bleibt = jpeg_read_coefficients(&d);
  for (int i = 0; i < d.num_components; ++i)
    if (d.max_h_samp_factor % d.comp_info[i].h_samp_factor || d.max_v_samp_factor % d.comp_info[i].v_samp_factor)
      return false;
  kodieren(a, bild);
  jpeg_create_decompress(&a.neu.d);
  jpeg_mem_src(&a.neu.d, a.zwischen.daten, a.zwischen.laenge);
  jpeg_read_header(&a.neu.d, TRUE);
  jvirt_barray_ptr* anders = jpeg_read_coefficients(&a.neu.d);
  for (int i = 0; i < d.num_components; ++i) uebernehmen(a, i, bleibt[i], anders[i], flaechen);
  jpeg_compress_struct& c = a.fertig.c;
  jpeg_create_compress(&c);
  jpeg_mem_dest(&c, &a.fertig.daten, &a.fertig.laenge);
  jpeg_copy_critical_parameters(&d, &c);
  c.optimize_coding = TRUE;
  jpeg_write_coefficients(&c, bleibt);
  jpeg_finish_compress(&c);
  return true;
}

}  // namespace

std::optional<Bytes> jpegGeschwaerzt(const Bytes& jpeg, Bildpunkte bild, const std::vector<Bildbereich>& flaechen) {
  constexpr size_t GROESSTES = 50'000'000;  // pixels: all of them are in memory four times
  if ((bild.kanaele != 1 && bild.kanaele != 3) || size_t(bild.breite) * size_t(bild.hoehe) > GROESSTES) return {};
  fuellen(bild, flaechen);
  Auftrag a;
  if (!aendern(a, jpeg, bild, flaechen)) return {};
  const uint8_t* daten = std::exchange(a.fertig.daten, nullptr);
  const std::shared_ptr<const void> halter(daten, [](const void* p) { std::free(const_cast<void*>(p)); });
  return Bytes(halter, daten, a.fertig.laenge);
}

}  // namespace ostrel
