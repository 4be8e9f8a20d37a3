// Pixels taken out of a JPEG file: the blocks without any of them keep their very numbers, so that the rest of a scan
// is exactly as it was, and the file as small.
#include <algorithm>
#include <array>
#include <csetjmp>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <numeric>
#include <utility>

#include <jpeglib.h>

#include "data/bilder/jpeg.h"
#include "grund/speicher.h"

namespace ostrel {
namespace {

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
  jvirt_barray_ptr* bloecke = nullptr;  // of each colour
  ~Eingabe() { jpeg_destroy_decompress(&d); }
};

struct Auftrag {
  jpeg_error_mgr verwalter{};
  std::jmp_buf zurueck{};
  Eingabe alt{}, neu{};
  Ausgabe zwischen{}, fertig{};

  Auftrag() {
    jpeg_std_error(&verwalter);
    verwalter.error_exit = [](j_common_ptr k) { std::longjmp(static_cast<Auftrag*>(k->client_data)->zurueck, 1); };
    verwalter.output_message = [](j_common_ptr) {};
    for (jpeg_decompress_struct* d : {&alt.d, &neu.d}) anmelden(*d);
    for (jpeg_compress_struct* c : {&zwischen.c, &fertig.c}) anmelden(*c);
  }
  Auftrag(const Auftrag&) = delete;
  Auftrag& operator=(const Auftrag&) = delete;

  // libjpeg leaves through longjmp: nothing with a destructor may live in what is called here.
  template <class F>
  bool versuchen(F schritt) {
    if (setjmp(zurueck)) return false;
    return schritt();
  }

 private:
  template <class T>
  void anmelden(T& k) {
    k.err = &verwalter;
    k.client_data = this;
  }
};

// The file is written with the names of its colours: that must not change how they are read.
bool benannt(const jpeg_decompress_struct& d) {
  const J_COLOR_SPACE f = d.jpeg_color_space;
  return f == JCS_GRAYSCALE || f == JCS_YCbCr ||
         (d.saw_Adobe_marker && (f == JCS_RGB || f == JCS_CMYK || f == JCS_YCCK));
}

bool lesen(Eingabe& e, const uint8_t* daten, size_t laenge) {
  jpeg_create_decompress(&e.d);
  jpeg_mem_src(&e.d, daten, laenge);
  jpeg_read_header(&e.d, TRUE);
  for (int i = 0; i < e.d.num_components; ++i) {
    const jpeg_component_info& teil = e.d.comp_info[i];
    if (e.d.max_h_samp_factor % teil.h_samp_factor || e.d.max_v_samp_factor % teil.v_samp_factor) return false;
  }
  const size_t bedarf = size_t(e.d.image_width) * e.d.image_height * size_t(e.d.num_components) * sizeof(JCOEF);
  if (!benannt(e.d) || bedarf > freierSpeicher().value_or(SIZE_MAX) / 2) return false;
  e.bloecke = jpeg_read_coefficients(&e.d);
  return true;
}

// Several blocks have one of colours in common: these units of the file are changed, side by side in a small picture.
struct Einheiten {
  int breite = 0, hoehe = 0;                // of one, in pixels
  int spalten = 0;                          // of the small picture
  std::vector<std::pair<int, int>> orte{};  // in the file: column and row

  int zeilen() const { return (int(orte.size()) + spalten - 1) / spalten; }
};

struct Punkte {  // of the whole picture
  int breite, hoehe, kanaele;
  std::string_view farben;
  const std::vector<bool>& weg;

