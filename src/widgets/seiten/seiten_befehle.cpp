/*
 * Carries out what a user does with whole pages of a PDF: deleting, turning, reordering,
 * splitting, labelling, inserting, replacing, extracting, and cutting or copying them between
 * documents. Menu commands and gestures work out the pages meant, as zero-based indices, and pass
 * them to a method that checks the rights, may ask in a dialog, and then changes the document
 * through the editor context `e`. Since the document can change while a question is open, a method
 * either follows its pages through GemerkteSeiten or compares the page state before and after. Cut
 * and copied pages lie in one clipboard shared by the documents of the process, which also tracks
 * where cut pages still exist.
 */
#include "widgets/seiten/seiten_befehle.h"

#include <algorithm>
#include <cmath>

#include "app/arbeitsbereich.h"
#include "data/dokument/verdecktes.h"
#include "data/dokument/verlorene_signaturen.h"
#include "data/plattform/protokoll.h"
#include "engine/seiteneinheit.h"
#include "grund/text.h"
#include "l10n/lesbar.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"
#include "ui/eingabe_fragen.h"
#include "ui/rueckfragen.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/anmerkungsebene/sicht.h"
#include "widgets/formular/feld_entwurf.h"
#include "widgets/kern/ausgabe.h"
#include "widgets/seiten/seiten_bild.h"
#include "widgets/seiten/seiten_wahl.h"

namespace ostrel {
namespace {

std::string zahl(size_t n) { return std::to_string(n); }
// Makes a sentence ready to be appended to a message: "X" becomes ". X", and an empty one stays
// empty, so callers need no check and no stray full stop appears.
std::string danach(const std::string& satz) { return satz.empty() ? "" : ". " + satz; }

// A document in which cut pages stand, or stood: its file may have them.
struct Heim {
  // Weak, so that the clipboard does not keep a closed document alive.
  std::weak_ptr<PdfBearbeitung> dokument{};
  std::set<int64_t> seiten{};  // their `kennung` there

