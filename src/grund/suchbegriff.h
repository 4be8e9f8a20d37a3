// What counts as the same word, name or number: the search, replacing and redaction ask nobody else. What only looks
// like it is told by schreibweisen.h.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "grund/lesetext.h"
#include "grund/nummern.h"

namespace ostrel {

struct Suchart {
  bool grossKlein = false;  // case must match
  bool ganzesWort = false;
  bool diakritikIgnorieren = false;  // "a" also finds "ä" and "á"
  bool erkannt = false;  // text recognition has read the text: it knows umlauts, but has "Celik" for "Çelik"
  // Another text will take its place: "kiz" is not "kız" then, and what is a part of an address stays.
  bool zumErsetzen = false;
  bool operator==(const Suchart&) const = default;
};

// A text that is read once for many terms.
class Suchtext {
 public:
  explicit Suchtext(std::u16string_view text);

 private:
  friend class Suchbegriff;
  std::u16string_view _text;
  std::vector<Lesetext> _lesarten, _gefaltete;
  std::u16string _ziffern{};
};

// Where a term stands, in places of the text, whatever its case, hyphens and apostrophes, and over the ends of lines.
// Numbers however they are written (nummern.h), and names whose letters stand apart.
class Suchbegriff {
 public:
  explicit Suchbegriff(std::u16string_view begriff, Suchart art = {});
  Suchbegriff wennErkannt() const;  // the same one for text that recognition has read
  bool leer() const { return _begriff.empty(); }
  const Suchart& art() const { return _art; }
  Stellenliste in(const Suchtext& text) const;
  Stellenliste in(std::u16string_view text) const { return leer() ? Stellenliste() : in(Suchtext(text)); }
  bool stehtIn(const Suchtext& text) const { return !in(text).empty(); }
  bool stehtIn(std::u16string_view text) const { return !in(text).empty(); }

 private:
  Suchart _art;
  std::u16string _verlesen{};  // pairs: what text recognition takes a letter of the term for, and what it stands for
  std::u16string _begriff, _wortlaut;  // as the search reads it, and with its case
  std::optional<Nummer> _nummer;
  bool _nurZeichen;  // "–" is not "-" then

  std::u16string ohneMarken(std::u16string_view text) const;
  bool gleichGeschrieben(std::u16string_view da) const;
  Stellenliste nummern(const Lesetext& l, std::u16string_view text) const;
  // Misread names stand alone: "gelen" in "Gelenk" is no "Çelen".
  void woerterBehalten(Stellenliste& stellen, std::u16string_view text) const;
};

// Whether the name or number that was found from `von` to `bis` is only a part of something else there: a name is meant
// as a word, with its endings, beside hyphens, and in addresses that run names together. "Huber" is no part of
// "Hubertus" or "Oberhuber", nor "Ben" of "haben": whoever means that types "ben". Nor is "1. März" one of "11. März".
bool nurTeil(std::u16string_view text, size_t von, size_t bis, std::u16string_view name);

}  // namespace ostrel
