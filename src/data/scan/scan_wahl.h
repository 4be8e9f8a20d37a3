// What people choose for a scan, and how it is remembered.
#pragma once
#include <array>
#include <string>
#include <string_view>

#include "grund/aufzaehlung.h"
#include "grund/papier.h"
#include "l10n/sprache.h"

namespace ostrel {

// Declared only, as a reference is all that this header needs.
struct ScannerFaehigkeiten;

// The PDF column holds the word that scanners use.
enum class ScanQuelle { glas, einzug, duplex };
// Chosen by the type of the argument; its value does not matter. The rows must stand in the order
// of the members. Feeder and duplex share one word, so that word alone does not tell them apart.
constexpr std::array<MitgliedTexte, 3> texte(ScanQuelle) {
  return {{{"glas", "Platen", trSpaeter("Glas")},
           {"einzug", "Feeder", trSpaeter("Einzug")},
           {"duplex", "Feeder", trSpaeter("Einzug beidseitig")}}};
}
enum class ScanFarbe { farbe, grau, schwarzweiss };
constexpr std::array<MitgliedTexte, 3> texte(ScanFarbe) {
  return {{{"farbe", "RGB24", trSpaeter("Farbe")},
           {"grau", "Grayscale8", trSpaeter("Grau")},
           {"schwarzweiss", "BlackAndWhite1", trSpaeter("S/W")}}};
}
enum class ScanZweck { dokument, textGrafik, foto };
constexpr std::array<MitgliedTexte, 3> texte(ScanZweck) {
  return {{{"dokument", "Document", trSpaeter("Dokument")},
           {"textGrafik", "TextAndGraphic", trSpaeter("Text und Grafik")},
           {"foto", "Photo", trSpaeter("Foto")}}};
}
enum class ScanFormat { a4, a5, letter, legal, maximal };
// No words for scanners here: `massVon` turns the format into a size.
constexpr std::array<MitgliedTexte, 5> texte(ScanFormat) {
  return {{{"a4", "", "A4"},
           {"a5", "", "A5"},
           {"letter", "", "Letter"},
           {"legal", "", "Legal"},
           {"maximal", "", trSpaeter("Ganze Scanfläche")}}};
}
struct ScanMass {  // 1/300 inch
  int breite = 0, hoehe = 0;
};
// Finds the paper by its label, so a label here must match the one in the list of papers. A4 with
// 210 x 297 mm gives 2480 x 3508, rounded to the nearest. A label that is no paper gives 0 x 0.
constexpr ScanMass massVon(ScanFormat f) {
  const Papierformat* p = papierformat(texte(f)[size_t(f)].bezeichnung);
  const auto einheiten = [](double mm) { return int(mm * PUNKTE_JE_MM * 300 / 72 + 0.5); };
  return p ? ScanMass{einheiten(p->breite), einheiten(p->hoehe)} : ScanMass{};
}

// The defaults are also what `ausJson` falls back to. A new member needs its line in `alsJson` and
// in `ausJson`, or it is forgotten between two runs.
struct ScanWahl {
  ScanQuelle quelle = ScanQuelle::glas;
  ScanFarbe farbe = ScanFarbe::farbe;
  int dpi = 300;
  ScanFormat format = ScanFormat::a4;
  ScanZweck zweck = ScanZweck::dokument;
  bool manuellBeidseitig = false;  // the fronts first, then the turned stack
  bool leereEntfernen = false, geradeRichten = false;
  bool texterkennung = true;

  std::string alsJson() const;
  static ScanWahl ausJson(std::string_view json);           // what is missing or damaged has its default
  ScanWahl fuer(const ScannerFaehigkeiten& scanner) const;  // what this scanner can do
  bool operator==(const ScanWahl&) const = default;
};

}  // namespace ostrel
