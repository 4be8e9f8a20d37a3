// Sets the texts of chosen fonts again in others, object by object.
#include <algorithm>
#include <cmath>
#include <set>

#include "data/pdfium/rechteck.h"
#include "data/seiteninhalt/lauf/inhalt_abgleich.h"
#include "data/seiteninhalt/lauf/inhalt_durchgaenge.h"
#include "data/seiteninhalt/schriften/schriften_einbetten.h"
#include "data/seiteninhalt/schriften/schriftliste.h"
#include "data/seiteninhalt/schriften/schriftwahl.h"
#include "data/seiteninhalt/text/aufbaumasse.h"
#include "data/seiteninhalt/text/seitenaufbau.h"
#include "data/seiteninhalt/text/textzeilen.h"
#include "grund/text.h"

namespace ostrel {

namespace {

// New objects that are painted one after the other in the same colour and layers: they share a sheet.
struct Folge {
  int stelle = 0, farbe = -1;
  std::vector<std::string> ebenen{};
  int naechster = 0;  // the index behind the last one replaced
  Objekte objekte{};
};

class Seitenschriften {
 public:
  Seitenschriften(InhaltLauf& lauf, Schriftwahl& schriften, const std::map<std::string, std::string>& wahl,
                  const std::set<std::string>& mitgegeben, int index, SchriftErgebnis& ergebnis)
      : _lauf(lauf),
        _schriften(schriften),
        _wahl(wahl),
        _mitgegeben(mitgegeben),
        _s(lauf.seite(index)),
        _ergebnis(ergebnis) {}

  void ersetzen() {
    const bool zuVielText = _lauf.zuVielText(*_s.strom);
    for (int i = 0, n = FPDFPage_CountObjects(_s.griff.get()); i < n; ++i) {
      const FPDF_PAGEOBJECT o = _s.objekt(i);
      const FPDF_FONT alte = FPDFPageObj_GetType(o) == FPDF_PAGEOBJ_TEXT ? FPDFTextObj_GetFont(o) : nullptr;
      const std::string* ziel = gewaehlt(alte);
      if (!ziel) continue;
      if (FPDFFont_GetIsEmbedded(alte) == 1 && _mitgegeben.contains(schriftName(alte))) {
        ++_ergebnis.ersetzt;
        continue;
      }
      if (zuVielText) {
        ++_ergebnis.uebersprungen;
        continue;
      }
      if (!_texte) _texte = std::make_unique<Objekttexte>(_s.griff.get());
      const std::string text = sichtbar(i, _texte->zeichenVon(o));
      if (text.empty()) continue;
      if (Objekte neu = neuGesetzt(i, ohneLeerraumAmEnde(text), *ziel); !neu.empty()) {
        einreihen(i, std::move(neu));
        ++_ergebnis.ersetzt;
      } else {
        ++_ergebnis.uebersprungen;
      }
    }
    einsetzen();
  }

 private:
  const std::string* gewaehlt(FPDF_FONT schrift) {
    const auto [ort, neu] = _ziele.try_emplace(schrift);
    if (neu && schrift) {
      const auto ziel = _wahl.find(schriftSchluessel(schriftName(schrift)));
      if (ziel != _wahl.end()) ort->second = &ziel->second;
    }
    return ort->second;
  }

  // Where the spacing has taken a blank all its width, nobody sees one: the new font would divide a word there.
  std::string sichtbar(int index, std::u32string_view text) const {
    constexpr double KEINE = 0.08;  // font sizes
    const Malobjekt& o = _s.strom->objekte[size_t(index)];
    // PDFium tells a blank before the next text.
    while (text.size() > o.glyphen.size() && text.back() == U' ') text.remove_suffix(1);
    std::u32string aus(text);
    for (size_t i = text.size(); i-- > 0 && o.glyphen.size() == text.size();)
      if (text[i] == U' ' && i > 0 && i + 1 < text.size() &&
          std::fabs(o.glyphen[i + 1].x - o.glyphen[i].x) < KEINE * o.grad)
        aus.erase(i, 1);
    return zuUtf8(aus);
  }

