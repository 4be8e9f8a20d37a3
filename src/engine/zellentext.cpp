/*
 * Marks the gaps between columns in a page's text, splits it there into cells, and runs the
 * caller's search over texts joined from cells that belong together. mitSpalten comes first: it
 * only swaps single characters, so a position means the same in its result, in fullText and in the
 * letters' boxes. The other functions take that result as `spalten`, cut it into cells and chain
 * the lines that stand under one another. Hits in a joined text are then led back to their pieces
 * on the page, within one page or across two.
 */
#include "engine/zellentext.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <optional>
#include <span>

#include "engine/zeilenmasse.h"
#include "grund/leserichtung.h"
#include "grund/seitenwechsel.h"
#include "grund/trennstrich.h"

namespace ostrel {
namespace {

// `von` and `bis` are half open and count in the page's text. The pointer goes into the page's own
// list of cells, so the page must outlive it.
struct Zelle {  // one line of it
  size_t von, bis;
  PdfRechteck kasten;  // as one reads it, on turned pages, too: as high as its line, as wide as its letters
  const Dateizelle* ort = nullptr;  // where the file tells it
  // Links lead only to later cells, so index 0 is never below another one and can stand for none.
  size_t darunter = 0;              // 0: none
  bool fortsetzung = false;         // there is one above
};

const Dateizelle* dateizelle(const PdfPageText& text, size_t i) {
  // The numbers begin at 1, with 0 for no cell. Letters behind the end of the list count as having
  // none.
  const int zelle = i < text.angaben.size() ? text.angaben[i].zelle : 0;
  return zelle > 0 ? &text.zellen[size_t(zelle) - 1] : nullptr;
}

bool inEiner(const Dateizelle& a, const Dateizelle& b) {
  return a.tabelle == b.tabelle && a.reihe == b.reihe && a.spalte == b.spalte;
}

// Cells end at tabs, line breaks and hyphenation marks: "ab", tab, "cd" gives [0, 2) and [3, 5).
// Two separators in a row give no empty cell, so callers may read a cell's first and last letter.
std::vector<Zelle> zellenVon(const PdfPageText& text, std::u16string_view spalten) {
  std::vector<Zelle> aus;
  const auto dazu = [&](size_t von, size_t bis) {
    const PdfTextDirection richtung = text.getFragmentForTextIndex(int(von))->direction;
    const PdfRechteck erste = gelesen(text.tinte[von], richtung), letzte = gelesen(text.tinte[bis - 1], richtung);
    PdfRechteck kasten = gelesen(text.charRects[von], richtung);
    // The first letter stands at the right in text that runs from right to left, so both ends are
    // compared.
    kasten.links = std::min(erste.links, letzte.links);
    kasten.rechts = std::max(erste.rechts, letzte.rechts);
    aus.push_back({von, bis, kasten, dateizelle(text, von)});
  };
  for (size_t von = 0, i = 0; i <= spalten.size(); ++i) {
    const bool wortGeteilt = i < spalten.size() && spalten[i] == TRENNMARKE;
    if (i < spalten.size() && !wortGeteilt && spalten[i] != u'\t' && spalten[i] != u'\n') continue;
    // A hyphenation mark stays in the cell that it ends; tabs and line breaks belong to none.
    if (const size_t bis = i + wortGeteilt; bis > von) dazu(von, bis);
    von = i + 1;
  }
  return aus;
}

bool buendig(const Zelle& a, const Zelle& b) {
  // The tolerance comes from the height of `a` alone, so swapping the two can change the answer:
  // with a height of 12, left edges less than 6 apart are flush.
  return std::fabs(a.kasten.links - b.kasten.links) < 0.5 * a.kasten.hoehe();
}

// Flush with the line above or below its middle, and hardly a gap between them.
bool gehtWeiter(const Zelle& a, const Zelle& b) {
  // What the file says about both cells decides alone; their places on the page count only where
  // it is silent about one.
  if (a.ort && b.ort) return inEiner(*a.ort, *b.ort);
  constexpr double HINAUF = 0.5, MITTIG = 0.1, ENG = 0.8;  // of the line's height
  const PdfRechteck &oben = a.kasten, &unten = b.kasten;
  const double luecke = oben.unten - unten.oben, hoch = oben.hoehe();
  return luecke > -HINAUF * hoch && luecke < ENG * hoch &&
         (buendig(a, b) || std::fabs(unten.mitte().x - oben.mitte().x) < MITTIG * hoch);
}

// Where the file tells the cells, they end there and nowhere else.
void wieDieDateiTrennen(const PdfPageText& text, std::u16string& spalten) {
  for (size_t i = 1; i + 1 < spalten.size() && i + 1 < text.angaben.size(); ++i) {
    if (text.fullText[i] != u' ' && text.fullText[i] != u'\n') continue;
    const Dateizelle *davor = dateizelle(text, i - 1), *danach = dateizelle(text, i + 1);
    // Inside a cell the original character comes back, even where a tab was measured; between two
    // cells even a line break becomes a tab. With only one neighbour known, the measured result
    // stays.
    if (davor && danach) spalten[i] = inEiner(*davor, *danach) ? text.fullText[i] : u'\t';
  }
}

// Behind the last cell of a row comes the first one of the next row: nothing goes on there.
void reihenTrennen(const PdfPageText& text, std::u16string& spalten) {
  const std::vector<Zelle> zellen = zellenVon(text, spalten);
  // The last cell of a row is known by the line break in fullText, since `spalten` may have
  // something else there.
  const auto letzte = [&](size_t i) { return i + 1 == zellen.size() || text.fullText[zellen[i].bis] == u'\n'; };
  for (size_t i = 0, anfang = 0; i + 1 < zellen.size(); ++i) {
    if (!letzte(i)) continue;
    size_t darunter = i + 1;
    while (!buendig(zellen[i], zellen[darunter]) && !letzte(darunter)) ++darunter;
    // In rows of three, C ends the first and F stands below it as the third of the next: the break
    // behind C becomes a tab, so no search reads C and the next row's first cell as running text.
    // A row with one cell keeps its break, as does one whose last cell stands above the next row's
    // first.
    if (i > anfang && darunter > i + 1 && buendig(zellen[i], zellen[darunter])) spalten[zellen[i].bis] = u'\t';
    anfang = i + 1;
  }
}

// Where running text goes on at the top of the next column.
std::vector<size_t> spaltenwechsel(const PdfPageText& text) {
  constexpr double HINAUF = 5;  // lines
  std::vector<size_t> aus;
  const auto kasten = [&](size_t i) {
    return gelesen(text.charRects[i], text.getFragmentForTextIndex(int(i))->direction);
  };
  // The letters on both sides are measured, so breaks at the very start or end are left out.
  for (size_t i = 1; i + 1 < text.fullText.size(); ++i)
    if (text.fullText[i] == u'\n')
      if (const PdfRechteck davor = kasten(i - 1), danach = kasten(i + 1);
          danach.unten > davor.oben + HINAUF * davor.hoehe())
        aus.push_back(i);
  return aus;
}

// How much white there is beside a blank, in a line of two directions: what is read behind it may stand at the far end
// of a number.
double gesehen(const PdfPageText& text, size_t von, size_t bis, size_t leerzeichen) {
  const std::u16string_view t = text.fullText;
  const PdfTextDirection richtung = text.getFragmentForTextIndex(int(von))->direction;
  std::vector<PdfRechteck> worte;
  size_t davor = 0;  // the word before the blank
  for (size_t i = von; i < bis; ++i) {
    if (t[i] == u' ' || text.tinte[i].leer()) continue;
    const PdfRechteck r = gelesen(text.tinte[i], richtung);
    // The test for an empty list comes first, so that the letter before the start of the text is
    // never read.
    if (worte.empty() || t[i - 1] == u' ')
      worte.push_back(r);
    else
      worte.back() = worte.back().vereint(r);
    // Stops moving at the blank, which leaves the word that was read just before it.
    if (i < leerzeichen) davor = worte.size() - 1;
  }
  if (davor + 1 >= worte.size()) return 0;
  const auto bisZumNaechsten = [&](const PdfRechteck& wort, const PdfRechteck& ziel) {
    const bool links = ziel.mitte().x < wort.mitte().x;
    double aus = std::numeric_limits<double>::max();
    for (const PdfRechteck& w : worte)
      if (w.mitte().x != wort.mitte().x && (w.mitte().x < wort.mitte().x) == links)
        aus = std::min(aus, links ? wort.links - w.rechts : w.links - wort.rechts);
    return aus;
  };
  // Words that follow each other in reading may have others between them on the page. So each is
  // measured to its nearest neighbour on the side where the other one stands, and the wider of
  // these two gaps counts.
  return std::max(bisZumNaechsten(worte[davor], worte[davor + 1]), bisZumNaechsten(worte[davor + 1], worte[davor]));
}

}  // namespace

// Where columns end there is a tab: a gap that is wider than a blank, and than the others in its line. Between two "1"
// there is much white: only a clear difference counts, for no number may be torn.
std::u16string mitSpalten(const PdfPageText& text, Gleichmaessige sind) {
  // Gaps are collected line by line and judged at the line's end, because a gap is wide only
  // beside the others. What rows and the file tell is applied afterwards, to the whole page.
  std::u16string aus = text.fullText;
  const bool leerzeichen = schreibtLeerzeichen(text);
  struct Luecke {
    size_t ort;
    double weit, mitten;  // between the letters beside it, and from the middle of one to that of the other
  };
  std::vector<Luecke> zeile;
  double hoch = 0, hoechstes = 0;  // of all letters, where there are only small ones
  size_t anfang = 0;
  const auto fertig = [&](size_t bis) {
    // The distances taken between letters that are neighbours in the text are wrong once a line
    // has letters from the right, so all its gaps are measured again.
    if (std::any_of(aus.begin() + long(anfang), aus.begin() + long(bis), buchstabeVonRechts))
      for (Luecke& l : zeile) l.weit = gesehen(text, anfang, bis, l.ort);
    if (hoch <= 0) hoch = hoechstes;
    // All limits below are shares of this, so they grow with the type size.
    const double geviert = hoch / VERSAL;
    if (sind == Gleichmaessige::woerter && zeile.size() >= 3) {
      const auto [eng, weit] = std::ranges::minmax(zeile, {}, &Luecke::weit);
      const auto fliesst = [&] {  // justified before a long word; text recognition has no blanks of its own
        const auto buchstabe = [&](const Luecke& l) { return u_isalpha(aus[l.ort - 1]) != 0; };
        return std::ranges::all_of(zeile, [&](const Luecke& l) { return gedehnt(text, l.ort, l.weit, geviert); }) ||
               (zeile.size() >= 5 && 2 * std::ranges::count_if(zeile, buchstabe) >= std::ssize(zeile));
      };
      // Nearly equal gaps are those of a justified line and give no tabs: with a `geviert` of 10,
      // gaps of 12, 13 and 14 differ by less than 2.5 and stay below 20. From 20 on, equal gaps
      // could also be columns, so fliesst must confirm that it is running text.
      if (weit.weit - eng.weit < 0.25 * geviert && (weit.weit < 2 * geviert || fliesst())) zeile.clear();
    }
    std::optional<double> schritt;
    const auto einLeerzeichen = [&](const Luecke& l) {  // "(02 21) 77" has white beside its bracket, too
      // Worked out at most once in a line, and only when a gap has passed the cheaper tests before
      // it.
      if (!schritt) schritt = gleicherSchritt(text, anfang, bis);
      // In type with equal steps, the middles of the letters beside one blank are two steps apart,
      // beside two blanks three: 2.5 parts them.
      return l.mitten < 2.5 * *schritt;
    };
    // An account in a typewriter font, behind its label in another one: these blanks are wider.
    const auto geschrieben = [&](const Luecke& l) {
      const PdfRechteck& leerzeichen = text.tinte[l.ort];
      return sind == Gleichmaessige::woerter && !leerzeichen.leer() &&
             l.weit < std::min(leerzeichen.breite(), leerzeichen.hoehe()) + 0.3 * geviert;
    };
    for (const Luecke& l : zeile) {
      // This start value decides when there is no narrower gap to compare with. With a `geviert`
      // of 10, a lone gap must exceed 10, so 8 stays a blank; among gaps of 3, 3 and 12 the
      // narrowest is 3, and 12 becomes a tab because it is above 6.6 and 4.5.
      double engste = geviert / 1.5;  // a line of two columns
      for (const Luecke& andere : zeile)
        if (andere.ort != l.ort) engste = std::min(engste, andere.weit);
      if (hoch > 0 && l.weit > 0.66 * geviert && l.weit > 1.5 * engste && !einLeerzeichen(l) && !geschrieben(l))
        aus[l.ort] = u'\t';
    }
    anfang = bis + 1;
    zeile.clear();
    hoch = hoechstes = 0;
  };
  for (size_t i = 0; i < aus.size(); ++i) {
    if (aus[i] == u'\n' || aus[i] == TRENNMARKE) fertig(i);
    const PdfTextDirection richtung = text.getFragmentForTextIndex(int(i))->direction;
    // On turned lines the boxes lie on their side, so width and height change places.
    const bool quer = richtung == PdfTextDirection::vrtl || richtung == PdfTextDirection::hinauf;
    const double hier = quer ? text.tinte[i].breite() : text.tinte[i].hoehe();
    if (hochGeschrieben(aus[i])) hoch = std::max(hoch, hier);
    if (aus[i] != u' ') hoechstes = std::max(hoechstes, hier);
    if (aus[i] != u' ' || i == 0 || i + 1 == aus.size()) continue;
    const PdfRechteck &a = text.tinte[i - 1], &b = text.tinte[i + 1];
    // One of the two differences is negative unless the letters overlap; the larger is the gap,
    // whichever side the next letter stands on.
    const double weit =
        quer ? std::max(a.unten - b.oben, b.unten - a.oben) : std::max(a.links - b.rechts, b.links - a.rechts);
    // Such a blank is a column's end without measuring, and it stays out of the list so that it
    // does not sway how the line's other gaps are judged.
    if (istZellenrand(text.tinte[i])) {
      aus[i] = u'\t';
      continue;
    }
    // On a page that writes its blanks, one without a box is not written there. The line break set
    // here over a blank of fullText is what endetZelle looks for later; a wide gap can still turn
    // it into a tab.
    if (leerzeichen && text.tinte[i].leer()) aus[i] = u'\n';
    zeile.push_back({i, weit, std::fabs(quer ? a.mitte().y - b.mitte().y : a.mitte().x - b.mitte().x)});
  }
  // The last line has no break behind it that would have it judged.
  fertig(aus.size());
  // Rows need the tabs from above to know their cells; the file's own cells come last because they
  // overrule both.
  reihenTrennen(text, aus);
  wieDieDateiTrennen(text, aus);
  return aus;
}

namespace {

// "Name: Lovelace, Vorname: Ada": forms have a label for each part of a name, in either order.
void unterEtiketten(std::u16string_view text, const std::function<Stellenliste(std::u16string_view)>& finden,
                    std::vector<Zellentreffer>& aus) {
  constexpr size_t LANG = 60;
  static const Muster ETIKETT(
      "(?<!\\p{L})(?:(?:Vor|Ruf|Nach|Zu|Familien|Geburts)?name|Vornamen|(?:first|given|last|family) "
      "name|surname|prénoms?|"
      "nom|nombre|apellidos?|nome|cognome|apelidos?|sobrenome|adı|soyadı|imię|nazwisko)(?:\\((?:n|en|s)\\))?(?!\\p{L})"
      "[ :.\\t\\n]{1,4}",
      {.ohneGrossKlein = true});
  const std::vector<MusterTreffer> etiketten = ETIKETT.alle(text);
  const auto angabe = [&](size_t i) {
    // A value ends at the next tab, line break or label, whichever comes first, and loses the
    // blanks at its end.
    const size_t von = etiketten[i].bis, naechstes = i + 1 < etiketten.size() ? etiketten[i + 1].von : text.size();
    size_t bis = std::min({text.find_first_of(u"\n\t", von), naechstes, text.size()});
    while (bis > von && text[bis - 1] == u' ') --bis;
    return TextStelle{von, bis};
  };
  for (size_t i = 0; i + 1 < etiketten.size(); ++i) {
    const TextStelle a = angabe(i), b = angabe(i + 1);
    const std::u16string_view dazwischen = text.substr(a.bis, etiketten[i + 1].von - a.bis);
    // Both values must be there, the first must be short, and nothing but separators may stand
    // between it and the next label: otherwise the two labels are not taken as one name.
    if (a.von == a.bis || b.von == b.bis || a.bis - a.von > LANG ||
        dazwischen.find_first_not_of(u" ,;\n\t") != text.npos)
      continue;
    for (const auto& [erste, zweite] : {std::pair(a, b), std::pair(b, a)}) {
      std::u16string ganz(text.substr(erste.von, erste.bis - erste.von));
      const size_t ende = ganz.size();
      ganz += u'\n';
      ganz += text.substr(zweite.von, std::min(zweite.bis - zweite.von, LANG));
      for (const auto& [von, bis] : finden(ganz)) {
        // Only hits that reach into both values count. In "Lovelace", line break, "Ada" the break
        // is at 8: a hit on [0, 12) passes, and its second piece has 12 - 8 - 1 = 3 letters.
        if (size_t(von) >= ende || size_t(bis) <= ende + 1) continue;
        Zellentreffer t{{{erste.von + size_t(von), erste.bis}, {zweite.von, zweite.von + size_t(bis) - ende - 1}},
                        ganz.substr(size_t(von), size_t(bis - von))};
        // In the swapped order the piece that stands later on the page comes first, so the pieces
        // are put back into the order of the page.
        std::ranges::sort(t.teile);
        aus.push_back(std::move(t));
      }
    }
  }
}

}  // namespace

namespace {

// "01.09.202" above "3", "1.108,5" above "0": narrow cells tear numbers anywhere.
bool zahlGehtWeiter(std::u16string_view oben, std::u16string_view unten) {
  constexpr size_t KURZ = 6, REST = 3;
  const auto ziffer = [](char16_t z) { return z >= u'0' && z <= u'9'; };
  // "12,50" is too short to be taken for a torn number, and four digits below are too many for a
  // rest.
  return unten.size() <= REST && std::ranges::all_of(unten, ziffer) && oben.size() >= KURZ && ziffer(oben.back()) &&
         oben.find(u' ') == oben.npos && oben.find_first_of(u".,/-") != oben.npos;
}

// All lines of a cell as one text.
struct Zellenkette {
  struct Zeile {
    size_t anfang, zelle;  // where it begins here
    bool zahl;             // that began in the line above
  };
  std::u16string text{};
  std::vector<Zeile> zeilen{};
  bool verstreut = false;  // other cells stand between them

