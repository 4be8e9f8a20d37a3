/*
 * Checks the written annotations from outside, with other programs. The tests build small PDFs,
 * write sample annotations into them with geschrieben(), and then either paint the pages and look
 * at pixels, through spur() or directly, or read the entries back with annotationen() and wort(),
 * which rest on qpdf's JSON. Text, fonts and attached files are checked with pdftotext, pdffonts
 * and pdfdetach, so these command line tools must be installed. Most tests share the page of
 * seite(), whose visible box does not begin at the origin, so that a missing shift shows up in the
 * numbers.
 */
#include "data/pdfium/anmerkungen_schreiben.h"

#include "data/modell/anmerkungen/ton.h"
#include "data/pdfium/test_schreiben.h"
#include "grund/json.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

using enum AnmerkungsArt;

constexpr double BREITE = 200, HOEHE = 160;  // of the visible box, which begins at (30, 50)

// `drehung` counts quarter turns, 0 to 3. The crop box is 200 by 160, which BREITE and HOEHE have
// to match, or spur() maps pixels to wrong places.
Testseite seite(int drehung = 0) {
  return {"", "/MediaBox [0 0 400 400] /CropBox [30 50 230 210] /Rotate " + std::to_string(drehung * 90)};
}

struct Farbspur {
  PdfRechteck ort = PdfRechteck::ausPunkten({});  // in the unrotated page, from its visible corner
  // 3 × 255 = 765 is pure white; it stays if spur() finds no coloured pixel.
  int dunkelster = 765;                           // sum of the channels
};
// Finds the box around all coloured pixels and turns it back into the coordinates of the model, so
// that a result can be compared with umriss() however the page is turned. It takes one pixel per
// point.
Farbspur spur(const Bild& b, int drehung) {
  Farbspur s;
  for (int y = 0; y < b.hoehe; ++y)
    for (int x = 0; x < b.breite; ++x) {
      const unsigned char* p = b.pixel(x, y);
      const int summe = p[0] + p[1] + p[2];
      // Nearly white counts as background, or faint smoothed edges would widen the box.
      if (summe > 740) continue;
      s.dunkelster = std::min(s.dunkelster, summe);
      // One candidate per rotation, each for the centre of the pixel. The top left pixel (0, 0) is
      // (0.5, 159.5) on an upright page, (0.5, 0.5) after one quarter turn clockwise, (199.5, 0.5)
      // after two and (199.5, 159.5) after three.
      const PdfPunkt punkte[] = {{x + 0.5, HOEHE - y - 0.5},
                                 {y + 0.5, x + 0.5},
                                 {BREITE - x - 0.5, y + 0.5},
                                 {BREITE - y - 0.5, HOEHE - x - 0.5}};
      s.ort = s.ort.vereint(punkte[drehung]);
    }
  return s;
}

