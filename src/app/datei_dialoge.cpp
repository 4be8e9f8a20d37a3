/*
 * Turns file dialogs into contents that have been read or files that have been written. For
 * reading, `nur` describes the dialog and `dateiInhaltLesen` fetches the bytes, from the open
 * document if there is one and from the drive otherwise. For writing, `zielWaehlen` asks for a
 * place until it may be used, and `dateiUeberschreiben` follows; several files at once go into a
 * folder through `neueDatei` instead. The reading and writing steps let exceptions pass, except
 * `dateienLesen`, which collects the names of the failed files.
 */
#include "app/datei_dialoge.h"

#include <glib.h>

#include <filesystem>

#include "app/offene_dateien.h"
#include "data/dokument/pdf_bearbeitung.h"
#include "data/plattform/datei_aktionen.h"
#include "data/plattform/einstellungen.h"
#include "data/plattform/protokoll.h"
#include "grund/abbild.h"
#include "grund/datei.h"
#include "grund/text.h"
#include "grund/zeichensatz.h"
#include "l10n/sprache.h"
#include "oberflaeche/navigator.h"

namespace ostrel {
namespace {

using Endungen = std::vector<std::string>;

// Dialogs start beside the document that is shown, or else the one that was opened last.
std::string hier() {
  const Arbeitsbereich& a = Arbeitsbereich::instanz();
  // While the start page covers the tabs no document counts as shown, and the recent files decide.
  // Without any of those the folder stays empty.
  if (const Tab tab = a.startSichtbar ? nullptr : a.aktiverTab(); tab && tab->bearbeitung->pfad)
    return DateiAktionen::ordnerVon(*tab->bearbeitung->pfad);
  const auto& zuletzt = Einstellungen::instanz().zuletzt;
  return zuletzt.empty() ? "" : std::filesystem::path(zuletzt[0]).parent_path().string();
}

std::string neben(const Herkunft& von) { return von && von->pfad ? DateiAktionen::ordnerVon(*von->pfad) : hier(); }

// Recognised by comparing the whole list, so the same endings in another order would get neither
// the title nor the filter name for pictures.
const Endungen BILDER = {"bmp", "gif", "jpeg", "jpg", "png", "webp"};

std::string artName(const Endungen& endungen) {
  if (endungen == BILDER) return tr("Bilder");
  return endungen[0] == "txt" ? tr("Textdateien") : tr("{0}-Dateien", {gross(endungen[0])});
}

DateiDialogArt nur(const Endungen& endungen, bool mehrere = false) {
  DateiDialogArt art{.titel = tr("Datei wählen"), .ordner = hier()};
  // No endings means any file: there is no filter, and `endungen[0]` below must not be reached
  // with an empty list.
  if (endungen.empty()) return art;
  // For "jpg" and "png" the filter's name ends in "(*.jpg, *.png)".
  art.filter = {{artName(endungen) + " (*." + verbunden(endungen, ", *.") + ")", endungen}};
  if (endungen[0] == "pdf") art.titel = mehrere ? tr("PDFs wählen") : tr("PDF wählen");
  if (endungen == BILDER) art.titel = mehrere ? tr("Bilder wählen") : tr("Bild wählen");
  return art;
}

// A name that is typed without an ending gets that of the proposed one.
DateiDialogArt alsNeue(std::string vorschlag, const Herkunft& von) {
  // Taken before `vorschlag` is moved into the name, after which its ending could no longer be
  // read.
  std::string endung = klein(std::filesystem::path(vorschlag).extension().string());
  return {.titel = tr("Speichern"), .ordner = neben(von), .name = std::move(vorschlag), .endung = std::move(endung)};
}

Aufgabe<std::optional<DateiInhalt>> eineLesen(Endungen endungen) {
  const auto pfad = co_await dateiOeffnen(nur(endungen));
  if (!pfad) co_return std::nullopt;
  co_return co_await dateiInhaltLesen(*pfad);
}

Aufgabe<std::vector<DateiInhalt>> mehrereLesen(Endungen endungen) {
  co_return co_await dateienLesen(co_await dateienOeffnen(nur(endungen, true)));
}

}  // namespace

Aufgabe<DateiInhalt> dateiInhaltLesen(std::string pfad) {
  const Tab tab = co_await offenerTab(pfad);
  // This only warns and the reading goes on, so the caller receives the bytes with that content
  // still in them.
  if (tab && !vorgemerkteSchwaerzungen(tab->bearbeitung->eintraege()).empty())  // they are in no file
    meldungZeigen(tr("In {0} sind Bereiche zum Schwärzen nur vorgemerkt. Was darunter steht, kommt lesbar mit.",
                     {tab->bearbeitung->name}),
                  {.ms = 0, .fehler = true, .schliessbar = true});
  // `tab` is held across the wait, which keeps the document alive even if its tab is closed
  // meanwhile.
  Bytes daten = tab ? co_await jetzigeDatei(tab->bearbeitung) : co_await DateiAbbild::lesen(pfad);
  co_return DateiInhalt{std::move(daten), DateiAktionen::dateiname(pfad), pfad};
}

Aufgabe<std::vector<DateiInhalt>> dateienLesen(std::vector<std::string> pfade) {
  std::vector<DateiInhalt> dateien;
  std::vector<std::string> unlesbare;
  for (const std::string& pfad : pfade) {
    // Caught for each file, so the loop continues with the next; the names are gathered for a
    // single message at the end.
    try {
      dateien.push_back(co_await dateiInhaltLesen(pfad));
    } catch (const std::exception&) {
      FehlerProtokoll::schreiben(std::current_exception(), "Öffnen");
      unlesbare.push_back(DateiAktionen::dateiname(pfad));
    }
  }
  unlesbareMelden(unlesbare);
  co_return dateien;
}

void unlesbareMelden(const std::vector<std::string>& namen) {
  if (!namen.empty()) meldungZeigen(tr("Nicht zu öffnen: {0}", {verbunden(namen, ", ")}), {.fehler = true});
}

Aufgabe<std::optional<std::string>> pfadWaehlen(Endungen endungen) {
  DateiDialogArt art = nur(endungen);
  art.titel = tr("PDF öffnen");
  return dateiOeffnen(std::move(art));
}
Aufgabe<std::optional<DateiInhalt>> pdfWaehlen() { return eineLesen({"pdf"}); }
Aufgabe<std::vector<DateiInhalt>> pdfsWaehlen() { return mehrereLesen({"pdf"}); }
Aufgabe<std::optional<DateiInhalt>> dateiWaehlen(Endungen endungen) { return eineLesen(std::move(endungen)); }
Aufgabe<std::optional<DateiInhalt>> beliebigeDateiWaehlen() { return eineLesen({}); }

Aufgabe<std::optional<Bytes>> bildDateiWaehlen() {
  const auto datei = co_await eineLesen(BILDER);
  co_return datei ? std::optional(datei->daten) : std::nullopt;
}

Aufgabe<std::vector<DateiInhalt>> bildDateienWaehlen() { return mehrereLesen(BILDER); }

Aufgabe<std::optional<std::string>> textWaehlen(Endungen endungen) {
  const auto datei = co_await eineLesen(std::move(endungen));
  if (!datei) co_return std::nullopt;
  // Only a view into `datei`, which therefore has to live until the text is converted.
  const std::string_view bytes = datei->daten.text();
  // Old files do not say how they are written: the window's language tells, or else the desktop's.
  std::string satz = istUtf8(bytes) ? "" : alteCodeseite(Sprache::aktiv());
  // GLib's list starts with the preferred language and contains at least "C", so the first entry
  // exists.
  if (!istUtf8(bytes) && satz.empty()) satz = alteCodeseite(g_get_language_names()[0]);
  co_return textAusBytes(bytes, satz);
}

void lesefehlerZeigen() { meldungZeigen(tr("Fehler: {0}", {fehlerText()}), {.fehler = true}); }

Aufgabe<std::optional<std::string>> zielWaehlen(DateiDialogArt art, Dokument eigenes) {
  if (art.ordner.empty()) art.ordner = hier();
  for (;;) {
    auto pfad = co_await dateiSpeichern(art);
    // A cancelled dialog ends the loop before the second question is asked. A refused place opens
    // the dialog again.
    if (!pfad || co_await darfErsetztWerden(*pfad, eigenes)) co_return pfad;
    // The next round starts in the folder that was just picked, not in the first one.
    art.ordner = DateiAktionen::ordnerVon(*pfad);
  }
}

namespace {

DateiDialogArt neuesPdf(std::string vorschlag, const Herkunft& von) {
  // Takes over the PDF filter from `nur` and replaces title and folder with those for saving.
  DateiDialogArt art = nur({"pdf"});
  art.titel = tr("PDF speichern");
  art.ordner = neben(von);
  art.name = std::move(vorschlag);
  art.endung = ".pdf";
  return art;
}

}  // namespace

Aufgabe<std::optional<std::string>> pdfZielWaehlen(std::string vorschlag, Dokument eigenes) {
  // `eigenes` serves twice: the dialog starts beside its file, and that file may be replaced.
  return zielWaehlen(neuesPdf(std::move(vorschlag), eigenes), eigenes);
}

Aufgabe<std::optional<std::string>> pdfSpeichern(Bytes pdf, std::string vorschlag, Herkunft von) {
  // `von` only sets the folder here. It is not passed as `eigenes`, so its own file is refused
  // while it is open.
  const auto pfad = co_await zielWaehlen(neuesPdf(std::move(vorschlag), von));
  if (pfad) co_await dateiUeberschreiben(*pfad, pdf);
  co_return pfad;
}

Aufgabe<bool> bytesSpeichern(Bytes daten, std::string vorschlag, Herkunft von) {
  const auto pfad = co_await zielWaehlen(alsNeue(sichererDateiname(vorschlag), von));
  if (!pfad) co_return false;
  co_await dateiUeberschreiben(*pfad, daten);
  co_return true;
}

Aufgabe<bool> textSpeichern(std::string text, std::string vorschlag, Herkunft von) {
  const auto pfad = co_await zielWaehlen(alsNeue(std::move(vorschlag), von));
  if (!pfad) co_return false;
  co_await dateiUeberschreiben(*pfad, Bytes(std::move(text)));
  co_return true;
}

Aufgabe<std::optional<std::string>> dateienSpeichern(std::vector<DateiInhalt> dateien, Herkunft von) {
  if (dateien.empty()) co_return std::nullopt;
  // Done before the paths part, as the names serve both as a proposal in the dialog and as file
  // names in the folder.
  for (DateiInhalt& datei : dateien) datei.name = sichererDateiname(datei.name);
  if (dateien.size() == 1) {
    const auto pfad = co_await zielWaehlen(alsNeue(dateien[0].name, von));
    if (!pfad) co_return std::nullopt;
    co_await dateiUeberschreiben(*pfad, dateien[0].daten);
    co_return DateiAktionen::dateiname(*pfad);
  }
  const std::string anzahl = std::to_string(dateien.size());
  const auto ordner =
      co_await ordnerWaehlen({.titel = tr("Ordner für {0} Dateien wählen", {anzahl}), .ordner = neben(von)});
  if (!ordner) co_return std::nullopt;
  // Shared with the writing function, so that the count can still be read here after that has
  // ended with an exception.
  const auto fertige = std::make_shared<size_t>(0);
  try {
    co_await SpeicherVorgaenge::beobachten(amLaufwerk([ordner = *ordner, dateien, fertige] {
      for (const DateiInhalt& datei : dateien) {
        neueDatei(ordner, datei.name, datei.daten, 0666);
        // Counted only after the file is written. If the third of five fails, the count is 2, the
        // rest is not tried, and the two files stay.
        ++*fertige;
      }
    }));
  } catch (...) {
    // The text is built inside the handler because `fehlerText` describes the exception being
    // handled.
    throw ZustandFehler(nurEinTeil(*fertige, dateien.size()));
  }
  co_return tr("{0} Dateien in {1}", {anzahl, *ordner});
}

std::string nurEinTeil(size_t fertige, size_t alle) {
  return tr("{0} von {1} Dateien liegen im Ordner. {2}", {std::to_string(fertige), std::to_string(alle), fehlerText()});
}

std::string dateinameMitZusatz(const std::string& name, const std::string& zusatz) {
  // The position found in the lower-case copy is applied to `name`, so lowering must not change
  // the number of bytes. "a.pdf.pdf" loses only its last ending, and a bare ".pdf" is not cut,
  // since nothing would remain before the underscore.
  const size_t ende = kleinAscii(name).rfind(".pdf");
  const bool schneiden = ende != std::string::npos && ende > 0;
  return (schneiden ? name.substr(0, ende) : name) + "_" + zusatz + ".pdf";
}

}  // namespace ostrel
