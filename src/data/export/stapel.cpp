/*
 * Runs one chosen action over a list of PDF files, strictly one after the other, and hands each
 * new file to the caller's callback. For each file stapelAusfuehren() reads the bytes,
 * umgewandelt() opens them and checks the permissions, and ergebnis() carries out the action and
 * returns the new bytes. Remarks on what the result lacks or still contains gather in a single
 * string, passed down by pointer from the file's StapelErgebnis. A failure ends only the file it
 * occurs in. Keys, names and output file names come from one table, which also decides which
 * remarks apply.
 */
#include "data/export/stapel.h"

#include <algorithm>
#include <string_view>

#include "data/dokument/pdf_bearbeitung.h"
#include "data/dokument/schwaerz_umfeld.h"
#include "data/dokument/stumme_kommentare.h"
#include "data/dokument/verborgene_feldtexte.h"
#include "data/dokument/verdecktes.h"
#include "data/dokument/verlorene_signaturen.h"
#include "data/export/excel_export.h"
#include "data/export/powerpoint_export.h"
#include "data/export/seiten_texte.h"
#include "data/export/word_export.h"
#include "data/plattform/protokoll.h"
#include "grund/fehler.h"
#include "grund/papier.h"
#include "grund/text.h"
#include "l10n/lesbar.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// The views point at string literals, so a row owns nothing. `zusatz` goes behind the base name,
// and `endung` has no dot; umgewandelt() compares it with "pdf" to choose the remarks.
struct Art {
  StapelAktion aktion;
  std::string_view schluessel, name, zusatz, endung;
};
// The order here is the order stapelAktionen() returns. The Office rows need no `zusatz`, since
// their extension already differs from the input's.
constexpr Art ARTEN[] = {
    {StapelAktion::verkleinern, "verkleinern", trSpaeter("Dateigröße verkleinern (150 dpi)"), "_klein", "pdf"},
    {StapelAktion::graustufen, "graustufen", trSpaeter("In Graustufen umwandeln"), "_grau", "pdf"},
    {StapelAktion::abflachen, "abflachen", trSpaeter("Kommentare abflachen"), "_abgeflacht", "pdf"},
    {StapelAktion::bereinigen, "bereinigen", trSpaeter("Eigenschaften, Anhänge und Skripte entfernen"), "_bereinigt",
     "pdf"},
    {StapelAktion::pdfa, "pdfa", trSpaeter("Als PDF/A speichern"), "_PDFA", "pdf"},
    {StapelAktion::normalisierenA4, "normalisierenA4", trSpaeter("Alle Seiten auf A4"), "_A4", "pdf"},
    {StapelAktion::word, "word", trSpaeter("Als Word exportieren (.docx)"), "", "docx"},
    {StapelAktion::excel, "excel", trSpaeter("Als Excel exportieren (.xlsx)"), "", "xlsx"},
    {StapelAktion::powerpoint, "powerpoint", trSpaeter("Als PowerPoint exportieren (.pptx)"), "", "pptx"},
    {StapelAktion::wasserzeichen, "wasserzeichen", trSpaeter("Wasserzeichen …"), "_Wasserzeichen", "pdf"},
    {StapelAktion::seitenzahlen, "seitenzahlen", trSpaeter("Seitenzahlen unten (Seite n von m)"), "_nummeriert", "pdf"},
};
// Every StapelAktion needs a row in ARTEN: the iterator is dereferenced without comparing it with
// the end.
const Art& artVon(StapelAktion aktion) { return *std::ranges::find(ARTEN, aktion, &Art::aktion); }

using Dokument = std::shared_ptr<PdfBearbeitung>;

// Exports need only `kopieren`, PDF/A needs all four rights, and the other actions need `aendern`.
// A PDF that allows copying but not changing can thus become a Word file but not a grey copy.
void rechtePruefen(const PdfRechte& rechte, StapelAktion aktion) {
  const bool liest =
      aktion == StapelAktion::word || aktion == StapelAktion::excel || aktion == StapelAktion::powerpoint;
  if (liest && !rechte.kopieren) throw ZustandFehler(tr("Die Berechtigungen dieses PDFs erlauben keinen Export"));
  if (aktion == StapelAktion::pdfa && !(rechte.drucken && rechte.aendern && rechte.kopieren && rechte.kommentieren))
    throw ZustandFehler(tr("Die Berechtigungen dieses PDFs erlauben kein PDF/A ohne Schutz"));
  if (!liest && !rechte.aendern) throw ZustandFehler(tr("Die Berechtigungen dieses PDFs erlauben keine Änderungen"));
}

