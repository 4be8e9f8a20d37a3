// Files that harm PDFium, beside a document with unsaved work.
#include <gtest/gtest.h>
#include <signal.h>

#include "data/dokument/test_dokument.h"
#include "engine/test_boese.h"
#include "engine/zeichner.h"

namespace ostrel {
namespace {

// As somebody does who scrolls through it, comments every page and saves.
Aufgabe<> durchsehen(Bytes pdf, std::shared_ptr<bool> fertig) {
  // A refusal counts as an end as well: `fertig` is set on both ways, otherwise the test would
  // wait forever. The flag is shared, so it lives as long as the coroutine needs it.
  try {
    const auto b = co_await PdfBearbeitung::oeffnen(pdf, "fremd.pdf");
    for (const PdfPagePtr& seite : b->seiten()) {
      co_await seite->render({.fullWidth = 600, .fullHeight = 800});
      co_await seite->loadText();
      co_await seite->loadLinks();
    }
    for (int i = 0; i < b->seitenzahl(); ++i) b->anmerkungHinzufuegen(i, testRechteck());
    co_await b->speichern();
  } catch (const std::exception&) {  // refused
  }
  *fertig = true;
}

TEST(Nachbarn, BearbeitetesLaesstSichJederzeitSpeichern) {
  // Static, so it outlasts this test and is set again at the end.
  Zeichner::rechnenHoechstens = 1000;
  auto dateien = boeseDateien();
  // Harm that begins on a later page, after a harmless one.
  const Testseite gut{"BT /F1 24 Tf 72 700 Td (A) Tj ET"};
  // The form lists object 8 as its own /X and draws it twice, so every level of nesting doubles
  // the work.
  dateien.emplace_back("a later page that draws itself",
                       testPdf({gut, {"/X Do", "/MediaBox [0 0 9 9] /Resources << /XObject << /X 8 0 R >> >>"}},
                               {strom("/X Do /X Do",
                                      "/Type /XObject /Subtype /Form /BBox [0 0 9 9] "
                                      "/Resources << /XObject << /X 8 0 R >> >>")}));
  // Object 5 is its own parent: looking upwards from the second page for an inherited MediaBox
  // never comes to a root. The first page finds it in object 2.
  dateien.emplace_back(
      "a later page whose parents never end",
      pdfAusObjekten(
          {"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Count 2 /Kids [3 0 R 4 0 R] /MediaBox [0 0 9 9] >>",
           "<< /Type /Page /Parent 2 0 R >>", "<< /Type /Page /Parent 5 0 R >>", "<< /Parent 5 0 R /Kids [4 0 R] >>"}));
  const auto b = geoeffnet(textSeiten(3));
  for (const auto& [was, pdf] : dateien) {
    SCOPED_TRACE(was);
    const auto fertig = std::make_shared<bool>(false);
    starten(durchsehen(pdf, fertig));
    // Each round adds another annotation, so every save has something new to write while the
    // harmful file is still being worked on.
    while (!*fertig) {
      b->anmerkungHinzufuegen(0, testRechteck());
      Bytes gespeichert;
      EXPECT_LT(msFuer([&] { gespeichert = abwarten(b->speichern()); }), 1000);
      EXPECT_GT(gespeichert.size(), 500u);
      Schleife::instanz().laufenBis([&] { return *fertig; }, 100);
    }
  }
  Zeichner::rechnenHoechstens = 10'000;
}

TEST(Nachbarn, BeendeteProzesseKostenNichts) {
  const auto b = geoeffnet(textSeiten(30));
  int bilder = 0;
  // Page and counter are parameters, not captures: the lambda is gone after this statement, but a
  // coroutine keeps its parameters.
  for (const PdfPagePtr& seite : b->seiten())
    starten([](PdfPagePtr s, int* bilder) -> Aufgabe<> {
      *bilder += (co_await s->render({.fullWidth = 900, .fullHeight = 1200})).has_value();
    }(seite, &bilder));
  for (int i = 0; i < 8; ++i) {
    // The processes die right before each save, which must still bring the new annotation into the
    // file.
    for (const int id : Zeichner::prozesse()) kill(id, SIGKILL);
    b->anmerkungHinzufuegen(i, testRechteck());
    const auto wieder = geoeffnet(abwarten(b->speichern()));
    EXPECT_EQ((*wieder->stand())[size_t(i)]->anmerkungen.size(), 1u);
  }
  // The pictures asked for before the kills must all arrive in the end.
  Schleife::instanz().laufenBis([&] { return bilder == 30; }, 20000);
  EXPECT_EQ(bilder, 30);
}

}  // namespace
}  // namespace ostrel
