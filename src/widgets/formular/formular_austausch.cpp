/*
 * Takes the values of the open form out as XFDF, to a file or a mail, reads them back from XFDF,
 * and writes filled PDF copies from the rows of a CSV table. Both ways out use xfdf(), which
 * writes what werte() gathers. Both ways in compare foreign values with the fields and tell what
 * does not fit or stays from before. An import changes the open document, while a table leaves it
 * as it is and fills copies. Dialogs suspend these coroutines, so many checks stand after a
 * co_await and not only before it.
 */
#include "widgets/formular/formular_austausch.h"

#include <algorithm>
#include <set>

#include "app/datei_dialoge.h"
#include "data/dokument/handschrift.h"
#include "data/dokument/verborgene_feldtexte.h"
#include "data/dokument/verlorene_signaturen.h"
#include "data/export/mail_senden.h"
#include "data/modell/formular/feld_ablage.h"
#include "data/modell/formular/formular_daten.h"
#include "data/modell/formular/formular_rechnen.h"
#include "data/plattform/datei_aktionen.h"
#include "data/plattform/protokoll.h"
#include "grund/betrag.h"
#include "grund/datei.h"
#include "grund/text.h"
#include "l10n/datum.h"
#include "l10n/lesbar.h"
#include "l10n/sprache.h"
#include "oberflaeche/fenster.h"
#include "ui/rueckfragen.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/formular/formular_befehle.h"
#include "widgets/kern/ausgabe.h"
#include "widgets/kern/geschwaerztes.h"

