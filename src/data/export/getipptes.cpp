/*
 * Brings texts that were typed onto a PDF page together with the text printed there. getippteTexte
 * takes them from painted texts, and ausgefuelltes from lines of the page that stand on its
 * blanks. haengendeHeben, zellenMerken, kaestenMerken and zuBeschriftungen between them note cells
 * and boxes in each Getippt and shift its lines to the height of what it answers, and mitGetipptem
 * splices the texts into the page's own. Places are indices into fullText; charRects runs parallel
 * to it, and so does drehung unless it is empty.
 */
#include "data/export/getipptes.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <optional>

#include <unicode/uchar.h>

#include "data/export/seiten_texte.h"
#include "data/modell/text/schreibzeile.h"
#include "data/modell/text/schrift_breiten.h"
#include "engine/tabellenreihen.h"
#include "grund/leserichtung.h"
#include "grund/text.h"
#include "grund/trennstrich.h"

namespace ostrel {
namespace {

bool istUmbruch(char16_t c) { return c == u'\n' || c == u'\r'; }

struct Textstelle {  // a line as one sees it: a word that is divided goes on in the next one without a break
  size_t von = 0, bis = 0;
  int viertel = 0;
  PdfRechteck ort{};  // turned upright
};

// Splits at breaks and behind each TRENNMARKE, which stays the last letter of its line; daneben
// looks for it there. Several breaks in a row count as one, and a line whose letters all have
// empty boxes is left out. The whole line takes the turn of its first letter, or 0 when the page
// has no drehung.
std::vector<Textstelle> zeilenVon(const PdfPageRawText& t) {
  std::vector<Textstelle> aus;
  for (size_t von = 0, bis = 0; von < t.fullText.size(); von = bis) {
    while (bis < t.fullText.size() && !istUmbruch(t.fullText[bis]) && t.fullText[bis] != TRENNMARKE) ++bis;
    if (bis < t.fullText.size() && t.fullText[bis] == TRENNMARKE) ++bis;
    Textstelle z{von, bis, t.drehung.empty() || von >= t.drehung.size() ? 0 : t.drehung[von]};
    for (size_t i = von; i < bis; ++i)
      if (!t.charRects[i].leer()) {
        const PdfRechteck r = aufrecht(z.viertel).rahmen(t.charRects[i]);
        z.ort = z.ort.leer() ? r : z.ort.vereint(r);
      }
    if (!z.ort.leer()) aus.push_back(z);
    while (bis < t.fullText.size() && istUmbruch(t.fullText[bis])) ++bis;
  }
  return aus;
}

// The letters of a field with boxes stand far apart, but one behind the other: no blanks part them.
PdfPageRawText ausKaestchen(const PdfPageRawText& t) {
  constexpr double WEIT = 1.3, GLEICH = 0.1;  // of the size, of a box: a "1" stands beside its middle
  std::vector<size_t> orte;
  std::vector<double> mitten;
  for (size_t i = 0; i < t.fullText.size(); ++i) {
    if (istUmbruch(t.fullText[i])) return t;
    if (t.fullText[i] == u' ') continue;
    orte.push_back(i);
    mitten.push_back(aufrecht(t.drehung.empty() ? 0 : t.drehung[i]).rahmen(t.charRects[i]).mitte().x);
  }
  if (orte.size() < 2) return t;
  const PdfRechteck& r = t.charRects[orte[0]];
  // The step from box to box is the mean distance of the middles, and no single one may differ
  // from it by more than a tenth. Middles at 10, 30 and 50 give 20, which is enough for letters up
  // to about 15 points in size (20 / 1.3); closer typing is left as it was.
  const double kasten = (mitten.back() - mitten.front()) / double(mitten.size() - 1);
  const double groesse = std::max(r.breite(), r.hoehe());
  for (size_t i = 1; i < mitten.size(); ++i)
    if (kasten < WEIT * groesse || std::fabs(mitten[i] - mitten[i - 1] - kasten) > GLEICH * kasten) return t;
  PdfPageRawText aus;
  for (const size_t i : orte) {
    aus.fullText += t.fullText[i];
    aus.charRects.push_back(t.charRects[i]);
    if (!t.drehung.empty()) aus.drehung.push_back(t.drehung[i]);
  }
  return aus;
}

// Gathers all insertions before it splices any, so that places found in the unchanged text stay
// right. dazu is called for each text, and then fertig once, as it moves the lists out. The page
// is held by reference and must outlive the object.
class Einfuegen {
 public:
  explicit Einfuegen(const PdfPageRawText& seite) : _t(seite), _zeilen(zeilenVon(seite)) {}

  void dazu(const Getippt& g) {
    // The label of a box wins over a line beside the text, and only when neither is found does the
    // text get a row of its own. Box texts wait in _kaesten, as their layout depends on the others
    // behind the same label.
    if (const auto label = g.kasten.leer() ? std::nullopt : beschriftung(g)) return _kaesten[*label].push_back(g);
    const std::vector<std::string> teile = geteilt(g.text, "\n");
    const std::optional<Stelle> stelle = daneben(g);
    if (!stelle) return _eigene.push_back(g);
    _beschriftet.emplace_back(stelle->zeile, g.ort());
    _neu.push_back({stelle->ort, g.ort().links, stelle->davor ? g.einzeilig() + " " : " " + teile.front()});
    if (stelle->davor || teile.size() == 1) return;
    const size_t ende = zeilenende(stelle->ort);
    // The further lines go to the end of the printed line, so that they do not tear it. 1e9 sorts
    // them behind what was typed beside it at this place, and the stable sort keeps their own
    // order.
    for (size_t i = 1; i < teile.size(); ++i) _neu.push_back({ende, 1e9, "\n" + teile[i]});
  }

  std::u16string fertig() {
    for (auto& [ort, darin] : _kaesten) {
      const bool allein = zeilenende(ort) == ort;  // the label has no others beside it
      std::string text;
      // Rows become lines of their own only if the label ends its line. Otherwise a break would
      // cut off the words that follow it, so everything is joined by blanks.
      for (const GetippteTexte& reihe : inReihen(std::move(darin)))
        for (const Getippt& g : reihe)
          text += (allein && !text.empty() && &g == &reihe.front() ? "\n" : " ") + (allein ? g.text : g.einzeilig());
      _neu.push_back({ort, 0, std::move(text)});
    }
    eigeneZeilen();
    // The pieces below are cut by n.ort - von, which is unsigned, so the places must rise. At one
    // place, links decides: texts in labelled boxes have 0, those beside a line their left edge.
    std::ranges::stable_sort(_neu, {}, [](const Neues& n) { return std::pair(n.ort, n.links); });
    std::u16string aus;
    size_t von = 0;
    for (const Neues& n : _neu) {
      aus.append(_t.fullText, von, n.ort - von);
      von = n.ort;
      aus += zuUtf16(n.text);
    }
    return aus.append(_t.fullText, von);
  }

 private:
  struct Neues {
    size_t ort;
    double links;  // of several at one place
    std::string text;
  };
  struct Stelle {
    size_t ort;
    bool davor;  // nothing stands to its left
    const Textstelle* zeile;
  };

  size_t zeilenende(size_t ort) const {
    while (ort < _t.fullText.size() && !istUmbruch(_t.fullText[ort])) ++ort;
    return ort;
  }

  // The last letter of the label above it.
  std::optional<size_t> beschriftung(const Getippt& g) const {
    // Later hits overwrite earlier ones, so the place is behind the last letter in the order of
    // the text, not behind the lowest or rightmost one.
    std::optional<size_t> aus;
    for (const Textstelle& z : _zeilen)
      for (size_t i = z.von; z.viertel == g.viertel && i < z.bis; ++i)
        if (!_t.charRects[i].leer() && g.kasten.enthaelt(aufrecht(z.viertel).rahmen(_t.charRects[i]).mitte()))
          aus = i + 1;
    return aus;
  }

