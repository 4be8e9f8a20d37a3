// What the fuzz targets do with an input. The tests do the same with all inputs that once broke something.
#pragma once
#include <string_view>

#include "data/pdf_roh/datei/pdf_parser.h"
#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdf_roh/inhalt/inhalt_umbau.h"
#include "data/pdf_roh/inhalt/to_unicode.h"

namespace ostrel {

inline void parserProbe(std::string_view text) {
  try {
    // What was written is read again as the same. (The first reading may hold stray words that look like references.)
    const PdfWert w = PdfWert::aus(pdfWertText(PdfParser(text).wert()));
    if (PdfWert::aus(pdfWertText(w)) != w) __builtin_trap();
  } catch (const PdfFormatFehler&) {
  }
  // What may be copied is what the parser reads, entry by entry.
  if (std::vector<PdfStueck> stuecke; PdfParser(text).stuecke(stuecke)) {
    std::vector<PdfWert::Eintrag> eintraege;
    for (const PdfStueck& s : stuecke) eintraege.emplace_back(PdfWert::aus(s.schluessel).name(), PdfWert::aus(s.wert));
    std::erase_if(eintraege, [](const auto& e) { return e.second.istNull(); });
    if (PdfWert::dict(std::move(eintraege)) != PdfWert::aus(text)) __builtin_trap();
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

// The content of a page, which also paints itself as a form. Taking all objects out must leave none.
inline void inhaltProbe(std::string_view text) {
  PdfRoh roh(
      Bytes(std::string("%PDF-1.7\n1 0 obj\n<< /Type /Catalog /Pages 2 0 R >>\nendobj\n2 0 obj\n<< >>\nendobj\n"
                        "trailer\n<< /Size 3 /Root 1 0 R >>\n%%EOF\n")));
  const auto strom = [&](const char* dict) {
    return PdfWert::verweis(roh.neu(PdfWert::strom(PdfWert::aus(dict), Bytes(std::string(text)))));
  };
  PdfWert ressourcen = PdfWert::aus(
      "<< /Font << /F1 << /Subtype /Type1 /BaseFont /Helvetica /FirstChar 65 /Widths [500 600 700] >> /F2 << /Subtype "
      "/Type0 /Encoding /Identity-V /DescendantFonts [<< /DW 500 >>] >> >> /Shading << /S << /ShadingType 2 >> >> "
      "/ExtGState << /G << /LW 3 /LC 1 >> >> /Properties << /P << /ActualText (x) >> >> >>");
  ressourcen.setzen("/XObject", PdfWert::dict({{"/Fm", strom("<< /Subtype /Form /BBox [0 0 100 100] >>")},
                                               {"/Im", strom("<< /Subtype /Image /Width 1 /Height 1 >>")}}));
  PdfWert seite = PdfWert::dict({{"/Resources", ressourcen}, {"/Contents", strom("<< >>")}});
  InhaltSchriften schriften;
  const auto inhalt = seiteninhaltLesen(roh, seite, schriften);
  InhaltUmbau umbau;
  const int anzahl = int(inhalt->objekte.size());
  for (int i = 0; i < anzahl; ++i) umbau.weg.insert(i);
  for (int i = 0; i < anzahl && i < 8; ++i) umbau.stuecke[i * anzahl / 8].push_back("");
  seite.setzen("/Contents", PdfWert::strom(PdfWert::dict(), Bytes(umgebaut(*inhalt, umbau))));
  const auto danach = seiteninhaltLesen(roh, seite, schriften);
  if (!danach->objekte.empty() || (anzahl > 0 && !danach->befund.ueberzaehligeQ.empty())) __builtin_trap();
  for (int i = 0; i < anzahl && i < 8; ++i) (void)stueck(*inhalt, inhalt->objekte[size_t(i)]);
}

}  // namespace ostrel
