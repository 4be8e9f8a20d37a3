/*
 * Saves the open document to its own file or to a new one, with questions before and a message
 * after. vomMenschen() leads to speichern(), which settles the target first, or to
 * speichernUnter(), which asks for a place; both let the parts object through darfSpeichern() and
 * meet in schreibenNach(). From there schreiben() makes the bytes and einsetzen() puts them on the
 * drive. _schreibt is set during that last step alone and lets people queue another save or go
 * elsewhere. Hints wait in _ungelesen until hinweiseLesen() shows them.
 */
#include "widgets/ausgabe/speicher_befehle.h"

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <set>

#include "app/datei_dialoge.h"
#include "data/dokument/handschrift.h"
#include "data/dokument/veraltete_zahlen.h"
#include "data/dokument/verborgene_feldtexte.h"
#include "data/dokument/verdecktes.h"
#include "data/plattform/datei_aktionen.h"
#include "data/plattform/einstellungen.h"
#include "data/plattform/protokoll.h"
#include "grund/datei.h"
#include "grund/muster.h"
#include "grund/text.h"
#include "l10n/lesbar.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"
#include "ui/rueckfragen.h"
#include "widgets/anmerkungsebene/sicht.h"
#include "widgets/kern/anzeige_dokument.h"
#include "widgets/kern/ausgabe.h"
#include "widgets/kern/fruehere_texte.h"
#include "widgets/kern/geschwaerztes.h"