  // Behind the letter that it follows on its line, the nearest one of several columns.
  std::optional<Stelle> daneben(const Getippt& g) const {
    const Textstelle* zeile = nullptr;
    size_t hinter = 0;
    double naechster = 1e9;
    constexpr double RECHTS = 1e4;  // what follows it counts where nothing comes before
    const bool kaestchen = g.text == "☒" || g.text == "☐";
    const auto inZelle = [&](const Textstelle& z) {  // "€", also where another cell's text is nearer
      return z.viertel == g.viertel && inEinerReihe(z.ort, g.ort()) && g.zelle.enthaelt(z.ort.mitte());
    };
    const bool eigene = std::ranges::any_of(_zeilen, inZelle);
    for (const Textstelle& z : _zeilen) {
      if (z.viertel != g.viertel || !inEinerReihe(z.ort, g.ort()) || (eigene && !inZelle(z))) continue;
      const bool vonRechts = linkslaeufig(zuUtf32(zuUtf8(_t.fullText.substr(z.von, z.bis - z.von))));
      std::optional<size_t> letzter;
      // A line that only follows the text gets 1e4 on top, so that one with a letter before it
      // wins. A box is free of this: if it is 10 high, a question that ends 4 points before it
      // counts 14, an answer that begins 6 points behind it counts 6, and the box goes to the
      // answer.
      double weit = vonRechts ? g.ort().links - z.ort.rechts : z.ort.links - g.ort().rechts;
      if (!kaestchen || weit < 0) weit += RECHTS;  // boxes stand before their answers
      for (size_t i = z.von; i < z.bis; ++i) {
        if (_t.charRects[i].leer() || _t.fullText[i] == u' ') continue;  // forms leave room with blanks
        const PdfRechteck r = aufrecht(z.viertel).rahmen(_t.charRects[i]);
        const double weg = vonRechts ? r.mitte().x - g.ort().rechts : g.ort().links - r.mitte().x;
        if (weg < 0) continue;
        letzter = i;
        weit = std::min(weit, weg + (kaestchen ? g.ort().hoehe() : 0));  // the question often ends right before them
      }
      if (weit >= naechster) continue;
      naechster = weit;
      zeile = &z;
      hinter = letzter ? *letzter + 1 : z.von;
    }
    if (!zeile) return {};
    const bool imWort = zeile->von > 0 && _t.fullText[zeile->von - 1] == TRENNMARKE;  // divided words stay whole
    // No letter comes before the text, so it goes in front of the line. Where the line begins
    // inside a divided word, the place moves on to the end of that word instead.
    if (hinter == zeile->von && !imWort) return Stelle{hinter, true, zeile};
    while (hinter < zeile->bis && _t.fullText[hinter] != u' ' && !endetLinie(hinter)) ++hinter;
    // No sentence is torn. At the line's end, a box would be another answer's.
    if (!kaestchen && liegtAuf(hinter - 1, g)) hinter = zeile->bis;
    // A word that goes on in the next line must stay whole, too: the place moves back in front of
    // it, and before the blank there, because dazu puts a blank of its own before the text.
    if (_t.fullText[hinter - 1] != TRENNMARKE) return Stelle{hinter, false, zeile};
    while (hinter > zeile->von && _t.fullText[hinter - 1] != u' ') --hinter;
    return hinter == zeile->von ? Stelle{hinter, true, zeile} : Stelle{hinter - 1, false, zeile};
  }

  // "born on ........, was told": what was typed on the dots stands before the comma.
  bool endetLinie(size_t ort) const {
    // Three equal strokes or dots must come right before the place, and something else must
    // follow. In "....., was" daneben thus stops before the comma and does not run on to the blank
    // behind it. The check ort >= STRICHE keeps the subtraction from wrapping.
    constexpr size_t STRICHE = 3;
    const char16_t c = _t.fullText[ort - 1];
    return (c == u'_' || c == u'.') && _t.fullText[ort] != c && ort >= STRICHE &&
           _t.fullText.compare(ort - STRICHE, STRICHE, std::u16string(STRICHE, c)) == 0;
  }

  // Over the letters of a word, other than on a blank to write on, or at the end of a label.
  bool liegtAuf(size_t wortende, const Getippt& g) const {
    // Up to 2 points of overlap with the word's last letter still pass as standing behind it. With
    // more, daneben sends the text to the end of the line.
    constexpr double BERUEHRT = 2;  // points
    const PdfRechteck r = aufrecht(g.viertel).rahmen(_t.charRects[wortende]);
    return std::u16string_view(u"_.…:").find(_t.fullText[wortende]) == std::u16string_view::npos &&
           r.links < g.ort().rechts && r.rechts > g.ort().links + BERUEHRT;
  }

  void eigeneZeilen() {
    double folge = 0;
    for (const GetippteTexte& reihe : inReihen(std::move(_eigene))) {
      std::string text;
      for (const Getippt& g : reihe) text += (text.empty() ? "" : " ") + (reihe.size() > 1 ? g.einzeilig() : g.text);
      const auto ueber = zeileUeber(reihe.front());
      // The large numbers sort a new row behind everything else at the end of its line, even
      // further lines with their 1e9, or before everything at the start of the page. folge counts
      // up from the top row and keeps the rows in order among themselves.
      _neu.push_back(
          {ueber ? zeilenende(*ueber) : 0, (ueber ? 2e9 : -2e9) + ++folge, ueber ? "\n" + text : text + "\n"});
    }
  }

  // The end of the line below which it stands, with those that follow down to there: no paragraph or table is torn.
  std::optional<size_t> zeileUeber(const Getippt& g) const {
    constexpr double ANDERE_SPALTE = 1e4, BUENDIG = 3;  // points
    const auto darueber = [&](const Textstelle& z) {
      return z.viertel == g.viertel && z.ort.mitte().y >= g.ort().mitte().y;
    };
    auto aus = _zeilen.end();
    double naechste = 1e9;
    for (auto z = _zeilen.begin(); z != _zeilen.end(); ++z) {
      if (!darueber(*z)) continue;
      const auto ueberIhm = [&](const PdfRechteck& r) {
        return gemeinsam(r.links, r.rechts, g.ort().links, g.ort().rechts) > 0;
      };
      const bool darunter = ueberIhm(z->ort) || std::ranges::any_of(_beschriftet, [&](const auto& b) {
                              return b.first == &*z && ueberIhm(b.second);  // the next line of an answer
                            });
      // Lines that do not reach over the text get 1e4 on top, so they count only when no line of
      // its own column is above it.
      const double weit = z->ort.unten - g.ort().oben + (darunter ? 0 : ANDERE_SPALTE);
      if (weit < naechste) naechste = weit, aus = z;
    }
    if (aus == _zeilen.end()) {
      // Nothing stands above it: the text goes to the start of the page, or to its end if the
      // page's first line is turned another way.
      const bool quer = !_zeilen.empty() && _zeilen.front().viertel != g.viertel;
      return quer ? std::optional(_t.fullText.size()) : std::nullopt;
    }
    // ueber stays the line that was found first while aus moves on. A text far below a heading and
    // to the right of short labels thus comes behind those labels that are above it, not between
    // the heading and them.
    for (auto z = aus + 1, ueber = aus; z != _zeilen.end(); ++z)
      if (darueber(*z) && z->ort.unten < aus->ort.unten && hinterKurzen(g.ort(), ueber->ort, z->ort)) aus = z;
    // The rest of the paragraph is passed as well: lines that go on downwards with the same left
    // edge, up to the first one that does not.
    for (auto z = aus + 1; z != _zeilen.end() && darueber(*z) && z->ort.mitte().y < aus->ort.mitte().y &&
                           std::fabs(z->ort.links - aus->ort.links) < BUENDIG;
         ++z)
      aus = z;
    return aus->bis;
  }

