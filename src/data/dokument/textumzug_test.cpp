// A changed text moves what stands below it: all that lies there has to go along.
#include <gtest/gtest.h>

#include "data/dokument/seiten_zeichen.h"
#include "data/dokument/test_dokument.h"
#include "data/pdfium/test_schreiben.h"
#include "data/seiteninhalt/text/seitentexte_lesen.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

using namespace std::string_literals;

// A paragraph, and close below it lines on which all kinds of things lie: a link, a highlight of another program, a
// form field behind a label.
Bytes brief(const std::string& box = "/MediaBox [0 0 450 610]") {
  // Two pages take the objects 4 to 7, so the annotations start at 8 and /Dest [6 0 R] leads to
  // the second page. The paragraph has its baselines at 500, 485 and 470; everything that has to
  // move follows from 446 down. The two links lie on one line, one with an address and one with a
  // page, and the field stands beside "Name:".
  return testPdf(
      {{"BT /F1 12 Tf 60 500 Td 15 TL (Dieser Absatz steht seit langer Zeit auf der Seite und hat) Tj T* "
        "(mehrere Zeilen, die bis zum rechten Rand reichen, bevor sie) Tj T* (umbrochen werden muessen.) Tj ET "
        "BT /F1 12 Tf 60 446 Td (Konto 4711 bei der Bank) Tj ET BT /F1 12 Tf 60 431 Td (Hier klicken zum Lesen) Tj ET "
        "BT /F1 12 Tf 60 416 Td (Name:) Tj ET",
        box + " /Annots [8 0 R 9 0 R 10 0 R 11 0 R]"},
       {"", "/MediaBox [0 0 450 610]"}},
      {"<< /Type /Annot /Subtype /Link /Rect [60 428 122 441] /A << /S /URI /URI (https://ostrel.example) >> >>",
       "<< /Type /Annot /Subtype /Highlight /Rect [60 428 82 441] /QuadPoints [60 441 82 441 60 428 82 428] "
       "/C [1 1 0] /Contents (fremd) >>",
       "<< /Type /Annot /Subtype /Widget /FT /Tx /T (Name) /V (Ada) /Rect [110 412 260 428] /DA (/Helv 12 Tf 0 g) >>",
       "<< /Type /Annot /Subtype /Link /Rect [145 428 180 441] /Dest [6 0 R /Fit] >>"},
      "/AcroForm << /Fields [10 0 R] >>");
}

// Unites the boxes of the characters at the first place where the word occurs, so words in
// fixtures should be unique up to there. An empty rectangle means that the word or the text of the
// page is missing.
PdfRechteck wortAuf(const PdfPagePtr& seite, std::u16string_view wort) {
  const auto zeichen = abwarten(seitenZeichenLaden(seite));
  const size_t ort = zeichen ? zeichen->text.find(wort) : std::u16string::npos;
  if (ort == std::u16string::npos) return {};
  PdfRechteck r = zeichen->rechtecke[ort];
  for (size_t i = 0; i < wort.size(); ++i) r = r.vereint(zeichen->rechtecke[ort + i]);
  return r;
}

AnmerkungPtr auf(AnmerkungsArt art, const PdfRechteck& r) {
  return neueAnmerkung({.art = art, .punkte = {{r.links, r.oben}, {r.rechts, r.unten}}, .farbe = 0xFFFFFF00});
}

// Only prepares the change; the caller applies it. The page needs a paragraph with the word
// "Absatz". The added sentence takes at least one more line, and with a line spacing of 15 the
// tests expect what is below to sink by more than 14.
TextAenderung laenger(const PdfBearbeitung& b) {
  const auto info = abwarten(textObjektBei(b.seiten()[0], wortAuf(b.seiten()[0], u"Absatz").mitte()));
  EXPECT_TRUE(info && info->absatz);
  const std::string text = info->bearbeitungsText();
  return {.zeilen = info->absatz,
          .rechteck = info->rahmen,
          .alt = text,
          .neu = text + " Und dann kommt noch ein langer Satz dazu, der eine weitere Zeile braucht, wenn nicht zwei."};
}

