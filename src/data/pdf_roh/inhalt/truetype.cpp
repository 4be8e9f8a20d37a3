/*
 * Reads the tables of a TrueType font and builds a smaller font from chosen glyphs. The order
 * found by mitTeilen decides everything else: a glyph's place in it is its new number, and
 * metrics, outlines, names and character tables are written by it. Views into the given bytes are
 * used throughout, so these must outlive the work. The helpers throw SchriftBeschaedigt on bad
 * data, and the three public functions turn that into an empty result.
 */
#include "data/pdf_roh/inhalt/truetype.h"

#include <algorithm>
#include <map>
#include <set>

#include "data/pdf_roh/inhalt/schriftzahl.h"

namespace ostrel {
namespace {

// Highest byte first, as the format wants it. Bits above the asked width fall away, which
// tafelSchreiben needs for its negative steps: -62 in two bytes is FFC2.
std::string text(uint32_t wert, int bytes) {
  std::string aus;
  for (int i = bytes; i-- > 0;) aus += char(wert >> (8 * i));
  return aus;
}
// Overwrites and never lengthens: a table too short for the field counts as damaged.
void setzen(std::string& s, size_t ort, uint32_t wert, int bytes) {
  if (ort + size_t(bytes) > s.size()) throw SchriftBeschaedigt();
  s.replace(ort, size_t(bytes), text(wert, bytes));
}

using Tabellen = std::map<std::string, std::string_view, std::less<>>;

// The values are views into `datei`. When a name comes twice, the first entry stays.
Tabellen tabellenVon(std::string_view datei) {
  Tabellen aus;
  for (uint32_t i = 0, n = schriftzahl(datei, 4, 2); i < n; ++i) {
    const size_t eintrag = 12 + 16 * size_t(i), ort = schriftzahl(datei, eintrag + 8, 4),
                 laenge = schriftzahl(datei, eintrag + 12, 4);
    // The place is checked first, so the subtraction cannot wrap round.
    if (ort > datei.size() || laenge > datei.size() - ort) throw SchriftBeschaedigt();
    aus.emplace(datei.substr(eintrag, 4), datei.substr(ort, laenge));
  }
  return aus;
}

std::string_view tabelle(const Tabellen& t, std::string_view name) {
  const auto ort = t.find(name);
  if (ort == t.end()) throw SchriftBeschaedigt();
  return ort->second;
}

// A glyph reaches from its own place to that of the next one. The short form of "loca" stores half
// the place, so 5 means byte 10. Two equal places are a valid glyph without an outline, such as a
// space.
std::string_view umriss(const Tabellen& t, int glyphe) {
  const std::string_view loca = tabelle(t, "loca"), glyf = tabelle(t, "glyf");
  const bool lang = schriftzahl(tabelle(t, "head"), 50, 2) != 0;
  const auto ort = [&](int g) {
    return lang ? schriftzahl(loca, size_t(g) * 4, 4) : 2 * schriftzahl(loca, size_t(g) * 2, 2);
  };
  const size_t von = ort(glyphe), bis = ort(glyphe + 1);
  if (von > bis || bis > glyf.size()) throw SchriftBeschaedigt();
  return glyf.substr(von, bis - von);
}

// Where a composed glyph names its parts.
std::vector<size_t> teileIn(std::string_view umriss) {
  constexpr uint32_t WORTE = 1, MASS = 8, MEHR = 0x20, ZWEI_MASSE = 0x40, MATRIX = 0x80;
  std::vector<size_t> aus;
  // The first number counts contours; as a signed one it is negative for composed glyphs, so from
  // 0x8000 on. The parts begin behind the ten bytes of the header.
  if (umriss.empty() || schriftzahl(umriss, 0, 2) < 0x8000) return aus;
  for (size_t ort = 10;;) {
    const uint32_t art = schriftzahl(umriss, ort, 2);
    aus.push_back(ort + 2);
    // Flags and glyph number take 4 bytes, then come the offsets and perhaps a scale. With flags
    // 0x21 (words, more to come) the next part begins 4 + 4 + 0 = 8 bytes further on.
    ort += 4 + (art & WORTE ? 4 : 2) + (art & MASS ? 2 : art & ZWEI_MASSE ? 4 : art & MATRIX ? 8 : 0);
    if (!(art & MEHR)) return aus;
  }
}

// Also those of which others are composed. These are sorted, too: their order would tell that of the letters.
std::vector<int> mitTeilen(const Tabellen& t, const std::vector<int>& glyphen) {
  // Glyph 0, shown for missing characters, comes first; that is why the wanted ones are numbered
  // from 1.
  std::vector<int> aus{0}, offen{0};
  aus.insert(aus.end(), glyphen.begin(), glyphen.end());
  offen.insert(offen.end(), glyphen.begin(), glyphen.end());
  // Takes in each part once, so glyphs that name each other in a circle do not keep the loop
  // going.
  std::set<int> da(aus.begin(), aus.end());
  const size_t eigene = aus.size();
  while (!offen.empty()) {
    const std::string_view u = umriss(t, offen.back());
    offen.pop_back();
    for (const size_t ort : teileIn(u))
      if (const int teil = int(schriftzahl(u, ort, 2)); da.insert(teil).second) {
        aus.push_back(teil);
        offen.push_back(teil);
      }
  }
  // Only what lies behind `eigene` is sorted, by the bytes of the outlines; the wanted glyphs keep
  // the order of the caller.
  std::sort(aus.begin() + long(eigene), aus.end(), [&](int a, int b) { return umriss(t, a) < umriss(t, b); });
  return aus;
}

// The sum of big-endian words of four bytes, wrapping at 32 bits. Missing bytes at the end count
// as zero: 01 02 alone gives 0x01020000.
uint32_t pruefsumme(std::string_view s) {
  uint32_t aus = 0;
  for (size_t i = 0; i < s.size(); ++i) aus += uint32_t(static_cast<unsigned char>(s[i])) << (24 - 8 * (i % 4));
  return aus;
}

// The map hands out the tables sorted by name, as the directory must list them. `tabellen` must
// contain "head", whose place takes the checksum at the end.
std::string zusammengesetzt(const std::map<std::string, std::string>& tabellen) {
  const auto anzahl = uint32_t(tabellen.size());
  uint32_t hoch = 1, stufe = 0;
  // The largest power of two that fits, for binary search. With 10 tables: hoch 8, stufe 3, and
  // the header gets 128, 3 and 32.
  for (; hoch * 2 <= anzahl; hoch *= 2) ++stufe;
  std::string kopf = text(0x00010000, 4) + text(anzahl, 2) + text(hoch * 16, 2) + text(stufe, 2) +
                     text((anzahl - hoch) * 16, 2),
              daten;
  size_t kopfzeile = 0;
  for (const auto& [name, inhalt] : tabellen) {
    const size_t ort = 12 + 16 * size_t(anzahl) + daten.size();
    if (name == "head") kopfzeile = ort;
    kopf += name + text(pruefsumme(inhalt), 4) + text(uint32_t(ort), 4) + text(uint32_t(inhalt.size()), 4);
    daten += inhalt;
    // Tables begin at multiples of four. The directory names the length without this filling.
    daten.resize((daten.size() + 3) / 4 * 4);
  }
  std::string aus = kopf + daten;
  // The sum is taken while this field is still zero, which truetypeOrdnen sees to. With the
  // difference put in, the whole file sums to 0xB1B0AFBA.
  setzen(aus, kopfzeile + 8, 0xB1B0AFBA - pruefsumme(aus), 4);
  return aus;
}

// Understands formats 0, 4 and 6; others throw, and truetypeTafeln then gives up all tables.
// Characters that lead to glyph 0 are left out, as that means missing.
std::map<uint32_t, int> tafelLesen(std::string_view t) {
  std::map<uint32_t, int> aus;
  const auto dazu = [&](uint32_t c, uint32_t glyphe) {
    if (glyphe != 0) aus[c] = int(glyphe);
  };
  const uint32_t art = schriftzahl(t, 0, 2);
  if (art == 0) {
    for (uint32_t c = 0; c < 256; ++c) dazu(c, schriftzahl(t, 6 + c, 1));
  } else if (art == 6) {
    for (uint32_t i = 0, n = schriftzahl(t, 8, 2); i < n; ++i)
      dazu(schriftzahl(t, 6, 2) + i, schriftzahl(t, 10 + 2 * size_t(i), 2));
  } else if (art == 4) {
    // Twice the number of segments, so the bytes of one column; `i` counts in bytes as well.
    const size_t spalte = schriftzahl(t, 6, 2);  // ends, starts, steps, places: one below the other
    uint32_t naechstes = 0;
    for (size_t i = 0; i < spalte; i += 2) {
      const uint32_t bis = schriftzahl(t, 14 + i, 2), von = schriftzahl(t, 16 + spalte + i, 2),
                     schritt = schriftzahl(t, 16 + 2 * spalte + i, 2);
      const size_t feld = 16 + 3 * spalte + i, ort = schriftzahl(t, feld, 2);
      if (von < naechstes) throw SchriftBeschaedigt();  // they follow one another: no more than there are characters
      naechstes = bis + 1;
      // 0xFFFF only closes the table and stands for no character.
      for (uint32_t c = von; c <= bis && c != 0xFFFF; ++c) {
        // A place counts from its own field: with ort 4 and von 0x20, character 0x22 is read at
        // feld + 4 + 4. Without a place the character itself is the start.
        const uint32_t glyphe = ort ? schriftzahl(t, feld + ort + 2 * size_t(c - von), 2) : c;
        // The step works modulo 65536: character 0x41 with step FFC4 gives 65 - 60 = glyph 5. A
        // zero read from the list stays missing and gets no step.
        dazu(c, glyphe || !ort ? (glyphe + schritt) & 0xFFFF : 0);
      }
    }
  } else {
    throw SchriftBeschaedigt();
  }
  return aus;
}

// Characters whose glyph did not come along drop out. The others get the new numbers.
std::string tafelSchreiben(const Zeichentafel& tafel, const std::map<int, uint32_t>& neu) {
  std::map<uint32_t, uint32_t> glyphen;
  for (const auto& [c, glyphe] : tafel.glyphen)
    if (const auto ort = neu.find(glyphe); ort != neu.end()) glyphen[c] = ort->second;
  const auto klein = [](const auto& g) { return g.first < 256 && g.second < 256; };
  // Format 0 has one byte for each of 256 codes, so codes and glyphs must be below 256. Its length
  // is 6 + 256 = 262.
  if (tafel.plattform == 1 && std::ranges::all_of(glyphen, klein)) {
    std::string aus = text(0, 2) + text(262, 2) + text(0, 2) + std::string(256, '\0');
    for (const auto& [c, glyphe] : glyphen) aus[6 + c] = char(glyphe);
    return aus;
  }
  // The format demands a last segment at 0xFFFF. Its step becomes 0 - 0xFFFF = 1 in two bytes,
  // which leads back to glyph 0.
  glyphen[0xFFFF] = 0;
  std::string ende, anfang, schritt;
  // Each character is a segment of its own, so start and end are equal. Glyph 3 for code 0x41 gets
  // the step 3 - 65, written as FFC2.
  for (const auto& [c, glyphe] : glyphen) {
    ende += text(c, 2);
    anfang += text(c, 2);
    schritt += text(glyphe - c, 2);
  }
  const auto anzahl = uint32_t(glyphen.size());
  if (16 + 8 * anzahl > 0xFFFF) throw SchriftBeschaedigt();  // the format has no room for its length
  uint32_t hoch = 1, stufe = 0;
  for (; hoch * 2 <= anzahl; hoch *= 2) ++stufe;
  return text(4, 2) + text(16 + 8 * anzahl, 2) + text(0, 2) + text(2 * anzahl, 2) + text(2 * hoch, 2) + text(stufe, 2) +
         text(2 * (anzahl - hoch), 2) + ende + text(0, 2) + anfang + schritt + std::string(2 * size_t(anzahl), '\0');
}

// Places count from the start of this table: with two tables the first lies at 4 + 2 * 8 = 20.
std::string cmap(const std::vector<Zeichentafel>& tafeln, const std::map<int, uint32_t>& neu) {
  std::string kopf = text(0, 2) + text(uint32_t(tafeln.size()), 2), daten;
  for (const Zeichentafel& t : tafeln) {
    kopf += text(t.plattform, 2) + text(t.kodierung, 2) + text(uint32_t(4 + 8 * tafeln.size() + daten.size()), 4);
    daten += tafelSchreiben(t, neu);
  }
  return kopf + daten;
}

constexpr uint32_t BEKANNTE_NAMEN = 258, OHNE_NAMEN = 0x00030000;

std::string namenstafel(const std::vector<int>& folge, const Glyphnamen& namen) {
  // Without names the version that carries none is enough: a header of 32 bytes.
  if (namen.empty()) return text(OHNE_NAMEN, 4) + std::string(28, '\0');
  std::string nummern, eigene;
  uint32_t naechste = BEKANNTE_NAMEN;
  for (const int g : folge) {
    const auto ort = namen.find(g);
    const Glyphname name = ort == namen.end() ? Glyphname() : ort->second;
    // Own names are numbered anew from 258 on in the order of the glyphs, since their texts are
    // appended in the same order. A glyph without an entry gets number 0, ".notdef".
    nummern += text(name.eigener.empty() ? name.nummer : naechste++, 2);
    if (!name.eigener.empty()) eigene += char(name.eigener.size()) + name.eigener;
  }
  return text(0x00020000, 4) + std::string(28, '\0') + text(uint32_t(folge.size()), 2) + nummern + eigene;
}

}  // namespace

Glyphnamen truetypeNamen(std::string_view datei) try {
  const std::string_view t = tabelle(tabellenVon(datei), "post");
  Glyphnamen aus;
  if (schriftzahl(t, 0, 4) != 0x00020000) return aus;
  const uint32_t anzahl = schriftzahl(t, 32, 2);
  std::vector<std::string_view> eigene;
  // Each text follows a byte with its length, so the next begins 1 + length further on;
  // `eigene.back()` is the one just read.
  for (size_t ort = 34 + 2 * size_t(anzahl); ort < t.size(); ort += 1 + eigene.back().size())
    eigene.push_back(t.substr(ort + 1, schriftzahl(t, ort, 1)));
  const auto ziffer = [](char c) { return c >= '0' && c <= '9'; };
  for (uint32_t g = 1; g < anzahl; ++g) {
    const uint32_t n = schriftzahl(t, 34 + 2 * size_t(g), 2);
    // Numbers below 258 stand for the common names; from there on they count into the font's own,
    // so 260 is the third.
    if (n > 0 && n < BEKANNTE_NAMEN) aus[int(g)] = {n};
    if (n < BEKANNTE_NAMEN || n - BEKANNTE_NAMEN >= eigene.size()) continue;
    const std::string_view name = eigene[n - BEKANNTE_NAMEN];
    if (!name.empty() && std::ranges::none_of(name, ziffer)) aus[int(g)] = {BEKANNTE_NAMEN, std::string(name)};
  }
  return aus;
} catch (const SchriftBeschaedigt&) {
  return {};
}

std::vector<Zeichentafel> truetypeTafeln(std::string_view datei) try {
  const Tabellen t = tabellenVon(datei);
  const std::string_view cmap = tabelle(t, "cmap");
  constexpr size_t MEISTE = 50;  // damaged fonts name one large table thousands of times
  const size_t anzahl = schriftzahl(cmap, 2, 2);
  if (anzahl > MEISTE) return {};
  std::vector<Zeichentafel> aus;
  for (size_t i = 0; i < anzahl; ++i) {
    const size_t ort = schriftzahl(cmap, 8 + 8 * i, 4);
    if (ort > cmap.size()) return {};
    // The view reaches to the end of "cmap", not just of this table; tafelLesen finds the limits
    // from the fields within.
    aus.push_back({schriftzahl(cmap, 4 + 8 * i, 2), schriftzahl(cmap, 6 + 8 * i, 2), tafelLesen(cmap.substr(ort))});
  }
  return aus;
} catch (const SchriftBeschaedigt&) {
  return {};
}

std::optional<std::string> truetypeOrdnen(std::string_view datei, const std::vector<int>& glyphen,
                                          const std::vector<Zeichentafel>& tafeln, const Glyphnamen& namen) try {
  const Tabellen t = tabellenVon(datei);
  const std::vector<int> folge = mitTeilen(t, glyphen);
  std::map<int, uint32_t> neu;
  // From old number to new one: the place in `folge`.
  for (size_t i = 0; i < folge.size(); ++i) neu[folge[i]] = uint32_t(i);

  std::map<std::string, std::string> aus;
  // Only these are taken over as they are; the others the font needs are rebuilt below, and the
  // rest is dropped.
  for (const char* name : {"cvt ", "fpgm", "prep", "head", "hhea", "maxp"})
    if (const auto ort = t.find(name); ort != t.end()) aus.emplace(name, ort->second);
  const std::string_view hmtx = tabelle(t, "hmtx");
  const uint32_t breiten = schriftzahl(tabelle(t, "hhea"), 34, 2);
  if (breiten == 0) return {};
  for (const int g : folge) {
    const uint32_t i = uint32_t(g);
    // The first `breiten` glyphs have width and side bearing, later ones only a bearing and share
    // the last width. With breiten 3, glyph 5 takes its width from byte 8 and its bearing from 12
    // + 4 = 16.
    aus["hmtx"] +=
        text(schriftzahl(hmtx, size_t(std::min(i, breiten - 1)) * 4, 2), 2) +
        text(schriftzahl(hmtx, i < breiten ? size_t(i) * 4 + 2 : size_t(breiten) * 4 + size_t(i - breiten) * 2, 2), 2);
    std::string u(umriss(t, g));
    // Parts are named by number, so these must change too. `at` finds each, because mitTeilen has
    // taken in all parts of the glyphs in `folge`.
    for (const size_t ort : teileIn(u)) setzen(u, ort, neu.at(int(schriftzahl(u, ort, 2))), 2);
    aus["loca"] += text(uint32_t(aus["glyf"].size()), 4);
    u.resize((u.size() + 3) / 4 * 4);
    aus["glyf"] += u;
  }
  // One place more than there are glyphs: the end of the last one.
  aus["loca"] += text(uint32_t(aus["glyf"].size()), 4);
  // The fields that must fit the rebuilt tables: checksum empty until zusammengesetzt fills it,
  // long places in "loca", a full width entry for each glyph, and the new number of glyphs.
  setzen(aus["head"], 8, 0, 4);
  setzen(aus["head"], 50, 1, 2);
  setzen(aus["hhea"], 34, uint32_t(folge.size()), 2);
  setzen(aus["maxp"], 4, uint32_t(folge.size()), 2);
  aus["post"] = namenstafel(folge, namen);
  if (!tafeln.empty()) aus["cmap"] = cmap(tafeln, neu);
  return zusammengesetzt(aus);
} catch (const SchriftBeschaedigt&) {
  return {};
}

}  // namespace ostrel
