/*
 * Turns a page into letters with text, place, size and ink by walking two views of it in step: the
 * parsed content stream, which knows codes and positions of glyphs, and PDFium's page objects,
 * which know the characters. Seitengang joins the two and gives up where their objects differ in
 * number or kind. What codes mean is kept by font in Codetexte, so a glyph that PDFium leaves out
 * can get the text its code has elsewhere. Buchstabenleser keeps file, fonts and the last page's
 * content between calls; lesen runs seite before fertig, which moves the letters out.
 */
#include "engine/textlesung.h"
#include "engine/akzente_verbinden.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <set>
#include <span>
#include <unordered_map>
#include <utility>

#include "data/pdf_roh/datei/pdf_datei.h"
#include "data/pdf_roh/inhalt/inhalt_strom.h"
#include "data/pdf_roh/inhalt/to_unicode.h"
#include "data/pdf_roh/seiten/gemalte_tags.h"
#include "engine/dokument.h"
#include "engine/ersatztext.h"
#include "engine/pdfium_griffe.h"
#include "engine/standardbreiten.h"
#include "engine/von_rechts.h"
#include "grund/leserichtung.h"
#include "grund/text.h"
#include "grund/trennstrich.h"

namespace ostrel {
namespace {

std::u16string ausUtf16be(std::string_view bytes) {
  std::u16string aus;
  // Two bytes make one unit, the high one first: 06 44 becomes U+0644. An odd byte at the end is
  // dropped, and surrogates stay the two units they are.
  for (size_t i = 0; i + 1 < bytes.size(); i += 2)
    aus += char16_t(static_cast<unsigned char>(bytes[i]) << 8 | static_cast<unsigned char>(bytes[i + 1]));
  return aus;
}

std::u16string einZeichen(char32_t c) {  // PDFium tells the halves of a large one by themselves
  return c <= 0xFFFF ? std::u16string(1, char16_t(c)) : zuUtf16(zeichenUtf8(c));
}

// What one character of a page says to PDFium, and where.
struct Gelesenes {
  FPDF_PAGEOBJECT objekt = nullptr;
  int stelle = 0;
  char32_t zeichen = 0;
  PdfPunkt ursprung{};
  PdfRechteck tinte{};
};

// By object, those of each in PDFium's order.
std::vector<Gelesenes> gelesenes(FPDF_TEXTPAGE text) {
  std::vector<Gelesenes> aus;
  const int anzahl = std::max(0, FPDFText_CountChars(text));
  aus.reserve(size_t(anzahl));
  for (int i = 0; i < anzahl; ++i) {
    const FPDF_PAGEOBJECT objekt = FPDFText_GetTextObject(text, i);
    const char32_t c = FPDFText_GetUnicode(text, i);
    if (!objekt || (c < U' ' && c != TRENNMARKE)) continue;  // control characters: the font does not know the code
    // Blanks that PDFium adds for gaps have no glyph in the content stream, so they would be
    // joined to a wrong one. Blanks that the page itself writes stay.
    if (c == U' ' && FPDFText_IsGenerated(text, i)) continue;
    Gelesenes g{objekt, i, c == TRENNMARKE ? U'-' : c, {}, {}};
    PdfRechteck& r = g.tinte;
    FPDFText_GetCharOrigin(text, i, &g.ursprung.x, &g.ursprung.y);
    FPDFText_GetCharBox(text, i, &r.links, &r.rechts, &r.unten, &r.oben);
    // The sum is infinite or no number as soon as one of the edges is, so one test covers all
    // four; the character then stays, with empty ink.
    if (!std::isfinite(r.breite() + r.hoehe())) r = {};
    aus.push_back(g);
  }
  // text() finds the characters of an object by binary search, which needs them sorted by its
  // handle. The sort must be stable, or the characters within an object would lose PDFium's order.
  std::ranges::stable_sort(aus, std::less<>(), &Gelesenes::objekt);
  return aus;
}

// What the codes of a font say, as far as that is known by now.
struct Codetexte {
  std::unordered_map<std::string, std::u16string> gelernt{};  // from PDFium and the font's map
  std::unordered_map<std::string, std::u16string> besser{};   // where PDFium is wrong
  std::unordered_map<std::string, PdfRechteck> tinte{};       // around the origin, in font sizes
  std::shared_ptr<const InhaltSchrift> schrift{};
  bool karteGelesen = false;
};

constexpr char16_t DEHNSTRICH = 0x640;

// The range takes in the lengthening stroke and the Arabic digits, but not the comma U+060C or the
// question mark U+061F below it, nor the full stop U+06D4 right behind it.
bool istArabisch(char16_t c) { return c >= 0x620 && c < 0x6D4; }

// The codes that the map of an Arabic font leaves out, where nothing else names them: strokes that lengthen words.
// PDFium reads them as "7" or "#".
std::set<std::string> namenloseStriche(const PdfObjekte& roh, const PdfWert& schrift) {
  std::set<std::string> aus;
  const PdfWert karte = roh.aufloesen(schrift["/ToUnicode"]);
  // With an /Encoding, the codes that the map omits may have names there, so nothing can be
  // concluded from their absence.
  if (!karte.istStrom() || !roh.wert(schrift, "/Encoding").istNull()) return aus;
  const std::map<std::string, std::string> texte = cmapLesen(roh.dekodiert(karte, 1 << 22).bytes.text());
  const auto arabisch = [](const auto& t) {  // maps with longer codes tell nothing about single bytes
    return t.first.size() == 1 && std::ranges::any_of(ausUtf16be(t.second), istArabisch);
  };
  if (std::ranges::none_of(texte, arabisch)) return aus;
  for (int c = ' '; c < 256; ++c)
    if (const std::string code(1, char(c)); !texte.contains(code)) aus.insert(code);
  return aus;
}

// Names of ligatures: "f_f_i".
std::u16string ligatur(std::string_view name) {
  std::u16string aus;
  name = name.substr(0, name.find('.', 1));
  if (name.find('_') == name.npos) return aus;
  // Names keep their slash, so the letters begin at 1: "/f_f_i.alt" is first cut to "/f_f_i" and
  // then gives "ffi". A part that is not exactly one letter long, as in "/longs_t", makes the
  // whole name no ligature.
  for (size_t von = 1; von < name.size();) {
    const size_t bis = std::min(name.find('_', von), name.size());
    if (bis - von != 1) return {};
    aus += char16_t(name[von]);
    von = bis + 1;
  }
  return aus;
}

// One walk over one page, to be used once. Letters are added to _aus in the order of the content
// stream and are referred to by their index until fertig drops the empty ones; what is learnt
// about fonts goes to _schriften and outlives the walk.
class Seitengang {
 public:
  Seitengang(const PdfObjekte& roh, std::unordered_map<const InhaltSchrift*, Codetexte>& schriften, FPDF_TEXTPAGE text)
      : _roh(roh), _schriften(schriften), _gelesen(gelesenes(text)) {}

