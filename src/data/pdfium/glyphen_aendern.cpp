/*
 * Replaces characters in a line of page content by rewriting the glyphs of its text operators.
 * `aendern` gathers the line's objects into a `Zeile`, `schnitt` turns the difference between the
 * texts into a range of glyphs, and `Neusatz` sets the new glyphs, moves the rest and hands over
 * the operators. The order `setzen`, `verteilen`, `eintragen` is fixed, as each uses what the one
 * before has stored. Places along the line are in points, and numbers inside an operator in
 * thousandths of the font size. Whatever is uncertain ends in false before anything is noted.
 */
#include "data/pdfium/glyphen_aendern.h"

#include <algorithm>
#include <cmath>

#include "data/pdf_roh/to_unicode.h"
#include "data/pdfium/schriftwahl.h"
#include "grund/text.h"

namespace ostrel {

namespace {

// Control characters count as blanks too. The hyphen that comes as 2 does not, because
// `vereinheitlicht` has replaced it before.
bool istLeerraum(char32_t c) { return c <= ' ' || c == 0xA0; }

// Hyphens at the ends of lines are told in several ways.
char32_t vereinheitlicht(char32_t c) { return c == 2 || c == 0xAD ? U'-' : c; }

// One character stays one character. Texts from outside and those of the font's table must both
// pass through here or through `vereinheitlicht`, or hyphens would not match.
std::u32string zeichen(std::string_view text) {
  std::u32string aus = zuUtf32(text);
  std::ranges::transform(aus, aus.begin(), vereinheitlicht);
  return aus;
}

// ---------------------------------------------------------------- codes

// PDFium reads all 256 codes of the font from a sheet on which each has a place of its own.
Codetafel einfacheCodes(FPDF_DOCUMENT dokument, FPDF_FONT schrift) {
  // At size 1 the glyphs stand 10 apart, so a character's place tells its code: x = 650 gives 65.
  constexpr double SCHRITT = 10;
  Codetafel tafel;
  // The sheet is added behind the last page and taken away again below, so the indices of the
  // other pages do not change.
  const int index = FPDF_GetPageCount(dokument);
  {
    // The block closes the text page and the sheet before the page is deleted from the document.
    const SeitenGriff blatt(FPDFPage_New(dokument, index, 1000, 1000));
    std::vector<uint32_t> codes;
    std::vector<float> orte;
    for (uint32_t c = 0; c < 256; ++c) {
      codes.push_back(c);
      // The first glyph stands at 0 and takes no entry: 256 codes, 255 places.
      if (c > 0) orte.push_back(float(c * SCHRITT));
    }
    ObjektGriff objekt(FPDFPageObj_CreateTextObj(dokument, schrift, 1));
    FPDFText_SetCharcodes(objekt.get(), codes.data(), codes.size());
    FPDFText_SetPositions(objekt.get(), orte.data(), orte.size());
    // The page owns the object from here on.
    FPDFPage_InsertObject(blatt.get(), objekt.release());
    const TextseitenGriff text(FPDFText_LoadPage(blatt.get()));
    for (int i = 0, n = FPDFText_CountChars(text.get()); i < n; ++i) {
      double x = 0, y = 0;
      // Characters that PDFium adds by itself, such as blanks in gaps, belong to no code.
      if (FPDFText_IsGenerated(text.get(), i) || !FPDFText_GetCharOrigin(text.get(), i, &x, &y)) continue;
      const char code = char(std::lround(x / SCHRITT));
      // A code that stands for several characters reports them at one place, so they are appended.
      tafel.texte[std::string(1, code)] += vereinheitlicht(FPDFText_GetUnicode(text.get(), i));
    }
  }
  FPDFPage_Delete(dokument, index);
  // Codes that were read keep their text; the rest count as blanks, so every one-byte code has an
  // entry.
  for (int c = 0; c < 256; ++c) tafel.texte.try_emplace(std::string(1, char(c)), U" ");  // PDFium joins blanks
  return tafel;
}

Codetafel zusammengesetzteCodes(const PdfObjekte& roh, const InhaltSchrift& schrift) {
  Codetafel tafel;
  const PdfWert strom = roh.aufloesen(schrift.dict["/ToUnicode"]);
  // Without a map the table starts empty and `ausTextLernen` fills it from the page.
  if (!strom.istStrom()) return tafel;
  for (const auto& [code, ziel] : cmapLesen(roh.dekodiert(strom, 1 << 24).bytes.text())) {
    std::u16string text;
    // Targets are UTF-16 with the high byte first: 00 and 41 give "A". An odd byte at the end is
    // dropped. The casts keep bytes from 80 on from turning negative.
    for (size_t i = 0; i + 1 < ziel.size(); i += 2)
      text += char16_t(static_cast<unsigned char>(ziel[i]) << 8 | static_cast<unsigned char>(ziel[i + 1]));
    tafel.texte[code] = zeichen(zuUtf8(text));
  }
  return tafel;
}

// Takes from PDFium what the codes of an object say, for fonts without a map: one character for each glyph.
void ausTextLernen(const Malobjekt& o, const std::u32string& text, Codetafel& tafel) {
  const size_t n = o.glyphen.size();
  // Only equal counts allow pairing glyphs with characters one by one; a single blank at the end
  // may be too many. What the font's own map says is not overwritten.
  if (text.size() != n && (text.size() != n + 1 || text.back() != ' ')) return;
  for (size_t i = 0; i < n; ++i) tafel.texte.try_emplace(o.glyphen[i].code, 1, text[i]);
}

// ---------------------------------------------------------------- the line, glyph by glyph

struct Stelle {
  size_t objekt = 0;  // in the line
  Glyphe glyphe{};
  std::u32string text{};
  double von = 0, bis = 0;  // along the line, in points
};

// One object of the line, and its measure in the line's coordinates.
struct Zeilenteil {
  const Malobjekt* objekt = nullptr;
  int index = 0;
  double anfang = 0;
  double tausendstel = 0;  // what a TJ number of 1 moves, in points
};

// Holds the glyphs of all objects of a line in one common coordinate. It points to the objects of
// the page, which must outlive it.
class Zeile {
 public:
  std::vector<Zeilenteil> teile{};
  std::vector<Stelle> stellen{};

