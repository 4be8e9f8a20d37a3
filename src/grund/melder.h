// Tells listeners that something changed. A listener stays registered as long as the answer of `hoeren` is kept.
#pragma once
#include <functional>
#include <memory>
#include <vector>

namespace ostrel {

using Abo = std::shared_ptr<const std::function<void()>>;

class Melder {
 public:
  [[nodiscard]] Abo hoeren(std::function<void()> f) {
    auto abo = std::make_shared<const std::function<void()>>(std::move(f));
    _abos.push_back(abo);
    return abo;
  }
  void melden() {
    std::erase_if(_abos, [](const auto& a) { return a.expired(); });
    for (const auto& a : std::vector(_abos))  // listeners may come and go meanwhile
      if (const auto f = a.lock()) (*f)();
  }

 private:
  std::vector<std::weak_ptr<const std::function<void()>>> _abos;
};

}  // namespace ostrel
