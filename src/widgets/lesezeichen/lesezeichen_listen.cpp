/*
 * Exports bookmarks as text or HTML, makes them from text files or at a page interval, tidies
 * titles, duplicates and dead targets, and puts a linked table of contents in front of the
 * document. The commands that work out a new tree themselves read the present one, change a copy
 * and hand it on whole through setzen(). Dialogs and loading suspend them, so they ask gezeigt()
 * again before going on, and compare states where collected indices could have gone stale. For the
 * table, erstesVerzeichnis() finds an old one, verzeichnisBlaetter() lays out the new sheets and
 * ohneEintrag() names files it lacks.
 */
#include "widgets/lesezeichen/lesezeichen_listen.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>

#include "app/datei_dialoge.h"
#include "data/dokument/seiten_links.h"
#include "data/dokument/seiten_werkzeuge.h"
#include "data/dokument/veraltete_zahlen.h"
#include "data/export/dokument_teile.h"
#include "data/modell/lesezeichen/inhaltsseiten.h"
#include "data/modell/lesezeichen/lesezeichen_aufraeumen.h"
#include "data/modell/text/schrift_breiten.h"
#include "data/plattform/datei_aktionen.h"
#include "grund/text.h"
#include "l10n/lesbar.h"
#include "l10n/sprache.h"
#include "ui/eingabe_fragen.h"
#include "ui/rueckfragen.h"
#include "widgets/kern/anzeige_dokument.h"
#include "widgets/lesezeichen/lesezeichen_befehle.h"
#include "widgets/lesezeichen/lesezeichen_dialoge.h"

