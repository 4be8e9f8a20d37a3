#include "data/export/zellwert.h"

#include <algorithm>
#include <chrono>
#include <set>
#include <utility>

#include "grund/muster.h"
#include "grund/text.h"
#include "grund/zahl.h"

namespace ostrel {
namespace {

const std::string WAEHRUNG = "(€|EUR|CHF|\\$|£)", DAHINTER = "(?:\\s?" + WAEHRUNG + "|\\s?[-−+SH])?";

char dezimalzeichen(Zahlschrift schrift) { return schrift == Zahlschrift::englisch ? '.' : ','; }

// Groups of three digits also stand apart. A blank may divide two numbers, unless others here are written so.
std::string mitDeutschenZeichen(const std::string& text, Zahlschrift schrift) {
  static const Muster gruppen("^-?\\d{1,3}(?:[ \u00a0\u202f\u2009]\\d{3})+(,\\d\\d?)?$");
  const std::vector<std::string> teile = gruppen.teile(text);
  const bool luecken = !teile.empty() && (schrift == Zahlschrift::franzoesisch || !teile[1].empty());
  const std::u32string_view striche = U"'’", leer = U" \u00a0\u202f\u2009";
  std::u32string aus;
  for (char32_t c : zuUtf32(text)) {
    if (c == U'−') c = U'-';
    if (striche.find(c) != striche.npos || (luecken && leer.find(c) != leer.npos)) {
      c = U'.';
    } else if (schrift == Zahlschrift::englisch && (c == U'.' || c == U',')) {
      c = c == U'.' ? U',' : U'.';
    }
    aus += c;
  }
  return zuUtf8(aus);
}

std::optional<std::string> zahlLesen(const std::string& text, Zahlschrift schrift) {
  return deutscheZahl(mitDeutschenZeichen(text, schrift));
}

// "1.249,50 €" and "€ 1.249,50". No format shows "12,5 €" like this.
std::optional<Zellwert> betrag(const std::string& text, Zahlschrift schrift) {
  static const Muster danach("^(-?\\d[\\d.,'’\\s]*?)\\s?" + WAEHRUNG + "$"),
      davor("^(-?)" + WAEHRUNG + "(\\s?)(-?\\d.*)$");
  const auto mitStellen = [&](const std::string& zahl) -> std::optional<std::string> {
    const size_t ort = zahl.rfind(dezimalzeichen(schrift));
    if (ort == std::string::npos) return "#,##0";
    return zahl.size() - ort == 3 ? std::optional<std::string>("#,##0.00") : std::nullopt;
  };
  if (const auto t = danach.teile(text); !t.empty()) {
    const auto zahl = zahlLesen(t[1], schrift);
    const auto stellen = mitStellen(t[1]);
    if (zahl && stellen) return Zellwert{*zahl, *stellen + "\\ \"" + t[2] + "\""};
  }
  if (const auto t = davor.teile(text); !t.empty()) {
    const auto zahl = zahlLesen(t[1] + t[4], schrift);
    const auto stellen = mitStellen(t[4]);
    if (zahl && stellen) return Zellwert{*zahl, "\"" + t[2] + "\"" + (t[3].empty() ? "" : "\\ ") + *stellen};
  }
  return {};
}

// Bank statements put the sign behind the amount: "12,50-", "12,50 S" (debit) and "12,50 H" (credit).
std::optional<Zellwert> mitVorzeichenDahinter(const std::string& text, Zahlschrift schrift) {
  static const Muster muster("^(\\d.*[.,]\\d\\d)(\\s?)([-−+SH])$");
  const auto t = muster.teile(text);
  const auto zahl = t.empty() ? std::nullopt : zahlLesen(t[1], schrift);
  if (!zahl || t[1][t[1].size() - 3] != dezimalzeichen(schrift)) return {};
  const bool buchstabe = t[3] == "S" || t[3] == "H", minus = t[3] != "+" && t[3] != "H";
  const std::string luecke = t[2].empty() ? "" : "\\ ";
  const auto format = [&](const char* zeichenDahinter) { return "#,##0.00" + luecke + "\"" + zeichenDahinter + "\""; };
  return Zellwert{minus && *zahl != "0" ? "-" + *zahl : *zahl,
                  format(buchstabe ? "H" : "+") + ";" + format(buchstabe ? "S" : "-")};
}

// English accounts put what is negative into brackets.
std::optional<Zellwert> inKlammern(const std::string& text, Zahlschrift schrift) {
  static const Muster muster("^\\((\\d[\\d,]*\\.\\d\\d)\\)$");
  const auto t = schrift == Zahlschrift::englisch ? muster.teile(text) : std::vector<std::string>();
  const auto zahl = t.empty() ? std::nullopt : zahlLesen(t[1], schrift);
  if (!zahl) return {};
  return Zellwert{*zahl == "0" ? *zahl : "-" + *zahl, "#,##0.00;(#,##0.00)"};
}

std::optional<Zellwert> datum(const std::string& text, bool auchKurz = false) {
  static const Muster muster("^(\\d{1,2})\\.(\\d{1,2})\\.(\\d{4}|\\d\\d)$");
  const auto t = muster.teile(text);
  if (t.empty() || (t[3].size() == 2 && !auchKurz)) return {};
  using namespace std::chrono;
  const auto zahl = [&](size_t i) { return static_cast<unsigned>(ganzLesen(t[i]).value_or(0)); };
  const int jahr = int(zahl(3)) + (t[3].size() == 2 ? 2000 : 0);
  const year_month_day tag{year(jahr), month(zahl(2)), day(zahl(1))};
  const sys_days anfang = year(1899) / 12 / 30, erster = year(1900) / 3 / 1;  // Excel knows a 29 February 1900
  if (!tag.ok() || sys_days(tag) < erster) return {};
  return Zellwert{
      std::to_string((sys_days(tag) - anfang).count()),
      std::string(t[1].size(), 'd') + "\\." + std::string(t[2].size(), 'm') + "\\." + std::string(t[3].size(), 'y')};
}

}  // namespace

std::optional<std::string> deutscheZahl(std::string_view text) {
  static const Muster muster("^-?(?:(?:0|[1-9]\\d*)|[1-9]\\d{0,2}(?:\\.\\d{3})+)(?:,\\d+)?$");
  std::string zahl = getrimmt(text);
  constexpr long genau = 15;  // a spreadsheet keeps no more digits
  if (muster.teile(zahl).empty() || std::ranges::count_if(zahl, [](char c) { return c >= '0' && c <= '9'; }) > genau) {
    return {};
  }
  zahl = ersetzt(ersetzt(zahl, ".", ""), ",", ".");
  if (zahl.find('.') != std::string::npos) {
    zahl.erase(zahl.find_last_not_of('0') + 1);
    if (zahl.ends_with('.')) zahl.pop_back();
  }
  return zahl == "-0" ? "0" : zahl;
}

// Amounts tell. What heads its row may be the number of a section.
Zahlschrift zahlschrift(const ZellenTabelle& tabelle) {
  const auto mit = [](const std::string& gruppe, const std::string& dezimal) {
    return Muster("^-?(?:" + WAEHRUNG + "\\s?)?-?(?:\\d{1,3}(?:" + gruppe + "\\d{3})+|\\d+)" + dezimal + "\\d\\d" +
                  DAHINTER + "$");
  };
  static const Muster muster[]{mit("[.'’]", ","), mit("[ \u00a0\u202f\u2009]", ","), mit("[,'’]", "\\.")};
  static const Muster uhrzeit("^0\\d\\.\\d\\d$");
  int anzahl[3]{}, uhrzeiten = 0;
  for (const std::vector<std::string>& reihe : tabelle) {
    bool erste = true;
    for (const std::string& text : reihe) {
      if (text.empty() || std::exchange(erste, false)) continue;
      for (size_t i = 0; i < 3; ++i) anzahl[i] += !muster[i].teile(text).empty();
      uhrzeiten += !uhrzeit.teile(text).empty();
    }
  }
  const auto [deutsch, franzoesisch, englisch] = anzahl;
  if (englisch > std::max(deutsch, franzoesisch) && uhrzeiten == 0) return Zahlschrift::englisch;
  return franzoesisch > deutsch ? Zahlschrift::franzoesisch : Zahlschrift::deutsch;  // without groups they are alike
}

std::optional<Zellwert> zellwert(const std::string& roh, Zahlschrift schrift, bool kurzeDaten) {
  const std::string text = getrimmt(roh);
  // Without a format of its own, a number loses the zeros at its end.
  if (const auto zahl = zahlLesen(text, schrift))
    return Zellwert{*zahl, schrift == Zahlschrift::englisch && nachkommastellen(text) == 2U ? "#,##0.00" : ""};
  if (const auto b = betrag(text, schrift)) return b;
  if (const auto b = mitVorzeichenDahinter(text, schrift)) return b;
  if (const auto b = inKlammern(text, schrift)) return b;
  return datum(text, kurzeDaten);
}

std::optional<size_t> nachkommastellen(const std::string& text) {
  static const Muster muster(
      "^-?(?:" + WAEHRUNG +
      "\\s?)?-?(?:[1-9]\\d{0,2}(?:[.,'’]\\d{3})+|[1-9]\\d{0,2}(?: \\d{3})+(?=,)|0|[1-9]\\d{0,14})"
      "(?:[.,](\\d{1,2}))?" +
      DAHINTER + "$");
  const std::vector<std::string> teile = muster.teile(text);
  if (teile.empty()) return {};
  return teile[2].size();
}

// Days of a statement lie in one year or two; numbers of sections begin at 1.
bool hatKurzeDaten(const ZellenTabelle& tabelle) {
  static const Muster muster("^\\d\\d\\.\\d\\d\\.(\\d\\d)$");
  std::set<std::string> jahre;
  for (const std::vector<std::string>& reihe : tabelle)
    for (const std::string& text : reihe)
      if (const auto t = muster.teile(text); !t.empty()) {
        if (!datum(text, true) || t[1] < "10") return false;
        jahre.insert(t[1]);
      }
  return jahre.size() == 1 || (jahre.size() == 2 && *ganzLesen(*jahre.rbegin()) - *ganzLesen(*jahre.begin()) == 1);
}

bool istDatum(const std::string& text) { return datum(text).has_value(); }

}  // namespace ostrel
