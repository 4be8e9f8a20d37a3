/*
 * Snaps drags on a page to its lines of text, and reads the text that lies in the resulting
 * rectangles. The ends of a drag find their nearest characters; within one line the dragged area
 * decides, across several the reading order does. Text on its side is turned upright by Lesart,
 * handled there and turned back. Text and rectangles belong together by index, and y grows
 * upwards. Apart from this, schreibweiseAendern changes the case of a text.
 */
#include "data/modell/text/text_einrasten.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

#include <unicode/uchar.h>

#include "data/modell/text/trennstriche.h"
#include "grund/text.h"
#include "grund/trennstrich.h"

namespace ostrel {
namespace {

// The lists may differ in length; only below the shorter one has an index both a character and a
// rectangle.
size_t anzahl(const SeitenZeichen& z) { return std::min(z.text.size(), z.rechtecke.size()); }

bool sichtbar(const SeitenZeichen& z, size_t i) {
  return !u_isUWhiteSpace(z.text[i]) && z.rechtecke[i].breite() > 0 && z.rechtecke[i].hoehe() > 0;
}

bool vonRechts(char16_t c) {
  const UCharDirection d = u_charDirection(c);
  return d == U_RIGHT_TO_LEFT || d == U_RIGHT_TO_LEFT_ARABIC;
}

// Shared height; negative where one lies wholly above the other.
double ueberlappung(const PdfRechteck& a, const PdfRechteck& b) {
  return std::min(a.oben, b.oben) - std::max(a.unten, b.unten);
}

// Measured against the lower of the two, so a small sign can still belong to a tall line.
bool gleicheZeile(const PdfRechteck& a, const PdfRechteck& b) {
  return ueberlappung(a, b) > std::min(a.hoehe(), b.hoehe()) / 2;
}

// The lines of characters in the order in which they are read. What stands beside a line but was read after others is
// in another column; only raised and lowered signs come between the parts of one line.
std::vector<PdfRechteck> gelesenZusammenfassen(const std::vector<PdfRechteck>& zeichen) {
  std::vector<PdfRechteck> zeilen;
  for (const PdfRechteck& r : zeichen) {
    // Looks back past lines that are not this one but have their middle within a line's height,
    // such as a raised "2". So what follows "m²" rejoins the line of the "m" instead of starting a
    // new one.
    size_t i = zeilen.size();
    while (i > 0 && !gleicheZeile(zeilen[i - 1], r) &&
           std::fabs(zeilen[i - 1].mitte().y - r.mitte().y) < std::max(zeilen[i - 1].hoehe(), r.hoehe()))
      --i;
    if (i > 0 && gleicheZeile(zeilen[i - 1], r))
      zeilen[i - 1] = zeilen[i - 1].vereint(r);
    else
      zeilen.push_back(r);
  }
  return zeilen;
}

// From top to bottom.
std::vector<PdfRechteck> zeilenZusammenfassen(std::vector<PdfRechteck> rechtecke) {
  const auto oberste = [](const PdfRechteck& a, const PdfRechteck& b) { return a.oben > b.oben; };
  std::ranges::stable_sort(rechtecke, oberste);
  std::vector<PdfRechteck> zeilen;
  for (const PdfRechteck& r : rechtecke) {
    // Compares with the line as it has grown so far, not with its first character.
    const auto zeile = std::ranges::find_if(zeilen, [&](const PdfRechteck& z) { return gleicheZeile(z, r); });
    if (zeile == zeilen.end())
      zeilen.push_back(r);
    else
      *zeile = zeile->vereint(r);
  }
  std::ranges::stable_sort(zeilen, oberste);
  return zeilen;
}

std::vector<PdfRechteck> zeilenRechtecke(const SeitenZeichen& z, const PdfRechteck& bereich) {
  std::vector<PdfRechteck> getroffene;
  bool duenn = true;
  for (size_t i = 0; i < anzahl(z); ++i) {
    if (!sichtbar(z, i) || !zeichenImBereich(z.rechtecke[i], bereich)) continue;
    getroffene.push_back(z.rechtecke[i]);
    // Stays true only while the area is lower than half of each character it hits.
    duenn = duenn && bereich.hoehe() < z.rechtecke[i].hoehe() / 2;
  }
  std::vector<PdfRechteck> zeilen = zeilenZusammenfassen(std::move(getroffene));
  // A thin band between two lines can hit both, as zeichenImBereich allows some play; the line
  // with the nearer middle is meant.
  if (!duenn || zeilen.size() < 2) return zeilen;
  return {*std::ranges::min_element(zeilen, {},
                                    [&](const PdfRechteck& r) { return std::fabs(r.mitte().y - bereich.mitte().y); })};
}

// A level stroke means one line, also below its letters, where some of the next line are nearer: it is taken as drawn
// through the nearer one of the letters `a` and `b` at its ends.
std::optional<PdfRechteck> durchDieZeile(const PdfRechteck& strich, const PdfRechteck& a, const PdfRechteck& b) {
  if (strich.hoehe() >= std::min(a.hoehe(), b.hoehe()) / 2) return {};
  const double y = strich.mitte().y;
  // 0 when the stroke passes through the letter's height, else the gap to it.
  const auto abstand = [y](const PdfRechteck& r) { return std::max({r.unten - y, y - r.oben, 0.0}); };
  const PdfRechteck& zeichen = abstand(a) <= abstand(b) ? a : b;
  const double viertel = zeichen.hoehe() / 4;
  if (abstand(zeichen) > zeichen.hoehe()) return {};
  // Kept within the middle half of the letter: for one from 0 to 8, a stroke at -3 is taken at 2.
  // The result has no height, so zeilenRechtecke treats it as a thin band and picks a single line.
  const double mitten = std::clamp(y, zeichen.unten + viertel, zeichen.oben - viertel);
  return PdfRechteck{strich.links, mitten, strich.rechts, mitten};
}

std::vector<PdfRechteck> aufrechtVonBis(const SeitenZeichen& z, PdfPunkt von, PdfPunkt bis) {
  const auto a = naechstesZeichen(z, von), b = naechstesZeichen(z, bis);
  const PdfRechteck bereich = PdfRechteck::ausPunkten(von, bis);
  // Without a visible character there is nothing to snap to, and this comes out empty.
  if (!a || !b) return zeilenRechtecke(z, bereich);
  if (const auto strich = durchDieZeile(bereich, z.rechtecke[*a], z.rechtecke[*b])) return zeilenRechtecke(z, *strich);
  // In one line the area decides, not the nearest characters, so blank ground beside the text adds
  // nothing.
  if (gleicheZeile(z.rechtecke[*a], z.rechtecke[*b])) return zeilenRechtecke(z, bereich);
  const auto abseits = [&](PdfPunkt p, size_t zeichen) {
    const PdfRechteck& r = z.rechtecke[zeichen];
    return p.y > r.oben + r.hoehe() || p.y < r.unten - r.hoehe();
  };
  // A stroke over empty ground, as on plans, means none of the texts around it.
  const auto beruehrt = [&](const PdfRechteck& r) { return r.schneidet(bereich.erweitert(r.hoehe())); };
  // Both ends must be more than a letter's height off, and no rectangle may come within its own
  // height of the area; else the drag means text.
  if (abseits(von, *a) && abseits(bis, *b) && std::ranges::none_of(z.rechtecke, beruehrt)) return {};
  // The drag may run backwards in the text, hence the smaller index first; the end is exclusive.
  return bereichRechtecke(z, std::min(*a, *b), std::max(*a, *b) + 1);
}

// The signs of one line, read from left to right: each is as high as the nearest letter at whose height it stands.
void zeichenHeben(SeitenZeichen& zeile) {
  std::vector<PdfRechteck>& kaesten = zeile.rechtecke;
  const auto buchstabe = [&](size_t i) { return sichtbar(zeile, i) && u_isalnum(zeile.text[i]); };
  const auto daneben = [&](size_t i, size_t j) {
    const PdfRechteck &zeichen = kaesten[i], &b = kaesten[j];
    // Up to half the letter's height may lie between them vertically, as with a low comma or a
    // raised sign.
    return zeichen.oben > b.unten - b.hoehe() / 2 && zeichen.unten < b.oben + b.hoehe() / 2;
  };
  constexpr size_t keiner = std::u16string::npos;
  std::vector<size_t> danach(kaesten.size());
  // Filled from behind: for each index, the next letter or digit at or after it.
  for (size_t i = kaesten.size(), letzter = keiner; i-- > 0;) danach[i] = letzter = buchstabe(i) ? i : letzter;
  for (size_t i = 0, davor = keiner; i < kaesten.size(); ++i) {
    if (buchstabe(i)) davor = i;
    if (davor == i || !sichtbar(zeile, i)) continue;
    size_t bester = keiner;
    // The letter before comes first and wins a tie, as the one after must be strictly nearer.
    for (const size_t j : {davor, danach[i]}) {
      if (j == keiner || !daneben(i, j)) continue;
      const auto abstand = [&](size_t k) { return std::fabs(kaesten[k].mitte().x - kaesten[i].mitte().x); };
      if (bester == keiner || abstand(j) < abstand(bester)) bester = j;
    }
    if (bester == keiner) continue;
    // The rectangle only grows, and only in height: a hyphen from 3 to 4 beside a letter from 0 to
    // 8 becomes 0 to 8. Letters keep theirs, so the order of the signs does not matter.
    kaesten[i].unten = std::min(kaesten[i].unten, kaesten[bester].unten);
    kaesten[i].oben = std::max(kaesten[i].oben, kaesten[bester].oben);
  }
}

}  // namespace

SeitenZeichen zeilenhoch(SeitenZeichen z) {
  // Results go into a copy, because leseDrehung also looks at characters beyond the current line
  // and must see them unchanged.
  std::vector<PdfRechteck> aus = z.rechtecke;
  for (size_t von = 0, bis; von < anzahl(z); von = bis + 1) {
    // Without a further break find_first_of gives npos, and the minimum ends the line at the last
    // character. Between "\r" and "\n" lies an empty line, which is skipped.
    bis = std::min(z.text.find_first_of(u"\r\n", von), anzahl(z));
    if (von == bis) continue;
    const Lesart lesart(leseDrehung(z, von, bis));
    const auto anfang = z.rechtecke.begin();
    SeitenZeichen zeile{z.text.substr(von, bis - von),
                        lesart.hin(std::vector(anfang + ptrdiff_t(von), anfang + ptrdiff_t(bis)))};
    zeichenHeben(zeile);
    std::ranges::copy(lesart.zurueck(std::move(zeile.rechtecke)), aus.begin() + ptrdiff_t(von));
  }
  z.rechtecke = std::move(aus);
  return z;
}

PdfRechteck Lesart::hin(const PdfRechteck& r) const {
  // Turning changes which corner is the lower left one, so the rectangle is built anew from two
  // opposite corners.
  return PdfRechteck::ausPunkten(hin(PdfPunkt{r.links, r.unten}), hin(PdfPunkt{r.rechts, r.oben}));
}
std::vector<PdfRechteck> Lesart::hin(std::vector<PdfRechteck> rechtecke) const {
  for (PdfRechteck& r : rechtecke) r = hin(r);
  return rechtecke;
}
std::vector<PdfRechteck> Lesart::zurueck(std::vector<PdfRechteck> rechtecke) const {
  const auto punkt = [&](double x, double y) { return x * _achsen.x - y * _achsen.y; };
  for (PdfRechteck& r : rechtecke) r = PdfRechteck::ausPunkten(punkt(r.links, r.unten), punkt(r.rechts, r.oben));
  return rechtecke;
}

// Neighbouring visible characters vote by the step from one middle to the next: sideways is 0, or
// 2 when it runs backwards outside right-to-left script, upwards 1, downwards 3. Without votes, or
// in a tie, the smallest number wins.
int leseDrehung(const SeitenZeichen& z, size_t von, size_t bis) {
  constexpr size_t umkreis = 8;  // one character does not tell
  size_t stimmen[4] = {};
  // The maximum keeps the unsigned subtraction from wrapping, and the 1 makes i - 1 valid: 3
  // begins at 1, 20 at 13.
  for (size_t i = std::max(von, umkreis) - umkreis + 1; i < std::min(bis + umkreis, anzahl(z)); ++i) {
    if (!sichtbar(z, i - 1) || !sichtbar(z, i)) continue;
    const PdfPunkt weg = z.rechtecke[i].mitte() - z.rechtecke[i - 1].mitte();
    const bool rueckwaerts = weg.x < 0 && !vonRechts(z.text[i - 1]) && !vonRechts(z.text[i]);
    ++stimmen[std::fabs(weg.x) >= std::fabs(weg.y) ? (rueckwaerts ? 2 : 0) : weg.y > 0 ? 1 : 3];
  }
  return int(std::ranges::max_element(stimmen) - stimmen);
}

int leseDrehung(const SeitenZeichen& z, const std::vector<PdfRechteck>& zeilen) {
  // The first visible character in the first line speaks for them all; no lines or no character
  // means upright.
  for (size_t i = 0; i < anzahl(z) && !zeilen.empty(); ++i)
    if (sichtbar(z, i) && zeilen.front().enthaelt(z.rechtecke[i].mitte())) return leseDrehung(z, i, i + 1);
  return 0;
}

bool zeichenImBereich(const PdfRechteck& z, const PdfRechteck& b) {
  const PdfPunkt mitte = z.mitte();
  if (b.enthaelt(mitte)) return true;
  // For a letter from 0 to 10 the play is 4: a band from -3 to -2 still hits it if it spans the
  // letter's middle sideways.
  const double spiel = 0.4 * z.hoehe();  // thin bands lie a little above or below what they mean
  return b.hoehe() < z.hoehe() / 2 && b.links <= mitte.x && mitte.x <= b.rechts && b.unten <= z.oben + spiel &&
         b.oben >= z.unten - spiel;
}

std::vector<PdfRechteck> markierungVonBis(const SeitenZeichen& z, PdfPunkt von, PdfPunkt bis) {
  // The character nearest to the start decides the direction for the whole drag, and page and
  // points are turned alike.
  const auto a = naechstesZeichen(z, von);
  const int drehung = a ? leseDrehung(z, *a, *a + 1) : 0;
  if (drehung == 0) return aufrechtVonBis(z, von, bis);
  const Lesart quer(drehung);
  return quer.zurueck(aufrechtVonBis({z.text, quer.hin(z.rechtecke)}, quer.hin(von), quer.hin(bis)));
}

std::optional<size_t> naechstesZeichen(const SeitenZeichen& z, PdfPunkt p) {
  std::optional<size_t> bestes;
  double abstand = 0;
  for (size_t i = 0; i < anzahl(z); ++i) {
    if (!sichtbar(z, i)) continue;
    const PdfPunkt d = p - z.rechtecke[i].naechster(p);
    // Squared, with height counting threefold: 10 to the side gives 100 and beats 4 below, which
    // gives 144.
    const double neu = d.x * d.x + 9 * d.y * d.y;  // a line's neighbours count before the next line
    if (bestes && neu >= abstand) continue;
    bestes = i;
    abstand = neu;
    // The point lies in this rectangle, so none can be nearer.
    if (neu == 0) break;
  }
  return bestes;
}

std::vector<PdfRechteck> bereichRechtecke(const SeitenZeichen& z, size_t von, size_t bis) {
  const Lesart lesart(leseDrehung(z, von, bis));
  std::vector<PdfRechteck> aus, zeile;
  // Takes the collected line and leaves an empty one; lines closed here are not merged with each
  // other later.
  const auto endet = [&] {
    std::ranges::copy(gelesenZusammenfassen(std::exchange(zeile, {})), std::back_inserter(aus));
  };
  for (size_t i = von; i < std::min(bis, anzahl(z)); ++i) {
    // Characters are turned upright as they are collected, since grouping into lines compares
    // heights.
    if (sichtbar(z, i)) zeile.push_back(lesart.hin(z.rechtecke[i]));
    // Where a scan lies askew, the next line begins as high as this one ends.
    if (z.text[i] == u'\n' || z.text[i] == TRENNMARKE) endet();
  }
  endet();
  return lesart.zurueck(std::move(aus));
}

namespace {

// `umbruch`: what stands for the end of a line.
std::u16string textIn(const SeitenZeichen& z, const std::vector<PdfRechteck>& rechtecke, char16_t umbruch) {
  std::u16string aus;
  const auto endetLeer = [&] { return aus.ends_with(u' ') || aus.ends_with(umbruch); };
  const auto trennungEndet = [&](bool wortGehtWeiter) {
    // A hyphenation mark holds only while its word goes on inside the rectangles; otherwise it
    // becomes a plain hyphen.
    if (!wortGehtWeiter && aus.ends_with(TRENNMARKE)) aus.back() = u'-';
  };
  for (size_t i = 0; i < anzahl(z); ++i) {
    const bool leer = u_isUWhiteSpace(z.text[i]);
    const bool drin = !leer && std::ranges::any_of(rechtecke, [&](const PdfRechteck& r) {
      // A point of play, for middles that lie just on the edge.
      return r.erweitert(1).enthaelt(z.rechtecke[i].mitte());
    });
    // Blanks behind a hyphenation mark are dropped, so that the next character can show whether
    // the word goes on.
    if (leer && !aus.empty() && aus.back() == TRENNMARKE) continue;
    trennungEndet(drin);
    if (drin)
      aus += z.text[i];
    else if (z.text[i] == u'\n' && aus.ends_with(u' '))
      aus.back() = umbruch;
    else if (!aus.empty() && !endetLeer())
      aus += z.text[i] == u'\n' ? umbruch : u' ';
  }
  // The text may stop right at a hyphenation mark, with no next character to settle it.
  trennungEndet(false);
  while (endetLeer()) aus.pop_back();
  return aus.find(TRENNMARKE) == aus.npos ? aus : zuUtf16(stricheAufgeloest(aus, z.text));
}

}  // namespace

std::string textInRechtecken(const SeitenZeichen& z, const std::vector<PdfRechteck>& rechtecke, int hoechstens) {
  const std::u16string aus = textIn(z, rechtecke, u' ');
  // The ellipsis counts towards the limit: 10 leaves 9 units and "…". With 0 or less there is no
  // limit.
  if (hoechstens > 0 && aus.size() > size_t(hoechstens)) return zuUtf8(aus.substr(0, size_t(hoechstens) - 1)) + "…";
  return zuUtf8(aus);
}

std::string zeilenInRechteck(const SeitenZeichen& z, const PdfRechteck& r) { return zuUtf8(textIn(z, {r}, u'\n')); }

namespace {

// One of these letters is enough; Turkish text without them is treated like any other.
bool tuerkisch(std::u16string_view text) { return text.find_first_of(u"İıĞğŞş") != std::u16string_view::npos; }

// Don't, Miller's and Ankara'da go on behind the apostrophe; O'Neil and L'Année begin a name there.
bool beginntNachApostroph(std::u32string_view davor, bool trText) {
  size_t buchstaben = 0;
  while (buchstaben < davor.size() && u_isalnum(UChar32(davor[davor.size() - 1 - buchstaben]))) ++buchstaben;
  return buchstaben == 0 || (buchstaben == 1 && !trText && davor.back() != U'I');
}

}  // namespace

std::string schreibweiseAendern(std::string_view text, std::string_view art, std::u16string_view umfeld) {
  const bool trText = tuerkisch(zuUtf16(text)) || tuerkisch(umfeld);
  const char* sprache = trText ? "tr" : "";
  if (art == "gross") return ersetzt(gross(text, sprache), "ß", "SS");
  if (art == "klein") return klein(text, sprache);
  // An unknown `art` leaves the text as it is.
  if (art != "satz" && art != "woerter") return std::string(text);
  std::u32string aus = zuUtf32(klein(text, sprache));
  // Chosen so that the first letter counts as a beginning in either mode.
  char32_t vorher = art == "satz" ? U'\n' : U' ';  // the last character that is no blank inside a sentence
  bool luecke = true;
  for (size_t i = 0; i < aus.size(); ++i) {
    char32_t& c = aus[i];
    const bool leer = u_isUWhiteSpace(UChar32(c));
    const bool satzende = vorher == U'.' || vorher == U'!' || vorher == U'?';
    // In sentences a full stop needs a blank behind it, so "a.b" stays small; a line break is
    // enough by itself.
    bool anfang = art == "satz" ? vorher == U'\n' || (satzende && luecke) : !u_isalnum(UChar32(vorher));
    if (art == "woerter" && (vorher == U'\'' || vorher == U'’'))
      anfang = beginntNachApostroph(std::u32string_view(aus).substr(0, i - 1), trText);
    // Turkish i becomes İ; u_toupper knows no language and would give I.
    if (anfang && u_isalpha(UChar32(c))) c = trText && c == U'i' ? U'İ' : char32_t(u_toupper(UChar32(c)));
    luecke = leer;
    // For sentences, blanks other than line breaks are passed over, so the full stop before them
    // is still known at the next letter.
    if (art == "woerter" || !leer || c == U'\n') vorher = c;
  }
  return zuUtf8(aus);
}

}  // namespace ostrel
