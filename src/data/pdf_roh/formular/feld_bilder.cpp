/*
 * Writes PDF content streams as text for the appearances of check boxes, radio buttons and push
 * buttons. The free functions turn numbers, colours, circles and captions into operands, paths and
 * string tokens, and FeldBilder joins these with operators. Its streams name the fonts /ZaDb and
 * /Helv without defining them, so whoever embeds a stream has to supply these resources.
 */
#include "data/pdf_roh/formular/feld_bilder.h"

#include <algorithm>
#include <cmath>

#include "grund/text.h"
#include "grund/zahl.h"

namespace ostrel {

namespace {

// Code page 1252 where it differs from Latin-1; 0: no character.
constexpr char16_t winAnsi80[] =
    u"\u20AC\0\u201A\u0192\u201E\u2026\u2020\u2021\u02C6\u2030\u0160\u2039\u0152\0\u017D\0"
    u"\0\u2018\u2019\u201C\u201D\u2022\u2013\u2014\u02DC\u2122\u0161\u203A\u0153\0\u017E\u0178";

unsigned char winAnsiZeichen(char32_t zeichen) {
  if (zeichen < 0x80 || (zeichen >= 0xA0 && zeichen <= 0xFF)) return static_cast<unsigned char>(zeichen);
  for (int i = 0; i < 32; ++i) {
    if (winAnsi80[i] != 0 && winAnsi80[i] == zeichen) return static_cast<unsigned char>(0x80 + i);
  }
  return '?';
}

}  // namespace

std::string pdfZahlen(std::initializer_list<double> werte) {
  std::string aus;
  for (const double w : werte) aus += zahlText(w, 2) + ' ';
  return aus;
}

std::string pdfFarbe(uint32_t rgb) {
  std::string aus = pdfZahlen({(rgb >> 16 & 255) / 255.0, (rgb >> 8 & 255) / 255.0, (rgb & 255) / 255.0});
  aus.pop_back();
  return aus;
}

std::string pdfKreis(double x, double y, double r) {
  // Distance of the control points from the ends of each quarter, with which four Bézier curves
  // come close to a circle. No painting operator follows the path, so callers add f or S.
  const double k = 0.5523 * r;
  return pdfZahlen({x + r, y}) + "m " + pdfZahlen({x + r, y + k, x + k, y + r, x, y + r}) + "c " +
         pdfZahlen({x - k, y + r, x - r, y + k, x - r, y}) + "c " + pdfZahlen({x - r, y - k, x - k, y - r, x, y - r}) +
         "c " + pdfZahlen({x + k, y - r, x + r, y - k, x + r, y}) + "c h";
}

char32_t winAnsiUnicode(unsigned char code) { return code >= 0x80 && code < 0xA0 ? winAnsi80[code - 0x80] : code; }

std::string winAnsiText(std::string_view utf8) {
  std::string aus = "(";
  for (const char32_t zeichen : zuUtf32(utf8)) {
    const unsigned char b = winAnsiZeichen(zeichen);
    if (b < 32 || b > 126) {
      aus += '\\';
      // Three octal digits, so that a digit after them is not read as part of the code: the euro
      // sign, 0x80, becomes \200.
      for (const int stelle : {6, 3, 0}) aus += char('0' + (b >> stelle & 7));
      continue;
    }
    if (b == '(' || b == ')' || b == '\\') aus += '\\';
    aus += char(b);
  }
  return aus + ')';
}

bool gleicheForm(const PdfRechteck& kasten, double breite, double hoehe) {
  // Compares the two ratios without a division; a zero size gives false. For a box of 100 by 50,
  // 200 by 105 passes (500 < 1000), 200 by 110 does not.
  return std::fabs(breite * kasten.hoehe() - hoehe * kasten.breite()) < 0.1 * breite * kasten.hoehe();
}

PdfRechteck imVerhaeltnis(const PdfRechteck& kasten, double breiteJeHoehe) {
  // The smallest rectangle of this ratio that covers the box: 100 by 50 becomes 200 by 50 for
  // ratio 4 and 100 by 100 for ratio 1.
  const double breite = std::max(kasten.breite(), kasten.hoehe() * breiteJeHoehe), hoehe = breite / breiteJeHoehe;
  const PdfPunkt m = kasten.mitte();
  return {m.x - breite / 2, m.y - hoehe / 2, m.x + breite / 2, m.y + hoehe / 2};
}

double FeldBilder::rahmenbreite() const { return std::clamp(feld.rahmenbreite, 0.25, 6.0); }

std::string FeldBilder::rahmen() const {
  if (feld.rahmenart == "ohne") return {};
  const double w = rahmenbreite();
  // A stroke lies half on each side of its path, so the path is moved in by w / 2 to keep the line
  // inside the field.
  return (feld.rahmenfarbe ? pdfFarbe(*feld.rahmenfarbe) : "0.45 0.45 0.45") + " RG " + pdfZahlen({w}) + "w " +
         (feld.rahmenart == "gestrichelt" ? "[3] 0 d " : "") + pdfZahlen({w / 2, w / 2, breite - w, hoehe - w}) +
         "re S";
}

std::string FeldBilder::kaestchen(bool an) const {
  const std::string grund = "1 1 1 rg 0 0 " + pdfZahlen({breite, hoehe}) + "re f " + rahmen();
  if (!an) return grund;
  // "4" is the tick of ZapfDingbats.
  return grund + " q BT 0 g /ZaDb " + pdfZahlen({0.8 * hoehe}) + "Tf " + pdfZahlen({0.15 * breite, 0.2 * hoehe}) +
         "Td (4) Tj ET Q";
}

std::string FeldBilder::knopf(bool an) const {
  const double d = std::min(breite, hoehe);
  const std::string kreis = pdfKreis(breite / 2, hoehe / 2, d / 2 - 0.5);
  const std::string ring = "1 1 1 rg " + kreis + " f 0.45 0.45 0.45 RG 0.75 w " + kreis + " S";
  return an ? ring + " 0 g " + pdfKreis(breite / 2, hoehe / 2, d / 2 * 0.45) + " f" : ring;
}

std::string FeldBilder::beschriftung() const { return feld.beschriftung.empty() ? "OK" : feld.beschriftung; }

double FeldBilder::schriftgroesse() const {
  return feld.schriftgroesse > 0 ? feld.schriftgroesse : std::min(0.55 * hoehe, 12.0);
}

std::string FeldBilder::schaltflaeche() const {
  const double s = schriftgroesse();
  // Takes half the font size as the width of a letter: "OK" at 12 in a width of 100 starts at (100
  // - 12) / 2 = 44. A caption that is too long starts at 2 and runs out on the right.
  const double x = std::max(2.0, (breite - double(utf16Laenge(beschriftung())) * s * 0.5) / 2);
  return "0.85 0.85 0.85 rg 0 0 " + pdfZahlen({breite, hoehe}) + "re f " + rahmen() + " /Tx BMC BT 0 g /Helv " +
         pdfZahlen({s}) + "Tf " + pdfZahlen({x, (hoehe - s * 0.7) / 2}) + "Td " + winAnsiText(beschriftung()) +
         " Tj ET EMC";
}

}  // namespace ostrel