  bool seite(const Inhaltsstrom& strom, FPDF_PAGE s) {
    _seite = &strom;
    return alle(strom, std::max(0, FPDFPage_CountObjects(s)), {}, [s](int i) { return FPDFPage_GetObject(s, i); });
  }

  // The order of steps matters: a replacement text still open is closed first, then empty letters
  // get texts and ink, then sizes are corrected, and only after that may letters be erased, since
  // _offen and _gezeichnet hold indexes into _aus.
  std::vector<Buchstabe> fertig() {
    ersatzFertig();
    for (const Offen& o : _offen) {
      Codetexte& f = _schriften[o.schrift];
      auto ort = f.gelernt.find(o.code);
      // By now the whole page has been walked, so a code may have been learnt from an object
      // behind this one. The font's map is read only if that did not happen.
      if (ort == f.gelernt.end() && !f.karteGelesen) {
        karteLesen(*o.schrift, f);
        ort = f.gelernt.find(o.code);
      }
      Buchstabe& b = _aus[o.stelle];
      if (ort != f.gelernt.end()) b.text = ort->second;
      if (const auto t = f.tinte.find(o.code); t != f.tinte.end()) {
        const PdfRechteck& r = t->second;
        const double g = b.groesse;
        // Ink is stored around the origin in font sizes; this matrix scales, turns and moves it to
        // the letter. With size 10, origin (100, 200) and level text, 0 to 0.5 by 0 to 0.7 becomes
        // 100 to 105 by 200 to 207.
        const PdfMatrix hin{b.richtung.x * g, b.richtung.y * g, -b.richtung.y * g,
                            b.richtung.x * g, b.ursprung.x,     b.ursprung.y};
        b.tinte = hin.rahmen(r);
      }
      // Blanks between two fonts are texts of their own, which PDFium leaves out.
      if (b.leer() && b.tinte == PdfRechteck())
        b.tinte = PdfRechteck::ausPunkten(b.ursprung, b.ursprung + b.richtung * b.weite);
      if (b.text.empty() && b.weite > 0 && hatArabisches(f)) dehnstrich(o.stelle);
    }
    // Must follow the loop above: the stored ink is measured in the uncorrected sizes, and the
    // letters filled in there count for the height, too.
    gezeichneteGroessen();
    for (Buchstabe& b : _aus) {
      if (b.text.size() < 2 || !verkehrteLigatur(b.text[0], b.text[1])) continue;
      if (b.text.substr(2) == u" ") b.text.pop_back();  // PDFium's, behind the word: the gap tells it, too
      if (b.text.size() == 2) std::swap(b.text[0], b.text[1]);
    }
    std::erase_if(_aus, [](const Buchstabe& b) { return b.text.empty(); });
    // Goes through runs of neighbouring letters with equal frames, since whether a frame merely
    // hugs its text can be told only from all the letters in it.
    for (size_t von = 0, bis = 0; von < _aus.size(); von = bis) {
      bis = von + 1;  // the frame of a damaged path is no number, and does not even equal itself
      while (bis < _aus.size() && _aus[bis].rahmen == _aus[von].rahmen) ++bis;
      const std::span<Buchstabe> hier = std::span(_aus).subspan(von, bis - von);
      if (hier[0].rahmen && liegtAn(*hier[0].rahmen, hier))
        for (Buchstabe& b : hier) b.rahmen.reset();
    }
    return std::move(_aus);
  }

