// wortprobe FILE PASSWORD TARGET N: changes a word in N lines of the first two pages, as the window does, each in a
// copy of its own (TARGET/FILE.K.pdf), and prints a line of JSON for each change. wortprobe.py runs it and judges the
// copies. With - for N it reads lines from its input, "PAGE X Y<tab>WORD<tab>NEW": the word of the text at that point,
// in points from the lower left, and what takes its place, "\n" for a new line. The same word again only asks what
// opens there. Behind "+" it goes on in the document that was changed last, as a session does, and behind "=" that was
// saved and opened again.
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <iostream>
#include <random>
#include <sstream>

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
  std::string wort{}, neu{};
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

Stelle eingegeben(const std::string& zeile) {
  Stelle s;
  std::istringstream teile(zeile);
  std::string punkt;
  std::getline(teile, punkt, '\t');
  std::getline(teile, s.wort, '\t');
  std::getline(teile, s.neu);
  for (std::string* text : {&s.wort, &s.neu}) *text = ersetzt(*text, "\\n", "\n");
  std::istringstream zahlen(punkt);
  zahlen >> s.seite >> s.punkt.x >> s.punkt.y;
  --s.seite;
  return s;
}

class Probe {
 public:
  Probe(Bytes daten, std::string pfad, std::string kennwort, std::string ziel)
      : _daten(std::move(daten)),
        _name(std::filesystem::path(pfad).filename()),
        _pfad(std::move(pfad)),
        _kennwort(std::move(kennwort)),
        _ziel(std::move(ziel)) {}

  const std::string& name() const { return _name; }
  int anzahl() const { return _anzahl; }

  Aufgabe<std::shared_ptr<PdfBearbeitung>> oeffnen() const {
    return PdfBearbeitung::oeffnen(_daten, _name, _pfad, einmal(_kennwort));
  }

  Aufgabe<> weiter(Stelle s, bool gespeichert) {
    if (!_b) _b = co_await oeffnen();
    const auto jetzt = co_await PdfBearbeitung::oeffnen(co_await _b->unverschluesselt(), _name, _pfad, einmal(""));
    if (gespeichert) _b = jetzt;
    co_await aendern(*jetzt, std::move(s), true);
  }

  Aufgabe<> aendern(const PdfBearbeitung& gelesen, Stelle s, bool weiter = false) {
    const auto info = co_await textObjektBei(gelesen.seiten()[size_t(s.seite)], s.punkt);
    TextAenderung a;
    if (info) a = {.zeilen = info->absatz, .rechteck = info->rahmen, .alt = info->bearbeitungsText()};
    if (info && info->absatz && info->ausrichtung != TextAusrichtung::links) a.ausrichtung = info->ausrichtung;
    nlohmann::json j{{"datei", _name}, {"seite", s.seite + 1},
                     {"alt", s.wort},  {"neu", s.neu},
                     {"text", a.alt},  {"zeilen", info && info->absatz ? info->absatz->size() : 1},
                     {"ausrichtung", info ? int(info->ausrichtung) : -1}};
    const size_t ort = a.alt.find(s.wort);
    if (info && ort != std::string::npos && s.neu != s.wort) {
      a.neu = a.alt;
      a.neu.replace(ort, s.wort.size(), s.neu);
      if (!weiter) _b = co_await oeffnen();
      const auto folgen = co_await _b->textAendern(s.seite, a);
      const std::string aus = _ziel + "/" + _name + "." + std::to_string(_anzahl++) + ".pdf";
      dateiSicherErsetzen(aus, co_await _b->unverschluesselt());
      j.update({{"kopie", aus}, {"hinweise", folgen.hinweise}, {"ohnePlatz", folgen.ohnePlatz}});
    }
    std::puts(j.dump(-1, ' ', false, nlohmann::json::error_handler_t::replace).c_str());
    std::fflush(stdout);
  }

 private:
  const Bytes _daten;
  const std::string _name, _pfad, _kennwort, _ziel;
  std::shared_ptr<PdfBearbeitung> _b{};  // that was changed last
  int _anzahl = 0;                       // copies
};

Aufgabe<> proben(std::string pfad, std::string kennwort, std::string ziel, std::string anzahl) {
  Probe probe(co_await DateiAbbild::lesen(pfad), pfad, std::move(kennwort), std::move(ziel));
  const auto gelesen = co_await probe.oeffnen();
  if (anzahl == "-") {
    for (std::string zeile; std::getline(std::cin, zeile);)
      if (zeile.starts_with('+') || zeile.starts_with('='))
        co_await probe.weiter(eingegeben(zeile.substr(1)), zeile[0] == '=');
      else
        co_await probe.aendern(*gelesen, eingegeben(zeile));
    co_return;
  }
  std::vector<Stelle> alle = co_await stellen(gelesen);
  std::mt19937 zufall(unsigned(std::hash<std::string>()(probe.name())));
  std::shuffle(alle.begin(), alle.end(), zufall);
  for (Stelle& s : alle) {
    if (probe.anzahl() >= std::atoi(anzahl.c_str())) break;
    s.neu = geaendert(s.wort, probe.anzahl());
    if (s.neu != s.wort) co_await probe.aendern(*gelesen, s);
  }
}

}  // namespace

int main(int anzahl, char** argumente) {
  if (anzahl != 5) {
    std::fprintf(stderr, "wortprobe FILE PASSWORD TARGET N|-\n");
    return 2;
  }
  constexpr unsigned SEKUNDEN = 120;
  alarm(SEKUNDEN);
  try {
    abwarten(proben(argumente[1], argumente[2], argumente[3], argumente[4]));
  } catch (const std::exception& e) {
    std::fprintf(stderr, "%s: %s\n", argumente[1], e.what());
  }
  return 0;
}
