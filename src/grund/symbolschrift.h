// Symbol fonts keep their bullets and ticks where no other font has a sign: anywhere else they are empty boxes.
#pragma once
#include <algorithm>
#include <array>
#include <utility>

namespace ostrel {

// Replaces the private codes under which symbol fonts keep bullets, arrows and ticks by the
// ordinary Unicode signs, using a small fixed table. A character that is not in it comes back
// unchanged, so whole texts can be sent through one by one.
constexpr char16_t ausSymbolschrift(char16_t c) {
  constexpr std::array<std::pair<char16_t, char16_t>, 11> ZEICHEN{{{0xF0B7, u'•'},
                                                                   {0xF0A7, u'▪'},
                                                                   {0xF02D, u'–'},
                                                                   {0xF0D8, u'➢'},
                                                                   {0xF0E0, u'→'},
                                                                   {0xF06F, u'□'},
                                                                   {0xF0A8, u'□'},
                                                                   {0xF0FB, u'✗'},
                                                                   {0xF0FC, u'✓'},
                                                                   {0xF0FD, u'☒'},
                                                                   {0xF0FE, u'☑'}}};
  // Compares `c` with the first half of each pair, in sequence, so the table needs no sorting. Two
  // codes give "□", so the way back is not unique.
  const auto* const da = std::ranges::find(ZEICHEN, c, &std::pair<char16_t, char16_t>::first);
  return da == ZEICHEN.end() ? c : da->second;
}

}  // namespace ostrel
