/*
 * Writes points in time as ISO text in local time and reads such text back. The reader moves one
 * position through the text with `ziffern`, `zeichen` and `mikros`, collects the fields in a
 * std::tm, and lets the C library turn them into seconds, as UTC when an offset is given and as
 * local time otherwise. The microseconds are kept apart from the seconds both ways, since std::tm
 * has no place for them.
 */
#include "grund/zeit.h"

#include <cstdio>
#include <ctime>

namespace ostrel {
namespace {

// Digits from `text` at `pos`, which moves on; nothing when there are fewer.
std::optional<int> ziffern(std::string_view text, size_t& pos, int anzahl) {
  // After a failure `pos` stays where the digits ended, so callers have to give up then.
  int wert = 0;
  for (int i = 0; i < anzahl; ++i, ++pos) {
    if (pos >= text.size() || text[pos] < '0' || text[pos] > '9') return {};
    wert = wert * 10 + (text[pos] - '0');
  }
  return wert;
}

// `eines` lists alternatives, of which one character must match. Without a match `pos` stays,
// which lets callers probe for optional parts.
bool zeichen(std::string_view text, size_t& pos, std::string_view eines) {
  if (pos >= text.size() || eines.find(text[pos]) == std::string_view::npos) return false;
  ++pos;
  return true;
}

// Fraction of a second in microseconds; further digits are dropped.
int mikros(std::string_view text, size_t& pos) {
  // The first digit counts 100000, so ".5" is 500000. From the seventh digit on `stelle` is 0, and
  // the digits are passed over without effect.
  int wert = 0, stelle = 100000;
  while (pos < text.size() && text[pos] >= '0' && text[pos] <= '9') {
    wert += (text[pos++] - '0') * stelle;
    stelle /= 10;
  }
  return wert;
}

}  // namespace

std::string isoText(Zeitpunkt zeit) {
  using namespace std::chrono;
  const auto us = floor<microseconds>(zeit.time_since_epoch()).count();
  // Keeps the fraction positive before 1970 too: -1 µs gives a rest of 999999 and second -1, not a
  // negative fraction.
  const auto rest = ((us % 1000000) + 1000000) % 1000000;
  const std::time_t sekunden = (us - rest) / 1000000;
  std::tm t{};
  localtime_r(&sekunden, &t);
  char puffer[80];
  std::snprintf(puffer, sizeof puffer, "%04d-%02d-%02dT%02d:%02d:%02d.%03d", t.tm_year + 1900, t.tm_mon + 1, t.tm_mday,
                t.tm_hour, t.tm_min, t.tm_sec, int(rest / 1000));
  std::string text = puffer;
  if (rest % 1000) {
    std::snprintf(puffer, sizeof puffer, "%03d", int(rest % 1000));
    text += puffer;
  }
  return text;
}

std::optional<Zeitpunkt> zeitpunktAus(std::time_t sekunden) {
  // Beyond this range the conversion to the clock's ticks could overflow. The second taken off
  // leaves room for the fraction that `isoLesen` adds afterwards.
  constexpr auto laengste = std::chrono::duration_cast<std::chrono::seconds>(Zeitpunkt::duration::max()).count() - 1;
  if (sekunden < -laengste || sekunden > laengste) return {};
  return std::chrono::system_clock::from_time_t(sekunden);
}

std::optional<Zeitpunkt> isoLesen(std::string_view text) {
  size_t pos = 0;
  const auto jahr = ziffern(text, pos, 4);
  if (!jahr || !zeichen(text, pos, "-")) return {};
  const auto monat = ziffern(text, pos, 2);
  if (!monat || !zeichen(text, pos, "-")) return {};
  const auto tag = ziffern(text, pos, 2);
  if (!tag || *monat < 1 || *monat > 12 || *tag < 1 || *tag > 31) return {};
  std::tm t{};
  t.tm_year = *jahr - 1900;
  t.tm_mon = *monat - 1;
  t.tm_mday = *tag;
  // Lets mktime find out whether summer time applies on that day.
  t.tm_isdst = -1;
  int us = 0;
  std::optional<int> versatz;  // seconds east of Greenwich
  // A date alone is valid and means midnight, local time.
  if (zeichen(text, pos, "T ")) {
    const auto stunde = ziffern(text, pos, 2);
    if (!stunde || !zeichen(text, pos, ":")) return {};
    const auto minute = ziffern(text, pos, 2);
    if (!minute || *stunde > 23 || *minute > 59) return {};
    t.tm_hour = *stunde;
    t.tm_min = *minute;
    if (zeichen(text, pos, ":")) {
      const auto sekunde = ziffern(text, pos, 2);
      if (!sekunde || *sekunde > 60) return {};
      t.tm_sec = *sekunde;
      if (zeichen(text, pos, ".,")) us = mikros(text, pos);
    }
    if (zeichen(text, pos, "Z")) {
      versatz = 0;
    } else if (pos < text.size() && (text[pos] == '+' || text[pos] == '-')) {
      const int richtung = text[pos++] == '-' ? -1 : 1;
      const auto h = ziffern(text, pos, 2);
      // The colon is optional: "+01:00" and "+0100" are the same.
      zeichen(text, pos, ":");
      const auto m = ziffern(text, pos, 2);
      if (!h || !m) return {};
      versatz = richtung * (*h * 3600 + *m * 60);
    }
  }
  if (pos != text.size()) return {};
  // The offset is east of Greenwich and therefore subtracted: 14:05+01:00 is 13:05 UTC.
  const std::time_t sekunden = versatz ? timegm(&t) - *versatz : std::mktime(&t);
  const auto zeit = zeitpunktAus(sekunden);
  return zeit ? std::optional(*zeit + std::chrono::microseconds(us)) : std::nullopt;
}

std::string uhrzeitText(Zeitpunkt zeit) {
  const std::string iso = isoText(zeit);
  return iso.substr(iso.find('T') + 1, 5);
}

}  // namespace ostrel
