// Leads from the running text of a paragraph to the lines that it stands in, and to their characters.
#pragma once
#include <string>
#include <vector>

#include "data/modell/text/text_aenderung.h"
#include "data/seiteninhalt/text/textunterschied.h"

namespace ostrel {

// The running text lacks some hyphens at the ends of lines, and white space may differ.
class Zeilenkarte {
 public:
  Zeilenkarte(const std::vector<TextZeile>& zeilen, const std::u32string& text);

  struct Ort {
    int zeile = -1;
    int zeichen = 0;  // of the line's text, white space not counted
  };

  bool passt() const { return _passt; }
  size_t anfang(size_t zeile) const { return _anfaenge[zeile]; }
  bool getrennt(size_t zeile) const { return _getrennt[zeile]; }  // ends in a hyphen that the text lacks
  size_t zeileBei(size_t ort) const;
  const Ort& ort(size_t stelle) const { return _orte[stelle]; }  // white space has none

 private:
  size_t naechstes();
  bool zeile(const std::string& text);

  const std::u32string& _text;
  size_t _stelle = 0;
  bool _passt = true;
  std::vector<size_t> _anfaenge{};
  std::vector<bool> _getrennt{};
  std::vector<Ort> _orte{};
};

}  // namespace ostrel
