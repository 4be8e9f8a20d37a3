/*
 * Checks that numbers in objects become shorter while strings, names and streams stay, and that
 * damaged files cause no writes outside the given bytes.
 */
#include "engine/zahlen_kuerzen.h"

#include <gtest/gtest.h>

#include <span>

#include "engine/test_pdf.h"

namespace ostrel {
namespace {

TEST(ZahlenKuerzen, NurZahlenDesAufbaus) {
  const std::string lang = "777.79999 -0.1 841.89001";
  // The escaped parenthesis and the nested pair try to end the string too early. The stream
  // contains "endobj", which must not end anything either; its length is both numbers plus the 8
  // characters between them.
  const Bytes vorher = pdfAusObjekten(
      {"<< /Type /Catalog /A [777.79999 -1027.80005 0.33333334 12 100000] /B (" + lang +
           "\\) (x) 841.89001) /C 841.89001 >>",
       "<< /Indirekt 3 0 R /Length 3 0 R /N.99999999 1.00000 >>\nstream\n" + lang + " endobj " + lang + "\nendstream",
       std::to_string(2 * lang.size() + 8)});
  std::string daten(vorher.text());
  zahlenKuerzen(daten);
  EXPECT_EQ(daten.size(), vorher.size());
  // 777.79999 has nine characters and 777.8 five, so four blanks join the one that was there.
  for (const std::string& da :
       {std::string("[777.8     -1027.8     0.33333334 12 100000]"), "(" + lang + "\\) (x) 841.89001)",
        std::string("/C 841.89    >>"), "stream\n" + lang + " endobj " + lang + "\nendstream",
        std::string("/N.99999999 1       >>")})
    EXPECT_NE(daten.find(da), std::string::npos) << da << "\n" << daten;
}

TEST(ZahlenKuerzen, BeschaedigtesBleibt) {
  const std::string heil(testPdf({{"", "/MediaBox [0 0 595.28003 841.89001]"}}).text());
  const std::string davor = "841.89001", danach = "00001 841.89001 ";  // would be shortened if it belonged to the file
  for (size_t i = 0; i < heil.size(); i += 7) {
    SCOPED_TRACE(i);
    // Three bytes are missing at every seventh place, which breaks keywords and shifts the offsets
    // behind them.
    const std::string kurz = heil.substr(0, i) + heil.substr(std::min(heil.size(), i + 3));
    std::string umgebung = davor + kurz + danach;
    zahlenKuerzen(std::span(umgebung).subspan(davor.size(), kurz.size()));
    EXPECT_EQ(umgebung.substr(0, davor.size()), davor);
    EXPECT_EQ(umgebung.substr(davor.size() + kurz.size()), danach);
  }
}

}  // namespace
}  // namespace ostrel
