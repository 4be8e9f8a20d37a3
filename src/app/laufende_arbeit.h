// Long work that the end of the program would cut off: exports, prints, batches. It is entered here as long as it
// lasts, so that whoever closes the window is asked first.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "grund/aufgabe.h"

namespace ostrel {

class LaufendeArbeit {
 public:
  // `name`: what people know it by. `abbrechen` asks it to end, and answers whether it will do so soon.
  explicit LaufendeArbeit(
      std::string name, std::function<bool()> abbrechen = [] { return false; });
  ~LaufendeArbeit();
  LaufendeArbeit(const LaufendeArbeit&) = delete;
  LaufendeArbeit& operator=(const LaufendeArbeit&) = delete;

  // What is still at work after a moment: most of it is done by then.
  static Aufgabe<std::vector<std::string>> nochNichtFertig();
  static Aufgabe<> alleAbbrechen();  // gives it the time to clean up

 private:
  const std::string _name;
  const std::function<bool()> _abbrechen;
};

}  // namespace ostrel
