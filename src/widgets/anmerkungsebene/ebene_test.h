// An editor's pages in a real window, for tests of the annotation layer: drawn on and typed into by pointer and keys.
#pragma once
#include <gtest/gtest.h>

#include <optional>
#include <string>

#include "data/plattform/einstellungen.h"
#include "engine/test_pdf.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/treiber.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/kern/anzeige_dokument.h"

namespace ostrel {

// Collects the layers of all the editor's parts into one viewer, in the order of the parts, with
// pages, look and turn read from the editor on each build.
class Blattwerk : public ZustandMit<EditorPtr> {
  Knoten bauen() override {
    const EditorPtr& e = ein();
    BetrachterArt b{.steuerung = e->betrachter,
                    .seiten = e->anzeige->seiten(),
                    .aussehen = e->anzeige->aussehen(),
                    .drehung = e->ansicht.drehung};
    for (const auto& t : e->teile())
      for (const auto& ebene : t->ebenen()) b.ebenen.push_back(ebene);
    return Betrachter(std::move(b)).als("betrachter").voll();
  }
};

// The helpers take PDF points on the page in seite, so a test calls zeigen before it works on
// another page.
struct AufSeiten : testing::Test {
  EditorPtr e;
  std::optional<Treiber> t;
  std::shared_ptr<AnmerkungsSteuerung> st;
  std::shared_ptr<AnmerkungsEbene> ebene;
  int seite = 0;

  // Plain, cropped, and cropped and turned pages with a few lines of text.
  static Bytes blaetter() {
    const std::string text = "BT /F1 14 Tf 120 560 Td 18 TL (Erste Zeile zum Markieren) Tj T* (Zweite Zeile) Tj ET";
    // The crop box measures 510 - 60 = 450 by 690 - 80 = 610, like the plain page, but its corner
    // is not the origin: text at (120, 560) starts 60 and 480 from that corner.
    const std::string beschnitt = "/MediaBox [-20 -30 700 900] /CropBox [60 80 510 690]";
    return testPdf({{text, "/MediaBox [0 0 450 610]"}, {text, beschnitt}, {text, beschnitt + " /Rotate 90"}});
  }

  void SetUp() override {
    Sprache::einstellen("de");
    // The settings are one shared instance, so what an earlier test left there is overwritten
    // before the editor opens.
    Einstellungen::instanz().autor = "Ada";
    *Einstellungen::instanz().stiftmodus = {};
    oeffnen(blaetter());
  }
  // Runs when e is already set. An override must still include an AnmerkungsTeil, since oeffnen
  // fetches st and ebene from it.
  virtual std::vector<std::shared_ptr<EditorTeil>> teile() { return {std::make_shared<AnmerkungsTeil>(e)}; }
  virtual Knoten fenster() { return teil<Blattwerk>(e); }
  void oeffnen(const Bytes& pdf) {
    // A test may open a second document: the window goes before the editor it shows is ended.
    t.reset();
    if (e) e->enden();
    e = std::make_shared<EditorKontext>(abwarten(PdfBearbeitung::oeffnen(pdf, "blaetter.pdf")), nullptr);
    e->beginnen(teile(), [] { allesNeuBauen(); });
    st = e->gewiss<AnmerkungsTeil>()->steuerung;
    ebene = e->gewiss<AnmerkungsTeil>()->ebene;
    t.emplace([this] { return fenster(); }, 900, 800);
    t->ruhe();
    zeigen(0);
  }
  void TearDown() override {
    t.reset();
    e->enden();
    st.reset();
    ebene.reset();
    e.reset();
  }

  void zeigen(int index) {
    seite = index;
    e->betrachter.gehZuSeite(index, SeitenLage::ganz, 0);
    scharf();
  }
  void scharf() {
    t->warteBis([&] { return e->betrachter.scharf(); });
    t->ruhe();
  }
  const std::vector<AnmerkungPtr>& da() const { return e->eintrag(seite)->anmerkungen; }
  // The point must have a place in the window, as the optional is dereferenced unchecked.
  Punkt ort(PdfPunkt p) const { return *e->betrachter.fensterPunkt({seite, {p.x, p.y}}); }
  void ziehe(PdfPunkt a, PdfPunkt b, unsigned mods = 0) { t->zieheVon(ort(a), ort(b), true, mods); }
  void tippe(PdfPunkt p, unsigned mods = 0) { t->tippeBei(ort(p), 1, mods); }
  void doppelt(PdfPunkt p) { t->doppelTippeBei(ort(p)); }
  void schwebe(PdfPunkt p) { t->schwebeBei(ort(p)); }
  // Writes a picture only if BILDER names a folder; otherwise it does nothing.
  void bild(const std::string& name) {
    if (const char* ordner = std::getenv("BILDER")) t->bild(std::string(ordner) + "/" + name + ".png");
  }
};

}  // namespace ostrel
