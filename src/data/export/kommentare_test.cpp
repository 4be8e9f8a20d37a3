/*
 * Checks the export and import of comments, for the most part by writing them, reading the result
 * back and comparing it with the start. Sample annotations come from muster() and are altered
 * through kopie(), since annotations are shared and not changed in place. XFDF is read directly,
 * while FDF is first turned back into XFDF, so one reader serves both. Further tests feed
 * handwritten files as other programs produce them, with broken and oversized ones among them. The
 * last group covers the lists: CSV of comments and of measured values, and a PDF. Tests that
 * compare German words or numbers set the language first.
 */
#include <gtest/gtest.h>

#include <set>

#include "data/dokument/pdf_bearbeitung.h"
#include "data/export/kommentar_tabelle.h"
#include "data/export/kommentare_fdf.h"
#include "data/export/kommentare_xfdf.h"
#include "data/pdf_roh/datei/pdf_datei.h"
#include "data/pdfium/test_schreiben.h"
#include "engine/pdfium.h"
#include "engine/test_pdf.h"
#include "grund/fehler.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

using enum AnmerkungsArt;

// One page whose origin is not zero. If one direction ignored it, comments would come back 100
// points off, and 200 if both moved them the same way; the tolerances below are 1 and 2.
const std::vector<PdfPunkt> URSPRUNG{{0, 100}};

// Writes one page, takes the detour over FDF if asked, and reads with the same origin. The file
// name holds an ampersand and quotation marks, so it has to be escaped for the result to parse.
XfdfEingabe hinUndZurueck(const std::vector<AnmerkungPtr>& alle, bool fdf) {
  const XfdfAusgabe aus = kommentareAlsXfdf({{.eigene = alle}}, "a & „b“.pdf", URSPRUNG);
  const std::string text = fdf ? fdfZuXfdf(xfdfZuFdf(aus.text, "a.pdf")) : aus.text;
  return kommentareAusXfdf(text, 1, URSPRUNG);
}

// What XFDF can hold comes back where it was, with its text, colour and author.
TEST(KommentarDateien, HinUndZurueck) {
  // The writer has no element for these or, as with redactions, passes them over. Nothing of them
  // may come back.
  const std::set<AnmerkungsArt> ohne{bild, winkel, zaehlen, anhang, ton, link, schwaerzung};
  // One number drives several settings: odd cases go through FDF, the turn is the number itself,
  // and the cloud is (fall + 1) / 2, which gives 0, 1, 1, 2, 2.
  for (const int fall : {0, 1, 2, 3, 4}) {
    const bool fdf = fall & 1;
    for (const AnmerkungsArt art : alle<AnmerkungsArt>()) {
      SCOPED_TRACE(std::string(nameVon(art)) + (fdf ? " FDF" : " XFDF") + std::to_string(fall));
      const AnmerkungPtr a = muster(art, 0.5)->kopie([&](AnmerkungsDaten& d) {
        d.autor = "Jürgen (Büro)";
        if (art == rechteck || art == ellipse || art == vieleck) d.gefuellt = true, d.fuellfarbe = 0xFFFFFFCC;
        if (art == textkasten || art == legende) d.textfarbe = 0xFF000080;
        if (wolkenfaehig(art)) d.wolkig = (fall + 1) / 2;
        // Case 0 is the one with wolkig 0. In the others a cloud would take the style attribute
        // that has to say dash here.
        if (musterfaehig(art) && fall == 0) d.strichmuster = {4, 2};
        d.drehung = fall;  // quarter turns: the text is upright on a page that is shown turned
        // Line break, angle brackets and ampersand have to survive. The control character is
        // dropped, which leaves two spaces in a row in the expected text below.
        d.text = "Zeile 1\nZeile <2> & \x01 „Ende“";
      });
      const XfdfEingabe zurueck = hinUndZurueck({a}, fdf);
      if (ohne.contains(art)) {
        EXPECT_TRUE(zurueck.seiten.empty());
        continue;
      }
      ASSERT_EQ(zurueck.seiten.size(), 1u);
      const AnmerkungPtr b = zurueck.seiten.at(0).front();
      // For text boxes this is more than a copied attribute: color holds what lies behind the
      // text, so the frame's colour has to come out of the default appearance.
      EXPECT_EQ(b->farbe, a->farbe);
      EXPECT_EQ(b->fuellfarbe, a->fuellfarbe);
      EXPECT_EQ(b->textfarbe, a->textfarbe);
      EXPECT_EQ(b->autor, a->autor);
      EXPECT_EQ(b->wolkig, a->wolkig);
      EXPECT_EQ(b->strichmuster, a->strichmuster);
      // Measurements are left out, as their contents hold the measured value instead of this text.
      if (!istMessung(art)) EXPECT_EQ(b->text, "Zeile 1\nZeile <2> &  „Ende“");
      if (art == text) EXPECT_EQ(b->art, text) << "without a frame";
      // Case 4 is a full turn and equals 0, hence the mask on both sides.
      if (hatText(art) && art != notiz) EXPECT_EQ(b->drehung & 3, fall & 3);
      if (art == ersetzen) continue;  // the mark's place follows from its outline
      // For boxes the box itself is compared, which the reader has to work out from the outline
      // and the fringe.
      const auto ort = [&](const Anmerkung& x) {
        return art == legende || art == textkasten ? x.kastenRechteck() : x.rahmen();
      };
      EXPECT_NEAR(ort(*b).links, ort(*a).links, art == notiz ? 2 : 1);
      EXPECT_NEAR(ort(*b).oben, ort(*a).oben, art == notiz ? 2 : 1);
    }
  }
}

