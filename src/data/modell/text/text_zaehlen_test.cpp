/*
 * Checks the counts on joined words, blank lines and an emoji.
 */
#include "data/modell/text/text_zaehlen.h"

#include <gtest/gtest.h>

using namespace ostrel;

TEST(TextZaehlen, CountsWordsAsPeopleDo) {
  EXPECT_EQ(textZaehlen("E-Mail it’s a--b 3.5").woerter, 5);
  EXPECT_EQ(textZaehlen("Das ist z.B. ein E-Mail-Test, oder?"), (TextZaehlung{6, 35, 30, 1}));
  // Characters: 3 + 0 + 4; the emoji is one, but no word.
  EXPECT_EQ(textZaehlen("ä b\r\n\r\n\t🙂c "), (TextZaehlung{3, 7, 4, 2}));
  EXPECT_EQ(textZaehlen(""), TextZaehlung());
}
