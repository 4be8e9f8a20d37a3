/*
 * Holds the words for the members of five enums, and answers two questions about them. The `texte`
 * overloads are told apart by the enum's type alone; the value passed is ignored, and the caller
 * gets the whole table. Each row has the program's own name, the word used in PDF files and a
 * German label marked by `trSpaeter`. `kommentarStatusAusPdf` goes the other way, from a word in a
 * file to a member, and `geschlossen` sorts the line ends.
 */
#include "data/modell/anmerkungen/anmerkung_stile.h"

#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {

// Rows stand in the order of the enum's members, here and in the tables below. The number of rows
// is part of the return type, so enum, declaration and table have to change together.
const std::array<MitgliedTexte, 5>& texte(KommentarStatus) {
  static constexpr std::array<MitgliedTexte, 5> tafel{{
      {"keiner", "None", trSpaeter("Kein Status")},
      {"angenommen", "Accepted", trSpaeter("Angenommen")},
      {"abgelehnt", "Rejected", trSpaeter("Abgelehnt")},
      {"abgebrochen", "Cancelled", trSpaeter("Abgebrochen")},
      {"erledigt", "Completed", trSpaeter("Erledigt")},
  }};
  // The table is static, so the reference stays valid after the call.
  return tafel;
}

// The second column is spelled as PDF has it, with R for the reversed arrows. Changing it would
// change what files are understood to say, while a label can be reworded freely.
const std::array<MitgliedTexte, 10>& texte(Linienende) {
  static constexpr std::array<MitgliedTexte, 10> tafel{{
      {"keine", "None", trSpaeter("Keine")},
      {"quadrat", "Square", trSpaeter("Quadrat")},
      {"kreis", "Circle", trSpaeter("Kreis")},
      {"diamant", "Diamond", trSpaeter("Diamant")},
      {"offenerPfeil", "OpenArrow", trSpaeter("Offener Pfeil")},
      {"geschlossenerPfeil", "ClosedArrow", trSpaeter("Geschlossener Pfeil")},
      {"querstrich", "Butt", trSpaeter("Querstrich")},
      {"offenerPfeilUmgedreht", "ROpenArrow", trSpaeter("Offener Pfeil (umgedreht)")},
      {"geschlossenerPfeilUmgedreht", "RClosedArrow", trSpaeter("Geschlossener Pfeil (umgedreht)")},
      {"schraegstrich", "Slash", trSpaeter("Schrägstrich")},
  }};
  return tafel;
}

// Multiply comes before Normal, so a value-initialised `Mischmodus` multiplies.
const std::array<MitgliedTexte, 16>& texte(Mischmodus) {
  static constexpr std::array<MitgliedTexte, 16> tafel{{
      {"multiplizieren", "Multiply", trSpaeter("Multiplizieren")},
      {"normal", "Normal", trSpaeter("Normal")},
      {"bildschirm", "Screen", trSpaeter("Bildschirm")},
      {"ueberlagerung", "Overlay", trSpaeter("Überlagerung")},
      {"abdunkeln", "Darken", trSpaeter("Abdunkeln")},
      {"aufhellen", "Lighten", trSpaeter("Aufhellen")},
      {"farbeAusbleichen", "ColorDodge", trSpaeter("Farbe ausbleichen")},
      {"farbeEinbrennen", "ColorBurn", trSpaeter("Farbe einbrennen")},
      {"hartesLicht", "HardLight", trSpaeter("Hartes Licht")},
      {"weichesLicht", "SoftLight", trSpaeter("Weiches Licht")},
      {"differenz", "Difference", trSpaeter("Differenz")},
      {"exklusion", "Exclusion", trSpaeter("Exklusion")},
      {"farbton", "Hue", trSpaeter("Farbton")},
      {"saettigung", "Saturation", trSpaeter("Sättigung")},
      {"farbe", "Color", trSpaeter("Farbe")},
      {"leuchtkraft", "Luminosity", trSpaeter("Leuchtkraft")},
  }};
  return tafel;
}

// Names need to be distinct only within one table: `kreis` and its "Circle" are also a line end.
const std::array<MitgliedTexte, 16>& texte(NotizSymbol) {
  static constexpr std::array<MitgliedTexte, 16> tafel{{
      {"kommentar", "Comment", trSpaeter("Kommentar")},
      {"notiz", "Note", trSpaeter("Textnotiz")},
      {"hilfe", "Help", trSpaeter("Hilfe")},
      {"schluessel", "Key", trSpaeter("Schlüssel")},
      {"absatz", "Paragraph", trSpaeter("Absatz")},
      {"neuerAbsatz", "NewParagraph", trSpaeter("Neuer Absatz")},
      {"einfuegen", "Insert", trSpaeter("Text einfügen")},
      {"haken", "Check", trSpaeter("Auswahlfeld")},
      {"kreis", "Circle", trSpaeter("Kreis")},
      {"kreuz", "Cross", trSpaeter("Kreuz")},
      {"fadenkreuz", "CrossHairs", trSpaeter("Fadenkreuz")},
      {"zeigerRechts", "RightPointer", trSpaeter("Zeiger nach rechts")},
      {"pfeilRechts", "RightArrow", trSpaeter("Pfeil nach rechts")},
      {"pfeilOben", "UpArrow", trSpaeter("Pfeil nach oben")},
      {"pfeilLinksOben", "UpLeftArrow", trSpaeter("Pfeil nach links oben")},
      {"stern", "Star", trSpaeter("Stern")},
  }};
  return tafel;
}

// The paperclip has to stay the first member, as the header promises the first one for unknown
// words.
const std::array<MitgliedTexte, 4>& texte(AnhangSymbol) {
  static constexpr std::array<MitgliedTexte, 4> tafel{{
      {"bueroklammer", "Paperclip", trSpaeter("Büroklammer")},
      {"stecknadel", "PushPin", trSpaeter("Stecknadel")},
      {"diagramm", "Graph", trSpaeter("Diagramm")},
      {"etikett", "Tag", trSpaeter("Etikett")},
  }};
  return tafel;
}

// Both sides are lowered and the input is trimmed, so " ACCEPTED " gives `angenommen`. An empty or
// unknown word ends at `keiner`.
KommentarStatus kommentarStatusAusPdf(std::string_view wort) {
  const std::string gesucht = kleinAscii(getrimmt(wort));
  for (const KommentarStatus status : alle<KommentarStatus>())
    if (kleinAscii(pdfVon(status)) == gesucht) return status;
  return KommentarStatus::keiner;
}

bool geschlossen(Linienende ende) {
  switch (ende) {
    case Linienende::quadrat:
    case Linienende::kreis:
    case Linienende::diamant:
    case Linienende::geschlossenerPfeil:
    case Linienende::geschlossenerPfeilUmgedreht:
      return true;
    // Open arrows, strokes and no end at all have no area to fill. A shape added to the enum lands
    // here too until it is listed above.
    default:
      return false;
  }
}

}  // namespace ostrel
