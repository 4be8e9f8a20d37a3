// One table for all who look for a term: the search, replacing, and "Suchen und schwärzen".
#include <gtest/gtest.h>

#include "data/dokument/schwaerz_muster.h"
#include "data/modell/text/ersetzen.h"
#include "grund/schreibweisen.h"
#include "grund/text.h"

namespace ostrel {
namespace {

// What the loop expects of a row. `gleich` and `nichtErsetzt` are found with and without text
// recognition and differ in what replacing does. `gelesen` is found with recognition and told
// without it. `aehnlich` and `erkannt` are never found by the search, just told: the first in both
// cases, the second with recognition alone.
enum class Art {
  gleich,        // all three find it
  nichtErsetzt,  // found, but another text does not take its place: told
  aehnlich,      // told
  gelesen,       // told, and found where text recognition has read it
  erkannt,       // told where text recognition has read it
  // Neither found, replaced nor told, with recognition or without. These rows hold the limits, so
  // that looser matching does not take in other names and numbers.
  anders
};

// The places are pairs of begin and end in UTF-16 units, the end not included: {5, 10} in "Frau
// AYDIN kam" gives "AYDIN". Without a place the result is empty, which is how the table writes
// "not found". What lies behind the first place is not compared.
std::u16string erstes(std::u16string_view text, const Stellenliste& stellen) {
  return stellen.empty()
             ? u""
             : std::u16string(text.substr(size_t(stellen[0].first), size_t(stellen[0].second - stellen[0].first)));
}

}  // namespace

// Each row goes through the search, the redaction, replacing and the hint about other spellings,
// so a change to one of them that the others do not follow fails here. A new spelling needs one
// row, and its `Art` decides all the expectations.
TEST(Schreibweisen, TheSameForSearchReplacingAndRedaction) {
  using enum Art;
  struct Fall {
    Art art;
    // UTF-8, as the user types it and as the document has it. `da` must be the exact piece of
    // `text`, with its line breaks, quote signs and combining marks, since it is compared unit for
    // unit. It stays empty for `aehnlich`, `erkannt` and `anders`: the loop expects `da` from the
    // search for these as well.
    const char *begriff, *text, *da;  // what of the text is the term
  };
  // Rows often stand in pairs that show where a rule ends: "L-AB 1234" is told for "Pkw L AB 1234,
  // rot" but not for "Pkw L AB 12345", and "2009" is found before a footnote sign while "20091" is
  // not. Whoever loosens a rule should look at the neighbours of its row, too.
  const Fall faelle[] = {
      // words and names
      {gleich, "aydın", "Frau AYDIN kam", "AYDIN"},
      {gleich, "Çetin", "ÇETİN, Ali", "ÇETİN"},
      {gleich, "Strauß", "AN HERRN STRAUSS", "STRAUSS"},
      {gleich, "O'Neil", "Mr O’Neil", "O’Neil"},
      {gleich, "Meier-Ott", "Frau Meier‑Ott", "Meier‑Ott"},
      {gleich, "فاطمة", "السيدة فاطمـة بنت", "فاطمـة"},
      {nichtErsetzt, "نوید", "أخاها نويد هنا", "نويد"},
      {nichtErsetzt, "Παπαδοπούλου", "κ. ΠΑΠΑΔΟΠΟΥΛΟΥ", "ΠΑΠΑΔΟΠΟΥΛΟΥ"},
      {nichtErsetzt, "Ελένη", "Ἡ Ἑλένη ἦτο", "Ἑλένη"},
      {nichtErsetzt, "Пётр", "ПЕТР Ильич", "ПЕТР"},
      {nichtErsetzt, "احمد", "السيد أحمد", "أحمد"},
      {gleich, "0799 555 123", "تلفن: ۰۷۹۹ ۵۵۵ ۱۲۳", "۰۷۹۹ ۵۵۵ ۱۲۳"},
      {gleich, "Müller", "Mu\u0308ller", "Mu\u0308ller"},
      {gleich, "Ada Ott", "Ada\u00A0Ott", "Ada\u00A0Ott"},
      {nichtErsetzt, "Breitenbacher", "Frau Breiten-\n10  bacher", "Breiten-\n10  bacher"},
      {nichtErsetzt, "Ada Ott", "> an Frau Ada\n> Ott", "Ada\n> Ott"},
      {nichtErsetzt, "Breitenbacher", ">> Frau Breiten-\n>> bacher", "Breiten-\n>> bacher"},
      {nichtErsetzt, "Nowak-Breitenbacher", "> Frau Nowak-\n> Breitenbacher", "Nowak-\n> Breitenbacher"},
      {nichtErsetzt, "Masse", "viele Maße", "Maße"},
      {nichtErsetzt, "kız", "kiz", "kiz"},
      {nichtErsetzt, "Ada Ott", "ada.ott@example.org", "ada.ott"},
      {nichtErsetzt, "Ada Ott", "A d a  O t t", "A d a  O t t"},
      {nichtErsetzt, "2", "m²", "²"},
      {gleich, "m²", "12 m2", "m2"},
      {gleich, "2009", "wurde 2009¹ stillgelegt", "2009"},
      {gleich, "0341 5550123", "Tel. 0341/5550123⁵", "0341/5550123"},
      {gleich, "1284,50", "1.284,50³ Euro", "1.284,50"},
      {anders, "20091", "wurde 2009¹ stillgelegt", ""},
      {gelesen, "Żółkiewski", "Herr Zolkiewski", "Zolkiewski"},
      {gelesen, "Żółkiewski", "Herr Zötkiewski", "Zötkiewski"},
      {gelesen, "Öztürk-Çelik", "Frau Öztürk-Celiks Kinder", "Öztürk-Celik"},
      {aehnlich, "Şahin", "Herr Þahin", ""},
      {aehnlich, "Şahin", "ÞAHÝN, İBRAHİM", ""},
      {aehnlich, "Yıldız", "Frau Yýldýz", ""},
      {aehnlich, "Müller", "MÃ¼ller GmbH, M?ller", ""},
      {aehnlich, "Łukasz", "£ukasz kam", ""},
      {aehnlich, "Świątek", "dla pana Świątka", ""},
      {aehnlich, "Ewa Wąsowska", "pani Ewie Wąsowskiej", ""},
      {aehnlich, "Łukasz Nowak", "z Łukaszem Nowakiem", ""},
      {anders, "Ewa", "the Ewy show", ""},
      {aehnlich, "Schön", "Frau Schon", ""},
      {erkannt, "Ausgabe", "die Aufgabe", ""},
      {aehnlich, "Müller", "Frau MUELLER", ""},
      {aehnlich, "Kjaer", "Herr Kjær", ""},
      {aehnlich, "Jørgensen", "Frau Joergensen", ""},
      {aehnlich, "Ada Lovelace", "Lovelace, Ada", ""},
      {aehnlich, "Ada Lovelace", "Sehr geehrte Frau Lovelace,", ""},
      {aehnlich, "Ada Lovelace", "Lovelaces Konto", ""},
      {anders, "Ada Lovelace", "Lovelacestraße 3", ""},
      {aehnlich, "Nowak-Bergmann", "arbeitete Nowak auf der Werft", ""},
      {aehnlich, "Ada Nowak-Bergmann", "Frau Bergmann", ""},
      {anders, "Ada Nowak-Bergmann", "der Bergmannweg", ""},
      {anders, "Peter Berg", "auf dem berg", ""},
      {erkannt, "Breiten", "Frau Breit en", ""},
      {aehnlich, "Breitenbacher", "Frau Breitenbaeher", ""},
      {aehnlich, "Sabine Krause", "Frau Sabine Krauße", ""},
      {erkannt, "Aumüller", "Aumiüller, Emma", ""},
      {erkannt, "Krause", "Frau Kr ause", ""},
      {erkannt, "Sabine Krause", "Frau Krau5e", ""},
      {anders, "Krause", "die Pause", ""},
      // amounts
      {gleich, "1108,50", "Summe 1.108,50 EUR", "1.108,50"},
      {gleich, "1.108,50", "Summe 1108,50 EUR", "1108,50"},
      {gleich, "1108,50", "total 1,108.50", "1,108.50"},
      {gleich, "1108,50 €", "offen: 1.108,50 EUR", "1.108,50 EUR"},
      {gleich, "1108,50 €", "offen: € 1.108,50.", "€ 1.108,50"},
      {gleich, "1500 €", "Rate 1.500,00 €", "1.500,00 €"},
      {anders, "2024", "2.024,00 EUR", ""},
      {nichtErsetzt, "12500", "rund 12.500,- insgesamt", "12.500,-"},
      {nichtErsetzt, "1108", "Faktor 1.108", "1.108"},
      {nichtErsetzt, "1108,50", "2 1 108,50", "1 108,50"},
      {aehnlich, "1108,50 €", "Betrag in €: 1.108,50", ""},
      {anders, "1108,50", "21.108,50", ""},
      {anders, "12,50", "um 12.50 Uhr", ""},
      {nichtErsetzt, "1108", "1.108,50", "1.108,50"},
      {aehnlich, "1108 €", "1.108,50 €", ""},
      {gleich, "rund 1108,50 im Jahr", "zahlt rund 1.108,50 im Jahr", "rund 1.108,50 im Jahr"},
      {nichtErsetzt, "1200 kWh", "Verbrauch 1.200 kWh", "1.200 kWh"},
      // dates
      {gleich, "geb. 12.03.1974", "Frau Ott, geb. 12. März 1974", "geb. 12. März 1974"},
      {anders, "12.03.2024", "2024-03-12T10:15:00", ""},
      {gleich, "12.03.1974", "geb. 12.3.1974 in Ulm", "12.3.1974"},
      {gleich, "12.03.1974", "am 12. März 1974", "12. März 1974"},
      {gleich, "07.05.1959", "родилась 7 мая 1959 года", "7 мая 1959"},
      {gleich, "7 мая 1959", "от «07» мая 1959 г.", "07» мая 1959"},
      {gleich, "12.03.1847", "getauft 12.3.1847 zu Ulm", "12.3.1847"},
      {gleich, "5. Mai 1688", "* 05.05.1688", "05.05.1688"},
      {gleich, "12. März 1974", "geb.12.03.74", "12.03.74"},
      {gleich, "12.03.1974", "born March 12, 1974", "March 12, 1974"},
      {gleich, "31.12.2024", "12/31/2024", "12/31/2024"},
      {nichtErsetzt, "2024-03-12", "12.03.2024", "12.03.2024"},
      {nichtErsetzt, "03.12.2026", "Rechnung 2026-12-03", "2026-12-03"},
      {gleich, "2026-12-03", "Rechnung 2026-12-03", "2026-12-03"},
      {gleich, "12.03.1974", "am 12.III.1974, 9 Uhr", "12.III.1974"},
      {gleich, "12.03.1974", "am 12. Maerz 74", "12. Maerz 74"},
      {nichtErsetzt, "12.03.2024", "scan_2024-03-12.pdf", "2024-03-12"},
      {aehnlich, "12.03.1974", "03/12/1974", ""},
      {aehnlich, "12.03.1974", "SV-Nr. 65 120374 K 003", ""},
      {anders, "12.03.1974", "12.04.1974, 12.03.1975, 2.03.1974", ""},
      // addresses
      {gleich, "Grünberger Straße 14 b", "in der Grünberger Str. 14b, Berlin", "Grünberger Str. 14b"},
      {gleich, "Grünberger Str. 14b", "GRÜNBERGER STRASSE 14 B", "GRÜNBERGER STRASSE 14 B"},
      {gleich, "Weichselstr. 9", "Weichselstraße 9", "Weichselstraße 9"},
      {gleich, "Am Anger 3a", "Am Anger 3 a", "Am Anger 3 a"},
      {nichtErsetzt, "Weichselstraße 9, 10247 Berlin", "Weichselstr. 9\n10247 Berlin", "Weichselstr. 9\n10247 Berlin"},
      {gleich, "Weichselstraße 9a", "Weichselstr.\t9 a\tBerlin", "Weichselstr.\t9 a"},
      {gleich, "Am Anger 3, 07745 Jena", "Am Anger 3 · 07745 Jena", "Am Anger 3 · 07745 Jena"},
      {gleich, "12 Baker Street", "12 Baker St., London", "12 Baker St."},
      {nichtErsetzt, "Weichselstraße", "Die Weichselstr. Dort", "Weichselstr."},
      {nichtErsetzt, "Karl-Marx-Straße 112a", "Karl-Marx-Str.112 a, Berlin", "Karl-Marx-Str.112 a"},
      {nichtErsetzt, "Karl-Marx-Straße 112", "Karl Marx Strasse 112", "Karl Marx Strasse 112"},
      {anders, "Weichselstraße 9", "Weichselstr. 91", ""},
      {anders, "Ernst", "Ern.", ""},
      // telephones
      {gleich, "0341 5550123", "Tel. 0341/555 01-23", "0341/555 01-23"},
      {gleich, "0341 5550123", "Tel. +49 (0)341 5550123", "+49 (0)341 5550123"},
      {gleich, "0341 5550123", "0049 341 555.0123", "0049 341 555.0123"},
      {gleich, "+49 341 5550123", "0341-5550123", "0341-5550123"},
      {gleich, "(217) 555-0142", "+1 217 555 0142", "+1 217 555 0142"},
      {aehnlich, "0341 5550123", "Tel. 555 0123", ""},
      {aehnlich, "0341 5550123", "341 5550123", ""},
      {nichtErsetzt, "0341 5550123", "0341 55501234", "0341 5550123"},
      {nichtErsetzt, "2024", "2024,50 EUR", "2024"},
      {gleich, "2024", "am 12.03.2024, 15 Uhr", "2024"},
      // accounts and other numbers
      {gleich, "3 F 117/24", "Az. 3F117/24", "3F117/24"},
      {gleich, "3F117/24", "Az.: 3 F 117/2024.", "3 F 117/2024"},
      {anders, "3 F 117/24", "13F117/24, 3F117/241", ""},
      {aehnlich, "L-AB 1234", "Pkw L AB 1234, rot", ""},
      {aehnlich, "L AB 1234", "Pkw LAB1234", ""},
      {anders, "L-AB 1234", "Pkw L AB 12345", ""},
      {gleich, "DE89370400440532013000", "IBAN: DE89 3704 0044 0532 0130 00.", "DE89 3704 0044 0532 0130 00"},
      {gleich, "de89 3704 0044 0532 0130 00", "DE89-3704-0044-0532-0130-00", "DE89-3704-0044-0532-0130-00"},
      {nichtErsetzt, "DE89370400440532013000", "Miete DE89 3704 0044 0532 01\tMai", "DE89 3704 0044 0532 01"},
      {anders, "DE89370400440532013000", "DE02 3704 0044 0532 01\tMai", ""},
      {gleich, "47110815-22", "Kd4711 0815 22", "4711 0815 22"},
      {aehnlich, "DE89370400440532013000", "Kto. 0532 013 000, BLZ 370 400 44", ""},
      {aehnlich, "532013000", "IBAN DE89 3704 0044 0532 0130 00", ""},
      {anders, "532013000", "IBAN DE89 3704 0044 1532 0130 00", ""},
      {aehnlich, "47 11 08", "Nr. 4711-08", ""},
      {erkannt, "DE89370400440532013000", "DE89 37O4 0044 0532 0l30 OO", ""},
      {erkannt, "DE89370400440532013000", "DE89 3704 0044 0582 0130 00", ""},
      {erkannt, "0341 5550123", "O341 555 O1 23", ""},
      {anders, "12 34", "1234", ""},
  };
  // The checks below do not stop the test when they fail, so one run lists all rows that a change
  // has broken.
  for (const Fall& f : faelle) {
    // Names the row in the message of a failure, which would otherwise show just two pieces of
    // text or two truth values.
    const std::string was = std::string(f.begriff) + " in " + f.text;
    // Places count UTF-16 units, so cutting them out needs the text in that form. In UTF-8 "ÇETİN"
    // has seven bytes but five units here, and the places would be shifted.
    const std::u16string begriff = zuUtf16(f.begriff), text = zuUtf16(f.text), da = zuUtf16(f.da);
    // The same text is searched twice, once as typed and once as read by text recognition.
    // Recognition may add hits, as for `gelesen`, but must not lose or move those of `gleich` and
    // `nichtErsetzt`.
    for (const bool erkannt : {false, true}) {
      // "Zolkiewski" for "Żółkiewski" is the case with two answers: nothing in the first pass,
      // "Zolkiewski" in the second. For the other kinds `da` holds in both.
      const std::u16string soll = f.art == gelesen && !erkannt ? u"" : da;
      const Suchbegriff gesucht(begriff);
      EXPECT_EQ(erstes(text, (erkannt ? gesucht.wennErkannt() : gesucht).in(text)), soll) << was;
      // The redaction takes the term in UTF-8 and builds a Suchbegriff of its own from it, then
      // drops hits that nurTeil calls a mere part. Its places come back sorted and with overlaps
      // joined, so the first is the leftmost. That it agrees with the search is therefore not a
      // matter of course.
      const std::vector<TextStelle> schwarz = musterBereiche(text, {.begriff = f.begriff, .erkannt = erkannt});
      EXPECT_EQ(schwarz.empty() ? u"" : text.substr(schwarz[0].von, schwarz[0].bis - schwarz[0].von), soll) << was;
    }
    // Stands outside the inner loop, as replacing is not told whether the text was recognised. For
    // that reason `gelesen` counts as not replaced below.
    const Ersetzung neu = allesErsetzen(f.text, Suchbegriff(begriff, {.zumErsetzen = true}), "X");
    // For `gleich`, "Frau AYDIN kam" must become "Frau X kam". For all other kinds the text must
    // come back unchanged: "rund 12.500,- insgesamt" is found for "12500", yet stays as it is.
    EXPECT_EQ(neu.text, f.art == gleich ? ersetzt(f.text, f.da, "X") : f.text) << was;
    // With `true` a last name alone counts, too: "Ada Lovelace" is told for "Sehr geehrte Frau
    // Lovelace,". The test below leaves it out.
    const AndereSchreibweisen andere(begriff, true);
    // Without recognition the search misses `gelesen`, so the user has to be told of it. For
    // `gleich` and `nichtErsetzt` a hint would repeat what the search already shows.
    EXPECT_EQ(andere.stehenIn(text), f.art == aehnlich || f.art == gelesen) << was;
    // With recognition the two change places: `gelesen` is now found and no longer told, while
    // misread text such as "Frau Kr ause" for "Krause" is told from here on.
    EXPECT_EQ(andere.stehenIn(text, true), f.art == aehnlich || f.art == erkannt) << was;
  }
}

// The search, which asks for no last names, said that she is not in the list.
TEST(Schreibweisen, NamesWithVonStandOtherwiseInLists) {
  // Without the second argument, so a hit needs more than the last name. The names are UTF-16
  // already and need no conversion.
  const auto aehnlich = [](std::u16string_view begriff, std::u16string_view text) {
    return AndereSchreibweisen(begriff).stehenIn(text);
  };
  // The last name with its "von der" comes first, and the time before it must not get in the way.
  EXPECT_TRUE(aehnlich(u"Charlotte von der Heyde", u"10:30 von der Heyde, Charlotte"));
  // Here "von der" is parted from the last name and stands behind the first name.
  EXPECT_TRUE(aehnlich(u"Charlotte von der Heyde", u"Heyde, Charlotte von der"));
  // The title moves to the front together with "von" and the last name.
  EXPECT_TRUE(aehnlich(u"Albrecht Freiherr von Stetten", u"Freiherr von Stetten, Albrecht"));
  // The same family but another first name: the last name alone must not be enough here, or the
  // search would point to a different person.
  EXPECT_FALSE(aehnlich(u"Charlotte von der Heyde", u"von der Heyde, Karl"));
}

}  // namespace ostrel
