// leseprobe FILE [--pdfium]: what people find on each page of a PDF file, pages ended by a form feed: once as it stands
// there, and behind a line with "~" with divided words whole. --pdfium: as the engine alone reads it.
// leseprobe FILE --ziehen: reads lines of "page x1 y1 x2 y2" (points from the upper left) and tells what dragging the
// mouse from one place to the other selects.
// leseprobe FILE --muster: what the patterns for redaction find, each with its page and its line.
// leseprobe FILE --schwaerzen WORD TARGET: the file without this word, and the pages that have something like it.
// leseprobe.py judges all of them.
// leseprobe FILE --tabellen TARGET: TARGET.txt, as it is copied, TARGET.xlsx and TARGET.docx; for tabellenprobe.py.
// leseprobe FILE --texte: the texts that open to be edited, a line each; for listenprobe.py.
// leseprobe FILE --felder: what would be recognised as a form field: page, kind, frame, name.
// leseprobe FILE --vergleich OTHER TARGET: how many pixels of each page only one of the two files shows.
#include <cstdio>
#include <cstring>
#include <iostream>

#include "betrachter/textauswahl.h"
#include "data/dokument/pdf_bearbeitung.h"
#include "data/dokument/schwaerz_muster.h"
#include "data/export/excel_export.h"
#include "data/export/pdf_vergleich.h"
#include "data/export/word_export.h"
#include "data/seiteninhalt/felder/felder_erkennen.h"
#include "data/seiteninhalt/text/seitentexte_lesen.h"
#include "engine/dokument.h"
#include "engine/pdfium_griffe.h"
#include "engine/tabellenraster.h"
#include "grund/abbild.h"
#include "grund/datei.h"
#include "grund/lesetext.h"
#include "grund/text.h"
#include "l10n/sprache.h"

using namespace ostrel;

