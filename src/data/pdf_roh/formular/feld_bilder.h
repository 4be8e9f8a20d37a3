// What form fields show: the content streams of their appearances.
#pragma once
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>

#include "data/modell/formular/formular.h"

namespace ostrel {

// A picture that was drawn for a place of another shape keeps its proportions: this much of its space is shown there.
bool gleicheForm(const PdfRechteck& kasten, double breite, double hoehe);  // stretched, it still looks the same
PdfRechteck imVerhaeltnis(const PdfRechteck& kasten, double breiteJeHoehe);

struct FeldBilder {
  const FormFeld& feld;
  double breite, hoehe;

  std::string rahmen() const;  // empty when the field has none
  double rahmenbreite() const;
  std::string kaestchen(bool an) const;
  std::string knopf(bool an) const;  // of a group of radio buttons
  std::string schaltflaeche() const;
  std::string beschriftung() const;
  double schriftgroesse() const;  // of the caption
};

std::string pdfFarbe(uint32_t rgb);                          // "0.2 0.4 0.8"
std::string pdfZahlen(std::initializer_list<double> werte);  // "0.2 17 ": operands, for what follows them
std::string pdfKreis(double x, double y, double r);          // a closed path
char32_t winAnsiUnicode(unsigned char code);                 // 0: the code stands for nothing
std::string winAnsiText(std::string_view utf8);              // a string token for the standard fonts

}  // namespace ostrel