// A plan goes to a colleague and back: each value is there, in its unit, and follows its line.
TEST(KommentarDateien, MessungenBleibenMessungen) {
  // Measured values are written as text, so the language has to be fixed before they are compared.
  Sprache::einstellen("de");
  for (const AnmerkungsArt art : {messung, flaeche, umfang, polylinie})
    for (const std::string wert : {"", "cm", "ft", "Breite", "ca. 5 m"}) {
      SCOPED_TRACE(std::string(nameVon(art)) + wert);
      const AnmerkungPtr a = muster(art)->kopie([&](AnmerkungsDaten& d) {
        // Five decimals, which the six of the writer hold in full, so the scale can be compared
        // exactly.
        d.massstab = 97.36421;
        // Contains a colon, a number with a unit and a line break, so the reader must not take the
        // comment for the value.
        d.messKommentar = "Tür 2: 0,90 m\nprüfen";
        // The writer keeps the first and the last point of a measured line, so there must be no
        // others. The negative length puts the leader on the other side.
        if (art == messung) d.punkte.resize(2), d.leitlinie = -20;
        if (wert.size() == 2) d.messEinheit = wert, d.messStellen = 1;
        if (wert == "Breite") d.messBezeichnung = wert;
        if (wert.ends_with("m") && wert.size() > 2) d.text = wert;
      });
      for (const bool fdf : {false, true}) {
        const AnmerkungPtr b = hinUndZurueck({a}, fdf).seiten.at(0).at(0);
        EXPECT_EQ(b->art, art);
        EXPECT_EQ(b->messInhalt(), a->messInhalt());
        EXPECT_EQ(b->messwertFrei(), a->messwertFrei());
        EXPECT_EQ(b->massstab, a->massstab);
        EXPECT_EQ(b->leitlinie, a->leitlinie);
        // Both get the same new points. A value that had come back as mere text would pass the
        // checks above but not change here.
        EXPECT_EQ(b->mitPunkten({{0, 0}, {9, 90}, {90, 9}})->messText(),
                  a->mitPunkten({{0, 0}, {9, 90}, {90, 9}})->messText());
      }
    }
}

TEST(KommentarDateien, ErsetzungenSindPaare) {
  const AnmerkungPtr a = muster(ersetzen)->kopie([](AnmerkungsDaten& d) { d.text = "neu"; });
  const XfdfEingabe paar = hinUndZurueck({a}, false);
  // Caret and strike-out are two elements in the file but count as one comment.
  ASSERT_EQ(paar.eingelesen, 1);
  EXPECT_EQ(paar.seiten.at(0)[0]->art, ersetzen);
  EXPECT_EQ(paar.seiten.at(0)[0]->text, "neu");
  // A strike-out with a comment is no replacement.
  const AnmerkungPtr strich = muster(durchstreichen)->kopie([](AnmerkungsDaten& d) { d.text = "warum?"; });
  EXPECT_EQ(hinUndZurueck({strich}, false).seiten.at(0)[0]->art, durchstreichen);
  // The corners in coords are listed as the text is read, so a turned strike-out has another order
  // than an upright one.
  const AnmerkungPtr quer = strich->kopie([](AnmerkungsDaten& d) { d.drehung = 3; });
  EXPECT_EQ(hinUndZurueck({quer}, false).seiten.at(0)[0]->drehung, 3) << "on text that lies on its side";
}

