/*
 * Turns paths, UDF files and merge lists into tabs of the workspace. What has to be read goes
 * through `ladenUndZeigen`, which takes a lock, puts up a progress dialog, runs the loader it was
 * given and hands the result to the workspace. `dateiOeffnen` first looks for a tab that has the
 * file, then for a document read ahead by `vorausOeffnen`, and only then reads the drive. Failures
 * gather in the static members of `Oeffnung`, and the last such object to end tells them. After a
 * wait the code checks that the asking screen is still shown before it touches the workspace.
 */
#include "screens/oeffnen.h"

#include <algorithm>
#include <filesystem>
#include <iterator>

#include "app/offene_dateien.h"
#include "data/dokument/pdf_bearbeitung.h"
#include "data/dokument/verlorene_signaturen.h"
#include "data/export/udf.h"
#include "data/plattform/datei_aktionen.h"
#include "data/plattform/einstellungen.h"
#include "data/plattform/protokoll.h"
#include "grund/abbild.h"
#include "grund/datei.h"
#include "grund/text.h"
#include "grund/ungeduld.h"
#include "l10n/sprache.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/navigator.h"
#include "screens/zusammenfuehren_sammler.h"
#include "screens/zusammenfuehren_seite.h"
#include "ui/rueckfragen.h"

