// Signing as a person does it, in a real window; pdfsig judges the file.
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>
#include <fstream>

#include "app/arbeitsbereich.h"
#include "data/signatur/signatur_vorbereiten.h"
#include "data/signatur/signaturen.h"
#include "grund/datei.h"
#include "widgets/anmerkungsebene/ebene_test.h"
#include "widgets/ausgabe/speicher_befehle.h"
#include "widgets/schutz/signatur_befehle.h"
#include "widgets/schutz/signieren_dialog.h"

using namespace ostrel;

namespace {

// Starts every test with an open document that also lies on disk, in a folder of its own. The
// process number in its name keeps test programs running side by side apart.
struct Signieren : AufSeiten {
  std::string ordner = testing::TempDir() + "signieren_" + std::to_string(getpid());

  std::vector<std::shared_ptr<EditorTeil>> teile() override {
    return {std::make_shared<AnmerkungsTeil>(e), std::make_shared<SpeicherBefehle>(e),
            std::make_shared<SignaturBefehle>(e)};
  }
  void SetUp() override {
    AufSeiten::SetUp();
    std::filesystem::create_directories(ordner);
    // The file has to exist before dateiMerken is called. Tests that later change the file or the
    // path call it again for the same reason.
    dateiSicherErsetzen(ordner + "/Vertrag.pdf", blaetter());
    e->bearbeitung->pfad = ordner + "/Vertrag.pdf";
    abwarten(e->bearbeitung->dateiMerken());
  }
  void TearDown() override {
    // Goes over a copy, as removing changes the list itself. The workspace is a single instance,
    // so tabs left open would turn up in the next test.
    for (const Tab& tab : std::vector(Arbeitsbereich::instanz().dokumente)) Arbeitsbereich::instanz().entfernen(tab);
    AufSeiten::TearDown();
    std::filesystem::remove_all(ordner);
  }

  // Creates an ID through the dialog and tries a wrong repetition on the way: "gehei" against
  // "geheim" has to show an error and leave the dialog open.
  void idErstellen() {
    t->tippe("id_neu");
    t->tippe("id_name");
    t->schreibe(" Lovelace");  // after the author's name
    t->tippe("id_kennwort");
    t->schreibe("geheim");
    t->tippe("id_kennwort2");
    t->schreibe("gehei");
    t->tippe("id_erstellen");
    EXPECT_TRUE(t->da("id_fehler"));
    // The cursor is still in the second password field, so this one letter completes "gehei" to
    // "geheim".
    t->schreibe("m");
    t->tippe("id_erstellen");
    EXPECT_TRUE(t->warteBis([&] { return !t->da("id_erstellen"); }));
  }
  // Returns what pdfsig prints, at most 10000 bytes of it. Its errors are included, so a failed
  // test shows them. Certificates are not validated, since nobody vouches for an ID made in a
  // test.
  std::string urteil(const std::string& datei) {
    FILE* rohr = popen(("pdfsig -nocert '" + datei + "' 2>&1").c_str(), "r");
    std::string aus(10000, '\0');
    aus.resize(fread(aus.data(), 1, aus.size(), rohr));
    pclose(rohr);
    return aus;
  }
};

}  // namespace

TEST_F(Signieren, SichtbarAufAllenSeiten) {
  ASSERT_TRUE(e->befehlen("signieren"));
  t->ruhe();
  // Without an ID the dialog opens, but signing is not possible.
  EXPECT_FALSE(t->aktiv("signieren_ok"));
  EXPECT_TRUE(t->da("kein_zertifikat"));
  idErstellen();
  t->tippe("signatur_zusatz");
  t->schreibe("Geschäftsführerin");
  t->tippe("signatur_aussteller");
  t->tippe("signieren_ok");
  t->ruhe();
  const Rechteck r = t->ort("betrachter");
  // Draws the place of the signature from the middle of the view, 200 wide and 70 high. Only after
  // that is the question about further pages answered.
  t->zieheVon({r.x + r.b / 2 - 100, r.y + r.h / 2}, {r.x + r.b / 2 + 100, r.y + r.h / 2 + 70});
  t->tippe("=Alle Seiten (1 bis 3)");
  // The answer has to be ready before the tap that leads to the file dialog.
  t->dateiAntwort({ordner + "/fertig.pdf"});
  t->tippe("weiter");
  ASSERT_TRUE(t->warteBis([&] { return !e->beschaeftigt(); }));
  EXPECT_TRUE(t->da("=Signiert von Ada Lovelace und gespeichert"));
  // The signed file has to begin with the unchanged bytes of the original: signing appends and
  // rewrites nothing.
  EXPECT_TRUE(dateiLesen(ordner + "/fertig.pdf").text().starts_with(dateiLesen(ordner + "/Vertrag.pdf").text()));
  const std::string u = urteil(ordner + "/fertig.pdf");
  EXPECT_NE(u.find("Signature is Valid"), std::string::npos) << u;
  const auto& tabs = Arbeitsbereich::instanz().dokumente;
  ASSERT_EQ(tabs.size(), 1U);
  EXPECT_EQ(tabs[0]->bearbeitung->name, "fertig.pdf");
  struct stat st;
  ASSERT_EQ(stat((datenOrdner() + "/signaturstil.json").c_str(), &st), 0);
  // The stored defaults can hold a handwritten signature, so nobody but the owner may read or
  // write them.
  EXPECT_EQ(st.st_mode & 0777, 0600U);
}

