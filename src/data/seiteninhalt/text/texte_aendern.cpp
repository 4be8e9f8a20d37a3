// Replaces text that stands on pages: single lines, and paragraphs whose lines are broken anew.
#include <algorithm>
#include <cmath>
#include <deque>
#include <set>

#include "data/pdfium/rechteck.h"
#include "data/seiteninhalt/lauf/inhalt_durchgaenge.h"
#include "data/seiteninhalt/text/absatzsatz.h"
#include "data/seiteninhalt/text/glyphen_aendern.h"
#include "data/seiteninhalt/text/platz_schaffen.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {

namespace {

// One page in one run: changes are noted until something has to be read that they have changed.
class Seitentext {
 public:
  Seitentext(InhaltLauf& lauf, Schriftwahl& schriften, int index)
      : _lauf(lauf), _schriften(schriften), _s(lauf.seite(index)), _texte(_s.griff.get()) {
    if (!_s.unpassend.empty()) return;
    _alle = textstuecke(_s.griff.get());
    _texte.ohneFerneLeere(_alle);
    std::erase_if(_alle, [&](const Textstueck& s) {
      const Malobjekt& o = _s.strom->objekte[size_t(s.index)];
      return o.beschneidet || o.textclip;  // it shapes other objects, or is shaped by them
    });
  }

  bool geaendert() const { return _geaendert; }

  enum class Ergebnis { fertig, nichtGefunden, nichtLesbar, ohneSchrift };
  Ergebnis aendern(const TextAenderung& a);

 private:
  std::optional<Textstuecke> finden(const PdfRechteck& rechteck, const std::string& text) const {
    return zeileFinden(_alle, _texte, rechteck.verschoben(_s.ursprung.x, _s.ursprung.y), text);
  }
  void zeichenVerteilen(std::vector<Absatzzeile>& zeilen) const;
  std::optional<size_t> woertlich(const std::vector<Absatzzeile>& zeilen, const Zeilenkarte& karte,
                                  const std::u32string& alt, const TextAenderung& a);
  Glyphenaenderung::Platz platz(const std::vector<Absatzzeile>& zeilen, size_t i, bool letzte,
                                const TextAenderung& a) const;
  void verschieben(int index, PdfPunkt weg);
  void darunterVerschieben(const Absatzsatz& satz);
  void beruehrt(const std::set<int>& objekte);