namespace ostrel {
namespace {

// Works on the text alone, so that two spellings of one path compare equal: with /home as current
// directory, "x/../b.pdf" becomes "/home/b.pdf". Links are not followed.
std::string vollerPfad(const std::string& pfad) { return std::filesystem::absolute(pfad).lexically_normal().string(); }

Aufgabe<GeladenesDokument> dateiLaden(std::string pfad, PdfDocument::PasswordProvider passwort) {
  // Taken after the read, a change made in between would pass for the known state and go
  // unnoticed.
  const auto stand = co_await amLaufwerk([pfad] { return dateistand(pfad); });  // as it is before it is read
  const Bytes daten = co_await DateiAbbild::lesen(pfad);
  // Nobody waits for this, so the lambda holds its own copy of the path. It is reached only when
  // the file could be read.
  starten(amLaufwerk([pfad] { speicherResteEntfernen(pfad); }));
  GeladenesDokument d{
      daten, co_await PdfBearbeitung::oeffnen(daten, DateiAktionen::dateiname(pfad), pfad, std::move(passwort))};
  d.bearbeitung->dateiMerken(stand);
  co_return d;
}

// What a read ahead has come to. `fertig` is set on success and on failure alike; `dokument` stays
// empty on failure.
struct Voraus {
  std::string pfad;
  Signal<int> fertig;
  std::optional<GeladenesDokument> dokument;
};
// Null until something is read ahead, and again once `dateiOeffnen` has taken it.
std::shared_ptr<Voraus> voraus;

// Selects the tab that shows this file already.
Aufgabe<bool> offenenTabWaehlen(Aufrufer wer, std::string pfad) {
  constexpr int geduldMs = 1000;  // until something shows that the file is being opened
  const Tab tab = co_await offenerTab(pfad, geduldMs);
  if (!tab) co_return false;
  Arbeitsbereich& a = Arbeitsbereich::instanz();
  // When the asking screen is gone the answer is still true: the tab exists, so the caller must
  // not load the file a second time.
  if (wer->gezeigt()) a.waehlen(a.indexVon(tab));
  co_return true;
}

// The tab in front shows what is in its file now, or says that it does not.
Aufgabe<> auffrischen(Aufrufer wer, std::shared_ptr<Oeffnung> oeffnung) {
  Arbeitsbereich& a = Arbeitsbereich::instanz();
  const Tab tab = a.aktiverTab();
  if (!tab || !wer->gezeigt()) co_return;
  const auto b = tab->bearbeitung;
  // A file that is unchanged or gone leaves the tab as it is.
  if (co_await b->dateilage() != Dateilage::veraendert) co_return;
  if (b->ungespeichert()) {
    meldungZeigen(tr("{0} wurde inzwischen von einem anderen Programm geändert. Hier ist der Stand mit Ihren "
                     "ungespeicherten Änderungen.",
                     {b->name}),
                  {.ms = 0, .schliessbar = true});
    co_return;
  }
  // Noted before loading, because the new version arrives as a tab of its own and has to take this
  // place.
  const int platz = a.indexVon(tab);
  co_await ladenUndZeigen(
      wer,
      [=](Ladeanzeige anzeige) -> Aufgabe<GeladenesDokument> {
        co_return co_await dateiLaden(*b->pfad, passwortFrage(wer, b->name, anzeige));
      },
      std::move(oeffnung));
  // Success is read off the tab in front: if it is still the old one, nothing new was shown.
  const Tab neu = a.aktiverTab();
  if (neu == tab || a.indexVon(tab) < 0) co_return;  // it could not be read: the user has been told
  // Removing comes first and shifts the places, so the new tab's index is asked for afterwards.
  // With the old tab at 1 and the new one at 3, removal leaves the new one at 2, and it moves from
  // 2 to 1.
  a.entfernen(tab);
  a.verschieben(a.indexVon(neu), platz);
}

// The lambda copies `datei`, so the background work owns its bytes even if the caller stops
// waiting.
Aufgabe<Bytes> ausUdf(DateiInhalt datei) {
  return imHintergrund([=] { return udfZuPdf(datei.daten, DateiAktionen::basisname(datei.name)); });
}

Aufgabe<> udfOeffnen(Aufrufer wer, std::string pfad, std::shared_ptr<Oeffnung> oeffnung) {
  return ladenUndZeigen(
      wer,
      [=](Ladeanzeige anzeige) -> Aufgabe<GeladenesDokument> {
        const DateiInhalt datei = co_await dateiInhaltLesen(pfad);
        anzeige.zeigen(tr("Wandle UDF in PDF um …"));
        Bytes pdf;
        try {
          // Only the conversion is guarded: a failed read keeps its own error, while a format
          // error gets a sentence that names the UDF.
          pdf = co_await ausUdf(datei);
        } catch (const FormatFehler&) {
          throw FormatFehler(tr("Keine gültige UDF-Datei"));
        }
        // Opened without a path, since the PDF exists only in memory.
        co_return GeladenesDokument{
            pdf, co_await PdfBearbeitung::oeffnen(pdf, DateiAktionen::basisname(datei.name) + ".pdf")};
      },
      std::move(oeffnung));
}

}  // namespace

// State shared by all copies of one `Ladeanzeige`. `abbrechbar` is called from both sides, the
// timer and `zeigen`: if the password question has hidden the dialog when the five seconds are
// over, the next dialog gets the cancel button instead.
struct Ladeanzeige::Kern {
  std::optional<FortschrittsDialog> dialog;
  bool langsam = false;
  void abbrechbar(const Signal<int>& abbruch) const {
    if (dialog && langsam) dialog->beiAbbruch([abbruch] { abbruch.setzen(0); });
  }
};

Ladeanzeige::Ladeanzeige() : _kern(std::make_shared<Kern>()) {
  constexpr int geduldMs = 5000;
  // Held weakly, so the timer does not keep the dialog of a finished load alive.
  Schleife::instanz().in(geduldMs, [kern = std::weak_ptr(_kern), abbruch = abbruch] {
    const auto k = kern.lock();
    if (!k) return;
    k->langsam = true;
    k->abbrechbar(abbruch);
  });
}

void Ladeanzeige::zeigen(std::string text) const {
  // A load that was given up may still run and report its next step; that must not bring a dialog
  // back.
  if (abbruch.gesetzt()) return;
  _kern->dialog.emplace(FortschrittsDialog::Art{.text = std::move(text)});
  // Each text makes a new dialog, which knows nothing of the cancel handler of the one before.
  _kern->abbrechbar(abbruch);
}
void Ladeanzeige::verbergen() const { _kern->dialog.reset(); }

// Several files may be opened at once: what failed is told when all have been tried, by name, until somebody tries
// anew.
struct Oeffnung {
  explicit Oeffnung(std::string name) : name(std::move(name)) {
    // The first of a new round takes away the message of the last one; the exchange makes sure
    // that it is closed only once.
    if (anzahl == 0 && gemeldet) meldungSchliessen(*std::exchange(gemeldet, std::nullopt));
    ++anzahl, ++offen;
  }
  // The last one alive ends the round: it resets the count and the names for the next, then tells.
  // A cancelled load leaves no name, so nothing is said.
  ~Oeffnung() {
    if (--offen > 0) return;
    const int alle = std::exchange(anzahl, 0);
    const std::vector<std::string> namen = std::exchange(gescheitert, {});
    if (namen.empty()) return;
    // One file alone is told with its reason, several by name. `alleOeffnen` holds an object of
    // its own, so even a single file opened through it counts as 2 and is told by name.
    alle > 1 ? unlesbareMelden(namen) : meldungZeigen(tr("PDF konnte nicht geöffnet werden: {0}", {grund})), void();
    gemeldet = letzteMeldung();
  }
  // A copy would lower `offen` without having raised it.
  Oeffnung(const Oeffnung&) = delete;
  Oeffnung& operator=(const Oeffnung&) = delete;

