/*
 * Finds what a document still tells though its pages do not show it, and puts that into sentences
 * for the user. Covering shapes become polygons in `deckendes`, `formenAuf` gathers them by page,
 * and a `Decke` built from them is held against the page's words and pictures in `jeSeite`.
 * Cut-off content takes another way: the boxes and frames in the raw file name the candidates.
 * `nochZuLesen` joins both with form presets and hidden layers. The tasks keep the document by
 * shared pointer and walk over a list of pages taken at their start, because they wait between
 * pages.
 */
#include "data/dokument/verdecktes.h"

#include <algorithm>
#include <iterator>
#include <optional>

#include "data/dokument/schwaerz_umfeld.h"
#include "data/dokument/verborgene_feldtexte.h"
#include "data/pdf_roh/datei/pdf_datei.h"
#include "data/pdf_roh/inhalt/inhalt_nutzung.h"
#include "data/pdf_roh/inhalt/inhalt_schrift.h"
#include "data/pdf_roh/inhalt/inhalt_strom.h"
#include "data/pdfium/rohe_seite.h"
#include "data/seiteninhalt/lauf/auf_seite.h"
#include "data/seiteninhalt/seiten/decke.h"
#include "data/seiteninhalt/text/versteckte_texte.h"
#include "engine/pdfium.h"
#include "grund/geometrie.h"
#include "grund/muster.h"
#include "l10n/lesbar.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// With the two upper bits of each channel clear, none exceeds 0x3F: 0x3F3F3F still counts as
// black, 0x404040 does not.
constexpr Farbe FAST_SCHWARZ = 0xC0C0C0;  // none of these bits

// Mixed with the page like a highlighter's colour, only black hides what is there.
bool deckt(const Anmerkung& a, Farbe farbe) {
  // Only some kinds have a mix mode of their own; for the others that of the object holds. The
  // colour must also be fully opaque: 0xFF000000 passes in both modes, 0xFFFFEB3B only in the
  // normal one.
  const Mischmodus m = hatMischmodus(a.art) ? a.mischmodus : a.objektMischmodus;
  return farbe >> 24 == 0xFF &&
         (m == Mischmodus::normal || (m == Mischmodus::multiplizieren && (farbe & FAST_SCHWARZ) == 0));
}

// Makes one rectangle per section, longer by half the width at both ends so that bends leave no
// gap. With width 4, the section from (0,0) to (10,0) reaches from (-2,-2) to (12,2). A line of a
// single point adds nothing.
void strich(const std::vector<PdfPunkt>& zug, double breite, Vielecke& aus) {
  const double halb = breite / 2;
  for (size_t i = 0; i + 1 < zug.size(); ++i) {
    const PdfPunkt a = zug[i], b = zug[i + 1];
    const double laenge = abstand(a, b);
    // Two equal points have no direction; a fixed one avoids the division by zero and gives a
    // square dot as wide as the pen.
    const PdfPunkt entlang = laenge > 0 ? (b - a) * (halb / laenge) : PdfPunkt{halb, 0}, quer{-entlang.y, entlang.x};
    aus.push_back({a - entlang - quer, b + entlang - quer, b + entlang + quer, a - entlang + quer});
  }
}

// What the shape paints so that nobody can look through it. Photos and callouts are there to be seen, whatever lies
// below them: that of a signature often the word "Unterschrift".
void deckendes(const Anmerkung& a, Vielecke& aus) {
  if (a.deckkraft < 1 || !a.druckbar) return;
  // Areas count by their fill, pens by their line. A kind that is not listed here hides nothing,
  // so a new one that can cover text needs its own case.
  switch (a.art) {
    case AnmerkungsArt::rechteck:
    case AnmerkungsArt::ellipse:
    case AnmerkungsArt::vieleck:
      if (a.gefuellt && deckt(a, a.flaechenFarbe())) aus.push_back(a.flaechenKontur());
      return;
    case AnmerkungsArt::textkasten:
      if (deckt(a, a.farbe)) aus.push_back(a.flaechenKontur());
      return;
    case AnmerkungsArt::hervorheben:
      if (deckt(a, a.farbe))
        for (const PdfRechteck& r : a.markierungsRechtecke()) aus.push_back(r.eckpunkte());
      return;
    case AnmerkungsArt::freihand:
    case AnmerkungsArt::marker:
    case AnmerkungsArt::linie:
    case AnmerkungsArt::pfeil:
    case AnmerkungsArt::streckenzug:
      if (deckt(a, a.farbe)) strich(a.punkte, a.breite, aus);
      return;
    default:
      return;
  }
}

