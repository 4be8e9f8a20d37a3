/*
 * Derives changed copies of annotations that other programs wrote, and answers questions about
 * their shape, answers and type. An annotation is never changed in place: kopie applies what the
 * user edits, umgezogen follows text that has moved, and both return a new shared object. The
 * flags set on the way, for text, state and removal, are what zuSchreiben later reads to decide
 * whether the annotation must be written back.
 */
#include "data/pdfium/fremde_anmerkung.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "data/modell/anmerkungen/mitgehen.h"
#include "data/modell/anmerkungen/treffer.h"
#include "data/modell/anmerkungen/urteile.h"
#include "engine/pdfium.h"
#include "l10n/sprache.h"

namespace ostrel {

// A flag is set only when the value really differs, and it stays set in later copies, even if the
// old text is typed in again. An author or time without a different state is ignored.
FremdeAnmerkungPtr FremdeAnmerkung::kopie(FremdeAenderung aenderung) const {
  FremdeDaten neu = *this;
  if (aenderung.text && *aenderung.text != text) {
    neu.text = std::move(*aenderung.text);
    // The formatted version still holds the old words, so it must go together with them.
    neu.formatiert.clear();
    neu.textGeaendert = true;
  }
  if (aenderung.status && *aenderung.status != status) {
    const Urteil urteil{*aenderung.status, std::move(aenderung.statusAutor), aenderung.statusZeit.value_or(jetzt())};
    // beurteilen gets the flag of this object, as it was before the change; the copy's own flag is
    // set only afterwards.
    beurteilen(neu, urteil, statusGeaendert);
    neu.statusGeaendert = true;
  }
  // The given list replaces the old one as a whole, so callers must pass on the answers that are
  // to stay. Likewise, entfernt can be given as false, which takes a removal back.
  if (aenderung.eigeneAntworten) neu.eigeneAntworten = std::move(*aenderung.eigeneAntworten);
  neu.entfernt = aenderung.entfernt.value_or(entfernt);
  return std::make_shared<const FremdeAnmerkung>(std::move(neu));
}

// Types that mark text follow their words and may change size or split into several lines. The
// others are moved as a whole, with frame and lines shifted by the same distance.
std::optional<Annotationslage> umgezogen(const Annotationslage& lage, int typ, const Textumzug& umzug) {
  const bool markiert = typ == FPDF_ANNOT_HIGHLIGHT || typ == FPDF_ANNOT_UNDERLINE || typ == FPDF_ANNOT_SQUIGGLY ||
                        typ == FPDF_ANNOT_STRIKEOUT || typ == FPDF_ANNOT_REDACT || typ == FPDF_ANNOT_LINK;
  if (!markiert) {
    const PdfPunkt weg = typ == FPDF_ANNOT_CARET ? einfuegungUm(lage.rahmen, umzug)
                                                 : mitgehendUm(lage.rahmen, umzug, typ != FPDF_ANNOT_WIDGET);
    Annotationslage neu{lage.rahmen.verschoben(weg.x, weg.y), lage.zeilen};
    for (PdfRechteck& z : neu.zeilen) z = z.verschoben(weg.x, weg.y);
    return neu;
  }
  // Without lines of its own, the frame stands in as the only line.
  const std::vector<PdfRechteck> alte = lage.zeilen.empty() ? std::vector{lage.rahmen} : lage.zeilen;
  const std::vector<PdfRechteck> neue = typ == FPDF_ANNOT_LINK ? linkNach(alte, umzug) : mitWoertern(alte, umzug);
  if (neue.empty()) return std::nullopt;
  if (neue == alte) return lage;
  // The frame may be a little larger than the lines.
  PdfRechteck vorher = alte.front(), r = neue.front();
  for (const PdfRechteck& z : alte) vorher = vorher.vereint(z);
  for (const PdfRechteck& z : neue) r = r.vereint(z);
  // Keeps the margin by which the old frame stood out over its lines. With lines from 10 to 90 and
  // a frame from 8 to 92, new lines from 30 to 60 get a frame from 28 to 62. A frame smaller than
  // its lines counts as having no margin.
  r = {r.links + std::min(0.0, lage.rahmen.links - vorher.links),
       r.unten + std::min(0.0, lage.rahmen.unten - vorher.unten),
       r.rechts + std::max(0.0, lage.rahmen.rechts - vorher.rechts),
       r.oben + std::max(0.0, lage.rahmen.oben - vorher.oben)};
  // An annotation that had no lines gets some only when its words now lie in more than one piece.
  return Annotationslage{r, lage.zeilen.empty() && neue.size() == 1 ? std::vector<PdfRechteck>() : neue};
}

// When the words are gone, frame and lines stay where they were and only entfernt is set, so the
// shift below is zero.
FremdeAnmerkungPtr FremdeAnmerkung::umgezogen(const Textumzug& umzug) const {
  const auto lage = ostrel::umgezogen({rechteck, bereiche}, typ, umzug);
  if (lage == Annotationslage{rechteck, bereiche}) return nullptr;
  FremdeDaten neu = *this;
  neu.entfernt = neu.entfernt || !lage;
  if (lage) neu.rechteck = lage->rahmen, neu.bereiche = lage->zeilen;
  // Strokes, pointer and box follow the upper left corner, since the frame may have changed its
  // size as well.
  const PdfPunkt weg{neu.rechteck.links - rechteck.links, neu.rechteck.oben - rechteck.oben};
  for (Linienzug& l : neu.linien)
    for (PdfPunkt& p : l) p = p + weg;
  for (PdfPunkt& p : neu.zeiger) p = p + weg;
  neu.kasten = kasten.verschoben(weg.x, weg.y);
  return std::make_shared<const FremdeAnmerkung>(std::move(neu));
}

// Filled annotations and those without strokes are measured to their frame. Unfilled ones are
// measured to the stroke itself, so a point in the middle of an empty square is not on it.
double FremdeAnmerkung::abstandZu(PdfPunkt p) const {
  constexpr double strich = 2;  // how thick lines are taken for
  const double zumRahmen = abstand(p, rechteck.naechster(p));
  const bool form = typ == FPDF_ANNOT_SQUARE || typ == FPDF_ANNOT_CIRCLE;
  if (fuellung || (linien.empty() && !form)) return zumRahmen;
  std::vector<Linienzug> zuege = linien;
  if (typ == FPDF_ANNOT_SQUARE) {
    const PdfRechteck& r = rechteck;
    zuege = {{{r.links, r.unten}, {r.rechts, r.unten}, {r.rechts, r.oben}, {r.links, r.oben}, {r.links, r.unten}}};
  } else if (typ == FPDF_ANNOT_CIRCLE) {
    constexpr int ecken = 48;
    Linienzug& rund = zuege.emplace_back();
    // The last corner repeats the first and closes the ring. With 48 corners and a radius of 100
    // the chords stray about 0.2 from the circle, far less than the tolerance.
    for (int i = 0; i <= ecken; ++i) {
      const double w = 2 * std::numbers::pi * i / ecken;
      rund.push_back(rechteck.mitte() +
                     PdfPunkt{std::cos(w) * rechteck.breite() / 2, std::sin(w) * rechteck.hoehe() / 2});
    }
  }
  double naechster = std::numeric_limits<double>::infinity();
  // The first step measures to a segment of no length, so a stroke of a single point is found too.
  for (const Linienzug& l : zuege)
    for (size_t i = 0; i < l.size(); ++i) naechster = std::min(naechster, abstandZuStrecke(p, l[i ? i - 1 : 0], l[i]));
  return std::max(0.0, naechster - strich);
}

std::vector<Antwort> FremdeAnmerkung::alleAntworten() const {
  std::vector<Antwort> alle;  // by time, equal ones in their order
  // upper_bound inserts behind equal times, so at the same moment an answer of another program
  // comes before one written here.
  for (const auto* liste : {&antworten, &eigeneAntworten})
    for (const Antwort& a : *liste) alle.insert(std::ranges::upper_bound(alle, a.zeit, {}, &Antwort::zeit), a);
  return alle;
}

std::string FremdeAnmerkung::typName() const {
  constexpr auto name = [](int typ) {
    switch (typ) {
      case FPDF_ANNOT_TEXT:
        return trSpaeter("Notiz");
      case FPDF_ANNOT_FREETEXT:
        return trSpaeter("Textfeld");
      case FPDF_ANNOT_LINE:
        return trSpaeter("Linie");
      case FPDF_ANNOT_SQUARE:
        return trSpaeter("Rechteck");
      case FPDF_ANNOT_CIRCLE:
        return trSpaeter("Ellipse");
      case FPDF_ANNOT_POLYGON:
        return trSpaeter("Polygon");
      case FPDF_ANNOT_POLYLINE:
        return trSpaeter("Polylinie");
      case FPDF_ANNOT_HIGHLIGHT:
        return trSpaeter("Hervorheben");
      case FPDF_ANNOT_UNDERLINE:
        return trSpaeter("Unterstreichen");
      case FPDF_ANNOT_SQUIGGLY:
        return trSpaeter("Wellenlinie");
      case FPDF_ANNOT_STRIKEOUT:
        return trSpaeter("Durchstreichen");
      case FPDF_ANNOT_STAMP:
        return trSpaeter("Stempel");
      case FPDF_ANNOT_CARET:
        return trSpaeter("Einfügezeichen");
      case FPDF_ANNOT_INK:
        return trSpaeter("Freihand");
      case FPDF_ANNOT_FILEATTACHMENT:
        return trSpaeter("Dateianhang");
      case FPDF_ANNOT_REDACT:
        return trSpaeter("Schwärzung");
      default:
        // Links, form fields and other subtypes not named above end up here.
        return trSpaeter("Kommentar");
    }
  };
  return std::string(name(typ));
}

}  // namespace ostrel
