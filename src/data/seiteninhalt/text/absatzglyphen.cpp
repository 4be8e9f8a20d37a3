/*
 * Turns the lines of a paragraph into one flat list of glyphs and ties each character of the text
 * to the glyph that shows it. lesen() hands the lines one by one to a Leser, which writes straight
 * into the result and matches characters to glyphs by their place along the line, not by their
 * codes. Glyphs that no character claimed are attached to letters only after the last line,
 * because a blank recognised in one line tells its code for all. Whatever cannot be placed ends
 * the reading without a result. The functions at the end judge the gaps between letters.
 */
#include "data/seiteninhalt/text/absatzglyphen.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <set>

#include <unicode/uchar.h>

#include "data/pdf_roh/inhalt/pfad_schnitt.h"
#include "data/seiteninhalt/text/aufbaumasse.h"

namespace ostrel {

// Glyphs refer to each other by index, since the list grows while lines are read. Their `quelle`
// and `ueber` point into the caller's lines, which must therefore outlive the result.
class Absatzglyphen::Leser {
 public:
  Leser(Absatzglyphen& ziel, const Zeilensystem& system, const Inhaltsseite& seite, const Objekttexte& texte,
        Codetafeln& tafeln)
      : _z(ziel), _system(system), _s(seite), _texte(texte), _tafeln(tafeln) {
    for (size_t i = 0; i < seite.strom->objekte.size(); ++i) {
      const Malobjekt& o = seite.strom->objekte[i];
      // Only filled rectangles that do not clip can be bars or cells. They are kept in the line
      // system, so that they compare directly with glyph places.
      if (o.art == Malart::pfad && o.fuellung && !o.beschneidet && !o.textclip && istRechteck(o))
        _kaesten.emplace_back(int(i), system.hin.rahmen(o.grenzen));
    }
  }

  // Answers the glyph of each character that is no white space; nothing when one is not to be found.
  std::optional<std::vector<int>> zeile(const Absatzzeile& zeile, int nummer) {
    const PdfMatrix erste = zeile.stuecke[0].matrix.dann(_system.hin);
    _zeile = nummer;
    // Extremes that masse() narrows. A line without any shown character would keep them, but
    // lesen() gives up on such a line.
    _z.zeilen.push_back({.links = std::numeric_limits<double>::max(), .rechts = -1e9, .grundlinie = erste.f});
    const size_t anfang = _z.glyphen.size();
    // Half-open ranges in the order of `zeile.stuecke`, so that the piece number of a character
    // finds the glyphs of its own object.
    std::vector<std::pair<size_t, size_t>> bereiche;  // of the objects
    std::vector<bool> akzente;                        // whether they have some
    for (const Textstueck& s : zeile.stuecke) {
      const size_t von = _z.glyphen.size();
      if (!objekt(s)) return {};
      bereiche.emplace_back(von, _z.glyphen.size());
      akzente.push_back(_texte.mitAkzenten(s.objekt));
    }
    std::vector<int> aus;
    for (const Objekttexte::Zeichen& c : _texte.zeichen(zeile.stuecke)) {
      const auto [von, bis] = bereiche[size_t(c.stueck)];
      // Several characters may find the same glyph: it then stands in the answer once for each,
      // and its `zeichen` counts them.
      const int g = naechste(von, bis, _system.hin.punkt(c.ursprung).x, akzente[size_t(c.stueck)]);
      if (g < 0) return {};
      if (trenntWoerter(c.zeichen)) {
        // What is no blank is a glyph that PDFium has no text for, such as a ligature.
        const Absatzglyphe& leere = _z.glyphen[size_t(g)];
        // Kept together with the font, since the same code can be a letter in another one.
        if (c.zeichen == ' ') _leere.emplace(schrift(leere), leere.code);
        continue;
      }
      ++_z.glyphen[size_t(g)].zeichen;
      aus.push_back(g);
    }
    // Read after the matching and without a range: no character can claim these signs, so they
    // keep `zeichen` 0 and are attached to letters later.
    for (const Textstueck& s : zeile.zeichen)
      if (!objekt(s)) return {};
    _anfaenge.push_back(anfang);
    schatten(zeile.stuecke, bereiche);
    // Has to come after the matching, as it measures only glyphs with characters, and before
    // balken(), which compares boxes with the edges of the line.
    masse(anfang);
    balken(zeile.stuecke[0], anfang);
    return aus;
  }