// What screen and file draw with the same functions is held against a picture that is known to be right.
TEST(AnmerkungenSchreiben, LinienendenUndKnick) {
  const auto linie = [](double y, Linienende anfang, Linienende ende) {
    return neueAnmerkung({.art = AnmerkungsArt::linie,
                          .punkte = {{12, y}, {52, y}},
                          .farbe = 0xFF000000,
                          .breite = 2,
                          .anfang = anfang,
                          .ende = ende});
  };
  using enum Linienende;
  // The first and last points are opposite corners of the box, (8, 8) is the tip and (20, 40) the
  // knee. The line leaves the box in the middle of its left edge, at y = (50 + 32) / 2 = 41,
  // around row 71. The empty text keeps glyphs, which depend on the font, out of the comparison.
  const AnmerkungPtr kasten = neueAnmerkung({.art = AnmerkungsArt::legende,
                                             .punkte = {{30, 50}, {8, 8}, {20, 40}, {60, 32}},
                                             .farbe = 0xFF000000,
                                             .breite = 2,
                                             .text = "",
                                             .schriftgroesse = 8});
  const Bytes pdf =
      geschrieben(testPdf({{"", "/MediaBox [0 0 64 112]"}}),
                  {{0,
                    {linie(104, quadrat, geschlossenerPfeil), linie(90, kreis, offenerPfeil),
                     linie(76, diamant, querstrich), linie(62, offenerPfeilUmgedreht, schraegstrich), kasten}}});
  const Bild bild = gemalt(pdf).at(0);
  // clang-format off
  const std::vector<std::string> soll = {
      "",
      "",
      "",
      "                                            #",
      "                                            ###",
      "         ######                             #####",
      "         ######                             #######",
      "         #############################################",
      "         ############################################",
      "         ######                             #######",
      "         ######                             #####",
      "                                            ###",
      "                                            #",
      "",
      "",
      "",
      "",
      "",
      "                                            ###",
      "          ####                               ####",
      "         ######                                ####",
      "         #############################################",
      "         ############################################",
      "         ######                                ####",
      "          ####                               ####",
      "                                            ###",
      "",
      "",
      "",
      "",
      "",
      "",
      "           ##                                      ##",
      "          ####                                     ##",
      "         ######                                    ##",
      "        #############################################",
      "        #############################################",
      "         ######                                    ##",
      "          ####                                     ##",
      "           ##                                      ##",
      "",
      "",
      "",
      "",
      "",
      "",
      "    ###                                          ##",
      "     ####                                        ###",
      "       ####                                       ##",
      "         ############################################",
      "         ############################################",
      "       ####                                         ##",
      "     ####                                           ###",
      "    ###                                              ##",
      "",
      "",
      "",
      "",
      "",
      "",
      "",
      "                             ################################",
      "                             ################################",
      "                             ##                            ##",
      "                             ##                            ##",
      "                             ##                            ##",
      "                             ##                            ##",
      "                             ##                            ##",
      "                             ##                            ##",
      "                             ##                            ##",
      "                         ######                            ##",
      "                   ############                            ##",
      "                   ######    ##                            ##",
      "                  ###        ##                            ##",
      "                  ##         ##                            ##",
      "                  ##         ##                            ##",
      "                 ##          ##                            ##",
      "                 ##          ##                            ##",
      "                ###          ##                            ##",
      "                ##           ################################",
      "                ##           ################################",
      "               ###",
      "               ##",
      "               ##",
      "              ##",
      "              ##",
      "             ###",
      "             ##",
      "             ##",
      "            ###",
      "            ##",
      "            ##",
      "           ##",
      "           ##",
      "          ###",
      "          ##",
      "          ##",
      "         ###",
      "      #####",
      "       #####",
      "       ######",
      "       #####",
      "       ####",
      "       ###",
      "       ##",
      "",
      "",
      "",
      "",
      "",
      "",
      "",
  };
  // clang-format on
  int falsch = 0;
  // Collects the painted picture in the notation of `soll`, so that a failure prints something
  // that can be laid beside it.
  std::string ist;
  for (int y = 0; y < bild.hoehe; ++y) {
    for (int x = 0; x < bild.breite; ++x) {
      // Everything here is black on white, so one channel is enough.
      const bool dunkel = bild.pixel(x, y)[0] < 128;
      ist += dunkel ? '#' : ' ';
      // The rows of `soll` end at their last '#'. Whatever lies beyond a row or below the last one
      // counts as blank, hence the bounds checks before each access.
      const bool da =
          size_t(y) < soll.size() && size_t(x) < soll[size_t(y)].size() && soll[size_t(y)][size_t(x)] == '#';
      // Counts missing and surplus pixels alike, out of 64 × 112 = 7168.
      falsch += dunkel != da;
    }
    ist += '\n';
  }
  EXPECT_LT(falsch, 25) << ist;  // edges differ a little between versions of Poppler
}

