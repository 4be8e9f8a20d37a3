#include "ui/datum_waehlen.h"

#include <unicode/dtfmtsym.h>

#include <algorithm>

#include "grund/text.h"
#include "grund/zahl.h"
#include "grund/zeit.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"

namespace ostrel {
namespace {

using namespace std::chrono;
constexpr int ERSTES_JAHR = 1900, LETZTES_JAHR = 2200, SPALTE = 44;

std::vector<std::string> namen(bool tage) {
  UErrorCode fehler = U_ZERO_ERROR;
  const icu::DateFormatSymbols alle(icu::Locale(Sprache::aktiv().c_str()), fehler);
  int32_t anzahl = 0;
  const icu::UnicodeString* texte =
      tage ? alle.getWeekdays(anzahl, icu::DateFormatSymbols::STANDALONE, icu::DateFormatSymbols::SHORT)
           : alle.getMonths(anzahl, icu::DateFormatSymbols::STANDALONE, icu::DateFormatSymbols::WIDE);
  std::vector<std::string> aus(static_cast<size_t>(anzahl));
  for (int32_t i = 0; i < anzahl; ++i) texte[i].toUTF8String(aus[size_t(i)]);
  return aus;
}

std::string geschrieben(const year_month_day& d) {
  const auto zwei = [](unsigned n) { return (n < 10 ? "0" : "") + std::to_string(n); };
  return zwei(unsigned(d.day())) + "." + zwei(unsigned(d.month())) + "." + std::to_string(int(d.year()));
}

class Kalender : public ZustandMit<std::tuple<std::string, std::optional<year_month_day>, Ausgang<std::string>>> {
  const year_month_day _heute = *datumLesen(datumText(jetzt()));
  year_month _monat{};

  void start() override {
    const year_month_day d = std::get<1>(ein()).value_or(_heute);
    _monat = std::clamp(d.year() / d.month(), year(ERSTES_JAHR) / January, year(LETZTES_JAHR) / January);
  }

  void gehe(year_month ziel) {
    if (ziel >= year(ERSTES_JAHR) / January && ziel <= year(LETZTES_JAHR) / January) neuBauen([&] { _monat = ziel; });
  }

  Knoten kopf() {
    std::vector<Wahl> monate;
    for (const std::string& name : namen(false))
      monate.push_back({.wert = std::to_string(monate.size() + 1), .text = name});
    return Zeile(
        {SymbolKnopf(
             {.symbol = "klappe_links", .hinweis = tr("Voriger Monat"), .bei = [this] { gehe(_monat - months(1)); }})
             .als("monat_zurueck"),
         Auswahl({.werte = std::move(monate),
                  .wert = std::to_string(unsigned(_monat.month())),
                  .bei = [this](std::string m) { gehe(_monat.year() / month(unsigned(*ganzLesen(m)))); },
                  .klein = true})
             .als("monat")
             .dehnen(),
         Zahlfeld({.wert = int(_monat.year()),
                   .bei =
                       [this](std::optional<double> j) {
                         if (j) gehe(year(int(*j)) / _monat.month());
                       },
                   .min = ERSTES_JAHR,
                   .max = LETZTES_JAHR,
                   .klein = true})
             .als("jahr")
             .groesse(110, -1),
         SymbolKnopf(
             {.symbol = "klappe_rechts", .hinweis = tr("Nächster Monat"), .bei = [this] { gehe(_monat + months(1)); }})
             .als("monat_vor")},
        4);
  }

  Knoten bauen() override {
    const auto& [titel, bisher, aus] = ein();
    const auto tage = namen(true);  // from 1: Sunday
    Kinder zeilen(kopf());
    Kinder woche;
    for (size_t i = 0; i < 7; ++i)
      woche.dazu(Text(tage[(i + 1) % 7 + 1], {.ausrichtung = 0.5}).klasse("klein").groesse(SPALTE, -1));
    zeilen.dazu(Zeile(std::move(woche)));
    const sys_days erster = _monat / 1, letzter = _monat / last;
    for (sys_days t = erster - days(weekday(erster).iso_encoding() - 1); t <= letzter;) {
      Kinder reihe;
      for (int i = 0; i < 7; ++i, t += days(1)) {
        const year_month_day d = t;
        if (d.month() != _monat.month()) {
          reihe.dazu(Abstand(SPALTE, SPALTE));
          continue;
        }
        reihe.dazu(Knopf({.text = std::to_string(unsigned(d.day())),
                          .bei = [aus = aus, d] { aus(geschrieben(d)); },
                          .stil = d == _heute ? KnopfStil::umrandet : KnopfStil::schlicht,
                          .gewaehlt = d == bisher,
                          .anfangsFokus = d == bisher.value_or(_heute)})
                       .als("tag_" + std::to_string(unsigned(d.day())))
                       .klasse("klein")
                       .groesse(SPALTE, SPALTE));
      }
      zeilen.dazu(Zeile(std::move(reihe)));
    }
    return DialogRahmen(
        {.titel = titel,
         .inhalt = Spalte(std::move(zeilen), 4),
         .knoepfe = {Knopf({.text = tr("Abbrechen"), .bei = [aus = aus] { aus.abbrechen(); }}).als("abbrechen")},
         .breite = 7 * SPALTE + 56});
  }
};

}  // namespace

std::optional<year_month_day> datumLesen(std::string_view text) {
  const auto teile = geteilt(getrimmt(text), ".");
  if (teile.size() != 3 || teile[0].size() > 2 || teile[1].size() > 2 || teile[2].size() != 4) return {};
  int zahlen[3];
  for (size_t i = 0; i < 3; ++i) {
    if (teile[i].empty() || teile[i].find_first_not_of("0123456789") != std::string::npos) return {};
    zahlen[i] = int(*ganzLesen(teile[i]));
  }
  const year_month monat = year(zahlen[2]) / January + months(zahlen[1] - 1);
  return year_month_day(sys_days(monat / 1) + days(zahlen[0] - 1));
}

Aufgabe<std::optional<std::string>> datumWaehlen(std::string titel, std::string bisher) {
  return dialogZeigen<std::string>([titel, tag = datumLesen(bisher)](Ausgang<std::string> aus) {
    return teil<Kalender>(std::tuple(titel, tag, aus));
  });
}

}  // namespace ostrel
