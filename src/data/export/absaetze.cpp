// Paragraphs out of the positioned lines of a page.
#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>
#include <set>
#include <span>
#include <utility>

#include "data/export/absaetze_lesen.h"
#include "data/export/seiten_texte.h"
#include "data/export/word_export.h"
#include "data/modell/text/trennstriche.h"
#include "grund/muster.h"
#include "grund/text.h"
#include "grund/trennstrich.h"
#include "grund/zahl.h"

namespace ostrel {
namespace {

double hoehe(const TextZeile& z) { return z.rechteck.hoehe(); }

using Auswahl = std::vector<size_t>;  // some of a page's lines

Auswahl ganze(const std::vector<TextZeile>& zeilen) {
  Auswahl aus(zeilen.size());
  std::iota(aus.begin(), aus.end(), 0);
  return aus;
}

// What stands side by side, from top to bottom.
std::vector<Auswahl> inReihen(const std::vector<TextZeile>& zeilen, Auswahl teil) {
  const auto kasten = [&](size_t i) -> const PdfRechteck& { return zeilen[i].rechteck; };
  // Heights grow upwards, so the greatest comes first. Stable, so that lines of equal height keep
  // the order they came in.
  std::ranges::stable_sort(teil, std::greater(), [&](size_t i) { return kasten(i).oben; });
  std::vector<Auswahl> reihen;
  for (const size_t i : teil) {
    // Blank lines vanish here, so whatever is built on rows can hold fewer lines than went in.
    if (getrimmt(zeilen[i].text).empty()) continue;
    // Compared with the first line of the row, its highest, so that a row cannot creep down the
    // page over a chain of slightly lower lines.
    const auto da = std::ranges::find_if(
        reihen, [&](const Auswahl& reihe) { return inEinerReihe(kasten(reihe.front()), kasten(i)); });
    da == reihen.end() ? reihen.push_back({i}) : da->push_back(i);
  }
  for (Auswahl& reihe : reihen) std::ranges::stable_sort(reihe, {}, [&](size_t i) { return kasten(i).links; });
  return reihen;
}

// Puts columns after one another. `_zeilen` stand in the order in which the file has them.
class Lesefolge {
 public:
  // 1e9 means no column end to the right. Keeps a reference: the lines must outlive this object.
  explicit Lesefolge(const std::vector<TextZeile>& zeilen) : _zeilen(zeilen), _spaltenenden(zeilen.size(), 1e9) {}

  // Has its final value only after `ordnen` has run over the page.
  double spaltenEndeBei(size_t zeile) const { return _spaltenenden[zeile]; }

  // Sorts the lines into rows, looks for a gap between two columns, and orders each side by itself
  // in the same way. With a title across, three lines on each side and a note across, the order is
  // title, left 1 to 3, right 1 to 3, note. Without a gap the rows stand as they are.
  Auswahl ordnen(Auswahl teil, int tiefe = 0) {
    constexpr int tiefste = 4;
    Auswahl aus;
    for (const Auswahl& reihe : inReihen(_zeilen, teil)) aus.insert(aus.end(), reihe.begin(), reihe.end());
    // Splits nest four deep at most; below that the rows are taken as they come.
    const std::optional<double> mitte = tiefe < tiefste ? spaltenEnde(aus) : std::nullopt;
    if (!mitte) return aus;
    // Lines across both columns end what stands side by side above them.
    Auswahl links, rechts;
    // From here `teil` has the lines in the order of rows, which the loop below relies on, and
    // `aus` starts empty for the result.
    teil = std::exchange(aus, {});
    const auto abschliessen = [&] {
      for (Auswahl* spalte : {&links, &rechts}) {
        // Takes the side's lines and empties it at once, so that a second call without new lines
        // adds nothing.
        const Auswahl folge = ordnen(std::exchange(*spalte, {}), tiefe + 1);
        aus.insert(aus.end(), folge.begin(), folge.end());
      }
    };
    const std::set<size_t> werte = wertreihen(teil, *mitte);
    for (const size_t i : teil) {
      // The label and its values stay next to each other; sorted into columns they would be torn
      // apart.
      if (werte.contains(i)) {
        abschliessen();
        aus.push_back(i);
      } else if (kasten(i).rechts <= *mitte) {
        links.push_back(i);
        // The nearest gap counts: after an outer split at 400 and an inner one at 200, a line of
        // the inner left column ends at 200, its right neighbour still at 400.
        _spaltenenden[i] = std::min(_spaltenenden[i], *mitte);
      } else if (kasten(i).links >= *mitte) {
        rechts.push_back(i);
      } else {
        abschliessen();
        aus.push_back(i);
      }
    }
    abschliessen();
    return aus;
  }

