/*
 * Carries out the commands on bookmarks, both on one entry and on the whole tree, and keeps track
 * of which entries are folded. The tree is a flat list in reading order where the depth alone says
 * what lies below what. A command reads the list, changes its copy and hands it back through
 * setzen(), which stores it and derives the folds anew, because these are kept by index and any
 * insertion or removal shifts them. Whatever waits for a dialog or for page data checks afterwards
 * that the editor is still shown and that its indices still fit.
 */
#include "widgets/lesezeichen/lesezeichen_befehle.h"

#include <algorithm>

#include "data/dokument/seiten_links.h"
#include "data/dokument/seiten_zeichen.h"
#include "data/modell/lesezeichen/lesezeichen_baum.h"
#include "data/modell/text/text_einrasten.h"
#include "engine/pdfium.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"
#include "ui/eingabe_fragen.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/kern/anzeige_dokument.h"
#include "widgets/lesezeichen/leiste_inhalt.h"

namespace ostrel {
namespace {

using Baum = std::vector<Lesezeichen>;

// Each has FF in its top byte, which lesezeichenTitel() cuts off for the markup.
constexpr uint32_t FARBEN[] = {0xFFD32F2F, 0xFFE65100, 0xFF2E7D32, 0xFF1565C0, 0xFF6A1B9A, 0xFF757575};

int tiefeVon(const Lesezeichen& l) { return l.tiefe; }
// Returns the changed copy through the comma operator. With tiefeVon it gives the tree functions
// read and write access to the depth.
Lesezeichen mitTiefe(Lesezeichen l, int tiefe) { return l.tiefe = tiefe, l; }
std::string zahl(size_t n) { return std::to_string(n); }

// A target names the source document and the page number in it, not the position in the editor. It
// therefore stays right when pages are moved, and SeitenOrte turns it back into the current
// position.
SeitenZiel ziel(const SeitenEintrag& e) { return {e.seite->document(), e.seite->pageNumber()}; }

struct Stil {
  std::optional<uint32_t> farbe;
  bool fett = false, kursiv = false;
};
struct StilEingaben {
  Lesezeichen lesezeichen;
  Ausgang<Stil> aus;
};
// Works on its own copy of the style, which the preview and the switches show. The caller gets it
// only through the confirming button; cancelling hands over nothing.
class StilDialog : public ZustandMit<StilEingaben> {
  Stil _s;
  void start() override { _s = {ein().lesezeichen.farbe, ein().lesezeichen.fett, ein().lesezeichen.kursiv}; }

