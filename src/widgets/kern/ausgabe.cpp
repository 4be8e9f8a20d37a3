/*
 * Settles what has to be asked before a document is saved, exported, sent or printed, or takes in
 * protected pages. The questions are coroutines that yield true to go on and false to stop, and
 * darfAusgeben strings the main ones together: hold typed input, settle redactions, then
 * signatures. Redacting leads on to a search for the same text elsewhere in the file. As the
 * editor may close while a question is open, gezeigt is asked again after waiting. The rest words
 * warnings and reports about copies.
 */
#include "widgets/kern/ausgabe.h"

#include <algorithm>
#include <array>
#include <set>

#include "data/dokument/schwaerz_umfeld.h"
#include "data/dokument/verdecktes.h"
#include "data/dokument/verlorene_signaturen.h"
#include "grund/text.h"
#include "l10n/lesbar.h"
#include "l10n/sprache.h"
#include "oberflaeche/tastatur.h"
#include "ui/rueckfragen.h"
#include "widgets/kern/geschwaerztes.h"

namespace ostrel {

Aufgabe<> eingabenUebernehmen(EditorPtr e) {
  // Takes a copy of the list, since the editor's own may change while a part is awaited.
  const auto teile = e->teile();
  for (const auto& t : teile) co_await t->eingabeUebernehmen();
}

Aufgabe<> eingabenFesthalten(EditorPtr e) {
  const auto teile = e->teile();
  // A reference, so that the assignment at the end reaches the shared flag itself.
  bool& geaendert = Tastatur::instanz().seitTippenGeaendert;
  const bool vorher = geaendert;
  for (const auto& t : teile) co_await t->eingabeFesthalten();
  geaendert = vorher;  // undo goes on in the text that is being typed
}

Aufgabe<bool> darfAusgeben(EditorPtr e, Ausgabeart art) {
  // Comes first so that the checks below also see text still being typed. Signatures are asked
  // about here only when sending; for other kinds the caller has to use signaturenKlaeren itself.
  co_await eingabenFesthalten(e);
  if (!e->gezeigt() || !co_await schwaerzungenKlaeren(e, art)) co_return false;
  if (art == Ausgabeart::senden && !co_await signaturenKlaeren(e, art)) co_return false;
  co_return e->gezeigt();
}

Aufgabe<bool> signaturenKlaeren(EditorPtr e, Ausgabeart art) {
  const std::vector<std::string> namen = e->bearbeitung->gebrocheneSignaturen();
  if (namen.empty()) co_return true;
  const std::string wahl = co_await e->entscheiden(
      {.titel = tr("Signatur wird ungültig"),
       .text = tr("Mit diesen Änderungen ist die Datei nicht mehr gültig signiert von: {0}", {verbunden(namen, ", ")}),
       .antworten = {{"signatur_trotzdem", art == Ausgabeart::senden ? tr("Trotzdem senden") : tr("Trotzdem speichern"),
                      KnopfStil::gefahr}}});
  // An empty answer means that the question was dismissed, which counts as no.
  co_return !wahl.empty();
}

Aufgabe<bool> darfHerein(EditorPtr e, std::string datei) {
  // Takes for granted that the incoming file is protected and looks only at the receiving
  // document: if that has protection too, there is nothing to ask.
  if (e->bearbeitung->schutz()) co_return true;
  co_return co_await e->bestaetigen(tr("{0} ist kennwortgeschützt, dieses Dokument nicht: Wer es bekommt, kann die "
                                       "eingefügten Seiten ohne Kennwort lesen.",
                                       {datei}),
                                    tr("Geschützte Seiten einfügen?"), tr("Trotzdem einfügen"));
}

Aufgabe<bool> darfExportieren(EditorPtr e, bool mitBildern, bool fragtNachSchutz) {
  const PdfRechte& rechte = e->bearbeitung->rechte();
  // Images need both rights, text only the one to copy: without the right to print, a text export
  // still goes on while one with images is refused.
  if (mitBildern && (!rechte.drucken || !rechte.kopieren)) {
    e->meldung(tr("Die Berechtigungen dieses PDFs erlauben keinen Bild-Export"));
    co_return false;
  }
  if (!rechte.kopieren) {
    e->meldung(tr("Die Berechtigungen dieses PDFs erlauben kein Kopieren"));
    co_return false;
  }
  if (fragtNachSchutz && !co_await e->ohneSchutzErlaubt()) co_return false;
  // Stands last because it may redact the document, which should not happen for an export that is
  // refused anyway. Whether the editor is busy is asked after the dialogs, not before.
  co_return co_await darfAusgeben(e, Ausgabeart::exportieren) && !e->beschaeftigt();
}

std::string mitKommentaren(int anzahl) {
  // Made to be appended to a sentence without a full stop, hence the leading one; for 0 it adds
  // nothing.
  return anzahl ? ". " + tr("Texte in {0} Kommentar(en) sind dabei", {std::to_string(anzahl)}) : "";
}

int vorgemerkteSchwaerzungen(const EditorKontext& e) {
  size_t anzahl = 0;
  // Not a recursion: this overload takes the entries and returns the marked areas by page. Two
  // pages with 2 and 3 areas give 5.
  for (const auto& [seite, hier] : vorgemerkteSchwaerzungen(e.bearbeitung->eintraege())) anzahl += hier.size();
  return int(anzahl);
}

// Warns after the fact; the copy itself is not held back. A character counts as marked when the
// middle of its rectangle lies in a marked area, so one that is merely grazed at the edge does
// not. Blanks and control characters are skipped, and the first hit settles the page, also for
// further ranges on it.
void vorgemerktesKopiert(EditorKontext& e, const std::vector<PdfPageTextRange>& kopiert) {
  std::set<int> seiten;
  for (const PdfPageTextRange& k : kopiert) {
    const int seite = k.pageText->pageNumber - 1;
    if (seite < 0 || seite >= e.bearbeitung->seitenzahl()) continue;
    const std::vector<PdfRechteck> flaechen = schwaerzFlaechen(*e.eintrag(seite));
    for (int i = k.start; i < k.end && !seiten.contains(seite); ++i)
      if (const PdfPunkt mitte = k.pageText->charRects[size_t(i)].mitte();
          k.pageText->fullText[size_t(i)] > u' ' &&
          std::ranges::any_of(flaechen, [&](const PdfRechteck& r) { return r.enthaelt(mitte); }))
        seiten.insert(seite);
  }
  if (!seiten.empty())
    e.meldung(tr("Der kopierte Text enthält, was zum Schwärzen vorgemerkt ist: Seite {0}", {seitenNummern(seiten)}),
              {.fehler = true});
}

namespace {

// Bookmarks, properties and comments go out with the file: they may tell what was just redacted. `zweifel`: that its
// pages still do, which comes too late once it was sent.
Aufgabe<bool> resteKlaeren(EditorPtr e, Ausgabeart art, std::vector<std::string> geschwaerzt, std::string zweifel) {
  if (art != Ausgabeart::senden) zweifel.clear();
  // On paper neither bookmarks nor properties go along, so printing searches no places.
  const std::vector<std::string> orte =
      art == Ausgabeart::drucken ? std::vector<std::string>() : co_await orteMit(e, std::move(geschwaerzt));
  if (orte.empty() && zweifel.empty()) co_return true;
  // Kept before the places are added to the text below, as the next round finds its own.
  const std::string aufDenSeiten = zweifel;  // cleaning up leaves that
  const std::string trotzdem = art == Ausgabeart::speichern ? tr("Trotzdem speichern")
                               : art == Ausgabeart::senden  ? tr("Trotzdem senden")
                                                            : tr("Trotzdem ausgeben");
  std::vector<Antwortknopf> antworten{{"reste_trotzdem", trotzdem}};
  if (!orte.empty()) {
    antworten.push_back({"reste_bereinigen", tr("Dokument bereinigen …"), KnopfStil::gefuellt});
    zweifel += (zweifel.empty() ? "" : "\n") + tr("Geschwärzter Text steht noch in: {0}", {verbunden(orte, ", ")});
  }
  // Cleaning up is offered only if places were found, and leads back here for another look with
  // the doubt about the pages carried along. Each round waits for an answer, and dismissing it
  // stops the output.
  const std::string wahl = co_await e->entscheiden(
      {.titel = tr("Noch nicht überall entfernt"), .text = std::move(zweifel), .antworten = std::move(antworten)});
  // Goes on then: who wanted a copy would next save over the original.
  if (wahl == "reste_bereinigen" && e->gezeigt() && bereinigenLassen)
    co_return co_await bereinigenLassen(e) && e->gezeigt() &&
        co_await resteKlaeren(e, art, std::vector<std::string>(), aufDenSeiten);
  co_return wahl == "reste_trotzdem";
}

// Other programs' marks look like redactions, and whoever gets the file can read what lies below them. Copies in
// another form lack them, and not every printer draws them.
Aufgabe<bool> alleMarkenKlaeren(EditorPtr e, int anzahl, std::string ohne) {
  const std::string wahl = co_await e->entscheiden(
      {.titel = tr("Schwärzungen vorgemerkt"),
       .text = tr("{0} Bereich(e) sind zum Schwärzen vorgemerkt. Jetzt endgültig schwärzen? Der Inhalt "
                  "darunter wird dabei entfernt.",
                  {std::to_string(anzahl)}),
       .antworten = {{"ohne_schwaerzen", std::move(ohne)},
                     {"marken_anwenden", tr("Schwärzungen anwenden"), KnopfStil::gefuellt}}});
  // Applying the marks starts a command and still returns false: this output ends here and has to
  // be asked for again.
  if (wahl == "marken_anwenden" && e->gezeigt()) e->befehlen("schwaerzen");
  co_return wahl == "ohne_schwaerzen";
}

}  // namespace

// Foreign marks are handled first and, except when saving, take over the whole question. With only
// own marks the user can go on without redacting, or redact now, after which the leftovers are
// looked for.
Aufgabe<bool> schwaerzungenKlaeren(EditorPtr e, Ausgabeart art) {
  struct Worte {
    std::string_view ohne, mit;
  };
  // The order has to match the values of Ausgabeart, which serve as the index; at() throws for a
  // value beyond the table. The texts are translated when used, by tr.
  constexpr std::array<Worte, 4> worte{
      {{trSpaeter("Ohne Schwärzen speichern"), trSpaeter("Schwärzen und speichern")},
       {trSpaeter("Ohne Schwärzen exportieren"), trSpaeter("Schwärzen und exportieren")},
       {trSpaeter("Ohne Schwärzen senden"), trSpaeter("Schwärzen und senden")},
       {trSpaeter("Ohne Schwärzen drucken"), trSpaeter("Schwärzen und drucken")}}};
  const Worte& w = worte.at(size_t(art));
  const int anzahl = vorgemerkteSchwaerzungen(*e);
  size_t fremde = 0;
  for (const auto& [seite, hier] : fremdeVormerkungen(e->bearbeitung->eintraege())) fremde += hier.size();
  // Own and foreign marks are counted together: 2 and 3 are announced as 5.
  if (art != Ausgabeart::speichern && fremde) co_return co_await alleMarkenKlaeren(e, anzahl + int(fremde), tr(w.ohne));
  if (!anzahl) co_return true;
  const std::string mit = mitgehendesHinweis(*e);
  const std::string wahl = co_await e->entscheiden(
      {.titel = tr("Schwärzungen vorgemerkt"),
       .text = tr("{0} Bereich(e) sind zum Schwärzen vorgemerkt. Jetzt endgültig schwärzen? Der Inhalt "
                  "darunter wird dabei entfernt.",
                  {std::to_string(anzahl)}) +
               (mit.empty() ? "" : "\n\n" + mit),
       .antworten = {{"ohne_schwaerzen", tr(w.ohne)}, {"schwaerzen_speichern", tr(w.mit), KnopfStil::gefuellt}}});
  // Going on without redacting gives true, a dismissed question false.
  if (wahl != "schwaerzen_speichern") co_return !wahl.empty();
  std::vector<std::string> texte;
  std::string zweifel;
  const bool gut = co_await e->aendernMit([&]() -> Aufgabe<> {
    // The texts have to be read before the redaction removes them; they are what the leftovers are
    // searched for afterwards.
    texte = co_await vorgemerkteTexte(e);
    const auto seiten = co_await e->bearbeitung->schwaerzenAnwenden(false, "schwarz", 0xFF000000, "");
    zweifel = co_await schwaerzungMelden(e, anzahl, seiten, texte);
    e->geschwaerzt = texte;
  });
  // If the change failed or the editor has closed, the output stops without searching for
  // leftovers.
  co_return gut && e->gezeigt() && co_await resteKlaeren(e, art, std::move(texte), std::move(zweifel));
}

Aufgabe<> flacheKopieMelden(EditorPtr e, std::string pfad, Sichtwahl sicht, std::optional<std::set<int>> seiten,
                            std::vector<std::string> hinweise) {
  // The first sentence reports success, and each further one is a warning: more than one sentence
  // turns the message into an error. Passed hints are taken as they come, the ones found here only
  // if not empty.
  std::vector<std::string> saetze{tr("Gespeichert: {0}", {pfad})};
  std::ranges::move(hinweise, std::back_inserter(saetze));
  if (std::string stumme = stummeKommentare(*e->bearbeitung, sicht, seiten); !stumme.empty())
    saetze.push_back(std::move(stumme));
  for (std::string& satz :
       std::vector{co_await verloreneSignaturen(*e->bearbeitung), co_await verdecktesHinweis(e->bearbeitung),
                   co_await ueberschriebenesHinweis(e, e->bearbeitung->eintraege())})
    if (!satz.empty()) saetze.push_back(std::move(satz));
  e->meldung(verbunden(saetze, "\n"), {.fehler = saetze.size() > 1});
}

}  // namespace ostrel