  // Adds an object. After false the line is half filled and of no more use.
  bool dazu(const Malobjekt& o, int index, const Codetafel& tafel) {
    const InhaltSchrift& f = *o.schrift;
    const double laenge = std::hypot(o.zeile.a, o.zeile.b);
    // Without certain codes and widths the places of the glyphs could not be worked out. The
    // negated comparisons also turn away values that are not numbers.
    if (f.senkrecht || !f.codesSicher || !f.breitenSicher || !(laenge > 0) || !(o.grad > 0)) return false;
    const PdfPunkt richtung{o.zeile.a / laenge, o.zeile.b / laenge};
    // The first object sets the direction, and the others must run parallel to it.
    if (teile.empty()) _richtung = richtung;
    if (abstand(richtung, _richtung) > 0.001) return false;
    // Projecting onto the common direction makes places comparable between objects with matrices
    // of their own.
    const auto ort = [&](double x) { return skalar(o.zeile.punkt(x, 0), _richtung); };
    teile.push_back({&o, index, ort(0), laenge * o.grad / 1000});
    for (const Glyphe& g : o.glyphen) {
      const auto text = tafel.texte.find(g.code);
      if (text == tafel.texte.end()) return false;
      stellen.push_back({teile.size() - 1, g, text->second, ort(g.x), ort(g.x + g.breite)});
    }
    return true;
  }

