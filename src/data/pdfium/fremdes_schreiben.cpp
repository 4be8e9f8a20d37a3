/*
 * Writes what the user changed on annotations of other programs back into an open PDFium document,
 * page by page. Each annotation is first matched with its counterpart in the file; then its text,
 * its answers and its state are written, or it is noted for removal. Removals come last on each
 * page, because they shift the indexes that the matching found. alsRichText and verlaufVon prepare
 * what is written.
 */
#include "data/pdfium/fremdes_schreiben.h"

#include <algorithm>
#include <chrono>
#include <set>

#include "data/pdf_roh/datei/pdf_datum.h"
#include "data/pdfium/schreiber.h"
#include "engine/dokument.h"
#include "grund/fehler.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// What tells the annotations of a page apart, in their order.
struct Vorhandene {
  int typ = 0;
  std::string name{};
  PdfRechteck rechteck{};
  // Once taken, an entry is not matched again, so two annotations that look alike get different
  // places.
  bool vergeben = false;
};

// An annotation that cannot be loaded keeps its default entry, so a position in the list stays the
// index on the page. A negative count is taken as an empty page.
std::vector<Vorhandene> vorhandene(FPDF_PAGE seite, PdfPunkt ursprung) {
  std::vector<Vorhandene> alle(static_cast<size_t>(std::max(0, FPDFPage_GetAnnotCount(seite))));
  for (size_t i = 0; i < alle.size(); ++i) {
    const AnmerkungsGriff a(FPDFPage_GetAnnot(seite, int(i)));
    if (a) alle[i] = {FPDFAnnot_GetSubtype(a.get()), textLesen(a.get(), "NM"), rechteckLesen(a.get(), ursprung)};
  }
  return alle;
}

// Of notes without a picture only the lower left corner: PDFium gives them another size when it draws them.
bool amOrt(const Vorhandene& v, const FremdeAnmerkung& f) {
  if (v.typ != FPDF_ANNOT_TEXT) return v.rechteck.ungefaehr(f.rechteck, 0.5);
  return std::abs(v.rechteck.links - f.rechteck.links) <= 0.5 && std::abs(v.rechteck.unten - f.rechteck.unten) <= 0.5;
}

// Its index on the page, or -1.
int finden(std::vector<Vorhandene>& alle, const FremdeAnmerkung& f) {
  // A name decides alone when there is one; otherwise the place does. The first free match wins,
  // so twins are told apart by their order in the list.
  const auto da = std::ranges::find_if(alle, [&](const Vorhandene& v) {
    return !v.vergeben && v.typ == f.typ && (f.name.empty() ? amOrt(v, f) : v.name == f.name);
  });
  if (da == alle.end()) return -1;
  da->vergeben = true;
  return int(da - alle.begin());
}

int verknuepft(FPDF_PAGE seite, FPDF_ANNOTATION a, const char* schluessel) {
  const AnmerkungsGriff ziel(FPDFAnnot_GetLinkedAnnot(a, schluessel));
  return ziel ? FPDFPage_GetAnnotIndex(seite, ziel.get()) : -1;
}

// Comments go with everything that was answered to them, and with their windows.
void entfernen(FPDF_PAGE seite, const std::vector<int>& auswahl) {
  if (auswahl.empty()) return;
  // Maps each index to those that go with it: its window and the answers to it. Annotations
  // without /IRT gather under -1, which is never followed.
  std::map<int, std::vector<int>> dazu;
  const int anzahl = FPDFPage_GetAnnotCount(seite);
  for (int i = 0; i < anzahl; ++i) {
    const AnmerkungsGriff a(FPDFPage_GetAnnot(seite, i));
    if (!a) continue;
    dazu[i].push_back(verknuepft(seite, a.get(), "Popup"));
    // Members of a group also carry /IRT but are not answers, so they stay when the annotation
    // they refer to goes.
    if (textLesen(a.get(), "RT") != "Group") dazu[verknuepft(seite, a.get(), "IRT")].push_back(i);
  }
  std::set<int, std::greater<>> weg;
  for (std::vector<int> offen = auswahl; !offen.empty();) {
    const int i = offen.back();
    offen.pop_back();
    // Only an index that is new to the set is followed, so annotations that refer to each other in
    // a circle cannot keep the loop going.
    if (i >= 0 && weg.insert(i).second) offen.insert(offen.end(), dazu[i].begin(), dazu[i].end());
  }
  // The set is sorted downwards. If 2 goes with its window 3 and its answer 5, the order is 5, 3,
  // 2, and each removal leaves the smaller indexes valid.
  for (const int i : weg) FPDFPage_RemoveAnnot(seite, i);
}

