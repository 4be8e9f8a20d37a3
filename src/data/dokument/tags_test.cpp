// What people hear who let a document be read to them: its tags with their words, after pages have come, gone or
// changed.
#include <gtest/gtest.h>

#include "data/dokument/barrierefreiheit.h"
#include "data/dokument/test_dokument.h"
#include "data/pdf_roh/datei/pdf_sammeln.h"
#include "data/pdf_roh/uebernahme/tag_ordnung.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// A page with a heading of a kind that all of these files call the same, a picture and a link.
Bytes getaggt(const std::string& text, const std::string& art, const std::string& sprache) {
  // Objects are numbered by their place in this list, from 1: the page is 4, the link 6, the tag
  // root 7, the three tags 9 to 11. A new object put in between shifts the references after it. In
  // the parent tree, key 0 belongs to the page and holds a list by MCID, so MCID 1 leads to 10 0
  // R; key 1 belongs to the link and leads straight to its tag.
  return pdfAusObjekten(
      {"<< /Type /Catalog /Pages 2 0 R /StructTreeRoot 7 0 R /MarkInfo << /Marked true >> /Lang (" + sprache + ") >>",
       "<< /Type /Pages /Count 1 /Kids [4 0 R] >>",
       "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>",
       "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 400 500] /StructParents 0 /Contents 5 0 R /Annots [6 0 R] "
       "/Resources "
       "<< /Font << /F1 3 0 R >> >> >>",
       strom("/Titel << /MCID 0 >> BDC BT /F1 24 Tf 50 400 Td (" + text +
             ") Tj ET EMC /Figure << /MCID 1 >> BDC 50 50 100 100 re f EMC"),
       "<< /Type /Annot /Subtype /Link /Rect [50 300 150 320] /StructParent 1 /A << /S /URI /URI (https://a.de) >> >>",
       "<< /Type /StructTreeRoot /K 8 0 R /RoleMap << /Titel /" + art +
           " >> /ParentTree << /Nums [0 [9 0 R 10 0 R] 1 11 0 R] >> >>",
       "<< /Type /StructElem /S /Document /P 7 0 R /K [9 0 R 10 0 R 11 0 R] >>",
       "<< /Type /StructElem /S /Titel /P 8 0 R /Pg 4 0 R /K 0 >>",
       "<< /Type /StructElem /S /Figure /P 8 0 R /Pg 4 0 R /K 1 /Alt (Bild von " + text + ") >>",
       "<< /Type /StructElem /S /Link /P 8 0 R /Pg 4 0 R /K [<< /Type /OBJR /Obj 6 0 R >>] >>"});
}

// In the order in which it is read. What the pages say of their tags must be the same.
class Vorleser {
 public:
  // Opens the bytes twice: raw for the tags, and as a document for the words of its pages. The
  // parent tree has to be in place before the walk starts, because the walk compares each piece of
  // content with it.
  explicit Vorleser(const Bytes& pdf) : _datei(pdf), _b(geoeffnet(pdf)) {
    _wurzel = _datei.dict(_datei.katalog()["/StructTreeRoot"]);
    for (const auto& [n, tags] : baumEintraege(_datei, _wurzel["/ParentTree"], "/Nums"))
      _eltern[_datei.aufloesen(n).ganz(-1)] = tags;
    EXPECT_LE(_datei.array(_wurzel["/K"]).size(), 1) << "one topmost tag";
    lesen(_wurzel["/K"], "", 0);
  }
  // Every entry ends with a space, so what two documents say can be joined with + and compared
  // with what a merged one says.
  std::string text{};