namespace ostrel {
namespace {

// As many names of empty required fields as a question lists; further ones become " …".
constexpr size_t MEISTE_NAMEN = 8;

// Footers often tell the name of their file, or of the one that it was made from.
Aufgabe<bool> nennenDatei(EditorPtr e, std::string name) {
  constexpr size_t SEITEN = 5;  // they are on all
  // The name is taken without its ending, since a page may name the source: after "akte.pdf",
  // "akte.docx" counts, too. The part in front keeps longer names out, such as "neu-akte.pdf".
  const Muster datei("(?<![\\p{L}\\d_-])" + Muster::woertlich(std::filesystem::path(name).stem().string()) +
                     "\\.(pdf|docx?|odt|xlsx?|ods|pptx?|indd)\\b");
  co_await e->anzeige->abwarten();  // headers of ours have the new one
  std::vector<PdfPagePtr> seiten = e->anzeige->seiten();
  // The minimum keeps resize from adding null pages to a document with fewer than five.
  seiten.resize(std::min(seiten.size(), SEITEN));
  for (const PdfPagePtr& seite : seiten)
    if (const auto text = co_await seite->loadText(); text && datei.suchen(text->fullText)) co_return true;
  co_return false;
}

// The annotations of all pages by pointer, to tell later which ones were not there at the last
// look.
std::set<AnmerkungPtr> formen(const SeitenListe& seiten) {
  std::set<AnmerkungPtr> aus;
  for (const SeitenEintragPtr& s : seiten) aus.insert(s->anmerkungen.begin(), s->anmerkungen.end());
  return aus;
}

}  // namespace

// Both commands stay usable while a save is being written, although the editor is busy then;
// frei() makes that exception.
std::vector<Befehl> SpeicherBefehle::befehle() {
  return {{.id = "speichern",
           .symbol = "speichern",
           .titel = trSpaeter("Speichern"),
           .aktion = [this] { return vomMenschen(false); },
           .kuerzel = "Strg+S",
           .aktiv = [this] { return frei(); },
           .auchBeschaeftigt = true},
          {.id = "speichern_unter",
           .symbol = "speichern_unter",
           .titel = trSpaeter("Speichern unter"),
           .aktion = [this] { return vomMenschen(true); },
           .kuerzel = "Strg+Umschalt+S",
           .aktiv = [this] { return frei(); },
           .auchBeschaeftigt = true}};
}

// What the document brought along counts as known, so that the first plain save tells just what
// was added since.
void SpeicherBefehle::start() {
  const std::vector<std::string> vorgaben = getippteVorgaben(e->bearbeitung->eintraege());
  _genanntes.insert(vorgaben.begin(), vorgaben.end());
  _gepruefte = formen(e->bearbeitung->eintraege());
}

// Lines of a message about what can be read in the file though no page shows it. What was so before is told only when a
// copy is made.
Aufgabe<std::string> SpeicherBefehle::nichtGezeigtes(bool kopie) {
  std::string aus;
  if (const auto fruehere = e->teil<FruehereTexte>()) fruehere->gespeichert();
  // The insert stands first so that a text is noted as told for copies as well; the other way
  // round, the next plain save would tell it again.
  const auto neu = [&](const std::string& t) { return _genanntes.insert(t).second || kopie; };
  const std::vector<std::string> vorgaben = getippteVorgaben(e->bearbeitung->eintraege());
  // Counting runs through all entries and so notes each of them. A search that stops at the first
  // new one would leave the rest to be told at later saves.
  if (std::ranges::count_if(vorgaben, neu) > 0) aus += "\n" + vorgabenHinweis(e->bearbeitung->eintraege());
  // The set is exchanged before the wait below, so a shape drawn during the wait is still unknown
  // at the next save and gets looked at then.
  const std::set<AnmerkungPtr> gepruefte = std::exchange(_gepruefte, formen(e->bearbeitung->eintraege()));
  const std::string verdecktes = co_await verdecktesHinweis(
      e->bearbeitung, [&](int, const AnmerkungPtr& a) { return kopie || (a && !gepruefte.contains(a)); });
  if (!verdecktes.empty() && neu(verdecktes)) aus += "\n" + verdecktes;
  for (const std::string& satz : std::vector{co_await ueberschriebenesHinweis(e, e->bearbeitung->eintraege()),
                                             geschwaerztesHinweis ? co_await geschwaerztesHinweis() : std::string()})
    if (!satz.empty() && neu(satz)) aus += "\n" + satz;
  if (kopie)  // people cut pages, hide notes and layers, and take the new file for one without them
    for (const std::string& satz : std::vector{co_await abgeschnittenesHinweis(e->bearbeitung),
                                               ausgeblendetesGehtMit(*e), ebenenHinweis(e->bearbeitung->ebenen())})
      if (!satz.empty()) aus += "\n" + satz;
  co_return aus;
}

Aufgabe<bool> SpeicherBefehle::darfSpeichern() {
  // Text still being typed goes into the document first, so that the checks see it.
  co_await eingabenFesthalten(e);
  // The list is copied, as the questions wait for people and the editor may change meanwhile. The
  // first part that refuses ends the round, and so does a tab that is no longer shown.
  const auto teile = e->teile();
  for (const auto& t : teile)
    if (!co_await t->vorDemSpeichern() || !e->gezeigt()) co_return false;
  co_return e->gezeigt();
}

bool SpeicherBefehle::frei() const { return !e->beschaeftigt() || _schreibt; }

// Pressing save while one is being written just sets _nochmal. Three presses thus lead to one
// further save, and it is dropped if the first one fails.
Aufgabe<> SpeicherBefehle::vomMenschen(bool unter) {
  if (_schreibt && !unter) {  // what was done since the first began is to be saved, too
    _nochmal = true;
    co_return;
  }
  bool gut = co_await (unter ? speichernUnter() : speichern());
  while (std::exchange(_nochmal, false) && gut) gut = co_await speichern();
  if (_ungelesen.empty()) co_return;
  co_await e->vorn();  // the notes wait until somebody is in the tab again
  co_await hinweiseLesen();
}

// True when hints were shown, also if another caller was showing them and this one just waited for
// the end.
Aufgabe<bool> SpeicherBefehle::hinweiseLesen() {
  if (_wirdGelesen) {
    // A copy of the signal, because the field is emptied before the signal is set.
    const Signal<int> gelesen = *_wirdGelesen;
    co_await gelesen;
    co_return true;
  }
  if (_ungelesen.empty() || !e->gezeigt()) co_return false;
  _wirdGelesen.emplace();
  e->nachVorn();
  // The hints are taken out before they are shown, so those of a later save are not lost when the
  // dialog closes.
  co_await e->hinweiseZeigen(std::exchange(_ungelesen, {}), tr("Hinweise zum Speichern"));
  // Emptied first and signalled second: whoever wakes up finds no reading in progress.
  std::exchange(_wirdGelesen, std::nullopt)->setzen(0);
  co_return true;
}

// What lies in the document's place now: its own file, somebody else's, or nothing. Where its drive is away, a new file
// would vanish below it as soon as it is back.
Aufgabe<SpeicherBefehle::Ziel> SpeicherBefehle::zielKlaeren() {
  // Copies, since the document may get another path or name during the questions.
  const std::string pfad = *e->bearbeitung->pfad, name = e->bearbeitung->name;
  const Antwortknopf anderswo{"anderer_name", tr("Speichern unter"), KnopfStil::gefuellt};
  const Dateilage lage = co_await e->bearbeitung->dateilage();
  if (!e->gezeigt()) co_return Ziel::keines;
  std::string wahl;
  // A missing file is asked about just when there was one before. Otherwise the save simply
  // creates it.
  if (lage == Dateilage::weg && e->bearbeitung->dateiDamals()) {
    wahl = co_await e->entscheiden(
        {.titel = tr("Datei nicht mehr da"),
         .text = tr("{0} wurde gelöscht oder verschoben, oder das Laufwerk ist nicht verbunden.", {pfad}),
         .antworten = {{"trotzdem_speichern", tr("Trotzdem speichern")}, anderswo}});
  } else if (co_await amLaufwerk([pfad] { return schreibgeschuetzt(pfad); })) {
    // No answer replaces the file here: saving under another name or giving up are the choices.
    wahl = co_await e->entscheiden(
        {.titel = tr("Datei ist schreibgeschützt"),
         .text = tr("{0} wird nicht ersetzt. Das Dokument lässt sich unter einem anderen Namen speichern.", {name}),
         .antworten = {anderswo}});
  } else if (lage == Dateilage::veraendert) {
    wahl = co_await e->entscheiden({.titel = tr("Datei ersetzen?"),
                                    .text = tr("{0} wurde inzwischen von einem anderen Programm geändert. Beim "
                                               "Speichern gehen diese Änderungen verloren.",
                                               {name}),
                                    .antworten = {{"bestaetigen_ok", tr("Trotzdem speichern"), KnopfStil::gefahr}}});
    // There is one button, so any answer means to write here, and an empty one means it was given
    // up.
    co_return wahl.empty() ? Ziel::keines : Ziel::hier;
  } else {
    co_return Ziel::hier;
  }
  co_return wahl.empty() ? Ziel::keines : wahl == anderswo.id ? Ziel::anderswo : Ziel::hier;
}

// The state is taken now and marked as saved later. What is changed while the file is being
// written therefore still counts as unsaved.
std::function<void()> SpeicherBefehle::merker() const {
  PdfBearbeitung& b = *e->bearbeitung;
  return [&b, stand = b.speicherstand()] { b.alsGespeichertMerken(stand); };
}

// A drive may hang: whoever does not want to wait for it can go on, and save elsewhere.
Aufgabe<> SpeicherBefehle::einsetzen(std::string ziel, Bytes pdf) {
  constexpr int geduldMs = 5000;
  const Signal<int> abbruch;
  // The field and the local share one signal, so speichernUnter() can stop this write from outside
  // through _schreibt.
  _schreibt = abbruch;
  _haengt = false;
  // After 5 seconds the message offers to cancel, and _haengt lets a new target break this write
  // off. A quicker save shows nothing of this.
  const int uhr = Schleife::instanz().in(geduldMs, [this, abbruch] {
    _haengt = true;
    e->meldung(tr("{0} wird noch gespeichert. Das Laufwerk antwortet langsam.", {e->bearbeitung->name}),
               {.abbrechen = [abbruch] { abbruch.setzen(0); }});
  });
  // Runs on every way out, exceptions included. The timer must go, or its message would appear
  // after the save is over; the message is closed just if it was shown.
  struct Ende {
    SpeicherBefehle& b;
    int uhr;
    ~Ende() {
      b._schreibt.reset();
      Schleife::instanz().weg(uhr);
      if (std::exchange(b._haengt, false)) b.e->meldungSchliessen();
    }
  } const ende{*this, uhr};
  // Read before the move below, which gives the bytes away.
  const size_t groesse = pdf.size();
  try {
    co_await dateiUeberschreiben(std::move(ziel), std::move(pdf), abbruch);
  } catch (const DateiFehler& f) {
    // A full drive or a used-up quota is no plain error: the size is left in _zuGross, and the
    // exception merely ends the work. schreibenNach() then asks with keinPlatz().
    if (f.nummer != ENOSPC && f.nummer != EDQUOT) throw;
    _zuGross = groesse;
    throw Abgebrochen();  // what follows says more than an error
  }
}

// The open document holds a copy of its file that no file manager shows: people wonder where their disk has gone.
Aufgabe<bool> SpeicherBefehle::keinPlatz(std::string ziel, size_t groesse) {
  const auto frei = co_await amLaufwerk([ziel] {
    std::error_code fehler;
    return std::filesystem::space(std::filesystem::path(ziel).parent_path(), fehler).available;
  });
  // At least 1 MiB is named: 30 MiB with 10 free gives 20 MiB, but with 40 free, as under a quota,
  // the difference would be negative. If the query for space fails, its value turns into -1 here
  // and about the full size is named.
  const int64_t fehlt = std::max(int64_t(groesse) - int64_t(frei), int64_t{1} << 20);
  if (!e->gezeigt()) co_return false;
  const std::vector<std::string> angaben{DateiAktionen::dateiname(ziel), groesseText(fehlt)};
  const std::string wahl = co_await e->entscheiden(
      {.titel = tr("Der Datenträger ist voll"),
       .text = e->bearbeitung->pfad == ziel
                   ? tr("Zum Speichern von {0} fehlen {1}. Die Datei ist noch die alte.", angaben)
                   : tr("Für {0} fehlen dort {1}. Es wurde nichts gespeichert.", angaben),
       .antworten = {{"anderer_name", tr("Speichern unter"), KnopfStil::gefuellt}}});
  co_return !wahl.empty() && co_await speichernUnter();
}

// Changes the document's path only after the bytes are on the drive; up to then a failure puts the
// old name back and leaves the document as it was. What comes after the write can alter the
// message but not the result.
Aufgabe<> SpeicherBefehle::schreiben(std::string ziel) {
  // Taken before the bytes are made, so that it stands for the state they contain.
  const auto alsGespeichert = merker();
  const auto hinweise = std::make_shared<std::vector<std::string>>();
  const bool anderswo = e->bearbeitung->pfad != ziel;
  // The new name is there first: headers and footers may show it.
  const std::string alterName = e->bearbeitung->name;
  bool keinArchivMehr = false;
  if (anderswo) e->bearbeitung->name = DateiAktionen::dateiname(ziel);
  try {
    const Bytes pdf =
        co_await e->bearbeitung->speichern([hinweise](std::string h) { hinweise->push_back(std::move(h)); });
    // Asked before the path is set below, because a document without one has no earlier file to
    // compare with.
    keinArchivMehr = e->bearbeitung->pfad && e->bearbeitung->keinArchivMehr();  // a bundle never was one
    co_await einsetzen(ziel, pdf);
  } catch (...) {
    e->bearbeitung->name = alterName;
    throw;
  }
  if (anderswo) {
    e->bearbeitung->pfad = ziel;
    Einstellungen::instanz().geoeffnet(ziel);
  }
  // The file as just written is noted, so that zielKlaeren() does not take our own save for a
  // change by another program.
  co_await e->bearbeitung->dateiMerken();
  alsGespeichert();
  if (anderswo) e->anzeige->angleichen();
  VeralteteZahlen alt;
  std::string offenes;
  try {
    alt = co_await veralteteZahlen(e->bearbeitung);
    offenes = co_await nichtGezeigtes(anderswo);
    if (alterName != e->bearbeitung->name && co_await nennenDatei(e, alterName))
      offenes += "\n" + tr("Auf den Seiten steht noch der frühere Dateiname: {0}", {alterName});
  } catch (const std::exception&) {  // the file is saved, whatever its pages say
    // Logged and not passed on, or a finished save would look like a failed one.
    FehlerProtokoll::schreiben(std::current_exception(), "Seitenzahlen");
  }
  std::string meldung = !anderswo && e->bearbeitung->schutz()
                            ? tr("Gespeichert mit Kennwortschutz: {0}", {e->bearbeitung->name})
                            : tr("Gespeichert: {0}", {e->bearbeitung->name});
  if (anderswo) meldung += mitKommentaren(stummeZahl(*e->bearbeitung));  // copies and bundles go to others, too
  if (alt.seitenzahlen) meldung += ". " + tr("Die Seitenzahlen auf den Seiten stimmen nicht mehr überall");
  // A contents list with old numbers is told first; missing entries are mentioned when the numbers
  // are right.
  if (alt.verzeichnis)
    meldung += ". " + tr("Das Inhaltsverzeichnis nennt noch frühere Seitenzahlen");
  else if (alt.eintraege)
    meldung += ". " + tr("Später eingefügte Seiten fehlen im Inhaltsverzeichnis");
  if (keinArchivMehr) meldung += ". " + tr("Die Datei ist kein PDF/A mehr");
  e->meldung(meldung + offenes, {.fehler = !offenes.empty()});
  // Kept for vomMenschen(), which shows them once the tab is in front again.
  _ungelesen = *hinweise;
}

Aufgabe<bool> SpeicherBefehle::schreibenNach(std::string ziel) {
  const bool gut = co_await e->ausfuehren(
      [this, ziel] { return SpeicherVorgaenge::beobachten(schreiben(ziel), e->bearbeitung.get()); }, true);
  // Emptied while it is read, because keinPlatz() may come back here through speichernUnter() with
  // another target. The result of that second attempt is then the result of this one.
  if (const size_t groesse = std::exchange(_zuGross, 0)) co_return co_await keinPlatz(ziel, groesse);
  co_return gut;
}

Aufgabe<bool> SpeicherBefehle::speichern() {
  const auto pfad = e->bearbeitung->pfad;
  if (!pfad || pfad->empty()) co_return co_await speichernUnter();
  // The target is settled before the parts ask their questions, so nobody answers them for a file
  // that is then not written.
  const Ziel ziel = co_await zielKlaeren();
  if (ziel == Ziel::anderswo) co_return co_await speichernUnter();
  // Other work may have begun during the questions, so the editor is checked once more before the
  // write.
  if (ziel == Ziel::keines || !co_await darfSpeichern() || e->beschaeftigt()) co_return false;
  co_return co_await schreibenNach(*pfad);
}

// The place first, so that nobody waits for a file that is not wanted after all.
Aufgabe<bool> SpeicherBefehle::speichernUnter() {
  if (!frei() || !co_await darfSpeichern()) co_return false;
  e->nachVorn();
  const auto ziel = co_await pdfZielWaehlen(e->bearbeitung->name, e->bearbeitung);
  if (!ziel) co_return false;
  // Broken off just when the slow-drive message is up, and after a new place was chosen;
  // cancelling the dialog leaves the old write running, and a quick one may finish.
  if (_schreibt && _haengt) _schreibt->setzen(0);  // the drive that holds it up is not wanted any more
  // The earlier write has to be over first, as both use the same fields for their state.
  co_await e->frei();
  co_return e->gezeigt() && co_await schreibenNach(*ziel);
}

// ---------------------------------------------------------------- questions

Aufgabe<bool> SpeicherBefehle::vorDemSpeichern() {
  // The questions come one after another, and the first refusal skips the rest.
  co_return co_await pflichtfelderPruefen() && co_await schwaerzungenKlaeren(e, Ausgabeart::speichern) &&
      co_await signaturenKlaeren(e, Ausgabeart::speichern) && co_await verlustePruefen();
}

Aufgabe<bool> SpeicherBefehle::pflichtfelderPruefen() {
  std::vector<std::string> namen;
  const auto alle = e->bearbeitung->alleFelder();
  std::set<std::string> gewaehlt;  // the other buttons of the choice may be fields of their own
  for (const auto& [seite, feld] : alle)
    if (feld->an()) gewaehlt.insert(feld->name);
  // A name is listed once even if several fields bear it. Left out are choices with a button
  // already on and fields that count as filled in by hand.
  for (const auto& [seite, feld] : alle)
    if (feld->pflichtLeer() && !gewaehlt.contains(feld->name) && std::ranges::count(namen, feld->name) == 0 &&
        !vonHand(*e->eintrag(seite), *feld))
      namen.push_back(feld->name);
  if (namen.empty()) co_return true;
  // Noted before the list is cut: 12 names become 8 and " …", while exactly 8 stay without it.
  const bool mehr = namen.size() > MEISTE_NAMEN;
  if (mehr) namen.resize(MEISTE_NAMEN);
  const std::string liste = verbunden(namen, ", ") + (mehr ? " …" : "");
  const std::string wahl =
      co_await e->entscheiden({.titel = tr("Pflichtfelder leer"),
                               .text = tr("Diese Pflichtfelder sind noch nicht ausgefüllt: {0}", {liste}),
                               .antworten = {{"pflicht_trotzdem", tr("Trotzdem speichern"), KnopfStil::gefuellt}},
                               .abbrechen = tr("Zurück zum Formular")});
  co_return !wahl.empty();
}

// Said once: the saved file is without it already.
Aufgabe<bool> SpeicherBefehle::verlustePruefen() {
  std::vector<std::string> namen = e->bearbeitung->unspeicherbares();
  // Asked again as soon as the list differs from the one agreed to, for instance when something
  // else would be lost.
  if (namen.empty() || namen == _bekannteVerluste) co_return true;
  std::vector<std::string> worte;
  for (const std::string& name : namen) worte.push_back(tr(name));
  const std::string wahl =
      co_await e->entscheiden({.titel = tr("Nicht alles bleibt erhalten"),
                               .text = tr("{0} lässt sich nur neu schreiben. Dabei geht verloren: {1}",
                                          {e->bearbeitung->name, verbunden(worte, ", ")}),
                               .antworten = {{"verlust_trotzdem", tr("Trotzdem speichern"), KnopfStil::gefahr}}});
  // Remembered on consent alone, so giving up leads to the same question at the next save.
  if (!wahl.empty()) _bekannteVerluste = std::move(namen);
  co_return !wahl.empty();
}

}  // namespace ostrel
