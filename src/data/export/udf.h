// UDF, the document format of the Turkish judiciary: read into blocks, and typeset as a new PDF.
#pragma once
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "data/satz/satz.h"
#include "grund/bytes.h"

namespace ostrel {

struct UdfLauf {
  std::string text;
  double groesse = 12;
  std::string familie = "Times New Roman";
  bool fett = false, kursiv = false, unterstrichen = false;
  uint32_t farbe = 0xFF000000;
  bool operator==(const UdfLauf&) const = default;
};
struct UdfBild {
  Bytes daten;
  std::optional<double> breite{}, hoehe{};
};
struct UdfTabulator {};
using UdfTeil = std::variant<UdfLauf, UdfBild, UdfTabulator>;

struct UdfAbsatz {
  std::vector<UdfTeil> teile{};
  int ausrichtung = 0;  // 1 centre, 2 right, 3 justified
  double einzugLinks = 0, einzugRechts = 0, ersteZeile = 0, abstandOben = 0, abstandUnten = 0;
  std::vector<double> tabs{};

  bool leer() const;  // only white space
};
struct UdfTabelle;
struct UdfUmbruch {};  // of the page
using UdfBlock = std::variant<UdfAbsatz, std::shared_ptr<const UdfTabelle>, UdfUmbruch>;
struct UdfTabelle {
  std::vector<std::vector<std::vector<UdfBlock>>> zeilen{};  // rows, cells, blocks
  bool rahmen = false;
  std::vector<double> breiten{};  // shares; empty: equal ones
};

struct UdfDokument {
  std::vector<UdfBlock> rumpf{}, kopf{}, fuss{};
  satz::Blatt blatt{.links = 42.5, .oben = 42.5, .rechts = 42.5, .unten = 14.2};
  std::string pruefcode{};  // empty: none
};

bool istUdf(std::string_view pfad);
UdfDokument udfLesen(const Bytes& datei);               // throws FormatFehler
Bytes udfZuPdf(const Bytes& datei, std::string titel);  // throws FormatFehler; for background tasks

}  // namespace ostrel
