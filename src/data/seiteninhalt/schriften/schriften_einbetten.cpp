/*
 * Embeds installed fonts in a PDF for its Type 1 and TrueType fonts that are named but not
 * embedded. For each such font object, schriftenEinbetten works out what the codes mean and which
 * of them the pages use, asks for a system font and opens it with HarfBuzz. Only when passt finds
 * each used code there, in the expected width where one is known, are descriptor, encoding and
 * widths rewritten; otherwise the font stays as it is. Fonts that borrow the same file share one
 * data stream, and the names of the changed fonts are returned.
 */
#include "data/seiteninhalt/schriften/schriften_einbetten.h"

#include <hb-ot.h>
#include <hb.h>

#include <array>
#include <bitset>
#include <charconv>
#include <cmath>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <sstream>

#include "data/pdf_roh/datei/pdf_filter.h"
#include "data/pdf_roh/formular/feld_bilder.h"
#include "data/pdf_roh/inhalt/inhalt_strom.h"
#include "data/seiteninhalt/lauf/inhalt_abgleich.h"
#include "engine/systemschrift.h"
#include "grund/text.h"
#include "grund/zeichensatz.h"

namespace ostrel {

namespace {

using Codes = std::bitset<256>;

// ---------------------------------------------------------------- what a font's codes mean

struct Reihe {  // of codes in order, by the names of their glyphs
  // The code of the first name. Each further name takes the next code, so a name added or lost
  // shifts all that follow in the row.
  int ab;
  const char* namen;
};
// Files do not say what the codes of these two standard fonts mean: everybody knows.
constexpr Reihe SYMBOL[] = {
    {32,
     "space exclam universal numbersign existential percent ampersand suchthat parenleft parenright "
     "asteriskmath plus comma minus period slash zero one two three four five six seven eight nine colon "
     "semicolon less equal greater question congruent Alpha Beta Chi Delta Epsilon Phi Gamma Eta Iota theta1 "
     "Kappa Lambda Mu Nu Omicron Pi Theta Rho Sigma Tau Upsilon sigma1 Omega Xi Psi Zeta bracketleft "
     "therefore bracketright perpendicular underscore radicalex alpha beta chi delta epsilon phi gamma eta "
     "iota phi1 kappa lambda mu nu omicron pi theta rho sigma tau upsilon omega1 omega xi psi zeta braceleft "
     "bar braceright similar"},
    {128, "apple"},
    {160,
     "Euro Upsilon1 minute lessequal fraction infinity florin club diamond heart spade arrowboth arrowleft "
     "arrowup arrowright arrowdown degree plusminus second greaterequal multiply proportional partialdiff "
     "bullet divide notequal equivalence approxequal ellipsis arrowvertex arrowhorizex carriagereturn aleph "
     "Ifraktur Rfraktur weierstrass circlemultiply circleplus emptyset intersection union propersuperset "
     "reflexsuperset notsubset propersubset reflexsubset element notelement angle gradient registerserif "
     "copyrightserif trademarkserif product radical dotmath logicalnot logicaland logicalor arrowdblboth "
     "arrowdblleft arrowdblup arrowdblright arrowdbldown lozenge angleleft registersans copyrightsans "
     "trademarksans summation parenlefttp parenleftex parenleftbt bracketlefttp bracketleftex bracketleftbt "
     "bracelefttp braceleftmid braceleftbt braceex"},
    {241,
     "angleright integral integraltp integralex integralbt parenrighttp parenrightex parenrightbt "
     "bracketrighttp bracketrightex bracketrightbt bracerighttp bracerightmid bracerightbt"},
};
// A new row begins after each gap: the fourteen names of the second one fill 128 to 141, and 142
// to 160 stay without a name.
constexpr Reihe ZAPFDINGBATS[] = {
    {32,
     "space a1 a2 a202 a3 a4 a5 a119 a118 a117 a11 a12 a13 a14 a15 a16 a105 a17 a18 a19 a20 a21 a22 a23 a24 "
     "a25 a26 a27 a28 a6 a7 a8 a9 a10 a29 a30 a31 a32 a33 a34 a35 a36 a37 a38 a39 a40 a41 a42 a43 a44 a45 a46 "
     "a47 a48 a49 a50 a51 a52 a53 a54 a55 a56 a57 a58 a59 a60 a61 a62 a63 a64 a65 a66 a67 a68 a69 a70 a71 a72 "
     "a73 a74 a203 a75 a204 a76 a77 a78 a79 a81 a82 a83 a84 a97 a98 a99 a100"},
    {128, "a89 a90 a93 a94 a91 a92 a205 a85 a206 a86 a87 a88 a95 a96"},
    {161,
     "a101 a102 a103 a104 a106 a107 a108 a112 a111 a110 a109 a120 a121 a122 a123 a124 a125 a126 a127 a128 "
     "a129 a130 a131 a132 a133 a134 a135 a136 a137 a138 a139 a140 a141 a142 a143 a144 a145 a146 a147 a148 "
     "a149 a150 a151 a152 a153 a154 a155 a156 a157 a158 a159 a160 a161 a163 a164 a196 a165 a192 a166 a167 "
     "a168 a169 a170 a171 a172 a173 a162 a174 a175 a176 a177 a178 a179 a193 a180 a199 a181 a200 a182"},
    {241, "a201 a183 a184 a197 a185 a194 a198 a186 a195 a187 a188 a189 a190 a191"},
};

// Glyphs go by name where the font tells one, else by letter.
struct Kodierung {
  // A name that is not empty hides the letter of the same code. A code with neither, an empty name
  // and the letter 0, means nothing.
  std::array<std::string, 256> namen{};
  std::array<char32_t, 256> zeichen{};
  bool symbole = false;
  std::string basis{};  // as the file names it, if it does
};

// Fonts do not share these names: newer ones call "afii10017" "uni0410". 0: no such name.
char32_t buchstabeNamens(std::string_view name) {
  // The letters stand in the order of the afii numbers, so the place in the row is the number less
  // its start: "afii10066" is 10066 - 10065 = 1, the second small letter, "б". Inserting a letter
  // would shift the rest.
  constexpr std::u32string_view gross = U"АБВГДЕЁЖЗИЙКЛМНОПРСТУФХЦЧШЩЪЫЬЭЮЯҐЂЃЄЅІЇЈЉЊЋЌЎ";
  constexpr std::u32string_view klein = U"абвгдеёжзийклмнопрстуфхцчшщъыьэюяґђѓєѕіїјљњћќў";
  constexpr size_t abGross = 10017, abKlein = 10065;
  const bool kyrillisch = name.starts_with("afii");
  size_t zahl = 0;
  if (!kyrillisch && !name.starts_with("uni")) return name == "space" ? U' ' : name == "hyphen" ? U'-' : 0;
  const char* ende = name.data() + name.size();
  // The number has to reach the end of the name, so "uni0410.alt" is refused. afii numbers are
  // decimal, uni numbers hexadecimal.
  if (std::from_chars(name.data() + (kyrillisch ? 4 : 3), ende, zahl, kyrillisch ? 10 : 16).ptr != ende) return 0;
  // Exactly four digits: a longer name such as "uni04100411" stands for several characters.
  if (!kyrillisch) return name.size() == 7 ? char32_t(zahl) : 0;
  if (zahl >= abKlein) return zahl - abKlein < klein.size() ? klein[zahl - abKlein] : 0;
  // The capitals end at 10062; 10063 and 10064 lie between the two rows and give 0.
  return zahl >= abGross && zahl - abGross < gross.size() ? gross[zahl - abGross] : 0;
}

void reihenLesen(std::span<const Reihe> reihen, Kodierung& k) {
  for (const Reihe& r : reihen) {
    std::istringstream namen(r.namen);
    // The read that finds no more names still refers to the next entry, so a row must end at 254
    // at the latest, as the last ones of both tables do.
    for (size_t c = size_t(r.ab); namen >> k.namen[c];) ++c;
  }
}

std::optional<Kodierung> kodierungVon(const PdfObjekte& roh, const PdfWert& schrift) {
  constexpr int symbole = 4;
  const PdfWert kodierung = roh.wert(schrift, "/Encoding"), name = roh.wert(schrift, "/BaseFont");
  Kodierung k;
  // The encoding is either a name itself or a dictionary that may name its base; with neither,
  // this stays empty, which passt and kodierungSetzen ask about later.
  k.basis = (kodierung.istDict() ? roh.wert(kodierung, "/BaseEncoding") : kodierung).name();
  if (name.istName("/Symbol") || name.istName("/SymbolMT")) {
    reihenLesen(SYMBOL, k);
    k.symbole = true;
  } else if (name.istName("/ZapfDingbats")) {
    reihenLesen(ZAPFDINGBATS, k);
    k.symbole = true;
  } else {
    // A symbolic font without an encoding has its meaning inside its own data, which are not
    // there. Nothing is returned, and the caller leaves the font alone.
    if (kodierung.istNull() && (roh.wert(roh.dict(schrift["/FontDescriptor"]), "/Flags").ganz(0) & symbole)) return {};
    const bool windows = k.basis == "/WinAnsiEncoding" || roh.wert(schrift, "/Subtype").istName("/TrueType");
    const char* satz = k.basis == "/MacRomanEncoding" ? "macintosh"
                       : windows                      ? "windows-1252"
                                                      : "Adobe-Standard-Encoding";
    // Codes below the blank keep 0, as do those that do not turn into exactly one character. Only
    // the differences below can still give them a meaning.
    for (size_t c = ' '; c < 256; ++c)
      if (const std::u32string text = zuUtf32(textAusBytes(std::string(1, char(c)), satz)); text.size() == 1)
        k.zeichen[c] = text[0];
  }
  // A number sets the place and the names after it take one code each: [65 /A /B 97 /a] names 65,
  // 66 and 97. Names past 255 are dropped; a negative number turns into a huge one and is caught
  // by the same test.
  size_t hier = 0;
  const PdfWert unterschiede = roh.array(kodierung["/Differences"]);
  for (const PdfWert& w : unterschiede.liste()) {
    if (const auto zahl = w.ganz())
      hier = size_t(*zahl);
    else if (w.istName() && hier < 256)
      k.namen[hier++] = w.name().substr(1);
  }
  return k;
}

// The codes that the file's visible text uses, by font object.
std::map<int, Codes> benutzteCodes(const PdfObjekte& roh) {
  InhaltSchriften schriften;
  std::map<const InhaltSchrift*, Codes> benutzt;
  // A lambda cannot call itself by name, so it gets itself as an argument to go down into nested
  // content.
  const auto lesen = [&](const auto& selbst, const Inhaltsstrom& strom) -> void {
    constexpr int unsichtbar = 3;
    for (const Malobjekt& o : strom.objekte) {
      if (o.kinder) selbst(selbst, *o.kinder);
      if (!o.schrift || o.schrift->cid) continue;
      // The entry is made before the test for invisible text. A font used only invisibly thus has
      // an empty set and nothing to check, while a font not met at all has no entry and is tested
      // with all letters.
      Codes& codes = benutzt[o.schrift.get()];
      if (o.textstand.modus == unsichtbar) continue;
      for (const Glyphe& g : o.glyphen) codes.set(static_cast<unsigned char>(g.code[0]));
    }
  };
  for (const PdfSeite& seite : roh.seiten()) lesen(lesen, *seiteninhaltLesen(roh, seite.dict, schriften));
  // The fonts were gathered by pointer; the caller knows them by object number.
  std::map<int, Codes> aus;
  for (const auto& [nummer, schrift] : schriften.gelesen)
    if (const auto da = benutzt.find(schrift.get()); da != benutzt.end()) aus[nummer] = da->second;
  return aus;
}

// What a font has to offer when no page text shows its use: A to Z and, 32 codes higher, a to z.
Codes buchstaben() {
  Codes aus;
  for (size_t c = 'A'; c <= 'Z'; ++c) aus.set(c).set(c + 'a' - 'A');
  return aus;
}

bool eingebettet(const PdfObjekte& roh, const PdfWert& schrift) {
  const PdfWert angaben = roh.dict(schrift["/FontDescriptor"]);
  return angaben.hat("/FontFile") || angaben.hat("/FontFile2") || angaben.hat("/FontFile3");
}

// ---------------------------------------------------------------- the font that takes its place

struct Ersatz {
  // Not owned, and null when the system has nothing that fits; the caller has to ask.
  const Systemschrift* schrift = nullptr;
  bool fett = false, kursiv = false;
};
Ersatz ersatzFuer(const std::string& name, bool symbole) {
  constexpr int symbolsatz = 2;
  // The namespace is needed because the new variable already hides the function of the same name.
  const std::string klein = ostrel::klein(name);
  const auto hat = [&](const char* teil) { return klein.find(teil) != std::string::npos; };
  Ersatz e{.fett = hat("bold"), .kursiv = hat("italic") || hat("oblique")};
  // "Arial,BoldItalic" asks for the face "Arial" with weight 700 and italics.
  e.schrift = systemschriftFuer({.face = name.substr(0, name.find_first_of("-,")),
                                 .weight = e.fett ? 700 : 400,
                                 .italic = e.kursiv,
                                 .charset = symbole ? symbolsatz : 0});
  return e;
}

// Reads a system font through HarfBuzz and writes the parts that go into the PDF. It holds only a
// view of the file's bytes, so the Systemschrift has to outlive it.
class Leihschrift {
 public:
  explicit Leihschrift(const Systemschrift& s) : _datei(s.datei) {
    hb_blob_t* blob = hb_blob_create(reinterpret_cast<const char*>(_datei.data()), unsigned(_datei.size()),
                                     HB_MEMORY_MODE_READONLY, nullptr, nullptr);
    hb_face_t* gesicht = hb_face_create(blob, 0);
    // HarfBuzz counts references: the face keeps the blob, and the font keeps the face. Letting go
    // of both here leaves them alive until _schrift is destroyed.
    hb_blob_destroy(blob);
    _schrift.reset(hb_font_create(gesicht));
    _einheiten = hb_face_get_upem(gesicht);
    hb_face_destroy(gesicht);
  }