TEST(KommentarDateien, DatenAntwortenUndUrteileKommenMit) {
  // Puts a zero before the day, so it takes 1 to 9. Each step below has its own day, and a
  // mixed-up date would show.
  const auto zeit = [](int tag) { return *isoLesen("2024-03-0" + std::to_string(tag) + "T09:07"); };
  // Has answers with and without formatting, a remark on an answer, an earlier verdict, a current
  // one and the check mark. The remark also uses the Review model, so it must stay with Bob's
  // answer and not become the status of the comment.
  const AnmerkungPtr a =
      neueAnmerkung({.art = ersetzen,
                     .punkte = muster(ersetzen)->punkte,
                     .text = "neu",
                     .autor = "Ada",
                     .antworten = {{"Bob", "Warum?", zeit(3), {{"Ada", "gesehen", zeit(5), "Accepted", "Review"}}},
                                   {"Ada", "Darum.", zeit(4), {}, "<body><p><b>Darum.</b></p></body>"}},
                     .status = KommentarStatus::abgelehnt,
                     .statusAutor = "Cem",
                     .statusZeit = zeit(6),
                     .fruehereUrteile = {{KommentarStatus::angenommen, "Bob", zeit(5)}},
                     .markiert = true,
                     .erstellt = zeit(1),
                     .geaendert = zeit(2)});
  // The same history on a foreign comment. It has no name, so the writer has to make one for the
  // answers to refer to.
  const auto fremd = std::make_shared<const FremdeAnmerkung>(FremdeDaten{.antworten = a->antworten,
                                                                         .status = a->status,
                                                                         .statusAutor = "Cem",
                                                                         .statusZeit = zeit(6),
                                                                         .fruehereUrteile = a->fruehereUrteile,
                                                                         .typ = FPDF_ANNOT_TEXT,
                                                                         .rechteck = {10, 10, 30, 30},
                                                                         .autor = "Ada",
                                                                         .erstellt = zeit(1),
                                                                         .geaendert = zeit(2)});
  // The plain note stands between the two, so answers given to the wrong comment would be seen on
  // it.
  const XfdfAusgabe aus = kommentareAlsXfdf({{.eigene = {a, muster(notiz)}, .fremde = {fremd}}}, "a.pdf", {});
  // Three comments, although the file has many more elements: the second half of the replacement
  // and the hidden notes are not counted.
  EXPECT_EQ(aus.geschrieben, 3);
  for (const std::string& text : {aus.text, fdfZuXfdf(xfdfZuFdf(aus.text, "a.pdf"))}) {
    const XfdfEingabe zurueck = kommentareAusXfdf(text, 1, {});
    // Notes that were matched to their comment do not count when read either.
    ASSERT_EQ(zurueck.eingelesen, 3) << text;
    const std::vector<AnmerkungPtr>& alle = zurueck.seiten.at(0);
    EXPECT_EQ(alle[0]->art, ersetzen);
    EXPECT_TRUE(alle[0]->markiert);
    EXPECT_TRUE(alle[1]->antworten.empty());
    // The own and the foreign comment have to come back with the same history.
    for (const AnmerkungPtr& b : {alle[0], alle[2]}) {
      EXPECT_EQ(b->antworten, a->antworten);
      EXPECT_EQ(b->status, a->status);
      EXPECT_EQ(b->statusAutor, "Cem");
      EXPECT_EQ(b->fruehereUrteile, a->fruehereUrteile);
      EXPECT_EQ(b->statusZeit, a->statusZeit);
      EXPECT_EQ(b->erstellt, a->erstellt);
      EXPECT_EQ(b->geaendert, a->geaendert);
    }
  }
  // What was answered is not in the file: the document may have it.
  const XfdfEingabe allein = kommentareAusXfdf(
      std::string("<xfdf><annots><text page='0' rect='1,1,9,9' inreplyto='x'><contents>ja</contents></text>"
                  "</annots></xfdf>"),
      1, {});
  // There is no comment to show, so the page stays empty. The answer waits in gespraeche under the
  // name it refers to, where it can be matched with the document.
  EXPECT_TRUE(allein.seiten.at(0).empty());
  EXPECT_EQ(allein.gespraeche.at(0)[0]->name, "x");
  EXPECT_EQ(allein.gespraeche.at(0)[0]->antworten.at(0).text, "ja");
}

