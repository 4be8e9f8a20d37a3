/*
 * Turns the texts of table cells into numbers with a spreadsheet format, and works out from the
 * whole table what one cell cannot tell. zahlschrift reads the table first and settles the decimal
 * sign, gaps, brackets and the place of the month; zellwert then needs that result for a cell and
 * tries percent, mixed number, amount, amount with a unit of measure and at last a date. What it
 * cannot place without doubt gives nothing. Numbers that are names, references or signed by their
 * column are found by separate passes that answer by row and column; zahlschrift uses two of these
 * itself, while zellwert sees a single text and knows nothing of them.
 */
#include "data/export/zellwert.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <map>
#include <set>
#include <utility>

#include "data/modell/text/silbentrennung.h"
#include "grund/lesetext.h"
#include "grund/muster.h"
#include "grund/nummern.h"
#include "grund/text.h"
#include "grund/zahl.h"
#include "l10n/datum.h"

namespace ostrel {
namespace {

// ASCII digits can be sought byte by byte in UTF-8, as no longer character contains one of these
// bytes.
constexpr const char* ZIFFERN = "0123456789";

// ohneFussnote answers with a length in UTF-16 units, so the text is cut in that form and turned
// back.
std::string ohneMarke(const std::string& zahl) {
  const std::u16string text = zuUtf16(zahl);
  return zuUtf8(std::u16string_view(text).substr(0, ohneFussnote(text)));
}

// What stands around the digits, without the currency.
std::pair<std::string, std::string> rand(const std::string& text, const std::string& einheit) {
  // The text must hold a digit. Without one both searches give npos, `letzte + 1` wraps to 0, and
  // both halves would be the whole text.
  const size_t erste = text.find_first_of(ZIFFERN), letzte = text.find_last_of(ZIFFERN);
  // The unit goes first and the spaces after it: " €" becomes " " and then "", so nothing is left
  // that could pass for a sign.
  const auto ohne = [&](const std::string& t) { return getrimmt(einheit.empty() ? t : ersetzt(t, einheit, "")); };
  return {ohne(text.substr(0, erste)), ohne(text.substr(letzte + 1))};
}

// Tells a sign behind the number. A rest such as ")" or ",-" begins with a bracket or a decimal
// sign and does not count, nor does anything where the amount already has a side.
bool vorzeichenDahinter(const Betrag& b, const std::string& nach) {
  return b.seite.empty() && !nach.empty() && nach[0] != ')' && nach[0] != ',' && nach[0] != '.';
}

// "12 345" may be two numbers.
bool mitLuecke(const std::string& text) {
  static const Muster luecke("\\d[ \u00a0\u202f\u2009]\\d");
  return !luecke.teile(text).empty();
}

// Excel's, that shows the amount as the page does: "1.249,50 €", "€ 1.249,50", "12,50-", "12,50 S", "(12.50)".
std::string format(const std::string& text, const Betrag& b, const Zahlschrift& schrift) {
  // Both come without the unit, so that the tests for signs below see nothing but signs.
  const auto [vor, nach] = rand(text, b.einheit);
  std::string zahl = "#,##0" + (b.stellen > 0 ? "." + std::string(size_t(b.stellen), '0') : "");
  if (!b.einheit.empty()) {
    const size_t ort = text.find(b.einheit), danach = ort + b.einheit.size();
    // The percent sign stays outside quotes, because a bare one makes the spreadsheet multiply by
    // 100. prozent has divided by 100 and relies on that.
    const std::string name = b.einheit == "%" ? "%" : "\"" + b.einheit + "\"";
    zahl = ort < text.find_first_of(ZIFFERN) ? name + (text[danach] == ' ' ? "\\ " : "") + zahl
                                             : zahl + (text[ort - 1] == ' ' ? "\\ " : "") + name;
  }
  // `ende` is the place right behind the last digit; a space there is repeated before the sign.
  const size_t ende = text.find_last_of(ZIFFERN) + 1;
  const auto mit = [&](const std::string& zeichen) {
    return zahl + (ende < text.size() && text[ende] == ' ' ? "\\ " : "") + "\"" + zeichen + "\"";
  };
  // The part before the semicolon is for positive numbers and zero, the one behind it for negative
  // ones. A second part shows no minus of its own, so "S" alone marks the negative amount.
  if (b.seite == "S" || b.seite == "H") return mit("H") + ";" + mit("S");
  // With `soll` the credit is the positive side, which fits the sign that zellwert turns round;
  // without it "CR" marks the negative one and the others stay bare.
  if (!b.seite.empty()) return (schrift.soll ? mit("CR") + ";" + mit("DR") : zahl + ";" + mit("CR"));
  if (vor.find('(') != std::string::npos) return zahl + ";(" + zahl + ")";
  if (vorzeichenDahinter(b, nach)) return mit("+") + ";" + mit("-");
  if (vor.find('+') != std::string::npos) return "\"+\"" + zahl + ";-" + zahl;
  // Without a format of its own, a number loses the zeros at its end, and a long one is shown as "4,00638E+12".
  constexpr double LANG = 1e11;
  // 1e11 is the first number of twelve digits, one more than the usual format shows in full.
  if (b.dezimal == 0 && b.einheit.empty() && std::abs(b.wert) >= LANG) return "0";
  // Empty leaves the number in the usual format. Without a unit a pattern is given for two
  // decimals behind a dot: "1,250.00" gets "#,##0.00", while "12,5" gets none.
  return !b.einheit.empty() || (schrift.dezimal == '.' && b.stellen == 2) ? zahl : "";
}

// The parts of "12/31/2026".
std::vector<std::string> mitSchraegstrichen(const std::string& text) {
  // No match gives an empty list; otherwise the parts count from 1.
  static const Muster muster("^(\\d{1,2})/(\\d{1,2})/(\\d{4})$");
  return muster.teile(text);
}

// Gives a date as its day number: 1 March 2026 is 46082.
std::optional<Zellwert> tag(int jahr, unsigned monat, unsigned tag, const std::string& format) {
  using namespace std::chrono;
  const year_month_day datum{year(jahr), month(monat), day(tag)};
  // Counting from 30 December 1899 makes up for the day that Excel invents, so 1 March 1900 is 61
  // as it is there. Before that day the numbers would be off by one, so earlier dates are refused.
  const sys_days anfang = year(1899) / 12 / 30, erster = year(1900) / 3 / 1;  // Excel knows a 29 February 1900
  // A day that does not exist, such as 31 February, gives nothing instead of sliding into March.
  if (!datum.ok() || sys_days(datum) < erster) return {};
  return Zellwert{std::to_string((sys_days(datum) - anfang).count()), format};
}

// Digits that cannot be read become 0, which tag refuses as a month or a day.
unsigned zahlVon(const std::string& ziffern) { return static_cast<unsigned>(ganzLesen(ziffern).value_or(0)); }

// "2026-03-01", "01 Mar 2026": shown in English everywhere.
std::optional<Zellwert> eindeutigesDatum(const std::string& text) {
  static const Muster iso("^(\\d{4})-(\\d\\d)-(\\d\\d)$"), englisch("^(\\d{1,2}) ([A-Z][a-z]{2}) (\\d{4})$");
  if (const auto t = iso.teile(text); !t.empty())
    return tag(int(zahlVon(t[1])), zahlVon(t[2]), zahlVon(t[3]), "yyyy\\-mm\\-dd");
  const auto t = englisch.teile(text);
  // Three letters a month: "Mar" is found at 6, and 6 / 3 + 1 is 3.
  constexpr std::string_view MONATE = "JanFebMarAprMayJunJulAugSepOctNovDec";
  const size_t monat = t.empty() ? MONATE.npos : MONATE.find(t[2]);
  if (monat == MONATE.npos || monat % 3 != 0) return {};
  // 409 is the code of American English, which keeps "Mar" from being translated. The day gets as
  // many letters as it has digits, so "1 Mar 2026" is not shown as "01".
  return tag(int(zahlVon(t[3])), unsigned(monat / 3 + 1), zahlVon(t[1]),
             "[$-409]" + std::string(t[1].size(), 'd') + "\\ mmm\\ yyyy");
}

// `monat`: where it stands between slashes; 0: nothing tells.
std::optional<Zellwert> datum(const std::string& text, bool auchKurz = false, int monat = 0) {
  static const Muster muster("^(\\d{1,2})\\.(\\d{1,2})\\.(\\d{4}|\\d\\d)$");
  // Slashes are read only when the table has told where the month stands; otherwise "12/31/2026"
  // matches none of the patterns and stays text.
  const bool schraeg = monat > 0 && text.find('/') != std::string::npos;
  const auto t = schraeg ? mitSchraegstrichen(text) : muster.teile(text);
  if (t.empty()) return eindeutigesDatum(text);
  if (t[3].size() == 2 && !auchKurz) return {};
  // Decides both which part is the month and which letters the format gets: "12/31/2026" with
  // `monat` 1 is 31 December, shown by "mm\/dd\/yyyy". The two must change together.
  const bool monatVorn = schraeg && monat == 1;
  const std::string strich = schraeg ? "\\/" : "\\.";
  // Two digits mean this century: "03.12.26" is 3 December 2026. The lengths of the parts are
  // copied into the format, so the year is still shown as "26".
  return tag(int(zahlVon(t[3])) + (t[3].size() == 2 ? 2000 : 0), zahlVon(t[monatVorn ? 1 : 2]),
             zahlVon(t[monatVorn ? 2 : 1]),
             std::string(t[1].size(), monatVorn ? 'm' : 'd') + strich +
                 std::string(t[2].size(), monatVorn ? 'd' : 'm') + strich + std::string(t[3].size(), 'y'));
}

// Only days go beyond 12.
int monatsort(const ZellenTabelle& tabelle) {
  bool vorn = false, hinten = false;
  for (const std::vector<std::string>& reihe : tabelle)
    for (const std::string& text : reihe)
      if (const auto t = mitSchraegstrichen(getrimmt(text)); !t.empty()) {
        // A second part beyond 12 is a day, so the month is in front. The parts are compared as
        // text, and there "9" is greater than "12"; the length of two rules that out.
        vorn |= t[2] > "12" && t[2].size() == 2;
        hinten |= t[1] > "12" && t[1].size() == 2;
      }
  // 0 both when no date tells and when dates contradict each other.
  return vorn == hinten ? 0 : vorn ? 1 : 2;
}

// Meters tell three decimals: "44,279" is no 44 thousand where people write German, or days with dots.
bool mitDezimalkomma(const ZellenTabelle& tabelle) {
  static const Muster zeichen("[äöüßÄÖÜ]|(?<![\\d.])\\d\\d?\\.\\d\\d?\\.\\d{4}(?!\\d)");
  std::string text;
  for (const std::vector<std::string>& reihe : tabelle) text += verbunden(reihe, " ") + "\n";
  // The table is judged as one text. A yes for "en" is enough; a yes for "de" alone also needs an
  // umlaut, an "ß" or a date with dots.
  return deutscherText("en", text) || (deutscherText("de", text) && !zeichen.teile(text).empty());
}

// "12,500 kg" and its unit. Weights and quantities are added up, too.
std::pair<std::string, std::string> ohneMasseinheit(const std::string& text) {
  static const Muster muster("^(.*\\d) ?(k?g|t|lbs?|[ckm]?m|m[²³]|m?l|St\\.?|Stk\\.?|Stück|pcs\\.?|Std\\.?|h)$");
  // The number has to end in a digit, with at most one space before the unit: "12,500 kg" gives
  // "12,500" and "kg". Any other text comes back whole, with an empty unit.
  const auto t = muster.teile(text);
  return t.empty() ? std::pair(text, std::string()) : std::pair(t[1], t[2]);
}

// What stands before the unit must pass menge and may have no currency or side of its own. The
// unit is then put where a currency would be, and format quotes it like one.
std::optional<Betrag> mitMasseinheit(const std::string& text) {
  const auto [zahl, einheit] = ohneMasseinheit(text);
  auto b = einheit.empty() ? std::nullopt : menge(zahl);
  if (!b || !b->einheit.empty() || !b->seite.empty()) return {};
  b->einheit = einheit;
  return b;
}

// "7,5 %" is 0.075, shown as it stands there. Nobody writes a day or a section like that.
std::optional<Zellwert> prozent(const std::string& text, const Zahlschrift& schrift) {
  constexpr int GENAU = 10;  // decimals
  auto b = betragLesen(text);
  // "1,250 %" may be 1.25 or 1250, so it stays text until the table tells the decimal sign.
  if (!b || b->einheit != "%" || !b->seite.empty() || b->stellen > GENAU || (b->gruppiert && schrift.dezimal == 0))
    return {};
  b = b->mit(schrift.dezimal);
  // For "7.7 %" this gives round(77) / 1000 = 0.077.
  const double stellen = std::pow(10, b->stellen);  // whole numbers first: 7.7 / 100 is not 0.077
  return Zellwert{zahlText(std::round(b->wert * stellen) / (100 * stellen)), format(text, *b, schrift)};
}

bool istUhrzeit(const Betrag& b) {
  // The limit lies between .59 and .60, so rounding cannot push a last minute over it: 16.30 and
  // 24.00 may be times, 16.75 and 24.01 may not.
  constexpr double MITTERNACHT = 24, MINUTEN = 0.595;
  return b.wert >= 0 && b.wert <= MITTERNACHT && b.wert - std::floor(b.wert) < MINUTEN;
}

// "0815", "A-4711", "5512-B", "4711-20"; but "1000-1500" says from where to where.
bool istKennung(const std::string& text) {
  static const Muster kennung("^(?:0\\d+|\\d{16,}|\\p{Lu}+[-./]?\\d[-./\\d\\p{Lu}]+|\\d{3,}-[\\d\\p{Lu}]+)$"),
      bereich("^([1-9]\\d*)-(\\d+)$");
  const auto t = bereich.teile(text);
  // With a hyphen between two numbers, the first must have more digits than the second: "4711-20"
  // has four and two and is a name, "1000-1500" has four each and is a range.
  return !kennung.teile(text).empty() && (t.empty() || t[1].size() > t[2].size());
}

// Rooms and batches are numbered "1.10", as amounts are written: the headings of their columns tell. An English
// "charge" is a price, unless something else below it is none.
void nummernUnterKoepfen(const ZellenTabelle& tabelle, size_t spalte, std::set<std::pair<size_t, size_t>>& aus) {
  static const Muster nummern(
      "^(?:(?:Raum|Zimmer|Chargen|Los|Versions?|Kapitel|Abschnitt|Room|Batch|Lot|Chapter|Section)"
      "(?:[- ]?(?:Nr\\.?|No\\.?|Nummer|Number))?|Pos\\.?|Position|Nr\\.|No\\.|Nummer|Number)$",
      {.ohneGrossKlein = true}),
      zahl("^\\d+(?:\\.\\d+)?$"),
      betraege("Preis|Betrag|Summe|Gesamt|Kosten|Menge|Price|Amount|Total|Cost|Rate|Quantity|Qty",
               {.ohneGrossKlein = true});
  // Positions of the numbers since the last heading. They are held back, as a later cell may still
  // decide what they are.
  std::set<std::pair<size_t, size_t>> zahlen;
  bool darunter = false, sicher = false, mitPunkt = false;
  // Takes over the numbers of a group when it is sure that they are names and at least one has a
  // dot: "1.10" and "2" below "Raum" are both taken, "1" and "2" alone are not. It then resets
  // everything for the next heading.
  const auto abschliessen = [&] {
    if (sicher && mitPunkt) aus.merge(zahlen);
    zahlen.clear();
    darunter = sicher = mitPunkt = false;
  };
  for (size_t r = 0; r < tabelle.size(); ++r) {
    const std::string text = spalte < tabelle[r].size() ? getrimmt(tabelle[r][spalte]) : "";
    if (text.empty()) continue;
    // "Charge" opens a group without making it sure; that takes an identifier below it.
    const bool kopf = !nummern.teile(text).empty(), charge = text == "Charge";
    if (kopf || charge || !betraege.teile(text).empty()) {
      abschliessen();
      darunter = kopf || charge;
      sicher = kopf;
    } else if (darunter && !zahl.teile(text).empty()) {
      zahlen.emplace(r, spalte);
      mitPunkt |= text.find('.') != text.npos;
    }
    // Stands behind the branches, since "0815" is a number as well: it is noted above and settles
    // the group here.
    sicher |= darunter && istKennung(text);
  }
  // No heading follows the last group, so it is closed here.
  abschliessen();
}

}  // namespace

std::optional<Betrag> menge(const std::string& text, bool klammern) {
  constexpr long genau = 15;  // a spreadsheet keeps no more digits
  const auto b = betragLesen(text);
  if (!b || b->einheit == "%") return {};
  const size_t erste = text.find_first_of(ZIFFERN);
  // A zero directly followed by a digit, as in "0123". In "0,50" the next digit is two places on,
  // so that is an amount.
  const bool kontonummer = text[erste] == '0' && text.find_first_of(ZIFFERN, erste + 1) == erste + 1;
  if (kontonummer || std::ranges::count_if(text, [](char c) { return c >= '0' && c <= '9'; }) > genau) return {};
  // A separator or a unit is proof enough; only bare whole numbers go through the tests below.
  if (b->dezimal != 0 || !b->einheit.empty()) return b;
  // "(1)" is a note, "+49" begins a telephone number, "5-" a range.
  const auto [vor, nach] = rand(text, "");
  const bool nackt = nach.empty() && vor.find_first_of("(+") == std::string::npos;
  // "12 345" is refused here, and zellwert tries it again without the gap if the table writes
  // numbers that way. "(87)" passes only with `klammern`.
  return !mitLuecke(text) && (nackt || (klammern && vor == "(")) ? b : std::nullopt;
}

// Amounts tell, and several numbers in groups of three digits. What heads its row may be the number of a section.
Zahlschrift zahlschrift(const ZellenTabelle& tabelle) {
  // A leading zero as in "08.30" proves times by itself. Minutes in steps of five are weaker and
  // count only together with a word such as "Uhr".
  static const Muster uhrzeit("^0\\d\\.\\d\\d$"), volleFuenf("^(?:1?\\d|2[0-3])\\.[0-5][05]$"),
      zeitwort("(?<!\\p{L})(?:Uhr|Uhrzeit|Zeit|Beginn|Start|Anstoß|Anpfiff|Einlass|Abfahrt|Ankunft)(?!\\p{L})");
  Zahlschrift aus{.monat = monatsort(tabelle)};
  std::vector<Betrag> sichere, oderZeiten;  // "16.30"
  bool zeiten = false, zeitworte = false, nurVolle = true;
  size_t punktGruppen = 0, kommaGruppen = 0;
  const std::set<std::pair<size_t, size_t>> verweise = verweisZellen(tabelle), kennungen = kennungsZellen(tabelle);
  for (size_t r = 0; r < tabelle.size(); ++r) {
    bool erste = true;
    for (size_t c = 0; c < tabelle[r].size(); ++c) {
      const std::string text = ohneMarke(getrimmt(tabelle[r][c]));
      if (text.empty()) continue;
      // True for the first cell of a row that is not empty. Its number is left out of the vote on
      // the decimal sign, but still counts for gaps, "DR" and brackets.
      const bool kopf = std::exchange(erste, false);
      zeitworte |= !zeitwort.teile(text).empty();
      const auto b = betragLesen(ohneMasseinheit(text).first);
      if (!b || b->dezimal == 0 || kennungen.contains({r, c})) continue;
      // Decimals prove the gap: "12 345,00" is one amount, so "12 345" elsewhere in the table may
      // be one too.
      aus.luecken |= b->stellen > 0 && mitLuecke(text);
      aus.soll |= b->seite == "DR";
      aus.klammern |= text[0] == '(' && !verweise.contains({r, c});
      if (kopf) continue;
      zeiten |= !uhrzeit.teile(text).empty();
      // "1.250" may be a thousand or have three decimals. These are counted by their sign and used
      // only if nothing better decides.
      if (b->gruppiert)
        ++(b->dezimal == '.' ? punktGruppen : kommaGruppen);
      else if (b->dezimal == '.' && b->stellen == 2 && text.find_first_of(",'") == std::string::npos) {
        // "16.30" is an amount or a time, so it waits until the whole table has been read.
        oderZeiten.push_back(*b);
        nurVolle &= !volleFuenf.teile(text).empty();
      } else if (b->dezimal == ',' || b->stellen != 1 || std::abs(b->wert) >= 100) {  // "2.1" is a section, too
        sichere.push_back(*b);
      }
    }
  }
  // "8.45" and "10.30" beside "1.200,00"
  zeiten |= std::ranges::all_of(oderZeiten, istUhrzeit) &&
            std::ranges::any_of(sichere, [](const Betrag& b) { return b.dezimal == ',' && b.stellen == 2; });
  // The doubtful ones vote for the dot as long as nothing speaks for times. Taken in wrongly, a
  // timetable would make the dot the decimal sign of a table that writes commas.
  if (!zeiten && !(zeitworte && nurVolle)) sichere.insert(sichere.end(), oderZeiten.begin(), oderZeiten.end());
  aus.dezimal = dezimalzeichenAus(sichere, 0);
  // The last resort is a clear majority of at least two: "1,250" and "3,400" make the comma a
  // thousands sign and the dot the decimal one, unless the text is German. Mostly dots make it the
  // comma. A tie leaves it open.
  if (aus.dezimal == 0 && std::max(punktGruppen, kommaGruppen) > 1 && punktGruppen != kommaGruppen)
    aus.dezimal = kommaGruppen > punktGruppen && !mitDezimalkomma(tabelle) ? '.' : ',';
  return aus;
}

// The order of attempts matters: menge refuses percentages, and a date is tried only when no clear
// amount was found, so that "1.250,00" never gets that far.
std::optional<Zellwert> zellwert(const std::string& roh, const Zahlschrift& schrift, bool kurzeDaten) {
  std::string text = ohneMarke(getrimmt(roh));
  // With ordinary spaces, format can recognise the one beside a unit, and the gaps can be removed
  // below in one go.
  for (const char* leer : {"\u00a0", "\u202f", "\u2009"}) text = ersetzt(text, leer, " ");
  if (const auto satz = prozent(text, schrift)) return satz;
  if (const auto bruch = gemischteZahlLesen(text)) {  // shown as it stands there, until somebody types another one
    const std::string zahl = zahlText(bruch->wert);
    if (bruch->wert < 0) return Zellwert{zahl, "# ?/?"};  // spreadsheets put a minus of their own before such a text
    // The condition shows the text as long as the value is unchanged: "1 1/2" gives `[=1.5]"1
    // 1/2";# ?/?`. Any other value is shown as a fraction.
    return Zellwert{zahl, "[=" + zahl + "]\"" + text + "\";# ?/?"};
  }
  auto b = menge(text, schrift.klammern);
  // "12 345", but not the tariff number "8511 10 00".
  if (!b && schrift.luecken && mitLuecke(text) && betragLesen(text)) b = menge(ersetzt(text, " ", ""));
  if (!b) b = mitMasseinheit(text);
  // "24.12" is a day or a section where nothing else is written like this.
  const bool unklar = b && (b->gruppiert ? schrift.dezimal == 0
                                         : b->dezimal == '.' && schrift.dezimal != '.' &&
                                               text.find_first_of(",'") == std::string::npos);
  if (!b || unklar) return datum(text, kurzeDaten, schrift.monat);
  *b = b->mit(schrift.dezimal);
  const bool gutschrift = b->seite == "CR" && schrift.soll;
  // Subtracting from 0 turns the sign without making a negative zero of a credit of 0.
  return Zellwert{zahlText(gutschrift ? 0 - b->wert : b->wert), format(text, *b, schrift)};
}

// Days of a statement lie in one year or two; numbers of sections begin at 1. In minutes of 1952 "24.12.21" is no day
// of this century.
bool hatKurzeDaten(const ZellenTabelle& tabelle) {
  // Answers for the table as a whole, as "03.12.26" alone could be either.
  static const Muster muster("^\\d\\d?\\.\\d\\d?\\.(\\d\\d)$"),
      ganzesDatum("(?:\\d\\.|" + verbunden({MONATSNAMEN.begin(), MONATSNAMEN.end()}, "|") +
                      ") ?((?:1[89]|20)\\d\\d)(?!\\d|[.,]\\d)",
                  {.ohneGrossKlein = true});
  std::set<std::string> jahre;
  int64_t neuestes = 0;
  for (const std::vector<std::string>& reihe : tabelle)
    for (const std::string& text : reihe) {
      if (const auto t = muster.teile(text); !t.empty()) {
        // One cell of this shape that is no day, or a year below 10, decides against the table:
        // "1.13.21" has no month 13, and "1.2.05" looks like a section.
        if (!datum(text, true) || t[1] < "10") return false;
        jahre.insert(t[1]);
      } else if (const auto ganz = ganzesDatum.teile(text); !ganz.empty()) {
        neuestes = std::max<int64_t>(neuestes, *ganzLesen(ganz[1]));
      }
    }
  if (jahre.empty() || jahre.size() > 2) return false;
  // The set is sorted and its texts have two digits each, so the first and the last are the
  // smallest and the greatest year.
  const auto erstes = *ganzLesen(*jahre.begin()), letztes = *ganzLesen(*jahre.rbegin());
  if (neuestes == 0) neuestes = int(spaetesterTag(datumVon(jetzt()), false).year());  // a birthday in 1988
  // Years 25 and 26 go together, 24 and 26 do not. None may lie more than a year past the newest
  // full date: beside 1952, "21" would be 2021 and is refused.
  return letztes - erstes <= 1 && 2000 + letztes <= neuestes + 1;
}

std::set<std::pair<size_t, size_t>> kennungsZellen(const ZellenTabelle& tabelle) {
  static const Muster ganz("^\\d+$");
  std::set<std::pair<size_t, size_t>> aus;
  size_t spalten = 0;
  for (const std::vector<std::string>& reihe : tabelle) spalten = std::max(spalten, reihe.size());
  for (size_t c = 0; c < spalten; ++c) {
    std::vector<std::pair<size_t, size_t>> zahlen;  // since the last heading or other value
    bool mitKennung = false;
    // Runs one row past the end. The empty text there is neither identifier nor number and so
    // closes the last run; empty cells inside the table are skipped and do not break one.
    for (size_t r = 0; r <= tabelle.size(); ++r) {
      const std::string text = r < tabelle.size() && c < tabelle[r].size() ? getrimmt(tabelle[r][c]) : "";
      if (r < tabelle.size() && text.empty()) continue;
      if (istKennung(text)) {
        mitKennung = true;
      } else if (!ganz.teile(text).empty()) {
        zahlen.emplace_back(r, c);
      } else {
        // One identifier anywhere in the run is enough, before or after the number.
        if (mitKennung) aus.insert(zahlen.begin(), zahlen.end());
        zahlen.clear();
        mitKennung = false;
      }
    }
    // Adds to the same set what the headings of this column tell.
    nummernUnterKoepfen(tabelle, c, aus);
  }
  return aus;
}

// Statistics put uncertain values and standard errors into brackets, and say so below, or write debts with a minus.
static bool klammernSagenAnderes(const ZellenTabelle& tabelle) {
  // Empty brackets at the end of a cell or before a word are a legend, as in "( ) = geschätzt". A
  // number with decimals behind a minus, "-12,5", shows that brackets are not needed for that.
  static const Muster erklaert("\\( ?\\)(?:$|[\\s:=–-]*\\p{L})"), minus("^[-−–] ?\\d[\\d.,]*[.,]\\d+$");
  return std::ranges::any_of(tabelle, [&](const std::vector<std::string>& reihe) {
    return std::ranges::any_of(reihe, [&](const std::string& zelle) {
      return !erklaert.teile(zelle).empty() || !minus.teile(getrimmt(ohneMarke(zelle))).empty();
    });
  });
}

std::set<std::pair<size_t, size_t>> verweisZellen(const ZellenTabelle& tabelle) {
  constexpr int CENT = 2;
  // If so, all bracketed numbers without a unit are references, whatever stands beside them.
  const bool anderes = klammernSagenAnderes(tabelle);
  std::set<std::pair<size_t, int>> spalten;  // and decimals of numbers that stand there without brackets
  std::map<std::pair<size_t, size_t>, int> geklammerte;
  for (size_t r = 0; r < tabelle.size(); ++r)
    for (size_t c = 0; c < tabelle[r].size(); ++c) {
      const std::string text = getrimmt(tabelle[r][c]);
      const auto b = betragLesen(text);
      // Otherwise groups of thousands and two decimals mark an amount by themselves, so they are
      // neither references nor used for comparison.
      if (!b || !b->einheit.empty() || (!anderes && (b->gruppiert || b->stellen == CENT))) continue;
      if (text[0] == '(')
        geklammerte[{r, c}] = b->stellen;
      else
        spalten.emplace(c, b->stellen);
    }
  std::set<std::pair<size_t, size_t>> aus;
  for (const auto& [ort, stellen] : geklammerte)
    if (anderes || !spalten.contains({ort.second, stellen})) aus.insert(ort);
  return aus;
}

std::map<std::pair<size_t, size_t>, Zellwert> ganzeMitVorzeichen(const ZellenTabelle& tabelle) {
  // At most six and nine digits, so the values fit into what zahlVon returns.
  static const Muster plus("^\\+ ?(\\d{1,6})$"), minus("^(\\d{1,9})[-−–]$"), betragMitMinus("[.,]\\d+[-−–]$");
  std::map<std::pair<size_t, size_t>, Zellwert> aus;
  size_t spalten = 0;
  for (const std::vector<std::string>& reihe : tabelle) spalten = std::max(spalten, reihe.size());
  for (size_t c = 0; c < spalten; ++c) {
    // Kept apart, because a plus needs less proof than a minus.
    std::map<std::pair<size_t, size_t>, Zellwert> mitPlus, mitMinus;  // since the last text
    bool zahlen = false, betraege = false;
    // The row past the end closes the last group here, too.
    for (size_t r = 0; r <= tabelle.size(); ++r) {
      const std::string text = r < tabelle.size() && c < tabelle[r].size() ? getrimmt(tabelle[r][c]) : "";
      if (r < tabelle.size() && text.empty()) continue;
      if (const auto t = plus.teile(text); !t.empty()) {
        mitPlus[{r, c}] = {zahlText(double(zahlVon(t[1]))), "\"+\"#,##0;-#,##0"};
      } else if (const auto m = minus.teile(text); !m.empty()) {
        // The number is negative, and the format puts the minus behind it again: "412-" is -412,
        // shown as "412-".
        mitMinus[{r, c}] = {"-" + zahlText(double(zahlVon(m[1]))), "#,##0\"+\";#,##0\"-\""};
      } else if (menge(text)) {
        zahlen = true;
        betraege |= !betragMitMinus.teile(text).empty();
      } else {
        // "+8" needs some other amount in its group, "412-" one with decimals and a minus behind
        // it, such as "1.250,00-". Without that they are dropped.
        if (zahlen) aus.merge(mitPlus);
        if (betraege) aus.merge(mitMinus);
        mitPlus.clear();
        mitMinus.clear();
        zahlen = betraege = false;
      }
    }
  }
  return aus;
}

// With the defaults of datum, short years and slashes do not count: "31.12.2026" and "2026-12-31"
// are dates, "31.12.26" and "12/31/2026" are not.
bool istDatum(const std::string& text) { return datum(text).has_value(); }

}  // namespace ostrel
