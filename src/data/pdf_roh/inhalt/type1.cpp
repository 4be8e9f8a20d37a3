/*
 * Takes the letters of a Type 1 font apart and puts them together again, sorted and reduced. The
 * encoding is read from the clear first part, the letters from the enciphered second one.
 * type1Ordnen deciphers that part, cuts it into entries, drops and sorts them, writes the encoding
 * anew and enciphers the result. The third part is carried over unchanged.
 */
#include "data/pdf_roh/inhalt/type1.h"

#include <algorithm>
#include <charconv>
#include <set>

#include "data/pdf_roh/datei/pdf_parser.h"

namespace ostrel {
namespace {

constexpr uint16_t DATEI = 55665, ZEICHEN = 4330;  // where the ciphers of the format begin

// The next key comes from the enciphered byte, not the clear one. So deciphering passes on what it
// reads and enciphering what it has just written.
uint16_t danach(uint16_t r, char geheim) {
  return uint16_t((static_cast<unsigned char>(geheim) + uint32_t{r}) * 52845U + 22719U);
}
std::string entschluesselt(std::string_view text, uint16_t r) {
  std::string aus;
  for (const char c : text) {
    aus += char(static_cast<unsigned char>(c) ^ r >> 8);
    r = danach(r, c);
  }
  return aus;
}
std::string verschluesselt(std::string_view text, uint16_t r) {
  std::string aus;
  for (const char c : text) {
    aus += char(static_cast<unsigned char>(c) ^ r >> 8);
    r = danach(r, aus.back());
  }
  return aus;
}

// "dup 1 /Zdotaccent put", one after the other.
struct Kodierung {
  // The span of the entries in the clear text, which type1Ordnen replaces.
  size_t von = 0, bis = 0;
  Buchstabennamen namen{};
};
Kodierung kodierung(std::string_view klar) {
  Kodierung aus;
  const size_t anfang = std::min(klar.find("/Encoding"), klar.size());
  aus.von = aus.bis = std::min(klar.find("dup ", anfang), klar.size());
  PdfParser p(klar, aus.von);
  // Stops at the first thing that is not a whole entry; `bis` then lies behind the last good one.
  for (PdfWert dup, code, name, put;
       p.naechster(dup) && dup.istName("dup") && p.naechster(code) && p.naechster(name) && p.naechster(put);) {
    if (!code.istGanz() || !name.name().starts_with('/') || !put.istName("put")) break;
    aus.namen[unsigned(code.ganz(0))] = name.name().substr(1);
    aus.bis = p.pos;
  }
  return aus;
}

// "/Zdotaccent 84 RD … ND"
struct Zeichen {
  std::string name{};
  std::string_view ganz{}, befehle{};
  bool zusammengesetzt() const {
    // The command that builds a letter from two others. It ends the program, so the filler bytes
    // at its start do not disturb.
    constexpr std::string_view SEAC("\x0c\x06", 2);
    return entschluesselt(befehle, ZEICHEN).ends_with(SEAC);
  }
};

}  // namespace

Buchstabennamen type1Namen(const Type1Datei& d) { return kodierung(std::string_view(d.daten).substr(0, d.klar)).namen; }

std::optional<Type1Datei> type1Ordnen(const Type1Datei& d, const Buchstabennamen& codes) {
  if (d.klar > d.daten.size() || d.geheim > d.daten.size() - d.klar) return {};
  std::string klar = d.daten.substr(0, d.klar);
  const std::string geheim = entschluesselt(std::string_view(d.daten).substr(d.klar, d.geheim), DATEI);
  constexpr std::string_view ANFANG = "/CharStrings ";
  // Searching from liste + 1 passes over the slash of "/CharStrings" itself.
  const size_t liste = geheim.find(ANFANG), erstes = geheim.find('/', liste + 1);
  if (liste == geheim.npos || erstes == geheim.npos) return {};

  std::vector<Zeichen> zeichen;
  size_t ort = erstes;
  while (ort < geheim.size() && geheim[ort] == '/') {
    // Without another space this gives the last byte; the places then no longer rise, and the
    // check below ends the reading.
    const auto leer = [&](size_t ab) { return std::min(geheim.find(' ', ab), geheim.size() - 1); };
    const size_t name = leer(ort), zahl = leer(name + 1), daten = leer(zahl + 1);
    size_t laenge = 0;
    if (daten <= zahl || zahl <= name) return {};
    std::from_chars(geheim.data() + name + 1, geheim.data() + zahl, laenge);
    if (laenge > geheim.size() - daten - 1) return {};
    // Behind the data a word ends the entry: "ND" or "|-".
    const size_t wort = geheim.find_first_not_of(" \r\n", daten + 1 + laenge),
                 ende = geheim.find_first_of("\r\n", wort);
    if (ende == geheim.npos) return {};
    const size_t naechstes = std::min(geheim.find_first_not_of(" \r\n", ende), geheim.size());
    // The entries are views into `geheim`, which therefore stays unchanged until `neu` is built.
    const std::string_view alles(geheim);
    zeichen.push_back(
        {geheim.substr(ort + 1, name - ort - 1), alles.substr(ort, naechstes - ort), alles.substr(daten + 1, laenge)});
    ort = naechstes;
  }

  const Kodierung alte = kodierung(klar);
  // Only letters that the old encoding names and the new codes do not. With A, B and C in the old
  // one and A wanted, B and C go; a letter D that it never named stays.
  std::set<std::string> weg;
  for (const auto& [_, name] : alte.namen) weg.insert(name);
  for (const auto& [_, name] : codes) weg.erase(name);
  weg.erase(".notdef");                                                      // each font must have it
  // Composed letters name their parts by code, not by name, so one of them is enough to keep all
  // letters.
  if (std::ranges::any_of(zeichen, &Zeichen::zusammengesetzt)) weg.clear();  // of others
  std::erase_if(zeichen, [&](const Zeichen& z) { return weg.contains(z.name); });
  std::ranges::sort(zeichen, {}, &Zeichen::name);

  const size_t nachAnzahl = geheim.find(' ', liste + ANFANG.size());
  if (nachAnzahl > erstes) return {};
  // The number of letters is stated in front of the list and must follow what was dropped.
  std::string neu = geheim.substr(0, liste) + std::string(ANFANG) + std::to_string(zeichen.size()) +
                    geheim.substr(nachAnzahl, erstes - nachAnzahl);
  for (const Zeichen& z : zeichen) neu += z.ganz;
  neu += geheim.substr(ort);
  std::string tafel;
  for (const auto& [code, name] : codes) tafel += "dup " + std::to_string(code) + " /" + name + " put\n";
  klar.replace(alte.von, alte.bis - alte.von, tafel);
  // The lengths are those of the new parts; enciphering keeps the length of `neu`.
  return Type1Datei{klar + verschluesselt(neu, DATEI) + d.daten.substr(d.klar + d.geheim), klar.size(), neu.size()};
}

}  // namespace ostrel
