/*
 * Carries comments and measured values from the open document into files and merges comments from
 * a file back in. The ways out read the page entries, build the bytes and hand them to a save
 * dialog inside ausfuehren; all but the export of a selection first take over what is still being
 * typed. XFDF is the common form: FDF is made from it when writing and turned into it when
 * reading. As a document can be gone after a wait, the code asks gezeigt() again after dialogs and
 * after taking over input. An import changes the document in one aendern call and finds out what
 * is new by comparing the states before and after.
 */
#include "widgets/kommentare/kommentar_dateien.h"

#include <algorithm>

#include "app/datei_dialoge.h"
#include "data/export/kommentar_tabelle.h"
#include "data/export/kommentare_fdf.h"
#include "data/export/kommentare_xfdf.h"
#include "data/pdfium/dokument_lesen.h"
#include "data/plattform/datei_aktionen.h"
#include "data/plattform/einstellungen.h"
#include "grund/fehler.h"
#include "grund/json.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "ui/rueckfragen.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/anmerkungsebene/sicht.h"
#include "widgets/kommentare/kommentar_dialoge.h"

namespace ostrel {
namespace {

// Also gives the name of the format in the message of ausgeben, there in capitals: "fdf" becomes
// "FDF".
std::string endungVon(KommentarDateien::Format format) {
  return format == KommentarDateien::Format::csv ? "csv" : format == KommentarDateien::Format::fdf ? "fdf" : "xfdf";
}

// CSV names must bring their ending along, since ausgeben appends one only for XFDF and FDF.
std::string csvName(const std::string& name, const std::string& zusatz) {
  return DateiAktionen::basisname(dateinameMitZusatz(name, zusatz)) + ".csv";
}

}  // namespace

std::vector<Befehl> KommentarDateien::befehle() {
  // The inner lambda holds the format by value because it runs long after this call has ended. It
  // asks for the base name only then, so the name is the one valid when the command is given.
  const auto ausgabe = [this](Format format) {
    return [this, format] { return alleAusgeben(e->basisName(), format); };
  };
  return {{.id = "xfdf_import",
           .symbol = "import",
           .titel = trSpaeter("Kommentare importieren (XFDF, FDF) …"),
           .aktion = [this] { return einlesen(); }},
          {.id = "xfdf_export",
           .symbol = "export",
           .titel = trSpaeter("Kommentare exportieren (XFDF) …"),
           .aktion = ausgabe(Format::xfdf)},
          {.id = "fdf_export",
           .symbol = "export",
           .titel = trSpaeter("Kommentare exportieren (FDF) …"),
           .aktion = ausgabe(Format::fdf)},
          {.id = "kommentare_xfdf",
           .symbol = "code",
           .titel = trSpaeter("Kommentare exportieren (XFDF) …"),
           .aktion = ausgabe(Format::xfdf)},
          {.id = "kommentare_csv",
           .symbol = "tabelle",
           .titel = trSpaeter("Kommentare als CSV speichern …"),
           .aktion = [this] { return alleAusgeben(csvName(e->bearbeitung->name, tr("Kommentare")), Format::csv); }},
          {.id = "kommentare_pdf",
           .symbol = "pdf",
           .titel = trSpaeter("Kommentare als PDF speichern …"),
           .aktion = [this] { return alsPdf(); }},
          {.id = "kommentare_zusammenfassung",
           .symbol = "zusammenfassung",
           .titel = trSpaeter("Kommentare zusammenfassen …"),
           .aktion = [this] { return zusammenfassen(); }},
          {.id = "seite_messwerte_csv",  // as the menu of the pages has it
           .symbol = "tabelle",
           .titel = trSpaeter("Abmessungen in CSV exportieren"),
           .aktion = [this] { return messwerte(); }},
          {.id = "messwerte_csv",
           .symbol = "masse",
           .titel = trSpaeter("Abmessungen in CSV exportieren"),
           .aktion = [this] { return messwerte(); }}};
}

// Writer and reader of XFDF both get these points, so that a position written out is brought back
// to the same place on its page.
Aufgabe<std::vector<PdfPunkt>> KommentarDateien::ursprunge() const { return seitenUrsprunge(e->bearbeitung->seiten()); }

// ---------------------------------------------------------------- out

// As a save would date them now.
std::vector<AnmerkungPtr> KommentarDateien::mitZeiten(std::vector<AnmerkungPtr> anmerkungen) const {
  // The vector came by value and its pointers are replaced by copies, so the annotations of the
  // document keep their own times and names.
  for (AnmerkungPtr& a : anmerkungen) {
    const auto [erstellt, geaendert] = e->bearbeitung->zeitenVon(*a);
    a = a->kopie([&, erstellt = erstellt, geaendert = geaendert](AnmerkungsDaten& d) {
      // A comment without a recorded time gets the present one, for creation and change
      // separately.
      d.erstellt = erstellt.value_or(jetzt());
      d.geaendert = geaendert.value_or(jetzt());
      // Here a still points to the annotation of the document, as it is replaced only once kopie
      // has returned. The name is thus looked up for the original, not for the copy.
      d.name = e->bearbeitung->nameVon(a);
    });
  }
  return anmerkungen;
}

// Builds a list with an entry for each page, since the index in the list serves as the page
// number. For a selection on index 2 of three pages, entries 0 and 1 have no comments and entry 2
// has just the selected ones.
Aufgabe<> KommentarDateien::auswahlExportieren(int seite, std::vector<AnmerkungPtr> anmerkungen, Format format) {
  SeitenListe seiten;
  for (int i = 0; i < e->bearbeitung->seitenzahl(); ++i) {
    seiten.push_back(e->eintrag(i)->mit([&](SeitenDaten& d) {
      d.anmerkungen = i == seite ? anmerkungen : std::vector<AnmerkungPtr>();
      // Comments of other programs are not part of the selection, not even those on the same page.
      d.fremde.clear();
    }));
  }
  const std::string name = e->basisName() + "_" + tr("Auswahl");
  return ausgeben(std::move(seiten), format == Format::csv ? name + ".csv" : name, format);
}

// The name is taken by value, because it has to outlast the wait for the input.
Aufgabe<> KommentarDateien::alleAusgeben(std::string name, Format format) {
  co_await eingabenUebernehmen(e);
  if (e->gezeigt()) co_await ausgeben(e->bearbeitung->eintraege(), std::move(name), format);
}

// No such file knows layers: whoever reads it has them in the open.
std::string KommentarDateien::davonVersteckt(const SeitenListe& seiten, bool nurMessungen) const {
  // Counts only our own annotations, as those of other programs are not looked at here. The answer
  // is empty for zero and otherwise begins with ". ", so callers can append it to a message that
  // has no full stop.
  int versteckte = 0;
  for (const SeitenEintragPtr& s : seiten)
    for (const AnmerkungPtr& a : s->anmerkungen)
      versteckte += (!nurMessungen || istMessung(a->art)) && !e->bearbeitung->ebeneSichtbar(a->ebene);
  return versteckte ? ". " + tr("Davon {0} auf ausgeblendeten Ebenen", {std::to_string(versteckte)}) : "";
}

Aufgabe<> KommentarDateien::ausgeben(SeitenListe seiten, std::string name, Format format) {
  co_await e->ausfuehren(
      [=, this]() -> Aufgabe<> {
        if (format == Format::csv) {
          // The CSV branch works on rows, not on XFDF, and therefore needs neither origins nor
          // times. It is done before those are fetched.
          const std::vector<KommentarZeile> zeilen = kommentarListe(seiten);
          if (zeilen.empty()) co_return e->meldung(tr("Keine Kommentare zum Exportieren"));
          if (co_await textSpeichern(kommentareAlsCsv(zeilen), sichererDateiname(name), e->bearbeitung)) {
            e->meldung(tr("{0} Kommentare als CSV gespeichert", {std::to_string(zeilen.size())}) +
                       davonVersteckt(seiten));
          }
          co_return;
        }
        std::vector<SeitenKommentare> kommentare;
        // Only our own comments are dated and named; those of other programs go along unchanged.
        for (const SeitenEintragPtr& s : seiten) kommentare.push_back({mitZeiten(s->anmerkungen), s->fremde});
        const XfdfAusgabe aus = kommentareAlsXfdf(kommentare, e->bearbeitung->name, co_await ursprunge());
        // Can be zero even on pages with comments, when all of them are of kinds that XFDF has no
        // counterpart for. Then no dialog opens.
        if (aus.geschrieben == 0) co_return e->meldung(tr("Keine Kommentare zum Exportieren"));
        const std::string datei = sichererDateiname(name) + "." + endungVon(format);
        // FDF is converted from the finished XFDF text, so both formats hold the same comments and
        // the counts in aus fit either.
        const Bytes daten = format == Format::fdf ? xfdfZuFdf(aus.text, e->bearbeitung->name) : Bytes(aus.text);
        if (!co_await bytesSpeichern(daten, datei, e->bearbeitung)) co_return;
        const std::string anzahl = std::to_string(aus.geschrieben), art = gross(endungVon(format));
        e->meldung((aus.uebersprungen
                        ? tr("{0} Kommentare als {1} gespeichert, {2} ohne Entsprechung übersprungen (Bilder, "
                             "Zählungen, Winkel)",
                             {anzahl, art, std::to_string(aus.uebersprungen)})
                        : tr("{0} Kommentare als {1} gespeichert", {anzahl, art})) +
                   davonVersteckt(seiten));
      },
      true);
}

Aufgabe<> KommentarDateien::alsPdf() {
  co_await eingabenUebernehmen(e);
  if (!e->gezeigt()) co_return;
  // This list is used for the rows and later for the count of hidden ones, so the message fits
  // what was printed even if the document changes meanwhile.
  const SeitenListe seiten = e->bearbeitung->eintraege();
  const std::vector<KommentarZeile> zeilen = kommentarListe(seiten);
  if (zeilen.empty()) co_return e->meldung(tr("Keine Kommentare zum Exportieren"));
  co_await e->ausfuehren(
      [=, this]() -> Aufgabe<> {
        const std::string name = e->bearbeitung->name;
        // The background work gets copies of the rows and the name and does not touch the editor.
        const Bytes pdf = co_await imHintergrund([=] { return kommentareAlsPdf(zeilen, name); });
        if (co_await pdfSpeichern(pdf, dateinameMitZusatz(name, tr("Kommentare")), e->bearbeitung)) {
          e->meldung(tr("{0} Kommentare als PDF gespeichert", {std::to_string(zeilen.size())}) +
                     davonVersteckt(seiten));
        }
      },
      true);
}

Aufgabe<> KommentarDateien::messwerte() {
  co_await eingabenUebernehmen(e);
  if (!e->gezeigt()) co_return;
  const SeitenListe seiten = e->bearbeitung->eintraege();
  // Reads the measurements once, ahead of the dialog; the file and the number in the message come
  // from the same list.
  const std::vector<Messwert> werte = messwerteListe(seiten);
  if (werte.empty()) co_return e->meldung(tr("Keine Messungen im Dokument"));
  co_await e->ausfuehren(
      [=, this]() -> Aufgabe<> {
        if (co_await textSpeichern(messwerteAlsCsv(werte), csvName(e->bearbeitung->name, tr("Messwerte")),
                                   e->bearbeitung)) {
          e->meldung(tr("{0} Messwerte als CSV gespeichert", {std::to_string(werte.size())}) +
                     davonVersteckt(seiten, true));  // the sums have them, too
        }
      },
      true);
}

// A comment is visible if comments are not switched off as a whole and the display filter lets it
// through, which also asks for its layer.
bool KommentarDateien::sichtbar(const Anmerkung& a) const {
  return !e->ansicht.kommentareAus &&
         e->gewiss<AnmerkungsTeil>()->steuerung->anzeige.sichtbar(
             a, [this](const std::string& ebene) { return e->bearbeitung->ebeneSichtbar(ebene); });
}

Aufgabe<> KommentarDateien::zusammenfassen() {
  co_await eingabenUebernehmen(e);
  if (!e->gezeigt()) co_return;
  // Only a reference, used up to the dialog. Afterwards the entries are read afresh, as they may
  // have changed while it was open.
  const SeitenListe& jetzt = e->bearbeitung->eintraege();
  if (std::ranges::none_of(jetzt, [](const SeitenEintragPtr& s) { return s->kommentare() > 0; })) {
    co_return e->meldung(tr("Keine Kommentare zum Exportieren"));
  }
  const auto zuSehen = [this](const AnmerkungPtr& a) { return sichtbar(*a); };
  // Differs from the check above: there are comments, but none to be seen. Those of other programs
  // count as visible unless removed, since the filter is not asked about them.
  if (std::ranges::none_of(jetzt, [&](const SeitenEintragPtr& s) {
        return std::ranges::any_of(s->anmerkungen, zuSehen) ||
               std::ranges::any_of(s->fremde, [](const auto& f) { return !f->entfernt; });
      }))
    co_return e->meldung(tr("Alle Kommentare sind ausgeblendet"));
  Einstellungen& einstellungen = Einstellungen::instanz();
  // Stored options that cannot be read as JSON are treated like an empty object, so the dialog
  // opens all the same.
  const auto gemerkt = ZusammenfassungsOptionen::fromJson(jsonLesen(einstellungen.zusammenfassung).value_or(Json()));
  const auto wahl = co_await zusammenfassungDialog(e->seitenIndex(), e->bearbeitung->seitenzahl(), gemerkt);
  if (!wahl || !e->gezeigt()) co_return;
  if (wahl->optionen.layout != ZfLayout::nurAnmerkungen)  // with pictures of the pages
    if (!co_await darfExportieren(e, true)) co_return;
  // Remembered only after the choice was confirmed and the export allowed; a cancelled dialog
  // leaves the stored options as they were.
  einstellungen.zusammenfassung = jsonText(wahl->optionen.toJson());
  einstellungen.speichern();
  co_await e->ausfuehren(
      [this, wahl = *wahl]() -> Aufgabe<> {
        const std::string name = e->bearbeitung->name;
        const SeitenListe seiten = e->bearbeitung->eintraege();
        const Bytes pdf = co_await e->bearbeitung->gezeigt(sichtwahl(*e));
        const Bytes fertig =
            co_await kommentarZusammenfassung(pdf, seiten, name, e->schritte(), wahl.optionen, wahl.seiten,
                                              [this](const Anmerkung& a) { return sichtbar(a); });
        if (const auto ziel =
                co_await pdfSpeichern(fertig, dateinameMitZusatz(name, tr("Kommentarübersicht")), e->bearbeitung)) {
          e->meldung(tr("Gespeichert: {0}", {*ziel}));
        }
      },
      true);
}

// ---------------------------------------------------------------- in

Aufgabe<> KommentarDateien::einlesen() {
  if (!e->darfKommentieren()) co_return;
  const auto datei = co_await gewaehlt(dateiWaehlen({"xfdf", "xml", "fdf"}));
  if (!datei || !e->gezeigt()) co_return;
  co_await e->ausfuehren([=, this] { return lesen(datei->daten); });
}

Aufgabe<> KommentarDateien::lesen(Bytes datei) {
  const std::vector<PdfPunkt> orte = co_await ursprunge();
  XfdfEingabe neu;
  try {
    // The content decides, not the file's ending: what does not begin with "%FDF" is read as XFDF,
    // which covers the .xml files as well.
    const bool fdf = datei.size() >= 5 && datei.text().starts_with("%FDF");
    // The page count is fetched while the lambda is made, before the work moves to the background.
    neu = co_await imHintergrund([=, seiten = e->bearbeitung->seitenzahl()] {
      return kommentareAusXfdf(fdf ? Bytes(fdfZuXfdf(datei)) : datei, seiten, orte);
    });
  } catch (const std::exception&) {
    // Reading fails before anything was changed, so the document stays as it was.
    co_return e->meldung(tr("Die Datei ist kein gültiges XFDF oder FDF"), {.fehler = true});
  }
  if (neu.eingelesen == 0) co_return e->meldung(tr("Keine Kommentare in der Datei gefunden"));
  // Keeps the old entries alive for the comparison below; it must be taken before the change.
  const SeitenStand vorher = e->bearbeitung->stand();
  e->aendern([&] { e->bearbeitung->kommentareEinlesen(neu.seiten, neu.gespraeche); });
  int neue = 0;  // the others were there already, as they are
  // Compares pointers place by place: an entry is new if it lies beyond the old length or is
  // another object. If a page had two, the first was replaced and one was added, that makes two.
  const auto zaehlen = [&](const auto& alt, const auto& jetzt) {
    for (size_t i = 0; i < jetzt.size(); ++i) neue += i >= alt.size() || alt[i] != jetzt[i];
  };
  for (size_t i = 0; i < vorher->size(); ++i) {
    zaehlen((*vorher)[i]->anmerkungen, e->eintrag(int(i))->anmerkungen);
    zaehlen((*vorher)[i]->fremde, e->eintrag(int(i))->fremde);
  }
  // Comments that were read but changed nothing count as skipped. With 5 read, 3 new and 1 skipped
  // by the reader it is 1 + 2 = 3. The max keeps the sum from shrinking if more entries changed
  // than were read.
  const int uebersprungen = neu.uebersprungen + std::max(0, neu.eingelesen - neue);
  e->meldung(uebersprungen ? tr("{0} Kommentare importiert, {1} übersprungen",
                                {std::to_string(neue), std::to_string(uebersprungen)})
                           : tr("{0} Kommentare importiert", {std::to_string(neue)}));
}

}  // namespace ostrel