// Each answers the one before. Threads that go round in a circle have no beginning.
TEST(KommentarDateien, LangeFaeden) {
  // Long enough that recursion along the thread or a search through all notes for each answer
  // would be felt.
  constexpr int ANZAHL = 20'000;
  const auto faden = [](int erste) {
    std::string xfdf = "<xfdf><annots>";
    // Written from the last to the first, so each answer comes before the note it refers to and
    // the reader cannot rely on the order in the file.
    for (int i = ANZAHL - 1; i >= 0; --i) {
      // The first note answers erste. With -1 that is the note n-1 added at the end; with ANZAHL -
      // 1 it is the last of the chain, which closes the circle.
      const int davor = i == 0 ? erste : i - 1;
      xfdf += "<text page='0' rect='1,1,9,9' name='n" + std::to_string(i) + "' inreplyto='n" + std::to_string(davor) +
              "'/>";
    }
    return kommentareAusXfdf(xfdf + "<text page='0' rect='1,1,9,9' name='n-1'/></annots></xfdf>", 1, {});
  };
  const XfdfEingabe gerade = faden(-1);
  // The whole chain hangs on n-1, so one comment is read, and its 20,000 answers lie in one flat
  // list whatever their depth.
  EXPECT_EQ(gerade.eingelesen, 1);
  EXPECT_EQ(gerade.seiten.at(0).at(0)->antworten.size(), size_t(ANZAHL));
  // In the circle no note is the beginning, so all 20,000 stay comments of their own; with n-1,
  // which nobody answers here, that makes 20,001.
  EXPECT_EQ(faden(ANZAHL - 1).eingelesen, ANZAHL + 1);
}

TEST(KommentarDateien, FremdeKommentare) {
  const auto fremd = [](FremdeDaten d) { return std::make_shared<const FremdeAnmerkung>(std::move(d)); };
  const PdfRechteck ort{10, 20, 110, 60};
  // The strike-out has no areas and falls back to its rectangle, the ink has no strokes, and the
  // last one was removed in the document.
  const std::vector<FremdeAnmerkungPtr> fremde{
      fremd({.typ = FPDF_ANNOT_HIGHLIGHT,
             .rechteck = ort,
             .text = "zwei Zeilen",
             .bereiche = {{10, 40, 110, 60}, {10, 20, 50, 38}}}),
      fremd({.name = "c1", .typ = FPDF_ANNOT_CARET, .rechteck = ort, .text = "neues Wort"}),
      fremd({.typ = FPDF_ANNOT_STRIKEOUT, .rechteck = ort, .gruppe = "c1"}),
      fremd({.typ = FPDF_ANNOT_FREETEXT,
             .rechteck = ort,
             .text = "Text",
             .farbe = 0xFFFFFFFF,
             .aussehen = "0 0 1 rg /Helv 9 Tf"}),
      fremd({.typ = FPDF_ANNOT_INK, .rechteck = ort}),
      fremd({.entfernt = true, .typ = FPDF_ANNOT_TEXT, .rechteck = ort})};
  const XfdfAusgabe aus = kommentareAlsXfdf({{.fremde = fremde}}, "f.pdf", {});
  // Highlight, caret, strike-out and text box. The ink is the one skipped; the removed note
  // appears in neither count.
  EXPECT_EQ(aus.geschrieben, 4);
  EXPECT_EQ(aus.uebersprungen, 1);
  const std::vector<AnmerkungPtr> neu = kommentareAusXfdf(aus.text, 1, {}).seiten.at(0);
  // Three from four elements, because caret and strike-out become one replacement through the
  // group c1.
  ASSERT_EQ(neu.size(), 3u);
  EXPECT_EQ(neu[0]->markierungsRechtecke(), fremde[0]->bereiche);
  EXPECT_EQ(neu[1]->art, ersetzen);
  EXPECT_EQ(neu[1]->text, "neues Wort");
  // The blue comes from the rg in the appearance string, and so does the size of 9 from its Tf.
  // The white in farbe turns into the filling.
  EXPECT_EQ(neu[2]->schriftFarbe(), 0xFF0000FF);
  EXPECT_EQ(neu[2]->farbe, 0xFF0000FF) << "a white frame would not be seen";
  EXPECT_EQ(neu[2]->fuellfarbe, 0xFFFFFFFF);
  EXPECT_EQ(neu[2]->schriftgroesse, 9);
}

