/*
 * Reads and writes dates by patterns such as "dd.mm.yyyy HH:MM". `musterTeile` cuts a pattern into
 * parts; for reading, `nehmen` takes each part off the front of the typed text and fills a
 * `Gelesen`, which checks the whole at the end, and for writing, `datumSchreiben` turns each part
 * into text. On top of these, `datumWie` tries a list of patterns in order and writes the first
 * match in the wanted form, and `mitJahr` completes a day and month. Input that no pattern reads
 * is given back as typed.
 */
#include "l10n/datum.h"

#include <unicode/dtfmtsym.h>

#include <algorithm>
#include <ctime>
#include <utility>
#include <vector>

#include "grund/text.h"
#include "grund/zahl.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

using namespace std::chrono;

// The pattern cut into its letters ("dd") and what stands between them. A backslash makes a letter plain text.
struct MusterTeil {
  char art;  // 0: plain text
  std::string text;
};
// Equal neighbours of one kind join into one part, so "dd.mm.yyyy" gives five: "dd", ".", "mm",
// ".", "yyyy". A backslash at the very end has nothing to protect and is plain text itself.
std::vector<MusterTeil> musterTeile(std::string_view muster) {
  std::vector<MusterTeil> teile;
  for (size_t i = 0; i < muster.size(); ++i) {
    const bool woertlich = muster[i] == '\\' && i + 1 < muster.size();
    const char c = muster[woertlich ? ++i : i];
    const char art = !woertlich && std::string_view("dmyHhMst").find(c) != std::string_view::npos ? c : '\0';
    if (teile.empty() || teile.back().art != art) teile.push_back({art, ""});
    teile.back().text += c;
  }
  return teile;
}

std::vector<std::string> monatsnamen(const std::string& sprache, bool kurz) {
  UErrorCode fehler = U_ZERO_ERROR;
  const icu::DateFormatSymbols alle(icu::Locale(sprache.c_str()), fehler);
  int32_t anzahl = 0;
  const icu::UnicodeString* texte =
      alle.getMonths(anzahl, icu::DateFormatSymbols::FORMAT,
                     kurz ? icu::DateFormatSymbols::ABBREVIATED : icu::DateFormatSymbols::WIDE);
  std::vector<std::string> aus(static_cast<size_t>(anzahl));
  for (int32_t i = 0; i < anzahl; ++i) texte[i].toUTF8String(aus[size_t(i)]);
  return aus;
}

std::string wochentag(const year_month_day& tag, bool kurz) {
  UErrorCode fehler = U_ZERO_ERROR;
  const icu::DateFormatSymbols alle(icu::Locale(Sprache::aktiv().c_str()), fehler);
  int32_t anzahl = 0;
  const icu::UnicodeString* texte =
      alle.getWeekdays(anzahl, icu::DateFormatSymbols::FORMAT,
                       kurz ? icu::DateFormatSymbols::ABBREVIATED : icu::DateFormatSymbols::WIDE);
  std::string aus;
  // ICU counts weekdays from 1 for Sunday and leaves entry 0 unused, while c_encoding gives Sunday
  // 0.
  texte[weekday(sys_days(tag)).c_encoding() + 1].toUTF8String(aus);
  return aus;
}

// The month whose name begins the text, in the longest spelling; the name's length.
std::pair<int, size_t> monatVorn(std::string_view text) {
  // Month 0 with length 0 means that no name fits.
  std::pair<int, size_t> bester{};
  const std::string t = klein(text.substr(0, 40));
  // Month names of every listed language count, not only those of the active one.
  for (const auto& [sprache, eigener] : Sprache::namen())
    for (const bool kurz : {false, true}) {
      const auto namen = monatsnamen(sprache, kurz);
      for (size_t i = 0; i < namen.size(); ++i) {
        std::string name = klein(namen[i]);
        // The longest match wins, whatever the order of languages: for "june 5", "jun" must not
        // win over "june", or the "e" would be left over and the reading fail.
        if (t.starts_with(name) && name.size() > bester.second) bester = {int(i) + 1, name.size()};
        // Abbreviations may end in a point in the locale data; people may type them with it or
        // without.
        if (name.ends_with('.')) name.pop_back();
        if (t.starts_with(name) && name.size() > bester.second) bester = {int(i) + 1, name.size()};
      }
    }
  return bester;
}