 private:
  static constexpr int UNSICHTBAR = 3;  // a text mode
  struct Offen {                        // letters that PDFium leaves out
    // An index into _aus, because that vector still grows and would leave pointers dangling.
    size_t stelle;
    const InhaltSchrift* schrift;
    std::string code;
  };

  static bool hatArabisches(const Codetexte& f) {
    return std::ranges::any_of(f.gelernt, [](const auto& t) { return std::ranges::any_of(t.second, istArabisch); });
  }

  // Programs justify Arabic lines by strokes between the letters of a word, and some do not say what these are: they
  // would be read as gaps.
  void dehnstrich(size_t stelle) {
    Buchstabe& b = _aus[stelle];
    const bool weiter =
        stelle > 0 && _aus[stelle - 1].objekt == b.objekt && _aus[stelle - 1].text == std::u16string(1, DEHNSTRICH);
    if (weiter) return;
    b.text = DEHNSTRICH;
    // The ink is a flat box over the whole width, a tenth of the font size high, so that no gap is
    // left between the letters on both sides.
    b.tinte = PdfRechteck::ausPunkten(b.ursprung,
                                      b.ursprung + b.richtung * b.weite + nachLinks(b.richtung) * (0.1 * b.groesse));
  }

  // Type 3 fonts can be drawn in any size: their letters tell the true one.
  void gezeichneteGroessen() {
    constexpr double VERSAL = 0.72;  // of the font size: how high capitals are
    // One factor serves a whole font, taken from its tallest ink: letters of nominal size 1 whose
    // highest is 7.2 points tall give 7.2 / 0.72, so their size becomes 10. Fonts without any ink
    // keep theirs.
    for (const auto& [schrift, stellen] : _gezeichnet) {
      double hoch = 0;
      for (const size_t i : stellen) {
        const Buchstabe& b = _aus[i];
        // In text that runs up or down the page, the height of a letter is the breadth of its box.
        const bool quer = std::fabs(b.richtung.y) > std::fabs(b.richtung.x);
        if (b.groesse > 0) hoch = std::max(hoch, (quer ? b.tinte.breite() : b.tinte.hoehe()) / b.groesse);
      }
      if (hoch > 0)
        for (const size_t i : stellen) _aus[i].groesse *= hoch / VERSAL;
    }
  }

  // `objekt` fetches PDFium's object from the page or from a form, so one walk serves both. A
  // single difference in number or kind ends it with false for the whole page, because from there
  // on letters could be given to wrong objects.
  bool alle(const Inhaltsstrom& strom, int anzahl, const PdfMatrix& hin,
            const std::function<FPDF_PAGEOBJECT(int)>& objekt) {
    if (anzahl != int(strom.objekte.size())) return false;
    for (int i = 0; i < anzahl; ++i) {
      const Malobjekt& o = strom.objekte[size_t(i)];
      const FPDF_PAGEOBJECT p = objekt(i);
      // Relies on Malart having the same numbers as PDFium's object types.
      if (FPDFPageObj_GetType(p) != int(o.art)) return false;
      if (o.art == Malart::text && !text(strom, o, p, hin)) return false;
      if (o.art == Malart::formular && !formular(strom, o, p, hin)) return false;
    }
    return true;
  }

  // What PDFium paints into a page is one form there, in which each field and each text has its own.
  bool formular(const Inhaltsstrom& strom, const Malobjekt& o, FPDF_PAGEOBJECT p, const PdfMatrix& hin) {
    const int davor = _gemalt;
    const Inhaltsstrom* const gemaltes = _gemaltes;
    // The number is taken only for forms directly inside the painted one; deeper forms keep that
    // of the form around them. _letztes only counts up, so two painted things of a page never
    // share a number, while _gemalt and _gemaltes are put back after the form.
    if (&strom == _gemaltes) _gemalt = ++_letztes;
    if (&strom == _seite && o.ressource.starts_with(GEMALTES)) _gemaltes = o.kinder.get();
    const bool aus = alle(*o.kinder, std::max(0, FPDFFormObj_CountObjects(p)), o.matrix.dann(hin),
                          [p](int k) { return FPDFFormObj_GetObject(p, static_cast<unsigned long>(k)); });
    _gemalt = davor;
    _gemaltes = gemaltes;
    return aus;
  }

