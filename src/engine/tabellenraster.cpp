#include "engine/tabellenraster.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <map>
#include <numeric>
#include <optional>
#include <ranges>
#include <set>
#include <tuple>
#include <unordered_set>

#include "data/modell/text/trennstriche.h"
#include "engine/dateitabellen.h"
#include "engine/tabellenreihen.h"
#include "engine/zeilenmasse.h"
#include "engine/zellenfolge.h"
#include "grund/betrag.h"
#include "grund/leserichtung.h"
#include "grund/lesetext.h"
#include "grund/muster.h"
#include "grund/text.h"
#include "grund/trennstrich.h"

namespace ostrel {
namespace {

struct Fuge {  // between two words that may be cells
  size_t ort = 0;
  double ende = 0, anfang = 0;   // of the words beside it
  double gewicht = 0;            // how much it tells where others stand above and below it
  bool sicher = false;           // in a table it parts two cells, whatever stands around it
  bool buendig = false;          // what follows it begins or ends where others do
  std::optional<double> zahl{};  // where the number behind it ends
  bool nachStrich = false;       // a dash stands alone before it: the sign of what follows, or an empty cell
  bool vorzeichen = false;       // … with a single blank, as in "- 86,14"
  bool vorStrich = false;        // … behind it and an amount: its sign, or an empty cell
  double spiel = 0;              // how far beside it a column may end: no blank stands there
  bool enthaelt(double x) const { return ende < x && x < anfang; }
  bool nahe(double x) const { return ende - spiel < x && x < anfang + spiel; }
};

struct Rasterzeile {
  size_t von = 0, bis = 0;
  double links = 0, rechts = 0;
  double groesse = 0;            // of the font
  std::optional<double> zahl{};  // where the one ends that it begins with
  double hoehe = 0;              // of its baseline
  bool werte = false;            // it has some; headings have none
  bool angekreuzt = false;       // it belongs to a table whose headings tell the columns
  std::vector<Fuge> fugen{};
  std::vector<std::pair<double, double>> raender{};  // white that runs down between short values here
};

struct Streifen {  // of white, from the first to the last line that shows it
  double x = 0;
  size_t von = 0, bis = 0;
};

struct Tabelle {
  size_t von = 0, bis = 0;  // lines; `bis` is one of them
  std::vector<double> grenzen{};
  std::vector<std::pair<double, double>> spalten{};  // from where to where their cells reach
  std::vector<double> anfaenge{};                    // of their narrowest number, or of their texts
  bool angekreuzt = false;                           // its headings tell the columns
};

struct Stueck {    // of a line, between two cuts
  size_t ort = 0;  // the cut before it, or the line's first letter
  double links = 0, rechts = 0;
  bool zahl = false;  // with its currency or unit
};

bool istZiffer(char16_t c) { return c >= u'0' && c <= u'9'; }

// With cents: two of them are never one number. "31.12." is a day.
bool istBetrag(std::u16string_view wort) {
  constexpr size_t CENT = 2;
  if (wort.ends_with(u'.')) return false;
  while (!wort.empty() && !istZiffer(wort.back())) wort.remove_suffix(1);
  return istZahl(wort) && wort.size() > CENT + 1 && istZiffer(wort[wort.size() - CENT]) &&
         (wort[wort.size() - CENT - 1] == u',' || wort[wort.size() - CENT - 1] == u'.');
}

// Behind an amount it says whether that is less than nothing.
bool istSeite(std::u16string_view wort) {
  constexpr std::array<std::u16string_view, 8> SEITEN{u"CR", u"DR", u"Cr", u"Dr", u"S", u"H", u"-", u"+"};
  return std::ranges::find(SEITEN, wort) != SEITEN.end();
}

// "CHF", "-EUR", "€" before an amount.
bool istWaehrung(std::u16string_view wort) {
  constexpr size_t LAENGSTE = 4;
  return !wort.empty() && wort.size() <= LAENGSTE && !istZiffer(wort.back()) &&
         std::ranges::none_of(wort, [](char16_t c) { return u_islower(c) || istZiffer(c); }) &&
         (u_isupper(wort.back()) || u_charType(wort.back()) == U_CURRENCY_SYMBOL);
}

// "EUR", "%" behind an amount.
bool istEinheit(std::u16string_view wort) {
  constexpr size_t LAENGSTE = 4;
  const auto betrag = wort.size() <= LAENGSTE ? betragLesen("1,00 " + zuUtf8(wort)) : std::nullopt;
  return betrag && !betrag->einheit.empty();
}

// Those that lead to the number of a page.
bool istLeitpunkt(std::u16string_view wort) {
  return std::ranges::all_of(wort, [](char16_t c) { return c == u'.' || c == u'_' || c == u'·' || c == u'…'; });
}

// "•", "1.", "2.1", "a)" before the text of a list.
bool istListenmarke(std::u16string_view wort) {
  constexpr size_t LAENGSTE = 4;
  constexpr std::u16string_view ENDEN = u".)•·-–*▪◦○●➢✓✔";
  const bool nummer = std::ranges::all_of(wort, [](char16_t c) { return istZiffer(c) || c == u'.'; }) &&
                      (wort.size() < 3 || wort.find(u'.') != wort.npos);
  return !wort.empty() && wort.size() <= LAENGSTE && (nummer || ENDEN.find(wort.back()) != ENDEN.npos);
}

constexpr double GENAU = 0.02;  // font sizes, of a gap between words

// Most gaps of a table are those between its cells: words tell whether the file has blanks of its own.
bool leerzeichenInTexten(const PdfPageText& text) {
  constexpr float WEIT = 0.6F;  // font sizes; no gap between words
  size_t eigene = 0, andere = 0;
  for (size_t i = 1; i + 1 < text.fullText.size(); ++i)
    if (text.fullText[i] == u' ' && u_isalpha(text.fullText[i - 1]) && u_isalpha(text.fullText[i + 1]) &&
        (text.angaben.empty() || text.angaben[i].luecke < WEIT))
      ++(text.tinte[i].leer() ? andere : eigene);
  return schreibtLeerzeichen(text) || eigene > andere;
}

// How wide the file's own blanks are, in font sizes; 0: they differ.
double leerweite(const PdfPageText& text) {
  constexpr size_t GENUG = 3;
  std::vector<float> eigene;
  for (const Zeichenangabe& a : text.angaben)
    if (a.luecke < 0) eigene.push_back(-a.luecke);
  if (eigene.size() < GENUG) return 0;
  std::ranges::sort(eigene);
  const double mitte = eigene[eigene.size() / 2];
  const auto gleiche = std::ranges::count_if(eigene, [&](float l) { return std::fabs(l - mitte) < GENAU; });
  return 3 * size_t(gleiche) > 2 * eigene.size() ? mitte : 0;
}

// The gaps of files that write hardly any blanks.
struct Wortluecken {
  double weite = 0;                      // between words, in font sizes; 0: such files part only cells by them
  std::unordered_set<size_t> spalten{};  // where columns meet, however closely: numbers and the names behind them

  explicit Wortluecken(const PdfPageText& text) {
    constexpr long SELTEN = 10;  // one in so many
    const auto eigene = std::ranges::count_if(text.angaben, [](const Zeichenangabe&a) { return a.luecke < 0; }),
               andere = std::ranges::count_if(text.angaben, [](const Zeichenangabe&a) { return a.luecke > 0; });
    if (text.angaben.empty() || leerzeichenInTexten(text) || SELTEN * eigene > andere) return;
    const std::vector<size_t> enge = engeLuecken(text);
    spaltenFinden(text, enge);
    std::vector<float> luecken;
    for (const size_t i : enge)
      if (!spalten.contains(i)) luecken.push_back(text.angaben[i].luecke);
    if (luecken.size() < GENUG) return;
    std::ranges::sort(luecken);
    const double mitte = luecken[luecken.size() / 2];
    const auto gleiche = [&](double genau) {
      return size_t(std::ranges::count_if(luecken, [&](float l) { return std::fabs(l - mitte) < genau; }));
    };
    const size_t n = luecken.size();
    if (3 * gleiche(GENAU) > 2 * n || (2 * gleiche(GENAU) > n && gleiche(FETT) == n)) weite = mitte;
  }

 private:
  static constexpr size_t GENUG = 3;
  static constexpr double FETT = 0.055;  // font sizes by which the gaps of bold headings are wider

  static std::vector<size_t> engeLuecken(const PdfPageText& text) {
    constexpr float WEITESTE = 0.5;
    const auto allein = [&t = text.fullText](size_t i) {  // a mark in its cell, as in seating plans
      return (i == 0 || u_isUWhiteSpace(t[i - 1])) && (i + 1 == t.size() || u_isUWhiteSpace(t[i + 1]));
    };
    std::vector<size_t> aus;
    for (size_t i = 1; i + 1 < text.angaben.size(); ++i)
      if (const float l = text.angaben[i].luecke;
          l > 0 && l < WEITESTE && (u_isalpha(text.fullText[i - 1]) || u_isalpha(text.fullText[i + 1])) &&
          !(allein(i - 1) && allein(i + 1)))
        aus.push_back(i);
    return aus;
  }

  // Many rows have their gap at one place, behind different words.
  void spaltenFinden(const PdfPageText& text, const std::vector<size_t>& enge) {
    constexpr double GLEICH = 3;  // points
    constexpr size_t SELTEN = 5;  // one row in so many
    struct Ort {
      std::vector<size_t> luecken{};
      std::set<std::u16string_view> davor{}, danach{};
      size_t betraege = 0;  // with decimals, before no unit: hours are often the same
    };
    std::map<long, Ort> orte;
    for (const size_t i : enge) {
      const PdfTextDirection richtung = text.getFragmentForTextIndex(int(i + 1))->direction;
      Ort& ort = orte[std::lround(gelesen(text.tinte[i + 1], richtung).links / GLEICH)];
      const size_t wort = text.fullText.find_last_of(u" \n", i - 1) + 1;
      ort.luecken.push_back(i);
      const std::u16string_view ganz = text.fullText, davor = ganz.substr(wort, i - wort),
                                danach = ganz.substr(i + 1, ganz.find_first_of(u" \n", i + 1) - i - 1);
      ort.davor.insert(davor);
      ort.danach.insert(danach);
      ort.betraege += davor.find_first_of(u",.") != davor.npos && istBetrag(davor) && !istEinheit(danach);
    }
    const auto reihen = size_t(std::ranges::count(text.fullText, u'\n')) + 1;
    for (const auto& [_, ort] : orte)
      if (std::max(ort.davor.size(), ort.danach.size() > 1 ? ort.betraege : 0) > std::max(GENUG, reihen / SELTEN))
        spalten.insert(ort.luecken.begin(), ort.luecken.end());
  }
};

// The lines of a page that run as most of it does, in one system of coordinates: from left to right, as one reads.
class Zeilenlagen {
 public:
  explicit Zeilenlagen(const PdfPageText& text)
      : _text(text),
        _leerzeichen(leerzeichenInTexten(text)),
        _gruppiert(gruppiert()),
        _luecken(text),
        _wortluecke(_luecken.weite),
        _leerweite(leerweite(text)),
        _einzelneWorte(einzelneWorte()) {}

  std::vector<Rasterzeile> zeilen() {
    std::array<size_t, 5> gezaehlt{};
    long rueckwaerts = 0;
    std::vector<Rasterzeile> alle;
    const std::u16string& t = _text.fullText;
    for (size_t von = 0, bis = 0; von < t.size(); von = bis + 1) {
      bis = std::min(t.find_first_of(std::u16string{u'\n', TRENNMARKE}, von), t.size());
      const size_t ende = bis + (bis < t.size() && t[bis] == TRENNMARKE);
      if (ende == von) continue;
      alle.push_back({von, ende});
      gezaehlt.at(size_t(richtung(von))) += ende - von;
      if (richtung(von) == PdfTextDirection::ltr)
        rueckwaerts +=
            _text.tinte[ende - 1].mitte().x < _text.tinte[von].mitte().x ? long(ende - von) : long(von - ende);
    }
    _richtung = PdfTextDirection(std::ranges::max_element(gezaehlt) - gezaehlt.begin());
    _gespiegelt = _richtung == PdfTextDirection::ltr && rueckwaerts > 0;
    _mitLuecken = schreibtLuecken();
    std::erase_if(alle, [&](const Rasterzeile& z) { return richtung(z.von) != _richtung; });
    schritteMessen(alle);
    neigungMessen(alle);
    for (size_t i = 0; i < alle.size(); ++i) messen(alle[i], _schritte[i]);
    for (size_t i = 1; i < alle.size(); ++i)
      if (istMinus(std::u16string_view(t).substr(alle[i].von, alle[i].bis - alle[i].von))) {
        constexpr double STRICH = 0.25;  // font sizes above the baseline
        alle[i].groesse = alle[i - 1].groesse;
        alle[i].hoehe -= STRICH * alle[i].groesse;
      }
    std::erase_if(alle, [](const Rasterzeile& z) { return !(z.rechts > z.links) || !(z.groesse > 0); });
    durchgehendesTrennen(alle);
    for (size_t i = 0; i < alle.size(); ++i)
      if (istListeneintrag(alle, i)) alle[i].fugen.clear();
    return alle;
  }

