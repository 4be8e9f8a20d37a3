/*
 * Writes points in time as PDF date strings and reads them back. The writer without an offset
 * looks up the local one and hands over to the other, which prints the clock reading at that
 * offset. The reader takes the offset off again, so both directions deal in UTC seconds.
 */
#include "data/pdf_roh/datei/pdf_datum.h"

#include <cstdio>
#include <cstdlib>

#include "grund/text.h"

namespace ostrel {

std::string pdfDatum(std::time_t zeit, int versatzMinuten) {
  // Shifting first lets gmtime_r give the clock reading at that offset: 0 with 60 minutes prints
  // as D:19700101010000+01'00'.
  const std::time_t dort = zeit + versatzMinuten * 60;
  std::tm t{};
  gmtime_r(&dort, &t);
  char text[64];
  // The sign is printed apart from the hours, as -30 / 60 is 0 and would lose it.
  std::snprintf(text, sizeof text, "D:%d%02d%02d%02d%02d%02d%c%02d'%02d'", t.tm_year + 1900, t.tm_mon + 1, t.tm_mday,
                t.tm_hour, t.tm_min, t.tm_sec, versatzMinuten < 0 ? '-' : '+', std::abs(versatzMinuten) / 60,
                std::abs(versatzMinuten) % 60);
  return text;
}

std::string pdfDatum(std::time_t zeit) {
  std::tm t{};
  localtime_r(&zeit, &t);
  // tm_gmtoff is the offset at that very time, summer time included.
  return pdfDatum(zeit, int(t.tm_gmtoff / 60));
}

// The year must be there; each further part may be missing with all behind it. Parts beyond their range roll over.
std::optional<std::time_t> pdfDatumLesen(std::string_view text) {
  const std::string getrimmter = getrimmt(text);
  std::string_view rest = getrimmter;
  if (rest.starts_with("D:")) rest.remove_prefix(2);
  // Takes all the digits or none, so a failed read leaves rest untouched.
  const auto ziffern = [&](size_t anzahl) -> std::optional<int> {
    int wert = 0;
    for (size_t i = 0; i < anzahl; ++i) {
      if (i >= rest.size() || rest[i] < '0' || rest[i] > '9') return {};
      wert = wert * 10 + (rest[i] - '0');
    }
    rest.remove_prefix(anzahl);
    return wert;
  };
  const std::optional<int> jahr = ziffern(4);
  if (!jahr) return {};
  // Month, day, hour, minute, second; "D:202602" keeps day 1 and midnight.
  int teile[5] = {1, 1, 0, 0, 0};
  for (int& teil : teile) {
    const std::optional<int> wert = ziffern(2);
    if (!wert) break;
    teil = *wert;
  }
  while (rest.starts_with(' ')) rest.remove_prefix(1);
  int versatz = 0;
  if (rest.starts_with('+') || rest.starts_with('-')) {
    const int vorzeichen = rest[0] == '-' ? -1 : 1;
    rest.remove_prefix(1);
    versatz = ziffern(2).value_or(0) * 60;
    if (rest.starts_with('\'')) rest.remove_prefix(1);
    versatz = vorzeichen * (versatz + ziffern(2).value_or(0));
  }
  std::tm t{};
  t.tm_year = *jahr - 1900;
  t.tm_mon = teile[0] - 1;
  t.tm_mday = teile[1];
  t.tm_hour = teile[2];
  t.tm_min = teile[3];
  t.tm_sec = teile[4];
  // 12:00 at +01'00' becomes 11:00 UTC.
  return timegm(&t) - versatz * 60;
}

}  // namespace ostrel
