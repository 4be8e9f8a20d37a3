/*
 * Turns the model's annotations into annotations of a PDFium document, page by page. For each page
 * with a non-empty list a Seitenschreiber loads the page, lets a function chosen by kind create
 * the annotation, and then adds the entries shared by the kinds, a snapshot of what was written,
 * and the companions: the insertion sign of a replacement and the notes for answers and states.
 * The position string `stelle` ties the parts of one annotation together. One Schrift, built from
 * the characters of all pages, serves the whole document.
 */
#include "data/pdfium/anmerkungen_schreiben.h"

#include "data/pdf_roh/datei/pdf_datum.h"
#include "data/pdfium/schreiber.h"
#include "data/pdfium/stand.h"
#include "engine/dokument.h"
#include "grund/json.h"

namespace ostrel {
namespace {

// One page that is being written.
struct Seitenschreiber {
  FPDF_DOCUMENT dokument;
  Schrift& schrift;
  int index;
  // Members are initialised in the order they are declared: loading needs `dokument` and `index`,
  // and `ursprung` needs the loaded page. The caller fills just the first three, so these two have
  // to stay behind them.
  SeitenGriff seite = seiteLaden(dokument, index);
  PdfPunkt ursprung = seitenUrsprung(seite.get());

  AnmerkungsGriff anlegenNachArt(const Anmerkung& a, const std::string& stelle) const {
    const FPDF_PAGE s = seite.get();
    switch (a.art) {
      case AnmerkungsArt::text:
        return textSchreiben(s, schrift, a);
      case AnmerkungsArt::bild:
        return bildSchreiben(dokument, s, a);
      case AnmerkungsArt::notiz:
      case AnmerkungsArt::einfuegen:
        return notizSchreiben(s, a);
      case AnmerkungsArt::link:
        return linkSchreiben(s, a);
      case AnmerkungsArt::anhang:
        return anhangSchreiben(dokument, s, a);
      case AnmerkungsArt::ton:
        // The name links the placeholder to its recording: the sixth annotation of the second page
        // becomes "t1x5".
        return tonPlatzhalter(s, a, "t" + stelle);
      case AnmerkungsArt::textkasten:
      case AnmerkungsArt::legende:
        return legendeSchreiben(s, schrift, a);
      case AnmerkungsArt::stempel:
        return stempelSchreiben(s, schrift, a);
      default:
        return istMessung(a.art) ? messungSchreiben(s, schrift, a) : grafikSchreiben(s, a);
    }
  }

  // Empty texts and unset times are left out, so the key is missing from the dictionary rather
  // than present with an empty value.
  static void angabenSetzen(FPDF_ANNOTATION annotation, const Anmerkung& a) {
    const auto text = [&](const char* schluessel, const std::string& wert) {
      if (!wert.empty()) textSetzen(annotation, schluessel, wert);
    };
    const auto datum = [&](const char* schluessel, const std::optional<Zeitpunkt>& zeit) {
      if (zeit) textSetzen(annotation, schluessel, pdfDatum(std::chrono::system_clock::to_time_t(*zeit)));
    };
    constexpr int wieNotizen = FPDF_ANNOT_FLAG_NOZOOM | FPDF_ANNOT_FLAG_NOROTATE;  // implied, but not all readers know
    // The flags add up: a printable note gets 4 + 8 + 16 = 28, a printable locked rectangle 4 +
    // 128 = 132.
    FPDFAnnot_SetFlags(annotation, (a.druckbar ? FPDF_ANNOT_FLAG_PRINT : 0) |
                                       (a.gesperrt ? FPDF_ANNOT_FLAG_LOCKED : 0) |
                                       (a.art == AnmerkungsArt::notiz ? wieNotizen : 0));
    text("OstrelDaten", privateDaten(a));
    text("OstrelEbene", a.ebene);
    text("NM", a.name);
    text("T", a.autor);
    const bool korrektur = a.art == AnmerkungsArt::einfuegen || a.art == AnmerkungsArt::ersetzen;
    if (!korrektur) text("Subj", a.betreffWirksam());  // that of corrections is the same for all
    datum("M", a.geaendert);
    datum("CreationDate", a.erstellt);
  }

