// Notes, links, attached files, sounds, carets, and what was answered to a comment.
#include "data/pdfium/notizen.h"

#include "data/pdf_roh/datei/pdf_datum.h"
#include "data/pdfium/schreiber.h"
#include "grund/fehler.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

std::string datum(Zeitpunkt zeit) { return pdfDatum(std::chrono::system_clock::to_time_t(zeit)); }

// Each note is kept off the screen. One with a state is hidden altogether, which also keeps it
// from being printed.
constexpr int merkmale(const Notiz& n) {
  return FPDF_ANNOT_FLAG_NOVIEW | (n.zustand.empty() ? 0 : FPDF_ANNOT_FLAG_HIDDEN);
}
// A square of 20 units in the upper left corner of the comment: with left 100 and top 700 it runs
// from (100, 680) to (120, 700).
PdfRechteck notizRahmen(const PdfRechteck& kommentar) {
  return {kommentar.links, kommentar.oben - 20, kommentar.links + 20, kommentar.oben};
}

// `id` names what is answered, `eigeneId` the note itself.
void notizAnlegen(FPDF_PAGE seite, const PdfRechteck& r, const std::string& id, const Notiz& n,
                  const std::string& eigeneId = "") {
  const AnmerkungsGriff annotation = anlegen(seite, FPDF_ANNOT_TEXT);
  const FPDF_ANNOTATION a = annotation.get();
  rechteckSetzen(a, notizRahmen(r));
  FPDFAnnot_SetFlags(a, merkmale(n));
  textSetzen(a, "Contents", n.text);
  if (!n.formatiert.empty()) textSetzen(a, "RC", n.formatiert);
  if (!n.autor.empty()) textSetzen(a, "T", n.autor);
  textSetzen(a, "M", datum(n.zeit));
  textSetzen(a, "OstrelAntwort", "1");
  // The link to the answered comment is kept as text under a key of its own, by id and not as a
  // reference to the object.
  textSetzen(a, "OstrelIRT", id);
  if (!n.zustand.empty()) textSetzen(a, "State", n.zustand);
  if (!n.modell.empty()) textSetzen(a, "StateModel", n.modell);
  if (n.dazu.empty()) return;
  // The note's own id is written only when others point to it. Without `dazu` the function has
  // already returned.
  textSetzen(a, "OstrelID", eigeneId);
  // Notes below this one name it as their target but get no id themselves, so this carries one
  // level of nesting. notizVon() builds no more than that.
  for (const Notiz& m : n.dazu) notizAnlegen(seite, r, eigeneId, m);
}

// Rectangle, colour, text, icon name and picture.
AnmerkungsGriff symbolSchreiben(FPDF_PAGE seite, int subtyp, const Anmerkung& a, const std::string& text) {
  AnmerkungsGriff annotation = anlegen(seite, subtyp);
  rechteckSetzen(annotation.get(), a.umriss());
  farbeSetzen(annotation.get(), a.farbe);
  textSetzen(annotation.get(), "Contents", text);
  erscheinungsbildSetzen(annotation.get(), a);
  return annotation;
}

// Readers show notes upright on turned pages, from their upper left corner on. So that they cover the same place as
// here, that corner has to be the one which is at the upper left of the turned page.
PdfRechteck aufrecht(const PdfRechteck& r, int viertel) {
  // From the corner that is seen at the upper left, the frame goes right and down in page
  // coordinates, with width and height unchanged. If that corner is (100, 200) and the frame is 20
  // by 30, the result runs from (100, 170) to (120, 200).
  const PdfPunkt ecke = rahmenPunkt(r, viertel, 0, 0);
  return {ecke.x, ecke.y - r.hoehe(), ecke.x + r.breite(), ecke.y};
}

}  // namespace

