/*
 * Reads from a font's dictionary how a string splits into codes and how far each one advances, in
 * thousandths of the font size. `InhaltSchriften::lesen` sends composite fonts to
 * `zusammengesetzteLesen`, which fills code ranges and widths by CID, and the others to
 * `einfacheLesen`, which fills a table of 256 widths. Later `code` takes the next code out of a
 * string, and `breite` looks up what it returned. Where the file or the known maps do not tell
 * enough, `breitenSicher` or `codesSicher` is cleared instead of raising an error.
 */
#include "data/pdf_roh/inhalt/inhalt_schrift.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "data/pdf_roh/datei/pdf_parser.h"
#include "grund/datei.h"

namespace ostrel {

namespace {

constexpr unsigned GROESSTER_CID = 0xFFFF;
constexpr size_t VIELE_SPANNEN = 1 << 18;

// Bytes 81 40 give 0x8140; of more than four bytes the last four remain.
unsigned codeWert(const std::string& bytes) {
  unsigned wert = 0;
  for (const unsigned char c : bytes) wert = wert << 8 | c;
  return wert;
}

// ---------------------------------------------------------------- character maps

class CmapLeser {
 public:
  explicit CmapLeser(InhaltSchrift& schrift) : _schrift(schrift) {}

  // The bound keeps huge maps from filling the memory; what was read until then stays.
  void lesen(std::string_view text, int tiefe = 0) {
    PdfParser parser(text);
    for (PdfBefehl b; parser.befehl(b) && _schrift.cids.size() < VIELE_SPANNEN;) befehl(b, tiefe);
  }
  // One of the maps that every reader of PDF files brings along.
  void bekannt(const std::string& name, int tiefe = 0) {
    if (name.starts_with("/Identity")) {
      _schrift.codes.push_back({0, 0xFFFF, 0, 2});
      _schrift.cids.push_back({0, 0xFFFF, 0, 2});
      return;
    }
    if (const std::optional<Bytes> datei = tiefe < 5 ? finden(name) : std::nullopt)
      return lesen(datei->text(), tiefe + 1);
    _schrift.breitenSicher = false;
    // How these codes split is known even without the map: two bytes, or four for a surrogate
    // pair. Only the widths stay unsure.
    if (name.find("UCS2") != std::string::npos || name.find("UTF16") != std::string::npos)
      _schrift.codes = {{0, 0xD7FF, 0, 2}, {0xE000, 0xFFFF, 0, 2}, {0xD800DC00, 0xDBFFDFFF, 0, 4}};
    else
      _schrift.codesSicher = false;
  }

 private:
  static std::optional<Bytes> finden(const std::string& name) {
    // The slash that begins the name also parts it from the folder. Another one, or a dot, could
    // lead to a different place.
    if (name.size() < 2 || name.find_first_of("/.", 1) != std::string::npos) return {};  // it comes from the file
    for (const char* ordner : {"Adobe-Japan1", "Adobe-GB1", "Adobe-CNS1", "Adobe-Korea1", "Adobe-KR", "Adobe-Japan2"}) {
      try {
        return dateiLesen(std::string("/usr/share/poppler/cMap/") + ordner + name);
      } catch (const std::runtime_error&) {
      }
    }
    return {};
  }

  // An end operator has the entries of its block as operands, taken in twos or threes; an
  // incomplete last one is dropped.
  void befehl(const PdfBefehl& b, int tiefe) {
    const std::vector<PdfWert>& w = b.werte;
    if (b.name == "usecmap" && !w.empty()) return bekannt(w.back().name(), tiefe);
    if (b.name == "def" && w.size() >= 2 && w[w.size() - 2].istName("/WMode"))
      _schrift.senkrecht = w.back().ganz(0) == 1;
    if (b.name == "endcodespacerange")
      for (size_t i = 0; i + 1 < w.size(); i += 2)
        _schrift.codes.push_back({codeWert(w[i].bytes()), codeWert(w[i + 1].bytes()), 0, int(w[i].bytes().size())});
    if (b.name == "endcidrange")
      for (size_t i = 0; i + 2 < w.size(); i += 3) cid(w[i], w[i + 1], w[i + 2]);
    if (b.name == "endcidchar")
      for (size_t i = 0; i + 1 < w.size(); i += 2) cid(w[i], w[i], w[i + 1]);
  }
  void cid(const PdfWert& von, const PdfWert& bis, const PdfWert& nummer) {
    _schrift.cids.push_back(
        {codeWert(von.bytes()), codeWert(bis.bytes()), unsigned(nummer.ganz(0)), int(von.bytes().size())});
  }

