#include "data/seiteninhalt/lauf/inhalt_abgleich.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "data/pdf_roh/formular/feld_bilder.h"

namespace ostrel {

namespace {

constexpr double GENAU = 0.5;  // points: PDFium counts in floats, and widths in whole numbers

class Vergleich {
 public:
  std::string grund{};

  void seite(const Inhaltsstrom& strom, FPDF_PAGE s) {
    alle(strom, std::max(0, FPDFPage_CountObjects(s)), [s](int i) { return FPDFPage_GetObject(s, i); });
  }

 private:
  void merken(double weg, const char* was) {
    if (grund.empty() && !(weg <= GENAU)) grund = was;
  }

  template <class F>
  void alle(const Inhaltsstrom& strom, int anzahl, F&& objekt) {
    if (anzahl != int(strom.objekte.size())) {
      grund = "Anzahl " + std::to_string(anzahl) + " statt " + std::to_string(strom.objekte.size());
      return;
    }
    for (int i = 0; i < anzahl && grund.empty(); ++i) {
      const Malobjekt& o = strom.objekte[size_t(i)];
      const FPDF_PAGEOBJECT p = objekt(i);
      if (FPDFPageObj_GetType(p) != int(o.art)) {
        grund = "Art " + std::to_string(FPDFPageObj_GetType(p)) + " statt " + o.befehl.name;
        return;
      }
      vergleichen(o, p);
    }
  }

  void vergleichen(const Malobjekt& o, FPDF_PAGEOBJECT p) {
    const PdfMatrix m = matrixVon(p);
    switch (o.art) {
      case Malart::text:
        return text(o, m);
      case Malart::pfad:
        return pfad(o, m, p);
      case Malart::bild:
        return merken(abweichung(o.matrix, m), "Bild");
      case Malart::verlauf:  // PDFium measures meshes; nothing of them is taken from here
        return;
      case Malart::formular:
        merken(abweichung(o.matrix, m), "Formular");
        alle(*o.kinder, std::max(0, FPDFFormObj_CountObjects(p)),
             [p](int i) { return FPDFFormObj_GetObject(p, static_cast<unsigned long>(i)); });
    }
  }

  void text(const Malobjekt& o, const PdfMatrix& m) {
    const double drehung = std::max({std::fabs(m.a - o.matrix.a), std::fabs(m.b - o.matrix.b),
                                     std::fabs(m.c - o.matrix.c), std::fabs(m.d - o.matrix.d)});
    merken(drehung * std::fabs(o.grad), "Textmatrix");
    merken(abstand({m.e, m.f}, {o.matrix.e, o.matrix.f}), "Textort");
  }

  void pfad(const Malobjekt& o, const PdfMatrix& m, FPDF_PAGEOBJECT p) {
    const int anzahl = FPDFPath_CountSegments(p);
    if (anzahl != int(o.punkte.size())) {
      grund = "Pfadpunkte " + std::to_string(anzahl) + " statt " + std::to_string(o.punkte.size());
      return;
    }
    // Beginning, middle and end tell whether it is the same path.
    for (const int i : {0, anzahl / 2, anzahl - 1}) {
      float x = 0, y = 0;
      if (i < 0 || !FPDFPathSegment_GetPoint(FPDFPath_GetPathSegment(p, i), &x, &y)) continue;
      const PfadPunkt& q = o.punkte[size_t(i)];
      merken(abstand(m.punkt(x, y), o.matrix.punkt(q.x, q.y)), "Pfad");
    }
  }

