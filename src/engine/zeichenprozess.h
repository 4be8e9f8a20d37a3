// One drawing process as the thread sees it that leads it: started when it is needed, watched while it works.
#pragma once
#include <sys/types.h>

#include <atomic>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/schriften.h"
#include "engine/zeichner_botschaft.h"
#include "grund/bytes.h"

namespace ostrel {

struct Vorlage;

// A process that has just been started, and our end of its socket; `id` 0 when that failed, for a reason that errno
// tells.
struct Zeichenkind {
  pid_t id = 0;
  int leitung = -1;
};
Zeichenkind zeichenkindStarten();

class Zeichenprozess {
 public:
  static Zeichenkind bereits;  // started earlier: the first that needs one takes it

  Zeichenprozess();
  Zeichenprozess(const Zeichenprozess&) = delete;
  ~Zeichenprozess();

  pid_t id() const { return _id; }  // 0: none runs. From any thread
  size_t mb() const;                // of memory that it keeps for itself

  // Running, with this document (if any) open and room for a picture of so many bytes. Throws when that fails.
  void bereiten(const Vorlage* vorlage, size_t bytes);
  void vergessen(uint64_t dokument);
  void toeten();  // any time: it has nothing that could be lost

  struct Arbeit {
    Zeichenbotschaft::Art art;
    Malauftrag auftrag;
    std::span<const int> ohne;   // places of annotations to leave out
    std::span<uint8_t> ziel;     // for the picture
    std::function<bool()> egal;  // true: nobody waits any more
    bool ohneGrenze = false;
    int teiler = 1;  // of the time that it may compute
  };
  enum class Ausgang {
    gelungen,
    misslungen,    // there is no such page, or it was cancelled
    fremdBeendet,  // somebody ended the process: that says nothing about the page
    gestorben,
    zuViel,   // memory
    zuLange,  // it computed for too long
    steht,    // for a minute: the machine has no time or no memory for it
  };
  // After the last five there is no process.
  Ausgang arbeiten(const Vorlage& vorlage, const Arbeit& arbeit);

  // Of the last work:
  Seitenmass mass;
  std::vector<PdfFontQuery> schriften;  // that it has missed

 private:
  struct Leinwand;
  void starten();
  void senden(const Zeichenbotschaft& b, const void* anhang = nullptr, int fd = -1);
  std::optional<Ausgang> empfangen(int ms);
  Ausgang nachruf();
  void aufraeumen();

  std::atomic<pid_t> _id = 0;
  int _leitung = -1;
  std::vector<uint64_t> _offen;
  std::unique_ptr<Leinwand> _leinwand;
  size_t _speicher = 0;  // megabytes that it had when we last looked
};

}  // namespace ostrel