 private:
  static constexpr size_t ZEICHEN = 20;  // of a line of running text, at least

  const PdfRechteck& kasten(size_t i) const { return _zeilen[i].rechteck; }

  // Rows of a table across both columns: on the right they have nothing but values, again and again.
  std::set<size_t> wertreihen(const Auswahl& teil, double mitte) const {
    // One such row may be chance; two in direct succession are a table.
    constexpr size_t WENIGSTE = 2;
    std::set<size_t> aus;
    std::vector<size_t> hier;
    size_t anzahl = 0;
    const auto abschliessen = [&] {
      if (anzahl >= WENIGSTE) aus.insert(hier.begin(), hier.end());
      hier.clear();
      anzahl = 0;
    };
    for (const Auswahl& reihe : inReihen(_zeilen, teil)) {
      // Rows are sorted by their left edge, so all from here on begins right of the gap.
      const auto rechts = std::ranges::find_if(reihe, [&](size_t i) { return kasten(i).links >= mitte; });
      // Something must stand left of the gap, something right of it, and everything on the right
      // must be an amount or a date.
      const bool werte =
          rechts != reihe.begin() && rechts != reihe.end() && std::all_of(rechts, reihe.end(), [&](size_t i) {
            const std::string text = getrimmt(_zeilen[i].text);
            return menge(text) || istDatum(text);
          });
      if (!werte) {
        abschliessen();
        continue;
      }
      hier.insert(hier.end(), reihe.begin(), reihe.end());
      ++anzahl;
    }
    abschliessen();
    return aus;
  }

  // The right edge of a left column.
  std::optional<double> spaltenEnde(const Auswahl& teil) const {
    // Each right edge is tried as the end of a left column, with a gap at least this wide behind
    // it.
    constexpr double breite = 6;  // points
    constexpr size_t mindestens = 3, meisteVersuche = 20;
    std::vector<double> anfaenge, enden;
    for (const size_t i : teil) {
      anfaenge.push_back(kasten(i).links);
      enden.push_back(kasten(i).rechts);
    }
    std::ranges::sort(anfaenge);
    std::ranges::sort(enden);
    std::vector<std::pair<double, double>> luecken;  // how good, and where; the best ones are looked at
    for (const double x : enden) {
      // Counts the lines that end at or before x, and next those that begin beyond the gap; the
      // remaining ones run across it.
      const size_t links = size_t(std::ranges::upper_bound(enden, x) - enden.begin());
      const size_t rechts = size_t(anfaenge.end() - std::ranges::lower_bound(anfaenge, x + breite));
      const size_t wenigere = std::min(links, rechts), quer = teil.size() - links - rechts;
      // With 10 lines left, 8 right and 2 across this is 8 - 0.8 = 7.2.
      const double guete = double(wenigere) - 0.4 * double(quer);  // words that end early leave false gaps
      if (wenigere >= mindestens && quer <= teil.size() / 3 && guete > 0) luecken.emplace_back(guete, x + breite / 2);
    }
    std::ranges::sort(luecken, std::greater());
    std::vector<double> versucht;
    for (const auto& [guete, mitte] : luecken) {
      // Places close to a refused one would be refused for the same lines, so the limited number
      // of tries goes to different gaps.
      if (std::ranges::any_of(versucht, [&](double v) { return std::abs(v - mitte) < breite; })) continue;
      if (sindSpalten(teil, mitte)) return mitte;
      versucht.push_back(mitte);
      if (versucht.size() == meisteVersuche) break;
    }
    return {};
  }

