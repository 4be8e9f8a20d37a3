// Rules and colours that lie on words: strike-outs, underlines, what a marker pen left. When the words of a changed
// text move, they follow, and they go when their words go. So does the picture of a soft shadow, which shows the old
// words. All else that is drawn beside a text stays.
#pragma once
#include <set>
#include <vector>

#include "data/seiteninhalt/text/wortwege.h"

namespace ostrel {

class Wortgrafik {
 public:
  Wortgrafik(const Inhaltsseite& seite, const std::vector<Absatzzeile>& zeilen, const Zeilensystem& system,
             const Objekttexte& texte);
  // Notes the changes; answers the objects that belong to the words, moved or not.
  std::set<int> folgen(InhaltLauf& lauf, const Wortwege& wege) const;

 private:
  struct Grafik {
    int index = 0;
    PdfRechteck box{};
  };
  void schattenFolgen(InhaltLauf& lauf, const std::vector<Wortwege::Zeichen>& zeichen, std::set<int>& aus) const;

  const Inhaltsseite& _seite;
  Zeilensystem _system;
  const std::map<int, PdfRechteck>& _schatten;
  PdfRechteck _text;  // where all of its lines stood
  std::vector<Grafik> _grafiken{};
};

}  // namespace ostrel