// Of other programs' shapes nobody knows how transparent they are: only bars and white boxes count.
void deckendes(const FremdeAnmerkung& f, Vielecke& aus) {
  // A missing colour is neither black nor white. Black has the tolerance of `FAST_SCHWARZ`, while
  // white must be exact: 0xFEFEFE does not count.
  const auto schwarz = [](std::optional<Farbe> farbe) { return farbe && (*farbe & FAST_SCHWARZ) == 0; };
  const auto weiss = [](std::optional<Farbe> farbe) { return farbe && (*farbe & 0xFFFFFF) == 0xFFFFFF; };
  if (f.entfernt || f.versteckt) return;
  // `kasten` goes before `rechteck`, which serves only when the former is empty.
  if ((f.typ == FPDF_ANNOT_SQUARE || f.typ == FPDF_ANNOT_FREETEXT) && (schwarz(f.fuellung) || weiss(f.fuellung)))
    aus.push_back((f.kasten.leer() ? f.rechteck : f.kasten).eckpunkte());
  if (f.typ == FPDF_ANNOT_HIGHLIGHT && schwarz(f.farbe))
    for (const PdfRechteck& r : f.bereiche) aus.push_back(r.eckpunkte());
}

// Of a file's pages those that show a part of their sheet, with all of it. What print shops cut is no secret.
std::map<int, PdfRechteck> zugeschnittene(const PdfObjekte& roh) {
  std::map<int, PdfRechteck> aus;
  const std::vector<PdfSeite> seiten = roh.seiten();
  for (size_t i = 0; i < seiten.size(); ++i) {
    PdfWert seite = seiten[i].dict;
    if (seite.hat("/TrimBox") || seite.hat("/BleedBox")) continue;
    // The visible box has to be read before /CropBox is removed, for the second call is to give
    // the whole sheet. Boxes that differ by no more than the tolerance of 1 count as uncropped.
    const PdfRechteck sichtbar = sichtbareBox(roh, seite);
    seite.entfernen("/CropBox");
    const PdfRechteck blatt = sichtbareBox(roh, seite);
    if (!sichtbar.ungefaehr(blatt, 1)) aus[int(i)] = blatt;
  }
  return aus;
}

// Cropped pages that got another size since then: a frame hides the rest, as `seitenMasseSchreiben` writes it.
std::set<int> mitRahmen(const PdfObjekte& roh) {
  constexpr size_t ANFANG = 200;  // letters
  constexpr double knapp = 2;     // points
  // Fits a beginning such as "q 0 0 420 595 re W n 0.7 0 0 0.7 0 0 cm" with a line break after it:
  // a clip to a rectangle, then a matrix. If the writer changes its spacing, this must change with
  // it.
  static const Muster RAHMEN("^(q\\s+)+([-\\d.]+ ){4}re W n ([-\\d.]+ ){6}cm\\n");
  std::set<int> aus;
  const std::vector<PdfSeite> seiten = roh.seiten();
  for (size_t i = 0; i < seiten.size(); ++i) {
    const PdfWert& seite = seiten[i].dict;
    // Pages with /TrimBox are those that `zugeschnittene` skips, so the two do not overlap. The
    // checks go from the boxes to the first letters, and only pages that pass both are parsed in
    // full.
    if (!seite.hat("/TrimBox") || !seite.hat("/ArtBox")) continue;  // it sets these, too
    if (RAHMEN.teile(inhaltstext(roh, seite).text.substr(0, ANFANG)).empty()) continue;
    InhaltSchriften schriften;
    const auto strom = seiteninhaltLesen(roh, seite, schriften);
    if (strom->schnitte.empty()) continue;
    // The pattern stands at the very start of the content, so the first clip is the frame.
    const PdfRechteck rahmen = strom->schnitte.front().grenzen, weit = rahmen.erweitert(knapp);
    // Text counts only when it lies wholly outside the frame. A picture counts as soon as one
    // corner is outside the frame widened by `knapp`, since its data holds the hidden part too;
    // rounding at the edge is forgiven. Other kinds are passed over.
    const auto verborgen = [&](const Malobjekt& o) {
      if (o.art != Malart::bild) return o.art == Malart::text && !rahmen.schneidet(o.grenzen);
      return !std::ranges::all_of(o.grenzen.ecken(), [&](PdfPunkt p) { return weit.enthaelt(p); });
    };
    if (std::ranges::any_of(strom->objekte, verborgen)) aus.insert(int(i));
  }
  return aus;
}