  // Cells of tables are short. Where the file has one side first, and then the other, a column may hold tables itself.
  bool sindSpalten(const Auswahl& teil, double mitte) const {
    // Lines across the gap belong to neither side. Both sides have at least three lines, by the
    // choice of the gap, which the medians below need.
    Auswahl links, rechts;
    for (const size_t i : teil) {
      if (kasten(i).rechts <= mitte) links.push_back(i);
      if (kasten(i).links >= mitte) rechts.push_back(i);
    }
    const size_t wenigere = std::min(links.size(), rechts.size());
    const auto beide = [&](auto&& laengen) { return laufenderText(laengen(links)) && laufenderText(laengen(rechts)); };
    if (beide([&](const Auswahl& spalte) { return zeilenlaengen(spalte); })) return true;
    // The division is of whole numbers: with four lines on the shorter side it gives 0, but two
    // sides mean at least one change, so this way needs five.
    if (meistText(links) && meistText(rechts) && wechsel(links, rechts) <= wenigere / 5 && !gleichHoch(links, rechts))
      return true;
    // One change is a file that writes the whole left side and then the right. Lines at equal
    // heights look like a table, so then whole rows must be long, too.
    return wechsel(links, rechts) <= 1 + wenigere / 20 &&
           (!gleichHoch(links, rechts) || beide([&](const Auswahl& spalte) { return reihenlaengen(spalte); }));
  }

  // By value, as finding the median reorders the list. It must not be empty. For 5, 10, 25 and 30
  // the upper middle, 25, is taken.
  static bool laufenderText(std::vector<size_t> laengen) {
    const auto mitte = laengen.begin() + std::ptrdiff_t(laengen.size() / 2);
    std::ranges::nth_element(laengen, mitte);
    return *mitte >= ZEICHEN;
  }

  // Tables and figures may stand among long lines.
  bool meistText(const Auswahl& spalte) const {
    size_t kurze = 0, lange = 0;
    // Weighs characters, not lines: one line of 90 outweighs four of 10, as 90 > 2 * 40.
    for (const size_t n : zeilenlaengen(spalte)) (n < ZEICHEN ? kurze : lange) += n;
    return lange > 2 * kurze;
  }

  std::vector<size_t> zeilenlaengen(const Auswahl& spalte) const {
    std::vector<size_t> aus;
    for (const size_t i : spalte) aus.push_back(_zeilen[i].text.size());
    return aus;
  }
  std::vector<size_t> reihenlaengen(const Auswahl& spalte) const {
    std::vector<size_t> aus;
    // Adds up what stands side by side, so that a line which the file has in several pieces counts
    // as one.
    for (const Auswahl& reihe : inReihen(_zeilen, spalte)) {
      const std::vector<size_t> laengen = zeilenlaengen(reihe);
      aus.push_back(std::accumulate(laengen.begin(), laengen.end(), size_t(0)));
    }
    return aus;
  }

  // How often the file goes from one column to the other.
  static size_t wechsel(const Auswahl& links, const Auswahl& rechts) {
    // Sorting by index restores the order of the file. Left 0, 1, 2 and right 3, 4, 5 give 1
    // change; left 0, 2, 4 and right 1, 3, 5 give 5.
    std::vector<std::pair<size_t, bool>> folge;
    for (const size_t i : links) folge.emplace_back(i, false);
    for (const size_t i : rechts) folge.emplace_back(i, true);
    std::ranges::sort(folge);
    size_t aus = 0;
    for (size_t k = 1; k < folge.size(); ++k) aus += folge[k].second != folge[k - 1].second;
    return aus;
  }

