// Pages are drawn by processes of their own: a page that crashes, hangs or eats memory harms nobody, and several are
// drawn at once. A small pool leads them; they are started when there is something to draw, and end soon afterwards.
// Documents and pictures go through shared memory.
#pragma once
#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "engine/arbeiter.h"
#include "engine/malen.h"
#include "engine/schriften.h"
#include "engine/seite.h"
#include "engine/seitenmass.h"
#include "grund/bytes.h"

namespace ostrel {

// What the processes must know of a document.
struct Vorlage {
  Vorlage(Bytes daten, std::optional<std::string> kennwort, bool eigene = false);
  Vorlage(const Vorlage&) = delete;
  ~Vorlage();

  const uint64_t kennung;
  const Bytes daten;  // where other processes can map them
  const std::optional<std::string> kennwort;
  const bool eigene;  // written by this program out of pages that it knows

  std::optional<bool> bekannt(int index);  // whether this page is harmless
  void merken(int index, bool harmlos);
  std::optional<Seitenmass> mass(int index);
  std::vector<PdfFontQuery> fehlendeNehmen();
  std::vector<int> entfernte(int index);  // annotations that the program has taken off this page (places, last first)

  std::mutex schloss;                    // for what follows
  std::map<int, std::vector<int>> ohne;  // see `entfernte`
  std::map<int, bool> harmlos;           // pages that a process has loaded, or that have ended it
  std::set<int> aufwendig;               // pages that ask for too much when they are drawn; they can be read
  std::map<int, Seitenmass> masse;
  std::vector<PdfFontQuery> fehlende;  // fonts that were missing when pages were measured
};
using VorlagePtr = std::shared_ptr<Vorlage>;

struct Gezeichnet {
  std::optional<PdfImage> bild{};
  std::vector<PdfFontQuery> fehlendeSchriften{};
};

struct Zeichner {
  // Nothing when it was cancelled, when there is no such page, or when the page asks for too much.
  static Aufgabe<Gezeichnet> malen(VorlagePtr vorlage, Malauftrag auftrag,
                                   std::optional<PdfPageRenderCancellationToken> abbruch,
                                   BackgroundWorkerPriority prioritaet, bool ohneGrenze = false);
  // Whether a process survives opening it.
  static Aufgabe<bool> oeffnen(VorlagePtr vorlage);
  // Whether a process survives what the program's own PDFium will do with these pages.
  static Aufgabe<bool> pruefen(VorlagePtr vorlage, std::vector<int> indizes);
  // The same, also for own documents: afterwards the measures of these pages are known, where that is possible.
  static Aufgabe<bool> messen(VorlagePtr vorlage, std::vector<int> indizes);
  // `pruefen` at once; it waits for the answer. For the worker.
  static bool jetztPruefen(const VorlagePtr& vorlage, int index);
  // Whether one survives drawing the first page of this file, in a part of the usual time. For the worker, too.
  static bool jetztZeichnen(const Bytes& pdf, int teiler = 1);
  static void waermen();                                      // one is started now
  static inline std::atomic<int> rechnenHoechstens = 10'000;  // milliseconds of computing for one picture
  static inline std::atomic<int> leerlauf = 10'000;           // after so many without work a process ends
  static std::vector<int> prozesse();                         // the ids of those that run
};

}  // namespace ostrel
