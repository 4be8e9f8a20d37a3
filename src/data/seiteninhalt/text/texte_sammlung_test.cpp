// Real files, when OSTREL_PDFS names a folder of them: a changed word changes nothing else on its page.
#include <algorithm>
#include <cstring>
#include <filesystem>
#include <functional>
#include <iostream>

#include "data/pdfium/test_schreiben.h"
#include "data/seiteninhalt/lauf/seiten_inhalt.h"
#include "data/seiteninhalt/text/seitentexte_lesen.h"
#include "grund/text.h"

namespace ostrel {
namespace {

constexpr int SEITEN_JE_DATEI = 20;

// Both tests take this rewritten copy as the state before the change, not the file itself. Of 300
// pages the first 20 stay, of 7 all.
Bytes zusammengestellt(const Bytes& daten) {
  const auto quelle = abwarten(PdfDocument::openData(daten));
  const auto neu = abwarten(PdfDocument::createNew());
  std::vector<PdfPagePtr> seiten = quelle->pages();
  if (seiten.size() > SEITEN_JE_DATEI) seiten.resize(SEITEN_JE_DATEI);
  neu->setPages(seiten);
  return abwarten(neu->encodePdf());
}

// A line in the middle of the page that has a word to change, and the change: two letters swap places.
std::optional<TextAenderung> aenderung(const PdfPagePtr& seite) {
  const std::vector<TextZeile> zeilen = abwarten(textZeilenLesen(seite));
  for (size_t i = 0; i < zeilen.size(); ++i) {
    // The search begins at the middle line and wraps round: with 5 lines the order is 2, 3, 4, 0,
    // 1.
    const TextZeile& z = zeilen[(i + zeilen.size() / 2) % zeilen.size()];
    for (const std::string& wort : woerter(z.text)) {
      // Checked byte by byte: in the C locale a word with an umlaut drops out, so the swap below
      // cannot tear a UTF-8 sequence apart.
      if (wort.size() < 4 ||
          !std::ranges::all_of(wort, [](char c) { return std::isalpha(static_cast<unsigned char>(c)); }))
        continue;
      std::string neu = wort;
      std::swap(neu[1], neu[2]);
      // "Haus" becomes "Huas", but "Wood" stays as it is and would change nothing, so the next
      // word is tried.
      if (neu == wort) continue;
      TextAenderung a{.rechteck = z.rechteck, .alt = z.text, .neu = z.text};
      a.neu.replace(a.neu.find(wort), wort.size(), neu);
      return a;
    }
  }
  return {};
}

// Each readable file of the folder, with some of its pages.
void jedeDatei(const std::function<void(const std::string& name, const Bytes& pdf, const PdfDocument& dokument)>& f) {
  const char* ordner = std::getenv("OSTREL_PDFS");
  // Without the variable f is never called; both tests then compare 0 with 0 and pass.
  if (!ordner) return;
  for (const auto& datei : std::filesystem::directory_iterator(ordner)) {
    if (datei.path().extension() != ".pdf") continue;
    Bytes pdf;
    std::shared_ptr<PdfDocument> dokument;
    try {
      pdf = zusammengestellt(dateiLesen(datei.path().string()));
      dokument = abwarten(PdfDocument::openData(pdf));
    } catch (const std::exception&) {
      continue;  // damaged, or with a password
    }
    // This stands outside the try: an exception out of f does not mean an unreadable file and has
    // to reach the test.
    f(datei.path().filename().string(), pdf, *dokument);
  }
}

TEST(TexteSammlung, NurDieZeileAendertSich) {
  int gut = 0, verweigert = 0;
  std::vector<std::string> beschaedigt;
  jedeDatei([&](const std::string& name, const Bytes& pdf, const PdfDocument& dokument) {
    InhaltAuftrag auftrag;
    std::map<int, PdfRechteck> zeilen;
    for (int i = 0; i < int(dokument.pages().size()); ++i)
      if (auto a = aenderung(dokument.pages()[size_t(i)])) {
        zeilen[i] = a->rechteck;
        auftrag.texte[i] = {std::move(*a)};
      }
    if (zeilen.empty()) return;
    // The writer takes the order away in the next step, while the messages about harmed pages
    // still need the new texts.
    const auto texte = auftrag.texte;
    const InhaltErgebnis e = abwarten(seitenInhaltSchreiben(pdf, std::move(auftrag)));
    for (const std::string& h : e.hinweise) std::cout << name << ": " << h << "\n";
    const std::vector<Bild> vorher = gemalt(pdf), nachher = gemalt(e.pdf);
    for (const auto& [i, r] : zeilen) {
      const Bild &a = vorher.at(size_t(i)), &b = nachher.at(size_t(i));
      // On a turned page the line's rectangle and the pixels do not share their axes, so such a
      // page only counts as changed or unchanged.
      const bool gedreht = dokument.pages()[size_t(i)]->rotation() != PdfPageRotation::none;
      int anders = 0, daneben = 0;
      for (int y = 0; y < a.hoehe; ++y)
        for (int x = 0; x < a.breite; ++x) {
          if (std::memcmp(a.pixel(x, y), b.pixel(x, y), 3) == 0) continue;
          ++anders;
          // Rows of the picture count from the top, page coordinates from the bottom: with a
          // height of 842, row 0 has its centre at 841.5.
          if (!gedreht && !r.erweitert(4).enthaelt({x + 0.5, a.hoehe - y - 0.5})) ++daneben;
        }
      if (daneben <= 3)
        ++(anders > 0 ? gut : verweigert);
      else if (gemalt(pdf).at(size_t(i)).rgb == a.rgb)  // Poppler paints some by chance
        beschaedigt.push_back(name + " " + std::to_string(i + 1) + ": " + std::to_string(daneben) + " pixels, " +
                              texte.at(i)[0].neu);
    }
  });
  for (const std::string& b : beschaedigt) std::cout << "harmed: " << b << "\n";
  std::cout << gut << " pages changed in their line alone, " << verweigert << " did not change\n";
  // Integer division: 120 good pages allow 2 harmed ones, 49 allow none.
  EXPECT_LE(beschaedigt.size(), size_t(gut) / 50);
}

TEST(TexteSammlung, AbsaetzeWachsen) {
  int gut = 0, andere = 0;
  jedeDatei([&](const std::string& name, const Bytes& pdf, const PdfDocument& dokument) {
    InhaltAuftrag auftrag;
    for (int i = 0; i < int(dokument.pages().size()); ++i) {
      const PdfPagePtr& seite = dokument.pages()[size_t(i)];
      for (const TextZeile& z : abwarten(textZeilenLesen(seite))) {
        const auto info = abwarten(textObjektBei(seite, z.rechteck.mitte()));
        // The first paragraph of at least three lines is taken, and the break below leaves it the
        // only change on its page.
        if (!info || !info->absatz || info->absatz->size() < 3) continue;
        TextAenderung a{.zeilen = info->absatz, .rechteck = info->rahmen, .alt = info->bearbeitungsText()};
        // In a text of 90 bytes the search for a blank starts at byte 30. The new words bring a
        // blank of their own and the rest keeps the one found, so no words run together.
        const size_t ort = a.alt.find(' ', a.alt.size() / 3);
        if (ort == std::string::npos) continue;
        a.neu = a.alt.substr(0, ort) + " eingesetzte Worte stehen hier" + a.alt.substr(ort);
        if (info->ausrichtung != TextAusrichtung::links) a.ausrichtung = info->ausrichtung;
        auftrag.texte[i] = {std::move(a)};
        break;
      }
    }
    if (auftrag.texte.empty()) return;
    // Counted before the order is moved into the writer.
    const int seiten = int(auftrag.texte.size());
    const InhaltErgebnis e = abwarten(seitenInhaltSchreiben(pdf, std::move(auftrag)));
    for (const std::string& h : e.hinweise) std::cout << name << ": " << h << "\n";
    const std::string text = verbunden(woerter(ausgabe("pdftotext -q {} -", e.pdf)), " ");
    int gefunden = 0;
    for (size_t i = 0; (i = text.find("eingesetzte", i)) != std::string::npos; ++i) ++gefunden;
    gut += gefunden;
    // With 5 changed pages and the word found 4 times, 4 go to gut and 1 to andere.
    andere += seiten - gefunden;
    if (gefunden != seiten) std::cout << name << ": " << gefunden << " of " << seiten << "\n";
  });
  std::cout << gut << " paragraphs have grown, " << andere << " have not\n";
  EXPECT_LE(andere, gut / 20);
}

}  // namespace
}  // namespace ostrel
