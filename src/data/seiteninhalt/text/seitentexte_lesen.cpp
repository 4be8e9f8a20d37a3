#include "data/seiteninhalt/text/seitentexte_lesen.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <unordered_map>

#include "data/modell/text/absatz.h"
#include "data/pdfium/arbeit.h"
#include "data/seiteninhalt/lauf/auf_seite.h"
#include "data/seiteninhalt/schriften/schriftwahl.h"
#include "data/seiteninhalt/text/seitenaufbau.h"
#include "data/seiteninhalt/text/textzeilen.h"
#include "data/seiteninhalt/text/versteckte_texte.h"
#include "data/seiteninhalt/text/zeilensystem.h"
#include "l10n/sprache.h"

namespace ostrel {

namespace {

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

TextObjektInfo objektInfo(const Seitenaufbau& aufbau, const Seitenaufbau::Zeile& hier, const Objekttexte& texte,
                          PdfPunkt ursprung) {
  const auto vonUrsprung = [&](const Textstuecke& z) { return rahmen(z).verschoben(-ursprung.x, -ursprung.y); };
  const Textstuecke& zeile = hier.stuecke;
  TextObjektInfo info{.text = texte.zeile(zeile), .rahmen = vonUrsprung(zeile)};
  const Textstueck& erstes = zeile.front();
  const FPDF_FONT schrift = FPDFTextObj_GetFont(erstes.objekt);
  info.schrift = schriftStil(schrift).name;
  info.art = schriftStil(schrift).art;
  info.eingebettet = FPDFFont_GetIsEmbedded(schrift) == 1;
  info.groesse = erstes.groesse;
  unsigned r = 0, g = 0, b = 0, a = 0;
  if (FPDFPageObj_GetFillColor(erstes.objekt, &r, &g, &b, &a)) info.farbe = 0xFF000000 | r << 16 | g << 8 | b;

  if (const Seitenaufbau::Absatz* ganzer = aufbau.absatzVon(erstes.index); ganzer && hier.traeger < 0) {
    info.ausrichtung = ganzer->ausrichtung;
    std::vector<TextZeile> absatz;
    for (const int i : ganzer->zeilen) {
      const Seitenaufbau::Zeile& z = aufbau.zeilen()[size_t(i)];
      absatz.push_back({vonUrsprung(z.stuecke), z.text});
      info.grundlinien.push_back(grundlinie(z.stuecke, texte, ursprung));
    }
    if (absatz.size() > 1) info.absatz = std::move(absatz);
  }
  if (!info.absatz) info.grundlinien = {grundlinie(zeile, texte, ursprung)};
  if (!info.absatz && erstes.richtung == 0)
    info.text = leerzeichenAusAbstaenden(info.text, zeichenDerZeile(zeile, texte.seite()));
  return info;
}

std::optional<TextObjektInfo> objektBei(FPDF_PAGE seite, PdfPunkt punkt, const PdfDocumentUse& nutzung, int index) {
  const PdfPunkt ursprung = seitenUrsprung(seite);
  Textstuecke alle = textstuecke(seite);
  if (!getroffen(alle, punkt + ursprung)) return {};
  ohneVersteckte(alle, seite, nutzung, index);
  const Objekttexte texte(seite);
  texte.ohneFerneLeere(alle);
  const Textstueck* treffer = getroffen(alle, punkt + ursprung);
  if (!treffer) return {};
  const Seitenaufbau aufbau(seite, alle, texte, treffer->richtung);
  const Seitenaufbau::Zeile* hier = aufbau.zeileVon(treffer->index);
  return hier ? std::optional(objektInfo(aufbau, *hier, texte, ursprung)) : std::nullopt;
}

std::vector<TextObjektInfo> objekteLesen(FPDF_PAGE seite, const PdfDocumentUse& nutzung, int index) {
  const PdfPunkt ursprung = seitenUrsprung(seite);
  Textstuecke alle = textstuecke(seite);
  ohneVersteckte(alle, seite, nutzung, index);
  const Objekttexte texte(seite);
  texte.ohneFerneLeere(alle);
  std::set<int> richtungen;
  for (const Textstueck& s : alle) richtungen.insert(s.richtung);
  std::vector<TextObjektInfo> aus;
  for (const int richtung : richtungen) {
    const Seitenaufbau aufbau(seite, alle, texte, richtung);
    for (const Seitenaufbau::Absatz& a : aufbau.absaetze())
      aus.push_back(objektInfo(aufbau, aufbau.zeilen()[size_t(a.zeilen[0])], texte, ursprung));
  }
  return aus;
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

std::string TextObjektInfo::bearbeitungsText() const { return absatz ? absatzText() : text; }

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

Aufgabe<std::vector<TextObjektInfo>> textObjekteLesen(PdfPagePtr seite) {
  return aufSeiteMitDokument(std::move(seite), objekteLesen);
}

Aufgabe<std::vector<TextZeile>> textZeilenLesen(PdfPagePtr seite) {
  return aufSeiteMitDokument(std::move(seite), zeilenLesen);
}

Aufgabe<std::string> schriftFuerAenderung(PdfPagePtr seite, TextAenderung aenderung) {
  return aufSeite(std::move(seite),
                  [aenderung = std::move(aenderung)](FPDF_PAGE s) { return schriftPruefen(s, aenderung); });
}

}  // namespace ostrel