  // A heading above both sides says nothing about them.
  bool gleichHoch(const Auswahl& links, const Auswahl& rechts) const {
    // The shorter side is measured against the longer one, which may go on alone further down.
    const bool linksWeniger = links.size() < rechts.size();
    const Auswahl &wenige = linksWeniger ? links : rechts, &viele = linksWeniger ? rechts : links;
    std::vector<double> hoehen;
    for (const size_t i : viele) hoehen.push_back(kasten(i).unten);
    std::ranges::sort(hoehen);
    size_t daneben = 0, mitPartner = 0;
    for (const size_t i : wenige) {
      const double unten = kasten(i).unten, spiel = 0.15 * kasten(i).hoehe();
      // Lines above or below the whole other side cannot have a partner and are not counted.
      if (unten < hoehen.front() - spiel || unten > hoehen.back() + spiel) continue;
      ++daneben;
      const auto naechste = std::ranges::lower_bound(hoehen, unten - spiel);
      mitPartner += naechste != hoehen.end() && *naechste < unten + spiel;
    }
    // Of 10 lines beside the other side 9 need a partner. With none beside it 0 > 0 is false: not
    // equally high.
    return double(mitPartner) > 0.85 * double(daneben);
  }

  const std::vector<TextZeile>& _zeilen;
  std::vector<double> _spaltenenden;
};

// Paragraphs grow long: only their last characters are looked at.
std::string ende(const std::string& text, size_t laenge) {
  return text.substr(text.size() - std::min(text.size(), laenge));
}

// The cheap test comes first and spares the pattern for most lines.
bool getrennt(const std::string& text) {
  static const Muster muster("\\p{L}-$");
  return text.ends_with('-') && !muster.teile(ende(text, 8)).empty();
}
bool kleinBeginnt(const std::string& text) {
  static const Muster muster("^\\p{Ll}");
  return !muster.teile(text.substr(0, 4)).empty();
}

using Reihe = std::span<const TextZeile>;  // what stands side by side

// A gap wider than the line is high begins a new cell. At height 10, a piece that starts 5 after
// the last one belongs to the same cell, one that starts 30 after it does not. The row must not be
// empty.
size_t zellen(Reihe reihe) {
  size_t aus = 1;
  double rechts = reihe.front().rechteck.rechts;
  for (const TextZeile& z : reihe.subspan(1)) {
    aus += z.rechteck.links - rechts > hoehe(z);
    // The furthest edge so far, so that a short piece lying over a long one opens no false gap.
    rechts = std::max(rechts, z.rechteck.rechts);
  }
  return aus;
}

// An entry of a table of contents: dots, or a gap, and the page.
bool istEintrag(Reihe reihe) {
  static const Muster punkte("(?:[.·…_]\\s?){4,}\\s*[\\divxlc]*$"), seite("^(?:\\d{1,4}|[ivxlc]+)$");
  const std::string text = getrimmt(reihe.back().text);
  // Either is enough: a run of four dots near the end, or a gap followed by nothing but a number
  // of up to four digits or small Roman numerals.
  return !punkte.teile(ende(text, 24)).empty() || (zellen(reihe) > 1 && !seite.teile(text).empty());
}

// "3. Text" and "3) Text"; 0 without a number.
int listennummer(const std::string& text) {
  static const Muster nummer("^(\\d{1,3})[.)](?:\\s|$)");
  // Eight characters hold the longest match: three digits, the mark and a space.
  const std::vector<std::string> teile = nummer.teile(text.substr(0, 8));
  return teile.empty() ? 0 : int(ganzLesen(teile[1]).value_or(0));
}

bool hatPunkt(const std::string& text) {
  static const Muster zeichen("^[•‣◦▪●○■□](?:\\s|$)");
  return !zeichen.teile(text.substr(0, 4)).empty();
}

bool beginntPunkt(const std::string& text, const std::string& davor) {
  const int nummer = listennummer(text);
  // A number counts only as the successor of the paragraph before: "3." after "2." begins a point.
  // 1 is left out because a paragraph without a number gives 0, and every "1." would seem to
  // follow it.
  return hatPunkt(text) || (nummer > 1 && nummer == listennummer(davor) + 1);
}

// How far the lines reach that begin at the same edge of the same column.
class Raender {
 public:
  Raender(const std::vector<TextZeile>& zeilen, const std::vector<double>& spaltenenden) {
    for (size_t i = 0; i < zeilen.size(); ++i) {
      const PdfRechteck& r = zeilen[i].rechteck;
      // What runs beyond its column says nothing about how far the column's lines reach.
      if (r.rechts > spaltenenden[i]) continue;
      double& rand = _raender[{spaltenenden[i], stufe(r)}];
      rand = std::max(rand, r.rechts);
    }
  }
  double rechts(const TextZeile& zeile, double spaltenende) const {
    double aus = zeile.rechteck.rechts;
    // Edges that nearly agree can fall into neighbouring steps: 102.4 gives 20 and 102.6 gives 21.
    // So the steps on both sides are asked as well.
    for (int nachbar = -1; nachbar <= 1; ++nachbar)
      if (const auto da = _raender.find({spaltenende, stufe(zeile.rechteck) + nachbar}); da != _raender.end())
        aus = std::max(aus, da->second);
    return aus;
  }