// Every kind, opaque and translucent, on pages turned every way: Poppler shows it where the model has it.
TEST(AnmerkungenSchreiben, AndereProgrammeZeigenAlleArten) {
  for (int drehung = 0; drehung < 4; ++drehung) {
    std::vector<AnmerkungPtr> alle;
    // The qualified name is needed because the local vector `alle` hides the function.
    for (const double deckkraft : {1.0, 0.4})
      for (const AnmerkungsArt art : ostrel::alle<AnmerkungsArt>()) alle.push_back(muster(art, deckkraft));
    Seitenanmerkungen anmerkungen;
    // Each annotation gets a page of its own: spur() sees no neighbours, and picture i belongs to
    // alle[i].
    for (size_t i = 0; i < alle.size(); ++i) anmerkungen[int(i)] = {alle[i]};
    const Bytes pdf = geschrieben(testPdf(std::vector<Testseite>(alle.size(), seite(drehung))), anmerkungen);
    ausgabe("qpdf --check {}", pdf);

    const std::vector<Bild> bilder = gemalt(pdf);
    ASSERT_EQ(bilder.size(), alle.size());
    for (size_t i = 0; i < alle.size(); ++i) {
      const Anmerkung& a = *alle[i];
      SCOPED_TRACE(std::string(nameVon(a.art)) + ", " + std::to_string(a.deckkraft) + ", " + std::to_string(drehung));
      const Farbspur s = spur(bilder[i], drehung);
      // A link is written without a visible border and a redaction is not written at all, so their
      // pages must stay white.
      if (a.art == link || a.art == schwaerzung) {
        EXPECT_EQ(s.dunkelster, 765);
        continue;
      }
      PdfRechteck soll = a.umriss();
      // A replacement also paints its insertion sign, which lies outside the outline of the struck
      // text.
      if (a.art == ersetzen) soll = soll.vereint(a.ersatzZeichen()->umriss());
      // If joining the painted box to the widened outline changes nothing, it lies inside. The 3
      // points leave room for line widths and smoothing.
      EXPECT_TRUE(soll.erweitert(3).vereint(s.ort) == soll.erweitert(3)) << textForm(soll) << textForm(s.ort);
      // The lower bound: without it, a few stray pixels within the outline would pass.
      EXPECT_GT(s.ort.breite(), 0.6 * soll.breite());
      // Markup is held to its width alone, since an underline covers only a thin strip of the
      // text's height.
      if (!istMarkierung(a.art)) EXPECT_GT(s.ort.hoehe(), 0.6 * soll.hoehe());
      // Opaque kinds must reach a sum of 350 or less, translucent ones must stay above it. Black
      // at 0.4 on white gives 3 × 153 = 459, opaque black 0.
      if (hatDeckkraft(a.art)) EXPECT_EQ(s.dunkelster > 350, a.deckkraft < 1) << s.dunkelster;
    }
  }
}

// The annotations of a saved file as qpdf reads them, in page order.
std::vector<Json> annotationen(const Bytes& pdf) {
  const Json ganz = Json::parse(ausgabe("qpdf --json {}", pdf));
  // The second element holds the objects, keyed by reference with a prefix, as in "obj:5 0 R".
  // Pages and annotations are both looked up this way.
  const Json& objekte = ganz["qpdf"][1];
  std::vector<Json> aus;
  for (const Json& s : ganz["pages"]) {
    const Json& dict = objekte["obj:" + s["object"].get<std::string>()]["value"];
    // A page without annotations may lack the entry; it then adds nothing, and the indices of the
    // result move on to the next page that has some.
    if (dict.contains("/Annots"))
      for (const Json& a : dict["/Annots"]) aus.push_back(objekte["obj:" + a.get<std::string>()]["value"]);
  }
  return aus;
}

// Makes an entry comparable as plain text: "-" if it is missing, a string without qpdf's "u:"
// mark, everything else as compact JSON such as "[0,0,2]". An entry that is present but empty
// gives "", which keeps it apart from a missing one.
std::string wort(const Json& a, const char* schluessel) {
  if (!a.contains(schluessel)) return "-";
  const std::string s = a[schluessel].is_string() ? a[schluessel].get<std::string>() : a[schluessel].dump();
  return s.starts_with("u:") ? s.substr(2) : s;
}

