// Headers, page numbers and watermarks that an earlier save has written into the pages.
#pragma once
#include <array>
#include <string>
#include <vector>

#include "data/modell/seiten/seiten_zusatz.h"
#include "data/seiteninhalt/lauf/inhalt_lauf.h"
#include "grund/aufgabe.h"

namespace ostrel {

constexpr const char* BEIWERK = "/Artifact BMC";  // how they are marked

struct SichtbareSeite {
  PdfRechteck box{};
  int drehung = 0;
};
SichtbareSeite sichtbar(InhaltLauf& lauf, int index);

// One that the page gets, and where it would stand had the page been turned.
struct Zusatzzeile {
  std::string text{};
  ZusatzLage lage = ZusatzLage::untenMitte;
  double groesse = 0, breite = 0;
  std::array<PdfMatrix, 4> orte{};  // first the place where it stands
};
Zusatzzeile zusatzzeile(const SeitenZusatz& zusatz, std::string text, const SichtbareSeite& seite, double breite);

// Nobody could read two headers at one place. As long as they wait for the next save, the new one replaces the old one,
// too; and numbers on pages that were turned or moved since would contradict the new ones.
void fruehereAbloesen(InhaltLauf& lauf, int index, const std::vector<Zusatzzeile>& neue);

// Takes headers and page numbers off the only page of the file, which will become a picture: there none could replace
// them. They say what they have said.
struct AbgehobeneZusaetze {
  Bytes pdf{};
  std::vector<SeitenZusatz> zusaetze{};
};
Aufgabe<AbgehobeneZusaetze> zusaetzeAbheben(Bytes pdf);

}  // namespace ostrel