TEST_F(Signieren, ProfileMerkenSichDasAussehen) {
  // Takes the place of drawing by hand: a single stroke through three points, available at once.
  handschriftWaehlen = []() -> Aufgabe<std::optional<Unterschrift>> {
    co_return Unterschrift{{{{0, 0}, {0.5, 1}, {1, 0}}}, 3, {}};
  };
  ASSERT_TRUE(e->befehlen("signieren"));
  t->ruhe();
  t->tippe("signatur_grafik/unterschrift");
  EXPECT_TRUE(t->gewaehlt("signatur_grafik/unterschrift"));
  t->tippe("signatur_name");
  t->schreibe("Ада");
  t->tippe("signatur_profil_speichern");
  // With no profile chosen, the displayed name is suggested as the title.
  EXPECT_EQ(t->text("signatur_profil_titel"), "Ада");
  t->taste("Enter");
  // Changes made after saving must not reach the profile, and after cancelling they must not
  // become defaults either.
  t->tippe("signatur_grafik/keine");
  t->tippe("signatur_datum");
  t->tippe("abbrechen");
  ASSERT_TRUE(e->befehlen("signieren"));
  t->ruhe();
  // The dialog starts with its default again, neither with the handwriting nor with "keine".
  EXPECT_TRUE(t->gewaehlt("signatur_grafik/name"));
  t->tippe("signatur_profil");
  t->tippe("=Ада");
  EXPECT_TRUE(t->gewaehlt("signatur_grafik/unterschrift"));
  EXPECT_EQ(t->text("signatur_name"), "Ада");
  t->schwebe("signatur_vorschau");
  t->tippe("signatur_profil_loeschen");
  // That was the only profile, so there is nothing left to choose from.
  EXPECT_FALSE(t->aktiv("signatur_profil"));
  t->tippe("abbrechen");
  // The function is global and would otherwise stay in place for the tests that follow.
  handschriftWaehlen = nullptr;
}

// Over the document's own file: its tab goes on with the signed one. The same ID signs again without its password.
TEST_F(Signieren, UeberDieEigeneDateiUndGeprueft) {
  Arbeitsbereich& a = Arbeitsbereich::instanz();
  const Bytes andere = testPdf({{"", "/MediaBox [0 0 100 100]"}});
  a.hinzufuegen({{}, e->bearbeitung});
  // The second tab has a path of its own, so that a target can be tried which is open elsewhere.
  a.hinzufuegen({{}, abwarten(PdfBearbeitung::oeffnen(andere, "offen.pdf", ordner + "/offen.pdf"))});
  dateiSicherErsetzen(ordner + "/offen.pdf", andere);
  const auto signieren = [&](const std::string& ziel) {
    ASSERT_TRUE(e->befehlen("signieren"));
    t->ruhe();
    // The ID is made just once: the second call finds it stored, as may the first after another
    // test.
    if (t->da("kein_zertifikat")) idErstellen();
    // Turned off, as an invisible signature needs no place on the page and the file dialog comes
    // straight away.
    t->tippe("signatur_sichtbar");
    t->dateiAntwort({ordner + ziel});
    t->tippe("signieren_ok");
    t->tippe("=Ersetzen");
    ASSERT_TRUE(t->warteBis([&] { return !e->beschaeftigt(); }));
  };
  signieren("/offen.pdf");
  EXPECT_TRUE(t->da("=offen.pdf ist in einem anderen Tab geöffnet"));
  // The refused target has to be left untouched, even though replacing it was confirmed.
  EXPECT_EQ(dateiLesen(ordner + "/offen.pdf"), andere);
  signieren("/Vertrag.pdf");
  ASSERT_EQ(a.dokumente.size(), 2U);
  // The tab now holds a newly opened document, no longer the one that was signed, but in the same
  // place and under the same path.
  EXPECT_NE(a.dokumente[0]->bearbeitung, e->bearbeitung);
  EXPECT_EQ(a.dokumente[0]->bearbeitung->pfad, ordner + "/Vertrag.pdf");

  ASSERT_TRUE(e->befehlen("signaturen"));
  ASSERT_TRUE(t->warteBis([&] { return t->da("signatur_0"); }));
  const std::string befund = t->text("signatur_0");
  for (const char* wort : {"Ada Lovelace", "Signatur gültig (PAdES)", "Vertrauen auf diesem Gerät nicht geprüft"})
    EXPECT_NE(befund.find(wort), std::string::npos) << befund;
  // The word is part of both messages about later changes, so neither of them may appear.
  EXPECT_EQ(befund.find("geändert"), std::string::npos);
}