  void anhaengen() {
    // Closes the last range: n lines need n + 1 bounds.
    _anfaenge.push_back(_z.glyphen.size());
    for (size_t i = 0; i + 1 < _anfaenge.size(); ++i) anhaengen(_anfaenge[i], _anfaenge[i + 1]);
  }

 private:
  bool objekt(const Textstueck& s) {
    const Malobjekt& o = _s.strom->objekte[size_t(s.index)];
    const double laenge = std::hypot(o.zeile.a, o.zeile.b);
    if (o.schrift->senkrecht || !o.schrift->codesSicher || !o.schrift->breitenSicher || !(laenge > 0) || !(o.grad > 0))
      return false;
    const PdfMatrix zeile = o.zeile.dann(_system.hin);
    // Glyphs are compared along x alone, so the text must run along the line: at a length of 1, a
    // rise of more than 0.002 or a backward run ends the reading.
    if (std::fabs(zeile.b) > 0.002 * laenge || zeile.a < 0) return false;
    for (const Glyphe& g : o.glyphen) {
      const PdfPunkt p = zeile.punkt(g.x, 0);
      _z.glyphen.push_back({.quelle = &s,
                            .code = g.code,
                            .weiter = g.weiter,
                            .x = p.x,
                            .y = p.y - _z.zeilen.back().grundlinie,
                            .breite = laenge * g.breite,
                            .zeile = _zeile});
    }
    return true;
  }

  void schatten(const Textstuecke& stuecke, const std::vector<std::pair<size_t, size_t>>& bereiche) {
    for (size_t i = 0; i < stuecke.size(); ++i) {
      const FPDF_PAGEOBJECT oben = _texte.ueberSchatten(stuecke[i].objekt);
      if (!oben) continue;
      const auto ort = std::ranges::find(stuecke, oben, &Textstueck::objekt);
      if (ort == stuecke.end()) continue;
      const auto [von, bis] = bereiche[i];
      const auto [dort, ende] = bereiche[size_t(ort - stuecke.begin())];
      // Glyphs are paired by their order, which needs equal numbers: a shadow of 5 glyphs below a
      // text of 6 is not linked at all.
      for (size_t k = 0; bis - von == ende - dort && k < bis - von; ++k) {
        _z.glyphen[dort + k].schatten.push_back(int(von + k));
        _z.glyphen[von + k].ueber = &*ort;
      }
    }
  }

  // The coloured cell beside a text: it has a text of its own, or stands in a row with the cell of this one.
  bool istZelle(const PdfRechteck& box) const {
    const Zeile& z = _z.zeilen.back();
    const PdfRechteck innen = box.erweitert(1);
    // A box of the same height that holds the whole line and ends about where this one begins.
    // With a line from 100 to 180 and this box at 200, one from 98 to 201 counts.
    const auto eigene = [&](const PdfRechteck& b) {
      return std::fabs(b.unten - box.unten) < 0.5 && std::fabs(b.oben - box.oben) < 0.5 && b.links < z.links + 1 &&
             b.rechts > z.rechts - 1 && b.rechts < box.links + 2;
    };
    if (std::ranges::any_of(_kaesten, [&](const auto& k) { return eigene(k.second); })) return true;
    // The union stays the same only when the text lies wholly inside the slightly widened box.
    return std::ranges::any_of(_s.strom->objekte, [&](const Malobjekt& o) {
      return o.art == Malart::text && !o.glyphen.empty() && innen.vereint(_system.hin.rahmen(o.grenzen)) == innen;
    });
  }

