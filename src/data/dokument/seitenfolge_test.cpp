// Any sequence of page operations: the saved file must say what the open document said. Each page has a text, a link to
// the next page of its file, a field with its text as value, and a bookmark.
#include <gtest/gtest.h>

#include <numeric>
#include <random>

#include "data/dokument/seiten_links.h"
#include "data/dokument/test_dokument.h"
#include "data/pdf_roh/uebernahme/seitenteile.h"

namespace ostrel {
namespace {

// References go by object number: testPdf numbers the pages from 4 in steps of two, then `weitere`
// in its order. With three pages the pages are 4, 6 and 8, the links 10 to 12, the fields 13 to
// 15, the root of the bookmarks 16 and the bookmarks 17 to 19. A new object in between moves the
// numbers after it.
Bytes quelle(char name, int seiten) {
  const int ab = 4 + 2 * seiten, zeichen = ab + 2 * seiten;  // first link, root of the bookmarks
  const auto verweis = [](int n) { return std::to_string(n) + " 0 R "; };
  const auto text = [&](int i) { return name + std::to_string(i); };
  std::vector<Testseite> blaetter;
  std::vector<std::string> links, felder, lesezeichen{"<< /Type /Outlines /First " + verweis(zeichen + 1) + ">>"};
  std::string feldliste;
  for (int i = 0; i < seiten; ++i) {
    // The last page points back to the first, and a single page to itself: of three pages, i = 2
    // gives object 4.
    const std::string ziel = " /Dest [" + verweis(4 + 2 * ((i + 1) % seiten)) + "/Fit]";
    blaetter.push_back({"BT /F1 24 Tf 72 700 Td (" + text(i) + ") Tj ET",
                        "/MediaBox [0 0 612 792] /Annots [" + verweis(ab + i) + verweis(ab + seiten + i) + "]"});
    links.push_back("<< /Type /Annot /Subtype /Link /Rect [72 600 200 620]" + ziel + " >>");
    felder.push_back("<< /Type /Annot /Subtype /Widget /FT /Tx /T (f" + std::to_string(i) + ") /V (" + text(i) +
                     ") /Rect [72 500 200 520] /DA (/Helv 12 Tf 0 g) >>");
    feldliste += verweis(ab + seiten + i);
    lesezeichen.push_back("<< /Title (" + text(i) + ") /Parent " + verweis(zeichen) + "/Dest [" + verweis(4 + 2 * i) +
                          "/Fit]" + (i + 1 < seiten ? " /Next " + verweis(zeichen + 2 + i) : "") + " >>");
  }
  std::vector<std::string> weitere = links;
  weitere.insert(weitere.end(), felder.begin(), felder.end());
  weitere.insert(weitere.end(), lesezeichen.begin(), lesezeichen.end());
  return testPdf(blaetter, weitere,
                 "/AcroForm << /Fields [" + feldliste + "] /DA (/Helv 12 Tf 0 g) >> /Outlines " + verweis(zeichen));
}

// Puts what must survive saving into one string. A page may read "A0/0>1=A0|": its text, its
// rotation, the position its link leads to, the value of its field, then the texts of its
// comments. The bookmarks follow after the last page.
std::string beschrieben(PdfBearbeitung& b) {
  const SeitenListe& seiten = b.eintraege();
  const auto text = [&](int i) {
    const auto t = abwarten(seiten.at(size_t(i))->seite->loadText());
    return t ? zuUtf8(t->fullText).substr(0, 2) : "?";
  };
  // Links are compared by the position of their target, so that two documents with different page
  // ids still agree. A link whose target is not found adds nothing.
  const auto orte = linkOrte(b, seiten);
  const Seitenteile teile = b.seitenteile(seiten);
  std::string aus;
  for (int i = 0; i < b.seitenzahl(); ++i) {
    const SeitenEintrag& e = *seiten[size_t(i)];
    aus += text(i) + "/" + std::to_string(int(e.seite->rotation()));
    for (const PdfLink& l : abwarten(e.seite->loadLinks(false)))
      if (const auto ort =
              orte.find(teile.bei(b.seitenKennung(e.seite->document(), l.dest ? l.dest->pageNumber : 0), {}).kennung);
          ort != orte.end())
        aus += ">" + std::to_string(ort->second);
    for (const FormFeldPtr& f : e.felder) aus += "=" + f->wert;
    for (const AnmerkungPtr& a : e.anmerkungen) aus += " " + a->text;
    aus += "|";
  }
  for (const InhaltsEintrag& l : abwarten(b.inhalt()).eintraege)
    if (l.seite >= 0) aus += l.titel + ":" + std::to_string(l.seite) + " ";
  // Checked along the way: copies of a page bring copies of its fields, and two fields must not
  // share a name.
  std::set<std::string> namen;
  for (const auto& [seite, feld] : b.alleFelder()) EXPECT_TRUE(namen.insert(feld->name).second) << feld->name;
  return aus;
}

TEST(Seitenfolge, BleibtBeimSpeichernWieSieWar) {
  std::vector<unsigned> saaten(30);
  std::iota(saaten.begin(), saaten.end(), 1);
  saaten.insert(saaten.end(), {798, 2431, 5086});  // links between copies of pages that were replaced
  for (const unsigned saat : saaten) {
    std::mt19937 zufall{saat};
    // n must be above zero. The standard fixes the sequence of mt19937, and a plain remainder adds
    // no differences between libraries, as a distribution could.
    const auto unter = [&](int n) { return int(zufall() % unsigned(n)); };
    char name = 'A';
    const auto andere = [&](int seiten) { return quelle(++name, seiten); };
    auto b = geoeffnet(quelle(name, 2 + unter(5)));
    std::string schritte;
    const std::vector<std::function<void(int i, int n)>> taten{
        [&](int i, int n) { n > 1 ? b->loeschen({i}) : b->drehen({i}); },
        [&](int i, int n) { b->verschieben(i, unter(n)); },
        [&](int i, int) { b->drehen({i}); },
        [&](int i, int) { b->duplizieren({i}); },
        [&](int i, int) { abwarten(b->einfuegen(andere(1 + unter(3)), "neu.pdf", i)); },
        [&](int i, int n) {
          // At least one page goes, and at most those up to the end. The last two numbers add up
          // to 3 at most, the pages of the new file.
          abwarten(b->seitenErsetzen(i, 1 + unter(n - i), andere(3), "neu.pdf", unter(2), 1 + unter(2)));
        },
        [&](int i, int) {
          abwarten(b->zuschneiden({i}, {{i, {10, 10, 600, 780}}}));
        },
        [&](int i, int) { abwarten(b->seitenAufteilen({i}, {.spalten = 1, .zeilen = 2})); },
        [&](int, int) { b->rueckgaengig(); },
        [&](int, int) { b->wiederholen(); },
        [&](int i, int n) {
          // Cutout and bytes are taken while the page is still there. The target is drawn
          // afterwards from the new page count, plus one for the place behind the last page.
          const SeitenAusschnitt a = b->ausschnitt({i});
          const Bytes daten = abwarten(b->extrahieren({i}));
          if (n > 1 && unter(2)) b->loeschen({i});
          abwarten(b->ausschnittEinfuegen(a, daten, unter(b->seitenzahl() + 1)));
        },
        [&](int i, int n) {
          b->anmerkungHinzufuegen(i, neueAnmerkung({.art = AnmerkungsArt::link,
                                                    .punkte = {{300, 100}, {350, 130}},
                                                    .text = "seite:" + std::to_string(unter(n) + 1)}));
        },
        [&](int, int) { b = geoeffnet(abwarten(b->speichern())); }};
    // The steps hold `b` by reference, so that after a step that saves and opens anew the next
    // ones work on the new document. The page is drawn from the current count just before its
    // step, which keeps it in range.
    for (int k = 0; k < 12; ++k) {
      const int tat = unter(int(taten.size())), seite = unter(b->seitenzahl());
      schritte += std::to_string(tat) + "(" + std::to_string(seite) + ") ";
      taten[size_t(tat)](seite, b->seitenzahl());
    }
    const std::string vorher = beschrieben(*b);
    EXPECT_EQ(beschrieben(*geoeffnet(abwarten(b->speichern()))), vorher) << saat << ": " << schritte;
  }
}

}  // namespace
}  // namespace ostrel