  bool text(const Inhaltsstrom& strom, const Malobjekt& o, FPDF_PAGEOBJECT p, const PdfMatrix& hin) {
    // A missing font or vertical writing fails the whole page, not just this text.
    if (!o.schrift || o.schrift->senkrecht) return false;
    const auto [von, bis] = std::ranges::equal_range(_gelesen, p, std::less<>(), &Gelesenes::objekt);
    const std::span<const Gelesenes> hier(von, bis);
    const PdfMatrix m = o.zeile.dann(hin);
    const double laenge = std::hypot(m.a, m.b), vorzeichen = o.grad < 0 ? -1 : 1;
    // Such text is no disagreement with PDFium, so the walk goes on without letters for it.
    if (!(laenge > 0) || !std::isfinite(laenge) || o.grad == 0) return true;  // nothing to be seen
    Buchstabe muster;
    muster.objekt = p;
    muster.gemalt = _gemalt;
    if (o.rahmen) muster.rahmen = hin.rahmen(*o.rahmen);
    // Scaled to length 1, and turned round for a negative font size. The size itself comes from
    // the other axis: 12 under a matrix that doubles heights is 24, however much the text is
    // stretched sideways.
    muster.richtung = PdfPunkt{m.a, m.b} * (vorzeichen / laenge);
    muster.groesse = std::fabs(o.grad) * std::hypot(m.c, m.d);
    if (const int marke = ersetzung(strom, o); marke >= 0) return ersetzt(o, m, hier, muster, {&strom, marke}), true;
    // Replaced letters wait in _ersetzte until their text is complete. They must reach _aus before
    // the plain ones that follow, or the order of the stream is lost.
    ersatzFertig();
    const size_t anfang = _aus.size();
    // Without reliable codes and widths the glyphs cannot be placed, so PDFium's own characters
    // and boxes are taken instead.
    if (!o.schrift->codesSicher || !o.schrift->breitenSicher)
      woertlich(hier, muster);
    else
      glyphen(o, m, laenge, hier, muster);
    if (o.textstand.modus == UNSICHTBAR)
      for (size_t i = anfang; i < _aus.size(); ++i) wieGescannt(_aus[i]);
    return true;
  }

  // Cairo clips transparent texts to their own ink, in whole points: that is no cell, and its neighbour may be the rest
  // of the word.
  static bool liegtAn(const PdfRechteck& rahmen, std::span<const Buchstabe> text) {
    constexpr double GERUNDET = 1.1;          // points
    std::optional<PdfRechteck> tinte, platz;  // without blanks, and with them
    for (const Buchstabe& b : text) {
      platz = platz ? platz->vereint(b.tinte) : b.tinte;
      if (!b.leer()) tinte = tinte ? tinte->vereint(b.tinte) : b.tinte;
    }
    const auto zwischen = [](double kante, double a, double b) {
      return kante > std::min(a, b) - GERUNDET && kante < std::max(a, b) + GERUNDET;
    };
    // At the sides a blank may lie within the frame or outside it: if ink ends at 50 and a blank
    // at 54, a right edge from above 48.9 to below 55.1 still counts. Below and above, the edge
    // must be within 1.1 points of the ink. Text of blanks alone has no ink and keeps its frame.
    return tinte && zwischen(rahmen.links, platz->links, tinte->links) &&
           zwischen(rahmen.rechts, tinte->rechts, platz->rechts) &&
           zwischen(rahmen.unten, tinte->unten, tinte->unten) && zwischen(rahmen.oben, tinte->oben, tinte->oben);
  }

  // Text recognition lays its letters roughly over those of a scan: the whole height of the line counts, and a little
  // beside them.
  static void wieGescannt(Buchstabe& b) {
    // For size 10 and width 5 the box goes from 1 before the origin to 6 behind it, and from 2.5
    // below the baseline to 9.5 above.
    const PdfPunkt hoch = nachLinks(b.richtung) * b.groesse, rand = b.richtung * (0.1 * b.groesse);
    b.tinte = PdfRechteck::ausPunkten(b.ursprung - rand - hoch * 0.25,
                                      b.ursprung + rand + b.richtung * b.weite + hoch * 0.95);
  }

  // The mark that says what people read instead of these glyphs, or −1.
  int ersetzung(const Inhaltsstrom& strom, const Malobjekt& o) const {
    for (const int i : o.textmarken) {
      // The property list is the last operand of the mark, either written out or a name to be
      // looked up in the resources. The first mark of the text that has an /ActualText wins.
      const std::vector<PdfWert>& werte = strom.textmarken[size_t(i)].werte;
      if (werte.empty()) continue;
      const PdfWert& w = werte.back();
      if ((w.istName() ? _roh.dict(ressource(_roh, strom, "/Properties", w.name())) : w).hat("/ActualText")) return i;
    }
    return -1;
  }

  // PDFium tells the whole text with the first object of a mark.
  void ersetzt(const Malobjekt& o, const PdfMatrix& m, std::span<const Gelesenes> hier, const Buchstabe& muster,
               std::pair<const Inhaltsstrom*, int> marke) {
    // An object without characters under the same mark continues the open replacement; one with
    // characters, or under another mark, begins a new one.
    if (!hier.empty() || marke != _marke) {
      ersatzFertig();
      _marke = marke;
      for (const Gelesenes& g : hier) _gesagt += einZeichen(g.zeichen);
    }
    Codetexte& f = schrift(o.schrift);
    for (const Glyphe& g : o.glyphen) {
      Buchstabe b = muster;
      // Only what the glyph would say by itself, as a hint for spreading the replacement text over
      // the letters later. The ink is estimated from size and width, as PDFium's characters here
      // do not match the glyphs.
      b.text = vonDerSchrift(*o.schrift, f, g.code);
      b.ursprung = m.punkt(g.x, 0);
      const PdfPunkt ende = m.punkt(g.x + g.breite, 0), hoch = nachLinks(b.richtung) * b.groesse;
      b.weite = ::ostrel::laenge(ende - b.ursprung);
      b.tinte = PdfRechteck::ausPunkten(b.ursprung - hoch * 0.2, ende + hoch * 0.72);
      _ersetzte.push_back(std::move(b));
    }
  }