// "tt" of the end is written before the hour counts: both are put together at last.
struct Gelesen {
  // What the pattern does not ask for keeps these values. `mitJahr` depends on 2000 being a leap
  // year: "29.02." passes the check here and is then checked again in the real year.
  int tag = 1, monat = 1, jahr = 2000, stunde = 0, minute = 0, sekunde = 0;
  std::optional<bool> nachmittags{};

  std::optional<Datum> datum() const {
    const year_month_day d{year(jahr), month(unsigned(monat)), day(unsigned(tag))};
    int h = stunde;
    if (nachmittags) {
      if (h < 1 || h > 12) return {};
      // 12 am becomes 0, 12 pm stays 12 and 3 pm becomes 15.
      h = h % 12 + (*nachmittags ? 12 : 0);
    }
    // `ok` turns down days that their month lacks, such as 31 February, and months outside 1 to
    // 12; the parts were stored without such a check.
    if (!d.ok() || h > 23 || minute > 59 || sekunde > 59) return {};
    return Datum{d, hours(h) + minutes(minute) + seconds(sekunde)};
  }
};

// `dicht`: the next number follows at once, as in "ddmmyyyy".
bool zahlNehmen(std::string_view& rest, const MusterTeil& teil, bool dicht, Gelesen& aus) {
  const size_t ziffern = std::min(rest.find_first_not_of("0123456789"), rest.size());
  // Only where another number follows directly is the run of digits cut to the pattern's length.
  // Elsewhere the whole run counts, so "2026" does not pass for "yy" with "26" left over.
  const size_t stellen = dicht ? std::min(ziffern, teil.text.size()) : ziffern;
  const bool jahr = teil.art == 'y', genau = teil.art == 'M' || teil.art == 's';  // "7:5" is half typed
  // A year needs exactly as many digits as the pattern has letters, minutes and seconds need two,
  // and day, month and hour take one or two.
  if (stellen == 0 || (jahr ? stellen != teil.text.size() : stellen > 2) || (genau && stellen != 2)) return false;
  int zahl = int(*ganzLesen(rest.substr(0, stellen)));
  rest.remove_prefix(stellen);
  // Two digits mean 1950 to 2049: "49" is 2049, "50" is 1950.
  if (jahr && stellen == 2) zahl += zahl < 50 ? 2000 : 1900;
  int& ziel = teil.art == 'd'   ? aus.tag
              : teil.art == 'm' ? aus.monat
              : jahr            ? aus.jahr
              : teil.art == 'M' ? aus.minute
              : teil.art == 's' ? aus.sekunde
                                : aus.stunde;
  ziel = zahl;
  return true;
}

bool nehmen(std::string_view& rest, const MusterTeil& teil, bool dicht, Gelesen& aus) {
  const auto weg = [&](size_t n) {
    rest.remove_prefix(n);
    return true;
  };
  // Plain text must stand there exactly as in the pattern, blanks included.
  if (teil.art == 0) return rest.starts_with(teil.text) && weg(teil.text.size());
  if (teil.art == 't') {
    // One letter is enough, in either case and whatever the pattern's length: "p", "PM" and "pm"
    // all mean afternoon.
    const std::string t = kleinAscii(rest.substr(0, 2));
    if (t.empty() || (t[0] != 'a' && t[0] != 'p')) return false;
    aus.nachmittags = t[0] == 'p';
    return weg(t.size() > 1 && t[1] == 'm' ? 2 : 1);
  }
  // A weekday name is skipped without comparing it with the date; it ends at the first blank,
  // comma, point or digit.
  if (teil.art == 'd' && teil.text.size() > 2) return weg(std::min(rest.find_first_of(" ,.0123456789"), rest.size()));
  // Where no month name fits, a number is accepted in its place, so "5" also satisfies "mmm".
  if (teil.art == 'm' && teil.text.size() > 2)
    if (const auto [monat, laenge] = monatVorn(rest); monat) {
      aus.monat = monat;
      return weg(laenge);
    }
  return zahlNehmen(rest, teil, dicht, aus);
}

}  // namespace

