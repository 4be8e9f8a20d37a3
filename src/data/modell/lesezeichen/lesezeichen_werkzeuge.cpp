/*
 * Turns bookmark rows into indented text, an HTML page with links or a layout for contents sheets,
 * and reads rows from typed text. Beside that it finds and removes repeated bookmarks, edits
 * titles, orders pages, counts words and groups equal pages. No state is kept between calls apart
 * from constant patterns built on first use. What lesezeichenAlsText writes has the form that
 * lesezeichenAusText reads: tabs for the level, a tab before the page.
 */
#include "data/modell/lesezeichen/lesezeichen_werkzeuge.h"

#include <algorithm>
#include <map>
#include <set>
#include <tuple>

#include "data/modell/text/text_einrasten.h"
#include "grund/muster.h"
#include "grund/text.h"
#include "grund/zahl.h"

namespace ostrel {
namespace {

constexpr double ERSTE_ZEILE = 95.6, EINZUG = 14;  // below the heading; for each level
constexpr int TIEFSTE = 6;

std::string einzeilig(std::string_view text) { return verbunden(woerter(text), " "); }

std::string html(std::string_view text) {
  // The & has to be first; otherwise the & of a freshly inserted entity would be escaped again.
  return ersetzt(ersetzt(ersetzt(ersetzt(text, "&", "&amp;"), "<", "&lt;"), ">", "&gt;"), "\"", "&quot;");
}

// A relative address: what would begin a query, a place in the page or a scheme is no part of a file's name.
std::string adresse(std::string_view pfad) {
  std::string aus;
  for (const char c : pfad) {
    // Works byte by byte. A / stays, so folders remain folders; # becomes %23, and % itself is
    // escaped too, so a name with %20 in it is not read as a blank.
    const bool frei = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') ||
                      std::string_view("@!$&'()*+,-./;=_~").find(c) != std::string_view::npos;
    aus += frei ? std::string(1, c) : "%" + gross(hexText(std::string(1, c)));
  }
  return aus;
}

std::string literalErsetzt(const std::string& text, const TitelAenderung& a) {
  const std::u16string alt = zuUtf16(text), neu = zuUtf16(a.ersetzen);
  std::u16string aus;
  size_t ab = 0;
  for (const MusterTreffer& t : Muster(Muster::woertlich(a.suchen), {.ohneGrossKlein = !a.grossKlein}).alle(alt)) {
    aus.append(alt, ab, t.von - ab).append(neu);
    ab = t.bis;
  }
  return zuUtf8(aus.append(alt, ab));
}

}  // namespace

std::vector<int> seitenNachLesezeichen(const std::vector<int>& starts, int seitenzahl) {
  std::set<int> anfaenge;
  for (const int s : starts)
    if (s >= 0 && s < seitenzahl) anfaenge.insert(s);
  std::vector<int> folge;
  const auto abschnitt = [&](int von, int bis) {
    for (int i = von; i < bis; ++i) folge.push_back(i);
  };
  abschnitt(0, anfaenge.empty() ? seitenzahl : *anfaenge.begin());
  // Starts are struck out here once used, while anfaenge stays whole, because a section ends at
  // the next start by page, not by bookmark order: with 6, 1, 3 the section of 1 ends before 3.
  std::set<int> offen = anfaenge;
  for (const int s : starts) {
    if (!offen.erase(s)) continue;
    const auto naechster = anfaenge.upper_bound(s);
    abschnitt(s, naechster == anfaenge.end() ? seitenzahl : *naechster);
  }
  return folge;
}

Verzeichnis verzeichnisSetzen(const std::vector<LesezeichenZeile>& zeilen, double seitenhoehe) {
  Verzeichnis v;
  double y = ERSTE_ZEILE;
  for (const LesezeichenZeile& z : zeilen) {
    // A line must fit whole above the lower margin. At a height of 841.89 that gives 40 lines on
    // the first sheet and 42 on a later full one.
    if (y + v.zeilenhoehe > seitenhoehe - VERZEICHNIS_RAND && y > VERZEICHNIS_RAND) {
      ++v.blaetter;
      y = VERZEICHNIS_RAND;
    }
    v.eintraege.push_back({v.blaetter - 1, z.tiefe == 0, z.seite, einzeilig(z.titel),
                           std::min(z.tiefe, TIEFSTE) * EINZUG + VERZEICHNIS_RAND, y});
    y += v.zeilenhoehe;
  }
  return v;
}

std::string lesezeichenAlsText(const std::vector<LesezeichenZeile>& zeilen) {
  std::string aus;
  for (const LesezeichenZeile& z : zeilen) {
    std::string titel = z.titel;
    // A tab or line break inside a title would read as a page separator or a new bookmark. Runs of
    // them become one blank.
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
  // The path is escaped twice, for the address and then for the attribute, because adresse lets &
  // through.
  const std::string name = html(titel), link = html(adresse(pfad));
  std::string aus =
      "<!DOCTYPE html>\n<html lang=\"de\">\n<head>\n<meta charset=\"utf-8\">\n<title>" + name +
      "</title>\n<style>body{font-family:sans-serif;max-width:50em;margin:2em auto;padding:0 "
      "1em}ul{list-style:none;padding-left:1.4em}li{margin:.25em 0}.s{color:#666;margin-left:.6em}</style>\n"
      "</head>\n<body>\n<h1>" +
      name + "</h1>\n";
  // Level of the innermost open list, -1 for none. A jump from 0 to 2 opens two lists, so the
  // closing tags still match.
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
  // The page is one to five digits at the end, after tabs, after two or more fill characters or
  // after a single blank. Six digits stay part of the title.
  static const Muster MIT_SEITE("^(.*?)(?:\\t+|[ .·…]{2,}|\\s)(\\d{1,5})$");
  static const Muster FUELLUNG("[ .·…\\t]+$");
  std::vector<LesezeichenZeile> aus;
  int seite = 1, vorige = -1;
  for (const std::string& zeile : geteilt(text, "\n")) {
    const std::string inhalt = getrimmt(zeile);
    if (inhalt.empty()) continue;
    const std::string anfang = zeile.substr(0, zeile.find_first_not_of("\t "));
    const auto tabs = std::ranges::count(anfang, '\t');
    // A tab is one level, and so are two spaces; a single leftover space counts for nothing.
    const int tiefe = int(tabs + (std::ssize(anfang) - tabs) / 2);
    std::string titel = inhalt;
    if (const auto teile = MIT_SEITE.teile(inhalt); teile.size() == 3 && !getrimmt(teile[1]).empty()) {
      const std::u16string roh = zuUtf16(teile[1]);
      const auto rest = FUELLUNG.suchen(roh);
      titel = getrimmt(zuUtf8(roh.substr(0, rest ? rest->von : roh.size())));
      seite = int(*ganzLesen(teile[2]));
    }
    if (titel.empty()) continue;
    // A line without a number keeps the page of the line before. The inner max keeps the upper
    // bound from falling below 1 when there are no pages.
    seite = std::clamp(seite, 1, std::max(1, seitenzahl));
    aus.push_back({std::min(tiefe, vorige + 1), seite, titel});
    vorige = aus.back().tiefe;
  }
  return aus;
}

std::map<size_t, size_t> lesezeichenDuplikate(const std::vector<LesezeichenZeile>& zeilen) {
  std::map<std::tuple<int, std::optional<int>, std::string>, size_t> erste;
  std::map<size_t, size_t> aus;
  for (size_t i = 0; i < zeilen.size(); ++i) {
    const auto [ort, neu] = erste.try_emplace({zeilen[i].tiefe, zeilen[i].seite, klein(getrimmt(zeilen[i].titel))}, i);
    if (!neu) aus.emplace(i, ort->second);
  }
  return aus;
}

std::vector<Lesezeichen> lesezeichenEntfernen(const std::vector<Lesezeichen>& baum,
                                              const std::map<size_t, std::optional<size_t>>& weg) {
  std::vector<std::vector<size_t>> kinder(baum.size() + 1);  // the last entry is the root
  std::vector<size_t> pfad{baum.size()};
  for (size_t i = 0; i < baum.size(); ++i) {
    while (pfad.size() > 1 && baum[pfad.back()].tiefe >= baum[i].tiefe) pfad.pop_back();
    kinder[pfad.back()].push_back(i);
    pfad.push_back(i);
  }
  for (const auto& [i, bleibt] : weg) {
    if (!bleibt) continue;
    const std::vector<size_t> mit = std::exchange(kinder[i], {});
    kinder[*bleibt].insert(kinder[*bleibt].end(), mit.begin(), mit.end());
  }
  std::vector<Lesezeichen> aus;
  std::vector<std::pair<size_t, int>> offen{{baum.size(), -1}};
  while (!offen.empty()) {
    const auto [i, tiefe] = offen.back();
    offen.pop_back();
    const bool bleibt = i < baum.size() && !weg.contains(i);
    if (bleibt) {
      aus.push_back(baum[i]);
      aus.back().tiefe = tiefe;
    }
    const int darunter = bleibt || i == baum.size() ? tiefe + 1 : tiefe;
    // Pushed from last to first, so that the first child is taken off first and tree order is
    // kept.
    for (size_t k = kinder[i].size(); k-- > 0;) offen.emplace_back(kinder[i][k], darunter);
  }
  return aus;
}

std::string titelAendern(const std::string& titel, const TitelAenderung& a) {
  std::string neu = a.suchen.empty() ? titel : literalErsetzt(titel, a);
  if (a.schreibweise) neu = schreibweiseAendern(neu, *a.schreibweise);
  neu = a.davor + neu + a.danach;
  return getrimmt(neu).empty() ? titel : neu;
}

TextZaehlung textZaehlen(std::string_view text) {
  static const Muster WORT("[\\p{L}\\p{N}]+(?:[-’'.][\\p{L}\\p{N}]+)*");
  const std::string ohne = ersetzt(text, "\r", "");
  TextZaehlung aus;
  // Counted line by line, so line breaks are no characters. For a-b 1.5, an empty line and c this
  // gives 3 words, 8 characters, 7 without blanks, and 2 lines.
  for (const std::string& zeile : geteilt(ohne, "\n")) {
    aus.woerter += int(WORT.alle(zuUtf16(zeile), std::string::npos).size());
    aus.zeichen += int(zuUtf32(zeile).size());
    aus.ohneLeerraum += int(zuUtf32(verbunden(woerter(zeile), "")).size());
    aus.zeilen += !getrimmt(zeile).empty();
  }
  return aus;
}

std::vector<std::vector<int>> gleicheSeiten(const std::vector<std::string>& schluessel) {
  std::map<std::string_view, std::vector<int>> orte;
  // The map's keys only point into schluessel, which outlives it.
  for (size_t i = 0; i < schluessel.size(); ++i) orte[schluessel[i]].push_back(int(i));
  std::vector<std::vector<int>> gruppen;
  for (auto& [text, seiten] : orte)
    if (seiten.size() > 1) gruppen.push_back(std::move(seiten));
  // The map is ordered by text; sorting puts the groups in order of their first page, so the keys
  // b, a, b, a give {0, 2} and then {1, 3}.
  std::ranges::sort(gruppen);
  return gruppen;
}

}  // namespace ostrel
