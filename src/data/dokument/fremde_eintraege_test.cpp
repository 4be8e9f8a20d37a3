// Other people's entries are believed, and what was not changed here is not written anew: one table over all kinds of
// annotations, each changed in the file as another program would, while only another comment is changed here.
#include <gtest/gtest.h>

#include <algorithm>

#include "data/dokument/ablage.h"
#include "data/dokument/test_dokument.h"
#include "data/pdf_roh/anmerkungen/annotationen_liste.h"
#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdfium/test_schreiben.h"
#include "grund/json.h"

namespace ostrel {
namespace {

using enum AnmerkungsArt;

// A fixed time for the answers and for comments that are sent back, so that dates read from a file
// can be compared exactly. The result of isoLesen is dereferenced at once, so the text has to stay
// a readable ISO time.
const Zeitpunkt FRUEH = *isoLesen("2026-03-07T14:05:09Z");

// Even places of an array are taken as x, odd ones as y, counted by what is already in `aus`: [10
// 20 110 70] moved by 30, -10 gives [40 10 140 60]. A nested array, as in /InkList, calls this
// again and begins its own count at 0. Each innermost value has to be a number, since zahl() is
// dereferenced.
PdfWert verschoben(const PdfRoh& roh, const PdfWert& liste, double x, double y) {
  std::vector<PdfWert> aus;
  for (const PdfWert& w : roh.array(liste).liste())
    aus.push_back(w.istListe() ? verschoben(roh, w, x, y) : PdfWert(*w.zahl() + (aus.size() % 2 ? y : x)));
  return PdfWert::liste(std::move(aus));
}

// A page with one comment of each kind, and one more in front of all; page 2 is where the link leads.
struct FremdeEintraege : testing::Test {
  // Runs parallel to the comments on the page, but one place behind: arten[i] belongs to comment i
  // + 1, because the plain rectangle from SetUp is comment 0.
  std::vector<AnmerkungsArt> arten;
  // The saved start of each test. Tests open it anew instead of sharing a document, so a change in
  // one row or test cannot reach the next.
  Bytes pdf;

  // The rectangle goes in first and gets no answers, state or mark; tests use it as the comment
  // that may change, or as the one with nothing below it. Every other kind except schwaerzung
  // follows with the same author, two answers, a state and a mark.
  void SetUp() override {
    const auto b = geoeffnet(textSeiten(3));
    b->anmerkungHinzufuegen(0, testRechteck());
    for (const AnmerkungsArt art : alle<AnmerkungsArt>()) {
      if (art == schwaerzung) continue;
      arten.push_back(art);
      b->anmerkungHinzufuegen(0, muster(art)->kopie([&](AnmerkungsDaten& a) {
        a.autor = "Jürgen";
        // Both answers have the same author and time and differ in their text only. Tests rely on
        // this order: "eins" is the first note below a comment, "zwei" the second.
        a.antworten = {{"Ada", "eins", FRUEH}, {"Ada", "zwei", FRUEH}};
        a.status = KommentarStatus::angenommen;
        a.markiert = true;
        // Page numbers in this text count from 1, so "seite:3" is the page with index 2.
        if (art == link) a.text = "seite:3";
        if (art == anhang || art == ton) a.datei = Bytes("Inhalt");
      }));
    }
    pdf = abwarten(b->speichern());
  }

  // The objects of the comments, in their order.
  static std::vector<int> objekte(const PdfObjekte& roh) {
    // Only entries with /OstrelDaten count, which leaves out popups, answers and whatever another
    // program added. What comes back are object numbers in the order of /Annots on the first page.
    std::vector<int> aus;
    const PdfWert liste = roh.array(roh.seiten()[0].dict["/Annots"]);
    for (const PdfWert& a : liste.liste())
      if (roh.dict(a).hat("/OstrelDaten")) aus.push_back(a.verweis());
    return aus;
  }
  // Finds what points directly at `kommentar` with /IRT. That includes the notes that carry a
  // state or a mark, not just answers; an answer to an answer is not found, and entries with /RT
  // are left out.
  static std::vector<int> notizen(const PdfObjekte& roh, int kommentar) {
    std::vector<int> aus;
    const PdfWert liste = roh.array(roh.seiten()[0].dict["/Annots"]);
    for (const PdfWert& a : liste.liste())
      if (roh.dict(a)["/IRT"].verweis() == kommentar && !roh.dict(a).hat("/RT")) aus.push_back(a.verweis());
    return aus;
  }

  using Aendern = std::function<void(PdfRoh&, int n, AnmerkungsArt)>;
  using Pruefen = std::function<void(const Anmerkung& vorher, const Anmerkung& nachher)>;