  InhaltLauf& _lauf;
  Schriftwahl& _schriften;
  Inhaltsseite _s;
  Objekttexte _texte;
  Codetafeln _tafeln{_lauf, _s, _texte};
  Textstuecke _alle{};  // that no change has touched yet
  bool _geaendert = false;
};

Seitentext::Ergebnis Seitentext::aendern(const TextAenderung& a) {
  std::vector<TextZeile> alte = a.zeilen.value_or(std::vector<TextZeile>{});
  if (alte.empty()) alte.push_back({a.rechteck, a.alt});
  std::vector<Absatzzeile> zeilen;
  for (const TextZeile& z : alte) {
    auto gefunden = finden(z.rechteck, z.text);
    if (!gefunden) return Ergebnis::nichtGefunden;
    zeilen.push_back({std::move(*gefunden)});
  }
  zeichenVerteilen(zeilen);
  if (getrimmt(a.neu).empty()) {
    std::set<int> weg;
    for (const Absatzzeile& z : zeilen)
      for (const Textstuecke* stuecke : {&z.stuecke, &z.zeichen})
        for (const Textstueck& s : *stuecke) weg.insert(s.index);
    _lauf.umbau(_s.index).weg.insert(weg.begin(), weg.end());
    beruehrt(weg);
    return Ergebnis::fertig;
  }

  std::u32string alt = zuUtf32(a.alt);
  if (!Zeilenkarte(alte, alt).passt()) {
    std::vector<std::string> texte;
    for (const TextZeile& z : alte) texte.push_back(z.text);
    alt = zuUtf32(verbunden(texte, " "));
  }
  const Zeilenkarte karte(alte, alt);
  const std::optional<size_t> ab = Absatzsatz::nurWortlaut(a) ? woertlich(zeilen, karte, alt, a) : 0;
  if (!ab) return Ergebnis::fertig;
  Absatzsatz satz({_lauf, _s, _texte, _tafeln, _schriften}, zeilen, karte, alt, a);
  if (satz.andererWortlaut()) return Ergebnis::nichtLesbar;
  if (!satz.setzen(*ab)) return Ergebnis::ohneSchrift;
  if (satz.wachstum() > 0.5 && _geaendert) return Ergebnis::nichtGefunden;  // what moves has to be read first
  beruehrt(satz.eintragen());
  darunterVerschieben(satz);
  return Ergebnis::fertig;
}

// Raised and lowered signs are texts of their own beside the words of a line. They move along with them.
void Seitentext::zeichenVerteilen(std::vector<Absatzzeile>& zeilen) const {
  std::set<int> eigene;
  for (const Absatzzeile& z : zeilen)
    for (const Textstueck& s : z.stuecke) eigene.insert(s.index);
  const Zeilensystem system(zeilen[0].stuecke[0].matrix);
  for (const Textstueck& s : _alle) {
    if (eigene.contains(s.index)) continue;
    const PdfRechteck r = system.rahmen(s);
    const double y = s.matrix.dann(system.hin).f;
    Absatzzeile* beste = nullptr;
    double weg = 0;
    for (Absatzzeile& z : zeilen) {
      const double groesse = z.stuecke[0].groesse, grundlinie = z.stuecke[0].matrix.dann(system.hin).f;
      if (s.richtung != z.stuecke[0].richtung || s.groesse > 1.5 * groesse) continue;  // such as a watermark
      PdfRechteck zeile = system.rahmen(z.stuecke);
      if (s.groesse < 0.9 * groesse) {  // one behind the last word
        zeile.links -= 0.1 * groesse;
        zeile.rechts += 0.3 * groesse + r.breite() / 2;
        zeile.oben = std::max(zeile.oben, grundlinie + 0.9 * groesse);
      }
      const double d = std::fabs(y - grundlinie - 0.1 * groesse);
      if (!zeile.enthaelt(r.mitte()) || (beste && d >= weg)) continue;
      beste = &z;
      weg = d;
    }
    if (beste) beste->zeichen.push_back(s);
  }
}

// Changes the wording where it stands, if only one line is concerned and has room. Answers the first line that is to be
// set anew.
std::optional<size_t> Seitentext::woertlich(const std::vector<Absatzzeile>& zeilen, const Zeilenkarte& karte,
                                            const std::u32string& alt, const TextAenderung& a) {
  const std::u32string neu = zuUtf32(a.neu);
  const Textunterschied u(alt, neu);
  const size_t i = karte.zeileBei(u.von), anfang = karte.anfang(i), ende = karte.anfang(i + 1);
  const auto leerraum = [&](size_t von, size_t bis) {
    return std::any_of(alt.begin() + long(von), alt.begin() + long(bis), trenntWoerter);
  };
  // The first word can find room in the line above, and a word that was divided there is set anew as a whole.
  const bool erstesWort = i > 0 && !leerraum(anfang, u.von);
  const size_t ab = erstesWort ? i - 1 : i;
  if (u.bis > ende || u.neu.find(U'\n') != u.neu.npos || (erstesWort && karte.getrennt(i - 1)) ||
      (karte.getrennt(i) && !leerraum(u.bis, ende)))
    return ab;
  std::u32string alteZeile = alt.substr(anfang, ende - anfang);
  if (alteZeile.find(U'\n') < u.bis - anfang) return ab;
  if (karte.getrennt(i)) alteZeile += '-';
  std::u32string neueZeile = alteZeile;
  neueZeile.replace(u.von - anfang, u.bis - u.von, u.neu);
  const bool letzte = i + 1 == zeilen.size() || alt[ende - 1] == '\n';
  Glyphenaenderung glyphen(_lauf, _s, _tafeln);
  if (!glyphen.aendern(zeilen[i], alteZeile, neueZeile, platz(zeilen, i, letzte, a))) return ab;
  std::set<int> objekte;
  for (const Textstuecke* stuecke : {&zeilen[i].stuecke, &zeilen[i].zeichen})
    for (const Textstueck& s : *stuecke) objekte.insert(s.index);
  beruehrt(objekte);
  return {};
}

// How much the line may grow and shrink before words would have to change lines.
Glyphenaenderung::Platz Seitentext::platz(const std::vector<Absatzzeile>& zeilen, size_t i, bool letzte,
                                          const TextAenderung& a) const {
  Glyphenaenderung::Platz aus{.ausrichtung = a.ausrichtung.value_or(TextAusrichtung::links)};
  if (zeilen.size() == 1) return aus;
  const Zeilensystem system(zeilen[i].stuecke[0].matrix);
  PdfRechteck absatz = system.rahmen(zeilen[0].stuecke);
  for (const Absatzzeile& z : zeilen) absatz = absatz.vereint(system.rahmen(z.stuecke));
  const double frei = absatz.rechts - system.rahmen(zeilen[i].stuecke).rechts;
  if (letzte && aus.ausrichtung == TextAusrichtung::block) aus.ausrichtung = TextAusrichtung::links;
  if (aus.ausrichtung != TextAusrichtung::block) aus.wachsen = frei + 0.5;
  if (letzte) return aus;
  const std::string naechste = getrimmt((*a.zeilen)[i + 1].text);
  const double wort = double(utf16Laenge(naechste.substr(0, naechste.find(' ')))) + 1;
  aus.schrumpfen =
      wort * system.rahmen(zeilen[i + 1].stuecke).breite() / double(std::max<size_t>(1, utf16Laenge(naechste))) - frei;
  return aus;
}

// What stands there now can only be read when the page has been written.
void Seitentext::beruehrt(const std::set<int>& objekte) {
  std::erase_if(_alle, [&](const Textstueck& s) { return objekte.contains(s.index); });
  _geaendert = true;
}

void Seitentext::verschieben(int index, PdfPunkt weg) {
  InhaltUmbau& umbau = _lauf.umbau(_s.index);
  umbau.weg.insert(index);
  umbau.stuecke[index].push_back(stueck(*_s.strom, _s.strom->objekte[size_t(index)],
                                        {.davor = inhaltMatrix(PdfMatrix::verschiebung(weg.x, weg.y))}));
}

void Seitentext::darunterVerschieben(const Absatzsatz& satz) {
  if (satz.wachstum() <= 0.5) return;
  const Zeilensystem& system = satz.system();
  std::vector<Platzstueck> stuecke;
  for (const Textstueck& s : _alle) stuecke.push_back({s.index, system.rahmen(s)});
  for (int i = 0; i < _s.anzahl(); ++i) {
    const Malobjekt& o = _s.strom->objekte[size_t(i)];
    float l = 0, u = 0, r = 0, h = 0;
    if (o.art != Malart::text && !o.beschneidet && !o.textclip && FPDFPageObj_GetBounds(_s.objekt(i), &l, &u, &r, &h))
      stuecke.push_back({i, system.hin.rahmen({l, u, r, h})});
  }
  FS_RECTF seite{};
  FPDF_GetPageBoundingBox(_s.griff.get(), &seite);
  const double ende = system.hin.rahmen(pdfRechteck(seite)).unten;
  std::set<int> verschobene;
  for (const auto& [index, weg] : platzSchaffen(std::move(stuecke), {.text = satz.bereich(),
                                                                    .wachstum = satz.wachstum(),
                                                                    .abstand = satz.zeilenabstand(),
                                                                    .groesse = satz.groesse(),
                                                                    .seitenende = ende})) {
    if (weg > 0) verschieben(index, system.zurueck.punkt(0, -weg));
    verschobene.insert(index);
  }
  beruehrt(verschobene);
}

// ---------------------------------------------------------------- all pages

using Wartende = std::map<int, std::deque<const TextAenderung*>>;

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
  const std::vector<std::string> werte{lauf.seitenname(seite), gekuerzt(a.neu.empty() ? a.alt : a.neuText())};
  lauf.hinweis(ergebnis == Seitentext::Ergebnis::ohneSchrift
                   ? tr("Seite {0}: Für „{1}“ fehlt eine Schrift, der alte Text blieb stehen", werte)
                   : tr("Seite {0}: Die Änderung zu „{1}“ ließ sich nicht schreiben", werte));
}