  InhaltSchrift& _schrift;
};

// ---------------------------------------------------------------- widths

void cidBreitenLesen(const PdfObjekte& roh, const PdfWert& w, InhaltSchrift& schrift) {
  // Two forms may be mixed: 5 [500 600] sets CID 5 to 500 and 6 to 600, while 10 12 250 sets 10 to
  // 12 to 250.
  const std::vector<PdfWert>& liste = w.liste();
  for (size_t i = 0; i + 1 < liste.size();) {
    const auto erster = unsigned(std::clamp<int64_t>(roh.aufloesen(liste[i]).ganz(0), 0, GROESSTER_CID));
    const PdfWert zweiter = roh.aufloesen(liste[i + 1]);
    if (zweiter.istListe()) {
      for (size_t k = 0; k < zweiter.size() && erster + k <= GROESSTER_CID; ++k)
        schrift.cidBreiten[erster + unsigned(k)] = roh.zahl(zweiter[k]).value_or(0);
      i += 2;
      continue;
    }
    if (i + 2 >= liste.size()) return;
    // Both ends are held to 0xFFFF, which bounds the loop below. A range that runs backwards sets
    // nothing.
    const auto letzter = unsigned(std::clamp<int64_t>(zweiter.ganz(0), 0, GROESSTER_CID));
    const double breite = roh.zahl(liste[i + 2]).value_or(0);
    for (unsigned k = erster; k <= letzter; ++k) schrift.cidBreiten[k] = breite;
    i += 3;
  }
}

void hoehenLesen(const PdfObjekte& roh, const PdfWert& beschreibung, InhaltSchrift& schrift) {
  const double auf = roh.wert(beschreibung, "/Ascent").zahl(0), ab = roh.wert(beschreibung, "/Descent").zahl(0);
  if (auf >= 400 && auf < 2500) schrift.auf = auf;  // many files have 0 or 1 here
  // The depth is stored as negative whichever sign the file has: 212 becomes -212.
  if (std::fabs(ab) >= 50 && std::fabs(ab) < 1500) schrift.ab = -std::fabs(ab);
}

void zusammengesetzteLesen(const PdfObjekte& roh, const PdfWert& dict, InhaltSchrift& schrift) {
  schrift.cid = true;
  const PdfWert kind = roh.dict(roh.array(dict["/DescendantFonts"])[0]);
  if (kind.istNull()) {
    schrift.breitenSicher = schrift.codesSicher = false;
    return;
  }
  hoehenLesen(roh, roh.dict(kind["/FontDescriptor"]), schrift);
  schrift.cidStandard = roh.wert(kind, "/DW").zahl(1000);
  cidBreitenLesen(roh, roh.array(kind["/W"]), schrift);

  const PdfWert kodierung = roh.aufloesen(dict["/Encoding"]);
  CmapLeser cmap(schrift);
  if (kodierung.istStrom()) {
    schrift.identisch = false;
    // The base comes first: if it is an unknown UCS2 or UTF16 map, `codes` is replaced, which
    // would wipe out the ranges of the map itself.
    if (const std::string& basis = roh.wert(kodierung, "/UseCMap").name(); !basis.empty()) cmap.bekannt(basis);
    if (const std::optional<Bytes> text = roh.stromDaten(kodierung))
      cmap.lesen(text->text());
    else
      schrift.codesSicher = false;
  } else if (!kodierung.name().starts_with("/Identity")) {
    schrift.identisch = false;
    cmap.bekannt(kodierung.name());
  }
  // A named encoding tells the direction by its ending; for a map inside the file /WMode has done
  // so.
  if (kodierung.istName()) schrift.senkrecht = kodierung.name().ends_with("-V");
  // Without any range `code` would find no match and take single bytes.
  if (schrift.codes.empty()) schrift.codes.push_back({0, 0xFFFF, 0, 2});
  // `breite` searches by halves and relies on this order.
  std::ranges::sort(schrift.cids, {}, [](const auto& s) { return std::pair(s.bytes, s.von); });

  if (!schrift.senkrecht) return;
  // The widths read above are those of horizontal writing. Vertical text advances by the second
  // number of /DW2, or by -1000 without it.
  schrift.cidBreiten.clear();
  schrift.cidStandard = roh.zahl(roh.array(kind["/DW2"])[1]).value_or(-1000);
  // Each entry holds the advance and the glyph's origin: PDFium measures these for us.
  if (!roh.array(kind["/W2"]).istNull()) schrift.breitenSicher = false;
}

// The height of a Type 3 font is that of its box; answers what its widths are multiplied with.
double typ3Lesen(const PdfObjekte& roh, const PdfWert& dict, InhaltSchrift& schrift) {
  // The matrix leads from the glyphs' units to those of text: with 0.01 a width of 50 becomes 500,
  // and a box top of 80 becomes 800.
  const PdfWert matrix = roh.array(dict["/FontMatrix"]), box = roh.array(dict["/FontBBox"]);
  const double a = roh.zahl(matrix[0]).value_or(0.001), d = roh.zahl(matrix[3]).value_or(0.001);
  const double ab = roh.zahl(box[1]).value_or(0) * d * 1000, auf = roh.zahl(box[3]).value_or(0) * d * 1000;
  // An empty or absent box would leave the font without height.
  if (auf > ab) {
    schrift.ab = ab;
    schrift.auf = auf;
  }
  return a * 1000;
}

void einfacheLesen(const PdfObjekte& roh, const PdfWert& dict, const InhaltSchriften::Standardbreiten& standard,
                   InhaltSchrift& schrift) {
  schrift.typ3 = roh.wert(dict, "/Subtype").istName("/Type3");
  const double faktor = schrift.typ3 ? typ3Lesen(roh, dict, schrift) : 1;
  const PdfWert beschreibung = roh.dict(dict["/FontDescriptor"]);
  if (!schrift.typ3 && !beschreibung.istNull()) hoehenLesen(roh, beschreibung, schrift);
  schrift.breiten.fill(roh.wert(beschreibung, "/MissingWidth").zahl(0) * faktor);
  const PdfWert breiten = roh.array(dict["/Widths"]);
  if (!breiten.istNull()) {
    const int64_t erster = roh.wert(dict, "/FirstChar").ganz(0);
    for (size_t i = 0; i < breiten.size() && i < 512; ++i) {
      const int64_t code = erster + int64_t(i);
      if (code >= 0 && code < 256) schrift.breiten[size_t(code)] = roh.zahl(breiten[i]).value_or(0) * faktor;
    }
    return;
  }
  static const std::set<std::string> standardschriften{
      "/Helvetica",   "/Helvetica-Bold", "/Helvetica-Oblique", "/Helvetica-BoldOblique",
      "/Times-Roman", "/Times-Bold",     "/Times-Italic",      "/Times-BoldItalic",
      "/Courier",     "/Courier-Bold",   "/Courier-Oblique",   "/Courier-BoldOblique"};
  const std::string name = roh.wert(dict, "/BaseFont").name();
  // Without /Widths, only the standard fonts have widths that can be relied on; for other names
  // `standard` still gives some, but they stay marked as unsure.
  schrift.breitenSicher = standard && beschreibung.istNull() && standardschriften.contains(name);
  if (!standard || name.empty()) return;
  PdfWert kodierung = roh.wert(dict, "/Encoding");
  if (kodierung.istDict()) {
    std::vector<PdfWert> namen;
    // References are resolved because `standard` gets the encoding as text, where object numbers
    // would mean nothing.
    for (const PdfWert& w : roh.array(kodierung["/Differences"]).liste()) namen.push_back(roh.aufloesen(w));
    kodierung = PdfWert::dict(
        {{"/BaseEncoding", roh.wert(kodierung, "/BaseEncoding")}, {"/Differences", PdfWert::liste(std::move(namen))}});
  }
  schrift.breiten = standard(name.substr(1), kodierung.istNull() ? "" : pdfWertText(kodierung));
}

// A code space is a box: each byte has its own bounds.
bool imKasten(const InhaltSchrift::Spanne& s, unsigned wert) {
  // 8520 lies between 8140 and 9FFC as a number but not as a code, since its second byte is below
  // 40.
  for (int k = 0; k < s.bytes; ++k) {
    const unsigned byte = wert >> 8 * k & 255;
    if (byte < (s.von >> 8 * k & 255) || byte > (s.bis >> 8 * k & 255)) return false;
  }
  return true;
}

}  // namespace

// `ab` must lie inside the text. At least one byte is taken even when nothing matches, so a loop
// over a string comes to its end.
InhaltSchrift::Code InhaltSchrift::code(std::string_view text, size_t ab) const {
  const auto byte = [&](size_t i) { return static_cast<unsigned char>(text[i]); };
  if (!cid) return {byte(ab), 1};
  if (identisch) return ab + 1 < text.size() ? Code{byte(ab) * 256U + byte(ab + 1), 2} : Code{byte(ab), 1};
  unsigned wert = 0;
  // Shorter codes are tried first: if single bytes end at 80, then 81 40 fails with one byte and
  // is found as 8140 with two.
  for (int n = 1; n <= 4 && ab + size_t(n) <= text.size(); ++n) {
    wert = wert << 8 | byte(ab + size_t(n) - 1);
    for (const Spanne& s : codes)
      if (s.bytes == n && imKasten(s, wert)) return {wert, n};
  }
  return {byte(ab), 1};
}

double InhaltSchrift::breite(Code c) const {
  if (!cid) return breiten[c.wert & 255];
  unsigned nummer = c.wert;
  if (!identisch) {
    nummer = 0;
    // This gives the first range that begins after the code, and the loop walks back from there.
    // With 10 to 50 starting at CID 100 and 20 alone as CID 7, code 30 passes over the second and
    // gets 100 + 30 - 10 = 120. A code in no range keeps CID 0.
    auto s = std::ranges::upper_bound(cids, std::pair(c.bytes, c.wert), {},
                                      [](const Spanne& x) { return std::pair(x.bytes, x.von); });
    // A map built on another one may define single codes inside its ranges.
    for (int schritte = 0; schritte < 64 && s != cids.begin(); ++schritte) {
      --s;
      if (s->bytes != c.bytes) break;
      if (c.wert > s->bis) continue;
      nummer = s->cid + c.wert - s->von;
      break;
    }
  }
  const auto ort = cidBreiten.find(nummer);
  return ort == cidBreiten.end() ? cidStandard : ort->second;
}

std::shared_ptr<const InhaltSchrift> InhaltSchriften::lesen(const PdfObjekte& roh, const PdfWert& verweis) {
  const int nummer = verweis.verweis();
  // Direct dictionaries have the number 0 in common, so they are read anew each time instead of
  // being remembered.
  if (const auto ort = gelesen.find(nummer); nummer != 0 && ort != gelesen.end()) return ort->second;
  const PdfWert dict = roh.dict(verweis);
  auto schrift = std::make_shared<InhaltSchrift>();
  schrift->dict = dict;
  if (roh.wert(dict, "/Subtype").istName("/Type0"))
    zusammengesetzteLesen(roh, dict, *schrift);
  else
    einfacheLesen(roh, dict, standard, *schrift);
  if (nummer != 0) gelesen[nummer] = schrift;
  return schrift;
}

}  // namespace ostrel