  void ersatzFertig() {
    std::ranges::move(ersatztextVerteilen(_gesagt, std::exchange(_ersetzte, {})), std::back_inserter(_aus));
    _gesagt.clear();
    _marke = {};
  }

  // What a code says of itself; nothing when that is not known.
  std::u16string vonDerSchrift(const InhaltSchrift& s, Codetexte& f, const std::string& code) const {
    // Corrections come first, then what was learnt or stands in the map. Last, a single byte of a
    // simple font is taken as the character itself; codes of composite fonts have no such meaning.
    if (const auto besser = f.besser.find(code); besser != f.besser.end()) return besser->second;
    if (!f.karteGelesen) karteLesen(s, f);
    if (const auto t = f.gelernt.find(code); t != f.gelernt.end()) return t->second;
    return !s.cid && code.size() == 1 && code[0] >= ' ' ? std::u16string(1, char16_t(code[0])) : std::u16string();
  }

  // As PDFium reads it.
  void woertlich(std::span<const Gelesenes> hier, const Buchstabe& muster) {
    for (const Gelesenes& g : hier) {
      Buchstabe b = muster;
      b.text = einZeichen(g.zeichen);
      b.ursprung = g.ursprung;
      b.tinte = g.tinte;
      const auto kante = [&](double x, double y) { return skalar(PdfPunkt{x, y} - g.ursprung, b.richtung); };
      const PdfRechteck& r = g.tinte;
      // The width is how far the ink reaches from the origin along the writing direction, found
      // from all four corners so that it holds for turned text, and never below zero.
      b.weite = std::max(
          {0.0, kante(r.links, r.unten), kante(r.rechts, r.unten), kante(r.links, r.oben), kante(r.rechts, r.oben)});
      _aus.push_back(std::move(b));
    }
  }

  void glyphen(const Malobjekt& o, const PdfMatrix& m, double laenge, std::span<const Gelesenes> hier,
               const Buchstabe& muster) {
    Codetexte& f = schrift(o.schrift);
    const size_t anfang = _aus.size();
    // One letter for each glyph, in the same order, so glyph i is _aus[anfang + i] throughout.
    // Place and width come from the content stream, the text from PDFium below.
    for (const Glyphe& g : o.glyphen) {
      Buchstabe b = muster;
      b.ursprung = m.punkt(g.x, 0);
      b.weite = std::fabs(g.breite) * laenge;
      _aus.push_back(std::move(b));
    }
    // Each character belongs to the glyph that begins nearest to it.
    std::vector<std::pair<double, size_t>> orte;
    for (size_t i = anfang; i < _aus.size(); ++i) orte.emplace_back(skalar(_aus[i].ursprung, muster.richtung), i);
    std::ranges::stable_sort(orte);
    std::optional<size_t> zuletzt;
    for (const Gelesenes& z : hier) {
      const double x = skalar(z.ursprung, muster.richtung);
      // The first glyph at or behind x, or the one before it if that is nearer: with glyphs at 10
      // and 20, a character at 14 finds 20 first and then goes back to 10, which is 4 away instead
      // of 6.
      auto k = std::ranges::lower_bound(orte, x, {}, &std::pair<double, size_t>::first);
      if (k == orte.end() || (k != orte.begin() && x - (k - 1)->first < k->first - x)) --k;
      // A character farther off than a quarter of the font size, at least half a point, goes to
      // the glyph found last, as the further letters of a ligature do. Before any glyph was found
      // it is skipped.
      if (std::fabs(k->first - x) < std::max(0.25 * muster.groesse, 0.5)) zuletzt = k->second;
      if (!zuletzt) continue;
      Buchstabe& b = _aus[*zuletzt];
      b.tinte = b.text.empty() ? z.tinte : b.tinte.vereint(z.tinte);
      b.text += einZeichen(z.zeichen);
    }
    // Vowel points without a width begin where their letter does: there the font's own map says what is what.
    std::vector<bool> aufeinander(o.glyphen.size());
    for (size_t k = 1; k < orte.size(); ++k) {
      // Glyphs within a thousandth of the font size of each other count as standing in one place.
      // Both are marked, by their index among this object's glyphs.
      if (orte[k].first - orte[k - 1].first >= 0.001 * muster.groesse) continue;
      aufeinander[orte[k - 1].second - anfang] = aufeinander[orte[k].second - anfang] = true;
      PdfRechteck &a = _aus[orte[k - 1].second].tinte, &b = _aus[orte[k].second].tinte;
      if (a.leer()) a = b;  // PDFium's characters all went to one of them
      if (b.leer()) b = a;
    }
    if (!f.karteGelesen && std::ranges::count(aufeinander, true) > 0) karteLesen(*o.schrift, f);
    if (o.schrift->typ3)
      for (size_t i = anfang; i < _aus.size(); ++i) _gezeichnet[o.schrift.get()].push_back(i);
    for (size_t i = 0; i < o.glyphen.size(); ++i) {
      Buchstabe& b = _aus[anfang + i];
      const std::string& code = o.glyphen[i].code;
      // Corrections are applied before anything is learnt, so the corrected text is what other
      // letters with this code receive. For glyphs in one place the learnt text replaces PDFium's,
      // which may have given all characters to one of them.
      if (const auto besser = f.besser.find(code); besser != f.besser.end()) b.text = besser->second;
      if (const auto t = f.gelernt.find(code); aufeinander[i] && !b.tinte.leer() && t != f.gelernt.end())
        b.text = t->second;
      if (b.text.empty()) {
        _offen.push_back({anfang + i, o.schrift.get(), code});
      } else if (f.gelernt.try_emplace(code, b.text).second && !b.tinte.leer() && b.groesse > 0) {
        const PdfMatrix hin{b.richtung.x, -b.richtung.y, b.richtung.y, b.richtung.x, 0, 0};
        const PdfRechteck r = hin.rahmen(b.tinte.verschoben(-b.ursprung.x, -b.ursprung.y));
        f.tinte[code] = {r.links / b.groesse, r.unten / b.groesse, r.rechts / b.groesse, r.oben / b.groesse};
      }
    }
    // A glyph with the code of a blank can be drawn as a stroke that belongs to the next letter.
    // This runs after the learning above, so the combined letter does not become the meaning of
    // its code elsewhere.
    for (size_t i = 0; i + 1 < o.glyphen.size(); ++i) {
      if (o.glyphen[i].code != " ") continue;
      Buchstabe &strich = _aus[anfang + i], &b = _aus[anfang + i + 1];
      if (const char16_t l = mitStrich(strich.tinte, b.text, b.tinte)) b.text = l, strich.text = u" ";
    }
  }

