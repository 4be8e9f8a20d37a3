/*
 * Finds the places in a document's pages that are to be covered and turns them into rectangles.
 * musterSuchen takes the pages in order and keeps the one before, since a hit may be divided
 * between two pages or between lines of a table cell. Hits are half-open ranges of letters; the
 * full text, the text with columns, `tinte` and `charRects` share one index, so a range fits them
 * all. textFlaechen makes areas from a range, and wieGerahmt first draws in letters that their
 * frame cuts off. Other functions name the pages whose text can't be relied on: pictures, drawn
 * letters, unknown letters, recognised text.
 */
#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "data/dokument/nummernname.h"
#include "data/dokument/schwaerz_muster.h"
#include "data/modell/text/text_einrasten.h"
#include "data/pdf_roh/datei/pdf_datei.h"
#include "data/pdfium/arbeit.h"
#include "data/pdfium/rechteck.h"
#include "data/pdfium/rohe_seite.h"
#include "data/seiteninhalt/farben/bild_ausschnitt.h"
#include "data/seiteninhalt/lauf/auf_seite.h"
#include "data/seiteninhalt/seiten/seitenbild.h"
#include "engine/standardbreiten.h"
#include "engine/textlesung.h"
#include "engine/zellentext.h"
#include "grund/schreibweisen.h"
#include "grund/seitenwechsel.h"
#include "grund/text.h"