  // One of the pages is enough for a yes. A null state has none.
  bool hatSie(const SeitenStand& stand) const {
    return stand && std::ranges::any_of(*stand, [&](const auto& e) { return seiten.contains(e->kennung); });
  }
};

// What was copied last, for all documents of this process.
struct SeitenAblage {
  Bytes daten{};          // as a PDF file, for other documents
  Bytes hier{};           // the same for this one, where totals go on counting the fields of other pages
  std::string hinweis{};  // what others lack
  // 0 means that the clipboard is empty; ablageLeer() looks at nothing else.
  int anzahl = 0;
  // Belongs to `dokument` and is of no use elsewhere. It is emptied when that document closes, and
  // pasting then goes by `daten`.
  SeitenAusschnitt ausschnitt{};  // for the same document
  std::weak_ptr<PdfBearbeitung> dokument{};
  // The keys count from the first page of the clipboard, not of the document; einsetzen() adds the
  // place of insertion.
  std::map<int, std::vector<AnmerkungPtr>> schwaerzungen{};  // are not in `daten`
  std::vector<Heim> heime{};                                 // of cut pages, as long as no file has them for good
  std::string geschuetzt{};                                  // the file that they come from, if one needs a password
};
// Replaced as a whole at the end of a successful inAblage(), so a copy that fails leaves the
// former content in place.
SeitenAblage ablage;

// Indices shift as soon as pages come or go, so cut pages are remembered by `kennung` instead.
std::set<int64_t> kennungen(const EditorKontext& e, const SeitenWahl& seiten) {
  std::set<int64_t> aus;
  for (const int i : seiten) aus.insert(e.eintrag(i)->kennung);
  return aus;
}

// Shows a document that is made first, in a tab of its own.
Aufgabe<bool> neuesDokument(EditorPtr e, std::function<Aufgabe<Bytes>()> schreiben, std::string name) {
  // Filled inside the step below and moved into the tab after it has ended well.
  std::optional<GeladenesDokument> neu;
  const bool gut = co_await e->ausfuehren(
      [&]() -> Aufgabe<> {
        // Lives as long as this step, so the progress display goes away with it, also when writing
        // or opening throws.
        const FortschrittsDialog anzeige({.text = tr("Erstelle neues Dokument …")});
        const Bytes pdf = co_await schreiben();
        neu = GeladenesDokument{pdf, co_await PdfBearbeitung::oeffnen(pdf, name)};
        neu->bearbeitung->alsGespeichertMerken({});  // it has no file yet
      },
      true);
  // If the editor is gone by now, the finished document is dropped and no tab opens.
  if (!gut || !e->gezeigt()) co_return false;
  // Not awaited: the result says that the document was made, not that its tab is already up.
  starten(Arbeitsbereich::zeigen(std::move(*neu)));
  co_return true;
}

// What was marked for redaction stays marked.
Aufgabe<> einsetzen(PdfBearbeitung& b, const SeitenAblage& da, int position) {
  // The way for pages from another document: they come in as a file of their own, without the
  // marks for redaction, which are added below.
  co_await b.einfuegen(da.daten, tr("Zwischenablage"), position);
  // The inserted file is the last of the sources, so the first entry whose page belongs to it
  // shows where the new pages begin.
  const auto neu = [&](const SeitenEintragPtr& e) { return e->seite->document() == b.quellen().back(); };
  const int erste = int(std::ranges::find_if(b.eintraege(), neu) - b.eintraege().begin());
  std::map<int, std::vector<AnmerkungPtr>> schwaerzungen;
  // From places in the clipboard to places in the document: with the new pages beginning at index
  // 5, the marks of clipboard page 1 go to index 6.
  for (const auto& [seite, hier] : da.schwaerzungen) schwaerzungen[erste + seite] = hier;
  if (!schwaerzungen.empty()) b.anmerkungenHinzufuegen(schwaerzungen);
}

// Asks for the password of a file until it opens, and knows it from then on.
PdfDocument::PasswordProvider kennwortFuer(EditorPtr e, std::string name,
                                           std::shared_ptr<std::optional<std::string>> bekannt) {
  // The counter lives in the provider, so a new provider starts at 1 again, while `bekannt` is
  // shared between them. That is how ersetzen() opens a file twice and asks once.
  return [=, versuch = 0]() mutable -> Aufgabe<std::optional<std::string>> {
    // The values go in as parameters because a coroutine keeps its parameters in its own frame,
    // whereas the captures of a lambda are gone with the lambda.
    return [](EditorPtr e, std::string name, auto bekannt, int nr) -> Aufgabe<std::optional<std::string>> {
      // A known password counts for the first attempt alone. If it does not fit, the second
      // attempt asks the user instead of handing out the same one again.
      if (nr == 1 && *bekannt) co_return *bekannt;
      // Asked once per provider, before the first question for a password. A no ends the attempts
      // with an empty result.
      if (nr == 1 && !co_await darfHerein(e, name)) co_return std::nullopt;
      // Stored before it is known to fit; a wrong one is overwritten by the next attempt.
      co_return * bekannt = co_await passwortErfragen(name, nr);
    }(e, name, bekannt, ++versuch);
  };
}

// Nothing is left of the page outside the box.
Aufgabe<Bytes> zugeschnitten(Bytes pdf, std::string name, PdfRechteck box) {
  const auto b = co_await PdfBearbeitung::oeffnen(std::move(pdf), std::move(name));
  // Page 0 is the one that is cropped, so the PDF handed in should have a single page;
  // alsNeuesDokument() sees to that.
  co_await b->zuschneiden({0}, {{0, box}}, {}, true);
  co_return co_await b->speichern();
}

}  // namespace

// A new version of the print has no fields, or has them itself. By the pages that stand there now.
std::map<int, std::vector<FormFeldPtr>> SeitenBefehle::verloreneFelder(const SeitenListe& alte, int ab,
                                                                       int anzahl) const {
  // Names on the new pages. An old field whose name turns up here is not lost, even if it stands
  // on another page.
  std::set<std::string> neue;
  for (int i = 0; i < anzahl; ++i)
    for (const FormFeldPtr& f : e->eintrag(ab + i)->felder) neue.insert(f->name);
  std::map<int, std::vector<FormFeldPtr>> aus;
  // Old page i goes to new page i, and what is beyond the last new page goes to that last one:
  // with `ab` 4 and two new pages, three old ones give the keys 4, 5 and 5. `anzahl` must be at
  // least 1.
  for (size_t i = 0; i < alte.size(); ++i)
    for (const FormFeldPtr& f : alte[i]->felder)
      if (!neue.contains(f->name)) aus[ab + std::min(int(i), anzahl - 1)].push_back(f);
  return aus;
}

// The undo offered belongs to the latest change at the time of the call, so the change has to be
// made before.
void SeitenBefehle::mitRueckgaengig(std::string text) {
  e->meldung(std::move(text), {.rueckgaengig = e->rueckgaengigFuerLetzten()});
}

// ---------------------------------------------------------------- at once

void SeitenBefehle::loeschen(SeitenWahl seiten) {
  if (seiten.empty() || !e->darfAendern()) return;
  // Also catches a selection of the whole document, which would leave a PDF without pages.
  if (int(seiten.size()) >= e->bearbeitung->seitenzahl()) return e->meldung(tr("Mindestens eine Seite muss bleiben"));
  e->aendern([&] {
    e->bearbeitung->loeschen(seiten);
    // The marked indices would now point at other pages or past the end, so they go in the same
    // step.
    e->ansicht.gewaehlteSeiten.clear();
  });
  mitRueckgaengig(tr("{0} Seite(n) gelöscht", {zahl(seiten.size())}));
}

// Gives no message of its own; bereich() adds one after calling it.
void SeitenBefehle::drehen(SeitenWahl seiten, DrehRichtung richtung) {
  if (seiten.empty() || !e->darfAendern()) return;
  e->aendern([&] { e->bearbeitung->drehen(seiten, richtung); });
}

void SeitenBefehle::umkehren(SeitenWahl seiten) {
  if (!e->darfAendern()) return;
  // One marked page cannot be reversed, so with none or one marked the whole document is meant.
  const bool einige = seiten.size() > 1;
  e->aendern([&] { e->bearbeitung->umkehren(einige ? std::optional(seiten) : std::nullopt); });
  e->meldung(einige ? tr("Reihenfolge der markierten Seiten umgekehrt") : tr("Reihenfolge aller Seiten umgekehrt"));
}

void SeitenBefehle::tauschen(SeitenWahl seiten) {
  if (seiten.size() != 2) return e->meldung(tr("Zum Tauschen genau zwei Seiten markieren"));
  if (!e->darfAendern()) return;
  // The set is sorted, so a is the smaller index. They count from 0 and the message from 1: 2 and
  // 6 are told as pages 3 and 7.
  const int a = *seiten.begin(), b = *seiten.rbegin();
  e->aendern([&] { e->bearbeitung->tauschen(a, b); });
  e->meldung(tr("Seiten {0} und {1} getauscht", {std::to_string(a + 1), std::to_string(b + 1)}));
}

void SeitenBefehle::duplizieren(SeitenWahl seiten) {
  if (seiten.empty() || !e->darfAendern()) return;
  // Looked up before the change, because the copies shift the indices behind them.
  const bool felder = std::ranges::any_of(seiten, [&](int i) { return !e->eintrag(i)->felder.empty(); });
  e->aendern([&] {
    const SeitenWahl kopien = e->bearbeitung->duplizieren(seiten);
    // Among the sorted pages the copies become the selection, ready for the next action; in the
    // other modes the selection is emptied.
    e->seitenWaehlen(e->ansicht.modus == EditorModus::seiten ? kopien : SeitenWahl());
  });
  e->meldung(tr("{0} Seite(n) dupliziert", {zahl(seiten.size())}) +
             (felder ? ". " + tr("Formularfelder hat nur das Original. Kopieren und Einfügen nimmt sie mit.") : ""));
}

// ---------------------------------------------------------------- after a question

Aufgabe<> SeitenBefehle::tauschenMit(int seite) {
  // Two marked pages answer the question already and go before the page that was passed in.
  if (const SeitenWahl paar = e->gewaehlteSeiten(); paar.size() == 2) co_return tauschen(paar);
  if (!e->darfAendern()) co_return;
  // Remembers the page itself while the question is open. Afterwards jetzt() gives its present
  // index, or nothing if it cannot be used any more.
  const GemerkteSeiten eine(e, {seite});
  const auto antwort = co_await zahlErfragen(
      {.titel = tr("Seite {0} austauschen mit", {std::to_string(seite + 1)}),
       .hilfe = tr("Nummer der anderen Seite (1 bis {0})", {std::to_string(e->bearbeitung->seitenzahl())}),
       .min = 1,
       .max = double(e->bearbeitung->seitenzahl()),
       .nachkomma = 0});
  const auto jetzt = antwort ? eine.jetzt() : std::nullopt;
  if (!jetzt) co_return;
  // The answer counts from 1, the indices from 0. The upper end is tested again below because the
  // document may have become shorter since the question was asked.
  const int hier = *jetzt->begin(), andere = int(*antwort) - 1;
  if (andere == hier || andere >= e->bearbeitung->seitenzahl()) co_return e->meldung(tr("Diese Seite gibt es nicht"));
  tauschen({hier, andere});
}

Aufgabe<> SeitenBefehle::bereich(BereichsAktion aktion, int aktuelle) {
  // Marking pages changes nothing in the document, so it needs no right to change it, but it still
  // waits until the editor is free.
  if (e->beschaeftigt() || (aktion != BereichsAktion::auswaehlen && !e->darfAendern())) co_return;
  // Held for two reasons: the dialog reads the page sizes from it whatever happens to the document
  // meanwhile, and afterwards it shows whether the indices still hold.
  const SeitenStand stand = e->bearbeitung->stand();
  // Label with the number behind it if the two differ: the third page labelled "iii" gives "iii
  // (3)", labelled "3" it gives "3". The dialog gets this function if the first page has a label,
  // otherwise an empty one.
  const auto name = [b = e->bearbeitung](int i) {
    const std::string nummer = std::to_string(i + 1), hier = b->beschriftungVon(i).value_or(nummer);
    return hier == nummer ? nummer : hier + " (" + nummer + ")";
  };
  const auto antwort = co_await seitenBereichDialog(
      {.aktion = aktion,
       .aktuelle = aktuelle,
       .groesse = [stand](int i) -> std::pair<double, double> {
         const PdfPage& s = *stand->at(size_t(i))->seite;
         return {s.width(), s.height()};
       },
       .markierte = markierteSeiten(*e),
       .seitenzahl = e->bearbeitung->seitenzahl(),
       .name = e->bearbeitung->beschriftungVon(0) ? name : std::function<std::string(int)>()});
  if (!antwort || !e->gezeigt()) co_return;
  // The answer consists of indices into the old state. They are not translated; another state ends
  // the action.
  if (e->bearbeitung->stand() != stand) co_return e->meldung(tr("Die Seiten wurden währenddessen geändert"));
  const std::string anzahl = zahl(antwort->seiten.size());
  // loeschen() brings its own message with undo, so nothing is added here.
  if (aktion == BereichsAktion::loeschen) co_return loeschen(antwort->seiten);
  if (aktion == BereichsAktion::drehen) {
    drehen(antwort->seiten, antwort->richtung);
    co_return e->meldung(tr("{0} Seite(n) gedreht", {anzahl}));
  }
  // What remains is marking. The mode changes along with it, so that the selection shows among the
  // sorted pages.
  e->neu([&] {
    e->ansicht.modus = EditorModus::seiten;
    e->seitenWaehlen(antwort->seiten);
  });
  e->meldung(tr("{0} Seite(n) markiert", {anzahl}));
}

Aufgabe<> SeitenBefehle::aufteilen(SeitenWahl seiten) {
  if (seiten.empty() || !e->darfAendern()) co_return;
  const GemerkteSeiten gemerkt(e, seiten);
  const auto wie = co_await aufteilenDialog(static_cast<int>(seiten.size()));
  // Cancelled or no longer there: both end without a change. Otherwise these are the present
  // indices of the pages.
  const auto jetzt = wie ? gemerkt.jetzt() : std::nullopt;
  if (!jetzt) co_return;
  const bool gut = co_await e->aendernMit([&]() -> Aufgabe<> {
    co_await e->bearbeitung->seitenAufteilen(
        *jetzt, {.spalten = wie->spalten, .zeilen = wie->zeilen, .inhaltEntfernen = wie->entfernen});
    // One page has become several, so the old indices no longer fit.
    e->ansicht.gewaehlteSeiten.clear();
  });
  // For three pages and two columns by two rows the message tells of 3 pages in 4 parts each.
  if (gut)
    e->meldung(tr("{0} Seite(n) in je {1} Teile aufgeteilt",
                  {zahl(jetzt->size()), std::to_string(wie->spalten * wie->zeilen)}));
}

Aufgabe<> SeitenBefehle::beschriftung(SeitenWahl seiten) {
  if (!e->darfAendern()) co_return;
  const int letzte = e->bearbeitung->seitenzahl() - 1;
  // With nothing marked, the dialog suggests the current page up to the last. Otherwise it
  // suggests the first to the last marked page with the gaps in between: pages 2 and 5 give 2 to
  // 5.
  const int von = seiten.empty() ? e->seitenIndex() : *seiten.begin();
  const SeitenStand stand = e->bearbeitung->stand();
  const auto o = co_await beschriftungDialog({von, seiten.empty() ? letzte : *seiten.rbegin(), letzte + 1});
  if (!o || !e->gezeigt()) co_return;
  if (e->bearbeitung->stand() != stand) co_return e->meldung(tr("Die Seiten wurden währenddessen geändert"));
  e->aendern([&] { e->bearbeitung->beschriftungenSetzen(o->von, o->bis, o->stil, o->praefix, o->erste); });
  // Read after the change, so the message shows the labels as they now are; a page without one is
  // told by its number.
  const auto name = [this](int i) { return e->bearbeitung->beschriftungVon(i).value_or(std::to_string(i + 1)); };
  e->meldung(tr("Seiten {0} bis {1}: {2} … {3}",
                {std::to_string(o->von + 1), std::to_string(o->bis + 1), name(o->von), name(o->bis)}));
}

Aufgabe<> SeitenBefehle::umbenennen(int seite) {
  if (seite < 0 || seite >= e->bearbeitung->seitenzahl() || !e->darfAendern()) co_return;
  const GemerkteSeiten eine(e, {seite});
  const auto antwort = co_await textErfragen(
      tr("Seite umbenennen"), e->bearbeitung->beschriftungVon(seite).value_or(std::to_string(seite + 1)), false);
  // Cancelling and a name of mere blanks both end up empty, and the page keeps its label.
  const std::string name = getrimmt(antwort.value_or(""));
  const auto jetzt = name.empty() ? std::nullopt : eine.jetzt();
  if (!jetzt) co_return;
  const int i = *jetzt->begin();
  // A name is a label range of this single page: no numbering style, and the name as prefix.
  e->aendern([&] { e->bearbeitung->beschriftungenSetzen(i, i, NummernStil::keiner, name); });
  e->meldung(tr("Seite {0} heißt jetzt „{1}“", {std::to_string(i + 1), name}));
}

Aufgabe<> SeitenBefehle::eigenschaften(int seite) {
  const SeitenEintragPtr s = e->eintrag(seite);
  // The page measures in its own units; the factor turns them into points and mmText() turns those
  // into millimetres. With a factor of 1, a width of 595 is about 209.9 mm.
  const auto mm = [&](double laenge) { return mmText(laenge * punkteJeEinheit(s->seite), 1) + " mm"; };
  // Collected before the dialog opens, so it shows the page as it was at that moment.
  const std::vector<std::pair<std::string, std::string>> zeilen{
      {tr("Seite"), std::to_string(seite + 1) + " / " + std::to_string(e->bearbeitung->seitenzahl())},
      {tr("Beschriftung"), e->bearbeitung->beschriftungVon(seite).value_or(std::to_string(seite + 1))},
      {tr("Breite"), mm(s->seite->width())},
      {tr("Höhe"), mm(s->seite->height())},
      {tr("Drehung"), std::to_string(int(s->seite->rotation()) * 90) + "°"},
      {tr("Anmerkungen"), std::to_string(s->kommentare())},
      {tr("Formularfelder"), zahl(s->felder.size())}};
  co_await dialogZeigen<bool>([=](Ausgang<bool> aus) {
    return DialogRahmen(
        {.titel = tr("Seiteneigenschaften"),
         .inhalt =
             Spalte(jedes(zeilen, [](const auto& z) { return Text(z.first + ": " + z.second, {.umbruch = true}); }), 6)
                 .als("seiten_eigenschaften"),
         .knoepfe = {Knopf({.text = tr("Schließen"), .bei = [aus] { aus(true); }, .stil = KnopfStil::gefuellt})
                         .als("schliessen")},
         .breite = 360});
  });
}

void SeitenBefehle::anmerkungenWaehlen(int seite, const std::function<bool(const Anmerkung&)>& test) {
  std::vector<AnmerkungPtr> liste;
  std::ranges::copy_if(e->eintrag(seite)->anmerkungen, std::back_inserter(liste),
                       [&](const AnmerkungPtr& a) { return test(*a); });
  // With nothing found, the tool and the present selection stay as they are.
  if (liste.empty()) return e->meldung(tr("Keine passenden Anmerkungen auf dieser Seite"));
  const auto steuerung = e->gewiss<AnmerkungsTeil>()->steuerung;
  steuerung->modusSetzen(Modus::auswahl);
  steuerung->mehrereAuswaehlen(seite, std::move(liste));
}

// ---------------------------------------------------------------- pages that come in

Aufgabe<> SeitenBefehle::leereSeite(std::optional<int> nach) {
  if (!e->darfAendern()) co_return;
  const bool gut = co_await e->aendernMit([&]() -> Aufgabe<> {
    co_await e->bearbeitung->leereSeitenEinfuegen(nach);
    e->ansicht.gewaehlteSeiten.clear();
  });
  if (gut) e->meldung(tr("Leere Seite eingefügt"));
}

Aufgabe<> SeitenBefehle::ausDatei(std::optional<int> nach) {
  if (!e->darfAendern()) co_return;
  // Without a page to go by, the remembered selection is empty. jetzt() then gives an empty set,
  // which stands for the end of the document and not for a failure.
  const GemerkteSeiten bezug(e, nach ? SeitenWahl{*nach} : SeitenWahl());
  const auto datei = co_await gewaehlt(pdfWaehlen());
  const auto jetzt = datei ? bezug.jetzt() : std::nullopt;
  if (!jetzt) co_return;
  // These three values are taken before the insertion, as the messages below come from comparing
  // them with the state after it.
  const int vorher = e->bearbeitung->seitenzahl();
  const std::vector<AnhangPtr> anhaenge = e->bearbeitung->anhaenge();
  const bool rechnungVorher = e->bearbeitung->rechnungNurAlsAnhang();
  const auto kennwort = std::make_shared<std::optional<std::string>>();
  const bool gut = co_await e->aendernMit([&]() -> Aufgabe<> {
    try {
      // Behind the given page: index 4 puts the new pages at 5. Without one they go behind the
      // last page.
      co_await e->bearbeitung->einfuegen(datei->daten, datei->name, jetzt->empty() ? vorher : *jetzt->begin() + 1,
                                         kennwortFuer(e, datei->name, kennwort));
    } catch (const PdfPasswordException&) {  // nobody knew it
      // Leaves this step without a change. The page count is then the same as before, so the
      // method ends below without a message.
      co_return;
    }
    e->ansicht.gewaehlteSeiten.clear();
  });
  const int neue = e->bearbeitung->seitenzahl() - vorher;
  if (!gut || neue <= 0) co_return;
  std::string text = tr("{0} Seite(n) aus {1} eingefügt", {std::to_string(neue), datei->name});
  std::vector<std::string> mitgekommen;  // nobody sees them
  // Compared by pointer and not by name, so a new attachment is named even if an older one is
  // called the same.
  for (const AnhangPtr& a : e->bearbeitung->anhaenge())
    if (std::ranges::find(anhaenge, a) == anhaenge.end()) mitgekommen.push_back(a->name);
  if (!mitgekommen.empty()) text += ". " + tr("Dateianhänge") + ": " + verbunden(mitgekommen, ", ");
  text += danach(co_await verloreneSignaturen({datei->daten}));
  // The warning belongs to this insertion alone: it appears if the invoice was not a mere
  // attachment before and is one now.
  e->meldung(rechnungVorher || !e->bearbeitung->rechnungNurAlsAnhang()
                 ? text
                 : text + ". " +
                       tr("Die E-Rechnung darin ist nur noch ein Anhang. Für die Buchhaltung die ursprüngliche Datei "
                          "aufheben."));
}

Aufgabe<> SeitenBefehle::ersetzen(SeitenWahl seiten) {
  if (seiten.empty() || !e->darfAendern()) co_return;
  // Taken before the file is chosen, because the indices in `seiten` belong to this state.
  const SeitenStand stand = e->bearbeitung->stand();
  std::optional<DateiInhalt> datei;
  const auto kennwort = std::make_shared<std::optional<std::string>>();
  int quellSeiten = 0;
  try {
    datei = co_await pdfWaehlen();
    if (!datei || !e->gezeigt()) co_return;
    // As it will be read then: also when it has to be mended.
    const auto dokument =
        co_await PdfBearbeitung::oeffnen(datei->daten, datei->name, {}, kennwortFuer(e, datei->name, kennwort));
    // The dialog needs the page count to limit the range, so the file is opened once just for
    // that. The replacement below reads the bytes again.
    quellSeiten = dokument->seitenzahl();
    co_await dokument->dispose();
  } catch (const PdfPasswordException&) {  // nobody knew it
    co_return;
  } catch (const std::exception&) {
    // Choosing the file can fail as well, before it has a name; the message then falls back to
    // "Die Datei".
    FehlerProtokoll::schreiben(std::current_exception(), "Editor");
    co_return e->meldung(tr("{0} lässt sich nicht öffnen", {datei ? datei->name : tr("Die Datei")}), {.fehler = true});
  }
  if (!e->gezeigt()) co_return;
  const auto wahl = co_await ersetzenDialog({.erste = *seiten.begin() + 1,
                                             .letzte = *seiten.rbegin() + 1,
                                             .name = datei->name,
                                             .quellSeiten = quellSeiten,
                                             .seiten = e->bearbeitung->seitenzahl()});
  if (!wahl || !e->gezeigt()) co_return;
  if (e->bearbeitung->stand() != stand) co_return e->meldung(tr("Die Seiten wurden währenddessen geändert"));
  // What the old pages hold is counted before the replacement, as their entries are gone from the
  // document afterwards.
  int anzahl = 0, kommentare = 0;
  int64_t eintraege = 0;
  // A field counts if the user could fill it in and its value is neither empty nor the one it has
  // when left blank.
  const auto ausgefuellt = [](const FormFeldPtr& f) {
    return !f->nurLesen && !f->wert.empty() && f->wert != f->leer();
  };
  for (int i = wahl->ab - 1; i < wahl->bis; ++i) {
    // Marks for redaction are among the annotations but are not told as comments, so they are
    // taken off.
    kommentare += e->eintrag(i)->kommentare() -
                  int(std::ranges::count(e->eintrag(i)->anmerkungen, AnmerkungsArt::schwaerzung, &Anmerkung::art));
    eintraege += std::ranges::count_if(e->eintrag(i)->felder, ausgefuellt);
  }
  // Keeps the old entries for verloreneFelder(). The range counts from 1 and includes its end: 3
  // to 5 gives indices 2, 3 and 4.
  const SeitenListe alte(e->bearbeitung->eintraege().begin() + wahl->ab - 1,
                         e->bearbeitung->eintraege().begin() + wahl->bis);
  const bool gut = co_await e->aendernMit([&]() -> Aufgabe<> {
    anzahl = co_await e->bearbeitung->seitenErsetzen(wahl->ab - 1, wahl->bis - wahl->ab + 1, datei->daten, datei->name,
                                                     wahl->quelleAb - 1, wahl->quelleBis - wahl->quelleAb + 1,
                                                     kennwortFuer(e, datei->name, kennwort));
    e->ansicht.gewaehlteSeiten.clear();
  });
  if (!gut) co_return;
  std::string text = tr(
      "Seiten {0} bis {1} durch {2} aus {3} ersetzt",
      {std::to_string(wahl->ab), std::to_string(wahl->bis), tr("{0} Seite(n)", {std::to_string(anzahl)}), datei->name});
  const auto felder = verloreneFelder(alte, wahl->ab - 1, anzahl);  // before somebody takes the pages back
  // The state right after the replacement; the offer to keep the fields compares with it later.
  const SeitenStand neue = e->bearbeitung->stand();
  text += danach(co_await verloreneSignaturen({datei->daten}));
  if (!e->gezeigt()) co_return;
  if (kommentare == 0 && eintraege == 0 && felder.empty()) co_return e->meldung(text);
  text += ".";
  if (kommentare)
    text += " " + tr("Die Kommentare der alten Seiten entfallen damit ({0}).", {std::to_string(kommentare)});
  // Of 5 filled fields with 2 among the lost ones, 3 are told here: those whose name is on the new
  // pages again. The others are covered by the count of lost fields.
  for (const auto& [seite, liste] : felder) eintraege -= std::ranges::count_if(liste, ausgefuellt);  // told below
  if (eintraege > 0) text += " " + tr("Was in ihren Feldern stand, entfällt damit ({0}).", {std::to_string(eintraege)});
  // With no field lost, the message offers undo; otherwise it offers to keep the fields.
  if (felder.empty()) co_return mitRueckgaengig(text);
  size_t weg = 0;
  for (const auto& [seite, liste] : felder) weg += liste.size();
  text += " " + tr("Ihre Formularfelder entfallen damit ({0}).", {zahl(weg)});
  // Runs when the user presses the button, after this coroutine has ended, so it holds copies of
  // what it needs.
  const auto behalten = [ich = e, felder, neue] {
    if (!ich->gezeigt()) return;
    // The places in `felder` are right as long as the same pages stand there. One that was moved,
    // removed or replaced stops the action for the whole set.
    for (const auto& [seite, liste] : felder)
      if (seite >= ich->bearbeitung->seitenzahl() || ich->eintrag(seite)->seite != (*neue)[size_t(seite)]->seite)
        return ich->meldung(tr("Die Seiten wurden währenddessen geändert"));
    ich->gewiss<FeldEntwurf>()->behalten(felder);
  };
  meldungZeigen(text, {.aktion = tr("Felder behalten"),
                       .bei = behalten,
                       .ms = 20'000,
                       .schliessbar = true,
                       .von = e->bearbeitung.get()});
}

// ---------------------------------------------------------------- pages that go elsewhere

Aufgabe<> SeitenBefehle::extrahieren(SeitenWahl seiten) {
  // Asks for no right to change, as the document stays as it is; darfExportieren() decides
  // instead.
  if (seiten.empty()) co_return;
  const GemerkteSeiten gemerkt(e, seiten);
  if (!co_await darfExportieren(e, false)) co_return;
  const auto jetzt = gemerkt.jetzt();
  if (!jetzt) co_return;
  std::optional<std::string> pfad;
  std::string hinweis;
  co_await e->ausfuehren(
      [&]() -> Aufgabe<> {
        // The callback gathers what the extract has to leave out, for the message at the end.
        Bytes pdf = co_await e->bearbeitung->extrahieren(*jetzt, false, [&](std::string h) { hinweis += ". " + h; });
        pfad = co_await pdfSpeichern(std::move(pdf), dateinameMitZusatz(e->bearbeitung->name, tr("Auszug")),
                                     e->bearbeitung);
      },
      true);
  // Empty if the saving was cancelled and also if the step failed, so no success is told.
  if (!pfad) co_return;
  // Limits the hint to annotations on the extracted pages.
  const auto dabei = [&](int seite, const AnmerkungPtr&) { return jetzt->contains(seite); };
  hinweis += danach(co_await verloreneSignaturen(*e->bearbeitung)) + danach(ausgeblendetesGehtMit(*e, *jetzt)) +
             danach(co_await ungesehenesHinweis(e->bearbeitung, dabei));
  // This function may be unset, so it is tested before the call.
  if (geschwaerztesGehtMit) hinweis += danach(co_await geschwaerztesGehtMit(e, *jetzt));
  e->meldung(tr("{0} Seite(n) als neues PDF gespeichert", {zahl(jetzt->size())}) +
             mitKommentaren(stummeZahl(*e->bearbeitung, {}, *jetzt)) + hinweis);
}

Aufgabe<> SeitenBefehle::alsNeuesDokument(SeitenWahl seiten, std::optional<PdfRechteck> zuschnitt) {
  if (seiten.empty() || e->beschaeftigt()) co_return;
  const GemerkteSeiten gemerkt(e, seiten);
  if (!co_await darfExportieren(e, false)) co_return;
  const auto jetzt = gemerkt.jetzt();
  if (!jetzt) co_return;
  const std::string name = dateinameMitZusatz(e->bearbeitung->name, tr("Auszug"));
  const bool gut = co_await neuesDokument(
      e,
      [&]() -> Aufgabe<Bytes> {
        Bytes pdf = co_await e->bearbeitung->extrahieren(*jetzt);
        // The box belongs to one page, so it is applied when a single page was extracted.
        if (zuschnitt && jetzt->size() == 1) pdf = co_await zugeschnitten(std::move(pdf), name, *zuschnitt);
        co_return pdf;
      },
      name);
  if (!gut) co_return;
  // The new document does not know what was redacted in this one.
  const std::string hinweis = geschwaerztesGehtMit ? co_await geschwaerztesGehtMit(e, *jetzt) : "";
  if (!hinweis.empty()) meldungZeigen(hinweis, {.ms = 20'000, .schliessbar = true});
}

bool SeitenBefehle::ablageLeer() { return ablage.anzahl == 0; }

// Number of cut pages that no document holds any more, in its file or its present state. After
// cutting 3 pages it is 0 while the saved file still has them, 3 once the document was saved
// without them, and 0 again after pasting them elsewhere. Copied pages have no `heime` and count
// as 0.
int SeitenBefehle::heimatlose() {
  const auto daheim = [](const Heim& h) {
    const auto b = h.dokument.lock();
    return b && (h.hatSie(b->gespeicherteSeiten()) || h.hatSie(b->stand()));
  };
  return ablage.heime.empty() || std::ranges::any_of(ablage.heime, daheim) ? 0 : ablage.anzahl;
}

Aufgabe<> SeitenBefehle::inAblage(SeitenWahl seiten, bool ausschneiden) {
  if (seiten.empty() || (ausschneiden && !e->darfAendern())) co_return;
  if (!e->bearbeitung->rechte().kopieren)  // elsewhere they would be free
    co_return e->meldung(tr("Die Berechtigungen dieses PDFs erlauben kein Kopieren"));
  if (ausschneiden && int(seiten.size()) >= e->bearbeitung->seitenzahl())
    co_return e->meldung(tr("Mindestens eine Seite muss bleiben"));
  const GemerkteSeiten gemerkt(e, seiten);
  // Built up on the side and moved into the clipboard when it is complete.
  SeitenAblage neu{
      .anzahl = int(seiten.size()), .ausschnitt = e->bearbeitung->ausschnitt(seiten), .dokument = e->bearbeitung};
  neu.schwaerzungen = vorgemerkteSchwaerzungen(*neu.ausschnitt.seiten);
  // Pages in the clipboard carry no password, so the name is kept and ausAblage() can ask for
  // permission before they enter another document.
  if (e->bearbeitung->schutz() || e->bearbeitung->verschluesselt()) neu.geschuetzt = e->bearbeitung->name;
  // What is cut must not change any more: it would be lost.
  const bool gut = co_await e->ausfuehren(
      [&]() -> Aufgabe<> {
        neu.daten = co_await e->bearbeitung->extrahieren(seiten, false, [&](auto h) { neu.hinweis += ". " + h; });
        // A second excerpt is made if the first one had to leave something out. This has to come
        // before the line below, which adds a hint on signatures to the same text.
        neu.hier = neu.hinweis.empty() ? neu.daten : co_await e->bearbeitung->auszug({seiten.begin(), seiten.end()});
        neu.hinweis += danach(co_await verloreneSignaturen(*e->bearbeitung));
      },
      !ausschneiden);
  if (!gut) co_return;
  // If the editor closed meanwhile, ende() has already run and could not see this excerpt, so it
  // is emptied here.
  if (!e->gezeigt()) neu.ausschnitt = {};
  ablage = std::move(neu);
  if (ausschneiden) {
    const auto jetzt = gemerkt.jetzt();
    // The pages may have gone meanwhile, or be the last ones left. Nothing is deleted then, and
    // the clipboard keeps them as a copy.
    if (!jetzt || int(jetzt->size()) >= e->bearbeitung->seitenzahl()) co_return;
    // Has to come before the deletion, because the identifiers are looked up by index. This entry
    // is also what tells cut pages from copied ones.
    ablage.heime.push_back({e->bearbeitung, kennungen(*e, *jetzt)});
    e->aendern([&] {
      e->bearbeitung->loeschen(*jetzt);
      e->ansicht.gewaehlteSeiten.clear();
    });
  }
  e->neu();
  e->meldung(tr(ausschneiden ? trSpaeter("{0} Seite(n) ausgeschnitten") : trSpaeter("{0} Seite(n) kopiert"),
                {zahl(seiten.size())}));
}

Aufgabe<> SeitenBefehle::ausAblage(std::optional<int> nach) {
  if (ablageLeer()) co_return e->meldung(tr("Keine Seiten in der Zwischenablage"));
  if (!e->darfAendern()) co_return;
  // Behind page `nach`, so index 2 gives position 3; without it, at the end.
  const int vorher = e->bearbeitung->seitenzahl(), position = nach ? *nach + 1 : vorher;
  // A copy, because another copy or cut can replace the clipboard while this coroutine waits.
  const SeitenAblage da = ablage;
  // The excerpt serves the very document it came from, as long as that one has not closed.
  // Otherwise the pages come in as a file.
  const bool hierher = da.ausschnitt.seiten && da.dokument.lock() == e->bearbeitung;
  if (!hierher && !da.geschuetzt.empty() && !co_await darfHerein(e, da.geschuetzt)) co_return;
  if (!co_await e->aendernMit([&]() -> Aufgabe<> {
        if (hierher) return e->bearbeitung->ausschnittEinfuegen(da.ausschnitt, da.hier, position);
        // Inserting the pages and adding their redaction marks are two changes, which are bound
        // into one step here.
        return e->bearbeitung->schritt([&] { return einsetzen(*e->bearbeitung, da, position); });
      }))
    co_return;
  const int neue = e->bearbeitung->seitenzahl() - vorher;
  SeitenWahl hier;
  for (int i = position; i < position + neue; ++i) hier.insert(i);
  // Cut pages have a new home here, so heimatlose() no longer counts them as lost. For copied
  // pages the list is empty and stays so.
  if (!ablage.heime.empty()) ablage.heime.push_back({e->bearbeitung, kennungen(*e, hier)});
  // What the file version lacks is told for a foreign document alone; the excerpt of the same
  // document does not go through it.
  e->meldung(tr("{0} Seite(n) eingefügt", {std::to_string(neue)}) + (hierher ? "" : da.hinweis));
}

// ---------------------------------------------------------------- as commands

void SeitenBefehle::start() {
  // Hands the editor two functions for a part of a page: one opens it as a new document, the other
  // makes a stamp of it.
  e->neuesDokumentAus = [this](int seite, PdfRechteck teil) { return alsNeuesDokument({seite}, teil); };
  e->stempelAus = [this](int seite, PdfRechteck teil) { return stempelAusSeite(e, seite, teil); };
}

// The document closes: other ones go on with the file's bytes.
void SeitenBefehle::ende() {
  // The saved pages count, not the present state, as unsaved changes go with the document.
  const auto gesichert = [this](const Heim& h) {
    return h.dokument.lock() == e->bearbeitung && h.hatSie(e->bearbeitung->gespeicherteSeiten());
  };
  if (std::ranges::any_of(ablage.heime, gesichert)) ablage.heime.clear();  // the file has them
  // The excerpt is bound to the closing document. The bytes stay, so the pages can still be pasted
  // elsewhere.
  if (ablage.dokument.lock() == e->bearbeitung) ablage.ausschnitt = {};
}

std::vector<Befehl> SeitenBefehle::befehle() {
  // A function and not a value, so the page count is read when the command is shown and not when
  // the list is built.
  const auto mehrere = [this] { return e->bearbeitung->seitenzahl() > 1; };
  // Translates at the time of showing. The text is held as a view, so it has to be a literal or
  // something else that lasts as long as the command.
  const auto hinweis = [](std::string_view text) { return [text] { return tr(text); }; };
  const auto bereichHinweis = hinweis(trSpaeter("Bereich, gerade/ungerade, Hoch-/Querformat"));
  return {{.id = "seiten_ausschneiden",
           .symbol = "ausschneiden",
           .titel = trSpaeter("Seiten ausschneiden"),
           .aktion = [this] { return inAblage(gemeinteSeiten(*e), true); }},
          {.id = "seiten_kopieren",
           .symbol = "kopieren",
           .titel = trSpaeter("Seiten kopieren"),
           .aktion = [this] { return inAblage(gemeinteSeiten(*e), false); }},
          {.id = "seiten_loeschen",
           .symbol = "loeschen",
           .titel = trSpaeter("Seite löschen"),
           .aktion = [this] { loeschen(gemeinteSeiten(*e)); },
           .kuerzel = "Strg+Umschalt+D",
           .aktiv = [this] { return e->bearbeitung->rechte().aendern; }},
          {.id = "seiten_extrahieren",
           .symbol = "extrahieren",
           .titel = trSpaeter("Seite extrahieren …"),
           .aktion = [this] { return extrahieren(gemeinteSeiten(*e)); },
           .kuerzel = "Strg+Umschalt+E"},
          {.id = "seite_umbenennen",
           .symbol = "umbenennen",
           .titel = trSpaeter("Seite umbenennen"),
           .aktion = [this] { return umbenennen(*gemeinteSeiten(*e).begin()); },
           .kuerzel = "F2",
           .aktiv = [this] { return e->bearbeitung->rechte().aendern; }},
          {.id = "seiten_einfuegen_ablage",
           .symbol = "einfuegen",
           .titel = trSpaeter("Seiten aus Zwischenablage einfügen"),
           .aktion = [this] { return ausAblage(einfuegeSeite(*e)); }},
          {.id = "einfuegen",
           .symbol = "seiten_einfuegen",
           .titel = trSpaeter("PDF einfügen"),
           .aktion = [this] { return ausDatei(letzteMarkierte(*e)); }},
          {.id = "leer",
           .symbol = "seite_leer",
           .titel = trSpaeter("Leere Seite einfügen"),
           .aktion =
               [this] {
                 // Behind the last marked page; without one, einfuegeSeite() gives the place.
                 const auto markierte = letzteMarkierte(*e);
                 return leereSeite(markierte ? markierte : einfuegeSeite(*e));
               }},
          {.id = "ersetzen",
           .symbol = "seiten_ersetzen",
           .titel = trSpaeter("Seiten ersetzen …"),
           .aktion = [this] { return ersetzen(gemeinteSeiten(*e)); }},
          {.id = "bereich_loeschen",
           .symbol = "loeschen",
           .titel = trSpaeter("Seiten löschen …"),
           .aktion = [this] { return bereich(BereichsAktion::loeschen, e->seitenIndex()); },
           .hinweis = bereichHinweis,
           .aktiv = mehrere},
          {.id = "bereich_drehen",
           .symbol = "seite_drehen",
           .titel = trSpaeter("Seiten drehen …"),
           .aktion = [this] { return bereich(BereichsAktion::drehen, e->seitenIndex()); },
           .hinweis = bereichHinweis},
          {.id = "auswaehlen",
           .symbol = "alles_auswaehlen",
           .titel = trSpaeter("Seiten auswählen …"),
           .aktion = [this] { return bereich(BereichsAktion::auswaehlen, e->seitenIndex()); }},
          {.id = "aufteilen",
           .symbol = "aufteilen",
           .titel = trSpaeter("Seiten aufteilen …"),
           .aktion = [this] { return aufteilen(gemeinteSeiten(*e)); },
           .hinweis = hinweis(trSpaeter("z. B. A3 in zwei A4"))},
          {.id = "beschriftung",
           .symbol = "seiten_zahl",
           .titel = trSpaeter("Seitenbeschriftung …"),
           .aktion = [this] { return beschriftung(markierteSeiten(*e)); },
           .hinweis = hinweis(trSpaeter("z. B. i, ii, iii oder A-1"))}};
}

// Among the sorted pages, these mean pages.
bool SeitenBefehle::geste(Geste geste) {
  // The result says whether the gesture was used up here. Outside the sorted pages, or while the
  // editor is busy, it is left to others.
  if (e->ansicht.modus != EditorModus::seiten || e->beschaeftigt()) return false;
  // Comes before the test for marked pages, because pasting needs none.
  if (geste == Geste::einfuegen && !ablageLeer()) return starten(ausAblage(einfuegeSeite(*e))), true;
  if (markierteSeiten(*e).empty()) return false;
  if (geste == Geste::loeschen) return loeschen(markierteSeiten(*e)), true;
  if (geste != Geste::kopieren && geste != Geste::ausschneiden) return false;
  // Started and not awaited, so true means that the action has begun, not that it succeeded.
  starten(inAblage(markierteSeiten(*e), geste == Geste::ausschneiden));
  return true;
}

}  // namespace ostrel
