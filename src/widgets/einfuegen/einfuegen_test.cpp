// Stamps, pictures, signatures, sounds, codes and tables: put on real pages by pointer and keys.
#include <fstream>

#include "data/bilder/bildpunkte.h"
#include "data/bilder/png.h"
#include "data/plattform/stempel_listen.h"
#include "data/plattform/ton_geraet.h"
#include "data/plattform/unterschriften.h"
#include "l10n/datum.h"
#include "oberflaeche/fenster.h"
#include "widgets/anmerkungsebene/ebene_test.h"
#include "widgets/einfuegen/einfuege_befehle.h"
#include "widgets/einfuegen/ton_dialoge.h"

using namespace ostrel;

namespace {

using Art = AnmerkungsArt;

struct Einfuegen : AufSeiten {
  // The annotation part is needed beside the commands, which take their tools from it.
  std::vector<std::shared_ptr<EditorTeil>> teile() override {
    return {std::make_shared<AnmerkungsTeil>(e), std::make_shared<EinfuegeBefehle>(e)};
  }
  // A failed ASSERT leaves only this helper, not the test that called it. ruhe() lets the command
  // run until it waits for input or is done.
  void befehl(const char* id) {
    ASSERT_TRUE(e->befehlen(id)) << id;
    t->ruhe();
  }
  // Selects the old content first, so the text replaces it instead of being added.
  void hinein(const char* feld, const std::string& text) {
    t->tippe(feld);
    t->taste("Strg+A");
    t->schreibe(text);
  }
  // The saved file, opened again; with BILDER it is kept there, to be looked at by other programs.
  std::shared_ptr<PdfBearbeitung> gespeichert(const std::string& name) {
    // Going through saved bytes shows what really reaches the file, not just what the editor holds
    // in memory.
    const Bytes pdf = abwarten(e->bearbeitung->speichern());
    if (const char* ordner = std::getenv("BILDER"))
      std::ofstream(std::string(ordner) + "/" + name + ".pdf") << pdf.text();
    return abwarten(PdfBearbeitung::oeffnen(pdf, "wieder.pdf"));
  }
  static std::string bilddatei() {
    const std::string pfad = testing::TempDir() + "/einfuegen.png";
    Bildpunkte rot = leeresBild(200, 100, 3);
    // Three bytes make a pixel, so a step of 3 sets the first channel of each one to full.
    for (size_t i = 0; i < rot.pixel.size(); i += 3) rot.pixel[i] = 255;
    std::ofstream(pfad) << pngSchreiben(rot).text();
    return pfad;
  }
};

}  // namespace

TEST_F(Einfuegen, Codes) {
  int n = 0;
  for (const auto& [art, text] : {std::pair{"qr", "Ü"}, {"dataMatrix", "Ostrel 42"}, {"code128", "OSTREL-42"}}) {
    befehl("code");
    EXPECT_EQ(t->text("code_daten"), "blaetter.pdf");
    // Typed without selecting anything: the focused field has its whole content selected, so the
    // proposal must vanish.
    t->schreibe("www");
    EXPECT_EQ(t->text("code_daten"), "www");
    t->tippe("code_art");
    t->tippe(art);
    hinein("code_daten", " ");
    t->tippe("code_ok");
    ASSERT_TRUE(t->da("code_ok"));  // nothing to encode
    hinein("code_daten", text);
    t->tippe("code_ok");
    t->ruhe();
    // The codes go below one another at y = 520, 330 and 140, so that no tap lands on an earlier
    // one.
    tippe({120, 520.0 - 190 * n});
    // Also moves n on, which gives the next round its place.
    ASSERT_EQ(da().size(), size_t(++n));
    EXPECT_EQ(da().back()->art, Art::bild);
    // Puts the tool away, so the next round starts without one.
    st->modusSetzen(Modus::hand);
  }
  bild("codes");
  EXPECT_EQ(gespeichert("codes")->eintraege()[0]->anmerkungen.size(), 3u);
  befehl("code");
  t->tippe("code_art");
  t->tippe("code128");
  // Code 128 does not take umlauts here, so the dialog closes with a message and nothing is armed.
  hinein("code_daten", "Größe");
  t->tippe("code_ok");
  EXPECT_EQ(st->modus, Modus::hand);  // no tool waits
}