namespace ostrel {
namespace {

using Stellen = std::vector<TextStelle>;

// Around the middles of the letters that stand in this line.
PdfRechteck mitten(const PdfRechteck& zeile, const PdfPageText& text, const TextStelle& s) {
  // Starts inside out, with left and right as well as top and bottom exchanged. If no letter's
  // middle lies in the line it stays so, and then has no effect in the minima and maxima of
  // mitRand.
  PdfRechteck aus{zeile.rechts, zeile.oben, zeile.links, zeile.unten};
  for (size_t i = s.von; i < s.bis; ++i) {
    const PdfPunkt m = text.tinte[i].mitte();
    if (text.tinte[i].leer() || !zeile.enthaelt(m)) continue;
    aus = {std::min(aus.links, m.x), std::min(aus.unten, m.y), std::max(aus.rechts, m.x), std::max(aus.oben, m.y)};
  }
  return aus;
}

// A little larger on every side, as far as no other letter stands there: on scans more, for the text lies near the
// picture's letters only.
PdfRechteck mitRand(const PdfRechteck& r, const PdfPageText& text, const TextStelle& s) {
  PdfRechteck aus = r.erweitert(text.erkannt ? std::max(1.0, 0.25 * std::min(r.breite(), r.hoehe())) : 1);
  // These middles are the limit for all cuts below: however far a neighbour reaches in, the area
  // still holds the middle of every letter of its own.
  const PdfRechteck innen = mitten(r, text, s);
  // A comma may stand below the arm of an "r" or reach down between the dots of an "Ö"; on scans the boxes of words
  // reach over the blanks between them.
  const double arm = (text.erkannt ? -0.12 : UEBERSTAND) * std::min(r.breite(), r.hoehe()), hoch = std::max(arm, 0.0);
  // Each neighbour is taken for one side only, and left and right come first: one that stands
  // above and to the right cuts only the right side. One whose middle lies within `r` cuts
  // nothing, for no side could give way to it.
  for (size_t i = 0; i < text.tinte.size(); ++i) {
    const PdfRechteck& nachbar = text.tinte[i];
    if ((i >= s.von && i < s.bis) || nachbar.leer() || text.fullText[i] <= ' ' || !nachbar.schneidet(aus)) continue;
    const PdfPunkt mitte = nachbar.mitte();
    if (mitte.x > r.rechts)
      aus.rechts = std::min(aus.rechts, std::max({r.rechts - arm, innen.rechts, nachbar.links}));
    else if (mitte.x < r.links)
      aus.links = std::max(aus.links, std::min({r.links + arm, innen.links, nachbar.rechts}));
    else if (mitte.y > r.oben)
      aus.oben = std::min(aus.oben, std::max({r.oben - hoch, innen.oben, nachbar.unten}));
    else if (mitte.y < r.unten)
      aus.unten = std::max(aus.unten, std::min({r.unten + hoch, innen.unten, nachbar.oben}));
  }
  return aus;
}

// Text recognition writes short letters smaller in places: each is as high as those beside it, but not as the whole
// line, for that of a scan that lies askew reaches into its neighbours.
std::vector<PdfRechteck> wieDaneben(const PdfPageText& text, const TextStelle& s) {
  // For a letter 10 high, neighbours count up to 40 to the left and right of its middle.
  constexpr double WEIT = 4;  // heights
  // These boxes stay for letters without ink and for vertical text, where the height of the
  // neighbours says nothing about the line.
  std::vector<PdfRechteck> aus(text.charRects.begin() + long(s.von), text.charRects.begin() + long(s.bis));
  for (size_t i = s.von; i < s.bis; ++i) {
    const PdfRechteck& hier = text.tinte[i];
    const PdfTextDirection richtung = text.getFragmentForTextIndex(int(i))->direction;
    if (hier.leer() || richtung == PdfTextDirection::vrtl || richtung == PdfTextDirection::hinauf) continue;
    PdfRechteck r = hier;
    // Says whether to go on in this direction. A blank lends no height but doesn't end the walk,
    // so short words beside each other help one another; a line break or too great a distance ends
    // it.
    const auto dazu = [&](size_t k) {
      const PdfRechteck& n = text.tinte[k];
      if (text.fullText[k] == u'\n' || std::fabs(n.mitte().x - hier.mitte().x) > WEIT * hier.hoehe()) return false;
      if (!n.leer() && text.fullText[k] != u' ')
        r.unten = std::min(r.unten, n.unten), r.oben = std::max(r.oben, n.oben);
      return true;
    };
    for (size_t k = i; k > 0 && dazu(k - 1);) --k;
    for (size_t k = i + 1; k < text.tinte.size() && dazu(k);) ++k;
    aus[i - s.von] = r;
  }
  return aus;
}

// Along the streets of a plan, names climb: one area around all of it would take the names beside it along.
std::vector<PdfRechteck> inStufen(const PdfRechteck& zeile, const SeitenZeichen& zeichen) {
  // With letters up to 6 wide and 10 high, a line less than 9.6 wide or 16 high stays one area. In
  // a climbing one, letters join the last step while both together are lower than 13 or narrower
  // than 7.8.
  constexpr double SCHRAEG = 1.6, STUFE = 1.3;  // letters, in both directions
  std::vector<PdfRechteck> hier;
  double breit = 0, hoch = 0;
  for (size_t i = 0; i < zeichen.rechtecke.size(); ++i) {
    const PdfRechteck& r = zeichen.rechtecke[i];
    if (zeichen.text[i] <= u' ' || r.leer() || !zeile.enthaelt(r.mitte())) continue;
    hier.push_back(r);
    breit = std::max(breit, r.breite());
    hoch = std::max(hoch, r.hoehe());
  }
  if (zeile.breite() < SCHRAEG * breit || zeile.hoehe() < SCHRAEG * hoch) return {zeile};
  std::vector<PdfRechteck> aus;
  // Goes by the order of the letters and compares with the last step only, so a step holds letters
  // that follow each other, together with the blanks between them.
  for (const PdfRechteck& r : hier) {
    const PdfRechteck beide = aus.empty() ? r : aus.back().vereint(r);
    if (!aus.empty() && (beide.hoehe() < STUFE * hoch || beide.breite() < STUFE * breit))
      aus.back() = beide;
    else
      aus.push_back(r);
  }
  return aus;
}

}  // namespace

// Gives no areas for an empty range or one beyond the text; musterSuchen relies on this and
// doesn't count such a hit.
std::vector<PdfRechteck> textFlaechen(const PdfPageText& text, TextStelle s) {
  // Text and ink are read with the same index below, so the range has to end within both.
  s.bis = std::min({s.bis, text.fullText.size(), text.tinte.size()});
  if (s.von >= s.bis) return {};
  if (text.erkannt) {  // whole words, lest some of their picture stays
    while (s.von > 0 && text.fullText[s.von - 1] > u' ') --s.von;
    while (s.bis < text.fullText.size() && text.fullText[s.bis] > u' ') ++s.bis;
  }
  // Taken after the range has grown to whole words, for its letters and boxes count from `s.von`.
  // mitRand gets the same grown range, else the rest of the word would be a neighbour and cut the
  // area.
  const SeitenZeichen zeichen =
      zeilenhoch({text.fullText.substr(s.von, s.bis - s.von),
                  text.erkannt ? wieDaneben(text, s)
                               : std::vector(text.tinte.begin() + long(s.von), text.tinte.begin() + long(s.bis))});
  std::vector<PdfRechteck> aus;
  for (const PdfRechteck& zeile : bereichRechtecke(zeichen, 0, zeichen.text.size()))
    for (const PdfRechteck& r : text.erkannt ? std::vector{zeile} : inStufen(zeile, zeichen))
      aus.push_back(mitRand(r, text, s));
  return aus;
}

namespace {

// A letter that lies wholly outside the frame of its text object. First in the coordinates of the
// PDF page, then, once through abgeschnittene, counted from the page's origin.
struct Abgeschnittenes {
  char32_t zeichen = 0;
  PdfPunkt mitte{};
  PdfRechteck rahmen{};
};

std::vector<Abgeschnittenes> ausserhalbIhrerRahmen(FPDF_PAGE seite, const PdfDocumentUse& nutzung, int index) {
  // Only text objects with a real frame get in; an empty one or one of boundless width limits
  // nothing.
  std::map<FPDF_PAGEOBJECT, PdfRechteck> rahmen;
  for (int i = 0, n = FPDFPage_CountObjects(seite); i < n; ++i)
    if (const FPDF_PAGEOBJECT o = FPDFPage_GetObject(seite, i); FPDFPageObj_GetType(o) == FPDF_PAGEOBJ_TEXT)
      if (const PdfRechteck r = rahmenVon(o); r.breite() > 0 && r.hoehe() > 0 && r.breite() < 1e9) rahmen[o] = r;
  std::vector<Abgeschnittenes> aus;
  // Loading the text is the costly part, so it is left out if no object has a frame. Without it
  // the count below is 0 and the list stays empty.
  const TextseitenGriff text(
      rahmen.empty() || Buchstabenleser::zuVielText(*nutzung.native, index) ? nullptr : FPDFText_LoadPage(seite));
  for (int i = 0, n = text ? FPDFText_CountChars(text.get()) : 0; i < n; ++i) {
    const auto hier = rahmen.find(FPDFText_GetTextObject(text.get(), i));
    double links = 0, rechts = 0, unten = 0, oben = 0;
    if (hier == rahmen.end() || !FPDFText_GetCharBox(text.get(), i, &links, &rechts, &unten, &oben)) continue;
    const auto kasten = PdfRechteck::ausPunkten(PdfPunkt{links, unten}, PdfPunkt{rechts, oben});
    // One that shows even in part is no case for this list: its ink overlaps the frame and it
    // keeps its place.
    if (!kasten.leer() && !kasten.schneidet(hier->second))
      aus.push_back({char32_t(FPDFText_GetUnicode(text.get(), i)), kasten.mitte(), hier->second});
  }
  return aus;
}

// Only those that a redaction of the page takes away by itself: all others have to be covered.
std::vector<Abgeschnittenes> abgeschnittene(FPDF_PAGE seite, const PdfDocumentUse& nutzung, int index) {
  // The quick look through PDFium comes first. The page's content is read a second time only if
  // something was found there.
  std::vector<Abgeschnittenes> aus = ausserhalbIhrerRahmen(seite, nutzung, index);
  const auto datei = aus.empty() || nutzung.native->umgebaut ? nullptr : dateiVon(nutzung, nullptr);
  const std::vector<PdfSeite> seiten = datei ? datei->seiten() : std::vector<PdfSeite>();
  // Also the way out if nothing was found or the document was rebuilt: then there are no pages,
  // and each index is too large. With an empty result every letter keeps its place.
  if (size_t(index) >= seiten.size()) return {};
  InhaltSchriften schriften(standardbreiten);
  const auto strom = seiteninhaltLesen(*datei, seiten[size_t(index)].dict, schriften);
  const Ausschnitte ausschnitte(*datei, *strom);
  // The boxes of all glyphs that the page's own content marks as not visible. A letter found by
  // PDFium stays in the list only if its middle lies in one of them, so both readings have to
  // agree.
  std::vector<PdfRechteck> weg;
  for (const Malobjekt& o : strom->objekte)
    if (const auto sichtbar = ausschnitte.sichtbareGlyphen(o))
      for (size_t i = 0; i < o.glyphen.size(); ++i)
        if (!(*sichtbar)[i]) weg.push_back(o.zeile.rahmen(glyphenkasten(*o.schrift, o.grad, o.glyphen[i])));
  std::erase_if(aus, [&](const Abgeschnittenes& a) {
    return std::ranges::none_of(weg, [&](const PdfRechteck& r) { return r.enthaelt(a.mitte); });
  });
  // Has to come after the comparison above, which needs both sides in the coordinates of the file.
  // wieGerahmt compares with `tinte`, which counts from the origin.
  const PdfPunkt ursprung = seitenUrsprung(seite);
  for (Abgeschnittenes& a : aus) {
    a.mitte = a.mitte - ursprung;
    a.rahmen = a.rahmen.verschoben(-ursprung.x, -ursprung.y);
  }
  return aus;
}

// As a thin line within the frame.
PdfRechteck anDenRand(const PdfRechteck& r, const PdfRechteck& rahmen) {
  // Puts one side into the frame and keeps it at least 1 long, if the frame has that much. A
  // letter from 120 to 126 in a frame from 10 to 100 becomes 99 to 100; one from 0 to 5 becomes 10
  // to 11.
  const auto kante = [](double von, double bis, double a, double b) {
    // The inner maximum keeps the limits in order for a frame narrower than 1, since std::clamp
    // demands that the lower one isn't above the upper.
    const double anfang = std::clamp(von, a, std::max(a, b - 1));
    return std::pair(anfang, std::clamp(bis, std::min(anfang + 1, b), b));
  };
  const auto [links, rechts] = kante(r.links, r.rechts, rahmen.links, rahmen.rechts);
  const auto [unten, oben] = kante(r.unten, r.oben, rahmen.unten, rahmen.oben);
  return {links, unten, rechts, oben};
}

}  // namespace

// Gives back the same pointer if nothing is cut off, and a changed copy otherwise, for others
// share the text. musterSuchen tells the two cases apart by comparing the pointers.
Aufgabe<std::shared_ptr<const PdfPageText>> wieGerahmt(PdfPagePtr seite, std::shared_ptr<const PdfPageText> text) {
  constexpr double gleich = 0.5;  // points
  const std::vector<Abgeschnittenes> weg = co_await aufSeiteMitDokument(std::move(seite), abgeschnittene);
  if (weg.empty()) co_return text;
  const auto aus = std::make_shared<PdfPageText>(*text);
  for (size_t i = 0; i < std::min(aus->tinte.size(), aus->fullText.size()); ++i)
    for (const Abgeschnittenes& a : weg) {
      const PdfPunkt abstand = aus->tinte[i].mitte() - a.mitte;
      // The letters come from two readings of the page with no common index, so they are matched
      // by character and place: both directions may differ by half a point at most.
      if (a.zeichen != aus->fullText[i] || std::max(std::fabs(abstand.x), std::fabs(abstand.y)) > gleich) continue;
      aus->tinte[i] = anDenRand(aus->tinte[i], a.rahmen);
      aus->charRects[i] = anDenRand(aus->charRects[i], a.rahmen);
      break;
    }
  co_return aus;
}

namespace {

// Scans, photos with their captions, and plans whose letters are drawn as lines. `zeichen`: the letters that could be
// read; `erkannt`: by text recognition, in the pictures.
bool bildseite(FPDF_PAGE seite, ptrdiff_t zeichen, bool erkannt) {
  constexpr ptrdiff_t WENIGE = 50, BESCHRIFTUNG = 200, EIN_NAME = 100;  // letters; lines and curves
  constexpr int ZEICHNUNG = 5;  // of those for each letter: diagrams in reports have fewer
  const float blatt = FPDF_GetPageWidthF(seite) * FPDF_GetPageHeightF(seite);
  float bilder = 0;
  ptrdiff_t linien = 0;
  // Areas are added up over all objects, so a scan cut into strips counts like one in one piece.
  for (int i = 0, n = FPDFPage_CountObjects(seite); i < n; ++i) {
    const FPDF_PAGEOBJECT o = FPDFPage_GetObject(seite, i);
    float l = 0, u = 0, r = 0, ob = 0;
    bool bild = false;
    // Used for an object and for what a form holds directly, not for forms within forms. `bild` is
    // set once for the whole object, so a form with several pictures adds its own area one time.
    const auto ansehen = [&](FPDF_PAGEOBJECT teil) {
      const int art = FPDFPageObj_GetType(teil);
      bild = bild || art == FPDF_PAGEOBJ_IMAGE;
      if (art == FPDF_PAGEOBJ_PATH) linien += FPDFPath_CountSegments(teil);
    };
    ansehen(o);
    if (FPDFPageObj_GetType(o) == FPDF_PAGEOBJ_FORM)  // some programs wrap a scan up
      for (int k = 0, kinder = FPDFFormObj_CountObjects(o); k < kinder; ++k)
        ansehen(FPDFFormObj_GetObject(o, static_cast<unsigned long>(k)));
    if (bild && FPDFPageObj_GetBounds(o, &l, &u, &r, &ob)) bilder += (r - l) * (ob - u);
  }
  // Up to 200 letters count as captions if pictures cover more than 30 percent of the sheet.
  // Recognised text has to pass the stricter test only: at most 50 letters on more than half a
  // sheet.
  const bool fotos = !erkannt && zeichen <= BESCHRIFTUNG && bilder > 0.3F * blatt;
  // For drawings the limit grows with the text: 10 letters allow 100 segments, 30 letters allow
  // 150.
  return fotos || (zeichen <= WENIGE && bilder > 0.5F * blatt) || linien > std::max(EIN_NAME, ZEICHNUNG * zeichen);
}

// Whether more than 20 visible letters have no known meaning. A page with too much text to load
// counts as readable here.
bool mitUnbekannten(FPDF_PAGE seite, const PdfDocumentUse& nutzung, int index) {
  constexpr auto WENIGE = 20;  // letters; bullets are no text
  const TextseitenGriff text(Buchstabenleser::zuVielText(*nutzung.native, index) ? nullptr : FPDFText_LoadPage(seite));
  int unbekannt = 0;
  const auto unsichtbar = [&](int i) {  // recognised text, of which PDFium says so of every "ı"
    return FPDFTextObj_GetTextRenderMode(FPDFText_GetTextObject(text.get(), i)) == FPDF_TEXTRENDERMODE_INVISIBLE;
  };
  const auto ersatz = [&](int i) {  // printed to a file, a font that says nothing becomes one that says this
    return FPDFText_GetUnicode(text.get(), i) == 0xFFFD;
  };
  // Stops at the 21st, for more can't change the answer.
  for (int i = 0, n = text ? FPDFText_CountChars(text.get()) : 0; i < n && unbekannt <= WENIGE; ++i)
    unbekannt += (ersatz(i) || FPDFText_HasUnicodeMapError(text.get(), i) == 1) && !unsichtbar(i);
  return unbekannt > WENIGE;
}

// Keeps only a reference to `text`, so callers have to await it while the text lives, as both do
// here. A page whose text couldn't be loaded counts as one without text.
Aufgabe<bool> ohneText(PdfPagePtr seite, const std::optional<PdfPageRawText>& text) {
  if (!text) co_return true;
  // Blanks and control characters don't count, else a page of empty lines would seem to have text.
  const auto zeichen = std::ranges::count_if(text->fullText, [](char16_t c) { return c > u' '; });
  co_return co_await aufSeiteMitDokument(
      std::move(seite), [zeichen, erkannt = text->erkannt](FPDF_PAGE s, const PdfDocumentUse& nutzung, int index) {
        return mitUnbekannten(s, nutzung, index) || bildseite(s, zeichen, erkannt);
      });
}

}  // namespace

// The numbers are places in `seiten`, counted from 0, as in all sets of pages here.
Aufgabe<std::set<int>> nichtDurchsucht(std::vector<PdfPagePtr> seiten) {
  std::set<int> aus;
  for (size_t i = 0; i < seiten.size(); ++i)
    if (co_await ohneText(seiten[i], co_await seiten[i]->loadText())) aus.insert(int(i));
  co_return aus;
}

// Looks at letters without meaning only: a scan with no text at all isn't meant, unlike in
// nichtDurchsucht.
Aufgabe<bool> unlesbar(PdfPagePtr seite) { return aufSeiteMitDokument(std::move(seite), mitUnbekannten); }

Aufgabe<std::set<int>> erkannteSeiten(std::vector<PdfPagePtr> seiten) {
  std::set<int> aus;
  for (size_t i = 0; i < seiten.size(); ++i)
    if (const auto text = co_await seiten[i]->loadText(); text && text->erkannt) aus.insert(int(i));
  co_return aus;
}

// Pages on which the term still stands in another spelling outside the areas in `vorgemerkt`.
Aufgabe<std::set<int>> mitAnderenAkzenten(std::vector<PdfPagePtr> seiten, std::string begriff,
                                          std::map<int, std::vector<PdfRechteck>> vorgemerkt) {
  const AndereSchreibweisen andere(zuUtf16(getrimmt(begriff)), true);
  std::set<int> aus;
  // A term of blanks only would have nothing to compare, so no page is loaded for it.
  if (andere.genau().leer()) co_return aus;
  for (size_t i = 0; i < seiten.size(); ++i) {
    const auto text = co_await seiten[i]->loadStructuredText();
    if (!text) continue;
    // Pages without an entry get an empty list here, so nothing on them is hidden.
    const bool anders = co_await imHintergrund([&, &flaechen = vorgemerkt[int(i)]] {
      std::u16string spalten = mitSpalten(*text);
      PdfPageText offen = *text;
      // Letters count as covered if their middle lies in a marked area. They are hidden in both
      // texts at the same index, so that andersGeschrieben sees only what is still open.
      for (size_t k = 0; k < offen.tinte.size(); ++k) {
        const auto darueber = [&](const PdfRechteck& r) { return r.enthaelt(offen.tinte[k].mitte()); };
        if (offen.fullText[k] <= u' ' || std::ranges::none_of(flaechen, darueber)) continue;
        verdecken(offen.fullText, k, k + 1);
        verdecken(spalten, k, k + 1);
      }
      return andersGeschrieben(offen, spalten, andere);
    });
    if (anders) aus.insert(int(i));
  }
  co_return aus;
}

namespace {

// Only the plain digits 0 to 9, while lohntSich lets digits of other scripts through as well.
bool ziffer(char16_t z) { return z >= u'0' && z <= u'9'; }

// A quick look first: most places have neither numbers nor addresses.
bool lohntSich(std::u16string_view text, const MusterSuche& art) {
  const bool adresse = text.find_first_of(u"@([") != text.npos, nummer = std::ranges::any_of(text, u_isdigit);
  return !art.begriff.empty() || std::ranges::any_of(art.muster, [&](SchwaerzMuster m) {
    return m == SchwaerzMuster::email ? adresse : nummer;
  });
}

// Places count from the start of `text`, so who passes a part of a page has to add where it
// begins.
Stellenliste finden(std::u16string_view text, const MusterSuche& art) {
  Stellenliste aus;
  if (!lohntSich(text, art)) return aus;
  for (const TextStelle& s : musterBereiche(text, art)) aus.emplace_back(int(s.von), int(s.bis));
  return aus;
}

// "0341" above "5550123". Below a postcode there is another one, and below an item's number the next.
bool gehoertZusammen(std::u16string_view nummer) {
  // "0341" above "5550123" belongs together: only digits above, no 0 at the start below, and 7
  // digits against 4. "04109" above "04315" fails at the 0, "12" above "13" for having no more
  // digits. If anything but digits stands above, as in "+49 341", the hit is kept.
  const size_t umbruch = nummer.find(u'\n');
  if (umbruch == nummer.npos || !std::ranges::all_of(nummer.substr(0, umbruch), ziffer)) return true;
  const std::u16string_view darunter = nummer.substr(umbruch + 1);
  return !darunter.starts_with(u'0') && std::ranges::count_if(darunter, ziffer) > std::ssize(nummer.substr(0, umbruch));
}

// What goes on in the next line of its cell.
Stellenliste ueberZeilen(std::u16string_view text, MusterSuche suche) {
  // Filled kind by kind, so the places aren't in the order of the text.
  Stellenliste aus;
  if (suche.muster.contains(SchwaerzMuster::telefon))
    for (const auto& [von, bis] : finden(text, {.muster = {SchwaerzMuster::telefon}, .erkannt = suche.erkannt}))
      if (gehoertZusammen(text.substr(size_t(von), size_t(bis - von)))) aus.emplace_back(von, bis);
  if (suche.muster.contains(SchwaerzMuster::datum))
    for (const auto& [von, bis] : finden(text, {.muster = {SchwaerzMuster::datum}})) {
      // Asked only if the date runs over a line break: "19." above "Januar 2024" is kept for its
      // year at the end, "19." above "Januar" is not.
      static const Muster JAHR("\\d{4}$");  // "19." above "Januar" are two things
      const std::u16string_view tag = text.substr(size_t(von), size_t(bis - von));
      if (tag.find(u'\n') == tag.npos || JAHR.suchen(tag)) aus.emplace_back(von, bis);
    }
  // Telephone and date were dealt with above and would come twice. Card numbers aren't looked for
  // over line breaks at all.
  for (const SchwaerzMuster m : {SchwaerzMuster::telefon, SchwaerzMuster::kreditkarte, SchwaerzMuster::datum})
    suche.muster.erase(m);
  // The term moves out of `suche`, so that it is searched once and with its own setting. This has
  // to stand before the next line, which clears `erkannt` for the patterns only.
  const MusterSuche eigene{
      .begriff = std::exchange(suche.begriff, ""), .regulaer = suche.regulaer, .erkannt = suche.erkannt};
  suche.erkannt = false;  // below half an account stands something else
  for (const MusterSuche& art : {suche, eigene}) std::ranges::copy(finden(text, art), std::back_inserter(aus));
  return aus;
}

// One whose check fails may be a slip of the pen. `gefunden`: whole ones in the lines of a cell.
bool fastIban(std::u16string_view text, const MusterSuche& suche, const Stellen& gefunden) {
  // With `erkannt` the search itself already takes those whose check fails, so there is nothing
  // left to point out.
  if (!suche.muster.contains(SchwaerzMuster::iban) || suche.erkannt) return false;
  const MusterSuche gueltige{.muster = {SchwaerzMuster::iban}}, alle{.muster = gueltige.muster, .erkannt = true};
  if (!lohntSich(text, alle)) return false;
  // Whatever overlaps a valid one or a hit in a cell is no slip. Ranges that only touch, such as
  // 10 to 32 and 32 to 40, don't overlap.
  Stellen da = musterBereiche(text, gueltige);
  da.insert(da.end(), gefunden.begin(), gefunden.end());
  constexpr auto GANZ = 16;  // digits
  return std::ranges::any_of(musterBereiche(text, alle), [&](const TextStelle& s) {
    return std::ranges::count_if(text.substr(s.von, s.bis - s.von), ziffer) >= GANZ &&
           std::ranges::none_of(da, [&](const TextStelle& d) { return d.von < s.bis && s.von < d.bis; });
  });
}

// "0171 | 5550142": printed forms have a box for the area code. In tables these may be two other numbers.
bool fastTelefon(std::u16string_view text, const MusterSuche& suche) {
  // Three to five digits from a 0 on, a tab, then six to nine digits that don't start with 0. The
  // conditions around it keep out parts of longer numbers, paths and decimals.
  static const Muster GETRENNT("(?<![\\w.,/\\-])0[1-9]\\d{1,3}\\t[1-9]\\d{5,8}(?![\\w/]|[.,]\\d)");
  // One digit to a box, 10 to 12 in all: "0 1 7 1 5 5 5 0 1 4 2" has 11. A single character in a
  // box before it or another one after it means a longer row, which is passed over.
  static const Muster KAESTCHEN("(?<![\\w.,/\\-])(?<![ \\t\\n]\\w[ \\t])0[ \\t][1-9](?:[ \\t]\\d){8,10}(?![ \\t]?\\w)");
  return suche.muster.contains(SchwaerzMuster::telefon) &&
         (GETRENNT.suchen(text) || std::ranges::any_of(KAESTCHEN.alle(text), [&](const MusterTreffer& t) {
            return !nenntTelefon(text.substr(0, t.von));
          }));
}

// Of each kind one can be divided between two pages.
std::vector<Seitenwechsel> geteilteMuster(std::u16string_view erste, std::u16string_view zweite,
                                          const MusterSuche& suche, size_t textende) {
  // ueberSeiten gives one result at most, so each kind gets a search of its own. In a common one,
  // a divided telephone number would hide a divided account.
  std::vector<MusterSuche> arten;
  for (const SchwaerzMuster m : suche.muster) arten.push_back({.muster = {m}, .ganze = true});
  if (!getrimmt(suche.begriff).empty())
    arten.push_back({.begriff = suche.begriff, .regulaer = suche.regulaer, .erkannt = suche.erkannt});
  std::vector<Seitenwechsel> aus;
  for (const MusterSuche& art : arten)
    if (auto w = ueberSeiten(
            erste, zweite, [&](std::u16string_view text) { return finden(text, art); }, textende))
      aus.push_back(std::move(*w));
  return aus;
}

// Cells of a table whose heading or first cell says what their numbers are, each with the hits in it.
struct BenannteZelle {
  TextStelle zelle;
  Stellen treffer;
};
std::vector<BenannteZelle> benannteZellen(const PdfPageText& text, std::u16string_view spalten,
                                          const MusterSuche& suche) {
  std::vector<BenannteZelle> aus;
  constexpr std::array BENANNT{SchwaerzMuster::telefon, SchwaerzMuster::iban, SchwaerzMuster::datum};
  if (std::ranges::none_of(BENANNT, [&](SchwaerzMuster m) { return suche.muster.contains(m); })) return aus;
  const auto teil = [&](const TextStelle& s) { return spalten.substr(s.von, s.bis - s.von); };
  // Gets exactly one entry for each cell, also for those passed over below, since `darueber` is
  // used as an index into it.
  std::vector<std::u16string_view> namen;  // of each column, down to its cell
  const std::vector<Zellenstelle> zellen = spaltenzellen(text, spalten);
  for (size_t i = 0; i < zellen.size(); ++i) {
    const std::u16string_view hier = teil(zellen[i].stelle);
    const std::u16string_view oben = zellen[i].darueber ? namen[*zellen[i].darueber] : std::u16string_view();
    const bool zahlen = std::ranges::any_of(hier, ziffer);
    // A cell with digits is a value and never a heading. Under "Telefon" and then "privat", a
    // number two rows down still has the name "Telefon", for a cell without a name of its own
    // hands on the one above.
    const std::u16string_view eigener = zahlen ? std::u16string_view() : nummernname(hier);
    // Other headings say at least that the words in the line before are none.
    namen.push_back(!eigener.empty() ? eigener : oben.empty() && !zahlen ? hier : oben);
    const size_t davor = zellen[i].stelle.von;
    // The test that the cells adjoin comes before the look at the letter between them, so `davor -
    // 1` can't fall below 0.
    const bool daneben = i > 0 && zellen[i - 1].stelle.bis + 1 == davor && text.fullText[davor - 1] == u' ' &&
                         !nummernname(teil(zellen[i - 1].stelle)).empty();  // a label of its own
    // These cells are left to the ordinary search: no digits, no heading, or a label right beside
    // them that goes before the heading.
    if (!zahlen || oben.empty() || daneben) continue;
    BenannteZelle z{zellen[i].stelle, {}};
    for (const TextStelle& s : musterBereiche(hier, suche, oben))
      z.treffer.push_back({z.zelle.von + s.von, z.zelle.von + s.bis});
    // Kept even without hits: musterSuchen then passes over ordinary hits inside it, because the
    // heading has already settled what the number is.
    aus.push_back(std::move(z));
  }
  return aus;
}

// "Ada Lovel" close beside the next cell: the rest did not fit in.
Stellen abgeschnitteneNamen(const PdfPageText& text, std::u16string_view spalten, const AndereSchreibweisen& name) {
  Stellen aus;
  if (name.genau().leer()) return aus;
  for (const Zellenstelle& z : spaltenzellen(text, spalten)) {
    const TextStelle& s = z.stelle;
    // The two texts differ here: the columns end the cell, while the full text has a mere blank.
    // After the last cell there is nothing that could have cut the name off.
    if (s.bis + 1 >= spalten.size() || text.fullText[s.bis] != u' ') continue;
    const PdfRechteck &letzter = text.tinte[s.bis - 1], &danach = text.tinte[s.bis + 1];
    // Close means a gap no wider than the first letter is high. If the next cell begins further
    // left, it stands in another line and took no room from this one.
    if (danach.links - letzter.rechts > text.charRects[s.von].hoehe() || danach.mitte().x < letzter.links) continue;
    if (const auto ab = name.abgeschnittenAb(spalten.substr(s.von, s.bis - s.von))) aus.push_back({s.von + *ab, s.bis});
  }
  return aus;
}

}  // namespace

// Uses the same rules as the search in cells, so both agree on what counts as one hit over several
// lines.
bool stehtInZelle(std::u16string_view zeilen, const MusterSuche& suche) { return !ueberZeilen(zeilen, suche).empty(); }

// Every hit goes through `dazu`, which makes its areas. The steps for a page build on each other:
// each notes in `orte` or `teile` what it found, so that later ones neither count nor cover it
// again.
Aufgabe<MusterFunde> musterSuchen(std::vector<PdfPagePtr> seiten, MusterSuche suche) {
  // What the next page needs of this one, to find what is divided between them.
  struct Seite {
    std::shared_ptr<const PdfPageText> text{};
    std::u16string spalten{};
  };
  MusterFunde aus;
  // An expression has no cut-off forms, so it is replaced by nothing and abgeschnitteneNamen finds
  // none.
  const AndereSchreibweisen andere(zuUtf16(suche.regulaer ? "" : getrimmt(suche.begriff)), true);
  Seite davor;
  for (size_t i = 0; i < seiten.size(); ++i) {
    const auto roh = co_await seiten[i]->loadText();
    // Only a note for the result: whatever text the page has is still searched.
    if (co_await ohneText(seiten[i], roh)) aus.nichtDurchsucht.insert(int(i));
    // Leaves `davor` empty. If this page has no text the loop goes on from here, and nothing is
    // joined across it.
    const Seite vorige = std::exchange(davor, {});
    Seite hier{seitentextAufbauen(roh.value_or(PdfPageRawText{}), seiten[i]->pageNumber())};
    if (hier.text->fullText.empty()) continue;
    Stellen orte;  // of hits on this page
    // Says whether the hit has any area; without one it isn't counted. Only places on this page go
    // into `orte`, since the ranges of the page before belong to another text.
    const auto dazu = [&](size_t seite, const PdfPageText& text, TextStelle s) {
      const std::vector<PdfRechteck> zeilen = textFlaechen(text, s);
      if (zeilen.empty()) return false;
      std::ranges::copy(zeilen, std::back_inserter(aus.flaechen[int(seite)]));
      if (seite == i) orte.push_back(s);
      return true;
    };
    // Holds references to the locals of this round, which is sound because it is awaited on the
    // spot.
    co_await imHintergrund([&] {
      hier.spalten = mitSpalten(*hier.text, Gleichmaessige::woerter);  // no account may be missed
      suche.erkannt = hier.text->erkannt;
      if (suche.erkannt) aus.erkannt.insert(int(i));
      for (const TextStelle& s : abgeschnitteneNamen(*hier.text, hier.spalten, andere))
        aus.treffer += dazu(i, *hier.text, s);
      if (vorige.text)
        for (const Seitenwechsel& w :
             geteilteMuster(vorige.spalten, hier.spalten, suche, endeUeberFussnoten(*vorige.text))) {
          // Done on its own line, for within the `||` one side could be skipped and its part stay
          // uncovered. Both parts together count as one hit.
          const bool vorn = dazu(i - 1, *vorige.text, w.erste);
          aus.treffer += dazu(i, *hier.text, w.zweite) || vorn;
        }
      if (vorige.text) {
        MusterSuche ganze = suche;  // what is missing stands on the next page
        ganze.ganze = true;
        for (const Zellenwechsel& w :
             zellenUeberSeiten(*vorige.text, vorige.spalten, *hier.text, hier.spalten,
                               [&](std::u16string_view text) { return ueberZeilen(text, ganze); })) {
          // Has to be asked before the parts are added, for `dazu` writes them into `orte` itself.
          const bool neu = std::ranges::find(orte, w.zweite.front().von, &TextStelle::von) == orte.end();
          for (const TextStelle& s : w.erste) dazu(i - 1, *vorige.text, s);
          for (const TextStelle& s : w.zweite) dazu(i, *hier.text, s);
          aus.treffer += neu;  // else it was counted above
        }
      }
      Stellen teile;
      // Ranges in which the ordinary search below is to find nothing more. If accounts aren't
      // asked for, they are looked up all the same, but only to be passed over; with a term of
      // one's own this is left out, for it may stand in one.
      if (!suche.muster.contains(SchwaerzMuster::iban) && suche.begriff.empty())
        for (const Zellentreffer& t : inZellen(
                 *hier.text, hier.spalten,
                 [](std::u16string_view text) { return finden(text, {.muster = {SchwaerzMuster::iban}}); }, true))
          std::ranges::copy(t.teile, std::back_inserter(teile));  // its second line looks like a telephone number
      for (const Zellentreffer& t : inZellen(
               *hier.text, hier.spalten, [&](std::u16string_view text) { return ueberZeilen(text, suche); }, true)) {
        bool da = false;
        // `dazu` stands first so that it runs for every part; the other way round, the parts after
        // the first would stay uncovered.
        for (const TextStelle& s : t.teile) da = dazu(i, *hier.text, s) || da;
        aus.treffer += da;
        std::ranges::copy(t.teile, std::back_inserter(teile));
      }
      const std::vector<BenannteZelle> benannte = benannteZellen(*hier.text, hier.spalten, suche);
      for (const BenannteZelle& b : benannte) {
        // Counted singly, unlike the parts of a hit over several lines, for each is a whole
        // number.
        for (const TextStelle& s : b.treffer) aus.treffer += dazu(i, *hier.text, s);
        teile.push_back(b.zelle);
      }
      const auto da = [&](size_t ort) {
        return std::ranges::any_of(teile, [&](const TextStelle& t) { return t.von <= ort && ort < t.bis; });
      };
      // Passed over only if both ends lie in known parts. With a cell from 10 to 20, a hit from 12
      // to 18 is dropped, but one from 15 to 25 reaches out and is covered.
      for (const TextStelle& s : musterBereiche(hier.spalten, suche))
        if (!da(s.von) || !da(s.bis - 1)) aus.treffer += dazu(i, *hier.text, s);
      // A number in the boxes of a form looks like a row of cells beside another field. The search finds it.
      if (!suche.regulaer)
        for (const auto& [von, bis] : finden(hier.text->fullText, {.begriff = suche.begriff, .erkannt = suche.erkannt}))
          if (std::ranges::none_of(orte, [&](const TextStelle& o) { return int(o.von) <= von && bis <= int(o.bis); }))
            aus.treffer += dazu(i, *hier.text, {size_t(von), size_t(bis)});
      // By now `teile` also holds the accounts found over several lines of a cell, so these aren't
      // reported as slips.
      if (fastIban(hier.spalten, suche, teile) || fastTelefon(hier.spalten, suche)) aus.fastNummern.insert(int(i));
    });
    // Reading the page's content once more is worth it only if there are hits on it.
    if (const auto gerahmt = orte.empty() ? hier.text : co_await wieGerahmt(seiten[i], hier.text);
        gerahmt != hier.text) {
      std::vector<PdfRechteck>& flaechen = aus.flaechen[int(i)];
      // All areas of this page so far came through `dazu` and have their range in `orte`, so they
      // can be made anew. What the next page adds here comes later and isn't lost.
      flaechen.clear();
      for (const TextStelle& s : orte) std::ranges::copy(textFlaechen(*gerahmt, s), std::back_inserter(flaechen));
    }
    // Hands on the page as it was read, without the moved letters.
    davor = std::move(hier);
  }
  co_return aus;
}

}  // namespace ostrel