  // `aendern` is what the other program does to each comment.
  void fall(const char* was, const Aendern& aendern, const Pruefen& pruefen) {
    SCOPED_TRACE(was);
    const auto vorher = geoeffnet(pdf)->eintraege()[0]->anmerkungen;
    PdfRoh roh(pdf);
    const std::vector<int> nummern = objekte(roh);
    // Has to stop the row here, because the loops below use nummern[i + 1] without checking.
    ASSERT_EQ(nummern.size(), arten.size() + 1);
    for (size_t i = 0; i < arten.size(); ++i) aendern(roh, nummern[i + 1], arten[i]);
    // The numbers gathered above are used for this file and for the saved one, so they must hold
    // through both ways of writing.
    const Bytes fremd = roh.schreiben();
    const auto b = geoeffnet(fremd);
    const auto gezeigt = b->eintraege()[0]->anmerkungen;
    ASSERT_EQ(gezeigt.size(), vorher.size());
    // Without a real change on this page the save would prove little. The page's comments have to
    // be saved again for comment 0, and the others must still keep their objects.
    b->anmerkungErsetzen(0, gezeigt[0], gezeigt[0]->kopie([](AnmerkungsDaten& a) { a.farbe = 0xFF00AA00; }));
    const Bytes danach = abwarten(b->speichern());
    const PdfDatei alt(fremd), neu(danach);
    // Covers the changed comment as well: it keeps its object number and its place among the
    // others.
    EXPECT_EQ(objekte(neu), objekte(alt));
    const auto wieder = geoeffnet(danach)->eintraege()[0]->anmerkungen;
    ASSERT_EQ(wieder.size(), vorher.size());
    EXPECT_EQ(wieder[0]->farbe, 0xFF00AA00);
    for (size_t i = 0; i < arten.size(); ++i) {
      SCOPED_TRACE(nameVon(arten[i]));
      const int n = nummern[i + 1];
      // The objects are compared as text, key by key, so a value written back with the same
      // meaning but in another form fails here.
      EXPECT_EQ(pdfWertText(neu.objekt(n)), pdfWertText(alt.objekt(n)));
      EXPECT_EQ(notizen(neu, n), notizen(alt, n));
      // Answers and states are objects of their own and must be left alone just like the comment
      // they belong to.
      for (const int notiz : notizen(alt, n)) EXPECT_EQ(pdfWertText(neu.objekt(notiz)), pdfWertText(alt.objekt(notiz)));
      // Checked twice, first on what was read from the foreign file, then on what comes back after
      // saving. A failure in the first points at reading, in the second alone at writing.
      pruefen(*vorher[i + 1], *gezeigt[i + 1]);
      pruefen(*vorher[i + 1], *wieder[i + 1]);
    }
  }
};

// Leaves out author and time, so a test can compare the order and wording of a conversation in one
// line.
std::vector<std::string> texte(const Anmerkung& a) {
  std::vector<std::string> aus;
  for (const Antwort& x : a.antworten) aus.push_back(x.text);
  return aus;
}
using Texte = std::vector<std::string>;

// Each row is a name, a change and a check, and starts again from `pdf`. A new kind of annotation
// joins all rows through SetUp, so the checks have to say which kinds they expect to react.
TEST_F(FremdeEintraege, WerdenGezeigtUndBleiben) {
  // The base of the table: if reading and writing alone altered a comment, the other rows could
  // not tell whose change they see.
  fall(
      "nothing", [](PdfRoh&, int, AnmerkungsArt) {},
      [](const Anmerkung& a, const Anmerkung& b) { EXPECT_EQ(jsonText(b.toJson()), jsonText(a.toJson())); });
  fall(
      "author, subject, lock and date",
      [](PdfRoh& roh, int n, AnmerkungsArt) {
        roh.setzen(n, "/T", PdfWert::text("Zoë"));
        roh.setzen(n, "/Subj", PdfWert::text("Statik"));
        // Bit 128 is the lock in the PDF standard and is what gesperrt is checked against; 4 lets
        // the comment be printed.
        roh.setzen(n, "/F", PdfWert(4 | 128));
        roh.setzen(n, "/M", PdfWert::text("D:20260401120000Z"));
      },
      [](const Anmerkung& a, const Anmerkung& b) {
        EXPECT_EQ(b.autor, "Zoë");
        EXPECT_EQ(b.geaendert, isoLesen("2026-04-01T12:00:00Z"));
        EXPECT_TRUE(b.gesperrt);
        // For einfuegen and ersetzen the foreign subject is not expected to show up in betreff, so
        // they are left out.
        if (a.art != einfuegen && a.art != ersetzen) EXPECT_EQ(b.betreff, "Statik");
      });
  fall(
      "moved, with all that says where it is",
      [](PdfRoh& roh, int n, AnmerkungsArt) {
        // Each kind has only some of these keys. Asking first keeps the row from adding geometry
        // to an object that had none.
        for (const char* k : {"/Rect", "/L", "/Vertices", "/QuadPoints", "/InkList"})
          if (roh.objekt(n).hat(k)) roh.setzen(n, k, verschoben(roh, roh.objekt(n)[k], 30, -10));
      },
      [](const Anmerkung& a, const Anmerkung& b) {
        // The outline is compared with a tolerance of 0.6, since it is read back from rounded
        // numbers and frames, not copied.
        const PdfRechteck soll = a.umriss().verschoben(30, -10);
        EXPECT_TRUE(b.umriss().ungefaehr(soll, 0.6)) << textForm(b.umriss()) << textForm(soll);
      });
  fall(
      "a line turned round, and one point of it moved",
      [](PdfRoh& roh, int n, AnmerkungsArt) {
        const PdfWert a = roh.objekt(n);
        // /L holds x and y of the start, then of the end. Swapping the pairs turns [10 20 110 70]
        // into [110 70 10 20], so the first point must afterwards be the former last one.
        if (const PdfWert l = a["/L"]; l.istListe()) roh.setzen(n, "/L", PdfWert::liste({l[2], l[3], l[0], l[1]}));
        if (PdfWert v = a["/Vertices"]; v.istListe()) {
          // The array runs x0 y0 x1 y1, so place 3 is the y of the second point, which the check
          // finds again as punkte[1].y. There must be at least two points.
          v.listeAendern()[3] = PdfWert(*v[3].zahl() + 20);
          roh.setzen(n, "/Vertices", v);
        }
      },
      [](const Anmerkung& a, const Anmerkung& b) {
        if (a.art == linie || a.art == pfeil) {
          EXPECT_LT(abstand(b.punkte.front(), a.punkte.back()), 0.1);
          EXPECT_LT(abstand(b.punkte.back(), a.punkte.front()), 0.1);
        } else if (a.art == streckenzug || a.art == vieleck) {
          EXPECT_NEAR(b.punkte[1].y, a.punkte[1].y + 20, 0.1);
        } else {
          // All other kinds must keep their points exactly, even where their object has one of the
          // two arrays.
          EXPECT_EQ(b.punkte, a.punkte);
        }
      });
  fall(
      "thicker, in a larger frame",
      [](PdfRoh& roh, int n, AnmerkungsArt) {
        const PdfWert a = roh.objekt(n);
        // Objects that state no width, links and text markings stay as they were; for them the
        // check expects the same width and frame.
        if (!a.hat("/BS") && !a.hat("/Border")) return;
        if (a["/Subtype"].istName("/Link") || a.hat("/QuadPoints")) return;
        const PdfWert r = a["/Rect"];
        // /BS is asked first because it takes precedence over /Border in the PDF standard. In
        // /Border the width is the third number, after the two corner radii.
        const double breite = a.hat("/BS") ? *a["/BS"]["/W"].zahl() : *a["/Border"][2].zahl();
        roh.setzen(n, "/BS", PdfWert::dict({{"/W", PdfWert(breite + 6)}}));
        roh.setzen(n, "/Rect",
                   PdfWert::liste({*r[0].zahl() - 3, *r[1].zahl() - 3, *r[2].zahl() + 3, *r[3].zahl() + 3}));
      },
      [](const Anmerkung& a, const Anmerkung& b) {
        // `a.art <= ellipse` depends on the order of the enum: a kind put in before ellipse is
        // expected to grow thicker without being named here.
        const bool dicker =
            a.art <= ellipse || a.art == unterschrift || a.art == wolke || a.art == vieleck || a.art == streckenzug;
        EXPECT_NEAR(b.breite, a.breite + (dicker ? 6 : 0), 0.1);
        EXPECT_TRUE(b.rahmen().ungefaehr(a.rahmen(), 0.6)) << textForm(b.rahmen()) << textForm(a.rahmen());
      });
  fall(
      "one answer changed, one deleted, one added and answered",
      [](PdfRoh& roh, int n, AnmerkungsArt) {
        // Relies on the order from SetUp: at(0) is "eins", at(1) is "zwei". The states come in the
        // same list, so its length is not the number of answers.
        const std::vector<int> da = notizen(roh, n);
        roh.setzen(da.at(0), "/Contents", PdfWert::text("eins, berichtigt"));
        // The rich text is changed together with /Contents, as both hold the same words; the check
        // expects the plain wording.
        roh.setzen(da.at(0), "/RC", PdfWert::text("<body><p><b>eins</b>, berichtigt</p></body>"));
        const PdfWert liste = roh.array(roh.seiten()[0].dict["/Annots"]);
        // annotationenEntfernen takes places in /Annots, not object numbers, so the reference has
        // to be looked up first.
        const auto ort = std::ranges::find(liste.liste(), PdfWert::verweis(da.at(1)));
        annotationenEntfernen(roh, roh.seitenNummern()[0], {int(ort - liste.liste().begin())});
        // Returns the number of the new object, so that the next answer can point at it. The
        // target is part of /NM, which keeps the names apart between comments.
        const auto antwort = [&](int ziel, const char* text) {
          const int neu = roh.neu(PdfWert::dict({{"/Type", PdfWert::name("/Annot")},
                                                 {"/Subtype", PdfWert::name("/Text")},
                                                 {"/Rect", PdfWert::liste({0, 0, 9, 9})},
                                                 {"/NM", PdfWert::text(text + std::to_string(ziel))},
                                                 {"/IRT", PdfWert::verweis(ziel)},
                                                 {"/T", PdfWert::text("Bo")},
                                                 {"/Contents", PdfWert::text(text)}}));
          annotationenAnfuegen(roh, roh.seitenNummern()[0], {PdfWert::verweis(neu)});
          return neu;
        };
        // The inner call runs first: "drei" answers the comment, "vier" answers "drei". The
        // conversation is still read as one flat list, with "vier" at its end.
        antwort(antwort(n, "drei"), "vier");
      },
      [](const Anmerkung&, const Anmerkung& b) {
        EXPECT_EQ(texte(b), (Texte{"eins, berichtigt", "drei", "vier"}));
      });
  fall(
      "another state, and the mark taken off",
      [](PdfRoh& roh, int n, AnmerkungsArt) {
        // The state and the mark are two notes among the answers. Their objects stay and only
        // /State changes, so reading must follow the new value.
        for (const int notiz : notizen(roh, n)) {
          if (roh.objekt(notiz)["/State"].text() == "Accepted") roh.setzen(notiz, "/State", PdfWert::text("Rejected"));
          if (roh.objekt(notiz)["/State"].text() == "Marked") roh.setzen(notiz, "/State", PdfWert::text("Unmarked"));
        }
      },
      [](const Anmerkung&, const Anmerkung& b) {
        EXPECT_EQ(b.status, KommentarStatus::abgelehnt);
        EXPECT_FALSE(b.markiert);
      });
  fall(
      "all that was said below it deleted",
      [](PdfRoh& roh, int n, AnmerkungsArt) {
        // The places are gathered first and removed in one call. Removing them one by one would
        // shift the places of those still to come.
        std::set<int> weg;
        const std::vector<int> da = notizen(roh, n);
        const PdfWert liste = roh.array(roh.seiten()[0].dict["/Annots"]);
        for (size_t i = 0; i < liste.size(); ++i)
          if (std::ranges::count(da, liste[i].verweis())) weg.insert(int(i));
        annotationenEntfernen(roh, roh.seitenNummern()[0], weg);
      },
      [](const Anmerkung&, const Anmerkung& b) {
        EXPECT_TRUE(b.antworten.empty());
        EXPECT_EQ(b.status, KommentarStatus::keiner);
        EXPECT_FALSE(b.markiert);
      });
  fall(
      "a link that leads elsewhere",
      [](PdfRoh& roh, int n, AnmerkungsArt art) {
        if (art != link) return;
        // A link has either a destination or an action, so /Dest is emptied before /A is set.
        roh.setzen(n, "/Dest", PdfWert());
        roh.setzen(n, "/A",
                   PdfWert::dict({{"/S", PdfWert::name("/URI")}, {"/URI", PdfWert::text("https://neu.example")}}));
      },
      [](const Anmerkung& a, const Anmerkung& b) {
        EXPECT_EQ(b.text, a.art == link ? "https://neu.example" : a.text);
      });
  fall(
      "a page removed before the target of the link",
      [](PdfRoh& roh, int, AnmerkungsArt art) {
        // The row runs once per comment, but the page may go only once; the single link in `arten`
        // takes care of that.
        if (art != link) return;
        const int baum = roh.katalog()["/Pages"].verweis();
        const std::vector<int> seiten = roh.seitenNummern();
        // The middle page is dropped and /Count has to agree with the two that remain. The link
        // points at the page object, not at a number, so what was "seite:3" must now read
        // "seite:2".
        roh.setzen(baum, "/Kids", PdfWert::liste({PdfWert::verweis(seiten[0]), PdfWert::verweis(seiten[2])}));
        roh.setzen(baum, "/Count", PdfWert(2));
      },
      [](const Anmerkung& a, const Anmerkung& b) { EXPECT_EQ(b.text, a.art == link ? "seite:2" : a.text); });
}

// A changed comment stays the same one for others: what they wrote about it goes on leading to it, untouched.
TEST_F(FremdeEintraege, BleibenAmGeaendertenKommentar) {
  PdfRoh roh(pdf);
  const std::vector<int> nummern = objekte(roh);
  std::vector<int> antworten;
  // Every comment, the plain rectangle included, gets a popup and a foreign answer. antworten[i]
  // belongs to nummern[i], which the checks at the end rely on.
  for (const int n : nummern) {
    const PdfWert fenster = PdfWert::verweis(
        roh.neu(PdfWert::dict({{"/Subtype", PdfWert::name("/Popup")}, {"/Parent", PdfWert::verweis(n)}})));
    // Popup and comment point at each other: /Parent was set above, /Popup is set here once the
    // number of the popup is known.
    roh.setzen(n, "/Popup", fenster);
    annotationenAnfuegen(roh, roh.seitenNummern()[0], {fenster});
    antworten.push_back(roh.neu(PdfWert::dict({{"/Type", PdfWert::name("/Annot")},
                                               {"/Subtype", PdfWert::name("/Text")},
                                               {"/Rect", PdfWert::liste({0, 0, 9, 9})},
                                               {"/NM", PdfWert::text("fremd")},
                                               {"/RC", PdfWert::text("<p><b>Nein</b></p>")},
                                               {"/IRT", PdfWert::verweis(n)},
                                               {"/Contents", PdfWert::text("Nein")}})));
    annotationenAnfuegen(roh, roh.seitenNummern()[0], {PdfWert::verweis(antworten.back())});
  }
  const Bytes fremd = roh.schreiben();
  const auto b = geoeffnet(fremd);
  std::vector<std::pair<AnmerkungPtr, AnmerkungPtr>> paare;
  // This time all comments are changed at once: moved, answered and given another state, so each
  // of them really has to be written.
  for (const AnmerkungPtr& a : b->eintraege()[0]->anmerkungen)
    paare.emplace_back(a, a->verschoben(5, 5)->kopie([](AnmerkungsDaten& d) {
      d.antworten.push_back({"Ada", "Doch", FRUEH});
      d.status = KommentarStatus::abgelehnt;
    }));
  b->anmerkungenErsetzen(0, paare);
  const Bytes danach = abwarten(b->speichern());
  ausgabe("qpdf --check {}", danach);
  const PdfDatei alt(fremd), neu(danach);
  // Others reach a comment by its object number through /IRT and /Parent, so the number must
  // survive the rewriting.
  EXPECT_EQ(objekte(neu), nummern);
  const auto wieder = geoeffnet(danach)->eintraege()[0]->anmerkungen;
  ASSERT_EQ(wieder.size(), nummern.size());
  for (size_t i = 0; i < nummern.size(); ++i) {
    SCOPED_TRACE(nameVon(wieder[i]->art));
    // The foreign answer has rich text and a name of its own; if it were rebuilt from what is
    // shown, this comparison would fail.
    EXPECT_EQ(pdfWertText(neu.objekt(antworten[i])), pdfWertText(alt.objekt(antworten[i])));
    EXPECT_TRUE(neu.objekt(nummern[i]).hat("/Popup"));
    EXPECT_TRUE(wieder[i]->umriss().ungefaehr(paare[i].second->umriss(), 0.6));
    // What was there before comes first, then the foreign answer, then the new one. Comment 0 had
    // no answers of its own.
    EXPECT_EQ(texte(*wieder[i]), i == 0 ? (Texte{"Nein", "Doch"}) : (Texte{"eins", "zwei", "Nein", "Doch"}));
    EXPECT_EQ(wieder[i]->status, KommentarStatus::abgelehnt);
    // Only the state was changed here, so the mark from SetUp has to stay on all but the first.
    EXPECT_EQ(wieder[i]->markiert, i > 0);
  }
}

// An answer to a signed contract is only added to it.
TEST_F(FremdeEintraege, AntwortenWerdenAngehaengt) {
  // One round has a signature without /ByteRange, the other one with it. Only in the second must
  // the saved file begin with the signed one, byte for byte.
  for (const char* bereich : {"", "/ByteRange [0 10 20 9000000]"}) {
    PdfRoh roh(pdf);
    const int feld = roh.neu(
        PdfWert::aus(std::string("<< /FT /Sig /T (Feld) /V << /Name (Ada) /Contents <00> ") + bereich + " >> >>"));
    roh.katalogSetzen("/AcroForm", PdfWert::dict({{"/Fields", PdfWert::liste({PdfWert::verweis(feld)})}}));
    const Bytes signiert = roh.schreiben();
    const auto b = geoeffnet(signiert);
    const AnmerkungPtr a = b->eintraege()[0]->anmerkungen[0];
    b->anmerkungErsetzen(0, a, a->kopie([](AnmerkungsDaten& d) { d.antworten.push_back({"Ada", "Gut", FRUEH}); }));
    // Asked before saving: an answer alone must not be reported as breaking a signature.
    EXPECT_TRUE(b->gebrocheneSignaturen().empty());
    const Bytes danach = abwarten(b->speichern());
    if (*bereich) EXPECT_TRUE(danach.text().starts_with(signiert.text()));
    const int n = objekte(PdfDatei(signiert))[0];
    // The appearance of the comment on the page must stay the same; the answer is added without
    // redrawing what was signed.
    EXPECT_EQ(PdfDatei(danach).objekt(n)["/AP"], PdfDatei(signiert).objekt(n)["/AP"]);
    EXPECT_EQ(texte(*geoeffnet(danach)->eintraege()[0]->anmerkungen[0]), Texte{"Gut"});
  }
}

// What was cut comes back whole, and into another version of the document, too; a copy beside the original has none of
// what was said to that.
TEST_F(FremdeEintraege, AntwortenZiehenMitUm) {
  const auto b = geoeffnet(pdf);
  // Comment 1 is the first one with answers; comment 0 has none and would show nothing here.
  const AnmerkungPtr a = b->eintraege()[0]->anmerkungen[1];
  b->anmerkungenEntfernen(0, {a});
  // The last argument tells cutting (true) from copying (false). After a cut the first holen
  // brings the answers along, and each later one into the same document counts as a copy.
  AnmerkungsAblage::setzen({a}, b, 0, true);
  b->anmerkungenHinzufuegen({{1, AnmerkungsAblage::holen(b, 1)}});
  EXPECT_EQ(texte(*b->eintraege()[1]->anmerkungen.at(0)), (Texte{"eins", "zwei"}));
  EXPECT_TRUE(AnmerkungsAblage::holen(b, 1).at(0)->antworten.empty()) << "the second time it is a copy";
  AnmerkungsAblage::setzen({a}, b, 0, false);
  EXPECT_TRUE(AnmerkungsAblage::holen(b, 1).at(0)->antworten.empty());
  // Another opened document does not hold the original, so even a copy brings its answers there.
  EXPECT_EQ(texte(*AnmerkungsAblage::holen(geoeffnet(pdf), 1).at(0)), (Texte{"eins", "zwei"}));
}

// What somebody wrote on a photo that was placed here lies on it in each copy of the page, too.
TEST_F(FremdeEintraege, NotizenAufFotosBleibenDarauf) {
  auto b = geoeffnet(textSeiten(2));
  b->anmerkungHinzufuegen(0, testRechteck({50, 50, 200, 200}));
  b->anmerkungHinzufuegen(0, testRechteck({60, 60, 150, 150}));
  PdfRoh roh(abwarten(b->speichern()));
  const int seite = roh.seitenNummern()[0];
  PdfWert liste = roh.array(roh.objekt(seite)["/Annots"]);
  std::vector<PdfWert> alle = liste.liste();
  // The foreign text goes between the two rectangles, since the order of /Annots is the order in
  // which they lie on each other.
  alle.insert(alle.begin() + 1, PdfWert::verweis(roh.neu(PdfWert::aus(
                                    "<< /Type /Annot /Subtype /FreeText /Rect [60 60 90 90] /Contents (Riss) >>"))));
  roh.setzen(seite, "/Annots", PdfWert::liste(alle));
  const Bytes notiert = roh.nachtragen();
  // Writes the stacking of a page as letters, lowest first: F for a foreign /FreeText, E for
  // anything else. On the way it checks that no entry has /OstrelUeber in the file.
  const auto folge = [](const Bytes& datei, size_t i) {
    const PdfDatei d(datei);
    std::string aus;
    const PdfWert annots = d.array(d.seiten().at(i).dict["/Annots"]);
    for (const PdfWert& a : annots.liste()) {
      aus += d.wert(d.dict(a), "/Subtype").istName("/FreeText") ? 'F' : 'E';
      EXPECT_FALSE(d.dict(a).hat("/OstrelUeber"));
    }
    return aus;
  };
  ASSERT_EQ(folge(notiert, 0), "EFE");
  b = geoeffnet(notiert);
  EXPECT_EQ(b->fremdesDavor(0).size(), 1U);
  b->duplizieren({0});
  // The copy lands behind the original as page 1 and needs the note in the open document as well
  // as in the saved file.
  EXPECT_EQ(b->fremdesDavor(1).size(), 1U);
  EXPECT_EQ(folge(abwarten(b->speichern()), 1), "EFE");
  EXPECT_EQ(folge(abwarten(b->extrahieren({0})), 0), "EFE");
  b = geoeffnet(textSeiten(1));
  abwarten(b->einfuegen(notiert, "a.pdf", 1));
  EXPECT_EQ(b->fremdesDavor(1).size(), 1U);
  b->anmerkungHinzufuegen(1, testRechteck({70, 70, 80, 80}));
  EXPECT_EQ(folge(abwarten(b->speichern()), 1), "EFEE") << "what is new lies above all";
  for (const bool grau : {true, false}) {  // the page is written anew
    // Opened again in each round, so the second way of rewriting the page does not start from the
    // result of the first.
    b = geoeffnet(notiert);
    if (grau) abwarten(b->inGraustufen());
    if (!grau) abwarten(b->seitenNormalisieren(300, 400));
    EXPECT_EQ(b->fremdesDavor(0).size(), 1U) << grau;
    EXPECT_EQ(folge(abwarten(b->speichern()), 0), "EFE") << grau;
  }
}

// Cropped, merged, copied: what others said below a comment is theirs, and earlier judgements stay beside the last.
TEST_F(FremdeEintraege, NotizenBleibenAufNeuGeschriebenenSeiten) {
  // Builds a conversation by hand: an answer with rich text, an answer to that answer and two
  // judgements by different people. Then it sends the page through several operations that write
  // it anew and compares the whole thread.
  auto b = geoeffnet(textSeiten(1));
  b->anmerkungHinzufuegen(0, neueAnmerkung({.art = notiz, .punkte = {{90, 90}}, .text = "Stimmt das?"}));
  PdfRoh roh(abwarten(b->speichern()));
  const int seite = roh.seitenNummern()[0];
  PdfWert liste = roh.array(roh.objekt(seite)["/Annots"]);
  // Adds a note answering object `zu` and returns its number for further answers. It only extends
  // the local `liste`; the page sees the notes once that is set as /Annots below.
  const auto dazu = [&](int zu, const std::string& eintraege) {
    liste.anfuegen(PdfWert::verweis(roh.neu(PdfWert::aus("<< /Type /Annot /Subtype /Text /Rect [90 70 110 90] /F 30 " +
                                                         eintraege + " /IRT " + std::to_string(zu) + " 0 R >>"))));
    return liste[liste.size() - 1].verweis();
  };
  const int kommentar = objekte(roh).at(0);
  roh.setzen(kommentar, "/RC", PdfWert::text("<p>Stimmt <i>das</i>?</p>"));
  const int eins = dazu(kommentar, "/T (Bo) /NM (b1) /Contents (Ja) /RC (<p><b>Ja</b></p>) /M (D:20260301120000Z)");
  dazu(eins, "/T (Cy) /NM (c1) /Contents (Nein) /M (D:20260302120000Z)");
  dazu(kommentar, "/T (Bo) /NM (b2) /State (Accepted) /StateModel (Review) /M (D:20260303120000Z)");
  // The later judgement decides the state shown, here abgelehnt, while the earlier one has to
  // remain in the file.
  dazu(kommentar, "/T (Cy) /NM (c2) /State (Rejected) /StateModel (Review) /M (D:20260304120000Z)");
  roh.setzen(seite, "/Annots", liste);
  const Bytes fremd = roh.schreiben();

  // Turns all threads of a file into one line. A comment of our own gives its rich text; a note
  // gives name, state and rich text, then ">" and the name of what it answers, left empty for a
  // comment of our own. So "c1>b1" means that c1 answers b1, and "b2Accepted>" is a judgement on
  // the comment itself.
  const auto faden = [](const Bytes& pdf) {
    const PdfDatei d(pdf);
    std::string aus;
    for (const int n : d.seitenNummern())
      for (const PdfWert& a : d.array(d.objekt(n)["/Annots"]).liste())
        if (const PdfWert x = d.dict(a); x.hat("/OstrelDaten"))
          aus += x["/RC"].text() + " ";
        else if (x.hat("/IRT"))
          aus += x["/NM"].text() + x["/State"].text() + x["/RC"].text() + ">" +
                 (d.dict(x["/IRT"]).hat("/OstrelDaten") ? "" : d.dict(x["/IRT"])["/NM"].text()) + " ";
    return aus;
  };
  const std::string alle = "<p>Stimmt <i>das</i>?</p> b1<p><b>Ja</b></p>> c1>b1 b2Accepted> c2Rejected> ";
  b = geoeffnet(fremd);
  abwarten(b->zuschneiden({0}, {{0, {10, 10, 600, 780}}}));
  EXPECT_EQ(faden(abwarten(b->speichern())), alle);
  EXPECT_EQ(texte(*b->eintraege()[0]->anmerkungen.at(0)), (Texte{"Ja", "Nein"}));
  EXPECT_EQ(b->eintraege()[0]->anmerkungen[0]->status, KommentarStatus::abgelehnt);
  b = geoeffnet(fremd);
  // The page becomes several, and `faden` reads them all, so a thread that was doubled or lost on
  // one of the parts would show.
  abwarten(b->seitenAufteilen({0}, {.inhaltEntfernen = true}));
  EXPECT_EQ(faden(abwarten(b->speichern())), alle);
  b = geoeffnet(textSeiten(1));
  abwarten(b->einfuegen(fremd, "fremd.pdf"));
  EXPECT_EQ(faden(abwarten(b->speichern())), alle);

  b = geoeffnet(fremd);  // cut out and pasted into another document
  AnmerkungsAblage::setzen(b->eintraege()[0]->anmerkungen, b, 0, true);
  b->anmerkungenAendern(0, {});
  const auto anderes = geoeffnet(textSeiten(1));
  anderes->anmerkungenHinzufuegen({{0, AnmerkungsAblage::holen(anderes, 0)}});
  // In the other document the notes keep their rich text, states and order, but no /NM is
  // expected, nor the rich text of the comment. The leading space is the comment itself, and the
  // lone ">" is the answer that had neither rich text nor state.
  EXPECT_EQ(faden(abwarten(anderes->speichern())), " <p><b>Ja</b></p>> > Accepted> Rejected> ");

  roh.setzen(kommentar, "/NM", PdfWert());  // as in older files
  b = geoeffnet(roh.schreiben());
  b->drehen({0}, DrehRichtung::rechts);
  abwarten(b->zuschneiden({0}, {{0, {10, 10, 600, 580}}}));
  EXPECT_EQ(faden(abwarten(b->speichern())), alle) << "turned before";
}

// A colleague answers and sends the comments back: each is there once.
TEST_F(FremdeEintraege, EingeleseneKommentareBekommenNurWasNeuIst) {
  // Sends every comment back with the answer "Ja" and its own name, which is how it is recognised;
  // the last one also comes with another text and date.
  const auto b = geoeffnet(pdf);
  std::vector<AnmerkungPtr> zurueck;
  const AnmerkungPtr davor = b->eintraege()[0]->anmerkungen.at(0);
  for (const AnmerkungPtr& a : b->eintraege()[0]->anmerkungen)
    zurueck.push_back(a->kopie([&](AnmerkungsDaten& d) {
      d.name = b->nameVon(a);
      d.antworten.push_back({"Bo", "Ja", FRUEH});
    }));
  zurueck.back() = zurueck.back()->kopie([](AnmerkungsDaten& d) {
    d.text = "mit anderen Worten";
    d.geaendert = FRUEH;
  });
  const size_t vorher = zurueck.size();
  b->kommentareEinlesen({{0, zurueck}});
  const SeitenStand einmal = b->stand();
  b->kommentareEinlesen({{0, zurueck}});
  // Reading the same comments in again must leave the very same state, otherwise an empty step
  // could be undone.
  EXPECT_EQ(b->stand(), einmal) << "nothing to undo";
  const auto jetzt = b->eintraege()[0]->anmerkungen;
  // Only the comment with the other words is added, behind the rest. The others just receive the
  // new answer.
  ASSERT_EQ(jetzt.size(), vorher + 1);
  EXPECT_EQ(texte(*jetzt[0]), Texte{"Ja"});
  EXPECT_EQ(b->zeitenVon(*jetzt[0]), b->zeitenVon(*davor)) << "an answer does not change what it answers";
  EXPECT_EQ(texte(*jetzt[1]), (Texte{"eins", "zwei", "Ja"}));
  // The original of the reworded comment does not get "Ja"; that came with the other version.
  EXPECT_EQ(texte(*jetzt[vorher - 1]), (Texte{"eins", "zwei"}));
  EXPECT_EQ(jetzt[vorher]->text, "mit anderen Worten");
  EXPECT_NE(jetzt[vorher]->betreffWirksam(), jetzt[vorher - 1]->betreffWirksam()) << "one can tell them apart";
  EXPECT_EQ(b->zeitenVon(*jetzt[vorher]).second, FRUEH);
  // The reworded one arrived under the name of the original, so it has to be given another. Two
  // comments with one name could not be told apart the next time.
  EXPECT_NE(b->nameVon(jetzt[vorher]), b->nameVon(jetzt[vorher - 1]));
}

// In comment files the value of a measurement and what was said about it are one text.
TEST_F(FremdeEintraege, BenannteMessungenKommenNichtDoppelt) {
  const auto b = geoeffnet(textSeiten(1));
  const AnmerkungPtr wand =
      neueAnmerkung({.art = AnmerkungsArt::messung, .punkte = {{50, 50}, {150, 50}}, .messKommentar = "Außenwand"});
  b->anmerkungHinzufuegen(0, wand);
  // Comes back as a plain line with the same points and name, and with the text that messInhalt()
  // makes. It must be recognised as the measurement it was, although kind and text field differ.
  b->kommentareEinlesen({{0,
                          {neueAnmerkung({.art = AnmerkungsArt::linie,
                                          .punkte = wand->punkte,
                                          .text = wand->messInhalt(),
                                          .name = b->nameVon(wand)})}}});
  EXPECT_EQ(b->eintraege()[0]->anmerkungen.size(), 1u);
}

// Reads the same things in repeatedly and counts: two comments here and one new one make three,
// however often they come. Then the same is done with bare conversations, which makes four.
TEST_F(FremdeEintraege, BeantworteteKommentareBleibenDieselben) {
  const auto b = geoeffnet(textSeiten(1));
  const auto notizMit = [](const char* text, double y) {
    return neueAnmerkung({.art = notiz, .punkte = {{50, y}}, .text = text});
  };
  b->anmerkungenHinzufuegen({{0, {notizMit("Quelle fehlt", 100), notizMit("Datum?", 200)}}});
  // Fetches the list anew at each call, so the checks see the state after the last import and not
  // an earlier one.
  const auto hier = [&] { return b->eintraege()[0]->anmerkungen; };
  const std::string name = b->nameVon(hier()[0]);
  const AnmerkungPtr beantwortet = hier()[0]->kopie([&](AnmerkungsDaten& d) {
    d.name = name;
    d.antworten.push_back({"Bo", "Ja", FRUEH});
  });
  // Has a name of its own, by which the second and third import find it again instead of adding it
  // once more.
  const AnmerkungPtr neue = notizMit("Sehr gut", 300)->kopie([](AnmerkungsDaten& d) { d.name = "bo-1"; });
  for (int i = 0; i < 3; ++i) b->kommentareEinlesen({{0, {beantwortet, neue}}});
  ASSERT_EQ(hier().size(), 3u);
  EXPECT_EQ(b->nameVon(hier()[0]), name);
  EXPECT_EQ(texte(*hier()[0]), Texte{"Ja"});

  // Nothing but what was said comes back, also to a comment that is gone.
  const auto gespraech = [&](const std::string& zu, const char* antwort, KommentarStatus status) {
    return neueAnmerkung({.art = notiz,
                          .punkte = {{50, 100}},
                          .antworten = {{"Cy", antwort, FRUEH}},
                          .status = status,
                          .statusAutor = "Cy",
                          .statusZeit = FRUEH,
                          .name = zu});
  };
  // Goes through the second argument, for conversations only. `name` is known and receives "Nein"
  // once in spite of two rounds; "weg" belongs to no comment here, so one is made whose text is
  // the answer "Wieso?".
  for (int i = 0; i < 2; ++i)
    b->kommentareEinlesen(
        {},
        {{0,
          {gespraech(name, "Nein", KommentarStatus::abgelehnt), gespraech("weg", "Wieso?", KommentarStatus::keiner)}}});
  ASSERT_EQ(hier().size(), 4u);
  EXPECT_EQ(texte(*hier()[0]), (Texte{"Ja", "Nein"}));
  EXPECT_EQ(hier()[0]->status, KommentarStatus::abgelehnt);
  EXPECT_EQ(hier()[3]->text, "Wieso?");
}

// Somebody has moved a comment; another one has only an older place.
TEST_F(FremdeEintraege, EingeleseneKommentareStehenWoSieJetztSind) {
  const auto b = geoeffnet(pdf);
  const auto vorher = b->eintraege()[0]->anmerkungen;
  const auto stelle = std::ranges::find(vorher, vieleck, &Anmerkung::art);
  ASSERT_NE(stelle, vorher.end());
  const auto zeit = b->zeitenVon(**stelle).second;
  ASSERT_TRUE(zeit);
  // The older version comes first and must change nothing; the newer one, a day later, is added
  // beside the original. The expected number is therefore the old count for -1 and one more for 1.
  for (const int tage : {-1, 1}) {
    b->kommentareEinlesen({{0, {(*stelle)->verschoben(100, 0)->kopie([&](AnmerkungsDaten& d) {
                              d.name = b->nameVon(*stelle);
                              d.geaendert = *zeit + std::chrono::days(tage);
                            })}}});
    EXPECT_EQ(b->eintraege()[0]->anmerkungen.size(), vorher.size() + size_t(tage > 0));
  }
  EXPECT_NEAR(b->eintraege()[0]->anmerkungen.back()->umriss().links, (*stelle)->umriss().links + 100, 0.1);
}

// A cover came in while the review was away.
TEST_F(FremdeEintraege, EingeleseneKommentareFindenIhreSeiten) {
  const auto b = geoeffnet(pdf);
  std::vector<AnmerkungPtr> zurueck = b->eintraege()[0]->anmerkungen;
  const size_t vorher = zurueck.size();
  // The names are taken before the cover goes in and let the import recognise the comments on
  // their new page.
  for (AnmerkungPtr& a : zurueck) a = a->kopie([&](AnmerkungsDaten& d) { d.name = b->nameVon(a); });
  const auto neue = [](const char* text) { return neueAnmerkung({.art = notiz, .punkte = {{9, 9}}, .text = text}); };
  zurueck.push_back(neue("eins"));
  abwarten(b->einfuegen(textSeiten(1, "Deckblatt"), "deckblatt.pdf", 0));
  // The keys are the pages as the sender knew them. The named comments of page 0 are found on page
  // 1, and "eins", which has no name, goes there with them. Page 2 has no known comment, yet must
  // shift by the same one page to index 3.
  b->kommentareEinlesen({{0, zurueck}, {2, {neue("drei")}}});
  EXPECT_TRUE(b->eintraege()[0]->anmerkungen.empty());
  ASSERT_EQ(b->eintraege()[1]->anmerkungen.size(), vorher + 1);
  EXPECT_EQ(b->eintraege()[1]->anmerkungen.back()->text, "eins");
  ASSERT_EQ(b->eintraege()[3]->anmerkungen.size(), 1u);
  EXPECT_EQ(b->eintraege()[3]->anmerkungen[0]->text, "drei");
}

// Programs that copy the pages of a form leave the state of a comment to the old one, with all its text.
TEST_F(FremdeEintraege, GeloeschtesBleibtNichtAnVerwaistemHaengen) {
  auto b = geoeffnet(textSeiten(1));
  b->anmerkungHinzufuegen(
      0, neueAnmerkung(
             {.art = notiz, .punkte = {{90, 90}}, .text = "Geheimpreis", .status = KommentarStatus::angenommen}));
  PdfRoh roh(abwarten(b->speichern()));
  const int alt = objekte(roh)[0], seite = roh.seitenNummern()[0];
  // The same content under a second number. The page is then pointed at the twin, while the note
  // with the state still leads to the old object and so keeps its text in the file.
  const int zwilling = roh.neu(roh.objekt(alt));
  PdfWert liste = roh.array(roh.objekt(seite)["/Annots"]);
  for (PdfWert& a : liste.listeAendern())
    if (a.verweis() == alt) a = PdfWert::verweis(zwilling);
  roh.setzen(seite, "/Annots", liste);
  b = geoeffnet(roh.schreiben());
  // The state has to be found for the twin although its note answers the old object.
  EXPECT_EQ(b->eintraege()[0]->anmerkungen.at(0)->status, KommentarStatus::angenommen);
  b->anmerkungEntfernen(0, b->eintraege()[0]->anmerkungen.at(0));
  const Bytes danach = abwarten(b->speichern());
  // After deleting, the text may be neither on the twin nor in the orphaned original. The second
  // check searches the raw bytes, so nothing may linger in an earlier part of the file either.
  EXPECT_FALSE(enthaelt(danach, "Geheimpreis"));
  EXPECT_EQ(danach.text().find("Geheimpreis"), std::string_view::npos);
}

}  // namespace
}  // namespace ostrel
