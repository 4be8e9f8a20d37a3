// The place of text recognition: whoever can do it sets these two. Without it, nothing offers it.
#pragma once
#include <functional>
#include <memory>

namespace ostrel {

struct TextErkenner {
  virtual ~TextErkenner() = default;
};

inline std::function<bool()> texterkennungVorhanden = [] { return false; };
inline std::function<std::unique_ptr<TextErkenner>()> texterkennungErstellen = [] { return nullptr; };

}  // namespace ostrel