 private:
  // Walks the tags depth first, in reading order. Language and page come down from the parent and
  // hold until a tag names its own. The language starts empty, not with the /Lang of the catalog:
  // an "@en" in the result therefore means that a tag says so.
  void lesen(const PdfWert& k, std::string sprache, int seite) {
    const PdfWert liste = _datei.array(k);
    for (const PdfWert& kind : liste.istListe() ? liste.liste() : std::vector{k}) {
      const PdfWert d = _datei.dict(kind);
      // Children without /S are content, such as MCID numbers and object references. The recursion
      // ends at them.
      if (!d.hat("/S")) continue;
      const std::string hier = d.hat("/Lang") ? d["/Lang"].text() : sprache;
      const int s = d["/Pg"].verweis() ? d["/Pg"].verweis() : seite;
      // Words are only looked up for a tag whose /K is one number. A fixture that puts its MCID in
      // a list or a dictionary adds nothing to the text here.
      if (d["/K"].istGanz()) stelle(kind, d, hier, s);
      if (!d.hat("/K") && d.hat("/Alt")) text += "nur " + d["/Alt"].text() + " ";
      lesen(d["/K"], hier, s);
      const PdfWert inhalt = _datei.array(d["/K"]);
      // Object references carry no words, so they show up as "Link ", whatever kind of tag holds
      // them. The object must lead back to this very tag through its own /StructParent.
      for (const PdfWert& o : inhalt.istListe() ? inhalt.liste() : std::vector{d["/K"]})
        if (const PdfWert obj = _datei.dict(o)["/Obj"]; !obj.istNull()) {
          EXPECT_EQ(_eltern[_datei.dict(obj)["/StructParent"].ganz(-1)], kind);
          text += "Link ";
        }
    }
  }

  // Checks the way back from the page to the tag before it adds words: /StructParents of the page
  // gives the key in the parent tree, and the MCID is the index in the list found there.
  void stelle(const PdfWert& tag, const PdfWert& d, const std::string& sprache, int seite) {
    const std::vector<int> seiten = _datei.seitenNummern();
    // Turns the object number of the page into its index, since the opened document knows its
    // pages only by index. A page that is not in the page tree ends up at size() and stops this
    // method at the assertion, without words.
    const auto ort = size_t(std::ranges::find(seiten, seite) - seiten.begin());
    ASSERT_LT(ort, seiten.size());
    const PdfWert dort = _datei.array(_eltern[_datei.objekt(seite)["/StructParents"].ganz(-1)]);
    EXPECT_EQ(dort[int(d["/K"].ganz(-1))], tag);
    std::string art = d["/S"].name().substr(1);
    // The lookup needs the name with its slash; only the result loses it. For the first fixture
    // /Titel becomes H1, for the second H2, so a merged file has to keep two meanings of one name
    // apart.
    if (const PdfWert rolle = _datei.dict(_wurzel["/RoleMap"])[d["/S"].name()]; rolle.istName())
      art = rolle.name().substr(1);
    // A tag without /Alt gets the text of the whole page, not just that of its own MCID. Pages
    // with several texts repeat them for each such tag.
    text += art + (sprache.empty() ? "" : "@" + sprache) + ":" +
            (d.hat("/Alt") ? d["/Alt"].text() : zuUtf8(abwarten(_b->seiten().at(ort)->loadText())->fullText)) + " ";
  }

  PdfDatei _datei;
  std::shared_ptr<PdfBearbeitung> _b;
  PdfWert _wurzel;
  // By key of the parent tree: a list of tags for a page, a single tag for an annotation.
  std::map<int64_t, PdfWert> _eltern;
};
// Besides giving the text, each call runs the checks of the walk, so comparing two results also
// tests that tags and pages point at each other.
std::string vorgelesen(const Bytes& pdf) { return Vorleser(pdf).text; }

// B carries its language because it is added to a German document: the catalog speaks for A, and
// the tags of B have to say "en" themselves.
const std::string A = "H1:A Figure:Bild von A Link ", B = "H2@en:B Figure@en:Bild von B Link ";

// The same two pages in changing order, first with tags from two files, then from the one file
// that was saved.
TEST(Tags, NeueSeitenSprechenMitIhrenEigenen) {
  const Bytes a = getaggt("A", "H1", "de"), neu = getaggt("B", "H2", "en");
  ASSERT_EQ(vorgelesen(a), A);
  const auto b = geoeffnet(a);
  abwarten(b->einfuegen(neu, "neu.pdf"));
  EXPECT_EQ(vorgelesen(abwarten(b->speichern())), A + B);
  b->verschieben(1, 0);
  EXPECT_EQ(vorgelesen(abwarten(b->speichern())), B + A);
  // After reopening, both pages come out of one tag tree, so moving them now has to reorder tags
  // within that tree.
  const auto c = geoeffnet(abwarten(b->speichern()));
  c->verschieben(1, 0);
  EXPECT_EQ(vorgelesen(abwarten(c->speichern())), A + B);
  c->loeschen({0});
  EXPECT_EQ(vorgelesen(abwarten(c->speichern())), B);
  // This is still the first document, with B before A; what was done to the reopened one did not
  // touch it. Replacing the second page leaves two pages whose /Titel means H2.
  abwarten(b->seitenErsetzen(1, 1, neu, "neu.pdf", 0, 1));
  EXPECT_EQ(vorgelesen(abwarten(b->speichern())), B + B);
}