  Objekte neuGesetzt(int index, const std::string& text, const std::string& ziel) {
    if (!_s.unpassend.empty() || getrimmt(text).empty() || text.find("\uFFFD") != text.npos) return {};
    const Malobjekt& alt = _s.strom->objekte[size_t(index)];
    if (alt.beschneidet || alt.textclip) return {};
    const FPDF_PAGEOBJECT o = _s.objekt(index);
    const auto schrift = _schriften.genau(ziel, schriftStil(FPDFTextObj_GetFont(o)), text);
    if (!schrift) {
      const SchriftStil stil = schriftStil(FPDFTextObj_GetFont(o));
      _ergebnis.ohneSchrift = _ergebnis.ohneSchrift || (ziel == "eigene" && !stil.gleichBreite());
      return {};
    }
    float groesse = 0;
    FPDFTextObj_GetFontSize(o, &groesse);
    Schrift::Zeile zeile = schrift->zeile(text, groesse);
    Objekte neu = std::move(zeile.objekte);
    FS_MATRIX matrix;
    FPDFPageObj_GetMatrix(o, &matrix);
    const float enger = float(passend(index, zeile.breite * std::hypot(matrix.a, matrix.b), groesse));
    matrix.a *= enger;
    matrix.b *= enger;
    transformieren(neu, matrix);
    for (const ObjektGriff& n : neu) aussehenUebernehmen(o, n.get());
    return neu;
  }

  // How wide the new letters may be, as a share of their own width: parts of one word go on to touch each other, and
  // longer texts end before what stands beside them, or where they ended before.
  double passend(int index, double breite, double groesse) {
    const Malobjekt& o = _s.strom->objekte[size_t(index)];
    const double em = groesse * std::hypot(o.matrix.c, o.matrix.d);
    if (o.glyphen.empty() || o.schrift->senkrecht || !(breite > 0) || !(em > 0)) return 1;
    const PdfMatrix hin = o.zeile.umkehrung().value_or(PdfMatrix());
    const double massstab = std::hypot(o.zeile.a, o.zeile.b);
    FS_RECTF tinte{};
    FPDFPageObj_GetBounds(_s.objekt(index), &tinte.left, &tinte.bottom, &tinte.right, &tinte.top);
    const double sichtbar = hin.rahmen(pdfRechteck(tinte)).rechts;
    size_t letzte = o.glyphen.size() - 1;  // text often ends with a blank, under whatever code
    while (letzte > 0 && o.glyphen[letzte].x > sichtbar - 0.01 * em / massstab) --letzte;
    const double ende = o.glyphen[letzte].x + o.glyphen[letzte].breite, alt = (ende - o.glyphen[0].x) * massstab;
    double frei = 1e9;  // from the end of the old text to the next thing in its line
    for (size_t k = 0; k < _s.strom->objekte.size(); ++k) {
      const Malobjekt& p = _s.strom->objekte[k];
      if (int(k) == index || p.grenzen.rechts < o.grenzen.links || p.grenzen.links > o.grenzen.rechts + breite)
        continue;
      const PdfRechteck r = hin.rahmen(p.grenzen);
      const double y = 0.3 * em / massstab;
      if (r.unten > y || r.oben < y) continue;
      for (const double kante : {r.links, r.rechts})
        if (kante > ende - 0.1 * em / massstab && (p.art != Malart::text || kante == r.links))
          frei = std::min(frei, (kante - ende) * massstab);
    }
    if (frei < 0.1 * em) return alt / breite;
    return breite > alt + std::min(frei - 0.15 * em, bisZumRand(index)) ? std::min(1.0, alt / breite) : 1;
  }

  // From the end of a text to that of the room of its line: the column beside it, the margin of the page.
  double bisZumRand(int index) {
    if (!_aufbau) _aufbau = seitenaufbau(_s.griff.get(), Objekttexte(_s.griff.get(), Objekttexte::Lesart::lesbar), {});
    for (const Seitenaufbau& a : *_aufbau) {
      const Seitenaufbau::Zeile* z = a.zeileVon(index);
      if (!z) continue;
      const double rand = std::min(z->rechts, std::max(z->rand.value_or(1e9), z->box.rechts));
      for (const Textstueck& s : z->stuecke)
        if (s.index == index) return rand + mass::TINTE * s.groesse - s.kasten.rechts;
    }
    return 1e9;
  }

