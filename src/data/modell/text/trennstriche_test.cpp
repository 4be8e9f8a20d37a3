/*
 * Runs lines through joining and settling and compares the finished text. One table covers line
 * ends in several languages; two further tests cover what links and the text of a page add as
 * evidence.
 */
#include "data/modell/text/trennstriche.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace ostrel {
namespace {

// What divided a word goes, what belongs to it stays, and no blank follows.
TEST(Trennstriche, AmZeilenende) {
  // "re-|sign" stays, as one open place without "resign" elsewhere proves nothing. "mixed-|mode"
  // stays though its text divides words, as both parts stand alone in it too; in German
  // "Haus-|tür" is joined even then.
  const struct {
    std::vector<std::string> zeilen;
    bool deutsch;
    std::string soll;
  } faelle[] = {
      {{"we will re-", "sign the lease"}, false, "we will re-sign the lease"},
      {{"an agree-", "ment, this agreement"}, false, "an agreement, this agreement"},
      {{"the knowl-", "edge of re-", "search and de-", "velopment"},
       false,
       "the knowledge of research and development"},
      {{"après dix-", "huit heures, peut-être chez lui-même, le procès-",
        "verbal de son beau-frère, celui-ci, ci-joint"},
       false,
       "après dix-huit heures, peut-être chez lui-même, le procès-verbal de son beau-frère, celui-ci, ci-joint"},
      {{"the cir-", "cuit of a mixed-", "mode de-", "vice: one mode is mixed"},
       false,
       "the circuit of a mixed-mode device: one mode is mixed"},
      {{"die Verein-", "barung"}, true, "die Vereinbarung"},
      {{"die Donau-", "dampf-", "schiffe"}, true, "die Donaudampfschiffe"},
      {{"die Haus-", "tür, also Tür und Haus"}, true, "die Haustür, also Tür und Haus"},
      {{"die deutsch-", "polnische Grenze, der deutsch-polnische Rat"},
       true,
       "die deutsch-polnische Grenze, der deutsch-polnische Rat"},
      {{"Vor-", "und Nachteile"}, true, "Vor- und Nachteile"},
      {{"Smith-", "Jones, 217-555-", "0142"}, false, "Smith-Jones, 217-555-0142"},
      {{"weich\u00ad", "er"}, false, "weicher"},
      {{"a –", "b"}, false, "a – b"},
      {{"an ada@-", "example.org und ada.-", "lovelace@example.org"},
       true,
       "an ada@example.org und ada.lovelace@example.org"},
      {{"an ada@kanzlei-", "beispiel.de und ada.love-", "lace@example.org, Frau Lovelace"},
       true,
       "an ada@kanzlei-beispiel.de und ada.lovelace@example.org, Frau Lovelace"},
      {{"Sara (", "שרה), 7 Jahre"}, true, "Sara (שרה), 7 Jahre"},
      {{"Nr. 5.-", "fehlt"}, true, "Nr. 5.- fehlt"},
  };
  for (const auto& [zeilen, deutsch, soll] : faelle) {
    std::string text;
    for (const std::string& z : zeilen) zeileAnhaengen(text, z);
    stricheAufloesen({&text}, deutsch);
    EXPECT_EQ(text, soll);
  }
}

TEST(Trennstriche, LinksSagenWieIhreAdressenGeschriebenWerden) {
  std::string text;
  for (const char* zeile : {"an schule@linden.ex-", "ample, verein@garten-", "freunde.example"})
    zeileAnhaengen(text, zeile);
  // Only the links have "garten-freunde" whole: in the text that place is open and cannot speak
  // for itself.
  stricheAufloesen({&text}, true, {"mailto:schule@linden.example", "mailto:verein@garten-freunde.example"});
  EXPECT_EQ(text, "an schule@linden.example, verein@garten-freunde.example");
}

TEST(Trennstriche, DieSeiteSagtWieSieTrennt) {
  // One open place and one hyphen inside of a line, "pre-tax": too little to say that this page
  // divides words.
  const std::u16string seite = u"The lease is for one year. We will re\2sign the lease, with a pre-tax credit.";
  EXPECT_EQ(stricheAufgeloest(u"re\2sign", seite), "re-sign");
  // One further word turns the answer, as "resign" now stands on the page.
  EXPECT_EQ(stricheAufgeloest(u"re\2sign", seite + u" They resign."), "resign");
  EXPECT_EQ(stricheAufgeloest(u"Vor\2und Nach\2teile"), "Vor- und Nachteile");
  // A digit before the hyphen or three digits in a row keep it; the single digit of "grundlage2"
  // does not.
  EXPECT_EQ(stricheAufgeloest(u"Das Kennwort der 19\2jährigen ist heydt\2kuehn1979, die Rechts\2grundlage2 gilt"),
            "Das Kennwort der 19-jährigen ist heydt-kuehn1979, die Rechtsgrundlage2 gilt");
}

}  // namespace
}  // namespace ostrel
