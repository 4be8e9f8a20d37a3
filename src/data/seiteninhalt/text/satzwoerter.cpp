#include "data/seiteninhalt/text/satzwoerter.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <ranges>
#include <span>

#include <unicode/uchar.h>

#include "data/modell/text/schrift_breiten.h"
#include "data/modell/text/silbentrennung.h"
#include "data/seiteninhalt/schriften/schrift_stil.h"
#include "data/seiteninhalt/text/aufbaumasse.h"
#include "engine/von_rechts.h"
#include "grund/akzente.h"
#include "grund/datei.h"
#include "grund/fehler.h"
#include "grund/text.h"

namespace ostrel {

namespace {

// The patterns that Debian's hyphen-de brings along; none when it is not installed.
const Silbentrennung* trennmuster() {
  static const std::optional<Silbentrennung> muster = []() -> std::optional<Silbentrennung> {
    try {
      const Bytes datei = dateiLesen("/usr/share/hyphen/hyph_de_DE.dic");
      constexpr std::string_view VORSPANN = "NEXTLEVEL\n";  // patterns for compounds, which the others cover
      const size_t ort = datei.text().find(VORSPANN);
      std::u32string text;  // Latin-1
      for (const char c : datei.text().substr(ort == std::string_view::npos ? 0 : ort + VORSPANN.size()))
        text += static_cast<unsigned char>(c);
      return Silbentrennung(zuUtf8(text));
    } catch (const DateiFehler&) {
      return {};
    }
  }();
  return muster ? &*muster : nullptr;
}

// These never begin a line, or never end one.
bool haengtAn(char32_t c) {
  return std::u32string_view(
             U"、。，．・：；？！）］｝」』】〉》〕’”ーぁぃぅぇぉっゃゅょァィゥェォッャュョ,.:;?!)]}…—،؛؟")
             .find(c) != std::u32string_view::npos;
}
bool ziehtAn(char32_t c) {
  return std::u32string_view(U"（［｛「『【〈《〔‘“([{").find(c) != std::u32string_view::npos;
}

bool istGross(char32_t c) {
  const std::string z = zeichenUtf8(c);
  return klein(z) != z;
}
bool istKlein(char32_t c) {
  const std::string z = zeichenUtf8(c);
  return gross(z) != z && !istGross(c);
}

}  // namespace

Satzwoerter::Satzwoerter(const Rahmen& rahmen)
    : _r(rahmen), _neu(zuUtf32(rahmen.aenderung.neu)), _her(herkunft(rahmen.alt, _neu, rahmen.aenderung.eingaben)) {
  _vonRechts = std::ranges::any_of(_r.alt, buchstabeVonRechts);
  if (_vonRechts || std::ranges::any_of(_neu, buchstabeVonRechts)) {
    std::u16string text;
    for (const char32_t c : _neu) text += c < 0x10000 ? char16_t(c) : u'a';
    _nachLinks = nachLinks(text, _r.vonRechts);
  }
  if (_r.glyphen.vonZeichen.empty())
    for (Textherkunft& h : _her) h = {};
  ganzeGlyphen();
  aussehenTrennen();
  adressenTeilen();
  if (_r.verzeichnis) _punkte = punkteSuchen();
  if (!_r.glyphen.vonZeichen.empty()) festeLeereFinden();
}

// A protected blank that is a text of its own is told as a common one.
void Satzwoerter::festeLeereFinden() {
  constexpr char32_t GESCHUETZT = 0xA0;
  for (const Absatzglyphe& g : _r.glyphen.glyphen) {
    if (g.zeichen > 0 || g.ueber || g.balken >= 0 || !g.quelle->leer()) continue;
    const std::map<std::string, std::u32string>& texte = _r.tafeln.tafel(*g.quelle).texte;
    const auto text = texte.find(g.code);
    const bool geschuetzt = (text != texte.end() && text->second.starts_with(GESCHUETZT)) || g.code == "\xA0";
    if (!geschuetzt) continue;
    int davor = -1;
    for (size_t i = 0; i < _r.glyphen.vonZeichen.size(); ++i)
      if (const Absatzglyphe* z = alteGlyphe(int(i)); z && z->zeile == g.zeile && z->x < g.x) davor = int(i);
    if (davor >= 0 && size_t(davor) + 1 < _r.alt.size() && _r.alt[size_t(davor) + 1] == ' ') _feste[davor + 1] = &g;
  }
}

// The last run of dots; there may be blanks between them. Those in amounts and dates behind it are too few.
std::pair<size_t, size_t> Satzwoerter::punkteSuchen() const {
  constexpr int WENIGSTE = 4;
  size_t von = _neu.size();
  while (von > 0) {
    const size_t letzter = _neu.find_last_of(U'.', von - 1);
    if (letzter == _neu.npos) break;
    von = letzter;
    while (von > 0 && (_neu[von - 1] == U'.' || trenntWoerter(_neu[von - 1]))) --von;
    size_t erster = von;
    while (trenntWoerter(_neu[erster])) ++erster;
    if (std::count(_neu.begin() + long(erster), _neu.begin() + long(letzter) + 1, U'.') >= WENIGSTE)
      return {erster, letzter + 1};
  }
  return {};
}

const Absatzglyphe* Satzwoerter::alteGlyphe(int zeichen) const {
  const int g = zeichen < 0 ? -1 : _r.glyphen.vonZeichen[size_t(zeichen)];
  return g < 0 ? nullptr : &_r.glyphen.glyphen[size_t(g)];
}

int Satzwoerter::alteZeile(size_t i) const {
  const Absatzglyphe* g = alteGlyphe(_her[i].alt);
  return g ? g->zeile : -1;
}

// A glyph that shows several characters stays only when all of them do.
void Satzwoerter::ganzeGlyphen() {
  const std::vector<int>& glyphen = _r.glyphen.vonZeichen;
  for (size_t i = 0; i < _her.size(); ++i) {
    const int a = _her[i].alt;
    const Absatzglyphe* g = alteGlyphe(a);
    if (!g || g->zeichen < 2) continue;
    const size_t n = size_t(g->zeichen);
    bool ganz = a == 0 || glyphen[size_t(a) - 1] != glyphen[size_t(a)];
    for (size_t k = 1; k < n && ganz; ++k)
      ganz = i + k < _her.size() && _her[i + k].alt == a + int(k) && glyphen[size_t(a) + k] == glyphen[size_t(a)];
    if (ganz)
      i += n - 1;
    else
      _her[i] = {-1, a};
  }
}

// What replaces a dish and its small allergens has as many letters in each look as it needs.
void Satzwoerter::aussehenTrennen() {
  const auto gleich = [](const Textstueck& a, const Textstueck& b) {
    const auto farbe = [](const Textstueck& s) {
      std::array<unsigned, 4> f{};
      FPDFPageObj_GetFillColor(s.objekt, &f[0], &f[1], &f[2], &f[3]);
      return f;
    };
    const auto stil = [](const Textstueck& s) {
      const SchriftStil aus = schriftStil(FPDFTextObj_GetFont(s.objekt));
      return std::pair(aus.fett, aus.kursiv);
    };
    return &a == &b ||
           (std::fabs(a.groesse - b.groesse) < mass::GLEICH * a.groesse && farbe(a) == farbe(b) && stil(a) == stil(b));
  };
  const std::u32string_view alt(_r.alt), neu(_neu);
  for (size_t von = 0, bis = 0; von < _her.size(); von = std::max(bis, von + 1)) {
    if (_her[von].vorbild < 0) continue;
    for (bis = von; bis < _her.size() && _her[bis].alt < 0 && _her[bis].vorbild >= 0;) ++bis;
    const auto a = size_t(_her[von].vorbild), b = bis < _her.size() ? size_t(std::max(_her[bis].alt, 0)) : alt.size();
    std::vector<std::pair<size_t, size_t>> grenzen;  // of the looks, in the old text and in the new one
    const Absatzglyphe* davor = nullptr;
    for (size_t i = a; i < b; ++i) {
      const Absatzglyphe* g = alteGlyphe(int(i));
      if (g && davor && !gleich(*davor->quelle, *g->quelle)) {
        const auto ort = neueGrenze(alt.substr(a, b - a), i - a, neu.substr(von, bis - von));
        if (!ort || (!grenzen.empty() && von + *ort < grenzen.back().second)) {
          grenzen.clear();
          break;
        }
        grenzen.emplace_back(i, von + *ort);
      }
      if (g) davor = g;
    }
    for (size_t k = 0; k <= grenzen.size() && !grenzen.empty(); ++k) {
      const size_t anfang = k == 0 ? a : grenzen[k - 1].first, ende = k == grenzen.size() ? b : grenzen[k].first;
      size_t letztes = ende - 1;
      while (letztes > anfang && !alteGlyphe(int(letztes))) --letztes;
      for (size_t i = k == 0 ? von : grenzen[k - 1].second; i < (k == grenzen.size() ? bis : grenzen[k].second); ++i)
        _her[i].vorbild = std::clamp(_her[i].vorbild, int(anfang), int(letztes));
    }
  }
}

// ---------------------------------------------------------------- where lines may begin

// Best behind one of their strokes.
void Satzwoerter::adressenTeilen() {
  constexpr std::u32string_view STRICHE = U"/-?&=._";
  constexpr size_t LANG = 16;  // letters
  for (size_t von = 0, bis = 0; von < _neu.size(); von = bis + 1) {
    bis = von;
    bool neues = false, adresse = false;
    for (; bis < _neu.size() && !trenntWoerter(_neu[bis]); ++bis) {
      neues = neues || _her[bis].alt < 0;
      adresse = adresse || STRICHE.find(_neu[bis]) != STRICHE.npos;
    }
    if (!neues || !adresse) continue;
    const std::string wort = zuUtf8(std::u32string_view(_neu).substr(von, bis - von));
    const double breite = standardTextBreite(wort, false, "helvetica") * _r.erstes.groesse * _r.faktor;
    if (breite < _r.spalte || hatMarken(wort)) continue;
    for (size_t i = von + 1, letzte = von; i < bis; ++i) {
      const bool strich = STRICHE.find(_neu[i - 1]) != STRICHE.npos && STRICHE.find(_neu[i]) == STRICHE.npos;
      const Absatzglyphe* g = alteGlyphe(_her[i].alt);
      if ((!strich && i - letzte < LANG) || (g && g == alteGlyphe(_her[i - 1].alt))) continue;
      _bruchstellen.insert(letzte = i);
    }
  }
}

// Whether a line may begin inside a word: between East Asian characters, and where the old line did.
bool Satzwoerter::umbruchVor(size_t i, Teil& davor) const {
  if (i == _punkte.first || i == _punkte.second) return true;
  const char32_t c = _neu[i], vorher = _neu[i - 1];
  if (haengtAn(c) || ziehtAn(vorher)) return false;
  const int zeile = alteZeile(i - 1);
  if (zeile >= 0 && alteZeile(i) == zeile + 1) {
    const int strich = _r.glyphen.zeilen[size_t(zeile)].trennstrich;
    davor.geteilt = strich >= 0;
    davor.strichzeile = strich >= 0 ? zeile : -1;
    return true;
  }
  // "Kowalska-Schneider": behind a small letter, and before a name of its own, so that all see the hyphen as written.
  const bool name = !_vonRechts && vorher == '-' && i > 1 && i + 1 < _neu.size() && istKlein(_neu[i - 2]) &&
                    istGross(c) && istKlein(_neu[i + 1]);
  return name || istOstasiatisch(c) || istOstasiatisch(vorher) || _bruchstellen.contains(i);
}

// A comma keeps its font where the new end of its word has another, or the words before that were written with it.
bool Satzwoerter::eigenesZeichen(size_t i) const {
  const Absatzglyphe *hier = alteGlyphe(_her[i].alt), *davor = nullptr;
  if (!hier || !haengtAn(_neu[i]) || _her[i - 1].alt >= 0) return false;
  for (size_t k = i; k-- > 0 && !davor && (_her[k].alt < 0 || !trenntWoerter(_neu[k]));)
    davor = alteGlyphe(std::max(_her[k].alt, _her[k].vorbild));
  const auto schrift = [&](const Absatzglyphe& g) {
    return _r.seite.strom->objekte[size_t(g.quelle->index)].schrift.get();
  };
  return davor && schrift(*hier) != schrift(*davor);
}

// The comma behind a Latin name goes on to the left with a Hebrew text, and "(" stands far from a Hebrew word that it
// is read with.
bool Satzwoerter::andereRichtung(size_t i) const { return !_nachLinks.empty() && _nachLinks[i] != _nachLinks[i - 1]; }

// Text extraction puts a blank between lines also where the text has none.
void Satzwoerter::ohneScheinleere(size_t i, Teil& hier) const {
  if (hier.leerraum != 1 || i < 2) return;
  const int zeile = alteZeile(i - 2);
  if (zeile < 0 || alteZeile(i) != zeile + 1) return;
  if (istOstasiatisch(_neu[i - 2]) && istOstasiatisch(_neu[i])) hier.leerraum = 0;
}

void Satzwoerter::silben(const Teil& t, std::vector<Teil>& ziel) const {
  const Silbentrennung* muster = trennmuster();
  const std::string wort = zuUtf8(std::u32string_view(_neu).substr(t.von, t.bis - t.von));
  Teil rest = t;
  if (muster && !hatMarken(wort))
    for (const Trennstelle& s : muster->stellenImText(wort)) {
      const size_t ort = t.von + zuUtf32(utf16Teil(wort, 0, size_t(s.stelle))).size();
      if (ort <= rest.von || ort >= rest.bis) continue;
      if (const Absatzglyphe* g = alteGlyphe(_her[ort].alt); g && g == alteGlyphe(_her[ort - 1].alt)) continue;  // "ff"
      Teil vorn = rest;
      vorn.bis = rest.von = ort;
      vorn.geteilt = s.strich;
      vorn.strichzeile = -1;
      rest.leerraum = rest.umbrueche = 0;
      rest.fest = nullptr;
      rest.haftet = false;
      ziel.push_back(vorn);
    }
  ziel.push_back(rest);
}

std::vector<Satzwoerter::Teil> Satzwoerter::teile(size_t ab) const {
  std::vector<Teil> roh;
  Teil naechster;
  bool offen = false;
  for (size_t i = ab; i < _neu.size(); ++i) {
    if (trenntWoerter(_neu[i])) {
      if (_neu[i] == '\n') {
        ++naechster.umbrueche;
        naechster.leerraum = 0;
      } else {
        ++naechster.leerraum;
        const auto fest = _feste.find(_her[i].alt);
        naechster.fest = fest == _feste.end() || naechster.leerraum > 1 ? nullptr : fest->second;
      }
      offen = false;
      continue;
    }
    const bool haftet = offen && (eigenesZeichen(i) || andereRichtung(i));
    naechster.haftet = haftet;
    if (offen && !haftet && !umbruchVor(i, roh.back())) {
      roh.back().bis = i + 1;
      continue;
    }
    if (!offen && !roh.empty()) ohneScheinleere(i, naechster);
    naechster.von = i;
    naechster.bis = i + 1;
    roh.push_back(std::exchange(naechster, {}));
    offen = true;
  }
  std::vector<Teil> aus;
  if (!_r.aenderung.silbentrennung) return roh;
  for (const Teil& t : roh) silben(t, aus);
  return aus;
}

// ---------------------------------------------------------------- glyphs

double Satzwoerter::tausendstel(const Textstueck& s) const {
  const Malobjekt& o = _r.seite.strom->objekte[size_t(s.index)];
  return std::hypot(o.zeile.a, o.zeile.b) * o.grad / 1000 * _r.faktor;
}

// The room between letters as it is, whatever the text state says of it.
double Satzwoerter::sperrung(const Textstueck& s) {
  const auto [ort, neu] = _sperrung.try_emplace(s.index);
  if (!neu) return ort->second;
  std::vector<double> luecken;
  for (size_t i = 1; i < _r.glyphen.vonZeichen.size(); ++i) {
    const Absatzglyphe *a = alteGlyphe(int(i) - 1), *b = alteGlyphe(int(i));
    if (a && b && a != b && a->quelle == &s && b->quelle == &s && a->zeile == b->zeile && b->x > a->x &&
        istLetter(_r.alt.substr(i - 1, 1)) && istLetter(_r.alt.substr(i, 1)))
      luecken.push_back((b->x - a->x - a->breite) * _r.faktor);
  }
  const Malobjekt& o = _r.seite.strom->objekte[size_t(s.index)];
  const double abstand = o.textstand.zeichenabstand * 1000 / o.grad * tausendstel(s);
  return ort->second =
             mittlereLuecke(std::move(luecken)).value_or(sperrungOhneBeispiel(abstand, s.groesse * _r.faktor));
}

// What the new characters at this place are to look like: those that they replace, else their neighbours.
const Absatzglyphe* Satzwoerter::nachbar(const Teil& t, size_t i) const {
  if (const Absatzglyphe* g = alteGlyphe(_her[i].vorbild)) return g;
  for (size_t k = i; k-- > t.von;)
    if (const Absatzglyphe* g = alteGlyphe(_her[k].alt)) return g;
  for (size_t k = i; k < t.bis; ++k)
    if (const Absatzglyphe* g = alteGlyphe(_her[k].alt)) return g;
  if (_r.aenderung.vorWort)
    for (size_t k = t.bis; k < _her.size(); ++k)
      if (const Absatzglyphe* g = alteGlyphe(_her[k].alt)) return g;
  // A new word after replaced ones goes with these: the last unchanged one may stand in a mark that is read before.
  const auto dort = [&](size_t k) { return alteGlyphe(std::max(_her[k].alt, _her[k].vorbild)); };
  for (size_t k = t.von; k-- > 0;)
    if (const Absatzglyphe* g = dort(k)) return g;
  for (size_t k = t.bis; k < _her.size(); ++k)
    if (const Absatzglyphe* g = dort(k)) return g;
  return nullptr;
}

const Textstueck& Satzwoerter::vorbild(const Teil& t) const {
  const Absatzglyphe* g = nachbar(t, t.von);
  return g ? *g->quelle : _r.erstes;
}

Absatzglyphe Satzwoerter::neueGlyphe(const Textstueck& quelle, const std::string& code, double x, double y) const {
  const Malobjekt& o = _r.seite.strom->objekte[size_t(quelle.index)];
  const double breite = o.schrift->breite(o.schrift->code(code, 0));
  return {.quelle = &quelle,
          .code = code,
          .weiter = -breite - o.textstand.zeichenabstand * 1000 / o.grad,
          .x = x,
          .y = y,
          .breite = breite * tausendstel(quelle)};
}

// A new letter is painted as often as those beside it.
void Satzwoerter::neueSchatten(std::vector<Absatzglyphe>& ziel, const Absatzglyphe& neu, char32_t c) const {
  const auto wie = std::ranges::find_if(
      _r.glyphen.glyphen, [&](const Absatzglyphe& g) { return g.quelle == neu.quelle && !g.schatten.empty(); });
  if (wie == _r.glyphen.glyphen.end()) return;
  for (const int k : wie->schatten) {
    const Absatzglyphe& alt = _r.glyphen.glyphen[size_t(k)];
    const auto codes = _r.tafeln.codes(*alt.quelle, {&c, 1});
    if (!codes || codes->front().empty()) continue;
    ziel.push_back(neueGlyphe(*alt.quelle, codes->front(), neu.x + (alt.x - wie->x) * _r.faktor,
                              neu.y + (alt.y - wie->y) * _r.faktor));
    ziel.back().ueber = neu.quelle;
  }
}

bool Satzwoerter::neueGlyphen(std::vector<Absatzglyphe>& ziel, std::u32string_view text, const Textstueck& quelle,
                              double y, double& ende) {
  const Malobjekt& o = _r.seite.strom->objekte[size_t(quelle.index)];
  if (o.schrift->senkrecht || !o.schrift->codesSicher || !o.schrift->breitenSicher || !(o.grad > 0)) return false;
  const auto codes = _r.tafeln.codes(quelle, text);
  if (!codes && text.size() == 1) return mitAltemAkzent(ziel, text[0], quelle, y, ende);
  if (!codes)
    return std::ranges::all_of(text, [&](const char32_t& c) { return neueGlyphen(ziel, {&c, 1}, quelle, y, ende); });
  for (size_t i = 0; i < codes->size(); ++i) {
    const std::string& code = (*codes)[i];
    if (code.empty()) {
      ende += _r.leer;
      continue;
    }
    const Absatzglyphe neu = neueGlyphe(quelle, code, ende, y);
    neueSchatten(ziel, neu, text[i]);
    ende += neu.breite + sperrung(quelle);
    ziel.push_back(neu);
  }
  return true;
}

// Where the font has no such letter, but the old text set accents as signs of their own, this one gets its accent so.
bool Satzwoerter::mitAltemAkzent(std::vector<Absatzglyphe>& ziel, char32_t c, const Textstueck& quelle, double y,
                                 double& ende) {
  const auto schrift = [&](const Textstueck& s) { return _r.seite.strom->objekte[size_t(s.index)].schrift.get(); };
  const auto teile = [](char32_t z) { return z > 0xFFFF ? std::u16string() : zerlegt(char16_t(z)); };
  const std::u16string neu = teile(c);
  if (neu.size() != 2 || neu[0] == 'i' || neu[0] == 'j') return false;  // these would keep their dots
  for (size_t i = 0; i < _r.glyphen.vonZeichen.size(); ++i) {
    const Absatzglyphe* g = alteGlyphe(int(i));
    if (!g || g->anhang.empty() || g->zeichen != 1 || schrift(*g->quelle) != schrift(quelle)) continue;
    const std::u16string alt = teile(_r.alt[i]);
    if (alt.size() != 2 || alt[1] != neu[1] || istGross(_r.alt[i]) != istGross(c)) continue;
    for (const int k : g->anhang) {
      Absatzglyphe akzent = _r.glyphen.glyphen[size_t(k)];
      const double weg = akzent.x + akzent.breite / 2 - g->x - g->breite / 2;
      if (std::fabs(weg) > g->breite / 2) continue;
      const size_t ort = ziel.size();
      if (!neueGlyphen(ziel, std::u32string(1, neu[0]), quelle, y, ende) || ort == ziel.size()) return false;
      akzent.x = ziel.back().x + ziel.back().breite / 2 + (weg - akzent.breite / 2) * _r.faktor;
      akzent.y *= _r.faktor;
      akzent.breite *= _r.faktor;
      ziel.insert(ziel.begin() + long(ort), std::move(akzent));
      return true;
    }
  }
  return false;
}

std::string Satzwort::gemalt() const {
  if (!gespiegelt) return zuUtf8(text);
  std::u32string aus;
  for (const char32_t c : text | std::views::reverse) aus += char32_t(u_charMirror(UChar32(c)));
  return zuUtf8(aus);
}

// Arabic letters change their shape with their neighbours: the old glyphs only do where these are the same.
bool Satzwoerter::formenBleiben(const Teil& t) const {
  const auto arabisch = [](std::u32string_view s, long i) {
    return i >= 0 && i < std::ssize(s) && u_charDirection(UChar32(s[size_t(i)])) == U_RIGHT_TO_LEFT_ARABIC;
  };
  for (long i = long(t.von); i < long(t.bis); ++i) {
    const long a = _her[size_t(i)].alt;
    if (!arabisch(_neu, i) || a < 0) continue;
    for (const long daneben : {-1L, 1L}) {
      const bool jetzt = arabisch(_neu, i + daneben), vorher = arabisch(_r.alt, a + daneben);
      if (jetzt != vorher || (jetzt && _her[size_t(i + daneben)].alt != a + daneben)) return false;
    }
  }
  return true;
}

// Whether something was typed on to the word that ends with this glyph, and all its signs stand behind it: "Ahrens¹"
// becomes "Ahrens-Petersen¹".
bool Satzwoerter::waechst(const Absatzglyphe& g, size_t neu, int alt) const {
  const size_t weiter = size_t(std::max(1, g.zeichen)), danach = neu + weiter, ende = size_t(alt) + weiter;
  const auto zuEnde = [](const std::u32string& text, size_t i) {
    return i >= text.size() || trenntWoerter(text[i]) || haengtAn(text[i]);
  };
  return !zuEnde(_neu, danach) && _her[danach].alt < 0 && zuEnde(_r.alt, ende) &&
         std::ranges::all_of(g.anhang, [&](int k) {
           const Absatzglyphe& z = _r.glyphen.glyphen[size_t(k)];
           return z.balken < 0 && z.quelle != g.quelle && z.x + 0.3 * z.breite >= g.x + g.breite;
         });
}

bool Satzwoerter::glyphenwort(Satzwort& w, const Teil& t) {
  const bool nachLinks = !_nachLinks.empty() && _nachLinks[t.von];
  w.gespiegelt = nachLinks && std::ranges::none_of(w.text, buchstabeVonRechts);
  if (_r.aenderung.schriftGeaendert() || hatMarken(zuUtf8(w.text)) || (_vonRechts && !formenBleiben(t))) return false;
  double ende = 0, anfang = 0;  // in text from the right the next glyph ends where the others begin
  int davor = -1;               // the last character, if it is an old one …
  double letztes = 0;           // … and where its glyph stands now
  std::vector<int> traeger;
  for (size_t i = t.von; i < t.bis;) {
    const int a = _her[i].alt;
    const Absatzglyphe* g = alteGlyphe(a);
    if (!g) {
      size_t bis = i + 1;
      while (bis < t.bis && _her[bis].alt < 0) ++bis;
      const Absatzglyphe* wie = nachbar(t, i);
      const std::u32string_view text = std::u32string_view(_neu).substr(i, bis - i);
      const Textstueck& quelle = wie ? *wie->quelle : _r.erstes;
      const double y = wie ? wie->y * _r.faktor : 0;
      if (linkslaeufig(text)) return false;
      for (const char32_t& c : nachLinks ? text : std::u32string_view()) {
        std::vector<Absatzglyphe> neue;
        double breite = 0;
        if (char32_t(u_charMirror(UChar32(c))) != c || !neueGlyphen(neue, {&c, 1}, quelle, y, breite)) return false;
        anfang -= breite;
        for (Absatzglyphe& neu : neue) neu.x += anfang;
        std::ranges::move(neue, std::back_inserter(w.glyphen));
      }
      if (!nachLinks && !neueGlyphen(w.glyphen, text, quelle, y, ende)) return false;
      i = bis;
      davor = -1;
      continue;
    }
    const Absatzglyphe* vorher = davor >= 0 && davor == a - 1 ? alteGlyphe(davor) : nullptr;
    const double x = vorher && vorher->zeile == g->zeile ? letztes + (g->x - vorher->x) * _r.faktor
                     : nachLinks                         ? anfang - g->breite * _r.faktor
                                                         : ende;
    const auto dazu = [&](const Absatzglyphe& alt) {
      Absatzglyphe neu = alt;
      neu.x = x + (alt.x - g->x) * _r.faktor;
      neu.y *= _r.faktor;
      neu.breite *= _r.faktor;
      if (!neu.ueber) ende = std::max(ende, neu.x - neu.weiter * tausendstel(*neu.quelle));
      if (!neu.ueber) anfang = std::min(anfang, neu.x);
      w.glyphen.push_back(std::move(neu));
    };
    std::vector<int> glyphen = g->anhang;  // accents can stand before their letter
    const bool fussnote = !nachLinks && !glyphen.empty() && waechst(*g, i, a);
    if (fussnote) glyphen.clear();  // they follow when all words are known
    glyphen.push_back(_r.glyphen.vonZeichen[size_t(a)]);
    std::ranges::sort(glyphen);
    for (const int k : glyphen) {
      for (const int s : _r.glyphen.glyphen[size_t(k)].schatten) dazu(_r.glyphen.glyphen[size_t(s)]);
      dazu(_r.glyphen.glyphen[size_t(k)]);
    }
    if (!g->anhang.empty() && !fussnote) traeger.push_back(_r.glyphen.vonZeichen[size_t(a)]);
    letztes = x;
    davor = a + std::max(1, g->zeichen) - 1;
    i += size_t(std::max(1, g->zeichen));
  }
  _traeger.insert(traeger.begin(), traeger.end());
  // Words that read from right to left have grown to the left.
  double links = 1e9, rechts = -1e9, letter = -1e9;
  for (const Absatzglyphe& g : w.glyphen) {
    if (g.ueber) continue;
    links = std::min(links, g.x);
    rechts = std::max(rechts, g.x + g.breite);
    if (g.balken < 0) letter = rechts;
  }
  w.kaesten = rechts - letter;
  if (w.glyphen.empty()) return true;
  for (Absatzglyphe& g : w.glyphen) g.x -= links;
  w.breite = rechts - links;
  return true;
}

bool Satzwoerter::gesetzt(Satzwort& w) {
  TextAenderung a{.schrift = _r.aenderung.schrift, .fett = _r.aenderung.fett, .kursiv = _r.aenderung.kursiv};
  a.neu = w.gemalt();
  // Joined letters, and those drawn for this file alone, cannot be set with the old font.
  const bool andere = linkslaeufig(w.text) || _r.seite.strom->objekte[size_t(w.quelle->index)].schrift->typ3 ||
                      _r.tafeln.klammernUnklar(*w.quelle, w.text);
  const Codetafeln::Gesicht gesicht = _r.tafeln.gesicht(*w.quelle);
  auto gefunden = andere && !a.schriftGeaendert()
                      ? _r.schriften.ersatz(gesicht.stil, a.neuText())
                      : _r.schriften.fuerAenderung(FPDFTextObj_GetFont(w.quelle->objekt), a);
  if (!gefunden) return false;
  const PdfMatrix& m = w.quelle->matrix;
  const double hoch = std::hypot(m.c, m.d);
  w.grad = (hoch > 0 ? gesicht.groesse / hoch : gesicht.groesse) * _r.faktor;
  w.schrift = std::make_shared<const Setzschrift>(std::move(*gefunden));
  w.breite = laufSetzen(*w.schrift, a.neu, w.grad).breite;
  if (!linkslaeufig(w.text) &&
      !hatMarken(a.neu)) {  // that may end with the ink: the same word once more tells the rest
    const std::string danach = zeichenUtf8(zuUtf32(a.neu).back()) + a.neu;  // one letter alone may have another font
    w.breite = laufSetzen(*w.schrift, a.neu + danach, w.grad).breite - laufSetzen(*w.schrift, danach, w.grad).breite;
  }
  w.breite *= std::hypot(m.a, m.b);
  w.glyphen.clear();
  return true;
}

// The word's font has no hyphen: the part before it gets another one that has.
bool Satzwoerter::mitStrichGesetzt(Satzwort& w) {
  const std::u32string text = w.text;
  w.text += U'-';
  const bool da = gesetzt(w);
  w.text = text;
  if (da)
    w.breite = laufSetzen(*w.schrift, zuUtf8(text), w.grad).breite * std::hypot(w.quelle->matrix.a, w.quelle->matrix.b);
  return da;
}

void Satzwoerter::strich(Satzwort& w, const Teil& t) {
  w.geteilt = t.geteilt;
  if (!t.geteilt) return;
  w.strichbreite = _r.leer;
  if (w.schrift) return;
  const Absatzglyphe& letzte = w.glyphen.back();
  double ende = letzte.x - letzte.weiter * tausendstel(*letzte.quelle);
  if (t.strichzeile >= 0) {
    Absatzglyphe strich = _r.glyphen.glyphen[size_t(_r.glyphen.zeilen[size_t(t.strichzeile)].trennstrich)];
    strich.x = ende;
    strich.y *= _r.faktor;
    strich.breite *= _r.faktor;
    w.strich.push_back(std::move(strich));
  } else if (!neueGlyphen(w.strich, U"-", *letzte.quelle, letzte.y, ende)) {
    w.geteilt = !_r.aenderung.silbentrennung && mitStrichGesetzt(w);  // there every word has such parts
    return;
  }
  w.strichbreite = w.strich.back().x + w.strich.back().breite - w.breite;
}

// Where these characters stood in the old line, with the signs behind them.
std::pair<double, double> Satzwoerter::ausdehnung(size_t von, size_t bis, int zeile) const {
  std::pair<double, double> aus{1e9, -1e9};
  const auto dazu = [&](const Absatzglyphe& g) {
    aus.first = std::min(aus.first, g.x);
    aus.second = std::max(aus.second, g.x + g.breite);
  };
  for (size_t i = von; i < bis; ++i) {
    const Absatzglyphe* g = alteGlyphe(_her[i].alt);
    if (!g || g->zeile != zeile) continue;
    dazu(*g);
    for (const int k : g->anhang) dazu(_r.glyphen.glyphen[size_t(k)]);
  }
  return aus;
}

// The usual gap between the words of an old line.
double Satzwoerter::zeilenluecke(int zeile) {
  const auto [ort, neu] = _luecken.try_emplace(zeile, _r.leer);
  if (!neu) return ort->second;
  std::vector<double> luecken;
  const Absatzglyphe* davor = nullptr;
  for (size_t i = 0; i < _r.glyphen.vonZeichen.size(); ++i) {
    const Absatzglyphe* g = alteGlyphe(int(i));
    if (g && g->zeile != zeile) g = nullptr;
    if (g && davor && i > 0 && !alteGlyphe(int(i) - 1))
      luecken.push_back(std::max(g->x - davor->x - davor->breite, davor->x - g->x - g->breite) * _r.faktor);
    if (g) davor = g;
  }
  return ort->second = mittlereLuecke(std::move(luecken)).value_or(_r.leer);
}

// A word that takes the place of another one stands as far from its neighbour, such as the number of a heading.
std::optional<double> Satzwoerter::ersetzteLuecke(const Teil& t) const {
  size_t p = t.von;
  while (p > 0 && trenntWoerter(_neu[p - 1])) --p;
  const int ersetzt = _her[t.von].vorbild, davor = p > 0 ? _her[p - 1].alt : -1;
  const Absatzglyphe *g = alteGlyphe(ersetzt), *n = alteGlyphe(davor);
  if (_vonRechts || _r.gedehnt || !g || !n || g->zeile != n->zeile || davor + 1 >= ersetzt) return {};
  const std::u32string_view zwischen =
      std::u32string_view(_r.alt).substr(size_t(davor) + 1, size_t(ersetzt - davor) - 1);
  if (!std::ranges::all_of(zwischen, trenntWoerter)) return {};
  return std::max(0.0, g->x - n->x - n->breite) * _r.faktor;
}

// Whether it is the unit of the number before it: "12,50 €" stays in one line.
bool Satzwoerter::istEinheit(const Teil& t) const {
  static constexpr std::array<std::u32string_view, 8> EINHEITEN{U"€", U"EUR", U"Euro", U"CHF", U"$", U"£", U"%", U"‰"};
  if (t.leerraum != 1 || t.von < 2 || _neu[t.von - 2] < '0' || _neu[t.von - 2] > '9') return false;
  std::u32string_view wort = std::u32string_view(_neu).substr(t.von, t.bis - t.von);
  while (!wort.empty() && haengtAn(wort.back())) wort.remove_suffix(1);
  return std::ranges::find(EINHEITEN, wort) != EINHEITEN.end();
}

// How the word follows the one before it, and what of that is as it was.
void Satzwoerter::einordnen(Satzwort& w, const Teil& t) {
  w.leerraum = t.leerraum;
  w.fest = t.umbrueche > 0 ? nullptr : t.fest;
  w.haftet = t.haftet || w.fest || (t.von > 0 && t.von == _punkte.second) || istEinheit(t);
  w.umbrueche = t.umbrueche;
  w.luecke = t.leerraum * _r.leer;
  const int a = _her[t.von].alt;
  if (a < 0) {
    if (const auto luecke = ersetzteLuecke(t)) w.luecke = *luecke;
    return;
  }
  const Zeilenkarte::Ort& ort = _r.karte.ort(size_t(a));
  if (ort.zeichen == 0) w.altzeile = ort.zeile;
  w.altesLinks = {ausdehnung(t.von, t.bis, ort.zeile).first, double(ort.zeile)};
  w.alt = true;
  for (size_t i = t.von + 1; i < t.bis; ++i) w.alt = w.alt && _her[i].alt == a + int(i - t.von);
  const auto altes = [&](size_t von, size_t bis) { return std::u32string_view(_r.alt).substr(von, bis - von); };
  w.letztes = w.alt && std::ranges::all_of(altes(size_t(a) + t.bis - t.von, _r.alt.size()), trenntWoerter);
  size_t p = t.von;
  while (p > 0 && trenntWoerter(_neu[p - 1])) --p;
  const int b = p > 0 ? _her[p - 1].alt : -1;
  if (p == 0) w.folgt = std::ranges::all_of(altes(0, size_t(a)), trenntWoerter);
  if (b < 0) return;
  w.folgt = altes(size_t(b) + 1, size_t(a)) == std::u32string_view(_neu).substr(p, t.von - p);
  if (!w.folgt) return;
  const int zeile = alteGlyphe(a)->zeile;
  if (alteGlyphe(b)->zeile != zeile || (_vonRechts && (t.leerraum > 0 || andereRichtung(t.von)))) return;
  // Both as they stood, whichever way they read.
  size_t davor = p - 1;
  while (davor > 0 && !trenntWoerter(_neu[davor - 1])) --davor;
  const auto [links, rechts] = ausdehnung(davor, p, zeile);
  const auto [von, bis] = ausdehnung(t.von, t.bis, zeile);
  const double luecke = std::max(von - rechts, links - bis) * _r.faktor;
  constexpr double ENGSTE = 0.3;  // of the usual gap: a sign between them stands before the word, as some quotes do
  if (!_r.gedehnt || t.leerraum == 0 || luecke > 2 * std::max(w.luecke, zeilenluecke(zeile)) ||
      luecke < ENGSTE * w.luecke)
    w.luecke = luecke;
}

// Signs beside a word that went stand behind what took its place; marks above its letters go with them.
void Satzwoerter::zeichenBehalten(const std::vector<Teil>& teile, size_t ab, std::vector<Satzwort>& woerter) const {
  if (woerter.empty()) return;
  std::map<int, size_t> wort;  // by the old character that stands there or was replaced
  for (size_t i = 0; i < teile.size(); ++i)
    for (size_t k = teile[i].von; k < teile[i].bis; ++k) wort[std::max(_her[k].alt, _her[k].vorbild)] = i;
  for (size_t a = ab; a < _r.glyphen.vonZeichen.size(); ++a) {
    const int nummer = _r.glyphen.vonZeichen[a];
    const Absatzglyphe* g = alteGlyphe(int(a));
    if (!g || g->anhang.empty() || _traeger.contains(nummer)) continue;
    if (a > 0 && _r.glyphen.vonZeichen[a - 1] == nummer) continue;
    const auto danach = wort.upper_bound(int(a));
    size_t ort = danach == wort.begin() ? 0 : std::prev(danach)->second;
    while (ort + 1 < teile.size() && teile[ort + 1].leerraum + teile[ort + 1].umbrueche == 0 &&
           _her[teile[ort + 1].von].alt < 0 && _her[teile[ort + 1].von].vorbild < 0)
      ++ort;  // "Petersen" behind "Ahrens-"
    Satzwort& w = woerter[ort];
    size_t dahinter = 0;  // the comma that stood behind the sign
    if (!w.schrift)
      for (size_t k = teile[ort].bis; k > teile[ort].von + 1 && haengtAn(_neu[k - 1]) && _her[k - 1].alt > int(a); --k)
        ++dahinter;
    for (const int k : g->anhang) {
      Absatzglyphe zeichen = _r.glyphen.glyphen[size_t(k)];
      const bool balken = zeichen.balken >= 0;
      if (!balken && zeichen.quelle != g->quelle && zeichen.x + 0.7 * zeichen.breite < g->x) {
        zeichen.x = (zeichen.x - g->x) * _r.faktor;  // the number of a footnote, before its first word
        zeichen.y *= _r.faktor;
        zeichen.breite *= _r.faktor;
        const bool geloescht = danach != wort.begin() && danach != wort.end() && std::prev(danach)->first < int(a);
        Satzwort& erstes = geloescht ? woerter[danach->second] : w;  // its word went: the next one begins the line
        erstes.glyphen.insert(erstes.glyphen.begin(), std::move(zeichen));
        continue;
      }
      if (!balken && (zeichen.quelle == g->quelle || zeichen.x + 0.3 * zeichen.breite < g->x + g->breite)) continue;
      if (balken) w.breite += _r.leer;
      if (balken) w.kaesten += _r.leer + zeichen.breite * _r.faktor;
      zeichen.y *= _r.faktor;
      zeichen.breite *= _r.faktor;
      const auto stelle = w.glyphen.end() - long(std::min(dahinter, w.glyphen.size()));
      const double luecke = balken ? _r.leer : 0;
      zeichen.x = stelle == w.glyphen.end() ? w.breite : stelle->x + luecke;
      for (auto g = stelle; g != w.glyphen.end(); ++g) g->x += luecke + zeichen.breite;
      w.breite += zeichen.breite;
      w.glyphen.insert(stelle, std::move(zeichen));
    }
  }
}

// Not names, numbers or addresses: a hyphen would change them.
bool Satzwoerter::zuLang(const Satzwort& w, const Teil& t) const {
  if (w.breite <= _r.platz || linkslaeufig(w.text)) return false;
  const auto mitte = std::span(_her).subspan(t.von, t.bis - t.von);
  std::u32string_view wort = w.text;
  while (!wort.empty() && (wort.back() == '-' || haengtAn(wort.back()))) wort.remove_suffix(1);  // "Kowalska-", "Saal,"
  return !wort.empty() && std::ranges::any_of(mitte, [](const Textherkunft& h) { return h.alt < 0; }) &&
         std::ranges::all_of(wort, [](char32_t c) { return c > '9' && istLetter({c}); });
}

std::optional<std::vector<Satzwort>> Satzwoerter::bilden(size_t ab) {
  std::vector<Teil> alle = teile(ab);
  const auto text = [&](const Teil& t) { return std::u32string_view(_neu).substr(t.von, t.bis - t.von); };
  std::vector<ZeileMitEnde> lagen;  // raised and lowered parts can reach over several words
  if (_r.aenderung.mitHochTief()) {
    for (const Teil& t : alle) lagen.emplace_back(zuUtf8(text(t)), false);
    lagen = markenJeZeile(lagen);
  }
  std::vector<Satzwort> aus;
  while (aus.size() < alle.size()) {
    const size_t i = aus.size();
    const Teil t = alle[i];
    Satzwort w{.text = lagen.empty() ? std::u32string(text(t)) : zuUtf32(lagen[i].first), .quelle = &vorbild(t)};
    if (!glyphenwort(w, t) && !gesetzt(w)) return {};
    if (std::vector<Teil> stuecke; lagen.empty() && zuLang(w, t)) {
      silben(t, stuecke);
      alle.erase(alle.begin() + long(i));
      alle.insert(alle.begin() + long(i), stuecke.begin(), stuecke.end());
      if (stuecke.size() > 1) continue;
    }
    strich(w, t);
    einordnen(w, t);
    if (i > 0 && alle[i - 1].geteilt && !aus[i - 1].geteilt) w.haftet = true;  // no line ends there without a hyphen
    for (size_t k = t.von; k < t.bis; ++k)
      if (const int a = std::max(_her[k].alt, _her[k].vorbild); a >= 0) w.alte.push_back(a);
    // "Ahrens" became "Ahrens-Petersen": what lies on a word lies on all that was typed on to it.
    const bool angehaengt = std::max(_her[t.von].alt, _her[t.von].vorbild) < 0 && t.leerraum + t.umbrueche == 0;
    if (angehaengt && i > 0 && !t.fest && !aus.back().alte.empty()) w.alte.push_back(aus.back().alte.back());
    aus.push_back(std::move(w));
  }
  zeichenBehalten(alle, ab, aus);
  return aus;
}

}  // namespace ostrel
