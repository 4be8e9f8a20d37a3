/*
 * Reads, writes and repairs the maps that give the text for a font's character codes. Blocks of
 * single codes and of ranges go through blockLesen into a Tafel, which straightens texts with
 * turned bytes on the way in; codes and texts stay raw bytes, so codes of different length are
 * different keys. toUnicodeReparieren hands the maps it finds to cmapReparieren, which answers a
 * new text if single codes contradict ranges or bytes were turned, and nothing otherwise. In the
 * new text single codes replace the blocks, and what stood around them stays.
 */
#include "data/pdf_roh/inhalt/to_unicode.h"

#include <algorithm>
#include <map>
#include <set>
#include <unordered_set>
#include <vector>

#include "data/pdf_roh/datei/pdf_parser.h"
#include "data/pdf_roh/datei/pdf_roh.h"
#include "grund/text.h"

namespace ostrel {

namespace {

constexpr size_t vieleCodes = 1 << 18;  // of one map
constexpr uint32_t groessterBereich = 65535;

// Several Latin letters, each as XX00: no glyph stands for such a row of Chinese characters.
bool istVertauscht(std::string_view utf16be) {
  // A single 6100 may be the real character U+6100; from two letters on it counts as turned round.
  if (utf16be.size() < 4 || utf16be.size() % 2 != 0) return false;
  for (size_t i = 0; i < utf16be.size(); i += 2) {
    const char c = utf16be[i];
    if (!((c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z')) || utf16be[i + 1] != 0) return false;
  }
  return true;
}

// Ghostscript adds the last letter of "ffi" and "ffl" to the one before it.
void dritterBuchstabe(std::string& utf16be) {
  for (const char letzter : {'i', 'l'})
    if (utf16be == std::string{'f', 0, char('f' + letzter), 0}) utf16be = {'f', 0, 'f', 0, letzter, 0};
}

struct Tafel {
  std::map<std::string, std::string> codes;  // to UTF-16BE; both as bytes
  size_t eintraege = 0;                      // read, also those of codes that were there before
  std::set<std::string> vertauschte{};       // codes whose texts had their bytes turned round

  void dazu(std::string code, std::string ziel) {
    // Must come first: 66 00 CF 00 has no second letter until it becomes 66 00 66 00 69 00, which
    // is then recognised and turned.
    dritterBuchstabe(ziel);
    if (istVertauscht(ziel)) {
      for (size_t i = 0; i < ziel.size(); i += 2) std::swap(ziel[i], ziel[i + 1]);
      vertauschte.insert(code);
    }
    codes.insert_or_assign(std::move(code), std::move(ziel));  // some ranges are too long: what follows is right
    ++eintraege;
  }
  // Counting repeated codes as well bounds the work for maps that fill the same ones again and
  // again.
  bool voll() const { return eintraege > vieleCodes; }
};

// Adds with carry from the last byte and keeps the length: 00FF plus 1 gives 0100, and FF plus 1
// wraps to 00.
std::string plus(std::string zahl, uint32_t dazu) {
  for (size_t i = zahl.size(); i-- > 0 && dazu > 0;) {
    dazu += static_cast<unsigned char>(zahl[i]);
    zahl[i] = char(dazu);
    dazu >>= 8;
  }
  return zahl;
}

uint32_t zahlAus(std::string_view bytes) {
  uint32_t zahl = 0;
  for (const char b : bytes) zahl = zahl << 8 | static_cast<unsigned char>(b);
  return zahl;
}

void bereichLesen(const std::string& von, const std::string& bis, const PdfWert& ziel, Tafel& tafel) {
  const uint32_t erster = zahlAus(von), letzter = zahlAus(bis);
  // Refusing letzter < erster also keeps the difference from wrapping, which bounds the loop.
  if (von.empty() || von.size() > 4 || letzter < erster || letzter - erster > groessterBereich) return;
  for (uint32_t i = 0; i <= letzter - erster && !tafel.voll(); ++i) {
    if (ziel.istListe() && i >= ziel.size()) return;
    // A list names a text for each code; otherwise the text counts along: 20 to 22 from 0041 give
    // 0041, 0042 and 0043.
    tafel.dazu(plus(von, i), ziel.istListe() ? ziel[size_t{i}].bytes() : plus(ziel.bytes(), i));
  }
}

// A block's entries up to its "endbfchar" or "endbfrange".
void blockLesen(PdfParser& p, bool bereiche, Tafel& tafel) {
  std::vector<PdfWert> werte;
  for (PdfWert w; !tafel.voll() && p.naechster(w) && !(w.istName() && w.name().starts_with("endbf"));) {
    werte.push_back(std::move(w));
    // Ranges come in threes (first, last, target), single codes in pairs; an incomplete group at
    // the end is dropped.
    if (werte.size() < (bereiche ? 3 : 2)) continue;
    if (bereiche) {
      bereichLesen(werte[0].bytes(), werte[1].bytes(), werte[2], tafel);
    } else if (werte[1].istZeichenkette()) {
      tafel.dazu(werte[0].bytes(), werte[1].bytes());
    }
    werte.clear();
  }
}

}  // namespace

std::string cmapSchreiben(const std::map<std::string, std::string>& codes) {
  constexpr size_t jeBlock = 100;
  std::string aus;
  size_t rest = codes.size(), imBlock = 0;
  for (const auto& [code, ziel] : codes) {
    // A block announces its count, so it is fixed before the first entry: 250 codes give 100, 100
    // and 50.
    if (imBlock == 0) {
      imBlock = std::min(rest, jeBlock);
      rest -= imBlock;
      aus += std::to_string(imBlock) + " beginbfchar\n";
    }
    aus += '<' + gross(hexText(code)) + "> <" + gross(hexText(ziel)) + ">\n";
    if (--imBlock == 0) aus += "endbfchar\n";
  }
  return aus;
}

std::string cmapDatei(const std::map<std::string, std::string>& codes) {
  // The first code's length sets the code space, so the codes must share one length: one byte
  // gives 00 to FF.
  const size_t ziffern = codes.empty() ? 4 : 2 * codes.begin()->first.size();
  return "/CIDInit /ProcSet findresource begin\n12 dict begin\nbegincmap\n"
         "/CIDSystemInfo << /Registry (Adobe) /Ordering (UCS) /Supplement 0 >> def\n"
         "/CMapName /Adobe-Identity-UCS def\n/CMapType 2 def\n1 begincodespacerange\n<" +
         std::string(ziffern, '0') + "> <" + std::string(ziffern, 'F') + ">\nendcodespacerange\n" +
         cmapSchreiben(codes) + "endcmap\nCMapName currentdict /CMap defineresource pop\nend\nend\n";
}

std::map<std::string, std::string> cmapLesen(std::string_view text) {
  Tafel einzelne, bereiche;
  PdfParser p(text);
  for (PdfWert w; p.naechster(w) && !einzelne.voll() && !bereiche.voll();) {
    const bool bereich = w.istName("beginbfrange");
    if (bereich || w.istName("beginbfchar")) blockLesen(p, bereich, bereich ? bereiche : einzelne);
  }
  // merge moves over just the codes that aren't there yet.
  einzelne.codes.merge(bereiche.codes);  // single codes count, as in repaired maps
  return std::move(einzelne.codes);
}

std::map<std::string, std::string> cmapVertauschte(std::string_view text) {
  constexpr std::string_view LETTER = "00", ZIFFERN = "0123456789ABCDEFabcdef";
  const auto moeglich = [&] {  // most maps have none, and reading them takes time
    for (size_t von = text.find('<'); von != text.npos; von = text.find('<', von + 1)) {
      const size_t bis = std::min(text.find_first_not_of(ZIFFERN, von + 1), text.size());
      // Two characters take eight digits; in 66006900 the third and fourth as well as the last two
      // are 00.
      if (bis - von > 8 && text.substr(von + 3, 2) == LETTER && text.substr(von + 7, 2) == LETTER) return true;
    }
    return false;
  };
  std::map<std::string, std::string> aus;
  if (!moeglich()) return aus;
  Tafel alle;
  PdfParser p(text);
  for (PdfWert w; p.naechster(w) && !alle.voll();)
    if (const bool bereich = w.istName("beginbfrange"); bereich || w.istName("beginbfchar"))
      blockLesen(p, bereich, alle);
  for (const std::string& code : alle.vertauschte) aus[code] = alle.codes[code];
  return aus;
}

bool cmapUeberlang(std::string_view text) {
  constexpr size_t VIELE = 400;  // hexadecimal digits for one code
  // A string without its end counts up to the end of the text.
  for (size_t von = text.find('<'); von != text.npos; von = text.find('<', von + 1))
    if (std::min(text.find('>', von), text.size()) - von > VIELE) return true;
  return false;
}

std::optional<std::string> cmapReparieren(std::string_view text) {
  // Only single codes and ranges together can contradict each other, and ranges may be long.
  const bool vertauscht = !cmapVertauschte(text).empty();
  for (const char* art : {"beginbfchar", "beginbfrange"}) {
    if (!vertauscht && text.find(art) == std::string_view::npos) return {};
  }
  Tafel einzelne, bereiche;
  std::string dazwischen;  // whatever else stands between the blocks
  std::optional<size_t> anfang;
  size_t ende = 0, anzahlOrt = 0;
  PdfParser p(text);
  for (PdfWert w;;) {
    p.leer();
    const size_t ort = p.pos;
    if (!p.naechster(w)) break;
    const bool bereich = w.istName("beginbfrange");
    if (!bereich && !w.istName("beginbfchar")) {
      // Remembers where the count begins, so that it is cut out with its block; cmapSchreiben
      // writes counts of its own.
      anzahlOrt = w.istGanz() ? ort : p.pos;  // a block begins with its count
      continue;
    }
    if (anfang) dazwischen += getrimmt(text.substr(ende, anzahlOrt - ende));
    if (!anfang) anfang = anzahlOrt;
    blockLesen(p, bereich, bereich ? bereiche : einzelne);
    ende = anzahlOrt = p.pos;
  }
  if (einzelne.voll() || bereiche.voll()) return {};

  bool widerspruch = vertauscht;
  for (const auto& [code, ziel] : einzelne.codes) {
    // A code that a range gives as 0041 and a single entry as 0042 is a contradiction, and 0042
    // stays.
    const auto [da, neu] = bereiche.codes.try_emplace(code, ziel);
    widerspruch |= !neu && da->second != ziel;
    da->second = ziel;
  }
  if (!widerspruch) return {};
  if (text.substr(ende).starts_with('\n')) ++ende;
  if (!dazwischen.empty()) dazwischen += '\n';
  // anfang is set by now: a contradiction or a turned text needs at least one block.
  return std::string(text.substr(0, *anfang)) + dazwischen + cmapSchreiben(bereiche.codes) +
         std::string(text.substr(ende));
}

void toUnicodeReparieren(PdfRoh& roh) {
  std::unordered_set<int> gesehen;
  for (const int n : roh.mitSchluessel("/ToUnicode")) {
    const int karte = roh.objekt(n)["/ToUnicode"].verweis();
    // Several fonts may share one map, which is then looked at once.
    if (karte == 0 || !gesehen.insert(karte).second) continue;
    const std::optional<Bytes> daten = roh.stromDaten(karte);
    std::optional<std::string> neu = daten ? cmapReparieren(daten->text()) : std::nullopt;
    if (!neu) continue;
    PdfWert dict = roh.objekt(karte).stromDict();
    // The new text is stored unpacked; with the old filter entries readers would try to decode it.
    dict.entfernen("/Filter");
    dict.entfernen("/DecodeParms");
    roh.setzen(karte, PdfWert::strom(std::move(dict), std::move(*neu)));
  }
}

}  // namespace ostrel