TEST_F(Einfuegen, BilderOderGarNichts) {
  // This command has no aktion, so the test calls its hier function with a page and a point.
  const Befehl* hier = e->befehl("bild_hier");
  ASSERT_TRUE(hier && hier->hier);
  // The answer is set before the command runs, since the file choice comes up within it.
  t->dateiAntwort({bilddatei()});
  starten(hier->hier(0, 200, 300));
  t->ruhe();
  ASSERT_EQ(da().size(), 1u);
  // The picture must be centred on the requested x of 200, within one point.
  EXPECT_TRUE(da()[0]->rahmen().mitte().x > 199 && da()[0]->rahmen().mitte().x < 201);
  st->modusSetzen(Modus::hand);
  const std::string kaputt = testing::TempDir() + "/kaputt.png";
  // Begins like a PNG but has no picture data, so decoding must fail and the mode must stay as it
  // was.
  std::ofstream(kaputt) << "\x89PNG und sonst nichts";
  t->dateiAntwort({kaputt});
  befehl("bild_einfuegen");
  EXPECT_EQ(st->modus, Modus::hand);
}

TEST_F(Einfuegen, Tabellen) {
  // Quotes hold a line break inside one cell, so this is 2 rows by 2 columns, and the final line
  // break adds no row.
  Ablagebrett::textSetzen("Posten\tPreis\n\"zwei\nZeilen\"\t12,50\n");
  befehl("tabelle");
  t->tippe("tabelle_einfuegen");
  t->ruhe();
  EXPECT_EQ(t->text("tabelle_zeilen"), "2");
  EXPECT_EQ(t->text("zelle_1_0"), "zwei\nZeilen");
  bild("tabellen_dialog");
  t->tippe("tabelle_ok");
  // 240 × 60 points, well above the smallest drag, so the table takes the frame as drawn.
  ziehe({60, 500}, {300, 440});
  // One entry for the grid and four for the cells. The grid of 2 × 2 has three horizontal and
  // three vertical lines.
  ASSERT_EQ(e->eintrag(0)->seitenTexte.size(), 5u);
  EXPECT_EQ(e->eintrag(0)->seitenTexte[0].linien.size(), 6u);

  // On a page shown with a quarter turn, a tap gives a table that is upright there and stays on the page.
  zeigen(2);
  std::string viele;
  // Semicolons separate cells too. The 50 rows exceed the limit of 40, which brings up the hint.
  for (int i = 0; i < 50; ++i) viele += "Zeile;x\n";
  Ablagebrett::textSetzen(viele);
  befehl("tabelle");
  t->tippe("tabelle_einfuegen");
  t->ruhe();
  EXPECT_TRUE(t->da("tabelle_hinweis"));
  // From 40 rows to 39, which also tries the step downwards.
  t->tippe("tabelle_zeilen_minus");
  t->tippe("tabelle_ok");
  // At the default cell size, 39 rows of 16 points need 624, more than the page has in either
  // direction, so the table must be made to fit.
  tippe({225, 300});
  const auto& texte = e->eintrag(2)->seitenTexte;
  // One entry for the grid and 39 × 2 for the cells.
  ASSERT_EQ(texte.size(), 1u + 39 * 2);
  EXPECT_EQ(texte[1].drehung, 1);
  for (const auto& [von, bis] : texte[0].linien)
    for (const PdfPunkt p : {von, bis})
      EXPECT_TRUE(p.x > -0.1 && p.x < 450.1 && p.y > -0.1 && p.y < 610.1) << textForm(p);
  // The progress display must be gone before the picture is taken.
  t->warteBis([&] { return !e->fortschritt(); });
  scharf();
  bild("tabelle_gedreht");
  gespeichert("tabellen");
}

