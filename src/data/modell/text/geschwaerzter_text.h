// What would give a redacted text away elsewhere in a document.
#pragma once
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "grund/suchbegriff.h"

namespace ostrel {

std::vector<std::string> namenIn(std::string_view text);  // words with a capital, and numbers

// Whether a text still speaks of somebody whose full name was redacted: of "Anna Huber" as "Frau Huber". The last name
// alone may be a noun, or a firm.
bool nochAngeredet(const std::vector<std::string>& geschwaerzt, std::string_view text);

// All of a text, the words of short ones and of lines that are a name, and the names and long numbers in others. Short
// names count as whole words.
class GeschwaerzterText {
 public:
  GeschwaerzterText() = default;
  // `aehnliche` collects the words that only begin or end like a name, "Hubertus" for "Huber", where they are met.
  explicit GeschwaerzterText(const std::vector<std::string>& texte, bool auchWorte = true,
                             std::set<std::string>* aehnliche = nullptr);
  bool leer() const { return _begriffe.empty(); }
  bool stehtIn(std::string_view text) const;
  std::string getilgt(std::string_view text) const;        // with bars in its place
  std::string getilgterName(std::string_view name) const;  // names that differed still do
  // Bookmarks repeat headings, also those that were redacted together with their text: of these nothing is left.
  bool hatUeberschrift(std::string_view titel) const;
  std::string getilgterTitel(std::string_view titel) const;

 private:
  struct Begriff {
    std::u16string text;
    Suchbegriff gesucht;
    std::set<std::u16string> namensteile;  // the others of its name, as far as they are known
    bool vorname = false;
    bool endetFremdenNamen(std::u16string_view worin, size_t ort) const;
    bool beginntAnderesWort(std::u16string_view worin, size_t ende) const;
    bool inFremderAdresse(std::u16string_view worin, size_t ort) const;
    bool nurTeil(std::u16string_view worin, size_t von, size_t bis) const;
    Stellenliste in(const Suchtext& hier, std::u16string_view worin, std::set<std::string>* aehnliche) const;
  };
  std::string getilgt(std::string_view text, bool nummern) const;

  std::vector<Begriff> _begriffe{};
  std::set<std::string>* _aehnliche = nullptr;
  std::set<std::u16string> _zeilen{};  // up to three that follow one another: no heading is longer
};

}  // namespace ostrel
