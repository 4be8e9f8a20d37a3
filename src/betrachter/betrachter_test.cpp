// The viewer in the real window: what it shows, and what the pointer and the keys do.
#include "betrachter/betrachter.h"

#include <gtest/gtest.h>

#include <cmath>

#include "betrachter/laufbalken.h"
#include "betrachter/textsuche.h"
#include "engine/test_pdf.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/treiber.h"

namespace ostrel {
namespace {

std::string zeile(double x, double y, const std::string& text, int groesse = 12) {
  return "BT /F1 " + std::to_string(groesse) + " Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + text +
         ") Tj ET\n";
}

std::shared_ptr<PdfDocument> dokument(const std::vector<Testseite>& seiten) {
  return abwarten(PdfDocument::openData(testPdf(seiten)));
}

std::vector<Testseite> gewoehnliche(int anzahl) {
  std::vector<Testseite> aus;
  for (int i = 0; i < anzahl; ++i)
    aus.push_back({zeile(72, 720, "Seite " + std::to_string(i + 1)) + zeile(72, 700, "zweite Zeile")});
  return aus;
}

struct Eingaben {
  BetrachterArt art;
};
struct Schirm : ZustandMit<Eingaben> {
  static inline Schirm* jetzt = nullptr;
  BetrachterArt art;
  void start() override { art = ein().art, jetzt = this; }
  void ende() override { jetzt = nullptr; }
  Knoten bauen() override { return Betrachter(art).als("betrachter").voll(); }
};

class BetrachterTest : public testing::Test {
 protected:
  void zeigen(BetrachterArt art, int b = 800, int h = 600) {
    s = art.steuerung;
    t = std::make_unique<Treiber>([art] { return teil<Schirm>({art}); }, b, h);
    t->ruhe();
  }
  void aendern(const std::function<void(BetrachterArt&)>& f) {
    Schirm::jetzt->neuBauen([&] { f(Schirm::jetzt->art); });
    t->ruhe();
  }
  Punkt ort(int seite, double x, double y) { return *s.fensterPunkt({seite, {x, y}}); }

  BetrachterSteuerung s;
  std::unique_ptr<Treiber> t;
};

TEST_F(BetrachterTest, Bilder) {
  zeigen({.dokument = dokument(gewoehnliche(3))});
  t->bild("/tmp/w/leser/a.png");
}

}  // namespace
}  // namespace ostrel