  // Leads a range of the joined text back to the page, one piece for each line it touches; the
  // breaks put between lines belong to none. With lines at 10 to 14 and 40 to 43 joined as "abcd",
  // break, "efg", the range [2, 7) gives [12, 14) and [40, 42).
  std::vector<TextStelle> teile(const std::vector<Zelle>& zellen, size_t von, size_t bis) const {
    std::vector<TextStelle> aus;
    for (const Zeile& zeile : zeilen) {
      const Zelle& z = zellen[zeile.zelle];
      const size_t a = std::max(von, zeile.anfang), b = std::min(bis, zeile.anfang + z.bis - z.von);
      if (a < b) aus.push_back({z.von + a - zeile.anfang, z.von + b - zeile.anfang});
    }
    return aus;
  }
};

std::vector<Zellenkette> verketten(std::vector<Zelle>& zellen, std::u16string_view spalten) {
  constexpr size_t WEIT = 60;  // cells of a row
  // Each cell takes the first fitting one among those after it, if nothing above has claimed that
  // yet. So no cell has two above or two below, and chains neither fork nor run in circles.
  for (size_t i = 0; i < zellen.size(); ++i)
    for (size_t k = i + 1; k < std::min(zellen.size(), i + WEIT) && zellen[i].darunter == 0; ++k)
      if (!zellen[k].fortsetzung && gehtWeiter(zellen[i], zellen[k]))
        zellen[i].darunter = k, zellen[k].fortsetzung = true;
  std::vector<Zellenkette> aus;
  for (size_t i = 0; i < zellen.size(); ++i) {
    // Chains start only at cells with nothing above, which puts each cell into exactly one.
    if (zellen[i].fortsetzung) continue;
    Zellenkette kette;
    std::u16string_view davor;
    size_t k = i;
    do {
      const std::u16string_view hier = spalten.substr(zellen[k].von, zellen[k].bis - zellen[k].von);
      const bool zahl = k != i && (zahlGehtWeiter(davor, hier) || (zellen[k].ort && zellen[k].ort->imWort));
      // A hyphenation mark already joins its two lines, and a torn number must read as one: a
      // break would split either.
      if (!kette.text.empty() && kette.text.back() != TRENNMARKE && !zahl) kette.text += u'\n';
      kette.zeilen.push_back({kette.text.size(), k, zahl});
      kette.text += davor = hier;
      // Set where the joined text differs from the running text: a number was closed up, or the
      // next line is not the next cell. Other chains read the same without being joined.
      kette.verstreut = kette.verstreut || zahl || zellen[k].darunter > k + 1;
      k = zellen[k].darunter;
    } while (k != 0);
    aus.push_back(std::move(kette));
  }
  return aus;
}

// Banks end the lines of a purpose after so many letters, also in the middle of a word: "RECHNUNG R4|48172". Several
// lines of the column have that length, and none has more.
void mittenImWort(const std::vector<Zellenkette>& ketten, const std::vector<Zelle>& zellen, std::u16string_view spalten,
                  const std::function<Stellenliste(std::u16string_view)>& finden, std::vector<Zellentreffer>& aus) {
  constexpr size_t WENIGSTE = 16;  // letters in a line
  constexpr int GENUG = 3;         // lines
  const auto laenge = [&](const Zellenkette::Zeile& z) { return zellen[z.zelle].bis - zellen[z.zelle].von; };
  struct Spalte {
    Zelle erste;
    size_t voll = 0;
    int zeilen = 0;
  };
  std::vector<Spalte> alle;
  // The reference holds only until the next call, which may add a column and move all of them.
  const auto spalte = [&](const Zellenkette& k) -> Spalte& {
    const Zelle& hier = zellen[k.zeilen[0].zelle];
    const auto da = std::ranges::find_if(alle, [&](const Spalte& s) { return buendig(s.erste, hier); });
    return da != alle.end() ? *da : alle.emplace_back(hier);
  };
  // A longer line starts the count anew, an equally long one adds to it: lengths 20, 27, 27, 25,
  // 27 end with 27, counted three times.
  for (const Zellenkette& k : ketten)
    for (Spalte& s = spalte(k); const Zellenkette::Zeile& z : k.zeilen)
      if (laenge(z) >= s.voll) s = {s.erste, laenge(z), laenge(z) > s.voll ? 1 : s.zeilen + 1};
  // For a hit at 0 the index before it wraps to the largest number, and the test against the size
  // turns it away.
  const auto imWort = [](std::u16string_view t, size_t i) { return i < t.size() && u_isalnum(t[i]); };
  for (const Zellenkette& k : ketten) {
    const Spalte& s = spalte(k);
    if (k.zeilen.size() < 2 || s.voll < WENIGSTE || s.zeilen < GENUG) continue;
    Zellenkette dicht;
    std::vector<size_t> naehte;
    for (const Zellenkette::Zeile& z : k.zeilen) {
      const std::u16string_view hier = spalten.substr(zellen[z.zelle].von, laenge(z));
      // Only a line of full length can have been cut inside a word, and only between letters or
      // digits. Everywhere else the lines keep a break between them.
      if (!dicht.zeilen.empty() && laenge(dicht.zeilen.back()) == s.voll && u_isalnum(dicht.text.back()) &&
          u_isalnum(hier[0]))
        naehte.push_back(dicht.text.size());
      else if (!dicht.text.empty())
        dicht.text += u'\n';
      dicht.zeilen.push_back({dicht.text.size(), z.zelle, false});
      dicht.text += hier;
    }
    if (naehte.empty()) continue;
    for (const auto& [von, bis] : finden(dicht.text)) {
      const auto getrennt = [&](size_t naht) { return size_t(von) < naht && naht < size_t(bis); };
      // A hit must cross such a seam, else joining added nothing, and it may not begin or end
      // within a longer word.
      if (std::ranges::none_of(naehte, getrennt) || imWort(dicht.text, size_t(von) - 1) ||
          imWort(dicht.text, size_t(bis)))
        continue;
      const std::vector<TextStelle> teile = dicht.teile(zellen, size_t(von), size_t(bis));
      const bool schon = std::ranges::any_of(
          aus, [&](const Zellentreffer& t) { return t.teile[0].von < teile[0].bis && teile[0].von < t.teile[0].bis; });
      // Hits that overlap the start of an earlier one are dropped, as are those whose stretch of
      // the page already yields a hit without joining.
      if (!schon && finden(spalten.substr(teile[0].von, teile.back().bis - teile[0].von)).empty())
        aus.push_back({teile, dicht.text.substr(size_t(von), size_t(bis - von))});
    }
  }
}

}  // namespace

// Adds to what a plain search of the page finds: hits across the lines of a cell, across lines cut
// inside a word, from one column to the next, and in labelled parts of names. With `alle`, cells
// told by the file are also searched where their lines follow each other directly.
std::vector<Zellentreffer> inZellen(const PdfPageText& text, std::u16string_view spalten,
                                    const std::function<Stellenliste(std::u16string_view)>& finden, bool alle) {
  std::vector<Zelle> zellen = zellenVon(text, spalten);
  const std::vector<Zellenkette> ketten = verketten(zellen, spalten);
  std::vector<Zellentreffer> aus;
  for (const Zellenkette& kette : ketten) {
    const bool ganz = alle && zellen[kette.zeilen[0].zelle].ort;
    if (!kette.verstreut && !ganz) continue;
    for (const auto& [von, bis] : finden(kette.text)) {
      bool getrennt = false;  // else it is found without cells, too
      std::optional<size_t> letzte;
      for (const auto& [anfang, zelle, zahl] : kette.zeilen) {
        if (anfang >= size_t(bis) || anfang + zellen[zelle].bis - zellen[zelle].von <= size_t(von)) continue;
        // A hit counts once two of the lines it touches have other cells between them or a number
        // that runs on, or, for the file's cells under `alle`, as soon as it touches two lines.
        getrennt = getrennt || (letzte && (ganz || zahl || zelle > *letzte + 1));
        letzte = zelle;
      }
      if (getrennt)
        aus.push_back(
            {kette.teile(zellen, size_t(von), size_t(bis)), kette.text.substr(size_t(von), size_t(bis - von))});
    }
  }
  // Comes after the chains, since it compares its hits with those already in the list.
  mittenImWort(ketten, zellen, spalten, finden, aus);
  // Both sides of the break are searched as if they were two pages, the first only down to where
  // its footnotes begin. Positions behind the break count from there and are moved by i + 1.
  for (const size_t i : spaltenwechsel(text))
    if (const auto w = ueberSeiten(spalten.substr(0, i), spalten.substr(i + 1), finden, endeUeberFussnoten(text, i));
        w && (w->erste.bis < i || w->zweite.von > 0))  // a footnote stands between, or a heading
      aus.push_back({{w->erste, {w->zweite.von + i + 1, w->zweite.bis + i + 1}}, w->text});
  unterEtiketten(spalten, finden, aus);
  return aus;
}

namespace {

bool endetZelle(const PdfPageText& text, std::u16string_view spalten, size_t i) {  // and no line
  return i < spalten.size() && (spalten[i] == u'\t' || (spalten[i] == u'\n' && text.fullText[i] == u' '));
}

}  // namespace

// Gives the cells that border on a column gap, each with the nearest one above that shares enough
// of its width. Lines that fill the page alone are left out before the indices are given, so
// `darueber` counts in the returned list.
std::vector<Zellenstelle> spaltenzellen(const PdfPageText& text, std::u16string_view spalten) {
  constexpr size_t WEIT = 60;    // cells between two rows
  constexpr double HINAUF = 3;   // heights, to the row above
  constexpr double GENUG = 0.3;  // of the narrower one: what is cut off reaches into the next column
  std::vector<Zelle> zellen = zellenVon(text, spalten);
  std::erase_if(zellen, [&](const Zelle& z) {
    return !endetZelle(text, spalten, z.bis) && (z.von == 0 || !endetZelle(text, spalten, z.von - 1));
  });
  std::vector<Zellenstelle> aus;
  for (size_t i = 0; i < zellen.size(); ++i) {
    const PdfRechteck& hier = zellen[i].kasten;
    aus.push_back({{zellen[i].von, zellen[i].bis}});
    // Begins as the limit and shrinks with each closer cell, so the last one entered is the
    // nearest.
    double naechster = HINAUF * hier.hoehe();
    for (size_t k = i; k-- > 0 && k + WEIT > i;) {
      const PdfRechteck& oben = zellen[k].kasten;
      // A cell from 40 to 100 above one from 80 to 130 shares 20 of the narrower one's 50: 0.4,
      // enough to stand above it.
      const double luecke = oben.unten - hier.oben,
                   gemeinsam = std::min(oben.rechts, hier.rechts) - std::max(oben.links, hier.links);
      if (luecke < -0.5 * hier.hoehe() || luecke >= naechster ||
          gemeinsam <= GENUG * std::min(oben.breite(), hier.breite()))
        continue;
      naechster = luecke;
      aus.back().darueber = k;
    }
  }
  return aus;
}

namespace {

// The cells that stand nearest to the upper or the lower edge of a page, each in its column.
class Randzellen {
 public:
  Randzellen(const PdfPageText& text, std::u16string_view spalten, bool unten)
      : _text(text), _spalten(spalten), _unten(unten) {
    constexpr size_t NAH = 120;        // cells
    constexpr int FUSS = 1, KOPF = 2;  // lines of its column that may stand between: a footer, headings
    constexpr int MEISTE = 12;         // lines of any kind: below a title stands the rest of the page
    // Only the chains nearest in the text to this edge are looked at: the last ones for the lower
    // edge, the first ones for the upper.
    const size_t n = std::min(_ketten.size(), NAH), ab = unten ? _ketten.size() - n : 0;
    const std::span nahe = std::span(_ketten).subspan(ab, n);
    for (const Zellenkette& k : nahe) {
      const Zelle& hier = rand(k);
      const bool inTabelle =  // on the next page its lines may stand alone
          !unten || endetZelle(text, spalten, hier.bis) || (hier.von > 0 && endetZelle(text, spalten, hier.von - 1));
      const auto weiterAussen = [&](const Zelle& z) {
        return unten ? z.kasten.oben < hier.kasten.unten : z.kasten.unten > hier.kasten.oben;
      };
      const auto inSpalte = [&](const Zellenkette& andere) {
        return buendig(rand(andere), hier) && weiterAussen(rand(andere));
      };
      const auto imWeg = [&](const Zelle& z) {
        return z.kasten.links < hier.kasten.rechts && hier.kasten.links < z.kasten.rechts && weiterAussen(z);
      };
      // Lines further out in the same column are counted among the near chains only, but what lies
      // in the way among all cells of the page.
      if (inTabelle && std::ranges::count_if(nahe, inSpalte) <= (unten ? FUSS : KOPF) &&
          std::ranges::count_if(_zellen, imWeg) <= MEISTE)
        ketten.push_back(&k);
    }
  }

