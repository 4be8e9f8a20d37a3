/*
 * Turns pages into encoded pictures or plain text and cuts a document into lists of page indices.
 * For pictures, seitenZeichnen renders several pages at a time, encodes them in the background and
 * hands them over in the order asked for. For text, fuerTextExport gives flattened bytes that
 * seitenTexte and seitenZaehlen can open, and textZusammensetzen joins the page texts. Page
 * indices count from 0, while names, titles and messages count from 1.
 */
#include "data/export/seiten_ausgabe.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <thread>

#include "data/bilder/jpeg.h"
#include "data/bilder/png.h"
#include "data/dokument/pdf_bearbeitung.h"
#include "data/dokument/seiten_links.h"
#include "data/modell/seiten/druck_seiten.h"
#include "data/pdfium/bildpunkte_aus.h"
#include "data/seiteninhalt/lauf/auf_seite.h"
#include "data/seiteninhalt/text/versteckte_texte.h"
#include "engine/dokument.h"
#include "grund/muster.h"
#include "grund/nebeneinander.h"
#include "grund/text.h"
#include "grund/trennstrich.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

std::vector<int> bereich(int von, int bis) {  // `bis` is excluded
  std::vector<int> aus;
  for (int i = von; i < bis; ++i) aus.push_back(i);
  return aus;
}

std::string spanne(int erste, int letzte) { return tr("S{0}-{1}", {std::to_string(erste), std::to_string(letzte)}); }

}  // namespace

std::string endungVon(BildFormat format) { return format == BildFormat::png ? "png" : "jpg"; }

Bytes bildKodieren(const PdfImage& bild, BildFormat format, int jpegGuete) {
  if (format == BildFormat::png) return pngSchreiben(bildpunkteAus(bild));
  return jpegAusBgra(
      bild.width, bild.height, [&](int y) { return bild.pixels.get() + size_t(y) * bild.stride(); }, jpegGuete);
}

std::string bildName(const std::string& basis, int seite, int seitenzahl, BildFormat format) {
  // Pads to the digits of the page count, at least two, so that names sort like pages: index 6 of
  // 12 pages gives "_S07", of 120 pages "_S007".
  std::string nummer = std::to_string(seite + 1);
  const size_t stellen = std::max<size_t>(2, std::to_string(seitenzahl).size());
  if (nummer.size() < stellen) nummer.insert(0, stellen - nummer.size(), '0');
  return basis + "_S" + nummer + "." + endungVon(format);
}

Aufgabe<> seitenZeichnen(std::shared_ptr<PdfDocument> dokument, BildAuftrag auftrag, SeitenFortschritt fortschritt,
                         std::function<Aufgabe<>(SeitenBild)> fertig) {
  const int anzahl = int(auftrag.seiten.size());
  // Pictures come in any order and leave in theirs; those that wait are few, for nobody runs far ahead.
  std::map<int, SeitenBild> wartend;
  // The running calls of `zeichnen` share these and `wartend` without a lock, so they may only
  // take turns at a `co_await`. `naechstes` is a position in `auftrag.seiten`, not a page index.
  int naechstes = 0, begonnen = 0;
  bool gibtAb = false;
  const auto zeichnen = [&](int i) -> Aufgabe<> {
    if (fortschritt) fortschritt(++begonnen, anzahl);
    const PdfPagePtr seite = dokument->pages().at(size_t(auftrag.seiten[size_t(i)]));
    // At least 1, so that a page without area does not divide by zero. 595 x 842 points at 150 dpi
    // give s = 2.08 and 1240 x 1754 pixels; at 7200 x 7200 points the root wins with 1.08.
    const double punkte = std::max(seite->width() * seite->height(), 1.0);
    const double s = std::min(auftrag.dpi / 72, std::sqrt(auftrag.meistePunkte / punkte));
    SeitenBild b{.seite = auftrag.seiten[size_t(i)],
                 .breite = std::max(int(std::round(seite->width() * s)), 1),
                 .hoehe = std::max(int(std::round(seite->height() * s)), 1)};
    const std::optional<PdfImage> bild = co_await seite->render(
        {.fullWidth = double(b.breite), .fullHeight = double(b.hoehe), .priority = PdfPageRenderPriority::normal});
    if (bild) {
      b.daten = co_await imHintergrund(
          [bild, format = auftrag.format, guete = auftrag.guete] { return bildKodieren(*bild, format, guete); });
    }
    // A page that could not be drawn is entered too, with empty `daten`: without it `naechstes`
    // would stay at its position and nothing after it would be handed over.
    wartend.emplace(i, std::move(b));
    while (!gibtAb && wartend.contains(naechstes)) {
      // `fertig` may suspend, and another page may finish meanwhile. That call sees `gibtAb` and
      // leaves its picture in `wartend`; this loop looks again after each delivery and takes it
      // along.
      gibtAb = true;
      SeitenBild jetzt = std::move(wartend.extract(naechstes++).mapped());
      co_await fertig(std::move(jetzt));
      gibtAb = false;
    }
  };
  co_await nebeneinander(anzahl, int(std::max(2u, std::thread::hardware_concurrency())), zeichnen);
}

