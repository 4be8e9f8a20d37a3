// Every way in which a document becomes a tab. Loads run one after another, each behind a progress dialog that gives
// way to the password question; what fails is told in one sentence.
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "app/arbeitsbereich.h"
#include "app/datei_dialoge.h"
#include "engine/dokument.h"
#include "oberflaeche/zustand.h"

namespace ostrel {

using Aufrufer = std::shared_ptr<Zustand>;  // the screen that asked: when it is gone, so is the wish

// A drive may never answer: after a while the user can go on without this file.
class Ladeanzeige {
 public:
  Ladeanzeige();
  void zeigen(std::string text) const;
  void verbergen() const;
  const Signal<int> abbruch;  // set when nobody waits any more: then nothing is shown or asked

 private:
  struct Kern;
  std::shared_ptr<Kern> _kern;
};
using Lader = std::function<Aufgabe<GeladenesDokument>(Ladeanzeige anzeige)>;

// All of these end when the load has ended or, when it opened the workspace page, once that is closed again.
struct Oeffnung;  // of one file among several, perhaps
Aufgabe<> ladenUndZeigen(Aufrufer wer, Lader laden, std::shared_ptr<Oeffnung> oeffnung = {});
Aufgabe<> dateiOeffnen(Aufrufer wer, std::string pfad);
Aufgabe<> alleOeffnen(Aufrufer wer, std::vector<std::string> pfade);  // and tells at the end which could not be opened
Aufgabe<> pdfOeffnen(Aufrufer wer);
Aufgabe<> geschlossenesOeffnen(Aufrufer wer);  // the tab that was closed last
Aufgabe<> pdfsZusammenfuehren(Aufrufer wer);
Aufgabe<> dateienZusammenfuehren(Aufrufer wer, std::vector<DateiInhalt> dateien);

// The question for a document's password, with the count of attempts.
PdfDocument::PasswordProvider passwortFrage(Aufrufer wer, std::string name, Ladeanzeige anzeige);

// Reads a PDF file before there is a window. `dateiOeffnen` takes it from there; what fails is tried again then, and
// told.
void vorausOeffnen(std::string pfad);
bool vorausGeoeffnet();  // nothing is being read that way
bool vorausBereit();     // it has been read, and shows as soon as it is opened

bool oeffenbar(const std::string& pfad);  // an existing file of a kind that we open
// The same for the window, which never waits for a drive. One that does not answer may have it: opening it will tell.
Aufgabe<bool> vielleichtOeffenbar(std::string pfad);
// The first file that can be opened; none when the arguments ask to merge files.
std::optional<std::string> genanntesDokument(const std::vector<std::string>& argumente);
Aufgabe<std::vector<DateiInhalt>> pdfsVonPfaden(std::vector<std::string> pfade);  // tells what cannot be opened

}  // namespace ostrel
