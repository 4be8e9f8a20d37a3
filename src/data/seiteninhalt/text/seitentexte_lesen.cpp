#include "data/seiteninhalt/text/seitentexte_lesen.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "data/modell/text/absatz.h"
#include "data/pdfium/arbeit.h"
#include "data/seiteninhalt/lauf/auf_seite.h"
#include "data/seiteninhalt/schriften/schriftwahl.h"
#include "data/seiteninhalt/text/textzeilen.h"
#include "data/seiteninhalt/text/versteckte_texte.h"
#include "data/seiteninhalt/text/zeilensystem.h"
#include "l10n/sprache.h"

namespace ostrel {

namespace {

// ---------------------------------------------------------------- the paragraph around a line

// An entry of a table of contents, with dots up to its number.
bool istVerzeichniszeile(std::string_view text) {
  return verbunden(woerter(text), "").find("....") != std::string::npos;
}

bool beginntMitPunkt(std::string_view text) {  // an entry of a list
  const std::u32string s = zuUtf32(getrimmt(text));
  return s.size() > 1 && std::u32string_view(U"•‣◦▪▫●○■□➢➤✓·∙⋅\uF0B7\uF0A7").find(s[0]) != std::u32string_view::npos;
}

class Absatzsuche {
 public:
  Absatzsuche(const std::vector<Textstuecke>& zeilen, const Textstuecke& mitte, const Objekttexte& texte)
      : _texte(texte), _groesse(mitte.front().groesse), _linkslaeufig(linkslaeufig(zuUtf32(texte.zeile(mitte)))) {
    const PdfRechteck box = kasten(mitte);
    for (const Textstuecke& z : zeilen) {
      const PdfRechteck r = kasten(z);
      if (!gerade(z) || z.front().richtung != mitte.front().richtung || r.rechts <= box.links || r.links >= box.rechts)
        continue;
      const bool moeglich = std::fabs(z.front().groesse - _groesse) < 0.08 * _groesse && !texte.hatSpalten(z) &&
                            !istVerzeichniszeile(texte.zeile(z));
      (moeglich ? _zeilen : _andere).push_back({&z, r, z.front().lage.f});
    }
    std::ranges::sort(_zeilen, {}, [](const Zeile& z) { return std::pair(-z.grundlinie, z.stuecke); });
    _mitte = size_t(std::ranges::find(_zeilen, &mitte, &Zeile::stuecke) - _zeilen.begin());
  }

  static bool gerade(const Textstuecke& z) {
    const PdfMatrix& m = z.front().lage;
    return std::fabs(m.b) < 0.005 * std::fabs(m.a) && std::fabs(m.c) < 0.005 * std::fabs(m.d);
  }

  // Paragraph by paragraph from the top, so that each of its lines leads to the same one.
  std::vector<const Textstuecke*> finden() {
    if (_mitte == _zeilen.size()) return {};
    size_t oben = 0, unten = ende(0);
    while (unten < _mitte) unten = ende(oben = unten + 1);
    std::vector<const Textstuecke*> aus;
    for (size_t i = oben; i <= unten; ++i) aus.push_back(_zeilen[i].stuecke);
    return aus;
  }

 private:
  struct Zeile {
    const Textstuecke* stuecke;
    PdfRechteck box;
    double grundlinie;
  };

  double schritt(size_t oben) const { return _zeilen[oben].grundlinie - _zeilen[oben + 1].grundlinie; }
  double einzug(size_t oben) const {  // where reading begins
    const PdfRechteck &hier = _zeilen[oben].box, &darunter = _zeilen[oben + 1].box;
    return _linkslaeufig ? darunter.rechts - hier.rechts : hier.links - darunter.links;
  }

  // Signs above and below the words stand closer to their line.
  bool zwischen(size_t oben, double y) const {
    return y < _zeilen[oben].grundlinie - 0.6 * _groesse && y > _zeilen[oben + 1].grundlinie + 0.6 * _groesse;
  }

  // Whether the line and the one below it can belong to one paragraph. With room between paragraphs, closer neighbours
  // belong together.
  bool passt(size_t oben) const {
    if (oben + 1 >= _zeilen.size()) return false;
    const double d = schritt(oben);
    const auto naeher = [&](size_t i) { return i + 1 < _zeilen.size() && schritt(i) < d / 1.08 && zusammen(i); };
    if (_abstand ? std::fabs(d - *_abstand) > 0.08 * *_abstand : (oben > 0 && naeher(oben - 1)) || naeher(oben + 1))
      return false;
    return zusammen(oben);
  }

  bool zusammen(size_t oben) const {
    const double d = schritt(oben), e = einzug(oben);
    if (d < 0.9 * _groesse || d > 2.2 * _groesse) return false;
    if (beginntMitPunkt(_texte.zeile(*_zeilen[oben + 1].stuecke))) return false;
    if (std::ranges::any_of(_andere, [&](const Zeile& z) { return zwischen(oben, z.grundlinie); })) return false;
    return std::fabs(e) < 0.6 * _groesse || (e > 0 && e < 4 * _groesse);
  }