namespace ostrel {
namespace {

std::string_view datumMusterVon(const FormFeld& feld) {
  return feld.formatArt.empty() ? DATUM_MUSTER : std::string_view(feld.formatArt);
}

// Another country's form may write a day in another order. With points or dashes it means the same everywhere, with
// slashes only when one of its numbers is no month.
std::string tagFuer(const FormFeld& feld, const std::string& wert) {
  const std::string_view muster = datumMusterVon(feld);
  if (feld.typ != FeldTyp::datum || datumLesen(wert, muster)) return wert;
  std::vector<Datum> tage;
  for (const std::string_view art :
       {DATUM_MUSTER, std::string_view("yyyy-mm-dd"), std::string_view("dd/mm/yyyy"), std::string_view("mm/dd/yyyy")})
    if (const auto datum = datumLesen(wert, art)) tage.push_back(*datum);
  // Patterns that agree count as one answer: 05/05/2025 is the same day with day or month first.
  // 31/12/2024 has a single reading and is rewritten in the field's pattern. 03/04/2025 has two
  // different ones and comes back unchanged, as does text that is no date.
  const bool einer = !tage.empty() && std::ranges::count(tage, tage[0]) == std::ssize(tage);
  return einer ? datumSchreiben(tage[0], muster) : wert;
}

bool hatAntworten(const FormFeld& f) { return f.istAuswahl() || f.typ == FeldTyp::menue || f.typ == FeldTyp::liste; }

// Next year's form may call the same answers something else. `passende` gets those that it has; the others are named.
std::vector<std::string> fraglicheAntworten(const std::vector<FormFeldPtr>& felder, const FeldWerte& gelesen,
                                            FeldWerte& passende) {
  FeldWerte antworten;
  for (const FormFeldPtr& f : felder)
    if (const std::string* wert = hatAntworten(*f) ? gelesen.finden(f->name) : nullptr)
      antworten.setzen(f->name, *wert);
  std::set<std::string> fremde;
  std::vector<std::string> aus;
  for (const auto& [_, name, wert] : csvPruefen({antworten}, felder).unpassend) {
    fremde.insert(name);
    aus.push_back(name + " „" + wert + "“");
  }
  // A name with a misfit is held back: its value is told through the result but does not reach
  // `passende`, and importieren then clears that choice unless it is read-only.
  for (const auto& [name, wert] : csvWerteFuerFelder(antworten, felder))
    if (!fremde.contains(name)) passende.setzen(name, wert);
  return aus;
}

// Last year's data bring last year's prices along.
bool andererPreis(const FormFeld& f, const std::string& neu) {
  // Only a field with decimals that still shows its default counts as a preset price. With a
  // default of 12.50 an imported 11.90 is reported; another spelling of the same amount is not,
  // since amounts are compared and not texts. A default of 0 raises no doubt.
  const auto vorgabe =
      f.nachkomma.value_or(0) > 0 && f.wert == f.standardwert ? betragLesen(f.standardwert) : std::nullopt;
  const auto betrag = betragLesen(neu);
  return vorgabe && vorgabe->wert != 0 && betrag && betrag->wert != vorgabe->wert;
}

}  // namespace

std::vector<Befehl> FormularAustausch::befehle() {
  return {
      {.id = "formular_exportieren",
       .symbol = "export",
       .titel = trSpaeter("Formulardaten exportieren (XFDF)"),
       .aktion = [this] { return exportieren(); }},
      {.id = "formular_mail",
       .symbol = "mail_senden",
       .titel = trSpaeter("Formulardaten per E-Mail senden"),
       .aktion = [this] { return perMail(); },
       .hinweis = [] { return tr("Feldwerte als XFDF im Anhang"); }},
      {.id = "formular_importieren",
       .symbol = "import",
       .titel = trSpaeter("Formulardaten importieren (XFDF)"),
       .aktion = [this] { return importieren(); }},
      {.id = "formular_csv", .symbol = "stapel", .titel = trSpaeter("Formulare aus CSV befüllen"), .aktion = [this] {
         return ausCsv();
       }}};
}

Aufgabe<bool> FormularAustausch::felderDa() {
  // What is still being typed has to reach the fields before they are read. This waits, so the
  // document may be gone afterwards, and bearbeitung is touched only once gezeigt() agrees.
  co_await eingabenUebernehmen(e);
  if (!e->gezeigt()) co_return false;
  if (e->bearbeitung->hatFormular()) co_return true;
  e->meldung(tr("Das PDF hat keine Formularfelder"));
  co_return false;
}

std::vector<FormFeldPtr> FormularAustausch::felder() const {
  std::vector<FormFeldPtr> aus;
  for (const auto& [seite, f] : e->bearbeitung->alleFelder()) aus.push_back(f);
  return aus;
}

FeldWerte FormularAustausch::werte() const {
  const auto alle = e->bearbeitung->alleFelder();
  Feldnamen ohne;
  for (const auto& [seite, f] : alle)  // a picture that is in the file stays there
    if (f->kennwort || (f->typ == FeldTyp::bild && !f->geaendert())) ohne.insert(f->name);
  Feldnamen gewaehlt;  // some programs write each button of a choice as a field of its own: the one that is on counts
  // With one button on, those of the same name that are off are skipped below, or their off value
  // could take the place of the answer. With none on they all go in, so an unanswered choice is
  // written as well.
  for (const auto& [seite, f] : alle)
    if (f->an()) gewaehlt.insert(f->name);
  FeldWerte aus;
  for (const auto& [seite, f] : alle)  // a button that only its state tells apart goes by that
    if (!ohne.contains(f->name) && (!f->istAuswahl() || f->an() || !gewaehlt.contains(f->name)))
      aus.setzen(f->name, f->istAuswahl() && f->wert.starts_with('/') ? f->wert.substr(1) : dateiWert(*f, f->wert));
  return aus;
}

std::string FormularAustausch::xfdf() const {
  std::set<std::string> mehrfach;
  for (const auto& [seite, f] : e->bearbeitung->alleFelder())
    if (f->mehrfach) mehrfach.insert(f->name);
  return xfdfSchreiben(werte(), e->bearbeitung->name, mehrfach);
}

// Forms copy answers into hidden fields, and those go out with them.
std::string FormularAustausch::verstecktes() const {
  // The result starts with a full stop so that callers can append it to a finished message; with
  // nothing hidden it is empty. Each hidden entry is named by its first field, so it needs at
  // least one.
  std::vector<std::string> namen;
  for (const VerborgenerFeldtext& t : verborgeneFeldtexte(e->bearbeitung->eintraege()))
    if (t.art == Feldtextart::versteckt) namen.push_back(t.felder[0] + " " + t.kurz());
  return namen.empty() ? "" : ". " + tr("Verborgenes Formularfeld: {0}", {aufgezaehlt(std::move(namen))});
}

// ---------------------------------------------------------------- XFDF

Aufgabe<> FormularAustausch::exportieren() {
  if (!co_await felderDa() || !co_await e->ohneSchutzErlaubt()) co_return;
  if (!co_await schwaerzungenKlaeren(e, Ausgabeart::exportieren)) co_return;
  co_await e->ausfuehren(
      [this]() -> Aufgabe<> {
        const std::string anzahl = std::to_string(werte().size());
        if (co_await textSpeichern(xfdf(), sichererDateiname(e->basisName() + ".xfdf"), e->bearbeitung))
          e->meldung(tr("{0} Feldwerte exportiert", {anzahl}) + verstecktes());
      },
      true);
}

Aufgabe<> FormularAustausch::perMail() {
  if (!co_await felderDa() || !co_await e->ohneSchutzErlaubt()) co_return;
  if (!co_await schwaerzungenKlaeren(e, Ausgabeart::senden)) co_return;
  co_await e->ausfuehren(
      [this]() -> Aufgabe<> {
        const std::string datei = sichererDateiname(e->basisName()) + ".xfdf";
        const Bytes daten(xfdf());
        const MailErgebnis ergebnis =
            co_await dateienPerMailSenden({{daten, datei}}, tr("Formulardaten: {0}", {e->basisName()}));
        e->meldung(ergebnis == MailErgebnis::abgebrochen
                       ? tr("Mail abgebrochen")
                       : tr("Neue Mail mit {0} geöffnet, gesendet wird im Mailprogramm", {datei}) + verstecktes());
      },
      true);
}

// Three sets are kept apart: `gelesen` is what the file says, `passende` what the form can take,
// and `werte` that plus the choices to clear. Doubtful texts, dates and amounts are still filled
// in and listed for checking, while doubtful choices are cleared. All of it is written with one
// aendern.
Aufgabe<> FormularAustausch::importieren() {
  co_await eingabenUebernehmen(e);  // later it would win over what is imported
  const auto text = co_await gewaehlt(textWaehlen({"xfdf", "xml"}));
  if (!text || !e->gewiss<AnmerkungsTeil>()->ebene->darfAusfuellen()) co_return;
  // Kept as a table of one row, because tageKlaeren and bleibendes work on rows and are shared
  // with the CSV path.
  std::vector<FeldWerte> daten;
  try {
    daten = {xfdfLesen(*text)};
  } catch (const FormatFehler&) {
    co_return e->meldung(tr("Die Datei ist kein gültiges XFDF"), {.fehler = true});
  }
  tageKlaeren(daten, felder());
  const FeldWerte& gelesen = daten[0];
  const std::vector<FormFeldPtr> alle = felder();
  FeldWerte passende;
  std::vector<std::string> fragliche = fraglicheAntworten(alle, gelesen, passende);
  for (const FormFeldPtr& f : alle) {
    const std::string* wert = gelesen.finden(f->name);
    // Choices are done by now. An empty picture value would wipe the picture in the form. A name
    // that an earlier field has set is skipped, so that it is neither converted nor reported
    // twice.
    if (!wert || hatAntworten(*f) || (f->typ == FeldTyp::bild && wert->empty()) || passende.finden(f->name)) continue;
    const std::string text = tagFuer(*f, *wert);
    // "1.250" was typed where the form has no formats. What a script worked out is never rounded: 194.775.
    const std::string getippt = f->berechnung || f->fremdeRechnung ? "" : text;
    passende.setzen(f->name, wertAusDatei(*f, text, getippt));
    // Length is counted in characters and not in UTF-8 bytes: Müller takes 6 of maxLaenge, not 7.
    // A maxLaenge of 0 sets no limit.
    const bool zuLang = f->maxLaenge > 0 && zuUtf32(f->passend(*wert)).size() > size_t(f->maxLaenge);
    const bool keinTag =
        f->typ == FeldTyp::datum && !wert->empty() && !datumLesen(*passende.finden(f->name), datumMusterVon(*f));
    // The value is converted once with the typed text and once without. If the results differ, the
    // spelling has changed how it was read, and the user is asked to look at it.
    const bool zweideutig = *passende.finden(f->name) != wertAusDatei(*f, text);
    if (zuLang || keinTag || zweideutig || andererPreis(*f, *passende.finden(f->name)))
      fragliche.push_back(f->name + " „" + *wert + "“");
  }
  // A copy, because the last message counts `passende`, and the choices cleared below are not
  // values that were taken over.
  FeldWerte werte = passende;
  for (const FormFeldPtr& f : alle)  // what the person before has chosen is not the answer of this one
    if (hatAntworten(*f) && !f->nurLesen && gelesen.finden(f->name) && !passende.finden(f->name))
      werte.setzen(f->name, f->istAuswahl() ? "Off" : "");
  // Has to come before feldWerteSetzen: it tells what the fields hold from before, which can no
  // longer be seen once they are overwritten.
  std::vector<std::string> geblieben = bleibendes(daten);  // some programs leave out what is empty
  e->aendern([&] { e->bearbeitung->feldWerteSetzen(werte); });
  // The imported values become the baseline for warnings about totals that only a script works
  // out, so the next entry can warn again. Without that part there is no baseline to move.
  if (const auto formular = e->teil<FormularBefehle>()) formular->ganzAusgefuellt();
  if (!geblieben.empty())
    e->meldung(tr("Steht noch von vorher da, nicht in diesen Daten: {0}", {aufgezaehlt(std::move(geblieben))}),
               {.fehler = true});
  if (!fragliche.empty())
    e->meldung(tr("Bitte prüfen, das passt nicht ganz ins Formular: {0}", {aufgezaehlt(fragliche)}), {.fehler = true});
  const bool ganz = std::ranges::all_of(
      gelesen, [&](const auto& w) { return std::ranges::count(alle, w.first, &FormFeld::name) > 0; });
  e->meldung(tr("{0} von {1} übernommen{2}",
                {std::to_string(passende.size()), tr("{0} Werten", {std::to_string(gelesen.size())}),
                 ganz ? "" : tr(" (übrige Felder gibt es hier nicht)")}));
}

// ---------------------------------------------------------------- a table

Aufgabe<> FormularAustausch::ausCsv() {
  if (!co_await felderDa() || !co_await darfAusgeben(e, Ausgabeart::exportieren)) co_return;
  co_await e->ausfuehren([this]() -> Aufgabe<> {
    const auto text = co_await textWaehlen({"csv", "txt"});
    if (!text || !e->gezeigt()) co_return;
    std::vector<FeldWerte> zeilen = csvLesen(*text);
    if (zeilen.empty()) co_return e->meldung(tr("Die CSV-Datei enthält keine Datenzeilen"));
    const auto alle = e->bearbeitung->alleFelder();
    if (std::ranges::none_of(alle, [&](const auto& f) { return zeilen[0].finden(f.second->name) != nullptr; }))
      co_return e->meldung(
          tr("Keine Spalte passt zu einem Feldnamen. Die erste Zeile der CSV muss die Feldnamen enthalten."));
    // Both work on the rows in place and run before the check, so that what tabelleBestaetigt
    // shows is what befuellen writes.
    tageKlaeren(zeilen, felder());
    betraegeKlaeren(zeilen, felder());
    if (!co_await tabelleBestaetigt(zeilen) || !e->gezeigt()) co_return;
    const auto& pfad = e->bearbeitung->pfad;
    const auto ordner =
        co_await ordnerWaehlen({.titel = tr("Ordner für {0} Formulare", {std::to_string(zeilen.size())}),
                                .ordner = pfad ? DateiAktionen::ordnerVon(*pfad) : std::string()});
    if (ordner && e->gezeigt()) co_await befuellen(zeilen, *ordner);
  });
}

// The form's pages with all fields filled in that the rows fill in: the first ones tell it.
SeitenListe FormularAustausch::ausgefuellt(const std::vector<FeldWerte>& zeilen) const {
  constexpr size_t ERSTE = 100;
  FeldWerte werte;
  const std::vector<FormFeldPtr> alle = felder();
  // At most 100 rows are laid over each other, so a table of 5000 costs no more here than one of
  // 100. Empty cells are skipped, as they could hide that another row fills the field.
  for (size_t i = 0; i < std::min(zeilen.size(), ERSTE); ++i)
    for (const auto& [name, wert] : csvWerteFuerFelder(zeilen[i], alle))
      if (!wert.empty()) werte.setzen(name, wert);
  SeitenListe aus = e->bearbeitung->eintraege();
  for (SeitenEintragPtr& seite : aus)
    seite = seite->mit([&](SeitenDaten& d) {
      for (FormFeldPtr& f : d.felder)
        if (const std::string* wert = werte.finden(f->name))
          f = f->kopie([&](FeldDaten& daten) { daten.wert = *wert; });
    });
  return aus;
}

// Who fills in last time's form again takes over all that the rows do not type over, signatures, too. In a template the
// same in all forms is what was meant.
std::vector<std::string> FormularAustausch::bleibendes(const std::vector<FeldWerte>& zeilen) const {
  // leer() can be a preset of the form and not just empty text. A field that shows it counts as
  // untouched.
  const auto steht = [](const FormFeld& f) { return !f.wert.empty() && f.wert != f.leer(); };
  // Needs at least one row, as at(0) throws without. An import passes exactly one, and ausCsv
  // turns an empty table away.
  const auto inTabelle = [&](const FormFeld& f) { return zeilen.at(0).finden(f.name) != nullptr; };
  const auto alle = e->bearbeitung->alleFelder();
  // Decides whether the form is a template or was filled in before. Unless a column meets a field
  // that already holds something, it is taken for a template, and nothing is told even if other
  // fields are filled or signed.
  if (std::ranges::none_of(alle, [&](const auto& f) { return steht(*f.second) && inTabelle(*f.second); })) return {};
  std::vector<std::string> aus;
  for (const auto& [seite, f] : alle) {
    const bool hand = vonHand(*e->eintrag(seite), *f);
    const bool eingabe = steht(*f) && !inTabelle(*f) && !f->nurLesen && !f->berechnung && !f->fremdeRechnung;
    if (!hand && (!eingabe || (f->istAuswahl() && !f->an()))) continue;
    const bool worte = !hand && !f->istAuswahl() && f->typ != FeldTyp::bild;
    std::string eines = f->name + (worte ? " „" + gezeigterWert(*f) + "“" : "");
    if (!std::ranges::count(aus, eines)) aus.push_back(std::move(eines));
  }
  if (const std::set<int> seiten = danebenUnterschrieben(e->bearbeitung->eintraege()); !seiten.empty())
    aus.push_back(tr("Unterschrift auf Seite {0}", {seitenNummern(seiten)}));
  return aus;
}

// What a table would lose or make false is told before anything is written.
Aufgabe<bool> FormularAustausch::tabelleBestaetigt(const std::vector<FeldWerte>& zeilen) {
  constexpr size_t MEISTE = 12;
  // The rows go into the background by reference, which holds because this coroutine and its
  // caller both wait for the result. `alle` is a copy of its own.
  const CsvBefund befund = co_await imHintergrund([&, alle = felder()] { return csvPruefen(zeilen, alle); });
  if (!e->gezeigt()) co_return false;
  std::vector<std::string> saetze;
  if (!befund.ohneFeld.empty()) saetze.push_back(tr("Spalten ohne Feld: {0}", {verbunden(befund.ohneFeld, ", ")}));
  for (size_t i = 0; i < std::min(befund.unpassend.size(), MEISTE); ++i) {
    const auto& [zeile, spalte, wert] = befund.unpassend[i];
    saetze.push_back(tr("Zeile {0}: {1}", {std::to_string(zeile), spalte + " „" + wert + "“"}));
  }
  if (befund.unpassend.size() > MEISTE)
    saetze.push_back(tr("und {0} weitere", {std::to_string(befund.unpassend.size() - MEISTE)}));
  if (std::vector<std::string> gleiches = bleibendes(zeilen); !gleiches.empty())
    saetze.push_back(tr("Steht danach in allen Formularen: {0}", {aufgezaehlt(std::move(gleiches))}));
  if (!befund.ungerechnet.empty())
    saetze.push_back(tr("Bitte prüfen, das rechnet ein Skript des Formulars: {0}", {aufgezaehlt(befund.ungerechnet)}));
  // The rows type over what the form was filled in with, and go to other people.
  const SeitenListe danach = ausgefuellt(zeilen);
  // These hints get a question of their own before the misfits are shown, and a no ends the output
  // at once. With both empty the question is skipped.
  std::vector<std::string> altes{vorgabenHinweis(danach), co_await ueberschriebenesHinweis(e, danach)};
  std::erase(altes, "");
  if (!altes.empty() &&
      !co_await e->bestaetigen(verbunden(altes, "\n"), tr("Noch nicht überall entfernt"), tr("Trotzdem ausgeben")))
    co_return false;
  if (saetze.empty()) co_return true;
  co_return co_await e->bestaetigen(verbunden(saetze, "\n"), tr("Die Tabelle passt nicht ganz zum Formular"),
                                    tr("Trotzdem ausgeben"));
}

// One row at a time, each written at once: thousands take no more memory than one, and what is done is done.
Aufgabe<> FormularAustausch::befuellen(std::vector<FeldWerte> zeilen, std::string ordner) {
  constexpr size_t MEISTE_FEHLER = 20;
  const std::string anzahl = std::to_string(zeilen.size()), basis = sichererDateiname(e->basisName());
  std::vector<std::string> fehler;
  size_t fertig = 0;
  bool abgebrochen = false;
  auto schritt = e->schritte(trSpaeter("Formular {0} von {1} …"));
  for (size_t i = 0; i < zeilen.size(); ++i) {
    try {
      // A cancel shows as an exception here, so it takes effect between two forms and not inside
      // one. The separate try makes it end the loop instead of being noted as a failed row.
      schritt(int(i) + 1, int(zeilen.size()));
    } catch (const Abgebrochen&) {
      abgebrochen = true;
      break;
    }
    std::string nummer = std::to_string(i + 1);
    const std::string zeile = nummer;
    // Padded to the width of the total, so that the names sort in row order: of 120 rows the
    // seventh becomes 007. The row number is at most the total, so the difference cannot drop
    // below zero.
    nummer.insert(0, anzahl.size() - nummer.size(), '0');
    try {
      const std::string vorgabe = basis + "_" + nummer;
      DateiQuelle pdf = (co_await e->bearbeitung->formulareAusCsv({zeilen[i]}, vorgabe)).at(0);
      // The call gets a single row and counts from 1 again: Antrag_007_1.pdf becomes
      // Antrag_007.pdf. A name built otherwise is kept.
      if (pdf.name == vorgabe + "_1.pdf") pdf.name = vorgabe + ".pdf";  // numbered as if it were alone
      // The background work owns copies of folder and PDF. A form counts as done only after this
      // wait; a failure up to here is noted and the loop goes on with the next row.
      co_await SpeicherVorgaenge::beobachten(
          imHintergrund([ordner, pdf] { return neueDatei(ordner, pdf.name, pdf.daten, 0666); }));
      ++fertig;
    } catch (const std::exception&) {
      fehler.push_back(tr("Zeile {0}: {1}", {zeile, fehlerText()}));
    }
  }
  schritt = nullptr;  // says "Abgebrochen"
  std::string gespeichert = tr("{0} Formulare gespeichert: {1}", {std::to_string(fertig), ordner});
  if (!(co_await verloreneSignaturen(*e->bearbeitung)).empty())
    gespeichert += ". " + tr("Die Kopien sind nicht signiert");
  if (!abgebrochen)
    e->meldung(gespeichert);
  else if (fertig > 0)
    e->meldung(tr("Abgebrochen") + ". " + gespeichert);
  if (fehler.empty() || !e->gezeigt()) co_return;
  // Worked out before resize cuts the list: of 25 failures 20 are shown and 5 only counted.
  const size_t mehr = fehler.size() > MEISTE_FEHLER ? fehler.size() - MEISTE_FEHLER : 0;
  if (mehr) fehler.resize(MEISTE_FEHLER);
  if (mehr) fehler.push_back(tr("und {0} weitere", {std::to_string(mehr)}));
  co_await e->hinweiseZeigen(std::move(fehler), tr("Diese Formulare fehlen"));
}

}  // namespace ostrel
