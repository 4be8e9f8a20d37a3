/*
 * Works out the old and new text of some lines when an insertion or replacement mark is applied to
 * them. korrekturAnwenden pairs the page's characters with the text of each line, lets einfuegen
 * or ersetzen change a copy of the lines, and joins them into one text. Places on the page become
 * places in the text through that pairing, so a line whose characters differ from its text cannot
 * be edited this way. A replacement then falls back on looking for the marked words in the joined
 * text.
 */
#include "data/modell/anmerkungen/korrektur_annehmen.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <map>

#include "data/modell/text/absatz.h"
#include "grund/leserichtung.h"
#include "grund/muster.h"
#include "grund/text.h"

namespace ostrel {
namespace {

// Some fonts give a ligature no letters: the lines have a control character for it, the page has nothing.
bool leer(char16_t c) { return u_isUWhiteSpace(c) || u_iscntrl(c) || c == 0xFEFF; }
bool wortzeichen(char16_t c) { return u_isalnum(c); }

bool satzzeichen(char16_t c) { return std::u16string_view(u".,;:!?)]}»\"'").find(c) != std::u16string_view::npos; }

// The indexes count UTF-16 units of the whole text, blanks included, so they can be used to cut
// it.
std::vector<size_t> sichtbare(std::u16string_view text) {
  std::vector<size_t> aus;
  for (size_t i = 0; i < text.size(); ++i)
    if (!leer(text[i])) aus.push_back(i);
  return aus;
}

std::string verbundene(const std::vector<std::string>& texte) {
  return texte.size() == 1 ? texte[0] : absatzVerbinden(texte);
}

// The characters of a line as the page has them, when they are those of its text.
struct Zeile {
  // Must stay declared before orte, whose initializer reads it.
  std::u16string text;
  PdfRechteck box;
  std::vector<size_t> orte;         // of the visible ones in the text
  std::vector<PdfRechteck> kasten;  // and on the page
  bool passt = false;