TEST_F(Einfuegen, Stempel) {
  // The settings are shared by the whole program, so lists left by other tests would make the tool
  // arm a stamp instead of opening the palette.
  Einstellungen& ein = Einstellungen::instanz();
  ein.stempelZuletzt.clear();
  ein.stempelFavoriten.clear();
  ein.stempelSammlungen.clear();
  ein.stempelMitDatum = true;
  befehl("stempel_werkzeug");  // none used yet: the palette
  bild("stempel");
  hinein("stempel_suche", "entwurf");
  EXPECT_TRUE(t->da("stempel_ENTWURF"));
  EXPECT_FALSE(t->da("stempel_FINAL"));
  t->tippe("stempel_ENTWURF/stempel_stern");
  EXPECT_TRUE(t->da("stempel_fav_ENTWURF"));
  t->tippe("stempel_ENTWURF", 3);
  t->tippe("sammlung_neu");
  t->schreibe("Akten");
  t->taste("Enter");
  EXPECT_TRUE(t->da("stempel_sam_Akten_ENTWURF"));
  // The bar separates the parts of a stamp key, so it is refused within the text.
  hinein("stempel_eigen", "a|b");
  t->tippe("stempel_eigen_ok");
  EXPECT_TRUE(t->da("~kein „|“"));
  hinein("stempel_eigen", "Geprüft {datum}");
  t->tippe("stempel_eigen_ok");
  // The key keeps the placeholder, in capitals like the words, so the date can be filled in anew
  // at each use.
  EXPECT_EQ(ein.stempelZuletzt, StempelListe{"T|GEPRÜFT {DATUM}|FFC62828"});
  tippe({200, 300});
  ASSERT_EQ(da().size(), 1u);
  // The placed stamp has the real date, and a second line because stempelMitDatum is on.
  EXPECT_EQ(da()[0]->text, "GEPRÜFT " + datumText(jetzt()) + "\n" + stempelZusatz(jetzt(), "Ada"));

  befehl("stempel_palette");  // renaming to a standard stamp changes nothing
  t->tippe("stempel_zul_GEPRÜFT {DATUM}/stempel_umbenennen");
  hinein("stempel_neuer_name", "abgelehnt");
  t->taste("Enter");
  EXPECT_TRUE(t->da("stempel_zul_GEPRÜFT {DATUM}"));
  t->dateiAntwort({bilddatei()});
  t->tippe("stempel_neu");
  t->tippe("stempel_neu_datei");
  t->ruhe();
  hinein("stempel_name", "Siegel");
  t->tippe("stempel_anlegen");
  t->ruhe();
  t->tippe("bildstempel_Siegel");
  t->ruhe();
  // Choosing a picture stamp arms the picture tool without a further step.
  EXPECT_TRUE(st->zeichnet(Art::bild));
  tippe({200, 450});
  EXPECT_EQ(da().back()->art, Art::bild);
  st->modusSetzen(Modus::hand);
  befehl("stempel_werkzeug");
  // The latest stamp is now the picture, found again by its key without the palette.
  EXPECT_EQ(st->stempel, "B|Siegel");
  bild("gestempelt");
  gespeichert("stempel");
}

