/*
 * Finds out what a text change moves on a page by carrying it out and comparing the page before
 * and after. The page gets a document of its own with the earlier changes applied; word boxes and
 * graphics are read from it, then again once the new changes are written. Words are paired by text
 * and order. Those inside the changed text are returned with their old and new boxes, while other
 * things that shifted are joined into groups with one displacement each. The pairs have to stay
 * sorted by old word, because the comparison walks through them just once.
 */
#include "data/seiteninhalt/text/textumzug_lesen.h"

#include <algorithm>
#include <cmath>

#include "data/pdfium/rechteck.h"
#include "data/seiteninhalt/lauf/auf_seite.h"
#include "data/seiteninhalt/text/textunterschied.h"

namespace ostrel {

namespace {

struct Wort {
  std::u32string text{};
  PdfRechteck ort{};
};
struct Seitenbild {
  std::vector<Wort> woerter{};
  std::vector<PdfRechteck> grafik{};
  PdfRechteck kasten{};
};
struct Ding {  // that moved, or did not
  PdfRechteck ort{};
  PdfPunkt weg{};
};

// Heights 100 to 110 and 104 to 114 share 6, more than 3, and are one line; 100 to 110 and 108 to
// 118 share only 2.
bool selbeZeile(const PdfRechteck& a, const PdfRechteck& b) {
  return std::min(a.oben, b.oben) - std::max(a.unten, b.unten) > 0.3 * std::min(a.hoehe(), b.hoehe());
}
bool gleich(PdfPunkt a, PdfPunkt b) { return abstand(a, b) < 0.3; }

Seitenbild seitenbild(FPDF_PAGE seite) {
  FS_RECTF kasten{};
  FPDF_GetPageBoundingBox(seite, &kasten);
  // Positions count from the lower left corner of the page's box. The rectangles of the changes
  // must do so too, as they are compared with these directly.
  const double x = kasten.left, y = std::min(kasten.bottom, kasten.top);
  Seitenbild aus{.kasten = pdfRechteck(kasten).verschoben(-x, -y)};
  const TextseitenGriff text(FPDFText_LoadPage(seite));
  bool neu = true;
  for (int i = 0, n = FPDFText_CountChars(text.get()); i < n; ++i) {
    const char32_t c = FPDFText_GetUnicode(text.get(), i);
    FS_RECTF r{};
    // A character that PDFium generated itself ends a word just as a written separator does, and
    // so does one without a box.
    if (FPDFText_IsGenerated(text.get(), i) == 1 || trenntWoerter(c) || !FPDFText_GetLooseCharBox(text.get(), i, &r)) {
      neu = true;
      continue;
    }
    const PdfRechteck ort = pdfRechteck(r).verschoben(-x, -y);
    // neu is true until the first word exists, so back() is not called on an empty list.
    if (neu || !selbeZeile(aus.woerter.back().ort, ort)) aus.woerter.push_back({{}, ort});  // divided by a hyphen
    aus.woerter.back().text += c;
    aus.woerter.back().ort = aus.woerter.back().ort.vereint(ort);
    neu = false;
  }
  for (int i = 0, n = FPDFPage_CountObjects(seite); i < n; ++i) {
    const FPDF_PAGEOBJECT o = FPDFPage_GetObject(seite, i);
    float l = 0, u = 0, r = 0, h = 0;
    if (FPDFPageObj_GetType(o) != FPDF_PAGEOBJ_TEXT && FPDFPageObj_GetBounds(o, &l, &u, &r, &h))
      aus.grafik.push_back(PdfRechteck{l, u, r, h}.verschoben(-x, -y));
  }
  return aus;
}

// For each old word the new ones that it became: the same, or those that stand in place of it.
using Zuordnung = std::vector<std::pair<size_t, size_t>>;

Zuordnung zuordnen(const std::vector<Wort>& alt, const std::vector<Wort>& neu) {
  constexpr size_t MEISTE = 4'000'000;
  size_t von = 0, hinten = 0;
  // Equal words at both ends need no table. The end must not reach back into the beginning: for "a
  // a" and "a a a" the beginning takes 2 words and the end none.
  const size_t kurz = std::min(alt.size(), neu.size());
  while (von < kurz && alt[von].text == neu[von].text) ++von;
  while (hinten < kurz - von && alt[alt.size() - 1 - hinten].text == neu[neu.size() - 1 - hinten].text) ++hinten;
  const size_t a = alt.size() - von - hinten, n = neu.size() - von - hinten;
  std::vector<uint16_t> laenge;  // of the longest common sequence from here
  const auto feld = [&](size_t i, size_t j) -> uint16_t& { return laenge[i * (n + 1) + j]; };
  // Above the limit all words in the middle count as replaced. Within it the shorter side has at
  // most 1999 words, so uint16_t holds every length.
  const bool rechnen = (a + 1) * (n + 1) <= MEISTE;
  if (rechnen) laenge.resize((a + 1) * (n + 1));
  for (size_t i = a; rechnen && i-- > 0;)
    for (size_t j = n; j-- > 0;)
      feld(i, j) = alt[von + i].text == neu[von + j].text ? uint16_t(feld(i + 1, j + 1) + 1)
                                                          : std::max(feld(i + 1, j), feld(i, j + 1));
  Zuordnung aus;
  for (size_t i = 0; i < von; ++i) aus.emplace_back(i, i);
  size_t i = 0, j = 0;
  const auto ersetzt = [&](size_t i2, size_t j2) {  // what stands between two words that stayed
    const size_t k = i2 - i, m = j2 - j;
    // Shares m new words among k old ones: of 5 new for 2 old, the first gets 0 and 1, the second
    // 2 to 4. With 2 new for 3 old they get 0, 0 and 1. If m is 0, the old words stay without a
    // pair.
    for (size_t p = 0; p < k && m > 0; ++p)
      for (size_t q = p * m / k; q < std::max((p + 1) * m / k, p * m / k + 1); ++q)
        aus.emplace_back(von + i + p, von + j + q);
  };
  for (size_t i2 = 0, j2 = 0; rechnen && i2 < a && j2 < n;) {
    if (alt[von + i2].text != neu[von + j2].text) {
      feld(i2 + 1, j2) >= feld(i2, j2 + 1) ? ++i2 : ++j2;
      continue;
    }
    ersetzt(i2, j2);
    aus.emplace_back(von + i2++, von + j2++);
    i = i2, j = j2;
  }
  ersetzt(a, n);
  for (size_t h = hinten; h-- > 0;) aus.emplace_back(alt.size() - 1 - h, neu.size() - 1 - h);
  return aus;
}

// Things that went the same way, with nothing else between them; each group with the free room beside it.
std::vector<Textumzug::Gruppe> gruppieren(std::vector<Ding> bewegte, const std::vector<Ding>& texte,
                                          const PdfRechteck& seite) {
  std::ranges::sort(bewegte, {}, [](const Ding& d) { return -d.ort.oben; });
  std::vector<Ding> gruppen;
  const auto frei = [&](const PdfRechteck& r, PdfPunkt weg) {
    return std::ranges::none_of(texte, [&](const Ding& t) { return !gleich(t.weg, weg) && r.enthaelt(t.ort.mitte()); });
  };
  for (const Ding& d : bewegte) {
    // A thing joins the first group with its displacement, unless the common rectangle would take
    // in the centre of a word that went elsewhere or stayed.
    const auto g = std::ranges::find_if(
        gruppen, [&](const Ding& g) { return gleich(g.weg, d.weg) && frei(g.ort.vereint(d.ort), d.weg); });
    if (g == gruppen.end())
      gruppen.push_back(d);
    else
      g->ort = g->ort.vereint(d.ort);
  }
  std::vector<Textumzug::Gruppe> aus;
  for (const Ding& g : gruppen) {
    // The room starts as wide as the page and ends at words beside the group that moved
    // differently: for a group from 100 to 300, a word from 40 to 80 sets the left edge to 80.
    PdfRechteck r{seite.links, g.ort.unten, seite.rechts, g.ort.oben};
    for (const Ding& t : texte) {
      if (gleich(t.weg, g.weg) || t.ort.unten >= r.oben || t.ort.oben <= r.unten) continue;
      if (t.ort.mitte().x < g.ort.links) r.links = std::max(r.links, t.ort.rechts);
      if (t.ort.mitte().x > g.ort.rechts) r.rechts = std::min(r.rechts, t.ort.links);
    }
    aus.push_back({r, PdfMatrix::verschiebung(g.weg.x, g.weg.y)});
  }
  return aus;
}

Textumzug vergleichen(const Seitenbild& alt, const Seitenbild& neu, const std::vector<TextAenderung>& aenderungen) {
  const auto geaendert = [&](const PdfRechteck& r) {
    return std::ranges::any_of(aenderungen, [&](const TextAenderung& a) {
      const auto drin = [&](const TextZeile& z) { return z.rechteck.erweitert(1).enthaelt(r.mitte()); };
      return a.zeilen ? std::ranges::any_of(*a.zeilen, drin) : drin({a.rechteck, ""});
    });
  };
  Textumzug aus;
  std::vector<Ding> bewegte, texte;
  const Zuordnung wohin = zuordnen(alt.woerter, neu.woerter);
  auto w = wohin.begin();
  for (size_t i = 0; i < alt.woerter.size(); ++i) {
    const PdfRechteck& hier = alt.woerter[i].ort;
    const bool imText = geaendert(hier);
    bool da = false;
    for (; w != wohin.end() && w->first == i; ++w) {
      const PdfRechteck& dort = neu.woerter[w->second].ort;
      if (imText) aus.woerter.push_back({hier, dort});
      // Measured at the left and lower edges, so a word that only grew longer has not moved. Of
      // several counterparts the first one counts.
      if (!imText && !da) texte.push_back({hier, {dort.links - hier.links, dort.unten - hier.unten}});
      da = true;
    }
    // An empty target marks a word that has no counterpart any more.
    if (imText && !da) aus.woerter.push_back({hier, {}});
  }
  // Copied, not moved: gruppieren also needs the words that stayed, as obstacles.
  std::ranges::copy_if(texte, std::back_inserter(bewegte), [](const Ding& t) { return !gleich(t.weg, {}); });
  // Graphics are paired by their index alone, which means nothing once their numbers differ.
  for (size_t i = 0; alt.grafik.size() == neu.grafik.size() && i < alt.grafik.size(); ++i) {
    const PdfRechteck &a = alt.grafik[i], &n = neu.grafik[i];
    const PdfPunkt weg{n.links - a.links, n.unten - a.unten};
    // A frame that grew from 50 to 62 in height is left out; one that kept its height and sank by
    // 12 has moved.
    if (!gleich(weg, {}) && std::fabs(a.hoehe() - n.hoehe()) < 0.3) bewegte.push_back({a, weg});
  }
  aus.gruppen = gruppieren(std::move(bewegte), texte, alt.kasten);
  return aus;
}

// The result holds plain values and no PDFium handles, so it outlives the document.
Aufgabe<Seitenbild> seitenbildVon(Bytes pdf) {
  const std::shared_ptr<PdfDocument> d = co_await PdfDocument::openOwn(std::move(pdf));
  Seitenbild aus = co_await aufSeite(d->pages().at(0), seitenbild);
  co_await d->dispose();
  co_return aus;
}

}  // namespace

Aufgabe<Textumzug> textumzugLesen(PdfPagePtr seite, InhaltAuftrag bisher, std::vector<TextAenderung> neue) {
  if (!co_await seite->harmlos()) co_return Textumzug();
  const std::shared_ptr<PdfDocument> d = co_await PdfDocument::createNew();
  d->setPages({std::move(seite)});
  Bytes pdf = co_await d->encodePdf();
  co_await d->dispose();
  // The document has this one page, so the earlier changes must be filed under page 0, like the
  // new ones below.
  if (!bisher.leer()) pdf = (co_await seitenInhaltSchreiben(std::move(pdf), std::move(bisher))).pdf;
  const Seitenbild vorher = co_await seitenbildVon(pdf);
  Bytes danach = (co_await seitenInhaltSchreiben(std::move(pdf), {.texte = {{0, neue}}})).pdf;
  const Seitenbild nachher = co_await seitenbildVon(std::move(danach));
  co_return vergleichen(vorher, nachher, neue);
}

}  // namespace ostrel