Datum datumVon(Zeitpunkt zeit) {
  const std::time_t sekunden = system_clock::to_time_t(zeit);
  std::tm t{};
  localtime_r(&sekunden, &t);
  return {year(t.tm_year + 1900) / month(unsigned(t.tm_mon) + 1) / day(unsigned(t.tm_mday)),
          hours(t.tm_hour) + minutes(t.tm_min) + seconds(t.tm_sec)};
}

std::optional<Datum> datumLesen(std::string_view text, std::string_view muster) {
  Gelesen aus;
  // `rest` is a view into this string, which must therefore live until the end of the reading.
  const std::string getippt = getrimmt(text);
  std::string_view rest = getippt;
  if (rest.empty()) return {};
  const std::vector<MusterTeil> teile = musterTeile(muster);
  for (size_t i = 0; i < teile.size(); ++i)
    if (!nehmen(rest, teile[i], i + 1 < teile.size() && teile[i + 1].art != 0, aus)) return {};
  // Text left over after the last part makes the reading fail. This lets callers try one pattern
  // after another without a short one matching the start of a longer text.
  return rest.empty() ? aus.datum() : std::nullopt;
}

std::string datumSchreiben(const Datum& datum, std::string_view muster) {
  const auto& [tag, uhrzeit] = datum;
  const int stunde = int(uhrzeit / hours(1));
  // "May 17, 2026": only English has this order, and nobody there reads "Mai".
  const bool englisch = muster.starts_with("mmm") && muster.find('d') != muster.npos;
  std::string aus;
  for (const auto& [art, text] : musterTeile(muster)) {
    const size_t n = text.size();
    const auto zahl = [&](int wert) {
      const std::string ziffern = std::to_string(wert);
      // Pads to two digits at most, when the pattern has more than one letter: 5 is "05" for "dd"
      // and "5" for "d".
      aus += (ziffern.size() < 2 && n > 1 ? "0" : "") + ziffern;
    };
    switch (art) {
      case 'd':
        n > 2 ? void(aus += wochentag(tag, n == 3)) : zahl(int(unsigned(tag.day())));
        break;
      case 'm':
        n > 2 ? void(aus += monatsnamen(englisch ? "en" : Sprache::aktiv(), n == 3)[unsigned(tag.month()) - 1])
              : zahl(int(unsigned(tag.month())));
        break;
      case 'y':
        // Fewer than four letters give the year within its century: 2005 is "05" for "yy".
        zahl(n < 4 ? int(tag.year()) % 100 : int(tag.year()));
        break;
      case 'H':
        zahl(stunde);
        break;
      case 'h':
        // Hour 0 gives 12, hour 13 gives 1.
        zahl((stunde + 11) % 12 + 1);
        break;
      case 'M':
        zahl(int(uhrzeit / minutes(1)) % 60);
        break;
      case 's':
        zahl(int(uhrzeit.count() % 60));
        break;
      case 't':
        aus += std::string(stunde < 12 ? "am" : "pm").substr(0, n);
        break;
      default:
        aus += text;
    }
  }
  return aus;
}

std::string_view datumMuster() { return Sprache::aktiv() == "en" ? "yyyy-mm-dd" : DATUM_MUSTER; }
std::string datumText(Zeitpunkt zeit) { return datumSchreiben(datumVon(zeit), datumMuster()); }