 private:
  // Steps of 5 points; the clamp keeps odd coordinates within the range of int.
  static int stufe(const PdfRechteck& r) { return int(std::lround(std::clamp(r.links, -1e6, 1e6) / 5)); }
  std::map<std::pair<double, int>, double> _raender;
};

// Addresses and the like: a new line although much room was left on the last one.
bool endetFrueh(Reihe reihe, double rand) {
  constexpr size_t kurz = 40;
  size_t zeichen = 0;
  for (const TextZeile& z : reihe) zeichen += z.text.size();
  const double links = reihe.front().rechteck.links;
  // With the left edge at 100 and the margin at 500, the row must end before 300 and have fewer
  // than 40 characters.
  return zeichen < kurz && reihe.back().rechteck.rechts - links < 0.5 * (rand - links);
}

// "2.1   Methode": the number stands apart, but is no cell.
bool istAbschnitt(Reihe reihe) {
  static const Muster nummer("^(?:\\d{1,2}\\.)*\\d{1,2}\\.?$");
  return reihe.size() == 2 && !nummer.teile(getrimmt(reihe.front().text)).empty() &&
         nummer.teile(getrimmt(reihe.back().text)).empty();
}

bool mittigUntereinander(const PdfRechteck& a, const PdfRechteck& b) {
  // The sums are twice the centres, which may thus lie 1.5 points apart. Left edges must differ,
  // or lines flush on the left with equal widths would count as centred.
  return std::abs(a.links + a.rechts - b.links - b.rechts) < 3 && std::abs(a.links - b.links) > 3;
}

// The widest of the lines that stand centred below one another, for each of them; 0 for others.
std::vector<double> mittigeBreiten(const std::vector<TextZeile>& zeilen) {
  std::vector<double> aus(zeilen.size());
  // `bis` stops at the first line outside the run, which becomes the next start: a run over 0 to 2
  // ends with `bis` 3, and the next has `von` 3 and `bis` 4.
  for (size_t von = 0, bis = 1; von < zeilen.size(); von = bis++) {
    double breite = zeilen[von].rechteck.breite();
    for (; bis < zeilen.size() && mittigUntereinander(zeilen[bis - 1].rechteck, zeilen[bis].rechteck); ++bis)
      breite = std::max(breite, zeilen[bis].rechteck.breite());
    if (bis - von > 1) std::fill(aus.begin() + std::ptrdiff_t(von), aus.begin() + std::ptrdiff_t(bis), breite);
  }
  return aus;
}

// Takes the rows one by one in reading order through `dazu` and decides for each whether it goes
// on with the open paragraph; `fertig` closes the last one and hands all over. Keeps a view of the
// previous row, so the lines must stay unmoved until then.
class Absatzbauer {
 public:
  explicit Absatzbauer(double ueblich) : _ueblich(ueblich) {}

