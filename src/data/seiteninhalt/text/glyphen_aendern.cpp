#include "data/seiteninhalt/text/glyphen_aendern.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "data/seiteninhalt/text/aufbaumasse.h"
#include "data/seiteninhalt/text/textunterschied.h"
#include "grund/leserichtung.h"

namespace ostrel {

namespace {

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
  double tausendstel = 0;  // what a TJ number of 1 moves back, in points
  double geviert = 0;      // the font size as it appears
};

class Zeile {
 public:
  std::vector<Zeilenteil> teile{};
  std::vector<Stelle> stellen{};

  bool dazu(const Malobjekt& o, const Textstueck& stueck, const Codetafel& tafel) {
    std::vector<Stelle> glyphen;
    if (!lesen(o, stueck, glyphen)) return false;
    for (Stelle& s : glyphen) {
      const auto text = tafel.texte.find(s.glyphe.code);
      if (text == tafel.texte.end()) return false;
      s.text = text->second;
      stellen.push_back(std::move(s));
    }
    return true;
  }

  // A sign that the text does not tell: it stands among the glyphs without one.
  bool zeichenDazu(const Malobjekt& o, const Textstueck& stueck) {
    std::vector<Stelle> glyphen;
    if (!lesen(o, stueck, glyphen) || glyphen.empty()) return false;
    const auto ort = std::ranges::find_if(stellen, [&](const Stelle& s) { return s.von >= glyphen[0].von - 0.01; });
    stellen.insert(ort, glyphen.begin(), glyphen.end());
    return true;
  }

  // The glyph of each character that is no blank. Empty when the line does not say what is expected.
  std::vector<size_t> glyphenVon(const std::u32string& text) const {
    std::vector<size_t> aus;
    std::u32string hier;
    for (size_t i = 0; i < stellen.size(); ++i)
      for (const char32_t c : stellen[i].text)
        if (!istLeerraum(c)) {
          aus.push_back(i);
          hier += c;
        }
    std::u32string erwartet = text;
    std::erase_if(erwartet, istLeerraum);
    return hier == erwartet ? aus : std::vector<size_t>();
  }

 private:
  bool lesen(const Malobjekt& o, const Textstueck& stueck, std::vector<Stelle>& ziel) {
    const InhaltSchrift& f = *o.schrift;
    // Vertical lines run down, against the direction in which their places count.
    const PdfPunkt achse = f.senkrecht ? PdfPunkt{-o.zeile.c, -o.zeile.d} : PdfPunkt{o.zeile.a, o.zeile.b};
    const double lang = laenge(achse);
    if (!f.codesSicher || !f.breitenSicher || !(lang > 0) || !(o.grad > 0)) return false;
    const PdfPunkt richtung = achse * (1 / lang);
    if (teile.empty()) _richtung = richtung;
    if (abstand(richtung, _richtung) > 0.001) return false;
    const auto ort = [&](double x) {
      return skalar(f.senkrecht ? o.zeile.punkt(0, x) : o.zeile.punkt(x, 0), _richtung);
    };
    teile.push_back({&o, stueck.index, ort(0), (f.senkrecht ? -lang : lang) * o.grad / 1000, stueck.groesse});
    for (const Glyphe& g : o.glyphen) ziel.push_back({teile.size() - 1, g, {}, ort(g.x), ort(g.x + g.breite)});
    return true;
  }

