/*
 * Splits a typed list into search terms and turns the places where they occur in a document into
 * highlight annotations. begriffeAus yields the terms. begriffeHervorheben takes them, loads the
 * text of one page after another and leaves search and geometry to hervorhebungen in a background
 * task. Nothing is added to the document here: the caller gets the new annotations keyed by page
 * index, and pages without a hit have no entry.
 */
#include "data/dokument/begriffe.h"

#include <algorithm>
#include <functional>
#include <set>

#include "data/modell/text/text_einrasten.h"
#include "grund/suchbegriff.h"
#include "grund/text.h"

namespace ostrel {
namespace {

// All terms share one list of places, so annotations follow the places and not the terms. A place
// that runs over two lines becomes one annotation with four points, the top left and bottom right
// of each line.
std::vector<AnmerkungPtr> hervorhebungen(const SeitenZeichen& zeichen, const std::vector<Suchbegriff>& begriffe,
                                         const std::string& autor, uint32_t farbe) {
  Stellenliste stellen;
  const Suchtext seite(zeichen.text);
  for (const Suchbegriff& b : begriffe) stellenDazu(stellen, b.in(seite));
  std::vector<AnmerkungPtr> aus;
  for (const auto& [von, bis] : stellen) {
    std::vector<PdfPunkt> punkte;
    const std::vector<PdfRechteck> zeilen = bereichRechtecke(zeichen, size_t(von), size_t(bis));
    for (const PdfRechteck& zeile : zeilen) {
      punkte.push_back({zeile.links, zeile.oben});
      punkte.push_back({zeile.rechts, zeile.unten});
    }
    if (punkte.empty()) continue;
    aus.push_back(neueAnmerkung({.art = AnmerkungsArt::hervorheben,
                                 .punkte = std::move(punkte),
                                 .farbe = farbe,
                                 .breite = 2,
                                 .text = textInRechtecken(zeichen, zeilen, 0),
                                 .autor = autor}));
  }
  return aus;
}

// "1.108,50" is one term, "2023,2024" are two.
bool dezimalkomma(std::string_view text, size_t i) {
  const auto ziffer = [&](size_t k) { return k < text.size() && text[k] >= '0' && text[k] <= '9'; };
  // Exactly two digits must follow: "12,50" stays whole, but "12,50,7" is split at its first
  // comma, as another comma and digit come after. ziffer(i + 2) has to stand before substr, since
  // it proves that i + 3 is not beyond the end.
  return text[i] == ',' && i > 0 && ziffer(i - 1) && ziffer(i + 1) && ziffer(i + 2) && !ziffer(i + 3) &&
         !(text.substr(i + 3).starts_with(',') && ziffer(i + 4));
}

}  // namespace

std::vector<std::string> begriffeAus(std::string_view text) {
  std::vector<std::string> aus;
  std::set<std::string> gesehen;
  while (!text.empty()) {
    size_t ende = std::min(text.find_first_of("\n\r;,\t"), text.size());
    while (ende < text.size() && dezimalkomma(text, ende))
      ende = std::min(text.find_first_of("\n\r;,\t", ende + 1), text.size());
    std::string begriff = getrimmt(text.substr(0, ende));
    // The set compares lower case while the result keeps the first spelling: "Ulm; ULM" gives
    // "Ulm".
    if (!begriff.empty() && gesehen.insert(klein(begriff)).second) aus.push_back(std::move(begriff));
    text.remove_prefix(std::min(ende + 1, text.size()));
  }
  return aus;
}

Aufgabe<std::map<int, std::vector<AnmerkungPtr>>> begriffeHervorheben(std::vector<PdfPagePtr> seiten,
                                                                      std::vector<std::string> begriffe,
                                                                      std::string autor, uint32_t farbe,
                                                                      bool ganzesWort) {
  std::map<int, std::vector<AnmerkungPtr>> aus;
  std::ranges::sort(begriffe, std::greater(), utf16Laenge);  // longer ones hold the others
  // Both hold the same terms in the same order; text->erkannt decides page by page which one is
  // searched.
  std::vector<Suchbegriff> gesucht, aufScans;
  for (const std::string& b : begriffe) {
    gesucht.emplace_back(zuUtf16(b), Suchart{.ganzesWort = ganzesWort});
    aufScans.push_back(gesucht.back().wennErkannt());
  }
  for (size_t i = 0; i < seiten.size(); ++i) {
    auto text = co_await seiten[i]->loadText();
    if (!text) continue;
    // Capturing by reference works because the coroutine waits here, its frame alive, until the
    // task is done.
    auto neue = co_await imHintergrund([&] {
      const SeitenZeichen zeichen = zeilenhoch({std::move(text->fullText), std::move(text->charRects)});
      return hervorhebungen(zeichen, text->erkannt ? aufScans : gesucht, autor, farbe);
    });
    if (!neue.empty()) aus[int(i)] = std::move(neue);
  }
  co_return aus;
}

}  // namespace ostrel
