// The writers of the single kinds of annotation. Their points are in the page's own coordinates already; each answers
// the open annotation, to which the caller adds what all kinds have in common.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "data/modell/anmerkungen/anmerkung_satz.h"
#include "data/pdfium/arbeit.h"
#include "data/pdfium/schrift.h"

namespace ostrel {

AnmerkungsGriff grafikSchreiben(FPDF_PAGE seite, const Anmerkung& a);  // shapes, lines, strokes, text markup

// Kinds made of page objects.
AnmerkungsGriff textSchreiben(FPDF_PAGE seite, Schrift& schrift, const Anmerkung& a);
AnmerkungsGriff legendeSchreiben(FPDF_PAGE seite, Schrift& schrift, const Anmerkung& a);  // text boxes too
AnmerkungsGriff stempelSchreiben(FPDF_PAGE seite, Schrift& schrift, const Anmerkung& a);
AnmerkungsGriff bildSchreiben(FPDF_DOCUMENT dokument, FPDF_PAGE seite, const Anmerkung& a);
AnmerkungsGriff messungSchreiben(FPDF_PAGE seite, Schrift& schrift, const Anmerkung& a);

AnmerkungsGriff notizSchreiben(FPDF_PAGE seite, const Anmerkung& a);  // insertion marks too
AnmerkungsGriff linkSchreiben(FPDF_PAGE seite, const Anmerkung& a);
AnmerkungsGriff anhangSchreiben(FPDF_DOCUMENT dokument, FPDF_PAGE seite, const Anmerkung& a);
AnmerkungsGriff tonPlatzhalter(FPDF_PAGE seite, const Anmerkung& a, const std::string& schluessel);

// The caret with the new text beside a struck-out one; `gruppe` ties the two together.
void ersatzZeichenSchreiben(FPDF_PAGE seite, const Anmerkung& a, const std::string& gruppe);

class FremdeAnmerkung;
struct Verlauf {
  std::string id;  // of the annotation that is answered
  std::vector<Antwort> antworten{};
  std::vector<Urteil> frueher{};  // before that state
  std::optional<KommentarStatus> status{};
  std::optional<Zeitpunkt> statusZeit{};  // none: now
  std::string statusAutor{};              // empty: `autor`
  std::string autor{};                    // of the state and the mark
  bool markiert = false;
};
Verlauf verlaufVon(const FremdeAnmerkung& fremde, std::string id);  // what was written here below it
std::string alsRichText(std::string_view text);                     // for /RC
// Replies, review state and mark, as hidden notes in the annotation's upper left corner.
void antwortenSchreiben(FPDF_PAGE seite, const PdfRechteck& rechteck, const Verlauf& verlauf);

// Building blocks.
void farbeSetzen(FPDF_ANNOTATION annotation, Farbe farbe, int typ = FPDFANNOT_COLORTYPE_COLOR);
void erscheinungsbildSetzen(FPDF_ANNOTATION annotation, const Anmerkung& a);  // after rectangle, colours and border
// Gives the annotation its rectangle (`rahmen`, or what the objects cover) and then the objects.
void objekteAnhaengen(FPDF_DOCUMENT dokument, FPDF_ANNOTATION annotation, Objekte objekte,
                      const std::optional<PdfRechteck>& rahmen = {});
void anfuegen(Objekte& ziel, Objekte dazu);
Objekte textObjekte(Schrift& schrift, const Anmerkung& a);  // all its lines, in their places
Objekte textObjekte(Schrift& schrift, const std::vector<SatzZeile>& zeilen);

struct Malweise {
  std::optional<Farbe> flaeche{};
  std::optional<Farbe> linie{};
  double breite = 0;
  int ecke = FPDF_LINEJOIN_MITER;
};
ObjektGriff bemalt(ObjektGriff pfad, const Malweise& malweise);
ObjektGriff pfad(const std::vector<Linienzug>& linien, bool geschlossen = false);  // at least one line with points
ObjektGriff kurvenPfad(const std::vector<Bogen>& boegen);                          // closed
ObjektGriff rahmenPfad(const PdfRechteck& r, double radius);                       // with rounded corners
ObjektGriff kreisPfad(PdfPunkt mitte, double radius);

}  // namespace ostrel