TEST(AnmerkungenSchreiben, StandardEintraege) {
  // In `inhalt` and `weitere`, "-" demands that the entry be absent, as wort() reports it.
  struct Fall {
    AnmerkungsArt art;
    const char *subtyp, *inhalt;
    std::vector<std::pair<const char*, const char*>> weitere{};
  };
  // Coordinates are those of the file, 30 and 50 above the model's: /L begins at (90, 100) for a
  // line that begins at (60, 50). Replacements and redactions are not in the table, since the one
  // yields two annotations and the other none, and aus[i] would no longer belong to faelle[i].
  const Fall faelle[] = {
      {freihand, "/Ink", "-", {{"/InkList", "[[90,100,110,150,130,100,150,150,170,100]]"}, {"/Border", "[0,0,2]"}}},
      {marker, "/Ink", "-", {{"/BM", "/Multiply"}}},
      {linie, "/Line", "-", {{"/L", "[90,100,170,150]"}, {"/InkList", "-"}}},
      {pfeil, "/Line", "-", {{"/LE", R"(["/None","/OpenArrow"])"}}},
      {rechteck, "/Square", "-", {{"/Rect", "[88,98,172,152]"}, {"/CA", "1"}, {"/F", "4"}, {"/Subj", "Rechteck"}}},
      {ellipse, "/Circle", "-"},
      {hervorheben, "/Highlight", "-", {{"/QuadPoints", "[90,132,170,132,90,120,170,120]"}, {"/AP", "-"}}},
      {unterstreichen, "/Underline", "-", {{"/QuadPoints", "[90,132,170,132,90,120,170,120]"}}},
      {durchstreichen, "/StrikeOut", "-"},
      {text, "/Stamp", "Prüfung: 5 €\nzweite Zeile"},
      {notiz, "/Text", "", {{"/Name", "/Comment"}, {"/Rect", "[120,120,140,140]"}, {"/F", "28"}}},
      {messung, "/Stamp", "3,33 m"},
      {unterschrift, "/Ink", "-", {{"/InkList", "[[90,100,130,150,170,100]]"}}},
      {bild, "/Stamp", "Bild", {{"/Rect", "[89,99,171,151]"}}},
      {flaeche, "/Stamp", "2,74 m²"},
      {umfang, "/Stamp", "U: 7,65 m"},
      {winkel, "/Stamp", "58,5°"},
      {polylinie, "/Stamp", "L: 5,10 m"},
      {zaehlen, "/Stamp", "Anzahl 3"},
      {stempel, "/Stamp", "GEPRÜFT am 1. Mai"},
      {wolke, "/Square", "-"},
      {textkasten, "/Stamp", "Im Kasten\nsteht Text"},
      {legende, "/Stamp", "Hierhin"},
      {vieleck, "/Polygon", "-", {{"/Vertices", "[90,100,170,110,130,160]"}}},
      {streckenzug, "/PolyLine", "-", {{"/Vertices", "[90,100,170,110,130,160]"}}},
      {einfuegen, "/Caret", "neu", {{"/Subj", "Inserted Text"}}},
      {anhang, "/FileAttachment", "Anhang", {{"/Name", "/Paperclip"}}},
      {ton, "/Stamp", "Ton"},  // without a recording it stays a placeholder
      {link, "/Link", "-", {{"/Border", "[0,0,0]"}}},
  };
  // The expected texts depend on the language: "Rechteck" as the subject, and the comma in "3,33
  // m".
  Sprache::einstellen("de");
  std::vector<AnmerkungPtr> alle;
  for (const Fall& f : faelle) alle.push_back(muster(f.art));
  const std::vector<Json> aus = annotationen(geschrieben(testPdf({seite()}), {{0, alle}}));
  ASSERT_EQ(aus.size(), std::size(faelle));
  for (size_t i = 0; i < aus.size(); ++i) {
    SCOPED_TRACE(nameVon(faelle[i].art));
    EXPECT_EQ(wort(aus[i], "/Subtype"), faelle[i].subtyp);
    EXPECT_EQ(wort(aus[i], "/Contents"), faelle[i].inhalt);
    for (const auto& [schluessel, soll] : faelle[i].weitere) EXPECT_EQ(wort(aus[i], schluessel), soll) << schluessel;
    // The private data keep the model's own coordinates.
    const AnmerkungPtr wieder = Anmerkung::fromJson(Json::parse(wort(aus[i], "/OstrelDaten")));
    // For freehand kinds privateDaten() keeps the first point alone; the others must come back
    // complete and unshifted.
    const bool inTinte = istFreihand(faelle[i].art);  // its /InkList has them
    EXPECT_EQ(wieder->punkte, inTinte ? std::vector{alle[i]->punkte.front()} : alle[i]->punkte);
  }
}

