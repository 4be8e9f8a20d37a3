/*
 * Tests both ways to save a changed PDF: as an update behind the old bytes and as a new file. The
 * tests build small PDFs in memory, change them through PdfRoh, save them, and read the result
 * again with PdfDatei and often with qpdf or pdftotext as a second opinion. Some repeat the same
 * steps over plain, packed, encrypted and damaged files. One works on a folder of real PDFs and is
 * skipped when none is named.
 */
#include "data/pdf_roh/datei/pdf_roh.h"

#include "data/pdf_roh/datei/verschluesselung.h"
#include "data/pdf_roh/test_hilfen.h"
#include "grund/text.h"

namespace ostrel {
namespace {

// Checks that the old bytes stand unchanged in front, and returns only what was added behind them.
std::string nachtrag(const Bytes& alt, const Bytes& neu) {
  EXPECT_EQ(neu.text().substr(0, alt.size()), alt.text());
  return std::string(neu.text().substr(alt.size()));
}

TEST(PdfNachtrag, AufbauDesNachtrags) {
  PdfBau bau = eineSeite().abschnitt({"<< /Title (Alt) >>"}, 6, " /Info 6 0 R /ID [<AA>\n<BB>]");
  bau.text.pop_back();  // ends with "%%EOF"
  PdfRoh roh(bau.bytes());
  EXPECT_EQ(roh.nachtragen().data(), roh.datei().bytes().data());  // nothing to do: the same bytes
  roh.setzen(5, "/Name", PdfWert::name("/F1"));
  // Sets what is there already, so object 4 must not turn up in the expected update.
  roh.setzen(4, roh.objekt(4));
  EXPECT_EQ(roh.neu(PdfWert::text("Größe")), 7);
  const Bytes neu = roh.nachtragen();
  // The old file now ends without a line break. The update begins with one, so its first object
  // stands one byte further on.
  const size_t ort = bau.text.size() + 1;
  const std::string eins = "5 0 obj\n<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Name /F1 >>\nendobj\n";
  const std::string zwei = "7 0 obj\n<FEFF0047007200F600DF0065>\nendobj\n";
  char zeilen[64];
  // Objects 5 and 7 are not neighbours, so each has a section of its own in the table. An entry is
  // 20 bytes long, with the two-byte line end: 10 + 1 + 5 + 1 + 1 + 2.
  std::snprintf(zeilen, sizeof zeilen, "5 1\n%010zu 00000 n\r\n7 1\n%010zu 00000 n\r\n", ort, ort + eins.size());
  EXPECT_EQ(nachtrag(bau.bytes(), neu), "\n" + eins + zwei + "xref\n0 1\n0000000000 65535 f\r\n" + zeilen +
                                            "trailer\n<< /Size 8 /Root 1 0 R /Info 6 0 R /ID [<AA> <BB>] /Prev " +
                                            std::to_string(bau.xref) + " >>\nstartxref\n" +
                                            std::to_string(ort + eins.size() + zwei.size()) + "\n%%EOF\n");
  sauber(neu);
}

TEST(PdfNachtrag, ZurueckZurMarke) {
  PdfRoh roh(eineSeite().bytes());
  roh.katalogSetzen("/Lang", PdfWert::text("de"));
  // Taken after the first change, which must therefore outlast the first return. The new object 6
  // behind the mark must give its number back: the size is 6 again, not 7.
  const size_t marke = roh.marke();
  roh.katalogSetzen("/Lang", PdfWert::text("fr"));
  roh.infoSetzen(PdfWert::verweis(roh.neu(PdfWert::dict())));
  roh.loeschen(5);
  roh.zurueck(marke);
  EXPECT_EQ(roh.katalog()["/Lang"].text(), "de");
  EXPECT_EQ(roh.groesse(), 6);
  EXPECT_FALSE(roh.trailer().hat("/Info"));
  EXPECT_FALSE(roh.objekt(5).istNull());
  // Goes back before the first mark, too: 0 is the very beginning.
  roh.zurueck(0);
  EXPECT_FALSE(roh.geaendert());
  EXPECT_EQ(roh.groesse(), 6);
}

TEST(PdfNachtrag, NeueObjekteAlsText) {
  PdfRoh roh(eineSeite().bytes());
  const int n = roh.neu();
  roh.neu();  // stays empty: the file must not count it
  roh.textSetzen(n, Bytes(std::string("<< /Probe (a) >>")));
  roh.katalogSetzen("/Probe", PdfWert::verweis(n));
  const size_t marke = roh.marke();
  // The object was set as text. Changing one entry must keep /Probe, and going back must bring the
  // text's content again.
  roh.setzen(n, "/Mehr", 1);
  EXPECT_EQ(roh.mitSchluessel("/Probe"), (std::vector{1, n}));
  roh.zurueck(marke);
  EXPECT_EQ(roh.objekt(n), PdfWert::aus("<< /Probe (a) >>"));
  // The object that stayed empty has number 7 and is not listed.
  EXPECT_EQ(roh.nummern(), (std::vector{1, 2, 3, 4, 5, 6}));
  for (const Bytes& neu : {roh.nachtragen(), roh.schreiben({.schutz = PdfSchutz::neu("", "", {})})}) {
    EXPECT_EQ(PdfDatei(neu).objekt(n)["/Probe"].bytes(), "a");
    sauber(neu);
  }
}

TEST(PdfNachtrag, GeloeschtesBleibtWeg) {
  PdfRoh roh(eineSeite().abschnitt({"(geheim)"}, 6).bytes());
  roh.loeschen(6);
  const PdfDatei neu(roh.nachtragen());
  // The old table still lists object 6, so the update itself has to say that it is gone.
  EXPECT_TRUE(neu.objekt(6).istNull());
  sauber(neu.bytes());
}

// A reader of the newest section must find the rest: a stream goes on with a stream, damage with a whole table.
TEST(PdfNachtrag, AnJedeArtVonDatei) {
  const Bytes gepackt =
      PdfRoh(eineSeite().bytes()).schreiben({.schutz = nullptr, .objektstroeme = true, .packen = true});
  std::string kaputt = eineSeite().text, gepacktKaputt(gepackt.text());
  // Overwrites the start of the last offset, 10 characters behind the start of "startxref" (the
  // word and its line break), so that it no longer leads to the table.
  for (std::string* k : {&kaputt, &gepacktKaputt}) k->replace(k->rfind("startxref") + 10, 2, "99999");
  for (const Bytes& alt : {gepackt, Bytes(kaputt), Bytes(gepacktKaputt), Bytes("Vorspann\n" + kaputt)}) {
    PdfRoh roh(alt);
    roh.katalogSetzen("/Lang", PdfWert::text("de"));
    const Bytes neu = roh.nachtragen();
    EXPECT_EQ(PdfDatei(neu).katalog()["/Lang"].text(), "de");
    EXPECT_FALSE(PdfDatei(neu).beschaedigt());
    sauber(neu);
    // The page's contents were not changed: they are found only if the way from the update back to
    // the old objects works.
    EXPECT_EQ(werkzeug("pdftotext FILE -", neu).substr(0, 5), "Hallo");
  }
}

// Hundreds of comments stay small where the file's form allows it; signatures are found by their place.
TEST(PdfNachtrag, VielesWirdGepackt) {
  const Bytes alt = PdfRoh(eineSeite().bytes()).schreiben({.schutz = nullptr, .objektstroeme = true});
  const Bytes geschuetzt =
      PdfRoh(eineSeite().bytes()).schreiben({.schutz = PdfSchutz::neu("", "", {}), .objektstroeme = true});
  for (const Bytes& datei : {alt, geschuetzt}) {
    PdfRoh roh(datei);
    std::vector<PdfWert> alle;
    for (int i = 0; i < 250; ++i) {
      PdfWert w = PdfWert::dict({{"/Nr", i}});
      w.setzen("/Contents", PdfWert::text("Die Wand im Flur ist nicht gestrichen " + std::to_string(i)));
      alle.push_back(PdfWert::verweis(roh.neu(std::move(w))));
    }
    // Must stay out of the packed objects: its key is searched for in the plain bytes below, in
    // the encrypted file as well.
    const int signatur = roh.neu(PdfWert::aus("<< /ByteRange [0 1 2 3] >>"));
    roh.katalogSetzen("/Alle", PdfWert::liste(alle));
    const Bytes neu = roh.nachtragen();
    // The texts alone have 250 * 38 letters and spaces and 640 digits, 10,140 bytes. Without
    // packing the update could not stay below the limit.
    EXPECT_LT(neu.size() - datei.size(), 10000u);
    EXPECT_NE(neu.text().find("/ByteRange"), std::string_view::npos);
    sauber(neu);
    const PdfDatei gelesen(neu);
    EXPECT_TRUE(gelesen.ort(signatur));
    EXPECT_EQ(gelesen.objekt(alle[201].verweis())["/Contents"].text(), "Die Wand im Flur ist nicht gestrichen 201");
  }
}

// Replaced text is blanked in the old bytes. Whatever else stands there must stay readable.
TEST(PdfNachtrag, UeberholterTextGehtAllein) {
  const std::string daten = "noch da!" + std::string(2000, '.');
  // Streams 7 and 9 share object 8 as their length: 8 + 2000 = 2008 bytes. 9 hangs on object 6
  // alone and may go with it, but 7 stays in use and would be unreadable without 8.
  const std::string geteilt = "<< /Length 8 0 R >>\nstream\n" + daten + "\nendstream";
  PdfBau bau = eineSeite("/Notiz 6 0 R /Rest 7 0 R /Feld 10 0 R");
  bau.abschnitt({"<< /T (geheim) /AP 9 0 R >>", geteilt, "2008", geteilt, "<< /T (Feld) /V 11 0 R >>", "(indirekt)"},
                6);
  const Bytes gepackt = PdfRoh(bau.bytes()).schreiben({.schutz = nullptr, .objektstroeme = true});
  const Bytes geschuetzt =
      PdfRoh(bau.bytes()).schreiben({.schutz = PdfSchutz::neu("", "", {}), .objektstroeme = true, .packen = true});
  std::string kaputt = bau.text;
  kaputt.replace(kaputt.rfind("startxref") + 10, 2, "99999");
  for (const Bytes& alt : {bau.bytes(), gepackt, geschuetzt, Bytes(kaputt), Bytes("Vorspann\n" + bau.text)}) {
    PdfRoh feld(alt);
    // The old answer is an object of its own, number 11. Object 10 changes, but it is 11 that has
    // to be blanked, since nothing leads to it any more.
    feld.setzen(10, "/V", PdfWert::text("x"));
    // The second change starts from the saved result of the first, so it meets a file that already
    // has an update and blanked places.
    PdfRoh roh(feld.nachtragen(true));
    roh.setzen(6, PdfWert::aus("<< /T (neu) >>"));
    const Bytes neu = roh.nachtragen(true);
    sauber(neu);
    // Unpacks all streams and keeps objects that nothing refers to. A search in the raw bytes
    // alone would miss old text in a packed or encrypted stream.
    const std::string alles =
        werkzeug("qpdf --qdf --preserve-unreferenced --object-streams=disable FILE - | strings", neu);
    for (const char* weg : {"geheim", "indirekt"}) {
      EXPECT_EQ(neu.text().find(weg), std::string_view::npos);
      EXPECT_EQ(alles.find(weg), std::string::npos) << weg;
    }
    EXPECT_NE(alles.find("noch da!"), std::string::npos) << alles;
    EXPECT_EQ(werkzeug("pdftotext FILE -", neu).substr(0, 5), "Hallo");
    const PdfDatei datei(neu);
    EXPECT_EQ(datei.objekt(6)["/T"].text(), "neu");
    EXPECT_EQ(datei.stromDaten(7)->text(), daten);
  }
}

// A mark or an amount of one digit is a secret, too.
TEST(PdfNachtrag, AuchKurzerTextGeht) {
  for (const std::string kurz : {"\n(7)", "(7)\n", "\n(-)", "(42)\n", "<37>\n"}) {
    PdfBau bau = eineSeite("/Feld 6 0 R");
    bau.abschnitt({"<< /V 7 0 R >>", kurz}, 6);
    // Moves the line break from before the value to behind it. The length stays the same, so the
    // offsets in the table still hold. "(7)\n" now follows "obj" directly, while "\n(7)" has a
    // line of its own.
    bau.text = ersetzt(bau.text, "7 0 obj\n" + kurz, "7 0 obj" + kurz + "\n");
    PdfRoh roh(bau.bytes());
    roh.setzen(6, "/V", PdfWert::text("neu"));
    const Bytes neu = roh.nachtragen(true);
    sauber(neu);
    EXPECT_EQ(neu.text().find(getrimmt(kurz)), std::string_view::npos) << kurz;
  }
}

// Others may read what we cannot: here it is nested too deeply.
TEST(PdfNachtrag, UnlesbareNachbarnBleiben) {
  // The numbers in front are pairs of object and offset, counted from /First: 4 begins at 0, and 5
  // at 6, right behind the six characters of "(vier)".
  const std::string tief = std::string(3000, '[') + std::string(3000, ']'), inhalt = "4 0 5 6 (vier)" + tief;
  PdfBau bau;
  bau.abschnitt({"<< /Type /Catalog /Pages 2 0 R /A 4 0 R /B 5 0 R >>", "<< /Type /Pages /Kids [] >>",
                 "<< /Type /ObjStm /N 2 /First 8 /Length " + std::to_string(inhalt.size()) + " >>\nstream\n" + inhalt +
                     "\nendstream"});
  const size_t ort = bau.text.size();
  // Three bytes an entry: 2, 3, 0 says that object 4 is packed in stream 3 at place 0, and 2, 3, 1
  // puts object 5 at place 1. The braces keep the zero byte, which would end a string literal.
  bau.text += "9 0 obj\n<< /Type /XRef /W [1 1 1] /Index [4 2] /Size 6 /Length 6 >>\nstream\n" +
              std::string{2, 3, 0, 2, 3, 1} + "\nendstream\nendobj\n";
  bau.abschnitt({"-", "-"}, 4, " /XRefStm " + std::to_string(ort));
  PdfRoh roh(bau.bytes());
  // Makes sure of the starting point: 4 can be read and its neighbour 5 cannot.
  ASSERT_EQ(roh.objekt(4).text(), "vier");
  ASSERT_TRUE(roh.objekt(5).istNull());
  roh.setzen(4, PdfWert::text("neu"));
  // Blanking works on the whole stream, so one unreadable neighbour keeps it as it is, replaced
  // text included.
  EXPECT_NE(roh.nachtragen(true).text().find(tief), std::string_view::npos);
}

TEST(PdfNachtrag, GanzeDateiOhneUnbenutztes) {
  PdfBau bau = eineSeite("/Weg 99 0 R");
  // 7 refers to 6, but nothing refers to 7. A reference from an object that is itself out of reach
  // must not keep 6 in the new file.
  bau.abschnitt({"(niemand)", "<< /A 6 0 R >>"}, 6);
  for (const bool klein : {false, true}) {
    const Bytes neu = PdfRoh(bau.bytes()).schreiben({.schutz = nullptr, .objektstroeme = klein, .packen = klein});
    EXPECT_EQ(neu.text().find("niemand"), std::string::npos);
    const PdfDatei datei(neu);
    EXPECT_TRUE(datei.objekt(7).istNull() || klein);  // numbers above are free for object streams
    // Object 99 does not exist, and the reference to it is not carried over.
    EXPECT_FALSE(datei.katalog()["/Weg"].istVerweis());
    // The word endobj inside the data must not end the stream.
    EXPECT_EQ(datei.stromDaten(4)->text(), "BT /F1 24 Tf 20 40 Td (Hallo) Tj ET % endobj");
    sauber(neu);
  }
}

TEST(PdfNachtrag, EchteDateien) {
  const char* ordner = std::getenv("OSTREL_PDFS");
  if (!ordner) GTEST_SKIP() << "OSTREL_PDFS is not set";
  int geprueft = 0;
  for (const auto& e : std::filesystem::directory_iterator(ordner)) {
    if (e.path().extension() != ".pdf") continue;
    std::ifstream strom(e.path(), std::ios::binary);
    const Bytes alt(std::string(std::istreambuf_iterator<char>(strom), {}));
    int vorher = 0;
    werkzeug("qpdf --check FILE", alt, &vorher);
    if (vorher == 2) continue;  // locked, or beyond repair
    SCOPED_TRACE(e.path().filename().string());
    PdfRoh roh(alt);
    EXPECT_EQ(std::to_string(roh.seiten().size()) + "\n",
              werkzeug("qpdf --show-pages FILE 2>/dev/null | grep -c ^page", alt));
    roh.katalogSetzen("/OstrelProbe", PdfWert::verweis(roh.neu(PdfWert::text("Ä"))));
    const std::string text = werkzeug("pdftotext -q FILE -", alt);
    for (const Bytes& neu : {roh.nachtragen(), roh.schreiben({roh.datei().schutz(), true, true})}) {
      int nachher = 0;
      const std::string aus = werkzeug("qpdf --check FILE", neu, &nachher);
      // qpdf ends with 0 when it finds nothing wrong: such a file must still give 0 after saving.
      EXPECT_LE(nachher, vorher) << aus;
      EXPECT_EQ(werkzeug("pdftotext -q FILE -", neu), text);
    }
    ++geprueft;
  }
  // A folder without a single usable PDF fails instead of passing unnoticed.
  EXPECT_GT(geprueft, 0);
}

TEST(PdfRoh, KatalogImTrailer) {
  PdfRoh roh(
      Bytes(std::string("%PDF-1.4\n1 0 obj<</Type/Pages/Count 1/Kids[2 0 R]>>endobj\n2 0 obj<</Type/Page/Parent 1 0 "
                        "R/MediaBox[0 0 9 9]>>endobj\ntrailer<</Root<</Type/Catalog/Pages 1 0 R>>>>\n%%EOF\n")));
  // The catalog stands directly in the trailer and has no object number, so the change has to go
  // into the trailer.
  roh.katalogSetzen("/Lang", PdfWert::text("de"));
  const PdfDatei neu(roh.schreiben());
  EXPECT_EQ(neu.katalog()["/Lang"].text(), "de");
  EXPECT_EQ(neu.seitenNummern().size(), 1u);
  // 0 is not the number of an object that can be set.
  EXPECT_THROW(roh.setzen(0, PdfWert()), PdfFormatFehler);
}

}  // namespace
}  // namespace ostrel
