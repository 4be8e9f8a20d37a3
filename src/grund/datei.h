// Files that a user could miss. `dateiSicherErsetzen` leaves, whatever happens (full disk, lost folder, killed
// process), either the whole old file or the whole new one. Failures are DateiFehler.
#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "grund/aufgabe.h"
#include "grund/bytes.h"
#include "grund/fehler.h"

namespace ostrel {

Bytes dateiLesen(const std::string& pfad, size_t hoechstens = size_t{1} << 32);
bool dateiDa(const std::string& pfad);                        // links followed
bool schreibgeschuetzt(const std::string& pfad);              // it must not be replaced, even where that would go
bool selbeDatei(const std::string& a, const std::string& b);  // the same file on disk, by whatever names

// A file as it lay on its disk at one moment.
struct Dateistand {
  std::string pfad{};  // links followed
  int64_t groesse = 0;
  uint64_t geraet = 0, nummer = 0;        // a file that took the place of another has a number of its own
  double zeit = 0;                        // seconds
  bool selbe(const Dateistand& d) const;  // the same file, by whatever names
  bool geaendertSeit(const Dateistand& frueher) const;
};
std::optional<Dateistand> dateistand(const std::string& pfad);  // none: there is no such file

// Replaces the content through a temporary file in the same folder; the mode stays, a link stays a link.
// Blocks: from the user-interface thread use `dateiUeberschreiben`.
// `gilt` is asked last: false leaves the old file, and throws Abgebrochen.
void dateiSicherErsetzen(const std::string& pfad, const Bytes& inhalt, const std::function<bool()>& gilt = {});
// What killed saves have left in the folder of this file: those that are running hold theirs locked. Blocks, too.
void speicherResteEntfernen(const std::string& pfad);

// The same in the background, registered as a running save.
Aufgabe<> dateiUeberschreiben(std::string pfad, Bytes inhalt);
// The same until somebody sets `abbruch`: it throws Abgebrochen then, and the file stays as it is. Who sets it later is
// told nothing.
Aufgabe<> dateiUeberschreiben(std::string pfad, Bytes inhalt, Signal<int> abbruch);

void ordnerAnlegen(const std::string& pfad);  // 0700, with all parents; one that exists stays as it is
// A private file of this name in the folder, " (2)" and so on added while one exists. Never follows or replaces
// anything.
std::string neueDatei(const std::string& ordner, const std::string& name, const Bytes& inhalt, unsigned rechte = 0600);
std::string datenOrdner();  // XDG_DATA_HOME/ostrel: settings, logs and stores

// Saves that are running. Whoever closes, moves, renames or deletes a document's file waits for its own first: another
// may hang with its drive. `wem` is the document; without it, all are meant.
class SpeicherVorgaenge {
 public:
  template <class T>
  static Aufgabe<T> beobachten(Aufgabe<T> vorgang, const void* wem = nullptr) {
    const Eintrag eintrag(wem);
    co_return co_await vorgang;
  }
  static Aufgabe<> abwarten(const void* wem = nullptr);
  static Aufgabe<> kurzAbwarten();  // all, but not a drive that hangs
  static bool aktiv();

 private:
  struct Eintrag {
    explicit Eintrag(const void* wem);
    ~Eintrag();
    Eintrag(const Eintrag&) = delete;
    const void* wem;
    Signal<int> ende;
  };
  static std::vector<const Eintrag*>& laufende();
};

// Where tests break a replacement: called before each step ("schreiben", "sichern", "rechte", "umbenennen", "beiseite",
// "einsetzen", "zurueck"); answers the errno to fail with, or 0.
inline std::function<int(std::string_view schritt)> dateiStoerung;

}  // namespace ostrel
