// A font as far as content streams need it: where its codes begin and end, and how wide their glyphs are.
#pragma once
#include <array>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "data/pdf_roh/datei/pdf_objekte.h"

namespace ostrel {

struct InhaltSchrift {
  struct Code {
    unsigned wert = 0;
    int bytes = 1;
  };
  struct Spanne {
    unsigned von = 0, bis = 0, cid = 0;
    int bytes = 1;
  };

  bool cid = false, senkrecht = false, typ3 = false;
  bool breitenSicher = true;     // false: the widths are a guess, PDFium knows better
  bool codesSicher = true;       // false: an unknown character map; never cut inside such a text
  double auf = 1000, ab = -300;  // of the loose box around a glyph, in 1/1000 em
  PdfWert dict{};

  Code code(std::string_view text, size_t ab) const;  // the one that begins there
  double breite(Code code) const;                     // in 1/1000 em

  std::array<double, 256> breiten{};
  std::unordered_map<unsigned, double> cidBreiten{};
  double cidStandard = 1000;
  bool identisch = true;  // two bytes a code, which is the glyph's number
  std::vector<Spanne> codes{}, cids{};
};

// The fonts of one file, read once. Make a new one when the file's fonts have changed.
struct InhaltSchriften {
  // Widths of a standard font that the file does not give, in 1/1000 em; `kodierung` as it stands in files.
  using Standardbreiten =
      std::function<std::array<double, 256>(const std::string& grundname, const std::string& kodierung)>;

  explicit InhaltSchriften(Standardbreiten standard = {}) : standard(std::move(standard)) {}

  std::shared_ptr<const InhaltSchrift> lesen(const PdfObjekte& roh, const PdfWert& schrift);

  Standardbreiten standard;
  std::unordered_map<int, std::shared_ptr<const InhaltSchrift>> gelesen{};  // by object number
};

}  // namespace ostrel
