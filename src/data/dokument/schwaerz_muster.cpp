#include "data/dokument/schwaerz_muster.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <optional>

#include "data/dokument/nummernname.h"
#include "grund/nummern.h"
#include "grund/suchbegriff.h"
#include "grund/text.h"
#include "grund/trennstrich.h"

namespace ostrel {
namespace {

using Stellen = std::vector<TextStelle>;

bool ziffer(char16_t z) { return z >= '0' && z <= '9'; }
bool grossbuchstabe(char16_t z) { return z >= 'A' && z <= 'Z'; }
bool leerraum(char16_t z) { return z == ' ' || z == '\n'; }  // a tab ends a column: nothing goes on behind it
bool wortzeichen(char16_t z) { return ziffer(z) || grossbuchstabe(z) || (z >= 'a' && z <= 'z') || z == '_'; }

// Unit for unit: every kind of blank is one, every kind of hyphen and of apostrophe, and the digits of all scripts.
std::u16string vereinheitlicht(std::u16string_view text) {
  std::u16string aus(text);
  for (char16_t& z : aus) {
    if (const int32_t wert = z < 0x600 ? -1 : u_charDigitValue(z); wert >= 0) z = char16_t('0' + wert);
    if (z == 0xA0 || z == 0x202F || z == 0x3000 || (z >= 0x2000 && z <= 0x200B)) z = ' ';
    if (z == '\r' || z == '\f' || z == 0x2028 || z == 0x2029) z = '\n';
    if (istTrennstrich(z) || z == 0x2212 || (z >= 0x2010 && z <= 0x2015)) z = '-';
    if (z == 0x2018 || z == 0x2019 || z == 0x02BC || z == 0xB4 || z == '`') z = '\'';
    if (istHochgestellt(z)) z = '*';  // a footnote is no part of the number before it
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
  const std::string pruefziffern = iban.substr(2, 2);
  if (FORM.teile(iban).empty() || pruefziffern < "02" || pruefziffern > "98") return false;
  std::ranges::rotate(iban, iban.begin() + 4);
  int rest = 0;
  for (const char z : iban) {
    const int wert = z <= '9' ? z - '0' : z - 'A' + 10;
    rest = (rest * (wert < 10 ? 10 : 100) + wert) % 97;
  }
  return rest == 1;
}

// People type "de12 8605 …", too.
std::u16string mitGrossemLand(std::u16string_view text) {
  static const Muster KLEIN("(?<![\\p{L}\\d])[a-z]{2}\\d\\d(?: ?[a-z\\d]{4}){3,8}");
  std::u16string aus(text);
  for (const TextStelle& s : alle(KLEIN, text))
    for (size_t i = s.von; i < s.bis; ++i)
      if (aus[i] >= 'a' && aus[i] <= 'z') aus[i] = char16_t(aus[i] - 'a' + 'A');
  return aus;
}

Stellen ibans(std::u16string_view getippt) {
  const std::u16string text = mitGrossemLand(getippt);
  Stellen aus;
  for (size_t i = 0; i + 15 <= text.size(); ++i) {
    if (!grossbuchstabe(text[i])) continue;
    // A full cell of a table, or a label, reads as one word with the account behind it.
    const bool land = ibanLaenge(std::string{char(text[i]), char(text[i + 1])}).has_value();
    if (!land && i > 0 && wortzeichen(text[i - 1]) && text[i - 1] != '_') continue;
    const Kette k = kette(text, i, 34, true, land);  // "D E 8 9" in the boxes of a form, "DE89-3704-0044"
    if (k.zeichen.size() < 15 || !grossbuchstabe(char16_t(k.zeichen[1])) || !ziffer(char16_t(k.zeichen[2])) ||
        !ziffer(char16_t(k.zeichen[3])))
      continue;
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
  // Forms print "DE" before the boxes; what was filled in stands elsewhere in the text. In Poland nobody writes "PL".
  static const Muster OHNE_LAND(
      "(?<![\\w.,])(?:\\d{2}(?:[ \\t\\n]\\d{4}){6}|\\d{2}(?:[ \\t\\n]\\d{4}){4}[ \\t\\n]\\d{2}|"
      "\\d(?:[ \\t\\n]\\d){25}|\\d(?:[ \\t\\n]\\d){19}|\\d{26}|\\d{20})(?![.,]?\\w)");
  for (const TextStelle& s : alle(OHNE_LAND, text)) {
    std::string ziffern = zuUtf8(text.substr(s.von, s.bis - s.von));
    std::erase_if(ziffern, [](char z) { return z <= ' '; });
    if (ibanGueltig((ziffern.size() > 20 ? "PL" : "DE") + ziffern)) aus.push_back(s);
  }
  return aus;
}

// Where an account ends that goes on in the next line, with as many digits as its country has. Mistyped ones do, too.
std::optional<size_t> endeInNaechsterZeile(std::u16string_view text, size_t ziffernAb, size_t ziffern, size_t hier) {
  constexpr size_t GRUPPE = 4;  // fewer digits may count what follows
  const Kette k = kette(text, ziffernAb, ziffern, false, false);
  if (k.zeichen.size() < ziffern || ziffern - hier < GRUPPE) return {};
  const size_t ende = k.enden.back();
  const bool zahlGehtWeiter =
      ende + 1 < text.size() && (text[ende] == ',' || text[ende] == '.') && ziffer(text[ende + 1]);
  return zahlGehtWeiter || (ende < text.size() && wortzeichen(text[ende])) ? std::nullopt : std::optional(ende);
}

// "DE89 3704 0044 0532 01": what a narrow cell cuts off tells nearly all of an account.
Stellen abgeschnittene(std::u16string_view text) {
  constexpr size_t GENUG = 12, BENANNT = 4;  // digits; numbers for taxes have fewer than the first
  static const Muster NAME("(?:IBAN|Konto|verbindung|account)[: \\t]{0,3}$", {.ohneGrossKlein = true});
  Stellen aus;
  for (size_t i = 0; i + BENANNT + 2 <= text.size(); ++i) {
    if (!grossbuchstabe(text[i]) || !grossbuchstabe(text[i + 1]) || !ziffer(text[i + 2])) continue;
    const auto laenge = ibanLaenge(std::string{char(text[i]), char(text[i + 1])});
    if (!laenge || (i > 0 && grossbuchstabe(text[i - 1]))) continue;
    // What is written without blanks ends with the first one.
    const size_t anfang = std::min(text.find_first_not_of(u"0123456789", i + 2), text.size());
    const size_t grenze = anfang > i + GENUG ? anfang : std::min(text.find_first_of(u"\t\n", i), text.size());
    const Kette k = kette(text.substr(0, grenze), i + 2, *laenge, false, false);
    const size_t davor = std::min<size_t>(i, 16);
    if (k.zeichen.size() < (NAME.suchen(text.substr(i - davor, davor)) ? BENANNT : GENUG) ||
        k.zeichen.size() + 2 >= *laenge || k.zeichen < "02" || k.zeichen >= "99")
      continue;
    size_t ende = k.enden.back();
    if (ende < text.size() && (text[ende] == '/' || text[ende] == '-')) continue;
    ende = endeInNaechsterZeile(text, i + 2, *laenge - 2, k.zeichen.size()).value_or(ende);
    aus.push_back({i, ende});
    i = ende - 1;
  }
  return aus;
}

// On scans digits may be misread or missing, so that the check fails: "DE75 5121 0800 1245 wi". The rest of its place
// goes, too.
Stellen verleseneIbans(std::u16string_view text) {
  constexpr size_t WENIGSTE_ZIFFERN = 10;
  Stellen aus;
  for (size_t i = 0; i + WENIGSTE_ZIFFERN < text.size(); ++i) {
    // Behind a full cell of a table there is no blank.
    const bool anfang = grossbuchstabe(text[i]) && grossbuchstabe(text[i + 1]) &&
                        (i == 0 || !grossbuchstabe(text[i - 1]) || (i > 1 && ziffer(text[i - 2])));  // a misread digit
    const auto laenge = anfang ? ibanLaenge(std::string{char(text[i]), char(text[i + 1])}) : std::nullopt;
    if (!laenge) continue;
    // "1ISK0070123456" is a meter: no account has these digits there, but text recognition reads "DEO06" for "DE06".
    const std::u16string_view pruefziffern = text.substr(i + 2, 2);
    if (i > 0 && wortzeichen(text[i - 1]) && (pruefziffern < u"02" || pruefziffern > u"98")) continue;
    constexpr size_t UMSATZSTEUER = 9;  // digits of "DE123456789"
    if (std::min(text.find_first_not_of(u"0123456789", i + 2), text.size()) == i + 2 + UMSATZSTEUER) continue;
    size_t ende = i + 2, ziffern = 0;
    for (size_t k = i + 2; k < text.size() && ziffern + 2 < *laenge; ++k) {
      if (ziffer(text[k]))
        ++ziffern, ende = k + 1;
      else if (std::u16string_view(u" .,-\n").find(text[k]) == text.npos)
        break;
    }
    if (ziffern < WENIGSTE_ZIFFERN) continue;
    const size_t fehlende = *laenge - 2 - ziffern, grenze = std::min(text.find_first_of(u"\t\n", ende), text.size());
    if (fehlende > 0) ende = std::min(grenze, ende + fehlende + fehlende / 4 + 1);
    aus.push_back({i, ende});
  }
  return aus;
}

// "Konto 532 013 000, BLZ 370 400 44": accounts before there were IBANs. Short numbers are those of a ledger.
Stellen konten(std::u16string_view text) {
  constexpr size_t NAH = 60;
  // Numbers in groups of three go on in the next line.
  static const std::string GRUPPE = "(?:[ ./\\-]|(?<=[ .:\\n\\t]\\d{3}) ?\\n(?=\\d{3}(?!\\d)))?",
                           VORHER = "[ .:\\n\\t]{1,4}(?!\\d\\d?\\.\\d\\d?\\.)";
  static const Muster BLZ("(?<!\\p{L})(?:BLZ|Bankleitzahl|sort code|routing(?: number| no\\.?)?)" + VORHER +
                              "(\\d(?:(?:[ ./\\-]| ?\\n)?\\d){7}|\\d(?:[ \\-]?\\d){5}|\\d{9})(?!\\d|[.,]\\d)",
                          {.ohneGrossKlein = true}),
      KONTO(
          "(?<!\\p{L})(?:(?:Giro|Spar|Bank|Gemeinschafts|Ander|Darlehens|Tagesgeld|Festgeld|Verrechnungs|Gehalts|P-|"
          "Pfändungsschutz)?Konto(?:[- ]?(?:nummer|Nr\\.?))?|"
          "(?:Bank|Konto)verbindung|"
          "Kto(?:\\.?[- ]?Nr)?\\.?|(?:bank )?account(?: number| no\\.?)?|acct\\.?|hesap (?:no\\.?|numarası))" +
              VORHER + "(\\d(?:" + GRUPPE + "\\d){2,15})(?!\\d|[.,]\\d| ?(?:€|EUR))",
          {.ohneGrossKlein = true});
  Stellen aus;
  for (const MusterTreffer& t : BLZ.alle(text)) aus.push_back({t.gruppen[0]->first, t.gruppen[0]->second});
  static const Muster BEIDE("(?<![\\d/])(?:[1-8]\\d{7} ?/ ?\\d{6,10}|\\d{6,10} ?/ ?[1-8]\\d{7})(?![\\d/])");
  std::ranges::copy(alle(BEIDE, text), std::back_inserter(aus));
  // "Postscheckkonto Leipzig 123 45"
  static const Muster POST(
      "Post(?:scheck|giro)-?(?:konto|kto\\.?|amt)(?:-?Nr\\.?)?:?(?: \\p{L}[\\p{L}./]+){0,3}[ \\n]{1,2}"
      "(\\d(?:[ \\-]?\\d){3,10})(?!\\d|[.,]\\d)",
      {.ohneGrossKlein = true}),
      NOLU("(\\d[\\d \\-]{5,20}\\d) (?:no[’']?lu|numaralı) hesa[bp]", {.ohneGrossKlein = true}),
      BEI_DER_BANK("^,? (?:bei|b\\.)[^\\d\\n]{1,40}(?:kasse|bank)(?!\\p{L})", {.ohneGrossKlein = true});
  for (const Muster* m : {&POST, &NOLU})
    for (const MusterTreffer& t : m->alle(text)) aus.push_back({t.gruppen[0]->first, t.gruppen[0]->second});
  // "Kabel Süd | P-Konto" ends a row of a table, and the next one begins with its own number.
  const auto naechsteReihe = [&](const MusterTreffer& t, const TextStelle& nummer) {
    const size_t ende = text.substr(0, nummer.von).rfind(u'\n');
    if (ende == text.npos || ende < t.von || text.substr(nummer.bis, 1) != u"\t") return false;
    const size_t zelle = text.substr(0, ende).find_last_of(u"\t\n");
    return zelle != text.npos && text[zelle] == u'\t';
  };
  const Stellen banken = aus;
  for (const MusterTreffer& t : KONTO.alle(text)) {
    constexpr auto LANG = 6;
    const TextStelle nummer{t.gruppen[0]->first, t.gruppen[0]->second};
    if (naechsteReihe(t, nummer)) continue;
    const bool bankDabei =
        BEI_DER_BANK.suchen(text.substr(nummer.bis, NAH)) || std::ranges::any_of(banken, [&](const TextStelle& b) {
          return b.von < nummer.bis + NAH && nummer.von < b.bis + NAH;
        });
    if (bankDabei || std::ranges::count_if(text.substr(nummer.von, nummer.bis - nummer.von), ziffer) >= LANG)
      aus.push_back(nummer);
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
    if (!ziffer(text[i]) || text[i] == '0' || (i > 0 && wortzeichen(text[i - 1]))) continue;
    const bool mitten = i > 1 && ziffer(text[i - 2]) && (text[i - 1] == ' ' || text[i - 1] == '-');
    if (mitten && (text[i] < '2' || text[i] > '6')) continue;  // no card begins so: the rest of another number
    const Kette k = kette(text, i, 19, false, true);
    std::optional<size_t> kurz;
    for (size_t n = 13; n <= k.zeichen.size(); ++n) {
      const size_t ende = k.enden[n - 1];
      if (n == 14 && text[i] != '3') continue;  // the French number of a company passes the same check
      if ((ende < text.size() && wortzeichen(text[ende])) || !luhn(std::string_view(k.zeichen).substr(0, n))) continue;
      aus.push_back({i, ende});
      if (!kurz) kurz = ende;
    }
    if (kurz) i = *kurz - 1;
  }
  return aus;
}

// ---------------------------------------------------------------- telephones

constexpr int WENIGSTE = 7, WENIGSTE_AUSLAND = 10, WENIGSTE_AMERIKA = 13, MEISTE = 15;  // digits

// A number goes on in the next line only when it is not whole yet: "0176 / 98 76 54|32" has eleven digits at least.
bool gehtWeiter(std::u16string_view nummer, std::u16string_view rest, int ziffern) {
  static const Muster MOBIL("^(?:0|(?:\\+|00)49[ /\\-()0]{0,5})1[567]");
  const int danach = int(std::ranges::find_if(rest, [](char16_t z) { return !ziffer(z); }) - rest.begin());
  const bool ausland = nummer[0] == '+' || nummer.starts_with(u"00");  // two digits in place of the first 0
  const int ganz = (alle(MOBIL, nummer).empty() ? 10 : 11) + ausland;
  if (nummer.find(u"(0)") != nummer.npos) --ziffern;  // nobody dials it
  if (nummer.starts_with(u"00")) ziffern -= 2;        // in place of "+"
  return ziffern < ganz && ziffern + danach <= 13;
}

// In the next line another number begins, a postcode or an amount: "88374|04580 Leipzig", "4711-0|69,50". Behind a
// whole number it may be the next one of a list, too, or that of the tax office: "0341 4711-0|007 Ott",
// "0341 47110|21/815/08150".
bool andereZeile(std::u16string_view danach, bool ganz) {
  constexpr size_t NAH = 16;
  static const Muster ANFANG("^(?:0\\d{3}|\\d{5} \\p{Lu}|\\d{1,3}(?:\\.\\d{3})*,\\d\\d(?!\\d))"),
      LAUFEND("^(?:0\\d\\d?[ \\t]\\p{Lu}|\\d{2,3}/\\d{3,4}/\\d{4,5}(?!\\d)|\\d\\d(?: \\d{3}){3}(?!\\d))");
  return ANFANG.suchen(danach.substr(0, NAH)) || (ganz && LAUFEND.suchen(danach.substr(0, NAH)));
}

Stellen daten(std::u16string_view text);

// Whether another number begins at this group, behind one of so many digits: "0341 / 555 01 23" is one.
bool neueNummer(std::u16string_view rest, int davor) {
  int hier = 0;
  for (size_t i = 0; i < rest.size() && hier < WENIGSTE; ++i) {
    if (i > 0 && (rest[i] == '+' || (rest[i] == '0' && !wortzeichen(rest[i - 1])))) break;
    if (rest[i] == '\n' && davor + hier <= 12) break;
    hier += ziffer(rest[i]);
  }
  return hier >= WENIGSTE || davor + hier > MEISTE;
}

// "4711 0815 22  0341 444-120": behind the end of an item's number stands a whole one.
bool ganzeNummer(std::u16string_view rest) {
  constexpr int SICHER = 9;  // digits
  int hier = 0;
  for (size_t i = 0; i < rest.size() && (i == 0 || rest[i] != '0' || wortzeichen(rest[i - 1])); ++i)
    hier += ziffer(rest[i]);
  return hier >= SICHER;
}

// Several numbers stand in a row: each begins with "+" or "0".
void reiheTeilen(std::u16string_view text, const TextStelle& reihe, Stellen& aus) {
  size_t start = reihe.von, ende = reihe.von;
  int ziffern = 0;
  bool offen = true;
  const auto fertig = [&] {
    // "0180 5 555 012 (14 ct/min)"
    if (const size_t auf = text.substr(start, ende - start).rfind(u'('); auf != text.npos && auf > 0)
      if (text.substr(start + auf, ende - start - auf).find(u')') == text.npos) {
        const size_t davor = text.find_last_of(u"0123456789", start + auf);
        ziffern -= int(std::ranges::count_if(text.substr(davor + 1, ende - davor - 1), ziffer));
        ende = davor + 1;
      }
    const std::u16string_view anfang = text.substr(start, 3);  // "0034 5521" is a member, "0012345678" a meter
    const int wenigste = anfang == u"001" ? WENIGSTE_AMERIKA : anfang.starts_with(u"00") ? WENIGSTE_AUSLAND : WENIGSTE;
    if (ziffern >= wenigste) aus.push_back({start, ende});
    ziffern = 0;
  };
  for (size_t i = reihe.von; i < reihe.bis; ++i) {
    const char16_t z = text[i];
    const std::u16string_view rest = text.substr(i, reihe.bis - i);
    const bool anfang = (z == '+' || z == '0') && (i == reihe.von || !wortzeichen(text[i - 1]));
    const bool vorwahl = text[start] == '+' || text.substr(start, 2) == u"00";
    const bool neue =
        ziffern >= WENIGSTE ? z == '+' || neueNummer(rest, ziffern) : ziffern > 0 && !vorwahl && ganzeNummer(rest);
    if (anfang && (!offen || neue)) {
      fertig();
      start = i;
      offen = true;
    }
    if (offen && z == '\n' &&
        ((ziffern > 0 && andereZeile(text.substr(i + 1), ziffern >= WENIGSTE)) ||
         (ziffern >= WENIGSTE && !gehtWeiter(text.substr(start, i - start), rest.substr(1), ziffern)))) {
      fertig();
      offen = false;
    }
    if (!offen || !ziffer(z)) continue;
    if (ziffern == MEISTE) {  // something else stands behind it, or it is none
      while (ende > start && ziffer(text[ende - 1])) --ende, --ziffern;
      while (ende > start && !ziffer(text[ende - 1])) --ende;
      fertig();
      offen = false;
      continue;
    }
    ++ziffern;
    ende = i + 1;
  }
  if (offen) fertig();
}

// "Kundennummer 0815 4711"; the tax number "048/815/08155", "4711/24", and "0100-0200": behind an area code no number
// begins with 0.
bool heisstAnders(std::u16string_view text, const TextStelle& t) {
  static const Muster GETEILT("^(?:\\+|\\(|0\\d{2,4}[ /\\-]+[1-9]\\d|0\\d(?:[ .]\\d\\d){4}$|01[567]\\d{8,9}$)"),
      KEINE(
          "^(?:\\d{2,3}/\\d{3,4}/\\d{4,5}|0\\d{2,5}/(?:19|20)?\\d\\d|0\\d+/(?:19|20)\\d\\d/.*)$|"
          "^0(?![789]00|180)[2-9]\\d{1,4}[ /\\-]{1,3}0|"
          // "0020-2024", "04103-17", "0113-0118", "04-12345-06"; "01 02 03 04 05 07", "03000 03040", "005|006|007"
          "^00\\d\\d-\\n?(?:19|20)\\d\\d(?!\\d)|"
          "^(?:0\\d{4}-\\d\\d|0\\d{3}-0\\d{3}|0[2-9]-\\d{4,5}(?:-\\d\\d?)?)$|"
          "^0\\d(?: \\d\\d){5,}$|^0\\d{4}(?: 0\\d{4})+$|^0\\d\\d?(?:\\n0\\d\\d?){2,}$|"
          "^\\d(?:\\n\\d){4,}$");                                           // a column of points
  static const Muster KENNUNG("(?<!TEL)(?<!FAX)(?<=[A-Z]{2}|[A-Z]\\d)-$");  // "SWM-0030145678"
  const std::u16string_view nummer = text.substr(t.von, t.bis - t.von);
  // In a column all have the name of the first.
  size_t anfang = t.von;
  const auto form = [](std::u16string_view zeile) {
    std::u16string aus(zeile);
    std::ranges::replace_if(aus, ziffer, u'0');
    return aus;
  };
  while (anfang > nummer.size() + 1 && text[anfang - 1] == '\n' && text[anfang - nummer.size() - 2] == '\n' &&
         form(text.substr(anfang - nummer.size() - 1, nummer.size())) == form(nummer))
    anfang -= nummer.size() + 1;
  return nummer[0] != '+' && !nenntTelefon(text.substr(0, t.von)) &&
         (KENNUNG.suchen(text.substr(t.von - std::min<size_t>(t.von, 4), std::min<size_t>(t.von, 4))) ||
          KEINE.suchen(nummer) || nenntAndereNummer(text.substr(0, anfang), GETEILT.suchen(nummer).has_value()));
}

// "1 85 05 78 006 084 36" is one number: in the middle of another one only a whole one begins, with its area code.
bool mittenInAnderer(std::u16string_view text, const TextStelle& t) {
  static const Muster GANZ("^(?:\\+|0(?!1[0-4][ \\-])\\d{2,4}[ /\\-]{1,3}[1-9]|0\\d{9})");  // "L-55 012 345-7"
  // "SR-2024-|0779137" is read without the end of its line, too.
  if (t.von > 2 && text[t.von - 1] == '\n' && (text[t.von - 2] == '-' || text[t.von - 2] == '/') &&
      wortzeichen(text[t.von - 3]))
    return true;
  if (t.von < 2 || !ziffer(text[t.von - 2])) return false;
  if (text[t.von - 1] == '-') return true;  // "I/1-024-10/52"
  const bool davor = text[t.von - 1] == ' ' || text[t.von - 1] == '\t' || text[t.von - 1] == '/';
  return davor && alle(GANZ, text.substr(t.von, t.bis - t.von)).empty();
}

// "Teléfono 912 345 678", "Tel. 55123": numbers without a code, where the text says what they are.
void benannteTelefone(std::u16string_view text, Stellen& aus) {
  static const Muster BENANNT(
      "(?<!\\p{L})(?:Tel|Telefon|Fernruf|Fernspr(?:echer)?|Ruf(?=[.:])|Telefax|Fax|Fon|Mobil|Handy|(?:Telefon|Mobil|"
      "Handy|Fax|Ruf)"
      "nummer|Durchwahl|Hotline|"
      "Phone|"
      "Telephone|Mobile|Cell|Tél|Téléphone|Portable|Teléfono|Telefono|Móvil|Cellulare|Telefone|Telemóvel|Celular|kom|"
      "Telefonu|komórkowy|stacjonarny|służbowy|domowy|pod numer(?:em)?|Kontakt(?=: ?\\d)|"
      "GSM|"
      "Cep|Faks|WhatsApp|тел|телефон|моб|факс|τηλ|τηλέφωνο|κιν|κινητό|φαξ|telefonszám|هاتف|هاتفه|جوال|موبايل|تلفن|"
      "טלפון|טל|נייד)(?!\\p{L})(?:[-. ]{0,2}Nr|\\.? "
      "\\p{L}+\\.?(?=:? ?(?:\\d{3}[ .\\-]?\\d{3}[ .\\-]?\\d{3}|\\d\\d \\d{3} \\d\\d \\d\\d|8 ?\\()))?([.:][.: "
      "\\t\\n]{0,3}|[ \\t]{1,3})"
      "((?>[+(]?\\d(?:[ /()\\-\\n]{0,3}\\d|\\.\\d)*))(?!\\w|,\\d| ?(?:Uhr|€|EUR|DM|CHF|ct|Min|Std|Seiten))",
      {.ohneGrossKlein = true});
  for (const MusterTreffer& t : BENANNT.alle(text)) {
    const TextStelle nummer{t.gruppen[1]->first, t.gruppen[1]->second};
    const auto ziffern = size_t(std::ranges::count_if(text.substr(nummer.von, nummer.bis - nummer.von), ziffer));
    const size_t vorher = aus.size();
    if (ziffern >= size_t(WENIGSTE)) reiheTeilen(text, nummer, aus);
    // Also "0049 221", which a narrow cell cuts off, "Fernruf 2 34" and "Tel. 4517"; but "Telefon 1200, Porto 300".
    const std::u16string_view name = text.substr(t.von, 4);
    const char16_t trenner = text[t.gruppen[0]->first];
    const size_t kuerzeste = name == u"Fern" || name == u"FERN" ? 2
                             : trenner == '.' || trenner == ':' ? 4
                             : trenner == ' '                   ? 6
                                                                : 5;
    if (aus.size() == vorher && ziffern >= kuerzeste) aus.push_back(nummer);
  }
}

// "0341 555-120, Fax -121": what is dialled in place of the last digits.
void durchwahlen(std::u16string_view text, Stellen& aus) {
  constexpr size_t NAH = 45;
  static const Muster BENANNT(
      "(?<!\\p{L})(?:(?:Tel|Telefon|Telefax|Fax|Fon|Phone)(?!\\p{L})[.: \\t\\n]{0,3}(?=-|\\d{3,4}-\\d)|"
      "(?:Durchwahl|DW|App\\.|Apparat|ext\\.?|extension)(?!\\p{L})[: \\t\\n]{0,3})"
      "((?:\\d{3,4})?-?\\d{1,5})(?![\\d/\\-]|[.,]\\d)",
      {.ohneGrossKlein = true}),
      DANACH(
          "^(?:(?:[ \\n]{0,2}(?:[,;/]|und|oder|bis|bzw\\.|u\\.|o\\.|or|and))[ "
          "\\n]{0,2}|\\)[^\\d\\t]{1,35}\\((?=-\\d{1,5}\\)))"
          "(-\\d{1,5})(?![\\d/\\-]|[.,]\\d)");
  const auto dazu = [&](const MusterTreffer& t) { aus.push_back({t.gruppen[0]->first, t.gruppen[0]->second}); };
  for (const MusterTreffer& t : BENANNT.alle(text)) dazu(t);
  for (size_t i = 0; i < aus.size(); ++i)  // with those that are added here
    if (const auto t = DANACH.suchen(text.substr(aus[i].bis, NAH))) {
      const size_t ab = aus[i].bis;
      aus.push_back({ab + t->gruppen[0]->first, ab + t->gruppen[0]->second});
    }
}

// "0176 5550123 oder 22 81 907": from the same place one dials no code.
void ohneVorwahl(std::u16string_view text, Stellen& aus) {
  constexpr size_t NAH = 60;
  static const Muster DANACH(
      "^(?: \\([^()\\d]{1,20}\\))? (?:oder|bzw\\.|or|lub|veya) (?:bei \\p{Lu}[\\p{L}\\-]+ )?"
      "(\\d\\d[ \\n]\\d{3}(?:[ \\n]\\d\\d){2}|\\d{3}(?:[ \\n]\\d{3}){2}|\\d{2,4}(?: ?\\d{2,4}){1,3})"
      "(?!\\w|[.,:/\\-] ?\\d| \\d| ?(?:Uhr|€|EUR|Euro|DM|CHF|%|\\p{L}{1,3}[²³]?(?!\\p{L})))");
  constexpr auto KURZ = 5, LANG = 9;  // digits
  for (size_t i = 0; i < aus.size(); ++i)
    if (const auto t = DANACH.suchen(text.substr(aus[i].bis, NAH))) {
      const TextStelle nummer{aus[i].bis + t->gruppen[0]->first, aus[i].bis + t->gruppen[0]->second};
      const auto ziffern = std::ranges::count_if(text.substr(nummer.von, nummer.bis - nummer.von), ziffer);
      if (ziffern >= KURZ && ziffern <= LANG && text[nummer.von] != '0') aus.push_back(nummer);
    }
}

// No number begins behind a decimal point or runs into a date.
Stellen telefone(std::u16string_view text) {
  static const Muster REIHE(
      "(?:(?<![\\w+])|(?<=Tel|Fax|fon|fax))(?<!\\d[.,])(?<!(?:19|20)\\d\\d[\\-/])(?<!\\d{4} \\d{4} )"
      "(?:\\+|0(?!00))[\\d \\n/\\-()]{5,}\\d(?:(?!\\w)|(?=Tel|Fax|Mobil|E-?Mail|www))"),
      AMERIKA(
          "(?<![\\w+])(?<!\\d[.,\\-])(?:\\+?1[ .\\-]?)?(?:\\(\\d{3}\\)[ \\n]?|\\d{3}[ .\\-]\\n?)\\d{3}[ .\\-]\\n?\\d{4}"
          "(?![\\w]|[.,\\-]\\d)");
  static const Muster PUNKTE(
      "(?<![\\w+.,])(?!\\d\\d\\.[01]\\d\\.\\d{1,4}(?![.\\d]))(?>(?:\\+\\d{1,3}|0(?!00)\\d{1,4})(?:\\.\\d{2,8}){1,5}(?:-"
      "\\d{1,5})?)(?!\\w|,\\d)");
  // "08/2014 – 02/2019", months below one another, the postcodes "08001-08010" and "MA 02139-4307", and "14:03"
  static const Muster SPANNE(
      "(?<![\\d/])\\d\\d?/(?:19|20)\\d\\d ?- ?\\d\\d?/(?:19|20)\\d\\d(?!\\d)|"
      "(?<![\\d/])(?:0[1-9]|1[0-2])/(?:19|20)\\d\\d(?=[\\t\\n]|$)|(?<!\\d)0\\d{4} ?- ?0\\d{4}(?!\\d)|"
      "(?<=(?<!\\p{L})[A-Z]{2} )0\\d{4}-\\d{4}(?!\\d)|"
      "(?<![\\d:])(?:[01]?\\d|2[0-3]):[0-5]\\d(?![\\d:/\\-])|"
      "(?<![\\d.])[0-3]\\d\\.[01]\\d\\.(?=[ \\t\\n])");  // the day of the next entry
  std::u16string nurNummern(text);
  for (const Stellen& andere : {daten(text), alle(SPANNE, text), ibans(text), konten(text), abgeschnittene(text)})
    for (const TextStelle& t : andere) std::fill(nurNummern.begin() + t.von, nurNummern.begin() + t.bis, u'.');
  Stellen aus = alle(AMERIKA, nurNummern);
  for (const Muster* muster : {&REIHE, &PUNKTE})
    for (const TextStelle& reihe : alle(*muster, nurNummern)) reiheTeilen(nurNummern, reihe, aus);
  benannteTelefone(nurNummern, aus);
  std::erase_if(aus, [&](const TextStelle& t) {
    return heisstAnders(text, t) || mittenInAnderer(text, t) ||
           text.substr(t.von, t.bis - t.von).find(u"//") != text.npos;
  });
  for (TextStelle& t : aus)  // "(0341) 555 0123"
    if (t.von > 0 && text[t.von - 1] == '(' && text.substr(t.von, t.bis - t.von).find(u')') != text.npos) --t.von;
  durchwahlen(nurNummern, aus);
  ohneVorwahl(nurNummern, aus);
  return aus;
}

// ---------------------------------------------------------------- dates

// "13. November", "den 24.10.": days without a year, where nothing else is written so.
Stellen tageImJahr(std::u16string_view text) {
  static const std::string TAG = "(?:0?[1-9]|[12]\\d|3[01])", KURZ = TAG + "\\. ?(?:0?[1-9]|1[0-2])\\.(?!\\d)",
                           NAMEN = [] {  // "5 out of 10", "2. Set"
                             std::vector<std::string> aus{"Mai", "(?-i:May)"};
                             for (const std::string_view monat : MONATSNAMEN)
                               for (const std::string& name : geteilt(monat, "|"))
                                 if (utf16Laenge(name) > 3) aus.push_back(name);
                             return verbunden(aus, "|");
                           }();
  static const Muster NAME("(?<![\\d/\\-])(?<!\\d[.,])(?<!des )(?<!rue du )" + TAG +
                               "(?:\\.[ \\n]{0,2}(?:Jan|Feb|Mär|Mrz|Apr|Jun|Jul|Aug|Sep|Okt|Nov|Dez)(?!\\p{L})\\.?|"
                               "(?:\\.[ \\n]{1,2}|(?:er|º|st|nd|rd|th)? )(?:de |of )?(?:" +
                               NAMEN + ")(?!\\p{L}))(?: \\d\\d(?=[,.;)\\t\\n]|$)(?![.,]\\d))?",
                           {.ohneGrossKlein = true}),
      AM("(?<!\\p{L})(?:am|vom|den|dem|seit|ab|zum|(?:Datum|Termine?|Tag):?|(?:Mon|Diens|Donners|Frei|Sams|Sonn)tag,?|"
         "Mittwoch,?|(?:Mo|Di|Mi|Do|Fr|"
         "Sa|So)(?:\\.,?|,))[ \\n](" +
             KURZ + ")",
         {.ohneGrossKlein = true});
  static const Muster ZELLE(
      "(?:(?<![^\\t\\n])|(?<=: ))(?:0[1-9]|[12]\\d|3[01])\\.(?:0[1-9]|1[0-2])\\.(?![^\\t\\n])");  // in a statement
  Stellen aus = alle(NAME, text);
  std::ranges::copy(alle(ZELLE, text), std::back_inserter(aus));
  for (const MusterTreffer& t : AM.alle(text)) aus.push_back({t.gruppen[0]->first, t.gruppen[0]->second});
  return aus;
}

// "12./13.11.2024", "3. und 4. März", "am 1.10. und am 1.11.": the other days that belong to dates.
void nachbartage(std::u16string_view text, Stellen& daten) {
  constexpr size_t NAH = 20;
  static const std::string TAG = "(?:0?[1-9]|[12]\\d|3[01])\\.", MONAT = "(?:0?[1-9]|1[0-2])\\.",
                           UND = "(?: ?[/\\-] ?|,? (?:und|u\\.|oder|bis)[ \\n](?:zum |am |vom |dem |den )?)";
  static const Muster DAVOR("(?<![\\w.,/\\-])(" + TAG + "(?:" + MONAT + ")?)" + UND + "$"),
      DANACH("^" + UND + "(" + TAG + MONAT + ")(?!\\d)");
  const auto dazu = [&](const std::optional<MusterTreffer>& t, size_t ab) {
    if (!t) return;
    const TextStelle tag{ab + t->gruppen[0]->first, ab + t->gruppen[0]->second};
    if (std::ranges::none_of(daten, [&](const TextStelle& d) { return d.von < tag.bis && tag.von < d.bis; }))
      daten.push_back(tag);
  };
  const auto verbindet = [](char16_t z) { return z == ' ' || z == '/' || z == '-' || z == ','; };
  for (size_t i = 0; i < daten.size(); ++i) {  // with those that are added here
    const auto [von, bis] = daten[i];
    const size_t ab = von - std::min(von, NAH);
    if (von > ab && verbindet(text[von - 1])) dazu(DAVOR.suchen(text.substr(ab, von - ab)), ab);
    if (bis < text.size() && verbindet(text[bis])) dazu(DANACH.suchen(text.substr(bis, NAH)), bis);
  }
}

Stellen daten(std::u16string_view text) {
  const auto buchstabe = [](char16_t z) { return u_isalpha(z) != 0; };
  if (std::ranges::none_of(text, ziffer) ||  // long tables have thousands of such cells
      (text.find_first_of(u"./-") == text.npos && std::ranges::none_of(text, buchstabe)))
    return {};
  static const std::string TAG = "(?:0?[1-9]|[12]\\d|3[01])", MONAT = "(?:0?[1-9]|1[0-2])", LEER = "[ \\n]{1,2}",
                           ANFANG = "(?<!\\d)(?<!\\d\\.)", ENG = "[ \\n]{0,2}",
                           NAME = "(?:" + ersetzt(verbunden({MONATSNAMEN.begin(), MONATSNAMEN.end()}, "|"), " ", LEER) +
                                  "|marta|juna|jula)(?!\\p{L})\\.?";  // names of people, where no year follows
  static const std::array<Muster, 9> DATUM{
      Muster(ANFANG + TAG + "\\." + ENG + "(?:" + MONAT + "|[IVX]{1,4}) ?\\." + ENG + "\\d{4}(?!\\d)"),
      Muster("(?<!Wohnung )(?<!WE )(?<!Version )(?<!Nr\\. )(?<!Ziffer )(?<!§ )" + ANFANG + TAG + "\\.(?:(?:" + MONAT +
             "|[IVX]{1,4})\\.|[ ]" + MONAT + "\\.[ ]|[ ][1-9]\\.)\\d{2}(?!\\.?\\d)"),
      Muster("(?<!\\d)\\d{4}([-/.])(?:0[1-9]|1[0-2])\\1(?:0[1-9]|[12]\\d|3[01])(?!\\d)"),
      Muster("(?<![\\d\\-])" + TAG + "-" + MONAT + "-(?:19|20)\\d{2}(?![\\d\\-])"),
      Muster("(?<![\\d/\\-])(?:" + TAG + "/" + MONAT + "|" + MONAT + "/" + TAG + ")/(?:\\d{4}|\\d{2})(?![\\d/])"),
      Muster("(?<!\\d)" + TAG + "(?:\\.|er|º|st|nd|rd|th|[»”\"])?" + ENG + "(?:de |of )?" + NAME + "(?:[ \\n]de|,)?" +
                 ENG + "\\d{4}(?!\\d)",
             {.ohneGrossKlein = true}),
      Muster("(?<!\\p{L})" + NAME + LEER + TAG + "(?:st|nd|rd|th)?," + ENG + "\\d{4}(?!\\d)", {.ohneGrossKlein = true}),
      Muster("(?<!\\d)(?:19|20)\\d\\d\\." + LEER + NAME + LEER + TAG + "(?!\\d)",
             {.ohneGrossKlein = true}),  // Hungarian
      Muster("(?:\\d{4} ?年 ?)?\\d{1,2} ?月 ?\\d{1,2} ?日")};
  Stellen aus = tageImJahr(text);
  for (const Muster& m : DATUM) std::ranges::copy(alle(m, text), std::back_inserter(aus));
  nachbartage(text, aus);
  return aus;
}

// ---------------------------------------------------------------- the rest

// A blank may be the end of a line.
std::string mitZeilenenden(std::string_view ausdruck) {
  std::string aus;
  for (size_t i = 0; i < ausdruck.size(); ++i) {
    const bool maskiert = ausdruck[i] == '\\' && i + 1 < ausdruck.size();
    if (maskiert) ++i;
    const std::string_view rest = ausdruck.substr(i);
    const size_t klammer = ausdruck.find_last_of("[]", i);
    const bool bereich = klammer != ausdruck.npos && ausdruck[klammer] == '[' && rest.size() > 2 && rest[1] == '-' &&
                         rest[2] != ']';  // "[ -~]": no class can begin one
    if (ausdruck[i] == ' ' && !bereich)
      aus += "\\s";
    else
      aus.append(maskiert ? "\\" : "") += ausdruck[i];
  }
  return aus;
}

// Where lines end, "." ends, too: ".+" would take the rest of the page.
std::u16string mitZeilen(const Lesetext& l, std::u16string_view text) {
  std::u16string aus = l.text;
  for (size_t i = 0; i < aus.size(); ++i) {
    const size_t von = size_t(l.stelle[i]), bis = i + 1 < aus.size() ? size_t(l.stelle[i + 1]) : text.size();
    if (aus[i] == ' ' && vereinheitlicht(text.substr(von, bis - von)).find(u'\n') != text.npos) aus[i] = '\n';
  }
  return aus;
}

Stellen eigene(std::u16string_view text, const MusterSuche& suche) {
  const std::string begriff = getrimmt(suche.begriff);
  Stellen aus;
  if (begriff.empty()) return aus;
  if (!suche.regulaer) {
    const std::u16string name = zuUtf16(begriff);
    for (const auto& [von, bis] : Suchbegriff(name, {.erkannt = suche.erkannt}).in(text))
      if (!nurTeil(text, size_t(von), size_t(bis), name)) aus.push_back({size_t(von), size_t(bis)});
    return aus;
  }
  // To people "Ö" is a letter: "\bÖzdemir\b" must not miss the name.
  const Muster muster("(*UCP)" + mitZeilenenden(begriff), {.ohneGrossKlein = true});
  aus = alle(muster, vereinheitlicht(text));
  for (const Lesetext& l : lesarten(text))
    for (const TextStelle& t : alle(muster, mitZeilen(l, text)))
      aus.push_back({size_t(l.stelle[t.von]), size_t(l.ende[t.bis - 1])});
  return aus;
}

Stellen suchen(SchwaerzMuster muster, std::u16string_view text) {
  // "ada(at)example.org" is meant for people, too; text recognition reads blanks around the "@".
  static const std::string AT = "(?: ?@ ?|%40| ?[\\[({](?:at|ät|@)[\\])}] ?)",
                           PUNKT = "(?:\\.| ?[\\[(](?:dot|punkt|\\.)[\\])] ?)", NAME = "[\\p{L}\\p{N}\\-]+";
  static const Muster EMAIL("[\\p{L}\\p{N}._%+\\-]+" + AT + NAME + "(?:" + PUNKT + NAME + ")*" + PUNKT + "\\p{L}{2,}",
                            {.ohneGrossKlein = true});
  switch (muster) {
    case SchwaerzMuster::email:
      return alle(EMAIL, text);
    case SchwaerzMuster::telefon:
      return telefone(text);
    case SchwaerzMuster::iban: {
      Stellen aus = ibans(text);
      std::ranges::copy(konten(text), std::back_inserter(aus));
      return aus;
    }
    case SchwaerzMuster::kreditkarte: {
      Stellen aus = karten(text);
      for (const TextStelle& iban : ibans(text))
        std::erase_if(aus, [&](const TextStelle& k) { return k.von > iban.von && k.bis <= iban.bis; });
      return aus;
    }
    case SchwaerzMuster::datum:
      return daten(text);
  }
  return {};
}

// Text recognition takes digits for letters: "O341 555 0l23" is a number all the same. Unit for unit.
std::u16string mitZiffern(std::u16string_view text) {
  constexpr std::u16string_view BUCHSTABEN = u"OoQDlI|!SsBZz", ZIFFERN = u"0000111155822";
  const auto verlesen = [&](char16_t z) { return BUCHSTABEN.find(z) != text.npos; };
  const auto trennt = [](char16_t z) { return z <= ' ' || z == TRENNMARKE; };
  std::u16string aus(text);
  bool zahlDavor = false;
  for (size_t von = 0, bis = 0; von < text.size(); von = bis) {
    if (trennt(text[von])) {
      bis = von + 1;
      continue;
    }
    bis = size_t(std::find_if(text.begin() + long(von), text.end(), trennt) - text.begin());
    // The line of a table stands before it; the letters of its country stay.
    if (bis - von > 1 && text[von] == '|' && grossbuchstabe(text[von + 1])) ++von;
    const bool land = bis - von > 3 && grossbuchstabe(text[von]) && grossbuchstabe(text[von + 1]) &&
                      !(zahlDavor && verlesen(text[von]) && verlesen(text[von + 1]));
    const std::u16string_view wort = text.substr(von + 2 * land, bis - von - 2 * land);
    const auto ziffern = std::ranges::count_if(wort, ziffer), buchstaben = std::ranges::count_if(wort, verlesen);
    const bool zahl = (ziffern > 0 || (zahlDavor && buchstaben > 0)) && std::ranges::all_of(wort, [&](char16_t z) {
                        return ziffer(z) || verlesen(z) || std::u16string_view(u"+-/().,:;").find(z) != text.npos;
                      });
    for (size_t i = von + 2 * land; zahl && i < bis; ++i)
      if (const size_t ort = BUCHSTABEN.find(text[i]); ort != text.npos) aus[i] = ZIFFERN[ort];
    zahlDavor = zahl;
  }
  return aus;
}

// The text without some of its ends of lines, each unit with its place.
template <class F>
Lesetext ohneUmbrueche(std::u16string_view text, F&& faelltWeg) {
  Lesetext aus;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '\n' && faelltWeg(i)) continue;
    aus.text += text[i];
    aus.stelle.push_back(int(i));
    aus.ende.push_back(int(i) + 1);
  }
  return aus;
}

// Long addresses go on in the next line of a narrow column: what stands before is a line of its own, and no whole one.
bool adresseGehtWeiter(std::u16string_view text, size_t umbruch) {
  static const Muster GANZ("@[\\p{L}\\p{N}.\\-]+\\.\\p{L}{2,}$"),
      TEIL("^[\\p{L}\\p{N}._%+\\-]*[@._][\\p{L}\\p{N}._%+@\\-]*$");
  const auto grenze = [](char16_t z) { return z == '\n' || z == '\t'; };
  size_t von = umbruch;
  while (von > 0 && !grenze(text[von - 1])) --von;
  const std::u16string_view davor = text.substr(von, umbruch - von), dahinter = text.substr(umbruch + 1);
  if (davor.ends_with(u'.') && dahinter.size() > 1 && grossbuchstabe(dahinter[0]) && !grossbuchstabe(dahinter[1]))
    return false;  // with the address a sentence ends
  const auto ende = std::find_if(text.begin() + long(umbruch) + 1, text.end(), grenze);
  const size_t danach = size_t(ende - text.begin()) - umbruch - 1;
  return danach <= davor.size() && !alle(TEIL, davor).empty() && alle(GANZ, davor).empty();
}

// Printed forms have a box for each sign: "Telefon 0 3 4 1 …", with tabs where the boxes are wide.
Lesetext ohneKaestchen(std::u16string_view text) {
  constexpr size_t WENIGSTE = 8;  // boxes
  const auto trennt = [](char16_t z) { return z == ' ' || z == '\t'; };
  const auto allein = [&](size_t i) {
    return i < text.size() && (ziffer(text[i]) || grossbuchstabe(text[i])) && (i == 0 || text[i - 1] <= ' ') &&
           (i + 1 == text.size() || text[i + 1] <= ' ');
  };
  Lesetext aus;
  for (size_t von = 0, bis = 0; von < text.size(); von = bis) {
    bis = von + 1;
    while (allein(von) && bis < text.size() && trennt(text[bis]) && allein(bis + 1)) bis += 2;
    const size_t schritt = bis - von > 2 * WENIGSTE - 2 ? 2 : 1;
    for (size_t i = von; i < bis; i += schritt) {
      aus.text += text[i];
      aus.stelle.push_back(int(i));
      aus.ende.push_back(int(i) + 1);
    }
  }
  return aus;
}

// Only what fills a row of boxes: tables have rows of single digits, too.
Stellen inKaestchen(std::u16string_view text, const std::set<SchwaerzMuster>& muster) {
  static const Muster TAG("(?<![\\w.,])(?:0[1-9]|[12]\\d|3[01])(?:0[1-9]|1[0-2])(?:19|20)\\d\\d(?!\\w)");
  const Lesetext l = ohneKaestchen(text);
  Stellen aus;
  if (l.text.size() == text.size()) return aus;
  for (const SchwaerzMuster m : muster)
    for (const TextStelle& s : m == SchwaerzMuster::datum ? alle(TAG, l.text) : suchen(m, l.text)) {
      const TextStelle hier{size_t(l.stelle[s.von]), size_t(l.ende[s.bis - 1])};
      const bool kaestchen = hier.bis - hier.von == 2 * (s.bis - s.von) - 1,
                 ganz = (s.von == 0 || l.text[s.von - 1] <= ' ') && (s.bis == l.text.size() || l.text[s.bis] <= ' ');
      if (kaestchen && ganz && (m != SchwaerzMuster::telefon || nenntTelefon(text.substr(0, hier.von))))
        aus.push_back(hier);
    }
  return aus;
}

// What is divided at the end of a line: behind a hyphen or a slash, and addresses anywhere. `roh` still tells hyphens
// of divided words from others.
Stellen getrennte(std::u16string_view text, std::u16string_view roh, const MusterSuche& suche) {
  Stellen aus;
  const auto dazu = [&](const Lesetext& l, SchwaerzMuster m) {
    for (const TextStelle& s : suchen(m, l.text)) aus.push_back({size_t(l.stelle[s.von]), size_t(l.ende[s.bis - 1])});
  };
  const auto hinterStrich = [&](size_t i) { return i > 0 && (text[i - 1] == '-' || text[i - 1] == '/'); };
  const Lesetext striche = ohneUmbrueche(text, hinterStrich);
  if (striche.text.size() < text.size())
    for (const SchwaerzMuster m : suche.muster) dazu(striche, m);
  if (!suche.muster.contains(SchwaerzMuster::email)) return aus;
  for (const Lesetext& l : lesarten(roh)) dazu(l, SchwaerzMuster::email);
  dazu(ohneUmbrueche(text, [&](size_t i) { return adresseGehtWeiter(text, i); }), SchwaerzMuster::email);
  return aus;
}

}  // namespace

std::vector<TextStelle> musterBereiche(std::u16string_view roh, const MusterSuche& suche) {
  const std::u16string text = vereinheitlicht(roh);
  Stellen gefunden = eigene(roh, suche);
  const auto muster = [&](std::u16string_view hier) {
    for (const SchwaerzMuster m : suche.muster) std::ranges::copy(suchen(m, hier), std::back_inserter(gefunden));
    if (!suche.muster.empty()) std::ranges::copy(getrennte(hier, roh, suche), std::back_inserter(gefunden));
  };
  muster(text);
  std::ranges::copy(inKaestchen(text, suche.muster), std::back_inserter(gefunden));
  if (suche.muster.contains(SchwaerzMuster::iban) && !suche.ganze)
    std::ranges::copy(abgeschnittene(text), std::back_inserter(gefunden));
  if (suche.erkannt) {
    const std::u16string ziffern = mitZiffern(text);
    if (ziffern != text) muster(ziffern);
    if (suche.muster.contains(SchwaerzMuster::iban))
      std::ranges::copy(verleseneIbans(ziffern), std::back_inserter(gefunden));
  }
  if (const Lesetext zitat = ohneZitatzeichen(roh); !suche.muster.empty() && zitat.text.size() < roh.size()) {
    MusterSuche ohneBegriff = suche;
    ohneBegriff.begriff.clear();
    for (const TextStelle& s : musterBereiche(zitat.text, ohneBegriff))
      gefunden.push_back({size_t(zitat.stelle[s.von]), size_t(zitat.ende[s.bis - 1])});
  }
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

std::vector<TextStelle> musterBereiche(std::u16string_view text, const MusterSuche& suche, std::u16string_view name) {
  if (name.empty()) return musterBereiche(text, suche);
  std::u16string ganz(name);
  const size_t anfang = (ganz += u": ").size();
  ganz += text;
  Stellen aus;
  for (const TextStelle& s : musterBereiche(ganz, suche))
    if (s.bis > anfang) aus.push_back({std::max(s.von, anfang) - anfang, s.bis - anfang});
  return aus;
}

}  // namespace ostrel
