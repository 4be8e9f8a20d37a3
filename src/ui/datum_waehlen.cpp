/*
 * Draws a month as a grid of day buttons and writes the chosen day in the given pattern.
 * Kalenderblatt serves both uses: datumWaehlen puts it into a dialog whose answer is the chosen
 * day, Kalender places it beside a field and reports through `bei`. The sheet itself remembers
 * just the month on view; the chosen date comes in from outside as `bisher`. Typed text is
 * completed by getippterTag before it is read, while the dialog reads its earlier value as it
 * stands.
 */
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
constexpr int ERSTES_JAHR = 1900, LETZTES_JAHR = 2200, SPALTE = KALENDER_BREITE / 7;

// Names in the active language, from ICU. Its weekdays start at index 1 with Sunday and leave
// index 0 unused; the months start at 0 with January.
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

// `bisher` is empty when there is no valid date; today then decides which month is shown.
struct Blattart {
  std::string muster;
  std::optional<Datum> bisher;
  Rueckruf<std::string> bei;
  bool amFeld = false;  // which keeps the focus
};

class Kalenderblatt : public ZustandMit<Blattart> {
  const year_month_day _heute = datumVon(jetzt()).tag;
  year_month _monat{};

  void start() override { aufschlagen(); }
  // Turns to another month only for a new, valid date. While the typed text is no date, or when
  // the same date comes again, the month that the user has paged to stays.
  void eingabenGeaendert(const Blattart& alt) override {
    if (ein().bisher && alt.bisher != ein().bisher) aufschlagen();
  }
  void aufschlagen() {
    const year_month_day d = ein().bisher ? ein().bisher->tag : _heute;
    // A date beyond the range opens at its nearest end: May 2250 shows January 2200, which is also
    // the last month that gehe accepts.
    _monat = std::clamp(d.year() / d.month(), year(ERSTES_JAHR) / January, year(LETZTES_JAHR) / January);
  }

  // A month out of range is ignored, so paging simply stops at both ends.
  void gehe(year_month ziel) {
    if (ziel >= year(ERSTES_JAHR) / January && ziel <= year(LETZTES_JAHR) / January) neuBauen([&] { _monat = ziel; });
  }

  // Adding months carries over into the year: December 2024 plus 1 is January 2025.
  Knoten blaettern(const char* schluessel, const char* symbol, std::string hinweis, months weit) {
    return SymbolKnopf({.symbol = symbol, .hinweis = std::move(hinweis), .bei = [this, weit] { gehe(_monat + weit); }})
        .als(schluessel);
  }

  Knoten kopf() {
    const std::vector<std::string> monate = namen(false);
    const std::string jahr = std::to_string(int(_monat.year()));
    Kinder mitte;
    // Beside a field the heading is plain text, since a choice or a number field could take the
    // focus from the typing.
    if (ein().amFeld) {
      mitte.dazu(Text(monate[unsigned(_monat.month()) - 1] + " " + jahr, {.ausrichtung = 0.5}).als("monat").dehnen());
    } else {
      std::vector<Wahl> wahl;
      // The size before the push gives the number of the month: 1 for January, 12 for December.
      for (const std::string& name : monate) wahl.push_back({.wert = std::to_string(wahl.size() + 1), .text = name});
      mitte.dazu(Auswahl({.werte = std::move(wahl),
                          .wert = std::to_string(unsigned(_monat.month())),
                          .bei = [this](std::string m) { gehe(_monat.year() / month(unsigned(*ganzLesen(m)))); },
                          .klein = true})
                     .als("monat")
                     .dehnen());
      mitte.dazu(Zahlfeld({.wert = int(_monat.year()),
                           .bei =
                               [this](std::optional<double> j) {
                                 // An emptied year field leaves the month as it is.
                                 if (j) gehe(year(int(*j)) / _monat.month());
                               },
                           .min = ERSTES_JAHR,
                           .max = LETZTES_JAHR,
                           .klein = true})
                     .als("jahr")
                     .groesse(110, -1));
    }
    return Zeile(
        {blaettern("monat_zurueck", "klappe_links", tr("Voriger Monat"), months(-1)),
         Zeile(std::move(mitte), 4).dehnen(), blaettern("monat_vor", "klappe_rechts", tr("Nächster Monat"), months(1))},
        4);
  }

