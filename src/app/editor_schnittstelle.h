// Where the workspace meets the editor screens: what a tab gives its editor, and the callbacks that the editor hands
// back for keys, menus and saving.
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "grund/aufgabe.h"
#include "grund/bytes.h"

namespace ostrel {

class PdfBearbeitung;

// Members that answer bool say whether they acted; an empty member is one that the editor does not offer.
struct EditorAktionen {
  std::function<bool(std::string name)> ansichtKuerzel;
  std::function<bool(bool halten)> handHalten;
  std::function<void()> fangUmschalten;
  std::function<void()> eigenschaften;  // the dialog of document properties
  std::function<bool(std::string name)> seitenKuerzel;
  std::function<bool(double dx, double dy)> schieben;  // points of page space, y upwards
  std::function<void(std::string name)> zoomAuf;
  std::function<void(int schritt)> ansichtVerlaufGehen;
  std::function<void()> befehlSuchen;
  std::function<void()> textErsetzen;
  std::function<void()> seiteUmbenennen;
  std::function<bool()> kopieren;
  std::function<bool()> ausschneiden;
  std::function<bool()> einfuegen;
  std::function<Aufgabe<>()> speichern;  // ends when saved or given up; the document's unsaved state tells which
  std::function<Aufgabe<>()> speichernUnter;
  std::function<void()> rueckgaengig;
  std::function<void()> wiederholen;
  std::function<void()> sucheZeigen;
  std::function<void()> drucken;
  std::function<void(int richtung)> zoom;  // -1, +1; 0 shows the whole page
  std::function<void()> loeschen;
  std::function<void()> abbrechen;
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
