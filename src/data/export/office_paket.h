// Office Open XML packages (ECMA-376): XML parts and pictures in a ZIP archive that is built in memory.
#pragma once
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "grund/bytes.h"

namespace ostrel {

class OfficePaket {
 public:
  void dazu(std::string name, Bytes inhalt) { _eintraege.emplace_back(std::move(name), std::move(inhalt)); }
  void xml(std::string name, const std::string& wurzel);  // with the declaration in front
  void kern(const std::string& titel);                    // the document's properties

  // Pairs of extension or part name and content type.
  using Paare = std::vector<std::pair<std::string, std::string>>;
  void inhaltsarten(const Paare& endungen, const Paare& teile);
  struct Beziehung {
    std::string id, art, ziel;
  };
  void beziehungen(std::string name, const std::vector<Beziehung>& liste);

  Bytes packen() const;  // throws std::runtime_error

 private:
  std::vector<std::pair<std::string, Bytes>> _eintraege;
};

// Reads one member of a ZIP archive. Throws FormatFehler when the archive cannot be read, when the member is missing
// and `muss` is set, or when it is larger than `hoechstens`.
Bytes zipLesen(const Bytes& archiv, const std::string& name, size_t hoechstens, bool muss);

}  // namespace ostrel