  // `stelle` names the annotation for all that refers to it: "0x2" is the third one of the first page.
  void schreiben(const Anmerkung& a, const std::string& stelle, bool beantwortet) const {
    // The model counts from the corner of the visible box, the file from the origin of the page.
    // With a box that begins at (30, 50), the model's (60, 50) is written as (90, 100).
    const AnmerkungPtr ort = a.verschoben(ursprung.x, ursprung.y);
    const AnmerkungsGriff annotation = anlegenNachArt(*ort, stelle);
    // Takes `a` and not `ort`: the private data must keep the unshifted coordinates of the model.
    angabenSetzen(annotation.get(), a);
    // Tells the reader what another program has changed since.
    textSetzen(annotation.get(), "OstrelStand",
               standText({rechteckLesen(annotation.get(), ursprung), textLesen(annotation.get(), "Contents")}));
    if (a.art == AnmerkungsArt::einfuegen) textSetzen(annotation.get(), "OstrelCaret", "einfuegen");
    // The same "k" name goes onto the strike-out and to the sign, which makes the two recognisable
    // as one replacement.
    if (a.art == AnmerkungsArt::ersetzen) {
      textSetzen(annotation.get(), "OstrelErsetzen", "k" + stelle);
      ersatzZeichenSchreiben(seite.get(), *ort, "k" + stelle);
    }
    // An earlier judgement counts even if the present status is none; that status is then handed
    // on too, below.
    const bool beurteilt = a.status != KommentarStatus::keiner || !a.fruehereUrteile.empty();
    // Leaves before OstrelID is set, so that an annotation without notes carries no name for them.
    if (beantwortet || (a.antworten.empty() && !beurteilt && !a.markiert)) return;
    Verlauf verlauf{.id = "n" + stelle,
                    .antworten = a.antworten,
                    .frueher = a.fruehereUrteile,
                    .autor = a.autor,
                    .markiert = a.markiert};
    if (beurteilt) verlauf.status = a.status;
    verlauf.statusAutor = a.statusAutor;
    verlauf.statusZeit = a.statusZeit;
    textSetzen(annotation.get(), "OstrelID", verlauf.id);
    antwortenSchreiben(seite.get(), ort->umriss(), verlauf);
  }
};

// Gathers what will be drawn: for measurements that is the formatted value, not the stored text.
std::u32string alleZeichen(const std::map<int, std::vector<AnmerkungPtr>>& anmerkungen) {
  std::string text;
  for (const auto& [index, liste] : anmerkungen)
    for (const AnmerkungPtr& a : liste) text += istMessung(a->art) ? a->messText() : a->text;
  return zuUtf32(text);
}

}  // namespace

// With fewer than two points there is nothing to save; a stroke of five points keeps one here.
std::string privateDaten(const Anmerkung& a) {
  if (!istFreihand(a.art) || a.punkte.size() < 2) return jsonText(a.toJson());
  return jsonText(a.mitPunkten({a.punkte.front()})->toJson());
}

Aufgabe<> anmerkungenInDokument(std::shared_ptr<PdfDocument> dokument,
                                std::map<int, std::vector<AnmerkungPtr>> anmerkungen, std::optional<Bytes> schrift,
                                std::set<AnmerkungPtr> beantwortet) {
  co_await dokument->useNativeDocumentHandle([anmerkungen = std::move(anmerkungen), eingebettet = std::move(schrift),
                                              beantwortet = std::move(beantwortet)](FPDF_DOCUMENT d) {
    // Built once, before the first page, since it has to know the characters of all pages.
    Schrift schriften(d, eingebettet, alleZeichen(anmerkungen));
    for (const auto& [index, liste] : anmerkungen) {
      // Skipped before the page is loaded, so an empty list for a page that does not exist raises
      // no error.
      if (liste.empty()) continue;
      const Seitenschreiber seite{d, schriften, index};
      // `i` counts redactions too, though they are not written: after one redaction, the next
      // annotation is still "0x1", its place in the list.
      for (size_t i = 0; i < liste.size(); ++i)
        if (liste[i]->art != AnmerkungsArt::schwaerzung)  // these wait to be burnt into the page
          seite.schreiben(*liste[i], std::to_string(index) + "x" + std::to_string(i), beantwortet.contains(liste[i]));
    }
  });
}

}  // namespace ostrel
