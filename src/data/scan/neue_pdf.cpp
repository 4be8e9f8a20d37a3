/*
 * Builds PDF files from pictures or plain text by filling a satz::Dokument and handing it to
 * satz::pdf, all within a background task. Pictures get a page each, sized by resolution, and a
 * TIFF gives one for each picture in it. Text is cut into pages at form feeds and then into blocks
 * between blank lines; a block with columns is set in letters of one width, other lines as
 * Markdown or as they are. The small parsers return views into the line they were given, so that
 * line has to outlive them.
 */
#include "data/scan/neue_pdf.h"

#include <algorithm>
#include <ctime>
#include <functional>
#include <span>

#include "data/bilder/tiff_seiten.h"
#include "data/satz/satz.h"
#include "data/scan/text_umwandeln.h"
#include "grund/fehler.h"
#include "grund/papier.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

constexpr const char* BLANKS = " \t\v\f";

satz::Blatt blattFuer(const Bytes& daten, const ScanBild& bild) {
  const auto masse = satz::bildmasse(daten);
  if (!masse) throw FormatFehler(tr("Das Bild lässt sich nicht lesen"));
  const auto [breite, hoehe] = *masse;
  constexpr double laengste = 14'400;  // points: what PDF allows
  // Points for each pixel. 2550 x 3300 pixels at 300 dpi give 0.24 and a page of 612 x 792 points.
  // The second bound shrinks both sides alike: 30000 pixels at 72 dpi become 14400 points, not
  // 30000. A resolution of 0 counts as 1 to avoid dividing by it.
  const double punkte = std::min(bild.dpi ? 72.0 / std::max(1, *bild.dpi) : A4.breite * PUNKTE_JE_MM / breite,
                                 laengste / std::max(breite, hoehe));
  return {.breite = breite * punkte, .hoehe = hoehe * punkte, .links = 0, .oben = 0, .rechts = 0, .unten = 0};
}

bool istZiffer(char c) { return c >= '0' && c <= '9'; }

// The first "**bold**", its stars included. "2**3 und 5**2" is arithmetic.
std::optional<std::pair<size_t, size_t>> fettStelle(std::string_view text) {
  for (size_t auf = text.find("**"); auf != text.npos; auf = text.find("**", auf + 1)) {
    const size_t zu = text.find("**", auf + 3);
    if (zu == text.npos) break;
    const bool rechnung = auf > 0 && istZiffer(text[auf - 1]) && istZiffer(text[auf + 2]);
    if (!rechnung && text[auf + 2] != ' ' && text[zu - 1] != ' ') return std::pair(auf, zu + 2);
  }
  return {};
}

// "plain **bold** plain"; stars without their counterpart stay.
std::vector<satz::Lauf> mitFett(std::string_view text) {
  std::vector<satz::Lauf> aus;
  const auto dazu = [&](std::string_view teil, bool fett) {
    if (!teil.empty()) aus.push_back({.text = std::string(teil), .fett = fett});
  };
  while (const auto stelle = fettStelle(text)) {
    const auto [auf, danach] = *stelle;
    dazu(text.substr(0, auf), false);
    // Four is the length of both pairs of stars. In "a **b** c" the match runs from 2 to 7, which
    // leaves 7 - 2 - 4 = 1 letter, "b".
    dazu(text.substr(auf + 2, danach - auf - 4), true);
    text.remove_prefix(danach);
  }
  dazu(text, false);
  return aus;
}

// What follows the marks, when at least one blank stands between.
std::optional<std::string_view> nachMarke(std::string_view zeile, size_t marken) {
  const size_t text = std::min(zeile.find_first_not_of(BLANKS, marken), zeile.size());
  if (text == marken) return std::nullopt;
  return zeile.substr(text);
}

// One to six marks make a heading, and their number is its level; seven are ordinary text.
std::optional<std::pair<size_t, std::string_view>> ueberschrift(std::string_view zeile) {
  const size_t rauten = std::min(zeile.find_first_not_of('#'), zeile.size());
  const auto text = rauten >= 1 && rauten <= 6 ? nachMarke(zeile, rauten) : std::nullopt;
  return text ? std::optional(std::pair(rauten, *text)) : std::nullopt;
}