// Nothing can be appended to a file without its table of objects. What the dialog remembers cannot be written, either.
TEST_F(Signieren, BeschaedigteDateiOhneMerkbareVorgaben) {
  std::string kaputt(blaetter().text());
  // Cuts the file off at its last table of objects. The trailer added below names the root, but no
  // table.
  kaputt.resize(kaputt.rfind("xref\n0 "));
  dateiSicherErsetzen(ordner + "/Vertrag.pdf", Bytes(kaputt + "trailer << /Root 1 0 R >>"));
  abwarten(e->bearbeitung->dateiMerken());
  const std::string vorgaben = datenOrdner() + "/signaturstil.json";
  std::filesystem::remove(vorgaben);
  // A folder in the place of the settings file makes writing it fail. Signing has to succeed all
  // the same.
  std::filesystem::create_directories(vorgaben);
  ASSERT_TRUE(e->befehlen("signieren"));
  t->ruhe();
  if (t->da("kein_zertifikat")) idErstellen();
  t->tippe("signatur_sichtbar");
  t->dateiAntwort({ordner + "/fertig.pdf"});
  t->tippe("signieren_ok");
  ASSERT_TRUE(t->warteBis([&] { return !e->beschaeftigt(); }));
  // Removed again, so that later tests can store their defaults.
  std::filesystem::remove_all(vorgaben);
  const std::string u = urteil(ordner + "/fertig.pdf");
  EXPECT_NE(u.find("Signature is Valid"), std::string::npos) << u;
  // The result has to be sound again, which merely appending to the damaged file could not
  // achieve.
  EXPECT_FALSE(PdfDatei(dateiLesen(ordner + "/fertig.pdf")).beschaedigt());
}

TEST_F(Signieren, EinFalschesKennwortFragtMitAllemAnderenNochEinmal) {
  ASSERT_TRUE(e->befehlen("signieren"));
  t->ruhe();
  if (t->da("kein_zertifikat")) idErstellen();
  t->tippe("signatur_sichtbar");
  // A remembered password hides the field, so it has to be opened first. The field then takes the
  // cursor by itself, which is why the test types without tapping it.
  if (t->da("pfx_kennwort_aendern")) t->tippe("pfx_kennwort_aendern");
  t->schreibe("falsch");
  t->tippe("signieren_ok");
  // The dialog coming back with its password field is the sign that the attempt has failed.
  ASSERT_TRUE(t->warteBis([&] { return !e->beschaeftigt() && t->da("pfx_kennwort"); }));
  EXPECT_NE(t->text("meldung_text").find("Kennwort falsch"), std::string::npos);
  // Was turned off before the failed attempt and has to come back that way.
  EXPECT_FALSE(t->gewaehlt("signatur_sichtbar"));
  t->schreibe("geheim");
  t->dateiAntwort({ordner + "/fertig.pdf"});
  t->tippe("signieren_ok");
  ASSERT_TRUE(t->warteBis([&] { return !e->beschaeftigt() && dateiDa(ordner + "/fertig.pdf"); }));
}

TEST_F(Signieren, UngespeichertesBrichtFruehereNicht) {
  const Kennwort kennwort("geheim");
  // Signs directly with the functions of the data layer: what matters here is the bytes, not the
  // dialog.
  const Pfx id = Pfx::lesen(digitaleIdErstellen("Ada", "", "", kennwort, jetzt()), kennwort);
  const auto signiert = [&](const Bytes& pdf) {
    const SignaturVorbereitung v(pdf, {.rechteck = PdfRechteck{20, 20, 200, 80}, .weitereSeiten = {1, 2}});
    // The preparation settles which bytes are signed, and the finished signature is then put into
    // that same preparation. Another one would have other bytes.
    return v.einsetzen(cmsSignieren(v.zuSignieren(), id, true));
  };
  oeffnen(signiert(blaetter()));
  e->aendern([&] {
    e->bearbeitung->anmerkungHinzufuegen(
        0, neueAnmerkung({.art = AnmerkungsArt::rechteck, .punkte = {{50, 50}, {90, 90}}, .breite = 2}));
  });
  // Saving has to keep the signed bytes in place and append the new rectangle, or the first
  // signature would no longer be valid.
  const Bytes zweimal = signiert(abwarten(e->bearbeitung->speichern()));
  const auto alle = signaturenFinden(zweimal);
  ASSERT_EQ(alle.size(), 2U);
  for (const GefundeneSignatur& s : alle) EXPECT_TRUE(signaturPruefen(s, zweimal).gueltig);
  // The rectangle and the second signature follow the first, so it no longer reaches the end of
  // the file, yet it stays valid.
  EXPECT_FALSE(alle[0].bisZumEnde);
  EXPECT_TRUE(alle[1].bisZumEnde);
}

