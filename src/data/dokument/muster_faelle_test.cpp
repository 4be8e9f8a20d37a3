// How well the patterns know what people mean: everyday lines as pages, and the letters that a redaction would take.
// None may be missed. Other files of such lines can be tried: MUSTER=FILE.
#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <iostream>

#include "data/dokument/schwaerz_muster.h"
#include "data/dokument/test_dokument.h"

namespace ostrel {
namespace {

struct Art {
  char16_t kuerzel;
  SchwaerzMuster muster;
};
constexpr Art ARTEN[] = {{u'T', SchwaerzMuster::telefon},
                         {u'I', SchwaerzMuster::iban},
                         {u'K', SchwaerzMuster::kreditkarte},
                         {u'D', SchwaerzMuster::datum},
                         {u'E', SchwaerzMuster::email}};

struct Zeichen {
  char16_t zeichen;
  char16_t art;  // 0: nobody asked for it
};

// Writes a character as an octal escape for a PDF string. The table starts at byte 0x80 and its
// filler entries keep later characters at their right place: "€" is at 0 and gives \200. Others
// keep their own code, "A" giving \101, so brackets and backslashes need no care of their own.
std::string winAnsi(char16_t z) {
  constexpr std::u16string_view OBEN = u"€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ";
  const size_t ort = OBEN.find(z);
  char aus[8];
  std::snprintf(aus, sizeof aus, "\\%03o", unsigned(ort == OBEN.npos ? z : 0x80 + ort) & 0xFFU);
  return aus;
}

struct Fall {
  std::string zeile;
  std::vector<Zeichen> zeichen{};  // without blanks
  Testseite seite{};
};

// Turns a marked line into a page and its expected letters. « is followed by the letter of a kind
// and one more character, neither of which is drawn; » ends the kind, → starts a new column and ¶
// a new line.
Fall fallAus(const std::string& zeile) {
  constexpr int SPALTE = 130, HOCH = 12, WEITESTER = 6;  // points; of a letter
  Fall aus{.zeile = zeile};
  std::string inhalt = "BT /F1 9 Tf 1 0 0 1 40 700 Tm (";
  char16_t art = 0;
  int x = 40, y = 700, laenge = 0;
  const std::u16string text = zuUtf16(zeile);
  for (size_t i = 0; i < text.size(); ++i) {
    const char16_t z = text[i];
    if (z == u'«') {
      art = text[i + 1];
      i += 2;
    } else if (z == u'»') {
      art = 0;
    } else if (z == u'→' || z == u'¶') {
      // 10 letters move the next column on by 130 points, 30 letters by 180, so that long text
      // does not run into it.
      x = z == u'→' ? x + std::max(SPALTE, laenge * WEITESTER) : 40;
      laenge = 0;
      if (z == u'¶') y -= HOCH;
      inhalt += ") Tj 1 0 0 1 " + std::to_string(x) + " " + std::to_string(y) + " Tm (";
    } else {
      inhalt += winAnsi(z);
      ++laenge;
      // Blanks are drawn but not listed, because `verdeckte` skips them too; both lists must stay
      // in step.
      if (z != u' ') aus.zeichen.push_back({z, art});
    }
  }
  aus.seite.inhalt = inhalt + ") Tj ET";
  return aus;
}

// Each letter of a page that an area covers, in the page's order.
std::vector<bool> verdeckte(const PdfPageText& text, const std::vector<PdfRechteck>& flaechen) {
  std::vector<bool> aus;
  for (size_t i = 0; i < text.fullText.size(); ++i)
    if (text.fullText[i] > u' ')
      aus.push_back(
          std::ranges::any_of(flaechen, [&](const PdfRechteck& r) { return r.enthaelt(text.tinte[i].mitte()); }));
  return aus;
}

}  // namespace

TEST(SchwaerzMuster, EverydayLines) {
  std::vector<Fall> faelle;
  const char* andere = std::getenv("MUSTER");
  std::ifstream datei(andere ? andere : OSTREL_QUELLEN "/tests/dateien/text/muster.txt");
  for (std::string zeile; std::getline(datei, zeile);)
    if (!zeile.empty() && zeile[0] != '#') faelle.push_back(fallAus(zeile));
  // A file that can't be opened gives no lines, and without this the test would pass with nothing
  // read.
  ASSERT_GT(faelle.size(), 10u);
  std::vector<Testseite> seiten;
  for (const Fall& f : faelle) seiten.push_back(f.seite);
  const auto b = geoeffnet(testPdf(seiten));
  std::vector<std::shared_ptr<const PdfPageText>> texte;
  for (const PdfPagePtr& s : b->seiten()) texte.push_back(abwarten(s->loadStructuredText()));
  int zeilen = 0, zuviele = 0;
  std::string liste;
  for (const Art& art : ARTEN)
    for (size_t i = 0; i < faelle.size(); ++i) {
      const Fall& f = faelle[i];
      // The search gets one page at a time, so its areas are found under key 0.
      const MusterFunde funde = abwarten(musterSuchen({b->seiten()[i]}, {.muster = {art.muster}}));
      const std::vector<bool> weg =
          verdeckte(*texte[i], funde.flaechen.contains(0) ? funde.flaechen.at(0) : std::vector<PdfRechteck>());
      // The comparison below goes by position and means nothing if the extracted text has more or
      // fewer letters.
      ASSERT_EQ(weg.size(), f.zeichen.size()) << f.zeile;
      std::u16string verfehlt, zuviel;
      for (size_t k = 0; k < weg.size(); ++k)
        if (const bool soll = f.zeichen[k].art == art.kuerzel; soll != weg[k])
          (soll ? verfehlt : zuviel) += f.zeichen[k].zeichen;
      EXPECT_EQ(zuUtf8(verfehlt), "") << char(art.kuerzel) << " in " << f.zeile;
      ++zeilen;
      if (zuviel.empty()) continue;
      ++zuviele;
      liste += "\n" + zuUtf8(std::u16string(1, art.kuerzel)) + " " + zuUtf8(zuviel) + " in " + f.zeile;
    }
  std::cout << zeilen << " readings, wrongly marked in " << zuviele << ":" << liste << "\n";
  // Whole-number division: 100 lines in 5 kinds are 500 readings, so the limit is 2 and only one
  // may be wrong. Below 40 lines the limit is 0.
  EXPECT_LT(zuviele, zeilen / 200) << liste;
}

}  // namespace ostrel
