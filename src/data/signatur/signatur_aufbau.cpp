/*
 * Works out where the lines of text and the graphic of a visible signature go in a box of given
 * size, without drawing anything. signaturAufbau divides the box, has zeilenVon collect the lines
 * and setzen give them one common size, and then adds either the large name or the rectangle of
 * the graphic. It needs the graphic's ratio of width to height beforehand: signaturBild decodes
 * the picture, and grafikVerhaeltnis takes the ratio from that or from the stored signature. Text
 * is measured with the standard font's widths where these suffice, and otherwise through
 * andereSchriftBreite.
 */
#include "data/signatur/signatur_aufbau.h"

#include <algorithm>
#include <cstdio>

#include "data/bilder/bild_sicher.h"
#include "data/modell/text/schrift_breiten.h"
#include "data/pdf_roh/formular/feld_bilder.h"
#include "data/signatur/signatur_malen.h"
#include "grund/text.h"
#include "l10n/datum.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

using Zeile = SignaturAufbau::Zeile;

// "05.03.2025 14:07:09 +01:00", local time
std::string signaturDatum(Zeitpunkt zeit) {
  const std::time_t sekunden = std::chrono::system_clock::to_time_t(zeit);
  std::tm t{};
  localtime_r(&sekunden, &t);
  // The offset in minutes loses its sign here, so that the sign is written once in front: -12600
  // seconds become 210 minutes and then " -03:30".
  const long versatz = std::labs(t.tm_gmtoff) / 60;
  char zone[32];
  std::snprintf(zone, sizeof zone, " %c%02ld:%02ld", t.tm_gmtoff < 0 ? '-' : '+', versatz / 60, versatz % 60);
  return datumSchreiben(datumVon(zeit), std::string(datumMuster()) + " HH:MM:ss") + zone;
}

std::vector<Zeile> zeilenVon(const SignaturStil& s, const SignaturTexte& t) {
  std::vector<Zeile> aus;
  const auto dazu = [&](std::string text, bool fett = false) {
    aus.push_back({.fett = fett, .text = std::move(text)});
  };
  // A line whose switch is off, or whose text is blank after trimming, is left out altogether, so
  // that no label stands without a value.
  const auto angabe = [&](bool zeigen, std::string_view beschriftung, const std::string& text) {
    const std::string wert = getrimmt(text);
    if (zeigen && !wert.empty()) dazu((s.beschriftung ? tr(beschriftung) : "") + wert);
  };
  if (s.beschriftung) dazu(tr("Digital signiert von"));
  // The name is added whatever the switches say, so the list is never empty and setzen can divide
  // by its length.
  dazu(s.angezeigterName(t.name), true);
  for (const std::string& zeile : geteilt(s.zusatz, "\n")) {
    if (const std::string text = getrimmt(zeile); !text.empty()) dazu(text);
  }
  angabe(s.datum, trSpaeter("Datum: "), signaturDatum(t.zeit));
  angabe(s.grund, trSpaeter("Grund: "), t.grund);
  angabe(s.ort, trSpaeter("Ort: "), t.ort);
  angabe(s.aussteller, trSpaeter("Aussteller: "), t.aussteller);
  return aus;
}

// At size 1, also of what other fonts must show.
double helveticaBreite(std::string_view text, bool fett) {
  return standardSchriftReicht(text) ? standardTextBreite(text, fett, "helvetica") : andereSchriftBreite(text, fett);
}

// All lines in one size, as a block in the middle of the area's height.
void setzen(std::vector<Zeile>& zeilen, const PdfRechteck& flaeche) {
  const double anzahl = double(zeilen.size()), hoehe = flaeche.hoehe();
  double laengste = 0;
  for (const Zeile& z : zeilen) laengste = std::max(laengste, helveticaBreite(z.text, z.fett));
  // A line takes 1.2 times its size in height. Five lines in an area 60 high and 90 wide start at
  // size 10; if the longest is 12 wide at size 1, the width brings that down to 7.5. The lower
  // bound of 2.5 is applied last and so wins over both fits.
  double groesse = std::min(hoehe / (1.2 * anzahl), 11.0);
  if (laengste > 0) groesse = std::min(groesse, flaeche.breite() / laengste);
  groesse = std::max(groesse, 2.5);
  // The first baseline lies 0.8 of the size below the top of the centred block. With five lines of
  // size 7.5 in a height of 60 the block is 45 high and the baseline is at 52.5 - 6 = 46.5 above
  // the lower edge.
  double y = flaeche.unten + (hoehe + 1.2 * anzahl * groesse) / 2 - 0.8 * groesse;
  for (Zeile& z : zeilen) {
    z.groesse = groesse;
    z.x = flaeche.links;
    z.y = y;
    y -= 1.2 * groesse;
  }
}