// One change, looked at in every form it takes: as shown, as saved and opened again, undone, done
// again, and at last redacted. The box decides how coordinates of the page relate to those of the
// file.
void nichtsBleibtZurueck(const std::string& box) {
  SCOPED_TRACE(box);
  const auto b = geoeffnet(brief(box));
  // Measured before the change, as the reference for all later places.
  const PdfRechteck geheim = wortAuf(b->seiten()[0], u"4711"), absatz = wortAuf(b->seiten()[0], u"umbrochen");
  const AnmerkungPtr schwarz = auf(AnmerkungsArt::schwaerzung, geheim), gelb = auf(AnmerkungsArt::hervorheben, absatz);
  b->anmerkungenHinzufuegen({{0, {schwarz, gelb}}});
  // The bookmark aims 6 above the number, a distance that has to survive the move.
  b->lesezeichenSetzen({{.titel = "Konto", .ziel = {b->seiten()[0]->document(), 1}, .oben = geheim.oben + 6}});
  const SeitenEintragPtr vorher = b->eintraege()[0];
  abwarten(b->textAendern(0, laenger(*b)));

  // Used for the shown and for the saved document, since both have to put things in the same
  // places. Only the highlight counts as foreign here, though the page has two links besides.
  const auto pruefen = [&](const PdfBearbeitung& d, const PdfPagePtr& seite) {  // everything lies on its words
    const SeitenEintrag& e = *d.eintraege()[0];
    EXPECT_LT(wortAuf(seite, u"4711").oben, geheim.oben - 14);
    ASSERT_EQ(e.fremde.size(), 1U);
    EXPECT_TRUE(e.fremde[0]->rechteck.erweitert(1).enthaelt(wortAuf(seite, u"Hier").mitte()))
        << textForm(e.fremde[0]->rechteck);
    ASSERT_EQ(e.felder.size(), 1U);
    EXPECT_NEAR(e.felder[0]->rechteck.mitte().y, wortAuf(seite, u"Name:").mitte().y, 2);
  };
  // The pages of the edited document still show the old text at this point. Where words stand now
  // can only be read from the bytes made for display.
  const auto gezeigt = geoeffnet(abwarten(b->fuerAnzeige(b->stand())));
  pruefen(*b, gezeigt->seiten()[0]);
  EXPECT_EQ(gezeigt->eintraege()[0]->felder.at(0)->rechteck, b->eintraege()[0]->felder.at(0)->gezeigtBei());
  // Marks keep the order in which they were added: the redaction first, the highlight second.
  EXPECT_TRUE(b->eintraege()[0]->anmerkungen[0]->rahmen().ungefaehr(wortAuf(gezeigt->seiten()[0], u"4711"), 1));
  EXPECT_EQ(b->eintraege()[0]->anmerkungen[1], gelb) << "its word stayed where it was";
  EXPECT_NEAR(abwarten(b->inhalt()).eintraege.at(0).oben.value(), wortAuf(gezeigt->seiten()[0], u"Konto").oben + 6, 1);

  const Bytes datei = abwarten(b->speichern());
  ausgabe("qpdf --check {}", datei);
  const auto neu = geoeffnet(datei);
  pruefen(*neu, neu->seiten()[0]);
  const auto links = abwarten(neu->seiten()[0]->loadLinks(false));
  // Picks the link with the address; the other one on the same line leads to a page and is looked
  // at further down.
  const auto link = std::ranges::find_if(links, [](const PdfLink& l) { return l.url.has_value(); });
  ASSERT_NE(link, links.end());
  EXPECT_NEAR(link->rects[0].unten, wortAuf(neu->seiten()[0], u"klicken").unten, 4);

  b->rueckgaengig();  // one step
  // The same object as before, not just an equal one: text, marks, field and bookmark target must
  // not need a step of their own.
  EXPECT_EQ(b->eintraege()[0], vorher);
  b->wiederholen();
  // Redacting comes after the move, so it only removes the number if the mark went along with it.
  abwarten(b->schwaerzenAnwenden(false, "schwarz", 0xFF000000, ""));
  const std::string text = ausgabe("pdftotext {} -", abwarten(b->speichern()));
  EXPECT_EQ(text.find("4711"), std::string::npos) << text;
  const auto seite = b->seiten()[0];  // written anew by now
  const auto verweise = abwarten(seite->loadLinks(false));
  const auto verweis = std::ranges::find_if(verweise, [](const PdfLink& l) { return l.dest.has_value(); });
  ASSERT_NE(verweis, verweise.end());
  // The page was written anew, but the link still has to lead to the second page. Identifiers are
  // compared because they do not depend on the document in which the page now lies.
  EXPECT_EQ(b->seitenKennung(seite->document(), verweis->dest->pageNumber), b->eintraege()[1]->kennung);
  EXPECT_NEAR(verweis->rects[0].unten, wortAuf(seite, u"Lesen").unten, 4);
  // The words around the number, the line below it, the new sentence and the end of the old text:
  // redacting must take nothing but the number.
  for (const char* nachbar : {"Konto", "bei der Bank", "Hier klicken", "weitere Zeile", "muessen."})
    EXPECT_NE(text.find(nachbar), std::string::npos) << nachbar << " in " << text;
}

TEST(Textumzug, NichtsBleibtZurueck) {
  // A plain page, one whose box starts below zero and is cropped, and a turned one. Code that
  // forgets the origin or the rotation passes the first and fails the others.
  for (const char* box : {"/MediaBox [0 0 450 610]", "/MediaBox [-10 -20 460 630] /CropBox [10 20 440 600]",
                          "/MediaBox [0 0 450 610] /Rotate 90"})
    nichtsBleibtZurueck(box);
}