  // The glyph of each character that is no blank. Empty when the line does not say what is expected.
  std::vector<size_t> glyphenVon(const std::u32string& text) const {
    // A glyph with several characters is listed once for each: glyphs saying "A", " " and "fi"
    // give 0, 2, 2. The position in this list is thus the number of characters before it, blanks
    // not counted.
    std::vector<size_t> aus;
    std::u32string hier;
    for (size_t i = 0; i < stellen.size(); ++i)
      for (const char32_t c : stellen[i].text)
        if (!istLeerraum(c)) {
          aus.push_back(i);
          hier += c;
        }
    // Gaps between words may be glyphs or mere distance, so blanks cannot be compared.
    std::u32string erwartet = text;
    std::erase_if(erwartet, istLeerraum);
    return hier == erwartet ? aus : std::vector<size_t>();
  }

 private:
  PdfPunkt _richtung{};
};

// The glyphs [von, bis) make room for new ones that begin at `anfang`; what follows stood at `ende`.
struct Schnitt {
  size_t von = 0, bis = 0;
  size_t teil = 0;  // the object that the new ones join
  double anfang = 0, ende = 0;
  std::u32string neu{};
};

std::optional<Schnitt> schnitt(const Zeile& zeile, const std::u32string& alt, const std::u32string& neuerText) {
  const std::vector<size_t> glyphen = zeile.glyphenVon(alt);
  if (glyphen.empty()) return {};
  // `u` counts characters with blanks, `glyphen` without them; `davor` leads from one to the
  // other. In "ab cd" the index 3 becomes 2.
  Textunterschied u(alt, neuerText);
  const auto davor = [&](size_t ort) {
    return size_t(std::count_if(alt.begin(), alt.begin() + long(ort), [](char32_t c) { return !istLeerraum(c); }));
  };
  size_t a = davor(u.von), b = davor(u.bis);
  // A glyph can stand for several characters: it goes as a whole.
  while (a > 0 && a < glyphen.size() && glyphen[a] == glyphen[a - 1]) {
    // When one glyph says "fi" and the text becomes "fa", the difference is just "a" for "i". The
    // glyph cannot be split, so the "f" joins the new text and the change begins at 0.
    u.neu.insert(u.neu.begin(), alt[--u.von]);
    --a;
  }
  while (b > 0 && b < glyphen.size() && glyphen[b] == glyphen[b - 1]) {
    u.neu += alt[u.bis++];
    ++b;
  }

  // Blanks beside the change stay as they are, be they glyphs or gaps.
  const std::vector<Stelle>& s = zeile.stellen;
  Schnitt aus;
  const bool nachLeerraum = u.von == 0 || istLeerraum(alt[u.von - 1]);
  // At the start of a word the new text begins where the old word began, so the gap before it
  // keeps its width.
  if (a == 0 || (nachLeerraum && a < glyphen.size())) {
    aus.von = glyphen[a];
    aus.teil = s[aus.von].objekt;
    aus.anfang = s[aus.von].von;
  } else {
    // Otherwise it joins on to the glyph before. If nothing follows and a blank stood before the
    // change, that blank has to be set anew.
    aus.von = glyphen[a - 1] + 1;
    aus.teil = s[aus.von - 1].objekt;
    aus.anfang = s[aus.von - 1].bis;
    if (nachLeerraum) u.neu.insert(u.neu.begin(), ' ');
  }
  const bool vorLeerraum = u.bis < alt.size() && istLeerraum(alt[u.bis]);
  // The next glyph follows without a blank, so its own start is the place that the rest is
  // measured from.
  if (b < glyphen.size() && !vorLeerraum) {
    aus.bis = glyphen[b];
    aus.ende = s[aus.bis].von;
  } else if (b == 0) {
    // New text before a blank at the very start of the line: nothing is replaced, and the first
    // glyph moves on by the new width and a blank.
    aus.bis = aus.von;
    aus.ende = aus.anfang;
    u.neu += ' ';
  } else {
    aus.bis = glyphen[b - 1] + 1;
    aus.ende = s[aus.bis - 1].bis;
  }
  // With blanks as glyphs, "a  b" to "a x b" begins at the "b" but would end right behind the "a".
  // The new word goes before the "b" and brings its own blank.
  if (aus.bis < aus.von) {  // something new between two blanks
    aus.bis = aus.von;
    aus.ende = aus.anfang;
    u.neu += ' ';
  }
  if (aus.von < aus.bis) aus.teil = s[aus.von].objekt;  // what takes the place of others looks like them
  aus.neu = std::move(u.neu);
  return aus;
}

// ---------------------------------------------------------------- the new line

class Neusatz {
 public:
  Neusatz(const Zeile& zeile, Schnitt schnitt) : _zeile(zeile), _schnitt(std::move(schnitt)) {}

