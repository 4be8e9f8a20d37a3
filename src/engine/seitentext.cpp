#include "engine/seitentext.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <map>

#include "engine/akzente_verbinden.h"
#include "engine/dateitabellen.h"
#include "engine/pdfium_griffe.h"
#include "engine/textlesung.h"
#include "engine/von_rechts.h"
#include "grund/muster.h"
#include "grund/symbolschrift.h"
#include "grund/text.h"

namespace ostrel {

namespace {

// Where each character stands along its line.
std::vector<double> ortePerZeile(FPDF_TEXTPAGE text, const PdfPageRawText& roh) {
  std::vector<double> aus;
  PdfPunkt richtung{1, 0};
  for (int i = 0; aus.size() < roh.fullText.size(); ++i) {
    FS_MATRIX m;
    if (FPDFText_GetMatrix(text, i, &m) && std::hypot(m.a, m.b) > 0)
      richtung = {m.a / std::hypot(m.a, m.b), m.b / std::hypot(m.a, m.b)};
    const PdfPunkt mitte = roh.charRects[aus.size()].mitte();
    aus.resize(aus.size() + (FPDFText_GetUnicode(text, i) > 0xFFFF ? 2 : 1),
               mitte.x * richtung.x + mitte.y * richtung.y);
  }
  return aus;
}

// PDFium tells vowel signs above a Thai letter as lines of their own.
void zeichenZurueckholen(PdfPageRawText& t) {
  const auto umbruch = [&](size_t i) { return t.fullText[i] == u'\r' || t.fullText[i] == u'\n'; };
  const auto haengt = [&](size_t i) { return u_charType(t.fullText[i]) == U_NON_SPACING_MARK; };
  const auto weiter = [&](size_t i, auto&& solange) {
    while (i < t.fullText.size() && solange(i)) ++i;
    return i;
  };
  PdfPageRawText aus;
  const auto dazu = [&](size_t von, size_t bis) {
    aus.fullText.append(t.fullText, von, bis - von);
    aus.charRects.insert(aus.charRects.end(), t.charRects.begin() + long(von), t.charRects.begin() + long(bis));
  };
  for (size_t i = 0; i < t.fullText.size();) {
    const size_t zeichen = weiter(i, umbruch), ende = weiter(zeichen, haengt), danach = weiter(ende, umbruch);
    if (i == 0 || zeichen == i || ende == zeichen || (danach == ende && ende < t.fullText.size())) {
      dazu(i, i + 1);
      ++i;
      continue;
    }
    const PdfRechteck& davor = t.charRects[i - 1];
    const bool selbeZeile = danach < t.fullText.size() && t.charRects[danach].mitte().x > davor.links &&
                            std::fabs(t.charRects[danach].mitte().y - davor.mitte().y) < davor.hoehe() / 2;
    dazu(zeichen, ende);
    i = selbeZeile ? danach : ende;
  }
  t = std::move(aus);
}

// As PDFium tells it, where the file's own content cannot be followed.
PdfPageRawText vonPdfium(FPDF_PAGE seite, FPDF_TEXTPAGE text, PdfPunkt ursprung) {
  PdfPageRawText aus;
  const int anzahl = std::max(0, FPDFText_CountChars(text));
  aus.fullText.reserve(anzahl);
  aus.charRects.reserve(anzahl);
  for (int i = 0; i < anzahl; ++i) {
    PdfRechteck r;
    FPDFText_GetCharBox(text, i, &r.links, &r.rechts, &r.unten, &r.oben);
    PdfRechteck kasten = r.verschoben(-ursprung.x, -ursprung.y);
    if (!std::isfinite(kasten.breite() + kasten.hoehe())) kasten = {};  // damaged matrices lead there
    const char32_t zeichen = FPDFText_GetUnicode(text, i);
    if (zeichen <= 0xFFFF)
      aus.fullText += char16_t(zeichen);
    else
      aus.fullText += zuUtf16(zeichenUtf8(zeichen));
    aus.charRects.resize(aus.fullText.size(), kasten);  // both halves of a character have its box
  }
  const bool gedreht = FPDFPage_GetRotation(seite) % 2 == 1;
  if (std::ranges::any_of(aus.fullText, [](char16_t c) { return c >= 0xE00 && c < 0xE80; })) zeichenZurueckholen(aus);
  if (std::ranges::any_of(aus.fullText, buchstabeVonRechts)) vonRechtsOrdnen(aus, ortePerZeile(text, aus));
  akzenteVerbinden(aus, akzentRichtung(text));
  inLesefolge(aus, gedreht);
  return aus;
}

bool unsichtbar(const Buchstabe& b) { return FPDFTextObj_GetTextRenderMode(b.objekt) == FPDF_TEXTRENDERMODE_INVISIBLE; }

// Other scanners lay the text under the picture.
bool untermBild(FPDF_PAGE seite) {
  const int anzahl = FPDFPage_CountObjects(seite);
  const FPDF_PAGEOBJECT letztes = anzahl > 0 ? FPDFPage_GetObject(seite, anzahl - 1) : nullptr;
  float links = 0, unten = 0, rechts = 0, oben = 0;
  return letztes && FPDFPageObj_GetType(letztes) == FPDF_PAGEOBJ_IMAGE &&
         FPDFPageObj_GetBounds(letztes, &links, &unten, &rechts, &oben) &&
         (rechts - links) * (oben - unten) > 0.5F * FPDF_GetPageWidthF(seite) * FPDF_GetPageHeightF(seite);
}

// Text recognition fits each word together with the blank behind it into the word's place on the scan.
void woerterStrecken(std::vector<Buchstabe>& b) {
  for (size_t von = 0, ende = 0; von < b.size(); von = std::max(ende, von + 1)) {
    ende = von;
    while (ende < b.size() && !b[ende].leer() && b[ende].objekt == b[von].objekt) ++ende;
    if (ende == von || ende == b.size() || b[ende].objekt != b[von].objekt) continue;
    const PdfPunkt r = b[von].richtung;
    const auto ort = [&](const Buchstabe& x) { return skalar(x.ursprung - b[von].ursprung, r); };
    const double wort = ort(b[ende - 1]) + b[ende - 1].weite, ganz = ort(b[ende]) + b[ende].weite;
    const double rand = 0.1 * b[von].groesse;
    const auto hinterDemWort = [&](const Buchstabe& x) {  // the next word begins where the blank stands
      return std::fabs(skalar(x.ursprung - b[von].ursprung, nachLinks(r))) < 5 * rand && ort(x) > wort - rand &&
             ort(x) < ganz + rand;
    };
    if ((ende + 1 < b.size() && hinterDemWort(b[ende + 1])) || wort <= 0 || ganz <= wort) continue;
    const PdfPunkt anfang = b[von].ursprung;
    const auto gestreckt = [&](PdfPunkt p) { return p + r * ((ganz / wort - 1) * skalar(p - anfang, r)); };
    for (size_t i = von; i < ende; ++i) {
      const auto [a, c] = b[i].tinte.ecken();
      b[i].tinte = PdfRechteck::ausPunkten(gestreckt(a), gestreckt(c));
      b[i].ursprung = gestreckt(b[i].ursprung);
      b[i].weite *= ganz / wort;
    }
    b[ende].ursprung = anfang + r * ganz;
    b[ende].weite = 0;
  }
}

// A cross or a tick that was filled in says which of the printed words hold: it is read among them. Where it touches
// one it is not, for no search would find that word.
void kreuzeEinreihen(std::vector<Buchstabe>& b) {
  constexpr std::u16string_view KREUZE = u"xX✓✔✕✖✗✘☑☒";
  constexpr double ABSTAND = 0.25;  // font sizes
  std::map<int, std::vector<Buchstabe*>> gemalte;
  for (Buchstabe& x : b)
    if (x.gemalt > 0 && !x.leer()) gemalte[x.gemalt].push_back(&x);
  for (const auto& [_, texte] : gemalte) {
    Buchstabe& kreuz = *texte[0];
    if (texte.size() > 1 || kreuz.text.size() != 1 || KREUZE.find(kreuz.text[0]) == KREUZE.npos) continue;
    const PdfPunkt weg = kreuz.richtung * (ABSTAND * kreuz.groesse);
    const PdfRechteck platz =
        kreuz.tinte.vereint(kreuz.tinte.verschoben(weg.x, weg.y)).vereint(kreuz.tinte.verschoben(-weg.x, -weg.y));
    const auto beruehrt = [&](const Buchstabe& x) { return &x != &kreuz && !x.leer() && x.tinte.schneidet(platz); };
    if (std::ranges::any_of(b, beruehrt)) continue;
    kreuz.gemalt = 0;
    for (Buchstabe& x : b)  // office programs keep the place of a box free with these
      if (x.text == u"\u00A0" && x.platz().schneidet(kreuz.tinte)) x.text = u" ";
  }
}

}  // namespace

PdfPageRawText seitentextLesen(FPDF_PAGE seite, PdfPunkt ursprung, NativeDocument* dokument, int index,
                               const std::unordered_set<FPDF_PAGEOBJECT>& ohne,
                               std::unordered_set<FPDF_PAGEOBJECT>* inZellen) {
  const auto leser = dokument ? Buchstabenleser::von(*dokument) : nullptr;
  const TextseitenGriff text = leser && leser->zuVielText(index) ? nullptr : textLaden(seite);
  if (!text && !leser) return {};
  auto buchstaben = leser ? leser->lesen(seite, text.get(), index) : std::nullopt;
  if (!buchstaben) return vonPdfium(seite, text.get(), ursprung);
  std::erase_if(*buchstaben, [&](const Buchstabe& b) { return ohne.contains(b.objekt); });
  const bool erkannt =
      2 * std::ranges::count_if(*buchstaben, unsichtbar) > std::ssize(*buchstaben) || untermBild(seite);
  if (erkannt) woerterStrecken(*buchstaben);
  kreuzeEinreihen(*buchstaben);
  std::vector<Dateizelle> zellen =
      erkannt ? std::vector<Dateizelle>() : zellenZuordnen(seite, *leser->inhalt(index), *buchstaben);
  for (const Buchstabe& b : *buchstaben)
    if (inZellen && b.zelle > 0) inZellen->insert(b.objekt);
  PdfPageRawText aus = zeilenAusBuchstaben(std::move(*buchstaben), erkannt);
  aus.zellen = std::move(zellen);
  aus.erkannt = erkannt;
  std::ranges::transform(aus.fullText, aus.fullText.begin(), ausSymbolschrift);
  for (PdfRechteck& r : aus.charRects) r = r.verschoben(-ursprung.x, -ursprung.y);
  akzenteVerbinden(aus, akzentRichtung(text.get()));
  return aus;
}

std::vector<GemalterText> gemalteTexteLesen(FPDF_PAGE seite, NativeDocument& dokument, int index,
                                            const std::unordered_set<FPDF_PAGEOBJECT>& ohne) {
  const auto leser = Buchstabenleser::von(dokument);
  if (!leser || leser->zuVielText(index)) return {};
  const TextseitenGriff text = textLaden(seite);
  const auto buchstaben = leser->lesen(seite, text.get(), index);
  if (!buchstaben) return {};
  std::map<int, std::vector<Buchstabe>> texte;
  for (Buchstabe b : *buchstaben) {
    if (b.gemalt == 0 || ohne.contains(b.objekt)) continue;
    const PdfPunkt hoch = nachLinks(b.richtung) * b.groesse;
    b.tinte = PdfRechteck::ausPunkten(b.ursprung - hoch * 0.2, b.ursprung + b.richtung * b.weite + hoch * 0.8);
    texte[b.gemalt].push_back(std::move(b));
  }
  std::vector<GemalterText> aus;
  for (auto& [_, einer] : texte) {
    const PdfRechteck rahmen = einer.front().rahmen.value_or(PdfRechteck());
    aus.push_back({zeilenAusBuchstaben(std::move(einer)), rahmen});
  }
  return aus;
}

bool PdfPageText::operator==(const PdfPageText& a) const {
  return this == &a ||
         (pageNumber == a.pageNumber && fullText == a.fullText && charRects == a.charRects && fragments == a.fragments);
}

std::u16string_view PdfPageText::text(const PdfPageTextFragment& f) const {
  return std::u16string_view(fullText).substr(f.index, f.length);
}

std::span<const PdfRechteck> PdfPageText::rects(const PdfPageTextFragment& f) const {
  return std::span(charRects).subspan(f.index, f.length);
}

int PdfPageText::getFragmentIndexForTextIndex(int position) const {
  if (position == int(fullText.size())) return int(fragments.size());
  if (position < 0 || position > int(fullText.size())) return -1;
  const auto danach = std::upper_bound(fragments.begin(), fragments.end(), position,
                                       [](int p, const PdfPageTextFragment& f) { return p < f.index; });
  return int(danach - fragments.begin()) - 1;
}

const PdfPageTextFragment* PdfPageText::getFragmentForTextIndex(int position) const {
  const int i = getFragmentIndexForTextIndex(position);
  return i >= 0 && i < int(fragments.size()) ? &fragments[i] : nullptr;
}

std::vector<PdfPageTextRange> PdfPageText::allMatches(std::u16string_view gesucht, bool caseInsensitive) const {
  if (gesucht.empty()) return {};
  const std::u16string wort = caseInsensitive ? kleinGleichLang(gesucht) : std::u16string(gesucht);
  const std::u16string worin = caseInsensitive ? kleinGleichLang(fullText) : fullText;
  std::vector<PdfPageTextRange> treffer;
  for (size_t i = worin.find(wort); i != std::u16string::npos; i = worin.find(wort, i + wort.size()))
    treffer.push_back({shared_from_this(), int(i), int(i + wort.size())});
  return treffer;
}

std::vector<PdfPageTextRange> PdfPageText::allMatches(const Muster& pattern) const {
  std::vector<PdfPageTextRange> treffer;
  for (const MusterTreffer& t : pattern.alle(fullText))
    if (t.bis > t.von) treffer.push_back({shared_from_this(), int(t.von), int(t.bis)});
  return treffer;
}

bool PdfPageTextRange::operator==(const PdfPageTextRange& a) const {
  if (start != a.start || end != a.end) return false;
  return pageText == a.pageText || (pageText && a.pageText && *pageText == *a.pageText);
}

std::u16string_view PdfPageTextRange::text() const {
  return std::u16string_view(pageText->fullText).substr(start, end - start);
}

PdfRechteck PdfPageTextRange::bounds() const {
  return boundingRect(std::span(pageText->charRects).subspan(start, end - start));
}

std::vector<PdfTextFragmentBoundingRect> PdfPageTextRange::enumerateFragmentBoundingRects() const {
  std::vector<PdfTextFragmentBoundingRect> teile;
  const auto& fragmente = pageText->fragments;
  for (size_t i = std::max(0, pageText->getFragmentIndexForTextIndex(start)); i < fragmente.size(); ++i) {
    const PdfPageTextFragment& f = fragmente[i];
    if (f.index >= end) break;
    const int von = std::max(0, start - f.index), bis = std::min(end - f.index, f.length);
    if (von < bis) teile.push_back({f, von, bis, boundingRect(pageText->rects(f).subspan(von, bis - von))});
  }
  return teile;
}

}  // namespace ostrel
