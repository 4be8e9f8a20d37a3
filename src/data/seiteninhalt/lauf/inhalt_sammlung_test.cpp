// Real files, when OSTREL_PDFS names a folder of them: the content streams hold what PDFium paints.
#include <gtest/gtest.h>

#include <filesystem>
#include <iostream>

#include "data/pdfium/arbeit.h"
#include "data/pdfium/rohe_seite.h"
#include "data/pdfium/test_schreiben.h"
#include "data/seiteninhalt/lauf/inhalt_lauf.h"
#include "data/seiteninhalt/lauf/seiten_inhalt.h"
#include "engine/arbeiter.h"
#include "grund/fehler.h"

namespace ostrel {
namespace {

// As the save hands the pages to the content passes: put together and written by PDFium.
Bytes zusammengestellt(const Bytes& daten) {
  // An error while opening or writing, as with a damaged file, leaves through abwarten and reaches
  // jedeDatei, which then skips the file.
  const auto quelle = abwarten(PdfDocument::openData(daten));
  const auto neu = abwarten(PdfDocument::createNew());
  neu->setPages(quelle->pages());
  return abwarten(neu->encodePdf());
}

// Without OSTREL_PDFS the list is empty: the tests below then loop over nothing and pass.
std::vector<std::filesystem::path> sammlung() {
  const std::string zufall = "issue19634.pdf";  // Poppler gives its glyphs colours by chance
  std::vector<std::filesystem::path> dateien;
  if (const char* ordner = std::getenv("OSTREL_PDFS"))
    for (const auto& e : std::filesystem::directory_iterator(ordner))
      if (e.path().extension() == ".pdf" && e.path().filename() != zufall) dateien.push_back(e.path());
  // directory_iterator promises no order; sorting makes the reports of two runs comparable.
  std::ranges::sort(dateien);
  return dateien;
}

// Calls `f` with the name and the rewritten bytes of one file after the other.
template <class F>
void jedeDatei(F&& f) {
  for (const auto& datei : sammlung()) {
    Bytes pdf;
    // Only reading and rewriting are guarded here. What `f` throws is not caught, so that an error
    // in the code under test does not pass for a damaged file.
    try {
      pdf = zusammengestellt(dateiLesen(datei.string()));
    } catch (const std::exception&) {
      continue;  // damaged, or with a password
    }
    // Names the file in each failure that gtest reports while `f` runs.
    SCOPED_TRACE(datei.filename().string());
    f(datei.filename().string(), pdf);
  }
}

// To look at: OSTREL_KOPIEN names a folder for them.
void ablegen(const std::string& name, const Bytes& pdf) {
  // The folder has to exist already, since ofstream creates files but no folders.
  if (const char* ordner = std::getenv("OSTREL_KOPIEN")) std::ofstream(std::string(ordner) + "/" + name) << pdf.text();
}

// What the tests need to know of one page, copied out so that no PDFium handle leaves the worker.
// An empty `unpassend` means that the page fits; otherwise it holds the text to report.
struct Seitenblick {
  std::string unpassend{};
  std::vector<SeitenObjekt> objekte{};
  std::vector<PdfRechteck> anmerkungen{};
  int drehung = 0;
};
std::vector<Seitenblick> blick(const Bytes& pdf) {
  // The lambda refers to `pdf` of the caller, which lives long enough because abwarten returns
  // only when the work is done.
  return abwarten(BackgroundWorker::compute([&] {
    std::vector<Seitenblick> aus;
    std::vector<std::string> hinweise;
    InhaltLauf lauf(pdf, hinweise);
    for (int i = 0; i < lauf.seitenzahl(); ++i) {
      const Inhaltsseite s = lauf.seite(i);
      Seitenblick b{s.unpassend};
      // A page without a handle still gets its entry, with empty lists, so that places in the
      // result remain page indices.
      if (s.griff) {
        b.drehung = FPDFPage_GetRotation(s.griff.get());
        for (int j = 0; j < FPDFPage_GetAnnotCount(s.griff.get()); ++j)
          b.anmerkungen.push_back(
              rechteckLesen(AnmerkungsGriff(FPDFPage_GetAnnot(s.griff.get(), j)).get(), s.ursprung));
        for (int j = 0; j < FPDFPage_CountObjects(s.griff.get()); ++j) {
          float l = 0, u = 0, r = 0, o = 0;
          // Objects without bounds are left out, so a place in `objekte` can differ from PDFium's
          // index. That is why j is stored with each of them.
          if (!FPDFPageObj_GetBounds(s.objekt(j), &l, &u, &r, &o)) continue;
          // Counted from the origin of the page, as the painted images are: with an origin of (10,
          // 20), a left edge at 110 becomes 100.
          b.objekte.push_back(
              {j, PdfRechteck{l, u, r, o}.verschoben(-s.ursprung.x, -s.ursprung.y), FPDFPageObj_GetType(s.objekt(j))});
        }
      }
      aus.push_back(std::move(b));
    }
    return aus;
  }));
}

TEST(InhaltSammlung, ObjekteWieBeiPdfium) {
  int passend = 0;
  std::vector<std::string> andere;
  jedeDatei([&](const std::string& name, const Bytes& pdf) {
    const auto seiten = blick(pdf);
    for (size_t i = 0; i < seiten.size(); ++i) {
      if (seiten[i].unpassend.empty())
        ++passend;
      else
        andere.push_back(name + " " + std::to_string(i + 1) + ": " + seiten[i].unpassend);
    }
  });
  for (const std::string& a : andere) std::cout << a << "\n";
  std::cout << passend << " fit, " << andere.size() << " do not\n";
  // One page that does not fit is allowed for every 50 that do, rounded down: 49 fitting pages
  // allow none, 1000 allow 20.
  EXPECT_LE(andere.size(), passend / 50U);
}

// Notes in the order what is to happen to the object, and answers where the page may look different then.
using Eingriff = std::function<PdfRechteck(InhaltAuftrag&, int seite, const SeitenObjekt&, const Seitenblick&)>;

// One object of each page changes: Poppler must see no difference in any other place. (A few pixels change where it
// rounds the places of glyphs to quarters, or smooths the edges of a gradient that was cut.)
void andersNurDort(const char* was, const Eingriff& eingriff) {
  const char* wahl = std::getenv("OSTREL_OBJEKT");  // another tenth of the objects than the middle
  // From 0 to 10 the search begins inside the list. Text that is no number gives 0, the first
  // object.
  const size_t zehntel = wahl ? size_t(std::atoi(wahl)) : 5;
  int geprueft = 0;
  std::vector<std::string> beschaedigt;
  jedeDatei([&](const std::string& name, const Bytes& pdf) {
    const auto seiten = blick(pdf);
    InhaltAuftrag auftrag;
    // For each page that was changed, the area in which differences are allowed. Pages without an
    // entry are not compared.
    std::map<int, PdfRechteck> dort;
    for (size_t i = 0; i < seiten.size(); ++i) {
      const Seitenblick& s = seiten[i];
      // Turned pages are left out because the comparison below maps pixels to page coordinates
      // without any rotation.
      if (!s.unpassend.empty() || s.objekte.empty() || s.drehung != 0) continue;
      const auto gross = [](const SeitenObjekt& o) { return o.rahmen.breite() > 3 && o.rahmen.hoehe() > 3; };
      // Begins at the chosen tenth and takes the first object from there that is more than 3 wide
      // and high. With 21 objects and tenth 5 that is index 20 * 5 / 10 = 10; if none from there
      // on is large enough, the page is left as it is.
      const auto o =
          std::find_if(s.objekte.begin() + long((s.objekte.size() - 1) * zehntel / 10), s.objekte.end(), gross);
      // The call does two things: it enters the change in `auftrag` and returns the area for it.
      if (o != s.objekte.end()) dort[int(i)] = eingriff(auftrag, int(i), *o, s);
    }
    if (dort.empty()) return;
    std::vector<Bild> vorher, nachher;
    try {
      // Painting the old file stands in the same try, so a file that cannot be painted even before
      // the change is reported, too.
      vorher = gemalt(pdf);
      const InhaltErgebnis e = abwarten(seitenInhaltSchreiben(pdf, std::move(auftrag)));
      ablegen(was + ("-" + name), e.pdf);
      ablegen("alt-" + name, pdf);
      if (!e.hinweise.empty()) return;  // a page became a picture, which PDFium painted
      nachher = gemalt(e.pdf);
    } catch (const std::exception& fehler) {
      beschaedigt.push_back(name + ": " + fehler.what());
      return;
    }
    for (const auto& [i, r] : dort) {
      if (vorher.size() != nachher.size() || size_t(i) >= vorher.size()) continue;
      const Bild &a = vorher[size_t(i)], &b = nachher[size_t(i)];
      int neue = 0;
      // One pixel is one unit of the page, and rows run down while page coordinates run up: in an
      // image 842 high, the centre of row 0 lies at 841.5. Only pixels whose centre is outside of
      // the allowed area count.
      for (int y = 0; y < a.hoehe && a.breite == b.breite; ++y)
        for (int x = 0; x < a.breite; ++x) neue += !r.enthaelt({x + 0.5, a.hoehe - y - 0.5}) && anders(a, b, x, y);
      ++geprueft;
      // Up to 200 pixels are put down to rounding. A new width is reported by itself, since the
      // loop above counts nothing then.
      if (neue > 200 || a.breite != b.breite)
        beschaedigt.push_back(name + " " + std::to_string(i + 1) + ": " + std::to_string(neue) + " pixels");
    }
  });
  for (const std::string& b : beschaedigt) std::cout << b << "\n";
  std::cout << was << ": " << geprueft << " pages, " << beschaedigt.size() << " changed elsewhere\n";
  EXPECT_TRUE(beschaedigt.empty());
}

// Glyphs reach beyond the bounds that PDFium tells.
PdfRechteck umgebung(const PdfRechteck& r) { return r.erweitert(4 + 0.1 * r.hoehe()); }

TEST(InhaltSammlung, Loeschen) {
  andersNurDort("delete", [](InhaltAuftrag& a, int seite, const SeitenObjekt& o, const Seitenblick&) {
    // The index is PDFium's own, taken from blick, and not the place in the list of the page.
    a.objekte[seite] = {{.index = o.index, .loeschen = true}};
    return umgebung(o.rahmen);
  });
}

TEST(InhaltSammlung, Verschieben) {
  andersNurDort("move", [](InhaltAuftrag& a, int seite, const SeitenObjekt& o, const Seitenblick&) {
    a.objekte[seite] = {{.index = o.index, .dx = 7, .dy = 7}};
    // Both the place that was left and the new one may differ: an object from 100 to 120 allows
    // 100 to 127, before the margin of umgebung is added.
    return umgebung(o.rahmen.vereint(o.rahmen.verschoben(7, 7)));
  });
}

TEST(InhaltSammlung, Schwaerzen) {
  andersNurDort("redact", [](InhaltAuftrag& a, int seite, const SeitenObjekt& o, const Seitenblick& s) {
    const double b = o.rahmen.breite(), h = o.rahmen.hoehe();
    // The middle 30 percent of the width and 20 percent of the height: an object of 100 by 50 at
    // the origin is redacted from 35 to 65 and from 20 to 30. Thus the object is cut rather than
    // removed as a whole.
    const PdfRechteck mitte{o.rahmen.links + 0.35 * b, o.rahmen.unten + 0.4 * h, o.rahmen.links + 0.65 * b,
                            o.rahmen.unten + 0.6 * h};
    a.schwaerzung[seite] = {mitte};
    PdfRechteck dort = mitte.erweitert(4);
    for (const SeitenObjekt& t : s.objekte) {  // whole characters go, and PDFium knows them smaller than they are
      // The margin grows with the height of the text: bounds 10 high are widened by 4 + 4 = 8 on
      // their sides before they are tested against the area.
      const PdfRechteck umher = t.rahmen.erweitert(4 + 0.4 * t.rahmen.hoehe());
      if (t.typ == int(Malart::text) && umher.schneidet(mitte)) dort = dort.vereint(umher);
    }
    // An annotation that the area touches may change as a whole, so all of its rectangle is
    // allowed.
    for (const PdfRechteck& r : s.anmerkungen)
      if (r.schneidet(mitte)) dort = dort.vereint(r.erweitert(4));
    return dort;
  });
}

// Twice as large, and moved: what Poppler sees must be the old page at twice its resolution, annotations included.
TEST(InhaltSammlung, Groesse) {
  constexpr int DX = 20, DY = 30;
  int geprueft = 0;
  std::vector<std::string> beschaedigt;
  jedeDatei([&](const std::string& name, const Bytes& pdf) {
    if (name == "issue8565.pdf") return;  // Poppler does not scale a pattern inside of a pattern
    PdfRoh roh(pdf);
    const std::vector<PdfSeite> seiten = roh.seiten();
    if (seiten.empty()) return;
    std::map<int, SeitenGroesse> groesse;
    for (size_t i = 0; i < seiten.size(); ++i) {
      // The new size is derived from the visible box, as that is what gets painted.
      const PdfRechteck box = sichtbareBox(roh, seiten[i].dict);
      if (roh.wert(seiten[i].dict, "/Rotate").ganz(0) == 0 && !seiten[i].dict.hat("/UserUnit"))
        groesse[int(i)] = {2 * box.breite() + 2 * DX, 2 * box.hoehe() + 2 * DY, 2, DX, DY};
    }
    seitenMasseSchreiben(roh, {}, groesse);
    const Bytes neu = roh.schreiben();
    ablegen("resize-" + name, neu);
    // 144 dpi doubles the usual 72 of a PDF unit, so the old page already has the size that its
    // content must have on the new one.
    const std::vector<Bild> vorher = gemalt(pdf, "-r 144"), nachher = gemalt(neu);
    for (const auto& [i, g] : groesse) {
      if (size_t(i) >= vorher.size() || size_t(i) >= nachher.size()) continue;
      const Bild &a = vorher[size_t(i)], &b = nachher[size_t(i)];
      // The expected image begins white, so whatever shows up in the margins of the new page
      // counts as wrong.
      Bild soll{b.breite, b.hoehe, std::string(b.rgb.size(), '\xFF')};
      // The margins are equal above and below, so DY can be counted from the top here although
      // page coordinates begin at the bottom. Both limits keep the copy inside the new image.
      for (int y = 0; y < a.hoehe && y + DY < b.hoehe; ++y)
        for (int x = 0; x < a.breite && x + DX < b.breite; ++x)
          std::copy_n(a.pixel(x, y), 3, soll.rgb.begin() + (long(y + DY) * b.breite + x + DX) * 3);
      int falsche = 0;
      // Goes over the whole new page, margins included, and allows more difference in tone than
      // the default, because both images were smoothed at different scales.
      for (int y = 0; y < b.hoehe; ++y)
        for (int x = 0; x < b.breite; ++x) falsche += anders(soll, b, x, y, 70);
      ++geprueft;
      // The limit is higher than in andersNurDort, as here the whole page is drawn anew and each
      // edge may differ a little.
      if (falsche > 600)
        beschaedigt.push_back(name + " " + std::to_string(i + 1) + ": " + std::to_string(falsche) + " pixels");
    }
  });
  for (const std::string& b : beschaedigt) std::cout << b << "\n";
  std::cout << "resize: " << geprueft << " pages, " << beschaedigt.size() << " look different\n";
  EXPECT_TRUE(beschaedigt.empty());
}

// Pixels that are not what `farbe` makes of the old ones: tones may differ a little, because programs do not agree
// about CMYK.
void umgefaerbt(const char* was, const InhaltAuftrag& auftrag, const std::function<uint32_t(int, int, int)>& farbe) {
  constexpr int TOLERANZ = 70;
  int geprueft = 0;
  std::vector<std::string> beschaedigt;
  jedeDatei([&](const std::string& name, const Bytes& pdf) {
    if (blick(pdf).empty()) return;
    std::vector<Bild> vorher, nachher;
    try {
      // Annotations are hidden in both images, so that the comparison is about the content of the
      // page alone.
      vorher = gemalt(pdf, "-hide-annotations");
      // `auftrag` is copied for each file, since the next one needs it again.
      const Bytes neu = abwarten(seitenInhaltSchreiben(pdf, auftrag)).pdf;
      ablegen(was + ("-" + name), neu);
      ablegen("alt-" + name, pdf);
      nachher = gemalt(neu, "-hide-annotations");
    } catch (const std::exception& fehler) {
      beschaedigt.push_back(name + ": " + fehler.what());
      return;
    }
    for (size_t i = 0; i < vorher.size() && i < nachher.size(); ++i) {
      Bild& a = vorher[i];
      const Bild& b = nachher[i];
      // Turns the old image into the expected one in place, three bytes for each pixel.
      for (size_t p = 0; p < a.rgb.size(); p += 3) {
        // Through unsigned char, because a plain char may be signed and bright tones above 127
        // would become negative.
        const auto kanal = [&](size_t k) { return int(static_cast<unsigned char>(a.rgb[p + k])); };
        // All three channels are read before the first is overwritten, for each new one may depend
        // on all of the old.
        const uint32_t neu = farbe(kanal(0), kanal(1), kanal(2));
        // The shifts are 16, 8 and 0: 0x123456 gives 0x12, 0x34 and 0x56. What lies above these 24
        // bits, such as alpha, falls away.
        for (const size_t k : {0U, 1U, 2U}) a.rgb[p + k] = char(neu >> (16 - 8 * k));
      }
      int falsche = 0;
      for (int y = 0; y < a.hoehe && a.breite == b.breite; ++y)
        for (int x = 0; x < a.breite; ++x) falsche += anders(a, b, x, y, TOLERANZ);
      ++geprueft;
      if (falsche > 200 || a.breite != b.breite)
        beschaedigt.push_back(name + " " + std::to_string(i + 1) + ": " + std::to_string(falsche) + " pixels");
    }
  });
  for (const std::string& b : beschaedigt) std::cout << b << "\n";
  std::cout << was << ": " << geprueft << " pages, " << beschaedigt.size() << " with wrong colours\n";
  EXPECT_TRUE(beschaedigt.empty());
}

TEST(InhaltSammlung, Grau) {
  // The multiplication puts the one grey value into all three channels: 0x80 becomes 0x808080.
  umgefaerbt("grey", {.graustufen = true}, [](int r, int g, int b) { return uint32_t(grauwert(r, g, b)) * 0x010101U; });
}

TEST(InhaltSammlung, Einfaerben) {
  const Einfaerbung farben{.text = 0xFF900000, .hintergrund = 0xFFFFFFFF, .bilder = true};  // paper stays white
  // The expected tones come from the same Einfaerbung that the order carries, so test and pass
  // cannot drift apart in their settings.
  umgefaerbt("recolour", {.einfaerben = farben}, [&](int r, int g, int b) { return farben.farbeFuer(r, g, b); });
}

}  // namespace
}  // namespace ostrel
