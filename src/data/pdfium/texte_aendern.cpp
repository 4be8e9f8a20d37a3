// Replaces text that stands on pages: single lines, and paragraphs whose lines are broken anew.
#include <algorithm>
#include <cmath>
#include <deque>
#include <set>

#include "data/modell/absatz.h"
#include "data/modell/silbentrennung.h"
#include "data/pdfium/arbeit.h"
#include "data/pdfium/glyphen_aendern.h"
#include "data/pdfium/inhalt_abgleich.h"
#include "data/pdfium/inhalt_durchgaenge.h"
#include "data/pdfium/schriftwahl.h"
#include "data/pdfium/textzeilen.h"
#include "grund/datei.h"
#include "grund/fehler.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {

namespace {

// Carries text changes into page content, touching as little as possible. Changes wait in one
// queue per page; for each, the old lines are looked up, then the glyphs are edited in place, or
// the lines are removed and set anew. Edits are only noted in the shared InhaltLauf, and touched
// pieces leave the list that is searched. A change that may depend on an earlier one stays queued
// until the pages have been written, and is tried again on a fresh reading.
FS_MATRIX fs(const PdfMatrix& m) { return {float(m.a), float(m.b), float(m.c), float(m.d), float(m.e), float(m.f)}; }

// The page turned so that the text's lines run to the right.
struct Zeilensystem {
  PdfMatrix hin{}, zurueck{};

  // `hin` turns the direction of writing onto the x axis and `zurueck` undoes it. For text running
  // upwards, a = 0 and b = 12, c is 0 and s is 1, so the point (0, 10) becomes (10, 0). Neither
  // moves the origin, so both serve for distances too. A matrix without length leaves them at
  // their defaults.
  explicit Zeilensystem(const PdfMatrix& text) {
    const double laenge = std::hypot(text.a, text.b);
    if (!(laenge > 0)) return;
    const double c = text.a / laenge, s = text.b / laenge;
    hin = {c, -s, s, c, 0, 0};
    zurueck = {c, s, -s, c, 0, 0};
  }

  PdfRechteck rahmen(const Textstueck& s) const {
    FS_QUADPOINTSF q;
    // The turned corners fit slanted text closely; the upright bounds are only the fallback and
    // come out larger there.
    if (!FPDFPageObj_GetRotatedBounds(s.objekt, &q)) return hin.rahmen(s.grenzen);
    return PdfRechteck::ausPunkten(
        {hin.punkt(q.x1, q.y1), hin.punkt(q.x2, q.y2), hin.punkt(q.x3, q.y3), hin.punkt(q.x4, q.y4)});
  }
  // The line must hold at least one piece.
  PdfRechteck rahmen(const Textstuecke& zeile) const {
    PdfRechteck r = rahmen(zeile.front());
    for (const Textstueck& s : zeile) r = r.vereint(rahmen(s));
    return r;
  }
};

// How new text looks: as the old one, where the change does not say otherwise.
struct Aussehen {
  Setzschrift schrift;
  // The ratio of the wanted size to the visible old one. It is applied to the raw size and to the
  // line spacing alike, so both grow together.
  double faktor = 1;   // of the old font size
  double groesse = 0;  // raw, without the matrix
  uint32_t farbe = 0;
  std::string farbbefehle{};  // the old colour as it stands in the content

  void faerben(const Objekte& objekte) const { fuellen(objekte, farbe); }
};

// The lines of a paragraph inside its running text, which lacks some hyphens at their ends.
class Zeilenkarte {
 public:
  // Walks the lines and the text side by side, ignoring blanks. The first mismatch ends the walk,
  // so the other queries only hold when passt() is true. The text's length is added as a last
  // start, which lets anfang(i + 1) serve as the end of every line.
  Zeilenkarte(const std::vector<TextZeile>& zeilen, const std::u32string& text) : _text(text) {
    for (const TextZeile& z : zeilen) _passt = _passt && zeile(z.text);
    _passt = _passt && naechstes() == text.size();
    _anfaenge.push_back(text.size());
  }

  bool passt() const { return _passt; }
  size_t anfang(size_t zeile) const { return _anfaenge[zeile]; }
  bool getrennt(size_t zeile) const { return _getrennt[zeile]; }
  size_t zeileBei(size_t ort) const {
    return size_t(std::upper_bound(_anfaenge.begin(), _anfaenge.end() - 1, ort) - _anfaenge.begin()) - 1;
  }