// An empty sentence leaves the remark as it is, so callers can pass on results without testing
// them. One closing full stop is dropped before the next sentence is joined on.
void anfuegen(std::string* hinweis, const std::string& satz) {
  if (satz.empty()) return;
  if (hinweis->ends_with('.')) hinweis->pop_back();
  *hinweis = verbundeneSaetze(*hinweis, satz);
}

// Page numbers are gathered into one remark: pages 2 and 5 give "Nicht gezeichnet: Seite 2, 5".
Bytes mitHinweis(const OfficeDatei& datei, std::string* hinweis) {
  std::vector<std::string> nummern;
  for (const int n : datei.ohneBild) nummern.push_back(std::to_string(n));
  if (!nummern.empty()) anfuegen(hinweis, tr("Nicht gezeichnet: Seite {0}", {verbunden(nummern, ", ")}));
  if (datei.ohneFotos) anfuegen(hinweis, tr("Ohne die Bilder neben dem Text"));
  anfuegen(hinweis, datei.zweifel);
  return datei.daten;
}

// `hinweis` belongs to whoever awaits this.
Aufgabe<Bytes> ergebnis(Dokument b, StapelAktion aktion, std::string basis, std::string text, std::string* hinweis) {
  const auto dazu = [hinweis](const std::string& h) { anfuegen(hinweis, h); };
  // Cases that break have changed `b` and share the save below. Cases that co_return bring their
  // own bytes and skip that save together with its PDF/A remark.
  switch (aktion) {
    case StapelAktion::verkleinern:
      co_await b->bilderOptimieren({.dpi = 150, .farbe = true, .qualitaet = 75});
      break;
    case StapelAktion::graustufen:
      co_await b->inGraustufen();
      break;
    case StapelAktion::abflachen:
      dazu(stummeKommentare(*b, {}, {}));
      co_return co_await b->speichernAbgeflacht({.hinweis = dazu});
    case StapelAktion::bereinigen:
      co_await b->bereinigen({});
      dazu(vorgabenHinweis(b->eintraege()));
      break;
    case StapelAktion::pdfa: {
      PdfAErgebnis archiv = co_await b->speichernAlsPdfA();
      *hinweis = verbunden(archiv.hinweise, " ");
      // A member of a local is not moved implicitly on return, hence the std::move.
      co_return std::move(archiv.pdf);
    }
    case StapelAktion::normalisierenA4:
      co_await b->seitenNormalisieren(A4.punkte().first, A4.punkte().second);
      break;
    case StapelAktion::word:
      co_return mitHinweis(co_await pdfAlsWord(co_await fuerTextExport(b, hinweis), basis), hinweis);
    case StapelAktion::excel: {
      // The same copy serves the check for scanned pages and the conversion, so both judge the
      // same content.
      const Bytes kopie = co_await fuerTextExport(b, hinweis);
      dazu(co_await gescanntesHinweis(kopie));
      std::string zweifel;
      Bytes mappe = co_await pdfAlsExcel(kopie, {}, &zweifel);
      dazu(zweifel);
      co_return mappe;
    }
    case StapelAktion::powerpoint:
      co_return mitHinweis(co_await pdfAlsPowerPoint(co_await b->gezeigt(), basis), hinweis);
    case StapelAktion::wasserzeichen:
      b->zusatzSetzen({.text = text, .lage = ZusatzLage::mitte, .groesse = 72, .farbe = 0x40D32F2F, .winkel = 45});
      break;
    case StapelAktion::seitenzahlen:
      // tr() gets no values here: {seite} and {seiten} stay in the text as placeholders and are
      // filled in per page, as "Seite 1 von 1" on a single page.
      b->zusatzSetzen({.text = tr("Seite {seite} von {seiten}"), .lage = ZusatzLage::untenMitte});
      break;
  }
  Bytes pdf = co_await b->speichern(dazu);
  if (b->keinArchivMehr()) dazu(tr("Die Datei ist kein PDF/A mehr"));
  co_return pdf;
}

