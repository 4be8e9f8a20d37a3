// The filters of PDF streams that are no picture formats. All output is bounded.
#pragma once
#include <optional>
#include <string>
#include <string_view>

namespace ostrel {

struct PdfGefiltert {
  std::string daten;
  bool ganz = true;     // false: the input is damaged, `daten` is what came before
  bool zuLang = false;  // it would have gone on beyond the limit
};

PdfGefiltert flateLesen(std::string_view daten, size_t grenze);
PdfGefiltert lzwLesen(std::string_view daten, size_t grenze, bool frueh = true);
PdfGefiltert ascii85Lesen(std::string_view daten, size_t grenze);
PdfGefiltert asciiHexLesen(std::string_view daten, size_t grenze);
PdfGefiltert laufLaengenLesen(std::string_view daten, size_t grenze);

struct PdfVorhersage {
  int art = 1, farben = 1, bits = 8, spalten = 1;  // /Predictor /Colors /BitsPerComponent /Columns
};
// Undoes the predictor in place; false when its numbers make no sense.
bool vorhersageLesen(std::string& daten, const PdfVorhersage& v);

std::string flateSchreiben(std::string_view daten, int stufe = 6);

}  // namespace ostrel
