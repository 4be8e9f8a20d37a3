/*
 * Prepares the program, opens its window, asks before it ends and waits for the last writing
 * afterwards. vorbereiten has to run before oeffnen: it loads the settings and may start reading a
 * document, and oeffnen then waits a moment for that document. einstellungenAnwenden brings the
 * settings to the screen, once before the window opens and later through a subscription. Closing
 * the window goes through darfEnden, a chain of questions in which one refusal keeps the program
 * open.
 */
#include "screens/ostrel_app.h"

#include <csignal>

#include "app/laufende_arbeit.h"
#include "betrachter/fehlende_schriften.h"
#include "data/dokument/pdf_bearbeitung.h"
#include "data/plattform/datei_aktionen.h"
#include "data/plattform/einstellungen.h"
#include "data/plattform/protokoll.h"
#include "grund/datei.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/thema.h"
#include "screens/arbeitsbereich_seite.h"
#include "screens/oeffnen.h"
#include "screens/startseite.h"
#include "ui/rueckfragen.h"
#include "widgets/seiten/seiten_befehle.h"

namespace ostrel {
namespace {

// Longest wait for the document read ahead, in milliseconds; after that the window opens without
// it.
constexpr int WARTEN_HOECHSTENS_MS = 250;

// Held at namespace scope so that the subscription made in oeffnen outlasts that call.
Abo einstellungsAbo;

// Language and colours follow the settings at once, in every open page and dialog.
void einstellungenAnwenden() {
  const Einstellungen& e = Einstellungen::instanz();
  // Any value other than "hell" and "dunkel", an empty one too, follows the system.
  Thema::setzen(e.darstellung == "hell"     ? Helligkeit::hell
                : e.darstellung == "dunkel" ? Helligkeit::dunkel
                                            : Helligkeit::system);
  // Compares the language in force before and after, so a change to some other setting does not
  // rebuild all open pages.
  const std::string vorher = Sprache::aktiv();
  Sprache::einstellen(e.sprache);
  if (Sprache::aktiv() != vorher) allesNeuBauen();
}

Aufgabe<bool> arbeitDarfEnden() {
  std::vector<std::string> namen = co_await LaufendeArbeit::nochNichtFertig();
  if (namen.empty()) co_return true;
  for (std::string& name : namen) name = "• " + name;
  co_return co_await bestaetigen(
      tr("Noch nicht fertig:\n{0}\nBeim Beenden geht diese Arbeit verloren.", {verbunden(namen, "\n")}),
      tr("Ostrel beenden?"), tr("Trotzdem beenden"), {}, KnopfStil::gefahr);
}

Aufgabe<bool> seitenDuerfenGehen() {
  const int seiten = SeitenBefehle::heimatlose();
  if (!seiten) co_return true;
  co_return co_await bestaetigen(tr("{0} ausgeschnittene Seite(n) sind noch nirgends eingefügt und stehen in keiner "
                                    "Datei. Beim Beenden gehen sie verloren.",
                                    {std::to_string(seiten)}),
                                 tr("Ostrel beenden?"), tr("Trotzdem beenden"), {}, KnopfStil::gefahr);
}

}  // namespace

void OstrelApp::vorbereiten(const std::vector<std::string>& argumente) {
  std::signal(SIGXFSZ, SIG_IGN);  // a file that gets too large for this user fails like any other: no reason to end
  FehlerProtokoll::einrichten();
  // Errors that nobody caught end up in the log. The log takes the text first and the source
  // second, the other way round than this callback.
  Schleife::instanz().unbehandelt = [](const std::string& quelle, const std::string& text) {
    FehlerProtokoll::schreiben(text, quelle);
  };
  Einstellungen::instanz().laden();
  // Needs the loaded settings. Nothing is on screen yet, so nothing has to be rebuilt.
  Sprache::einstellen(Einstellungen::instanz().sprache);
  Arbeitsbereich::seite = ArbeitsbereichSeite::zeigen;
  if (const auto pfad = genanntesDokument(argumente)) vorausOeffnen(*pfad);
}

Aufgabe<bool> OstrelApp::darfEnden() {
  if (!co_await alleDuerfenGehen()) co_return false;
  co_await SpeicherVorgaenge::kurzAbwarten();  // what is being saved is not lost
  if (!co_await arbeitDarfEnden()) co_return false;
  Arbeitsbereich& a = Arbeitsbereich::instanz();
  // Comes before the unsaved documents are listed, so that what it changes in them is counted.
  co_await a.eingabenUebernehmen(a.dokumente);
  // Here true means stay, unlike the answers above.
  if (co_await a.hinweiseLesen(a.dokumente)) co_return false;
  co_await a.verloreneMerken(a.dokumente);
  const auto offen = Arbeitsbereich::ungespeicherte(a.dokumente);
  // With nothing unsaved this value stays, and the function later answers true without saving.
  auto wahl = UngespeichertWahl::verwerfen;
  if (!offen.empty()) {
    wahl = co_await ungespeichertFragen({.titel = tr("Ostrel beenden?"),
                                         .text = tr("Nicht gespeichert:\n{0}", {a.nennen(offen)}),
                                         .verwerfenText = tr("Verwerfen und beenden"),
                                         .verwerfenSchluessel = "beenden_verwerfen"});
  }
  // After "abbrechen" the question about cut pages is not asked any more.
  if (wahl == UngespeichertWahl::abbrechen || !co_await seitenDuerfenGehen()) co_return false;
  co_await LaufendeArbeit::alleAbbrechen();  // only now: who cancels keeps it
  if (wahl == UngespeichertWahl::verwerfen) co_return true;
  // The list is made anew, because documents may have changed while the questions were open.
  co_return co_await speichernUndSchliessen(Arbeitsbereich::ungespeicherte(a.dokumente));
}

void OstrelApp::oeffnen(std::vector<std::string> argumente) {
  // Must come before the window, whose title is already translated.
  einstellungenAnwenden();
  Thema::einrichten();
  // A document that is read soon is the first thing that the window shows.
  Schleife::instanz().laufenBis(vorausGeoeffnet, WARTEN_HOECHSTENS_MS);
  const bool genannt = genanntesDokument(argumente).has_value();
  Fenster::oeffnen({.titel = tr("Ostrel PDF"),
                    .anwendungsId = "ostrel_pdf",
                    .inhalt = [argumente] { return Startseite(argumente); },
                    .bereit = [&] { return !genannt || !Arbeitsbereich::instanz().dokumente.empty(); }});
  // The session is stored only after darfEnden has agreed; a refusal leaves it untouched.
  Fenster::beiSchliessen([]() -> Aufgabe<bool> {
    if (!co_await darfEnden()) co_return false;
    co_await Einstellungen::instanz().sitzungHinterlassen();
    co_return true;
  });
  einstellungsAbo = Einstellungen::instanz().hoeren(einstellungenAnwenden);
  // Runs in the background so that tidying up does not hold back the window.
  starten([]() -> Aufgabe<> { co_await imHintergrund([] { anhaengeAufraeumen(); }); }());
}

int OstrelApp::laufen(std::vector<std::string> argumente) {
  oeffnen(std::move(argumente));
  fehlendeSchriftenZeigen();
  Fenster::laufen();
  // The window is gone by now, but settings and documents may still be on their way to the disk;
  // returning at once could cut them off.
  abwarten(Einstellungen::instanz().geschrieben());
  abwarten(SpeicherVorgaenge::kurzAbwarten());
  return 0;
}

}  // namespace ostrel