// The text of a list's entry. "- 12,50 Porto" is an amount.
std::optional<std::string_view> punkt(std::string_view zeile) {
  const size_t anfang = zeile.find_first_not_of(BLANKS);
  if (anfang == zeile.npos || (zeile[anfang] != '-' && zeile[anfang] != '*')) return {};
  const auto text = nachMarke(zeile, anfang + 1);
  return text && zeile[anfang] == '-' && !text->empty() && istZiffer(text->front()) ? std::nullopt : text;
}

std::vector<satz::Lauf> mitStreichungen(std::string_view text) {
  std::vector<satz::Lauf> aus;
  while (!text.empty()) {
    const bool gestrichen = text.starts_with(STREICHUNG);
    if (gestrichen) text.remove_prefix(STREICHUNG.size());
    // Outside a struck passage the next start mark ends the run, inside it the end mark does.
    // Without an end mark the rest of the line is struck out.
    const size_t ende = std::min(text.find(gestrichen ? STREICHUNG_ENDE : STREICHUNG), text.size());
    aus.push_back({.text = std::string(text.substr(0, ende)), .durchgestrichen = gestrichen});
    text.remove_prefix(std::min(ende + (gestrichen ? STREICHUNG_ENDE.size() : 0), text.size()));
  }
  return aus;
}

satz::Block markdownZeile(const std::string& zeile) {
  if (const auto titel = ueberschrift(zeile))
    return satz::Absatz{.teile = mitFett(titel->second),
                        .groesse = titel->first == 1   ? 18.0
                                   : titel->first == 2 ? 15.0
                                                       : 13.0,
                        .fett = true,
                        .vor = 8,
                        .nach = 4};
  if (const auto text = punkt(zeile))
    return satz::Tabelle{
        .spalten = {{.breite = 14}, {}},
        .zeilen = {{{satz::Absatz{.teile = {{.text = "•"}}}}, {satz::Absatz{.teile = mitFett(*text)}}}}};
  return satz::Absatz{.teile = mitFett(zeile)};
}

// Columns set with blanks: they need letters of one width.
bool hatSpalten(std::string_view zeile) {
  // Starts after the indentation, and the gap must have something behind it: "Brot   2,50" has
  // columns, an indented line or one with blanks at its end has not.
  const size_t luecke = zeile.find("   ", std::min(zeile.find_first_not_of(' '), zeile.size()));
  return luecke != zeile.npos && zeile.find_first_not_of(' ', luecke) != zeile.npos;
}

// As large as the widest of them allows: a line that is broken loses its columns.
double festeGroesse(std::span<const std::string> zeilen) {
  constexpr double breite = 0.603, groesste = 10, kleinste = 5.5;  // of a letter, in font sizes
  // Starts at 1, so the division below is never by zero. Lengths are counted in UTF-16 units, as
  // bytes would make umlauts count twice.
  size_t laenge = 1;
  for (const std::string& z : zeilen)
    if (hatSpalten(z)) laenge = std::max(laenge, utf16Laenge(ohneLeerraumAmEnde(z)));
  const satz::Blatt blatt;
  // With 482.4 points of room, 100 letters give 482.4 / 60.3 = 8. For 40 letters the result of 20
  // is cut to 10; for 200 it is raised from 4 to 5.5, and such lines may break.
  return std::clamp((blatt.breite - blatt.links - blatt.rechts) / (breite * double(laenge)), kleinste, groesste);
}

}  // namespace

