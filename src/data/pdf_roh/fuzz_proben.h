// What the fuzz targets do with an input. The tests do the same with all inputs that once broke something.
#pragma once
#include <string_view>

#include "data/pdf_roh/pdf_nachtrag.h"
#include "data/pdf_roh/pdf_parser.h"
#include "data/pdf_roh/to_unicode.h"

namespace ostrel {

inline void parserProbe(std::string_view text) {
  try {
    // What was written is read again as the same. (The first reading may hold stray words that look like references.)
    const PdfWert w = PdfWert::aus(pdfWertText(PdfParser(text).wert()));
    if (PdfWert::aus(pdfWertText(w)) != w) __builtin_trap();
  } catch (const PdfFormatFehler&) {
  }
  PdfParser inhalt(text);
  size_t davor = 0;
  for (PdfBefehl b; inhalt.befehl(b);) {
    if (b.bis <= davor || b.bis > text.size() || b.datenBis > text.size()) __builtin_trap();
    davor = b.bis;
  }
}

inline void dateiProbe(std::string_view datei) {
  try {
    PdfRoh roh{Bytes(std::string(datei))};
    for (const int n : roh.nummern()) (void)roh.dekodiert(roh.objekt(n), 1 << 20);
    (void)roh.mitSchluessel("/Type");
    if (!roh.wurzel().istVerweis() || roh.katalog().istNull()) return;
    roh.katalogSetzen("/Probe", PdfWert::verweis(roh.neu(PdfWert::text("Größe"))));
    const size_t seiten = roh.seiten().size();
    for (const Bytes& neu : {roh.schreiben(), roh.schreiben({nullptr, true, true}), roh.nachtragen()}) {
      const PdfDatei wieder(neu);
      if (wieder.wert(wieder.katalog(), "/Probe").text() != "Größe") __builtin_trap();
      if (!roh.datei().beschaedigt() && wieder.seiten().size() != seiten) __builtin_trap();
    }
  } catch (const std::runtime_error&) {
  }
}

inline void cmapProbe(std::string_view text) {
  const std::optional<std::string> neu = cmapReparieren(text);
  if (neu && cmapReparieren(*neu)) __builtin_trap();  // repaired once and for all
}

}  // namespace ostrel