// An insertion mark gets its fixed symbol, whatever `a.symbol` says. For plain notes the rectangle
// set by symbolSchreiben() is replaced afterwards by the one that fits the page's rotation.
AnmerkungsGriff notizSchreiben(FPDF_PAGE seite, const Anmerkung& a) {
  AnmerkungsGriff annotation = symbolSchreiben(seite, FPDF_ANNOT_TEXT, a, a.text);
  textSetzen(annotation.get(), "OstrelName",
             pdfVon(a.art == AnmerkungsArt::einfuegen ? NotizSymbol::einfuegen : a.symbol));
  if (a.art == AnmerkungsArt::notiz)
    rechteckSetzen(annotation.get(), aufrecht(a.umriss(), FPDFPage_GetRotation(seite)));
  return annotation;
}

// A target within the document is told by its prefix: "seite:12" stores "12" under OstrelLinkSeite
// and sets no URI. Other text becomes the URI, and after trimming an empty one leaves the link
// without a target.
AnmerkungsGriff linkSchreiben(FPDF_PAGE seite, const Anmerkung& a) {
  constexpr std::string_view seitenziel = "seite:";
  AnmerkungsGriff annotation = anlegen(seite, FPDF_ANNOT_LINK);
  rechteckSetzen(annotation.get(), a.rahmen());
  // Without this entry, the PDF default is a visible border of width 1 around the link.
  FPDFAnnot_SetBorder(annotation.get(), 0, 0, 0);
  const std::string ziel = getrimmt(a.text);
  if (ziel.starts_with(seitenziel)) {
    textSetzen(annotation.get(), "OstrelLinkSeite", ziel.substr(seitenziel.size()));
  } else if (!ziel.empty()) {
    FPDFAnnot_SetURI(annotation.get(), ziel.c_str());
  }
  return annotation;
}

// The name falls back to "Anhang" and serves as both comment text and file name. Missing data is
// written as an empty file, but if the data cannot be stored this throws, so the save does not
// silently lose an attachment.
AnmerkungsGriff anhangSchreiben(FPDF_DOCUMENT dokument, FPDF_PAGE seite, const Anmerkung& a) {
  const std::string name = a.text.empty() ? "Anhang" : a.text;
  AnmerkungsGriff annotation = symbolSchreiben(seite, FPDF_ANNOT_FILEATTACHMENT, a, name);
  textSetzen(annotation.get(), "OstrelName", pdfVon(a.anhangSymbol));
  const FPDF_ATTACHMENT datei = FPDFAnnot_AddFileAttachment(annotation.get(), zuUtf16(name).c_str());
  if (!dateiSetzen(dokument, datei, a.datei.value_or(Bytes())))
    throw ZustandFehler(tr("Die Datei „{0}“ ließ sich nicht ins PDF übernehmen", {name}));
  return annotation;
}

// Writes a stamp with the key under OstrelTon. The sound data itself is not stored here.
AnmerkungsGriff tonPlatzhalter(FPDF_PAGE seite, const Anmerkung& a, const std::string& schluessel) {
  AnmerkungsGriff annotation = symbolSchreiben(seite, FPDF_ANNOT_STAMP, a, a.text.empty() ? "Ton" : a.text);
  textSetzen(annotation.get(), "OstrelTon", schluessel);
  return annotation;
}

// Writes the caret that belongs to a replacement, or nothing if `a` has none. The caret carries
// the text of `a`, and `gruppe` ties it to the other part.
void ersatzZeichenSchreiben(FPDF_PAGE seite, const Anmerkung& a, const std::string& gruppe) {
  const AnmerkungPtr zeichen = a.ersatzZeichen();
  if (!zeichen) return;
  const AnmerkungsGriff annotation = symbolSchreiben(seite, FPDF_ANNOT_TEXT, *zeichen, a.text);
  // symbolSchreiben() sets no flags, author or layer, so they are taken over here from the
  // replacement.
  FPDFAnnot_SetFlags(annotation.get(),
                     (a.druckbar ? FPDF_ANNOT_FLAG_PRINT : 0) | (a.gesperrt ? FPDF_ANNOT_FLAG_LOCKED : 0));
  if (!a.autor.empty()) textSetzen(annotation.get(), "T", a.autor);
  if (!a.ebene.empty()) textSetzen(annotation.get(), "OstrelEbene", a.ebene);  // both parts show and hide together
  textSetzen(annotation.get(), "OstrelCaret", "ersetzen");
  textSetzen(annotation.get(), "OstrelTeil", gruppe);
}

