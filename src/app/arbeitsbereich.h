// The one model of the documents that are open as tabs: their order, which is active, which editors stay awake, and the
// session that can be restored. It knows nothing of the page that draws it.
#pragma once
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "app/editor_schnittstelle.h"
#include "grund/melder.h"

namespace ostrel {

// One tab.
struct OffenesDokument {
  int id;  // never used again in this process
  std::shared_ptr<PdfBearbeitung> bearbeitung;
  std::optional<Bytes> ansicht;
};
using Tab = std::shared_ptr<const OffenesDokument>;

struct GeladenesDokument {
  std::optional<Bytes> ansicht;
  std::shared_ptr<PdfBearbeitung> bearbeitung;
};

class Arbeitsbereich : public Melder {
 public:
  static Arbeitsbereich& instanz();

  std::vector<Tab> dokumente;                  // left to right
  int aktiv = 0;                               // read it through `aktiverTab`
  std::map<int, EditorAktionen> aktionen;      // by tab id; entered and removed by the editors
  bool startSichtbar = false;                  // the start page lies over the open tabs
  bool seiteOffen = false;                     // the workspace page is on screen
  std::vector<int> zuletztBenutzt;             // tab ids, most recent last
  std::vector<std::string> geschlossenePfade;  // most recently closed last, at most 20

  static std::function<Aufgabe<>()> seite;  // opens the workspace page and ends when it closes; set at start
  std::function<void()> seiteSchliessen;    // set by the page while it is open
  static int wachGrenze();                  // OSTREL_WACH, default 3

  // Adds the document as a new, active tab. Ends when the workspace page that it had to open is closed again.
  static Aufgabe<> zeigen(GeladenesDokument geladen);

  void hinzufuegen(GeladenesDokument geladen);
  void waehlen(int index);
  void verschieben(int von, int nach);  // `nach` counts without the moved tab
  void entfernen(Tab tab);              // without any question; the editor releases the document
  void pfadGeaendert(Tab tab, std::string pfad);
  // Brings the document to the front, and the window with it: before anything is asked about it.
  void nachVorn(const PdfBearbeitung& b);
  bool istVorn(const PdfBearbeitung& b) const;
  void startZeigen(bool ja);
  void geaendert();  // an editor's unsaved state, name, path or page count changed
  void speicherMangel();
  void seiteGeschlossen();  // forgets the tabs, keeps the stored session

  Tab aktiverTab() const;              // none when no document is open
  int indexVon(const Tab& tab) const;  // -1 when it is not open
  bool wach(const Tab& tab) const;
  const EditorAktionen* aktionenVon(const Tab& tab) const;
  const EditorAktionen* aktiveAktionen() const;  // none while the start page is shown
  std::vector<std::string> sitzungsPfade() const;
  bool ungespeichert() const;
  static std::vector<Tab> ungespeicherte(const std::vector<Tab>& tabs);
  // Its name, and what tells it from others of the same name.
  std::string nennen(const Tab& tab) const;
  std::string nennen(const std::vector<Tab>& tabs) const;  // a line for each
  // Runs the editors' save actions one after another, until one is given up; true when none of these documents is
  // unsaved afterwards and nothing was left out.
  Aufgabe<bool> alleSpeichern(std::vector<Tab> tabs);
  // Shows what saves of these left out. True: there was something, so their tabs should not go yet.
  Aufgabe<bool> hinweiseLesen(std::vector<Tab> tabs);
  Aufgabe<> speichernAbwarten(std::vector<Tab> tabs);  // those that are running for these documents
  Aufgabe<> verloreneMerken(std::vector<Tab> tabs);    // whose file was deleted count as unsaved
  // Lets these editors take over what is still being typed.
  Aufgabe<> eingabenUebernehmen(std::vector<Tab> tabs);

 private:
  void eingabeAbschliessen();
  void benutzt();
  void meldungenZeigen();
  void sitzungSpeichern();
  int _naechsteId = 0;
};

}  // namespace ostrel
