/*
 * Carries out changes, work and messages for one document's editor. A change is framed by a
 * snapshot before it and `nachAenderung` after it, which moves the reading place, keeps what undo
 * needs, tells the parts and asks for a rebuild. Long work runs through `ausfuehren`, whose two
 * counters decide when commands and edits must wait, and signals wake those who wait. A command
 * passes `befehlen`, which first has typed text taken over and waits for running work. `beginnen`
 * must come before use and `enden` after it; the coroutine started there keeps the editor alive
 * until the document is closed.
 */
#include "widgets/kern/editor_kontext.h"

#include <algorithm>
#include <set>

#include "app/arbeitsbereich.h"
#include "app/laufende_arbeit.h"
#include "betrachter/sichtbarer_text.h"
#include "data/plattform/protokoll.h"
#include "l10n/lesbar.h"
#include "l10n/sprache.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/tastatur.h"
#include "ui/eingabe_fragen.h"
#include "ui/rueckfragen.h"
#include "widgets/kern/anzeige_dokument.h"
#include "widgets/kern/ausgabe.h"
#include "widgets/kern/gezeigter_text.h"

namespace ostrel {
namespace {

constexpr int MELDUNG_FOLGT_MS = 1000;  // after a change, the message that tells of it

// Where the drawings of a page differ; empty when something else does.
PdfRechteck geaendertesIn(const SeitenEintrag& alt, const SeitenEintrag& neu) {
  PdfRechteck aus = PdfRechteck::ausPunkten({});
  // Drawings are compared by pointer, so an edited one that was replaced by a new object counts
  // twice, with its old and its new outline. One moved from x 10–20 to x 50–60 gives an area from
  // 10 to 60.
  const auto dazu = [&](const SeitenEintrag& von, const SeitenEintrag& nicht) {
    const std::set<AnmerkungPtr> da(nicht.anmerkungen.begin(), nicht.anmerkungen.end());
    for (const AnmerkungPtr& a : von.anmerkungen)
      if (!da.contains(a)) aus = aus.vereint(a->umriss());
  };
  dazu(alt, neu);
  dazu(neu, alt);
  return aus;
}

// One step too many must not take back unseen what lies on another page.
void geaendertesZeigen(const BetrachterSteuerung& b, const SeitenListe& vorher, const SeitenListe& jetzt) {
  // With another number of pages, equal indexes no longer mean equal pages, so the view stays
  // where it is.
  if (!b.bereit() || vorher.size() != jetzt.size()) return;
  std::optional<std::pair<int, PdfRechteck>> erstes;
  for (size_t i = 0; i < jetzt.size(); ++i) {
    if (vorher[i] == jetzt[i]) continue;
    if (vorher[i]->kennung != jetzt[i]->kennung) return;  // pages have changed places
    PdfRechteck wo = geaendertesIn(*vorher[i], *jetzt[i]);
    // The page differs, but not in its drawings: the whole page counts as the changed place.
    if (wo.leer()) wo = {0, 0, jetzt[i]->seite->width(), jetzt[i]->seite->height()};
    // One changed place in view is enough to leave the view alone. If pages 2 and 5 changed and 5
    // is seen, page 2 is remembered first, but the return here drops it.
    if (b.imBlick(int(i), wo)) return;
    if (!erstes) erstes = {int(i), wo};
  }
  if (erstes) b.gehZuRechteck(erstes->first, erstes->second);
}

}  // namespace

EditorKontext::EditorKontext(std::shared_ptr<PdfBearbeitung> dokument, std::function<void()> beiTitel)
    : bearbeitung(std::move(dokument)),
      anzeige(std::make_shared<AnzeigeDokument>(bearbeitung)),
      _beiTitel(std::move(beiTitel)) {
  sichtbarerText() = gezeigterText;
  // No work is running yet, so both signals begin as set; `ausfuehren` puts fresh ones in their
  // place when work starts.
  _frei.setzen(0);
  _umgebaut.setzen(0);
}
EditorKontext::~EditorKontext() = default;

// ---------------------------------------------------------------- life

void EditorKontext::beginnen(std::vector<std::shared_ptr<EditorTeil>> teile, std::function<void()> f) {
  // From here on `gezeigt()` is true, since it asks for nothing but this function.
  bauen = std::move(f);
  _teile = std::move(teile);
  // The head as it is now, so that the first `neu` does not report a change of title that never
  // happened.
  _kopf = {bearbeitung->ungespeichert(), bearbeitung->name, bearbeitung->pfad, bearbeitung->seitenzahl()};
  anzeige->wichtigste = [this] { return seitenIndex(); };
  anzeige->angleichen();  // the screen is being built already: no need to tell it
  anzeige->beiNeu = [this] { neu(); };
  anzeige->beiFehler = [this](const std::exception_ptr& fehler) {
    FehlerProtokoll::schreiben(fehler, "Editor");
    meldung(tr("Fehler: {0}", {fehlerText(fehler)}), {.fehler = true});
  };
  // The document keeps this function and the editor keeps the document: a strong pointer here
  // would be a ring that holds both in memory.
  bearbeitung->beiHinweisen = [ich = weak_from_this()](std::vector<std::string> hinweise) {
    if (const auto e = ich.lock(); e && e->gezeigt()) starten(e->hinweiseZeigen(std::move(hinweise), tr("Hinweise")));
  };
  // The commands of all parts are gathered before any part starts, so `start` can already look up
  // those of the others.
  for (const auto& t : _teile)
    for (Befehl& b : t->befehle()) _befehle.push_back(std::move(b));
  for (const auto& t : _teile) t->start();
}

// Ends the screen's part at once and leaves the closing of the document to a coroutine. Parts hold
// the editor by a strong pointer and the editor holds them, so emptying the list is also what lets
// both be freed.
void EditorKontext::enden() {
  // Nobody will see the result of long work on the document; what only reads it writes files.
  if (const auto abbruch = _abbruch.lock(); abbruch && _auftraege > _lesende) *abbruch = true;
  // `gezeigt()` is false from here on: `neu` does nothing more, and coroutines that ask after a
  // wait give up.
  bauen = nullptr;
  if (_angebot) ostrel::meldungSchliessen(_angebot->first);
  anzeige->enden();
  kontextmenue = nullptr;
  verweis = nullptr;
  lesezeichenVorschlagen = nullptr;
  neuesDokumentAus = nullptr;
  stempelAus = nullptr;
  adresse = nullptr;
  _befehle.clear();
  // The list is emptied before the parts hear of the end, so a part that asks for another one in
  // `ende` finds none.
  for (const auto& t : std::exchange(_teile, {})) t->ende();
  // Whatever still works on the document may finish first.
  starten([](EditorPtr ich) -> Aufgabe<> {
    // The order counts: jobs may still use the document, and so may the drawing up of pages, so
    // both are waited for before it is disposed of. The editor comes as a parameter because a
    // coroutine's parameters outlive the lambda, while captures would go with it.
    co_await ich->frei();
    co_await ich->anzeige->abwarten();
    co_await ich->bearbeitung->dispose();
  }(shared_from_this()));
}

void EditorKontext::neu() {
  if (!bauen) return;
  bauen();
  Kopf kopf{bearbeitung->ungespeichert(), bearbeitung->name, bearbeitung->pfad, bearbeitung->seitenzahl()};
  if (_kopf == kopf) return;
  // Stored before the callback, so that a `neu` called from within it finds nothing new and does
  // not call it again.
  _kopf = std::move(kopf);
  if (_beiTitel) _beiTitel();
}

// ---------------------------------------------------------------- changing the document

// The reading view comes back from the page sorter to the page that it showed, or to the next one that is left.
void EditorKontext::leseortNachziehen(const SeitenListe& vorher) {
  const int letzte = bearbeitung->seitenzahl() - 1;
  // Maps an old index to a new one by way of `kennung`. Of five pages, index 2 is deleted while it
  // is read: old page 3 is the next one left and now stands at 2, so the answer is 2. If index 4
  // goes, none follows and the new last page, 3, is taken.
  const auto jetzt = [&](int i) {
    for (size_t k = size_t(i); k < vorher.size(); ++k)
      if (const auto da = seiteMit(vorher[k]->kennung)) return *da;
    return letzte;
  };
  // Without a viewer nobody reports the current page, so the remembered one has to be moved by
  // hand.
  if (!betrachter.bereit()) _seite = jetzt(_seite);
  betrachter.seitenGewandert(jetzt, letzte + 1);
  zweiter.seitenGewandert(jetzt, letzte + 1);
}

// The common end of `aendern`, `aendernMit` and `aendernGleich`, also reached when the change
// failed, since part of it may have happened. `davor` must have been taken before the change
// began.
void EditorKontext::nachAenderung(const Davor& davor) {
  const SeitenStand& vorher = davor.stand.eintraege;
  if (vorher != bearbeitung->stand()) leseortNachziehen(*vorher);
  PdfBearbeitung::Speicherstand jetzt = bearbeitung->speicherstand();
  if (_angebot && _angebot->second != jetzt) {  // its button would do nothing
    ostrel::meldungSchliessen(_angebot->first);
    _angebot.reset();
  }
  if (jetzt != davor.stand) meldungenSchliessen(tr("Rückgängig"));  // they offer what was done before
  if (jetzt != davor.stand) Tastatur::instanz().seitTippenGeaendert = true;
  if (!_nimmtZurueck && jetzt != davor.stand) {
    // A new change ends what could be done again: changes beside the pages that were taken back
    // are forgotten. Undo and redo themselves skip this block.
    std::erase_if(_beiseite, [](const Beiseite& b) { return b.zurueckgenommen; });
    // The old state with the new pages. If it equals the present state, the change touched the
    // pages alone and the document's own undo list covers it; otherwise something beside them
    // changed and is kept here.
    PdfBearbeitung::Speicherstand nurSeiten = davor.stand;
    nurSeiten.eintraege = jetzt.eintraege;
    if (nurSeiten != jetzt) {
      // The oldest entry makes room, so this list grows no longer than the limit of the document's
      // steps.
      if (_beiseite.size() >= PdfBearbeitung::maxSchritte) _beiseite.erase(_beiseite.begin());
      // `jetzt` is moved away here and must not be read further down.
      _beiseite.push_back({davor, {std::move(jetzt), bearbeitung->angabenstand()}});
      _ohneMeldungBis = Schleife::instanz().jetzt() + MELDUNG_FOLGT_MS;
    }
  }
  if (gezeigt()) {
    anzeige->angleichen();
    // Goes through a copy, because a part may react in a way that changes the list, such as
    // closing the editor.
    for (const auto& t : std::vector(_teile)) t->geaendert(vorher);
  }
  neu();
}

void EditorKontext::aendern(const std::function<void()>& aenderung) {
  const Davor vorher = davor();
  try {
    aenderung();
  } catch (...) {
    // The change may have come half way before it threw, so the view and the parts are brought in
    // line before the error goes on.
    nachAenderung(vorher);
    throw;
  }
  nachAenderung(vorher);
}

Aufgabe<bool> EditorKontext::aendernMit(std::function<Aufgabe<>()> aenderung) {
  const Davor vorher = davor();
  // Needs no try: `ausfuehren` turns errors into false, so the line after it is always reached.
  const bool gut = co_await ausfuehren(std::move(aenderung));
  nachAenderung(vorher);
  co_return gut;
}

Aufgabe<> EditorKontext::aendernGleich(std::function<Aufgabe<>()> aenderung) {
  const Davor vorher = davor();
  // Several of these may overlap. The first one lays out a fresh signal, and the last to arrive
  // sets it.
  if (_kommende++ == 0) _angekommen = {};
  std::exception_ptr fehler;
  try {
    co_await aenderung();
  } catch (...) {
    // Kept until the counter is down and the parts have been told; otherwise `angekommen` would
    // wait for ever after a failure.
    fehler = std::current_exception();
  }
  if (--_kommende == 0) _angekommen.setzen(0);
  nachAenderung(vorher);
  if (fehler) std::rethrow_exception(fehler);
}

Aufgabe<> EditorKontext::angekommen() {
  while (_kommende > 0) co_await Signal<int>(_angekommen);
}

void EditorKontext::rueckgaengig() {
  // A change is still on its way, and undo would take back the one before it. So it waits and then
  // calls itself again, which checks everything anew.
  if (_kommende > 0)
    return starten([](EditorPtr ich) -> Aufgabe<> {
      co_await ich->angekommen();
      ich->rueckgaengig();
    }(shared_from_this()));
  if (beschaeftigt()) return;
  // Changes beside the pages come first: if the document is just as one of them left it, that one
  // was the last. Otherwise the page list has its turn.
  if (const auto b = zuletztBeiseite(true)) return beiseiteWechseln(*b);
  if (bearbeitung->kannRueckgaengig()) ohneMerken([this] { bearbeitung->rueckgaengig(); });
}
void EditorKontext::wiederholen() {
  if (beschaeftigt()) return;
  if (const auto b = zuletztBeiseite(false)) return beiseiteWechseln(*b);
  if (bearbeitung->kannWiederholen()) ohneMerken([this] { bearbeitung->wiederholen(); });
}
bool EditorKontext::kannRueckgaengig() const { return bearbeitung->kannRueckgaengig() || zuletztBeiseite(true); }
bool EditorKontext::kannWiederholen() const { return bearbeitung->kannWiederholen() || zuletztBeiseite(false); }

// Runs a step of undo or redo as an ordinary change, but with the flag that keeps `nachAenderung`
// from recording it as a new one.
void EditorKontext::ohneMerken(const std::function<void()>& schritt) {
  const SeitenStand vorher = bearbeitung->stand();
  _nimmtZurueck = true;
  aendern(schritt);
  _nimmtZurueck = false;
  if (gezeigt()) geaendertesZeigen(betrachter, *vorher, *bearbeitung->stand());
}

// For undo, looks for an entry still in force whose result is the present state; for redo, for one
// taken back whose starting point is the present state. A page change made since then alters the
// state, so the entry rests until the page list has gone back to it.
std::optional<size_t> EditorKontext::zuletztBeiseite(bool zurueck) const {
  const auto jetzt = bearbeitung->speicherstand();
  const auto b = std::ranges::find_if(_beiseite, [&](const Beiseite& b) {
    return b.zurueckgenommen != zurueck && (zurueck ? b.danach : b.davor).stand == jetzt;
  });
  return b == _beiseite.end() ? std::nullopt : std::optional(size_t(b - _beiseite.begin()));
}

void EditorKontext::beiseiteWechseln(size_t welche) {
  // The reference stays valid through the step, since `nachAenderung` leaves the list alone while
  // `_nimmtZurueck` is set.
  Beiseite& b = _beiseite[welche];
  const bool zurueck = !b.zurueckgenommen, seiten = b.davor.stand.eintraege != b.danach.stand.eintraege;
  ohneMerken([&] {
    // If the change touched pages as well, the page list has a step for it, which must go along or
    // the two would drift apart.
    if (seiten) zurueck ? bearbeitung->rueckgaengig() : bearbeitung->wiederholen();
    bearbeitung->angabenZurueck((zurueck ? b.davor : b.danach).angaben);
  });
  b.zurueckgenommen = zurueck;
  _ohneMeldungBis = 0;  // what is told now is about this one
  // Nothing in the window shows that passwords are gone, or cleaned names are there again.
  if (const std::string text = b.meldung; !text.empty()) meldung(zurueck ? tr("Zurückgenommen: {0}", {text}) : text);
}

std::function<void()> EditorKontext::rueckgaengigFuerLetzten() {
  // The state is taken now and compared when the button is pressed: after any other change the
  // button does nothing, instead of undoing the wrong thing.
  return [ich = weak_from_this(), stand = bearbeitung->speicherstand()] {
    const auto e = ich.lock();
    if (e && e->gezeigt() && e->_kommende == 0 && e->bearbeitung->speicherstand() == stand) e->rueckgaengig();
  };
}

// ---------------------------------------------------------------- questions

void EditorKontext::nachVorn() { Arbeitsbereich::instanz().nachVorn(*bearbeitung); }

Aufgabe<> EditorKontext::vorn() {
  Arbeitsbereich& a = Arbeitsbereich::instanz();
  while (gezeigt() && !a.istVorn(*bearbeitung)) {
    // A signal stays set once it was set, so each round needs its own.
    const Signal<int> wechsel;
    const Abo abo = a.hoeren([wechsel] { wechsel.setzen(0); });
    co_await wechsel;
  }
}

Aufgabe<std::string> EditorKontext::entscheiden(Entscheidung frage) {
  nachVorn();
  frage.dokument = bearbeitung->name;
  return ostrel::entscheiden(std::move(frage));
}

Aufgabe<bool> EditorKontext::bestaetigen(std::string text, std::string titel, std::string ok) {
  nachVorn();
  return ostrel::bestaetigen(std::move(text), std::move(titel), std::move(ok), bearbeitung->name);
}

Aufgabe<> EditorKontext::hinweiseZeigen(std::vector<std::string> hinweise, std::string titel) {
  co_await vorn();
  if (gezeigt()) co_await ostrel::hinweiseZeigen(std::move(hinweise), std::move(titel), bearbeitung->name);
}

// ---------------------------------------------------------------- work and messages

Aufgabe<bool> EditorKontext::ausfuehren(std::function<Aufgabe<>()> arbeit, bool liest) {
  // The first job lays out a fresh signal for `frei`; later ones join it, so those who wait see
  // the end of them all.
  if (_auftraege++ == 0) _frei = {};
  // True when this job is the first that changes the document. With two readers running, both
  // counters are 2; this job makes it 3 = 2 + 1. A second one makes it 4, and those who wait keep
  // their signal.
  if (!liest && _auftraege == _lesende + 1) _umgebaut = {};
  _lesende += liest;
  neu();
  // Lets others end this job: true when there was a flag to set, false when the work cannot be
  // stopped.
  const LaufendeArbeit eintrag(bearbeitung->name, [this] {
    const auto abbruch = _abbruch.lock();
    return abbruch && (*abbruch = true);
  });
  bool gut = true;
  try {
    co_await arbeit();
  } catch (const Abgebrochen&) {
    // The user ended it, which is no error: nothing is logged, and `schritte` tells of it.
    gut = false;
  } catch (...) {
    gut = false;
    FehlerProtokoll::schreiben(std::current_exception(), "Editor");
    meldung(tr("Fehler: {0}", {fehlerText()}), {.fehler = true});
  }
  // The counters go down only after the error was told: `meldung` still speaks for a closed tab
  // while a reading job is counted. `_lesende` goes first, so that `imUmbau` below compares
  // matching numbers.
  _lesende -= liest;
  if (--_auftraege == 0) _frei.setzen(0);
  if (!imUmbau()) _umgebaut.setzen(0);
  neu();
  co_return gut;
}

Aufgabe<> EditorKontext::frei() {
  while (beschaeftigt()) co_await Signal<int>(_frei);
}
Aufgabe<> EditorKontext::nachUmbau() {
  while (imUmbau()) co_await Signal<int>(_umgebaut);
}

bool EditorKontext::fortschritt() const { return beschaeftigt() || anzeige->schreibt(); }

// The returned function and its copies share one `Lauf`; when the last copy goes, its destructor
// closes the progress message. `text` is only a view and has to outlive them.
std::function<void(int, int)> EditorKontext::schritte(std::string_view text) {
  struct Lauf {
    std::weak_ptr<EditorKontext> editor;
    bool abbruch = false;
    ~Lauf() {
      const auto e = editor.lock();
      if (!e) return;
      e->meldungSchliessen();
      if (abbruch) e->meldung(tr("Abgebrochen"));
    }
  };
  const std::shared_ptr<Lauf> lauf(new Lauf{weak_from_this()});
  // Points to the flag but shares ownership with the whole `Lauf`, so `_abbruch` expires when the
  // work lets go of its function. That is how others know whether something can be stopped.
  _abbruch = std::shared_ptr<bool>(lauf, &lauf->abbruch);
  return [lauf, text](int nummer, int anzahl) {
    // Stopping takes effect at the next step, not in the midst of one; `ausfuehren` catches the
    // exception.
    if (lauf->abbruch) throw Abgebrochen();
    if (const auto e = lauf->editor.lock())
      e->meldung(tr(text, {std::to_string(nummer), std::to_string(anzahl)}), {.abbrechen = [l = std::weak_ptr(lauf)] {
                   if (const auto da = l.lock()) da->abbruch = true;
                 }});
  };
}

void EditorKontext::meldung(std::string text, EditorMeldung art) {
  if (!gezeigt() && _lesende == 0) return;  // files that are being written outlast the tab
  // The deadline serves one message and is cleared by whichever comes first, even one that is too
  // late.
  const bool folgt = std::exchange(_ohneMeldungBis, 0) > Schleife::instanz().jetzt();
  if (const auto b = folgt && !art.abbrechen && !art.fehler ? zuletztBeiseite(true) : std::nullopt) {
    // Kept without the document's name, to be told again when this change is taken back or done
    // again.
    _beiseite[*b].meldung = text;
    if (!art.rueckgaengig) art.rueckgaengig = rueckgaengigFuerLetzten();
  }
  // What has a button waits for its tab; all else is told at once.
  const bool wartet = gezeigt() && (art.rueckgaengig || art.abbrechen);
  if (!wartet && !Arbeitsbereich::instanz().istVorn(*bearbeitung) && text.find(bearbeitung->name) == std::string::npos)
    text = bearbeitung->name + ": " + text;
  MeldungArt m{.ms = art.fehler ? 8000 : 4000,
               .fehler = art.fehler,
               .von = wartet && Arbeitsbereich::instanz().aktiverTab() ? bearbeitung.get() : nullptr};
  // A button makes the message stay, by a time of 0. If both are given, the second call replaces
  // the first, so Cancel wins over Undo.
  const auto knopf = [&](std::string aktion, std::function<void()> bei) {
    if (!bei) return;
    m.aktion = std::move(aktion);
    m.bei = std::move(bei);
    m.ms = 0;
  };
  // Has to be read before the next line moves the function away.
  m.schliessbar = bool(art.rueckgaengig);
  knopf(tr("Rückgängig"), std::move(art.rueckgaengig));
  knopf(tr("Abbrechen"), std::move(art.abbrechen));
  const bool angebot = m.schliessbar;
  meldungZeigen(std::move(text), std::move(m));
  _meldung = letzteMeldung();
  _meldungBleibt = art.fehler;
  // Remembered with the state it belongs to, so that `nachAenderung` can close the offer once the
  // document differs.
  _angebot = angebot ? std::optional(std::pair(_meldung, bearbeitung->speicherstand())) : std::nullopt;
}

void EditorKontext::meldungSchliessen() {
  if (!_meldungBleibt) ostrel::meldungSchliessen(std::exchange(_meldung, 0));
}

std::string EditorKontext::basisName() const { return ohnePdf(bearbeitung->name); }

bool EditorKontext::darfAendern() {
  const bool darf = bearbeitung->rechte().aendern;
  if (!darf)
    meldung(tr("Die Berechtigungen dieses PDFs erlauben keine Änderungen") + ". " +
            tr("Das Berechtigungs-Kennwort lässt sich unter \"Kennwortschutz …\" eingeben"));
  return darf;
}
bool EditorKontext::darfBeigabenAendern() {
  // The same permission as for pages, but told as an error: it stays twice as long, and
  // `meldungSchliessen` leaves it.
  const bool darf = bearbeitung->rechte().aendern;
  if (!darf) meldung(tr("Das PDF erlaubt keine Änderungen"), {.fehler = true});
  return darf;
}
bool EditorKontext::darfKommentieren() {
  const bool darf = bearbeitung->rechte().kommentieren;
  if (!darf) meldung(tr("Das PDF erlaubt keine Änderungen"));
  return darf;
}

Aufgabe<std::optional<std::string>> EditorKontext::textErfragen(std::string titel, std::string vorgabe) {
  return ostrel::textErfragen(std::move(titel), std::move(vorgabe));
}

Aufgabe<bool> EditorKontext::ohneSchutzErlaubt() {
  // Either sign of protection is enough to ask; without both, the answer is yes with no question.
  if (!bearbeitung->schutz() && !bearbeitung->verschluesselt()) co_return true;
  co_return co_await bestaetigen(tr("Das Original ist kennwortgeschützt. Diese Ausgabe ist es nicht: Wer die Datei "
                                    "bekommt, kann sie ohne Kennwort öffnen."),
                                 tr("Ohne Kennwortschutz ausgeben?"), tr("Trotzdem ausgeben"));
}

Aufgabe<std::optional<double>> EditorKontext::streckeErfragen() {
  return zahlErfragen({.titel = tr("Maßstab kalibrieren"),
                       .hilfe = tr("Wie lang ist die gezogene Strecke in Wirklichkeit?"),
                       .dahinter = "m",
                       .min = 0.001,
                       .nachkomma = 3});
}

Aufgabe<Inhalt> EditorKontext::inhalt() {
  const int lesezeichen = bearbeitung->staende().lesezeichen;
  // The key is the page state and the count for bookmarks; a change in either one leads to a new
  // reading.
  if (!_inhalt || _inhalt->seiten != bearbeitung->stand() || _inhalt->lesezeichen != lesezeichen) {
    _inhalt = Inhaltsstand{bearbeitung->stand(), lesezeichen, {}};
    starten([](EditorPtr ich, Signal<std::function<Inhalt()>> fertig) -> Aufgabe<> {
      try {
        // The signal carries a function, so it can deliver a result or an error. All who ask for
        // the same state share one reading, and a failure is thrown to each of them.
        fertig.setzen([inhalt = co_await ich->bearbeitung->inhalt()] { return inhalt; });
      } catch (const std::exception&) {
        FehlerProtokoll::schreiben(std::current_exception(), "Editor");
        fertig.setzen([fehler = std::current_exception()]() -> Inhalt { std::rethrow_exception(fehler); });
      }
    }(shared_from_this(), _inhalt->inhalt));
  }
  // A copy, because another call may replace `_inhalt` during the wait; this caller still gets the
  // contents of the state it asked about.
  const auto fertig = _inhalt->inhalt;
  co_return (co_await fertig)();
}

Knoten EditorKontext::platz(EditorPlatz platz) const {
  for (const auto& t : _teile)
    if (Knoten k = t->bauen(platz)) return k;
  return nullptr;
}

// ---------------------------------------------------------------- commands

const Befehl* EditorKontext::befehl(std::string_view id) const {
  // The pointer reaches into `_befehle` and is void once `enden` has cleared the list, so look it
  // up again after a wait.
  const auto b = std::find_if(_befehle.begin(), _befehle.end(), [&](const Befehl& x) { return x.id == id; });
  return b == _befehle.end() ? nullptr : &*b;
}

bool EditorKontext::erlaubt(const Befehl& b) const {
  return b.aktion && (!beschaeftigt() || b.auchBeschaeftigt) && (!b.nurLesen || ansicht.modus == EditorModus::lesen) &&
         (!b.aktiv || b.aktiv());
}

bool EditorKontext::befehlen(std::string_view id) {
  const Befehl* b = befehl(id);
  if (!b) return false;
  if (!erlaubt(*b)) {
    if (beschaeftigt() && !b->auchBeschaeftigt && _abbruch.expired())  // else its progress is shown, with a button
      meldung(tr("Bitte warten, bis die laufende Bearbeitung fertig ist"));
    return false;
  }
  if (b->auchBeschaeftigt) {
    _ohneMeldungBis = 0;  // its messages are about itself: "Saved" takes nothing back
    // Runs a copy of the action: it may close the editor, which clears the list that holds the
    // original.
    Rueckruf<>(b->aktion)();
    return true;
  }
  // Buttons and menus leave the focus in a text field, whose page may be turned, cut out or cropped next. When nothing
  // is being typed, the command runs at once.
  starten([](EditorPtr e, std::string id) -> Aufgabe<> {
    if (!e->befehl(id)->tippenBleibt) co_await eingabenUebernehmen(e);
    co_await e->frei();
    // Looked up and checked anew, since the tab may have closed or the command become unusable
    // during the waits. `gezeigt()` is asked first, as the pointer is null after the end.
    const Befehl* b = e->befehl(id);
    if (!e->gezeigt() || !e->erlaubt(*b)) co_return;
    e->_ohneMeldungBis = 0;
    Rueckruf<>(b->aktion)();
  }(shared_from_this(), std::string(id)));
  // True means accepted: the command may still be waiting, and is dropped if it can no longer be
  // used then.
  return true;
}

void EditorKontext::kommentareSetzen(bool aus) {
  neu([&] { ansicht.kommentareAus = aus; });
  for (const auto& t : std::vector(_teile)) t->kommentareGezeigt(!aus);
}

bool EditorKontext::geste(Geste geste) {
  // Stops long work first. Once that was asked for, a second cancel goes on to the parts.
  if (const auto abbruch = _abbruch.lock(); abbruch && !*abbruch && geste == Geste::abbrechen) return *abbruch = true;
  const auto teile = _teile;
  if (std::any_of(teile.begin(), teile.end(), [&](const auto& t) { return t->geste(geste); })) return true;
  if (geste == Geste::abbrechen && ansicht.lesemodus && ansicht.modus == EditorModus::lesen) {
    neu([&] { ansicht.lesemodus = false; });
    return true;
  }
  // Comes after the parts, so only a copy that none of them handled gets here. If the permissions
  // forbid copying, the user is told and the gesture counts as done.
  if (geste != Geste::kopieren || ansicht.modus != EditorModus::lesen || bearbeitung->rechte().kopieren) return false;
  meldung(tr("Die Berechtigungen dieses PDFs erlauben kein Kopieren"));
  return true;
}

}  // namespace ostrel
