/*
 * Offers the commands for password protection, comparison with another PDF and the accessibility
 * check, and carries them out on the open document. Questions are asked in dialogs, long work runs
 * inside ausfuehren, and changes go through aendern. After waiting, the commands look at gezeigt
 * before they go on, since the editor may have been closed meanwhile. The accessibility check
 * gathers its findings with befunde, shows them, and passes the same list to beheben when the user
 * wants them mended.
 */
#include "widgets/schutz/pruef_befehle.h"

#include <algorithm>
#include <set>

#include "app/arbeitsbereich.h"
#include "app/datei_dialoge.h"
#include "data/export/pdf_vergleich.h"
#include "data/pdf_roh/datei/pdf_datei.h"
#include "grund/abbild.h"
#include "grund/datei.h"
#include "grund/text.h"
#include "l10n/lesbar.h"
#include "l10n/sprache.h"
#include "ui/eingabe_fragen.h"
#include "ui/rueckfragen.h"
#include "widgets/anmerkungsebene/sicht.h"
#include "widgets/ausgabe/speicher_befehle.h"
#include "widgets/kern/anzeige_dokument.h"
#include "widgets/schutz/barriere_dialog.h"
#include "widgets/schutz/kennwort_dialog.h"

namespace ostrel {
namespace {

// What the comparison found, in words. `hier` is the open document.
std::string ergebnisText(const PdfVergleich& v, const std::string& hier, const std::string& anderes) {
  std::vector<std::string> saetze;
  // A set, because a page can have several differences but is to be named once and in order. The
  // comparison counts pages from 1, the set from 0.
  std::set<int> seiten;
  for (const SeitenUnterschied& u : v.unterschiede)
    if (u.sichtbar()) seiten.insert(u.seite - 1);
  if (!seiten.empty())
    saetze.push_back(
        tr("Unterschiede auf Seite {0} (rot = nur hier, blau = nur in {1})", {seitenNummern(seiten), anderes}));
  // With equal page counts one sentence is enough. With 3 and 4 pages and no visible difference,
  // the text says that the first 3 pages are alike and then how many pages each document has.
  if (v.seitenAlt == v.seitenNeu) return saetze.empty() ? tr("Keine sichtbaren Unterschiede gefunden") : saetze[0];
  // Which page is new nobody knows: all behind it have moved on.
  if (saetze.empty())
    saetze.push_back(tr("Auf den ersten {0} Seiten keine sichtbaren Unterschiede",
                        {std::to_string(std::min(v.seitenAlt, v.seitenNeu))}));
  saetze.push_back(tr("{0} hat {1}, {2} hat {3}: Verglichen wurden die Seiten mit derselben Nummer",
                      {hier, tr("{0} Seite(n)", {std::to_string(v.seitenAlt)}), anderes,
                       tr("{0} Seite(n)", {std::to_string(v.seitenNeu)})}));
  return verbunden(saetze, ". ");
}

// A page whose text cannot be had, or is nothing but white space, counts as one without text, as a
// scanned page does.
Aufgabe<bool> hatText(PdfPagePtr seite) {
  const auto text = co_await seite->loadText(BackgroundWorkerPriority::low);
  co_return text && !getrimmt(zuUtf8(text->fullText)).empty();
}

}  // namespace

std::vector<Befehl> PruefBefehle::befehle() {
  return {{.id = "kennwort",
           .symbol = "schloss",
           .titel = trSpaeter("Kennwortschutz …"),
           .aktion = [this] { return kennwort(); },
           .hinweis = [this] { return e->bearbeitung->schutz() ? tr("an (AES-256)") : tr("aus"); }},
          {.id = "vergleichen",
           .symbol = "vergleichen",
           .titel = trSpaeter("Mit anderem PDF vergleichen …"),
           .aktion = [this] { return vergleichen(); }},
          {.id = "barriere", .symbol = "barriere", .titel = trSpaeter("Barrierefreiheit prüfen …"), .aktion = [this] {
             return barrierefreiheit();
           }}};
}

// ---------------------------------------------------------------- password

Aufgabe<> PruefBefehle::kennwort() {
  const auto b = e->bearbeitung;
  // A wrong password leaves the rights limited, so the loop asks again, now with attempt 2 and the
  // remark that the last one was wrong. A document without limits skips the loop. Cancelling ends
  // the whole command, for who may not lift the limits may not change the protection either.
  for (int versuch = 1; b->rechte() != PdfRechte(); ++versuch) {
    const auto eingabe = co_await berechtigungsKennwortErfragen(b->name, versuch);
    if (!eingabe || !e->gezeigt()) co_return;
    e->neu([&] { b->freischalten(*eingabe); });
  }
  const auto wahl = co_await kennwortDialog(b->schutz());
  // Nothing chosen covers both a cancel and an unchanged confirmation, so neither makes a step for
  // undo or a message.
  if (!wahl || !e->gezeigt()) co_return;
  e->aendern([&] { b->schutzSetzen(wahl->schutz); });
  const std::string text = wahl->schutz ? tr("Kennwortschutz wird beim Speichern gesetzt (AES-256)")
                                        : tr("Kennwortschutz wird beim Speichern entfernt");
  // Asked after the change, so the answer takes the new protection into account.
  const bool bricht = !b->gebrocheneSignaturen().empty();
  e->meldung(bricht ? text + ". " + tr("Signatur wird ungültig") : text);
}

// ---------------------------------------------------------------- comparison

Aufgabe<> PruefBefehle::vergleichen() {
  const auto b = e->bearbeitung;
  // The result shows this document's pages in a new file, which amounts to copying them.
  if (!b->rechte().kopieren) co_return e->meldung(tr("Die Berechtigungen dieses PDFs erlauben keinen Vergleich"));
  const auto anderes = co_await gewaehlt(pdfWaehlen());
  if (!anderes || !co_await e->ohneSchutzErlaubt() || !co_await darfAusgeben(e, Ausgabeart::exportieren)) co_return;
  const std::string basis = e->basisName(), name = tr("Vergleich {0}.pdf", {basis});
  // Counts the attempts for the other file's password. It is shared because the callback captures
  // by value and would otherwise count in its own copy; the first question gets 1.
  const auto versuch = std::make_shared<int>(0);
  PdfVergleich v;
  std::shared_ptr<PdfBearbeitung> neu;
  // The work captures these locals by reference, which holds because it is awaited right here.
  const bool gut = co_await e->ausfuehren(
      [&]() -> Aufgabe<> {
        // One view for both sides: what is hidden in the window is left out of the other file too,
        // and does not show up as a difference.
        const Sichtwahl sicht = sichtwahl(*e);
        Bytes pdf = co_await b->gezeigt(sicht);
        try {
          // Opened like any document: also when it has to be mended, and with its fields as the window shows them.
          const bool eigene =  // asked of its tab it would show no change
              b->pfad && anderes->pfad && selbeDatei(*anderes->pfad, *b->pfad);
          const auto zweites = co_await PdfBearbeitung::oeffnen(
              eigene ? co_await DateiAbbild::lesen(*b->pfad) : anderes->daten, anderes->name, {},
              [=, n = anderes->name] { return passwortErfragen(n, ++*versuch); });
          // The bytes are taken before the second document is disposed of; the comparison needs
          // nothing else from it.
          Bytes daneben = co_await zweites->gezeigt({.zeigt = sicht.zeigt, .ohneKommentare = sicht.ohneKommentare});
          co_await zweites->dispose();
          v = co_await pdfsVergleichen({.pdf = std::move(pdf), .name = basis},
                                       {.pdf = std::move(daneben), .name = anderes->name},
                                       e->schritte(trSpaeter("Vergleiche Seite {0} von {1} …")));
        } catch (const PdfPasswordException&) {  // nobody knew it
          // Leaves neu empty. The work itself still counts as done, so the check for neu further
          // down is what ends the command quietly.
          co_return;
        }
        neu = co_await PdfBearbeitung::oeffnen(v.pdf, name);
        neu->alsGespeichertMerken({});  // it has no file yet
      },
      true);
  if (!gut || !neu || !e->gezeigt()) co_return;
  e->meldung(ergebnisText(v, b->name, anderes->name));
  Arbeitsbereich::instanz().hinzufuegen({v.pdf, std::move(neu)});
}

// ---------------------------------------------------------------- accessibility

Aufgabe<std::vector<PruefBefund>> PruefBefehle::befunde() {
  const auto b = e->bearbeitung;
  const std::vector<PdfPagePtr> gezeigte = co_await e->anzeige->fertigeSeiten();
  PruefSeiten seiten{.anzahl = int(gezeigte.size())};
  for (int i = 0; i < seiten.anzahl; ++i)
    if (!co_await hatText(gezeigte[size_t(i)])) seiten.ohneText.push_back(i);
  const auto titel = b->metadaten.find("Title");
  // True while a change to the reading aids has not been saved yet. Only then can a passed check
  // owe its result to the coming save.
  const bool wartet = b->ungespeichert() && b->staende().lesehilfe > 0;
  // What the next save would write, plain: then every kind of file is read the same way.
  const Bytes pdf = co_await b->unverschluesselt();
  auto aus = co_await imHintergrund([=, t = titel == b->metadaten.end() ? "" : titel->second] {
    return barrierefreiheitPruefen(PdfDatei(pdf), seiten, t);
  });
  for (PruefBefund& f : aus)
    if (wartet && f.stand == PruefStand::ok &&
        ((f.id == "titelanzeige" && b->lesehilfe().titelAnzeigen) || (f.id == "felder" && b->felderBeschriften())))
      f.hinweis = tr("Wird beim Speichern eingetragen");
  co_return aus;
}

// The report gets a copy of the findings, and beheben works on the same ones; the document is not
// checked a second time in between.
Aufgabe<> PruefBefehle::barrierefreiheit() {
  std::vector<PruefBefund> gefunden;
  const bool gut = co_await e->ausfuehren([&]() -> Aufgabe<> { gefunden = co_await befunde(); }, true);
  if (!gut || !e->gezeigt()) co_return;
  if (co_await barriereBerichtZeigen(gefunden) && e->gezeigt()) co_await beheben(gefunden);
}

// All questions come before the first change. Cancelling the language therefore also drops a title
// that was already typed, and everything together is one step for undo.
Aufgabe<> PruefBefehle::beheben(std::vector<PruefBefund> befunde) {
  const auto b = e->bearbeitung;
  if (!e->darfAendern()) co_return;
  const auto behebbar = [&](std::string_view id) {
    return std::ranges::any_of(befunde, [&](const PruefBefund& f) { return f.id == id && f.behebbar; });
  };
  std::optional<std::string> titel, sprache;
  if (behebbar("titel")) {
    titel = co_await textErfragen(tr("Dokumenttitel"), e->basisName(), false);
    if (!titel || !e->gezeigt()) co_return;
  }
  if (behebbar("sprache")) {  // nobody but its author knows it
    sprache = co_await textErfragen(tr("Dokumentsprache"), spracheVorschlag(), false);
    if (!sprache || !e->gezeigt()) co_return;
    // The assignment inside the condition is meant: the entry is replaced by its normal form, and
    // an unknown language gives nullopt and ends here with nothing changed. An empty entry is let
    // through and leaves the language out.
    if (!getrimmt(*sprache).empty() && !(sprache = sprachkennung(*sprache)))
      co_return e->meldung(tr("Unbekannte Sprache. Gemeint ist ein Kürzel wie de-DE"));
  }
  // Compared afterwards, since emptied answers can leave nothing to do; then no success is
  // reported.
  const auto vorher = b->speicherstand();
  e->aendern([&] {
    if (titel && !getrimmt(*titel).empty()) b->metadaten["Title"] = getrimmt(*titel);
    b->lesehilfeSetzen(sprache && !getrimmt(*sprache).empty() ? sprache : std::nullopt,
                       behebbar("titelanzeige") ? std::optional(true) : std::nullopt);
    if (behebbar("felder")) b->felderBeschriftenAn();
  });
  if (!(b->speicherstand() == vorher)) e->meldung(tr("Behoben, wird beim nächsten Speichern eingetragen"));
}

}  // namespace ostrel
