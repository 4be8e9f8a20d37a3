// Printing, against a small printer on loopback.
#include <gtest/gtest.h>

#include "data/bilder/jpeg.h"
#include "data/dokument/test_dokument.h"
#include "data/druck/drucker_suche.h"
#include "data/druck/netzdruck.h"
#include "data/druck/test_drucker.h"
#include "data/modell/seiten/druck_seiten.h"
#include "l10n/sprache.h"

using namespace ostrel;

namespace {

// Each test gets a printer and a client of its own. fortschritt keeps the progress calls as
// "page/total", and the language is fixed because messages are compared word for word.
struct Druck : testing::Test {
  TestDrucker geraet;
  std::shared_ptr<IppKlient> klient = std::make_shared<IppKlient>();
  std::vector<std::string> fortschritt;
  void SetUp() override { Sprache::einstellen("de"); }

  // Goes the whole way of a job: asks the printer for its properties, opens the PDF and waits for
  // netzDrucken(). seiten holds indexes from zero in printing order, and the result is the number
  // of pages printed.
  int drucken(const Bytes& pdf, std::vector<int> seiten, int kopien = 1, bool grau = false,
              const std::string& name = "Plan") {
    const auto drucker = abwarten(klient->eigenschaften(geraet.drucker()));
    const auto dokument = abwarten(PdfDocument::openData(pdf));
    return abwarten(netzDrucken(
        klient, {drucker, std::move(seiten), kopien, grau}, dokument,
        [this](int seite, int gesamt) { fortschritt.push_back(std::to_string(seite) + "/" + std::to_string(gesamt)); },
        pdf, name));
  }
};

TEST_F(Druck, DruckerSagtWasErKann) {
  const NetzDrucker d = abwarten(klient->eigenschaften(geraet.drucker()));
  EXPECT_EQ(d.name, "Büro drucker");
  EXPECT_EQ(d.modell, "Test 3000");
  EXPECT_TRUE(d.nimmt("application/pdf"));
  EXPECT_EQ(d.farbig, true);
  EXPECT_EQ(d, geraet.drucker());
}

TEST_F(Druck, EinPdfInDerFolgeDerAngabe) {
  const Bytes pdf = textSeiten(4);
  // "3, 1-2" becomes the indexes 2, 0, 1, an order that forces an extract instead of the original
  // file.
  EXPECT_EQ(drucken(pdf, druckSeitenLesen("3, 1-2", 4), 2, true, "Vertrag\n" + std::string(250, 'x')), 3);
  ASSERT_EQ(geraet.auftraege.size(), 1u);
  const auto& auftrag = geraet.auftraege[0];
  EXPECT_EQ(seitenTexte(*geoeffnet(auftrag.dokument)), "Seite 3|Seite 1|Seite 2");
  EXPECT_EQ(std::get<int>(auftrag.attribute.at("copies")[0]), 2);
  EXPECT_EQ(auftrag.text("print-color-mode"), "monochrome");
  EXPECT_EQ(auftrag.text("document-format"), "application/pdf");
  // The line break in the name becomes a blank, and the name is cut after 8 + 192 = 200
  // characters.
  EXPECT_EQ(auftrag.text("job-name"), "Vertrag " + std::string(192, 'x'));
  // Version 1.1, then operation 0x0002, which is Print-Job. The length is given because the string
  // contains a zero byte.
  EXPECT_EQ(geraet.letzteAnfrage.substr(0, 4), std::string("\1\1\0\2", 4));

  drucken(pdf, {0, 1, 2, 3});  // all pages: the file as it is
  EXPECT_EQ(geraet.auftraege[1].dokument, pdf.text());
  // For a single copy the attribute is not sent at all.
  EXPECT_FALSE(geraet.auftraege[1].attribute.contains("copies"));
  // A PDF goes out in one piece, so each of the two jobs reports one step, however many pages it
  // has.
  EXPECT_EQ(fortschritt, (std::vector<std::string>{"1/1", "1/1"}));
}

TEST_F(Druck, VerborgeneEbenenBleibenVerborgen) {
  // A red area over the whole page, drawn inside a layer that the catalogue switches off. With two
  // pages the additional objects start at 8, so 8 0 R is that layer.
  const std::string inhalt = "/OC /E1 BDC 1 0 0 rg 0 0 612 792 re f EMC";
  const std::string eintraege = "/MediaBox [0 0 612 792] /Resources << /Properties << /E1 8 0 R >> >>";
  const Bytes pdf = testPdf({{inhalt, eintraege}, {inhalt, eintraege}}, {"<< /Type /OCG /Name (Entwurf) >>"},
                            "/OCProperties << /OCGs [8 0 R] /D << /OFF [8 0 R] >> >>");
  // Makes sure of the starting point. Byte 0 of a pixel is blue, which is 255 in white and 0 in
  // red, so 255 means the layer is hidden.
  ASSERT_EQ(abwarten(abwarten(PdfDocument::openData(pdf))->pages()[0]->render({.fullWidth = 61, .fullHeight = 79}))
                ->pixels[0],
            255);
  // A changed order with a repeated page goes through the extract, which has to carry over the
  // state of the layers.
  drucken(pdf, {1, 0, 1});
  const auto gedruckt = abwarten(PdfDocument::openData(geraet.auftraege.at(0).dokument));
  ASSERT_EQ(gedruckt->pages().size(), 3u);
  for (const PdfPagePtr& seite : gedruckt->pages())
    EXPECT_EQ(abwarten(seite->render({.fullWidth = 61, .fullHeight = 79}))->pixels[0], 255);
  // All pages in order skip the extract. On this path too the hidden drawing must be gone from the
  // file, not merely switched off.
  drucken(pdf, {0, 1});
  EXPECT_EQ(geraet.auftraege.at(1).dokument.find("1 0 0 rg"), std::string::npos) << "some printers know no layers";
}

TEST_F(Druck, FelderStehenAufJederWiederholung) {
  const Bytes pdf = testPdf({{"", "/MediaBox [0 0 612 792] /Annots [6 0 R]"}},
                            {"<< /Type /Annot /Subtype /Widget /FT /Btn /Ff 65536 /T (a) /F 4 /Rect [0 0 612 792] "
                             "/AP << /N 7 0 R >> >>",
                             strom("1 0 0 rg 0 0 612 792 re f", "/Type /XObject /Subtype /Form /BBox [0 0 612 792]")},
                            "/AcroForm << /Fields [6 0 R] >>");
  // The same page twice: the field has to appear on the repetition as well as on the first one.
  drucken(pdf, {0, 0});
  const auto gedruckt = abwarten(PdfDocument::openData(geraet.auftraege.at(0).dokument));
  // Pixel 2000 of 61 × 79 = 4819 lies inside the area of the field, where red leaves the blue byte
  // at 0.
  for (const PdfPagePtr& seite : gedruckt->pages())
    EXPECT_EQ(abwarten(seite->render({.fullWidth = 61, .fullHeight = 79}))->pixels[4 * 2000], 0);
}

TEST_F(Druck, SeitenweiseAlsBild) {
  // Without PDF among the formats, netzDrucken() has to send each page as a JPEG job of its own.
  geraet.formate = {"image/jpeg", "image/urf"};
  // The second annotation and the second field are not meant for paper, the third field for nothing else. The page is
  // A4.
  const auto feld = [](const char* name, int flags, int x) {
    // In /F, 4 allows printing and 32 hides the field on screen, so 36 is for paper only.
    return "<< /Type /Annot /Subtype /Widget /FT /Btn /Ff 65536 /T (" + std::string(name) + ") /F " +
           std::to_string(flags) + " /Rect [" + std::to_string(x) + " 541 " + std::to_string(x + 100) +
           " 641] /AP << /N 8 0 R >> >>";
  };
  // Objects 6 and 7 are the squares, 8 is the red drawing shared by all five annotations, and 9 to
  // 11 are the fields.
  const Bytes pdf = testPdf({{"", "/MediaBox [0 0 595.2756 841.8898] /Annots [6 0 R 7 0 R 9 0 R 10 0 R 11 0 R]"}},
                            {"<< /Type /Annot /Subtype /Square /F 4 /Rect [0 741 100 841] /AP << /N 8 0 R >> >>",
                             "<< /Type /Annot /Subtype /Square /F 0 /Rect [300 741 400 841] /AP << /N 8 0 R >> >>",
                             strom("1 0 0 rg 0 0 100 100 re f", "/Type /XObject /Subtype /Form /BBox [0 0 100 100]"),
                             feld("a", 4, 0), feld("b", 0, 300), feld("c", 36, 450)},
                            "/AcroForm << /Fields [9 0 R 10 0 R 11 0 R] >>");
  EXPECT_EQ(drucken(pdf, {0, 0}, 1, true), 2);
  ASSERT_EQ(geraet.auftraege.size(), 2u);
  // The number is added to the name only when a job has several pages.
  EXPECT_EQ(geraet.auftraege[1].text("job-name"), "Plan (2/2)");
  EXPECT_EQ(fortschritt, (std::vector<std::string>{"1/2", "2/2"}));
  const std::string& jpeg = geraet.auftraege[0].dokument;
  // The density follows its unit in the JFIF header, high byte first: 0x012C is 300.
  EXPECT_EQ(jpeg.substr(13, 5), std::string("\1\x01\x2C\x01\x2C", 5));  // 300 by 300 per inch
  const auto bild = jpegLesen(jpeg);
  ASSERT_TRUE(bild);
  // 595.2756 × 300 / 72 = 2480.3 and 841.8898 × 300 / 72 = 3507.9, both rounded.
  EXPECT_EQ(bild->breite, 2480);
  EXPECT_EQ(bild->hoehe, 3508);
  // Multiplying by the number of channels works for grey and for colour pictures; in grey the
  // first channel is enough.
  const auto punkt = [&](int x, int y) { return int(bild->zeile(y)[x * bild->kanaele]); };
  // Rows 200 and 1050 are 48 and 252 points below the top edge, inside the squares and the fields.
  // Columns 200 and 1450 are at x = 48 and 348, the printable and the unprintable one of each
  // pair.
  for (const int y : {200, 1050}) {
    // Pure red gives 77 × 255 / 256, which is 76 after the shift. The tolerance of 4 allows for
    // JPEG losses.
    EXPECT_NEAR(punkt(200, y), 76, 4) << y;  // red as grey
    EXPECT_GT(punkt(1450, y), 250) << y;
  }
  // Column 2080 is at x = 499, inside the third field, which is shown on paper only.
  EXPECT_NEAR(punkt(2080, 1050), 76, 4);
}

// One page at a time: each comes while the last one is being printed.
TEST_F(Druck, WartetAufDenDruckerZwischenDenSeiten) {
  // Shortens the pause between attempts so that the repetitions hardly take time.
  IppKlient::pauseMs = 1;
  geraet.formate = {"image/jpeg"};
  // The first page is taken at once, the second after two refusals and the third after one. The
  // list must start with 0, because the first page is not tried again.
  geraet.ersteAntworten = {0, 0x0507, 0x0506, 0, 0x0507};
  EXPECT_EQ(drucken(textSeiten(3), {0, 1, 2}), 3);
  ASSERT_EQ(geraet.auftraege.size(), 3u);
  EXPECT_EQ(geraet.auftraege[2].text("job-name"), "Plan (3/3)");

  // Two pages go through. After that the list is used up and status answers, so the third page is
  // refused until the attempts run out.
  geraet.ersteAntworten = {0, 0};
  geraet.status = 0x0507;
  try {
    drucken(textSeiten(3), {0, 1, 2});
    ADD_FAILURE() << "printed";
  } catch (const DruckFehler& e) {
    // The message adds the two pages that have already gone out, so that the user does not print
    // them again.
    EXPECT_STREQ(e.what(), "Drucker ist gerade beschäftigt (2 von 3 Seiten sind schon beim Drucker)");
  }
}

TEST_F(Druck, AbsagenDesDruckers) {
  const auto meldung = [this] {
    try {
      drucken(textSeiten(1), {0});
      return std::string("gedruckt");
    } catch (const DruckFehler& e) {
      return std::string(e.what());
    }
  };
  // 0x0001 still counts as success. A refusal without a text of its own shows its code, and a busy
  // printer is reported at once because a PDF is not sent again.
  for (const auto& [status, text] : std::map<int, const char*>{{0x0001, "gedruckt"},
                                                               {0x040A, "Der Drucker kann dieses Format nicht drucken"},
                                                               {0x040B, "Drucker lehnt den Auftrag ab (IPP 0x040b)"},
                                                               {0x0507, "Drucker ist gerade beschäftigt"}}) {
    geraet.status = status;
    EXPECT_EQ(meldung(), text);
  }
  // The loop has left a successful job behind; without clearing, the check for no jobs below would
  // fail.
  geraet.auftraege.clear();
  geraet.formate = {"image/pwg-raster"};
  EXPECT_EQ(meldung(), "Der Drucker nimmt weder PDF noch JPEG an. Bitte im System einrichten.");
  EXPECT_TRUE(geraet.auftraege.empty());
  // The right host with an unknown path must throw as well, not give a printer without properties.
  NetzDrucker falsch = geraet.drucker();
  falsch.uri.pfad = "/fehlt";
  EXPECT_THROW(abwarten(klient->eigenschaften(falsch)), DruckFehler);
}

TEST(IppNachricht, BeschaedigtesGiltBisZumSchaden) {
  // A request serves as an answer here because both have the same layout: version, a two-byte
  // code, the number, then attributes.
  const std::string ganz =
      ippAnfrage(7, ipp_op_t(0), {{"printer-info", IPP_TAG_TEXT, {"Eins"}}, {"printer-name", IPP_TAG_NAME, {"Zwei"}}});
  // Cuts off the end mark and the last two letters of "Zwei", so the damage lies in the second
  // attribute and the first must survive.
  const IppAntwort halb = ippAntwortLesen(ganz.substr(0, ganz.size() - 3));
  EXPECT_EQ(std::get<std::string>(halb.attribute.at("printer-info").at(0)), "Eins");
  // Eight bytes are exactly the header: a valid answer without attributes. One byte less is
  // refused.
  EXPECT_EQ(ippAntwortLesen(ganz.substr(0, 8)).attribute.size(), 0u);
  EXPECT_THROW(ippAntwortLesen(ganz.substr(0, 7)), FormatFehler);
}

TEST(NetzDrucker, GetippteAdressen) {
  // Missing parts are filled in with ipp, port 631 and /ipp/print, and a lone slash counts as no
  // path. http and https become ipp and ipps, while a given port or path stays.
  for (const auto& [eingabe, uri] :
       std::map<std::string, std::string>{{" 192.168.1.20 ", "ipp://192.168.1.20:631/ipp/print"},
                                          {"https://192.168.1.20/", "ipps://192.168.1.20:631/ipp/print"},
                                          {"http://10.0.0.5:8080/ipp", "ipp://10.0.0.5:8080/ipp"},
                                          {"[fe80::1]", "ipp://[fe80::1]:631/ipp/print"}})
    EXPECT_EQ(NetzDrucker::ausAdresse(eingabe).uri.text(), uri);
  // Refused are an empty entry, a blank inside, a foreign scheme and an address without a host.
  for (const char* falsch : {"", "a b", "ftp://10.0.0.5", "ipp://"})
    EXPECT_THROW(NetzDrucker::ausAdresse(falsch), FormatFehler) << falsch;
  // Two addresses mean the same printer regardless of the scheme and the case of the host. Ports
  // 443 and 631 count as equal too, while other ports and paths keep printers apart.
  EXPECT_EQ(NetzDrucker::ausAdresse("ipps://server/a"), NetzDrucker::ausAdresse("ipp://Server/a"));
  EXPECT_EQ(NetzDrucker::ausAdresse("ipps://server:443/a"), NetzDrucker::ausAdresse("ipp://server/a"));
  EXPECT_FALSE(NetzDrucker::ausAdresse("ipp://server/a") == NetzDrucker::ausAdresse("ipp://server/b"));
  EXPECT_FALSE(NetzDrucker::ausAdresse("ipp://server:8001/a") == NetzDrucker::ausAdresse("ipp://server:8002/a"));
}

TEST(DruckerSuche, AnsagenUndAntworten) {
  // The path gets its leading slash, "ty" is preferred to the name of the service, and the blank
  // entry between the commas in "pdl" is dropped.
  const auto d = druckerAusDienst({.art = "_ipps._tcp.local",
                                   .name = "Flur",
                                   .host = "10.0.0.9",
                                   .port = 443,
                                   .txt = {{"rp", "ipp/print"},
                                           {"ty", "Office 3000"},
                                           {"pdl", "application/octet-stream, ,application/PDF"},
                                           {"color", "T"}}});
  EXPECT_EQ(d->uri.text(), "ipps://10.0.0.9:443/ipp/print");
  EXPECT_EQ(d->name, "Office 3000");
  EXPECT_EQ(d->formate, (std::vector<std::string>{"application/octet-stream", "application/pdf"}));
  EXPECT_EQ(d->farbig, true);
  // An "rp" that is present but empty means the root, not the default path. Without "ty" the name
  // of the service is used.
  const auto leer =
      druckerAusDienst({.art = "_ipp._tcp.local", .name = "Flur", .host = "h", .port = 1, .txt = {{"rp", ""}}});
  EXPECT_EQ(leer->uri.text(), "ipp://h:1/");
  EXPECT_EQ(leer->name, "Flur");

  TestDrucker geraet;
  const auto gefragt = abwarten(ippPruefen(HttpKlient({.geraet = true}), "127.0.0.1", geraet.server.port));
  EXPECT_EQ(gefragt->name, "Büro drucker");
  // A web server that answers with HTML is no printer: each of the paths tried fails, and the
  // result is empty rather than an exception.
  TestServer fremd([](const TestAnfrage&) { return TestAntwort{.koerper = "<html>"}; });
  EXPECT_FALSE(abwarten(ippPruefen(HttpKlient({.geraet = true}), "127.0.0.1", fremd.port)));
}

}  // namespace