Aufgabe<Bytes> fuerTextExport(std::shared_ptr<PdfBearbeitung> dokument, std::string* hinweis) {
  const SeitenStand stand = dokument->stand();
  std::set<int> ohne;
  Bytes pdf =
      co_await dokument->speichernAbgeflacht({.mitSchutz = false, .nichtFlach = [&](int i) { ohne.insert(i); }});
  // Of the pages in `ohne` only those with comments or fields are named, for the others had
  // nothing to lose. `*hinweis` stays as it was when no page is left.
  std::vector<std::string> nummern;
  for (const int i : ohne)
    if (const SeitenEintrag& e = *stand->at(size_t(i)); e.kommentare() > 0 || !e.felder.empty())
      nummern.push_back(std::to_string(i + 1));
  if (hinweis && !nummern.empty())
    *hinweis = tr("Ohne Kommentare und Formularwerte: Seite {0}", {verbunden(nummern, ", ")});
  co_return pdf;
}

Aufgabe<std::vector<std::string>> seitenTexte(Bytes pdf) {
  const std::shared_ptr<PdfDocument> dokument = co_await PdfDocument::openData(pdf);
  std::vector<std::string> aus;
  for (const PdfPagePtr& seite : dokument->pages()) aus.push_back(co_await sichtbarerText(seite));
  co_await dokument->dispose();
  co_return aus;
}

// With the engine's marks for hyphens.
static Aufgabe<std::u16string> rohtext(PdfPagePtr seite) {
  return aufSeiteMitDokument(std::move(seite), [](FPDF_PAGE s, const PdfDocumentUse& nutzung, int index) {
    verstecktesEntfernen(s, nutzung, index);
    return seitentextLesen(s, {}).fullText;
  });
}

Aufgabe<std::string> sichtbarerText(PdfPagePtr seite) { co_return ohneTrennmarken(co_await rohtext(std::move(seite))); }

Aufgabe<std::vector<TextZaehlung>> seitenZaehlen(Bytes pdf) {
  const std::shared_ptr<PdfDocument> dokument = co_await PdfDocument::openData(pdf);
  std::vector<TextZaehlung> aus;
  for (const PdfPagePtr& seite : dokument->pages()) {
    const std::u16string text = co_await rohtext(seite);
    TextZaehlung z = textZaehlen(ohneTrennmarken(text));
    z.zeilen += int(std::ranges::count(text, TRENNMARKE));  // the line that a word goes on in begins without a break
    aus.push_back(z);
  }
  co_await dokument->dispose();
  co_return aus;
}

