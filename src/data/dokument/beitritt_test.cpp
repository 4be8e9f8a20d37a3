// Whatever joins a document keeps what it showed: its values, layers, links and page sizes, whichever way it came and
// whatever is called the same there.
#include <gtest/gtest.h>

#include "data/dokument/laden.h"
#include "data/dokument/test_dokument.h"
#include "data/pdf_roh/datei/pdf_ziele.h"
#include "data/pdf_roh/dokument/pdf_anhaenge.h"
#include "data/pdf_roh/dokument/pdf_ebenen.h"

namespace ostrel {
namespace {

// What tells one filled form from another. The name ends up both in the page text and as the value
// of the field, so a description shows at once which file a page or a value came from.
struct Vorlage {
  std::string name;
  bool sichtbar = true;     // its layer
  std::string kasten = "";  // what its pages inherit
};

// Two pages of one template. The first leads to the second by a name, and has a field and a layer that all files made
// of it call the same.
Bytes ausVorlage(const Vorlage& v) {
  // The page has no box of its own: size, crop and rotation come only from the /Pages node. A page
  // that is moved to another file without them would take on the size of its new surroundings.
  const auto seite = [&](const std::string& inhalt, const std::string& rest) {
    return "<< /Type /Page /Parent 2 0 R /Contents " + inhalt +
           " 0 R /Resources << /Font << /F1 3 0 R >> /Properties << /E 8 0 R >> >> " + rest + " >>";
  };
  // The rectangle lies in the layer that the page resources call /E, a name that is the same in
  // all files made here and must go on meaning the layer of the page's own file.
  const auto text = [&](const std::string& nummer) {
    return strom("BT /F1 24 Tf 72 200 Td (" + v.name + nummer + ") Tj ET /OC /E BDC 0 0 10 10 re f EMC");
  };
  // Objects are numbered by their place in this list, starting at 1, and the references rely on
  // it: 1 catalog, 2 page tree, 3 font, 4 and 5 pages, 6 and 7 their contents, 8 layer, 9 link, 10
  // field. A new object belongs at the end. With sichtbar false the layer is listed under /OFF and
  // the form's default alignment /Q becomes 2; the field itself has no /Q, so it would change its
  // alignment if it moved without that default.
  return pdfAusObjekten(
      {"<< /Type /Catalog /Pages 2 0 R /Dests << /ziel [5 0 R /Fit] >> /AcroForm << /Fields [10 0 R] /DA (/Helv 12 Tf "
       "0 "
       "g) /Q " +
           std::string(v.sichtbar ? "0" : "2") + " >> /OCProperties << /OCGs [8 0 R] /D << /OFF [" +
           (v.sichtbar ? "" : "8 0 R") + "] >> >> >>",
       "<< /Type /Pages /Count 2 /Kids [4 0 R 5 0 R] /MediaBox [0 0 400 500] " + v.kasten + " >>",
       "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>",
       seite("6", "/Annots [10 0 R 9 0 R]"), seite("7", ""), text("1"), text("2"), "<< /Type /OCG /Name (Plan) >>",
       "<< /Type /Annot /Subtype /Link /Rect [10 10 50 50] /Dest /ziel >>",
       "<< /Type /Annot /Subtype /Widget /FT /Tx /T (zeile.1.name) /V (" + v.name + ") /Rect [60 10 200 30] >>"});
}

// Page by page: text, size, whether its layer is seen, value and alignment of its field, where its link leads.
std::string beschrieben(const Bytes& pdf) {
  // Reads the same bytes in two ways: the opened document gives text, sizes and field values, the
  // raw objects give layers, alignment and link targets. For the first page of A this makes "A1
  // 400x500 A0 >A2|", where "A0" is the value A followed by alignment 0. A hidden layer adds "
  // aus".
  const PdfDatei datei(pdf);
  const auto b = geoeffnet(pdf);
  const std::vector<PdfSeite> seiten = datei.seiten();
  const Ebenensicht sicht(datei);
  PdfZiele ziele(datei);
  const auto text = [&](size_t i) { return zuUtf8(abwarten(b->seiten().at(i)->loadText())->fullText); };
  std::string aus;
  std::set<std::string> namen;
  for (size_t i = 0; i < seiten.size(); ++i) {
    const SeitenEintrag& e = *b->eintraege()[i];
    aus += text(i) + " " + std::to_string(int(e.seite->width())) + "x" + std::to_string(int(e.seite->height()));
    aus += sicht.sichtbar(datei.dict(datei.dict(seiten[i].dict["/Resources"])["/Properties"])["/E"]) ? "" : " aus";
    for (const FormFeldPtr& f : e.felder) {
      aus += " " + f->wert;
      // Two fields of one name would share their value, so every description also checks that
      // names are unique in the whole file.
      EXPECT_TRUE(namen.insert(f->name).second) << f->name;
    }
    for (const PdfWert& a : datei.array(seiten[i].dict["/Annots"]).liste()) {
      // The field and its parents come first, and only if none of them has a /Q does the default
      // of the form count. That way it doesn't matter where joining has put the alignment, as long
      // as it takes effect.
      const PdfWert dict = datei.dict(a), q = datei.geerbt(dict, "/Q");
      if (dict["/Subtype"].istName("/Widget"))
        aus += std::to_string((q.istNull() ? datei.dict(datei.katalog()["/AcroForm"])["/Q"] : q).ganz(0));
      if (!dict["/Subtype"].istName("/Link")) continue;
      // The target is named by the text of its page, because object numbers change when files are
      // joined. A target that is not among the pages leaves the ">" bare.
      const int ziel = ziele.ausgeschrieben(pdfZielVon(datei, dict))[0].verweis();
      const auto ort = std::ranges::find(seiten, ziel, &PdfSeite::nummer);
      aus += " >" + (ort == seiten.end() ? "" : text(size_t(ort - seiten.begin())));
    }
    aus += "|";
  }
  return aus;
}

// B differs in whatever could rub off on A: a hidden layer, alignment 2, a crop box and a
// rotation. Its 300x400 crop turned by 90 degrees is what B_SEITEN shows as 400x300.
const Vorlage A{"A"}, B{"B", false, "/CropBox [0 0 300 400] /Rotate 90"};
const std::string A_SEITEN = "A1 400x500 A0 >A2|A2 400x500|", B_SEITEN = "B1 400x300 aus B2 >B2|B2 400x300 aus|";

// The password set here is the one that kennwort() hands out; the two have to stay the same.
Bytes verschluesselt(const Bytes& pdf) {
  const auto b = geoeffnet(pdf);
  b->schutzSetzen(SchutzAngaben{.oeffnen = "geheim"});
  return abwarten(b->speichern());
}
PdfDocument::PasswordProvider kennwort() {
  return []() -> Aufgabe<std::optional<std::string>> { co_return "geheim"; };
}

// Each in both orders: what one file hides or inherits must not reach the other.
TEST(Beitritt, AllesBleibtWieInSeinerDatei) {
  for (const bool umgekehrt : {false, true}) {
    const Bytes da = ausVorlage(umgekehrt ? B : A), neu = ausVorlage(umgekehrt ? A : B);
    const std::string daSeiten = umgekehrt ? B_SEITEN : A_SEITEN, neuSeiten = umgekehrt ? A_SEITEN : B_SEITEN;
    // Both files are described before anything is joined, so that a difference further down can
    // only come from the joining.
    ASSERT_EQ(beschrieben(da), daSeiten);
    ASSERT_EQ(beschrieben(neu), neuSeiten);
    // Opens the first file anew for each action, so the ways of joining don't build on one
    // another. The description is made from the saved bytes, not from the document in memory.
    const auto danach = [&](const std::function<void(PdfBearbeitung&)>& tat) {
      const auto b = geoeffnet(da);
      tat(*b);
      return beschrieben(abwarten(b->speichern()));
    };
    EXPECT_EQ(danach([&](auto& b) { abwarten(b.einfuegen(neu, "neu.pdf")); }), daSeiten + neuSeiten);
    EXPECT_EQ(danach([&](auto& b) { abwarten(b.einfuegen(neu, "neu.pdf", 0)); }), neuSeiten + daSeiten);
    EXPECT_EQ(danach([&](auto& b) { abwarten(b.einfuegen(verschluesselt(neu), "neu.pdf", {}, kennwort())); }),
              daSeiten + neuSeiten);
    // Both pages of the first file are replaced, so nothing it set for the document as a whole may
    // show in the pages that took their place.
    EXPECT_EQ(danach([&](auto& b) { abwarten(b.seitenErsetzen(0, 2, neu, "neu.pdf", 0, 2)); }), neuSeiten);
    EXPECT_EQ(danach([&](auto& b) {
                // The same file three times means that field, destination and layer names clash
                // with those of earlier copies too, not just with those of the first file.
                for (int i = 0; i < 3; ++i) abwarten(b.einfuegen(neu, "neu.pdf"));
              }),
              daSeiten + neuSeiten + neuSeiten + neuSeiten);
    const auto beide = abwarten(PdfBearbeitung::zusammenfuehren({{da, "da.pdf"}, {neu, "neu.pdf"}}, "beide.pdf"));
    EXPECT_EQ(beschrieben(abwarten(beide->speichern())), daSeiten + neuSeiten);
  }
}

// Only the first page of C is extracted, so the page its link leads to is gone. The receiving file
// has a destination /ziel as well, and the link must not suddenly lead to A2 because the name is
// the same: it stays bare, as in the extract itself.
TEST(Beitritt, LinksOhneIhrZielFuehrenNirgendwohin) {
  const auto a = geoeffnet(ausVorlage(A)), b = geoeffnet(ausVorlage({"C"}));
  abwarten(a->einfuegen(abwarten(b->extrahieren({0})), "auszug.pdf"));
  EXPECT_EQ(beschrieben(abwarten(a->speichern())), A_SEITEN + "C1 400x500 C0 >|");
  EXPECT_EQ(beschrieben(abwarten(b->extrahieren({0}))), "C1 400x500 C0 >|");
}

// Other programs calculate it anew with the next value that is typed, and find nothing to count.
TEST(Beitritt, ATotalWithoutItsSourcesStays) {
  const auto zahl = [](const char* name, const char* wert, std::optional<Berechnung> rechnung = {}) {
    return neuesFeld({.name = name, .rechteck = {10, 10, 110, 30}, .wert = wert, .berechnung = std::move(rechnung)});
  };
  // Source and total lie on different pages, and each page is then taken over alone. For page 1
  // this leaves a SUM over "a" without any "a": the script has to go, while the value 12 stays.
  // Page 0 brings just the plain field.
  const auto quelle = geoeffnet(textSeiten(2));
  quelle->felderHinzufuegen({{0, {zahl("a", "12")}}, {1, {zahl("Summe", "12", Berechnung{"SUM", {"a"}})}}});
  const Bytes neu = abwarten(quelle->speichern());
  // Shows that the script can be found in the saved bytes at all; without this the EXPECT_FALSE
  // below would also hold if it were merely stored in another form.
  ASSERT_TRUE(enthaelt(neu, "AFSimple_Calculate"));
  for (const int seite : {0, 1}) {
    const auto b = geoeffnet(textSeiten(1));
    abwarten(b->seitenErsetzen(0, 1, neu, "neu.pdf", seite, 1));
    const Bytes pdf = abwarten(b->speichern());
    EXPECT_FALSE(enthaelt(pdf, "AFSimple_Calculate"));
    EXPECT_EQ(geoeffnet(pdf)->alleFelder().at(0).second->wert, "12");
  }
}

// Sixty forms of one template in one file: each code tells of its own page alone.
TEST(Beitritt, CodesTellOfTheirOwnForm) {
  // An empty list of fields stands for all of them: "Alles" holds "Ada\tUlm", while "Kurz" lists
  // only the name and holds "Ada". Once a second form is in the file, "all" has to mean the fields
  // of the code's own form.
  const auto bogen = [](const char* name) {
    const auto b = geoeffnet(textSeiten(1));
    const auto code = [](const char* was, std::vector<std::string> felder) {
      return neuesFeld(
          {.name = was, .typ = FeldTyp::barcode, .rechteck = {10, 50, 110, 150}, .optionen = std::move(felder)});
    };
    b->felderHinzufuegen({{0,
                           {neuesFeld({.name = "Name", .rechteck = {10, 30, 110, 50}, .wert = name}),
                            neuesFeld({.name = "Ort", .rechteck = {10, 10, 110, 30}, .wert = "Ulm"}), code("Alles", {}),
                            code("Kurz", {"Name"})}}});
    return abwarten(b->speichern());
  };
  // All fields are gathered first because barcodeInhalt looks up the values in the list it is
  // given, and a code may stand before fields that it holds.
  const auto inhalte = [](const PdfBearbeitung& b) {
    std::vector<FormFeldPtr> alle;
    for (const auto& [seite, f] : b.alleFelder()) alle.push_back(f);
    std::string aus;
    for (const FormFeldPtr& f : alle)
      if (f->typ == FeldTyp::barcode) aus += barcodeInhalt(alle, *f) + "|";
    return aus;
  };
  const auto b = geoeffnet(bogen("Ada"));
  EXPECT_EQ(inhalte(*b), "Ada\tUlm|Ada|");
  abwarten(b->einfuegen(bogen("Ben"), "ben.pdf"));
  EXPECT_EQ(inhalte(*b), "Ada\tUlm|Ada|Ben\tUlm|Ben|");
  EXPECT_EQ(inhalte(*geoeffnet(abwarten(b->speichern()))), "Ada\tUlm|Ada|Ben\tUlm|Ben|");
  // Index 2 is "Alles", after "Name" and "Ort". Undoing the insertion must bring back its empty
  // list, or fields added later would be left out of the code.
  b->rueckgaengig();
  EXPECT_EQ(b->alleFelder().at(2).second->optionen.size(), 0u) << "alone it goes on holding all";
}

// The code stands on page 1, its sources on pages 0 and 2. Extracted alone it has neither source
// beside it, and yet it must give the current values: "Ben", set after reopening, and not the
// "Ada" of the first save.
TEST(Beitritt, CodesOfOtherPagesStayReadable) {
  const auto b = geoeffnet(textSeiten(3));
  const auto text = [](const char* name, const char* wert) {
    return neuesFeld({.name = name, .rechteck = {10, 10, 110, 30}, .wert = wert});
  };
  b->felderHinzufuegen({{0, {text("Name", "Ada")}},
                        {1, {neuesFeld({.name = "Code", .typ = FeldTyp::barcode, .rechteck = {10, 50, 110, 150}})}},
                        {2, {text("Ort", "Ulm")}}});
  // Goes through the bytes on purpose: only what was written into the file can help to read a code
  // whose sources are missing.
  const auto inhalt = [](const Bytes& pdf) {
    const auto b = geoeffnet(pdf);
    std::vector<FormFeldPtr> alle;
    for (const auto& [seite, f] : b->alleFelder()) alle.push_back(f);
    const auto code = std::ranges::find(alle, FeldTyp::barcode, &FormFeld::typ);
    return code == alle.end() ? "kein Code" : barcodeInhalt(alle, **code);
  };
  const Bytes datei = abwarten(b->speichern());
  const auto spaeter = geoeffnet(datei);
  spaeter->feldWerteSetzen({{"Name", "Ben"}});
  EXPECT_EQ(inhalt(abwarten(spaeter->extrahieren({1}))), "Ben\tUlm") << "a label for the parcel";
  EXPECT_EQ(inhalt(abwarten(spaeter->speichern())), "Ben\tUlm");
  for (const auto& [seite, feld] : spaeter->alleFelder())
    if (feld->typ == FeldTyp::barcode)
      spaeter->feldErsetzen(seite, feld, feld->kopie([](FeldDaten& d) { d.optionen = {"Ort"}; }));
  // Changing the name after the code was limited to "Ort" makes sure that the values it held
  // before don't come back: the result is "Ulm" without any name.
  spaeter->feldWerteSetzen({{"Name", "Ada"}});
  EXPECT_EQ(inhalt(abwarten(spaeter->speichern())), "Ulm") << "what it is to hold was changed, and nothing else";
}

// Layers with the same name and the same visibility become one, however often the file is
// inserted. B's layer is also called "Plan" but is hidden, so it needs an entry of its own; merged
// with the first, it would either appear or hide A's content. Its second insertion finds "Plan
// (2)" and adds nothing.
TEST(Beitritt, EineEbeneBleibtEine) {
  const auto ebenen = [](const Bytes& pdf) {
    std::string aus;
    for (const Ebenengruppe& g : ebenengruppen(PdfDatei(pdf))) aus += g.name + (g.sichtbar ? "|" : " aus|");
    return aus;
  };
  const auto b = geoeffnet(textSeiten(1));
  for (int i = 0; i < 3; ++i) abwarten(b->einfuegen(ausVorlage(A), "a.pdf"));
  EXPECT_EQ(ebenen(abwarten(b->speichern())), "Plan|");
  for (int i = 0; i < 2; ++i) abwarten(b->einfuegen(ausVorlage(B), "b.pdf"));
  EXPECT_EQ(ebenen(abwarten(b->speichern())), "Plan|Plan (2) aus|");
  EXPECT_EQ(b->ebenen(), (Ebenen{{"Plan", true}, {"Plan (2)", false}}));
}

// Attachments, scripts, bookmarks and layers go with the undo of what brought them, and return with its redo.
TEST(Beitritt, RueckgaengigNimmtAllesMit) {
  const auto quelle = geoeffnet(ausVorlage(A));
  quelle->anhangHinzufuegen(std::make_shared<Anhang>(Anhang{.name = "preise.txt", .daten = Bytes("Einkaufspreis")}));
  quelle->lesezeichenSetzen({{.titel = "Internes"}});
  const Bytes neu = abwarten(quelle->speichern());
  const auto b = geoeffnet(textSeiten(1));
  // Four digits, counted in the saved and reopened file: pages, attachments, layers, bookmarks.
  // "3111" is one page of its own plus two inserted ones, with one each of the rest; "1000" is the
  // bare page.
  const auto stand = [&] {
    const auto c = geoeffnet(abwarten(b->speichern()));
    return std::to_string(c->seitenzahl()) + std::to_string(c->anhaenge().size()) + std::to_string(c->ebenen().size()) +
           std::to_string(abwarten(c->lesezeichen()).size());
  };
  const Bytes vorher = abwarten(b->speichern());
  abwarten(b->einfuegen(neu, "neu.pdf"));
  EXPECT_EQ(stand(), "3111");
  b->rueckgaengig();
  EXPECT_EQ(stand(), "1000");
  b->wiederholen();
  EXPECT_EQ(stand(), "3111");
  // Inserting again after an undo must not find remains of the first time, which would show as a
  // second attachment, layer or bookmark.
  b->rueckgaengig();
  abwarten(b->einfuegen(neu, "neu.pdf"));
  EXPECT_EQ(stand(), "3111");

  // So do attachments when the bundle is opened again, and what they came with is taken out.
  const auto spaeter = geoeffnet(abwarten(b->speichern()));
  // Pages 1 and 2 came with the attachment. While one of them is left, it stays, and cropping that
  // page must not break the tie. When the last one goes, the attachment goes too, even after
  // saving and reopening twice.
  spaeter->loeschen({1});
  EXPECT_EQ(spaeter->anhaenge().size(), 1u);
  abwarten(spaeter->zuschneiden({1}, {{1, {0, 0, 500, 500}}}));
  const auto danach = geoeffnet(abwarten(spaeter->speichern()));
  EXPECT_EQ(danach->anhaenge().size(), 1u);
  danach->loeschen({1});
  EXPECT_TRUE(danach->anhaenge().empty());
  // Searching the bytes goes further than asking for the list of attachments: the content itself
  // must be gone from the file, not just its entry. Undo brings it back, whereas an extract of the
  // page leaves it out.
  EXPECT_FALSE(enthaelt(abwarten(danach->speichern()), "Einkaufspreis"));
  danach->rueckgaengig();
  EXPECT_TRUE(enthaelt(abwarten(danach->speichern()), "Einkaufspreis"));
  EXPECT_FALSE(enthaelt(abwarten(danach->extrahieren({1})), "Einkaufspreis"));

  // A bundle in a bundle.
  const auto aussen = geoeffnet(textSeiten(1));
  // Pages 1 to 3 all come from innen.pdf, but only 2 and 3 belong to the file that brought the
  // attachment. Deleting these two must be enough although page 1 of the same bundle stays.
  abwarten(aussen->einfuegen(abwarten(b->speichern()), "innen.pdf"));
  const auto offen = geoeffnet(abwarten(aussen->speichern()));
  ASSERT_EQ(offen->seitenzahl(), 4);
  offen->loeschen({2, 3});
  EXPECT_TRUE(offen->anhaenge().empty());

  // The first file of a bundle is one like the others.
  const auto buendel = abwarten(PdfBearbeitung::zusammenfuehren({{neu, "a.pdf"}, {textSeiten(1), "b.pdf"}}, "ab.pdf"));
  const auto wieder = geoeffnet(abwarten(buendel->speichern()));
  EXPECT_EQ(wieder->anhaenge().size(), 1u);
  EXPECT_EQ(wieder->anhaenge().at(0)->daten.text(), "Einkaufspreis");
  // Checked on the reopened bundle and below on the one still in memory, since the tie between
  // pages and attachment must hold with and without a save in between.
  wieder->loeschen({0, 1});
  EXPECT_FALSE(enthaelt(abwarten(wieder->speichern()), "Einkaufspreis"));
  buendel->loeschen({0, 1});
  EXPECT_FALSE(enthaelt(abwarten(buendel->speichern()), "Einkaufspreis"));
}

TEST(Beitritt, EinBuendelHeisstNichtWieSeineErsteDatei) {
  const auto erste = geoeffnet(textSeiten(1));
  erste->metadaten["Title"] = "Rechnung";
  erste->metadaten["Author"] = "Ada";
  const Bytes rechnung = abwarten(erste->speichern());
  const auto titel = [&](const std::vector<DateiQuelle>& dateien) {
    // The inner abwarten gives the joined document, the outer one its saved bytes. A single file
    // keeps its title, but with two files the title of the first would wrongly name the whole.
    return geoeffnet(abwarten(abwarten(PdfBearbeitung::zusammenfuehren(dateien, "neu.pdf"))->speichern()))
        ->metadaten["Title"];
  };
  EXPECT_EQ(titel({{rechnung, "a.pdf"}}), "Rechnung");
  EXPECT_EQ(titel({{rechnung, "a.pdf"}, {textSeiten(1), "b.pdf"}}), "");
}

// Bookkeeping programs go by what an attachment is for.
TEST(Beitritt, AnhaengeBleibenWasSieSind) {
  // With one page the additional objects start at number 6, so 6 is the file entry and 7 its
  // content. In a PDF name #2F is an escaped slash, which is why the type is read back as
  // "/text/xml". The catalog's /AF list has to come along as well as the entry under /Names.
  const Bytes rechnung = testPdf(
      {{""}},
      {"<< /Type /Filespec /F (factur-x.xml) /UF (factur-x.xml) /AFRelationship /Alternative /EF << /F 7 0 R >> >>",
       strom("<Rechnung/>", "/Type /EmbeddedFile /Subtype /text#2Fxml")},
      "/AF [6 0 R] /Names << /EmbeddedFiles << /Names [(factur-x.xml) 6 0 R] >> >>");
  const auto b = geoeffnet(textSeiten(1));
  abwarten(b->einfuegen(rechnung, "rechnung.pdf"));
  const PdfDatei neu(abwarten(b->speichern()));
  const PdfWert anhang = neu.dict(neu.array(neu.katalog()["/AF"])[0]);
  EXPECT_EQ(anhang["/AFRelationship"].name(), "/Alternative");
  const PdfWert inhalt = neu.aufloesen(neu.dict(anhang["/EF"])["/F"]);
  EXPECT_EQ(inhalt["/Subtype"].name(), "/text/xml");
  EXPECT_EQ(neu.stromDaten(inhalt)->text(), "<Rechnung/>");
}

// Also those that only a page names, whatever is done to it on the way.
TEST(Beitritt, DateienEinerSeiteBleibenBeiIhr) {
  // Two pages move the additional objects to number 8. The first page names both files, but only
  // liste.csv is also listed for the whole document; messwerte.csv would be lost if just that list
  // were taken over.
  const Bytes messung =
      testPdf({{"", "/AF [8 0 R 10 0 R]"}, {""}},
              {"<< /Type /Filespec /UF (messwerte.csv) /EF << /F 9 0 R >> >>", strom("1;2;3", "/Type /EmbeddedFile"),
               "<< /Type /Filespec /UF (liste.csv) /EF << /F 11 0 R >> >>", strom("a;b;c", "/Type /EmbeddedFile")},
              "/Names << /EmbeddedFiles << /Names [(liste.csv) 10 0 R] >> >>");
  const auto dateien = [](const Bytes& pdf) {
    const PdfDatei d(pdf);
    std::string aus;
    for (const int n : d.seitenNummern()) {
      for (const PdfWert& a : d.array(d.objekt(n)["/AF"]).liste())
        aus += d.dict(a)["/UF"].text() + "=" + std::string(d.stromDaten(d.objekt(inhaltVon(d, a)))->text()) + " ";
      aus += "|";
    }
    return aus;
  };
  const std::string beide = "messwerte.csv=1;2;3 liste.csv=a;b;c ";
  for (const bool zugeschnitten : {false, true}) {
    const auto b = geoeffnet(textSeiten(1));
    abwarten(b->einfuegen(messung, "messung.pdf"));
    if (zugeschnitten) abwarten(b->zuschneiden({1}, {{1, {0, 0, 500, 500}}}));
    const Bytes fertig = abwarten(b->speichern());
    // One bar closes each page: the first is the document's own page without files, then the page
    // with both, then the second inserted page without any. Cropping is tried before the save and
    // again after reopening, as it must not drop the page's /AF.
    EXPECT_EQ(dateien(fertig), "|" + beide + "||");
    const auto wieder = geoeffnet(fertig);
    abwarten(wieder->zuschneiden({1}, {{1, {0, 0, 400, 400}}}));
    EXPECT_EQ(dateien(abwarten(wieder->speichern())), "|" + beide + "||");
  }
}

// In another document its pages would be free.
TEST(Beitritt, WhatMustNotBeCopiedStaysByItself) {
  const auto eigenes = geoeffnet(textSeiten(1));
  eigenes->schutzSetzen(SchutzAngaben{.eigner = "besitzer", .oeffnen = "geheim", .rechte = {.kopieren = false}});
  const Bytes pdf = abwarten(eigenes->speichern());
  // The password is stored in the lambda and not in the frame of the coroutine, so the provider
  // has to live until the task has finished.
  const auto mit = [](std::string kennwort) {
    return [=]() -> Aufgabe<std::optional<std::string>> { co_return kennwort; };
  };
  const auto b = geoeffnet(textSeiten(1));
  // "geheim" opens the file but leaves its ban on copying in force. The insertion must fail as a
  // whole, with the page count still 1; the owner's password lifts the ban.
  EXPECT_THROW(abwarten(b->einfuegen(pdf, "eigenes.pdf", {}, mit("geheim"))), KopierenVerboten);
  EXPECT_EQ(b->seitenzahl(), 1);
  abwarten(b->einfuegen(pdf, "eigenes.pdf", {}, mit("besitzer")));
  EXPECT_EQ(b->seitenzahl(), 2);

  // The first of several is treated like the others.
  const auto buendel = [](PdfRechte rechte) {
    const auto erste = geoeffnet(textSeiten(1));
    erste->schutzSetzen(SchutzAngaben{.eigner = "besitzer", .rechte = rechte});
    return abwarten(PdfBearbeitung::zusammenfuehren(
        {{abwarten(erste->speichern()), "erste.pdf"}, {textSeiten(1), "eigene.pdf"}}, "Beide.pdf"));
  };
  EXPECT_THROW(buendel({.kopieren = false}), ZustandFehler);
  // A ban on changes doesn't stop the joining, and it isn't passed on: the bundle can be edited
  // both in memory and after it was saved.
  const auto offen = buendel({.aendern = false});
  EXPECT_TRUE(offen->rechte().aendern);
  EXPECT_TRUE(geoeffnet(abwarten(offen->speichern()))->rechte().aendern);
}

// Other programs put two people's forms into one file: whoever corrects one name must not write over the other one, and
// totals count the fields beside them.
TEST(Beitritt, FormsThatOthersHavePutTogetherStayApart) {
  // Objects 8 to 11 and 12 to 15: name, quantity, price and total of each page.
  const auto felder = [](const std::string& zusatz, const std::string& eltern, const char* name) {
    std::vector<std::string> aus;
    const auto feld = [&](const std::string& t, const std::string& rest, int y) {
      aus.push_back("<< /Type /Annot /Subtype /Widget /F 4 /FT /Tx /T (" + t + zusatz + ") " + eltern + " /Rect [10 " +
                    std::to_string(y) + " 90 " + std::to_string(y + 12) + "] " + rest + " >>");
    };
    feld("Name", std::string("/V (") + name + ")", 60);
    feld("Menge", "/V (2)", 45);
    feld("Preis", "/V (5)", 30);
    // The brackets of the script are escaped because it stands in a PDF string. It names
    // "Menge,Preis" without the suffix or group of the page, so each total has to find the fields
    // of its own form.
    feld("Summe", "/AA << /C << /S /JavaScript /JS (AFSimple_Calculate\\(\"PRD\", \"Menge,Preis\"\\);) >> >>", 15);
    return aus;
  };
  // The last entry is the name that the first field of page 1 should have after opening. An equal
  // name with another value gets "_2"; a suffix or a parent already sets the forms apart and is
  // kept. In the last case both pages say "Anna", so it remains one field in two places.
  struct Fall {
    const char *zusatz, *eltern, *name, *danach;
  };
  for (const Fall& f : {Fall{"", "", "Berta", "Name_2"},
                        {"+1", "", "Berta", "Name+1"},
                        {"", "/Parent 16 0 R", "Berta", "1.Name"},
                        {"", "", "Anna", "Name"}}) {
    std::vector<std::string> objekte = felder("", "", "Anna");
    for (const std::string& o : felder(f.zusatz, f.eltern, f.name)) objekte.push_back(o);
    const bool gruppe = *f.eltern != 0;
    // The null keeps object 16 in place when there is no group. With one, the form lists 16
    // instead of its four children.
    objekte.push_back(gruppe ? "<< /T (1) /Kids [12 0 R 13 0 R 14 0 R 15 0 R] >>" : "null");
    const auto d = geoeffnet(testPdf({{"", "/MediaBox [0 0 99 99] /Annots [8 0 R 9 0 R 10 0 R 11 0 R]"},
                                      {"", "/MediaBox [0 0 99 99] /Annots [12 0 R 13 0 R 14 0 R 15 0 R]"}},
                                     objekte,
                                     std::string("/AcroForm << /Fields [8 0 R 9 0 R 10 0 R 11 0 R ") +
                                         (gruppe ? "16 0 R" : "12 0 R 13 0 R 14 0 R 15 0 R") + "] >>"));
    const auto wert = [&](int seite, size_t i) { return d->eintraege().at(size_t(seite))->felder.at(i)->wert; };
    ASSERT_EQ(d->eintraege()[1]->felder.size(), 4u);
    EXPECT_EQ(d->eintraege()[1]->felder[0]->name, f.danach);
    d->feldWerteSetzen({{f.danach, "Clara"}});
    // Where both places are one field, the new name shows on page 0 too; otherwise page 0 keeps
    // "Anna".
    EXPECT_EQ(wert(0, 0), f.danach == std::string("Name") ? "Clara" : "Anna");
    d->feldWerteSetzen({{d->eintraege()[1]->felder[1]->name, "3"}});
    // The new quantity 3 times the price 5 of the same page.
    EXPECT_EQ(wert(1, 3), "15") << f.danach;
    // Who adds up all of them later goes on doing so.
    const FormFeldPtr summe = d->eintraege()[1]->felder[3];
    // This sum takes in the totals of both pages by intention. Keeping forms apart when the file
    // is opened again must not narrow it to its own page, so both names have to come back in the
    // same order.
    d->feldHinzufuegen(
        1, neuesFeld(
               {.name = "Alle", .rechteck = {10, 2, 90, 12}, .berechnung = Berechnung{"SUM", {"Summe", summe->name}}}));
    const auto wieder = geoeffnet(abwarten(d->speichern()));
    const FormFeldPtr alle = wieder->eintraege()[1]->felder.back();
    ASSERT_TRUE(alle->berechnung) << f.danach;
    EXPECT_EQ(alle->berechnung->felder, (std::vector<std::string>{"Summe", summe->name}));
  }
}

// The differing names mark two forms. "Rest" adds up "Preis", which exists only on page 0, so
// setting that price to 9 must leave the 7 as it is instead of recalculating it.
TEST(Beitritt, TotalsCountNoFieldsOfAnotherForm) {
  const auto feld = [](const char* eintraege, int y) {
    return std::string("<< /Type /Annot /Subtype /Widget /F 4 /FT /Tx /Rect [10 ") + std::to_string(y) + " 90 " +
           std::to_string(y + 12) + "] " + eintraege + " >>";
  };
  const char* rest =
      "/T (Rest) /V (7) /AA << /C << /S /JavaScript /JS (AFSimple_Calculate\\(\"SUM\", \"Preis\"\\);) >> >>";
  const auto d = geoeffnet(testPdf(
      {{"", "/MediaBox [0 0 99 99] /Annots [8 0 R 9 0 R]"}, {"", "/MediaBox [0 0 99 99] /Annots [10 0 R 11 0 R]"}},
      {feld("/T (Name) /V (Anna)", 60), feld("/T (Preis) /V (5)", 40), feld("/T (Name) /V (Berta)", 60),
       feld(rest, 40)},
      "/AcroForm << /Fields [8 0 R 9 0 R 10 0 R 11 0 R] >>"));
  d->feldWerteSetzen({{"Preis", "9"}});
  EXPECT_EQ(d->eintraege()[1]->felder[1]->wert, "7") << "its own price stayed behind";
}

// The widget points to a parent 99 that isn't in the file and has neither type, name nor value of
// its own; what is left is its appearance, object 7. The page has no text itself, so "Anna" can
// get into the flattened page only from there.
TEST(Beitritt, PlacesWhoseFieldStayedBehindGoOnShowingItsValue) {
  const auto d = geoeffnet(
      testPdf({{"", "/MediaBox [0 0 99 99] /Annots [6 0 R]"}},
              {"<< /Type /Annot /Subtype /Widget /F 4 /Parent 99 0 R /Rect [10 10 90 30] /AP << /N 7 0 R >> >>",
               strom("BT /F1 10 Tf 2 5 Td (Anna) Tj ET",
                     "/Type /XObject /Subtype /Form /BBox [0 0 80 20] /Resources << /Font << /F1 3 0 R >> >>")},
              "/AcroForm << /Fields [6 0 R] >>"));
  const auto flach = geoeffnet(abwarten(d->speichernAbgeflacht({})));
  EXPECT_NE(zuUtf8(abwarten(flach->seiten().at(0)->loadText())->fullText).find("Anna"), std::string::npos);
}

}  // namespace
}  // namespace ostrel
