/*
 * Finds streams that still tell redacted words without showing them to a reader, and rebuilds each
 * without them. The constructor walks the file once and sorts stream numbers by kind: contents,
 * texts, colour profiles, font files and pictures that nobody sees. Afterwards ohne() looks a
 * number up there, decodes the stream, hands it to the cleaner for its kind and packs the result
 * again. It answers nothing when the number has no kind, the stream does not decode whole or
 * nothing changed. File and text are kept as references and must outlive the object.
 */
#include "data/pdf_roh/dokument/geschwaerztes_im_inhalt.h"

#include <algorithm>

#include "data/pdf_roh/datei/pdf_filter.h"
#include "data/pdf_roh/datei/pdf_sammeln.h"
#include "data/pdf_roh/dokument/geschwaerztes_tilgen.h"
#include "data/pdf_roh/inhalt/gemalter_text.h"
#include "data/pdf_roh/inhalt/inhalt_umbau.h"
#include "data/pdf_roh/inhalt/schriftzahl.h"
#include "grund/text.h"

namespace ostrel {
namespace {

constexpr size_t GROESSTER_INHALT = size_t{1} << 28;
// finden() looks at levels 0 to 30 of nested values and turns back at 31.
constexpr int TIEFE = 30;

// Signatures often have a picture, but no place on their page.
bool zuSehen(const PdfObjekte& roh, const PdfWert& annotation) {
  // Bits 2 and 6 of the annotation flags: a /F of 34 has both, a /F of 4 has neither.
  constexpr int64_t verborgen = 2, nichtZeigen = 32;
  const std::vector<double> r = zahlenAus(roh, annotation["/Rect"]);
  return r.size() == 4 && r[0] != r[2] && r[1] != r[3] &&
         (roh.wert(annotation, "/F").ganz(0) & (verborgen | nichtZeigen)) == 0;
}

// What TrueType fonts say of themselves stands in a table that nobody needs for their letters.
void namenstafelLeeren(std::string& datei) {
  const std::string_view alt = datei;
  // The length 4 is needed: without it the literal would end at its first zero, and every file
  // would start with the empty rest.
  const bool truetype = alt.starts_with("true") || alt.starts_with(std::string_view("\0\1\0\0", 4));
  const size_t tafeln = truetype ? schriftzahl(alt, 4, 2) : 0;
  for (size_t i = 0; i < tafeln; ++i) {
    // The table directory begins after 12 bytes and has 16 for each entry: entry 2 starts at 44,
    // its table's place stands at 52 and its length at 56.
    const size_t eintrag = 12 + 16 * i, von = schriftzahl(alt, eintrag + 8, 4),
                 laenge = schriftzahl(alt, eintrag + 12, 4);
    // Subtracting after the first comparison cannot wrap around, as von + laenge might. The zeros
    // keep the table's size, so the other tables stay where the directory says.
    if (alt.substr(eintrag, 4) == "name" && von <= alt.size() && laenge <= alt.size() - von)
      std::fill_n(datei.begin() + ptrdiff_t(von), laenge, '\0');
  }
}

// Colour profiles of screens are often called after their owner: "iMac von Ada". Their texts become blanks in place.
std::string ohneProfiltexte(std::string profil, const GeschwaerzterText& text) try {
  // After the header come the count of tags in 4 bytes and then the entries: tag 1 starts at 128 +
  // 4 + 12 = 144, with its place at 148 and its length at 152.
  constexpr size_t KOPF = 128, EINTRAG = 12;
  // Places and words are read from this untouched copy, because leeren() writes into the profile
  // and two tags may share the same data.
  const std::string alt = profil;
  const auto zahl = [&](size_t ort) { return schriftzahl(alt, ort, 4); };
  const auto leeren = [&](size_t von, size_t laenge) {
    if (von > alt.size() || laenge > alt.size() - von) return;
    std::string worte = alt.substr(von, laenge);
    const bool breit = text.stehtIn(pdfBytesText("\xFE\xFF" + worte));  // as UTF-16
    std::erase(worte, '\0');
    if (!breit && !text.stehtIn(pdfNamenText("/" + worte))) return;
    // Wide text gets 00 20 for each blank, so 01 41 becomes 00 20. Zeros stay zeros, which keeps
    // the ends of texts.
    for (size_t i = von; i < von + laenge; ++i)
      if (profil[i] != '\0') profil[i] = breit && (i - von) % 2 == 0 ? '\0' : ' ';
  };
  for (size_t i = 0, tafeln = zahl(KOPF); i < tafeln; ++i) {
    const size_t von = zahl(KOPF + 4 + i * EINTRAG + 4), laenge = zahl(KOPF + 4 + i * EINTRAG + 8);
    const std::string art = von < alt.size() ? alt.substr(von, 4) : "";
    if (art == "text" && laenge > 8) leeren(von + 8, laenge - 8);
    if (art == "desc") {
      // With von at 300 and a count of 10, the plain text runs from 312 to 322; the UTF-16 count
      // then stands at 326 and its text at 330.
      const size_t danach = von + 12 + zahl(von + 8);
      leeren(von + 12, danach - von - 12);
      leeren(danach + 8, 2 * zahl(danach + 4));
      constexpr size_t MAC = 67;  // bytes: the same once more, behind its script and its length
      // With danach at 322 and no UTF-16 text this is 333. The 67 bytes end at 400, so a tag from
      // 300 must be at least 100 long.
      const size_t nochmals = danach + 8 + 2 * size_t{zahl(danach + 4)} + 3;
      if (nochmals + MAC <= von + laenge) leeren(nochmals, MAC);
    }
    // Records of 12 bytes begin at 16, and their places count from the start of the tag: record 1
    // has its length at von + 32 and its place at von + 36.
    for (size_t k = 0; art == "mluc" && k < zahl(von + 8); ++k)
      leeren(von + zahl(von + 16 + k * EINTRAG + 8), zahl(von + 16 + k * EINTRAG + 4));
  }
  return profil;
} catch (const SchriftBeschaedigt&) {
  // Parameters still live in this handler, so what was blanked before the damage stays blank.
  return profil;
}

// "ABCDEF+WerkSans-Bold" is "WerkSans" and "Werk Sans" in the font's own data. Nothing there may change its place.
std::string ohneSchriftnamen(std::string datei, std::string_view name) try {
  namenstafelLeeren(datei);
  // Without a '+' find() gives npos, and npos + 1 is 0, the start of the name.
  // "ABCDEF+WerkSans-Bold" gives 7 and 15.
  const size_t anfang = name.find('+') + 1, ende = name.find_first_of("-,", anfang);
  const std::string familie(name.substr(anfang, ende == name.npos ? ende : ende - anfang));
  constexpr size_t kuerzester = 5;  // letters; fewer may be part of an outline
  if (familie.size() < kuerzester) return datei;
  std::string getrennt;
  for (const char c : familie) {
    if (c >= 'A' && c <= 'Z' && !getrennt.empty()) getrennt += ' ';
    getrennt += c;
  }
  // Each hit is overwritten by as many X, so the length of the file and the places in it hold. For
  // a family without inner capitals both words are the same, and the second pass changes nothing.
  for (const std::string& wort : {familie, getrennt})
    for (size_t i = datei.find(wort); i != datei.npos; i = datei.find(wort, i + wort.size()))
      datei.replace(i, wort.size(), wort.size(), 'X');
  return datei;
} catch (const SchriftBeschaedigt&) {
  return datei;
}

}  // namespace

GeschwaerztesImInhalt::GeschwaerztesImInhalt(const PdfObjekte& roh, const GeschwaerzterText& text)
    : _roh(roh), _text(text) {
  for (const int seite : roh.seitenNummern()) inhaltDazu(roh.objekt(seite)["/Contents"]);
  for (const int n : roh.nummern()) {
    const PdfWert w = roh.objekt(n);
    if (w.istStrom() && w.hat("/BBox")) _inhalte.insert(n);
    if (w.istStrom() && w.hat("/PatternType")) _ungesehen.emplace(n, PdfWert());
    finden(w);
  }
  const PdfWert namen = roh.dict(roh.katalog()["/Names"]);
  for (const char* art : {"/Templates", "/Pages"})
    for (const auto& [name, seite] : baumEintraege(roh, namen[art], "/Names")) {
      const PdfWert vorlage = roh.dict(seite);
      inhaltDazu(vorlage["/Contents"]);
      ungesehenesDazu(vorlage["/Contents"], vorlage["/Resources"]);
    }
  for (const auto& [name, bild] : baumEintraege(roh, namen["/AP"], "/Names")) ungesehenesDazu(bild, {});
  // This must come last: one stream may be the normal look of a visible annotation and also the
  // look below a pointer elsewhere. Being shown wins, so its text is not taken out.
  for (const int n : _gezeigt) _ungesehen.erase(n);
}

// /Contents may be a stream or a list of streams. The number of a list that is its own object gets
// in too, but ohne() passes over what is no stream.
void GeschwaerztesImInhalt::inhaltDazu(const PdfWert& stroeme) {
  if (stroeme.istVerweis()) _inhalte.insert(stroeme.verweis());
  for (const PdfWert& teil : _roh.array(stroeme).liste()) _inhalte.insert(teil.verweis());
}

// Takes a stream, a list of them or a dictionary of states: << /On 12 0 R /Off 13 0 R >> enters 12
// and 13. The first entry for a number keeps its resources.
void GeschwaerztesImInhalt::ungesehenesDazu(const PdfWert& wert, const PdfWert& ressourcen) {
  const PdfWert dort = _roh.aufloesen(wert);
  if (dort.istStrom()) _ungesehen.emplace(wert.verweis(), ressourcen);
  for (const PdfWert& teil : dort.liste()) ungesehenesDazu(teil, ressourcen);
  if (!dort.istDict()) return;
  for (const auto& [zustand, bild] : dort.eintraege())
    if (_roh.aufloesen(bild).istStrom()) _ungesehen.emplace(bild.verweis(), ressourcen);
}

// What comments and fields look like while the pointer is on them, masks of the graphics state, streams of text.
void GeschwaerztesImInhalt::finden(const PdfWert& w, int tiefe) {
  if (tiefe > TIEFE) return;
  if (const std::string schrift = pdfNamenText(w["/FontName"].name()); _text.stehtIn(schrift))
    for (const char* datei : {"/FontFile", "/FontFile2", "/FontFile3"})
      if (w[datei].istVerweis()) _schriftdateien[w[datei].verweis()] = schrift;
  // References are not followed from here, since the constructor hands over each object by its
  // number.
  if (w.istListe() && w[0].istName("/ICCBased")) _profile.insert(w[1].verweis());
  _profile.insert(w["/DestOutputProfile"].verweis());
  for (const PdfWert& teil : w.liste()) finden(teil, tiefe + 1);
  for (const auto& [schluessel, wert] : w.eintraege()) {
    if (schluessel == "/JS" || schluessel == "/Metadata" || schluessel == "/XFA") {
      _texte.insert(wert.verweis());
      for (const PdfWert& teil : _roh.array(wert).liste()) _texte.insert(teil.verweis());
    }
    // A graphics state has a dictionary here whose /G is painted as the mask; the /SMask of an
    // image is a stream without /G.
    if (schluessel == "/SMask" && _roh.dict(wert).hat("/G")) ungesehenesDazu(_roh.dict(wert)["/G"], {});
    if (schluessel == "/AP") {
      const PdfWert bilder = _roh.dict(wert), normal = _roh.aufloesen(bilder["/N"]);
      if (!zuSehen(_roh, w)) {
        ungesehenesDazu(bilder["/N"], {});
      } else {
        _gezeigt.insert(bilder["/N"].verweis());
        for (const auto& [zustand, bild] : normal.istDict() ? normal.eintraege() : std::vector<PdfWert::Eintrag>())
          _gezeigt.insert(bild.verweis());
      }
      for (const char* art : {"/R", "/D"}) ungesehenesDazu(bilder[art], {});
    }
    finden(wert, tiefe + 1);
  }
}

std::optional<PdfWert> GeschwaerztesImInhalt::ohne(int nummer, const PdfWert& strom) {
  const auto ungesehen = _ungesehen.find(nummer);
  const auto schrift = _schriftdateien.find(nummer);
  const bool worte = _texte.contains(nummer), profil = _profile.contains(nummer);
  if (!strom.istStrom() || (!worte && !profil && schrift == _schriftdateien.end() && !_inhalte.contains(nummer) &&
                            ungesehen == _ungesehen.end()))
    return {};
  const PdfInhalt daten = _roh.dekodiert(strom, GROESSTER_INHALT);
  if (!daten.ganz) return {};
  const std::string alt(daten.bytes.text());
  std::string neu;
  // A stream gets one treatment, and the order decides: font file, profile, text, then content.
  if (schrift != _schriftdateien.end()) {
    neu = ohneSchriftnamen(alt, schrift->second);
  } else if (profil) {
    neu = ohneProfiltexte(alt, _text);
  } else if (worte) {
    neu = ohneWorte(alt);
  } else {
    neu = ohneMarken(alt);
    if (ungesehen != _ungesehen.end()) neu = ohneText(strom, std::move(neu), ungesehen->second);
  }
  if (neu == alt) return {};
  PdfWert dict = strom.stromDict();
  // The bytes are decoded by now, so the old filters no longer fit them.
  for (const char* k : {"/Filter", "/DecodeParms"}) dict.entfernen(k);
  if (worte)
    return PdfWert::strom(std::move(dict), Bytes(std::move(neu)));  // programs look for properties in plain text
  dict.setzen("/Filter", PdfWert::name("/FlateDecode"));
  return PdfWert::strom(std::move(dict), Bytes(flateSchreiben(neu)));
}

std::string GeschwaerztesImInhalt::ohneWorte(const std::string& text) const {
  constexpr size_t kennung = 3;  // of UTF-8
  // Behind the mark EF BB BF the '<' stands at 3, otherwise at 0. Without any '<' find() gives
  // npos, and the text is no XML.
  const bool xml = text.find('<') <= kennung;
  std::string worte = pdfNamenText("/" + text);
  // XML writes "C&amp;A". Its other escapes wait behind a sign that it cannot hold.
  if (xml) worte = ersetzt(ersetzt(ersetzt(worte, "&amp;", "\x03"), "&", "\x04"), "\x03", "&");
  if (!_text.stehtIn(worte)) return text;
  worte = _text.getilgt(worte);
  // The order matters: "C&A \x04lt;" first becomes "C&amp;A \x04lt;" and then "C&amp;A &lt;". The
  // other way round "&lt;" would end as "&amp;lt;".
  return xml ? ersetzt(ersetzt(worte, "&", "&amp;"), "\x04", "&") : pdfTextBytes(worte);
}

std::string GeschwaerztesImInhalt::ohneMarken(const std::string& inhalt) const {
  std::vector<InhaltErsatz> ersatz;
  const auto kommentar = [&](size_t von, size_t bis) {
    const std::string_view dazwischen = std::string_view(inhalt).substr(von, bis - von);
    // Only the gaps between operators get here, so a '%' within a string operand is no comment.
    // The line break keeps the neighbours apart.
    if (dazwischen.find('%') != dazwischen.npos && _text.stehtIn(dazwischen)) ersatz.push_back({{von, bis}, "\n"});
  };
  PdfParser parser(inhalt);
  size_t davor = 0;
  for (PdfBefehl b; parser.befehl(b);) {
    kommentar(davor, b.von);
    davor = b.bis;
    const bool mitWerten = b.name == "BDC" || b.name == "DP";
    if ((!mitWerten && b.name != "BMC" && b.name != "MP") || b.werte.size() < (mitWerten ? 2 : 1)) continue;
    // Counted from the end, where the operands belong to the operator. For BMC and MP both
    // references mean the tag, so the values are used only with mitWerten.
    const PdfWert &tag = b.werte[b.werte.size() - (mitWerten ? 2 : 1)], &werte = b.werte.back();
    const std::optional<PdfWert> neuerTag = tagOhne(tag, _text);
    const std::optional<PdfWert> neueWerte = mitWerten ? wertOhne(werte, _text) : std::nullopt;
    if (!neuerTag && !neueWerte) continue;
    ersatz.push_back({{b.von, b.bis},
                      pdfWertText(neuerTag.value_or(tag)) + " " +
                          (mitWerten ? pdfWertText(neueWerte.value_or(werte)) + " " : "") + b.name});
  }
  // The rest behind the last operator, or the whole stream when it has none.
  kommentar(davor, inhalt.size());
  return ersatz.empty() ? inhalt : ersetzt(inhalt, std::move(ersatz));
}

// All its text goes: single words are often spread over several operators.
std::string GeschwaerztesImInhalt::ohneText(const PdfWert& strom, std::string inhalt, const PdfWert& ressourcen) {
  const PdfWert eigene = strom.hat("/Resources") ? strom["/Resources"] : ressourcen;
  // The stream is wrapped anew, so that the text already cleaned by ohneMarken() is read and not
  // the old bytes.
  const auto gelesen = strominhaltLesen(_roh, PdfWert::strom(PdfWert::dict({{"/Resources", eigene}}), Bytes(inhalt)),
                                        eigene, _schriften);
  if (!_text.stehtIn(gemalterText(_roh, *gelesen)) && !_text.stehtIn(gemalterText(_roh, *gelesen, " "))) return inhalt;
  std::vector<InhaltErsatz> ersatz;
  for (const Malobjekt& o : gelesen->objekte)
    if (o.art == Malart::text || o.art == Malart::formular) entfernen(o, ersatz);
  return ersetzt(gelesen->inhalt, std::move(ersatz));
}

}  // namespace ostrel