  Codetexte& schrift(const std::shared_ptr<const InhaltSchrift>& schrift) {
    const InhaltSchrift& s = *schrift;
    const auto [ort, neu] = _schriften.try_emplace(&s);
    // Holding the font keeps its address from being used again for another one, as the address is
    // the key. Buchstabenleser::Kern drops the entry once nobody else holds the font.
    ort->second.schrift = schrift;
    if (neu && !s.cid)
      for (const std::string& code : namenloseStriche(_roh, s.dict)) ort->second.besser[code] = DEHNSTRICH;
    if (neu)
      for (auto& [code, text] : vertauschteLigaturen(_roh, s.dict)) ort->second.besser[code] = text;
    // The corrections from the encoding below are only for fonts without a map of their own, and
    // are made once for each font.
    if (!neu || _roh.aufloesen(s.dict["/ToUnicode"]).istStrom()) return ort->second;
    if (!s.cid)
      einfacheVerbessern(s, ort->second);
    else if (s.identisch)  // some drawing programs write Cyrillic in UTF-8, which PDFium takes for Korean
      for (char32_t c = 0x400; c < 0x480; ++c) ort->second.besser[zeichenUtf8(c)] = char16_t(c);
    return ort->second;
  }

  void einfacheVerbessern(const InhaltSchrift& s, Codetexte& f) const {
    const PdfWert kodierung = _roh.wert(s.dict, "/Encoding");
    // TrueType fonts marked as symbolic are taken for Mac Roman, although their codes are those of Windows.
    const int64_t zeichen = _roh.wert(_roh.dict(s.dict["/FontDescriptor"]), "/Flags").ganz(0);
    const PdfWert basis = kodierung.istDict() ? _roh.wert(kodierung, "/BaseEncoding") : kodierung;
    if (_roh.wert(s.dict, "/Subtype").istName("/TrueType") && (zeichen & 4) != 0 &&
        (basis.istNull() || basis.istName("/WinAnsiEncoding")))
      for (int c = 0xA1; c < 256; ++c)
        if (c != 0xAD) f.besser[std::string(1, char(c))] = std::u16string(1, char16_t(c));
    int hier = 0;
    // A number sets the code and each name takes the next one: [2 /f_i /A] gives "fi" to 2 and "A"
    // to 3. Any other name removes the guess made above for its code, since the font says
    // something else there.
    for (const PdfWert& w : _roh.array(kodierung["/Differences"]).liste()) {
      if (const auto zahl = w.zahl()) {
        hier = int(*zahl);
        continue;
      }
      const std::string code(1, char(hier++));
      if (std::u16string text = ligatur(w.name()); !text.empty())
        f.besser[code] = std::move(text);
      else if (w.name().size() == 2)
        f.besser[code] = char16_t(w.name()[1]);
      else
        f.besser.erase(code);
    }
  }