  PdfPunkt _richtung{};
};

// The glyphs [von, bis) make room for new ones that begin at `anfang`; what follows stood at `ende`.
struct Schnitt {
  size_t von = 0, bis = 0;
  size_t teil = 0;  // the object that the new ones join
  double anfang = 0, ende = 0;
  bool fest = false;  // what follows stays where it is
  std::u32string neu{};
};

std::optional<Schnitt> schnitt(const Zeile& zeile, const std::u32string& alt, Textunterschied u) {
  const std::vector<size_t> glyphen = zeile.glyphenVon(alt);
  if (glyphen.empty()) return {};
  const auto davor = [&](size_t ort) {
    return size_t(std::count_if(alt.begin(), alt.begin() + long(ort), [](char32_t c) { return !istLeerraum(c); }));
  };
  size_t a = davor(u.von), b = davor(u.bis);
  // A glyph can stand for several characters: it goes as a whole.
  while (a > 0 && a < glyphen.size() && glyphen[a] == glyphen[a - 1]) {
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
  const bool vorLeerraum = u.bis < alt.size() && istLeerraum(alt[u.bis]);
  const bool inLuecke = nachLeerraum && vorLeerraum && u.von == u.bis;  // goes on with what stands before a column
  if (a == 0 || (nachLeerraum && !inLuecke && a < glyphen.size())) {
    aus.von = glyphen[a];
    aus.teil = s[aus.von].objekt;
    aus.anfang = s[aus.von].von;
  } else {
    aus.von = glyphen[a - 1] + 1;
    aus.teil = s[aus.von - 1].objekt;
    aus.anfang = s[aus.von - 1].bis;
    if (nachLeerraum) u.neu.insert(u.neu.begin(), ' ');
  }
  if (b < glyphen.size() && !vorLeerraum) {
    aus.bis = glyphen[b];
    aus.ende = s[aus.bis].von;
  } else if (b == 0) {
    aus.bis = aus.von;
    aus.ende = aus.anfang;
    u.neu += ' ';
  } else {
    aus.bis = glyphen[b - 1] + 1;
    aus.ende = s[aus.bis - 1].bis;
  }
  if (aus.bis < aus.von) {  // something new between two blanks
    aus.bis = aus.von;
    aus.ende = aus.anfang;
    u.neu += ' ';
  }
  for (size_t i = aus.von; i < aus.bis; ++i)
    if (s[i].text.empty()) return {};                   // a sign among words that go
  if (aus.von < aus.bis) aus.teil = s[aus.von].objekt;  // what takes the place of others looks like them
  aus.neu = std::move(u.neu);
  return aus;
}

// Whether what takes the place of these glyphs has two looks, too.
bool zweiBilder(const Zeile& zeile, const Schnitt& s) {
  std::u32string alt;
  for (size_t i = s.von; i < s.bis; ++i) {
    if (i > s.von) {
      const Zeilenteil &a = zeile.teile[zeile.stellen[i - 1].objekt], &b = zeile.teile[zeile.stellen[i].objekt];
      const bool anders = a.objekt->schrift != b.objekt->schrift ||
                          a.objekt->farbeFuellung != b.objekt->farbeFuellung ||
                          std::fabs(a.geviert - b.geviert) > mass::GLEICH * a.geviert;
      std::u32string ganz = alt;
      for (size_t k = i; anders && k < s.bis; ++k) ganz += zeile.stellen[k].text;
      const auto ort = anders ? neueGrenze(ganz, alt.size(), s.neu) : std::nullopt;
      if (ort && *ort > 0 && *ort < s.neu.size()) return true;
    }
    alt += zeile.stellen[i].text;
  }
  return false;
}

// Word by word, so that those between two changes keep their look; as one where changes share a glyph.
std::optional<std::vector<Schnitt>> schnitte(const Zeile& zeile, const std::u32string& alt, const std::u32string& neu,
                                             bool hinterWort, const Texteingaben& eingaben) {
  std::vector<Schnitt> aus;
  for (Textunterschied& u : unterschiede(alt, neu, eingaben)) {
    if (hinterWort && u.von == u.bis && u.von > 0 && u.neu.ends_with(U' ') && alt[u.von - 1] == U' ') {
      u.neu = U' ' + u.neu.substr(0, u.neu.size() - 1);
      u.bis = --u.von;
    }
    auto s = schnitt(zeile, alt, u);
    if (!s) return {};
    if (!aus.empty() && s->von < aus.back().bis) {
      s = schnitt(zeile, alt, Textunterschied(alt, neu));
      return s ? std::optional(std::vector{std::move(*s)}) : std::nullopt;
    }
    aus.push_back(std::move(*s));
  }
  return aus;
}

// ---------------------------------------------------------------- the new line

class Neusatz {
 public:
  explicit Neusatz(const Zeile& zeile) : _zeile(zeile) {}

  // The next change of the line. `codes` are those of the new characters, empty ones for blanks that the font lacks.
  void setzen(Schnitt schnitt, const std::vector<std::string>& codes) {
    const Zeilenteil& t = _zeile.teile[schnitt.teil];
    const double leer = wortluecke(t) - sperrung(schnitt.teil);
    const Malobjekt& o = *t.objekt;
    const double anders = sperrung(schnitt.teil) - zeichenabstand(t);
    std::vector<Stelle> neue;
    double x = schnitt.anfang;
    for (size_t i = 0; i < codes.size(); ++i) {
      if (codes[i].empty()) {
        x += leer;
        continue;
      }
      const InhaltSchrift::Code wert = o.schrift->code(codes[i], 0);
      const bool wortabstand = wert.wert == ' ' && wert.bytes == 1;
      Stelle s{.objekt = schnitt.teil, .text = std::u32string(1, schnitt.neu[i]), .von = x};
      s.glyphe.code = codes[i];
      s.glyphe.weiter = -o.schrift->breite(wert) -
                        (o.textstand.zeichenabstand + (wortabstand ? o.textstand.wortabstand : 0)) * 1000 / o.grad;
      x += istLeer(s) ? leer : anders - s.glyphe.weiter * t.tausendstel;
      s.bis = x;
      neue.push_back(std::move(s));
    }
    const double laenger = x - schnitt.ende;
    _laenger += laenger;
    _wechsel.push_back({std::move(schnitt), std::move(neue), laenger});
  }
  double laenger() const { return _laenger; }
  bool verdraengt() const { return _verdraengt; }
  bool getippt() const { return _getippt; }
  double anfang() const { return _alle.empty() ? 1e9 : std::ranges::min_element(_alle, {}, &Stelle::von)->von; }
  double ende() const { return _alle.empty() ? -1e9 : std::ranges::max_element(_alle, {}, &Stelle::bis)->bis; }

  // In a table of contents the dots before the number give way, and the number stays. False when they are too few, or
  // when the number itself changed its width.
  bool punkteAusgleichen() {
    if (std::fabs(_laenger) < 0.01) return true;
    constexpr int WENIGSTE = 3;
    const std::vector<Stelle>& s = _zeile.stellen;
    const auto punkt = [&](size_t i) { return s[i].text == U"."; };
    const size_t ab = _wechsel.back().schnitt.bis;
    size_t von = ab, bis = ab;  // the next run of dots, with blanks between them
    for (size_t i = ab; i < s.size() && von == bis; ++i) {
      if (!punkt(i) && !istLeer(s[i])) continue;
      size_t ende = i;
      while (ende < s.size() && (punkt(ende) || istLeer(s[ende]))) ++ende;
      if (std::count_if(s.begin() + long(i), s.begin() + long(ende), [](const Stelle& x) { return x.text == U"."; }) >
          WENIGSTE)
        von = i, bis = ende;
      i = ende;
    }
    if (von == bis) return false;
    std::vector<size_t> punkte;
    for (size_t i = von; i < bis; ++i)
      if (punkt(i)) punkte.push_back(i);
    if (punkte.size() < 2) return false;
    const double schritt = (s[punkte.back()].von - s[punkte[0]].von) / double(punkte.size() - 1);
    if (!(schritt > 0)) return false;
    Schnitt schnitt{.von = punkte[0], .bis = punkte[0], .teil = s[punkte[0]].objekt, .fest = true};
    std::vector<Stelle> neue;
    size_t davor = punkte[0];
    while (davor > 0 && istLeer(s[davor - 1])) --davor;
    const double luecke = davor == 0 ? 0 : s[punkte[0]].von - s[davor - 1].bis;
    const double frei = luecke - _laenger;  // if all dots stay
    constexpr double NAH = 0.3;             // of the way from dot to dot
    int weg = 0;
    if (frei < -NAH * schritt) weg = int(std::ceil(-frei / schritt - NAH));
    if (frei > std::max(luecke, schritt)) weg = -int(frei / schritt);
    if (weg + WENIGSTE > std::ssize(punkte)) return false;
    if (weg > 0) schnitt.bis = punkte[size_t(weg)];
    for (int i = weg; i < 0; ++i) {
      Stelle neu = s[punkte[0]];
      verschieben(neu, i * schritt);
      neue.push_back(std::move(neu));
    }
    _wechsel.push_back({std::move(schnitt), std::move(neue), -_laenger});
    _laenger = 0;
    return true;
  }

  // Answers false when the words would stand too close or too far apart, or the next one has room now.
  bool verteilen(const Glyphenaenderung::Platz& platz) {
    const TextAusrichtung ausrichtung = platz.ausrichtung;
    const std::vector<Stelle>& alte = _zeile.stellen;
    _neuerOrt.assign(alte.size(), 0);
    size_t i = 0;
    double weg = 0, davor = alte.empty() ? 0 : alte[0].von;  // where what stood before ended
    size_t ab = 0, fest = 0;  // the first old glyph behind the last change, and how many stand before it now
    const size_t spalte = platz.getippteSpalten ? 2 : 3;  // blanks: so reports in typewriter letters part columns
    const auto leereVor = [&](size_t k) {
      size_t von = k;
      while (von > 0 && istLeer(alte[von - 1])) --von;
      return von > 0 && k - von >= spalte && ausrichtung == TextAusrichtung::links && !istLeer(alte[k]) ? k - von : 0;
    };
    const auto ohneLeere = [&](double ende) {  // that the next glyph covers
      while (_alle.size() > fest && istLeer(_alle.back()) && _alle.back().bis > ende + 0.01) _alle.pop_back();
      for (size_t& ort : _neuerOrt) ort = std::min(ort, _alle.size() - 1);  // of those that went
    };
    const auto antwort = [&](size_t k, double em) {  // "☐ yes  ☐ no" has no columns: the next answer makes way
      size_t wort = k + 1;
      while (wort < alte.size() && istLeer(alte[wort])) ++wort;
      return istAnkreuzzeichen(alte[k].text) && wort < alte.size() && !istAnkreuzzeichen(alte[wort].text) &&
             alte[wort].von - alte[k].bis < mass::WORTLUECKE * em;
    };
    const auto bis = [&](size_t ende) {
      for (; i < ende; ++i) {
        if (const size_t leere = leereVor(i); leere > 0 && i - leere >= ab && weg != 0) {
          const double weit = alte[i].von - alte[i - leere - 1].bis;
          weg = std::max(0.0, weg - weit + weit / double(leere));
          _verdraengt = _verdraengt || (weg > 0 && !antwort(i, _zeile.teile[alte[i].objekt].geviert));
          _getippt = true;
          ohneLeere(alte[i].von + weg);
        }
        // Columns that stand apart stay where they are as long as there is room, and go no further than they must.
        const double em = _zeile.teile[alte[i].objekt].geviert, luecke = alte[i].von - davor;
        if (ausrichtung == TextAusrichtung::links && luecke > mass::WORTLUECKE * em) {
          weg = std::max(0.0, weg - luecke + mass::VOR_SPALTE * em);
          _verdraengt = _verdraengt || (weg > 0 && !antwort(i, em));
        }
        _neuerOrt[i] = _alle.size();
        _alle.push_back(alte[i]);
        verschieben(_alle.back(), weg);
        davor = alte[i].bis;
      }
    };
    for (Wechsel& w : _wechsel) {
      bis(w.schnitt.von);
      if (w.schnitt.fest) weg = w.laenger = 0;
      // An amount grows to the left.
      const size_t leere = w.schnitt.von < alte.size() ? leereVor(w.schnitt.von) : 0;
      const auto hatPlatz = [&] {  // one blank stays
        const double weit = alte[w.schnitt.von].von - alte[w.schnitt.von - leere - 1].bis;
        return w.laenger < weit - weit / double(leere) + 0.01;
      };
      const bool betrag = weg == 0 && leere > 0 && hatPlatz() && zahlBeginnt(alte, w.schnitt.von) &&
                          (w.neue.empty() || zahlBeginnt(w.neue, 0));
      if (betrag) {
        if (!w.neue.empty()) ohneLeere(w.neue[0].von - w.laenger);
        weg = -w.laenger;
        _getippt = true;
      }
      w.ort = _alle.size();
      for (const Stelle& s : w.neue) {
        _alle.push_back(s);
        verschieben(_alle.back(), weg);
      }
      weg += w.laenger;
      fest = _alle.size();
      ab = i = w.schnitt.bis;
      if (i > 0) davor = std::max(alte[i - 1].bis, w.schnitt.ende);
    }
    bis(alte.size());
    if (ausrichtung == TextAusrichtung::links) return true;
    if (ausrichtung != TextAusrichtung::block) {
      const double versatz = ausrichtung == TextAusrichtung::rechts ? -_laenger : -_laenger / 2;
      for (Stelle& s : _alle) verschieben(s, versatz);
      return true;
    }
    return ausgleichen(platz.schrumpfen);
  }

  std::vector<std::optional<Glyphenaenderung::Ort>> neueOrte(const std::u32string& alt) const {
    std::vector<std::optional<Glyphenaenderung::Ort>> aus;
    for (const size_t i : _zeile.glyphenVon(alt)) {
      const auto wechsel =
          std::ranges::find_if(_wechsel, [&](const Wechsel& w) { return i >= w.schnitt.von && i < w.schnitt.bis; });
      if (wechsel == _wechsel.end()) {
        aus.push_back({{_alle[_neuerOrt[i]].von, wortende(i)}});
        continue;
      }
      std::optional<Glyphenaenderung::Ort> ersatz;  // of what went
      for (size_t k = wechsel->ort; k < wechsel->ort + wechsel->neue.size(); ++k)
        if (!istLeer(_alle[k])) ersatz = {ersatz ? ersatz->von : _alle[k].von, _alle[k].bis};
      aus.push_back(ersatz);
    }
    return aus;
  }

  void eintragen(InhaltUmbau& umbau) const {
    for (size_t k = 0; k < _zeile.teile.size(); ++k) teilEintragen(k, umbau);
  }

 private:
  static constexpr double LEER = 0.278;  // font sizes: a usual blank

  // Of an old glyph, with what was typed on to its word: "Ahrens" became "Ahrens-Petersen".
  double wortende(size_t alte) const {
    double ende = _alle[_neuerOrt[alte]].bis;
    const auto dahinter = std::ranges::find_if(
        _wechsel, [&](const Wechsel& w) { return w.schnitt.von == alte + 1 && w.schnitt.bis == alte + 1; });
    if (dahinter == _wechsel.end()) return ende;
    for (size_t k = dahinter->ort; k < dahinter->ort + dahinter->neue.size(); ++k) {
      const Stelle& s = _alle[k];
      const bool imWort = istZiffer(s) || s.text == U"-" || (!s.text.empty() && istLetter({s.text[0]}));
      if (!imWort || s.von - ende > LEER / 2 * _zeile.teile[s.objekt].geviert) break;
      ende = s.bis;
    }
    return ende;
  }

  // New blanks are as wide as the others of the line.
  double wortluecke(const Zeilenteil& t) const {
    std::vector<double> luecken;
    const Stelle* davor = nullptr;
    for (const Stelle& s : _zeile.stellen) {
      if (s.text.empty() || istLeer(s)) continue;
      const double luecke = davor && s.text != U"." ? s.von - davor->bis : 0;  // dots end where they have to
      if (luecke > 0.12 * t.geviert && luecke < t.geviert) luecken.push_back(luecke);
      davor = &s;
    }
    return mittlereLuecke(std::move(luecken)).value_or(LEER * t.geviert);
  }
  // The room between letters as it is: many programs set a wide one and take it back behind each glyph.
  double sperrung(size_t teil) const {
    std::vector<double> luecken;
    for (size_t i = 1; i < _zeile.stellen.size(); ++i) {
      const Stelle &a = _zeile.stellen[i - 1], &b = _zeile.stellen[i];
      if (a.objekt == teil && b.objekt == teil && istLetter(a.text) && istLetter(b.text))
        luecken.push_back(b.von - a.bis);
    }
    const Zeilenteil& t = _zeile.teile[teil];
    return mittlereLuecke(std::move(luecken)).value_or(sperrungOhneBeispiel(zeichenabstand(t), t.geviert));
  }
  static double zeichenabstand(const Zeilenteil& t) {
    return t.objekt->textstand.zeichenabstand * 1000 / t.objekt->grad * t.tausendstel;
  }
  static bool istLeer(const Stelle& s) { return !s.text.empty() && istLeerraum(s.text[0]); }
  static bool istZiffer(const Stelle& s) { return !s.text.empty() && s.text[0] >= U'0' && s.text[0] <= U'9'; }
  static bool zahlBeginnt(const std::vector<Stelle>& s, size_t i) {
    const bool vorzeichen = i + 1 < s.size() && (s[i].text == U"-" || s[i].text == U"−" || s[i].text == U"+");
    return istZiffer(s[i + vorzeichen]);
  }
  static void verschieben(Stelle& s, double weg) {
    s.von += weg;
    s.bis += weg;
  }
  // Spreads the difference over the gaps between the words, so that the line ends where it did.
  bool ausgleichen(double naechstesWort) {
    std::vector<size_t> anfaenge;  // of words
    double gedehnt = -_laenger;    // white beyond that of usual blanks
    for (size_t i = 1; i < _alle.size(); ++i) {
      const double em = _zeile.teile[_alle[i].objekt].geviert;
      if (!_alle[i].text.empty() && !istLeer(_alle[i]) &&
          (istLeer(_alle[i - 1]) || _alle[i].von - _alle[i - 1].bis > 0.15 * em))
        anfaenge.push_back(i);
    }
    const auto wortende = [&](size_t anfang) {
      size_t davor = anfang - 1;
      while (davor > 0 && istLeer(_alle[davor])) --davor;
      return _alle[davor].bis;
    };
    for (const size_t i : anfaenge)
      gedehnt += _alle[i].von - wortende(i) - LEER * _zeile.teile[_alle[i].objekt].geviert;
    if (_laenger < 0 && gedehnt > naechstesWort) return false;
    if (anfaenge.empty()) return std::fabs(_laenger) < 0.5;
    const double jede = -_laenger / double(anfaenge.size());
    constexpr double ENGER = 0.12, ENGSTE = 0.18, WEITER = 0.5;  // font sizes; a blank is about a quarter
    const double em = _zeile.teile[0].geviert;
    if (jede < -ENGER * em || jede > WEITER * em) return false;
    const auto zuEng = [&](size_t i) {  // the words of a line that was changed before stand closer already
      return _alle[i].von - wortende(i) + jede < ENGSTE * em;
    };
    if (jede < 0 && std::ranges::any_of(anfaenge, zuEng)) return false;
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
      g.luecke = gerundeteLuecke((x - s.von) / t.tausendstel);
      x -= (g.luecke + g.weiter) * t.tausendstel;
      summe += g.luecke + g.weiter;
      glyphen.push_back(std::move(g));
    }
    const double schluss = t.objekt->folgeHaengtAb ? t.objekt->vorschub - summe : 0;
    umbau.ersatz.push_back(
        {{t.objekt->befehl.von, t.objekt->befehl.bis}, mitGlyphen(*t.objekt, glyphen, gerundeteLuecke(schluss))});
  }
  static double gerundeteLuecke(double luecke) {
    return std::fabs(luecke) < 0.01 ? 0 : std::round(luecke * 1000) / 1000;
  }

  struct Wechsel {
    Schnitt schnitt{};
    std::vector<Stelle> neue{};
    double laenger = 0;
    size_t ort = 0;  // of the new ones in the line
  };
  const Zeile& _zeile;
  std::vector<Wechsel> _wechsel{};
  std::vector<Stelle> _alle{};
  std::vector<size_t> _neuerOrt{};  // of the old glyphs that stay
  double _laenger = 0;
  bool _verdraengt = false;
  bool _getippt = false;  // columns behind typed blanks stayed where they were
};

}  // namespace

