#include "data/scan/neue_pdf.h"

#include <algorithm>
#include <ctime>
#include <functional>

#include "data/bilder/tiff_seiten.h"
#include "data/satz/satz.h"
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
  const double punkte = bild.dpi ? 72.0 / std::max(1, *bild.dpi) : A4.breite * PUNKTE_JE_MM / breite;
  return {.breite = breite * punkte, .hoehe = hoehe * punkte, .links = 0, .oben = 0, .rechts = 0, .unten = 0};
}

// "plain **bold** plain"; stars without their counterpart stay.
std::vector<satz::Lauf> mitFett(std::string_view text) {
  std::vector<satz::Lauf> aus;
  const auto dazu = [&](std::string_view teil, bool fett) {
    if (!teil.empty()) aus.push_back({.text = std::string(teil), .fett = fett});
  };
  while (!text.empty()) {
    const size_t auf = text.find("**");
    const size_t zu = auf == std::string_view::npos ? auf : text.find("**", auf + 3);
    if (zu == std::string_view::npos) break;
    dazu(text.substr(0, auf), false);
    dazu(text.substr(auf + 2, zu - auf - 2), true);
    text.remove_prefix(zu + 2);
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

satz::Block markdownZeile(const std::string& zeile) {
  const size_t rauten = std::min(zeile.find_first_not_of('#'), zeile.size());
  if (rauten >= 1 && rauten <= 6)
    if (const auto text = nachMarke(zeile, rauten))
      return satz::Absatz{.teile = {{.text = std::string(*text)}},
                          .groesse = rauten == 1   ? 18.0
                                     : rauten == 2 ? 15.0
                                                   : 13.0,
                          .fett = true,
                          .vor = 8,
                          .nach = 4};
  const size_t anfang = zeile.find_first_not_of(BLANKS);
  if (zeile[anfang] == '-' || zeile[anfang] == '*')
    if (const auto text = nachMarke(zeile, anfang + 1))
      return satz::Tabelle{
          .spalten = {{.breite = 14}, {}},
          .zeilen = {{{satz::Absatz{.teile = {{.text = "•"}}}}, {satz::Absatz{.teile = mitFett(*text)}}}}};
  return satz::Absatz{.teile = mitFett(zeile)};
}

}  // namespace

Aufgabe<Bytes> bilderZuPdf(std::vector<ScanBild> bilder) {
  return imHintergrund([bilder = std::move(bilder)] {
    satz::Dokument d;
    const auto seite = [&](const ScanBild& bild, const std::function<Bytes()>& daten) {
      const satz::Blatt blatt = blattFuer(daten(), bild);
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
      if (teile.empty()) seite(bild, [daten = bild.daten] { return daten; });
    }
    return satz::pdf(d);
  });
}

Aufgabe<Bytes> textZuPdf(std::string text, bool markdown, std::string titel) {
  return imHintergrund([=] {
    satz::Dokument d{.titel = titel};
    for (const std::string& zeile : geteilt(ersetzt(ersetzt(text, "\r\n", "\n"), "\r", "\n"), "\n")) {
      if (getrimmt(zeile).empty())
        d.inhalt.push_back(satz::Abstand{8});
      else if (markdown)
        d.inhalt.push_back(markdownZeile(zeile));
      else
        d.inhalt.push_back(satz::Absatz{.teile = {{.text = zeile}}});
    }
    return satz::pdf(d);
  });
}

std::string scanName(Zeitpunkt zeit) {
  const std::time_t t = std::chrono::system_clock::to_time_t(zeit);
  std::tm ort{};
  localtime_r(&t, &ort);
  char text[64];
  std::strftime(text, sizeof text, "Scan %Y-%m-%d %H-%M.pdf", &ort);
  return text;
}

}  // namespace ostrel