// Some programs describe pictures without saying where on the page they are.
TEST(Tags, NurBeschriebenesBleibtBeiSeinerSeite) {
  // Both replacements keep the length of the text, here five spaces for "/K 1 ", so the offsets in
  // the file stay right. The picture is also put before the heading, to show that the order of the
  // tags is kept and not made anew.
  const std::string ohneOrt = ersetzt(getaggt("A", "H1", "de").text(), "/K 1 /Alt", "     /Alt");
  const auto b = geoeffnet(Bytes(ersetzt(ohneOrt, "[9 0 R 10 0 R 11 0 R]", "[10 0 R 9 0 R 11 0 R]")));
  abwarten(b->einfuegen(getaggt("B", "H2", "en"), "neu.pdf"));
  b->verschieben(1, 0);
  EXPECT_EQ(vorgelesen(abwarten(b->speichern())), B + "nur Bild von A H1:A Link ");
}

// Pages that show the same one are each heard, in their places, also when they go through the clipboard.
TEST(Tags, DoppelteSeitenWerdenAlleGehoert) {
  const auto b = geoeffnet(getaggt("A", "H1", "de"));
  abwarten(b->einfuegen(getaggt("B", "H2", "en"), "neu.pdf"));
  b->duplizieren({0});
  EXPECT_EQ(vorgelesen(abwarten(b->speichern())), A + A + B);
  const Bytes auszug = abwarten(b->extrahieren({0, 1, 2}));
  EXPECT_EQ(vorgelesen(auszug), A + A + B);
  // The three pages of the extract go in behind the first: A, then A A B, then the remaining A B.
  abwarten(b->einfuegen(auszug, "auszug.pdf", 1));
  // Inserted tags may name German themselves although the document is German already. That makes
  // no difference to a listener, so it is taken out before comparing; "@en" has to stay.
  EXPECT_EQ(ersetzt(vorgelesen(abwarten(b->speichern())), "@de", ""), A + A + A + B + A + B);
}

TEST(Tags, EineGetaggteSeiteMachtKeinGetaggtesDokument) {
  const auto befund = [](const Bytes& pdf) {
    return barrierefreiheitPruefen(PdfDatei(pdf), {.anzahl = 2}, "Titel").front();
  };
  // Both ways round: a tagged page comes into a plain document, and a plain page into a tagged
  // one. Only in the second case is the missing page a finding, named by its number from 1.
  const auto b = geoeffnet(textSeiten(1)), c = geoeffnet(getaggt("A", "H1", "de"));
  abwarten(b->einfuegen(getaggt("A", "H1", "de"), "neu.pdf"));
  const Bytes pdf = abwarten(b->speichern());
  EXPECT_EQ(vorgelesen(pdf), "H1@de:A Figure@de:Bild von A Link ");
  EXPECT_FALSE(PdfDatei(pdf).katalog()["/MarkInfo"]["/Marked"].wahr());
  abwarten(c->einfuegen(textSeiten(1), "ohne.pdf"));
  EXPECT_EQ(befund(abwarten(c->speichern())).hinweis, tr("Ohne Tags: Seite {0}", {"2"}));
}