// Remarks on the answer become notes below it. Their values are given by position and must follow
// the field order of Notiz; `formatiert` stays empty for them.
Notiz notizVon(const Antwort& a) {
  Notiz aus{.text = a.text, .autor = a.autor, .zeit = a.zeit, .formatiert = a.formatiert};
  for (const Vermerk& v : a.vermerke) aus.dazu.push_back({v.text, v.autor, v.zeit, v.zustand, v.modell});
  return aus;
}

// Without an author the sentence starts with the word for status, while the `autor` field stays
// empty, so no made-up name reaches the file.
Notiz statusNotiz(KommentarStatus status, const std::string& autor, std::optional<Zeitpunkt> zeit) {
  const std::vector<std::string> worte{autor.empty() ? tr("Status") : autor, tr(bezeichnungVon(status))};
  return {tr("{0} hat den Status auf \"{1}\" gesetzt", worte), autor, zeit.value_or(jetzt()),
          std::string(pdfVon(status)), "Review"};
}

// The missing time is replaced by the start of the clock's epoch. Passed on empty, it would become
// the present time and put the old judgement after newer ones.
Notiz frueheresUrteil(const Urteil& u) { return statusNotiz(u.status, u.autor, u.zeit.value_or(Zeitpunkt())); }

// Removing a mark is a note too, with the state "Unmarked". Both share the state model "Marked".
Notiz markeNotiz(bool markiert, const std::string& autor) {
  const std::string wer = autor.empty() ? tr("Kommentar") : autor;
  return {markiert ? tr("{0} hat den Kommentar markiert", {wer}) : tr("{0} hat die Markierung entfernt", {wer}), autor,
          jetzt(), markiert ? "Marked" : "Unmarked", "Marked"};
}

// Builds as a plain dictionary what notizAnlegen() writes through PDFium, with the same frame and
// flags. Notes in `dazu` are not written here.
PdfWert notizAnnotation(const Notiz& n, const PdfRechteck& kommentar) {
  const PdfRechteck r = notizRahmen(kommentar);
  PdfWert a = PdfWert::dict({{"/Type", PdfWert::name("/Annot")},
                             {"/Subtype", PdfWert::name("/Text")},
                             {"/Rect", PdfWert::liste({r.links, r.unten, r.rechts, r.oben})},
                             {"/F", merkmale(n)},
                             {"/Contents", PdfWert::text(n.text)},
                             {"/M", PdfWert::text(datum(n.zeit))},
                             {"/OstrelAntwort", PdfWert::text("1")}});
  const auto text = [&](const char* schluessel, const std::string& wert) {
    // Empty values leave no key behind, so an answer has neither /State nor /StateModel.
    if (!wert.empty()) a.setzen(schluessel, PdfWert::text(wert));
  };
  text("/RC", n.formatiert);
  text("/T", n.autor);
  text("/State", n.zustand);
  text("/StateModel", n.modell);
  return a;
}

// Each answer gets an id from the comment's id and its index, so the first two below "k7" are
// "k7a0" and "k7a1". Earlier judgements are written before the current status, and the mark comes
// last.
void antwortenSchreiben(FPDF_PAGE seite, const PdfRechteck& rechteck, const Verlauf& v) {
  for (size_t i = 0; i < v.antworten.size(); ++i)
    notizAnlegen(seite, rechteck, v.id, notizVon(v.antworten[i]), v.id + "a" + std::to_string(i));
  for (const Urteil& u : v.frueher) notizAnlegen(seite, rechteck, v.id, frueheresUrteil(u));
  // If nobody is named for the status, the author of the comment counts as the one who set it.
  if (v.status)
    notizAnlegen(seite, rechteck, v.id,
                 statusNotiz(*v.status, v.statusAutor.empty() ? v.autor : v.statusAutor, v.statusZeit));
  if (v.markiert) notizAnlegen(seite, rechteck, v.id, markeNotiz(true, v.autor));
}

}  // namespace ostrel
