/*
 * Turns an annotation into lines of text that carry their own baseline, size, colour and room.
 * `gesetzterText` chooses by kind between the builders for text blocks, stamps and measurements; a
 * block also has its lines assigned to paragraphs by `absatzweiseRichten`. No width of a framed
 * line is final here: the caller measures the text in the font it really uses and passes that
 * width to `lage` and `striche`, which both derive the narrowing from it. `gemalt` gives the
 * string to draw, which may differ from `text` by a direction mark.
 */
#include "data/modell/anmerkungen/anmerkung_satz.h"

#include <algorithm>
#include <cmath>

#include "grund/leserichtung.h"
#include "grund/text.h"

namespace ostrel {
namespace {

Farbe mitAlphaVon(Farbe farbe, Farbe alpha) { return (farbe & 0xFFFFFF) | (alpha & 0xFF000000); }

std::vector<SatzZeile> block(const Anmerkung& a) {
  const double s = a.schriftgroesse;
  const bool kasten = a.art != AnmerkungsArt::text;
  const std::vector<std::string> texte = kasten ? a.kastenZeilen() : geteilt(a.text, "\n");
  const SichtAchsen achsen = sichtAchsen(a.drehung);
  PdfPunkt ecke = a.punkte.empty() ? PdfPunkt() : a.punkte[0];
  double platz = 0;
  if (kasten) {
    const PdfRechteck r = a.kastenRechteck();
    // The inset of 0.4 of the font size is taken along the axes of reading, so it stays at the
    // upper left of turned text too.
    ecke = sichtPunkt(a.kastenObenLinks(), a.drehung, 0.4 * s, 0.4 * s);
    // An odd quarter turn lets the lines run along the frame's height. A side of 100 at size 12
    // leaves 100 - 9.6 = 90.4.
    platz = (a.drehung & 1 ? r.hoehe() : r.breite()) - 0.8 * s;
  } else {
    // Without a frame the longest line is the room, and shorter lines are centred or set right
    // against it.
    for (const std::string& t : texte) platz = std::max(platz, a.format.textBreite(t) * s);
  }
  std::vector<SatzZeile> aus;
  for (size_t i = 0; i < texte.size(); ++i)
    aus.push_back({.text = texte[i],
                   .format = a.format,
                   .groesse = s,
                   .farbe = gedeckt(a, kasten ? a.schriftFarbe() : a.farbe),
                   .anfang = ecke + achsen.y * (0.9 * s + 1.2 * s * a.format.zeilenabstand * double(i)),
                   .achsen = achsen,
                   .platz = platz,
                   .ausrichtung = faktor(a.format.ausrichtung),
                   .einpassen = kasten});  // a saved file may have to bring a wider font, and ends at the frame
  absatzweiseRichten(aus, a.text);
  return aus;
}

std::vector<SatzZeile> stempel(const Anmerkung& a) {
  const PdfRechteck r = a.rahmen();
  const bool quer = a.drehung & 1, courier = a.format.schrift == TextSchrift::courier;
  const double b = quer ? r.hoehe() : r.breite(), h = quer ? r.breite() : r.hoehe(), platz = b - 0.4 * h;
  const auto [titel, rest] = a.stempelZeilen();
  const bool zwei = !rest.empty();
  const SichtAchsen achsen = sichtAchsen(a.drehung);
  std::vector<SatzZeile> aus;
  // `jeZeichen` is an estimate of a character's width; `tiefe` the baseline below the middle.
  const auto dazu = [&](const std::string& text, bool fett, double groesste, double jeZeichen, auto tiefe) {
    const double zeichen = std::max<double>(1, double(utf16Laenge(text)));
    // Ten characters of 0.68 in a room of 88 allow 88 / 6.8 = 12.9, even if `groesste` is 15.
    const double groesse = std::min(groesste, platz / (zeichen * jeZeichen));
    // Negated so that NaN is dropped too. A stamp narrower than 0.4 of its height has a negative
    // room and gets no line.
    if (!(groesse > 0)) return;
    SatzZeile z{.text = text,
                .format = a.format,
                .groesse = groesse,
                .farbe = gedeckt(a, a.farbe),
                .achsen = achsen,
                .platz = platz,
                .ausrichtung = 0.5,
                .einpassen = true};
    z.format.fett = fett;
    z.format.unterstrichen = z.format.durchgestrichen = false;
    z.anfang = r.mitte() - achsen.x * (platz / 2) + achsen.y * tiefe(groesse);
    aus.push_back(std::move(z));
  };
  // For a height of 100, a title of size 40 above a second line has its baseline at 32 - 33 = -1,
  // just above the middle; the second line at size 18 has it at 16 + 14.4 = 30.4 below.
  dazu(titel, true, (zwei ? 0.4 : 0.5) * h, courier ? 0.6 : 0.68,
       [&](double g) { return zwei ? 0.8 * g - 0.33 * h : 0.36 * g; });
  if (zwei) dazu(rest, false, 0.18 * h, courier ? 0.6 : 0.52, [&](double g) { return 0.16 * h + 0.8 * g; });
  return aus;
}

std::vector<SatzZeile> messung(const Anmerkung& a) {
  std::vector<SatzZeile> aus;
  if (a.art == AnmerkungsArt::zaehlen) {
    const double r = a.markenRadius();
    for (size_t i = 0; i < a.punkte.size(); ++i) {
      const std::string nummer = std::to_string(i + 1);
      // More digits need smaller ones: a radius of 10 gives sizes 12, 9.5 and 7. The room stays 0,
      // so an alignment of 0.5 centres the number on its point.
      const double s = r * (nummer.size() == 1 ? 1.2 : nummer.size() == 2 ? 0.95 : 0.7);
      const SichtAchsen achsen = sichtAchsen(a.drehung);
      aus.push_back({.text = nummer,
                     .groesse = s,
                     .farbe = 0xFFFFFFFF,
                     .anfang = a.punkte[i] + achsen.y * (0.35 * s),
                     .achsen = achsen,
                     .ausrichtung = 0.5});
    }
  }
  const std::string text = a.messText();
  if (text.empty() || a.punkte.empty()) return aus;
  const MessBeschriftung lage = a.messLage();
  const double s = a.messSchriftgroesse();
  aus.push_back({.text = text,
                 .groesse = s,
                 .farbe = mitAlphaVon(a.messTextFarbe(), a.farbe),
                 .anfang = lage.ecken()[0] + lage.achseY * (0.95 * s),
                 .achsen = {lage.achseX, lage.achseY},
                 .platz = lage.breite,
                 .ausrichtung = 0.5});
  return aus;
}

}  // namespace

// Breaking a text drops blanks, so lines are matched to paragraphs by counting the other bytes.
// The lines must hold the same characters in the same order as `text`.
void absatzweiseRichten(std::vector<SatzZeile>& zeilen, const std::string& text) {
  const auto zeichen = [](const std::string& t) {
    return std::ranges::count_if(t, [](char c) { return c < 0 || c > ' '; });
  };
  auto zeile = zeilen.begin();
  for (const std::string& absatz : geteilt(text, "\n")) {
    const int richtung = ersteRichtung(zuUtf32(absatz));
    // A blank paragraph takes no line. Its empty line is passed over by the next paragraph, from
    // whose count it subtracts nothing.
    for (auto offen = zeichen(absatz); offen > 0 && zeile != zeilen.end(); ++zeile) {
      offen -= zeichen(zeile->text);
      if (!zeile->text.empty()) zeile->richtung = richtung;
    }
  }
}

std::string SatzZeile::gemalt() const {
  const int eigene = ersteRichtung(zuUtf32(text));
  // A line without a direction of its own needs a mark only in a paragraph read from the right.
  if (richtung == 0 || eigene == richtung || (eigene == 0 && richtung < 0)) return text;
  return (richtung > 0 ? "\u200F" : "\u200E") + text;
}

Farbe gedeckt(const Anmerkung& a, Farbe farbe) {
  if (!hatDeckkraft(a.art) || a.deckkraft >= 1) return farbe;
  // Replaces the colour's alpha instead of multiplying it: an opacity of 0.5 gives 128, whatever
  // was there.
  return (farbe & 0xFFFFFF) | Farbe(std::lround(std::clamp(a.deckkraft, 0.0, 1.0) * 255)) << 24;
}

SatzZeile::Lage SatzZeile::lage(double breite) const {
  // A width of 120 in a room of 90 gives 0.75 and leaves nothing to shift; a width of 60 stays as
  // it is and moves by 15 when centred.
  const double enger = einpassen && breite > platz && breite > 0 ? platz / breite : 1;
  return {anfang + achsen.x * ((platz - breite * enger) * ausrichtung), enger};
}

std::vector<Linienzug> SatzZeile::striche(double breite) const {
  std::vector<Linienzug> aus;
  if (!(breite > 0)) return aus;
  const Lage l = lage(breite);
  const auto strich = [&](double hoehe) {
    // `achsen.y` points down, so a positive `hoehe` lies above the baseline.
    const PdfPunkt p = l.anfang - achsen.y * hoehe;
    aus.push_back({p, p + achsen.x * (breite * l.enger)});
  };
  if (format.unterstrichen) strich(-0.12 * groesse);
  if (format.durchgestrichen) strich(0.3 * groesse);
  return aus;
}

std::vector<SatzZeile> gesetzterText(const Anmerkung& a) {
  switch (a.art) {
    case AnmerkungsArt::text:
    case AnmerkungsArt::textkasten:
    case AnmerkungsArt::legende:
      return block(a);
    case AnmerkungsArt::stempel:
      return a.punkte.empty() ? std::vector<SatzZeile>() : stempel(a);
    default:
      return istMessung(a.art) ? messung(a) : std::vector<SatzZeile>();
  }
}

}  // namespace ostrel