  // "OTTO" opens OpenType files with CFF outlines. The answer decides the key and form of the
  // data, the font's subtype and how its encoding is written, and these have to agree.
  bool umrisseAlsCff() const { return _datei.size() > 4 && std::equal(_datei.begin(), _datei.begin() + 4, "OTTO"); }

  std::optional<hb_codepoint_t> glyphe(const Kodierung& k, size_t code) const {
    hb_codepoint_t g = 0;
    const std::string& name = k.namen[code];
    if (!name.empty() && hb_font_get_glyph_from_name(_schrift.get(), name.data(), int(name.size()), &g)) return g;
    // Reached when the font does not know the name: "afii10017" may be "uni0410" there, and is
    // then found by its letter. A code with a name does not fall back to the letter of the base
    // encoding, since the name has replaced that meaning.
    const char32_t zeichen = name.empty() ? k.zeichen[code] : buchstabeNamens(name);
    return zeichen && hb_font_get_nominal_glyph(_schrift.get(), zeichen, &g) ? std::optional(g) : std::nullopt;
  }
  double breite(hb_codepoint_t g) const { return tausendstel(hb_font_get_glyph_h_advance(_schrift.get(), g)); }
  std::string name(hb_codepoint_t g) const {
    // Stays empty when the font tells no name, which passt takes as a reason to refuse.
    char text[128] = "";
    hb_font_get_glyph_name(_schrift.get(), g, text, sizeof text);
    return text;
  }