TEST(AnmerkungenSchreiben, AntwortenStatusUndMarke) {
  const Zeitpunkt zeit = *isoLesen("2024-05-06T07:08:09");
  const AnmerkungPtr a = muster(rechteck)->kopie([&](auto& k) {
    k.autor = "Ada", k.status = KommentarStatus::abgelehnt, k.markiert = true, k.gesperrt = true;
    k.antworten = {{"Bo", "Warum?", zeit}, {"", "Darum.", zeit}};
    k.erstellt = k.geaendert = zeit;
  });
  // The link in front moves the rectangle to index 1, so its notes begin at index 2. The six are
  // the link, the rectangle, two answers, one state and one mark.
  const std::vector<Json> aus = annotationen(geschrieben(testPdf({seite()}), {{0, {muster(link), a}}}));
  ASSERT_EQ(aus.size(), 6u);
  // Print 4 plus locked 128.
  EXPECT_EQ(wort(aus[1], "/F"), "132");
  // Sixteen characters are "D:" and the fourteen digits of the time; what may follow, such as a
  // time zone, is cut off.
  EXPECT_EQ(wort(aus[1], "/M").substr(0, 16), "D:20240506070809");
  // The columns are /Contents, /T, /State and /F. The second answer has no author, so its /T is
  // missing. Flag 32 means not shown on screen, and the state notes add 2 for hidden: 34. No
  // author was set for the status, yet its note names Ada, the author of the annotation.
  const char* soll[][4] = {{"Warum?", "Bo", "-", "32"},
                           {"Darum.", "-", "-", "32"},
                           {"Ada hat den Status auf \"Abgelehnt\" gesetzt", "Ada", "Rejected", "34"},
                           {"Ada hat den Kommentar markiert", "Ada", "Marked", "34"}};
  // All four notes must point at the same object: they hang side by side on it instead of forming
  // a chain.
  const std::string ziel = wort(aus[2], "/IRT");
  EXPECT_TRUE(ziel.ends_with(" 0 R"));
  for (size_t i = 0; i < 4; ++i) {
    const Json& notiz = aus[i + 2];
    EXPECT_EQ(wort(notiz, "/Contents"), soll[i][0]);
    EXPECT_EQ(wort(notiz, "/T"), soll[i][1]);
    EXPECT_EQ(wort(notiz, "/State"), soll[i][2]);
    EXPECT_EQ(wort(notiz, "/F"), soll[i][3]);
    EXPECT_EQ(wort(notiz, "/IRT"), ziel);
    // The 20 by 20 note sits in the upper left corner of the rectangle's outline, at (88, 152).
    EXPECT_EQ(wort(notiz, "/Rect"), "[88,132,108,152]");
  }
}

TEST(AnmerkungenSchreiben, ErsetzenIstStrichMitEinfuegezeichen) {
  const std::vector<Json> aus = annotationen(geschrieben(testPdf({seite()}), {{0, {muster(ersetzen)}}}));
  ASSERT_EQ(aus.size(), 2u);
  // Joins several entries into one comparison: the final "-" says that the strike-out has no
  // /Contents. The new text stands in the sign instead, which is the second annotation.
  EXPECT_EQ(wort(aus[0], "/Subtype") + wort(aus[0], "/RT") + wort(aus[0], "/Contents"), "/StrikeOut/Group-");
  EXPECT_EQ(wort(aus[1], "/Subtype") + wort(aus[1], "/IT") + wort(aus[1], "/Contents"), "/Caret/Replaceneu");
  // What holds for the one part holds for the other.
  const AnmerkungPtr verborgen = muster(ersetzen)->kopie([](auto& k) {
    k.druckbar = false;
    k.ebene = "Prüfer";
  });
  // The loop runs over both parts. Flag 0 means not printable, and the layer must stand in the
  // sign as well as in the strike-out.
  for (const Json& teil : annotationen(geschrieben(testPdf({seite()}), {{0, {verborgen}}})))
    EXPECT_EQ(wort(teil, "/F") + wort(teil, "/OstrelEbene"), "0Prüfer");
}