  void karteLesen(const InhaltSchrift& s, Codetexte& f) const {
    // Set before the map is looked at, so that a font without one is not asked again.
    f.karteGelesen = true;
    const PdfWert karte = _roh.aufloesen(s.dict["/ToUnicode"]);
    if (!karte.istStrom()) return;
    for (const auto& [code, ziel] : cmapLesen(_roh.dekodiert(karte, 1 << 22).bytes.text()))
      if (ziel.size() <= 16) f.gelernt.try_emplace(code, ausUtf16be(ziel));
  }

  const PdfObjekte& _roh;
  std::unordered_map<const InhaltSchrift*, Codetexte>& _schriften;
  std::vector<Gelesenes> _gelesen;
  std::vector<Buchstabe> _aus{};
  std::vector<Offen> _offen{};
  std::unordered_map<const InhaltSchrift*, std::vector<size_t>> _gezeichnet{};  // letters of Type 3 fonts
  // An index counts only within its own stream, so the stream is part of the mark; two forms can
  // both have a mark 0.
  std::pair<const Inhaltsstrom*, int> _marke{};  // the open one that has a text of its own …
  std::u16string _gesagt{};                      // … which is this
  std::vector<Buchstabe> _ersetzte{};            // … in place of these
  const Inhaltsstrom *_seite = nullptr, *_gemaltes = nullptr;
  int _gemalt = 0, _letztes = 0;  // as that of Buchstabe
};

}  // namespace

PdfRechteck Buchstabe::platz() const {
  constexpr double VERSALIEN = 0.7;  // font sizes
  // Built from width and size alone, whatever the ink is: at size 10 and width 5 it is 5 by 7,
  // also for a comma or a blank.
  return PdfRechteck::ausPunkten(ursprung, ursprung + richtung * weite + nachLinks(richtung) * (VERSALIEN * groesse));
}

std::optional<PdfTextDirection> Buchstabe::lauf() const {
  // The direction has length 1, so 0.99 allows about 8 degrees of slant. Text that is steeper than
  // that, or upside down, has no direction here.
  if (richtung.x > 0.99) return PdfTextDirection::ltr;
  if (richtung.y > 0.99) return PdfTextDirection::hinauf;
  if (richtung.y < -0.99) return PdfTextDirection::vrtl;
  return {};
}

struct Buchstabenleser::Kern {
  // Must stay before `seiten`, whose initializer reads the pages from it.
  PdfDatei datei;
  std::vector<PdfSeite> seiten = datei.seiten();
  InhaltSchriften schriften{standardbreiten};
  std::unordered_map<const InhaltSchrift*, Codetexte> texte{};
  std::unordered_map<int, bool> ueberlang{};  // character maps by their numbers
  std::pair<int, std::shared_ptr<const Inhaltsstrom>> zuletzt{-1, nullptr};

  // The result refers to `zuletzt` and changes with the next page asked for; whoever needs the
  // content longer must copy the pointer, as lesen does.
  const std::shared_ptr<const Inhaltsstrom>& inhalt(int index) {
    if (zuletzt.first == index) return zuletzt.second;
    zuletzt = {index, seiteninhaltLesen(datei, seiten[size_t(index)].dict, schriften)};
    // Fonts without a number of their own end with their page.
    std::erase_if(texte, [](const auto& t) { return t.second.schrift.use_count() == 1; });
    return zuletzt.second;
  }

  bool macht(const Inhaltsstrom& strom) {  // too much text
    // Forms are searched to any depth, because their texts count for the page as well.
    return std::ranges::any_of(strom.objekte, [&](const Malobjekt& o) {
      return (o.schrift && ueberlange(o.schrift->dict["/ToUnicode"])) || (o.kinder && macht(*o.kinder));
    });
  }