// Programs prefer the formatted text, and text boxes show what their appearance says.
void textErneuern(FPDF_ANNOTATION a, const std::string& text) {
  textSetzen(a, "Contents", text);
  textSetzen(a, "M", pdfDatum(std::chrono::system_clock::to_time_t(jetzt())));
  // Formatted text is only renewed where it exists; the new one keeps paragraphs but no other
  // formatting.
  if (FPDFAnnot_HasKey(a, "RC")) textSetzen(a, "RC", alsRichText(text));
  if (FPDFAnnot_GetSubtype(a) == FPDF_ANNOT_FREETEXT && FPDFAnnot_HasKey(a, "DA"))
    FPDFAnnot_SetAP(a, FPDF_ANNOT_APPEARANCEMODE_NORMAL, nullptr);  // viewers draw it anew
}

void seiteSchreiben(FPDF_DOCUMENT dokument, int index, const std::vector<FremdeAnmerkungPtr>& fremde, bool mitAntworten,
                    const std::vector<int>& eigeneDarunter) {
  const SeitenGriff seite(FPDF_LoadPage(dokument, index));
  if (!seite) return;  // a page that nobody can show has nothing to lose
  const PdfPunkt ursprung = seitenUrsprung(seite.get());
  std::vector<Vorhandene> alle = vorhandene(seite.get(), ursprung);
  std::vector<int> weg;
  for (size_t i = 0; i < fremde.size(); ++i) {
    const FremdeAnmerkung& f = *fremde[i];
    // All take their place, so that of two alike each finds its own.
    const int platz = finden(alle, f);
    const int darunter = i < eigeneDarunter.size() ? eigeneDarunter[i] : 0;
    // Comes after finden on purpose: an annotation with nothing to write has still claimed its
    // place.
    if (platz < 0 || (!f.zuSchreiben() && !darunter)) continue;
    if (f.entfernt) {
      weg.push_back(platz);
      continue;
    }
    const AnmerkungsGriff a(FPDFPage_GetAnnot(seite.get(), platz));
    if (darunter) textSetzen(a.get(), "OstrelUeber", std::to_string(darunter));
    if (f.textGeaendert) textErneuern(a.get(), f.text);
    if (!mitAntworten) continue;
    // The id is made of the page index and the position in the list, so the third one on the first
    // page becomes f0x2.
    const Verlauf verlauf = verlaufVon(f, "f" + std::to_string(index) + "x" + std::to_string(i));
    if (verlauf.antworten.empty() && verlauf.frueher.empty() && !verlauf.status) continue;
    textSetzen(a.get(), "OstrelID", verlauf.id);
    // The frame is shifted by the page's origin again: with an origin of 10, 20 a corner at 5, 5
    // is passed on as 15, 25.
    antwortenSchreiben(seite.get(), f.rechteck.verschoben(ursprung.x, ursprung.y), verlauf);
  }
  entfernen(seite.get(), weg);
}

}  // namespace

// The ampersand must be replaced first, or the one in &lt; would be escaped again. A text of two
// lines, a<b and c, gives <p>a&lt;b</p><p>c</p>.
std::string alsRichText(std::string_view text) {
  std::string absaetze;
  for (const std::string& zeile : geteilt(text, "\n"))
    absaetze += "<p>" + ersetzt(ersetzt(ersetzt(zeile, "&", "&amp;"), "<", "&lt;"), ">", "&gt;") + "</p>";
  return "<?xml version=\"1.0\"?><body xmlns=\"http://www.w3.org/1999/xhtml\">" + absaetze + "</body>";
}

// Takes over only what was made here: own answers, earlier verdicts marked as such, and the state
// if it was changed. The author is the one who set the state; when no time of a state is known but
// there are own answers, it is the author of the last answer.
Verlauf verlaufVon(const FremdeAnmerkung& f, std::string id) {
  Verlauf aus{.id = std::move(id), .antworten = f.eigeneAntworten};
  std::ranges::copy_if(f.fruehereUrteile, std::back_inserter(aus.frueher), &Urteil::hier);
  if (f.statusGeaendert) aus.status = f.status;
  aus.statusZeit = f.statusZeit;
  aus.autor = f.statusZeit || f.eigeneAntworten.empty() ? f.statusAutor : f.eigeneAntworten.back().autor;
  return aus;
}

// The maps are taken by value, so they live in the coroutine while the lambda refers to them. A
// page without an entry in eigeneDarunter gets an empty list, which counts as 0 for each
// annotation.
Aufgabe<> fremdeInDokument(std::shared_ptr<PdfDocument> dokument, std::map<int, std::vector<FremdeAnmerkungPtr>> fremde,
                           bool mitAntworten, std::map<int, std::vector<int>> eigeneDarunter) {
  co_await dokument->useNativeDocumentHandle([&](FPDF_DOCUMENT d) {
    for (const auto& [index, liste] : fremde) seiteSchreiben(d, index, liste, mitAntworten, eigeneDarunter[index]);
  });
}

}  // namespace ostrel
