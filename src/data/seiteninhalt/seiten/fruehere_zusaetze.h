// Headers, page numbers and watermarks that an earlier save has written into the pages.
#pragma once
#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "data/modell/seiten/seiten_zusatz.h"
#include "data/seiteninhalt/lauf/inhalt_lauf.h"
#include "data/seiteninhalt/seiten/besetzte_stellen.h"
#include "grund/aufgabe.h"

namespace ostrel {

constexpr const char* BEIWERK = "/Artifact BMC";  // how they are marked

std::string ohneZahlen(std::string_view text);  // the words of a header, whatever numbers it tells

// The fonts that new texts have brought to the page. Without any, no earlier save has written headers there.
std::vector<PdfWert> neueSchriften(const PdfObjekte& datei, const PdfWert& seite);

struct SichtbareSeite {
  PdfRechteck box{};
  int drehung = 0;
};
SichtbareSeite sichtbar(InhaltLauf& lauf, int index);

// One that the page gets.
struct Zusatzzeile {
  std::string text{};
  ZusatzLage lage = ZusatzLage::untenMitte;
  double groesse = 0, breite = 0;
  std::array<PdfMatrix, 4> orte{};  // where it belongs, and where that would be had the page been turned
  int zeile = 0;                    // others stand there already: so many lines further in
  bool unsichtbar = false;          // it only takes earlier ones away

  PdfMatrix ort(int drehung, int zeile) const;
  PdfMatrix ort() const { return ort(0, zeile); }
  PdfRechteck kasten() const { return kasten(0); }
  PdfRechteck umkreis() const { return kasten(groesse); }  // whatever stands closer is read together with it

 private:
  PdfRechteck kasten(double daneben) const;
};
Zusatzzeile zusatzzeile(const SeitenZusatz& zusatz, std::string text, const SichtbareSeite& seite, double breite);

// Numbers of earlier days would contradict the new ones, or lie below them: where a header said the same but for its
// numbers, it goes, also on pages that were turned since. One that says something else stays, as do the page's own
// words, and the new one stands beside them, a line further in, or further out where text fills the page; only a new
// watermark takes the place of the old one.
void einreihen(InhaltLauf& lauf, int index, std::vector<Zusatzzeile>& neue, BesetzteStellen& stellen);

// Takes headers and page numbers off the only page of the file, which will become a picture: there none could replace
// them. They say what they have said.
struct AbgehobeneZusaetze {
  Bytes pdf{};
  std::vector<SeitenZusatz> zusaetze{};
};
Aufgabe<AbgehobeneZusaetze> zusaetzeAbheben(Bytes pdf);

}  // namespace ostrel