// What other programs take for the colour behind the words must not be that of the words.
TEST(KommentarDateien, TextkaestenBleibenLesbar) {
  const auto kasten = [](std::optional<Farbe> flaeche) {
    // Frame in red, with or without a filling. The red must go into the appearance string and not
    // into the color attribute.
    return muster(textkasten)->kopie([&](AnmerkungsDaten& d) {
      d.farbe = 0xFFD32F2F;
      d.gefuellt = flaeche.has_value();
      d.fuellfarbe = flaeche;
    });
  };
  for (const auto& flaeche : {std::optional<Farbe>(), std::optional<Farbe>(0xFFFFFFCC)}) {
    const std::string xfdf = kommentareAlsXfdf({{.eigene = {kasten(flaeche)}}}, "a.pdf", {}).text;
    // The search also finds interior-color, as its name ends the same way, so the red may stand in
    // neither attribute.
    EXPECT_EQ(xfdf.find("color=\"#D32F2F\""), std::string::npos) << xfdf;
    const AnmerkungPtr b = kommentareAusXfdf(xfdf, 1, {}).seiten.at(0).at(0);
    // The white written behind a box without filling must not come back as a filling, or the box
    // would cover the plan after one round trip.
    EXPECT_EQ(std::tuple(b->farbe, b->gefuellt, b->fuellfarbe), std::tuple(0xFFD32F2F, flaeche.has_value(), flaeche));
  }
  const AnmerkungPtr dunkel =
      kommentareAusXfdf(std::string("<xfdf><annots><freetext page='0' rect='1,1,99,40' width='0' color="
                                    "'#000080'><contents>weiß</contents><defaultappearance>1 1 1 rg /Helv 9 "
                                    "Tf</defaultappearance></freetext></annots></xfdf>"),
                        1, {})
          .seiten.at(0)
          .at(0);
  // Here color is the surface and rg the words: white on dark blue stays white on dark blue.
  EXPECT_EQ(std::pair(dunkel->fuellfarbe, dunkel->schriftFarbe()), std::pair(std::optional(0xFF000080), 0xFFFFFFFF));
}

// A page that was copied has comments with the same names: each keeps its own answers.
TEST(KommentarDateien, GleicheNamenAufZweiSeiten) {
  std::string xfdf = "<xfdf><annots>";
  for (const char* seite : {"0", "1"})
    xfdf += std::string("<text page='") + seite + "' rect='1,1,9,9' name='x'/><text page='" + seite +
            "' rect='1,1,9,9' name='y' inreplyto='x'><contents>" + seite + "</contents></text>";
  // The name x stands on both pages. Each answer carries the number of its page as text, so one
  // put with the wrong x is seen at once.
  const XfdfEingabe e = kommentareAusXfdf(xfdf + "</annots></xfdf>", 2, {});
  for (const int seite : {0, 1}) {
    ASSERT_EQ(e.seiten.at(seite).at(0)->antworten.size(), 1u);
    EXPECT_EQ(e.seiten.at(seite)[0]->antworten[0].text, std::to_string(seite));
  }
}