  const PdfPageRawText& _t;
  const std::vector<Textstelle> _zeilen;
  std::vector<Neues> _neu{};
  GetippteTexte _eigene{};                                                // in rows of nothing else
  std::map<size_t, GetippteTexte> _kaesten{};                             // behind the labels of their boxes
  std::vector<std::pair<const Textstelle*, PdfRechteck>> _beschriftet{};  // what was typed beside these lines
};

PdfRechteck umriss(const Getippt& g) {
  PdfRechteck aus = g.ort();
  for (const TextZeile& z : g.zeilen) aus = aus.vereint(z.rechteck);
  return aus;
}

constexpr char32_t ANGEKREUZT = U'☒';
std::string mitKaestchen(std::string text) {
  // Only a text that is nothing but such a sign is changed; one with further words comes back as
  // it was.
  return text == ANGEKREUZTES ? "☒" : text == FREIES || text == "[]" ? "☐" : std::move(text);
}

// "[  ]" and "(  )" are boxes to tick, too: where the one ends that begins here, also when it is ticked.
template <class T>
std::optional<size_t> klammerEnde(const T& text, size_t i) {
  // Blanks and x may stand between the brackets in any number, but at least one must: "[ x ]"
  // gives 4, and "[]" gives nothing. i has to lie within the text.
  const auto zu = text[i] == '[' ? ']' : text[i] == '(' ? ')' : 0;
  if (zu == 0) return {};
  size_t ende = i + 1;
  while (ende < text.size() && (u_isUWhiteSpace(UChar32(text[ende])) || text[ende] == 'x')) ++ende;
  return ende > i + 1 && ende < text.size() && text[ende] == typename T::value_type(zu) ? std::optional(ende)
                                                                                        : std::nullopt;
}

// A letter of a form on which something can be written.
struct FreieStelle {
  size_t ort;
  PdfRechteck rechteck;
  size_t beginn;       // of its line, or a box
  PdfRechteck anfang;  // of this letter
};

// Each letter of a run with a box of its own becomes a place, but all share beginn, by which
// ausgefuelltes joins the words on one blank. Dots need four in a row, as sentences have up to
// three; a single underscore is enough. The places come out in the order of the text, and
// unterWort relies on that.
std::vector<FreieStelle> freieStellen(const PdfPageRawText& seite) {
  constexpr size_t PUNKTE = 4;  // in a row
  const std::u16string& text = seite.fullText;
  std::vector<FreieStelle> aus;
  for (size_t i = 0, bis = 0; i < text.size(); i = bis) {
    bis = i + 1;
    if (text[i] == u'_' || text[i] == u'.') bis = std::min(text.find_first_not_of(text[i], i), text.size());
    if (text[i] == u'.' ? bis - i < PUNKTE : text[i] != u'_' && !istKaestchen(text[i])) continue;
    for (size_t k = i; k < bis; ++k) {  // between two dots there is nothing
      const PdfRechteck& r = seite.charRects[k];
      if (!r.leer()) aus.push_back({k, k + 1 < bis ? r.vereint(seite.charRects[k + 1]) : r, i, seite.charRects[i]});
    }
  }
  return aus;
}

// The one on which this word stands, before `zeile`.
const FreieStelle* unterWort(const std::vector<FreieStelle>& stellen, const PdfPageRawText& seite,
                             const PdfRechteck& wort, int viertel, size_t zeile) {
  constexpr double DARAUF = 0.6;  // of the word's height
  const PdfPunkt mitte = wort.mitte();
  for (const FreieStelle& s : stellen) {
    // The places rise, so the first one at or behind the line's start ends the search: only blanks
    // that come earlier in the text than the line count.
    if (s.ort >= zeile) break;
    const PdfRechteck r = aufrecht(viertel).rahmen(s.rechteck);
    const bool aufLinie =
        r.links <= mitte.x && mitte.x <= r.rechts && std::fabs(r.unten - wort.unten) < DARAUF * wort.hoehe();
    if (istKaestchen(seite.fullText[s.ort]) ? r.erweitert(1).enthaelt(mitte) : aufLinie) return &s;
  }
  return nullptr;
}

// Whether a typed line stands on a blank of this printed one, or right behind it, when it is a label.
bool ausgefuellt(const PdfPageRawText& seite, const Textstelle& z, const TextZeile& getippt) {
  constexpr double UNTERLAENGE = 0.2, SPIEL = 0.2, STRICH = 0.1;  // of the typed line's height
  constexpr size_t LABEL = 30;                                    // letters; running text is longer
  const PdfRechteck& hier = getippt.rechteck;
  std::vector<double> unten;
  bool darauf = false;
  for (size_t i = z.von; i < z.bis; ++i) {
    const char16_t c = seite.fullText[i];
    if (seite.charRects[i].leer() || c == u' ') continue;
    const PdfRechteck r = aufrecht(z.viertel).rahmen(seite.charRects[i]);
    // An underscore hangs below the baseline, so its upper edge tells where the line is, not its
    // lower one.
    unten.push_back(c == u'_' ? r.oben + STRICH * hier.hoehe() : r.unten);
    darauf = darauf ||
             ((c == u'_' || c == u'.') && r.links < hier.mitte().x && hier.mitte().x < r.rechts + SPIEL * hier.hoehe());
  }
  if (unten.empty()) return false;
  // The median of the lower edges stands for the baseline, so that a few letters with descenders
  // do not shift it. A typed line from 100 to 110 has its own at 102, and a printed one fits when
  // its median is above 100 and below 104.
  std::ranges::nth_element(unten, unten.begin() + long(unten.size() / 2));
  const double hoeher = hier.unten + UNTERLAENGE * hier.hoehe() - unten[unten.size() / 2];
  return std::fabs(hoeher) < SPIEL * hier.hoehe() &&
         (darauf || (unten.size() < LABEL && z.ort.rechts < hier.links + SPIEL * hier.hoehe()));
}

// Who types several lines over the blanks of a form has filled in each of these.
void nachLinienTeilen(GetippteTexte& getippt, const PdfPageRawText& seite, const std::vector<Textstelle>& zeilen) {
  GetippteTexte aus;
  for (Getippt& g : getippt) {
    // Texts in a field, and those whose breaks do not match their lines in number, stay whole.
    const bool mehrere = g.feld.leer() && g.zeilen.size() > 1 && geteilt(g.text, "\n").size() == g.zeilen.size();
    const std::vector<TextZeile> alle = mehrere ? std::exchange(g.zeilen, {}) : std::vector<TextZeile>();
    if (!mehrere) aus.push_back(std::move(g));
    for (const TextZeile& t : alle) {
      const bool neu = std::ranges::any_of(
          zeilen, [&](const Textstelle& z) { return z.viertel == g.viertel && ausgefuellt(seite, z, t); });
      // A line that fits no printed blank goes on with the text before it. The first one opens a
      // new text in any case, so aus.back() belongs to this g.
      if (neu || &t == &alle.front()) aus.push_back({.viertel = g.viertel, .kasten = g.kasten, .zelle = g.zelle});
      Getippt& ziel = aus.back();
      ziel.text += (ziel.zeilen.empty() ? "" : "\n") + t.text;
      ziel.zeilen.push_back(t);
    }
  }
  getippt = std::move(aus);
}

// Texts of earlier versions hang from where somebody has tapped: half a line below the printed one that was meant. They
// belong to it all the same, unless its words, or those typed there, stand above the text or above others beside it.
class AngetippteZeilen {
 public:
  AngetippteZeilen(const PdfPageRawText& seite, const std::vector<Textstelle>& zeilen)
      : _seite(seite), _zeilen(zeilen) {}