  // These point into _ketten, so a copy of this object would still point into the one it was made
  // from.
  std::vector<const Zellenkette*> ketten{};
  const Zelle& rand(const Zellenkette& k) const { return _zellen[(_unten ? k.zeilen.back() : k.zeilen.front()).zelle]; }
  std::vector<TextStelle> teile(const Zellenkette& k, size_t von, size_t bis) const {
    return k.teile(_zellen, von, bis);
  }

 private:
  const PdfPageText& _text;
  std::u16string_view _spalten;
  bool _unten;
  // The order of these members matters: the cells need the text above them, and chaining them sets
  // their links before the chains are built from them.
  std::vector<Zelle> _zellen = zellenVon(_text, _spalten);
  std::vector<Zellenkette> _ketten = verketten(_zellen, _spalten);
};

}  // namespace

std::vector<Zellenwechsel> zellenUeberSeiten(const PdfPageText& erste, std::u16string_view ersteSpalten,
                                             const PdfPageText& zweite, std::u16string_view zweiteSpalten,
                                             const std::function<Stellenliste(std::u16string_view)>& finden) {
  std::vector<Zellenwechsel> aus;
  // A first page without a tab has no columns, and the costlier work on both pages is spared.
  if (ersteSpalten.find(u'\t') == ersteSpalten.npos) return aus;
  const Randzellen unten(erste, ersteSpalten, true);
  if (unten.ketten.empty()) return aus;
  const Randzellen oben(zweite, zweiteSpalten, false);
  for (const Zellenkette* a : unten.ketten)
    for (const Zellenkette* b : oben.ketten) {
      if (!buendig(unten.rand(*a), oben.rand(*b))) continue;
      const size_t ende = a->text.size();
      // The break stands at `ende`, so the second page begins at ende + 1. A hit must start before
      // the one and reach beyond the other, or it lies on a single page.
      const std::u16string ganz = a->text + u'\n' + b->text;
      const Stellenliste stellen = finden(ganz);
      const auto t = std::ranges::find_if(
          stellen, [&](const auto& s) { return size_t(s.first) < ende && size_t(s.second) > ende + 1; });
      if (t == stellen.end()) continue;
      aus.push_back({unten.teile(*a, size_t(t->first), ende), oben.teile(*b, 0, size_t(t->second) - ende - 1),
                     ganz.substr(size_t(t->first), size_t(t->second - t->first))});
      // One hit is enough for a chain of the first page; further chains of the second are not
      // tried.
      break;
    }
  return aus;
}

// Tells whether the term is still there in another form once all its exact places are covered: cut
// off at a column's edge, written differently in the running text, or with its parts rearranged
// within cells.
bool andersGeschrieben(const PdfPageText& text, std::u16string_view spalten, const AndereSchreibweisen& begriff) {
  if (begriff.genau().leer()) return false;
  std::u16string rest = text.fullText, zellen(spalten);
  // Both copies are covered at the same positions, because the cells' bounds are used on them
  // again below.
  const auto weg = [&](size_t von, size_t bis) {
    verdecken(rest, von, bis);
    verdecken(zellen, von, bis);
  };
  const auto genau = [&](std::u16string_view t) { return begriff.genaue(t, text.erkannt); };
  for (const Zellentreffer& t : inZellen(text, spalten, genau))
    for (const TextStelle& s : t.teile) weg(s.von, s.bis);
  for (const auto& [von, bis] : genau(rest)) weg(size_t(von), size_t(bis));
  // Bounds come from the untouched text and contents from the covered one, so that a covered place
  // can neither shift a cell nor be found again.
  for (const Zelle& z : zellenVon(text, spalten))
    if ((endetZelle(text, spalten, z.bis) || (z.von > 0 && endetZelle(text, spalten, z.von - 1))) &&
        begriff.abgeschnittenIn(std::u16string_view(zellen).substr(z.von, z.bis - z.von)))
      return true;
  return begriff.stehenIn(rest, text.erkannt) ||
         !inZellen(text, zellen, [&](std::u16string_view zelle) { return begriff.umgestellt(zelle); }).empty();
}

// Finds where the text proper ends, by the size of its letters: footnotes are set smaller. Only
// lines before `spaltenende` are looked at.
size_t endeUeberFussnoten(const PdfPageText& text, size_t spaltenende) {
  constexpr size_t LANG = 30;                     // letters: page numbers and short titles tell nothing
  std::vector<std::pair<double, size_t>> zeilen;  // how high its capitals are, and where it ends
  const size_t schluss = std::min(spaltenende, text.fullText.size());
  for (size_t von = 0, ende = 0; von < schluss; von = ende + 1) {
    ende = std::min(text.fullText.find(u'\n', von), schluss);
    std::vector<double> hoch;
    for (size_t i = von; i < ende; ++i)
      if (text.fullText[i] != u' ')
        hoch.push_back(gelesen(text.tinte[i], text.getFragmentForTextIndex(int(i))->direction).hoehe());
    if (hoch.size() < LANG) continue;
    // Most letters are small and a few signs stick out, so the height near the top of the order
    // stands for the capitals: of 40 letters the one at index 34.
    const size_t grosse = hoch.size() * 85 / 100;
    std::ranges::nth_element(hoch, hoch.begin() + long(grosse));
    zeilen.emplace_back(hoch[grosse], ende);
  }
  // A single long line has nothing to be compared with, so nothing is cut off.
  if (zeilen.size() < 2) return schluss;
  auto sortiert = zeilen;
  // With heights 10, 7, 7 and 5 the second tallest is 7 and the limit 6.51: the line of 5 goes,
  // those of 7 stay. The second tallest itself always passes, so the list cannot run empty.
  std::ranges::sort(sortiert, std::greater());
  while (zeilen.back().first < 0.93 * sortiert[1].first) zeilen.pop_back();  // the tallest may be a heading
  return zeilen.back().second;
}

}  // namespace ostrel
