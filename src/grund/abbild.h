// File images: large documents stay out of the heap. Their bytes lie in a nameless private file that is mapped into
// memory, so that whatever happens to the original cannot reach an open document, and the system can drop clean pages.
#pragma once
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "grund/aufgabe.h"
#include "grund/bytes.h"

namespace ostrel {

struct DateiAbbild {
  static size_t abGroesse();  // bytes from which files count as large: OSTREL_ABBILD_AB, or 8 MiB

  // A file's content: a file image when it is large, else shared memory. Throws DateiFehler when it cannot be read.
  static Aufgabe<Bytes> lesen(std::string pfad);
  // Moves large bytes out of the heap; small ones, and whatever cannot be moved, come back as they are.
  static Aufgabe<Bytes> auslagern(Bytes daten, size_t ab = abGroesse());
  static bool istAbbild(const Bytes& daten);
  // The descriptor of the file behind such bytes, for other processes to map; −1 for those in the heap. It is open as
  // long as they are.
  static int griff(const Bytes& daten);
  // What is appended to an image needs no copy of it: its pages are mapped once more, with the new bytes behind them.
  // Only whole pages can be; `ende` begins behind them.
  static size_t ganzeSeiten(const Bytes& daten);  // how far they reach; 0 for bytes that are no image
  struct Flicken {                                // other bytes in the place of some
    size_t ort;
    std::string text;
  };
  static Bytes verlaengert(const Bytes& abbild, const Bytes& ende, std::vector<Flicken> flicken = {});
  // Copies the beginning of such bytes from file to file, as far as it goes: reading them into memory to write them out
  // takes twice the time. Answers how much is done.
  static size_t anfangKopieren(const Bytes& daten, int ziel);
  // The same bytes where other processes can map them.
  static Bytes geteilt(Bytes daten);

  static inline std::function<void(const std::string& zeile)> protokoll;  // takes diagnostic lines, when set
};

// Takes a file that is written piece by piece, and puts it into an image as soon as it is large.
class AbbildSchreiber {
 public:
  AbbildSchreiber();
  ~AbbildSchreiber();
  void anfuegen(std::string_view daten);
  size_t size() const { return _ausgelagert + _puffer.size(); }
  // Ends the writing. `vorher` may change what was written, in its place.
  Bytes fertig(const std::function<void(std::span<char>)>& vorher = {});

 private:
  struct Ziel;
  bool auslagern(std::string_view daten);

  std::unique_ptr<Ziel> _ziel;  // none as long as the file is small, or when there can be no image
  size_t _ausgelagert = 0;
  std::string _puffer;  // all of it, or what has not reached the image yet
  size_t _grenze;       // of the buffer
};

}  // namespace ostrel
