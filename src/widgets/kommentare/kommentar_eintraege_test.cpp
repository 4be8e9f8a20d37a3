// Entries of the comment list without a window: numbers that stay, groups, filter and hits.
#include "widgets/kommentare/kommentar_eintraege.h"

#include <gtest/gtest.h>

#include "l10n/sprache.h"

using namespace ostrel;

namespace {

// All notes lie at the same point, so the stable sort leaves them in the order of the list. The
// colour is half transparent on purpose for the test of the groups.
AnmerkungPtr notiz(const std::string& text, AnmerkungsArt art = AnmerkungsArt::notiz) {
  return neueAnmerkung({.art = art, .punkte = {{10, 10}}, .farbe = 0x80FF8000, .text = text});
}
SeitenEintragPtr seite(std::vector<AnmerkungPtr> liste) {
  return std::make_shared<const SeitenEintrag>(SeitenDaten{.anmerkungen = std::move(liste)});
}
// One round as the panel would see it: fresh entries, then numbers. The result is keyed by text,
// so texts within one document must differ.
std::map<std::string, int> nummern(KommentarNummern& n, const SeitenListe& seiten) {
  auto liste = kommentarEintraege(seiten);
  n.vergeben(liste);
  std::map<std::string, int> aus;
  for (const auto& e : liste) aus[e.text] = e.nr;
  return aus;
}

}  // namespace

// The steps share one KommentarNummern and build on each other, since each call remembers only the
// document it was given last.
TEST(KommentarEintraege, NumbersStayWithTheirComment) {
  const auto a = notiz("a"), b = notiz("b"), c = notiz("c");
  KommentarNummern n;
  const auto anfang = nummern(n, {seite({a, b}), seite({c})});

  // The copy is a new object, so its address is unknown; place and kind carry the number over.
  auto jetzt = nummern(n, {seite({a, b->kopie([](auto& k) { k.text = "b2"; })}), seite({c})});
  EXPECT_EQ(jetzt["b2"], anfang.at("b")) << "edited";
  // The old b is unknown again by now, as the last call remembered its edited copy. It too gets
  // its number back through place and kind.
  jetzt = nummern(n, {seite({a, b}), seite({c})});
  EXPECT_EQ(jetzt, anfang) << "undone";
  // c now stands where a was, and both are notes. Were the place asked before the address, c would
  // take a's number.
  jetzt = nummern(n, {seite({c}), seite({a, b})});
  EXPECT_EQ(jetzt, anfang) << "pages exchanged";
  jetzt = nummern(n, {seite({b})});
  EXPECT_EQ(jetzt["b"], anfang.at("b")) << "the first one and a page deleted";
  // A stamp where the note b stood: the kind differs, so the number must come from the counter.
  jetzt = nummern(n, {seite({notiz("neu", AnmerkungsArt::stempel)})});
  EXPECT_GT(jetzt["neu"], anfang.at("c")) << "another comment in the place of one that is gone";
}

TEST(KommentarEintraege, CopiedPagesHaveCommentsOfTheirOwn) {
  const auto a = notiz("a");
  KommentarNummern n;
  auto liste = kommentarEintraege({seite({a})});
  n.vergeben(liste);
  const int erste = liste[0].nr;
  // Both pages hold the very same object. The first keeps its number by place; the second finds
  // that number taken and gets a new one.
  liste = kommentarEintraege({seite({a}), seite({a})});
  n.vergeben(liste);
  const int zweite = liste[1].nr;
  EXPECT_EQ(liste[0].nr, erste);
  EXPECT_NE(zweite, erste);
  // The unchanged a on the second page claims its number first, which leaves the first page's
  // number free for the edited copy.
  liste = kommentarEintraege({seite({a->kopie([](auto& k) { k.text = "neu"; })}), seite({a})});
  n.vergeben(liste);
  EXPECT_EQ(liste[0].nr, erste) << "edited on one of the pages";
  EXPECT_EQ(liste[1].nr, zweite);
}

TEST(KommentarEintraege, Groups) {
  Sprache::einstellen("de");
  SeitenListe seiten(12, seite({}));
  // Index 11 shows both the padding of the key and the page number counted from 1.
  seiten[11] = seite({notiz("x")});
  KommentarEintrag e = kommentarEintraege(seiten).at(0);
  using Paar = std::pair<std::string, std::string>;
  EXPECT_EQ(kommentarGruppe(e, KommentarGruppe::seite), Paar("000011", "Seite 12"));
  EXPECT_EQ(kommentarGruppe(e, KommentarGruppe::farbe), Paar("ff8000", "#FF8000")) << "whatever its opacity";
  EXPECT_EQ(kommentarGruppe(e, KommentarGruppe::autor), Paar("", "ohne Autor"));
  EXPECT_EQ(kommentarGruppe(e, KommentarGruppe::statusAutor), Paar("0|", "ohne Status · ohne Autor"));
  EXPECT_EQ(kommentarGruppe(e, KommentarGruppe::datum), Paar("~", "ohne Datum"));
  // Day 20154 since 1970, and 99999999 - 20154 = 99979845.
  e.geaendert = isoLesen("2025-03-07T12:00:00");
  EXPECT_EQ(kommentarGruppe(e, KommentarGruppe::datum), Paar("99979845", "07.03.2025"));
}

TEST(KommentarEintraege, SearchIgnoresCaseOnly) {
  KommentarEintrag e;
  // The two spaces before "blau" are meant: a search with one space must not match.
  e.text = "Größe rot  blau";
  e.antworten = {{"Ada", "Gemessen", {}}};
  for (const auto& [suche, da] : std::map<std::string, bool>{
           {"GRÖSSE", false}, {"GRÖßE", true}, {"grosse", false}, {"rot blau", false}, {"ada", true}, {"messen", true}})
    EXPECT_EQ(e.passtZurSuche(suche), da) << suche;
}

TEST(KommentarEintraege, Hits) {
  // Writes hits in brackets and ends other pieces with a bar, so one string shows where the text
  // was cut.
  const auto teile = [](const char* text, const char* suche) {
    std::string aus;
    for (const auto& s : trefferSpans(text, suche)) aus += s.treffer ? "[" + s.text + "]" : s.text + "|";
    return aus;
  };
  EXPECT_EQ(teile("Abcabc", "BC"), "A|[bc]a|[bc]");
  EXPECT_EQ(teile("aaa", "aa"), "[aa]a|");
  EXPECT_EQ(teile("", "x"), "");
  EXPECT_EQ(teile("ÄÖ ä", "ä"), "[Ä]Ö |[ä]");
  EXPECT_EQ(trefferStellen("ÄÖ ä", "ä"), (std::vector<std::pair<size_t, size_t>>{{0, 2}, {5, 7}}));
}

TEST(KommentarEintraege, HiddenLayers) {
  KommentarFilter f;
  EXPECT_FALSE(f.aktiv());
  f.ausgeblendeteZeigen = false;
  EXPECT_TRUE(f.aktiv());
  KommentarEintrag e;
  // An empty name among the hidden layers must not hide comments that lie on no layer.
  EXPECT_TRUE(f.passtEintrag(e, {"", "Plan"})) << "on no layer";
  e.ebene = "Plan";
  EXPECT_FALSE(f.passtEintrag(e, {"Plan"}));
  EXPECT_TRUE(f.passtEintrag(e, {}));
}
