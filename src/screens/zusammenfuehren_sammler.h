// Gathers the files that were named behind the merge switch, and hands them over in the order that people expect.
#pragma once
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "app/datei_dialoge.h"

namespace ostrel {

// "seite2" before "Seite10": runs of digits compare as numbers, letters without regard to case.
int natuerlichVergleichen(const std::string& a, const std::string& b);

// What follows "--zusammenfuehren"; nothing without the switch.
std::optional<std::vector<std::string>> zusammenfuehrenArgumente(const std::vector<std::string>& argumente);

// Delivers once, a quiet period after the last file was read.
class ZusammenfuehrenSammler {
 public:
  explicit ZusammenfuehrenSammler(std::function<void(std::vector<DateiInhalt>)> fertig) : _fertig(std::move(fertig)) {}
  ZusammenfuehrenSammler(const ZusammenfuehrenSammler&) = delete;
  ~ZusammenfuehrenSammler();

  void hinzufuegen(DateiInhalt datei);  // one with a path that is there already is not added again
  void gelesen();                       // all files are here: starts the quiet period

 private:
  void abliefern();
  std::function<void(std::vector<DateiInhalt>)> _fertig;
  std::vector<DateiInhalt> _dateien;
  std::optional<int> _wecker;
};

}  // namespace ostrel