  // False when the font lacks a character.
  bool setzen(const Codetafel& tafel, bool leerzeichen) {
    // Thousandths of the font size that a blank takes when the font has none. It then becomes mere
    // distance, without a glyph.
    constexpr double LEER = 278;
    const Zeilenteil& t = _zeile.teile[_schnitt.teil];
    const Malobjekt& o = *t.objekt;
    double x = _schnitt.anfang;
    for (const char32_t c : _schnitt.neu) {
      if (istLeerraum(c) && !leerzeichen) {
        x += LEER * t.tausendstel;
        continue;
      }
      const auto code = tafel.codes.find(istLeerraum(c) ? U' ' : c);
      if (code == tafel.codes.end()) return false;
      const InhaltSchrift::Code wert = o.schrift->code(code->second, 0);
      // PDF adds word spacing just to the one-byte code 32, not to blanks in fonts with longer
      // codes.
      const bool wortabstand = wert.wert == ' ' && wert.bytes == 1;
      Stelle s{.objekt = _schnitt.teil, .text = std::u32string(1, c), .von = x};
      s.glyphe.code = code->second;
      // TJ numbers move backwards when positive, hence the minus. Width 500, size 10 and character
      // spacing 0.5 give -550, which moves 5.5 points on at a scale of 1.
      s.glyphe.weiter = -o.schrift->breite(wert) -
                        (o.textstand.zeichenabstand + (wortabstand ? o.textstand.wortabstand : 0)) * 1000 / o.grad;
      x -= s.glyphe.weiter * t.tausendstel;
      s.bis = x;
      _neue.push_back(std::move(s));
    }
    // Negative when the new text is shorter.
    _laenger = x - _schnitt.ende;
    return true;
  }
  double laenger() const { return _laenger; }

  // Answers false when the words would stand too close or too far apart.
  bool verteilen(TextAusrichtung ausrichtung) {
    // Builds the whole line: glyphs before the cut, new ones, and those after it, which move by
    // the difference.
    std::vector<Stelle> alle(_zeile.stellen.begin(), _zeile.stellen.begin() + long(_schnitt.von));
    std::ranges::copy(_neue, std::back_inserter(alle));
    const size_t danach = alle.size();
    std::copy(_zeile.stellen.begin() + long(_schnitt.bis), _zeile.stellen.end(), std::back_inserter(alle));
    bool geschoben = true;
    for (size_t i = danach; i < alle.size(); ++i) {
      // Columns that stand apart stay where they are as long as there is room.
      const double vorher = _zeile.stellen[_schnitt.bis + i - danach].von,
                   luecke = i > 0 ? vorher - altesEnde(i, danach) : 0;
      const double em = 1000 * _zeile.teile[alle[i].objekt].tausendstel;
      // With a font size of 10, a gap of 20 and 5 points more, 15 remain and the column stays,
      // along with everything behind it. With 18 more just 2 would remain, so it moves too.
      if (ausrichtung == TextAusrichtung::links && luecke > 0.8 * em && luecke - _laenger > 0.3 * em) geschoben = false;
      if (geschoben) verschieben(alle[i], _laenger);
    }
    _alle = std::move(alle);
    if (ausrichtung == TextAusrichtung::links) return true;
    if (ausrichtung != TextAusrichtung::block) {
      // The start held still so far. Moving the whole line back keeps its right end in place, or
      // half of it the middle.
      const double weg = ausrichtung == TextAusrichtung::rechts ? -_laenger : -_laenger / 2;
      for (Stelle& s : _alle) verschieben(s, weg);
      return true;
    }
    return ausgleichen();
  }