// Own shapes are asked for one by one and need a visible layer. Those of other programs are taken
// or left together, by the answer for a null shape.
Vielecke formenAuf(const PdfBearbeitung& b, const SeitenEintrag& e, int seite, const Formenwahl& gemeint) {
  Vielecke aus;
  for (const AnmerkungPtr& a : e.anmerkungen)
    if (b.ebeneSichtbar(a->ebene) && (!gemeint || gemeint(seite, a))) deckendes(*a, aus);
  if (!gemeint || gemeint(seite, nullptr))
    for (const FremdeAnmerkungPtr& f : e.fremde) deckendes(*f, aus);
  return aus;
}

// Of the photos placed on a page, those with shapes in front of them, and these.
std::vector<std::pair<AnmerkungPtr, Vielecke>> verdeckteFotos(const PdfBearbeitung& b, const SeitenEintrag& e,
                                                              int seite, const Formenwahl& gemeint) {
  std::vector<std::pair<AnmerkungPtr, Vielecke>> aus;
  for (size_t i = 0; i < e.anmerkungen.size(); ++i) {
    const AnmerkungPtr& foto = e.anmerkungen[i];
    if (foto->art != AnmerkungsArt::bild || !foto->bild || !b.ebeneSichtbar(foto->ebene)) continue;
    Vielecke davor;
    // Later entries lie in front of earlier ones, so the search starts behind the photo's own
    // place; a bar further back hides nothing of it.
    for (size_t k = i + 1; k < e.anmerkungen.size(); ++k)
      if (const AnmerkungPtr& a = e.anmerkungen[k];
          b.ebeneSichtbar(a->ebene) && (!gemeint || gemeint(seite, a)) && a->umriss().schneidet(foto->rahmen()))
        deckendes(*a, davor);
    if (!davor.empty()) aus.emplace_back(foto, std::move(davor));
  }
  return aus;
}

PdfRechteck blattVon(const PdfPagePtr& seite) {  // however it is turned
  // A page of 600 by 800 gives a square of 800, so quarter turns need no separate case.
  const double laenge = std::max(seite->width(), seite->height());
  return {0, 0, laenge, laenge};
}

// Answers frage(page, what covers it, whether all of the page is meant) for each page that is, or on which such shapes
// lie.
template <class F>
auto jeSeite(std::shared_ptr<const PdfBearbeitung> b, Formenwahl gemeint, F frage)
    -> Aufgabe<std::map<int, std::invoke_result_t<F, FPDF_PAGE, const Decke&, bool>>> {
  std::map<int, std::invoke_result_t<F, FPDF_PAGE, const Decke&, bool>> aus;
  // Holds the pages as they are now: `seite` refers into this list across each wait, and the
  // numbers in the result belong to it.
  const SeitenStand seiten = b->stand();
  for (int i = 0; i < int(seiten->size()); ++i) {
    const PdfPagePtr& seite = (*seiten)[size_t(i)]->seite;
    // An answer for the page without a shape means that its own content is to be checked too, so
    // the page is visited even when no shape lies on it.
    const bool ganz = !gemeint || gemeint(i, nullptr);
    Vielecke formen = formenAuf(*b, *(*seiten)[size_t(i)], i, gemeint);
    if (formen.empty() && !ganz) continue;
    const auto decke = co_await imHintergrund(
        [formen = std::move(formen), blatt = blattVon(seite)] { return std::make_shared<const Decke>(formen, blatt); });
    // When only shapes are meant, a cover too thin to hide words spares opening the page.
    if (ganz || decke->verbirgtWorte())
      aus[i] = co_await aufSeite(seite, [=](FPDF_PAGE s) { return frage(s, *decke, ganz); });
  }
  co_return aus;
}

}  // namespace

