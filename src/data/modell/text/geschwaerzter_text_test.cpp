/*
 * Checks what a redacted text would give away in other places of a document. The tests build a
 * GeschwaerzterText from redacted strings, then ask whether another string still tells of them,
 * what remains once bars are put in, or which words were only collected as similar. That
 * collection goes through a set that the test owns and the object fills while it searches, so the
 * order of the questions matters. The last test calls nochAngeredet, which takes the redacted
 * strings directly and needs no such object.
 */
#include "data/modell/text/geschwaerzter_text.h"

#include <gtest/gtest.h>

#include <tuple>

namespace ostrel {
namespace {

// A bar over a line hides the name in it: bookmarks must not go on telling that.
TEST(GeschwaerzterText, NamenInZeilen) {
  // Both strings are held against the same redacted one: `verraten` has to be noticed, `harmlos`
  // must pass.
  struct Fall {
    const char *geschwaerzt, *verraten, *harmlos;
  };
  for (const Fall& f : std::initializer_list<Fall>{
           {"Patientin: Annegret Wolkenstein, geb. 14.03.1957", "Arztbrief Wolkenstein", "Patientin"},
           {"Patientin: Annegret Wolkenstein, geb. 14.03.1957", "Befund 14.03.1957", "Befund geb. 1957"},
           {"Wolkenstein, Annegret Zimmer 214 Ost", "wolkenstein.txt", "Raum 214"},
           {"wir berichten über Frau Wolkenstein, die in Behandlung war", "Wolkensteins Akte", "Behandlung"},
           {"ihre Tochter Eva Huber kommt täglich", "An Huber", "täglich"},
           {"es unterschrieb Dr. Lanz in aller Eile", "Lanz", "Eile"},
           {"Die Patientin klagt seit März über Schwindel", "Die Patientin klagt seit März über Schwindel",
            "Schwindel der Patientin"},
           {"Überweisung an DE02 1203 0000 0000 2020 51, Kontrolle Ende Mai", "DE02120300000000202051", "im Mai"},
           {"Az. 214/26 · Wolkenstein ./. Lanz Bau GmbH · Seite 1", "Klage Wolkenstein", "Seite 1"},
           {"Az. 214/26 · Wolkenstein ./. Lanz Bau GmbH · Seite 1", "Angebot Lanz", "Bau einer Halle"},
           {"Frau Huber", "Huber", "Frau Meier"},
           {"12. Februar 1952", "Sitzung 12.2.1952", "Protokolle Februar 1952"},
           {"Die Eheleute Huber", "An Huber", "die Lage"},
           {"Sabine Schön", "mailto:s.schoen@example.org", "schon erledigt"},
           {"Frau Müller-Lanz", "Vollmacht_Mueller-Lanz.pdf", "Muell"},
           {"Ada Nowak-Bergmann", "https://www.nowak.example", "Frau Berg"},
           {"Yılmaz Özdoğan", "ozdogan@example.org", "Dogan"},
           {"Familie von Thalhausen\nGut Rodeneck 3, 37081 Göttingen", "Einlieferung Thalhausen", "Göttingen"},
           {"Yılmaz\nWójcik\nvon der Heyde", "Klausur Yılmaz", "von der Schule"},
           {"Sophie-Marie von der Heyde", "An Heyde", "von der Schule"},
           {"das Gespräch mit Frau van der Heyde", "An Heyde", "Gespräch"},
           {"Name Yılmaz", "Yılmaz.pdf", "Name des Vaters"},
           {"Wir haben über die\nSitzung gesprochen, sagt Eva Huber", "An Huber", "Sitzung"},
           {"Emir", "An Emirs Lehrer", "Frau Demir"},
           {"Frau Celik", "Akte Çelik", "Celle"},
           {"Anna Huber", "annahuber@example.org", "karl.oberhuber@example.org"},
           {"Anna Huber", "mailto:a.huber@example.org", "Vernehmung Oberhuber"},
           {"Huber, Anna", "huber.anna@example.org", "oberhuber@example.org"},
           {"Anna-Maria Huber", "amhuber@example.org", "Zeugin Johanna Wolf"},
           {"Anna Huber", "ahuber@example.org", "johanna.wolf@example.org"},
           {"Anna Huber", "info@praxishuber.example", "OBERHUBER"},
           {"Jörg Müller", "joergmueller@example.org", "obermueller@example.org"},
           {"Frau Huber", "katrinhuber@example.org", "Frau Wolf"},
           {"Klägerin Huber", "katrinhuber@example.org", "Vortrag der Klägerin"},
           {"Krebs", "Verdacht auf Brustkrebs", "Verdacht auf Asthma"},
           {"Diagnose Krebs", "Brustkrebs in der Familie", "Diagnose offen"},
           {"Frank Huber", "frankhuber@example.org", "Landgericht Frankfurt"},
           {"Karl Huber", "mailto:karl@example.org", "mailto:karl.steinwender@example.org"},
           {"Karl Huber", "mailto:karl.h@example.org", "mailto:wolf-karl@example.org"},
           {"Karl Huber", "mailto:karl.m.huber@example.org", "karl.oberhuber@example.org"},
           {"Huber, Karl", "Karls Akte", "https://www.karlsruhe.example"},
           {"Frank Huber", "Huberakte", "https://frankfurt.example"},
           {"Frau Jørgensen", "joergensen@example.org", "Jorge"},
           {"Frau Jørgensen", "jorgensen@example.org", "Jorge"}}) {
    // A new set for each row, or the words met in one row would count in the next. It is declared
    // before the object that gets its address, so it outlives it.
    std::set<std::string> aehnliche;  // are offered
    const GeschwaerzterText text({f.geschwaerzt}, true, &aehnliche);
    // The harmless string has to come first: words collected for `verraten` would still be in the
    // set and fail this check. `||` also makes sure that stehtIn has run before the set is looked
    // at.
    EXPECT_FALSE(text.stehtIn(f.harmlos) || !aehnliche.empty()) << f.geschwaerzt << ": " << f.harmlos;
    // Either way of noticing is enough here. Which words are found and which are only collected is
    // told apart further down, in the test with "Huberakte".
    EXPECT_TRUE(text.stehtIn(f.verraten) || !aehnliche.empty()) << f.geschwaerzt << ": " << f.verraten;
  }
  // A day and a month without a year leave no term to search for.
  EXPECT_TRUE(GeschwaerzterText({"3.12."}).leer());
}

TEST(GeschwaerzterText, HeadingsOfRedactedPassages) {
  // The heading is broken over two lines and stands between the rest of a sentence and its own
  // text, so it can only be recognised when neighbouring lines are joined.
  const GeschwaerzterText text(
      {"und bleibt.\n4. Angebot an die\nGegenseite ab Mai\nDie Mandantin nähme 20.000 Euro.\nMehr nicht."});
  // Two blanks after "4." and a blank instead of the line break make no difference, and the title
  // as a whole becomes one bar.
  EXPECT_EQ(text.getilgterTitel("4.  Angebot an die Gegenseite ab Mai"), "▮▮▮");
  // Sharing a word with a redacted heading is not enough.
  EXPECT_EQ(text.getilgterTitel("3. Angebot"), "3. Angebot");
  // This word stands inside a redacted line but is not a whole one.
  EXPECT_EQ(text.getilgterTitel("Mandantin"), "Mandantin");
}

// "▮▮▮tusstraße" would hide a street, and tell the name all the same.
TEST(GeschwaerzterText, WordsThatOnlyBeginOrEndLikeANameAreOffered) {
  // Case, salutation, first name and the order of the names must not change the outcome for the
  // last name.
  for (const char* name : {"Huber", "huber", "Frau Huber", "Anna Huber", "Huber, Anna"}) {
    std::set<std::string> aehnliche;
    const GeschwaerzterText text({name}, true, &aehnliche);
    // The words stay whole, without a bar over a part of them.
    EXPECT_EQ(text.getilgt("Hubertusstraße, Huberakte"), "Hubertusstraße, Huberakte") << name;
    // stehtIn has to agree with getilgt, otherwise a text would be reported in which nothing gets
    // a bar.
    EXPECT_FALSE(text.stehtIn("Hubertusstraße, Huberakte")) << name;
    // Both calls above met the same words, but a set keeps each once and in order: "Hubera" sorts
    // before "Hubert". The words are collected whole and without the comma.
    EXPECT_EQ(aehnliche, (std::set<std::string>{"Huberakte", "Hubertusstraße"})) << name;
    // Endings, a hyphen and capitals still leave it the name: it alone is covered and the ending
    // stays, as in "▮▮▮sche". This comes after the check of the set, so it can't disturb that one.
    EXPECT_EQ(text.getilgt("Hubers, Huber's, Huber-Verlag, Hubersche Klage, HUBERS"),
              "▮▮▮s, ▮▮▮'s, ▮▮▮-Verlag, ▮▮▮sche Klage, ▮▮▮S")
        << name;
  }
}

// As a whole, in either order.
TEST(GeschwaerzterText, GanzeNamen) {
  for (const char* name : {"Yılmaz, Ayşe", "Ayşe Yılmaz"}) {
    // `auchWorte` is false, so the parts of the name are not searched for one by one.
    const GeschwaerzterText text({name}, false);
    EXPECT_TRUE(text.stehtIn("Kassel, Ayşe Yılmaz")) << name;
    EXPECT_TRUE(text.stehtIn("Klausur 2: Yılmaz, Ayşe")) << name;
    // The first name alone belongs to others, too.
    EXPECT_FALSE(text.stehtIn("Ayşe Öztürk")) << name;
  }
}

// Who hides the name in an address forgets the salutation below it.
TEST(GeschwaerzterText, NochAngeredet) {
  // The last name counts behind a salutation or a role, also across a line break
  // ("Familie\nKoenen") and with a genitive s ("Hubers"). It does not count in a firm ("Koenen
  // GmbH") or as part of a longer name ("Koenenberg"). "Herr Euro" shows that the last word of a
  // redacted sentence is not taken for a name, and an empty text addresses nobody.
  for (const auto& [geschwaerzt, text, noch] : std::initializer_list<std::tuple<const char*, const char*, bool>>{
           {"Heribert Koenen", "Sehr geehrter Herr Pfarrer Koenen,", true},
           {"Heribert Koenen", "Sehr geehrter Herr Koenen,", true},
           {"Heribert Koenen", "die Orgel der Familie\nKoenen", true},
           {"Heribert Koenen", "Koenen GmbH, Düren", false},
           {"Heribert Koenen", "Herr Koenenberg", false},
           {"Huber, Anna", "Frau Hubers Antrag", true},
           {"Huber, Anna", "Frau Oberhuber", false},
           {"Huber, Anna", "Frau Anna Wolf", false},
           {"Sophie von der Heyde", "der Zeuge von der Heyde", true},
           {"Hausverwaltung Lindemann\nPetra Weiß", "Frau Weiß", true},
           {"Neue Windlade", "eine Windlade aus Eiche", false},
           {"Der Preis beträgt 40 Euro", "Herr Euro", false},
           {"Ada Lovelace", "", false}})
    EXPECT_EQ(nochAngeredet({geschwaerzt}, text), noch) << geschwaerzt << ": " << text;
}

}  // namespace
}  // namespace ostrel