  void eintragen(InhaltUmbau& umbau) const {
    for (size_t k = 0; k < _zeile.teile.size(); ++k) teilEintragen(k, umbau);
  }

 private:
  static void verschieben(Stelle& s, double weg) {
    s.von += weg;
    s.bis += weg;
  }
  double altesEnde(size_t i, size_t danach) const {
    // Leads from the new line back to the old one. The first glyph has none before it and gets its
    // own start, so its gap is 0.
    const size_t alt = _schnitt.bis + i - danach;
    return alt > 0 ? _zeile.stellen[alt - 1].bis : _zeile.stellen[alt].von;
  }

  // Spreads the difference over the gaps between the words, so that the line ends where it did.
  bool ausgleichen() {
    std::vector<size_t> anfaenge;  // of words
    // A word begins after a blank glyph or after a gap of more than 0.15 of the font size, which
    // leaves kerning out.
    for (size_t i = 1; i < _alle.size(); ++i) {
      const double em = 1000 * _zeile.teile[_alle[i].objekt].tausendstel;
      const bool leer = istLeerraum(_alle[i].text[0]);
      if (!leer && (istLeerraum(_alle[i - 1].text[0]) || _alle[i].von - _alle[i - 1].bis > 0.15 * em))
        anfaenge.push_back(i);
    }
    // With a single word there is nothing to spread; half a point goes unnoticed.
    if (anfaenge.empty()) return std::fabs(_laenger) < 0.5;
    // Five words that are 4 points too long have four gaps, each losing 1. At size 12 up to 1.44
    // is allowed. The second word moves by 1 and the fifth by 4, so the end is where it was.
    const double jede = -_laenger / double(anfaenge.size());
    const double em = 1000 * _zeile.teile[0].tausendstel;
    if (jede < -0.12 * em || jede > 0.5 * em) return false;
    size_t wort = 0;
    for (size_t i = 0; i < _alle.size(); ++i) {
      while (wort < anfaenge.size() && anfaenge[wort] <= i) ++wort;
      verschieben(_alle[i], jede * double(wort));
    }
    return true;
  }

  // Objects in which nothing changed keep their operators.
  void teilEintragen(size_t k, InhaltUmbau& umbau) const {
    const Zeilenteil& t = _zeile.teile[k];
    std::vector<Stelle> hier;
    std::ranges::copy_if(_alle, std::back_inserter(hier), [&](const Stelle& s) { return s.objekt == k; });
    // The object has lost its last glyph, so its operator goes as well.
    if (hier.empty()) {
      umbau.weg.insert(t.index);
      return;
    }
    std::vector<const Stelle*> alte;
    for (const Stelle& s : _zeile.stellen)
      if (s.objekt == k) alte.push_back(&s);
    const auto gleich = [](const Stelle& a, const Stelle* b) {
      return a.glyphe.code == b->glyphe.code && std::fabs(a.von - b->von) < 1e-6;
    };
    if (std::ranges::equal(hier, alte, gleich)) return;

    double x = t.anfang, summe = 0;  // where the next glyph would stand
    std::vector<Glyphe> glyphen;
    for (Stelle& s : hier) {
      Glyphe g = std::move(s.glyphe);
      // A glyph that should stand at 53 while the pen is at 50 needs -300 when a thousandth is
      // 0.01 points. The pen goes on with the rounded number, so rounding errors do not add up.
      g.luecke = gerundeteLuecke((x - s.von) / t.tausendstel);
      x -= (g.luecke + g.weiter) * t.tausendstel;
      summe += g.luecke + g.weiter;
      glyphen.push_back(std::move(g));
    }
    // If what follows starts where this operator ends, a last number restores the old advance.
    const double schluss = t.objekt->folgeHaengtAb ? t.objekt->vorschub - summe : 0;
    umbau.ersatz.push_back(
        {{t.objekt->befehl.von, t.objekt->befehl.bis}, mitGlyphen(*t.objekt, glyphen, gerundeteLuecke(schluss))});
  }
  static double gerundeteLuecke(double luecke) {
    return std::fabs(luecke) < 0.01 ? 0 : std::round(luecke * 1000) / 1000;
  }