// Arrows, strokes and stamps of other programs go out with their words, and what they hid stays hidden.
TEST(KommentarDateien, FremdeLinienUndStempel) {
  const PdfRechteck ort{10, 20, 110, 60};
  // Sets the same rectangle and text for each case, which leaves the caller to state what is
  // special about it.
  const auto aus = [&](FremdeDaten d) {
    d.rechteck = ort;
    d.text = "dazu";
    return kommentareAlsXfdf({{.fremde = {std::make_shared<const FremdeAnmerkung>(std::move(d))}}}, "f.pdf", {}).text;
  };
  const auto zurueck = [](const std::string& xfdf) { return kommentareAusXfdf(xfdf, 1, {}).seiten.at(0).at(0); };
  const Linienzug drei{{10, 20}, {60, 60}, {110, 20}};
  // These two keep their points, width and words, and only the kind is translated.
  for (const auto& [typ, art] : {std::pair{FPDF_ANNOT_INK, freihand}, {FPDF_ANNOT_POLYLINE, streckenzug}}) {
    const AnmerkungPtr a = zurueck(aus({.typ = typ, .linien = {drei}, .breite = 3}));
    EXPECT_EQ(std::tuple(a->art, a->punkte, a->breite, a->text), std::tuple(art, drei, 3.0, std::string("dazu")));
  }
  const AnmerkungPtr eck =
      zurueck(aus({.typ = FPDF_ANNOT_POLYGON, .linien = {{{10, 20}, {60, 60}, {110, 20}, {10, 20}}}}));
  // The fourth point repeats the first, as a closed line does. The writer drops it, so three
  // corners return.
  EXPECT_EQ(eck->punkte, drei);
  // The arrow head at one end is what makes a line a pfeil.
  const AnmerkungPtr pfeil =
      zurueck(aus({.typ = FPDF_ANNOT_LINE, .linien = {{{10, 20}, {110, 60}}}, .ende = Linienende::offenerPfeil}));
  EXPECT_EQ(pfeil->art, AnmerkungsArt::pfeil);
  EXPECT_EQ(zurueck(aus({.typ = FPDF_ANNOT_STAMP}))->art, stempel);
  const AnmerkungPtr wolke =
      zurueck(aus({.typ = FPDF_ANNOT_SQUARE, .kasten = {14, 26, 106, 54}, .wolkig = 1, .breite = 3}));
  // The fringe of 4, 6, 4, 6 takes 10,20,110,60 back to the frame 14,26,106,54. Without it the
  // cloud would grow with each round trip.
  EXPECT_EQ(std::tuple(wolke->art, wolke->rahmen(), wolke->breite),
            std::tuple(AnmerkungsArt::wolke, PdfRechteck{14, 26, 106, 54}, 3.0));
  const Linienzug zeiger{{10, 20}, {40, 50}, {50, 50}};
  const AnmerkungPtr hinweis =
      zurueck(aus({.typ = FPDF_ANNOT_FREETEXT, .zeiger = zeiger, .kasten = {50, 30, 110, 60}}));
  EXPECT_EQ(hinweis->art, legende);
  // The pointer reaches out to the left and below, so the rectangle is larger than the box:
  // margins of 40, 0, 0 and 10 lead back to it.
  EXPECT_EQ(hinweis->kastenRechteck(), (PdfRechteck{50, 30, 110, 60}));
  EXPECT_EQ(hinweis->punkte[1], zeiger[0]) << "it goes on pointing there";
  // Both flags are set, and hidden has to win.
  EXPECT_NE(aus({.typ = FPDF_ANNOT_TEXT, .gesperrt = true, .versteckt = true}).find("flags=\"hidden\""),
            std::string::npos);
  const XfdfEingabe verborgen = kommentareAusXfdf(aus({.typ = FPDF_ANNOT_TEXT, .versteckt = true}), 1, {});
  // A hidden note that answers nothing is skipped when read, so it does not become visible through
  // the detour.
  EXPECT_EQ(std::pair(verborgen.eingelesen, verborgen.uebersprungen), std::pair(0, 1));
  const std::string icon = "<xfdf><annots><stamp page='0' rect='1,1,99,40' icon='SBNotApproved'/></annots></xfdf>";
  // A stamp without contents takes its words from the name of the icon.
  EXPECT_EQ(zurueck(icon)->text, "NOT APPROVED");
}