  const std::string name;
  // `anzahl` counts all that began in this round, `offen` those that have not ended. Neither is
  // guarded by a lock, so these objects have to be made and destroyed on one thread.
  static inline int anzahl = 0, offen = 0;
  static inline std::optional<int> gemeldet;
  static inline std::vector<std::string> gescheitert;
  static inline std::string grund;  // of the last one
};

Aufgabe<> ladenUndZeigen(Aufrufer wer, Lader laden, std::shared_ptr<Oeffnung> oeffnung) {
  static Sperre kette;
  // Callers without one, such as merging, still need the report at the end; the empty name does
  // not show while it is the only one in its round.
  if (!oeffnung) oeffnung = std::make_shared<Oeffnung>("");
  std::optional<Sperre::Wache> wache(co_await kette.nehmen());
  // The wait for the lock can be long, and the screen may have closed meanwhile.
  if (!wer->gezeigt()) co_return;
  std::optional<GeladenesDokument> geladen;
  // Made only after the lock is held, so the five seconds count for this load and not for the
  // queue before it.
  const Ladeanzeige anzeige;
  anzeige.zeigen(tr("Öffne …"));
  // Cancelling leaves `geladen` empty and adds no failure, so the user is not told what they just
  // did themselves.
  try {
    // It may go on for nobody: then it needs what it works with.
    geladen = co_await bisAbbruch(
        [](Lader laden, Ladeanzeige anzeige) -> Aufgabe<GeladenesDokument> { co_return co_await laden(anzeige); }(
                                                 laden, anzeige),
        anzeige.abbruch);
  } catch (const Abgebrochen&) {
  } catch (const std::exception&) {
    FehlerProtokoll::schreiben(std::current_exception(), "Öffnen");
    Oeffnung::gescheitert.push_back(oeffnung->name);
    Oeffnung::grund = fehlerText();
  }
  anzeige.verbergen();
  // Ends this file's part in the round now. Kept until the end, it would hold back the report of
  // failures until the workspace page closes.
  oeffnung.reset();
  if (!geladen || !wer->gezeigt()) co_return;
  wache.reset();  // showing it ends only when the workspace page closes: the next one may load
  co_await Arbeitsbereich::zeigen(std::move(*geladen));
}

Aufgabe<> alleOeffnen(Aufrufer wer, std::vector<std::string> pfade) {
  std::vector<std::string> da, fehlend;
  for (const std::string& pfad : pfade) {
    if (co_await vielleichtOeffenbar(pfad))
      da.push_back(pfad);
    else
      fehlend.push_back(DateiAktionen::dateiname(pfad));
  }
  if (!wer->gezeigt()) co_return;
  if (da.empty()) co_return unlesbareMelden(fehlend);
  // Keeps the round open while the loop starts the files; otherwise one that fails at once could
  // end it and be told alone.
  const Oeffnung alle("");
  // Missing files join the failed loads, so both are told in the same message.
  std::ranges::move(fehlend, std::back_inserter(Oeffnung::gescheitert));
  for (std::string& pfad : da) wer->starten(dateiOeffnen(wer, std::move(pfad)));
}

// The count lives in the returned function, so the numbers run 1, 2, 3 for one document and begin
// anew with the next provider.
PdfDocument::PasswordProvider passwortFrage(Aufrufer wer, std::string name, Ladeanzeige anzeige) {
  return [=, versuch = 0]() mutable -> Aufgabe<std::optional<std::string>> {
    // Everything is passed as a parameter and nothing captured: a coroutine keeps its parameters,
    // but not the lambda object that it was called on.
    return [](Aufrufer wer, std::string name, Ladeanzeige anzeige, int nr) -> Aufgabe<std::optional<std::string>> {
      if (!wer->gezeigt() || anzeige.abbruch.gesetzt()) co_return std::nullopt;
      // The progress dialog makes room for the question and comes back after the answer.
      anzeige.verbergen();
      auto kennwort = co_await passwortErfragen(name, nr);
      anzeige.zeigen(tr("Öffne …"));
      co_return kennwort;
    }(wer, name, anzeige, ++versuch);
  };
}

Aufgabe<> dateiOeffnen(Aufrufer wer, std::string pfad) {
  // Must come first: the search for an open tab and the comparison with `voraus` both use this
  // form.
  pfad = vollerPfad(pfad);
  // Made before the first wait, so that the file counts in its round from the start.
  auto oeffnung = std::make_shared<Oeffnung>(DateiAktionen::dateiname(pfad));
  // A UDF skips the search for an open tab, so opening it twice gives two tabs.
  if (istUdf(pfad)) co_return co_await udfOeffnen(wer, pfad, std::move(oeffnung));
  static Sperre kette;  // several files come in their order
  // This lock is another one than that of `ladenUndZeigen`, so `auffrischen` can load while it is
  // held.
  std::optional<Sperre::Wache> wache(co_await kette.nehmen());
  if (co_await offenenTabWaehlen(wer, pfad)) co_return co_await auffrischen(wer, std::move(oeffnung));
  // Loading may last as long as the workspace page is open; with the lock still held, no other
  // file could be opened until then.
  wache.reset();
  Einstellungen::instanz().geoeffnet(pfad);
  co_await ladenUndZeigen(
      wer,
      [=](Ladeanzeige anzeige) -> Aufgabe<GeladenesDokument> {
        // Taken away even if the path differs, so what was read ahead serves one opening at most.
        if (const auto v = std::exchange(voraus, nullptr); v && v->pfad == pfad) {
          co_await v->fertig;
          // If reading ahead failed, the file is read again below, this time with somebody to ask
          // for the password.
          if (v->dokument) co_return std::move(*v->dokument);
        }
        co_return co_await dateiLaden(pfad, passwortFrage(wer, DateiAktionen::dateiname(pfad), anzeige));
      },
      std::move(oeffnung));
}

void vorausOeffnen(std::string pfad) {
  if (istUdf(pfad)) return;
  voraus = std::make_shared<Voraus>(Voraus{vollerPfad(pfad), {}, {}});
  // The coroutine holds its own pointer, because `dateiOeffnen` may empty `voraus` while the file
  // is still being read.
  starten([](std::shared_ptr<Voraus> v) -> Aufgabe<> {
    try {
      v->dokument = co_await dateiLaden(v->pfad, {});
    } catch (const std::exception&) {  // a password, perhaps
    }
    // Also after a failure, or `dateiOeffnen` would wait for ever.
    v->fertig.setzen(0);
  }(voraus));
}

bool vorausGeoeffnet() { return !voraus || voraus->fertig.gesetzt(); }
bool vorausBereit() { return voraus && voraus->dokument; }

Aufgabe<> geschlossenesOeffnen(Aufrufer wer) {
  std::vector<std::string>& pfade = Arbeitsbereich::instanz().geschlossenePfade;
  while (!pfade.empty()) {
    const std::string pfad = pfade.back();
    // Removed before the wait, so that a second call meanwhile takes the next path. Files that are
    // gone are dropped: with a and b in the list and b deleted, a opens.
    pfade.pop_back();
    if (co_await vielleichtOeffenbar(pfad)) co_return co_await dateiOeffnen(std::move(wer), pfad);
  }
}

Aufgabe<> pdfOeffnen(Aufrufer wer) {
  const auto pfad = co_await pfadWaehlen({"pdf", "udf"});
  if (pfad && wer->gezeigt()) co_await dateiOeffnen(wer, *pfad);
}

Aufgabe<> pdfsZusammenfuehren(Aufrufer wer) {
  const std::vector<DateiInhalt> dateien = co_await pdfsWaehlen();
  if (!dateien.empty() && wer->gezeigt()) co_await dateienZusammenfuehren(wer, dateien);
}

namespace {

// Several people's files in one: it opens with the password of the first, or for everybody, if one agrees.
Aufgabe<> schutzKlaeren(const PdfBearbeitung& neu, Ladeanzeige anzeige) {
  if (neu.schutz()) co_return;
  anzeige.verbergen();
  const bool ja =
      co_await bestaetigen(tr("Das Original ist kennwortgeschützt. Diese Ausgabe ist es nicht: Wer die Datei "
                              "bekommt, kann sie ohne Kennwort öffnen."),
                           tr("Ohne Kennwortschutz ausgeben?"), tr("Trotzdem ausgeben"));
  // The throw leaves `gelungen` false, so the list of files to merge is shown again.
  if (!ja) throw ZustandFehler(tr("Abgebrochen"));
}

// What nobody sees in the merged pages, in one message: each further one would replace the one before.
void zusammengefuehrtMelden(const PdfBearbeitung& neu, const std::string& kennwortVon, const std::string& signaturen) {
  std::vector<std::string> zeilen;
  if (neu.schutz() && !kennwortVon.empty())
    zeilen.push_back(tr("Das neue Dokument hat das Kennwort von {0}", {kennwortVon}));
  if (neu.rechnungNurAlsAnhang())
    zeilen.push_back(
        tr("Die E-Rechnung darin ist nur noch ein Anhang. Für die Buchhaltung die ursprüngliche Datei aufheben."));
  std::vector<std::string> anhaenge;
  for (const AnhangPtr& a : neu.anhaenge()) anhaenge.push_back(a->name);
  if (!anhaenge.empty()) zeilen.push_back(tr("Dateianhänge") + ": " + verbunden(anhaenge, ", "));
  if (!signaturen.empty()) zeilen.push_back(signaturen);
  if (!zeilen.empty()) meldungZeigen(verbunden(zeilen, "\n"), {.ms = 8000});
}

}  // namespace

Aufgabe<> dateienZusammenfuehren(Aufrufer wer, std::vector<DateiInhalt> dateien) {
  // Shared, because a load that was cancelled may outlive this loop and still write to it.
  const auto gelungen = std::make_shared<bool>(false);
  while (!*gelungen) {  // after a failure the list is there again
    const auto reihe = co_await zusammenfuehrenZeigen(std::move(dateien));
    if (!reihe || reihe->empty() || !wer->gezeigt()) co_return;
    // Keeps the order the user chose for the next turn of the loop.
    dateien = *reihe;
    co_await ladenUndZeigen(wer, [wer, gelungen, reihe = *reihe](Ladeanzeige anzeige) -> Aufgabe<GeladenesDokument> {
      anzeige.zeigen(tr("Führe zusammen …"));
      std::vector<DateiQuelle> quellen;
      for (const DateiInhalt& datei : reihe)
        quellen.push_back({istUdf(datei.name) ? co_await ausUdf(datei) : datei.daten, datei.name, datei.pfad});
      const auto geschuetzt = std::make_shared<bool>(false);  // one of them was opened with a password
      const auto frage = [=](const std::string& name) -> PdfDocument::PasswordProvider {
        // Being asked is the sign that a file is protected, so the mark is set before there is an
        // answer.
        return [=, fragen = passwortFrage(wer, name, anzeige)]() mutable {
          *geschuetzt = true;
          return fragen();
        };
      };
      std::vector<std::string> unlesbare;
      GeladenesDokument neu{
          {}, co_await PdfBearbeitung::zusammenfuehren(quellen, tr("Zusammengeführt.pdf"), frage, &unlesbare)};
      unlesbareMelden(unlesbare);
      if (*geschuetzt) co_await schutzKlaeren(*neu.bearbeitung, anzeige);
      std::vector<Bytes> dateien;
      for (const DateiQuelle& q : quellen) dateien.push_back(q.daten);
      zusammengefuehrtMelden(*neu.bearbeitung, *geschuetzt ? reihe.front().name : "",
                             co_await verloreneSignaturen(std::move(dateien)));
      *gelungen = true;
      co_return neu;
    });
    if (!wer->gezeigt()) co_return;
  }
}

bool oeffenbar(const std::string& pfad) {
  // The name is tested first, so the drive is asked only about files of the right kind. "A.PDF"
  // passes, "a.pdf.txt" does not.
  return (kleinAscii(pfad).ends_with(".pdf") || istUdf(pfad)) && dateiDa(pfad);
}

Aufgabe<bool> vielleichtOeffenbar(std::string pfad) {
  constexpr int geduldMs = 1000;
  // No answer within a second counts as true, so true means only that the file was not found to be
  // missing.
  co_return (co_await hoechstens(geduldMs, amLaufwerk([pfad] { return oeffenbar(pfad); }))).value_or(true);
}

Aufgabe<std::vector<DateiInhalt>> pdfsVonPfaden(std::vector<std::string> pfade) {
  std::vector<std::string> fremde;
  // The test also collects the names of what it removes; the others keep their order.
  std::erase_if(pfade, [&](const std::string& pfad) {
    if (oeffenbar(pfad)) return false;
    fremde.push_back(DateiAktionen::dateiname(pfad));
    return true;
  });
  unlesbareMelden(fremde);
  for (std::string& pfad : pfade) pfad = vollerPfad(pfad);
  co_return co_await dateienLesen(std::move(pfade));
}

std::optional<std::string> genanntesDokument(const std::vector<std::string>& argumente) {
  if (zusammenfuehrenArgumente(argumente)) return std::nullopt;
  const auto it = std::find_if(argumente.begin(), argumente.end(), oeffenbar);
  return it == argumente.end() ? std::nullopt : std::optional(*it);
}

}  // namespace ostrel