  Zeile(const TextZeile& z, const SeitenZeichen& seite)
      : text(zuUtf16(z.text)), box(z.rechteck), orte(sichtbare(text)) {
    std::u16string da;
    const PdfRechteck weit = box.erweitert(1);
    for (size_t i = 0; i < std::min(seite.text.size(), seite.rechtecke.size()); ++i) {
      if (leer(seite.text[i]) || !weit.enthaelt(seite.rechtecke[i].mitte())) continue;
      da += seite.text[i];
      kasten.push_back(seite.rechtecke[i]);
    }
    // When this holds, kasten[i] is the box of text[orte[i]]. The page must deliver the characters
    // in the order of the text; one that is extra, missing or different rules out the whole line.
    passt = da.size() == orte.size();
    for (size_t i = 0; passt && i < da.size(); ++i) passt = da[i] == text[orte[i]];
  }
};

// Blanks are added where the new words would touch their neighbours. A comma put behind "Das Haus"
// gets none, since it clings to the word before it. A "u" put into "Has" gets none either: letters
// on both sides mean a spot inside a word.
std::u16string eingefuegt(const std::u16string& davor, std::string_view neu, const std::u16string& danach) {
  const std::u16string t = zuUtf16(getrimmt(neu));
  const bool imWort = !davor.empty() && !danach.empty() && wortzeichen(davor.back()) && wortzeichen(danach.front());
  if (imWort || t.empty()) return davor + t + danach;
  const bool vorn = !davor.empty() && davor.back() != u' ' && !satzzeichen(t.front());
  const bool hinten = !danach.empty() && danach.front() != u' ' && !satzzeichen(danach.front());
  return davor + (vorn ? u" " : u"") + t + (hinten ? u" " : u"") + danach;
}

// What was marked already stood between the right blanks; only a deletion leaves one too many.
std::u16string ersetzt(const std::u16string& text, TextStelle wo, std::string_view neu) {
  const std::u16string davor = text.substr(0, wo.von), t = zuUtf16(getrimmt(neu));
  std::u16string danach = text.substr(wo.bis);
  // Deleting "alte" from "die alte Tür" leaves "die " and " Tür", so one of the two blanks goes.
  // At the start of a line the blank that follows goes as well.
  const bool doppelt = (davor.empty() || davor.back() == u' ') && !danach.empty() && danach.front() == u' ';
  if (t.empty() && doppelt) danach.erase(0, 1);
  return davor + t + danach;
}

// ---------------------------------------------------------------- insertions

std::optional<size_t> zeileBei(const std::vector<Zeile>& zeilen, PdfPunkt p) {
  for (size_t i = 0; i < zeilen.size(); ++i) {
    const PdfRechteck& r = zeilen[i].box;
    const double h = r.hoehe(), spiel = std::max(0.3 * h, 2.0);
    if (p.y >= r.unten - spiel && p.y <= r.oben + spiel && p.x >= r.links - h && p.x <= r.rechts + h) return i;
  }
  return std::nullopt;
}

size_t stelleBei(const Zeile& z, double x) {
  if (std::ranges::none_of(z.text, buchstabeVonRechts)) {
    // The number of centres left of x leads to the last visible character before the mark; the
    // place is right behind it, ahead of a blank that follows. In "das Haus" x = 35 has three
    // centres on its left, which gives 3.
    const auto davor = std::ranges::count_if(z.kasten, [&](const PdfRechteck& r) { return r.mitte().x < x; });
    return davor == 0 ? 0 : z.orte[size_t(davor) - 1] + 1;
  }
  // Each letter begins and ends at one of its edges: the nearest one is meant.
  const bool vonRechts = linkslaeufig(z.text);
  size_t aus = 0;
  double naechste = 1e9;
  for (size_t i = 0; i < z.kasten.size(); ++i) {
    const char16_t c = z.text[z.orte[i]];
    // A letter read from the right begins at its right edge. In a line that runs from the right,
    // punctuation does too, while digits and Latin letters still begin at their left.
    const bool links = buchstabeVonRechts(c) || (vonRechts && !wortzeichen(c));
    const double kanten[] = {links ? z.kasten[i].rechts : z.kasten[i].links,
                             links ? z.kasten[i].links : z.kasten[i].rechts};
    for (const size_t dahinter : {0, 1})
      if (const double weg = std::fabs(kanten[dahinter] - x); weg < naechste) {
        naechste = weg;
        aus = z.orte[i] + dahinter;
      }
  }
  return aus;
}

bool einfuegen(std::vector<Zeile>& zeilen, const Anmerkung& marke, const std::string& text) {
  if (marke.punkte.empty()) return false;
  const PdfPunkt p = marke.punkte.front();
  const auto nr = zeileBei(zeilen, p);
  if (!nr || !zeilen[*nr].passt) return false;
  Zeile& z = zeilen[*nr];
  const size_t ort = stelleBei(z, p.x);
  z.text = eingefuegt(z.text.substr(0, ort), text, z.text.substr(ort));
  return true;
}

// ---------------------------------------------------------------- replacements

std::optional<size_t> zeileZu(const std::vector<Zeile>& zeilen, const PdfRechteck& r) {
  std::optional<size_t> beste;
  double meiste = 0;
  for (size_t i = 0; i < zeilen.size(); ++i) {
    const PdfRechteck& z = zeilen[i].box;
    const double gemeinsam = std::min(z.oben, r.oben) - std::max(z.unten, r.unten);
    // The overlap must exceed 0, so a rectangle without height wins no line here and is left to
    // the search by distance below.
    if (gemeinsam > meiste) meiste = gemeinsam, beste = i;
  }
  if (beste) return beste;
  const double mitte = r.mitte().y;
  double naechste = 0;
  for (size_t i = 0; i < zeilen.size(); ++i) {
    const PdfRechteck& z = zeilen[i].box;
    const double weg = std::max({0.0, z.unten - mitte, mitte - z.oben});
    // The centre may lie outside the line by up to 0.4 of its height. naechste means nothing until
    // beste is set, hence the test of beste before it.
    if (weg > 0.4 * z.hoehe() || (beste && weg >= naechste)) continue;
    naechste = weg, beste = i;
  }
  return beste;
}

// Where two directions meet, what stands side by side may be read apart.
std::vector<TextStelle> bereicheIn(const Zeile& z, const PdfRechteck& r) {
  std::vector<TextStelle> aus;
  bool offen = false;
  // Blanks have no box here, so two marked neighbours form one range that takes in the blank
  // between them, and an unmarked character ends it. A line that does not match gives no range,
  // which makes ersetzen give up.
  for (size_t i = 0; z.passt && i < z.kasten.size(); ++i) {
    const double x = z.kasten[i].mitte().x;
    const bool darin = x >= r.links - 0.5 && x <= r.rechts + 0.5;
    if (darin && !offen) aus.push_back({z.orte[i], z.orte[i]});
    if (darin) aus.back().bis = z.orte[i] + 1;
    offen = darin;
  }
  return aus;
}

bool ersetzen(std::vector<Zeile>& zeilen, const Anmerkung& marke, const std::string& text) {
  std::map<size_t, std::vector<TextStelle>> stellen;  // by line
  for (const PdfRechteck& r : marke.markierungsRechtecke()) {
    const auto nr = zeileZu(zeilen, r);
    const auto bereiche = nr ? bereicheIn(zeilen[*nr], r) : std::vector<TextStelle>();
    if (bereiche.empty()) return false;
    stellen[*nr].insert(stellen[*nr].end(), bereiche.begin(), bereiche.end());
  }
  if (stellen.empty()) return false;
  for (auto& [nr, liste] : stellen) {
    std::sort(liste.begin(), liste.end());
    std::vector<TextStelle> einzelne;
    for (const TextStelle& b : liste) {
      // Ranges that overlap would otherwise be cut out twice.
      if (!einzelne.empty() && b.von <= einzelne.back().bis)
        einzelne.back().bis = std::max(einzelne.back().bis, b.bis);
      else
        einzelne.push_back(b);
    }
    const bool erste = nr == stellen.begin()->first;
    // From back to front, so the positions of the ranges still to be replaced stay valid. The new
    // words go to the first range of the first marked line; the others are deleted.
    for (size_t i = einzelne.size(); i-- > 0;)
      zeilen[nr].text = ersetzt(zeilen[nr].text, einzelne[i], erste && i == 0 ? text : "");
  }
  return true;
}

// The lines say something else than the page's characters; what is marked may still stand there just once.
std::optional<std::string> imGanzen(const Anmerkung& marke, const SeitenZeichen& zeichen, const std::string& alt) {
  std::vector<PdfRechteck> flaechen;
  for (const PdfRechteck& r : marke.markierungsRechtecke()) flaechen.push_back(r.erweitert(0.5));
  std::u16string gemeint;
  for (size_t i = 0; i < std::min(zeichen.text.size(), zeichen.rechtecke.size()); ++i)
    if (std::any_of(flaechen.begin(), flaechen.end(),
                    [&](const PdfRechteck& f) { return zeichenImBereich(zeichen.rechtecke[i], f); }))
      gemeint += zeichen.text[i];
  const std::u16string text = zuUtf16(alt), wort = zuUtf16(verbunden(woerter(zuUtf8(gemeint)), " "));
  const size_t ort = wort.empty() ? std::u16string::npos : text.find(wort);
  // A second hit, even an overlapping one, leaves open which was meant.
  if (ort == std::u16string::npos || text.find(wort, ort + 1) != std::u16string::npos) return std::nullopt;
  return zuUtf8(ersetzt(text, {ort, ort + wort.size()}, marke.text));
}

}  // namespace

PdfPunkt korrekturStelle(const Anmerkung& marke) {
  const auto flaechen = marke.markierungsRechtecke();
  if (marke.art == AnmerkungsArt::ersetzen && !flaechen.empty()) return flaechen.front().mitte();
  return marke.punkte.empty() ? PdfPunkt() : marke.punkte.front() + PdfPunkt{-1, 2};
}

std::optional<Korrekturtext> korrekturAnwenden(const Anmerkung& marke, const SeitenZeichen& zeichen,
                                               const std::vector<TextZeile>& zeilen) {
  const bool einfuegung = marke.art == AnmerkungsArt::einfuegen;
  if (zeilen.empty() || (!einfuegung && marke.art != AnmerkungsArt::ersetzen)) return std::nullopt;
  std::vector<Zeile> gelesen;
  std::vector<std::string> texte;
  for (const TextZeile& z : zeilen) {
    gelesen.emplace_back(z, zeichen);
    texte.push_back(z.text);
  }
  // Works on a copy, so it can run twice with different words, and a failed attempt leaves gelesen
  // untouched for the checks below.
  const auto mit = [&](const std::string& text) -> std::optional<std::string> {
    std::vector<Zeile> neue = gelesen;
    if (!(einfuegung ? einfuegen(neue, marke, text) : ersetzen(neue, marke, text))) return {};
    std::vector<std::string> aus;
    for (const Zeile& z : neue) aus.push_back(zuUtf8(z.text));
    return verbundene(aus);
  };
  Korrekturtext aus{.alt = verbundene(texte)};
  if (const auto neu = mit(marke.text)) {
    aus.neu = *neu;
    constexpr char32_t ENDE = 0xFDD4;  // no character of any text: it shows where the new words end
    // Trimmed before the end sign is added: later trimming would not reach blanks in front of the
    // sign, and it would stand too far back.
    const std::string worte = getrimmt(marke.text);
    const auto bis = worte.empty() ? std::nullopt : mit(worte + zeichenUtf8(ENDE));
    // The end tells equal words apart: "nur" put before or behind the "nur" of "nur hier" gives
    // the same new text, but ends at 3 or at 7.
    if (const size_t ort = bis ? zuUtf32(*bis).find(ENDE) : std::u32string::npos; ort != std::u32string::npos)
      aus.eingaben = eingegeben({}, zuUtf32(aus.alt), zuUtf32(aus.neu), ort);
  } else {
    const bool passen = std::all_of(gelesen.begin(), gelesen.end(), [](const Zeile& z) { return z.passt; });
    // When the lines match, it was the mark that found no place, and a search for words would not
    // settle that. An insertion marks no words to search for.
    const auto ganz = einfuegung || passen ? std::nullopt : imGanzen(marke, zeichen, aus.alt);
    if (!ganz) return std::nullopt;
    aus.neu = *ganz;
  }
  if (aus.neu == aus.alt) return std::nullopt;
  return aus;
}

}  // namespace ostrel