std::string ohneTrennmarken(std::u16string_view text) {
  // Matches the mark alone, between a letter and a small letter: "Zei" + mark + "tung" becomes
  // "Zeitung". Before a capital, as in "Nord" + mark + "Süd", the mark is left for
  // `mitTrennstrichen`.
  static const Muster worttrennung(std::string("(?<=\\p{L})") + char(TRENNMARKE) + "(?=\\p{Ll})");
  std::u16string aus;
  size_t ab = 0;
  if (text.find(TRENNMARKE) != text.npos) {
    for (const MusterTreffer& t : worttrennung.alle(text)) {
      aus += text.substr(ab, t.von - ab);
      ab = t.bis;
    }
  }
  aus += text.substr(ab);
  return mitTrennstrichen(zuUtf8(aus));
}

std::string textZusammensetzen(const std::vector<std::string>& texte,
                               const std::function<std::string(int nummer)>& ueberschrift) {
  std::vector<std::string> teile;
  for (const std::string& text : texte) {
    // "\r\n" is replaced before "\r"; the other way round it would become two breaks. The heading
    // gets the count of parts so far plus one.
    teile.push_back(ueberschrift(int(teile.size()) + 1) + "\n\n" +
                    getrimmt(ersetzt(ersetzt(text, "\r\n", "\n"), "\r", "\n")) + "\n");
  }
  return verbunden(teile, "\n");
}

// ---------------------------------------------------------------- parts

std::vector<DokumentTeil> teileNachSeiten(int seitenzahl, int jeTeil) {
  // With 0 the loop below would never move on.
  jeTeil = std::max(jeTeil, 1);
  std::vector<DokumentTeil> aus;
  for (int von = 0; von < seitenzahl; von += jeTeil) {
    // Subtracts before it adds, so that a huge `jeTeil` cannot overflow here. 9 pages by 4 give
    // the indices 0-3, 4-7 and 8, called "S1-4", "S5-8" and "S9".
    const int bis = std::min(seitenzahl - von, jeTeil) + von;
    aus.push_back({bereich(von, bis), bis - von == 1 ? "S" + std::to_string(bis) : spanne(von + 1, bis)});
  }
  return aus;
}

std::vector<DokumentTeil> teileNachBereichen(std::string_view text, int seitenzahl) {
  std::vector<DokumentTeil> aus;
  // Spans count from 1 and include their end: 3 to 5 becomes `bereich(2, 5)`, the indices 2, 3 and
  // 4.
  for (const SeitenSpanne& s : seitenSpannenLesen(text, seitenzahl, trSpaeter("Ungültiger Bereich: {0}"),
                                                  trSpaeter("Seiten außerhalb 1 bis {0}: {1}")))
    aus.push_back({bereich(s.von - 1, s.bis), spanne(s.von, s.bis)});
  return aus;
}

std::vector<DokumentTeil> teileNachLesezeichen(const std::vector<Lesezeichen>& lesezeichen, const SeitenListe& seiten) {
  const SeitenOrte orte(seiten);
  // Sorted by page, whatever the order of the bookmarks. Only those of depth 0 with a known place
  // count, and of several on one page the first gives the title.
  std::map<int, std::string> anfaenge;
  for (const Lesezeichen& l : lesezeichen) {
    const std::optional<int> ort = l.tiefe == 0 ? orte.ort(l) : std::nullopt;
    if (ort) anfaenge.try_emplace(*ort, l.titel);
  }
  if (anfaenge.empty()) return {};
  // Takes the pages before the first chapter, and changes nothing when one begins at index 0.
  // Chapters at 2 and 5 of 9 pages give 0-1, 2-4 and 5-8. Added only after the check for none, or
  // there would be a part without any bookmark.
  anfaenge.try_emplace(0, tr("Anfang"));
  std::vector<DokumentTeil> aus;
  for (auto i = anfaenge.begin(); i != anfaenge.end(); ++i) {
    const auto danach = std::next(i);
    aus.push_back({bereich(i->first, danach == anfaenge.end() ? int(seiten.size()) : danach->first), i->second});
  }
  return aus;
}

}  // namespace ostrel