 private:
  // Words from the right stand in lines that run to the left or to the right.
  PdfTextDirection richtung(size_t i) const {
    const PdfTextDirection r = _text.getFragmentForTextIndex(int(i))->direction;
    return r == PdfTextDirection::rtl || r == PdfTextDirection::unknown ? PdfTextDirection::ltr : r;
  }

  PdfRechteck lage(size_t i) const {
    const PdfRechteck r = gelesen(_text.tinte[i], _richtung);
    return _gespiegelt ? PdfRechteck{-r.rechts, r.unten, -r.links, r.oben} : r;
  }

  // Short lines do not tell their font, but those around them do.
  void schritteMessen(const std::vector<Rasterzeile>& zeilen) {
    constexpr size_t LANG = 12;
    std::vector<double> schritte;
    size_t lange = 0;
    for (const Rasterzeile& z : zeilen) {
      _schritte.push_back(gleicherSchritt(_text, z.von, z.bis));
      if (z.bis - z.von < LANG) continue;
      ++lange;
      if (_schritte.back() > 0) schritte.push_back(_schritte.back());
    }
    if (schritte.empty()) return;
    std::ranges::nth_element(schritte, schritte.begin() + long(schritte.size() / 2));
    const double mitte = schritte[schritte.size() / 2];
    const auto gleiche = std::ranges::count_if(schritte, [&](double s) { return std::fabs(s - mitte) < 0.02 * mitte; });
    if (10 * size_t(gleiche) < 4 * lange)
      _schritte.assign(zeilen.size(), 0);
    else
      std::ranges::replace(_schritte, 0.0, mitte);
  }

  // On a scan that lies askew, the end of a row stands higher than the beginning of the one above.
  void neigungMessen(const std::vector<Rasterzeile>& zeilen) {
    constexpr size_t LANG = 20, GENUG = 3;
    constexpr double GERADE = 0.003, SCHRAEG = 0.1;
    std::vector<double> neigungen;
    for (const Rasterzeile& z : zeilen) {
      if (z.bis - z.von < LANG) continue;
      double n = 0, x = 0, y = 0, xx = 0, xy = 0;
      for (size_t i = z.von; i < z.bis; ++i) {
        if (!hochGeschrieben(_text.fullText[i])) continue;
        const PdfRechteck r = lage(i);
        ++n, x += r.links, y += r.unten, xx += r.links * r.links, xy += r.links * r.unten;
      }
      if (const double breite = n * xx - x * x; n > GENUG && breite > 0) neigungen.push_back((n * xy - x * y) / breite);
    }
    if (neigungen.size() < GENUG) return;
    std::ranges::nth_element(neigungen, neigungen.begin() + long(neigungen.size() / 2));
    const double mitte = neigungen[neigungen.size() / 2];
    if (std::fabs(mitte) > GERADE && std::fabs(mitte) < SCHRAEG) _neigung = mitte;
  }

  void messen(Rasterzeile& z, double schritt) {
    double hoch = 0, hoechstes = 0;
    std::vector<double> unten;
    z.links = std::numeric_limits<double>::max();
    z.rechts = -z.links;
    for (size_t i = z.von; i < z.bis; ++i) {
      if (_text.fullText[i] == u' ') continue;
      const PdfRechteck r = lage(i);
      unten.push_back(standhoehe(_text.fullText[i], r) - _neigung * r.links);
      z.links = std::min(z.links, r.links);
      z.rechts = std::max(z.rechts, r.rechts);
      hoechstes = std::max(hoechstes, r.hoehe());
      if (hochGeschrieben(_text.fullText[i])) hoch = std::max(hoch, r.hoehe());
    }
    z.groesse = (hoch > 0 ? hoch : hoechstes) / VERSAL;
    if (unten.empty()) return;
    std::ranges::nth_element(unten, unten.begin() + long(unten.size() / 2));
    z.hoehe = unten[unten.size() / 2];
    if (!istOrdnungszahl(z.von, z.groesse)) z.zahl = zahlAb(z.von);
    const std::u16string_view zeile = std::u16string_view(_text.fullText).substr(z.von, z.bis - z.von);
    const bool vonRechts = std::ranges::any_of(zeile, buchstabeVonRechts);
    // Where two directions meet, what follows stands anywhere.
    if (gesperrt(z) ||
        (vonRechts && std::ranges::any_of(zeile, [](char16_t c) { return u_isalpha(c) && !buchstabeVonRechts(c); })))
      return;
    long ohneLeerzeichen = 0;  // more gaps than with one: that is no running text, which may have a few
    for (size_t i = z.von + 1; i + 1 < z.bis; ++i)
      if (_text.fullText[i] == u' ') ohneLeerzeichen += _text.tinte[i].leer() ? 1 : -1;
    for (size_t i = z.von + 1; i + 1 < z.bis; ++i)
      if (_text.fullText[i] == u' ') fuge(z, i, schritt, ohneLeerzeichen > 0 ? 0.2 : 0.45);
  }

  // A list has nothing but its marks and its texts: no value stands beside them. A dash before an amount alone is an
  // empty cell.
  bool istListeneintrag(const std::vector<Rasterzeile>& alle, size_t zeile) const {
    constexpr size_t NAH = 12;    // lines
    constexpr double GLEICH = 1;  // points
    const Rasterzeile& z = alle[zeile];
    if (z.fugen.size() != 1 || z.fugen[0].anfang - z.fugen[0].ende > 2.5 * z.groesse) return false;
    const std::u16string_view text = std::u16string_view(_text.fullText).substr(z.von, z.bis - z.von);
    const size_t luecke = z.fugen[0].ort - z.von;
    if (!istListenmarke(text.substr(0, luecke)) || istBetrag(text.substr(luecke + 1))) return false;
    const auto hatWert = [](const Rasterzeile& r) {
      return std::ranges::any_of(r.fugen, [](const Fuge& f) { return f.zahl.has_value(); });
    };
    for (size_t i = zeile + 1; i < std::min(alle.size(), zeile + NAH); ++i)
      if (std::fabs(alle[i].hoehe - z.hoehe) < GLEICH && alle[i].links > z.rechts && hatWert(alle[i])) return false;
    return true;
  }

  // No gap between two cells. Files may have no blank anywhere: then only those between words are known. No cell ends
  // with a comma.
  bool istWortende(size_t i) const {
    const char16_t davor = _text.fullText[i - 1];
    return !_text.tinte[i].leer() ||
           (istLeerzeichen(i) && (u_isalpha(davor) || davor == u',') && u_isalpha(_text.fullText[i + 1]));
  }

  struct Luecke {
    size_t zeile = 0, ort = 0;
    double ende = 0, anfang = 0;  // of the words beside it
    bool leerzeichen = false;     // the file has a blank there
    bool imWert = false;          // told once: many rows ask for it
  };

  struct Rand {  // of a column
    std::vector<Luecke> luecken{};
    double von = 0, bis = 0;
  };

  // White that runs down through all rows between short values parts them, however narrow it is: tight tables that were
  // printed once more have nothing else, and leave no more than a blank between two numbers.
  void durchgehendesTrennen(std::vector<Rasterzeile>& alle) const {
    std::vector<std::vector<Luecke>> luecken(alle.size());
    for (size_t z = 0; z < alle.size(); ++z)
      for (size_t i = alle[z].von + 1; i + 1 < alle[z].bis; ++i)
        if (_text.fullText[i] == u' ') {
          const bool leerzeichen = istWortende(i);
          luecken[z].push_back(
              {z, i, lage(i - 1).rechts, lage(i + 1).links, leerzeichen, !leerzeichen && stehtImWert(i)});
        }
    std::vector<size_t> vonOben(alle.size());
    std::iota(vonOben.begin(), vonOben.end(), 0);
    std::ranges::stable_sort(vonOben, std::greater(), [&](size_t z) { return alle[z].hoehe; });
    std::unordered_set<size_t> getrennt;
    for (const std::vector<Luecke>& zeile : luecken)
      for (const Luecke& l : zeile) {
        if (l.leerzeichen || getrennt.contains(l.ort)) continue;
        const Rand rand = randAb(l, alle, vonOben, luecken);
        const auto neue =
            std::ranges::count_if(rand.luecken, [&](const Luecke& s) { return !getrennt.contains(s.ort); });
        if (neue < 2 || !trenntWerte(rand.luecken)) continue;  // or it parts nothing but the words of a heading
        for (const Luecke& s : rand.luecken) {
          if (getrennt.insert(s.ort).second) trennen(alle[s.zeile], s);
          alle[s.zeile].raender.emplace_back(rand.von, rand.bis);
        }
      }
  }

  // The gaps above and below this one that leave room for one border; lines that end before it, or begin behind it,
  // too.
  static Rand randAb(const Luecke& l, const std::vector<Rasterzeile>& alle, const std::vector<size_t>& vonOben,
                     const std::vector<std::vector<Luecke>>& luecken) {
    constexpr double SCHMAL = 0.04, WEIT = 4;  // font sizes
    Rand aus{{l}, l.ende, l.anfang};
    auto& [_, von, bis] = aus;
    const auto ort = std::ranges::find(vonOben, l.zeile) - vonOben.begin();
    for (const long schritt : {-1, 1}) {
      double davor = alle[l.zeile].hoehe;
      for (long i = ort + schritt; i >= 0 && i < std::ssize(vonOben); i += schritt) {
        const size_t z = vonOben[size_t(i)];
        const Rasterzeile& hier = alle[z];
        if (hier.rechts < bis || hier.links > von) continue;
        if (std::fabs(davor - hier.hoehe) > WEIT * hier.groesse) break;
        davor = hier.hoehe;
        const auto gemeinsam = [&](const Luecke& a) { return std::min(bis, a.anfang) - std::max(von, a.ende); };
        const auto da = std::ranges::max_element(luecken[z], {}, gemeinsam);
        if (da == luecken[z].end() || da->leerzeichen || gemeinsam(*da) < SCHMAL * hier.groesse) break;
        von = std::max(von, da->ende), bis = std::min(bis, da->anfang);
        aus.luecken.push_back(*da);
      }
    }
    return aus;
  }

  // Between a number and its unit or its other digits, or beside the dots that lead to it.
  bool stehtImWert(size_t luecke) const {
    const std::u16string& t = _text.fullText;
    const std::u16string_view a = wortAb(t.find_last_of(u" \n", luecke - 1) + 1), b = wortAb(luecke + 1);
    return (istZiffer(t[luecke + 1]) && eineZahl(luecke)) || (istZahl(a) && (istSeite(b) || istEinheit(b))) ||
           (istEinheit(a) && istZahl(b)) || istLeitpunkt(a) || istLeitpunkt(b);
  }

  // Different values on both sides, and one of them short in nearly all rows: "Room 12" and running text have none.
  bool trenntWerte(const std::vector<Luecke>& streifen) const {
    constexpr size_t GENUG = 5, KURZ = 2, SELTEN = 5;  // rows, letters, one in so many
    if (streifen.size() < GENUG) return false;
    std::set<std::u16string_view> davor, danach;
    size_t andere = 0, kurzDavor = 0, kurzDanach = 0;
    const auto kurz = [](std::u16string_view wort) {
      return wort.size() <= KURZ || std::ranges::any_of(wort, istZiffer);  // "20:00", "12a"
    };
    for (const Luecke& l : streifen) {
      const size_t wort = _text.fullText.find_last_of(u" \n", l.ort - 1) + 1;
      const std::u16string_view a = wortAb(wort), b = wortAb(l.ort + 1);
      davor.insert(a), danach.insert(b);
      kurzDavor += kurz(a), kurzDanach += kurz(b);
      andere += l.imWert;
    }
    const size_t n = streifen.size();
    return davor.size() > 1 && danach.size() > 1 && SELTEN * andere < n &&
           SELTEN * (n - std::max(kurzDavor, kurzDanach)) <= n;
  }

  void trennen(Rasterzeile& z, const Luecke& l) const {
    auto f = std::ranges::lower_bound(z.fugen, l.ort, {}, &Fuge::ort);
    if (f == z.fugen.end() || f->ort != l.ort) {
      f = z.fugen.insert(f, {.ort = l.ort, .ende = l.ende, .anfang = l.anfang});
      if (!istOrdnungszahl(l.ort + 1, z.groesse)) f->zahl = zahlAb(l.ort + 1);
    }
    f->gewicht = std::max(f->gewicht, 1.0);
    f->sicher = true;
  }

  // A line of text that was stretched to the width of its column.
  bool gesperrt(const Rasterzeile& z) const {
    constexpr size_t VIELE = 5;  // gaps: no row of cells is so even
    double eng = std::numeric_limits<double>::max(), weit = 0;
    size_t luecken = 0, zahlen = 0, unklare = 0;
    if (gleicheLuecken(z, VIELE)) return true;
    for (size_t i = z.von + 1; i + 1 < z.bis; ++i)
      if (_text.fullText[i] == u' ') {
        const double hier = lage(i + 1).links - lage(i - 1).rechts;
        const bool zahl = istZahl(wortAb(i + 1)),  // text recognition tells no blank's own width
            unklar = _text.tinte[i].leer() || (zahl && !gedehnt(_text, i, hier, z.groesse));
        if (unklar && hier < z.groesse) return false;
        eng = std::min(eng, hier), weit = std::max(weit, hier);
        ++luecken;
        zahlen += zahl;
        unklare += unklar;
      }
    return luecken > 1 && (unklare == 0 || luecken >= VIELE) && 2 * zahlen <= luecken && weit - eng < 0.25 * z.groesse;
  }

