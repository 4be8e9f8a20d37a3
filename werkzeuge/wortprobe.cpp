// wortprobe FILE PASSWORD TARGET N: changes a word in N lines of the first two pages, as the window does, each in a
// copy of its own (TARGET/FILE.K.pdf), and prints a line of JSON for each change. wortprobe.py runs it and judges the
// copies.
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <random>

#include <nlohmann/json.hpp>

#include "data/dokument/pdf_bearbeitung.h"
#include "data/seiteninhalt/text/seitentexte_lesen.h"
#include "engine/dokument.h"
#include "grund/abbild.h"
#include "grund/datei.h"
#include "grund/text.h"

using namespace ostrel;

namespace {

struct Stelle {
  int seite = 0;
  PdfPunkt punkt{};
  std::string wort{};
};

PdfDocument::PasswordProvider einmal(std::string kennwort) {
  auto rest = std::make_shared<std::optional<std::string>>();
  if (!kennwort.empty()) *rest = kennwort;
  return [rest]() -> Aufgabe<std::optional<std::string>> { co_return std::exchange(*rest, std::nullopt); };
}

bool nurBuchstaben(const std::string& wort) {
  return wort.size() >= 4 &&
         std::ranges::all_of(wort, [](char c) { return std::isalpha(static_cast<unsigned char>(c)) != 0; });
}

// In turns: two letters swapped, a word added, a long one with umlauts, a short one, none.
std::string geaendert(std::string wort, int nummer) {
  switch (nummer % 5) {
    case 1:
      return wort + " nachtrag";
    case 2:
      return "Übergrößenträger";
    case 3:
      return wort.substr(0, 1);
    case 4:
      return "";
    default:
      std::swap(wort[1], wort[2]);
      return wort;
  }
}

Aufgabe<std::vector<Stelle>> stellen(std::shared_ptr<PdfBearbeitung> b) {
  std::vector<Stelle> aus;
  for (int i = 0; i < std::min(2, b->seitenzahl()); ++i)
    for (const TextZeile& z : co_await textZeilenLesen(b->seiten()[size_t(i)])) {
      const std::vector<std::string> alle = woerter(z.text);
      if (const auto wort = std::ranges::find_if(alle, nurBuchstaben); wort != alle.end())
        aus.push_back({i, z.rechteck.mitte(), *wort});
    }
  co_return aus;
}

Aufgabe<int> proben(std::string pfad, std::string kennwort, std::string ziel, int anzahl) {
  const std::string name = std::filesystem::path(pfad).filename();
  const Bytes daten = co_await DateiAbbild::lesen(pfad);
  std::vector<Stelle> alle = co_await stellen(co_await PdfBearbeitung::oeffnen(daten, name, pfad, einmal(kennwort)));
  std::mt19937 zufall(unsigned(std::hash<std::string>()(name)));
  std::shuffle(alle.begin(), alle.end(), zufall);
  int k = 0;
  for (const Stelle& s : alle) {
    if (k >= anzahl) break;
    const auto b = co_await PdfBearbeitung::oeffnen(daten, name, pfad, einmal(kennwort));
    const auto info = co_await textObjektBei(b->seiten()[size_t(s.seite)], s.punkt);
    if (!info) continue;
    TextAenderung a{.zeilen = info->absatz, .rechteck = info->rahmen, .alt = info->bearbeitungsText()};
    if (info->absatz && info->ausrichtung != TextAusrichtung::links) a.ausrichtung = info->ausrichtung;
    const size_t ort = a.alt.find(s.wort);
    const std::string neu = geaendert(s.wort, k);
    if (ort == std::string::npos || neu == s.wort) continue;
    a.neu = a.alt;
    a.neu.replace(ort, s.wort.size(), neu);
    const std::vector<std::string> hinweise = (co_await b->textAendern(s.seite, a)).hinweise;
    const std::string aus = ziel + "/" + name + "." + std::to_string(k++) + ".pdf";
    dateiSicherErsetzen(aus, co_await b->unverschluesselt());
    const nlohmann::json j{{"datei", name},       {"kopie", aus}, {"seite", s.seite + 1},
                           {"alt", s.wort},       {"neu", neu},   {"zeilen", info->absatz ? info->absatz->size() : 1},
                           {"hinweise", hinweise}};
    std::puts(j.dump(-1, ' ', false, nlohmann::json::error_handler_t::replace).c_str());
    std::fflush(stdout);
  }
  co_return k;
}

}  // namespace

int main(int anzahl, char** argumente) {
  if (anzahl != 5) {
    std::fprintf(stderr, "wortprobe FILE PASSWORD TARGET N\n");
    return 2;
  }
  constexpr unsigned SEKUNDEN = 120;
  alarm(SEKUNDEN);
  try {
    abwarten(proben(argumente[1], argumente[2], argumente[3], std::atoi(argumente[4])));
  } catch (const std::exception& e) {
    std::fprintf(stderr, "%s: %s\n", argumente[1], e.what());
  }
  return 0;
}