  // Boxes that stand in the line like a word, with no letters on them. The rule beside a cell is none.
  void balken(const Textstueck& erstes, size_t anfang) {
    constexpr double NIEDRIGSTE = 0.5, HOECHSTE = 2;  // font sizes
    const Malobjekt& o = _s.strom->objekte[size_t(erstes.index)];
    // The length of one TJ unit, a thousandth of the font size, in points.
    const double em = erstes.groesse, tausendstel = std::hypot(o.zeile.a, o.zeile.b) * o.grad / 1000;
    const Zeile& z = _z.zeilen.back();
    const size_t ende = _z.glyphen.size();
    for (const auto& [index, box] : _kaesten) {
      // The box must cross this height, about the middle of small letters; one that lies wholly
      // above or below it belongs to no word here.
      const double y = z.grundlinie + 0.3 * em;
      if (box.unten > y || box.oben < y || box.hoehe() < NIEDRIGSTE * em || box.hoehe() > HOECHSTE * em) continue;
      if (box.breite() < mass::DUENN || box.links < z.links || box.links > z.rechts + em) continue;
      const bool leer =
          std::none_of(_z.glyphen.begin() + long(anfang), _z.glyphen.begin() + long(ende), [&](const Absatzglyphe& g) {
            const double mitte = g.x + g.breite / 2;
            return g.zeichen > 0 && mitte > box.links && mitte < box.rechts;
          });
      if (!leer || istZelle(box)) continue;
      // TJ numbers move back when positive, hence the minus: a box 12 points wide, at 0.01 points
      // a unit, gives -1200.
      _z.glyphen.push_back({.quelle = &erstes,
                            .weiter = -box.breite() / tausendstel,
                            .x = box.links,
                            .breite = box.breite(),
                            .zeile = _zeile,
                            .balken = index});
    }
  }

  // An accent as wide as its letter begins where that does, and is set before it.
  int naechste(size_t von, size_t bis, double x, bool akzente) const {
    // With accents, a later glyph wins a near tie: accent at distance 0, letter at 0.004, and the
    // letter is taken. Without them the first of equals stays.
    const double gleich = akzente ? 0.01 : 0;
    int beste = -1;
    double weg = 0;
    for (size_t i = von; i < bis; ++i) {
      const double d = std::fabs(_z.glyphen[i].x - x);
      if (beste >= 0 && d >= weg + gleich) continue;
      beste = int(i);
      weg = d;
    }
    // Farther than half a font size is no match, and neither is an empty range.
    return beste >= 0 && weg < 0.5 * _z.glyphen[size_t(beste)].quelle->groesse ? beste : -1;
  }

  const InhaltSchrift* schrift(const Absatzglyphe& g) const {
    return _s.strom->objekte[size_t(g.quelle->index)].schrift.get();
  }

  bool istLeere(const Absatzglyphe& g) {
    // Codes met as blanks in any line come first, then the one that the font's table gives for a
    // blank.
    if (_leere.contains({schrift(g), g.code})) return true;
    const std::map<char32_t, std::string>& codes = _tafeln.tafel(*g.quelle).codes;
    const auto leer = codes.find(U' ');
    return leer != codes.end() && leer->second == g.code;
  }

  // Blanks go: they are set anew. Of several PDFium tells only the first, and none that a justified line has moved.
  void anhaengen(size_t anfang, size_t ende) {
    for (size_t i = anfang; i < ende; ++i) {
      // Shadows are left out, as they are already linked to the letter above them.
      if (_z.glyphen[i].zeichen > 0 || _z.glyphen[i].ueber || _z.glyphen[i].quelle->leer() || istLeere(_z.glyphen[i]))
        continue;
      int traeger = -1, erster = -1, darunter = -1;  // the last: an accent can begin before its letter
      const double mitte = _z.glyphen[i].x + _z.glyphen[i].breite / 2;
      for (size_t k = anfang; k < ende; ++k) {
        const Absatzglyphe& g = _z.glyphen[k];
        if (g.zeichen == 0) continue;
        if (g.x < mitte && mitte < g.x + g.breite) darunter = int(k);
        if (erster < 0 || g.x < _z.glyphen[size_t(erster)].x) erster = int(k);
        if (g.x <= _z.glyphen[i].x + 0.01 && (traeger < 0 || g.x > _z.glyphen[size_t(traeger)].x)) traeger = int(k);
      }
      // The letter below the sign's middle goes first, then the last one that begins no later,
      // then the leftmost. An accent from 105 to 109 belongs to the letter from 106 to 112, though
      // the one at 100 begins before it.
      if (darunter >= 0) traeger = darunter;
      if (traeger < 0) traeger = erster;
      if (traeger >= 0) _z.glyphen[size_t(traeger)].anhang.push_back(int(i));
    }
  }