// What was typed onto a page stands among its tags when it becomes part of it: behind the others, from top to bottom.
TEST(Tags, GetipptesWirdImAbgeflachtenGehoert) {
  const auto b = geoeffnet(getaggt("A", "H1", "de"));
  // The lower text is added first, so the order of adding differs from the order on the page.
  for (const double y : {100.0, 250.0})
    b->anmerkungHinzufuegen(0, neueAnmerkung({.art = AnmerkungsArt::text,
                                              .punkte = {{60, y}},
                                              .text = y > 200 ? "Erstes" : "Zweites",
                                              .schriftgroesse = 12}));
  const PdfDatei datei(abwarten(b->speichernAbgeflacht()));
  const PdfWert wurzel = datei.dict(datei.katalog()["/StructTreeRoot"]);
  const std::vector<PdfWert> tags = datei.array(datei.dict(wurzel["/K"])["/K"]).liste();
  std::map<int64_t, PdfWert> eltern;
  // Vorleser does not fit here: it takes words from a plain number in /K, while these tags point
  // with /Stm into the stream that holds the typed text.
  for (const auto& [n, t] : baumEintraege(datei, wurzel["/ParentTree"], "/Nums"))
    eltern[datei.aufloesen(n).ganz(-1)] = t;
  std::string texte;
  for (const PdfWert& tag : tags)
    for (const PdfWert& k : datei.array(datei.dict(tag)["/K"]).liste())
      if (const PdfWert form = datei.dict(k)["/Stm"]; form.istVerweis()) {
        EXPECT_TRUE(datei.dict(tag)["/S"].istName("/P"));
        // Marks inside a form count on their own, so the key comes from /StructParents of the form
        // and not from that of the page.
        const int64_t nummer = datei.wert(form, "/StructParents").ganz(-1);
        EXPECT_EQ(datei.array(eltern[nummer])[int(datei.dict(k)["/MCID"].ganz(-1))], tag);
        texte += std::to_string(datei.dict(k)["/MCID"].ganz(-1));
      }
  // Three tags of the fixture and two for the typed texts. The line below counts one digit of an
  // MCID for each form that was found.
  EXPECT_EQ(tags.size(), 5U);
  EXPECT_EQ(texte.size(), 2U);
}

// What is added to the page itself is heard, and what heads or numbers it is none of its text.
TEST(Tags, NeueTexteBekommenEinen) {
  const auto b = geoeffnet(getaggt("A", "H1", "de"));
  b->seitenTextHinzufuegen(0, {.position = {50, 200}, .text = "Nachtrag"});
  const Bytes pdf = abwarten(b->speichern());
  const std::string gehoert = vorgelesen(pdf);
  // The new P comes right behind the picture. Its words start with "A" because the reader takes
  // the text of the whole page, where the heading comes first.
  EXPECT_NE(gehoert.find("Figure:Bild von A P:A"), std::string::npos) << gehoert;
  b->feldHinzufuegen(0, neuesFeld({.name = "Telefon", .typ = FeldTyp::text, .rechteck = {50, 20, 200, 40}}));
  const PdfDatei mitFeld(abwarten(b->speichern()));
  // The fixture has no form, so the first object with /FT is the new field.
  const int feld = *mitFeld.mitSchluessel("/FT").begin();
  EXPECT_TRUE(mitFeld.objekt(feld).hat("/StructParent"));
  EXPECT_EQ(seitenOhneTags(PdfDatei(pdf)).size(), 0U);
}

// Pages that hold nothing but new texts, as contents pages do, are heard where they stand, with their links.
TEST(Tags, NeueBlaetterBekommenEigene) {
  const auto b = geoeffnet(getaggt("A", "H1", "de"));
  const AnmerkungPtr link =
      neueAnmerkung({.art = AnmerkungsArt::link, .punkte = {{50, 180}, {150, 210}}, .text = "https://ostrel.example"});
  abwarten(b->blaetterVoranstellen({{{.position = {50, 200}, .text = "Inhalt"}}}, {{link}}, "Inhalt", 400, 500));
  const Bytes pdf = abwarten(b->speichern());
  EXPECT_EQ(vorgelesen(pdf), "P:Inhalt Link " + A);
  EXPECT_EQ(seitenOhneTags(PdfDatei(pdf)).size(), 0U);
}