  Knoten bauen() override {
    Kinder farben{
        Chip({.text = tr("Ohne Farbe"), .gewaehlt = !_s.farbe, .bei = [this] { neuBauen([&] { _s.farbe.reset(); }); }})
            .als("lz_farbe_keine")};
    for (const uint32_t f : FARBEN)
      farben.dazu(FarbPunkt({.farbe = f,
                             .ausgewaehlt = _s.farbe == f,
                             .beiTippen = [this, f] { neuBauen([&] { _s.farbe = f; }); },
                             .groesse = 28})
                      .als("lz_farbe_" + std::to_string(f)));
    // The title reuses the translated menu text without its trailing dots. A translation that has
    // none is left whole.
    std::string titel = tr("Farbe und Stil …");
    if (const size_t punkte = titel.rfind(" …"); punkte != std::string::npos) titel.resize(punkte);
    // The pointer to member lets one lambda build the switches for both flags.
    const auto haken = [this](const char* id, std::string text, bool Stil::*wert) {
      return Haken({.text = std::move(text),
                    .an = _s.*wert,
                    .bei = [this, wert](bool an) { neuBauen([&] { _s.*wert = an; }); }})
          .als(id);
    };
    return DialogRahmen(
        {.titel = titel,
         .inhalt = Spalte(
             {lesezeichenTitel(ein().lesezeichen.titel, _s.fett ? 700 : 0, _s.kursiv, _s.farbe, 2).als("probe"),
              Umbruch(std::move(farben)),
              Spalte({haken("lz_fett", tr("Fett"), &Stil::fett), haken("lz_kursiv", tr("Kursiv"), &Stil::kursiv)})},
             14),
         .knoepfe = {Knopf({.text = tr("Abbrechen"), .bei = [aus = ein().aus] { aus.abbrechen(); }}).als("abbrechen"),
                     Knopf({.text = tr("Übernehmen"), .bei = [this] { ein().aus(_s); }, .stil = KnopfStil::gefuellt})
                         .als("lz_stil_ok")},
         .breite = 380});
  }
};

// Behind the last bookmark, in their order, that lies on this page or before it, and as deep as that one.
std::pair<size_t, int> einfuegeOrt(const Baum& baum, int seite, const SeitenOrte& orte) {
  // The whole list is searched and the last match wins, since bookmarks need not be sorted by
  // page. With targets on pages 0, 5, 2 and page 3 asked for, the place is index 3. Those whose
  // target is gone are passed over; with no match it is the start, at depth 0.
  std::pair<size_t, int> ort{0, 0};
  for (size_t i = 0; i < baum.size(); ++i)
    if (const auto s = orte.ort(baum[i]); s && *s <= seite) ort = {i + 1, baum[i].tiefe};
  return ort;
}

// Moves a bookmark with all below it past its neighbour of the same level; false when there is none.
bool vorbei(Baum& baum, size_t a, bool hoch) {
  const int tiefe = baum[a].tiefe;
  const auto an = [&](size_t i) { return baum.begin() + long(i); };
  const size_t ende = teilbaumEnde(baum, a, tiefeVon);
  if (!hoch) {
    // The entry behind the subtree is a sibling only if it has the same depth. A shallower one
    // means that this was the last child of its parent.
    if (ende == baum.size() || baum[ende].tiefe != tiefe) return false;
    // Swaps two adjacent blocks. For A, A1, B, B1, C with depths 0, 1, 0, 1, 0 and a = 0, the
    // blocks end at 2 and 4, and the result is B, B1, A, A1, C.
    std::rotate(an(a), an(ende), an(teilbaumEnde(baum, ende, tiefeVon)));
    return true;
  }
  // Going up, the neighbour's descendants are stepped over first. What stands before them is
  // either the sibling itself or, if shallower, the parent, which must not be passed.
  size_t davor = a;
  while (davor > 0 && baum[davor - 1].tiefe > tiefe) --davor;
  if (davor == 0 || baum[davor - 1].tiefe != tiefe) return false;
  std::rotate(an(davor - 1), an(a), an(ende));
  return true;
}

}  // namespace

// ---------------------------------------------------------------- the tree and its folds

void LesezeichenBefehle::start() {
  // Lets other parts of the editor propose a bookmark without knowing this class; the user still
  // confirms the title in neu().
  e->lesezeichenVorschlagen = [this](int seite, std::optional<double> oben, std::string titel) {
    return neu({.seite = seite, .oben = oben, .titel = std::move(titel)});
  };
  klappStandHolen();
}

// They come back with an undo, too.
void LesezeichenBefehle::geaendert(const SeitenStand&) {
  const int stand = e->bearbeitung->staende().lesezeichen;
  // Stores the new state and compares the old one in a single step. Changes that leave the
  // bookmarks alone do not read the tree again.
  if (std::exchange(_stand, stand) != stand) klappStandHolen();
}

void LesezeichenBefehle::klappStandHolen() {
  // The owner comes in as a parameter, not as a capture: the lambda object is gone once this
  // statement ends, whereas parameters live in the coroutine's frame. The shared pointer also
  // keeps this part alive during the wait.
  starten([](std::shared_ptr<LesezeichenBefehle> ich) -> Aufgabe<> {
    const Baum baum = co_await ich->e->bearbeitung->lesezeichen();
    if (ich->e->gezeigt()) ich->e->neu([&] { ich->klappStandLaden(baum); });
  }(std::static_pointer_cast<LesezeichenBefehle>(shared_from_this())));
}

void LesezeichenBefehle::klappStandLaden(const Baum& baum) {
  _eingeklappt.clear();
  // Only an entry with something below it can be folded, whatever its flag says. Writing i + 1 <
  // size() leaves out the last entry, which has no children, and is also right for an empty tree.
  for (size_t i = 0; i + 1 < baum.size(); ++i)
    if (!baum[i].offen && baum[i + 1].tiefe > baum[i].tiefe) _eingeklappt.insert(int(i));
}

// Writes the folds back as open flags, one for each bookmark. With three bookmarks and 0 folded
// this gives 0: false, 1: true, 2: true.
void LesezeichenBefehle::klappStandMerken(size_t anzahl) {
  std::map<int, bool> offen;
  for (int i = 0; i < int(anzahl); ++i) offen[i] = !_eingeklappt.count(i);
  e->bearbeitung->lesezeichenOffenSetzen(offen);
}

void LesezeichenBefehle::setzen(Baum baum) {
  e->aendern([&] {
    // Must come before the next line, which moves the tree away.
    klappStandLaden(baum);
    e->bearbeitung->lesezeichenSetzen(std::move(baum));
  });
}

// For changes that the document makes to its bookmarks itself. The new tree is not known here, so
// it is read back and the folds are rebuilt from it, as the old indices may point to other
// entries.
Aufgabe<> LesezeichenBefehle::aendern(std::function<Aufgabe<>()> aenderung) {
  co_await e->aendernGleich(std::move(aenderung));
  const Baum baum = co_await e->bearbeitung->lesezeichen();
  if (e->gezeigt()) e->neu([&] { klappStandLaden(baum); });
}

// ---------------------------------------------------------------- new ones

Aufgabe<> LesezeichenBefehle::neu(LesezeichenOrt ort) {
  // Without pages the upper bound for clamp below would be -1, less than the lower one, which
  // std::clamp does not allow.
  if (e->bearbeitung->seitenzahl() == 0) co_return;
  // Fixed before the dialog, so that scrolling meanwhile does not change the target.
  const int seite = std::clamp(ort.seite.value_or(e->seitenIndex()), 0, e->bearbeitung->seitenzahl() - 1);
  const auto antwort = co_await textErfragen(tr("Neues Lesezeichen"),
                                             ort.titel.value_or(tr("Seite {0}", {std::to_string(seite + 1)})), false);
  // Cancelling and a blank title both end as an empty string, and nothing is created.
  const std::string titel = getrimmt(antwort.value_or(""));
  if (titel.empty() || !e->gezeigt()) co_return;
  Baum baum = co_await e->bearbeitung->lesezeichen();
  // Reading the tree waits too, and pages may have been removed since the index was chosen.
  if (!e->gezeigt() || seite >= e->bearbeitung->seitenzahl()) co_return;
  const SeitenOrte orte(e->bearbeitung->eintraege());
  const auto [stelle, tiefe] = einfuegeOrt(baum, seite, orte);
  baum.insert(
      baum.begin() + long(stelle),
      {.titel = titel, .tiefe = tiefe, .ziel = ziel(*e->eintrag(seite)), .oben = orte.inDatei(seite, ort.oben)});
  // Example with depths 0, 1, 2 and the new one at index 3 with depth 2: index 2 is not shallower
  // and is skipped, index 1 is opened and lowers the limit to 1, index 0 is opened and lowers it
  // to 0, which ends the loop. So only ancestors unfold, not their siblings.
  int oberhalb = tiefe;  // it shows: the bookmarks above it unfold
  for (size_t i = stelle; i-- > 0 && oberhalb > 0;) {
    if (baum[i].tiefe >= oberhalb) continue;
    baum[i].offen = true;
    oberhalb = baum[i].tiefe;
  }
  setzen(std::move(baum));
  e->meldung(tr("Lesezeichen angelegt, wird beim Speichern ins PDF geschrieben"));
}

// One for each marked text, from the top of the page down.
Aufgabe<> LesezeichenBefehle::ausTextmarken(int seite, std::vector<AnmerkungPtr> anmerkungen) {
  std::erase_if(anmerkungen, [](const AnmerkungPtr& a) { return !istMarkierung(a->art); });
  if (anmerkungen.empty() || seite >= e->bearbeitung->seitenzahl()) co_return;
  // Vertical positions grow upwards on a PDF page, so descending order runs from top to bottom.
  std::ranges::sort(anmerkungen, std::greater(), [](const AnmerkungPtr& a) { return a->umriss().oben; });
  // The entry is held by pointer across the waits below. The index may be out of date by then, so
  // the page is looked up again through its target.
  const SeitenEintragPtr eintrag = e->eintrag(seite);
  // If the page's text cannot be had, work goes on with no characters and the titles fall back as
  // below.
  const SeitenZeichen zeichen =
      (co_await seitenZeichenLaden(e->anzeige->seiten()[size_t(seite)])).value_or(SeitenZeichen());
  Baum baum = co_await e->bearbeitung->lesezeichen();
  if (!e->gezeigt()) co_return;
  const SeitenOrte orte(e->bearbeitung->eintraege());
  const auto jetzt = orte.ort(ziel(*eintrag));
  if (!jetzt) co_return e->meldung(tr("Die Seiten wurden währenddessen geändert"));
  auto [stelle, tiefe] = einfuegeOrt(baum, *jetzt, orte);
  // The title is the text under the marks, else the annotation's own text, else the page number.
  // As stelle moves on with each insertion, the bookmarks keep the sorted order, and all get the
  // same depth.
  for (const AnmerkungPtr& a : anmerkungen) {
    std::string titel = textInRechtecken(zeichen, a->markierungsRechtecke());
    if (titel.empty()) titel = getrimmt(a->text);
    if (titel.empty()) titel = tr("Seite {0}", {std::to_string(*jetzt + 1)});
    baum.insert(baum.begin() + long(stelle++), {.titel = titel,
                                                .tiefe = tiefe,
                                                .ziel = ziel(*eintrag),
                                                .oben = orte.inDatei(*jetzt, a->umriss().oben),
                                                .links = a->umriss().links});
  }
  setzen(std::move(baum));
  e->meldung(tr("{0} Lesezeichen aus Markierungen angelegt", {zahl(anmerkungen.size())}));
}

Aufgabe<> LesezeichenBefehle::ueberschriftenUebernehmen() {
  const Inhalt inhalt = co_await e->inhalt();
  // setzen() replaces the whole tree, so this goes on only if the contents still come from
  // headings. Bookmarks that have been added since are not overwritten.
  if (!e->gezeigt() || inhalt.ausLesezeichen) co_return;
  Baum baum;
  const SeitenOrte orte(e->bearbeitung->eintraege());
  for (const InhaltsEintrag& x : inhalt.eintraege) {
    if (x.seite >= e->bearbeitung->seitenzahl()) continue;
    baum.push_back({.titel = x.titel, .tiefe = x.tiefe, .ziel = ziel(*e->eintrag(x.seite))});
    // Aims 12 units above the heading, as larger values lie higher: a top of 700 becomes 712
    // before the conversion, and the heading does not stick to the upper edge.
    if (x.oben) baum.back().oben = orte.inDatei(x.seite, *x.oben + 12);
    baum.back().links = x.links;
  }
  if (baum.empty()) co_return;
  // Counted now, because the next line moves the tree away.
  const size_t anzahl = baum.size();
  setzen(std::move(baum));
  e->meldung(tr("{0} Lesezeichen übernommen", {zahl(anzahl)}));
}

// ---------------------------------------------------------------- one bookmark

void LesezeichenBefehle::falten(const std::string& id, int a, const Baum& baum) {
  e->neu([&] {
    if (id == "umschalten") {
      // erase() returns how many it removed. Zero means the entry was not folded, so it is folded
      // now.
      if (!_eingeklappt.erase(a)) _eingeklappt.insert(a);
    } else {
      _eingeklappt.clear();
      // The test of the id in the loop condition makes "alle_aus" stop at the cleared set, while
      // "alle_ein" adds each entry that has children.
      for (size_t i = 0; id == "alle_ein" && i + 1 < baum.size(); ++i)
        if (baum[i + 1].tiefe > baum[i].tiefe) _eingeklappt.insert(int(i));
    }
    klappStandMerken(baum.size());
  });
}

void LesezeichenBefehle::naechstesUngueltiges(size_t a, const Baum& baum) {
  const SeitenOrte orte(e->bearbeitung->eintraege());
  // Starts behind the given bookmark, wraps round and ends with that one itself. For a = 2 of 4
  // the order is 3, 0, 1, 2, so repeating the command from each hit visits them in turn.
  for (size_t k = 1; k <= baum.size(); ++k) {
    const Lesezeichen& l = baum[(a + k) % baum.size()];
    // Only a bookmark that names a page can be invalid. One without a page is passed over.
    if (l.hatSeite() && !orte.ort(l)) return e->meldung(tr("Ungültiges Lesezeichen: {0}", {l.titel}));
  }
  e->meldung(tr("Kein ungültiges Lesezeichen (alle Ziele vorhanden)"));
}

// Changes the tree; false when there is nothing to store.
bool LesezeichenBefehle::ordnen(const std::string& id, size_t a, Baum& baum) {
  // This iterator holds only until the list is changed in length or replaced, so each branch uses
  // it before that.
  const auto ort = baum.begin() + long(a);
  const size_t ende = teilbaumEnde(baum, a, tiefeVon);
  if (id == "ausschneiden" || id == "kopieren") {
    const bool weg = id == "ausschneiden";
    e->meldung(
        tr(weg ? trSpaeter("{0} Lesezeichen ausgeschnitten") : trSpaeter("{0} Lesezeichen kopiert"), {zahl(ende - a)}));
    // The bookmark is stored with all below it, together with the document it comes from, as
    // fuer() asks for that document when pasting. This has to happen before a cut removes the
    // range.
    LesezeichenAblage::instanz().setzen({ort, baum.begin() + long(ende)}, e->bearbeitung);
    if (weg) baum = mitUnterpunktenLoeschen(std::move(baum), a, tiefeVon);
    // Copying leaves the tree as it was, so only a cut is stored.
    return weg;
  }
  if (id == "einfuegen") {
    Baum neue = LesezeichenAblage::instanz().fuer(e->bearbeitung);
    if (neue.empty()) {
      e->meldung(LesezeichenAblage::instanz().leer() ? tr("Keine Lesezeichen in der Ablage")
                                                     : tr("Lesezeichen lassen sich nur im selben Dokument einfügen"));
      return false;
    }
    // The pasted block becomes a sibling behind the chosen bookmark's subtree, and its inner
    // structure is kept. A block with depths 2, 3 pasted at a bookmark of depth 1 is shifted by -1
    // to 1, 2. The lower bound keeps a depth from becoming negative.
    const int tiefer = ort->tiefe - neue.front().tiefe;
    for (Lesezeichen& l : neue) l.tiefe = std::max(0, l.tiefe + tiefer);
    baum.insert(baum.begin() + long(ende), neue.begin(), neue.end());
  } else if (id == "einruecken") {
    ++ort->tiefe;
  } else if (id == "ausruecken") {
    // The top level is depth 0, so there is nothing further out and nothing to store.
    if (ort->tiefe == 0) return false;
    --ort->tiefe;
  } else if (id == "hoch" || id == "runter") {
    return vorbei(baum, a, id == "hoch");
  } else if (id == "loeschen") {
    baum = mitUnterpunktenLoeschen(std::move(baum), a, tiefeVon);
  } else if (id == "ohne_unterpunkte") {
    baum = ohneUnterpunkteLoeschen(std::move(baum), a, tiefeVon, mitTiefe);
  } else if (id == "nur_unterpunkte") {
    baum = nurUnterpunkteLoeschen(std::move(baum), a, tiefeVon);
  } else {
    return false;
  }
  return true;
}

// What asks the user, or the pages, first. None: no change.
Aufgabe<std::optional<Lesezeichen>> LesezeichenBefehle::bearbeitet(std::string id, Lesezeichen l) {
  const int seite = e->seitenIndex();
  if (id == "umbenennen") {
    l.titel = getrimmt((co_await textErfragen(tr("Lesezeichen umbenennen"), l.titel, false)).value_or(""));
    if (l.titel.empty()) co_return std::nullopt;
  } else if (id == "stil") {
    const auto stil = co_await dialogZeigen<Stil>([l](Ausgang<Stil> aus) { return teil<StilDialog>({l, aus}); });
    if (!stil) co_return std::nullopt;
    l.farbe = stil->farbe, l.fett = stil->fett, l.kursiv = stil->kursiv;
  } else if (id == "hierher") {
    // The old height belonged to the old page, so it is cleared and the bookmark aims at the page
    // as a whole.
    l = l.mitZiel(ziel(*e->eintrag(seite)));
    l.oben.reset();
  } else {  // "aus_auswahl"
    const auto auswahl = co_await e->betrachter.auswahl();
    // Takes the first range that is not empty, since a mere cursor position has no text to aim at.
    const auto da =
        std::find_if(auswahl.begin(), auswahl.end(), [](const PdfPageTextRange& r) { return r.start < r.end; });
    if (!e->gezeigt()) co_return std::nullopt;
    // With no range found, da must not be dereferenced, and -1 leads to the message below. Page
    // numbers count from 1, indices from 0.
    const int auf = da == auswahl.end() ? -1 : da->pageText->pageNumber - 1;
    if (auf < 0 || auf >= e->bearbeitung->seitenzahl()) {
      e->meldung(tr("Erst Text im Dokument markieren"));
      co_return std::nullopt;
    }
    l = l.mitZiel(ziel(*e->eintrag(auf)));
    l.oben = SeitenOrte(e->bearbeitung->eintraege()).inDatei(auf, da->bounds().oben + 6);
    l.links = da->bounds().links;
  }
  co_return l;
}

Aufgabe<> LesezeichenBefehle::neuHinter(size_t a) {
  if (e->bearbeitung->seitenzahl() == 0) co_return;
  const auto antwort =
      co_await textErfragen(tr("Neues Lesezeichen"), tr("Seite {0}", {std::to_string(e->seitenIndex() + 1)}), false);
  const std::string titel = getrimmt(antwort.value_or(""));
  if (titel.empty() || !e->gezeigt()) co_return;
  // Read only after the dialog, so that changes made meanwhile are kept. The index is then checked
  // against this tree.
  Baum baum = co_await e->bearbeitung->lesezeichen();
  if (a >= baum.size() || !e->gezeigt()) co_return;
  // Behind everything below the chosen bookmark, at its depth. With depths 0, 1, 0 and a = 0 the
  // new one goes to index 2 and does not split the subtree.
  baum.insert(baum.begin() + long(teilbaumEnde(baum, a, tiefeVon)),
              {.titel = titel, .tiefe = baum[a].tiefe, .ziel = ziel(*e->eintrag(e->seitenIndex()))});
  setzen(std::move(baum));
}

// Entry point for the row menu, the fold arrow and taps in the tab. Jumping, folding and searching
// leave the tree's order alone, ordnen() changes it at once, and the four ids that need the user
// or the page selection go through bearbeitet().
Aufgabe<> LesezeichenBefehle::ausfuehren(std::string id, InhaltsEintrag eintrag) {
  // Recognised headings carry no bookmark index and end here.
  if (!eintrag.lesezeichenIndex) co_return;
  const auto a = size_t(*eintrag.lesezeichenIndex);
  Baum baum = co_await e->bearbeitung->lesezeichen();
  if (a >= baum.size() || !e->gezeigt()) co_return;
  if (id == "springen") co_return e->zuInhalt(std::move(eintrag));
  if (id == "umschalten" || id == "alle_aus" || id == "alle_ein") co_return falten(id, int(a), baum);
  if (id == "ungueltig") co_return naechstesUngueltiges(a, baum);
  if (id == "neu") co_return co_await neuHinter(a);
  if (id != "umbenennen" && id != "stil" && id != "hierher" && id != "aus_auswahl") {
    if (ordnen(id, a, baum)) setzen(std::move(baum));
    co_return;
  }
  // A copy, because the tree is read again below and the bookmark has to be recognised in it.
  const Lesezeichen vorher = baum[a];
  auto neu = co_await bearbeitet(id, vorher);
  if (!neu || !e->gezeigt()) co_return;
  // The tree may have changed while a dialog was open.
  baum = co_await e->bearbeitung->lesezeichen();
  // The old index is tried first, so that of several equal bookmarks the chosen one is changed.
  // The search covers the case that others were inserted or removed before it. If the bookmark
  // itself was altered or deleted, it is not found and the edit is dropped.
  const auto ort =
      a < baum.size() && baum[a] == vorher ? baum.begin() + long(a) : std::find(baum.begin(), baum.end(), vorher);
  if (ort == baum.end() || !e->gezeigt()) co_return;
  *ort = std::move(*neu);
  setzen(std::move(baum));
}

// ---------------------------------------------------------------- all bookmarks

Aufgabe<> LesezeichenBefehle::sortieren(bool nachTitel) {
  // Capturing by reference works because the change is awaited to its end here, while this
  // coroutine's frame with nachTitel still exists.
  co_await aendern([&] { return e->bearbeitung->lesezeichenSortieren(nachTitel); });
  e->meldung(tr("Lesezeichen sortiert"));
}

Aufgabe<> LesezeichenBefehle::ausMarkierungen() {
  // Lives in this coroutine's frame and is filled from the inner one, which is awaited before it
  // is read.
  int anzahl = 0;
  const bool gut = co_await e->ausfuehren(
      [&] { return aendern([&]() -> Aufgabe<> { anzahl = co_await e->bearbeitung->lesezeichenAusMarkierungen(); }); },
      true);
  if (!gut || !e->gezeigt()) co_return;
  if (anzahl == 0) co_return e->meldung(tr("Keine Hervorhebungen im Dokument"));
  e->meldung(tr("{0} Lesezeichen angelegt", {std::to_string(anzahl)}));
}

std::vector<Befehl> LesezeichenBefehle::befehle() {
  return {{.id = "a_lesezeichen_markierung",
           .symbol = "lesezeichen_plus",
           .titel = trSpaeter("Lesezeichen aus hervorgehobenem Text erzeugen"),
           .aktion =
               [this] {
                 // Reads the selection without checking it and relies on the condition below,
                 // which requires a marked annotation among the selected ones.
                 const auto steuerung = e->gewiss<AnmerkungsTeil>()->steuerung;
                 return ausTextmarken(steuerung->auswahl->seite, steuerung->ausgewaehlte());
               },
           .aktiv =
               [this] {
                 // The annotation part may not be there, so it is asked for with teil() and
                 // checked, unlike in the action.
                 const auto teil = e->teil<AnmerkungsTeil>();
                 return teil && std::ranges::any_of(teil->steuerung->ausgewaehlte(),
                                                    [](const AnmerkungPtr& a) { return istMarkierung(a->art); });
               }},
          {.id = "lesezeichen_aus_markierungen",
           .symbol = "marker",
           .titel = trSpaeter("Lesezeichen aus Hervorhebungen"),
           .aktion = [this] { return ausMarkierungen(); },
           .aktiv =
               [this] {
                 // Looks at the editor's own annotations and at those that came with the file. One
                 // highlight on one page is enough, and the search stops there.
                 const SeitenListe& seiten = e->bearbeitung->eintraege();
                 return std::any_of(seiten.begin(), seiten.end(), [](const SeitenEintragPtr& s) {
                   return std::any_of(s->anmerkungen.begin(), s->anmerkungen.end(),
                                      [](const AnmerkungPtr& a) { return a->art == AnmerkungsArt::hervorheben; }) ||
                          std::any_of(s->fremde.begin(), s->fremde.end(), [](const FremdeAnmerkungPtr& f) {
                            // Highlights from the file that were removed or are hidden do not
                            // count.
                            return f->typ == FPDF_ANNOT_HIGHLIGHT && !f->entfernt && !f->versteckt;
                          });
                 });
               }},
          {.id = "lesezeichen_sortieren",
           .symbol = "sortieren",
           .titel = trSpaeter("Lesezeichen nach Seite sortieren"),
           .aktion = [this] { return sortieren(false); }},
          {.id = "lesezeichen_alphabetisch",
           .symbol = "ordnung_az",
           .titel = trSpaeter("Lesezeichen alphabetisch sortieren"),
           .aktion = [this] { return sortieren(true); }}};
}

}  // namespace ostrel