  void zuordnen(const std::vector<Getippt*>& getippt) const {
    std::vector<std::pair<Getippt*, double>> wege;
    for (Getippt* g : getippt)
      if (const auto weg = wegZurZeile(*g)) wege.emplace_back(g, *weg);
    const auto frei = [&](const Getippt& g, double weg) {
      const PdfRechteck dort = g.ort().verschoben(0, weg);
      return !bedruckt(dort, g.viertel) && std::ranges::none_of(getippt, [&](const Getippt* a) {
        return a != &g && a->viertel == g.viertel && stehtAuf(a->ort(), dort);
      });
    };
    // The test needs a copy, since erase_if changes the list while it goes through it. If one text
    // of a row cannot move, none of that row does, so that they stay on one height. The shifting
    // comes last, because frei reads the places of all the others.
    const std::vector<std::pair<Getippt*, double>> alle = wege;
    std::erase_if(wege, [&](const auto& w) {
      return std::ranges::any_of(alle, [&](const auto& a) {
        return a.first->viertel == w.first->viertel && inEinerReihe(a.first->ort(), w.first->ort()) &&
               !frei(*a.first, a.second);
      });
    });
    for (const auto& [g, weg] : wege)
      for (TextZeile& z : g->zeilen) z.rechteck = z.rechteck.verschoben(0, weg);
  }

 private:
  // Nothing when none was tapped, or another one is clearly nearer.
  std::optional<double> wegZurZeile(const Getippt& g) const {
    constexpr double UEBER = 0.1, NAEHER = 0.25;  // of the size: from the letters up to the tap
    constexpr double BERUEHRT = 1;                // points
    const PdfRechteck& hier = g.ort();
    const double tipp = hier.oben + UEBER * hier.hoehe();
    const auto hoch = [&](const Textstelle& z) { return z.ort.mitte().y - hier.mitte().y; };
    const auto weit = [&](const Textstelle& z) {
      return std::max({0.0, z.ort.links - hier.rechts, hier.links - z.ort.rechts});
    };
    const Textstelle* aus = nullptr;
    double naechste = 1e9;  // row in which it stands
    for (const Textstelle& z : _zeilen) {
      if (z.viertel != g.viertel) continue;
      if (inEinerReihe(z.ort, hier)) naechste = std::min(naechste, std::fabs(hoch(z)));
      if (z.ort.unten - BERUEHRT < tipp && tipp < z.ort.oben && (!aus || weit(z) < weit(*aus))) aus = &z;
    }
    return aus && hoch(*aus) < naechste + NAEHER * hier.hoehe() ? std::optional(hoch(*aus)) : std::nullopt;
  }

  static bool stehtAuf(const PdfRechteck& a, const PdfRechteck& b) {
    constexpr double BERUEHRT = 1;  // points
    return inEinerReihe(a, b) && gemeinsam(a.links, a.rechts, b.links, b.rechts) > BERUEHRT;
  }

  bool bedruckt(const PdfRechteck& ort, int viertel) const {
    for (const Textstelle& z : _zeilen)
      for (size_t i = z.von; z.viertel == viertel && i < z.bis; ++i)
        if (const char16_t c = _seite.fullText[i]; !_seite.charRects[i].leer() && !zumBeschreiben(c) &&
                                                   stehtAuf(aufrecht(viertel).rahmen(_seite.charRects[i]), ort))
          return true;
    return false;
  }

  static bool zumBeschreiben(char16_t c) {
    return std::u16string_view(u" _.…").find(c) != std::u16string_view::npos || istKaestchen(c);
  }

