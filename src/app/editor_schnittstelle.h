// Where the workspace meets the editor screens: what a tab gives its editor, and the callbacks that the editor hands
// back for keys, menus and saving.
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "grund/aufgabe.h"
#include "grund/bytes.h"

namespace ostrel {

class PdfBearbeitung;

// What a key asks of whatever is selected or going on. The parts of an editor are asked in order until one has done it.
enum class Geste {
  kopieren,
  ausschneiden,
  einfuegen,
  loeschen,
  abbrechen,
  abschliessen,  // Enter: what is being drawn by clicks is complete
  zurueck,       // undo and redo in what is being made, before the document is asked
  wieder,
  handHalten,
  handLoslassen
};

// Members that answer bool say whether they acted.
struct EditorAktionen {
  std::function<bool(std::string_view id)> befehlen;       // runs a command; false when it cannot be used now
  std::function<bool(std::string_view id)> befehlErlaubt;  // for menus
  std::function<bool(Geste)> geste;
  std::function<bool(double dx, double dy)> schieben;  // points of page space, y upwards
  std::function<Aufgabe<bool>()> speichern;            // false: it was given up or failed, and so is what it was for
  // Shows what saves left out and nobody has read yet, or the form field that refuses what is typed there. True: there
  // was something, and this may be its last copy.
  std::function<Aufgabe<bool>()> hinweiseLesen;
  // Takes over what is still being typed into the page. Called before the workspace asks, saves, closes or puts to
  // sleep.
  std::function<Aufgabe<>()> eingabeUebernehmen;
};

// What the workspace page gives to each tab's editor. The editor owns the document and releases it when it goes.
struct EditorEingaben {
  std::shared_ptr<PdfBearbeitung> bearbeitung;
  std::optional<Bytes> ansicht;        // for the first display
  bool aktiv = false;                  // the tab that is shown
  bool wach = true;                    // asleep: shows nothing, keeps its document and its state
  std::function<void()> beiAenderung;  // unsaved state, name, path or page count changed
  std::function<void(std::optional<EditorAktionen>)> anmelden;  // on start with the callbacks, at the end with none
};

}  // namespace ostrel
