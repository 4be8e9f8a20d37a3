// A password in memory. Copies share one place, which is wiped when the last of them goes.
#pragma once
#include <memory>
#include <string>

namespace ostrel {

class Kennwort {
 public:
  Kennwort() = default;
  explicit Kennwort(std::string text);  // wipes the text that it takes over
  const std::string& text() const;

 private:
  std::shared_ptr<const std::string> _text;
};

}  // namespace ostrel
