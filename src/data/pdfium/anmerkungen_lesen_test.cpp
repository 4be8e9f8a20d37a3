#include "data/pdfium/anmerkungen_lesen.h"

#include "data/pdfium/fremdes_schreiben.h"
#include "data/pdfium/test_schreiben.h"
#include "engine/pdfium_griffe.h"
#include "grund/json.h"

namespace ostrel {
namespace {

using enum AnmerkungsArt;

struct Gelesen {
  std::shared_ptr<PdfDocument> dokument;
  GeleseneAnmerkungen a;

  const Anmerkung& eigene(size_t i = 0) const { return *a.anmerkungen.at(0).at(i); }
  const FremdeAnmerkung& fremde(size_t i = 0) const { return *a.fremde.at(0).at(i); }
  int aufDerSeite(int index = 0) const {  // annotations that the engine still has there
    return abwarten(dokument->useNativeDocumentHandle(
        [index](FPDF_DOCUMENT d) { return FPDFPage_GetAnnotCount(SeitenGriff(FPDF_LoadPage(d, index)).get()); }));
  }
};

Gelesen lesen(const Bytes& pdf) {
  Gelesen g{abwarten(PdfDocument::openData(pdf)), {}};
  g.a = abwarten(anmerkungenEinlesen(g.dokument));
  return g;
}

// One page with these annotations; their objects start at 6.
Bytes mitAnnotationen(const std::vector<std::string>& annotationen) {
  std::string verweise;
  std::vector<std::string> objekte;
  for (const std::string& a : annotationen) {
    verweise += std::to_string(6 + objekte.size()) + " 0 R ";
    objekte.push_back("<< /Type /Annot /Rect [30 50 55 76] " + a + " >>");
  }
  return testPdf({{"", "/MediaBox [10 20 600 800] /Annots [" + verweise + "]"}}, objekte);
}

std::string eigeneDaten(const AnmerkungPtr& a) {
  return "/Subtype /Text /OstrelDaten " + pdfText(jsonText(a->toJson())) + ' ';
}
std::string antwort(const std::string& ziel, const std::string& text, const std::string& rest = "") {
  return "/Subtype /Text /T (Eva) /Contents (" + text + ") /IRT " + ziel + " 0 R " + rest;
}
std::string zustand(const std::string& ziel, const std::string& wort, const std::string& rest = "") {
  return antwort(ziel, "x", "/StateModel (Review) /State (" + wort + ") " + rest);
}

std::vector<std::string> texte(const std::vector<Antwort>& antworten) {
  std::vector<std::string> aus;
  for (const Antwort& a : antworten) aus.push_back(a.text);
  return aus;
}
using Texte = std::vector<std::string>;

Seitenanmerkungen alleArten() {
  std::vector<AnmerkungPtr> alle;
  for (const AnmerkungsArt art : ostrel::alle<AnmerkungsArt>()) {
    if (art == schwaerzung) continue;
    AnmerkungsDaten a = *muster(art);
    a.autor = "Jürgen";
    a.antworten = {{"Eva", "Warum?", isoLesen("2026-03-07T14:05:09Z").value()}};
    a.status = KommentarStatus::abgelehnt;
    a.markiert = true;
    alle.push_back(neueAnmerkung(std::move(a)));
  }
  return {{0, alle}};
}

const std::vector<Testseite> gedreht{{"", "/MediaBox [0 0 400 400] /CropBox [30 50 230 210] /Rotate 90"}};

Bytes ohneSchluessel(const Bytes& pdf, std::string_view anfang) {
  PdfRoh roh(pdf);
  for (const int n : roh.nummern()) {
    PdfWert a = roh.objekt(n);
    for (const auto& [schluessel, wert] : PdfWert(a).eintraege())
      if (schluessel.starts_with(anfang)) a.entfernen(schluessel);
    roh.setzen(n, a);
  }
  return roh.schreiben();
}

TEST(AnmerkungenLesen, EigeneKommenWiederUndVerlassenDieSeite) {
  const Seitenanmerkungen alle = alleArten();
  const Bytes alte = ohneSchluessel(geschrieben(testPdf({{"", ""}}), alle), "/OstrelStand");  // they lack that
  for (const Bytes& datei : {geschrieben(testPdf(gedreht), alle), alte}) {
    const Gelesen g = lesen(datei);
    ASSERT_EQ(g.a.anmerkungen.at(0).size(), alle.at(0).size());
    EXPECT_TRUE(g.a.fremde.empty());
    EXPECT_EQ(g.aufDerSeite(), 0);
    for (size_t i = 0; i < alle.at(0).size(); ++i) {
      const Anmerkung &vorher = *alle.at(0)[i], &nachher = g.eigene(i);
      EXPECT_EQ(jsonText(nachher.toJson()), jsonText(vorher.toJson()));
      if (vorher.bild) EXPECT_EQ(nachher.bild->pixel, vorher.bild->pixel);
      if (vorher.art == anhang) EXPECT_EQ(nachher.datei, vorher.datei.value_or(Bytes()));
    }
  }
}

// What we write is standard: without our private data it reads as any program's comments do.
TEST(AnmerkungenLesen, OhnePrivateDatenSindEsFremde) {
  const Seitenanmerkungen alle = alleArten();
  const Gelesen g = lesen(ohneSchluessel(geschrieben(testPdf(gedreht), alle), "/Ostrel"));
  EXPECT_TRUE(g.a.anmerkungen.empty());
  size_t i = 0;
  for (const AnmerkungPtr& a : alle.at(0)) {
    if (a->art == link) continue;
    SCOPED_TRACE(nameVon(a->art));
    const FremdeAnmerkung& f = g.fremde(i++);
    EXPECT_EQ(f.autor, "Jürgen");
    EXPECT_EQ(texte(f.antworten), Texte{"Warum?"});
    EXPECT_EQ(f.status, KommentarStatus::abgelehnt);
    const bool aufrecht = a->art == notiz;  // readers turn it about its upper left corner
    EXPECT_TRUE(f.rechteck.ungefaehr(a->umriss().verschoben(0, aufrecht ? -20 : 0), a->art == text ? 12 : 3))
        << textForm(f.rechteck);
    if (a->art == ersetzen) ++i;  // its caret
  }
  EXPECT_EQ(i, g.a.fremde.at(0).size());
}

TEST(AnmerkungenLesen, WasAndereProgrammeAenderten) {
  struct Fall {
    AnmerkungsArt art;
    PdfPunkt weg;
    double faktor = 1;  // about the lower left corner
  };
  for (const Fall& f : {Fall{notiz, {40, 10}},
                        {rechteck, {-5, 7}, 2},
                        {stempel, {10, 0}},
                        {freihand, {0, 30}, 0.5},
                        {ersetzen, {3, 3}},
                        {messung, {9, 9}}}) {
    SCOPED_TRACE(nameVon(f.art));
    const AnmerkungPtr a = muster(f.art);
    PdfRoh roh(geschrieben(testPdf(gedreht), {{0, {a}}}));
    const int n = roh.mitSchluessel("/OstrelDaten").at(0);
    const PdfWert r = roh.array(roh.objekt(n)["/Rect"]);
    const double x = *r[0].zahl(), y = *r[1].zahl(), breite = *r[2].zahl() - x, hoehe = *r[3].zahl() - y;
    roh.setzen(
        n, "/Rect",
        PdfWert::liste({x + f.weg.x, y + f.weg.y, x + f.weg.x + breite * f.faktor, y + f.weg.y + hoehe * f.faktor}));
    roh.setzen(n, "/C", PdfWert::liste({0, 0.2, 1}));
    roh.setzen(n, "/CA", PdfWert(0.4));
    const int text = f.art == ersetzen ? roh.mitSchluessel("/OstrelTeil").at(0) : n;
    roh.setzen(text, "/Contents", PdfWert::text("Neu:\rgeändert"));
    const Gelesen g = lesen(roh.schreiben());

    const bool stempelbild = f.art == stempel || f.art == messung;  // the colours are in the picture
    EXPECT_EQ(g.eigene().farbe, stempelbild ? a->farbe : 0xFF0033FF);
    if (hatDeckkraft(f.art)) EXPECT_EQ(g.eigene().deckkraft, stempelbild ? a->deckkraft : 0.4);
    const PdfRechteck soll{a->umriss().links + f.weg.x, a->umriss().unten + f.weg.y,
                           a->umriss().links + f.weg.x + a->umriss().breite() * f.faktor,
                           a->umriss().unten + f.weg.y + a->umriss().hoehe() * f.faktor};
    if (f.art != stempel)
      EXPECT_TRUE(g.eigene().umriss().ungefaehr(soll, 1.5)) << textForm(g.eigene().umriss()) << textForm(soll);
    if (f.art == messung) {
      EXPECT_EQ(g.eigene().text, "");
      EXPECT_EQ(texte(g.eigene().antworten), Texte{"Neu:\ngeändert"});
    } else {
      EXPECT_EQ(g.eigene().text, "Neu:\ngeändert");
    }
  }
}

// Also when the page was cropped elsewhere: our points count from the visible corner.
TEST(AnmerkungenLesen, BleibtAmOrtWennDieSeiteBeschnittenWird) {
  const AnmerkungPtr a = muster(rechteck);
  PdfRoh roh(geschrieben(testPdf(gedreht), {{0, {a}}}));
  roh.setzen(roh.seitenNummern()[0], "/CropBox", PdfWert::liste({40, 70, 230, 210}));
  EXPECT_TRUE(lesen(roh.schreiben()).eigene().umriss().ungefaehr(a->umriss().verschoben(-10, -20), 0.1));
}

TEST(AnmerkungenLesen, AntwortenGehoerenZurWurzel) {
  const std::string eigene = eigeneDaten(muster(AnmerkungsArt::notiz));
  const Gelesen g = lesen(mitAnnotationen({
      /* 6 */ eigene + "/Contents (A)",
      /* 7 */ antwort("6", "eins", "/M (D:20260101)"),
      /* 8 */ antwort("7", "zwei"),
      /* 9 */ "/Subtype /Highlight /C [1 0 0] /T (Max) /NM (h) /Contents (B)",
      /* 10 */ antwort("9", "drei"),
      /* 11 */ antwort("10", "vier"),
      /* 12 */ antwort("9", "unsere", "/OstrelAntwort (1)"),
      /* 13 */ antwort("12", "darauf"),
      /* 14 */ antwort("15", "Kreis"),
      /* 15 */ antwort("14", "Kreis"),
      /* 16 */ antwort("9", "Gruppe", "/RT /Group"),
      /* 17 */ "/Subtype /Popup /Parent 6 0 R",
      /* 18 */ "/Subtype /Popup /Parent 9 0 R",
  }));
  EXPECT_EQ(texte(g.eigene().antworten), (Texte{"eins", "zwei"}));
  EXPECT_EQ(g.eigene().antworten[0].autor, "Eva");
  ASSERT_EQ(g.a.fremde.at(0).size(), 4u);
  EXPECT_EQ(texte(g.fremde().antworten), (Texte{"drei", "vier"}));
  EXPECT_EQ(texte(g.fremde().eigeneAntworten), (Texte{"unsere", "darauf"}));
  EXPECT_EQ(g.fremde().rechteck, (PdfRechteck{20, 30, 45, 56}));
  EXPECT_EQ(g.fremde().farbe, 0xFFFF0000);
  EXPECT_EQ(g.fremde(3).text, "Gruppe");
  EXPECT_EQ(g.aufDerSeite(), 7);  // 9, 10, 11, 14, 15, 16 and 18
}

TEST(AnmerkungenLesen, FormatierterTextZaehltOhneSchlichten) {
  const Gelesen g = lesen(mitAnnotationen({"/Subtype /Text /RC (<body><p>Hallo <b>du</b></p><p>da</p></body>)",
                                           "/Subtype /Text /RC (<p>alt</p>) /Contents (neu)"}));
  EXPECT_EQ(g.fremde(0).text, "Hallo du\nda");
  EXPECT_EQ(g.fremde(1).text, "neu");
}

TEST(AnmerkungenLesen, DerNeuesteZustandGilt) {
  struct Fall {
    std::vector<std::string> notizen;
    KommentarStatus status;
    bool wiederSchreiben = false;
  };
  const std::string alt = "/M (D:20200101)", neu = "/M (D:20210101)", unser = "/OstrelAntwort (1)";
  const std::vector<Fall> faelle{
      {{zustand("6", "Accepted", alt), zustand("6", "Rejected", neu)}, KommentarStatus::abgelehnt},
      {{zustand("6", "Rejected", neu), zustand("6", "Accepted", alt)}, KommentarStatus::abgelehnt},
      {{zustand("6", "Accepted", neu), zustand("6", "Rejected", neu)}, KommentarStatus::abgelehnt},
      {{zustand("6", "accepted", alt), zustand("6", "Rejected")}, KommentarStatus::angenommen},
      {{zustand("6", "Marked", alt), zustand("6", "Sonstwas")}, KommentarStatus::keiner},
      {{zustand("6", "Accepted", alt + unser)}, KommentarStatus::angenommen, true},
  };
  for (const Fall& f : faelle) {
    std::vector<std::string> annotationen{"/Subtype /Square"};
    annotationen.insert(annotationen.end(), f.notizen.begin(), f.notizen.end());
    const Gelesen fremd = lesen(mitAnnotationen(annotationen));
    EXPECT_EQ(fremd.fremde().status, f.status);
    EXPECT_EQ(fremd.fremde().zuSchreiben(), f.wiederSchreiben);
    EXPECT_EQ(fremd.aufDerSeite(), f.wiederSchreiben ? 1 : int(annotationen.size()));
    if (f.wiederSchreiben) {
      EXPECT_EQ(fremd.fremde().statusAutor, "Eva");
      continue;
    }
    annotationen[0] = eigeneDaten(muster(AnmerkungsArt::notiz));
    EXPECT_EQ(lesen(mitAnnotationen(annotationen)).eigene().status, f.status);
  }
}

// Others judge what was said here, and each other's judgement: all of it is there after the next save, in their names.
TEST(AnmerkungenLesen, ZustaendeVonAntwortenBleiben) {
  AnmerkungsDaten a = *muster(notiz);
  a.antworten = {{"Ada", "Ja", *isoLesen("2026-01-01T00:00:00Z")}};
  const std::string zeit = "/M (D:2026020", marke = "/StateModel (Marked) /State (Marked) ";
  Bytes pdf = mitAnnotationen({eigeneDaten(neueAnmerkung(a)), antwort("6", "Ja", "/OstrelAntwort (1)"),
                               antwort("6", "Nein"), zustand("6", "Rejected", zeit + "1)"),
                               zustand("9", "Accepted", zeit + "2)"), zustand("7", "Completed", zeit + "1)"),
                               zustand("11", "Cancelled", zeit + "3)"), antwort("8", "x", marke)});
  for (int i = 0; i < 3; ++i) {
    const Gelesen g = lesen(pdf);
    EXPECT_EQ(g.aufDerSeite(), 0);
    EXPECT_EQ(g.eigene().status, KommentarStatus::angenommen);
    EXPECT_EQ(g.eigene().statusAutor, "Eva");
    ASSERT_EQ(texte(g.eigene().antworten), (Texte{"Ja", "Nein"}));
    const auto& [ja, nein] = std::pair(g.eigene().antworten[0].vermerke, g.eigene().antworten[1].vermerke);
    ASSERT_EQ(ja.size(), 2u);
    EXPECT_EQ(ja[0].zustand + ja[1].zustand + ja[1].autor, "CompletedCancelledEva");
    EXPECT_EQ(ja[1].zeit, isoLesen("2026-02-03T00:00:00Z"));
    ASSERT_EQ(nein.size(), 1u);
    EXPECT_EQ(nein[0].modell, "Marked");
    pdf = geschrieben(testPdf({{"", ""}}), g.a.anmerkungen);
  }
}

// What was written here below another program's comment is taken off the page, and the save writes it again.
TEST(AnmerkungenLesen, EigenesUnterFremdenUeberstehtMehrereSpeicherungen) {
  Bytes pdf = mitAnnotationen({"/Subtype /Square /Contents (A)", "/Subtype /Square /Contents (B)",
                               antwort("7", "fremd"), antwort("7", "unsere", "/OstrelAntwort (1) /M (D:20260101)"),
                               antwort("9", "darauf"), zustand("7", "Accepted", "/OstrelAntwort (1) /M (D:20260102)")});
  for (int i = 0; i < 3; ++i) {
    const Gelesen g = lesen(pdf);
    ASSERT_EQ(g.a.fremde.at(0).size(), 2u);
    EXPECT_FALSE(g.fremde(0).zuSchreiben());
    EXPECT_EQ(texte(g.fremde(1).antworten), Texte{"fremd"});
    EXPECT_EQ(texte(g.fremde(1).eigeneAntworten), (Texte{"unsere", "darauf"}));
    EXPECT_EQ(g.fremde(1).status, KommentarStatus::angenommen);
    EXPECT_EQ(g.fremde(1).statusZeit, isoLesen("2026-01-02T00:00:00Z"));
    const auto neu = abwarten(PdfDocument::createNew());
    neu->setPages(g.dokument->pages());
    abwarten(neu->assemble());
    abwarten(fremdeInDokument(neu, g.a.fremde, true));
    pdf = fertig(neu);
  }
}

// PDFium gives notes without a picture another size once it has drawn them.
TEST(AnmerkungenLesen, GezeichneteNotizenFindenSichWieder) {
  const Gelesen g = lesen(mitAnnotationen({"/Subtype /Text /Contents (A)", "/Subtype /Square"}));
  abwarten(g.dokument->pages()[0]->render({.fullWidth = 60, .fullHeight = 80}));
  const auto neu = abwarten(PdfDocument::createNew());
  neu->setPages(g.dokument->pages());
  abwarten(neu->assemble());
  abwarten(fremdeInDokument(neu, {{0, {g.a.fremde.at(0)[0]->kopie({.entfernt = true}), g.a.fremde.at(0)[1]}}}, true));
  const Gelesen nachher = lesen(fertig(neu));
  ASSERT_EQ(nachher.a.fremde.at(0).size(), 1u);
  EXPECT_EQ(nachher.fremde().typ, FPDF_ANNOT_SQUARE);
}

TEST(AnmerkungenLesen, UnsinnigeDatenSindFremde) {
  const auto mit = [](auto&& aendern) {
    Json form = muster(AnmerkungsArt::rechteck)->toJson();
    aendern(form);
    return lesen(mitAnnotationen({"/Subtype /Square /OstrelDaten " + pdfText(jsonText(form))})).a.fremde.empty();
  };
  EXPECT_TRUE(mit([](Json&) {}));
  EXPECT_TRUE(mit([](Json& f) { f["breite"] = 1000, f["punkte"][0][0] = -100000; }));
  EXPECT_FALSE(mit([](Json& f) { f["breite"] = 1000.5; }));
  EXPECT_FALSE(mit([](Json& f) { f["breite"] = -1; }));
  EXPECT_FALSE(mit([](Json& f) { f["punkte"] = Json::array(); }));
  EXPECT_FALSE(mit([](Json& f) { f["punkte"][0][0] = 100000.5; }));
  EXPECT_FALSE(mit([](Json& f) { f["massstab"] = 0; }));
  EXPECT_FALSE(mit([](Json& f) { f["muster"] = {3, -1}; }));
  EXPECT_FALSE(mit([](Json& f) { f["art"] = "bild"; }));  // without a picture it could not be written again
  EXPECT_FALSE(mit([](Json& f) { f["art"] = 7; }));
}

TEST(AnmerkungenLesen, AnhaengeAndererProgramme) {
  const Gelesen g = lesen(mitAnnotationen({"/Subtype /FileAttachment /FS << /Type /Filespec /F (a) >>",
                                           "/Subtype /Link", "/Subtype /Stamp /OstrelSignaturbild (1)"}));
  EXPECT_EQ(g.a.anhangSeiten, std::set<int>{0});
  EXPECT_EQ(g.a.fremde.at(0).size(), 1u);
  EXPECT_EQ(g.aufDerSeite(), 3);
}

}  // namespace
}  // namespace ostrel
