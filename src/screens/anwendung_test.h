// The whole application in a window under test, with files in a folder of its own.
#pragma once
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <optional>
#include <string>
#include <vector>

#include "app/arbeitsbereich.h"
#include "data/dokument/pdf_bearbeitung.h"
#include "data/plattform/einstellungen.h"
#include "grund/datei.h"
#include "l10n/sprache.h"
#include "oberflaeche/treiber.h"
#include "screens/ostrel_app.h"
#include "screens/startseite.h"

namespace ostrel {

inline std::string pdf(int seiten) {
  std::string kinder, text = "%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n";
  for (int i = 0; i < seiten; ++i) {
    const std::string nr = std::to_string(i + 3);
    kinder += nr + " 0 R ";
    text += nr + " 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 400]>>endobj\n";
  }
  text += "2 0 obj<</Type/Pages/Count " + std::to_string(seiten) + "/Kids[" + kinder + "]>>endobj\n";
  return text + "trailer<</Root 1 0 R>>\n%%EOF\n";
}

struct Anwendung : testing::Test {
  std::filesystem::path ordner;
  std::optional<Treiber> t;
  Arbeitsbereich& a = Arbeitsbereich::instanz();

  void SetUp() override {
    char muster[] = "/tmp/screens_test.XXXXXX";
    ordner = mkdtemp(muster);
    std::filesystem::remove_all(datenOrdner());
    Einstellungen& e = Einstellungen::instanz();
    e.sitzung.clear();
    e.zuletzt.clear();
    e.tabTitel = "datei";
    e.sprache = "de";
    *e.stiftmodus = {};
    a.geschlossenePfade.clear();
    OstrelApp::vorbereiten();
    Sprache::einstellen("de");
  }
  void TearDown() override {
    t.reset();
    abwarten(Einstellungen::instanz().geschrieben());
    std::filesystem::remove_all(ordner);
  }

  std::string datei(const std::string& name, int seiten = 1) {
    std::ofstream(ordner / name) << pdf(seiten);
    return (ordner / name).string();
  }
  void starten(std::vector<std::string> argumente = {}) {
    OstrelApp::vorbereiten(argumente);
    Sprache::einstellen("de");
    t.emplace([argumente] { return Startseite(argumente); });
  }
  void oeffnen(const std::string& pfad) {
    t->dateiAntwort({pfad});
    t->taste("Strg+O");
    t->ruhe();
  }
  std::string namen() const {
    std::string aus;
    for (const Tab& tab : a.dokumente) aus += tab->bearbeitung->name + " ";
    return aus;
  }
  // Pictures for people, when OSTREL_BILDER names a folder.
  void bild(const std::string& name) {
    if (const char* ziel = std::getenv("OSTREL_BILDER")) t->bild(std::string(ziel) + "/" + name + ".png");
  }
  // Marks a document as edited.
  void aendern(size_t i) {
    a.dokumente[i]->bearbeitung->metadaten["Title"] = "neu";
    a.geaendert();
    t->ruhe();
  }
};

}  // namespace ostrel