TEST_F(Einfuegen, Unterschriften) {
  // Signatures are kept outside the editor, so the store is emptied to make the command start with
  // drawing.
  for (const Unterschrift& u : abwarten(UnterschriftenSpeicher::laden()))
    abwarten(UnterschriftenSpeicher::entfernen(u));
  befehl("unterschrift_einfuegen");  // none kept yet: draw one
  // Nothing is drawn yet, so there is nothing to accept.
  EXPECT_FALSE(t->aktiv("unterschrift_uebernehmen"));
  const Rechteck feld = t->ort("unterschrift_feld");
  // Two crossing strokes, which must arrive as two separate lines in the annotation.
  t->zieheVon({feld.x + 60, feld.y + 60}, {feld.x + 300, feld.y + 150});
  t->zieheVon({feld.x + 60, feld.y + 150}, {feld.x + 300, feld.y + 60});
  bild("unterschrift_zeichnen");
  t->tippe("unterschrift_uebernehmen");
  t->ruhe();
  tippe({200, 300});
  ASSERT_EQ(da().size(), 1u);
  EXPECT_EQ(da()[0]->art, Art::unterschrift);
  EXPECT_EQ(da()[0]->striche.size(), 2u);
  st->modusSetzen(Modus::hand);
  // One signature is kept now, so the list appears instead of the drawing field.
  befehl("unterschrift_einfuegen");
  bild("unterschriften");
  t->tippe("unterschrift_0/loeschen");
  t->ruhe();
  EXPECT_FALSE(t->da("unterschrift_0"));
  EXPECT_TRUE(abwarten(UnterschriftenSpeicher::laden()).empty());
  t->taste("Escape");
  gespeichert("unterschrift");
}

TEST_F(Einfuegen, ToeneKommenGleichWiederHeraus) {
  // A generated tone and a sink that discards it stand in for microphone and loudspeaker, so the
  // test needs no sound hardware. The old values are put back at the end.
  const std::string quelle = std::exchange(tonQuelle, "audiotestsrc is-live=true"),
                    senke = std::exchange(tonSenke, "fakesink");
  befehl("ton_aufnehmen");
  EXPECT_FALSE(t->aktiv("ton_uebernehmen"));
  t->tippeBei({5, 5});
  EXPECT_TRUE(t->da("ton_start"));  // work is not lost by a tap beside the dialog
  t->taste("Escape");
  EXPECT_FALSE(t->da("ton_start"));
  befehl("ton_aufnehmen");
  t->tippe("ton_start");
  ASSERT_TRUE(t->warteBis([&] { return t->da("ton_stopp"); }));
  // 65 seconds must read 1:05.
  t->zeitVor(65000);
  EXPECT_EQ(t->text("ton_dauer"), "1:05");
  // Together 6:05 minutes, past the longest recording, so it stops without a tap.
  t->zeitVor(5 * 60000);  // it ends by itself
  ASSERT_TRUE(t->warteBis([&] { return t->da("ton_anhoeren"); }));
  bild("ton");
  hinein("ton_text", " Rückruf ");
  t->tippe("ton_uebernehmen");
  ASSERT_EQ(da().size(), 1u);
  EXPECT_EQ(da()[0]->text, "Rückruf");
  // The first point is where the note sits.
  const PdfPunkt ort = da()[0]->punkte[0];
  EXPECT_TRUE(ort.x > 400 && ort.y > 540) << textForm(ort);  // at the top right, as the message says
  EXPECT_TRUE(st->auswahl && st->auswahl->anmerkung == da()[0]);
  const auto wieder = gespeichert("ton");
  const AnmerkungPtr a = wieder->eintraege()[0]->anmerkungen.at(0);
  ASSERT_TRUE(a->datei);
  // Compares the samples rather than the bytes of the files.
  EXPECT_EQ(wavLesen(*a->datei)->proben, wavLesen(*da()[0]->datei)->proben);

  starten(tonAbspielen(a->text, *a->datei));
  ASSERT_TRUE(t->warteBis([&] { return t->da("ton_spielen"); }));
  bild("ton_spielen");
  t->taste("Escape");
  // With a source that does not exist, the dialog must say so and still let itself be cancelled.
  tonQuelle = "gibtesnicht";
  befehl("ton_aufnehmen");
  t->tippe("ton_start");
  EXPECT_TRUE(t->da("~nicht verfügbar"));
  t->tippe("abbrechen");
  tonQuelle = quelle, tonSenke = senke;
}