// A photo put over the end of a text hid all that was added there, and then the caption that it touched.
TEST(Textumzug, HinterFotosVerschwindetNichts) {
  // The last line has its baseline at 470: a photo up to 466 ends below it, while 474 and 480
  // cover a part of it.
  for (const double oben : {466, 474, 480}) {
    SCOPED_TRACE(oben);
    const auto b = geoeffnet(testPdf(
        {{"BT /F1 12 Tf 60 500 Td 15 TL (Dieser Absatz steht seit langer Zeit auf der Seite und hat) Tj T* "
          "(mehrere Zeilen, die bis zum rechten Rand reichen, bevor sie) Tj T* (umbrochen werden muessen.) Tj ET "
          "BT /F1 8 Tf 60 330 Td (Die Helfer am Zaun) Tj ET",
          "/MediaBox [0 0 450 610]"}}));
    b->anmerkungHinzufuegen(0, auf(AnmerkungsArt::bild, {60, 334, 300, oben}));
    abwarten(b->textAendern(0, laenger(*b)));
    const auto gezeigt = geoeffnet(abwarten(b->fuerAnzeige(b->stand())));
    const PdfRechteck foto = b->eintraege()[0]->anmerkungen[0]->rahmen();
    // The photo may cover the end of the new text by as much as it covered the old one, and no
    // more: at 466 it has to lie below "zwei.", at 480 up to 14 above the lower edge of that word.
    EXPECT_LT(foto.oben, wortAuf(gezeigt->seiten()[0], u"zwei.").unten + oben - 466);
    // The caption was drawn at 330, touching the lower edge of the photo at 334. It has to keep
    // touching it.
    EXPECT_NEAR(wortAuf(gezeigt->seiten()[0], u"Helfer").mitte().y, foto.unten, 4);
  }
}

// A photo is no field with its label on the left, and no note on the lines there: what happens in one column of the
// page is nothing to the other one.
TEST(Textumzug, FotosGehoerenZuIhrerSpalte) {
  std::string inhalt = "BT /F1 10 Tf 14 TL 40 560 Td ";
  for (int i = 1; i <= 24; ++i)
    inhalt += i == 6 ? "T* " : "(Die linke Spalte erzaehlt von Woche " + std::to_string(i) + " im Garten) Tj T* ";
  inhalt += "ET BT /F1 10 Tf 14 TL 310 560 Td ";
  for (int i = 1; i <= 9; ++i) inhalt += "(Die rechte Spalte hat einen Absatz und ein Foto) Tj T* ";
  inhalt += "ET BT /F1 10 Tf 14 TL 310 290 Td ";
  for (int i = 1; i <= 5; ++i) inhalt += "(Unter dem Foto geht es mit anderem Text weiter) Tj T* ";
  inhalt += "ET ";
  // Above a heading across the page, there are columns, too.
  std::string kopf = "BT /F1 16 Tf 40 600 Td (Aus dem Vereinsleben: alle Berichte aus den Abteilungen im Mai) Tj ET ";
  // The columns above start at 860 and 853, so their lines are not level with each other. With 16
  // lines each they end at 650 and 643, above the heading at 600.
  for (const char* ort : {"40 860", "310 853"}) {
    kopf += "BT /F1 10 Tf 14 TL " + std::string(ort) + " Td ";
    for (int i = 1; i <= 16; ++i)
      kopf += "(Hier oben stehen " + std::to_string(i) + " Nachrichten vom Vorstand) Tj T* ";
    kopf += "ET ";
  }
  for (const auto& [wort, oben] :
       {std::pair(u"rechte"s, ""s), {u"linke"s, ""s}, {u"rechte"s, kopf}, {u"linke"s, kopf}}) {
    SCOPED_TRACE(zuUtf8(wort) + (oben.empty() ? "" : " below others"));
    const auto b = geoeffnet(testPdf({{oben + inhalt, "/MediaBox [0 0 590 900]"}}));
    // One word for each column: the left one stands beside the photo, the other one below it.
    const PdfRechteck links = wortAuf(b->seiten()[0], u"Woche 11"), unten = wortAuf(b->seiten()[0], u"Unter");
    b->anmerkungHinzufuegen(0, auf(AnmerkungsArt::bild, {310, 310, 540, 428}));
    // Measures how far photo, right column and left column have moved since the start; 310 is
    // where the lower edge of the photo was. The photo goes with the text under it, the column
    // that was not edited stays, and the edited one sinks by more than 10 exactly when its text
    // grew.
    const auto pruefen = [&](bool laenger) {
      const auto gezeigt = geoeffnet(abwarten(b->fuerAnzeige(b->stand())));
      const double foto = b->eintraege()[0]->anmerkungen[0]->rahmen().unten - 310,
                   dort = wortAuf(gezeigt->seiten()[0], u"Unter").unten - unten.unten,
                   hier = wortAuf(gezeigt->seiten()[0], u"Woche 11").unten - links.unten;
      EXPECT_NEAR(foto, dort, 0.1);
      EXPECT_NEAR(wort == u"linke" ? dort : hier, 0, 0.1);
      EXPECT_EQ((wort == u"linke" ? hier : dort) < -10, laenger);
    };
    // Reads the paragraph from the shown page, because the second call has to start from the text
    // that the first one left. Without an addition the text is cut to its first 60 bytes, which
    // has to take back the push downwards.
    const auto aendern = [&](const std::string& dazu) {
      const auto gezeigt = geoeffnet(abwarten(b->fuerAnzeige(b->stand())));
      const auto info = abwarten(textObjektBei(gezeigt->seiten()[0], wortAuf(gezeigt->seiten()[0], wort).mitte()));
      ASSERT_TRUE(info && info->absatz);
      const std::string text = info->bearbeitungsText();
      abwarten(b->textAendern(0, {.zeilen = info->absatz,
                                  .rechteck = info->rahmen,
                                  .alt = text,
                                  .neu = dazu.empty() ? text.substr(0, 60) : text + dazu}));
    };
    aendern(" Und dann kommt noch ein Satz dazu, der weitere Zeilen braucht, wenn nicht sogar drei oder vier davon.");
    pruefen(true);
    aendern("");
    pruefen(false);
  }
}

