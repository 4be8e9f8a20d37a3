/*
 * Opens a PDF as up to two documents, the whole one and one without what was painted into it, and
 * reads its pages for other formats. `schichten` picks the page to read: the whole one as it is,
 * or the printed one, with the typed texts beside it where there are some. `zeilen` and `text`
 * build on that choice and merge the typed texts back in, each in its own way, while `gesehenes`
 * reads the whole page directly. A copy comes from `oeffnen`, is read as often as needed, and ends
 * with `schliessen`.
 */
#include "data/export/textkopie.h"

#include <ranges>

#include "data/export/word_export.h"
#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdf_roh/inhalt/to_unicode.h"
#include "data/seiteninhalt/lauf/auf_seite.h"
#include "data/seiteninhalt/seiten/flach.h"
#include "data/seiteninhalt/text/verdeckt.h"
#include "data/seiteninhalt/text/versteckte_texte.h"
#include "engine/dateitabellen.h"
#include "engine/dokument.h"
#include "engine/pdfium_griffe.h"
#include "engine/textlesung.h"
#include "engine/zellenfolge.h"

namespace ostrel {
namespace {

PdfPageRawText lesen(FPDF_PAGE seite, const PdfDocumentUse& nutzung, int index) {
  return seitentextLesen(seite, {}, nutzung.native.get(), index, ungesehene(seite, nutzung, index));
}

struct Gezeichnetes {
  std::vector<Linienfeld> felder{};
  std::vector<PdfRechteck> kaesten{};  // to tick
};

// Empty lists stand for a page without a reader, with too much text, or with letters that cannot
// be read; callers go on with no fields and no boxes.
Gezeichnetes gezeichnetes(FPDF_PAGE seite, const PdfDocumentUse& nutzung, int index) {
  const auto leser = Buchstabenleser::von(*nutzung.native);
  if (!leser || leser->zuVielText(index)) return {};
  const TextseitenGriff text(FPDFText_LoadPage(seite));
  const auto buchstaben = leser->lesen(seite, text.get(), index);
  if (!buchstaben) return {};
  const auto inhalt = leser->inhalt(index);
  return {linienfelder(*inhalt, *buchstaben), ankreuzkaesten(*inhalt)};
}

// What is painted into a page comes last, as a form.
bool kannGemaltesHaben(FPDF_PAGE seite) {
  const int anzahl = FPDFPage_CountObjects(seite);
  // The count is checked first, as an empty page would otherwise be asked for object -1.
  return anzahl > 0 && FPDFPageObj_GetType(FPDFPage_GetObject(seite, anzahl - 1)) == FPDF_PAGEOBJ_FORM;
}

}  // namespace

Aufgabe<std::vector<PdfRechteck>> gezeichneteKaestchen(PdfPagePtr seite) {
  co_return (co_await aufSeiteMitDokument(std::move(seite), gezeichnetes)).kaesten;
}

Aufgabe<Textkopie> Textkopie::oeffnen(Bytes pdf) {
  Textkopie aus;
  // Printed to a file once more, "flach" would read "昀氀ach".
  pdf = co_await imHintergrund([&] {
    PdfRoh roh(pdf);
    toUnicodeReparieren(roh);
    return roh.geaendert() ? roh.nachtragen() : pdf;
  });
  aus._ganz = co_await PdfDocument::openData(pdf);
  const Bytes gedruckt = co_await imHintergrund([&] { return ohneGemaltes(pdf); });
  // An empty result leaves `_gedruckt` null, and `schichten` then returns the whole page each
  // time.
  if (!gedruckt.empty()) aus._gedruckt = co_await PdfDocument::openData(gedruckt);
  co_return aus;
}

// `_ganz` is used unchecked, so this needs a copy that `oeffnen` has filled; only `_gedruckt` may
// be null.
Aufgabe<> Textkopie::schliessen() {
  if (_gedruckt) co_await _gedruckt->dispose();
  co_await _ganz->dispose();
}

const std::vector<PdfPagePtr>& Textkopie::seiten() const { return _ganz->pages(); }

Aufgabe<Textkopie::Schichten> Textkopie::schichten(size_t seite) const {
  const PdfPagePtr ganz = _ganz->pages().at(seite);
  // The cheap look at the last object spares most of the work below for pages that cannot have
  // anything painted in.
  if (!_gedruckt || !co_await aufSeite(ganz, kannGemaltesHaben)) co_return Schichten{ganz};
  const auto gemalte = co_await aufSeiteMitDokument(ganz, [](FPDF_PAGE s, const PdfDocumentUse& nutzung, int index) {
    return gemalteTexteLesen(s, *nutzung.native, index, ungesehene(s, nutzung, index));
  });
  const PdfPagePtr gedruckt = _gedruckt->pages().at(seite);
  // The page is taken by value because this is a coroutine: its frame keeps the page until the
  // reading is done.
  const auto text = [](PdfPagePtr s) -> Aufgabe<std::u16string> {
    co_return (co_await aufSeiteMitDokument(std::move(s), lesen)).fullText;
  };
  // Some scripts cannot be told apart; marks and drawings alone only stand in the way.
  if (gemalte.empty() && co_await text(ganz) != co_await text(gedruckt)) co_return Schichten{ganz};
  if (gemalte.empty()) co_return Schichten{gedruckt};
  const Gezeichnetes formular = co_await aufSeiteMitDokument(gedruckt, gezeichnetes);
  const PdfPageRawText gelesen = co_await aufSeiteMitDokument(gedruckt, lesen);
  // Boxes come from two sources, those printed as letters and those drawn as lines; typed marks
  // are matched against both.
  std::vector<PdfRechteck> kaesten = gedruckteKaestchen(gelesen);
  kaesten.insert(kaesten.end(), formular.kaesten.begin(), formular.kaesten.end());
  GetippteTexte getippt = getippteTexte(gemalte, kaesten);
  if (!getippt.empty()) {
    kaestenMerken(getippt, formular.kaesten);
    haengendeHeben(getippt, formular.felder, gelesen);
    zellenMerken(getippt, formular.felder);
  }
  co_return Schichten{gedruckt, std::move(getippt)};
}

Aufgabe<SichtbareZeilen> Textkopie::zeilen(size_t seite) const {
  Schichten s = co_await schichten(seite);
  SichtbareZeilen aus = co_await sichtbareZeilen(s.seite, std::move(s.getippt));
  // If the layers hold the whole page itself, its pictures are counted already. The printed page
  // lacks the painted ones, so they are added from the whole page.
  if (s.seite == seiten().at(seite)) co_return aus;
  // Pictures that were placed on the page count, too.
  const Bilddeckung bilder = co_await bilddeckung(seiten().at(seite));
  aus.scan |= bilder.scan;
  aus.bilder |= bilder.bilder;
  co_return aus;
}

// No coroutine itself, so a page number out of range throws at the call and not when the task is
// awaited.
Aufgabe<PdfPageRawText> Textkopie::gesehenes(size_t seite) const {
  return aufSeiteMitDokument(seiten().at(seite), [](FPDF_PAGE s, const PdfDocumentUse& nutzung, int index) {
    auto ohne = ungesehene(s, nutzung, index);
    for (int i = 0, n = FPDFPage_CountObjects(s); i < n; ++i)
      if (const FPDF_PAGEOBJECT o = FPDFPage_GetObject(s, i); unsichtbarerText(o)) ohne.insert(o);
    return seitentextLesen(s, {}, nutzung.native.get(), index, ohne);
  });
}

// Amounts stand beside what they are for, wherever the file has them.
Aufgabe<std::u16string> Textkopie::text(size_t seite) const {
  Schichten s = co_await schichten(seite);
  PdfPageRawText roh = co_await aufSeiteMitDokument(s.seite, lesen);
  // Capturing by reference works since `s` and `roh` live in this coroutine's frame until the
  // background work has ended. `mitGetipptem` comes last: it needs the typed texts together with
  // those that `ausgefuelltes` adds and the ticks. Without cells the rows are put in order if
  // possible, else `roh` is taken as it is.
  co_return co_await imHintergrund([&] {
    zuBeschriftungen(s.getippt, roh);
    std::ranges::move(ausgefuelltes(roh), std::back_inserter(s.getippt));
    ankreuzen(roh, s.getippt);
    return mitGetipptem(roh.zellen.empty() ? reihenOrdnen(roh).value_or(roh) : reihenInEinerZeile(roh), s.getippt);
  });
}

}  // namespace ostrel
