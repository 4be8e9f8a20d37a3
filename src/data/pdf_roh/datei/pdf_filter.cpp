/*
 * Decodes the stream filters of PDF files, undoes the predictors that may follow them, and
 * compresses to Flate. Each decoder fills a PdfGefiltert and keeps what it got before a problem:
 * zuLang says that the caller's limit cut the output, ganz turns false where the data broke the
 * format. Most output goes through Senke, which enforces the limit; LZW's copies and the hex
 * reader check it themselves. vorhersageLesen works on the decoded bytes in place, so it has to
 * run after the decoder.
 */
#include "data/pdf_roh/datei/pdf_filter.h"

#include <zlib.h>

#include <algorithm>
#include <array>
#include <climits>
#include <cstdlib>
#include <stdexcept>
#include <vector>

#include "data/pdf_roh/datei/pdf_parser.h"

namespace ostrel {

namespace {

// Grows with what comes, never beyond the limit.
struct Senke {
  PdfGefiltert& ziel;
  size_t grenze;

  bool voll() const { return ziel.daten.size() >= grenze; }
  // Appends what still fits and returns false once anything was cut. Filling the limit exactly is
  // not too long. The subtraction relies on the data never being longer than grenze.
  bool schreiben(std::string_view stueck) {
    const size_t platz = grenze - ziel.daten.size();
    ziel.daten.append(stueck.substr(0, platz));
    if (stueck.size() > platz) ziel.zuLang = true;
    return !ziel.zuLang;
  }
  bool schreiben(char z) { return schreiben(std::string_view(&z, 1)); }
};

// Frees zlib's state on every way out, also when appending to the output throws.
struct Zstrom {
  z_stream z{};
  ~Zstrom() { inflateEnd(&z); }
};

// Returns true at the end of the stream and also when the limit stopped it, which zuLang tells
// apart. On false, the bytes unpacked up to the error are already in the sink.
bool inflate(std::string_view daten, Senke& senke) {
  Zstrom strom;
  // Negative window bits mean raw deflate: zlib expects no header and verifies no checksum.
  if (inflateInit2(&strom.z, -15) != Z_OK) throw std::runtime_error("inflateInit");
  std::array<unsigned char, 65536> puffer;
  strom.z.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(daten.data()));
  size_t rest = daten.size();
  while (true) {
    if (strom.z.avail_in == 0 && rest > 0) {
      // avail_in is narrower than size_t on 64-bit systems, so long input is handed over in
      // portions; next_in moves on by itself.
      strom.z.avail_in = static_cast<uInt>(std::min<size_t>(rest, 1u << 30));
      rest -= strom.z.avail_in;
    }
    strom.z.next_out = puffer.data();
    strom.z.avail_out = puffer.size();
    const int antwort = ::inflate(&strom.z, Z_NO_FLUSH);
    const size_t laenge = puffer.size() - strom.z.avail_out;
    if (!senke.schreiben({reinterpret_cast<char*>(puffer.data()), laenge})) return true;
    if (antwort == Z_STREAM_END) return true;
    if (antwort != Z_OK || (laenge == 0 && strom.z.avail_in == 0 && rest == 0)) return false;
  }
}

// Picks the neighbour nearest to a + b - c, ties going to a, then b. For 10, 20, 12 the estimate
// is 18, the distances are 8, 2, 6, and 20 wins.
int paeth(int a, int b, int c) {
  const int p = a + b - c, pa = std::abs(p - a), pb = std::abs(p - b), pc = std::abs(p - c);
  return pa <= pb && pa <= pc ? a : pb <= pc ? b : c;
}

// Works from left to right in place, so links is already decoded. Neighbours outside the image
// count as 0, sums wrap at 256, and an unknown art leaves the row as it is.
void pngZeile(int art, uint8_t* zeile, const uint8_t* davor, size_t laenge, size_t schritt) {
  for (size_t i = 0; i < laenge; ++i) {
    const int links = i >= schritt ? zeile[i - schritt] : 0, oben = davor ? davor[i] : 0;
    const int ecke = davor && i >= schritt ? davor[i - schritt] : 0;
    int dazu = 0;
    if (art == 1) dazu = links;
    if (art == 2) dazu = oben;
    if (art == 3) dazu = (links + oben) / 2;
    if (art == 4) dazu = paeth(links, oben, ecke);
    zeile[i] = uint8_t(zeile[i] + dazu);
  }
}

// Each row comes with a leading byte that names its filter. Rows are moved together over these
// bytes, which works in place because ziel stays behind ort; davor points at the decoded row
// before. The last row may be short.
void pngLesen(std::string& daten, size_t zeile, size_t schritt) {
  uint8_t* d = reinterpret_cast<uint8_t*>(daten.data());
  const uint8_t* davor = nullptr;
  size_t ziel = 0;
  for (size_t ort = 0; ort < daten.size(); ort += zeile + 1) {
    const int art = d[ort];
    const size_t laenge = std::min(zeile, daten.size() - ort - 1);
    std::copy(d + ort + 1, d + ort + 1 + laenge, d + ziel);
    if (art != 0) pngZeile(art, d + ziel, davor, laenge, schritt);
    davor = d + ziel;
    ziel += laenge;
  }
  daten.resize(ziel);
}

// Each sample holds the difference to the same colour one pixel to the left, starting anew in each
// row. An incomplete last row stays untouched.
void tiffLesen(std::string& daten, size_t zeile, const PdfVorhersage& v) {
  uint8_t* d = reinterpret_cast<uint8_t*>(daten.data());
  for (size_t ort = 0; ort + zeile <= daten.size(); ort += zeile) {
    uint8_t* z = d + ort;
    if (v.bits == 8) {
      for (size_t i = size_t(v.farben); i < zeile; ++i) z[i] = uint8_t(z[i] + z[i - size_t(v.farben)]);
    } else if (v.bits == 16) {
      const size_t schritt = size_t(v.farben) * 2;
      for (size_t i = schritt; i + 1 < zeile; i += 2) {
        // Samples are stored high byte first; a carry beyond 16 bits is dropped by the casts.
        const int summe = (z[i] << 8 | z[i + 1]) + (z[i - schritt] << 8 | z[i - schritt + 1]);
        z[i] = uint8_t(summe >> 8);
        z[i + 1] = uint8_t(summe);
      }
    } else {
      std::vector<int> links(static_cast<size_t>(v.farben));
      const int maske = (1 << v.bits) - 1;
      const size_t proben = size_t(v.spalten) * size_t(v.farben);
      for (size_t i = 0; i < proben; ++i) {
        const size_t bit = i * size_t(v.bits);
        const int versatz = 8 - v.bits - int(bit % 8);
        int& wert = links[i % links.size()];
        // Higher bits of the byte may come along in the shift; the mask removes them after the
        // sum. With 4 bits and one colour, 0x12 becomes 0x13: first 1, then (1 + 0x12) & 15 = 3.
        wert = (wert + (z[bit / 8] >> versatz)) & maske;
        z[bit / 8] = uint8_t((z[bit / 8] & ~(maske << versatz)) | wert << versatz);
      }
    }
  }
}

}  // namespace

