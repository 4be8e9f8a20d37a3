#include "data/seiteninhalt/schriften/codetafel.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>

#include "data/pdf_roh/inhalt/to_unicode.h"
#include "data/seiteninhalt/lauf/inhalt_abgleich.h"
#include "data/seiteninhalt/schriften/schriftwahl.h"
#include "grund/leserichtung.h"
#include "grund/text.h"
#include "grund/trennstrich.h"

namespace ostrel {

namespace {

// Of several codes for a character the one that is the character itself: others may have no drawing.
void codesOrdnen(Codetafel& tafel) {
  for (const auto& [code, text] : tafel.texte) {
    const size_t byte = code.size() == 1 ? static_cast<unsigned char>(code[0]) : 0;
    if (text.size() != 1 || (byte && tafel.gelernt[byte])) continue;
    if (const auto [ort, neu] = tafel.codes.try_emplace(text[0], code); !neu && byte == text[0]) ort->second = code;
  }
}

// TeX's fonts have other glyphs where a blank is expected: the stroke of "ł", or a blank that is to be seen. PDFium
// reads them as blanks.
bool leerzeichenMalt(FPDF_DOCUMENT dokument, FPDF_FONT schrift) {
  const ObjektGriff objekt(FPDFPageObj_CreateTextObj(dokument, schrift, 100));
  const uint32_t code = ' ';
  FPDFText_SetCharcodes(objekt.get(), &code, 1);
  float links = 0, unten = 0, rechts = 0, oben = 0;
  return FPDFPageObj_GetBounds(objekt.get(), &links, &unten, &rechts, &oben) && rechts > links && oben > unten;
}

// PDFium reads all 256 codes of the font from a sheet on which each has a place of its own.
Codetafel einfacheCodes(FPDF_DOCUMENT dokument, FPDF_FONT schrift, const InhaltSchrift& angaben) {
  constexpr double SCHRITT = 10;
  Codetafel tafel;
  // PDFium has a text for codes outside the font, too: they have no width, and draw nothing or a box.
  for (size_t c = 0; angaben.breitenSicher && !angaben.typ3 && c < 256; ++c)
    if (angaben.breiten[c] == 0) tafel.gelernt.set(c);
  if (!angaben.typ3 && leerzeichenMalt(dokument, schrift)) tafel.gelernt.set(' ');
  const int index = FPDF_GetPageCount(dokument);
  {
    const SeitenGriff blatt(FPDFPage_New(dokument, index, 1000, 1000));
    std::vector<uint32_t> codes;
    std::vector<float> orte;
    for (uint32_t c = 0; c < 256; ++c) {
      codes.push_back(c);
      if (c > 0) orte.push_back(float(c * SCHRITT));
    }
    ObjektGriff objekt(FPDFPageObj_CreateTextObj(dokument, schrift, 1));
    FPDFText_SetCharcodes(objekt.get(), codes.data(), codes.size());
    FPDFText_SetPositions(objekt.get(), orte.data(), orte.size());
    FPDFPage_InsertObject(blatt.get(), objekt.release());
    const TextseitenGriff text(FPDFText_LoadPage(blatt.get()));
    for (int i = 0, n = FPDFText_CountChars(text.get()); i < n; ++i) {
      double x = 0, y = 0;
      if (FPDFText_IsGenerated(text.get(), i) || !FPDFText_GetCharOrigin(text.get(), i, &x, &y)) continue;
      const char code = char(std::lround(x / SCHRITT));
      const char32_t c = FPDFText_GetUnicode(text.get(), i);
      tafel.texte[std::string(1, code)] += istTrennstrich(c) ? U'-' : c;
      // A control character: the font does not know the code, so nothing must be written with it.
      if (c < ' ') tafel.gelernt.set(static_cast<unsigned char>(code));
    }
  }
  FPDFPage_Delete(dokument, index);
  codesOrdnen(tafel);
  for (int c = 0; c < 256; ++c) tafel.texte.try_emplace(std::string(1, char(c)), U" ");  // PDFium joins blanks
  if (tafel.texte[" "] == U" " && !tafel.gelernt[' ']) tafel.codes[U' '] = " ";
  return tafel;
}

// Subsets number their glyphs: code 32 is then none of theirs and draws a box, or is a letter. Their map names the
// blank.
void leerzeichenAusKarte(const PdfObjekte& roh, const InhaltSchrift& schrift, Codetafel& tafel) {
  const PdfWert strom = roh.aufloesen(schrift.dict["/ToUnicode"]);
  if (tafel.codes.contains(U' ') || !strom.istStrom()) return;
  for (const auto& [code, text] : cmapLesen(roh.dekodiert(strom, 1 << 24).bytes.text()))
    if (code.size() == 1 && !tafel.gelernt[static_cast<unsigned char>(code[0])] && text == std::string_view("\0 ", 2) &&
        schrift.breite(schrift.code(code, 0)) > 0)
      tafel.codes[U' '] = code;
}

Codetafel zusammengesetzteCodes(const PdfObjekte& roh, const InhaltSchrift& schrift) {
  Codetafel tafel;
  const PdfWert strom = roh.aufloesen(schrift.dict["/ToUnicode"]);
  if (!strom.istStrom()) return tafel;
  // Some maps name codes with fewer bytes than the font's encoding has: new text has to go by the encoding.
  const size_t bytes = size_t(std::max(1, schrift.code(std::string(4, '\0'), 0).bytes));
  for (const auto& [kurz, ziel] : cmapLesen(roh.dekodiert(strom, 1 << 24).bytes.text())) {
    const std::string code = std::string(bytes - std::min(bytes, kurz.size()), '\0') + kurz;
    std::u16string text;
    for (size_t i = 0; i + 1 < ziel.size(); i += 2)
      text += char16_t(static_cast<unsigned char>(ziel[i]) << 8 | static_cast<unsigned char>(ziel[i + 1]));
    tafel.texte[code] = textzeichen(zuUtf32(zuUtf8(text)));
  }
  return tafel;
}

// Takes from PDFium what the codes of an object say, for fonts without a map: one character for each glyph.
void ausTextLernen(const Malobjekt& o, const std::u32string& text, Codetafel& tafel) {
  const size_t n = o.glyphen.size();
  if (std::ranges::any_of(text, buchstabeVonRechts)) return;  // it has another order
  if (text.size() != n && (text.size() != n + 1 || text.back() != ' ')) return;
  for (size_t i = 0; i < n; ++i) tafel.texte.try_emplace(o.glyphen[i].code, 1, text[i]);
}

// The glyphs of a Type 3 font are drawings, each under the name that its code has. One that several codes share stands
// for all that the font lacks: browsers name it for every code that they do not use, and nothing is seen there.
bool gezeichnet(const PdfObjekte& roh, const InhaltSchrift& schrift, const std::string& code) {
  const PdfWert glyphen = roh.dict(schrift.dict["/CharProcs"]);
  int hier = 0;
  std::string name;
  std::map<std::string, int> codes;
  for (const PdfWert& w : roh.array(roh.dict(schrift.dict["/Encoding"])["/Differences"]).liste()) {
    if (const auto zahl = w.zahl()) {
      hier = int(*zahl);
      continue;
    }
    ++codes[w.name()];
    if (hier++ == static_cast<unsigned char>(code[0])) name = w.name();
  }
  return codes[name] == 1 && glyphen.hat(name);
}

// Above ASCII a code is sure to mean a character only where the font's encoding says so. PDFium has one for all of
// them: a German "ß" written so was seen here and nowhere else.
void nurBenannte(const PdfObjekte& roh, const InhaltSchrift& schrift, Codetafel& tafel) {
  const PdfWert angabe = roh.aufloesen(schrift.dict["/Encoding"]);
  const PdfWert tabelle = roh.dict(angabe);
  const std::string grundlage = angabe.istName() ? angabe.name() : roh.aufloesen(tabelle["/BaseEncoding"]).name();
  if (!grundlage.empty() && grundlage != "/StandardEncoding") return;
  std::bitset<256> benannt;
  size_t hier = 0;
  for (const PdfWert& w : roh.array(tabelle["/Differences"]).liste())
    if (const auto zahl = w.zahl())
      hier = size_t(std::clamp(*zahl, 0.0, 255.0));
    else if (hier < 256)
      benannt.set(hier++);
  std::erase_if(tafel.codes, [&](const auto& c) {
    const auto code = static_cast<unsigned char>(c.second[0]);
    return code >= 0x80 && !benannt[code];
  });
}

}  // namespace

std::u32string textzeichen(std::u32string text) {
  std::ranges::replace_if(text, istTrennstrich, U'-');
  return text;
}

const Codetafel& Codetafeln::tafel(const Textstueck& stueck) {
  const InhaltSchrift* schrift = _s.strom->objekte[size_t(stueck.index)].schrift.get();
  const auto [ort, neu] = _tafeln.try_emplace(schrift);
  Codetafel& tafel = ort->second;
  if (!neu) return tafel;
  tafel = schrift->cid ? zusammengesetzteCodes(_lauf.roh(), *schrift)
                       : einfacheCodes(_lauf.dokument(), FPDFTextObj_GetFont(stueck.objekt), *schrift);
  if (schrift->cid)
    codesOrdnen(tafel);
  else if (!schrift->typ3) {
    nurBenannte(_lauf.roh(), *schrift, tafel);
    leerzeichenAusKarte(_lauf.roh(), *schrift, tafel);
  }
  for (const auto& [code, text] : verbundeneBuchstaben(_lauf.roh(), schrift->dict))
    tafel.texte[std::string(1, char(code))] = text;
  if (!schrift->cid)
    for (const auto& [code, text] : vertauschteLigaturen(_lauf.roh(), schrift->dict))
      tafel.texte[code] = std::u32string(text.begin(), text.end());
  for (int i = 0; i < _s.anzahl(); ++i)
    if (const Malobjekt& o = _s.strom->objekte[size_t(i)]; o.schrift.get() == schrift) lernen(o, i, tafel);
  return tafel;
}

// What the page shows in the font is sure to be there.
void Codetafeln::lernen(const Malobjekt& o, int index, Codetafel& tafel) const {
  if (o.schrift->cid && !_texte.mitAkzenten(_s.objekt(index)))
    ausTextLernen(o, textzeichen(zuUtf32(_texte.von(_s.objekt(index)))), tafel);
  for (const Glyphe& g : o.glyphen) {
    const size_t byte = g.code.size() == 1 ? static_cast<unsigned char>(g.code[0]) : 0;
    if (byte && tafel.gelernt[byte]) continue;
    const auto text = tafel.texte.find(g.code);
    if (text == tafel.texte.end() || text->second.size() != 1) continue;
    tafel.gelernt[byte] = true;
    if (tafel.benutzt.insert(text->second[0]).second) tafel.codes[text->second[0]] = g.code;
  }
}

bool Codetafeln::hatAlle(const Textstueck& stueck, const Codetafel& tafel, std::u32string_view text) {
  std::u32string fragliche(text);
  std::erase_if(fragliche, [&](char32_t c) { return istLeerraum(c) || tafel.benutzt.contains(c); });
  const InhaltSchrift& schrift = *_s.strom->objekte[size_t(stueck.index)].schrift;
  if (!schrift.typ3) {
    const auto [antwort, neu] = _gefragt.try_emplace({&schrift, fragliche});
    if (neu) antwort->second = hatZeichen(FPDFTextObj_GetFont(stueck.objekt), zuUtf8(fragliche));
    return antwort->second;
  }
  return std::ranges::all_of(fragliche, [&](char32_t c) {
    const auto code = tafel.codes.find(c);
    return code != tafel.codes.end() && gezeichnet(_lauf.roh(), schrift, code->second);
  });
}

bool Codetafeln::klammernUnklar(const Textstueck& stueck, std::u32string_view text) {
  if (std::ranges::none_of(text, [](char32_t c) { return u_charMirror(UChar32(c)) != UChar32(c); })) return false;
  const bool vonRechts = std::ranges::any_of(
      tafel(stueck).texte, [](const auto& t) { return std::ranges::any_of(t.second, buchstabeVonRechts); });
  return vonRechts || !maltKlammern(FPDFTextObj_GetFont(stueck.objekt), text);
}

std::optional<std::vector<std::string>> Codetafeln::codes(const Textstueck& stueck, std::u32string_view text) {
  const Codetafel& t = tafel(stueck);
  if (!hatAlle(stueck, t, text) || klammernUnklar(stueck, text)) return {};
  const bool typ3 = _s.strom->objekte[size_t(stueck.index)].schrift->typ3;
  std::vector<std::string> aus;
  for (const char32_t c : text) {
    const auto code = t.codes.find(istLeerraum(c) ? U' ' : c);
    const bool sicher = code != t.codes.end() &&
                        (t.benutzt.contains(' ') || (!typ3 && hatLeerzeichen(FPDFTextObj_GetFont(stueck.objekt))));
    if (istLeerraum(c) && !sicher) {
      aus.emplace_back();
      continue;
    }
    if (code == t.codes.end()) return {};
    aus.push_back(code->second);
  }
  return aus;
}

Codetafeln::Gesicht Codetafeln::gesicht(const Textstueck& stueck) {
  constexpr int FETT = 600;
  const FPDF_FONT schrift = FPDFTextObj_GetFont(stueck.objekt);
  const Malobjekt& o = _s.strom->objekte[size_t(stueck.index)];
  const InhaltSchrift& f = *o.schrift;
  if (!f.typ3) return {schriftStil(schrift), stueck.groesse};
  const PdfWert angaben = _lauf.roh().dict(f.dict["/FontDescriptor"]);
  std::string beste = schriftName(schrift);
  if (beste.empty()) beste = ersetzt(_lauf.roh().wert(angaben, "/FontName").name(), "/", "");  // as browsers tell it
  const bool ohneNamen = beste.empty();
  double kleinste = 1e9, groesse = stueck.groesse;
  for (const char* name : {"Helvetica", "Times-Roman", "Courier"}) {
    std::vector<std::pair<double, double>> breiten;  // there and here
    double dort = 0, hier = 0, fehler = 0;
    for (const auto& [c, code] : tafel(stueck).codes) {
      if (c <= ' ' || c > '~' || code.size() != 1) continue;
      breiten.emplace_back(standardbreite(name, c), f.breite(f.code(code, 0)));
      if (breiten.back().second <= 0) breiten.pop_back();
    }
    for (const auto& [d, h] : breiten) {
      dort += d;
      hier += h;
    }
    if (breiten.size() < 3 || !(dort > 0) || !(hier > 0)) break;
    for (const auto& [d, h] : breiten) fehler += std::fabs(h / hier - d / dort);
    if (fehler >= kleinste) continue;
    kleinste = fehler;
    groesse = hier / dort * o.grad * std::hypot(o.zeile.a, o.zeile.b);
    if (ohneNamen) beste = name;
  }
  SchriftStil stil(beste);
  stil.fett = stil.fett || _lauf.roh().wert(angaben, "/FontWeight").ganz(0) >= FETT;
  return {std::move(stil), groesse};
}

}  // namespace ostrel