namespace {

Aufgabe<> schreiben(std::string pfad, bool nurPdfium) {
  const auto dokument = co_await PdfDocument::openData(co_await DateiAbbild::lesen(pfad));
  for (const PdfPagePtr& seite : dokument->pages()) {
    std::shared_ptr<const PdfPageText> text;
    if (nurPdfium)
      text =
          seitentextAufbauen(co_await dokument->useNativeDocumentHandle([i = seite->pageNumber() - 1](FPDF_DOCUMENT d) {
            const SeitenGriff s(FPDF_LoadPage(d, i));
            return seitentextLesen(s.get(), {});
          }),
                             1);
    else
      text = co_await seite->loadStructuredText();
    std::printf("%s\n~\n%s\f", zuUtf8(text->fullText).c_str(),
                zuUtf8(lesetext(text->fullText, Zeilenende::getrennt).text).c_str());
  }
}

Aufgabe<> ziehen(std::string pfad) {
  const auto dokument = co_await PdfDocument::openData(co_await DateiAbbild::lesen(pfad));
  int nummer = 0, davor = 0;
  PdfPunkt a, b;
  std::shared_ptr<const TextKarte> karte;
  while (std::cin >> nummer >> a.x >> a.y >> b.x >> b.y) {
    const PdfPagePtr seite = dokument->pages().at(size_t(nummer - 1));
    if (nummer != std::exchange(davor, nummer))
      karte = std::make_shared<const TextKarte>(co_await seite->loadStructuredText());
    const auto ort = [&](PdfPunkt p) {
      return karte->stelleBei(rotateReverse({p.x, seite->height() - p.y}, int(seite->rotation()), *seite));
    };
    const auto [von, bis] = std::minmax(ort(a), ort(b));
    std::string text = zuUtf8(std::u16string_view(karte->text->fullText).substr(size_t(von), size_t(bis - von)));
    for (char& c : text)
      if (c == '\n') c = '|';
    std::puts(text.c_str());
  }
}

Aufgabe<> muster(std::string pfad) {
  const std::pair<const char*, SchwaerzMuster> ARTEN[] = {{"mail", SchwaerzMuster::email},
                                                          {"phone", SchwaerzMuster::telefon},
                                                          {"iban", SchwaerzMuster::iban},
                                                          {"card", SchwaerzMuster::kreditkarte},
                                                          {"date", SchwaerzMuster::datum}};
  const auto dokument = co_await PdfDocument::openData(co_await DateiAbbild::lesen(pfad));
  for (const auto& [name, art] : ARTEN)
    for (const auto& [seite, flaechen] : (co_await musterSuchen(dokument->pages(), {.muster = {art}})).flaechen) {
      const auto text = co_await dokument->pages()[size_t(seite)]->loadStructuredText();
      for (const PdfRechteck& r : flaechen) {
        std::u16string hier, zeile;
        bool getroffen = false;
        for (size_t i = 0; i <= text->fullText.size(); ++i) {
          if (i == text->fullText.size() || text->fullText[i] == u'\n') {
            if (getroffen) break;
            zeile.clear();
            continue;
          }
          zeile += text->fullText[i];
          if (text->tinte[i].leer() || !r.enthaelt(text->tinte[i].mitte())) continue;
          hier += text->fullText[i];
          getroffen = true;
        }
        std::printf("%s\t%d\t%s\t%s\n", name, seite + 1, zuUtf8(hier).c_str(), zuUtf8(zeile).c_str());
      }
    }
}

Aufgabe<> schwaerzen(std::string pfad, std::string wort, std::string ziel) {
  const auto b = co_await PdfBearbeitung::oeffnen(co_await DateiAbbild::lesen(pfad), "probe.pdf");
  const MusterFunde funde = co_await musterSuchen(b->seiten(), {.begriff = wort});
  for (const int seite : co_await mitAnderenAkzenten(b->seiten(), wort, funde.flaechen)) std::printf("%d\n", seite + 1);
  for (const auto& [seite, flaechen] : funde.flaechen)
    for (const PdfRechteck& r : flaechen) {
      const auto ecken = r.ecken();
      b->anmerkungHinzufuegen(
          seite, neueAnmerkung({.art = AnmerkungsArt::schwaerzung, .punkte = {ecken.begin(), ecken.end()}}));
    }
  co_await b->schwaerzenAnwenden(false, "schwarz", 0xFF000000, "");
  dateiSicherErsetzen(ziel, co_await b->unverschluesselt());
}

Aufgabe<> tabellen(std::string pfad, std::string ziel) {
  const Bytes pdf = co_await DateiAbbild::lesen(pfad);
  const auto dokument = co_await PdfDocument::openData(pdf);
  std::string kopiert;
  for (const PdfPagePtr& seite : dokument->pages())
    kopiert += zuUtf8(mitTabulatoren(*co_await seite->loadStructuredText())) + "\f";
  dateiSicherErsetzen(ziel + ".txt", Bytes(kopiert));
  dateiSicherErsetzen(ziel + ".xlsx", co_await pdfAlsExcel(pdf));
  dateiSicherErsetzen(ziel + ".docx", (co_await pdfAlsWord(pdf, "")).daten);
}

Aufgabe<> texte(std::string pfad) {
  const auto dokument = co_await PdfDocument::openData(co_await DateiAbbild::lesen(pfad));
  for (const PdfPagePtr& seite : dokument->pages())
    for (const TextObjektInfo& t : co_await textObjekteLesen(seite))
      std::puts(ersetzt(t.bearbeitungsText(), "\n", " ").c_str());
}

Aufgabe<> felder(std::string pfad) {
  const auto dokument = co_await PdfDocument::openData(co_await DateiAbbild::lesen(pfad));
  for (const PdfPagePtr& seite : dokument->pages())
    for (const FormFeldPtr& f : co_await formularErkennen(seite)) {
      const PdfRechteck& r = f->rechteck;
      std::printf("%d\t%s\t%.0f %.0f %.0f %.0f\t%s\n", seite->pageNumber(), tr(bezeichnungVon(f->typ)).c_str(), r.links,
                  r.unten, r.rechts, r.oben, f->name.c_str());
    }
}

Aufgabe<> vergleich(std::string pfad, std::string andere, std::string ziel) {
  const PdfVergleich v = co_await pdfsVergleichen({co_await DateiAbbild::lesen(pfad), pfad},
                                                  {co_await DateiAbbild::lesen(andere), andere});
  for (const SeitenUnterschied& u : v.unterschiede)
    std::printf("%d\t%lld\t%lld\n", u.seite, static_cast<long long>(u.entfernt), static_cast<long long>(u.hinzu));
  dateiSicherErsetzen(ziel, v.pdf);
}

}  // namespace

int main(int anzahl, char** argumente) {
  if (anzahl < 2) return 2;
  const std::string was = anzahl > 2 ? argumente[2] : "";
  try {
    abwarten(was == "--schwaerzen" && anzahl > 4  ? schwaerzen(argumente[1], argumente[3], argumente[4])
             : was == "--vergleich" && anzahl > 4 ? vergleich(argumente[1], argumente[3], argumente[4])
             : was == "--tabellen" && anzahl > 3  ? tabellen(argumente[1], argumente[3])
             : was == "--muster"                  ? muster(argumente[1])
             : was == "--texte"                   ? texte(argumente[1])
             : was == "--felder"                  ? felder(argumente[1])
             : was == "--ziehen"                  ? ziehen(argumente[1])
                                                  : schreiben(argumente[1], was == "--pdfium"));
  } catch (const std::exception& e) {
    std::fprintf(stderr, "%s\n", e.what());
    return 1;
  }
}