TEST(KommentarDateien, DateienAndererProgramme) {
  const std::string kopf = "<?xml version='1.0'?><xfdf xmlns='http://ns.adobe.com/xfdf/'><annots>",
                    ende = "</annots></xfdf>";
  const XfdfEingabe e = kommentareAusXfdf(
      kopf +
          "<text page='0' "
          "rect='10,20,30,40'><contents-richtext>\n<body>\n <p><b>eins</b> <i>und</i></p>\n <p>zwei</p>\n</body>"
          "</contents-richtext></text>"
          "<square page='0' rect='30 40 10 20' color='#00ff00' width='100'/><square page='9' rect='1,2,3,4'/>"
          "<square page='0'/><unbekannt page='0'/>" +
          ende,
      1, {});
  // The note and the first square are read. Skipped are the square on page 9 of a document with
  // one page, the one without a rectangle and the unknown element.
  EXPECT_EQ(e.eingelesen, 2);
  EXPECT_EQ(e.uebersprungen, 3);
  // The space between the bold and the italic word counts, while the line breaks and indents
  // between the paragraphs do not.
  EXPECT_EQ(e.seiten.at(0)[0]->text, "eins und\nzwei");
  // Numbers separated by spaces, with the corners given the other way round, are put in order.
  EXPECT_EQ(e.seiten.at(0)[1]->rahmen(), (PdfRechteck{10, 20, 30, 40}));
  // The width of 100 is cut to the upper limit of 50.
  EXPECT_EQ(e.seiten.at(0)[1]->breite, 50);
  EXPECT_THROW(kommentareAusXfdf(std::string("<xfdf>"), 1, {}), FormatFehler);

  // Entities of its own stay unread, and depth has a limit.
  std::string bombe = "<?xml version='1.0'?><!DOCTYPE x [<!ENTITY a 'aaaaaaaaaa'>";
  // Each entity is ten times the one before. The first has 10 characters, so z, the twenty-sixth,
  // would unfold to 10 to the power of 26.
  for (char c = 'b'; c <= 'z'; ++c)
    bombe +=
        std::string("<!ENTITY ") + c + " '" + ersetzt("xxxxxxxxxx", "x", std::string("&") + char(c - 1) + ";") + "'>";
  const XfdfEingabe b = kommentareAusXfdf(
      bombe + "]><xfdf><annots><text page='0' rect='1,1,2,2'><contents>&z;</contents></text></annots></xfdf>", 1, {});
  EXPECT_EQ(b.seiten.at(0)[0]->text, "&z;");
  std::string tief;
  // Deep nesting has to end in an exception and not in an exhausted stack.
  for (int i = 0; i < 100000; ++i) tief += "<a>";
  for (int i = 0; i < 100000; ++i) tief += "</a>";
  EXPECT_THROW(kommentareAusXfdf(tief, 1, {}), FormatFehler);
}

TEST(KommentarDateien, FdfAndererProgramme) {
  // The bytes A0 and 84 are the euro sign and the long dash in PDFDocEncoding. The text box has
  // its words only as rich text, and the page number of the last note fits no integer type.
  const std::string fdf =
      "%FDF-1.2\n1 0 obj\n<< /FDF << /Annots [2 0 R 3 0 R 4 0 R] >> >>\nendobj\n"
      "2 0 obj\n<< /Type /Annot /Subtype /Text /Page 0 /Rect [10 20 30 40] /Contents (\xA0 Preis \x84 Wert) /C [0.5] "
      ">>\nendobj\n"
      "3 0 obj\n<< /Subtype /FreeText /Page 0 /Rect [10 20 110 120] /RC (<body><p>nur fett</p></body>) /CL [200 200 "
      "150 100 110 70] /RD [0 50 20 0] >>\nendobj\n"
      "4 0 obj\n<< /Subtype /Text /Page 100000000000000000000 /Rect [10 20 30 40] >>\nendobj\n"
      "trailer\n<< /Root 1 0 R >>\n%%EOF\n";
  const std::vector<AnmerkungPtr> a = kommentareAusXfdf(fdfZuXfdf(fdf), 1, {}).seiten.at(0);
  // The note with the huge page number is dropped and does not wrap round to a page that exists.
  ASSERT_EQ(a.size(), 2u);
  EXPECT_EQ(a[0]->text, "€ Preis — Wert");
  EXPECT_EQ(a[1]->text, "nur fett");
  EXPECT_EQ(a[1]->art, legende);
  // RD counts left, top, right, bottom: from 10,20,110,120 it takes 50 off the top and 20 off the
  // right.
  EXPECT_EQ(a[1]->kastenRechteck(), (PdfRechteck{10, 20, 90, 70}));
  EXPECT_THROW(fdfZuXfdf(std::string("%PDF-1.7")), FormatFehler);
  // The header is right, but the trailer names no root and so leads to no annotations.
  EXPECT_THROW(fdfZuXfdf(std::string("%FDF-1.2\ntrailer\n<< >>\n")), FormatFehler);
}

// A document of one page that holds the given annotations.
SeitenListe mit(std::vector<AnmerkungPtr> anmerkungen) {
  return {std::make_shared<const SeitenEintrag>(SeitenDaten{.anmerkungen = std::move(anmerkungen)})};
}

