// Which pages a command works on, and how it finds them again after a wait.
#pragma once
#include <optional>
#include <vector>

#include "widgets/kern/editor_kontext.h"

namespace ostrel {

SeitenWahl markierteSeiten(const EditorKontext& e);          // those of the page sorter
SeitenWahl gemeinteSeiten(const EditorKontext& e);           // those, else the current page
std::optional<int> letzteMarkierte(const EditorKontext& e);  // also of the marks that the side bar still shows
// Behind the last marked page; in the reading view behind the current one. None: at the end.
std::optional<int> einfuegeSeite(const EditorKontext& e);

// Pages move while a dialog is open or a file is read.
class GemerkteSeiten {
 public:
  GemerkteSeiten(EditorPtr e, const SeitenWahl& seiten);
  // Where they are now. Nothing when the editor was closed, or when one of them is gone, which the user is told.
  std::optional<SeitenWahl> jetzt() const;

 private:
  EditorPtr _e;
  std::vector<int64_t> _kennungen;
};

}  // namespace ostrel