Aufgabe<Bytes> bilderZuPdf(std::vector<ScanBild> bilder) {
  return imHintergrund([bilder = std::move(bilder)] {
    satz::Dokument d;
    // `daten` is called twice, to measure and again to draw, so the extracted pages of a TIFF need
    // not all be kept. The drawing runs later, within satz::pdf, and therefore holds copies.
    const auto seite = [&](const ScanBild& bild, const std::function<Bytes()>& daten) {
      const satz::Blatt blatt = blattFuer(daten(), bild);
      // The first page takes its size from the document; later ones bring theirs with the page
      // break. A break before the first would leave an empty page.
      if (d.inhalt.empty())
        d.blatt = blatt;
      else
        d.inhalt.push_back(satz::Umbruch{blatt});
      d.inhalt.push_back(satz::Zeichnung{blatt.breite, blatt.hoehe, [daten, blatt](satz::Stift& stift) {
                                           stift.bild(daten(), 0, 0, blatt.breite, blatt.hoehe);
                                         }});
    };
    for (const ScanBild& bild : bilder) {
      const std::vector<uint32_t> teile = tiffSeiten(bild.daten);
      for (const uint32_t ort : teile) seite(bild, [daten = bild.daten, ort] { return tiffSeite(daten, ort); });
      // No parts means that it is no TIFF with pages, so the bytes are used as one picture.
      if (teile.empty()) seite(bild, [daten = bild.daten] { return daten; });
    }
    return satz::pdf(d);
  });
}

// One such line is enough. Headings without text do not count.
bool siehtNachMarkdownAus(const std::string& text) {
  return std::ranges::any_of(geteilt(text, "\n"), [](const std::string& zeile) {
    const auto titel = ueberschrift(zeile);  // "# 12 Schrauben" counts them
    return (titel && !titel->second.empty() && !istZiffer(titel->second.front())) || punkt(zeile) || fettStelle(zeile);
  });
}

Aufgabe<Bytes> textZuPdf(std::string text, bool markdown, std::string titel) {
  // Copies everything, because the parameters are gone once this function has returned its task.
  return imHintergrund([=] {
    satz::Dokument d{.titel = titel};
    const auto leer = [](const std::string& zeile) { return getrimmt(zeile).empty(); };
    // "\r\n" has to go first; otherwise it would become two line ends and put a blank line after
    // each line.
    const std::string einheitlich = ersetzt(ersetzt(text, "\r\n", "\n"), "\r", "\n");
    for (const std::string& seite : geteilt(einheitlich, "\f")) {
      if (!d.inhalt.empty()) d.inhalt.push_back(satz::Umbruch{});
      const std::vector<std::string> zeilen = geteilt(seite, "\n");
      for (auto z = zeilen.begin(); z != zeilen.end();) {
        if (leer(*z)) {
          d.inhalt.push_back(satz::Abstand{8});
          ++z;
          continue;
        }
        // *z is not blank here, so the block has at least one line and the loop moves on.
        const auto ende = std::find_if(z, zeilen.end(), leer);
        // Decided for the whole block: one line with columns gives all its lines the same font and
        // size, or the columns would not stand beneath each other. Markdown marks in such a block
        // stay as they are.
        const bool fest = std::any_of(z, ende, hatSpalten);
        const double groesse = fest ? festeGroesse({z, ende}) : 0;
        for (; z != ende; ++z) {
          if (fest) {
            satz::Absatz absatz{.teile = mitStreichungen(*z), .groesse = groesse};
            for (satz::Lauf& lauf : absatz.teile) lauf.schrift = "DejaVu Sans Mono";
            d.inhalt.push_back(std::move(absatz));
          } else if (markdown)
            d.inhalt.push_back(markdownZeile(*z));
          else
            d.inhalt.push_back(satz::Absatz{.teile = mitStreichungen(*z)});
        }
      }
    }
    return satz::pdf(d);
  });
}

std::string scanName(Zeitpunkt zeit) {
  const std::time_t t = std::chrono::system_clock::to_time_t(zeit);
  std::tm ort{};
  // Local time, by the thread-safe variant. The name has hyphens in the time because a colon is
  // not allowed in file names everywhere.
  localtime_r(&t, &ort);
  char text[64];
  std::strftime(text, sizeof text, "Scan %Y-%m-%d %H-%M.pdf", &ort);
  return text;
}

}  // namespace ostrel