  // The same, hardly stretched, between words that files write without blanks: however narrow, between cells the gaps
  // differ as their words do. In narrow columns lines side by side make rows.
  // A thin blank, as in "§ 5", may stand among them, and the sign of a list before them.
  bool gleicheLuecken(const Rasterzeile& z, size_t genug) const {
    constexpr float WEITESTE = 0.6F;  // font sizes
    constexpr double KUERZESTE = 25;  // font sizes
    constexpr long SELTEN = 5;        // one in so many
    if (z.rechts - z.links < KUERZESTE * z.groesse) return false;
    std::vector<float> luecken;
    std::set<std::u16string_view> worte;
    for (size_t i = z.von + 1; i + 1 < z.bis; ++i) {
      if (_text.fullText[i] != u' ') continue;
      const float luecke = _text.angaben.empty() ? 0 : _text.angaben[i].luecke;
      if (luecke <= 0 || luecke > WEITESTE) return false;
      const bool nachMarke = luecken.empty() && worte.empty() && istListenmarke(wortAb(z.von));
      if (!nachMarke) luecken.push_back(luecke);
      if (u_isalpha(_text.fullText[i + 1])) worte.insert(wortAb(i + 1));
    }
    if (worte.size() < genug || luecken.empty()) return false;
    const float weit = std::ranges::max(luecken);
    return SELTEN * std::ranges::count_if(luecken, [&](float l) { return weit - l > GENAU; }) < std::ssize(luecken);
  }

  std::u16string_view wortAb(size_t i) const {
    const std::u16string_view t = _text.fullText;
    return t.substr(i, std::min(t.find_first_of(std::u16string{u' ', u'\n', TRENNMARKE}, i), t.size()) - i);
  }

  // Where the number ends that begins here, maybe with its currency.
  std::optional<double> zahlAb(size_t i) const {
    std::u16string_view wort = wortAb(i);
    if (istWaehrung(wort) && i + wort.size() + 1 < _text.fullText.size()) {
      wort = wortAb(i += wort.size() + 1);
      if (!betragLesen(zuUtf8(wort))) return {};  // "VAT 03/2026"
    }
    if (!istZahl(wort)) return {};
    size_t bis = i + wort.size();
    while (bis + 1 < _text.fullText.size() && _text.fullText[bis] == u' ' && istLeerzeichen(bis)) {  // "1 234,50"
      const size_t danach = bis + 1 + wortAb(bis + 1).size();
      if (!betragLesen(zuUtf8(std::u16string_view(_text.fullText).substr(i, danach - i)))) break;
      bis = danach;
    }
    return lage(bis - 1).rechts;
  }

  // "1. Person", "2. Halbjahr" are headings, no values.
  bool istOrdnungszahl(size_t i, double groesse) const {
    constexpr double BLANK = 0.6;  // font sizes, with the white beside the letters
    const std::u16string_view wort = wortAb(i);
    const size_t ende = i + wort.size();
    return wort.size() > 1 && wort.ends_with(u'.') && std::ranges::all_of(wort.substr(0, wort.size() - 1), istZiffer) &&
           ende + 1 < _text.fullText.size() && _text.fullText[ende] == u' ' && u_isupper(_text.fullText[ende + 1]) &&
           lage(ende + 1).links - lage(ende - 1).rechts < BLANK * groesse;
  }

  // No gap between two cells.
  bool istLeerzeichen(size_t i) const {
    return !_text.tinte[i].leer() || (_wortluecke > 0 && std::fabs(_text.angaben[i].luecke - _wortluecke) < GENAU);
  }

  // "12,50 EUR", "1 234,50": where a blank may part columns, these stay together.
  bool eineZahl(size_t luecke) const {
    constexpr size_t EINHEIT = 3, GRUPPE = 3;
    const std::u16string_view t = _text.fullText;
    const size_t anfang = t.find_last_of(u" \n", luecke - 1) + 1;
    const size_t bis = std::min(t.find_first_of(u" \n", luecke + 1), t.size());
    const std::u16string_view davor = t.substr(anfang, luecke - anfang),
                              danach = t.substr(luecke + 1, bis - luecke - 1);
    if (!istZahl(davor)) return false;
    const bool tag =
        davor.size() <= 2 && danach.size() == 3 && u_isupper(danach[0]) && u_islower(danach[1]);  // "11 May"
    if (tag) return true;
    if (std::ranges::none_of(danach, istZiffer))
      return danach.size() <= EINHEIT && std::ranges::none_of(danach, [](char16_t c) { return u_islower(c); });
    const size_t ziffern = size_t(std::ranges::find_if_not(danach, istZiffer) - danach.begin());
    const auto marken = std::ranges::count_if(danach, [](char16_t c) { return c == u'.' || c == u','; });
    return !_gruppiert && soWeitWieLeerzeichen(luecke) && ziffern == GRUPPE && marken < 2 && istZiffer(davor.back()) &&
           davor.size() <= GRUPPE + 1;
  }

  // Cells may meet as closely as groups of digits do, but hardly ever leave just the room of a blank.
  bool soWeitWieLeerzeichen(size_t i) const {
    return _leerweite == 0 || _text.angaben[i].luecke <= 0 || soWeitWieLeere(i);
  }

  // Between the words beside a blank. Justified lines stretch it within their texts, but no amount stands behind it
  // then.
  double abstand(size_t i, double groesse) const {
    const double ganz = lage(i + 1).links - lage(i - 1).rechts;
    const std::u16string_view danach = wortAb(i + 1);
    const bool wert = istBetrag(danach) || (istZahl(danach) && istZiffer(_text.fullText[i - 1]));
    return gedehnt(_text, i, ganz, groesse) && !wert ? -_text.angaben[i].luecke * groesse : ganz;
  }

  // Two amounts with nothing but the file's own blank between them are words of one text, as in a bank's purposes: no
  // columns meet like that.
  bool nurLeerzeichen(size_t i, double weit, double groesse) const {
    constexpr double RAND = 0.35;  // font sizes, of white beside a "1"
    const double eigenes = _text.angaben.empty() ? 0 : -_text.angaben[i].luecke;
    return eigenes > 0 && weit < (eigenes + RAND) * groesse;
  }

  bool soWeitWieLeere(size_t i) const {
    return _text.angaben[i].luecke > 0 && std::fabs(_text.angaben[i].luecke - _leerweite) < GENAU;
  }

  // Invoices may write their items word by word, and all else with blanks. Gaps between cells differ; those between
  // words are as wide as the blanks.
  bool einzelneWorte() const {
    constexpr size_t GENUG = 5;
    constexpr float WEITESTE = 0.5F;  // font sizes
    size_t worte = 0, alle = 0;
    for (size_t i = 1; _leerweite > 0 && i + 1 < _text.angaben.size(); ++i) {
      const float l = _text.angaben[i].luecke;
      if (_text.fullText[i] != u' ' || l <= 0 || l > WEITESTE || !u_isalpha(_text.fullText[i - 1]) ||
          !u_isalpha(_text.fullText[i + 1]))
        continue;
      ++alle;
      worte += soWeitWieLeere(i);
    }
    return worte >= GENUG && 3 * worte > 2 * alle;
  }

  // As narrow as the blank within a number.
  bool engeZiffern(size_t luecke) const {
    constexpr double BLANK = 0.6;  // font sizes, with the white beside a "1"
    const std::u16string& t = _text.fullText;
    if (!istZiffer(t[luecke - 1]) || !istZiffer(t[luecke + 1])) return false;
    const PdfRechteck a = lage(luecke - 1), b = lage(luecke + 1);
    return b.links - a.rechts < BLANK * b.hoehe() / VERSAL;
  }

  // Whether amounts are written "1 234,50" here: the cells of narrow columns meet before other digits, too.
  bool schreibtLuecken() const {
    constexpr size_t SELTEN = 5;  // one in so many
    size_t gruppen = 0, andere = 0;
    for (size_t i = 1; i + 1 < _text.fullText.size(); ++i)
      if (_text.fullText[i] == u' ' && engeZiffern(i) && istBetrag(wortAb(i + 1)) && betragLesen(zuUtf8(wortAb(i + 1))))
        ++(eineZahl(i) ? gruppen : andere);
    return gruppen > SELTEN * andere;
  }

  // The words beside a gap: where they stand there again, they tell nothing new.
  std::u16string beiderseits(size_t luecke) const {
    const std::u16string& t = _text.fullText;
    const size_t von = t.find_last_of(u" \n", luecke - 1) + 1;
    return t.substr(von, std::min(t.find_first_of(u" \n", luecke + 1), t.size()) - von);
  }

  // Whether thousands are written otherwise than with a blank.
  bool gruppiert() const {
    static const Muster muster("\\d(?:[.'’]\\d{3},|[,'’]\\d{3}\\.|\\d{3},)\\d\\d(?!\\d)|\\d{4}\\.\\d\\d(?!\\d)");
    return !_text.allMatches(muster).empty();
  }

  // "12,50", "12,50 €"
  bool endetBetrag(const Rasterzeile& z, size_t luecke) const {
    const auto anfang = [&](size_t ende) { return _text.fullText.find_last_of(u" \n", ende - 1) + 1; };
    const size_t wort = anfang(luecke);
    return istBetrag(wortAb(wort)) ||
           (wort > z.von + 1 && istEinheit(wortAb(wort)) && istBetrag(wortAb(anfang(wort - 1))));
  }

  void fuge(Rasterzeile& z, size_t i, double schritt, double sichere) {
    constexpr double NICHTS = 0.01;
    constexpr double OHNE_LEERE = 1.3;
    constexpr size_t MEISTE = 300;  // no table has as many columns
    const double luecke = _wortluecke > 0 ? std::max(0.0F, _text.angaben[i].luecke) : 0;
    if (luecke > 0 && std::fabs(luecke - _wortluecke) < GENAU) return;
    // The blanks of another font are wider or narrower.
    if (luecke > 0 && luecke < WEITER * _wortluecke && u_isalpha(_text.fullText[i - 1]) &&
        u_isalpha(_text.fullText[i + 1]))
      return;
    if (luecke == 0 && _mitLuecken && engeZiffern(i) && eineZahl(i)) return;
    const PdfRechteck a = lage(i - 1), b = lage(i + 1);
    const double weit = abstand(i, z.groesse), g = z.groesse;
    const bool eigenes = !_text.tinte[i].leer();
    const double leere = schritt > 0 ? std::round((b.mitte().x - a.mitte().x) / schritt) - 1 : 0;
    const bool eng = schritt > 0 ? leere < 2 : weit < 0.45 * g;  // as between two words
    const std::u16string_view davor = wortAb(_text.fullText.find_last_of(u" \n", i - 1) + 1), danach = wortAb(i + 1);
    if (_einzelneWorte && soWeitWieLeere(i)) return;
    Fuge f{.ort = i, .ende = a.rechts, .anfang = b.links};
    if (istZellenrand(_text.tinte[i]) && istZiffer(_text.fullText[i - 1]) && istZahl(danach) &&
        z.fugen.size() < MEISTE) {
      f.gewicht = 1.5, f.sicher = true;  // columns of numbers that touch
      z.fugen.push_back(f);
      return;
    }
    if (istSeite(danach) && istZahl(davor) && weit < 1.5 * g) {  // else an amount loses its sign
      f.gewicht = NICHTS;
      f.vorStrich = istMinus(danach) && !eng && z.fugen.size() < MEISTE;
      if (f.vorStrich) z.fugen.push_back(f);
      return;
    }
    if (istZahl(davor) && istEinheit(danach) && weit < 0.7 * g) return;
    if (schritt > 0) {
      f.gewicht = leere >= 2 ? 1 : 0.4;
      f.sicher = leere >= 3;
    } else if (luecke > 0) {
      f.gewicht = luecke > _wortluecke ? 1.5 : 1;
      f.sicher = luecke > WEITER * _wortluecke;
    } else if (eigenes) {
      f.gewicht = weit > g ? 1 : 0;
      f.sicher = weit > 1.5 * g;
    } else {
      f.gewicht = _leerzeichen && weit > g ? 1.5 : weit > g || (_leerzeichen && weit > 0.12 * g) ? 1 : 0.3;
      const bool worte = std::ranges::none_of(davor, istZiffer) && std::ranges::none_of(danach, istZiffer);
      f.sicher = weit > (!_leerzeichen ? 1.5 : worte ? 0.45 : sichere) * g;
    }
    if (_wortluecke == 0 && _luecken.spalten.contains(i)) f.gewicht = std::max(f.gewicht, 1.0), f.sicher = true;
    // The file has blanks of its own elsewhere: a wider gap without one parts two values.
    const bool ohneLeere = !eigenes && _leerweite > 0 && _text.angaben[i].luecke > OHNE_LEERE * _leerweite;
    if (ohneLeere && istZiffer(_text.fullText[i - 1]) && istZahl(davor) && istZahl(danach) && !eineZahl(i))
      f.gewicht = std::max(f.gewicht, 1.0), f.sicher = true;
    const bool einLeerzeichen = (schritt == 0 || eng) && nurLeerzeichen(i, weit, g);
    const bool neueZelle = _leerzeichen && !eigenes && weit > 0.12 * g && !eineZahl(i);  // "12,50|Miete"
    if (endetBetrag(z, i) && (neueZelle || (istBetrag(danach) && !einLeerzeichen))) f.sicher = true;
    if (istLeitpunkt(danach)) return;
    if (!(f.gewicht > 0 || f.sicher) || !(weit > 0) || z.fugen.size() == MEISTE) return;
    if (f.gewicht < 1 && eng && eineZahl(i)) return;
    if (f.gewicht < 1 && !_gelesen.insert(beiderseits(i)).second) f.gewicht = NICHTS;
    if (!eigenes && (_leerzeichen || luecke > 0)) f.spiel = 0.6 * g;
    if (!istOrdnungszahl(i + 1, g)) f.zahl = zahlAb(i + 1);
    f.nachStrich = istMinus(davor);
    f.vorzeichen = f.nachStrich && istZiffer(danach[0]) && einLeerzeichen;
    z.fugen.push_back(f);
  }

