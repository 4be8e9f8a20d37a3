/*
 * Shortens decimal numbers inside a PDF without moving a byte. The way leads from the last
 * "startxref" to the table, from there to each object in use, and through its words up to "stream"
 * or "endobj". `Leser` only reads, while `objektKuerzen` writes into the same bytes; as lengths
 * stay, the offsets read later still hold.
 */
#include "engine/zahlen_kuerzen.h"

#include <algorithm>
#include <charconv>
#include <string_view>

namespace ostrel {
namespace {

bool istWort(char c) { return std::string_view(" \t\r\n\f()<>[]{}/%").find(c) == std::string_view::npos && c != 0; }

// The same number, as far as PDFium's single precision goes, with fewer digits.
void zahlKuerzen(char* von, char* bis) {
  constexpr ptrdiff_t kurz = 7;  // what short numbers could win is not worth the reading
  float wert = 0;
  // The whole word has to be one number with a point: 777.79999 is read as the float whose
  // shortest form is 777.8, and four blanks follow.
  if (bis - von < kurz || std::find(von, bis, '.') == bis || std::from_chars(von, bis, wert).ptr != bis) return;
  char neu[64];
  const auto r = std::to_chars(neu, neu + sizeof neu, wert, std::chars_format::fixed);
  if (r.ec != std::errc() || r.ptr - neu >= bis - von) return;
  std::fill(std::copy(neu, r.ptr, von), bis, ' ');
}

// `p` stands behind the opening parenthesis.
char* hinterKette(char* p, char* ende) {
  // An escaped character is skipped with its backslash, so "\)" closes nothing. Without a closing
  // parenthesis the end is returned.
  for (int tiefe = 1; p < ende && tiefe > 0; ++p) {
    if (*p == '\\' && p + 1 < ende)
      ++p;
    else if (*p == '(')
      ++tiefe;
    else if (*p == ')')
      --tiefe;
  }
  return p;
}

// An object from behind its "obj" to its end or to its stream.
void objektKuerzen(char* p, char* ende) {
  while (p < ende) {
    const char c = *p;
    if (c == '(') {
      p = hinterKette(p + 1, ende);
    } else if (c == '<' && p + 1 < ende && p[1] != '<') {
      p = std::find(p, ende, '>');
    } else if (c == '/') {
      // Digits in a name belong to it: /N.99999999 must stay.
      p = std::find_if_not(p + 1, ende, istWort);
    } else if (istWort(c)) {
      char* const bis = std::find_if_not(p, ende, istWort);
      const std::string_view wort(p, bis);
      if (wort == "stream" || wort == "endobj") return;
      zahlKuerzen(p, bis);
      p = bis;
    } else {
      // "<<" is passed as a pair, or its second sign would look like the start of a hexadecimal
      // string.
      p += c == '<' ? 2 : 1;
    }
  }
}

struct Leser {
  std::string_view text;
  size_t pos = 0;

  std::string_view wort() {
    while (pos < text.size() && !istWort(text[pos])) ++pos;
    const size_t von = pos;
    while (pos < text.size() && istWort(text[pos])) ++pos;
    return text.substr(von, pos - von);
  }
  size_t zahl() {
    const std::string_view w = wort();
    size_t wert = 0;
    return std::from_chars(w.data(), w.data() + w.size(), wert).ec == std::errc() ? wert : std::string_view::npos;
  }
};

}  // namespace

void zahlenKuerzen(std::span<char> pdf) {
  const std::string_view text(pdf.data(), pdf.size());
  const size_t start = text.rfind("startxref");
  if (start == std::string_view::npos) return;
  Leser tabelle{text, start + 9};
  // Without a readable number this is the end of the text, where no "xref" follows.
  tabelle.pos = std::min(tabelle.zahl(), text.size());
  if (tabelle.wort() != "xref") return;
  while (tabelle.zahl() != std::string_view::npos) {  // the first number of each section; "trailer" is none
    const size_t anzahl = tabelle.zahl();
    // A damaged table may claim a huge count; the end of the text stops the loop.
    for (size_t i = 0; i < anzahl && tabelle.pos < text.size(); ++i) {
      const size_t ort = tabelle.zahl();
      tabelle.zahl();
      if (tabelle.wort() != "n" || ort >= text.size()) continue;
      Leser objekt{text, ort};
      objekt.zahl();
      objekt.zahl();
      if (objekt.wort() == "obj") objektKuerzen(pdf.data() + objekt.pos, pdf.data() + pdf.size());
    }
  }
}

}  // namespace ostrel