 private:
  static bool leer(char32_t c) { return c <= ' ' && c != 2; }  // PDFium tells some hyphens as 2
  size_t naechstes() {
    while (_ort < _text.size() && leer(_text[_ort])) ++_ort;
    return _ort;
  }

  bool zeile(const std::string& text) {
    // Blanks are skipped before the start is noted, so the blank or line break between two lines
    // belongs to the upper one.
    _anfaenge.push_back(naechstes());
    bool getrennt = false;
    for (const char32_t c : zuUtf32(text)) {
      if (leer(c)) continue;
      const bool strich = c == '-' || c == 2 || c == 0xAD;
      const char32_t hier = naechstes() < _text.size() ? _text[_ort] : 0;
      // A hyphen that the text lacks is only allowed as the line's last sign. "Silben-" and
      // "trennung" match "Silbentrennung" with the starts 0 and 6, and the first line counts as
      // divided.
      if (getrennt) return false;
      if (hier == c || (strich && hier == '-'))
        ++_ort;
      else if (strich)
        getrennt = true;
      else
        return false;
    }
    _getrennt.push_back(getrennt);
    return true;
  }

  // Only a reference: the text has to outlive the map.
  const std::u32string& _text;
  size_t _ort = 0;
  bool _passt = true;
  std::vector<size_t> _anfaenge{};
  std::vector<bool> _getrennt{};  // ends in a hyphen that the text lacks
};

// One page in one run: changes are noted until something has to be read that they have changed.
class Seitentext {
 public:
  Seitentext(InhaltLauf& lauf, Schriftwahl& schriften, int index)
      : _lauf(lauf), _schriften(schriften), _s(lauf.seite(index)), _texte(_s.griff.get()) {
    // Leaves `_alle` empty, so the search gets no pieces of such a page, and no index is looked up
    // in its content stream.
    if (!_s.unpassend.empty()) return;
    _alle = textstuecke(_s.griff.get());
    std::erase_if(_alle, [&](const Textstueck& s) {
      const Malobjekt& o = _s.strom->objekte[size_t(s.index)];
      return o.beschneidet || o.textclip;  // it shapes other objects, or is shaped by them
    });
  }

  bool geaendert() const { return _geaendert; }

  // `nichtGefunden` may be tried again after the page has been written; `ohneSchrift` is final and
  // reported at once.
  enum class Ergebnis { fertig, nichtGefunden, ohneSchrift };
  Ergebnis aendern(const TextAenderung& a);

 private:
  std::optional<Textstuecke> finden(const PdfRechteck& rechteck, const std::string& text) const {
    return zeileFinden(_alle, _texte, rechteck.verschoben(_s.ursprung.x, _s.ursprung.y), text);
  }
  std::optional<Aussehen> aussehen(const Textstueck& altes, const TextAenderung& a);
  void entfernen(const Textstuecke& zeile);
  void einsetzen(Objekte objekte, int stelle, const Aussehen& aussehen);
  void verschieben(const Textstueck& s, PdfPunkt weg);
  // The part of a paragraph that is set anew: from this line on, with this text.
  struct Rest {
    size_t zeile = 0;
    std::string text{};
  };
  bool mitFremden(const std::vector<Textstuecke>& zeilen) const;
  static bool nurWortlaut(const TextAenderung& a);
  std::optional<Rest> woertlich(const std::vector<Textstuecke>& zeilen, const TextAenderung& a);
  Glyphenaenderung::Platz platz(const std::vector<Textstuecke>& zeilen, size_t i, bool letzte,
                                const TextAenderung& a) const;
  void beruehrt(const Textstuecke& zeile);
  void zeileNeu(const Textstuecke& zeile, const TextAenderung& a, const Aussehen& aussehen);
  void absatzNeu(const std::vector<Textstuecke>& zeilen, const TextAenderung& a, const Aussehen& aussehen,
                 const Rest& rest);
  void darunterVerschieben(const Zeilensystem& system, const PdfRechteck& absatz, double wachstum, double abstand);