  const PdfPageText& _text;
  const bool _leerzeichen, _gruppiert;
  static constexpr double WEITER = 1.3;  // than a gap between words: that is none
  const Wortluecken _luecken;
  const double _wortluecke, _leerweite;
  const bool _einzelneWorte;
  PdfTextDirection _richtung = PdfTextDirection::ltr;
  bool _gespiegelt = false, _mitLuecken = false;
  std::vector<double> _schritte{};
  std::unordered_set<std::u16string> _gelesen{};
  double _neigung = 0;  // how much higher lines are for each point to the right
};

// Wide gaps tell most where the next words begin at the same place, or numbers end there.
void buendigeStaerken(std::vector<Rasterzeile>& zeilen) {
  constexpr size_t NAH = 3;     // lines: not each has all cells
  constexpr double GLEICH = 2;  // points
  for (Rasterzeile& z : zeilen)
    z.werte = std::ranges::any_of(z.fugen, [](const Fuge& f) { return f.zahl.has_value(); });
  const auto buendig = [](const Fuge& a, const Fuge& b) {
    return std::fabs(a.anfang - b.anfang) < GLEICH || (a.zahl && b.zahl && std::fabs(*a.zahl - *b.zahl) < GLEICH);
  };
  for (size_t z = 0; z < zeilen.size(); ++z)
    for (Fuge& f : zeilen[z].fugen) {
      for (size_t k = z - std::min(z, NAH); k < std::min(zeilen.size(), z + NAH + 1) && !f.buendig; ++k)
        f.buendig = k != z && std::ranges::any_of(zeilen[k].fugen, [&](const Fuge& a) { return buendig(a, f); });
      if (f.buendig && f.gewicht == 1) f.gewicht = f.anfang - f.ende > zeilen[z].groesse ? 1.5 : 1.25;
    }
}

// A dash that ends where amounts above or below it do, or begins where words do, has their column for itself.
void leereZellenAbtrennen(std::vector<Rasterzeile>& zeilen) {
  constexpr double GLEICH = 1;  // points
  std::vector<double> enden, worte;
  for (const Rasterzeile& z : zeilen) {
    if (z.zahl) enden.push_back(*z.zahl);
    for (const Fuge& f : z.fugen)
      if (f.zahl)
        enden.push_back(*f.zahl);
      else if (!f.vorStrich)
        worte.push_back(f.anfang);
  }
  std::ranges::sort(enden);
  for (Rasterzeile& z : zeilen)
    std::erase_if(z.fugen, [&](Fuge& f) {
      f.sicher |= f.vorStrich && std::ranges::any_of(worte, [&](double x) { return std::fabs(x - f.anfang) < GLEICH; });
      return f.vorStrich && !f.sicher;
    });
  for (Rasterzeile& z : zeilen)
    for (Fuge& f : z.fugen) {
      if (!f.nachStrich || !f.zahl) continue;
      const auto da = std::ranges::lower_bound(enden, f.ende - GLEICH);
      f.sicher |= da != enden.end() && *da < f.ende + GLEICH;
    }
  for (Rasterzeile& z : zeilen) std::erase_if(z.fugen, [](const Fuge& f) { return f.vorzeichen && !f.sicher; });
}

// What each line has at each place across the page: ink (−1), nothing, or a gap that tells something.
class Weissraum {
 public:
  explicit Weissraum(const std::vector<Rasterzeile>& zeilen) : _zeilen(zeilen) {
    constexpr double FEIN = 0.5, MEISTE = 2e6;
    double rechts = -std::numeric_limits<double>::max();
    _links = -rechts;
    for (const Rasterzeile& z : zeilen) {
      _links = std::min(_links, z.links);
      rechts = std::max(rechts, z.rechts);
    }
    _schritt = std::max(FEIN, (rechts - _links) * double(zeilen.size()) / MEISTE);
    _breite = size_t((rechts - _links) / _schritt) + 1;
    _feld.resize(_breite * zeilen.size());
    for (size_t z = 0; z < zeilen.size(); ++z) {
      if (zeilen[z].angekreuzt) fuellen(z, _links, rechts, TINTE);
      if (zeilen[z].angekreuzt || istKopf(z)) continue;
      fuellen(z, zeilen[z].links, zeilen[z].rechts, TINTE);
      for (const Fuge& f : zeilen[z].fugen) fuellen(z, f.ende, f.anfang, float(f.gewicht));
    }
  }

  // The places where white runs down, the clearest first. A gap tells of one of them only.
  std::vector<Streifen> streifen() {
    constexpr size_t MEISTE = 100;
    constexpr float GENUG = 2.4F;
    std::vector<Streifen> aus;
    while (aus.size() < MEISTE) {
      const Fund f = bester();
      if (f.wert < GENUG) break;
      aus.push_back({ort(f.spalte), f.von, f.bis});
      for (size_t z = f.von; z <= f.bis; ++z)
        for (const Fuge& l : _zeilen[z].fugen)
          if (l.enthaelt(aus.back().x)) fuellen(z, l.ende, l.anfang, 0);
    }
    return aus;
  }

  // Headings stand beside what they name as well as above it: next to rows of values these decide.
  bool istKopf(size_t z) const {
    constexpr size_t NAH = 6;
    if (_zeilen[z].werte) return false;
    size_t werte = 0, andere = 0;
    for (size_t k = z - std::min(z, NAH); k < std::min(_zeilen.size(), z + NAH + 1); ++k)
      if (!_zeilen[k].fugen.empty()) ++(_zeilen[k].werte ? werte : andere);
    return werte > andere;
  }

  // The middle of where in this gap the fewest of these lines have ink; none where it is more than a few.
  std::optional<double> freieStelle(double ende, double anfang, size_t von, size_t bis) const {
    constexpr size_t SELTEN = 10;  // one in so many
    const size_t zuViele = (bis - von + 1) / SELTEN + 1;
    size_t wenigste = zuViele, erste = 0, letzte = 0;
    const auto [a, b] = spalten(ende, anfang);
    for (size_t x = a; x < b; ++x) {
      size_t tinte = 0;
      for (size_t z = von; z <= bis; ++z) tinte += _feld[z * _breite + x] == TINTE;
      if (tinte < wenigste)
        wenigste = tinte, erste = letzte = x;
      else if (tinte == wenigste && letzte + 1 == x)
        letzte = x;
    }
    return wenigste < zuViele ? std::optional(ort((erste + letzte) / 2)) : std::nullopt;
  }

 private:
  static constexpr float TINTE = -1;
  struct Fund {
    float wert = 0;
    size_t spalte = 0, von = 0, bis = 0;
  };

  double ort(size_t spalte) const { return _links + (double(spalte) + 0.5) * _schritt; }
  std::pair<size_t, size_t> spalten(double von, double bis) const {
    const auto stelle = [&](double x) {
      return size_t(std::clamp(std::ceil((x - _links) / _schritt - 0.5), 0.0, double(_breite)));
    };
    return {stelle(von), std::max(stelle(von), stelle(bis))};
  }
  void fuellen(size_t zeile, double von, double bis, float wert) {
    const auto [a, b] = spalten(von, bis);
    std::fill(_feld.begin() + long(zeile * _breite + a), _feld.begin() + long(zeile * _breite + b), wert);
  }

  // The lines below each other that together tell most of a place; in the middle of places that are as good.
  Fund bester() const {
    std::vector<Fund> hier(_breite), beste(_breite);
    for (size_t z = 0; z < _zeilen.size(); ++z)
      for (size_t x = 0; x < _breite; ++x) {
        const float w = _feld[z * _breite + x];
        if (w == 0) continue;
        Fund& f = hier[x];
        if (f.wert <= 0) f = {0, x, z, z};
        f.wert += w;
        if (w > 0) f.bis = z;
        if (f.wert > beste[x].wert) beste[x] = f;
      }
    const auto gleich = [](const Fund& a, const Fund& b) {
      return std::fabs(a.wert - b.wert) < 0.01F && a.von == b.von && a.bis == b.bis;
    };
    const auto erster = std::ranges::max_element(beste, {}, &Fund::wert);
    const auto danach = std::find_if(erster, beste.end(), [&](const Fund& f) { return !gleich(f, *erster); });
    return *(erster + (danach - erster) / 2);
  }

  const std::vector<Rasterzeile>& _zeilen;
  double _links = 0, _schritt = 1;
  size_t _breite = 0;
  std::vector<float> _feld{};
};

class Raster {
 public:
  explicit Raster(const PdfPageText& text) : _text(text.fullText), _zeilen(Zeilenlagen(text).zeilen()) {
    if (std::ranges::all_of(_zeilen, [](const Rasterzeile& z) { return z.fugen.empty(); })) return;
    buendigeStaerken(_zeilen);
    leereZellenAbtrennen(_zeilen);
    std::vector<Tabelle> angekreuzte = angekreuzteTabellen();
    Weissraum weiss(_zeilen);
    std::vector<Tabelle> alle = neben(tabellen(weiss.streifen()), std::move(angekreuzte));
    for (size_t i = 0; i < alle.size(); ++i) {
      Tabelle& t = alle[i];
      if (!t.angekreuzt) {
        const size_t frei = i == 0 ? 0 : alle[i - 1].bis + 1;
        if (const size_t text = ersterText(t, frei); text > frei && istKopfUeber(text, t.von)) t.von = text - 1;
        weitereGrenzen(t, weiss);
        geteilteSpalten(t);
      }
      spaltenMessen(t);
      if (!t.angekreuzt) leereSpalten(t);
      const size_t werte = t.von;
      if (!t.angekreuzt) t.von = ersterText(t, i == 0 ? 0 : alle[i - 1].bis + 1);
      const size_t letzte = (i + 1 < alle.size() ? alle[i + 1].von : _zeilen.size()) - 1;
      while (t.bis < letzte && istSummeUnter(t, t.bis + 1)) ++t.bis;
      t.bis = mitLetzterReihe(t, letzte);
      const Tabellenreihen reihen(gelesen(t, letzte));
      while (t.bis < letzte && reihen.hatGeteilte(t.bis + 1 - t.von))
        t.bis = t.von + reihen.ende(t.bis + 1 - t.von) - 1;
      for (size_t von = t.von + reihen.anfang(werte - t.von), bis = 0; von <= t.bis; von = bis) {
        bis = t.von + reihen.ende(von - t.von);
        if (bis > von + 1) ++_reihen;
        for (size_t z = von; z < bis; ++z) schreiben(t, z, bis > von + 1 ? _reihen : 0, weiss.istKopf(z));
      }
    }
  }

  std::vector<Tabellenzelle> fertig() { return std::move(_zellen); }

 private:
  bool hatSichere(size_t z) const { return std::ranges::any_of(_zeilen[z].fugen, &Fuge::sicher); }

  // Headings of at least as many columns as a table needs, above its first row.
  bool istKopfUeber(size_t von, size_t bis) const {
    constexpr double WEIT = 4;  // font sizes
    const Rasterzeile& z = _zeilen[von - 1];
    double tiefer = z.hoehe - _zeilen[von].hoehe;
    for (size_t i = von; i <= bis; ++i) tiefer = std::min(tiefer, z.hoehe - _zeilen[i].hoehe);
    return !z.werte && std::ranges::count_if(z.fugen, &Fuge::sicher) > 1 && tiefer > 0 && tiefer < WEIT * z.groesse;
  }

  // A total, with or without a word, ends below its column.
  bool istSummeUnter(const Tabelle& t, size_t zeile) const {
    constexpr double GLEICH = 1, WEIT = 3;  // points; font sizes
    const Rasterzeile& z = _zeilen[zeile];
    const size_t anfang = z.fugen.empty() ? z.von : z.fugen.back().ort + 1;
    const std::u16string_view ende = std::u16string_view(_text).substr(anfang, z.bis - anfang);
    return (istZahl(ende) || istMinus(ende)) && (z.fugen.empty() || hatSichere(zeile)) &&
           _zeilen[zeile - 1].hoehe - z.hoehe < WEIT * z.groesse &&
           std::any_of(t.spalten.begin() + 1, t.spalten.end(),
                       [&](const auto& spalte) { return std::fabs(spalte.second - z.rechts) < GLEICH; });
  }

