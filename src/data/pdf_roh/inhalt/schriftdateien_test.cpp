// Embedded fonts with their letters in another order. Whatever damaged ones say, nothing is read beyond them.
#include <gtest/gtest.h>

#include "data/pdf_roh/datei/pdf_datei.h"
#include "data/pdf_roh/inhalt/cff.h"
#include "data/pdf_roh/inhalt/truetype.h"
#include "data/pdf_roh/inhalt/type1.h"
#include "grund/datei.h"

namespace ostrel {
namespace {

// An embedded font's unpacked data with /Length1 and /Length2 from its stream; for Type 1 they are
// the lengths of the clear and the encrypted part.
struct Schriftdatei {
  std::string daten{};
  size_t klar = 0, geheim = 0;
};

Schriftdatei schriftdatei(const std::string& name, const char* art) {
  const PdfDatei pdf(dateiLesen(OSTREL_QUELLEN "/tests/dateien/text/" + name));
  // The first stream under this key that can be unpacked counts. Without one an empty font comes
  // back.
  for (const int n : pdf.mitSchluessel(art)) {
    const PdfWert strom = pdf.aufloesen(pdf.objekt(n)[art]), dict = strom.stromDict();
    const auto laenge = [&](const char* teil) { return size_t(pdf.wert(dict, teil).ganz(0)); };
    if (const auto daten = pdf.stromDaten(strom))
      return {std::string(daten->text()), laenge("/Length1"), laenge("/Length2")};
  }
  return {};
}

// The order of first use goes; every code still means the same letter.
TEST(Schriftdateien, LettersGoByTheirNames) {
  const std::string alt = schriftdatei("buchstabenfolge_latein.pdf", "/FontFile3").daten;
  const std::optional<std::string> neu = cffNachNamen(alt);
  ASSERT_TRUE(neu);
  EXPECT_EQ(neu->size(), alt.size());
  EXPECT_NE(*neu, alt);
  // A font already ordered by names comes back the same, so repeating the step changes nothing.
  EXPECT_EQ(cffNachNamen(*neu), neu);
}

// Encodings find some letters only by them.
TEST(Schriftdateien, NamesStayWithTheirLetters) {
  const std::string alt = schriftdatei("buchstabenfolge.pdf", "/FontFile2").daten;
  // Glyphs 1 and 3 change places: the name entry of 1 turns up under 3, that of 2 stays, and "g7"
  // is no longer found.
  const auto neu =
      truetypeOrdnen(alt, {3, 2, 1}, truetypeTafeln(alt), {{1, {36}}, {2, {258, "eth"}}, {3, {258, "g7"}}});
  ASSERT_TRUE(neu);
  EXPECT_EQ(truetypeNamen(*neu), (Glyphnamen{{3, {36}}, {2, {258, "eth"}}}));
  for (size_t i = 0; i < neu->size(); ++i) truetypeNamen(neu->substr(0, i));
}

// Every byte once, and every length in larger steps.
template <class F>
void beschaedigen(const std::string& daten, F&& lesen) {
  // Larger data is sampled: 30000 bytes give a step of 20, hence 1500 places.
  const size_t schritt = std::max<size_t>(1, daten.size() / 1500);
  for (size_t i = 0; i < daten.size(); i += schritt) {
    for (const char c : {'\0', '\xFF', '\x7F'}) {
      std::string kaputt = daten;
      kaputt[i] = c;
      lesen(kaputt);
    }
    lesen(daten.substr(0, i));
  }
}

TEST(Schriftdateien, DamagedOnesAreRefused) {
  const Schriftdatei tt = schriftdatei("buchstabenfolge.pdf", "/FontFile2");
  // The whole font must work first; otherwise the damaged copies might be turned away at the start
  // and test little.
  ASSERT_TRUE(truetypeOrdnen(tt.daten, {3, 2, 1}, truetypeTafeln(tt.daten)));
  // Results don't matter here: the test fails if a call crashes or lets an exception out, such as
  // SchriftBeschaedigt.
  beschaedigen(tt.daten, [](const std::string& d) { truetypeOrdnen(d, {3, 2, 1}, truetypeTafeln(d)); });

  const Schriftdatei cff = schriftdatei("buchstabenfolge_cff.pdf", "/FontFile3");
  beschaedigen(cff.daten, [](const std::string& d) { cffOrdnen(d, {3, 2, 1}); });

  const Schriftdatei namen = schriftdatei("buchstabenfolge_latein.pdf", "/FontFile3");
  beschaedigen(namen.daten, [](const std::string& d) { cffNachNamen(d); });

  const Schriftdatei t1 = schriftdatei("buchstabenfolge_type1.pdf", "/FontFile");
  const Type1Datei ganz{t1.daten, t1.klar, t1.geheim};
  ASSERT_EQ(type1Namen(ganz).at(1), "Zdotaccent");
  ASSERT_TRUE(type1Ordnen(ganz, {{1, "k"}}));
  beschaedigen(t1.daten, [&](const std::string& d) {
    // The lengths stay those of the whole font, so in shortened data they can point past the end.
    const Type1Datei kaputt{d, t1.klar, t1.geheim};
    type1Namen(kaputt);
    type1Ordnen(kaputt, {{1, "k"}});
  });
}

}  // namespace
}  // namespace ostrel