  PdfWert angaben(const PdfWert& name, int datei, bool symbole, const Ersatz& stil) const {
    hb_font_extents_t masse{};
    hb_font_get_h_extents(_schrift.get(), &masse);
    // PDF measures in thousandths of the font size: an ascender of 1854 at 2048 units is 905.27
    // and is written as 905.
    const auto oben = int64_t(tausendstel(masse.ascender)), unten = int64_t(tausendstel(masse.descender));
    constexpr int mitSymbolen = 4, ohneSymbole = 32, schraeg = 64;
    // `datei` is the number of an object that holds the data from daten(). Of the flags 4 and 32
    // exactly one is set, as PDF demands; italics add 64, so that slanted text fonts have 96.
    return PdfWert::dict({{"/Type", PdfWert::name("/FontDescriptor")},
                          {"/FontName", name},
                          {"/Flags", (symbole ? mitSymbolen : ohneSymbole) | (stil.kursiv ? schraeg : 0)},
                          {"/FontBBox", PdfWert::liste({-200, unten, 1200, oben})},
                          {"/ItalicAngle", stil.kursiv ? -12 : 0},
                          {"/Ascent", oben},
                          {"/Descent", unten},
                          {"/CapHeight", 716},
                          {"/StemV", stil.fett ? 140 : 80},
                          {umrisseAlsCff() ? "/FontFile3" : "/FontFile2", PdfWert::verweis(datei)}});
  }

