// Annotations turned into other kinds, and the look of one given to others.
#include <cmath>
#include <numbers>

#include "data/modell/anmerkungen/anmerkung_anordnen.h"
#include "grund/text.h"

namespace ostrel {
namespace {

constexpr Farbe ROT = 0xFFD32F2F, BLAU = 0xFF1565C0;
// Limits for `alsLinien`: edges of an open line, and corners of a closed shape. An ellipse has 32
// corners here and so is never split.
constexpr size_t MEISTE_KANTEN = 50, MEISTE_ECKEN = 12;
constexpr int ELLIPSE_ECKEN = 32;

bool istZug(AnmerkungsArt art) { return art == AnmerkungsArt::streckenzug || art == AnmerkungsArt::polylinie; }

// What people have said about the annotation goes along.
AnmerkungsDaten mitGespraech(const Anmerkung& a, AnmerkungsArt art, std::vector<PdfPunkt> punkte) {
  // Fields not named here start at their defaults; the look is up to the caller, `alsArt` or
  // `alsFlaeche`.
  return {.art = art,
          .punkte = std::move(punkte),
          .autor = a.autor,
          .antworten = a.antworten,
          .status = a.status,
          .statusAutor = a.statusAutor,
          .statusZeit = a.statusZeit,
          .fruehereUrteile = a.fruehereUrteile,
          .ebene = a.ebene,
          .name = a.name};
}

// Carries over the look as far as the new kind can show it: a filled rectangle turned into a line
// loses its fill, and only a polygon keeps a cloudy border. Line ends are not copied;
// `alsStreckenzug` adds them itself.
AnmerkungPtr alsArt(const Anmerkung& a, AnmerkungsArt art, std::vector<PdfPunkt> punkte) {
  AnmerkungsDaten k = mitGespraech(a, art, std::move(punkte));
  k.farbe = a.farbe;
  k.breite = a.breite;
  k.text = textAlsForm(a);
  k.gefuellt = fuellbar(art) && a.gefuellt;
  k.deckkraft = a.deckkraft;
  k.druckbar = a.druckbar;
  k.fuellfarbe = a.fuellfarbe;
  k.strichmuster = a.strichmuster;
  k.wolkig = art == AnmerkungsArt::vieleck ? a.wolkig : 0;
  return neueAnmerkung(std::move(k));
}

// Takes only the frame from the look of `a`: the width is always 2, and colour and text come from
// the caller. Without a text the new annotation has none, whatever `a` said.
AnmerkungPtr alsFlaeche(const Anmerkung& a, AnmerkungsArt art, Farbe farbe, std::string text = {}) {
  const auto ecken = a.rahmen().ecken();
  AnmerkungsDaten k = mitGespraech(a, art, {ecken.begin(), ecken.end()});
  k.farbe = farbe;
  k.breite = 2;
  k.text = std::move(text);
  return neueAnmerkung(std::move(k));
}

}  // namespace

// A measurement joins its text and its comment: "5 m" and "wall" become two lines, and if one is
// empty the other stands alone. Other kinds give their text unchanged.
std::string textAlsForm(const Anmerkung& a) {
  if (!istMessung(a.art) || a.text.empty()) return istMessung(a.art) ? a.messKommentar : a.text;
  return a.text + (a.messKommentar.empty() ? "" : "\n" + a.messKommentar);
}

std::vector<PdfPunkt> konturPunkte(const Anmerkung& a) {
  if (a.punkte.empty()) return {};
  const PdfRechteck r = a.rahmen();
  switch (a.art) {
    case AnmerkungsArt::rechteck:
    case AnmerkungsArt::wolke:
      // Clockwise from the upper left, whichever two corners were stored.
      return {{r.links, r.oben}, {r.rechts, r.oben}, {r.rechts, r.unten}, {r.links, r.unten}};
    case AnmerkungsArt::ellipse: {
      std::vector<PdfPunkt> aus;
      for (int i = 0; i < ELLIPSE_ECKEN; ++i) {
        // Starts at the top and goes clockwise like the rectangle, hence the minus.
        const double w = std::numbers::pi / 2 - i * 2 * std::numbers::pi / ELLIPSE_ECKEN;
        aus.push_back(r.mitte() + PdfPunkt{r.breite() / 2 * std::cos(w), r.hoehe() / 2 * std::sin(w)});
      }
      return aus;
    }
    case AnmerkungsArt::vieleck:
      return a.punkte.size() > 2 ? a.punkte : std::vector<PdfPunkt>();
    default:
      return {};
  }
}

std::vector<PdfPunkt> offenerZug(std::vector<PdfPunkt> punkte) {
  // Drops the repeated corner of a closed line, A B C A becoming A B C, as a polygon closes by
  // itself. Only exactly equal points count.
  if (punkte.size() > 2 && punkte.front() == punkte.back()) punkte.pop_back();
  return punkte;
}

AnmerkungPtr alsVieleck(const Anmerkung& a) {
  if (a.art == AnmerkungsArt::vieleck) return nullptr;
  std::vector<PdfPunkt> ecken = istZug(a.art) ? offenerZug(a.punkte) : konturPunkte(a);
  // Counted after the closing point is gone: a line that goes out and straight back has two
  // corners left and gives null.
  return ecken.size() > 2 ? alsArt(a, AnmerkungsArt::vieleck, std::move(ecken)) : nullptr;
}

AnmerkungPtr alsStreckenzug(const Anmerkung& a) {
  if (zweiKlicks(a.art) && a.punkte.size() > 1) {
    // Only the first and last point are kept. The ends are asked through the methods, not the
    // fields, because an unset end means an arrowhead for an arrow but not for the new kind.
    return alsArt(a, AnmerkungsArt::streckenzug, {a.punkte.front(), a.punkte.back()})->kopie([&](AnmerkungsDaten& k) {
      k.anfang = a.linienAnfang();
      k.ende = a.linienEnde();
      k.anfangSkala = a.anfangSkala;
      k.endeSkala = a.endeSkala;
    });
  }
  std::vector<PdfPunkt> kontur = konturPunkte(a);
  if (kontur.empty()) return nullptr;
  // A line does not close by itself, so the first corner is repeated: an ellipse ends up with 33
  // points.
  kontur.push_back(kontur.front());
  return alsArt(a, AnmerkungsArt::streckenzug, std::move(kontur));
}

std::vector<AnmerkungPtr> alsLinien(const Anmerkung& a) {
  std::vector<PdfPunkt> zug = istZug(a.art) ? a.punkte : konturPunkte(a);
  // Too many pieces give an empty result, not a shortened one. A line of 51 points still makes 50
  // pieces.
  if (zug.size() > (istZug(a.art) ? MEISTE_KANTEN + 1 : MEISTE_ECKEN)) return {};
  if (!istZug(a.art) && !zug.empty()) zug.push_back(zug.front());
  std::vector<AnmerkungPtr> aus;
  for (size_t i = 1; i < zug.size(); ++i) {
    const AnmerkungPtr linie = alsArt(a, AnmerkungsArt::linie, {zug[i - 1], zug[i]});
    // Only the first piece keeps the replies; the others go through `dupliziert`, so that one
    // conversation does not appear once per edge.
    aus.push_back(i == 1 ? linie : dupliziert(*linie, 0));
  }
  return aus;
}

AnmerkungPtr alsRechteck(const Anmerkung& a) {
  if (a.art != AnmerkungsArt::link && a.art != AnmerkungsArt::schwaerzung) return nullptr;
  return alsFlaeche(a, AnmerkungsArt::rechteck, a.art == AnmerkungsArt::link ? BLAU : ROT);
}

AnmerkungPtr alsSchwaerzung(const Anmerkung& a) {
  return a.art == AnmerkungsArt::rechteck ? alsFlaeche(a, AnmerkungsArt::schwaerzung, ROT) : nullptr;
}

AnmerkungPtr alsLink(const Anmerkung& a, std::string_view ziel) {
  std::string text = getrimmt(ziel);
  // The destination is trimmed first, so one made of blanks counts as none and gives null.
  if (a.art != AnmerkungsArt::rechteck || text.empty()) return nullptr;
  return alsFlaeche(a, AnmerkungsArt::link, a.farbe, std::move(text));
}

// ---------------------------------------------------------------- the look of one for others

bool hatTextformat(AnmerkungsArt art) {
  return art == AnmerkungsArt::text || art == AnmerkungsArt::textkasten || art == AnmerkungsArt::legende;
}

// `schrift` is set only if `a` is of a kind with text. `mitStil` and `mitTextformat` take its
// absence as nothing to pass on.
AnmerkungsStil stilVon(const Anmerkung& a) {
  AnmerkungsStil s{a.farbe, a.breite, a.deckkraft, a.gefuellt, a.fuellfarbe, a.strichmuster, a.wolkig};
  if (hatTextformat(a.art)) s.schrift = AnmerkungsStil::Schrift{a.format, a.schriftgroesse, a.textfarbe};
  return s;
}

// Each value is taken only where the kind of `a` can use it. Text marks and annotations placed by
// a tap keep their own width.
AnmerkungPtr mitAussehen(const Anmerkung& a, const AnmerkungsStil& s) {
  return a.kopie([&](AnmerkungsDaten& k) {
    k.farbe = s.farbe;
    if (!istMarkierung(a.art) && !perTipp(a.art)) k.breite = s.breite;
    if (fuellbar(a.art)) {
      k.gefuellt = s.gefuellt;
      k.fuellfarbe = s.fuellfarbe;
    }
    if (hatDeckkraft(a.art)) k.deckkraft = s.deckkraft;
    if (a.musterfaehig()) k.strichmuster = s.strichmuster;
    if (a.wolkenfaehig()) k.wolkig = s.wolkig;
  });
}

// Of the font only the format goes over; size and text colour stay as they are, unlike in
// `mitTextformat`.
AnmerkungPtr mitStil(const Anmerkung& a, const AnmerkungsStil& s) {
  return mitAussehen(a, s)->kopie([&](AnmerkungsDaten& k) {
    if (hatTextformat(a.art) && s.schrift) k.format = s.schrift->format;
  });
}

AnmerkungPtr mitTextformat(const Anmerkung& a, const AnmerkungsStil& s) {
  // Returns the same object, not a copy, so comparing pointers tells that nothing changed.
  if (!hatTextformat(a.art) || !s.schrift) return a.shared_from_this();
  return a.kopie([&](AnmerkungsDaten& k) {
    k.format = s.schrift->format;
    k.schriftgroesse = s.schrift->groesse;
    // A style without a text colour leaves the present one in place.
    if (s.schrift->farbe) k.textfarbe = s.schrift->farbe;
  });
}

}  // namespace ostrel
