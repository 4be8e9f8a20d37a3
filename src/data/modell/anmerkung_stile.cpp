/*
 * Holds the fixed wording of the annotation style enums and two small questions about them. Each
 * row joins an internal key, the word used in PDF files and a German label. The enum argument of
 * the table functions is unnamed because it only selects the overload; its value is ignored. The
 * tables are static constants, so the returned references stay valid for the whole run. Reading a
 * review state from a file goes the other way, from the PDF word back to the enum member.
 */
#include "data/modell/anmerkung_stile.h"

#include "grund/text.h"

namespace ostrel {

const std::array<MitgliedTexte, 5>& texte(KommentarStatus) {
  static constexpr std::array<MitgliedTexte, 5> tafel{{
      {"keiner", "None", "Kein Status"},
      {"angenommen", "Accepted", "Angenommen"},
      {"abgelehnt", "Rejected", "Abgelehnt"},
      {"abgebrochen", "Cancelled", "Abgebrochen"},
      {"erledigt", "Completed", "Erledigt"},
  }};
  return tafel;
}

// The second column holds the names that PDF defines for line endings, where a leading R marks the
// reversed arrow. They are case-sensitive names in the format and must keep this exact spelling.
const std::array<MitgliedTexte, 10>& texte(Linienende) {
  static constexpr std::array<MitgliedTexte, 10> tafel{{
      {"keine", "None", "Keine"},
      {"quadrat", "Square", "Quadrat"},
      {"kreis", "Circle", "Kreis"},
      {"diamant", "Diamond", "Diamant"},
      {"offenerPfeil", "OpenArrow", "Offener Pfeil"},
      {"geschlossenerPfeil", "ClosedArrow", "Geschlossener Pfeil"},
      {"querstrich", "Butt", "Querstrich"},
      {"offenerPfeilUmgedreht", "ROpenArrow", "Offener Pfeil (umgedreht)"},
      {"geschlossenerPfeilUmgedreht", "RClosedArrow", "Geschlossener Pfeil (umgedreht)"},
      {"schraegstrich", "Slash", "Schrägstrich"},
  }};
  return tafel;
}

// The PDF words are the standard blend mode names. Keys are plain ASCII ("saettigung") while
// labels carry the umlaut ("Sättigung").
const std::array<MitgliedTexte, 16>& texte(Mischmodus) {
  static constexpr std::array<MitgliedTexte, 16> tafel{{
      {"multiplizieren", "Multiply", "Multiplizieren"},
      {"normal", "Normal", "Normal"},
      {"bildschirm", "Screen", "Bildschirm"},
      {"ueberlagerung", "Overlay", "Überlagerung"},
      {"abdunkeln", "Darken", "Abdunkeln"},
      {"aufhellen", "Lighten", "Aufhellen"},
      {"farbeAusbleichen", "ColorDodge", "Farbe ausbleichen"},
      {"farbeEinbrennen", "ColorBurn", "Farbe einbrennen"},
      {"hartesLicht", "HardLight", "Hartes Licht"},
      {"weichesLicht", "SoftLight", "Weiches Licht"},
      {"differenz", "Difference", "Differenz"},
      {"exklusion", "Exclusion", "Exklusion"},
      {"farbton", "Hue", "Farbton"},
      {"saettigung", "Saturation", "Sättigung"},
      {"farbe", "Color", "Farbe"},
      {"leuchtkraft", "Luminosity", "Leuchtkraft"},
  }};
  return tafel;
}

// Label and key can differ in meaning: notiz is labelled "Textnotiz" and haken "Auswahlfeld". A
// key therefore cannot be derived from its label.
const std::array<MitgliedTexte, 16>& texte(NotizSymbol) {
  static constexpr std::array<MitgliedTexte, 16> tafel{{
      {"kommentar", "Comment", "Kommentar"},
      {"notiz", "Note", "Textnotiz"},
      {"hilfe", "Help", "Hilfe"},
      {"schluessel", "Key", "Schlüssel"},
      {"absatz", "Paragraph", "Absatz"},
      {"neuerAbsatz", "NewParagraph", "Neuer Absatz"},
      {"einfuegen", "Insert", "Text einfügen"},
      {"haken", "Check", "Auswahlfeld"},
      {"kreis", "Circle", "Kreis"},
      {"kreuz", "Cross", "Kreuz"},
      {"fadenkreuz", "CrossHairs", "Fadenkreuz"},
      {"zeigerRechts", "RightPointer", "Zeiger nach rechts"},
      {"pfeilRechts", "RightArrow", "Pfeil nach rechts"},
      {"pfeilOben", "UpArrow", "Pfeil nach oben"},
      {"pfeilLinksOben", "UpLeftArrow", "Pfeil nach links oben"},
      {"stern", "Star", "Stern"},
  }};
  return tafel;
}

const std::array<MitgliedTexte, 4>& texte(AnhangSymbol) {
  static constexpr std::array<MitgliedTexte, 4> tafel{{
      {"bueroklammer", "Paperclip", "Büroklammer"},
      {"stecknadel", "PushPin", "Stecknadel"},
      {"diagramm", "Graph", "Diagramm"},
      {"etikett", "Tag", "Etikett"},
  }};
  return tafel;
}

KommentarStatus kommentarStatusAusPdf(std::string_view wort) {
  // Both sides of the comparison are put in lower case, so the case of the file's word does not
  // matter, nor do blanks around it.
  const std::string gesucht = kleinAscii(getrimmt(wort));
  for (const KommentarStatus status : alle<KommentarStatus>())
    if (kleinAscii(pdfVon(status)) == gesucht) return status;
  // An unknown or empty word ends here too, so the caller cannot tell it from an explicit "no
  // status".
  return KommentarStatus::keiner;
}

// Tells whether the shape of a line ending is a closed outline. Both closed arrows count, in
// either direction; open arrows, strokes and keine do not.
bool geschlossen(Linienende ende) {
  switch (ende) {
    case Linienende::quadrat:
    case Linienende::kreis:
    case Linienende::diamant:
    case Linienende::geschlossenerPfeil:
    case Linienende::geschlossenerPfeilUmgedreht: return true;
    // A newly added style counts as open until it is listed above.
    default: return false;
  }
}

}  // namespace ostrel