  bool ueberlange(const PdfWert& karte) {
    // Answers are stored by object number, so a map without one is not judged. Data that cannot be
    // read leaves the false that was entered for it.
    if (karte.verweis() == 0) return false;
    const auto [ort, neu] = ueberlang.try_emplace(karte.verweis());
    if (!neu) return ort->second;
    const std::optional<Bytes> daten = datei.stromDaten(karte);
    ort->second = daten && cmapUeberlang(daten->text());
    return ort->second;
  }
};

Buchstabenleser::Buchstabenleser(const NativeDocument& d) : _kern(new Kern{PdfDatei(d.data, d.password)}) {}
Buchstabenleser::~Buchstabenleser() = default;

std::shared_ptr<Buchstabenleser> Buchstabenleser::von(NativeDocument& dokument) {
  if (dokument.umgebaut || dokument.data.empty()) return nullptr;
  if (!dokument.leser) {
    try {
      // If this throws, nothing is stored, so the next call tries again.
      dokument.leser = std::make_shared<Buchstabenleser>(dokument);
    } catch (const std::runtime_error&) {  // PDFium reads alone
      return nullptr;
    }
  }
  return dokument.leser;
}

bool Buchstabenleser::zuVielText(NativeDocument& dokument, int index) {
  const auto leser = von(dokument);
  return leser && leser->zuVielText(index);
}

bool Buchstabenleser::zuVielText(int index) {
  return index >= 0 && size_t(index) < _kern->seiten.size() && _kern->macht(*_kern->inhalt(index));
}

Verbundene Buchstabenleser::verbundene(NativeDocument& dokument, FPDF_PAGE seite, int index) {
  const auto leser = von(dokument);
  if (!leser || index < 0 || size_t(index) >= leser->_kern->seiten.size()) return {};
  return verbundeneBuchstaben(leser->_kern->datei, *leser->_kern->inhalt(index), seite);
}

std::map<char32_t, std::u32string> verbundeneBuchstaben(const PdfObjekte& roh, const PdfWert& schrift) {
  std::map<char32_t, std::u32string> aus;
  if (roh.aufloesen(schrift["/ToUnicode"]).istStrom()) return aus;
  char32_t hier = 0;
  for (const PdfWert& w : roh.array(roh.dict(schrift["/Encoding"])["/Differences"]).liste()) {
    // The count goes up for each name, ligature or not, as `hier++` stands first in the condition;
    // the code just named is therefore hier - 1. Only codes below the blank are kept.
    if (const auto zahl = w.zahl())
      hier = char32_t(std::clamp(*zahl, 0.0, 255.0));
    else if (const std::u16string text = ligatur(w.name()); hier++ < ' ' && !text.empty())
      aus[hier - 1] = std::u32string(text.begin(), text.end());
  }
  return aus;
}

std::map<std::string, std::u16string> vertauschteLigaturen(const PdfObjekte& roh, const PdfWert& schrift) {
  std::map<std::string, std::u16string> aus;
  const PdfWert karte = roh.aufloesen(schrift["/ToUnicode"]);
  if (!karte.istStrom()) return aus;
  for (const auto& [code, text] : cmapVertauschte(roh.dekodiert(karte, 1 << 22).bytes.text()))
    aus[code] = ausUtf16be(text);
  return aus;
}

Verbundene verbundeneBuchstaben(const PdfObjekte& roh, const Inhaltsstrom& strom, FPDF_PAGE seite) {
  Verbundene aus;
  // Objects are matched by their index alone here, so differing numbers give nothing. Texts inside
  // forms are not looked at.
  if (std::ssize(strom.objekte) != FPDFPage_CountObjects(seite)) return aus;
  std::map<const InhaltSchrift*, std::pair<std::map<char32_t, std::u32string>, std::set<std::string>>> schriften;
  for (size_t i = 0; i < strom.objekte.size(); ++i) {
    const InhaltSchrift* schrift = strom.objekte[i].schrift.get();
    if (!schrift) continue;
    const auto [ort, neu] = schriften.try_emplace(schrift);
    if (neu && !schrift->cid)
      ort->second = {verbundeneBuchstaben(roh, schrift->dict), namenloseStriche(roh, schrift->dict)};
    if (neu)  // PDFium tells their letters one by one
      for (const auto& [_, text] : vertauschteLigaturen(roh, schrift->dict)) {
        // PDFium's characters for these are the letters moved up by eight bits: U+0644 is looked
        // up as 0x64400. For three letters the sum of the last two is entered as well: 0x644 +
        // 0x627 gives 0xC6B00.
        for (const char16_t c : text) ort->second.first[char32_t(c) << 8] = std::u32string(1, c);
        if (text.size() == 3)  // the last two are one there
          ort->second.first[char32_t(text[1] + text[2]) << 8] = std::u32string(text.begin() + 1, text.end());
      }
    const auto& [ligaturen, striche] = ort->second;
    const FPDF_PAGEOBJECT objekt = FPDFPage_GetObject(seite, int(i));
    for (const auto& [zeichen, text] : ligaturen) aus[{objekt, zeichen}] = text;
    if (striche.empty()) continue;
    // The key is the code byte itself, made unsigned because codes above 127 could otherwise turn
    // negative.
    for (const Glyphe& g : strom.objekte[i].glyphen)
      if (striche.contains(g.code)) aus[{objekt, static_cast<unsigned char>(g.code[0])}] = DEHNSTRICH;
  }
  return aus;
}

std::shared_ptr<const Inhaltsstrom> Buchstabenleser::inhalt(int index) { return _kern->inhalt(index); }

std::optional<std::vector<Buchstabe>> Buchstabenleser::lesen(FPDF_PAGE seite, FPDF_TEXTPAGE text, int index) {
  if (index < 0 || size_t(index) >= _kern->seiten.size()) return {};
  const std::shared_ptr<const Inhaltsstrom> strom = _kern->inhalt(index);
  Seitengang gang(_kern->datei, _kern->texte, text);
  // No value means that the page could not be read this way, unlike an empty list, which is a page
  // without letters. `text` must belong to `seite`, as characters and objects are joined by their
  // handles.
  if (!strom->befund.ganz || !gang.seite(*strom, seite)) return {};
  auto aus = gang.fertig();
  // Where vowels stand above one another, widths do not tell what belongs together.
  const auto istThai = [](const Buchstabe& b) { return b.text[0] >= 0xE00 && b.text[0] < 0xF00; };
  // Looking at text[0] needs letters that are not empty, which fertig has seen to.
  if (std::ranges::any_of(aus, istThai)) return {};
  return aus;
}

}  // namespace ostrel