// Nobody writes to an address that the page does not name any more by a click on the words that stand there now.
TEST(Textumzug, LinksGehenMitIhrerAdresse) {
  // Builds the same page with or without link annotations, so places measured on one hold for the
  // other.
  const auto seite = [](const std::string& annots, const std::vector<std::string>& links) {
    return testPdf({{"BT /F1 12 Tf 40 500 Td (Infos auf www.kita.example oder von leitung@kita.example, mehr steht "
                     "hier.) Tj ET",
                     "/MediaBox [0 0 600 610] " + annots}},
                   links);
  };
  // The links need the places of the words before their file can be written; this page is only
  // there to measure them.
  const auto ohneLinks = geoeffnet(seite("", {}));
  const PdfPagePtr leer = ohneLinks->seiten()[0];
  const PdfRechteck mail = wortAuf(leer, u"leitung@kita.example"), web = wortAuf(leer, u"www.kita.example"),
                    hier = wortAuf(leer, u"hier");
  const std::pair<PdfRechteck, std::string> links[] = {{mail, "mailto:leitung@kita.example?subject=Essen"},
                                                       {web, "https://www.kita.example/"},
                                                       {hier, "https://www.kita.example/"}};
  std::vector<std::string> fremde;
  std::vector<AnmerkungPtr> eigene;
  for (const auto& [r, ziel] : links) {
    std::string ort;
    // In the order of a /Rect: left, bottom, right, top. The 2 above and below make the area a
    // little larger than the word, as links in files often are.
    for (const double zahl : {r.links, r.unten - 2, r.rechts, r.oben + 2}) ort += std::to_string(zahl) + " ";
    fremde.push_back("<< /Type /Annot /Subtype /Link /Rect [" + ort + "] /A << /S /URI /URI (" + ziel + ") >> >>");
    eigene.push_back(
        neueAnmerkung({.art = AnmerkungsArt::link, .punkte = {{r.links, r.oben}, {r.rechts, r.unten}}, .text = ziel}));
  }
  // The same three links once as part of the file and once as own annotations. Both take different
  // ways through the program and must end alike.
  for (const bool ausDatei : {true, false}) {
    SCOPED_TRACE(ausDatei);
    const auto b = geoeffnet(ausDatei ? seite("/Annots [6 0 R 7 0 R 8 0 R]", fremde) : seite("", {}));
    if (!ausDatei) b->anmerkungenHinzufuegen({{0, eigene}});
    b->anmerkungenHinzufuegen({{0, {auf(AnmerkungsArt::schwaerzung, mail)}}});
    const auto info = abwarten(textObjektBei(b->seiten()[0], hier.mitte()));
    // The new text names neither address but still ends with "hier".
    ASSERT_TRUE(info);
    abwarten(b->textAendern(0, {.zeilen = info->absatz,
                                .rechteck = info->rahmen,
                                .alt = info->bearbeitungsText(),
                                .neu = "Am Montag und am Dienstag bleibt die Kita leider zu, mehr steht hier."}));
    const auto& anmerkungen = b->eintraege()[0]->anmerkungen;
    // The redaction stays although the address under it is gone: a change of text must not
    // silently drop what somebody marked for removal.
    EXPECT_TRUE(
        std::ranges::any_of(anmerkungen, [](const AnmerkungPtr& a) { return a->art == AnmerkungsArt::schwaerzung; }));
    const auto gespeichert = geoeffnet(abwarten(b->speichern()));
    const PdfPagePtr neu = gespeichert->seiten()[0];
    // Collects links from both places where they can turn up after opening, those of the page and
    // those taken over as annotations, so one that was left behind is not missed.
    std::vector<std::pair<std::string, PdfRechteck>> jetzt;
    for (const PdfLink& l : abwarten(neu->loadLinks(false))) jetzt.emplace_back(l.url.value_or(""), l.rects.at(0));
    for (const AnmerkungPtr& a : gespeichert->eintraege()[0]->anmerkungen)
      if (a->art == AnmerkungsArt::link) jetzt.emplace_back(a->text, a->rahmen());
    // Only the link on "hier" remains, and it lies where that word stands now. A link of a
    // vanished address would make this 2 or 3.
    ASSERT_EQ(jetzt.size(), 1U);
    EXPECT_EQ(jetzt[0].first, "https://www.kita.example/");
    EXPECT_TRUE(jetzt[0].second.erweitert(1).enthaelt(wortAuf(neu, u"hier").mitte()));
  }
}