std::string datumWie(std::string_view muster, const std::string& getippt,
                     const std::optional<year_month_day>& spaetestens) {
  if (muster.empty()) muster = DATUM_MUSTER;
  const auto geschrieben = [&](Datum datum, std::string_view art) {
    // A two-digit year may be meant for the century before: with a latest day in 2026, "01.02.30"
    // is first read as 2030 and then moved to 1930. A year typed with four digits is left alone.
    if (spaetestens && datum.tag > *spaetestens && art.find("yyyy") == art.npos) datum.tag -= years(100);
    return datumSchreiben(datum, muster);
  };
  // `lang` is made from `kurz`, because replacing "yy" in a pattern that already has "yyyy" would
  // double it to eight letters.
  const std::string kurz = ersetzt(muster, "yyyy", "yy"), lang = ersetzt(kurz, "yy", "yyyy");
  const std::string tag = getrimmt(muster.substr(0, muster.find_first_of("Hh")));  // the time may be left out
  // The order decides, since the first pattern that reads the text wins: the wanted form comes
  // before the general ones. The entries are views, so `kurz`, `lang` and `tag` must outlive the
  // list.
  std::vector<std::string_view> arten{muster,       kurz,       lang,         tag,
                                      DATUM_MUSTER, "dd.mm.yy", "yyyy-mm-dd", "dd.mm.yyyy HH:MM"};
  const bool englisch = Sprache::aktiv() == "en";
  // Day-first dates with slashes are accepted at once only outside English; there they are weighed
  // against the month-first reading below.
  if (!englisch) arten.insert(arten.end(), {"dd/mm/yyyy", "dd/mm/yy"});
  for (const std::string_view art : arten)
    if (const auto datum = datumLesen(getippt, art)) return geschrieben(*datum, art);
  // "01021980", as forms with a cell for each digit ask for it. What begins with the year has another one read so.
  for (const std::string_view art : {"ddmmyyyy", "ddmmyy"})
    if (const auto datum = englisch ? std::nullopt : datumLesen(getippt, art);
        datum && datum->tag.year() >= 1900y && datum->tag.year() < 2100y)
      return geschrieben(*datum, art);
  // In English "03/04/2026" can be two days, and "12/31/2026" only one. Where the month is written as a word, its place
  // tells whose form it is, and the answer shows.
  const size_t wort = muster.find("mmm");
  // Empty when the pattern has no month as a word, true for "mmm d, yyyy" and false for "d mmm
  // yyyy".
  const std::optional<bool> monatZuerst = wort == muster.npos ? std::nullopt : std::optional(wort < muster.find('d'));
  for (const auto& [eine, andere] : {std::pair{"mm/dd/yyyy", "dd/mm/yyyy"}, {"mm/dd/yy", "dd/mm/yy"}}) {
    const auto a = englisch ? datumLesen(getippt, eine) : std::nullopt,
               b = englisch ? datumLesen(getippt, andere) : std::nullopt;
    // Settled when only one order gives a valid day, as for "12/31/2026", or both give the same,
    // as for "05/05/2026". Both patterns have the same year length, so `eine` can stand for either
    // in the century rule.
    if ((a || b) && (!a || !b || a == b)) return geschrieben(a ? *a : *b, eine);
    // Here both readings are valid and differ. Without a hint from the pattern neither is chosen,
    // and the typed text is returned.
    if (a && monatZuerst) return geschrieben(*monatZuerst ? *a : *b, eine);
  }
  return getippt;
}

// Usable as the limit for `datumWie`: in 2026 a typed "30" stays 2030, but becomes 1930 for a
// birthday, which cannot lie ahead.
year_month_day spaetesterTag(const Datum& heute, bool geburtstag) {
  return geburtstag ? heute.tag : heute.tag + years(11);
}

std::string mitJahr(const std::string& getippt, const Datum& heute) {
  for (const std::string_view art : {"dd.mm.", "dd.mm"})
    if (const auto datum = datumLesen(getippt, art)) {
      const year_month_day tag = heute.tag.year() / datum->tag.month() / datum->tag.day();
      // In a year without 29 February that day stays as typed.
      return tag.ok() ? datumSchreiben({tag}, DATUM_MUSTER) : getippt;
    }
  return getippt;
}

}  // namespace ostrel