// The largest rectangle with this ratio of width to height, centred in the area. In an area of 100
// by 50 a ratio of 1 would need a height of 100, so the height decides and the result is 50 by 50.
PdfRechteck eingepasst(const PdfRechteck& flaeche, double verhaeltnis) {
  const bool hoch = flaeche.breite() / verhaeltnis > flaeche.hoehe();
  const double b = hoch ? verhaeltnis * flaeche.hoehe() : flaeche.breite(),
               h = hoch ? flaeche.hoehe() : b / verhaeltnis;
  const PdfPunkt m = flaeche.mitte();
  return {m.x - b / 2, m.y - h / 2, m.x + b / 2, m.y + h / 2};
}

}  // namespace

SignaturAufbau signaturAufbau(const SignaturStil& stil, std::optional<double> verhaeltnis, const SignaturTexte& texte,
                              double breite, double hoehe) {
  const double d = std::max(2.0, 0.06 * std::min(breite, hoehe));
  // The name can be drawn without a ratio; the other graphics need one, or the text gets the whole
  // box. The later use of *verhaeltnis relies on this condition.
  const bool mitGrafik = stil.grafik == SignaturGrafik::name || (stil.grafik != SignaturGrafik::keine && verhaeltnis);
  PdfRechteck text{d, d, breite - d, hoehe - d}, grafik = text;
  if (mitGrafik && breite >= hoehe) {
    // The graphic takes the left 45 percent of a wide box, or the top 45 percent of a tall one,
    // with a gap of d between the parts. At 200 by 100, d is 6: the graphic runs from 6 to 87 and
    // the text from 93 to 194.
    grafik.rechts = 0.45 * breite - d / 2;
    text.links = 0.45 * breite + d / 2;
  } else if (mitGrafik) {
    grafik.unten = hoehe - 0.45 * hoehe + d / 2;
    text.oben = hoehe - 0.45 * hoehe - d / 2;
  }
  const auto platz = [](const PdfRechteck& r) { return r.breite() > 0 && r.hoehe() > 0; };

  SignaturAufbau aus;
  if (platz(text)) {
    aus.zeilen = zeilenVon(stil, texte);
    setzen(aus.zeilen, text);
  }
  if (!mitGrafik || !platz(grafik)) return aus;
  if (stil.grafik == SignaturGrafik::name) {
    const std::string name = stil.angezeigterName(texte.name);
    const double b = helveticaBreite(name, false);
    // An empty name has no width, and the height alone then sets the size, which avoids a division
    // by zero.
    const double groesse = b > 0 ? std::min(0.55 * grafik.hoehe(), grafik.breite() / b) : 0.55 * grafik.hoehe();
    const PdfPunkt m = grafik.mitte();
    // Inserted only after setzen has run, which would otherwise give this line the common size and
    // a place in the block. The baseline lies 0.36 of the size below the middle, about half the
    // height of a capital.
    aus.zeilen.insert(aus.zeilen.begin(), {false, groesse, name, m.x - b * groesse / 2, m.y - 0.36 * groesse});
  } else if (*verhaeltnis > 0) {
    aus.grafik = eingepasst(grafik, *verhaeltnis);
  }
  return aus;
}

std::optional<Bildpunkte> signaturBild(const SignaturStil& stil) {
  if (stil.grafik == SignaturGrafik::unterschrift && stil.unterschrift && stil.unterschrift->png)
    return bildSicherDekodieren(*stil.unterschrift->png);
  if (stil.grafik == SignaturGrafik::bild && stil.bildDatei)
    return bildSicherDekodieren(*stil.bildDatei, {.laengste = 1000});
  return std::nullopt;
}

// For a stored signature the ratio comes from the style itself, so strokes work without a decoded
// picture. For a picture the cast comes before the division, so 3 by 2 pixels give 1.5 and not 1.
std::optional<double> grafikVerhaeltnis(const SignaturStil& stil, const std::optional<Bildpunkte>& bild) {
  if (stil.grafik == SignaturGrafik::unterschrift && stil.unterschrift) return stil.unterschrift->verhaeltnis;
  if (stil.grafik == SignaturGrafik::bild && bild) return double(bild->breite) / bild->hoehe;
  return std::nullopt;
}

bool standardSchriftReicht(std::string_view text) {
  // The text "(?)" is taken as the sign of a character that could not be converted. A real
  // question mark would look the same and is therefore let through first.
  return std::ranges::all_of(zuUtf32(text),
                             [](char32_t c) { return c == '?' || winAnsiText(zeichenUtf8(c)) != "(?)"; });
}

}  // namespace ostrel