  size_t ort(int x, int y) const {
    return size_t(std::min(y, hoehe - 1)) * size_t(breite) + size_t(std::min(x, breite - 1));
  }
  bool getroffen(int links, int oben, int weit, int hoch) const {
    for (int y = oben; y < std::min(oben + hoch, hoehe); ++y)
      for (int x = links; x < std::min(links + weit, breite); ++x)
        if (weg[ort(x, y)]) return true;
    return false;
  }
};

Einheiten betroffene(const jpeg_decompress_struct& d, const Punkte& p) {
  constexpr int SPALTEN = 1024;
  Einheiten aus{.breite = DCTSIZE * d.max_h_samp_factor, .hoehe = DCTSIZE * d.max_v_samp_factor};
  for (int y = 0; y * aus.hoehe < p.hoehe; ++y)
    for (int x = 0; x * aus.breite < p.breite; ++x)
      if (p.getroffen(x * aus.breite, y * aus.hoehe, aus.breite, aus.hoehe)) aus.orte.emplace_back(x, y);
  aus.spalten = std::min(SPALTEN, int(aus.orte.size()));
  return aus;
}

// What most of the picture has: of a scan, its paper.
std::array<int, 4> grundfarbe(const Punkte& p) {
  constexpr size_t schritt = 13;
  std::array<std::array<size_t, 256>, 4> anzahl{};
  const auto k = size_t(p.kanaele);
  size_t alle = 0;
  for (size_t ort = 0; ort < p.weg.size(); ort += schritt) {
    if (p.weg[ort]) continue;
    ++alle;
    for (size_t i = 0; i < k; ++i) ++anzahl[i][uint8_t(p.farben[ort * k + i])];
  }
  std::array<int, 4> aus{};
  for (size_t i = 0; i < k && alle > 0; ++i)
    for (size_t bisher = anzahl[i][0]; bisher <= alle / 2 && aus[i] < 255;) bisher += anzahl[i][size_t(++aus[i])];
  return aus;
}

// Each pixel of a unit bears traces of all others there, and so of what the area hides: as fine as these are, they must
// not stay. `stufe`: how far apart the colours are that may be told, seen from the one that most pixels have.
void spurenVerwischen(std::vector<uint8_t*>& punkte, size_t kanal, int stufe, int papier) {
  constexpr int fein = 4;  // nobody sees so small a difference
  if (punkte.empty()) return;
  const auto mitte = punkte.begin() + ptrdiff_t(punkte.size() / 2);
  std::ranges::nth_element(punkte, mitte, {}, [&](const uint8_t* p) { return p[kanal]; });
  const int farbe = (*mitte)[kanal];
  const int grund = std::abs(farbe - papier) <= fein ? papier : (farbe + fein / 2) / fein * fein;
  for (uint8_t* p : punkte) {
    const int weg = p[kanal] - grund, schritte = (std::abs(weg) + stufe / 2) / stufe;
    p[kanal] = uint8_t(std::clamp(grund + (weg < 0 ? -schritte : schritte) * stufe, 0, 255));
  }
}

// The stronger the compression, the deeper its traces.
int spurentiefe(const jpeg_decompress_struct& d) {
  constexpr int mindestens = 16;
  const JQUANT_TBL* tafel = d.comp_info[0].quant_table;
  if (!tafel) tafel = d.quant_tbl_ptrs[d.comp_info[0].quant_tbl_no];
  return tafel ? mindestens + 2 * std::accumulate(std::begin(tafel->quantval), std::end(tafel->quantval), 0) / DCTSIZE2
               : 5 * mindestens;
}

// Black beside paper in one unit would leave specks around the area: there it takes the colour that stands beside it.
Bildpunkte ausgefuellt(const Einheiten& e, const Punkte& p, uint8_t schwarz, int stufe) {
  const auto k = size_t(p.kanaele);
  Bildpunkte aus = leeresBild(e.spalten * e.breite, e.zeilen() * e.hoehe, p.kanaele);
  const std::array<int, 4> papier = grundfarbe(p);
  std::vector<uint8_t*> drin, draussen;
  for (int n = 0; n < int(e.orte.size()); ++n) {
    const auto [spalte, zeile] = e.orte[size_t(n)];
    drin.clear();
    draussen.clear();
    for (int y = 0; y < e.hoehe; ++y)
      for (int x = 0; x < e.breite; ++x) {
        uint8_t* punkt = aus.zeile(n / e.spalten * e.hoehe + y) + size_t(n % e.spalten * e.breite + x) * k;
        const size_t ort = p.ort(spalte * e.breite + x, zeile * e.hoehe + y);
        (p.weg[ort] ? drin : draussen).push_back(punkt);
        if (!p.weg[ort]) std::copy_n(p.farben.begin() + ptrdiff_t(ort * k), k, punkt);
      }
    for (size_t i = 0; i < k; ++i) {
      spurenVerwischen(draussen, i, stufe, papier[i]);
      size_t summe = 0;
      for (const uint8_t* punkt : draussen) summe += punkt[i];
      for (uint8_t* punkt : drin) punkt[i] = draussen.empty() ? schwarz : uint8_t(summe / draussen.size());
    }
  }
  return aus;
}

void kodieren(Auftrag& a, const Bildpunkte& bild) {
  jpeg_compress_struct& c = a.zwischen.c;
  jpeg_create_compress(&c);
  jpeg_mem_dest(&c, &a.zwischen.daten, &a.zwischen.laenge);
  jpeg_copy_critical_parameters(&a.alt.d, &c);
  c.image_width = JDIMENSION(bild.breite);
  c.image_height = JDIMENSION(bild.hoehe);
  c.in_color_space = bild.kanaele == 1 ? JCS_GRAYSCALE : bild.kanaele == 3 ? JCS_RGB : JCS_CMYK;
  jpeg_start_compress(&c, TRUE);
  while (c.next_scanline < c.image_height) {
    JSAMPROW reihe = const_cast<uint8_t*>(bild.zeile(int(c.next_scanline)));
    jpeg_write_scanlines(&c, &reihe, 1);
  }
  jpeg_finish_compress(&c);
}

void uebernehmen(Auftrag& a, int farbe, const Einheiten& e, const Punkte& p) {
  const jpeg_component_info& teil = a.alt.d.comp_info[farbe];
  const int quer = teil.h_samp_factor, hoch = teil.v_samp_factor;  // blocks of a unit
  const int breite = e.breite / quer, hoehe = e.hoehe / hoch;      // of a block, in pixels
  const auto reihe = [farbe](Eingabe& von, int y, boolean schreiben) {
    const auto k = reinterpret_cast<j_common_ptr>(&von.d);
    return von.d.mem->access_virt_barray(k, von.bloecke[farbe], JDIMENSION(y), 1, schreiben)[0];
  };
  for (int n = 0; n < int(e.orte.size()); ++n)
    for (int i = 0; i < quer * hoch; ++i) {
      const int x = e.orte[size_t(n)].first * quer + i % quer, y = e.orte[size_t(n)].second * hoch + i / quer;
      if (!p.getroffen(x * breite, y * hoehe, breite, hoehe)) continue;
      const JBLOCKROW neu = reihe(a.neu, n / e.spalten * hoch + i / quer, FALSE);
      std::copy_n(neu[n % e.spalten * quer + i % quer], DCTSIZE2, reihe(a.alt, y, TRUE)[x]);
    }
}

void schreiben(Auftrag& a) {
  jpeg_compress_struct& c = a.fertig.c;
  jpeg_create_compress(&c);
  jpeg_mem_dest(&c, &a.fertig.daten, &a.fertig.laenge);
  jpeg_copy_critical_parameters(&a.alt.d, &c);
  c.optimize_coding = TRUE;
  jpeg_write_coefficients(&c, a.alt.bloecke);
  jpeg_finish_compress(&c);
}

}  // namespace

