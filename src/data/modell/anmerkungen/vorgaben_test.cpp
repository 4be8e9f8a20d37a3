// Display filters, tool presets and stamp texts.
#include <gtest/gtest.h>

#include "data/modell/anmerkungen/anzeige_filter.h"
#include "data/modell/anmerkungen/stempel_makros.h"
#include "data/modell/anmerkungen/werkzeug_vorgaben.h"

namespace ostrel {
namespace {

// The author has blanks around the name: hiding "Anna" must meet " Anna ", and showing " Anna"
// again must leave a filter equal to the untouched one.
TEST(AnzeigeFilter, Verbergen) {
  const AnmerkungPtr a = neueAnmerkung({.art = AnmerkungsArt::notiz, .autor = " Anna ", .ebene = "Plan"});
  const AnzeigeFilter alles;
  EXPECT_TRUE(alles.zeigt(*a));
  EXPECT_FALSE(alles.aktiv());
  EXPECT_FALSE(alles.mitAutor("Anna", false).zeigt(*a));
  EXPECT_EQ(alles.mitAutor("Anna", false).mitAutor(" Anna", true), alles);
  EXPECT_FALSE(alles.mitArt(AnmerkungsArt::notiz, false).zeigt(*a));
  EXPECT_FALSE(alles.mitStatus(KommentarStatus::keiner, false).zeigt(*a));
  EXPECT_FALSE((AnzeigeFilter{.unmarkierteVerbergen = true}.zeigt(*a)));
  // Gives false for "Plan" alone, and that is the answer on which `sichtbar` hides the annotation
  // unless ausAusgeblendetenEbenen is set.
  const auto versteckt = [](const std::string& ebene) { return ebene != "Plan"; };
  EXPECT_FALSE(alles.sichtbar(*a, versteckt));
  EXPECT_TRUE((AnzeigeFilter{.ausAusgeblendetenEbenen = true}.sichtbar(*a, versteckt)));
}

TEST(WerkzeugVorgaben, JeArt) {
  EXPECT_EQ(formatVorgaben(AnmerkungsArt::linie, 3).size(), 7u);
  EXPECT_TRUE(formatVorgaben(AnmerkungsArt::notiz, 3).empty());
  const auto kasten = formatVorgaben(AnmerkungsArt::textkasten, 3);
  // Seven plain colours, then seven clouds, so index 7 is the first cloud. Its fill is the red
  // made lighter: D3 becomes DA, and 2F becomes 4E.
  ASSERT_EQ(kasten.size(), 14u);
  EXPECT_EQ(kasten[7], (WerkzeugFormat{.name = "Rote Wolke",
                                       .farbe = 0xFFD32F2F,
                                       .breite = 3,
                                       .gefuellt = true,
                                       .fuellfarbe = 0xFFDA4E4E,
                                       .textfarbe = 0xFF000000,
                                       .wolkig = 2}));
  // The last of 7 + 7: measurements have inner dimensions with reversed arrows after the plain
  // colours.
  EXPECT_EQ(formatVorgaben(AnmerkungsArt::messung, 3)[13].anfang, Linienende::geschlossenerPfeilUmgedreht);
}

TEST(Stempel, Makros) {
  std::tm t{};
  // std::tm counts years from 1900 and months from 0, so this is 7 March 2026. With -1 mktime
  // finds out by itself whether summer time applies.
  t.tm_year = 126, t.tm_mon = 2, t.tm_mday = 7, t.tm_hour = 9, t.tm_min = 5, t.tm_isdst = -1;
  const Zeitpunkt zeit = std::chrono::system_clock::from_time_t(std::mktime(&t));
  const auto ersetzt = [&](const char* text, const char* datei) {
    // The author's name looks like a macro: it must come out trimmed and must not be replaced a
    // second time.
    return stempelMakrosErsetzen(text, " {seite} ", datei, 3, zeit);
  };
  EXPECT_EQ(ersetzt("{DATUM} {uhrzeit} {Autor} {datei} {seite}", "Bericht.PDF"), "07.03.2026 09:05 {seite} Bericht 3");
  // Unknown macros and a lone brace stay as they are, and ".pdf" goes only at the end of the name.
  EXPECT_EQ(ersetzt("{zeit} {datei} {", "b.pdf.bak"), "{zeit} b.pdf.bak {");
  EXPECT_EQ(anmerkungsZeit(zeit), "07.03.2026 09:05");
}

}  // namespace
}  // namespace ostrel
