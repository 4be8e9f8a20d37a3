/*
 * Lays out a table as page texts: one entry with the grid and the header's fill, then one for each
 * filled cell. A font size is estimated from the row height and the widest word, then the rows are
 * set and measured, with smaller type each time until they fit the sheet. Only then is the corner
 * moved onto the sheet and everything placed from it. Widths are measured in font sizes, so cell
 * widths are divided by the size before wrapping.
 */
#include "data/modell/seiten/seiten_text.h"

#include <algorithm>
#include <cmath>

#include "data/modell/text/schrift_breiten.h"
#include "grund/text.h"

namespace ostrel {
namespace {

constexpr double RAND = 2.5;   // between a cell's border and its text
constexpr double ZEILE = 1.2;  // from one line of text to the next, in font sizes
// The first caps the size, the second is as far as type shrinks to keep words whole, and below the
// third no further try is made.
constexpr double GROESSTE_SCHRIFT = 9, LESBARE_SCHRIFT = 5, KLEINSTE_SCHRIFT = 4;

double wortbreite(std::string_view wort, bool fett) { return standardTextBreite(wort, fett, "helvetica"); }

double breitestesWort(const std::string& text, bool fett) {
  double aus = 0;
  for (const std::string& wort : woerter(text)) aus = std::max(aus, wortbreite(wort, fett));
  return aus;
}

// Words that are wider than the cell go on in the next line.
std::string umbrochen(const std::string& text, bool fett, double breite) {
  std::string passend;
  for (const std::string& wort : geteilt(text, " ")) {
    if (!passend.empty()) passend += ' ';
    std::string zeile;
    // Goes by code points, so a character of several bytes is never cut.
    for (const char32_t c : zuUtf32(wort)) {
      const std::string zeichen = zeichenUtf8(c);
      // A line takes at least one character, even one wider than the cell; otherwise empty lines
      // would pile up.
      if (!zeile.empty() && c != '\n' && wortbreite(zeile + zeichen, fett) > breite)
        passend += std::exchange(zeile, "") + "\n";
      zeile += zeichen;
      if (c == '\n') passend += std::exchange(zeile, "");
    }
    passend += zeile;
  }
  // Overwide words are cut by now, so wrapping between words finds pieces that fit.
  std::vector<std::string> aus;
  for (const std::string& zeile : geteilt(passend, "\n"))
    for (std::string& teil : textUmbrechen(
             zeile, [&](std::string_view w) { return wortbreite(w, fett); }, breite))
      aus.push_back(std::move(teil));
  return verbunden(aus, "\n");
}

}  // namespace

std::vector<SeitenText> tabelleAlsSeitenTexte(const PdfRechteck& platz, const TabellenVorlage& tabelle, int drehung,
                                              const std::optional<PdfRechteck>& blatt) {
  const size_t spalten = tabelle.spalten(), zeilen = tabelle.zeilen.size();
  if (spalten == 0) return {};
  // As the page is shown: from the table's upper left corner to the right, and down.
  const auto groesseVon = [drehung](const PdfRechteck& r) {
    // After an odd number of quarter turns, the shown width is the height in page space.
    return drehung % 2 == 0 ? std::pair(r.breite(), r.hoehe()) : std::pair(r.hoehe(), r.breite());
  };
  const auto [gezogen, hoch] = groesseVon(platz);
  // Without a sheet the height has no limit, and the first layout is taken.
  const auto [platzBreit, platzHoch] = blatt ? groesseVon(*blatt) : std::pair(gezogen, HUGE_VAL);
  const double breite = std::min(gezogen, platzBreit), spalte = breite / double(spalten);
  double mindestens = hoch / double(zeilen);  // a row's height as it was drawn

  std::vector<std::vector<std::string>> texte;
  std::vector<double> y;  // of the lines between the rows
  // A row 10 high gives size 7; one 20 high would give 14 and is held at 9.
  double groesse = std::min(0.7 * mindestens, GROESSTE_SCHRIFT);
  const double platzImFeld = spalte - 2 * RAND;
  const auto fett = [&](size_t zeile) { return tabelle.kopfzeile && zeile == 0; };
  double breitestes = 0;  // each word stays whole, as long as it can be read
  for (size_t z = 0; z < zeilen; ++z)
    for (const std::string& text : tabelle.zeilen[z]) breitestes = std::max(breitestes, breitestesWort(text, fett(z)));
  // With 48 points of room, a word 8 font sizes wide allows size 6. With 24 it would need 3, so 5
  // is used and the word is broken.
  if (breitestes > 0) groesse = std::min(groesse, std::max(LESBARE_SCHRIFT, platzImFeld / breitestes));
  // The first pass keeps the drawn row height. Later ones drop it, so rows close up around their
  // text, and take a tenth off the size.
  for (;; groesse *= 0.9, mindestens = 0) {
    texte.clear();
    y = {0};
    for (const std::vector<std::string>& zeile : tabelle.zeilen) {
      double hoehe = mindestens;
      std::vector<std::string>& aus = texte.emplace_back();
      for (size_t s = 0; s < std::min(spalten, zeile.size()); ++s) {
        const std::string text = getrimmt(zeile[s]);
        aus.push_back(text.empty() ? text : umbrochen(text, fett(texte.size() - 1), platzImFeld / groesse));
        const auto reihen = double(1 + std::ranges::count(aus.back(), '\n'));
        // On the first pass one line leaves the row as drawn. Two lines at size 9 need 2 * 1.2 * 9
        // + 5 = 26.6.
        if (reihen > 1 || mindestens == 0) hoehe = std::max(hoehe, reihen * ZEILE * groesse + 2 * RAND);
      }
      y.push_back(y.back() + hoehe);
    }
    // The small allowance keeps rounding errors from forcing another pass.
    if (y.back() <= platzHoch + 0.01) break;
    // Tested after a failed try: from 4.05 the size still goes to 3.645 before an empty result is
    // returned.
    if (groesse < KLEINSTE_SCHRIFT) return {};
  }

  PdfPunkt ecke = rahmenPunkt(platz, drehung, 0, 0);
  if (blatt) {
    const PdfRechteck r = sichtRechteck(ecke, drehung, breite, y.back());
    // A right edge 10 beyond the sheet moves the corner by -10. The outer max lets the left edge
    // win if both cannot fit.
    ecke.x += std::max(blatt->links - r.links, std::min(0.0, blatt->rechts - r.rechts));
    ecke.y += std::max(blatt->unten - r.unten, std::min(0.0, blatt->oben - r.oben));
  }
  const auto punkt = [&](double rechts, double runter) { return sichtPunkt(ecke, drehung, rechts, runter); };

  SeitenText gitter{.linienfarbe = tabelle.linienfarbe, .linienbreite = tabelle.linienbreite, .position = ecke};
  // `y` holds one value more than there are rows, so this draws the upper and lower borders too.
  for (const double h : y) gitter.linien.push_back({punkt(0, h), punkt(breite, h)});
  for (size_t i = 0; i <= spalten; ++i) {
    const double x = spalte * double(i);
    gitter.linien.push_back({punkt(x, 0), punkt(x, y.back())});
  }
  if (tabelle.kopfzeile)
    gitter.rechtecke.push_back({PdfRechteck::ausPunkten(punkt(0, 0), punkt(breite, y[1])), tabelle.kopffarbe});

  // The grid comes first in the result; the cells follow row by row, and empty ones get no entry.
  std::vector<SeitenText> aus{std::move(gitter)};
  for (size_t z = 0; z < zeilen; ++z)
    for (size_t s = 0; s < texte[z].size(); ++s)
      if (!texte[z][s].empty())
        aus.push_back({.position = punkt(spalte * double(s) + RAND, y[z] + RAND),
                       .text = std::move(texte[z][s]),
                       .groesse = groesse,
                       .schrift = tabelle.kopfzeile && z == 0 ? "Helvetica-Bold" : "Helvetica",
                       .drehung = drehung});
  return aus;
}

}  // namespace ostrel
