/*
 * Gathers the document's comments into one numbered list and runs what can be done with them:
 * editing from the cards, answering, judging, deleting, stepping from one to the next and opening
 * their menus. A comment is held either as one of the document's own annotations (`eigene`) or as
 * one from another program (`fremde`), and most methods branch on that. Single edits mostly go
 * through `aendern`, which hands own ones to the annotation layer and replaces foreign ones with
 * changed copies. Showing a comment stores it in `_gezeigter`, from which `springen` later goes
 * on. Tasks that wait for a dialog or a frame check `gezeigt()` again before they act.
 */
#include "widgets/kommentare/kommentar_befehle.h"

#include <algorithm>
#include <map>

#include "data/dokument/link_seiten.h"
#include "data/plattform/einstellungen.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/navigator.h"
#include "widgets/anmerkungen/anmerkung_befehle.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/anmerkungsebene/notizfenster.h"
#include "widgets/kommentare/kommentar_dialoge.h"
#include "widgets/kommentare/kommentar_karten.h"

namespace ostrel {
namespace {
constexpr double RAND = 12;  // points that are to be seen around a comment
}

KommentarBefehle::KommentarBefehle(EditorPtr editor)
    : EditorTeil(std::move(editor)), karten(std::make_shared<KommentarKarten>()) {
  // The callbacks given to the cards capture `this`, so they may be called only while this object
  // lives. Text typed for a link passes through `mitBlattnummer` with the current document; for
  // every other kind it is taken as typed.
  karten->gemeint = [this](const Anmerkung& a, const std::string& text) {
    return a.art == AnmerkungsArt::link ? mitBlattnummer(*e->bearbeitung, text) : text;
  };
  karten->beiText = [this](const Kommentar& k, const std::string& text) { return textSetzen(k, text); };
  karten->beiAntwort = [this](const Kommentar& k, const std::string& text) { return antworten(k, text); };
  // Entering a card moves the view only if its comment is not fully in sight already. The view is
  // remembered before the jump, so it is the old place that is kept.
  karten->beiBetreten = [this](const Kommentar& k) {
    if (!e->gezeigt() || !e->betrachter.bereit() || imBild(k)) return;
    e->ansichtMerken();
    e->betrachter.gehZuRechteck(k.seite, k.rahmen().erweitert(RAND), SeitenLage::mitte);
  };
  karten->neu = [this] { e->neu(); };
}

AnmerkungsSteuerung& KommentarBefehle::st() const { return *e->gewiss<AnmerkungsTeil>()->steuerung; }

void KommentarBefehle::start() {
  // A menu that is already set on the window part stays. The point where it was asked for becomes
  // a rectangle without size, as `menue` takes the area beside which it opens.
  if (const auto fenster = e->gewiss<AnmerkungsTeil>()->ebene->teil<FensterTeil>(); fenster && !fenster->menue)
    fenster->menue = [this](int seite, AnmerkungPtr a, Punkt ort) {
      return menue({.seite = seite, .eigene = std::move(a)}, {ort.x, ort.y, 0, 0});
    };
}

// Builds the list again only if the document's state or the language has changed since the last
// call. Callers share the finished list, which is const; a rebuild makes a new one and leaves
// theirs as it was.
KommentarBefehle::Eintraege KommentarBefehle::eintraege() {
  if (_stand == e->bearbeitung->stand() && _sprache == Sprache::aktiv()) return _eintraege;
  _stand = e->bearbeitung->stand();
  _sprache = Sprache::aktiv();
  auto neu = kommentarEintraege(*_stand);
  _nummern.vergeben(neu);
  return _eintraege = std::make_shared<const std::vector<KommentarEintrag>>(std::move(neu));
}

// Brings open cards in line with the new list. Without cards the list is not built here, but at
// the next call that needs it.
void KommentarBefehle::geaendert(const SeitenStand&) {
  if (!karten->leer()) karten->angleichen(*eintraege());
}

// With cards present, the pending rebuild is awaited before their input is taken over; without
// any, the call goes straight through. `eingabeFesthalten` keeps the same order.
Aufgabe<> KommentarBefehle::eingabeUebernehmen() {
  if (!karten->leer()) co_await e->nachUmbau();
  karten->uebernehmen();
}

Aufgabe<> KommentarBefehle::eingabeFesthalten() {
  if (!karten->leer()) co_await e->nachUmbau();
  karten->festhalten();
}

// ---------------------------------------------------------------- changes

bool KommentarBefehle::aendern(const Kommentar& k, const std::function<void(AnmerkungsDaten&)>& eigene,
                               const std::function<void(FremdeAenderung&)>& fremde) {
  // False means that nothing can be changed at present. True also covers the cases with nothing to
  // do: no function for foreign ones, a page that is gone, or a foreign annotation no longer on
  // its page.
  if (!e->gezeigt()) return false;
  const auto ebene = e->gewiss<AnmerkungsTeil>()->ebene;
  if (!ebene->aenderbar()) return false;
  if (k.eigene) {
    ebene->aendern(k.seite, k.eigene, k.eigene->kopie(eigene));
    return true;
  }
  if (!fremde || k.seite >= e->bearbeitung->seitenzahl()) return true;
  // Foreign annotations are found by identity, not by content: once one has been replaced by a
  // changed copy, a `Kommentar` that still holds the former one changes nothing.
  const auto& da = e->eintrag(k.seite)->fremde;
  if (std::find(da.begin(), da.end(), k.fremde) == da.end()) return true;
  FremdeAenderung neu;
  fremde(neu);
  // `neu` is moved out of here, so this function can do its work only once.
  e->aendern([&] { e->bearbeitung->fremdeErsetzen(k.seite, k.fremde, k.fremde->kopie(std::move(neu))); });
  return true;
}

bool KommentarBefehle::textSetzen(const Kommentar& k, const std::string& text) {
  // A locked comment counts as dealt with and its new text is dropped. The test for equal text
  // applies to foreign ones only; own ones go on to `kommentarAendern` even with the same text.
  if (k.eigene ? k.eigene->gesperrt : k.fremde->gesperrt || k.fremde->text == text) return true;
  if (k.fremde) return aendern(k, {}, [&](FremdeAenderung& f) { f.text = text; });
  const auto ebene = e->gewiss<AnmerkungsTeil>()->ebene;
  if (!ebene->aenderbar()) return false;
  ebene->kommentarAendern(k.seite, k.eigene, text);
  return true;
}

bool KommentarBefehle::antworten(const Kommentar& k, const std::string& text) {
  const Antwort antwort{Einstellungen::instanz().autor, text, jetzt()};
  return aendern(
      k, [&](AnmerkungsDaten& d) { d.antworten.push_back(antwort); },
      [&](FremdeAenderung& f) {
        // The change carries the whole list of answers, so it starts from those already there:
        // with two present, three are handed over.
        f.eigeneAntworten = k.fremde->eigeneAntworten;
        f.eigeneAntworten->push_back(antwort);
      });
}

bool KommentarBefehle::statusSetzen(const Kommentar& k, KommentarStatus status) {
  return aendern(
      k, [&](AnmerkungsDaten& d) { AnmerkungsBefehle::beurteilen(d, status); },
      [&](FremdeAenderung& f) { f.status = status, f.statusAutor = Einstellungen::instanz().autor; });
}

// No function for foreign ones is passed, here or in `sperrenUmschalten`, so for them `aendern`
// returns true and leaves them unchanged.
bool KommentarBefehle::markierenUmschalten(const Kommentar& k) {
  return aendern(k, [](AnmerkungsDaten& d) { d.markiert = !d.markiert; });
}
bool KommentarBefehle::sperrenUmschalten(const Kommentar& k) {
  return aendern(k, [](AnmerkungsDaten& d) { d.gesperrt = !d.gesperrt; });
}

// `k` is taken by value because the task outlives the call while the dialog is open; a reference
// could dangle by then. An answer of nothing but spaces is dropped like a cancelled dialog.
Aufgabe<> KommentarBefehle::antwortErfragen(Kommentar k) {
  const auto antwort = co_await e->textErfragen(tr("Antwort"));
  const std::string text = getrimmt(antwort.value_or(""));
  if (!text.empty() && e->gezeigt()) antworten(k, text);
}

// For foreign comments only, as `k.fremde` is read without a test. Unlike with an answer, empty
// input is accepted and clears the text; only cancelling leaves it.
Aufgabe<> KommentarBefehle::textErfragen(Kommentar k) {
  const auto antwort = co_await e->textErfragen(tr("Kommentar ändern"), k.fremde->text);
  if (antwort && e->gezeigt()) textSetzen(k, *antwort);
}

void KommentarBefehle::loeschen(const Kommentar& k) {
  if (k.fremde && k.fremde->gesperrt) return e->meldung(tr("Gesperrte Anmerkungen bleiben unverändert"));
  // A deleted foreign comment is replaced by a copy marked `entfernt`, which is why the counts in
  // `alleLoeschen` pass over such entries.
  if (k.fremde && aendern(k, {}, [](FremdeAenderung& f) { f.entfernt = true; }))
    e->meldung(tr("Kommentar gelöscht"), {.rueckgaengig = e->rueckgaengigFuerLetzten()});
}

Aufgabe<> KommentarBefehle::alleLoeschen() {
  if (!e->darfKommentieren()) co_return;
  LoeschbareKommentare anzahl;
  const int seite = e->seitenIndex();
  for (int i = 0; i < e->bearbeitung->seitenzahl(); ++i) {
    // Counts per page, so that the dialog can offer both totals: with 2, 0 and 3 comments on three
    // pages and the third one current, `dokument` is 5 and `seite` is 3. Redactions and links are
    // not counted as comments.
    int hier = 0;
    for (const AnmerkungPtr& a : e->eintrag(i)->anmerkungen) {
      if (a->art == AnmerkungsArt::schwaerzung || a->art == AnmerkungsArt::link) continue;
      ++hier;
      anzahl.gesperrte += a->gesperrt;
      anzahl.versteckte += !e->bearbeitung->ebeneSichtbar(a->ebene);
    }
    for (const FremdeAnmerkungPtr& f : e->eintrag(i)->fremde) {
      hier += !f->entfernt;
      anzahl.gesperrte += !f->entfernt && f->gesperrt;
    }
    anzahl.dokument += hier;
    if (i == seite) anzahl.seite = hier;
  }
  if (anzahl.dokument == 0) co_return e->meldung(tr("Keine Kommentare im Dokument"));
  const auto wahl = co_await kommentareLoeschenDialog(anzahl, seite);
  // The document may have changed while the dialog was open, so the page remembered before it is
  // checked against the present number of pages.
  if (!wahl || !e->gezeigt() || seite >= e->bearbeitung->seitenzahl()) co_return;
  // The selection is cleared first, as it could otherwise still hold an annotation that is about
  // to go.
  st().imWerkzeugAuswaehlen({});
  int geloescht = 0;
  std::map<int, std::vector<AnmerkungPtr>> bleiben;
  // Unless hidden ones are to go too, those on invisible layers are noted before the deletion and
  // added again after it, within the same step. With `nurSeite`, only the current page is searched
  // for them.
  for (int i = 0; i < e->bearbeitung->seitenzahl() && !wahl->versteckte; ++i)
    for (const AnmerkungPtr& a : e->eintrag(i)->anmerkungen)
      if (a->art != AnmerkungsArt::schwaerzung && !e->bearbeitung->ebeneSichtbar(a->ebene) &&
          (!wahl->nurSeite || i == seite))
        bleiben[i].push_back(a);
  e->aendern([&] {
    e->bearbeitung->schrittSofort([&] {
      geloescht = e->bearbeitung->kommentareLoeschen(wahl->fremde,
                                                     wahl->nurSeite ? std::optional(SeitenWahl{seite}) : std::nullopt);
      if (!bleiben.empty()) e->bearbeitung->anmerkungenHinzufuegen(bleiben);
    });
  });
  // Those put back do not count as deleted: 10 removed and 3 added again are reported as 7.
  for (const auto& [i, hier] : bleiben) geloescht -= int(hier.size());
  e->meldung(tr("{0} Kommentar(e) gelöscht, Rückgängig ist möglich", {std::to_string(geloescht)}));
}

// ---------------------------------------------------------------- showing

bool KommentarBefehle::imBild(const Kommentar& k) const {
  const BetrachterSteuerung& b = e->betrachter;
  const Rechteck ort = b.dokumentRechteck(k.seite, k.rahmen().erweitert(RAND)), sicht = b.sichtbar();
  // Two opposite corners are enough, as both rectangles are upright. A comment that is larger than
  // the view with its margin never counts as in sight.
  return sicht.enthaelt({ort.x, ort.y}) && sicht.enthaelt({ort.x + ort.b, ort.y + ort.h});
}

void KommentarBefehle::zeigen(const Kommentar& k) {
  // Stands in for the test of layers, so a hidden layer alone does not make the comments be
  // switched on; the other filters decide.
  const auto jedeEbene = [](const std::string&) { return true; };
  if (e->ansicht.kommentareAus || (k.eigene && !st().anzeige.sichtbar(*k.eigene, jedeEbene)))
    e->kommentareSetzen(false);
  if (!imBild(k)) {
    e->zuSeite(k.seite);
    e->betrachter.gehZuRechteck(k.seite, k.rahmen().erweitert(RAND), SeitenLage::mitte, 0);
  }
  // Foreign comments cannot be selected, so `gezeigt` recognises them by this value once the
  // selection is cleared below. For own ones the selection itself tells.
  _gezeigter = k;
  if (k.eigene) st().modusSetzen(Modus::auswahl);
  st().imWerkzeugAuswaehlen(k.eigene ? std::optional(AnmerkungAufSeite{k.eigene, k.seite}) : std::nullopt);
}

bool KommentarBefehle::gezeigt(const Kommentar& k) const {
  if (const auto& auswahl = st().auswahl) return auswahl->anmerkung == k.eigene;
  const FremdeAnmerkungPtr& f = _gezeigter.fremde;  // an answer makes it another value
  return k.fremde && f &&
         (k.fremde == f ||
          (k.seite == _gezeigter.seite && k.fremde->stelle == f->stelle && k.fremde->rechteck == f->rechteck));
}

void KommentarBefehle::springen(int richtung) {
  const auto ebeneSichtbar = [this](const std::string& name) { return e->bearbeitung->ebeneSichtbar(name); };
  // Holds on to the list, since `folge` points into it and a change during `zeigen` could put
  // another in its place.
  const Eintraege alle = eintraege();
  std::vector<const KommentarEintrag*> folge;
  bool versteckte = false;
  for (const KommentarEintrag& k : *alle) {
    // Own annotations without a window are left out altogether and do not count as hidden, so they
    // do not affect which message appears for an empty sequence.
    if (k.eigene && !st().hatFenster(*k.eigene)) continue;
    if (k.fremde || st().anzeige.sichtbar(*k.eigene, ebeneSichtbar))
      folge.push_back(&k);
    else
      versteckte = true;
  }
  if (folge.empty())
    return e->meldung(versteckte ? tr("Alle Kommentare sind ausgeblendet") : tr("Keine Kommentare im Dokument"));
  const int anzahl = int(folge.size()), seite = e->seitenIndex();
  const auto da = std::ranges::find_if(folge, [this](const auto* k) { return gezeigt(*k); });
  // Who decides on one after the other goes on where the last one stood, which may be gone.
  const bool mitten = _gezeigter.quelle() && _gezeigter.seite == seite;
  const auto ort = [&](const Kommentar& k) { return leseort(*e->eintrag(seite), k.rahmen()); };
  const auto derselbe = [&](const Kommentar& k) { return k.quelle() == _gezeigter.quelle(); };
  int ziel = 0;
  if (da != folge.end()) {
    // Adding `anzahl` keeps the sum from going negative: of 5 comments, stepping back from index 0
    // gives (0 - 1 + 5) % 5 = 4, and forward from 4 gives 10 % 5 = 0.
    ziel = (int(da - folge.begin()) + richtung + anzahl) % anzahl;
  } else if (richtung > 0) {
    // Takes the first comment on a later page, or on this one if it comes after the last shown. If
    // none was shown on this page, its first comment is taken; past the end it starts over at 0.
    const auto naechster = std::ranges::find_if(folge, [&](const auto* k) {
      return k->seite > seite || (k->seite == seite && !(mitten && (ort(*k) < ort(_gezeigter) || derselbe(*k))));
    });
    ziel = naechster == folge.end() ? 0 : int(naechster - folge.begin());
  } else {
    // Finds the first comment that lies too far on and takes the one before it. If none was shown
    // on this page, that is the last comment up to the end of the page; before the first it wraps
    // to the last.
    const auto danach = std::ranges::find_if(folge, [&](const auto* k) {
      return k->seite > seite || (k->seite == seite && mitten && (ort(*k) > ort(_gezeigter) || derselbe(*k)));
    });
    ziel = danach == folge.begin() ? anzahl - 1 : int(danach - folge.begin()) - 1;
  }
  zeigen(*folge[size_t(ziel)]);
}

// The menu that the page itself has there knows more commands.
Aufgabe<> KommentarBefehle::aufDerSeite(Kommentar k) {
  if (!e->betrachter.bereit() || k.eigene->punkte.empty()) co_return;
  constexpr double umkreis = 60;  // points
  const PdfPunkt p = k.eigene->punkte.front();
  e->ansichtMerken();
  e->betrachter.gehZuRechteck(k.seite, PdfRechteck{p.x, p.y, p.x, p.y}.erweitert(umkreis), SeitenLage::mitte, 0);
  // The point can be turned into a place in the window only after the frame that carries out the
  // jump. If it then lies nowhere in the window, no menu opens.
  co_await naechstesBild();
  if (!e->gezeigt()) co_return;
  if (const auto ort = e->betrachter.fensterPunkt({k.seite, {p.x, p.y}})) e->betrachter.kontextmenue(*ort);
}

Aufgabe<> KommentarBefehle::menue(Kommentar k, Rechteck neben) {
  if (k.eigene && e->kontextmenue) co_return co_await aufDerSeite(std::move(k));
  std::vector<MenueZeile> zeilen{{.id = "antworten", .text = tr("Antworten …"), .symbol = "antworten"}};
  // The id carries the status in its PDF form, which the last branch below reads back from behind
  // the colon.
  for (const KommentarStatus s : alle<KommentarStatus>())
    zeilen.push_back({.id = "status:" + std::string(pdfVon(s)), .text = tr("Status: {0}", {tr(bezeichnungVon(s))})});
  if (k.fremde) {
    zeilen.push_back({.trenner = true});
    const bool frei = !k.fremde->gesperrt;
    zeilen.push_back({.id = "text", .text = tr("Text ändern …"), .symbol = "text_bearbeiten", .aktiv = frei});
    zeilen.push_back({.id = "loeschen", .text = tr("Löschen"), .symbol = "loeschen", .aktiv = frei});
  }
  const auto wahl = co_await menueZeigen(neben, std::move(zeilen));
  if (!wahl || !e->gezeigt()) co_return;
  if (*wahl == "antworten") {
    co_await antwortErfragen(std::move(k));
  } else if (*wahl == "text") {
    co_await textErfragen(std::move(k));
  } else if (*wahl == "loeschen") {
    loeschen(k);
  } else {
    // Every id not named above ends up here as a status, so a new row needs its own branch before
    // this one.
    statusSetzen(k, kommentarStatusAusPdf(wahl->substr(wahl->find(':') + 1)));
  }
}

// Opens windows for own comments and returns their number; foreign ones are not in it, even when
// the sidebar is opened for them. With `nurNichtLeere`, an own comment counts if it has text other
// than spaces or at least one answer.
int KommentarBefehle::fensterOeffnen(bool nurNichtLeere) {
  const auto& ebene = *e->gewiss<AnmerkungsTeil>()->ebene;
  std::vector<AnmerkungAufSeite> liste;
  for (int seite = 0; seite < e->bearbeitung->seitenzahl(); ++seite) {
    if (e->eintrag(seite)->anmerkungen.empty()) continue;
    for (const AnmerkungPtr& a : ebene.anmerkungen(seite)) {
      if (!st().hatFenster(*a)) continue;
      if (!nurNichtLeere || !getrimmt(a->text).empty() || !a->antworten.empty()) liste.push_back({a, seite});
    }
  }
  const auto gibtEs = [&](const KommentarEintrag& k) {
    return k.fremde && (!nurNichtLeere || !k.text.empty() || !k.antworten.empty());
  };
  if (std::ranges::any_of(*eintraege(), gibtEs))  // those of other programs have their text there
    e->neu([&] {
      e->ansicht.seitenleisteGewaehlt = true;
      e->ansicht.leistenReiter = LeistenReiter::kommentare;
    });
  else if (liste.empty())
    e->meldung(tr("Keine Kommentare zum Öffnen"));
  if (!liste.empty()) {
    st().mehrereFensterOeffnen(liste);
  }
  return int(liste.size());
}

void KommentarBefehle::seitenvorschauWaehlen() {
  // Works from the selection only, so a foreign comment shown last does not count here.
  if (!st().auswahl) return e->meldung(tr("Zuerst einen Kommentar auswählen"));
  const int seite = st().auswahl->seite;
  e->neu([&] {
    e->seitenWaehlen({seite});
    e->ansicht.seitenleisteGewaehlt = true;
    e->ansicht.leistenReiter = LeistenReiter::seiten;
  });
  e->ansichtMerken();
  e->betrachter.gehZuSeite(seite);
}

// Only the two jumps are marked `nurLesen`: `springen` moves the view and the selection but edits
// no comment. Deleting returns its task, as it waits for the dialog.
std::vector<Befehl> KommentarBefehle::befehle() {
  return {{.id = "kommentar_vor",
           .symbol = "kommentar_vor",
           .titel = trSpaeter("Nächster Kommentar"),
           .aktion = [this] { springen(1); },
           .nurLesen = true},
          {.id = "kommentar_zurueck",
           .symbol = "kommentar_zurueck",
           .titel = trSpaeter("Vorheriger Kommentar"),
           .aktion = [this] { springen(-1); },
           .nurLesen = true},
          {.id = "kommentare_loeschen",
           .symbol = "loeschen",
           .titel = trSpaeter("Kommentare löschen …"),
           .aktion = [this] { return alleLoeschen(); },
           .hinweis = [] { return tr("Alle im Dokument oder auf der Seite"); }},
          {.id = "popups_oeffnen",
           .symbol = "kommentare",
           .titel = trSpaeter("Alle Pop-ups öffnen"),
           .aktion = [this] { fensterOeffnen(false); }},
          {.id = "popups_nicht_leer",
           .symbol = "kommentar_text",
           .titel = trSpaeter("Alle nicht-leeren Kommentare öffnen"),
           .aktion = [this] { fensterOeffnen(true); }},
          {.id = "popups_schliessen",
           .symbol = "kommentar_aus",
           .titel = trSpaeter("Alle Pop-ups schließen"),
           .aktion = [this] { st().alleFensterSchliessen(); }}};
}

}  // namespace ostrel
