// For tests: fonts in the measures of the standard ones. The tests' own selection leaves them out, so that texts look
// the same on every machine.
#pragma once
#include <fontconfig/fontconfig.h>

namespace ostrel {

struct MitStandardschriften {
  const bool da =
      FcConfigAppFontAddDir(nullptr, reinterpret_cast<const FcChar8*>("/usr/share/fonts/opentype/urw-base35"));
  MitStandardschriften() = default;
  MitStandardschriften(const MitStandardschriften&) = delete;
  ~MitStandardschriften() { FcConfigAppFontClear(nullptr); }
};

}  // namespace ostrel