  const PdfPageRawText& _seite;
  const std::vector<Textstelle>& _zeilen;
};

// What was typed into an empty cell of a drawn table stands in the first line of its row, however high the cell is;
// where nothing is printed in this row, at its top.
void zurReiheDerZelle(GetippteTexte& getippt, const PdfPageRawText& seite, const std::vector<Textstelle>& zeilen) {
  std::map<std::pair<double, double>, std::vector<Getippt*>> zellen;
  for (Getippt& g : getippt)
    if (!g.reihe.leer()) zellen[{g.feld.links, g.feld.unten}].push_back(&g);
  for (const auto& [_, texte] : zellen) {
    const auto hoehe = [](const Getippt* g) { return g->ort().mitte().y; };
    const Getippt& oberster = **std::ranges::max_element(texte, {}, hoehe);
    const Textstelle* erste = nullptr;
    bool leer = true;
    for (const Textstelle& z : zeilen) {
      if (z.viertel != oberster.viertel || !oberster.reihe.enthaelt(z.ort.mitte())) continue;
      // One printed letter inside the cell itself is enough to leave its texts where they are.
      for (size_t i = z.von; i < z.bis; ++i)  // a line may go through several cells
        leer = leer && (seite.fullText[i] == u' ' ||
                        !oberster.feld.enthaelt(aufrecht(z.viertel).rahmen(seite.charRects[i]).mitte()));
      if (!erste || z.ort.mitte().y > erste->ort.mitte().y) erste = &z;
    }
    if (!leer) continue;
    // All texts of the cell move as far as its topmost one, which keeps the distances between
    // them. With the row's first printed line centred at 700 and the topmost text at 680, each
    // goes up by 20.
    const double weg = erste ? erste->ort.mitte().y - hoehe(&oberster) : oberster.feld.oben - oberster.ort().oben;
    for (Getippt* g : texte)
      for (TextZeile& z : g->zeilen) z.rechteck = z.rechteck.verschoben(0, weg);
  }
}

// Many forms have boxes with a small label at the top, and the answer below it. What stands beside such a box belongs
// to others.
bool unterBeschriftung(const Getippt& g, const PdfPageRawText& seite, const std::vector<Textstelle>& zeilen) {
  constexpr double LANG = 5;  // heights of its letters: three lines
  PdfRechteck label;
  double buchstabe = 0;
  for (const Textstelle& z : zeilen)
    for (size_t i = z.von; z.viertel == g.viertel && i < z.bis; ++i) {
      const PdfRechteck r = aufrecht(z.viertel).rahmen(seite.charRects[i]);
      if (seite.charRects[i].leer() || seite.fullText[i] == u' ' || !g.kasten.enthaelt(r.mitte())) continue;
      // One printed letter below the text or level with it is enough to say no: the box then holds
      // more than a label above its answer.
      if (r.mitte().y < g.ort().mitte().y || inEinerReihe(r, g.ort())) return false;
      label = label.leer() ? r : label.vereint(r);
      buchstabe = std::max(buchstabe, r.hoehe());
    }
  // With letters 8 high, the label has to stay below 40 in height. In a table's cell that has a
  // row, there is no such limit.
  return !label.leer() && (!g.reihe.leer() || label.hoehe() < LANG * buchstabe);
}

}  // namespace

// A line of the page counts as filled in only if each of its visible words stands on a blank or a
// box that comes earlier in the text. With one word that does not, the whole line stays printed.
// What is found is returned and also cut out of the page, which changes in place, so places found
// in it before are no longer right.
GetippteTexte ausgefuelltes(PdfPageRawText& seite) {
  const std::vector<FreieStelle> stellen = freieStellen(seite);
  if (stellen.empty()) return {};
  GetippteTexte aus;
  std::vector<bool> weg(seite.fullText.size());
  for (const Textstelle& z : zeilenVon(seite)) {
    std::map<size_t, Getippt> hier;  // by the places on which they stand
    bool alle = true;
    for (size_t von = z.von, bis = 0; alle && von < z.bis; von = bis + 1) {
      bis = std::min(seite.fullText.find(u' ', von), z.bis);
      PdfRechteck ort;
      for (size_t i = von; i < bis; ++i) {
        const PdfRechteck r = aufrecht(z.viertel).rahmen(seite.charRects[i]);
        if (!seite.charRects[i].leer()) ort = ort.leer() ? r : ort.vereint(r);
      }
      if (ort.leer()) continue;
      const FreieStelle* stelle = unterWort(stellen, seite, ort, z.viertel, z.von);
      alle = stelle != nullptr;
      if (!alle) break;
      if (!istKaestchen(seite.fullText[stelle->ort]))  // it comes before the whole line
        ort.links = std::min(ort.links, aufrecht(z.viertel).rahmen(stelle->anfang).links);
      const std::string wort = ohneSymbolschrift(zuUtf8(seite.fullText.substr(von, bis - von)));
      // Words on the same blank share its beginn and become one text, while a line that runs over
      // two blanks gives two.
      Getippt& g = hier[stelle->beginn];
      if (g.zeilen.empty()) g = {.zeilen = {{ort, ""}}, .viertel = z.viertel};
      g.text += (g.text.empty() ? "" : " ") + wort;
      g.zeilen[0] = {g.zeilen[0].rechteck.vereint(ort), g.text};
    }
    if (!alle) continue;
    for (auto& [_, g] : hier) aus.push_back(std::move(g));
    size_t ende = z.bis;
    while (ende < weg.size() && istUmbruch(seite.fullText[ende])) ++ende;
    std::fill(weg.begin() + long(z.von), weg.begin() + long(ende), true);
  }
  if (aus.empty()) return aus;
  const auto streichen = [&](auto& liste) {
    // The predicate counts along with the elements, by reference, so that copies of it share one
    // count. Each list must be empty or as long as the text was, or weg would be read at the wrong
    // places.
    size_t i = 0;
    if (!liste.empty()) std::erase_if(liste, [&](const auto&) { return weg[i++]; });
  };
  streichen(seite.fullText);
  streichen(seite.charRects);
  streichen(seite.angaben);
  streichen(seite.drehung);
  return aus;
}

// Turns about the origin without a shift, so turned coordinates can be negative, and boxes compare
// only with others of the same turn. The mask brings any number into 0 to 3: 5 becomes 1, and -1
// becomes 3.
PdfMatrix aufrecht(int viertel) {
  constexpr std::array<PdfMatrix, 4> matrizen{
      {{1, 0, 0, 1, 0, 0}, {0, -1, 1, 0, 0, 0}, {-1, 0, 0, -1, 0, 0}, {0, 1, -1, 0, 0, 0}}};
  return matrizen.at(size_t(viertel & 3));
}

std::string Getippt::einzeilig() const { return verbunden(woerter(text), " "); }

// "x  Rost" was typed in one go: the cross stands in its box, and where the words begin behind it. 0: it is one text.
static size_t hinterKreuz(const PdfPageRawText& t, const std::vector<PdfRechteck>& kaesten) {
  // At least one blank must part the cross from the words, so danach is 2 or more. "x  Rost" over
  // a box gives 3, while "xRost" and a lone "x" give 0.
  const size_t danach = t.fullText.find_first_not_of(u' ', 1);
  if (danach == t.fullText.npos || danach < 2 || istUmbruch(t.fullText[danach]) || !istKreuz({t.fullText.data(), 1}))
    return 0;
  const PdfPunkt mitte = t.charRects[0].mitte();
  return std::ranges::any_of(kaesten, [&](const PdfRechteck& k) { return k.enthaelt(mitte); }) ? danach : 0;
}

GetippteTexte getippteTexte(const std::vector<GemalterText>& gemalte, const std::vector<PdfRechteck>& kaesten) {
  constexpr double ENG = 3;  // points: nothing but its text fills a frame
  GetippteTexte aus;
  for (const GemalterText& gemaltes : gemalte) {
    const PdfPageRawText t = ausKaestchen(gemaltes.text);
    Getippt g{.text = mitKaestchen(getrimmt(ersetzt(ohneTrennmarken(t.fullText), "\r\n", "\n")))};
    for (const Textstelle& z : zeilenVon(t)) {
      if (g.zeilen.empty()) g.viertel = z.viertel;
      g.zeilen.push_back({z.ort, mitKaestchen(ohneSymbolschrift(zuUtf8(t.fullText.substr(z.von, z.bis - z.von))))});
    }
    if (g.zeilen.empty() || g.text.empty()) continue;
    const PdfRechteck rahmen = aufrecht(g.viertel).rahmen(gemaltes.rahmen);
    // A frame that fits the text's outline to within 3 points tells nothing and is dropped. Any
    // other becomes the field, widened so that the text's own box lies in it.
    if (!rahmen.leer() && !rahmen.ungefaehr(umriss(g), ENG)) g.feld = rahmen.vereint(g.ort());
    if (const size_t danach = hinterKreuz(t, kaesten)) {
      // erste refers to the line in the list, while kreuz is a copy. The cross keeps the line's
      // left edge and becomes a text of its own, put in before the words, which keep the field.
      TextZeile &erste = g.zeilen[0], kreuz = erste;
      kreuz.text = zuUtf8(t.fullText.substr(0, 1));
      kreuz.rechteck.rechts = aufrecht(g.viertel).rahmen(t.charRects[0]).rechts;
      erste.rechteck.links = aufrecht(g.viertel).rahmen(t.charRects[danach]).links;
      erste.text = getrimmt(erste.text.substr(kreuz.text.size()));
      g.text = getrimmt(g.text.substr(kreuz.text.size()));
      aus.push_back({.zeilen = {kreuz}, .text = kreuz.text, .viertel = g.viertel});
    }
    aus.push_back(std::move(g));
  }
  return aus;
}

// Of several fields side by side, as in a table, the label stands at their height before the first one, however far
// away it is, and whatever heading stands above them.
static const Textstelle* reihenanfang(const Getippt& g, const GetippteTexte& getippt,
                                      const std::vector<Textstelle>& zeilen) {
  if (g.feld.leer()) return nullptr;
  const auto daneben = [&](const PdfRechteck& r) {
    const double y = r.mitte().y;
    return !r.leer() && g.feld.unten < y && y < g.feld.oben;
  };
  double erstes = g.feld.links;
  size_t felder = 0;
  for (const Getippt& a : getippt)
    if (const PdfRechteck& feld = a.feld.leer() ? a.ort() : a.feld; a.viertel == g.viertel && daneben(feld))
      ++felder, erstes = std::min(erstes, feld.links);
  // Exactly one printed line may stand at the field's height, and it must end before the leftmost
  // field. A second one, or one that reaches in between the fields, leaves the row without a
  // label.
  const Textstelle* aus = nullptr;
  for (const Textstelle& z : zeilen) {
    if (z.viertel != g.viertel || !daneben(z.ort)) continue;
    if (aus || z.ort.rechts > erstes) return nullptr;  // a form with several labels in a line
    aus = &z;
  }
  return felder > 1 ? aus : nullptr;
}

// The order counts. Splitting comes first, since pointers into getippt are kept afterwards. For
// texts in the row of a table, the check of the box waits until zuordnen has shifted them, as it
// compares heights. Cells are settled next, and the last loop moves only what has neither a
// labelled box nor a row: to the height of a label at its left, or as far as the field beside it
// went.
void zuBeschriftungen(GetippteTexte& getippt, const PdfPageRawText& seite) {
  if (getippt.empty()) return;
  constexpr double NAH = 2, SPALTE = 12, HOCH = 1.5;  // line heights; large fields stand behind a column of labels
  constexpr double BERUEHRT = 1, BUENDIG = 5;         // points
  const std::vector<Textstelle> zeilen = zeilenVon(seite);
  nachLinienTeilen(getippt, seite, zeilen);
  const auto beginntUeber = [&](const Textstelle& z, const PdfRechteck& feld, double hoehe) {
    // A heading stands close above the field, at most one text height over its upper edge, and one
    // of its words begins within 5 points of the field's left edge.
    if (z.ort.unten < feld.oben - BERUEHRT || z.ort.unten > feld.oben + hoehe) return false;
    for (size_t i = z.von; i < z.bis; ++i)
      if (seite.fullText[i] != u' ' && (i == z.von || seite.fullText[i - 1] == u' ') &&
          std::fabs(aufrecht(z.viertel).rahmen(seite.charRects[i]).links - feld.links) < BUENDIG)
        return true;
    return false;
  };
  const auto kastenPruefen = [&](Getippt& g) {
    if (!unterBeschriftung(g, seite, zeilen)) g.kasten = {};
  };
  std::vector<Getippt*> aufDerSeite;
  for (Getippt& g : getippt) {
    if (g.reihe.leer()) kastenPruefen(g);
    if (!g.reihe.leer() || (g.feld.leer() && g.kasten.leer())) aufDerSeite.push_back(&g);
  }
  AngetippteZeilen(seite, zeilen).zuordnen(aufDerSeite);
  for (Getippt* g : aufDerSeite) kastenPruefen(*g);
  zurReiheDerZelle(getippt, seite, zeilen);
  std::vector<std::pair<PdfRechteck, double>> gehobene;  // fields, and how far their text went up
  for (Getippt& g : getippt) {
    if (!g.kasten.leer()) continue;
    const PdfRechteck hier = g.ort(), feld = g.feld.leer() ? hier : g.feld;
    if (!g.reihe.leer() || (g.zeilen.size() > 1 && feld == hier)) continue;
    const Textstelle* label = nullptr;
    // A text 10 high in a field 40 high finds a label less than 120 points to its left; in a field
    // 14 high, the label has to be less than 20 points away.
    const bool gross = feld.hoehe() > HOCH * hier.hoehe();
    double naechstes = (gross ? SPALTE : NAH) * hier.hoehe();
    bool hatReihe = false, darueber = false;
    for (const Textstelle& z : zeilen) {
      if (z.viertel != g.viertel) continue;
      darueber = darueber || beginntUeber(z, feld, hier.hoehe());
      if (gemeinsam(z.ort.unten, z.ort.oben, feld.unten, feld.oben) <= 0) continue;
      hatReihe = hatReihe || inEinerReihe(z.ort, hier);
      double weit = 1e9;
      bool darauf = false;
      for (size_t i = z.von; i < z.bis; ++i) {
        if (seite.charRects[i].leer() || seite.fullText[i] == u' ') continue;
        const PdfRechteck r = aufrecht(z.viertel).rahmen(seite.charRects[i]);
        if (r.links < hier.links) weit = std::min(weit, std::max(0.0, hier.links - r.rechts));
        darauf =
            darauf || (seite.fullText[i] != u'_' && gemeinsam(r.links, r.rechts, hier.links, hier.rechts) > BERUEHRT);
      }
      const auto dazwischen = [&](const Getippt& a) {
        return inEinerReihe(z.ort, a.ort()) && a.ort().links < hier.links && a.ort().links > hier.links - weit;
      };
      // A line with letters over or under the text itself is no label for it, nor is one from
      // which another typed text stands nearer.
      if (!darauf && weit < naechstes && std::ranges::none_of(getippt, dazwischen)) naechstes = weit, label = &z;
    }
    const auto gleichHoch = [&](const auto& b) {  // the next field of that row
      return !g.feld.leer() && std::fabs(b.first.oben - feld.oben) < BERUEHRT &&
             std::fabs(b.first.unten - feld.unten) < BERUEHRT;
    };
    const auto nebenan = std::ranges::find_if(gehobene, gleichHoch);
    const Textstelle* reihe = reihenanfang(g, getippt, zeilen);
    // A heading above the field beats a label that is more than two line heights away.
    const bool eigenes = reihe || (label && !(darueber && naechstes > NAH * hier.hoehe()));
    if (reihe) label = reihe;
    // A text that is level with a printed line stays, unless its row of fields has a label. So
    // does one with neither a label nor a field beside it that came earlier in the list and was
    // shifted.
    if ((hatReihe && !reihe) || (!eigenes && nebenan == gehobene.end())) continue;
    const double weg = eigenes ? label->ort.mitte().y - hier.mitte().y : nebenan->second;
    gehobene.emplace_back(feld, weg);
    for (TextZeile& z : g.zeilen) z.rechteck = z.rechteck.verschoben(0, weg);
  }
}

// In tight tables, texts of earlier versions hang half into the next row: what crosses a rule stands in the cell that
// was tapped, unless it has the middle of its own.
static const Linienfeld* zelleVon(const Getippt& g, const std::vector<Linienfeld>& felder) {
  constexpr double BERUEHRT = 2, SPIEL = 1;                           // points
  constexpr double FUSS = 0.2, KOPF = 0.92, TIPP = 1.1, MITTE = 0.2;  // of the line's height; of the cell's
  const PdfRechteck& hier = g.ort();
  const auto kasten = [&](const Linienfeld& f) { return aufrecht(g.viertel).rahmen(f.zelle); };
  const auto bei = [&](double y) -> const Linienfeld* {
    for (const Linienfeld& f : felder)  // in empty ones, there may be a number over a box for each digit
      if (const PdfRechteck r = kasten(f);
          !f.reihe.leer() && r.enthaelt({hier.mitte().x, y}) && !(f.inLeerer && hier.links < r.links - BERUEHRT))
        return &f;
    return nullptr;
  };
  const auto hoehe = [&](double anteil) { return hier.unten + anteil * hier.hoehe(); };
  const Linienfeld *da = bei(hier.mitte().y), *angetippt = bei(hoehe(TIPP));
  // For a text from 100 to 110, the letters are taken to reach up to 109.2, and the tap lies at
  // 111. The tapped cell counts only if it begins at 108.2 or lower, so that the letters reach at
  // least a point into it.
  if (!angetippt || angetippt == da || hoehe(KOPF) < kasten(*angetippt).unten + SPIEL) return da;
  // The middle of the letters lies at 0.56 of the height. If it is less than a fifth of the cell's
  // height away from the middle of da, the text stays with da in spite of the tap.
  const double weg = da ? hoehe((FUSS + KOPF) / 2) - kasten(*da).mitte().y : 0;
  return da && std::fabs(weg) < MITTE * kasten(*da).hoehe() ? da : angetippt;
}

// Today's texts stand on one line with the printed words of their row, also large ones in a low one.
static bool aufDerZeile(const Getippt& g, const PdfPageRawText& seite) {
  constexpr double GRUNDLINIE = 0.2, SPIEL = 0.05;  // of the line's height
  const PdfRechteck& hier = g.ort();
  size_t darauf = 0, daneben = 0;
  for (size_t i = 0; i < seite.fullText.size(); ++i) {
    if (!u_isalnum(seite.fullText[i]) || seite.charRects[i].leer()) continue;
    const PdfRechteck r = aufrecht(g.viertel).rahmen(seite.charRects[i]);
    if (r.mitte().y < hier.unten || r.mitte().y > hier.oben) continue;
    // For a text from 100 to 110, letters that stand between 101.5 and 102.5 are on its line. A
    // tie, or no letters at all, means no, and haengendeHeben goes on to look for a cell.
    const double hoeher = r.unten - hier.unten - GRUNDLINIE * hier.hoehe();
    ++(std::fabs(hoeher) < SPIEL * hier.hoehe() ? darauf : daneben);
  }
  return darauf > daneben;
}

// Centres a text in the height of its cell when its middle lies outside it. Texts with a feld are
// passed over, so it has to run before zellenMerken, which gives them one. Without a cell, the
// text's own box stands in; that holds its own middle, and nothing moves.
void haengendeHeben(GetippteTexte& getippt, const std::vector<Linienfeld>& felder, const PdfPageRawText& seite) {
  for (Getippt& g : getippt) {
    const Linienfeld* f = g.feld.leer() && !aufDerZeile(g, seite) ? zelleVon(g, felder) : nullptr;
    const PdfRechteck zelle = f ? aufrecht(g.viertel).rahmen(f->zelle) : g.ort();
    if (zelle.enthaelt(g.ort().mitte())) continue;
    const double weg = zelle.mitte().y - g.ort().mitte().y;
    for (TextZeile& z : g.zeilen) z.rechteck = z.rechteck.verschoben(0, weg);
  }
}

void kaestenMerken(GetippteTexte& getippt, const std::vector<PdfRechteck>& kaesten) {
  constexpr double DANEBEN = 2;  // points
  struct Kasten {
    PdfRechteck ort;
    Getippt* kreuz = nullptr;
  };
  std::vector<Kasten> alle;
  for (const PdfRechteck& r : kaesten) {
    const auto darin = std::ranges::find_if(getippt, [&](const Getippt& g) {
      return istKreuz(zuUtf16(g.text)) && aufrecht(g.viertel).rahmen(r).erweitert(DANEBEN).enthaelt(g.ort().mitte());
    });
    const bool feld = darin != getippt.end() && (darin->text == "☒" || darin->text == "☐");  // it reads so already
    if (!feld) alle.push_back({r, darin == getippt.end() ? nullptr : &*darin});
  }
  // The free boxes wait here, because alle points into getippt, and adding to that could move its
  // elements.
  GetippteTexte freie;
  for (const Kasten& k : alle) {
    // Only its size tells that an empty frame is a box to tick: it must match a crossed one to
    // within a point each way. If one of three frames of 10 by 10 is crossed, the other two become
    // "☐", while one of 10 by 30 stays out.
    const auto wieDieser = std::ranges::find_if(alle, [&](const Kasten& a) {
      return a.kreuz && std::fabs(a.ort.breite() - k.ort.breite()) < 1 && std::fabs(a.ort.hoehe() - k.ort.hoehe()) < 1;
    });
    if (wieDieser == alle.end()) continue;
    const int viertel = wieDieser->kreuz->viertel;
    const PdfRechteck ort = aufrecht(viertel).rahmen(k.ort);
    const std::string zeichen = k.kreuz ? "☒" : "☐";
    Getippt neu{.zeilen = {{ort, zeichen}}, .text = zeichen, .viertel = viertel, .feld = ort};
    if (k.kreuz)
      *k.kreuz = std::move(neu);
    else
      freie.push_back(std::move(neu));
  }
  std::ranges::move(freie, std::back_inserter(getippt));
}

void zellenMerken(GetippteTexte& getippt, const std::vector<Linienfeld>& felder) {
  constexpr double BERUEHRT = 2;  // points
  for (Getippt& g : getippt)
    for (const Linienfeld& f : felder) {
      const PdfRechteck zelle = aufrecht(g.viertel).rahmen(f.zelle);
      if (!zelle.enthaelt(g.ort().mitte())) continue;
      // The smallest cell around the text becomes its box, in whatever order the cells come. feld
      // and reihe are set only once, from a cell that belongs to a row, and a field that the text
      // brought along stays.
      if (g.kasten.leer() || zelle.flaeche() < g.kasten.flaeche()) g.kasten = g.zelle = zelle;
      if (!g.feld.leer() || f.reihe.leer()) continue;
      if (f.inLeerer && g.ort().links < zelle.links - BERUEHRT) continue;  // a number over a box for each digit
      g.feld = zelle, g.reihe = aufrecht(g.viertel).rahmen(f.reihe);
      if (f.inLeerer)  // nothing else tells the columns
        for (TextZeile& z : g.zeilen) z.rechteck = z.rechteck.verschoben(zelle.links - z.rechteck.links, 0);
    }
}

// A text is compared only with the first one of each row, so a row cannot drift downwards from
// text to text. Rows come out from top to bottom, and their texts from left to right. None is
// empty, so callers can use front().
std::vector<GetippteTexte> inReihen(GetippteTexte getippt) {
  std::vector<GetippteTexte> aus;
  for (Getippt& g : getippt) {
    const auto reihe = std::ranges::find_if(aus, [&](const GetippteTexte& r) {
      return r.front().viertel == g.viertel && inEinerReihe(r.front().ort(), g.ort());
    });
    (reihe == aus.end() ? aus.emplace_back() : *reihe).push_back(std::move(g));
  }
  std::ranges::stable_sort(aus, std::greater(), [](const GetippteTexte& r) { return r.front().ort().oben; });
  for (GetippteTexte& reihe : aus) std::ranges::stable_sort(reihe, {}, [](const Getippt& g) { return g.ort().links; });
  return aus;
}

std::vector<TextZeile> alleZeilen(const GetippteTexte& getippt) {
  std::vector<TextZeile> aus;
  for (const Getippt& g : getippt) aus.insert(aus.end(), g.zeilen.begin(), g.zeilen.end());
  return aus;
}

// The length that the ranges a to b and c to d share: 4 for 0 to 10 and 6 to 20. Below zero it is
// the gap between them: -4 for 0 to 10 and 14 to 20.
double gemeinsam(double a, double b, double c, double d) { return std::min(b, d) - std::max(a, c); }

bool inEinerReihe(const PdfRechteck& a, const PdfRechteck& b) {
  return gemeinsam(a.unten, a.oben, b.unten, b.oben) > 0.5 * std::min(a.hoehe(), b.hoehe());
}

bool hinterKurzen(const PdfRechteck& text, const PdfRechteck& ueber, const PdfRechteck& folgende) {
  constexpr double WEIT = 4;  // line heights
  return ueber.unten - text.oben > WEIT * text.hoehe() && folgende.rechts < text.links;
}

// Puts crosses typed over printed boxes into the page's text and takes them off the list; those
// that meet no box remain. Each change replaces one letter by one, so charRects stays in step. The
// result holds the rectangle of each crossed sign, or of its opening bracket, and the other
// ankreuzen finds the box again by that.
std::vector<PdfRechteck> ankreuzen(PdfPageRawText& seite, GetippteTexte& getippt) {
  std::vector<PdfRechteck> aus;
  std::erase_if(getippt, [&](const Getippt& g) {
    if (!istKreuz(zuUtf16(g.text))) return false;
    // The box that it covers, if only in part: people do not always meet the middle.
    std::optional<size_t> kaestchen;
    double naechstes = 1e9;
    for (size_t i = 0; i < seite.fullText.size(); ++i) {
      const auto klammer = klammerEnde(seite.fullText, i);
      if (!klammer && !istKaestchen(seite.fullText[i])) continue;
      const PdfRechteck ganz = klammer ? seite.charRects[i].vereint(seite.charRects[*klammer]) : seite.charRects[i];
      const PdfRechteck ort = aufrecht(g.viertel).rahmen(ganz);
      const double weit = std::fabs(ort.mitte().x - g.ort().mitte().x);
      const bool getroffen =
          ort.erweitert(1).enthaelt(g.ort().mitte()) || (ort.schneidet(g.ort()) && inEinerReihe(ort, g.ort()));
      if (getroffen && weit < naechstes) naechstes = weit, kaestchen = i;
    }
    if (!kaestchen) return false;
    char16_t& zeichen = seite.fullText[*kaestchen];
    // "[  ]" becomes "[x ]". A typed sign that is a box itself adds nothing to the printed one: it
    // is dropped without a cross.
    if (!istKaestchen(zeichen))
      seite.fullText[*kaestchen + 1] = u'x';
    else if (istKaestchen(zuUtf32(g.text)[0]))
      return true;
    else
      zeichen = char16_t(ANGEKREUZT);
    aus.push_back(seite.charRects[*kaestchen]);
    return true;
  });
  return aus;
}

void ankreuzen(std::string& zeile, const PdfRechteck& ort, int viertel, const PdfPageRawText& seite,
               const std::vector<PdfRechteck>& kreuze) {
  std::vector<std::pair<double, bool>> kaestchen;  // on this line, and whether they are crossed
  for (size_t i = 0; i < seite.fullText.size(); ++i)
    if (istKaestchen(seite.fullText[i]) || seite.fullText[i] == ANGEKREUZT || klammerEnde(seite.fullText, i))
      if (const PdfPunkt m = aufrecht(viertel).rahmen(seite.charRects[i]).mitte(); ort.enthaelt(m))
        kaestchen.emplace_back(m.x, std::ranges::count(kreuze, seite.charRects[i]) > 0);
  // The page's boxes from left to right are matched with those in the string from its start. k
  // moves on at each box, crossed or not, or later crosses would go to the wrong one.
  std::ranges::sort(kaestchen);
  std::u32string text = zuUtf32(zeile);
  auto k = kaestchen.begin();
  for (size_t i = 0; i < text.size() && k != kaestchen.end(); ++i) {
    const bool klammer = klammerEnde(text, i).has_value();
    if (!klammer && !istKaestchen(text[i]) && text[i] != ANGEKREUZT) continue;
    if (k++->second) text[klammer ? i + 1 : i] = klammer ? U'x' : ANGEKREUZT;
  }
  zeile = zuUtf8(text);
}

std::vector<PdfRechteck> gedruckteKaestchen(const PdfPageRawText& seite) {
  std::vector<PdfRechteck> aus;
  for (size_t i = 0; i < seite.fullText.size(); ++i)
    if (const auto klammer = klammerEnde(seite.fullText, i))
      aus.push_back(seite.charRects[i].vereint(seite.charRects[*klammer]));
    else if (istKaestchen(seite.fullText[i]))
      aus.push_back(seite.charRects[i]);
  return aus;
}

std::string mitPunkten(const std::string& text) {
  constexpr std::ptrdiff_t WENIGSTE = 4;
  std::string aus = text.find("……") == std::string::npos ? text : ersetzt(text, "…", "...");
  for (size_t von = aus.find(". ."); von != std::string::npos; von = aus.find(". .", von + 1)) {
    // The run ends behind its last dot, so a blank before the next word stays. "Name . . . . ab"
    // has four dots over seven letters and becomes "Name ....... ab".
    const size_t bis = aus.find_last_of('.', aus.find_first_not_of(". ", von)) + 1;
    const auto punkte = std::count(aus.begin() + std::ptrdiff_t(von), aus.begin() + std::ptrdiff_t(bis), '.');
    if (punkte >= WENIGSTE) aus.replace(von, bis - von, bis - von, '.');  // as wide as before: a blank is like a dot
  }
  return aus;
}

std::vector<Schreiblinie> schreiblinien(const TextZeile& zeile) {
  constexpr size_t STRICHE = 3, PUNKTE = 4;
  constexpr std::string_view AUSLASSUNG = "…";  // three dots
  const std::string& text = zeile.text;
  std::vector<Schreiblinie> aus;
  const auto punkte = [&](size_t i) -> size_t {
    return text[i] == '.' ? 1 : text.compare(i, AUSLASSUNG.size(), AUSLASSUNG) == 0 ? AUSLASSUNG.size() : 0;
  };
  for (size_t von = 0, bis = 0; von < text.size(); von = std::max(bis, von + 1)) {
    bis = von;
    if (text[von] == '_') {
      bis = std::min(text.find_first_not_of('_', von), text.size());
      if (bis - von >= STRICHE) aus.push_back({von, bis, 0, 0});
      continue;
    }
    while (bis < text.size() && punkte(bis) > 0) bis += punkte(bis);
    // This counts bytes: four dots are enough, and so are two "…" with 3 bytes each, while a
    // single one is not.
    if (bis - von >= PUNKTE) aus.push_back({von, bis, 0, 0});
  }
  if (aus.empty()) return aus;
  const auto breite = [&](size_t bis) { return standardTextBreite(text.substr(0, bis), false, "helvetica"); };
  // Helvetica stands in for the real font, scaled so that the whole text fills the line's box. If
  // the box is 200 wide and the text measures 160, the factor is 1.25, and a blank measured at 40
  // begins 50 points from the left edge. The lower bound avoids a division by zero.
  const double mass = zeile.rechteck.breite() / std::max(breite(text.size()), 1e-6);
  for (Schreiblinie& l : aus) {
    l.links = zeile.rechteck.links + mass * breite(l.von);
    l.rechts = zeile.rechteck.links + mass * breite(l.bis);
  }
  return aus;
}

std::vector<TextZeile> beschriftungen(const std::vector<TextZeile>& zeilen, const GetippteTexte& getippt) {
  std::vector<TextZeile> aus;
  for (const TextZeile& z : zeilen) {
    const TextZeile ganz{z.rechteck, mitPunkten(z.text)};
    const auto darauf = [&](const Getippt& g) {
      const double x = g.ort().mitte().x;
      return z.rechteck.links < x && x < z.rechteck.rechts && inEinerReihe(z.rechteck, g.ort());
    };
    std::vector<Schreiblinie> linien = schreiblinien(ganz);
    // Others have written the answers into the page itself.
    const auto antwort = [&](const TextZeile& t) {
      const double x = t.rechteck.mitte().x;
      return &t != &z && inEinerReihe(z.rechteck, t.rechteck) &&
             std::ranges::any_of(linien, [&](const Schreiblinie& l) { return l.links < x && x < l.rechts; });
    };
    // Lines without blanks, or with blanks on which nothing was written, stay as they were, with
    // their own text and not that of mitPunkten.
    if (linien.empty() || (std::ranges::none_of(getippt, darauf) && std::ranges::none_of(zeilen, antwort))) {
      aus.push_back(z);
      continue;
    }
    // An empty blank at the line's end lets the loop also yield the words behind the last real
    // one: "Name: ____ born ____ in town" gives "Name:", "born" and "in town".
    linien.push_back({ganz.text.size(), ganz.text.size(), z.rechteck.rechts, z.rechteck.rechts});
    size_t von = 0;
    double links = z.rechteck.links;
    for (const Schreiblinie& l : linien) {
      const std::string text = getrimmt(ganz.text.substr(von, l.von - von));
      if (!text.empty()) aus.push_back({{links, z.rechteck.unten, l.links, z.rechteck.oben}, text});
      von = l.bis;
      links = l.rechts;
    }
  }
  return aus;
}

std::u16string mitGetipptem(const PdfPageRawText& seite, const GetippteTexte& getippt) {
  if (getippt.empty()) return seite.fullText;
  Einfuegen aus(seite);
  for (const Getippt& g : getippt) aus.dazu(g);
  return aus.fertig();
}

}  // namespace ostrel