// The number of a footnote is no character of the text: its link stood between two words.
TEST(Textumzug, LinksAufFussnotenGehenMit) {
  // Once a space follows the number and once a comma, which changes what stands right after the
  // gap in the text.
  for (const std::string danach : {"", ","}) {
    const auto b = geoeffnet(testPdf(
        {{"BT /F1 12 Tf 60 500 Td 15 TL (Dieser Absatz steht seit langer) Tj /F1 8 Tf 4 Ts (7) Tj /F1 12 Tf 0 Ts (" +
              danach + " ja sehr langer Zeit hier) Tj T* (und hat mehrere Zeilen, die weit reichen.) Tj ET",
          "/MediaBox [0 0 600 610] /Annots [6 0 R]"}},
        {"<< /Type /Annot /Subtype /Link /Rect [223 498 227.5 512] /A << /S /URI /URI (https://a.example) >> >>"}));
    const auto info = abwarten(textObjektBei(b->seiten()[0], wortAuf(b->seiten()[0], u"Absatz").mitte()));
    ASSERT_TRUE(info && info->absatz);
    // The distance between the left edges of the link and of the number. It stays the same if both
    // move together, wherever the line ends up.
    const auto lage = [](const PdfPagePtr& seite) {
      return abwarten(seite->loadLinks(false)).at(0).rects.at(0).links - wortAuf(seite, u"7").links;
    };
    const double vorher = lage(b->seiten()[0]);
    const std::string alt = info->bearbeitungsText();
    // Four characters at the start push the number to the right on its line, so a link that stayed
    // would be off by far more than 0.5.
    TextAenderung a{.zeilen = info->absatz, .rechteck = info->rahmen, .alt = alt, .neu = "Nur " + alt};
    abwarten(b->textAendern(0, a));
    const auto neu = geoeffnet(abwarten(b->speichern()));
    EXPECT_NEAR(lage(neu->seiten()[0]), vorher, 0.5) << danach;
  }
}

// Words that name no address keep their link, since nobody knows what is meant: then people read where it leads.
TEST(Textumzug, GeaenderteLinksWerdenGenannt) {
  struct Fall {
    const char *alt, *worte, *ziel, *neu;
    // Whether the link is still there after the change.
    bool bleibt;
    const char* hinweis;  // a part of it
  };
  // In turn: the address vanishes and its link with it, which is told. A year that is also part of
  // the target changes, so the link stays but its target is named. "hier" says nothing about a
  // target, so nothing needs telling. One address takes the place of another: the link stays
  // without a hint.
  constexpr Fall faelle[] = {
      {"Bitte an leitung@kita.example schreiben", "leitung@kita.example", "mailto:leitung@kita.example",
       "Bitte an die Leitung schreiben", false, "leitung@kita.example"},
      {"Alles steht im Programm 2026 im Netz", "2026", "https://kita.example/2026",
       "Alles steht im Programm 2027 im Netz", true, "kita.example/2026"},
      {"Das Programm steht hier.", "hier", "https://kita.example/juni", "Neue Fotos stehen hier!", true, ""},
      {"Bitte an leitung@kita.example schreiben", "leitung@kita.example", "mailto:leitung@kita.example",
       "Bitte an buero@kita.example schreiben", true, ""}};
  for (const Fall& f : faelle) {
    SCOPED_TRACE(f.neu);
    const Bytes ohne =
        testPdf({{"BT /F1 12 Tf 40 500 Td (" + std::string(f.alt) + ") Tj ET", "/MediaBox [0 0 600 610]"}});
    const auto b = geoeffnet(ohne);
    const PdfRechteck r = wortAuf(b->seiten()[0], zuUtf16(f.worte));
    b->anmerkungenHinzufuegen(
        {{0,
          {neueAnmerkung(
              {.art = AnmerkungsArt::link, .punkte = {{r.links, r.oben}, {r.rechts, r.unten}}, .text = f.ziel})}}});
    const auto info = abwarten(textObjektBei(b->seiten()[0], r.mitte()));
    ASSERT_TRUE(info);
    const auto folgen = abwarten(b->textAendern(
        0, {.zeilen = info->absatz, .rechteck = info->rahmen, .alt = info->bearbeitungsText(), .neu = f.neu}));
    EXPECT_EQ(b->eintraege()[0]->anmerkungen.size(), f.bleibt ? 1U : 0U);
    const std::string gesagt = folgen.hinweise.empty() ? "" : folgen.hinweise[0];
    // An empty hint in the table means that nothing may be said at all. The search below would not
    // notice that, since an empty text is found in every other.
    EXPECT_EQ(gesagt.empty(), *f.hinweis == 0) << gesagt;
    EXPECT_NE(gesagt.find(f.hinweis), std::string::npos) << gesagt;
  }
}