  // The last line of the paragraph that begins with this one.
  size_t ende(size_t oben) {
    _abstand.reset();
    double breiteste = _zeilen[oben].box.breite();
    size_t k = oben;
    for (; passt(k); ++k) {
      // A line that had room for the next one's first word ends its paragraph.
      const PdfRechteck &hier = _zeilen[k].box, &naechste = _zeilen[k + 1].box;
      const std::string text = getrimmt(_texte.zeile(*_zeilen[k + 1].stuecke));
      const double zeichen = text.empty() ? 0 : naechste.breite() / double(utf16Laenge(text));
      const double wort = double(utf16Laenge(text.substr(0, text.find(' ')))) + 1;
      breiteste = std::max(breiteste, naechste.breite());
      if (breiteste - hier.breite() - std::max(einzug(k), 0.0) > wort * zeichen * 1.05) break;
      if (-einzug(k) > 0.6 * _groesse) break;
      if (!_abstand) _abstand = schritt(k);
    }
    return k;
  }

  const Objekttexte& _texte;
  double _groesse;
  bool _linkslaeufig;
  std::vector<Zeile> _zeilen{};  // that can belong to it, from top to bottom
  std::vector<Zeile> _andere{};  // of another size, and rows of tables
  size_t _mitte = 0;
  std::optional<double> _abstand{};  // between its lines, once two are known
};

// ---------------------------------------------------------------- what is told of it

std::vector<TextZeichen> zeichenDerZeile(const Textstuecke& zeile, FPDF_TEXTPAGE text) {
  std::unordered_map<FPDF_PAGEOBJECT, double> groessen;  // as they appear: PDFium tells them without the matrix
  for (const Textstueck& s : zeile) groessen[s.objekt] = s.groesse;
  std::vector<TextZeichen> aus;
  for (int i = 0, n = FPDFText_CountChars(text); i < n; ++i) {
    const auto groesse = groessen.find(FPDFText_GetTextObject(text, i));
    if (groesse == groessen.end()) continue;
    const char32_t c = FPDFText_GetUnicode(text, i);
    FS_RECTF box;
    if (c == 0 || c == '\n' || c == '\r' || !FPDFText_GetLooseCharBox(text, i, &box)) continue;
    aus.push_back({c, groesse->second, std::min(box.left, box.right), std::max(box.left, box.right)});
  }
  return aus;
}

Grundlinie grundlinie(const Textstuecke& zeile, const Objekttexte& texte, PdfPunkt ursprung) {
  auto zeichen = texte.zeichen(zeile);
  std::erase_if(zeichen, [](const Objekttexte::Zeichen& z) { return z.zeichen <= ' ' || z.zeichen == 0xA0; });
  if (zeichen.empty()) return {};
  return {zeichen.front().ursprung - ursprung, zeichen.back().ursprung - ursprung};
}

const Textstueck* getroffen(const Textstuecke& alle, PdfPunkt p) {
  const Textstueck* bestes = nullptr;
  for (const Textstueck& s : alle)
    if (s.kasten.erweitert(2).enthaelt(Zeilensystem::von(s).hin.punkt(p)) &&
        (!bestes || s.kasten.flaeche() < bestes->kasten.flaeche()))
      bestes = &s;
  return bestes;
}

std::optional<TextObjektInfo> objektBei(FPDF_PAGE seite, PdfPunkt punkt, const PdfDocumentUse& nutzung, int index) {
  const PdfPunkt ursprung = seitenUrsprung(seite);
  const auto vonUrsprung = [&](const Textstuecke& z) { return rahmen(z).verschoben(-ursprung.x, -ursprung.y); };
  Textstuecke alle = textstuecke(seite);
  if (!getroffen(alle, punkt + ursprung)) return {};
  ohneVersteckte(alle, seite, nutzung, index);
  const Objekttexte texte(seite);
  texte.ohneFerneLeere(alle);
  const Textstueck* treffer = getroffen(alle, punkt + ursprung);
  if (!treffer) return {};
  const std::vector<Textstuecke> zeilen = alleZeilen(alle);
  const Textstuecke& zeile = *std::ranges::find_if(zeilen, [&](const Textstuecke& z) {
    return std::ranges::find(z, treffer->objekt, &Textstueck::objekt) != z.end();
  });
  TextObjektInfo info{.text = texte.zeile(zeile), .rahmen = vonUrsprung(zeile)};
  if (getrimmt(info.text).empty()) return {};

  const Textstueck& erstes = zeile.front();
  const FPDF_FONT schrift = FPDFTextObj_GetFont(erstes.objekt);
  info.schrift = schriftStil(schrift).name;
  info.art = schriftStil(schrift).art;
  info.eingebettet = FPDFFont_GetIsEmbedded(schrift) == 1;
  info.groesse = erstes.groesse;
  unsigned r = 0, g = 0, b = 0, a = 0;
  if (FPDFPageObj_GetFillColor(erstes.objekt, &r, &g, &b, &a)) info.farbe = 0xFF000000 | r << 16 | g << 8 | b;

  if (Absatzsuche::gerade(zeile)) {
    std::vector<TextZeile> absatz;
    for (const Textstuecke* z : Absatzsuche(zeilen, zeile, texte).finden()) {
      absatz.push_back({vonUrsprung(*z), texte.zeile(*z)});
      info.grundlinien.push_back(grundlinie(*z, texte, ursprung));
    }
    if (absatz.size() > 1) info.absatz = std::move(absatz);
  }
  if (!info.absatz) info.grundlinien = {grundlinie(zeile, texte, ursprung)};
  if (!info.absatz && erstes.richtung == 0)
    info.text = leerzeichenAusAbstaenden(info.text, zeichenDerZeile(zeile, texte.seite()));
  return info;
}

std::vector<TextZeile> zeilenLesen(FPDF_PAGE seite, const PdfDocumentUse& nutzung, int index) {
  const PdfPunkt ursprung = seitenUrsprung(seite);
  const Objekttexte texte(seite);
  Textstuecke alle = textstuecke(seite);
  ohneVersteckte(alle, seite, nutzung, index);
  texte.ohneFerneLeere(alle);
  std::vector<TextZeile> aus;
  for (const Textstuecke& z : alleZeilen(std::move(alle))) {
    std::string text = texte.zeile(z);
    if (!getrimmt(text).empty()) aus.push_back({rahmen(z).verschoben(-ursprung.x, -ursprung.y), std::move(text)});
  }
  return aus;
}

std::string schriftPruefen(FPDF_PAGE seite, const TextAenderung& a) {
  const PdfPunkt ursprung = seitenUrsprung(seite);
  Textstuecke alle = textstuecke(seite);
  const Objekttexte texte(seite);
  texte.ohneFerneLeere(alle);
  const auto zeile = zeileFinden(alle, texte, a.rechteck.verschoben(ursprung.x, ursprung.y), a.alt);
  if (!zeile) return "";
  const FPDF_FONT schrift = FPDFTextObj_GetFont(zeile->front().objekt);
  const SchriftStil stil = schriftStil(schrift);
  std::u32string neue = zuUtf32(a.neuText());  // characters that the page does not show in this font
  for (const Textstueck& s : alle)
    if (FPDFTextObj_GetFont(s.objekt) == schrift)
      for (const char32_t c : zuUtf32(texte.von(s.objekt))) std::erase(neue, c);
  if (hatZeichen(schrift, zuUtf8(neue))) return stil.name;
  // The same choice as when the change is written, in a document of its own.
  const DokumentGriff probe(FPDF_CreateNewDocument());
  const auto ersatz = Schriftwahl(probe.get(), zuUtf32(a.neuText())).fuerAenderung(schrift, {.neu = a.neu});
  if (!ersatz) return tr("{0} fehlen Zeichen, auch im System hat sie keine Schrift", {stil.name});
  if (!ersatz->name.ends_with(AUS_DEM_SYSTEM)) return tr("{0} fehlen Zeichen, Ersatz: {1}", {stil.name, ersatz->name});
  return tr("{0} fehlen Zeichen, Ersatz: {1} aus dem System",
            {stil.name, ersatz->name.substr(0, ersatz->name.size() - AUS_DEM_SYSTEM.size())});
}

}  // namespace

std::string TextObjektInfo::bearbeitungsText() const { return absatz ? absatzMitUmbruechen(*absatz) : text; }

std::string TextObjektInfo::absatzText() const {
  std::vector<std::string> texte;
  if (absatz)
    for (const TextZeile& z : *absatz) texte.push_back(z.text);
  return absatzVerbinden(texte);
}

Aufgabe<std::optional<TextObjektInfo>> textObjektBei(PdfPagePtr seite, PdfPunkt punkt) {
  return aufSeiteMitDokument(std::move(seite), [punkt](FPDF_PAGE s, const PdfDocumentUse& nutzung, int index) {
    return objektBei(s, punkt, nutzung, index);
  });
}

Aufgabe<std::vector<TextZeile>> textZeilenLesen(PdfPagePtr seite) {
  return aufSeiteMitDokument(std::move(seite), zeilenLesen);
}

Aufgabe<std::string> schriftFuerAenderung(PdfPagePtr seite, TextAenderung aenderung) {
  return aufSeite(std::move(seite),
                  [aenderung = std::move(aenderung)](FPDF_PAGE s) { return schriftPruefen(s, aenderung); });
}

}  // namespace ostrel