  InhaltLauf& _lauf;
  Schriftwahl& _schriften;
  Inhaltsseite _s;
  Objekttexte _texte;
  Glyphenaenderung _glyphen{_lauf, _s, _texte};
  Textstuecke _alle{};  // that no change has touched yet
  bool _geaendert = false;
};

Seitentext::Ergebnis Seitentext::aendern(const TextAenderung& a) {
  std::vector<TextZeile> alte = a.zeilen.value_or(std::vector<TextZeile>{});
  const bool absatz = a.zeilen || a.neu.find('\n') != a.neu.npos;
  if (alte.empty()) alte.push_back({a.rechteck, a.alt});
  std::vector<Textstuecke> zeilen;
  // All lines are looked up before anything is altered, so a change that fails here leaves the
  // page as it was.
  for (const TextZeile& z : alte) {
    auto gefunden = finden(z.rechteck, z.text);
    if (!gefunden) return Ergebnis::nichtGefunden;
    zeilen.push_back(std::move(*gefunden));
  }
  // A new text of nothing but blanks deletes the lines; no font is needed for that.
  if (getrimmt(a.neu).empty()) {
    for (const Textstuecke& z : zeilen) entfernen(z);
    return Ergebnis::fertig;
  }
  const std::optional<Rest> rest = nurWortlaut(a) ? woertlich(zeilen, a) : Rest{0, a.neu};
  if (!rest) return Ergebnis::fertig;
  // Checked only after the attempt in place, which copes with foreign signs by keeping the line's
  // width nearly fixed.
  if (mitFremden(zeilen)) return Ergebnis::nichtGefunden;
  // The first piece of the first line decides the look of everything that is set anew.
  const auto neu = aussehen(zeilen[0][0], a);
  if (!neu) return Ergebnis::ohneSchrift;
  if (!absatz)
    zeileNeu(zeilen[0], a, *neu);
  else if (neu->schrift.alte)
    absatzNeu(zeilen, a, *neu, *rest);
  else
    absatzNeu(zeilen, a, *neu, {0, a.neu});
  return Ergebnis::fertig;
}

// Raised signs among the words are texts of their own: they would stay behind when the words move.
bool Seitentext::mitFremden(const std::vector<Textstuecke>& zeilen) const {
  // The pieces of all lines are collected first, since a neighbouring line of the same paragraph
  // can reach into a line's frame and is not foreign.
  std::set<int> eigene;
  for (const Textstuecke& z : zeilen)
    for (const Textstueck& s : z) eigene.insert(s.index);
  return std::ranges::any_of(zeilen, [&](const Textstuecke& z) {
    return std::ranges::any_of(_alle, [&, r = rahmen(z)](const Textstueck& s) {
      return r.enthaelt(s.grenzen.mitte()) && !eigene.contains(s.index);
    });
  });
}

bool Seitentext::nurWortlaut(const TextAenderung& a) {
  if (a.groesse || a.farbe || a.schriftGeaendert() || a.zeilenabstand || a.unterstrichen || a.durchgestrichen ||
      a.mitEinzug() || a.mitHochTief() || a.silbentrennung)
    return false;
  std::vector<PdfRechteck> zeilen;
  if (a.zeilen)
    for (const TextZeile& z : *a.zeilen) zeilen.push_back(z.rechteck);
  // Even the wish for the alignment the lines already have counts as wording only. An unset one is
  // taken as left, so a paragraph recognised as anything else is set anew.
  return a.ausrichtung.value_or(TextAusrichtung::links) == ausrichtungErkennen(zeilen);
}

// Changes the wording where it stands, if only one line is concerned and has room. Answers what is left to be set anew.
std::optional<Seitentext::Rest> Seitentext::woertlich(const std::vector<Textstuecke>& zeilen, const TextAenderung& a) {
  const std::u32string alt = zuUtf32(a.alt), neu = zuUtf32(a.neu);
  const Textunterschied u(alt, neu);
  const Zeilenkarte karte(a.zeilen.value_or(std::vector{TextZeile{a.rechteck, a.alt}}), alt);
  if (!karte.passt()) return Rest{0, a.neu};
  // The line in which the first difference lies, and its bounds within the old text.
  const size_t i = karte.zeileBei(u.von), anfang = karte.anfang(i), ende = karte.anfang(i + 1);
  const auto leerraum = [&](size_t von, size_t bis) {
    return std::any_of(alt.begin() + long(von), alt.begin() + long(bis), [](char32_t c) { return c <= ' '; });
  };
  // The first word can find room in the line above, and a word that was divided there is set anew as a whole.
  const bool erstesWort = i > 0 && !leerraum(anfang, u.von);
  const size_t ab = erstesWort ? i - 1 : i;
  // The line starts of the old text hold for the new one as well, because both are equal up to
  // `u.von` and this start is not behind it.
  const Rest rest{ab, zuUtf8(neu.substr(karte.anfang(ab)))};
  // In place is out of the question when the change reaches into the next line, brings a line
  // break or touches a word divided at either end of the line.
  if (u.bis > ende || u.neu.find(U'\n') != u.neu.npos || (erstesWort && karte.getrennt(i - 1)) ||
      (karte.getrennt(i) && !leerraum(u.bis, ende)))
    return rest;
  std::u32string alteZeile = alt.substr(anfang, ende - anfang);
  // The old line includes its own line break; a change that replaces it would join two paragraphs.
  // Without a break, npos is never smaller.
  if (alteZeile.find(U'\n') < u.bis - anfang) return rest;
  // The page shows this hyphen though the text lacks it, and the glyphs are compared with what the
  // page shows.
  if (karte.getrennt(i)) alteZeile += '-';
  std::u32string neueZeile = alteZeile;
  // Positions count from the line's start: with `anfang` 40, `von` 45 and `bis` 48, three signs
  // from position 5 on are replaced.
  neueZeile.replace(u.von - anfang, u.bis - u.von, u.neu);
  const bool letzte = i + 1 == zeilen.size() || alt[ende - 1] == '\n';
  if (!_glyphen.aendern(zeilen[i], zuUtf8(alteZeile), zuUtf8(neueZeile), platz(zeilen, i, letzte, a))) return rest;
  beruehrt(zeilen[i]);
  return {};
}

// How much the line may grow and shrink before words would have to change lines.
Glyphenaenderung::Platz Seitentext::platz(const std::vector<Textstuecke>& zeilen, size_t i, bool letzte,
                                          const TextAenderung& a) const {
  Glyphenaenderung::Platz aus{.ausrichtung = a.ausrichtung.value_or(TextAusrichtung::links)};
  // Signs that do not belong to the line will not move along, so its width may hardly change.
  if (mitFremden({zeilen[i]})) aus.wachsen = aus.schrumpfen = 1;
  if (zeilen.size() == 1 || aus.wachsen == 1) return aus;
  const Zeilensystem system(zeilen[i][0].matrix);
  PdfRechteck absatz = system.rahmen(zeilen[0]);
  for (const Textstuecke& z : zeilen) absatz = absatz.vereint(system.rahmen(z));
  const double frei = absatz.rechts - system.rahmen(zeilen[i]).rechts;
  // The last line of a justified paragraph is not stretched and behaves like a left-aligned one.
  if (letzte && aus.ausrichtung == TextAusrichtung::block) aus.ausrichtung = TextAusrichtung::links;
  // The free space up to the paragraph's right edge, plus a little for rounding. A justified line
  // keeps the default.
  if (aus.ausrichtung != TextAusrichtung::block) aus.wachsen = frei + 0.5;
  if (letzte) return aus;
  // More than one line is only possible with `a.zeilen`, and this is not the last one, so the
  // access is valid.
  const std::string naechste = getrimmt((*a.zeilen)[i + 1].text);
  // The first word of the next line with a blank before it. Its width is estimated from that
  // line's average: "und dann weiter" has 15 signs; at 150 wide, 4 signs take 40. With 12 free,
  // the line may shrink by 28 before the word would fit.
  const double wort = double(utf16Laenge(naechste.substr(0, naechste.find(' ')))) + 1;
  aus.schrumpfen =
      wort * system.rahmen(zeilen[i + 1]).breite() / double(std::max<size_t>(1, utf16Laenge(naechste))) - frei;
  return aus;
}

// What stands there now can only be read when the page has been written.
void Seitentext::beruehrt(const Textstuecke& zeile) {
  // Later changes no longer find these pieces, which, together with the flag below, makes them
  // wait for the next reading.
  for (const Textstueck& s : zeile) std::erase_if(_alle, [&](const Textstueck& t) { return t.index == s.index; });
  _geaendert = true;
}

std::optional<Aussehen> Seitentext::aussehen(const Textstueck& altes, const TextAenderung& a) {
  auto schrift = _schriften.fuerAenderung(FPDFTextObj_GetFont(altes.objekt), a);
  if (!schrift) return {};
  Aussehen neu{.schrift = std::move(*schrift)};
  // Without a known old size the factor stays 1, which also avoids a division by zero.
  if (a.groesse && altes.groesse > 0) neu.faktor = *a.groesse / altes.groesse;
  float groesse = 0;
  FPDFTextObj_GetFontSize(altes.objekt, &groesse);
  // A raw size of 1 under a matrix that enlarges it to 12 becomes 1.5 when 18 is asked for.
  neu.groesse = groesse * neu.faktor;
  // Returns without the old colour commands, which would otherwise go along with the new colour.
  if (a.farbe) {
    neu.farbe = *a.farbe;
    return neu;
  }
  unsigned r = 0, g = 0, b = 0, deckkraft = 255;
  FPDFPageObj_GetFillColor(altes.objekt, &r, &g, &b, &deckkraft);
  neu.farbe = deckkraft << 24 | r << 16 | g << 8 | b;
  // Keeps the colour as the content names it, for instance in CMYK, which the RGB value read above
  // cannot express.
  neu.farbbefehle = farbbefehle(*_s.strom, _s.strom->objekte[size_t(altes.index)].farbeFuellung);
  return neu;
}

void Seitentext::entfernen(const Textstuecke& zeile) {
  for (const Textstueck& s : zeile) _lauf.umbau(_s.index).weg.insert(s.index);
  beruehrt(zeile);
}

void Seitentext::einsetzen(Objekte objekte, int stelle, const Aussehen& aussehen) {
  if (objekte.empty()) return;
  aussehen.faerben(objekte);
  // The callback holds `objekte` by reference and must have run before this method returns.
  // Inserting passes each object's ownership to the page, hence the release().
  _lauf.einfuegen(
      _s.index, stelle,
      [&](FPDF_DOCUMENT, FPDF_PAGE blatt) {
        for (ObjektGriff& o : objekte) FPDFPage_InsertObject(blatt, o.release());
      },
      aussehen.farbbefehle);
}

void Seitentext::verschieben(const Textstueck& s, PdfPunkt weg) {
  InhaltUmbau& umbau = _lauf.umbau(_s.index);
  // The piece is taken out and put back at the same index with a shift in front, so it keeps its
  // place in the stacking order.
  umbau.weg.insert(s.index);
  umbau.stuecke[s.index].push_back(stueck(*_s.strom, _s.strom->objekte[size_t(s.index)],
                                          {.davor = inhaltMatrix(PdfMatrix::verschiebung(weg.x, weg.y))}));
}

// ---------------------------------------------------------------- one line

void Seitentext::zeileNeu(const Textstuecke& zeile, const TextAenderung& a, const Aussehen& neu) {
  const PdfMatrix& matrix = zeile[0].matrix;
  Schrift::Zeile satz = laufSetzen(neu.schrift, a.neu, neu.groesse);
  // The underline and strikethrough are added before the transformation, so they turn and scale
  // with the text.
  linienDazu(satz, a.unterstrichen, a.durchgestrichen, neu.groesse, std::hypot(matrix.c, matrix.d));
  transformieren(satz.objekte, fs(matrix));
  entfernen(zeile);
  einsetzen(std::move(satz.objekte), InhaltLauf::ZUOBERST, neu);
}

// ---------------------------------------------------------------- paragraphs

// The patterns that Debian's hyphen-de brings along; none when it is not installed.
const Silbentrennung* trennmuster() {
  // Read once, at the first call; if the file cannot be read then, there are no patterns until the
  // program ends.
  static const std::optional<Silbentrennung> muster = []() -> std::optional<Silbentrennung> {
    try {
      const Bytes datei = dateiLesen("/usr/share/hyphen/hyph_de_DE.dic");
      constexpr std::string_view VORSPANN = "NEXTLEVEL\n";  // patterns for compounds, which the others cover
      // Reading begins behind the marker, or at the start of the file if it has none.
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

// Sets the lines of a paragraph, in the coordinates of its line system.
class Absatzsatz {
 public:
  Absatzsatz(const Zeilensystem& system, const std::vector<Textstuecke>& zeilen, const TextAenderung& a,
             const Aussehen& neu, size_t ab)
      : _a(a), _neu(neu), _form(zeilen[0][0].matrix.dann(system.hin)) {
    // The box covers all old lines, even when only those from `ab` on are set anew, since it gives
    // the margins.
    for (const Textstuecke& z : zeilen) box = box.vereint(system.rahmen(z));
    anfang = {_form.e, _form.f};
    folgeX = anfang.x;
    letzteGrundlinie = zeilen.back()[0].matrix.dann(system.hin).f;
    double abstand = 0;
    if (zeilen.size() > 1) {
      const PdfMatrix zweite = zeilen[1][0].matrix.dann(system.hin);
      folgeX = zweite.e;
      // The distance of the first two baselines; y grows upwards, so the upper one is larger. One
      // line alone, or a distance that is not positive, falls back to 1.2 times the font size.
      abstand = anfang.y - zweite.f;
    }
    const double groesse = zeilen[0][0].groesse;
    if (!(abstand > 0)) abstand = 1.2 * groesse;
    const bool eigener = a.zeilenabstand.value_or(0) > 0 && groesse > 0;
    // An own spacing is a multiple of the font size. Size 10 with baselines 14 apart gives 16.8 at
    // a factor of 1.2; an own spacing of 1.5 gives 18.
    zeilenabstand = (eigener ? groesse * *a.zeilenabstand : abstand) * neu.faktor;
    _einzeilig = zeilen.size() == 1;
    if (ab > 0) anfang = {folgeX, zeilen[ab][0].matrix.dann(system.hin).f};
  }

  void setzen() {
    const std::vector<ZeileMitEnde> zeilen = umbrechen();
    bool neuerAbsatz = true;
    for (size_t k = 0; k < zeilen.size(); ++k) {
      const auto& [text, ende] = zeilen[k];
      const double y = anfang.y - _a.abstandDavor - double(k) * zeilenabstand;
      // An empty line takes up its height but leaves `unterste` alone, so it does not count as
      // growth at the end.
      if (!text.empty()) {
        zeile(text, ende, linkerRand(k, neuerAbsatz), y);
        unterste = y;
      }
      neuerAbsatz = ende;
    }
  }

  Objekte objekte{};
  PdfRechteck box = PdfRechteck::ausPunkten(std::vector<PdfPunkt>{});  // of the old lines
  PdfPunkt anfang{};                                                   // of the first baseline
  double folgeX = 0;                                                   // where the other lines begin
  double zeilenabstand = 0;
  double letzteGrundlinie = 0;  // of the old lines
  double unterste = 0;          // the last new baseline
  double rechts = -1e9;         // how far the new lines reach

 private:
  double rand() const { return box.rechts - _a.einzugRechts; }
  double linkerRand(size_t k, bool neuerAbsatz) const {
    if (_a.mitEinzug()) return (neuerAbsatz ? anfang.x + _a.einzugErsteZeile : folgeX) + _a.einzugLinks;
    return k == 0 ? anfang.x : folgeX;
  }

  Schrift::Zeile satz(const std::string& text) const {
    Schrift::Zeile lauf = laufSetzen(_neu.schrift, text, _neu.groesse);
    return lauf;
  }
  double messen(const std::string& text) const { return satz(text).breite * std::fabs(_form.a); }

  std::vector<ZeileMitEnde> umbrechen() const {
    constexpr double SPIEL = 0.5;
    const Textbreite breite = [this](std::string_view t) { return messen(std::string(t)); };
    std::optional<double> erste;
    // A single old line tells nothing about a width, so its text only breaks at its own line
    // breaks. Otherwise a left margin of 100 and a right one of 300 allow 200.5; the slack keeps
    // lines that were full before from breaking through rounding.
    double folgende = _einzeilig ? 1e9 : box.rechts - std::min(anfang.x, folgeX) + SPIEL;
    if (_a.mitEinzug()) {
      erste = rand() - linkerRand(0, true) + SPIEL;
      folgende = rand() - linkerRand(1, false) + SPIEL;
    }
    Trennstellen trennen;
    if (const Silbentrennung* muster = _a.silbentrennung ? trennmuster() : nullptr)
      trennen = [muster](std::string_view wort) {
        // Words with marks inside are not divided.
        return hatMarken(wort) ? std::vector<Trennstelle>() : muster->stellenImText(wort);
      };
    return markenJeZeile(umbrechenMitEnde(_a.neu, breite, erste, trennen, folgende));
  }

  // `x` and `y` are in the line system. The run takes its scale from the old matrix, and only the
  // place is replaced.
  void dazu(Schrift::Zeile lauf, double x, double y, bool linien) {
    if (linien) linienDazu(lauf, _a.unterstrichen, _a.durchgestrichen, _neu.groesse, std::hypot(_form.c, _form.d));
    PdfMatrix ort = _form;
    ort.e = x;
    ort.f = y;
    transformieren(lauf.objekte, fs(ort));
    rechts = std::max(rechts, x + lauf.breite * std::fabs(_form.a));
    std::ranges::move(lauf.objekte, std::back_inserter(objekte));
  }

  void zeile(const std::string& text, bool ende, double x, double y) {
    const TextAusrichtung ausrichtung = _a.ausrichtung.value_or(TextAusrichtung::links);
    // The last line of a paragraph and a line of one word are not spread; they go on as
    // left-aligned.
    if (ausrichtung == TextAusrichtung::block && !ende && blocksatz(text, x, y)) return;
    Schrift::Zeile lauf = satz(text);
    const double breite = lauf.breite * std::fabs(_form.a);
    if (ausrichtung == TextAusrichtung::zentriert) x = (box.links + _a.einzugLinks + rand() - breite) / 2;
    if (ausrichtung == TextAusrichtung::rechts) x = rand() - breite;
    dazu(std::move(lauf), x, y, true);
  }

  // Spreads the words over the whole line; false when there is only one.
  bool blocksatz(const std::string& text, double x, double y) {
    std::vector<ZeileMitEnde> woerter;
    for (const std::string& wort : geteilt(text, " ")) woerter.emplace_back(wort, false);
    woerter = markenJeZeile(woerter);
    // Double blanks leave empty words, which would widen the gaps.
    std::erase_if(woerter, [](const ZeileMitEnde& w) { return ohneMarken(w.first).empty(); });
    if (woerter.size() < 2) return false;
    std::vector<Schrift::Zeile> laeufe;
    std::vector<double> breiten;
    for (const ZeileMitEnde& w : woerter) {
      laeufe.push_back(satz(w.first));
      breiten.push_back(laeufe.back().breite * std::fabs(_form.a));
    }
    const std::vector<double> orte = blocksatzPositionen(breiten, x, rand());
    for (size_t i = 0; i < laeufe.size(); ++i) dazu(std::move(laeufe[i]), orte[i], y, false);
    // An empty run as wide as the line, so that underlines cross the gaps as well. Its width is
    // divided by the scale because dazu() multiplies by it again.
    dazu({{}, (rand() - x) / std::fabs(_form.a)}, x, y, true);  // only lines
    return true;
  }

  const TextAenderung& _a;
  const Aussehen& _neu;
  PdfMatrix _form;
  bool _einzeilig = false;
};

void Seitentext::absatzNeu(const std::vector<Textstuecke>& zeilen, const TextAenderung& ganze, const Aussehen& neu,
                           const Rest& rest) {
  // The copy carries only the text still to be set; `satz` refers to it and must not outlive it.
  TextAenderung a = ganze;
  a.neu = rest.text;
  const Zeilensystem system(zeilen[0][0].matrix);
  Absatzsatz satz(system, zeilen, a, neu, rest.zeile);
  satz.setzen();
  for (size_t i = rest.zeile; i < zeilen.size(); ++i) entfernen(zeilen[i]);
  transformieren(satz.objekte, fs(system.zurueck));
  // Takes the stacking place of the first replaced line, unlike a single line, which goes on top.
  einsetzen(std::move(satz.objekte), zeilen[rest.zeile][0].index, neu);
  // Positive when the paragraph now ends lower: old 400 and new 386 give 14. One that has shrunk
  // pulls nothing up.
  const double wachstum = satz.letzteGrundlinie - satz.unterste;
  PdfRechteck bereich = satz.box;
  // Text beneath the part by which the lines have become longer has to move too.
  bereich.rechts = std::max(bereich.rechts, satz.rechts);
  if (wachstum > 0.5) darunterVerschieben(system, bereich, wachstum, satz.zeilenabstand);
}

// Makes room for a paragraph that has grown, up to the next gap that is wide enough.
void Seitentext::darunterVerschieben(const Zeilensystem& system, const PdfRechteck& absatz, double wachstum,
                                     double abstand) {
  std::vector<std::pair<PdfRechteck, Textstueck>> darunter;
  for (const Textstueck& s : _alle) {
    const PdfRechteck r = system.rahmen(s);
    // Concerned is what lies below the old paragraph and overlaps it sideways; the half unit
    // allows for frames that just touch.
    if (r.oben < absatz.unten + 0.5 && r.rechts > absatz.links && r.links < absatz.rechts) darunter.emplace_back(r, s);
  }
  // From top to bottom, as the search for a gap below requires.
  std::ranges::sort(darunter, {}, [](const auto& d) { return std::pair(-d.first.oben, d.second.index); });
  const PdfPunkt weg = system.zurueck.punkt(0, -wachstum);
  double unten = absatz.unten;
  for (const auto& [r, s] : darunter) {
    // With a spacing of 14 and a growth of 14, a gap of more than 28 ends the shifting: it can
    // take in the growth and still leave more than one line's distance.
    if (unten - r.oben > abstand + wachstum) return;
    verschieben(s, weg);
    // The piece's known place no longer holds, so later changes must not find it. The loop runs
    // over copies and is not disturbed.
    std::erase_if(_alle, [&](const Textstueck& t) { return t.index == s.index; });
    unten = std::min(unten, r.unten);
  }
}

// ---------------------------------------------------------------- all pages

using Wartende = std::map<int, std::deque<const TextAenderung*>>;

// Every sign the waiting changes need, once each and sorted, for the choice of fonts.
std::u32string alleZeichen(const Wartende& wartende) {
  std::u32string aus;
  for (const auto& [seite, liste] : wartende)
    for (const TextAenderung* a : liste) aus += zuUtf32(a->neuText());
  std::ranges::sort(aus);
  aus.erase(std::unique(aus.begin(), aus.end()), aus.end());
  return aus;
}

std::string gekuerzt(const std::string& text) {
  constexpr size_t LAENGSTE = 60;
  const std::string zeile = verbunden(woerter(text), " ");
  return utf16Laenge(zeile) <= LAENGSTE ? zeile : utf16Teil(zeile, 0, LAENGSTE) + "…";
}

void melden(InhaltLauf& lauf, int seite, const TextAenderung& a, Seitentext::Ergebnis ergebnis) {
  // Pages are counted from 1 for the reader, and a deletion is named by its old text.
  const std::vector<std::string> werte{std::to_string(seite + 1), gekuerzt(a.neu.empty() ? a.alt : a.neuText())};
  lauf.hinweis(ergebnis == Seitentext::Ergebnis::ohneSchrift
                   ? tr("Seite {0}: Für „{1}“ fehlt eine Schrift, der alte Text blieb stehen", werte)
                   : tr("Seite {0}: Die Änderung zu „{1}“ ließ sich nicht schreiben", werte));
}

// Carries out what it can without reading the page anew.
void seiteAendern(InhaltLauf& lauf, Schriftwahl& schriften, int index, std::deque<const TextAenderung*>& wartende) {
  Seitentext seite(lauf, schriften, index);
  for (; !wartende.empty(); wartende.pop_front()) {
    // A change leaves the queue only after it has been handled. On the early return it stays in
    // front, and those behind it wait too, which keeps their order.
    const Seitentext::Ergebnis ergebnis = seite.aendern(*wartende.front());
    // Perhaps it changes what a change before it has written.
    if (ergebnis == Seitentext::Ergebnis::nichtGefunden && seite.geaendert()) return;
    if (ergebnis != Seitentext::Ergebnis::fertig) melden(lauf, index, *wartende.front(), ergebnis);
  }
}

}  // namespace

void texteAendern(InhaltLauf& lauf, const std::map<int, std::vector<TextAenderung>>& aenderungen) {
  Wartende wartende;
  // Pages that do not exist are dropped without a message. The queues point into `aenderungen`,
  // which has to stay unchanged until the end.
  for (const auto& [seite, liste] : aenderungen)
    if (seite >= 0 && seite < lauf.seitenzahl())
      for (const TextAenderung& a : liste) wartende[seite].push_back(&a);
  // Ends for certain: on a fresh reading nothing has been altered yet, so the first change of each
  // page is always settled and every round shortens each queue.
  while (!wartende.empty()) {
    {
      // Chosen anew in each round for the changes still waiting, and destroyed at the end of the
      // block, before the pages are written.
      Schriftwahl schriften(lauf.dokument(), alleZeichen(wartende));
      for (auto& [seite, liste] : wartende) seiteAendern(lauf, schriften, seite, liste);
    }
    std::erase_if(wartende, [](const auto& w) { return w.second.empty(); });
    lauf.abschliessen();
  }
}

}  // namespace ostrel
