/*
 * Judges from a font's name, flags and weight what the font looks like, and finds a standard font
 * or an installed file that comes close. The constructor fills the fields in order, since the
 * family decides the TeX styles and the kind of letter; the lookups then work from these fields
 * alone. systemschrift searches a list of installed fonts that is read from fontconfig once per
 * process, so fonts installed later go unseen. gleichBreite tries that search first and then
 * repeats it with families that fontconfig ties to the name. Answers from fontconfig are kept per
 * thread and need no lock.
 */
#include "data/seiteninhalt/schriften/schrift_stil.h"

#include <fontconfig/fontconfig.h>

#include <algorithm>
#include <map>
#include <vector>

#include "data/seiteninhalt/seiten/flach.h"
#include "grund/datei.h"
#include "grund/text.h"

namespace ostrel {

namespace {

bool enthaelt(std::string_view text, std::initializer_list<std::string_view> teile) {
  return std::ranges::any_of(teile, [&](std::string_view t) { return text.find(t) != text.npos; });
}

// Digits go, too: "C059-Bold" becomes "c", which is why schriftdateien and systemschrift have a
// second way to compare. The longest ending has to be tried first: with "mt" before "psmt",
// "TimesNewRomanPSMT" would keep its "ps".
std::string familieVon(std::string_view name) {
  std::string familie = kleinAscii(name.substr(0, name.find_first_of("-,")));
  std::erase_if(familie, [](char c) { return c < 'a' || c > 'z'; });
  for (const std::string_view ende : {"psmt", "mt", "ps"})
    if (familie.ends_with(ende)) return familie.substr(0, familie.size() - ende.size());
  return familie;
}

std::string ohneSatzzeichen(std::string_view name) {  // "c059bold"
  std::string aus = kleinAscii(name);
  std::erase_if(aus, [](char c) { return !std::isalnum(static_cast<unsigned char>(c)); });
  return aus;
}

// Some programs leave out the hyphen before the style: "P052BoldItalic", "C059Roman". "TimesNewRoman" is a family.
std::string_view ohneStil(std::string_view name) {
  name = name.substr(0, name.find_first_of("-,"));
  // One pass in this order takes two endings off: "P052BoldItalic" loses "Italic", then "Bold".
  // "Roman" goes only after a digit.
  for (const std::string_view ende : {"Italic", "Oblique", "Bold", "Regular", "Roman"}) {
    // This is 0 when the name is no longer than the ending, so a font called just "Bold" keeps its
    // name.
    const size_t davor = name.size() - std::min(name.size(), ende.size());
    if (davor > 0 && name.ends_with(ende) &&
        (ende != "Roman" || std::isdigit(static_cast<unsigned char>(name[davor - 1]))))
      name = name.substr(0, davor);
  }
  return name;
}

// Of the fonts that TeX brings along: only their short names tell their style.
constexpr std::initializer_list<std::string_view> TEX_FETT{"cmb",  "cmbx", "cmbxti", "cmbxsl", "cmssbx", "sfbx",
                                                           "sfbi", "sfbl", "sfsx",   "ecbx",   "ecbi"};
constexpr std::initializer_list<std::string_view> TEX_KURSIV{"cmti", "cmsl", "cmbxti", "cmbxsl", "cmssi",
                                                             "sfti", "sfsl", "sfbi",   "sfbl",   "ecti"};

// The system knows far more families than we do, also those that it does not have. Those like handwriting look closest
// to italics with serifs.
bool bekanntMitSerifen(std::string_view name) {
  thread_local std::map<std::string, bool, std::less<>> gefragt;
  const std::string_view gesucht = ohneStil(name);
  if (const auto ort = gefragt.find(gesucht); ort != gefragt.end()) return ort->second;
  FcPattern* frage = FcPatternCreate();
  FcPatternAddString(frage, FC_FAMILY, reinterpret_cast<const FcChar8*>(std::string(gesucht).c_str()));
  // No font is looked for here. The substitution adds the families that the configuration lists
  // for this name, generic ones among them, and the loop looks for "serif" or "cursive" in that
  // list.
  FcConfigSubstitute(nullptr, frage, FcMatchPattern);
  bool aus = false;
  FcChar8* art = nullptr;
  for (int i = 0; !aus && FcPatternGetString(frage, FC_FAMILY, i, &art) == FcResultMatch; ++i) {
    const std::string_view a = reinterpret_cast<const char*>(art);
    aus = a == "serif" || a == "cursive";
  }
  FcPatternDestroy(frage);
  return gefragt.emplace(gesucht, aus).first->second;
}

// Fixed width is decided first and wins over serifs, as with Courier. The short TeX names are
// compared whole because they could be part of other names. Fontconfig comes last, asked only when
// neither flags nor name have told of serifs.
SchriftStil::Art artVon(std::string_view name, std::string_view familie, int flags) {
  constexpr int FESTE_BREITE = 1, SERIFEN = 2;
  if (flags & FESTE_BREITE || enthaelt(familie, {"courier", "mono", "consol", "cmtt", "typewriter"}))
    return SchriftStil::Art::mono;
  const bool serif =
      flags & SERIFEN ||
      enthaelt(familie, {"times", "serif", "roman", "georgia", "cambria", "garamond", "book", "minion", "palatino",
                         "nimbusrom", "century", "charter", "utopia", "libertin", "caslon", "bodoni"}) ||
      familie == "cmr" || familie == "cmbx" || familie == "cmti" || familie == "cmsl" || familie == "cmbxti" ||
      familie == "sfrm" || familie == "sfbx" || familie == "sfti" || bekanntMitSerifen(name);
  // "sans" overrules everything before it: "microsoftsansserif" contains "serif", too, and a wrong
  // flag would count otherwise.
  return serif && !enthaelt(familie, {"sans"}) ? SchriftStil::Art::serif : SchriftStil::Art::sans;
}

// One entry for each family name of a file, so a file with several names is listed several times.
struct Schriftdatei {
  std::string name;     // its own
  std::string familie;  // empty: a light or narrow one, which only goes by its name
  std::string pfad;
  bool fett, kursiv, truetype;
};

// The installed fonts that can be embedded, TrueType ones first.
const std::vector<Schriftdatei>& schriftdateien() {
  static const std::vector<Schriftdatei> alle = [] {
    std::vector<Schriftdatei> aus;
    // Variable fonts are left out, and of files with several fonts only the first one is listed.
    FcPattern* wahl = FcPatternBuild(nullptr, FC_VARIABLE, FcTypeBool, FcFalse, FC_INDEX, FcTypeInteger, 0, nullptr);
    FcObjectSet* angaben =
        FcObjectSetBuild(FC_FAMILY, FC_FILE, FC_WEIGHT, FC_SLANT, FC_WIDTH, FC_FONTFORMAT, FC_POSTSCRIPT_NAME, nullptr);
    FcFontSet* liste = FcFontList(nullptr, wahl, angaben);
    for (int i = 0; liste && i < liste->nfont; ++i) {
      FcPattern* f = liste->fonts[i];
      FcChar8 *familie = nullptr, *pfad = nullptr, *format = nullptr, *eigener = nullptr;
      int gewicht = FC_WEIGHT_REGULAR, neigung = FC_SLANT_ROMAN, breite = FC_WIDTH_NORMAL;
      FcPatternGetInteger(f, FC_WEIGHT, 0, &gewicht);
      FcPatternGetInteger(f, FC_SLANT, 0, &neigung);
      FcPatternGetInteger(f, FC_WIDTH, 0, &breite);
      // Light, semi-bold and black fonts are not usual: they get no family below, or a plain
      // request for the family could end up with one of them.
      const bool ueblich = gewicht == FC_WEIGHT_BOLD || (gewicht >= FC_WEIGHT_BOOK && gewicht <= FC_WEIGHT_MEDIUM);
      if (FcPatternGetString(f, FC_FILE, 0, &pfad) != FcResultMatch ||
          FcPatternGetString(f, FC_FONTFORMAT, 0, &format) != FcResultMatch)
        continue;
      const std::string_view art = reinterpret_cast<char*>(format);
      if (art != "TrueType" && art != "CFF") continue;
      FcPatternGetString(f, FC_POSTSCRIPT_NAME, 0, &eigener);
      const std::string selbst = eigener ? ohneSatzzeichen(reinterpret_cast<char*>(eigener)) : "";
      for (int n = 0; FcPatternGetString(f, FC_FAMILY, n, &familie) == FcResultMatch; ++n) {
        constexpr size_t KURZ = 3;  // "C059" has one letter
        std::string name = familieVon(reinterpret_cast<char*>(familie));
        // "C059" is left with "c" after familieVon, too short to tell families apart, so it goes
        // by "c059" instead.
        if (name.size() < KURZ) name = ohneSatzzeichen(reinterpret_cast<char*>(familie));
        // Narrow ones go by the name of their family, too.
        if (!ueblich || (breite != FC_WIDTH_NORMAL && !enthaelt(name, {"cond", "narrow"}))) name.clear();
        aus.push_back({selbst, std::move(name), reinterpret_cast<char*>(pfad), gewicht == FC_WEIGHT_BOLD,
                       neigung != FC_SLANT_ROMAN, art == "TrueType"});
      }
    }
    // The strings read above belong to this set; the entries had to copy them before it goes.
    if (liste) FcFontSetDestroy(liste);
    FcObjectSetDestroy(angaben);
    FcPatternDestroy(wahl);
    // systemschrift takes the first entry that fits, so this order is what prefers TrueType.
    // Within both groups the order of fontconfig stays.
    std::ranges::stable_partition(aus, &Schriftdatei::truetype);
    return aus;
  }();
  return alle;
}

const char* stilZusatz(bool fett, bool kursiv) {
  return fett && kursiv ? "-BoldItalic" : fett ? "-Bold" : kursiv ? "-Italic" : "";
}

}  // namespace

SchriftStil::SchriftStil(std::string_view roh, int flags, int gewicht) {
  constexpr int KURSIV = 0x40;
  const size_t plus = roh.find('+');
  // "ABCDEF+Arial-BoldMT" becomes "Arial-BoldMT".
  name = roh.substr(plus == roh.npos ? 0 : plus + 1);
  if (constexpr std::string_view CODES = "-Identity-H"; name.ends_with(CODES)) name.resize(name.size() - CODES.size());
  const std::string k = kleinAscii(name);
  // The weight is guessed from the font's stems, and some programs write bold stems for all fonts: where the name
  // tells a style, or that there is none, only very thick ones count.
  constexpr int IMMER_FETT = 0x40000, DICK = 600, SEHR_DICK = 850;
  const bool vonTex = k.starts_with("cm") || k.starts_with("sf") || k.starts_with("ec");  // "CMR10"
  // Names such as "T1_0" end in a digit and tell nothing, so a weight of 700 makes them bold.
  // "Arial" with 700 stays regular, as it needs 850.
  const bool sprechend = name.size() > 3 && (vonTex || std::isalpha(static_cast<unsigned char>(name.back())));
  // Some programs measure stems with the slant, others at random: a name that tells a style would tell a bold one, too.
  const bool geneigt = enthaelt(k, {"italic", "oblique"}), normal = k.ends_with("regular");
  fett = flags & IMMER_FETT || (!geneigt && !normal && gewicht >= (sprechend ? SEHR_DICK : DICK)) ||
         enthaelt(k, {"bold", "black", "heavy", "demi"});
  kursiv = flags & KURSIV || geneigt;
  familie = familieVon(name);
  // familieVon has dropped the size, so "CMBX10" is found here as "cmbx".
  fett = fett || std::ranges::find(TEX_FETT, familie) != TEX_FETT.end();
  kursiv = kursiv || std::ranges::find(TEX_KURSIV, familie) != TEX_KURSIV.end();
  art = artVon(name, familie, flags);
}

// Upright Times has an ending of its own, "-Roman", and the other two families call their slant
// "Oblique" rather than "Italic".
std::string SchriftStil::standardschrift() const {
  if (art == Art::serif) return std::string("Times") + (fett || kursiv ? stilZusatz(fett, kursiv) : "-Roman");
  const char* zusatz = fett && kursiv ? "-BoldOblique" : fett ? "-Bold" : kursiv ? "-Oblique" : "";
  return (art == Art::mono ? "Courier" : "Helvetica") + std::string(zusatz);
}

std::optional<std::string> SchriftStil::gleichBreite() const {
  if (auto selbst = systemschrift()) return selbst;
  // Asked for each text of a document.
  thread_local std::map<std::string, std::optional<std::string>> gefragt;
  // The style is part of the key because flags can make one name bold or italic. The empty entry
  // made here also serves as the answer when nothing is found, so failures are not asked again.
  const auto [ort, neu] = gefragt.try_emplace(name + stilZusatz(fett, kursiv));
  if (!neu) return ort->second;
  FcPattern* frage = FcPatternCreate();
  const std::string gesucht(ohneStil(name));
  FcPatternAddString(frage, FC_FAMILY, reinterpret_cast<const FcChar8*>(gesucht.c_str()));
  FcConfigSubstitute(nullptr, frage, FcMatchPattern);
  std::optional<std::string>& aus = ort->second;
  FcValue wert;
  FcValueBinding bindung;
  for (int i = 0; !aus && FcPatternGetWithBinding(frage, FC_FAMILY, i, &wert, &bindung) == FcResultMatch; ++i) {
    if (bindung == FcValueBindingWeak) continue;  // only looks alike
    // Only the family changes; name, weight and slant stay. The search by the own name has failed
    // already, so a hit now comes from the new family.
    SchriftStil andere = *this;
    andere.familie = familieVon(reinterpret_cast<const char*>(wert.u.s));
    aus = andere.systemschrift();
  }
  FcPatternDestroy(frage);
  return aus;
}

std::optional<std::string> SchriftStil::systemschrift() const {
  const std::string selbst = ohneSatzzeichen(name), stamm = ohneSatzzeichen(ohneStil(name));
  const std::vector<Schriftdatei>& alle = schriftdateien();
  // An exact PostScript name wins without a look at weight or slant. Light and narrow fonts
  // without a family are reached only this way.
  const auto genau = std::ranges::find(alle, selbst, &Schriftdatei::name);
  if (!selbst.empty() && genau != alle.end()) return genau->pfad;
  std::optional<std::string> aufrecht;  // serves a family without italics
  for (const Schriftdatei& s : alle) {
    // The weight has to match, while the slant may give way: italics can fall back to an upright
    // file, but upright text does not get an italic one.
    if (s.familie.empty() || (s.familie != familie && s.familie != stamm) || s.fett != fett) continue;
    if (s.kursiv == kursiv) return s.pfad;
    if (!s.kursiv) aufrecht = s.pfad;
  }
  return aufrecht;
}

// The first of these families that is installed in its regular style wins; one whose file ends in
// ".otf" is passed over for the next.
std::optional<Bytes> einbettbareSchrift() {
  for (const char* familie : {"DejaVuSans", "Arial", "LiberationSans", "Roboto"})
    if (const auto pfad = SchriftStil(familie).systemschrift(); pfad && !pfad->ends_with(".otf"))
      return dateiLesen(*pfad);
  return {};
}

std::string zielSchriftName(std::string_view schrift, const SchriftStil& stil) {
  static const std::map<std::string_view, const char*> namen{
      {"arial", "Arial"},     {"timesnewroman", "TimesNewRoman"}, {"couriernew", "CourierNew"},
      {"calibri", "Calibri"}, {"helvetica", "Helvetica"},         {"times", "Times"},
      {"courier", "Courier"}};
  const auto ort = namen.find(schrift);
  // ohneStil keeps the style from being written twice: "P052BoldItalic" gives "P052" and then
  // "-BoldItalic". A choice of "arial" for bold text gives "Arial-Bold".
  return std::string(ort != namen.end() ? ort->second : ohneStil(stil.name)) +
         std::string(stilZusatz(stil.fett, stil.kursiv));
}

}  // namespace ostrel
