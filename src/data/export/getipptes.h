// What was filled in and typed on a page. Other formats get it beside what the page says itself, and neither changes
// the other: no word, amount, row or column of the page looks different because somebody has typed something there.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "data/export/zellwert.h"
#include "data/modell/text/text_aenderung.h"
#include "engine/linientabellen.h"
#include "engine/seitentext.h"
#include "grund/matrix.h"

namespace ostrel {

// Turned so that texts of this direction, in quarter turns to the left, run to the right.
PdfMatrix aufrecht(int viertel);

struct Getippt {  // one field, or one text
  std::vector<TextZeile> zeilen{};
  std::string text{};    // with its line breaks
  int viertel = 0;       // as one reads it, in quarter turns to the left
  PdfRechteck feld{};    // in which it stands, or the drawn cell; empty: on the page
  PdfRechteck reihe{};   // of the table to which that cell belongs
  PdfRechteck kasten{};  // in which it stands below its label, as in many forms
  PdfRechteck zelle{};   // the smallest drawn one around it
  const PdfRechteck& ort() const { return zeilen.front().rechteck; }
  std::string einzeilig() const;
};
using GetippteTexte = std::vector<Getippt>;
// How check boxes and options stand in the copy, in signs that every font has: they are read as "☒" and "☐".
constexpr std::string_view ANGEKREUZTES = "[x]", FREIES = "[ ]";
// `kaesten`: to tick. Words behind the cross in one of them are a text of their own.
GetippteTexte getippteTexte(const std::vector<GemalterText>& gemalte, const std::vector<PdfRechteck>& kaesten = {});
// Some programs set fields half a line above the labels before them, or large ones with the label at their foot: what
// stands in them comes to the height of its label, as does what was typed where somebody has tapped a printed line.
void zuBeschriftungen(GetippteTexte& getippt, const PdfPageRawText& seite);
// Tells what was typed into drawn tables its cell, and the rest its box.
void zellenMerken(GetippteTexte& getippt, const std::vector<Linienfeld>& felder);
std::vector<TextZeile> alleZeilen(const GetippteTexte& getippt);
std::vector<GetippteTexte> inReihen(GetippteTexte getippt);  // from above, and each row from the left

// Forms that other programs have flattened have the answers behind all other text, as lines of their own: takes those
// that stand on the lines and boxes of the form out of the page.
GetippteTexte ausgefuelltes(PdfPageRawText& seite);

// Who has typed a cross into a drawn box has ticked it: between two answers, it alone would not tell which one it
// means. So it reads "☒", and the free boxes "☐".
void kaestenMerken(GetippteTexte& getippt, const std::vector<PdfRechteck>& kaesten);

// Texts of earlier versions hang half into the next row of a tight table: they come into the cell that was tapped.
void haengendeHeben(GetippteTexte& getippt, const std::vector<Linienfeld>& felder, const PdfPageRawText& seite);

double gemeinsam(double a, double b, double c, double d);  // how much of a to b lies in c to d; less than 0: none

// Whether both are one row for those who look at them: people type a little higher or lower than the line.
bool inEinerReihe(const PdfRechteck& a, const PdfRechteck& b);

// Beside short lines there is no other column: far below the last line over it, a text belongs behind those that follow
// to its left.
bool hinterKurzen(const PdfRechteck& text, const PdfRechteck& ueber, const PdfRechteck& folgende);

// Who ticks a printed box has crossed it, and typed no text beside it: "[ ] yes [x] no". Takes such ticks away, as well
// as the boxes of fields that lie on printed ones, and answers where the crossed ones are on the page.
std::vector<PdfRechteck> ankreuzen(PdfPageRawText& seite, GetippteTexte& getippt);
// The same on a line of this text that was read otherwise, and lies here.
void ankreuzen(std::string& zeile, const PdfRechteck& ort, int viertel, const PdfPageRawText& seite,
               const std::vector<PdfRechteck>& kreuze);

std::vector<PdfRechteck> gedruckteKaestchen(const PdfPageRawText& seite);  // on the page

// Word processors make a leader "……" of dots, TeX ". . . .": here it has nothing but dots.
std::string mitPunkten(const std::string& text);

// A blank of strokes or dots to write on: from where to where in the text of its line, and on the page, roughly.
struct Schreiblinie {
  size_t von, bis;
  double links, rechts;
};
std::vector<Schreiblinie> schreiblinien(const TextZeile& zeile);

// "Name: ______ Datum: ......" is a label for each blank on which something was typed.
std::vector<TextZeile> beschriftungen(const std::vector<TextZeile>& zeilen, const GetippteTexte& getippt);

// The text of a page with them: behind what is to their left, or on lines of their own.
std::u16string mitGetipptem(const PdfPageRawText& seite, const GetippteTexte& getippt);

// Each in the cell where it stands; beside it where the page says something there. `orte`: where the cells are, empty
// for those that are empty.
ZellenTabelle mitGetipptem(ZellenTabelle tabelle, std::vector<std::vector<PdfRechteck>> orte,
                           const GetippteTexte& getippt);

// Such cells begin with this, which is no character of any text: how a document writes its amounts, and what its
// columns hold, is told by the others.
constexpr std::string_view GETIPPT = "\uFDD2";
void marken(ZellenTabelle& tabelle, bool mitText);  // takes the marks away, or all that they mark

}  // namespace ostrel
