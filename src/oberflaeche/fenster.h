// The one window and what the desktop offers: title, full screen, file dialogs, clipboard, files dragged in.
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "grund/bytes.h"
#include "oberflaeche/zustand.h"

typedef struct _GtkWidget GtkWidget;

namespace ostrel {

struct FensterArt {
  std::string titel;
  int breite = 1280, hoehe = 720;
  std::string anwendungsId;  // names the window for the desktop
  std::function<Knoten()> inhalt;
  std::function<bool()> bereit = [] { return true; };  // what it begins with is there; it waits a moment for that
};

struct Fenster {
  static void vorbereiten();            // does beforehand what the first window would have to wait for
  static void oeffnen(FensterArt art);  // appears once its first frame is painted
  // While the window has not appeared yet, it waits until the answer is let go of, though not for long: what takes a
  // moment longer comes together with its surroundings.
  static std::shared_ptr<void> erstesBildHalten();
  static bool erschienen();
  static void nachErstemBild(std::function<void()> f);  // what nobody needs to see sooner
  static void nachErstemBild(Zustand& teil);            // for a part that leaves things out before: builds it anew
  static void schliessen();                             // ends all pages and dialogs, then the window
  static bool offen();
  static void laufen();  // the program's main loop, until `schliessen`
  static void titel(const std::string& text);
  static void groesse(int breite, int hoehe);
  static std::pair<int, int> groesse();
  static double pixelFaktor();                     // device pixels for each of ours
  static double textFaktor();                      // how much larger than usual the desktop shows text
  static int doppelklickMs(int mindestens = 400);  // the desktop's time, where it gives more
  static void vollbild(bool an);
  static bool imVollbild();
  static bool wirdGeschlossen();  // somebody wants that, and is being asked
  static void nachVorn();
  // The user wants to close it: answer whether that may happen. It is asked once at a time.
  static void beiSchliessen(std::function<Aufgabe<bool>()> f);
  static GtkWidget* widget();
};

// Files dragged in from another program, for an `Ablage` (zeiger.h). While they hover, their paths are not known yet.
struct FremdeDateien {
  std::vector<std::string> pfade;
};

struct DateiFilter {
  std::string name;
  std::vector<std::string> endungen;  // without the point; empty: all files
};
struct DateiDialogArt {
  std::string titel, knopf;
  std::vector<DateiFilter> filter;
  std::string ordner, name;  // where it starts; the proposed name when saving
  std::string endung;        // with its point, in lower case: added to names without it
};
// The desktop's own dialogs. Empty: cancelled.
Aufgabe<std::vector<std::string>> dateienOeffnen(DateiDialogArt art, bool mehrere = true);
Aufgabe<std::optional<std::string>> dateiOeffnen(DateiDialogArt art);
Aufgabe<std::optional<std::string>> dateiSpeichern(DateiDialogArt art);  // asks before it names an existing file
Aufgabe<std::optional<std::string>> ordnerWaehlen(DateiDialogArt art);

struct Ablagebrett {  // the clipboard
  static void textSetzen(std::string text);
  static void auswahlSetzen(std::string text);  // selected text, for the middle button of other programs
  static Aufgabe<std::optional<std::string>> text();
  static void bildSetzen(Bytes png);
  static Aufgabe<std::optional<Bytes>> bild();       // as PNG
  static void dateiSetzen(const std::string& pfad);  // to be pasted in a file manager
  static Aufgabe<std::vector<std::string>> dateien();
  // Data of our own type next to the text, for copying between windows of this program.
  static void eigenesSetzen(std::string typ, Bytes daten, std::string text);
  static Aufgabe<std::optional<Bytes>> eigenes(std::string typ);
};

// Opens an address or a file with the desktop's program for it; false when there is none.
Aufgabe<bool> adresseOeffnen(std::string uri);

}  // namespace ostrel