TEST(Tags, FolgenDemInhalt) {
  // Each change gets a freshly opened document. The functions return nothing, which the assertion
  // inside one of them needs.
  const auto nach = [](const std::function<void(PdfBearbeitung&)>& tat) {
    const auto b = geoeffnet(getaggt("A", "H1", "de"));
    tat(*b);
    return vorgelesen(abwarten(b->speichern()));
  };
  EXPECT_EQ(nach([](auto& b) { abwarten(b.groesseAendern({0}, 0.5, 0.5, true, 842, 1191)); }), A);
  EXPECT_EQ(nach([](auto& b) {
              const auto objekte = abwarten(b.objekteLesen(0));
              // The picture of the fixture is a filled rectangle and no image; it is the object
              // found by type 2.
              const auto bild = std::ranges::find(objekte, 2, &SeitenObjekt::typ);
              ASSERT_NE(bild, objekte.end());
              abwarten(b.objekteAendern(0, {{.index = bild->index, .loeschen = true}}));
            }),
            "H1:A Link ");
  EXPECT_EQ(
      nach([](auto& b) {  // a word that was replaced everywhere
        // Applied beyond the page content: "Bild von A" in the description becomes "Bild von B" as
        // well.
        const auto ueberall = [](const std::string& text) { return ersetzt(text, "A", "B"); };
        abwarten(b.ersetzenAnwenden(
            {}, {},
            {{0,
              {{.rechteck = {48, 394, 68, 420},
                .alt = "A",
                .neu = "B",
                .ueberall = std::make_shared<const std::function<std::string(const std::string&)>>(ueberall)}}}}));
      }),
      "H1:B Figure:Bild von B Link ");
  // What repeats the text of a redacted page goes, its tags stay.
  const std::string geschwaerzt = nach([](auto& b) {
    // Covers a part of the picture, which reaches from 50 to 150 both ways, and stays far below
    // the heading at 400.
    b.anmerkungHinzufuegen(
        0, neueAnmerkung({.art = AnmerkungsArt::schwaerzung, .punkte = {{55, 60}, {100, 90}}, .farbe = 0xFF000000}));
    abwarten(b.schwaerzenAnwenden(false, "schwarz", 0xFF000000, ""));
  });
  EXPECT_EQ(geschwaerzt.find("Bild von"), std::string::npos) << geschwaerzt;
  EXPECT_TRUE(geschwaerzt.starts_with("H1:A ")) << geschwaerzt;
}

// Office programs write them without content: only a frame tells whose they are.
TEST(Tags, DescriptionsGoWithTheirPictures) {
  const std::string bild =
                        "/Type /XObject /Subtype /Image /Width 1 /Height 1 /ColorSpace /DeviceGray /BitsPerComponent ",
                    tag = "<< /Type /StructElem /S /Figure /P 8 0 R /Pg 4 0 R /A << /O /Layout /BBox [";
  // The frames match what is drawn: a width of 60 and a height of 80 from (50, 600) give [50 600
  // 110 680]. The two images are only 5 apart, so a loose comparison of frames would take the
  // wrong description. No tag has a /K.
  const Bytes pdf =
      testPdf({{"/Artifact BMC q 60 0 0 80 50 600 cm /A Do Q q 60 0 0 80 115 600 cm /B Do Q 200 600 40 40 re f EMC",
                "/MediaBox [0 0 400 800] /Resources << /XObject << /A 6 0 R /B 7 0 R >> >>"}},
              {strom("A", bild + "8"), strom("BB", bild + "8"), "<< /Type /StructTreeRoot /K [9 0 R 10 0 R 11 0 R] >>",
               tag + "50 600 110 680] >> /Alt (Ada) >>", tag + "115 600 175 680] >> /Alt (Bo) >>",
               tag + "200 600 240 640] >> /Alt (Plan) >>"},
              "/StructTreeRoot 8 0 R /MarkInfo << /Marked true >>");
  // Gives the descriptions that are left in the file after one object was deleted or moved.
  const auto nach = [&](int objekt, bool loeschen) {
    const auto b = geoeffnet(pdf);
    abwarten(b->objekteAendern(0, {{.index = objekt, .loeschen = loeschen, .dx = 100, .dy = -300}}));
    const Bytes neu = abwarten(b->speichern());
    std::string da;
    for (const char* alt : {"(Ada)", "(Bo)", "(Plan)"}) da += enthaelt(neu, alt) ? alt : "";
    return da;
  };
  EXPECT_EQ(nach(0, true), "(Bo)(Plan)");
  EXPECT_EQ(nach(1, true), "(Ada)(Plan)");
  EXPECT_EQ(nach(2, true), "(Ada)(Bo)");
  for (const int i : {0, 1, 2}) EXPECT_EQ(nach(i, false), "(Ada)(Bo)(Plan)") << i;  // moved
}

}  // namespace
}  // namespace ostrel
