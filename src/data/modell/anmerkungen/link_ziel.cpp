/*
 * Turns typed text into the text that an annotation holds, and back. linkZielAus sorts an entry in
 * a fixed order: short numbers become pages, three known schemes stay as typed, other schemes and
 * texts with blanks are refused, and what is left becomes a mail or web address. textAusEingabe
 * uses it for links, demands a name for attachments and drops trailing blank space for the rest.
 */
#include "data/modell/anmerkungen/link_ziel.h"

#include <algorithm>

#include "grund/text.h"

namespace ostrel {
namespace {

constexpr std::string_view SEITE = "seite:";

bool istZiffer(char c) { return c >= '0' && c <= '9'; }
bool istBuchstabe(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }

bool istMail(std::string_view t) {
  const size_t at = t.find('@'), punkt = t.rfind('.');
  // There must be a character before the "@" and at least one between it and the last dot.
  if (at == 0 || at == std::string_view::npos || punkt == std::string_view::npos || punkt < at + 2) return false;
  const std::string_view ende = t.substr(punkt + 1);
  return t.find('@', at + 1) == std::string_view::npos && woerter(t).size() == 1 && ende.size() >= 2 &&
         std::all_of(ende.begin(), ende.end(), istBuchstabe);
}

// "javascript:…" names a scheme, "beispiel.de:8080/x" a port.
bool hatSchema(std::string_view t) {
  const auto imNamen = [](char c) { return istBuchstabe(c) || istZiffer(c) || c == '+' || c == '.' || c == '-'; };
  const size_t ende = size_t(std::find_if_not(t.begin(), t.end(), imNamen) - t.begin());
  if (ende == t.size() || t[ende] != ':' || !istBuchstabe(t[0])) return false;
  const std::string_view rest = t.substr(ende + 1);
  const size_t ziffern = size_t(std::find_if_not(rest.begin(), rest.end(), istZiffer) - rest.begin());
  // In "localhost:80/x" one to five digits are followed by "/", "?", "#" or the end, which makes
  // them a port. In "javascript:alert(1)" no digit follows the colon, so a scheme is meant.
  const bool port = ziffern > 0 && ziffern <= 5 && (ziffern == rest.size() || rest.find_first_of("/?#") == ziffern);
  return !port;
}

}  // namespace

std::string ohneUmbrueche(std::string_view text) {
  std::string aus;
  while (!text.empty()) {
    const size_t ende = std::min(text.find_first_of("\r\n"), text.size());
    aus += getrimmt(text.substr(0, ende));
    text.remove_prefix(std::min(ende + 1, text.size()));
  }
  return aus;
}

std::optional<std::string> linkZielAus(std::string_view eingabe) {
  const std::string t = ohneUmbrueche(eingabe);
  if (t.empty()) return std::nullopt;
  const std::string nummer = kleinAscii(t).starts_with(SEITE) ? getrimmt(t.substr(SEITE.size())) : t;
  // At most five digits, so stoi cannot overflow. "007" becomes "seite:7", while "123456" goes on
  // to become a web address.
  if (!nummer.empty() && nummer.size() <= 5 && std::all_of(nummer.begin(), nummer.end(), istZiffer))
    return std::string(SEITE) + std::to_string(std::stoi(nummer));
  const std::string anfang = kleinAscii(t.substr(0, 7));
  // Has to come before hatSchema, which would refuse these schemes too.
  for (const char* schema : {"http:", "https:", "mailto:"})
    if (anfang.starts_with(schema)) return t;
  if (hatSchema(t) || t.find_first_of(" \t") != std::string::npos) return std::nullopt;
  return (istMail(t) ? "mailto:" : "https://") + t;
}

bool kommentarNebenWert(const Anmerkung& a) { return istMessung(a.art) && a.art != AnmerkungsArt::zaehlen; }

std::string kommentarZumTippen(const Anmerkung& a) {
  return kommentarNebenWert(a) ? a.messKommentar : textZumTippen(a);
}

std::string textZumTippen(const Anmerkung& a) {
  return a.art == AnmerkungsArt::link && a.text.starts_with(SEITE) ? a.text.substr(SEITE.size()) : a.text;
}

std::optional<std::string> textAusEingabe(const Anmerkung& a, std::string_view eingabe) {
  if (a.art == AnmerkungsArt::link) {
    const auto ziel = linkZielAus(eingabe);
    // A remark is no address.
    const bool adresse = eingabe.find_first_of("./:@") != std::string_view::npos;
    return ziel && (adresse || ziel->starts_with(SEITE)) ? ziel : std::nullopt;
  }
  const std::string text = ohneLeerraumAmEnde(eingabe);
  if (a.art != AnmerkungsArt::anhang) return text;
  const std::string name = getrimmt(ohneUmbrueche(text));
  return name.empty() ? std::nullopt : std::optional(name);
}

}  // namespace ostrel
