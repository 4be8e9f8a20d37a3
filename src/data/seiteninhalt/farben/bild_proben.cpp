/*
 * Turns pictures of a PDF into plain samples and back, and blackens what lies below given areas.
 * bildProben first undoes the data itself; if that fails and the caller passed a Bildgeduld,
 * PDFium decodes the picture from a one-page file made for it. bildOhne marks the covered samples,
 * blackens them in the JPEG data or in the samples, treats the masks likewise and returns a new
 * object, or the old one if nothing was hit. The Bildgeduld carries the number of failed trial
 * runs from one picture to the next.
 */
#include "data/seiteninhalt/farben/bild_proben.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "data/bilder/jpeg.h"
#include "data/pdf_roh/datei/pdf_filter.h"
#include "data/pdf_roh/datei/pdf_uebertrag.h"
#include "data/pdf_roh/inhalt/inhalt_strom.h"
#include "engine/pdfium_griffe.h"
#include "engine/zeichner.h"

namespace ostrel {

namespace {

// 1 GiB. It limits the bytes of decoded data, and bildProben admits a quarter of it as pixels,
// 268435456.
constexpr size_t GROESSTES = size_t{1} << 30;

struct Farbraum {
  std::string name{};
  int anteile = 0;  // 0: unknown
};

// Tells how many values one pixel has. Indexed colours count as one, since the sample is a
// position in the palette; for DeviceN it is the number of names in the list, at most 32, and for
// ICC profiles their /N, at most 4.
Farbraum farbraum(const PdfObjekte& roh, const PdfWert& verweis) {
  const PdfWert wert = roh.aufloesen(verweis);
  const std::string name = wert.istListe() ? roh.aufloesen(wert[0]).name() : wert.name();
  for (const char* n : {"/DeviceGray", "/G", "/CalGray", "/Indexed", "/I", "/Separation"})
    if (name == n) return {name, 1};
  for (const char* n : {"/DeviceRGB", "/RGB", "/CalRGB", "/Lab"})
    if (name == n) return {name, 3};
  if (name == "/DeviceCMYK" || name == "/CMYK") return {name, 4};
  if (name == "/DeviceN") return {name, int(std::min<size_t>(32, roh.array(wert[1]).size()))};
  if (name == "/ICCBased") return {name, int(std::clamp<int64_t>(roh.wert(wert[1], "/N").ganz(0), 0, 4))};
  return {name, 0};
}

int ganzeZahl(const PdfObjekte& roh, const PdfWert& dict, const char* schluessel) {
  return int(std::clamp<int64_t>(roh.wert(dict, schluessel).ganz(0), 0, 1 << 20));
}

// ---------------------------------------------------------------- PDFium as decoder

// A file of one page that holds nothing but this picture.
Bytes alleinstehend(const PdfObjekte& roh, PdfWert bild) {
  PdfRoh neu(Bytes(std::string(
      "%PDF-1.7\n1 0 obj\n<< /Type /Catalog /Pages 2 0 R >>\nendobj\n2 0 obj\n<< /Type /Pages /Kids [3 0 R] "
      "/Count 1 >>\nendobj\n3 0 obj\n<< /Type /Page /Parent 2 0 R /MediaBox [0 0 1 1] >>\nendobj\ntrailer\n"
      "<< /Size 4 /Root 1 0 R >>\n%%EOF\n")));
  // Masks and optional content would change or hide what PDFium hands out, and the rest is not
  // needed. The picture came by value, so the caller's dictionary keeps these entries.
  for (const char* k : {"/SMask", "/Mask", "/OC", "/Alternates", "/Metadata", "/StructParent"}) bild.entfernen(k);
  PdfUebertrag uebertrag(neu, roh);
  bild = uebertrag.kopie(bild);
  // The fourth entry of a colour space can be a stream: a palette, or the function that
  // eingebauteMaske appends. A stream has to be an object of its own in a PDF file, so it gets a
  // number here.
  if (PdfWert raum = bild["/ColorSpace"]; raum[3].istStrom()) {
    raum.listeAendern()[3] = PdfWert::verweis(neu.neu(raum[3]));
    bild.setzen("/ColorSpace", std::move(raum));
  }
  const int nummer = neu.neu(std::move(bild));
  // Object 3 is the page in the text above; its content does nothing but draw the picture.
  neu.setzen(3, "/Resources", PdfWert::aus("<< /XObject << /B " + std::to_string(nummer) + " 0 R >> >>"));
  neu.setzen(3, "/Contents", PdfWert::verweis(neu.neu(PdfWert::strom(PdfWert::dict(), Bytes(std::string("/B Do"))))));
  return neu.schreiben();
}

// The last filter of a chain tells the picture format: [/ASCII85Decode /JPXDecode] gives
// /JPXDecode.
std::string letzterFilter(const PdfObjekte& roh, const PdfWert& bild) {
  const PdfWert filter = roh.wert(bild, "/Filter");
  return filter.istListe() ? roh.aufloesen(filter[filter.size() - 1]).name() : filter.name();
}

// A process that can be ended reads pictures of these kinds first.
bool harmlos(const PdfObjekte& roh, const PdfWert& bild, const Bytes& datei, Bildgeduld& geduld) {
  constexpr int kuerzestens = 3;  // a sound one must be done by then
  const std::string filter = letzterFilter(roh, bild);
  if (filter != "/JBIG2Decode" && filter != "/JPXDecode") return true;
  // The multiplication comes before the shift: with 0, 1, 2 and 3 failures so far the value is 1,
  // 4, 16 and 64, and it stays at 64 after that.
  const bool gut = Zeichner::jetztZeichnen(datei, 1 << 2 * std::min(geduld.endlose, kuerzestens));
  // A success does not lower the count, so the strictness lasts as long as the caller keeps the
  // same Bildgeduld.
  geduld.endlose += !gut;
  return gut;
}

// Gives the colours as PDFium shows them, grey with one channel or RGB with three, without the
// masks that alleinstehend took away. Nothing comes back when the trial run fails or the page
// holds no picture that can be read.
std::optional<Bildpunkte> dekodiert(const PdfObjekte& roh, const PdfWert& bild, Bildgeduld& geduld) {
  const Bytes datei = alleinstehend(roh, bild);
  if (!harmlos(roh, bild, datei, geduld)) return {};
  const DokumentGriff dokument = dokumentOeffnen(datei);
  const SeitenGriff seite(FPDF_LoadPage(dokument.get(), 0));
  const FPDF_PAGEOBJECT objekt = seite ? FPDFPage_GetObject(seite.get(), 0) : nullptr;
  if (!objekt || FPDFPageObj_GetType(objekt) != FPDF_PAGEOBJ_IMAGE) return {};
  const BildGriff b(FPDFImageObj_GetBitmap(objekt));
  if (!b) return {};
  const int art = FPDFBitmap_GetFormat(b.get()), schritt = FPDFBitmap_GetStride(b.get());
  if (art == FPDFBitmap_Unknown) return {};
  // Bytes per pixel in PDFium's bitmap. The fourth byte, where there is one, is stepped over and
  // never copied.
  const size_t bytes = art == FPDFBitmap_Gray ? 1 : art == FPDFBitmap_BGR ? 3 : 4;
  Bildpunkte aus = leeresBild(FPDFBitmap_GetWidth(b.get()), FPDFBitmap_GetHeight(b.get()), bytes == 1 ? 1 : 3);
  for (int y = 0; y < aus.hoehe; ++y) {
    // Rows in the bitmap can be longer than their pixels, so each row is found by the stride.
    const auto* q = static_cast<const uint8_t*>(FPDFBitmap_GetBuffer(b.get())) + size_t(y) * size_t(schritt);
    uint8_t* z = aus.zeile(y);
    for (int x = 0; x < aus.breite; ++x, q += bytes) {
      // PDFium stores blue, green, red; we want red, green, blue. Grey has only the last of these
      // three copies.
      if (bytes > 1) {
        *z++ = q[2];
        *z++ = q[1];
      }
      *z++ = q[0];
    }
  }
  return aus;
}

// ---------------------------------------------------------------- our own decoding

// The picture's own samples, when its data can be undone without PDFium.
std::string eigeneDaten(const PdfObjekte& roh, const PdfWert& bild, const BildProben& p) {
  // What the dictionary promises in bytes. Zero or too much is refused before anything is decoded.
  const size_t laenge = p.zeile() * size_t(p.hoehe);
  if (laenge == 0 || laenge > GROESSTES) return {};
  const PdfInhalt inhalt = roh.dekodiert(bild, laenge + 1024);
  if (inhalt.bildfilter.empty()) {
    std::string daten(inhalt.bytes.text());
    if (daten.empty()) return {};
    // Data that is too short is filled up with zeros and data that is too long is cut, so that all
    // later access by row and column stays inside. A 10 by 10 grey picture with 90 bytes gets ten
    // more.
    daten.resize(laenge);
    return daten;
  }
  if (inhalt.bildfilter != "/DCTDecode" && inhalt.bildfilter != "/DCT") return {};
  const auto jpeg = jpegLesen(inhalt.bytes);
  // A JPEG whose own header contradicts the dictionary is not used, because rows would be read at
  // the wrong length. An empty result lets bildProben turn to PDFium.
  if (!jpeg || jpeg->breite != p.breite || jpeg->hoehe != p.hoehe || jpeg->kanaele != p.anteile) return {};
  return std::string(jpeg->pixel.begin(), jpeg->pixel.end());
}

bool istFax(const PdfObjekte& roh, const PdfWert& bild) {
  const std::string letzter = letzterFilter(roh, bild);
  return letzter == "/CCITTFaxDecode" || letzter == "/CCF" || letzter == "/JBIG2Decode";
}

// Two-coloured pictures keep their colour space, /Decode and /ImageMask: only the bits are asked for.
bool faxProben(const PdfObjekte& roh, PdfWert bild, BildProben& p, Bildgeduld& geduld) {
  // These go only from the copy that PDFium sees, so it returns the stored bits as black and
  // white. They remain in p.dict and still apply to the new samples; if PDFium applied them too,
  // they would count twice.
  for (const char* k : {"/Decode", "/ImageMask"}) bild.entfernen(k);
  bild.setzen("/ColorSpace", PdfWert::name("/DeviceGray"));
  bild.setzen("/BitsPerComponent", 1);
  const auto punkte = dekodiert(roh, bild, geduld);
  if (!punkte) return false;
  p.breite = punkte->breite;
  p.hoehe = punkte->hoehe;
  p.bits = p.anteile = 1;
  p.daten.assign(p.zeile() * size_t(p.hoehe), '\0');
  for (int y = 0; y < p.hoehe; ++y)
    for (int x = 0; x < p.breite; ++x)
      if (punkte->zeile(y)[x * punkte->kanaele] >= 128)
        p.daten[size_t(y) * p.zeile() + size_t(x) / 8] |= char(128 >> x % 8);
  if (!p.stanze) p.dict.setzen("/BitsPerComponent", 1);
  return true;
}

// In PDFium's colours: for JPEG 2000 and whatever else is unusual.
bool umgesetzteProben(const PdfObjekte& roh, PdfWert bild, BildProben& p, Bildgeduld& geduld) {
  // A stencil has no colours of its own, so converted colours cannot replace it.
  if (p.stanze) return false;
  const auto punkte = dekodiert(roh, bild, geduld);
  if (!punkte) return false;
  p.breite = punkte->breite;
  p.hoehe = punkte->hoehe;
  p.bits = 8;
  p.anteile = punkte->kanaele;
  p.daten.assign(punkte->pixel.begin(), punkte->pixel.end());
  // Read from the original picture, which still has /SMaskInData. Its transparency would be lost
  // otherwise, as the converted samples hold only colours.
  if (PdfWert maske = eingebauteMaske(roh, bild, geduld); !maske.istNull()) p.dict.setzen("/SMask", std::move(maske));
  // PDFium has already applied /Decode, and the transparency is now a mask of its own; keeping the
  // entries would apply them a second time.
  for (const char* k : {"/Decode", "/SMaskInData"}) p.dict.entfernen(k);
  if (roh.aufloesen(p.dict["/Mask"]).istListe()) p.dict.entfernen("/Mask");  // a colour key of the old samples
  p.dict.setzen("/ColorSpace", PdfWert::name(p.anteile == 1 ? "/DeviceGray" : "/DeviceRGB"));
  p.dict.setzen("/BitsPerComponent", 8);
  return true;
}

// ---------------------------------------------------------------- blackening

// Which bits stand for black: 1 in colour spaces that count ink.
bool schwarzIstVoll(const PdfObjekte& roh, const BildProben& p, bool maske) {
  // Only the first pair of /Decode is looked at. Grey without /Decode gives 0 for black, grey with
  // [1 0] gives 1; CMYK gives 1, and with a reversed /Decode 0. For masks the same reversal holds:
  // a stencil is filled with 0, or with 1 under [1 0].
  const PdfWert decode = roh.array(p.dict["/Decode"]);
  const bool verkehrt = decode.size() >= 2 && roh.zahl(decode[0]).value_or(0) > roh.zahl(decode[1]).value_or(1);
  const Farbraum raum = farbraum(roh, p.dict["/ColorSpace"]);
  bool voll = !p.stanze && (raum.anteile == 4 || raum.name == "/Separation" || raum.name == "/DeviceN");
  if (maske) voll = !p.stanze;  // a soft mask becomes opaque; a stencil paints where it is 0
  return voll != verkehrt;
}

void fuellen(BildProben& p, int x, int y, bool voll) {
  // A pixel is a run of bits that need not begin at a byte. With three values of 4 bits, pixel 1
  // covers bits 12 to 23: the lower half of byte 1 and all of byte 2.
  const size_t laenge = size_t(p.bits) * size_t(p.anteile), von = size_t(x) * laenge;
  char* zeile = p.daten.data() + size_t(y) * p.zeile();
  for (size_t bit = von; bit < von + laenge; ++bit) {
    const char maske = char(128 >> bit % 8);
    if (voll)
      zeile[bit / 8] |= maske;
    else
      zeile[bit / 8] &= char(~maske);
  }
}

// Copies one pixel bit by bit, since source and target can begin at different places in a byte, or
// share the same byte, whose other bits must survive.
void uebernehmen(BildProben& p, int vonX, int vonY, int x, int y) {
  const size_t laenge = size_t(p.bits) * size_t(p.anteile), von = size_t(vonX) * laenge, nach = size_t(x) * laenge;
  const char* quelle = p.daten.data() + size_t(vonY) * p.zeile();
  char* ziel = p.daten.data() + size_t(y) * p.zeile();
  for (size_t i = 0; i < laenge; ++i) {
    const char maske = char(128 >> (nach + i) % 8);
    if (quelle[(von + i) / 8] & char(128 >> (von + i) % 8))
      ziel[(nach + i) / 8] |= maske;
    else
      ziel[(nach + i) / 8] &= char(~maske);
  }
}

// The samples that a rectangle touches, however little of them; the ends are excluded.
struct Proben {
  int x0 = 0, x1 = 0, y0 = 0, y1 = 0;
  bool links = false, rechts = false, oben = false, unten = false;  // the samples at this edge lie partly outside
};

// Takes a rectangle of the unit square, whose y goes upwards, and gives columns and rows counted
// from the top left. With 100 columns, 0.123 to 0.5 is 12.3 to 50: x0 = 12, x1 = 50, and only the
// left edge is marked as partly outside. A rectangle beside the picture is clamped to an empty
// range; one that reaches past an edge does not mark that edge.
Proben beruehrte(const BildProben& p, const PdfRechteck& r) {
  constexpr double RUNDUNG = 1e-4;  // of a sample: rounding does not count as touching
  const auto grenze = [](double wert, int ende) { return int(std::clamp(wert, 0.0, double(ende))); };
  const double links = r.links * p.breite, rechts = r.rechts * p.breite, oben = (1 - r.oben) * p.hoehe,
               unten = (1 - r.unten) * p.hoehe;
  Proben aus{.x0 = grenze(std::floor(links + RUNDUNG), p.breite),
             .x1 = grenze(std::ceil(rechts - RUNDUNG), p.breite),
             .y0 = grenze(std::floor(oben + RUNDUNG), p.hoehe),
             .y1 = grenze(std::ceil(unten - RUNDUNG), p.hoehe)};
  aus.links = links - aus.x0 > RUNDUNG;
  aus.rechts = aus.x1 - rechts > RUNDUNG;
  aus.oben = oben - aus.y0 > RUNDUNG;
  aus.unten = aus.y1 - unten > RUNDUNG;
  return aus;
}

// True for pictures that stand upright or are turned by quarter turns, mirrored or not. Only then
// does a rectangle of the page stay an exact rectangle in the picture.
bool gerade(const PdfMatrix& m) {
  const auto null = [](double a, double b) { return std::fabs(a) < 1e-9 && std::fabs(b) < 1e-9; };
  return null(m.b, m.c) || null(m.a, m.d);
}

// Around a cover that is not black, the black samples below would show as a line: those that lie partly outside take
// the colour of their neighbours there. Only when all areas are black: neighbours may lie in another one.
void raenderAngleichen(BildProben& p, const Proben& r) {
  if (r.x0 >= r.x1 || r.y0 >= r.y1) return;
  // Columns go first and rows second, so a corner sample that lies outside on two sides ends up
  // with the colour above or below it.
  for (int y = r.y0; y < r.y1; ++y) {
    if (r.links && r.x0 > 0) uebernehmen(p, r.x0 - 1, y, r.x0, y);
    if (r.rechts && r.x1 < p.breite) uebernehmen(p, r.x1, y, r.x1 - 1, y);
  }
  for (int x = r.x0; x < r.x1; ++x) {
    if (r.oben && r.y0 > 0) uebernehmen(p, x, r.y0 - 1, x, r.y0);
    if (r.unten && r.y1 < p.hoehe) uebernehmen(p, x, r.y1, x, r.y1 - 1);
  }
}

// Which samples lie below the areas, row by row; nothing when none do.
std::vector<bool> verdeckte(const BildProben& p, const PdfMatrix& matrix, const PdfMatrix& zurueck,
                            const std::vector<PdfRechteck>& flaechen) {
  // Stays empty until the first hit; then it has one entry for each sample. ohne() relies on that
  // and takes an empty list as untouched.
  std::vector<bool> aus;
  if (p.breite == 1 && p.hoehe == 1) return aus;  // a plain colour: only its mask shows anything
  for (const PdfRechteck& f : flaechen) {
    const Proben r = beruehrte(p, zurueck.rahmen(f));
    for (int y = r.y0; y < r.y1; ++y) {
      for (int x = r.x0; x < r.x1; ++x) {
        const PdfRechteck punkt{double(x) / p.breite, 1 - double(y + 1) / p.hoehe, double(x + 1) / p.breite,
                                1 - double(y) / p.hoehe};
        // For a slanted picture the range comes from a bounding box and is too large. Each sample
        // is therefore carried back to the page and kept only if its own box meets the area.
        if (!gerade(matrix) && !matrix.rahmen(punkt).schneidet(f)) continue;
        aus.resize(size_t(p.breite) * size_t(p.hoehe));
        aus[size_t(y) * size_t(p.breite) + size_t(x)] = true;
      }
    }
  }
  return aus;
}

// Scans stay as small as they were.
std::optional<Bytes> jpegOhne(const PdfObjekte& roh, const PdfWert& verweis, const BildProben& p,
                              const std::vector<bool>& weg, bool voll) {
  const PdfWert bild = roh.aufloesen(verweis);
  const PdfInhalt inhalt = roh.dekodiert(bild, GROESSTES);
  // Works on the stored JPEG data itself, so the samples must still mean what that data means. If
  // bildProben had to convert the colours, colour space or /Decode differ and the caller blackens
  // the samples instead; the same goes for incomplete data or a /ColorTransform.
  if ((inhalt.bildfilter != "/DCTDecode" && inhalt.bildfilter != "/DCT") || !inhalt.ganz ||
      roh.dict(inhalt.bildparameter).hat("/ColorTransform") || bild["/ColorSpace"] != p.dict["/ColorSpace"] ||
      bild["/Decode"] != p.dict["/Decode"])
    return {};
  return jpegGeschwaerzt(inhalt.bytes, p.daten, weg, voll ? 255 : 0);
}

// Null means that the picture could not be read or its matrix has no inverse. The same reference
// back means that neither it nor its masks were hit, so callers can compare. Otherwise the result
// refers to a new object, and the old one is left as it was.
PdfWert ohne(PdfRoh& roh, const PdfWert& bild, const PdfMatrix& matrix, const std::vector<PdfRechteck>& flaechen,
             Bildgeduld& geduld, bool maske) {
  const std::optional<PdfMatrix> zurueck = matrix.umkehrung();
  std::optional<BildProben> p = zurueck ? bildProben(roh, bild, &geduld) : std::nullopt;
  if (!p) return {};
  const bool voll = schwarzIstVoll(roh, *p, maske);
  const std::vector<bool> weg = verdeckte(*p, matrix, *zurueck, flaechen);
  const std::optional<Bytes> jpeg = weg.empty() ? std::nullopt : jpegOhne(roh, bild, *p, weg, voll);
  if (!jpeg) {
    // The list runs row by row: with 100 columns, entry 250 is column 50 in row 2. An empty list
    // fills nothing.
    for (size_t i = 0; i < weg.size(); ++i)
      if (weg[i]) fuellen(*p, int(i % size_t(p->breite)), int(i / size_t(p->breite)), voll);
    // Has to wait until all areas are filled. Masks are left out, as a neighbour's value there
    // could make a covered sample transparent again.
    if (!weg.empty() && !maske && gerade(matrix))
      for (const PdfRechteck& f : flaechen) raenderAngleichen(*p, beruehrte(*p, zurueck->rahmen(f)));
  }
  bool masken = false;
  for (const char* schluessel : {"/SMask", "/Mask"}) {  // their shape can show the text as well
    PdfWert m = p->dict[schluessel];
    if (maske || !roh.aufloesen(m).istStrom()) continue;
    // A mask that stands directly in the dictionary gets a number first, so that it can be handed
    // on as a reference and compared with the result below.
    if (m.istStrom()) p->dict.setzen(schluessel, m = PdfWert::verweis(roh.neu(m)));
    PdfWert neu = ohne(roh, m, matrix, flaechen, geduld, true);
    if (neu == m) continue;
    masken = true;
    // A mask that cannot be read cannot be cleared either, so it is dropped and the picture is
    // shown without it.
    if (neu.istNull())
      p->dict.entfernen(schluessel);
    else
      p->dict.setzen(schluessel, std::move(neu));
  }
  // A changed mask alone also needs a new picture object, because the old dictionary points to the
  // old mask.
  if (weg.empty() && !masken) return bild;
  if (jpeg) {
    // bildProben took the filter out of the dictionary, and the data here is JPEG again.
    p->dict.setzen("/Filter", PdfWert::name("/DCTDecode"));
    return PdfWert::verweis(roh.neu(PdfWert::strom(std::move(p->dict), *jpeg)));
  }
  return PdfWert::verweis(roh.neu(bildStrom(std::move(*p))));
}

}  // namespace

// Without mitPdfium only data that we can undo ourselves is read. On success the dictionary
// describes the samples in daten and names no filter; nothing comes back for what is no stream,
// has no size or is too large.
std::optional<BildProben> bildProben(const PdfObjekte& roh, const PdfWert& verweis, Bildgeduld* mitPdfium) {
  const PdfWert bild = roh.aufloesen(verweis);
  if (!bild.istStrom()) return {};
  BildProben p;
  p.dict = bild.stromDict();
  p.breite = ganzeZahl(roh, p.dict, "/Width");
  p.hoehe = ganzeZahl(roh, p.dict, "/Height");
  p.stanze = roh.wert(p.dict, "/ImageMask").wahr();
  p.bits = p.stanze ? 1 : ganzeZahl(roh, p.dict, "/BitsPerComponent");
  p.anteile = p.stanze ? 1 : farbraum(roh, p.dict["/ColorSpace"]).anteile;
  if (p.breite == 0 || p.hoehe == 0 || size_t(p.breite) * size_t(p.hoehe) > GROESSTES / 4) return {};
  const std::string filter = roh.wert(p.dict, "/Filter").name();
  // JPEG data is read with 8 bits per value here, whatever the dictionary says.
  if (filter == "/DCTDecode" || filter == "/DCT") p.bits = 8;
  const bool fax = istFax(roh, bild);
  if (!fax && p.bits > 0 && p.bits <= 16) p.daten = eigeneDaten(roh, bild, p);
  // Fax pictures arrive here with no data, as the line above skips them, so they always need
  // PDFium.
  if (p.daten.empty() &&
      !(mitPdfium && (fax ? faxProben(roh, bild, p, *mitPdfium) : umgesetzteProben(roh, bild, p, *mitPdfium))))
    return {};
  // These describe the packed data or belong to the old object. A /DecodeParms left behind would
  // be applied to the newly packed samples.
  for (const char* k :
       {"/Filter", "/DecodeParms", "/Length", "/Alternates", "/Metadata", "/OPI", "/PieceInfo", "/StructParent"})
    p.dict.entfernen(k);
  // PDFium may have returned another size than the dictionary gave.
  p.dict.setzen("/Width", p.breite);
  p.dict.setzen("/Height", p.hoehe);
  if (!p.stanze) p.dict.setzen("/BitsPerComponent", p.bits);
  return p;
}

// Expects the dictionary as bildProben leaves it, with size and colours that fit the samples; only
// the filter is added here.
PdfWert bildStrom(BildProben p) {
  p.dict.setzen("/Filter", PdfWert::name("/FlateDecode"));
  return PdfWert::strom(std::move(p.dict), Bytes(flateSchreiben(p.daten, 4)));
}

std::optional<Bildpunkte> bildPunkte(const PdfObjekte& roh, const PdfWert& bild, Bildgeduld& geduld) {
  const PdfWert strom = roh.aufloesen(bild);
  // Goes through PDFium even for pictures that eigeneDaten could read, since finished colours are
  // wanted and not stored samples.
  return strom.istStrom() ? dekodiert(roh, strom, geduld) : std::nullopt;
}

// PDFium reads the last channel when a colour space of as many inks shows nothing but that one.
PdfWert eingebauteMaske(const PdfObjekte& roh, const PdfWert& verweis, Bildgeduld& geduld) {
  // Reads the transparency that a JPEG 2000 picture carries as its last channel and returns it as
  // a grey mask, or null if there is none. It swaps the colour space for one whose function yields
  // that channel alone, and lets dekodiert draw the picture with it.
  PdfWert bild = roh.aufloesen(verweis);
  if (roh.wert(bild, "/SMaskInData").ganz(0) <= 0 || letzterFilter(roh, bild) != "/JPXDecode") return {};
  const PdfInhalt daten = roh.dekodiert(bild, GROESSTES);
  constexpr size_t ANZAHL = 41;  // where the low byte of the number of channels stands behind the start mark
  // The two marks open the JPEG 2000 code stream. They are searched for because a file header may
  // come before them.
  const size_t anfang = daten.bytes.text().find("\xFF\x4F\xFF\x51");
  if (anfang == std::string_view::npos || anfang + ANZAHL >= daten.bytes.size()) return {};
  const int kanaele = static_cast<unsigned char>(daten.bytes.text()[anfang + ANZAHL]);
  // Two channels are grey and transparency, four are RGB and transparency. Other numbers are not
  // handled.
  if (kanaele != 2 && kanaele != 4) return {};
  std::string farben, bereich;
  for (int i = 0; i < kanaele; ++i) {
    farben += "/K" + std::to_string(i) + " ";
    bereich += "0 1 ";
  }
  // The roll brings the last channel to the bottom, and the pops remove what lies above it. With
  // four, k0 k1 k2 k3 becomes k3 k0 k1 k2, and after three pops k3 is left.
  const std::string rechnung =
      "{ " + std::to_string(kanaele) + " 1 roll" + (kanaele == 2 ? " pop }" : " pop pop pop }");
  PdfWert funktion = PdfWert::aus("<< /FunctionType 4 /Range [0 1] /Domain [" + bereich + "] >>");
  PdfWert raum = PdfWert::aus("[/DeviceN [" + farben + "] /DeviceGray]");
  raum.anfuegen(PdfWert::strom(std::move(funktion), Bytes(rechnung)));
  // Otherwise PDFium would treat the last channel as transparency or recalculate the values.
  for (const char* k : {"/SMaskInData", "/Decode"}) bild.entfernen(k);
  bild.setzen("/ColorSpace", std::move(raum));
  auto deckung = dekodiert(roh, bild, geduld);
  if (!deckung) return {};
  std::string proben;
  // All channels of the bitmap show the same grey, so the first one of each pixel is enough.
  for (size_t i = 0; i < deckung->pixel.size(); i += size_t(deckung->kanaele)) proben += char(deckung->pixel[i]);
  PdfWert dict = PdfWert::aus(
      "<< /Type /XObject /Subtype /Image /ColorSpace /DeviceGray /BitsPerComponent 8 /Filter /FlateDecode >>");
  dict.setzen("/Width", deckung->breite);
  dict.setzen("/Height", deckung->hoehe);
  return PdfWert::strom(std::move(dict), Bytes(flateSchreiben(proben, 4)));
}

// Makes an ordinary picture stream of one that stands inside the page content, so that the other
// functions can work on it. Short keys and names are written out, and named colour spaces are
// looked up in the resources of the content.
PdfWert ausInlinebild(const PdfObjekte& roh, const Inhaltsstrom& strom, const PdfBefehl& b) {
  static constexpr std::array<std::pair<std::string_view, std::string_view>, 9> SCHLUESSEL{
      {{"/BPC", "/BitsPerComponent"},
       {"/CS", "/ColorSpace"},
       {"/D", "/Decode"},
       {"/DP", "/DecodeParms"},
       {"/F", "/Filter"},
       {"/H", "/Height"},
       {"/IM", "/ImageMask"},
       {"/I", "/Interpolate"},
       {"/W", "/Width"}}};
  // Kept apart from the keys because /I means /Interpolate as a key and /Indexed as a value.
  static constexpr std::array<std::pair<std::string_view, std::string_view>, 11> NAMEN{{{"/G", "/DeviceGray"},
                                                                                        {"/RGB", "/DeviceRGB"},
                                                                                        {"/CMYK", "/DeviceCMYK"},
                                                                                        {"/I", "/Indexed"},
                                                                                        {"/AHx", "/ASCIIHexDecode"},
                                                                                        {"/A85", "/ASCII85Decode"},
                                                                                        {"/LZW", "/LZWDecode"},
                                                                                        {"/Fl", "/FlateDecode"},
                                                                                        {"/RL", "/RunLengthDecode"},
                                                                                        {"/CCF", "/CCITTFaxDecode"},
                                                                                        {"/DCT", "/DCTDecode"}}};
  const auto lang = [](const auto& tafel, std::string_view kurz) {
    // What is not in the table comes back unchanged, so names already written out pass through.
    const auto ort = std::ranges::find(tafel, kurz, [](const auto& e) { return e.first; });
    return std::string(ort == tafel.end() ? kurz : ort->second);
  };
  const auto ausgeschrieben = [&](PdfWert w) {
    if (w.istName()) return PdfWert::name(lang(NAMEN, w.name()));
    if (!w.istListe()) return w;
    // Lists matter for chains of filters and for colour spaces such as [/I /RGB ...]; only their
    // direct entries are replaced.
    for (PdfWert& teil : w.listeAendern())
      if (teil.istName()) teil = PdfWert::name(lang(NAMEN, teil.name()));
    return w;
  };
  PdfWert dict = PdfWert::aus("<< /Type /XObject /Subtype /Image >>");
  for (const auto& [kurz, wert] : b.werte.at(0).eintraege()) {
    const std::string schluessel = lang(SCHLUESSEL, kurz);
    PdfWert w = ausgeschrieben(wert);
    if (schluessel == "/ColorSpace" && w.istName())
      if (const PdfWert benannt = ressource(roh, strom, "/ColorSpace", w.name()); !benannt.istNull()) w = benannt;
    // The length is not carried over, as the data is cut out by its position in the content.
    if (schluessel != "/Length" && schluessel != "/L") dict.setzen(schluessel, std::move(w));
  }
  return PdfWert::strom(std::move(dict), Bytes(std::string(strom.text({b.datenVon, b.datenBis}))));
}

PdfWert bildOhne(PdfRoh& roh, const PdfWert& bild, const PdfMatrix& matrix, const std::vector<PdfRechteck>& flaechen,
                 Bildgeduld& geduld) {
  return ohne(roh, bild, matrix, flaechen, geduld, false);
}

}  // namespace ostrel