  // Its text may have several lines, with the amount beside them behind all of them in the file.
  size_t mitLetzterReihe(const Tabelle& t, size_t letzte) const {
    constexpr size_t MEISTE = 12;
    constexpr double GLEICH = 1, WEIT = 4;  // points; font sizes
    if (t.bis == letzte || _zeilen[t.bis].hoehe - _zeilen[t.bis + 1].hoehe > WEIT * _zeilen[t.bis].groesse)
      return t.bis;
    for (size_t z = t.bis + 2; z <= std::min(letzte, t.bis + MEISTE); ++z) {
      const double oben = _zeilen[t.bis + 1].hoehe + GLEICH, unten = _zeilen[z - 1].hoehe - GLEICH;
      const auto davor = [&](const Rasterzeile& text) { return text.rechts < _zeilen[z].links; };
      if (_zeilen[z].hoehe < oben && _zeilen[z].hoehe > unten && istSummeUnter(t, z) &&
          std::all_of(_zeilen.begin() + long(t.bis) + 1, _zeilen.begin() + long(z), davor))
        return z;
    }
    return t.bis;
  }

  // The last row may stand alone on its page.
  bool alleinReihe(size_t z) const {
    return _zeilen[z].werte && std::ranges::count_if(_zeilen[z].fugen, &Fuge::sicher) > 1;
  }

  std::vector<Tabelle> tabellen(std::vector<Streifen> streifen) const {
    if (streifen.empty())
      for (size_t z = 0; z < _zeilen.size(); ++z)
        if (alleinReihe(z)) return {{z, z}};

    constexpr size_t KOPF = 3;  // lines above and below that may have cells of their own
    std::ranges::sort(streifen, {}, &Streifen::von);
    std::vector<Tabelle> aus;
    for (const Streifen& s : streifen) {
      if (aus.empty() || s.von > aus.back().bis + 1) aus.push_back({s.von, s.bis});
      aus.back().bis = std::max(aus.back().bis, s.bis);
      aus.back().grenzen.push_back(s.x);
    }
    for (size_t i = 0; i < aus.size(); ++i) {
      Tabelle& t = aus[i];
      const size_t frei = i == 0 ? 0 : aus[i - 1].bis + 1, ende = i + 1 < aus.size() ? aus[i + 1].von : _zeilen.size();
      for (size_t n = KOPF; n > 0; --n) {
        if (t.von >= frei + n && hatSichere(t.von - n)) t.von -= n;
        if (t.bis + n < ende && hatSichere(t.bis + n)) t.bis += n;
      }
      std::ranges::sort(t.grenzen);
    }
    return aus;
  }

  // Most cells of a vote or a check list are empty: only its headings tell where a cross stands.
  std::vector<Tabelle> angekreuzteTabellen() {
    std::vector<Tabelle> aus;
    for (size_t z = 0; z < _zeilen.size(); ++z) {
      std::optional<Tabelle> t = angekreuzteTabelle(z);
      if (!t) continue;
      for (z = t->von; z < t->bis; ++z) _zeilen[z].angekreuzt = true;
      _zeilen[t->bis].angekreuzt = true;
      aus.push_back(std::move(*t));
    }
    return aus;
  }

  std::optional<Tabelle> angekreuzteTabelle(size_t kopf) const {
    constexpr size_t WENIGSTE = 3, MEISTE = 30;
    constexpr double WEIT = 5;               // font sizes between two rows
    const bool ohneKopf = kreuze(kopf) > 0;  // it began on the page before
    const std::vector<Stueck> koepfe = ohneKopf ? raeumeAb(kopf) : weitGetrennt(_zeilen[kopf]);
    if ((_zeilen[kopf].werte && !ohneKopf) || koepfe.size() < WENIGSTE || koepfe.size() > MEISTE) return {};
    std::vector<std::pair<double, double>> frei;  // between two columns
    for (size_t i = 1; i < koepfe.size(); ++i) frei.emplace_back(koepfe[i - 1].rechts, koepfe[i].links);
    Tabelle t{kopf, kopf};
    size_t angekreuzte = 0;
    for (size_t z = ohneKopf ? kopf : kopf + 1; z < _zeilen.size(); ++z) {
      const double tiefer = z > kopf ? _zeilen[z - 1].hoehe - _zeilen[z].hoehe : 1;
      auto danach = frei;
      if (!(tiefer > 0) || tiefer > WEIT * _zeilen[z].groesse || !passtUnter(koepfe, z, danach)) break;
      frei = std::move(danach);
      if (kreuze(z) > 0) ++angekreuzte, t.bis = z;
      if (_zeilen[z].werte) t.bis = z;  // how many there are
    }
    if (angekreuzte < 2) return {};
    t.angekreuzt = true;
    for (const auto& [ende, anfang] : frei) t.grenzen.push_back((ende + anfang) / 2);
    return t;
  }

  std::vector<Stueck> weitGetrennt(const Rasterzeile& z) const {
    Tabelle t;
    for (const Fuge& f : z.fugen)
      if (f.gewicht >= 1) t.grenzen.push_back((f.ende + f.anfang) / 2);
    return stuecke(t, z);
  }

  std::u16string_view wort(const Rasterzeile& z, const std::vector<Stueck>& reihe, size_t i) const {
    const size_t von = reihe[i].ort + (_text[reihe[i].ort] == u' ');
    return std::u16string_view(_text).substr(von, (i + 1 < reihe.size() ? reihe[i + 1].ort : z.bis) - von);
  }

  size_t kreuze(size_t zeile) const {
    const std::vector<Stueck> reihe = weitGetrennt(_zeilen[zeile]);
    size_t n = 0;
    for (size_t i = 1; i < reihe.size(); ++i) n += istKreuz(wort(_zeilen[zeile], reihe, i));
    return n;
  }

  // What stands below one another in rows that have crosses.
  std::vector<Stueck> raeumeAb(size_t zeile) const {
    std::vector<Stueck> alle, aus;
    for (; zeile < _zeilen.size() && kreuze(zeile) > 0; ++zeile)
      std::ranges::move(weitGetrennt(_zeilen[zeile]), std::back_inserter(alle));
    std::ranges::sort(alle, {}, &Stueck::links);
    for (const Stueck& s : alle)
      if (aus.empty() || s.links > aus.back().rechts)
        aus.push_back(s);
      else
        aus.back().rechts = std::max(aus.back().rechts, s.rechts);
    return aus;
  }

  // Whether each text of a line has one heading, and each cross stands right below its own; `frei` gets narrower.
  bool passtUnter(const std::vector<Stueck>& koepfe, size_t zeile, std::vector<std::pair<double, double>>& frei) const {
    const std::vector<Stueck> reihe = weitGetrennt(_zeilen[zeile]);
    for (size_t i = 0; i < reihe.size(); ++i) {
      const Stueck& s = reihe[i];
      const auto unter = [&](const Stueck& k) { return s.links < k.rechts && k.links < s.rechts; };
      auto k = std::ranges::find_if(koepfe, unter);
      if (k == koepfe.end() && istKreuz(wort(_zeilen[zeile], reihe, i))) return false;
      if (k == koepfe.end())  // numbers end at the right of their column, below a heading at its left
        k = std::ranges::find_if(koepfe.rbegin(), koepfe.rend(), [&](const Stueck& a) { return a.links < s.links; })
                .base() -
            1;
      if (k < koepfe.begin()) return false;
      const size_t spalte = size_t(k - koepfe.begin());
      if (spalte > 0) frei[spalte - 1].second = std::min(frei[spalte - 1].second, s.links);
      if (spalte < frei.size()) frei[spalte].first = std::max(frei[spalte].first, s.rechts);
    }
    return std::ranges::all_of(frei, [](const auto& f) { return f.first < f.second; });
  }

  // What was found in their lines before ends beside them.
  static std::vector<Tabelle> neben(const std::vector<Tabelle>& andere, std::vector<Tabelle> angekreuzte) {
    std::vector<Tabelle> aus;
    for (Tabelle t : andere) {
      for (const Tabelle& a : angekreuzte) {
        if (a.bis < t.von || t.bis < a.von) continue;
        if (t.von < a.von) aus.push_back({t.von, a.von - 1, t.grenzen});
        t.von = a.bis + 1;
      }
      if (t.von <= t.bis) aus.push_back(std::move(t));
    }
    std::ranges::move(angekreuzte, std::back_inserter(aus));
    std::ranges::sort(aus, {}, &Tabelle::von);
    return aus;
  }

  // Headings of narrow columns nearly touch, but end where their columns do.
  static bool teilt(const Tabelle& t, const Fuge& f) {
    constexpr double GLEICH = 1;  // points
    const auto endet = [&](const auto& spalte) { return std::fabs(spalte.second - f.ende) < GLEICH; };
    return f.sicher || (f.gewicht >= 1 && f.spiel > 0 && std::ranges::any_of(t.spalten, endet)) ||
           ((f.gewicht >= 1 || f.buendig) && std::ranges::any_of(t.grenzen, [&](double x) { return f.nahe(x); }));
  }

  std::vector<Stueck> stuecke(const Tabelle& t, const Rasterzeile& z) const {
    constexpr double EINHEIT = 3;  // font sizes
    std::vector<Stueck> aus;
    double links = z.links;
    size_t ort = z.von;
    std::optional<double> zahl = z.zahl;
    const auto bis = [&](double rechts) {
      aus.push_back({ort, links, rechts, zahl && rechts - *zahl < EINHEIT * z.groesse});
    };
    for (const Fuge& f : z.fugen) {
      if (!teilt(t, f)) continue;
      bis(f.ende);
      ort = f.ort, links = f.anfang, zahl = f.zahl;
    }
    bis(z.rechts);
    if (unterWerten(t, z)) textVerbinden(t, aus);
    return aus;
  }

  bool unterWerten(const Tabelle& t, const Rasterzeile& z) const {
    return std::any_of(_zeilen.data() + t.von, std::max(&z, _zeilen.data() + t.von),
                       [](const Rasterzeile& a) { return a.werte; });
  }

  // Two texts in one column are one cell with a hole, as redactions leave: else all values behind them would move on.
  static void textVerbinden(const Tabelle& t, std::vector<Stueck>& reihe) {
    const auto spalte = [&](double x) { return std::ranges::lower_bound(t.grenzen, x) - t.grenzen.begin(); };
    for (size_t i = reihe.size(); i-- > 1;) {
      Stueck& davor = reihe[i - 1];
      if (davor.zahl || reihe[i].zahl || spalte(davor.links) != spalte(reihe[i].rechts)) continue;
      davor.rechts = reihe[i].rechts;
      reihe.erase(reihe.begin() + long(i));
    }
  }

  // A cell that the file has in a line of its own, beside another one.
  bool stehtNeben(size_t zeile) const {
    constexpr size_t NAH = 4;     // lines
    constexpr double GLEICH = 1;  // points
    const Rasterzeile& z = _zeilen[zeile];
    if (!z.fugen.empty()) return false;
    for (size_t i = zeile + 1; i < std::min(_zeilen.size(), zeile + NAH); ++i)
      if (std::fabs(_zeilen[i].hoehe - z.hoehe) < GLEICH && _zeilen[i].links > z.rechts) return true;
    return false;
  }

  // Whether a row has something there, headings aside.
  bool stehtZwischen(const Tabelle& t, double links, double rechts) const {
    constexpr double SCHMALSTES = 0.35;  // font sizes
    if (rechts - links < SCHMALSTES * _zeilen[t.von].groesse) return false;
    return std::any_of(_zeilen.begin() + long(t.von), _zeilen.begin() + long(t.bis) + 1, [&](const Rasterzeile& z) {
      return z.fugen.size() > 1 && z.links < rechts && z.rechts > links && (z.werte || &z != &_zeilen[t.von]) &&
             std::ranges::none_of(z.fugen, [&](const Fuge& f) { return f.enthaelt(links) && f.enthaelt(rechts); });
    });
  }

  // Columns that few lines show, such as debit and credit: nobody writes both.
  void weitereGrenzen(Tabelle& t, const Weissraum& weiss) const {
    for (size_t z = t.von; z <= t.bis; ++z)
      for (const auto& [von, bis] : _zeilen[z].raender)
        if (const double x = (von + bis) / 2;
            std::ranges::all_of(t.grenzen, [&](double g) { return stehtZwischen(t, std::min(g, x), std::max(g, x)); }))
          t.grenzen.insert(std::ranges::lower_bound(t.grenzen, x), x);
    const auto dazu = [&](double ende, double anfang) {
      const auto ort = std::ranges::lower_bound(t.grenzen, ende);
      if (ort != t.grenzen.end() && *ort < anfang) return;
      if (const auto x = weiss.freieStelle(ende, anfang, t.von, t.bis)) t.grenzen.insert(ort, *x);
    };
    std::vector<double> anfaenge;
    for (size_t z = t.von; z <= t.bis; ++z) anfaenge.push_back(_zeilen[z].links);
    std::ranges::sort(anfaenge);
    // Texts of several lines, to the right of the first column.
    const auto eingerueckt = [&](double x) {
      constexpr double GLEICH = 1;  // points
      constexpr long WENIGSTE = 3;  // lines
      const auto von = std::ranges::lower_bound(anfaenge, x - GLEICH);
      return von != anfaenge.begin() && std::ranges::upper_bound(anfaenge, x + GLEICH) - von >= WENIGSTE;
    };
    std::vector<Stueck> texte, zahlen;
    for (size_t z = t.von; z <= t.bis; ++z) {
      if (weiss.istKopf(z) && !(_zeilen[z].zahl && stehtNeben(z))) continue;
      for (const Fuge& f : _zeilen[z].fugen)
        if (f.sicher) dazu(f.ende, f.anfang);
      const std::vector<Stueck> reihe = stuecke(t, _zeilen[z]);
      for (size_t i = 0; i < reihe.size(); ++i)
        if (reihe[i].zahl || i > 0 || eingerueckt(reihe[i].links) || stehtNeben(z))
          (reihe[i].zahl ? zahlen : texte).push_back(reihe[i]);
    }
    std::vector<Stueck> spalten = untereinander(std::move(texte), &Stueck::links);
    std::ranges::move(untereinander(std::move(zahlen), &Stueck::rechts), std::back_inserter(spalten));
    std::ranges::sort(spalten, {}, &Stueck::links);
    for (size_t i = 1; i < spalten.size(); ++i)
      if (spalten[i - 1].rechts < spalten[i].links) dazu(spalten[i - 1].rechts, spalten[i].links);
  }

