// What forms keep of earlier entries: the saved files are searched for it, with the bytes that they had before.
#include "data/dokument/verborgene_feldtexte.h"

#include <gtest/gtest.h>

#include "data/dokument/test_dokument.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// Filled in for Ada by a program that makes all values presets, then typed over.
Bytes formular() {
  // Each widget is 100 wide and 20 high. `angaben` adds what differs: type, value, preset or
  // flags.
  const auto feld = [](const std::string& name, int y, const std::string& angaben) {
    const std::string hoehe = std::to_string(y);
    return "<< /Type /Annot /Subtype /Widget /T (" + name + ") /Rect [50 " + hoehe + " 150 " + std::to_string(y + 20) +
           "] " + angaben + " >>";
  };
  const std::string haken = "/FT /Btn /AP << /N << /Ja 16 0 R /Off 16 0 R >> >> ";
  // The list of objects starts at number 6, so Kind is 6, its kids are 7 and 8, and the empty
  // picture for the boxes' states is 16. An entry put in between shifts all references after it.
  return testPdf(
      {{"", "/MediaBox [0 0 400 400] /Annots [7 0 R 8 0 R 9 0 R 10 0 R 11 0 R 12 0 R 13 0 R 14 0 R 15 0 R]"}},
      {"<< /T (Kind) /FT /Tx /DV (Ada Lovelace) /Kids [7 0 R 8 0 R] >>", feld("Name", 360, "/Parent 6 0 R /V (Eva)"),
       feld("Rufname", 330, "/Parent 6 0 R /V (Ada Lovelace)"), feld("Ort", 300, "/FT /Tx /V () /DV (Wien)"),
       feld("Wohnort", 270, "/FT /Tx /V (Linz) /DV (Wien)"), feld("Betrag", 240, "/FT /Tx /V (12.50) /DV (0.00)"),
       feld("Land", 210, "/FT /Ch /Ff 131072 /V (A) /DV (D) /Opt [[(A) (Austria)] [(D) (Deutschland)]]"),
       feld("Kopie", 180, "/FT /Tx /F 2 /V (Ada Lovelace)"),
       feld("Geschieden", 150, haken + "/V /Off /DV /Ja /AS /Off"),
       feld("Fotos", 120, haken + "/V /Ja /DV /Ja /AS /Ja"),
       strom("", "/Type /XObject /Subtype /Form /BBox [0 0 9 9]")},
      "/AcroForm << /Fields [6 0 R 9 0 R 10 0 R 11 0 R 12 0 R 13 0 R 14 0 R 15 0 R] >>");
}

// One word per text: its `kurz`, the number of its kind and its fields. „Wien“0Ort+Wohnort is a
// preset (0) of two fields; the digit follows the order of `Feldtextart`.
std::string alle(const PdfBearbeitung& b) {
  std::string aus;
  for (const VerborgenerFeldtext& t : verborgeneFeldtexte(b.eintraege()))
    aus += t.kurz() + std::to_string(int(t.art)) + verbunden(t.felder, "+") + " ";
  return aus;
}

}  // namespace

TEST(VerborgeneFeldtexte, AreNamedAndGoOneByOne) {
  Sprache::einstellen("de");
  const auto b = geoeffnet(formular());
  // Rufname and Fotos are missing because their values equal their presets. Ort is named although
  // it is empty, and Land by the words of its option, not by D.
  EXPECT_EQ(alle(*b),
            "„Ada Lovelace“0Kind.Name „Wien“0Ort+Wohnort „Deutschland“1Land „Ja“1Geschieden „Ada Lovelace“2Kopie ");
  // The full stop right after „Wien“ proves that the list ends there: choices and the hidden copy
  // are not in the sentence.
  EXPECT_NE(vorgabenHinweis(b->eintraege()).find("„Ada Lovelace“, „Wien“."), std::string::npos);
  std::vector<VerborgenerFeldtext> texte = verborgeneFeldtexte(b->eintraege());
  std::erase_if(texte, [](const VerborgenerFeldtext& t) { return t.text == "Wien"; });
  const SeitenStand vorher = b->stand();
  // Name, Land, Geschieden and Kopie make four; Ort and Wohnort stay, as Wien was taken from the
  // list.
  EXPECT_EQ(feldtexteStreichen(*b, texte), 4);
  // A single undo must bring back the stand from before all four changes.
  b->rueckgaengig();
  EXPECT_EQ(b->stand(), vorher);
  b->wiederholen();
  const Bytes pdf = abwarten(b->speichern());
  const auto c = geoeffnet(pdf);
  EXPECT_EQ(alle(*c), "„Wien“0Ort+Wohnort ");
  EXPECT_EQ(pdf.text().find("/DV (D)"), std::string::npos);
  EXPECT_EQ(pdf.text().find("/V /Off /DV /Ja"), std::string::npos);
  // Rufname's value is the last place where Lovelace stands, so the bytes saved after this may not
  // hold it.
  c->feldWerteSetzen({{"Kind.Rufname", ""}, {"Land", "D"}});
  const Bytes leer = abwarten(c->speichern());
  for (const char* frueher : {"Lovelace", "/V (A)"}) EXPECT_EQ(leer.text().find(frueher), std::string::npos) << frueher;
  const auto d = geoeffnet(leer);
  d->formularZuruecksetzen();
  std::string werte;
  for (const auto& [seite, f] : d->alleFelder()) werte += f->wert + "|";
  // Nine values in the order of the fields, the hidden Kopie included.
  EXPECT_EQ(werte, "||Wien|Wien|0.00|||Off|Ja|") << "what was not taken out is a preset as before";
}

TEST(VerborgeneFeldtexte, OnlyWhatMayBeSomebodysIsToldOnTheWayOut) {
  // True means that the sentence must mention the preset. Finished dates, post codes and larger
  // sums count as somebody's, and so does MM, which alone makes no pattern.
  const std::vector<std::pair<const char*, bool>> faelle{
      {"0,30", false},     {"19 %", false}, {"25,00 EUR", false}, {"TT.MM.JJJJ", false}, {"dd/mm/yyyy", false},
      {"hh:mm", false},    {"Ada", true},   {"04103", true},      {"2.345,60", true},    {"12.03.1956", true},
      {"0341 5550", true}, {"Anna", true},  {"1.234", true},      {"MM", true},          {"Ja", true}};
  for (const auto& [vorgabe, gesagt] : faelle) {
    const std::string feld = "<< /Type /Annot /Subtype /Widget /T (F) /FT /Tx /Rect [50 50 150 70] /V (neu) /DV (";
    const auto b = geoeffnet(testPdf({{"", "/MediaBox [0 0 400 400] /Annots [6 0 R]"}}, {feld + vorgabe + ") >>"},
                                     "/AcroForm << /Fields [6 0 R] >>"));
    EXPECT_EQ(!vorgabenHinweis(b->eintraege()).empty(), gesagt) << vorgabe;
    EXPECT_EQ(verborgeneFeldtexte(b->eintraege()).size(), 1u) << "the clean-up offers all: " << vorgabe;
  }
}

}  // namespace ostrel