// A table that moves has things in its area that stay, since they have room: what is marked there stays, too.
TEST(Textumzug, MarkenBleibenAufDemWasStehenBleibt) {
  // A frame from 450 down to 250 with a column line at 230. "Kunde" stands in its top corner and
  // the marked number at its lower end, with most of the height empty in between.
  const std::string tabelle =
      "0.5 w 60 450 m 400 450 l S 60 250 m 400 250 l S 60 450 m 60 250 l S 230 450 m 230 250 l S 400 450 m 400 250 l S "
      "BT /F1 12 Tf 70 432 Td (Kunde) Tj ET BT /F1 12 Tf 70 262 Td (Konto 4711) Tj ET";
  const auto b = geoeffnet(testPdf(
      {{"BT /F1 12 Tf 60 500 Td 15 TL (Dieser Absatz steht seit langer Zeit auf der Seite und hat) Tj T* "
        "(mehrere Zeilen, die bis zum rechten Rand reichen, bevor sie) Tj T* (umbrochen werden muessen.) Tj ET " +
            tabelle,
        "/MediaBox [0 0 450 610]"}}));
  const PdfRechteck geheim = wortAuf(b->seiten()[0], u"4711");
  b->anmerkungenHinzufuegen({{0, {auf(AnmerkungsArt::schwaerzung, geheim)}}});
  abwarten(b->textAendern(0, laenger(*b)));
  const auto gezeigt = geoeffnet(abwarten(b->fuerAnzeige(b->stand())));
  const PdfRechteck jetzt = wortAuf(gezeigt->seiten()[0], u"4711");
  // Makes sure that the table has moved at its top; without that the checks below would say
  // nothing.
  ASSERT_LT(wortAuf(gezeigt->seiten()[0], u"Kunde").oben, 430);
  // Compared with where the number is shown now, so it does not matter whether the lower end moved
  // or stayed: the mark has to lie on it either way.
  for (const AnmerkungPtr& a : b->eintraege()[0]->anmerkungen)
    EXPECT_TRUE(a->rahmen().ungefaehr(jetzt, 2)) << textForm(a->rahmen());
  abwarten(b->schwaerzenAnwenden(false, "schwarz", 0xFF000000, ""));
  const std::string text = ausgabe("pdftotext {} -", abwarten(b->speichern()));
  EXPECT_EQ(text.find("4711"), std::string::npos) << text;
}

// A new entry in the middle makes the others count on; where another page needs their numbers, all keep them, and the
// user learns why.
TEST(Textumzug, ListenZaehlenNurWoNiemandSieNennt) {
  struct Fall {
    std::string andereSeite, danach, hinweis;
  };
  // The new entry follows "2. Kaufpreis" and becomes number 3. If the list counts on, "Haftung"
  // goes from 3 to 4 and "Dauer" from 4 to 5; otherwise both keep their numbers.
  const std::string gezaehlt = "4. Haftung 5. Dauer", geblieben = "3. Haftung 4. Dauer";
  // The second page decides: it does not mention the list, refers to its number 4, goes on with 5
  // and 6, or starts a list of its own at 1. Only the two in the middle hold the numbers fast.
  for (const Fall& f : {Fall{"(Anlage zum Vertrag) Tj", gezaehlt, ""},
                        Fall{"(Es gilt Ziffer 4 des Vertrags.) Tj", geblieben, "Ziffer 4"},
                        Fall{"(Blatt 2) Tj T* (5. Kosten) Tj T* (6. Schluss) Tj", geblieben,
                             tr("Die Liste geht auf Seite {0} weiter: Ihre Nummern bleiben, wie sie sind", {"2"})},
                        Fall{"(Anlage) Tj T* (1. Plan) Tj T* (2. Liste) Tj", gezaehlt, ""}}) {
    SCOPED_TRACE(f.andereSeite);
    const auto b =
        geoeffnet(testPdf({{"BT /F1 12 Tf 14 TL 60 500 Td (1. Parteien) Tj T* (2. Kaufpreis) Tj T* "
                            "(3. Haftung) Tj T* (4. Dauer) Tj ET",
                            "/MediaBox [0 0 450 610]"},
                           {"BT /F1 12 Tf 14 TL 60 500 Td " + f.andereSeite + " ET", "/MediaBox [0 0 450 610]"}}));
    // Splits into words and joins them with single spaces, so line breaks do not matter to the
    // comparison.
    const auto text = [](const PdfBearbeitung& d) {
      return verbunden(woerter(zuUtf8(abwarten(seitenZeichenLaden(d.seiten()[0]))->text)), " ");
    };
    const std::string vorher = text(*b);
    const auto info = abwarten(textObjektBei(b->seiten()[0], wortAuf(b->seiten()[0], u"Kaufpreis").mitte()));
    ASSERT_TRUE(info);
    const std::string alt = info->bearbeitungsText();
    // The line break in the new text is what makes "Zahlung" an entry of its own.
    const auto folgen = abwarten(
        b->textAendern(0, {.zeilen = info->absatz, .rechteck = info->rahmen, .alt = alt, .neu = alt + "\nZahlung"}));
    EXPECT_EQ(folgen.neuNummeriert, f.hinweis.empty());
    EXPECT_NE(verbunden(folgen.hinweise, "|").find(f.hinweis), std::string::npos) << verbunden(folgen.hinweise, "|");
    // What is shown and what is saved must agree about the numbers.
    for (const Bytes& pdf : {abwarten(b->fuerAnzeige(b->stand())), abwarten(b->speichern())})
      EXPECT_NE(text(*geoeffnet(pdf)).find(f.danach), std::string::npos) << text(*geoeffnet(pdf));
    b->rueckgaengig();
    EXPECT_EQ(text(*geoeffnet(abwarten(b->fuerAnzeige(b->stand())))), vorher);
  }
}