TEST(AnmerkungenSchreiben, LinksDateienUndToene) {
  const auto mitText = [](AnmerkungsArt art, const char* text) {
    return muster(art)->kopie([&](auto& k) { k.text = text; });
  };
  // 800 samples at 8000 per second make a tenth of a second of sound.
  const Bytes wav = wavSchreiben({.bits = 8, .kanaele = 1, .rate = 8000, .proben = Bytes(std::string(800, 'x'))});
  const AnmerkungPtr datei =
      mitText(anhang, "Plan ä.txt")->kopie([](auto& k) { k.datei = Bytes(std::string("Inhalt")); });
  // Everything goes onto the second page, where the sound is the sixth in the list. That gives the
  // name "t1x5" under which the recording is handed over.
  const Bytes pdf = geschrieben(testPdf({seite(), seite()}),
                                {{1,
                                  {mitText(link, " seite:2 "), mitText(link, "seite:9"), mitText(link, " a@b.de "),
                                   mitText(link, ""), datei, muster(ton)}}},
                                {}, {{"t1x5", wav}});
  const std::vector<Json> aus = annotationen(pdf);
  ASSERT_EQ(aus.size(), 6u);
  // The blanks around the target are dropped, and "seite:2" becomes a destination that shows the
  // whole page.
  EXPECT_TRUE(wort(aus[0], "/Dest").ends_with("0 R\",\"/Fit\"]")) << wort(aus[0], "/Dest");
  // The document has two pages, so a link to page 9 gets neither a destination nor an action, but
  // the annotation itself is still written.
  EXPECT_EQ(wort(aus[1], "/Dest") + wort(aus[1], "/A"), "--");
  // A mail address also loses its blanks and gets no scheme in front.
  EXPECT_EQ(wort(aus[2]["/A"], "/URI"), "a@b.de");
  EXPECT_EQ(wort(aus[3], "/A"), "-");
  EXPECT_NE(ausgabe("pdfdetach -list {}", pdf).find("Plan ä.txt"), std::string::npos);
  EXPECT_EQ(ausgabe("pdfdetach -save 1 -o {}.txt {}; cat {}.txt", pdf), "Inhalt");
  // With a recording the placeholder becomes a real sound annotation; without one it stays a
  // /Stamp, as in StandardEintraege.
  EXPECT_EQ(wort(aus[5], "/Subtype") + wort(aus[5], "/Name"), "/Sound/Speaker");
}