std::optional<Bytes> jpegGeschwaerzt(const Bytes& jpeg, std::string_view farben, const std::vector<bool>& weg,
                                     uint8_t schwarz) {
  Auftrag a;
  if (!a.versuchen([&] { return lesen(a.alt, jpeg.data(), jpeg.size()); })) return {};
  const jpeg_decompress_struct& d = a.alt.d;
  const Punkte punkte{int(d.image_width), int(d.image_height), d.num_components, farben, weg};
  if (weg.size() != size_t(d.image_width) * d.image_height || farben.size() != weg.size() * size_t(d.num_components))
    return {};
  const Einheiten einheiten = betroffene(d, punkte);
  if (einheiten.orte.empty()) return jpeg;
  const Bildpunkte bild = ausgefuellt(einheiten, punkte, schwarz, spurentiefe(d));
  const bool gelungen = a.versuchen([&] {
    kodieren(a, bild);
    if (!lesen(a.neu, a.zwischen.daten, a.zwischen.laenge)) return false;
    for (int i = 0; i < d.num_components; ++i) uebernehmen(a, i, einheiten, punkte);
    schreiben(a);
    return true;
  });
  if (!gelungen) return {};
  const uint8_t* daten = std::exchange(a.fertig.daten, nullptr);
  const std::shared_ptr<const void> halter(daten, [](const void* p) { std::free(const_cast<void*>(p)); });
  return Bytes(halter, daten, a.fertig.laenge);
}

}  // namespace ostrel