  // `mittig`: the width of the centred lines among which it stands.
  void dazu(Reihe reihe, double rand, double mittig) {
    // Rows of tables and entries of a table of contents are lines of their own.
    const size_t nebeneinander = zellen(reihe);
    const bool frueh = _endetFrueh || (mittig > 0 && !_vorige.empty() && passtNochDavor(reihe.front(), mittig));
    // A single row with a gap may still be running text. After two of them, or between two, or
    // with three cells, the row starts anew.
    const bool neu = !_vorige.empty() && (istEintrag(_vorige) || _tabellenreihen > 1 || nebeneinander > 2 ||
                                          (_tabellenreihen > 0 && nebeneinander > 1) || frueh);
    for (const TextZeile& z : reihe) {
      const bool ueberschrift = hoehe(z) > 1.25 * _ueblich;
      const std::string text = verbunden(woerter(mitTrennstrichen(z.text)), " ");
      const bool erste = &z == &reihe.front();
      // A change between heading and text breaks anywhere, all else just at the first piece of a
      // row. After an early end, headings and lines beginning in lower case may still go on, as
      // titles often take several short lines.
      if (_jetzt.text.empty() || ueberschrift != _jetzt.ueberschrift ||
          (erste && ((neu && !(frueh && (ueberschrift || kleinBeginnt(text)))) || beginntPunkt(text, _jetzt.text) ||
                     !gehtWeiter(z, text)))) {
        abschliessen();
        _jetzt = {text, ueberschrift};
      } else if (erste) {
        zeileAnhaengen(_jetzt.text, text);
      } else {
        _jetzt.text += " " + text;
      }
    }
    _vorige = reihe;
    _tabellenreihen = nebeneinander > 1 ? _tabellenreihen + 1 : 0;
    // A numbered heading has two cells but can end early like a single line; rows of tables
    // cannot.
    _endetFrueh = (nebeneinander == 1 || istAbschnitt(reihe)) && endetFrueh(reihe, rand);
  }
  std::vector<WordAbsatz> fertig() {
    abschliessen();
    return std::move(_aus);
  }

 private:
  // A menu or a title page: its first word would have had room on the line above.
  bool passtNochDavor(const TextZeile& zeile, double breite) const {
    const PdfRechteck &davor = _vorige.front().rechteck, &r = zeile.rechteck;
    if (!mittigUntereinander(davor, r) || zeile.text.empty()) return false;
    // The first word and the space before it; a line of one word counts whole.
    const size_t wort = std::min(zeile.text.find(' '), zeile.text.size()) + 1;
    return davor.breite() + r.breite() * double(wort) / double(zeile.text.size()) < breite;
  }

  bool gehtWeiter(const TextZeile& z, const std::string& text) const {
    static const Muster satzende("[.!?:;]$");
    const TextZeile& vorige = _vorige.back();
    const double h = hoehe(z), vorher = hoehe(vorige), anders = std::abs(h - vorher) / std::max(h, vorher);
    // Lying above the previous line means that the reading order has jumped up the page.
    if (z.rechteck.unten > vorige.rechteck.oben) {  // the next column: only a sentence goes on there
      return anders < 0.1 && satzende.teile(ende(_jetzt.text, 8)).empty() && kleinBeginnt(text);
    }
    // Books begin a paragraph with an indent alone. Points of lists stand indented below their number.
    const double einzug = z.rechteck.links - _vorige.front().rechteck.links;
    // At height 10 an indent between 8 and 40 counts, and only after the end of a sentence and
    // before a line that does not begin in lower case.
    if (einzug > 0.8 * h && einzug < 4 * h && !satzende.teile(ende(_jetzt.text, 8)).empty() && !kleinBeginnt(text) &&
        listennummer(_jetzt.text) == 0 && !hatPunkt(_jetzt.text))
      return false;
    // Some piece of the previous row must lie over this one, or the two do not belong below one
    // another.
    const bool darunter = std::ranges::any_of(_vorige, [&](const TextZeile& v) {
      return v.rechteck.links < z.rechteck.rechts && z.rechteck.links < v.rechteck.rechts;
    });
    // A word divided at the line's end outweighs a change of size, but not a gap of 0.9 line
    // heights or more.
    return darunter && (anders < 0.25 || (getrennt(_jetzt.text) && kleinBeginnt(text))) &&
           vorige.rechteck.unten - z.rechteck.oben < 0.9 * h;
  }