// Collects in three passes, with pages counted from 0: photos below own shapes, then the pages
// themselves, then marks for redaction that nobody applied.
Aufgabe<std::set<int>> verdeckteSeiten(std::shared_ptr<const PdfBearbeitung> b, Formenwahl gemeint) {
  std::set<int> aus;
  const SeitenStand stand = b->stand();
  for (int i = 0; i < int(stand->size()); ++i)
    for (auto& [foto, formen] : verdeckteFotos(*b, *(*stand)[size_t(i)], i, gemeint))
      if (co_await imHintergrund([foto = foto, formen = std::move(formen)] {
            // The cover is measured against the photo's frame, not the page, and the picture is
            // looked at only if the cover could hide words.
            const Decke decke(formen, foto->rahmen());
            return decke.verbirgtWorte() && schriftDarunter(*foto, decke);
          }))
        aus.insert(i);
  // `b` is given away here, so what follows works with `stand`. `gemeint` is copied because the
  // last loop asks it again.
  const std::map<int, bool> lesbar =
      co_await jeSeite(std::move(b), gemeint, [](FPDF_PAGE s, const Decke& d, bool ganz) {
        // Words painted over by the page's own content count only when the whole page is meant; a
        // choice of shapes alone leaves them out.
        return !worteDarunter(s, d).empty() || schriftDarunter(s, d) || (ganz && !uebermalteWorte(s).empty());
      });
  for (const auto& [seite, ja] : lesbar)
    if (ja) aus.insert(seite);
  for (const auto& [seite, marken] : fremdeVormerkungen(*stand))  // they look as if they had been applied
    if (!gemeint || gemeint(seite, nullptr)) aus.insert(seite);
  co_return aus;
}

Aufgabe<std::map<int, std::vector<PdfRechteck>>> verdeckteWorte(std::shared_ptr<const PdfBearbeitung> b) {
  // Without a choice each page is meant, so each gets an answer; the empty ones are removed below
  // and the keys are just the pages with words.
  auto aus = co_await jeSeite(std::move(b), {}, [](FPDF_PAGE s, const Decke& d, bool) {
    std::vector<PdfRechteck> worte = worteDarunter(s, d);
    std::ranges::move(uebermalteWorte(s), std::back_inserter(worte));
    return worte;
  });
  std::erase_if(aus, [](const auto& s) { return s.second.empty(); });
  co_return aus;
}

std::function<bool(const PdfRechteck&)> deckeAuf(const PdfBearbeitung& b, int seite) {
  if (seite >= b.seitenzahl()) return nullptr;
  const SeitenEintrag& e = *b.eintraege()[size_t(seite)];
  const Vielecke formen = formenAuf(b, e, seite, {});
  if (formen.empty()) return nullptr;
  const auto decke = std::make_shared<const Decke>(formen, blattVon(e.seite));
  if (!decke->verbirgtWorte()) return nullptr;  // thin lines would take hyphens and points out of the text
  // The function owns the cover and not the document: it may outlive `b`, and later changes to the
  // shapes do not reach it.
  return [decke](const PdfRechteck& buchstabe) { return decke->verbirgt(buchstabe); };
}

std::string verdecktesHinweis(const std::set<int>& seiten) {
  if (seiten.empty()) return "";
  // The sentence ends without a full stop, as `ungesehenesHinweis` may join another to it.
  return tr("Seite {0}: Was dort überdeckt ist, lässt sich noch lesen. Das Werkzeug \"Schwärzen\" entfernt es",
            {seitenNummern(seiten)});
}

