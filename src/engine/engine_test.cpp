/*
 * Checks the engine from outside: small PDF files are put together as text, opened through
 * PdfDocument, and judged by their text, pixels, links and events. `oeffnen`, `text` and `pixel`
 * hide the waiting and the byte layout. Asynchronous calls are awaited with `abwarten`, but events
 * come in later turns of the main loop, so tests that count them run the loop before they look.
 * Where saving matters, the written file is opened again and compared with what was in memory.
 */
#include <fontconfig/fontconfig.h>
#include <gtest/gtest.h>

#include <array>
#include <set>

#include "data/pdf_roh/datei/pdf_datei.h"
#include "data/pdf_roh/datei/pdf_filter.h"
#include "engine/dokument.h"
#include "engine/pdfium_griffe.h"
#include "engine/test_pdf.h"

namespace ostrel {
namespace {

using Dokument = std::shared_ptr<PdfDocument>;

// No password provider is given. With `nachUndNach` only the first page is measured on return and
// the others are placeholders.
Dokument oeffnen(const Bytes& daten, bool nachUndNach = false) {
  return abwarten(PdfDocument::openData(daten, {}, nachUndNach));
}

// Each page can be told by its text and by its width: the third says "Seite 3" and is 302 wide.
// The text stands at y = 700, above the upper edge at 400, so it can be read but is not seen in a
// picture.
std::vector<Testseite> seiten(int anzahl) {
  std::vector<Testseite> aus;
  for (int i = 0; i < anzahl; ++i)
    aus.push_back({"BT /F1 24 Tf 100 700 Td (Seite " + std::to_string(i + 1) + ") Tj ET",
                   "/MediaBox [0 0 " + std::to_string(300 + i) + " 400]"});
  return aus;
}

// A page whose text could not be loaded and a page without text both give an empty string here;
// tests that care about the difference ask `loadText` itself.
std::u16string text(const PdfPagePtr& seite) {
  const auto roh = abwarten(seite->loadText());
  return roh ? roh->fullText : u"";
}

std::vector<std::u16string> texte(const Dokument& d) {
  std::vector<std::u16string> aus;
  for (const auto& s : d->pages()) aus.push_back(text(s));
  return aus;
}

PdfRenderOptions klein() { return {.fullWidth = 100, .fullHeight = 100}; }

// Bytes lie as blue, green, red, alpha, in rows of width * 4 without padding, the upper row first.
// The answer reads 0xAARRGGBB: the bytes 00 00 FF FF give 0xFFFF0000, an opaque red. Alpha is
// widened before the shift, as 255 << 24 does not fit an int.
uint32_t pixel(const PdfImage& b, int x, int y) {
  const uint8_t* p = b.pixels.get() + (size_t(y) * b.width + x) * 4;
  return uint32_t(p[3]) << 24 | p[2] << 16 | p[1] << 8 | p[0];
}

// Holds the worker with a job that spins, queues four jobs meanwhile, and then lets it go. High
// goes first, equal priorities keep their order of arrival, low comes last: "hnNl".
TEST(Arbeiter, HoeherePrioritaetGehtVor) {
  std::string folge;
  Signal<int> los, fertig;
  std::atomic<bool> frei = false;
  using P = BackgroundWorkerPriority;
  starten([](std::atomic<bool>* frei) -> Aufgabe<> {
    co_await BackgroundWorker::compute([frei] {
      while (!*frei) std::this_thread::yield();
    });
  }(&frei));
  for (const auto [prioritaet, name] : {std::pair{P::low, 'l'}, {P::normal, 'n'}, {P::high, 'h'}, {P::normal, 'N'}})
    BackgroundWorker::einreihen(prioritaet, [&folge, name] { folge += name; });
  frei = true;
  // Queued last with the lowest priority, so when it has ended the four others have run and
  // `folge` may be read.
  abwarten(BackgroundWorker::compute([] {}, P::low));
  EXPECT_EQ(folge, "hnNl");
}

// The exception crosses from the worker to the waiting caller with its type kept, and the worker
// still takes the next job.
TEST(Arbeiter, FehlerKommenBeimAufruferAnUndHaltenNichtsAuf) {
  EXPECT_THROW(abwarten(BackgroundWorker::compute([] { throw FormatFehler("kaputt"); })), FormatFehler);
  EXPECT_EQ(abwarten(BackgroundWorker::compute([] { return 7; })), 7);
}

// Nothing at all, no header, and a header without any objects: all three must end in the same
// message and error code, not in an empty document.
TEST(Oeffnen, KaputteDateienWerdenBenannt) {
  for (const char* daten : {"", "kein PDF", "%PDF-1.7\n%%EOF"}) {
    try {
      oeffnen(Bytes(std::string(daten)));
      FAIL() << daten;
    } catch (const PdfException& e) {
      EXPECT_STREQ(e.what(), "Failed to load PDF document (FPDF_ERR_FORMAT: 3).");
      EXPECT_EQ(e.errorCode, FPDF_ERR_FORMAT);
    }
  }
}

// Who took a photo stands in its own metadata.
TEST(Dokument, MetadatenVonBildernBleibenLesbar) {
  const std::string angaben = "<x:xmpmeta>Foto: Anna Schulz</x:xmpmeta>";
  // In a file of one page the additional objects are numbered from 6: the page's entry leads to 6,
  // the compressed stream, and the catalog's to 7, the plain one. Both ways of storing have to
  // survive PDFium's writing.
  const Bytes pdf = testPdf({{"/B Do", "/MediaBox [0 0 99 99] /PieceInfo << /B 6 0 R >>"}},
                            {strom(flateSchreiben(angaben), "/Type /Metadata /Subtype /XML /Filter /FlateDecode"),
                             strom(angaben, "/Type /Metadata /Subtype /XML")},
                            "/Metadata 7 0 R");
  // Written by PDFium but read with the program's own parser, so that the check does not depend on
  // PDFium understanding its own output.
  const PdfDatei geschrieben(
      abwarten(oeffnen(pdf)->useNativeDocumentHandle([](FPDF_DOCUMENT d) { return dokumentBytes(d); })));
  const PdfWert seite = geschrieben.objekt(geschrieben.seitenNummern().at(0));
  // A missing stream becomes empty bytes and fails the comparison, instead of ending the test run
  // by reading an empty optional.
  EXPECT_EQ(geschrieben.stromDaten(geschrieben.dict(seite["/PieceInfo"])["/B"]).value_or(Bytes()).text(), angaben);
  EXPECT_EQ(geschrieben.stromDaten(geschrieben.katalog()["/Metadata"]).value_or(Bytes()).text(), angaben);
}

TEST(Dokument, SchliesstErstWennNichtsMehrLaeuft) {
  const Dokument d = oeffnen(testPdf(seiten(2)));
  int gelesen = 0;
  // Queued with low priority, so that it may well still be waiting when `dispose` is called. The
  // document and the counter are parameters because the lambda does not outlive this statement.
  starten([](Dokument d, int* gelesen) -> Aufgabe<> {
    *gelesen = co_await d->useNativeDocumentHandle(FPDF_GetPageCount, BackgroundWorkerPriority::low);
  }(d, &gelesen));
  // Disposal begins with the call, not with the wait: the next two lines already see a closed
  // document, while the job above still gets its handle and counts 2 pages.
  Aufgabe<> ende = d->dispose();
  EXPECT_TRUE(d->isDisposed());
  EXPECT_THROW(d->use(), ZustandFehler);
  abwarten(std::move(ende));
  EXPECT_EQ(gelesen, 2);
  // Disposing twice is allowed. Pages that someone still holds answer with nothing afterwards,
  // where `use` throws.
  abwarten(d->dispose());
  EXPECT_FALSE(abwarten(d->pages()[0]->render(klein())));
  EXPECT_FALSE(abwarten(d->pages()[0]->loadText()));
}

TEST(Dokument, MisstSeitenNachUndNachVonDerErstenAus) {
  const Dokument d = oeffnen(testPdf(seiten(300)), true);
  ASSERT_EQ(d->pages().size(), 300u);
  EXPECT_TRUE(d->pages()[0]->isLoaded());
  EXPECT_FALSE(d->pages()[299]->isLoaded());
  EXPECT_EQ(d->pages()[299]->width(), 300);  // a placeholder of the first page's size

  std::vector<size_t> ereignisse;
  const auto abo = d->events([&](const PdfDocumentEvent& e) { ereignisse.push_back(e.index()); });
  // Starts in the middle, at page 150. The callback's answer decides whether loading goes on, so a
  // wrong total would stop it and leave the last page a placeholder.
  abwarten(d->loadPagesProgressively([](int, int alle) { return alle == 300; }, 150));
  // Its own width now, 300 + 299, no longer that of the first page.
  EXPECT_EQ(d->pages()[299]->width(), 599);
  // Index 0 in the variant is the event that all pages have been measured. It comes in a later
  // turn, hence the loop.
  Schleife::instanz().laufenBis([&] { return !ereignisse.empty() && ereignisse.back() == 0; });
  EXPECT_EQ(std::count(ereignisse.begin(), ereignisse.end(), 0), 1);  // complete, told once
}

TEST(Dokument, SeitenkaestenWerdenGeerbt) {
  // The page itself has no boxes; they are given to the page tree above it. The crop box is 200
  // wide and 300 high, and the quarter turn swaps that to 300 by 200.
  const Dokument d = oeffnen(testPdf({{"BT /F1 10 Tf 110 220 Td (A) Tj ET", ""}}, {}, "",
                                     "/MediaBox [0 0 600 800] /CropBox [100 200 300 500] /Rotate 90"));
  const auto& s = d->pages()[0];
  EXPECT_EQ(s->width(), 300);
  EXPECT_EQ(s->height(), 200);
  EXPECT_EQ(s->rotation(), PdfPageRotation::clockwise90);
  const auto roh = abwarten(s->loadText());
  // Character boxes count from the corner of the crop box and are not turned: 110 - 100 = 10 and
  // 220 - 200 = 20. The tolerance leaves room for the shape of the letter.
  EXPECT_NEAR(roh->charRects.at(0).links, 10, 1);
  EXPECT_NEAR(roh->charRects.at(0).unten, 20, 1);
}

TEST(Seitenliste, NeuesDokumentAusFremdenSeiten) {
  const Dokument quelle = oeffnen(testPdf(seiten(3)));
  const Dokument ziel = abwarten(PdfDocument::createNew());
  const auto& q = quelle->pages();
  // The first page of the source is taken twice, once turned and once as it was: turning one must
  // not turn the other.
  ziel->setPages({q[2], q[0]->rotatedBy(PdfPageRotation::clockwise90), q[0], q[1]});
  // Numbers follow the place in the new list: this was page 1 of its source.
  EXPECT_EQ(ziel->pages()[1]->pageNumber(), 2);
  ASSERT_TRUE(abwarten(ziel->assemble()));
  // Nothing has changed since, so there is nothing to do and the answer is false.
  EXPECT_FALSE(abwarten(ziel->assemble()));
  EXPECT_EQ(texte(ziel), (std::vector<std::u16string>{u"Seite 3", u"Seite 1", u"Seite 1", u"Seite 2"}));
  // The source page is 300 by 400; turned by a quarter its width is 400.
  EXPECT_EQ(ziel->pages()[1]->width(), 400);

  abwarten(quelle->dispose());  // what was imported needs its source until the target closes
  const Dokument gelesen = oeffnen(abwarten(ziel->encodePdf()));
  EXPECT_EQ(texte(gelesen), texte(ziel));
  EXPECT_EQ(gelesen->pages()[1]->rotation(), PdfPageRotation::clockwise90);
}

// The page tree names a page that is not there.
TEST(Seitenliste, FehlendeSeitenSindLeereBlaetter) {
  std::string pdf(testPdf(seiten(3)).text());
  // Seven characters lead up to the digit. It is replaced by another single one, so this edit
  // moves nothing.
  pdf.replace(pdf.find("/Count 3") + 7, 1, "4");
  const size_t kinder = pdf.find("/Kids [") + 7;
  pdf.replace(kinder, 0, "99 0 R ");  // the table of objects is off by this: it is searched anew
  const Dokument quelle = oeffnen(pdf);
  ASSERT_EQ(quelle->pages().size(), 4u);
  const Dokument ziel = abwarten(PdfDocument::createNew());
  ziel->setPages(quelle->pages());
  ASSERT_TRUE(abwarten(ziel->assemble()));
  // The missing page keeps its place as an empty sheet, so the others stay at the numbers that the
  // file gives them.
  EXPECT_EQ(texte(ziel), (std::vector<std::u16string>{u"", u"Seite 1", u"Seite 2", u"Seite 3"}));
}

TEST(Seitenliste, EigeneSeitenUmstellenVerdoppelnEntfernen) {
  const Dokument d = oeffnen(testPdf(seiten(3)));
  // A copy, since `setPages` changes the list that `pages` refers to.
  const auto q = d->pages();
  // Page 3 twice and page 2 not at all: moving, doubling and removing in one step, within the
  // document that is its own source.
  d->setPages({q[2], q[0], q[2]});
  ASSERT_TRUE(abwarten(d->assemble()));
  EXPECT_EQ(texte(d), (std::vector<std::u16string>{u"Seite 3", u"Seite 1", u"Seite 3"}));
}

TEST(Seitenliste, MeldetWasSichAendert) {
  const Dokument d = oeffnen(testPdf(seiten(3)));
  std::vector<PdfDocumentPageStatusChangedEvent> ereignisse;
  const auto abo = d->events([&](const PdfDocumentEvent& e) {
    if (const auto* s = std::get_if<PdfDocumentPageStatusChangedEvent>(&e)) ereignisse.push_back(*s);
  });
  const auto q = d->pages();
  // The same list again must send nothing; an event for it would come first and spoil the checks
  // below.
  d->setPages(q);
  d->setPages({q[1], q[0], q[2]});
  // The last page goes while the first two stay where they are, so the event comes without any
  // change in it.
  d->setPages({d->pages()[0], d->pages()[1]});
  Schleife::instanz().laufenBis([&] { return ereignisse.size() == 2; });
  EXPECT_EQ(ereignisse.at(0).changes.size(), 2u);
  // Keyed by the new number: what is page 1 now was page 2 before the swap.
  EXPECT_EQ(ereignisse.at(0).changes.at(1).oldPageNumber, 2);
  EXPECT_TRUE(ereignisse.at(1).changes.empty());  // only the length changed
}

TEST(Zeichnen, HintergrundAusschnittUndDrehung) {
  // A red square in the lower left quarter.
  const Dokument d = oeffnen(testPdf({{"1 0 0 rg 0 0 50 50 re f", "/MediaBox [0 0 100 100]"}}));
  const auto& s = d->pages()[0];
  // Fractions of a pixel are dropped, so 100.7 gives a picture 100 wide.
  auto bild = *abwarten(s->render({.fullWidth = 100.7, .fullHeight = 100.2}));
  EXPECT_EQ(bild.width, 100);
  // PDF counts y upwards, the picture downwards: the square from 0 to 50 in the file fills the
  // rows from 50 to 99.
  EXPECT_EQ(pixel(bild, 25, 75), 0xFFFF0000);
  EXPECT_EQ(pixel(bild, 75, 75), 0xFFFFFFFF);

  PdfRenderOptions teil = klein();
  // A part of the same 100 by 100 picture: its pixel (5, 5) is (45, 65) of the whole, inside the
  // square, and (15, 5) is (55, 65), beside it.
  teil.x = 40, teil.y = 60, teil.width = 20, teil.height = 10;
  bild = *abwarten(s->render(teil));
  EXPECT_EQ(pixel(bild, 5, 5), 0xFFFF0000);
  EXPECT_EQ(pixel(bild, 15, 5), 0xFFFFFFFF);

  bild = *abwarten(s->rotatedBy(PdfPageRotation::clockwise90)->render(klein()));
  // A clockwise quarter turn brings the lower left corner to the upper left.
  EXPECT_EQ(pixel(bild, 25, 25), 0xFFFF0000);

  // Set on the document, this wins over the options of the call: where the page draws nothing, the
  // pixel stays fully transparent.
  d->hintergrundFarbe = 0;
  EXPECT_EQ(pixel(*abwarten(s->render(klein())), 75, 75), 0u);
}

TEST(Zeichnen, LinienUndVieleckeOhneErscheinungsbild) {
  const Dokument d = oeffnen(testPdf(
      {{"",
        "/MediaBox [0 0 100 100] /Annots ["
        "<< /Subtype /Polygon /Rect [0 0 50 50] /Vertices [10 10 40 10 40 40 10 40] /C [1 0 0] /IC [0 0 1] >>"
        "<< /Subtype /Line /Rect [50 50 100 100] /L [50 75 100 75] /C [0 1 0] /Border [0 0 4] >>"
        "<< /Subtype /Polygon /Rect [50 0 100 50] /Vertices [60 10 90 10 90 40 60 40] /C [1 0 0] /IC [] >>]"}}));
  const auto bild = *abwarten(d->pages()[0]->render(klein()));
  // Picture row 75 is y = 25 in the file, the middle of the first polygon. The line at y = 75 is
  // found in row 25.
  EXPECT_EQ(pixel(bild, 25, 75), 0xFF0000FF);
  EXPECT_EQ(pixel(bild, 75, 25), 0xFF00FF00);
  EXPECT_EQ(pixel(bild, 75, 75), 0xFFFFFFFF) << "no colour, no ground";
}

TEST(Zeichnen, AbgebrochenesBleibtAus) {
  const Dokument d = oeffnen(testPdf(seiten(1)));
  PdfRenderOptions o = klein();
  o.cancellationToken.emplace();
  // Cancelled before the call, so there is nothing to race with: the answer must be empty.
  o.cancellationToken->cancel();
  EXPECT_FALSE(abwarten(d->pages()[0]->render(o)));
  // A picture of 10^18 pixels cannot be held in memory; that too is answered with nothing, not
  // with an exception.
  EXPECT_FALSE(abwarten(d->pages()[0]->render({.fullWidth = 1e9, .fullHeight = 1e9})));
}

// Both documents keep pages open and share the limited room for them. Closing the first must take
// only its own pages along: the second one's page is drawn once before and once after.
TEST(Zeichnen, GehalteneSeitenUeberlebenDasSchliessenAndererDokumente) {
  const Dokument a = oeffnen(testPdf(seiten(5))), b = oeffnen(testPdf(seiten(2)));
  a->seitenHalten = b->seitenHalten = true;
  for (const auto& s : a->pages()) ASSERT_TRUE(abwarten(s->render(klein())));
  ASSERT_TRUE(abwarten(b->pages()[0]->render(klein())));
  abwarten(a->dispose());
  EXPECT_TRUE(abwarten(b->pages()[0]->render(klein())));
}

TEST(Zeichnen, FehlendeSchriftenWerdenGemeldet) {
  const Testseite seite{"BT /F2 20 Tf 50 50 Td (A) Tj /F3 9 Tf (B) Tj ET",
                        "/MediaBox [0 0 200 200] /Resources << /Font << /F2 6 0 R /F3 7 0 R >> >>"};
  const Dokument d =
      oeffnen(testPdf({seite}, {"<< /Type /Font /Subtype /TrueType /BaseFont /Gibtsnicht /FontDescriptor "
                                "<< /Type /FontDescriptor /FontName /Gibtsnicht /Flags 4 >> >>",
                                "<< /Type /Font /Subtype /Type1 /BaseFont /Symbol >>"}));
  int gemeldet = 0;
  // The test adds a bool, so other kinds of events count as 0. The answer has to be kept, since
  // dropping it ends the subscription.
  const auto abo = d->events(
      [&](const PdfDocumentEvent& e) { gemeldet += std::holds_alternative<PdfDocumentMissingFontsEvent>(e); });
  abwarten(d->pages()[0]->render(klein()));
  // Events come in turns of their own after the picture is there, so the loop runs until nothing
  // is waiting.
  Schleife::instanz().laufenBis([] { return Schleife::instanz().ruhig(); });
  EXPECT_GE(gemeldet, 1);  // by each PDFium that misses them
}

// Asks fontconfig for all fonts whose character set contains this one character. Only their number
// matters; the family is asked for because a list needs some property. Each object is freed by its
// own destroy function, in reverse order of making.
bool systemHat(FcChar32 zeichen) {  // some font of this machine
  const std::unique_ptr<FcCharSet, decltype(&FcCharSetDestroy)> satz(FcCharSetCreate(), FcCharSetDestroy);
  FcCharSetAddChar(satz.get(), zeichen);
  const std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)> muster(FcPatternCreate(), FcPatternDestroy);
  FcPatternAddCharSet(muster.get(), FC_CHARSET, satz.get());
  const std::unique_ptr<FcObjectSet, decltype(&FcObjectSetDestroy)> was(FcObjectSetBuild(FC_FAMILY, nullptr),
                                                                        FcObjectSetDestroy);
  const std::unique_ptr<FcFontSet, decltype(&FcFontSetDestroy)> gefunden(FcFontList(nullptr, muster.get(), was.get()),
                                                                         FcFontSetDestroy);
  return gefunden->nfont > 0;
}

// Fonts that the file does not bring along, in scripts that PDFium's own fonts lack.
TEST(Zeichnen, SchriftenDesSystemsZeigenJedeSchrift) {
  // Gives code 65, the letter A, another glyph by name: the page writes "(A)" and must show, say,
  // a Polish letter.
  const auto einfach = [](const std::string& zeichen) {
    return "<< /Type /Font /Subtype /TrueType /BaseFont /Calibri /Encoding << /Differences [65 " + zeichen + "] >> >>";
  };
  // A composite font with two-byte codes. The CMap and the ordering together tell which characters
  // the codes mean, as the file brings no font program.
  const auto breit = [](const std::string& cmap, const std::string& ordnung) {
    return "<< /Type /Font /Subtype /Type0 /BaseFont /Unbekannt /Encoding /" + cmap +
           " /DescendantFonts [<< /Type /Font /Subtype /CIDFontType2 /BaseFont /Unbekannt /CIDSystemInfo "
           "<< /Registry (Adobe) /Ordering (" +
           ordnung +
           ") /Supplement 0 >> /FontDescriptor << /Type /FontDescriptor /FontName /Unbekannt /Flags 4 >> >>] >>";
  };
  // Letters that only a table tells, in a font that PDFium has without them.
  const std::string tabelle = strom(
      "1 begincodespacerange <0000> <FFFF> endcodespacerange "
      "1 beginbfchar <0416> <0416> endbfchar");
  std::string arial = breit("Identity-H", "Identity");
  // Replaces the name in all its places; 9 is the length of "Unbekannt". It ends because "Arial"
  // does not contain what is searched for.
  for (size_t i; (i = arial.find("Unbekannt")) != std::string::npos;) arial.replace(i, 9, "Arial");
  // Object 7 is `tabelle`, the second additional object. It goes into every file of the loop, but
  // only this font refers to it.
  arial.insert(arial.find("/Encoding"), "/ToUnicode 7 0 R ");
  for (const auto& [name, schrift, text] :
       std::vector<std::array<std::string, 3>>{{"polnisch", einfach("/lslash"), "(A)"},
                                               {"russisch in Arial", arial, "<0416>"},
                                               {"griechisch", einfach("/alpha"), "(A)"},
                                               {"russisch", einfach("/afii10017"), "(A)"},
                                               {"japanisch", breit("UniJIS-UTF16-H", "Japan1"), "<3042>"},
                                               {"chinesisch", breit("UniGB-UTF16-H", "GB1"), "<7684>"},
                                               {"koreanisch", breit("UniKS-UTF16-H", "Korea1"), "<AC00>"}}) {
    // Codes in angle brackets are the characters themselves: "<3042>" is read as 0x3042, as stoul
    // stops at the bracket. Where no font of the machine has the character, the case is left out
    // instead of failing.
    if (text.starts_with('<') && !systemHat(static_cast<FcChar32>(std::stoul(text.substr(1), nullptr, 16)))) continue;
    const Testseite seite{"BT /F2 80 Tf 10 20 Td " + text + " Tj ET",
                          "/MediaBox [0 0 100 100] /Resources << /Font << /F2 6 0 R >> >>"};
    const auto bild = *abwarten(oeffnen(testPdf({seite}, {schrift, tabelle}))->pages()[0]->render(klein()));
    int dunkel = 0;
    for (int i = 0; i < 100 * 100; ++i) dunkel += (pixel(bild, i % 100, i / 100) & 0xFF) < 128;
    // Of 10,000 pixels more than 200 must be dark, which a letter of 80 points easily reaches,
    // while a blank page has none.
    EXPECT_GT(dunkel, 200) << name;
  }
}

// Files may leave out the widths of the standard fonts: whatever the system has, a line ends where it should.
TEST(Zeichnen, StandardschriftenBehaltenIhreMasse) {
  const std::string text(12, 'n');
  // Widths of the letter n as a share of the font size. In Helvetica the line ends at 10 + 12 * 20
  // * 0.556 = 143.4, in Times-Roman at 130, in Courier at 154.
  for (const auto& [name, dickte] : {std::pair{"Helvetica", 0.556}, {"Times-Roman", 0.5}, {"Courier", 0.6}}) {
    const Testseite seite{"BT /F2 20 Tf 10 50 Td (" + text + ") Tj ET",
                          "/MediaBox [0 0 200 200] /Resources << /Font << /F2 6 0 R >> >>"};
    const std::string schrift = "<< /Type /Font /Subtype /Type1 /BaseFont /" + std::string(name) + " >>";
    const Dokument d = oeffnen(testPdf({seite}, {schrift}));
    const auto bild = *abwarten(d->pages()[0]->render({.fullWidth = 200, .fullHeight = 200}));
    int rechts = 0;
    // The picture has one pixel per unit of the page, so the rightmost dark column can be compared
    // with the computed end directly.
    for (int y = 0; y < 200; ++y)
      for (int x = 0; x < 200; ++x)
        if ((pixel(bild, x, y) & 0xFF) < 160) rechts = std::max(rechts, x);
    EXPECT_NEAR(rechts, 10 + 12 * 20 * dickte, 3) << name;
  }
}

TEST(Verweise, LinksUndAnmerkungstexte) {
  const Testseite seite{
      "BT /F1 12 Tf 20 100 Td (www.example.org) Tj ET",
      "/MediaBox [10 20 310 420] /Annots ["
      "<< /Type /Annot /Subtype /Link /Rect [20 60 40 30] /A << /S /URI /URI (https://example.org/a b) >> >>"
      "<< /Type /Annot /Subtype /Link /Rect [20 30 40 60] /Dest [4 0 R /Fit] >>"
      "<< /Type /Annot /Subtype /Link /Rect [20 30 40 60] /A << /S /Launch /F (x) >> >>"
      "<< /Type /Annot /Subtype /Link /Rect [20 30 40 60] /A << /S /GoToR /F (x.pdf) /D [0 /Fit] >> >>"
      "<< /Type /Annot /Subtype /Text /Rect [20 30 40 60] /Contents (Hallo) >>]"};
  const Dokument d = oeffnen(testPdf({seite}));
  const auto links = abwarten(d->pages()[0]->loadLinks());
  // The web address, the jump within the file and the note make three, the address found in the
  // page's text the fourth. Starting a program and jumping into another file give nothing.
  ASSERT_EQ(links.size(), 4u);
  EXPECT_EQ(links[0].url, "https://example.org/a b");
  // The corners stand the wrong way round in the file and are sorted; then the origin of the media
  // box is taken off: 20 - 10, 30 - 20, 40 - 10, 60 - 20.
  EXPECT_EQ(links[0].rects.at(0), (PdfRechteck{10, 10, 30, 40}));
  // The file names the target by its object; the answer is the number of that page, counted from
  // 1.
  EXPECT_EQ(links[1].dest, (PdfDest{1, PdfDestCommand::fit, {}}));
  EXPECT_EQ(links[2].annotation->content, "Hallo");
  EXPECT_EQ(links[3].url, "http://www.example.org");
  // Without the search in the text, just the three from annotations are left.
  EXPECT_EQ(abwarten(d->pages()[0]->loadLinks(false)).size(), 3u);
}

// They are read and copied from other documents, which still have what was taken off the pages of the first.
TEST(Verweise, FehlenAuchInGrossenDateienWennSieEntferntSind) {
  // The place on the page also ends the address, so that the link that is left can be told from
  // the two others.
  const auto link = [](int x) {
    return "<< /Type /Annot /Subtype /Link /Rect [" + std::to_string(x) + " 0 " + std::to_string(x + 10) +
           " 10] /A << /S /URI /URI (https://ostrel.example/" + std::to_string(x) + ") >> >>";
  };
  const Bytes klein = testPdf({{"", "/MediaBox [0 0 300 400] /Annots [" + link(10) + link(20) + link(30) + "]"}});
  std::string gross(klein.text());
  // A comment of 65 MiB makes the file large without changing what it says. It goes behind the
  // objects and their table, so the offsets in the file stay right.
  gross.insert(gross.rfind("startxref"), "%" + std::string(65 << 20, ' ') + "\n");
  const Dokument d = oeffnen(Bytes(std::move(gross)));
  abwarten(BackgroundWorker::compute([nutzung = d->use()] {
    const SeitenGriff seite(FPDF_LoadPage(nutzung->document(), 0));
    // The last place first: were 0 taken off before, the third link would have moved to place 1.
    // The middle one, made with 20, is left.
    nutzung->native->anmerkungenEntfernen(seite.get(), 0, {2, 0});
  }));
  const auto links = abwarten(d->pages()[0]->loadLinks(false));
  ASSERT_EQ(links.size(), 1u);
  EXPECT_EQ(links[0].url, "https://ostrel.example/20");

  const Dokument neu = abwarten(PdfDocument::createNew());
  neu->setPages(d->pages());
  // `encodePdf` assembles first, so the page is imported from the first document here. The written
  // copy must lack the same two links.
  const Dokument kopie = oeffnen(abwarten(neu->encodePdf()));
  EXPECT_EQ(abwarten(kopie->pages().at(0)->loadLinks(false)), links);
}

}  // namespace
}  // namespace ostrel