// A text that is added later stands where it was put, and goes along with what is changed after that.
TEST(Textumzug, SpaetereTexteStehenWoSieSollen) {
  const auto b = geoeffnet(brief());
  // Makes the page anew for display on every call, so it always measures the current state.
  const auto oben = [&](std::u16string_view wort) {
    return wortAuf(geoeffnet(abwarten(b->fuerAnzeige(b->stand())))->seiten()[0], wort).oben;
  };
  // Put below all lines of the letter; the lowest of them, "Name:", has its baseline at 416.
  b->seitenTextHinzufuegen(0, {.position = {60, 398}, .text = "Frueher"});
  const double frueher = oben(u"Frueher");
  abwarten(b->textAendern(0, laenger(*b)));
  EXPECT_LT(oben(u"Frueher"), frueher - 14);
  const double name = oben(u"Name:"), mitFrueherem = oben(u"Frueher");
  // Placed beside "Name:" where that stands after the change. If the earlier shift were applied to
  // this text too, it would land a line or two lower.
  b->seitenTextHinzufuegen(0, {.position = {300, name + 2}, .text = "Dazu"});
  EXPECT_NEAR(oben(u"Dazu"), name, 6);
  EXPECT_NEAR(oben(u"Frueher"), mitFrueherem, 0.5);
}

// On turned pages PDFium marks words that are divided at the end of a line in another way.
TEST(Textumzug, SeitenDrehenSichNachDerAenderung) {
  const auto b = geoeffnet(testPdf(
      {{"BT /F1 12 Tf 72 600 Td (Das Wort hel-) Tj 0 -14 Td (lo ist geteilt) Tj ET", "/MediaBox [0 0 612 792]"}}));
  // A point on the first line, the one that ends with the divided word.
  const auto info = abwarten(textObjektBei(b->seiten()[0], {80, 604}));
  ASSERT_TRUE(info);
  const std::string alt = info->bearbeitungsText();
  abwarten(b->textAendern(0, {.zeilen = info->absatz, .rechteck = info->rahmen, .alt = alt, .neu = "Mehr " + alt}));
  // Turned only after the change, so the old text was read from the upright page but has to be
  // found again on the turned one. The collected hints must stay empty: the saving found the text
  // and reported no trouble.
  b->drehen({0});
  std::string hinweis;
  const Bytes pdf = abwarten(b->speichern([&](const std::string& h) { hinweis += h; }));
  EXPECT_EQ(hinweis, "");
  EXPECT_NE(ausgabe("pdftotext {} -", pdf).find("Mehr"), std::string::npos);
}

// Who edits while the page is being asked loses nothing.
TEST(Textumzug, AndereAenderungenBleiben) {
  const auto b = geoeffnet(brief());
  // Takes index 0, so the one added in between is found at index 1 below.
  b->anmerkungHinzufuegen(0, testRechteck({60, 440, 200, 460}));
  const TextAenderung a = laenger(*b);
  const Signal<int> fertig;
  // The function captures nothing and takes all it needs by value: parameters live in the
  // coroutine until it ends, while captures would be gone with the lambda after this statement.
  starten([](std::shared_ptr<PdfBearbeitung> b, TextAenderung a, Signal<int> fertig) -> Aufgabe<> {
    co_await b->textAendern(0, a);
    fertig.setzen(0);
  }(b, a, fertig));
  // The change must still be waiting here; otherwise what follows would not happen in between.
  EXPECT_TRUE(b->eintraege()[0]->texte.empty());
  const AnmerkungPtr dazwischen = testRechteck({60, 430, 200, 440});
  b->anmerkungHinzufuegen(0, dazwischen);
  b->drehen({0});
  // Waits for the signal that the coroutine sets after the change went in. The value 0 carries no
  // meaning.
  abwarten([](Signal<int> f) -> Aufgabe<int> { co_return co_await f; }(fertig));
  const SeitenEintrag& e = *b->eintraege()[0];
  ASSERT_EQ(e.texte.size(), 1U);
  EXPECT_EQ(e.texte[0].neu, a.neu);
  ASSERT_EQ(e.anmerkungen.size(), 2U);
  // The new mark lies at 430 to 440, below the paragraph. It was not there when the change began
  // and still has to sink with the lines around it.
  EXPECT_LT(e.anmerkungen[1]->rahmen().oben, dazwischen->rahmen().oben - 14);
}

