#include "engine/akzente_verbinden.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <vector>

#include "grund/akzente.h"

namespace ostrel {
namespace {

// As if the lines ran to the right.
PdfRechteck aufrecht(const PdfRechteck& r, int richtung) {
  switch (richtung) {
    case 1:
      return {r.unten, -r.rechts, r.oben, -r.links};
    case 2:
      return {-r.rechts, -r.oben, -r.links, -r.unten};
    case 3:
      return {-r.oben, r.links, -r.unten, r.rechts};
    default:
      return r;
  }
}

bool stehtDarunter(char16_t akzent) { return akzent == u'\u00B8' || akzent == u'\u02DB'; }

// How much room is between an accent and the letter that it stands above or below. What stands beside a letter, on its
// other side, or as far off as the next line, is none: "`quoted'" may begin right below a letter.
std::optional<double> luecke(const PdfRechteck& a, const PdfRechteck& b, bool darunter) {
  const PdfPunkt m = a.mitte(), mitte = b.mitte();
  const double schief = 0.15 * b.hoehe();  // above an italic "i" it stands to the right
  if (m.x <= b.links - schief || m.x >= b.rechts + schief) return {};
  if (darunter ? a.unten > mitte.y : a.oben < mitte.y) return {};
  const double weit = std::max(a.unten - b.oben, b.unten - a.oben);
  return weit < 0.5 * std::max(b.breite(), b.hoehe()) ? std::optional(weit) : std::nullopt;
}

// Where the letter of this accent stands: the nearest one. Capitals have theirs so high that PDFium takes it for a line
// of its own.
std::optional<size_t> buchstabeVon(const PdfPageRawText& roh, size_t akzent, int richtung) {
  const PdfRechteck hier = aufrecht(roh.charRects[akzent], richtung);
  const bool darunter = stehtDarunter(roh.fullText[akzent]);
  const auto passt = [&](size_t i) { return mitAkzent(roh.fullText[i], roh.fullText[akzent]) != 0; };
  const auto weit = [&](size_t i) { return luecke(hier, aufrecht(roh.charRects[i], richtung), darunter); };
  if (akzent + 1 < roh.fullText.size() && weit(akzent + 1) && passt(akzent + 1)) return akzent + 1;
  std::optional<size_t> naechster;
  for (size_t i = 0; i < roh.fullText.size(); ++i)
    if (const auto l = weit(i); l && !istAkzent(roh.fullText[i]) && (!naechster || *l < *weit(*naechster)))
      naechster = i;
  return naechster && passt(*naechster) ? naechster : std::nullopt;
}

enum Art : uint8_t { bleibt, weg, verirrt };  // the last: an accent that did not stand beside its letter

void zusammenruecken(PdfPageRawText& roh, const std::vector<Art>& arten, bool gedreht) {
  size_t n = 0;
  const auto dazu = [&](char16_t c, const PdfRechteck& r, size_t i) {  // never before `n`
    roh.fullText[n] = c;
    roh.charRects[n] = r;
    if (!roh.drehung.empty()) roh.drehung[n] = roh.drehung[i];
    if (!roh.angaben.empty()) roh.angaben[n] = roh.angaben[i];
    ++n;
  };
  const auto nebenVerirrtem = [&](size_t i) {
    return (i > 0 && arten[i - 1] == verirrt) || (i + 1 < arten.size() && arten[i + 1] == verirrt);
  };
  std::optional<PdfRechteck> luft;
  for (size_t i = 0; i < arten.size(); ++i) {
    if (arten[i] != bleibt) continue;
    const char16_t c = roh.fullText[i];
    const PdfRechteck hier = roh.charRects[i];
    if (c == u' ' && hier.breite() == 0 && nebenVerirrtem(i)) {
      luft = hier;
      continue;
    }
    const bool imText = luft && n > 0 && roh.fullText[n - 1] > u' ' && c > u' ';
    if (imText && getrennt(roh.charRects[n - 1], hier, gedreht)) dazu(u' ', *luft, i);
    luft.reset();
    dazu(c, hier, i);
  }
  roh.fullText.resize(n);
  roh.charRects.resize(n);
  if (!roh.drehung.empty()) roh.drehung.resize(n);
  if (!roh.angaben.empty()) roh.angaben.resize(n);
}

}  // namespace

char16_t mitStrich(const PdfRechteck& strich, std::u16string_view letter, const PdfRechteck& ort) {
  const double darauf = std::min(strich.rechts, ort.rechts) - std::max(strich.links, ort.links);
  if (!(strich.breite() > 0) || darauf < 0.5 * strich.breite() || strich.mitte().y < ort.unten ||
      strich.mitte().y > ort.oben)
    return 0;
  return letter == u"l" ? u'ł' : letter == u"L" ? u'Ł' : 0;
}

int akzentRichtung(FPDF_TEXTPAGE text) {
  std::array<int, 4> anzahl{};
  for (int i = 0, n = std::max(0, FPDFText_CountChars(text)); i < n; ++i) {
    const unsigned c = FPDFText_GetUnicode(text, i);
    FS_MATRIX m;
    if (c > 0xFFFF || !istAkzent(char16_t(c)) || !FPDFText_GetMatrix(text, i, &m)) continue;
    const bool quer = std::fabs(m.c) > std::fabs(m.d);
    ++anzahl[quer ? (m.c < 0 ? 1 : 3) : (m.d < 0 ? 2 : 0)];
  }
  return int(std::ranges::max_element(anzahl) - anzahl.begin());
}

// Whether a blank is between two letters. PDFium puts one on each side of an accent that comes later than its letter,
// in the middle of another word.
bool getrennt(const PdfRechteck& a, const PdfRechteck& b, bool gedreht) {
  const double quer = gedreht ? a.mitte().x - b.mitte().x : a.mitte().y - b.mitte().y;
  const double weit =
      gedreht ? std::max(b.unten - a.oben, a.unten - b.oben) : std::max(b.links - a.rechts, a.links - b.rechts);
  const double hoehe = gedreht ? std::max(a.breite(), b.breite()) : std::max(a.hoehe(), b.hoehe());
  return weit > 0.2 * hoehe || std::fabs(quer) > hoehe;
}

std::vector<size_t> akzenteZuordnen(PdfPageRawText& roh, int richtung) {
  constexpr size_t MEISTE = 5000;  // each may look through the whole page
  std::vector<size_t> traeger(roh.fullText.size(), KEIN_AKZENT);
  const auto verbinden = [&](size_t buchstabe, size_t akzent) {
    roh.fullText[buchstabe] = mitAkzent(roh.fullText[buchstabe], roh.fullText[akzent]);
    roh.charRects[buchstabe] = roh.charRects[buchstabe].vereint(roh.charRects[akzent]);
    traeger[akzent] = buchstabe;
  };
  size_t anzahl = 0;
  for (size_t i = 0, davor = 0; i < traeger.size(); ++i) {
    const bool leer = roh.fullText[i] == u' ' && i + 1 < traeger.size();
    if (const char16_t l =
            leer ? mitStrich(roh.charRects[i], {&roh.fullText[i + 1], 1}, roh.charRects[i + 1]) : u'\0') {
      roh.fullText[i + 1] = l;
      traeger[i] = i + 1;
    } else if (istAkzent(roh.fullText[i])) {
      if (const auto b = anzahl++ < MEISTE ? buchstabeVon(roh, i, richtung) : std::nullopt) verbinden(*b, i);
    } else if (i > 0 && mitAkzent(roh.fullText[davor], roh.fullText[i])) {  // behind its letter, as Unicode has it
      verbinden(davor, i);
    }
    if (traeger[i] == KEIN_AKZENT) davor = i;
  }
  return traeger;
}

std::vector<size_t> anfuehrungenUnten(PdfPageRawText& roh) {
  std::vector<size_t> aus;
  for (size_t i = 0; i < roh.fullText.size(); ++i) {
    char16_t& c = roh.fullText[i];
    if (c != u'”' && c != u'’') continue;
    size_t k = i + 1;  // the first letter of the quotation: PDFium takes it for another line
    while (k < roh.fullText.size() && roh.fullText[k] <= u' ') ++k;
    if (k == roh.fullText.size() || k == i + 1) continue;
    const PdfRechteck &zeichen = roh.charRects[i], &letter = roh.charRects[k];
    const double weit = letter.links - zeichen.rechts, hoehe = letter.hoehe();
    if (zeichen.oben > letter.unten + 0.6 * hoehe || zeichen.oben < letter.unten || weit < -0.5 * hoehe || weit > hoehe)
      continue;
    c = c == u'”' ? u'„' : u'‚';
    aus.push_back(i);
  }
  return aus;
}

void akzenteVerbinden(PdfPageRawText& roh, int richtung) {
  const std::vector<size_t> traeger = akzenteZuordnen(roh, richtung);
  std::vector<Art> arten(traeger.size(), bleibt);
  for (size_t i = 0; i < traeger.size(); ++i)
    if (traeger[i] != KEIN_AKZENT) arten[i] = traeger[i] + 1 == i || i + 1 == traeger[i] ? weg : verirrt;
  for (const size_t i : anfuehrungenUnten(roh))
    for (size_t k = i + 1; k < arten.size() && roh.fullText[k] <= u' '; ++k) arten[k] = weg;
  zusammenruecken(roh, arten, richtung & 1);
}

}  // namespace ostrel