// Some programs draw no signature while a form asks for new pictures of its fields, and leave totals empty: these are
// signed as one sees them. The second signature comes into a document that lets only forms change: nobody is asked for
// further pages.
TEST_F(Signieren, InFormularenZuSehenUndNachDemZertifizierenAufEinerSeite) {
  // hoehe is the tens digit of the position: "1" gives the rectangle [10 10 200 19], "2" the one
  // from 20 to 29, so the fields do not overlap.
  const auto textfeld = [](const std::string& hoehe, const std::string& rest) {
    return "<< /Type /Annot /Subtype /Widget /FT /Tx /F 4 /Rect [10 " + hoehe + "0 200 " + hoehe + "9] " + rest + " >>";
  };
  // The sum field has no value, just a script that adds the number field twice: 1200 + 1200 =
  // 2400. That total has to be visible after signing.
  const Bytes formular = testPdf(
      {{"", "/MediaBox [0 0 300 400] /Annots [8 0 R 9 0 R 10 0 R]"}, {"", "/MediaBox [0 0 300 400]"}},
      {textfeld("1", "/T (Name) /V (Ausgefuellt)"), textfeld("2", "/T (Zahl) /V (1200)"),
       textfeld("3",
                "/T (Summe) /AA << /C << /S /JavaScript /JS (AFSimple_Calculate(\"SUM\", [\"Zahl\", \"Zahl\"]);) >> "
                ">>")},
      "/AcroForm << /Fields [8 0 R 9 0 R 10 0 R] /DA (/F1 12 Tf 0 g) /DR << /Font << /F1 3 0 R >> >> /NeedAppearances "
      "true >>");
  const std::string datei = ordner + "/formular.pdf", zweimal = ordner + "/zweimal.pdf";
  // Used for both signatures. The first certifies and is asked about further pages; the second
  // comes into the certified document, where that question must not appear.
  const auto signieren = [&](bool zertifizieren) {
    ASSERT_TRUE(e->befehlen("signieren"));
    t->ruhe();
    if (t->da("kein_zertifikat")) idErstellen();
    if (zertifizieren) t->tippe("signatur_zertifizieren");
    t->dateiAntwort({zertifizieren ? datei : zweimal});
    t->tippe("signieren_ok");
    t->ruhe();
    const Rechteck r = t->ort("betrachter");
    t->zieheVon({r.x + r.b / 2 - 100, r.y + r.h / 2}, {r.x + r.b / 2 + 100, r.y + r.h / 2 + 70});
    t->ruhe();
    EXPECT_EQ(t->da("weiter"), zertifizieren);
    if (zertifizieren) t->tippe("weiter");
    ASSERT_TRUE(t->warteBis([&] { return !e->beschaeftigt(); }));
  };
  // Reads the first page as text, so it finds what a viewer would draw there and not merely what
  // the fields hold.
  const auto texte = [&] {
    FILE* rohr = popen(("pdftotext -f 1 -l 1 '" + datei + "' - 2>&1").c_str(), "r");
    std::string aus(10000, '\0');
    aus.resize(fread(aus.data(), 1, aus.size(), rohr));
    pclose(rohr);
    return aus;
  };
  const std::string leer = ordner + "/leer.pdf";
  std::ofstream(leer, std::ios::binary) << formular.text();
  oeffnen(formular);
  e->bearbeitung->pfad = leer;
  abwarten(e->bearbeitung->dateiMerken());
  signieren(true);
  // The value filled in, the name in the signature and the calculated total all have to be drawn.
  for (const char* da : {"Ausgefuellt", "Lovelace", "2400"}) EXPECT_NE(texte().find(da), std::string::npos) << texte();
  // Goes on with the signed file from disk, so that the second signature really meets a certified
  // document.
  oeffnen(dateiLesen(datei));
  e->bearbeitung->pfad = datei;
  abwarten(e->bearbeitung->dateiMerken());
  signieren(false);
  EXPECT_EQ(signaturenFinden(PdfDatei(dateiLesen(zweimal))).size(), 2U);
}
