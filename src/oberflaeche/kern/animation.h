// Something that changes over a short time, on the one clock: tests move it with `Treiber::zeitVor`.
#pragma once
#include <functional>
#include <memory>

namespace ostrel {

class Animation {
 public:
  Animation() = default;
  Animation(const Animation&) = delete;
  Animation& operator=(const Animation&) = delete;
  ~Animation() { anhalten(); }

  // Calls `schritt` for each frame with a value that rises from 0 to 1 and slows down towards the end; 1 comes always,
  // and last. Starting again ends the one before where it is.
  void starten(int ms, std::function<void(double)> schritt);
  // The same without an end or easing, with the milliseconds since the last call, until it answers false.
  void laufen(std::function<bool(double ms)> schritt);
  void anhalten();

 private:
  struct Lauf;
  std::shared_ptr<Lauf> _lauf;
};

}  // namespace ostrel
