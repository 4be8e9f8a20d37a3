// Texts that are painted again a little beside: to look bold, with a shadow or an outline. People read them once.
#pragma once
#include <functional>
#include <utility>
#include <vector>

#include "data/seiteninhalt/text/textzeilen.h"

namespace ostrel {

// Pairs of such texts by their places among `alle`: one below, and the next one on top of it. `text`: what the piece at
// this place says; nothing for those that PDFium leaves out because of the other.
std::vector<std::pair<size_t, size_t>> schattenFinden(const Textstuecke& alle,
                                                      const std::function<std::u32string_view(size_t)>& text);

}  // namespace ostrel