  void abschliessen() {
    _jetzt.text = getrimmt(_jetzt.text);
    if (!_jetzt.text.empty()) _aus.push_back(std::move(_jetzt));
    // Moved from or not, the next paragraph starts from a fresh value.
    _jetzt = {};
  }

  const double _ueblich;
  Reihe _vorige{};
  size_t _tabellenreihen = 0;  // that end with the last row
  bool _endetFrueh = false;    // the last row
  WordAbsatz _jetzt{};
  std::vector<WordAbsatz> _aus;
};

}  // namespace

std::vector<std::vector<TextZeile>> reihenBilden(const std::vector<TextZeile>& zeilen) {
  std::vector<std::vector<TextZeile>> aus;
  for (const Auswahl& reihe : inReihen(zeilen, ganze(zeilen)))
    for (const size_t i : reihe) (i == reihe.front() ? aus.emplace_back() : aus.back()).push_back(zeilen[i]);
  return aus;
}

// Gives copies in reading order, without the blank lines.
std::vector<TextZeile> inLesefolge(const std::vector<TextZeile>& zeilen) {
  std::vector<TextZeile> aus;
  for (const size_t i : Lesefolge(zeilen).ordnen(ganze(zeilen))) aus.push_back(zeilen[i]);
  return aus;
}

std::array<Seitenteil, 4> nachSpalten(const Seitenteil& alles, const Satzspiegel& s) {
  std::array<Seitenteil, 4> aus;
  // 0 is above the columns, 1 the left one, 2 the right one, 3 below them. The centre decides, so
  // each item lands in one part even if it crosses a border.
  const auto teil = [&](const PdfRechteck& r) -> Seitenteil& {
    const PdfPunkt p = r.mitte();
    return aus.at(p.y > s.oben ? 0 : p.y < s.unten ? 3 : p.x < s.luecke ? 1 : 2);
  };
  for (const TextZeile& z : alles.zeilen) teil(z.rechteck).zeilen.push_back(z);
  for (const Getippt& g : alles.getippt) teil(g.ort()).getippt.push_back(g);
  for (const Seitentabelle& t : alles.tabellen) teil(t.ort).tabellen.push_back(t);
  return aus;
}

// Orders the lines, measures margins and centred runs over the whole page, and then feeds the rows
// to the builder.
std::vector<WordAbsatz> absaetzeBilden(const std::vector<TextZeile>& alle) {
  Lesefolge folge(alle);
  std::vector<TextZeile> zeilen;
  std::vector<double> hoehen, spaltenenden;
  for (const size_t i : folge.ordnen(ganze(alle))) {
    zeilen.push_back(alle[i]);
    hoehen.push_back(hoehe(alle[i]));
    spaltenenden.push_back(folge.spaltenEndeBei(i));
  }
  if (zeilen.empty()) return {};
  // Just for the median. From here on `hoehen` no longer matches `zeilen` by index, as
  // `spaltenenden` still does.
  std::ranges::sort(hoehen);
  const Raender raender(zeilen, spaltenenden);
  const std::vector<double> mittige = mittigeBreiten(zeilen);
  // The median height stands for running text, so a few large headings do not shift the limit for
  // headings.
  Absatzbauer bauer(hoehen[hoehen.size() / 2]);
  for (auto z = zeilen.begin(); z != zeilen.end();) {
    // Gathers the lines that follow directly in reading order, in the same row and not left of its
    // first one.
    const auto danach = std::find_if_not(z + 1, zeilen.end(), [&](const TextZeile& n) {
      return inEinerReihe(z->rechteck, n.rechteck) && n.rechteck.links >= z->rechteck.links;
    });
    const auto i = size_t(z - zeilen.begin());
    bauer.dazu({z, danach}, raender.rechts(*z, spaltenenden[i]), mittige[i]);
    z = danach;
  }
  return bauer.fertig();
}

}  // namespace ostrel