  void masse(size_t anfang) {
    Zeile& z = _z.zeilen.back();
    for (size_t i = anfang; i < _z.glyphen.size(); ++i) {
      const Absatzglyphe& g = _z.glyphen[i];
      if (g.zeichen == 0) continue;
      z.links = std::min(z.links, g.x);
      z.rechts = std::max(z.rechts, g.x + g.breite);
    }
  }

  Absatzglyphen& _z;
  const Zeilensystem& _system;
  const Inhaltsseite& _s;
  const Objekttexte& _texte;
  Codetafeln& _tafeln;
  int _zeile = 0;
  std::set<std::pair<const InhaltSchrift*, std::string>> _leere{};  // the codes of blanks
  std::vector<std::pair<int, PdfRechteck>> _kaesten{};              // drawn boxes of the page
  std::vector<size_t> _anfaenge{};                                  // of the lines, among the glyphs
};

std::optional<Absatzglyphen> Absatzglyphen::lesen(const std::vector<Absatzzeile>& zeilen, const Zeilensystem& system,
                                                  const Zeilenkarte& karte, size_t textlaenge,
                                                  const Inhaltsseite& seite, const Objekttexte& texte,
                                                  Codetafeln& tafeln) {
  Absatzglyphen aus;
  Leser leser(aus, system, seite, texte, tafeln);
  std::vector<std::vector<int>> glyphen;
  for (size_t i = 0; i < zeilen.size(); ++i) {
    auto zeile = leser.zeile(zeilen[i], int(i));
    if (!zeile || zeile->empty()) return {};
    // The text lacks this hyphen, but the page shows it as the last glyph of the line that was
    // just read.
    if (karte.getrennt(i)) aus.zeilen.back().trennstrich = zeile->back();
    glyphen.push_back(std::move(*zeile));
  }
  leser.anhaengen();
  aus.vonZeichen.assign(textlaenge, -1);
  for (size_t i = 0; i < textlaenge; ++i) {
    const Zeilenkarte::Ort& ort = karte.ort(i);
    if (ort.zeile < 0) continue;
    const std::vector<int>& z = glyphen[size_t(ort.zeile)];
    // The map and the page disagree about the number of letters: no result is better than
    // characters tied to wrong glyphs.
    if (size_t(ort.zeichen) >= z.size()) return {};
    aus.vonZeichen[i] = z[size_t(ort.zeichen)];
  }
  return aus;
}

bool istLetter(const std::u32string& zeichen) { return !zeichen.empty() && u_isalnum(UChar32(zeichen[0])); }

double sperrungOhneBeispiel(double zeichenabstand, double groesse) {
  // At size 10 a spacing of 0.8 is kept, while 1.5 counts as none.
  return std::fabs(zeichenabstand) < 0.1 * groesse ? zeichenabstand : 0;
}

std::optional<double> mittlereLuecke(std::vector<double> luecken) {
  if (luecken.empty()) return {};
  // Of an even number the upper one: 1, 2, 3, 4 give 3. The list is a copy, since the search
  // reorders it.
  const auto mitte = luecken.begin() + long(luecken.size() / 2);
  std::ranges::nth_element(luecken, mitte);
  return *mitte;
}

bool istGestreckt(double luecke, char32_t davor, double andere) {
  constexpr double LEERZEICHEN = 0.333, SATZENDE = 0.111;  // what is not stretched
  const bool ende = std::u32string_view(U".!?:").find(davor) != std::u32string_view::npos;
  // With other gaps of 0.4, one behind a full stop may reach 0.4 + 0.111 + 2 * 0.067 = 0.645;
  // behind a letter the limit stays 0.4, each plus the tolerance.
  const double weiteste = ende ? andere + SATZENDE + 2 * std::max(0.0, andere - LEERZEICHEN) : andere;
  return luecke > andere - mass::KANTE && luecke < weiteste + mass::KANTE;
}

}  // namespace ostrel