  // "bezahlt" begins at the left of a column, "4,50" ends at its right: one heading stands above both.
  void geteilteSpalten(Tabelle& t) const {
    constexpr double GLEICH = 2;  // points
    if (_zeilen[t.von].werte) return;
    const std::vector<Stueck> koepfe = weitGetrennt(_zeilen[t.von]);
    for (size_t spalte = t.grenzen.size(); spalte-- > 1;) {
      const auto [links, rechts] = nieBeide(t, spalte);
      const auto darueber = [&](const Stueck& k) { return k.rechts > links && k.links < rechts; };
      const auto kopf = std::ranges::find_if(koepfe, darueber);
      if (std::ranges::count_if(koepfe, darueber) == 1 &&
          (std::fabs(kopf->links - links) < GLEICH || std::fabs(kopf->rechts - rechts) < GLEICH))
        t.grenzen.erase(t.grenzen.begin() + long(spalte));
    }
  }

  // From where to where a column of words and the amounts in the next one reach; nothing when a row has both.
  std::pair<double, double> nieBeide(const Tabelle& t, size_t spalte) const {
    constexpr double WEIT = 1e9;
    std::pair<double, double> aus{WEIT, -WEIT};
    for (size_t z = t.von + 1; z <= t.bis; ++z) {
      const std::vector<Stueck> reihe = stuecke(t, _zeilen[z]);
      const std::vector<size_t> orte = spaltenVon(t, reihe);
      for (size_t i = 0; i < reihe.size(); ++i) {
        if (orte[i] != spalte && orte[i] != spalte + 1) continue;
        const bool betrag = reihe[i].zahl && !istMinus(wort(_zeilen[z], reihe, i).substr(0, 1));
        const bool beide = i > 0 && orte[i] == spalte + 1 && orte[i - 1] == spalte;
        if (beide || betrag != (orte[i] > spalte)) return {WEIT, -WEIT};
        (betrag ? aus.second : aus.first) =
            betrag ? std::max(aus.second, reihe[i].rechts) : std::min(aus.first, reihe[i].links);
      }
    }
    return aus;
  }

  // The room of all that is flush there.
  static std::vector<Stueck> untereinander(std::vector<Stueck> alle, double Stueck::*kante) {
    constexpr double GLEICH = 1;
    std::ranges::sort(alle, {}, kante);
    std::vector<Stueck> aus;
    for (size_t i = 0, bis = 0; i < alle.size(); i = bis) {
      Stueck s = alle[i];
      for (bis = i + 1; bis < alle.size() && alle[bis].*kante - alle[bis - 1].*kante < GLEICH; ++bis) {
        s.links = std::min(s.links, alle[bis].links);
        s.rechts = std::max(s.rechts, alle[bis].rechts);
      }
      aus.push_back(s);
    }
    return aus;
  }

  // The column of each.
  static std::vector<size_t> spaltenVon(const Tabelle& t, const std::vector<Stueck>& reihe) {
    const auto vor = [&](double x) { return size_t(std::ranges::lower_bound(t.grenzen, x) - t.grenzen.begin()); };
    const bool alle = reihe.size() == t.grenzen.size() + 1;
    std::vector<size_t> aus;
    for (size_t i = 0; i < reihe.size(); ++i) {
      const Stueck& s = reihe[i];
      const size_t hier = alle ? i : vor(s.zahl ? s.rechts : s.links);  // totals begin in the first of their columns
      aus.push_back(i == 0 ? hier : std::max(hier, aus.back() + 1));
    }
    return aus;
  }

  void spaltenMessen(Tabelle& t) const {
    constexpr double WEIT = 1e9;
    t.spalten.assign(t.grenzen.size() + 1, {WEIT, -WEIT});
    t.anfaenge.assign(t.grenzen.size() + 1, -WEIT);
    std::vector<double> lange(t.grenzen.size(), WEIT);  // where texts begin that reach into the next column
    for (size_t z = t.von; z <= t.bis; ++z) {
      if (!_zeilen[z].werte) continue;
      const std::vector<Stueck> reihe = stuecke(t, _zeilen[z]);
      const std::vector<size_t> orte = spaltenVon(t, reihe);
      for (size_t i = 0; i < reihe.size(); ++i)
        if (orte[i] < t.spalten.size() &&
            std::ranges::none_of(t.grenzen, [&](double x) { return reihe[i].links < x && x < reihe[i].rechts; })) {
          auto& [links, rechts] = t.spalten[orte[i]];
          links = std::min(links, reihe[i].links);
          rechts = std::max(rechts, reihe[i].rechts);
          if (reihe[i].zahl) t.anfaenge[orte[i]] = std::max(t.anfaenge[orte[i]], reihe[i].links);
        } else if (orte[i] < lange.size()) {
          lange[orte[i]] = std::min(lange[orte[i]], reihe[i].links);
        }
    }
    for (size_t i = 1; i < lange.size(); ++i)
      if (t.spalten[i].first > t.spalten[i].second && lange[i] < t.grenzen[i]) t.spalten[i] = {lange[i], t.grenzen[i]};
    for (size_t i = 0; i < t.spalten.size(); ++i) t.anfaenge[i] = std::max(t.anfaenge[i], t.spalten[i].first);
  }

  // Headings stand as close to their columns as they can, in the same order.
  static std::vector<size_t> koepfe(const Tabelle& t, const std::vector<Stueck>& reihe) {
    const size_t n = reihe.size(), m = t.spalten.size();
    if (n == 1 || n >= m) return spaltenVon(t, reihe);
    std::vector<std::pair<double, double>> spalten = t.spalten;
    if (spalten[0].first > spalten[0].second)  // its texts stand higher or lower than the values beside them
      spalten[0] = {std::min(reihe[0].links, t.grenzen[0]), t.grenzen[0]};
    std::vector<std::pair<double, double>> orte;
    for (const Stueck& s : reihe) orte.emplace_back(s.links, s.rechts);
    return naechste(orte, spalten);
  }

  // For each of the few its place among the many: as close as can be, in the same order.
  static std::vector<size_t> naechste(const std::vector<std::pair<double, double>>& wenige,
                                      const std::vector<std::pair<double, double>>& viele) {
    const size_t n = wenige.size(), m = viele.size();
    const auto weit = [&](const std::pair<double, double>& a, const std::pair<double, double>& b) {
      const double mitten = std::fabs((a.first + a.second) - (b.first + b.second)) / 2;
      return a.first > a.second || b.first > b.second
                 ? 1e4
                 : std::max({0.0, b.first - a.second, a.first - b.second}) + mitten / 10;
    };
    // The cheapest way to place the first `i` in the first `k`.
    std::vector<std::vector<double>> kosten(n + 1, std::vector<double>(m + 1, 1e12));
    std::ranges::fill(kosten[0], 0);
    for (size_t i = 1; i <= n; ++i)
      for (size_t k = i; k <= m; ++k)
        kosten[i][k] = std::min(kosten[i][k - 1], kosten[i - 1][k - 1] + weit(wenige[i - 1], viele[k - 1]));
    std::vector<size_t> aus(n);
    for (size_t i = n, k = m; i > 0; --i, --k) {
      while (k > i && kosten[i][k] == kosten[i][k - 1]) --k;
      aus[i - 1] = k - 1;
    }
    return aus;
  }

  // A heading with nothing below it: what stands in the next column belongs to the next heading.
  void leereSpalten(Tabelle& t) const {
    const std::vector<Stueck> koepfe = stuecke(t, _zeilen[t.von]);
    if (_zeilen[t.von].werte || t.von == t.bis || koepfe.size() <= t.spalten.size()) return;
    if (std::ranges::any_of(t.spalten, [](const auto& s) { return s.first > s.second; })) return;
    std::vector<std::pair<double, double>> orte;
    for (const Stueck& s : koepfe) orte.emplace_back(s.links, s.rechts);
    const std::vector<size_t> belegt = naechste(t.spalten, orte);
    std::vector<double> grenzen = t.grenzen;
    for (size_t spalte = 1; spalte < t.spalten.size(); ++spalte) {
      const double von = t.spalten[spalte - 1].second, bis = t.spalten[spalte].first;
      const size_t leere = belegt[spalte] - belegt[spalte - 1] - 1;
      for (size_t i = 1; i <= leere && von < bis; ++i)
        grenzen.push_back(von + (bis - von) * double(i) / double(leere + 1));
    }
    if (grenzen.size() == t.grenzen.size()) return;
    std::ranges::sort(grenzen);
    t.grenzen = std::move(grenzen);
    spaltenMessen(t);
  }

  // Lines before the first values that may stand in a cell beside them.
  size_t ersterText(const Tabelle& t, size_t frei) const {
    constexpr size_t MEISTE = 12;
    constexpr double WEIT = 8;  // font sizes
    size_t aus = t.von;
    for (; aus > frei && t.von - aus < MEISTE; --aus) {
      const Rasterzeile& z = _zeilen[aus - 1];
      if (!z.fugen.empty() || std::fabs(z.hoehe - _zeilen[t.von].hoehe) > WEIT * z.groesse ||
          std::ranges::any_of(t.grenzen, [&](double x) { return z.links < x && x < z.rechts; }))
        break;
    }
    return aus;
  }

  std::vector<Tabellenzeile> gelesen(const Tabelle& t, size_t letzte) const {
    std::vector<Tabellenzeile> aus;
    for (size_t z = t.von; z <= letzte; ++z) {
      const std::vector<Stueck> reihe = stuecke(t, _zeilen[z]);
      const std::vector<size_t> orte = spaltenVon(t, reihe);
      Tabellenzeile& hier = aus.emplace_back(Tabellenzeile{_zeilen[z].hoehe, _zeilen[z].groesse});
      for (size_t i = 0; i < reihe.size(); ++i) {
        const size_t von = reihe[i].ort + (_text[reihe[i].ort] == u' ');
        const size_t bis = i + 1 < reihe.size() ? reihe[i + 1].ort : _zeilen[z].bis;
        hier.zellen.push_back({orte[i], reihe[i].links, reihe[i].rechts, reihe[i].zahl,
                               std::u16string_view(_text).substr(von, bis - von)});
      }
    }
    return aus;
  }

  void schreiben(const Tabelle& t, size_t zeile, size_t nummer, bool istKopf) {
    const bool werte = _zeilen[zeile].werte || (nummer > 0 && _zeilen[zeile].zahl);
    const std::vector<Stueck> reihe = stuecke(t, _zeilen[zeile]);
    const std::vector<size_t> orte = werte || t.angekreuzt || !istKopf ? spaltenVon(t, reihe) : koepfe(t, reihe);
    for (size_t i = 0; i < reihe.size(); ++i) {
      Tabellenzelle z{reihe[i].ort, i == 0 ? orte[i] : orte[i] - orte[i - 1]};
      // Lines that go on in a list are no cells.
      if (reihe.size() == 1 && !reihe[i].zahl && t.grenzen.size() < 2 && nummer == 0) z.spalten = 0;
      z.tabelle = t.von, z.reihe = nummer, z.spalte = orte[i], z.hoehe = _zeilen[zeile].hoehe;
      constexpr double WEIT = 3;  // font sizes: what stands further away has another heading
      const bool kopf = !werte && reihe.size() > 1 && orte[i] < t.spalten.size();
      if (const auto [links, rechts] = kopf ? t.spalten[orte[i]] : std::pair(0.0, 0.0);
          links < rechts && std::max(links - reihe[i].rechts, reihe[i].links - rechts) < WEIT * _zeilen[zeile].groesse)
        z.darunter = {t.anfaenge[orte[i]], rechts};
      _zellen.push_back(z);
    }
  }