  static void aussehenUebernehmen(FPDF_PAGEOBJECT von, FPDF_PAGEOBJECT nach) {
    unsigned r = 0, g = 0, b = 0, a = 0;
    if (FPDFPageObj_GetFillColor(von, &r, &g, &b, &a)) FPDFPageObj_SetFillColor(nach, r, g, b, a);
    if (FPDFPageObj_GetStrokeColor(von, &r, &g, &b, &a)) FPDFPageObj_SetStrokeColor(nach, r, g, b, a);
    float breite = 0;
    if (FPDFPageObj_GetStrokeWidth(von, &breite)) FPDFPageObj_SetStrokeWidth(nach, breite);
    FPDFTextObj_SetTextRenderMode(nach, FPDFTextObj_GetTextRenderMode(von));
  }

  void einreihen(int index, Objekte neu) {
    const Malobjekt& alt = _s.strom->objekte[size_t(index)];
    const int farbe = alt.farbeFuellung;
    std::vector<std::string> ebenen = ebenenUm(*_s.strom, alt);
    if (_folge.naechster != index || _folge.farbe != farbe || _folge.ebenen != ebenen) {
      einsetzen();
      _folge.stelle = index;
      _folge.farbe = farbe;
      _folge.ebenen = std::move(ebenen);
    }
    _folge.naechster = index + 1;
    std::ranges::move(neu, std::back_inserter(_folge.objekte));
    _lauf.umbau(_s.index).weg.insert(index);
  }

  void einsetzen() {
    if (_folge.objekte.empty()) return;
    _lauf.auflegen(
        _s.index, _folge.stelle,
        [&](FPDF_PAGE blatt) {
          for (ObjektGriff& o : _folge.objekte) FPDFPage_InsertObject(blatt, o.release());
        },
        farbbefehle(*_s.strom, _folge.farbe), _folge.ebenen);
    _folge = {};
  }

  InhaltLauf& _lauf;
  Schriftwahl& _schriften;
  const std::map<std::string, std::string>& _wahl;
  const std::set<std::string>& _mitgegeben;
  Inhaltsseite _s;
  SchriftErgebnis& _ergebnis;
  std::unique_ptr<Objekttexte> _texte{};
  std::optional<std::vector<Seitenaufbau>> _aufbau{};
  std::map<FPDF_FONT, const std::string*> _ziele{};
  Folge _folge{};
};

// For the fonts to embed: they keep no others.
std::u32string alleZeichen(InhaltLauf& lauf) {
  std::set<char32_t> zeichen;
  for (int i = 0; i < lauf.seitenzahl(); ++i) {
    if (lauf.zuVielText(*lauf.inhalt(i).strom)) continue;
    const SeitenGriff seite(FPDF_LoadPage(lauf.dokument(), i));
    if (!seite) continue;
    const TextseitenGriff text(FPDFText_LoadPage(seite.get()));
    for (int k = 0, n = FPDFText_CountChars(text.get()); k < n; ++k) zeichen.insert(FPDFText_GetUnicode(text.get(), k));
  }
  return {zeichen.begin(), zeichen.end()};
}

}  // namespace

SchriftErgebnis schriftenErsetzen(InhaltLauf& lauf, const std::map<std::string, std::string>& wahl) {
  SchriftErgebnis ergebnis;
  // Where the system has a font of the same measures, its data join the file, and no text has to be set anew.
  const std::set<std::string> mitgegeben = schriftenEinbetten(lauf.roh(), [&](const std::string& name) {
    const auto ziel = wahl.find(schriftSchluessel(name));
    return ziel != wahl.end() && ziel->second == "eigene";
  });
  for (int i = 0; i < lauf.seitenzahl(); ++i) reihenZerlegen(lauf, i);  // each cell stays in its column
  lauf.abschliessen();
  Schriftwahl schriften(lauf.blaetter(), alleZeichen(lauf));
  for (int i = 0; i < lauf.seitenzahl(); ++i)
    Seitenschriften(lauf, schriften, wahl, mitgegeben, i, ergebnis).ersetzen();
  return ergebnis;
}

}  // namespace ostrel
