/*
 * Checks the text conversions against small inputs with known results: typed addresses, HTML to
 * Markdown, RTF to text, bytes of several character sets, and pages fetched over HTTP. The table
 * tests print the input with a failure, so a new case is one more row. The tests share no state;
 * the last one starts its own server and waits for each load with abwarten.
 */
#include "data/scan/text_umwandeln.h"

#include <gtest/gtest.h>

#include <ctime>

#include "data/netz/test_server.h"
#include "grund/fehler.h"
#include "grund/schleife.h"
#include "grund/zeichensatz.h"

using namespace ostrel;

namespace {

TEST(TextUmwandeln, TypedAddresses) {
  const std::pair<const char*, const char*> faelle[] = {{" beispiel.de/seite ", "https://beispiel.de/seite"},
                                                        {"HTTP://beispiel.de", "HTTP://beispiel.de"},
                                                        {"beispiel", ""},
                                                        {"bei spiel.de", ""},
                                                        {"", ""}};
  for (const auto& [eingabe, adresse] : faelle) {
    const auto a = webAdresse(eingabe);
    // An empty expectation means that webAdresse refuses the input, since no address compares as
    // an empty string here.
    EXPECT_EQ(a ? a->adresse : "", adresse) << eingabe;
  }
  EXPECT_EQ(webAdresse("nutzer@beispiel.de:8080/x?y")->host, "beispiel.de");
}

TEST(TextUmwandeln, HtmlBecomesMarkdown) {
  // Broken markup stands beside sound markup: an unclosed nav must not swallow what follows it,
  // and an unclosed b leaves no stray asterisks.
  const std::pair<const char*, const char*> faelle[] = {
      {"<h2>Über <b>uns</b></h2><p>Text &amp; mehr</p>", "## Über uns\n\nText & mehr"},
      {"<ul><li>Eins</li><li></li></ul>", "- Eins"},
      {"<body><nav><a>weg</a></nav><p>da<!-- <p> --></p></body>", "da"},
      {"<body>x<main>Kern</main>y</body>", "Kern"},
      {"&#X41;&#65;&#x41;&Nbsp;&ntilde;&euro;", "AAA&Nbsp;ñ€"},
      {"<p title='a > b'>Text</p><style>p > a {}</style>", "Text"},
      {"<nav>offen<p>da <b>war</b></p>", "offen\n\nda **war**"},
      {"<b><p>Ein</p><p>Absatz</p></b>", "Ein\n\nAbsatz"},
      {"<table><tr><td>a</td><td>b</td></tr></table>", "a\tb"},
      {"ein <strong> dickes </strong> Wort<br>neu", "ein **dickes** Wort\nneu"},
      {"<b>offen", "offen"}};
  for (const auto& [html, text] : faelle) EXPECT_EQ(htmlZuMarkdown(html).text, text) << html;
  EXPECT_EQ(htmlZuMarkdown("<title>Ein\n &amp; Zwei</title>x").titel, "Ein & Zwei");

  std::string boese;
  // 300000 times 17 characters make 5.1 million, just below the 5 MiB that a loaded page may have.
  for (int i = 0; i < 300000; ++i) boese += "<b><script><h1>&a";
  // This clock counts processor time, so waiting for a busy machine does not fail the test.
  const std::clock_t beginn = std::clock();
  htmlZuMarkdown(boese);
  EXPECT_LT((std::clock() - beginn) / CLOCKS_PER_SEC, 10);  // patterns would take hours
}

TEST(TextUmwandeln, RtfKeepsLettersOfItsCodePages) {
  const std::pair<const char*, const char*> faelle[] = {
      {R"(  {\rtf1 Hallo\par Welt})", "Hallo\nWelt"},
      {R"({\rtf1\u8364?x\uc0\u8364 y \'80\'e4})", "€x€y €ä"},
      {R"({\rtf1{\fonttbl{\f0 Arial;}}{\*\gen weg}{\field{\*\fldinst HYPERLINK "x"}{\fldrslt Link}}})", "Link"},
      {R"({\rtf1\ansicpg1254 \'fd\'f0})", "ığ"},
      {R"({\rtf1\ansicpg1252{\fonttbl{\f0\fcharset0 A;}{\f1\fcharset204 B;}}\f1\'cf\'f0\f0\'e4})", "Прä"},
      {R"({\rtf1\u-10179?\u-8704?})", "😀"},
      {R"({\rtf1 Preis {\deleted 4.500}{\revised 5.200} EUR})", "Preis 5.200 EUR"},
      {R"({\rtf1 a{\v b}\v c\v0 d\v e\plain f})", "adf"},
      {R"({\rtf1 L\rquote ann\'e9e \ldblquote x\rdblquote\emspace y})", "L’année “x” y"},
      {R"({\rtf1 Frist{\super\chftn{\*\footnote\chftn\pard\plain\tab ohne Feiertage}} hier.\par Ende})",
       "Frist¹ hier.\nEnde\n\n¹\tohne Feiertage"},
      {R"({\rtf1 Mit {\shp{\*\shpinst\shpz0{\sp{\sn a}{\sv 202}}{\shptxt Zahlbar bis 15.1.\par}}{\shprslt x}}Rahmen\par b})",
       "Mit Rahmen\nZahlbar bis 15.1.\n\nb"},
      {R"({\rtf1{\header{\shp{\*\shpinst{\shptxt weg}}}}Seite eins\page Seite zwei})", "Seite eins\n\f\nSeite zwei"},
      {R"({\rtf1 Nur {\strike 50\'30} 400\strike x\strike0 y})", "Nur \uFDD0500\uFDD1 400\uFDD0x\uFDD1y"},
      {"{\\rtf1 a{\\*\\blob\\bin3 }}}}b}", "ab"}};
  for (const auto& [rtf, text] : faelle) EXPECT_EQ(rtfZuText(rtf), text) << rtf;
  EXPECT_THROW(rtfZuText("Hello"), FormatFehler);
}

TEST(TextUmwandeln, BytesFollowTheirMarkOrTheirName) {
  using namespace std::string_literals;
  // The suffix keeps the final zero byte, which belongs to the UTF-16 letter and would otherwise
  // end the string.
  EXPECT_EQ(textAusBytes("\xff\xfe\xe4\x00"s), "ä");
  EXPECT_EQ(textAusBytes("\xef\xbb\xbf\xc3\xa4"), "ä");
  // The e is written as \x65 because \xdf would take a following e as one more hex digit.
  EXPECT_EQ(textAusBytes("Gr\xfc\xdf\x65 \x80"), "Grüße €");
  EXPECT_EQ(textAusBytes("\xfd", "iso-8859-9"), "ı");
  EXPECT_EQ(textAusBytes("\xe4", "gibtesnicht"), "ä");
  EXPECT_EQ(textAusBytes("\xDEi\xFEli \xDDl\xE7\x65si", alteCodeseite("tr")), "Şişli İlçesi");
  // German gives an empty string, so the sum is the Polish result alone.
  EXPECT_EQ(alteCodeseite("pl_PL.UTF-8") + alteCodeseite("de"), "windows-1250");
}

TEST(TextUmwandeln, WebPagesComeInTheirCharacterSet) {
  TestServer server([](const TestAnfrage& a) {
    if (a.pfad == "/weg") return TestAntwort{.status = 404};
    // The header names no character set, so the meta element has to turn the byte 0xFD into ı.
    return TestAntwort{.koerper = "<meta charset=\"iso-8859-9\"><p>\xfd</p>", .kopf = {{"Content-Type", "text/html"}}};
  });
  EXPECT_NE(abwarten(webseiteLaden(server.adresse())).find("ı"), std::string::npos);
  EXPECT_THROW(abwarten(webseiteLaden(server.adresse("/weg"))), ZustandFehler);
  EXPECT_THROW(abwarten(webseiteLaden("file:///etc/passwd")), ZustandFehler);
}

}  // namespace
