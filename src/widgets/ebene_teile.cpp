// The parts of the annotation layer, in the order in which they are asked.
#include "widgets/ebene_teil.h"

namespace ostrel {

std::vector<std::shared_ptr<EbenenTeil>> ebenenTeile(AnmerkungsEbene& ebene) {
  (void)ebene;
  return {};
}

}  // namespace ostrel
