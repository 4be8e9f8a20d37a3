#include "data/dokument/schwaerz_muster.h"

#include <algorithm>
#include <array>
#include <optional>

#include "data/modell/text/text_einrasten.h"
#include "grund/lesetext.h"
#include "grund/muster.h"
#include "grund/text.h"
#include "grund/trennstrich.h"

namespace ostrel {
namespace {

using Stellen = std::vector<TextStelle>;

bool ziffer(char16_t z) { return z >= '0' && z <= '9'; }
bool grossbuchstabe(char16_t z) { return z >= 'A' && z <= 'Z'; }
bool leerraum(char16_t z) { return z == ' ' || z == '\n' || z == '\t'; }
bool wortzeichen(char16_t z) { return ziffer(z) || grossbuchstabe(z) || (z >= 'a' && z <= 'z') || z == '_'; }

// Unit for unit: every kind of blank is one, and every kind of hyphen and of apostrophe.
std::u16string vereinheitlicht(std::u16string_view text) {
  std::u16string aus(text);
  for (char16_t& z : aus) {
    if (z == 0xA0 || z == 0x202F || z == 0x3000 || (z >= 0x2000 && z <= 0x200B)) z = ' ';
    if (z == '\r' || z == '\f' || z == 0x2028 || z == 0x2029) z = '\n';
    if (istTrennstrich(z) || z == 0x2212 || (z >= 0x2010 && z <= 0x2015)) z = '-';
    if (z == 0x2018 || z == 0x2019 || z == 0x02BC || z == 0xB4 || z == '`') z = '\'';
  }
  return aus;
}

Stellen alle(const Muster& muster, std::u16string_view text) {
  Stellen aus;
  for (const MusterTreffer& t : muster.alle(text))
    if (t.bis > t.von) aus.push_back({t.von, t.bis});
  return aus;
}

// The characters of a number from `ab` on, without the blanks between its groups (and hyphens, with `striche`), and
// where each of them ends.
struct Kette {
  std::string zeichen;
  std::vector<size_t> enden;
};
Kette kette(std::u16string_view text, size_t ab, size_t hoechstens, bool buchstaben, bool striche) {
  Kette aus;
  for (size_t i = ab; i < text.size() && aus.zeichen.size() < hoechstens; ++i) {
    if (ziffer(text[i]) || (buchstaben && grossbuchstabe(text[i]))) {
      aus.zeichen += char(text[i]);
      aus.enden.push_back(i + 1);
      continue;
    }
    // One blank or hyphen between groups; at the end of a line there may be a blank, too.
    const size_t lueke = i - (aus.enden.empty() ? ab : aus.enden.back());
    const bool trenner = leerraum(text[i]) || (striche && text[i] == '-');
    if (!trenner || lueke > 2 || (lueke > 0 && text[i] != '\n' && text[i - 1] != '\n')) break;
  }
  return aus;
}

// ---------------------------------------------------------------- bank accounts

struct Land {
  char name[3];
  size_t laenge;
};
constexpr Land LAENGEN[] = {
    {"AD", 24}, {"AE", 23}, {"AL", 28}, {"AT", 20}, {"AZ", 28}, {"BA", 20}, {"BE", 16}, {"BG", 22}, {"BH", 22},
    {"BR", 29}, {"BY", 28}, {"CH", 21}, {"CR", 22}, {"CY", 28}, {"CZ", 24}, {"DE", 22}, {"DK", 18}, {"DO", 28},
    {"EE", 20}, {"EG", 29}, {"ES", 24}, {"FI", 18}, {"FO", 18}, {"FR", 27}, {"GB", 22}, {"GE", 22}, {"GI", 23},
    {"GL", 18}, {"GR", 27}, {"GT", 28}, {"HR", 21}, {"HU", 28}, {"IE", 22}, {"IL", 23}, {"IQ", 23}, {"IS", 26},
    {"IT", 27}, {"JO", 30}, {"KW", 30}, {"KZ", 20}, {"LB", 28}, {"LI", 21}, {"LT", 20}, {"LU", 20}, {"LV", 21},
    {"MC", 27}, {"MD", 24}, {"ME", 22}, {"MK", 19}, {"MT", 31}, {"NL", 18}, {"NO", 15}, {"PL", 28}, {"PT", 25},
    {"QA", 29}, {"RO", 24}, {"RS", 22}, {"SA", 24}, {"SE", 24}, {"SI", 19}, {"SK", 24}, {"SM", 27}, {"TN", 24},
    {"TR", 26}, {"UA", 29}, {"VA", 22}, {"XK", 20}};

std::optional<size_t> ibanLaenge(std::string_view land) {
  const auto ort = std::ranges::find_if(LAENGEN, [&](const Land& l) { return land == l.name; });
  return ort == std::end(LAENGEN) ? std::nullopt : std::optional(ort->laenge);
}

bool ibanGueltig(std::string_view text) {
  std::string iban = gross(ersetzt(text, " ", ""));
  if (iban.size() < 15 || iban.size() > 34) return false;
  static const Muster FORM("^[A-Z]{2}\\d{2}[A-Z0-9]+$");
  if (FORM.teile(iban).empty()) return false;
  std::ranges::rotate(iban, iban.begin() + 4);
  int rest = 0;
  for (const char z : iban) {
    const int wert = z <= '9' ? z - '0' : z - 'A' + 10;
    rest = (rest * (wert < 10 ? 10 : 100) + wert) % 97;
  }
  return rest == 1;
}

Stellen ibans(std::u16string_view text) {
  Stellen aus;
  for (size_t i = 0; i + 15 <= text.size(); ++i) {
    if (!grossbuchstabe(text[i]) || !grossbuchstabe(text[i + 1]) || !ziffer(text[i + 2]) || !ziffer(text[i + 3]) ||
        (i > 0 && wortzeichen(text[i - 1]) && text[i - 1] != '_'))
      continue;
    const Kette k = kette(text, i, 34, true, false);
    const std::optional<size_t> laenge = ibanLaenge(std::string_view(k.zeichen).substr(0, 2));
    for (size_t n = laenge.value_or(k.zeichen.size()); n >= 15 && n <= k.zeichen.size(); --n) {
      const size_t ende = k.enden[n - 1];
      const bool gruppenende = ende == text.size() || !wortzeichen(text[ende]);
      if ((laenge || gruppenende) && ibanGueltig(k.zeichen.substr(0, n))) {
        aus.push_back({i, ende});
        i = ende - 1;
        break;
      }
      if (laenge) break;
    }
  }
  return aus;
}

// ---------------------------------------------------------------- cards

bool luhn(std::string_view ziffern) {
  int summe = 0;
  for (size_t i = 0; i < ziffern.size(); ++i) {
    int wert = ziffern[ziffern.size() - 1 - i] - '0';
    if (i % 2 == 1 && (wert *= 2) > 9) wert -= 9;
    summe += wert;
  }
  return summe % 10 == 0;
}

// Of several lengths that pass the check the longest counts; the search goes on behind the shortest, so that none of
// two numbers in a row is missed.
Stellen karten(std::u16string_view text) {
  Stellen aus;
  for (size_t i = 0; i + 13 <= text.size(); ++i) {
    if (!ziffer(text[i]) || (i > 0 && wortzeichen(text[i - 1]))) continue;
    const bool mitten = i > 1 && ziffer(text[i - 2]) && (text[i - 1] == ' ' || text[i - 1] == '-');
    if (mitten && (text[i] < '2' || text[i] > '6')) continue;  // no card begins so: the rest of another number
    const Kette k = kette(text, i, 19, false, true);
    std::optional<size_t> kurz;
    for (size_t n = 13; n <= k.zeichen.size(); ++n) {
      const size_t ende = k.enden[n - 1];
      if ((ende < text.size() && wortzeichen(text[ende])) || !luhn(std::string_view(k.zeichen).substr(0, n))) continue;
      aus.push_back({i, ende});
      if (!kurz) kurz = ende;
    }
    if (kurz) i = *kurz - 1;
  }
  return aus;
}

// ---------------------------------------------------------------- telephones

constexpr int WENIGSTE = 7, MEISTE = 15;

// A number goes on in the next line only when it is not whole yet.
bool gehtWeiter(std::u16string_view rest, int ziffern) {
  const int danach = int(std::ranges::find_if(rest, [](char16_t z) { return !ziffer(z); }) - rest.begin());
  return ziffern < 10 && ziffern + danach <= 13;
}

// Several numbers stand in a row: each begins with "+" or "0".
Stellen telefone(std::u16string_view text) {
  static const Muster REIHE("(?<![\\w+])(?:\\+|0)[\\d \\t\\n/\\-()]{5,}\\d(?!\\w)"),
      TAG("(?<!\\d)\\d{4}-(?:0[1-9]|1[0-2])-(?:0[1-9]|[12]\\d|3[01])(?!\\d)");
  std::u16string ohneTage(text);
  for (const TextStelle& t : alle(TAG, text)) std::fill(ohneTage.begin() + t.von, ohneTage.begin() + t.bis, u'.');
  Stellen aus;
  for (const TextStelle& reihe : alle(REIHE, ohneTage)) {
    size_t start = reihe.von, ende = reihe.von;
    int ziffern = 0;
    const auto fertig = [&] {
      if (ziffern >= WENIGSTE) aus.push_back({start, ende});
      ziffern = 0;
    };
    bool offen = true;
    for (size_t i = reihe.von; i < reihe.bis; ++i) {
      const char16_t z = text[i];
      const bool anfang = (z == '+' || z == '0') && (i == reihe.von || !wortzeichen(text[i - 1]));
      if (anfang && (!offen || ziffern >= WENIGSTE)) {
        fertig();
        start = i;
        offen = true;
      }
      if (offen && z == '\n' && ziffern >= WENIGSTE && !gehtWeiter(text.substr(i + 1, reihe.bis - i - 1), ziffern)) {
        fertig();
        offen = false;
      }
      if (!offen || !ziffer(z)) continue;
      if (ziffern == MEISTE) {  // something else stands behind it
        fertig();
        offen = false;
        continue;
      }
      ++ziffern;
      ende = i + 1;
    }
    if (offen) fertig();
  }
  return aus;
}

// ---------------------------------------------------------------- the rest

Stellen daten(std::u16string_view text) {
  static const std::array<Muster, 3> DATUM{
      Muster("(?<![\\d.])(?:0?[1-9]|[12]\\d|3[01])\\.[ ]?(?:0?[1-9]|1[0-2])\\.[ ]?(?:\\d{4}|\\d{2})(?![\\d])"),
      Muster("(?<!\\d)\\d{4}-(?:0[1-9]|1[0-2])-(?:0[1-9]|[12]\\d|3[01])(?!\\d)"),
      Muster("(?<!\\d)(?:0?[1-9]|[12]\\d|3[01])\\.[ ]?(?:Januar|Februar|März|April|Mai|Juni|Juli|August|September|"
             "Oktober|November|Dezember|Jan|Feb|Mär|Apr|Jun|Jul|Aug|Sept|Sep|Okt|Nov|Dez)\\.?[ ]\\d{4}")};
  Stellen aus;
  for (const Muster& m : DATUM)
    for (const TextStelle& t : alle(m, text)) aus.push_back(t);
  return aus;
}

Stellen eigene(std::u16string_view text, const MusterSuche& suche) {
  const std::string begriff = getrimmt(suche.begriff);
  if (begriff.empty()) return {};
  if (suche.regulaer) return alle(Muster(begriff, {.ohneGrossKlein = true}), text);
  std::vector<std::string> teile;  // a term of several words may go on in the next line
  for (const std::string& wort : woerter(zuUtf8(vereinheitlicht(zuUtf16(begriff)))))
    teile.push_back(ersetzt(Muster::woertlich(wort), "ß", "(?:ß|ẞ|ss)"));  // "STRASSE" in a heading
  return alle(Muster(verbunden(teile, "\\s+"), {.ohneGrossKlein = true}), text);
}

Stellen suchen(SchwaerzMuster muster, std::u16string_view text) {
  static const Muster EMAIL("[\\p{L}\\p{N}._%+\\-]+@[\\p{L}\\p{N}\\-]+(?:\\.[\\p{L}\\p{N}\\-]+)*\\.\\p{L}{2,}");
  switch (muster) {
    case SchwaerzMuster::email:
      return alle(EMAIL, text);
    case SchwaerzMuster::telefon:
      return telefone(text);
    case SchwaerzMuster::iban:
      return ibans(text);
    case SchwaerzMuster::kreditkarte:
      return karten(text);
    case SchwaerzMuster::datum:
      return daten(text);
  }
  return {};
}

// Names and addresses that are divided at the end of a line.
Stellen getrennte(const std::u16string& roh, const MusterSuche& suche) {
  const Lesetext ganz = lesetext(roh, true);
  if (ganz.text.size() == lesetext(roh, false).text.size()) return {};
  const std::u16string text = vereinheitlicht(ganz.text);
  Stellen aus = eigene(text, suche);
  if (suche.muster.contains(SchwaerzMuster::email))
    for (const TextStelle& s : suchen(SchwaerzMuster::email, text)) aus.push_back(s);
  for (TextStelle& s : aus) s = {size_t(ganz.stelle[s.von]), size_t(ganz.stelle[s.bis - 1]) + 1};
  return aus;
}

}  // namespace

std::vector<TextStelle> musterBereiche(std::u16string_view roh, const MusterSuche& suche) {
  const std::u16string text = vereinheitlicht(roh);
  Stellen gefunden = eigene(text, suche);
  for (const SchwaerzMuster m : suche.muster)
    for (const TextStelle& s : suchen(m, text)) gefunden.push_back(s);
  for (const TextStelle& s : getrennte(std::u16string(roh), suche)) gefunden.push_back(s);
  std::ranges::sort(gefunden);
  Stellen aus;
  for (const TextStelle& s : gefunden) {
    if (!aus.empty() && s.von < aus.back().bis)
      aus.back().bis = std::max(aus.back().bis, s.bis);
    else
      aus.push_back(s);
  }
  return aus;
}

std::vector<PdfRechteck> textFlaechen(const PdfPageText& text, TextStelle s) {
  s.bis = std::min({s.bis, text.fullText.size(), text.charRects.size()});
  if (s.von >= s.bis) return {};
  SeitenZeichen zeichen{text.fullText.substr(s.von, s.bis - s.von), {}};
  for (size_t i = s.von; i < s.bis; ++i) {
    const PdfRechteck& r = text.charRects[i];
    zeichen.rechtecke.push_back(PdfRechteck::ausPunkten({r.links, r.oben}, {r.rechts, r.unten}));
  }
  std::vector<PdfRechteck> aus = bereichRechtecke(zeichen, 0, zeichen.text.size());
  for (PdfRechteck& r : aus) r = r.erweitert(1);
  return aus;
}

Aufgabe<MusterFunde> musterSuchen(std::vector<PdfPagePtr> seiten, MusterSuche suche) {
  MusterFunde aus;
  for (size_t i = 0; i < seiten.size(); ++i) {
    const auto text = co_await seiten[i]->loadStructuredText();
    if (!text || text->fullText.empty()) continue;
    const auto funde = co_await imHintergrund([text, suche] {
      std::vector<std::vector<PdfRechteck>> zeilen;
      for (const TextStelle& s : musterBereiche(text->fullText, suche)) zeilen.push_back(textFlaechen(*text, s));
      return zeilen;
    });
    for (const std::vector<PdfRechteck>& zeilen : funde) {
      if (zeilen.empty()) continue;
      auto& hier = aus.flaechen[int(i)];
      hier.insert(hier.end(), zeilen.begin(), zeilen.end());
      ++aus.treffer;
    }
  }
  co_return aus;
}

}  // namespace ostrel
