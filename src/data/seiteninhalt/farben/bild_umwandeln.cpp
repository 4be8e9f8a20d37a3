/*
 * Recolours pictures by running each pixel, or just the colour table of an indexed picture,
 * through a colour function and storing the result as a new stream. The work is split in two:
 * arbeit runs on the caller's thread and does whatever needs PDFium there, then returns a function
 * holding the rest. dazu hands that function to background threads, which gather results in a map
 * under a lock. fertig waits for them and only then writes to the file, so call it after the last
 * dazu. umgewandelt takes the same path at once, without threads or map.
 */
#include "data/seiteninhalt/farben/bild_umwandeln.h"

#include <vector>

#include "data/bilder/jpeg.h"
#include "data/pdf_roh/datei/pdf_filter.h"

namespace ostrel {

namespace {

constexpr int QUALITAET = 92;

// The last filter counts because it is the one that yields the pixels: [/FlateDecode /DCTDecode]
// is a photo. Photos are stored as JPEG again, everything else without loss.
bool istFoto(const PdfObjekte& roh, const PdfWert& bild) {
  const PdfWert filter = roh.wert(bild, "/Filter");
  const std::string letzter = filter.istListe() ? roh.aufloesen(filter[filter.size() - 1]).name() : filter.name();
  return letzter == "/DCTDecode" || letzter == "/DCT" || letzter == "/JPXDecode";
}

// Pictures repeat their colours: a small table remembers the latest ones.
Bildpunkte bildAbgebildet(const Bildpunkte& alt, const Farbabbildung& farbe) {
  struct Gemerkt {
    // Real keys have 24 bits, so ~0U marks an empty slot and can never match a colour.
    uint32_t alt = ~0U, neu = 0;
  };
  std::vector<Gemerkt> tafel(4096);
  Bildpunkte neu = leeresBild(alt.breite, alt.hoehe, 3);
  const size_t k = size_t(alt.kanaele), punkte = size_t(alt.breite) * size_t(alt.hoehe);
  bool grau = true;
  for (size_t i = 0; i < punkte; ++i) {
    const uint8_t* p = alt.pixel.data() + i * k;
    const uint32_t rgb = k == 1 ? p[0] * 0x010101U : uint32_t(p[0]) << 16 | uint32_t(p[1]) << 8 | p[2];
    // The shift leaves the top 12 bits of the 32-bit product, 0 to 4095, which is exactly the size
    // of the table. Colours that share a slot overwrite each other, which costs another call but
    // never gives a wrong colour.
    Gemerkt& g = tafel[rgb * 2654435761U >> 20];
    if (g.alt != rgb) g = {rgb, abgebildet(farbe, rgb)};
    uint8_t* z = neu.pixel.data() + i * 3;
    z[0] = uint8_t(g.neu >> 16);
    z[1] = uint8_t(g.neu >> 8);
    z[2] = uint8_t(g.neu);
    grau = grau && z[0] == z[1] && z[1] == z[2];
  }
  if (!grau) return neu;
  // Works in place: the read position i * 3 is never behind the write position i, so no value is
  // overwritten before it is read.
  for (size_t i = 0; i < punkte; ++i) neu.pixel[i] = neu.pixel[i * 3];
  neu.pixel.resize(punkte);
  neu.kanaele = 1;
  return neu;
}

// The picture's dictionary, its masks included, with these pixels.
PdfWert neuerStrom(PdfWert dict, const Bildpunkte& b, bool foto) {
  // These entries describe the old data. A /Decode left behind, for example, would be applied to
  // the new samples. /Mask and /SMask stay.
  for (const char* k : {"/Filter", "/DecodeParms", "/Length", "/Decode", "/SMaskInData", "/Alternates", "/Metadata"})
    dict.entfernen(k);
  dict.setzen("/Width", b.breite);
  dict.setzen("/Height", b.hoehe);
  dict.setzen("/BitsPerComponent", 8);
  dict.setzen("/ColorSpace", PdfWert::name(b.kanaele == 1 ? "/DeviceGray" : "/DeviceRGB"));
  dict.setzen("/Filter", PdfWert::name(foto ? "/DCTDecode" : "/FlateDecode"));
  const std::string_view pixel(reinterpret_cast<const char*>(b.pixel.data()), b.pixel.size());
  return PdfWert::strom(std::move(dict), foto ? jpegSchreiben(b.pixel.data(), b.breite, b.hoehe, b.kanaele, QUALITAET)
                                              : Bytes(flateSchreiben(pixel)));
}

// A colour key names samples, which change: it becomes a mask of its own. Nothing when the samples cannot be read.
std::optional<PdfWert> schluesselMaske(const PdfObjekte& roh, const PdfWert& bild, const PdfWert& schluessel) {
  const std::optional<BildProben> p = bildProben(roh, bild, nullptr);
  // The key holds a lowest and a highest value for each component, so RGB needs six numbers.
  if (!p || p->bits != 8 || schluessel.size() < size_t(p->anteile) * 2) return {};
  BildProben maske;
  maske.breite = p->breite;
  maske.hoehe = p->hoehe;
  maske.bits = 1;
  maske.daten.assign(maske.zeile() * size_t(maske.hoehe), '\0');
  for (int y = 0; y < p->hoehe; ++y)
    for (int x = 0; x < p->breite; ++x) {
      bool weg = true;
      for (int k = 0; k < p->anteile; ++k) {
        // Plain char may be signed; without the cast, samples above 127 would compare as negative.
        const auto probe = static_cast<unsigned char>(p->daten[size_t(y) * p->zeile() + size_t(x * p->anteile + k)]);
        weg = weg && probe >= schluessel[2 * k].zahl(0) && probe <= schluessel[2 * k + 1].zahl(255);
      }
      // A set bit in a stencil mask hides the pixel, and the leftmost pixel is the highest bit: x
      // = 10 sets 128 >> 2 = 32 in byte 1 of the row.
      if (weg) maske.daten[size_t(y) * maske.zeile() + size_t(x) / 8] |= char(128 >> x % 8);
    }
  maske.dict = PdfWert::aus("<< /Type /XObject /Subtype /Image /ImageMask true /BitsPerComponent 1 >>");
  maske.dict.setzen("/Width", maske.breite);
  maske.dict.setzen("/Height", maske.hoehe);
  return bildStrom(std::move(maske));
}

}  // namespace

std::string farbraumName(const PdfObjekte& roh, const PdfWert& bild) {
  const PdfWert raum = roh.wert(bild, "/ColorSpace");
  std::string name = raum.istListe() ? roh.aufloesen(raum[0]).name() : raum.name();
  if (name != "/ICCBased") return name;
  // Profiles with one or three components count as grey or RGB; others, such as four for CMYK,
  // keep the name /ICCBased.
  const int64_t anteile = roh.wert(raum[1], "/N").ganz(0);
  return anteile == 1 ? "/DeviceGray" : anteile == 3 ? "/DeviceRGB" : name;
}

// Only the table of colours changes. PDFium reads it: as a picture that shows each of them once.
Bildumwandler::Ergebnis Bildumwandler::palette(const PdfWert& bild) {
  const PdfWert raum = _datei.wert(bild, "/ColorSpace");
  // The entry is the highest index, not the count: 15 means 16 colours. One byte per sample allows
  // 256 at most.
  const int anzahl = int(std::clamp<int64_t>(_datei.aufloesen(raum[2]).ganz(255), 0, 255)) + 1;
  PdfWert probe = PdfWert::aus("<< /Type /XObject /Subtype /Image /Height 1 /BitsPerComponent 8 >>");
  probe.setzen("/Width", anzahl);
  probe.setzen("/ColorSpace", raum);
  std::string alle;
  for (int i = 0; i < anzahl; ++i) alle += char(i);
  const auto farben = bildPunkte(_datei, PdfWert::strom(std::move(probe), Bytes(std::move(alle))), _geduld);
  if (!farben || farben->breite != anzahl) return {};
  std::string tafel;
  bool gleich = true;
  for (int i = 0; i < anzahl; ++i) {
    const uint8_t* p = farben->zeile(0) + i * farben->kanaele;
    // Grey output has a single channel, so all three indices become 0; otherwise they are 0, 1 and
    // 2.
    const int gruen = farben->kanaele == 1 ? 0 : 1, blau = 2 * gruen;
    const uint32_t neu = _farbe(p[0], p[gruen], p[blau]);
    gleich = gleich && neu == (uint32_t(p[0]) << 16 | uint32_t(p[gruen]) << 8 | p[blau]);
    for (const int stelle : {16, 8, 0}) tafel += char(neu >> stelle);
  }
  if (gleich) return {bild, true};
  PdfWert neu = bild;
  neu.setzen("/ColorSpace", PdfWert::liste({PdfWert::name("/Indexed"), PdfWert::name("/DeviceRGB"), anzahl - 1,
                                            PdfWert::bytes(std::move(tafel))}));
  return {std::move(neu)};
}

// What is left to do for a picture on any thread; nothing when nobody can decode it.
std::optional<std::function<Bildumwandler::Ergebnis()>> Bildumwandler::arbeit(const PdfWert& bild) {
  const std::string raum = farbraumName(_datei, bild);
  if (_datei.wert(bild, "/ImageMask").wahr() || (_grau && (raum == "/DeviceGray" || raum == "/CalGray")))
    return [bild] { return Ergebnis{bild, true}; };
  // The palette is converted here and now, since it needs PDFium; the returned function merely
  // hands over the result.
  if (raum == "/Indexed") return [ergebnis = palette(bild)] { return ergebnis; };

  PdfWert dict = bild.stromDict();
  const PdfWert schluessel = _datei.array(dict["/Mask"]);
  if (!schluessel.istNull()) {
    // The key's ranges refer to the old sample values and would hit the wrong pixels after
    // recolouring.
    dict.entfernen("/Mask");
    if (auto maske = schluesselMaske(_datei, bild, schluessel)) dict.setzen("/Mask", std::move(*maske));
  }
  if (PdfWert maske = eingebauteMaske(_datei, bild, _geduld); !maske.istNull()) dict.setzen("/SMask", std::move(maske));
  // Captures copies, as it runs after arbeit has returned. The colour function may be called from
  // several threads at once.
  const auto mit = [dict, foto = istFoto(_datei, bild), farbe = _farbe](const Bildpunkte& punkte) {
    return Ergebnis{neuerStrom(dict, bildAbgebildet(punkte, farbe), foto)};
  };
  const bool einfach = (raum == "/DeviceRGB" || raum == "/CalRGB") && dict["/Decode"].istNull();
  const auto mitPdfium = [this, bild, mit]() -> std::optional<std::function<Ergebnis()>> {
    auto punkte = bildPunkte(_datei, bild, _geduld);
    if (!punkte) return {};
    // Decoding is already done; only recolouring and compressing are left for later. Copies of the
    // function share the pixels.
    return [punkte = std::make_shared<Bildpunkte>(std::move(*punkte)), mit] { return mit(*punkte); };
  };
  // PDFium decodes one picture after the other; what can do without it goes to the other cores whole.
  const PdfWert filter = _datei.wert(bild, "/Filter");
  if (!einfach || filter.istName("/JPXDecode") || _datei.wert(bild, "/BitsPerComponent").ganz(8) != 8)
    return mitPdfium();
  return [this, bild, mit]() -> Ergebnis {
    std::optional<BildProben> p = bildProben(_datei, bild, nullptr);
    if (!p || p->anteile != 3) return {};
    // At 8 bits a row has no padding, so the samples can serve as pixels directly: 10 pixels take
    // (10 * 8 * 3 + 7) / 8 = 30 bytes.
    Bildpunkte punkte{p->breite, p->hoehe, 3, {p->daten.begin(), p->daten.end()}};
    return mit(punkte);
  };
}

void Bildumwandler::dazu(int nummer) {
  if (!_gesehen.insert(nummer).second) return;
  const PdfWert bild = _datei.objekt(nummer);
  auto a = arbeit(bild);
  _nebenher.dazu([this, nummer, a = std::move(a)] {
    // An undecodable picture is queued too, so that its empty result is counted as skipped in
    // fertig.
    Ergebnis e = a ? (*a)() : Ergebnis();
    const std::lock_guard wache(_schloss);
    _ergebnisse[nummer] = std::move(e);
  });
}

PdfWert Bildumwandler::umgewandelt(PdfWert strom) {
  const auto a = arbeit(strom);
  const Ergebnis e = a ? (*a)() : Ergebnis();
  return e.strom ? *e.strom : strom;
}

BilderErgebnis Bildumwandler::fertig(PdfRoh& roh) {
  _nebenher.warten();
  BilderErgebnis aus;
  for (auto& [nummer, e] : _ergebnisse) {
    if (!e.strom) {
      ++aus.uebersprungen;
      continue;
    }
    if (e.gleich) continue;
    // PDF requires streams to be objects of their own, so a mask made by arbeit gets a number and
    // is replaced by a reference. This has to happen before the picture is moved into the file.
    for (const char* maske : {"/Mask", "/SMask"})
      if (const PdfWert m = e.strom->stromDict()[maske]; m.istStrom())
        e.strom->setzen(maske, PdfWert::verweis(roh.neu(m)));
    roh.setzen(nummer, std::move(*e.strom));
    ++aus.bilder;
  }
  return aus;
}

}  // namespace ostrel
