#include "engine/blattzellen.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <functional>
#include <map>
#include <string>
#include <vector>

namespace ostrel {

namespace {

using Zeilen = std::vector<std::u16string>;  // of a cell; those that the writer has broken end with a blank
constexpr double ZEILE = 11.5, GROESSE = 10;
constexpr std::array<double, 4> SPALTEN{50, 80, 160, 260};

// As spreadsheets write: all cells of one line first, row by row, then the others, each with all of its lines.
std::vector<Blatttext> geschrieben(const std::vector<std::vector<Zeilen>>& reihen, double lage, double mehr = 1) {
  std::vector<Blatttext> einzeilige, andere;
  double oben = 700;
  for (const std::vector<Zeilen>& reihe : reihen) {
    const double hoch = double(std::ranges::max(reihe, {}, &Zeilen::size).size()) * ZEILE;
    for (size_t s = 0; s < reihe.size(); ++s) {
      double y = oben - (hoch - double(reihe[s].size()) * ZEILE) * lage;
      for (std::u16string text : reihe[s]) {
        const bool weiter = text.ends_with(u' ');
        if (weiter) text.pop_back();
        const double x = SPALTEN[s];
        (reihe[s].size() > 1 ? andere : einzeilige)
            .push_back({.kasten = {x, y, x + 5.5 * double(text.size()), y + 7},
                        .grundlinie = y,
                        .groesse = GROESSE,
                        .text = text,
                        .endetLeer = weiter});
        y -= ZEILE;
      }
    }
    oben -= hoch + mehr;
  }
  einzeilige.insert(einzeilige.end(), andere.begin(), andere.end());
  return einzeilige;
}

// "row: cell|cell" for each; a slash parts the paragraphs of a cell.
std::string gelesen(const std::vector<Blatttext>& texte) {
  std::map<std::pair<int, int>, std::pair<std::string, int>> zellen;
  const std::vector<Blattzelle> orte = blattzellen(texte);
  for (size_t i = 0; i < texte.size(); ++i) {
    if (orte[i].tabelle == 0) return "no table";
    auto& [text, absatz] = zellen[{orte[i].reihe, orte[i].spalte}];
    if (!text.empty() && !orte[i].imWort) text += absatz == orte[i].absatz ? " " : "/";
    text += std::string(texte[i].text.begin(), texte[i].text.end());
    absatz = orte[i].absatz;
  }
  std::string aus;
  int reihe = 0;
  for (const auto& [ort, zelle] : zellen) {
    aus += ort.first == reihe ? "|" : (aus.empty() ? "" : "\n");
    reihe = ort.first;
    aus += zelle.first;
  }
  return aus;
}

}  // namespace

// The blank behind "Reinigung" had no room. "Reinigungund" would be no word.
TEST(Blattzellen, VolleZeilenTeilenKeinWort) {
  EXPECT_EQ(gelesen(geschrieben({{{u"1"}, {u"Strom"}, {u"Miete, Reinigung", u"und Wasser"}, {u"12"}},
                                 {{u"2"}, {u"Platz"}, {u"Werbung ", u"im Blatt"}, {u"30"}},
                                 {{u"3"}, {u"Stand"}, {u"Schirm ", u"und Tisch"}, {u"8"}},
                                 {{u"4"}, {u"Gast"}, {u"(Hausverwaltung)", u"Kurz"}, {u"9"}}},
                                0)),
            "1|Strom|Miete, Reinigung und Wasser|12\n2|Platz|Werbung im Blatt|30\n3|Stand|Schirm und Tisch|8\n"
            "4|Gast|(Hausverwaltung) Kurz|9");
}

// At the top of their rows, in the middle or at the foot.
TEST(Blattzellen, WasNebenEinerZelleStehtIstIhreReihe) {
  const std::vector<std::vector<Zeilen>> reihen{
      {{u"1"}, {u"Max Weber"}, {u"DE47 6138 ", u"4258 9834"}, {u"nach ", u"Anruf ", u"liefern"}},
      {{u"2"}, {u"Eva ", u"Breiten", u"bacher"}, {u"DE55 6014 ", u"8876 6173"}, {u"Tor"}},
      {{u"3"}, {u"Ida Ott-", u"Schulz"}, {u"DE35"}, {u"bar"}},
      {{u"4"}, {u"Otto Kurz"}, {u"ott@nord-", u"kai.example"}, {u"vor ", u"zehn"}}};
  for (const double lage : {0.0, 0.5, 1.0})
    EXPECT_EQ(gelesen(geschrieben(reihen, lage)),
              "1|Max Weber|DE47 6138 4258 9834|nach Anruf liefern\n2|Eva Breitenbacher|DE55 6014 8876 6173|Tor\n"
              "3|Ida Ott-Schulz|DE35|bar\n4|Otto Kurz|ott@nord-kai.example|vor zehn")
        << lage;
}

// Below a title of several lines, headings that are centred are still those of their columns.
TEST(Blattzellen, MittigeUeberschriftenGehoerenZurTabelle) {
  std::vector<Blatttext> texte = geschrieben({{{u"No"}, {u"Part"}, {u"Wood"}, {u"Edge"}},
                                              {{u"1"}, {u"Back panel"}, {u"oak ", u"veneer"}, {u"two long"}},
                                              {{u"2"}, {u"Side panel"}, {u"raw ", u"chipboard"}, {u"all sides"}},
                                              {{u"3"}, {u"Side board"}, {u"raw ", u"plywood"}, {u"all sides"}}},
                                             0);
  for (size_t i = 0; i < 4; ++i)
    texte[i].kasten = texte[i].kasten.verschoben(std::array<double, 4>{2, 12, 25, 14}.at(i), 0);
  for (const double y : {720.0, 740.0, 760.0})
    texte.insert(texte.begin(), {.kasten = {50, y, 90, y + 11}, .grundlinie = y, .groesse = 16, .text = u"Cutting"});
  const std::vector<Blattzelle> orte = blattzellen(texte);
  EXPECT_GT(orte[3].tabelle, 0);
  EXPECT_EQ(orte[3].tabelle, orte[7].tabelle);
  for (size_t i = 3; i < 7; ++i) EXPECT_EQ(orte[i].spalte, int(i) - 2);
}

// "Nguyễn Thị": the font lacks two letters, which come from another one, as a text that fills the gaps.
TEST(Blattzellen, BuchstabenAndererSchriften) {
  std::vector<Blatttext> texte = geschrieben({{{u"1"}, {u"Eva Kurz"}, {u"Tor"}, {u"nach ", u"Anruf"}},
                                              {{u"2"}, {u"Nguy  n Th"}, {u"Hof"}, {u"vor ", u"zehn"}},
                                              {{u"3"}, {u"Ida Ott"}, {u"Post"}, {u"bar"}}},
                                             0);
  const auto name = std::ranges::find(texte, u"Nguy  n Th", &Blatttext::text);
  Blatttext fehlende = *name;
  fehlende.kasten.links += 44;
  fehlende.kasten.rechts = fehlende.kasten.links + 0.9;  // "ị" is narrow
  fehlende.text = u"+";
  texte.insert(name + 1, fehlende);
  EXPECT_EQ(gelesen(texte), "1|Eva Kurz|Tor|nach Anruf\n2|Nguy  n Th +|Hof|vor zehn\n3|Ida Ott|Post|bar");
}

// Two cells below one another, as close as the lines of one: what is beside them parts them.
TEST(Blattzellen, ZellenSoNahWieZeilen) {
  const std::vector<std::vector<Zeilen>> reihen{{{u"1"}, {u"Max Weber"}, {u"0425 ", u"5147347"}, {u"Tor"}},
                                                {{u"2"}, {u"Eva Kurz"}, {u"0689 ", u"6177674"}, {u"bar"}},
                                                {{u"3"}, {u"Ida Ott"}, {u"0711 ", u"2288113"}, {u"Hof"}},
                                                {{u"4"}, {u"Otto Lang"}, {u"0341 ", u"9988776"}, {u"Post"}}};
  for (const double lage : {0.0, 0.5, 1.0})
    EXPECT_EQ(gelesen(geschrieben(reihen, lage, 0)),
              "1|Max Weber|0425 5147347|Tor\n2|Eva Kurz|0689 6177674|bar\n3|Ida Ott|0711 2288113|Hof\n"
              "4|Otto Lang|0341 9988776|Post")
        << lage;
}

// "Tel ", typed with its blank, beside numbers of which one is missing.
TEST(Blattzellen, GetippteLeerzeichenVerbindenNichts) {
  std::vector<std::vector<Zeilen>> reihen(8, {{u"Tel "}, {u"0711 228"}});
  reihen[2].pop_back();
  EXPECT_EQ(gelesen(geschrieben(reihen, 0)), "no table");
}

// Clauses beside their translation, line by line: the last one on the left, written after its neighbour, is no cell
// that a spreadsheet wrote behind all others.
TEST(Blattzellen, KlauselnNebeneinanderHabenKeine) {
  std::vector<Blatttext> texte;
  double y = 700;
  const auto zeile = [&](double x, double hier) {
    texte.push_back(
        {.kasten = {x, hier, x + 180, hier + 7}, .grundlinie = hier, .groesse = GROESSE, .text = u"Die Miete"});
  };
  for (int klausel = 0; klausel < 6; ++klausel, y -= 40)
    for (const double x : {50, 260, 50, 260, 260}) {
      if (x < 100) y -= 12;
      zeile(x, texte.size() % 5 == 4 ? y - 12 : y);
    }
  for (const double x : {260, 50}) zeile(x, y);
  zeile(50, y - 12);
  EXPECT_EQ(gelesen(texte), "no table");
}

// What has grown since reaches over its column, and what was typed anew comes last: each keeps its row and its cell.
TEST(Blattzellen, GeaenderteSeitenHabenIhreReihenNoch) {
  const auto text = [](int reihe, int absatz, double x, double y, const char16_t* was, double breite) {
    return Blatttext{.kasten = {x, y, x + breite, y + 7},
                     .grundlinie = y,
                     .groesse = GROESSE,
                     .text = was,
                     .gemerkt = Lesemarke{.absatz = absatz, .reihe = reihe, .breite = 40}};
  };
  EXPECT_EQ(
      gelesen({text(1, 2, 95, 700, u"DE47", 30), text(1, 2, 95, 688, u"6138", 30), text(1, 3, 150, 700, u"Hof", 20),
               text(2, 4, 50, 676, u"Eva", 20), text(2, 5, 95, 676, u"DE55", 30), text(2, 6, 150, 676, u"Tor", 20),
               text(3, 7, 50, 664, u"Ida", 20), text(3, 8, 95, 664, u"DE35", 30),
               text(1, 1, 50, 700, u"Otto nachtrag", 60), text(1, 1, 50, 688, u"Kurz", 20)}),
      "Otto nachtrag Kurz|DE476138|Hof\nEva|DE55|Tor\nIda|DE35");
}

// Copied in one, the heading between them would come behind both.
TEST(Blattzellen, EineUeberschriftTrenntGemerkteTabellen) {
  std::vector<Blatttext> texte;
  int absatz = 0;
  const auto text = [&](int reihe, double x, double y, const std::u16string& was) {
    texte.push_back({.kasten = {x, y, x + 5.5 * double(was.size()), y + 7},
                     .grundlinie = y,
                     .groesse = GROESSE,
                     .text = was,
                     .gemerkt = Lesemarke{.absatz = ++absatz, .reihe = reihe}});
  };
  const auto reihe = [&](int nummer, double y, const std::u16string& name) {
    text(nummer, 50, y, name), text(nummer, 150, y, u"3,20"), text(nummer, 200, y, u"4,60");
  };
  reihe(1, 700, u"Pils"), reihe(2, 688, u"Radler");
  text(0, 50, 664, u"Offene Weine");
  reihe(3, 640, u"Riesling"), reihe(4, 628, u"Lemberger");
  std::string tabellen;
  for (const Blattzelle& z : blattzellen(texte)) tabellen += std::to_string(z.tabelle);
  EXPECT_EQ(tabellen, "1111110222222");
}

// Browsers leave out the blanks at the ends of lines: there only the way up tells that the next cell begins. Line by
// line it never leads up, and nobody knows whose line the next one is.
TEST(Blattzellen, OhneLeerzeichenAmZeilenende) {
  std::vector<Blatttext> zellweise;
  const auto zelle = [&](double x, double y, const Zeilen& zeilen) {
    for (const std::u16string& z : zeilen) {
      zellweise.push_back(
          {.kasten = {x, y, x + 5.5 * double(z.size()), y + 7}, .grundlinie = y, .groesse = GROESSE, .text = z});
      y -= ZEILE;
    }
  };
  for (int i = 0; i < 5; ++i) {
    zelle(50, 700 - 36 * i, {u"Anna Ott-", u"Schulz"});
    zelle(160, 700 - 36 * i, {u"liefern nach", u"Anruf in der", u"Firma"});
  }
  EXPECT_TRUE(gelesen(zellweise).starts_with("Anna Ott-Schulz|liefern nach Anruf in der Firma\n"))
      << gelesen(zellweise);
  std::ranges::stable_sort(zellweise, std::greater(), &Blatttext::grundlinie);
  EXPECT_EQ(gelesen(zellweise), "no table");
}

// "Euro" stands on the left over amounts on the right. Only the long ones reach below it.
TEST(Blattzellen, BetraegeNebenIhremKopf) {
  std::vector<Blatttext> texte;
  double y = 700;
  const auto zelle = [&](double x, double runter, const std::u16string& text, bool rechts = false,
                         bool weiter = false) {
    const double breit = 5.5 * double(text.size()), links = rechts ? x - breit : x;
    texte.push_back({.kasten = {links, y - runter, links + breit, y - runter + 7},
                     .grundlinie = y - runter,
                     .groesse = GROESSE,
                     .text = text,
                     .endetLeer = weiter});
  };
  const std::vector<std::array<std::u16string, 4>> reihen{{u"Beitrag", u"2.064,00", u"Pacht", u"6.240,00"},
                                                          {u"Spenden", u"315,00", u"Strom", u"612,30"},
                                                          {u"Zinsen", u"3,12", u"Porto", u"96,45"}};
  zelle(50, 0, u"Einnahmen"), zelle(160, 0, u"Euro"), zelle(260, 0, u"Ausgaben"), zelle(370, 0, u"Euro");
  for (const auto& r : reihen) {
    y -= 2 * ZEILE + 1;
    zelle(50, 0, r[0], false, true), zelle(50, ZEILE, u"im Jahr"), zelle(220, 0, r[1], true), zelle(260, 0, r[2]);
    zelle(430, 0, r[3], true);
  }
  EXPECT_EQ(gelesen(texte),
            "Einnahmen|Euro|Ausgaben|Euro\nBeitrag im Jahr|2.064,00|Pacht|6.240,00\n"
            "Spenden im Jahr|315,00|Strom|612,30\nZinsen im Jahr|3,12|Porto|96,45");
  std::map<std::u16string, int> spalten;
  const std::vector<Blattzelle> orte = blattzellen(texte);
  for (size_t i = 0; i < texte.size(); ++i) spalten[texte[i].text] = orte[i].spalte;
  EXPECT_EQ(spalten[u"2.064,00"], 2);
  EXPECT_EQ(spalten[u"3,12"], 2);
  EXPECT_EQ(spalten[u"96,45"], 4);
}

// Columns of running text, labels and lists with signs are none.
TEST(Blattzellen, AndereSeitenHabenKeine) {
  EXPECT_EQ(
      gelesen(geschrieben({{{u"Im Herbst ", u"will die ", u"Kammer ", u"einen Kurs"}, {u"bei dem ", u"man lernt"}},
                           {{u"wie Uhren ", u"gehen und ", u"wann"}, {u"und warum ", u"sie stehen"}}},
                          0)),
      "no table");
  EXPECT_EQ(gelesen(geschrieben({{{u"Max Weber", u"Gartenweg 3", u"04277 Ulm"}, {u"Eva Kurz", u"Ring 7", u"04109 Ulm"}},
                                 {{u"Ida Ott", u"Markt 1", u"04277 Ulm"}, {u"Otto Lang", u"Hof 9", u"04103 Ulm"}}},
                                0)),
            "no table");
}

// Newsletters and leaflets: their columns are written one after another, and one of them holds a list. However long
// that is, what stands beside it has baselines of its own.
TEST(Blattzellen, SpaltenMitEinerListeHabenKeine) {
  for (const int eintraege : {6, 18}) {
    std::vector<Blatttext> texte;
    const auto dazu = [&](double x, double y, std::u16string text) {
      const bool leer = text.ends_with(u' ');
      if (leer) text.pop_back();
      texte.push_back({.kasten = {x, y, x + 5 * double(text.size()), y + 7},
                       .grundlinie = y,
                       .groesse = GROESSE,
                       .text = text,
                       .endetLeer = leer});
    };
    for (int i = 0; i < 20; ++i)
      dazu(50, 700 - 12 * i, i % 5 == 4 ? u"auf dem Platz." : u"Am Samstag kamen alle Gäste ");
    for (int i = 0; i < eintraege; ++i) {
      dazu(220, 698 - 12 * i, u"02.05.");
      dazu(255, 698 - 12 * i, u"Hans Möller");
      dazu(350, 698 - 12 * i, u"70");
    }
    for (int i = eintraege + 1; i < 20; ++i)
      dazu(220, 698 - 12 * i, i % 4 == 3 ? u"im Verein." : u"Wir begrüßen Familie Weber ");
    for (int i = 0; i < 20; ++i) dazu(390, 701 - 12 * i, i % 6 == 5 ? u"ab 17 Uhr." : u"Die Jugend hat neue Hemden ");
    EXPECT_EQ(gelesen(texte), "no table") << eintraege;
  }
}

// The last page of a price list, between its header and its footer.
TEST(Blattzellen, EintraegeZwischenKopfUndFussHabenKeine) {
  std::vector<Blatttext> texte;
  const auto dazu = [&](double links, double rechts, double y, std::u16string text, double groesse = 10.5) {
    const bool leer = text.ends_with(u' ');
    if (leer) text.pop_back();
    texte.push_back({.kasten = {links, y - 2, rechts, y + 7},
                     .grundlinie = y,
                     .groesse = groesse,
                     .schliesstAn = links > 420 && links < 430,
                     .text = text,
                     .endetLeer = leer});
  };
  dazu(57, 154, 774, u"Müller Pumpentechnik GmbH", 8);
  dazu(491, 539, 774, u"Preisliste 2026", 8);
  dazu(68, 76, 751.5, u"2.");
  dazu(85, 272, 751.5, u"Zahlung: 14 Tage 2 % Skonto, 30 Tage netto");
  dazu(68, 76, 739.4, u"3.");
  dazu(85, 522, 739.4, u"Rückgabe nur originalverpackt innerhalb von 14 Tagen nach Erhalt und nach Rücksprache mit ");
  dazu(85, 136, 727.3, u"Frau Schulz");
  dazu(57, 425, 715.2, u"Müller Pumpentechnik GmbH, Hafenstraße 12, 20457 Hamburg, Telefon 040 123456, ");
  dazu(429, 539, 715.2, u"www.mueller-pumpen.ex-");
  dazu(57, 137, 703.1, u"ample/preise/2026.");
  dazu(57, 118, 58, u"Stand: Januar 2026", 8);
  dazu(497, 539, 58, u"Seite 3 von 3", 8);
  EXPECT_EQ(gelesen(texte), "no table");
}

// A form with remarks below it: the longest line of its list has no room for the blank behind its last word.
TEST(Blattzellen, DerLaengstenZeileFehltIhrLeerzeichen) {
  std::vector<Blatttext> texte;
  double y = 700;
  const auto zeile = [&](double x, const std::u16string& text, bool weiter = false) {
    texte.push_back({.kasten = {x, y, x + 4.5 * double(text.size()), y + 7},
                     .grundlinie = y,
                     .groesse = GROESSE,
                     .text = text,
                     .endetLeer = weiter});
  };
  for (const std::u16string name : {u"Criterion", u"Originality", u"Methods", u"Clarity", u"References"}) {
    zeile(50, name);
    for (int i = 0; i < 4; ++i) zeile(250 + 40 * i, u"o");
    y -= 12;
  }
  const auto eintrag = [&](const std::u16string& nummer, const std::u16string& oben, const std::u16string& unten,
                           bool leer) {
    zeile(50, nummer);
    zeile(70, oben, leer);
    y -= ZEILE;
    zeile(70, unten);
    y -= ZEILE;
  };
  eintrag(u"1.", u"The abstract promises more than the results show. Please state the error of the", u"deposit.", true);
  eintrag(u"2.", u"Table 1 lacks the number of samples for each of them; without it the deviation cannot be",
          u"judged.", false);
  EXPECT_NE(gelesen(texte).find("cannot be judged."), std::string::npos) << gelesen(texte);
}

// Justified in narrow columns, nearly each word stands so far from the next one as a cell does.
TEST(Blattzellen, WorteImBlocksatzSindKeine) {
  constexpr double BREIT = 150;
  const std::vector<Zeilen> zeilen{{u"Trainer", u"Weber", u"lobte"},      {u"die", u"geschlossene", u"Leistung"},
                                   {u"besonders", u"der", u"Abwehr,"},    {u"und", u"dankte", u"allen", u"Gästen"},
                                   {u"Wiesinger", u"und", u"Oberndorf"},  {u"für", u"ihre", u"Unterstützung."},
                                   {u"Gruppe", u"der", u"Sechs-", u"bis"}};
  std::vector<Blatttext> texte;
  const auto dazu = [&](double x, double y, const std::u16string& text, bool leer) {
    texte.push_back({.kasten = {x, y, x + 5 * double(text.size()), y + 7},
                     .grundlinie = y,
                     .groesse = GROESSE,
                     .text = text,
                     .endetLeer = leer});
  };
  for (size_t spalte = 0; spalte < 3; ++spalte) {
    double y = 700;
    for (size_t i = 0; i < 14; ++i, y -= 12) {
      const Zeilen& worte = zeilen[(i + 2 * spalte) % zeilen.size()];
      double weiss = BREIT;
      for (const std::u16string& w : worte) weiss -= 5 * double(w.size());
      double x = 50 + 170 * double(spalte);
      for (const std::u16string& w : worte) {
        dazu(x, y, w, false);
        x += 5 * double(w.size()) + weiss / double(worte.size() - 1);
      }
    }
    dazu(50 + 170 * double(spalte), y, u"Am Samstag kamen alle Gäste in", true);
    dazu(50 + 170 * double(spalte), y - 12, u"den Garten.", false);
  }
  EXPECT_EQ(gelesen(texte), "no table");
}

// A list gets one more line, typed below each of its words: these are no cells of two lines.
TEST(Blattzellen, GetippteEintraegeSindReihen) {
  std::vector<Blatttext> texte;
  int absatz = 0;
  const auto dazu = [&](double x, double y, std::u16string text, int unter = 0) {
    texte.push_back({.kasten = {x, y, x + 5 * double(text.size()), y + 7},
                     .grundlinie = y,
                     .groesse = GROESSE,
                     .text = text,
                     .gemerkt = Lesemarke{.absatz = ++absatz, .unter = unter}});
  };
  for (int i = 0; i < 4; ++i) {
    const double y = 700 - 15 * i;
    for (const auto& [x, text] : std::vector<std::pair<double, std::u16string>>{
             {50, u"7. Juni"}, {110, u"10 Uhr"}, {160, u"Andacht"}, {300, u"Blum"}}) {
      dazu(x, y, text);
      if (i == 3) dazu(x, y - 12, text, absatz);
    }
  }
  const std::vector<Blattzelle> zellen = blattzellen(texte);
  for (size_t i = 12; i + 1 < texte.size(); i += 2) {
    EXPECT_EQ(zellen[i].reihe, zellen[12].reihe) << i;
    EXPECT_EQ(zellen[i + 1].reihe, zellen[13].reihe) << i;
  }
  EXPECT_LT(zellen[12].reihe, zellen[13].reihe);
}

}  // namespace ostrel
