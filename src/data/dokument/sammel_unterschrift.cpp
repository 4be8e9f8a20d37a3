/*
 * Copies the annotations of a template into a list of PDFs, one file after the other. For each
 * file unterschrieben opens it, picks the target pages, fits the marks to each page, flattens them
 * if asked, and saves. An exception there ends only that file: sammelUnterschreiben turns it into
 * a result with an error text and goes on.
 */
#include "data/dokument/sammel_unterschrift.h"

#include "data/dokument/pdf_bearbeitung.h"
#include "data/dokument/stumme_kommentare.h"
#include "data/modell/anmerkungen/anmerkung_anordnen.h"
#include "data/plattform/protokoll.h"
#include "grund/text.h"
#include "l10n/lesbar.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// Page indices count from 0. A file too short for the same number gets its last page: template
// index 2 with 2 pages gives 1.
std::vector<int> sammelZielseiten(SammelSeite wo, int vorlage, int seitenzahl) {
  if (seitenzahl < 1) return {};
  if (wo == SammelSeite::ersteSeite) return {0};
  if (wo == SammelSeite::letzteSeite) return {seitenzahl - 1};
  if (wo == SammelSeite::gleicheNummer) return {std::min(vorlage, seitenzahl - 1)};
  std::vector<int> alle;
  for (int i = 0; i < seitenzahl; ++i) alle.push_back(i);
  return alle;
}

Aufgabe<SammelDatei> unterschrieben(SammelDatei datei, SammelVorlage vorlage, bool abflachen, SammelSeite wo) {
  const auto b = co_await PdfBearbeitung::oeffnen(datei.daten, datei.name);
  // Flattening alters the page itself and so needs the right to change; adding annotations only
  // needs the right to comment.
  if (!(abflachen ? b->rechte().aendern : b->rechte().kommentieren))
    throw ZustandFehler(tr("Die Berechtigungen dieses PDFs erlauben keine Änderungen"));
  const std::vector<int> seiten = sammelZielseiten(wo, vorlage.seite, b->seitenzahl());
  if (seiten.empty()) throw FormatFehler(tr("PDF ohne Seiten"));
  std::map<int, std::vector<AnmerkungPtr>> neue;
  for (AnmerkungPtr& a : vorlage.anmerkungen) a = ohneAntworten(a);
  // Fitted anew for each page, as size and rotation may differ within one file.
  for (const int i : seiten)
    neue[i] =
        sammelAnpassen(ohneAntworten(vorlage.anmerkungen), sichtVon(*b->eintraege()[size_t(i)]->seite), vorlage.sicht);
  b->anmerkungenHinzufuegen(neue);
  std::vector<std::string> hinweise;
  if (wo == SammelSeite::gleicheNummer && seiten[0] != vorlage.seite)
    hinweise.push_back(
        tr("Seite {0} gibt es dort nicht: Es steht auf der letzten.", {std::to_string(vorlage.seite + 1)}));
  if (abflachen) {  // only what is new: fields and notes of the file go on as they are
    for (auto& [seite, anmerkungen] : neue) {
      // Relies on anmerkungenHinzufuegen having put the new marks at the end of the page's list:
      // with 3 old and 1 new, only the last is taken. This must therefore come after that call.
      const std::vector<AnmerkungPtr>& alle = b->eintraege()[size_t(seite)]->anmerkungen;
      anmerkungen.assign(alle.end() - long(anmerkungen.size()), alle.end());
    }
    // Three pages with two marks each make 6; a lower count from flattening means some marks
    // stayed annotations.
    const size_t alle = seiten.size() * vorlage.anmerkungen.size();
    if (size_t(co_await b->anmerkungenAbflachen(std::move(neue))) < alle)
      hinweise.push_back(tr("Was auf Feldern liegt, bleibt davor und ist gesperrt."));
  }
  // Checked after all changes and before saving, so that such a file yields an error and no data.
  if (!b->gebrocheneSignaturen().empty()) throw ZustandFehler(tr("Signatur wird ungültig"));
  datei.daten = co_await b->speichern([&](std::string h) { hinweise.push_back(std::move(h)); });
  // The full stop is added because the PDF/A hint may follow on the same line.
  if (const int anzahl = stummeZahl(*b))
    hinweise.push_back(tr("Texte in {0} Kommentar(en) sind dabei", {std::to_string(anzahl)}) + ".");
  if (b->keinArchivMehr()) hinweise.push_back(tr("Die Datei ist kein PDF/A mehr"));
  datei.hinweis = verbunden(hinweise, " ");
  co_return datei;
}

}  // namespace

// The argument only selects the overload; its value is not read.
const std::array<MitgliedTexte, 4>& texte(SammelSeite) {
  static constexpr std::array<MitgliedTexte, 4> tafel{{
      {"gleicheNummer", "", trSpaeter("Gleiche Seitennummer wie hier")},
      {"ersteSeite", "", trSpaeter("Erste Seite")},
      {"letzteSeite", "", trSpaeter("Letzte Seite")},
      {"alleSeiten", "", trSpaeter("Alle Seiten")},
  }};
  return tafel;
}

Aufgabe<std::vector<SammelDatei>> sammelUnterschreiben(std::vector<SammelDatei> dateien, SammelVorlage vorlage,
                                                       bool abflachen, SammelSeite wo, std::string zusatz,
                                                       std::function<void(int, const std::string&)> fortschritt) {
  std::vector<SammelDatei> aus;
  for (const SammelDatei& datei : dateien) {
    // Each file adds exactly one result, failed or not, so the size plus 1 is the number of the
    // current file.
    fortschritt(int(aus.size()) + 1, datei.name);
    try {
      SammelDatei neu = co_await unterschrieben(datei, vorlage, abflachen, wo);
      // "A.PDF" with "_neu" becomes "A_neu.pdf"; failed files keep their name.
      neu.name = ohnePdf(datei.name) + zusatz + ".pdf";
      aus.push_back(std::move(neu));
    } catch (const PdfPasswordException&) {
      aus.push_back({{}, datei.name, tr("Kennwort nötig")});
    } catch (const std::exception&) {
      aus.push_back({{}, datei.name, fehlerText()});
    }
  }
  co_return aus;
}

}  // namespace ostrel
