/*
 * Writes a list of bookmarks as indented text or as a nested web page, and reads typed text back
 * into such a list. Depth is carried by leading tabs in the text and by open lists in the page.
 * The text form puts a tab before the page number, which the reader takes as a separator again.
 * The reader goes line by line and keeps the last page and depth, as both shape the entry that
 * follows.
 */
#include "data/modell/lesezeichen/lesezeichen_zeilen.h"

#include <algorithm>

#include "grund/muster.h"
#include "grund/text.h"
#include "grund/zahl.h"

namespace ostrel {
namespace {

// The ampersand goes first: done later, it would also hit the new entities and turn "&lt;" into
// "&amp;lt;".
std::string html(std::string_view text) {
  return ersetzt(ersetzt(ersetzt(ersetzt(text, "&", "&amp;"), "<", "&lt;"), ">", "&gt;"), "\"", "&quot;");
}

// A relative address: what would begin a query, a place in the page or a scheme is no part of a file's name.
std::string adresse(std::string_view pfad) {
  std::string aus;
  for (const char c : pfad) {
    // '#', '?', '%' and ':' are missing here, so they are escaped byte by byte: "a#1.pdf" becomes
    // "a%231.pdf".
    const bool frei = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') ||
                      std::string_view("@!$&'()*+,-./;=_~").find(c) != std::string_view::npos;
    aus += frei ? std::string(1, c) : "%" + gross(hexText(std::string(1, c)));
  }
  return aus;
}

}  // namespace

std::string lesezeichenAlsText(const std::vector<LesezeichenZeile>& zeilen) {
  std::string aus;
  for (const LesezeichenZeile& z : zeilen) {
    std::string titel = z.titel;
    // A tab or line break left in a title would read as a page separator or as a new entry. Each
    // run of them becomes one space.
    std::ranges::replace_if(
        titel, [](char c) { return c == '\r' || c == '\n' || c == '\t'; }, '\n');
    std::vector<std::string> teile = geteilt(titel, "\n");
    std::erase(teile, "");
    aus += std::string(size_t(z.tiefe), '\t') + getrimmt(verbunden(teile, " "));
    if (z.seite) aus += "\t" + std::to_string(*z.seite);
    aus += "\n";
  }
  return aus;
}

std::string lesezeichenAlsHtml(const std::vector<LesezeichenZeile>& zeilen, std::string_view pfad,
                               std::string_view titel) {
  // `adresse` lets '&' through, so its result still has to be escaped for the attribute.
  const std::string name = html(titel), link = html(adresse(pfad));
  std::string aus =
      "<!DOCTYPE html>\n<html lang=\"de\">\n<head>\n<meta charset=\"utf-8\">\n<title>" + name +
      "</title>\n<style>body{font-family:sans-serif;max-width:50em;margin:2em auto;padding:0 "
      "1em}ul{list-style:none;padding-left:1.4em}li{margin:.25em 0}.s{color:#666;margin-left:.6em}</style>\n"
      "</head>\n<body>\n<h1>" +
      name + "</h1>\n";
  // Depth of the innermost open list, -1 for none. A step from 0 to 2 opens two lists, and
  // `bis(-1)` closes what is left.
  int offen = -1;
  const auto bis = [&](int tiefe) {
    for (; offen < tiefe; ++offen) aus += "<ul>\n";
    for (; offen > tiefe; --offen) aus += "</ul>\n";
  };
  for (const LesezeichenZeile& z : zeilen) {
    bis(z.tiefe);
    std::string text = html(z.titel);
    if (z.seite) {
      const std::string seite = std::to_string(*z.seite);
      text = "<a href=\"" + link + "#page=" + seite + "\">" + text + "</a><span class=\"s\">" + seite + "</span>";
    }
    aus += "<li>" + text + "</li>\n";
  }
  bis(-1);
  return aus + "</body>\n</html>\n";
}

std::vector<LesezeichenZeile> lesezeichenAusText(std::string_view text, int seitenzahl) {
  // A number counts as a page only after a separator: "Plan .... 12" has one, "Plan12" has none.
  static const Muster MIT_SEITE("^(.*?)(?:\\t+|[ .·…]{2,}|\\s)(\\d{1,5})$");
  static const Muster FUELLUNG("[ .·…\\t]+$");
  std::vector<LesezeichenZeile> aus;
  // A line without a number takes over the page of the line before. -1 forces the first entry to
  // the top level.
  int seite = 1, vorige = -1;
  for (const std::string& zeile : geteilt(text, "\n")) {
    const std::string inhalt = getrimmt(zeile);
    if (inhalt.empty()) continue;
    const std::string anfang = zeile.substr(0, zeile.find_first_not_of("\t "));
    const auto tabs = std::ranges::count(anfang, '\t');
    // A tab is one level and so are two spaces; an odd space is dropped. One tab and three spaces
    // make 2.
    const int tiefe = int(tabs + (std::ssize(anfang) - tabs) / 2);
    std::string titel = inhalt;
    if (const auto teile = MIT_SEITE.teile(inhalt); teile.size() == 3 && !getrimmt(teile[1]).empty()) {
      const std::u16string roh = zuUtf16(teile[1]);
      const auto rest = FUELLUNG.suchen(roh);
      // In "Plan ...\t7" the tab alone is the separator, so the dots are still on the title and
      // come off here.
      titel = getrimmt(zuUtf8(roh.substr(0, rest ? rest->von : roh.size())));
      seite = int(*ganzLesen(teile[2]));
    }
    if (titel.empty()) continue;
    // The inner max keeps the bounds in order when there are no pages.
    seite = std::clamp(seite, 1, std::max(1, seitenzahl));
    // At most one level below the entry before: indents 0 and 3 become 0 and 1.
    aus.push_back({std::min(tiefe, vorige + 1), seite, titel});
    vorige = aus.back().tiefe;
  }
  return aus;
}

}  // namespace ostrel
