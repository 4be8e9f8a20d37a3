#include "ui/datum_waehlen.h"

#include <unicode/dtfmtsym.h>

#include <algorithm>
#include <chrono>

#include "grund/zahl.h"
#include "l10n/datum.h"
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

struct KalenderEingaben {
  std::string titel;
  std::string muster;
  std::optional<Datum> bisher;
  bool leerbar = false;
  Ausgang<std::string> aus;
};

class Kalender : public ZustandMit<KalenderEingaben> {
  const year_month_day _heute = datumVon(jetzt()).tag;
  year_month _monat{};

  void start() override {
    const year_month_day d = ein().bisher ? ein().bisher->tag : _heute;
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
    const auto& [titel, muster, bisher, leerbar, aus] = ein();
    const seconds uhrzeit = bisher ? bisher->uhrzeit : seconds();  // stays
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
                          .bei = [aus = aus, muster = muster, d, uhrzeit] { aus(datumSchreiben({d, uhrzeit}, muster)); },
                          .stil = d == _heute ? KnopfStil::umrandet : KnopfStil::schlicht,
                          .gewaehlt = bisher && d == bisher->tag,
                          .anfangsFokus = d == (bisher ? bisher->tag : _heute)})
                       .als("tag_" + std::to_string(unsigned(d.day())))
                       .klasse("klein")
                       .groesse(SPALTE, SPALTE));
      }
      zeilen.dazu(Zeile(std::move(reihe)));
    }
    return DialogRahmen(
        {.titel = titel,
         .inhalt = Spalte(std::move(zeilen), 4),
         .knoepfe = {leerbar ? Knopf({.text = tr("Leeren"), .bei = [aus = aus] { aus(std::string()); }}).als("leeren")
                             : nullptr,
                     Knopf({.text = tr("Abbrechen"), .bei = [aus = aus] { aus.abbrechen(); }}).als("abbrechen")},
         .breite = 7 * SPALTE + 56});
  }
};

}  // namespace

Aufgabe<std::optional<std::string>> datumWaehlen(std::string titel, std::string bisher, std::string muster) {
  if (muster.empty()) muster = DATUM_MUSTER;
  return dialogZeigen<std::string>([=, tag = datumLesen(bisher, muster)](Ausgang<std::string> aus) {
    return teil<Kalender>(KalenderEingaben{titel, muster, tag, !bisher.empty(), aus});
  });
}

}  // namespace ostrel