namespace ostrel {
namespace {

using Baum = std::vector<Lesezeichen>;

// Serves both for measuring and for drawing the entries. If the two differed, titles would be cut
// at the wrong place and numbers would miss the right margin.
constexpr double SCHRIFT = 11;
constexpr int GROESSTE_SEITE = 99999;  // that a list can name
constexpr size_t GENANNT = 12;         // in a message

std::string zahl(size_t n) { return std::to_string(n); }

// Up to twelve items stay as they are. Of 15, the first twelve remain, followed by "…".
std::string gekuerzteListe(std::vector<std::string> liste) {
  if (liste.size() > GENANNT) liste.resize(GENANNT), liste.push_back("…");
  return verbunden(liste, ", ");
}

// The contents of the document, whether they are bookmarks or headings.
std::vector<LesezeichenZeile> inhaltsZeilen(const Inhalt& inhalt) {
  std::vector<LesezeichenZeile> aus;
  // Entries count pages from 0 and use a negative number for none, while lines count from 1: 4
  // becomes 5, and -1 becomes nullopt.
  for (const InhaltsEintrag& x : inhalt.eintraege)
    aus.push_back({x.tiefe, x.seite >= 0 ? std::optional(x.seite + 1) : std::nullopt, x.titel});
  return aus;
}

// Drops characters from the end until the rest fits together with its "…". If nothing fits, "…"
// alone is returned, even where that is wider than `breite`.
std::string gekuerzt(std::string text, bool fett, double breite) {
  const auto passt = [&](const std::string& t) { return standardTextBreite(t, fett, "helvetica") * SCHRIFT <= breite; };
  if (passt(text)) return text;
  // Cutting happens on whole code points, since removing single bytes of UTF-8 could split an
  // umlaut.
  std::u32string zeichen = zuUtf32(text);
  while (!zeichen.empty() && !passt(getrimmt(zuUtf8(zeichen)) + "…")) zeichen.pop_back();
  return getrimmt(zuUtf8(zeichen)) + "…";
}

// Both lists have one element per sheet of the table and share its index.
struct Blaetter {
  std::vector<std::vector<SeitenText>> texte;
  std::vector<std::vector<AnmerkungPtr>> links;
};

// `breite` and `hoehe` are those of the sheets; `versatz`: the pages' own numbers are so much more than their places.
Blaetter verzeichnisBlaetter(const Verzeichnis& v, const std::string& ueberschrift, double breite, double hoehe,
                             int versatz) {
  // The heading goes onto sheet 0, so with a heading v.blaetter must be at least 1.
  Blaetter b{std::vector<std::vector<SeitenText>>(size_t(v.blaetter)),
             std::vector<std::vector<AnmerkungPtr>>(size_t(v.blaetter))};
  if (!ueberschrift.empty())
    b.texte[0].push_back({.position = {VERZEICHNIS_RAND, hoehe - VERZEICHNIS_RAND},
                          .text = ueberschrift,
                          .groesse = 18,
                          .schrift = "Helvetica-Bold"});
  const double rechts = breite - VERZEICHNIS_RAND;
  for (const VerzeichnisEintrag& x : v.eintraege) {
    // The printed number counts the new sheets in front and the offset of the pages' own numbers.
    // With 2 sheets, page 5 and a `versatz` of -2 it reads "5", though the page then lies in
    // seventh place.
    const std::string nummer = x.seite ? std::to_string(v.blaetter + *x.seite + versatz) : "";
    // The layout measures y downwards from the top edge, while positions on the page count upwards
    // from the bottom: at a height of 842, y = 100 becomes 742. The number starts its own width
    // before the right margin, so numbers end flush there.
    const double oben = hoehe - x.y, ab = rechts - standardTextBreite(nummer, x.fett, "helvetica") * SCHRIFT;
    const auto text = [&](double links, std::string inhalt) {
      b.texte[size_t(x.blatt)].push_back({.position = {links, oben},
                                          .text = std::move(inhalt),
                                          .groesse = SCHRIFT,
                                          .schrift = x.fett ? "Helvetica-Bold" : "Helvetica"});
    };
    // The title may reach up to 12 units before the number. Without a number, `ab` is the right
    // margin itself.
    text(x.x, gekuerzt(x.titel, x.fett, ab - x.x - 12));
    if (!x.seite) continue;
    text(ab, nummer);
    // The link covers the line between both margins, not just its words. It is one line height
    // tall and moved up by 3: with `oben` at 700 and a line height of 18 it spans 703 to 685. Its
    // target is the place after the sheets are inserted, counted from 1 and without `versatz`, so
    // it stays right where printed numbers differ.
    b.links[size_t(x.blatt)].push_back(
        neueAnmerkung({.art = AnmerkungsArt::link,
                       .punkte = {{VERZEICHNIS_RAND, oben + 3}, {rechts, oben - v.zeilenhoehe + 3}},
                       .farbe = 0xFFD32F2F,
                       .breite = 2,
                       .text = "seite:" + std::to_string(v.blaetter + *x.seite)}));
  }
  return b;
}

// The first pages of those files in a bundle that have neither bookmarks nor headings: the table lacks them. Photos of
// papers have no text at all; blank sheets need no entry.
Aufgabe<std::vector<std::string>> ohneEintrag(EditorPtr e) {
  const PdfBearbeitung& b = *e->bearbeitung;
  const Inhalt inhalt = co_await e->inhalt();
  std::vector<std::string> aus;
  const std::vector<const PdfDocument*> dateien = herkunft(b);
  const SeitenStand stand = b.stand();
  // Starts with nullptr, so pages for which herkunft() gives no file are never reported.
  std::set<const PdfDocument*> genannte{nullptr};
  // The contents were read before the state was taken, so a page beyond its end is passed over
  // instead of indexing outside `dateien`.
  for (const InhaltsEintrag& x : inhalt.eintraege)
    if (x.seite >= 0 && size_t(x.seite) < stand->size()) genannte.insert(dateien[size_t(x.seite)]);
  // Runs on until a thirteenth find, which shows that there are more than twelve. That last one is
  // then replaced by "…", so exactly twelve are listed without dots.
  for (size_t i = 0; i < stand->size() && aus.size() <= GENANNT; ++i) {
    // insert() both asks and marks: it fails for a file that has an entry or was met before, so a
    // file is looked at once, at its first page.
    if (!genannte.insert(dateien[i]).second) continue;
    if (!co_await seiteLeer((*stand)[i]->seite)) aus.push_back(zahl(i + 1));
  }
  if (aus.size() > GENANNT) aus.back() = "…";
  co_return aus;
}

// The pages of the first table of contents. Others belong to reports in the bundle, as do pages that hold more than
// that.
Aufgabe<std::set<int>> erstesVerzeichnis(SeitenStand stand) {
  // A page with this many visible characters outside its annotations is taken to hold other
  // content too and is left out, so replacing the table does not delete it.
  constexpr int MEHR = 300;  // letters beside its lines; a heading and headers have fewer
  // A following sheet whose first link leaves more than this share of the first sheet's room above
  // it seems to have a heading of its own, and so starts another table.
  constexpr double OHNE = 0.8;
  std::set<int> aus;
  double ueberschrift = 0;  // the room above the first line; the table's other sheets have none for a heading
  for (const int i : verzeichnisSeiten(*stand)) {
    const SeitenEintragPtr e = (*stand)[size_t(i)];
    // Finds the topmost link and its distance from the upper edge. On a page 842 high with that
    // link's top at 700 this is 142. A page without links keeps its full height.
    double oben = e->seite->height();
    for (const AnmerkungPtr& a : e->anmerkungen)
      if (a->art == AnmerkungsArt::link)
        oben = std::min(oben, e->seite->height() - PdfRechteck::ausPunkten(a->punkte).oben);
    // Measured anew until a page has been accepted, so a candidate rejected for its text does not
    // set the measure.
    if (aus.empty()) ueberschrift = oben;
    // The table ends at a gap in the pages or at a new heading. After pages 2 and 3, page 7 ends
    // it; with 142 above the first sheet's links, a next sheet with 60 still belongs, but one with
    // 130 does not. The gap test relies on ascending page numbers.
    if (!aus.empty() && (i > *aus.rbegin() + 1 || oben > OHNE * ueberschrift)) break;
    const auto text = co_await e->seite->loadText();
    int daneben = 0;
    // Characters and rectangles are paired by index, so the shorter list sets the end. Without
    // text nothing is counted and the page is accepted.
    for (size_t k = 0; text && k < std::min(text->fullText.size(), text->charRects.size()); ++k)
      daneben += text->fullText[k] > u' ' && std::ranges::none_of(e->anmerkungen, [&](const AnmerkungPtr& a) {
                   // The middle of a character decides, so letters that stick out slightly over
                   // the edge of a link still count as inside. Annotations of other kinds cover
                   // text here as well.
                   return PdfRechteck::ausPunkten(a->punkte).enthaelt(text->charRects[k].mitte());
                 });
    if (daneben < MEHR) aus.insert(i);
  }
  co_return aus;
}

}  // namespace

// Finds where the target page lies now and counts it from 1; without such a place the line has no
// page. There is one line per bookmark in the same order, and duplikate() relies on this when it
// uses line indices on the tree.
std::vector<LesezeichenZeile> LesezeichenListen::zeilen(const Baum& baum) const {
  const SeitenOrte orte(e->bearbeitung->eintraege());
  std::vector<LesezeichenZeile> aus;
  for (const Lesezeichen& l : baum) {
    const auto ort = orte.ort(l);
    aus.push_back({l.tiefe, ort ? std::optional(*ort + 1) : std::nullopt, l.titel});
  }
  return aus;
}

// The tree replaces the present one as a whole, so callers pass all the bookmarks that are to
// remain, not just the changed ones.
void LesezeichenListen::setzen(Baum baum) { e->gewiss<LesezeichenBefehle>()->setzen(std::move(baum)); }

Aufgabe<> LesezeichenListen::jedeNte() {
  const auto o = co_await lesezeichenJedeNteDialog();
  if (!o || !e->gezeigt()) co_return;
  int anzahl = 0;
  // The document makes these bookmarks itself, hence aendern() instead of setzen(). The lambda
  // refers to `anzahl` and `o` in this coroutine's frame, so it has to be awaited here and not
  // kept for later.
  co_await e->gewiss<LesezeichenBefehle>()->aendern([&]() -> Aufgabe<> {
    anzahl = co_await e->bearbeitung->lesezeichenJedeNteSeite(o->abstand, o->ersetzen, o->vorlage);
  });
  if (!e->gezeigt()) co_return;
  e->meldung(tr("{0} Lesezeichen angelegt", {std::to_string(anzahl)}));
}

// ---------------------------------------------------------------- to and from files

Aufgabe<> LesezeichenListen::alsText() {
  // Takes the contents, so headings are exported where these stand in for bookmarks. alsHtml()
  // reads the bookmarks alone.
  const auto liste = inhaltsZeilen(co_await e->inhalt());
  if (!e->gezeigt()) co_return;
  const std::string name = ohnePdf(dateinameMitZusatz(e->bearbeitung->name, tr("Lesezeichen")));
  bool gespeichert = false;
  co_await e->ausfuehren(
      [&]() -> Aufgabe<> {
        // The result is carried out by reference. It stays false when nothing was saved, and then
        // no message appears.
        gespeichert = co_await textSpeichern(lesezeichenAlsText(liste), name + ".txt", e->bearbeitung);
      },
      true);
  if (gespeichert) e->meldung(tr("{0} Lesezeichen als Text gespeichert", {zahl(liste.size())}));
}

Aufgabe<> LesezeichenListen::alsHtml() {
  const auto liste = zeilen(co_await e->bearbeitung->lesezeichen());
  if (!e->gezeigt()) co_return;
  const std::string name = DateiAktionen::basisname(e->bearbeitung->name);
  bool gespeichert = false;
  co_await e->ausfuehren(
      [&]() -> Aufgabe<> {
        // The raw name goes into the page's content; the suggested file name passes through
        // sichererDateiname() first.
        gespeichert = co_await textSpeichern(lesezeichenAlsHtml(liste, e->bearbeitung->name, name),
                                             sichererDateiname(name) + ".html", e->bearbeitung);
      },
      true);
  if (gespeichert) e->meldung(tr("{0} Lesezeichen als HTML gespeichert", {zahl(liste.size())}));
}

Aufgabe<> LesezeichenListen::ausText() {
  const auto text = co_await gewaehlt(textWaehlen({"txt", "csv", "md"}));
  if (!text || !e->gezeigt()) co_return;
  Baum baum = co_await e->bearbeitung->lesezeichen();
  // Parsed with the real page count, which moves numbers beyond the end to the last page. The
  // lines must carry a page, since it is dereferenced below without a test.
  const auto neue = lesezeichenAusText(*text, e->bearbeitung->seitenzahl());
  if (neue.empty()) co_return e->meldung(tr("Keine Lesezeichen in der Datei gefunden"));
  for (const LesezeichenZeile& z : neue) {
    const PdfPagePtr seite = e->eintrag(*z.seite - 1)->seite;
    // The target is the page's source document and its number there, not its place here. The two
    // differ when pages were moved or files joined.
    baum.push_back({.titel = z.titel, .tiefe = z.tiefe, .ziel = {seite->document(), seite->pageNumber()}});
  }
  setzen(std::move(baum));
  std::vector<std::string> ohneSeite;
  // The first parse has already limited the pages, so a second one with a far higher bound
  // recovers the numbers as written. In a document of 10 pages, a line naming page 14 gets a
  // bookmark to page 10 above and is listed here, because 14 > 10.
  for (const LesezeichenZeile& z : lesezeichenAusText(*text, GROESSTE_SEITE))
    if (*z.seite > e->bearbeitung->seitenzahl()) ohneSeite.push_back(z.titel);
  std::string meldung = tr("{0} Lesezeichen angelegt", {zahl(neue.size())});
  if (!ohneSeite.empty())
    meldung += ". " + tr("Ihre Seiten gibt es nicht, sie führen zur letzten: {0}", {gekuerzteListe(ohneSeite)});
  e->meldung(std::move(meldung));
}

// ---------------------------------------------------------------- putting them right

Aufgabe<> LesezeichenListen::titel() {
  const auto aenderung = co_await titelAendernDialog();
  if (!aenderung || !e->gezeigt()) co_return;
  // Read after the dialog, so that changes made while it was open are not overwritten.
  Baum baum = co_await e->bearbeitung->lesezeichen();
  size_t anzahl = 0;
  for (Lesezeichen& l : baum) {
    std::string neu = titelAendern(l.titel, *aenderung);
    // Counts titles that really differ afterwards. If there are none, the tree is not set at all,
    // and the message reports 0.
    anzahl += neu != l.titel;
    l.titel = std::move(neu);
  }
  if (anzahl > 0) setzen(std::move(baum));
  e->meldung(tr("{0} Lesezeichen geändert", {zahl(anzahl)}));
}

Aufgabe<> LesezeichenListen::duplikate() {
  const Baum baum = co_await e->bearbeitung->lesezeichen();
  // Pairs the index of a repeated bookmark with that of the earlier one that stays. Both index
  // `baum`, as zeilen() keeps its order.
  auto doppelte = lesezeichenDuplikate(zeilen(baum));
  // Without a page, the same title may open another address or head another chapter.
  std::erase_if(doppelte, [&](const auto& d) {
    const Lesezeichen &neu = baum[d.first], &alt = baum[d.second];
    // Erasing a pair here keeps the bookmark. Without a page, two entries of the same title are
    // merged if they share a non-empty action, such as the same address; with different actions or
    // none, both stay.
    return !neu.hatSeite() && (neu.aktion.empty() || neu.aktion != alt.aktion);
  });
  if (doppelte.empty()) co_return e->meldung(tr("Keine doppelten Lesezeichen gefunden"));
  setzen(lesezeichenEntfernen(baum, {doppelte.begin(), doppelte.end()}));
  e->meldung(tr("{0} doppelte Lesezeichen entfernt", {zahl(doppelte.size())}));
}

Aufgabe<> LesezeichenListen::pruefen() {
  const Baum baum = co_await e->bearbeitung->lesezeichen();
  const SeitenOrte orte(e->bearbeitung->eintraege());
  // Maps the index of a bookmark to remove to its twin, as in duplikate(). Here there is no twin,
  // hence nullopt.
  std::map<size_t, std::optional<size_t>> weg;
  std::string namen;
  for (size_t i = 0; i < baum.size(); ++i) {
    // Bookmarks that never had a page, such as those with an address, are not dead. Reported are
    // those that name a page which no longer has a place in the document.
    if (!baum[i].hatSeite() || orte.ort(baum[i])) continue;
    weg.emplace(i, std::nullopt);
    // Names the first twelve only, while the question gives the full number: 15 dead ones show as
    // 15 with twelve titles.
    if (weg.size() <= GENANNT) namen += (namen.empty() ? "• " : "\n• ") + baum[i].titel;
  }
  if (weg.empty()) co_return e->meldung(tr("Alle {0} Lesezeichen zeigen auf eine Seite", {zahl(baum.size())}));
  if (!e->gezeigt()) co_return;
  // The indices in `weg` belong to the tree read above. If the bookmarks change while the question
  // is open, this number differs and the command gives up, as it would otherwise remove others or
  // undo that change.
  const int stand = e->bearbeitung->staende().lesezeichen;
  if (!co_await e->bestaetigen(tr("{0} Lesezeichen zeigen auf gelöschte Seiten:\n{1}\n\nDiese Lesezeichen entfernen?",
                                  {zahl(weg.size()), namen}),
                               tr("Lesezeichen prüfen"), tr("Entfernen")) ||
      !e->gezeigt() || e->bearbeitung->staende().lesezeichen != stand)
    co_return;
  setzen(lesezeichenEntfernen(baum, weg));
  e->meldung(tr("{0} Lesezeichen entfernt", {zahl(weg.size())}));
}

// ---------------------------------------------------------------- contents pages

Aufgabe<> LesezeichenListen::verzeichnis() {
  if (!e->darfAendern()) co_return;
  if ((co_await e->inhalt()).eintraege.empty())
    co_return e->meldung(tr("Keine Lesezeichen und keine Überschriften im Dokument"));
  const SeitenStand stand = e->bearbeitung->stand();
  const std::set<int> alte = co_await erstesVerzeichnis(stand);
  if (!e->gezeigt()) co_return;
  bool ersetzen = false;
  // Replacing is not offered when the old table is the whole document: deleting it would leave no
  // page to take the sheet size from.
  if (!alte.empty() && alte.size() < stand->size()) {
    const std::string wahl = co_await e->entscheiden(
        {.titel = tr("Inhaltsverzeichnis erstellen"),
         .text = tr("Das Dokument hat schon ein Inhaltsverzeichnis. Bleibt es stehen, zählen seine Seiten mit.") +
                 "\n" + tr("Seite {0}", {zahl(size_t(*alte.begin()) + 1)}),
         .antworten = {{"verzeichnis_dazu", tr("Behalten")},
                       {"verzeichnis_ersetzen", tr("Ersetzen"), KnopfStil::gefuellt}}});
    // An empty answer means that no choice was made. The page numbers in `alte` hold for the state
    // they were found in, so a changed state ends the command as well.
    if (wahl.empty() || !e->gezeigt() || e->bearbeitung->stand() != stand) co_return;
    ersetzen = wahl == "verzeichnis_ersetzen";
  }
  const auto ueberschrift = co_await textErfragen(tr("Inhaltsverzeichnis erstellen"), tr("Inhaltsverzeichnis"), false);
  // The second question suspends again, so the state is compared once more, but just for
  // replacing: without it, `alte` is not used further.
  if (!ueberschrift || !e->gezeigt() || (ersetzen && e->bearbeitung->stand() != stand)) co_return;
  // Lives outside the lambda because the closing message needs its counts.
  Verzeichnis v;
  const auto erstellen = [&]() -> Aufgabe<> {
    if (ersetzen) {
      e->bearbeitung->loeschen(alte);
      e->anzeige->angleichen();  // the window must not look for the pages that are gone while this goes on
    }
    // Has to follow the deletion, which moves the pages: with two old sheets gone from the front,
    // a chapter on page 5 is now on page 3.
    const auto liste = inhaltsZeilen(co_await e->inhalt());  // as it is now
    const PdfPagePtr erste = e->eintrag(0)->seite;
    const double breite = erste->width(), hoehe = erste->height();
    // The layout decides the number of sheets, which the printed numbers and link targets need. It
    // therefore comes before both the offset and the drawing.
    v = verzeichnisSetzen(liste, hoehe);
    std::map<int, std::vector<std::string>> ziele;
    // Keys count from 0 and refer to the document before the new sheets are in front: an entry for
    // page 5 is filed under 4. Several titles may share a page.
    for (const VerzeichnisEintrag& x : v.eintraege)
      if (x.seite) ziele[*x.seite - 1].push_back(x.titel);
    const int versatz = co_await gedruckterVersatz(e->bearbeitung, std::move(ziele), v.blaetter);
    Blaetter b = verzeichnisBlaetter(v, getrimmt(*ueberschrift), breite, hoehe, versatz);
    co_await e->bearbeitung->blaetterVoranstellen(std::move(b.texte), std::move(b.links), tr("Inhaltsverzeichnis"),
                                                  breite, hoehe);
    // The new sheets move the pages behind them, so a selection kept by place would now mean other
    // pages.
    e->ansicht.gewaehlteSeiten.clear();
  };
  std::vector<std::string> fehlen;
  const bool gut = co_await e->aendernMit([&]() -> Aufgabe<> {
    // Deleting the old table and inserting the new one run within one schritt(), so they belong to
    // the same change.
    co_await e->bearbeitung->schritt(erstellen);
    // Runs after the insertion, so the reported page numbers already count the new sheets.
    fehlen = co_await ohneEintrag(e);
  });
  if (!gut) co_return;
  std::string text = tr("Inhaltsverzeichnis mit {0} Einträgen auf {1} eingefügt",
                        {zahl(v.eintraege.size()), tr("{0} Seite(n)", {std::to_string(v.blaetter)})});
  if (!fehlen.empty())
    text += ". " + tr("Dateien ohne Lesezeichen fehlen darin, ab Seite: {0}", {verbunden(fehlen, ", ")});
  e->meldung(std::move(text));
}

// The actions return the coroutine itself, so the caller can await its end. They hold `this`, so
// the list must not be used after this object is gone.
std::vector<Befehl> LesezeichenListen::befehle() {
  return {{.id = "lesezeichen_jede_nte",
           .symbol = "lesezeichen_sammlung",
           .titel = trSpaeter("Lesezeichen für jede n-te Seite …"),
           .aktion = [this] { return jedeNte(); }},
          {.id = "lesezeichen_als_text",
           .symbol = "text_export",
           .titel = trSpaeter("Lesezeichen als Text exportieren …"),
           .aktion = [this] { return alsText(); }},
          {.id = "lesezeichen_als_html",
           .symbol = "html",
           .titel = trSpaeter("Lesezeichen als HTML exportieren …"),
           .aktion = [this] { return alsHtml(); }},
          {.id = "lesezeichen_aus_text",
           .symbol = "import",
           .titel = trSpaeter("Lesezeichen aus Textdatei …"),
           .aktion = [this] { return ausText(); }},
          {.id = "lesezeichen_titel",
           .symbol = "schreibweise",
           .titel = trSpaeter("Lesezeichentitel ändern …"),
           .aktion = [this] { return titel(); }},
          {.id = "lesezeichen_duplikate",
           .symbol = "doppelte_seiten",
           .titel = trSpaeter("Doppelte Lesezeichen zusammenfassen"),
           .aktion = [this] { return duplikate(); }},
          {.id = "lesezeichen_pruefen",
           .symbol = "lesezeichen_haken",
           .titel = trSpaeter("Lesezeichen prüfen"),
           .aktion = [this] { return pruefen(); }},
          {.id = "lesezeichen_verzeichnis",
           .symbol = "inhaltsverzeichnis",
           .titel = trSpaeter("Inhaltsverzeichnis erstellen …"),
           .aktion = [this] { return verzeichnis(); }}};
}

}  // namespace ostrel
