/*
 * Picks a font that can show a text and returns it as a Setzschrift, whose function sets lines of
 * page objects with their width. The old font is tested by drawing its characters and by reading
 * them back from a scratch page; if it fails, ersatz tries a system file, then the standard fonts,
 * and fontconfig tells which installed families cover the rest. Schriftwahl owns the loaded fonts,
 * and the functions it returns point into it, so it must outlive them. laufSetzen and linienDazu
 * then build the finished line from such a font.
 */
#include "data/seiteninhalt/schriften/schriftwahl.h"

#include <fontconfig/fontconfig.h>

#include <algorithm>
#include <cmath>
#include <set>

#include "data/seiteninhalt/schriften/codetafel.h"
#include "data/seiteninhalt/text/textzeilen.h"
#include "grund/akzente.h"
#include "grund/datei.h"
#include "grund/text.h"

namespace ostrel {

namespace {

constexpr double LEERZEICHEN = 0.278;  // of the font size

// The outline that a font has for a character; empty for none. Composite fonts have one for missing characters too.
std::vector<float> umriss(FPDF_FONT schrift, char32_t zeichen) {
  // All outlines are taken at the same size, so that equal shapes give equal vectors and can serve
  // as keys.
  const FPDF_GLYPHPATH pfad = FPDFFont_GetGlyphPath(schrift, zeichen, 100);
  std::vector<float> punkte;
  // Without a path the count is zero and the result stays empty.
  for (int i = 0, n = pfad ? FPDFGlyphPath_CountGlyphSegments(pfad) : 0; i < n; ++i) {
    float x = 0, y = 0;
    FPDFPathSegment_GetPoint(FPDFGlyphPath_GetGlyphPathSegment(pfad, size_t(i)), &x, &y);
    punkte.insert(punkte.end(), {x, y});
  }
  return punkte;
}

// Whether the ink at half the height lies left of the middle, as that of "(" does. Nothing for a blank.
std::optional<bool> halbhochLinks(const std::vector<float>& umriss) {
  // Even indices hold x and odd ones y, so the start index selects the axis.
  const auto grenzen = [&](size_t achse) {
    std::pair<float, float> aus{1e9F, -1e9F};
    for (size_t i = achse; i < umriss.size(); i += 2)
      aus = {std::min(aus.first, umriss[i]), std::max(aus.second, umriss[i])};
    return aus;
  };
  const auto [links, rechts] = grenzen(0);
  const auto [unten, oben] = grenzen(1);
  const float halb = (unten + oben) / 2;
  float summe = 0;
  int schnitte = 0;
  for (size_t i = 0; i + 3 < umriss.size(); i += 2) {
    const float y = umriss[i + 1], danach = umriss[i + 3];
    // Both ends on the same side of the middle height means no crossing. This also keeps the
    // division below from meeting two equal heights.
    if ((y < halb) == (danach < halb)) continue;
    // Interpolates x where the segment meets the middle height: from (10, 0) to (20, 100) with a
    // middle of 50 it is 10 + 10 * 50 / 100 = 15. Control points of curves are joined by straight
    // lines, which is enough to tell left from right.
    summe += umriss[i] + (umriss[i + 2] - umriss[i]) * (halb - y) / (danach - y);
    ++schnitte;
  }
  if (schnitte == 0) return {};
  return summe / float(schnitte) < (links + rechts) / 2;
}

// A blank of any width: every font will do.
bool ohneBild(char32_t c) { return getrimmt(zeichenUtf8(c)).empty(); }

double breite(FPDF_FONT schrift, char32_t zeichen, double groesse) {
  float b = 0;
  FPDFFont_GetGlyphWidth(schrift, zeichen, float(groesse), &b);
  return b;
}

// What the font draws for characters that it lacks, often a box: several rare characters look the same then.
std::set<std::vector<float>> fehlendeUmrisse(FPDF_FONT schrift) {
  std::map<std::vector<float>, int> umrisse;
  for (const char32_t c : std::u32string_view(U"§¶±¬µ¿ÐÞ¤¦¥‡†ƒ‰")) ++umrisse[umriss(schrift, c)];
  // U+FFFE is no character, so what the font draws for it is its picture for missing ones.
  std::set<std::vector<float>> aus{umriss(schrift, 0xFFFE)};
  for (const auto& [u, anzahl] : umrisse)
    if (anzahl > 2) aus.insert(u);
  return aus;
}

// Subset fonts number their letters as they come: under the code of a character that they lack can stand another one.
bool sagtSie(FPDF_FONT schrift, const std::u32string& zeichen) {
  constexpr float GROESSE = 10;
  const DokumentGriff probe(FPDF_CreateNewDocument());
  const SeitenGriff blatt(FPDFPage_New(probe.get(), 0, 1000, 1000));
  FS_MATRIX ort{1, 0, 0, 1, 0, 0};
  for (const char32_t c : zeichen) {
    ObjektGriff objekt(FPDFPageObj_CreateTextObj(probe.get(), schrift, GROESSE));
    if (!objekt || !FPDFText_SetText(objekt.get(), zuUtf16(zeichenUtf8(c)).c_str())) return false;
    // The offset adds up to 30, 60, 90 and so on, which keeps the objects from being read as one
    // word.
    ort.f += 3 * GROESSE;  // a line for each
    FPDFPageObj_TransformF(objekt.get(), &ort);
    // The page takes ownership here, hence release().
    FPDFPage_InsertObject(blatt.get(), objekt.release());
  }
  const Objekttexte texte(blatt.get());
  for (size_t i = 0; i < zeichen.size(); ++i) {
    // Objects are fetched by the index at which they went in, so the loop above must insert
    // exactly one for each character.
    const std::u32string da = textzeichen(zuUtf32(getrimmt(texte.von(FPDFPage_GetObject(blatt.get(), int(i))))));
    if (da.empty() || da == textzeichen({zeichen[i]})) continue;
    // Letters with accents may be told in two parts; a glyph for other letters is another one.
    const std::u16string teile = zeichen[i] <= 0xFFFF ? zerlegt(char16_t(zeichen[i])) : std::u16string();
    // Accepts a decomposed reading if it has the same length and the same base letter, as e plus
    // accent for é. Beyond 16 bits there are no parts, so a differing reading is refused.
    if (da.size() != teile.size() || da[0] != teile[0]) return false;
  }
  return true;
}

// Moves the part to the current end of the line before the width grows; the other order would
// leave a gap as wide as the part itself. dy raises or lowers only the objects.
void anhaengen(Schrift::Zeile& zeile, Schrift::Zeile teil, double dy = 0) {
  transformieren(teil.objekte, {1, 0, 0, 1, float(zeile.breite), float(dy)});
  std::ranges::move(teil.objekte, std::back_inserter(zeile.objekte));
  zeile.breite += teil.breite;
}

// The width is the sum of the single character widths. It is counted even when no object could be
// made, so later parts keep their place.
Schrift::Zeile wortIn(FPDF_DOCUMENT dokument, FPDF_FONT schrift, const std::string& text, double groesse) {
  Schrift::Zeile zeile;
  ObjektGriff objekt(FPDFPageObj_CreateTextObj(dokument, schrift, float(groesse)));
  if (!text.empty() && objekt && FPDFText_SetText(objekt.get(), zuUtf16(text).c_str()))
    zeile.objekte.push_back(std::move(objekt));
  for (const char32_t c : zuUtf32(text)) zeile.breite += breite(schrift, c, groesse);
  return zeile;
}

// A font with a usable blank sets the text in one object. Otherwise every word becomes an object
// and the gaps are just distance.
Schrift::Zeile zeileIn(FPDF_DOCUMENT dokument, FPDF_FONT schrift, std::string_view text, double groesse) {
  if (hatLeerzeichen(schrift)) return wortIn(dokument, schrift, std::string(text), groesse);
  Schrift::Zeile zeile;
  for (const std::string& wort : geteilt(text, " ")) {
    anhaengen(zeile, wortIn(dokument, schrift, wort, groesse));
    zeile.breite += LEERZEICHEN * groesse;
  }
  // The loop adds a gap after the last word too; this takes it back.
  zeile.breite -= LEERZEICHEN * groesse;
  return zeile;
}

// Schrift measures what is drawn: blanks at the ends do not count there.
Schrift::Zeile zeileMitLeerraum(Schrift& schrift, std::string_view text, const TextFormat& format, double groesse) {
  const std::string ohne = ohneLeerraumAmEnde(text);
  Schrift::Zeile zeile = schrift.zeile(ohne, format, groesse);
  if (ohne.size() == text.size()) return zeile;
  // Two blanks cut off at size 10 widen the line by 2 * 0.278 * 10 = 5.56.
  zeile.breite += double(text.size() - ohne.size()) * LEERZEICHEN * groesse;
  if (!ohne.empty()) zeile.objekte = schrift.zeile(text, format, groesse).objekte;  // they tell where the word ends
  return zeile;
}

TextFormat formatVon(const SchriftStil& stil) {
  return {.schrift = stil.art == SchriftStil::Art::serif  ? TextSchrift::times
                     : stil.art == SchriftStil::Art::mono ? TextSchrift::courier
                                                          : TextSchrift::helvetica,
          .fett = stil.fett,
          .kursiv = stil.kursiv};
}

// The families that the system shows such a text with: one that has all of it, else as many as it takes.
std::string familieFuer(std::string_view text, const SchriftStil& stil) {
  // Blanks stay out of the set, or a font could be turned down for lacking one.
  FcCharSet* zeichen = FcCharSetCreate();
  for (const char32_t c : zuUtf32(text))
    if (!ohneBild(c)) FcCharSetAddChar(zeichen, c);
  FcPattern* wunsch = FcPatternBuild(
      nullptr, FC_FAMILY, FcTypeString, std::string(familie(formatVon(stil).schrift)).c_str(), FC_CHARSET,
      FcTypeCharSet, zeichen, FC_WEIGHT, FcTypeInteger, stil.fett ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR, nullptr);
  FcConfigSubstitute(nullptr, wunsch, FcMatchPattern);
  FcDefaultSubstitute(wunsch);
  FcResult ergebnis;
  FcFontSet* liste = FcFontSort(nullptr, wunsch, FcFalse, nullptr, &ergebnis);
  // The character sets still belong to the list, so it may be destroyed only after the last loop.
  std::vector<std::pair<std::string, FcCharSet*>> familien;
  for (int i = 0; liste && i < liste->nfont; ++i) {
    FcPattern* f = liste->fonts[i];
    FcChar8 *name = nullptr, *format = nullptr;
    FcCharSet* hat = nullptr;
    if (FcPatternGetString(f, FC_FONTFORMAT, 0, &format) == FcResultMatch &&
        std::string_view(reinterpret_cast<char*>(format)) == "TrueType" &&
        FcPatternGetCharSet(f, FC_CHARSET, 0, &hat) == FcResultMatch &&
        FcPatternGetString(f, FC_FAMILY, 0, &name) == FcResultMatch)
      familien.emplace_back(reinterpret_cast<char*>(name), hat);
  }
  std::string aus;
  const auto ganz = std::ranges::find_if(familien, [&](const auto& f) { return FcCharSetIsSubset(zeichen, f.second); });
  if (ganz != familien.end()) {
    // The name must be copied before clear() invalidates the iterator. With the vector empty, the
    // loop below has nothing to do.
    aus = ganz->first;
    familien.clear();
  }
  // Takes families in fontconfig's order as long as they add something. With a, ж and 中 wanted, a
  // first font with a and ж leaves 中; a second with only ж is skipped, and a third with 中 is named
  // after the first.
  for (const auto& [name, hat] : familien) {
    if (FcCharSetIntersectCount(zeichen, hat) == 0) continue;
    aus += (aus.empty() ? "" : ", ") + name;
    FcCharSet* rest = FcCharSetSubtract(zeichen, hat);
    FcCharSetDestroy(std::exchange(zeichen, rest));
  }
  if (liste) FcFontSetDestroy(liste);
  FcPatternDestroy(wunsch);
  FcCharSetDestroy(zeichen);
  return aus;
}

// What all installed fonts have together.
const FcCharSet* alleZeichen() {
  // Built at the first call and kept until the process ends, as merging the sets of all fonts is
  // slow. Fonts installed later are not noticed.
  static const FcCharSet* const alle = [] {
    FcPattern* jede = FcPatternCreate();
    FcObjectSet* angaben = FcObjectSetBuild(FC_CHARSET, nullptr);
    FcFontSet* liste = FcFontList(nullptr, jede, angaben);
    FcCharSet* vereint = FcCharSetCreate();
    for (int i = 0; liste && i < liste->nfont; ++i) {
      FcCharSet* zeichen = nullptr;
      if (FcPatternGetCharSet(liste->fonts[i], FC_CHARSET, 0, &zeichen) == FcResultMatch)
        FcCharSetMerge(vereint, zeichen, nullptr);
    }
    if (liste) FcFontSetDestroy(liste);
    FcObjectSetDestroy(angaben);
    FcPatternDestroy(jede);
    return vereint;
  }();
  return alle;
}

}  // namespace

// Goes from cheap to costly: simple exclusions, then outlines and widths, and the scratch document
// of sagtSie only when everything is drawn. Each character is tested once, and a text of blanks
// alone passes with any font but null.
bool hatZeichen(FPDF_FONT schrift, std::string_view text) {
  if (!schrift) return false;
  std::u32string zeichen = zuUtf32(text);
  std::ranges::sort(zeichen);
  zeichen.erase(std::unique(zeichen.begin(), zeichen.end()), zeichen.end());
  std::erase_if(zeichen, ohneBild);
  if (zeichen.empty()) return true;
  // Looking at the largest character alone is enough only because of the sort above.
  if (nurAlsGlyphe(zeichen.back())) return false;  // they are sorted
  const std::set<std::vector<float>> fehlende = fehlendeUmrisse(schrift);
  const bool gezeichnet = std::ranges::all_of(zeichen, [&](char32_t c) {
    const std::vector<float> u = umriss(schrift, c);
    // An outline by itself proves nothing, since the font may draw its box for missing characters;
    // hence the comparison with those shapes.
    return !u.empty() && !fehlende.contains(u) && breite(schrift, c, 1) > 0;
  });
  return gezeichnet && sagtSie(schrift, zeichen);
}

// An opening bracket must have its ink on the left at half height, a closing one on the right.
// Other characters, and brackets without ink, do not count against the font.
bool maltKlammern(FPDF_FONT schrift, std::u32string_view text) {
  constexpr std::u32string_view AUF = U"([{<«‹", ZU = U")]}>»›";
  return std::ranges::all_of(text, [&](char32_t c) {
    const bool auf = AUF.find(c) != AUF.npos;
    const auto links = auf || ZU.find(c) != ZU.npos ? halbhochLinks(umriss(schrift, c)) : std::nullopt;
    return !links || *links == auf;
  });
}

std::string ohneSchrift(std::string_view text) {
  std::u32string aus;
  for (const char32_t c : zuUtf32(text))
    if (!ohneBild(c) && !FcCharSetHasChar(alleZeichen(), c) && aus.find(c) == std::u32string::npos) aus += c;
  return zuUtf8(aus);
}

bool hatLeerzeichen(FPDF_FONT schrift) {
  const double b = breite(schrift, ' ', 1);  // none, or that of a missing character
  // The width is a fraction of the font size, as it is measured at size 1. The empty outline rules
  // out fonts that draw a box for the blank.
  return b > 0.05 && b < 0.65 && umriss(schrift, ' ').empty();
}

Schriftwahl::Schriftwahl(FPDF_DOCUMENT dokument, std::u32string zeichen)
    : _dokument(dokument), _zeichen(std::move(zeichen)) {}

Schriftwahl::~Schriftwahl() = default;

Setzschrift Schriftwahl::standard(const SchriftStil& stil) {
  // Created at the first request and shared by all styles; the format passed with each line
  // selects the face.
  if (!_standard) _standard = std::make_unique<Schrift>(_dokument, std::nullopt, _zeichen);
  return {stil.standardschrift(), false,
          [schrift = _standard.get(), format = formatVon(stil)](std::string_view text, double groesse) {
            return zeileMitLeerraum(*schrift, text, format, groesse);
          }};
}

std::optional<Setzschrift> Schriftwahl::system(const SchriftStil& stil, std::string_view text) {
  return ausDatei(stil.systemschrift(), stil, text);
}

std::optional<Setzschrift> Schriftwahl::ausDatei(const std::optional<std::string>& pfad, const SchriftStil& stil,
                                                 std::string_view text) {
  if (!pfad) return {};
  // Each file is read once per path. The font is kept even when it lacks this text, as a later
  // text may need less.
  std::unique_ptr<Schrift>& schrift = _dateien[*pfad];
  if (!schrift) schrift = std::make_unique<Schrift>(_dokument, dateiLesen(*pfad), _zeichen);
  if (!schrift->reicht(text)) return {};
  return Setzschrift{
      stil.name + std::string(AUS_DEM_SYSTEM), false,
      [s = schrift.get()](std::string_view t, double groesse) { return zeileMitLeerraum(*s, t, {}, groesse); }};
}

// Never falls back: "times" with Cyrillic text gives nothing, because the standard fonts are
// accepted here only for what WinAnsi covers. Callers that want a substitute go on to ersatz.
std::optional<Setzschrift> Schriftwahl::genau(const std::string& schrift, const SchriftStil& stil,
                                              std::string_view text) {
  const SchriftStil ziel(zielSchriftName(schrift, stil));
  if (schrift == "eigene") return ausDatei(ziel.gleichBreite(), ziel, text);
  if (schrift != "helvetica" && schrift != "times" && schrift != "courier") return system(ziel, text);
  return winAnsiReicht(text) ? std::optional(standard(ziel)) : std::nullopt;
}

// The order matters: the system's own file first, then a standard font if WinAnsi suffices. After
// that the text is refused if even one character is in no installed font.
std::optional<Setzschrift> Schriftwahl::ersatz(const SchriftStil& stil, std::string_view text) {
  if (auto selbe = system(stil, text)) return selbe;
  if (winAnsiReicht(text)) return standard(stil);
  if (!ohneSchrift(text).empty()) return {};
  Setzschrift andere = standard(stil);
  // Only the name changes, so that messages tell the families fontconfig would use; the setting is
  // still done by the standard font.
  andere.name = familieFuer(text, stil) + std::string(AUS_DEM_SYSTEM);
  return andere;
}

std::optional<Setzschrift> Schriftwahl::fuerAenderung(FPDF_FONT alt, const TextAenderung& a) {
  const std::string text = a.neuText();
  const SchriftStil stil = schriftStil(alt);
  // What the change leaves open is taken from the old font's style. If neither genau nor ersatz
  // finds a font, the old one is tried below.
  if (a.schriftGeaendert()) {
    SchriftStil wunsch = stil;
    wunsch.fett = a.fett.value_or(stil.fett);
    wunsch.kursiv = a.kursiv.value_or(stil.kursiv);
    const std::string schrift = a.schrift.value_or("");
    if (auto gewaehlt = genau(schrift, wunsch, text)) return gewaehlt;
    if (auto aehnlich = ersatz(SchriftStil(zielSchriftName(schrift, wunsch)), text)) return aehnlich;
  }
  // PDFium knows fonts by their names when it writes: a standard font that has other codes than ours would mix with it.
  const bool standardschrift = FPDFFont_GetIsEmbedded(alt) == 0 && stil.name == stil.standardschrift();
  if (standardschrift || !hatZeichen(alt, text)) return ersatz(stil, text);
  // The function keeps the raw handles of document and font, so both must stay open while it is in
  // use.
  return Setzschrift{stil.name, true,
                     [d = _dokument, alt](std::string_view t, double groesse) { return zeileIn(d, alt, t, groesse); }};
}

// At size 10 a raised part is set at size 6 and lifted by 3.3, a lowered one dropped by 1.4. All
// parts follow each other on one line.
Schrift::Zeile laufSetzen(const Setzschrift& schrift, std::string_view mitMarken, double groesse) {
  constexpr double KLEIN = 0.6, HOCH = 0.33, TIEF = -0.14;  // of the font size
  Schrift::Zeile lauf;
  for (const TextTeil& teil : markenTeile(mitMarken)) {
    const bool normal = teil.lage == TextLage::normal;
    anhaengen(lauf, schrift.zeile(teil.text, normal ? groesse : KLEIN * groesse),
              normal ? 0 : groesse * (teil.lage == TextLage::hoch ? HOCH : TIEF));
  }
  return lauf;
}

void linienDazu(Schrift::Zeile& zeile, bool unterstrichen, bool durchgestrichen, double groesse, double massstab) {
  constexpr double UNTER = -0.12, DURCH = 0.28, STAERKE = 0.06, MINDESTENS = 0.4;
  // Keeps lines at least 0.4 thick after enlarging: size 4 at scale 1 would give 0.24 and gets
  // 0.4. A scale of zero or less is not divided by.
  const double staerke = std::max(STAERKE * groesse, massstab > 0 ? MINDESTENS / massstab : MINDESTENS);
  const auto linie = [&](double y) {
    // The bar is centred on y and runs from the start to the full width, so this must come after
    // all text has been appended.
    ObjektGriff balken(FPDFPageObj_CreateNewRect(0, float(y - staerke / 2), float(zeile.breite), float(staerke)));
    FPDFPath_SetDrawMode(balken.get(), FPDF_FILLMODE_WINDING, 0);
    zeile.objekte.push_back(std::move(balken));
  };
  if (zeile.breite <= 0) return;
  if (unterstrichen) linie(UNTER * groesse);
  if (durchgestrichen) linie(DURCH * groesse);
}

}  // namespace ostrel