  const Zeile& _zeile;
  Schnitt _schnitt;
  std::vector<Stelle> _neue{}, _alle{};
  double _laenger = 0;
};

}  // namespace

Textunterschied::Textunterschied(const std::u32string& alt, const std::u32string& neuerText) {
  // The end is compared just as far as the start has left characters, so they cannot overlap: "aa"
  // to "aaa" matches two at the start, none at the end, and inserts "a" at 2.
  const size_t kurz = std::min(alt.size(), neuerText.size());
  while (von < kurz && alt[von] == neuerText[von]) ++von;
  size_t gleich = 0;  // at the end
  while (gleich < kurz - von && alt[alt.size() - 1 - gleich] == neuerText[neuerText.size() - 1 - gleich]) ++gleich;
  bis = alt.size() - gleich;
  neu = neuerText.substr(von, neuerText.size() - gleich - von);
}

const Codetafel& Glyphenaenderung::tafel(const Textstueck& stueck) {
  const Malobjekt& o = _s.strom->objekte[size_t(stueck.index)];
  // One table for each font, as reading the codes is costly. References into the map stay valid
  // when others are added, which `aendern` relies on.
  const auto [ort, neu] = _tafeln.try_emplace(o.schrift.get());
  Codetafel& tafel = ort->second;
  if (neu) {
    tafel = o.schrift->cid ? zusammengesetzteCodes(_lauf.roh(), *o.schrift)
                           : einfacheCodes(_lauf.dokument(), FPDFTextObj_GetFont(stueck.objekt));
    for (const auto& [code, text] : tafel.texte)
      if (text.size() == 1) tafel.codes.try_emplace(text[0], code);
  }
  // Done for each piece, since each may show codes that were not seen before.
  if (o.schrift->cid) ausTextLernen(o, zeichen(_texte.von(stueck.objekt)), tafel);
  for (const Glyphe& g : o.glyphen) {
    const auto text = tafel.texte.find(g.code);
    if (text == tafel.texte.end() || text->second.size() != 1) continue;
    // A code used on the page replaces the first one found in the table, because its glyph is
    // known to be drawn.
    tafel.codes[text->second[0]] = g.code;
    tafel.benutzt.insert(text->second[0]);
  }
  return tafel;
}

bool Glyphenaenderung::aendern(const Textstuecke& stuecke, std::string_view alt, std::string_view neu,
                               const Platz& platz) {
  Zeile zeile;
  for (const Textstueck& s : stuecke)
    if (!zeile.dazu(_s.strom->objekte[size_t(s.index)], s.index, tafel(s))) return false;
  // Each piece gave one part of the line, so `teil` is also the index into `stuecke`.
  std::optional<Schnitt> ort = schnitt(zeile, zeichen(alt), zeichen(neu));
  if (!ort) return false;
  const Textstueck& dort = stuecke[ort->teil];
  const FPDF_FONT schrift = FPDFTextObj_GetFont(dort.objekt);
  const Codetafel& codes = tafel(dort);
  // The font is asked just about characters that the page does not show in it yet.
  std::u32string fragliche = ort->neu;
  std::erase_if(fragliche, [&](char32_t c) { return codes.benutzt.contains(c); });
  if (!hatZeichen(schrift, zuUtf8(fragliche))) return false;
  Neusatz satz(zeile, std::move(*ort));
  if (!satz.setzen(codes, codes.benutzt.contains(' ') || hatLeerzeichen(schrift))) return false;
  // The limits come before `verteilen`, and noting comes last: a refusal leaves the reconstruction
  // as it was.
  if (satz.laenger() > platz.wachsen || -satz.laenger() > platz.schrumpfen || !satz.verteilen(platz.ausrichtung))
    return false;
  satz.eintragen(_lauf.umbau(_s.index));
  return true;
}

}  // namespace ostrel
