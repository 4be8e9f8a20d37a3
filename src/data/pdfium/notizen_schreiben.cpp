// Notes, links, attached files, sounds, carets, and what was answered to a comment.
#include "data/pdfium/schreiber.h"

#include "data/pdf_roh/datei/pdf_datum.h"
#include "grund/fehler.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

std::string datum(Zeitpunkt zeit) { return pdfDatum(std::chrono::system_clock::to_time_t(zeit)); }

struct Notiz {
  std::string text, autor;
  Zeitpunkt zeit;
  std::string_view zustand{}, modell{};  // both empty: a reply
  std::string eigeneId{};                // when it is answered itself
};

void notiz(FPDF_PAGE seite, const PdfRechteck& r, const std::string& id, const Notiz& n) {
  const AnmerkungsGriff annotation = anlegen(seite, FPDF_ANNOT_TEXT);
  const FPDF_ANNOTATION a = annotation.get();
  rechteckSetzen(a, {r.links, r.oben - 20, r.links + 20, r.oben});
  FPDFAnnot_SetFlags(a, FPDF_ANNOT_FLAG_NOVIEW | (n.zustand.empty() ? 0 : FPDF_ANNOT_FLAG_HIDDEN));
  textSetzen(a, "Contents", n.text);
  if (!n.autor.empty()) textSetzen(a, "T", n.autor);
  textSetzen(a, "M", datum(n.zeit));
  textSetzen(a, "OstrelAntwort", "1");
  textSetzen(a, "OstrelIRT", id);
  if (!n.eigeneId.empty()) textSetzen(a, "OstrelID", n.eigeneId);
  if (n.zustand.empty()) return;
  textSetzen(a, "State", n.zustand);
  if (!n.modell.empty()) textSetzen(a, "StateModel", n.modell);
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
  const PdfPunkt ecke = rahmenPunkt(r, viertel, 0, 0);
  return {ecke.x, ecke.y - r.hoehe(), ecke.x + r.breite(), ecke.y};
}

}  // namespace

AnmerkungsGriff notizSchreiben(FPDF_PAGE seite, const Anmerkung& a) {
  AnmerkungsGriff annotation = symbolSchreiben(seite, FPDF_ANNOT_TEXT, a, a.text);
  textSetzen(annotation.get(), "OstrelName",
             pdfVon(a.art == AnmerkungsArt::einfuegen ? NotizSymbol::einfuegen : a.symbol));
  if (a.art == AnmerkungsArt::notiz)
    rechteckSetzen(annotation.get(), aufrecht(a.umriss(), FPDFPage_GetRotation(seite)));
  return annotation;
}

AnmerkungsGriff linkSchreiben(FPDF_PAGE seite, const Anmerkung& a) {
  constexpr std::string_view seitenziel = "seite:";
  AnmerkungsGriff annotation = anlegen(seite, FPDF_ANNOT_LINK);
  rechteckSetzen(annotation.get(), a.rahmen());
  FPDFAnnot_SetBorder(annotation.get(), 0, 0, 0);
  const std::string ziel = getrimmt(a.text);
  if (ziel.starts_with(seitenziel)) {
    textSetzen(annotation.get(), "OstrelLinkSeite", ziel.substr(seitenziel.size()));
  } else if (!ziel.empty()) {
    FPDFAnnot_SetURI(annotation.get(), ziel.c_str());
  }
  return annotation;
}

AnmerkungsGriff anhangSchreiben(FPDF_DOCUMENT dokument, FPDF_PAGE seite, const Anmerkung& a) {
  const std::string name = a.text.empty() ? "Anhang" : a.text;
  AnmerkungsGriff annotation = symbolSchreiben(seite, FPDF_ANNOT_FILEATTACHMENT, a, name);
  textSetzen(annotation.get(), "OstrelName", pdfVon(a.anhangSymbol));
  const FPDF_ATTACHMENT datei = FPDFAnnot_AddFileAttachment(annotation.get(), zuUtf16(name).c_str());
  if (!dateiSetzen(dokument, datei, a.datei.value_or(Bytes())))
    throw ZustandFehler(tr("Die Datei „{0}“ ließ sich nicht ins PDF übernehmen", {name}));
  return annotation;
}

AnmerkungsGriff tonPlatzhalter(FPDF_PAGE seite, const Anmerkung& a, const std::string& schluessel) {
  AnmerkungsGriff annotation = symbolSchreiben(seite, FPDF_ANNOT_STAMP, a, a.text.empty() ? "Ton" : a.text);
  textSetzen(annotation.get(), "OstrelTon", schluessel);
  return annotation;
}

void ersatzZeichenSchreiben(FPDF_PAGE seite, const Anmerkung& a, const std::string& gruppe) {
  const AnmerkungPtr zeichen = a.ersatzZeichen();
  if (!zeichen) return;
  const AnmerkungsGriff annotation = symbolSchreiben(seite, FPDF_ANNOT_TEXT, *zeichen, a.text);
  FPDFAnnot_SetFlags(annotation.get(), FPDF_ANNOT_FLAG_PRINT);
  if (!a.autor.empty()) textSetzen(annotation.get(), "T", a.autor);
  textSetzen(annotation.get(), "OstrelCaret", "ersetzen");
  textSetzen(annotation.get(), "OstrelTeil", gruppe);
}

void antwortenSchreiben(FPDF_PAGE seite, const PdfRechteck& rechteck, const Verlauf& v) {
  for (size_t i = 0; i < v.antworten.size(); ++i) {
    const Antwort& a = v.antworten[i];
    const std::string id = a.vermerke.empty() ? "" : v.id + "a" + std::to_string(i);
    notiz(seite, rechteck, v.id, {.text = a.text, .autor = a.autor, .zeit = a.zeit, .eigeneId = id});
    for (const Vermerk& m : a.vermerke) notiz(seite, rechteck, id, {m.text, m.autor, m.zeit, m.zustand, m.modell});
  }
  if (v.status) {
    const std::string& autor = v.statusAutor.empty() ? v.autor : v.statusAutor;
    const std::string wer = autor.empty() ? "Status" : autor;
    notiz(seite, rechteck, v.id,
          {wer + " hat den Status auf \"" + std::string(bezeichnungVon(*v.status)) + "\" gesetzt", autor,
           v.statusZeit.value_or(jetzt()), pdfVon(*v.status), "Review"});
  }
  if (v.markiert)
    notiz(seite, rechteck, v.id,
          {(v.autor.empty() ? "Kommentar" : v.autor) + " hat den Kommentar markiert", v.autor, jetzt(), "Marked",
           "Marked"});
}

}  // namespace ostrel
