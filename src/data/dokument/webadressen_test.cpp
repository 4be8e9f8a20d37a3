/*
 * Checks the address search on plain strings by comparing the targets, then the linking on a small
 * PDF whose address is broken over two lines. The second test feeds its own links back in, first
 * as outlines and then through a saved and reopened file, and expects no new ones.
 */
#include "data/dokument/webadressen.h"

#include <gtest/gtest.h>

#include "data/dokument/test_dokument.h"

namespace ostrel {
namespace {

std::vector<std::string> ziele(std::u16string_view text) {
  std::vector<std::string> aus;
  for (const Webadresse& a : webadressenFinden(text)) aus.push_back(a.ziel);
  return aus;
}

TEST(Webadressen, Finden) {
  // In the fourth case "a@b" lacks a top-level domain. In the sixth, "Weiter" has no sign of an
  // address and is not joined.
  const std::pair<const char16_t*, std::vector<std::string>> faelle[] = {
      {u"(siehe www.beispiel.de/a.) Ende", {"https://www.beispiel.de/a"}},
      {u"HTTPS://A.de, ada@example.org; http://b", {"HTTPS://A.de", "mailto:ada@example.org", "http://b"}},
      {u"https://u@a.de/x", {"https://u@a.de/x"}},
      {u"www.a a@b xwww.beispiel.de beispiel.de", {"https://www.a"}},
      {u"https://bei\u0002spiel.de/lang/\r\nweg/ziel.html und", {"https://bei-spiel.de/lang/weg/ziel.html"}},
      {u"https://a.de/\r\nWeiter im Text", {"https://a.de/"}},
      {u"https://a.de/\r\nhttps://b.de/", {"https://a.de/", "https://b.de/"}},
  };
  for (const auto& [text, soll] : faelle) EXPECT_EQ(ziele(text), soll) << zuUtf8(std::u16string_view(text));
}

TEST(Webadressen, ZweimalVerlinkenGibtKeineZweiten) {
  // The first line ends with a slash and "b/c.html" contains one, so both lines form one address.
  const auto b =
      geoeffnet(testPdf({{"BT /F1 12 Tf 50 700 Td (Mehr: https://a.de/lang/) Tj 0 -20 Td (b/c.html) Tj ET"}}));
  const auto neu = abwarten(webadressenVerlinken(b->seiten(), {}));
  ASSERT_EQ(neu.at(0).size(), 2u);  // one for each line
  EXPECT_EQ(neu.at(0)[1]->text, "https://a.de/lang/b/c.html");
  // The outline of the first line alone must hold back the link on the second line too.
  EXPECT_TRUE(abwarten(webadressenVerlinken(b->seiten(), {{0, {neu.at(0)[0]->umriss()}}})).empty());
  b->anmerkungenHinzufuegen(neu);
  const auto wieder = geoeffnet(abwarten(b->speichern()));
  std::map<int, std::vector<PdfRechteck>> da;
  for (const AnmerkungPtr& a : wieder->eintraege()[0]->anmerkungen) da[0].push_back(a->umriss());
  EXPECT_TRUE(abwarten(webadressenVerlinken(wieder->seiten(), da)).empty());
}

}  // namespace
}  // namespace ostrel