// Carries out what it can without reading the page anew.
void seiteAendern(InhaltLauf& lauf, Schriftwahl& schriften, int index, std::deque<const TextAenderung*>& wartende) {
  Seitentext seite(lauf, schriften, index);
  for (; !wartende.empty(); wartende.pop_front()) {
    const Seitentext::Ergebnis ergebnis = seite.aendern(*wartende.front());
    // Perhaps it changes what a change before it has written.
    if (ergebnis == Seitentext::Ergebnis::nichtGefunden && seite.geaendert()) return;
    if (ergebnis != Seitentext::Ergebnis::fertig) melden(lauf, index, *wartende.front(), ergebnis);
  }
}

}  // namespace

void texteAendern(InhaltLauf& lauf, const std::map<int, std::vector<TextAenderung>>& aenderungen) {
  Wartende wartende;
  for (const auto& [seite, liste] : aenderungen)
    if (seite >= 0 && seite < lauf.seitenzahl())
      for (const TextAenderung& a : liste) wartende[seite].push_back(&a);
  while (!wartende.empty()) {
    {
      Schriftwahl schriften(lauf.dokument(), alleZeichen(wartende));
      for (auto& [seite, liste] : wartende) seiteAendern(lauf, schriften, seite, liste);
    }
    std::erase_if(wartende, [](const auto& w) { return w.second.empty(); });
    lauf.abschliessen();
  }
}

}  // namespace ostrel