  std::vector<Tabellenzelle> _zellen{};
  const std::u16string& _text;
  std::vector<Rasterzeile> _zeilen;
  size_t _reihen = 0;  // that have several lines
};

}  // namespace

double wortluecke(const PdfPageText& text) { return Wortluecken(text).weite; }

std::vector<Tabellenzelle> tabellenzellen(const PdfPageText& text) { return Raster(text).fertig(); }

namespace {

const std::u16string UMBRUECHE{u'\n', TRENNMARKE};

// Spreadsheets take "−5,00", "5,00-", "5,00+", "5,00 S", "1’250.00" and "1 250,00" for texts, and leave them out of
// their sums.
std::u16string lesbarerBetrag(std::u16string zelle) {
  constexpr std::u16string_view MINUS = u"-\u2212\u2013\u2014", GRUPPEN = u" '’\u00a0\u202f\u2009";
  zelle.resize(ohneFussnote(zelle));
  const auto betrag = std::ranges::any_of(zelle, istZiffer) ? betragLesen(zuUtf8(zelle)) : std::nullopt;
  if (betrag && betrag->wert < 0 && MINUS.find(zelle[0]) != MINUS.npos &&
      std::all_of(zelle.begin() + 1, zelle.end(), istZiffer))
    return u"-" + zelle.substr(1);
  if (!betrag || (betrag->dezimal == 0 && zelle.find_first_of(u"'’") == zelle.npos)) return zelle;
  const size_t marke = zelle.find_last_of(u"0123456789") + 1;
  if (marke < zelle.size() && (zelle[marke] == u',' || zelle[marke] == u'.')) {  // "850,-"
    const size_t ende = std::min(zelle.find_first_not_of(MINUS, marke + 1), zelle.size());
    if (ende > marke + 1) zelle.replace(marke + 1, ende - marke - 1, u"00");
  }
  std::u16string aus;
  if (!betrag->seite.empty() && (zelle.back() == u'S' || zelle.back() == u'H')) {
    if (zelle.back() == u'S') aus = u"-";
    zelle.resize(zelle.find_last_not_of(u' ', zelle.size() - 2) + 1);
  } else if (const size_t minus = zelle.find_first_of(MINUS); betrag->wert < 0 && minus != zelle.npos) {
    zelle.erase(minus, 1);
    while (zelle.ends_with(u' ')) zelle.pop_back();
    while (zelle.starts_with(u' ')) zelle.erase(0, 1);
    aus = u"-";
  } else if (zelle.ends_with(u'+')) {
    zelle.resize(zelle.find_last_not_of(u" +") + 1);
  }
  for (size_t i = 0; i < zelle.size(); ++i) {
    const bool gruppe = i > 0 && i + 1 < zelle.size() && istZiffer(zelle[i - 1]) && istZiffer(zelle[i + 1]) &&
                        GRUPPEN.find(zelle[i]) != GRUPPEN.npos;
    if (!gruppe) aus += zelle[i];
  }
  return aus;
}

// They know the sign of their country's currency, but not its other names.
std::string mitWaehrungszeichen(const std::string& zelle) {
  constexpr std::array<std::pair<std::string_view, std::string_view>, 10> ZEICHEN{{{"eur", "€"},
                                                                                   {"euro", "€"},
                                                                                   {"gbp", "£"},
                                                                                   {"tl", "₺"},
                                                                                   {"try", "₺"},
                                                                                   {"pln", "zł"},
                                                                                   {"czk", "Kč"},
                                                                                   {"huf", "Ft"},
                                                                                   {"fr.", "CHF"},
                                                                                   {"sfr.", "CHF"}}};
  const auto betrag = betragLesen(zelle);
  if (!betrag) return zelle;
  const auto da =
      std::ranges::find(ZEICHEN, kleinAscii(betrag->einheit), &std::pair<std::string_view, std::string_view>::first);
  return da == ZEICHEN.end() ? zelle : ersetzt(zelle, betrag->einheit, da->second);
}

// What stands in a column of amounts.
struct Betragsspalte {
  std::set<std::string> einheiten{};
  bool komma = false;

  // Nobody who writes a decimal comma has these at home: spreadsheets there take such amounts for texts.
  bool fremd() const {
    constexpr std::array<std::string_view, 6> FREMDE{"£", "$", "US$", "USD", "¥", "CHF"};
    return komma && einheiten.size() == 1 && std::ranges::find(FREMDE, *einheiten.begin()) != FREMDE.end();
  }
};

// Foreign currencies stand beside their amounts, in a column of their own. Where a column has several, nobody may add
// them up.
std::u16string betraegeFuerTabellen(const std::u16string& text) {
  if (text.find(u'\t') == text.npos) return text;
  std::vector<std::vector<std::string>> reihen;
  std::map<size_t, Betragsspalte> spalten;
  for (const std::string& zeile : geteilt(zuUtf8(text), "\n")) {
    std::vector<std::string>& reihe = reihen.emplace_back(geteilt(zeile, "\t"));
    for (size_t i = 0; i < reihe.size() && reihe.size() > 1; ++i) {
      reihe[i] = mitWaehrungszeichen(reihe[i]);
      const auto betrag = betragLesen(reihe[i]);
      if (!betrag) continue;
      if (!betrag->einheit.empty()) spalten[i].einheiten.insert(betrag->einheit);
      spalten[i].komma |= betrag->dezimal == ',' && !betrag->gruppiert;
    }
  }
  const std::set<std::pair<size_t, size_t>> bewertete = bewerteteZahlen(reihen),
                                            eingeklammerte = eingeklammerteZahlen(reihen);
  std::vector<std::string> zeilen;
  for (size_t r = 0; r < reihen.size(); ++r) {
    std::vector<std::string>& reihe = reihen[r];
    for (size_t i = 0; i < reihe.size() && reihe.size() > 1; ++i) {
      if (eingeklammerte.contains({r, i})) reihe[i] = ohneKlammern(reihe[i]);  // spreadsheets take them for a minus
      const auto betrag = spalten[i].fremd() ? betragLesen(reihe[i]) : std::nullopt;
      if (betrag) reihe[i] = getrimmt(ersetzt(reihe[i], betrag->einheit, ""));
      if (!bewertete.contains({r, i})) reihe[i] = zuUtf8(lesbarerBetrag(zuUtf16(reihe[i])));
      if (spalten[i].fremd()) reihe[i] += "\t" + (betrag ? betrag->einheit : "");
    }
    zeilen.push_back(verbunden(reihe, "\t"));
  }
  return zuUtf16(verbunden(zeilen, "\n"));
}

// Two texts in a line of one column: where one cell ends and the next begins is not known.
bool nebeneinander(const std::vector<std::pair<double, std::u16string>>& zeilen) {
  constexpr double GLEICH = 1;  // points
  const auto gleichHoch = [](const auto& a, const auto& b) {
    return b.first - a.first < GLEICH && !istMinus(a.second) && !istMinus(b.second);
  };
  return std::ranges::adjacent_find(zeilen, gleichHoch) != zeilen.end();
}

}  // namespace

std::vector<GanzeReihe> ganzeReihen(const std::u16string& t, const std::vector<Tabellenzelle>& zellen) {
  std::vector<GanzeReihe> aus;
  const auto anfang = [&](const Tabellenzelle& z) { return z.ort + (t[z.ort] == u' '); };
  for (auto von = zellen.begin(); von != zellen.end();) {
    const auto bis = std::find_if(von, zellen.end(), [&](const Tabellenzelle& z) { return z.reihe != von->reihe; });
    if (von->reihe > 0) {
      std::map<size_t, std::vector<std::pair<double, std::u16string>>> spalten;
      std::map<size_t, std::vector<std::pair<size_t, size_t>>> orte;
      GanzeReihe ganz{.von = von->ort};
      for (auto z = von; z != bis; ++z) {
        size_t ende = std::min(t.find_first_of(UMBRUECHE, z->ort), t.size());
        ganz.bis = std::max(ganz.bis, ende);
        if (z + 1 != bis && (z + 1)->ort < ende)
          ende = (z + 1)->ort;
        else
          ende += ende < t.size() && t[ende] == TRENNMARKE;
        spalten[z->spalte].emplace_back(-z->hoehe, t.substr(anfang(*z), ende - anfang(*z)));
        orte[z->spalte].emplace_back(anfang(*z), ende);
      }
      bool sicher = true;
      for (auto& [nummer, zeilen] : spalten) {
        std::ranges::stable_sort(zeilen, {}, &std::pair<double, std::u16string>::first);
        sicher = sicher && !nebeneinander(zeilen);
        std::u16string zelle;
        for (const auto& [_, zeile] : zeilen) zelleFortsetzen(zelle, zeile);
        if (zelle.find(TRENNMARKE) != zelle.npos) zelle = zuUtf16(stricheAufgeloest(zelle, t));
        ganz.zellen.push_back({nummer, std::move(zelle), std::move(orte[nummer])});
      }
      if (sicher) aus.push_back(std::move(ganz));
    }
    von = bis;
  }
  return aus;
}

namespace {

struct Reihung {
  size_t getrennte = 0;  // lines that stand beside others on the page, and in another row all the same
  size_t ganze = 0;      // rows whose cells have several lines
};

Reihung reihung(const PdfPageText& text) {
  constexpr double GLEICH = 1;  // points
  const std::vector<GanzeReihe> ganze = ganzeReihen(text.fullText, tabellenzellen(text));
  std::vector<std::pair<double, size_t>> hoehen;  // of each line, and its row
  const std::u16string& t = text.fullText;
  for (size_t von = 0, bis = 0; von < t.size(); von = bis + 1) {
    bis = std::min(t.find_first_of(UMBRUECHE, von), t.size());
    std::vector<double> unten;
    for (size_t i = von; i < bis; ++i)
      if (!text.tinte[i].leer())
        unten.push_back(standhoehe(t[i], gelesen(text.tinte[i], text.getFragmentForTextIndex(int(i))->direction)));
    if (unten.empty()) continue;
    std::ranges::nth_element(unten, unten.begin() + long(unten.size() / 2));
    const auto reihe = std::ranges::find_if(ganze, [&](const GanzeReihe& r) { return r.von <= von && von < r.bis; });
    hoehen.emplace_back(unten[unten.size() / 2], reihe == ganze.end() ? von : reihe->von);
  }
  std::ranges::sort(hoehen);
  Reihung aus{.ganze = ganze.size()};
  for (size_t i = 1; i < hoehen.size(); ++i)
    aus.getrennte += hoehen[i].first - hoehen[i - 1].first < GLEICH && hoehen[i].second != hoehen[i - 1].second;
  return aus;
}

}  // namespace

std::optional<PdfPageRawText> tabellenOrdnen(const PdfPageRawText& text) {
  auto mitSpaeten = zellenEinordnen(text), inReihen = reihenOrdnen(text, true);
  if (!inReihen) return mitSpaeten;
  const Reihung eine = reihung(*seitentextAufbauen(mitSpaeten ? *mitSpaeten : text, 1)),
                andere = reihung(*seitentextAufbauen(*inReihen, 1));
  return andere.getrennte + std::max(eine.ganze, andere.ganze) < eine.getrennte + andere.ganze ? inReihen : mitSpaeten;
}

namespace {

std::u16string mitTabs(const GanzeReihe& reihe) {
  std::u16string aus;
  size_t spalte = 0;
  for (const GanzeZelle& z : reihe.zellen) {
    aus.append(z.spalte - std::exchange(spalte, z.spalte), u'\t');
    aus += z.text;
  }
  return aus;
}

struct Scanzeile {
  size_t von, bis;
  double links, rechts, mitte = 0, unten = 0;  // the last two of its letters on average