TEST(KommentarListen, Csv) {
  Sprache::einstellen("de");
  const AnmerkungPtr a = muster(rechteck)->kopie([](AnmerkungsDaten& d) {
    // Begins with an equals sign, which a spreadsheet would calculate. The expected line has an
    // apostrophe before it.
    d.text = "=1+2";
    d.autor = "A \"B\"";
    d.antworten = {{.autor = "", .text = "ja", .zeit = *isoLesen("2024-03-05T09:07")}};
  });
  const std::string csv = kommentareAlsCsv(kommentarListe(mit({a, muster(schwaerzung)})));
  // Starts with a byte order mark, by which spreadsheets recognise UTF-8. Quotation marks are
  // doubled, an answer without an author begins with its time, and the redaction has no line.
  EXPECT_EQ(csv,
            "\uFEFFSeite;Art;Autor;Inhalt;Status;Antworten\r\n"
            "1;\"Rechteck\";\"A \"\"B\"\"\";\"'=1+2\";\"\";\"(05.03.2024 09:07): ja\"\r\n");
}

TEST(KommentarListen, Messwerte) {
  Sprache::einstellen("de");
  // A count is worth as many as it has points, and where they lie does not matter.
  const auto zahl = [](int n) { return neueAnmerkung({.art = zaehlen, .punkte = std::vector<PdfPunkt>(size_t(n))}); };
  const std::string csv = messwerteAlsCsv(messwerteListe(mit({zahl(4), zahl(5), muster(winkel), muster(notiz)})));
  EXPECT_NE(csv.find("1;\"Zählung\";4;\"Stk\";;\"\";\"\"\r\n"), std::string::npos) << csv;
  // After an empty line comes the sum of both counts, 4 + 5.
  EXPECT_TRUE(csv.ends_with("\r\n\r\n;\"Summe Zählung\";9;\"Stk\";;;\r\n")) << csv;

  // 72 points are one inch or 25.4 mm. At 1:2.5 that makes 63.5 mm, which is listed as 0,064 m.
  const AnmerkungPtr strecke = neueAnmerkung({.art = messung, .punkte = {{0, 0}, {72, 0}}, .massstab = 2.5});
  EXPECT_NE(messwerteAlsCsv(messwerteListe(mit({strecke}))).find("1;\"Strecke\";0,064;\"m\";1:2,5;"),
            std::string::npos);
  const auto name = [&](const char* bezeichnung, const char* kommentar) {
    return messwerteListe(mit({strecke->kopie([&](AnmerkungsDaten& d) {
             d.messBezeichnung = bezeichnung;
             d.messKommentar = kommentar;
           })}))
        .at(0)
        .bezeichnung;
  };
  // Without a label the comment stands in for it; with both, they are joined by a comma.
  EXPECT_EQ(name("", "Fluchtweg Nord"), "Fluchtweg Nord");
  EXPECT_EQ(name("Breite", "Tür 2"), "Breite, Tür 2");
}

// It stands on both halves, but it was measured once. The same size measured on another page is another value.
TEST(KommentarListen, WasUeberEinenSchnittReichtZaehltEinmal) {
  // The page is 600 wide and is cut at 300. The line from 250 to 350 lies on both halves, the
  // others on one each.
  const auto b = abwarten(PdfBearbeitung::oeffnen(testPdf({{"", "/MediaBox [0 0 600 400]"}}), "plan.pdf"));
  const auto strecke = [](double x) { return neueAnmerkung({.art = messung, .punkte = {{x, 90}, {x + 100, 90}}}); };
  b->anmerkungHinzufuegen(0, strecke(250));
  b->anmerkungHinzufuegen(0, strecke(10));
  // 310 is as far from the cut as 10 is from the left edge, and all lines are 100 long. Neither
  // place nor length may therefore serve to recognise a line that was counted before.
  b->anmerkungHinzufuegen(0, strecke(310));
  abwarten(b->seitenAufteilen({0}));
  EXPECT_EQ(b->eintraege()[1]->anmerkungen.size(), 2u);
  // Two lines on each half make four entries, of which the one across the cut counts once.
  EXPECT_EQ(messwerteListe(b->eintraege()).size(), 3u);
}

TEST(KommentarListen, PdfZeigtAlles) {
  std::string lang;
  // 15,000 characters, so the last word is found only if a long text is carried on to its end and
  // not cut off.
  for (int i = 0; i < 3000; ++i) lang += "wort ";
  const AnmerkungPtr a = muster(notiz)->kopie([&](AnmerkungsDaten& d) { d.text = lang + "Schluss"; });
  const Bytes pdf = kommentareAlsPdf(kommentarListe(mit({a})), "x.pdf");
  // Needs the program pdftotext on the machine that runs the tests.
  EXPECT_NE(ausgabe("pdftotext {} -", pdf).find("Schluss"), std::string::npos);
}

}  // namespace
}  // namespace ostrel
