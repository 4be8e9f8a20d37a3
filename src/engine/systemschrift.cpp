#include "engine/systemschrift.h"

#include <fcntl.h>
#include <fontconfig/fontconfig.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <map>
#include <memory>
#include <string_view>
#include <utility>

namespace ostrel {
namespace {

using Muster = std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)>;

const FcChar8* fc(const std::string& s) { return reinterpret_cast<const FcChar8*>(s.c_str()); }

// What stands for a character set: a common letter, for whether a font has a whole language, by fontconfig's measure,
// asks for too much. The language only chooses among several.
struct Zeichensatz {
  int charset;
  FcChar32 probe;
  const char* sprache = nullptr;
};
constexpr Zeichensatz ZEICHENSAETZE[] = {
    {128, 0x3042, "ja"}, {129, 0xAC00, "ko"}, {134, 0x7684, "zh-cn"}, {136, 0x7684, "zh-tw"},
    {161, 0x3B1},        {162, 0x131},        {163, 0x1EA1},          {177, 0x5D0},
    {178, 0x627},        {186, 0x117},        {204, 0x436},           {222, 0xE01},
    {238, 0x142}};

const Zeichensatz* zeichensatz(int charset) {  // none for those that PDFium's own fonts cover
  const auto* z = std::ranges::find(ZEICHENSAETZE, charset, &Zeichensatz::charset);
  return z == std::end(ZEICHENSAETZE) ? nullptr : z;
}

// "TimesNewRomanPS-BoldMT", "Arial,Bold": fontconfig itself looks past blanks and capitals.
std::string familie(std::string face) {
  if (const size_t ende = face.find_first_of(",-"); ende != std::string::npos && ende > 0) face.resize(ende);
  for (const char* rest : {"MT", "PS"})
    if (face.ends_with(rest)) face.resize(face.size() - 2);
  return face;
}

bool schmal(const std::string& name) {
  return name.find("Narrow") != std::string::npos || name.find("Cond") != std::string::npos;
}

// PDFium has these in their own measures. Files need not name the measures, so letters of others run into each other.
bool eingebaut(const std::string& face) {
  static constexpr std::string_view namen[] = {"Helvetica", "Times", "Courier", "Arial", "TimesNewRoman", "CourierNew"};
  std::string name = familie(face);
  std::erase(name, ' ');
  return std::ranges::find(namen, name) != std::end(namen);
}

constexpr const char* OPENTYPE[] = {"CFF", "TrueType"};

Muster muster(const PdfFontQuery& a, bool opentype) {
  Muster m(FcPatternCreate(), FcPatternDestroy);
  for (const char* format : OPENTYPE)
    if (opentype) FcPatternAddString(m.get(), FC_FONTFORMAT, reinterpret_cast<const FcChar8*>(format));
  FcPatternAddString(m.get(), FC_FAMILY, fc(familie(a.face)));
  FcPatternAddInteger(m.get(), FC_WEIGHT, FcWeightFromOpenType(a.weight ? a.weight : 400));
  FcPatternAddInteger(m.get(), FC_SLANT, a.italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
  FcPatternAddInteger(m.get(), FC_WIDTH, schmal(a.face) ? FC_WIDTH_CONDENSED : FC_WIDTH_NORMAL);
  FcPatternAddBool(m.get(), FC_SCALABLE, FcTrue);
  if (const auto* z = zeichensatz(a.charset)) {
    FcCharSet* menge = FcCharSetCreate();
    FcCharSetAddChar(menge, z->probe);
    FcPatternAddCharSet(m.get(), FC_CHARSET, menge);
    FcCharSetDestroy(menge);
    if (z->sprache) FcPatternAddString(m.get(), FC_LANG, fc(z->sprache));
  }
  FcConfigSubstitute(nullptr, m.get(), FcMatchPattern);
  // What the name does not tell, the kind does: behind all that the name led to.
  const std::string art = a.pitchFamily & 1 ? "monospace" : a.pitchFamily & 0x10 ? "serif" : "sans-serif";
  FcPatternAddWeak(m.get(), FC_FAMILY, FcValue{.type = FcTypeString, .u = {.s = fc(art)}}, FcTrue);
  FcDefaultSubstitute(m.get());
  return m;
}

// fontconfig binds a family strongly when it is the wanted one or drawn to the same measures.
bool gleichwertig(FcPattern* gesucht, const std::string& gefunden) {
  FcValue wert;
  FcValueBinding bindung;
  for (int i = 0; FcPatternGetWithBinding(gesucht, FC_FAMILY, i, &wert, &bindung) == FcResultMatch; ++i)
    if (bindung != FcValueBindingWeak && FcStrCmpIgnoreCase(wert.u.s, fc(gefunden)) == 0) return true;
  return false;
}

bool passt(const PdfFontQuery& a, bool zeichnen, FcPattern* gesucht, FcPattern* gefunden, const std::string& name) {
  FcCharSet* menge = nullptr;
  if (const auto* z = zeichensatz(a.charset))
    return FcPatternGetCharSet(gefunden, FC_CHARSET, 0, &menge) == FcResultMatch && FcCharSetHasChar(menge, z->probe);
  if (gleichwertig(gesucht, name)) return true;
  constexpr int SYMBOLE = 2;  // letters would say something else
  return a.charset != SYMBOLE && !(zeichnen && eingebaut(a.face)) && schmal(a.face) == schmal(name);
}

std::span<const uint8_t> einblenden(const char* pfad) {
  const int fd = open(pfad, O_RDONLY | O_CLOEXEC);
  if (fd < 0) return {};
  struct stat st;
  void* daten = fstat(fd, &st) == 0 && st.st_size > 12
                    ? mmap(nullptr, size_t(st.st_size), PROT_READ, MAP_PRIVATE, fd, 0)
                    : MAP_FAILED;
  close(fd);
  if (daten == MAP_FAILED) return {};
  return {static_cast<const uint8_t*>(daten), size_t(st.st_size)};
}

const Systemschrift* laden(const char* pfad, int nummer, const std::string& name) {
  static auto& alle = *new std::map<std::pair<std::string, int>, Systemschrift>;
  const auto [ort, neu] = alle.try_emplace({pfad, nummer});
  Systemschrift& s = ort->second;
  if (neu) {
    s.familie = name;
    s.datei = einblenden(pfad);
    s.sammlung = s.datei.size() > 12 && std::equal(s.datei.begin(), s.datei.begin() + 4, "ttcf");
    const size_t eintrag = 12 + 4 * size_t(nummer & 0xFFFF);
    if (s.sammlung && eintrag + 4 <= s.datei.size())
      for (int i = 0; i < 4; ++i) s.versatz = s.versatz << 8 | s.datei[eintrag + size_t(i)];
    if (s.versatz >= s.datei.size()) s.datei = {};
  }
  return s.datei.empty() ? nullptr : &s;
}

// Some systems have fonts of the old PostScript kind beside others of the same measures. They serve for drawing alone.
bool istOpentype(FcPattern* gefunden) {
  FcChar8* format = nullptr;
  return FcPatternGetString(gefunden, FC_FONTFORMAT, 0, &format) == FcResultMatch &&
         std::ranges::find(OPENTYPE, std::string_view(reinterpret_cast<const char*>(format))) != std::end(OPENTYPE);
}

const Systemschrift* suchen(const PdfFontQuery& a, bool zeichnen, bool opentype = false) {
  const Muster gesucht = muster(a, opentype);
  FcResult ergebnis;
  const Muster m(FcFontMatch(nullptr, gesucht.get(), &ergebnis), FcPatternDestroy);
  FcChar8 *pfad = nullptr, *familie = nullptr;
  int nummer = 0;
  if (!m || FcPatternGetString(m.get(), FC_FILE, 0, &pfad) != FcResultMatch ||
      FcPatternGetString(m.get(), FC_FAMILY, 0, &familie) != FcResultMatch)
    return nullptr;
  if (!zeichnen && !opentype && !istOpentype(m.get())) return suchen(a, zeichnen, true);
  FcPatternGetInteger(m.get(), FC_INDEX, 0, &nummer);
  const std::string name = reinterpret_cast<const char*>(familie);
  return passt(a, zeichnen, gesucht.get(), m.get(), name) ? laden(reinterpret_cast<const char*>(pfad), nummer, name)
                                                          : nullptr;
}

const Systemschrift* nachAnfrage(const PdfFontQuery& anfrage, bool zeichnen) {
  // Names in the bytes of an old encoding say nothing.
  if (std::any_of(anfrage.face.begin(), anfrage.face.end(), [](char c) { return c < 0; })) {
    PdfFontQuery ohne = anfrage;
    ohne.face.clear();
    return suchen(ohne, zeichnen);
  }
  return suchen(anfrage, zeichnen);
}

}  // namespace

// Documents are opened anew with every change of a page, and fontconfig takes a third of a millisecond for each font.
const Systemschrift* systemschriftFuer(const PdfFontQuery& anfrage, bool zeichnen) {
  constexpr size_t MERKEN = 1000;
  static auto& bekannte = *new std::map<std::pair<std::string, bool>, const Systemschrift*>;
  if (bekannte.size() > MERKEN) bekannte.clear();
  const auto [ort, neu] = bekannte.try_emplace({text(anfrage), zeichnen});
  if (neu) ort->second = nachAnfrage(anfrage, zeichnen);
  return ort->second;
}

}  // namespace ostrel
