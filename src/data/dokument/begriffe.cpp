#include "data/dokument/begriffe.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <set>

#include "data/dokument/seiten_zeichen.h"
#include "grund/lesetext.h"
#include "grund/muster.h"
#include "grund/text.h"

namespace ostrel {
namespace {

std::optional<Muster> begriffsMuster(std::vector<std::string> begriffe, bool ganzesWort) {
  std::erase(begriffe, "");
  if (begriffe.empty()) return std::nullopt;
  std::ranges::sort(begriffe, std::greater(), utf16Laenge);
  for (std::string& b : begriffe) b = Muster::woertlich(b);
  std::string muster = verbunden(begriffe, "|");
  if (ganzesWort) muster = R"((?<![\p{L}\p{N}])(?:)" + muster + R"()(?![\p{L}\p{N}]))";
  return Muster(muster, {.ohneGrossKlein = true});
}

std::vector<AnmerkungPtr> hervorhebungen(const SeitenZeichen& zeichen, const Muster& muster, const std::string& autor,
                                         uint32_t farbe) {
  // As people read it, over the ends of lines.
  std::set<std::pair<size_t, size_t>> stellen;
  for (const Lesetext& text : lesarten(zeichen.text))
    for (const MusterTreffer& t : muster.alle(text.text))
      if (t.bis > t.von) stellen.emplace(text.stelle[t.von], text.stelle[t.bis - 1] + 1);
  std::vector<AnmerkungPtr> aus;
  for (const auto& [von, bis] : stellen) {
    std::vector<PdfPunkt> punkte;
    const std::vector<PdfRechteck> zeilen = bereichRechtecke(zeichen, von, bis);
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

}  // namespace

std::vector<std::string> begriffeAus(std::string_view text) {
  std::vector<std::string> aus;
  std::set<std::string> gesehen;
  while (!text.empty()) {
    const size_t ende = std::min(text.find_first_of("\n\r;,\t"), text.size());
    std::string begriff = getrimmt(text.substr(0, ende));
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
  const auto muster = begriffsMuster(std::move(begriffe), ganzesWort);
  if (!muster) co_return aus;
  for (size_t i = 0; i < seiten.size(); ++i) {
    auto zeichen = co_await seitenZeichenLaden(seiten[i]);
    if (!zeichen) continue;
    auto neue = co_await imHintergrund([zeichen = std::move(*zeichen), muster = *muster, autor, farbe] {
      return hervorhebungen(zeichen, muster, autor, farbe);
    });
    if (!neue.empty()) aus[int(i)] = std::move(neue);
  }
  co_return aus;
}

}  // namespace ostrel