  double hoehe(double neigung) const { return unten - neigung * mitte; }
};

std::vector<Scanzeile> scanzeilen(const std::u16string& t, const std::vector<PdfRechteck>& kaesten) {
  std::vector<Scanzeile> aus;
  for (size_t von = 0, bis = 0; von < t.size(); von = bis + 1) {
    bis = std::min(t.find_first_of(UMBRUECHE, von), t.size());
    Scanzeile z{von, std::min(bis + 1, t.size()), std::numeric_limits<double>::max(), 0};
    double anzahl = 0;
    for (size_t i = von; i < bis; ++i) {
      const PdfRechteck& r = kaesten[i];
      if (r.leer()) continue;
      z.links = std::min(z.links, r.links), z.rechts = std::max(z.rechts, r.rechts);
      z.mitte += r.mitte().x, z.unten += r.unten, ++anzahl;
    }
    if (anzahl == 0) continue;
    z.mitte /= anzahl, z.unten /= anzahl;
    aus.push_back(z);
  }
  return aus;
}

// How much the lines of an askew scan rise for each point to the right. Text recognition lays each line level: only at
// the right slope do the cells of its rows meet.
double scanneigung(const PdfPageText& text) {
  constexpr double WEITESTE = 0.03, SCHRITT = 0.0005, NAH = 1;  // … points
  constexpr size_t MEISTE = 400;                                // lines
  std::vector<Scanzeile> zeilen = scanzeilen(text.fullText, text.tinte);
  if (zeilen.size() > MEISTE) zeilen.resize(MEISTE);
  const auto treffen = [&](double neigung) {
    const auto hoehe = [&](const Scanzeile& z) { return z.hoehe(neigung); };
    std::ranges::sort(zeilen, {}, hoehe);
    int aus = 0;
    for (size_t i = 0; i < zeilen.size(); ++i)
      for (size_t k = i + 1; k < zeilen.size() && hoehe(zeilen[k]) - hoehe(zeilen[i]) < NAH; ++k)
        aus += zeilen[i].rechts < zeilen[k].links || zeilen[k].rechts < zeilen[i].links;
    return aus;
  };
  const int gerade = treffen(0);
  double summe = 0;
  int meiste = gerade + gerade / 4 + 2, beste = 0;  // clearly more than on a straight one
  for (double n = -WEITESTE; n < WEITESTE; n += SCHRITT) {
    const int hier = treffen(n);
    if (hier > meiste) meiste = hier, summe = beste = 0;
    if (hier == meiste) summe += n, ++beste;
  }
  return beste > 0 ? summe / beste : 0;
}

// What people see of it; nothing where words run to the left.
PdfPageRawText ausschnitt(const PdfPageText& text, const Textteil& teil) {
  PdfPageRawText aus;
  std::vector<size_t> orte;  // of its letters in `text`
  size_t danach = 0;         // behind the last letter
  for (const PdfPageTextFragment& f : text.fragments) {
    const size_t von = std::max(size_t(f.index), teil.von), bis = std::min(size_t(f.end()), teil.bis);
    if (von >= bis) continue;
    if (f.direction == PdfTextDirection::rtl) return {};
    const uint8_t drehung = f.direction == PdfTextDirection::hinauf ? 1 : f.direction == PdfTextDirection::vrtl ? 3 : 0;
    for (size_t i = von; i < bis; ++i) {
      if (i < teil.ohne.size() && teil.ohne[i]) continue;
      if (!aus.fullText.empty() && UMBRUECHE.find(aus.fullText.back()) == UMBRUECHE.npos &&
          text.fullText.find_first_of(UMBRUECHE, danach) < i) {
        aus.fullText += u'\n';
        aus.charRects.emplace_back();
        orte.push_back(danach);
        if (!text.angaben.empty()) aus.angaben.emplace_back();
      }
      aus.fullText += text.fullText[i];
      aus.charRects.push_back(text.tinte[i]);
      orte.push_back(i);
      if (!text.angaben.empty()) aus.angaben.push_back(text.angaben[i]);
      danach = i + 1;
    }
    aus.drehung.resize(aus.fullText.size(), drehung);
  }
  aus.erkannt = text.erkannt;
  const bool aufrecht = std::ranges::count(aus.drehung, 0) == std::ssize(aus.drehung);
  if (const double neigung = text.erkannt && aufrecht ? scanneigung(text) : 0; neigung != 0) {
    std::vector<double> mitten(
        text.fullText.size());  // of whole lines: a selected part must be found on the page again
    for (const Scanzeile& z : scanzeilen(text.fullText, text.tinte))
      std::fill(mitten.begin() + long(z.von), mitten.begin() + long(z.bis), z.mitte);
    for (size_t i = 0; i < orte.size(); ++i)
      aus.charRects[i] = aus.charRects[i].verschoben(0, -neigung * mitten[orte[i]]);
  }
  return aus;
}

}  // namespace

std::vector<SpaeteZelle> spaeteZellen(const PdfPageText& text) { return spaeteZellen(ausschnitt(text, {})); }

std::vector<SpaeteZelle> mitgewaehlt(const PdfPageText& text, const std::vector<SpaeteZelle>& spaete, size_t von,
                                     size_t bis) {
  const size_t ende = std::min(bis, text.fullText.size());
  if (von >= ende) return {};
  const bool eine = text.fullText.find_first_of(UMBRUECHE, von) >= ende;
  if (eine && text.fullText.find(u' ', von) >= ende) return {};
  const auto dazwischen = [&](const SpaeteZelle& z) {
    const double ort = text.tinte[z.von].links;
    return text.tinte[von].rechts < ort && ort < text.tinte[ende - 1].links;
  };
  std::vector<SpaeteZelle> aus;
  for (const SpaeteZelle& z : spaete)
    if ((z.von < von || z.bis > ende) && z.reiheVon >= von && z.reiheBis <= ende + 1 && (!eine || dazwischen(z)))
      aus.push_back(z);
  return aus;
}

namespace {

Textteil mitSpaetenZellen(const PdfPageText& text, const Textteil& teil) {
  const size_t laenge = text.fullText.size(), ende = std::min(teil.bis, laenge);
  Textteil aus{.ohne = std::vector<bool>(laenge, true)};
  const auto dazu = [&](size_t von, size_t bis) {
    for (size_t i = von; i < bis; ++i) aus.ohne[i] = i < teil.ohne.size() && teil.ohne[i];
  };
  dazu(teil.von, ende);
  for (const SpaeteZelle& z : mitgewaehlt(text, spaeteZellen(text), teil.von, ende)) dazu(z.von, z.bis);
  return aus;
}

std::u16string zeilenweise(const PdfPageText& text, const Textteil& teil) {
  const std::u16string& t = text.fullText;
  const std::vector<Tabellenzelle> zellen = tabellenzellen(text);
  std::vector<size_t> enden(t.size());
  for (const Tabellenzelle& z : zellen) enden[z.ort] = z.spalten;
  const size_t von = teil.von, bis = std::min(teil.bis, t.size());
  const bool mehrere = von < bis && t.find_first_of(UMBRUECHE, von) < bis - 1;
  const auto verborgen = [&](size_t i) { return i < teil.ohne.size() && teil.ohne[i]; };
  std::map<size_t, std::pair<size_t, std::u16string>> ganze;  // where they begin; where they end, and their texts
  for (const GanzeReihe& r : ganzeReihen(t, zellen)) ganze.emplace(r.von, std::pair(r.bis, mitTabs(r)));
  std::u16string aus;
  if (mehrere && von > 0) {  // cells that were not selected are empty ones
    const size_t umbruch = t.find_last_of(UMBRUECHE, von - 1);
    for (size_t i = umbruch == t.npos ? 0 : umbruch + 1; i < von; ++i) aus.append(enden[i], u'\t');
  }
  // The selection may begin in the middle of a row's first cell.
  const auto ganzAb = [&](size_t i, size_t anfang, size_t ende, const std::u16string& reihe) {
    const std::u16string_view davor = std::u16string_view(t).substr(anfang, i - anfang);
    return i < ende && ende <= bis && (i == anfang || (i == von && reihe.starts_with(davor))) &&
           std::ranges::none_of(std::views::iota(i, ende), verborgen);
  };
  for (size_t i = von; i < bis; ++i) {
    if (auto reihe = ganze.upper_bound(i);
        reihe != ganze.begin() &&
        ganzAb(i, std::prev(reihe)->first, std::prev(reihe)->second.first, std::prev(reihe)->second.second)) {
      --reihe;
      aus += reihe->second.second.substr(i - reihe->first);
      i = reihe->second.first;
      if (i == bis) break;
    }
    if (t[i] == u' ' || mehrere) aus.append(enden[i], u'\t');
    if (!verborgen(i) && (t[i] != u' ' || enden[i] == 0)) aus += t[i];
  }
  if (aus.ends_with(u'\n') && t[bis - 1] != u'\n') aus.pop_back();
  return betraegeFuerTabellen(aus);
}

// A few rows alone do not tell where their late cells belong: the whole page does. Nothing where others stand between
// these letters.
std::u16string wieAufDerSeite(const PdfPageText& text, const Textteil& teil, const PdfPageRawText& gewaehlte) {
  using Ort = std::tuple<char16_t, double, double>;
  std::set<Ort> orte;
  for (size_t i = 0; i < gewaehlte.fullText.size(); ++i)
    orte.emplace(gewaehlte.fullText[i], gewaehlte.charRects[i].links, gewaehlte.charRects[i].unten);
  const auto geordnet = tabellenOrdnen(ausschnitt(text, {.ohne = teil.ohne}));
  if (!geordnet) return {};
  const auto seite = seitentextAufbauen(*geordnet, text.pageNumber);
  size_t von = seite->fullText.size(), bis = 0, andere = 0;
  for (size_t i = 0, seither = 0; i < seite->fullText.size(); ++i) {
    const PdfRechteck& r = seite->tinte[i];
    if (r.leer() || seite->fullText[i] == u' ') continue;
    if (!orte.contains({seite->fullText[i], r.links, r.unten})) {
      ++seither;
      continue;
    }
    if (bis > 0) andere += seither;
    seither = 0;
    von = std::min(von, i);
    bis = i + 1;
  }
  return bis == 0 || andere > 0 ? std::u16string() : zeilenweise(*seite, {.von = von, .bis = bis});
}

std::u16string nachPlaetzen(const PdfPageText& text, const Textteil& teil) {
  const PdfPageRawText roh = ausschnitt(text, mitSpaetenZellen(text, teil));
  const bool spaete = roh.fullText.size() > ausschnitt(text, teil).fullText.size();
  if (std::u16string ganz = spaete ? wieAufDerSeite(text, teil, roh) : std::u16string(); !ganz.empty()) return ganz;
  const auto geordnet = tabellenOrdnen(roh);
  return geordnet ? zeilenweise(*seitentextAufbauen(*geordnet, text.pageNumber), {}) : zeilenweise(text, teil);
}

// What stands around the tables of a tagged file: those must not tell the columns of anything else.
std::u16string danebenGelesen(const PdfPageText& text, const Textteil& teil) {
  const PdfPageRawText roh = ausschnitt(text, teil);
  if (roh.fullText.empty()) return zeilenweise(text, teil);
  return nachPlaetzen(*seitentextAufbauen(roh, text.pageNumber), {});
}

// A row of which only some cells were selected alone begins with the first of them.
std::u16string alsReihen(const Dateitabelle& tabelle) {
  std::vector<std::string> reihen;
  for (std::vector<std::u16string> zellen : tabelle.reihen) {
    if (tabelle.reihen.size() == 1)
      zellen.erase(zellen.begin(), std::ranges::find_if_not(zellen, &std::u16string::empty));
    std::vector<std::string> reihe;
    for (std::u16string& z : zellen) {
      std::ranges::replace(z, u'\n', u' ');
      reihe.push_back(zuUtf8(z));
    }
    reihen.push_back(verbunden(reihe, "\t"));
  }
  return betraegeFuerTabellen(zuUtf16(verbunden(reihen, "\n")));
}

// Who drags from one cell to another means all between them. Many files have the lines of a row one after another: what
// is broken in its cells comes behind the last amount, or before the first one.
std::vector<bool> mitZellenDazwischen(const PdfPageText& text, const Textteil& teil) {
  using Ort = std::pair<int, int>;  // row and column
  std::vector<bool> aus(text.angaben.size());
  std::map<int, std::pair<Ort, Ort>> enden;  // the first and the last selected cell of each table
  const auto zelle = [&](size_t i) -> const Dateizelle& { return text.zellen[size_t(text.angaben[i].zelle) - 1]; };
  for (size_t i = teil.von; i < std::min(teil.bis, aus.size()); ++i) {
    aus[i] = true;
    if (text.angaben[i].zelle == 0 || text.tinte[i].leer()) continue;
    const Ort ort{zelle(i).reihe, zelle(i).spalte};
    enden.try_emplace(zelle(i).tabelle, ort, ort).first->second.second = ort;
  }
  for (size_t i = 0; i < aus.size(); ++i) {
    if (i < teil.ohne.size() && teil.ohne[i]) {
      aus[i] = false;
    } else if (text.angaben[i].zelle > 0) {
      const Ort ort{zelle(i).reihe, zelle(i).spalte};
      const auto e = enden.find(zelle(i).tabelle);
      if (e != enden.end() && e->second.first < ort && ort < e->second.second) aus[i] = true;
    }
  }
  return aus;
}

std::u16string mitDateitabellen(const PdfPageText& text, const Textteil& teil) {
  const size_t bis = std::min(teil.bis, text.fullText.size());
  const std::vector<bool> dabei = mitZellenDazwischen(text, teil);
  const std::vector<Dateitabelle> tabellen = dateitabellen(text, [&](size_t i) { return dabei[i]; });
  std::set<int> offen;
  for (const Dateitabelle& t : tabellen) offen.insert(t.nummer);
  std::vector<std::string> aus;
  size_t von = teil.von;  // behind the last cell
  const auto daneben = [&](size_t ende) {
    const std::u16string_view hier = std::u16string_view(text.fullText).substr(von, ende - von);
    if (hier.find_first_not_of(u" \n") == hier.npos) return;
    von += hier.find_first_not_of(u" \n");
    ende -= hier.size() - hier.find_last_not_of(u" \n") - 1;
    const std::string dort = zuUtf8(danebenGelesen(text, {.von = von, .bis = ende, .ohne = teil.ohne}));
    if (dort.find_first_not_of(" \t\n") != dort.npos) aus.push_back(dort);  // all of it may be hidden
  };
  for (size_t i = teil.von; i < bis; ++i) {
    if (text.angaben[i].zelle == 0) continue;
    daneben(i);
    von = i + 1;
    const int nummer = text.zellen[size_t(text.angaben[i].zelle) - 1].tabelle;
    if (offen.erase(nummer) > 0)
      aus.push_back(zuUtf8(alsReihen(*std::ranges::find(tabellen, nummer, &Dateitabelle::nummer))));
  }
  daneben(bis);
  return zuUtf16(verbunden(aus, "\n"));
}

}  // namespace

std::u16string mitTabulatoren(const PdfPageText& text, const Textteil& teil) {
  const bool hatZellen = std::ranges::any_of(text.angaben, [](const Zeichenangabe& a) { return a.zelle > 0; });
  return hatZellen ? mitDateitabellen(text, teil) : nachPlaetzen(text, teil);
}

}  // namespace ostrel