// A hidden answer goes with its gap, and its mark goes with it.
TEST(Textumzug, SchwaerzungenBleibenAufVerstecktenWorten) {
  // Redacts once while the layer is hidden and once after it was shown again; the word has to go
  // in both cases.
  for (const bool wiederGezeigt : {false, true}) {
    SCOPED_TRACE(wiederGezeigt);
    const auto b = geoeffnet(testPdf(
        {{"BT /F1 12 Tf 60 500 Td (Die Stadt heisst __________ .) Tj ET /OC /E1 BDC BT /F1 12 Tf 155 502 Td (Paris) Tj "
          "ET EMC",
          "/MediaBox [0 0 450 610] /Resources << /Font << /F1 3 0 R >> /Properties << /E1 6 0 R >> >>"}},
        {"<< /Type /OCG /Name (Plan) >>"}, "/OCProperties << /OCGs [6 0 R] /D << >> >>"));
    // Marked while the layer can still be seen, since the word has to be found on the page.
    b->anmerkungenHinzufuegen({{0, {auf(AnmerkungsArt::schwaerzung, wortAuf(b->seiten()[0], u"Paris"))}}});
    b->ebeneSetzen("Plan", false);
    const auto info = abwarten(textObjektBei(b->seiten()[0], {70, 503}));
    ASSERT_TRUE(info);
    const std::string alt = info->bearbeitungsText();
    // The longer words before the gap push it to the right, and the hidden "Paris" at 155 belongs
    // into that gap.
    abwarten(b->textAendern(0, {.zeilen = info->absatz,
                                .rechteck = info->rahmen,
                                .alt = alt,
                                .neu = ersetzt(alt, "Die Stadt", "Die sehr schoene grosse Stadt")}));
    if (wiederGezeigt) b->ebeneSetzen("Plan", true);
    abwarten(b->schwaerzenAnwenden(false, "schwarz", 0xFF000000, ""));
    // Shown again before saving, so it is not the hidden layer that keeps the word out of the
    // extracted text.
    b->ebeneSetzen("Plan", true);
    const std::string text = ausgabe("pdftotext {} -", abwarten(b->speichern()));
    EXPECT_EQ(text.find("Paris"), std::string::npos) << text;
    EXPECT_NE(text.find("schoene"), std::string::npos) << text;
  }
}

// So it is with what stands on hidden layers further down.
TEST(Textumzug, SchwaerzungenDeckenAuchVersteckteEbenen) {
  // Here the hidden line is no part of the changed paragraph but stands below it at 450, above a
  // visible one at 435. Both runs have the same order as before: mark, hide, change, redact.
  for (const bool wiederGezeigt : {false, true}) {
    SCOPED_TRACE(wiederGezeigt);
    const auto b = geoeffnet(testPdf(
        {{"BT /F1 12 Tf 60 500 Td 15 TL (Dieser Absatz steht seit langer Zeit auf der Seite und hat) Tj T* "
          "(mehrere Zeilen, die bis zum rechten Rand reichen, bevor sie) Tj T* (umbrochen werden muessen.) Tj ET "
          "/OC /E1 BDC BT /F1 12 Tf 60 450 Td (Konto 4711) Tj ET EMC BT /F1 12 Tf 60 435 Td (Darunter steht mehr) Tj "
          "ET",
          "/MediaBox [0 0 450 610] /Resources << /Font << /F1 3 0 R >> /Properties << /E1 6 0 R >> >>"}},
        {"<< /Type /OCG /Name (Plan) >>"}, "/OCProperties << /OCGs [6 0 R] /D << >> >>"));
    b->anmerkungenHinzufuegen({{0, {auf(AnmerkungsArt::schwaerzung, wortAuf(b->seiten()[0], u"4711"))}}});
    b->ebeneSetzen("Plan", false);
    // The line with the number is hidden during the change, so the mark has to follow words that
    // are not displayed.
    abwarten(b->textAendern(0, laenger(*b)));
    if (wiederGezeigt) b->ebeneSetzen("Plan", true);
    abwarten(b->schwaerzenAnwenden(false, "schwarz", 0xFF000000, ""));
    b->ebeneSetzen("Plan", true);
    const std::string text = ausgabe("pdftotext {} -", abwarten(b->speichern()));
    EXPECT_EQ(text.find("4711"), std::string::npos) << text;
    // "Konto" stands on the same hidden line as the number: it must survive, which shows that the
    // mark hit the number alone.
    EXPECT_NE(text.find("Konto"), std::string::npos) << text;
  }
}

}  // namespace
}  // namespace ostrel
