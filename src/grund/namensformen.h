// Names in documents that nobody has proofread, and in Polish sentences.
#pragma once
#include <optional>
#include <string_view>

#include "grund/muster.h"

namespace ostrel {

// "Þahin", "MÃ¼ller" and "M?ller" where a program took the wrong character set; "Żółkiewskiemu", "Świątka".
class Namensformen {
 public:
  explicit Namensformen(std::u16string_view name);
  bool stehenIn(std::u16string_view text) const;

 private:
  std::optional<Muster> _entstellt{}, _gebeugt{};  // none: the name has no such forms
};

}  // namespace ostrel