PdfGefiltert flateLesen(std::string_view daten, size_t grenze) {
  PdfGefiltert aus;
  Senke senke{aus, grenze};
  // Without the header and its checksum: files with sound data and a wrong or missing sum are common.
  aus.ganz = daten.size() > 2 && inflate(daten.substr(2), senke);
  return aus;
}

std::string flateSchreiben(std::string_view daten, int stufe) {
  uLongf laenge = compressBound(daten.size());
  std::string aus(laenge, '\0');
  // compressBound covers the worst case, so the buffer suffices; compress2 then sets laenge to the
  // size really used.
  if (compress2(reinterpret_cast<Bytef*>(aus.data()), &laenge, reinterpret_cast<const Bytef*>(daten.data()),
                daten.size(), stufe) != Z_OK) {
    throw std::runtime_error("deflate");
  }
  aus.resize(laenge);
  return aus;
}

// Codes have 9 to 12 bits, highest bit first. frueh widens them one entry sooner: at 511 instead
// of 512 for 10 bits.
PdfGefiltert lzwLesen(std::string_view daten, size_t grenze, bool frueh) {
  constexpr int leeren = 256, ende = 257, groesste = 4096;
  PdfGefiltert aus;
  Senke senke{aus, grenze};
  // Each code stands for a piece of the output that was written before: its place and length.
  std::array<std::pair<size_t, size_t>, groesste> tafel;
  int naechster = 258, bits = 9, vorrat = 0;
  uint32_t puffer = 0;
  std::optional<std::pair<size_t, size_t>> davor;
  for (size_t i = 0; i < daten.size();) {
    while (vorrat < bits && i < daten.size()) {
      puffer = puffer << 8 | static_cast<unsigned char>(daten[i++]);
      vorrat += 8;
    }
    if (vorrat < bits) break;
    const int code = int(puffer >> (vorrat - bits)) & ((1 << bits) - 1);
    vorrat -= bits;
    if (code == ende) return aus;
    if (code == leeren) {
      naechster = 258;
      bits = 9;
      davor.reset();
      continue;
    }
    const size_t ort = aus.daten.size();
    if (code < 256) {
      senke.schreiben(char(code));
    } else if (code < naechster || (code == naechster && davor)) {
      // The newest code may stand for itself: the piece before and its own first byte.
      const auto [von, laenge] = code < naechster ? tafel[size_t(code)] : std::pair(davor->first, davor->second + 1);
      if (laenge > grenze - ort) {
        aus.zuLang = true;
        return aus;
      }
      // Byte by byte, since the piece may reach into what is being written: after "A", code 258
      // means place 0, length 2, and its second byte is the one just appended.
      for (size_t k = 0; k < laenge; ++k) aus.daten += aus.daten[von + k];
    } else {
      aus.ganz = false;
      return aus;
    }
    if (aus.zuLang) return aus;
    // The new entry is the piece before plus the first byte of this one. Both lie side by side in
    // the output, so one more byte of length is enough.
    if (davor && naechster < groesste) tafel[size_t(naechster++)] = {davor->first, davor->second + 1};
    davor = {ort, aus.daten.size() - ort};
    const int voll = naechster + (frueh ? 1 : 0);
    bits = voll >= 2048 ? 12 : voll >= 1024 ? 11 : voll >= 512 ? 10 : 9;
  }
  return aus;
}