Aufgabe<std::string> verdecktesHinweis(std::shared_ptr<const PdfBearbeitung> b, Formenwahl gemeint) {
  co_return verdecktesHinweis(co_await verdeckteSeiten(std::move(b), std::move(gemeint)));
}

Aufgabe<std::string> abgeschnittenesHinweis(std::shared_ptr<const PdfBearbeitung> b, Formenwahl gemeint) {
  const std::vector<PdfPagePtr> alle = b->seiten();
  // Both are keyed by the page's index in its own file, which need not be its place in the edited
  // document.
  struct Schnitte {
    std::map<int, PdfRechteck> blaetter{};
    std::set<int> gerahmte{};
  };
  // Pages may come from several files; each file is read once, at its first page.
  std::map<std::shared_ptr<PdfDocument>, Schnitte> schnitte;
  std::set<int> seiten;
  for (int i = 0; i < int(alle.size()); ++i) {
    if (gemeint && !gemeint(i, nullptr)) continue;
    const PdfPagePtr& seite = alle[size_t(i)];
    const std::shared_ptr<PdfDocument> dokument = seite->document();
    if (!dokument) continue;
    if (!schnitte.contains(dokument))
      schnitte[dokument] = co_await imHintergrund([nutzung = dokument->use()] {
        const auto datei = nutzung->native->umgebaut ? nullptr : dateiVon(*nutzung, nullptr);
        return datei ? Schnitte{zugeschnittene(*datei), mitRahmen(*datei)} : Schnitte();
      });
    const Schnitte& hier = schnitte[dokument];
    const auto blatt = hier.blaetter.find(seite->pageNumber() - 1);
    // `pageNumber()` counts from 1, the keys from 0. A frame is enough by itself, since
    // `mitRahmen` has already found something outside it; a crop box still needs a look at the
    // page, as the margin may be empty.
    if (hier.gerahmte.contains(seite->pageNumber() - 1) ||
        (blatt != hier.blaetter.end() &&
         co_await aufSeite(seite, [r = blatt->second](FPDF_PAGE s) { return abgeschnitten(s, r); })))
      seiten.insert(i);
  }
  if (seiten.empty()) co_return "";
  co_return tr("Seite {0}: Was dort abgeschnitten ist, steht noch in der Datei. \"Dokument bereinigen\" entfernt es",
               {seitenNummern(seiten)});
}

Aufgabe<std::string> ungesehenesHinweis(std::shared_ptr<const PdfBearbeitung> b, Formenwahl gemeint) {
  // The first task gets a copy of `gemeint` and only the second may take it; their order matters.
  const std::string verdecktes = co_await verdecktesHinweis(b, gemeint),
                    abgeschnittenes = co_await abgeschnittenesHinweis(b, std::move(gemeint));
  co_return verdecktes + (verdecktes.empty() || abgeschnittenes.empty() ? "" : ". ") + abgeschnittenes;
}

// Goes by the layer's switch alone, whether or not anything lies on it.
std::string ebenenHinweis(const Ebenen& ebenen) {
  std::vector<std::string> namen;
  for (const Ebene& e : ebenen)
    if (!e.sichtbar) namen.push_back(e.titel());
  if (namen.empty()) return "";
  return tr("Ausgeblendete Ebenen sind dabei, und jeder kann sie einblenden: {0}. \"Dokument bereinigen\" entfernt sie",
            {aufgezaehlt(std::move(namen))});
}

Aufgabe<std::vector<std::string>> nochZuLesen(std::shared_ptr<const PdfBearbeitung> b) {
  // The sentences keep this order; an empty list means that there is nothing to tell.
  std::vector<std::string> aus{vorgabenHinweis(b->eintraege()), ebenenHinweis(b->ebenen()),
                               co_await ungesehenesHinweis(b)};
  std::erase(aus, "");
  co_return aus;
}

}  // namespace ostrel