  static double abweichung(const PdfMatrix& a, const PdfMatrix& b) {
    double d = 0;
    for (const PdfPunkt p : {PdfPunkt{0, 0}, PdfPunkt{1, 0}, PdfPunkt{0, 1}, PdfPunkt{1, 1}})
      d = std::max(d, abstand(a.punkt(p), b.punkt(p)));
    return d;
  }
};

}  // namespace

std::string unterschied(const Inhaltsstrom& strom, FPDF_PAGE seite) {
  Vergleich v;
  v.seite(strom, seite);
  return v.grund;
}

namespace {
// The one of the 14 standard fonts that is closest.
std::string standardname(const std::string& grundname) {
  const auto hat = [&](std::string_view t) { return grundname.find(t) != std::string::npos; };
  const bool fett = hat("Bold") || hat("bold"), kursiv = hat("Italic") || hat("Oblique");
  std::string name = hat("Courier") ? "Courier" : hat("Times") || hat("Serif") ? "Times" : "Helvetica";
  const char* schraeg = name == "Times" ? "Italic" : "Oblique";
  if (fett || kursiv)
    name += std::string("-") + (fett ? "Bold" : "") + (kursiv ? schraeg : "");
  else if (name == "Times")
    name = "Times-Roman";
  if (hat("Symbol")) name = "Symbol";
  if (hat("Dingbats")) name = "ZapfDingbats";
  return name;
}
}  // namespace

double standardbreite(const std::string& grundname, unsigned code) {
  // PDFium knows the 14 standard fonts by heart, under any document.
  static const DokumentGriff dokument(FPDF_CreateNewDocument());
  static std::map<std::string, SchriftGriff> schriften;
  const std::string name = standardname(grundname);
  SchriftGriff& schrift = schriften[name];
  if (!schrift) schrift.reset(FPDFText_LoadStandardFont(dokument.get(), name.c_str()));
  float breite = 0;
  FPDFFont_GetGlyphWidth(schrift.get(), uint32_t(winAnsiUnicode(static_cast<unsigned char>(code))), 1000, &breite);
  return breite;
}

std::array<double, 256> standardbreiten(const std::string& grundname, const std::string& kodierung) {
  constexpr size_t GEMERKTE = 64;
  static std::map<std::pair<std::string, std::string>, std::array<double, 256>> bekannt;
  const std::pair schluessel(standardname(grundname), kodierung);
  if (const auto ort = bekannt.find(schluessel); ort != bekannt.end()) return ort->second;
  std::string inhalt;  // each code with a letter behind it, whose place tells its width
  for (size_t c = 0; c < 256; ++c) {
    constexpr std::string_view hex = "0123456789ABCDEF";
    inhalt += std::string("BT /F 1000 Tf <") + hex[c / 16] + hex[c % 16] + "> Tj (A) Tj ET ";
  }
  const std::string pdf =
      "%PDF-1.7\n1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj\n2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 >> "
      "endobj\n3 0 obj << /Type /Page /Parent 2 0 R /MediaBox [0 0 1000 1000] /Contents 4 0 R /Resources << /Font << "
      "/F << /Type /Font /Subtype /Type1 /BaseFont /" +
      schluessel.first + (kodierung.empty() ? "" : " /Encoding " + kodierung) +
      " >> >> >> >> endobj\n4 0 obj << /Length " + std::to_string(inhalt.size()) + " >> stream\n" + inhalt +
      "\nendstream endobj\ntrailer << /Root 1 0 R >>\n%%EOF\n";
  std::array<double, 256> aus{};
  const DokumentGriff dokument(FPDF_LoadMemDocument64(pdf.data(), pdf.size(), nullptr));
  const SeitenGriff seite(dokument ? FPDF_LoadPage(dokument.get(), 0) : nullptr);
  if (seite && FPDFPage_CountObjects(seite.get()) == 512)
    for (int c = 0; c < 256; ++c) aus[size_t(c)] = matrixVon(FPDFPage_GetObject(seite.get(), 2 * c + 1)).e;
  if (bekannt.size() >= GEMERKTE) bekannt.clear();
  return bekannt[schluessel] = aus;
}

PdfMatrix matrixVon(FPDF_PAGEOBJECT objekt) {
  FS_MATRIX m;
  if (!FPDFPageObj_GetMatrix(objekt, &m)) return {};
  return {m.a, m.b, m.c, m.d, m.e, m.f};
}

}  // namespace ostrel