Aufgabe<Bytes> umgewandelt(Bytes daten, std::string name, StapelAktion aktion, std::string text, std::string* hinweis) {
  // The password callback answers with nothing, so a batch never stops to ask. A file that needs a
  // password ends in the PdfPasswordException branch of stapelAusfuehren().
  const Dokument b = co_await PdfBearbeitung::oeffnen(
      daten, name, {}, []() -> Aufgabe<std::optional<std::string>> { co_return std::nullopt; });
  rechtePruefen(b->rechte(), aktion);
  const bool offen = !fremdeVormerkungen(b->eintraege()).empty();  // below them all can still be read
  Bytes neu = co_await ergebnis(b, aktion, ohnePdf(name), std::move(text), hinweis);
  const bool pdf = artVon(aktion).endung == "pdf";
  if (pdf) {
    anfuegen(hinweis, co_await verdecktesHinweis(b));
    anfuegen(hinweis, co_await abgeschnittenesHinweis(b));
    // Flattening and PDF/A have already reported on their own in ergebnis().
    if (aktion != StapelAktion::abflachen && aktion != StapelAktion::pdfa) {
      anfuegen(hinweis, ebenenHinweis(b->ebenen()));
      if (const int anzahl = stummeZahl(*b))
        anfuegen(hinweis, tr("Texte in {0} Kommentar(en) sind dabei", {std::to_string(anzahl)}));
    }
  }
  // `offen` was determined before the action ran, and this stands outside the PDF branch so that
  // Office exports carry the remark too.
  if (offen) anfuegen(hinweis, tr("Schwärzungen vorgemerkt"));
  // Nobody takes other formats for the signed file, and of an archived copy it has been said.
  if (pdf && aktion != StapelAktion::pdfa) anfuegen(hinweis, co_await verloreneSignaturen({daten}));
  co_return neu;
}

}  // namespace

// Built once on first use; the reference stays valid until the program ends.
const std::vector<StapelAktion>& stapelAktionen() {
  static const std::vector<StapelAktion> alle = [] {
    std::vector<StapelAktion> aus;
    for (const Art& a : ARTEN) aus.push_back(a.aktion);
    return aus;
  }();
  return alle;
}

std::string stapelSchluessel(StapelAktion aktion) { return std::string(artVon(aktion).schluessel); }
std::string stapelName(StapelAktion aktion) { return tr(artVon(aktion).name); }

// A name without a PDF ending is kept whole. Equal input names give equal output names, so telling
// them apart is left to `abgeben`.
std::string stapelDateiname(StapelAktion aktion, const std::string& name) {
  const Art& art = artVon(aktion);
  return ohnePdf(name) + std::string(art.zusatz) + "." + std::string(art.endung);
}

// Both parameters are taken by value because the coroutine still uses them after it has been
// suspended.
Aufgabe<std::vector<StapelErgebnis>> stapelAusfuehren(std::vector<StapelDatei> dateien, StapelAuftrag a) {
  std::vector<StapelErgebnis> aus;
  for (const StapelDatei& datei : dateien) {
    // Each pass adds exactly one result, failed or not, so the size plus one is the number of the
    // current file. This call is outside the try block: an exception from it ends the whole run.
    if (a.fortschritt) a.fortschritt(int(aus.size()) + 1, int(dateien.size()), datei.name);
    StapelErgebnis hier{datei.name};
    try {
      Bytes neu = co_await umgewandelt(co_await datei.lesen(), datei.name, a.aktion, a.text, &hier.hinweis);
      // Handing over is inside the try block, so a file that cannot be stored is reported as
      // failed and the next one still gets its turn. `abgeben` must be set, whereas `fortschritt`
      // may be empty.
      co_await a.abgeben(std::move(neu), stapelDateiname(a.aktion, datei.name));
    } catch (const PdfPasswordException&) {
      hier.fehler = tr("Kennwort nötig");
    } catch (...) {
      hier.fehler = fehlerText();
    }
    aus.push_back(std::move(hier));
  }
  co_return aus;
}

}  // namespace ostrel
