// What keeps texts of a page together and what parts them, for whoever reads a page's layout or moves what is on it.
// In font sizes, unless it says otherwise.
#pragma once

namespace ostrel::mass {

// Up and down
constexpr double REIHE = 0.15;       // baselines this close are one row
constexpr double MITTE = 0.3;        // from the baseline to the middle of small letters: there a thing is beside them
constexpr double NAECHSTE = 0.5;     // baselines this far apart are two lines
constexpr double FERNSTE = 2.2;      // the next line of a column or paragraph stands no further down
constexpr double ENGSTE = 0.9;       // … and no closer
constexpr double UEBERNAECHSTE = 3;  // the next but one, as below the two lines of a heading
constexpr double ABSATZ = 1.25;      // this much more than the usual pitch ends a paragraph
constexpr double UEBERLAPPT = 0.35;  // boxes of close lines reach this far into each other
constexpr double FELDHOEHE = 3;      // what is higher has no label beside its middle, but beside its first line
constexpr double GLEICH = 0.08;      // sizes and pitches that differ by a smaller part are the same

constexpr double FUSSABSTAND = 1.5;          // white between the text and the page number below it
constexpr double FUSSABSTAND_LAUFEND = 1.0;  // … and below running text, whose lines stand closer

// Along the line
constexpr double TINTE = 0.3;          // boxes end at the ink: a line may get this much longer
constexpr double SPIEL = 0.1;          // by which letters reach over their own edges
constexpr double LETTERRAND = 0.05;    // the white between a letter and its edge
constexpr double KANTE = 0.2;          // ends below each other differ by less: a "1" is narrow
constexpr double BUENDIG = 1.5;        // points between edges that count as aligned
constexpr double SPALTENLUECKE = 0.5;  // white that parts two columns; between words it is narrower
constexpr double ZEICHENLUECKE = 0.4;  // … the sign of a list from its entry
constexpr double FERN = 1.5;           // texts further apart form no line
constexpr double LEERE = 0.35;         // no blank is wider
constexpr double WORTLUECKE = 0.8;     // no gap between two words is wider
constexpr double EINZUG = 4;           // no indent is deeper …
constexpr double OHNE_EINZUG = 0.6;    // … and what is less is none

// Raised and lowered signs
constexpr double KLEINER = 0.9;  // they are smaller than this part of their line …
constexpr double WINZIG = 0.3;   // … and larger than this one

// What a text keeps free
constexpr double VOR_TEXT = 0.9;    // before the text beside it: wider than words stand apart
constexpr double VOR_SPALTE = 0.3;  // … that is part of the same line
constexpr double VOR_BILD = 0.4;
constexpr double VOR_LINIE = 0.2;    // at least: else as much as on the other side of its cell
constexpr double SEITENRAND = 0.12;  // of the page's width: no margin is wider

// Points
constexpr double DUENN = 3;          // a rule, no frame
constexpr double POLSTER = 12;       // no frame keeps more white around its text: beside large letters it is left over
constexpr double KURZ = 4;           // shorter strokes are no edges
constexpr double MEHR_WEISS = 0.25;  // between the rows of a spreadsheet than between the lines of a cell

}  // namespace ostrel::mass