// What the standard fonts lack comes in embedded ones, a given font serves for everything.
TEST(AnmerkungenSchreiben, AlleSchriftenDerWelt) {
  // The first three lines hold letters outside the standard fonts' Western set; the last one can
  // do without an embedded font.
  const char* zeilen[] = {"Işık İstanbul", "Ελλάδα", "Привет", "Größe 5 €"};
  std::vector<AnmerkungPtr> texte;
  // The size before each insertion sets place and weight: the lines stand at y = 140, 120, 100 and
  // 80, and the second and fourth are bold. The fourth is thus the one that calls for
  // Helvetica-Bold.
  for (const char* zeile : zeilen)
    texte.push_back(neueAnmerkung({.art = text,
                                   .punkte = {{20, 140 - 20.0 * double(texte.size())}},
                                   .text = zeile,
                                   .format = {.fett = texte.size() % 2 == 1}}));
  const char* fremd = "/usr/share/fonts/truetype/dejavu/DejaVuSerif.ttf";
  for (const bool mitgegeben : {false, true}) {
    // On systems without this font the second pass is left out, and the first still runs.
    if (mitgegeben && !dateiDa(fremd)) continue;
    const Bytes pdf =
        geschrieben(testPdf({seite()}), {{0, texte}}, mitgegeben ? std::optional(dateiLesen(fremd)) : std::nullopt);
    const std::string lesbar = ausgabe("pdftotext {} -", pdf), schriften = ausgabe("pdffonts {}", pdf);
    for (const char* zeile : zeilen) EXPECT_NE(lesbar.find(zeile), std::string::npos) << zeile;
    // Needed in both passes: for the letters the standard fonts lack, or for everything once a
    // font is given.
    EXPECT_NE(schriften.find("CID TrueType"), std::string::npos);
    // The standard font must appear exactly when no font was given.
    EXPECT_EQ(schriften.find("Helvetica-Bold") == std::string::npos, mitgegeben) << schriften;
    // Four short lines must not make the file grow by whole fonts.
    EXPECT_LT(pdf.size(), 60'000u);
  }
}

TEST(AnmerkungenSchreiben, StempelUndBilderMischen) {
  const auto multipliziert = [](auto& k) { k.objektMischmodus = Mischmodus::multiplizieren; };
  Testseite gruen = seite();
  // Covers the entire media box, so that the picture lies on pure green wherever it is.
  gruen.inhalt = "0 1 0 rg 0 0 400 400 re f";
  const Bytes pdf = geschrieben(testPdf({gruen}), {{0, {muster(AnmerkungsArt::bild)->kopie(multipliziert)}}});
  const Bild bild = gemalt(pdf)[0];
  // Row 85 is about y = 75 in the model, in the middle of the picture, which spans roughly 60 to
  // 140 by 50 to 100. Multiplying red (1, 0, 0) by green (0, 1, 0) gives black; painted normally,
  // the red would stay and the sum would be 255.
  const unsigned char* p = bild.pixel(80, 85);
  EXPECT_EQ(p[0] + p[1] + p[2], 0);  // red on green
}

TEST(AnmerkungenSchreiben, VieleGezaehlteStehenWieWenige) {
  std::vector<PdfPunkt> punkte;
  // Twelve columns 14 apart and ten rows 13 apart; `i / 12` is a whole-number division. The points
  // reach from (20, 20) to (174, 137).
  for (int i = 0; i < 120; ++i) punkte.push_back({20.0 + i % 12 * 14, 20.0 + i / 12 * 13});
  const AnmerkungPtr a = muster(zaehlen)->mitPunkten(punkte);
  const Bytes pdf = geschrieben(testPdf({seite()}), {{0, {a}}});
  const Farbspur s = spur(gemalt(pdf)[0], 0);
  // The box of the points, grown by the 6 that a mark extends to each side: 20 - 6 = 14, 174 + 6 =
  // 180, 137 + 6 = 143.
  EXPECT_TRUE(s.ort.ungefaehr({14, 14, 180, 143}, 1.5)) << textForm(s.ort);
  EXPECT_NE(ausgabe("pdftotext {} -", pdf).find("120"), std::string::npos);
  EXPECT_EQ(PdfDatei(pdf).seiten().size(), 1u);
}

// The measured value counts it.
TEST(AnmerkungenSchreiben, WasSichKreuztIstGanzGefuellt) {
  // A five-pointed star drawn in one stroke, whose lines cross and enclose a pentagon in the
  // middle.
  const AnmerkungPtr stern =
      neueAnmerkung({.art = flaeche, .punkte = {{100, 150}, {59, 23}, {167, 102}, {33, 102}, {141, 23}}});
  const Bild bild = gemalt(geschrieben(testPdf({seite()}), {{0, {stern}}}))[0];
  // The pixel lies at about (100, 94.5), inside that pentagon, which the outline circles twice.
  // The even-odd rule would leave it white; the nonzero rule fills it.
  EXPECT_LT(bild.pixel(100, int(HOEHE) - 95)[0], 250);
}

TEST(AnmerkungenSchreiben, Fehler) {
  // Returns the message of the exception, or an empty string if writing went through.
  const auto meldung = [](Seitenanmerkungen a) -> std::string {
    try {
      geschrieben(testPdf({seite()}), std::move(a));
    } catch (const std::exception& e) {
      return e.what();
    }
    return {};
  };
  EXPECT_EQ(meldung({{3, {}}}), "");
  // Indices count from 0, messages from 1: index 3 is reported as page 4. The empty list above
  // names the same page and must pass, since that page is never loaded.
  EXPECT_EQ(meldung({{3, {muster(linie)}}}), "Seite 4 ließ sich nicht laden");
  EXPECT_EQ(meldung({{0, {muster(bild)->kopie([](auto& k) { k.bild = nullptr; })}}}), "Bild ohne Bilddaten");
}

}  // namespace
}  // namespace ostrel
