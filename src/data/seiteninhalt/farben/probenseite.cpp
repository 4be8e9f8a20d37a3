/*
 * Finds out how parts of another PDF look by putting them into a tiny PDF of one page and letting
 * PDFium load it. `Probenseite` builds that page: resources are added first, then `laden` writes
 * and opens the file, and `gemalt` renders what was loaded. `Farbrechner` uses it for colours:
 * `rgb` takes known ones from `_bekannt`, works out device colours by arithmetic where it can, and
 * hands the rest in one batch to `malen`, which reads the fill colours back without rendering.
 */
#include "data/seiteninhalt/farben/probenseite.h"

#include <algorithm>
#include <cmath>

#include "data/pdf_roh/inhalt/inhalt_umbau.h"

namespace ostrel {

namespace {

// Streams must be objects of their own.
PdfWert ohneEigeneStroeme(PdfRoh& roh, PdfWert wert) {
  // Inner values come first, so a stream is stored only when the streams within it are references
  // already. A stream at the very top is returned as it is and left to the caller.
  const auto teil = [&roh](PdfWert w) {
    w = ohneEigeneStroeme(roh, std::move(w));
    return w.istStrom() ? PdfWert::verweis(roh.neu(std::move(w))) : w;
  };
  if (wert.istListe()) {
    for (PdfWert& w : wert.listeAendern()) w = teil(std::move(w));
  } else {
    // A copy, because `setzen` changes the entries during the loop.
    const std::vector<PdfWert::Eintrag> eintraege = wert.eintraege();
    for (const auto& [schluessel, w] : eintraege)
      if (w.istListe() || w.istDict() || w.istStrom()) wert.setzen(schluessel, teil(w));
  }
  return wert;
}

// From parts of 1.
uint32_t rgbAus(double r, double g, double b) {
  const auto kanal = [](double wert) { return uint32_t(std::lround(std::clamp(wert, 0.0, 1.0) * 255)); };
  return kanal(r) << 16 | kanal(g) << 8 | kanal(b);
}

// Empty means that PDFium must be asked.
std::optional<uint32_t> geraetefarbe(const Farbrechner::Frage& f) {
  const std::vector<double>& w = f.werte;
  // Black ink alone is the black of printed text, though PDFium shows it as dark brown.
  if (f.raum.istName("/DeviceCMYK") && (w.empty() || (w.size() == 4 && w[0] == 0 && w[1] == 0 && w[2] == 0))) {
    // `0 0 0 0.8 k` gives 0.2, which is 51 in each channel.
    const double grau = w.empty() ? 0 : 1 - w[3];
    return rgbAus(grau, grau, grau);
  }
  if (f.raum.istName("/DeviceGray") && w.size() <= 1) {
    const double grau = w.empty() ? 0 : w[0];
    return rgbAus(grau, grau, grau);
  }
  if (!f.raum.istName("/DeviceRGB")) return {};
  return w.size() == 3 ? rgbAus(w[0], w[1], w[2]) : 0;
}

// PDFium takes black where a colour space is chosen without a colour: spot colours begin with all ink, tables with
// their first entry.
std::vector<double> anfangswerte(const PdfObjekte& quelle, const PdfWert& raum) {
  const std::string art = quelle.aufloesen(raum[0]).name();
  if (art == "/Separation") return {1};
  if (art == "/Indexed") return {0};
  // A DeviceN space needs one 1 for each colourant it names. Other kinds give an empty list, and
  // `malen` then sets no colour after choosing the space.
  return std::vector<double>(art == "/DeviceN" ? quelle.array(raum[1]).size() : 0, 1.0);
}

}  // namespace

// Object 3 is the page; `ressource` and `laden` change it by that number.
Probenseite::Probenseite(const PdfObjekte& quelle, int breite, int hoehe)
    : _breite(breite),
      _hoehe(hoehe),
      _roh(Bytes("%PDF-1.7\n1 0 obj\n<< /Type /Catalog /Pages 2 0 R >>\nendobj\n2 0 obj\n<< /Type /Pages /Kids [3 0 R] "
                 "/Count 1 >>\nendobj\n3 0 obj\n<< /Type /Page /Parent 2 0 R /Resources << >> /MediaBox [0 0 " +
                 std::to_string(breite) + " " + std::to_string(hoehe) +
                 "] >>\nendobj\ntrailer\n<< /Size 4 /Root 1 0 R >>\n%%EOF\n")),
      _uebertrag(_roh, quelle) {}

// Entries are added to those already there, so several calls build up one page. They count only
// when made before `laden`, which writes the file out.
void Probenseite::ressource(const char* art, const std::string& name, const PdfWert& wert) {
  PdfWert neu = ohneEigeneStroeme(_roh, _uebertrag.kopie(wert));
  PdfWert alle = _roh.objekt(3)["/Resources"], liste = alle[art];
  liste.setzen(name, neu.istStrom() ? PdfWert::verweis(_roh.neu(std::move(neu))) : std::move(neu));
  alle.setzen(art, std::move(liste));
  _roh.setzen(3, "/Resources", std::move(alle));
}

FPDF_PAGE Probenseite::laden(std::string inhalt) {
  _roh.setzen(3, "/Contents", PdfWert::verweis(_roh.neu(PdfWert::strom(PdfWert::dict(), Bytes(std::move(inhalt))))));
  _datei = _roh.schreiben();
  _dokument = dokumentOeffnen(_datei);
  _seite.reset(FPDF_LoadPage(_dokument.get(), 0));
  return _seite.get();
}

Bildpunkte Probenseite::gemalt() {
  Bildpunkte aus = leeresBild(_breite, _hoehe, 3);
  const BildGriff bild(FPDFBitmap_Create(_breite, _hoehe, 0));
  if (!bild || !_seite) return aus;
  FPDFBitmap_FillRect(bild.get(), 0, 0, _breite, _hoehe, 0xFFFFFFFF);
  FPDF_RenderPageBitmap(bild.get(), _seite.get(), 0, 0, _breite, _hoehe, 0, 0);
  const auto* zeilen = static_cast<const uint8_t*>(FPDFBitmap_GetBuffer(bild.get()));
  for (int y = 0; y < _hoehe; ++y) {
    const uint8_t* q = zeilen + size_t(y) * size_t(FPDFBitmap_GetStride(bild.get()));
    uint8_t* z = aus.zeile(y);
    // PDFium's pixels are blue, green, red and an unused byte; three are turned round and the
    // fourth is skipped.
    for (int x = 0; x < _breite; ++x, q += 4, z += 3) std::reverse_copy(q, q + 3, z);
  }
  return aus;
}

std::vector<uint32_t> Farbrechner::rgb(const std::vector<Frage>& fragen) {
  std::vector<std::string> schluessel;
  std::vector<size_t> offen;
  for (const Frage& f : fragen) {
    std::string& s = schluessel.emplace_back(pdfWertText(f.raum));
    for (const double w : f.werte) s += " " + inhaltZahl(w);
    // The 0 entered here makes a second equal question wait for the same answer, and it remains as
    // black when PDFium gives none.
    const auto [ort, neu] = _bekannt.try_emplace(s, 0);
    if (!neu) continue;
    if (const auto farbe = geraetefarbe(f))
      ort->second = *farbe;
    else
      offen.push_back(schluessel.size() - 1);
  }
  if (!offen.empty()) malen(fragen, schluessel, offen);
  std::vector<uint32_t> aus;
  aus.reserve(fragen.size());
  for (const std::string& s : schluessel) aus.push_back(_bekannt[s]);
  return aus;
}

// PDFium paints a rectangle in each of them.
void Farbrechner::malen(const std::vector<Frage>& fragen, const std::vector<std::string>& schluessel,
                        const std::vector<size_t>& offen) {
  Probenseite seite(_quelle, 1, 1);
  std::map<std::string, std::string> raeume;
  std::string inhalt;
  for (const size_t i : offen) {
    const Frage& f = fragen[i];
    std::string& name = raeume[pdfWertText(f.raum)];
    if (name.empty()) {
      name = f.raum.istName() ? f.raum.name() : "/R" + std::to_string(raeume.size());
      if (!f.raum.istName()) seite.ressource("/ColorSpace", name, f.raum);
    }
    inhalt += name + " cs";
    const std::vector<double> werte = f.werte.empty() ? anfangswerte(_quelle, f.raum) : f.werte;
    for (const double w : werte) inhalt += " " + inhaltZahl(w);
    // A Separation space without values becomes `/R1 cs 1 sc 0 0 1 1 re f`.
    inhalt += werte.empty() ? " 0 0 1 1 re f\n" : " sc 0 0 1 1 re f\n";
  }
  const FPDF_PAGE geladen = seite.laden(std::move(inhalt));
  // Each open question drew one rectangle, so object i answers `offen[i]`.
  for (size_t i = 0; geladen && i < offen.size(); ++i) {
    unsigned r = 0, g = 0, b = 0, a = 0;
    const FPDF_PAGEOBJECT objekt = FPDFPage_GetObject(geladen, int(i));
    if (objekt && FPDFPageObj_GetFillColor(objekt, &r, &g, &b, &a))
      _bekannt[schluessel[offen[i]]] = r << 16 | g << 8 | b;
  }
}

}  // namespace ostrel
