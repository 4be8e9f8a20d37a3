#include "l10n/sprache.h"

#include "grund/text.h"
#include "grund/zahl.h"

namespace ostrel {

std::string tr(std::string_view deutsch, const std::vector<std::string>& werte) { return gefuellt(deutsch, werte); }

}  // namespace ostrel
