/*
 * Feeds short strings and tiny PDFs to the search for personal data and compares what it marks,
 * what it leaves and what it only tells. Text cases go through `gefunden`, which shows the ranges
 * of `musterBereiche` as one readable string. Page cases open a document from `testPdf`, wait for
 * `musterSuchen` or `mitAnderenAkzenten`, and look at hits, areas and page indices. The strictest
 * cases turn the areas into redactions, apply them, write the document, open it again and read its
 * text. That order matters: annotations must be there before `schwaerzenAnwenden`, and only the
 * reopened document shows what was really removed.
 */
#include "data/dokument/schwaerz_muster.h"

#include <gtest/gtest.h>

#include "data/dokument/test_dokument.h"
#include "grund/schreibweisen.h"

namespace ostrel {
namespace {

using enum SchwaerzMuster;

// Joins the hits with "|" in the order in which `musterBereiche` gives them and shows each line
// feed as "/", so "Ada\nLovelace" becomes "Ada/Lovelace". An empty result means that nothing was
// found. The ranges count UTF-16 units, so they have to be cut from `u` and not from the UTF-8
// `text`, where an "Ö" takes two bytes and would shift all that follows.
std::string gefunden(const std::string& text, const MusterSuche& suche) {
  const std::u16string u = zuUtf16(text);
  std::string aus;
  // `bis` is one past the last unit of a hit, hence the length `bis - von`.
  for (const TextStelle& s : musterBereiche(u, suche))
    aus += (aus.empty() ? "" : "|") + ersetzt(zuUtf8(u.substr(s.von, s.bis - s.von)), "\n", "/");
  return aus;
}

}  // namespace

// Each row runs one pattern alone, so its expected string also shows what that pattern must leave
// to others: a date behind a telephone number, an amount in the next column, a customer number
// that merely looks like a telephone.
TEST(SchwaerzMuster, FindsWhatIsThereAndNoTwins) {
  // Pattern, text, expected hits. For cards the Luhn sum decides: 4111 1111 1111 1111 gives 8 + 14
  // + 8 = 30 and is found, with a 2 at its end it gives 31 and is not. For accounts DE89 fits its
  // digits modulo 97 and DE88 does not, so a bare DE88 is left; behind "Konto" it is expected all
  // the same, and whole, since a mistyped account is still somebody's. Labels work the other way,
  // too: "Kundennummer" keeps 0815 4711 from being a telephone.
  const std::tuple<SchwaerzMuster, std::string, std::string> faelle[] = {
      {iban, "IBAN DE89 3704 0044 0532 0130 00 COBADEFFXXX", "DE89 3704 0044 0532 0130 00"},
      {iban, "DE89370400440532013000 DE02120300000000202051", "DE89370400440532013000|DE02120300000000202051"},
      {iban, "DE89 3704 0044 0532 0130 00 DE02 1203 0000 0000 2020 51 12.03.2024",
       "DE89 3704 0044 0532 0130 00|DE02 1203 0000 0000 2020 51"},
      {iban, "DE89 3704 0044 0532 0130 00", "DE89 3704 0044 0532 0130 00"},
      {iban, "Kemal AydınDE89 3704 0044 0532 0130 00DE02 1203 0000 0000 2020 51",  // full cells
       "DE89 3704 0044 0532 0130 00|DE02 1203 0000 0000 2020 51"},
      {iban, "IBANDE89370400440532013000, SIBANDE88370400440532013000", "DE89370400440532013000"},
      {iban, "COBADEFFXXX\n89\t3704 0044\n0532 0130 00\n88 3704 0044 0532 0130 00", "89\t3704 0044/0532 0130 00"},
      {iban, "D E 8 9 3 7 0 4 0 0 4 4 0 5 3 2 0 1 3 0 0 0", "D E 8 9 3 7 0 4 0 0 4 4 0 5 3 2 0 1 3 0 0 0"},
      {iban, "DE89-3704-0044-0532-0130-00, AB89-3704-0044-0532-0130-00", "DE89-3704-0044-0532-0130-00"},
      {iban, "DE89 3704 0044\n0532 0130 00", "DE89 3704 0044/0532 0130 00"},
      {iban, "DE88 3704 0044 0532 0130 00, de89 3704 0044 0532 0130 00", "de89 3704 0044 0532 0130 00"},
      {iban, "Konto DE88 3704 0044\n0532 0130 00.", "DE88 3704 0044/0532 0130 00"},  // mistyped: not half of it
      {kreditkarte, "4111 1111 1111 1111 5500 0000 0000 0004", "4111 1111 1111 1111|5500 0000 0000 0004"},
      {kreditkarte, "Karte 4111-1111-1111-1111 12.03.2024", "4111-1111-1111-1111"},
      {kreditkarte, "4111 1111\n1111 1111", "4111 1111/1111 1111"},
      {kreditkarte, "4111 1111 1111 1112, DE75 5121 0800 1245 1261 99", ""},
      {telefon, "030 1234567 0171 2345678", "030 1234567|0171 2345678"},
      {telefon, "Tel. +49 (0)30 123456-78 am 2024-03-12", "+49 (0)30 123456-78"},
      {telefon, "030 1234567 01.02.2024", "030 1234567"},
      {telefon, "030 1234\n567", "030 1234/567"},
      {telefon, "0301234567\n10115 Berlin", "0301234567"},
      {telefon, "012345", ""},
      {telefon, "تلفن: ۰۷۹۹ ۵۵۵ ۱۲۳", "۰۷۹۹ ۵۵۵ ۱۲۳"},
      // What is too short for a number belongs to the one before it.
      {telefon, "Tel. 0341 / 555 01 23", "0341 / 555 01 23"},
      {telefon, "+49 341 555-0567, +43 1 58858-0", "+49 341 555-0567|+43 1 58858-0"},
      {telefon, "0800 111 0 111", "0800 111 0 111"},
      {telefon, "0341 / 555 01 23 0351 / 555 01 24", "0341 / 555 01 23|0351 / 555 01 24"},
      {telefon, "(217) 555-0142, 217-555-0143, 217.555.0144 and 1-800-555-0199.",
       "(217) 555-0142|217-555-0143|217.555.0144|1-800-555-0199"},
      {telefon, "217-555-\n0142", "217-555-/0142"},
      {telefon, "1,500.00\n12/12/2026 1,520.00\n12/31/2026", ""},
      {telefon, "0341 9988776\t120,00-", "0341 9988776"},  // the end of a column
      {telefon, "030 4455667\t12\t38\t10115", "030 4455667"},
      {telefon, "01.23.45.67.89, 0341.555.01.23 und +49.341.5550123, aber 0.5550123 und 1.234.567,89",
       "01.23.45.67.89|0341.555.01.23|+49.341.5550123"},
      {telefon, "Teléfono: 912 345 678, kom. 601 234 567, Cell. 347 1234567, Tel. 55123, Fax 5550123.",
       "912 345 678|601 234 567|347 1234567|55123|5550123"},
      {telefon, "08/2014 – 02/2019 Tischler", ""},
      {telefon, "Chat 14:03\n4711081522, 14:03 0341 555123, Tel. 1:0341 555124", "0341 555123|0341 555124"},
      {datum, "978-1-60558-392-1/09/06", ""},
      {telefon, "Telefon 39,95, Mobil 1.234.567,89, Telefon 12345, Hotel 5550123, Betrag 912 345 678", ""},
      // Other numbers that say what they are.
      {telefon,
       "Kundennummer 0815 4711, Rechnungsnr. 0024-000123, Auftrags-Nr.: 0341 555123, Invoice No. 0044 123456, "
       "n° de client 0123 456789, Mieternummer 0221 4711 08, GA 00012345, Aktenzeichen 0815-4711-26, P.IVA "
       "01234567890, "
       "IBAN ES91 2100 0418 4502 0005 1332",
       ""},
      {telefon, "Tel.-Nr. 0341 555123, Rufnummer 0341 555124, Kunden 0341 555125, Kundennummer +49 341 555126",
       "0341 555123|0341 555124|0341 555125|+49 341 555126"},
      {telefon, "0176 / 98 76 54\n32, +49 176 987654\n32, 0341 555012\n32",
       "0176 / 98 76 54/32|+49 176 987654/32|0341 555012"},
      {telefon, "+49 (0) 177 / 123 45\n67, +49 (0) 221 948812\n67", "+49 (0) 177 / 123 45/67|+49 (0) 221 948812"},
      {telefon, "+49.341.5550-123, Zählerstand 0012345, Vertragskonto 0041 556 778 9", "+49.341.5550-123"},
      {telefon, "Mitglied 0034 5521, Rechnung 2024-0012345, WE 0007.03.02, Telefon Rechnung 0341 555123",
       "0341 555123"},
      {telefon, "Tel. 0341 555-120, Fax -121, 0351 / 555-0 oder -17, Saldo -121,00",
       "0341 555-120|-121|0351 / 555-0|-17"},
      {iban, "Konto 532 013 000, BLZ 370 400 44; Kto.-Nr.: 12345 (BLZ 86055592)",
       "532 013 000|370 400 44|12345|86055592"},
      {iban, "Konto 1200 an 8400, Konto 1.234.567,89 EUR, Vertragskonto 4711081512, Konto: 01.02.2024", ""},
      {iban, "Konto 532 013\n000, BLZ 370\n400 44, Konto 532013000\n12 Karten", "532 013/000|370/400 44|532013000"},
      {telefon, "4711 0815 22 0341 444-\n120 12.03.2024, 01.09.202\n3", "0341 444-/120"},
      {iban, "Konto-Nr.\t532013000\tBLZ\t370 400 44", "532013000|370 400 44"},
      {iban, "Bankverbindung: 532013000 / 37040044, Spk. 37050198/1234567", "532013000 / 37040044|37050198/1234567"},
      {telefon, "Tel.0341/5550123Fax0341/5550124, Fax 555-1, Durchwahl 123", "0341/5550123|0341/5550124|555-1|123"},
      {datum, "geb.12.03.1974, 12.III.74, 12.März1974, 2024.03.12", "12.03.1974|12.III.74|12.März1974|2024.03.12"},
      {iban, "Sort code 20-00-00, account 12345678", "20-00-00|12345678"},
      {telefon, "PLZ 08001-08010, 08001 - 08010, 03641-55512", "03641-55512"},
      {datum, "12/31/2026, January 30, 2027, Mar 7, 2009, 31/12/2026",
       "12/31/2026|January 30, 2027|Mar 7, 2009|31/12/2026"},
      {datum, "le 30 janvier 2027, 30 Ocak 2027, 3 de enero de 2027",
       "30 janvier 2027|30 Ocak 2027|3 de enero de 2027"},
      {datum, "ur. 4 czerwca 1985 r. w Łodzi, 12 Ağustos 1990", "4 czerwca 1985|12 Ağustos 1990"},
      {datum, "родилась 7 мая 1959 года, \"07\" июня 2024 г., народився 12 березня 1988, în 3 martie 1990",
       "7 мая 1959|07\" июня 2024|12 березня 1988|3 martie 1990"},
      {datum, "ولد في 5 كانون الثاني 1980 في حلب", "5 كانون الثاني 1980"},
      {datum, "5. lipnja 1988., 3. marta 1988, 1975. október 3-án, 7 במאי 1979, 1980年1月5日, 3 Marta Ott",
       "5. lipnja 1988|3. marta 1988|1975. október 3|7 במאי 1979|1980年1月5日"},
      {telefon, "τηλ. 2310 555012, κιν. 6944 555 012", "2310 555012|6944 555 012"},
      {telefon, "тел. 8 (342) 555-01-23, tel. 71 555 09 87", "8 (342) 555-01-23|71 555 09 87"},
      {telefon, "Telefon kancelarii: 61 555 22 10, Тел. загса: 8 (4822) 55-50-12", "61 555 22 10|8 (4822) 55-50-12"},
      {telefon, "kom. +48 601 234 567, GSM 0532 123 45 67 veya +90 (532) 123 45 67 (0212) 555 01 23",
       "+48 601 234 567|0532 123 45 67|+90 (532) 123 45 67|(0212) 555 01 23"},
      {datum, "12th of March 2024, 12 March, 2024, 12-03-2024, 2024/03/12, 555-12-03-2024",
       "12th of March 2024|12 March, 2024|12-03-2024|2024/03/12"},
      {datum, "am 4.\nJuni 2015, 12.\nMärz\n2024", "4./Juni 2015|12./März/2024"},
      {datum, "01.03. 01.03., PKWiU 31.01.12.0", ""},
      {datum, "1.1.70, 2024-02-31, 2024-13-01, 3. Mai 2024, 3. Mär. 2024, 3. Mai 24",
       "1.1.70|2024-02-31|3. Mai 2024|3. Mär. 2024|3. Mai 24"},
      {email, "an ada.l@post.example.org, danke", "ada.l@post.example.org"},
      {email, "ada(at)example.org, ada [at] post [dot] example [dot] org (at home). Ende",
       "ada(at)example.org|ada [at] post [dot] example [dot] org"},
      {email, "Fax 12 befund @praxis.example, 3 Stück @ 5.00 EUR", "befund @praxis.example"},
      {email,
       "an ada@post.ex\x02"
       "ample. Ende",
       "ada@post.ex\x02"
       "ample"},  // a divided word
      {email, "an jörg@müller-söhne.example, danke", "jörg@müller-söhne.example"},
  };
  // Only the one pattern is switched on; `begriff` stays empty and `erkannt` false, so digits are
  // taken as they are written. The text is printed on failure because the rows have no names.
  for (const auto& [muster, text, soll] : faelle) EXPECT_EQ(gefunden(text, {.muster = {muster}}), soll) << text;
  // What text recognition misreads.
  const std::tuple<SchwaerzMuster, std::string, std::string> gelesene[] = {
      {telefon, "Tel. O341 555 0l 23, Fax 0341/5550l24", "O341 555 0l 23|0341/5550l24"},
      {iban, "IBAN DE89 37O4 0044 0532 0l30 OO BIC", "DE89 37O4 0044 0532 0l30 OO"},
      {iban, "IBAN DE89 3704 0044 0582 0130 00 BIC", "DE89 3704 0044 0582 0130 00"},
      {iban, "Aylin u. KemDE02 7001 0080 0030 8768\tMiete", "DE02 7001 0080 0030 8768"},  // cut off by its cell
      {iban, "|DE7S 5121 0800 1245 wi\t412,30, DEO2 12030000. 0000202051",
       "DE7S 5121 0800 1245 wi|DEO2 12030000. 0000202051"},
      {iban, "Konto DEO06 3704 0044 8710 9252 90 bei", "DEO06 3704 0044 8710 9252 9"},  // and the rest of its word
      {iban, "Zähler 1ISK0070123456 stand am 31.12.2023 auf 018452", ""},
      {telefon, "Solo Olli 12 Bio, SB 12", ""},
      {iban, "USt-ID DE123456789\n04105 Leipzig", ""},
  };
  // The same with `erkannt`, where letters may stand for digits: O for 0, l for 1, S for 5. The
  // expected strings keep the misread letters, as the ranges refer to the text as it was read. An
  // account with 0582 instead of 0532 is wanted although its check digits no longer fit. "Solo
  // Olli 12 Bio" shows the limit: letters that could be digits do not make a number of words.
  for (const auto& [muster, text, soll] : gelesene)
    EXPECT_EQ(gefunden(text, {.muster = {muster}, .erkannt = true}), soll) << text;
  // In recognised text a letter of the term may appear as one that looks like it: "t" for "Ł", "G"
  // for "Ç", "$" for "Ś". The three searches give what the text holds, not what was typed.
  EXPECT_EQ(gefunden("Frau tukaszewicz", {.begriff = "Łukaszewicz", .erkannt = true}), "tukaszewicz");
  EXPECT_EQ(gefunden("GELIK, Emir; Geliks Sohn", {.begriff = "Çelik", .erkannt = true}), "GELIK|Gelik");
  EXPECT_EQ(gefunden("Frau $wiatek", {.begriff = "Świątek", .erkannt = true}), "$wiatek");
  // Such leniency needs the end of the word: "Gelenk" goes on after the five letters that resemble
  // the term, so it stays.
  EXPECT_EQ(gefunden("Herr Gelen, das linke Gelenk", {.begriff = "Çelen", .erkannt = true}), "Gelen");
  // A term that starts with a digit must not begin in the middle of a larger number. The "1." in
  // "11. März" is the end of another day; the next three lines want the same for a day in a date,
  // for an amount behind a thousands dot ("1.250,00") and for a file number.
  EXPECT_EQ(gefunden("am 1. März, 11. März und 21.3.2024", {.begriff = "1. März"}), "1. März");
  EXPECT_EQ(gefunden("13.3.2025, 3.3.2025", {.begriff = "3.3.2025"}), "3.3.2025");
  EXPECT_EQ(gefunden("1.250,00 und 50,00 und 250,00", {.begriff = "250,00"}), "250,00");
  EXPECT_EQ(gefunden("Az. 14 O 217/25, 4 O 217/25", {.begriff = "4 O 217/25"}), "4 O 217/25");
  // The exception to the rule above: in a German IBAN the account number fills the last ten
  // digits, padded with zeros. So 532013000 stands there as 0532013000, and the zero before it
  // must not hide it.
  EXPECT_EQ(gefunden("DE89370400440532013000", {.begriff = "532013000"}), "532013000");
  // Blanks around the term are dropped, case does not count, and the dot is only a dot, so "aXb"
  // is left. As a regular expression, in the next check, the same dot takes any letter and finds
  // both.
  EXPECT_EQ(gefunden("aXb A.B", {.begriff = " a.b "}), "A.B");
  EXPECT_EQ(gefunden("aXb A.B", {.begriff = "a.b", .regulaer = true}), "aXb|A.B");
  // A blank in the term also matches the end of a line, otherwise a name broken between its parts
  // would be missed.
  EXPECT_EQ(gefunden("Ada\nLovelace", {.begriff = "ada lovelace"}), "Ada/Lovelace");
  EXPECT_EQ(gefunden("O’Neil, O'Neil", {.begriff = "o'neil"}), "O’Neil|O'Neil");
  // In capitals "ß" is written "SS", so the term has one letter fewer than the hit. The range must
  // cover all seven letters of "STRAUSS".
  EXPECT_EQ(gefunden("AN HERRN STRAUSS: Herr Strauß", {.begriff = "Strauß"}), "STRAUSS|Strauß");
  // Turkish has two pairs, "ı" with "I" and "i" with "İ". Plain case folding would turn "I" into
  // "i" and miss this name; the next line checks the dotted pair.
  EXPECT_EQ(gefunden("Frau AYDIN, ÇETİN", {.begriff = "Aydın"}), "AYDIN");
  EXPECT_EQ(gefunden("Frau AYDIN, ÇETİN", {.begriff = "Çetin"}), "ÇETİN");
  // Here the hyphen at the end of the line belongs to the number. If it were taken out as the mark
  // of a divided word, 123-45-6789 could not be found; the next line wants the same for an
  // expression that spells the hyphen out.
  EXPECT_EQ(gefunden("SSN 123-45-\n6789", {.begriff = "123-45-6789"}), "123-45-/6789");
  EXPECT_EQ(gefunden("INV-2026-\n118", {.begriff = "INV-\\d{4}-\\d+", .regulaer = true}), "INV-2026-/118");
  // The name stands here divided by a hyphen and again below "Frau", with a line end where an
  // expression would have a blank. The next checks use both places.
  const std::string bogen = "Name: Ada Love-\nlace\nFrau\nAda Lovelace\nBefund: gut";
  // ".+" goes on over the divided word but stops before the line "Frau": only the line end inside
  // a word is passed over, so an expression cannot swallow the rest of the form.
  EXPECT_EQ(gefunden(bogen, {.begriff = "(?<=Name: ).+", .regulaer = true}), "Ada Love-/lace");
  // " -/" in the brackets is a range of characters from the blank to the slash. It includes the
  // dot and the hyphen, so the hit begins with the dot of "Az." and counts seven characters.
  // Treating the blank or the hyphen in such a range as those of a term would change what the
  // expression means.
  EXPECT_EQ(gefunden("Az. 12-34", {.begriff = "[ -/\\d]{5,}", .regulaer = true}), ". 12-34");
  // The blank in the lookbehind has to match the line end after "Frau", and the escaped blank the
  // one within the name.
  EXPECT_EQ(gefunden(bogen, {.begriff = "(?<=Frau )\\w+\\ \\w+", .regulaer = true}), "Ada Lovelace");
  // `\b` and `\w` must know letters beyond ASCII. Otherwise there would be no word boundary before
  // "Ö", and "Bäckerei" would only be matched from "ckerei" on.
  EXPECT_EQ(gefunden("Hotel Özdemir, Bäckerei André", {.begriff = "\\bÖzdemir\\b|\\w+ André\\b", .regulaer = true}),
            "Özdemir|Bäckerei André");
  // With neither a pattern nor a term nothing is found, although a telephone number stands there.
  EXPECT_EQ(gefunden("030 1234567", {}), "");
  // Foreign names are often written without their accents: people are told.
  const auto d = abwarten(PdfDocument::openData(
      testPdf({{"BT /F1 9 Tf 9 99 Td (Herr Zolkiewski) Tj ET"}, {"BT /F1 9 Tf 9 99 Td (Herr Muller) Tj ET"}})));
  // The result holds indices of pages that only need a look. "muller" in the next check is told
  // nowhere, since page 1 has just that spelling and the search finds it. "Müller" is told for
  // page 1, where the umlaut is missing, but "Mueller" is not: dropping an "e" is no missing
  // accent.
  EXPECT_EQ(abwarten(mitAnderenAkzenten(d->pages(), "Żółkiewski")), std::set<int>{0});
  EXPECT_EQ(abwarten(mitAnderenAkzenten(d->pages(), "muller")), std::set<int>{});
  EXPECT_EQ(abwarten(mitAnderenAkzenten(d->pages(), "Müller")), std::set<int>{1});
  EXPECT_EQ(abwarten(mitAnderenAkzenten(d->pages(), "Mueller")), std::set<int>{});
  // Five pages: the name turned round with a comma; the same in two lines of a cell with another
  // column beside it; an invisible text layer (`3 Tr`), which is how scans carry their recognised
  // text; the same name printed visibly; and umlauts written as "OE" and "UE" in capitals.
  const auto liste = abwarten(PdfDocument::openData(
      testPdf({{"BT /F1 9 Tf 9 99 Td (Lovelace, Ada) Tj ET"},
               {"BT /F1 9 Tf 9 99 Td (Lovelace,) Tj 90 0 Td (London) Tj -90 -11 Td (Ada) Tj 90 0 Td (W1) Tj ET"},
               {"BT 3 Tr /F1 9 Tf 9 99 Td (Eliza Haffelbach) Tj ET"},
               {"BT /F1 9 Tf 9 99 Td (Haffelbach) Tj ET"},
               {"BT /F1 9 Tf 9 99 Td (OEZTUERK, AYSE) Tj ET"}})));
  EXPECT_EQ(abwarten(mitAnderenAkzenten(liste->pages(), "Ada Lovelace")), (std::set<int>{0, 1}));
  // Order, comma, accents and the spelling with "e" may all differ from the page at once. `name`
  // is printed because the four checks are otherwise alike.
  for (const char* name : {"Ayşe Öztürk", "Öztürk, Ayşe", "Oeztuerk Ayse", "Öztürk"})
    EXPECT_EQ(abwarten(mitAnderenAkzenten(liste->pages(), name)), std::set<int>{4}) << name;
  // Text recognition takes the long s of old prints for an "f".
  EXPECT_EQ(abwarten(mitAnderenAkzenten(liste->pages(), "Hasselbach")), std::set<int>());
  // Exactly one hit, on page 2: the "f" counts as an "s" only in the invisible text. Page 3 prints
  // "Haffelbach" visibly and thus means it. As page 2 is already marked by the search, the check
  // above expects it not to be told again.
  const MusterFunde alterDruck = abwarten(musterSuchen(liste->pages(), {.begriff = "Hasselbach"}));
  EXPECT_EQ(alterDruck.treffer, 1);
  EXPECT_TRUE(alterDruck.flaechen.contains(2));
  // What a cell cuts off lies over the next one, which keeps its amount.
  const auto zellen = abwarten(PdfDocument::openData(
      testPdf({{"q 9 95 70 16 re W n BT /F1 9 Tf 9 99 Td (Ada Lovelace Schweigegeld) Tj ET Q BT /F1 9 Tf 85 99 Td "
                "(622,90) Tj ET"}})));
  // The clip of the cell runs from x = 9 to 79 and the amount starts at 85. The text goes on
  // behind the clip, so areas taken from the bare positions of its letters would cover the amount
  // and remove it with the name.
  for (const char* wort : {"Lovelace", "Schweigegeld", "Ada Lovelace Schweigegeld"}) {
    const MusterFunde hier = abwarten(musterSuchen(zellen->pages(), {.begriff = wort}));
    ASSERT_EQ(hier.flaechen.size(), 1u) << wort;
    for (const PdfRechteck& r : hier.flaechen.at(0)) EXPECT_LT(r.rechts, 85) << wort;
  }
  // The reverse: the amount stands outside the clip, and its own area must not be cut at the edge
  // of the cell beside it.
  EXPECT_GT(abwarten(musterSuchen(zellen->pages(), {.begriff = "622,90"})).flaechen.at(0).at(0).rechts, 100);
  // A number in boxes, beside what stands in the next field.
  std::string kasten = "BT /F1 9 Tf 46 99 Td";
  // Fifteen digits, each 17.3 to the right of the one before: the first at 46, the last at 46 + 14
  // * 17.3 = 288.2. The word that follows starts at 325.5 and is not part of the number.
  for (const char ziffer : std::string_view("276031234567890")) kasten += std::string(" (") + ziffer + ") Tj 17.3 0 Td";
  const auto antrag = abwarten(PdfDocument::openData(testPdf({{kasten + " 20 0 Td (Einzelunternehmen) Tj ET"}})));
  const MusterFunde nummer = abwarten(musterSuchen(antrag->pages(), {.begriff = "276031234567890"}));
  ASSERT_EQ(nummer.treffer, 1);
  // Left of 50 means the first digit is covered, and right of 285 in the next line the last one,
  // which begins at 288.2. Both together show that no end of the row of boxes is left over.
  EXPECT_LT(nummer.flaechen.at(0).front().links, 50);
  EXPECT_GT(nummer.flaechen.at(0).back().rechts, 285);
  // The patterns find such numbers, too. Without a name they may be the digits of a table: told.
  const auto kaesten = [](const std::string& name, std::string_view ziffern) {
    // The name is written at x = 46, and its digits start at 136 in steps of 17.3, each drawn by
    // itself, so no blank in the file tells what belongs together.
    std::string aus = "BT /F1 9 Tf 46 99 Td (" + name + ") Tj 90 0 Td";
    for (const char z : ziffern) aus += std::string(" (") + z + ") Tj 17.3 0 Td";
    return abwarten(PdfDocument::openData(testPdf({{aus + " ET"}})));
  };
  // All three are on at once, so a number taken by the wrong pattern as well would show up as a
  // second hit or as a page in `fastNummern`.
  const std::set<SchwaerzMuster> alle{telefon, iban, datum};
  for (const auto& [name, ziffern, treffer] :
       std::vector<std::tuple<std::string, std::string, int>>{{"Telefon", "03415550123", 1},
                                                              {"geboren am", "17081959", 1},
                                                              {"IBAN", "DE12500105170648489890", 1},
                                                              {"Versicherungsnummer", "65170859J503", 0},
                                                              {"Tore", "0131200121", 0}}) {
    // The name decides: 17081959 behind "geboren am" is the 17th of August 1959, while an
    // insurance number is neither marked nor told. "Tore" names no kind of number, so its digits
    // are not marked, but the page is told in `fastNummern` for somebody to look at.
    const MusterFunde f = abwarten(musterSuchen(kaesten(name, ziffern)->pages(), {.muster = alle}));
    EXPECT_EQ(f.treffer, treffer) << name;
    EXPECT_EQ(f.fastNummern.size(), name == "Tore" ? 1u : 0u) << name;
  }
  // Narrow cells cut names off.
  const auto konto = abwarten(PdfDocument::openData(
      testPdf({{"BT /F1 9 Tf 9 99 Td (Ada Lovel) Tj 70 0 Td (Rechnung 4711) Tj 90 0 Td (12,50) Tj ET"},
               {"BT /F1 9 Tf 9 99 Td (Ada LovelRechnung) Tj 160 0 Td (12,50) Tj ET"},
               {"BT /F1 9 Tf 9 99 Td (ADA LOVELRechnung) Tj 160 0 Td (12,50) Tj ET"},
               {"BT /F1 9 Tf 9 99 Td (Ada Lovel sagte nichts) Tj ET"},
               {"BT /F1 9 Tf 9 99 Td (Ada) Tj 70 0 Td (Rechnung 4711) Tj ET"}})));
  // Pages 0 to 2 end the name after "Lovel" where another cell begins, on 1 and 2 even without a
  // gap. On page 3 the sentence goes on after a blank, so nothing was cut off there, and page 4
  // has only the first name, which is too little to tell.
  for (const char* name : {"Ada Lovelace", "Lovelace"})
    EXPECT_EQ(abwarten(mitAnderenAkzenten(konto->pages(), name)), (std::set<int>{0, 1, 2})) << name;
  const auto nummern = abwarten(
      PdfDocument::openData(testPdf({{"BT /F1 9 Tf 9 99 Td (Miete DE89370400440532013) Tj 160 0 Td (12,50) Tj ET"},
                                     {"BT /F1 9 Tf 9 99 Td (Miete DE89370400441111111) Tj 160 0 Td (12,50) Tj ET"}})));
  // Close beside the next cell, what is left of a name is marked, too.
  const auto enge = abwarten(PdfDocument::openData(
      testPdf({{"BT /F1 9 Tf 9 99 Td (Frau Ada Lovel) Tj 66 0 Td (4711) Tj 90 0 Td (12,50) Tj ET"},
               {"BT /F1 9 Tf 9 99 Td (Ada Lovel) Tj 99 0 Td (4711) Tj 90 0 Td (12,50) Tj ET"}})));
  // The next cell starts at 75 on the first page and at 108 on the second. Only where it is close
  // is the rest of the name taken for a cut one and marked; the wider gap is not enough for that.
  const MusterFunde teile = abwarten(musterSuchen(enge->pages(), {.begriff = "Ada Lovelace"}));
  ASSERT_EQ(teile.flaechen.size(), 1u);
  EXPECT_GT(teile.flaechen.at(0).at(0).links, 25) << "without \"Frau\"";
  // The areas already found are handed on, so page 0 is not told a second time. Page 1, which the
  // search did not mark, still is.
  EXPECT_EQ(abwarten(mitAnderenAkzenten(enge->pages(), "Ada Lovelace", teile.flaechen)), std::set<int>{1});
  const std::string ganzes = "DE89 3704 0044 0532 0130 00";
  // The first account lacks its last three digits, the second differs from the term after the bank
  // code. The first needs no telling because the search for the whole number already marks it, as
  // the next line checks. The pattern then takes both, whatever account was typed.
  EXPECT_EQ(abwarten(mitAnderenAkzenten(nummern->pages(), ganzes)), std::set<int>{});
  EXPECT_EQ(abwarten(musterSuchen(nummern->pages(), {.begriff = ganzes})).flaechen.size(), 1u);
  EXPECT_EQ(abwarten(musterSuchen(nummern->pages(), {.muster = {iban}})).treffer, 2);
  // Fonts that number their letters only: one reads a name, and no search finds it. Cairo prints them with a table that
  // calls each of them unknown.
  const std::string seite = "/MediaBox [0 0 612 792] /Resources << /Font << /F1 6 0 R >> >>";
  // A table from codes to Unicode whose entries all lead to U+FFFD, the replacement character. The
  // number before `beginbfchar` has to be that of the entries the loop adds, here 11.
  std::string tabelle = "1 begincodespacerange <0000> <ffff> endcodespacerange 11 beginbfchar";
  for (const char* code : {"24", "47", "44", "03", "2F", "52", "59", "48", "57", "46", "11"})
    tabelle += std::string(" <00") + code + "> <fffd>";
  tabelle += " endbfchar";
  // Once without such a table and once with one that knows nothing; both must end alike. 6, 7 and
  // 8 in the references are the font, its descendant and the table in the order in which `testPdf`
  // gets them, so whoever reorders these objects must change the numbers, too.
  for (const std::string unbekannt : {"", "/ToUnicode 8 0 R "}) {
    const auto stumm = abwarten(PdfDocument::openData(
        testPdf({{"BT /F1 9 Tf 9 99 Td <0024004700440003002F0052005900480057004400460048001100240047004400030"
                  "02F005200590048005700440046004800110024004700440003> Tj ET",
                  seite}},
                {"<< /Type /Font /Subtype /Type0 /BaseFont /AAAAAA+Werk /Encoding /Identity-H " + unbekannt +
                     "/DescendantFonts [7 0 R] >>",
                 "<< /Type /Font /Subtype /CIDFontType2 /BaseFont /AAAAAA+Werk /CIDToGIDMap /Identity "
                 "/CIDSystemInfo << /Registry (Adobe) /Ordering (Identity) /Supplement 0 >> >>",
                 "<< /Length " + std::to_string(tabelle.size()) + " >> stream\n" + tabelle + "\nendstream"})));
    // Without this notice the user would take "no hits" for "the name is not there", though it can
    // be read on the page.
    EXPECT_EQ(abwarten(musterSuchen(stumm->pages(), {.begriff = "Lovelace"})).nichtDurchsucht, std::set<int>{0})
        << unbekannt;
  }
  // Photos with a caption: what can be read on them was not searched. A logo above a letter is none.
  const auto foto = [&](const std::string& breite, const std::string& text) {
    // Draws an image of a single pixel, stretched to `breite` by 400, with a line of text below
    // it. Only its size on the page matters for these cases, not what it shows.
    return Testseite{"q " + breite + " 0 0 400 50 300 cm BI /W 1 /H 1 /CS /G /BPC 8 ID x EI Q BT /F1 9 Tf 9 99 Td (" +
                     text + ") Tj ET"};
  };
  const std::string lang(30, 'x');
  const auto fotos = abwarten(PdfDocument::openData(
      testPdf({foto("500", "Bild 1: " + lang + lang + " Kennzeichen L-KM 4711"), foto("90", "Brief " + lang + lang)})));
  // The caption contains the very term and is long, and still page 0 is named, as a photo 500 wide
  // may show more. On page 1 the picture is 90 wide and counts as decoration.
  EXPECT_EQ(abwarten(musterSuchen(fotos->pages(), {.begriff = "L-KM 4711"})).nichtDurchsucht, std::set<int>{0});
  std::string striche;  // letters of a plan
  for (int i = 0; i < 60; ++i) striche += std::to_string(9 + 5 * i) + " 99 m " + std::to_string(12 + 5 * i) + " 109 l ";
  // The first page has sixty short strokes side by side, as when letters are drawn as lines; the
  // second has a single rule and must not be named.
  const auto plan = abwarten(PdfDocument::openData(testPdf({{striche + "S"}, {"9 99 m 99 99 l S"}})));
  EXPECT_EQ(abwarten(musterSuchen(plan->pages(), {.begriff = "Lovelace"})).nichtDurchsucht, std::set<int>{0});
  const auto adresse =
      abwarten(PdfDocument::openData(testPdf({{"BT /F1 9 Tf 9 99 Td (h.mueller@example.org) Tj ET"}})));
  // In addresses umlauts are spelled out, so "mueller" is told for "Müller". The search alone
  // would not find it.
  EXPECT_EQ(abwarten(mitAnderenAkzenten(adresse->pages(), "Müller")), std::set<int>{0});
  // A name that two pages share, with a footer and a header between its parts.
  const auto geteilt = abwarten(
      PdfDocument::openData(testPdf({{"BT /F1 9 Tf 9 99 Td (Das sagte Frau Quasten-) Tj 0 -60 Td (Seite 1) Tj ET"},
                                     {"BT /F1 9 Tf 9 700 Td (Bericht) Tj 0 -60 Td (berg am Montag.) Tj ET"}})));
  // The hyphen ends the last line of the text but not of the page: "Seite 1" stands below it and
  // "Bericht" above the rest. Both have to be skipped to join "Quasten-" with "berg".
  const MusterFunde funde = abwarten(musterSuchen(geteilt->pages(), {.begriff = "Frau Quastenberg"}));
  ASSERT_EQ(funde.flaechen.size(), 2u);
  EXPECT_TRUE(funde.flaechen.at(0)[0].enthaelt({100, 102}));
  EXPECT_TRUE(funde.flaechen.at(1)[0].enthaelt({20, 643}));
  // Only "berg" is marked. An area for the whole line would run on over "am Montag.".
  EXPECT_LT(funde.flaechen.at(1)[0].rechts, 40);
  const auto geteilte = abwarten(PdfDocument::openData(testPdf(
      {{"BT /F1 9 Tf 9 99 Td (Mail an ada.lovelace@kanzlei-bei-) Tj 0 -60 Td (1 Vgl. Bl. 7 d. A.) Tj ET"},
       {"BT /F1 9 Tf 9 700 Td (Az. 4 Ca 123/24) Tj 0 -60 Td (spiel.example wurde) Tj 0 -60 Td (Tel. 0341 55512) Tj ET"},
       {"BT /F1 9 Tf 9 700 Td (12 Anlagen) Tj ET"}})));
  // Two hits, the divided address and the telephone on the second page. The numbers in the
  // footnote and in the header are none, and neither is the "12" on the third page a part of the
  // telephone before it.
  const MusterFunde mail = abwarten(musterSuchen(geteilte->pages(), {.muster = {email, telefon, datum}}));
  EXPECT_EQ(mail.treffer, 2);
  ASSERT_EQ(mail.flaechen.size(), 2u) << "the number is whole without the next page";
  EXPECT_TRUE(mail.flaechen.at(0)[0].enthaelt({60, 102}));
  EXPECT_TRUE(mail.flaechen.at(1)[0].enthaelt({20, 643}));
  // Divided at the end of a line, as other programs write it and as PDFium reads it.
  EXPECT_EQ(gefunden("Frau Love-\nlace und Lovelace", {.begriff = "lovelace"}), "Love-/lace|Lovelace");
  EXPECT_EQ(gefunden("Ada Love\x02lace", {.begriff = "Ada Lovelace"}), "Ada Love\x02lace");
  EXPECT_EQ(gefunden("an ada.love-\nlace@example.org", {.muster = {email}}), "ada.love-/lace@example.org");
  // No top-level domain has one letter, so "d" cannot be the end and the "e" below belongs to it.
  // With "de" the address is whole, and "Ort" stays. The next two lines check that a whole address
  // does not take the next line along, with or without a full stop.
  EXPECT_EQ(gefunden("Mail\nkatharina.breitenbacher@example.d\ne\nOrt", {.muster = {email}}),
            "katharina.breitenbacher@example.d/e");
  EXPECT_EQ(gefunden("Kontakt\nada@example.org\nTelefon", {.muster = {email}}), "ada@example.org");
  EXPECT_EQ(gefunden("Mail\nada@example.org.\nPaul", {.muster = {email}}), "ada@example.org");
}

// Sixteen of the 22 characters stand on the first page, the other six on the second. Neither part
// is an account by itself; they have to be joined before the check digits can tell anything.
TEST(SchwaerzMuster, AccountsGoOnOnTheNextPage) {
  const auto d =
      abwarten(PdfDocument::openData(testPdf({{"BT /F1 9 Tf 9 99 Td (auf mein Konto DE89 3704 0044 0532) Tj ET"},
                                              {"BT /F1 9 Tf 9 700 Td (0130 00 bei der Bank) Tj ET"}})));
  const MusterFunde funde = abwarten(musterSuchen(d->pages(), {.muster = {iban}}));
  ASSERT_EQ(funde.flaechen.size(), 2u);
  EXPECT_GT(funde.flaechen.at(1).at(0).rechts, 35);
}

// A term with a capital letter is meant as a name: "Ben", "Bens", "BEN", "annaben@" and
// "KrügerBen" make five. Typed small it is any run of these letters, which adds "haben", "ebenso",
// "geschrieben" and "Ebenso" and makes nine.
TEST(SchwaerzMuster, ShortNamesAreNoPartsOfOtherWords) {
  const std::u16string text =
      u"Ben und Bens Eltern haben BEN ebenso geschrieben, Ebenso: annaben@post.example, KrügerBen";
  const auto anzahl = [&](const char* begriff) { return musterBereiche(text, {.begriff = begriff}).size(); };
  EXPECT_EQ(anzahl("Ben"), 5u);
  EXPECT_EQ(anzahl("ben"), 9u);
}

// Others are told: who wants them types them small.
TEST(SchwaerzMuster, NamesAreMeantAsWords) {
  // Term, text, expected hits, and whether other spellings have to be told. Of an inflected form
  // such as "Hubersche" or "Nowakiem" only the name itself is marked and the ending stays. In an
  // address or a file name, and before a capital as in "AydınDE89", the name need not stand as a
  // word of its own.
  const std::tuple<const char*, const char*, const char*, bool> faelle[] = {
      {"Huber", "Herr Huber, Hubers Hof, Huber's Hof, die Hubersche Klage", "Huber|Huber|Huber|Huber", false},
      {"Huber", "Huber-Verlag, Meier-Huber, HUBER", "Huber|Huber|HUBER", false},
      {"Huber", "annahuber@post.example, huber_akte.pdf, HerrHuber", "huber|huber|Huber", false},
      {"Huber", "Hubertusstraße 5", "", true},
      {"Huber", "Herr Oberhuber, OBERHUBER", "", true},
      {"Huber", "Herr Ober-\nhuber", "", true},
      {"huber", "Hubertusstraße 5", "Huber", false},
      {"Anna Huber", "Johanna Huber, Anna Hubers Kind", "Anna Huber", true},
      {"Anna Huber", "johanna.huber@post.example, anna.huber@post.example", "anna.huber", false},
      {"Aydın", "AydınDE89 3704, AYDINDE89 3704, AYDINMiete", "Aydın|AYDIN|AYDIN", false},
      {"Nowak", "z Nowakiem, pana Nowaka", "Nowak|Nowak", false},
      {"Kowalski", "z Kowalskim, Kowalskiego, KOWALSKIMI, o Kowalskich", "Kowalski|Kowalski|KOWALSKI|Kowalski", false},
  };
  for (const auto& [begriff, text, soll, gesagt] : faelle) {
    EXPECT_EQ(gefunden(text, {.begriff = begriff}), soll) << begriff << ": " << text;
    // The counterpart of the line above: what the search leaves because it may be another name,
    // such as "Oberhuber", must not be passed over in silence. Where the small "huber" already
    // finds "Hubertusstraße", nothing is left to tell.
    EXPECT_EQ(AndereSchreibweisen(zuUtf16(begriff), true).stehenIn(zuUtf16(text)), gesagt) << begriff << ": " << text;
  }
}

// A day in one line and a month in the next may belong to different entries, so the pair counts
// only with a year below it. In one line the day and the month are enough.
TEST(SchwaerzMuster, DaysAndMonthsBelowEachOther) {
  const MusterSuche daten{.muster = {SchwaerzMuster::datum}};
  EXPECT_FALSE(stehtInZelle(u"19.\nJanuar", daten));
  EXPECT_TRUE(stehtInZelle(u"19.\nJanuar\n2024", daten));
  EXPECT_TRUE(stehtInZelle(u"am 19. Januar\nab zehn", daten));
}

// One account in two lines is one hit with two areas, and the page without any does not appear in
// the map at all.
TEST(SchwaerzMuster, AreasCoverEachLine) {
  const auto b =
      geoeffnet(testPdf({{"BT /F1 12 Tf 72 700 Td 16 TL (Konto DE89 3704 0044) Tj T* (0532 0130 00 Ende) Tj ET"},
                         {"BT /F1 12 Tf 72 700 Td (nichts) Tj ET"}}));
  const MusterFunde funde = abwarten(musterSuchen(b->seiten(), {.muster = {iban}}));
  EXPECT_EQ(funde.treffer, 1);
  ASSERT_EQ(funde.flaechen.size(), 1u);
  const auto& f = funde.flaechen.at(0);
  ASSERT_EQ(f.size(), 2u);
  // y grows upwards, so the first area has to end above the middle of the second line. The next
  // line expects the left edge near 71, as the text starts at 72 and areas are a little larger.
  EXPECT_GT(f[0].unten, f[1].mitte().y);
  EXPECT_NEAR(f[1].links, 71, 2);
}

// The cells stand hardly further apart than words do, but between them the file has no blank.
TEST(SchwaerzMuster, NumbersEndWithTheirCell) {
  // Columns start at 58, 113 and 187, and the "12" behind the number would fit as its last digits.
  // The bounds below follow from that: an area starts before 114, covers the number beyond 170 and
  // ends before 187.5, where the next cell begins.
  const auto b =
      geoeffnet(testPdf({{"BT /F1 12 Tf 58 700 Td (Meier) Tj 55 0 Td (030 4455667) Tj 74 0 Td (12) Tj ET "
                          "BT /F1 12 Tf 58 670 Td (Schmidt) Tj 55 0 Td (0341 998877) Tj 74 0 Td (14) Tj ET"}}));
  const MusterFunde funde = abwarten(musterSuchen(b->seiten(), {.muster = {telefon}}));
  ASSERT_EQ(funde.treffer, 2);
  for (const PdfRechteck& r : funde.flaechen.at(0)) {
    EXPECT_LT(r.links, 114);
    EXPECT_GT(r.rechts, 170);
    EXPECT_LT(r.rechts, 187.5);
  }
}

// A negative number in `TJ` moves the pen to the right by thousandths of the font size: -2361 at
// 12 points is a gap of 28 points between "0171" and "5550142". That is too far for one number, so
// the page is only told. On the second page the same gap lies between two numbers that make no
// telephone.
TEST(SchwaerzMuster, AreaCodesInBoxesOfTheirOwnAreTold) {
  const auto b = geoeffnet(testPdf({{"BT /F1 12 Tf 58 700 Td [(COBADEFFXXX)-1500(0171)-2361(5550142)] TJ ET"},
                                    {"BT /F1 12 Tf 58 700 Td [(Meier)-1500(0217)-2361(10455)-2000(1.250,00)] TJ ET"}}));
  EXPECT_EQ(abwarten(musterSuchen(b->seiten(), {.muster = {telefon}})).fastNummern, std::set<int>{0});
}

// `10 Tw` adds 10 points to every blank, so the groups of one number stand as far apart as cells
// might. Here the blanks are in the file, though, and the number has to stay one.
TEST(SchwaerzMuster, NumbersInJustifiedLines) {
  const auto b = geoeffnet(testPdf(
      {{"BT /F1 10 Tf 10 Tw 58 700 Td (Konto DE89 3704 0044 0532 0130 00 bei) Tj 0 -14 Td (der Bank, Tel. 0341 555 01 "
        "23 oder) Tj ET"}}));
  EXPECT_EQ(abwarten(musterSuchen(b->seiten(), {.muster = {iban}})).treffer, 1);
  EXPECT_EQ(abwarten(musterSuchen(b->seiten(), {.muster = {telefon}})).treffer, 1);
  const auto weit =  // before a long word that had no room
      geoeffnet(testPdf({{"BT /F1 10 Tf 35 Tw 58 700 Td (ist Anwalt Ott, Tel. 71 555 09 87,) Tj ET"}}));
  EXPECT_EQ(abwarten(musterSuchen(weit->seiten(), {.muster = {telefon}})).treffer, 1);
}

// Thin signs of typewriter fonts have much white beside them.
TEST(SchwaerzMuster, NumbersInTypewriterFonts) {
  // Courier gives every sign the same width, 6 points at size 10, so the white beside a bracket or
  // hyphen can look like a gap.
  const std::string font = "/Resources <</Font <</F1 <</Type/Font/Subtype/Type1/BaseFont/Courier>>>>>>";
  const auto b =
      geoeffnet(testPdf({{"BT /F1 10 Tf 50 700 Td (Telefon und Fax \\(02 21\\) 77 88-99 0   120,00) Tj "
                          "0 -30 Td (bis 3. Mai 2024) Tj ET",
                          font}}));
  const MusterFunde funde = abwarten(musterSuchen(b->seiten(), {.muster = {telefon, datum}}));
  ASSERT_EQ(funde.treffer, 2);
  // The number ends after 34 signs, at 50 + 34 * 6 = 254, and the amount starts after 37, at 272.
  // The limit of 266 lies in the three blanks between them.
  EXPECT_LT(funde.flaechen.at(0)[0].rechts, 50 + 36 * 6) << "not the amount";
}

// The label and the account differ in font and size, and so in the width of a blank. At 9 points
// the 27 signs of the account take 145.8 points from 200 on and end well before "BIC" at 370.
TEST(SchwaerzMuster, AccountsInTypewriterFontsBehindTheirLabels) {
  const std::string fonts =
      "/Resources <</Font <</F1 <</Type/Font/Subtype/Type1/BaseFont/Helvetica>>"
      "/F2 <</Type/Font/Subtype/Type1/BaseFont/Courier>>>>>>";
  const auto b =
      geoeffnet(testPdf({{"BT /F1 8 Tf 50 700 Td (Zahlung auf: Sparkasse Bremen IBAN) Tj /F2 9 Tf 150 0 Td "
                          "(DE89 3704 0044 0532 0130 00) Tj /F1 8 Tf 170 0 Td (BIC COBADEFF) Tj ET",
                          fonts}}));
  EXPECT_EQ(abwarten(musterSuchen(b->seiten(), {.muster = {iban}})).treffer, 1);
}

// In reading order "4712" comes right after "030 445566" and would fit as its end. The areas must
// all lie right of 300, so a mark on the first column fails the test.
TEST(SchwaerzMuster, NothingGoesOnInTheNextRow) {
  const auto b =
      geoeffnet(testPdf({{"BT /F1 10 Tf 50 700 Td (4711) Tj 50 0 Td (Meier) Tj 250 0 Td (030 445566) Tj ET "
                          "BT /F1 10 Tf 50 686 Td (4712) Tj 50 0 Td (Wolf) Tj 250 0 Td (0341 99887) Tj ET"}}));
  const MusterFunde funde = abwarten(musterSuchen(b->seiten(), {.muster = {telefon}}));
  ASSERT_EQ(funde.treffer, 2);
  for (const PdfRechteck& r : funde.flaechen.at(0)) EXPECT_GT(r.links, 300);
}

// The name breaks after "Ada", but five lines of footnotes in smaller type follow on that page
// before "Lovelace" opens the next. Both pages must get an area.
TEST(SchwaerzMuster, TheTextGoesOnPastFootnotes) {
  std::string seite =
      "BT /F1 11 Tf 50 700 Td 14 TL (Im folgenden Jahr wurde die Tochter) Tj T* "
      "(auch der Sohn und dann noch einmal Ada) Tj /F1 8 Tf 0 -400 Td ";
  for (int i = 0; i < 5; ++i) seite += "(1 Vgl. das Handbuch der Archive, zweite Auflage, Leipzig) Tj T* ";
  const auto b =
      geoeffnet(testPdf({{seite + "ET"}, {"BT /F1 11 Tf 50 700 Td (Lovelace nach Leipzig geschickt) Tj ET"}}));
  EXPECT_EQ(abwarten(musterSuchen(b->seiten(), {.begriff = "Ada Lovelace"})).flaechen.size(), 2u);
}

TEST(SchwaerzMuster, ColumnsGoOnPastFootnotes) {
  std::string links = "BT /F1 9 Tf 11 TL 60 700 Td ",
              rechts = "BT /F1 9 Tf 11 TL 320 700 Td (Lovelace nach Leipzig kam) Tj T* ";
  // Twelve lines on each side make two real columns, so that the left one has to be read to its
  // end before the right one. The footnote then stands between "Ada" at the bottom left and
  // "Lovelace" at the top right.
  for (int i = 0; i < 12; ++i) {
    links += "(Im folgenden Jahr wurde die Tochter und) Tj T* ";
    rechts += "(auch der Sohn nach Leipzig geschickt und) Tj T* ";
  }
  const auto b = geoeffnet(testPdf({{links +
                                     "(von dort schrieb dann noch einmal Ada) Tj /F1 6 Tf 0 -20 Td "
                                     "(1 Vgl. das Handbuch der Archive, Leipzig) Tj ET " +
                                     rechts + "ET"}}));
  const MusterFunde funde = abwarten(musterSuchen(b->seiten(), {.begriff = "Ada Lovelace"}));
  EXPECT_EQ(funde.treffer, 1);
  ASSERT_EQ(funde.flaechen.at(0).size(), 2u);
  EXPECT_TRUE(funde.flaechen.at(0)[1].enthaelt({330, 703}));
}

// Text recognition fits "Ott, " into the place of "Ott,", and its letters are all guessed.
TEST(SchwaerzMuster, OnScansWholeWords) {
  // `3 Tr` makes the text invisible and `50 Tz` halves its width, as in the text layer of a scan.
  // The second word begins at 72 + 14 = 86.
  const auto b = geoeffnet(testPdf({{"BT /F1 10 Tf 3 Tr 50 Tz 72 700 Td (Ott, ) Tj 14 0 Td (Weber ) Tj ET"}}));
  const MusterFunde funde = abwarten(musterSuchen(b->seiten(), {.begriff = "Ott"}));
  ASSERT_EQ(funde.treffer, 1);
  // The name may be covered by several areas, so the one that reaches furthest counts. It must go
  // beyond 81.4 but end before 86, where the next word begins.
  double rechts = 0;
  for (const PdfRechteck& r : funde.flaechen.at(0)) rechts = std::max(rechts, r.rechts);
  EXPECT_GT(rechts, 81.4);
  EXPECT_LT(rechts, 86);
}

// Searches `begriff` on a single page, redacts each area found and returns the text of the page
// after saving and reopening. `at(0)` throws when nothing was found, so a missed name cannot pass
// for a removed one.
std::string ohneBegriff(const std::string& inhalt, const std::string& begriff) {
  const auto b = geoeffnet(testPdf({{inhalt}}));
  const MusterFunde funde = abwarten(musterSuchen(b->seiten(), {.begriff = begriff}));
  for (const PdfRechteck& r : funde.flaechen.at(0)) {
    const auto ecken = r.ecken();
    b->anmerkungHinzufuegen(0,
                            neueAnmerkung({.art = AnmerkungsArt::schwaerzung, .punkte = {ecken.begin(), ecken.end()}}));
  }
  abwarten(b->schwaerzenAnwenden(false, "schwarz", 0xFF000000, ""));
  return zuUtf8(abwarten(geoeffnet(abwarten(b->unverschluesselt()))->seiten()[0]->loadText())->fullText);
}

// In lines without room between them the dots of an "Ö" stand beside the comma above.
TEST(SchwaerzMuster, CommasInTheLineAboveStay) {
  // The line spacing equals the font size, so nothing separates the two lines. `\326` and `\374`
  // are "Ö" and "ü". The whole upper line is expected back, including its last comma.
  EXPECT_EQ(ohneBegriff(
                "BT /F1 10 Tf 10 TL 72 700 Td (1.284,50 Euro, von Ihnen gezahlt) Tj T* (\\326zt\\374rk-Brunner) Tj ET",
                "Öztürk-Brunner"),
            "1.284,50 Euro, von Ihnen gezahlt");
}

// One letter more than the cell shows: no area reaches it.
TEST(SchwaerzMuster, TheLastLetterThatACellCutsOffGoes) {
  // The clip ends at 9 + 65 = 74 and the amount starts at 78. A letter drawn behind the clip is
  // invisible but still in the text, so it would turn up here between "An" and the amount.
  EXPECT_EQ(ohneBegriff("q 9 95 65 16 re W n BT /F1 11 Tf 9 99 Td (An Oberhuber) Tj ET Q BT /F1 11 Tf 78 99 Td "
                        "(60,50) Tj ET",
                        "Oberhuber"),
            "An 60,50");
}

// Marks say what their glyphs are, and PDFium does not tell where these stand.
TEST(SchwaerzMuster, MarkedLettersInTheNextLineStay) {
  // The "Ü" is drawn as `\334` and named again by `ActualText`. All four letters of the lower line
  // must come back, though only three have a place that is told.
  EXPECT_EQ(
      ohneBegriff("BT /F1 11 Tf 12 TL 72 700 Td (Quastenberg) Tj T* (Z) Tj /Span << /ActualText <FEFF00DC> >> BDC "
                  "(\\334) Tj EMC (GE) Tj ET",
                  "Quastenberg"),
      "ZÜGE");
}

// However a program writes a name, nobody reads it after a redaction, and its neighbours stay.
TEST(SchwaerzMuster, NamesAsProgramsWriteThem) {
  // Writes each text in a line of its own, 12 points below the last. `davor` takes operators that
  // hold for the whole block, such as `3 Tr` for invisible text or `15 Tw` for wide blanks.
  const auto zeilen = [](const std::vector<std::string>& texte, const std::string& davor = "") {
    std::string aus = "BT /F1 10 Tf 12 TL " + davor + " 72 700 Td ";
    for (const std::string& t : texte) aus += "(" + t + ") Tj T* ";
    return aus + "ET ";
  };
  // Places a text at a fixed point by a matrix of its own, so the order in the file may differ
  // from the order on the page.
  const auto bei = [](int x, int y, const std::string& text, const std::string& davor = "") {
    return "BT /F1 10 Tf " + davor + " 1 0 0 1 " + std::to_string(x) + " " + std::to_string(y) + " Tm (" + text +
           ") Tj ET ";
  };
  const std::string name = "Ada Lovelace";
  std::string rueckwaerts, untereinander;
  // Writes the last letter first, but puts each where it belongs, at 72 + 12 * i. Testing `i-- >
  // 0` before the step lets the unsigned counter end at 0 without wrapping round.
  for (size_t i = name.size(); i-- > 0;)
    if (name[i] != ' ') rueckwaerts += bei(int(72 + 12 * i), 700, {name[i]});
  for (size_t i = 0; i < name.size(); ++i)
    if (name[i] != ' ') untereinander += bei(72, int(700 - 12 * i), {name[i]});
  // Each page writes the name in another way and has "Frau" and "kam" beside it. The checks below
  // rely on these two words, so a new page needs them as well.
  const std::vector<Testseite> seiten{
      {zeilen({"Frau Ada Lovelace kam"})},
      {zeilen({"und Frau Ada", "Lovelace kam"})},
      {zeilen({"und Frau Ada Love-", "lace kam"})},
      {zeilen({"und Frau Ada Love\\255", "lace kam"})},
      {zeilen({"und Frau Ada Love=", "lace kam"}, "3 Tr")},
      {zeilen({"Frau Ada Lovel", "ace kam"})},
      {zeilen({"Ada Lovelace", "Frau kam"}, "3 Tr")},
      {bei(72, 700, "Frau Ada") + bei(180, 700, "Ort") + bei(72, 688, "Lovelace") + bei(180, 688, "kam")},
      {bei(72, 700, "Frau") + bei(150, 700, "Ada") + bei(250, 700, "Lovelace") + bei(350, 700, "kam")},
      {bei(50, 700, "11") + bei(72, 700, "Und Frau Ada") + bei(50, 688, "12") + bei(72, 688, "Lovelace kam")},
      {zeilen({"Frau Ada Lovelace kam"}, "4 Tc")},
      {zeilen({"Frau Ada Lovelace kam"}, "15 Tw")},
      {zeilen({"Frau   A d a   L o v e l a c e   kam"})},
      {zeilen({"Frau A D A  L O V E L A C E", "kam"})},
      {zeilen({"Frau Ada2 Lovelace kam"})},
      {zeilen({"Frau Ada_Lovelace.pdf kam"})},
      {zeilen({"Frau AdaLovelace kam"})},
      {zeilen({"Frau Ada Lovelace kam"}) + bei(72, 700, "Frau Ada Lovelace kam", "1 Ts")},
      {zeilen({"und Frau Ada", "Lovelace kam"}), "/MediaBox [0 0 612 792] /Rotate 90"},
      {"BT /F1 10 Tf 0 1 -1 0 300 300 Tm 12 TL (und Frau Ada) Tj T* (Lovelace kam) Tj ET"},
      {rueckwaerts + bei(72, 680, "Frau kam")},
      {bei(150, 400, "Frau kam") + untereinander},
  };
  const auto b = geoeffnet(testPdf(seiten));
  for (const auto& [seite, flaechen] : abwarten(musterSuchen(b->seiten(), {.begriff = name})).flaechen)
    for (const PdfRechteck& r : flaechen) {
      const auto ecken = r.ecken();
      b->anmerkungHinzufuegen(
          seite, neueAnmerkung({.art = AnmerkungsArt::schwaerzung, .punkte = {ecken.begin(), ecken.end()}}));
    }
  abwarten(b->schwaerzenAnwenden(false, "schwarz", 0xFF000000, ""));
  const auto fertig = geoeffnet(abwarten(b->unverschluesselt()));
  // Goes over all pages, not only those with hits: a page on which the search found nothing still
  // has the name and fails here.
  for (size_t i = 0; i < seiten.size(); ++i) {
    std::string text = klein(zuUtf8(abwarten(fertig->seiten()[i]->loadText())->fullText));
    // Only the letters a to z are kept, so blanks, hyphens and line ends cannot hide what is left:
    // "A d a" would become "ada". The parts are looked for one by one, as half a name is already
    // too much, and the neighbours must still be there.
    std::erase_if(text, [](char c) { return c < 'a' || c > 'z'; });
    for (const char* teil : {"ada", "love", "lace", "ace"}) EXPECT_EQ(text.find(teil), text.npos) << i << ": " << text;
    for (const char* teil : {"frau", "kam"}) EXPECT_NE(text.find(teil), text.npos) << i << ": " << text;
  }
}

TEST(SchwaerzMuster, NamesAlongTheStreetsOfAPlan) {
  const auto b =
      geoeffnet(testPdf({{"BT /F1 10 Tf 0.94 -0.342 0.342 0.94 100 500 Tm (Zeuge Ada Quastenberg wartet) Tj "
                          "0 -14 Td (Blickrichtung nach Norden) Tj ET"}}));
  const MusterFunde funde = abwarten(musterSuchen(b->seiten(), {.begriff = "Ada Quastenberg"}));
  ASSERT_TRUE(funde.flaechen.contains(0));
  const auto text = abwarten(b->seiten()[0]->loadStructuredText());
  // `tinte` is used with the same index as `fullText`, so from this place on the boxes are those
  // of the second line. No area may contain the middle of one of them.
  const size_t zweite = text->fullText.find(u"Blick");
  ASSERT_NE(zweite, text->fullText.npos);
  for (const PdfRechteck& r : funde.flaechen.at(0))
    for (size_t i = zweite; i < text->tinte.size(); ++i) EXPECT_FALSE(r.enthaelt(text->tinte[i].mitte())) << i - zweite;
}

// The parts of the name are separated by labels and may come in either order, beside the label or
// below it. Together they are one hit with an area for each part, and once these are handed on,
// nothing remains to be told.
TEST(SchwaerzMuster, NamesUnderTheLabelsOfAForm) {
  for (const char* zeilen : {"(Name: Lovelace   Vorname: Ada) Tj", "(Vorname: Ada   Nachname: Lovelace) Tj",
                             "(Name) Tj T* (Lovelace) Tj T* (Vorname) Tj T* (Ada) Tj T* (Ort) Tj"}) {
    const auto b = geoeffnet(testPdf({{std::string("BT /F1 10 Tf 12 TL 58 700 Td ") + zeilen + " ET"}}));
    const MusterFunde funde = abwarten(musterSuchen(b->seiten(), {.begriff = "Ada Lovelace"}));
    EXPECT_EQ(funde.treffer, 1) << zeilen;
    ASSERT_TRUE(funde.flaechen.contains(0)) << zeilen;
    EXPECT_EQ(funde.flaechen.at(0).size(), 2u) << "not the labels";
    EXPECT_TRUE(abwarten(mitAnderenAkzenten(b->seiten(), "Ada Lovelace", funde.flaechen)).empty()) << zeilen;
  }
}

// Rows that are written line by line: the cells beside the name come between its parts.
TEST(SchwaerzMuster, NamesInTwoLinesOfACell) {
  // The first two lines are 12 points apart and form one cell. "Ada" and "Lovelace" further down
  // are 30 apart, each with a telephone of its own, so they are two people and no second hit.
  const auto b =
      geoeffnet(testPdf({{"BT /F1 10 Tf 58 700 Td (Frau Ada) Tj 120 0 Td (0341 5550123) Tj ET "
                          "BT /F1 10 Tf 58 688 Td (Lovelace) Tj 120 0 Td (und Fax) Tj ET "
                          "BT /F1 10 Tf 58 660 Td (Ada) Tj 120 0 Td (0341 5550124) Tj ET "
                          "BT /F1 10 Tf 58 630 Td (Lovelace) Tj 120 0 Td (0341 5550125) Tj ET"}}));
  const MusterFunde funde = abwarten(musterSuchen(b->seiten(), {.begriff = "Ada Lovelace"}));
  EXPECT_EQ(funde.treffer, 1);
  ASSERT_EQ(funde.flaechen.at(0).size(), 2u);
  EXPECT_TRUE(funde.flaechen.at(0)[0].enthaelt({90, 703}));
  EXPECT_TRUE(funde.flaechen.at(0)[1].enthaelt({70, 691}));
  // The name and the telephone each go on in the line below, which makes two hits with two areas
  // each. The postcodes in the third column stand below each other in the same way and must not be
  // joined to a telephone.
  const auto zellen =
      geoeffnet(testPdf({{"BT /F1 10 Tf 58 700 Td (Breiten-) Tj 120 0 Td (0341 555) Tj 120 0 Td (04103) Tj ET "
                          "BT /F1 10 Tf 58 688 Td (bacher) Tj 120 0 Td (01 23) Tj 120 0 Td (04105) Tj ET"}}));
  const MusterFunde geteilt =
      abwarten(musterSuchen(zellen->seiten(), {.muster = {telefon}, .begriff = "Breitenbacher"}));
  EXPECT_EQ(geteilt.treffer, 2);
  EXPECT_EQ(geteilt.flaechen.at(0).size(), 4u);
  // An area code with its number below it is one telephone. The two areas are all that is allowed:
  // neither the postcodes nor 0815 above 4711 may be added.
  const auto vorwahl =
      geoeffnet(testPdf({{"BT /F1 10 Tf 58 700 Td (0341) Tj 120 0 Td (04103) Tj 120 0 Td (0815) Tj ET "
                          "BT /F1 10 Tf 58 688 Td (5550123) Tj 120 0 Td (04105) Tj 120 0 Td (4711) Tj ET"}}));
  EXPECT_EQ(abwarten(musterSuchen(vorwahl->seiten(), {.muster = {telefon}})).flaechen.at(0).size(), 2u);
  // Cells so narrow that the last digit slips into the next line: "01.09.202" and "3", "1.108,5"
  // and "0". The term is typed without the dot for thousands and must match the amount all the
  // same.
  const auto eng =
      geoeffnet(testPdf({{"BT /F1 10 Tf 58 700 Td (Miete) Tj 120 0 Td (01.09.202) Tj 120 0 Td (1.108,5) Tj ET "
                          "BT /F1 10 Tf 178 688 Td (3) Tj 120 0 Td (0) Tj ET"}}));
  EXPECT_EQ(abwarten(musterSuchen(eng->seiten(), {.muster = {datum}, .begriff = "1108,50"})).flaechen.at(0).size(), 4u);
  // The second line, "0532 0130 00", looks like a telephone by itself. It must be known as the
  // rest of the account above even when accounts are not searched for.
  const auto konto =
      geoeffnet(testPdf({{"BT /F1 10 Tf 58 700 Td (DE89 3704 0044) Tj 120 0 Td (Bank) Tj ET "
                          "BT /F1 10 Tf 58 688 Td (0532 0130 00) Tj 120 0 Td (Ort) Tj ET"}}));
  EXPECT_EQ(abwarten(musterSuchen(konto->seiten(), {.muster = {telefon}})).treffer, 0);
}

// Banks end the lines of a purpose after 27 letters.
TEST(SchwaerzMuster, WordsThatALineCutsInTwo) {
  // The first lines have 27 letters each, so "R" and "448172" or "KAT" and "HARINA" are one word
  // without any hyphen. In the file the amount stands between the two halves. The third purpose
  // goes on with a blank, which marks the start of a new word.
  const auto b = geoeffnet(
      testPdf({{"BT /F1 9 Tf 50 700 Td (04.11.) Tj 60 0 Td (GUTSCHRIFT WEISS RECHNUNG R) Tj 200 0 Td (108,30) Tj ET "
                "BT /F1 9 Tf 110 689 Td (448172 FALL 12) Tj ET "
                "BT /F1 9 Tf 50 670 Td (05.11.) Tj 60 0 Td (GUTSCHRIFT LOVELACE ADA KAT) Tj 200 0 Td (118,30) Tj ET "
                "BT /F1 9 Tf 110 659 Td (HARINA U. BEN) Tj ET "
                "BT /F1 9 Tf 50 640 Td (06.11.) Tj 60 0 Td (LASTSCHRIFT STADTWERKE NORD) Tj 200 0 Td (128,30) Tj ET "
                "BT /F1 9 Tf 110 629 Td ( GMBH ABSCHLAG) Tj ET "}}));
  for (const std::string begriff : {"R448172", "Katharina"}) {
    const MusterFunde funde = abwarten(musterSuchen(b->seiten(), {.begriff = begriff}));
    EXPECT_EQ(funde.treffer, 1) << begriff;
  }
}

TEST(SchwaerzMuster, NamesThatGoOnOnTheNextPage) {
  // A page with a header and a footer round its text: `oben` is the first line of the text proper,
  // `unten` the last.
  const auto blatt = [](const std::string& oben, const std::string& unten) {
    return Testseite{"BT /F1 12 Tf 20 TL 72 760 Td (Akte 4711) Tj T* (" + oben + ") Tj T* (und so fort) Tj T* (" +
                     unten + ") Tj T* (Seite 1) Tj ET"};
  };
  struct Fall {
    const char *ende, *anfang, *begriff;
    int treffer;
  };
  // In the first case the hyphen is part of the name and must survive the join. The last case ends
  // with "Karl" but goes on with another name, so the first name alone must not be marked. A hit
  // has to leave areas on both pages, hence twice `treffer`.
  for (const Fall& f : {Fall{"Muster-", "Lindenau", "Muster-Lindenau", 1},
                        {"Karl", "Oberhuber", "Karl Oberhuber", 1},
                        {"Karl", "Lindenau", "Karl Oberhuber", 0}}) {
    const auto b = geoeffnet(testPdf(
        {blatt("Es kommt", std::string("gegen Herrn ") + f.ende), blatt(f.anfang + std::string(" geht"), "Ende")}));
    const MusterFunde funde = abwarten(musterSuchen(b->seiten(), {.begriff = f.begriff}));
    EXPECT_EQ(funde.treffer, f.treffer) << f.begriff;
    EXPECT_EQ(funde.flaechen.size(), size_t(2 * f.treffer)) << f.begriff;
  }
}

// Writer divides a table's row between two pages; the other cells stand between.
TEST(SchwaerzMuster, CellsThatGoOnOnTheNextPage) {
  // The second page repeats the head of the table before the row goes on, and its third cell stays
  // empty there. So the columns, at 58, 178, 298 and 418, have to tell which parts belong
  // together, not the order in the file.
  const auto b = geoeffnet(testPdf(
      {{"BT /F1 10 Tf 58 80 Td (Frau Ada) Tj 120 0 Td (DE89 3704) Tj 120 0 Td (120,00) Tj 120 0 Td (FCM-) Tj ET"},
       {"BT /F1 10 Tf 58 780 Td (Name) Tj 120 0 Td (IBAN) Tj 120 0 Td (Beitrag) Tj 120 0 Td (Mandat) Tj ET "
        "BT /F1 10 Tf 58 760 Td (Lovelace) Tj 120 0 Td (0044 0532) Tj 240 0 Td (0020) Tj ET "
        "BT /F1 10 Tf 178 748 Td (0130 00) Tj ET"}}));
  const MusterFunde funde = abwarten(musterSuchen(b->seiten(), {.muster = {iban}, .begriff = "Ada Lovelace"}));
  EXPECT_EQ(funde.treffer, 2);
  ASSERT_EQ(funde.flaechen.size(), 2u);
  EXPECT_EQ(funde.flaechen.at(0).size(), 2u);
  // "Lovelace" and the two further lines of the account. The digits under "FCM-" belong to the
  // mandate and get no area.
  EXPECT_EQ(funde.flaechen.at(1).size(), 3u);
}

}  // namespace ostrel