  Knoten bauen() override {
    const auto& [muster, bisher, bei, amFeld] = ein();
    const seconds uhrzeit = bisher ? bisher->uhrzeit : seconds();  // stays
    const auto tage = namen(true);                                 // from 1: Sunday
    Kinder zeilen(kopf());
    Kinder woche;
    // The week starts on Monday: i = 0 gives index 2, Monday, and i = 6 gives (7 % 7) + 1 = 1,
    // Sunday.
    for (size_t i = 0; i < 7; ++i)
      woche.dazu(Text(tage[(i + 1) % 7 + 1], {.ausrichtung = 0.5}).klasse("klein").groesse(SPALTE, -1));
    zeilen.dazu(Zeile(std::move(woche)));
    const sys_days erster = _monat / 1, letzter = _monat / last;
    // Goes back to the Monday on or before the first: if that is a Wednesday, ISO day 3, by 2
    // days. The inner loop takes full weeks, so t is a Monday again at each check. It must advance
    // for the blank days of neighbouring months, too.
    for (sys_days t = erster - days(weekday(erster).iso_encoding() - 1); t <= letzter;) {
      Kinder reihe;
      for (int i = 0; i < 7; ++i, t += days(1)) {
        const year_month_day d = t;
        if (d.month() != _monat.month()) {
          reihe.dazu(Abstand(SPALTE, SPALTE));
          continue;
        }
        reihe.dazu(Knopf({.text = std::to_string(unsigned(d.day())),
                          .bei =
                              [bei = bei, muster = muster, d, uhrzeit] {
                                // The captures are copies, because the names bound above refer to
                                // the inputs of the sheet. The earlier time of day is written
                                // along with the new day.
                                bei(datumSchreiben({d, uhrzeit}, muster));
                              },
                          .stil = d == _heute ? KnopfStil::umrandet : KnopfStil::schlicht,
                          .gewaehlt = bisher && d == bisher->tag,
                          .anfangsFokus = !amFeld && d == (bisher ? bisher->tag : _heute)})
                       .als("tag_" + std::to_string(unsigned(d.day())))
                       .klasse("klein")
                       .groesse(SPALTE, SPALTE));
      }
      zeilen.dazu(Zeile(std::move(reihe)));
    }
    return Spalte(std::move(zeilen), 4);
  }
};

std::optional<Datum> getippterTag(std::string_view muster, const std::string& getippt) {
  const Datum heute = datumVon(jetzt());
  return datumLesen(datumWie(muster, mitJahr(getippt, heute), spaetesterTag(heute)), muster);
}

}  // namespace

std::string datumDanach(std::string_view muster, const std::string& getippt, int tage) {
  if (muster.empty()) muster = DATUM_MUSTER;
  // Without a readable date it counts from today, with no time of day.
  Datum datum = getippterTag(muster, getippt).value_or(Datum{datumVon(jetzt()).tag});
  // By way of sys_days, which carries over months and years: 31 January plus 1 is 1 February.
  datum.tag = year_month_day(sys_days(datum.tag) + days(tage));
  return datumSchreiben(datum, muster);
}

Knoten Kalender(KalenderArt art) {
  const std::string muster = art.muster.empty() ? std::string(DATUM_MUSTER) : art.muster;
  return teil<Kalenderblatt>(Blattart{muster, getippterTag(muster, art.getippt), std::move(art.bei), true});
}

Aufgabe<std::optional<std::string>> datumWaehlen(std::string titel, std::string bisher, std::string muster) {
  if (muster.empty()) muster = DATUM_MUSTER;
  // Clearing answers with an empty string, cancelling with nothing; callers have to tell the two
  // apart. There is no button for clearing when `bisher` was empty.
  return dialogZeigen<std::string>([=, tag = datumLesen(bisher, muster)](Ausgang<std::string> aus) {
    return DialogRahmen(
        {.titel = titel,
         .inhalt = teil<Kalenderblatt>(Blattart{muster, tag, [aus](std::string d) { aus(std::move(d)); }}),
         .knoepfe = {bisher.empty() ? nullptr
                                    : Knopf({.text = tr("Leeren"), .bei = [aus] { aus(std::string()); }}).als("leeren"),
                     Knopf({.text = tr("Abbrechen"), .bei = [aus] { aus.abbrechen(); }}).als("abbrechen")},
         .breite = KALENDER_BREITE + 56});
  });
}

}  // namespace ostrel
