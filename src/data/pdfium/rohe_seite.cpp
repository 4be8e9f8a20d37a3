/*
 * Turns entries of page and annotation dictionaries into rectangles, lines, numbers and texts,
 * following references through the `PdfObjekte` it is given. Positions in annotations are shifted
 * by `ursprung`, so that they count from the corner that `seitenUrsprung` takes from the visible
 * box. `punkteLesen` is the base for ink, markup and callout pointers alike. Broken entries raise
 * no error here: a number that cannot be read counts as 0, and a rectangle without exactly four
 * entries is empty.
 */
#include "data/pdfium/rohe_seite.h"

#include <algorithm>
#include <array>

#include "data/pdf_roh/datei/pdf_datei.h"
#include "data/pdf_roh/datei/pdf_sammeln.h"
#include "engine/dokument.h"
#include "grund/text.h"
#include "grund/xml.h"

namespace ostrel {
namespace {

PdfRechteck rechteck(const PdfObjekte& roh, const PdfWert& wert) {
  const PdfWert liste = roh.array(wert);
  if (liste.size() != 4) return {};
  const auto zahl = [&](int i) { return roh.zahl(liste[i]).value_or(0); };
  return PdfRechteck::ausPunkten(PdfPunkt{zahl(0), zahl(1)}, PdfPunkt{zahl(2), zahl(3)});
}

// In the order of PDFium's numbers, from 1.
constexpr std::array<std::string_view, 28> subtypen = {
    "/Text",        "/Link",      "/FreeText",       "/Line",     "/Square",    "/Circle",    "/Polygon",
    "/PolyLine",    "/Highlight", "/Underline",      "/Squiggly", "/StrikeOut", "/Stamp",     "/Caret",
    "/Ink",         "/Popup",     "/FileAttachment", "/Sound",    "/Movie",     "/Widget",    "/Screen",
    "/PrinterMark", "/TrapNet",   "/Watermark",      "/3D",       "/RichMedia", "/XFAWidget", "/Redact"};

bool leer(const PdfRechteck& r) { return r.breite() <= 0 || r.hoehe() <= 0; }

}  // namespace

// A file that was handed in is returned as it is; otherwise the document's bytes are parsed with
// its password, and a runtime error while doing so becomes null.
std::shared_ptr<const PdfDatei> dateiVon(const PdfDocumentUse& nutzung, std::shared_ptr<const PdfDatei> datei) {
  if (datei) return datei;
  try {
    return std::make_shared<const PdfDatei>(nutzung.native->data, nutzung.native->password);
  } catch (const std::runtime_error&) {
    return nullptr;
  }
}

PdfRechteck sichtbareBox(const PdfObjekte& roh, const PdfWert& seite) {
  PdfRechteck blatt = rechteck(roh, seite["/MediaBox"]);
  // US Letter in points, for pages whose /MediaBox is missing or has no area.
  if (leer(blatt)) blatt = {0, 0, 612, 792};
  const PdfRechteck sichtbar = rechteck(roh, seite["/CropBox"]);
  if (leer(sichtbar)) return blatt;
  // The crop box counts only within the sheet: [50 50 700 700] on a sheet of 600 by 800 leaves [50
  // 50 600 700]. One that lies wholly outside leaves an empty box.
  return blatt.schneidet(sichtbar) ? gemeinsam(blatt, sichtbar) : PdfRechteck();
}

PdfPunkt seitenUrsprung(const PdfObjekte& roh, const PdfWert& seite) {
  const PdfRechteck box = sichtbareBox(roh, seite);
  return {box.links, box.unten};
}

void druckboxenAendern(const PdfObjekte& roh, PdfWert& seite, const std::function<PdfRechteck(PdfRechteck)>& neu) {
  for (const char* k : {"/TrimBox", "/BleedBox", "/ArtBox"}) {
    if (!seite.hat(k)) continue;
    const PdfRechteck r = neu(rechteck(roh, seite[k]));
    if (leer(r))
      seite.entfernen(k);
    else
      seite.setzen(k, PdfWert::liste({r.links, r.unten, r.rechts, r.oben}));
  }
}

PdfRechteck rechteckLesen(const PdfObjekte& roh, const PdfWert& annotation, PdfPunkt ursprung) {
  return rechteck(roh, annotation["/Rect"]).verschoben(-ursprung.x, -ursprung.y);
}

Linienzug punkteLesen(const PdfObjekte& roh, const PdfWert& liste, PdfPunkt ursprung) {
  Linienzug aus;
  const PdfWert zahlen = roh.array(liste);
  // Numbers go in pairs; a last one without a partner is dropped, so five numbers give two points.
  for (size_t i = 0; i + 1 < zahlen.size(); i += 2)
    aus.push_back(PdfPunkt{roh.zahl(zahlen[i]).value_or(0), roh.zahl(zahlen[i + 1]).value_or(0)} - ursprung);
  return aus;
}

std::vector<Linienzug> gezeichneteLinien(const PdfObjekte& roh, const PdfWert& annotation, PdfPunkt ursprung) {
  std::vector<Linienzug> aus;
  const PdfWert striche = roh.array(annotation["/InkList"]);
  for (size_t i = 0; i < striche.size(); ++i) aus.push_back(punkteLesen(roh, striche[i], ursprung));
  for (const char* eintrag : {"/L", "/Vertices"}) aus.push_back(punkteLesen(roh, annotation[eintrag], ursprung));
  // Has to come before the closing of polygons, which takes the first point of each line.
  std::erase_if(aus, [](const Linienzug& l) { return l.empty(); });
  // /Vertices does not repeat the start, so the closing side is added here.
  if (annotation["/Subtype"].name() == "/Polygon")
    for (Linienzug& l : aus) l.push_back(l.front());
  return aus;
}

// 0 is no cloud, 1 a cloud of intensity up to 1 or without one, 2 anything stronger, such as 1.5.
int wolkenrand(const PdfObjekte& roh, const PdfWert& annotation) {
  const PdfWert wolken = roh.dict(annotation["/BE"]);
  return !roh.wert(wolken, "/S").istName("/C") ? 0 : roh.zahl(wolken["/I"]).value_or(1) > 1 ? 2 : 1;
}

std::vector<double> strichmusterLesen(const PdfObjekte& roh, const PdfWert& annotation) {
  const PdfWert stil = roh.dict(annotation["/BS"]);
  const bool gestrichelt = roh.wert(stil, "/S").istName("/D");
  std::vector<double> aus;
  // /BS wins over /Border, whose fourth entry holds the dashes and is asked only when there is no
  // /BS. A /BS of another style than /D gives no dashes.
  if (stil.istNull() || gestrichelt)
    aus = zahlenAus(roh, stil.istNull() ? roh.array(annotation["/Border"])[3] : stil["/D"]);
  if (aus.empty() && gestrichelt) aus = {3};
  // A single number is dash and gap at once: [3] becomes 3, 3.
  if (aus.size() == 1) aus.push_back(aus[0]);
  return aus;
}

std::vector<PdfRechteck> markierteZeilen(const PdfObjekte& roh, const PdfWert& annotation, PdfPunkt ursprung) {
  const Linienzug ecken = punkteLesen(roh, annotation["/QuadPoints"], ursprung);
  std::vector<PdfRechteck> aus;
  // Four points make one line of text. The box around them does not depend on the order in which a
  // program wrote the corners.
  for (size_t i = 0; i + 3 < ecken.size(); i += 4)
    aus.push_back(PdfRechteck::ausPunkten({ecken[i], ecken[i + 1], ecken[i + 2], ecken[i + 3]}));
  return aus;
}

PdfRechteck kastenLesen(const PdfObjekte& roh, const PdfWert& annotation, PdfPunkt ursprung) {
  const PdfRechteck r = rechteckLesen(roh, annotation, ursprung);
  const std::vector<double> d = zahlenAus(roh, annotation["/RD"]);
  if (d.size() != 4) return r;
  // Insets that would leave no area are ignored in favour of the whole /Rect.
  const auto innen = [&](double unten, double oben) {
    const PdfRechteck k{r.links + d[0], r.unten + unten, r.rechts - d[2], r.oben - oben};
    return leer(k) ? r : k;
  };
  // Both readings of the second and fourth inset. In a /Rect from 0 to 100 with /RD [0 30 0 10],
  // the box reaches from 30 to 90 or from 10 to 70; a pointer ending at height 10 is 20 away from
  // the first and touches the second, which wins. Without a pointer, or at equal distance, the
  // first stays.
  const PdfRechteck kasten = innen(d[1], d[3]), anders = innen(d[3], d[1]);
  const Linienzug zeiger = punkteLesen(roh, annotation["/CL"], ursprung);
  const auto weit = [&](const PdfRechteck& k) { return abstand(zeiger.back(), k.naechster(zeiger.back())); };
  return !zeiger.empty() && weit(anders) < weit(kasten) ? anders : kasten;
}

// The place in the list plus one: /Highlight is the ninth entry and gives 9.
int subtypVon(const PdfWert& name) {
  const auto stelle = std::ranges::find(subtypen, name.name());
  return stelle == subtypen.end() ? 0 : int(stelle - subtypen.begin()) + 1;
}

std::string textLesen(const PdfObjekte& roh, const PdfWert& dict, std::string_view schluessel) {
  const PdfWert wert = roh.wert(dict, schluessel);
  return wert.istName() ? pdfNamenText(wert.name()) : wert.text();
}

std::string kommentartext(const PdfObjekte& roh, const PdfWert& annotation) {
  std::string text = mitZeilenenden(textLesen(roh, annotation, "/Contents"));
  return text.empty() ? xmlReinerText(formatierterText(roh, annotation)) : text;
}

// /RC may be a text or a stream; a stream that cannot be decoded gives an empty text.
std::string formatierterText(const PdfObjekte& roh, const PdfWert& annotation) {
  const PdfWert rc = roh.wert(annotation, "/RC");
  return rc.istStrom() ? pdfBytesText(roh.stromDaten(rc).value_or(Bytes()).text()) : rc.text();
}

std::string mitZeilenenden(std::string text) {
  if (text.find('\r') == std::string::npos) return text;
  // The pairs go first: otherwise "\r\n" would become two line ends.
  return ersetzt(ersetzt(text, "\r\n", "\n"), "\r", "\n");
}

}  // namespace ostrel