  PdfWert daten() const {
    PdfWert dict = PdfWert::dict({{"/Filter", PdfWert::name("/FlateDecode")}});
    if (!umrisseAlsCff()) {
      // The length before compression, which PDF requires for TrueType data.
      dict.setzen("/Length1", int64_t(_datei.size()));
      return PdfWert::strom(std::move(dict),
                            Bytes(flateSchreiben({reinterpret_cast<const char*>(_datei.data()), _datei.size()})));
    }
    dict.setzen("/Subtype", PdfWert::name("/Type1C"));
    // Type1C means the bare CFF table, without the OpenType file around it. The bytes belong to
    // this blob, which has to live until they are compressed.
    const std::unique_ptr<hb_blob_t, decltype(&hb_blob_destroy)> cff(
        hb_face_reference_table(hb_font_get_face(_schrift.get()), HB_TAG('C', 'F', 'F', ' ')), hb_blob_destroy);
    unsigned laenge = 0;
    const char* text = hb_blob_get_data(cff.get(), &laenge);
    return PdfWert::strom(std::move(dict), Bytes(flateSchreiben({text, laenge})));
  }

 private:
  double tausendstel(int wert) const { return _einheiten ? wert * 1000.0 / _einheiten : wert; }

  const std::span<const uint8_t> _datei;
  std::unique_ptr<hb_font_t, decltype(&hb_font_destroy)> _schrift{nullptr, hb_font_destroy};
  unsigned _einheiten = 1000;
};

// Tabs and line ends in texts show nothing: a font that has to have all their signs gets blanks for them.
std::vector<size_t> leerzeichenVorgeben(Kodierung& k, const Codes& codes) {
  std::vector<size_t> aus;
  // From the lowest code to the highest: leerzeichenEintragen takes the first one for the
  // smallest.
  for (const size_t c : {'\t', '\n', '\r'})
    if (codes[c] && k.namen[c].empty() && k.zeichen[c] == 0) {
      k.namen[c] = "space";
      aus.push_back(c);
    }
  return aus;
}

// Whether the text stays where the file puts it: every glyph is there, and as wide as the file says.
bool passt(const PdfObjekte& roh, const PdfWert& schrift, const Kodierung& k, const Leihschrift& leihe,
           const Codes& codes, const std::vector<size_t>& leere) {
  const std::string name = roh.wert(schrift, "/BaseFont").name();
  const PdfWert breiten = roh.array(schrift["/Widths"]);
  const int64_t erster = roh.wert(schrift, "/FirstChar").ganz(0);
  const double sonst = roh.wert(roh.dict(schrift["/FontDescriptor"]), "/MissingWidth").zahl(0);
  for (size_t c = 0; c < 256; ++c) {
    if (!codes[c]) continue;
    const std::optional<hb_codepoint_t> g = leihe.glyphe(k, c);
    if (!g || (leihe.umrisseAlsCff() && leihe.name(*g).empty())) return false;  // codes go by these names
    // Without a base encoding, kodierungSetzen will write WinAnsi for TrueType data. A code that
    // has its letter only from another default would change: 39 is a curly quote in Adobe's
    // standard encoding and a straight one in WinAnsi.
    if (!leihe.umrisseAlsCff() && k.basis.empty() && k.namen[c].empty() && k.zeichen[c] != winAnsiUnicode(uint8_t(c)))
      return false;
    if (breiten.istNull()) {  // one of the standard fonts, whose widths everybody knows
      // Only ASCII characters that stand for themselves are measured here; for other codes the
      // glyph alone is enough.
      const bool buchstabe = c < 127 && k.namen[c].empty() && k.zeichen[c] == c;
      if (buchstabe && std::fabs(standardbreite(name, unsigned(c)) - leihe.breite(*g)) > 1) return false;
      continue;
    }
    // Their glyph was asked for above, but the width that the file gives to such a sign is no
    // reason to refuse the font.
    if (std::ranges::count(leere, c) > 0) continue;
    // With a first code of 32, code 65 has place 33. The number is signed so that codes before the
    // first one come out negative and get the missing width.
    const auto ort = int64_t(c) - erster;
    const bool dabei = ort >= 0 && ort < int64_t(breiten.size());
    const double breite = dabei ? roh.zahl(breiten[size_t(ort)]).value_or(0) : sonst;
    // One thousandth of the font size is allowed for rounding: 556 against 556.15 passes, 556
    // against 600 does not.
    if (std::fabs(breite - leihe.breite(*g)) > 1) return false;
  }
  return true;
}

void breitenSetzen(PdfWert& schrift, const Kodierung& k, const Leihschrift& leihe) {
  size_t erster = 0;  // some fonts have letters below the blank
  while (erster < ' ' && !leihe.glyphe(k, erster)) ++erster;
  std::vector<PdfWert> breiten;
  // The list has to have one entry for each code from the first to 255: 224 of them when it begins
  // at 32. Codes without a glyph get the width of glyph 0.
  for (size_t c = erster; c < 256; ++c) breiten.push_back(leihe.breite(leihe.glyphe(k, c).value_or(0)));
  schrift.setzen("/FirstChar", int(erster));
  schrift.setzen("/LastChar", 255);
  schrift.setzen("/Widths", PdfWert::liste(std::move(breiten)));
}

// The same for fonts that say how wide their letters are, which rarely begin so low.
void leerzeichenEintragen(const PdfObjekte& roh, PdfWert& schrift, const std::vector<size_t>& leere, double breite) {
  PdfWert kodierung = roh.wert(schrift, "/Encoding");
  // A bare name has no room for differences, so it becomes the base of a new dictionary.
  if (!kodierung.istDict())
    kodierung = PdfWert::dict({{"/Type", PdfWert::name("/Encoding")}, {"/BaseEncoding", std::move(kodierung)}});
  std::vector<PdfWert> unterschiede = roh.array(kodierung["/Differences"]).liste(), breiten;
  // Each blank brings its own number, so it does not matter where the list before it ended.
  for (const size_t c : leere) unterschiede.insert(unterschiede.end(), {int64_t(c), PdfWert::name("/space")});
  kodierung.setzen("/Differences", PdfWert::liste(std::move(unterschiede)));
  schrift.setzen("/Encoding", std::move(kodierung));
  const int64_t erster = roh.wert(schrift, "/FirstChar").ganz(0);
  // With a first code of 32 and blanks at 9 and 13, this makes 23 entries for 9 to 31, all 0 but
  // those two, and the first code becomes 32 - 23 = 9.
  for (int64_t c = std::min(erster, int64_t(leere.front())); c < erster; ++c)
    breiten.push_back(std::ranges::count(leere, size_t(c)) > 0 ? breite : 0.0);
  // The list already begins low enough, as after breitenSetzen, which starts at the lowest code
  // with a glyph.
  if (breiten.empty()) return;
  schrift.setzen("/FirstChar", erster - int64_t(breiten.size()));
  std::ranges::copy(roh.array(schrift["/Widths"]).liste(), std::back_inserter(breiten));
  schrift.setzen("/Widths", PdfWert::liste(std::move(breiten)));
}

// What the codes mean must not depend on the encoding that the data happen to have.
void kodierungSetzen(const PdfObjekte& roh, PdfWert& schrift, const Kodierung& k, const Leihschrift& leihe) {
  PdfWert kodierung = roh.wert(schrift, "/Encoding");
  // An encoding given by name already settles what the codes mean.
  if (kodierung.istName() && !k.symbole) return;
  if (!leihe.umrisseAlsCff()) {
    const PdfWert windows = PdfWert::name("/WinAnsiEncoding");
    if (kodierung.istDict() && k.basis.empty()) kodierung.setzen("/BaseEncoding", windows);
    return schrift.setzen("/Encoding", kodierung.istDict() ? std::move(kodierung) : windows);
  }
  std::vector<PdfWert> namen;
  // No code has this value, so the first glyph writes its number. After that a number is needed
  // only behind a gap: glyphs at 65, 66 and 68 give [65 /A /B 68 /D].
  size_t naechster = 256;
  for (size_t c = 0; c < 256; ++c) {
    const std::optional<hb_codepoint_t> g = leihe.glyphe(k, c);
    if (!g) continue;
    if (c != naechster) namen.push_back(int64_t(c));
    namen.push_back(PdfWert::name('/' + leihe.name(*g)));
    naechster = c + 1;
  }
  schrift.setzen("/Encoding", PdfWert::dict({{"/Type", PdfWert::name("/Encoding")},
                                             {"/Differences", PdfWert::liste(std::move(namen))}}));
}

// Fonts may stand in the very lists that name them: here each becomes an object.
PdfWert mitSchriftobjekten(PdfRoh& roh, PdfWert liste, int tiefe = 0) {
  constexpr int tiefste = 10;
  // Goes through a copy, because the loop changes the dictionary itself.
  for (const auto& [name, eintrag] : std::vector(liste.eintraege())) {
    if (!eintrag.istDict() || tiefe > tiefste) continue;
    // The inner entries come first, so that a font is stored with its own fonts already made into
    // objects.
    PdfWert neu = mitSchriftobjekten(roh, eintrag, tiefe + 1);
    if (neu.hat("/BaseFont")) neu = PdfWert::verweis(roh.neu(std::move(neu)));
    liste.setzen(name, std::move(neu));
  }
  return liste;
}

}  // namespace

std::set<std::string> schriftenEinbetten(PdfRoh& roh, const std::function<bool(const std::string&)>& welche) {
  std::set<std::string> aus;
  // This has to come before the codes are gathered, which go by object number. The search is
  // repeated below to find the objects made here.
  for (const int n : roh.mitSchluessel("/BaseFont")) roh.setzen(n, mitSchriftobjekten(roh, roh.objekt(n)));
  const std::map<int, Codes> benutzt = benutzteCodes(roh);
  // Object numbers of the embedded data, by the address of the file's bytes: a file that serves
  // several fonts is written once.
  std::map<const uint8_t*, int> dateien;
  for (const int n : roh.mitSchluessel("/BaseFont")) {
    PdfWert schrift = roh.objekt(n);
    const PdfWert name = roh.wert(schrift, "/BaseFont"), art = roh.wert(schrift, "/Subtype");
    if (!name.istName() || !(art.istName("/Type1") || art.istName("/TrueType")) || eingebettet(roh, schrift)) continue;
    // Without a filter every font is tried. The filter gets the name without its slash, in the
    // form that is returned.
    if (welche && !welche(name.name().substr(1))) continue;
    std::optional<Kodierung> k = kodierungVon(roh, schrift);
    if (!k) continue;
    const Ersatz ersatz = ersatzFuer(name.name().substr(1), k->symbole);
    if (!ersatz.schrift || ersatz.schrift->sammlung) continue;
    const Leihschrift leihe(*ersatz.schrift);
    const auto codes = benutzt.find(n);  // patterns are not looked into: there it may be any
    const Codes gebraucht = codes == benutzt.end() ? buchstaben() : codes->second;
    // Changes the encoding in place, so it has to run before passt, which would otherwise miss
    // glyphs for tabs and line ends.
    const std::vector<size_t> leere = leerzeichenVorgeben(*k, gebraucht);
    if (!passt(roh, schrift, *k, leihe, gebraucht, leere)) continue;
    const auto [datei, neu] = dateien.try_emplace(ersatz.schrift->datei.data(), 0);
    // Written only after passt has agreed, so a refused font leaves no unused data in the file.
    if (neu) datei->second = roh.neu(leihe.daten());
    PdfWert angaben = leihe.angaben(name, datei->second, k->symbole, ersatz);
    // The new descriptor replaces the old one. Codes outside the widths have to keep the width
    // that passt compared.
    angaben.setzen("/MissingWidth", roh.wert(roh.dict(schrift["/FontDescriptor"]), "/MissingWidth"));
    if (roh.array(schrift["/Widths"]).istNull()) breitenSetzen(schrift, *k, leihe);
    // The blanks are entered after this and after the widths: they extend the encoding written
    // here, and need the first code to be known.
    kodierungSetzen(roh, schrift, *k, leihe);
    if (!leere.empty())
      leerzeichenEintragen(roh, schrift, leere, leihe.breite(leihe.glyphe(*k, leere.front()).value_or(0)));
    // Follows the borrowed data, not the old entry: a Type 1 font that gets a TrueType file
    // becomes a TrueType font.
    schrift.setzen("/Subtype", PdfWert::name(leihe.umrisseAlsCff() ? "/Type1" : "/TrueType"));
    schrift.setzen("/FontDescriptor", PdfWert::verweis(roh.neu(std::move(angaben))));
    roh.setzen(n, std::move(schrift));
    aus.insert(name.name().substr(1));
  }
  return aus;
}

}  // namespace ostrel