std::optional<std::vector<std::optional<Glyphenaenderung::Ort>>> Glyphenaenderung::aendern(
    const Absatzzeile& absatzzeile, const std::u32string& alt, const std::u32string& neu, const Platz& platz,
    bool hinterWort, const Texteingaben& eingaben) {
  // What runs to the left needs more than room: its letters join, and its neighbours change sides.
  if (std::ranges::any_of(alt + neu, buchstabeVonRechts)) return {};
  Zeile zeile;
  for (const Textstueck& s : absatzzeile.stuecke)
    if (!zeile.dazu(_s.strom->objekte[size_t(s.index)], s, _tafeln.tafel(s))) return {};
  for (const Textstueck& s : absatzzeile.zeichen)
    if (!zeile.zeichenDazu(_s.strom->objekte[size_t(s.index)], s)) return {};
  auto wechsel = schnitte(zeile, textzeichen(alt), textzeichen(neu), hinterWort, eingaben);
  if (!wechsel) return {};
  Neusatz satz(zeile);
  std::set<int> textmarken;
  for (Schnitt& s : *wechsel) {
    if (s.teil >= absatzzeile.stuecke.size() || zweiBilder(zeile, s)) return {};
    const Textstueck& dort = absatzzeile.stuecke[s.teil];
    const auto codes = _tafeln.codes(dort, s.neu);
    if (!codes) return {};
    satz.setzen(std::move(s), *codes);
    const std::vector<int>& marken = _s.strom->objekte[size_t(dort.index)].textmarken;
    textmarken.insert(marken.begin(), marken.end());
  }
  if (platz.verzeichnis && !wechsel->empty() && !satz.punkteAusgleichen()) return {};
  if (-satz.laenger() > platz.schrumpfen ||
      (satz.laenger() > platz.wachsen && platz.ausrichtung != TextAusrichtung::links))
    return {};
  // Set anew, an amount behind typed blanks would come below another heading.
  if (!satz.verteilen(platz) || (satz.laenger() > platz.wachsen && !satz.getippt())) return {};
  _verdraengt = satz.verdraengt();
  _anfang = satz.anfang();
  _ende = satz.ende();
  InhaltUmbau& umbau = _lauf.umbau(_s.index);
  satz.eintragen(umbau);
  for (const int m : textmarken)
    umbau.ersatz.push_back(ohneEigenenText(_lauf.roh(), *_s.strom, _s.strom->textmarken[size_t(m)]));
  return satz.neueOrte(textzeichen(alt));
}

}  // namespace ostrel
