// The dialogs through which people choose files to read and name files to write. Cancelling answers nothing, an empty
// list or false; failures to read or write pass to the caller (DateiFehler).
#pragma once
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "grund/aufgabe.h"
#include "grund/bytes.h"
#include "oberflaeche/fenster.h"

namespace ostrel {

class PdfBearbeitung;

struct DateiInhalt {
  Bytes daten;
  std::string name;                 // last segment of the path, with extension
  std::optional<std::string> pfad;  // none for data that has no file
};

// An open document comes as its window shows it. Large files are mapped instead of copied.
Aufgabe<DateiInhalt> dateiInhaltLesen(std::string pfad);
// Several: one that cannot be read does not hold up the others. The user is told of it.
Aufgabe<std::vector<DateiInhalt>> dateienLesen(std::vector<std::string> pfade);
void unlesbareMelden(const std::vector<std::string>& namen);

Aufgabe<std::optional<std::string>> pfadWaehlen(std::vector<std::string> endungen);  // reads nothing yet
Aufgabe<std::optional<DateiInhalt>> pdfWaehlen();
Aufgabe<std::vector<DateiInhalt>> pdfsWaehlen();
Aufgabe<std::optional<Bytes>> bildDateiWaehlen();
Aufgabe<std::vector<DateiInhalt>> bildDateienWaehlen();
Aufgabe<std::optional<std::string>> textWaehlen(std::vector<std::string> endungen);  // without points, lower case
Aufgabe<std::optional<DateiInhalt>> dateiWaehlen(std::vector<std::string> endungen);
Aufgabe<std::optional<DateiInhalt>> beliebigeDateiWaehlen();

void lesefehlerZeigen();  // inside a catch block
// For commands: `co_await gewaehlt(pdfWaehlen())`. A file that cannot be read is told, and nothing is chosen.
template <class T>
Aufgabe<std::optional<T>> gewaehlt(Aufgabe<std::optional<T>> wahl) {
  try {
    co_return co_await std::move(wahl);
  } catch (const std::exception&) {
    lesefehlerZeigen();
  }
  co_return std::nullopt;
}

// The place of a new file, beside the shown document unless `art` says where. The file of an open document is refused:
// only `eigenes` may replace its own.
Aufgabe<std::optional<std::string>> zielWaehlen(DateiDialogArt art, std::shared_ptr<PdfBearbeitung> eigenes = {});

// All of them write through the safe replacement and ask before they replace a file. They begin beside `von`, the
// document that it was made from: another one may be in front by now.
using Herkunft = std::shared_ptr<const PdfBearbeitung>;
Aufgabe<std::optional<std::string>> pdfSpeichern(Bytes pdf, std::string vorschlag, Herkunft von = {});  // the path
Aufgabe<bool> bytesSpeichern(Bytes daten, std::string vorschlag, Herkunft von = {});
Aufgabe<bool> textSpeichern(std::string text, std::string vorschlag, Herkunft von = {});
// One file with a save dialog, several into a folder, beside what is there. Answers a text for the caller's message.
Aufgabe<std::optional<std::string>> dateienSpeichern(std::vector<DateiInhalt> dateien, Herkunft von = {});

// Only asks for the place of a new PDF: for documents that are written afterwards.
Aufgabe<std::optional<std::string>> pdfZielWaehlen(std::string vorschlag, std::shared_ptr<PdfBearbeitung> eigenes = {});

// "Bericht.PDF" with "Auszug" gives "Bericht_Auszug.pdf".
std::string dateinameMitZusatz(const std::string& name, const std::string& zusatz);

}  // namespace ostrel