PdfGefiltert ascii85Lesen(std::string_view daten, size_t grenze) {
  PdfGefiltert aus;
  Senke senke{aus, grenze};
  uint32_t gruppe = 0;
  int anzahl = 0;
  const auto ablegen = [&](int bytes) {
    for (int i = 0; i < bytes; ++i) senke.schreiben(char(gruppe >> (24 - 8 * i)));
    gruppe = 0;
    anzahl = 0;
  };
  if (daten.starts_with("<~")) daten.remove_prefix(2);
  for (const char z : daten) {
    if (aus.zuLang || z == '~') break;
    if (pdfIstLeer(static_cast<unsigned char>(z))) continue;
    // Only between groups does z stand for four zero bytes; within a group it is an error.
    if (z == 'z' && anzahl == 0) {
      ablegen(4);
    } else if (z < '!' || z > 'u') {
      aus.ganz = false;
      break;
    } else {
      gruppe = gruppe * 85 + uint32_t(z - '!');
      if (++anzahl == 5) ablegen(4);
    }
  }
  if (anzahl > 1) {
    const int bytes = anzahl - 1;
    // A short group of n digits gives n - 1 bytes. Filling up with the highest digit makes up for
    // the lost remainder: "5l" gives the single byte 65.
    for (; anzahl < 5; ++anzahl) gruppe = gruppe * 85 + 84;
    ablegen(bytes);
  }
  return aus;
}

PdfGefiltert asciiHexLesen(std::string_view daten, size_t grenze) {
  PdfGefiltert aus;
  // Without a '>' find returns npos and all the data are taken.
  aus.daten = pdfHexBytes(daten.substr(0, daten.find('>')));
  aus.zuLang = aus.daten.size() > grenze;
  if (aus.zuLang) aus.daten.resize(grenze);
  return aus;
}

PdfGefiltert laufLaengenLesen(std::string_view daten, size_t grenze) {
  PdfGefiltert aus;
  Senke senke{aus, grenze};
  for (size_t i = 0; i < daten.size() && !aus.zuLang;) {
    const int laenge = static_cast<unsigned char>(daten[i++]);
    if (laenge == 128) return aus;
    // Up to 127, laenge + 1 bytes follow as they are; above 128, the next byte is repeated 257 -
    // laenge times. So 2 copies three bytes and 254 repeats one three times.
    if (laenge < 128) {
      senke.schreiben(daten.substr(i, size_t(laenge) + 1));
      i += size_t(laenge) + 1;
    } else if (i < daten.size()) {
      senke.schreiben(std::string(size_t(257 - laenge), daten[i++]));
    }
  }
  return aus;
}

bool vorhersageLesen(std::string& daten, const PdfVorhersage& v) {
  if (v.art <= 1) return true;
  const bool bitsGut = v.bits == 1 || v.bits == 2 || v.bits == 4 || v.bits == 8 || v.bits == 16;
  // The order matters: bits and farben are bounded first, so the divisor is neither 0 nor
  // overflowing, and the bits of a row then fit an int.
  if (!bitsGut || v.farben < 1 || v.farben > 64 || v.spalten < 1 || v.spalten > INT_MAX / (v.farben * v.bits))
    return false;
  const size_t zeile = (size_t(v.spalten) * size_t(v.farben * v.bits) + 7) / 8;
  if (v.art == 2) {
    tiffLesen(daten, zeile, v);
  } else {
    // Any other art is read as PNG, where each row names its own filter. The step is rounded up to
    // at least one byte, as pixels may be smaller.
    pngLesen(daten, zeile, size_t((v.farben * v.bits + 7) / 8));
  }
  return true;
}

}  // namespace ostrel
