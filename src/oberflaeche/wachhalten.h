// Keeps the screen from going dark and locking as long as it lives: who plays from it touches no key for minutes.
#pragma once
#include <memory>
#include <string>

namespace ostrel {

class Wachhalten {
 public:
  explicit Wachhalten(std::string grund);  // shown by some desktops
  ~Wachhalten();
  Wachhalten(const Wachhalten&) = delete;
  Wachhalten& operator=(const Wachhalten&) = delete;

 private:
  struct Stand;
  std::shared_ptr<Stand> _stand;
};

}  // namespace ostrel
