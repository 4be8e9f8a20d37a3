/*
 * Checks the reading of texts from the outside, mostly through `Suchbegriff`: a term is searched
 * in a raw text, and the places found are used to cut the piece out of that same raw text. A wrong
 * mapping back to the page thus shows as a wrong piece, even if the term was found. Most tests are
 * tables of cases run by one loop, where an empty expectation means that nothing may be found.
 * Terms that run over two pages go through `ueberSeiten`, and `ohneFussnote` is called directly.
 */
#include "grund/lesetext.h"

#include <gtest/gtest.h>

#include "grund/seitenwechsel.h"
#include "grund/suchbegriff.h"
#include "grund/text.h"

namespace ostrel {
namespace {

// What people take for the same word; the second text is searched for the first one.
TEST(Lesetext, DasselbeWort) {
  // The term comes first, then the text. Some pairs stand in both orders because term and text
  // must both be folded. The divided ones need different readings: "Vor- und" is found only if the
  // break is a blank, "123-45-6789" only if the hyphen stays and the break goes.
  const std::pair<const char16_t*, const char16_t*> gleiche[] = {{u"Aydın", u"AYDIN"},
                                                                 {u"AYDIN", u"Aydın"},
                                                                 {u"Çetin", u"ÇETİN"},
                                                                 {u"çetin", u"C\u0327ETI\u0307N"},
                                                                 {u"Straße", u"STRASSE"},
                                                                 {u"strasse", u"Straße"},
                                                                 {u"O'Neil", u"O’Neil"},
                                                                 {u"O’Neil", u"O'NEIL"},
                                                                 {u"Meier-Ott", u"Meier‑Ott"},
                                                                 {u"Meier–Ott", u"Meier-Ott"},
                                                                 {u"Müller", u"Mu\u0308ller"},
                                                                 {u"Mu\u0308ller", u"MÜLLER"},
                                                                 {u"öffnen", u"öﬀnen"},
                                                                 {u"ΣΟΦΟΣ", u"σοφος"},
                                                                 {u"Anna Ott", u"Anna\u202FOtt"},
                                                                 {u"Anna Ott", u"Anna\r\nOtt"},
                                                                 {u"Donau", u"Do\u00ADnau"},
                                                                 {u"ישראל", u"יִשְׂרָאֵל"},
                                                                 {u"123-45-6789", u"123-45-\r\n6789"},
                                                                 {u"Smith-Jones", u"Smith-\u0002Jones"},
                                                                 {u"Breitenbacher", u"Breiten\u0002bacher"},
                                                                 {u"Breitenbacher", u"Breiten-\r\nbacher"},
                                                                 {u"Hasselbach", u"Haſſel⸗\nbach"},
                                                                 {u"Smith/Jones", u"Smith/\r\nJones"},
                                                                 {u"Vor- und", u"Vor-\r\nund"},
                                                                 {u"\"Treu\"", u"„Treu“"},
                                                                 {u"😀", u"a😀b"}};
  for (const auto& [begriff, text] : gleiche)
    EXPECT_TRUE(Suchbegriff(begriff).stehtIn(text)) << zuUtf8(begriff) << " in " << zuUtf8(text);
  // As whole words these must not be found, whether the term is the beginning of a longer word or
  // its end.
  const std::pair<const char16_t*, const char16_t*> verschiedene[] = {
      {u"Ott", u"Ottilie"}, {u"Ott", u"Rott"}, {u"Mas", u"Maß"}, {u"u", u"ü"}};
  for (const auto& [begriff, text] : verschiedene)
    EXPECT_FALSE(Suchbegriff(begriff, {.ganzesWort = true}).stehtIn(text));
  // "Maß" folds to "mass", which does contain "mas", but the hit would end in the middle of one
  // letter of the page.
  EXPECT_FALSE(Suchbegriff(u"Mas").stehtIn(u"Maß"));
  // The same with marks: the text has two units but one letter, so its first unit alone is no hit.
  EXPECT_FALSE(Suchbegriff(u"u").stehtIn(u"u\u0308"));
  EXPECT_FALSE(Suchbegriff(u"").stehtIn(u"a"));
}

// Programs divide names in many ways; what only looks like one in two words stays.
TEST(Lesetext, LettersOfANameStandApart) {
  // Term, text and the piece expected from the text. The piece keeps the page's own breaks, blanks
  // and signs, but not what follows the name: "BACHERS" gives only "BACHER". Near misses stand
  // further down: "nach\ndem" is not joined although "Breitenba\ncher" is, and digits set apart as
  // in "2 0 2 6" make no number.
  const std::tuple<const char16_t*, const char16_t*, const char16_t*> faelle[] = {
      {u"Ada Breitenbacher", u"Ada Breitenba\ncher kam", u"Ada Breitenba\ncher"},
      {u"Breitenbacher", u"BREITEN\nBACHERS Akte", u"BREITEN\nBACHER"},
      {u"Breitenbacher", u"Breiten=\nbacher", u"Breiten=\nbacher"},
      {u"Breitenbacher", u"Breiten¬ \n bacher", u"Breiten¬ \n bacher"},
      {u"Breitenbacher", u"B\nr\ne\ni\nt\ne\nn\nb\na\nc\nh\ne\nr", u"B\nr\ne\ni\nt\ne\nn\nb\na\nc\nh\ne\nr"},
      {u"Ada Ott", u"Frau A d a   O t t kam", u"A d a   O t t"},
      {u"Hasselbach", u"H a ſ ſ e l b a ch", u"H a ſ ſ e l b a ch"},
      {u"Ada Ott", u"Frau A d a\nO t t kam", u"A d a\nO t t"},
      {u"Ada Ott", u"Scan_Ada_Ott.pdf", u"Ada_Ott"},
      {u"Ada Ott", u"Scan/AdaOtt.pdf", u"AdaOtt"},
      {u"Ada Ott", u"ada.ott@example.org", u"ada.ott"},
      {u"Ada Ott", u"„Ada“ Ott", u"Ada“ Ott"},
      {u"Ada Ott", u"Ada² Ott", u"Ada² Ott"},
      {u"Meier-Ott", u"Meier Ott", u"Meier Ott"},
      {u"Meier-Ott", u"Meier=\nOtt", u"Meier=\nOtt"},
      {u"Ada Ott", u"Ada, Ott", u""},
      {u"Ada Ott", u"Ada 12 Ott", u""},
      {u"Neumann", u"Neu\nMann", u""},
      {u"nachdem", u"nach\ndem", u""},
      {u"Ander", u"An\nder Ecke", u""},
      {u"Ander", u"an der Ecke", u""},
      {u"an der", u"anders", u""},
      {u"2026", u"2 0 2 6", u""},
      {u"12-34", u"12 34", u""},
      {u"-", u"a b", u""},
  };
  for (const auto& [begriff, text, soll] : faelle) {
    // Only the first hit is compared. The pair holds start and end, so the length for `substr` is
    // their difference.
    const Stellenliste s = Suchbegriff(begriff).in(text);
    EXPECT_EQ(s.empty() ? u"" : std::u16string(text).substr(size_t(s[0].first), size_t(s[0].second - s[0].first)), soll)
        << zuUtf8(begriff) << " in " << zuUtf8(text);
  }
}

// Three things shift places here: "ü" written as two units, a break of two units, and "ß", which
// folds to two. "müller" has six letters but takes the seven units from 5 to 12 of the page.
TEST(Lesetext, StellenSindDieDerSeite) {
  const std::u16string text = u"Frau Mu\u0308ller-\r\nLüdenscheidt, Straße 5";
  const auto teil = [&](const char16_t* begriff) {
    const Stellenliste s = Suchbegriff(begriff).in(text);
    // Anything but exactly one hit gives "?", so a place that is reported twice fails as well.
    return s.size() == 1 ? text.substr(size_t(s[0].first), size_t(s[0].second - s[0].first)) : u"?";
  };
  EXPECT_EQ(teil(u"müller"), u"Mu\u0308ller");
  EXPECT_EQ(teil(u"müller-lüdenscheidt"), u"Mu\u0308ller-\r\nLüdenscheidt");
  EXPECT_EQ(teil(u"strasse"), u"Straße");
}

}  // namespace
// In long numbers, blanks, slashes, hyphens and breaks do not count, neither in the term nor in
// the text. More digits at either end do: "103415550123" holds the whole number behind a 1 and is
// still no hit. "12 34" is too short for this and does not match "1234".
TEST(Lesetext, LangeNummernInAnderenGruppen) {
  const std::tuple<const char16_t*, const char16_t*, const char16_t*> faelle[] = {
      {u"DE89370400440532013000", u"IBAN DE89 3704 0044 0532 0130 00, Bank", u"DE89 3704 0044 0532 0130 00"},
      {u"de89 3704 0044 0532 0130 00", u"(DE89370400440532013000)", u"DE89370400440532013000"},
      {u"0341 5550123", u"Tel. 0341/555 01 23.", u"0341/555 01 23"},
      {u"0341 5550123", u"Tel. 0341-555\r\n0123", u"0341-555\r\n0123"},
      {u"0341 5550123", u"103415550123, 0341 5550 1234", u""},
      {u"12 34", u"1234", u""},
  };
  for (const auto& [begriff, text, soll] : faelle) {
    const Stellenliste stellen = Suchbegriff(begriff).in(text);
    // Must end the test on failure, since the next line reads `stellen[0]`.
    ASSERT_EQ(stellen.empty(), *soll == 0) << zuUtf8(text);
    if (*soll) EXPECT_EQ(std::u16string(text).substr(stellen[0].first, stellen[0].second - stellen[0].first), soll);
    // Several readings of a text may find the same number; it has to be reported once.
    EXPECT_LT(stellen.size(), 2u);
  }
}

// First page, second page, term, and the piece expected on each page. Lines such as "Seite 1" at
// the foot and "Bericht" at the head are stepped over. A term that is complete on one page gives
// nothing, and neither does one with four more lines below its first half.
TEST(Seitenwechsel, TermsGoOnOnTheNextPage) {
  const std::tuple<std::u16string, std::u16string, std::u16string, std::u16string, std::u16string> faelle[] = {
      {u"Das sagte Frau Quasten-\nSeite 1", u"Bericht\nberg am Montag", u"Quastenberg", u"Quasten-", u"berg"},
      {u"Das sagte Frau Quasten-\nSeite 1", u"Bericht\nberg am Montag", u"Frau Quastenberg", u"Frau Quasten-", u"berg"},
      {u"Frau Müller-", u"Lüdenscheidt kam", u"Müller-Lüdenscheidt", u"Müller-", u"Lüdenscheidt"},
      {u"von Ada\nSeite 1", u"Lovelace erdacht", u"ada lovelace", u"Ada", u"Lovelace"},
      {u"von Ada", u"Lovelace erdacht", u"lovelace", u"", u""},
      {u"von Ada\nLovelace", u"Lovelace", u"ada lovelace", u"", u""},
      {u"Ada\n1\n2\n3\n4", u"Lovelace", u"ada lovelace", u"", u""},
      {u"", u"Lovelace", u"ada lovelace", u"", u""},
  };
  for (const auto& [erste, zweite, begriff, vorn, hinten] : faelle) {
    const auto w = ueberSeiten(erste, zweite, [b = Suchbegriff(begriff)](auto text) { return b.in(text); });
    ASSERT_EQ(w.has_value(), !vorn.empty()) << zuUtf8(begriff);
    if (!w) continue;
    // Each part counts from the start of its own page, so the two are cut from different texts.
    EXPECT_EQ(erste.substr(w->erste.von, w->erste.bis - w->erste.von), vorn);
    EXPECT_EQ(zweite.substr(w->zweite.von, w->zweite.bis - w->zweite.von), hinten);
    EXPECT_EQ(w->text, vorn + u"\n" + hinten);
  }
  const auto ada = [b = Suchbegriff(u"ada lovelace")](auto text) { return b.in(text); };
  // Again four lines lie below "Ada", but with 7 as the last argument the name is found.
  EXPECT_TRUE(ueberSeiten(u"von Ada\n1 Vgl.\n2 Vgl.\n3 Vgl.\n4 Vgl.", u"Lovelace", ada, 7)) << "above footnotes";
}

// Text and the part of it that is the number. "110³" stands beside "10⁵" because only a 10 of its
// own is taken for the base of a power, not the end of a longer number. "38 m²" has no digit
// before the raised one and stays whole.
TEST(Lesetext, MarkenVonFussnoten) {
  const std::pair<std::u16string, std::u16string> faelle[] = {
      {u"7⁵", u"7"},     {u"1.284,50¹²", u"1.284,50"}, {u"10⁵", u"10⁵"}, {u"9⁹⁹", u"9⁹⁹"},
      {u"110³", u"110"}, {u"38 m²", u"38 m²"},         {u"75", u"75"},   {u"", u""}};
  for (const auto& [text, zahl] : faelle) EXPECT_EQ(text.substr(0, ohneFussnote(text)), zahl) << zuUtf8(text);
}

}  // namespace ostrel
